/*
 * Saves a report definition as lines of tagged text and reads such text back. The tables of tagged
 * fields pair tags with field numbers and serve both directions. definition_text writes the
 * settings, program_text the report's program with a checksum, and read_definition wants both in
 * one text, settings first. The reader only searches forward, so sections and table entries must
 * be read in the order in which they are written. is_changed_by_hand recomputes the checksum to
 * tell whether the program was edited.
 */
#include "definition_file.h"
#include <cstring>
#include "picformat/picformat.h"
#include "textops/textops.h"

using namespace report_field;

// One table serves the writer and the reader ----------------------------------------------------------------

namespace {

// Reading goes by the tag; the label is only written, for people. The order within a table is part
// of the format, because the reader doesn't go back. A new field needs an entry, or a call of its
// own as company and comments have, to be saved.
struct tagged_field {
  const char *tag, *label;
  int field;
  bool made_anew = false;  // a translation: the next saving makes it from its words
};

constexpr tagged_field global_fields[] = {
    {"PW", "Page width:", page_width},         {"PL", "Page length:", page_length},
    {"FL", "Footer line:", footer_line},       {"PS", "Printer setup:", printer_setup},
    {"PE", "Printer exit:", printer_exit},     {"MO", "Which module:", module},
    {"DT", "Print detail:", detail},           {"WT", "Wrap text:", wrap},
    {"DS", "Doublespace text:", double_space}, {"GB", "Graybar text:", gray_bar},
    {"DE", "Data export:", exports},           {"ET", "Export type:", export_type},
    {"FD", "Field delimiter:", delimiter},     {"SD", "Subfield delimiter:", sub_delimiter}};

constexpr tagged_field dot_fields[] = {{"GD", "DB Dot:", dot}};

constexpr tagged_field header_fields[] = {{"R1", "Row:", head_row},
                                          {"C1", "Col:", head_column},
                                          {"M1", "Mask:", head_mask},
                                          {"D1", "Data:", head_data},
                                          {"E1", "Translation:", head_translation, true}};

constexpr tagged_field body_fields[] = {{"T1", "Title:", heading},
                                        {"M2", "Mask:", mask},
                                        {"D2", "Data:", data},
                                        {"E2", "Translation:", translation, true},
                                        {"HD", "Hotspot Data:", hot_data},
                                        {"A1", "Total names:", total},
                                        {"C6", "Column:", column},
                                        {"H1", "Hot Spot:", hot_spot},
                                        {"J1", "Data Justification:", justify},
                                        {"J2", "Title Justification:", heading_justify}};

constexpr tagged_field page_fields[] = {{"TN", "Number:", page},
                                        {"N1", "Controls:", controls},
                                        {"D3", "Break on data:", break_data},
                                        {"E3", "Translation:", break_translation, true},
                                        {"O1", "Operator:", break_operator},
                                        {"D4", "Target data:", target_data},
                                        {"E4", "Translation:", target_translation, true},
                                        {"O3", "And/Or:", break_link},
                                        {"R2", "Row:", item_row},
                                        {"C2", "Col:", item_column},
                                        {"D5", "Data item:", item_data},
                                        {"E5", "Translation:", item_translation, true},
                                        {"HE", "Hotspot Data:", item_hot_data},
                                        {"A2", "Total names:", item_total},
                                        {"M3", "Mask:", item_mask},
                                        {"H2", "Hot Spot:", item_hot_spot},
                                        {"J3", "Justify:", item_justify}};

constexpr tagged_field select_fields[] = {{"S1", "Select file:", select_file},
                                          {"S6", "Autoselect file:", auto_select},
                                          {"S2", "Select index:", select_index},
                                          {"S4", "Start Index Data:", from_data},
                                          {"E9", "Translation:", from_translation, true},
                                          {"S5", "End Index Data:", to_data},
                                          {"EA", "Translation:", to_translation, true},
                                          {"D6", "Index segments:", sort_data},
                                          {"E6", "Translation:", sort_translation, true},
                                          {"TA", "Segment types:", sort_type},
                                          {"SA", "Segment sizes:", sort_size},
                                          {"S3", "Sort order:", sort_order}};

constexpr tagged_field filter_fields[] = {{"D7", "Filter data:", filter_data},
                                          {"E7", "Translation:", filter_translation, true},
                                          {"O2", "Operator:", filter_operator},
                                          {"D8", "Target value:", filter_target},
                                          {"E8", "Translation:", filter_target_translation, true},
                                          {"O4", "And/Or:", filter_link}};

constexpr tagged_field variable_fields[] = {{"VT", "Variable types:", variable_type},
                                            {"VN", "Variable names:", variable_name}};

// PA holds a prompt's codes as a number. The field codes isn't saved; read_definition derives it
// from that number.
constexpr tagged_field launch_fields[] = {{"NO", "Prompt number:", prompt_number},
                                          {"R3", "Patch row:", label_row},
                                          {"C3", "Patch col:", label_column},
                                          {"WP", "Patch width:", label_width},
                                          {"DP", "Patch depth:", label_depth},
                                          {"M4", "Patch:", label},
                                          {"R4", "Mask row:", field_row},
                                          {"C4", "Mask col:", field_column},
                                          {"WM", "Mask width:", field_width},
                                          {"DM", "Mask depth:", field_depth},
                                          {"M5", "Mask:", field_mask},
                                          {"SW", "Scroll Width:", scroll_width},
                                          {"PD", "Patch display:", label_look},
                                          {"MD", "Mask display:", field_look},
                                          {"PA", "Prompt action:", code_bits},
                                          {"AL", "Characters allowed:", allowed},
                                          {"DF", "Default value:", default_data},
                                          {"EF", "Translation:", default_translation},
                                          {"PF", "Prompt function:", prompt_code},
                                          {"R5", "Help row:", help_row},
                                          {"C5", "Help col:", help_column},
                                          {"M6", "Help:", report_field::help}};

constexpr tagged_field section_fields[] = {{"FF", "Code Section:", code_section}};
// The section's block takes FF-1. The lines of code all share FF-2 and are told apart by their
// order alone.
constexpr const char *code_tag = "FF-2", *code_label = "Freeform Code:";

// Bytes 0 to 9 are the tag column, 10 is "!", 11 a space, and a field's value starts at 12.
constexpr std::size_t tag_bytes = 10, value_at = 12;
constexpr char item_end = 4;
constexpr const char* code_begins = " *** Report code begins here. ***";
constexpr std::size_t lines_before_that = 2;  // that belong to the program

std::string tag_column(const std::string& tag) {
  std::string column = "{" + tag;
  // "PW-1" becomes "{PW-1    }", always 10 bytes. The padding also lets find tell "TN-1" from
  // "TN-10". A tag of more than 8 characters would lose its end.
  column.resize(tag_bytes - 1, ' ');
  return column + "}";
}

std::string numbered(const char* tag, std::size_t n) { return tag + ("-" + std::to_string(n)); }

// Nothing of a field may begin a line, or end the text.
std::string clean(std::string text) {
  // A line end inside a value would leave its rest on a line without a tag, which is_sound reports
  // as damage.
  for (char& c : text)
    if (c == '\r' || c == '\n' || c == 0 || c == '\xFF') c = ' ';
  return text;
}

std::string date_shown(const std::string& date) {
  char shown[20];
  return format_picture(sizeof shown - 1, "' /  /   '", shown, {date.c_str()});
}

// Writing --------------------------------------------------------------------------------------------------

struct writer {
  std::string text;

