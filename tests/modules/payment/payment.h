// Receipts and checks.
#pragma once
#include <set>
#include "bookkit/bookkit.h"
#include "postings/postings.h"
#include "tables/ap.h"
#include "tables/tj.h"
#include "tables/vb.h"
#include "tests/fixtures/at_stations.h"
#include "tests/fixtures/clerks/payments.h"

// Gives tests of receipts and checks a second unpaid invoice, bills to pay, and figures read from
// the stored records. SetUp lets the base fixture prepare the books first, files Green's invoice,
// and only then starts counting, so accounts() shows what a test itself has done. The readers
// below go through the records and not the screens, so they can contradict what a script saw.
struct payment : invoice {
  void SetUp() override {
    invoice::SetUp();
    ASSERT_EQ(company.play(shovels + filed + "open NV\nenter GREEN | | 1 | SHOVEL\n" + filed), "");
    count_from_now();
  }

  // As a purchase invoice is filed: 10.00 of hardware and more.
  mlDMA add_bill(const char* number, const char* vendors_number, const char* vendor, amount owed,
                 std::int64_t flags = 0) const {
    record_ptr bill(rcalc(db, get_global_record()->tables[T_VB][db].number));
    occ_put_text(bill.get(), vb::text::number, 1, number);
    occ_put_text(bill.get(), vb::text::vendors_number, 1, vendors_number);
    occ_put_text(bill.get(), vb::text::account_posting, 1, "2");
    put_fixed_int(bill.get(), vb::fixed::flags, flags);
    // The bill is written before its journal, because the posting block names it as document and
    // needs its address. The journal's address then goes into the locked bill, which is written a
    // second time.
    const mlDMA address = rcwrtd(db, bill);
    const posting_line lines[] = {
        {owed, address_of(T_GL, "1230")}, {-owed, address_of(T_GL, "2010")}, {0, end_of_postings}};
    const posting_block block{.account = address_of(T_NAME, vendor),
                              .document = address,
                              .kind = tj::flags::normal,
                              .day = 46000,
                              .source = tj::kind::purchase_invoice,
                              .lines = lines,
                              .previous = nullptr};
    const mlDMA journal = tj_create(db, get_global_record()->tables[T_TJ][db].number, &block);
    record_ptr r = lock_of(db, T_VB, address);
    occ_put_value(r.get(), vb::value::journal, 1, journal);
    return rcwrtd(db, r);
  }
  amount owed_to(const char* vendor) const {
    const record_ptr who = read(T_NAME, vendor);
    return fixed_int(read_of(db, T_VENDOR, occ_value(who.get(), name::value::vendor, 1)).get(),
                     ap::fixed::balance);
  }
  // What counts on these accounts and has a centre: "1100.10".
  figures of_centres(const std::set<std::string>& accounts) const {
    figures centres;
    for (const mlDMA at : all(T_TJ)) {
      const record_ptr journal = read_of(db, T_TJ, at);
      if (fixed_int(journal.get(), tj::fixed::flags) & tj::flags::voided) continue;
      // Occurrences count from 1, so n runs from the last one down and stops at 0.
      for (int n = occ_count(journal.get(), tj::text::amount); n; --n) {
        const mlDMA centre = occ_value(journal.get(), tj::value::centre_1, n);
        const std::string account = name_of(T_GL, occ_value(journal.get(), tj::value::account, n));
        if (centre && accounts.contains(account))
          add(centres, account + name_of(T_GL, centre), number_in(journal.get(), tj::text::amount, n));
      }
    }
    return centres;
  }
  // Looks at the first record with that number. Without one the answer is false, as for an unpaid
  // one, so false doesn't prove that the record exists.
  bool is_paid(table_slot table, const char* number, fixed_place flags) const {
    for (const mlDMA at : all(table)) {
      const record_ptr r = read_of(db, table, at);
      if (text_in(r.get(), table == T_VB ? vb::text::number : nv::text::number) != number) continue;
      const record_ptr journal = read_of(db, T_TJ, occ_value(r.get(), 1, 1));
      const bool paid = fixed_int(r.get(), flags) & nv::flags::paid_up;
      // The journal has a paid flag of its own that must agree. A difference fails the test, but
      // the answer is still returned.
      EXPECT_EQ(!!(fixed_int(journal.get(), tj::fixed::flags) & tj::flags::paid), paid);
      return paid;
    }
    return false;
  }
};
