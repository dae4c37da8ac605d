// Reads a screen's text into blocks of prompts, and finds the functions that it names.
#include <filesystem>
#include <fstream>
#include <map>
#include <set>
#include <sstream>
#include <utility>
#include "event_list.h"
#include "exports.h"
#include "inp_vals.h"
#include "key_codes.h"
#include "platform/code_page.h"
#include "prompt_entry.h"
#include "screen/mouse.h"
#include "screen_text.h"
#include "words.h"

namespace {

using namespace screen_words;

// Only A to Z change, whatever the locale is; letters beyond ASCII keep their case, so names that
// differ there don't match.
std::string small(std::string text) {
  for (char& c : text)
    if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
  return text;
}

// An empty text is no number, and neither is one with a sign or a blank.
bool is_digits(std::string_view text) {
  return !text.empty() && text.find_first_not_of("0123456789") == std::string_view::npos;
}

// At most 8 digits pass, so the value fits an int and stoi can't throw. All else, the empty text
// included, gives -1, which callers catch with their tests for ranges.
int number_of(const std::string& text) { return is_digits(text) && text.size() < 9 ? std::stoi(text) : -1; }

// F5, shift-F5, ctrl-F5, alt-F5
std::uint32_t function_key(std::string name) {
  // The name must already be in small letters, as events_of hands it over. "shift-f5" loses its
  // prefix, leaves n = 5 and gives the key shift_f1 + 4. Only one prefix is taken off, so
  // "ctrl-shift-f5" is no key.
  int first = key::f1;
  const struct {
    const char* prefix;
    int first;
  } groups[] = {{"shift-", key::shift_f1}, {"ctrl-", key::ctrl_f1}, {"alt-", key::alt_f1}};
  for (const auto& group : groups)
    if (name.rfind(group.prefix, 0) == 0) {
      first = group.first;
      name.erase(0, std::strlen(group.prefix));
      break;
    }
  // "f" alone gives 0 and "fx" gives -1; both miss the range 1 to 12 and end as 0, which means no
  // function key.
  const int n = name.size() > 1 && name[0] == 'f' ? number_of(name.substr(1)) : 0;
  return n >= 1 && n <= 12 ? event_mask::key(first + n - 1) : 0;
}

// Lines and words ------------------------------------------------------------------------------------------

struct word {
  // Quotes anywhere in a word set quoted, and is() then refuses it, so a caption that looks like a
  // word of the language can be written in quotes. The text that is() compares with must be in
  // small letters.
  std::string text;
  bool quoted = false;
  bool is(const char* other) const { return !quoted && small(text) == other; }
};

struct text_line {
  int number = 0, indent = 0;
  std::vector<word> words;
  // Words are joined by one blank, however many stood between them; blanks inside quotes are kept,
  // the quotes themselves are gone.
  std::string from(std::size_t n) const {  // the rest as it stands
    std::string all;
    for (; n < words.size(); ++n) all += (all.empty() ? "" : " ") + words[n].text;
    return all;
  }
};

// A '#' alone begins a comment; words with blanks stand in quotes.
text_line split(const std::string& text, int number) {
  text_line line;
  line.number = number;
  // In a line of blanks nothing is found, and min turns npos into the length: the loop is skipped
  // and the line has no words.
  line.indent = static_cast<int>(std::min(text.find_first_not_of(' '), text.size()));
  for (std::size_t at = line.indent; at < text.size();) {
    if (text[at] == ' ') {
      ++at;
      continue;
    }
    // A picture such as ###### stays a word because no blank follows its first '#'. A single # as
    // a word has to be quoted.
    if (text[at] == '#' && (at + 1 == text.size() || text[at + 1] == ' ')) break;
    word w;
    bool quoted = false;
    // Quotes may open and close inside a word: a"b c"d becomes ab cd. Without a closing quote the
    // word runs to the end of the line, and "" gives an empty word that still counts.
    for (; at < text.size() && (quoted || text[at] != ' '); ++at) {
      if (text[at] == '"') {
        quoted = !quoted;
        w.quoted = true;
      } else {
        w.text += text[at];
      }
    }
    line.words.push_back(w);
  }
  return line;
}

// Reading --------------------------------------------------------------------------------------------------

struct reader {
  // Holds the state while one screen is read. The lists others and errors belong to the caller and
  // must outlive it. A failure is only noted and reading goes on, so one pass can report several
  // errors.
  screen_text screen;
  const std::vector<screen_text>& others;
  std::vector<std::string>& errors;
  // Counted up by read for each row; fail and the prompts and blocks take their line number from
  // here.
  int line = 0;
  int first_page = 0;  // of the blocks that follow, 0: they stand on all
  // Kept for the whole screen, not for a block, because a button's key works from everywhere on
  // it.
  std::set<std::uint32_t> button_keys;