  void line(const std::string& tag, const std::string& behind) {
    text += tag_column(tag) + "!" + clean(behind) + "\r\n";
  }
  void stars() { line("", std::string(68, '*')); }
  void head(const char* name) { line("", name); }

  void write_field_block(const char* label, const std::string& tag, const std::vector<std::string>& items) {
    line("", std::string(" ") + label);
    std::vector<std::string> whole = items;
    // A separator inside an item would read back as two items and push the later ones down, out of
    // step with the fields beside them.
    for (std::string& item : whole) std::replace(item.begin(), item.end(), item_end, ' ');
    line(tag, " " + joined(whole, item_end));
  }
  template <std::size_t n>
  void blocks(const tagged_field (&fields)[n], const report_fields& from, std::size_t number = 1) {
    for (const tagged_field& f : fields)
      write_field_block(f.label, numbered(f.tag, number), from.items[f.field]);
  }
  // An empty item gets its numbered line too: the reader stops at the first number it can't find
  // and would lose the rest.
  void many(const char* tag, const std::vector<std::string>& items) {
    for (std::size_t n = 0; n < items.size(); ++n) line(numbered(tag, n + 1), " " + items[n]);
  }

  void write_head(const report_definition& d) {
    stars();
    line("B1", " " + d.text(file));
    line("B2", " " + d.text(title));
    line("", "");
    // Written even without an author. The label takes 13 bytes after the first 11, so names start
    // at byte 24; further authors are indented to the same place.
    line("B3-1", " Written By: " + d.text(author));
    for (int n = 2; n <= d.lines(author); ++n)
      line(numbered("B3", n), std::string(13, ' ') + d.text(author, n));
    line("", "");
    // This label and those of the two dates take 10 bytes each, which puts their values at byte
    // 21, where read_head expects them.
    line("B4", " Version: " + d.text(version));
    line("", "");
    line("B5", " Written: " + date_shown(d.text(written)));
    line("B6", " Revised: " + date_shown(d.text(revised)));
    stars();
    head(" Comments:");
    many("B7", d.items[comments]);
    stars();
    line("", "");
  }
};

}

