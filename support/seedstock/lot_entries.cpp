/*
 * Turns a change of a lot that has no document of its own into an entry, its journal record and a
 * move of the lot. posting_lot_entries takes the lock of the entries' table and runs the caller's
 * change in one piece; inside that, post_lot_entry picks the accounts, draws a number and writes.
 * The number is only free while that lock is held, so the one must run within the other. Accounts
 * are looked for from the particular to the general: lot, variety, then company.
 */
#include "lot_entries.h"

#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "get/common.h"
#include "global_record.h"
#include "masters/links.h"
#include "postings/postings.h"
#include "pws.h"
#include "seriesdefs/seriesdefs.h"
#include "slotio/items.h"
#include "tables/defaults.h"
#include "tables/ee.h"
#include "tables/lot.h"
#include "tables/seed_entry.h"
#include "tables/tj.h"
#include "tables/variety.h"

namespace {
// The account comes by value, so a default centre put in here doesn't reach the caller's copy.
posting_line line_on(composite_account a, amount cents) {
  if (!a.centres[0]) a.centres[0] = get_global_record()->default_centre;
  return posting_to(a, cents);
}

// Of the lot, else of its variety, which may name further centres; else the company's.
composite_account stock_account(int db, const seed_goods& lot) {
  composite_account own = account_of(lot, lot::accounts::inventory, variety::accounts::inventory);
  const auto of_variety = [&](int part) {
    return occ_value(lot.variety(), variety::value::accounts + part, variety::accounts::inventory);
  };
  // When parts 0 and 1 are the variety's own, the remaining parts are taken from the variety too.
  // A lot with an account that differs there keeps just what it names.
  if (own.account && own[0] == of_variety(0) && own[1] == of_variety(1))
    for (int part = 2; part < composite_account::parts; ++part) own[part] = of_variety(part);
  if (own.account) return own;
  const record_ptr defaults(rcone(db, defaults::record));
  return {occ_value(defaults.get(), defaults::value::accounts, defaults::accounts::inventory)};
}
}

composite_account company_account(int db, int place) {
  const record_ptr company(rcone(db, defaults::record));
  return {occ_value(company.get(), defaults::value::accounts, place),
          {occ_value(company.get(), defaults::value::accounts, place + 1)}};
}

composite_account standard_cost_account(int db) {
  composite_account a;
  // The account named in the setting wins, but only if defaccount makes one of it; else the
  // company's defaults decide.
  if (const std::string named = get::setting("INVENTORYCOSTVARIANCE", -1); !named.empty())
    defaccount(named.c_str(), &a);
  return a.account ? a : company_account(db, defaults::accounts::cost_variance);
}

composite_account variance_account(int db) {
  const composite_account own = standard_cost_account(db);
  return own.account ? own : company_account(db, defaults::accounts::cost_of_sales);
}

std::string next_entry_number(int db) {
  constexpr const char *module = "jn", *key = "no";
  const char* station = get_global_record()->station_code;
  char number[30];
  text_copy_max(number, number_unseen(db, module, key, station).c_str(), sizeof number - 1);
  // The series may propose a number that entries already have, so it counts on until none is
  // found.
  while (!records_numbered(db, T_JN, number).empty() && next_number_text(number)) {
  }
  series_filed(db, module, key, 0, station, number);
  return number;
}

bool posting_lot_entries(int db, const std::function<bool()>& change) {
  const std::uint64_t numbers = chain_key(table_number(db, T_JN));
  // Stands before the lock, and so lives until after rcdunlok: alerts from within the change wait
  // until others can draw numbers again.
  const held_alerts until_unlocked;
  if (!rcdlok(db, numbers)) return false;
  const bool done = all_or_nothing(db, change);
  rcdunlok(db, numbers);
  return done;
}

// A new company may not have told all its accounts yet.
static const char* lacking_account(const composite_account& stock, const lot_entry& e) {
  if (!stock.account) return "inventory";
  if (e.against.account) return nullptr;
  return e.kind == std::string_view(entry_of::count) ? "the offset of balance adjustments" : "cost variances";
}

bool post_lot_entry(int db, const lot_entry& e) {
  using columns = seed_entry::text;
  const seed_goods lot(e.moved.lot, db);
  const composite_account stock = stock_account(db, lot);
  const amount cents = total(e.moved.cents);
  // Without cents no account is needed, so a lot can be counted before the company has told its
  // accounts.
  if (const char* what = cents ? lacking_account(stock, e) : nullptr) {
    show_alert(alert::plain, (std::string("The company's defaults have no account for ") + what).c_str());
    return false;
  }
  const record_ptr entry(rcalc(db, table_number(db, T_JN)));
  const std::string number = next_entry_number(db);
  occ_put_text2(entry.get(), columns::number, 1, number.c_str());
  occ_put_text2(entry.get(), columns::kind, 1, e.kind);
  if (*e.told) occ_put_text2(entry.get(), columns::kind, 2, e.told);
  put_fixed_int(entry.get(), seed_entry::fixed::flags, seed_entry::flags::inventory_change);
  current_pws()->raise(flag::keep_locked);
  // The first of two writes: the journal record and the lot's move need the entry's address. What
  // they give back is filled in below and written at the end.
  const mlDMA address = rcwrt(db, entry.get());

  const posting_line postings[] = {line_on(stock, cents), line_on(e.against, -cents), {0, end_of_postings}};
  const bool agrees = !e.moved.quantity && !cents;  // a count, with the books: it posts nothing
  // Where nothing differs, the block starts at the closing line. Otherwise the two postings offset
  // each other: 500 to inventory, -500 to the other account.
  const posting_block block{.document = address,
                            .kind = tj::flags::normal,
                            .day = e.day,
                            .source = tj::kind::entry,
                            .lines = agrees ? std::end(postings) - 1 : postings};
  const mlDMA journal = address ? tj_create(db, table_number(db, T_TJ), &block) : 0;
  std::vector<lot_move> moved = {e.moved};
  // The entry may have been written by now, so callers must let their change fail on false.
  if (!journal || !post_lot_move(db, {address, number, e.day}, {}, moved)) return false;

  occ_put_value(entry.get(), seed_entry::value::journal, 1, journal);
  occ_put_value(entry.get(), seed_entry::value::variety, 1, e.moved.variety);
  occ_put_value(entry.get(), seed_entry::value::lot, 1, e.moved.lot);
  put_number_in(entry.get(), columns::quantity, 1, e.moved.quantity);
  if (!agrees) put_number_in(entry.get(), columns::line_posting, 1, 1);
  if (e.cost) put_number_in(entry.get(), columns::unit_cost, 1, e.cost);
  // The place tells the kind: occurrence 2 stands for a whole day, 1 for less.
  // collector::take_count reads it back that way.
  if (e.known) put_number_in(entry.get(), columns::known, e.known->whole_day ? 2 : 1, e.known->moved);
  occ_put_text2(entry.get(), columns::unit, 1, lot.unit().c_str());
  occ_put_text2(entry.get(), columns::package, 1, e.moved.place.c_str());
  // Taken from the vector that post_lot_move was given, not from `e`, so that what is stored is
  // the move as it stands after posting.
  occ_put_text2(entry.get(), columns::moved, 1, moved[0].as_text().c_str());
  return rcwrt(db, entry.get()) != 0;
}
