/*
 * Turns a folder of .table texts into table_text structures and gathers mistakes with file, line
 * and cause instead of stopping at the first. read_table_texts gives each file a text_reader of
 * its own, whose read_line takes the header first and then sends the lines on by the section they
 * stand in. Index lines are only stored at that time, because they may name columns further down.
 * After the last line take_extended adds what a standard table has, and then finish_indexes
 * resolves the segments. check_together at last compares the tables with each other and with the
 * standard ones.
 */
#include "table_text.h"
#include <dirent.h>
#include <fstream>
#include <map>
#include <set>
#include <sstream>

namespace {
constexpr int most_tables = 128, most_single_records = 127, most_fields = 4000;
// finish_indexes spells this number out in its message, so change both.
constexpr int most_segments = 20;

// In the order of column_kind's members. Each digit of the fourth entry is a width in bytes that
// may be given: "48" allows 4 or 8. Where the third is 2, as for date and bits, the width may be
// left out. constants.cpp compares the meanings "date" and "bits", so another wording there
// changes the headers.
constexpr column_kind kinds[] = {
    {"text", "t", 0, "", false, type_string, ""},
    {"money", "tvf", 0, "48", true, type_double_int, "cents"},
    {"quantity", "tvf", 0, "48", true, type_double_int, "4 decimals"},
    {"decimal", "t", 0, "", true, type_double, "as typed: 1.5"},
    {"price", "tvf", 0, "48", true, type_double_int, "4 decimals"},
    {"rate", "tvf", 0, "48", true, type_double_int, "6 decimals"},
    {"hours", "tf", 0, "24", true, type_double_int, "hundredths of an hour"},
    {"hundredths", "tf", 0, "24", true, type_double_int, "2 decimals"},
    {"thousandths", "tf", 0, "48", true, type_double_int, "3 decimals"},
    {"number", "tvf", 0, "1248", true, type_double_int, "number"},
    {"count", "f", 0, "124", false, type_double_int, "number"},
    {"date", "tf", 2, "2", false, type_date, "date"},
    {"yes", "t", 0, "", false, type_string, "Y or N"},
    {"codes", "t", 0, "", false, type_string, "codes"},
    {"bits", "f", 2, "1248", false, type_double_int, "bits"},
    {"float", "f", 0, "48", true, type_float, "floating"},
    {"->", "v", 0, "", false, type_relation, ""},
};

// No constant can be called so.
const std::set<std::string> keywords = {
    "alignas",  "alignof", "and",      "asm",       "auto",     "bool",     "break",     "case",   "catch",
    "char",     "class",   "concept",  "const",     "continue", "default",  "delete",    "do",     "double",
    "else",     "enum",    "explicit", "export",    "extern",   "false",    "float",     "for",    "friend",
    "goto",     "if",      "inline",   "int",       "long",     "mutable",  "namespace", "new",    "not",
    "operator", "or",      "private",  "protected", "public",   "register", "requires",  "return", "short",
    "signed",   "sizeof",  "static",   "struct",    "switch",   "template", "this",      "throw",  "true",
    "try",      "typedef", "typename", "union",     "unsigned", "using",    "virtual",   "void",   "volatile",
    "while",    "xor"};
// Nor a column: the constants' own structure uses these, and an index `line`.
const std::set<std::string> taken = {"text", "value", "fixed", "index", "table", "record", "line"};

bool is_name(const std::string& s) {
  if (s.empty() || s[0] < 'a' || s[0] > 'z') return false;
  return s.find_first_not_of("abcdefghijklmnopqrstuvwxyz0123456789_") == std::string::npos;
}

std::vector<std::string> words_of(const std::string& text) {
  std::istringstream in(text);
  std::vector<std::string> words;
  for (std::string word; in >> word;) words.push_back(word);
  return words;
}

std::string join(const std::vector<std::string>& words, std::size_t from, const char* between) {
  std::string all;
  for (std::size_t i = from; i < words.size(); i++) all += (i > from ? between : "") + words[i];
  return all;
}

// The whole word has to be a number: 12a fails. Only 0x switches to base 16, so 010 is ten and not
// eight. The number is overwritten even when the result is false.
bool to_number(const std::string& word, std::int64_t& number) {
  char* end;
  number = std::strtoll(word.c_str(), &end, word.starts_with("0x") ? 16 : 10);
  return !word.empty() && !*end;
}

std::string quoted(const std::string& word) { return '"' + word + '"'; }

// Serves one file only, as nothing sets its state back for a second text. It keeps references to
// the errors and the standard tables, so both have to outlive it.
struct text_reader {
  table_text table{};
  std::vector<std::string>& errors;
  const std::vector<table_text>& standard;
  const table_text* extended = nullptr;  // whose columns the table has too
  int line = 0;
  int section = -1;  // of the column sections; 3: indexes
  std::string description;
  // Index lines wait until all columns are known.
  struct waiting_index {
    table_index index;
    std::string segments;
  };
  std::vector<waiting_index> indexes;

