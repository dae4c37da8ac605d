#include "postings.h"
#include "alerts/alerts.h"
#include "bookkit/company.h"
#include "ledger.h"
#include "slotio/accounts.h"
#include "slotio/items.h"
#include "tables/ap.h"
#include "tables/ar.h"
#include "tables/gl.h"
#include "tables/name.h"
#include "tables/tj.h"
#include "task_blocks.h"

// The task's block

struct postings_block {
  char state[100];
};

void ini_G_postings() {
  if (make_task_block<&PWS::postings_block>()) register_version("14.2(A)", "POSTINGS");
}
[[maybe_unused]] static const bool entered =
    enter_task_block<&PWS::postings_block>(task_block_order::postings, ini_G_postings);

char* tj_state() {
  ini_G_postings();
  return current_pws()->postings_block->state;
}

void tj_begin(int) { *tj_state() = 0; }

// Reading a journal record

const partner_kind partner_kinds[2] = {
    {gl::flags::receivable, name::value::customer, ar::fixed::balance, "customer"},
    {gl::flags::payable, name::value::vendor, ap::fixed::balance, "vendor"}};

bool counts(const record_buffer* r) { return r && !(fixed_int(r, tj::fixed::flags) & tj::flags::voided); }

constexpr mlDMA mark = 1;  // of an account that was chosen by hand: addresses are even

int posting_in(const record_buffer* document, int field, int line) {
  return static_cast<int>(number_in(document, field, line));
}

composite_account posted_account(const record_buffer* r, int posting) {
  if (posting < 1) return {};
  composite_account a = line_account_in(r, tj::value::account, posting);
  a.account &= ~mark;
  return a;
}

amount posted_amount(const record_buffer* r, int posting) {
  return posting < 1 ? 0 : number_in(r, tj::text::amount, posting);
}

void for_each_posting(const record_buffer* r, const std::function<void(mlDMA, amount)>& each) {
  int line = 0;
  for (const char* text = occ_text(r, tj::text::amount, 1); text && text_length(text); text = list_next(text))
    each(occ_value(r, tj::value::account, ++line) & ~mark, text_to_int64(text));
}

// Balances

void add_to_account(record_buffer* account, amount by) {
  const amount balance = fixed_int(account, gl::fixed::balance) + by;
  put_fixed_int(account, gl::fixed::balance, balance);
  put_fixed_int(account, gl::fixed::shown_balance, balance);
}

namespace {

// What an account loses with the old version of a journal record, and gains with the new one.
struct account_change {
  amount before = 0, after = 0;
  bool posted_to = false;
};

// A name that has no record of that kind, a walk-in customer, has no balance either.
bool move_partner(int db, const partner_kind& kind, mlDMA name, amount by) {
  if (!by || !name) return true;
  const mlDMA address = occ_value(record_ptr(rcred(db, name)).get(), kind.link, 1);
  record_ptr partner(rcredl(db, address));
  if (!partner) return !address;
  put_fixed_int(partner.get(), kind.balance, fixed_int(partner.get(), kind.balance) + by);
  return rcwrtd(db, partner);
}

bool move_account(int db, mlDMA address, const account_change& change, mlDMA old_name, mlDMA new_name) {
  record_ptr account(rcredlf(db, address, company_table(db, T_GL, gl::table)));
  if (!account && change.posted_to)
    show_alert(alert::plain, "An account of this document is no longer on file.");
  if (!account) return !change.posted_to;
  const amount by = change.after - change.before;
  for (const partner_kind& kind : partner_kinds) {
    if (!(fixed_int(account.get(), gl::fixed::flags) & kind.account_flag)) continue;
    const bool moved = old_name == new_name ? move_partner(db, kind, new_name, by)
                                            : move_partner(db, kind, old_name, -change.before) &&
                                                  move_partner(db, kind, new_name, change.after);
    if (!moved) return false;
  }
  if (!by) return true;
  add_to_account(account.get(), by);
  return rcwrtd(db, account);
}

// It may have been deleted at another station while the document stood on the screen.
bool name_is_on_file(int db, mlDMA name) {
  if (!name || record_ptr(rcred(db, name))) return true;
  show_alert(alert::plain, "The name of this document is no longer on file.");
  return false;
}

// THE RULE THAT KEEPS THE BOOKS RIGHT. The journal is the truth. A journal record counts unless it is marked
// voided, and every balance is the sum of the lines that count: an account's of its own lines, a customer's
// or vendor's of the receivable or payable lines under his name.
//
// So journal records are written and deleted here and nowhere else. What stood on file, whatever the caller
// believes, leaves the balances, and what stands there now enters them, all in one change of the database:
// nothing is done twice, and a station that dies has done all of it or nothing.
//
// `now` null deletes the record at `address`; address 0 is a new one. Gives the address, 0 after a failure.
mlDMA settle(int db, mlDMA address, const record_buffer* now, int table) {
  PWS* const task = current_pws();
  const flag_scope callers_new_record(task, flag::keep_locked, false), lean(task, flag::no_stored_copy);
  mlDMA written = 0;
  const bool done = all_or_nothing(db, [&] {
    record_ptr stored(address ? rcredlf(db, address, table) : rcalc(db, table));
    if (!stored) {
      show_alert(alert::plain, "The journal record of this document can't be read.");
      return false;
    }
    const mlDMA old_name = occ_value(stored.get(), tj::value::name, 1),
                new_name = occ_value(now, tj::value::name, 1);
    if (new_name != old_name && !name_is_on_file(db, new_name)) return false;
    std::map<mlDMA, account_change> changes;
    if (counts(stored.get()))
      for_each_posting(stored.get(), [&](mlDMA account, amount a) { changes[account].before += a; });
    if (counts(now))
      for_each_posting(now, [&](mlDMA account, amount a) {
        changes[account].after += a;
        changes[account].posted_to = true;
      });
    if (now) rccpy(now, stored.get());
    written = now ? rcwrtd(db, stored) : rcdel(db, stored) ? address : 0;
    return written && std::all_of(changes.begin(), changes.end(), [&](const auto& c) {
             return !c.first || move_account(db, c.first, c.second, old_name, new_name);
           });
  });
  return done ? written : 0;
}

record_ptr scratch_record() {
  const flag_scope callers_new_record(current_pws(), flag::keep_locked, false);
  return record_ptr(rctmp());
}

// Field by field, in the order in which they lie in the record.
record_ptr record_of(const posting_block& block) {
  record_ptr made = scratch_record();
  record_buffer* const r = made.get();
  int count = 0;
  while (block.lines && block.lines[count].account != end_of_postings) ++count;
  const auto put_column = [&](int field, auto value_of) {
    for (int n = 0; n < count; ++n)
      if (const mlDMA value = value_of(block.lines[n]); value || field == tj::value::account)
        occ_put_value(r, field, n + 1, value);
  };
  occ_put_value(r, tj::value::document, 1, block.document);
  occ_put_value(r, tj::value::name, 1, block.account);
  put_column(tj::value::account, [](const posting_line& line) { return line.account; });
  for (int n = 0; n < 4; ++n)
    put_column(tj::value::centre_1 + n, [n](const posting_line& line) { return line.part[n]; });
  put_column(tj::value::job, [](const posting_line& line) { return line.job; });
  put_fixed_int(r, tj::fixed::flags, block.kind);
  put_fixed_int(r, tj::fixed::kind, block.source);
  put_fixed_int(r, tj::fixed::date, block.day);
  std::string amounts;
  for (int n = 0; n < count; ++n) amounts += (n ? "\xFF" : "") + std::to_string(block.lines[n].amount);
  occ_put_text(r, tj::text::amount, 0, amounts.c_str());
  return made;
}

bool is_on_file(const record_buffer* r) { return is_valid(r) && head_of(r)->address; }

// The buffer shows the new flags only when they are on file.
bool write_with_flags(int db, record_buffer* r, std::int64_t flags) {
  const std::int64_t before = fixed_int(r, tj::fixed::flags);
  put_fixed_int(r, tj::fixed::flags, flags);
  if (settle(db, head_of(r)->address, r, head_of(r)->file)) return true;
  put_fixed_int(r, tj::fixed::flags, before);
  return false;
}

}

