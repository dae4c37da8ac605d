// The columns of a statement, and what the journal has for them. All columns are added up in one reading.
#include <optional>
#include <utility>
#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "journal.h"
#include "tables/jn.h"
#include "tables/tj.h"

// Columns ---------------------------------------------------------------------------------------------------

static std::uint32_t document_kinds(const std::string& digits, bool* restricted) {
  // One bit for each digit: "13" gives bits 1 and 3, which is 10. A 0 anywhere lifts the
  // restriction, as a filter reads an empty mask as everything. The flag restricted tells "0" from
  // no text at all, so that a line can lift what its column restricts.
  std::uint32_t kinds = 0;
  for (const char c : digits)
    if (c >= '1' && c <= '7') kinds |= 1u << (c - '0');
  if (digits.find('0') != std::string::npos) kinds = 0;
  if (restricted) *restricted = !digits.empty();
  return kinds;
}

// Which column shows numbers and which names, the form tells in fields of its own, for print programs.
static void note_headings(statement& s, std::uint32_t type, int column) {
  constexpr struct {
    std::uint32_t letter;
    int heading, second;
  } places[] = {
      {column_letter::account_number, form_text::numbers_heading, form_text::numbers_heading_2},
      {column_letter::account_name, form_text::texts_heading, form_text::texts_heading_2},
      {column_letter::centre_number, form_text::centre_numbers_heading, form_text::centre_numbers_heading_2},
      {column_letter::centre_name, form_text::centre_names_heading, form_text::centre_names_heading_2}};
  for (const auto& place : places) {
    if (!(type & place.letter)) continue;
    // Appended behind the headings noted so far, so they stand in the order of the columns. The
    // second heading takes the same n, which keeps the pair together even where one of them is
    // empty.
    const int n = occ_count(s.form.get(), place.heading) + 1;
    occ_put_text2(s.form.get(), place.heading, n, s.text(form_text::heading, column).c_str());
    occ_put_text2(s.form.get(), place.second, n, s.text(form_text::heading_2, column).c_str());
  }
}

// Adds what was asked for to the form's own letters. A balance wins over activity: a kind of 6
// sets both bits, and the last line takes activity away again. The balance bit later makes
// sum_company start the column at day 0.
static std::uint32_t type_of_column(std::uint32_t letters, std::uint32_t asked) {
  using namespace column_letter;
  if (asked & 2) letters |= balance;
  if (asked & 4) letters |= activity;
  if (letters & schedule) letters &= ~0xFu;
  return letters & balance ? letters & ~(0xFu | activity) : letters;
}

void set_up_columns(statement& s) {
  // note_headings only appends, so without this a second call would list the headings twice.
  for (const int field :
       {form_text::numbers_heading, form_text::numbers_heading_2, form_text::texts_heading,
        form_text::texts_heading_2, form_text::centre_numbers_heading, form_text::centre_numbers_heading_2,
        form_text::centre_names_heading, form_text::centre_names_heading_2})
    occ_put_text(s.form.get(), field, 0, "");
  // An empty column 0 comes first, so that an index into columns is the form's own column number,
  // counted from 1.
  s.columns = {{}};
  s.amount_columns = 0;
  // The first column without a heading ends the list, even if others follow it.
  for (int n = 1; n <= 26 && !s.text(form_text::heading, n).empty(); ++n) {
    const std::string letters = s.text(form_text::column_letters, n);
    form_column c{.centres = s.text(form_text::column_centres, n)};
    if (n <= std::ssize(s.asked.columns)) c.days = s.asked.columns[n - 1];
    c.type = type_of_column(flags_from_text(letters.c_str()), c.days.kind);
    // Columns of text get no place in the sums. With a name column and two of amounts, the latter
    // have amounts 0 and 1, whatever their numbers on the form.
    if (c.type & column_letter::texts)
      note_headings(s, c.type, n);
    else
      c.amounts = s.amount_columns++;
    c.sign = letters.find('Y') != letters.npos ? 1 : letters.find('Z') != letters.npos ? 2 : 0;
    c.kinds = document_kinds(s.text(form_text::column_kinds, n), nullptr);
    const std::string companies = s.text(form_text::column_companies, n);
    // Company 0 gets a false entry, so that the list can be indexed by company number.
    for (int company = 0; company < std::ssize(s.companies); ++company)
      c.companies.push_back(company && !s.companies[company].skipped && s.lists_company(companies, company));
    s.columns.push_back(c);
  }
}