  // Only records the error; reading goes on, so a method that can't use its line has to return by
  // itself.
  void fail(int at, const std::string& cause) {
    errors.push_back(table.file + ":" + std::to_string(at) + ": " + cause);
  }
  void fail(const std::string& cause) { fail(line, cause); }

  bool check_name(const std::string& name) {
    if (!is_name(name))
      fail(quoted(name) + " is no name: small letters, digits and _, a letter first");
    else if (keywords.count(name))
      fail(quoted(name) + " is a word of C++, choose another name");
    else
      return true;
    return false;
  }

  // nv, nv as seed_invoice, or ar plus seed_customer
  void read_names(const std::vector<std::string>& words) {
    // "as" and "plus" have their meaning only if there are standard tables; in the first folder
    // they are ordinary words of a name. "ar plus seed_customer" gives the name ar, the constants
    // seed_customer and, in extended, the standard's ar. With "as" just the two names are set.
    const auto other = std::find_if(words.begin(), words.end(),
                                    [](const std::string& word) { return word == "as" || word == "plus"; });
    const bool renamed = !standard.empty() && other != words.end();
    table.name = join({words.begin(), renamed ? other : words.end()}, 0, " ");
    table.constants = join({renamed ? other + 1 : words.begin(), words.end()}, 0, "_");
    if (!renamed || *other == "as") return;
    for (const table_text& t : standard)
      if (t.name == table.name) extended = &t;
    if (!extended) fail("there is no standard table " + quoted(table.name));
  }

  void read_header(const std::vector<std::string>& words, const std::string& note) {
    // read_line takes a line other than 0 as the sign that the header is past. It's set before the
    // checks, so that a faulty header is reported once and the next line isn't taken for one.
    table.line = line;
    table.note = description.empty() ? note : description;
    const bool single = words[0] == "record";
    std::int64_t number = 0;
    // Three forms pass: "table 12 nv", "record 5 nv" for a one-of-a-kind record, and "record nv",
    // which leaves the number at 0 and single false.
    const bool numbered = words.size() > 1 && to_number(words[1], number);
    if ((words[0] != "table" && !single) || words.size() < (numbered ? 3 : 2) || (!single && !numbered)) {
      fail("a text begins with its table's number and name: table 12 nv");
      table.name = "?";
      return;
    }
    const int most = single ? most_single_records : most_tables;
    if (numbered && (number < 1 || number > most)) fail("numbers go from 1 to " + std::to_string(most));
    table.number = static_cast<int>(number);
    table.single = single && numbered;
    read_names({words.begin() + (numbered ? 2 : 1), words.end()});
    if (!is_name(table.constants))
      fail(quoted(table.name) + " is no name for a table: small letters and blanks");
    if (table.file != table.constants + ".table")
      fail("the file of this table is called " + table.constants + ".table");
    if (table.name.size() > 19) fail("the name is longer than 19 characters");
  }

