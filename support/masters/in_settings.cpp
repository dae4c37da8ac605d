// Settings, payroll tax tables and statements name accounts, profit centers, names and items by their
// numbers, and so does what an employee usually works. They follow when a number changes, and what they name
// isn't deleted.
#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "links.h"
#include "seriesdefs/seriesdefs.h"
#include "tables/ar.h"
#include "tables/defaults.h"
#include "tables/emp.h"
#include "tables/name.h"
#include "tables/nv.h"
#include "tables/seed_customer.h"
#include "tables/statement_form.h"
#include "tables/users.h"
#include "tables/variety.h"
#include "textops/textops.h"
#include "wagelevy/wagelevy.h"

namespace {

// The whole keyword has to match, though not its case, so each spelling in use needs a line of its
// own. A new option that holds an account must be added here, or its value stays behind when the
// account gets another number.
constexpr const char* account_options[] = {"WIP G/L",
                                           "WIP GL",
                                           "WIP LABOR G/L",
                                           "WIP LABOR GL",
                                           "OVERHEAD G/L",
                                           "OVERHEAD GL",
                                           "DEFAULT CENTRE",
                                           "BLENDADJGL",
                                           "RESERVEFORGROWERPAYABLES",
                                           "GROWERRECEIVABLES",
                                           "CLEANINGINCOME",
                                           "MEMBERCLEANINGINCOME",
                                           "CASHCLEANINGINCOME",
                                           "COATGL",
                                           "INDIRTGL",
                                           "RELOCATEGL",
                                           "PDGL",
                                           "INVENTORYCOSTVARIANCE",
                                           "VATGL",
                                           "GSTGL"};
// Module and key of the entries whose whole value is one account. Entries with accounts inside a
// longer text are taken apart in renumbering::entry instead.
constexpr std::pair<const char*, const char*> account_entries[] = {{"cr", "cc"}, {"cd", "cc"}, {"py", "na"}};

bool is_same(const std::string& a, const std::string& b) {
  return !text_compare_nocase(a.c_str(), b.c_str());
}

}

bool is_account_option(const std::string& keyword) {
  return std::ranges::any_of(account_options, [&](const char* option) { return is_same(keyword, option); });
}

namespace {

// One change of number, used in two ways. With a new number the methods give the text as it should
// be written. With an empty now they serve as a search: a text that comes back different did name
// the record. So each method has to give back an unconcerned text exactly as it was, down to its
// spaces.
struct renumbering {
  table_slot table;
  std::string former, now;

  // Compares the text as a whole: 125 isn't found within 1250.
  std::string number(const std::string& text) const { return is_same(text, former) ? now : text; }

  // "1250.10.20+HOUSE" is the account 1250 with the centers .10 and .20, for a job.
  std::string account(const std::string& text) const {
    // Each center keeps its dot as part of its number. When .10 becomes .15, "1250.10+HOUSE" is
    // split into "1250" and ".10" and comes back as "1250.15+HOUSE". What follows the plus is
    // copied and not compared.
    const std::size_t job = std::min(text.find('+'), text.size());
    std::string all;
    for (std::size_t from = 0, to = 0; from < job; from = to) {
      // The search starts one past the beginning, as a center begins with a dot itself. Otherwise
      // the part would be empty and the loop would stay where it is.
      to = std::min(text.find('.', from + 1), job);
      all += number(text.substr(from, to - from));
    }
    return all + text.substr(job);
  }

  // "WIP G/L=1250"
  std::string option(const std::string& line) const {
    const std::size_t equals = std::min(line.find('='), line.size());
    const std::string keyword = line.substr(0, equals), rest = line.substr(equals);
    const auto is_keyword = [&](const char* k) { return is_same(keyword, k); };
    if (rest.empty()) return line;
    const std::string value = trimmed(rest.substr(1));
    // Compares with the trimmed value, so that a space after the equals sign doesn't pass for a
    // change. "WIP G/L= 1250" stays as it is unless 1250 is the number that changes.
    const auto with = [&](const std::string& after) { return after == value ? line : keyword + '=' + after; };
    if (table == T_GL && is_account_option(keyword)) return with(account(value));
    if (is_keyword(table == T_AUX ? "DEFAULT LOCATION" : "BROKER ID") && (table == T_AUX || table == T_NAME))
      return with(number(value));
    // Here the number is part of the keyword: when C100 becomes C200, "C100commission=5" becomes
    // "C200commission=5". In a search, with no new number, such a line doesn't count as a place
    // where the name was found.
    const bool of_customer = table == T_NAME && !now.empty() && is_keyword((former + "commission").c_str());
    return of_customer ? now + "commission" + rest : line;
  }

