// The prompts of a running screen, made from its definition and fitted to the window.
#include "prompt_table.h"

#include <utility>
#include "alerts/alerts.h"
#include "corekit/corekit.h"
#include "global_record.h"
#include "platform/heaps.h"
#include "prompts.h"
#include "screen.h"
#include "tables/screen.h"
#include "textops/textops.h"
#include "workspace.h"

using columns = ::screen::text;
static global_record& global = *get_global_record();

// Reading the definition -----------------------------------------------------------------------------------

// The fields of one of the two boxes of a prompt.
struct box_columns {
  // Each member holds the number of a column, not a value. The member frame stands for four
  // neighbouring columns (top, bottom, left, right) and further for two: read_box counts on from
  // them, so these columns must stay together in the table.
  int x, y, width, depth, frame, face, size, look, current_look, text_x, text_y, further;
};
// Filled by position, as mask_columns is: the order must be that of the members above. All of them
// are int, so a swapped pair would compile and mix up the boxes.
static constexpr box_columns patch_columns{
    columns::patch_x,      columns::patch_y,      columns::patch_width,
    columns::patch_depth,  columns::patch_frame,  columns::patch_face,
    columns::patch_size,   columns::patch_look,   columns::patch_current_look,
    columns::patch_text_x, columns::patch_text_y, columns::patch_word};
static constexpr box_columns mask_columns{
    columns::mask_x,      columns::mask_y,      columns::mask_width,
    columns::mask_depth,  columns::mask_frame,  columns::mask_face,
    columns::mask_size,   columns::mask_look,   columns::mask_current_look,
    columns::mask_text_x, columns::mask_text_y, columns::mask_word};

// An item isn't cut off from its column, so an empty one begins with the mark that ends it. That
// is why a byte from 0x80 up counts as missing too. The comparison needs a plain char that is
// unsigned, as do those with 0xFF further down.
static bool is_missing(const char* item) { return !*item || *item >= 0x80; }

// Walks all columns of a definition side by side, prompt by prompt: a record is read through once for each
// column, not once for each number.
class definition_rows {
 public:
  // The pointers lead into the text of the definition, which mustn't change while a walk lasts.
  // For prompt 3 the loop steps twice.
  definition_rows(const record_buffer* definition, int prompt) {
    for (int field = columns::patch_text; field <= columns::hidden; ++field)
      first[field] = at[field] = occ_text(definition, field, 0);
    while (--prompt > 0) step();
  }
  // A column that has run out stays null from then on and reads as empty text, while the others go
  // on. Columns may thus differ in length.
  void step() {
    for (const char*& item : at)
      if (item) item = list_next(item);
  }

  const char* text(int field) const { return at[field] ? at[field] : ""; }
  int number(int field) const { return num_text_to_short(text(field)); }
  std::int64_t long_number(int field) const { return text_to_int64(text(field)); }

  // What a prompt leaves out is as told for the first one.
  const char* shared(int field) const { return is_missing(text(field)) ? first[field] : text(field); }
  int shared_number(int field) const { return num_text_to_short(shared(field)); }
  // A 0 counts as left out here, even a written one. In shared_number a written 0 is a value: a
  // frame of "0" stays 0, though the first prompt has a wider one.
  std::int64_t shared_long(int field) const {
    const std::int64_t own = long_number(field);
    return own ? own : text_to_int64(first[field]);
  }

 private:
  const char *first[columns::hidden + 1] = {}, *at[columns::hidden + 1] = {};
};

static std::uint8_t face_of(const char* text, std::uint8_t otherwise) {
  if (is_missing(text)) return otherwise;
  char face[40];
  return add_font(text_upper(text_copy_max(face, text, 39)));
}

