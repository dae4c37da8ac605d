// The launch screen: its sample, its trial with prompts that can be moved, and the help texts.
#include <algorithm>
#include <array>
#include "alerts/alerts.h"
#include "alerts/choices.h"
#include "bookkit/bookkit.h"
#include "designer.h"
#include "global_record.h"
#include "keyin/keyin.h"
#include "reportgen/amounts.h"
#include "reportgen/generator.h"
#include "reportgen/references.h"
#include "screen/mouse.h"
#include "screen/screen.h"
#include "scriptcomp/launch_screen.h"
#include "slotio/items.h"
#include "tables/screen.h"

using namespace report_field;
using columns = ::screen::text;

// The sample -----------------------------------------------------------------------------------------------

static std::string help_text(const char* title, const char* first, const char* second) {
  // The two lines of help stand behind the marks, parted by backslashes. A third line would need a
  // parameter of its own.
  return std::string("{{a0}}") + title + "{{a=}}\\[line]\\" + first + "\\" + second;
}

// An empty first label_row counts as an empty screen, and then nothing is asked. With any answer
// but 1 it leaves before the first write, so the existing prompts stay as they are.
int load_sample_screen() {
  if (!screen_text(label_row).empty() &&
      ask_yes_no(message::loses_work, "Existing screen will be {overwritten}. Continue") != 1)
    return 0;
  // Each string holds one item per prompt, parted by commas, so no item can hold a comma itself.
  // An empty item keeps its place: ",,0123456789.,OBAoba" gives nothing to prompts 1 and 2, the
  // digits to 3 and the letters to 4.
  static constexpr struct {
    int field;
    const char* items;
  } sample[] = {
      {prompt_number, "1,2,3,4"},
      {label_row, "225,250,275,300"},
      {label_column, "292,292,292,292"},
      {label_width, "140,140,140,140"},
      {label_depth, "25,25,25,25"},
      {label,
       "                  Starting Date:,                   Ending Date:,           Discount Percent:,"
       "Shipped From {O}/{A}/{B}oth:"},
      {field_row, "225,250,275,300"},
      {field_column, "432,432,432,432"},
      {field_width, "80,80,80,80"},
      {field_depth, "25,25,25,25"},
      {field_mask, "##/##/####,##/##/####,>###.##\\%,*"},
      {label_look, ",,,"},
      {field_look, ",,,"},
      {allowed, ",,0123456789.,OBAoba"},  // without the point 15.00 would be 1,500
      {default_data, "LM SDATE 8 OF SYSTEM,LM EDATE 8 OF SYSTEM,\"1500\",\"O\""},
      {help_row, "284,284,284,284"},
      {help_column, "434,434,434,434"}};
  for (const auto& s : sample) occ_put_text(0, s.field, 0, joined(parted(s.items, ','), '\xFF').c_str());
  // These stand outside the table because "UCS,UNI,DC2" is the text of one prompt, and parting it
  // at the commas would spread it over three.
  const char* const attributes[] = {"DTE", "DTE", "UCS,UNI,DC2", "UCS"};
  const std::string helps[] = {
      help_text("STARTING DATE", "Enter the date of the first invoice", "to include on this report."),
      help_text("ENDING DATE", "Enter the date of the last invoice", "to include on this report."),
      help_text("DISCOUNT PERCENT", "If an invoice does not have this discount,",
                "it will not be included on this report."),
      help_text("SHIPPED FROM", "Enter the shipping origin of invoices", "to include on this report.")};
  const designer_state& s = state();
  for (int n = 1; n <= 4; ++n) {
    put_screen_text(codes, n, attributes[n - 1]);
    put_screen_text(code_bits, n, std::to_string(prompt_bits(attributes[n - 1])));
    put_screen_text(report_field::help, n, helps[n - 1]);
    // The translation reads default_data back from the screen, so the table must have been written
    // first. load_screen takes its defaults from default_translation, not from default_data.
    data_words words{s.lookup, s.database};
    put_screen_text(default_translation, n, translate(words, screen_text(default_data, n)).text);
  }
  note_change();
  return 0;
}

int prompt_action() {
  const PWS* const task = current_pws();
  const int line = std::max<int>(task->curline, 1);
  const std::string typed = screen_text(codes, line);
  // Clearing the codes clears the bits too, so no old bits stay behind. The cast makes the number
  // signed: with the top one of 32 bits set it is written as a negative number.
  put_screen_text(code_bits, line,
                  typed.empty() ? "" : std::to_string(static_cast<std::int32_t>(prompt_bits(typed))));
  return 0;
}

