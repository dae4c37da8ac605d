// Searching the report in the preview, correcting it, and sending its pages elsewhere.
#include <charconv>
#include "alerts/alerts.h"
#include "global_record.h"
#include "keyin/keyin.h"
#include "pieces.h"
#include "platform/braces.h"
#include "platform/code_page.h"
#include "preview.h"
#include "printers/printers.h"
#include "run.h"
#include "textops/textops.h"

// Searches the spooled pages, changes texts in them and sends chosen pages to a destination. A
// search leaves its match in p.found, from which the next search goes on and which correct_match
// uses. Corrections are written back to the spool, so later searches and sendings read the changed
// page. Sending borrows the task's report_area in reprint mode and passes the pages through
// send_page one by one. A rerun and keys for the other screen are only left in the link, for the
// printing task to take up.
constexpr int look_every_ms = 100;

// Searching -------------------------------------------------------------------------------------------------

// A quick look, which passes over nearly all lines without reading their commands. `letters` has no blanks.
static bool may_hold(const std::string& line, std::string_view letters, std::string& scratch) {
  // True means only that the line may match, and find_in_report then reads it properly; false has
  // to be certain. Blanks are left out on both sides, because a gap may come from a position
  // command: "Total", a command and "due" become TOTALDUE, which is what "total due" is looked up
  // as.
  scratch.clear();
  for (std::size_t at = 0; at < line.size(); ++at) {
    const char c = line[at];
    if (c == '[' || c == ';' || c == '\\') return true;
    // At the last character line[at + 1] is the string's closing null, so a single brace there
    // isn't taken for a command.
    if (c == '{' && line[at + 1] == '{') {
      // Goes on at the command's closing braces, which the branch below passes over. A command
      // without an end leaves the decision to the full reading.
      if ((at = line.find("}}", at)) == std::string::npos) return true;
    } else if (c != ' ' && c != '{' && c != '}') {
      scratch += static_cast<char>(upper_case[shown_as(c)]);
    }
  }
  return scratch.find(letters) != std::string::npos;
}

// Goes line by line, so of several matches in one line only the first is given. The search ends at
// the first page that can't be read, or when goes_on, asked before each page, says no. An empty
// text finds nothing, and the result then has page -1.
found_text find_in_report(const spool& pages, std::string_view text, int number, int line, bool backwards,
                          const std::function<bool(int page)>& goes_on) {
  const std::string wanted = in_capitals(std::string(text));
  std::string letters = wanted, scratch;
  std::erase(letters, ' ');
  const int step = backwards ? -1 : 1;
  for (report_page page; !wanted.empty() && goes_on(number) && pages.read(number, page); number += step) {
    const int count = static_cast<int>(page.lines.size());
    for (int n = backwards ? std::min(line, count - 1) : line; n >= 0 && n < count; n += step) {
      if (!may_hold(page.lines[n], letters, scratch)) continue;
      std::vector<int> places;
      const std::size_t at = in_capitals(readable_text(page.lines[n], &places)).find(wanted);
      // places leads from the readable text back into the stored line. If the first letter stands
      // at 4 and the last at 17, the part is 4 to 18, with any commands in between.
      if (at != std::string::npos) return {number, {n, places[at], places[at + wanted.size() - 1] + 1}};
    }
    // Larger than needed: the next page cuts it down to its own last line.
    line = backwards ? INT16_MAX : 0;
  }
  return {};
}

static std::int64_t top_of(const preview& p, const found_text& found) {
  const int first = place_of_sheet(p, 0).y + frame_of(p, {}).top - p.desk.y;
  report_page page;
  p.link->pages->read(found.page, page);
  return p.down.at + first + std::int64_t{p.stride} * found.page + found.part.line * line_height_of(p, page);
}

