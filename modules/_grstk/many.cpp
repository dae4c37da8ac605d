/*
 * Lets a user select varieties, lists them on the screen, sorts the list by its headings and
 * writes changes back to the records. The typed terms become a `variety_selection`, whose `has`
 * tests a record; the listing walks the number index and shows what its caller's test takes. The
 * rows then live in the screen's columns alone: the first column also carries each row's record
 * address, and sorting reads everything back from there. So the texts and addresses must always be
 * put in the same order, or a change would reach another variety than the one shown.
 */
#include "many.h"

#include "alerts/alerts.h"
#include "alerts/choices.h"
#include "alerts/texts.h"
#include "dataset/dataset.h"
#include "get/common.h"
#include "grkit/packages.h"
#include "grstk.h"
#include "keyin/keyin.h"
#include "masters/masters.h"
#include "rightskit/rightskit.h"
#include "screen/mouse.h"
#include "tables/variety.h"

// Selecting ------------------------------------------------------------------------------------------------

static std::vector<std::string> split(std::string text, std::string_view between, std::size_t most) {
  // Gives at least one part, and the last takes all that is left once `most` is reached: A,B,C
  // with most 2 gives A and B,C. Callers that want no limit pass the length plus one, which no
  // text can exceed.
  std::vector<std::string> parts;
  for (std::size_t at; parts.size() + 1 < most && (at = text.find(between)) != text.npos;
       text.erase(0, at + between.size()))
    parts.push_back(text.substr(0, at));
  parts.push_back(text);
  return parts;
}

// Comma and OR mean the same, and AND binds tighter: WHEAT AND HARD,OATS gives {WHEAT, HARD} and
// {OATS}. The separators are sought in capitals, so the text must be in capitals before it comes
// here.
variety_selection::any_of variety_selection::read(const std::string& text) {
  constexpr std::size_t most = 20;
  any_of terms;
  for (const std::string& list : split(text, " OR ", text.size() + 1))
    for (const std::string& term : split(list, ",", text.size() + 1)) {
      // Empty terms are skipped, and those after the twentieth are ignored.
      if (trimmed(term).empty() || terms.size() == most) continue;
      all_of parts;
      for (const std::string& part : split(trimmed(term), " AND ", most)) parts.push_back(trimmed(part));
      terms.push_back(parts);
    }
  return terms;
}

variety_selection::variety_selection() {
  const auto typed = [](const char* label) {
    std::string text = labelled(label).text();
    text_upper(text.data());
    return text;
  };
  words = read(typed("DESCR"));
  classes = read(typed("CLASSES"));
  traits = read(typed("TRAITS"));
  package = norm_package(typed("PKG"));
}

// No terms means no restriction. Otherwise one term must have all its parts right, where a leading
// ! or # turns a part round: for !HARD, a text without HARD gives false != true, which fits.
template <class Terms, class Test>
static bool fits_one(const Terms& terms, const Test& is_there) {
  if (terms.empty()) return true;
  return std::ranges::any_of(terms, [&](const auto& parts) {
    return std::ranges::all_of(parts, [&](const std::string& part) {
      const bool negated = part.starts_with('!') || part.starts_with('#');
      return is_there(negated ? part.substr(1) : part) != negated;
    });
  });
}

static std::string all_lines(const record_buffer* r, std::initializer_list<int> fields) {
  std::string all;
  // The blank after each line keeps the end of one from forming a word with the start of the next.
  for (const int field : fields)
    for (const std::string& line : lines_of(r, field)) all += line + ' ';
  text_upper(all.data());
  return all;
}

bool variety_selection::has(const record_buffer* r) const {
  using columns = variety::text;
  if (!package.empty() && norm_package(text_in(r, columns::second_package)) != package) return false;
  // The test keeps a reference to the text, so it needs a string that outlives it, such as the two
  // named ones below.
  const auto is_in = [](const std::string& text) {
    return [&text](const std::string& part) { return text.find(part) != text.npos; };
  };
  // The texts are gathered only if there are terms to look for, as this runs for each variety in
  // the index. Words and traits are found anywhere in the text, so HARD also finds SHARD; classes
  // have to match a whole item of the list.
  const std::string described =
                        words.empty()
                            ? ""
                            : all_lines(r, {columns::number, columns::category, columns::specie,
                                            columns::variety_name, columns::pn, columns::xn, columns::bn}),
                    its_traits = traits.empty() ? "" : all_lines(r, {columns::trait});
  const char* const its_classes = occ_text(r, columns::classes, 1);
  return fits_one(words, is_in(described)) && fits_one(traits, is_in(its_traits)) &&
         fits_one(classes,
                  [&](const std::string& code) { return list_shares_item(its_classes, code.c_str()) != 0; });
}

