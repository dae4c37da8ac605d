/*
 * Runs the field editor keyin() without a window or a keyboard: the functions it calls for bell,
 * clipboard, caret and messages are defined here, and getachar() feeds it keys out of a string. A
 * field holds a text with its inp_vals, type() passes keys through keyin() once, and the tests
 * compare the text, the action code and the counts of bells and messages. painted_field adds a
 * context whose pixels are counted, and list a work record for texts of several lines. They share
 * the current task, the global record and the counters here, so what one test switches on stays on
 * until it's put back.
 */
#include <gtest/gtest.h>
#include "corekit/corekit.h"
#include "global_record.h"
#include "keyin/field.h"
#include "keyin/keyin.h"
#include "platform/drawing.h"
#include "slotio/slotio.h"
#include "textops/textops.h"

static global_record& global = *get_global_record();

// Keys as a user presses them: characters, and names in angle brackets. ------------------------------------

static const struct {
  // Names are written between < and >. The code of a letter with Ctrl is its control character:
  // 'A' - '@' is 65 - 64 = 1. shift goes into last_key_shift beside the code.
  const char* name;
  std::uint16_t code, shift;
} key_names[] = {{"left", key::left, 0},
                 {"right", key::right, 0},
                 {"up", key::up, 0},
                 {"down", key::down, 0},
                 {"home", key::home, 0},
                 {"end", key::end, 0},
                 {"del", key::del, 0},
                 {"bs", key::backspace, 0},
                 {"tab", key::tab, 0},
                 {"enter", key::enter, 0},
                 {"esc", key::esc, 0},
                 {"f5", key::f5, shift_state::special_key},
                 {"shift+tab", key::shift_tab, shift_state::shift},
                 {"ctrl+left", key::ctrl_left, shift_state::ctrl},
                 {"ctrl+right", key::ctrl_right, shift_state::ctrl},
                 {"ctrl+del", key::ctrl_del, shift_state::ctrl},
                 {"mouse", key::mouse_move, 0},
                 {"click", key::mouse_down, 0},
                 {"ctrl+a", 'A' - '@', shift_state::ctrl},
                 {"ctrl+c", 'C' - '@', shift_state::ctrl},
                 {"ctrl+v", 'V' - '@', shift_state::ctrl},
                 {"ctrl+x", 'X' - '@', shift_state::ctrl},
                 {"ctrl+q", 'Q' - '@', shift_state::ctrl},
                 {"ctrl+y", 'Y' - '@', shift_state::ctrl}};

static std::string keys_left, clipboard;
// type() clears bells but not messages. A test that counts messages sets them to 0 itself and can
// then add them up over several calls.
static int bells, messages;

// What the editor asks of the screen and of the desktop.
void ring_bell() { ++bells; }
void put_clipboard(const char* text) { clipboard = text; }
std::string clipboard_text() { return clipboard; }
int keypress_when() { return 0; }
void SetCaretPosKeyin() {}
void ShowCaretKeyin(int) {}
void prompt(std::uint32_t, int) {}
int did_it_change() { return 0; }
// Counts the message and answers 0 at once, as there's nobody to close a window.
int show_message(std::uint32_t, const char*, int, int, const char*, const char*) { return ++messages, 0; }

// Enter follows the last key.
int getachar(inp_vals*) {
  PWS* const task = current_pws();
  task->last_key_shift = 0;
  if (keys_left.empty()) return task->last_key = key::enter;
  task->last_key = keys_left[0];
  // A name needs a < in front and a > somewhere behind it; a < without one is typed as itself.
  if (const std::size_t end = keys_left.find('>'); keys_left[0] == '<' && end != std::string::npos) {
    const std::string name = keys_left.substr(1, end - 1);
    keys_left.erase(0, end + 1);
    for (const auto& k : key_names)
      if (name == k.name) {
        // Told by the code alone: those from mouse_down upwards count as the mouse's. The task
        // keeps this between keys, so it's set anew for each named one.
        task->keyin_block->by_mouse = k.code >= key::mouse_down;
        task->last_key_shift = k.shift;
        return task->last_key = k.code;
      }
    // A misspelt name fails the test and leaves the field with Esc, so the keys behind it aren't
    // typed into a field that has missed one.
    ADD_FAILURE() << "no key " << name;
    return key::esc;
  }
  keys_left.erase(0, 1);
  return task->last_key;
}

struct field {
  char text[2050] = "";
  prompt_descriptor place{.x = 10, .y = 10, .width = 200, .depth = 20, .font_size = 12};
  inp_vals in;

  // Puts back what an earlier field may have left in the task. Overwriting, for one, belongs to
  // the task and not to the field, so a case with <ctrl+q> would otherwise change how the next one
  // types.
  explicit field(const char* picture, const char* before = "", std::uint32_t flags = 0,
                 std::uint32_t flags2 = 0) {
    PWS* const task = current_pws();
    task->curprompt = 0;  // another place than the last one
    task->curline = 1;
    task->edit_state = 0;
    task->overwrite = false;
    task->lower(flag::changed);
    std::strcpy(text, before);
    in.picture = picture;
    in.text = text;
    in.field_flags = flags;
    in.field_flags2 = flags2;
    in.prompt_desc = &place;
    // The same number that select() puts into dragprompt and that list uses for its lines. A
    // selection is this field's only while the two agree.
    task->curprompt = 5;
  }
  // What stands in the field after the keys; in.action_code says how it was left.
  const char* type(const char* keys) {
    // Enter comes by itself when the keys run out, so keyin() returns even for an empty string,
    // which then tests Enter alone. The text stays in the field for the next call.
    keys_left = keys;
    bells = 0;
    keyin(&in);
    return text;
  }
};

// ----------------------------------------------------------------------------------------------------------