  // Of a list whose lines have parts: "SPECIE|ITEM|NAME". Part 0: it has none of the kind.
  std::string parts(const std::string& list, int item_part, int account_part) const {
    // A bar goes on to the next part, and \xFE begins a new line at part 1. Both are copied as
    // they stand. With item_part 2, only the 100 of "ROSE|100|Red" is compared. Parts count from
    // 1, so a 0 matches none of them.
    std::string all;
    int part = 1;
    for (std::size_t from = 0, to = 0; to < list.size(); from = to + 1) {
      to = std::min(list.find_first_of("|\xFE", from), list.size());
      const std::string text = list.substr(from, to - from);
      all += table == T_ITEM && part == item_part    ? number(text)
             : table == T_GL && part == account_part ? account(text)
                                                     : text;
      if (to < list.size()) all += list[to];
      part = to < list.size() && list[to] == '|' ? part + 1 : 1;
    }
    return all;
  }

  // "2.5[2160]": a commission tax, and where it goes.
  std::string commission(const std::string& rates) const {
    std::string all = rates;
    // Goes through every bracket of the text. When 2160 becomes 2170, "2.5[2160]" becomes
    // "2.5[2170]", and the rate before the bracket isn't touched. Without a closing bracket the
    // rest of the text is taken as the account.
    for (std::size_t at = 0; (at = all.find('[', at)) != all.npos; ++at) {
      const std::size_t length = std::min(all.find(']', at), all.size()) - at - 1;
      all.replace(at + 1, length, account(all.substr(at + 1, length)));
    }
    return all;
  }

  // What a statement adds up (fstmt1/selections.h): "4010, 5*<5900>, 6000 TO 6999". Patterns and ranges stay.
  std::string selection(const std::string& items) const {
    std::string all;
    for (std::size_t from = 0, to = 0; from < items.size(); from = to + 1) {
      to = std::min(items.find_first_of(",<>", from), items.size());
      const std::string item = items.substr(from, to - from);
      // The angle brackets split too, so in "5*<5900>" the 5900 is compared by itself. "6000 TO
      // 6999" is one item and equals no single number. An item that is replaced loses the spaces
      // around it.
      all += is_same(trimmed(item), former) ? now : item;
      if (to < items.size()) all += items[to];
    }
    return all;
  }

  // Among centres they may stand without their dots, and "10" is no account.
  std::string centres(const std::string& items) const {
    // Both numbers must be centers, beginning with a dot. The list is gone through twice, with the
    // dots and then without: when .10 becomes .15, ".10,10" becomes ".15,15".
    if (former[0] != '.' || now[0] != '.') return items;
    const renumbering bare{table, former.substr(1), now.substr(1)};
    return bare.selection(selection(items));
  }

