// The screens USERS, with a line of rights for each kind of work, and PASSWORD.
#include <string.h>
#include "alerts/alerts.h"
#include "alerts/choices.h"
#include "alerts/texts.h"
#include "bookkit/bookkit.h"
#include "dataset/dataset.h"
#include "global_record.h"
#include "record/record.h"
#include "rightskit/rightskit.h"
#include "rightskit/statements.h"
#include "setup.h"
#include "tables/name.h"

namespace {

// Modules ask for one of the two rights to delete; the screen gives both.
constexpr std::uint32_t deleting = may::remove | may::remove_document;
// Each of these sets contains the one before: posting is all of voiding and refile, voiding all of
// keeping and void_document. A bit added to keeping reaches every work that names one of the
// three.
constexpr std::uint32_t keeping = may::open | may::file | may::edit | deleting;
constexpr std::uint32_t voiding = keeping | may::void_document, posting = voiding | may::refile;
constexpr std::uint32_t limit = may::own_salesman_only, special = may::special;
// The work with the printers is kept under this whole mask as its area, and give_areas_of knows it
// by comparing with the mask.
constexpr std::uint32_t any_part =
    area::ledger | area::purchases | area::sales | area::inventory | area::payroll;

// A column may stand for several bits, and the work's own rights choose among them. OPEN gives
// open for sales invoices but setup for the printers, because each of these works names only one
// of the two.
constexpr struct {
  const char* label;
  std::uint32_t rights;
} right_columns[] = {
    {"OPEN", may::open | may::setup}, {"FILE", may::file},  {"EDIT", may::edit}, {"REFILE", may::refile},
    {"VOID", may::void_document},     {"DELETE", deleting}, {"OWN", limit},      {"SPECIAL", special}};

struct work {
  const char* title;
  std::uint32_t area;
  // Together with the area this finds the user's entry in rights_in. Two works may share an entry
  // when their rights don't overlap: "Inventory changes" has the posting rights and "Putting old
  // orders away" has special, so neither line touches the bits of the other.
  int function;
  std::uint32_t rights;  // that are ever asked for
  const char* note = "";
  std::uint32_t part = 0;  // further areas that it needs
  bool seed = false;
};
// The title is also the key by which work_in finds the row again, so no two may be alike.
constexpr work works[] = {
    {"Sales invoices", area::sales, right_to::sales_invoices, posting | limit | special, "", area::inventory},
    {"Point of sale", area::sales, right_to::point_of_sale, may::open | limit | special, "", area::inventory},
    {"Customers", area::sales, right_to::customers, keeping | special, "Special: sell over the credit limit"},
    {"Sales orders", area::sales, right_to::sales_orders, voiding | limit | special,
     "Edit: also pass a customer's hold", area::orders | area::inventory},
    {"Quotations", area::sales, right_to::quotations, voiding | limit | special, "",
     area::orders | area::inventory},
    {"Sales tax places", area::sales, right_to::tax_places, may::edit},
    {"Items", area::inventory, right_to::items, keeping | may::refile | special,
     "Refile: correct the cost of a lot"},
    {"Serials, lots, locations", area::inventory, right_to::serials, keeping, "", area::serials},
    {"Inventory changes", area::inventory, right_to::inventory_changes, posting},
    {"Processing sheets", area::inventory, right_to::processing, voiding | limit | special, "", 0, true},
    {"Blend sheets", area::inventory, right_to::blends, voiding | special, "", 0, true},
    {"Putting old orders away", area::inventory, right_to::inventory_changes, special, "", 0, true},
    {"Vendors", area::purchases, right_to::vendors, keeping},
    {"Purchase invoices", area::purchases, right_to::purchase_invoices, posting | limit | special},
    {"Purchase orders", area::purchases, right_to::purchase_orders, voiding | special,
     "Edit: also pass a vendor's hold", area::purchase_orders},
    {"Accounts", area::ledger, right_to::accounts, keeping},
    {"Journal entries", area::ledger, right_to::journal, posting},
    {"Open period", area::ledger, right_to::periods, may::edit | special, "Special: file outside the period"},
    {"Exchange rates", area::ledger, right_to::exchange_rates, may::edit},
    {"Employees", area::payroll, right_to::employees, keeping},
    {"Paychecks", area::payroll, right_to::paychecks, posting | special, "Special: pay who has left"},
    {"Payroll batch", area::payroll, right_to::payroll_batch, may::file | special, "", area::time_tickets},
    {"Time tickets", area::payroll, right_to::time_tickets, keeping | special, "", area::time_tickets},
    {"Jobs", area::jobs, right_to::jobs, keeping | special},
    {"Billing of jobs", area::sales, right_to::job_billing, special, "Special: pass a hold, un-bill a line"},
    {"Recommendations", area::sales, right_to::recommendations, keeping},
    {"Financial statements", area::ledger, right_to::statements, keeping},
    {"Receipts", area::sales, right_to::receipts, posting},
    {"Checks", area::purchases, right_to::checks, posting},
    {"Printers, fonts, till", any_part, right_to::printers, may::setup,
     "To save a printer takes the supervisor password"},
};

constexpr struct {
  const char* label;
  std::uint32_t area;
} area_boxes[] = {{"ADMIN", area::administrator},  {"SYSOP", area::station_setup},
                  {"BALANCES", area::balances},    {"REPORTS", area::reports},
                  {"SALES", area::sales},          {"ORDERS", area::orders},
                  {"STOCK", area::inventory},      {"SERIALS", area::serials},
                  {"BUYING", area::purchases},     {"BUYORDERS", area::purchase_orders},
                  {"LEDGER", area::ledger},        {"PAYROLL", area::payroll},
                  {"TICKETS", area::time_tickets}, {"JOBS", area::jobs}};

const work* work_in(int line) {
  const std::string title = at("WORK").text(line);
  const work* found =
      std::find_if(std::begin(works), std::end(works), [&](const work& w) { return title == w.title; });
  return found == std::end(works) ? nullptr : found;
}

// `name` empty: nobody. Not on file: a new one of that name.
user_account user_named(const std::string& name, bool* on_file = nullptr) {
  for (const user_account& user : all_users()) {
    if (text_compare_nocase(user.name.c_str(), name.c_str())) continue;
    // The flag is only ever set to true, so a caller has to begin with false.
    if (on_file) *on_file = true;
    return user;
  }
  return {name};
}

// Makes an entry without rights when there is none, so the caller can always write to it. The
// reference should not be kept over another call, since adding an entry may move the others.
std::uint32_t& rights_in(user_account& user, std::uint32_t area, int function) {
  for (user_right& given : user.rights)
    if (given.area == area && given.function == function) return given.rights;
  return user.rights.emplace_back(area, function, 0).rights;
}

// Passwords on the screen

struct typed_password {
  std::string text;
  explicit typed_password(const char* label) : text(at(label).text()) {}
  // Runs at every way out of the filing, refusals included. Unlike memset, explicit_bzero is not
  // left out by the compiler when the text isn't read again.
  ~typed_password() { explicit_bzero(text.data(), text.size()); }
};

void forget_password(const char* label) {
  PWS* const task = current_pws();
  // Stars of the same length go over the old characters before the field is emptied.
  at(label).put(std::string(text_length(occ_text(0, at(label), 1)), '*'));
  at(label).put("");
  // For the field with the cursor the task holds the text in two buffers besides, which are
  // cleared whole.
  if (!at(label).is_current()) return;
  explicit_bzero(task->edit_text, sizeof task->edit_text);
  explicit_bzero(task->before_text, sizeof task->before_text);
}

// Takes both fields from the screen.
bool is_typed_twice(const typed_password& password) {
  // The fields are emptied whether the two agree or not, so the caller must have taken its own
  // copy before. Two empty fields agree: file_user goes on with that, while file_password has
  // refused an empty password earlier.
  const typed_password again("AGAIN");
  forget_password("PW");
  forget_password("AGAIN");
  return password.text == again.text ||
         refuse("The passwords are not the same. Please type them again.", at("PW"));
}

// Showing a user

constexpr char new_one[] = "A new user.";

// The full name without braces: in them it would stand in the field instead of the name to sign on with.
void list_users() {
  droplist_add(drop_list::first_title, "Users", at("USER"));
  for (const user_account& user : all_users())
    droplist_add(drop_list::entry,
                 (user.full_name.empty() ? user.name : user.name + "; - " + user.full_name).c_str(),
                 at("USER"));
}

// Takes the user by value, because rights_in adds an empty entry for each work he has no rights
// for, and these are not meant for the caller's user.
void show_rights(user_account user) {
  for (const auto& box : area_boxes) tick(at(box.label), user.areas[0] & box.area);
  int line = 0;
  for (const work& w : works) {
    if (w.seed && !seed_mode()) continue;
    at("WORK").put(w.title, ++line);
    at("NOTE").put(w.note, line);
    // One bit is enough for a tick: DELETE is ticked for a user who has only one of the two rights
    // to delete.
    for (const auto& column : right_columns)
      tick(at(column.label), rights_in(user, w.area, w.function) & w.rights & column.rights, line);
  }
}

// Who has only had parts of the system ticked may not work there yet. That he may list files for reports,
// which stands under function 0, doesn't help him.
bool may_work(const user_account& user) {
  // Under function 0 the setup bit is left out, while under any other function it counts: a user
  // with nothing but the printers may work.
  const auto counts = [](const user_right& given) {
    return given.rights & (given.function ? ~0u : ~may::setup);
  };
  return user.areas[0] & area::administrator || std::ranges::any_of(user.rights, counts);
}

// The first state that fits is told, in the order in which they have to be settled: a user without
// password and rights is told of the password first.
const char* state_of(const user_account& user, bool on_file) {
  if (user.name.empty()) return "Type a name, or pick one.";
  if (!on_file) return new_one;
  if (!user.has_password) return "Needs a password to sign on.";
  if (!may_work(user)) return "Has no rights yet.";
  return user.areas[0] & area::administrator ? "An administrator has every right." : "";
}

void show_user(const std::string& name, const std::string& told = "") {
  bool on_file = false;
  const user_account user = user_named(name, &on_file);
  // Everything is put inside show_form, so that none of it counts as changed. The name comes from
  // the user's entry, so one typed in other letters appears as it is on file.
  show_form([&] {
    at("USER").put(user.name);
    at("NAME").put(user.full_name);
    tick(at("ACTIVE"), user.may_sign_on);
    at("SALESMAN")
        .put_linked(text_in(record_ptr(rcred(company_slot, user.salesman)).get(), name::text::code),
                    user.salesman);
    at("@").put(told.empty() ? state_of(user, on_file) : told);
    show_rights(user);
    show_options(user.settings, false);
  });
  list_users();
}

// Whoever enters the next user types his password soon, which has no business among the rights.
void begin_next_user(const std::string& told = "") {
  show_user("", told);
  screen_page(1);
  at("USER").go();
}

// The name as it was put up, not what may just have been typed over it. So delete_user removes the
// user whose rights are on the screen.
std::string shown_user() { return as_shown(at("USER")).text(); }

// Filing him

// Only the boxes that were changed: another administrator may have taken a right away meanwhile.
void take_rights(user_account& user) {
  // The user was read afresh by file_user, so a box that wasn't changed keeps what is on file now,
  // not what was shown.
  for (const auto& box : area_boxes)
    if (is_changed(at(box.label)))
      user.areas[0] = is_ticked(at(box.label)) ? user.areas[0] | box.area : user.areas[0] & ~box.area;
  for (int line = at("WORK").lines(); line > 0; --line) {
    const work* const w = work_in(line);
    if (!w) continue;
    std::uint32_t& given = rights_in(user, w->area, w->function);
    // Only bits that the work asks for are touched. With OPEN ticked for sales invoices, open and
    // setup are cut down to open; a column without any such bit changes nothing.
    for (const auto& column : right_columns)
      if (const std::uint32_t bits = column.rights & w->rights; is_changed(at(column.label), line))
        given = is_ticked(at(column.label), line) ? given | bits : given & ~bits;
  }
  // Who writes reports may list the files of his areas.
  for (const std::uint32_t a :
       {area::ledger, area::purchases, area::sales, area::inventory, area::payroll, area::jobs}) {
    // Has to follow the loop over the area boxes, as it goes by the areas after the change. When
    // reports or the area is taken off, the right to list its files goes too.
    std::uint32_t& given = rights_in(user, a, 0);
    given = user.areas[0] & area::reports && user.areas[0] & a ? given | may::setup : given & ~may::setup;
  }
  // Entries that rights_in made on the way, or that lost their last bit, are dropped before the
  // user is filed.
  std::erase_if(user.rights, [](const user_right& given) { return !given.rights; });
}

bool file_user() {
  user_account user = user_named(trimmed_text(at("USER")));
  if (user.name.empty()) return refuse("Please type the name with which the user signs on.", at("USER"));
  // Text without a link means that the look-up found no such salesman.
  if (!at("SALESMAN").empty() && !at("SALESMAN").link())
    return refuse("There is no salesman " + at("SALESMAN").text() + ".", at("SALESMAN"));
  if (!options_are_sound()) return false;
  // Stands behind the other checks because is_typed_twice empties the fields: a refusal for the
  // salesman or the options doesn't cost the typed password.
  const typed_password password("PW");
  if (!is_typed_twice(password)) return false;
  if (is_changed(at("NAME"))) user.full_name = trimmed_text(at("NAME"));
  if (is_changed(at("ACTIVE"))) user.may_sign_on = is_ticked(at("ACTIVE"));
  if (is_changed(at("SALESMAN"))) user.salesman = at("SALESMAN").empty() ? 0 : at("SALESMAN").link();
  // The options are replaced as a whole as soon as one differs from the copy, unlike the rights,
  // which are taken box by box.
  if (options_on(nullptr) != options_on(as_shown(at("VALUE")).copy)) user.settings = options_on(nullptr);
  take_rights(user);
  if (!put_user(user, password.text.c_str())) return false;
  // The user was read before the filing, so has_password doesn't know of a password given just
  // now, and the typed text is asked for as well.
  const bool lacks_password = !user.has_password && password.text.empty();
  begin_next_user(user.name + (lacks_password    ? " is filed, without a password."
                               : !may_work(user) ? " is filed, without any right."
                                                 : " is filed."));
  return false;  // the screen stays for the next one
}

bool file_password() {
  const char* const user = get_global_record()->user_name;
  // Both are copied before the fields are emptied below, and the old one is still needed for
  // sign_on.
  const typed_password before("OLD"), password("PW");
  if (password.text.empty()) return refuse("Please choose a password.", at("PW"));
  if (!is_typed_twice(password)) return false;
  forget_password("OLD");
  // The present password is proved by signing on with it, and only then is the new one set. The
  // name goes in as a copy, since user points into the global record itself.
  if (!sign_on(std::string(user).c_str(), before.text.c_str()))
    return refuse("Your present password is wrong. Nothing was changed.", at("OLD"));
  return set_password(user, password.text.c_str());
}

// Somebody else may get his name one day.
bool take_off_who_authorise(const std::string& name) {
  constexpr const char* option = "AUTHORIZEPAYMENT";
  char users[500] = "";
  get_setting(nullptr, -1, option, users, sizeof users - 1);
  // When the name wasn't in the list there is nothing to write, and that is a success.
  return !list_remove_items(users, name.c_str()) || put_setting(0, option, users);
}

bool sells_goods(const work& w) { return w.part & area::inventory; }

// Counts the ticks in all lines that sell goods. take_right asks when the new tick is already
// there, so its first one makes 1; whole_line asks before it ticks, so there the first is 0.
int rights_to_sell() {
  int ticked = 0;
  for (int line = at("WORK").lines(); line > 0; --line)
    if (const work* const w = work_in(line); w && sells_goods(*w))
      for (const auto& column : right_columns) ticked += is_ticked(at(column.label), line);
  return ticked;
}

// A right is of no use without its part of the system, which is ticked with it. Only Inventory can be missing
// where somebody sells: he does so by description then. So it comes with his first right to sell, which the
// administrator is told, and stays off once he has taken it off.
void give_areas_of(const work& w, bool is_first_to_sell) {
  if (w.area == any_part) return;  // whichever he has
  // With a second right for sales invoices, sales and inventory are cut down to sales, so a box
  // for Inventory that was taken off stays off. A work of Inventory itself, such as Items, ticks
  // it each time.
  const bool stays_off = sells_goods(w) && !is_first_to_sell;
  const std::uint32_t given = (w.area | w.part) & ~(stays_off ? area::inventory : 0);
  // The message goes into the copy as well, or it would count as a change of the user's.
  if (given & area::inventory && !is_ticked(at("STOCK")))
    for (const field f : {at("@"), as_shown(at("@"))}) f.put("Inventory was ticked, too.");
  for (const auto& box : area_boxes)
    if (box.area & given) tick(at(box.label), true);
}
}

