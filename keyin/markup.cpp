// What each command of the markup language asks for. There is no nesting and no error: what can't be read is
// passed over.
#include <utility>

#include "barcodes.h"
#include "bookkit/bookkit.h"
#include "dataset/dataset.h"
#include "platform/braces.h"
#include "renderer.h"
#include "report_area.h"
#include "textops/textops.h"

// A sign or a point alone counts too and reads as 0, so an item such as "-" becomes a place and
// never a command.
static bool begins_number(const char* item) {
  return (*item >= '0' && *item <= '9') || *item == '.' || *item == '-' || *item == '+';
}

// Items ----------------------------------------------------------------------------------------------------

namespace {

// The items of a block, one after the other, in capitals.
struct item_list {
  char all[300];
  const char* at = all;
  char item[300];
  bool seam = false;  // three blanks before an item join what were two blocks

  // What goes beyond 299 characters is dropped. Values become capitals as well, so the commands
  // compare with capitals only.
  item_list(const char* from, const char* to) {
    int n = 0;
    for (; from < to && n < 299; ++from) all[n++] = *from >= 'a' && *from <= 'z' ? *from - 32 : *from;
    all[n] = 0;
  }

  // An item ends at a comma or right behind its closing bracket, so commas within brackets don't
  // split it and the next command may follow a bracket without a comma. At the end it gives false
  // and leaves `item` as it was. Two commas in a row give an empty item, which read_item passes
  // over.
  bool next() {
    int blanks = 0;
    for (; *at == ' '; ++at) ++blanks;
    seam = blanks >= 3;
    if (!*at) return false;
    const char* stop = at + std::strcspn(at, ",");
    const char* bracket = static_cast<const char*>(std::memchr(at, '(', stop - at));
    const char* close = bracket ? std::strchr(bracket, ')') : nullptr;
    if (close) stop = close + 1;
    // A point or slash behind the bracket shows that the name goes on, so the item runs to the
    // next comma after all.
    if (close && (*stop == '.' || *stop == '/')) stop += std::strcspn(stop, ",");  // "photo (2).jpg"
    std::memcpy(item, at, stop - at);
    item[stop - at] = 0;
    at = stop;
    if (close) at += std::strspn(at, " ");
    if (*at == ',') ++at;
    return true;
  }

  // Further numbers of a command stand right behind it.
  const char* next_number(const char* otherwise) {
    // Only a digit or a point directly at the reading position counts: in "HL100,.1" the .1 is the
    // thickness, but with a blank or a sign before it, it would stay an item of its own. The
    // result points into `item` and lasts until the next item is read.
    if (*at != '.' && (*at < '0' || *at > '9')) return otherwise;
    next();
    return item;
  }
};

// What a block wants to happen once all of it is read.
struct wishes {
  bool letters = false;        // others than before
  bool colours_fixed = false;  // colour commands mean nothing here
  int numbers = 0;             // bare ones
  char last_drawn = 0;         // 'L' a line, 'P' a picture
  line_rule* last_line = nullptr;
  // Kept as text until the blocks are read, because most places depend on the width of the text
  // behind them, in letters that a later item may still change.
  char place = 0;  // the command that places the next characters, and its value
  char place_value[24] = {};
  char fit = 0;
  int fit_width = 0, fit_height = 0;
  int barcode = -1;
  char barcode_face[30] = {};
  bool over = false;  // what follows in the block is passed over
};

}

// A later place in the same blocks replaces an earlier one.
static void place(wishes& w, char how, const char* value) {
  w.place = how;
  text_copy_max(w.place_value, value, 23);
}

// Counts from the line's own height, not from where earlier moves have led, and sets y_holds, so
// that a following V is taken as a height too. In a page layout the height goes into `top`,
// measured from the prompt and its frame; otherwise it is added to the drop.
static void place_down(line_state& l, const char* value) {
  const int lower = down(l, value);
  l.drop = l.own_drop;
  l.y_holds = true;
  if (l.has(flag::page_layout)) {
    l.top = l.field->prompt_desc->y + l.field->prompt_desc->frame_top + lower;
    l.has_top = true;
  } else {
    l.drop += lower;
  }
}