// Which postings count where --------------------------------------------------------------------------------

namespace {

// What a form line takes in one column.
struct filter {
  // 0 takes both signs, 1 takes zero and above, 2 what is below zero. In the same way kinds of 0
  // takes any document.
  int sign = 0;
  std::uint32_t kinds = 0;
  bool takes(const posting& p, std::uint32_t document) const {
    return (!sign || (sign == 1) == (p.cents >= 0)) && (!kinds || kinds & document);
  }
};

// A column with days of its own in one company.
struct open_column {
  // These pointers lead into the statement's own vectors, so columns, sums and of_parts must not
  // be resized while a column is open.
  const form_column* is;
  std::vector<amount>* sums;
  std::vector<amount>* of_parts;
  // Both days are included. With first after last the column takes nothing.
  int first, last;
  bool minus = false;
  std::vector<filter> by_line;              // by form line; empty: everything counts
  std::set<std::pair<int, mlDMA>> centres;  // none: all
  std::set<mlDMA> counted = {};             // on the cash basis: invoices from other days
};

// Brings one company's postings into the sums: read hands each journal entry to add, add offers it
// to the open columns, and add_to finds the lines for each posting. The members cash, targets and
// headings are built from those declared above them, so their order counts.
struct adder {
  statement& s;
  int company, db;
  std::vector<open_column> columns;
  bool without_closing;
  cash_basis cash{db};
  lines_by_account targets = lines_of_accounts(s, company), headings = headings_with_centres(s, company);

  // One matching centre of the four is enough, and the posting still counts once. Empty places, 0,
  // never match.
  bool names_centre(const posting& p, const std::set<std::pair<int, mlDMA>>& list) const {
    if (list.empty()) return true;
    for (const mlDMA centre : p.centres)
      if (centre && list.count({company, centre})) return true;
    return false;
  }
  static bool has_centre(const posting& p, mlDMA wanted) {
    // Asking for no centre means that all four places are empty; one empty place beside a used one
    // does not do.
    if (wanted == no_centre) return std::count(p.centres, p.centres + 4, 0) == 4;
    return std::find(p.centres, p.centres + 4, wanted) != p.centres + 4;
  }

  // Of the journal entry that has posted this; 0 where another document did.
  std::int64_t entry_flags(const ledger_entry& e) const {
    const record_ptr document(rcred(db, e.document));
    const bool is_entry = document && head_of(document.get())->file == company_table(db, T_JN, jn::table);
    return is_entry ? fixed_int(document.get(), jn::fixed::flags) : 0;
  }

  // As bits: its kind, and 7 for a change of stock, or what no document has posted.
  std::uint32_t kinds_of(const ledger_entry& e) const {
    // The limit keeps the shift within 32 bits.
    const std::uint32_t kinds = 1u << std::min<int>(e.kind, 31);
    if (e.kind != tj::kind::entry) return kinds;
    // An entry keeps the bit of its kind and gets bit 7 on top. Without a document, entry_flags is
    // not asked.
    return !e.document || entry_flags(e) & jn::flags::inventory_change ? kinds | 0x80 : kinds;
  }

  bool is_closing(const ledger_entry& e) const {
    return e.kind == tj::kind::entry && entry_flags(e) & jn::flags::closing;
  }

  bool touches_key_account(const ledger_entry& e) const {
    return std::any_of(e.postings.begin(), e.postings.end(), [&](const posting& p) {
      return s.key_accounts.count({company, p.account});
    });
  }

