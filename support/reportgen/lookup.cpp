#include "lookup.h"
#include "corekit/corekit.h"
#include "definition.h"
#include "global_record.h"
#include "pws.h"
#include "record/record.h"
#include "slotio/items.h"
#include "tables/rep_vars.h"
#include "textops/textops.h"

const char* data_type_name(int type) {
  constexpr const char* names[] = {"",       "BYTE",   "WORD", "LWORD", "DOUBLEINT", "FLOAT", "DOUBLE",
                                   "BUFFER", "STRING", "",     "DATE",  "RELATION",  "DATE"};
  return type > 0 && type < static_cast<int>(std::size(names)) ? names[type] : "";
}

std::string data_lookup::plain(std::string name) {
  name = trimmed(in_capitals(std::move(name)));
  std::replace(name.begin(), name.end(), '_', ' ');
  return name;
}

void data_lookup::put(data_entry e) {
  by_file& file = files_[plain(e.file)];
  const std::string name = plain(e.field);
  if (name.empty()) return void(file.description = e.description);
  if (!file.fields.count(name)) file.order.push_back(name);
  file.fields[name] = std::move(e);
}

void data_lookup::withdraw(const std::string& file, const std::string& field) {
  const auto found = files_.find(plain(file));
  if (found == files_.end()) return;
  const std::string gone = plain(field);
  found->second.fields.erase(gone);
  std::erase(found->second.order, gone);
  for (const std::string& name : std::vector(found->second.order)) {
    const data_entry* e = find(file, name);
    const bool is_needed = e && (e->translation.find("$" + gone + "(") != std::string::npos ||
                                 e->translation.find("$" + gone + " OF ") != std::string::npos);
    if (is_needed) withdraw(file, name);
  }
}

const data_entry* data_lookup::find(const std::string& file, const std::string& field) const {
  const auto in = files_.find(plain(file));
  if (in == files_.end()) return nullptr;
  const auto found = in->second.fields.find(plain(field));
  return found == in->second.fields.end() ? nullptr : &found->second;
}

std::vector<std::string> data_lookup::files() const {
  std::vector<std::string> names;
  for (const auto& [name, file] : files_)
    if (!file.fields.empty()) names.push_back(name);
  return names;
}

std::string data_lookup::description_of(const std::string& file) const {
  const auto in = files_.find(plain(file));
  return in == files_.end() ? "" : in->second.description;
}

std::vector<const data_entry*> data_lookup::fields_of(const std::string& file) const {
  std::vector<const data_entry*> all;
  if (const auto in = files_.find(plain(file)); in != files_.end())
    for (const auto& [name, entry] : in->second.fields) all.push_back(&entry);
  return all;
}

std::vector<const data_entry*> data_lookup::relations_of(const std::string& file) const {
  std::vector<const data_entry*> all;
  if (const auto in = files_.find(plain(file)); in != files_.end())
    for (const std::string& name : in->second.order)
      if (const data_entry& e = in->second.fields.at(name); e.type == data_type::relation) all.push_back(&e);
  return all;
}

// Behind the file's name a path ends, or goes on with another step.
std::string path_to(const std::string& path, const std::string& file) {
  const std::string wanted = " OF " + data_lookup::plain(file);
  std::string all = data_lookup::plain(path);
  all.erase(0, std::min(all.find_first_not_of(" $|"), all.size()));
  for (std::size_t at = 0; (at = all.find(wanted, at)) != std::string::npos; ++at) {
    const std::size_t end = at + wanted.size();
    if (end < all.size() && !std::strchr("$-|", all[end])) continue;
    const std::size_t arrow = all.rfind("->", at);
    if (arrow != std::string::npos) return all.substr(0, arrow);
  }
  return {};
}

std::string data_lookup::path_between(const std::string& from, const std::string& to) const {
  if (plain(from) == plain(to)) return from;
  for (const data_entry* relation : relations_of(from))
    for (const std::string& path : relation->paths)
      if (std::string found = path_to(path, to); !found.empty() && found.find("($") == found.npos) {
        // "SHIP TO OF NV" is SHIP_TO OF NV: a name without "$" is a single word.
        std::string bare;
        for (std::size_t at = 0; at < found.size();) {
          const std::size_t of = found.find(" OF ", at), end = std::min(found.find("->", at), found.size());
          std::string field = found.substr(at, of - at), file = found.substr(of + 4, end - of - 4);
          std::replace(field.begin(), field.end(), ' ', '_');
          std::replace(file.begin(), file.end(), ' ', '_');
          bare += (bare.empty() ? "" : "->") + field + " OF " + file;
          at = end + 2;
        }
        return bare;
      }
  return {};
}

// The companies' tables ------------------------------------------------------------------------------------

static data_entry entry_of(const record_buffer* r) {
  data_entry e;
  e.type = static_cast<int>(fixed_int(r, rep_vars::fixed::type));
  e.file = data_lookup::plain(text_in(r, rep_vars::text::file));
  e.field = data_lookup::plain(text_in(r, rep_vars::text::field));
  for (int n = 1; n <= occ_count(r, rep_vars::text::paths); ++n)
    e.paths.push_back(text_in(r, rep_vars::text::paths, n));
  e.translation = text_in(r, rep_vars::text::translation);
  e.title = text_in(r, rep_vars::text::title);
  e.mask = text_in(r, rep_vars::text::mask);
  const std::string multiple = text_in(r, rep_vars::text::multiple);
  e.multiple = !multiple.empty() && multiple != "N" && multiple != "n";
  e.description = text_in(r, rep_vars::text::description);
  for (int n = 1; n <= occ_count(r, rep_vars::text::declarations); ++n)
    e.declarations.push_back(text_in(r, rep_vars::text::declarations, n));
  e.end_test = text_in(r, rep_vars::text::end_test);
  e.hot_spot = text_in(r, rep_vars::text::hot_spot);
  e.hot_spot_target = text_in(r, rep_vars::text::hot_spot_target);
  e.together = text_in(r, rep_vars::text::together);
  e.told_if = text_in(r, rep_vars::text::told_if);
  return e;
}

static void merge(int database, data_lookup& all) {
  const flag_scope quiet(current_pws(), flag::quiet);
  if (!dadfil(database, rep_vars::table)) return;
  index_cursor by_name(database, rep_vars::table, rep_vars::index::name);
  std::vector<record_ptr> read;
  for (mlDMA at = by_name.all().first(); at; at = by_name.next())
    if (record_ptr r{rcred(database, at)}) read.push_back(std::move(r));
  std::ranges::stable_sort(read, {},
                           [](const record_ptr& r) { return fixed_int(r.get(), rep_vars::fixed::place); });
  for (const record_ptr& r : read) {
    data_entry e = entry_of(r.get());
    if (fixed_int(r.get(), rep_vars::fixed::flags) & rep_vars::flags::withdrawn)
      all.withdraw(e.file, e.field);
    else
      all.put(std::move(e));
  }
}

// The library first, then the company, then what the task works in, then all others: the last one counts.
data_lookup read_lookup(int database) {
  const global_record& global = *get_global_record();
  std::vector<int> order = {old_library_slot, library_slot, global.default_database, database};
  for (int db = 0; (db = next_database(db + 1));)
    if (db < temporary_slot && !std::count(order.begin(), order.end(), db)) order.push_back(db);
  if (global.default_database == database) order.erase(order.begin() + 2);
  data_lookup all;
  for (const int db : order)
    if (db && global.slots[db].number) merge(db, all);
  return all;
}
