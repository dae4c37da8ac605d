// A nursery's sales order becomes an invoice, with all that goes along: bill of lading, the building of its
// bouquets, recipes, labels. Which of these, the user says first. One invoice stands for each order.
#include <ranges>
#include <set>

#include "alerts/alerts.h"
#include "alerts/choices.h"
#include "alerts/texts.h"
#include "bookkit/bookkit.h"
#include "driver.h"
#include "exports.h"
#include "get/common.h"
#include "hooks.h"
#include "keyin/keyin.h"
#include "labels.h"
#include "modules/document/finding.h"
#include "modules/document/movers.h"
#include "modules/document/payments.h"
#include "modules/document/records.h"
#include "modules/selling/credits.h"
#include "modules/selling/orders.h"
#include "modules/selling/selling.h"
#include "partners.h"
#include "popups.h"
#include "tables/defaults.h"
#include "tables/inventory.h"
#include "tables/jn.h"
#include "tables/ko.h"
#include "tables/name.h"
#include "tables/nv.h"
#include "tables/tj.h"

namespace {

enum step {
  make_anew = 1,
  print_invoice,
  bill_of_lading,
  build,
  recipe_list,
  recipe_cards,
  item_labels,
  box_labels,
  chosen_items,
  chosen_boxes
};

struct made_item {
  std::string code, label;  // "": it gets none
  std::string theirs;       // the customer's code for it
  amount quantity = 0;      // also two cases and a half
  bool has_recipe = false;

  amount whole_ones() const { return quantity / quantity_one; }  // each has its label
};

struct delivery {
  int day;
  amount arrived;  // when its invoice was filed first
  mlDMA invoice;
  auto operator<=>(const delivery&) const = default;
};

struct conversion {
  record_ptr answers, order;
  mlDMA address = 0;
  std::string number, invoice, reference, customer, box_label, item_label;
  std::string date;  // of the invoice that is made anew: the sale stays in its month. "": today
  std::vector<made_item> items, cases;  // bouquets, and the boxes that they go into
  std::vector<mlDMA> firms;             // whose own labels are used first
  bool was_billed = false;              // before: its invoice stands
  std::set<delivery> deliveries;        // also those whose invoice is void
  mlDMA built_for = 0;      // the delivery of a standing order that is built anew. 0: the next one
  bool ships_less = false;  // the company ships no more than there is

