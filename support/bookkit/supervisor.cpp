// The supervisor's password: one for each company, kept as a salted hash.
#include <string.h>
#include "alerts/alerts.h"
#include "bookkit.h"
#include "pws.h"
#include "record/record.h"
#include "rightskit/rightskit.h"
#include "slotio/items.h"
#include "tables/defaults.h"

namespace {

// Checks what is typed against the password in the defaults record of a database, and replaces or
// removes that password. Both checks read it through stored_password, and changes go through
// store. ask_supervisor and change_supervisor_password put the questions to the user and work on
// database 0.
constexpr int longest_password = 99;
constexpr int field = defaults::text::settings, place = defaults::settings::supervisor_password;

// Holds a password only as long as its scope lasts: each way out of a function wipes it, and
// explicit_bzero, unlike memset, isn't dropped as a useless write.
struct typed_text {
  char text[longest_password + 1] = "";
  ~typed_text() { explicit_bzero(text, sizeof text); }
};

bool store(int database, const char* hash) {
  record_ptr settings(rconel(database, defaults::record));
  if (!settings) return false;
  occ_put_text2(settings.get(), field, place, hash);
  return rcwrtd(database, settings) != 0;
}

// Older databases hold it as it was typed: that goes with the first look.
std::string stored_password(int database) {
  const std::string stored = text_in(record_ptr(rcone(database, defaults::record)).get(), field, place);
  char hash[longest_password + 1];
  if (!is_password_hash(stored.c_str()) && hash_password(stored.c_str(), hash, longest_password))
    store(database, hash);
  return stored;
}

}

int supervisor_password_set(int database) { return !stored_password(database).empty(); }

int check_supervisor_password(int database, const char* typed) {
  return password_matches(stored_password(database).c_str(), typed);
}

int ask_supervisor() {
  // Without a password nobody is asked.
  if (!supervisor_password_set(0)) return 1;
  for (int tries = 0; tries < 2; ++tries) {
    typed_text t;
    ask_text(message::masked, "Enter supervisor password:", 10, 20, t.text, "", longest_password);
    // An empty entry gives up at once and doesn't count as a wrong try.
    if (!*t.text) return 0;
    if (check_supervisor_password(0, t.text)) return 1;
    show_notice(" \376    Incorrect Password    \376 ", 0, 0, 1);
  }
  return 0;
}

int change_supervisor_password() {
  flag_scope quiet(current_pws(), flag::quiet);
  const bool may = user_has_right(area::administrator | area::station_setup, 0, may::special);
  // The right is looked up under the quiet flag; the alerts and questions from here on are put
  // with it off.
  flag_scope loud(current_pws(), flag::quiet, false);
  if (!may) {
    show_alert(alert::plain,
               "You can't change the supervisor password unless you have Administrator privilege.");
    return 0;
  }
  typed_text first, again;
  if (!ask_text(message::masked, "New supervisor password:", 10, 20, first.text, "", longest_password))
    return 0;
  if (!ask_text(message::masked, "Type it again:", 10, 20, again.text, "", longest_password)) return 0;
  if (strcmp(first.text, again.text)) {
    show_alert(alert::plain, "The passwords are not the same. Nothing was changed.");
    return 0;
  }
  char hash[longest_password + 1] = "";
  // The same empty entry twice means removal, and that is asked once more before the text is
  // overwritten.
  if (!*first.text) return ask_yes_no(message::caution, "Remove the supervisor password") && store(0, "");
  return hash_password(first.text, hash, longest_password) && store(0, hash);
}
