// The screens DEFAULTS, PERIOD and STATION.
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "captions/captions.h"
#include "get/costing.h"
#include "global_record.h"
#include "masters/default_accounts.h"
#include "record/record.h"
#include "rightskit/rightskit.h"
#include "setup.h"
#include "station/tables.h"
#include "tables/defaults.h"
#include "tables/gl.h"

namespace {

// System Defaults

constexpr struct {
  const char* label;
  int place;
} default_texts[] = {
    {"COMPANY", defaults::settings::company},       {"STATE", defaults::settings::state},
    {"OWNNAME", defaults::settings::own_name},      {"TERMS", defaults::settings::sales_terms},
    {"VTERMS", defaults::settings::purchase_terms}, {"PRICE", defaults::settings::price_code},
    {"SHIPVIA", defaults::settings::ship_via},      {"TAX", defaults::settings::tax_rate},
    {"YEAREND", defaults::settings::year_end},      {"PAYDAYS", defaults::settings::pay_frequency},
    {"REPORT", defaults::settings::report_file}};

// By the number that is stored; every other one is the first.
constexpr const char* costings[] = {"", "OLDEST", "NEWEST", "AVERAGE", "REMOVALS", "STANDARD"};

// The word's position in costings is the number handed over: AVERAGE gives 3, an emptied field 0.
// A field that was left alone counts as filed, without a call.
bool file_costing() {
  const auto chosen = std::find(std::begin(costings), std::end(costings), at("COSTING").text()) - costings;
  return !is_changed(at("COSTING")) || get::choose_costing(0, static_cast<int>(chosen));
}

void show_defaults() {
  const record_ptr company(rcone(0, defaults::record));
  for (const auto& t : default_texts)
    at(t.label).put(text_in(company.get(), defaults::text::settings, t.place));
  const amount costing = number_in(company.get(), defaults::text::settings, defaults::settings::costing);
  // A stored 3 shows AVERAGE; 0, a negative number or 6 shows OLDEST. As the field then counts as
  // unchanged, filing leaves such a number as it is.
  at("COSTING").put(costings[costing > 0 && costing < std::ssize(costings) ? costing : 1]);
  int line = 0;
  for (const auto& a : default_accounts) {
    // An account takes two neighbouring values, its number at place and its profit center right
    // behind it. So no other default may have place + 1 for its own.
    const composite_account account{occ_value(company.get(), defaults::value::accounts, a.place),
                                    {occ_value(company.get(), defaults::value::accounts, a.place + 1)}};
    // Line n shows default_accounts[n - 1], and changed_accounts counts on that order when it goes
    // back from a line to its place.
    at("PURPOSE").put(a.purpose, ++line);
    at("AC").put_linked(account_text(account), account.account, line);
    at("ACNAME").put(name_of_account(account.account), line);
  }
}

// This only tests and collects; file_defaults writes later. After a refusal the list may hold the
// accounts of the lines above, so it is of use only when the result is true.
bool changed_accounts(std::vector<std::pair<int, composite_account>>& changed) {
  for (int line = 1; line <= std::ssize(default_accounts); ++line) {
    if (!is_changed(at("AC"), line)) continue;
    composite_account a;
    if (!typed_account(at("AC"), line, &a)) return false;
    // The copy keeps just the account and its first profit center. Whatever else was typed makes
    // the two differ.
    if (a != composite_account{a.account, {a.centres[0]}})
      return refuse("A default account can have one profit center, and no job.", at("AC"), line);
    const auto& wanted = default_accounts[line - 1];
    // An emptied line has account 0 and skips this test, so a default can be taken away. A default
    // without a kind accepts an account of any kind.
    if (a.account && wanted.kind && !is_account_with(a.account, wanted.kind))
      return refuse(wanted.is_not, at("AC"), line);
    changed.emplace_back(wanted.place, a);
  }
  return true;
}

// Else sold goods would leave the stock, but not its account.
bool names_cost_of_sales() {
  const int stock = line_of_default(defaults::accounts::inventory),
            cost = line_of_default(defaults::accounts::cost_of_sales);
  // The two accounts are held against each other only when one of them was typed over. Otherwise a
  // company that has stored just one of them could not change its other defaults here.
  const bool is_new = is_changed(at("AC"), stock) || is_changed(at("AC"), cost);
  return !is_new || at("AC").empty(stock) || !at("AC").empty(cost) ||
         refuse(
             "Goods that are sold go from Inventory to Cost of goods sold.\rPlease name that account, too.",
             at("AC"), cost);
}

bool file_defaults() {
  std::vector<std::pair<int, composite_account>> accounts;
  // Every test comes before the first write, and changed_accounts has to run here, as it fills the
  // list that is written below.
  if (!is_sales_tax_rate(at("TAX")) || !changed_accounts(accounts) || !names_cost_of_sales() ||
      !is_short_state(at("STATE")))
    return false;
  const bool written = all_or_nothing(0, [&] {
    for (const auto& t : default_texts)
      if (is_changed(at(t.label)) && !put_default_text(0, t.place, trimmed_text(at(t.label)).c_str()))
        return false;
    for (const auto& [place, a] : accounts)
      if (!put_default_account(0, place, a.account, a.centres[0])) return false;
    return file_costing();
  });
  // Read again whether or not the writing succeeded, so that the settings in use follow what is
  // stored.
  read_company_settings();
  if (written && is_changed(at("COMPANY"))) main_menu_changed();  // it stands at its head
  return written;
}

// The open period

void show_period() {
  std::uint16_t last;
  at("FIRST").put_day(current_period(&last));
  at("LAST").put_day(last);
  tick(at("LOCK"), setting_is_on("LOCK PERIOD", -1));
  tick(at("ASK"), setting_is_on("PERIOD OVERRIDE", -1));
}

// A day that the user has left alone stays as somebody else may have set it meanwhile.
bool file_period() {
  const field first = at("FIRST"), last = at("LAST");
  if (!is_date_or_empty(first) || !is_date_or_empty(last)) return false;
  read_company_settings();
  // These are the days as stored now, and only a typed one replaces its own. If just LAST was
  // typed, it is tested below against the stored first day, not the one on the screen.
  std::uint16_t ends, begins = current_period(&ends);
  if (is_changed(first)) begins = first.day();
  if (is_changed(last)) ends = last.day();
  // An end of 0 means that none is set, and passes. A period of a single day passes, too.
  if (ends && ends < begins) return refuse("The period can't end before it begins.", last);
  const bool written = all_or_nothing(0, [&] {
    // The days go together, even if one alone was typed; if neither was, the stored period isn't
    // written at all.
    return file_switch(at("LOCK"), "LOCK PERIOD") && file_switch(at("ASK"), "PERIOD OVERRIDE") &&
           (!(is_changed(first) || is_changed(last)) || set_period(0, begins, ends));
  });
  read_company_settings();
  return written;
}

// 1 to 31; day numbers count on without gaps. 0 behind the calendar's last day.
int day_of_month(std::uint16_t day) {
  char date[12];
  // March 15, 2024 is 03152024, read as 3152024: divided by 10000 that leaves 315, and the
  // remainder by 100 is 15. The lost leading zero does no harm.
  return num_text_to_long(date_day_to_mmddyyyy(day, date)) / 10000 % 100;
}

// Goes on until the next day is a 1st, or has no date and gives 0. The limit keeps the 16-bit
// number from starting over at 0. A day that ends its month comes back unchanged.
std::uint16_t end_of_month(std::uint16_t day) {
  while (day < UINT16_MAX && day_of_month(day + 1) > 1) ++day;
  return day;
}

// This workstation

constexpr struct {
  const char *label, *key;
  bool seed = false;  // only seed companies have the field
} station_settings[] = {{"ID", "STATION ID"}, {"SCALE", "SCALE PORT"}, {"DEALERS", "DEALER SOCKET", true}};

bool may_set_up_station() {
  return user_has_right(area::administrator | area::station_setup, 0, may::special);
}

void show_station() {
  char value[200];
  for (const auto& s : station_settings)
    if (!s.seed || seed_mode()) at(s.label).put(get_station_setting(s.key, value, sizeof value) ? value : "");
  // ID shows the stored setting, NOW the code that the program has at present; the two can differ.
  at("NOW").put(get_global_record()->station_code);
}

// The test for a seed company has to come before the field is asked for, as other companies don't
// have it. The first setting that fails ends the loop, and those behind it are not tried.
bool file_station() {
  for (const auto& s : station_settings)
    if ((!s.seed || seed_mode()) && is_changed(at(s.label)) &&
        !put_station_setting(s.key, trimmed_text(at(s.label)).c_str()))
      return false;
  return true;
}

}