std::int64_t posted_to_name(int db, std::uint64_t name, std::uint32_t account_flag) {
  const company_index by_kind(db, T_TJ, tj::table, tj::index::kind);
  if (!by_kind.handle || !name) return 0;
  const index_segment* const segments = index_of(by_kind.handle).segments;
  const int compared = key_bytes(segments[0]) + key_bytes(segments[1]);
  amount sum = 0;
  const auto add = [&](mlDMA account, amount a) {
    if (fixed_int(record_ptr(rcred(db, account)).get(), gl::fixed::flags) & account_flag) sum += a;
  };
  for (int kind = tj::kind::disbursement; kind <= tj::kind::entry; ++kind) {
    char wanted[most_key_bytes + 8] = {};
    put_key_number(wanted, by_kind.handle, 1, kind);
    put_key_number(wanted, by_kind.handle, 2, name);
    std::uint8_t key[sizeof wanted];
    std::memcpy(key, wanted, sizeof key);
    for (mlDMA at = ixbest(db, by_kind.handle, key); at && !std::memcmp(key, wanted, compared);
         at = ixstep(db, by_kind.handle, key, 1))
      if (const record_ptr r{rcred(db, at)}; counts(r.get())) for_each_posting(r.get(), add);
  }
  return sum;
}

std::uint64_t tj_create(int database, int tj_file, const posting_block* block) {
  const record_ptr previous(block->previous);
  const record_ptr now = record_of(*block);
  return now ? settle(database, is_on_file(previous.get()) ? head_of(previous.get())->address : 0, now.get(),
                      tj_file)
             : 0;
}

bool tj_delete(int database, record_buffer* r) {
  const record_ptr taken_over(r);
  return !is_on_file(r) || settle(database, head_of(r)->address, nullptr, head_of(r)->file);
}

bool tj_take_back(int database, record_buffer* r) {
  return !is_on_file(r) || write_with_flags(database, r, fixed_int(r, tj::fixed::flags) | tj::flags::voided);
}

bool tj_write(int database, record_buffer* r) {
  return is_on_file(r) && write_with_flags(database, r, fixed_int(r, tj::fixed::flags) & ~tj::flags::voided);
}

std::uint64_t tj_void(int database, record_buffer* r) {
  const record_ptr reversal = scratch_record();
  if (!is_on_file(r) || !reversal) return 0;
  const std::int64_t flags = fixed_int(r, tj::fixed::flags);
  rccpy(r, reversal.get());
  int line = 0;
  for_each_posting(r, [&](mlDMA, amount a) { put_number_in(reversal.get(), tj::text::amount, ++line, -a); });
  put_fixed_int(reversal.get(), tj::fixed::flags, flags | tj::flags::voided | tj::flags::second);
  mlDMA address = 0;
  if (all_or_nothing(database, [&] {
        return tj_take_back(database, r) &&
               (address = settle(database, 0, reversal.get(), head_of(r)->file));
      }))
    return address;
  put_fixed_int(r, tj::fixed::flags, flags);
  return 0;
}
