// Reading what a reference names, from the current records and those that they link to.
#include <bit>
#include "bookkit/company.h"
#include "global_record.h"
#include "inp_vals.h"
#include "program.h"
#include "prompt_entry.h"
#include "pws.h"
#include "rightskit/other_companies.h"
#include "rightskit/rightskit.h"
#include "slotio/slotio.h"
#include "tables/bq.h"
#include "tables/defaults.h"
#include "tables/emp.h"
#include "tables/ko.h"
#include "tables/py.h"
#include "tables/timeticket.h"
#include "tables/tj.h"
#include "tables/wage.h"
#include "textops/textops.h"

// Records --------------------------------------------------------------------------------------------------

// A program frees its records itself, and an entry may run in a screen that closes before the program ends.
static record_ptr kept(record_buffer* r) {
  // A null record passes through as an empty record_ptr, which the callers test for.
  if (r) r->owner = nullptr;
  return record_ptr(r);
}

// In the place of a table: the journal's records of paychecks, which tell what each employee got.
constexpr int postings_of_pay = -1;

// What people earn is read by those who may open the screens where it stands.
static bool may_read_table(int database, int table) {
  // This number is no table's, so it is answered before any lookup by name. One of the two rights
  // is enough.
  if (table == postings_of_pay)
    return user_may_open(database, area::payroll, area::payroll, right_to::paychecks) ||
           user_may_open(database, area::ledger, area::ledger, right_to::journal);
  static constexpr struct {
    const char* table;
    std::uint32_t module;
    int function;
  } payroll[] = {{emp::table, area::payroll, right_to::employees},
                 {wage::table, area::payroll, right_to::employees},
                 {py::table, area::payroll, right_to::paychecks},
                 {timeticket::table, area::time_tickets, right_to::time_tickets}};
  const flag_scope quiet(current_pws(), flag::quiet);
  // Numbers belong to a database, so each name is looked up in the one asked about. A table that
  // matches none of these is open to everybody.
  for (const auto& t : payroll)
    if (dadfil(database, t.table) == table)
      return user_may_open(database, t.module, area::payroll, t.function);
  return true;
}

bool may_read(zex_program& p, int table) {
  // The database is part of the key because the same number may mean another table elsewhere.
  // Refusals are remembered too, but fault is still called for each refused reading.
  const auto asked = std::ranges::find_if(
      p.table_rights, [&](const auto& r) { return r.database == p.database && r.table == table; });
  const bool granted = asked != p.table_rights.end() ? asked->granted : may_read_table(p.database, table);
  if (asked == p.table_rights.end()) p.table_rights.push_back({p.database, table, granted});
  if (!granted) fault(p, "you have no right to see this part of the payroll");
  return granted;
}

record_ptr read_record(zex_program& p, mlDMA address) {
  record_ptr r;
  {
    // The flag covers the reading alone. Its block ends before may_read, which may have a fault to
    // tell.
    const flag_scope quiet(current_pws(), flag::quiet);
    r = kept(rcred(p.database, address));
  }
  if (!r || !may_read(p, head_of(r.get())->file)) return nullptr;
  // The journal itself isn't among the payroll tables, so its paycheck records pass the check
  // above and need this second one, under postings_of_pay.
  const bool tells_pay = head_of(r.get())->file == company_table(p.database, T_TJ, tj::table) &&
                         fixed_int(r.get(), tj::fixed::kind) == tj::kind::paycheck;
  return tells_pay && !may_read(p, postings_of_pay) ? nullptr : std::move(r);
}

int table_number(zex_program& p, int table) {
  used_table& t = p.tables[table];
  // The number is good for one database only and is looked up again after a change. A 0 is kept as
  // well, so a missing table isn't sought at each reference.
  if (t.database != p.database) {
    const flag_scope quiet(current_pws(), flag::quiet);
    t.number = dadfil(p.database, t.name.c_str());
    if (!t.number) t.number = dadfil(p.database, joined_by_underscores(t.name).c_str());
    t.database = p.database;
  }
  return t.number;
}