// The last page from its beginning, or its last lines: totals stand there, and below them may be much white.
void go_to_end(preview& p) {
  const int last = p.page_count() - 1;
  report_page page;
  if (!p.link->pages->read(last, page)) return;
  while (!page.lines.empty() && page.lines.back().empty()) page.lines.pop_back();
  const std::int64_t below = top_of(p, {last, {.line = static_cast<int>(page.lines.size()) + 1}});
  // The further down wins. With the last page at 4000 and a window of 600, texts that end at 4900
  // give 4300, but those that end at 4300 show the page from its top.
  p.down.go_to(std::max(std::int64_t{p.stride} * last, below - p.desk.depth));
}

// The whole line has to fit into the desk. A found_text without a page is never in sight, which
// makes find_again start from the window.
static bool in_sight(const preview& p, const found_text& found) {
  const std::int64_t y = top_of(p, found) - p.down.at;
  return found.page >= 0 && y >= 0 && y + p.line_height() <= p.desk.depth;
}

// A match in the upper sixth is moved as well, down to a third of the window, so that the lines
// before it show. Painting comes before the sideways step, since the match is measured on the
// sheet's picture, and p.drawn holds only sheets in sight.
static void bring_into_sight(preview& p) {
  const std::int64_t y = top_of(p, p.found);
  if (!in_sight(p, p.found) || y - p.down.at < p.desk.depth / 6) p.down.go_to(y - p.desk.depth / 3);
  paint(p);
  const auto sheet = p.drawn.find(p.found.page);
  if (!p.across.range() || sheet == p.drawn.end()) return;
  const report_page& page = sheet->second.page;
  const box match = p.painter.place_of(sheet->second.picture.get(), page, frame_of(p, page), p.found.part);
  const int x = place_of_sheet(p, p.found.page).x + match.x;
  if (x < 0 || x + match.width > p.desk.width) p.across.go_to(p.across.at + x - p.desk.width / 3);
}

// From the last match while that is in sight, else from the top of the window.
void find_again(preview& p, bool backwards) {
  if (!*p.find_text) {
    p.status = "No search key set.";
    return;
  }
  found_text from = p.found;
  if (!in_sight(p, from)) {
    from.page = page_at(p, p.desk.y);
    const int above = p.desk.y - place_of_sheet(p, from.page).y - frame_of(p, {}).top;
    from.part.line = std::max(above, 0) / p.line_height() - !backwards;
  }
  std::uint32_t looked = clock_ms();
  bool stopped = false;
  p.task->pressed_keys = 0;
  const found_text found = find_in_report(*p.link->pages, p.find_text, from.page,
                                          from.part.line + (backwards ? -1 : 1), backwards, [&](int page) {
                                            if (clock_ms() - looked < look_every_ms) return true;
                                            looked = clock_ms();
                                            paint_status(p, "Searching... Page " + std::to_string(page + 1));
                                            // Keeps the answer as well, so that giving up isn't
                                            // reported as "No match!".
                                            return !(stopped = ctrlc());
                                          });
  p.status = found.page >= 0 ? "Match found!" : stopped ? "" : "No match!";
  if (found.page < 0) return;
  p.found = found;
  // The report may have grown since the last arrange; without this go_to could stop short of the
  // page found.
  arrange(p);
  bring_into_sight(p);
}

void ask_and_find(preview& p) {
  constexpr int longest = 56;
  // A copy is edited, so that Esc or a blank answer leaves the last search text as it was.
  char text[sizeof p.find_text];
  text_copy_max(text, p.find_text, longest);
  if (!ask_text(message::proposal_selected, "Search for? ~", 0, 0, text, nullptr, longest) ||
      !*text_trim(text))
    return;
  text_copy_max(p.find_text, text, longest);
  // Forgets the old match, so that a new text is looked for from the top of the window and not
  // behind that match.
  p.found = {};
  find_again(p, false);
}

// Correcting ------------------------------------------------------------------------------------------------

