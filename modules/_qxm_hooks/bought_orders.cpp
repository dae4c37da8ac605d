/*
 * Turns one sales order into a nursery's purchase order, on the screen and as the file that is
 * sent. A sales_order reads the record and chooses the lines to buy, nurseries_of gives the firms
 * concerned, and lines_for picks the lines and shares of one of them. fill_order writes these to
 * the screen and keeps earlier costs and a clerk's added lines. order_file then reads prices,
 * marks and some texts back from that screen, so it needs fill_order to have run with the same
 * order_lines: entry n there is line n + 1 on the screen.
 */
#include "bought_orders.h"

#include "get/common.h"
#include "get/taken_goods.h"
#include "modules/document/lines.h"
#include "orders.h"
#include "popups.h"
#include "tables/bq.h"
#include "tables/inventory.h"
#include "tables/ko.h"
#include "tables/name.h"

// The sales order -------------------------------------------------------------------------------------------

mlDMA nursery_of(const sales_order& o, int line) {
  const mlDMA named = o.link(ko::value::nursery, line);
  return named ? named : grower_of(o.link(ko::value::item, line));
}

// A kit that a nursery makes is bought whole: its components, which stand below it, come with it.
static std::vector<int> lines_to_buy(const sales_order& o) {
  const own_lines own(o.record.get());
  const int last = std::max(occ_count(o.record.get(), ko::text::description), own.items.lines());
  std::vector<int> all;
  bool comes_whole = false;
  for (int line = 1; line <= last; ++line) {
    const bool is_component = own.is_component(line);
    if (!is_component) comes_whole = nursery_of(o, line) != 0;
    if (!is_component || !comes_whole) all.push_back(line);
  }
  return all;
}

// An address without a record leaves the number and the lines empty. The record must be there
// before lines_to_buy and link are called, as both read it.
sales_order::sales_order(mlDMA address) : record(get::read(T_ORDER, address)) {
  if (!record) return;
  number = text_in(record.get(), ko::text::number);
  customer = link(ko::value::customer, 1);
  lines = lines_to_buy(*this);
  const record_ptr ship_to = get::read(T_NAME, link(ko::value::ship_to, 1));
  ship_to_name = text_in(ship_to.get(), name::text::name).substr(0, 59);
  is_chain = get::holds(ship_to_name, "BRESKAN");
}

// Gives each firm once, and no 0. Lines that go to A, B and A, with C as the second nursery of
// one, give A, B, C.
std::vector<mlDMA> nurseries_of(const sales_order& o) {
  std::vector<mlDMA> all;
  const auto add = [&](mlDMA who) {
    if (who && std::ranges::find(all, who) == all.end()) all.push_back(who);
  };
  for (const int line : o.lines)
    if (o.link(ko::value::item, line)) add(nursery_of(o, line));
  for (const int line : o.lines) add(o.link(ko::value::second_nursery, line));
  return all;
}

// The order of the tests matters: a nursery that is also the second one on its own line still gets
// it as its own, with a quantity.
static share share_of(const sales_order& o, int line, mlDMA nursery) {
  if (!o.link(ko::value::item, line)) return share::seen;  // a text
  if (nursery_of(o, line) == nursery) return share::own;
  return o.is_chain || o.link(ko::value::second_nursery, line) == nursery ? share::seen : share::none;
}

order_lines lines_for(const sales_order& o, mlDMA nursery) {
  order_lines lines;
  for (const int line : o.lines)
    if (const share s = share_of(o, line, nursery); s != share::none) {
      lines.from.push_back(line);
      lines.shares.push_back(s);
    }
  return lines;
}

// The purchase order ----------------------------------------------------------------------------------------

