// A report is printed once more for a spreadsheet, with whole texts and one heading. What the user has
// corrected in the preview is looked up there by the row that it stands in, and corrected, too.
#include <optional>
#include <ranges>
#include "pieces.h"
#include "run.h"
#include "textops/textops.h"

void become_rows(report_page& page, bool first) {
  if (!first) {
    const auto lines = std::min<std::size_t>(page.look.heading_lines, page.lines.size());
    page.lines.erase(page.lines.begin(), page.lines.begin() + lines);
    page.look.heading_lines = 0;
  }
  page.look.page_lines = static_cast<std::uint16_t>(page.lines.size());
}

namespace {

using texts = std::vector<std::string_view>;

struct row_place {
  int page, line;
  bool operator==(const row_place&) const = default;
};

// Calls `use` with each row as the program has printed it; without the headings of later pages.
template <class Use>
bool for_rows(const spool& pages, const Use& use) {
  report_page page;
  for (int number = 0; number < pages.pages; ++number) {
    if (!pages.read_printed(number, page)) return false;
    for (int n = number ? page.look.heading_lines : 0; n < std::ssize(page.lines); ++n)
      use(row_place{number, n}, page.lines[n]);
  }
  return true;
}

// The texts of a printed line as they read in the corrected one: what parts them is the same in both.
std::vector<std::string> corrected_texts(const std::string& printed, const std::string& corrected) {
  const texts before = stretches_of(printed);
  std::vector<std::string> after;
  std::size_t at = before.empty() ? 0 : before[0].data() - printed.data();
  for (std::size_t n = 0; n < before.size(); ++n) {
    const char *const end = before[n].data() + before[n].size(), *const line_end = &*printed.end();
    const bool last = n + 1 == before.size();
    const std::string_view between(end, last ? line_end : before[n + 1].data());
    const std::size_t to = last ? corrected.size() - between.size() : corrected.find(between, at);
    after.push_back(corrected.substr(at, to - at));
    at = to + between.size();
  }
  return after;
}

bool is_cut_from(std::string_view whole, std::string_view shown) {
  return whole == shown || (whole.starts_with(shown) && !text_is_number(std::string(whole).c_str()));
}

// Of a text that was cut between two words the user has corrected only the beginning.
std::string with_rest(std::string text, std::string_view rest) {
  if (rest.starts_with(' ') && !text.ends_with(rest)) text += rest;
  return text;
}

bool correct_row(spool& sheet, row_place at, const texts& before, const std::vector<std::string>& after) {
  report_page page;
  if (!sheet.read(at.page, page)) return false;
  std::string& line = page.lines[at.line];
  const std::string printed = line;
  const texts whole = stretches_of(printed);
  for (std::size_t n = whole.size(); n--;)
    if (after[n] != before[n])
      line.replace(whole[n].data() - printed.data(), whole[n].size(),
                   with_rest(after[n], whole[n].substr(before[n].size())));
  sheet.correct(at.page, std::move(page));
  return true;
}

// Where the spreadsheet has the row `at`, which reads `before`. Of several that read alike it's the one with
// as many before it.
std::optional<row_place> row_in_sheet(const spool& shown, row_place at, const texts& before,
                                      const spool& sheet) {
  std::size_t alike = 0, which = 0;
  const bool read = for_rows(shown, [&](row_place place, const std::string& line) {
    if (stretches_of(line) != before) return;
    if (place == at) which = alike;
    ++alike;
  });
  for (const bool may_be_cut : {false, true}) {
    std::vector<row_place> found;
    const bool all_read = for_rows(sheet, [&](row_place place, const std::string& line) {
      const texts whole = stretches_of(line);
      if (may_be_cut ? std::ranges::equal(whole, before, is_cut_from) : whole == before)
        found.push_back(place);
    });
    if (read && all_read && found.size() == alike) return found[which];
  }
  return std::nullopt;
}

// A row of the preview in which texts of the row `above` go on. The spreadsheet has them whole, in one row:
// each text that goes on must be there once, behind what `above` shows of it.
bool correct_rests(spool& sheet, row_place at, const texts& above, const texts& before,
                   const std::vector<std::string>& after) {
  report_page page;
  if (!sheet.read(at.page, page)) return false;
  std::string& line = page.lines[at.line];
  for (std::size_t n = 0; n < before.size(); ++n) {
    const texts whole = stretches_of(line);
    if (whole.size() != above.size()) return false;
    std::vector<std::size_t> found;
    for (std::size_t column = 0; column < whole.size(); ++column)
      for (std::size_t from = above[column].size();
           (from = whole[column].find(before[n], from)) != std::string_view::npos; ++from)
        found.push_back(whole[column].data() - line.data() + from);
    if (found.size() != 1) return false;
    const bool leaves_blank = after[n].empty() && line[found[0] - 1] == ' ';
    line.replace(found[0] - leaves_blank, before[n].size() + leaves_blank, after[n]);
  }
  sheet.correct(at.page, std::move(page));
  return true;
}

// The rows above `at`, from the nearest on: as many as a long text may go on for.
std::vector<std::pair<row_place, std::string>> rows_above(const spool& shown, row_place at) {
  constexpr std::size_t most = 12;
  std::vector<std::pair<row_place, std::string>> rows;
  bool is_above = true;
  for_rows(shown, [&](row_place place, const std::string& line) {
    is_above = is_above && place != at;
    if (is_above) rows.insert(rows.begin(), {place, line});
    if (rows.size() > most) rows.pop_back();
  });
  return rows;
}

// False: the spreadsheet has other rows.
bool carry_row(const spool& shown, row_place at, const std::string& printed, const std::string& corrected,
               spool& sheet) {
  const texts before = stretches_of(printed);
  const std::vector<std::string> after = corrected_texts(printed, corrected);
  if (const auto place = row_in_sheet(shown, at, before, sheet))
    return correct_row(sheet, *place, before, after);
  for (const auto& [row, line] : rows_above(shown, at)) {
    const texts above = stretches_of(line);
    if (const auto place = row_in_sheet(shown, row, above, sheet))
      return correct_rests(sheet, *place, above, before, after);
  }
  return false;
}

// From below, so that a text's later rows are corrected while its beginning still tells where they are.
bool carry_rows(const spool& shown, spool& sheet) {
  report_page printed, corrected;
  for (const int number : shown.corrected_pages() | std::views::reverse) {
    if (!shown.read_printed(number, printed) || !shown.read(number, corrected)) return false;
    const int first = number ? printed.look.heading_lines : 0;
    for (int n = static_cast<int>(std::ssize(printed.lines)); n-- > first;)
      if (printed.lines[n] != corrected.lines[n] &&
          !carry_row(shown, {number, n}, printed.lines[n], corrected.lines[n], sheet))
        return false;
  }
  return true;
}

}

bool carry_corrections(const spool& shown, spool& sheet) {
  if (shown.corrected_pages().empty() || carry_rows(shown, sheet)) return true;
  report_page page;
  for (int number = 0; number < std::max<int>(shown.pages, sheet.pages); ++number) {
    const bool is_shown = number < shown.pages;
    if (!(is_shown ? shown : sheet).read(number, page)) return false;
    if (!is_shown) page.lines.clear();
    become_rows(page, !number);
    if (number < sheet.pages)
      sheet.correct(number, page);
    else if (!sheet.add(page))
      return false;
  }
  return true;
}