// Bare numbers go in pairs: in {{100,200}} the first is the column, the second the height. A third
// begins a new pair, and so does a second one behind a seam. Each new column gives up the height
// that held before.
static void bare_number(line_state& l, wishes& w, const char* value, bool seam) {
  if (++w.numbers == 2 && !seam) return place_down(l, value);
  w.numbers = 1;
  l.y_holds = l.has_top = false;
  place(w, 'X', value);
}

// Letters --------------------------------------------------------------------------------------------------

static void set_colour(line_state& l, wishes& w, const char* value) {
  // An empty value brings back the line's own ink.
  if (w.colours_fixed || l.one_colour) return;
  l.now.ink = *value ? trans_color(value) : l.own.ink;
  w.letters = true;
}

// With + the styles are added to those that hold, with - they are taken away, without a sign they
// replace them, and an empty value brings back the line's own.
static void set_style(line_state& l, wishes& w, item_list&, const char* value) {
  const std::uint32_t bits = flags_from_text(value) & 0xFFFF;
  if (*value == '+')
    l.now.style |= bits;
  else if (*value == '-')
    l.now.style &= ~bits;
  else
    l.now.style = *value ? bits : l.own.style;
  // O and T are looked for in the whole value, whatever its sign. A value with neither leaves the
  // background as it is, unless it is empty.
  if (std::strchr(value, 'O'))
    l.now.opaque = true;
  else if (!*value || std::strchr(value, 'T'))
    l.now.opaque = false;
  w.letters = true;
}

static void set_face(line_state& l, wishes& w, item_list&, const char* value) {
  text_copy_max(l.now.face_name, value, sizeof l.now.face_name - 1);
  // Without a name the size goes back together with the face.
  if (!*value) {
    l.now.face = l.own.face;
    l.now.size = l.own.size;
  } else if (!l.look) {
    l.now.face = add_font(value);
  }
  w.letters = true;
}

static void set_size(line_state& l, wishes& w, item_list&, const char* value) {
  const int n = number_of(value);
  // With a sign the number changes the present size: at size 14, S+2 gives 16 and S-2 gives 12.
  // Without one it is the size itself, and the clamp makes S0 a 1.
  const int size = !*value ? l.own.size : *value == '+' || *value == '-' ? l.now.size + n : n;
  l.now.size = std::clamp(size, 1, largest_letters);
  w.letters = true;
}

static void set_slope(line_state& l, wishes& w, item_list&, const char* value) {
  // Kept in tenths of a degree, within one turn: O45 gives 450, O370 gives 100. Negative slopes
  // stay negative.
  l.slope = number_of(value) % 360 * 10;
  w.letters = true;
}

// Undoes letters, fitting, height and limit, but not a place that was asked for earlier in the
// block.
static void as_at_first(line_state& l, wishes& w, item_list&, const char*) {
  l.now = l.own;
  l.fit = {};
  w.fit = 0;  // asked for a text that was empty
  l.drop = l.own_drop;
  l.y_holds = l.has_top = false;
  l.limit = 0;
  w.letters = true;
}

// Lines, boxes and pictures --------------------------------------------------------------------------------

static int thickness(const line_state& l, const char* value, bool runs_across) {
  const char* number = value;
  // On the screen a thickness below one whole unit, such as the usual .05, is taken as 1. Only
  // paper gets the fraction.
  if (!l.on_paper && !number_of(value)) number = "1";
  // A line that runs across is thick downwards, so its thickness is measured in the other
  // direction than its length.
  const int n = l.field->device_lengths ? number_of(number)
                : runs_across           ? down(l, number)
                                        : across(l, number);
  return std::max(n, 1);
}