const form users_form{"USERS", is_administrator, [] { show_user(""); }, file_user};
const form password_form{"PASSWORD", [] { return true; },
                         [] { at("USER").put(get_global_record()->user_name); }, file_password};

int take_user() {
  const std::string typed = trimmed_text(at("USER"));
  // Leaving the field with the same name must end here, or the user would be asked about
  // abandoning changes and the form filled anew.
  if (current_pws()->reqevent == field_event::esc ||
      !text_compare_nocase(typed.c_str(), shown_user().c_str()))
    return 0;
  bool on_file = false, shown_is_on_file = false;
  user_named(typed, &on_file);
  user_named(shown_user(), &shown_is_on_file);
  // Both names are new, so only the name is put in and the rest of the screen stays. It goes into
  // the copy too, and so is no change by itself.
  if (!on_file && !shown_is_on_file && !typed.empty()) {  // what was entered before the name is his
    for (const field f : {at("USER"), as_shown(at("USER"))}) f.put(typed);
    for (const field f : {at("@"), as_shown(at("@"))}) f.put(new_one);
  } else if (may_abandon()) {
    show_user(typed);
  } else {
    // The user chose to keep the changes, so the name goes back to the one they belong to.
    at("USER").put(shown_user());
    at("USER").go();
  }
  return 0;
}

