/*
 * Works out anew, from the moves that seed documents hold, what stock and cost lots and varieties
 * should have, and tells the caller where records disagree with that or with each other. The
 * documents are gone through first, to fill maps of moves and of the lists they belong in. The
 * lots are then held against these maps and add up their own stock by variety, which the pass over
 * the varieties needs. Numbers, order links and postings to the journal are checked after that,
 * from the records alone. The result is the count of faults told.
 */
#include "book_checks.h"

#include <map>
#include "bookkit/company.h"
#include "grkit/lot_moves.h"
#include "pws.h"
#include "seedstock/order_links.h"
#include "slotio/items.h"
#include "tables/gl.h"
#include "tables/lot.h"
#include "tables/process.h"
#include "tables/seed_entry.h"
#include "tables/seed_invoice.h"
#include "tables/seed_order.h"
#include "tables/seed_purchase.h"
#include "tables/seed_purchase_order.h"
#include "tables/tj.h"
#include "tables/variety.h"

namespace {
// The libraries for seed find tables by these; a program that only checks hasn't got them at hand.
constexpr std::pair<table_slot, const char*> used_tables[] = {{T_ITEM, variety::table},
                                                              {T_LOT, lot::table},
                                                              {T_SEED_ORDER, seed_order::table},
                                                              {T_BQ, seed_purchase_order::table},
                                                              {T_PROCESS, process::table}};

// Takes text 1 as the record's number. `what` brings its own space: "Order " and 17 give "Order
// 17".
std::string numbered(const record_buffer* r, const char* what) { return what + text_in(r, 1); }

struct seed_books {
  int db;
  // Only a reference, so the caller's function has to outlive this struct.
  const tell_fault& tell_caller;
  int faults = 0;
  // Faults go through here so that the count which check_seed returns agrees with what the caller
  // was told.
  void tell(const std::string& fault) {
    ++faults;
    tell_caller(fault.c_str());
  }

  // In the variety's unit. check_lot fills it and check_variety reads it.
  std::map<mlDMA, amount> counted_in;               // of a variety's lots
  std::map<mlDMA, std::vector<mlDMA>> lots_of;      // that aren't dormant
  // Lots and varieties share these maps as keys, which relies on a lot and a variety never having
  // the same address.
  std::map<mlDMA, amount> moved, cents;             // by lot, and loose by variety
  // The key is the record that holds the list, its table slot and the field. A set, so a document
  // with several lines for one lot is expected there once.
  std::map<document_list, std::set<mlDMA>> listed;  // the documents that belong there

  std::set<std::string> lot_numbers;

