// The list from which a line gets its serial numbers, lots or locations, and the screen "NVSERIAL", on which
// they are scanned instead.
#include <map>
#include <set>
#include <utility>
#include "get/row_list.h"
#include "keyin/keyin.h"
#include "life.h"
#include "lines.h"
#include "modules/document/serial_numbers.h"
#include "postings/parted.h"
#include "printers/printers.h"
#include "screen/screen.h"
#include "tables/inventory.h"
#include "tables/inventoryaux.h"
#include "tables/nv.h"

struct offer {
  mlDMA mark;
  amount quantity;  // that it can give; 0: as much as is wanted
  std::string number;
};

// What the screen "NVSERIAL" is opened for, and what it gives back.
struct scan_sheet {
  int line;
  amount wanted;
  const std::vector<offer>& offers;
  std::vector<offer> taken = {};
};

namespace {

constexpr int flags_segment = 2, quantity_segment = 3;  // of the index by item
constexpr mlDMA scan_row = 1;  // the list's last; no record lies there

// A service shop sells the work on its customers' own tools, and counts them down.
bool is_service() { return get::global.option_flags & option_bit::serial_service; }

bool is_on_other_line(const nv_block& m, mlDMA item, mlDMA mark, int own_line) {
  for (int line = 1, last = last_line(m); line <= last; ++line) {
    if (line == own_line || m.at.item.link(line) != item) continue;
    const marks of = marks_of(m, line);
    if (mark == (of.serial ? of.serial : of.lot)) return true;
  }
  return false;
}

// What has to be picked: no more than is shipped.
amount wanted_quantity(const nv_block& m, int line) {
  const bool is_typed_first = build.by_box && !m.at_till && m.at.shipped.empty(line);
  return (is_typed_first ? m.at.ordered : m.at.shipped).quantity(line);
}

bool comes_back(const nv_block& m, int line) { return m.credit_memo_terms || wanted_quantity(m, line) < 0; }

// Of an item on the credited invoice.
std::set<mlDMA> sold_marks(const nv_block& m, mlDMA item) {
  const record_ptr sale = is_service() ? nullptr : credited_sale(m);
  std::set<mlDMA> sold;
  for (int n = occ_count_values(sale.get(), nv::value::item); n > 0; --n) {
    if (occ_value(sale.get(), nv::value::item, n) != item) continue;
    for (const int value : {nv::value::serial, nv::value::lot})
      if (const mlDMA mark = occ_value(sale.get(), value, n)) sold.insert(mark);
  }
  return sold;
}

// The key tells: the many that were sold long ago aren't read.
bool is_at_hand(const nv_block& m, const key_run& of_item) {
  constexpr int customer_segment = 4;
  const std::uint64_t flags = of_item.number(flags_segment);
  if (flags & inventoryaux::flags::dormant) return false;
  if (is_service()) return of_item.number(customer_segment) == m.at.customer.link();
  return static_cast<std::int32_t>(of_item.number(quantity_segment)) > 0 ||
         flags & inventoryaux::flags::location;
}

// Any lot may come back, also an empty one, but only a serial number that is gone.
bool may_come_back(const key_run& of_item) {
  const std::uint64_t flags = of_item.number(flags_segment);
  return flags & inventoryaux::flags::serial
             ? static_cast<std::int32_t>(of_item.number(quantity_segment)) <= 0
             : !(flags & inventoryaux::flags::dormant);
}

bool may_be_sold(const nv_block& m, record_buffer* r) {
  using fixed = inventoryaux::fixed;
  const auto last_day = std::max(fixed_int(r, fixed::sold_until), fixed_int(r, fixed::sold_until_2));
  const std::uint16_t ships = m.own.ship_date.day() ? m.own.ship_date.day() : m.at.date.day();
  return !last_day || last_day >= ships;
}

// What the stored version has taken of the item is there for the new one.
std::map<mlDMA, amount> marks_taken_already(const nv_block& m, mlDMA item) {
  std::map<mlDMA, amount> taken;
  for (int n = occ_count_values(m.working_record, nv::value::item); n > 0; --n) {
    if (occ_value(m.working_record, nv::value::item, n) != item) continue;
    for (const int value : {nv::value::serial, nv::value::lot, nv::value::location})
      if (const mlDMA mark = occ_value(m.working_record, value, n))
        taken[mark] = taken_already(m, value, mark);
  }
  return taken;
}

// False: the item has none at all.
bool list_offers(const nv_block& m, int line, get::row_list& list, std::vector<offer>& offers) {
  const mlDMA item = m.at.item.link(line);
  const bool returned = comes_back(m, line) && !is_service();
  const std::set<mlDMA> sold = sold_marks(m, item);
  std::map<mlDMA, amount> taken;
  if (!returned && !is_service()) taken = marks_taken_already(m, item);
  const auto is_offered = [&](const key_run& run, mlDMA mark) {
    if (!sold.empty()) return sold.contains(mark);
    return returned ? may_come_back(run) : is_at_hand(m, run) || taken[mark] > 0;
  };
  std::multimap<std::string, mlDMA> by_number;
  bool has_any = false;
  for (key_run run(T_AUX, inventoryaux::index::item, item); const mlDMA mark = run.next(); has_any = true)
    if (is_offered(run, mark)) by_number.emplace(get::number_of(T_AUX, mark), mark);
  for (const auto& [number, mark] : by_number) {
    const record_ptr r = get::read(T_AUX, mark);
    if (!r || !(returned || may_be_sold(m, r.get())) || is_on_other_line(m, item, mark, line)) continue;
    const amount quantity = mark_count(r.get()) * (is_service() ? -1 : 1) + taken[mark];
    const auto made = static_cast<std::uint16_t>(fixed_int(r.get(), inventoryaux::fixed::made));
    char day[12] = "";
    list.add(mark, {"", number, quantity ? quantity_text(quantity) : "",
                    made ? get::pictured("' /  /   '", date_day_to_mmddyyyy(made, day)) : ""});
    const bool is_serial = fixed_int(r.get(), inventoryaux::fixed::flags) & inventoryaux::flags::serial;
    offers.push_back({mark, is_serial ? quantity_one : std::max<amount>(quantity, 0), number});
  }
  if (!offers.empty() && !m.at_till) list.add(scan_row, {"", "Scan or type them..."});
  return has_any;
}

std::string item_in_words(const sale_fields& at, record_buffer* invoice, int line) {
  return (at.item.in(invoice).text(line) + " - " + at.description.in(invoice).text(line)).substr(0, 45);
}

std::vector<offer> let_scan(nv_block& m, int line, const std::vector<offer>& offers) {
  scan_sheet sheet{line, wanted_quantity(m, line), offers};
  PWS* task = current_pws();
  const std::uint16_t event = task->reqevent;  // by which the item's field is being left
  m.scanning = &sheet;
  screen(opened::by_name | opened::waits, 1, 0, "NVSERIAL");
  m.scanning = nullptr;
  task->reqevent = event;
  return sheet.taken;
}

// Each mark that is set or taken away ends the list; it opens again with what is still to be chosen.
std::vector<offer> let_choose(nv_block& m, int line, get::row_list& list, const std::vector<offer>& offers) {
  pick_list& shown = current_pws()->pick_list;
  const auto offer_of = [&](mlDMA mark) { return *std::ranges::find(offers, mark, &offer::mark); };
  const std::string item = item_in_words(m.at, nullptr, line);
  for (std::vector<offer> marked;;) {
    amount lacking = wanted_quantity(m, line);
    for (const offer& o : marked) lacking -= o.quantity;
    const std::string heading = item + "    Select " + quantity_text(std::max<amount>(lacking, 0)) +
                                (marked.empty() ? " Items" : " More Items");
    text_copy_max(shown.heading, heading.c_str(), sizeof shown.heading - 1);
    const mlDMA chosen = list.choose();
    if (chosen == scan_row) return let_scan(m, line, offers);

    const std::size_t before = std::exchange(marked, {}).size();
    for (const pick_row& row : shown.rows)
      if (row.marked && row.value != scan_row) marked.push_back(offer_of(row.value));
    if (!chosen) return {};
    if (marked.size() != before) continue;
    if (!std::ranges::count(marked, chosen, &offer::mark)) marked.push_back(offer_of(chosen));
    return marked;
  }
}

// Floral invoices name what was picked behind the goods: "Roses, red, Lot:7A".
std::string name_picked(std::string goods, const record_buffer* mark) {
  const auto kind = fixed_int(mark, inventoryaux::fixed::flags);
  const std::string words = text_in(mark, inventoryaux::text::description);
  if (!words.empty()) goods += ", " + words;
  goods += kind & inventoryaux::flags::serial ? ", SN:"
           : kind & inventoryaux::flags::lot  ? ", Lot:"
                                              : ", Loc:";
  return goods + text_in(mark, inventoryaux::text::number);
}

// Other invoices name it as the company has set it.
std::string words_for_marks(const nv_block& m, const record_ptr& item, int line) {
  const std::size_t goods = text_in(item.get(), inventory::text::description).size();
  const std::string described = usual_description(m, item, line);
  return described.substr(std::min(goods, described.size()));
}

// What the clerk or an order has called the goods stays when other marks are picked for them.
std::string goods_on(const nv_block& m, const record_ptr& item, int line) {
  const std::string text = m.at.description.text(line);
  std::vector<std::string> named{words_for_marks(m, item, line)};
  for (const mlDMA mark : marks_of(m, line).all())
    if (const record_ptr r = get::read(T_AUX, mark); r) named.push_back(name_picked("", r.get()));
  for (const std::string& words : named)
    if (!words.empty() && text.ends_with(words)) return text.substr(0, text.size() - words.size());
  return text.empty() ? text_in(item.get(), inventory::text::description) : text;
}

// Nobody sees the list where a program works the invoice: lots go in the order of their numbers, when they
// suffice. Which piece has which serial number only people know, and whether an empty location has some.
std::vector<offer> take_in_turn(const nv_block& m, int line, std::vector<offer> offers) {
  std::erase_if(offers, [](const offer& o) { return !o.quantity; });
  amount lacking = wanted_quantity(m, line);
  for (const offer& o : offers) {
    const record_ptr mark = get::read(T_AUX, o.mark);
    if (fixed_int(mark.get(), inventoryaux::fixed::flags) & inventoryaux::flags::serial) return {};
    lacking -= o.quantity;
  }
  if (lacking <= 0) return offers;
  show_alert(alert::refusal, ("The lots of " + m.at.item.text(line) + " have " + quantity_text(lacking) +
                              " less than is wanted")
                                 .c_str());
  return {};
}

// The line's quantity is shared out among the picks, each on a line of its own. So is an amount that its
// price doesn't make. Of what comes back, a lot takes what the credited invoice has sold of it, and the last
// one the rest, however much it has.
int share_out(nv_block& m, const std::vector<offer>& picks, int first) {
  const mlDMA address = m.at.item.link(first);
  const record_ptr item = get::read(T_ITEM, address);
  const marks before = marks_of(m, first);
  const std::string goods = goods_on(m, item, first);
  amount remaining = wanted_quantity(m, first);
  const amount left_open = m.at_till ? 0 : m.at.ordered.quantity(first) - remaining;
  const amount charged = m.at.line_amount.number(first);
  const bool is_typed = charged && remaining && charged != amount_by_price(m, first);
  parted typed{charged, remaining};
  const bool has_own_prices = get::global.sharpening && !m.at.price.number(first);
  int line = first - 1;
  for (const offer& pick : picks) {
    const record_ptr r = get::read(T_AUX, pick.mark);
    if (!r || (remaining <= 0 && line >= first)) continue;  // the first also when nothing is shipped yet
    if (++line > first) copy_line(m, line - 1);
    marks of = before;
    of.place_for(r.get()) = pick.mark;
    put_item(m, address, of, line);
    const bool is_serial = fixed_int(r.get(), inventoryaux::fixed::flags) & inventoryaux::flags::serial,
               is_returned = m.credit_memo_terms && !is_serial,
               takes_rest = is_returned && pick.mark == picks.back().mark;
    const auto sold = is_returned ? m.sale->charged_before(m, line) : std::nullopt;
    const amount room = sold && sold->quantity > 0 ? sold->quantity : pick.quantity;
    const amount share = room && !takes_rest ? std::min(room, remaining) : remaining;
    remaining -= share;
    put_quantities(m, share, line);
    if (has_own_prices) {
      clear_money(m, m.at.price, line);
      price_line(m, line);
    }
    m.at.description.put(build.by_box ? name_picked(goods, r.get()) : goods + words_for_marks(m, item, line),
                         line);
    settle_line(m, line);
    if (is_typed) {
      put_money(m, m.at.line_amount, typed.next(share), line);
      calculate_line(m, line);
    }
  }
  if (line >= first && left_open > 0)  // ordered, but not shipped
    m.at.ordered.put_quantity(m.at.ordered.quantity(line) + left_open, line);
  if (line >= first && remaining > 0)
    show_alert(alert::refusal,
               ("Insufficient quantity\r" + quantity_text(remaining) + " more were wanted").c_str());
  return line;
}

// The screen "NVSERIAL" ------------------------------------------------------------------------------------

constexpr field shown_price{3}, scanned_numbers{4};

const nv_block* scanning_invoice() {
  const PWS* parent = current_pws()->parent_pws;
  const auto* m = parent ? static_cast<const nv_block*>(parent->module_blocks[M_NV]) : nullptr;
  return m && m->scanning ? m : nullptr;
}

std::string number_on(int line) { return in_capitals(get::trimmed(scanned_numbers.text(line))); }

const offer* offer_on(const scan_sheet& sheet, int line) {
  const auto found =
      std::ranges::find(sheet.offers, number_on(line), [](const offer& o) { return in_capitals(o.number); });
  return found == sheet.offers.end() ? nullptr : &*found;
}

// Null, after a message: the list doesn't have it, it stands on a line above, or those there are enough.
const offer* scanned_offer(const scan_sheet& sheet, int line) {
  const std::string number = number_on(line);
  const offer* scanned = offer_on(sheet, line);
  bool is_free = scanned;
  amount lacking = sheet.wanted;
  for (int above = 1; above < line; ++above) {
    is_free = is_free && number_on(above) != number;
    if (const offer* other = offer_on(sheet, above)) lacking -= other->quantity ? other->quantity : lacking;
  }
  if (is_free && lacking > 0) return scanned;
  const std::string why = is_free ? " is more than the line sells." : " isn't available.";
  show_alert(alert::refusal, (number + why).c_str());
  scanned_numbers.put("", line);
  get::set_edit_text(current_pws(), "");
  scanned_numbers.go(line);
  return nullptr;
}

}

