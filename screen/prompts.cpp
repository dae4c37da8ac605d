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

// The entry must exist, since it is bound as a reference and changes reach the table. The name
// points into the definition and runs on into the next label, so its length has to be asked for.
painted_prompt::painted_prompt(PWS* t, int prompt, int m)
    : task(t),
      number(prompt),
      mode(m),
      entry(*t->entry(prompt)),
      name(occ_text(t->screen_record, columns::label, prompt)) {}

// Takes both: a prompt marked as guarded and a task that hides amounts.
static bool is_guarded(const painted_prompt& q) {
  return q.entry.flags2 & prompt_flag2::guarded_amount && q.task->has(flag::hide_amounts);
}

bool painted_prompt::display_only() const {
  return entry.flags & prompt_flag::display_only || is_guarded(*this);
}

// A big prompt has its own text only where the definition gives one; otherwise the usual text
// stands. An item that is just an end mark becomes empty, so callers need to test only for the
// closing zero.
const char* painted_prompt::text(int usual, int big) const {
  const char* large = is_big() ? occ_text(task->screen_record, big, number) : "";
  const char* shown = *large && *large != 0xFF ? large : occ_text(task->screen_record, usual, number);
  return *shown == 0xFF ? "" : shown;
}

// Whether it shows -----------------------------------------------------------------------------------------

