// What reports of a seed company can name; and its list of stock by lot, printed by a clerk: today's, and
// yesterday's without what has been sold since.
#include "bookkit/bookkit.h"
#include "grkit/lot_moves.h"
#include "reportgen/references.h"
#include "rightskit/rightskit.h"
#include "scriptcomp/scriptcomp.h"
#include "slotio/items.h"
#include "tables/lot.h"
#include "tables/seed_invoice.h"
#include "tables/tj.h"
#include "tables/variety.h"
#include "tests/fixtures/printed_papers.h"
#include "tests/fixtures/session.h"

namespace {

// The record is only in memory until the caller writes it, so further fields can be added first.
record_ptr new_record(int db, const char* table, int field, const char* text) {
  record_ptr r(rcalc(db, dadfil(db, table)));
  occ_put_text2(r.get(), field, 1, text);
  return r;
}

// Buys 100 of A17, 7 of a rejected lot and some seed without a lot, then sells 40 of A17 on an
// invoice dated today. The report for yesterday has to add those 40 back, while the one for today
// shows what is left.
TEST(stock_by_lot, goes_back_to_a_day) {
  sample_company company("seed");
  const int db = company.open();
  select_database(db);
  const printed_papers printed(company);
  // The user must exist before signing on, and the menu entries played below run in that session.
  ASSERT_TRUE(create_administrator("ANNA", "secret") && sign_on("ANNA", "secret"));
  ASSERT_TRUE(printed.begin(db));

  record_ptr r = new_record(db, variety::table, variety::text::number, "ZZSOY");
  occ_put_text2(r.get(), variety::text::variety_name, 1, "Gold");
  const mlDMA soy = rcwrtd(db, r);
  r = new_record(db, lot::table, lot::text::number, "A17");
  occ_put_value(r.get(), lot::value::variety, 1, soy);
  const mlDMA lot = rcwrtd(db, r);
  r = new_record(db, lot::table, lot::text::number, "A1");  // which nobody can sell
  occ_put_value(r.get(), lot::value::variety, 1, soy);
  occ_put_text2(r.get(), lot::text::status, 1, "RJT");
  const mlDMA rejected = rcwrtd(db, r);
  r = new_record(db, seed_invoice::table, seed_invoice::text::number, "1");
  // Written with rcwrt, which leaves the buffer with r: the move and the journal need the
  // invoice's address now, and the same record is completed and written again further down.
  const mlDMA invoice = rcwrt(db, r.get());
  // The third move names no lot. Its 96667 is a raw quantity, 9.6667 in units of quantity_one, and
  // prints as 9.67.
  std::vector<lot_move> bought{
      {soy, lot, 100 * quantity_one}, {soy, rejected, 7 * quantity_one}, {soy, 0, 96667}},
      sold{{soy, lot, -40 * quantity_one}};
  // The purchase is posted without a document, the sale under the invoice with today's date, so
  // only the sale can be undone for yesterday.
  ASSERT_TRUE(post_lot_move(db, {}, {}, bought) && post_lot_move(db, {invoice, "1", today()}, {}, sold));
  record_ptr journal(rcalc(db, dadfil(db, tj::table)));
  put_fixed_int(journal.get(), tj::fixed::date, today());
  put_fixed_int(journal.get(), tj::fixed::kind, tj::kind::sales_invoice);
  occ_put_value(journal.get(), tj::value::document, 1, invoice);
  // Journal and invoice point at each other: the journal already has the invoice's address, and
  // writing it here yields the address that the invoice needs.
  occ_put_value(r.get(), seed_invoice::value::journal, 1, rcwrtd(db, journal));
  occ_put_value(r.get(), seed_invoice::value::variety, 1, soy);
  occ_put_value(r.get(), seed_invoice::value::lot, 1, lot);
  // The invoice line keeps its own move as text beside the variety and lot, matching what was
  // posted.
  occ_put_text2(r.get(), seed_invoice::text::moved, 1, sold[0].as_text().c_str());
  ASSERT_TRUE(rcwrtd(db, r));
  r.reset(rcredl(db, lot));  // out of the way by now, but not on that day
  occ_put_text2(r.get(), lot::text::status, 1, "DRM");
  ASSERT_TRUE(rcwrtd(db, r) && settle_lot(db, lot));

  // A17 has 100 - 40 = 60 today and 60 + 40 = 100 yesterday. Both days show its present status,
  // DRM, as statuses aren't taken back.
  for (const auto& [days_ago, line] :
       {std::pair{0, "A1 RJT 7.00 Lb|A17 DRM 60.00 Lb"}, {1, "A1 RJT 7.00 Lb|A17 DRM 100.00 Lb"}}) {
    char date[12];
    date_day_to_mmddyyyy(static_cast<std::uint16_t>(today() - days_ago), date);
    // The variety is typed twice as both ends of a range. The script ends at the menu again, where
    // the next round starts.
    ASSERT_EQ(company.play("open LOTSTOCK\nenter " + std::string(date) +
                           " | ZZSOY | ZZSOY\npress F3\nexpect @L = Report Done\npress F9\nexpect menu"),
              "");
    const std::string text = printed.text();
    // This figure is the present one on both days: 60 of A17 and 9.6667 without a lot make 69.67.
    // The 7 of the rejected lot are left out.
    EXPECT_NE(text.find("ZZSOY Gold free now: 69.67 Lb"), text.npos) << text;
    EXPECT_NE(text.find(line), text.npos) << text;
    EXPECT_NE(text.find("without a lot 9.67 Lb"), text.npos) << text;
  }
}

// Its orders, say, lack some columns of the standard ones.
TEST(report_designer, names_only_data_that_seed_companies_have) {
  // Turns each field that the lookup offers into the text "$field OF file$", translates it as a
  // report would and compiles the result. Failures are collected with their translation, so one
  // run names them all instead of stopping at the first.
  sample_company company("seed");
  const int db = company.open();
  select_database(db);
  const data_lookup lookup = read_lookup(db);
  std::string unknown;
  for (const std::string& file : lookup.files())
    for (const data_entry* e : lookup.fields_of(file)) {
      data_words words{lookup, db, file};
      const std::string text = translate(words, "$" + e->field + " OF " + file + "$").text;
      if (!script_compile(db, text.c_str())) unknown += e->field + " OF " + file + ": " + text + "\n";
    }
  EXPECT_EQ(unknown, "");
}

}