bool pick_marks(nv_block& m, int& line) {
  using namespace get::shown_as;
  unhelp();
  if (!m.at.item.link(line)) {
    show_alert(alert::plain, "You must specify an item first");
    return false;
  }
  get::row_list list("", {{"", 24, mark | visible | centred},
                          {"Serial/Lot #", 250},
                          {is_service() ? "X Sharpened" : "Available", 100, visible | right | number},
                          {"Produced", 110, visible | centred | date}});
  current_pws()->pick_list.options[1] = pick_flag::rows_may_be_marked;
  current_pws()->pick_list.height = 16;
  std::vector<offer> offers;
  const bool has_any = list_offers(m, line, list, offers);
  if (!has_any || (build.by_box && offers.empty())) {
    show_alert(alert::refusal, "No serial/lot/location numbers found");
    return false;
  }
  const bool is_unseen = current_pws()->has(flag::driven);
  const std::vector<offer> picks =
      is_unseen ? take_in_turn(m, line, offers) : let_choose(m, line, list, offers);
  const bool returned = comes_back(m, line);
  const int last = share_out(m, picks, line);
  if (last < line) return false;
  if (returned && !is_unseen && last - line + 1 < static_cast<int>(picks.size()))
    show_alert(alert::plain,
               "All that comes back has gone to the first lot.\r"
               "Correct its quantity, and type the other lots on lines of their own.");
  line = last;
  return true;
}