static int length(const line_state& l, const char* value, bool runs_across) {
  const int n = l.field->device_lengths ? number_of(value) : runs_across ? across(l, value) : down(l, value);
  return std::max(n, 1);
}

// Without a value the last line is repeated with its length and thickness.
static void read_rule(line_state& l, wishes& w, item_list& items, const char* value, line_rule& rule,
                      bool runs_across) {
  if (*value) {
    // This starts a fresh rule, so nothing of the former one is left in it.
    l.last_rule = {length(l, value, runs_across)};
    l.last_rule.thickness = thickness(l, items.next_number(".05"), runs_across);
    // A third number is taken and dropped; left there, it would be read as a bare number and move
    // the text.
    items.next_number("");
    frame_box& f = l.last_frame;  // a box without numbers repeats it too
    f = {l.last_rule.length, std::max(f.depth, 1), l.last_rule.thickness, std::max(f.down, 1), true};
  }
  rule = l.last_rule;
  // Points to the line that is to be drawn, not to last_rule. So a T behind it changes this line
  // alone, and a repetition doesn't take over its transparency.
  w.last_line = &rule;
  w.last_drawn = 'L';
}

static void rule_across(line_state& l, wishes& w, item_list& items, const char* value) {
  read_rule(l, w, items, value, l.rule_across, true);
}

static void rule_down(line_state& l, wishes& w, item_list& items, const char* value) {
  read_rule(l, w, items, value, l.rule_down, false);
}

// Without a value the last box is repeated. A width that is zero to two decimals, as in BX0, means
// a box around the text, whose width isn't known here and stays 0.
static void frame(line_state& l, wishes&, item_list& items, const char* value) {
  if (*value) {
    frame_box& f = l.last_frame = {.wanted = true, .around_text = decimal_of(value, 2) == 0};
    f.width = f.around_text ? 0 : length(l, value, true);
    f.depth = length(l, items.next_number("1"), false);
    f.across = thickness(l, items.next_number(".05"), true);
    f.down = thickness(l, items.next_number(".05"), false);
    items.next_number("");
    // A line without numbers behind this box takes over its width and thickness.
    l.last_rule = {f.width, f.across};
  }
  l.frame = l.last_frame;
}

// Bars that belong under the text: the page is drawn a second time without them.
template <auto draw>
static void underneath(line_state& l, wishes& w, item_list& items, const char* value) {
  // The rest of this block is skipped as well, since it may hold further numbers or settings of
  // the bar. A block that joins it is read again.
  if (l.has(flag::second_pass)) {
    w.over = true;
    return;
  }
  draw(l, w, items, value);
}

// Bare numbers behind a picture begin a new pair. From here W, D and T speak of the picture until
// a line is drawn. On the second pass the name stays empty, but the sizes are still read.
static void picture(line_state& l, wishes& w, item_list&, const char* value) {
  w.numbers = 0;
  w.last_drawn = 'P';
  l.picture = {};
  if (!l.has(flag::second_pass)) text_copy_max(l.picture.name, value, 259);
}

static void picture_width(line_state& l, wishes& w, item_list&, const char* value) {
  // In ten-thousandths: .16 gives 1600. Without a picture before it the command does nothing.
  if (w.last_drawn == 'P') l.picture.width = decimal_of(value, 4);
}

static void picture_width_pixels(line_state& l, wishes&, item_list&, const char* value) {
  l.picture.width = number_of(value);
  l.picture.in_pixels = true;
}

static void picture_depth_pixels(line_state& l, wishes&, item_list&, const char* value) {
  l.picture.depth = number_of(value);
  l.picture.in_pixels = true;
}

static void picture_fills_width(line_state& l, wishes&, item_list&, const char*) {
  l.picture.fill_width = l.picture.in_pixels = true;
}

static void picture_fills_depth(line_state& l, wishes&, item_list&, const char*) {
  l.picture.fill_depth = l.picture.in_pixels = true;
}

// Places ---------------------------------------------------------------------------------------------------

