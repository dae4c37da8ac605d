// Signing on, and the rights of whoever has.
#include "tables/users.h"
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "global_record.h"
#include "other_companies.h"
#include "pws.h"
#include "record/record.h"
#include "rightskit.h"
#include "slotio/items.h"
#include "textops/textops.h"
#include "users.h"

static global_record& global = *get_global_record();

int users_table() { return company_table(company_slot, T_USER, users::table); }

// Null for an empty name or one above longest_name, before any key is built. Callers that write
// the record back pass to_change.
static record_ptr find_user_in(int database, const char* name, bool to_change = false) {
  const company_index by_name(database, T_USER, users::table, users::index::name);
  if (!by_name.handle || !*name || std::strlen(name) > longest_name) return nullptr;
  std::uint8_t key[most_key_bytes + 8] = {};
  put_key_text(key, by_name.handle, 1, name);
  const mlDMA at = ixexac(database, by_name.handle, key);
  return record_ptr(
      (to_change ? rcredlf : rcredf)(database, at, company_table(database, T_USER, users::table)));
}

record_ptr find_user(const char* name, bool to_change) { return find_user_in(company_slot, name, to_change); }

// One line holds area, function and rights in decimal: "4,9,1" gives the right to open (1) sales
// invoices (9) in sales (4). A line that doesn't yield three numbers is passed over.
std::vector<user_right> rights_of(const record_buffer* user) {
  std::vector<user_right> all;
  for (const char* line = occ_text(user, users::text::rights, 1); line; line = list_next(line))
    if (user_right r{}; std::sscanf(line, "%u,%d,%u", &r.area, &r.function, &r.rights) == 3) all.push_back(r);
  return all;
}

namespace {

// Without a user both words stay 0, so that every test of an area fails.
struct user_rights {
  std::uint32_t areas[2] = {};
  record_ptr user;
  bool administrator() const { return areas[0] & area::administrator; }
};

// Options of the installation are the same for all users.
user_rights rights_now(int database = company_slot) {
  // Bits named in `options` come from the installation, never from the user's record, not even for
  // an administrator. Everything is read anew at each call, so a changed or barred user is noticed
  // at the next question.
  constexpr std::uint32_t options[2] = {area::first_centre_postings, area::seed | area::agronomy};
  user_rights r{.user = find_user_in(database, global.user_name)};
  if (r.user && text_in(r.user.get(), users::text::state) == barred)
    r.user = nullptr;  // since he has signed on
  if (!r.user) return r;
  std::uint32_t installed[2] = {~area::first_centre_postings, ~0u};
  char modules[100];
  // Scope -1 keeps a user from switching modules on by a setting of his own. Numbers that can't be
  // read leave the defaults above: all on but first_centre_postings.
  if (get_setting(nullptr, -1, "MODULES", modules))
    std::sscanf(modules, "%u,%u", &installed[0], &installed[1]);
  if (!seed_mode()) installed[1] &= ~area::seed;
  // Word 0 has to come first: administrator() looks there, and its answer fills word 1 too. A user
  // with areas 4, where the installation has first_centre_postings, ends with 0x8000004 in word 0.
  for (int word : {0, 1}) {
    const std::string text = text_in(r.user.get(), users::text::areas, word + 1);
    r.areas[word] = static_cast<std::uint32_t>(std::strtoul(text.c_str(), nullptr, 10));
    if (r.administrator()) r.areas[word] = ~0u;
    r.areas[word] = (r.areas[word] & ~options[word]) | (installed[word] & options[word]);
  }
  return r;
}

int answer(bool granted, const char* refusal) {
  if (!granted && !current_pws()->has(flag::quiet)) show_alert(alert::plain, refusal);
  return granted;
}

bool holds(const user_rights& r, std::uint32_t areas, int function, std::uint32_t right) {
  // Asked for own_salesman_only alone, 0x100 & ~0x100 leaves 0, so an administrator too needs a
  // line that gives it; otherwise he would be limited to a salesman's documents.
  if (r.administrator() && right & ~may::own_salesman_only) return true;
  // Setting up printers needs no line in the list: the area station_setup is enough, if the caller
  // asks for it.
  if (function == right_to::printers && right & may::setup && r.areas[0] & areas & area::station_setup)
    return true;
  // One bit must be common to the line, the question and the user's present areas. A line for
  // sales (4) is without effect once he has lost that area, though it still stands in his record.
  for (const user_right& given : rights_of(r.user.get()))
    if (given.area & areas & r.areas[0] && given.function == function && given.rights & right) return true;
  return false;
}

}

// Signing on ------------------------------------------------------------------------------------------------

bool has_users() {
  const std::vector<user_account> all = all_users();
  return std::any_of(all.begin(), all.end(), [](const user_account& user) { return user.has_password; });
}

