/*
 * Turns the masks, columns and headings of a report definition into strings for report output,
 * with a {{place}} before each item, and notes where in them values go. lay_out_page reads the
 * header first, since the left margin found there shifts the columns. These are sorted by place,
 * and line_of joins them into the body through add_item, which looks for the fields of each mask.
 * Titles are counted before the first body row is set, as the body begins below them. Subtotal
 * items become the same masked_item as columns, with a mark that changes how they are centred.
 */
#include "layout.h"
#include <cstring>
#include <tuple>
#include "picformat/picformat.h"
#include "references.h"
#include "textops/textops.h"

using namespace report_field;

constexpr std::size_t longest_line = 32000;
constexpr auto npos = std::string::npos;

// Masks ----------------------------------------------------------------------------------------------------

std::vector<mask_field> fields_of(const std::string& mask) {
  std::vector<mask_field> fields;
  // Run for its callback alone: each field is noted, nothing is filled in, and the filled text is
  // dropped.
  fill_mask(mask.c_str(), longest_line, [&](std::string_view field) {
    // The field is a view into the mask's own buffer, so the distance between the pointers is its
    // offset. A copy of the mask would break this.
    const std::size_t at = field.data() - mask.c_str();
    fields.push_back({at, field.size(), field[0] == '~' || field[0] == '/'});
    return std::string();
  });
  return fields;
}

std::string as_markup(std::string text) {
  bool closes = false;
  for (std::size_t at = 0; at + 1 < text.size(); ++at) {
    if (text.compare(at, 2, "<<") == 0) text.replace(at, 2, "{{");
    if (text.compare(at, 2, ">>") == 0) {
      text.replace(at, 2, "}}");
      closes = true;
    }
  }
  // A text that closed a style gets all its settings reset at the end, or the style would run on
  // into the next item of the line.
  return closes ? text + "{{f=,a=,s=,c=}}" : text;
}

// Gives back `at` itself when no markup begins there or when it is never closed, so callers take
// such braces for plain characters.
static std::size_t behind_markup(const std::string& text, std::size_t at) {
  if (text.compare(at, 2, "{{")) return at;
  const std::size_t end = text.find("}}", at);
  return end == npos ? at : end + 2;
}

int printed_length(const std::string& mask) {
  int length = 0;
  for (std::size_t at = 0; at < mask.size();) {
    if (const std::size_t behind = behind_markup(mask, at); behind > at) {
      at = behind;
      continue;
    }
    // A backslash and the sign behind it print as one character; a lone backslash at the end
    // counts as one, too.
    at += mask[at] == '\\' && at + 1 < mask.size() ? 2 : 1;
    ++length;
  }
  return length;
}

// Takes off leading styles only, and only in the << >> notation, so it has to see a mask before
// as_markup does. An unclosed << stays.
std::string without_style(const std::string& mask) {
  std::size_t start = 0;
  while (mask.compare(start, 2, "<<") == 0 && mask.find(">>", start) != npos)
    start = mask.find(">>", start) + 2;
  return mask.substr(start);
}

// Only a whole word is one: DEADLINE(5) isn't.
ruled_line rule_in(const std::string& text) {
  const std::string upper = in_capitals(text);
  const std::size_t at = find_outside(upper, "LINE(");
  if (at == npos) return {};
  std::size_t start = at;
  while (start > 0 && std::isalnum(static_cast<unsigned char>(upper[start - 1]))) --start;
  // The letters and digits right before LINE( decide: DOUBLELINE(20) has DOUBLE and is twofold,
  // while DEADLINE(5) has DEAD and is no rule.
  const std::string kind = upper.substr(start, at - start);
  if (kind != "" && kind != "SINGLE" && kind != "DOUBLE") return {};
  constexpr int longest = 500;
  // Without a number, or with a negative one, the length is 0, which means no rule.
  return {std::clamp(std::atoi(upper.c_str() + at + 5), 0, longest), kind == "DOUBLE"};
}

// Places ---------------------------------------------------------------------------------------------------

