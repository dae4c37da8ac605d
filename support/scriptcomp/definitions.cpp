// What the names of data mean: tables, their columns and indexes, the prompts of screens.
//
// A column can only be had by its name, and a secret one has none in its table's definition.
#include "corekit/corekit.h"
#include "dataset/dataset.h"
#include "keytrees/keytrees.h"
#include "launch_screen.h"
#include "program.h"
#include "pws.h"
#include "record/directory.h"
#include "slotio/slotio.h"
#include "tables/dd.h"
#include "tables/defaults.h"
#include "tables/screen.h"
#include "textops/textops.h"
#include "tokens.h"

// Turns names into field, index and prompt numbers by reading the definitions of tables and
// screens. Definitions are sought in the given database, then the current one, then the others,
// and the first hit wins. `find_column` tells where a column lies and how to read it, trying
// several sources in a fixed order. `find_item` builds on it and on the searches for prompts and
// indexes, and gives a bare number, with 0 for a name that it can't resolve.
static record_ptr find_definition(int database, const std::string& name, int type) {
  for (const int db : {database, current_database()})
    if (record_ptr found = find_in_directory(db, name.c_str(), type)) return found;
  for (int db = 0; (db = next_database(db + 1));)
    if (record_ptr found = find_in_directory(db, name.c_str(), type)) return found;
  return nullptr;
}

std::string joined_by_underscores(std::string name) {
  std::ranges::replace(name, ' ', '_');
  return name;
}

// "CARD PAYMENT" may be CARD_PAYMENT.
record_ptr find_table(int database, const std::string& name) {
  // The spelling as given is sought in all databases before the one with underscores is tried, so
  // an exact match in a distant database beats CARD_PAYMENT in the given one.
  record_ptr found = find_definition(database, name, dd::type::table);
  return found ? std::move(found) : find_definition(database, joined_by_underscores(name), dd::type::table);
}

// "SHIP VIA" is SHIP_VIA.
static bool is_named(std::string_view stored, std::string_view name) {
  // Underscores become blanks on both sides, so either spelling finds the other. Letter case still
  // counts.
  const auto plain = [](char c) { return c == '_' ? ' ' : c; };
  return std::ranges::equal(stored, name, {}, plain, plain);
}

static std::string item_at(const record_buffer* r, int field, int occurrence) {
  const char* text = occ_text(r, field, occurrence);
  return {text, static_cast<std::size_t>(text_length(text))};
}

// Gives the number of the first line that matches, from 1, or 0. Only the stored text is put in
// capitals, so the name must arrive in them.
static int find_line(const record_buffer* r, int field, const std::string& name) {
  for (int n = 1, count = occ_count(r, field); n <= count; ++n)
    if (is_named(in_capitals(item_at(r, field, n)), name)) return n;
  return 0;
}

// From the type numbers of a table's definition.
static zex_type type_of(int stored) {
  // The position is the stored number, so entries can't be reordered: 2 is a word, 10 a day, 11 a
  // link. Zero, negative numbers and those past the end are read as text.
  constexpr zex_type types[] = {zex_type::text,      zex_type::byte,    zex_type::word,    zex_type::lword,
                                zex_type::doubleint, zex_type::float32, zex_type::float64, zex_type::buffer,
                                zex_type::text,      zex_type::text,    zex_type::day,     zex_type::link,
                                zex_type::day};
  return stored > 0 && stored < static_cast<int>(std::size(types)) ? types[stored] : zex_type::text;
}

// name:field:width:type:target, and "u" behind those without a sign
static std::optional<column> further_column(const record_buffer* definition, const std::string& name) {
  for (int n = 1, count = occ_count(definition, dd::text::more_fields); n <= count; ++n) {
    char room[60];
    // Every part is written to the same room, so each must be compared or converted before the
    // next is asked for.
    const auto part = [&](int k) {
      return text_get_token(occ_text(definition, dd::text::more_fields, n), ':', k, room, sizeof room - 1);
    };
    if (!is_named(part(1), name)) continue;
    const int field = num_text_to_short(part(2)), width = num_text_to_short(part(3));
    const zex_type type = type_of(num_text_to_short(part(4)));
    const bool has_sign = type != zex_type::day && *part(6) != 'u';
    // A negative field number marks a fixed column and is passed on with its sign. The width is
    // kept within 1 to 8: 0 becomes 1, and 12 becomes 8. Days never have a sign, whatever the
    // sixth part says.
    return column{field < 0 ? column::fixed : column::value, field, std::clamp(width, 1, 8), type, has_sign};
  }
  return {};
}

