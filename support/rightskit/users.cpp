// Signing on, and the rights of whoever has.
#include "tables/users.h"
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "global_record.h"
#include "pws.h"
#include "record/record.h"
#include "rightskit.h"
#include "slotio/slotio.h"
#include "textops/textops.h"
#include "users.h"

static global_record& global = *get_global_record();

constexpr std::size_t longest_name = 30;

static int users_table() {
  table_entry& users = global.tables[T_USER][company_slot];
  return users.number ? users.number : dadfil(company_slot, "users");
}

record_ptr find_user(const char* name, bool to_change) {
  const int table = users_table();
  const std::unique_ptr<mem_block, free_record> by_name(ixopen(company_slot, table, 1));
  if (!by_name || !*name || std::strlen(name) > longest_name) return nullptr;
  std::uint8_t key[most_key_bytes + 8] = {};
  put_key_text(reinterpret_cast<char*>(key), by_name.get(), 1, name);
  const mlDMA at = ixexac(company_slot, by_name.get(), key);
  if (!at) return nullptr;
  return record_ptr(to_change ? rcredlf(company_slot, at, table) : rcredf(company_slot, at, table));
}

namespace {

std::string item(const record_ptr& r, int field, int n = 1) {
  char text[200];
  return text_copy_max(text, occ_text(r.get(), field, n), sizeof text - 1);
}

struct user_rights {
  std::uint32_t areas[2] = {};
  record_ptr user;
  bool administrator() const { return areas[0] & area::administrator; }
};

// Options of the installation are the same for all users.
user_rights rights_now() {
  constexpr std::uint32_t options[2] = {area::first_centre_postings, area::seed | area::agronomy};
  user_rights r{.user = find_user(global.user_name)};
  if (!r.user) return r;
  std::uint32_t installed[2] = {~area::first_centre_postings, ~0u};
  char modules[100];
  if (get_setting(nullptr, -1, "MODULES", modules))
    std::sscanf(modules, "%u,%u", &installed[0], &installed[1]);
  if (!seed_mode()) installed[1] &= ~area::seed;
  for (int word : {0, 1}) {
    const std::string text = item(r.user, users::text::areas, word + 1);
    r.areas[word] = static_cast<std::uint32_t>(std::strtoul(text.c_str(), nullptr, 10));
    if (r.administrator()) r.areas[word] = ~0u;
    r.areas[word] = (r.areas[word] & ~options[word]) | (installed[word] & options[word]);
  }
  return r;
}

int answer(bool granted, const char* refusal) {
  if (!granted && !current_pws()->has(flag::quiet)) show_alert(0x2000000, refusal);
  return granted;
}

// "area,function,bits", one for each
bool holds(const user_rights& r, std::uint32_t areas, int function, std::uint32_t right) {
  const int count = occ_count(r.user.get(), users::text::rights);
  for (int n = 1; n <= count; ++n) {
    unsigned given_area = 0, given_right = 0;
    int given_function = 0;
    std::sscanf(item(r.user, users::text::rights, n).c_str(), "%u,%d,%u", &given_area, &given_function,
                &given_right);
    if (given_area & areas && given_function == function && given_right & right) return true;
  }
  return false;
}

}

// Signing on
// -------------------------------------------------------------------------------------------------

bool has_users() { return mlfirst(company_slot, users_table()) != 0; }

int create_administrator(const char* user, const char* password) {
  char hash[100];
  if (!*user || std::strlen(user) > longest_name || !hash_password(password, hash, sizeof hash - 1)) return 0;
  const int table = users_table();
  if (lock_database(company_slot, "first user")) return 0;
  bool made = false;
  if (!has_users()) {
    record_buffer* r = rcalc(company_slot, table);
    occ_put_text(r, users::text::name, 1, user);
    occ_put_text(r, users::text::password, 1, hash);
    occ_put_text(r, users::text::areas, 1, std::to_string(area::administrator).c_str());
    made = rcwrtd(company_slot, r) != 0;
  }
  unlock_database(company_slot);
  return made;
}

int sign_on(const char* user, const char* password) {
  static std::atomic<int> failures{0};
  constexpr int free_tries = 5, delay = 5000;
  static const std::string nobodys = [] {
    char hash[100];
    hash_password("nobody's", hash, sizeof hash - 1);
    return std::string(hash);
  }();
  if (failures >= free_tries) thread_sleep(delay);
  const record_ptr r = find_user(user);
  const std::string stored = r ? item(r, users::text::password) : nobodys;
  const bool right_password = password_matches(stored.c_str(), password);
  if (!r || !right_password || item(r, users::text::state) == "0") return ++failures, 0;
  failures = 0;
  text_copy_max(global.user_name, item(r, users::text::name).c_str(), longest_name);
  return 1;
}

void sign_off() { *global.user_name = 0; }

int set_password(const char* user, const char* new_password) {
  if (text_compare_nocase(user, global.user_name) && !rights_now().administrator()) return 0;
  char hash[100];
  record_ptr r = find_user(user, true);
  if (!r || !hash_password(new_password, hash, sizeof hash - 1)) return 0;
  occ_put_text(r.get(), users::text::password, 1, hash);
  return rcwrtd(company_slot, r) != 0;
}

// Rights
// -----------------------------------------------------------------------------------------------------

int user_has_module2(int word, std::uint32_t areas) {
  const bool granted = word >= 0 && word < 2 && rights_now().areas[word] & areas;
  return answer(granted, "You don't have the right to use this part of the system.");
}

int user_has_module(std::uint32_t areas) { return user_has_module2(0, areas); }

int user_has_right(std::uint32_t areas, int function, std::uint32_t right) {
  const user_rights r = rights_now();
  const std::uint32_t roles = areas & (area::administrator | area::station_setup);
  bool granted;
  if (!function && right == may::special && roles)
    granted = r.areas[0] & roles;
  else
    granted = (r.administrator() && right & ~may::own_salesman_only) ||
              (r.areas[0] & areas && holds(r, areas, function, right));
  return answer(granted, "You don't have the right to do this.");
}
