// Cards are read from records, and what has changed on them is written back.
#include <stdexcept>
#include "bookkit/bookkit.h"
#include "get/get.h"
#include "links.h"
#include "pws.h"
#include "tables/ar.h"
#include "tables/ee.h"
#include "tables/emp.h"
#include "tables/gl.h"
#include "tables/name.h"
#include "textops/textops.h"

// Turns records into cards of text fields and back, as the fields of each master_kind say.
// read_card fills a card through read_field. file_card checks the key and runs file_locked inside
// all_or_nothing: there the record is read again under lock, compared with what others have filed,
// changed through write_field, settled and written. A card_result whose address is 0 means that
// the filing failed, with or without a reason to show. with_changes_of_both merges two stations'
// changes, lists line by line. Throughout, a card's fields must stand in the order of its kind's
// fields.
static card_lines trimmed(card_lines lines) {
  while (!lines.empty() && lines.back().empty()) lines.pop_back();
  return lines;
}

card_lines lines_of(record_handle r, int field) {
  // Occurrences count from 1. Empty lines within the list keep their places and only those at its
  // end go: "a", "", "b", "" comes back as three lines.
  card_lines lines;
  for (int n = 1, count = occ_count(r, field); n <= count; ++n) lines.push_back(text_in(r, field, n));
  return trimmed(lines);
}

// Joins the lines with the byte FF between them and writes the field whole, as occurrence 0, so
// former lines beyond the new end go too. Lines "a", "" and "b" become a FF FF b. The first line
// is told by its address, as its text may occur again further down.
void put_lines(record_handle r, int field, const card_lines& lines) {
  std::string all;
  for (const std::string& line : lines) all += (&line == lines.data() ? "" : "\xFF") + line;
  occ_put_text(r, field, 0, all.c_str());
}

// Finds the position of the label in the kind and gives the field at the same position of the
// card, as a reference that callers can change. A label that the kind doesn't have throws.
card_lines& card::operator[](std::string_view label) {
  for (std::size_t n = 0; n < fields.size(); ++n)
    if (label == kind->fields[n].label) return fields[n];
  throw std::out_of_range(std::string(kind->screen) + " has no field " + std::string(label));
}

namespace {

// Reading ---------------------------------------------------------------------------------------------------

struct value_place {
  int field = 0, item = 0;  // field 0: none
};

// Where one part of an account is stored. Without columns, the parts lie side by side, either in
// fields that follow each other or in items of one field, and parts from f.parts on have no place.
// With columns, `line` counts from 1 and picks the item.
value_place place_of_part(const master_field& f, int part, int line) {
  if (!f.columns && part >= f.parts) return {};
  if (!f.columns) return f.across ? value_place{f.field + part, f.item} : value_place{f.field, f.item + part};
  const account_columns& c = *f.columns;
  const bool pairs = !c.first_centre;
  if (pairs && part < 2) return {c.account, 2 * line - 1 + part};
  const int fields[composite_account::parts] = {c.account,    c.first_centre, c.centres[0],
                                                c.centres[1], c.centres[2],   c.job};
  return {fields[part], line};
}

// Gathers the parts from wherever place_of_part finds them and has dspaccount make one text of
// them. put_account goes the same way back.
std::string account_text(const record_buffer* r, const master_field& f, int line) {
  composite_account account;
  for (int part = 0; part < account.parts; ++part)
    if (const value_place at = place_of_part(f, part, line); at.field)
      account[part] = occ_value(r, at.field, at.item);
  char text[130];
  return dspaccount(&account, text, sizeof text);
}

int count_accounts(const record_buffer* r, const master_field& f) {
  if (!f.columns) return 1;
  const int values = occ_count_values(r, f.columns->account);
  // In pairs, the last centre may be absent, so the half is rounded up: 5 values are 3 lines.
  return f.columns->first_centre ? values : (values + 1) / 2;
}

card_lines account_texts(const record_buffer* r, const master_field& f) {
  card_lines texts;
  for (int line = 1, count = count_accounts(r, f); line <= count; ++line)
    texts.push_back(account_text(r, f, line));
  return texts;
}

// A link that stands alone gives one text, even for no link. In a list, each value gives a line,
// so the numbers stay level with the other columns.
card_lines linked_numbers(int db, const record_buffer* r, const master_field& f) {
  if (!f.lines) return {text_of_link(db, f.target, occ_value(r, f.field, f.item))};
  card_lines numbers;
  for (int n = 1, count = occ_count_values(r, f.field); n <= count; ++n)
    numbers.push_back(text_of_link(db, f.target, occ_value(r, f.field, n)));
  return numbers;
}

// The field holds addresses of documents; each document is read, without a lock, for its number.
card_lines document_numbers(int db, const record_buffer* r, int field) {
  card_lines numbers;
  for (int n = 1, count = occ_count_values(r, field); n <= count; ++n)
    numbers.push_back(text_in(record_ptr(rcred(db, occ_value(r, field, n))).get(), number_field));
  return numbers;
}

// Each letter has a bit of its own, in the order of the letters: with bits 4 and the letters
// "ABC", A is 4, B is 8 and C is 16.
std::int64_t bit_of_letter(const master_field& f, std::size_t n) { return f.bits << n; }

}

