// Where the texts lie. A company's own are in the folder "company.taxes" beside "company.dat", in which it
// gets only what somebody has changed; those that come with the program are in "taxes" beside its folder.
#include <climits>
#include <map>
#include <set>
#include "dataset/dataset.h"
#include "global_record.h"
#include "named_formulas.h"
#include "platform/code_page.h"
#include "platform/files.h"
#include "platform/locks.h"
#include "platform/whole_files.h"
#include "slotio/items.h"
#include "station/start.h"
#include "tables.h"

namespace {

constexpr const char *table_extension = ".tax", *formulas_file = "formulas.txt", *lock_file = "lock";

std::string shipped_folder() { return from_utf8(program_folder()) + "../taxes/"; }

std::string own_folder(int db) {
  const std::string database = text_in(get_global_record()->database_names, 1, db ? db : current_database());
  std::string path = from_utf8(host_path(database.c_str()));  // written as it is on the disk
  path.resize(std::min(path.rfind('.'), path.size()));
  return path + ".taxes/";
}

// It becomes part of a path.
std::string safe_code(const std::string& code) {
  std::string safe;
  for (const char c : code) {
    if (!std::isalnum(c) || c >= 0x80) return "";
    safe += static_cast<char>(upper_case[c]);
  }
  return safe;
}

std::string read_text(const std::string& path) {
  constexpr std::size_t most = 4 << 20;
  return from_utf8(read_whole(path, most));
}

// A company's own files, most often none: looked for once for each paycheck.
struct own_files {
  std::string folder;
  std::vector<std::string> names = disk_list((folder + "*").c_str());

  // Who may not read them would pay by ours.
  bool are_closed() const {
    const auto is_closed = [&](const std::string& name) {
      return name != lock_file && is_closed_to_user((folder + name).c_str());
    };
    return names.empty() ? is_closed_to_user(folder.c_str()) : std::ranges::any_of(names, is_closed);
  }

  // One that is there but can't be read isn't the same as none, whose place our rates would take: it gets a
  // text that is in error, and stops the paycheck.
  std::string text(const std::string& file) const {
    constexpr const char* unreadable = "?";
    const auto same = [&](const std::string& name) {
      return !text_compare_nocase(name.c_str(), file.c_str());
    };
    if (std::none_of(names.begin(), names.end(), same)) return "";
    const std::string text = read_text(folder + file);
    return text.empty() ? unreadable : text;
  }
};

// What the program brings along stays the same while it runs; an own text is compared with the one that was
// read.
template <class Read>
struct known_text {
  std::string own, shipped;
  std::shared_ptr<const Read> read;
};

template <class Read, class Make>
std::shared_ptr<const Read> read_when_changed(const own_files& files, const std::string& file,
                                              const Make& make) {
  static owner_lock lock;
  static std::map<std::string, known_text<Read>> all;
  const std::string own = files.text(file);
  const lock_scope hold(lock);
  const auto [at, is_new] = all.try_emplace(files.folder + file);
  known_text<Read>& known = at->second;
  if (is_new) known.shipped = read_text(shipped_folder() + file);
  if (is_new || own != known.own) known.read = make(own, known.shipped);
  known.own = own;
  return known.read;
}

// Its own sets come first: where one holds the day, ours isn't asked.
std::shared_ptr<const tax_table> load_table(const own_files& files, const std::string& code) {
  if (code.empty()) return nullptr;
  return read_when_changed<tax_table>(files, code + table_extension, [&](auto& own, auto& shipped) {
    if (own.empty() && shipped.empty()) return std::shared_ptr<tax_table>();
    auto table = std::make_shared<tax_table>(read_tax_table(code, own));
    const tax_table ours = read_tax_table(code, shipped);
    table->sets.insert(table->sets.end(), ours.sets.begin(), ours.sets.end());
    return table;
  });
}

std::shared_ptr<const named_formulas> load_formulas(const own_files& files) {
  return read_when_changed<named_formulas>(files, formulas_file, [](auto& own, auto& shipped) {
    return std::make_shared<named_formulas>(read_named_formulas(own + "\n" + shipped));
  });
}

}

const std::string* named_formulas::find(const std::string& name) const {
  for (const auto& [known, formula] : all)
    if (!text_compare_nocase(known.c_str(), name.c_str())) return &formula;
  return nullptr;
}

named_formulas read_named_formulas(const std::string& text) {
  named_formulas formulas;
  for (std::string line : lines_in(text)) {
    line = line.substr(0, line.find(';'));
    const std::size_t sign = line.find('=');
    if (sign != line.npos)
      formulas.all.emplace_back(trimmed(line.substr(0, sign)), trimmed(line.substr(sign + 1)));
  }
  return formulas;
}

tax_tables load_tax_tables(int db, const char* state) {
  const std::string code = safe_code(std::string(state, text_length(state)));
  const own_files files{own_folder(db)};
  return {code, load_table(files, federal_code), load_table(files, code), load_formulas(files),
          files.are_closed()};
}

std::vector<std::string> tax_table_codes(int db) {
  std::set<std::string> states;
  for (const std::string& folder : {own_folder(db), shipped_folder()})
    for (const std::string& file : disk_list((folder + "*" + table_extension).c_str()))
      states.insert(safe_code(file.substr(0, file.rfind('.'))));
  states.erase(federal_code);
  std::vector<std::string> codes = {federal_code};
  codes.insert(codes.end(), states.begin(), states.end());
  return codes;
}

