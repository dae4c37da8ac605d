// Where the texts of programs lie: in a database's directory of names, or in files.
#include "bookkit/company.h"
#include "global_record.h"
#include "platform/files.h"
#include "program.h"
#include "record/directory.h"
#include "slotio/items.h"
#include "tables/dd.h"
#include "textops/textops.h"
#include "tokens.h"

namespace {
constexpr int caption_for_menus = 2, program_lines = 3;  // fields
enum { its_name = 1, its_source, its_date, its_maker };  // items of the name's field
}

// Writes the record anew from its name and text, keeping only the caption from what was there.
// Returns false if the entry can't be had, cleared or written.
bool store_program(int database, const char* name, const char* source_path, const std::string& text) {
  const std::string key = in_capitals(name);
  record_ptr r = entry_to_write(database, key.c_str(), dd::type::report);
  if (!r) return false;
  // Copied before rcclr empties the record that it lies in.
  const std::string caption = occ_text(r.get(), caption_for_menus, 0);
  if (!rcclr(r.get())) return false;
  occ_put_text(r.get(), caption_for_menus, 0, caption.c_str());
  char date[20];
  put_fixed_int(r.get(), dd::fixed::type, dd::type::report);
  occ_put_text(r.get(), dd::text::name, its_name, key.c_str());
  // Without a path the record names no source, and take_tags_from_file then leaves its text alone.
  if (*source_path) {
    occ_put_text(r.get(), dd::text::name, its_source, source_path);
    occ_put_text(r.get(), dd::text::name, its_date, date_day_to_mmddyyyy(date_keyword_to_day("TODAY"), date));
    occ_put_text(r.get(), dd::text::name, its_maker, "RG REPORT");
  }
  std::string lines = text;
  std::erase(lines, '\r');
  // \\xFF separates the stored lines, so one that is already in the text must become a blank
  // before the line ends are turned into it. The other way round, all lines would run together.
  std::ranges::replace(lines, '\xFF', ' ');
  std::ranges::replace(lines, '\n', '\xFF');
  occ_put_text(r.get(), program_lines, 0, lines.c_str());
  return rcwrtd(database, r) != 0;
}

// The directory's record serves only to find the address; the one that is changed and written is
// read again from there. False if there is no such program.
bool put_program_caption(int database, const char* name, const char* caption) {
  const record_ptr found = find_in_directory(database, name, dd::type::report);
  record_ptr r(found ? rcredlf(database, head_of(found.get())->address, dd::table) : nullptr);
  if (!r) return false;
  occ_put_text2(r.get(), caption_for_menus, 1, caption);
  return rcwrtd(database, r) != 0;
}

// Walks the index of types and leaves out programs without a caption. A database whose slot has no
// number offers nothing.
std::vector<offered_program> offered_programs(int database) {
  std::vector<offered_program> all;
  const database_slot& slot = get_global_record()->slots[database];
  if (!slot.number) return all;
  index_cursor by_type(database, slot.dd_index[dd::index::number]);
  for (mlDMA at = by_type.is(dd::type::report).first(); at; at = by_type.next()) {
    const record_ptr r(rcred(database, at));
    const std::string caption = text_in(r.get(), caption_for_menus);
    if (!caption.empty()) all.push_back({text_in(r.get(), dd::text::name), caption});
  }
  // Compared in capitals, so that upper and lower case sort together.
  std::ranges::sort(all, {}, [](const offered_program& p) { return in_capitals(p.caption); });
  return all;
}

// Formerly reports were stored without the tags of their lines, by which their definition is read. The file
// that such a one came from has them, as long as it's the same report. Companies may have moved with their
// files.
static void take_tags_from_file(int database, const record_buffer* stored, std::string* text) {
  const std::string source = text_in(stored, dd::text::name, its_source);
  if (source.empty() || text->starts_with('{')) return;
  std::string file;
  if (!read_program_file(find_named_file(source, {company_folder(database)}).c_str(), &file)) return;
  // Compares what is left without tags, outer blanks and empty lines at the end. A file line
  // {00000001}END thus equals a stored END, while any other difference keeps the stored text.
  const auto lines = [](const std::string& of) {
    std::vector<std::string> all = lines_of(of);
    while (!all.empty() && all.back().empty()) all.pop_back();
    return all;
  };
  if (lines(file) == lines(*text)) *text = std::move(file);
}

// Turns the separators of store_program back into line ends. The tags go only into the text
// returned; the record isn't written.
bool read_stored_program(int database, const char* name, std::string* text) {
  const record_ptr r = find_in_directory(database, name, dd::type::report);
  if (!r) return false;
  *text = occ_text(r.get(), program_lines, 0);
  std::replace(text->begin(), text->end(), '\xFF', '\n');
  take_tags_from_file(database, r.get(), text);
  return true;
}

// Takes only names that end in .R$G, in capitals or not. When it returns false, `text` may already
// have been resized and must not be used.
bool read_program_file(const char* path, std::string* text) {
  // 16 MB, or 16,777,216 bytes, which also keeps the size within the int that read_file is given.
  constexpr std::int64_t largest = 16 << 20;
  if (!in_capitals(path).ends_with(".R$G")) return false;
  const disk_file file = open_file(path, open_mode::read_only);
  if (file == no_file) return false;
  const std::int64_t size = disk_size(file);
  bool read = size >= 0 && size <= largest;
  if (read) text->resize(size);
  read = read && read_file(file, text->data(), static_cast<int>(size)) == size;
  close_handle(file);
  return read;
}
