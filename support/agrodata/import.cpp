// The firm's files, read into its tables. A table of columns tells what stands in which; a line that names
// something unknown, or holds what is no such figure, is left out and told, and the others arrive.
#include <filesystem>
#include <fstream>
#include <map>
#include <optional>
#include <set>
#include <span>

#include "agrodata.h"
#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "dataset/dataset.h"
#include "exports.h"
#include "get/common.h"
#include "keyin/keyin.h"
#include "linefiles/csv.h"
#include "platform/code_page.h"
#include "platform/files.h"
#include "platform/whole_files.h"
#include "rightskit/rightskit.h"
#include "tables/chem.h"
#include "tables/crop.h"
#include "tables/grower.h"
#include "tables/label.h"
#include "tables/land.h"
#include "tables/name.h"
#include "tables/pest.h"
#include "tables/plant.h"

namespace {

// Ends the work on one line of a file from any depth. read_lines catches it, notes `why` with the
// file's name and line number, and goes on with the next line; thrown for the titles, it ends the
// file.
struct bad_line {
  std::string why;
};
[[noreturn]] void fail(const std::string& why) { throw bad_line{why}; }

// Columns ---------------------------------------------------------------------------------------------------

struct flag_word {
  const char* word;
  std::int64_t bit;
};
constexpr flag_word chemical_flags[] = {{"restricted", chem::flags::restricted},
                                        {"organophosphate", chem::flags::organophosphate},
                                        {"posting_required", chem::flags::posting_required}};
constexpr flag_word label_flags[] = {{"expired", label::flags::expired},
                                     {"no_grazing", label::flags::no_grazing},
                                     {"not_by_ground", label::flags::not_by_ground},
                                     {"not_by_air", label::flags::not_by_air},
                                     {"not_by_chemigation", label::flags::not_by_chemigation},
                                     {"any_crop", label::flags::any_crop}};
// "no" has no bit but must be listed, as bits_of refuses words that it doesn't find. An empty cell
// gives 0 as well.
constexpr flag_word crop_flags[] = {{"yes", crop::flags::closed}, {"y", crop::flags::closed}, {"no", 0}};

// Where the cells of a column go. Parts of a list are separated by '|'.
struct agro_column {
  // words, figures and links are lists; figure, day and bits are one number each. figures are kept
  // as texts of scaled whole numbers, links as the addresses of the records whose IDs the cell
  // names.
  enum what : std::uint8_t { words, figures, figure, day, bits, links };
  const char* title;
  what kind;
  int field = 0;           // words and figures: a text; links: a value
  fixed_place place = {};  // figure, day, bits
  // With 2, the cell 12.5 is stored as 1250.
  int decimals = 0;        // as the record implies them
  const char* table = "";  // of links
  std::span<const flag_word> flags = {};
  // above_zero asks for a value: a figure or link must be there and not 0, and a new record can't
  // come without the column. In a list of figures it only bars zeros; the list may be empty.
  bool ascending = false, above_zero = false;
};
using is = agro_column::what;

constexpr agro_column plant_columns[] = {{"id", is::words, plant::text::code},
                                         {"name", is::words, plant::text::name}};
constexpr agro_column pest_columns[] = {{"id", is::words, pest::text::code},
                                        {"name", is::words, pest::text::name}};
constexpr agro_column chemical_columns[] = {
    {"id", is::words, chem::text::code},
    {"name", is::words, chem::text::name},
    {"maker", is::links, chem::value::maker, {}, 0, name::table},
    {"group", is::links, chem::value::group, {}, 0, chem::table},
    {"unit", is::words, chem::text::unit},
    {"container", is::words, chem::text::container_unit},
    {"sizes", is::figures, chem::text::container_sizes, {}, 2, "", {}, true, true},
    {"class", is::words, chem::text::unit_class},
    {"notes", is::words, chem::text::notes},
    {"divisor", is::figure, 0, chem::fixed::divisor, 6, "", {}, false, true},
    {"cost", is::figure, 0, chem::fixed::unit_cost, 2},
    {"reentry", is::figure, 0, chem::fixed::reentry, 2},
    {"flags", is::bits, 0, chem::fixed::flags, 0, "", chemical_flags},
    {"conversion", is::figure, 0, chem::fixed::conversion, 2},
};
constexpr agro_column label_columns[] = {
    {"id", is::words, label::text::code},
    {"chem", is::links, label::value::chemical, {}, 0, chem::table, {}, false, true},
    {"plants", is::links, label::value::plants, {}, 0, plant::table},
    {"pest", is::links, label::value::pest, {}, 0, pest::table},
    {"rates", is::figures, label::text::rate_limit, {}, 3, "", {}, true},
    {"harvest_days", is::figures, label::text::days_to_harvest},
    {"pasture_days", is::figures, label::text::days_to_pasture},
    {"notes", is::words, label::text::notes},
    {"reentry", is::figures, label::text::reentry, {}, 2},
    {"interval", is::figure, 0, label::fixed::interval},
    {"max_rate", is::figure, 0, label::fixed::most_rate, 3},
    {"dilution_air", is::figure, 0, label::fixed::air_dilution, 2},
    {"dilution", is::figure, 0, label::fixed::dilution, 2},
    {"season_material", is::figure, 0, label::fixed::season_material, 2},
    {"season_applications", is::figure, 0, label::fixed::season_uses},
    {"flags", is::bits, 0, label::fixed::flags, 0, "", label_flags},
    {"section18_from", is::day, 0, label::fixed::first_day},
    {"section18_to", is::day, 0, label::fixed::last_day},
};
constexpr agro_column land_columns[] = {
    {"id", is::words, land::text::code},
    {"name", is::words, land::text::name},
    {"names_code", is::links, land::value::owner, {}, 0, name::table},
};
// The first two columns share a title: the one cell gives the grower's ID and also the link to the
// name record of that ID, which must exist already.
constexpr agro_column grower_columns[] = {
    {"names_code", is::words, grower::text::code},
    {"names_code", is::links, grower::value::name, {}, 0, name::table, {}, false, true},
    {"adviser", is::links, grower::value::adviser, {}, 0, name::table},
    {"supplier", is::links, grower::value::supplier, {}, 0, name::table},
    {"applicator", is::links, grower::value::applicator, {}, 0, name::table},
    {"applicator_air", is::links, grower::value::air_applicator, {}, 0, name::table},
};
constexpr agro_column crop_columns[] = {
    {"id", is::words, crop::text::code},
    {"grower", is::links, crop::value::grower, {}, 0, grower::table, {}, false, true},
    {"land", is::links, crop::value::land, {}, 0, land::table},
    {"plant", is::links, crop::value::plant, {}, 0, plant::table, {}, false, true},
    {"land_text", is::words, crop::text::land_text},
    {"plant_text", is::words, crop::text::plant_text},
    {"search_text", is::words, crop::text::search_text},
    {"acres", is::figure, 0, crop::fixed::acres, 2},
    {"date", is::day, 0, crop::fixed::date},
    {"harvest_date", is::day, 0, crop::fixed::harvest},
    {"closed", is::bits, 0, crop::fixed::flags, 0, "", crop_flags},
};

// In the order in which they name each other.
constexpr struct agro_file {
  // A link needs its record in the table already, so land and growers come before the fields that
  // name them. No file here fills name::table: makers, advisers and the like must be there before.
  const char *name, *table, *called;
  std::span<const agro_column> columns;
} files[] = {{"plant.csv", plant::table, "plants", plant_columns},
             {"pest.csv", pest::table, "pests", pest_columns},
             {"chem.csv", chem::table, "chemicals", chemical_columns},
             {"label.csv", label::table, "labels", label_columns},
             {"land.csv", land::table, "land", land_columns},
             {"grower.csv", grower::table, "growers", grower_columns},
             {"crop.csv", crop::table, "fields", crop_columns}};

// Cells -----------------------------------------------------------------------------------------------------

std::int64_t figure_of(const std::string& cell, int decimals) {
  // Any 18 digits fit into 64 bits, whose largest number has 19. The length is tested before
  // scaling and again after it, as the decimals add digits.
  constexpr std::size_t longest = 18;
  const std::size_t point = cell.find('.');
  const bool is_figure = !cell.empty() && cell.size() <= longest &&
                         cell.find_first_not_of("0123456789.") == cell.npos && cell != "." &&
                         (point == cell.npos || cell.find('.', point + 1) == cell.npos);
  if (!is_figure) fail("\"" + cell + "\" is no number");
  if (point != cell.npos && cell.size() - point - 1 > static_cast<std::size_t>(decimals))
    fail(cell + (decimals ? " has more than " + std::to_string(decimals) + " decimals" : " isn't whole"));
  char digits[40];
  text_copy_max(digits, cell.c_str(), sizeof digits - 1);
  const std::string scaled = num_text_scale_up(digits, decimals, sizeof digits - 1);
  if (scaled.size() > longest) fail(cell + " is too large");
  return text_to_int64(scaled.c_str());
}

// YYYY-MM-DD. A spreadsheet that has stored the file again writes MM/DD/YYYY.
std::uint16_t day_of(const std::string& cell) {
  // 2026-12-31 is turned into 12312026, month first like the form with slashes, which goes on as
  // it stands.
  const bool has_year_first = cell.size() == 10 && cell[4] == '-' && cell[7] == '-';
  const std::string turned = has_year_first ? cell.substr(5, 2) + cell.substr(8) + cell.substr(0, 4)
                             : cell.find('/') == cell.npos ? ""
                                                           : cell;
  const std::uint16_t day = date_text_to_day(turned.c_str());
  if (!day) fail("\"" + cell + "\" is no date like 2026-12-31");
  return day;
}

std::int64_t bits_of(const std::string& cell, std::span<const flag_word> known) {
  // The result replaces the whole field: a flag that the cell doesn't name is cleared, and an
  // empty cell, which doesn't get here, clears them all.
  std::int64_t bits = 0;
  for (const std::string& part : get::split(cell, '|')) {
    const auto word = std::ranges::find_if(
        known, [&](const flag_word& f) { return get::same_text(f.word, trimmed(part)); });
    if (word == known.end()) fail("unknown flag " + part);
    bits |= word->bit;
  }
  return bits;
}

// Braces would be read as commands wherever the text is shown.
std::string plain_words(std::string cell) {
  std::ranges::replace(cell, '{', '(');
  std::ranges::replace(cell, '}', ')');
  return cell;
}

// The tables that others name, by ID.
class known_records {
 public:
  explicit known_records(int database) : db(database) {}
  mlDMA find(const char* table, const std::string& id) {
    // The cursor of a table is made at its first look-up and kept for the next ones, since a file
    // may ask for the same table on each line. The answer is 0 when no record has the ID.
    const auto own = indexes.try_emplace(table, db, table, 1).first;
    return own->second.is(id.c_str()).first();
  }

