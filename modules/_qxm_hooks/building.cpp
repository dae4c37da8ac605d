// Bouquets, and the boxes that they go into, are built of their components.
#include <map>
#include <ranges>

#include "alerts/alerts.h"
#include "alerts/choices.h"
#include "alerts/texts.h"
#include "bookkit/bookkit.h"
#include "conversion.h"
#include "dataset/dataset.h"
#include "hooks.h"
#include "partners.h"
#include "tables/jn.h"
#include "tables/tj.h"

// The comment of an entry that builds something: "Built: SUNRISE for 2001, invoice 1002"
constexpr char built[] = "Built: ", for_invoice[] = ", invoice ";

// One entry takes the components out and brings the item in. `number` and `date` are those of the entry; "":
// the next number, today.
static std::string build_item(driven_screen& ic, const std::string& code, amount quantity,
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
static std::string lacking_components(const record_buffer* item, amount count) {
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

bool is_invoice_of(const order_conversion& c, const record_buffer* invoice) {
  return invoice && occ_value(invoice, nv::value::order, 1) == c.address;
}

record_ptr if_standing(const order_conversion& c, mlDMA invoice) {
  record_ptr r = get::read(T_INVOICE, invoice);
  const bool stands =
      is_invoice_of(c, r.get()) && !(fixed_int(r.get(), nv::fixed::flags) & nv::flags::voided);
  return stands ? std::move(r) : nullptr;
}

// The number of the invoice that an entry names. "": none
static std::string named_by(const record_buffer* entry) {
  const std::string comment = text_in(entry, jn::text::comment);
  const std::size_t at = comment.rfind(for_invoice);
  return at == comment.npos ? "" : comment.substr(at + std::strlen(for_invoice));
}

// The number of the invoice with which it went. What names none went with the next one that was filed. An
// invoice that isn't found is that next one, under another number, where no entry names that; else it was
// deleted. "": the entry was prepared, and waits for the next delivery.
static std::string went_with(const order_conversion& c, const record_buffer* entry,
                             const std::set<std::string>& all_named) {
  const std::string named = named_by(entry);
  if (!named.empty() && (named == c.built_for || sale_numbered(named))) return named;
  const auto next = c.deliveries.lower_bound({day_posted(entry), number_in(entry, jn::text::arrived), ""});
  if (next == c.deliveries.end() || (!named.empty() && all_named.contains(next->invoice))) return named;
  return next->invoice;
}

static bool is_voided(const record_buffer* entry) {
  return fixed_int(entry, jn::fixed::flags) & jn::flags::voided;
}

// What conversions have built for an order: the entries 2001-1, 2001-2 and so on.
static std::vector<record_ptr> entries_for(const std::string& order) {
  const std::string begins = order + '-';
  std::vector<record_ptr> all;
  index_cursor entries(current_database(), jn::table, jn::index::number);
  for (mlDMA at = entries.begins(begins.c_str()).first(); at; at = entries.next()) {
    record_ptr entry = get::read(T_JN, at);
    const std::string number = text_in(entry.get(), jn::text::number);
    if (number.find_first_not_of("0123456789", begins.size()) == number.npos &&
        text_in(entry.get(), jn::text::comment).starts_with(built))
      all.push_back(std::move(entry));
  }
  std::ranges::sort(all, {}, [](const record_ptr& entry) {
    const std::string number = text_in(entry.get(), jn::text::number);
    return std::pair(number.size(), number);
  });
  return all;
}

// What stands in the stock only for the invoice that is made anew, or for one that is void or deleted.
struct built_entry {
  std::string number, invoice;
};
static std::vector<built_entry> built_before(const order_conversion& c) {
  const std::vector<record_ptr> all = entries_for(c.number);
  std::set<std::string> all_named;
  for (const record_ptr& entry : all) all_named.insert(named_by(entry.get()));
  std::vector<built_entry> found;
  for (const record_ptr& entry : all) {
    const std::string invoice = went_with(c, entry.get(), all_named);
    if (!is_voided(entry.get()) &&
        (invoice == c.built_for || (!invoice.empty() && !if_standing(c, sale_numbered(invoice)))))
      found.push_back({text_in(entry.get(), jn::text::number), invoice});
  }
  return found;
}

// The order may have changed since, so that nothing of it is built any more. Cases go before the bouquets in
// them. The entries of a void invoice are voided with it: it may count again (build_again).
std::string take_apart(const order_conversion& c, driven_screen& ic) {
  for (const built_entry& entry : std::views::reverse(built_before(c))) {
    ic.put("NO", entry.number);
    if (!ic.remove(sale_numbered(entry.invoice) ? 'V' : 'D'))
      return "The earlier entry " + entry.number + " stays.\n" + ic.why();
  }
  return "";
}

static std::string build_again(const std::string& order, const std::string& invoice) {
  std::vector<record_ptr> entries = entries_for(order);
  std::erase_if(entries, [&](const record_ptr& entry) {
    return !is_voided(entry.get()) || named_by(entry.get()) != invoice;
  });
  if (entries.empty()) return "";
  driven_screen ic("IC", "jn");
  for (const record_ptr& entry : entries) {
    const std::string number = text_in(entry.get(), jn::text::number);
    ic.put("NO", number);
    if (!ic.remove('U')) return "Inventory change " + number + " is still void.\n" + ic.why();
  }
  return "";
}

// By item, what stays built for other invoices of the order. Each delivery of a standing order has its own.
static std::map<std::string, amount> built_for_others(const order_conversion& c) {
  std::map<std::string, amount> built;
  if (c.is_standing()) return built;
  for (const record_ptr& entry : entries_for(c.number)) {
    const int made = occ_count_values(entry.get(), jn::value::item);  // on the last line
    if (!is_voided(entry.get()))
      built[get::number_of(T_ITEM, occ_value(entry.get(), jn::value::item, made))] +=
          quantity_of(occ_text(entry.get(), jn::text::quantity, made));
  }
  return built;
}

std::string build_all(const order_conversion& c, driven_screen& ic) {
  if (const std::string why = take_apart(c, ic); !why.empty()) return why;
  std::map<std::string, amount> others = built_for_others(c);
  const std::string reference = c.number + (c.built_for.empty() ? "" : for_invoice + c.built_for);
  int n = 0;
  for (const auto* all : {&c.items, &c.cases})
    for (const made_item& item : *all) {
      const amount is_there = std::min(others[item.code], item.quantity), quantity = item.quantity - is_there;
      others[item.code] -= is_there;
      if (!item.has_recipe || quantity <= 0) continue;
      std::string number;
      do number = c.number + "-" + std::to_string(++n);
      while (get::find_exact(T_JN, jn::index::number, number));  // somebody's own entry
      if (const std::string why = build_item(ic, item.code, quantity, reference, number, c.date);
          !why.empty())
        return "The bouquets have not been built.\n" + why;
    }
  return "";
}

bool goes_with(const order_conversion& c, const std::string& invoice) {
  for (const built_entry& of_it : built_before(c)) {
    record_ptr entry =
        lock_of(current_database(), T_JN, get::find_exact(T_JN, jn::index::number, of_it.number));
    if (!entry) return false;
    const std::string comment = text_in(entry.get(), jn::text::comment);
    occ_put_text(entry.get(), jn::text::comment, 0,
                 (comment.substr(0, comment.rfind(for_invoice)) + for_invoice + invoice).c_str());
    if (!rcwrtd(current_database(), entry)) return false;
  }
  return true;
}

// Whatever has been taken apart since an invoice was voided is built again when it counts again.
int delete_invoice() {
  const std::string invoice = labelled("NV").text(), order = labelled("KO").text();
  call_export("_blnv", "delet", "");
  if (order.empty() || entries_for(order).empty()) return 0;
  constexpr int patience_ms = 3000;
  const station_turn turn(company_folder(), "order " + order, patience_ms);  // it may be taken apart just now
  const record_ptr now = get::read(T_INVOICE, sale_numbered(invoice));
  if (!now || fixed_int(now.get(), nv::fixed::flags) & nv::flags::voided) return 0;
  if (const std::string why = build_again(order, invoice); !why.empty())
    show_alert(alert::error, ("Invoice " + with_backslashes(invoice) +
                              " counts again, but not all that was built for it.\n" + why)
                                 .c_str());
  return 0;
}

int build_inventory() {
  const std::string item = labelled("ITEM").text();
  const amount count = std::atoll(labelled("COUNT").text().c_str());
  if (count <= 0) {
    show_alert(alert::plain, count ? "What was built by mistake is taken back under Inventory changes:\n"
                                     "delete its entry there."
                                   : "How many?");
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
