// A nursery's sales order becomes an invoice, with all that goes along: bill of lading, the building of its
// bouquets, recipes, labels. Which of these, the user says first. One invoice stands for each order.
#include <ranges>

#include "alerts/alerts.h"
#include "alerts/choices.h"
#include "alerts/texts.h"
#include "bookkit/bookkit.h"
#include "conversion.h"
#include "exports.h"
#include "hooks.h"
#include "keyin/keyin.h"
#include "labels.h"
#include "modules/document/finding.h"
#include "modules/document/movers.h"
#include "modules/document/payments.h"
#include "modules/selling/credits.h"
#include "modules/selling/orders.h"
#include "modules/selling/selling.h"
#include "partners.h"
#include "tables/name.h"

namespace {

// What is to be made ----------------------------------------------------------------------------------------

// The ship-to, the customer or the company says which label is used: "BOX LABEL=BOX".
std::string label_of(const order_conversion& c, std::initializer_list<const char*> keywords,
                     const char* setting) {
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
void add_made(order_conversion& c, const record_buffer* item, amount quantity, const std::string& theirs,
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

void read_order(order_conversion& c) {
  c.order = get::read(T_ORDER, c.address);
  const record_buffer* r = c.order.get();
  if (!r) return;
  c.items.clear();
  c.cases.clear();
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

// The invoice -----------------------------------------------------------------------------------------------

record_ptr last_standing(const order_conversion& c) {
  for (const delivery& d : std::views::reverse(c.deliveries))
    if (record_ptr r = if_standing(c, sale_numbered(d.invoice))) return r;
  return nullptr;
}

// That of the order which stands; of a standing order, the last one. Mostly the customer's number leads
// there; he may have given none.
record_ptr standing_invoice(order_conversion& c) {
  const auto look_at = [&](mlDMA invoice) {
    if (!c.is_standing() && last_standing(c)) return;
    if (const record_ptr r = get::read(T_INVOICE, invoice); is_invoice_of(c, r.get()))
      c.deliveries.insert(
          {day_posted(r.get()), number_in(r.get(), nv::text::arrived), text_in(r.get(), nv::text::number)});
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

// What only its credit memos have taken off it, nobody has paid.
bool is_paid(const record_buffer* invoice) {
  return occ_count_values(invoice, nv::value::receipts) ||
         fixed_int(invoice, nv::fixed::paid) != paid_by_others(invoice);
}

void leave_out_others(driven_screen& nv, const order_conversion& c) {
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
bool has_nothing_of_ours(const order_conversion& c) {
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
bool is_another_delivery(const order_conversion& c, const record_buffer* before) {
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
void part_from_last_delivery(order_conversion& c, record_ptr& before) {
  const int day = day_posted(before.get());
  const bool is_another = is_another_delivery(c, before.get()),
             is_prepared = !c.wants(make_anew) && day != today();
  if (!is_another && !is_prepared) c.built_for = text_in(before.get(), nv::text::number);
  if (is_another || (is_prepared && !c.needs_invoice())) before.reset();
}

// Before anything is made. "": it can be.
std::string why_not(order_conversion& c) {
  record_ptr before = standing_invoice(c);
  if (before && c.is_standing()) part_from_last_delivery(c, before);
  if (!before)
    return has_nothing_of_ours(c)
               ? "There is nothing of ours to invoice on order " + with_backslashes(c.number) + "."
               : "";
  c.invoice = text_in(before.get(), nv::text::number);
  if (!c.is_standing()) c.built_for = c.invoice;
  c.was_billed = true;
  if (!c.wants(make_anew)) return "";
  if (is_paid(before.get())) return "Invoice " + c.invoice + " has been paid, and stays as it is.";
  // Else the customer would get back what he isn't charged with.
  return has_nothing_of_ours(c) && !memos_on(before.get()).empty()
             ? "Invoice " + c.invoice + " stays, though the order is cancelled: void its credit memo first."
             : "";
}

// A clerk has perhaps agreed on another price since. Making the invoice anew would lose that unasked.
void spare_corrections(const order_conversion& c) {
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

bool fill_invoice(driven_screen& nv, order_conversion& c) {
  if (!c.date.empty()) nv.put("DT", c.date);
  if (!nv.put("NM", c.customer)) return false;  // he may be on hold
  nv.put("KO", c.number);
  leave_out_others(nv, c);
  c.ships_less = lacks_goods(nv);
  if (nv.text("TR").empty()) nv.put("TR", "NET 30");
  return true;
}

// What is built must be what the invoice has taken over.
std::string lines_in(const record_buffer* order) {
  return std::string(occ_text(order, ko::text::ordered, 0)) + '|' + occ_text(order, ko::text::description, 0);
}

// The invoice and what is built for it are one change. One that stands is made anew under its number, and the
// bouquets while no invoice has sold them: the new one bears the whole cost of what it sells. "": done.
std::string make_invoice(order_conversion& c) {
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
    read_order(c);  // somebody may have changed it while a question stood there
    const std::string lines = lines_in(c.order.get());
    std::string why = !c.order ? "It has been deleted." : c.wants(build) ? build_all(c, ic) : "";
    if (why.empty() && !fill_invoice(nv, c)) return false;
    if (why.empty() && lines_in(get::read(T_ORDER, c.address).get()) != lines)
      why = "Somebody has changed the order just now. Please convert it again.";
    if (!why.empty()) show_alert(alert::error, why.c_str());  // the invoice's screen hears it
    return why.empty();
  };
  const auto keep = [&] {
    return goes_with(c, nv.number) &&
           (!c.was_billed || (keep_scans(before.get(), invoice_of(c)) && apply_memos(memos, invoice_of(c))));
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
std::string void_invoice(const order_conversion& c) {
  driven_screen nv("NV", invoice_module());
  nv.put("NV", c.invoice);
  if (!nv.remove('V')) return "Invoice " + c.invoice + " stays, though the order is cancelled.\n" + nv.why();
  if (!c.wants(build)) return "";
  driven_screen ic("IC", "jn");
  return take_apart(c, ic);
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

static void convert(order_conversion& c) {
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
  read_order(c);  // a change may have arrived while the popup stood there
  std::string why = c.order ? why_not(c) : "It has been deleted.";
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
  order_conversion c;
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