// Figures are typed into ">###.##". Without the ">", as columns have them, 300.00 would be spread over the
// signs: 30,0.0.0.
static std::string mask_for_typing(std::string mask) {
  // The zeros must go first, since the test below lets only #, comma, point and ^ pass: "#,##0.00"
  // becomes "#,###.##" and then ">#,###.##". A mask that has its ">" already fails that test and
  // comes back unchanged, so a second pass does no harm.
  mask = without_zeros(mask);
  const bool is_figure = mask.find('#') != mask.npos && mask.find_first_of(",.^") != mask.npos &&
                         mask.find_first_not_of("#,.^") == mask.npos;
  if (!is_figure) return mask;
  std::ranges::replace(mask, '^', '.');
  return ">" + mask;
}

constexpr int line_height = 25;

// A prompt that was put in between others, or copied, would cover one: those behind it go down a line.
static void uncover_prompt(int line) {
  const auto number_in = [](int field, int n) { return std::atoi(screen_text(field, n).c_str()); };
  // All four positions must agree. Two prompts side by side in one row, or a label alone on top of
  // another, don't count as covered.
  const auto stands_there = [&](int n) {
    return n != line &&
           std::ranges::all_of(std::array{label_row, label_column, field_row, field_column},
                               [&](int field) { return number_in(field, n) == number_in(field, line); });
  };
  const int count = occ_count(0, label_row);
  int covered = 1;
  while (covered <= count && !stands_there(covered)) ++covered;
  if (covered > count) return;
  const int row = number_in(field_row, line);
  for (int n = std::min(covered, line) + 1; n <= count; ++n)
    for (const int field : {label_row, field_row})
      if (const int at = number_in(field, n); at >= row)
        put_screen_text(field, n, std::to_string(at + line_height));
}

// Of a prompt that takes what the mask tells.
static std::string width_for(const std::string& mask) {
  constexpr int character_width = 8, of_free_text = 240;
  if (mask.empty()) return "";
  // One character more than the mask has, at 8 each: ">###.##" has 7 and gets 64. Free text, "~",
  // gets 240 whatever its length.
  return std::to_string(mask == "~" ? of_free_text : static_cast<int>(mask.size() + 1) * character_width);
}

// A prompt that is typed by hand stands below the one before it, until it is moved.
int place_prompt() {
  // Only rows grow from line to line; the other places are taken over from the line above. The
  // field's width isn't listed, since it follows from the mask further down.
  static constexpr struct {
    int field, first;
  } places[] = {{label_row, 225}, {label_column, 292}, {label_width, 140},        {label_depth, line_height},
                {field_row, 225}, {field_column, 432}, {field_depth, line_height}};
  const PWS* const task = current_pws();
  const int line = std::max<int>(task->curline, 1);
  put_screen_text(prompt_number, line, std::to_string(line));
  for (const auto& [place, first] : places) {
    // Only empty places are filled, so a prompt that was moved stays where it is when this runs
    // again. Below a row of 250 a new one gets 275.
    if (!screen_text(place, line).empty()) continue;
    const std::string above = line > 1 ? screen_text(place, line - 1) : "";
    const int step = place == label_row || place == field_row ? line_height : 0;
    put_screen_text(place, line, std::to_string(above.empty() ? first : std::atoi(above.c_str()) + step));
  }
  // This compares positions, so it has to wait until the empty ones are filled.
  uncover_prompt(line);
  // Without a mask the report would ask nothing, and print all.
  const bool is_new = task->curprompt == label && trimmed(task->before_text).empty();
  if (is_new && screen_text(field_mask, line).empty()) put_screen_text(field_mask, line, "~");
  const std::string typed = screen_text(field_mask, line), mask = mask_for_typing(typed);
  if (mask != typed) put_screen_text(field_mask, line, mask);
  // The mask as it was before this edit, brought into the same form as the new one, so that the
  // width it led to can be recognized. On any other field it is empty, and then only an empty
  // width is filled in.
  const std::string before = task->curprompt == field_mask ? mask_for_typing(trimmed(task->before_text)) : "";
  const std::string width = screen_text(field_width, line);
  // A width that doesn't fit the old mask was chosen by hand and stays. If ">###.##" with its 64
  // becomes ">#,###.##", the width goes to 80; had it been 100, it would stay 100.
  if (width.empty() || width == width_for(before)) put_screen_text(field_width, line, width_for(mask));
  return 0;
}

// The trial ------------------------------------------------------------------------------------------------

// The designer from whose screen the calling task was opened; null for every report's own launch screen.
static designer_state* trying_designer() {
  designer_state* const s = state_of(current_pws()->parent_pws);
  return s && s->trying ? s : nullptr;
}

