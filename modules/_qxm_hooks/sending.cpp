// A sales order that the marketer has filed is bought from the nurseries that its lines name: a purchase
// order and its invoice for each, which goes there with what the nursery must know of items and customer.
//
// The file of an order is in the outbox before the order is filed, and leaves it when it has arrived: so a
// station may be switched off at any moment, and each order arrives once.
#include <atomic>

#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "bills.h"
#include "bookkit/bookkit.h"
#include "bought_orders.h"
#include "faxes.h"
#include "get/common.h"
#include "hooks.h"
#include "key_codes.h"
#include "modules/document/document.h"
#include "modules/document/lines.h"
#include "modules/document/typed.h"
#include "orders.h"
#include "popups.h"
#include "screen/screen.h"
#include "shares/shares.h"
#include "tables/bq.h"
#include "tables/inventory.h"
#include "tables/ko.h"
#include "tables/name.h"
#include "tables/vb.h"
#include "updates.h"

namespace {

// "QX100-01": "100"
std::string order_key(const std::string& number) {
  return file_name_of(without_marketer(number.substr(0, number.rfind('-'))));
}

// What the nursery is owed for the order as it was. Of a purchase order that a clerk has deleted since, the
// invoice still names it.
mlDMA invoice_before(mlDMA order, const std::string& number, mlDMA nursery) {
  if (!order) {
    const mlDMA left = invoice_numbered(number, nursery);
    return occ_value(get::read(T_VB, left).get(), vb::value::order, 1) ? left : 0;
  }
  const std::vector<mlDMA> standing = invoices_of(order);
  return standing.empty() ? 0 : standing[0];
}

// What becomes of it ----------------------------------------------------------------------------------------

// Among the codes of a line (modules/selling/line_codes.cpp).
constexpr char on_purchase_order[] = "1", declined[] = "1,2";

// Each line keeps whether it was bought, from whom, and when. `purchase`: the purchase order; 0: it was
// declined.
void mark_lines(mlDMA order, mlDMA nursery, mlDMA purchase) {
  const record_ptr bought = get::read(T_BQ, purchase);
  all_or_nothing(current_database(), [&] {
    record_ptr r = lock_of(current_database(), T_ORDER, order);
    if (!r) return false;
    const record_ptr before = get::read(T_ORDER, order);
    const order_lines lines = lines_for(sales_order(order), nursery);
    for (std::size_t n = 0; n < lines.from.size(); ++n) {
      if (lines.shares[n] != share::own) continue;
      const int line = lines.from[n];
      char all[100];
      text_copy_max(all, occ_text(r.get(), ko::text::kit_mark, line), sizeof all - 1);
      list_remove_items(all, declined);  // of an earlier answer
      list_add_item(all, sizeof all - 1, purchase ? on_purchase_order : declined);
      occ_put_text2(r.get(), ko::text::kit_mark, line, all);
      occ_put_value(r.get(), ko::value::nursery, line, nursery);
      const int its = static_cast<int>(n) + 1;
      if (occ_value(bought.get(), bq::value::item, its) == occ_value(r.get(), ko::value::item, line))
        occ_put_text2(r.get(), ko::text::column_8, line, occ_text(bought.get(), bq::text::column_8, its));
    }
    return rcwrtd(current_database(), r) && note_shares(current_database(), order, before.get());
  });
}

void tell_why(const std::string& what, const std::string& why) {
  show_alert(alert::error, (what + " has not been filed.\n" + why).c_str());
}

void queue_updates(const sales_order& o, const partner& to, const std::string& number) {
  const std::string folder = company_folder(), key = order_key(number);
  const item_update items = items_of(o.record.get());
  put_into_outbox(folder, to.code, "A" + key + "I.KEL", exchange_bytes(items.file));
  put_into_outbox(folder, to.code, "A" + key + "C.KEL", exchange_bytes(customer_update_of(o.record.get())));
  constexpr std::size_t largest_photo = 32 << 20;
  for (const std::string& photo : items.photos)
    if (const std::string bytes = read_whole(get::global.picture_folder + photo, largest_photo);
        *get::global.picture_folder && !bytes.empty())
      put_into_outbox(folder, to.code, "photo-" + photo, bytes);
}

std::string summary_of(const sales_order& o, const partner& nursery, const order_lines& lines) {
  const auto own = std::ranges::count(lines.shares, share::own);
  return "Order " + o.number + " to " + nursery.name + ", " + std::to_string(own) +
         (own == 1 ? " line" : " lines");
}

// What was answered to an earlier version says nothing about this one.
bool await_answer(const std::string& number, int version) {
  const mlDMA address = get::find_exact(T_BQ, bq::index::number, number);
  record_ptr order = lock_of(current_database(), T_BQ, address);
  if (!order) return false;
  put_number_in(order.get(), bq::text::sent_version, 1, version);
  put_fixed_int(order.get(), bq::fixed::sent, 0);
  put_flags(order.get(), bq::fixed::flags,
            bq::flags::told_unconfirmed | bq::flags::accepted | bq::flags::refused, false);
  return rcwrtd(current_database(), order) != 0;
}

// How the order is bought; null: not from there. `sent_before`: its purchase order, which has kept what the
// nursery was told.
record_ptr ask_to_buy(const sales_order& o, const partner& nursery, mlDMA sent_before) {
  const bool is_standing = !o.text(ko::text::standing).empty();
  const std::string question =
      with_backslashes(nursery.name) + "\nThis order has been sent to this nursery already." +
      (is_standing ? "\nFor another delivery, copy it with Alt+F10." : "") + "\nSend it again?";
  if (sent_before && !ask_yes_no(message::caution, question.c_str())) return nullptr;
  const record_ptr before = get::read(T_BQ, sent_before);
  record_ptr asked(rctmp());
  occ_put_text(asked.get(), send_popup::notes, 0, occ_text(before.get(), bq::text::comments, 0));
  occ_put_text(asked.get(), send_popup::label_text, 0, occ_text(before.get(), bq::text::column_1, 0));
  occ_put_text(asked.get(), send_popup::prints_upc_labels, 0, occ_text(before.get(), bq::text::column_9, 1));
  occ_put_text(asked.get(), send_popup::prints_box_labels, 0, occ_text(before.get(), bq::text::column_9, 2));
  const std::string summary = summary_of(o, nursery, lines_for(o, nursery.address));
  occ_put_text(asked.get(), send_popup::summary, 0, summary.c_str());
  record_ptr answers = ask_in_popup(send_popup::name, std::move(asked));
  const std::string answer = text_in(answers.get(), send_popup::answer);
  return answer == send_popup::sends || answer == send_popup::only_here ? std::move(answers) : nullptr;
}

struct purchase {
  const sales_order& order;
  const partner& nursery;
  std::string number;
  mlDMA filed_before;  // an earlier version of it; 0: none
  const record_buffer* answers;
  former_bill bill;

