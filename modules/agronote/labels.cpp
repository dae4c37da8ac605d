// The lines of a recommendation: labels with their rules, rates, totals and costs.
#include "agrodata/agrodata.h"
#include "agronote.h"
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "get/common.h"
#include "modules/document/finding.h"
#include "screen/screen.h"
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

treated_area area_of(const recommendation_block& b) {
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

objection objection_to(const recommendation_block& b, const record_buffer* label, int line) {
  using flags = label::flags;
  const std::int64_t rules = fixed_int(label, label::fixed::flags);
  const std::string method = b.at.method.text().substr(0, 1), name = called(b, line);
  const bool by_air = method == "A" || method == "H";
  if (rules & flags::expired) return {"This label has expired\nIt can't be used."};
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

// What the user has typed there holds for the right label, too.
void put_cost_and_pest(const recommendation_block& b, amount cost, mlDMA pest, int line) {
  const typed_cells his({b.at.unit_cost, b.at.pest}, line);
  b.at.unit_cost.put_number(cost, line);
  b.at.pest.put_linked(text_in(agro_record(b, pest).get(), pest::text::name), pest, line);
  his.put(line);
}

// A test that is repeated leaves pest and cost alone.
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
  const mlDMA own = occ_value(rules.label.get(), label::value::pest, 1);
  put_cost_and_pest(b, fixed_int(chemical, chem::fixed::unit_cost), own ? own : default_pest(), line);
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

// A line that is refused loses its label's record.
verdict take_label(recommendation_block& b, int line, mlDMA address, bool again) {
  const line_rules rules(b, address);
  b.at.label.put_link(0, line);
  if (!rules) return {false};
  if (!again) b.at.chemical.put(text_in(rules.chemical.get(), chem::text::name), line);
  if (const objection found = objection_to(b, rules.label.get(), line); !found.why.empty()) {
    if (found.empties_dose && !again) empty_dose(b, line);
    return {false, found.why};
  }
  if (!keeps_interval(b, rules, address) || !lies_in_exemption(b, rules.label.get())) return {false};
  b.at.label.put_link(address, line);
  fill_line(b, rules, line, again);
  return {true};
}

// The cursor stays, but what the label asks for may stand in another field: the dilution, the day.
void let_click_elsewhere() { current_pws()->lower(flag::changed); }

void tell(const std::string& why) {
  if (!why.empty())
    show_message(message::about_record | message::caution | message::important, why.c_str(), 0, 0, "", "");
}

// Rates and totals ------------------------------------------------------------------------------------------

struct dose {
  amount rate = 0, total = 0;
  std::string containers;  // for the box
};

// By whole containers, where the user wants that. They may hold more than the label lets him use: then he is
// only told of them.
void round_to_containers(const line_rules& rules, const treated_area& area, dose& d) {
  const containers whole = containers_for(d.total, rules.sizes());
  const amount rate = rate_of_total(area, whole.total, rules.divisor());
  d.containers = containers_text(rules, whole);
  if (rate > rules.most_rate()) return;
  d.rate = rate;
  d.total = whole.total;
}

enum class dose_test { typed, by_containers, again };

// False: the user has refused the rate, and the caller puts back what the line had. A test that is repeated
// leaves a total as it was typed, since the cut rate may give a little less.
bool take_rate(recommendation_block& b, int line, amount rate, dose_test how) {
  const line_rules rules(b, b.at.label.link(line));
  if (!rules) return true;
  const treated_area area = area_of(b);
  const bool again = how == dose_test::again;
  dose d{std::min(rate, rules.most_rate())};
  const bool total_stands = again && !b.area_changed && d.rate == rate && !b.at.total.empty(line);
  d.total = total_stands ? b.at.total.number(line) : total_needed(area, d.rate, rules.divisor());
  if (how == dose_test::by_containers) round_to_containers(rules, area, d);
  b.over_season = !keeps_season(b, rules, line, d.rate);
  if (!b.over_season || again) {
    b.at.rate.put_number(d.rate, line);
    b.at.total.put_number(d.total, line);
    add_up_cost(b);
  }
  if (again) return !b.over_season;
  if (!show_label_information(b, rules, line, d.containers)) {
    current_pws()->raise(flag::jump);
    let_click_elsewhere();
  }
  if (b.over_season) b.at.label.go(line);
  return !b.over_season;
}

bool is_dose(field typed, int line) {
  if (typed.number(line) >= 0) return true;
  typed.put("", line);
  typed.go(line);
  show_message(message::about_record | message::error, "A rate can't be below 0", 0, 0, "", "");
  return false;
}

// Tab does, also where the rate or total stands already.
dose_test how_typed(field dose, int line) {
  const bool rounds = current_pws()->reqevent == field_event::next && !dose.empty(line);
  return rounds ? dose_test::by_containers : dose_test::typed;
}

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

// A line's dose is a rate or a total, whichever was typed last; the other follows. Behind its field stands
// what was typed, since a wrong label or wrong acres may have cut it.
static void note_typed(const recommendation_block& b, field typed, amount dose, int line) {
  for (const field f : {b.at.rate, b.at.total}) f.put_link(f == typed ? static_cast<mlDMA>(dose) : 0, line);
}

void note_filed_dose(const recommendation_block& b, int line) {
  const field typed = is_typed(b.at.total, line) ? b.at.total : b.at.rate;
  note_typed(b, typed, typed.number(line), line);
}

// Where the acres aren't known yet, the rate follows when they are told.
static bool take_total(recommendation_block& b, int line, amount total, dose_test how) {
  const line_rules rules(b, b.at.label.link(line));
  if (!rules) return true;
  const treated_area area = area_of(b);
  if (!area.acres) {
    b.at.rate.put("", line);
    b.at.total.put_number(total, line);
    add_up_cost(b);
    return true;
  }
  const bool accepted = take_rate(b, line, rate_of_total(area, total, rules.divisor()), how);
  const bool is_taken = accepted || how == dose_test::again;
  if (is_taken && how != dose_test::by_containers &&
      total <= total_needed(area, rules.most_rate(), rules.divisor())) {
    b.at.total.put_number(total, line);  // as typed, not as the cut rate gives it
    add_up_cost(b);
  }
  return accepted;
}

static bool take_dose_again(recommendation_block& b, int line) {
  const bool has_rate = !b.at.rate.empty(line);
  const auto typed = static_cast<amount>(b.at.total.link(line));
  if (const amount total = typed || has_rate ? typed : b.at.total.number(line))
    return take_total(b, line, total, dose_test::again);
  return !has_rate || take_rate(b, line, b.at.rate.number(line), dose_test::again);
}

// Of another label: as it was typed, also when the wrong one has cut it.
static bool take_dose_of_label(recommendation_block& b, int line) {
  if (const auto total = static_cast<amount>(b.at.total.link(line)))
    return take_total(b, line, total, dose_test::typed);
  const auto typed = static_cast<amount>(b.at.rate.link(line));
  return b.at.rate.empty(line) ||
         take_rate(b, line, typed ? typed : b.at.rate.number(line), dose_test::typed);
}

bool test_lines_again(recommendation_block& b) {
  b.to_be_tested = true;
  if (!b.at.crop.link()) return true;  // with the next crop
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
    const bool accepted = v.accepted && take_dose_again(b, line);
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

// A dose is reckoned by its label, and waits for one that can be used. What that lacked may be right by now.
static bool has_label(recommendation_block& b, field dose, int line) {
  if (!b.at.label.link(line) && !b.at.label.empty(line)) test_lines_again(b);
  if (b.at.label.link(line)) return true;
  dose.put(current_pws()->before_text, line);
  b.at.label.go(line);
  return false;
}

static void empty_line(const recommendation_block& b, int line) {
  for (const field f : {b.at.label, b.at.chemical, b.at.pest, b.at.unit, b.at.container_unit, b.at.unit_cost})
    f.clear(line);
  empty_dose(b, line);
}

// Several wrong ones may follow each other: what was typed for the first counts until one has a dose of its
// own.
static void note_label(recommendation_block& b, int line) {
  const mlDMA label = b.at.label.link(line);
  const former_label& before = b.typed_over.of(line);
  const bool is_mistyped =
      before.line == line && before.by == label && before.rate_by == b.at.rate.number(line);
  if (!label || b.at.rate.empty(line) || is_mistyped) return;
  b.typed_over.of(line) = {line,
                           b.at.label.lines(),
                           label,
                           b.at.pest.link(line),
                           b.at.rate.number(line),
                           b.at.total.number(line),
                           b.at.unit_cost.number(line),
                           area_of(b).acres};
}

// False: it isn't the label that stood there.
static bool put_back_dose(recommendation_block& b, int line) {
  const former_label before = b.typed_over.of(line);
  if (before.line != line || before.lines != b.at.label.lines() || before.label != b.at.label.link(line))
    return false;
  put_cost_and_pest(b, before.unit_cost, before.pest, line);
  if (!take_rate(b, line, before.rate, dose_test::typed)) return false;
  if (before.acres == area_of(b).acres && b.at.rate.number(line) == before.rate)
    b.at.total.put_number(before.total, line);  // as typed, not as the rate gives it
  add_up_cost(b);
  return true;
}

int label_field() {
  recommendation_block& b = recommendation();
  const int line = current_pws()->curline;
  const bool listed = star_typed();
  if (is_abandoned() || (!was_edited() && !listed) || !may_change(b) || refuses_line(b, line)) return 0;
  const mlDMA found = pick_label(look_up::empty_ok, b.at.plant.link());
  if (listed && !found) {
    take_star_back(b);
    return 0;
  }
  if (b.at.label.empty(line)) {
    empty_line(b, line);
    return 0;
  }
  note_label(b, line);
  const verdict v = take_label(b, line, found, false);
  tell(v.why);
  if (!v.accepted && found) {
    b.to_be_tested = true;
    let_click_elsewhere();
    b.at.label.go(line);
  }
  if (v.accepted && put_back_dose(b, line)) return 0;
  if (v.accepted && !take_dose_of_label(b, line)) empty_dose(b, line);
  b.typed_over.of(line).by = b.at.label.link(line);
  b.typed_over.of(line).rate_by = b.at.rate.number(line);
  return 0;
}

int rate_field() {
  recommendation_block& b = recommendation();
  const int line = current_pws()->curline;
  const dose_test how = how_typed(b.at.rate, line);
  if (is_abandoned() || (!was_edited() && how == dose_test::typed)) return 0;
  if (!may_change(b) || !is_dose(b.at.rate, line) || !has_label(b, b.at.rate, line)) return 0;
  const amount rate = b.at.rate.number(line);
  if (take_rate(b, line, rate, how))
    note_typed(b, b.at.rate, how == dose_test::typed ? rate : 0, line);
  else
    b.at.rate.put(current_pws()->before_text, line);
  return 0;
}

int total_field() {
  recommendation_block& b = recommendation();
  const int line = current_pws()->curline;
  const dose_test how = how_typed(b.at.total, line);
  if (is_abandoned() || (!was_edited() && how == dose_test::typed)) return 0;
  if (!may_change(b) || !is_dose(b.at.total, line) || !has_label(b, b.at.total, line)) return 0;
  const amount total = b.at.total.number(line);
  if (take_total(b, line, total, how)) {
    note_typed(b, b.at.total, how == dose_test::typed ? total : 0, line);
    mark_typed(b.at.total, line);  // also where a warning of the label keeps the cursor there
  } else {
    b.at.total.put(current_pws()->before_text, line);
  }
  return 0;
}

int pest_field() {
  recommendation_block& b = recommendation();
  const int line = current_pws()->curline;
  const bool listed = star_typed();
  if (is_abandoned() || (!was_edited() && !listed) || !may_change(b)) return 0;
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

int cost_field() {
  recommendation_block& b = recommendation();
  if (!is_abandoned() && was_edited() && may_change(b)) add_up_cost(b);
  return 0;
}