card_lines read_field(int db, const record_buffer* r, const master_field& f) {
  // Stays 0 for a field that has no fixed place. Numbers and days of 0 are shown as empty, so an
  // emptied field and a zero look the same on a card.
  const std::int64_t fixed = f.place.field ? fixed_int(r, f.place) : 0;
  char date[9] = "";
  switch (f.form) {
    case master_field::text: return f.lines ? lines_of(r, f.field) : card_lines{text_in(r, f.field, f.item)};
    case master_field::number: return {fixed ? std::to_string(fixed) : ""};
    case master_field::day: return {fixed ? date_day_to_mmddyyyy(fixed, date) : ""};
    // A mark may consist of several bits and is set only when all of them are.
    case master_field::mark: return {(fixed & f.bits) == f.bits ? "Y" : ""};
    case master_field::letter:
      // Should more than one of the bits be set, the first letter wins; put_letter leaves one at
      // most.
      for (std::size_t n = 0; f.letters[n]; ++n)
        if (fixed & bit_of_letter(f, n)) return {{f.letters[n]}};
      return {};
    case master_field::code: return {list_shares_item(occ_text(r, f.field, 1), f.letters) ? "Y" : ""};
    case master_field::link: return linked_numbers(db, r, f);
    case master_field::documents: return document_numbers(db, r, f.field);
    case master_field::account: return account_texts(r, f);
    case master_field::derived: return f.read(db, r);
  }
  return {};
}