TEST(editor, shows_texts_through_pictures) {
  // text is what is stored and shown is what the picture makes of it. Figures fill their places
  // from the right, so 5 becomes 0.05, and ten digits in eight places push the extra ones to the
  // front: 12345,678.90. A date fills from the left and leaves blanks: 12 becomes 12/ / with two
  // blanks for each part that is missing.
  static const struct {
    const char *picture, *text, *shown;
  } cases[] = {
      {"", "Jane Doe", "Jane Doe"},
      {"Task: ~ ", "sal", "Task: sal"},
      {"##/##/##", "123126", "12/31/26"},
      {"##/##/##", "12", "12/  /  "},
      {"##/##/##", "12312026", "12/31/2026"},
      {"(###) ###-####", "5551234567", "(555) 123-4567"},
      {"\\#@|x", "A", "#A "},
      {"{{x60,c=_#}}#", "7", "{{x60,c=_#}}7"},
      {">###,###.##", "", ""},
      {">###,###.##", "5", "0.05"},
      {">###,###.##", "12345", "123.45"},
      {">###,###.##", "123456", "1,234.56"},
      {">###,###.##", "-12345", "-123.45"},
      {">###,###.##", "-5", "-0.05"},
      {">###,###.##", "1234567890", "12345,678.90"},
      {">$###,###.##%", "123456", "$1,234.56%"},
      // Markup before a figure takes no places.
      {">###,###.##", "{{c=red,a0}}-1500", "{{c=red,a0}}-15.00"},
      {">###,###.##", "{{c=red}}{{a0}}-5", "{{c=red}}{{a0}}-0.05"},
      {">$###,###.##", "{{a0}}123456", "${{a0}}1,234.56"},
      {">###,###.##", "{{a0}}", "{{a0}}"},
      {"##/##/####", "{{c=red}}12312026", "{{c=red}}12/31/2026"},
  };
  for (const auto& c : cases) {
    char text[100];
    std::strcpy(text, c.text);
    const inp_vals in{.picture = c.picture, .text = text};
    field_picture picture;
    shown_field shown;
    read_picture(in, &picture);
    lay_out(in, picture, &shown);
    EXPECT_STREQ(shown.text, c.shown) << c.picture;
    const int length = static_cast<int>(std::strlen(text));
    const char* const markup_end = std::strrchr(text, '}');
    // place[n] must lead from a character of the text to the same character on show: in 12/31/26
    // the digit with n = 2 stands at 3, behind the slash. Markup in front of the figure is passed
    // over, up to the last brace.
    for (int n = markup_end ? static_cast<int>(markup_end + 1 - text) : 0; n < length; ++n)
      EXPECT_EQ(shown.text[shown.place[n]], text[n]) << c.picture << " " << n;
  }
}

TEST(editor, types_into_every_kind_of_field) {
  using namespace field_flag;
  constexpr std::uint32_t amount = numeric | two_decimals;
  // before and after are the stored texts, without the signs of the picture. An amount is stored
  // in cents: 12.5 is typed and 1250 kept, and a plain 12 becomes 1200. A minus may come first or
  // last, and both end up in front.
  static const struct {
    const char *picture, *before, *keys, *after;
    // bells counts keys that weren't taken, and <ctrl+q> rings once itself when it turns to
    // overwriting. A time is stored with its P in front: 9:30p becomes P930, and 9:5 is filled up
    // to 950.
    std::uint32_t flags = 0, flags2 = 0;
    int bells = 0;
  } cases[] = {
      {"", "", "abc<left><left>X", "aXbc"},
      {"", "abc", "X<end>Y<bs><bs>Z", "XabZ"},
      {"", "abc", "X", "X", select_on_entry},
      {"", "one two three", "<ctrl+right><ctrl+right><ctrl+y>", "one two "},
      {"", "abc", "<ctrl+q>XY", "XYc", 0, 0, 1},
      {"@@-##", "", "7ab12", "ab12", 0, 0, 1},
      {"@@-##", "ab12", "<end>3", "ab12", 0, 0, 1},
      {"(###) ###-####", "", "555-123-4567", "5551234567"},
      {"(###) ###-####", "5550000000", "(555) 123.4567", "5551234567", select_on_entry},
      {"@@", "", "\xE4\xFF", "\xE4", 0, 0, 1},
      {"", "", "ab c.d", "Ab C.D", word_capitals},
      {"", "", "\xE4rger", "\xC4rger", word_capitals},
      {"", "", "no. yes", "no. Yes", sentence_capitals},
      {"", "", "ab\xFC", "AB\xDC", upper_case},
      {"*", "", "x1", "Y", answer, 0, 1},
      {"*", "Y", "n", "N", answer},
      {"", "abc", "x<bs><del>", "abc", no_changes},
      {"", "a{{c=red}}b", "<end><left><left>X", "Xa{{c=red}}b"},
      {"", "{{c=red}}ab", "<right>X", "{{c=red}}aXb"},
      {"", "{{c=red}}ab", "<home><del>X", "X{{c=red}}b"},
      {"", "a{{c=red}}b{{c=blue}}", "<end><bs>X", "a{{c=red}}X{{c=blue}}"},
      {"", "a{{c=red}}b", "<end><left><bs>X", "X{{c=red}}b"},
      {"", "{{c=red}}ab", "<ctrl+q><home>X", "{{c=red}}Xb", 0, 0, 1},
      {"", "one {{c=red, b}}two three", "<home><ctrl+right><ctrl+right>X", "one {{c=red, b}}two Xthree"},
      {"", "one {{c=red, b}}two", "<end><ctrl+left>X", "one {{c=red, b}}Xtwo"},
      // Money as on paper
      {">###,###.##", "", "12.5", "1250", amount},
      {">###,###.##", "", "12", "1200", amount},
      {">###,###.##", "", ".5", "50", amount},
      {">###,###.##", "", "-7", "-700", amount},
      {">###,###.##", "", "7-", "-700", amount},
      {">###,###.##", "", "007", "700", amount},
      {">###,###.##", "", "1.234", "123", amount, 0, 1},
      {">###,###.##", "", "12.5<bs>7", "1270", amount},
      {">###,###.##", "", "12.5<bs><bs><bs>", "100", amount},
      {">###,###.##", "", "5<bs>", "", amount},
      {">###,###.##", "1250", "3", "12350", amount},
      {">###,###.##", "1250", "3", "300", amount | select_on_entry},
      {">###,###.##", "00", "3", "300", amount},
      {">###,###.##", "1250", "<right>9", "1290", amount},
      {">###,###.##", "1250", "<home><del>", "250", amount},
      {">###,###.##", "100500", "<home><del>2", "200500", amount},
      {">###,###.##", "100000", "<home><right><bs>2", "200000", amount},
      {">###,###.##", "100500", "<home><del>", "500", amount},
      {">###,###.##", "5350", "<home><del><del><del><del>9", "900", amount},
      {">###,###.##", "1255", "<home><right><right><del>7", "1275", amount},
      {">###,###.##", "1255", "<home><right><right><del><del>7", "1270", amount},
      {">###,###.##", "000", "<home><del>7", "700", amount},
      {">###,###.##", "-500", "<bs>6", "-600", amount},
      {">###,###.##", "-500", "<bs><bs>", "", amount},
      {">####", "100", "<home><del>2", "200", numeric},
      {">####", "0012", "<left>", "0012"},
      {">####", "", "0120", "120", numeric},
      {"######", "", "0120", "0120"},
      {">####", "", "12.5", "12", numeric, 0, 1},
      {">####", "", "1.<bs>2", "12", numeric},
      {">####", "", "12.00", "12", numeric},
      {">###,###.##", "", "-", "00", amount},
      {">###,###.##", "-1250", "<home><del>", "1250", amount},
      {">###,###.##", "1250", "<ctrl+q><home>9", "9250", amount, 0, 1},
      {">###,###.##", "123400", "<ctrl+q><home><del>9", "923400", amount, 0, 1},
      {">*###.##", "", "12.5%", "%1250", amount},
      {">*###.##", "%1250", "%", "1250", amount},
      {">###.##", "", "123.45", "12345", amount | leave_when_full},
      {"####", "1234", "<ctrl+q>98", "9834", leave_when_full, 0, 1},
      {"", "", "a<tab>b", "a    b", types_tab},
      {">###:##", "", "9:30p", "P930", 0, field_flag2::time},
      {"####", "", "9:30p", "P930", 0, field_flag2::time},
      {"####", "", "430+", "P430", 0, field_flag2::time},
      {"####", "", "9:5", "950", 0, field_flag2::time},
      {"####", "", "9:30<bs>5", "935", 0, field_flag2::time},
      {"####", "930", ":45", "945", 0, field_flag2::time},
      {">###:##", "", "100:30", "10030", 0, field_flag2::time},
      {"", "4000+12.7", "<right>+9", "4000+912.7", 0, field_flag2::accounts},
  };
  for (const auto& c : cases) {
    // A new field for each case, because type() leaves its text, caret and mode behind.
    field f(c.picture, c.before, c.flags, c.flags2);
    EXPECT_STREQ(f.type(c.keys), c.after) << c.picture << " " << c.before << " " << c.keys;
    EXPECT_EQ(bells, c.bells) << c.picture << " " << c.before << " " << c.keys;
  }
}

