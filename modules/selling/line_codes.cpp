// The codes of the lines, by which a form leaves lines out or sums them up.
//
// A click steps a line through "+" and "-". A click on the heading folds the invoice: the lines of a group
// are hidden ("H"), a summary ("S") tells what they make, and a reversal ("R") keeps the total as it was.
#include "alerts/alerts.h"
#include "modules/document/typed.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "selling.h"
#include "tables/inventory.h"

namespace {

constexpr int longest_codes = 499;

bool has_code(const sale_block& m, const char* code, int line) {
  return line > 0 && list_shares_item(m.at.line_codes.text(line).c_str(), code);
}

void change_codes(const sale_block& m, const char* removed, const char* added, int line) {
  char codes[longest_codes + 1];
  text_copy_max(codes, m.at.line_codes.text(line).c_str(), longest_codes);
  list_remove_items(codes, removed);
  list_add_item(codes, longest_codes, added);
  m.at.line_codes.put(codes, line);
}

// A "+" never stands first, or below a "-".
void step_code(const sale_block& m, int line) {
  const bool plus_allowed = line > 1 && !has_code(m, "-", line - 1);
  const char* next = has_code(m, "+", line) ? "-" : has_code(m, "-", line) ? "" : plus_allowed ? "+" : "-";
  change_codes(m, "+,-", next, line);
  if (*next == '-' && has_code(m, "+", line + 1)) change_codes(m, "+,-", "", line + 1);
}

// Folding ---------------------------------------------------------------------------------------------------

bool is_folded(const sale_block& m) {
  for (int line = m.at.line_codes.lines(); line > 0; --line)
    if (has_code(m, "H", line)) return true;
  return false;
}

void empty_line(const sale_block& m, int line) {
  remove_line(m, line);
  insert_line(m, line);
}

void unfold(const sale_block& m) {
  for (int line = m.at.line_codes.lines(); line > 0; --line) {
    if (has_code(m, "H", line)) change_codes(m, "H,-", "", line);
    if (!has_code(m, "S", line)) continue;
    remove_line(m, line);
    if (has_code(m, "R", line)) empty_line(m, line);
  }
}

bool is_in_group(const sale_block& m, int line) {
  return !m.at.description.empty(line) || m.at.item.link(line);
}

amount ask_item_count(const sale_block& m, int group) {
  constexpr const char* suffixes[] = {"th", "st", "nd", "rd"};
  const std::string question = "How many items does the " + std::to_string(group) +
                               suffixes[group > 3 ? 0 : group] + " group represent" +
                               (m.sale->asks_for_each_group ? ": " : " (0 to stop): ");
  char answer[20] = "";
  ask_text(message::plain, question.c_str(), 0, 0, answer, "", sizeof answer - 1);
  return quantity_of(answer);
}

std::string lower(std::string text) {
  for (char& c : text) c = static_cast<char>(std::tolower(c));
  return text;
}

// Of an order all that was ordered counts, also when a part of it has been shipped: so do its sums.
amount folded_quantity(const sale_block& m, int line, amount if_empty = 0) {
  return (m.at.*m.sale->charged).quantity(line, if_empty);
}

// "2 ea BOLT": what one of the assembled items holds of the line.
std::string share_of(const sale_block& m, int line, amount count, bool by_description) {
  const record_ptr item = get::read(T_ITEM, m.at.item.link(line));
  const std::string unit = lower(get::trimmed(text_in(item.get(), inventory::text::unit)));
  std::string text =
      text_in(item.get(), by_description ? inventory::text::description : inventory::text::number);
  if (text.empty()) text = get::trimmed(m.at.description.text(line));
  return quantity_text(rounded_product(folded_quantity(m, line), quantity_one, count)) + " " +
         (unit.empty() ? "ea" : unit) + " " + text;
}

// What one of the assembled items holds. A line that is being deleted is none of it.
std::string contents_of(const sale_block& m, int first, int end, amount count) {
  constexpr std::size_t longest_description = 1999;
  const PWS* task = current_pws();
  const int deleted = task->reqevent == field_event::delete_line ? task->curline : 0;
  const bool by_description = setting_is_on("ASSEMBLY USE DESCRIPTION");
  std::string contents;
  for (int line = first; line < end; ++line)
    if (!m.at.description.empty(line) && line != deleted)
      contents += (contents.empty() ? "" : ", ") + share_of(m, line, count, by_description);
  return contents.substr(0, longest_description);
}

void put_sum_line(sale_block& m, int pattern, amount count, amount total, int line) {
  const sale_fields& at = m.at;
  put_quantities(m, count, line);
  at.sales_account.put(at.sales_account.text(pattern), line);
  at.sales_account.put_parts(at.sales_account.account(pattern), line);
  at.taxable.put(at.taxable.text(pattern), line);
  put_money(m, at.line_amount, total, line);
  calculate_line(m, line);
}

// The blank line that ends the group becomes its reversal. Gives the line behind that.
int fold_group(sale_block& m, int first, amount count) {
  amount total = 0;
  int line = first;
  for (; is_in_group(m, line); ++line) {
    total += m.at.line_amount.number(line);
    change_codes(m, "", "H,-", line);
  }
  const std::string contents = contents_of(m, first, line, count);
  if (!is_blank(m, line)) insert_line(m, line);
  insert_line(m, line);
  put_sum_line(m, first, count, total, line);
  m.at.description.put(contents, line);
  m.at.line_codes.put("S", line);
  put_sum_line(m, first, count, -total, line + 1);
  m.at.line_codes.put("R,-", line + 1);
  return line + 2;
}

// Texts above the first group belong to none, and blank lines part the groups.
void fold(sale_block& m) {
  int line = 1;
  while (!m.sale->asks_for_each_group && line <= last_line(m) && m.at.shipped.empty(line)) ++line;
  for (int group = 1;; ++group) {
    while (line <= last_line(m) && !is_in_group(m, line)) ++line;
    if (line > last_line(m)) return;
    const amount count = ask_item_count(m, group);
    if (!count) return;
    line = fold_group(m, line, count);
  }
}

}

