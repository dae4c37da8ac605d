// Counts back from the account's balance: the days that are asked for are mostly recent ones.
#include "rebuild.h"
#include <set>
#include "bookkit/company.h"
#include "pws.h"
#include "slotio/items.h"
#include "tables/gl.h"
#include "tables/tj.h"

static std::int64_t posted_since(int db, mlDMA account, int first) {
  const company_index by_account(db, T_TJ, tj::table, tj::index::gl);
  if (!by_account.handle) return 0;
  char wanted[most_key_bytes + 8] = {};
  put_key_number(wanted, by_account.handle, 1, account);
  put_key_number(wanted, by_account.handle, 2, first);
  std::uint8_t key[sizeof wanted];
  std::memcpy(key, wanted, sizeof key);
  std::set<mlDMA> seen;  // a record has a key for each of its lines
  std::int64_t sum = 0;
  for (mlDMA at = ixbest(db, by_account.handle, key); at && !std::memcmp(key, wanted, sizeof account);
       at = ixstep(db, by_account.handle, key, 1)) {
    const record_ptr posted(seen.insert(at).second ? rcred(db, at) : nullptr);
    if (!posted || fixed_int(posted.get(), tj::fixed::flags) & tj::flags::voided) continue;
    int line = 1;
    for (const char* text = occ_text(posted.get(), tj::text::amount, 1); text; text = list_next(text), ++line)
      if (occ_value(posted.get(), tj::value::account, line) == account) sum += text_to_int64(text);
  }
  return sum;
}

std::int64_t account_balance_at(mlDMA account, std::uint16_t day) {
  const int db = database_or_current(0);
  const flag_scope quiet(current_pws(), flag::quiet);
  std::int64_t balance = 0;
  // In one change, so that nobody posts between the reading of the balance and that of the journal.
  const auto work_out = [&] {
    const record_ptr r(rcredf(db, account, company_table(db, T_GL, gl::table)));
    balance = r ? fixed_int(r.get(), gl::fixed::balance) - posted_since(db, account, day + 1) : 0;
    return true;
  };
  if (account && !all_or_nothing(db, work_out)) work_out();  // a company that can only be read
  return balance;
}
