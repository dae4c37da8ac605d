// The words of the screen language, and what each stands for.
#pragma once
#include "event_list.h"
#include "inp_vals.h"
#include "prompt_entry.h"
#include "screen_text.h"

namespace screen_words {

using event_mask::key;
// Moves a flag of the second word to bits 32 and up, so that one 64-bit number holds both words: 4
// becomes 0x400000000. The product is reckoned in 64 bits because this factor has them.
constexpr std::uint64_t second_word = 1ull << 32;

// What is typed into a field: its picture, and the flags that go with it.
struct kind_word {
  const char *name, *picture;
  std::uint64_t flags;
};
// The picture also settles the field's width, as data_width adds up its characters; a digit more
// in "money" widens each such field that has no number of characters. The decimals after the point
// must agree with the flag beside them, two with two_decimals and four with four_decimals. "date"
// and "bound" share a picture and differ only in nearest_year.
constexpr kind_word kinds[] = {
    {"date", "##/##/####", field_flag::date | prompt_flag2::nearest_year* second_word},
    {"bound", "##/##/####", field_flag::date},
    {"money", ">###,###,###.##", field_flag::numeric | field_flag::two_decimals},
    {"wages", ">#,###,###.##", field_flag::numeric | field_flag::two_decimals},
    {"quantity", ">##,###,###.####", field_flag::numeric | field_flag::four_decimals},
    {"price", ">#,###,###.####", field_flag::numeric | field_flag::four_decimals},
    {"smallprice", ">###,###.####", field_flag::numeric | field_flag::four_decimals},
    {"hours", ">##,###.##", field_flag::numeric | field_flag::two_decimals},
    {"number", ">########", field_flag::numeric},
    {"yes", "@", field_flag::answer},
    {"time", ">###:##", field_flag2::time* second_word},
};

struct flag_word {
  const char* name;
  // Both words of flags in one number, laid out as in screen_prompt::flags.
  std::uint64_t flags;
};
// Some words set two flags. "droplist" has the flag of "list" and opens_list too, and it's the
// second that makes data_width leave out the button's room. "plain" likewise includes the flag of
// "shown".
constexpr flag_word flag_words[] = {
    {"required", prompt_flag::required},
    {"shown", prompt_flag::display_only},
    {"hidden", prompt_flag::hidden},
    {"jump", prompt_flag::only_by_jump},
    {"list", prompt_flag::list_button},
    {"droplist", prompt_flag::list_button | prompt_flag::opens_list},
    {"supervisor", prompt_flag2::needs_supervisor* second_word},
    {"guarded", prompt_flag2::guarded_amount* second_word},
    {"upper", field_flag::upper_case},
    {"names", field_flag::word_capitals},
    {"sentences", field_flag::sentence_capitals},
    {"secret", field_flag::hidden_text | field_flag::stars},
    {"locked", field_flag::no_changes},
    {"full", field_flag::leave_when_full},
    {"select", field_flag::select_on_entry},
    {"tabs", field_flag::types_tab},
    {"parts", field_flag2::accounts* second_word},
    {"explain", field_flag::help_on_entry},
    {"plain", prompt_flag::display_only | prompt_flag2::no_box* second_word},
    {"report", prompt_flag2::report* second_word},
    {"layout", prompt_flag2::page_layout* second_word},
    {"scans", prompt_flag2::takes_scans* second_word},
    {"ahead", prompt_flag2::lies_ahead* second_word},
    {"around", prompt_flag2::may_lie_behind* second_word},
};

// A row gives a size or a style and has 0 for the other. The styles are separate bits, so they can
// be joined: bold and right make 0x11.
constexpr struct {
  const char* name;
  int size, style;
} letter_words[] = {
    {"small", 14, 0},       {"large", 24, 0},         {"huge", 40, 0},
    {"bold", 0, text_bold}, {"right", 0, text_right}, {"centred", 0, text_centred},
};

// What a box holds when it's ticked, and when it isn't.
constexpr struct { const char *name, *letters; } check_words[] = {{"check", "X"}, {"yesno", "YN"}};

// Lines among the fields that take no input.
constexpr struct {
  const char* name;
  // Settles how the line is measured: a picture by its image's width and depth, a heading or text
  // by its caption plus 8 pixels. None of the three stands with the fields in a grid; they begin
  // where the captions do.
  prompt_kind kind;
} fixture_words[] = {
    {"heading", prompt_kind::heading}, {"text", prompt_kind::text}, {"picture", prompt_kind::picture}};

// The masks written as numbers have one bit each, so they can be joined: enter and tab make 9. A
// new one must not reuse a bit.
constexpr struct {
  const char* name;
  // As wide as bound_function::mask; a constant that needs more than 32 bits won't compile here.
  std::uint32_t mask;
} event_words[] = {
    {"enter", 1},
    {"down", 2},
    {"up", 4},
    {"tab", 8},
    {"back", 0x10},
    {"esc", 0x20},
    {"top", 0x40},
    {"page-up", 0x80},
    {"page-down", 0x100},
    {"bottom", 0x200},
    {"delete", 0x400},
    {"insert", 0x800},
    {"letter", 0x1000},
    {"changed", event_mask::when_changed},
    {"unchanged", event_mask::when_unchanged},
    {"filled", event_mask::when_filled},
    {"empty", event_mask::when_empty},
    {"if-changed", event_mask::if_changed},
    {"if-unchanged", event_mask::if_unchanged},
    {"if-filled", event_mask::if_filled},
    {"if-empty", event_mask::if_empty},
    {"start", event_mask::screen_start},
    {"end", event_mask::screen_end},
    {"entry", event_mask::entry},
    {"page", key(event_key::page)},
    {"restart", key(event_key::restart)},
    {"idle", key(event_key::idle)},
    {"click", key(event_key::click)},
    {"double-click", key(event_key::double_click)},
    {"right-click", key(event_key::right_click)},
    {"release", key(event_key::release)},
    {"hover", key(event_key::hover)},
    {"wheel-up", key(event_key::wheel_up)},
    {"wheel-down", key(event_key::wheel_down)},
    {"leave", key(event_key::leave)},
    {"asked", key(event_key::asked)},
    {"return", key(event_key::back_from_child)},
    {"key", key(event_key::any_key)},
    {"move", key(event_key::move)},
    {"scroll", key(event_key::scroll)},
    {"list", key(event_key::list)},
    {"list-closed", key(event_key::list_closed)},
    {"pointer", key(event_key::pointer)},
    {"open", key(event_key::opened)},
};

}
