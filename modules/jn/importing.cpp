// Entries out of a text file, for the two firms that get theirs from another program. Its columns are parted
// by tabs:
//
//   KESTOVARN   name   date   account   amount   description        a new entry begins where the name changes
//   OMBRATELL   -   center   center   center   account   amount   date   -   -   description
//
// The second is one entry, which has each account once. Amounts below 0 are credits.
//
// An empty line ends the file. The import only fills the screen. What can't be right is told with its line in
// the file, and whoever files the entry is asked whether he has put that right.
#include <cstring>
#include <functional>
#include <optional>

#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "jn.h"
#include "linefiles/linefiles.h"
#include "modules/document/finding.h"
#include "platform/files.h"
#include "screen/screen.h"
#include "tables/gl.h"
#include "tables/name.h"

namespace {

constexpr int longest_line = sizeof import_file::next - 1;
constexpr char text_file[] = ".TXT";

bool is_by_name() { return is_firm("KESTOVARN"); }
bool is_by_account() { return is_firm("OMBRATELL"); }

struct file_line {
  explicit file_line(const import_file& from) : columns(get::split(from.next, '\t')) {}
  std::string column(std::size_t n, std::size_t longest = 99) const {  // from 1
    return n <= columns.size() ? get::cut(get::trimmed(columns[n - 1]), longest) : "";
  }
  std::vector<std::string> columns;
};

// The file --------------------------------------------------------------------------------------------------

bool is_blank(const char* line) { return !line[std::strspn(line, " \t")]; }

// False: the file has ended. An empty line in its midst leaves the line behind it in `next`, and that one's
// number in `left_out`.
bool read_next(import_file& from) {
  const int length = seq_read(from.handle, from.next, longest_line);
  ++from.line;
  if (length > 0 && !is_blank(from.next)) return true;
  from.left_out = 0;
  for (int line = from.line + 1; !from.left_out && seq_read(from.handle, from.next, longest_line) >= 0;
       ++line)
    if (!is_blank(from.next)) from.left_out = line;
  stop_import(from);
  return false;
}

std::string why_it_ended(const import_file& from) {
  return "Line " + std::to_string(from.line) + " is empty and ends the import: line " +
         std::to_string(from.left_out) + " and what follows wasn't read";
}

// Only where its name says: another folder may have last month's file of that name.
std::string found_file(const std::string& name) {
  const std::string data = std::string(get::global.base_folder) + get::global.base_subfolder;
  for (const std::string& folder : {company_folder(current_database()), data, std::string()})
    if (disk_exists((folder + name).c_str())) return folder + name;
  return "";
}

bool begin_import(import_file& from, std::string name) {
  if (is_by_account() && name.find('.') == name.npos) name += text_file;
  const std::string path = found_file(name);
  if (path.empty()) {
    show_alert(alert::refusal, "Import file not found");
    return false;
  }
  const int handle = seq_open(path.c_str());
  if (handle < 0) return false;
  from = {.running = true, .handle = handle, .line = 0};
  if (read_next(from)) return true;
  show_alert(alert::plain, from.left_out ? why_it_ended(from).c_str() : "The import file is empty");
  return false;
}

// An entry --------------------------------------------------------------------------------------------------

struct imported_line {
  composite_account account;  // 0: there is none of that text
  std::string account_text, description;
  amount debit;
};

// One that is too wide would be held at the limit, and two of them would balance.
bool is_amount(const std::string& text) {
  constexpr int most_digits = 15;
  const auto digits = std::ranges::count_if(text, [](char c) { return c >= '0' && c <= '9'; });
  return digits <= most_digits && text_is_number(text.c_str());
}

struct imported_entry {
  explicit imported_entry(jn_block& to) : b(to), from(to.importing), first_line(from.line) {}

  void fault(const std::string& why) { faults.push_back("Line " + std::to_string(from.line) + ": " + why); }

  // In cents; none: it's no amount.
  std::optional<amount> amount_of(const std::string& text) {
    if (!is_amount(text)) {
      fault(text.empty() ? "there is no amount" : text + " is no amount");
      return {};
    }
    char cents[40];
    num_text_scale_up(text_copy_max(cents, text.c_str(), sizeof cents - 1), money_decimals, sizeof cents - 1);
    return text_to_int64(cents);
  }

  // With each of its parts, or none of it.
  composite_account account_of(const std::string& text) {
    composite_account found;
    defaccount(text.c_str(), &found);
    if (found.account && get::same_text(account_text(found), text)) return found;
    fault("G/L " + text + " was not found");
    return {};
  }

  // The entry is of the day of its first line. What is of another month would count in the wrong one.
  void take_date(const std::string& text) {
    const std::uint16_t day = date_text_to_day(text.c_str());
    if (!day) fault(text.empty() ? "there is no date" : text + " is no date");
    if (lines.empty())
      b.at.date.put_day(day);
    else if (day && day != b.at.date.day() && of_another_day.empty())
      of_another_day = "Line " + std::to_string(from.line) + " is of " + short_date(day) +
                       ": the whole entry gets the date of its first line";
  }

  void take_name(const std::string& id) {
    const mlDMA found = id.empty() ? 0 : get::find_exact(T_NAME, name::index::code, id);
    if (!id.empty() && !found) fault("Name ID #" + id + " not found");
    put_name(b.at.name, found);
    b.at.address.put(address_line(get::read(T_NAME, found).get()));
  }

