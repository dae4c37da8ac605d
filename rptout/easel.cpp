#include "easel.h"

#include <utility>
#include "keyin/markup.h"
#include "keyin/renderer.h"
#include "pieces.h"
#include "platform/printers.h"
#include "printers/printers.h"
#include "report_area.h"
#include "screen/workspace.h"

void set_report_scales(PWS* task, std::uint16_t flags, int per_inch, int chars_per_inch, int lines_per_inch) {
  const bool units = flags & (report_flag::inches | report_flag::metric);
  const int unit = flags & report_flag::inches ? per_inch * 100 : (per_inch * 1000 + 127) / 254;
  task->printer_x_scale = units ? unit : per_inch * 100 / chars_per_inch;
  task->printer_y_scale = units && flags & report_flag::units_down ? unit : per_inch * 100 / lines_per_inch;
  task->set(flag::report_units, units);
}

static PWS* own_workspace() {
  PWS* const task = current_pws();
  PWS* const made = CreatePWS(nullptr);
  ++made->use_count;
  made->task_database = task->task_database;
  for (const task_flag f : {flag::quiet, flag::report_rendering, flag::report_sizes}) made->raise(f);
  PutPWS(task);
  return made;
}

bool shrinks(const page_look& look) {
  return !look.keeps_places &&
         !(look.flags & (report_flag::inches | report_flag::metric | report_flag::lines_overlap));
}

easel::easel() : own(own_workspace()) {}

easel::~easel() {
  --own->use_count;
  DestroyPWS(own);
}

namespace {

// Whether each text stands to the right of the one before it, as in nearly all statements.
bool goes_right(const std::string& statement) {
  int before = 0;
  for (const text_piece& piece : pieces_of(statement)) {
    if (piece.how == placing::follows || piece.how == placing::further) continue;
    if (piece.at < before) return false;
    before = piece.at;
  }
  return true;
}

// The easel's workspace, bound to the thread and set up for one page on one context.
struct stroke {
  stroke(easel& e, device_context* dc, const page_look& look, page_frame frame)
      : as(e.own), task(e.own), dc(dc), look(look), frame(frame), per_inch(size_of(dc).per_inch_x) {
    task->output_dc = task->printer_dc = dc;
    task->report_area = e.links;
    task->set(flag::report_view, e.links);
    task->lines_per_inch = look.lines_per_inch;
    task->chars_per_inch = look.chars_per_inch;
    task_printer_block().width_step = look.width_step;
    task_printer_block().weight_step = look.weight_step;
    letters.font = static_cast<std::uint8_t>(add_font(look.text_only ? "COURIER NEW" : look.font_face));
    letters.font_size = static_cast<std::uint8_t>(look.text_only ? 12 : std::min<int>(look.font_size, 255));
    pitch_x100 = per_inch * 100 / look.lines_per_inch;
    scale_to(per_inch);
  }
  ~stroke() {
    set_resolution(dc, per_inch);
    task->output_dc = task->printer_dc = nullptr;
    task->report_area = nullptr;
  }

  void scale_to(int dots) {
    set_resolution(dc, dots);
    const std::uint32_t down = task->printer_y_scale;
    set_report_scales(task, look.flags, dots, look.chars_per_inch, look.lines_per_inch);
    if (dots != per_inch) task->printer_y_scale = down;
  }

  line_box box_of(int line) const {
    const auto top = [this](int n) { return frame.top + n * pitch_x100 / 100; };
    const int y = top(look.flags & report_flag::lines_overlap ? 0 : line);
    return {.x = static_cast<std::int16_t>(frame.left),
            .y = static_cast<std::int16_t>(std::min(y, INT16_MAX)),
            .depth = static_cast<std::int16_t>(top(line + 1) - top(line))};
  }

  // Letters stand in columns where the report's own are fixed ones and the line asks for no others.
  void choose_pitch(const std::string& text) {
    const bool grid = look.text_only || (look.print_flags & print_flag::grid && letters.font_size == 12 &&
                                         !chooses_letters(text));
    task->print_flags =
        (look.print_flags & ~(print_flag::plain | print_flag::grid)) | (grid ? print_flag::grid : 0);
    task->set(flag::fixed_pitch_all, grid);
  }