// "39.5"
static std::string hundredths_text(int hundredths) {
  char text[20];
  // The sign is written apart, since -50 / 100 is 0 and would lose it.
  std::snprintf(text, sizeof text, "%s%d.%02d", hundredths < 0 ? "-" : "", std::abs(hundredths) / 100,
                std::abs(hundredths) % 100);
  return num_text_trim_zeros(text);
}

char justification(const std::string& told) {
  const char letter = told.empty() ? 'L' : in_capitals(told.substr(0, 1))[0];
  return letter == 'C' || letter == 'R' ? letter : 'L';
}

// "x4", "cn39.5" or "r45": how a text of so many characters stands at a column. `justify` is L, C or R.
static std::string place_item(char justify, int column, int length) {
  // The middle in hundredths of a column, counted from 0: 11 characters at column 35 give 550 +
  // 3500 - 100 = 3950, thus cn39.5.
  if (justify == 'C') return "cn" + hundredths_text(length * 50 + column * 100 - 100);
  // The last character, counted from 0: 7 characters at column 40 end at r45.
  if (justify == 'R') return "r" + std::to_string(length + column - 2);
  return "x" + std::to_string(column - 1);
}

// Putting a line together ----------------------------------------------------------------------------------

// A sign that would join with one of the next item to a field stands for itself.
static std::string with_plain_signs(const std::string& mask, const std::vector<mask_field>& fields) {
  // Fields, markup and signs with a backslash are copied as they are; other special signs get a
  // backslash. `fields` must belong to this very mask and be in order, since only the next one is
  // compared. The result may be longer, so their offsets don't hold for it.
  std::string text;
  std::size_t next = 0;
  for (std::size_t at = 0; at < mask.size();) {
    if (next < fields.size() && at == fields[next].at) {
      text.append(mask, at, fields[next].length);
      at += fields[next++].length;
    } else if (const std::size_t behind = behind_markup(mask, at); behind > at) {
      text.append(mask, at, behind - at);
      at = behind;
    } else if (mask[at] == '\\') {
      text += '\\';
      // A lone backslash at the end is doubled, or it would take in the first sign of whatever
      // follows in the line.
      text += at + 1 < mask.size() ? mask[at + 1] : '\\';
      at += 2;
    } else {
      if (std::strchr("'`/$*", mask[at])) text += '\\';
      text += mask[at++];
    }
  }
  return text;
}

// Subtotals centre on whole columns.
static std::string place_of(const masked_item& i, int length) {
  if (!i.of_subtotal || i.justify != 'C') return place_item(i.justify, i.column, length);
  // Half the length is rounded down: 7 characters at column 10 centre on 10 + 3 - 1 = 12, where a
  // column of the body would have 12.5.
  return "cn" + std::to_string(i.column + length / 2 - 1) + ".000000";
}

static std::string rule_text(const masked_item& i) {
  const std::string length = std::to_string(i.rule.length),
                    place = place_item(i.justify, i.column, i.rule.length);
  if (!i.rule.twofold) return "{{" + place + ",y.5,hl" + length + ",.05}}";
  return "{{" + place + ",y.4,hl" + length + ",.05}}{{" + place + ",y.6,hl}}";
}

// Appends one item to the line and notes its fields by their offsets in the whole line. These stay
// right only as long as text is added behind them, never before.
void add_item(masked_line& line, const masked_item& i) {
  const std::string mask = as_markup(i.mask);
  const std::string plain = with_plain_signs(mask, fields_of(mask));
  // Looked for a second time, because added backslashes have moved the fields.
  const std::vector<mask_field> fields = fields_of(plain);
  int length = printed_length(plain);
  // A single ~ takes all the room up to the next item: with a room of 30 at column 5, left
  // justified, it is placed by {{x4,l30}}. Without room it has no limit, and its width stays 0.
  const bool fills_room = fields.size() == 1 && plain[fields[0].at] == '~' && i.room > 0;
  if (fills_room) length = i.room;
  const std::string limit = fills_room ? ",l" + std::to_string(i.room) : "";
  line.text += "{{" + place_of(i, length) + limit + "}}";
  std::size_t copied = 0;
  for (std::size_t n = 0; n < fields.size(); ++n) {
    const mask_field& f = fields[n];
    line.text.append(plain, copied, f.at - copied);
    // Only the first field becomes the hot spot. Its link has an entry of its own before that of
    // the value, and points at the ~ of "~{", one character long.
    const bool link = i.hot && !n;
    if (link) {
      line.fields.push_back({.item = i.item, .link = true, .at = line.text.size(), .length = 1});
      line.text += "~{";
    }
    // One item has one value, so its later fields stay empty, as does the first when the item has
    // no data.
    masked_line::value_place value{.item = i.item, .further = n > 0 || !i.has_value};
    if (f.wraps) value.width = fills_room ? i.room : plain[f.at] == '~' ? 0 : static_cast<int>(f.length);
    value.at = line.text.size();
    value.length = f.length;
    line.fields.push_back(value);
    line.text.append(plain, f.at, f.length);
    if (link) line.text += "}";
    copied = f.at + f.length;
  }
  line.text.append(plain, copied);
}