namespace {

// Writing ---------------------------------------------------------------------------------------------------

// At occurrence 1, since 0 would remove the values behind it too.
void put_value(record_buffer* r, int field, int item, mlDMA value) {
  // A value that is there already isn't written again.
  if (occ_value(r, field, item) != value) occ_put_value(r, field, item, value);
}

card_result put_account(record_buffer* r, const master_field& f, int line, const std::string& text) {
  // The text is parsed and shown again, and must come out the same but for upper and lower case.
  // Otherwise defaccount has understood something else than what was typed, and the line is
  // refused.
  composite_account account{};
  defaccount(text.c_str(), &account);
  char found[130];
  dspaccount(&account, found, sizeof found);
  if (text_compare_nocase(found, text.c_str()))
    return refusal("There is no account " + text + ".", f.label, line);
  if (fixed_int(record_ptr(rcred(0, account.account)).get(), gl::fixed::flags) & gl::flags::not_postable)
    return refusal("This account is non-postable", f.label, line);
  // All parts are checked before the first one is written, so a part that has no place here is
  // refused instead of being dropped silently.
  for (int part = 0; part < account.parts; ++part)
    if (account[part] && !place_of_part(f, part, line).field)
      return refusal("This account can have one profit center, and no job.", f.label, line);
  // Parts of 0 are written too, or a centre of the former account would stay behind the new one.
  for (int part = 0; part < account.parts; ++part)
    if (const value_place at = place_of_part(f, part, line); at.field)
      put_value(r, at.field, at.item, account[part]);
  return {};
}

card_result put_accounts(record_buffer* r, const master_field& f, const card_lines& texts) {
  const int count = std::max<int>(count_accounts(r, f), texts.size());
  card_result put;
  for (int line = 1; line <= count && put.why.empty(); ++line)
    put = put_account(r, f, line, line <= std::ssize(texts) ? texts[line - 1] : "");
  return put;
}

// A line of a list keeps its place when it's empty; of links that stand alone none is left behind a gap.
card_result put_links(int db, record_buffer* r, const master_field& f, const card_lines& numbers) {
  // A list is emptied and built anew, so that nothing remains of a longer one. When a number is
  // refused after that, the caller gives up the buffer.
  if (f.lines) occ_put_value(r, f.field, 0, 0);
  int item = f.item;
  // A link that stands alone goes through the loop once even without a text, and so is set to 0.
  for (std::size_t n = 0; n < std::max<std::size_t>(numbers.size(), !f.lines); ++n) {
    const std::string number = n < numbers.size() ? numbers[n] : "";
    const mlDMA found = find_master(db, *master_kind_of(f.target), number);
    if (!number.empty() && !found) return refusal(number + " isn't on file.", f.label, n + 1);
    // `item` moves on only when something is written: "A", "", "B" fills two items next to each
    // other here, but three, with 0 in the middle, when the field is a column of a list.
    if (!found && f.lines && !f.list) continue;
    put_value(r, f.field, item++, found);
  }
  return {};
}

card_result put_number(record_buffer* r, const master_field& f, const std::string& text) {
  const std::int64_t wanted =
      f.form == master_field::day ? date_text_to_day(text.c_str()) : num_text_to_long(text.c_str());
  // An empty text clears the day; any other text that gives 0 is no date.
  if (f.form == master_field::day && !text.empty() && !wanted) return refusal("This is no date.", f.label);
  put_fixed_int(r, f.place, wanted);
  // What was stored is read back, as a place too narrow for the number gives another one.
  return fixed_int(r, f.place) == wanted ? card_result{} : refusal("This number is too large.", f.label);
}

card_result put_letter(record_buffer* r, const master_field& f, const std::string& letter) {
  std::int64_t bits = fixed_int(r, f.place);
  const std::string_view letters = f.letters;
  // The bits of all the letters are cleared first, since one letter replaces another; other bits
  // at this place stay as they were. Changing A to C, with the bits 4, 8 and 16, clears all three
  // and sets 16.
  for (std::size_t n = 0; n < letters.size(); ++n) bits &= ~bit_of_letter(f, n);
  const std::size_t chosen = letter.size() == 1 ? letters.find(letter[0]) : letters.npos;
  if (chosen != letters.npos) bits |= bit_of_letter(f, chosen);
  put_fixed_int(r, f.place, bits);
  if (letter.empty() || chosen != letters.npos) return {};
  return refusal(std::string("Please choose one of the letters ") + f.letters + ".", f.label);
}

void put_code(record_buffer* r, const master_field& f, bool on) {
  // The field is a list of codes that several marks can share, so only this mark's own items are
  // added or removed.
  char codes[200];
  text_copy_max(codes, occ_text(r, f.field, 1), sizeof codes - 1);
  if (on)
    list_add_item(codes, sizeof codes - 1, f.letters);
  else
    list_remove_items(codes, f.letters);
  occ_put_text2(r, f.field, 1, codes);
}

card_result write_field(int db, record_buffer* r, const master_field& f, const card_lines& lines) {
  // An emptied field arrives as an empty list, as file_locked trims it; `first` is then "", which
  // clears what was stored.
  const std::string first = lines.empty() ? "" : lines[0];
  switch (f.form) {
    case master_field::text:
      if (f.lines)
        put_lines(r, f.field, lines);
      else
        occ_put_text2(r, f.field, f.item, first.c_str());
      break;
    case master_field::number:
    case master_field::day: return put_number(r, f, first);
    case master_field::mark: {
      // Other marks can share this place, so their bits are kept. Anything but "Y" takes the mark
      // off.
      const std::int64_t others = fixed_int(r, f.place) & ~f.bits;
      put_fixed_int(r, f.place, first == "Y" ? others | f.bits : others);
      break;
    }
    case master_field::letter: return put_letter(r, f, first);
    case master_field::code: put_code(r, f, first == "Y"); break;
    case master_field::link: return put_links(db, r, f, lines);
    case master_field::account: return put_accounts(r, f, lines);
    case master_field::derived: f.write(r, lines); break;
    // Shown on the card only: the numbers come from the documents and are never written from here.
    case master_field::documents: break;
  }
  return {};
}

bool is_changed(const card& before, const card& now, std::size_t n) {
  // All columns of a list count as changed as soon as one is, so they're written together and
  // their lines stay level. Fields that are only shown never count, nor do empty lines at the end.
  const std::vector<master_field>& fields = now.kind->fields;
  for (std::size_t k = 0; k < fields.size(); ++k)
    if ((k == n || (fields[n].list && fields[k].list == fields[n].list)) && !fields[k].shown &&
        trimmed(before.fields[k]) != trimmed(now.fields[k]))
      return true;
  return false;
}

bool number_is_taken(int db, const master_kind& kind, const record_buffer* record) {
  for (const mlDMA other : records_numbered(db, kind.table, text_in(record, number_field))) {
    // The record itself is found under its number too when it was on file before.
    if (other == head_of(record)->address) continue;
    if (!is_numbered_by_item(kind.table)) return true;
    const record_ptr r(rcred(db, other));
    // In such tables a number may be used again under another item; it's taken only when the item
    // is the same.
    if (occ_value(r.get(), item_link, 1) == occ_value(record, item_link, 1)) return true;
  }
  return false;
}

// The name and its part lead to each other, so a new name is written before its part and after it.
mlDMA write_records(int db, const master_kind& kind, record_ptr record, record_ptr part) {
  // A kind without a part has one record and needs a single write.
  if (!part) return rcwrtd(db, record);
  mlDMA name = address_on_file(record.get());
  if (!name) {
    // The name is written again below, once the part has an address, so its lock must outlast this
    // first write, which only gives it an address of its own.
    current_pws()->raise(flag::keep_locked);
    if (!(name = rcwrt(db, record.get()))) return 0;
  }
  put_value(part.get(), ar::value::name, 1, name);
  const mlDMA written = rcwrtd(db, part);
  if (!written) return 0;
  put_value(record.get(), kind.part_link, 1, written);
  mark_kinds_of_name(record.get());
  return rcwrtd(db, record);
}

// Employees are indexed by a copy of their code, on whichever card it changes.
bool renumber_employee(int db, mlDMA address, const std::string& code) {
  record_ptr employee(rcredl(db, address));
  // With no address there's no employee to renumber, which counts as done. An address that can't
  // be read and locked is a failure.
  if (!employee) return !address;
  occ_put_text2(employee.get(), emp::text::code, 1, code.c_str());
  return rcwrtd(db, employee);
}

card_result refuse_what_others_changed(int db, const card& before, const card& now) {
  // The card is read afresh for this. A new record has no address and so nothing that others could
  // have changed.
  const std::vector<std::size_t> changed =
      changed_by_others(before, now, read_card(db, *now.kind, now.address));
  if (changed.empty()) return {};
  const master_field& f = now.kind->fields[changed[0]];
  return refusal(f.lines ? "Somebody else has changed this list meanwhile. Please open the record again."
                         : "Somebody else has changed this field meanwhile. Please file again.",
                 f.label);
}

card_result file_locked(int db, const card& before, const card& now) {
  const master_kind& kind = *now.kind;
  const int table = table_number(db, kind.table), part_table = table_number(db, kind.part_table);
  record_ptr record(now.address ? rcredlf(db, now.address, table) : rcalc(db, table));
  // When no new buffer can be had, the reason stays empty and only the missing address tells of
  // the failure.
  if (!record) return refusal(now.address ? "Somebody else has deleted it meanwhile." : "");
  // A second copy that isn't changed below: settle, follow and the log need the record as it was.
  // It's null for a new record.
  const record_ptr stored(now.address ? rcred(db, now.address) : nullptr);
  record_ptr part;
  if (kind.part_link) {
    const mlDMA link = occ_value(record.get(), kind.part_link, 1);
    part.reset(link ? rcredlf(db, link, part_table) : rcalc(db, part_table));
    if (!part) return {};
  }
  // This comes after the locks, so nobody can file between the comparison and the write.
  if (card_result others = refuse_what_others_changed(db, before, now); !others.why.empty()) return others;

  // Only changed fields are written, so what another station has filed in other fields is kept. A
  // refusal halfway leaves changes in the buffers alone, and these are dropped.
  for (std::size_t n = 0; n < kind.fields.size(); ++n) {
    const master_field& f = kind.fields[n];
    if (f.shown || !is_changed(before, now, n)) continue;
    card_result put = write_field(db, f.in_part ? part.get() : record.get(), f, trimmed(now.fields[n]));
    if (!put.why.empty()) return put;
  }
  // The kind's own rules see the record and its part with all new fields in them, next to the
  // stored copy.
  if (card_result rules = kind.settle(db, stored.get(), record.get(), part.get()); !rules.why.empty())
    return rules;
  // The new number is in the buffer by now. file_card holds the lock on the table's numbers
  // meanwhile, without which two stations could both find it free.
  if (number_is_taken(db, kind, record.get()))
    return refusal(now.key() + " is on file already.", kind.fields[0].label);
  // On the employee's own card that record is the part, locked above and written by write_records,
  // so it isn't read a second time here.
  if (kind.table == T_NAME && kind.part_link != name::value::employee && before.key() != now.key() &&
      !renumber_employee(db, occ_value(record.get(), name::value::employee, 1), now.key()))
    return {};
  if (stored && before.key() != now.key() && !renumber_in_settings(db, kind.table, before.key(), now.key()))
    return {};
  // Both buffers are given away here. What follows works with the stored copy and reads the
  // written record again.
  const mlDMA written = write_records(db, kind, std::move(record), std::move(part));
  if (written && kind.follow && !kind.follow(db, stored.get(), written)) return {};
  if (written && stored && kind.logged_as)
    log_change(stored.get(), record_ptr(rcred(db, written)).get(), kind.logged_as, ee::action::refiled);
  // A refusal at this point comes after the records were written; it carries no address, so
  // file_card's all_or_nothing is told to fail and the whole filing counts for nothing.
  if (written && stored && before.key() != now.key())
    if (const std::string why = renumber_in_tax_tables(db, kind.table, before.key(), now.key()); !why.empty())
      return refusal(why);
  return {written};
}

// Look-ups take these signs for wildcards, or for the beginning of another part.
card_result check_key(const card& now) {
  const master_kind& kind = *now.kind;
  const std::string key = now.key();
  const char* label = kind.fields[0].label;
  const std::string called = kind.table == T_NAME ? "code" : "number";  // on the screens
  if (key.empty()) return refusal(std::string("The ") + kind.noun + " needs a " + called + ".", label);
  if (key.size() > kind.longest_key)
    return refusal("At most " + std::to_string(kind.longest_key) + " characters, please.", label);
  const char* signs = kind.table == T_NAME ? "*?/" : kind.table == T_GL ? "*?.+" : "*?.";
  // An account may begin with a point, so the search then starts at the second character: ".10"
  // passes, ".10.2" is refused for its second point. Names may hold points but no slash.
  const std::size_t at = key.find_first_of(signs, kind.table == T_GL && key[0] == '.');
  if (kind.table == T_ITEM && at != key.npos && key[at] == '.') return refusal(decimal_in_number, label);
  return at == key.npos ? card_result{} : refusal("A " + called + " can't hold " + key[at], label);
}

}

