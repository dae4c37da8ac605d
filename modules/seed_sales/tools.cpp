// Tools for the lines of a sale: sorting them, the scale, stock at a glance, and the papers that belong to a
// line.
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "corekit/corekit.h"
#include "grkit/pure_seed.h"
#include "platform/programs.h"
#include "prompt_entry.h"
#include "screen/mouse.h"
#include "screen/screen.h"
#include "seedstock/picking.h"
#include "sums.h"
#include "tables/variety.h"

// Sorting ---------------------------------------------------------------------------------------------------

namespace {

// Lines that belong together stay so: a mix with its components, and whatever names no variety of its own, or
// has the code "+", with the line above. For each line the first of its group.
std::vector<int> groups_of(const seed_sale_block& m, int count) {
  sold_lines lines(m);
  std::vector<int> first = lines.mixes();
  first.resize(count);
  for (int line = 1; line <= count; ++line) {
    const bool goes_with_above = line > 1 && (!m.at.item.link(line) || follows_above(m, line));
    int& group = first[line - 1];
    group = goes_with_above ? first[line - 2] : group ? group : line;
  }
  return first;
}

}

bool follows_above(const seed_sale_block& m, int line) {
  const field codes = m.at.combined ? m.at.combined : m.at.line_codes;
  return list_shares_item(codes.text(line).c_str(), "+");
}

bool wants_sorting(seed_sale_block& m, const char* question) {
  return ask_yes_no(message::caution, question, 10, 20) && document_edited(m);
}

void sort_lines(seed_sale_block& m, const std::vector<sort_key>& keys) {
  const int count = static_cast<int>(keys.size());
  const std::vector<int> first = groups_of(m, count);
  std::vector<int> lines(keys.size());
  for (std::size_t n = 0; n < lines.size(); ++n) lines[n] = static_cast<int>(n) + 1;
  // Where nothing ends a mix, whatever comes below it becomes a part of it: it goes to the end.
  sold_lines all(m);
  std::vector<bool> is_open(keys.size() + 1);
  for (int line = 1; line <= count; ++line)
    is_open[first[line - 1]] = all.is_mix(line) || all.mix_above(line);
  // Lines that sort alike stay in their order.
  std::ranges::stable_sort(lines, [&](int a, int b) {
    const int group_a = first[a - 1], group_b = first[b - 1];
    if (is_open[group_a] != is_open[group_b]) return static_cast<bool>(is_open[group_b]);
    return std::tie(keys[group_a - 1], group_a) < std::tie(keys[group_b - 1], group_b);
  });
  reorder_lines(m, lines);
  m.line_below_cost = 0;
  redisplay();
}

// By the column whose heading was clicked: figures by their size, varieties before their lots.
void sort_by_clicked_column(seed_sale_block& m) {
  const PWS* task = current_pws();
  if (!m.screen || task->hot_area != hot_area::heading) return;
  const field column{static_cast<std::uint16_t>(task->hot_prompt)};
  const prompt_entry *clicked = task->entry(column), *item = task->entry(m.at.item);
  const bool is_column =
      clicked && item && clicked->group_head == item->group_head;  // no other field's label
  if (!is_column || !column.lines() || !wants_sorting(m, "Re-sort lines by this column")) return;
  const field counted[] = {m.at.ordered, m.at.shipped, m.at.weight, m.at.seed_count, labelled("PRO")};
  const auto flags = static_cast<std::uint32_t>(action(column));
  const bool by_size =
      std::ranges::count(counted, column.prompt, &field::prompt) || flags & field_flag::numeric;
  std::vector<sort_key> keys;
  for (int line = 1; line <= last_line(m); ++line) {
    const std::string text = column.text(line);
    if (flags & field_flag::date)
      keys.push_back({static_cast<double>(date_text_to_day(text.c_str())), {}});
    else if (by_size)
      keys.push_back({num_text_to_double(text.c_str()), {}});
    else
      keys.push_back({0, {get::before(text, '.'), text}});
  }
  sort_lines(m, keys);
}

// One line --------------------------------------------------------------------------------------------------

void show_stock_of_line(const seed_sale_block& m) {
  const int line = current_pws()->curline;
  inv_popup(goods_of(m, line), m.at.unit.text(line), m.at.package.text(line));
}

bool take_weight(seed_sale_block& m, int line) {
  char weight[20] = "", unit[10] = "";
  if (!m.screen || !is_in_lines(m) || !scale_weight(weight, unit) || !*weight || !document_edited(m))
    return false;
  amount quantity = text_to_int64(weight);
  if (m.at.unit.empty(line)) m.at.unit.put(*unit ? unit : "L", line);
  if (!to_uom(&quantity, {*unit ? unit : "L", m.at.package.text(line)}, unit_of(m, line), goods_of(m, line)))
    return false;
  if (!m.at.is_pls.empty(line) && !is_by_area(m.at.unit.text(line)))
    quantity = bulk_to_pls(goods_of(m, line), quantity, m.at.pls_share.number(line));
  m.at.ordered.put_quantity(quantity, line);
  mark_typed(m.at.ordered, line);
  return true;
}

// Papers ----------------------------------------------------------------------------------------------------

void open_paper(seed_sale_block& m) {
  const int line = current_pws()->curline;
  if (star_typed()) {
    char path[1000] = "";
    take_star_back();
    if (!choose_file(file_choice::existing, "PDF", path, sizeof path - 1) || !document_edited(m)) return;
    m.at.pdf.put(path, line);
    return;
  }
  if (m.at.pdf.empty(line)) return;
  const std::string typed = m.at.pdf.text(line);
  const std::vector<std::string> folders = {get::global.pdf_folder, company_folder(company_slot)};
  std::string path = get::holds(typed, ".PDF") ? "" : find_named_file(typed + ".pdf", folders);
  if (path.empty()) path = find_named_file(typed, folders);
  if (path.empty())
    show_alert(alert::error, "PDF file not found");
  else if (!open_with(get::global.pdf_reader, path.c_str()))
    show_alert(alert::refusal, "No program could open the file");
}
