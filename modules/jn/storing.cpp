// From the screen into the books, and back.
#include <algorithm>
#include <array>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <utility>

#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "get/journals.h"
#include "jn.h"
#include "jobcost/charges.h"
#include "modules/document/finding.h"
#include "modules/document/job_accounts.h"
#include "modules/document/journal.h"
#include "modules/document/serial_numbers.h"
#include "modules/document/stock_accounts.h"
#include "rebuild/rebuild.h"
#include "screen/screen.h"
#include "tables/defaults.h"
#include "tables/gl.h"
#include "tables/inventory.h"
#include "tables/inventoryaux.h"
#include "tables/job.h"
#include "tables/name.h"
#include "tables/tj.h"

namespace {

constexpr std::uint32_t own_flags =
    jn::flags::voided | jn::flags::refiled | jn::flags::inventory_change | jn::flags::for_job;

bool is_for_jobs(const document_block& b) { return b.screen->mode == entry_kind::for_jobs; }

int last_entry_line(const entry_fields& at, record_buffer* copy = nullptr) {
  int last = 0;
  for (const field f : {at.account, at.debit, at.credit, at.quantity_in, at.quantity_out, at.item})
    last = std::max(last, f.in(copy).lines());
  return last;
}

// Checks ----------------------------------------------------------------------------------------------------

// Services have no stock that could be worth less: their value would only be missing in its account.
bool takes_from_no_stock(const jn_block& b, int line) {
  const record_ptr item = get::read(T_ITEM, b.at.item.link(line));
  if (is_kept_in_stock(item.get())) return false;
  const mlDMA own = account_of_item(item.get(), inventory::accounts::inventory).account;
  return b.at.account.link(line) == (own ? own : company_account(b, defaults::accounts::inventory).account);
}

bool line_accepted(const jn_block& b, int line) {
  const entry_fields& at = b.at;
  const amount debit = debit_of(at, line), quantity = quantity_of(at, line);
  const mlDMA item = at.item.link(line);
  if (!at.item.empty(line) && !item) return refuse_filing("Inventory error", at.item, line);
  if (!at.account.empty(line) && !at.account.link(line))
    return refuse_filing("Account error", at.account, line);
  if (debit && !at.account.link(line)) {
    const bool names_nothing = line == 1 && !item;
    return refuse_filing(names_nothing ? "Account error" : "G/L account must be specified", at.account, line);
  }
  const field moved = at.quantity_out.empty(line) ? at.quantity_in : at.quantity_out;
  if (item && debit && !quantity && !moved.empty(line))
    return refuse_filing("A quantity of 0 has no value", moved, line);
  if (item && debit && quantity && (debit < 0) != (quantity < 0) && !is_of_balances(b))
    return refuse_filing("What comes in is a debit, what goes out a credit", at.item, line);
  if (item && debit && takes_from_no_stock(b, line))
    return refuse_filing("This isn't kept in stock: name the account that bears its cost", at.account, line);
  if (!is_for_jobs(b)) return true;
  const mlDMA job = at.account.behind(composite_account::parts - 1).link(line);
  if (item && !job) return refuse_filing("Job must be specified", at.account, line);
  return !debit || work_in_progress(b, get::read(T_JOB, job).get()) ||
         refuse_filing("The setting WIP G/L names no account of work in progress", at.account, line);
}

serial_moves serials_moved_by(const record_buffer* entry) {
  const column quantities(entry, jn::text::quantity);
  serial_moves moved;
  for (int line = quantities.lines(); line; --line)
    moved[occ_value(entry, jn::value::serial, line)] += quantities.number(line);
  return moved;
}

// One mower that is here can't come in once more, unless the entry takes it out, too.
bool serials_are_single(const jn_block& b) {
  serial_moves before = serials_moved_by(b.working_record);
  for (int line = last_entry_line(b.at); line; --line) {
    const mlDMA serial = marks_of(b, line).serial;
    if (!serial) continue;
    amount moved = 0;
    for (int n = last_entry_line(b.at); n; --n)
      if (marks_of(b, n).serial == serial) moved += quantity_of(b.at, n);
    const record_ptr r = get::read(T_AUX, serial);
    const std::string number = "Serial Number " + text_in(r.get(), inventoryaux::text::number);
    if (const char* why = why_serial_stays(r.get(), moved, before[serial]))
      return refuse_filing((number + why).c_str(), b.at.item, line);
  }
  return true;
}

bool is_balanced(const jn_block& b) {
  amount sum = 0;
  for (int line = last_entry_line(b.at); line; --line) sum += debit_of(b.at, line);
  if (!sum || is_for_jobs(b)) return true;
  current_pws()->curline = 1;
  return refuse_filing("Entry is out of balance. If this is intentional,\rbalance into the SUSPENSE account");
}

bool import_was_put_right(jn_block& b) {
  if (b.has_import_faults &&
      !ask_yes_no(message::caution, "The import file had faults. Have you put them right"))
    return refuse_filing(nullptr, b.at.account);
  b.has_import_faults = false;
  return true;
}

// An accrual is mostly taken back in the next month, which needn't be open yet. A closed one must not change.
bool may_reverse(const jn_block& b) {
  const std::uint16_t day = b.at.reversing_date.day();
  if (!b.changed || !day || day >= current_period(nullptr) ||
      period_allows(b, "Reversing date is outside current period", "file", alert::plain))
    return true;
  return refuse_filing(nullptr, b.at.reversing_date);
}

// Who has forgotten to tell that the amounts are balances would believe the accounts closed. A comment needs
// no amounts, and one that is memorized may get them each time. Quantities without items move nothing.
bool may_lack_amounts(const jn_block& b) {
  bool has_lines = false;
  for (int line = last_entry_line(b.at); line; --line) {
    if (debit_of(b.at, line) || b.at.item.link(line)) return true;
    has_lines |= b.at.account.link(line) || quantity_of(b.at, line);
  }
  if (!has_lines || is_of_balances(b) || b.memorize_key || current_pws()->script_mode) return true;
  return ask_yes_no(message::caution, "The entry has no amounts - file anyway") ||
         refuse_filing(nullptr, b.at.debit ? b.at.debit : b.at.credit);
}

// The first stock of a new item mostly: its sales would cost nothing. What is built has the cost of its
// parts, and flowers that a nursery grows have none.
bool may_lack_cost(const jn_block& b) {
  const PWS* const task = current_pws();
  if (!b.changed || b.memorize_key || task->script_mode || task->has(flag::driven)) return true;
  for (int line = 1; line <= last_entry_line(b.at); ++line) {
    if (!comes_in_at_no_cost(b, line)) continue;
    return may_file_anyway(b.at.item.text(line) + " has no cost yet. File it at no value", b.at.price, line);
  }
  return true;
}

constexpr std::int64_t of_partners = gl::flags::receivable | gl::flags::payable,
                       rarely_empty = gl::flags::cash | gl::flags::inventory | of_partners;

bool is_one_of(std::int64_t kinds, mlDMA account) {
  return fixed_int(get::read(T_GL, account).get(), gl::fixed::flags) & kinds;
}

// The part of an account of partners that is his is kept with the customer or vendor.
bool has_balance_on(const record_buffer* account, const record_buffer* who) {
  const bool payable = fixed_int(account, gl::fixed::flags) & gl::flags::payable;
  return occ_value(who, payable ? name::value::vendor : name::value::customer, 1);
}

// Balances are told to put the account right.
bool stock_agrees(const jn_block& b) {
  for (int line = 1; line <= last_entry_line(b.at) && !is_of_balances(b); ++line)
    if (const mlDMA item = b.at.item.link(line);
        debit_of(b.at, line) && misses_stock(b, item, b.at.account, line, jn::text::line_posting))
      return may_miss_stock(item, b.at.account, line);
  return true;
}

bool jobs_are_charged(const jn_block& b) {
  return is_for_jobs(b) || is_of_balances(b) ||
         may_miss_jobs(b, b.at.account, [&](int line) { return debit_of(b.at, line); });
}

// Balances --------------------------------------------------------------------------------------------------

// Amounts that are balances post what each account lacks of its own; an account on several lines has it
// once. A department's line is about what that has, and a line without one about all that no line names; so
// are those of the centers within a department. What is then open goes to the account for balance offsets: to
// its line, which may be one for each department, or one of its own. Where the entry names a customer or
// vendor, what he owes or is owed is brought to that, and not what all of them do.
//
// An account that is brought to 0 is so in each of its centers, too: their next year would begin with this
// one's sales otherwise. Centers that no line names get lines of their own. Goods stay on the line that moves
// them.
using centres = std::array<mlDMA, std::size(composite_account{}.centres)>;

centres centres_of(const composite_account& a) { return std::to_array(a.centres); }

// The one among those on the lines that the posting belongs to: it names most of its centres. End: none.
template <class ByCentres>
auto line_about(ByCentres& lines, const centres& posting) {
  auto best = lines.end();
  for (auto at = lines.begin(); at != lines.end(); ++at) {
    const auto [own, posted] = std::ranges::mismatch(at->first, posting);
    const bool is_about = own == at->first.end() || !*own;
    if (is_about && (best == lines.end() || at->first > best->first)) best = at;
  }
  return best;
}

struct balance_adjustment {
  mlDMA name;
  std::uint16_t day;
  const record_buffer* former;  // the entry that this one will take the place of; null: it's taken back
  bool splits;                  // only when it's filed: that reads all that the accounts have ever posted
  std::map<mlDMA, std::map<centres, amount>> balances = {};  // of each line, by account
  std::map<centres, amount> offsets = {};
  std::set<std::pair<mlDMA, centres>> kept = {};             // lines that aren't split so
  std::map<std::pair<mlDMA, centres>, amount> unnamed = {};  // what centers without a line have

