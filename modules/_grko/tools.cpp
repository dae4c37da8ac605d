// Tools for the lines of an order: sorting them, the scale, stock at a glance, and the papers that belong to
// a line.
#include <filesystem>
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "corekit/corekit.h"
#include "grko.h"
#include "modules/selling/selling.h"
#include "platform/files.h"
#include "platform/programs.h"
#include "screen/mouse.h"
#include "screen/screen.h"
#include "seedstock/picking.h"
#include "tables/name.h"
#include "tables/variety.h"

namespace {

constexpr std::uint32_t yes_proposed = 0x100420;

bool wants_sorting(order_block& m, const char* question) {
  return ask_yes_no(yes_proposed, question, 10, 20) && document_edited(m);
}

// Lines that sort alike stay in their order.
template <class Key>
void sort_lines(order_block& m, const std::vector<Key>& keys) {
  std::vector<int> lines(keys.size());
  for (std::size_t n = 0; n < lines.size(); ++n) lines[n] = static_cast<int>(n) + 1;
  std::ranges::stable_sort(lines, [&](int a, int b) { return keys[a - 1] < keys[b - 1]; });
  reorder_lines(m, lines);
  m.line_below_cost = 0;
  redisplay();
}

}

// Lines with the same lot as the one above are marked as belonging to that.
int ResortVariety() {
  order_block& m = current_order();
  const int lines = last_line(m);
  if (!m.screen || !wants_sorting(m, "Resort item lines by specie, variety and lot number")) return 0;
  std::vector<std::array<std::string, 5>> keys;
  for (int line = 1; line <= lines; ++line) {
    const record_ptr variety = get::read(T_ITEM, m.at.item.link(line));
    const auto text = [&](int field) { return in_capitals(trimmed(text_in(variety.get(), field))); };
    keys.push_back({text(variety::text::category), text(variety::text::specie),
                    text(variety::text::variety_name),
                    in_capitals(get::number_of(T_LOT, m.at.lot().link(line))), m.own.source.text(line)});
  }
  sort_lines(m, keys);
  for (int line = 1; line <= lines; ++line) {
    const mlDMA lot = m.at.lot().link(line);
    char codes[200];
    text_copy_max(codes, m.at.line_codes.text(line).c_str(), sizeof codes - 1);
    list_remove_items(codes, "+");
    if (lot && line > 1 && lot == m.at.lot().link(line - 1)) list_add_item(codes, sizeof codes - 1, "+");
    m.at.line_codes.put(codes, line);
  }
  return 0;
}

// By the column whose heading was clicked: figures by their size, varieties before their lots.
int SortLines() {
  order_block& m = current_order();
  const PWS* task = current_pws();
  if (!m.screen || task->hot_area != hot_area::heading) return 0;
  const field column{static_cast<std::uint16_t>(task->hot_prompt)};
  if (!column.lines() || !wants_sorting(m, "Re-sort lines by this column")) return 0;
  const field figures[] = {m.at.ordered,   m.at.shipped,   m.at.weight,     m.at.price_of_pound,
                           m.at.price,     m.at.amount,    m.at.seed_count, m.at.germination,
                           m.at.purity,    m.at.pls_share, m.at.inert,      m.at.other_crop,
                           m.at.weed_seed, m.at.discount};
  const bool by_size = std::ranges::count(figures, column.prompt, &field::prompt);
  std::vector<std::tuple<double, std::string, std::string>> keys;
  for (int line = 1; line <= last_line(m); ++line) {
    const std::string text = column.text(line);
    keys.emplace_back(by_size ? num_text_to_double(text.c_str()) : 0, get::before(text, '.'),
                      by_size ? "" : text);
    if (by_size) std::get<1>(keys.back()).clear();
  }
  sort_lines(m, keys);
  return 0;
}

// Whoever sows the first line's seed sows that of the others too, unless another one is named.
int EnterEndUser() {
  order_block& m = current_order();
  const int line = current_pws()->curline;
  const mlDMA above = line > 1 ? m.at.end_user.link(line - 1) : 0;
  if (!m.at.end_user.link(1) || m.at.end_user.link(line) || !above || !m.at.item.link(line)) return 0;
  if (document_edited(m)) put_name(m.at.end_user, above, line);
  return 0;
}

int show_inv() {
  const order_block& m = current_order();
  const int line = current_pws()->curline;
  inv_popup(goods_of(m, line), m.at.unit.text(line), m.at.package.text(line));
  return 0;
}

// What lies on the scale is the line's quantity, in its unit.
int GetWeight() {
  order_block& m = current_order();
  const int line = current_pws()->curline;
  char weight[20] = "", unit[10] = "";
  if (!m.screen || !is_in_lines(m) || !scale_weight(weight, unit) || !*weight || !document_edited(m))
    return 0;
  amount quantity = text_to_int64(weight);
  if (m.at.unit.empty(line)) m.at.unit.put(*unit ? unit : "L", line);
  if (!to_uom(&quantity, {*unit ? unit : "L", m.at.package.text(line)}, unit_of(m, line), goods_of(m, line)))
    return 0;
  m.at.ordered.put_quantity(quantity, line);
  m.at.shipped.put_quantity(quantity, line);
  if (m.at.price.empty(line)) price_lines(m, line);
  add_up_order(m);
  return 0;
}

// A vendor's order stands with his name.
int bq() {
  order_block& m = current_order();
  const field f{current_pws()->curprompt};
  if (!was_edited() || !may_change(m) || f.empty()) return 0;
  const std::string typed = get::before(f.text(), ',');
  const mlDMA found = get::find_exact(T_BQ, 1, get::upper(typed));
  const record_ptr order = get::read(T_BQ, found), vendor = get::read(T_NAME, occ_value(order.get(), 1, 1));
  f.put(vendor ? typed + ", " + text_in(vendor.get(), name::text::name) : typed);
  return 0;
}

// Papers ----------------------------------------------------------------------------------------------------

static std::string path_of_paper(const std::string& typed) {
  namespace fs = std::filesystem;
  const global_record& global = get::global;
  const std::string named = get::holds(typed, ".PDF") ? typed : typed + ".pdf";
  const bool is_path = named.find_first_of("/\\:") != std::string::npos;
  const std::string company = std::string(global.base_folder) + global.base_subfolder;
  for (const std::string& path :
       {is_path ? named : global.pdf_folder + named, company + named, company + typed})
    if (std::error_code why; fs::is_regular_file(path, why)) return path;
  return "";
}

int PDF() {
  order_block& m = current_order();
  const int line = current_pws()->curline;
  if (star_typed()) {
    char path[1000] = "";
    take_star_back();
    if (!document_edited(m) || !choose_file(file_choice::existing, "PDF", path, sizeof path - 1)) return 0;
    m.at.pdf.put(path, line);
    return 0;
  }
  if (m.at.pdf.empty(line)) return 0;
  const std::string path = path_of_paper(m.at.pdf.text(line));
  if (path.empty())
    show_alert(alert::error, "PDF file not found");
  else if (*get::global.pdf_reader)
    start_program_file(get::global.pdf_reader, {path}, false);
  else
    open_with_desktop(path.c_str());
  return 0;
}
