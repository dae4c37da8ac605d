// The pallet tags of a line: one for each package, numbered on from the company's series. They are edited as
// a list, on a page of their own.
#include <cmath>
#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "get/common.h"
#include "grkit/packages.h"
#include "grnv.h"
#include "seriesdefs/seriesdefs.h"

namespace {

constexpr int most_tags = 1000;  // as the screen has rows

// One firm tells by the third character whether the pallet leaves on a truck of its own.
void mark_truck(const invoice_block& m, std::string& tag) {
  if (!is_firm("KESTOVARN") || tag.size() <= 2) return;
  tag[2] = m.at.ship_via.text().find('[') == std::string::npos ? '0' : '1';
  put_check_digit(tag.data());
}

// But for their check digits. What is as long as a tag of the series may be one of its later numbers.
bool has_reached(const std::string& typed, const std::string& next) {
  return !typed.empty() && typed.size() == next.size() &&
         typed.compare(0, typed.size() - 1, next, 0, next.size() - 1) >= 0;
}

// From the series, which no other station draws from meanwhile. It goes on behind a tag that was typed, but
// never back: those numbers may be on other pallets.
std::vector<std::string> draw_tags(const invoice_block& m, int count, const std::string& typed = "") {
  std::vector<std::string> tags;
  all_or_nothing(m.database, [&] {
    const table_lock drawing(m.database, T_SEED_INVOICE);
    char next[100] = "";
    tags.clear();
    if (!drawing.held || !get_module_setting(m.database, "ko", "pt", 0, get::global.station_code, next))
      return false;
    std::string tag = next;
    mark_truck(m, tag);
    if (has_reached(typed, tag)) tag = next_pallet_tag(typed);
    for (; std::ssize(tags) < count; tag = next_pallet_tag(tag)) tags.push_back(tag);
    return put_module_setting(m.database, "ko", "pt", 0, get::global.station_code, tag.c_str()) != 0;
  });
  return tags;
}

std::vector<std::string> tags_for_packages(const invoice_block& m, int line) {
  const seed_goods goods = goods_of(m, line);
  const package_count c = to_packagesf(bulk_quantity(m, goods, line), unit_of(m, line), goods);
  return draw_tags(m, std::min(static_cast<int>(std::ceil(c.packages)), most_tags));
}

}

void keep_pallet_tags(document_block& b) {
  invoice_block& m = invoice_of(b);
  if (!m.tags_of_line) return;
  std::string all;
  for (const std::string& tag : column(0, m.own.tag).texts)
    if (!get::trimmed(tag).empty()) all += (all.empty() ? "" : ",") + get::trimmed(tag);
  m.own.pallet_tags.put(all, m.tags_of_line);
  if (is_in_lines(m)) m.tags_of_line = 0;  // lines may be moved now
}

int edit_pallet_tags() {
  invoice_block& m = current_invoice();
  const int line = current_pws()->curline;
  if (!m.screen || !m.own.tag || !document_edited(m)) return 0;
  m.tags_of_line = line;
  m.typed_tag = 0;
  std::vector<std::string> tags = get::split(m.own.pallet_tags.text(line), ',');
  if (m.own.pallet_tags.empty(line)) tags = tags_for_packages(m, line);
  column rows, numbers;
  for (std::size_t n = 0; n < tags.size(); ++n) rows.put(static_cast<int>(n) + 1, get::trimmed(tags[n]));
  for (int n = 1; n <= most_tags; ++n) numbers.put(n, std::to_string(n) + ".");
  rows.put_into(0, m.own.tag);
  numbers.put_into(0, m.own.tag_number);
  m.own.tag.go(std::max(rows.lines(), 1));
  return 0;
}

// Enter in an empty row numbers on; everything else that ends the list puts it back into the line.
int leave_pallet_tags() {
  invoice_block& m = current_invoice();
  PWS* task = current_pws();
  const int row = task->curline;
  if (!m.screen || !m.tags_of_line) return 0;
  if (m.own.tag.is_current() && task->reqevent == field_event::enter) {
    if (*task->edit_text && was_edited()) m.typed_tag = row;
    if (row == 1 || *task->edit_text) return 0;
    const bool is_below_typed = m.typed_tag == row - 1;  // others may be from another station's series
    const std::vector<std::string> next =
        draw_tags(m, 1, is_below_typed ? get::trimmed(m.own.tag.text(row - 1)) : "");
    m.own.tag.put(next.empty() ? "" : next[0], row);
    get::set_edit_text(task, m.own.tag.text(row));
    return 0;
  }
  const int line = m.tags_of_line;
  keep_pallet_tags(m);
  m.tags_of_line = 0;
  m.own.pallet_tags.go(line);
  return 0;
}