  balance_adjustment(const entry_fields& at, record_buffer* screen, mlDMA offset,
                     const record_buffer* stands = nullptr)
      : name(at.name.in(screen).link()),
        day(at.date.in(screen).day()),
        former(stands),
        splits(screen &&
               index_cursor(current_database(), get::index_in(T_GL, gl::index::number)).begins(".").first()) {
    for (int line = last_entry_line(at, screen); line; --line) {
      const composite_account a = at.account.in(screen).account(line);
      if (!a.account || a.account == offset) continue;
      balances[a.account][centres_of(a)];
      if (at.debit.in(screen).number(line) != at.credit.in(screen).number(line) ||
          at.item.in(screen).link(line))
        kept.insert({a.account, centres_of(a)});
    }
    for (auto& [account, lines] : balances) share_balance(account, lines);
  }

  bool is_his(mlDMA account) const {
    return is_one_of(of_partners, account) &&
           has_balance_on(get::read(T_GL, account).get(), get::read(T_NAME, name).get());
  }

  using each_posting = std::function<void(const centres&, amount)>;
  void postings_in(const record_buffer* r, mlDMA account, const each_posting& each) const {
    if (fixed_int(r, tj::fixed::flags) & tj::flags::voided || day_in(r, tj::fixed::date) > day) return;
    const column amounts(r, tj::text::amount);
    for (int n = amounts.lines(); n; --n) {
      if (occ_value(r, tj::value::account, n) != account) continue;
      centres of;
      for (int part = 0; part < std::ssize(of); ++part)
        of[part] = occ_value(r, tj::value::centre_1 + part, n);
      each(of, amounts.number(n));
    }
  }
  void his_postings(mlDMA account, const each_posting& each) const {
    for (int kind = tj::kind::disbursement; kind <= tj::kind::entry; ++kind)
      get::for_each_journal(kind, name, [&](const record_ptr& r) { postings_in(r.get(), account, each); });
  }
  void all_postings(mlDMA account, const each_posting& each) const {
    const int db = current_database();
    std::set<mlDMA> seen;  // a record has a key for each of its lines
    index_cursor posted(db, get::index_in(T_TJ, tj::index::gl));
    for (mlDMA at = posted.is(account).first(); at; at = posted.next())
      if (seen.insert(at).second) postings_in(read_of(db, T_TJ, at).get(), account, each);
  }

