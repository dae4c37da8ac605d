/*
 * Collects what reports can name and writes a record for each into a table of the database.
 * `put_report_columns` first reads the told text into a list of entries, then adds the columns of
 * the tables that qualify and marks those that are withdrawn. A table's column is added only where
 * the list has no entry for the same file and field, so the told text, being read first, decides.
 * When the list is complete, links are filled in and the entries are written in list order, which
 * also gives them their place.
 */
#include "report_columns.h"
#include <map>
#include <sstream>
#include "record/record.h"
#include "slotio/items.h"
#include "tables/rep_vars.h"

namespace {

// What becomes one record. An entry without a `field` stands for the file itself. `kind` and
// `width` aren't written: they serve to choose a mask where `mask` is empty.
struct entry {
  int type = type_string;
  std::string kind, file, field, translation, title, mask, description, end_test, link, screen, together,
      told_if;
  int width = 0;
  bool lines = false, withdrawn = false;
  std::vector<std::string> paths;
};

// In the order in which they are written: of two relations to a file the first one counts.
struct entries {
  std::vector<entry> all;
  // Compares letter by letter, so both names must have gone through `words` before. An empty
  // `field` asks for the file's own entry.
  bool has(const std::string& file, const std::string& field) const {
    return std::any_of(all.begin(), all.end(),
                       [&](const entry& e) { return e.file == file && e.field == field; });
  }
};

// "ship_via" becomes "SHIP VIA", the form in which files and fields are stored and compared.
std::string words(std::string name) {
  for (char& c : name) {
    if (c == '_') c = ' ';
    if (c >= 'a' && c <= 'z') c -= 'a' - 'A';
  }
  return name;
}

// "SHIP VIA" is "Ship via".
std::string as_title(std::string name) {
  for (std::size_t n = 1; n < name.size(); ++n)
    if (name[n] >= 'A' && name[n] <= 'Z') name[n] += 'a' - 'A';
  return name;
}

// How values of each kind are shown. Texts of unknown length go on below.
std::string mask_of(const entry& e) {
  constexpr int longest_on_a_line = 30;
  static const std::map<std::string, const char*> masks = {
      {"money", "#,###,###^##"},   {"quantity", "###,###^####"},   {"price", "###,###^####"},
      {"rate", "##^######"},       {"hours", "####^##"},           {"decimal", "###,###.##"},
      {"hundredths", "##,###^##"}, {"thousandths", "###,###^###"}, {"number", "########"},
      {"count", "########"},       {"date", "' /  /   '"},         {"yes", "' '"},
      {"codes", "'        '"},     {"bits", "########"},           {"float", "###,###.##"},
      {"->", "########"}};
  if (const auto found = masks.find(e.kind); found != masks.end()) return found->second;
  // A width of 20 gives two quotes with 18 blanks between them, 20 characters in all. Widths up to
  // 2, among them the 0 of an unknown one, leave nothing to put between the quotes and get "~", as
  // do those above 30.
  return e.width > 2 && e.width <= longest_on_a_line ? "'" + std::string(e.width - 2, ' ') + "'" : "~";
}

// A title that is wider than its column stands on several lines.
std::string wrapped_title(const std::string& title, std::size_t width) {
  std::string all, line;
  std::istringstream in(title);
  int lines = 1;
  constexpr int most_lines = 3;
  for (std::string word; in >> word;) {
    // The blank before the word counts, too. With a width of 12, "Quantity on hand" gives
    // "Quantity on" (11) and then "hand", as 11 + 1 + 4 is more than 12. A word is never split,
    // and the third line takes all the rest.
    const bool full = !line.empty() && line.size() + 1 + word.size() > width && lines < most_lines;
    if (full) {
      all += line + "\\";
      line.clear();
      ++lines;
    }
    line += (line.empty() ? "" : " ") + word;
  }
  return all + line;
}

bool put_entry(int db, const entry& e, int place) {
  using text = rep_vars::text;
  const record_ptr r(rcalc(db, dadfil(db, rep_vars::table)));
  if (!r) return false;
  const std::string mask = e.mask.empty() ? mask_of(e) : e.mask;
  const std::string title = e.title.empty() ? as_title(e.field) : e.title;
  // For the mask "~", whose length of 1 says nothing about the width of the column.
  constexpr std::size_t widest_title = 20;
  put_fixed_int(r.get(), rep_vars::fixed::type, e.type);
  put_fixed_int(r.get(), rep_vars::fixed::place, place);
  if (e.withdrawn) put_fixed_int(r.get(), rep_vars::fixed::flags, rep_vars::flags::withdrawn);
  occ_put_text2(r.get(), text::file, 1, e.file.c_str());
  occ_put_text2(r.get(), text::field, 1, e.field.c_str());
  for (std::size_t n = 0; n < e.paths.size(); ++n)
    occ_put_text2(r.get(), text::paths, static_cast<int>(n) + 1, e.paths[n].c_str());
  occ_put_text2(r.get(), text::translation, 1, e.translation.c_str());
  if (!e.field.empty()) {
    occ_put_text2(r.get(), text::title, 1,
                  wrapped_title(title, mask == "~" ? widest_title : mask.size()).c_str());
    occ_put_text2(r.get(), text::mask, 1, mask.c_str());
  }
  occ_put_text2(r.get(), text::multiple, 1, e.lines ? "Y" : "");
  occ_put_text2(r.get(), text::description, 1, e.description.c_str());
  occ_put_text2(r.get(), text::end_test, 1,
                !e.end_test.empty() ? e.end_test.c_str()
                : e.lines           ? "#eor($FIELD$)"
                                    : "");
  occ_put_text2(r.get(), text::hot_spot, 1, e.link.c_str());
  occ_put_text2(r.get(), text::hot_spot_target, 1, e.screen.c_str());
  occ_put_text2(r.get(), text::together, 1, e.together.c_str());
  occ_put_text2(r.get(), text::told_if, 1, e.told_if.c_str());
  return rcwrt(db, r.get()) != 0;
}

// The tables -----------------------------------------------------------------------------------------------

std::string first_sentence(std::string text) {
  // Line breaks go first, so that the search for ". " also finds a sentence that ends with its
  // line. Without a ". " the whole text stays, less a full stop at its very end.
  std::ranges::replace(text, '\n', ' ');
  text = text.substr(0, text.find(". "));
  if (text.ends_with('.')) text.pop_back();
  if (!text.empty() && text[0] >= 'a' && text[0] <= 'z') text[0] -= 'a' - 'A';
  return text;
}

void add_columns(const table_text& table, entries& to) {
  const std::string file = words(table.name);
  // `read_told` adds such an entry only for a file with a note, so a file told without one still
  // gets the table's.
  if (!to.has(file, ""))
    to.all.push_back({.kind = "file", .file = file, .description = first_sentence(table.note)});
  for (const table_column& column : table.columns) {
    entry e{.type = type_for_reports(column),
            .kind = column.kind->name,
            .file = file,
            .field = words(column.name)};
    // An entry that's in the list already stays whole: nothing of the table's column is mixed into
    // it.
    if (column.secret || to.has(file, e.field)) continue;
    e.width = column.width;
    // A document's further postings belong to its corrections.
    e.lines = column.lines && column.name != "journal";
    const std::string target = words(column.target);
    // Without a target there's no path to offer, so the value is shown as a text that
    // `record_number` makes of it.
    if (e.type == type_relation && target.empty()) {  // to a record of any table
      e.type = type_string;
      e.kind = "text";
      e.width = 20;
      e.translation = "record_number($FIELD$)";
    } else if (e.type == type_relation) {
      const std::string begins = e.field + " OF " + file + "->";
      e.paths.push_back(begins + "ALL OF " + target);
      // A second path leads through TJ on to NAME. Columns with several lines don't get it, but
      // `journal` can, as its `lines` was cleared above.
      if (target == "TJ" && !e.lines) e.paths.push_back(begins + "NAME OF TJ->ALL OF NAME");
    }
    e.description = first_sentence(column.note);
    if (e.description.empty() && !e.paths.empty()) e.description = "Leads to " + target;
    to.all.push_back(e);
  }
  for (const table_column& column : table.columns)
    for (const named_number& flag : column.items)
      if (column.name == "flags" && flag.name == "voided" && !to.has(file, "VOIDED"))
        to.all.push_back({.type = type_double_int,
                          .kind = "number",
                          .file = file,
                          .field = "VOIDED",
                          .translation = "$FLAGS OF " + file + "$ & " + std::to_string(flag.number),
                          .description = "Not 0: it is voided, and counts no longer"});
  // Documents leave their date to the journal.
  if (to.has(file, "JOURNAL") && !to.has(file, "DATE"))
    to.all.push_back({.type = type_date,
                      .kind = "date",
                      .file = file,
                      .field = "DATE",
                      .translation = "$JOURNAL OF " + file + "->DATE OF TJ$",
                      .description = "The day of the posting"});
}

// A family's own invoices, say, lack some columns of the standard ones, which its companies hear of, too.
void withdraw_others(const table_text& table, const std::vector<table_text>& standard, entries& to) {
  // The standard table goes through the same `add_columns`, so that VOIDED and DATE are compared
  // as well. `to` must hold the table's own columns by now, else they would be withdrawn. The
  // entries added here carry just the two names and the mark.
  entries there;
  for (const table_text& other : standard)
    if (other.name == table.name) add_columns(other, there);
  for (const entry& e : there.all)
    if (!to.has(e.file, e.field)) to.all.push_back({.file = e.file, .field = e.field, .withdrawn = true});
}

// The text -------------------------------------------------------------------------------------------------

int type_of_kind(const std::string& kind) {
  // Kinds that aren't listed give 0, which makes `read_column` fail. That includes some that have
  // a mask above, such as "hours" and "count".
  static const std::map<std::string, int> types = {{"text", type_string},         {"date", type_date},
                                                   {"money", type_double_int},    {"price", type_double_int},
                                                   {"quantity", type_double_int}, {"number", type_double_int},
                                                   {"decimal", type_double},      {"->", type_relation}};
  const auto found = types.find(kind);
  return found == types.end() ? 0 : found->second;
}

// NAME  kind  [width] [lines]  # description
bool read_column(const std::string& line, const std::string& file, entry& e) {
  const std::size_t comment = line.find('#');
  std::istringstream in(line.substr(0, comment));
  e.file = file;
  if (!(in >> e.field >> e.kind) || !(e.type = type_of_kind(e.kind))) return false;
  e.field = words(e.field);
  // "lines" is tested first, so it's never taken for the target of a relation. For other kinds a
  // word must be a width above 2: 10 gives two slashes with 8 hyphens between them. Letters give 0
  // from `atoi`, and the line isn't understood.
  for (std::string word; in >> word;)
    if (word == "lines")
      e.lines = true;
    else if (e.kind == "->")
      e.paths.push_back(e.field + " OF " + file + "->ALL OF " + words(word));
    else if (const int width = std::atoi(word.c_str()); width > 2)
      e.mask = "/" + std::string(width - 2, '-') + "/";  // longer ones go on below
    else
      return false;
  if (comment != std::string::npos) e.description = line.substr(line.find_first_not_of(' ', comment + 1));
  return true;
}

bool read_detail(const std::string& line, entry& e) {
  const std::size_t from = line.find_first_not_of(' '), blank = line.find(' ', from);
  if (line.substr(from) == "withdrawn") return e.withdrawn = true;
  if (blank == std::string::npos) return false;
  const std::string word = line.substr(from, blank - from),
                    rest = line.substr(line.find_first_not_of(' ', blank));
  // Order matters: a `leads` above `is` is lost, one below it is kept.
  if (word == "is") {
    e.paths.clear();  // of a relation that no record holds: what `leads` tells is the way
    e.translation = rest;
    return true;
  }
  if (word == "ends") {
    e.end_test = rest;
    return true;
  }
  if (word == "together") {
    e.together = rest;
    return true;
  }
  if (word == "told_if") {
    e.told_if = rest;
    return true;
  }
  if (word == "title") {
    e.title = rest;
    return true;
  }
  if (word == "mask") {
    e.mask = rest;
    return true;
  }
  if (word == "opens") {
    e.screen = rest;
    return true;
  }
  if (word == "leads") {
    e.paths.push_back(rest);
    return true;
  }
  return false;
}

// Indentation tells what a line is: none begins a file, the first indented line after it is a
// column, and deeper ones are details of that column. Indents of 0, 2, 4, 2 mean a file, a column,
// its detail and another column. Reading goes on after a line that isn't understood, so that the
// errors come together.
bool read_told(const std::string& text, entries& to, std::vector<std::string>& errors) {
  std::istringstream in(text);
  std::string file;
  std::size_t column_indent = 0;
  int number = 0;
  for (std::string line; std::getline(in, line);) {
    ++number;
    const std::size_t indent = line.find_first_not_of(' ');
    if (indent == std::string::npos || line[indent] == '#') continue;
    bool understood = true;
    if (!indent) {
      file = words(line.substr(0, line.find_first_of(" #")));
      const std::size_t note = line.find('#');
      if (note != std::string::npos)
        to.all.push_back({.kind = "file", .file = file, .description = line.substr(note + 2)});
      column_indent = 0;
    } else if (!column_indent || indent <= column_indent) {
      column_indent = indent;
      // The entry is added before its line is understood. So the details that follow belong to it
      // even if the line is wrong, and not to the column before.
      understood = read_column(line, file, to.all.emplace_back());
    } else {
      understood = read_detail(line, to.all.back());
    }
    if (!understood) errors.push_back("columns.txt:" + std::to_string(number) + ": this isn't understood");
  }
  return errors.empty();
}

}