card read_card(int db, const master_kind& kind, mlDMA address) {
  const record_ptr record(rcredf(db, address, table_number(db, kind.table)));
  const record_ptr part(kind.part_link ? rcred(db, occ_value(record.get(), kind.part_link, 1)) : nullptr);
  // The address is 0 when the record is gone or belongs to another table. The last value tells
  // whether the card is complete: a name that isn't a vendor, for instance, has a record but no
  // such part.
  card c{&kind, record ? address : 0, record && (part || !kind.part_link)};
  for (const master_field& f : kind.fields) {
    // Each field of the kind gets an entry, an empty one if its record is missing, so positions
    // always match. Captions are read even without a record.
    const record_buffer* from = f.in_part ? part.get() : record.get();
    c.fields.push_back(from || f.caption ? trimmed(read_field(db, from, f)) : card_lines());
  }
  return c;
}

// A list is written whole, so any change of it counts.
std::vector<std::size_t> changed_by_others(const card& before, const card& now, const card& on_file) {
  std::vector<std::size_t> changed;
  for (std::size_t n = 0; on_file.address && n < now.fields.size(); ++n) {
    const card_lines stored = trimmed(on_file.fields[n]);
    // Three versions are compared. Opened as "A" and changed to "B" here, a field is in conflict
    // when "C" is on file now, but not when it's still "A" or when the other station has made it
    // "B" as well.
    if (is_changed(before, now, n) && !now.kind->fields[n].shown && stored != trimmed(before.fields[n]) &&
        stored != trimmed(now.fields[n]))
      changed.push_back(n);
  }
  return changed;
}

