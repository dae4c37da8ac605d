// A nursery tells the marketer what it has shipped, and he notes it on his orders, like its answers.
#include <map>

#include "alerts/alerts.h"
#include "alerts/choices.h"
#include "alerts/texts.h"
#include "arriving.h"
#include "bookkit/bookkit.h"
#include "get/common.h"
#include "hooks.h"
#include "keyin/keyin.h"
#include "modules/document/fields.h"
#include "modules/selling/orders.h"
#include "orders.h"
#include "rightskit/rightskit.h"
#include "screen/forms.h"
#include "tables/bq.h"
#include "tables/ko.h"
#include "tables/name.h"

namespace {

namespace confirmation {
// Field numbers in the record of a shipping message. ship_con_file writes by them and
// take_confirmations reads by them, so a change here must reach both ends. Occurrence n of all
// four fields belongs to the same order.
constexpr int order = 4, texts[] = {11, 12, 13};
}
// Runs parallel to order_texts and confirmation::texts: what is typed under T1 travels in field 11
// and ends in column_1 of the marketer's order line. All three lists must keep the same order and
// length.
constexpr const char* text_labels[] = {"T1", "T2", "T3"};
constexpr int order_texts[] = {ko::text::column_1, ko::text::column_2, ko::text::column_3};

bool is_marketers(const std::string& search_name) { return get::upper(search_name).starts_with(marketer); }

// Beside what the user reads, the line keeps what ship_con_file needs later: the order's address
// as the link of KO, and the customer's search names under WHO, by which it knows the marketer's
// orders.
void show_order_line(const record_buffer* order, int line) {
  const record_ptr customer = get::read(T_NAME, occ_value(order, ko::value::customer, 1)),
                   ship_to = get::read(T_NAME, occ_value(order, ko::value::ship_to, 1));
  labelled("KO").put_linked(text_in(order, ko::text::number), head_of(order)->address, line);
  char date[12] = "";
  labelled("DT").put(date_day_to_mmddyyyy(day_in(order, ko::fixed::date), date), line);
  labelled("GT").put_number(total_of(order).total, line);
  labelled("NM").put(text_in(customer.get(), name::text::name), line);
  labelled("WHO").put(text_in(customer.get(), name::text::search_names), line);
  labelled("ST").put(text_in(ship_to.get(), name::text::name), line);
}

bool is_ticked(int line) { return get::upper(labelled("X").text(line)).starts_with('X'); }

// Orders that aren't ticked stay open, and what is told of them would be lost. False: one has the cursor.
bool are_told_ones_ticked() {
  // Stops at the first line that has a text but no tick. A line with neither is simply an order
  // left open.
  for (int line = 1; line <= labelled("KO").lines(); ++line) {
    if (is_ticked(line) ||
        std::ranges::all_of(text_labels, [=](const char* label) { return labelled(label).empty(line); }))
      continue;
    labelled("X").go(line);
    show_alert(alert::plain, ("Order " + with_backslashes(labelled("KO").text(line)) +
                              " isn't ticked.\nTick it to confirm it, or empty what stands behind it.")
                                 .c_str());
    return false;
  }
  return true;
}
}

// All that stand open, so that each can be marked in its line: the marketer's first, since he waits to be
// told. Of the nursery's own customers there may be more than the list holds.
int ship_con_setup() {
  if (!user_has_right(area::sales, right_to::sales_orders, may::open)) return popscreen();
  if (own_code() == marketer) {
    show_alert(
        alert::plain,
        "Only nurseries confirm shipments.\nWhat they have shipped stands on your orders, under Shipping.");
    return popscreen();
  }
  // One of these flags is enough to keep an order off the list.
  constexpr int done = ko::flags::shipping_confirmed | ko::flags::voided | ko::flags::quoted;
  constexpr std::size_t most_lines = 500;
  std::vector<mlDMA> open, others;
  // Spares reading the customer's name record again for each further order of his.
  std::map<mlDMA, bool> is_told;  // by customer
  index_cursor orders(current_database(), get::index_in(T_ORDER, ko::index::number));
  for (mlDMA at = orders.all().first(); at; at = orders.next()) {
    const record_ptr order = get::read(T_ORDER, at);
    if (!order || fixed_int(order.get(), ko::fixed::flags) & done) continue;
    const mlDMA customer = occ_value(order.get(), ko::value::customer, 1);
    if (!is_told.contains(customer))
      is_told[customer] = is_marketers(text_in(get::read(T_NAME, customer).get(), name::text::search_names));
    (is_told[customer] ? open : others).push_back(at);
  }
  open.insert(open.end(), others.begin(), others.end());
  // Cuts from the end, so the nursery's own customers drop out first: of 30 orders of the marketer
  // and 900 others, 470 of the others are shown. The minimum keeps a shorter list from being
  // filled up with zero addresses.
  open.resize(std::min(open.size(), most_lines));
  int line = 0;
  for (const mlDMA at : open) show_order_line(get::read(T_ORDER, at).get(), ++line);
  return 0;
}