  void check_lot(const record_buffer*);
  void check_variety(const record_buffer*);
  void check_list(const record_buffer*, int field, const std::string& whose);
  void collect_moves(const char* table, int variety, int lot, int moved_text, fixed_place flags);
  void collect_lists(const char* table, const char* what);
  void check_numbers(const char* table, const char* what, int field = 1);
  void check_lines(const record_buffer* order);
  void check_purchase(const record_buffer*);
  void check_invoice(const record_buffer*);
  void check_shipments(const record_buffer* order);
  amount posted_to_stock(const record_buffer* journal, int n);
  void check_receipts(const record_buffer* order);
  void check_sheet(const record_buffer*);
};

// The three fields run in parallel: occurrence n of each belongs to line n of the document.
// `moved_text` sets how many lines are read.
void seed_books::collect_moves(const char* table, int variety, int lot, int moved_text, fixed_place flags) {
  // One bit serves for the different tables passed in, so their voided flags must stay the same
  // bit. A voided document adds nothing to the sums.
  constexpr std::int64_t voided = 1;
  if (!has_table(db, table)) return;
  for_each_record(db, table, [&](const record_buffer* r) {
    if (fixed_int(r, flags) & voided) return;
    for (int n = occ_count(r, moved_text); n; --n) {
      const lot_move m =
          stored_move(occ_value(r, variety, n), occ_value(r, lot, n), text_in(r, moved_text, n));
      // A move with a lot is booked to the lot alone, and one without to the variety as loose
      // stock. Adding a lot's 5 to its variety here as well would spoil the comparison with loose
      // stock in check_variety, where lots come in through `counted_in`.
      moved[m.lot ? m.lot : m.variety] += m.quantity;
      cents[m.lot ? m.lot : m.variety] += total(m.cents);
    }
  });
}

// Turns the question round: each document says which lists it belongs in, and check_list later
// asks per list which documents those are.
void seed_books::collect_lists(const char* table, const char* what) {
  if (!has_table(db, table)) return;
  for_each_record(db, table, [&](const record_buffer* r) {
    for (const document_list& l : lists_of(db, r)) listed[l].insert(head_of(r)->address);
    bool ends_there = false;
    occ_text_at(r, 2, 0, &ends_there);
    // Told only if the record has no values and its text ends there too; either of them alone
    // isn't enough.
    if (!head_of(r)->values && ends_there) tell(numbered(r, what) + " is only a number");
  });
}

// Tells once for each record beyond the first: three with one number make two faults. Records
// without a number aren't compared.
void seed_books::check_numbers(const char* table, const char* what, int field) {
  if (!has_table(db, table)) return;
  std::set<std::string> met;
  for_each_record(db, table, [&](const record_buffer* r) {
    const std::string number = text_in(r, field);
    // The brackets make a string of `what` and the number first; two bare character pointers can't
    // be added.
    if (!number.empty() && !met.insert(number).second) tell("Two have the number of " + (what + number));
  });
}

// The set is new for each order, so line numbers have to differ only within one order. Lines
// without a number may repeat.
void seed_books::check_lines(const record_buffer* order) {
  std::set<std::string> met;
  for (int n = occ_count(order, seed_order::text::line_number); n; --n)
    if (const std::string number = text_in(order, seed_order::text::line_number, n);
        !number.empty() && !met.insert(number).second)
      tell(numbered(order, "Order ") + " has two lines with number " + number);
}

// 0 when line n of the journal record is of another account.
amount seed_books::posted_to_stock(const record_buffer* journal, int n) {
  // Journal lines count from 1. 0 means that nothing was posted, so no account is looked up.
  const record_ptr account(n ? rcred(db, occ_value(journal, tj::value::account, n)) : nullptr);
  // Goes by the account's flag and not by its number, so there may be several inventory accounts.
  const bool is_stock = fixed_int(account.get(), gl::fixed::flags) & gl::flags::inventory;
  return is_stock ? number_in(journal, tj::text::amount, n) : 0;
}

// A lot gains just the cents that its line has posted to the inventory account.
void seed_books::check_purchase(const record_buffer* r) {
  using text = seed_purchase::text;
  if (fixed_int(r, seed_purchase::fixed::flags) & seed_purchase::flags::voided) return;
  const std::string whose = "Purchase " + text_in(r, text::number);
  const record_ptr journal(rcred(db, occ_value(r, seed_purchase::value::journal, 1)));
  // Without the journal there is nothing to hold the lines against, so the order links below
  // aren't checked either.
  if (!journal) return tell(whose + " has no journal record");
  // The purchase keeps the number of a journal line in `field`; this follows it to the amount.
  const auto posted = [&](int field, int line) {
    return posted_to_stock(journal.get(), static_cast<int>(number_in(r, field, line)));
  };
  for (int n = occ_count(r, text::moved); n; --n) {
    const std::string moved = text_in(r, text::moved, n);
    if (moved.empty()) continue;
    // Only the cents matter here, hence the zeros for variety and lot. If the line posts 10000 to
    // inventory and its variance posts -200 there, the move must hold 9800. A variance posted to
    // another account adds 0.
    const amount gained = total(stored_move(0, 0, moved).cents),
                 booked = posted(text::line_posting, n) + posted(text::variance_posting_2, n);
    if (gained != booked)
      tell(whose + " has moved other cents in line " + std::to_string(n) +
           " than it has posted: file it again");
  }
  // The link has to run both ways: an order that this purchase names must name the purchase too.
  // check_receipts looks from the order's side.
  for (int n = occ_count_values(r, seed_purchase::value::order); n; --n) {
    const record_ptr order(rcred(db, occ_value(r, seed_purchase::value::order, n)));
    if (order && !occ_locate_value(order.get(), seed_purchase_order::value::purchases, head_of(r)->address))
      tell("Purchase order " + text_in(order.get(), 1) + " doesn't list purchase " +
           text_in(r, text::number));
  }
}

// What it sells leaves the lots, and the inventory account, for just the cents that are its cost, with the
// variance of a lot that is sold out.
void seed_books::check_invoice(const record_buffer* r) {
  using text = seed_invoice::text;
  if (fixed_int(r, seed_invoice::fixed::flags) & seed_invoice::flags::voided) return;
  const std::string whose = "Invoice " + text_in(r, text::number);
  const record_ptr journal(rcred(db, occ_value(r, seed_invoice::value::journal, 1)));
  if (!journal) return tell(whose + " has no journal record");
  for (int n = occ_count(r, text::moved); n; --n) {
    const std::string moved = text_in(r, text::moved, n);
    // These are line numbers in the journal, not amounts; 0 where the line has no such posting.
    const int cost = static_cast<int>(number_in(r, text::cost_posting, n)),
              stock = static_cast<int>(number_in(r, text::stock_posting, n));
    const lot_move m = stored_move(0, 0, moved);
    if (!moved.empty() && (total(m.cents) != posted_to_stock(journal.get(), stock) ||
                           -posted_by(m) != (cost ? number_in(journal.get(), tj::text::amount, cost) : 0)))
      tell(whose + " has moved other cents in line " + std::to_string(n) +
           " than it has posted: file it again");
  }
  for (int n = occ_count_values(r, seed_invoice::value::order); n; --n) {
    const record_ptr order(rcred(db, occ_value(r, seed_invoice::value::order, n)));
    // An order needs to list the invoice only where line n has text in `taken`; naming the order
    // alone doesn't ask for it.
    if (order && !text_in(r, text::taken, n).empty() &&
        !occ_locate_value(order.get(), seed_order::value::followers, head_of(r)->address))
      tell(numbered(order.get(), "Order ") + " doesn't list invoice " + text_in(r, text::number));
  }
}

// The other direction of the link in check_invoice: an invoice among the followers must not be
// voided and must name this order.
void seed_books::check_shipments(const record_buffer* order) {
  for (int n = occ_count_values(order, seed_order::value::followers); n; --n) {
    const record_ptr r(rcred(db, occ_value(order, seed_order::value::followers, n)));
    // Followers can be of other kinds, so the record's file decides. A follower that can't be read
    // is passed over as well.
    if (!r || head_of(r.get())->file != company_table(db, T_SEED_INVOICE, seed_invoice::table)) continue;
    const bool stands = !(fixed_int(r.get(), seed_invoice::fixed::flags) & seed_invoice::flags::voided) &&
                        occ_locate_value(r.get(), seed_invoice::value::order, head_of(order)->address);
    if (!stands) tell(numbered(order, "Order ") + " lists an invoice that doesn't ship it");
  }
}

// Unlike in check_shipments, a listed record that can't be read is told as a fault.
void seed_books::check_receipts(const record_buffer* order) {
  for (int n = occ_count_values(order, seed_purchase_order::value::purchases); n; --n) {
    const record_ptr r(rcred(db, occ_value(order, seed_purchase_order::value::purchases, n)));
    // Purchases and process sheets stand in the same list. The file tells them apart, and with it
    // where the flags are and which field names the order.
    const bool is_sheet = r && head_of(r.get())->file == company_table(db, T_PROCESS, process::table);
    const fixed_place flags = is_sheet ? process::fixed::flags : seed_purchase::fixed::flags;
    // The purchase's voided bit is tested on sheets too, so both tables must keep it the same.
    const bool stands =
        r && !(fixed_int(r.get(), flags) & seed_purchase::flags::voided) &&
        occ_locate_value(r.get(), is_sheet ? process::value::contract : seed_purchase::value::order,
                         head_of(order)->address);
    if (!stands) tell(numbered(order, "Purchase order ") + " lists a purchase that doesn't receive it");
  }
}

// A sheet has an entry of its number, and that a journal record. What a line posts to the inventory account
// is what its lot has gained or lost.
void seed_books::check_sheet(const record_buffer* r) {
  using text = process::text;
  using value = process::value;
  using is = process::flags;
  const std::string number = text_in(r, text::number), whose = "Sheet " + number;
  const record_ptr entry(rcred(db, occ_value(r, value::entry, 1)));
  const record_ptr journal(rcred(db, occ_value(entry.get(), seed_entry::value::journal, 1)));
  if (text_in(entry.get(), seed_entry::text::number) != number)
    return tell(whose + " has no entry of its number");
  if (!journal) return tell(whose + " has no journal record");
  const std::int64_t flags = fixed_int(r, process::fixed::flags);
  // A sheet that is unfinished or a bill of materials may have no moves at all: check_line tells
  // of any that it finds.
  const bool has_moved = !(flags & (is::voided | is::unfinished | is::bill_of_materials));
  // Comes after the tests for entry and journal, so a voided sheet must still have both.
  if (flags & is::voided) return;
  // Either field may be the shorter one, for a line can lack a variety or a lot at its end. A
  // count too low would shift the postings looked up for the lines made.
  const int from_lines =
      std::max(occ_count_values(r, value::from_variety), occ_count_values(r, value::from_lot));
  // Lines without postings only pass on what others have taken.
  amount unposted = 0;
  // `posting`: that of the line's stock account, in the entry.
  const auto check_line = [&](int n, int moved_text, int posting) {
    const std::string moved = text_in(r, moved_text, n);
    const lot_move m = stored_move(0, 0, moved);
    const amount cents = posted_by(m);
    const auto line = static_cast<int>(number_in(entry.get(), seed_entry::text::line_posting, posting));
    // Gathered over both kinds of line and judged at the end: -300 taken and 300 passed on come to
    // 0, though neither was posted.
    if (!line) unposted += cents;
    if (!moved.empty() && (!has_moved || (line && cents != posted_to_stock(journal.get(), line))))
      tell(whose + " has moved other cents in line " + std::to_string(n) +
           " than it has posted: file it again");
  };
  // The entry has two postings for each line, those taken first and those made after them. A line
  // taken uses the second of its pair, a line made the first. With three lines taken, these use 2,
  // 4 and 6, and the first two made use 7 and 9.
  for (int n = occ_count(r, text::from_moved); n; --n) check_line(n, text::from_moved, 2 * n);
  for (int n = occ_count(r, text::to_moved); n; --n) check_line(n, text::to_moved, 2 * (from_lines + n) - 1);
  if (unposted) tell(whose + " has moved other cents than it has posted: file it again");
}

// Compares a list in the record with what collect_lists expects there. With A and B expected and
// A, A and C listed, it tells that A is there twice, that C has no open line and that B is
// missing.
void seed_books::check_list(const record_buffer* r, int field, const std::string& whose) {
  const table_slot table = seed_goods(r).is_lot() ? T_LOT : T_ITEM;
  // `missing` is a copy, so what is struck off here leaves `listed` as it was.
  std::set<mlDMA> missing = listed[{head_of(r)->address, table, field}], met;
  for (int n = occ_count_values(r, field); n; --n) {
    const mlDMA document = occ_value(r, field, n);
    if (!document) continue;
    const record_ptr named(rcred(db, document));
    const std::string what = named ? "document " + text_in(named.get(), 1) : "a document that isn't there";
    // Must come before the test against `missing`: a second mention was struck off already and
    // would be told as having no open line.
    if (!met.insert(document).second)
      tell(whose + " lists " + what + " twice");
    else if (!missing.erase(document))
      tell(whose + " lists " + what + ", which has no open line for it");
  }
  for (const mlDMA document : missing)
    tell(whose + " doesn't list document " + text_in(record_ptr(rcred(db, document)).get(), 1));
}

void seed_books::check_lot(const record_buffer* r) {
  const seed_goods lot(r);
  const std::string whose = "Lot " + lot.number();
  const mlDMA address = head_of(r)->address;
  const record_buffer* const variety = lot.variety();
  // The steps below need the variety's address and unit. Such a lot adds nothing to `counted_in`
  // or `lots_of`.
  if (!variety) return tell(whose + " is of no variety");
  if (!lot_numbers.insert(lot.number()).second) tell("Two have the number of lot " + lot.number());
  const mlDMA of = head_of(variety)->address;
  const seed_goods counts(variety);
  // `in_variety` starts in the lot's unit and to_uom changes it in place to the variety's. Without
  // stock there is nothing to convert, so units that don't convert matter only for a lot that has
  // some.
  amount stock = stock_of(lot), in_variety = stock;
  const bool is_counted = !stock || to_uom(&in_variety, {lot.unit(), own_package(lot)},
                                           {counts.unit(), own_package(counts)}, lot);
  if (!is_counted || in_variety != fixed_int(r, lot::fixed::variety_stock))
    tell(whose + " counts as other stock in its variety than it has");
  // Adds the figure as stored, not the one just worked out, so that check_variety tests the
  // variety's sum against what its lots say.
  counted_in[of] += fixed_int(r, lot::fixed::variety_stock);
  // A dormant lot needn't be in its variety's list, but its stock was still counted above.
  if (!lot.has_status("DRM")) lots_of[of].push_back(address);
  // A lot that no document has moved gets 0 here, so any stock it has is told.
  if (stock != moved[address]) tell(whose + " has other stock than its documents have moved");
  // Cost is compared only where the lot keeps a worth. A correction comes on top of the documents:
  // 1000 posted and 50 corrected must make 1050.
  const bool is_worth_told = occ_count(r, lot::text::worth) > 0;
  if (is_worth_told && total(worth_of_stock(lot)) != cents[address] + number_in(r, lot::text::corrected))
    tell(whose + " is worth something else than its documents have posted");
  if (number_in(r, lot::text::corrected))
    tell(whose + " has a corrected cost that the books don't know: correct it once more on LOTCOST");
  check_list(r, lot::value::orders, whose);
}

// Needs check_lot to have gone through the lots, as it reads `counted_in` and `lots_of`.
void seed_books::check_variety(const record_buffer* r) {
  const std::string whose = numbered(r, "Variety ");
  const mlDMA address = head_of(r)->address, master = occ_value(r, variety::value::master, 1);
  const seed_goods counts_loose(r);
  const amount loose = number_in(r, variety::text::loose_stock);
  // Loose stock of 20 and lots that count as 30 and 50 must make 100.
  if (fixed_int(r, variety::fixed::stock) != loose + counted_in[address])
    tell(whose + " has other stock than its lots");
  if (loose != moved[address]) tell(whose + " has other loose stock than its documents have moved");
  if (!text_in(r, variety::text::loose_worth).empty() &&
      total(worth_of_stock(counts_loose)) != cents[address])
    tell(whose + " has loose stock that is worth something else than its documents have posted");

  std::vector<mlDMA>& lots = lots_of[address];
  std::vector<mlDMA> named;
  for (int n = occ_count_values(r, variety::value::lots); n; --n)
    named.push_back(occ_value(r, variety::value::lots, n));
  // Sorted because the order in the list doesn't matter. Vectors and not sets, so a lot that is
  // listed twice makes a difference.
  std::ranges::sort(lots);
  std::ranges::sort(named);
  if (lots != named) tell(whose + " doesn't list exactly its lots");

  // Master and substitute must name each other: first upwards from this variety, then down to
  // those that it lists. An address of 0 means there is none.
  const record_ptr above(master ? rcred(db, master) : nullptr);
  if (master && !occ_locate_value(above.get(), variety::value::substitutes, address))
    tell(whose + " isn't among the substitutes of its master");
  for (int n = occ_count_values(r, variety::value::substitutes); n; --n) {
    const mlDMA at = occ_value(r, variety::value::substitutes, n);
    const record_ptr substitute(at ? rcred(db, at) : nullptr);
    if (at && occ_value(substitute.get(), variety::value::master, 1) != address)
      tell(whose + " has a substitute that doesn't know it");
  }
  check_list(r, variety::value::orders, whose);
  check_list(r, variety::value::purchase_orders, whose);
}
}