const record_buffer* linked_record(zex_program& p, mlDMA address) {
  if (!address) return nullptr;
  // A null from read_record is listed like any other result, so a missing or refused record isn't
  // read again until the list is cleared.
  for (const auto& [known, record] : p.linked)
    if (known == address) return record.get();
  return p.linked.emplace_back(address, read_record(p, address)).second.get();
}

const record_buffer* company_settings(zex_program& p) {
  if (!p.settings) {
    const flag_scope quiet(current_pws(), flag::quiet);
    p.settings = kept(rcone(p.database, defaults::record));
    // Both are blanked right after the one reading, before the record is handed out, and later
    // calls return this same copy.
    if (p.settings)
      occ_put_text(p.settings.get(), defaults::text::settings, defaults::settings::supervisor_password, "");
    if (p.settings)
      occ_put_text(p.settings.get(), defaults::text::settings, defaults::settings::point_of_sale, "");
  }
  return p.settings.get();
}

// Columns --------------------------------------------------------------------------------------------------

namespace {
// Negative subscripts with a meaning: all lines of a text field, and the lines of an order that
// name the record before it in the path.
constexpr int whole_field = -1, own_lines = -3, most_lines = 1 << 20;

struct place {
  const record_buffer* record;
  column what;
  int occurrence;
  mlDMA item = 0;  // an order is read for its lines of this one
};

zex_value fixed_value(const place& at) {
  // For a real number these are its raw bits, not its value: four bytes holding 0x3F800000 become
  // 1.0 below. Both widths end up as float64.
  const std::int64_t v = fixed_int(at.record, {at.what.field, at.what.width, at.what.has_sign});
  if (at.what.type != zex_type::float32 && at.what.type != zex_type::float64) return v;
  const double real =
      at.what.width == 4 ? std::bit_cast<float>(static_cast<std::int32_t>(v)) : std::bit_cast<double>(v);
  return converted(real, zex_type::float64);
}

// Only on the screen the headings of boxes, among an invoice's descriptions, are red.
std::string without_ink(std::string text) {
  for (const std::string ink : {"{{c=_ired}}", "{{c=}}"})
    for (std::size_t at; (at = text.find(ink)) != text.npos;) text.erase(at, ink.size());
  return text;
}

std::string printable(const std::string& text) {
  // Only a text with a hyphen right after the red mark loses its ink: "{{c=_ired}}-Box{{c=}}"
  // becomes "-Box". This must happen before as_data, since the marks are found by their braces.
  return as_data(text.find("{{c=_ired}}-") == text.npos ? text : without_ink(text));
}

zex_value text_value(const place& at) {
  if (at.occurrence == whole_field)
    return printable(std::string(occ_text(at.record, at.what.field, 0)).substr(0, longest_text));
  const char* item = occ_text(at.record, at.what.field, at.occurrence);
  if (at.what.type == zex_type::day) return date_text_to_day(item);
  const zex_value text = printable(std::string(item, std::min<std::size_t>(text_length(item), longest_text)));
  return is_text_type(at.what.type) ? text : text.as_number();
}

zex_value value_at(zex_program& p, const place& at) {
  // A link that leads nowhere thus reads as an empty value of the column's type, without a fault.
  if (!at.record) return converted("", at.what.type);
  switch (at.what.place) {
    case column::text: return text_value(at);
    // Subscripts below 1 mean something only to text fields, and here they become the first line.
    case column::value: return occ_value(at.record, at.what.field, std::max(at.occurrence, 1));
    case column::fixed: return fixed_value(at);
    default: return at.what.derive(p, at.record, std::max(at.occurrence, 1));
  }
}

// An order has an item on several lines when it goes at two prices. Quantities and amounts are added up, all
// else is that of the first of them.
zex_value value_of_own_lines(zex_program& p, place at) {
  const bool adds_up = at.what.type == zex_type::float64 || at.what.place == column::derived;
  // Without an item, or for a text or a link, the line that follow has chosen is the answer.
  if (!at.record || !at.item || !adds_up) return value_at(p, at);
  constexpr int items = ko::value::item;
  static_assert(items == bq::value::item);
  double sum = 0;
  // With lines for items A, B, A and quantities 2, 5, 3, the sum for A is 5. No matching line
  // gives 0.
  for (int line = occ_count_values(at.record, items); line; --line) {
    if (occ_value(at.record, items, line) != at.item) continue;
    at.occurrence = line;
    sum += value_at(p, at).as_real();
  }
  return converted(sum, at.what.type);
}

const record_buffer* first_record(zex_program& p, const reference_step& step) {
  if (step.table == reference_step::screen) return current_pws()->work_record;
  return step.table == reference_step::settings ? company_settings(p) : p.tables[step.table].current.get();
}

// A program may run in any screen's task, where a password or a card's number may have been typed.
bool is_secret(int prompt) {
  const PWS* task = current_pws();
  const prompt_entry* entry = is_valid(task->screen_record) ? task->entry(prompt) : nullptr;
  return entry && entry->flags & field_flag::hidden_text;
}

// Subscripts come first: they may select other records.
place follow(zex_program& p, const node& n) {
  constexpr std::size_t most_linked = 64;
  // A path must have from one to longest_path steps, because this array and path[0] are used
  // unchecked.
  int occurrences[longest_path];
  for (std::size_t k = 0; k < n.path.size(); ++k) {
    const int told = n.path[k].occurrence ? clamped(p, n.path[k].occurrence, own_lines, most_lines) : 1;
    const bool is_line = told >= whole_field || (k && told == own_lines);
    occurrences[k] = told == 0 ? 1 : is_line ? told : most_lines;
  }
  place at{nullptr, n.path[0].what, occurrences[0]};
  if (n.path[0].prompt) at.what.field = clamped(p, n.path[0].prompt, 0, most_prompts + 1);
  // Field 0 stands for no prompt: the record then stays null below, and the reference reads as
  // empty.
  if (n.path[0].prompt && is_secret(at.what.field)) at.what.field = 0;
  // This frees the records, so it has to come after the subscripts, which may read references
  // themselves, and before the walk, which holds pointers into the list.
  if (p.linked.size() > most_linked) p.linked.clear();
  if (at.what.field) at.record = first_record(p, n.path[0]);
  for (std::size_t k = 1; k < n.path.size(); ++k) {
    const record_buffer* next = linked_record(p, value_at(p, at).as_whole());
    // An address may lead to a record of another table, whose fields would be misread as this
    // one's. It counts as no record.
    if (next && head_of(next)->file != table_number(p, n.path[k].table)) next = nullptr;
    // The address of the record being left is taken now, since the next line overwrites `at`.
    const mlDMA item = at.record && occurrences[k] == own_lines ? head_of(at.record)->address : 0;
    at = {next, n.path[k].what, occurrences[k], item};
    // The first line with the item serves columns that aren't added up.
    if (item && next) at.occurrence = std::max(occ_locate_value(next, ko::value::item, item), 1);
  }
  return at;
}
}