// The first of the lines that a summary hides. Others, and blank ones, may have been put among them since.
static int first_hidden_above(const sale_block& m, int sum) {
  int first = sum;
  for (int line = sum - 1; line > 0 && !has_code(m, "S,R", line); --line)
    if (has_code(m, "H", line)) first = line;
  return first;
}

void unfold_around_deleted(const sale_block& m, int line) {
  const int sum = has_code(m, "R", line) ? line - 1 : line;
  if (!has_code(m, "S", sum) || !has_code(m, "R", sum + 1)) return;
  for (int hidden = first_hidden_above(m, sum); hidden < sum; ++hidden)
    if (has_code(m, "H", hidden)) change_codes(m, "H,-", "", hidden);
  empty_line(m, sum == line ? line + 1 : sum);
}

// A summary that the clerk has described, or is about to, stays as he wants it.
static bool has_own_words(const sale_block& m, int sum) {
  const field words = m.at.description;
  return is_typed(words, sum) || (words.is_current() && current_pws()->curline == sum);
}

void sum_up_hidden_lines(sale_block& m) {
  for (int line = m.allow_order_summary ? last_line(m) : 0; line > 0; --line) {
    if (!has_code(m, "S", line)) continue;
    const int first = first_hidden_above(m, line);
    amount total = 0;
    for (int n = first; n < line; ++n) {
      total += m.at.line_amount.number(n);
      if (!has_code(m, "H", n) && is_in_group(m, n)) change_codes(m, "", "H,-", n);
    }
    if (first == line) continue;
    if (!has_own_words(m, line))
      m.at.description.put(contents_of(m, first, line, folded_quantity(m, line, quantity_one)), line);
    if (total == m.at.line_amount.number(line)) continue;
    for (const auto& [n, sum] : {std::pair{line, total}, {line + 1, -total}}) {
      if (n > line && !has_code(m, "R", n)) continue;
      put_money_or_none(m, m.at.line_amount, sum, n);
      if (!sum) clear_money(m, m.at.price, n);
      calculate_line(m, n);
    }
  }
}

int line_code_field(sale_block& m) {
  constexpr int on_heading = 3, question_row = 10, question_column = 20;
  PWS* task = current_pws();
  if (!m.at.line_codes.is_current() || task->hot_prompt != m.at.line_codes) return 0;
  const bool whole = task->hot_area == on_heading, folded = whole && is_folded(m);
  if (whole) {
    const std::string question =
        std::string(folded ? "Show " : "Hide ") + lower(m.kind->lines.whose) + " detail";
    if (!m.allow_order_summary ||
        !ask_yes_no(message::caution, question.c_str(), question_row, question_column))
      return 0;
  }
  document_edited(m);
  if (!may_change(m)) return 0;
  if (!whole)
    step_code(m, task->curline);
  else if (folded)
    unfold(m);
  else
    fold(m);
  redisplay();
  return 0;
}