// With its category, unless the company leaves that out.
static std::string specie_of(const record_buffer* r) {
  const bool left_out = get::setting_begins("SHOWCATEGORY", 'N');
  const std::string category = left_out ? "" : text_in(r, variety::text::category),
                    specie = text_in(r, variety::text::specie);
  // Without a category there must be no stray comma or blank. With GRAIN and WHEAT the result is
  // GRAIN WHEAT, or WHEAT, GRAIN if the category goes last.
  if (category.empty()) return specie;
  return setting_is_on("CATEGORYLAST") ? specie + ", " + category : category + " " + specie;
}

// False: it can't be had. What isn't changed isn't written.
static bool change_variety(int db, mlDMA address, const std::function<bool(record_buffer*)>& change) {
  record_ptr r(rcredlf(db, address, get_global_record()->tables[T_ITEM][db].number));
  return r && (!change(r.get()) || rcwrtd(db, r));
}

// `change` gets the record and its screen line, counted from 1, and returns whether it altered
// anything. It can run twice for one line, first in a batch and again alone, so it must give the
// same result when repeated and not count or add up outside the record.
void change_varieties(field records, const std::function<bool(record_buffer*, int line)>& change) {
  constexpr int at_once = 100;
  const int db = current_database();
  std::vector<mlDMA> all;
  for (int n = 1, count = occ_count_values(0, records); n <= count; ++n) all.push_back(records.link(n));
  const auto write = [&](int from, int to) {
    return all_or_nothing(db, [&] {
      // Lines without a record are passed over and don't make the batch fail.
      for (int n = from; n < to; ++n)
        if (all[n] && !change_variety(db, all[n], [&](record_buffer* r) { return change(r, n + 1); }))
          return false;
      return true;
    });
  };
  const int count = static_cast<int>(all.size());
  std::string refused;
  // 250 lines go as 0 to 99, 100 to 199 and 200 to 249. If a batch fails, each of its lines is
  // tried alone, so that one record that can't be had doesn't hold back the others.
  for (int from = 0; from < count; from += at_once) {
    const int to = std::min(from + at_once, count);
    if (write(from, to)) continue;
    for (int n = from; n < to; ++n)
      if (!write(n, n + 1)) refused += (refused.empty() ? "" : ", ") + records.text(n + 1);
  }
  if (refused.empty()) return;
  show_alert(alert::plain,
             with_backslashes("These couldn't be written and stay as they were: " + refused).c_str());
}

// The list -------------------------------------------------------------------------------------------------

static void put_records(field first, const std::vector<mlDMA>& records) {
  int line = 0;
  for (const mlDMA record : records) occ_put_value(0, first, ++line, record);
}

static void clear_list(std::span<const char* const> columns) {
  for (const char* label : columns) {
    occ_put_text(0, labelled(label), 0, "");
    put_topline(labelled(label), 1);
  }
  // The first column has addresses besides its texts, and these have to go as well.
  occ_put_value(0, labelled(columns[0]), 0, 0);
}

int find_anew(std::span<const char* const> columns) {
  clear_list(columns);
  for (const char* label : {"DESCR", "CLASSES", "TRAITS"}) labelled(label).put("");
  // The rows with the unsaved changes are gone, so there is nothing left to warn about.
  many().changed = false;
  labelled("DESCR").go();
  return 0;
}

// The first three columns are filled here and those after them by `further`, which must not return
// more cells than there are columns left, since `texts` has one entry per column.
void list_varieties(std::span<const char* const> columns,
                    const std::function<bool(const record_buffer*)>& takes,
                    const std::function<std::vector<std::string>(const record_buffer*)>& further) {
  const int db = current_database();
  const index_handle by_number = get_global_record()->tables[T_ITEM][db].index[variety::index::number];
  std::vector<mlDMA> records;
  std::vector<card_lines> texts(columns.size());
  // An earlier key press would otherwise end the search at once. If the user breaks it off, what
  // was found so far is listed.
  reset_ctrlc();
  index_cursor all(db, by_number);
  for (mlDMA at = by_number ? all.all().first() : 0; at && !ctrlc(); at = all.next()) {
    const record_ptr r(rcred(db, at));
    if (!r || !takes(r.get())) continue;
    records.push_back(at);
    card_lines cells = {text_in(r.get(), variety::text::number), specie_of(r.get()),
                        text_in(r.get(), variety::text::variety_name)};
    if (further) std::ranges::copy(further(r.get()), std::back_inserter(cells));
    for (std::size_t n = 0; n < cells.size(); ++n) texts[n].push_back(cells[n]);
  }
  clear_list(columns);
  for (std::size_t n = 0; n < columns.size(); ++n) put_lines(0, labelled(columns[n]), texts[n]);
  put_records(labelled(columns[0]), records);
  if (records.empty()) show_alert(alert::plain, "No variety fits.");
}