namespace {

// Of the purchase order, for what the sales order named: without that, a line costs what is usual.
constexpr char named_price[] = "#7";

// What a clerk has added to the purchase order himself stands below the sales order's lines from now on, and
// leaves room for `count`. Gives where the sales order's lines were.
std::vector<int> part_from_added(driven_screen& bq, int count) {
  // A purchase order without any times can't tell which lines were added, so all of them count as
  // the sales order's.
  const column times = bq.texts(bought_when);
  int last = times.lines() ? std::max({bq.lines("IN"), bq.lines("DS"), bq.lines("AC"), times.lines()})
                           : bq.lines("IN");
  std::vector<int> filled, added;
  for (int line = 1; line <= last; ++line)
    (times.lines() && is_added(times, line) ? added : filled).push_back(line);
  if (added.empty()) return filled;
  std::vector<int> all = filled;
  while (std::ssize(all) < count) all.push_back(++last);
  all.insert(all.end(), added.begin(), added.end());
  bq.reorder("IN", all);
  return filled;
}

// Flowers go on costing what they did when they were ordered, also where another line was put above theirs or
// taken away: first, each line of the purchase order moves beside its own of the sales order. `count` lines
// were filled before. Gives where each line was.
std::vector<int> move_lines(driven_screen& bq, const sales_order& o, const order_lines& lines, int count) {
  // The mark is joined with the item, so that a line whose item has changed doesn't match its
  // former self by the mark. A line without a mark keeps it empty.
  const auto known = [](const column& times, int line, const std::string& item) {
    const std::string mark = mark_of(times, line);
    return known_line{mark.empty() ? "" : mark + ' ' + item, item};  // another item is bought anew
  };
  const column items = bq.texts("IN"), times = bq.texts(bought_when),
               own_times(o.record.get(), ko::text::column_8);
  std::vector<known_line> now, before;
  for (const int line : lines.from)
    now.push_back(known(own_times, line, get::number_of(T_ITEM, o.link(ko::value::item, line))));
  for (int line = 1; line <= count; ++line) before.push_back(known(times, line, items[line]));
  std::vector<int> was = all_places(now, before);
  // all_places counts from 0, the screen from 1.
  for (int& line : was) ++line;
  bq.reorder("IN", was);
  return was;
}

void empty_line(driven_screen& bq, int line) {
  for (const char* label : {"IN", "DS", "ND", "UC", "QO", "AC"})  // what has a price is bought at least once
    bq.put_changed(label, "", line);
}

struct filled_line {
  std::string price;   // that the sales order names
  std::string bought;  // when; "": just now
};
// A line that stands beside its own of the sales order. `was`: where it is on the `stored` purchase order.
filled_line fill_line(driven_screen& bq, int line, const sales_order& o, int from, bool is_own,
                      const record_buffer* stored, int was) {
  const mlDMA item = o.link(ko::value::item, from);
  const std::string number = get::number_of(T_ITEM, item),
                    price = item && (is_own || o.is_chain) ? o.text(ko::text::column_5, from) : "";
  // Lines of text count as new each time. A line lacks its price when the same item had one named
  // by the sales order before and has none now.
  const bool is_new = !item || bq.text("IN", line) != number,
             lacks_price = !is_new && price.empty() && !bq.text(named_price, line).empty();
  const std::string bought = is_new ? "" : bq.text(bought_when, line);
  amount cost = price_of(price);
  if (!is_new && price.empty())
    cost = lacks_price ? cost_when_bought(stored, was) : cost_put_right(stored, was);

  if (is_new || lacks_price) empty_line(bq, line);  // with what that has cost
  if (item) {
    bq.put_changed("QO", is_own ? o.text(ko::text::ordered, from) : "0", line);
    bq.put_changed("IN", number, line);
  }
  bq.put_changed("DS", o.text(ko::text::description, from), line);
  // A cost of 0 is written only where the sales order names a price; otherwise the screen keeps
  // what it shows.
  if (cost || !price.empty()) bq.put_changed("UC", std::to_string(cost), line);
  const bool is_bought_now = is_new || lacks_price;
  // A kept line without a time is marked as bought long ago; "" makes fill_lines give it a new
  // one.
  return {price, bought.empty() && !is_bought_now ? long_ago : bought};
}

void fill_lines(driven_screen& bq, const sales_order& o, const order_lines& lines,
                const record_buffer* stored) {
  const int count = static_cast<int>(lines.from.size());
  const std::vector<int> filled = part_from_added(bq, count);
  const int before = static_cast<int>(filled.size());
  const std::vector<int> was = move_lines(bq, o, lines, before);
  std::vector<filled_line> all;
  for (int n = 0; n < count; ++n) {
    const int stored_line = was[n] <= before ? filled[was[n] - 1] : 0;
    all.push_back(fill_line(bq, n + 1, o, lines.from[n], lines.shares[n] == share::own, stored, stored_line));
  }
  // From the bottom up, so that the numbers of the lines still to go don't shift. With five before
  // and three now, 5 goes, then 4; the added lines below aren't touched.
  for (int line = before; line > count; --line) {
    empty_line(bq, line);
    bq.remove_line("IN", line);
  }
  // Two new lines get, say, T and T + 1, which keeps their marks apart; a kept line uses up none.
  amount time = get::time_of_arrival();        // each line has its own
  for (int line = 1; line <= count; ++line) {  // last: the first change reads the order anew
    const filled_line& f = all[line - 1];
    bq.put_quietly(named_price, f.price, line);
    bq.put_quietly(bought_when, f.bought.empty() ? std::to_string(time++) : f.bought, line);
  }
}

}

