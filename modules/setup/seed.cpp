// The screens TREATMENTS, CODES, SEEDLISTS and CARDACCT, which only seed companies have.
#include <sstream>
#include "alerts/alerts.h"
#include "bookkit/company.h"
#include "seriesdefs/seriesdefs.h"
#include "setup.h"
#include "tables/code.h"

namespace {

// Treatments
//
// Orders read them as one text: a line for each rule, ";end", and a line for each treatment.

constexpr char next_line = '\xFE', next_item = '|';
// The divider is filed even when no rule stands above it. One rule and one treatment are filed as
// the rule, next_line, ";end", next_line and the treatment.
constexpr char end_of_rules[] = ";end";
// The order of the labels is the order of the items in a filed line. A label moved or put in
// between would show the texts already on file in the wrong columns.
constexpr std::initializer_list<const char*> rule_columns = {"SPECIE", "CATEGORY", "NUMBER",
                                                             "NAME",   "CLASSES",  "ALLOWED"};
constexpr std::initializer_list<const char*> treatment_columns = {"CODE", "MEANING"};
constexpr int longest_list = 4999;

// The first label takes item 1, the second item 2, and so on. A line that add_lines has let
// through has at most 499 characters, so each of its items fits into the 500 bytes with a closing
// zero.
void show_line(record_buffer* screen, const std::initializer_list<const char*>& columns,
               const std::string& text, int line) {
  char item[500];
  int n = 0;
  for (const char* label : columns)
    at(label).in(screen).put(text_get_token(text.c_str(), next_item, ++n, item, sizeof item - 1), line);
}

// Cuts the setting at each next_line. One at the very end makes no further line, and an empty text
// makes none at all, but two in a row give an empty line.
std::vector<std::string> lines_of_list(const char* module, const char* key) {
  std::string list(longest_list + 1, '\0');
  get_module_list(0, module, key, 0, nullptr, list.data(), longest_list);
  // Going through c_str() ends the text at its first zero. Otherwise the rest of the 5000
  // characters would hang on the last line.
  std::istringstream text(list.c_str());
  std::vector<std::string> lines;
  for (std::string line; std::getline(text, line, next_line);) lines.push_back(line);
  return lines;
}

// A remark among the rules, which begins with ";", stands in the first column.
void show_treatments_in(record_buffer* screen) {
  bool in_rules = true;
  int rules = 0, treatments = 0;
  for (const std::string& line : lines_of_list("KO", "TR")) {
    if (line.starts_with(end_of_rules))
      in_rules = false;
    else if (in_rules)
      show_line(screen, rule_columns, line, ++rules);
    else
      show_line(screen, treatment_columns, line, ++treatments);
  }
}

// Empty lines would end the list, so they are left out.
bool add_lines(const std::initializer_list<const char*>& columns, std::string& list) {
  constexpr std::size_t longest_line = 499;
  for (int line = 1, count = lines_of(columns); line <= count; ++line) {
    std::string text;
    for (const char* label : columns) {
      const std::string item = trimmed_text(at(label), line);
      // Read back, such an item would be two: "A|B" under NAME would put B under CLASSES and push
      // the rest along.
      if (item.find(next_item) != item.npos) return refuse("The sign | parts the columns.", at(label), line);
      // The label is asked for too, since the text is also empty behind an empty first item. So
      // six columns always give five signs: with only X under CATEGORY the line is "|X||||", and
      // show_line finds X as item 2.
      text += (text.empty() && label == *columns.begin() ? "" : "|") + item;
    }
    if (text.find_first_not_of(next_item) == text.npos) continue;
    if (text.starts_with(';')) text.resize(text.find(next_item));
    if (text.size() > longest_line) return refuse("This line is too long.", at(*columns.begin()), line);
    list += text + next_line;
  }
  return true;
}

// Orders enter what stands before the semicolon, and show the treatment's fee by its code.
void begin_with_codes() {
  for (int line = 1, count = lines_of(treatment_columns); line <= count; ++line) {
    const std::string code = trimmed_text(at("CODE"), line), meaning = trimmed_text(at("MEANING"), line);
    // A meaning that has its semicolon already is left alone: "T1; - Washed" doesn't get its code
    // a second time.
    if (code.empty() || meaning.find(';') != meaning.npos) continue;
    at("MEANING").put(meaning.empty() ? code : code + "; - " + meaning, line);
  }
}

bool file_treatments() {
  std::string list;
  // This changes the screen itself, so it has to run before add_lines reads MEANING from there.
  begin_with_codes();
  if (!add_lines(rule_columns, list)) return false;
  list += std::string(end_of_rules) + next_line;
  if (!add_lines(treatment_columns, list)) return false;
  // Takes off the next_line behind the last line. There is always one, as the divider brings its
  // own even when both lists are empty.
  list.pop_back();
  if (list.size() > longest_list) return refuse("There are too many lines.", at("SPECIE"));
  return file_whole({"SPECIE", "CATEGORY", "NUMBER", "NAME", "CLASSES", "ALLOWED", "CODE", "MEANING"},
                    show_treatments_in, [&] {
                      const bool is_empty = list == end_of_rules;
                      return put_module_setting(0, "KO", "TR", 0, nullptr, is_empty ? "" : list.c_str()) != 0;
                    });
}

// Codes of varieties and sheets, one record each

const auto code_columns = {"CODE", "MEANING", "DORMANT"};

// Lines come in the order of the code index. Each CODE is linked to its record, and by these links
// write_codes tells later which line belongs to which record.
void show_codes_in(record_buffer* screen) {
  int line = 0;
  index_cursor codes(0, code::table, code::index::code);
  for (mlDMA address = codes.all().first(); address; address = codes.next()) {
    const record_ptr r(rcred(0, address));
    at("CODE").in(screen).put_linked(text_in(r.get(), code::text::code), address, ++line);
    at("MEANING").in(screen).put(text_in(r.get(), code::text::description), line);
    at("DORMANT").in(screen).put(fixed_int(r.get(), code::fixed::flags) & code::flags::dormant ? "X" : "",
                                 line);
  }
}

// Lines are matched with records by link, not by text, so a code that is typed over keeps its
// record. Records that were shown and have no line any more are deleted at the end.
bool write_codes() {
  std::vector<mlDMA> gone;
  const field shown = as_shown(at("CODE"));
  for (int line = 1; line <= shown.lines(); ++line) gone.push_back(shown.link(line));
  for (int line = 1, count = at("CODE").lines(); line <= count; ++line) {
    const std::string text = trimmed_text(at("CODE"), line);
    // Leaving before the erase is what deletes: of the records 1, 2 and 3, with the code of 2
    // emptied, only 2 stays in gone.
    if (text.empty()) continue;
    const mlDMA known = at("CODE").link(line);
    std::erase(gone, known);
    record_ptr r(known ? rcredl(0, known) : rcalc(0, dadfil(0, code::table)));
    if (!r) return false;
    occ_put_text2(r.get(), code::text::code, 1, text.c_str());
    occ_put_text2(r.get(), code::text::description, 1, trimmed_text(at("MEANING"), line).c_str());
    put_fixed_int(r.get(), code::fixed::flags, is_ticked(at("DORMANT"), line) ? code::flags::dormant : 0);
    if (!rcwrtd(0, r)) return false;
  }
  return std::ranges::all_of(gone, [](mlDMA address) {
    record_ptr r(rcredl(0, address));
    return !r || rcdel(0, r);
  });
}

bool file_codes() {
  for (int line = 1, count = lines_of(code_columns); line <= count; ++line) {
    const std::string text = trimmed_text(at("CODE"), line);
    if (text.empty() && !trimmed_text(at("MEANING"), line).empty())
      return refuse("Which code means this?", at("CODE"), line);
    // Looks only at the lines above, so the cursor goes to the second of two equal codes. Large
    // and small letters differ here, and several empty lines are no repetition.
    for (int other = 1; other < line && !text.empty(); ++other)
      if (trimmed_text(at("CODE"), other) == text)
        return refuse(text + " stands here twice.", at("CODE"), line);
  }
  return file_whole(code_columns, show_codes_in, write_codes);
}

// Commission taxes, by the name of the variety: "ALFALFA:2.5"

const auto commission_columns = {"VARIETY", "RATE"};

void show_commissions_in(record_buffer* screen) {
  int line = 0;
  for (const std::string& entry : lines_of_list("inventory", "TX")) {
    ++line;
    // Without a colon find gives npos, which min turns into the entry's length: all of it is the
    // name, and the rate stays empty. In "ALFALFA:2.5" the colon is at 7 and the rate begins at 8.
    const std::size_t colon = std::min(entry.find(':'), entry.size());
    at("VARIETY").in(screen).put(entry.substr(0, colon), line);
    at("RATE").in(screen).put(colon < entry.size() ? entry.substr(colon + 1) : "", line);
  }
}

bool file_commissions() {
  std::string list;
  for (int line = 1, count = lines_of(commission_columns); line <= count; ++line) {
    const std::string variety = trimmed_text(at("VARIETY"), line), rate = trimmed_text(at("RATE"), line);
    if (variety.empty() && rate.empty()) continue;
    // The list is parted at the first colon when it is shown, so "A:B" with the rate 2 would come
    // back as "A" with "B:2".
    if (variety.empty() || variety.find(':') != variety.npos)
      return refuse("For which variety is this?", at("VARIETY"), line);
    if (rate.find_first_of("0123456789") == rate.npos) return refuse("How much is it?", at("RATE"), line);
    list += (list.empty() ? "" : std::string(1, next_line)) + variety + ":" + rate;
  }
  if (list.size() > longest_list) return refuse("There are too many lines.", at("VARIETY"));
  return file_whole(commission_columns, show_commissions_in,
                    [&] { return put_module_setting(0, "inventory", "TX", 0, nullptr, list.c_str()) != 0; });
}

// What processing sheets offer: charges for cleaning, work with what it costs, and the company's kinds of
// sheets

const std::initializer_list<const char*> charge_columns = {"SPECIE", "CHARGE", "NAME", "UNIT",   "RATE",
                                                           "PER",    "TYPES",  "LOTS", "ACCOUNT"},
                                         task_columns = {"TASK", "COST"}, kind_columns = {"KIND"};
// Showing and filing both go by this table. A new list needs its row here and its labels among
// those that file_seed_lists hands to file_whole.
constexpr struct {
  const char* key;
  const std::initializer_list<const char*>& columns;
} seed_lists[] = {{"CD", charge_columns}, {"TL", task_columns}, {"TY", kind_columns}};

void show_seed_lists_in(record_buffer* screen) {
  for (const auto& [key, columns] : seed_lists) {
    int line = 0;
    for (const std::string& entry : lines_of_list("process", key)) show_line(screen, columns, entry, ++line);
  }
}

bool file_seed_lists() {
  std::string lists[std::size(seed_lists)];
  for (std::size_t n = 0; n < std::size(seed_lists); ++n) {
    // All lists are checked before the first is written, so a refusal leaves the settings as they
    // were.
    if (!add_lines(seed_lists[n].columns, lists[n])) return false;
    if (lists[n].size() > longest_list)
      return refuse("There are too many lines.", at(*seed_lists[n].columns.begin()));
  }
  return file_whole(
      {"SPECIE", "CHARGE", "NAME", "UNIT", "RATE", "PER", "TYPES", "LOTS", "ACCOUNT", "TASK", "COST", "KIND"},
      show_seed_lists_in, [&] {
        return all_or_nothing(0, [&] {
          for (std::size_t n = 0; n < std::size(seed_lists); ++n)
            if (!put_module_setting(0, "process", seed_lists[n].key, 0, nullptr, lists[n].c_str()))
              return false;
          return true;
        });
      });
}

// The accounts that the payments of an order's two cards go to

constexpr struct {
  const char* label;
  int kind;
} card_accounts[] = {{"FIRST", 2}, {"SECOND", 3}};

void show_card_accounts() {
  char account[100];
  for (const auto& c : card_accounts)
    at(c.label).put(get_module_setting(0, "cr", "cc", c.kind, nullptr, account) ? account : "");
}

bool file_card_accounts() {
  // Only the verdict of typed_account counts here; what is filed below is the trimmed text. An
  // empty field passes, so an account can be taken off again.
  composite_account account;
  for (const auto& c : card_accounts)
    if (!typed_account(at(c.label), 1, &account)) return false;
  return all_or_nothing(0, [] {
    return std::ranges::all_of(card_accounts, [](const auto& c) {
      return !is_changed(at(c.label)) ||
             put_module_setting(0, "cr", "cc", c.kind, nullptr, trimmed_text(at(c.label)).c_str());
    });
  });
}

}

// The extern declarations in setup.h are what lets ini reach these constants from another source.
// The name is compared with the task's screen, and null stands for the screen itself.
const form treatments_form{"TREATMENTS", is_administrator, [] { show_treatments_in(nullptr); },
                           file_treatments};
const form codes_form{"CODES", is_administrator, [] { show_codes_in(nullptr); }, file_codes};
const form commission_form{"COMMISSION", is_administrator, [] { show_commissions_in(nullptr); },
                           file_commissions};
const form seed_lists_form{"SEEDLISTS", is_administrator, [] { show_seed_lists_in(nullptr); },
                           file_seed_lists};
const form card_accounts_form{"CARDACCT", is_administrator, show_card_accounts, file_card_accounts};
