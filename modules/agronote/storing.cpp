// A recommendation is filed, and its crop lists it.
#include "agronote.h"
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "get/common.h"
#include "screen/screen.h"
#include "tables/agronote.h"
#include "tables/chem.h"
#include "tables/crop.h"
#include "tables/grower.h"
#include "tables/label.h"
#include "tables/name.h"
#include "tables/pest.h"
#include "tables/plant.h"

// Each row ties a field on the screen to its place in the record. check_recommendation tests the
// range by this table and store_recommendation writes by it, so a new row gets both.
static constexpr stored_figure figures[] = {
    {&recommendation_fields::net_acres, agronote::fixed::net_acres},
    {&recommendation_fields::acres_adjustment, agronote::fixed::acres_adjustment},
    {&recommendation_fields::coverage, agronote::fixed::coverage},
    {&recommendation_fields::application_cost, agronote::fixed::application_cost},
    {&recommendation_fields::chemical_cost, agronote::fixed::chemical_cost},
    {&recommendation_fields::dp, agronote::fixed::dp},
    {&recommendation_fields::bw, agronote::fixed::bw},
};
const std::span<const stored_figure> stored_figures = figures;

namespace {

// The list of a crop ----------------------------------------------------------------------------------------

std::uint16_t day_of(const record_buffer* recommendation) {
  // The day it was really done outranks the planned one. With neither date the day is 0, which
  // sorts behind all dated ones.
  const std::uint16_t completed = day_in(recommendation, agronote::fixed::completed);
  return completed ? completed : day_in(recommendation, agronote::fixed::applied);
}

record_ptr locked_crop(const filing& f, mlDMA address) {
  return record_ptr(rcredlf(f.notes.database, address, dadfil(f.notes.database, crop::table)));
}

// Having nothing to take off counts as success: the result is also true when no crop record is
// returned or when its list lacks this address. The crop is written only if a link was removed.
bool take_off_list(const filing& f, mlDMA crop_address) {
  record_ptr crop = locked_crop(f, crop_address);
  return !crop || !remove_link(crop.get(), crop::value::recommendations, f.address) ||
         rcwrtd(f.notes.database, crop);
}

// In front of the first that isn't later.
bool put_on_list(const filing& f, mlDMA crop_address) {
  // Unlike take_off_list, this fails without a crop record, because the recommendation would then
  // be on no list. It doesn't look for an entry that is already there; taking out the old one is
  // the work of unpost_recommendation.
  record_ptr crop = locked_crop(f, crop_address);
  if (!crop) return false;
  const std::uint16_t day = day_of(f.record.get());
  const int count = occ_count_values(crop.get(), crop::value::recommendations);
  int place = 1;
  // With days 120, 110 and 100 on the list, a new 110 goes to place 2, ahead of its equal. A new
  // 90 finds no place to stop and is added at the end, at place 4.
  for (; place <= count; ++place) {
    const mlDMA other = occ_value(crop.get(), crop::value::recommendations, place);
    if (day_of(read_of(f.notes.database, T_AGRONOTE, other).get()) <= day) break;
  }
  occ_insert_value(crop.get(), crop::value::recommendations, place, f.address);
  return rcwrtd(f.notes.database, crop);
}

void close_gaps(const recommendation_block& b) {
  // It runs from the last line upwards because a removal moves the later lines up. Going down, two
  // blank lines in a row would leave the second one behind, as it slips into the place just looked
  // at.
  for (int line = last_line(b); line; --line)
    if (is_blank(b, line)) remove_line(b, line);
}

// A scout may have found a pest that nothing is sprayed against. But what a rate is of must be told.
bool check_doses(const recommendation_block& b) {
  // The longer of the two columns sets the end, so that a rate or total below the last label is
  // found as well.
  for (int line = 1; line <= std::max(b.at.rate.lines(), b.at.total.lines()); ++line)
    if (b.at.label.empty(line) && !(b.at.rate.empty(line) && b.at.total.empty(line)))
      return refuse_filing("?A label must be specified", b.at.label, line);
  return true;
}

bool fits(amount n, fixed_place place) {
  // A signed place of 2 bytes gives 32768 and takes -32768 to 32767; an unsigned one gives 65536
  // and takes 0 to 65535. Without this test a larger number would not survive being stored.
  const amount beyond = amount{1} << (8 * place.width - place.is_signed);
  return n < beyond && n >= (place.is_signed ? -beyond : 0);
}

// What is typed but wasn't found has no record, and would be missing from the stored recommendation.
bool check_found(field named, const char* why) {
  // An empty line passes; only text without a link is refused, and the first such line is the one
  // reported.
  for (int line = 1; line <= named.lines(); ++line)
    if (!named.empty(line) && !named.link(line)) return refuse_filing(why, named, line);
  return true;
}

}