  // The two lists come before the test of the table because they can name items as well as
  // accounts. Everything below that test is for accounts only.
  std::string entry(const module_setting& e) const {
    const auto is = [&](const char* module, const char* key) {
      return is_same(e.module, module) && is_same(e.key, key);
    };
    if (is("process", "CD")) return parts(e.value, 2, 9);  // what cleaning is charged with
    if (is("ko", "TR")) return parts(e.value, 3, 0);       // how varieties may be treated
    if (table != T_GL) return e.value;
    if (is("inventory", "TX")) return commission(e.value);
    const bool is_account =
        std::ranges::any_of(account_entries, [&](const auto& a) { return is(a.first, a.second); });
    return is_account ? account(e.value) : e.value;
  }
};

// Where a number was found that a record has had. "": nowhere.
using finding_place = std::string;
constexpr const char* settings = "the settings";

// Options and the company's own name lie in one record, which is written once, after all changes.
// A search sets found and writes nothing. False means that the record couldn't be read or written,
// not that nothing was found.
bool change_defaults(int db, const renumbering& r, finding_place& found) {
  using in = defaults::text;
  record_ptr company((r.now.empty() ? rcone : rconel)(db, defaults::record));
  if (!company) return false;
  bool changed = false;
  const auto put = [&](int field, int line, const std::string& before, const std::string& after) {
    if (before == after) return;
    occ_put_text2(company.get(), field, line, after.c_str());
    changed = true;
  };
  for (int n = occ_count(company.get(), in::options); n > 0; --n)
    if (const std::string line = text_in(company.get(), in::options, n); !line.empty())
      put(in::options, n, line, r.option(line));
  const std::string own = text_in(company.get(), in::settings, defaults::settings::own_name);
  if (r.table == T_NAME && !own.empty()) put(in::settings, defaults::settings::own_name, own, r.number(own));
  if (changed) found = settings;
  return !changed || r.now.empty() || rcwrtd(db, company);
}

// Stops at the first entry that can't be put. The entries before it have been put by then.
bool change_entries(int db, const renumbering& r, finding_place& found) {
  for (module_setting& e : module_settings(db)) {
    const std::string after = r.entry(e);
    if (after == e.value) continue;
    found = settings;
    e.value = after;
    if (!r.now.empty() && !put_module_entry(db, e)) return false;
  }
  return true;
}

// The lines of one text, in all records of a table.
bool change_lines(int db, const renumbering& r, int table, int field, const char* whose, finding_place& found,
                  std::string (renumbering::*changed)(const std::string&) const) {
  // Tells whether the record names the number. With a new number it also puts the changed lines
  // into the record in memory; writing that is left to the caller.
  const auto changes = [&](const record_ptr& record) {
    const card_lines before = lines_of(record.get(), field);
    card_lines after = before;
    for (std::string& line : after) line = (r.*changed)(line);
    if (after == before) return false;
    if (!r.now.empty()) put_lines(record.get(), field, after);
    return true;
  };
  // A table number of 0 means there are no records to go through, which counts as success.
  for (mlDMA at = table ? mlfirst(db, table) : 0; at; at = mlget(db, at, 1)) {
    if (!changes(record_ptr(rcred(db, at)))) continue;
    found = whose;
    // One place is enough for a search.
    if (r.now.empty()) return true;
    // The record is read again with rcredl and changed anew, because the first reading served only
    // to find it. If the second reading no longer names the number, nothing is written and the
    // loop goes on.
    record_ptr record(rcredl(db, at));
    if (!record || (changes(record) && !rcwrtd(db, record))) return false;
  }
  return true;
}

// An account that is gone is missing from no statement.
bool change_forms(int db, const renumbering& r) {
  using in = statement_form::text;
  finding_place found;
  return std::ranges::all_of(
      std::array{in::accounts, in::centres, in::line_centres, in::column_centres}, [&](int field) {
        // Accounts are replaced as items of a selection. The three texts of centers also allow for
        // numbers without dots.
        return change_lines(db, r, table_number(db, T_STATEMENT_FORM), field, "a statement", found,
                            field == in::accounts ? &renumbering::selection : &renumbering::centres);
      });
}

// The lines of a floral invoice name their growers, who are paid by them.
bool change_growers(int db, const renumbering& r) {
  finding_place found;
  // Looks the name up by its former number. Invoices are gone through only if a record found there
  // is a vendor too; otherwise nothing needs doing, and that is success.
  const std::vector<mlDMA> named = records_numbered(db, T_NAME, r.former);
  const bool may_grow = std::ranges::any_of(named, [db](mlDMA at) {
    return occ_value(record_ptr(rcred(db, at)).get(), name::value::vendor, 1) != 0;
  });
  return !may_grow || change_lines(db, r, table_number(db, T_INVOICE), nv::text::column_0, "an invoice",
                                   found, &renumbering::number);
}

// A mask without wildcards is the account that the customer's sales go to.
bool change_masks(int db, const renumbering& r, finding_place& found) {
  const std::vector<int> masks =
      seed_mode() ? std::vector{seed_customer::text::sales_mask, seed_customer::text::cost_mask}
                  : std::vector{ar::text::account_mask};
  // The mask is compared whole: 4010 follows the account to its new number, while a mask with a
  // wildcard equals no account number and stays.
  return std::ranges::all_of(masks, [&](int mask) {
    return change_lines(db, r, table_number(db, T_CUSTOMER), mask, "a customer's account mask", found,
                        &renumbering::number);
  });
}

// The chain ends at the first failure, but not at the first find: in a search a later place
// overwrites an earlier one in found. Statements and invoices are left out of a search, so being
// named there doesn't keep a record from being deleted by this test.
bool change_all(int db, const renumbering& r, finding_place& found) {
  return change_defaults(db, r, found) && change_entries(db, r, found) &&
         change_lines(db, r, company_table(db, T_USER, users::table), users::text::settings,
                      "a user's own settings", found, &renumbering::option) &&
         (r.table != T_ITEM || change_lines(db, r, table_number(db, T_EMPLOYEE), emp::text::default_line_code,
                                            "an employee's line code", found, &renumbering::number)) &&
         (r.table != T_GL || !seed_mode() ||
          change_lines(db, r, table_number(db, T_ITEM), variety::text::commission_tax,
                       "a variety's commission tax", found, &renumbering::commission)) &&
         (r.table != T_GL || (change_masks(db, r, found) && (r.now.empty() || change_forms(db, r)))) &&
         (r.table != T_NAME || r.now.empty() || !floral_mode() || change_growers(db, r));
}

}

// An empty new number would turn the change into a search, so it is caught here, as is an empty
// former one. Both count as success with nothing done.
bool renumber_in_settings(int db, table_slot table, const std::string& former, const std::string& now) {
  finding_place found;
  return now.empty() || former.empty() || change_all(db, {table, former, now}, found);
}

// Only accounts stand in the tax tables. For any other table, and for empty numbers, the answer is
// empty at once.
std::string renumber_in_tax_tables(int db, table_slot table, const std::string& former,
                                   const std::string& now) {
  const renumbering r{table, former, now};
  if (table != T_GL || now.empty() || former.empty()) return "";
  return rename_tax_accounts(db, [&](const std::string& account) { return r.account(account); });
}

// Gives the place in words, or an empty text if there is none. The tax tables come first, and the
// settings are searched only if those don't name the number.
std::string found_in_settings(int db, table_slot table, const std::string& number) {
  finding_place found;
  const renumbering gone{table, number, ""};
  if (number.empty()) return "";
  if (table == T_GL)
    rename_tax_accounts(db, [&](const std::string& account) {
      // The account goes back as it came, so this pass only looks. Leaving out the number changes
      // an account that has it: without 1250, "1250.10" would be ".10".
      if (gone.account(account) != account) found = "a payroll tax table";
      return account;
    });
  if (found.empty()) change_all(db, gone, found);
  return found;
}