std::vector<std::size_t> columns_with(const master_kind& kind, std::size_t field) {
  std::vector<std::size_t> columns;
  // The field itself is included even if it's in no list; else these are all the columns of its
  // list, in the order of the kind.
  for (std::size_t n = 0; n < kind.fields.size(); ++n)
    if (n == field || (kind.fields[field].list && kind.fields[n].list == kind.fields[field].list))
      columns.push_back(n);
  return columns;
}

static std::vector<card_lines> rows_of(const card& c, const std::vector<std::size_t>& columns) {
  std::vector<card_lines> rows;
  for (std::size_t k = 0; k < columns.size(); ++k) {
    const card_lines cells = trimmed(c.fields[columns[k]]);
    // Columns are trimmed one by one and may differ in length. Rows are added as a longer column
    // needs them, with empty cells for the others: 3 prices and 2 notes make 3 rows, the last
    // without a note.
    if (rows.size() < cells.size()) rows.resize(cells.size(), card_lines(columns.size()));
    for (std::size_t n = 0; n < cells.size(); ++n) rows[n][k] = cells[n];
  }
  return rows;
}

namespace {
struct columns_that_name {
  // Positions within a row, not within the kind's fields. Without any of them, no two lines are
  // alike.
  std::vector<std::size_t> columns;