bool has_own_tax_table(int db, const std::string& code) {
  return disk_exists((own_folder(db) + safe_code(code) + table_extension).c_str());
}

// Without blanks at the ends of lines, and empty lines at the end: as a screen gives it back.
static std::string tidy(const std::string& text) {
  std::string all;
  for (std::string line : lines_in(text)) {
    std::replace(line.begin(), line.end(), '\t', ' ');
    all += line.substr(0, line.find_last_not_of(' ') + 1) + "\n";
  }
  return all.substr(0, all.find_last_not_of('\n') + 1);
}

std::string tax_table_text(int db, const std::string& code) {
  const std::string file = safe_code(code) + table_extension;
  return tidy(read_text((has_own_tax_table(db, code) ? own_folder(db) : shipped_folder()) + file)) + "\n";
}

std::string put_tax_table(int db, const std::string& code, const std::string& before,
                          const std::string& text) {
  const std::string folder = own_folder(db), path = folder + safe_code(code) + table_extension;
  if (safe_code(code).empty()) return "\"" + code + "\" is no state.";
  if (const tax_text_fault fault = tax_text_checked(safe_code(code), text); fault.line)
    return "Line " + std::to_string(fault.line) + ": " + fault.why + ".";
  const std::string failed = "The table can't be written: " + path;
  if (!disk_make_folder(folder.c_str())) return failed;

  // Two stations that file the same table take turns, and the second one is told.
  constexpr int longest_wait = 5000;
  const disk_file turn = disk_open((folder + lock_file).c_str(), file_mode::create);
  if (turn == no_file) return failed;
  std::string why;
  if (!lock_range(turn, 0, 1, longest_wait) || tidy(tax_table_text(db, code)) != tidy(before)) {
    why = "Somebody else has changed this table meanwhile. Open it again.";
  } else if (!write_whole(path, to_utf8(text))) {
    why = failed;
  }
  disk_close(turn);
  return why;
}

// "account 1 2310   ; withheld": the number begins at the third word. npos: the line names none.
static std::size_t account_in(const std::string& line) {
  const std::string code = line.substr(0, line.find(';'));
  std::size_t at = 0;
  for (int word = 1; word < 3; ++word) {
    at = code.find_first_not_of(" \t", at);
    const std::size_t end = std::min(code.find_first_of(" \t", at), code.size());
    if (at == code.npos || (word == 1 && text_compare_nocase(code.substr(at, end - at).c_str(), "account")))
      return code.npos;
    at = end;
  }
  return code.find_first_not_of(" \t", at);
}

std::string rename_tax_accounts(int db, const std::function<std::string(const std::string&)>& renamed) {
  for (const std::string& code : tax_table_codes(db)) {
    if (!has_own_tax_table(db, code)) continue;
    const std::string before = tax_table_text(db, code);
    std::string now;
    for (std::string line : lines_in(before)) {
      if (const std::size_t at = account_in(line); at != line.npos) {
        const std::size_t end = std::min(line.find_first_of(" \t;", at), line.size());
        line.replace(at, end - at, renamed(line.substr(at, end - at)));
      }
      now += line + "\n";
    }
    if (now == before) continue;
    if (const std::string why = put_tax_table(db, code, before, now); !why.empty())
      return "Payroll tax table " + code + " names this account. " + why;
  }
  return "";
}

static int year_of(std::uint16_t day) {
  char date[12];
  return std::atoi(date_day_to_mmddyyyy(day, date) + 4);
}

// The set that reaches furthest, once more for a later year.
std::string with_next_year(const std::string& code, const std::string& text, int year) {
  const std::vector<tax_set> sets = read_tax_table(code, text).sets;
  const auto last = std::max_element(sets.begin(), sets.end(), [](auto& a, auto& b) { return a.to < b.to; });
  if (last == sets.end()) return text;
  const std::vector<std::string> lines = lines_in(text);
  const std::size_t next = last + 1 == sets.end() ? lines.size() + 1 : (last + 1)->line;
  if (!year) year = year_of(last->to) + 1;
  const std::string a_year = std::to_string(year);
  std::string longer = text + (text.ends_with('\n') ? "\n" : "\n\n");
  longer += "; " + a_year + ": " + unchecked_rates +
            ", the figures of the set before. Correct them before you pay, and take this line out.\n";
  longer += "valid " + a_year + "-01-01 " + a_year + "-12-31\n";
  for (std::size_t n = last->line; n + 1 < next; ++n) longer += lines[n] + "\n";
  return longer;
}

bool fill_tax_years(int db, std::uint16_t day) {
  for (const std::string& code : tax_table_codes(db)) {
    const std::string before = tax_table_text(db, code);
    int first = INT_MAX, last = 0;
    for (const tax_set& set : read_tax_table(code, before).sets) {
      first = std::min(first, year_of(set.from));
      last = std::max(last, year_of(set.to));
    }
    std::string text = year_of(day) < first ? with_next_year(code, before, year_of(day)) : before;
    for (; last < year_of(day); ++last) text = with_next_year(code, text);
    if (text != before && !put_tax_table(db, code, before, text).empty()) return false;
  }
  return true;
}
