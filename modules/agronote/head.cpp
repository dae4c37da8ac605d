// The head of a recommendation: the crop, which brings most of the rest, who takes part, and the method.
#include <utility>

#include "agrodata/agrodata.h"
#include "agronote.h"
#include "alerts/alerts.h"
#include "get/common.h"
#include "picformat/picformat.h"
#include "screen/screen.h"
#include "tables/crop.h"
#include "tables/grower.h"
#include "tables/land.h"
#include "tables/name.h"
#include "tables/plant.h"

namespace {

std::string with_text(const std::string& name, const std::string& text) {
  constexpr std::size_t longest = 49;
  return get::cut(name + (text.empty() ? "" : ", " + text), longest);
}

bool is_by_air(const std::string& method) { return method.starts_with('A') || method.starts_with('H'); }

record_ptr grower_of(const document_block& b, const record_buffer* crop) {
  return agro_record(b, occ_value(crop, crop::value::grower, 1));
}

// Only on the ground some of the field can be left out. What was typed for the coverage before a method that
// covers all of it comes back when that was a mistake.
bool covers_all(const std::string& method) { return !method.empty() && !method.starts_with('G'); }

int applicator_for(const std::string& method) {
  return is_by_air(method) ? grower::value::air_applicator : grower::value::applicator;
}

// By air, it may be another than on the ground.
void propose_applicator(const recommendation_block& b, const record_buffer* grower) {
  put_name(b.at.applicator, occ_value(grower, applicator_for(b.at.method.text()), 1));
}

// Whom the grower usually has.
void propose_people(const recommendation_block& b, const record_buffer* grower) {
  put_name(b.at.scout, occ_value(grower, grower::value::adviser, 1));
  put_name(b.at.adviser, occ_value(grower, grower::value::adviser, 1));
  put_name(b.at.supplier, occ_value(grower, grower::value::supplier, 1));
  propose_applicator(b, grower);
}

void put_all_acres(const recommendation_block& b, const record_buffer* crop) {
  constexpr amount thousandths_in_hundredth = 10;
  b.at.net_acres.put_number(fixed_int(crop, crop::fixed::acres) * thousandths_in_hundredth);
}

void take_crop(recommendation_block& b, const record_buffer* crop) {
  show_crop(b, crop);
  propose_people(b, grower_of(b, crop).get());
  put_all_acres(b, crop);
}

void forget_crop(const recommendation_block& b) {
  b.at.crop.put_link(0);
  for (const field told : {b.at.plant, b.at.location, b.at.crop_date, b.at.harvest}) told.clear();
}

}

// Where it lies, what grows there, and its dates.
void show_crop(const recommendation_block& b, const record_buffer* crop) {
  const mlDMA land = occ_value(crop, crop::value::land, 1), plant = occ_value(crop, crop::value::plant, 1);
  const record_ptr where = agro_record(b, land), what = agro_record(b, plant);
  b.at.location.put(with_text(text_in(where.get(), land::text::name), text_in(crop, crop::text::land_text)));
  b.at.plant.put_linked(
      with_text(text_in(what.get(), plant::text::name), text_in(crop, crop::text::plant_text)), plant);
  b.at.crop_date.put_day(day_in(crop, crop::fixed::date));
  b.at.harvest.put_day(day_in(crop, crop::fixed::harvest));
}

void show_people(const recommendation_block& b) {
  const record_ptr crop = agro_record(b, b.at.crop.link());
  const record_ptr land = agro_record(b, occ_value(crop.get(), crop::value::land, 1));
  const std::string grower = name_of(b, occ_value(grower_of(b, crop.get()).get(), grower::value::name, 1)),
                    supplier = name_of(b, b.at.supplier.link()),
                    applicator = name_of(b, b.at.applicator.link()),
                    adviser = name_of(b, b.at.adviser.link()), scout = name_of(b, b.at.scout.link());
  constexpr char side_by_side[] = "{{x0,l185}}~{{x190,l215}}~{{x410,l190}}~{{x605,l185}}~{{x795,l185}}~";
  char all[400];
  b.at.people.put(
      format_picture(sizeof all - 1, side_by_side, all,
                     {grower.c_str(), supplier.c_str(), applicator.c_str(), adviser.c_str(), scout.c_str()}));
  b.at.people.behind(1).put(name_of(b, occ_value(land.get(), land::value::owner, 1)));
  b.at.people.behind(2).put(supplier);
  b.at.people.behind(3).put(applicator);
  b.at.people.behind(4).put(scout.empty() ? adviser : scout);
}