int nv_serial() {
  nv_block& m = invoice_block();
  const int first = is_in_lines(m) ? current_pws()->curline : 1;
  int line = first;
  if (m.at.item.link(line)) document_edited(m);
  if ((m.doc_address && !m.stored_loaded) || !pick_marks(m, line)) return 0;
  for (int n = first; n <= line; ++n) put_issue_cost(m, n);
  calculate_totals(m, totals::cost_only);
  if (m.item_refused.line == first) m.item_refused = {};
  current_pws()->lower(flag::changed);
  m.at.item.go(line);
  return 0;
}

// A serial number is one piece. Sold twice, the second would be taken from the stock of another; come back
// while it stands there, it would be two, and another is missing.
bool refuses_serial(const nv_block& m, int line) {
  const mlDMA serial = m.at.serial().link(line);
  if (!serial || get::global.sharpening || is_service()) return false;
  amount sold = 0;
  for (int n = last_line(m); n > 0; --n)
    if (m.at.serial().link(n) == serial) sold += m.at.shipped.quantity(n, quantity_one);
  const record_ptr r = get::read(T_AUX, serial);
  const amount taken = taken_already(m, nv::value::serial, serial),
               there = fixed_int(r.get(), inventoryaux::fixed::quantity) + taken;
  const bool gone = sold > 0 && taken <= 0 && !m.credit_memo_terms && has_gone(r.get());
  const bool has_never_left = (m.credit_memo_terms ? sold > 0 : sold < 0) && there > 0;
  const bool is_whole = !(sold % quantity_one) || sold == there || there > quantity_one;
  if (!gone && !has_never_left && is_whole && std::abs(sold) <= std::max(there, quantity_one)) return false;
  const char* why = gone             ? " isn't available."
                    : has_never_left ? " is in stock: it can't come back."
                                     : " is only one piece.";
  show_alert(alert::refusal, ("Serial number " + text_in(r.get(), inventoryaux::text::number) + why).c_str());
  return true;
}