  // Bits of a fixed column, occurrences of another.
  void read_item(const std::vector<std::string>& words, const std::string& note) {
    table_column& column = table.columns.back();
    std::int64_t number = 0;
    if (words.size() != 2 || !to_number(words[0], number) || number <= 0) {
      fail("expected a number and a name below " + quoted(column.name));
      return;
    }
    if (!check_name(words[1])) return;
    // write_items makes a struct named after the column, and C++ allows no static member with the
    // name of its own struct.
    if (words[1] == column.name) fail(quoted(words[1]) + " is the name of the column itself");
    // Whatever is left after shifting out the column's bits is too much: in 2 bytes 0xffff leaves
    // 0 and 0x10000 leaves 1. Eight bytes are excepted, as a shift by 64 is undefined.
    if (column.where == table_column::fixed && column.width < 8 && number >> (8 * column.width))
      fail(words[0] + " doesn't fit into the " + std::to_string(column.width) + " bytes of " +
           quoted(column.name));
    for (const named_number& other : column.items) {
      if (other.name == words[1])
        fail(quoted(words[1]) + " stands in line " + std::to_string(other.line) + " too");
      if (other.number == static_cast<std::uint64_t>(number))
        fail(words[0] + " is called " + quoted(other.name) + " in line " + std::to_string(other.line));
    }
    column.items.push_back({words[1], note, static_cast<std::uint64_t>(number), line});
  }

  void read_column(const std::vector<std::string>& words, const std::string& note) {
    table_column column{.where = static_cast<table_column::section>(section), .line = line, .note = note};
    std::int64_t number = 0;
    if (words.size() < 3 || !to_number(words[0], number)) {
      fail("expected the field's number, its name and its kind");
      return;
    }
    const bool fixed = column.where == table_column::fixed;
    if (fixed ? number >= 0 || number < -most_fields : number < 1 || number > most_fields)
      fail(words[0] +
           (fixed ? " is no fixed place: they count down from -1" : " is no field: they count from 1"));
    column.field = static_cast<int>(number);
    column.name = words[1];
    check_name(column.name);
    if (taken.count(column.name))
      fail(quoted(column.name) + " has a meaning of its own, choose another name");
    for (const column_kind& kind : kinds)
      if (kind.name == words[2]) column.kind = &kind;
    // "tvf"[section] is the letter of the current section. Returning here keeps columns without a
    // kind out of the table; note_of and read_segment_column use the kind without testing it for
    // null.
    if (!column.kind || !std::strchr(column.kind->places, "tvf"[section])) {
      const char* sections[] = {"a text", "a value", "a fixed place"};
      fail(quoted(words[2]) + " is no kind for " + sections[section]);
      return;
    }
    if (fixed) column.width = column.kind->width;
    std::size_t next = 3;
    // A table's name may have blanks, so the target runs up to "lines", "secret" or the end: "->
    // order header lines" leads to "order header".
    if (column.kind->type == type_relation) {
      for (; next < words.size() && words[next] != "lines" && words[next] != "secret"; next++)
        column.target += (column.target.empty() ? "" : " ") + words[next];
      if (column.target.empty()) fail("-> needs the table that it leads to");
    } else if (next < words.size() && to_number(words[next], number)) {
      column.width = static_cast<int>(number);
      next++;
    }
    // The range comes first, so that '0' + width is a digit to look for in widths. A width left
    // out is 0 here unless the kind brings its own, and fails too.
    if (fixed &&
        (column.width < 1 || column.width > 8 || !std::strchr(column.kind->widths, '0' + column.width)))
      fail(quoted(column.name) + " needs its width in bytes, one of " + column.kind->widths);
    for (; next < words.size(); next++)
      if (words[next] == "lines")
        column.lines = true;
      else if (words[next] == "secret")
        column.secret = true;
      else
        fail(quoted(words[next]) + " isn't known here");
    check_against_others(column);
    table.columns.push_back(column);
  }

  void check_against_others(const table_column& column) {
    for (const table_column& other : table.columns) {
      const std::string in_line = " in line " + std::to_string(other.line);
      // Names have to differ over all sections, because find_column and the index lines go by the
      // name alone.
      if (other.name == column.name) fail("the name " + quoted(column.name) + " is given" + in_line + " too");
      if (other.where != column.where) continue;
      if (column.where == table_column::fixed) {
        // A place is the lowest of its bytes: -8 with 4 bytes takes -8 to -5. So -6 with 2 bytes
        // clashes (-6 < -4 and -8 < -4), while -4 with 4 bytes doesn't (-4 < -4 is false).
        if (column.field < other.field + other.width && other.field < column.field + column.width)
          fail(quoted(column.name) + " shares bytes with " + quoted(other.name) + in_line);
      } else if (other.field == column.field) {
        fail("field " + std::to_string(column.field) +
             (column.where ? " has two values, " : " has two texts, ") + other.name + in_line + " and " +
             column.name);
      }
    }
  }