// Only the pages change, for what is sent from here: the books know nothing of it. A text keeps its place and
// its letters.
static void correct(preview& p, int number, line_part part) {
  constexpr int least_room = 56;
  report_page page;
  if (!p.link->pages->read(number, page)) return;
  std::string& line = page.lines[part.line];
  const std::size_t length = part.to - part.from, room = std::max<std::size_t>(length, least_room);
  std::string text = line.substr(part.from, length);
  std::ranges::transform(text, text.begin(), shown_as);
  // One more than room, for the closing null that the text must have while it is edited as a plain
  // character array.
  text.resize(room + 1);
  p.found = {number, part};
  p.status.clear();
  paint(p);
  if (!ask_text(message::proposal_selected, "Correct this text for the printout: ~", 0, 0, text.data(),
                nullptr, room))
    return;
  text.resize(std::strlen(text.c_str()));
  std::ranges::transform(text, text.begin(), as_letter);
  // Only the text between from and to is exchanged, so the commands around it stay. The match's
  // end follows the new length: from 10, "980.00" in place of "1,250.00" ends at 16 and not at 18.
  line.replace(part.from, length, text);
  p.found.part.to = part.from + static_cast<int>(text.size());
  p.link->pages->correct(number, std::move(page));
  // The kept picture still shows the old text, so it has to go.
  p.drawn.erase(number);
}

static std::vector<line_part> texts_of(const report_page& page, int n) {
  std::vector<line_part> all;
  for (const std::string_view text : stretches_of(page.lines[n])) {
    // The stretches are views into the line itself, so the distance between the pointers is the
    // position.
    const int from = static_cast<int>(text.data() - page.lines[n].data());
    all.push_back({n, from, from + static_cast<int>(text.size())});
  }
  return all;
}

void correct_match(preview& p) {
  if (report_page page; in_sight(p, p.found) && p.link->pages->read(p.found.page, page))
    for (const line_part& text : texts_of(page, p.found.part.line))
      if (text.to > p.found.part.from) return correct(p, p.found.page, text);
  p.status = "Double-click the text to correct, or find it first.";
}

void correct_text_at(preview& p, int x, int y) {
  const int number = page_at(p, y);
  const box sheet = place_of_sheet(p, number);
  report_page page;
  if (!holds(p.desk, x, y) || !p.link->pages->read(number, page)) return;
  const context_ptr ruler = blank_sheet(p, sheet.width, 1);
  for (int n = 0; n < std::ssize(page.lines); ++n)
    for (const line_part& text : texts_of(page, n)) {
      const box place = p.painter.place_of(ruler.get(), page, frame_of(p, page), text);
      if (holds(place, x - sheet.x, y - sheet.y)) return correct(p, number, text);
      // Tests the height alone: when the click is above or below this text, the rest of its line
      // is passed over.
      if (!holds(place, place.x, y - sheet.y)) break;
    }
}

// Sending ---------------------------------------------------------------------------------------------------

std::vector<int> pages_named(std::string_view list, int page_count) {
  const auto number = [](std::string_view text, int otherwise) {
    text = without_outer_blanks(text);
    int value = text.empty() ? otherwise : 0;
    const auto [end, fault] = std::from_chars(text.begin(), text.end(), value);
    if (fault == std::errc::result_out_of_range) return INT32_MAX;
    return end == text.end() ? value : 0;  // "1 3" names no page: it isn't known which
  };
  if (in_capitals(std::string(without_outer_blanks(list))) == "(ALL)") list = "1-";
  std::vector<int> pages;
  while (!list.empty()) {
    const std::string_view item = list.substr(0, list.find(','));
    list.remove_prefix(std::min(item.size() + 1, list.size()));
    const std::size_t dash = item.find('-');
    const bool range = dash != std::string_view::npos;
    // A missing first number is 1 in a range, through the true of `range`, and a missing last one
    // is the page count: of 12 pages "10-" names 10, 11 and 12, and "-3" names 1 to 3. An empty
    // item without a dash gives 0, which names nothing.
    const int first = number(item.substr(0, dash), range),
              last = range ? number(item.substr(dash + 1), page_count) : first;
    // Pages keep the order in which they were typed, and repeated ones come repeatedly. A range
    // that runs backwards, such as "5-3", names none.
    for (int page = std::max(first, 1); page <= std::min(last, page_count); ++page) pages.push_back(page);
  }
  return pages;
}