// 1,234,567.80 must not become 123,456.78. What was typed stays, to be put right.
TEST(editor, refuses_a_number_that_has_no_room) {
  // The picture has eight places. 1234567.8 makes nine digits and is refused, while 999999.99-
  // just fits, as the minus needs no place of its own. A third decimal is refused when it tells
  // something, as in 12.345, but a 0 there is dropped.
  static const struct {
    const char *keys, *after;
    bool refused = true;
  } cases[] = {{"1234567.8", "123456780"},
               {"999999.99-", "-99999999", false},
               {"12.345", "1234"},
               {"12.340", "1234", false},
               {"12.345<bs>5", "1235", false}};
  for (const auto& c : cases) {
    field f(">###,###.##", "100",
            field_flag::numeric | field_flag::two_decimals | field_flag::select_on_entry);
    messages = 0;
    EXPECT_STREQ(f.type(c.keys), c.after) << c.keys;
    EXPECT_EQ(messages, c.refused) << c.keys;
    // Enter alone on the same text: what was refused is refused a second time, so the count is 2,
    // and what was good still gives none.
    f.type("");
    EXPECT_EQ(messages, 2 * c.refused) << c.keys << ", and Enter again";
  }
  field phone("(###) ###-####");
  messages = 0;
  // Eleven digits for ten places. Selecting it all and typing a number that fits ends the refusal,
  // so the count stays at 1.
  phone.type("1-800-555-0134");
  EXPECT_EQ(messages, 1);
  phone.type("<ctrl+a>800-555-0134");
  EXPECT_EQ(messages, 1);
}

// Nor 12,50 the 1,250 that its digits make.
TEST(editor, refuses_a_comma_before_decimals) {
  // Digits behind a comma must come in threes up to the next comma, the point or the end. So
  // 1,234,567.89 passes and 12,50 doesn't, and a comma with no digit behind it, as in 12,.5, does
  // no harm. What counts is the line after its corrections: 1,234<bs>5 is 1,235 and passes.
  static const struct {
    const char* keys;
    bool refused = true;
  } cases[] = {{"12,50"},
               {"1,5"},
               {"0,5"},
               {"1,2,345"},
               {"1,234,567.89", false},
               {"1,234", false},
               {"12,.5", false},
               {"12,5<bs>50"},
               {"12,5<ctrl+a>1250", false},
               {",50"},
               {"1,234<bs>5", false},
               {"1,234<home>5", false},
               {"12,50<home>3"},
               {"12,50<home><del>"},
               {"12,5<bs>.5", false}};
  // Each case is typed into an amount and into a free quantity. The allowed characters of the
  // quantity have no comma, yet a wrong one must be noticed there too.
  for (const auto& c : cases)
    for (const char* picture : {">###,###,###.##", "~"}) {
      const bool quantity = *picture == '~';
      field f(picture, "100",
              field_flag::select_on_entry | (quantity ? 0 : field_flag::numeric | field_flag::two_decimals));
      f.in.allowed_chars = quantity ? "0123456789.-" : nullptr;
      messages = 0;
      f.type(c.keys);
      EXPECT_EQ(messages, c.refused) << picture << " " << c.keys;
      // A digit in front doesn't repair a wrong comma, so the refusal comes again and the count is
      // 2. It must not be forgotten merely because the field was entered anew.
      f.type("<home>3");
      EXPECT_EQ(messages, 2 * c.refused) << picture << " " << c.keys << ", and a digit in front";
      current_pws()->select_on_entry = true;  // as the screen has it after a refusal
      // With the whole text selected, the 7 replaces it, and the refusal goes with the text it
      // belonged to.
      f.type("7");
      EXPECT_EQ(messages, 2 * c.refused) << picture << " " << c.keys << ", and put right";
    }
}

TEST(editor, refuses_decimals_where_only_digits_go) {
  // A point with nothing behind it passes, but 12.0 is refused although its decimal is zero. The
  // colon of 1:30 is no decimal point, and <ctrl+del> empties the line and ends the refusal with
  // it.
  for (const auto& [keys, refused] : {std::pair{"1.5", true},
                                      {"12.0", true},
                                      {"12.", false},
                                      {"12.<bs>", false},
                                      {"1:30", false},
                                      {"1.5<ctrl+del>", false}}) {
    field f("~", "100", field_flag::select_on_entry);
    f.in.allowed_chars = "0123456789";
    messages = 0;
    f.type(keys);
    EXPECT_EQ(messages, refused) << keys;
  }
}