  amount balance_of(mlDMA account) const {
    if (!is_his(account)) return account_balance_at(account, day);
    amount balance = 0;
    his_postings(account, [&](const centres&, amount posted) { balance += posted; });
    return balance;
  }

  // What no line is about is left with an account that has none.
  void share_balance(mlDMA account, std::map<centres, amount>& lines) {
    amount left = balance_of(account);
    const bool may_split = splits && !is_one_of(rarely_empty, account);
    const auto give = [&](const centres& posted, amount a) {
      const auto line = line_about(lines, posted);
      if (line == lines.end() || posted == centres{}) return;
      const bool is_split = may_split && line->first != posted && !kept.contains({account, line->first});
      if (!is_split && line->first == centres{}) return;
      (is_split ? unnamed[{account, posted}] : line->second) += a;
      left -= a;
    };
    const auto take = [&](const centres& posted, amount a) {
      left -= a;
      give(posted, -a);
    };
    if (lines.size() > 1 || lines.begin()->first != centres{} ||
        (may_split && !kept.contains({account, centres{}})))
      is_his(account) ? his_postings(account, give) : all_postings(account, give);
    if (former && (!is_his(account) || occ_value(former, tj::value::name, 1) == name))
      postings_in(former, account, take);
    if (left) lines[{}] += left;
  }