  void fail(const std::string& cause) {
    errors.push_back(screen.file + ":" + std::to_string(line) + ": " + cause);
  }

  // Functions: EVENTS:module.function(argument)
  std::uint32_t events_of(const std::string& text);
  int number_of_screen(const std::string& name);
  bound_function function_of(std::string text, std::uint32_t usual_mask);

  // Prompts
  void take_radio(screen_prompt&);
  void take_bar(const text_line&);
  void take_picture(screen_prompt&, const std::string& text);
  bool take_place(screen_prompt&, const std::string& text);
  void take_word(screen_prompt&, const word&);
  void take_prompt(const text_line&);
  void take_fixture(const text_line&, prompt_kind);
  void take_image(screen_prompt&, const text_line&);
  void take_choice(screen_prompt&, const text_line&);
  void take_button(const text_line&, std::size_t first_word);
  void take_item(const text_line&);
  void take_entry(const text_line&);
  void take_detail(screen_prompt&, const text_line&);

  // Lines at the left edge
  void take_name(const text_line&);
  void take_block(const text_line&);
  void take_statement(const text_line&);
  void read(const std::string& text);
};

// Takes names joined by '+', in any case, such as click+letter. An unknown name is reported and
// adds nothing; an empty text gives 0 without an error.
std::uint32_t reader::events_of(const std::string& text) {
  std::uint32_t mask = 0;
  std::istringstream names(small(text));
  for (std::string name; std::getline(names, name, '+');) {
    std::uint32_t bits = function_key(name);
    for (const auto& known : event_words)
      if (name == known.name) bits = known.mask;
    if (!bits) fail("there is no event \"" + name + "\"");
    // This must come before the new bits join the mask, or a key would clash with itself.
    if (mask & bits & event_mask::key_coded) fail("only one of these events can be bound at once: " + text);
    mask |= bits;
  }
  return mask;
}

// The screen's own name is tried first, since others leaves it out. Case doesn't matter. An
// unknown name is reported and gives 0.
int reader::number_of_screen(const std::string& name) {
  if (small(screen.name) == small(name)) return screen.number;
  for (const screen_text& s : others)
    if (small(s.name) == small(name)) return s.number;
  fail("there is no screen " + name);
  return 0;
}

// Judges by form alone, whether the function exists is left to function_of. The argument is cut
// off at the first bracket and the events at the last colon: changed:screen.take_choice is judged
// as screen.take_choice.
bool names_function(const word& w) {
  const std::string called = w.text.substr(0, w.text.find('('));
  const std::string name = called.substr(called.rfind(':') + 1);
  // These two have no module; only the bracket tells them from ordinary words.
  if (name == "open" || name == "run") return called.size() < w.text.size();
  const std::size_t dot = name.find('.');
  const auto belongs = [](char c) { return c == '.' || c == '_' || (c < 0x80 && std::isalnum(c)); };
  // Digits before the point mean a place: without that test 2.1 would pass as a function.
  return dot != std::string::npos && dot > 0 && dot + 1 < name.size() && !is_digits(name.substr(0, dot)) &&
         std::all_of(name.begin(), name.end(), belongs);
}

// Cuts the text down from both ends: first the argument, then the events, until module.function is
// left. The usual mask holds only where the text names no events itself.
bound_function reader::function_of(std::string text, std::uint32_t usual_mask) {
  bound_function f;
  f.mask = usual_mask;
  std::string argument;
  // The bracket goes first, so that a colon inside the argument isn't taken for the end of the
  // events. In open(NV) the bracket is at 4 of 8 characters, which leaves 2 for the argument.
  if (const std::size_t bracket = text.find('('); bracket != std::string::npos) {
    if (text.back() != ')') fail("a ) is missing: " + text);
    argument = text.substr(bracket + 1, text.size() - bracket - 2);
    text.resize(bracket);
  }
  if (const std::size_t colon = text.find(':'); colon != std::string::npos) {
    f.mask = events_of(text.substr(0, colon));
    text.erase(0, colon + 1);
  }
  if (text == "open") {
    f.function = open_screen_function;
    f.argument = number_of_screen(argument);
    return f;
  }
  // A report's argument stays text even if it is all digits. For other functions, a number of more
  // than 8 digits becomes -1 here and is caught by the range check below.
  if (is_digits(argument) && text != "run")
    f.argument = number_of(argument);
  else
    f.text = argument;
  if (f.argument < 0 || f.argument > 0x3FFF) fail("arguments go up to 16383: " + argument);
  if (f.text.size() > 99) fail("this argument has more than 99 characters: " + argument);
  if (text == "run") {
    f.function = run_report_function;
    return f;
  }
  // The statement `on` passes its words unchecked, so the point may be missing; then the whole
  // word serves as module and as name.
  const std::string module = text.substr(0, text.find('.')), name = text.substr(text.find('.') + 1);
  f.module = module_number(module.c_str());
  if (const module_export* found = find_export(module.c_str(), name.c_str()))
    f.function = found->number;
  else
    fail(f.module ? "there is no function " + text : "there is no module " + module);
  return f;
}

// Prompts --------------------------------------------------------------------------------------------------

// Digits behind a point say with how many decimals a number is kept.
std::uint64_t flags_of_picture(const std::string& picture) {
  // Only a picture that starts with '>' is numeric; for others a point has no meaning here.
  if (picture[0] != '>') return 0;
  const std::size_t point = picture.rfind('.');
  // Counts the # behind the last point: >###.## has 2 decimals and gets one_decimal shifted by 1.
  const auto decimals =
      point == std::string::npos ? 0 : std::count(picture.begin() + point, picture.end(), '#');
  // Six decimals have a flag of their own in the second word and don't follow the shift.
  if (decimals == 6) return field_flag::numeric | field_flag2::six_decimals * second_word;
  return field_flag::numeric | (decimals ? field_flag::one_decimal << (decimals - 1) : 0);
}

// It holds its picture. The first of those that follow each other is marked at the start.
void reader::take_radio(screen_prompt& p) {
  const std::vector<screen_prompt>& before = screen.blocks.back().prompts;
  const bool follows = !before.empty() && before.back().default_text.starts_with("{{b=radio_");
  p.kind = prompt_kind::check_box;
  p.picture = "~";
  p.ends = " ";
  p.default_text = follows ? "{{b=radio_clear}}" : "{{b=radio_black}}";
  p.flags |= field_flag::no_caret | field_flag::no_changes | prompt_flag2::no_box * second_word;
  // The picture is read before the remaining words, so this function stands ahead of those that
  // the line names.
  p.functions.push_back(function_of("click+letter:screen.choose_radio", 0));
}

// Tries the named kinds first, then check boxes, radio, a size in characters, and last a picture
// written out. "-" leaves the picture empty, which take_prompt turns into a prompt for display.
void reader::take_picture(screen_prompt& p, const std::string& text) {
  if (text == "-") return;
  for (const kind_word& kind : kinds)
    if (text == kind.name) {
      p.picture = kind.picture;
      p.flags |= kind.flags;
      return;
    }
  for (const auto& check : check_words)
    if (text == check.name) {
      p.kind = prompt_kind::check_box;
      p.picture = "*";
      p.allowed = check.letters;
      p.flags |= field_flag::no_caret | field_flag2::check_box * second_word;
      return;
    }
  if (text == "radio") return take_radio(p);
  // 40x3 gives 40 characters and 3 lines; 40 alone has no x, so substr takes it whole and the
  // field keeps one line.
  const std::size_t by = text.find('x');
  if (const int characters = number_of(text.substr(0, by)); characters > 0) {
    p.picture = "~";
    p.characters = characters;
    if (by == std::string::npos) return;
    p.lines = number_of(text.substr(by + 1));
    // Text that is no number arrives as -1 and is reported here as well, like 40x1.
    if (p.lines < 2) fail("a text of several lines is told like this: 40x3");
    p.flags |= field_flag::column | prompt_flag::list_column | field_flag2::lines * second_word;
    return;
  }
  // A mistyped kind has none of these characters and is reported instead of becoming a picture.
  if (text.find_first_of("#@*~") == std::string::npos)
    return fail("\"" + text + "\" is no picture of a field");
  p.picture = text;
  p.flags |= flags_of_picture(text);
}

// 2.1 is row 2, column 1; 2.1-3 goes on to column 3.
bool reader::take_place(screen_prompt& p, const std::string& text) {
  const std::size_t dot = text.find('.'), dash = text.find('-');
  if (dot == std::string::npos || !is_digits(text.substr(0, dot))) return false;
  p.row = number_of(text.substr(0, dot));
  // In 2.1-3 the point is at 1 and the dash at 3, which leaves one character, the column. Without
  // a dash the length is huge and substr stops at the end. The span is then 3 - 1 + 1 = 3.
  p.column = number_of(text.substr(dot + 1, dash - dot - 1));
  if (dash != std::string::npos) p.span = number_of(text.substr(dash + 1)) - p.column + 1;
  if (p.row < 1 || p.column < 1 || (dash != std::string::npos && p.span < 1))
    fail("\"" + text + "\" is no place: 2.1 is row 2, column 1");
  return true;
}

// Shared by prompts, fixtures, bars, buttons and the bar of a list. The first test that fits uses
// up the word; one that fits none is reported.
void reader::take_word(screen_prompt& p, const word& w) {
  if (names_function(w)) {
    p.functions.push_back(function_of(w.text, 0));
    return;
  }
  if (take_place(p, w.text)) return;
  if (w.is("currency")) {
    p.has_twin = true;
    return;
  }
  if (w.is("wide")) {
    p.span = 0;
    return;
  }
  // Pages are known by name only once their `page` statement has been read, so it must stand
  // above. They are stored by number, from 1.
  for (std::size_t n = 0; n < screen.pages.size(); ++n)
    if (w.text == "only:" + screen.pages[n]) {
      p.page = std::to_string(n + 1);
      return;
    }
  if (w.is("grows")) {
    p.grows = true;
    return;
  }
  // The limit of 10 with the '=' keeps labels to 9 characters, the same as in take_prompt, whose
  // own check has already run by now.
  if (w.text.size() > 1 && w.text.size() <= 10 && w.text[0] == '=') {
    p.label = w.text.substr(1);
    return;
  }
  for (const auto& known : letter_words)
    if (w.text == known.name) {
      // A size of 0 in the table leaves an earlier size alone, while styles add up, so several of
      // these words can be combined.
      if (known.size) p.size = known.size;
      p.style |= known.style;
      return;
    }
  for (const flag_word& known : flag_words)
    if (w.text == known.name) {
      p.flags |= known.flags;
      return;
    }
  fail("\"" + w.text + "\" isn't known here");
}

// Caption, label and picture have fixed places, and "-" leaves one out. With fewer than three
// words no prompt is added.
void reader::take_prompt(const text_line& l) {
  screen_prompt p;
  p.line = line;
  if (l.words.size() < 3) return fail("a prompt is told by caption, label and picture: Number NU ######");
  if (!l.words[0].is("-")) p.caption = l.words[0].text;
  if (!l.words[1].is("-")) p.label = l.words[1].text;
  // AMT+2 becomes the label AMT with behind = 2. A plus at the start, or one without digits after
  // it, stays part of the label. The suffix is cut off before the length is checked.
  const std::size_t plus = p.label.rfind('+');
  if (plus != std::string::npos && plus > 0 && is_digits(p.label.substr(plus + 1))) {
    p.behind = number_of(p.label.substr(plus + 1));
    p.label.resize(plus);
  }
  if (p.label.size() > 9) fail("labels have up to 9 characters: " + p.label);
  take_picture(p, l.words[2].text);
  // Typed anew, not amended: a full date takes no further digit.
  if (p.flags & (field_flag::numeric | field_flag::date)) p.flags |= field_flag::select_on_entry;
  for (std::size_t n = 3; n < l.words.size(); ++n) take_word(p, l.words[n]);
  // Waits until all words are read, since they can still add flags.
  if (p.picture.empty() && !(p.flags & prompt_flag::hidden)) p.flags |= prompt_flag::display_only;
  if (p.grows && !p.characters) fail("only a free text grows");
  // Stored as a copy; the deeper lines that follow change the prompt inside the block through
  // take_detail.
  screen.blocks.back().prompts.push_back(p);
}

// picture logo 64x48
void reader::take_image(screen_prompt& p, const text_line& l) {
  const std::string extent = l.words.size() > 2 ? l.words[2].text : "";
  const std::size_t by = extent.find('x');
  if (l.words.size() > 1 && !l.words[1].is("-")) p.image = l.words[1].text;
  p.image_width = number_of(extent.substr(0, by));
  p.image_depth = by == std::string::npos ? 0 : number_of(extent.substr(by + 1));
  if (p.image_width < 1 || p.image_depth < 1) fail("a picture is told by name and size: picture logo 64x48");
}

void reader::take_fixture(const text_line& l, prompt_kind kind) {
  if (l.words.size() < 2) return fail("what does it show?");
  screen_prompt p;
  p.line = line;
  p.kind = kind;
  p.flags = prompt_flag::display_only;
  if (kind == prompt_kind::picture) {
    take_image(p, l);
  } else {
    // An empty caption in quotes becomes one blank, so it isn't left empty.
    p.caption = l.words[1].text.empty() ? " " : l.words[1].text;
    p.span = 0;
  }
  // A picture has used up name and size, the others only their text.
  for (std::size_t n = kind == prompt_kind::picture ? 3 : 2; n < l.words.size(); ++n)
    take_word(p, l.words[n]);
  screen.blocks.back().prompts.push_back(p);
}

// bar =LABEL scroll:module.function lies in its row; bar 5 ... stands upright over five.
void reader::take_bar(const text_line& l) {
  screen_prompt p;
  p.line = line;
  p.kind = prompt_kind::bar;
  p.caption.assign(1, ' ');
  // A number from 2 on is the height. A place such as 2.1 isn't all digits, so it goes on to
  // take_word; so does a plain 1, which is reported there.
  for (std::size_t n = 1; n < l.words.size(); ++n)
    if (const int rows = number_of(l.words[n].text); rows > 1)
      p.lines = rows;
    else if (l.words[n].is("reversed"))
      p.flags |= bar_flag::reversed;
    else
      take_word(p, l.words[n]);
  screen.blocks.back().prompts.push_back(p);
}

// "shift-F5" is written Shift+F5, "page-up" Page Up.
std::string key_caption(std::string name) {
  const std::size_t dash = name.find('-');
  // Without a dash, npos + 1 is 0 and both rounds change the first letter, which does no harm.
  for (const std::size_t first : {std::size_t{0}, dash + 1})
    name[first] = static_cast<char>(std::toupper(name[first]));
  // Comes after the capitals, so that shift-f5 is seen with its F and gets the '+' too.
  if (dash != std::string::npos) name[dash] = name[dash + 1] == 'F' ? '+' : ' ';
  return name;
}

// The key does the same as the button, from wherever the cursor is.
void reader::take_button(const text_line& l, std::size_t first) {
  if (l.words.size() < first + 3)
    return fail("a button is told by caption, key and function: File F11 nv.file");
  screen_prompt p;
  p.line = line;
  p.kind = prompt_kind::button;
  p.caption = l.words[first].text;
  p.flags = prompt_flag::hot_spot;
  const word& key_name = l.words[first + 1];
  const std::uint32_t event = key_name.is("-") ? 0 : events_of(key_name.text);
  // insert gives false if an earlier button of this screen has the same event.
  if (event && !button_keys.insert(event).second) fail("another button has this key");
  for (std::size_t n = first + 2; n < l.words.size(); ++n) {
    if (!names_function(l.words[n])) {
      take_word(p, l.words[n]);
      continue;
    }
    p.functions.push_back(function_of(l.words[n].text, event_mask::key(371)));
    if (!event) continue;
    screen.functions.push_back(p.functions.back());
    // The copy answers to the key alone: events written in front of the function count only for
    // the button itself.
    screen.functions.back().mask = event;
  }
  // File with F11 becomes "File {F11}".
  if (event) p.caption += " {" + key_caption(key_name.text) + "}";
  screen.blocks.back().prompts.push_back(p);
}

// The first word is the caption and all the others together are the label, so neither needs more
// than its order.
void reader::take_entry(const text_line& l) {
  screen_prompt p;
  p.line = line;
  p.caption = l.words[0].text;
  p.label = l.from(1);
  p.page = "1";
  screen.blocks.back().prompts.push_back(p);
}

// The choices stand where other fields have their default. What is typed must be one of them, before any
// other function of the field sees it.
void reader::take_choice(screen_prompt& p, const text_line& l) {
  if (l.words.size() < 2) return fail("a choice is told by its code and what it means: choice H Hours");
  // An empty default marks the first choice. Each choice writes at least a ";", so the list button
  // and the check are set up once.
  if (p.default_text.empty()) {
    p.flags |= prompt_flag::list_button | field_flag::select_on_entry;
    p.functions.insert(p.functions.begin(), function_of("changed:screen.take_choice", 0));
  } else {
    p.default_text += '\xFE';
  }
  const std::string code = l.words[1].is("-") ? "" : l.words[1].text, meaning = l.from(2);
  // `choice H Hours` adds "H; - {Hours}", and `choice - None` adds ";{None}" for the empty code.
  p.default_text += code + ";" + (meaning.empty() ? "" : (code.empty() ? "{" : " - {") + meaning + "}");
}

// Belongs to the prompt above it. `picture` is accepted only under a button.
void reader::take_detail(screen_prompt& p, const text_line& l) {
  if (l.words[0].is("choice")) return take_choice(p, l);
  if (l.words[0].is("picture") && p.kind == prompt_kind::button) return take_image(p, l);
  const struct {
    const char* name;
    std::string* text;
  } details[] = {{"help", &p.help},       {"tip", &p.tip},   {"default", &p.default_text},
                 {"allowed", &p.allowed}, {"ends", &p.ends}, {"keys", &p.keys},
                 {"fill", &p.fill},       {"face", &p.face}, {"next", &p.next}};
  for (const auto& d : details)
    if (l.words[0].is(d.name)) {
      // A repeated word adds a further part behind the separator instead of replacing the first,
      // so a long help can go over several lines.
      if (!d.text->empty()) *d.text += '\xFE';
      *d.text += l.from(1);
      return;
    }
  fail("\"" + l.words[0].text +
       "\" isn't known here: a prompt has help, tip, default, choice, allowed, ends, keys, fill, face, next");
}

// A line of a block. Words of the language are small, so that a field may be called Text.
void reader::take_item(const text_line& l) {
  const block_kind kind = screen.blocks.back().kind;
  if (kind == block_kind::buttons) return take_button(l, 0);
  if (kind == block_kind::entries) return take_entry(l);
  // Only an unquoted word in a block of fields can be a keyword; elsewhere it stays empty and the
  // line is read as a prompt. It is compared as written, without small().
  const std::string first = kind == block_kind::fields && !l.words[0].quoted ? l.words[0].text : "";
  if (first == "button") return take_button(l, 1);
  if (first == "bar") return take_bar(l);
  for (const auto& fixture : fixture_words)
    if (first == fixture.name) return take_fixture(l, fixture.kind);
  take_prompt(l);
}

// Lines at the left edge -----------------------------------------------------------------------------------

void reader::take_name(const text_line& l) {
  // Set even if the rest turns out wrong: it tells take_statement that the name has had its turn,
  // so the next statement is read as usual.
  screen.line = line;
  screen.popup = l.words[0].is("popup");
  screen.menu = l.words[0].is("menu");
  // Any other count of words leaves 0, which the range check reports.
  screen.number = l.words.size() == 3 ? number_of(l.words[1].text) : 0;
  screen.name = l.words.size() == 3 ? l.words[2].text : "";
  if (screen.number < 1 || screen.number > 0x3FFF)
    return fail("a text begins with its screen's number, 1 to 16383, and name: screen 12 NV");
  // with_model finds a screen by its small name and ".screen", so file and name have to agree.
  if (small(screen.name) != small(screen.file.substr(0, screen.file.rfind('.'))))
    fail("the file of this screen is called " + small(screen.name) + ".screen");
  for (const screen_text& s : others)
    if (s.number == screen.number) fail("number " + l.words[1].text + " belongs to " + s.file);
}

void reader::take_block(const text_line& l) {
  screen_block b;
  // take_statement lets only these four words in, so what is left is entries.
  b.kind = l.words[0].is("fields")    ? block_kind::fields
           : l.words[0].is("lines")   ? block_kind::lines
           : l.words[0].is("buttons") ? block_kind::buttons
                                      : block_kind::entries;
  b.line = line;
  b.page = first_page;
  // Pages named together share their blocks: after `page A B` at the start, blocks stand on pages
  // 1 to 2. Later pages don't widen blocks already read.
  b.last_page = first_page ? static_cast<int>(screen.pages.size()) : 0;
  for (std::size_t n = 1; n < l.words.size(); ++n) {
    const std::string& text = l.words[n].text;
    const std::string next = n + 1 < l.words.size() ? l.words[n + 1].text : "";
    // A plain number means rows in a list and columns in other blocks.
    if (const int count = number_of(text); count > 0) {
      (b.kind == block_kind::lines ? b.lines : b.columns) = count;
    } else if (b.kind == block_kind::lines && (text.starts_with('=') || names_function(l.words[n]))) {
      take_word(b.bar, l.words[n]);
    } else if (text == "bare") {
      b.bare = true;
    } else if (text == "even") {
      b.even = true;
    } else if (text == "right") {
      b.at_right = true;
    } else if (text == "beside") {
      // This word and the next two take the following word as their value and step over it;
      // without a usable value they are reported as unknown.
      b.beside = true;
    } else if (text == "under" && !next.empty()) {
      b.under = next;
      ++n;
    } else if (text == "from" && number_of(next) > 0) {
      b.from = number_of(next);
      ++n;
    } else if (text == "limit" && number_of(next) > 0) {
      b.limit = number_of(next);
      ++n;
    } else {
      fail("\"" + text + "\" isn't known here");
    }
  }
  if (b.kind == block_kind::lines && b.lines < 2) fail("how many lines does the list show? lines 12");
  // Added even after an error, so that the lines below it still have a block to go to.
  screen.blocks.push_back(b);
}

void reader::take_statement(const text_line& l) {
  const word& first = l.words[0];
  const bool has_name = l.words.size() == 2;
  // The first statement is read as the name whatever its word is.
  if (!screen.line) {
    if (!first.is("screen") && !first.is("popup") && !first.is("menu"))
      fail("a text begins with its screen's number and name: screen 12 NV");
    take_name(l);
  } else if (first.is("fields") || first.is("lines") || first.is("buttons") || first.is("entries")) {
    take_block(l);
  } else if (first.is("module") && has_name) {
    screen.modules.push_back({l.words[1].text, line});
  } else if (first.is("standard") && l.words.size() == 1) {
    screen.standard = true;
  } else if (first.is("customized") && has_name) {
    screen.customized += (screen.customized.empty() ? "" : ",") + l.words[1].text;
  } else if (first.is("begin") && has_name) {
    screen.start = l.words[1].text;
    screen.start_line = line;
  } else if (first.is("page") && has_name && l.words[1].is("-")) {
    first_page = 0;
  } else if (first.is("page") && l.words.size() > 1) {
    // Numbers go on across statements: with two pages known, `page C` starts at 3.
    first_page = static_cast<int>(screen.pages.size()) + 1;
    for (std::size_t n = 1; n < l.words.size(); ++n) screen.pages.push_back(l.words[n].text);
  } else if (first.is("on") && l.words.size() > 2) {
    // All functions of the line share these events, except those that name their own.
    const std::uint32_t mask = events_of(l.words[1].text);
    for (std::size_t n = 2; n < l.words.size(); ++n)
      screen.functions.push_back(function_of(l.words[n].text, mask));
  } else {
    fail("\"" + l.from(0) + "\" isn't known here");
  }
}

void reader::read(const std::string& text) {
  std::istringstream in(text);
  // 0 means that no item has been read since the last line at the left edge; the next indented
  // line then sets the depth.
  int prompt_indent = 0;
  for (std::string row; std::getline(in, row);) {
    const text_line l = split(row, ++line);
    if (l.words.empty()) continue;
    if (!l.indent) {
      take_statement(l);
      prompt_indent = 0;
      continue;
    }
    if (screen.blocks.empty()) {
      fail("what is this part of? fields, lines or buttons begin a block");
      continue;
    }
    // Fetched anew for each row, because a statement can add a block and move the others in
    // memory.
    std::vector<screen_prompt>& prompts = screen.blocks.back().prompts;
    // With items at 2 blanks, a line at 4 is a detail of the last one, and the next line at 2 is a
    // new item.
    if (prompt_indent && l.indent > prompt_indent && !prompts.empty()) {
      take_detail(prompts.back(), l);
      continue;
    }
    prompt_indent = l.indent;
    take_item(l);
  }
  if (!screen.line) {
    line = 1;
    fail("a text begins with its screen's number and name: screen 12 NV");
  }
}
}

