// Settings name accounts, profit centers and names by their numbers. They follow when a number changes, and
// what they name isn't deleted.
#include "bookkit/bookkit.h"
#include "links.h"
#include "seriesdefs/seriesdefs.h"
#include "tables/defaults.h"
#include "textops/textops.h"

namespace {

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
constexpr std::pair<const char*, const char*> account_entries[] = {{"cr", "cc"}, {"cd", "cc"}, {"py", "na"}};

bool is_same(const std::string& a, const std::string& b) {
  return !text_compare_nocase(a.c_str(), b.c_str());
}

struct renumbering {
  table_slot table;
  std::string former, now;

  std::string number(const std::string& text) const { return is_same(text, former) ? now : text; }

  // "1250.10.20+HOUSE" is the account 1250 with the centers .10 and .20, for a job.
  std::string account(const std::string& text) const {
    const std::size_t job = std::min(text.find('+'), text.size());
    std::string all;
    for (std::size_t from = 0, to = 0; from < job; from = to) {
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
    const auto with = [&](const std::string& after) { return after == value ? line : keyword + '=' + after; };
    if (table == T_GL && std::ranges::any_of(account_options, is_keyword)) return with(account(value));
    if (is_keyword(table == T_AUX ? "DEFAULT LOCATION" : "BROKER ID") && (table == T_AUX || table == T_NAME))
      return with(number(value));
    const bool of_customer = table == T_NAME && !now.empty() && is_keyword((former + "commission").c_str());
    return of_customer ? now + "commission" + rest : line;
  }
};

bool change_defaults(int db, const renumbering& r, bool& found) {
  using in = defaults::text;
  record_ptr settings((r.now.empty() ? rcone : rconel)(db, defaults::record));
  if (!settings) return false;
  bool changed = false;
  const auto put = [&](int field, int line, const std::string& before, const std::string& after) {
    if (before == after) return;
    occ_put_text2(settings.get(), field, line, after.c_str());
    changed = true;
  };
  for (int n = occ_count(settings.get(), in::options); n > 0; --n)
    if (const std::string line = text_in(settings.get(), in::options, n); !line.empty())
      put(in::options, n, line, r.option(line));
  const std::string own = text_in(settings.get(), in::settings, defaults::settings::own_name);
  if (r.table == T_NAME && !own.empty()) put(in::settings, defaults::settings::own_name, own, r.number(own));
  found |= changed;
  return !changed || r.now.empty() || rcwrtd(db, settings);
}

bool change_entries(int db, const renumbering& r, bool& found) {
  if (r.table != T_GL) return true;
  for (module_setting& e : module_settings(db)) {
    if (std::ranges::none_of(account_entries, [&](const auto& a) {
          return is_same(e.module, a.first) && is_same(e.key, a.second);
        }))
      continue;
    const std::string after = r.account(e.value);
    if (after == e.value) continue;
    found = true;
    e.value = after;
    if (!r.now.empty() && !put_module_entry(db, e)) return false;
  }
  return true;
}

}

bool renumber_in_settings(int db, table_slot table, const std::string& former, const std::string& now) {
  bool found = false;
  const renumbering r{table, former, now};
  return now.empty() || former.empty() || (change_defaults(db, r, found) && change_entries(db, r, found));
}

bool is_in_settings(int db, table_slot table, const std::string& number) {
  bool found = false;
  const renumbering gone{table, number, ""};
  return !number.empty() && change_defaults(db, gone, found) && change_entries(db, gone, found) && found;
}