// The sections must keep the order in which read_definition asks for them. It refuses this text
// until the lines of program_text follow.
std::string definition_text(const report_definition& d) {
  writer w;
  w.write_head(d);
  w.head(" *** Global Parameters ***");
  w.blocks(global_fields, d);
  w.head(" Database Names:");
  w.many("DB", d.items[company]);
  w.blocks(dot_fields, d);
  w.head(" *** Header ***");
  w.blocks(header_fields, d);
  w.line("", "");
  w.head(" *** Body ***");
  w.blocks(body_fields, d);
  w.line("", "");
  w.head(" *** Subtotals ***");
  for (std::size_t n = 0; n < d.pages.size(); ++n) w.blocks(page_fields, d.pages[n], n + 1);
  w.line("", "");
  w.head(" *** Select and sort ***");
  w.blocks(select_fields, d);
  w.line("", "");
  w.head(" *** Data filters ***");
  w.blocks(filter_fields, d);
  w.line("", "");
  w.head(" *** Variable declaration ***");
  w.blocks(variable_fields, d);
  w.head(" *** Launch screen ***");
  w.blocks(launch_fields, d);
  w.head(" *** Freeform code ***");
  w.blocks(section_fields, d);
  w.line("", std::string(" ") + code_label);
  for (const std::string& item : d.items[code]) w.line(code_tag, " " + item);
  return w.text;
}

constexpr const char* sum_label = "! Sum of the lines above: ";

// Of the report's code up to the end of the text, whatever an editor has made of tags and ends of lines.
static std::string sum_of_program(const std::string& text) {
  std::uint32_t sum = 0;
  // Starts at the last heading, behind that line's tag. Without a heading rfind gives npos, the
  // loop doesn't run and the sum is 0.
  for (std::size_t from = text.rfind(code_begins); from < text.size();) {
    const std::size_t end = std::min(text.find('\n', from), text.size());
    std::string_view line = std::string_view(text).substr(from, end - from);
    if (line.size() >= tag_bytes && line[0] == '{' && line[tag_bytes - 1] == '}')
      line.remove_prefix(tag_bytes);
    // Each byte is added to 31 times the sum so far: "ab" alone gives 97 * 31 + 98 = 3105. The
    // unsigned sum wraps round. Line ends add nothing, so neither do empty lines.
    for (const char c : line)
      if (c != '\r') sum = sum * 31 + static_cast<unsigned char>(c);
    from = end + 1;
  }
  return std::to_string(sum);
}