// The gate before filing: the first failure refuses and the later checks don't run. It also
// changes the block, by closing gaps, working out costs and keeping defaults, so the order of its
// steps matters.
bool check_recommendation(document_block& base) {
  recommendation_block& b = note_of(base);
  if (ck_required()) return refuse_filing(nullptr);
  if (!b.at.crop.link()) return refuse_filing("?A crop must be specified", b.at.crop);
  if (!b.at.scout.link()) return refuse_filing("?A field scout must be specified", b.at.scout);
  if (!b.at.adviser.link()) return refuse_filing("?A pc advisor must be specified", b.at.adviser);
  if (b.at.number.empty()) return refuse_filing("?Recommendation number is required", b.at.number);
  // An acreage of 0 passes if it was typed; a blank or negative one doesn't.
  if (b.at.net_acres.empty() || b.at.net_acres.number() < 0)
    return refuse_filing("?Acreage is required", b.at.net_acres);
  // This comes before the tests and checks by line, since removing a line renumbers those below
  // it.
  close_gaps(b);
  // The season and interval answers depend on the crop's other recommendations, so lines tested
  // earlier are tested again if those have changed since. On refusal the cursor goes to the line
  // where the test stopped.
  if ((b.to_be_tested || have_others_changed(b)) && !test_lines_again(b))
    return refuse_filing(nullptr, b.at.label, current_pws()->curline);
  if (!check_doses(b) || !check_found(b.at.label, "?This label can't be used") ||
      !check_found(b.at.pest, "?This pest isn't on file") ||
      !check_found(b.at.supplier, "?This name isn't on file") ||
      !check_found(b.at.applicator, "?This name isn't on file"))
    return false;
  // The costs are among the stored figures, so they have to be worked out before the range test
  // below.
  add_up_cost(b);
  follow_posting(b);
  for (const stored_figure& f : stored_figures)
    if (const field shown = b.at.*f.shown; !fits(shown.number(), f.place))
      return refuse_filing("?This number is too large", shown);
  // The defaults for the next recommendation are taken only from one that passed all the checks.
  text_copy_max(b.told_on_by_default, b.at.told_on.text().c_str(), sizeof b.told_on_by_default - 1);
  text_copy_max(b.applied_by_default, b.at.applied.text().c_str(), sizeof b.applied_by_default - 1);
  return true;
}

bool store_recommendation(filing& f) {
  const recommendation_block& b = note_of(f.notes);
  record_buffer *r = f.record.get(), *screen = f.screen.get();
  using fixed = agronote::fixed;
  // Values are read from the screen copy held by the filing, not from the live fields of the
  // block.
  const auto shown = [screen](field at) { return at.in(screen); };
  for (const stored_figure& figure : stored_figures) {
    const field from = shown(b.at.*figure.shown);
    // A figure that the screen copy doesn't have keeps its value from the old record instead of
    // becoming 0.
    put_fixed_int(r, figure.place, from ? from.number() : fixed_int(f.old_record.get(), figure.place));
  }
  // The day of creation is set once; filing again later leaves it as it is.
  if (!fixed_int(r, fixed::created)) put_fixed_int(r, fixed::created, b.today_day);
  using flags = agronote::flags;
  const std::int64_t letters = flags_from_text(shown(b.at.flags).text().c_str());
  // The letters replace the whole flag word, so bloom and posting must follow. Written first,
  // their bits would be overwritten here.
  put_fixed_int(r, fixed::flags, letters);
  // Only a capital Y at the start sets the flag; a blank or anything else clears it.
  put_flags(r, fixed::flags, flags::bloom, shown(b.at.bloom).text().starts_with('Y'));
  put_flags(r, fixed::flags, flags::posting_required, shown(b.at.posting).text().starts_with('Y'));
  // The listing comes last, and its result is the result of the filing. The place on the list
  // depends on the dates in the record, which must be there by now.
  return put_on_list(f, shown(b.at.crop).link());
}

bool unpost_recommendation(filing& f, undo) {
  // The old record names the crop whose list has the entry. The crop on the screen may be another
  // one by now, and taking it from there would leave the old list with a stale link.
  return take_off_list(f, occ_value(f.old_record.get(), agronote::value::crop, 1));
}

// The change log shows these lines of both versions ---------------------------------------------------------

namespace {

// Turns one version of the record into text lines. Both versions go through the same steps in the
// same order, so their lines can be set side by side. The block is held by reference and the
// record by pointer, so both must outlive this object.
struct audited_version {
  const document_block& b;
  const record_buffer* r;
  std::vector<std::string> lines = {};

  using text = agronote::text;
  using value = agronote::value;
  using fixed = agronote::fixed;