 private:
  int db;
  std::map<std::string, index_cursor> indexes;
};

// A file ----------------------------------------------------------------------------------------------------

struct parsed_cell {
  const agro_column* column;
  std::vector<std::string> texts;  // of lists; that of a figure, day or flag word is in `number`
  std::int64_t number = 0;
  std::vector<mlDMA> links;
};
struct parsed_line {
  std::string id;
  std::vector<parsed_cell> cells;
  std::string group;  // a chemical of the same file, perhaps of a later line
  int line = 0;
};

// Works through one file, once: read_titles fills `titles` and `lacking`, by which the lines are
// parsed; only when all lines have been read does write_all store them, in one step that holds or
// fails as a whole. The file's description, the folder and the faults are references, and must
// outlive it.
class file_import {
 public:
  file_import(int database, const agro_file& from, const std::string& in, std::vector<std::string>& told)
      : db(database), file(from), folder(in), faults(told), known(database) {}

  int run();

 private:
  void read_titles(const csv_row&);
  std::vector<parsed_line> read_lines(std::istream&);
  parsed_line parse(csv_row&);
  parsed_cell parse(const agro_column&, const std::string& cell);
  bool write_all(const std::vector<parsed_line>&, int& written);
  bool put_groups(const std::vector<parsed_line>&);
  void fault(int line, const std::string& why) {
    faults.push_back("agro/" + std::string(file.name) + ", line " + std::to_string(line) + ": " + why);
  }
  bool has_groups() const { return file.table == std::string_view(chem::table); }

