// Paints the current prompt: its label, its data, and the way to its input.
#include "prompts.h"
#include <utility>
#include "choices.h"
#include "corekit/corekit.h"
#include "global_record.h"
#include "kelhue/kelhue.h"
#include "keyin/keyin.h"
#include "mouse.h"
#include "platform/drawing.h"
#include "prompt_table.h"
#include "screen.h"
#include "slotio/slotio.h"
#include "tables/screen.h"
#include "textops/textops.h"

using columns = ::screen::text;
static global_record& global = *get_global_record();

painted_prompt::painted_prompt(PWS* t, int prompt, int m)
    : task(t),
      number(prompt),
      mode(m),
      entry(*t->entry(prompt)),
      name(occ_text(t->screen_record, columns::label, prompt)) {
  constexpr std::uint64_t ground_look = box_look::all_edges(box_look::plain) | 0x40001ull << 32;
  if (named('!') || task->has(flag::background_look) ||
      (entry.patch.normal_look & ground_look) == ground_look)
    on = ground::background;
  else if (named('^') || task->has(flag::veneer_look))
    on = ground::veneer;
}

bool painted_prompt::display_only() const {
  return entry.flags & prompt_flag::display_only ||
         (entry.flags2 & prompt_flag2::guarded_amount && task->has(flag::hide_amounts));
}

const char* painted_prompt::text(int usual, int big) const {
  const char* large = is_big() ? occ_text(task->screen_record, big, number) : "";
  const char* shown = *large && *large != 0xFF ? large : occ_text(task->screen_record, usual, number);
  return *shown == 0xFF ? "" : shown;
}

// Whether it shows -----------------------------------------------------------------------------------------

// Only a function or the definition hides a prompt for good; the page decides anew each time.
bool appears(const painted_prompt& q) {
  prompt_entry& p = q.entry;
  if (q.mode & paint::show) {
    p.hidden = 255;
    return true;
  }
  bool hidden = p.flags & prompt_flag::hidden || (!p.page && p.hidden == 1);
  if (p.page) {
    const int page = std::max<int>(q.task->page_byte, 1);
    const bool here = ck_whichpage(q.number) == page;
    q.task->highest_page = std::max<std::uint8_t>(q.task->highest_page, p.page == 255 ? page : p.page);
    hidden = hidden || !here;
    p.hidden = hidden ? 1 : 255;
  } else if (hidden) {
    p.hidden = 1;
  }
  return !hidden;
}

void fill_default(const painted_prompt& q) {
  if (!q.task->work_record) return;
  if (q.mode & paint::defaults && !*occ_text(0, q.number, 0)) load_defaults(q.number);
  if (q.entry.flags & prompt_flag::date) resolve_dates(q.number);
}

colour mixed(colour a, colour b, int percent_of_a) {
  a = plain_colour(a), b = plain_colour(b);
  const auto part = [=](unsigned x, unsigned y) {
    return (x * percent_of_a + y * (100 - percent_of_a)) / 100;
  };
  return rgb(part(red_of(a), red_of(b)), part(green_of(a), green_of(b)), part(blue_of(a), blue_of(b)));
}

// Labels ---------------------------------------------------------------------------------------------------

// A text that shows as it stands: what would be a place to type into is one of its characters.
static void read_label(const char* text, char (&picture)[600]) {
  int to = 0;
  if (*text == '>') picture[to++] = '\\';
  for (bool markup = false; *text && *text != 0xFF && to < 597; ++text) {
    if (text[0] == '{' && text[1] == '{') markup = true;
    if (text[0] == '}' && text[1] == '}') markup = false;
    if (text[0] == '\\' && text[1] && text[1] != 0xFF)
      picture[to++] = *text++;
    else if (!markup && std::strchr("#@*~|", *text))
      picture[to++] = '\\';
    picture[to++] = *text;
  }
  picture[to] = 0;
}

static colour_block label_colours(const painted_prompt& q) {
  const auto& blocks = global.colour_blocks;
  if (q.on == ground::background) return blocks[look::patch_3d];
  if (q.on == ground::veneer) return blocks[look::label_patch];
  if (is_scroll_bar(q.entry)) return blocks[look::scroll_bar];
  if (q.entry.patch.normal_look & box_look::raised) return blocks[look::button];
  if (q.entry.patch.normal_look & box_look::hot) return blocks[look::hot_spot];
  colour_block colours = q.task->colours[q.in_current_look() ? task_look::prompt : task_look::display];
  if (!q.task->label_colours) return colours;
  // A company that sets up a screen sees which prompts have labels of their own.
  const colour_block& back = blocks[look::patch_3d];
  const bool ends = q.name[0] == '!' && (q.name[1] == 'D' || q.name[1] == 'E');
  if (ends || (!q.named('0') && !q.named('!')))
    colours.fill = colours.lower = colours.upper = ends ? back.fill : back.lower;
  return colours;
}