int check_seed(int db, const tell_fault& tell) {
  // Gives 0, the same as for books without faults, where there are no varieties or lots to check.
  if (!has_table(db, variety::table) || !has_table(db, lot::table)) return 0;
  // Has a name so that it lasts until the return; an unnamed one would end with this line.
  const flag_scope quiet(current_pws(), flag::quiet);
  for (const auto& [slot, name] : used_tables)
    if (has_table(db, name))
      get_global_record()->tables[slot][db].number =
          static_cast<std::uint16_t>(company_table(db, slot, name));
  // Only the first two members are given, so `db` and `tell_caller` must stay first in the struct.
  seed_books books{db, tell};
  books.collect_moves(seed_invoice::table, seed_invoice::value::variety, seed_invoice::value::lot,
                      seed_invoice::text::moved, seed_invoice::fixed::flags);
  books.collect_moves(seed_purchase::table, seed_purchase::value::variety, seed_purchase::value::lot,
                      seed_purchase::text::moved, seed_purchase::fixed::flags);
  // A sheet is gone through twice, as what it takes and what it makes stand in separate fields.
  books.collect_moves(process::table, process::value::from_variety, process::value::from_lot,
                      process::text::from_moved, process::fixed::flags);
  books.collect_moves(process::table, process::value::to_variety, process::value::to_lot,
                      process::text::to_moved, process::fixed::flags);
  books.collect_moves("jn", seed_entry::value::variety, seed_entry::value::lot, seed_entry::text::moved,
                      seed_entry::fixed::flags);
  // These passes must be done before the first check_list, or documents would be told as having no
  // open line.
  books.collect_lists(seed_order::table, "Order ");
  books.collect_lists(seed_purchase_order::table, "Purchase order ");
  books.collect_lists(process::table, "Sheet ");
  // Lots go before varieties. The other way round, the sums and lists of lots would still be empty
  // and varieties with stock in lots would be told.
  for_each_record(db, lot::table, [&](const record_buffer* r) { books.check_lot(r); });
  for_each_record(db, variety::table, [&](const record_buffer* r) { books.check_variety(r); });
  // Lots aren't among these, as check_lot compares their numbers itself.
  books.check_numbers(variety::table, "variety ");
  books.check_numbers(seed_order::table, "order ");
  books.check_numbers(seed_purchase_order::table, "purchase order ");
  books.check_numbers(process::table, "sheet ");
  books.check_numbers(seed_invoice::table, "invoice ");
  // The purchase names its number's field; the calls above rely on the default, 1.
  books.check_numbers(seed_purchase::table, "purchase ", seed_purchase::text::number);
  // Only varieties and lots are known to be there, so the other tables are asked for before they
  // are read.
  if (has_table(db, seed_order::table))
    for_each_record(db, seed_order::table, [&](const record_buffer* r) {
      books.check_lines(r);
      books.check_shipments(r);
    });
  if (has_table(db, seed_invoice::table))
    for_each_record(db, seed_invoice::table, [&](const record_buffer* r) { books.check_invoice(r); });
  if (has_table(db, seed_purchase::table))
    for_each_record(db, seed_purchase::table, [&](const record_buffer* r) { books.check_purchase(r); });
  if (has_table(db, process::table))
    for_each_record(db, process::table, [&](const record_buffer* r) { books.check_sheet(r); });
  if (has_table(db, seed_purchase_order::table))
    for_each_record(db, seed_purchase_order::table, [&](const record_buffer* r) { books.check_receipts(r); });
  return books.faults;
}