// Places and text offsets come from the prompt's own items alone; sizes, frames and looks fall
// back on those of the first prompt.
static void read_box(const definition_rows& row, const box_columns& from, int base_size, std::uint8_t face,
                     prompt_descriptor& box) {
  box.x = row.number(from.x);
  box.y = row.number(from.y);
  box.width = row.shared_number(from.width);
  box.depth = row.shared_number(from.depth);
  box.frame_top = row.shared_number(from.frame);
  box.frame_bottom = row.shared_number(from.frame + 1);
  box.frame_left = row.shared_number(from.frame + 2);
  box.frame_right = row.shared_number(from.frame + 3);
  box.text_x = row.number(from.text_x);
  box.text_y = row.number(from.text_y);
  // The size is a part of the base size: with a base of 20, 12 sixteenths give 15. Where the first
  // prompt has none either, the base size itself is taken.
  const int sixteenths = row.shared_number(from.size);
  box.font_size = sixteenths ? base_size * sixteenths / 16 : base_size;
  // The face falls back on the task's default, which take_default_faces sets, and not on the first
  // prompt.
  box.font = face_of(row.text(from.face), face);
  box.normal_look = row.shared_long(from.look);
  box.current_look = row.shared_long(from.current_look);
  box.further[0] = row.shared_long(from.further);
  box.further[1] = row.shared_long(from.further + 1);
}

// A comma behind one or two digits tells a list of pages: "1,3" and "12,14" give 255, "7" gives 7.
// For 255, ck_whichpage goes back to the definition and reads the list itself.
static std::uint8_t page_of(const char* text) {
  if (text_length(text) > 2 && (text[1] == ',' || text[2] == ',')) return 255;
  return num_text_to_short(text);
}

static char style_of(const char* text) {
  // An item that starts with the end mark is empty; without this test the mark would become the
  // style character.
  if (*text == 0xFF) return 0;
  if (*text != '\\') return *text;
  return text_to_byte(text + 1);
}

// Writes only what the definition tells. Level and scroll values stay as they are, which
// pokescreenarrays relies on; build_table has emptied the entry before.
static void read_prompt(PWS* task, const definition_rows& row, prompt_entry& p) {
  // One column holds both flag words, flags in the lower 32 bits and flags2 in the upper ones. The
  // function action joins them again.
  const std::uint64_t flags = row.long_number(columns::flags);
  p.flags = static_cast<std::uint32_t>(flags);
  p.flags2 = flags >> 32;
  if (p.flags & prompt_flag::required) task->has_required = 1;
  p.group_head = row.number(columns::group_head);
  read_box(row, patch_columns, global.default_font_size, task->patch_font_default, p.patch);
  read_box(row, mask_columns, global.second_font_size, task->mask_font_default, p.mask);
  if (is_scroll_bar(p) && p.flags & prompt_flag::horizontal)
    p.mask.frame_left = p.mask.frame_right = p.mask.width - 4;
  else if (is_scroll_bar(p) && p.flags & prompt_flag::hot_spot)
    p.mask.frame_top = p.mask.frame_bottom = p.mask.depth - 4;

  p.top_line = row.number(columns::top_line);
  const char hidden = *row.text(columns::hidden);
  p.hidden = hidden == '1' ? 1 : hidden == '-' ? 255 : 0;
  // A written "1" or "-" overrules the hidden bit that came with the flags, so that bit and byte
  // agree. Anything else leaves the bit alone and the byte at 0.
  if (p.hidden) p.flags = p.hidden == 1 ? p.flags | prompt_flag::hidden : p.flags & ~prompt_flag::hidden;
  p.page = page_of(row.text(columns::page));
  p.wrap_width = row.number(columns::wrap_width);
  p.lines_shown = std::max(row.number(columns::lines_shown), 1);
  if (p.flags2 & prompt_flag2::lines_scaled) {
    // Ten lines at a zoom of 75 become 7. One line at 50 would become 0, hence the lower limit.
    p.lines_shown = std::max(p.lines_shown * task->scale_y / 100, 1);
    for (std::int32_t& word : p.mask.further) word |= 0x20000;
  }
  const int limit = row.number(columns::line_limit);
  p.line_limit = limit ? limit : -1;
  p.next_prompt = row.number(columns::next_prompt);
  p.picture_width = row.number(columns::image_width);
  p.picture_depth = row.number(columns::image_depth);
  p.style_character = style_of(row.text(columns::style));
}