// What answers to the mouse looks pressed only while the button is held on it.
static int label_look(const painted_prompt& q) {
  constexpr int looks = paint::any_current | paint::frame_only;
  const PWS* task = q.task;
  const bool pressed = task->buttondown && (!task->presshot || task->presshot == q.number);
  if (q.entry.flags & prompt_flag::hot_spot && !task->label_colours && !pressed) return 0;
  const bool button = q.entry.patch.normal_look & box_look::raised;
  if (button && !(task->buttondown && task->lasthot == q.number))
    return q.mode & looks & ~(paint::current | paint::lit);
  return q.mode & looks;
}

static int shade_of(ground on) {
  return on == ground::background ? paint::background_shade : on == ground::veneer ? paint::veneer_shade : 0;
}

void paint_label(const painted_prompt& q) {
  PWS* const task = q.task;
  const prompt_descriptor& box = q.entry.patch;
  const char* text = q.text(columns::patch_text, columns::big_patch_text);
  if (!*text && !box.width && !box.depth) return;
  const colour_block colours = label_colours(q);
  const int look = label_look(q);
  const bool lit = look & paint::any_current;
  if (!text_compare_n(text, "{{co", 4)) prompt_color_attr(text, task);
  const int outline = task->label_colours && task->has(flag::patch_look) ? paint::frame_only : 0;
  DisplayPrompt(paint::label | look | outline | shade_of(q.on), &box, &colours, "", q.number, 0);

  if (q.on_wallpaper()) display_wallpaper(q.number, 0);
  const int picture_look = lit ? 3 : task->hotbitmap == q.number || task->has(flag::lit_bitmap) ? 2 : 1;
  const bool text_above = q.entry.flags & prompt_flag::hot_spot;
  if (text_above) display_bitmap(q.number, picture_look | (lit ? 0x1000 : 0));
  if (*text && (text[0] != ' ' || text[1])) {
    const flag_scope on_its_box(task, flag::over_picture);
    char picture[600], none[2] = "";
    read_label(text, picture);
    inp_vals field;
    field.picture = picture;
    field.text = none;
    field.field_flags =
        (q.entry.flags & (field_flag::highlight | field_flag::hidden_text)) | field_flag::display_only;
    field.field_flags2 = q.entry.flags2 & (field_flag2::two_state | field_flag2::report_moves);
    field.prompt_desc = &box;
    field.colours = &colours;
    field.rows = field.row = 1;
    field.lit = lit;
    keyin(&field);
  }
  if (!text_above) display_bitmap(q.number, picture_look);
}

void display_patch_text(int prompt) {
  trace_scope trace(323);
  PWS* const task = current_pws();
  const prompt_entry* p = task->entry(prompt);
  const char* text = occ_text(task->screen_record, columns::patch_text, prompt);
  if (!p || *text == 0xFF) return;
  char picture[600], none[2] = "";
  read_label(text, picture);
  inp_vals field;
  field.picture = picture;
  field.text = none;
  field.field_flags = (p->flags & field_flag::highlight) | field_flag::display_only;
  field.prompt_desc = &p->patch;
  field.colours = &task->colours[task_look::display];
  field.rows = field.row = 1;
  keyin(&field);
}

// Data -----------------------------------------------------------------------------------------------------

colour_block line_colours(const painted_prompt& q) {
  if (is_scroll_bar(q.entry)) return global.colour_blocks[look::scroll_bar];
  if (q.on == ground::background) return global.colour_blocks[look::mask_3d];
  if (q.on == ground::veneer) return global.colour_blocks[look::label_mask];
  colour_block colours = q.task->colours[task_look::line];
  // What can't be typed into stands back: nearly the ground of the labels, and a paler edge.
  if (q.display_only()) colours.lower = mixed(colours.lower, colours.fill, 40);
  colours.upper = mixed(colours.dark_30, colours.fill, q.display_only() ? 30 : 65);
  if (q.entry.flags2 & prompt_flag2::no_box)
    colours.fill = colours.lower = colours.upper = q.task->colours[task_look::display].fill;
  if (q.task->has(flag::report_view) && q.entry.flags2 & prompt_flag2::report) {
    colours.fill = colours.lower = colours.upper = global.palette[tone::white];
    colours.text = colours.lit_text = global.palette[tone::black];
  }
  return colours;
}

