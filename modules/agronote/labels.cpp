// The lines of a recommendation: labels with their rules, rates, totals and costs.
#include "agrodata/agrodata.h"
#include "agronote.h"
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "get/common.h"
#include "modules/document/finding.h"
#include "screen/screen.h"
#include "tables/agronote.h"
#include "tables/chem.h"
#include "tables/label.h"
#include "tables/pest.h"

// A label and its chemical ----------------------------------------------------------------------------------

line_rules::line_rules(const document_block& b, mlDMA address)
    : label(agro_record(b, address)),
      chemical(agro_record(b, occ_value(label.get(), label::value::chemical, 1))) {}

amount line_rules::most_rate() const {
  amount most = fixed_int(label.get(), label::fixed::most_rate);
  for (const std::string& limit : column(label.get(), label::text::rate_limit).texts)
    most = std::max<amount>(most, text_to_int64(limit.c_str()));
  return most;
}

amount line_rules::divisor() const { return fixed_int(chemical.get(), chem::fixed::divisor); }

amount line_rules::factor() const {
  constexpr amount pounds_in_gallon = 400, scale = 10'000'000;
  const std::string unit_class = in_capitals(text_in(chemical.get(), chem::text::unit_class));
  const amount conversion = fixed_int(chemical.get(), chem::fixed::conversion);
  amount factor = conversion;
  if (unit_class == "LIQ" || unit_class == "EC")
    factor = divisor() ? (conversion ? conversion : pounds_in_gallon) * scale / divisor() * 10 : 0;
  return factor ? factor : whole_factor;
}

mlDMA line_rules::group() const { return occ_value(chemical.get(), chem::value::group, 1); }

std::vector<amount> line_rules::sizes() const {
  constexpr amount one = 100;
  std::vector<amount> all;
  for (const std::string& size : column(chemical.get(), chem::text::container_sizes).texts)
    if (const amount n = text_to_int64(size.c_str())) all.push_back(n);
  return all.empty() ? std::vector<amount>{one} : all;
}

std::uint16_t day_of_application(const recommendation_block& b) {
  if (const std::uint16_t completed = b.at.completed.day()) return completed;
  const std::uint16_t applied = b.at.applied.day();
  return applied ? applied : b.company_day;
}

static treated_area area_of(const recommendation_block& b) {
  const amount coverage = b.at.coverage.number(),
               acres = b.at.net_acres.number() + b.at.acres_adjustment.number();
  return {std::max<amount>(acres, 0), coverage ? coverage : whole_coverage};
}