TEST(editor, takes_one_figure_into_a_quantity) {
  // The minus typed last moves to the front: .5- behind 12 gives -12.5. A second point rings and
  // is left out, so 1.2.3 becomes 1.23. In the last case the point is typed over the point that is
  // there and is fine; the one bell is that of <ctrl+q>.
  static const struct {
    const char *before, *keys, *after;
    int bells = 0;
  } cases[] = {{"", "-2.5", "-2.5"},        {"", "5-", "-5"},
               {"", "-5-", "-5-"},          {"", "1.2.3", "1.23", 1},
               {"12", "<end>.5-", "-12.5"}, {"1.5", "<ctrl+q><right>.7", "1.7", 1}};
  for (const auto& c : cases) {
    field f("~", c.before);
    f.in.allowed_chars = "0123456789.-";
    EXPECT_STREQ(f.type(c.keys), c.after) << c.before << " " << c.keys;
    EXPECT_EQ(bells, c.bells) << c.before << " " << c.keys;
  }
  // A paste is taken whole or not at all. 1,000.5 loses its comma and its blank, while 5-3, 1.2.3
  // and 12,5 aren't one plain figure and leave the 4 as it was.
  for (const auto& [pasted, after] :
       {std::pair{"-7.5", "-7.5"}, {"5-3", "4"}, {"1.2.3", "4"}, {"1,000.5 ", "1000.5"}, {"12,5", "4"}}) {
    field f("~", "4", field_flag::select_on_entry);
    f.in.allowed_chars = "0123456789.-";
    clipboard = pasted;
    EXPECT_STREQ(f.type("<ctrl+v>"), after) << pasted;
  }
}

TEST(editor, takes_digits_from_the_right_where_the_company_likes_it) {
  // From here on digits fill the cents first: a 5 is stored as 05, where the other tests get 500
  // for it. A typed point goes back to counting from the point, so 12. is 1200 and 12.5 is 1250.
  global.implied_decimals = true;
  static const struct {
    const char *before, *keys, *after;
  } cases[] = {{"", "5", "05"},
               {"", "1250", "1250"},
               {"", "1250<bs>", "125"},
               {"", "5<bs>", ""},
               {"1250", "7", "12507"},
               {"00", "7", "07"},
               {"", "-5", "-05"},
               {"", "12345678", "12345678"},
               {"12345678", "9", "123456789"},  // and is refused
               {"100500", "<home><del>2", "200500"},
               {"-05", "<bs>6", "-06"},
               {"", "12.5", "1250"},  // as a calculator takes it
               {"", "12.", "1200"},
               {"", "5.25<bs><bs><bs><bs>1250", "1250"},
               {"", ".5", "50"},
               {"1250", ".", "1250"},
               {"", "1250<left><left>.", "1250"},
               {"-05", "<bs><bs>", ""}};
  for (const auto& c : cases) {
    field f(">###,###.##", c.before, field_flag::numeric | field_flag::two_decimals);
    EXPECT_STREQ(f.type(c.keys), c.after) << c.before << " " << c.keys;
  }
  // The setting is global. Left on, it would turn the whole amounts typed in later tests into
  // cents.
  global.implied_decimals = false;
}

TEST(editor, leaves_the_field_as_the_keys_say) {
  // An arrow leaves the field only when the caret can't move further: left at the start, right at
  // the end. Special keys and exit characters are also handed over in exit_key, which is 0
  // otherwise.
  static const struct {
    const char* keys;
    int event;
    std::uint32_t flags = 0;
    int exit_key = 0;
  } cases[] = {{"", field_event::enter},
               {"<tab>", field_event::next},
               {"<shift+tab>", field_event::previous},
               {"<left>", field_event::previous},
               {"<end><right>", field_event::next},
               {"<up>", field_event::up},
               {"<esc>", field_event::esc},
               {"<f5>", field_event::special_key, 0, key::f5},
               {"*", field_event::exit_char, 0, '*'},
               {"<end>d<tab>", field_event::enter, field_flag::leave_when_full}};
  for (const auto& c : cases) {
    // The picture has four places and abc fills three. With leave_when_full the d takes the last
    // one and ends the field as Enter would; had the tab been read, the event would be next.
    field f("****", "abc", c.flags);
    f.in.exit_chars = "*";
    f.type(c.keys);
    EXPECT_EQ(f.in.action_code, c.event) << c.keys;
    EXPECT_EQ(f.in.exit_key, c.exit_key) << c.keys;
  }
}

TEST(editor, completes_dates) {
  // A fixed day, so that the years filled in below don't depend on when the tests run.
  global.today = date_text_to_day("03152026");
  // Parts that weren't typed come from the date that stood there: 7 over 031526 changes only the
  // month. A day beyond the month's end moves back to it, so 0230 in 2026 becomes 022826. Digits
  // that can be split in two ways, or make no date, stay as typed.
  static const struct {
    const char *picture, *before, *keys, *after;
  } cases[] = {
      {"##/##/##", "031526", "7", "071526"},
      {"##/##/##", "031526", "07", "030726"},
      {"##/##/##", "031526", "1231", "123126"},
      {"##/##/##", "031526", "0230", "022826"},
      {"##/##/####", "03152026", "123199", "12311999"},
      {"##/##/####", "03152026", "311", "03112026"},
      {"##/##/####", "03152026", "", "03152026"},
      {"##/##/####", "03152026", "1/2/27", "01022027"},
      {"##/##/####", "03152026", "1-15-2027", "01152027"},
      {"##/##/####", "03152026", "3152027", "03152027"},
      {"##/##/##", "031526", "130125", "130125"},  // no date, and none is made of it
      {"##/##/##", "12--26", "0704", "070426"},    // what stood there was none: today's year
      {"##/##/####", "03152026", "1/5", "01052026"},
      {"##/##/####", "03152026", "7/", "07152026"},
      {"##/##/####", "03152026", "12/", "12152026"},
      {"##/##/####", "03152026", "7/<bs><bs>07", "03072026"},
      {"##/##/####", "03152026", "1-5-27-", "01052027"},
      {"##/##/####", "03152026", "31/12", "3112"},  // neither are these
      {"##/##/####", "03152026", "1/15/2", "01152"},
      {"##/##/####", "03152026", "1152027", "1152027"},  // 1/15 or 11/5
      {"##/##/####", "03152026", "1/15/2<bs>27", "01152027"},
  };
  for (const auto& c : cases) {
    field f(c.picture, c.before, field_flag::date | field_flag::select_on_entry);
    EXPECT_STREQ(f.type(c.keys), c.after) << c.keys;
    // Enter once more must change nothing: a date that has been completed isn't completed again,
    // and one that wasn't stays as it was typed.
    EXPECT_STREQ(f.type(""), c.after) << c.keys << ", and Enter again";
  }
  // The year is 2025 while today is in 2026, so the 2025 expected below can only come from the
  // date that the field had at first.
  field f("##/##/####", "03152025", field_flag::date | field_flag::select_on_entry);
  messages = 0;
  f.type("31/12<ctrl+del>");
  EXPECT_EQ(messages, 0);                    // the line goes, with its date
  current_pws()->select_on_entry = true;     // as the screen asks when it refuses a text
  EXPECT_STREQ(f.type("1231"), "12312025");  // the year isn't taken from what was refused
}