// The argument is N for the next, P for the previous; behind the last comes the first.
int step_user() {
  const std::vector<user_account> all = all_users();
  const int count = static_cast<int>(all.size()), step = *current_pws()->request_text == 'P' ? -1 : 1;
  int n = 0;
  while (n < count && text_compare_nocase(all[n].name.c_str(), shown_user().c_str())) ++n;
  if (!count || !may_abandon()) return 0;
  // With three users, N on the last gives (2 + 1 + 3) % 3 = 0, the first, and P on the first gives
  // 2, the last. A name that isn't on file leaves n at 3: P then gives 2, but N would give 1, so
  // it is sent to 0 by itself. The test for no users above keeps the division from zero.
  show_user(all[n == count && step > 0 ? 0 : (n + step + count) % count].name);
  at("USER").go();
  return 0;
}

int new_user() {
  if (may_abandon()) begin_next_user();
  return 0;
}

int delete_user() {
  const std::string name = shown_user();
  // The steps run in this order: only a clear yes goes on, then the name leaves the list of who
  // may authorise and the user is removed, both within one all_or_nothing.
  if (name.empty() ||
      ask_yes_no(message::caution | message::loses_work,
                 with_backslashes("Delete the user " + name).c_str()) != 1 ||
      !all_or_nothing(0, [&] { return take_off_who_authorise(name) && remove_user(name.c_str()); }))
    return 0;
  begin_next_user(name + " is deleted.");
  return 0;
}