bool masked_line::wraps() const {
  // Links and fields that stay empty don't count, even if their mask could wrap.
  return std::any_of(fields.begin(), fields.end(), [](auto& f) { return f.width && !f.link && !f.further; });
}

// Puts more digits before a figure and moves its column left by as many characters, so its right
// end stays where it was. `free_from` is the first column it may take. Centred figures are left
// alone, as they would shift.
static masked_item with_room_for_figure(masked_item i, int free_from) {
  constexpr int most = 6;  // "#,###" becomes "#,###,###" and then some
  const std::string shape = without_style(i.mask);
  const std::vector<mask_field> fields = fields_of(shape);
  const bool is_figure =
      fields.size() == 1 && fields[0].length == shape.size() && shape[0] == '#' && shape.find(',') != npos;
  if (!is_figure || i.justify == 'C') return i;
  const std::size_t behind_style = i.mask.size() - shape.size();
  // Digits before the decimals: those up to the last comma and the three behind it, so "#,###^##"
  // has 1 + 3 = 4.
  int digits =
      static_cast<int>(std::count(shape.begin(), shape.begin() + shape.find_last_of(',') + 1, '#')) + 3;
  // With 6 columns free, "#,###" grows by "#", "#", "#,", "#" and "#" to "###,###,###". With 3 it
  // stops at "###,###", as the next digit needs a comma and only one column is left.
  for (int room = std::min(i.column - free_from, most); room > 0; ++digits) {
    const std::string wider = digits % 3 ? "#" : "#,";
    room -= static_cast<int>(wider.size());
    if (room < 0) break;
    i.mask.insert(behind_style, wider);
    i.column -= static_cast<int>(wider.size());
  }
  return i;
}

static bool has_rest_of_room(const masked_item& i) {
  return without_style(i.mask) == "~" && !i.rule.length && i.justify == 'L';
}

// Counts from 1. A rule's length goes before that of the mask, and a ~ reaches as far as its room.
static int last_column(const masked_item& i) {
  const bool fills_room = without_style(i.mask) == "~";
  const int length = fills_room ? i.room : printed_length(as_markup(i.mask));
  return i.column - 1 + (i.rule.length ? i.rule.length : length);
}

