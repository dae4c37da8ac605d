// The companies of a statement, their accounts and their profit centres.
#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "batchrun/batchrun.h"
#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "dataset/dataset.h"
#include "inside.h"
#include "rightskit/other_companies.h"
#include "rightskit/rightskit.h"
#include "rightskit/statements.h"
#include "tables/defaults.h"

namespace {

// Opens the companies that a statement covers, reads their accounts and profit centres, and finds
// out which centres are selected. open_companies numbers the companies from 1, and read_accounts
// goes by that list, so it has to come first; select_centres and centres_of then work on the
// centres it has read. An address is unique only within its company, so lookups and selections go
// by the pair of company and address. unknown_account takes the same path with a small statement
// of its own to check a list of accounts.
constexpr std::size_t title_length = 58, short_length = 38;

std::string file_name(int db) {
  std::string path = text_in(get_global_record()->database_names, 1, db);
  // Without a separator find_last_of gives npos, and npos + 1 is 0, so the whole name stays.
  return path.erase(0, path.find_last_of("/\\") + 1).substr(0, short_length);
}

std::string path_of(const statement& s, const statement_company& c) {
  if (c.folder.empty()) return company_file(s.own_db, c.name);
  // A name that has a folder or drive of its own is taken as it is, and the folder beside it is
  // ignored.
  const bool has_folder = c.name.find_first_of("\\/:") != c.name.npos;
  return has_folder ? c.name
                    : c.folder + (c.folder.find_last_of("\\/") == c.folder.size() - 1 ? "" : "/") + c.name;
}

bool refuse(const std::string& why) {
  show_alert(alert::plain, with_backslashes(why).c_str());
  return false;
}

// A company that can't be opened leaves the former one as the current one, which would count twice.
bool open_other(statement& s, const statement_company& wanted, open_company& to) {
  const std::string path = path_of(s, wanted);
  to.db = switch_company(path.c_str(), "");
  // The own company becomes the current one again, whether or not the other could be opened.
  select_database(s.own_db);
  if (find_database(path.c_str()) != to.db) return refuse("The company " + path + " can't be opened.");
  if (to.db != s.own_db && !user_may_open(to.db, area::ledger, area::ledger, right_to::statements))
    return refuse("You don't have the right to see the statements of " + path + ".");
  return true;
}

std::string company_title(int db) {
  return default_text(db, defaults::settings::company).substr(0, title_length);
}

}

bool open_companies(statement& s) {
  restore_company();
  s.several = !s.asked.companies.empty();
  // Place 0 is a filler, so that the companies count from 1 and company 0 can stand for all
  // together.
  s.companies = {{}};
  if (!s.several) {
    s.companies.push_back({s.own_db, false, s.asked.company.substr(0, title_length), file_name(s.own_db)});
    if (s.asked.company.empty()) s.companies[1].title = company_title(s.own_db);
    return true;
  }
  for (const statement_company& wanted : s.asked.companies) {
    // A company marked with ! isn't opened, but it keeps its place, so the numbers of those behind
    // it, which the lines of a form refer to, don't move.
    open_company c{s.own_db, wanted.name.starts_with('!'), wanted.title.substr(0, title_length),
                   wanted.short_title.substr(0, short_length)};
    if (!c.skipped && wanted.name != "(THIS COMPANY)" && !open_other(s, wanted, c)) return false;
    // Compared by database and not by name, so two ways of writing one path are found too.
    for (const open_company& other : s.companies)
      if (!c.skipped && !other.skipped && other.db == c.db)
        return refuse("A company stands twice in the list: " + wanted.name);
    if (c.title.empty()) c.title = company_title(c.db);
    if (c.short_title.empty()) c.short_title = file_name(c.db);
    s.companies.push_back(c);
  }
  return true;
}

bool statement::lists_company(const std::string& list, int company) const {
  const std::string number = std::to_string(company);
  // The list of a line matters only when several companies were asked for; an empty list or *
  // takes them all.
  return !several || list.empty() || list == "*" || list_shares_item(list.c_str(), number.c_str());
}

// Accounts and centres --------------------------------------------------------------------------------------