  const table_column* find_column(const std::string& name) {
    for (const table_column& column : table.columns)
      if (column.name == name) return &column;
    return nullptr;
  }

  // flags.paid
  bool read_bit(const std::string& word, index_segment& s) {
    const std::size_t dot = word.find('.');
    const table_column* column = find_column(word.substr(0, dot));
    if (!column || column->where != table_column::fixed) return false;
    for (const named_number& item : column->items) {
      // A segment holds a single bit, so names for several bits at once are passed over: 6 & 5
      // leaves 4, but 8 & 7 leaves 0.
      if (item.name != word.substr(dot + 1) || (item.number & (item.number - 1))) continue;
      const int bit = __builtin_ctzll(item.number);
      s.field = static_cast<std::uint16_t>(column->field);
      // For a bit the length holds its position: 0x10 gives 4.
      s.length = static_cast<std::uint16_t>(bit);
      s.type = column->width == 8   ? segment_type::bit_of_64
               : column->width == 4 ? segment_type::bit_of_32
                                    : segment_type::bit_of_16;
      if (!bit) {  // a length of 0 would end the segments: as a code, whose letter is "0"
        s.type = segment_type::codes;
        s.length = 1;
        std::strcpy(s.codes, "0");
      }
      return true;
    }
    return false;
  }

  // Sets field, type and length from the segment's first word and erases the length or codes it
  // used behind it, so that only flags are left from words[1] on: "name 20 upper" becomes "name
  // upper". After false an error has been reported and the segment is dropped.
  bool read_segment_column(std::vector<std::string>& words, index_segment& s, bool after_words) {
    if (words[0] == "line") {
      s = {0, segment_type::sub_number, 2, {}};
      return true;
    }
    if (words[0].find('.') != std::string::npos) {
      if (read_bit(words[0], s)) return true;
      fail(quoted(words[0]) + " is no bit of a fixed place here");
      return false;
    }
    const table_column* column = find_column(words[0]);
    if (!column) {
      fail("there is no column " + quoted(words[0]));
      return false;
    }
    s.field = static_cast<std::uint16_t>(column->field);
    if (words.size() > 2 && words[1] == "has") {
      // Too many codes are cut off by the copy. As s began as zeros, the last byte stays 0 and
      // ends the string.
      if (words[2].size() >= sizeof s.codes) fail("too many codes");
      s.type = segment_type::codes;
      s.length = 1;
      words[2].copy(s.codes, sizeof s.codes - 1);
      words.erase(words.begin() + 1, words.begin() + 3);
      return true;
    }
    std::int64_t length = 0;
    switch (column->where) {
      case table_column::text:
        // "words" stays in the list here, so read_segment sets each_word for this segment too. The
        // first segment needs a length even with "words": "name 10 words + note words".
        if (words.size() == 2 && words[1] == "words" && after_words) {  // more words for the same key
          s.type = segment_type::text;
          s.length = 1;
          break;
        }
        if (words.size() < 2 || !to_number(words[1], length) || length < 1) {
          fail("how many characters of " + quoted(words[0]) + " go into the key?");
          return false;
        }
        s.type = segment_type::text;
        s.length = static_cast<std::uint16_t>(std::min<std::int64_t>(length, 9999));
        words.erase(words.begin() + 1);
        break;
      case table_column::value:
        s.type = segment_type::address;
        s.length = 8;
        break;
      case table_column::fixed:
        s.length = static_cast<std::uint16_t>(column->width);
        s.type = column->kind->type == type_float
                     ? (column->width == 4 ? segment_type::float32 : segment_type::float64)
                 : column->width == 1 ? segment_type::byte
                 : column->width == 2 ? segment_type::word
                 : column->width == 4 ? segment_type::long_word
                                      : segment_type::fixed64;
    }
    return true;
  }