template <char how>
static void placed(line_state&, wishes& w, item_list&, const char* value) {
  place(w, how, value);
}

// Behind a picture this is its depth, in ten-thousandths like the width; otherwise the column
// where the decimals line up.
static void decimal(line_state& l, wishes& w, item_list&, const char* value) {
  if (w.last_drawn == 'P')
    l.picture.depth = decimal_of(value, 4);
  else
    place(w, 'D', value);
}

static void lower(line_state& l, wishes&, item_list&, const char* value) {
  // Once a height holds, V sets it anew instead of going further down from it.
  if (l.y_holds) return place_down(l, value);
  l.drop += down(l, value);
}

static void at_height(line_state& l, wishes&, item_list&, const char* value) { place_down(l, value); }

static void limit(line_state& l, wishes&, item_list&, const char* value) {
  // 0 means no limit, which is also what a negative value gives.
  l.limit = std::max(across(l, value), 0);
}

// What T means depends on what was drawn last: the transparency of a line, the suffix of a
// picture, or else a move to the side like H, unless COLOR has come before.
static void transparency_or_move(line_state& l, wishes& w, item_list&, const char* value) {
  if (w.last_drawn == 'L')
    w.last_line->transparency = std::clamp(number_of(value), 0, 255);
  else if (w.last_drawn == 'P')
    text_copy_max(l.picture.suffix, value, 19);
  else if (!w.colours_fixed)
    place(w, 'H', value);
}

// A second number is taken even where M ignores it, so that it isn't read as a place.
template <char how>
static void fit(line_state& l, wishes& w, item_list& items, const char* value) {
  w.fit = how;
  w.fit_width = std::max(across(l, value), 0);
  const char* height = items.next_number("");
  w.fit_height = how == 'M' ? 0 : std::max(down(l, height), 0);
}

// Links and barcodes ---------------------------------------------------------------------------------------

static void choose_link(line_state& l, const char* number) {
  // Text that is no number gives 0.
  const std::uint64_t address = std::strtoull(number, nullptr, 10);
  l.next_link = l.task->report_area && l.task->report_area->was_visited(address) ? link_kind::visited
                                                                                 : link_kind::fresh;
}

// There are two forms. In "DD=NV,4711" the item behind the command is the number. With DO the
// number stands behind LINKID= anywhere in the block, and the remaining items aren't read as
// markup.
static void document_link(line_state& l, wishes& w, item_list& items, const char* value) {
  if (!std::strncmp(value, "DO", 2) &&
      (!value[2] || value[2] == ' ')) {  // the rest of the block is a command
    const char* id = std::strstr(items.all, "LINKID=");
    choose_link(l, id ? id + 7 : "");
    w.over = true;
    return;
  }
  items.next();
  choose_link(l, items.item);
}

static void long_document_link(line_state& l, wishes& w, item_list& items, const char* value) {
  document_link(l, w, items, value);
  // Takes three more items, which would otherwise be read as commands.
  for (int i = 0; i < 3; ++i) items.next();
}

// Boxes and lists show the data as text: whoever paints them may neither read settings nor wait in a message.
static void barcode(line_state& l, wishes& w, item_list&, const char* value) {
  if (l.look) return;
  // The position in this list is the barcode_kind itself, so both must keep the same order, as
  // must `codes` in draw_barcode.
  static constexpr const char* names[BARCODE_COUNT] = {"UPC-A", "UPC-E",   "EAN-8",   "EAN-13",    "CODE39",
                                                       "2OF5",  "POSTNET", "CODE128", "CODEPDF417"};
  // A face may follow behind a colon.
  const std::size_t length = std::strcspn(value, ":");
  for (int kind = 0; kind < BARCODE_COUNT; ++kind) {
    // The lengths must agree too, or the beginning of a name would do for the whole.
    if (length != std::strlen(names[kind]) || std::strncmp(value, names[kind], length)) continue;
    // A kind without a size in the settings isn't taken up, so the text behind it isn't turned
    // into bars. PDF417 does without one.
    if (!*barcode_font_for(static_cast<barcode_kind>(kind)).size && kind != PDF417) return;
    w.barcode = kind;
    text_copy_max(w.barcode_face, value[length] ? value + length + 1 : "", 29);
  }
}