  void ended_early() { faults.push_back(why_it_ended(from)); }

  void put_on_screen();
  void tell_faults();

  jn_block& b;
  import_file& from;
  int first_line;
  std::vector<imported_line> lines;
  std::vector<std::string> faults;
  std::string of_another_day;  // the first such line
};

void imported_entry::put_on_screen() {
  for (int line = last_line(b); line; --line) remove_line(b, line);
  if (const int most = b.kind->lines.most; std::ssize(lines) > most) {
    lines.resize(most);
    b.has_import_faults = true;
    faults.push_back("The entry that begins in line " + std::to_string(first_line) + " has too many lines");
  }
  column debits, credits, descriptions;
  amount sum = 0;
  account_texts texts;
  for (int line = 1; const imported_line& l : lines) {
    if (l.account.account)
      texts.put(b.at.account, l.account, line);
    else
      b.at.account.put_linked(l.account_text, 0, line);
    (l.debit < 0 ? credits : debits).put_number(line, std::abs(l.debit));
    descriptions.put(line, l.description);
    sum += l.debit;
    ++line;
  }
  debits.put_into(0, b.at.debit);
  credits.put_into(0, b.at.credit);
  descriptions.put_into(0, b.at.description);
  calculate_totals(b);
  if (sum && faults.empty()) {
    const std::string open = get::trimmed(get::pictured("###,###,###,###^##-", sum));
    faults.push_back("The entry that begins in line " + std::to_string(first_line) +
                     " is out of balance by " + open);
  }
  if (!of_another_day.empty()) faults.push_back(of_another_day);
  document_edited(b);
}

void imported_entry::tell_faults() {
  constexpr std::size_t most_told = 12;
  std::string all;
  for (std::size_t n = 0; n < std::min(faults.size(), most_told); ++n) all += (n ? "\r" : "") + faults[n];
  if (faults.size() > most_told) all += "\rand " + std::to_string(faults.size() - most_told) + " more";
  if (!all.empty()) show_alert(alert::plain, with_backslashes(without_markup(all)).c_str());
}

// By name ---------------------------------------------------------------------------------------------------

void read_entry_of_name(imported_entry& i) {
  const std::string name = file_line(i.from).column(1, 19);
  i.take_name(name);
  do {
    const file_line line(i.from);
    if (!get::same_text(line.column(1, 19), name)) break;
    i.take_date(line.column(2, 19));
    const std::string account = line.column(3);
    const amount debit = i.amount_of(line.column(4)).value_or(0);
    i.lines.push_back({i.account_of(account), account.empty() ? "?" : account, line.column(5), debit});
  } while (read_next(i.from));
  if (i.from.left_out) i.ended_early();
}

// By account ------------------------------------------------------------------------------------------------

// The same centers in any order are the same account.
composite_account in_order(composite_account a) {
  std::ranges::sort(a.centres, std::greater{});
  return a;
}

void add_to_account(imported_entry& i, const imported_line& line) {
  const auto own = std::ranges::find_if(i.lines, [&](const imported_line& l) {
    return line.account.account && in_order(l.account) == in_order(line.account);
  });
  if (own == i.lines.end())
    i.lines.push_back(line);
  else
    own->debit += line.debit;
}

void read_whole_file(imported_entry& i) {
  do {
    const file_line line(i.from);
    const std::optional<amount> debit = i.amount_of(line.column(6));
    if (debit == 0) continue;
    const std::string account = line.column(5) + line.column(2) + line.column(3) + line.column(4);
    i.take_date(line.column(7, 19));
    add_to_account(
        i, {i.account_of(account), account.empty() ? "?" : account, line.column(10), debit.value_or(0)});
  } while (read_next(i.from));
  if (i.from.left_out) i.ended_early();
}

void import_entry(jn_block& b) {
  imported_entry i(b);
  if (is_by_name())
    read_entry_of_name(i);
  else
    read_whole_file(i);
  b.has_import_faults = !i.faults.empty();
  if (!i.lines.empty()) {
    i.put_on_screen();
    redisplay();
  }
  i.tell_faults();
}

}

void stop_import(import_file& from) {
  if (from.running) seq_close(from.handle);
  from.running = false;
}

void show_import_field(const jn_block& b) {
  if (b.at.import_file && (is_by_name() || is_by_account())) vanish(b.at.import_file, -1);
}

// The next entry of the file comes when the one before it was filed, or left out.
void go_on_importing(jn_block& b) {
  if (b.importing.running && !b.doc_address && !b.changed) import_entry(b);
}

void ask_about_import(jn_block& b) {
  if (b.importing.running && !ask_yes_no2(message::plain, "Continue processing import file"))
    stop_import(b.importing);
}

int import_filename() {
  jn_block& b = entry();
  if (!is_by_name() && !is_by_account()) return 0;
  std::string name = b.at.import_file.text();
  if (star_typed()) {
    char path[260] = "";
    take_star_back();
    if (!choose_file(file_choice::existing, "TXT", path, sizeof path - 1)) return 0;
    b.at.import_file.put(name = path);
  } else if (is_abandoned() || !was_edited() || name.empty()) {
    return 0;
  }
  if (b.doc_address) {
    show_alert(alert::refusal, "An import begins a new entry. Press F6 first.");
    return 0;
  }
  stop_import(b.importing);
  if (begin_import(b.importing, name)) import_entry(b);
  return 0;
}