  bool alike(const card_lines& a, const card_lines& b) const {
    return !columns.empty() && std::ranges::all_of(columns, [&](std::size_t k) { return a[k] == b[k]; });
  }
};
}

// Where each of the former lines stands now, -1: it was deleted. As many as can be are the same as before;
// between these, lines have been changed, best those with the same name.
static std::vector<int> places_of(const std::vector<card_lines>& former, const std::vector<card_lines>& now,
                                  const columns_that_name& naming) {
  // One unchanged line outweighs any usual number of changed ones. A changed pair still counts 1,
  // so a line that was edited is paired with its former self rather than seen as one deleted and
  // one added.
  constexpr int same = 100'000, same_name = 2, changed = 1;
  const int lines = static_cast<int>(former.size()), lines_now = static_cast<int>(now.size());
  const auto likeness = [&](int f, int n) {
    return former[f] == now[n] ? same : naming.alike(former[f], now[n]) ? same_name : changed;
  };
  // best[f][n] is the highest score for the former lines from f on against the present ones from n
  // on. The extra row and column stay 0, for nothing left to pair, and the loops run backwards
  // because each cell needs those behind it.
  std::vector<std::vector<int>> best(lines + 1, std::vector<int>(lines_now + 1));  // from these lines on
  for (int f = lines - 1; f >= 0; --f)
    for (int n = lines_now - 1; n >= 0; --n)
      best[f][n] = std::max({best[f + 1][n], best[f][n + 1], best[f + 1][n + 1] + likeness(f, n)});

  std::vector<int> places(lines, -1);
  for (int f = 0, n = 0; f < lines && n < lines_now;) {
    // Walks along the best score from the front. Former A, B, C and present A, C give the places
    // 0, -1, 1: at B, pairing it with C scores 1, but skipping it 100,000.
    if (best[f][n] == best[f + 1][n + 1] + likeness(f, n))
      places[f++] = n++;
    else
      best[f][n] == best[f + 1][n] ? ++f : ++n;
  }
  return places;
}

namespace {
struct added_line {
  int behind;  // a former line, -1: before all
  card_lines cells;
};
}

static std::vector<added_line> added_lines(const std::vector<card_lines>& now,
                                           const std::vector<int>& places) {
  std::vector<added_line> added;
  int behind = -1;
  for (int n = 0; n < std::ssize(now); ++n)
    if (const auto at = std::ranges::find(places, n); at != places.end())
      behind = static_cast<int>(at - places.begin());
    else
      added.push_back({behind, now[n]});
  return added;
}