// The commands ---------------------------------------------------------------------------------------------

static void set_colour_item(line_state& l, wishes& w, item_list&, const char* value) {
  set_colour(l, w, value);
}

// Both letters must fit, so the order of the entries doesn't matter. A value that begins with a
// letter needs a blank or an equals sign before it: C=RED sets a colour, but CRED is looked up as
// C with R and finds nothing.
static constexpr struct {
  char first, second;
  void (*run)(line_state&, wishes&, item_list&, const char* value);
} commands[] = {{'A', 0, set_style},
                {'B', 0, picture},
                {'B', 'C', barcode},
                {'B', 'T', underneath<frame>},
                {'B', 'X', frame},
                {'C', 0, set_colour_item},
                {'C', 'N', placed<'N'>},
                {'D', 0, decimal},
                {'D', 'P', picture_depth_pixels},
                {'F', 0, set_face},
                {'F', 'D', picture_fills_depth},
                {'F', 'I', fit<'F'>},
                {'F', 'W', picture_fills_width},
                {'H', 0, placed<'H'>},
                {'H', 'L', rule_across},
                {'H', 'T', underneath<rule_across>},
                {'L', 0, limit},
                {'M', 'I', fit<'M'>},
                {'O', 0, set_slope},
                {'R', 0, placed<'R'>},
                {'S', 0, set_size},
                {'S', 'Q', fit<'S'>},
                {'T', 0, transparency_or_move},
                {'T', 'L', rule_across},
                {'T', 'T', underneath<rule_across>},
                {'V', 0, lower},
                {'V', 'L', rule_down},
                {'V', 'T', underneath<rule_down>},
                {'W', 0, picture_width},
                {'W', 'P', picture_width_pixels},
                {'X', 0, placed<'X'>},
                {'Y', 0, at_height},
                {'Z', 0, as_at_first}};

static bool is_letter(char c) { return c >= 'A' && c <= 'Z'; }

static void read_item(line_state& l, wishes& w, item_list& items) {
  char item[300];  // further items of the command replace the list's own
  std::strcpy(item, items.item);
  if (begins_number(item)) return bare_number(l, w, item, items.seam);
  // The underscore belongs to the colour's name and is handed over with it.
  if (*item == '_') return set_colour(l, w, item);
  if (!std::strncmp(item, "COLOR", 5)) {
    // Holds for the blocks that join this one too, as they share the same wishes.
    w.colours_fixed = true;
    return;
  }
  if (!std::strcmp(item, "HOT")) {
    // Counts only as the last item of its block.
    l.hot = !*items.at;
    return;
  }
  if (!is_letter(*item)) return;
  // The second letter is part of the command only when it stands right behind the first; in "C =
  // RED" it's a blank, and the value begins behind the equals sign.
  const char second = is_letter(item[1]) ? item[1] : 0;
  const char* value = item + (second ? 2 : 1);
  const bool extended = *item == 'D' && second == 'D' && *value == 'X';
  value += extended;
  value += std::strspn(value, " =");
  if (*item == 'D' && second == 'D')
    return (extended ? long_document_link : document_link)(l, w, items, value);
  for (const auto& command : commands)
    if (command.first == *item && command.second == second) return command.run(l, w, items, value);
}