void fill_order(driven_screen& bq, const sales_order& o, const std::string& number, const partner& nursery,
                const order_lines& lines, const record_buffer* answers) {
  const record_buffer* r = o.record.get();
  bq.put_changed("BQ", number);
  bq.put_changed("NM", nursery.code);
  bq.put_changed("ST", get::number_of(T_NAME, occ_value(r, ko::value::ship_to, 1)));
  bq.put_changed("SD", mmddyyyy(r, ko::fixed::ship_date));
  bq.put_changed("CD", mmddyyyy(r, ko::fixed::cancel_date));
  bq.put_changed("OB", o.text(ko::text::ordered_by));
  bq.put_changed("SV", o.text(ko::text::ship_via));
  bq.put_changed("OO", o.text(ko::text::customers_order));
  const column notes(answers, send_popup::notes);
  // Runs over the longer of both, so that old notes beyond the new ones are blanked.
  for (int line = std::max(notes.lines(), bq.lines("CO")); line > 0; --line)
    bq.put_changed("CO", notes[line], line);
  // The costs come from the order as it is filed, since the screen's lines are moved and emptied
  // meanwhile. The record lives only until this call returns.
  fill_lines(bq, o, lines, get::read(T_BQ, get::find_exact(T_BQ, bq::index::number, number)).get());
  bq.put_whole("#1", occ_text(answers, send_popup::label_text, 0));
  bq.put_quietly("#9", text_in(answers, send_popup::prints_upc_labels), 1);
  bq.put_quietly("#9", text_in(answers, send_popup::prints_box_labels), 2);
}

// The nursery sells for what the marketer buys for.
exchange_file order_file(driven_screen& bq, const sales_order& o, const std::string& number,
                         const order_lines& lines, const record_buffer* answers) {
  exchange_file file{exchange_kind::order};
  exchange_record& to = file.record;
  const record_buffer* r = o.record.get();
  // An empty answer is a no as well, and sets its flag below.
  const auto says_no = [&](int field) { return text_in(answers, field) != "Y"; };
  to.put(sent_order::number, 1, number);
  to.put(sent_order::ship_date, 1, mmddyyyy(r, ko::fixed::ship_date));
  to.put(sent_order::arrival_date, 1, mmddyyyy(r, ko::fixed::cancel_date));
  to.put(sent_order::ship_to, 1, get::number_of(T_NAME, occ_value(r, ko::value::ship_to, 1)));
  to.put(sent_order::ship_to_name, 1, o.ship_to_name);
  to.put(sent_order::customers_order, 1, o.text(ko::text::customers_order));
  to.put(sent_order::ordered_by, 1, bq.text("OB"));
  to.put(sent_order::fo, 1, o.text(ko::text::fo));
  to.put(sent_order::ship_via, 1, bq.text("SV"));
  to.put(sent_order::freight_terms, 1, o.text(ko::text::column_0));
  to.put(sent_order::label_text, 1, text_in(answers, send_popup::label_text));
  to.put(sent_order::flags, 1,
         std::to_string((says_no(send_popup::prints_upc_labels) ? printed_once::item_labels : 0) |
                        (says_no(send_popup::prints_box_labels) ? printed_once::box_labels : 0)));
  to.put_whole(sent_order::notes, occ_text(answers, send_popup::notes, 0));
  const column times = bq.texts(bought_when);
  for (std::size_t n = 0; n < lines.from.size(); ++n) {
    const int from = lines.from[n], line = static_cast<int>(n) + 1;
    const bool own = lines.shares[n] == share::own;
    to.put(sent_order::items, line, get::number_of(T_ITEM, o.link(ko::value::item, from)));
    // A line that is only seen goes without a quantity here, while the screen has 0.
    to.put(sent_order::quantities, line, own ? o.text(ko::text::ordered, from) : "");
    to.put(sent_order::descriptions, line, o.text(ko::text::description, from));
    to.put(sent_order::marks, line, mark_of(times, line));
    // A second nursery gets no price, unless the order is a chain's.
    if (own || (o.is_chain && o.link(ko::value::item, from)))
      to.put(sent_order::prices, line, price_in_cents(text_to_int64(bq.text("UC", line).c_str())));
    for (const firm_column& c : firm_columns) {
      // The item's grower stands in where the line names no nursery; the other firms are sent just
      // as the line has them.
      const mlDMA who = c.link == ko::value::nursery ? nursery_of(o, from) : o.link(c.link, from);
      to.put(c.sent, line, get::number_of(T_NAME, who));
    }
  }
  return file;
}