// A listed user may be taken: his other areas stay, as the administrator's bit is added (4 becomes
// 0x10000004), and the emptied state lifts a bar. The test for users stands beside the write
// within all_or_nothing.
int create_administrator(const char* user, const char* password) {
  char hash[100];
  if (!*user || std::strlen(user) > longest_name || !hash_password(password, hash, sizeof hash - 1)) return 0;
  const int table = users_table();
  return all_or_nothing(company_slot, [&] {
    if (has_users()) return false;
    record_ptr r = find_user(user, true);
    if (!r) {
      r.reset(rcalc(company_slot, table));
      occ_put_text(r.get(), users::text::name, 1, user);
    }
    occ_put_text(r.get(), users::text::password, 1, hash);
    occ_put_text(r.get(), users::text::state, 1, "");
    put_number_in(r.get(), users::text::areas, 1,
                  number_in(r.get(), users::text::areas) | area::administrator);
    return rcwrtd(company_slot, r) != 0;
  });
}

// The count of failures is one for the whole process, whatever names were tried, and any
// successful sign-on sets it back to 0.
int sign_on(const char* user, const char* password) {
  static std::atomic<int> failures{0};
  constexpr int free_tries = 5, delay = 5000;
  if (failures >= free_tries) thread_sleep(delay);
  const record_ptr r = find_user(user);
  const std::string stored = text_in(r.get(), users::text::password);
  // An unknown name takes as long as a wrong password.
  const bool right_password = password_matches((stored.empty() ? new_salt() : stored).c_str(), password);
  // The password has been worked out before this test, so a barred user is refused no sooner than
  // one who mistyped.
  if (stored.empty() || !right_password || text_in(r.get(), users::text::state) == barred) {
    ++failures;
    return 0;
  }
  failures = 0;
  // The name is taken from the record, not as typed; later questions about rights look the user up
  // by it.
  text_copy_max(global.user_name, text_in(r.get(), users::text::name).c_str(), longest_name);
  // A clear text is replaced by a hash at the first successful sign-on. The name must be set by
  // now, since set_password lets a user change his own. If writing fails, he is signed on all the
  // same.
  if (!is_password_hash(stored.c_str())) set_password(user, password);
  return 1;
}

// An empty name finds no user, which takes away all areas.
void sign_off() { *global.user_name = 0; }

std::uint64_t user_salesman() {
  return occ_value(find_user(global.user_name).get(), users::value::salesman, 1);
}

// Names are compared without regard to case. An empty new password is refused, as hash_password
// returns 0 for it.
int set_password(const char* user, const char* new_password) {
  if (text_compare_nocase(user, global.user_name) && !rights_now().administrator()) return 0;
  char hash[100];
  record_ptr r = find_user(user, true);
  if (!r || !hash_password(new_password, hash, sizeof hash - 1)) return 0;
  occ_put_text(r.get(), users::text::password, 1, hash);
  return rcwrtd(company_slot, r) != 0;
}

// Rights ----------------------------------------------------------------------------------------------------

int user_has_module2(int word, std::uint32_t areas) {
  // The range of `word` is tested before it serves as an index.
  const bool granted = word >= 0 && word < 2 && rights_now().areas[word] & areas;
  return answer(granted, "You don't have the right to use this part of the system.");
}

int user_has_module(std::uint32_t areas) { return user_has_module2(0, areas); }

int user_has_right(std::uint32_t areas, int function, std::uint32_t right) {
  const user_rights r = rights_now();
  // A role is asked for with function 0 and exactly `special`, as put_setting does; then the area
  // bit alone decides. Function 0 is also recommendations, so questions without a role's bit go to
  // the list.
  const std::uint32_t roles = areas & (area::administrator | area::station_setup);
  const bool asks_for_role = !function && right == may::special && roles;
  const bool granted = asks_for_role ? r.areas[0] & roles : holds(r, areas, function, right);
  return answer(granted, "You don't have the right to do this.");
}

// Other companies ------------------------------------------------------------------------------------------

static bool has_users_in(int database) {
  // Goes through the index of names until a user with a password turns up. Without an index the
  // answer is false, which leaves that company open to the two functions below.
  const company_index by_name(database, T_USER, users::table, users::index::name);
  std::uint8_t key[most_key_bytes + 8] = {};
  while (const mlDMA at = by_name.handle ? ixstep(database, by_name.handle, key, 1) : 0) {
    const record_ptr user(rcredf(database, at, company_table(database, T_USER, users::table)));
    if (!text_in(user.get(), users::text::password).empty()) return true;
  }
  return false;
}

bool user_may_sign_on(int database) {
  const record_ptr user = find_user_in(database, global.user_name);
  const bool known = !text_in(user.get(), users::text::password).empty() &&
                     text_in(user.get(), users::text::state) != barred;
  return known || !has_users_in(database);
}

bool user_may_open(int database, std::uint32_t module, std::uint32_t areas, int function) {
  // Asks holds() directly instead of user_has_right(), which would show an alert and look in the
  // task's own company.
  const user_rights r = rights_now(database);
  return (r.areas[0] & module && holds(r, areas, function, may::open)) || !has_users_in(database);
}