// Blocks that follow one another act as one, unless the first draws something.
static bool joins(const char* block, const char* close, const char* next, const char* end) {
  if (next == end || !opens_block(next, end)) return false;
  // A link joins whatever stands before it, even a block that draws. opens_block has made sure of
  // four characters, so both can be read.
  if (next[2] == 'd' && next[3] == 'd') return true;
  // This searches the text as it was written, not the capitals of item_list.
  for (const char* p = block; p + 1 < close; ++p) {
    if (*p == 'l' && p[1] >= '0' && p[1] <= '9') return false;
    for (const char* pair : {"b=", "l=", "w=", "hl", "vl", "bt", "ht", "vt", "bx", "bc", "v-"})
      if (p[0] == pair[0] && p[1] == pair[1]) return false;
  }
  return true;
}

// Carrying out what a block asks for -----------------------------------------------------------------------

static int pending_width(const line_state& l) {
  // What stands in for the width of an empty text, so that a line or a box alone can also be
  // centred or end at a column.
  return l.rule_across.length ? l.rule_across.length
         : l.rule_down.length ? l.rule_down.thickness
                              : l.frame.width;
}

// Gives where the text behind the block begins: blanks before a text that ends at a column don't count.
static const char* place_text(line_state& l, const wishes& w, const char* next) {
  const char* value = w.place_value;
  // Widths are measured up to the next pair of opening braces only, since other letters may hold
  // behind it.
  const char* stop = end_of_run(l, next);
  l.cut_front = false;
  if (!w.place) return next;
  const int before = l.x;
  // H only moves on from where the row has come to; the other places count from the beginning of
  // the text.
  if (w.place != 'H') l.row_begins = false;
  switch (w.place) {
    case 'X': l.x = l.text_x + across(l, value); break;
    case 'H': l.x += across(l, value); break;
    case 'D': {
      // The width up to and including the point is taken off, so the decimals begin at the column:
      // with 21 pixels for "12." and a column at 200, the text begins at 179. Without a point it
      // begins at the column itself.
      const char* point = static_cast<const char*>(std::memchr(next, '.', stop - next));
      l.x = l.text_x + across(l, value) - (point ? width_between(l, next, point + 1) : 0);
      break;
    }
    default: {
      const bool centred = w.place == 'N';
      while (stop > next && stop[-1] == ' ') --stop;
      while (!centred && next < stop && *next == ' ') ++next;
      // With a width of 60 and a column that ends at 300, a centred text begins at 270 and one
      // that ends there at 240.
      int width = width_between(l, next, stop);
      // A text longer than its limit is placed as if it were only that wide.
      if (l.limit) width = std::min(width, l.limit);
      if (!width) width = pending_width(l);
      l.cut_front = !centred;
      l.x = l.text_x + end_of_column(l, value) - (centred ? width / 2 : width);
    }
  }
  // Leaves at least four units between this text and the one before, even where its place lies
  // further left.
  if (l.look && l.look->keep_apart && l.characters && w.place != 'H' && next < stop)
    l.x = std::max(l.x, before + across(l, "4"));
  // Keeps the place within 16 bits with a sign, however far the commands have moved it.
  l.x = std::clamp(l.x, -32000, 32000);
  return next;
}

