// The screens PAYTAXES and WAGECODES: what payroll withholds, and what it pays by a code.
#include <map>
#include <set>

#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "dataset/dataset.h"
#include "payroll/paycheck.h"
#include "record/record.h"
#include "rightskit/rightskit.h"
#include "setup.h"
#include "tables/name.h"
#include "tables/timeticket.h"
#include "tables/wage.h"
#include "wagelevy/wagelevy.h"

namespace {

bool may_set_up_payroll() { return user_has_right(area::payroll, right_to::employees, may::edit); }

// Tax tables ------------------------------------------------------------------------------------------------

constexpr const char* federal = "FED";

// The table that the lines on the form belong to, even while another code is already typed into
// the cell. Filing and checking have to go by this one.
std::string shown_table() { return as_shown(at("TABLE")).text(); }

// Arrow keys leave a column at its first empty line: those between the rates hold a blank here.
constexpr const char* passable = " ";

// Reads the current form for null, or the copy that is handed in. Every line ends in a newline,
// the last one too, and the blanks that put_lines_of set into empty lines are taken out again, so
// they never reach the filed text.
std::string text_on(record_buffer* screen_copy) {
  const field lines = at("TEXT").in(screen_copy);
  std::string text;
  for (int line = 1, count = lines.lines(); line <= count; ++line) {
    const std::string shown = lines.text(line);
    text += (shown == passable ? "" : shown) + "\n";
  }
  return text;
}

void put_lines_of(const std::string& text) {
  std::string lines;
  // Newlines at the end are cut off first. The rest is joined with \xFF between the lines, and an
  // empty line gets the passable blank: "a", an empty line and "b" become "a", " " and "b". An
  // empty text leaves the column empty.
  for (const char c : text.substr(0, text.find_last_not_of('\n') + 1)) {
    const bool is_empty = c == '\n' && (lines.empty() || lines.back() == '\xFF');
    if (is_empty) lines += passable;
    lines += c == '\n' ? '\xFF' : c;
  }
  occ_put_text(0, at("TEXT"), 0, lines.c_str());
  put_topline(at("TEXT"), 1);
}

void list_tables() {
  droplist_add(drop_list::first_title, "Tables", at("TABLE"));
  for (const std::string& code : tax_table_codes(0))
    droplist_add(drop_list::entry, code.c_str(), at("TABLE"));
}

// An empty state makes the message line tell where the table comes from; otherwise it shows the
// text that the caller gives, such as the word that it was filed.
void show_table(const std::string& code, const std::string& state) {
  show_form([&] {
    at("TABLE").put(code);
    put_lines_of(tax_table_text(0, code));
    at("@").put(!state.empty()               ? state
                : has_own_tax_table(0, code) ? "The company's own."
                                             : "As it came with the program.");
  });
  list_tables();
}

bool go_to_fault(const std::string& code) {
  const tax_text_fault fault = tax_text_checked(code, text_on(nullptr));
  return fault.line &&
         !refuse(with_backslashes("Line " + std::to_string(fault.line) + ": " + fault.why + "."), at("TEXT"),
                 fault.line);
}

// Last year's figures would be withheld all year, and nobody would notice.
bool rates_were_checked() {
  const field lines = at("TEXT");
  for (int line = 1, count = lines.lines(); line <= count; ++line) {
    if (lines.text(line).find(unchecked_rates) == std::string::npos) continue;
    // The cursor goes to the first marked line before the question comes up, so the user sees
    // which rates are meant. One answer covers all the marked lines.
    lines.go(line);
    return ask_yes_no(message::caution,
                      "These rates are still marked as UNCHECKED: they are those of the year "
                      "before.\rPaychecks will go by them. File them all the same");
  }
  return true;
}

// The screen stays for the next one.
bool file_table() {
  const std::string code = shown_table();
  if (go_to_fault(code) || !rates_were_checked()) return false;
  // Both texts are handed over: the one that was shown and the one that stands there now. An empty
  // answer means that the table was filed; anything else is the reason why not, and the form keeps
  // what was typed.
  const std::string why = put_tax_table(0, code, text_on(as_shown(at("TEXT")).copy), text_on(nullptr));
  if (!why.empty()) return refuse(with_backslashes(why), at("TEXT"));
  show_table(code, code + " is filed. The next paycheck uses it.");
  at("TABLE").go();
  return false;
}

// A new state has nothing but the days of this year, for the user to go on.
void begin_table(const std::string& code) {
  char date[12];
  // The date comes as mmddyyyy, so skipping four characters leaves the year: 03152024 gives 2024.
  const std::string year = date_day_to_mmddyyyy(today(), date) + 4;
  show_form([&] {
    at("TABLE").put(code);
    at("@").put("A new table.");
  });
  put_lines_of("; " + code + "\n\nvalid " + year + "-01-01 " + year + "-12-31\n");
  // The new text has three lines: the comment with the code, an empty one and the valid line. The
  // cursor goes to the fourth, where the rates begin.
  at("TEXT").go(4);
}

// Wage codes ------------------------------------------------------------------------------------------------

constexpr const char* company_codes = "WAGETABLE";
constexpr struct {
  const char* label;
  int field;
} code_columns[] = {{"CODE", wage::text::code},
                    {"NAME", wage::text::description},
                    {"LINECODE", wage::text::line_code},
                    {"RATE", wage::text::rate}};
const auto code_labels = {"CODE", "NAME", "LINECODE", "RATE"};

// All wage codes sit in one record under a fixed name, each code being one occurrence of its
// fields. The address is 0 as long as none has been filed.
mlDMA stored_codes() { return index_cursor(0, wage::table, wage::index::name).is(company_codes).first(); }

void show_codes_in(record_buffer* screen) {
  const record_ptr stored(rcred(0, stored_codes()));
  for (const auto& column : code_columns)
    for (int line = 1, count = occ_count(stored.get(), column.field); line <= count; ++line)
      at(column.label).in(screen).put(text_in(stored.get(), column.field, line), line);
}

// A line with a name or a rate but no code is refused, because write_codes leaves out lines
// without a code and the entry would vanish. Codes have to be unique, since rates_by_code keeps
// one rate for each.
bool codes_are_sound() {
  std::vector<std::string> codes;
  for (int line = 1, count = lines_of(code_labels); line <= count; ++line) {
    const std::string code = trimmed_text(at("CODE"), line);
    const bool blank = code.empty() && at("NAME").empty(line) && at("RATE").empty(line);
    if (blank) continue;
    if (code.empty()) return refuse("This line needs a code.", at("CODE"), line);
    if (std::find(codes.begin(), codes.end(), code) != codes.end())
      return refuse(code + " is there twice.", at("CODE"), line);
    if (at("RATE").number(line) < 0) return refuse("A rate can't be below 0.", at("RATE"), line);
    codes.push_back(code);
  }
  return true;
}

bool write_codes() {
  const mlDMA address = stored_codes();
  // The record is read for writing if there is one, and a new one is begun otherwise. If neither
  // can be had, nothing is written.
  record_ptr stored(address ? rcredl(0, address) : rcalc(0, dadfil(0, wage::table)));
  if (!stored) return false;
  occ_put_text2(stored.get(), wage::text::name, 1, company_codes);
  // Each column is emptied as a whole first. Otherwise a list that has become shorter would keep
  // its old last lines.
  for (const auto& column : code_columns) occ_put_text(stored.get(), column.field, 0, "");
  int kept = 0;
  for (int line = 1, count = lines_of(code_labels); line <= count; ++line) {
    if (trimmed_text(at("CODE"), line).empty()) continue;
    ++kept;
    for (const auto& column : code_columns)
      occ_put_text2(stored.get(), column.field, kept, trimmed_text(at(column.label), line).c_str());
  }
  return rcwrtd(0, stored) != 0;
}

std::map<std::string, amount> rates_by_code() {
  std::map<std::string, amount> rates;
  const record_ptr stored(rcred(0, stored_codes()));
  for (int line = 1, count = occ_count(stored.get(), wage::text::code); line <= count; ++line)
    rates[text_in(stored.get(), wage::text::code, line)] = number_in(stored.get(), wage::text::rate, line);
  return rates;
}

// Whose open time tickets have days that the code has paid so.
std::set<std::string> paid_by(const std::string& code, amount rate) {
  std::set<std::string> names;
  const int db = current_database();
  for_each_record(db, timeticket::table, [&](const record_buffer* ticket) {
    const bool is_open = !(fixed_int(ticket, timeticket::fixed::flags) & timeticket::flags::paid);
    const auto has_it = [&](const wage_line& line) { return line.wage_code == code && line.rate == rate; };
    if (!is_open || std::ranges::none_of(lines_of_ticket(ticket), has_it)) return;
    const record_ptr name(rcred(db, occ_value(ticket, timeticket::value::employee, 1)));
    names.insert(text_in(name.get(), name::text::name));
  });
  return names;
}

bool file_codes() {
  // The old rates have to be read before file_whole overwrites them. Afterwards each is compared
  // with the new one: if a code goes from 1500 to 1600, the open tickets that still hold 1500 are
  // looked up. Codes that are new or were removed bring no message.
  const std::map<std::string, amount> before = rates_by_code();
  if (!codes_are_sound() || !file_whole(code_labels, show_codes_in, write_codes)) return false;
  const std::map<std::string, amount> now = rates_by_code();
  for (const auto& [code, rate] : before) {
    const auto own = now.find(code);
    if (own == now.end() || own->second == rate) continue;
    std::string all;
    for (const std::string& name : paid_by(code, rate)) all += (all.empty() ? "" : ", ") + name;
    if (!all.empty())
      show_alert(alert::plain,
                 with_backslashes(note_of_former_rate("Open time tickets pay " + all, code)).c_str());
  }
  return true;
}
}

