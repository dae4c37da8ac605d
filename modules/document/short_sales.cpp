#include "short_sales.h"

#include <cstring>
#include <set>
#include <utility>

#include "get/taken_goods.h"
#include "lines.h"
#include "movers.h"
#include "postings/postings.h"
#include "records.h"
#include "tables/inventory.h"
#include "tables/nv.h"

namespace {

struct shortage {
  amount ended = 0, open = 0;  // quantities: what the document's goods have made up for, and what nobody has
  get::value dearer = 0;       // than what was booked for those that are ended
  bool has_others = false;     // that other documents' goods have made up for
};
using shortages = std::map<amount, shortage>;  // by number

// The numbers of the stock entries in which the document's goods have come.
std::set<amount> arrivals(const record_buffer* document, const document_fields& at, mlDMA item) {
  const column lines(document, at.taken);
  std::set<amount> numbers;
  for (int line = 1; line <= lines.lines(); ++line) {
    const amount entry = get::entry_in(lines[line]);
    if (entry && occ_value(document, at.item, line) == item) numbers.insert(entry);
    for (const get::taken_goods& goods : get::removal_in(lines[line]))
      if (goods.item == item && goods.came_in()) numbers.insert(goods.parts[0].number);
  }
  return numbers;
}

shortages ended_by(const record_buffer* item, const std::set<amount>& came) {
  shortages all;
  const auto add = [&](amount number, amount booked, const get::stock& used) {
    for (const get::stock_entry& e : used) {
      if (!e.quantity) continue;
      if (!came.contains(e.number)) {
        all[number].has_others = true;
        continue;
      }
      all[number].ended += e.quantity;
      all[number].dearer += get::value{e.cost - booked} * e.quantity;
    }
  };
  for (const get::taken_goods& goods : get::removal_in(text_in(item, inventory::text::stock_made_up)))
    add(static_cast<amount>(goods.item), goods.cents, goods.parts);
  get::stock lying = get::stock_of(item);
  get::net_shortages(lying, [&](const get::stock_entry& missing, const get::stock& used) {
    add(missing.number, missing.cost, used);
  });
  for (const get::stock_entry& e : lying)
    if (const auto own = all.find(e.number); own != all.end() && e.quantity < 0)
      own->second.open -= e.quantity;
  return all;
}

// A line that was short, with the number and quantity of each of its shortages.
struct short_line {
  amount arrival;  // when its document was filed first
  sale_share share;
  std::vector<std::pair<amount, amount>> shortages;
};

// Gives the sales, the last one first, what the ended shortages that they were have cost more.
struct sharing {
  mlDMA item;
  const filing* corrected;
  amount came;  // when the document was filed first that has brought the goods; 0: an older one doesn't tell
  shortages all;
  amount waiting = 0;  // of what is ended
  std::vector<sale_share> shares = {};
  std::vector<short_line> of_day = {};  // the journal has a day's documents in any order

  void find_sales(int db, int first_day, int last_day) {
    if (!waiting) return;
    for_movers_back(db, first_day, last_day, [&](std::uint16_t day, const record_buffer* document) {
      if (!of_day.empty() && of_day[0].share.day != day) give_to_day();
      const bool is_that = document && corrected && head_of(document)->address == corrected->address;
      if (!is_that || !corrected->leaves) note_lines(day, is_that ? corrected->record.get() : document);
      return waiting != 0;
    });
    give_to_day();
  }

 private:
  void note_lines(std::uint16_t day, const record_buffer* document) {
    const document_fields* const at = fields_of(document);
    const std::string name = std::to_string(item);
    if (!at || !std::strstr(occ_text(document, at->taken, 0), name.c_str())) return;  // nearly always
    const amount arrival = arrival_of(document);
    if (came && arrival > came) return;  // what was filed since then had these goods
    const column lines(document, at->taken);
    for (int line = lines.lines(); line; --line) {
      short_line own{arrival, {}, {}};
      for (const get::taken_goods& goods : get::removal_in(lines[line]))
        for (const get::stock_entry& part : goods.parts)
          if (goods.item == item && all.contains(-part.number))
            own.shortages.emplace_back(-part.number, part.quantity);
      if (own.shortages.empty()) continue;
      const record_ptr journal = journal_of(document);
      own.share = share_of_line(document, line, day,
                                [&](int posting) { return posted_account(journal.get(), posting); });
      of_day.push_back(std::move(own));
    }
  }

  void give_to_day() {
    std::ranges::stable_sort(of_day, std::ranges::greater{}, &short_line::arrival);
    for (short_line& line : of_day) {
      get::value dearer = 0;
      for (const auto& [number, quantity] : line.shortages) dearer += end(all.at(number), quantity);
      line.share.cents = static_cast<amount>(dearer / get::cent);
      if (dearer) shares.push_back(line.share);
    }
    of_day.clear();
  }

  // Gives what the goods that have ended the shortage have cost more.
  get::value end(shortage& s, amount quantity) {
    const amount still_open = std::min(s.open, quantity), ended = std::min(s.ended, quantity - still_open);
    s.open -= still_open;
    if (!ended) return 0;
    const get::value share = s.dearer * ended / s.ended;
    s.ended -= ended;
    waiting -= ended;
    s.dearer -= share;
    return share;
  }
};

// Else it matters which sale comes first.
bool are_all_ended(const shortages& all) {
  return std::ranges::none_of(all, [](auto& of) { return of.second.open || of.second.has_others; });
}
}

sale_share share_of_line(const record_buffer* document, int line, std::uint16_t day,
                         const posted_accounts& account_at) {
  const document_fields& at = *fields_of(document);
  composite_account stock = account_at(posting_in(document, at.stock_posting, line)), cost;
  if (at.table == T_INVOICE) {
    cost = account_at(posting_in(document, nv::text::cost_posting, line));
  } else if (std::exchange(stock.job, 0)) {
    std::ranges::copy(stock.centres, cost.centres);
    return {day, stock, cost, 0};
  } else if (at.table == T_JN) {
    cost = account_at(balancing_posting(document));
  }
  if (!cost.account) return {day, {}, {}, 0};
  return {day, stock, cost, 0};
}

// Several sales may share a shortage. Goods make up for the first ones first: what is still open is that of
// the last. Mostly none is open, and each was a sale that was filed on its own day or soon after: a search
// that goes back from the day of filing is a short one.
std::vector<sale_share> shares_of_short_sales(const record_buffer* document, const record_buffer* item,
                                              const filing* corrected) {
  const document_fields* const at = fields_of(document);
  const mlDMA address = head_of(item)->address;
  sharing found{address, corrected, arrival_of(document), ended_by(item, arrivals(document, *at, address))};
  std::erase_if(found.all, [](auto& of) { return !of.second.ended; });
  for (const auto& [number, s] : found.all) found.waiting += s.ended;
  if (!found.waiting) return {};
  const int last_day = UINT16_MAX,
            last_filed = are_all_ended(found.all) ? get::day_of_arrival(found.all.rbegin()->first) : last_day;
  found.find_sales(item->database, 0, last_filed);
  if (last_filed < last_day) found.find_sales(item->database, last_filed + 1, last_day);
  return std::move(found.shares);
}