// Nothing is sent of a report that isn't whole yet. False: it may not be, or the user won't wait.
static bool may_send(preview& p) {
  if (p.look.flags & report_flag::no_redirection) {
    show_alert(alert::warning, "This document can't be redirected.");
    return false;
  }
  preview_link& link = *p.link;
  p.task->pressed_keys = 0;
  while (!wait_until(
      {&link.whole, &link.withdrawn}, [&] { return link.whole || link.withdrawn; }, look_every_ms)) {
    paint_status(p, "Waiting for the last page. Esc gives up.");
    if (ctrlc()) return false;
  }
  // A report withdrawn during the wait isn't sent, even if its last page had come.
  return !link.withdrawn;
}

static std::vector<int> ask_for_pages(preview& p) {
  constexpr int longest = 40;
  char list[longest + 1] = "(ALL)";
  ask_text(message::proposal_selected,
           "Enter page numbers separated by commas, or enter a\xFE"
           "page range separated by a hypen, in any combination.\xFE"
           "Press {[Esc]} to quit without printing.\xFE"
           "Page(s) to Print: ~",
           0, 0, list, nullptr, longest);
  std::vector<int> pages = pages_named(list, p.page_count());
  // A list left empty is taken as quitting and gets no message.
  if (pages.empty() && !without_outer_blanks(list).empty()) p.status = "There is no such page.";
  return pages;
}

// The pages were laid out for no device in particular: on paper they shrink where they have to.
void send_pages(preview& p, const std::string& destination) {
  if (!may_send(p)) return;
  report_area& area = *p.task->report_area;
  p.last_destination = destination;
  area.state.state_flags = p.look.flags;
  area.reprint_mode = true;
  set_page_shape(p.look.page_lines, p.look.page_lines, p.look.line_width);
  rpt_setup(destination.c_str());
  const std::vector<int> numbers = area.abort ? std::vector<int>() : ask_for_pages(p);
  // Kept for after end_report: pages are marked as gone to paper only when the whole run ended
  // without abort, so a broken-off one marks none.
  const bool on_paper = !area.to_file && !area.to_email;
  if (!numbers.empty()) {
    ini_report();
    if (destination == "D") show_cancel_button(area);
    begin_report(area).shows_status = [&](const std::string& status) {
      paint_status(p, "Sending " + status + ". Esc gives up.");
    };
    for (const int number : numbers) {
      report_page page;
      if (!p.link->pages->read(number - 1, page)) fail_report(area, "?Can't read the report's spool file");
      // Stops further pages, but end_report below still runs.
      if (area.abort) break;
      if (is_printer_selected()) page.look.landscape ? set_landscape() : reset_landscape();
      page.look.fit_to_page = true;
      if (area.state.spreadsheet_pass) become_rows(page, number == numbers.front());
      send_page(area, std::move(page));
    }
    end_report(area);
    p.status = area.abort ? "Report Terminated" : "Report Done";
    for (const int number : numbers)
      if (on_paper && !area.abort) p.link->pages->went_to_paper(number - 1);
  }
  // Reached as well when no page was named, because rpt_setup and the reprint mode have changed
  // the area by then.
  kill_print();
  area.reprint_mode = false;
}

// What the printing task does ------------------------------------------------------------------------------

// It does one thing at a time.
static void ask_printing_task(preview_link& link, int key) {
  // Stored only while no key waits there; a key that comes before the printing task has taken the
  // last one is dropped.
  if (int none = 0; link.asked_key.compare_exchange_strong(none, key)) wake(&link.asked_key);
}

// A program may print otherwise for a spreadsheet; pages without one behind them go as they are.
void rerun_for_spreadsheet(preview& p) {
  if (!p.link->may_rerun) return send_pages(p, "X");
  if (may_send(p)) ask_printing_task(*p.link, key::f10);
}

void pass_to_screen(preview& p, int key) {
  // Without the preview_keys setting, or before the last page is there, the key has no effect.
  if (get_global_record()->preview_keys && p.link->whole) ask_printing_task(*p.link, key);
}