  const int db;
  const agro_file& file;
  const std::string& folder;
  std::vector<std::string>& faults;
  known_records known;
  // A cell can have several columns, and has at least one once read_titles has succeeded;
  // titles[n][0] relies on that.
  std::vector<std::vector<const agro_column*>> titles;  // by cell
  const char* lacking = nullptr;                        // a column that new records need
};

// Spreadsheets write empty cells behind the last column.
void drop_empty_cells(std::vector<std::string>& cells, std::size_t behind) {
  while (cells.size() > behind && cells.back().empty()) cells.pop_back();
}

void file_import::read_titles(const csv_row& row) {
  for (const std::string& title : row.cells) {
    std::vector<const agro_column*>& all = titles.emplace_back();
    // No stop at the first match: names_code belongs to two columns.
    for (const agro_column& c : file.columns)
      if (get::same_text(c.title, title)) all.push_back(&c);
    if (all.empty()) fail("there is no column \"" + title + "\"");
  }
  const char* id = file.columns[0].title;
  if (std::ranges::none_of(titles, [&](const auto& t) { return t[0]->title == id; }))
    fail(std::string("the column \"") + id + "\" lacks");
  // A missing column of this kind is only noted here: without "divisor", chem.csv can still change
  // known chemicals, and parse refuses just the lines with a new ID. Lists of figures are passed
  // over, as they may be empty.
  for (const agro_column& c : file.columns)
    if (c.above_zero && c.kind != is::figures &&
        std::ranges::none_of(titles, [&](const auto& t) { return std::ranges::find(t, &c) != t.end(); }))
      lacking = c.title;
}

parsed_cell file_import::parse(const agro_column& column, const std::string& cell) {
  parsed_cell parsed{&column};
  const std::vector<std::string> parts = cell.empty() ? std::vector<std::string>{} : get::split(cell, '|');
  std::int64_t last = 0;
  switch (column.kind) {
    case is::words:
      for (const std::string& part : parts) parsed.texts.push_back(plain_words(trimmed(part)));
      break;
    case is::figures:
      for (const std::string& part : parts) {
        const std::int64_t figure = figure_of(trimmed(part), column.decimals);
        if (column.above_zero && !figure) fail(std::string("0 is no ") + column.title);
        // The test begins after the first figure above 0: 0|0|5 passes, 5|5 and 5|0 fail.
        if (column.ascending && figure <= last && last) fail(std::string(column.title) + " must ascend");
        parsed.texts.push_back(std::to_string(last = figure));
      }
      break;
    case is::figure:
      if (!cell.empty()) parsed.number = figure_of(cell, column.decimals);
      if (column.above_zero && !parsed.number) fail(std::string(column.title) + " must be above 0");
      // The limit follows from the field's width in bytes, less the bit of the sign: two signed
      // bytes hold up to 32767, unsigned ones 65535. It is the scaled number that must fit: with 2
      // decimals, 327.67 is the most for the former.
      if (parsed.number >= 1ll << (8 * column.place.width - column.place.is_signed))
        fail(cell + " is too large");
      break;
    case is::day:
      if (!cell.empty()) parsed.number = day_of(cell);
      break;
    case is::bits:
      if (!cell.empty()) parsed.number = bits_of(cell, column.flags);
      break;
    case is::links:
      for (const std::string& part : parts) {
        const mlDMA found = known.find(column.table, trimmed(part));
        if (!found) fail("unknown " + std::string(column.table) + " " + part);
        parsed.links.push_back(found);
      }
      if (column.above_zero && parsed.links.empty()) fail(std::string(column.title) + " lacks");
      break;
  }
  return parsed;
}

// What a conversion counts in depends on the chemical's class.
int decimals_of_conversion(const std::string& unit_class) {
  // So 1.5 is stored as 150 for LIQ and EC, and as 15000 for other classes.
  return get::same_text(unit_class, "LIQ") || get::same_text(unit_class, "EC") ? 2 : 4;
}

parsed_line file_import::parse(csv_row& row) {
  parsed_line line{.line = row.line};
  if (!row.whole) fail("a quotation mark isn't closed");
  // With three titles, a line of two cells gets an empty third, and one of five passes only if the
  // last two are empty. An empty cell still overwrites its field, while a field whose column the
  // file lacks is left alone.
  drop_empty_cells(row.cells, titles.size());
  if (row.cells.size() > titles.size()) fail("there are more columns than titles");
  row.cells.resize(titles.size());
  std::optional<std::string> unit_class;  // a file without that column leaves it as it is
  // A pass of its own, before the cells are parsed: the class decides how the conversion is read,
  // and may stand in a later column.
  for (std::size_t n = 0; n < row.cells.size(); ++n) {
    if (get::same_text(titles[n][0]->title, "class")) unit_class = row.cells[n];
    if (titles[n][0] == file.columns.data()) line.id = row.cells[n];
  }
  // Without a class column, the class stored under this ID decides, as it will stay.
  if (has_groups() && !unit_class)
    unit_class =
        text_in(record_ptr(rcred(db, known.find(file.table, line.id))).get(), chem::text::unit_class);
  for (std::size_t n = 0; n < row.cells.size(); ++n)
    for (const agro_column* column : titles[n]) {
      // The chemical named may come on a later line and have no address yet, so its ID is kept as
      // text until put_groups. `kind` is tested too, as texts have field numbers of their own.
      if (has_groups() && column->field == chem::value::group && column->kind == is::links) {
        line.group = row.cells[n];
        continue;
      }
      agro_column c = *column;
      if (c.place.field == chem::fixed::conversion.field && has_groups())
        c.decimals = decimals_of_conversion(*unit_class);
      line.cells.push_back(parse(c, row.cells[n]));
      // parse has set this to the address of `c`, which ends with this turn of the loop; the cell
      // must point to the table, which stays.
      line.cells.back().column = column;
    }
  constexpr std::size_t longest_id = 20;
  if (line.id.empty()) fail("there is no ID");
  if (line.id.size() > longest_id) fail(line.id + " is longer than 20 characters");
  if (lacking && !known.find(file.table, line.id)) fail(line.id + " is new, and has no " + lacking);
  return line;
}

void put_cell(record_buffer* r, const parsed_cell& cell) {
  const agro_column& column = *cell.column;
  // Only figure, day and bits have a place with a width; the rest are lists.
  if (column.place.width) return put_fixed_int(r, column.place, cell.number);
  if (column.kind == is::links) {
    // Entries count from 1; this write to 0 comes before them, and is the only one when the cell
    // was empty.
    occ_put_value(r, column.field, 0, 0);
    for (std::size_t n = 0; n < cell.links.size(); ++n)
      occ_put_value(r, column.field, static_cast<int>(n) + 1, cell.links[n]);
    return;
  }
  occ_put_text(r, column.field, 0, "");
  for (std::size_t n = 0; n < cell.texts.size(); ++n)
    occ_put_text2(r, column.field, static_cast<int>(n) + 1, cell.texts[n].c_str());
}

// A known ID keeps its record: recommendations name it by its address.
bool file_import::write_all(const std::vector<parsed_line>& lines, int& written) {
  const int table = dadfil(db, file.table);
  written = 0;
  known_records own(db);
  for (const parsed_line& line : lines) {
    // Looked up at the time of writing, with cursors of its own, so that an ID that comes twice in
    // the file can find the record that its first line made, and change that.
    const mlDMA address = own.find(file.table, line.id);
    record_ptr r(address ? rcredlf(db, address, table) : rcalc(db, table));
    // A second reading stays as it was, to compare with: a line that changes nothing is neither
    // written nor counted.
    const record_ptr before(address ? rcredf(db, address, table) : nullptr);
    if (!r) return false;
    for (const parsed_cell& cell : line.cells) put_cell(r.get(), cell);
    if (before && !rccmp(before.get(), r.get())) continue;
    // False anywhere here undoes the whole file: run calls this within all_or_nothing.
    if (!rcwrtd(db, r)) return false;
    ++written;
  }
  // Groups come last, when each chemical of the file has its address. What they change isn't added
  // to `written`.
  return !has_groups() || put_groups(lines);
}

// A chemical without a group is one of its own: else all of them would count together in a season.
bool file_import::put_groups(const std::vector<parsed_line>& lines) {
  const bool told =
      std::ranges::any_of(titles, [](const auto& t) { return t[0]->title == std::string_view("group"); });
  const int table = dadfil(db, file.table);
  known_records own(db);
  for (const parsed_line& line : lines) {
    const mlDMA address = own.find(chem::table, line.id);
    // With A in group B this is B's address; with no group named, A's own.
    const mlDMA group = line.group.empty() ? address : own.find(chem::table, line.group);
    const mlDMA stored = occ_value(record_ptr(rcred(db, address)).get(), chem::value::group, 1);
    // Skipped when right already, or when the file has no group column and the record has a group:
    // that one stays. With the column, an empty cell puts the chemical back into its own.
    if (stored == group || (stored && !told)) continue;
    record_ptr r(rcredlf(db, address, table));
    occ_put_value(r.get(), chem::value::group, 1, group);
    if (!rcwrtd(db, r)) return false;
  }
  return true;
}

// None when the titles aren't sound: nothing is known of the cells then.
std::vector<parsed_line> file_import::read_lines(std::istream& in) {
  std::vector<parsed_line> lines;
  csv_row row;
  if (!read_csv_row(in, row)) return lines;
  try {
    drop_empty_cells(row.cells, 0);
    read_titles(row);
  } catch (const bad_line& bad) {
    fault(row.line, bad.why);
    return lines;
  }
  constexpr int lines_a_look = 1000;
  while (read_csv_row(in, row)) {
    try {
      lines.push_back(parse(row));
    } catch (const bad_line& bad) {
      fault(row.line, bad.why);
      continue;
    }
    // Progress shows at each 1000 lines kept. Refused ones have gone on above, else they would
    // show the same count again.
    if (lines.size() % lines_a_look) continue;
    show_message(message::plain,
                 ("Reading " + std::string(file.called) + ": " + std::to_string(lines.size())).c_str(), 0, 0,
                 "", "");
  }
  return lines;
}

int file_import::run() {
  std::ifstream in(host_path((folder + file.name).c_str()), std::ios::binary);
  // A file that isn't there is no fault: the firm may provide only some of them.
  if (!in) return 0;
  std::vector<parsed_line> lines = read_lines(in);
  std::set<std::string> ids;
  // Group names are tested only now, when all lines are known, since a line may name a later one.
  // These are the IDs of the accepted lines; a group may also be stored from before. Capitals make
  // A1 and a1 the same.
  for (const parsed_line& line : lines) ids.insert(in_capitals(line.id));
  std::erase_if(lines, [&](const parsed_line& line) {
    if (line.group.empty() || ids.contains(in_capitals(line.group)) || known.find(chem::table, line.group))
      return false;
    fault(line.line, "unknown chem " + line.group);
    return true;
  });
  int written = 0;
  if (!all_or_nothing(db, [&] { return write_all(lines, written); })) {
    faults.push_back("agro/" + std::string(file.name) + " can't be stored: nothing of it was changed");
    // `written` may have counted records before the failure, so it can't be the answer.
    return 0;
  }
  return written;
}

// Of many lines a message has room for the first; whoever mends them needs them all.
void tell_faults(const std::vector<std::string>& faults, const std::string& folder) {
  constexpr std::size_t most = 10;
  const std::string list = folder + "left out.txt";
  // Before the return below: an import with ten faults or fewer, or none, removes the list of an
  // earlier one, which would mislead.
  if (faults.size() <= most) disk_remove(list.c_str());
  if (faults.empty()) return;
  std::string text = "These lines were left out:\n";
  for (std::size_t n = 0; n < std::min(faults.size(), most); ++n) text += "\n" + plain_words(faults[n]);
  // With 13 faults, ten are shown, then "... and 3 more"; the list holds all 13. It is named only
  // if it could be written.
  if (faults.size() > most) {
    text += "\n... and " + std::to_string(faults.size() - most) + " more";
    std::string all;
    for (const std::string& fault : faults) all += fault + "\r\n";
    if (write_whole(list, to_utf8(all))) text += ". All are in\n" + with_backslashes(list);
  }
  show_alert(alert::warning, text.c_str());
}

std::string data_folder() {
  // Ends with '/', as file names are put right behind it. The path is turned from UTF-8 into the
  // program's own letters; import_and_tell turns it back for the file system.
  return from_utf8(host_path(company_folder(current_database()).c_str())) + "agro/";
}

}