TEST(editor, does_as_its_task_asks) {
  static const struct {
    // Points to the switch in the task, so one loop can turn it on for a case and off again behind
    // it. Left on, it would change how the fields of later cases are left.
    std::atomic<bool> PWS::*asked;
    const char *keys, *after;
    int event;
    std::uint32_t flags = field_flag::date;
  } cases[] = {{&PWS::any_date, "02302150", "02302150", field_event::enter},
               {&PWS::leaves_on_moves, "1<left>", "1", field_event::move, 0},
               {&PWS::home_is_top, "1<end>", "1", field_event::bottom, 0},
               {&PWS::leave_after_key, "12", "1", field_event::changed, 0}};
  PWS* const task = current_pws();
  for (const auto& c : cases) {
    field f("##/##/####", "", c.flags);
    task->*c.asked = true;
    EXPECT_STREQ(f.type(c.keys), c.after);
    EXPECT_EQ(f.in.action_code, c.event) << c.keys;
    task->*c.asked = false;
  }

  // Columns count from 1, so two steps to the right end at 3. report_moves must be off again once
  // the editor has returned.
  field reporting("", "abc", 0, field_flag2::report_moves);
  reporting.type("<right><right>");
  EXPECT_TRUE(task->caret_moved && !task->report_moves);
  EXPECT_EQ(task->caret_column, 3);

  field time("####", "930", 0, field_flag2::time), answer("@", "", field_flag::answer);
  task->lower(flag::changed);
  EXPECT_STREQ(time.type("p"), "P930");
  EXPECT_TRUE(task->has(flag::changed));
  answer.in.allowed_chars = "YN";
  // The 1 is taken as Y although allowed_chars names only Y and N, and the q behind it changes
  // nothing.
  EXPECT_STREQ(answer.type("1q"), "Y");
}

// The picture of a window with one field, and what of it has been painted.
struct painted_field : field {
  using field::field;
  ~painted_field() { destroy_context(in.dc); }
  void paint(const char* keys) {
    // Made by the first paint() and kept, so a field can be painted again after its width or its
    // keys have changed.
    if (!in.dc) in.dc = create_context(300, 60);
    in.colours = &colours;
    // The field's own colours don't include this red, so what the editor painted can be told from
    // what it left alone.
    fill_box(in.dc, {0, 0, 300, 60}, find_brush(outside));
    type(keys);
  }
  // Only exact matches count. Pixels at the edge of a letter, mixed from text and ground, are
  // therefore taken for ink when a test subtracts the ground from the box.
  int count(box part, colour c) const {
    int found = 0;
    for (int y = part.y; y < part.y + part.depth; ++y)
      for (int x = part.x; x < part.x + part.width; ++x) found += colour_at(in.dc, x, y) == c;
    return found;
  }
  static constexpr colour outside = rgb(255, 0, 0), ground = rgb(250, 250, 200);
  colour_block colours{.lower = ground, .upper = ground, .text = rgb(0, 0, 128)};
};

TEST(editor, paints_its_own_box_and_keeps_the_caret_in_it) {
  const std::string long_text(500, 'W');
  for (const char* keys : {"", "ab", long_text.c_str(), "<home>", "<end>", "<end><bs><bs>"}) {
    painted_field f("", long_text.c_str());
    f.paint(keys);
    // The context has 300 * 60 = 18000 pixels and the box 200 * 20 = 4000, so exactly 14000 must
    // keep the outer colour. More would mean a hole in the box, fewer a spill beyond it. The next
    // line wants over 100 pixels of ink in the box.
    EXPECT_EQ(f.count({0, 0, 300, 60}, f.outside), 300 * 60 - f.place.width * f.place.depth) << keys;
    EXPECT_LT(f.count({10, 10, 200, 20}, f.ground), 200 * 20 - 100) << keys;
    const PWS* const task = current_pws();
    EXPECT_GE(task->caret_x, f.place.x);
    EXPECT_LT(task->caret_x, f.place.x + f.place.width);
  }
}

TEST(editor, keeps_a_text_within_its_width) {
  PWS* const task = current_pws();
  painted_field f("~");
  // Of the 200 pixels of the box the text may use 60. auto_advance makes the editor go on to the
  // next field when no more fits, so the rest of the 40 letters isn't typed, and from x = 80 on
  // there is only ground.
  f.in.max_width = 60;
  task->auto_advance = true;
  f.paint(std::string(40, 'W').c_str());
  task->auto_advance = false;
  EXPECT_EQ(f.in.action_code, field_event::next);
  EXPECT_LT(std::strlen(f.text), 10u);
  EXPECT_EQ(f.count({80, 10, 130, 20}, f.ground), 130 * 20);
}

// Two that differ only where the box ends would look alike if they were cut: both show as stars.
TEST(editor, never_shows_a_part_of_a_figure) {
  for (const char* picture : {">###,###.##", "##/##/####", "~"}) {
    const auto ink = [&](const char* text) {
      painted_field f(picture, text, *picture == '~' ? field_flag::display_only : field_flag::no_changes);
      f.place.further[0] = *picture == '~' ? 0x10 : 0;  // at the right
      // Too narrow for eight digits, so something else has to be shown in their place.
      f.place.width = 24;
      f.paint("");
      return 24 * 20 - f.count({10, 10, 24, 20}, f.ground);
    };
    // Ones and eights need different ink, so the same count for both means that no digit is on
    // show. This line makes sure that the box isn't simply empty, which would pass the next one
    // too.
    EXPECT_GT(ink("11111111"), 0);
    EXPECT_EQ(ink("11111111"), ink("88888888")) << picture;
  }
}

// The commas go first, then stars stand for it.
TEST(editor, never_cuts_a_digit_at_the_edge) {
  const auto ink = [](const char* picture, const char* text, int width) {
    painted_field f(picture, text, field_flag::no_changes);
    f.place.text_x = 4;
    f.place.width = static_cast<std::int16_t>(width);
    f.paint("");
    return width * 20 - f.count({10, 10, width, 20}, f.ground);
  };
  const char *const with_commas = ">###,###.##", *const without = ">######.##";
  for (int width = 30; width < 90; ++width) {
    // The ones tell what stars look like at this width: if the fours need the same ink, neither
    // shows its digits. Otherwise the fours must look as they do in a box of 120, with commas or
    // without. Any other count would be a figure that was cut.
    const int shown = ink(with_commas, "44444444", width), stars = ink(with_commas, "11111111", width);
    EXPECT_TRUE(shown == stars || shown == ink(with_commas, "44444444", 120) ||
                shown == ink(without, "44444444", 120))
        << width;
  }
}