shown_line::shown_line(const painted_prompt& q, const colour_block& colours) : of(q) {
  const prompt_entry& p = q.entry;
  text_copy_max(picture, q.text(columns::picture, columns::big_picture), 599);
  constexpr std::uint32_t kept = 0xB4080804;
  field.picture = picture;
  field.text = text;
  field.field_flags = (p.flags & kept) | field_flag::display_only;
  field.field_flags2 = p.flags2 & (field_flag2::two_state | field_flag2::report_moves |
                                   field_flag2::check_box | prompt_flag2::lines_scaled);
  field.prompt_desc = &p.mask;
  field.colours = &colours;
  field.max_width = p.wrap_width;
  if (q.is_big())
    field.max_width = num_text_to_short(occ_text(q.task->screen_record, columns::big_wrap_width, q.number)) *
                      q.task->scale_x / 100;
  field.fill_char = p.style_character;
  field.rows = p.lines_shown;
  field.caret = field.first_visible = 1;
}

void shown_line::put_text(const char* from, int row) {
  text_copy_max(text, from, 2048);
  field.row = static_cast<std::int16_t>(row);
  keyin(&field);
}

// Without data: the prompt's number or label, and the room that its data has.
static std::string number_text(const painted_prompt& q, const char* picture) {
  std::string text =
      q.mode & paint::labels ? std::string(q.name, text_length(q.name)) : std::to_string(q.number);
  const char filler = q.entry.wrap_width ? '|' : *picture == '>' || *picture == '#' ? '9' : 'X';
  if (text.size() < 299) text.resize(299, filler);
  return text;
}

// They are listed like this: "H; - {Hours}".
std::string meaning_of_choice(const PWS* task, int prompt, std::string_view code) {
  constexpr std::uint32_t of_choices = prompt_flag::list_button | field_flag::select_on_entry;
  const prompt_entry* entry = task->entry(prompt);
  if (!entry || (entry->flags & of_choices) != of_choices) return "";
  const prompt_descriptor& box = entry->mask;
  const int room = box.width - box.frame_left - box.frame_right - box.text_x;
  const char* const all = occ_text(task->screen_record, columns::default_text, prompt);
  std::string found;
  for (std::string_view rest(all, text_length(all)); !rest.empty();) {
    const std::string_view choice = rest.substr(0, rest.find('\xFE'));
    rest.remove_prefix(std::min(choice.size() + 1, rest.size()));
    const std::size_t brace = choice.find('{');
    if (brace == choice.npos) continue;
    const std::string meaning(choice.substr(brace + 1, choice.size() - brace - 2));
    if (measure_text_xyz(1, meaning.c_str(), &box) > room) return "";
    if (choice.substr(0, choice.find(';')) == code) found = meaning;
  }
  return found;
}

void shown_line::put(int line, int row) {
  if (of.mode & paint::numbers) {
    if (row == 1) put_text(number_text(of, picture).c_str(), row);
    return;
  }
  PWS* const task = of.task;
  task->hot_link = task->link_prompt == of.number && task->link_line == line ? task->link_number : 0;
  const char* const held = task->work_record ? occ_text(0, of.number, line) : "";
  const std::string_view code(held, text_length(held));
  const std::string meaning = code.empty() && of.is_list() ? "" : meaning_of_choice(task, of.number, code);
  char free_text[] = "~";
  if (!meaning.empty()) field.picture = free_text;
  put_text(meaning.empty() ? held : meaning.c_str(), row);
  field.picture = picture;
  task->hot_link = 0;
}

static void paint_field(const painted_prompt& q) {
  PWS* const task = q.task;
  const bool current = q.mode & (paint::current | paint::enter);
  colour_block colours = line_colours(q);
  if (q.in_current_look() && q.on == ground::usual) {
    const colour usual = colours.lower;
    colours = task->colours[task_look::current_line];
    if (!current) colours.lower = usual;
  }
  const int mode = (q.mode & ~(paint::label | paint::one_line)) |
                   (q.entry.mask.normal_look & box_look::raised || q.named('%') ? 0 : paint::frame_only);
  DisplayPrompt(mode, &q.entry.mask, &colours, "", q.number, 1);
  const bool on_picture = q.on_wallpaper() || q.named('%');
  if (q.on_wallpaper()) display_wallpaper(q.number, 1);
  const flag_scope ground(task, flag::over_picture, on_picture || task->has(flag::over_picture));
  shown_line line(q, colours);
  line.field.lit = q.in_current_look();
  line.put(1, 1);
}

static void paint_thumb(const painted_prompt& q) {
  if (q.task->thumbprompt != q.number) place_thumb(q.entry);
  const colour_block colours = line_colours(q);
  DisplayPrompt(paint::data, &q.entry.mask, &colours, "", q.number, 1);
}