// The trial runs inside the call of screen(): load_screen fills the new screen from this one, and
// arrow_keys writes moves back here. Both find this state through the parent task and act only
// while trying is set, so it must be set before the call and cleared after it.
int show_screen() {
  constexpr int prompts_page = 6, places_page = 7;
  designer_state& s = state();
  if (const int page = screen_page(0); page != prompts_page && page != places_page) return 0;
  std::atomic<std::uint32_t>& flags = get_global_record()->global_flags;
  s.asked_records.clear();
  // Taken from the screen, so the trial shows what stands there now, saved or not.
  const report_definition d = definition_on_screen();
  for (int n = 1; n <= d.lines_between(label_row, prompt_code); ++n)
    s.asked_records.push_back(asked_record(d, launch_field(n)));
  s.built = false;
  s.trying = true;
  flags |= state_bit::trial_screen;
  screen(opened::by_name | opened::waits, 1, 0, "RG_REPORT");
  flags &= ~state_bit::trial_screen;
  s.trying = s.built = false;
  scrndspl(3);
  return 0;
}

constexpr int designers = -1;  // the record of the opener's screen

// Prompt n of the designer becomes prompt standing_prompts + n here. The count comes from
// asked_records, which show_screen has filled with one entry per prompt, so the index n - 1 always
// fits.
int load_screen() {
  designer_state* const s = trying_designer();
  if (!s || s->built) return 0;
  // Set before the filling, so a further call during the same trial puts nothing in twice and
  // doesn't undo moves.
  s->built = true;
  const auto text = [](int field, int n) { return text_in(designers, field, n); };
  const std::string name = text(title, 1);
  put_launch_title(name.empty() ? "Report Generator" : name.c_str());
  const int count = static_cast<int>(s->asked_records.size());
  for (int n = 1; n <= count; ++n) {
    std::array<std::string, launch_prompt_texts> told;
    // The order matters: put_launch_prompt gets the texts by position, and the line below the loop
    // counts on 9 being the mask and 15 the default. A new field in between would shift them.
    const int fields[launch_prompt_texts] = {
        label_row,           label_column, label_width, label_depth,       label,
        field_row,           field_column, field_width, field_depth,       field_mask,
        scroll_width,        label_look,   field_look,  code_bits,         allowed,
        default_translation, help_row,     help_column, report_field::help};
    for (int k = 0; k < launch_prompt_texts; ++k) told[k] = text(fields[k], n);
    told[15] = launch_default(default_for_prompt(told[15], told[9]));
    put_launch_prompt(standing_prompts + n, told, s->asked_records[n - 1]);
  }
  if (count) finish_launch_screen(standing_prompts + count);
  current_pws()->leaves_on_moves = true;  // for arrow_keys
  return 0;
}

// Ctrl and an arrow key move a prompt's label, Alt and one its field. The mouse drags what it has hold of.
namespace {
struct movement {
  bool of_label = false, of_field = false;
  int right = 0, down = 0;
};
}

// Counts on the four codes from ctrl_left, and those from alt_left, following each other as left,
// right, up, down. ctrl_left + 2 gives the label {0, -1}, one step up. For other keys both flags
// stay false.
static movement movement_of_key(int code) {
  constexpr int directions[][2] = {{-1, 0}, {1, 0}, {0, -1}, {0, 1}};
  for (const int first : {key::ctrl_left, key::alt_left})
    if (code >= first && code < first + 4)
      return {first == key::ctrl_left, first == key::alt_left, directions[code - first][0],
              directions[code - first][1]};
  return {};
}

static void move_prompt(int prompt, const movement& m) {
  PWS* const task = current_pws();
  const int line = prompt - standing_prompts;
  // The new place is reckoned from the trial's own field and written to both screens, so the
  // designer keeps it when the trial is closed. It is held between 0 and 2000: from 3, a move by
  // -10 ends at 0.
  const auto step = [&](int own_field, int designers_field, int by) {
    const int at =
        std::clamp(std::atoi(text_in(task->screen_record, own_field, prompt).c_str()) + by, 0, 2000);
    occ_put_text2(task->screen_record, own_field, prompt, std::to_string(at).c_str());
    occ_put_text2(designers, designers_field, line, std::to_string(at).c_str());
  };
  if (m.of_label) {
    step(columns::patch_x, label_column, m.right);
    step(columns::patch_y, label_row, m.down);
  }
  if (m.of_field) {
    step(columns::mask_x, field_column, m.right);
    step(columns::mask_y, field_row, m.down);
  }
  finish_launch_screen(standing_prompts + occ_count(designers, label_row));
  scrndspl(3);
}