namespace {

// May it be used? -------------------------------------------------------------------------------------------

// "R-101 - Roundel"
std::string called(const recommendation_block& b, int line) {
  constexpr std::size_t longest_id = 19, longest_name = 36;
  const std::string chemical = get::cut(b.at.chemical.text(line), longest_name);
  return get::cut(b.at.label.text(line), longest_id) + (chemical.empty() ? "" : " - " + chemical);
}

// Why a label can't be used. One that is never used this way loses its rate and total, too, but for a test
// that is repeated: the field or the method may have been a wrong one.
struct objection {
  std::string why;
  bool empties_dose = false;
};

// What was filed with a label may be put right when that has changed or expired since: it says what was
// sprayed. 0: this label isn't on file there.
int filed_line_with(const recommendation_block& b, const record_buffer* label) {
  return occ_locate_value(b.working_record, agronote::value::label, head_of(label)->address);
}

bool is_used_as_filed(const recommendation_block& b) {
  const record_buffer* filed = b.working_record;
  return b.at.crop.link() == occ_value(filed, agronote::value::crop, 1) &&
         b.at.method.text() == text_in(filed, agronote::text::method) &&
         b.at.dilution.text() == text_in(filed, agronote::text::dilution);
}

amount most_allowed(const recommendation_block& b, const line_rules& rules) {
  const int filed = filed_line_with(b, rules.label.get());
  return std::max(rules.most_rate(), filed ? number_in(b.working_record, agronote::text::rate, filed) : 0);
}

objection objection_to(const recommendation_block& b, const record_buffer* label, int line) {
  using flags = label::flags;
  const std::int64_t rules = fixed_int(label, label::fixed::flags);
  const std::string method = b.at.method.text().substr(0, 1), name = called(b, line);
  const bool by_air = method == "A" || method == "H";
  const bool is_filed = filed_line_with(b, label);
  if (is_filed && is_used_as_filed(b)) return {};
  if (rules & flags::expired && !is_filed) return {"This label has expired\nIt can't be used."};
  if ((rules & flags::not_by_ground && method == "G") || (rules & flags::not_by_air && by_air) ||
      (rules & flags::not_by_chemigation && method == "C"))
    return {"Application method is not allowed\nfor label " + name, true};
  if (b.at.crop.link() && !(rules & flags::any_crop) &&
      !occ_locate_value(label, label::value::plants, b.at.plant.link()))
    return {"Label " + name + " is not listed for " + b.at.plant.text(), true};
  constexpr amount hundredths = 100;
  const amount least =
      method == "C" ? 0 : fixed_int(label, by_air ? label::fixed::air_dilution : label::fixed::dilution);
  if (least > b.at.dilution.number() * hundredths)
    return {"{{a0}}{WARNING:}{{a=}}\nLabel " + name + " requires dilution at a\nrate of " +
            get::trimmed(get::pictured("###^##", least)) + " gallons per acre."};
  return {};
}

bool lies_in_exemption(const recommendation_block& b, const record_buffer* label) {
  const std::uint16_t first = day_in(label, label::fixed::first_day),
                      last = day_in(label, label::fixed::last_day), day = day_of_application(b);
  if ((!first && !last) || !day || (day >= first && (!last || day <= last))) return true;
  const auto shown = [](std::uint16_t on) { return on ? short_date(on) : std::string("any day"); };
  return ask_yes_no(message::about_record,
                    ("This label has a section 18 restriction\nbeginning on " + shown(first) +
                     " and ending on " + shown(last) + ".\nUse it anyway ")
                        .c_str());
}

void put_usual_cost(const recommendation_block& b, const record_buffer* chemical, int line) {
  b.at.unit_cost.put_number(fixed_int(chemical, chem::fixed::unit_cost), line);
}

// What the label says, the user may have changed: a test that is repeated leaves his pest and cost alone.
void fill_line(const recommendation_block& b, const line_rules& rules, int line, bool again) {
  const recommendation_fields& at = b.at;
  const record_buffer* chemical = rules.chemical.get();
  const auto plural = [&](int text) {
    const std::string unit = text_in(chemical, text);
    return unit.empty() ? "" : unit + "s";
  };
  at.chemical.put_linked(text_in(chemical, chem::text::name), chemical ? head_of(chemical)->address : 0,
                         line);
  at.unit.put(plural(chem::text::unit), line);
  at.container_unit.put(plural(chem::text::container_unit), line);
  if (again) return;
  put_usual_cost(b, chemical, line);
  const mlDMA own = occ_value(rules.label.get(), label::value::pest, 1), pest = own ? own : default_pest();
  at.pest.put_linked(text_in(agro_record(b, pest).get(), pest::text::name), pest, line);
}

void empty_dose(const recommendation_block& b, int line) {
  b.at.rate.clear(line);
  b.at.total.clear(line);
}

// Why a line can't be filed until it is put right; "": it can, or the user has said No himself.
struct verdict {
  bool accepted;
  std::string why = "";
};

// A line that is refused loses its label's record. It is filled all the same: what the label lacks may be put
// right in another field.
verdict take_label(recommendation_block& b, int line, mlDMA address, bool again) {
  note_others(b);
  const line_rules rules(b, address);
  b.at.label.put_link(0, line);
  if (!rules) return {false};
  fill_line(b, rules, line, again);
  if (const objection found = objection_to(b, rules.label.get(), line); !found.why.empty()) {
    if (found.empties_dose && !again) empty_dose(b, line);
    return {false, found.why};
  }
  if (!keeps_interval(b, rules, address) || !lies_in_exemption(b, rules.label.get())) return {false};
  b.at.label.put_link(address, line);
  return {true};
}

// The cursor stays, but what the label asks for may stand in another field: the dilution, the day.
void let_click_elsewhere() { current_pws()->lower(flag::changed); }

void tell(const std::string& why) {
  if (!why.empty())
    show_message(message::about_record | message::caution | message::important, why.c_str(), 0, 0, "", "");
}

// Rates and totals ------------------------------------------------------------------------------------------

// A line's dose is a rate or a total, whichever was typed last, perhaps in whole containers. The other one
// follows, and both are reckoned anew with each label and each area: a wrong one that has cut them does no
// harm.
struct typed_dose {
  bool is_total, by_containers;
  amount quantity;