  amount missing(const composite_account& a, amount balance) {
    const amount lacks = balance - std::exchange(balances[a.account][centres_of(a)], 0);
    offsets[centres_of(a)] -= lacks;
    return lacks;
  }
};

balance_adjustment adjustment_of(const jn_block& b) {
  return {b.at, nullptr, company_account(b, defaults::accounts::balance_offset).account,
          b.doc_address ? b.stored_tj : nullptr};
}

// Else that account and the balances of its customers or vendors no longer add up.
bool is_from_partner(const jn_block& b) {
  const mlDMA name = b.at.name.link();
  const bool stood_so = b.doc_address && occ_value(b.stored_tj, tj::value::name, 1) == name;
  if (stood_so || b.memorize_key || current_pws()->script_mode) return true;
  const record_ptr who = get::read(T_NAME, name);
  std::optional<balance_adjustment> balances;
  if (is_of_balances(b)) balances.emplace(adjustment_of(b));
  for (int line = 1; line <= last_entry_line(b.at); ++line) {
    const composite_account on_line = b.at.account.account(line);
    const amount typed = debit_of(b.at, line), posted = balances ? balances->missing(on_line, typed) : typed;
    const record_ptr account = get::read(T_GL, posted ? on_line.account : 0);
    const std::int64_t kind = fixed_int(account.get(), gl::fixed::flags);
    if (!(kind & of_partners) || has_balance_on(account.get(), who.get())) continue;
    const std::string question =
        get::text_in(account, gl::text::number) + " is made up of " +
        (kind & gl::flags::payable ? "vendors'" : "customers'") + " balances" +
        (who ? ", and " + b.at.name.text() + " has none. File anyway" : ". File without a name");
    return ask_yes_no(message::caution, question.c_str()) || refuse_filing(nullptr, b.at.name);
  }
  return true;
}

// Who closes an account for some of its departments may believe that it is closed.
bool may_leave_departments(const jn_block& b) {
  if (!is_of_balances(b) || b.memorize_key || current_pws()->script_mode) return true;
  const balance_adjustment adjustment = adjustment_of(b);
  std::set<mlDMA> whole;
  for (int line = last_entry_line(b.at); line; --line)
    if (const composite_account a = b.at.account.account(line); !a.centres[0]) whole.insert(a.account);
  for (const auto& [account, lines] : adjustment.balances) {
    const auto left = lines.find({});
    if (whole.contains(account) || left == lines.end() || !left->second) continue;
    const std::string number = get::number_of(T_GL, account),
                      sum = get::trimmed(get::pictured("###,###,###,###^##-", left->second)),
                      question = number + " has " + sum +
                                 " beside the profit centers on this entry.\xFE"
                                 "That stays there. File anyway";
    return ask_yes_no(message::caution, question.c_str()) || refuse_filing(nullptr, b.at.account);
  }
  return true;
}

// What was counted leaves the screen when a filed count is told anew: the drawer would be empty then, or the
// firm without its land. Only a closing entry is meant so.
bool may_be_emptied(const jn_block& b) {
  if (!is_of_balances(b) || b.memorize_key || current_pws()->script_mode) return true;
  const bool is_told_anew =
      b.doc_address && !(flags_from_text(b.at.flags.text().c_str()) & jn::flags::closing);
  const auto is_to_be_empty = [&](mlDMA account) {
    return !is_one_of(rarely_empty, account) &&
           (!is_told_anew || !account_balance_at(account, b.at.date.day()));
  };
  std::optional<balance_adjustment> balances;
  for (int line = 1; line <= last_entry_line(b.at); ++line) {
    const composite_account on_line = b.at.account.account(line);
    if (!b.at.debit.empty(line) || !b.at.credit.empty(line) || is_to_be_empty(on_line.account)) continue;
    if (!balances) balances.emplace(adjustment_of(b));
    if (balances->missing(on_line, 0))
      return may_file_anyway(
          b.at.account.text(line) + " has no balance here, and would be brought to 0.00. File anyway",
          b.at.debit, line);
  }
  return true;
}

// The journal record ----------------------------------------------------------------------------------------

void add_lines(const filing& f, journal_entry& e, column& postings) {
  const jn_block& b = entry_of(f.notes);
  record_buffer* screen = f.screen.get();
  const column debits(screen, b.at.debit), credits(screen, b.at.credit);
  const bool adjusts = is_of_balances(b, screen);
  const int last = last_entry_line(b.at, screen);
  const composite_account offset = company_account(b, defaults::accounts::balance_offset);
  std::map<centres, int> offset_lines;
  int last_offset = -1;
  std::optional<balance_adjustment> adjustment;
  if (adjusts) adjustment.emplace(b.at, screen, offset.account);
  for (int line = 1; line <= last; ++line) {
    const composite_account account = b.at.account.in(screen).account(line);
    amount debit = debits.number(line) - credits.number(line);
    const bool is_offset = adjusts && account.account && account.account == offset.account;
    if (is_offset)
      debit = 0;
    else if (adjusts && account.account)
      debit = adjustment->missing(account, debit);
    // An account without an amount is kept, too: patterns get theirs each time, and goods may be free.
    if (debit || account.account) postings.put_number(line, e.add(account, debit));
    if (is_offset) offset_lines[centres_of(account)] = last_offset = postings.number(line) - 1;
  }
  if (!adjusts) return;
  int added = last;
  const std::string description = text_in(f.record.get(), jn::text::description, last);
  for (const auto& [closed, balance] : adjustment->unnamed) {
    if (!balance) continue;
    composite_account account{.account = closed.first};
    std::ranges::copy(closed.second, account.centres);
    postings.put_number(++added, e.add(account, -balance));
    occ_put_text2(f.record.get(), jn::text::description, added, description.c_str());
    adjustment->offsets[closed.second] += balance;
  }
  amount rest = 0;
  for (const auto& [of, open] : adjustment->offsets)
    if (const auto line = line_about(offset_lines, of); line != offset_lines.end())
      e.lines[line->second].amount += open;
    else
      rest += open;
  if (last_offset >= 0)
    e.lines[last_offset].amount += rest;
  else if (rest)
    postings.put_number(added + 1, e.add(offset, rest));
}

// What is taken for a job is credited to the stock, and becomes the job's work in progress.
void add_job_lines(const filing& f, journal_entry& e, column& postings) {
  const jn_block& b = entry_of(f.notes);
  record_buffer* screen = f.screen.get();
  const column credits(screen, b.at.credit), later_costs(screen, b.at.later_cost);
  std::vector<std::pair<composite_account, amount>> jobs;
  for (int line = 1; line <= last_entry_line(b.at, screen); ++line) {
    composite_account account = b.at.account.in(screen).account(line);
    const amount taken = credits.number(line) - later_costs.number(line);
    if (!taken && !b.at.item.in(screen).link(line)) continue;
    postings.put_number(line, e.add(account, -taken));
    account.account = work_in_progress(b, read_of(b.database, T_JOB, account.job).get());
    auto own = std::ranges::find(jobs, account, &std::pair<composite_account, amount>::first);
    if (own == jobs.end()) own = jobs.insert(own, {account, 0});
    own->second += taken;
  }
  for (const auto& [account, taken] : jobs) e.add(account, taken);
}

bool name_jobs(const filing& f, const journal_entry& e) {
  std::set<mlDMA> jobs;
  for (const posting_line& line : e.lines)
    if (line.job) jobs.insert(line.job);
  return std::ranges::all_of(jobs, [&](mlDMA address) {
    record_ptr job = lock_of(f.notes.database, T_JOB, address);
    return job && (!add_link(job.get(), job::value::entries, f.address) || rcwrtd(f.notes.database, job));
  });
}

// With a reversing date it is taken back on that day by a second one.
bool post(const filing& f, journal_entry& e, record_buffer* previous) {
  const jn_block& b = entry_of(f.notes);
  record_buffer* screen = f.screen.get();
  posting_head head{b.at.name.in(screen).link(), tj::flags::normal, b.at.date.in(screen).day(),
                    tj::kind::entry};
  journal_entry reversing = e;
  for (posting_line& line : reversing.lines) line.amount = -line.amount;
  const mlDMA journal = post_entry(f, e, head, previous);
  occ_put_value(f.record.get(), jn::value::journal, 1, journal);
  const std::uint16_t day = b.at.reversing_date.in(screen).day();
  if (!journal || !day) return journal;
  head.kind |= tj::flags::second;
  head.day = day;
  const mlDMA second = post_entry(f, reversing, head, nullptr);
  occ_put_value(f.record.get(), jn::value::journal, 2, second);
  return second;
}

// The record's own columns ----------------------------------------------------------------------------------

// A description holds for the lines below it that have none.
void store_columns(const filing& f) {
  const jn_block& b = entry_of(f.notes);
  record_buffer *entry = f.record.get(), *screen = f.screen.get();
  const column accounts(screen, b.at.account), in(screen, b.at.quantity_in), out(screen, b.at.quantity_out);
  column descriptions(entry, jn::text::description), quantities;
  for (int line = 2; line <= accounts.lines(); ++line)
    if (descriptions[line].empty() && !accounts[line].empty()) descriptions.put(line, descriptions[line - 1]);
  for (int line = 1; line <= std::max(in.lines(), out.lines()); ++line) {
    const amount quantity = in.quantity(line) ? in.quantity(line) : -out.quantity(line);
    if (quantity) quantities.put_number(line, quantity);
  }
  descriptions.put_into(entry, jn::text::description);
  quantities.put_into(entry, jn::text::quantity);
  const field billed = b.at.billed.in(screen);
  for (int line = billed ? occ_count_values(screen, billed) : 0; line; --line)
    occ_put_value(entry, jn::value::billing_invoice, line, billed.link(line));
}

std::uint32_t flags_of(const filing& f) {
  const jn_block& b = entry_of(f.notes);
  constexpr std::uint32_t kinds[] = {0, jn::flags::inventory_change, jn::flags::for_job};
  const std::uint32_t letters = flags_from_text(b.at.flags.in(f.screen.get()).text().c_str());
  return (letters & ~own_flags) | kinds[b.screen->mode] | (f.refiling() ? jn::flags::refiled : 0);
}

}