  bool is_sent() const { return text_in(answers, send_popup::answer) == send_popup::sends; }
  std::string file_name() const { return "B" + order_key(number) + "P.KEL"; }
  std::string path() const { return outbox_path(company_folder(), nursery.code, file_name()); }
};

// In one change with its file in the outbox. False, after a message: both are as they were.
bool file_purchase(purchase& p) {
  const bool sends = p.is_sent();
  const std::string waiting = read_whole(p.path(), largest_exchange_file);  // of the earlier version
  const mlDMA invoice = invoice_before(p.filed_before, p.number, p.nursery.address);
  if (is_edited_elsewhere(current_database(), invoice)) {
    show_alert(alert::error,
               ("Purchase order " + p.number + " stays as it was, since its invoice does.").c_str());
    return false;
  }
  p.bill = bill_before(invoice);
  driven_screen bq("BQ", "bq");
  std::optional<station_turn> nobody_sends_it_yet;
  if (sends) {
    constexpr int patience_ms = 30'000;
    nobody_sends_it_yet.emplace(company_folder(), p.nursery.code, patience_ms);
    queue_updates(p.order, p.nursery, p.number);
  }
  const order_lines lines = lines_for(p.order, p.nursery.address);
  std::string bytes;
  const auto renew = [&] {
    fill_order(bq, p.order, p.number, p.nursery, lines, p.answers);
    if (!sends) return true;
    bytes = exchange_bytes(order_file(bq, p.order, p.number, lines, p.answers));
    if (put_into_outbox(company_folder(), p.nursery.code, p.file_name(), bytes)) return true;
    show_alert(alert::failure, ("The file " + p.file_name() + " can't be written.").c_str());
    return false;
  };
  const auto mark = [&] { return !sends || await_answer(p.number, read_exchange(bytes)->version); };
  if (bq.file(renew, nullptr, mark)) return true;
  if (sends && waiting.empty())
    disk_remove(p.path().c_str());
  else if (sends)
    write_whole(p.path(), waiting);
  tell_why("Purchase order " + p.number, bq.why());
  return false;
}

// While the user is asked, another station may change the order: what is bought then is what it has become.
void buy_from(mlDMA address, mlDMA nursery_name) {
  const partner nursery = partner_at(nursery_name);
  const sales_order asked_about(address);
  if (!asked_about.record) return;
  const mlDMA sent_before = purchase_order_to(nursery_name, asked_about.number);
  const std::string number =
      sent_before ? get::number_of(T_BQ, sent_before) : asked_about.number + "-" + nursery.code;
  const record_ptr answers = ask_to_buy(asked_about, nursery, sent_before);
  if (!answers) return mark_lines(address, nursery_name, 0);

  const sales_order o(address);
  const std::vector<mlDMA> nurseries = o.record ? nurseries_of(o) : std::vector<mlDMA>();
  if (std::ranges::find(nurseries, nursery_name) == nurseries.end()) return;
  purchase p{o, nursery, number, sent_before, answers.get(), {}};
  if (!file_purchase(p)) return;
  const bool sends = p.is_sent();
  if (!sends) disk_remove(p.path().c_str());
  mark_lines(address, nursery_name, get::find_exact(T_BQ, bq::index::number, number));
  if (const std::vector<std::string> phones = faxes_of(get::read(T_NAME, nursery_name).get());
      sends && !phones.empty())
    fax("prt173", number, phones[0], "F" + without_marketer(number));
  std::string why;
  if (!make_bill(number, p.bill, why)) tell_why("The invoice for purchase order " + number, why);
  if (!sends)
    show_alert(alert::plain, "Purchase order and invoice were processed locally");
  else if (send_waiting(nursery))
    show_alert(alert::plain,
               ("Update and order have been sent to " + with_backslashes(nursery.name)).c_str());
}

// Assorted flowers come from wherever the clerk says.
void tell_what_nobody_sends(const sales_order& o) {
  std::string items;
  for (const int line : o.lines)
    if (const record_ptr item = get::read(T_ITEM, o.link(ko::value::item, line));
        item && stands_for_category(item.get()) && !nursery_of(o, line))
      items += (items.empty() ? "" : ", ") + text_in(item.get(), inventory::text::number);
  if (!items.empty())
    show_alert(alert::plain, ("Bought from no nursery: " + with_backslashes(items) +
                              "\nName one on the line, under Nurseries, and file the order once more.")
                                 .c_str());
}

// Whose lines have all gone from the order: he has it still, and is still owed.
void tell_what_is_left(const std::string& order, const std::vector<mlDMA>& nurseries) {
  const std::string begins = order + '-';
  index_cursor orders(current_database(), get::index_in(T_BQ, bq::index::number));
  for (mlDMA at = orders.begins(begins.c_str()).first(); at; at = orders.next()) {
    const record_ptr bought = get::read(T_BQ, at);
    const partner from = partner_at(occ_value(bought.get(), bq::value::vendor, 1));
    const std::string number = text_in(bought.get(), bq::text::number);
    if (purchase_order_to(from.address, order) != at ||
        std::ranges::find(nurseries, from.address) != nurseries.end())
      continue;
    const std::vector<mlDMA> bills = invoices_of(at);
    const std::string its_bill =
        bills.empty() ? ""
                      : " and purchase invoice " + text_in(get::read(T_VB, bills[0]).get(), vb::text::number);
    show_alert(alert::plain,
               ("Purchase order " + with_backslashes(number) + " to " + with_backslashes(from.name) +
                " stands,\nthough nothing of the order comes from there any more.\nIf nothing shall come, "
                "delete it" +
                its_bill + ", and tell the nursery.")
                   .c_str());
  }
}
}