// Both may have added a line for the same, such as the price from 100 on.
static std::vector<card_lines> joined(const std::vector<card_lines>& former,
                                      const std::vector<card_lines>& own,
                                      const std::vector<card_lines>& others, const columns_that_name& naming,
                                      bool own_count) {
  const std::vector<int> own_places = places_of(former, own, naming),
                         others_places = places_of(former, others, naming);
  std::vector<added_line> added = added_lines(others, others_places);
  // Own lines are compared only with those that the others have added, not with each other, so two
  // alike lines of one's own both stay. A line that both have added takes the others' position,
  // with one's own cells if these count.
  const std::size_t by_others = added.size();
  for (const added_line& line : added_lines(own, own_places)) {
    const auto alike = std::find_if(added.begin(), added.begin() + by_others, [&](const added_line& a) {
      return a.cells == line.cells || naming.alike(a.cells, line.cells);
    });
    if (alike == added.begin() + by_others)
      added.push_back(line);
    else if (own_count)
      alike->cells = line.cells;
  }

  std::vector<card_lines> all;
  // Starts at -1 for lines added before all former ones. Lines added behind a deleted line still
  // appear, as they're hung on its position.
  for (int n = -1; n < std::ssize(former); ++n) {
    if (n >= 0) {
      const card_lines* const mine = own_places[n] < 0 ? nullptr : &own[own_places[n]];
      const card_lines* const theirs = others_places[n] < 0 ? nullptr : &others[others_places[n]];
      // Whoever left a line as it was gives way to the other, even if the other has deleted it.
      // Only where both have touched it does own_count decide, and a deletion can then win over a
      // change.
      const bool only_others = mine && *mine == former[n], only_own = theirs && *theirs == former[n];
      const card_lines* const line = only_others ? theirs : only_own || own_count ? mine : theirs;
      if (line) all.push_back(*line);
    }
    for (const added_line& line : added)
      if (line.behind == n) all.push_back(line.cells);
  }
  return all;
}

// A statement's formulas name its lines by their places: these can't be joined.
card with_changes_of_both(card now, const card& before, const card& on_file,
                          const std::vector<std::size_t>& columns, bool own_count) {
  const bool is_list = now.kind->fields[columns[0]].lines && now.kind->table != T_STATEMENT_FORM;
  if (!is_list) {
    // Fields that can't be joined are taken whole from one side: the own ones are there already,
    // and those on file replace them unless the own ones count.
    for (const std::size_t k : columns)
      if (!own_count) now.fields[k] = on_file.fields[k];
    return now;
  }
  columns_that_name naming;
  // rows_of puts the cells in the order of `columns`, so k is noted and not the number of the
  // field.
  for (std::size_t k = 0; k < columns.size(); ++k)
    if (now.kind->fields[columns[k]].names_line) naming.columns.push_back(k);
  const std::vector<card_lines> all =
      joined(rows_of(before, columns), rows_of(now, columns), rows_of(on_file, columns), naming, own_count);
  for (std::size_t k = 0; k < columns.size(); ++k) {
    card_lines cells;
    for (const card_lines& row : all) cells.push_back(row[k]);
    now.fields[columns[k]] = trimmed(cells);
  }
  return now;
}

// The table's lock keeps two stations from giving away the same number.
card_result file_card(int db, const card& before, const card& now) {
  // Where numbers are counted by item, a new item can bring about a clash though the number stays,
  // so these are checked at each filing.
  const bool numbered_anew =
      before.key() != now.key() || !now.address || is_numbered_by_item(now.kind->table);
  // A number that stays isn't checked, so a record that already has one which would be refused
  // today can still be filed.
  if (card_result key = check_key(now); numbered_anew && !key.why.empty()) return key;
  const std::uint64_t numbers = chain_key(table_number(db, now.kind->table));
  // Taken before all_or_nothing and given back after it, so that the next station to look for the
  // number finds this record on file.
  if (numbered_anew && !rcdlok(db, numbers)) return {};
  card_result result;
  // file_locked may have given an address although the whole failed afterwards; callers go by the
  // address, so it's cleared.
  if (!all_or_nothing(db, [&] { return (result = file_locked(db, before, now)).address != 0; }))
    result.address = 0;
  if (numbered_anew) rcdunlok(db, numbers);
  return result;
}