bool serials_are_single(const nv_block& m) {
  for (int line = last_line(m); line > 0; --line)
    if (refuses_serial(m, line)) return refuse_filing(nullptr, m.at.item, line);
  return true;
}

int serial_ini() {
  const nv_block* m = scanning_invoice();
  if (!m) return popscreen();
  record_buffer* invoice = current_pws()->parent_pws.load()->work_record;
  const int line = m->scanning->line;
  const char* picture = m->price_decimals == money_decimals ? "###,###,###^##" : "###,###,###^####";
  labelled("IN").put(item_in_words(m->at, invoice, line));
  labelled("QS").put(m->at.shipped.in(invoice).text(line));
  shown_price.put(get::trimmed(get::pictured(picture, m->at.price.in(invoice).number(line))));
  return 0;
}

// Enter on an empty line below the numbers ends the screen.
int serial_bar_code() {
  PWS* task = current_pws();
  const nv_block* m = scanning_invoice();
  const int line = task->curline;
  const char lead = *task_printer_block().pos.scanner_lead;
  if (!m || is_abandoned() || task->reqevent == field_event::delete_line) return 0;
  if (lead && *task->edit_text == lead) {
    scanned_numbers.put(task->edit_text + 1, line);
    get::set_edit_text(task, scanned_numbers.text(line));
  }
  const bool is_empty = scanned_numbers.empty(line);
  if ((!is_empty && !scanned_offer(*m->scanning, line)) || !moves_on()) return 0;
  if (is_empty && line > 1 && line >= scanned_numbers.lines()) return serial_file();
  scanned_numbers.go(is_empty ? line : line + 1);
  return 0;
}

int serial_file() {
  unhelp();
  const nv_block* m = scanning_invoice();
  std::vector<offer> taken;
  for (int line = 1; m && line <= scanned_numbers.lines(); ++line) {
    if (scanned_numbers.empty(line)) continue;
    const offer* scanned = scanned_offer(*m->scanning, line);
    if (!scanned) return 0;
    taken.push_back(*scanned);
  }
  if (m) m->scanning->taken = std::move(taken);
  return popscreen();
}

int serial_quit() {
  occ_put_text(0, scanned_numbers, 0, "");
  return serial_file();
}