  void add_to(open_column& c, const posting& p, amount cents, std::uint32_t kinds) {
    const auto found = targets.find(p.account);
    if (found == targets.end() || !cents) return;
    // Both lists must agree, but not by the same centre: a posting with centres 5 and 8 passes a
    // selection of 5 in a column for 8.
    if (!names_centre(p, s.selected) || !names_centre(p, c.centres)) return;
    const auto has = [&p](mlDMA centre) { return has_centre(p, centre); };
    const auto add_into = [&](std::vector<amount>& sums, const std::vector<int>& lines) {
      for_lines_with(s, lines, has, [&](int n) {
        // The sign is judged by the whole posting, p.cents, even where only a paid part of it is
        // being added.
        if (!c.by_line.empty() && !c.by_line[s.lines[n].form_line].takes(p, kinds)) return;
        sums[n] += c.minus ? -cents : cents;
      });
    };
    add_into(*c.sums, found->second);
    // Kept apart from the sums: these amounts also reach the heading through its parts, and
    // add_up_totals sorts out which of the two it shows.
    if (const auto heading = headings.find(p.account); heading != headings.end())
      add_into(*c.of_parts, heading->second);
  }

  void add_paid_part(open_column& c, const ledger_entry& invoice, std::uint32_t kinds) {
    // The parts run parallel to the invoice's postings; those of 0 are dropped by add_to.
    const std::vector<amount> part = cash.paid_part(invoice, c.first, c.last);
    for (std::size_t n = 0; n < part.size(); ++n) add_to(c, invoice.postings[n], part[n], kinds);
  }

  bool is_left_out(const ledger_entry& e) const {
    return s.options & statement_option::key_accounts && !touches_key_account(e);
  }

  // Invoices of other days of which something was paid in these.
  void add_settled(open_column& c, const ledger_entry& payment) {
    for (const mlDMA address : cash.settled_by(payment)) {
      const record_ptr r(rcredf(db, address, company_table(db, T_TJ, tj::table)));
      ledger_entry invoice;
      if (r) read_entry(r.get(), invoice);
      const bool in_days = invoice.day >= c.first && invoice.day <= c.last;
      // An invoice within the column's days is met by add on its own day, so taking it here too
      // would count it twice.
      if (!r || in_days || invoice.flags & tj::flags::voided || cash.counts_itself(invoice)) continue;
      if (is_left_out(invoice)) continue;
      // paid_part covers all the column's days at once, so an invoice may come in only once. For
      // days 100 to 120, an invoice of day 80 paid on 105 and 110 is added at the first payment
      // and refused at the second.
      if (c.counted.insert(address).second) add_paid_part(c, invoice, kinds_of(invoice));
    }
  }

  void add(const ledger_entry& e) {
    const bool left_out = is_left_out(e);
    // On the cash basis an entry that touches no key account must still go on, because the invoice
    // it pays may touch one. Its own postings are held back further down.
    if ((left_out && !s.cash_basis) || (without_closing && is_closing(e))) return;
    std::uint32_t kinds = 0;
    for (open_column& c : columns) {
      if (e.day < c.first || e.day > c.last) continue;
      // Finding the kinds may read the document, so it is done only for a column with filters, and
      // once per entry: a found value is never 0.
      if (!kinds && !c.by_line.empty()) kinds = kinds_of(e);
      if (s.cash_basis) add_settled(c, e);
      if (left_out) continue;
      if (s.cash_basis && !cash.counts_itself(e))
        add_paid_part(c, e, kinds);
      else
        for (const posting& p : e.postings) add_to(c, p, p.cents, kinds);
    }
  }