// The text behind the block, up to the next brace, becomes characters of a barcode font.
static const char* draw_barcode(line_state& l, const wishes& w, const char* from) {
  // One entry for each barcode_kind, found by w.barcode.
  static constexpr struct {
    int kind, options;
  } codes[BARCODE_COUNT] = {{4, 0x82}, {4, 0x42}, {4, 0x22}, {4, 0x12}, {1, 0x88},
                            {2, 0x08}, {6, 0},    {7, 0x88}, {8, 3}};
  const char* open = static_cast<const char*>(std::memchr(from, '{', l.end - from));
  // Without a brace the code takes the rest of the line.
  const char* to = open ? open : l.end;
  char data[2000], bars[8000];
  text_copy_max(data, from, std::min<int>(to - from, 1999));
  // In a report double brackets hide nothing; they are part of the data.
  if (!l.in_report) remove_hidden(data);
  for (char* c = data; *c; ++c) *c = shown_as(*c);  // a report's data
  const bool low_rows = w.barcode == PDF417 && text_find(w.barcode_face, "X2");
  barcode_encode(data, bars, codes[w.barcode].kind, low_rows ? 2 : codes[w.barcode].options);

  const keyin_block* block = l.task->keyin_block;
  // A task without a keyin_block gets no face from the settings, and size 24.
  const barcode_font font = block ? block->barcode_fonts[w.barcode] : barcode_font{};
  const char* face = *w.barcode_face ? w.barcode_face : font.face;
  if (*face) l.now.face = add_font(face);
  l.now.size = *font.size ? std::clamp(number_of(font.size), 1, largest_letters) : 24;
  // A limit or fitting meant for text would change the bars.
  l.fit = {};
  l.limit = 0;
  // The bars are drawn by a copy, so that l keeps its own text and end. It is plain because the
  // bars may contain braces or brackets that aren't markup, and has no marks because positions
  // count in the original text, not in the bars.
  line_state code = l;
  code.plain = true;
  code.text = bars;
  code.end = bars + std::strlen(bars);
  code.marks = nullptr;
  code.low_rows = w.barcode == PDF417;
  // Must come before fitting and placing, as both measure with these letters.
  choose_letters(code);
  if (w.fit && !l.nested) fit_text(code, w.fit, w.fit_width, w.fit_height, bars);
  draw_stretch(code, place_text(code, w, bars));
  l.x = code.x;
  l.furthest = code.furthest;
  l.row_begins = false;
  // The copy has taken lines, box and picture along. Dropping them here keeps them from the text
  // behind the code as well.
  l.rule_across = l.rule_down = {};
  l.frame = {};
  l.picture = {};
  // Face and size go back to the line's own, not to what held before the code.
  l.now.face = l.own.face;
  l.now.size = l.own.size;
  choose_letters(l);
  return to;
}

// Expects a block for which opens_block holds, or there might be no brace to find. It gives where
// drawing goes on, or the end of the line when the rest isn't to appear.
const char* read_blocks(line_state& l, const char* at) {
  wishes w;
  l.limit = 0;
  l.hot = false;
  // The style of a hot choice ends with it. This comes before the items are read, so that the
  // block can still set another.
  if (std::exchange(l.was_hot, false)) {
    l.now.style = l.own.style;
    w.letters = true;
  }
  const int top = l.has_top * l.top + l.drop;
  const char* next;
  // One set of wishes serves all joined blocks, so a later place or fitting replaces an earlier
  // one, and the text is placed only once.
  for (;; at = next) {
    const char* close = end_of_commands(at, l.end);
    item_list items(at + 2, close);
    // Pairs of bare numbers don't reach over blocks: {{10}}{{20}} puts the text at 20, not at a
    // height of 20.
    w.numbers = 0;
    w.over = false;
    while (!w.over && items.next()) read_item(l, w, items);
    next = std::min(close + 2, l.end);
    if (!joins(at + 2, close, next, l.end)) break;
  }
  // The exchange clears the request, so it's carried out once.
  if (w.letters && !l.look && l.task->calibrate_aspect.exchange(false)) calibrate_aspect(l);
  if (w.letters) choose_letters(l);
  // A change of height counts as a new row from half the height of the letters on: with 20, a move
  // of 10 does, one of 9 doesn't.
  const bool next_row = std::abs(l.has_top * l.top + l.drop - top) * 2 >= l.height;
  // Where only one row is wanted, the line ends at the first block that would lead to another row
  // or column, once something has begun the row.
  if (l.one_row && !l.row_begins && (next_row || (w.place && w.place != 'H'))) return l.end;
  if (w.barcode >= 0) return draw_barcode(l, w, next);
  // Fitting may change the letters and with them the width that placing needs, so it goes first.
  if (w.fit && !l.nested) fit_text(l, w.fit, w.fit_width, w.fit_height, next);
  next = place_text(l, w, next);
  // place_text may have ended the beginning of the row, so this has to follow it.
  if (next_row && l.own.style & style_bit::centred) l.row_begins = true;
  return next;
}