// others must not hold this screen itself, or take_name would report its number as taken.
screen_text read_screen_text(const std::string& file, const std::string& text,
                             const std::vector<screen_text>& others, std::vector<std::string>& errors) {
  reader r{{}, others, errors};
  r.screen.file = file;
  r.read(text);
  // A member isn't moved by a plain return, so without std::move the whole screen would be copied.
  return std::move(r.screen);
}

// Screens may open each other, so all names are known before the first text is read.
static screen_text name_line(const std::string& file, const std::string& text) {
  screen_text s;
  s.file = file;
  std::istringstream in(text);
  for (std::string row; std::getline(in, row) && !s.line;) {
    const text_line l = split(row, 0);
    if (l.words.empty()) continue;
    s.line = 1;
    if (l.words.size() == 3) {
      s.number = number_of(l.words[1].text);
      s.name = l.words[2].text;
    }
  }
  return s;
}

// `like NV old new ...` stands for the text of that screen behind its name, with these words exchanged.
static std::string with_model(const std::string& text, const std::map<std::string, std::string>& texts) {
  // Matches at the left edge only and not in the very first line. Just the first such line is
  // replaced.
  const std::size_t at = text.find("\nlike ");
  if (at == std::string::npos) return text;
  const std::size_t end = std::min(text.find('\n', at + 1), text.size());
  const std::vector<word> words = split(text.substr(at + 1, end - at - 1), 0).words;
  // With its pairs complete the line has an even number of words. If one is missing or the model
  // is unknown, the text stays as it is and take_statement reports the line.
  const auto model = words.size() % 2 ? texts.end() : texts.find(small(words[1].text) + ".screen");
  if (model == texts.end()) return text;
  std::istringstream in(model->second);
  std::string body;
  // Skips comments and blank lines, and with them the model's name line, which is read last and
  // dropped. What remains goes into body in one piece.
  for (std::string name; std::getline(in, name) && split(name, 0).words.empty();) {
  }
  std::getline(in, body, '\0');
  // Each pair changes only the first place where the old word occurs, in the body as earlier pairs
  // have left it.
  for (std::size_t n = 2; n < words.size(); n += 2)
    if (const std::size_t old = body.find(words[n].text); old != std::string::npos)
      body.replace(old, words[n].text.size(), words[n + 1].text);
  return text.substr(0, at + 1) + body + text.substr(end);
}

std::vector<screen_text> read_screen_texts(const char* folder, std::vector<std::string>& errors) {
  // Sorted by file name, so the order of screens and errors doesn't depend on how the folder lists
  // its files.
  std::map<std::string, std::string> texts;
  for (const auto& entry : std::filesystem::directory_iterator(folder)) {
    if (entry.path().extension() != ".screen") continue;
    std::ifstream in(entry.path(), std::ios::binary);
    texts[entry.path().filename()] = from_utf8(std::string(std::istreambuf_iterator<char>(in), {}));
  }
  std::vector<screen_text> names, all;
  for (const auto& [file, text] : texts) names.push_back(name_line(file, text));
  // Each screen is read even if an earlier one had errors, and all are returned; the caller has to
  // look at errors.
  for (const auto& [file, text] : texts) {
    std::vector<screen_text> others;
    for (const screen_text& s : names)
      if (s.file != file) others.push_back(s);
    all.push_back(read_screen_text(file, with_model(text, texts), others, errors));
  }
  return all;
}
