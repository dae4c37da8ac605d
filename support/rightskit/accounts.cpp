// The list of users, as administrators keep it.
#include "alerts/alerts.h"
#include "global_record.h"
#include "slotio/items.h"
#include "tables/users.h"
#include "users.h"

namespace {

// Returns false so that a caller can refuse and leave in one statement, also from within
// all_or_nothing.
bool refuse(const char* why) {
  show_alert(alert::plain, why);
  return false;
}

bool is_administrator() { return user_has_right(area::administrator, 0, may::special); }

// The account tells only whether there is a password; the stored hash itself isn't copied into it.
user_account account_of(const record_buffer* r) {
  user_account user{text_in(r, users::text::name), text_in(r, users::text::full_name)};
  // Areas are kept as two words of 32 bits, in occurrences that count from 1.
  for (int word : {0, 1})
    user.areas[word] = static_cast<std::uint32_t>(number_in(r, users::text::areas, word + 1));
  user.rights = rights_of(r);
  user.may_sign_on = text_in(r, users::text::state) != barred;
  user.has_password = !text_in(r, users::text::password).empty();
  user.salesman = occ_value(r, users::value::salesman, 1);
  for (int n = 1, count = occ_count(r, users::text::settings); n <= count; ++n)
    user.settings.push_back(text_in(r, users::text::settings, n));
  return user;
}

// Writes everything of the account but its password, so a user who is changed without a new one
// keeps the old.
void fill(record_buffer* r, const user_account& user) {
  occ_put_text2(r, users::text::name, 1, user.name.c_str());
  occ_put_text2(r, users::text::full_name, 1, user.full_name.c_str());
  for (int word : {0, 1}) put_number_in(r, users::text::areas, word + 1, user.areas[word]);
  occ_put_text2(r, users::text::state, 1, user.may_sign_on ? "" : barred);
  occ_put_value(r, users::value::salesman, 1, user.salesman);
  // Emptied before the new lists are written: with fewer rights than before, the last of the old
  // ones would otherwise remain.
  for (int field : {users::text::rights, users::text::settings}) occ_put_text(r, field, 0, "");
  int n = 0;
  for (const user_right& right : user.rights) {
    char line[40];
    std::snprintf(line, sizeof line, "%u,%d,%u", right.area, right.function, right.rights);
    occ_put_text2(r, users::text::rights, ++n, line);
  }
  n = 0;
  for (const std::string& setting : user.settings)
    occ_put_text2(r, users::text::settings, ++n, setting.c_str());
}

// Tested after the change and within it: two administrators may be removing each other.
bool administrator_remains() {
  // One user must meet all three conditions. An administrator who is barred or has no password
  // doesn't count.
  for (const user_account& user : all_users())
    if (user.may_sign_on && user.has_password && user.areas[0] & area::administrator) return true;
  return refuse("The company needs an administrator who may sign on. Nothing was changed.");
}

}

std::vector<user_account> all_users() {
  std::vector<user_account> all;
  // A record that can't be read is passed over, so the list may be shorter than the table.
  for (mlDMA at = mlfirst(company_slot, users_table()); at; at = mlget(company_slot, at, 1))
    if (const record_ptr r{rcred(company_slot, at)}) all.push_back(account_of(r.get()));
  std::sort(all.begin(), all.end(), [](const auto& a, const auto& b) {
    return text_compare_nocase(a.name.c_str(), b.name.c_str()) > 0;
  });
  return all;
}

// Adds a user or changes the one of that name. Without users anybody may add the first, and
// afterwards only administrators may. A null or empty password leaves the stored one alone.
bool put_user(const user_account& user, const char* password) {
  if (has_users() && !is_administrator()) return false;
  if (user.name.empty() || user.name.size() > longest_name)
    return refuse("This name can't be used. Please choose one of at most 30 characters.");
  for (const std::string& setting : user.settings)
    if (is_secret(setting.substr(0, setting.find('=')).c_str()))
      return refuse("A password can only be set for the whole company.");
  char hash[100] = "";
  if (password && *password && !hash_password(password, hash, sizeof hash - 1))
    return refuse("This password can't be used.");
  return all_or_nothing(company_slot, [&] {
    record_ptr r = find_user(user.name.c_str(), true);
    // Asked before the record is written, as the new user would count afterwards.
    const bool in_use = has_users();
    if (!r) r.reset(rcalc(company_slot, users_table()));
    fill(r.get(), user);
    if (*hash) occ_put_text2(r.get(), users::text::password, 1, hash);
    // The first user may be put without a password, and then no administrator is needed yet. In
    // all other cases one must remain, or the whole change fails.
    return rcwrtd(company_slot, r) && ((!in_use && !*hash) || administrator_remains());
  });
}

// The user is deleted first and the rest are counted then, so removing the last administrator is
// refused and undone.
bool remove_user(const char* name) {
  return is_administrator() && all_or_nothing(company_slot, [&] {
           record_ptr r = find_user(name, true);
           return r ? rcdel(company_slot, r) && administrator_remains() : refuse("There is no such user.");
         });
}