int take_right() {
  const int line = current_pws()->curline;
  const work* const w = work_in(line);
  for (const auto& column : right_columns) {
    const field box = at(column.label);
    // A tick taken off needs nothing more: the areas stay as they are.
    if (!box.is_current() || !is_ticked(box, line)) continue;
    if (w && w->rights & column.rights) {
      give_areas_of(*w, rights_to_sell() == 1);
      return 0;
    }
    // The work never asks for this right, so the tick is taken back and can't be filed.
    tick(box, false, line);
    show_notice("This right isn't asked for here.", 0, 0, 1);
  }
  return 0;
}

// All rights of the cursor's line but the limit; none when it has them all.
int whole_line() {
  const int line = current_pws()->curline;
  const bool in_list = std::any_of(std::begin(right_columns), std::end(right_columns),
                                   [](const auto& column) { return at(column.label).is_current(); });
  const work* const w = in_list ? work_in(line) : nullptr;
  if (!w) {
    show_notice("Go to a line of the rights first.", 0, 0, 1);
    return 0;
  }
  const std::uint32_t all = w->rights & ~limit;
  // One missing right is enough to give them all. With only OPEN ticked the first call fills the
  // line, and the second, finding nothing missing, empties it.
  const bool give = std::any_of(std::begin(right_columns), std::end(right_columns), [&](const auto& column) {
    return column.rights & all && !is_ticked(at(column.label), line);
  });
  // Has to come before the ticks below, since it goes by whether there was any right to sell until
  // now.
  if (give) give_areas_of(*w, !rights_to_sell());
  // OWN is passed over, because limit was taken out of all: its tick stays as the administrator
  // left it.
  for (const auto& column : right_columns)
    if (column.rights & all) tick(at(column.label), give, line);
  field{current_pws()->curprompt}.go(line);
  return 0;
}