  // Only the days that a column has, each once.
  bool read(journal_progress& progress) {
    std::vector<std::pair<int, int>> days;
    for (const open_column& c : columns)
      if (c.first <= c.last) days.push_back({c.first, c.last});
    std::sort(days.begin(), days.end());
    // One before day 0, so that a balance column, which starts there, is read from its first day.
    int read_to = -1;
    for (const auto& [first, last] : days) {
      // Sorted by first day, the ranges are joined as they come: 0 to 120 and 100 to 130 are read
      // as 0 to 120 and 121 to 130. An entry of day 110 still reaches both columns, since add
      // checks the days of each.
      if (last <= read_to) continue;
      const auto each = [this](const ledger_entry& e) {
        add(e);
        return true;
      };
      if (!read_days(db, std::max(first, read_to + 1), last, progress, each)) return false;
      read_to = last;
    }
    return true;
  }
};

// The letters U and V of a line change which sign it takes, its own digits which documents.
std::vector<filter> filters_of(const statement& s, const form_column& c) {
  // Each line starts with the column's own filter. The place at 0 is there because form lines
  // count from 1.
  std::vector<filter> by_line(s.form_lines + 1, {c.sign, c.kinds});
  bool any = c.sign || c.kinds;
  for (int n = 1; n <= s.form_lines; ++n) {
    filter& f = by_line[n];
    if (s.has_letter(n, 'U'))
      f.sign = 1;
    else if (s.has_letter(n, 'V'))
      f.sign = c.sign == 1 ? 0 : 2;
    bool own;
    const std::uint32_t kinds = document_kinds(s.text(form_text::line_kinds, n), &own);
    // A line's own digits replace the column's and are not combined with them, so "0" takes every
    // kind.
    if (own) f.kinds = kinds;
    any |= f.sign || f.kinds;
  }
  // An empty list spares add the search for kinds, and lets is_whole accept the column.
  if (!any) by_line.clear();
  return by_line;
}

// The accounts' own balances, less what was posted since: of a day near the end of a long journal that is
// sooner known than the sum of all postings. Both are read as they stand at one moment, which keeps other
// stations from filing: so only where little was posted since. By line entry.
std::optional<std::vector<amount>> stored_balances(adder& a, const open_column& c) {
  constexpr int most_documents = 10'000;
  const int latest = last_day_of(a.db);
  // Worth it only if fewer days lie behind the column's end than before it. In a journal of days
  // 1000 to 1400, a column to 1390 goes on (10 against 390), one to 1100 does not (300 against
  // 100).
  if (latest - c.last >= c.last - first_day_of(a.db)) return {};
  std::vector<amount> sums(a.s.lines.size());
  // Runs from the day after the column's end and subtracts: a balance of 500 with 120 posted since
  // gives 380. It needs no of_parts, because is_whole has ruled out lines with centres, and so
  // headings that would use it.
  open_column since{c.is, &sums, nullptr, c.last + 1, latest, true};
  const bool known = all_or_nothing(a.db, [&] {
    journal_progress progress{.silent = true};
    std::fill(sums.begin(), sums.end(), 0);
    for (const auto& [address, lines] : a.targets) {
      const record_ptr account(rcred(a.db, address));
      for (const int n : lines) sums[n] = fixed_int(account.get(), gl::fixed::balance);
    }
    read_days(a.db, since.first, since.last, progress, [&](const ledger_entry& e) {
      for (const posting& p : e.postings) a.add_to(since, p, p.cents, 0);
      return progress.read < most_documents;
    });
    // Reaching the limit counts as a failure, because the reading was then broken off and the sums
    // may still hold later postings.
    return !progress.stopped && progress.read < most_documents;
  });
  if (!known) return {};
  return sums;
}

// Whether each account's column is simply its balance.
bool is_whole(const statement& s, const open_column& c, bool without_closing) {
  // A stored balance knows nothing of centres, signs, kinds, closing entries or payments. Any such
  // condition makes the column differ from it, so the journal must be read.
  return s.selected.empty() && c.centres.empty() && c.by_line.empty() && !s.cash_basis && !without_closing &&
         !(s.options & statement_option::key_accounts) &&
         std::none_of(s.lines.begin(), s.lines.end(), [](const line_entry& e) { return e.centre != 0; });
}

bool has_postings(const form_column& c) {
  return c.amounts >= 0 && !(c.type & column_letter::schedule) &&
         c.type & (column_letter::balance | column_letter::activity);
}

adder adder_for(statement& s, int company) {
  const std::string closing = text_in(0, 37);
  return {s, company, s.companies[company].db, {}, closing.starts_with('Y') || closing.starts_with('X')};
}

open_column open(statement& s, const form_column& c, int first, int last) {
  open_column opened{&c, &s.sums[c.amounts], &s.of_parts[c.amounts], first, last};
  opened.by_line = filters_of(s, c);
  if (c.centres.empty()) return opened;
  opened.centres = centres_of(s, c.centres);
  // Centres were named but none was found. An empty list would take everything, so one goes in
  // that no posting can match, and the column stays at 0.
  if (opened.centres.empty()) opened.centres.insert({0, 0});
  return opened;
}

// What is filed between a look at the balances and the reading of the journal would stand in some columns
// only. Where that has happened, the journal alone tells all of them, in one reading.
bool sum_company(statement& s, int company, journal_progress& progress) {
  adder a = adder_for(s, company);
  for (const form_column& c : s.columns)
    if (has_postings(c) && c.companies[company])
      a.columns.push_back(open(s, c, c.type & column_letter::balance ? 0 : c.days.first, c.days.last));

  std::vector<std::pair<open_column, std::vector<amount>>> known;
  // Besides choosing, this collects: a column leaves the list only when its balances are known,
  // and is then kept in known with them.
  std::erase_if(a.columns, [&](const open_column& c) {
    if (!(c.is->type & column_letter::balance) || !is_whole(s, c, a.without_closing)) return false;
    const auto balances = stored_balances(a, c);
    if (balances) known.emplace_back(c, *balances);
    return balances.has_value();
  });
  if (!a.read(progress)) return false;
  // With no column left for the journal there is nothing the balances could disagree with.
  // Otherwise they are worked out again and must come out the same; an empty result counts as
  // changed.
  const bool still_hold = a.columns.empty() || std::all_of(known.begin(), known.end(), [&a](const auto& k) {
                            return stored_balances(a, k.first) == k.second;
                          });
  if (still_hold) {
    for (const auto& [c, balances] : known)
      for (std::size_t n = 0; n < balances.size(); ++n) (*c.sums)[n] += balances[n];
    return true;
  }
  // The known columns join the others for a second reading, so the sums of the first must go.
  // Clearing them is enough: known has entries only without centres and cash basis, so of_parts
  // and counted were not used.
  for (const auto& k : known) a.columns.push_back(k.first);
  for (const open_column& c : a.columns)
    for (const auto& [account, lines] : a.targets)
      for (const int n : lines) (*c.sums)[n] = 0;
  return a.read(progress);
}

}

