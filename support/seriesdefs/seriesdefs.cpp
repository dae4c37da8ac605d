// All entries of a company stand in one record, which is only changed under its lock.
#include "seriesdefs.h"
#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "slotio/items.h"
#include "tables/series.h"

namespace {

constexpr char between = '|';
constexpr std::uint32_t furthest_ahead = 99;

// How an entry is known in the record.
std::string address_of(const char* module, const char* key, int kind, const char* workstation) {
  // The address is module, key, kind and workstation with '|' between them, in lower case: ("NV",
  // "nv", 0, "A|1") becomes "nv|nv|1|a/1". A '|' inside a part has to give way, or module_settings
  // would split the address at the wrong place.
  std::string address;
  const auto add = [&](const char* part) {
    for (int n = 0, length = text_length(part); n < length; ++n)
      address += part[n] == between ? '/' : static_cast<char>(std::tolower(part[n]));
  };
  add(module);
  address += between;
  add(key);
  address += between + std::to_string(std::max(kind, 1)) + between;
  add(workstation);
  return address;
}

// Lines count from 1, and 0 means that there is no such entry. The line holds for both fields:
// entry n has its value in setting n.
int line_of(const record_buffer* r, const std::string& address) {
  int line = 1;
  for (const char* entry = occ_text(r, series::text::entry, 1); entry; entry = list_next(entry), ++line)
    if (!text_compare_nocase(entry, address.c_str())) return line;
  return 0;
}

// The two entries that may be meant.
struct wanted_entry {
  std::string own, general;
  wanted_entry(const char* module, const char* key, int kind, const char* workstation)
      : own(address_of(module, key, kind, workstation)), general(address_of(module, key, kind, "")) {}
  // The general entry is also the answer when neither exists, so a first value that is stored this
  // way becomes the general one.
  const std::string& in(const record_buffer* r) const { return line_of(r, own) ? own : general; }
};

std::string value_of(const record_buffer* r, const std::string& address) {
  const int line = line_of(r, address);
  return line ? text_in(r, series::text::setting, line) : "";
}

int store_value(int database, record_ptr& r, const std::string& address, std::string value) {
  if (!r) return 0;
  // 0xFE is what separates the entries of a list, so a value that comes with 0xFF is kept in that
  // form.
  std::replace(value.begin(), value.end(), '\xFF', '\xFE');
  int line = line_of(r.get(), address);
  // Removing what isn't there counts as done, without a write.
  if (value.empty() && !line) return 1;
  if (value.empty()) {
    // Both fields must lose the same line, or the values behind it would slide to other entries.
    occ_delete(r.get(), series::text::entry, line);
    occ_delete(r.get(), series::text::setting, line);
  } else {
    if (!line) line = occ_count(r.get(), series::text::entry) + 1;
    occ_put_text2(r.get(), series::text::entry, line, address.c_str());
    occ_put_text2(r.get(), series::text::setting, line, value.c_str());
  }
  return rcwrtd(database, r) != 0;
}

}

int get_module_setting(int database, const char* module, const char* key, int kind, const char* workstation,
                       char* out, std::size_t out_max) {
  const record_ptr r(rcone(database, series::record));
  const std::string value = value_of(r.get(), wanted_entry(module, key, kind, workstation).in(r.get()));
  return *text_copy_max(out, value.c_str(), static_cast<int>(out_max)) != 0;
}

int get_module_list(int database, const char* module, const char* key, int kind, const char* workstation,
                    char* out, std::size_t out_max) {
  return get_module_setting(database, module, key, kind, workstation, out, out_max);
}

std::string number_unseen(int database, const char* module, const char* key, const char* workstation) {
  char next[100];
  return get_module_setting(database, module, key, 0, workstation, next, sizeof next - 1) ? next : "1";
}

int put_module_setting(int database, const char* module, const char* key, int kind, const char* workstation,
                       const char* value) {
  record_ptr r = lock_company_record(database, series::record);
  // The entry is chosen in the locked record, so it can't come or go between the choice and the
  // write.
  return store_value(database, r, wanted_entry(module, key, kind, workstation).in(r.get()),
                     value ? value : "");
}

int series_filed(int database, const char* module, const char* key, int kind, const char* workstation,
                 const char* number, bool however_far) {
  char next[100];
  // A number that is empty or has no next one ends here, before the lock is taken.
  if (!*text_copy_max(next, number, sizeof next - 1) || !next_number_text(next, sizeof next - 1)) return 0;
  record_ptr r = lock_company_record(database, series::record);
  const std::string address = wanted_entry(module, key, kind, workstation).in(r.get());
  const std::string before = value_of(r.get(), address);
  // Unsigned, so that a number behind the series comes out as very far ahead. With 105 as the next
  // one, 107 is 2 ahead and the series goes on at 108, while 100 gives 4294967291 and changes
  // nothing.
  const std::uint32_t ahead = num_docno_to_long(number) - num_docno_to_long(before.c_str());
  // INT32_MAX lets a new series begin far ahead, yet still refuses numbers that are behind, as
  // they wrap into the upper half. Without a value there is nothing to be behind of, so then even
  // the full range passes.
  const std::uint32_t furthest = !however_far ? furthest_ahead : before.empty() ? UINT32_MAX : INT32_MAX;
  return ahead <= furthest && store_value(database, r, address, next);
}

std::vector<module_setting> module_settings(int database) {
  const record_ptr r(rcone(database, series::record));
  std::vector<module_setting> all;
  for (int line = 1, count = occ_count(r.get(), series::text::entry); line <= count; ++line) {
    const std::string address = text_in(r.get(), series::text::entry, line);
    // Parts come back as address_of has written them, in lower case and with '/' for '|'. Given to
    // put_module_entry they make the same address again.
    const auto part = [&](int n) -> std::string {
      char text[100];
      return text_get_token(address.c_str(), between, n, text, sizeof text - 1);
    };
    all.push_back({part(1), part(2), std::atoi(part(3).c_str()), part(4),
                   text_in(r.get(), series::text::setting, line)});
  }
  return all;
}

// Goes straight to the address, without falling back on the general entry as put_module_setting
// does. Once written, a workstation's own entry is what wanted_entry finds first; an empty value
// removes it, and the station is back at the general one.
int put_module_entry(int database, const module_setting& s) {
  record_ptr r = lock_company_record(database, series::record);
  return store_value(database, r, address_of(s.module.c_str(), s.key.c_str(), s.kind, s.workstation.c_str()),
                     s.value);
}
