// The pallet tags of a line: one for each package, numbered on from the company's series. They are edited as
// a list, on a page of their own.
#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "get/common.h"
#include "grkit/packages.h"
#include "grnv.h"
#include "seriesdefs/seriesdefs.h"

namespace {

constexpr int most_tags = 100;

std::string first_tag(const invoice_block& m) {
  char tag[100] = "";
  get_module_setting(m.database, "ko", "pt", 0, get::global.station_code, tag);
  // One firm tells by the third digit whether the pallet leaves on a truck of its own.
  if (is_firm("KESTOVARN") && std::strlen(tag) > 2)
    tag[2] = m.at.ship_via.text().find('[') == std::string::npos ? '0' : '1';
  return tag;
}

std::vector<std::string> tags_for_packages(const invoice_block& m, int line) {
  const package_count c = to_packagesf(static_cast<double>(m.at.shipped.quantity(line)) / quantity_one,
                                       unit_of(m, line), goods_of(m, line));
  std::vector<std::string> tags;
  std::string tag = first_tag(m);
  for (int n = std::min(static_cast<int>(c.packages), most_tags); n > 0 && !tag.empty(); --n) {
    tags.push_back(tag);
    tag = next_pallet_tag(tag);
  }
  return tags;
}

}

int edit_pallet_tags() {
  invoice_block& m = current_invoice();
  const int line = current_pws()->curline;
  if (!m.screen || !m.own.tag || !may_change(m)) return 0;
  m.tags_of_line = line;
  std::vector<std::string> tags = get::split(m.own.pallet_tags.text(line), ',');
  if (m.own.pallet_tags.empty(line)) tags = tags_for_packages(m, line);
  column rows, numbers;
  for (std::size_t n = 0; n < tags.size(); ++n) rows.put(static_cast<int>(n) + 1, get::trimmed(tags[n]));
  for (int n = 1; n <= most_tags; ++n) numbers.put(n, std::to_string(n) + ".");
  rows.put_into(0, m.own.tag);
  numbers.put_into(0, m.own.tag_number);
  for (const field f : {m.own.tag_heading, m.own.tag_number, m.own.tag})
    if (f) vanish(f, -1);
  m.own.tag.go(std::max(rows.lines(), 1));
  return 0;
}

int leave_pallet_tags() {
  invoice_block& m = current_invoice();
  PWS* task = current_pws();
  const int row = task->curline;
  if (!m.screen || !m.tags_of_line) return 0;
  if (task->reqevent == field_event::enter && row > 1 && !*task->edit_text) {
    if (const std::string above = m.own.tag.text(row - 1); !above.empty()) {
      m.own.tag.put(next_pallet_tag(above), row);
      get::set_edit_text(task, m.own.tag.text(row));
      return 0;
    }
  }
  return 0;
}