// 92 pieces in stock are not 92.0000. A rate of 7.0000 that can be typed over keeps its decimals.
TEST(editor, leaves_out_decimals_that_tell_nothing) {
  const auto ink = [](const char* picture, const char* text, std::uint32_t flags) {
    painted_field f(picture, text, flags | field_flag::display_only);
    f.paint("");
    return 200 * 20 - f.count({10, 10, 200, 20}, f.ground);
  };
  constexpr char quantity[] = ">###,###.####", whole[] = ">###,###";
  // 920000 with four decimals is 92 and must look like a 92 from a picture without decimals.
  // 925000 is 92.5 and keeps them, and so does a 92 in a field that isn't marked no_changes.
  EXPECT_EQ(ink(quantity, "920000", field_flag::no_changes), ink(whole, "92", field_flag::no_changes));
  EXPECT_NE(ink(quantity, "925000", field_flag::no_changes), ink(whole, "92", field_flag::no_changes));
  EXPECT_NE(ink(quantity, "920000", 0), ink(whole, "92", 0));
}

// "Case of 10 romance bouqu" ends in dots, which leave the upper half of the line free.
TEST(editor, tells_that_a_shown_text_goes_on) {
  painted_field f("", "WWWWWWWWWWWWWWWW", field_flag::display_only);
  f.paint("");
  // Looks at a strip in the upper half of the line, from x = 80 to 87. In the wide box a W leaves
  // ink there; in the one of 80, which ends at x = 90, only the dots are there, down at the foot
  // of the line.
  EXPECT_LT(f.count({80, 10, 8, 10}, f.ground), 8 * 10);
  f.place.width = 80;
  f.paint("");
  EXPECT_EQ(f.count({80, 10, 8, 10}, f.ground), 8 * 10);
}

// What is selected tells where the next key goes: a caret would cover its first letter.
TEST(editor, has_no_caret_beside_a_selection) {
  painted_field f("", "I", field_flag::select_on_entry);
  f.paint("");
  // A height of 0 stands for no caret. <right> then drops the selection, and the caret has a
  // height again.
  EXPECT_EQ(current_pws()->caret_height, 0);
  f.paint("<right>");
  EXPECT_GT(current_pws()->caret_height, 0);
}

// The words of a label are its picture. "Order no." is painted while the number beside it is selected.
TEST(editor, marks_nothing_in_a_label) {
  PWS* const task = current_pws();
  const auto ground = [&](std::uint16_t selected_to) {
    painted_field f("no.", "", field_flag::display_only);
    task->dragprompt = task->curprompt;
    task->sel_first_line = task->sel_last_line = 1;
    // Places count from 1 and sel_end lies one behind the selection, so 1 to 1 selects nothing,
    // while 1 to 5 takes in the whole label. Both must leave the same ground.
    task->sel_start = 1;
    task->sel_end = selected_to;
    f.paint("");
    // 0 stands for no selection. Without this the next field with the same number would be painted
    // with a mark.
    task->sel_start = 0;
    return f.count({10, 10, 200, 20}, f.ground);
  };
  EXPECT_EQ(ground(5), ground(1));
}

TEST(editor, neither_shows_nor_copies_a_guarded_amount) {
  const flag_scope hides(current_pws(), flag::hide_amounts);
  // Paints the amount, tries to copy it and gives the ink it took. The clipboard is cleared first,
  // so anything found in it came from this <ctrl+c>.
  const auto ink = [](const char* text, std::uint32_t flags) {
    painted_field f(">###,###.##", text, flags, field_flag2::two_state);
    clipboard.clear();
    f.paint("<ctrl+c>");
    EXPECT_EQ(clipboard, "");
    return 200 * 20 - f.count({10, 10, 200, 20}, f.ground);
  };
  // Something is shown, but the same for 5 as for 88888888, so neither the digits nor their number
  // can be guessed from it.
  EXPECT_GT(ink("5", field_flag::display_only), 0);
  EXPECT_EQ(ink("5", field_flag::display_only), ink("88888888", field_flag::display_only));
  EXPECT_EQ(ink("5", field_flag::no_changes), ink("88888888", field_flag::no_changes));
}

TEST(editor, shows_its_template) {
  char text[] = "12";
  // Places without a character show what belongs there: 0 for a digit and X for any sign. A figure
  // is filled up from the left, so 12 becomes 0,012.
  for (const auto& [picture, expected] : {std::pair{"##-#*", "12-0X"}, {">#,###", "0,012"}}) {
    const inp_vals in{.picture = picture, .text = text, .show_template = true};
    field_picture places;
    shown_field shown;
    read_picture(in, &places);
    lay_out(in, places, &shown);
    EXPECT_STREQ(shown.text, expected);
  }
}

TEST(editor, takes_clicks_for_places_and_words) {
  // The box begins at x = 10. A click at 205 lies behind the text and puts the caret at its end,
  // 11 puts it before the a, and 13 with click_word selects abc, which the X then replaces.
  static const struct {
    int x, state;
    std::uint32_t flags;
    const char* after;
  } cases[] = {{205, edit_bit::clicked, 0, "abc defX"},
               {11, edit_bit::clicked, 0, "Xabc def"},
               {13, edit_bit::clicked | edit_bit::click_word, 0, "X def"},
               {13, edit_bit::clicked | edit_bit::click_line, 0, "X"},
               {205, 0, 0, "abc defX"},                     // the click led here from another field
               {205, edit_bit::click_word, 0, "abc defX"},  // where a word was selected
               {205, 0, field_flag::select_on_entry, "X"}};
  PWS* const task = current_pws();
  for (const auto& c : cases) {
    painted_field f("", "abc def", c.flags);
    // Set after the field was made, because its constructor clears edit_state.
    task->edit_state = static_cast<std::uint16_t>(c.state);
    task->keyin_block->pressed = true;
    task->mousex = static_cast<std::int16_t>(c.x);
    task->mousey = 15;
    f.paint("X");
    EXPECT_STREQ(f.text, c.after) << c.x << " " << c.state;
  }
}