namespace {

// Only the first line of a name makes the key by which an account is found here.
bool is_own_key(const record_buffer* r, index_handle by_name, const std::uint8_t* key) {
  std::uint8_t own[most_key_bytes + 8] = {};
  put_key_text(own, by_name, 1, text_in(r, gl::text::name).c_str());
  return !std::memcmp(own, key, key_bytes(index_of(by_name).segments[0]));
}

void take_centre(statement& s, const record_buffer* r, const std::string& key, int company) {
  const std::string code = text_in(r, gl::text::number);
  centre_entry c{as_key(code),
                 code,
                 s.by_name ? key : "",
                 head_of(r)->address,
                 occ_value(r, gl::value::parent, 0),
                 {},
                 {},
                 {},
                 company};
  for (int n = 1, count = occ_count_values(r, gl::value::groups); n <= count; ++n)
    c.groups.push_back(occ_value(r, gl::value::groups, n));
  // Stops at the first empty value, so values and labels stay side by side and unit column n is
  // found at n - 1. If column 2 is empty, column 3 isn't taken either.
  for (int n = 1;
       n <= 20 && *occ_text(r, gl::text::unit_value, n) && text_length(occ_text(r, gl::text::unit_value, n));
       ++n) {
    c.unit_values.push_back(text_in(r, gl::text::unit_value, n));
    c.unit_labels.push_back(text_in(r, gl::text::unit_label, n));
  }
  s.centres.push_back(c);
}

void take_account(statement& s, const record_buffer* r, const std::string& key, int company) {
  // The first group goes before the parent; the parent counts where there is no group.
  const mlDMA summary = occ_value(r, gl::value::groups, 1);
  s.accounts.push_back({key, head_of(r)->address, summary ? summary : occ_value(r, gl::value::parent, 1),
                        static_cast<std::uint32_t>(fixed_int(r, gl::fixed::flags)),
                        fixed_int(r, gl::fixed::balance), company});
}

}

void read_accounts(statement& s, bool with_progress) {
  s.accounts.clear();
  s.centres.clear();
  for (int company = 1; company < std::ssize(s.companies); ++company) {
    const open_company& c = s.companies[company];
    if (c.skipped) continue;
    const int number = s.by_name ? gl::index::name : gl::index::number;
    const record_ptr index(ixopen(c.db, company_table(c.db, T_GL, gl::table), number));
    const int length = index ? key_bytes(index_of(index.get()).segments[0]) : 0;
    if (length) s.key_length = length;
    // The walk starts from a key of zeros, and each step leaves the key it has found in this
    // buffer for the next one.
    std::uint8_t key[most_key_bytes + 8] = {};
    for (mlDMA at; index && (at = ixstep(c.db, index.get(), key, 1));) {
      const record_ptr r(rcred(c.db, at));
      // Keys made from further lines of a name are passed over, or the same account would be taken
      // more than once.
      if (!r || (s.by_name && !is_own_key(r.get(), index.get(), key))) continue;
      const char* const text = reinterpret_cast<const char*>(key);
      // A key that fills its whole length has no zero at its end, hence the limit.
      const std::string found(text, strnlen(text, length));
      // A number that starts with a point marks a profit centre.
      const bool is_centre = text_in(r.get(), gl::text::number).starts_with('.');
      (is_centre ? take_centre : take_account)(s, r.get(), found, company);
      if (with_progress && (s.accounts.size() + s.centres.size()) % 200 == 1) show_status(found.c_str());
    }
  }
  // Stable, so accounts with the same key stay in the order of their companies. The centres aren't
  // sorted: they stay by company, and within it in the order of the index.
  std::stable_sort(s.accounts.begin(), s.accounts.end(),
                   [](const account_entry& a, const account_entry& b) { return a.key < b.key; });
  // The places are noted after sorting, since sorting moves the accounts. Whoever reorders either
  // list later has to build them anew.
  s.account_at.clear();
  s.centre_at.clear();
  for (std::size_t n = 0; n < s.accounts.size(); ++n)
    s.account_at[{s.accounts[n].company, s.accounts[n].address}] = n;
  for (std::size_t n = 0; n < s.centres.size(); ++n)
    s.centre_at[{s.centres[n].company, s.centres[n].address}] = n;
}

// Centres ---------------------------------------------------------------------------------------------------

