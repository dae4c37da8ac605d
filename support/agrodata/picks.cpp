// The look-ups of fields, pests and labels.
#include "agrodata.h"

#include <set>

#include "dataset/dataset.h"
#include "get/common.h"
#include "get/row_list.h"
#include "tables/chem.h"
#include "tables/crop.h"
#include "tables/grower.h"
#include "tables/label.h"
#include "tables/land.h"
#include "tables/name.h"
#include "tables/pest.h"
#include "tables/plant.h"

namespace {

constexpr int by_code = 1, by_name = 2;

record_ptr index_of_table(const char* table, int number) {
  return record_ptr(ixopen(0, dadfil(0, table), number));
}
std::string text_of(mlDMA address, int field) { return text_in(record_ptr(rcred(0, address)).get(), field); }

// What a look-up finds, and how its list looks.
struct data_kind {
  const char *table, *heading;
  std::vector<get::row_list::column> columns;
  std::vector<std::string> (*cells)(const record_buffer*);
  std::function<bool(const record_buffer*)> listed = [](const record_buffer*) { return true; };
  // The records whose names begin with the text, where these aren't in the table's own index
  std::vector<mlDMA> (*named)(const std::string& text) = nullptr;
};

// Typed -----------------------------------------------------------------------------------------------------

// 0: there is none, or more than one.
mlDMA only_match(const data_kind& kind, const std::string& text) {
  std::set<mlDMA> found;
  const auto take = [&found](index_cursor& matches) {
    for (mlDMA at = matches.first(); at && found.size() < 2; at = matches.next()) found.insert(at);
  };
  index_cursor codes(0, kind.table, by_code), names(0, kind.table, by_name);
  take(codes.begins(text.c_str()));
  if (kind.named)
    for (const mlDMA named : kind.named(text)) take(names.is(named));
  else
    take(names.begins(text.c_str()));
  return found.size() == 1 ? *found.begin() : 0;
}

mlDMA find_typed(const data_kind& kind, const std::string& text) {
  if (const mlDMA exact = index_cursor(0, kind.table, by_code).is(text.c_str()).first()) return exact;
  return only_match(kind, text);
}

// Picked ----------------------------------------------------------------------------------------------------

mlDMA choose(const data_kind& kind, const std::string& text) {
  const record_ptr codes = index_of_table(kind.table, by_code), names = index_of_table(kind.table, by_name);
  const auto runs_for = [&](const std::string& key) {
    std::vector<pick_run> runs{{.index = codes.get(), .pattern = key, .takes = kind.listed}};
    if (key == "*") return runs;
    if (!kind.named) runs.push_back({.index = names.get(), .pattern = key, .takes = kind.listed});
    if (kind.named)
      for (const mlDMA named : kind.named(get::before(key, '*')))
        runs.push_back({.index = names.get(), .takes = kind.listed, .number = named});
    return runs;
  };
  pick_source source{.database = current_database(), .finds_by = {codes.get()}};
  source.rows = [&](record_buffer* r, std::vector<pick_row>& rows) {
    rows.push_back({head_of(r)->address, {}, kind.cells(r)});
  };
  // Where nothing begins with its first letter all are listed.
  source.runs = runs_for(get::with_star(text.substr(0, 1)));
  const std::string key = has_rows(source) ? get::with_star(text) : "*";
  get::set_status(lookup_bit::list_shown);
  get::row_list list(kind.heading, "", kind.columns);
  const mlDMA chosen = list.choose_widening(source, key, runs_for);
  list.tell_if_empty();
  return chosen;
}

mlDMA pick(const data_kind& kind, std::uint32_t flags) {
  PWS* task = current_pws();
  get::global.lookup_status() = 0;
  if (get::leaves_by_key(task)) return 0;
  if (get::star_typed(task, flags)) get::take_star(task);
  const std::string text = trimmed(task->edit_text);
  const bool may_be_empty = flags & look_up::empty_ok;
  if (text.empty() && may_be_empty) return 0;
  mlDMA found = text.empty() || get::has_wildcard(text) ? 0 : find_typed(kind, text);
  if (!found && !task->has(flag::quiet) && !get::escapes(task)) found = choose(kind, text);
  get::set_status(found ? lookup_bit::one_record : lookup_bit::nothing_chosen);
  if (found) {
    const std::string code = text_of(found, 1);
    get::set_edit_text(task, code);
    get::put_into_field(task, code);
  }
  get::end_look_up(task, found);
  return found;
}

// What there is ---------------------------------------------------------------------------------------------

std::vector<std::string> pest_cells(const record_buffer* pest) {
  return {text_in(pest, pest::text::code), text_in(pest, pest::text::name)};
}

std::vector<std::string> crop_cells(const record_buffer* crop) {
  const record_ptr grower(rcred(0, occ_value(crop, crop::value::grower, 1)));
  const mlDMA people = occ_value(grower.get(), grower::value::name, 1),
              land = occ_value(crop, crop::value::land, 1), plant = occ_value(crop, crop::value::plant, 1);
  return {text_in(crop, crop::text::code), text_of(people, name::text::name), text_of(land, land::text::name),
          text_of(plant, plant::text::name)};
}

std::vector<std::string> label_cells(const record_buffer* label) {
  return {text_in(label, label::text::code),
          text_of(occ_value(label, label::value::chemical, 1), chem::text::name)};
}

std::vector<mlDMA> chemicals_named(const std::string& text) {
  constexpr std::size_t most = 50;
  std::vector<mlDMA> found;
  index_cursor names(0, chem::table, by_name);
  names.begins(text.c_str());
  for (mlDMA at = names.first(); at && found.size() < most; at = names.next()) found.push_back(at);
  return found;
}

bool may_be_used_on(const record_buffer* label, mlDMA plant) {
  const std::int64_t flags = fixed_int(label, label::fixed::flags);
  if (flags & label::flags::expired) return false;
  return !plant || flags & label::flags::any_crop || occ_locate_value(label, label::value::plants, plant);
}

}

mlDMA pick_crop(std::uint32_t flags) {
  data_kind fields{.table = crop::table,
                   .heading = "Fields",
                   .columns = {{"ID", 90}, {"Grower", 180}, {"Location", 180}, {"Crop", 140}},
                   .cells = crop_cells};
  if (flags & agro_look_up::open_fields)
    fields.listed = [](const record_buffer* crop) {
      return !(fixed_int(crop, crop::fixed::flags) & crop::flags::closed);
    };
  return pick(fields, flags & ~agro_look_up::open_fields);
}

mlDMA pick_pest(std::uint32_t flags) {
  return pick({.table = pest::table,
               .heading = "Pests",
               .columns = {{"ID", 100}, {"Name", 260}},
               .cells = pest_cells},
              flags);
}

mlDMA pick_label(std::uint32_t flags, mlDMA plant) {
  return pick({.table = label::table,
               .heading = "Labels",
               .columns = {{"ID", 120}, {"Chemical", 260}},
               .cells = label_cells,
               .listed = [plant](const record_buffer* label) { return may_be_used_on(label, plant); },
               .named = chemicals_named},
              flags);
}

mlDMA default_pest() {
  const std::string code = get::setting("DEFAULTPEST");
  return code.empty() ? 0 : index_cursor(0, pest::table, by_code).is(code.c_str()).first();
}
