// The field in which a line gets its variety and lot, and what these fill the line with.
#include "grnv.h"
#include "seedstock/picking.h"
#include "seedstock/varieties.h"

int item_field() {
  invoice_block& m = current_invoice();
  const int line = current_pws()->curline;
  if (is_abandoned() || !was_edited() || !may_change(m)) return 0;
  seed_choice choice{m.at.item.link(line), m.at.lot().link(line)};
  pick_seed_item({.with_lots = true, .moves_stock = true, .selling = true}, choice);
  m.at.item.put_link(choice.variety, line);
  m.at.lot().put_link(choice.lot, line);
  if (const record_ptr variety = get::read(T_ITEM, choice.variety))
    m.at.description.put(SeedBuildDescription(variety.get()), line);
  m.at.account.put_account(m.sales_account, line);
  return 0;
}

int show_lots() { return 0; }
void renew_fees(const invoice_block&, int) {}