// The marks and the message to the marketer belong together: it is in the outbox before the orders are
// marked.
int ship_con_file() {
  if (!are_told_ones_ticked()) return 0;
  exchange_file file{exchange_kind::shipped};
  std::vector<mlDMA> marked;
  int sent = 0;
  for (int line = 1; line <= labelled("KO").lines(); ++line) {
    if (!is_ticked(line)) continue;
    const mlDMA order = labelled("KO").link(line);
    if (!get::read(T_ORDER, order)) continue;  // it has been deleted since
    marked.push_back(order);
    // An order of another customer is marked as shipped here, but nobody is sent word of it.
    if (!is_marketers(labelled("WHO").text(line))) continue;
    file.record.put(confirmation::order, ++sent, labelled("KO").text(line));
    for (int n = 0; n < 3; ++n)
      file.record.put(confirmation::texts[n], sent, labelled(text_labels[n]).text(line));
  }
  if (marked.empty()) {
    show_alert(alert::plain, "Please tick the orders that have been shipped.");
    return 0;
  }
  // The marketer's name record is needed only if there is something to tell him; otherwise a
  // nursery without one can still confirm its own orders.
  const partner to = partner_at(sent ? find_marketer() : 0);
  if (sent && !to.address) {
    show_alert(alert::plain,
               "Desmotek name record not found.\nAdd it now, with correct FTP address,\n"
               "login and password in the email field.");
    return 0;
  }
  const std::string name = timed_name('C');
  if (sent && !put_into_outbox(company_folder(), to.code, name, exchange_bytes(file))) {
    show_alert(alert::failure, ("The file " + name + " can't be written.").c_str());
    return 0;
  }
  const bool confirmed = all_or_nothing(current_database(), [&] {
    for (const mlDMA address : marked) {
      record_ptr order = lock_of(current_database(), T_ORDER, address);
      // No lock though the record is there: the whole change is given up, with the marks already
      // made. An order that has vanished meanwhile is passed over instead.
      if (!order && get::read(T_ORDER, address)) return false;
      if (!order) continue;
      put_flags(order.get(), ko::fixed::flags, ko::flags::shipping_confirmed, true);
      if (!rcwrtd(current_database(), order)) return false;
    }
    return true;
  });
  if (!confirmed) {
    // Otherwise the marketer would hear of shipments that the orders here don't show as confirmed.
    if (sent) disk_remove(outbox_path(company_folder(), to.code, name).c_str());
    return 0;
  }
  if (sent) send_waiting(to);
  return popscreen();
}

int ship_con_quit() {
  // The four columns that the user fills. If all are empty, the screen closes without a question.
  const bool typed = std::ranges::any_of(std::array{"X", "T1", "T2", "T3"},
                                         [](const char* label) { return labelled(label).lines() > 0; });
  return popscreen_if(!typed ||
                      ask_yes_no(message::caution | message::loses_work, "Abandon your changes") == 1);
}

// At the marketer -------------------------------------------------------------------------------------------

namespace {

// "QX100-01" is the marketer's order QX100, as the nursery 01 got it. Either may have a dash of its own.
struct shipped_order {
  mlDMA order = 0, nursery = 0;
};
// Tries each dash from the left until both sides are known. "A-7-01" is first taken as order "A"
// from "7-01", then as "A-7" from "01". Where the purchase order is found, its vendor counts and
// the code behind the dash isn't looked up. Both addresses are 0 if nothing fits.
shipped_order find_shipped(const std::string& number) {
  const record_ptr bought = get::read(T_BQ, get::find_exact(T_BQ, bq::index::number, number));
  const mlDMA vendor = occ_value(bought.get(), bq::value::vendor, 1);  // who may have another code by now
  for (std::size_t dash = number.find('-'); dash != number.npos; dash = number.find('-', dash + 1)) {
    const shipped_order found{get::find_exact(T_ORDER, ko::index::number, number.substr(0, dash)),
                              vendor ? vendor : find_name(number.substr(dash + 1))};
    if (found.order && found.nursery) return found;
  }
  return {};
}

}