  // As the line keeps it: "R2000", "T7500", "R1300C"
  std::string as_text() const {
    return (is_total ? 'T' : 'R') + std::to_string(quantity) + (by_containers ? "C" : "");
  }
};

// Of a line that none was typed on, what stands there. Without acres that is a total.
typed_dose dose_of(const recommendation_block& b, int line) {
  const std::string kept = b.at.dose.text(line);
  if (!kept.empty()) return {kept.starts_with('T'), kept.ends_with('C'), text_to_int64(kept.c_str() + 1)};
  const bool is_total = b.at.rate.empty(line);
  return {is_total, false, (is_total ? b.at.total : b.at.rate).number(line)};
}

struct dose {
  amount rate = 0, total = 0;
  std::string containers;  // for the box
};

// By whole containers, where the user wants that. They may hold more than the label lets him use: then he is
// only told of them.
void round_to_containers(const line_rules& rules, const treated_area& area, amount most, dose& d) {
  const containers whole = containers_for(d.total, rules.sizes());
  const amount rate = rate_of_total(area, whole.total, rules.divisor());
  d.containers = containers_text(rules, whole);
  if (rate > most) return;
  d.rate = rate;
  d.total = whole.total;
}

dose reckoned(const line_rules& rules, const treated_area& area, amount most, const typed_dose& typed) {
  const amount divisor = rules.divisor(),
               rate = typed.is_total ? rate_of_total(area, typed.quantity, divisor) : typed.quantity;
  dose d{std::min(rate, most)};
  const bool total_stands = typed.is_total && typed.quantity <= total_needed(area, most, divisor);
  d.total = total_stands ? typed.quantity : total_needed(area, d.rate, divisor);  // the cut rate gives less
  if (typed.by_containers) round_to_containers(rules, area, most, d);
  return d;
}

// False: the user has refused it, and the caller puts back what the line had. In a test that is repeated it
// stands all the same, until the lines are tested once more.
bool take_dose(recommendation_block& b, int line, const typed_dose& typed, bool again) {
  const line_rules rules(b, b.at.label.link(line));
  if (!rules) return true;
  note_others(b);
  const treated_area area = area_of(b);
  const bool waits_for_acres = typed.is_total && !area.acres;
  const dose d =
      waits_for_acres ? dose{0, typed.quantity} : reckoned(rules, area, most_allowed(b, rules), typed);
  b.over_season = !waits_for_acres && !keeps_season(b, rules, line, d.rate);
  if (!b.over_season || again) {
    b.at.dose.put(typed.as_text(), line);
    b.at.rate.put(waits_for_acres ? "" : std::to_string(d.rate), line);
    b.at.total.put_number(d.total, line);
    add_up_cost(b);
  }
  if (again || waits_for_acres) return !b.over_season;
  if (!show_label_information(b, rules, line, d.containers) || b.over_season) let_it_be_read();
  if (b.over_season) b.at.label.go(line);
  return !b.over_season;
}

bool has_dose(const recommendation_block& b, int line) {
  return !b.at.dose.empty(line) || !b.at.rate.empty(line) || !b.at.total.empty(line);
}

bool is_dose(field typed, int line) {
  if (typed.number(line) >= 0) return true;
  typed.put("", line);
  typed.go(line);
  show_message(message::about_record | message::error, "A rate can't be below 0", 0, 0, "", "");
  let_it_be_read();
  return false;
}
}

void let_it_be_read() {
  current_pws()->raise(flag::jump);
  let_click_elsewhere();
  if (is_left_by_key()) stop_funcs();
}

void add_up_cost(const recommendation_block& b) {
  wide_amount cost = 0;  // in thousandths of a cent; acres have thousandths too
  for (int line = b.at.total.lines(); line; --line)
    cost += wide_amount{b.at.total.number(line)} * b.at.unit_cost.number(line);
  b.at.chemical_cost.put_amount(rounded_quotient(cost, b.at.net_acres.number()));
}

int follow_lines() {
  recommendation_block& b = recommendation();
  if (!b.screen || (b.doc_address && !b.stored_loaded)) return 0;
  add_up_cost(b);
  follow_posting(b);
  return 0;
}

bool test_lines_again(recommendation_block& b) {
  b.to_be_tested = true;
  if (!b.at.crop.link()) return true;  // with the next crop
  b.tested_against = 0;
  std::string faults;
  int refused = 0;
  for (int line = 1; line <= b.at.label.lines(); ++line) {
    if (b.at.label.empty(line)) continue;
    mlDMA label = b.at.label.link(line);
    if (!label)
      label = index_cursor(b.database, label::table, label::index::code)
                  .is(b.at.label.text(line).c_str())
                  .first();
    const verdict v = take_label(b, line, label, true);
    if (!v.why.empty()) faults += (faults.empty() ? "" : "\n\n") + v.why;
    const bool accepted = v.accepted && (!has_dose(b, line) || take_dose(b, line, dose_of(b, line), true));
    if (!accepted && !refused) refused = line;
  }
  add_up_cost(b);
  b.to_be_tested = refused != 0;
  if (refused)
    b.at.label.go(refused);
  else
    b.area_changed = false;
  tell(faults);
  return !refused;
}

bool test_lines_on_area(recommendation_block& b) {
  b.area_changed = true;
  return test_lines_again(b);
}

// Fields ----------------------------------------------------------------------------------------------------

// What stands on a line that is being deleted needs no test.
static bool is_passed_over() { return is_abandoned() || current_pws()->reqevent == field_event::delete_line; }