  void add(const char* caption, const std::string& what) { lines.push_back(caption + what); }
  void add_figure(const char* caption, fixed_place place, const char* picture) {
    add(caption, get::trimmed(get::pictured(picture, fixed_int(r, place))));
  }
  static std::string date(std::uint16_t day) {
    char digits[12];
    // Day 0 means no date and gives an empty text, so the caption still appears in the log.
    return day ? get::pictured("' /  /   '", date_day_to_mmddyyyy(day, digits)) : "";
  }

  void add_head();
  void add_crop();
  void add_notices();
  void add_labels();
};

void audited_version::add_head() {
  add("Number: ", text_in(r, text::number));
  add("App Method: ", text_in(r, text::method));
  add("Adjustment: ", text_in(r, text::adjustment));
  add("Dilution: ", text_in(r, text::dilution));
  add("App Note: ", text_in(r, text::application_note));
  add("Compl Note: ", text_in(r, text::completion_note));
  add("Spec Instructions: ", text_in(r, text::instructions));
  add_figure("Net Acres: ", fixed::net_acres, "##,###^###");
  add_figure("Acres Adjust: ", fixed::acres_adjustment, "##,###^###");
  add_figure("App Cost: ", fixed::application_cost, "##,###^##");
  add_figure("Chem Cost: ", fixed::chemical_cost, "##,###^##");
  add_figure("Pct Coverate: ", fixed::coverage, "###^##");
  add("App Date: ", date(day_in(r, fixed::applied)));
  add("Compl Date: ", date(day_in(r, fixed::completed)));
  char letters[64];
  // The bits go back to the letters that flags_from_text reads when the recommendation is stored.
  add("Flag: ", flags_to_text(static_cast<std::uint32_t>(fixed_int(r, fixed::flags)), letters));
}

void audited_version::add_crop() {
  const record_ptr crop = agro_record(b, occ_value(r, value::crop, 1));
  // Without a crop its three lines are left out, as the grower and the plant are reached only
  // through it.
  if (!crop) return;
  const record_ptr grower = agro_record(b, occ_value(crop.get(), crop::value::grower, 1)),
                   plant = agro_record(b, occ_value(crop.get(), crop::value::plant, 1));
  add("Crop ID: ", text_in(crop.get(), crop::text::code));
  // The grower record holds a link to a name, not the name itself, so this takes one step more
  // than the plant.
  add("Grower: ", name_of(b, occ_value(grower.get(), grower::value::name, 1)));
  add("Plant: ", text_in(plant.get(), plant::text::name));
}

void audited_version::add_notices() {
  add("", "Date Notif{{x70}}Time Notif{{x130}}Person Notif");
  // The four columns belong together by line number: entry n of each describes the same notice.
  const column on(r, text::told_date), at(r, text::told_time), how(r, text::told_by),
      whom(r, text::told_person);
  // A notice counts if it has a date or a time. A line with only a person or a way of telling
  // isn't shown.
  for (int n = 1; n <= std::max(on.lines(), at.lines()); ++n)
    if (!on[n].empty() || !at[n].empty())
      add("", date(date_text_to_day(on[n].c_str())) + "{{x70}}" + get::pictured("' :  '", at[n]) + " " +
                  how[n] + "{{x130}}" + whom[n]);
}

void audited_version::add_labels() {
  // The marks in double braces recur with the same numbers in the rows below, so a column has to
  // be moved in both places.
  add("", "Label ID{{x60}}Chemical{{r205}}Rate/Ac{{r270}}Total Appl{{x285}}Pest");
  const column rates(r, text::rate), totals(r, text::total);
  for (int n = 1; n <= occ_count_values(r, value::label); ++n) {
    const line_rules rules(b, occ_value(r, value::label, n));
    if (!rules || !rules.chemical) continue;
    const record_ptr pest = agro_record(b, occ_value(r, value::pest, n));
    add("", "{{l55}}" + text_in(rules.label.get(), label::text::code) + "{{x60,l120}}" +
                text_in(rules.chemical.get(), chem::text::name) + "{{r205}}" +
                get::trimmed(get::pictured("#,###^###", rates.number(n))) + "{{r270}}" +
                get::trimmed(get::pictured("##,###^###", totals.number(n))) + "{{x285}}" +
                text_in(pest.get(), pest::text::name));
  }
}

}

std::vector<std::string> audit_lines(const document_block& b, const record_buffer* r) {
  using value = agronote::value;
  // The order of the calls below is the order of the lines in the log.
  audited_version v{.b = b, .r = r};
  v.add_head();
  v.add_crop();
  for (const auto& [caption, who] : {std::pair{"Scout: ", value::scout},
                                     {"Advisor: ", value::adviser},
                                     {"Supplier: ", value::supplier},
                                     {"Applicator: ", value::applicator}})
    v.add(caption, name_of(b, occ_value(r, who, 1)));
  v.add_notices();
  v.add_labels();
  return v.lines;
}