// Null with is_busy set means that another holds the record, so the caller can try later; null
// without it means that there is none to lock.
record_ptr lock_if_free(table_slot table, mlDMA address, bool& is_busy) {
  const flag_scope no_waiting(current_pws(), flag::lock_test_only);
  record_ptr r = lock_of(current_database(), table, address);
  // The flag is taken first, even when the lock succeeded, so that it isn't left for a later call.
  is_busy = current_pws()->take(flag::lock_test_failed) && !r;
  return r;
}

// If one order is busy, none of the message is noted and it waits as a whole; taking it again just
// writes the same texts. Orders that can't be found are skipped and don't hold up the rest.
outcome take_confirmations(const exchange_record& r) {
  bool is_busy = false;
  const bool noted = all_or_nothing(current_database(), [&] {
    for (int n = 1; !r.text(confirmation::order, n).empty(); ++n) {
      const auto [address, nursery] = find_shipped(r.text(confirmation::order, n));
      record_ptr order = lock_if_free(T_ORDER, address, is_busy);
      if (is_busy) return false;
      if (!order) continue;
      bool changed = false;
      for (int line = occ_count_values(order.get(), ko::value::item); line > 0; --line) {
        // The nursery is never 0 for an order that was found, so lines that name no nursery don't
        // match by accident.
        if (occ_value(order.get(), ko::value::nursery, line) != nursery &&
            occ_value(order.get(), ko::value::second_nursery, line) != nursery)
          continue;
        for (int t = 0; t < 3; ++t)
          occ_put_text2(order.get(), order_texts[t], line, r.text(confirmation::texts[t], n).c_str());
        changed = true;
      }
      // An order without a line from this nursery is left unwritten.
      if (changed && !rcwrtd(current_database(), order)) return false;
    }
    return true;
  });
  return noted ? outcome::done : is_busy ? outcome::waits : outcome::refused;
}

bool send_answer(const std::string& order, char answer, std::uint8_t version) {
  const partner to = partner_at(find_marketer());
  exchange_file file{exchange_kind::answer};
  file.order = order;
  file.answer = answer;
  file.version = version;
  return to.address && send_to(to, file_name_of(without_marketer(order)) + ".KEL", file);
}

outcome take_answer(const exchange_file& f) {
  // Acceptance and refusal clear each other, so the later answer counts; the other letters add
  // their flag and leave the rest. The entry with letter 0 must stay last, since the search below
  // ends there.
  constexpr struct {
    char letter;
    std::int64_t set, clear;
  } answers[] = {{'A', bq::flags::accepted, bq::flags::refused},
                 {'C', bq::flags::answer_b, 0},
                 {'D', bq::flags::answer_c, 0},
                 {'S', bq::flags::answer_d, 0},
                 {0, bq::flags::refused, bq::flags::accepted}};  // any other
  bool is_busy = false;
  record_ptr order = lock_if_free(T_BQ, get::find_exact(T_BQ, bq::index::number, f.order), is_busy);
  if (is_busy) return outcome::waits;
  if (!order) {
    show_alert(alert::plain,
               ("Can't find BQ #" + with_backslashes(f.order) + " to mark it as confirmed.").c_str());
    return outcome::refused;
  }
  const amount sent = number_in(order.get(), bq::text::sent_version);
  // An answer to version 2 is dropped once version 3 has been sent, and counts as done so that it
  // doesn't come up again. If either side has no version, the answer is taken as it is.
  if (f.version && sent && f.version != sent) return outcome::done;  // the order has changed since
  const auto* a = answers;
  while (a->letter && a->letter != f.answer) ++a;
  const std::int64_t flags = fixed_int(order.get(), bq::fixed::flags);
  const std::string vendor = partner_at(occ_value(order.get(), bq::value::vendor, 1)).name;
  put_fixed_int(order.get(), bq::fixed::flags, (flags & ~a->clear) | a->set);
  rcwrtd(current_database(), order);
  if (!a->letter)
    show_alert(alert::plain,
               ("BQ #" + with_backslashes(f.order) + " was refused by " + with_backslashes(vendor)).c_str());
  return outcome::done;
}
