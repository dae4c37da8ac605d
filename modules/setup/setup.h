// The screens on which a firm sets up its company. Each is a form over something that a library keeps: it is
// shown, changed and filed as a whole. The screen's name says which form it is.
#pragma once
#include "modules/document/fields.h"
#include "screen/screen.h"

struct form {
  const char* screen;
  bool (*allowed)();  // tells when it isn't; asked when the screen opens, and again at each filing
  void (*show)();     // into the empty screen
  bool (*file)();     // true: written, and the screen ends
};
extern const form users_form, password_form, defaults_form, settings_form, period_form, series_form,
    rates_form, taxes_form, station_form, preferences_form, pay_taxes_form, wage_codes_form, treatments_form,
    codes_form, card_accounts_form, seed_lists_form, commission_form, fields_form, own_menu_form;

bool is_administrator();

inline field at(const char* label) { return {static_cast<std::uint16_t>(pmtlbl(label))}; }
inline bool is_ticked(field box, int line = 1) { return !box.empty(line); }
inline void tick(field box, bool on, int line = 1) { box.put(on ? "X" : "", line); }
std::string trimmed_text(field, int line = 1);
int lines_of(std::initializer_list<const char*> labels);  // of the longest column

// Writes a list only when the one on file is still the one that was shown: else somebody's work would be
// lost.
bool file_whole(std::initializer_list<const char*> labels, void (*show_into)(record_buffer*),
                const std::function<bool()>& write);

// What the user has changed since the form was shown. Only that is written, where a form has many things: the
// rest may have moved on meanwhile.
void show_form(const std::function<void()>& fill);
field as_shown(field);
bool is_changed(field, int line = 1);
bool may_abandon();  // asks when anything is changed

bool refuse(const std::string& why, field where, int line = 1);  // false; the cursor goes there
bool is_sales_tax_rate(field, int line = 1);                     // these refuse what isn't
bool is_short_state(field, int line = 1);
bool is_date_or_empty(field, int line = 1);

// The account that a field's text names, all 0 for an empty one. False, after a message: none to post to.
bool typed_account(field, int line, composite_account* out);
bool is_account_with(mlDMA account, std::uint32_t flag);  // of gl::flags
std::string name_of_account(mlDMA account);

void warn_of_missing_password();  // without one, ask_supervisor lets everybody pass

// Options of a company or a user, in the columns KEYWORD, VALUE and MEANING: "KEYWORD=value".
void show_options(const std::vector<std::string>& set, bool with_all_known);
bool options_are_sound();
std::vector<std::string> options_on(record_buffer* screen_copy);  // those with a value; null: the screen
bool file_switch(field box, const char* keyword);                 // an option that is Y or absent

// Exports of single forms
int take_user();
int step_user();
int new_user();
int delete_user();
int take_right();
int whole_line();
int explain_option();
int next_month();
int try_scale();
int take_tax_table();
int next_tax_year();
int take_screen();
int restore_screen();