zex_value read_reference(zex_program& p, const node& n) {
  zex_value v = value_of_own_lines(p, follow(p, n));
  const bool whole = !is_text_type(n.type) && n.type != zex_type::float32 && n.type != zex_type::float64;
  return whole ? v.as_number() : converted(std::move(v), n.type);  // no digit of a stored number is dropped
}

zex_value address_of_reference(zex_program& p, const node& n) {
  const place at = follow(p, *n.parts[0]);
  // A link gives the address it holds, any other column that of the record it stands in. The
  // screen and the settings, with their negative table numbers, give 0.
  if (at.what.type == zex_type::link) return value_at(p, at);
  return at.record && n.parts[0]->path[0].table >= 0 ? head_of(at.record)->address : 0;
}

zex_value past_last_occurrence(zex_program& p, const node& n) {
  const place at = follow(p, *n.parts[0]);
  // A missing record counts as past its end, so a loop over its lines can stop at once.
  if (!at.record) return 1;
  // A derived column has as many lines as the text field it names. With 3 lines, occurrence 3
  // gives 0 and 4 gives 1.
  const int count = at.what.place == column::fixed   ? 1
                    : at.what.place == column::value ? occ_count_values(at.record, at.what.field)
                                                     : occ_count(at.record, at.what.field);
  return at.occurrence > count;
}
