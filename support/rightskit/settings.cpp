// Options are lines "KEYWORD=value", the company's in its System Defaults, the user's own in his record.
#include "dataset/dataset.h"
#include "global_record.h"
#include "pws.h"
#include "record/record.h"
#include "rightskit.h"
#include "tables/defaults.h"
#include "tables/users.h"
#include "textops/textops.h"
#include "users.h"

static global_record& global = *get_global_record();

// What counts where a company has set nothing: the barcode fonts that every station has.
static constexpr struct {
  const char *keyword, *value;
} built_in[] = {{"UPC-A", "BARCODE UPC"},           {"UPC-E", "BARCODE UPC"}, {"EAN-8", "BARCODE UPC"},
                {"EAN-13", "BARCODE UPC"},          {"CODE39", "BARCODE 39"}, {"CODE128", "BARCODE 128"},
                {"CODEPDF417", "BARCODE PDF417,12"}};

// Secrets lie in a file of their own; among the options stands only a note. "FTP host,user" is the password
// with which files go to that partner.
bool is_secret(const char* keyword) {
  return !text_compare_nocase(keyword, "CC PASSWORD") || !text_compare_n_nocase(keyword, "FTP ", 4);
}

static bool is_keyword(const char* line, const char* keyword, int length) {
  return !text_compare_n_nocase(line, keyword, length) && line[length] == '=';
}

static std::string value_in(const record_buffer* r, int field, const char* keyword) {
  const int length = static_cast<int>(std::strlen(keyword));
  for (const char* line = r && length ? occ_text(r, field, 1) : nullptr; line; line = list_next(line)) {
    if (!is_keyword(line, keyword, length)) continue;
    const char* value = line + length + 1;
    return trimmed({value, std::strcspn(value, "\xFF")});
  }
  return {};
}

// The record of whoever is signed on.
static record_ptr user_record() { return *global.user_name ? find_user(global.user_name) : nullptr; }

int get_setting(const record_buffer* company, int scope, const char* keyword, char* out,
                std::size_t out_max) {
  if (is_secret(keyword)) return get_secret(keyword, out, out_max);
  std::string value;
  if (scope == 0) value = value_in(user_record().get(), users::text::settings, keyword);
  if (value.empty()) {
    const int db = company ? 0 : current_database();
    const record_ptr current(db ? rcone(db, defaults::record) : nullptr);
    value = value_in(company ? company : current.get(), defaults::text::options, keyword);
  }
  for (const auto& b : built_in)
    if (value.empty() && !text_compare_nocase(b.keyword, keyword)) value = b.value;
  text_copy_max(out, value.c_str(), static_cast<int>(out_max));
  return !value.empty();
}

bool setting_is_on(const char* keyword, int scope) {
  char value[2];
  return get_setting(nullptr, scope, keyword, value, 1) && (*value == 'Y' || *value == 'y');
}

int put_setting(int database, const char* keyword, const char* value) {
  if (has_users() && !user_has_right(area::administrator, 0, may::special)) return 0;
  if (is_secret(keyword)) {
    if (!put_secret(keyword, value)) return 0;
    if (*value) value = "(kept apart)";
  }
  record_ptr r(rconel(database, defaults::record));
  if (!r) return 0;
  constexpr int options = defaults::text::options;
  const int count = occ_count(r.get(), options), length = static_cast<int>(std::strlen(keyword));
  int n = 1;
  while (n <= count && !is_keyword(occ_text(r.get(), options, n), keyword, length)) ++n;
  if (*value)
    occ_put_text2(r.get(), options, n, (std::string(keyword) + '=' + value).c_str());
  else if (n <= count)
    occ_delete(r.get(), options, n);
  return rcwrtd(database, r) != 0;
}