std::string program_text(const std::vector<std::string>& program) {
  writer w;
  w.line("", "");
  w.stars();
  w.head(code_begins);
  w.line("", "");
  for (const std::string& statement : program) w.text += tag_column("CODE") + " " + clean(statement) + "\r\n";
  // The sum is taken before its own line is appended, so it covers the lines from the heading up
  // to here.
  w.text += tag_column("CODE") + " " + sum_label + sum_of_program(w.text) + "\r\n";
  return std::move(w.text);
}

// Compares the stored sum with a fresh one. A text without a stored sum counts as unchanged, and
// edits above the program's heading don't matter.
bool is_changed_by_hand(const std::string& file) {
  const std::size_t label = file.rfind(sum_label);
  if (label == std::string::npos) return false;
  const std::size_t from = label + std::strlen(sum_label), end = file.find_first_of("\r\n", from);
  // Cutting at the start of the label's line leaves the part that program_text summed. If no line
  // end follows the sum, end is npos and substr takes all that remains.
  return file.substr(from, end - from) != sum_of_program(file.substr(0, file.rfind('\n', label) + 1));
}

// Reading --------------------------------------------------------------------------------------------------

namespace {

// The lines are views, so the text must outlive the reader; value hands out copies. find moves
// `at` onto a line and value reads that line, so call value after a find that succeeded.
struct reader {
  std::vector<std::string_view> lines;  // without their ends
  std::size_t at = 0;                   // the search only goes on from here

  explicit reader(std::string_view text) {
    for (std::size_t from = 0; from < text.size();) {
      const std::size_t end = std::min(text.find('\n', from), text.size());
      std::string_view line = text.substr(from, end - from);
      if (line.ends_with('\r')) line.remove_suffix(1);
      lines.push_back(line);
      from = end + 1;
    }
  }

  bool find(const std::string& tag) {
    const std::string column = tag_column(tag);
    for (std::size_t n = at; n < lines.size(); ++n)
      if (lines[n].starts_with(column)) {
        // Stays on the line found, not behind it, so the same tag can be found again. After a miss
        // `at` doesn't move, and later tags are still within reach.
        at = n;
        return true;
      }
    return false;
  }
  std::string value(std::size_t from = value_at) const {
    // A line that ends before `from` gives "", where substr alone would throw.
    return std::string(lines[at].substr(std::min(from, lines[at].size())));
  }

  // Without the tag the items stay as they were. An empty value gives no items, so a field of one
  // empty item comes back with none.
  bool read_field_block(const std::string& tag, std::vector<std::string>& items) {
    if (!find(tag)) return false;
    items = parted(value(), item_end);
    return true;
  }
  template <std::size_t n>
  void blocks(const tagged_field (&fields)[n], report_fields& to, std::size_t number = 1) {
    // Translations marked made_anew are written to the text but not taken from it, so they stay
    // empty after reading.
    for (const tagged_field& f : fields)
      if (!f.made_anew) read_field_block(numbered(f.tag, number), to.items[f.field]);
  }
  // The number sought is one above the count of items held, so the items must start out empty.
  void many(const char* tag, std::vector<std::string>& items, std::size_t from = value_at) {
    while (find(numbered(tag, items.size() + 1))) items.push_back(value(from));
  }