// Reads the journal from day 0 to last, whatever days and companies the column itself has, and
// adds to its sums. These must have been set up, as open indexes them by c.amounts.
bool add_balances(statement& s, int company, const form_column& c, int last, journal_progress& progress) {
  adder a = adder_for(s, company);
  a.columns.push_back(open(s, c, 0, last));
  return a.read(progress);
}

// Sums ------------------------------------------------------------------------------------------------------

lines_by_account lines_of_accounts(const statement& s, int company) {
  lines_by_account found;
  for (int n = 0; n < std::ssize(s.lines); ++n)
    if (const line_entry& e = s.lines[n]; e.account && !e.only_heads && (!s.several || e.company == company))
      found[e.account].push_back(n);
  return found;
}

static bool is_heading_with_centres(const statement& s, int part, int total) {
  const line_entry& e = s.lines[total];
  return e.account && e.centre == all_centres && e.form_line != s.lines[part].form_line;
}

lines_by_account headings_with_centres(const statement& s, int company) {
  lines_by_account found;
  for (const auto& [account, lines] : lines_of_accounts(s, company))
    for (const int part : lines)
      for (int total = s.lines[part].total; total; total = s.lines[total].total) {
        if (!is_heading_with_centres(s, part, total)) continue;
        std::vector<int>& headings = found[account];
        // Several parts may lead to the same heading. Entered twice, it would get each posting
        // twice.
        if (std::ranges::count(headings, total)) continue;
        // Goes back to the first entry of the heading's account on its form line, so that the
        // entries for single centres in front of the total are fed as well.
        int first = total;
        while (first && s.lines[first - 1].account == s.lines[total].account &&
               s.lines[first - 1].form_line == s.lines[total].form_line)
          --first;
        for (; first <= total; ++first) headings.push_back(first);
      }
  return found;
}