TEST(editor, goes_on_after_a_look_at_the_mouse) {
  using namespace field_flag;
  constexpr std::uint32_t amount = numeric | two_decimals;
  static const struct {
    const char *picture, *before, *keys, *after;
    std::uint32_t flags;
    int event = field_event::pointer_move;
  } cases[] = {{">###,###.##", "", "12.<mouse>5", "1250", amount},
               {">###,###.##", "", ".<mouse>5", "50", amount},
               {">###,###.##", "1250", "<mouse>7", "700", amount | select_on_entry},
               {">###,###.##", "1250", "<click>7", "700", amount | select_on_entry, field_event::press},
               {"##/##/##", "031526", "12<mouse>31", "123126", date | select_on_entry},
               {"##/##/##", "031526", "12<click>31", "123126", date | select_on_entry, field_event::press}};
  current_pws()->mousex = 300;  // beside the field
  const auto type_with_mouse = [](const auto& c) {
    field f(c.picture, c.before, c.flags);
    // keyin() returns when it meets the mouse and reports this in action_code. The keys behind it
    // are still in keys_left.
    f.type(c.keys);
    EXPECT_EQ(f.in.action_code, c.event);
    drop_selection(current_pws());  // as screens do while Shift isn't held
    // Goes on with the rest of the keys as if nothing had come between. After 12. the 5 must still
    // count as a decimal and give 1250, and a first digit must still replace the old text where
    // select_on_entry asks for it.
    keyin(&f.in);
    EXPECT_STREQ(f.text, c.after) << c.keys;
  };
  for (const auto& c : cases) type_with_mouse(c);
  // The same amount must come out where digits fill the cents first, since the typed point has to
  // be remembered across the two calls there as well.
  global.implied_decimals = true;
  type_with_mouse(cases[0]);
  global.implied_decimals = false;
}

// Selections and lists -------------------------------------------------------------------------------------

struct list : field {
  explicit list(std::initializer_list<const char*> lines, std::uint32_t flags = 0, std::uint32_t flags2 = 0)
      : field("", "", flags, flags2) {
    // The lines live in the task's work record, which the calls with 0 for a record use. It has to
    // be there, with its head filled in, before the first line is put.
    task->work_record = mem_alloc(10000);
    task->work_record->record = task->work_record->data;
    *head_of(task->work_record) = {25, 0, 0, 1, 0, 24};
    int line = 0;
    for (const char* text : lines) occ_put_text(0, 5, ++line, text);
    in.rows = 4;
    go_to(1);
  }
  ~list() {
    // Given back and cleared, so that a plain field made after this one doesn't find a record that
    // is gone.
    mem_free(task->work_record);
    task->work_record = nullptr;
  }
  // keyin() works on text, not on the record, so the line is copied there first. curline and row
  // must name the same line. Call it before typing into another line, or after the lines have
  // moved.
  void go_to(int line) {
    std::strcpy(text, line_text(line).c_str());
    task->curline = in.row = static_cast<std::int16_t>(line);
  }
  // The line begins inside the record and the next one follows behind a \xFF, so the text is cut
  // there.
  static std::string line_text(int line) {
    const char* const at = occ_text(0, 5, line);
    return std::string(at, std::strcspn(at, "\xFF"));
  }
  PWS* const task = current_pws();
};

// Columns count from 1, and to lies one behind the last character: 5 to 8 in "one two" is "two".
// The ends may be given the other way round, as when the mouse is drawn to the left.
static void select(int first_line, int from, int last_line, int to) {
  PWS* const task = current_pws();
  task->dragprompt = 5;
  task->sel_first_line = static_cast<std::uint16_t>(first_line);
  task->sel_last_line = static_cast<std::uint16_t>(last_line);
  task->sel_start = static_cast<std::uint16_t>(from);
  task->sel_end = static_cast<std::uint16_t>(to);
}

TEST(editor, replaces_copies_and_cuts_what_is_selected) {
  using namespace field_flag;
  constexpr std::uint32_t amount = numeric | two_decimals;
  // from and to count the stored characters, not those of the picture: 1 to 3 in 03152026 copies
  // 03. With nothing selected, <ctrl+c> copies the whole line and adds a line end. Deleting the
  // decimals of an amount leaves zeros, so 123456 without its last two digits is 123400, but
  // without its second and third it is 1456.
  static const struct {
    const char *picture, *before;
    int from, to;
    const char *keys, *after, *copied;
    std::uint32_t flags = 0;
  } cases[] = {
      {"", "one two", 5, 8, "x", "one x", ""},
      {"", "one two", 8, 5, "<bs>", "one ", ""},
      {"", "one two", 0, 0, "<ctrl+a>x", "x", ""},
      {"", "one two", 1, 4, "<ctrl+c>", "one two", "one"},
      {"", "one two", 1, 5, "<ctrl+x>", "two", "one "},
      {"", "one two", 0, 0, "<ctrl+c>", "one two", "one two\r\n"},
      {"", "secret", 0, 0, "<ctrl+c>", "secret", "", hidden_text},
      {"##/##/####", "03152026", 0, 0, "<ctrl+c>", "03152026", "03/15/2026\r\n", date},
      {"##/##/####", "03152026", 1, 9, "<ctrl+x><ctrl+v>", "03152026", "03/15/2026\r\n", date},
      {"##/##/####", "03152026", 1, 3, "<ctrl+c>", "03152026", "03", date},
      {"(###) ###-####", "5551234567", 0, 0, "<ctrl+c>", "5551234567", "(555) 123-4567\r\n"},
      {">###,###.##", "-5", 0, 0, "<ctrl+c>", "-5", "-.05\r\n", amount},
      {">###,###.##", "123456", 1, 7, "<ctrl+x><ctrl+v>", "123456", "1234.56\r\n", amount},
      {">###,###.##", "123456", 5, 7, "<del>", "123400", "", amount},
      {">###,###.##", "123456", 2, 4, "<del>", "1456", "", amount},
      {">###,###.##", "100000", 1, 2, "2", "200000", "", amount},
      {">###,###.##", "-1000", 2, 4, "2", "-200", "", amount},
      {">###,###.##", "50", 1, 2, "7", "70", "", amount},
      {">###,###.##", "50", 1, 3, "7", "700", "", amount},
      {">###,###.##", "123456", 1, 7, "x", "123456", "", amount},
      {">###,###.##", "123456", 1, 7, "8", "800", "", amount},
  };
  for (const auto& c : cases) {
    field f(c.picture, c.before, c.flags);
    select(1, c.from, 1, c.to);
    clipboard.clear();
    EXPECT_STREQ(f.type(c.keys), c.after) << c.before << " " << c.keys;
    EXPECT_EQ(clipboard, c.copied) << c.before << " " << c.keys;
  }
}