// Another item on the line comes from where that one is grown, unless the clerk has named somebody else. A
// price that he has agreed on with the nursery holds, as the customer's does.
int leave_item() {
  if (!is_in_hand(M_KO)) return stop_funcs();
  const int line = current_pws()->curline;
  const field nursery = labelled("NU");
  const mlDMA former = labelled("IN").link(line);
  if (former && nursery.link(line) == grower_of(former) && !is_typed(nursery, line))
    nursery.put_linked("", 0, line);
  return 0;
}

// A new order may be the copy of another: none of its lines has been bought or shipped.
static void forget_purchases() {
  if (!labelled("@").text().starts_with("Add")) return;
  const field codes = labelled("+-");
  for (int line = codes.lines(); line > 0; --line) {
    char all[100];
    text_copy_max(all, codes.text(line).c_str(), sizeof all - 1);
    list_remove_items(all, declined);
    if (codes.text(line) != all) codes.put(all, line);
  }
  for (const char* label : {"#1", "#2", "#3"}) occ_put_text(0, labelled(label), 0, "");
}

// Another item on a line that was bought hasn't been, nor has the copy of such a line.
static void tell_what_was_bought() {
  const field codes = labelled("+-"), items = labelled("IN"), nurseries = labelled("NU");
  const column times(0, labelled(bought_when));
  for (int line = times.lines(); line > 0; --line) {
    if (times[line].empty() || times[line] == long_ago) continue;
    const mlDMA item = items.link(line), named = nurseries.link(line);
    const record_ptr purchase =
        get::read(T_BQ, purchase_order_to(named ? named : grower_of(item), labelled("KO").text()));
    const column bought(purchase.get(), bq::text::column_8);
    const auto own = std::ranges::find(bought.texts, mark_of(times, line));
    const bool is_bought =
        own != bought.texts.end() &&
        occ_value(purchase.get(), bq::value::item, static_cast<int>(own - bought.texts.begin()) + 1) == item;
    if (is_bought == !!list_shares_item(codes.text(line).c_str(), on_purchase_order)) continue;
    char all[100];
    text_copy_max(all, codes.text(line).c_str(), sizeof all - 1);
    list_remove_items(all, declined);
    if (is_bought) list_add_item(all, sizeof all - 1, on_purchase_order);
    codes.put(all, line);
  }
}