// Whether one of the centres above it is selected, or a group that it belongs to.
static bool belongs_to(const statement& s, const centre_entry& c,
                       const std::set<std::pair<int, mlDMA>>& chosen) {
  const auto reaches = [&](mlDMA at, const auto& next) {
    // The limit of 100 steps ends the walk where centres name each other in a circle.
    for (int steps = 0; at && steps < 100; ++steps) {
      if (chosen.count({c.company, at})) return true;
      const centre_entry* const found = s.centre(c.company, at);
      at = found ? next(*found) : 0;
    }
    return false;
  };
  // The walk starts above the centre itself. It follows parents from the parent, and first groups
  // from each of its groups.
  return reaches(c.parent, [](const centre_entry& up) { return up.parent; }) ||
         std::any_of(c.groups.begin(), c.groups.end(), [&](mlDMA group) {
           return reaches(group, [](const centre_entry& up) { return up.groups.empty() ? 0 : up.groups[0]; });
         });
}

bool takes_centre(const statement& s, const selection& items, const centre_entry& c) {
  if (selects_centre(items, c.key)) return true;
  selection names = items;
  // The names come from index keys, which hold no more than key_length bytes, so a longer item
  // must be cut to match. The codes above are compared with the items uncut.
  cut_codes(names, s.key_length);
  return !c.name.empty() && selects_key(names, c.name);
}

std::set<std::pair<int, mlDMA>> centres_of(const statement& s, const std::string& text) {
  const selection items = read_selection(text);
  std::set<std::pair<int, mlDMA>> chosen;
  for (const centre_entry& c : s.centres)
    if (takes_centre(s, items, c)) chosen.insert({c.company, c.address});
  // Belonging is judged by the selection alone. With a set that grows meanwhile, the result would
  // depend on the order of the centres: one that was added through its group could then bring in
  // those below it.
  const auto by_selection = chosen;
  for (const centre_entry& c : s.centres)
    if (belongs_to(s, c, by_selection)) chosen.insert({c.company, c.address});
  return chosen;
}

// What was asked for when printing holds over the form. False: no centre answers it.
bool select_centres(statement& s) {
  const std::string wanted = s.asked.centres.empty() ? s.text(form_text::centres, 1) : s.asked.centres;
  s.selected.clear();
  // An empty set with true means that there is no restriction.
  if (wanted.empty() || wanted == "(ALL)") return true;
  s.selected = centres_of(s, wanted);
  const selection items = read_selection(wanted);
  for (const centre_entry& c : s.centres) {
    // Units come from the centres that the selection names itself. Those that centres_of has added
    // because they belong to them don't count here.
    if (!takes_centre(s, items, c)) continue;
    for (std::size_t n = 0; n < c.unit_values.size(); ++n) {
      char value[40];
      text_copy_max(value, c.unit_values[n].c_str(), sizeof value - 1);
      const std::int64_t units =
          num_text_to_long(num_text_scale_up(value, quantity_decimals, sizeof value - 1));
      s.unit_totals[n] += units;
      s.company_units[{c.company, static_cast<int>(n) + 1}] += units;
      // The first centre that has a label for this column gives it.
      if (s.unit_labels[n].empty()) s.unit_labels[n] = c.unit_labels[n].substr(0, 19);
    }
  }
  return !s.selected.empty();
}

std::string unknown_account(int database, const std::string& accounts, bool by_name) {
  statement s;
  s.by_name = by_name;
  s.own_db = database > 0 ? database : current_database();
  // The filler at 0 is needed here too, as read_accounts starts at company 1.
  s.companies = {{}, {s.own_db}};
  read_accounts(s, false);
  selection items = read_selection(accounts);
  // The keys of the accounts are cut to the same length.
  cut_codes(items, s.key_length);
  for (const selected_item& item : items) {
    const bool answered = std::any_of(s.accounts.begin(), s.accounts.end(), [&](const account_entry& a) {
      return item.form == selected_item::range     ? in_range(item, a.key)
             : item.form == selected_item::pattern ? matches_pattern(item.from, a.key)
                                                   : item.from == a.key;
    });
    // The first item without an account is given back, a range as "4000 TO 4999". Centres don't
    // count as an answer.
    if (!answered) return item.from + (item.to.empty() ? "" : " TO " + item.to);
  }
  return "";
}
