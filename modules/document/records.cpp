/*
 * Reads and writes a record's repeated fields in whole: as a column of texts, as a list of links
 * to other records, or as numbers that tell lines apart. A column is a copy, so a change to it
 * reaches the record with put_into and not before. The link functions and number_lines change the
 * record itself.
 */
#include "records.h"

#include <set>

column::column(record_handle r, int field) {
  const char* text = field ? occ_text(r, field, 0) : "";
  if (!*text) return;
  // Empty lines in between stay, or those behind them would move up; those at the end go, so that
  // lines() counts to the last text.
  for (; text; text = list_next(text)) texts.emplace_back(text, text_length(text));
  while (!texts.empty() && texts.back().empty()) texts.pop_back();
}

void column::put_into(record_handle r, int field) const {
  if (!field) return;
  std::string all;
  for (const std::string& text : texts) (all += text) += '\xFF';
  // Where all texts are empty, find_last_not_of gives npos, and npos + 1 is 0: the whole string
  // goes.
  all.erase(all.find_last_not_of('\xFF') + 1);
  occ_put_text(r, field, 0, all.c_str());
}

const std::string& column::operator[](int line) const {
  static const std::string none;
  return line >= 1 && line <= lines() ? texts[line - 1] : none;
}

void column::put(int line, std::string text) {
  if (line > lines()) texts.resize(line);
  texts[line - 1] = std::move(text);
}

bool add_link(record_buffer* r, int field, mlDMA other, bool in_front) {
  if (occ_locate_value(r, field, other)) return false;
  int place = 1;
  while (!in_front && occ_value(r, field, place)) ++place;
  (occ_value(r, field, place) ? occ_insert_value : occ_put_value)(r, field, place, other);
  return true;
}

bool remove_link(record_buffer* r, int field, mlDMA other) {
  bool removed = false;
  for (int place; other && (place = occ_locate_value(r, field, other)); removed = true)
    occ_delete_value(r, field, place);
  return removed;
}

void add_links(std::vector<mlDMA>& to, record_handle r, int field) {
  for (int n = field ? occ_count_values(r, field) : 0; n; --n)
    if (const mlDMA link = occ_value(r, field, n); link && !std::ranges::count(to, link)) to.push_back(link);
}

amount number_lines(record_buffer* r, int field, int lines, amount last) {
  column numbers(r, field);
  for (int line = 1; line <= numbers.lines(); ++line) last = std::max(last, numbers.number(line));
  // 0 counts as met, so a line without a number gets a new one. With 4, 4, 0 and `last` 0, `last`
  // first rises to 4, and the lines become 4, 5, 6.
  std::set<amount> met{0};
  for (int line = 1; line <= lines; ++line)
    if (!met.insert(numbers.number(line)).second) {
      numbers.put_number(line, ++last);
      met.insert(last);
    }
  numbers.texts.resize(lines);
  numbers.put_into(r, field);
  return last;
}

void number_lines(const record_buffer* stored, record_buffer* now, int field, int highest, int lines) {
  amount last = stored ? number_in(stored, highest) : 0;
  for (int line = stored ? occ_count(stored, field) : 0; line; --line)
    last = std::max(last, number_in(stored, field, line));
  put_number_in(now, highest, 1, number_lines(now, field, lines, last));
}