// Bees fly by day: the word comes and goes with the bloom. What else the applicator is told stays.
void follow_bloom(recommendation_block& b) {
  const std::string note = b.at.applied_note.text(), by_night = "NIGHT";
  const bool in_bloom = b.at.bloom.text().starts_with('Y');
  if (in_bloom && !get::holds(note, by_night.c_str())) {
    b.at.applied_note.put(get::trimmed(by_night + ' ' + note));
    b.night_for_bees = true;
  } else if (!in_bloom && std::exchange(b.night_for_bees, false) && note.starts_with(by_night)) {
    b.at.applied_note.put(get::trimmed(note.substr(by_night.size())));
  }
}

// Fields ----------------------------------------------------------------------------------------------------

int crop_field() {
  recommendation_block& b = recommendation();
  const bool listed = star_typed();
  if (is_abandoned() || (!was_edited() && !listed) || !may_change(b)) return 0;
  const mlDMA found = pick_crop(look_up::empty_ok | (b.doc_address ? 0 : agro_look_up::open_fields));
  if (listed && !found) {
    take_star_back(b);
    return 0;
  }
  const typed_cells his({b.at.net_acres, b.at.scout, b.at.adviser, b.at.supplier, b.at.applicator});
  b.at.crop.put_link(found);
  record_ptr crop = agro_record(b, found);
  if (crop && fixed_int(crop.get(), crop::fixed::flags) & crop::flags::closed) {
    show_message(message::about_record | message::error, "That field is closed", 0, 0, "", "");
    b.at.crop.put("");
    crop.reset();
    current_pws()->raise(flag::jump);
  }
  if (crop)
    take_crop(b, crop.get());
  else
    forget_crop(b);
  his.put();
  show_people(b);
  if (test_lines_on_area(b)) tell_of_near_harvest(b);
  return 0;
}

int party_field() {
  recommendation_block& b = recommendation();
  if (look_up_name(b, name_kind::any)) show_people(b);
  return 0;
}

int method_field() {
  recommendation_block& b = recommendation();
  if (is_abandoned() || !was_edited() || !may_change(b)) return 0;
  const record_ptr crop = agro_record(b, b.at.crop.link());
  if (crop && !is_typed(b.at.applicator)) propose_applicator(b, grower_of(b, crop.get()).get());
  const bool covered_all = covers_all(current_pws()->before_text), covers = covers_all(b.at.method.text());
  if (covers && !covered_all) {
    b.coverage_by_ground = b.at.coverage.number();
    b.at.coverage.put_number(whole_coverage);
  } else if (!covers && b.coverage_by_ground) {
    b.at.coverage.put_number(b.coverage_by_ground);
    b.coverage_by_ground = 0;
  }
  show_people(b);
  test_lines_on_area(b);
  return 0;
}

// Also the adjustment and the coverage. Where the acres or the coverage were emptied, all of the field is
// meant.
int acres_field() {
  recommendation_block& b = recommendation();
  if (is_abandoned() || !was_edited() || !may_change(b)) return 0;
  const record_ptr crop = agro_record(b, b.at.crop.link());
  if (crop && b.at.net_acres.empty()) put_all_acres(b, crop.get());
  if (b.at.coverage.is_current()) b.coverage_by_ground = 0;
  if (!b.at.coverage.number()) b.at.coverage.put_number(whole_coverage);
  test_lines_on_area(b);
  return 0;
}

// What a label allows depends on the dilution and the day, too.
int rule_field() {
  recommendation_block& b = recommendation();
  if (is_abandoned() || !was_edited() || !may_change(b) || !b.at.label.lines()) return 0;
  b.to_be_tested = true;
  b.over_season = false;  // a rate that was refused before isn't what is told now
  if (b.at.applied.is_current()) tell_of_near_harvest(b);
  return 0;
}

// Also of the note for the applicator: what he is told there holds, but an emptied one says the usual again.
int bloom_field() {
  recommendation_block& b = recommendation();
  const bool is_note = b.at.applied_note.is_current();
  if (is_abandoned() || !was_edited() || !may_change(b) || (is_note && !b.at.applied_note.empty())) return 0;
  follow_bloom(b);
  return 0;
}

// Nobody else was told: on to the labels.
int told_field() {
  const recommendation_block& b = recommendation();
  if (moves_on() && b.at.told_on.empty(current_pws()->curline)) b.at.label.go();
  return 0;
}