const form defaults_form{"DEFAULTS", is_administrator, show_defaults, file_defaults};
const form period_form{"PERIOD",
                       []() -> bool { return user_has_right(area::ledger, right_to::periods, may::edit); },
                       show_period, file_period};
const form station_form{"STATION", may_set_up_station, show_station, file_station};

// The month behind the period on the screen; without one, this month.
int next_month() {
  const std::uint16_t last = at("LAST").day();
  // After March 31 comes April 1. Without a last day, on the 15th, today + 1 - 15 is the 1st of
  // this month.
  const auto first = static_cast<std::uint16_t>(last ? last + 1 : today() + 1 - day_of_month(today()));
  at("FIRST").put_day(first);
  // A period that ended on March 15 is followed by March 16 to 31, not by a full month. Both days
  // are only put on the screen; file_period stores them.
  at("LAST").put_day(end_of_month(first));
  at("FIRST").go();
  return 0;
}

// With the port on the screen, which is filed for that.
int try_scale() {
  // This files outside the form's own course, so it asks for the right itself. If filing fails,
  // the scale isn't tried.
  if (!may_set_up_station() || !file_station()) return 0;
  show_form(show_station);
  char weight[24], unit[10];
  if (!scale_weight(weight, unit)) {
    show_alert(alert::plain, "The scale gives no steady weight.");
    return 0;
  }
  show_alert(alert::plain, ("The scale shows " + quantity_text(text_to_int64(weight)) + " " + unit).c_str());
  return 0;
}
