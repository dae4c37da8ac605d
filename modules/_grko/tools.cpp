// Tools for the lines of an order that invoices don't have, or have otherwise.
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "grko.h"
#include "tables/name.h"
#include "tables/seed_purchase_order.h"
#include "tables/variety.h"

// Lines with the same lot as the one above are marked as belonging to that.
int ResortVariety() {
  order_block& m = current_order();
  const int lines = last_line(m);
  if (!m.screen || !wants_sorting(m, "Resort item lines by specie, variety and lot number")) return 0;
  std::vector<sort_key> keys;
  for (int line = 1; line <= lines; ++line) {
    const record_ptr variety = get::read(T_ITEM, m.at.item.link(line));
    const auto text = [&](int field) { return in_capitals(trimmed(text_in(variety.get(), field))); };
    keys.push_back(
        {0,
         {text(variety::text::category), text(variety::text::specie), text(variety::text::variety_name),
          in_capitals(get::number_of(T_LOT, m.at.lot().link(line))), m.at.source.text(line)}});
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
  add_up_order(m);  // those that go on with another may be worth a cent more or less now
  return 0;
}

int SortLines() {
  sort_by_clicked_column(current_order());
  return 0;
}
int show_inv() {
  show_stock_of_line(current_order());
  return 0;
}
int PDF() {
  open_paper(current_order());
  return 0;
}
int treatment() {
  list_treatments(current_order());
  return 0;
}
int GetWeight() {
  order_block& m = current_order();
  const int line = current_pws()->curline;
  if (!take_weight(m, line)) return 0;
  ordered_typed(m, line);
  add_up_order(m);
  return 0;
}

// Whoever sows the first line's seed sows that of the others too, unless another one is named.
int EnterEndUser() {
  order_block& m = current_order();
  const int line = current_pws()->curline;
  const mlDMA above = line > 1 ? m.at.end_user.link(line - 1) : 0;
  if (!m.at.end_user.link(1) || m.at.end_user.link(line) || !above || !m.at.item.link(line)) return 0;
  if (!document_edited(m)) return 0;
  put_name(m.at.end_user, above, line);
  take_agreement(m, line);
  return 0;
}

// A vendor's order stands with his name.
int bq() {
  order_block& m = current_order();
  const field f{current_pws()->curprompt};
  if (!was_edited() || !may_change(m) || f.empty()) return 0;
  const std::string typed = get::before(f.text(), ',');
  const mlDMA found = get::find_exact(T_BQ, seed_purchase_order::index::number, get::upper(typed));
  const record_ptr order = get::read(T_BQ, found),
                   vendor = get::read(T_NAME, occ_value(order.get(), seed_purchase_order::value::vendor, 1));
  f.put(vendor ? typed + ", " + text_in(vendor.get(), name::text::name) : typed);
  return 0;
}