  void read_segment(const std::string& text, table_index& index) {
    static const std::map<std::string, std::uint16_t> flags = {{"upper", segment_type::upper_case},
                                                               {"required", segment_type::required},
                                                               {"each", segment_type::each_occurrence},
                                                               {"words", segment_type::each_word},
                                                               {"blanks", segment_type::keep_blanks}};
    std::vector<std::string> words = words_of(text);
    index_segment s{};
    if (words.empty()) {
      fail("a segment is missing between the +");
      return;
    }
    const bool after_words = !index.segments.empty() && index.segments[0].type & segment_type::each_word;
    if (!read_segment_column(words, s, after_words)) return;
    for (std::size_t i = 1; i < words.size(); i++) {
      const auto flag = flags.find(words[i]);
      if (flag == flags.end())
        fail(quoted(words[i]) + " isn't known in an index");
      else
        s.type |= flag->second;
    }
    index.segments.push_back(s);
  }

  void read_index_line(const std::vector<std::string>& words, const std::string& note) {
    std::int64_t number = 0;
    // With at least three words the stored segments are never empty, which finish_indexes needs
    // for text.back().
    if (words.size() < 3 || !to_number(words[0], number)) {
      fail("expected the index' number, its name and its segments");
      return;
    }
    if (number < 1 || number > most_indexes) fail("indexes are numbered from 1 to 12");
    check_name(words[1]);
    for (const waiting_index& other : indexes) {
      const std::string in_line = " in line " + std::to_string(other.index.line) + " too";
      if (other.index.number == number) fail("index " + words[0] + " stands" + in_line);
      if (other.index.name == words[1]) fail("the name " + quoted(words[1]) + " is given" + in_line);
    }
    indexes.push_back({{static_cast<int>(number), line, words[1], note, {}}, join(words, 2, " ")});
  }

  // What the text doesn't lay out anew.
  void take_extended() {
    if (!extended) return;
    // A copy, since table.columns grows in the loop: the standard's columns are to be compared
    // with the text's own and not with each other.
    const std::vector<table_column> own = table.columns;
    for (const table_column& column : extended->columns)
      if (std::none_of(own.begin(), own.end(), [&](const table_column& o) {
            // A standard column drops out if the text has its name or uses its number in the same
            // section. With text 5 called ordered in the standard and shipped here, ordered isn't
            // taken.
            return o.name == column.name || (o.where == column.where && o.field == column.field);
          }))
        table.columns.push_back(column);
    for (const table_index& index : extended->indexes)
      if (std::none_of(indexes.begin(), indexes.end(),
                       [&](const waiting_index& w) { return w.index.number == index.number; }))
        table.indexes.push_back(index);
  }

  void finish_indexes() {
    for (auto& [index, text] : indexes) {
      // Errors in the segments are to name the index line, not the last line of the text.
      line = index.line;
      std::istringstream parts(text);
      for (std::string part; std::getline(parts, part, '+');) read_segment(part, index);
      // std::getline gives no empty part behind a last +, so read_segment can't notice this one,
      // as it does with "a + + b".
      if (text.back() == '+') fail("a segment is missing behind the last +");
      if (index.segments.size() > most_segments) fail("more than 20 segments");
      int bytes = 0;
      for (const index_segment& s : index.segments) bytes += key_bytes(s);
      if (bytes > most_key_bytes)
        fail("the key has " + std::to_string(bytes) + " bytes, " + std::to_string(most_key_bytes) +
             " is the most");
      table.indexes.push_back(index);
    }
  }