// Fitting to the window ------------------------------------------------------------------------------------

static int scaled_frame(int width, int zoom) {
  // A frame that exists doesn't vanish by rounding: 1 at a zoom of 50 stays 1, and 3 at 150
  // becomes 4.
  return width == 0 ? 0 : width * zoom < 100 ? 1 : width * zoom / 100;
}

// Edges are scaled, not sizes, so that boxes which touch round alike: x 10 and width 20 at 75 give
// x 7 and a right edge of 22, so a width of 15, and a neighbour at 30 starts at 22 too. The old x
// and y are needed for this and are replaced only afterwards. A width or depth of 0 stays 0.
static void scale_box(prompt_descriptor& box, int across, int down) {
  const int x = box.x * across / 100, y = box.y * down / 100;
  if (box.width) box.width = (box.x + box.width) * across / 100 - x;
  if (box.depth) box.depth = (box.y + box.depth - 1) * down / 100 - y + 1;
  box.x = x;
  box.y = y;
  box.text_x = box.text_x * across / 100;
  box.text_y = box.text_y * down / 100;
  box.frame_top = scaled_frame(box.frame_top, down);
  box.frame_bottom = scaled_frame(box.frame_bottom, down);
  // A side frame of 1 stays a thin line at any zoom, while the top and bottom ones grow.
  if (box.frame_left != 1) box.frame_left = scaled_frame(box.frame_left, across);
  if (box.frame_right != 1) box.frame_right = scaled_frame(box.frame_right, across);
}

// A list ends with its last whole line.
static void fit_lines(prompt_entry& p) {
  if (!p.group_head || p.lines_shown < 2 || is_scroll_bar(p)) return;
  line_box line;
  get_display_xywd(0, 0, &p.mask, p.lines_shown, 1, &line);
  const int closing = std::max<int>(p.mask.frame_bottom, line.gap);  // the line below the last one
  // Takes off the rows that don't make a whole line. The gap is added because the last line has
  // none below it within the inside. With depth 206, frames of 2, gap 1 and 10 lines, 206 - 2 - 2
  // + 1 is 203, so 3 rows go. Without the lower limit of 0, a box smaller than its frames would
  // give a negative remainder and grow.
  p.mask.depth -= std::max(p.mask.depth - p.mask.frame_top - closing + line.gap, 0) % p.lines_shown;
}

// The list must have been fitted already. As build_table goes through the prompts in ascending
// order, that holds for a list with a lower number than its bar.
static void end_with_list(prompt_entry& bar, const prompt_entry* list) {
  if (list && list != &bar) bar.patch.depth = list->mask.y + list->mask.depth - bar.patch.y;
}

// A check box stays a square, as large as those above it, with its caption beside it.
static void make_square(prompt_entry& p, int side) {
  // The caption moves left by what the box loses in width. If 20 by 20 is zoomed to 150 across and
  // 100 down, the side is 20 and the width 30, so it moves by 10. This needs the width from before
  // it is set to the side.
  if (p.patch.width) p.patch.x -= p.mask.width - side;
  p.mask.y += (p.mask.depth - side) / 2;
  p.mask.width = p.mask.depth = side;
}