  // Gives where it ends. A line that is too long for the renderer is taken statement by statement.
  int render(const std::string& text, int line, bool measuring, line_marks* marks = nullptr) {
    static constexpr colour_block black_on_white{.fill = 0xFFFFFF, .lower = 0xFFFFFF, .upper = 0xFFFFFF};
    if (text.empty()) return 0;
    choose_pitch(text);
    inp_vals field{.prompt_desc = &letters, .colours = &black_on_white, .measuring = measuring, .dc = dc};
    if (text.size() <= longest_line) return render_markup(&field, text.c_str(), box_of(line), marks);
    int end = 0;
    for (const std::string& part : statements_of(text))
      end = std::max(end, render_markup(&field, part.c_str(), box_of(line)));
    return end;
  }

  // The renderer tells where the last text ends. A text before it may reach farther: then it is measured
  // up to each command.
  int farthest_point(const std::string& statement) {
    int most = render(statement, 0, true);
    if (goes_right(statement)) return most;
    for (std::size_t at = 0; (at = statement.find("{{", at + 1)) != std::string::npos;)
      most = std::max(most, render(statement.substr(0, at), 0, true));
    return most;
  }

  int widest(const report_page& page) {
    int most = 0;
    for (const std::string& line : page.lines)
      for (const std::string& statement : statements_of(line))
        most = std::max(most, farthest_point(statement));
    return most;
  }

  // No figure falls off the paper: a page that is too wide shrinks where it may, one that is too long always.
  // Unasked it keeps its places, since it may be made for a printed form.
  void fit(const report_page& page) {
    const int lines = static_cast<int>(page.lines.size());
    if (!shrinks(look)) return;
    if (frame.depth > 0 && lines * pitch_x100 > frame.depth * 100) {
      pitch_x100 = frame.depth * 100 / lines;
      task->printer_y_scale = pitch_x100;
    }
    const int width = look.fit_to_page && frame.width > 0 ? widest(page) : 0;
    if (width && width > frame.width) scale_to(std::max(per_inch * frame.width / width, per_inch / 10));
  }

  const pws_scope as;
  PWS* const task;
  device_context* const dc;
  const page_look& look;
  const page_frame frame;
  const int per_inch;
  int pitch_x100;
  prompt_descriptor letters{};
};

}

// Statements with bars that belong under the text come first. Texts are drawn once where that can be: twice
// they look heavy, and stand twice in a PDF file.
void easel::draw(device_context* dc, const report_page& page, page_frame frame, const page_link& hot) {
  stroke s(*this, dc, page.look, frame);
  s.fit(page);
  const int count = static_cast<int>(page.lines.size());
  std::vector<bool> has_bars(count);
  for (int n = 0; n < count && !(page.look.print_flags & print_flag::wide); ++n) {
    if (!(has_bars[n] = draws_under(page.lines[n]))) continue;
    for (const std::string& text : statements_of(page.lines[n]))
      if (draws_under(text)) s.render(text, n, false);
  }
  for (int n = 0; n < count; ++n) {
    own->hot_link = static_cast<std::uint16_t>(n == hot.line ? hot.link.number : 0);
    if (!has_bars[n]) {
      s.render(page.lines[n], n, false);
      continue;
    }
    for (const std::string& text : statements_of(page.lines[n])) {
      const flag_scope without_bars(own, flag::second_pass, draws_under(text));
      s.render(text, n, false);
    }
  }
}

page_link easel::link_under(device_context* dc, const report_page& page, page_frame frame, int x, int y) {
  stroke s(*this, dc, page.look, frame);
  s.fit(page);
  for (int n = 0; n < std::ssize(page.lines); ++n) {
    const line_box line = s.box_of(n);
    if (y < line.y || y >= line.y + line.depth) continue;
    s.choose_pitch(page.lines[n]);
    if (text_link link = link_at(page.lines[n].c_str(), s.letters, line, x); link.number) return {n, link};
  }
  return {};
}

int easel::widest_line(device_context* dc, const report_page& page) {
  return stroke(*this, dc, page.look, {}).widest(page);
}

box easel::place_of(device_context* dc, const report_page& page, page_frame frame, line_part part) {
  stroke s(*this, dc, page.look, frame);
  s.fit(page);
  const clip_scope nothing_shows(dc);
  clip_to(dc, {});
  const std::string& text = page.lines[part.line];
  const auto x_of = [&](int at) {
    line_marks marks{.caret = at};
    s.render(text, part.line, false, &marks);
    return marks.caret_x;
  };
  const int left = x_of(part.from), right = x_of(part.to);
  const line_box line = s.box_of(part.line);
  return {left, line.y, right - left, line.depth};
}
