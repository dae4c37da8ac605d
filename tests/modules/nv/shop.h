// The till of the sample company.
#pragma once
#include <map>
#include "get/common.h"
#include "get/get.h"
#include "rightskit/rightskit.h"
#include "slotio/items.h"
#include "tables/defaults.h"
#include "tables/tj.h"
#include "tests/fixtures/print_service.h"
#include "tests/fixtures/session.h"
#include "textops/textops.h"

// Account numbers, used as keys into what posted() returns.
constexpr const char *drawer = "1010", *cards = "1050";

// The sign is written apart because -50 / 100 is 0 and would lose it: -50 gives "-0.50".
inline std::string money(amount cents) {
  char text[32];
  std::snprintf(text, sizeof text, "%s%ld.%02ld", cents < 0 ? "-" : "", std::abs(cents) / 100,
                std::abs(cents) % 100);
  return text;
}

struct shop : sample_company {
  explicit shop(const std::string& option = "") {
    const int db = open();
    record_ptr settings(rconel(db, defaults::record));
    char hash[100];
    hash_password("boss", hash, sizeof hash - 1);
    // Tests that are asked for the supervisor password answer "boss".
    occ_put_text(settings.get(), defaults::text::settings, defaults::settings::supervisor_password, hash);
    if (!option.empty()) occ_insert(settings.get(), defaults::text::options, 1, option.c_str());
    rcwrtd(db, settings);
    close();
  }

  template <class Visit>
  void each(const char* table, Visit visit) {
    const int db = open();
    for (mlDMA at = mlfirst(db, dadfil(db, table)); at; at = mlget(db, at, 1))
      visit(record_ptr(rcred(db, at)).get());
  }

  // What the sales have posted, by account.
  std::map<std::string, amount> posted(const char* since = "") {
    std::map<std::string, amount> sums;
    each(tj::table, [&](record_buffer* r) {
      if (fixed_int(r, tj::fixed::kind) != tj::kind::sales_invoice ||
          fixed_int(r, tj::fixed::flags) & tj::flags::voided ||
          fixed_int(r, tj::fixed::date) < date_text_to_day(since))
        return;
      for (int n = occ_count(r, tj::text::amount); n > 0; --n)
        sums[get::number_of(T_GL, occ_value(r, tj::value::account, n))] += number_in(r, tj::text::amount, n);
    });
    return sums;
  }

  // By account and department, until that day.
  std::map<std::string, amount> posted_to_departments(const char* until) {
    std::map<std::string, amount> sums;
    each(tj::table, [&](record_buffer* r) {
      if (fixed_int(r, tj::fixed::flags) & tj::flags::voided ||
          fixed_int(r, tj::fixed::date) > date_text_to_day(until))
        return;
      for (int n = occ_count(r, tj::text::amount); n > 0; --n)
        sums[get::number_of(T_GL, occ_value(r, tj::value::account, n)) +
             get::number_of(T_GL, occ_value(r, tj::value::centre_1, n))] += number_in(r, tj::text::amount, n);
    });
    // Entries that cancel out are dropped, so that a map taken before a correction equals one
    // taken after it if no balance has changed.
    std::erase_if(sums, [](const auto& sum) { return !sum.second; });
    return sums;
  }

  amount stock(const char* item) {
    open();
    // on_hand counts in fractions of a unit, quantity_one to the unit; the division gives units.
    return on_hand(get::read(T_ITEM, get::find_exact(T_ITEM, 1, item)).get()) / quantity_one;
  }

  void set_devices(const std::string& preferences) const { set_station("POS PREFS T1=" + preferences); }

  // The card terminals' log, from which shared_tills also reads what was charged.
  std::string log() const { return contents(folder / "quorvald/kelmar.log"); }
};