// Builds the line twice: as designed, and for wide figures, which may take room from a text to
// their left. Items must come sorted by column, since each one's free space starts behind the one
// before.
masked_line line_of(const std::vector<masked_item>& items, int free_from) {
  masked_line line, for_wide;
  std::string rules;  // behind all texts, which would stand as low as they do
  int free_for_wide = free_from;
  for (std::size_t n = 0; n < items.size(); ++n) {
    const masked_item& i = items[n];
    const masked_item usual = with_room_for_figure(i, free_from);
    masked_item wide = with_room_for_figure(i, free_for_wide);
    // One blank stays between items. The end is that of the item as designed, which widening
    // doesn't change.
    free_from = last_column(i) + 2;
    // A text of the form ~ can be cut down to one character and a blank, so the next figure may
    // start two columns behind its beginning.
    free_for_wide = has_rest_of_room(i) ? i.column + 2 : free_from;
    const bool gives_way = free_for_wide < free_from && n + 1 < items.size();
    const int next = gives_way ? with_room_for_figure(items[n + 1], free_for_wide).column : free_from;
    // A text at column 5 with a room of 30 stands before "#,###^##" at column 36. The figure may
    // grow by 6 to column 30, which leaves the text 30 - 5 - 1 = 24.
    if (next < free_from) wide.room = next - i.column - 1;
    if (i.rule.length) {
      rules += rule_text(i);
      continue;
    }
    add_item(line, usual);
    add_item(for_wide, wide);
    // add_item has just put this item's field last, so back() is the right one; the same holds for
    // the digits below.
    if (next < free_from) line.fields.back().room_beside = wide.room;
    if (wide.column < usual.column)
      line.fields.back().most_digits = static_cast<int>(
          std::ranges::count_if(without_style(usual.mask), [](char c) { return c == '#' || c == '.'; }));
  }
  // Stays empty when both lines are alike, which tells that there is no choice to make.
  if (for_wide.text != line.text) line.text_for_wide = for_wide.text + rules;
  line.text += rules;
  return line;
}

// The page -------------------------------------------------------------------------------------------------

bool is_title_bar(const std::string& data) {
  std::string text = in_capitals(data);
  std::erase(text, ' ');
  return text == "TITLEBAR";
}

// Sets the row of the titles and the left margin, too, so it has to run before the columns are
// placed.
static void lay_out_header(const report_definition& d, page_layout& page) {
  constexpr int widest_with_margin = 514, lowest_row = 200;
  bool has_bar = false;
  for (int n = 1; n <= d.lines_between(head_row, head_mask); ++n) {
    if (d.text(head_row, n).empty() && d.text(head_data, n).empty() && d.text(head_mask, n).empty()) continue;
    const int row = std::clamp(d.number(head_row, n), 1, lowest_row);
    // The title bar's row counts here as well, although it doesn't become a header item.
    page.last_header_row = std::max(page.last_header_row, row);
    const std::string& told = d.text(head_column, n);
    if (is_title_bar(d.text(head_data, n)) || is_title_bar(d.text(head_mask, n))) {
      has_bar = true;
      page.title_row = row;
      page.left_margin = std::max(d.number(head_column, n), 1);
      continue;
    }
    const char letter = told.empty() ? 'A' : in_capitals(told.substr(0, 1))[0];
    const bool of_page = letter == 'L' || letter == 'C' || letter == 'R';
    page.header.push_back(
        {row, of_page ? 1 : std::max(d.number(head_column, n), 1), of_page ? letter : 'A', n});
  }
  // Stable, so items of one row keep the order of the definition.
  std::ranges::stable_sort(page.header, {}, &header_item::row);
  if (!has_bar) page.title_row = page.last_header_row + 1;
  const int paper = std::max(d.number(page_width), 0);
  // The margin gives way to the paper: 20 and 500 are more than 514 together, so the margin
  // becomes 14.
  if (page.left_margin + paper > widest_with_margin)
    page.left_margin = std::max(widest_with_margin - paper, 1);
}

// Where a next column would begin. The last one has the rest of the paper, and more where that is narrow.
static int behind_last(const report_definition& d, int own_column) {
  const int paper = d.number(page_width) > 0 ? d.number(page_width) : 80;
  // On paper 80 wide, a last column at 70 ends before 95 instead of 82, and so has a room of 24.
  return std::max(paper + 2, own_column + room_of_a_text + 1);
}

// A column's room ends a blank before the next one.
static int room_of(const report_definition& d, int item, int own_column) {
  int next = behind_last(d, own_column);
  // Columns may be defined in any order, so all are searched for the nearest one to the right. One
  // at the same place doesn't count.
  for (int n = 1; n <= d.lines(column); ++n)
    if (const int other = d.number(column, n); n != item && other > own_column) next = std::min(next, other);
  return std::max(next - own_column - 1, 1);
}