// The other arrow keys do what they do on every screen.
static int hand_back_key() {
  // The screen gives up its arrow keys because load_screen set leaves_on_moves, so the plain ones
  // must be turned into events here or they would do nothing. A key that isn't in the list leaves
  // reqevent alone.
  static constexpr struct {
    int code, event;
  } events[] = {{key::left, field_event::previous},
                {key::right, field_event::next},
                {key::up, field_event::up},
                {key::down, field_event::down},
                {key::shift_left, field_event::alt_left},
                {key::shift_right, field_event::alt_right},
                {key::shift_up, field_event::alt_up},
                {key::shift_down, field_event::alt_down}};
  PWS* const task = current_pws();
  for (const auto& e : events)
    if (e.code == task->last_key) task->reqevent = static_cast<std::uint16_t>(e.event);
  return 0;
}

int arrow_keys() {
  PWS* const task = current_pws();
  designer_state* const s = trying_designer();
  if (!s) return 0;
  const bool dragged = task->last_key == key::mouse_down;
  const int prompt = dragged ? task->hot_prompt : task->curprompt;
  // The first prompts belong to the launch screen itself and have no line in the designer, so they
  // can't be moved.
  if (prompt <= standing_prompts) return 0;
  if (!dragged) {
    const movement m = movement_of_key(task->last_key);
    if (!m.of_label && !m.of_field) return hand_back_key();
    s->changed = true;
    move_prompt(prompt, m);
    go_to(prompt);
    return 0;
  }
  s->changed = true;
  // Settled once, before the drag begins, so the same part is moved until the button is let go.
  const bool label_held = task->hot_area == hot_area::heading || task->hot_area == hot_area::label_edge;
  follow_mouse([&](int dx, int dy) {
    // The mouse tells distances as displayed, and they are brought back to unscaled ones: 30 at a
    // scale of 150 is 20. A scale of 0 counts as 100, which also keeps the division from failing.
    const int across = task->scale_x ? task->scale_x : 100, down = task->scale_y ? task->scale_y : 100;
    move_prompt(prompt, {label_held, !label_held, dx * 100 / across, dy * 100 / down});
  });
  return 0;
}

// Where a field of the launch screen stands once the user's key has put a line in, copied or deleted one.
// 0: it is gone.
static int place_after(int event, int line, int place) {
  switch (event) {
    case field_event::insert_line: return place + (place >= line);
    case field_event::copy_line: return place + (place > line);
    case field_event::delete_line: return place == line ? 0 : place - (place > line);
    default: return place;
  }
}

// A prompt's help stands in a list of its own, and goes with the prompt. So do its number, and what the
// report asks of it.
int move_help() {
  const PWS* const task = current_pws();
  const int event = task->reqevent, line = task->curline;
  if (task->curprompt < prompt_number || task->curprompt > prompt_code) return 0;
  const auto place_now = [&](int place) { return place_after(event, line, place); };
  // Inserting, copying and deleting all move the line behind the current one, so if that one
  // stays, the event was something else.
  if (place_now(line + 1) == line + 1) return 0;
  follow_launch_fields(place_now);
  for (int n = 1; n <= occ_count(0, prompt_number); ++n)
    if (screen_text(prompt_number, n) == std::to_string(n))
      put_screen_text(prompt_number, n, std::to_string(place_now(n)));
  // A copied prompt gets an empty help entry behind the original, not a copy of its help. If the
  // list ends before that line, nothing has to be moved.
  const int added = event == field_event::copy_line ? line + 1 : line;
  for (const int field : {help_row, help_column, report_field::help}) {
    if (event == field_event::delete_line)
      occ_delete(0, field, line);
    else if (added <= occ_count(0, field))
      occ_insert(0, field, added, "");
  }
  note_change();
  return 0;
}

// Help texts -----------------------------------------------------------------------------------------------

// While a help text is typed it stands beside, as its reader will see it.
int paint_help() {
  PWS* const task = current_pws();
  designer_state& s = state();
  // The text last shown is kept, so a call without a change neither paints again nor marks the
  // report as changed.
  if (s.painted_help == task->edit_text) return 0;
  s.painted_help = task->edit_text;
  if (!s.painted_help.empty())
    show_message(message::about_record, s.painted_help.c_str(), 2, 2, nullptr, nullptr);
  note_change();
  return 0;
}

int enter_help() {
  unhelp();
  // Otherwise a text equal to the one shown last would not be painted on entering.
  state().painted_help.clear();
  return 0;
}

int did_help_chg() {
  if (state().painted_help != current_pws()->edit_text) return 0;
  note_change();
  return 1;
}