static std::optional<column> settings_column(const std::string& name) {
  if (name == "NUMBERS") return column{column::text, defaults::text::numbers};
  if (name == "SETTINGS") return column{column::text, defaults::text::settings};
  if (name == "ACCOUNTS") return column{column::value, defaults::value::accounts, 0, zex_type::link};
  return {};
}

std::optional<column> find_column(int database, const std::string& table, const std::string& name) {
  if (table == "SYSTEM") return settings_column(name);
  const record_ptr definition = find_table(database, table);
  if (!definition) return {};
  // Asked before the table's own fields, so these columns win over a field of the same name.
  if (table == "NV")
    if (const auto told = find_invoice_column(joined_by_underscores(name))) return told;
  if (const int field = find_line(definition.get(), dd::text::fields, name)) {
    const zex_type type = type_of(num_text_to_short(occ_text(definition.get(), dd::text::types, field)));
    return column{type == zex_type::link ? column::value : column::text, field, 0, type};
  }
  if (const auto further = further_column(definition.get(), name)) return further;
  return find_total_column(table, name);
}

// The launch screen of generated reports gets its prompts when it opens, behind those that it always has.
static int find_prompt(int database, const std::string& label, const std::string& screen_name) {
  if (const record_ptr definition = find_definition(database, screen_name, dd::type::screen))
    if (const int prompt = find_line(definition.get(), screen::text::label, label)) return prompt;
  // A label that the definition doesn't have may be a number: 3 stands for the third prompt behind
  // the standing ones. The upper limit keeps the sum within `most_prompts`.
  const std::int64_t number = zex_value(label).as_whole();
  const bool made_later =
      screen_name == "RG_REPORT" && number > 0 && number <= most_prompts - standing_prompts;
  return made_later ? static_cast<int>(number) + standing_prompts : 0;
}

// The first one. But opening balances belong to no document: where the first index has only what is linked,
// the next one that has every record.
static int usual_index(const record_buffer* definition) {
  // A missing definition or index fails every test, so the loops below simply pass over gaps in
  // the numbering.
  const auto has = [&](int number, bool (*test)(const index_segment&)) {
    const record_ptr index(definition ? ixopen_def(definition, number) : nullptr);
    return index && test(index_of(index.get()).segments[0]);
  };
  const auto only_linked = [](const index_segment& s) {
    return s.type == (segment_type::address | segment_type::required);
  };
  int first = 1;  // not every table has the number 1
  while (first < most_indexes && !has(first, [](const index_segment&) { return true; })) ++first;
  // If index 1 has only what is linked and 2 does too, but 3 passes the second test, 3 is taken.
  // When none passes, the first one stays.
  if (has(first, only_linked))
    for (int number = first + 1; number <= most_indexes; ++number)
      if (has(number, [](const index_segment& s) { return s.type <= segment_type::kind; })) return number;
  return first;
}

int find_item(int database, const std::string& kind, const std::string& name, const std::string& owner) {
  if (kind == "PROMPT") return find_prompt(database, name, owner);
  if (kind == "INDEX") {
    const record_ptr definition = find_table(database, owner);
    if (name.empty()) return usual_index(definition.get());
    if (const int named = find_line(definition.get(), dd::text::indexes, name)) return named;
    const std::int64_t number = zex_value(name).as_whole();
    // A number counts as an index only if the table has segments on that line. Names are tried
    // before, so an index that is named by digits is found by its name.
    const bool there = number > 0 && number <= most_indexes &&
                       !item_at(definition.get(), dd::text::segments, static_cast<int>(number)).empty();
    return there ? static_cast<int>(number) : 0;
  }
  const auto found =
      kind == "FIELD" || kind == "RELATION" ? find_column(database, owner, name) : std::nullopt;
  // A derived column has no field number to give, so it counts as not found here. RELATION accepts
  // nothing but links, while FIELD takes a column of any type.
  return found && found->place != column::derived && (kind == "FIELD" || found->type == zex_type::link)
             ? found->field
             : 0;
}