  void read_head(report_definition&);
  void read_pages(report_definition&);
  bool is_sound(std::string* told) const;
};

std::string date_read(std::string shown) {
  // "07/04/24" becomes "070424".
  std::erase(shown, '/');
  return trimmed(shown);
}

void reader::read_head(report_definition& d) {
  constexpr std::size_t author_at = 24, version_at = 21;
  if (find("B1")) d.put(file, 1, value());
  if (find("B2")) d.put(title, 1, value());
  many("B3", d.items[author], author_at);
  // write_head writes B3-1 for a report without an author too, which reads as one empty name.
  if (d.lines(author) == 1 && d.text(author).empty()) d.items[author].clear();
  if (find("B4")) d.put(version, 1, value(version_at));
  if (find("B5")) d.put(written, 1, date_read(value(version_at)));
  if (find("B6")) d.put(revised, 1, date_read(value(version_at)));
  many("B7", d.items[comments]);
}

void reader::read_pages(report_definition& d) {
  // Ends at the first number not found. A hit leaves `at` on the TN line, where blocks finds the
  // same tag again as the page's first field.
  for (std::size_t n = 1; find(numbered("TN", n)); ++n) {
    subtotal_page& read = d.pages.emplace_back();
    blocks(page_fields, read, n);
    read.items[page_shown] = read.items[page];
  }
}

// A file that was cut off, or is something else, has a line without a tag or lacks the program.
bool reader::is_sound(std::string* told) const {
  const std::string begins = tag_column("") + "!" + code_begins;
  const auto has_tag = [](std::string_view line) {
    return line.size() > tag_bytes && line[0] == '{' && line[tag_bytes - 1] == '}' &&
           (line[tag_bytes] == '!' || line[tag_bytes] == ' ') && line.find('\0') == line.npos;
  };
  // Checks no further than the program's heading, so program lines may lack their tags. Only a
  // failure writes to told, which mustn't be null then.
  for (std::size_t n = 0; n < lines.size(); ++n) {
    if (!has_tag(lines[n])) {
      *told = "line " + std::to_string(n + 1) + " is damaged";
      return false;
    }
    if (n >= lines_before_that && lines[n] == begins) return true;
  }
  *told = "it ends with line " + std::to_string(lines.size()) + ", before the report's program";
  return false;
}

}

bool read_definition(const std::string& text, report_definition& d, std::string* told) {
  // Emptied before the check, so a refused text leaves d empty, not with its former contents.
  d = {};
  reader r(text);
  if (!r.is_sound(told)) return false;
  r.read_head(d);
  r.blocks(global_fields, d);
  r.many("DB", d.items[company]);
  r.blocks(dot_fields, d);
  r.blocks(header_fields, d);
  r.blocks(body_fields, d);
  r.read_pages(d);
  r.blocks(select_fields, d);
  r.blocks(filter_fields, d);
  r.blocks(variable_fields, d);
  r.blocks(launch_fields, d);
  r.blocks(section_fields, d);
  // All these lines share one tag, so without the step past each line find would return the same
  // one forever.
  while (r.find(code_tag)) {
    d.add(code, r.value());
    ++r.at;
  }
  // Bits of 192 give the codes "REQ,DTE". put uses the prompt's own line, so codes stay level with
  // their prompts even where some have no bits.
  for (int n = 1; n <= d.lines(code_bits); ++n)
    if (!d.text(code_bits, n).empty())
      d.put(codes, n,
            prompt_codes(static_cast<std::uint32_t>(num_text_to_long(d.text(code_bits, n).c_str()))));
  // is_sound has already met this heading, so the search succeeds. The listing takes whole lines,
  // tags included, from the empty line above the stars to the end of the text.
  const auto begins =
      std::find(r.lines.begin(), r.lines.end(), tag_column("") + "!" + code_begins) - lines_before_that;
  for (auto line = begins; line != r.lines.end(); ++line) d.add(listing, std::string(*line));
  return true;
}

// The start of a saved text is enough: is_sound isn't asked, and a tag not found leaves its part
// empty. The date keeps its slashes, unlike in read_head.
report_heading heading_of(std::string_view beginning) {
  reader r(beginning);
  report_heading found;
  if (r.find("B2")) found.title = r.value();
  if (r.find("B6")) found.revised = trimmed(r.value(21));
  return found;
}