namespace {

struct list_row {
  mlDMA record;
  std::vector<std::string> cells;
};

// Turns the columns into rows. The addresses in the first column decide how many there are.
std::vector<list_row> rows_on_screen(std::span<const char* const> columns) {
  const int lines = occ_count_values(0, labelled(columns[0]));
  std::vector<list_row> rows(static_cast<std::size_t>(lines));
  for (int n = 0; n < lines; ++n) rows[n].record = labelled(columns[0]).link(n + 1);
  for (const char* label : columns) {
    card_lines texts = lines_of(0, labelled(label));
    // A column with fewer lines is filled up with empty texts, so that each row has a cell for
    // every column.
    texts.resize(rows.size());
    for (std::size_t n = 0; n < rows.size(); ++n) rows[n].cells.push_back(texts[n]);
  }
  return rows;
}

int compare(const std::string& a, const std::string& b, bool numeric) {
  if (!numeric) return -text_compare_nocase(a.c_str(), b.c_str());
  const double first = num_text_to_double(a.c_str()), second = num_text_to_double(b.c_str());
  return (first > second) - (first < second);
}

// Decided for the whole column, because comparing some pairs as numbers and others as text would
// give no consistent order. Empty cells pass; a single letter or comma makes the column text.
bool is_numeric(const std::vector<list_row>& rows, std::size_t column) {
  return std::ranges::all_of(rows, [column](const list_row& r) {
    return r.cells[column].find_first_not_of("0123456789.-") == std::string::npos;
  });
}

}

// False means that the click wasn't on one of these headings and nothing was touched. `order.by`
// holds up to three columns, the most important first, counted from 1 so that the sign can hold
// the direction and 0 can mean none.
bool sort_by_heading(std::span<const char* const> columns, list_order& order) {
  PWS* task = current_pws();
  if (task->hot_area != hot_area::heading) return false;
  const auto clicked =
      std::ranges::find_if(columns, [&](const char* label) { return find_label(label) == task->hot_prompt; });
  if (clicked == columns.end()) return false;
  const int column = static_cast<int>(clicked - columns.begin()) + 1;
  // The same heading again turns the direction. Another one goes to the front and the rest move
  // back, without naming a column twice: from 2,1,3 a click on 3 gives 3,2,1, and a click on 1
  // gives 1,2,3.
  if (std::abs(order.by[0]) == column)
    order.by[0] = -order.by[0];
  else
    order = {{column, order.by[0], std::abs(order.by[1]) == column ? order.by[2] : order.by[1]}};

  std::vector<list_row> rows = rows_on_screen(columns);
  std::array<bool, 3> numeric{};
  for (std::size_t n = 0; n < numeric.size() && order.by[n]; ++n)
    numeric[n] = is_numeric(rows, static_cast<std::size_t>(std::abs(order.by[n]) - 1));
  std::ranges::stable_sort(rows, [&](const list_row& a, const list_row& b) {
    for (std::size_t n = 0; n < numeric.size() && order.by[n]; ++n) {
      const auto at = static_cast<std::size_t>(std::abs(order.by[n]) - 1);
      // Equal cells leave it to the next column. If all are equal the answer is false, as the sort
      // requires, and the rows keep their order.
      if (const int differs = compare(a.cells[at], b.cells[at], numeric[n]))
        return (differs < 0) == (order.by[n] > 0);
    }
    return false;
  });
  std::vector<mlDMA> records;
  for (const list_row& r : rows) records.push_back(r.record);
  for (std::size_t n = 0; n < columns.size(); ++n) {
    card_lines texts;
    for (list_row& r : rows) texts.push_back(std::move(r.cells[n]));
    put_lines(0, labelled(columns[n]), texts);
  }
  // The addresses follow their rows; without this, later changes would be written to the wrong
  // varieties.
  put_records(labelled(columns[0]), records);
  task->select_on_entry = true;  // another text stands at the cursor: what is typed replaces it
  return true;
}

// Asks only if something was changed, and only the answer 1 lets the user go.
bool may_leave_list(bool changed) {
  return !changed || ask_yes_no(message::caution | message::loses_work, "Screen changed - quit anyway") == 1;
}