// Rounding must neither open a gap between a label and its data nor make an existing one wider. Where they
// meet, the data's first line lies on the label's last one; a heading ends above it, and keeps its rule.
static void fit_to_window(const PWS* task, prompt_entry& p) {
  const int across = task->scale_x, down = task->scale_y;
  // Without zoom the definition's measures stand untouched; the joining of boxes and the trimming
  // of lists below are only for zoomed windows.
  if (across == 100 && down == 100) return;
  // Rows between the end of the label and the start of the data, before any rounding. It is
  // negative when the data begins higher, as beside a label.
  const int gap = p.mask.y - p.patch.y - p.patch.depth;

  const bool vertical_bar = is_scroll_bar(p) && p.flags & prompt_flag::hot_spot;
  // One row of a vertical bar's top frame is kept out of the zoom and added again after it: 3 rows
  // at 200 become 5, not 6.
  const int edge = vertical_bar && p.patch.frame_top ? 1 : 0;
  p.patch.frame_top -= edge;
  scale_box(p.patch, across, down);
  p.patch.frame_top += edge;
  // Taken from the unscaled box, so before scale_box changes it. The smaller zoom decides.
  const int side = std::min(p.mask.width * across, p.mask.depth * down) / 100;
  scale_box(p.mask, across, down);
  if (p.flags2 & field_flag2::check_box && !p.group_head) make_square(p, side);
  p.wrap_width = p.wrap_width * across / 100;
  // Both measures follow the zoom down, so that the picture keeps its proportions.
  p.picture_width = p.picture_width * down / 100;
  p.picture_depth = p.picture_depth * down / 100;

  // A label at y 10 with 20 rows and data at y 30: at a zoom of 75 they become rows 7 to 21 and a
  // start at 22, still touching, so the data moves up to 21 and gets a row more. At 150 the label
  // has 29 rows from 15, the data starts at 45, and the label gets the missing row.
  const int scaled_gap = p.mask.y - p.patch.y - p.patch.depth;
  if (gap == 0 && p.mask.depth && scaled_gap == 0) {
    --p.mask.y;
    ++p.mask.depth;
    if (edge_width(p.patch.normal_look, side::bottom)) --p.patch.depth;
  } else if (gap >= 0 && scaled_gap > gap) {
    p.patch.depth += scaled_gap - gap;
  }
  // Comes after the joining above, which may have changed the depth that is divided into lines
  // here.
  fit_lines(p);
  if (vertical_bar && p.group_head) end_with_list(p, task->entry(p.group_head));
}

// The table ------------------------------------------------------------------------------------------------

// An empty entry for the prompt, null when memory is short.
static prompt_entry* fresh_entry(PWS* task, int prompt) {
  // Prompts count from 1, the table from 0. An entry that exists is emptied in its place, so
  // pointers to it stay valid and a rebuild takes no new memory for it.
  prompt_entry*& entry = task->prompts[prompt - 1];
  if (entry) {
    *entry = {};
  } else {
    entry = static_cast<prompt_entry*>(heap_alloc(task->private_heap, sizeof(prompt_entry)));
  }
  if (!entry) show_alert(alert::error, "Out of prompt memory in NULLSCREENARRAYS");
  return entry;
}

static void take_default_faces(PWS* task, record_buffer* definition) {
  if (!*task->face_table[0]) text_upper(text_copy_max(task->face_table[0], global.default_face, 31));
  zap_current_pen();
  want_font(nullptr, global.palette[tone::black], 0, 0, global.default_font_size, 0);
  zap_current_pen();
  if (*global.default_face) {
    task->patch_font_default = add_font(global.default_face);
    // This changes the definition in memory, so it has to be done before definition_rows takes its
    // pointers.
    occ_put_text2(definition, columns::patch_face, 1, global.default_face);
  }
  if (*global.second_face) task->mask_font_default = add_font(global.second_face);
}

// Bars that move the whole screen when its window is too small for it. They stay hidden until then.
static void add_screen_bars(PWS* task) {
  for (const std::uint32_t direction : {prompt_flag::horizontal, prompt_flag::hot_spot}) {
    // This entry exists already: there is one empty entry behind the last prompt, and each bar
    // takes it and has the next one made. With 10 prompts the bars become 11 and 12, and 13 is the
    // empty one.
    prompt_entry* bar = task->entry(++task->maxprompt);
    bar->flags = prompt_flag::special | prompt_flag::hidden | direction;
    bar->flags2 = prompt_flag2::scroll_bar;
    bar->lines_shown = 1;
    if (!fresh_entry(task, task->maxprompt + 1)) return;
  }
}