// Whole numbers in the fixed part go by their width: 2 gives `type_word`, and any width but 1, 2
// and 4 gives `type_double_int`. Everything else keeps the type of its kind.
int type_for_reports(const table_column& column) {
  if (column.where != table_column::fixed || column.kind->type != type_double_int) return column.kind->type;
  return column.width == 1   ? type_byte
         : column.width == 2 ? type_word
         : column.width == 4 ? type_long
                             : type_double_int;
}

// No report can go through a table without one. Texts that add columns to a table leave its indexes to it.
static bool has_index(const table_text& table, const std::vector<table_text>& among) {
  return std::ranges::any_of(
      among, [&](const table_text& t) { return t.number == table.number && !t.indexes.empty(); });
}

// If a line isn't understood, nothing is written at all. The told text must be read before the
// tables, because `add_columns` passes over what's in the list.
bool put_report_columns(int db, const std::vector<table_text>& tables,
                        const std::vector<table_text>& standard, const std::string& told,
                        std::vector<std::string>& errors) {
  entries all;
  if (!read_told(told, all, errors)) return false;
  for (const table_text& table : tables)
    if (!table.single && table.number > 1 && (has_index(table, tables) || has_index(table, standard))) {
      add_columns(table, all);
      withdraw_others(table, standard, all);
    }
  // What isn't stored as it's shown belongs to the record whose number it stands beside.
  for (entry& e : all.all)
    if (!e.translation.empty() && all.has(e.file, "NUMBER")) e.link = "$NUMBER OF " + e.file + "$";
  // Counts from 1, told entries first. Writing stops at the first entry that fails; those written
  // before it aren't taken back here.
  int place = 0;
  return std::all_of(all.all.begin(), all.all.end(),
                     [&](const entry& e) { return put_entry(db, e, ++place); });
}