  bool needs_invoice() const {
    constexpr step steps[] = {make_anew, print_invoice, bill_of_lading, chosen_items, chosen_boxes};
    return std::ranges::any_of(steps, [this](step s) { return wants(s); });
  }
  bool is_standing() const { return !text_in(order.get(), ko::text::standing).empty(); }
  bool wants(step s) const {
    return !text_in(answers.get(), steps_popup::first_step + static_cast<int>(s) - 1).empty();
  }
};

// What is to be made ----------------------------------------------------------------------------------------

// The ship-to, the customer or the company says which label is used: "BOX LABEL=BOX".
std::string label_of(const conversion& c, std::initializer_list<const char*> keywords, const char* setting) {
  for (const int link : {ko::value::ship_to, ko::value::customer}) {
    const record_ptr who = get::read(T_NAME, occ_value(c.order.get(), link, 1));
    for (const std::string& note : column(who.get(), name::text::notes).texts)
      for (const char* keyword : keywords) {
        const std::string line = get::upper(note);
        if (line.starts_with(keyword) && line.find('=') != line.npos)
          return trimmed(line.substr(line.find('=') + 1));
      }
  }
  return get::setting(setting);
}

bool has_recipe(const record_buffer* item) {
  return occ_count_values(item, inventory::value::components) > 0;
}

// What gets a label of its own on its way into a case.
bool is_bouquet(const record_buffer* item, bool in_case) {
  constexpr const char* others[] = {"BQT", "CYM", "RECIPE", "PLANT", "POINSETTIA"};
  const std::string category = get::upper(text_in(item, inventory::text::category));
  return category == "BOUQUET" || has_label_mark(item, label_mark::item) ||
         (in_case && std::ranges::any_of(others, [&](const char* o) { return category.starts_with(o); }));
}

// "[CD 4711]" in the text of an order's line.
std::string customers_code(const std::string& line) {
  constexpr std::size_t longest = 9;
  const std::size_t at = line.find("[CD ");
  return at == line.npos ? "" : get::before(line.substr(at + 4), ']').substr(0, longest);
}

// The components of an open kit stand on the order themselves, and nobody builds the kit of them.
void add_made(conversion& c, const record_buffer* item, amount quantity, const std::string& theirs,
              int depth = 0, bool is_open = false) {
  constexpr int deepest = 5;
  const bool in_box = item && is_boxed(item), bouquet = item && !in_box && is_bouquet(item, depth > 0);
  if (!item || depth == deepest || !(in_box || bouquet || has_recipe(item))) return;
  const std::string code = text_in(item, inventory::text::number);
  std::vector<made_item>& kind = in_box ? c.cases : c.items;
  auto known = std::ranges::find_if(kind, [&](const made_item& other) {
    return other.code == code && (in_box || other.theirs == theirs);  // labels bear the customer's code
  });
  if (known == kind.end()) {
    const std::string own = bouquet ? label_of_item(item, label_mark::item, c.firms) : "";
    known = kind.insert(known, {.code = code,
                                .label = bouquet && own.empty() ? c.item_label : own,
                                .theirs = theirs,
                                .has_recipe = !is_open && has_recipe(item)});
  }
  known->quantity += quantity;
  if (!in_box || is_open) return;
  for (int n = occ_count_values(item, inventory::value::components); n > 0; --n)
    add_made(c, get::read(T_ITEM, occ_value(item, inventory::value::components, n)).get(),
             scaled_product(quantity, number_in(item, inventory::text::component_quantity, n), quantity_one),
             theirs, depth + 1);
}

void read_order(conversion& c) {
  const record_buffer* r = c.order.get();
  c.reference = text_in(r, ko::text::customers_order);
  c.customer = get::number_of(T_NAME, occ_value(r, ko::value::customer, 1));
  c.box_label = label_of(c, {"BOX LABEL", "BOXL"}, "BOXL");
  c.item_label = label_of(c, {"UPC LABEL", "UPCL"}, "UPCL");
  c.firms = {occ_value(r, ko::value::ship_to, 1), occ_value(r, ko::value::customer, 1)};
  const column kits(c.order.get(), ko::text::kit_code), prices(c.order.get(), ko::text::unit_price);
  for (int line = 1, last = occ_count_values(r, ko::value::item); line <= last; ++line) {
    const kit_role role = role_of(kits, prices, line);
    if (is_grown_here(r, line))
      add_made(c, get::read(T_ITEM, occ_value(r, ko::value::item, line)).get(),
               quantity_of(occ_text(r, ko::text::ordered, line)),
               customers_code(text_in(r, ko::text::description, line)), role > kit_role::kit,
               role == kit_role::kit && role_of(kits, prices, line + 1) > kit_role::kit);
  }
}

// Building --------------------------------------------------------------------------------------------------

// The comment of an entry that builds something: "Built: SUNRISE for 2001, invoice 1002"
constexpr char built[] = "Built: ", for_invoice[] = ", invoice ";

// One entry takes the components out and brings the item in. `number` and `date` are those of the entry; "":
// the next number, today.
std::string build_item(driven_screen& ic, const std::string& code, amount quantity,
                       const std::string& reference, const std::string& number = "",
                       const std::string& date = "") {
  const record_ptr item = get::read(T_ITEM, get::find_exact(T_ITEM, inventory::index::number, code));
  if (!item || !has_recipe(item.get())) return "Item " + code + " isn't made of others.";
  if (!number.empty()) ic.put("NO", number);
  if (!date.empty()) ic.put("DT", date);
  ic.put("CM", built + code + (reference.empty() ? "" : " for " + reference));
  int line = 0;
  for (int n = 1, last = occ_count_values(item.get(), inventory::value::components); n <= last; ++n) {
    const amount taken =
        scaled_product(quantity, number_in(item.get(), inventory::text::component_quantity, n), quantity_one);
    const std::string part = get::number_of(T_ITEM, occ_value(item.get(), inventory::value::components, n));
    if (part.empty() || taken <= 0) continue;
    ic.put("QO", quantity_text(taken), ++line);
    ic.put("IN", part, line);
  }
  amount cost = 0;
  for (int n = 1; n <= line; ++n) cost += text_to_int64(ic.text("CR", n).c_str());
  ic.put("QU", quantity_text(quantity), ++line);
  ic.put("IN", code, line);
  ic.put("DR", std::to_string(cost), line);
  return ic.file() ? "" : ic.why();
}

// "ROSE-YEL: 4.8, of which 1 is there"
std::string lacking_components(const record_buffer* item, amount count) {
  std::string all;
  for (int n = 1, last = occ_count_values(item, inventory::value::components); n <= last; ++n) {
    const record_ptr part = get::read(T_ITEM, occ_value(item, inventory::value::components, n));
    const amount needed = count * number_in(item, inventory::text::component_quantity, n);
    const bool has_stock =
        part && !(fixed_int(part.get(), inventory::fixed::flags) & inventory::flags::no_stock);
    if (!has_stock || on_hand(part.get()) >= needed) continue;
    all += with_backslashes(text_in(part.get(), inventory::text::number)) + ": " + quantity_text(needed) +
           ", of which " + quantity_text(std::max<amount>(on_hand(part.get()), 0)) + " is there\n";
  }
  return all;
}

int day_posted(const record_buffer* document) { return day_in(journal_of(document).get(), tj::fixed::date); }

bool is_invoice_of(const conversion& c, const record_buffer* invoice) {
  return invoice && occ_value(invoice, nv::value::order, 1) == c.address;
}

record_ptr if_standing(const conversion& c, mlDMA invoice) {
  record_ptr r = get::read(T_INVOICE, invoice);
  const bool stands =
      is_invoice_of(c, r.get()) && !(fixed_int(r.get(), nv::fixed::flags) & nv::flags::voided);
  return stands ? std::move(r) : nullptr;
}

// What was built for a standing order went with the invoice that it names, else with the next one that was
// filed. 0: it was prepared, and waits for the next delivery.
mlDMA went_with(const conversion& c, const record_buffer* entry) {
  const std::string comment = text_in(entry, jn::text::comment);
  if (const std::size_t at = comment.rfind(for_invoice); at != comment.npos)
    return get::find_exact(T_INVOICE, nv::index::number, comment.substr(at + std::strlen(for_invoice)));
  const auto next =
      c.deliveries.lower_bound({day_posted(entry), number_in(entry, jn::text::arrived), mlDMA{0}});
  return next == c.deliveries.end() ? 0 : next->invoice;
}

// For the delivery that is built anew, and where an invoice is void.
bool is_taken_apart(const conversion& c, const record_buffer* entry) {
  if (!c.is_standing()) return true;
  const mlDMA invoice = went_with(c, entry);
  return invoice == c.built_for || (invoice && !if_standing(c, invoice));
}

// What earlier conversions have built for the order: the entries 2001-1, 2001-2 and so on.
std::vector<std::string> built_before(const conversion& c) {
  const std::string begins = c.number + '-';
  std::vector<std::string> numbers;
  index_cursor entries(current_database(), jn::table, jn::index::number);
  for (mlDMA at = entries.begins(begins.c_str()).first(); at; at = entries.next()) {
    const record_ptr entry = get::read(T_JN, at);
    const std::string number = text_in(entry.get(), jn::text::number);
    if (number.find_first_not_of("0123456789", begins.size()) == number.npos &&
        text_in(entry.get(), jn::text::comment).starts_with(built) && is_taken_apart(c, entry.get()))
      numbers.push_back(number);
  }
  return numbers;
}

// The order may have changed since, so that nothing of it is built any more. Cases go before the bouquets in
// them.
std::string take_apart(const conversion& c, driven_screen& ic) {
  std::vector<std::string> numbers = built_before(c);
  std::ranges::sort(numbers, std::greater(), [](const std::string& n) { return std::pair(n.size(), n); });
  for (const std::string& number : numbers) {
    ic.put("NO", number);
    if (!ic.remove()) return "The earlier entry " + number + " stays.\n" + ic.why();
  }
  return "";
}

std::string build_all(const conversion& c, driven_screen& ic) {
  if (const std::string why = take_apart(c, ic); !why.empty()) return why;
  const std::string reference = c.number + (c.built_for ? for_invoice + c.invoice : "");
  int n = 0;
  for (const auto* all : {&c.items, &c.cases})
    for (const made_item& item : *all) {
      if (!item.has_recipe || item.quantity <= 0) continue;
      std::string number;
      do number = c.number + "-" + std::to_string(++n);
      while (get::find_exact(T_JN, jn::index::number, number));  // somebody's own entry
      if (const std::string why = build_item(ic, item.code, item.quantity, reference, number, c.date);
          !why.empty())
        return "The bouquets have not been built.\n" + why;
    }
  return "";
}

// The invoice -----------------------------------------------------------------------------------------------

record_ptr last_standing(const conversion& c) {
  for (const delivery& d : std::views::reverse(c.deliveries))
    if (record_ptr r = if_standing(c, d.invoice)) return r;
  return nullptr;
}

// That of the order which stands; of a standing order, the last one. Mostly the customer's number leads
// there; he may have given none.
record_ptr standing_invoice(conversion& c) {
  const auto look_at = [&](mlDMA invoice) {
    if (!c.is_standing() && last_standing(c)) return;
    if (const record_ptr r = get::read(T_INVOICE, invoice); is_invoice_of(c, r.get()))
      c.deliveries.insert({day_posted(r.get()), number_in(r.get(), nv::text::arrived), invoice});
  };
  index_cursor invoices(current_database(), get::index_in(T_INVOICE, nv::index::any_customers_order));
  for (mlDMA at = invoices.is(c.reference.c_str()).first(); at; at = invoices.next()) look_at(at);
  if (record_ptr last = last_standing(c)) return last;
  for_each_invoice_of(c.order.get(), day_in(c.order.get(), ko::fixed::date),
                      [&](const record_buffer*, const record_buffer* r) { look_at(head_of(r)->address); });
  if (record_ptr last = last_standing(c)) return last;
  // It is another customer's where the order has got the right one since. That still tells the invoice's day.
  const int day = day_in(c.order.get(), ko::fixed::last_invoiced);
  record_ptr found;
  for_movers_back(current_database(), day, day, [&](std::uint16_t, const record_buffer* r) {
    if (belongs_to(r, T_INVOICE)) found = if_standing(c, head_of(r)->address);
    return !found;
  });
  return found;
}

mlDMA invoice_of(const conversion& c) { return get::find_exact(T_INVOICE, nv::index::number, c.invoice); }

// What only its credit memos have taken off it, nobody has paid.
bool is_paid(const record_buffer* invoice) {
  return occ_count_values(invoice, nv::value::receipts) ||
         fixed_int(invoice, nv::fixed::paid) != paid_by_others(invoice);
}

void leave_out_others(driven_screen& nv, const conversion& c) {
  const record_ptr ship_to = get::read(T_NAME, occ_value(c.order.get(), ko::value::ship_to, 1));
  if (get::holds(text_in(ship_to.get(), name::text::name), "BRESKAN")) return;
  for (int line = 1; line <= nv.lines("IN"); ++line)  // which lack those that have no quantity
    if (const std::string grower = nv.text("#0", line);
        !grower.empty() && grower != own_code() && !nv.text("QS", line).empty())
      nv.put("QS", "0", line);
}

bool lacks_goods(const driven_screen& nv) {
  for (int line = 1; line <= nv.lines("IN"); ++line) {
    const std::string grower = nv.text("#0", line), ordered = nv.text("QO", line),
                      shipped = nv.text("QS", line);
    const bool is_ours = grower.empty() || grower == own_code();
    if (is_ours && !shipped.empty() && quantity_of(shipped.c_str()) < quantity_of(ordered.c_str()))
      return true;
  }
  return false;
}

// The customer wants none of it any more, or another nursery grows it all.
bool has_nothing_of_ours(const conversion& c) {
  const record_buffer* r = c.order.get();
  for (int line = 1, last = occ_count(r, ko::text::description); line <= last; ++line) {
    const std::string ordered = text_in(r, ko::text::ordered, line);
    const amount open =
        ordered.empty() ? number_in(r, ko::text::unit_price, line) : quantity_of(ordered.c_str());
    if (open && is_grown_here(r, line)) return false;
  }
  return true;
}

// A standing order is delivered again and again. What was invoiced today has mostly been put right. Esc
// leaves the last invoice as it is.
bool is_another_delivery(const conversion& c, const record_buffer* before) {
  if (!c.wants(make_anew)) return false;
  const int day = day_posted(before), put_right = 1;
  const std::string question =
      "Invoice " + text_in(before, nv::text::number) + " of " + short_date(day) +
      " is for this standing order.\nIs this another delivery, or that one put right?";
  const char chosen = ask_which(question.c_str(), {{"Another", 'A'}, {"Put right", 'P'}}, 0, 0,
                                day == today() ? put_right : 0);
  if (!chosen) occ_put_text(c.answers.get(), steps_popup::first_step, 0, "");
  return chosen == 'A';
}

// `before`, the last invoice of a standing order, goes where that isn't what is converted. Whoever builds
// bouquets on a later day, without an invoice, prepares the next one.
void part_from_last_delivery(conversion& c, record_ptr& before) {
  const int day = day_posted(before.get());
  const bool is_another = is_another_delivery(c, before.get()),
             is_prepared = !c.wants(make_anew) && day != today();
  if (!is_another && !is_prepared) c.built_for = head_of(before.get())->address;
  if (is_another || (is_prepared && !c.needs_invoice())) before.reset();
}

// Before anything is made. "": it can be.
std::string why_not(conversion& c) {
  record_ptr before = standing_invoice(c);
  if (before && c.is_standing()) part_from_last_delivery(c, before);
  if (!before)
    return has_nothing_of_ours(c)
               ? "There is nothing of ours to invoice on order " + with_backslashes(c.number) + "."
               : "";
  c.invoice = text_in(before.get(), nv::text::number);
  c.was_billed = true;
  if (!c.wants(make_anew)) return "";
  if (is_paid(before.get())) return "Invoice " + c.invoice + " has been paid, and stays as it is.";
  // Else the customer would get back what he isn't charged with.
  return has_nothing_of_ours(c) && !memos_on(before.get()).empty()
             ? "Invoice " + c.invoice + " stays, though the order is cancelled: void its credit memo first."
             : "";
}

// A clerk has perhaps agreed on another price since. Making the invoice anew would lose that unasked.
void spare_corrections(const conversion& c) {
  const record_ptr before = get::read(T_INVOICE, invoice_of(c));
  if (!before || !c.wants(make_anew) || !(fixed_int(before.get(), nv::fixed::flags) & nv::flags::refiled))
    return;
  const std::string question = "Invoice " + c.invoice +
                               " has been corrected since it was made."
                               "\nMake it anew, without these corrections";
  if (!ask_yes_no(message::caution, question.c_str()))
    occ_put_text(c.answers.get(), steps_popup::first_step, 0, "");
}

const char* invoice_module() { return find_module("_blnv") ? "_blnv" : "nv"; }

void fill_invoice(driven_screen& nv, conversion& c) {
  if (!c.date.empty()) nv.put("DT", c.date);
  nv.put("NM", c.customer);
  nv.put("KO", c.number);
  leave_out_others(nv, c);
  c.ships_less = lacks_goods(nv);
  if (nv.text("TR").empty()) nv.put("TR", "NET 30");
}

// The invoice and what is built for it are one change. One that stands is made anew under its number, and the
// bouquets while no invoice has sold them: the new one bears the whole cost of what it sells. "": done.
std::string make_invoice(conversion& c) {
  driven_screen ic("IC", "jn"), nv("NV", invoice_module());
  record_ptr before;
  std::vector<record_ptr> memos;
  const auto take_former_away = [&] {
    before = get::read(T_INVOICE, invoice_of(c));
    memos = memos_on(before.get());
    nv.put("NV", c.invoice);
    c.date = nv.text("DT");
    if (!nv.remove()) return false;
    nv.put("NV", c.invoice);
    return true;
  };
  const auto make = [&] {
    if (c.was_billed && !take_former_away()) return false;
    if (const std::string why = c.wants(build) ? build_all(c, ic) : ""; !why.empty()) {
      show_alert(alert::error, why.c_str());  // the invoice's screen hears it
      return false;
    }
    fill_invoice(nv, c);
    return true;
  };
  const auto keep = [&] {
    return !c.was_billed || (keep_scans(before.get(), invoice_of(c)) && apply_memos(memos, invoice_of(c)));
  };
  if (nv.file(make, &ic, keep)) {
    c.invoice = nv.number;
    return "";
  }
  return (c.was_billed ? "Invoice " + c.invoice + " stays as it was: it can't be made anew.\n"
                       : "The invoice has not been filed.\n") +
         nv.why();
}

// "": it is void, and nothing stays built for it.
std::string void_invoice(const conversion& c) {
  driven_screen nv("NV", invoice_module());
  nv.put("NV", c.invoice);
  if (!nv.remove('V')) return "Invoice " + c.invoice + " stays, though the order is cancelled.\n" + nv.why();
  if (!c.wants(build)) return "";
  driven_screen ic("IC", "jn");
  return take_apart(c, ic);
}

// Papers ----------------------------------------------------------------------------------------------------

// A few more than needed, since some are spoilt. What has been cancelled needs none.
amount labels_for(amount count) {
  return count > 0 ? count + (count <= 12 ? 1 : count <= 48 ? 2 : count <= 96 ? 3 : 4) : 0;
}

bool print_labels_of(const conversion& c, const made_item& item, amount count) {
  return run_print_program("prt202",
                           {{"LABEL", item.label},
                            {"KIND", "P"},
                            {"FROM", item.code},
                            {"TO", item.code},
                            {"COUNT", std::to_string(count)},
                            {"REF", c.reference.empty() ? c.number : c.reference},
                            {"CUST", c.customer},
                            {"THEIRS", item.theirs},
                            {"NUMBER", c.number}},
                           destination_of_format(item.label));
}

bool print_item_labels(const conversion& c) {
  if (c.items.empty()) return false;  // cut flowers alone: their boxes have labels
  bool all = true;
  for (const made_item& item : c.items)
    if (const amount count = labels_for(item.whole_ones()); count && !item.label.empty())
      all &= print_labels_of(c, item, count);
  if (std::ranges::all_of(c.items, &std::string::empty, &made_item::label))
    show_alert(alert::plain, "No label is set for items (UPCL).");
  return all;
}

// Boxes that follow each other and get the same label.
struct box_run {
  std::string label;
  int from = 0, to = 0;
};
std::vector<box_run> runs_of(const conversion& c, const std::vector<mlDMA>& boxes) {
  std::vector<box_run> runs;
  for (int n = 1; n <= static_cast<int>(boxes.size()); ++n) {
    std::string label = label_of_item(get::read(T_ITEM, boxes[n - 1]).get(), label_mark::box, c.firms);
    if (label.empty()) label = c.box_label;
    if (runs.empty() || runs.back().label != label) runs.push_back({label, n});
    runs.back().to = n;
  }
  return runs;
}

// One that is printed again for a box must say the same: terminals find the box by it.
bool prints_by_invoice(const conversion& c) {
  return c.was_billed ||
         (!c.invoice.empty() && (c.wants(make_anew) || c.wants(print_invoice) || c.wants(bill_of_lading)));
}

std::vector<mlDMA> boxes_of(const conversion& c) {
  if (!prints_by_invoice(c)) return boxes_in_order(c.order.get());
  return boxes_in_invoice(get::read(T_INVOICE, invoice_of(c)).get());
}

bool print_boxes(const conversion& c, const box_run& run, int copies) {
  if (run.label.empty()) {
    show_alert(alert::plain, "No label is set for boxes (BOXL).");
    return false;
  }
  const bool by_invoice = prints_by_invoice(c);
  return run_print_program("prt202",
                           {{"LABEL", run.label},
                            {"KIND", by_invoice ? "I" : "O"},
                            {"COUNT", std::to_string(copies)},
                            {"NUMBER", by_invoice ? c.invoice : c.number},
                            {"REF", c.reference.empty() ? c.number : c.reference},
                            {"CUST", c.customer},
                            {"FROM", std::to_string(run.from)},
                            {"TO", std::to_string(run.to)}},
                           destination_of_format(run.label));
}

bool print_box_labels(const conversion& c) {
  bool all = true;
  for (const box_run& run : runs_of(c, boxes_of(c))) all = all && print_boxes(c, run, 1);
  return all;
}

column ask_counts(const conversion& c, const char* popup, const column& texts, const column& counts) {
  record_ptr asked(rctmp());
  occ_put_text(asked.get(), labels_popup::number, 0, c.number.c_str());
  texts.put_into(asked.get(), labels_popup::texts);
  counts.put_into(asked.get(), labels_popup::counts);
  const record_ptr answers = ask_in_popup(popup, std::move(asked));
  return text_in(answers.get(), labels_popup::answer) == "A" ? column(answers.get(), labels_popup::counts)
                                                             : column();
}

void print_chosen_items(const conversion& c) {
  if (c.items.empty()) return;
  column texts, counts;
  int n = 0;
  for (const made_item& item : c.items) {
    texts.put(++n, item.code + " (" + std::to_string(item.whole_ones()) + ") " + item.theirs);
    counts.put_number(n, labels_for(item.whole_ones()));
  }
  const column wanted = ask_counts(c, labels_popup::of_items, texts, counts);
  for (std::size_t i = 0; i < c.items.size(); ++i)
    if (const amount count = wanted.number(static_cast<int>(i) + 1); count > 0)
      print_labels_of(c, c.items[i], count);
}

void print_chosen_boxes(const conversion& c) {
  const std::vector<mlDMA> boxes = boxes_of(c);
  if (boxes.empty()) return;
  column texts;
  for (int n = 1; n <= static_cast<int>(boxes.size()); ++n)
    texts.put(n, "Box " + std::to_string(n) + "  " +
                     text_in(get::read(T_ITEM, boxes[n - 1]).get(), inventory::text::description));
  const column wanted = ask_counts(c, labels_popup::of_boxes, texts, {});
  for (const box_run& run : runs_of(c, boxes))
    for (int n = run.from; n <= run.to; ++n)
      if (const amount copies = wanted.number(n); copies > 0)
        print_boxes(c, {run.label, n, n}, static_cast<int>(copies));
}

// Firms that sell under another price than their list has send a second copy along, without prices.
bool needs_second_copy(const conversion& c) {
  const record_buffer* order = c.order.get();
  const record_ptr item = get::read(T_ITEM, occ_value(order, ko::value::item, 1));
  return get::setting("QUORVALD CLIENT") == "QXF" && item &&
         number_in(order, ko::text::unit_price, 1) != number_in(item.get(), inventory::text::price, 1);
}

// The order keeps what has been printed for it: the next conversion doesn't propose that again.
void note_printed(const conversion& c, std::uint32_t flags) {
  if (!flags) return;
  all_or_nothing(current_database(), [&] {
    record_ptr order = lock_of(current_database(), T_ORDER, c.address);
    if (!order) return false;
    put_flags(order.get(), ko::fixed::flags, flags, true);
    return rcwrtd(current_database(), order) != 0;
  });
}

void print_papers(const conversion& c) {
  const auto invoice = [&](const char* copy, const char* destination) {
    return run_print_program(
        "prt115", {{"FROM", c.invoice}, {"TO", c.invoice}, {"FORMS", "I"}, {"COPY", copy}}, destination);
  };
  const auto recipes = [&](const char* form, const std::string& copies, const char* destination) {
    run_print_program("recipe", {{"ORDER", c.number}, {"ITEM", ""}, {"COPIES", copies}, {"FORM", form}},
                      destination);
  };
  std::uint32_t printed = 0;
  if (c.wants(bill_of_lading) && invoice("5", "P;BILL OF LADING")) printed |= printed_once::bill_of_lading;
  if (c.wants(print_invoice)) {
    invoice("1", "");
    if (needs_second_copy(c)) invoice("2", "");
  }
  if (c.wants(recipe_list)) recipes("F", "1", "P;RECIPE LIST");
  const std::string copies = get::setting("RECIPE CARD COPIES");
  if (c.wants(recipe_cards)) recipes("R", copies.empty() ? "1" : copies, "P;RECIPE CARD");
  if (c.wants(item_labels) && print_item_labels(c)) printed |= printed_once::item_labels;
  if (c.wants(box_labels) && print_box_labels(c)) printed |= printed_once::box_labels;
  if (c.wants(chosen_items)) print_chosen_items(c);
  if (c.wants(chosen_boxes)) print_chosen_boxes(c);
  note_printed(c, printed);
}

// On the screen of orders a blank one stands for that which was filed last, as for its Print. "": the user
// has changed it since.
std::string order_at_hand() {
  const bool blank = is_screen("KO") && labelled("NM").empty();
  if (is_screen("KO") && labelled("@").text().starts_with("Change")) return "";
  if (!blank && (is_screen("KO") || is_screen("NV"))) return labelled("KO").text();
  return current_pws()->filed_number[0];
}

}