// What a rebuild would lose of a scroll bar: the range is kept in its patch, the position in its
// mask.
struct thumb {
  int prompt;
  std::int32_t range, position;
};

static std::vector<thumb> thumbs_of(const PWS* task) {
  std::vector<thumb> thumbs;
  for (int n = 1; n <= task->maxprompt; ++n)
    if (const prompt_entry* p = task->entry(n); p && is_scroll_bar(*p))
      thumbs.push_back({n, p->patch.scroll, p->mask.scroll});
  return thumbs;
}

static void build_table(PWS* task, record_buffer* definition) {
  // Must be read before fresh_entry empties the entries.
  const std::vector<thumb> thumbs = thumbs_of(task);
  // The longer of the two columns counts, since a prompt may have a label without data or data
  // without a label.
  task->maxprompt =
      std::min(std::max(occ_count(definition, columns::patch_text), occ_count(definition, columns::picture)),
               most_prompts);
  if (!task->maxprompt) return;
  // Has to be settled before read_prompt, which already scales line counts by it.
  if (!task->scale_x || !task->scale_y) task->scale_x = task->scale_y = 100;
  for (int n = 1; n <= task->maxprompt + 1; ++n)
    if (!fresh_entry(task, n)) return;

  take_default_faces(task, definition);
  // Cleared here because read_prompt can only set it.
  task->has_required = 0;
  definition_rows row(definition, 1);
  for (int n = 1; n <= task->maxprompt; ++n, row.step()) {
    prompt_entry& p = *task->entry(n);
    read_prompt(task, row, p);
    p.level = task->overlay_top;
  }
  const auto header = fixed_int(definition, ::screen::fixed::header);
  // The bars have no row in the definition. They are added behind its last prompt, so that the
  // numbers of the others don't shift.
  if (!task->label_colours && !(header & ::screen::header::menu_popup)) add_screen_bars(task);

  // Compared in the definition's own measures, hence before the fitting.
  if (prompt_entry* bar = task->maxprompt > 1 ? task->entry(2) : nullptr;
      bar && bar->patch.y == 2 && bar->patch.depth == 38) {
    bar->patch.y = 0;  // a title bar fills the edge of the window
    bar->patch.depth = 40;
  }
  for (int n = 1; n <= task->maxprompt; ++n) fit_to_window(task, *task->entry(n));
  if (task->task_window) setup_bitmaps(definition);
  // The new screen may be another one. A thumb returns only where the same number is a scroll bar
  // again.
  for (const thumb& t : thumbs)
    if (prompt_entry* p = task->entry(t.prompt); t.prompt <= task->maxprompt && is_scroll_bar(*p)) {
      p->patch.scroll = t.range;
      p->mask.scroll = t.position;
    }
  for (auto& text : task->page_line_texts) *text = 0;
}

void nullscreenarrays(record_buffer* definition) {
  PWS* task = current_pws();
  if (!is_valid(definition) || task->has(flag::off_screen)) return;
  const in_use busy(task);
  build_table(task, definition);
}

// Of the flags just the hidden bit is carried over; the rest is as newly read.
void keep_presence(prompt_entry& p, const prompt_entry& was) {
  p.flags = (p.flags & ~prompt_flag::hidden) | (was.flags & prompt_flag::hidden);
  p.hidden = was.hidden;
  p.page = was.page;
}