// Its nurseries know the order by its number: under another one all would be bought once more.
static bool keeps_number() {
  const auto* order = static_cast<const document_block*>(current_pws()->module_blocks[M_KO]);
  const std::string known = get::number_of(T_ORDER, order ? order->doc_address : 0);
  if (known.empty() || get::same_text(known, labelled("KO").text())) return true;
  index_cursor purchases(current_database(), get::index_in(T_BQ, bq::index::number));
  if (!purchases.begins((known + '-').c_str()).first()) return true;
  labelled("KO").put(known);
  redisplay();
  show_alert(alert::plain, ("Order " + with_backslashes(known) +
                            " has been bought from nurseries under this number, and keeps it.")
                               .c_str());
  return false;
}

// Stand before and behind the filing of a sales order, which leaves its number. One that is merely shown has
// left it there already, and is sent again, but for one that is only copied.
int before_filing() {
  constexpr int copy = key::alt_f1 + 9;
  if (!keeps_number()) return stop_funcs();
  forget_purchases();
  tell_what_was_bought();
  PWS* const task = current_pws();
  if (!labelled("@").text().starts_with("Select") || task->last_key == copy) *task->filed_number[0] = 0;
  return 0;
}

// Orders may be entered at one workstation and sent from another: whoever does so is told once.
static void tell_who_sends(const sales_order& o) {
  static std::atomic_flag is_told;
  if (own_code() != marketer || nurseries_of(o).empty() || is_told.test_and_set()) return;
  show_alert(alert::plain,
             "This workstation sends no orders to nurseries. Those with QX in their name do:\n"
             "see \"This workstation\" in the menu.");
}

int nursery_bq_setup() {
  const bool refused = labelled("@").text().starts_with("Change");
  const std::string number = refused ? "" : current_pws()->filed_number[0];
  if (number.empty()) return 0;
  const mlDMA address = get::find_exact(T_ORDER, ko::index::number, number);
  const sales_order order(address);
  if (!order.record) return 0;
  if (!station_is(station_kind::marketer)) {
    tell_who_sends(order);
    return 0;
  }
  const station_turn turn(company_folder(), "buying for " + number, 0);  // else it would be bought twice
  if (!turn) {
    show_alert(alert::plain, ("Another station is sending order " + with_backslashes(number) +
                              " to the nurseries just now.\nFile it once more when that is done.")
                                 .c_str());
    return 0;
  }
  offer_copies(number, order.customer);
  const std::vector<mlDMA> nurseries = nurseries_of(order);
  for (const mlDMA nursery : nurseries) buy_from(address, nursery);
  tell_what_nobody_sends(sales_order(address));
  tell_what_is_left(order.number, nurseries);
  return 0;
}

// The order goes, and what was bought for it stays.
int delete_order() {
  const std::string number = labelled("KO").text();
  call_export("ko", "delet", "");
  if (station_is(station_kind::marketer) && !number.empty() &&
      !get::find_exact(T_ORDER, ko::index::number, number))
    tell_what_is_left(number, {});
  return 0;
}