bool check_entry(document_block& base) {
  jn_block& b = entry_of(base);
  const entry_fields& at = b.at;
  if (ck_required()) return refuse_filing(nullptr);
  if (!at.name.empty() && !at.name.link()) return refuse_filing("Name error", at.name);
  if (is_refused(b.account_refused, "Account error") || is_refused(b.item_refused, "Inventory error"))
    return false;
  if (at.number.empty()) return refuse_filing("Blank control number is not allowed", at.number);
  if (!at.date.day()) return refuse_filing("Date error", at.date);
  const auto stored = fixed_int(b.working_record, jn::fixed::flags);
  if (stored & jn::flags::voided) return refuse_filing("Can't alter voided document");
  for (int line = 1, last = last_entry_line(at); line <= last; ++line)
    if (!line_accepted(b, line)) return false;
  if (!serials_are_single(b) || !may_lack_amounts(b) || !may_lack_cost(b) || !is_balanced(b) ||
      !import_was_put_right(b) || !is_from_partner(b) || !stock_agrees(b) || !jobs_are_charged(b) ||
      !may_leave_departments(b) || !may_be_emptied(b))
    return false;
  if (flags_from_text(at.flags.text().c_str()) & jn::flags::voided)
    return refuse_filing("You must use F8 to void a document", at.flags);
  if (!may_reverse(b)) return false;
  return may_change_exported(b);
}