bool paint_data(const painted_prompt& q) {
  PWS* const task = q.task;
  const char* picture = occ_text(task->screen_record, columns::picture, q.number);
  const prompt_descriptor& box = q.entry.mask;
  task->repaint_bitmap[q.number / 32] &= ~(1u << q.number % 32);
  if ((!*picture || *picture == 0xFF) && !box.width && !box.depth) return false;
  if (is_scroll_bar(q.entry)) {
    if (!task->has(flag::no_bar_data)) paint_thumb(q);
  } else if (q.is_list()) {
    paint_column(q);
  } else {
    task->window_start = 1;
    if (task->curprompt == q.number) task->curline = std::min<std::int16_t>(task->curline, 1);
    paint_field(q);
  }
  return true;
}

// The current prompt ---------------------------------------------------------------------------------------

// Functions that run at a press on a line, whatever the event.
static bool hears_line_clicks(const painted_prompt& q) {
  constexpr std::uint32_t presses = 0x82002000;
  const char* masks = occ_text(q.task->screen_record, columns::prompt_masks, q.number);
  while (*masks && *masks != 0xFF) {
    if ((text_to_int64(masks) & presses) == presses) return true;
    masks += std::strcspn(masks, "\xFE\xFF");
    if (*masks == 0xFE) ++masks;
  }
  return false;
}

static int enter(const painted_prompt& q, bool editable) {
  PWS* const task = q.task;
  const colour_block colours = task->colours[task_look::current_line];
  shown_line line(q, colours);
  line.field.field_flags = editable ? q.entry.flags & ~prompt_flag::display_only : q.entry.flags;
  line.field.field_flags2 = q.entry.flags2;
  line.field.row = static_cast<std::int16_t>(q.is_list() ? task->curline - task->window_start + 1 : 1);
  line.field.lit = true;
  text_copy_max(line.text, task->work_record ? occ_text(0, q.number, task->curline) : "", 2048);
  return enter_prompt({q.mode, line.field, line.text, hears_line_clicks(q)});
}

// Modules light lines of a list and put them out again; the list itself need not have the cursor.
static bool put_out_line(PWS* task, int mode) {
  constexpr int both = paint::current | paint::lit;
  if ((mode & both) != both) return false;
  const painted_prompt q(task, task->curprompt, paint::data);
  if (task->bar_state && task->bar_line == task->curline && task->bar_prompt == q.entry.group_head)
    leave_list(task);
  else if (appears(q))
    paint_list_line(q, task->curline);
  return true;
}

static bool paint_current(const painted_prompt& q) {
  const paint_scope together(q.task->output_dc);
  const beside_big_prompt around(q);
  const bool follows = !(q.mode & paint::group_pass) || q.mode & paint::enter || !q.task->shown_group;
  if (q.in_current_look() && follows && !(q.entry.flags & prompt_flag::hot_spot) &&
      !q.task->has(flag::report_sizes) && !q.task->bar_busy)
    follow_cursor(q);
  if (q.mode & paint::label) paint_label(q);
  return !(q.mode & paint::data) || paint_data(q);
}

int display_prompt(int mode) {
  trace_scope trace(321);
  PWS* const task = current_pws();
  if (!task->curprompt) return 0;
  const lock_scope hold(task->dc_lock);
  const prompt_entry* p = task->curprompt <= task->maxprompt ? task->entry(task->curprompt) : nullptr;
  if (!p || !task->output_dc) return 0;
  if (put_out_line(task, mode)) return 0;

  const bool enters = mode & paint::enter, editable = enters && task->take(flag::on_list_line);
  if (enters) {
    task->lower(flag::hold_painting);
    if (!task->curline) task->curline = 1;
  }
  if (mode & paint::hide) return VanishPrompt(task->curprompt), 1;
  const bool report = p->flags2 & prompt_flag2::report;
  const flag_scope view(task, flag::report_view, report || task->has(flag::report_view));
  const flag_scope rendering(task, flag::report_rendering, report || task->has(flag::report_rendering));
  const painted_prompt q(task, task->curprompt, mode);
  if (!appears(q) || task->has(flag::painting_stopped)) return 1;
  fill_default(q);

  const bool stays = task->has(flag::bar_paint) || task->has(flag::enlarge_current) || task->mousekey == 525;
  if (task->big_prompt && !q.is_big() && !stays && q.in_current_look()) shrink_big_prompt();
  const bool may_grow = enters || (task->has(flag::enlarge_current) && mode & paint::current);
  const bool big = (mode & paint::enlarged || may_grow) && enlarge(q);
  if (mode & paint::enlarged && !big) return 1;

  const bool has_data = paint_current(q);
  task->lower(flag::no_outline);
  if (!has_data) return 0;
  if (enters) return enter(q, editable);
  return mode & paint::enlarged ? 2 : 1;
}