static void add_titles(const report_definition& d, const masked_item& i, page_layout& page) {
  const std::vector<std::string> lines = parted(d.text(heading, i.item), '\\');
  const bool fills_room = without_style(i.mask) == "~";
  // Centred and right-justified titles are placed by the width of the column, not their own, so
  // they share its middle or its right end.
  const int column_width = fills_room ? i.room : std::max(printed_length(as_markup(i.mask)), i.rule.length);
  const char justify = justification(d.text(heading_justify, i.item));
  for (std::size_t n = 0; n < lines.size() && n < std::size(page.titles); ++n) {
    // An empty line keeps its place: the next part still goes one row lower. Parts beyond the
    // third are dropped.
    if (lines[n].empty()) continue;
    const int length = justify == 'L' ? printed_length(as_markup(lines[n])) : column_width;
    page.titles[n] += "{{" + place_item(justify, i.column, length) + "}}" + as_markup(lines[n]);
    page.title_count = std::max(page.title_count, static_cast<int>(n) + 1);
  }
}

page_layout lay_out_page(const report_definition& d) {
  constexpr int widest_column = 5000;
  page_layout page;
  lay_out_header(d, page);
  for (int n = 1; n <= d.lines_between(column, heading_justify); ++n) {
    const int at = std::min(d.number(column, n), widest_column);
    // Columns without a place aren't printed, but `item` keeps the number in the definition for
    // the others.
    if (at <= 0) continue;
    ruled_line rule = rule_in(d.text(mask, n));
    if (!rule.length) rule = rule_in(d.text(data, n));
    page.columns.push_back({.item = n,
                            .column = at + page.left_margin - 1,
                            .justify = justification(d.text(justify, n)),
                            .mask = d.text(mask, n),
                            .rule = rule,
                            .room = room_of(d, n, at),
                            .hot = d.begins(hot_spot, 'Y', n) && !d.text(data, n).empty(),
                            .has_value = !d.text(data, n).empty()});
  }
  std::ranges::stable_sort(page.columns, {}, &masked_item::column);
  page.width = std::max(page.width, d.number(page_width));
  page.body = line_of(page.columns, page.left_margin);
  for (const masked_item& i : page.columns) {
    add_titles(d, i, page);
    page.width = std::max(page.width, last_column(i));
  }
  // With a header down to row 3, no title bar and two title lines, titles take rows 4 and 5 and
  // the body begins at 6.
  page.first_body_row = std::max(page.last_header_row, page.title_row + page.title_count - 1) + 1;
  return page;
}

// Subtotals ------------------------------------------------------------------------------------------------

std::vector<int> order_subtotal_items(const subtotal_page& page) {
  std::vector<int> order;
  for (int n = 1; n <= page.lines_between(item_row, item_justify); ++n) order.push_back(n);
  // Has to come before sorting, as it drops only items at the end of the definition; one without a
  // place further up stays.
  while (!order.empty() && page.text(item_row, order.back()).empty() &&
         page.text(item_column, order.back()).empty())
    order.pop_back();
  std::ranges::stable_sort(
      order, {}, [&](int n) { return std::tuple(page.number(item_row, n), page.number(item_column, n)); });
  return order;
}

// Only items of the same row limit the room, which is 0 when the next one stands right beside it.
// The column isn't moved by the left margin here, unlike those of the body.
masked_item subtotal_item(const report_definition& d, const subtotal_page& page, int n) {
  const int own_column = std::max(page.number(item_column, n), 1);
  int next = behind_last(d, own_column);
  for (int other = 1; other <= page.lines(item_column); ++other)
    if (page.number(item_row, other) == page.number(item_row, n) &&
        page.number(item_column, other) > own_column)
      next = std::min(next, page.number(item_column, other));
  ruled_line rule = rule_in(page.text(item_mask, n));
  if (!rule.length) rule = rule_in(page.text(item_data, n));
  return {.item = n,
          .column = own_column,
          .justify = justification(page.text(item_justify, n)),
          .mask = page.text(item_mask, n),
          .rule = rule,
          .room = next - own_column - 1,
          .hot = page.begins(item_hot_spot, 'Y', n) && !page.text(item_hot_data, n).empty(),
          .has_value = !page.text(item_data, n).empty(),
          .of_subtotal = true};
}