TEST(editor, pastes_at_the_caret_as_if_typed) {
  constexpr std::uint32_t amount = field_flag::numeric | field_flag::two_decimals;
  // A figure or a date replaces what stood there, or is refused as a whole and leaves it.
  // $1,234.50 becomes 123450 and brackets mean a minus, but 12,5 and 1.234 are refused rather than
  // turned into another amount. 1/5/1950 doesn't go where the year has only two places, as it
  // couldn't be told from another century.
  static const struct {
    const char *picture, *before, *pasted, *after;
    std::uint32_t flags = 0, flags2 = 0;
  } cases[] = {
      {"", "12345", "ab", "12ab345"},
      {"", "12345", "ab\r\ncd\r\n", "12ab cd345"},
      {"##/##/##", "", "12/31/26", "123126"},
      {">###,###.##", "", "$1,234.50", "123450", amount},
      {">###,###.##", "999", "(12.5)", "-1250", amount},
      {">###,###.##", "999", "12", "1200", amount},
      {">###,###.##", "999", "123456789", "999", amount},
      {">###,###.##", "999", "-$0.050 ", "-05", amount},
      {">###,###.##", "999", "1.5E3", "999", amount},
      {">###,###.##", "999", "1.234", "999", amount},
      {">###,###.##", "999", "12,5", "999", amount},
      {">###,###.##", "999", "1.234,50", "999", amount},
      {">###,###.##", "999", "0,125", "999", amount},
      {">###,###.##", "999", "12\t34", "999", amount},
      {">###,###.##", "999", "12\r\n34\r\n", "999", amount},
      {">###,###.##", "999", "555-1234", "999", amount},
      {"##/##/####", "03152026", "1/5/2027\r\n", "01052027", field_flag::date},
      {"##/##/####", "03152026", "2027-01-05", "01052027", field_flag::date},
      {"##/##/####", "03152026", "1/5", "01052026", field_flag::date},
      {"##/##/####", "03152026", "31/12", "03152026", field_flag::date},
      {"##/##/####", "03152026", "31/12/2026", "03152026", field_flag::date},
      {"##/##/####", "03152026", "46387", "03152026", field_flag::date},
      {"##/##/####", "03152026", "010527", "01052027", field_flag::date},
      {"##/##/##", "031526", "1/5/1950", "031526", field_flag::date},
      {"(###) ###-####", "", "(555) 123-4567", "5551234567"},
      {"####", "", "123456", ""},
      {">###:##", "", "9:30", "930", 0, field_flag2::time},
      {">###:##", "", "9:30:15", "", 0, field_flag2::time},
      {">###:##", "", "9:30:00", "930", 0, field_flag2::time},
      {">###:##", "", "4:30 PM", "P430", 0, field_flag2::time},
  };
  // A pasted 12 must be 1200 whichever way digits are typed. false comes last, so the setting is
  // left as the other tests need it.
  for (const bool implied : {true, false})
    for (const auto& c : cases) {
      global.implied_decimals = implied;
      field f(c.picture, c.before, c.flags, c.flags2);
      clipboard = c.pasted;
      // Only the two cases of plain text with something before them move the caret first, to show
      // that the paste goes in at its place. The others paste where the field is entered.
      EXPECT_STREQ(f.type(*c.before && !c.flags ? "<right><right><ctrl+v>" : "<ctrl+v>"), c.after)
          << c.pasted;
    }
}

TEST(editor, selects_and_pastes_over_the_lines_of_a_list) {
  list l({"first", "second", "third"});
  // From the fourth character of the first line to the second of the third: "st", all of "second",
  // and "th". Deleting the same part empties the middle line but joins nothing, as this list isn't
  // a text of several lines.
  select(1, 4, 3, 3);
  l.type("<ctrl+c>");
  EXPECT_EQ(clipboard, "st\r\nsecond\r\nth");
  select(1, 4, 3, 3);
  EXPECT_STREQ(l.type("<del>"), "fir");
  EXPECT_EQ(l.line_text(2), "");
  EXPECT_EQ(l.line_text(3), "ird");

  list below({"12345", "vwxyz", "67890"});
  // Each pasted line goes into the next line of the list at the caret's column. All but the last
  // replace the rest of their line, so 12345 becomes 12ab; the last is put in between, and 67890
  // becomes 67cd890.
  clipboard = "ab\r\n-\r\ncd";
  EXPECT_STREQ(below.type("<right><right><ctrl+v>"), "12ab");
  EXPECT_EQ(below.line_text(2), "vw-");
  EXPECT_EQ(below.line_text(3), "67cd890");

  below.go_to(1);
  below.in.picture = ">###.##";
  // The second line is no figure, so none of the three is pasted, not even the 1 that would fit.
  // One bell and one message tell of it.
  clipboard = "1\r\ntwo\r\n3";
  messages = 0;
  EXPECT_STREQ(below.type("<ctrl+v>"), "12ab");
  EXPECT_EQ(below.line_text(3), "67cd890");
  EXPECT_EQ(bells, 1);
  EXPECT_EQ(messages, 1);  // which line it was
}

TEST(editor, splits_and_joins_the_lines_of_a_text) {
  list l({"one two", "three"}, field_flag::column, field_flag2::lines);
  // Enter cuts the line at the caret. What stood behind it, blank included, becomes a new second
  // line, and the old second one moves down.
  EXPECT_STREQ(l.type("<right><right><right><enter>"), "one");
  EXPECT_EQ(l.line_text(2), " two");
  EXPECT_EQ(l.line_text(3), "three");

  l.go_to(2);
  // At the start of a line <bs> joins it to the one above. The editor leaves with the event up and
  // has set the line and the column already: 4, just where the two were joined.
  l.type("<home><bs>");
  EXPECT_EQ(l.in.action_code, field_event::up);
  EXPECT_EQ(l.task->curline, 1);
  EXPECT_EQ(l.task->caret_column, 4);
  EXPECT_EQ(l.line_text(1), "one two");

  l.go_to(1);
  // <del> at the end draws the next line up, and the ! goes in at the join. Only one line is left,
  // so the count must be 1.
  l.type("<end><del>!<tab>");
  EXPECT_STREQ(l.text, "one two!three");
  EXPECT_EQ(occ_count(0, 5), 1);
}

TEST(editor, pastes_new_lines_into_a_text_of_several) {
  list l({"one two", "three"}, field_flag::column, field_flag2::lines);
  clipboard = "a\r\n\r\nb";
  // The field ends up on the last pasted line, which keeps what stood behind the caret. The first
  // line is "one" with the a, and the empty line in the middle stays.
  EXPECT_STREQ(l.type("<home><right><right><right><ctrl+v>"), "b two");
  // Occurrence 0 gives the whole text with \xFF between its lines. The literal is split before the
  // b because b is a hex digit and would be read into the escape.
  EXPECT_STREQ(occ_text(0, 5, 0),
               "onea\xFF\xFF"
               "b two\xFFthree");
}
