// What the company's settings say of seed sales, read when a screen opens.
#include <utility>
#include "bookkit/company.h"
#include "printers/printers.h"
#include "rightskit/rightskit.h"
#include "seed_sales.h"
#include "seed_units.h"
#include "tables/defaults.h"

// What rctmp and new hand out here is given back by end_seed_sale, so the two calls belong
// together: a second start without the end between them would lose the first map.
void start_seed_sale(seed_sale_block& m) {
  for (sold_line_typed_over& over : m.typed_over) over.screen = rctmp();
  m.agreed_mixes = new std::map<mlDMA, agreed_mix>;
  m.taxed_otherwise.screen = rctmp();
  m.taxes_all = !get::setting_begins("ALLITEMSTAXABLE", 'N', -1);
  m.prices_by_table = setting_is_on("USEPRICETABLE", -1);
  m.asks_supervisor_for_holds = setting_is_on("LVNDRLLWQNRUNJFAPFYJ", -1);
  m.asks_supervisor_for_credit = setting_is_on("OVERCREDITLIMITPASSWORD", -1);
  read_tax_rates({&m.seed_tax, &m.other_tax, &m.service_tax}, {"VATRATE", "GSTRATE"});
  scanner_setup(current_pws());
  m.scan_lead = *task_printer_block().pos.barcode_prefix;
  m.scan_end = *task_printer_block().pos.barcode_suffix;
  const field scanned[] = {m.at.ordered, m.at.shipped, m.at.item};
  for (const char sign : {m.scan_lead, m.scan_end}) listen_for(sign, scanned);
  // Where Enter may have led the cursor by the next scan: its code is no price.
  const field behind_item[] = {m.at.description, m.at.price, m.at.amount};
  // These fields listen only for the lead sign, as a scan begins with it. The end sign is heard in
  // the three fields above alone.
  listen_for(m.scan_lead, behind_item);
  m.sales_account = company_account(m, defaults::accounts::sales);
  m.receivable_account = company_account(m, defaults::accounts::receivable);
  m.discount_account = company_account(m, defaults::accounts::discounts);
  // The places are read while the flag is still as it came. The next line narrows it: it stays on
  // only if the setting is on, too.
  if (m.own_salesman_only) get_setting(nullptr, -1, "LIMITLOCATION", m.places, sizeof m.places - 1);
  m.own_salesman_only = m.own_salesman_only && setting_is_on("LSV", -1);
}

void end_seed_sale(seed_sale_block& m) {
  // Each pointer is null before its object is released, so none is left that points to freed
  // memory.
  for (sold_line_typed_over& over : m.typed_over) rcdmp(std::exchange(over.screen, nullptr));
  delete std::exchange(m.agreed_mixes, nullptr);
  rcdmp(std::exchange(m.taxed_otherwise.screen, nullptr));
}