// A dose is reckoned by its label, and waits for one that can be used. What that lacked may be right by now.
static bool has_label(recommendation_block& b, int line) {
  if (!b.at.label.link(line) && !b.at.label.empty(line)) test_lines_again(b);
  return b.at.label.link(line);
}

// The other one of rate and total follows when the lines are tested once more.
static void keep_waiting_dose(const recommendation_block& b, int line, const typed_dose& his) {
  b.at.dose.put(his.as_text(), line);
  (his.is_total ? b.at.total : b.at.rate).put_number(his.quantity, line);
  (his.is_total ? b.at.rate : b.at.total).clear(line);
  add_up_cost(b);
  b.at.label.go(line);
}

static void empty_line(const recommendation_block& b, int line) {
  for (const field f : {b.at.label, b.at.chemical, b.at.pest, b.at.unit, b.at.container_unit, b.at.unit_cost})
    f.clear(line);
  empty_dose(b, line);
  b.at.dose.clear(line);
  forget_given_up(b.at.dose, line);
}

int label_field() {
  recommendation_block& b = recommendation();
  const int line = current_pws()->curline;
  const bool listed = star_typed();
  if (is_passed_over() || (!was_edited() && !listed) || !may_change(b) || refuses_line(b, line)) return 0;
  const mlDMA found = pick_label(look_up::empty_ok, b.at.plant.link());
  if (listed && !found) {
    take_star_back(b);
    return 0;
  }
  if (b.at.label.empty(line)) {
    empty_line(b, line);
    return 0;
  }
  const typed_cells his({b.at.pest, b.at.unit_cost}, line);
  const verdict v = take_label(b, line, found, false);
  tell(v.why);
  if (!v.accepted && found) {
    b.to_be_tested = true;
    let_click_elsewhere();
    b.at.label.go(line);
  }
  his.put(line);
  if (v.accepted && has_dose(b, line) && !take_dose(b, line, dose_of(b, line), false)) empty_dose(b, line);
  return 0;
}

static bool goes_by(const recommendation_block& b, int line, bool total) {
  return b.at.dose.text(line).starts_with(total ? 'T' : 'R');
}

// The other one of rate and total gives way, until this one turns out to be a mistake.
static void set_other_aside(const recommendation_block& b, int line, bool is_total) {
  if (goes_by(b, line, is_total)) return;
  const field other = is_total ? b.at.rate : b.at.total;
  if (b.at.dose.empty(line) && !other.empty(line))
    b.at.dose.put(typed_dose{!is_total, false, other.number(line)}.as_text(), line);
  set_aside(b.at.dose, line);
}

// One of them is emptied: the line goes by the other, if that was typed.
static typed_dose dose_without(const recommendation_block& b, int line, bool is_total) {
  if (goes_by(b, line, is_total) && !take_back(b.at.dose, line)) return {is_total, false, 0};
  return dose_of(b, line);
}

// Tab rounds it to whole containers, also where it stands already.
static int dose_field(bool is_total) {
  recommendation_block& b = recommendation();
  const field typed = is_total ? b.at.total : b.at.rate;
  const int line = current_pws()->curline;
  const bool by_containers = current_pws()->reqevent == field_event::next && !typed.empty(line);
  if (is_passed_over() || (!was_edited() && !by_containers)) return 0;
  if (!may_change(b) || !is_dose(typed, line)) return 0;
  const bool is_emptied = typed.empty(line);
  if (!is_emptied) set_other_aside(b, line, is_total);
  const typed_dose his =
      is_emptied ? dose_without(b, line, is_total) : typed_dose{is_total, by_containers, typed.number(line)};
  if (!has_label(b, line))
    keep_waiting_dose(b, line, his);
  else if (!take_dose(b, line, his, false))
    typed.put(current_pws()->before_text, line);
  return 0;
}

int rate_field() { return dose_field(false); }
int total_field() { return dose_field(true); }

int pest_field() {
  recommendation_block& b = recommendation();
  const int line = current_pws()->curline;
  const bool listed = star_typed();
  if (is_passed_over() || (!was_edited() && !listed) || !may_change(b)) return 0;
  const mlDMA found = pick_pest(look_up::empty_ok);
  if (listed && !found) {
    take_star_back(b);
    return 0;
  }
  const record_ptr pest = agro_record(b, found);
  if (pest) b.at.pest.put(text_in(pest.get(), pest::text::name), line);
  b.at.pest.put_link(found, line);
  return 0;
}

// Emptied, it is the usual one again.
int cost_field() {
  recommendation_block& b = recommendation();
  const int line = current_pws()->curline;
  if (is_passed_over() || !was_edited() || !may_change(b)) return 0;
  const record_ptr chemical = agro_record(b, b.at.chemical.link(line));
  if (chemical && b.at.unit_cost.empty(line)) put_usual_cost(b, chemical.get(), line);
  add_up_cost(b);
  return 0;
}