void fit_prompts() {
  PWS* task = current_pws();
  // Copies, not pointers, because the rebuild empties these very entries. The zoom is applied to
  // the definition's measures again and not to the fitted ones, so rounding doesn't add up from
  // one zoom to the next.
  std::vector<prompt_entry> before;
  for (int n = 1; n <= task->maxprompt; ++n) before.push_back(*task->entry(n));
  nullscreenarrays(task->screen_record);
  for (int n = 1; n <= task->maxprompt && n <= static_cast<int>(before.size()); ++n)
    keep_presence(*task->entry(n), before[n - 1]);
}

void pokescreenarrays(record_buffer* definition) {
  PWS* task = current_pws();
  prompt_entry* p = task->curprompt <= task->maxprompt ? task->entry(task->curprompt) : nullptr;
  if (!is_valid(definition) || !p) return;
  const definition_rows row(definition, task->curprompt);
  const prompt_entry was = *p;
  read_prompt(task, row, *p);
  if (p->flags & prompt_flag::hidden) p->hidden = 1;
  // No page has been compared yet, so the prompt counts as shown until appears decides.
  if (!p->hidden) p->hidden = 255;
  fit_to_window(task, *p);
  // The former measures are already zoomed, so they are put back only after the fitting.
  if (!p->picture_width) p->picture_width = was.picture_width;
  if (!p->picture_depth) p->picture_depth = was.picture_depth;
}

void peekscreenarrays(prompt_descriptor* patch, prompt_descriptor* mask) {
  const PWS* task = current_pws();
  const prompt_entry* p = task->entry(task->curprompt);
  if (p && patch) *patch = p->patch;
  if (p && mask) *mask = p->mask;
}

// Functions ------------------------------------------------------------------------------------------------

static void make_room(PWS* task, event_lists& lists, const event_list_room& room) {
  // The first list stands for all five: they are allocated together once and used again for later
  // screens.
  if (lists.modules) return;
  const auto text = [&](int length) {
    return static_cast<char*>(heap_alloc(task->private_heap, length + 1));
  };
  lists = {text(room.modules), text(room.functions), text(room.arguments), text(room.argument_texts),
           text(room.masks)};
}

static void clear_lists(event_lists& lists) {
  for (char* list : {lists.modules, lists.functions, lists.arguments, lists.argument_texts, lists.masks})
    if (list) *list = 0;
}

void loadscrfuncs(record_buffer* definition) {
  PWS* task = current_pws();
  nullscreenarrays(definition);
  task->lower(flag::prompts_stale);
  task->idle_pending[1] = 1;
  make_room(task, task->prompt_lists, prompt_list_room);
  make_room(task, task->screen_lists, screen_list_room);
  clear_lists(task->screen_lists);
  // A screen without modules leaves its own lists empty, and those of the prompt as they were.
  if (!*occ_text(definition, columns::modules, 0)) return;
  clear_lists(task->prompt_lists);
  // Whichever mark the definition has between the items, the lists have 0xFF, as in loadpmtfuncs.
  const auto take = [&](char* to, int field, int room) {
    text_replace_char(text_copy_list(to, occ_text(definition, field, 0), room), 0xFE, 0xFF);
  };
  const event_lists& to = task->screen_lists;
  take(to.modules, columns::modules, screen_list_room.modules);
  take(to.functions, columns::functions, screen_list_room.functions);
  take(to.arguments, columns::arguments, screen_list_room.arguments);
  take(to.argument_texts, columns::argument_texts, screen_list_room.argument_texts);
  take(to.masks, columns::masks, screen_list_room.masks);
}