// Where the accounts of a line are a part of another line's, it has its own sum all the same. 0: it has none.
static int own_sum(const statement& s, int n) {
  const int line = s.lines[n].form_line;
  if (s.lines[s.lines[n].total].form_line == line) return 0;
  while (n + 1 < std::ssize(s.lines) && s.lines[n + 1].form_line == line) ++n;
  return s.lines[n].account ? 0 : n;
}

// A total stands behind its parts, so one pass carries amounts up whole chains. The centres of an account are
// in its own line already. A heading account with centres hands on all that its parts have, but shows what
// they have there.
static void add_up_totals(statement& s) {
  for (int column = 0; column < s.amount_columns; ++column) {
    std::vector<amount>& sums = s.sums[column];
    std::vector<amount> handed_on(sums.size());
    for (int n = 0; n < std::ssize(s.lines); ++n) {
      const line_entry& e = s.lines[n];
      const bool one_centre = e.centre && e.centre != all_centres;
      if (!e.total || one_centre) continue;
      sums[e.total] += sums[n];
      handed_on[e.total] += is_heading_with_centres(s, n, e.total) ? sums[n] : 0;
      if (const int own = own_sum(s, n)) sums[own] += sums[n];
    }
    // Takes back what the parts gave to a heading with centres and puts in of_parts instead. This
    // waits until the pass is over, because the full sum had to travel on to the next total first.
    for (std::size_t n = 0; n < sums.size(); ++n) sums[n] += s.of_parts[column][n] - handed_on[n];
  }
}

static void add_up_centres(statement& s) {
  for (const form_column& c : s.columns) {
    if (c.amounts < 0 || c.type & column_letter::no_centre_totals) continue;
    std::vector<amount>& sums = s.sums[c.amounts];
    std::map<std::string, amount> totals;  // by code, of all companies
    int line = 0;
    for (std::size_t n = 0; n < s.lines.size(); ++n) {
      const line_entry& e = s.lines[n];
      // Totals hold within one form line only.
      if (e.form_line != line) totals.clear();
      line = e.form_line;
      if (!e.centre || e.centre == all_centres || !s.sums_centres(line)) continue;
      const centre_entry* const centre = s.centre(e.company, e.centre);
      amount& total = totals[centre ? centre->code : ""];
      // Amounts of the same centre move into the total and leave 0 behind; an entry without an
      // account then shows it. With 30 and 50 for one code, that entry gets 80. It has to stand
      // behind those it sums.
      if (s.is_in_sum(e))
        total += std::exchange(sums[n], 0);
      else if (!e.account)
        sums[n] = total;
    }
  }
}

bool add_schedules(statement&, journal_progress&);

bool sum_postings(statement& s) {
  // Sized before any column is opened, since open takes pointers into both sets.
  s.sums.assign(s.amount_columns, std::vector<amount>(s.lines.size()));
  s.of_parts = s.sums;
  journal_progress progress;
  for (int company = 1; company < std::ssize(s.companies); ++company)
    if (!s.companies[company].skipped && !sum_company(s, company, progress)) return false;
  // Before the totals, so that whatever this adds to the sums is carried up too.
  if (!add_schedules(s, progress)) return false;
  add_up_totals(s);
  // Comes after the totals, because only there do the amounts in of_parts reach the centre entries
  // of headings.
  add_up_centres(s);
  // Touched only once nothing can fail any more: a broken-off run leaves the earlier amounts
  // standing. Adding is done in whole cents, and only the finished sums become fractions.
  s.amounts.clear();
  for (const std::vector<amount>& sums : s.sums) {
    s.amounts.emplace_back(sums.size());
    std::transform(sums.begin(), sums.end(), s.amounts.back().begin(),
                   [](amount cents) { return static_cast<double>(cents) / money_one; });
  }
  return true;
}
