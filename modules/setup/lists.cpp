// The screens SERIES, RATES and TAXES.
#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "bookkit/bookkit.h"
#include "forex/forex.h"
#include "global_record.h"
#include "levycalc/levycalc.h"
#include "record/record.h"
#include "rightskit/rightskit.h"
#include "seriesdefs/seriesdefs.h"
#include "setup.h"

namespace {

// Number series

enum class firms { all, seed, others };

// Module, key and kind together name a stored number, and stored_number compares all three. For
// seed firms, orders and quotations share "ko" and "on", and only the kinds 1 and 2 keep them
// apart, as 1 to 3 do for the sorts of pay under "py" and "no". A title may stand here twice, once
// for seed firms and once for the others.
constexpr struct series {
  const char *title, *module, *key;
  int kind = 1;
  firms used_by = firms::all;
} all_series[] = {
    {"Sales invoices", "nv", "nv", 1, firms::others},
    {"Sales orders", "ko", "ko", 1, firms::others},
    {"Quotations", "quote", "qn", 1, firms::others},
    {"Sales invoices", "", "nv", 1, firms::seed},
    {"Sales orders", "ko", "on", 1, firms::seed},
    {"Quotations", "ko", "on", 2, firms::seed},
    {"Cash receipts", "cr", "no"},
    {"Purchase orders", "bq", "bq"},
    {"Purchase invoices", "vb", "vb"},
    {"Checks", "cd", "no"},
    {"Journal entries", "jn", "no"},
    {"Inventory changes", "ic", "no", 1, firms::others},
    {"Inventory used on jobs", "invjob", "no", 1, firms::others},
    {"Jobs", "job", "nu", 1, firms::others},
    {"Paychecks", "py", "no"},
    {"Direct deposits", "py", "no", 2},
    {"Pay in cash", "py", "no", 3},
    {"Recommendations", "agronote", "in", 1, firms::others},
    {"Processing sheets", "process", "pn", 1, firms::seed},
    {"Receivers", "receiver", "pn", 1, firms::seed},
    {"Blend sheets", "blend", "pn", 1, firms::seed},
    {"Varieties", "inventory", "nm", 1, firms::seed},
    {"Pallet tags", "ko", "pt", 1, firms::seed},
};

// Those that this company numbers by: a line each.
std::vector<series> own_series() {
  std::vector<series> own;
  // A series for all firms is kept at once. Otherwise both sides must agree: for firms::others the
  // left side is false, which fits only while seed_mode() is 0.
  for (const series& s : all_series)
    if (s.used_by == firms::all || (s.used_by == firms::seed) == (seed_mode() != 0)) own.push_back(s);
  return own;
}

const char* station() { return get_global_record()->station_code; }

// The first entry that fits gives its number, and without one the result is empty. The column NEXT
// asks with an empty workstation, OWN with the code of this station.
std::string stored_number(const series& s, const char* workstation) {
  for (const module_setting& e : module_settings(0))
    if (e.module == s.module && e.key == s.key && e.kind == s.kind &&
        !text_compare_nocase(e.workstation.c_str(), workstation))
      return e.value;
  return {};
}

void show_series() {
  int line = 0;
  for (const series& s : own_series()) {
    at("SERIES").put(s.title, ++line);
    at("NEXT").put(stored_number(s, ""), line);
    at("OWN").put(stored_number(s, station()), line);
  }
  at("NOW").put(station());
}

// Of numbers that begin with the same letters: others are a series of their own. A number may have more
// digits than an integer holds.
bool lies_before(const std::string& number, const std::string& other) {
  // Finds where the closing digits start: at 3 in INV0099. If there are digits alone, npos + 1
  // wraps to 0. If there are none at the end, it is the length.
  const auto digits_of = [](const std::string& n) { return n.find_last_not_of("0123456789") + 1; };
  // INV0099 and INV0100 both have their digits from 3 on, behind the same letters, so they can be
  // compared. A99 and INV0100 can't, and may_set then asks nothing.
  const std::size_t at = digits_of(number);
  return at == digits_of(other) && !number.compare(0, at, other, 0, at) &&
         num_text_compare(number.c_str() + at, other.c_str() + at) > 0;
}

// Documents may have been filed while the screen was open.
bool may_set(const series& s, const module_setting& e) {
  const std::string stored = stored_number(s, e.workstation.c_str());
  if (e.value.empty() || !lies_before(e.value, stored)) return true;
  // Two plain C texts can't be added. The brackets join the stored number first, so the title
  // meets a std::string.
  const std::string question = s.title + (" have reached " + stored) + ". Set them back to " + e.value;
  return ask_yes_no(message::caution, with_backslashes(question).c_str()) == 1;
}

bool file_series() {
  const std::vector<series> own = own_series();
  std::vector<module_setting> changed;
  for (int line = 1, count = at("SERIES").lines(); line <= count; ++line)
    for (const field column : {at("NEXT"), at("OWN")}) {
      if (!is_changed(column, line)) continue;
      const series& s = own[line - 1];
      changed.push_back(
          {s.module, s.key, s.kind, column == at("OWN") ? station() : "", trimmed_text(column, line)});
      // The questions come before the writing starts. A no puts the cursor on the field and ends
      // the filing with nothing written, not even the lines that were accepted before it.
      if (!may_set(s, changed.back())) {
        column.go(line);
        return false;
      }
    }
  return all_or_nothing(0, [&] {
    return std::all_of(changed.begin(), changed.end(), [](const auto& e) { return put_module_entry(0, e); });
  });
}

// Lists that are filed whole

bool is_blank(std::initializer_list<const char*> labels, int line) {
  // Spaces alone count as empty. The callers skip such lines, so clearing all fields of a line is
  // how an entry leaves the list.
  return std::all_of(labels.begin(), labels.end(),
                     [&](const char* label) { return trimmed_text(at(label), line).empty(); });
}

// Exchange rates

const auto rate_columns = {"CODE", "FROM", "RATE"};

// The form calls this with nullptr, file_whole with a scratch record. As one function writes both,
// equal data give equal texts, and file_whole can compare them.
void show_rates_in(record_buffer* screen) {
  int line = 0;
  for (const exchange_rate& e : exchange_rates(0)) {
    at("CODE").in(screen).put(e.code, ++line);
    put_day_in(at("FROM").in(screen).data(), at("FROM"), line, e.first_day);
    at("RATE").in(screen).put_number(e.rate, line);
  }
}

bool file_rates() {
  std::vector<exchange_rate> rates;
  for (int line = 1, count = lines_of(rate_columns); line <= count; ++line) {
    if (is_blank(rate_columns, line)) continue;
    const exchange_rate e{trimmed_text(at("CODE"), line), day_in(0, at("FROM"), line),
                          at("RATE").number(line)};
    if (e.code.size() != 3) return refuse("A currency has three letters, such as EUR.", at("CODE"), line);
    // The day in e was read before this check, but nothing uses it until the check has passed.
    if (!is_date_or_empty(at("FROM"), line)) return false;
    if (e.rate <= 0) return refuse("A rate is more than 0.", at("RATE"), line);
    for (const exchange_rate& earlier : rates)
      if (earlier.code == e.code && earlier.first_day == e.first_day)
        return refuse(e.code + " has two rates for this day.", at("FROM"), line);
    rates.push_back(e);
  }
  // Sorting waits until the loop is done, as the refusals name lines as they were typed. EUR from
  // 1 January comes before EUR from 1 July, and both before USD. No two rates tie, since the loop
  // has refused doubles.
  std::sort(rates.begin(), rates.end(), [](const auto& a, const auto& b) {
    return std::tie(a.code, a.first_day) < std::tie(b.code, b.first_day);
  });
  return file_whole(rate_columns, show_rates_in, [&] { return put_exchange_rates(0, rates); });
}

// Sales tax

const auto tax_columns = {"TAX", "STATE", "CITY", "ZIP", "FROM", "RATE", "AC"};

void show_taxes_in(record_buffer* screen) {
  int line = 0;
  for (const tax_place& p : tax_places(0)) {
    composite_account account;
    for (int part = 0; part < account.parts; ++part) account[part] = p.account[part];
    at("TAX").in(screen).put(p.name, ++line);
    at("STATE").in(screen).put(p.state, line);
    at("CITY").in(screen).put(p.city, line);
    at("ZIP").in(screen).put(p.postal_code, line);
    put_day_in(at("FROM").in(screen).data(), at("FROM"), line, p.first_day);
    // A place without a rate leaves the field empty, which differs from a rate of 0. file_taxes
    // keeps that apart by setting p.rate only where something is typed.
    if (p.rate) at("RATE").in(screen).put_number(*p.rate, line);
    at("AC").in(screen).put_linked(account_text(account), account.account, line);
  }
}

// The line breaks keep the parts from running together: "AB" and "C" differ from "A" and "BC".
// Capitals make Iowa and IOWA one place. The tax's name isn't in the key, so two names for one
// place and day are refused as well.
std::string place_and_day(const tax_place& p) {
  std::string text = p.state + '\n' + p.city + '\n' + p.postal_code + '\n' + std::to_string(p.first_day);
  return text_upper(text.data());
}

bool file_taxes() {
  constexpr std::size_t longest_name = 9;  // as invoices keep it
  std::vector<tax_place> places;
  for (int line = 1, count = lines_of(tax_columns); line <= count; ++line) {
    if (is_blank(tax_columns, line)) continue;
    const auto text = [&](const char* label) { return trimmed_text(at(label), line); };
    tax_place p{text("TAX"), text("STATE"), text("CITY"), text("ZIP"), day_in(0, at("FROM"), line)};
    if (!at("RATE").empty(line)) p.rate = at("RATE").number(line);
    composite_account account;
    if (p.name.size() > longest_name)
      return refuse("The name of a tax has 9 letters at most.", at("TAX"), line);
    if (p.state.empty()) return refuse("Please give the state.", at("STATE"), line);
    // The first check that fails ends the line. typed_account also fills account, so its parts go
    // into p only after this.
    if (!is_short_state(at("STATE"), line) || !is_date_or_empty(at("FROM"), line) ||
        !is_sales_tax_rate(at("RATE"), line) || !typed_account(at("AC"), line, &account))
      return false;
    for (int part = 0; part < account.parts; ++part) p.account[part] = account[part];
    for (const tax_place& earlier : places)
      if (place_and_day(earlier) == place_and_day(p))
        return refuse("This place has two rates for one day.", at("FROM"), line);
    places.push_back(p);
  }
  return file_whole(tax_columns, show_taxes_in, [&] { return put_tax_places(0, places); });
}

}

// The stored list is drawn anew into a scratch record and compared with the screen as it was
// shown, not with what has been typed since. The list is written as a whole, so without this check
// the changes of another user would be overwritten. On a difference, write isn't called.
bool file_whole(std::initializer_list<const char*> labels, void (*show_into)(record_buffer*),
                const std::function<bool()>& write) {
  return all_or_nothing(0, [&] {
    const record_ptr stored(rctmp());
    show_into(stored.get());
    for (const char* label : labels)
      if (std::strcmp(occ_text(stored.get(), at(label), 0),
                      occ_text(as_shown(at(label)).copy, at(label), 0))) {
        show_alert(alert::plain, "Somebody else has changed this list meanwhile. Please open it again.");
        return false;
      }
    return write();
  });
}

const form series_form{"SERIES", is_administrator, show_series, file_series};
const form rates_form{
    "RATES", []() -> bool { return user_has_right(area::ledger, right_to::exchange_rates, may::edit); },
    [] { show_rates_in(nullptr); }, file_rates};
const form taxes_form{"TAXES",
                      []() -> bool { return user_has_right(area::sales, right_to::tax_places, may::edit); },
                      [] { show_taxes_in(nullptr); }, file_taxes};