void loadpmtfuncs(record_buffer* definition) {
  PWS* task = current_pws();
  make_room(task, task->prompt_lists, prompt_list_room);
  clear_lists(task->prompt_lists);
  // The lists are already empty here, so a prompt without functions doesn't keep those of the
  // prompt before. Number 0 is ruled out because it means the whole column to occ_text.
  if (is_missing(occ_text(definition, columns::prompt_modules, task->curprompt)) || !task->curprompt) return;
  const auto take = [&](char* to, int field, int room) {
    text_replace_char(text_copy_max(to, occ_text(definition, field, task->curprompt), room), 0xFE, 0xFF);
  };
  const event_lists& to = task->prompt_lists;
  take(to.modules, columns::prompt_modules, prompt_list_room.modules);
  take(to.functions, columns::prompt_functions, prompt_list_room.functions);
  take(to.arguments, columns::prompt_arguments, prompt_list_room.arguments);
  take(to.argument_texts, columns::prompt_argument_texts, prompt_list_room.argument_texts);
  take(to.masks, columns::prompt_masks, prompt_list_room.masks);
}

// Single prompts -------------------------------------------------------------------------------------------

int label_in(const record_buffer* definition, const char* label) {
  char wanted[10];
  text_upper(text_copy_max(wanted, label, 9));
  const int length = text_length(wanted);
  int prompt = 1;
  // The first match counts. Behind the compared letters the item must end, so "AB" doesn't find
  // "ABC". An empty label finds nothing; otherwise it would match the first prompt without one.
  for (const char* item = occ_text(definition, columns::label, 0); item; item = list_next(item), ++prompt)
    if (length && !text_compare_n(item, wanted, length) && is_missing(item + length)) return prompt;
  return 0;
}

int find_label(const char* label) { return label_in(current_pws()->screen_record, label); }

int pmtlbl(const char* label) { return pmtlbl_ext(0, label); }

int pmtlbl_ext(int which, const char* label) {
  const PWS* task = current_pws();
  // 0 asks for the task's own screen and -1 for its parent's; any other value gives 0 without an
  // alert.
  const PWS* owner = which == 0 ? task : which == -1 ? task->parent_pws.load() : nullptr;
  if (!owner) return 0;
  if (const int prompt = owner->screen_record ? label_in(owner->screen_record, label) : 0) return prompt;
  // With this flag the result is 1 even if there is no such label, so 1 alone doesn't prove that
  // it was found.
  if (task->has(flag::quiet_labels)) return 1;
  show_alert(alert::warning, ("?Screen label " + std::string(label) + " not found").c_str());
  return 0;
}

std::uint64_t action(int prompt) {
  const prompt_entry* p = current_pws()->entry(prompt);
  // The cast must come before the shift, as a 32-bit value can't be shifted by 32.
  return p ? p->flags | static_cast<std::uint64_t>(p->flags2) << 32 : 0;
}

int get_pmt_level(int prompt) {
  const prompt_entry* p = current_pws()->entry(prompt ? prompt : 1);
  return p ? p->level : 0;
}

void set_prompt_page(int prompt, int page) {
  prompt_entry* p = current_pws()->entry(prompt);
  if (!p) return;
  p->page = page;
  // With page 0, a 1 left in hidden would make is_hidden_for_good true.
  if (!(p->flags & prompt_flag::hidden)) p->hidden = 0;  // only its former page did that
}

int ck_whichpage(int prompt) {
  const PWS* task = current_pws();
  const prompt_entry* p = prompt <= task->maxprompt ? task->entry(prompt) : nullptr;
  if (!p) return 0;
  if (p->page != 255) return p->page;
  const char* pages = occ_text(task->screen_record, columns::page, prompt);
  const int current = std::max<int>(task->page_byte, 1);
  // With pages "1,3", page 3 gives 3 and the prompt shows; page 2 gives the number that the list
  // starts with, which isn't the current page, so appears hides it.
  return list_shares_item(pages, std::to_string(current).c_str()) ? current : num_text_to_short(pages);
}

char* null_pageline() {
  char* text = current_pws()->page_line_texts[1];
  *text = 0;
  // The text belongs to the task and isn't a copy; build_table empties it as well.
  return text;
}

int get_rowcol() {
  PWS* task = current_pws();
  const prompt_entry* p = task->entry(task->curprompt);
  if (!p) return 0;
  if (!task->curline) task->curline = 1;
  return p->mask.x;
}