const form pay_taxes_form{"PAYTAXES", may_set_up_payroll, [] { show_table(federal, ""); }, file_table};
const form wage_codes_form{"WAGECODES", may_set_up_payroll, [] { show_codes_in(nullptr); }, file_codes};

int take_tax_table() {
  std::string code = trimmed_text(at("TABLE"));
  text_upper(code.data());
  const std::vector<std::string> known = tax_table_codes(0);
  const bool is_known = std::find(known.begin(), known.end(), code) != known.end();
  if (current_pws()->reqevent == field_event::esc || code == shown_table()) return 0;
  // The old code goes back into the cell first, so it is right in every case where the switch
  // doesn't happen. show_table and begin_table put the new one.
  at("TABLE").put(shown_table());
  // The rule of two letters holds only for codes without a table; one that is known passes
  // whatever its length. Only then is the user asked whether to abandon his changes.
  if (!is_known && (code.size() != 2 || code.find_first_not_of("ABCDEFGHIJKLMNOPQRSTUVWXYZ") != code.npos)) {
    refuse("A state has two letters, such as IA.", at("TABLE"));
  } else if (!may_abandon()) {
    at("TABLE").go();
  } else if (is_known) {
    show_table(code, "");
  } else if (ask_yes_no(message::caution, ("There is no table for " + code + ". Begin one").c_str()) == 1) {
    begin_table(code);
  } else {
    at("TABLE").go();
  }
  return 0;
}

// Only fills the form with the text that has a further year; nothing is stored until the user
// files it. A table with a fault is turned back first, since the new year is made from its lines.
int next_tax_year() {
  const std::string code = shown_table(), text = text_on(nullptr);
  if (go_to_fault(code)) return 0;
  put_lines_of(with_next_year(code, text));
  at("@").put("The last figures once more: correct them, then file.");
  const int first = at("TEXT").lines() ? static_cast<int>(std::count(text.begin(), text.end(), '\n')) + 2 : 1;
  at("TEXT").go(first);
  put_topline(at("TEXT"), first);
  return 0;
}