bool appears(const painted_prompt& q) {
  prompt_entry& p = q.entry;
  // Showing is lasting: the bit goes too, so later paintings without this mode find the prompt
  // visible.
  if (q.mode & paint::show) {
    p.flags &= ~prompt_flag::hidden;
    p.hidden = 255;
    return true;
  }
  // Asked before the page is looked at. For a prompt with a page only the flag counts, so being
  // hidden on one page doesn't hide it on the next.
  bool hidden = is_hidden_for_good(p);
  if (p.page) {
    const int page = std::max<int>(q.task->page_byte, 1);
    const bool here = ck_whichpage(q.number) == page;
    // 255 stands for several pages and is no page number, so such a prompt counts for the page at
    // hand.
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
  // The default comes first, since it may itself be a keyword that resolve_dates turns into a day.
  if (q.mode & paint::defaults && !*occ_text(0, q.number, 0)) load_defaults(q.number);
  if (q.entry.flags & prompt_flag::date) resolve_dates(q.number);
}

// The percentage must lie between 0 and 100, as the sum is unsigned. With 40, parts of 200 and 100
// give (8000 + 6000) / 100 = 140.
colour mixed(colour a, colour b, int percent_of_a) {
  a = plain_colour(a);
  b = plain_colour(b);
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
  // A pass writes at most two characters, so the limit of 597 leaves room for them and the closing
  // zero. Inside double braces nothing gets a backslash, as that is markup.
  for (bool markup = false; *text && *text != 0xFF && to < 597; ++text) {
    if (text[0] == '{' && text[1] == '{') markup = true;
    if (text[0] == '}' && text[1] == '}') markup = false;
    // A pair that already has its backslash is copied whole, so that it doesn't get a second one.
    // "No. #" becomes "No. \#", and "No. \#" stays.
    if (text[0] == '\\' && text[1] && text[1] != 0xFF)
      picture[to++] = *text++;
    else if (!markup && std::strchr("#@*~|", *text))
      picture[to++] = '\\';
    picture[to++] = *text;
  }
  picture[to] = 0;
}

// The colours of a label, and the mode that shades its box with them.
struct label_ground {
  colour_block colours;
  int shade = 0;
};

// A company that sets up a screen sees which prompts have labels of their own.
static colour_block designers_colours(const painted_prompt& q, colour_block colours) {
  const colour_block& back = global.colour_blocks[look::patch_3d];
  const bool ends = q.name[0] == '!' && (q.name[1] == 'D' || q.name[1] == 'E');
  // Labels beginning with !D or !E get the fill of the block. Other names get its lower colour,
  // and prompts named 0 or ! keep what they have.
  if (ends || (!q.named('0') && !q.named('!')))
    colours.fill = colours.lower = colours.upper = ends ? back.fill : back.lower;
  return colours;
}

static label_ground ground_of_label(const painted_prompt& q) {
  constexpr std::uint64_t backdrop =
      box_look::all_edges(box_look::plain) | box_look::hot | box_look::no_ground;
  const PWS* task = q.task;
  const auto& blocks = global.colour_blocks;
  const std::uint64_t looks = q.entry.patch.normal_look;
  // The first match decides. What holds for the whole task goes before the prompt's own looks, and
  // a raised look goes before a hot one.
  if (task->has(flag::background_look)) return {blocks[look::patch_3d], paint::background_shade};
  if (task->has(flag::veneer_look)) return {blocks[look::label_patch], paint::veneer_shade};
  if (is_scroll_bar(q.entry)) return {blocks[look::scroll_bar]};
  if (looks & box_look::raised) return {blocks[look::button]};
  // All bits of the backdrop must be set. The hot look is one of them, so this test has to stand
  // before the one for hot spots.
  if (!task->label_colours && (q.named('!') || (looks & backdrop) == backdrop))
    return {blocks[look::patch_3d], paint::background_shade};
  if (q.named('^')) return {blocks[look::label_patch], paint::veneer_shade};
  if (looks & box_look::hot) return {blocks[look::hot_spot]};
  const colour_block& own = task->colours[q.in_current_look() ? task_look::prompt : task_look::display];
  return {task->label_colours ? designers_colours(q, own) : own};
}

// What answers to the mouse looks pressed only while the button is held on it. A button that the cursor has
// come to is lit, not pressed.
static int label_look(const painted_prompt& q) {
  const PWS* task = q.task;
  const int look = q.mode & (paint::any_current | paint::frame_only);
  // A press that is bound to another prompt doesn't count for this one.
  const bool pressed = task->buttondown && (!task->presshot || task->presshot == q.number);
  // Returning 0 drops the current look as well, so a hot spot that isn't pressed is painted calm
  // even when the cursor is on it.
  if (q.entry.flags & prompt_flag::hot_spot && !task->label_colours && !pressed) return 0;
  const bool button = q.entry.patch.normal_look & box_look::raised;
  // For a button, paint::current means pressed. It passes only while the mouse holds this very
  // button; otherwise the next line swaps it for lit, or for nothing on a hot spot.
  if (!button || !(look & paint::current) || (task->buttondown && task->lasthot == q.number)) return look;
  return (look & ~paint::current) | (q.entry.flags & prompt_flag::hot_spot ? 0 : paint::lit);
}

// Both callers do this before DisplayPrompt, so that the task knows the tint when the box is
// painted.
static void take_tint(PWS* task, const char* text) {
  if (!text_compare_n(text, "{{co", 4)) prompt_color_attr(text, task);
}

// Screens are laid out for the usual letters. Where a workstation has larger ones, a label for which there is
// no room has narrower ones: all are equally high.
static std::string fitted_label(const PWS* task, const prompt_descriptor& box, const char* text) {
  constexpr int usual_size = 16;
  // A copy, because the text in the definition runs on behind its end.
  std::string label(text, text_length(text));
  if (global.default_font_size <= usual_size && !text_compare_nocase(global.default_face, "ARIAL"))
    return label;
  line_box inside;
  get_display_xywd(0, 0, &box, 1, 1, &inside);
  const int room = inside.width - box.text_x - 1;
  if (measure_text_xyz(1, label.c_str(), &box) <= room) return label;
  // The number is the room without zoom: an inside of 100 and a text offset of 4 leave 95 pixels,
  // which at a zoom of 125 makes "{{sq76}}". The lower limit of 1 keeps a zoom of 0 from dividing
  // by zero.
  return "{{sq" + std::to_string(room * 100 / std::max<int>(task->scale_x, 1)) + "}}" + label;
}

static void put_label_text(const painted_prompt& q, const char* text, const colour_block& colours, bool lit) {
  // An empty label or a single blank has just its box.
  if (!*text || (text[0] == ' ' && (!text[1] || text[1] == 0xFF))) return;
  // The box is painted by now. The flag keeps the field editor from filling its inside again.
  const flag_scope on_its_box(q.task, flag::over_picture);
  char picture[600], none[2] = "";
  // The label goes to the field editor as a picture without data, in which read_label has turned
  // each place to type into a plain character.
  read_label(fitted_label(q.task, q.entry.patch, text).c_str(), picture);
  inp_vals field;
  field.picture = picture;
  field.text = none;
  field.field_flags = (q.entry.flags & field_flag::highlight) | field_flag::display_only;
  field.field_flags2 =
      q.entry.flags2 & (field_flag2::two_state | field_flag2::time | field_flag2::report_moves);
  field.prompt_desc = &q.entry.patch;
  field.colours = &colours;
  field.rows = field.row = 1;
  field.lit = lit;
  keyin(&field);
}

void paint_label(const painted_prompt& q) {
  PWS* const task = q.task;
  const prompt_descriptor& box = q.entry.patch;
  const char* text = q.text(columns::patch_text, columns::big_patch_text);
  // No text and no box: this prompt has no label, and pictures aren't tried either.
  if (!*text && !box.width && !box.depth) return;
  const auto [colours, shade] = ground_of_label(q);
  const int look = label_look(q);
  const bool lit = look & paint::any_current;
  const int outline = task->label_colours && task->has(flag::patch_look) ? paint::frame_only : 0;
  // The order from here on is that of the layers: the tint, the box, the wallpaper, then text and
  // picture.
  take_tint(task, text);
  DisplayPrompt(paint::label | look | outline | shade, &box, &colours, "", q.number, 0);
  if (q.on_wallpaper()) display_wallpaper(q.number, 0);

  constexpr int plain = 1, under_mouse = 2, current = 3, moved = 0x1000;
  int picture = task->hotbitmap == q.number || task->has(flag::lit_bitmap) ? under_mouse : plain;
  const bool text_above = q.entry.flags & prompt_flag::hot_spot;
  // On a hot spot the lit picture wins over the one for the mouse. On others the mouse wins, and
  // the lit one shows only while the mouse is elsewhere.
  if (lit && (text_above || task->hotbitmap != q.number))
    picture = current | (box.current_look & box_look::picture_moves ? moved : 0);
  // A hot spot has its picture beneath the text; elsewhere the picture is painted last and covers
  // it.
  if (text_above) display_bitmap(q.number, picture);
  put_label_text(q, text, colours, lit);
  if (!text_above) display_bitmap(q.number, picture);
}

// The ground may be a shade or a picture: the label is painted whole, and only its inside let through.
void display_patch_text(int prompt) {
  trace_scope trace(323);
  PWS* const task = current_pws();
  const lock_scope hold(task->dc_lock);
  // The context is looked at only under the lock. The number is compared too, since entries behind
  // maxprompt can remain from a larger screen.
  if (!task->output_dc || prompt > task->maxprompt || !task->entry(prompt)) return;
  const painted_prompt q(task, prompt, paint::label);
  const prompt_descriptor& d = q.entry.patch;
  const paint_scope together(task->output_dc);
  const clip_scope clip(task->output_dc);
  // A box of 200 by 50 with frames of 2 lets 196 by 46 through, so the frame on the screen isn't
  // touched.
  clip_to(task->output_dc, {d.x + d.frame_left, d.y + d.frame_top, d.width - d.frame_left - d.frame_right,
                            d.depth - d.frame_top - d.frame_bottom});
  if (appears(q)) paint_label(q);
}

// Data -----------------------------------------------------------------------------------------------------

static colour_block calm_colours(const painted_prompt& q) {
  colour_block colours = q.task->colours[task_look::line];
  // What can't be typed into stands back: nearly the ground of the labels, and a paler edge.
  const bool stands_back = q.display_only() || q.entry.flags & field_flag::no_changes;
  // Only 40 percent of the data's own ground remain, the rest is the ground of the labels.
  if (stands_back) colours.lower = mixed(colours.lower, colours.fill, 40);
  // The smaller share makes the paler edge: with 100 for the dark part and 200 for the fill, 30
  // percent give 170 and 65 percent give 135.
  colours.upper = mixed(colours.dark_30, colours.fill, stands_back ? 30 : 65);
  return colours;
}

static colour_block of_one_colour(colour_block colours, colour ground) {
  colours.fill = colours.lower = colours.upper = ground;
  return colours;
}

// The mode is handed over apart from the prompt's own: paint_thumb asks for calm colours and enter
// for current ones, whatever is being painted. Scroll bars, the two looks of the task and reports
// are settled first and don't change with the cursor.
colour_block data_colours(const painted_prompt& q, int mode) {
  const PWS* task = q.task;
  const prompt_entry& p = q.entry;
  const auto& blocks = global.colour_blocks;
  if (is_scroll_bar(p)) return blocks[look::scroll_bar];
  if (task->has(flag::background_look)) return blocks[look::mask_3d];
  if (task->has(flag::veneer_look)) return blocks[look::label_mask];
  colour_block colours = calm_colours(q);
  if (q.is_report()) {  // paper
    colours.text = colours.lit_text = global.palette[tone::black];
    return of_one_colour(colours, global.palette[tone::white]);
  }
  if (mode & paint::any_current) {
    const colour calm = colours.lower;
    colours = task->colours[task_look::current_line];
    // A prompt that is merely lit takes the current line's other colours but keeps its calm
    // ground.
    if (!(mode & (paint::current | paint::enter))) colours.lower = calm;
  } else if (p.flags2 & prompt_flag2::no_box) {
    const colour_block& labels = task->colours[task_look::display];
    colours = of_one_colour(labels, labels.fill);
  } else if (q.named('!') || q.named('^')) {
    colours = blocks[look::mask_3d];
  }
  // For a text of several lines the same bits tell how Enter works. It keeps the ring that all fields have.
  if (p.flags & prompt_flag::special && p.flags2 & prompt_flag2::one_colour && !q.is_list())
    colours = of_one_colour(colours, colours.lower);
  return colours;
}

// The field points to the buffers of this object and to the caller's colours. The colours must
// therefore outlive it, and a copy would still point into the first one.
shown_line::shown_line(const painted_prompt& q, const colour_block& colours) : of(q) {
  const prompt_entry& p = q.entry;
  text_copy_max(picture, q.text(columns::picture, columns::big_picture), 599);
  // Only these bits of the prompt reach the editor, and display_only is added, so painting a line
  // doesn't start an input. For typing, enter replaces the flags.
  constexpr std::uint32_t kept = field_flag::column | field_flag::no_caret | field_flag::highlight |
                                 field_flag::stars | prompt_flag::opens_list | field_flag::no_changes |
                                 field_flag::hidden_text;
  field.picture = picture;
  field.text = text;
  field.field_flags = (p.flags & kept) | field_flag::display_only;
  if (q.display_only()) field.field_flags |= field_flag::no_changes;
  if (q.on_wallpaper()) field.field_flags &= ~field_flag::hidden_text;  // it is one of that mark's bits
  field.field_flags2 = p.flags2 & (field_flag2::two_state | field_flag2::time | field_flag2::report_moves |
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
  // Filled up to 299 characters, more than a usual field shows, so the whole room is visible.
  // Prompt 12 with a picture of "###" reads "12999" and so on; letters are filled with X, wrapped
  // text with bars.
  std::string text =
      q.mode & paint::labels ? std::string(q.name, text_length(q.name)) : std::to_string(q.number);
  const char filler = q.entry.wrap_width ? '|' : *picture == '>' || *picture == '#' ? '9' : 'X';
  if (text.size() < 299) text.resize(299, filler);
  return text;
}

// Each choice is listed with its meaning: "H; - {Hours}". Other fields with a list have a plain default
// there.
bool takes_choices(const PWS* task, int prompt) {
  constexpr std::uint32_t of_choices = prompt_flag::list_button | field_flag::select_on_entry;
  const prompt_entry* entry = task->entry(prompt);
  // Both bits are needed; one alone isn't enough.
  if (!entry || (entry->flags & of_choices) != of_choices) return false;
  const char* const all = occ_text(task->screen_record, columns::default_text, prompt);
  // The length keeps the search within this prompt's item, as the text runs on into the next one.
  return std::string_view(all, text_length(all)).find(';') != std::string_view::npos;
}

// Either all meanings fit into the box or none is shown, so that a field doesn't change between
// codes and words. That is why the loop goes on after a match. Of two choices with the same code
// the last one counts.
std::string meaning_of_choice(const PWS* task, int prompt, std::string_view code) {
  const prompt_entry* entry = task->entry(prompt);
  if (!takes_choices(task, prompt)) return "";
  const prompt_descriptor& box = entry->mask;
  const int room = box.width - box.frame_left - box.frame_right - box.text_x;
  const char* const all = occ_text(task->screen_record, columns::default_text, prompt);
  std::string found;
  for (std::string_view rest(all, text_length(all)); !rest.empty();) {
    const std::string_view choice = rest.substr(0, rest.find('\xFE'));
    // The mark between the choices goes too; behind the last one there is none.
    rest.remove_prefix(std::min(choice.size() + 1, rest.size()));
    const std::size_t brace = choice.find('{');
    if (brace == choice.npos) continue;
    // The closing brace must be the last character. In "H; - {Hours}" the brace is at 5 and the
    // size is 12, so 12 - 5 - 2 = 5 letters follow from 6: "Hours".
    const std::string meaning(choice.substr(brace + 1, choice.size() - brace - 2));
    if (measure_text_xyz(1, meaning.c_str(), &box) > room) return "";
    if (choice.substr(0, choice.find(';')) == code) found = meaning;
  }
  return found;
}

void shown_line::put(int line, int row) {
  char free_text[] = "~";
  if (of.mode & paint::numbers) {
    field.picture = free_text;  // as an amount it would be too long to show
    field.field_flags &= ~field_flag::hidden_text;
    field.field_flags2 = 0;
    // Only the first row gets a number; the others stay blank.
    if (row == 1) put_text(number_text(of, picture).c_str(), row);
    field.picture = picture;
    return;
  }
  PWS* const task = of.task;
  // Set for this one line and cleared after it, so that the next line painted doesn't show the
  // same link.
  task->hot_link = task->link_prompt == of.number && task->link_line == line ? task->link_number : 0;
  const char* const held = task->work_record ? occ_text(0, of.number, line) : "";
  const std::string_view code(held, text_length(held));
  // An empty line of a list shows nothing. A single field without data may still have a choice
  // with an empty code, and shows its meaning.
  const std::string meaning = code.empty() && of.is_list() ? "" : meaning_of_choice(task, of.number, code);
  if (!meaning.empty()) field.picture = free_text;
  put_text(meaning.empty() ? held : meaning.c_str(), row);
  // free_text ends with this function, so the field mustn't keep pointing to it.
  field.picture = picture;
  task->hot_link = 0;
}

// The field editor fills a plain inside itself, as it does at each key. Other grounds come with the box.
void paint_field(const painted_prompt& q) {
  constexpr std::uint64_t not_plain = box_look::raised | box_look::shaded | box_look::hot;
  PWS* const task = q.task;
  const prompt_descriptor& box = q.entry.mask;
  const bool lit = q.in_current_look();
  const bool own_ground = (box.normal_look | box.current_look) & not_plain || q.named('%') || q.is_report() ||
                          q.on_wallpaper() || is_unseen(lit ? box.current_look : box.normal_look);
  const colour_block colours = data_colours(q, q.mode);
  const int mode = paint::data | (q.mode & paint::any_current);
  shown_line line(q, colours);
  line.field.lit = lit;
  // With lines_only the box is left out, unless the ground is its own: the editor doesn't fill
  // that, and old letters would stay beneath the new ones.
  if (own_ground || !(q.mode & paint::lines_only)) {
    take_tint(task, line.picture);
    DisplayPrompt(
        mode | (own_ground ? 0 : paint::frame_only) | (q.named('^') && !lit ? paint::veneer_shade : 0), &box,
        &colours, "", q.number, 1);
  }
  if (q.on_wallpaper()) display_wallpaper(q.number, 1);
  // Raised for a ground that came with the box, as the editor would paint over it; if it was up
  // before, it stays up.
  const flag_scope ground(task, flag::over_picture, own_ground || task->has(flag::over_picture));
  line.put(1, 1);
}

// A report is shown in the letters and lengths of its paper.
struct report_scope {
  explicit report_scope(const painted_prompt& q)
      : view(q.task, flag::report_view, q.is_report() || q.task->has(flag::report_view)),
        rendering(q.task, flag::report_rendering, q.is_report() || q.task->has(flag::report_rendering)) {}
  flag_scope view, rendering;
};

static void paint_thumb(const painted_prompt& q) {
  // While thumbprompt names this bar, its place isn't worked out anew.
  if (q.task->thumbprompt != q.number) place_thumb(q.entry);
  const colour_block colours = data_colours(q, 0);
  DisplayPrompt(paint::data, &q.entry.mask, &colours, "", q.number, 1);
}

bool paint_data(const painted_prompt& q) {
  PWS* const task = q.task;
  const prompt_descriptor& box = q.entry.mask;
  // The request counts as done even if nothing is painted below. Prompt 37 has bit 5 of word 1.
  task->repaint_bitmap[q.number / 32] &= ~(1u << q.number % 32);
  // False tells display_prompt that there is no data here, and it returns 0.
  if (!*q.text(columns::picture, columns::big_picture) && !box.width && !box.depth) return false;
  if (is_scroll_bar(q.entry)) {
    if (!task->has(flag::no_bar_data)) paint_thumb(q);
    return true;
  }
  const report_scope report(q);
  if (q.is_list())
    paint_column(q);
  else
    paint_field(q);
  return true;
}

// The current prompt ---------------------------------------------------------------------------------------

static int enter(const painted_prompt& q, bool editable) {
  PWS* const task = q.task;
  const report_scope report(q);
  const colour_block colours = data_colours(q, paint::current);
  shown_line line(q, colours);
  // Here the editor gets the prompt's whole flags, without the display_only that shown_line puts
  // in. An editable call lifts the prompt's own display_only too, but the next line sets it again
  // for a guarded amount, so the order matters.
  line.field.field_flags = editable ? q.entry.flags & ~prompt_flag::display_only : q.entry.flags;
  if (is_guarded(q)) line.field.field_flags |= field_flag::display_only;
  line.field.field_flags2 = q.entry.flags2;
  line.field.row =
      static_cast<std::int16_t>(q.is_list() ? task->curline - top_line_of(task, q.entry) + 1 : 1);
  line.field.lit = true;
  text_copy_max(line.text, task->work_record ? occ_text(0, q.number, task->curline) : "", 2048);
  return enter_prompt({q.mode, line.field, line.text});
}

// Line 1 is also what callers pass for a list that the cursor isn't in: that one stays where it is.
static bool paint_current(const painted_prompt& q) {
  PWS* const task = q.task;
  const paint_scope together(task->output_dc);
  const beside_big_prompt around(q);
  const bool data = q.mode & paint::data,
             cursor = q.in_current_look() && !(q.entry.flags & prompt_flag::hot_spot);
  if (data && !q.is_list() && !is_scroll_bar(q.entry))
    task->curline = std::min<std::int16_t>(task->curline, 1);
  if (cursor || (data && q.is_list() && task->curline > 1 && !(q.mode & paint::lines_only)))
    scroll_to_line(q, task->curline);
  if (cursor && !task->has(flag::report_sizes)) follow_cursor(q);
  if (q.mode & paint::label) paint_label(q);
  // True also when no data was asked for, so that a call for the label alone doesn't look like a
  // prompt without data.
  return !data || paint_data(q);
}

// The entry must be that of the current prompt, since VanishPrompt goes by curprompt. Bit and byte
// are both set, so the prompt stays hidden on all pages until it is shown again.
static void hide(PWS* task, prompt_entry& p) {
  p.flags |= prompt_flag::hidden;
  p.hidden = 1;
  VanishPrompt(task->curprompt);
}

// Gives 0 where nothing can be painted, where there is no data, or after a line was put out; 2 for
// a prompt that was enlarged on request; and otherwise 1, also for a hidden one. When entering,
// the result is that of enter.
int display_prompt(int mode) {
  trace_scope trace(321);
  PWS* const task = current_pws();
  if (!task->curprompt) return 0;
  const lock_scope hold(task->dc_lock);
  prompt_entry* p = task->curprompt <= task->maxprompt ? task->entry(task->curprompt) : nullptr;
  if (!p || !task->output_dc) return 0;
  // Both bits together ask for the opposite of painting the cursor: the line that was current is
  // put out.
  if (constexpr int both = paint::current | paint::lit; (mode & both) == both) {
    const painted_prompt calm(task, task->curprompt, paint::data);
    const paint_scope together(task->output_dc);
    if (appears(calm) && !task->has(flag::painting_stopped)) put_out_line(calm, task->curline);
    return 0;
  }

  // The flag is taken only when entering, so that mere paintings before it don't use it up.
  const bool enters = mode & paint::enter, editable = enters && task->take(flag::on_list_line);
  if (enters && !task->curline) task->curline = 1;
  if (mode & paint::hide) {
    hide(task, *p);
    return 1;
  }
  const painted_prompt q(task, task->curprompt, mode);
  if (!appears(q)) return 1;
  // Input goes on even while painting is stopped.
  if (task->has(flag::painting_stopped)) return enters ? enter(q, editable) : 1;
  fill_default(q);

  const bool stays = task->has(flag::bar_paint) || task->has(flag::enlarge_current) || task->mousekey == 525;
  // Another prompt becomes current, so the big one shrinks first. This must happen before
  // big_before is read below.
  if (task->big_prompt && !q.is_big() && !stays && q.in_current_look()) shrink_big_prompt();
  const bool may_grow = enters || (task->has(flag::enlarge_current) && mode & paint::current);
  const int big_before = task->big_prompt;
  // enlarge is called only if it was asked for or may happen by itself, since it changes the
  // screen.
  const bool big = (mode & paint::enlarged || may_grow) && enlarge(q);
  if (mode & paint::enlarged && !big) return 1;

  // A column grows as a whole: clicks find it where it's seen.
  const bool grows = big && big_before != q.number && q.is_list();
  // If the list has just grown, one_line is dropped and all its lines are painted; one that was
  // big before may be painted by the line.
  const bool has_data =
      grows ? paint_current({task, task->curprompt, mode & ~paint::one_line}) : paint_current(q);
  // Holds for one painting only, and is lowered before the input begins.
  task->lower(flag::no_outline);
  if (enters) return enter(q, editable);
  if (!has_data) return 0;
  return mode & paint::enlarged ? 2 : 1;
}