  void read_line(std::string text) {
    line++;
    std::string note;
    if (const std::size_t hash = text.find('#'); hash != std::string::npos) {
      const std::size_t begin = text.find_first_not_of("# ", hash);
      note = begin == std::string::npos ? "" : text.substr(begin);
      text.resize(hash);
    }
    while (!note.empty() && (note.back() == ' ' || note.back() == '\r')) note.pop_back();
    const std::vector<std::string> words = words_of(text);
    if (words.empty()) {
      // Only notes above the header make the description; later lines with nothing but a note are
      // dropped.
      if (!note.empty() && !table.line) description += (description.empty() ? "" : "\n") + note;
      return;
    }
    // The order matters: the position becomes the section, so the first three have to follow
    // table_column::section and indexes has to be number 3.
    static const std::vector<std::string> sections = {"texts", "values", "fixed", "indexes"};
    const auto found = std::find(sections.begin(), sections.end(), words[0]);
    std::int64_t number;
    // A column needs three words, so two of them, a number first, are an item of the column above.
    // Right after the heading of another section the last column doesn't belong to it, and such a
    // line goes to read_column, which reports it.
    if (!table.line)
      read_header(words, note);
    else if (words.size() == 1 && found != sections.end())
      section = static_cast<int>(found - sections.begin());
    else if (section < 0)
      fail("expected texts, values, fixed or indexes");
    else if (section == 3)
      read_index_line(words, note);
    else if (words.size() == 2 && !table.columns.empty() && table.columns.back().where == section &&
             to_number(words[0], number))
      read_item(words, note);
    else
      read_column(words, note);
  }
};

void check_together(std::vector<table_text>& all, const std::vector<table_text>& standard,
                    std::vector<std::string>& errors) {
  const auto fail = [&](const table_text& in, int line, const std::string& cause) {
    errors.push_back(in.file + ":" + std::to_string(line) + ": " + cause);
  };
  // Constants become file and struct names, so each may occur once over this folder and the
  // standard ones.
  std::set<std::string> names;
  std::map<int, const table_text*> tables, records;
  for (const table_text& t : standard) names.insert(t.constants);
  for (const table_text& t : all) {
    // Number and name have to match the standard's both or not at all. If the standard has table
    // 12 nv, then 12 under another name fails, and so does nv under 13.
    for (const table_text& s : standard)
      if (t.number && !t.single && !s.single && (t.number == s.number) != (t.name == s.name))
        fail(t, t.line, "the standard has table " + std::to_string(s.number) + " " + s.name);
    if (!names.insert(t.constants).second) fail(t, t.line, "another text defines " + quoted(t.name) + " too");
    if (!t.number) continue;
    // Tables and one-of-a-kind records are numbered apart: table 5 and record 5 can both exist.
    // emplace keeps the first owner, which the message then names.
    const auto [other, is_new] = (t.single ? records : tables).emplace(t.number, &t);
    if (!is_new) fail(t, t.line, "number " + std::to_string(t.number) + " belongs to " + other->second->file);
  }
  const auto is_table = [&](const std::string& name) {
    const auto has_name = [&](const table_text& t) { return !t.single && t.number && t.name == name; };
    return std::any_of(all.begin(), all.end(), has_name) ||
           std::any_of(standard.begin(), standard.end(), has_name);
  };
  // Targets are checked only now, because a column may lead to a table whose text is read later.
  for (table_text& t : all)
    for (table_column& column : t.columns) {
      // From here on an empty target stands for any table, so "any" is never looked up.
      if (column.target == "any") column.target.clear();
      if (!column.target.empty() && !is_table(column.target))
        fail(t, column.line, "there is no table " + quoted(column.target));
    }
}
}

std::vector<table_text> read_table_texts(const char* folder, std::vector<std::string>& errors,
                                         const std::vector<table_text>& standard) {
  // The set sorts the names, so that tables and errors don't depend on the order in which the
  // folder is listed. A folder that can't be opened counts as one without tables.
  std::set<std::string> files;
  if (DIR* listing = opendir(folder)) {
    while (const dirent* entry = readdir(listing)) {
      const std::string name = entry->d_name;
      if (name.size() > 6 && name.ends_with(".table")) files.insert(name);
    }
    closedir(listing);
  }
  if (files.empty()) errors.push_back(std::string(folder) + ": no tables here");
  std::vector<table_text> all;
  for (const std::string& file : files) {
    text_reader reader{.errors = errors, .standard = standard};
    reader.table.file = file;
    std::ifstream in(std::string(folder) + "/" + file);
    for (std::string text; std::getline(in, text);) reader.read_line(text);
    // The line is still 0 if the file couldn't be opened or has nothing but notes.
    if (!reader.table.line) reader.fail(1, "the text is empty");
    // Before finish_indexes, so that an index of this text can use columns of the standard table.
    reader.take_extended();
    reader.finish_indexes();
    all.push_back(std::move(reader.table));
  }
  check_together(all, standard, errors);
  return all;
}
