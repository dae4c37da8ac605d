// What flowers cost on the road: boxes and buckets of a purchase order by the trucker's rates, and the
// invoice that he sends for them. And the columns in which buyers count: boxes, bunches in each, and stems.
#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "bookkit/bookkit.h"
#include "corekit/corekit.h"
#include "driver.h"
#include "get/common.h"
#include "hooks.h"
#include "modules/document/lines.h"
#include "modules/document/open_orders.h"
#include "modules/document/records.h"
#include "modules/document/typed.h"
#include "orders.h"
#include "screen/screen.h"
#include "tables/ap.h"
#include "tables/bq.h"
#include "tables/defaults.h"
#include "tables/inventory.h"
#include "tables/name.h"
#include "tables/vb.h"

namespace {

// Quantities ------------------------------------------------------------------------------------------------

// Of a purchase order the single count only holds where boxes and bunches are empty.
std::int64_t counted(const std::string& boxes, const std::string& in_each, std::string singles, bool either) {
  const auto or_one = [](const std::string& text) { return text.empty() ? std::string("1") : text; };
  if (either && (!boxes.empty() || !in_each.empty())) singles = "1";
  const std::int64_t product =
      scaled_product(in_hundredths(or_one(boxes)), in_hundredths(or_one(in_each)), quantity_one);
  return scaled_product(product, in_hundredths(or_one(singles)), money_one);
}

// The line's quantity follows as if it had been typed. When the counts are deleted, what was typed before
// them comes back; else it stays, unless they stood on the wrong line.
int put_counted(const char* module, int number, bool either) {
  PWS* const task = current_pws();
  if (is_abandoned()) return 0;  // who stays there after all has yet to leave the field
  if (!is_in_hand(number)) return stop_funcs();
  const int line = task->curline;
  const auto count = [=](const char* label) { return labelled(label).text(line); };
  const std::int64_t quantity = counted(count("#2"), count("#3"), count("#4"), either);
  if (constexpr std::int64_t most = 9'999'999; quantity > most) {
    const field typed{task->curprompt};
    typed.put(task->before_text, line);
    typed.go(line);
    show_alert(alert::plain, "This quantity is too large.");
    return 0;
  }
  const bool has_counts = !count("#2").empty() || !count("#3").empty() || !count("#4").empty();
  const field ordered = labelled("QO");
  const std::string before = ordered.text(line);
  std::string text;
  if (has_counts) {
    give_way(ordered, {task->curprompt}, line);
    text = std::to_string(quantity);
  } else if (take_back(ordered, line)) {
    text = ordered.text(line);
  } else if (!labelled("IN").empty(line)) {
    return 0;
  }
  text_copy_max(task->before_text, before.c_str(), sizeof task->before_text - 1);
  ordered.put(text, line);
  const cursor_scope at(ordered, line);
  const std::string typed = task->edit_text;
  text_copy_max(task->edit_text, text.c_str(), sizeof task->edit_text - 1);
  task->raise(flag::changed);
  const int result = call_export(module, "quantity", "");
  text_copy_max(task->edit_text, typed.c_str(), sizeof task->edit_text - 1);
  return result;
}

// Rates -----------------------------------------------------------------------------------------------------

struct freight_rates {
  std::int64_t cube = 0, bucket = 0, box = 0, surcharge = 0;  // 2 decimals
  bool any() const { return cube || bucket || box; }
};

// A trucker's notes: "CUBE=1.85", or several of them in a line.
freight_rates rates_of(const record_buffer* trucker) {
  constexpr struct {
    const char* keyword;
    std::int64_t freight_rates::*rate;
  } keywords[] = {{"CUBE=", &freight_rates::cube},
                  {"BUCKET=", &freight_rates::bucket},
                  {"BOX=", &freight_rates::box},
                  {"SURCHARGE=", &freight_rates::surcharge}};
  freight_rates rates;
  for (const std::string& note : column(trucker, name::text::notes).texts) {
    const std::string line = get::upper(note);
    for (const auto& k : keywords) {
      const std::size_t at = line.find(k.keyword);
      if (at == line.npos || rates.*k.rate) continue;
      const std::string figure = trimmed(line.substr(at + std::strlen(k.keyword)));
      rates.*k.rate = in_hundredths(figure.substr(0, figure.find_first_not_of("0123456789.")));
    }
  }
  return rates;
}

// "40X16X12", in inches. A cubic foot has 1728 cubic inches.
std::int64_t rate_by_volume(const std::string& box, std::int64_t cube) {
  std::int64_t inches[3] = {};
  const std::vector<std::string> sides = get::split(box, 'X');
  for (std::size_t n = 0; n < 3 && n < sides.size(); ++n)
    inches[n] = std::clamp<std::int64_t>(std::atoll(sides[n].c_str()), 0, 10'000);
  const std::int64_t volume = inches[0] * inches[1] * inches[2] * 10000 / 1728;
  return ((volume + 50) / 100 * cube + 50) / 100;
}

// 0: the user has been told why there is none.
std::int64_t rate_of(const std::string& box, const freight_rates& rates, int line) {
  const auto missing = [](const std::string& text) {
    show_alert(alert::plain, text.c_str());
    return std::int64_t{0};
  };
  const std::string no_size = "Box dimensions missing on line " + std::to_string(line);
  if (box.empty()) return missing(no_size);
  if (box.starts_with("BUCKET"))
    return rates.bucket ? rates.bucket : missing("No freight rate for \"BUCKET\" for this trucker.");
  if (box.starts_with("BOX"))
    return rates.box ? rates.box : missing("No freight rate for \"BOX\" for this trucker.");
  if (!rates.cube) return missing("No freight rate for \"CUBE\" for this trucker.");
  const std::int64_t rate = rate_by_volume(box, rates.cube);  // 0: as of "40X16", which lacks a side
  return rate ? rate : missing(no_size);
}

std::int64_t freight_for(const std::string& boxes, const std::string& box, const freight_rates& rates,
                         int line) {
  const std::int64_t freight = rounded_product(in_hundredths(boxes), rate_of(box, rates, line), money_one);
  return freight + rounded_product(freight, rates.surcharge, 10000);
}

// "": the item's unit is none, as "bu".
std::string usual_box(mlDMA item) {
  const std::string unit = get::upper(trimmed(text_in(get::read(T_ITEM, item).get(), inventory::text::unit)));
  const bool is_box = unit.starts_with("BUCKET") || unit.starts_with("BOX") || std::atoi(unit.c_str());
  return is_box ? unit : "";
}

// The box that a line names, else that of its item.
std::string box_of(int line) {
  const field box = labelled("#6");
  if (box.empty(line)) box.put(usual_box(labelled("IN").link(line)), line);
  return get::upper(trimmed(box.text(line)));
}
}

// Unless somebody else is named there already.
int put_id_on_bq() {
  if (const field ordered_by = labelled("OB"); ordered_by.empty()) ordered_by.put(get::global.user_name);
  return 0;
}

// Another item on the line comes in its own box, unless the clerk has named one.
int forget_box() {
  if (!is_in_hand(M_BQ)) return stop_funcs();
  const int line = current_pws()->curline;
  const field item = labelled("IN"), box = labelled("#6");
  const mlDMA former = item.link(line);
  const bool is_another = former && !get::same_text(get::number_of(T_ITEM, former), item.text(line));
  if (is_another && box.text(line) == usual_box(former) && !is_typed(box, line)) box.put("", line);
  return 0;
}

int bq_qty_cols() { return put_counted("bq", M_BQ, true); }
int vb_qty_cols() { return put_counted("vb", M_VB, false); }

// The freight is that of all that was ordered.
static bool has_come_before(mlDMA order) {
  return std::ranges::any_of(invoices_of(order), [](mlDMA invoice) {
    return text_in(get::read(T_VB, invoice).get(), vb::text::number) != labelled("VB").text();
  });
}

// That of an order which was named by mistake gives way, and what the clerk has typed himself holds.
static void take_freight(const record_buffer* order) {
  const field freight = labelled("#5");
  const record_ptr former =
      get::read(T_BQ, get::find_exact(T_BQ, bq::index::number, current_pws()->before_text));
  const bool is_typed = !freight.empty() && freight.text() != text_in(former.get(), bq::text::column_5);
  if (!is_typed && !has_come_before(head_of(order)->address)) freight.put(text_in(order, bq::text::column_5));
}

// The counts and the freight of the order that a purchase invoice receives. What a box holds is told of the
// rest, too: how many have come is typed. Singles that didn't count on the order would multiply here.
int vb_order() {
  const auto* const bill = static_cast<const document_block*>(current_pws()->module_blocks[M_VB]);
  const record_ptr order =
      order_without(*bill, purchase_orders, get::read(T_BQ, labelled("BQ").link()), vb::value::order);
  if (!order) return 0;
  const auto told = [&](int field, int line) { return text_in(order.get(), field, line); };
  const column quantities(order.get(), bq::text::ordered), open(order.get(), bq::text::open);
  const field boxes = labelled("#2"), in_each = labelled("#3"), singles = labelled("#4"),
              items = labelled("IN"), ordered = labelled("QO"), description = labelled("DS");
  int from = 1;
  for (int line = 1; line <= std::max(items.lines(), description.lines()); ++line) {
    const auto is_from = [&](int n) {
      return occ_value(order.get(), bq::value::item, n) == items.link(line) &&
             (items.link(line) || told(bq::text::description, n) == description.text(line)) &&
             open.quantity(n) == ordered.quantity(line);
    };
    int its = from;
    while (its <= open.lines() && !is_from(its)) ++its;
    if (its > open.lines()) continue;  // it was there before
    from = its + 1;
    labelled(bought_when).put(told(bq::text::column_8, its), line);
    if (!boxes.empty(line) || !in_each.empty(line) || !singles.empty(line)) continue;
    in_each.put(told(bq::text::column_3, its), line);
    if (open.quantity(its) != quantities.quantity(its)) continue;
    boxes.put(told(bq::text::column_2, its), line);
    if (boxes.empty(line) && in_each.empty(line)) singles.put(told(bq::text::column_4, its), line);
  }
  take_freight(order.get());
  return 0;
}

// That of the order again when it was emptied. Where the trucker sends no invoice, 0 is typed.
int vb_freight() {
  const record_ptr order = get::read(T_BQ, labelled("BQ").link());
  if (order && labelled("#5").empty()) take_freight(order.get());
  return 0;
}

static void price_freight(const freight_rates& rates) {
  const PWS* const task = current_pws();
  const int being_deleted = task->reqevent == field_event::delete_line ? task->curline : 0;
  std::int64_t total = 0;
  const field boxes = labelled("#2"), all = labelled("#5");
  for (int line = 1; line <= boxes.lines(); ++line) {
    if (boxes.empty(line) || line == being_deleted) continue;
    total += freight_for(boxes.text(line), box_of(line), rates, line);
  }
  if (!total) return;
  forget_typed(all);
  all.put_number(total);
}

static freight_rates truckers_rates() {
  return rates_of(get::read(T_NAME, find_trucker(labelled("SV").text())).get());
}

int calc_freight() {
  trace_scope trace(683);
  if (!is_screen("BQ")) return 0;
  const freight_rates rates = truckers_rates();
  if (rates.any())
    price_freight(rates);
  else
    show_alert(alert::plain, "No freight rates are known for this trucker.");
  return 0;
}

// What has been worked out goes by other boxes or another trucker now. What a clerk has typed holds.
int follow_freight() {
  const field freight = labelled("#5");
  if (!freight.number() || is_typed(freight)) return 0;
  const flag_scope quiet(current_pws(), flag::quiet);
  price_freight(truckers_rates());
  return 0;
}

// What the boxes of a purchase order cost with a trucker.
static std::int64_t freight_of(const record_buffer* order, const std::string& trucker) {
  const freight_rates rates = rates_of(get::read(T_NAME, find_trucker(trucker)).get());
  const column boxes(order, bq::text::column_2);
  std::int64_t total = 0;
  for (int line = 1; rates.any() && line <= boxes.lines(); ++line)
    if (!boxes[line].empty())
      total += freight_for(boxes[line], get::upper(trimmed(text_in(order, bq::text::column_6, line))), rates,
                           line);
  return total;
}

// Another trucker has carried what an invoice is for. Freight that was typed, here or on the order, holds.
int follow_trucker() {
  const field freight = labelled("#5");
  const record_ptr order = get::read(T_BQ, labelled("BQ").link());
  if (!order || !freight.number() || is_typed(freight)) return 0;
  const flag_scope quiet(current_pws(), flag::quiet);
  const amount worked_out = freight_of(order.get(), text_in(order.get(), bq::text::ship_via));
  const amount now = freight_of(order.get(), labelled("SV").text());
  if (now && worked_out == number_in(order.get(), bq::text::column_5)) freight.put_number(now);
  return 0;
}

// The trucker's invoice -------------------------------------------------------------------------------------

namespace {

// A vendor's own account stands on his invoice's lines already.
bool has_own_account(const std::string& code) {
  const record_ptr who = get::read(T_NAME, find_name(code)),
                   vendor = get::read(T_VENDOR, occ_value(who.get(), name::value::vendor, 1));
  return occ_value(vendor.get(), ap::value::purchase_account, 1) != 0;
}

composite_account freight_account() {
  const record_ptr settings(rcone(current_database(), defaults::record));
  return {occ_value(settings.get(), defaults::value::accounts, defaults::accounts::freight)};
}

// So the trucker's invoice is numbered.
std::string freight_number() { return "F" + labelled("VB").text(); }

// "": he has sent none for the goods of this invoice.
std::string billed_before(const std::string& trucker) {
  const mlDMA invoice = invoice_numbered(freight_number(), find_name(trucker));
  return text_in(get::read(T_VB, invoice).get(), vb::text::number);
}

bool file_freight_invoice(const std::string& trucker, std::string& number, std::string& why) {
  const std::string vendors_number = freight_number(), goods_invoice = labelled("VB").text(),
                    vendor = labelled("NM").text(), freight = labelled("#5").text(),
                    date = labelled("DT").text(), ship_via = labelled("SV").text(),
                    vendors_name = text_in(get::read(T_NAME, labelled("NM").link()).get(), name::text::name);
  const column goods(0, labelled("DS"));
  driven_screen vb("VB", "vb");
  vb.put("NM", trucker);
  vb.put("DT", date);
  vb.put("VI", vendors_number);
  vb.put("SV", ship_via);
  vb.put("DS", "Freight for VB# " + goods_invoice + ", Vendor: " + vendor + " - " + vendors_name);
  vb.put("AM", freight);
  if (!has_own_account(trucker)) vb.put("AC", account_text(freight_account()));
  for (int line = 1; line <= goods.lines(); ++line)  // what he has carried
    if (!goods[line].empty()) vb.put("DS", "Freight - " + goods[line], line + 1);
  const bool filed = vb.file();
  number = vb.number;
  why = vb.why();
  return filed;
}

}

// "": none shall be billed. "Ship via" may name somebody who is no vendor: then the user says who sends the
// bill.
static std::string trucker_to_bill() {
  const record_ptr known = get::read(T_NAME, find_trucker(labelled("SV").text()));
  if (known) {
    const std::string question =
        "Create a freight purchase invoice for " + with_backslashes(text_in(known.get(), name::text::name));
    return ask_yes_no(message::about_record, question.c_str()) ? text_in(known.get(), name::text::code) : "";
  }
  char typed[11] = "";
  if (!ask_text(message::plain, "Create a purchase invoice for freight\nFrom which vendor: ~         ", 0, 0,
                typed, nullptr, 10))
    return "";
  const std::string code = get::upper(trimmed(typed));
  if (code.empty() || find_name(code)) return code;
  show_alert(alert::plain, ("There is no vendor " + with_backslashes(code)).c_str());
  return "";
}

// The order may have been put right since it came.
static void follow_order(field freight) {
  const std::string told = text_in(get::read(T_BQ, labelled("BQ").link()).get(), bq::text::column_5);
  if (freight.number() && !is_typed(freight) && !told.empty()) freight.put(told);
}

// The trucker's invoice names that of the goods, which has its number for good only when it is filed.
int make_freight_vb() {
  trace_scope trace(681);
  const field freight = labelled("#5");
  follow_order(freight);
  if (labelled("@").text().starts_with("Add")) {
    show_alert(alert::plain, "File the invoice first");
    return stop_funcs();
  }
  if (!freight.number()) {
    show_alert(alert::plain, "There is no freight to bill.");
    return stop_funcs();
  }
  const std::string trucker = trucker_to_bill();
  if (trucker.empty()) return stop_funcs();
  if (const std::string before = billed_before(trucker); !before.empty()) {
    show_alert(alert::plain, ("Its freight stands in invoice " + before + " already.").c_str());
    return stop_funcs();
  }
  std::string number, why;
  if (!file_freight_invoice(trucker, number, why)) {
    show_alert(alert::error, ("The freight invoice has not been filed.\n" + why).c_str());
    return stop_funcs();
  }
  freight.put("");  // it is billed once
  redisplay();
  show_notice(("Freight invoice " + number + " is filed").c_str(), 0, 0, notice_kind::brief);
  return stop_funcs();
}