int import_agrodata(int database, const std::string& folder) {
  std::vector<std::string> faults;
  int written = 0;
  // Each file is stored before the next is read, and has look-ups of its own, so that labels find
  // the plants that have just come. One that fails doesn't stop those behind it.
  for (const agro_file& file : files) written += file_import(database, file, folder, faults).run();
  unhelp();
  tell_faults(faults, folder);
  return written;
}

// What the menu offers: the folder "agro" beside the company.
static int import_and_tell() {
  if (!user_has_module(area::administrator)) return 0;
  const std::string folder = data_folder();
  if (!std::filesystem::is_directory(to_utf8(folder))) {
    show_alert(alert::plain, ("There is no folder\n" + folder + "\nwith agronomy data").c_str());
    return 0;
  }
  // The faults have been shown by the time this returns; the count comes in a second message.
  const int written = import_agrodata(current_database(), folder);
  const std::string what = written ? std::to_string(written) + " records were written" : "Nothing new came";
  show_alert(alert::plain, (what + " from\n" + folder).c_str());
  return 0;
}

extern "C" const module_table* agrodata_exports() {
  // Static, since the caller gets a pointer and the table points on to the exports.
  static constexpr module_export exports[] = {{1, "import_agrodata", import_and_tell}};
  static constexpr module_table table{"agrodata", exports, std::size(exports)};
  return &table;
}