int build_inventory() {
  const std::string item = labelled("ITEM").text();
  const amount count = std::atoll(labelled("COUNT").text().c_str());
  if (count <= 0) {
    show_alert(alert::plain, "How many?");
    return 0;
  }
  const record_ptr made = get::read(T_ITEM, get::find_exact(T_ITEM, inventory::index::number, item));
  const std::string lacking = lacking_components(made.get(), count);
  if (!lacking.empty() &&
      !ask_yes_no(message::caution, ("There isn't enough in stock.\n" + lacking + "Build anyway").c_str()))
    return 0;
  driven_screen ic("IC", "jn");
  if (const std::string why = build_item(ic, item, count * quantity_one, labelled("REF").text());
      !why.empty()) {
    show_alert(alert::error, ("Nothing has been built.\n" + why).c_str());
    return 0;
  }
  show_notice((std::to_string(count) + " " + item + " built").c_str(), 0, 0, notice_kind::brief);
  for (const char* label : {"ITEM", "COUNT"}) labelled(label).put("");
  labelled("ITEM").go();
  return 0;
}

static void convert(conversion& c) {
  const station_turn turn(company_folder(), "order " + c.number, 0);  // else it would be invoiced twice
  if (!turn) {
    show_alert(alert::plain, "Another station is converting this order just now.");
    return;
  }
  record_ptr asked(rctmp());
  occ_put_text(asked.get(), steps_popup::number, 0, c.number.c_str());
  c.answers = ask_in_popup(steps_popup::name, std::move(asked));
  if (text_in(c.answers.get(), steps_popup::answer) != "A") return;
  show_notice(("Converting order " + with_backslashes(c.number)).c_str(), 0, 0, notice_kind::stays);
  c.order = get::read(T_ORDER, c.address);  // a change may have arrived while the popup stood there
  std::string why = c.order ? "" : "It has been deleted.";
  if (why.empty()) {
    read_order(c);
    why = why_not(c);
  }
  if (why.empty()) spare_corrections(c);
  const bool invoices = why.empty() && (c.was_billed ? c.wants(make_anew) : c.needs_invoice()),
             goes = invoices && c.was_billed && has_nothing_of_ours(c);
  if (goes)
    why = void_invoice(c);
  else if (invoices)
    why = make_invoice(c);
  else if (why.empty() && c.wants(build)) {
    driven_screen ic("IC", "jn");
    why = build_all(c, ic);
  }
  if (why.empty() && !goes) print_papers(c);
  unhelp();
  if (why.empty() && goes)
    show_alert(alert::plain, ("Order " + with_backslashes(c.number) + " is cancelled: invoice " + c.invoice +
                              " is void now.")
                                 .c_str());
  else if (why.empty() && c.ships_less)
    show_alert(alert::plain, ("Order " + with_backslashes(c.number) + " has become invoice " + c.invoice +
                              ".\rIt ships less than was ordered: there isn't enough on hand.")
                                 .c_str());
  else if (why.empty())
    show_notice(("Order " + with_backslashes(c.number) +
                 (c.invoice.empty() ? " is prepared" : " has become invoice " + c.invoice))
                    .c_str(),
                0, 0, notice_kind::brief);
  else
    show_alert(alert::error, why.c_str());
}

int nursery_ko_to_nv_setup() {
  static std::atomic<bool> busy{false};  // one at a time in the station: they share its printers
  if (own_code() == marketer) {
    show_alert(alert::plain,
               "Only nurseries make their orders into invoices this way. Type the "
               "order's number on an invoice instead.");
    return 0;
  }
  conversion c;
  c.number = order_at_hand();
  c.address = get::find_exact(T_ORDER, ko::index::number, c.number);
  if (!c.address) {
    show_alert(alert::plain, "File the order first");
    return 0;
  }
  if (busy.exchange(true)) {
    show_alert(alert::plain, "Another order is being converted just now.");
    return 0;
  }
  convert(c);
  busy = false;
  return 0;
}