bool may_move_again(document_block& b, deed what) {
  return what != deed::unvoid || serials_may_move_again(serials_moved_by(b.working_record));
}

// Whose labor the entry moves into jobs. Invoices have billed the ticket's lines, not the entry's. Null:
// none.
static record_ptr ticket_of(const document_block& b, const record_buffer* entry) {
  return read_of(b.database, T_TICKET, occ_value(entry, jn::value::time_ticket, 1));
}

std::vector<mlDMA> jobs_of(const document_block& base) {
  const jn_block& b = entry_of(base);
  if (!is_for_jobs(b)) return invoices_billing(ticket_of(b, b.working_record).get());
  std::vector<mlDMA> all = invoices_billing(b.working_record);
  for (int n = occ_count_values(b.stored_tj, tj::value::job); n; --n)
    all.push_back(occ_value(b.stored_tj, tj::value::job, n));
  const field job = b.at.account.behind(composite_account::parts - 1);
  for (int line = b.at.account.lines(); line; --line) all.push_back(job.link(line));
  std::erase(all, 0);
  return all;
}

bool store_entry(filing& f) {
  journal_entry e;
  column postings;
  store_columns(f);
  store_flags(f, flags_of(f));
  if (is_for_jobs(f.notes))
    add_job_lines(f, e, postings);
  else
    add_lines(f, e, postings);
  postings.put_into(f.record.get(), jn::text::line_posting);
  if (!keeps_billing(f.record.get(), f.old_record.get(), &e.lines)) return false;
  std::optional<cost_followers> followers;
  if (!move_stock(f, postings, e, followers) || (is_for_jobs(f.notes) && !name_jobs(f, e)) ||
      !post(f, e, f.journal.release()) || !followers->follow() ||
      !renew_billed_costs(f.notes.database, f.record.get(), f.old_record.get()))
    return false;
  const record_ptr ticket = ticket_of(f.notes, f.record.get());
  return !ticket || renew_billed_costs(f.notes.database, ticket.get());
}

// The stock of one that is filed again is seen to with the new version.
bool unpost_entry(filing& f, undo why) {
  const bool is_void = fixed_int(f.old_record.get(), jn::fixed::flags) & jn::flags::voided;
  if (why != undo::refile) {
    const bool may_go = is_void || (may_take_back(f.old_record.get()) &&
                                    may_take_back(ticket_of(f.notes, f.old_record.get()).get()));
    if (!may_go || !leave_stock(f, why)) return false;
  }
  if (is_void) return true;
  if (is_for_jobs(f.notes)) forget_jobs(f);
  // Balances that the new version asks for are those without this one.
  return why != undo::refile || !f.journal || tj_take_back(f.notes.database, f.journal.get());
}
