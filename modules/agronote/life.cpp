// What kind of document a recommendation is, and what screens and other modules call.
#include <utility>

#include "agronote.h"
#include "alerts/alerts.h"
#include "alerts/choices.h"
#include "bookkit/bookkit.h"
#include "exports.h"
#include "get/common.h"
#include "modules/document/bound.h"
#include "modules/document/finding.h"
#include "modules/document/labels.h"
#include "pick_list.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "tables/agronote.h"
#include "tables/chem.h"
#include "tables/crop.h"
#include "tables/defaults.h"
#include "tables/grower.h"
#include "tables/label.h"
#include "tables/land.h"
#include "tables/name.h"
#include "tables/pest.h"
#include "tables/plant.h"

namespace {

// Describes a recommendation to the general document code: which labels on the screen are which
// fields, where each value lies in the record, and which functions to call as a document starts,
// is blanked, copied, shown, listed or searched. These callbacks get the general block and turn it
// into the recommendation's own with note_of. The fields are found once at the start, and the
// others write through them. What isn't stored, such as names, units and the parties, is filled in
// again from linked records or fixed lists. The table of exports at the end is what screens and
// other modules call by name or number.
constexpr int names_behind = 4;
using at = recommendation_fields;
// clang-format off
constexpr known_label<at> labels[] = {
    {"IN",  &at::number},
    {"CR",  &at::crop},
    {"NA",  &at::net_acres},
    {"LO",  &at::location},
    {"PL",  &at::plant},
    {"BL",  &at::bloom},
    {"DA",  &at::adjustment},
    {"AM",  &at::method},
    {"CV",  &at::coverage},
    {"DI",  &at::dilution},
    {"FS",  &at::scout},
    {"PC",  &at::adviser},
    {"CS",  &at::supplier},
    {"AP",  &at::applicator},
    {"#",   &at::people,         !optional, names_behind},
    {"WD",  &at::crop_date},
    {"HD",  &at::harvest},
    {"AA",  &at::acres_adjustment},
    {"BQ",  &at::posting},
    {"AC",  &at::application_cost},
    {"CC",  &at::chemical_cost},
    {"FL",  &at::flags},

    {"NO",  &at::party},
    {"DN",  &at::told_on},
    {"TN",  &at::told_at},
    {"MA",  &at::told_how},
    {"PN",  &at::told_whom},

    {"NV",  &at::instructions},
    {"AD",  &at::applied},
    {"AN",  &at::applied_note},
    {"CD",  &at::completed},
    {"CN",  &at::completed_note},

    {"LA",  &at::label},
    {"CH",  &at::chemical},
    {"PE",  &at::pest},
    {"RA",  &at::rate},
    {"AU",  &at::unit},
    {"TQ",  &at::total},
    {"CU",  &at::container_unit},
    {"UC",  &at::unit_cost},
    {"DOS", &at::dose},
    {"DP",  &at::dp,             optional},
    {"BW",  &at::bw,             optional},
};
// Handed out with the exports in module_exports, so a field added to labels above is told to
// callers as well.
constexpr auto all_labels = labels_of(labels);

constexpr document_screen screens[] = {
    {"AGRONOTE", 0, 0, area::sales, right_to::recommendations, right_to::recommendations, "Recommendation",
     {{.module = "agronote", .key = "in", .begins = ""}}, area::agronomy},
};

using text = agronote::text;
using value = agronote::value;
using fixed = agronote::fixed;
using by = found_by;

// The second value is the place of a text in the record, and 0 means that the value isn't a text
// there. An entry that is searched by::function needs its own branch in compare, or a search in
// that field tests nothing.
constexpr document_field fields[] = {
    {"IN",  text::number,           by::text},
    {"AM",  text::method,           by::text},
    {"DA",  text::adjustment,       by::text},
    {"DI",  text::dilution,         by::text},
    {"DN",  text::told_date,        by::function},
    {"TN",  text::told_time,        by::each_text},
    {"MA",  text::told_by,          by::each_text},
    {"PN",  text::told_person,      by::each_text},
    {"AN",  text::application_note, by::text},
    {"CN",  text::completion_note,  by::text},
    {"NV",  text::instructions,     by::text},
    {"RA",  text::rate,             by::function},
    {"TQ",  text::total,            by::function},
    {"UC",  text::unit_cost},
    {"EQ",  text::eq},
    {"DOS", text::typed_dose},
    {"@TYH", text::head_typed},
    {"@TYL", text::lines_typed},
    {.label = "AD", .search = by::date, .day = fixed::applied},
    {.label = "CD", .search = by::date, .day = fixed::completed},
    {.day = fixed::created},
    {.label = "CR", .search = by::function, .links = value::crop},
    {.label = "FS", .search = by::name,     .links = value::scout},
    {.label = "PC", .search = by::name,     .links = value::adviser},
    {.label = "CS", .search = by::name,     .links = value::supplier},
    {.label = "AP", .search = by::name,     .links = value::applicator},
    {.label = "LA", .search = by::function, .links = value::label},
    {.label = "PE", .search = by::function, .links = value::pest},
    {.label = "DR", .links = value::dr},
    {.label = "FL", .search = by::flags, .not_copied = true},
    {"NA", 0, by::function},  {"AA", 0, by::function},  {"CV", 0, by::function},  {"AC", 0, by::function},
    {"CC", 0, by::function},  {"WD", 0, by::function},  {"HD", 0, by::function},  {"LO", 0, by::function},
    {"PL", 0, by::function},  {"CH", 0, by::function},
};

using namespace pick_format;
// The order is that of the texts that row returns: a column added or moved here has to be added or
// moved there too.
constexpr document_column columns[] = {
    {"Date",     70,  visible | centred | date},
    {"Grower",   100, visible | left},
    {"Location", 180, visible | left},
    {"Crop",     110, visible | left},
    {"Chemical", 160, visible | left},
};
// clang-format on

// On the screen ---------------------------------------------------------------------------------------------

constexpr const char* parties[] = {"Grower", "Applicator", "Supplier", "Commissioner"};

// A recommendation begins with the days of the one before, until midnight: then with the company's day, or
// today.
void offer_days(recommendation_block& b) {
  // exchange stores today and gives back the day of the last offer. When the two differ, both
  // usual days are emptied, and the loop below fills them anew. Within the same day they keep what
  // they hold.
  if (std::exchange(b.offered_on, today()) != today())
    for (char* usual : {b.told_on_by_default, b.applied_by_default}) *usual = 0;
  // The company's day goes first; today is taken when the settings have none.
  std::string day = company_text(b, defaults::settings::last_date);
  char date[12];
  if (day.empty()) day = date_day_to_mmddyyyy(today(), date);
  // Only an empty one is filled, so a day carried over from the recommendation before survives.
  // The length is taken from one of the two buffers and used for both, so they have to be of the
  // same size.
  for (char* usual : {b.told_on_by_default, b.applied_by_default})
    if (!*usual) text_copy_max(usual, day.c_str(), sizeof b.told_on_by_default - 1);
  // Set at each call, even when both usual days were kept. day_of_application falls back on it
  // when a recommendation has neither a completed nor an applied day.
  b.company_day = date_text_to_day(day.c_str());
}

// The fields have to be found first: whatever runs later writes through b.at.
void started(document_block& base) {
  recommendation_block& b = note_of(base);
  find_fields(b.at, labels);
  offer_days(b);
}

void put_parties(const recommendation_block& b) {
  int line = 0;
  for (const char* party : parties) b.at.party.put(party, ++line);
}

// Who is usually told, by AGRONOTENOTIFIED: "Y" all, "GC" the grower and the commissioner.
void propose_notifications(const recommendation_block& b) {
  const std::string usual = in_capitals(get::setting("AGRONOTENOTIFIED"));
  int line = 0;
  for (const char* party : parties) {
    ++line;
    if (!usual.empty() && usual[0] != 'Y' && usual.find(party[0]) == usual.npos) continue;
    b.at.told_on.put(b.told_on_by_default, line);
    b.at.told_at.put(time_text(), line);
  }
}

// Where the series has none yet: behind the last one that the company's settings tell.
std::string first_number(const document_block& b) {
  // The last number is copied first because next_number_text changes the text in place. R1 is used
  // when the settings have no number or when it can't be counted on.
  char number[20];
  text_copy_max(number,
                occ_text(b.system_defaults, defaults::text::numbers, defaults::numbers::last_recommendation),
                sizeof number - 1);
  return *number && next_number_text(number, sizeof number - 1) ? number : "R1";
}

// Nobody was told yesterday of what is written today.
void follow_new_day(document_block& base) {
  // The days have to be offered first, as the lines below copy them into the fields. The applied
  // day is replaced, and so are day and time for the parties that are usually told; other parties'
  // lines stay as they are.
  recommendation_block& b = note_of(base);
  offer_days(b);
  b.at.applied.put(b.applied_by_default);
  propose_notifications(b);
  for (const field shown : {b.at.told_on, b.at.told_at}) prompt(prompt_op::normal | prompt_op::data, shown);
}

// The block serves one recommendation after another, so what was found out about the last one is
// reset here, before the fields get their usual values.
void blanked(document_block& base) {
  recommendation_block& b = note_of(base);
  // The program may have been left open past midnight since the last offer.
  if (b.offered_on != today()) offer_days(b);
  b.over_season = b.to_be_tested = b.area_changed = b.night_for_bees = false;
  b.coverage_by_ground = 0;
  b.tested_against = 0;
  // A number that is there already is kept; only an empty field starts from the company's
  // settings.
  if (b.at.number.empty()) b.at.number.put(first_number(b));
  put_parties(b);
  propose_notifications(b);
  b.at.applied.put(b.applied_by_default);
  b.at.coverage.put_number(whole_coverage);
  b.at.bloom.put("N");
  b.at.posting.put("N");
}

// The lines are marked for testing before the question is asked, since the rules may have changed
// since the old one was filed, whatever the answer is. Yes leaves the rest as copied. No empties
// what belongs to the old crop and moves the days to today.
void copied(document_block& base) {
  recommendation_block& b = note_of(base);
  b.to_be_tested = true;
  if (ask_yes_no(message::caution, "Keep same crop and dates", 10, 20)) return;
  // Acres typed for the old field mustn't count as typed for the next one.
  forget_typed(b.at.net_acres);
  // Without a kept dose, dose_of goes by the rate if there is one. A line that was typed as
  // "T7500" thus gets a new total from its rate once the acres of the next crop are known, instead
  // of keeping 7500.
  for (int line = 1; line <= b.at.dose.lines(); ++line) b.at.dose.clear(line);  // the rates hold, not totals
  for (const field emptied : {b.at.crop, b.at.location, b.at.plant, b.at.crop_date, b.at.harvest,
                              b.at.completed, b.at.completed_note})
    emptied.clear();
  show_people(b);
  // The N is put first, because follow_bloom acts on the state of the field.
  b.at.bloom.put("N");
  follow_bloom(b);
  b.at.applied.put(b.today_text);
  // Only parties that had been told get the new day and time. Each field is looked at by itself,
  // so one that was empty stays empty.
  for (int line = 1; line <= b.at.told_on.lines(); ++line) {
    if (!b.at.told_on.empty(line)) b.at.told_on.put(b.today_text, line);
    if (!b.at.told_at.empty(line)) b.at.told_at.put(time_text(), line);
  }
}

// The record keeps links for label and pest, and the names and units are read through them. When
// the chemical can't be read, its units are blanked, while the field of the chemical is left
// alone.
void show_line(const recommendation_block& b, int line) {
  const line_rules rules(b, b.at.label.link(line));
  const record_buffer* chemical = rules.chemical.get();
  if (chemical)
    b.at.chemical.put_linked(text_in(chemical, chem::text::name), head_of(chemical)->address, line);
  const auto plural = [chemical](int unit) { return chemical ? text_in(chemical, unit) + "s" : ""; };
  b.at.unit.put(plural(chem::text::unit), line);
  b.at.container_unit.put(plural(chem::text::container_unit), line);
  if (const record_ptr pest = agro_record(b, b.at.pest.link(line)))
    b.at.pest.put(text_in(pest.get(), pest::text::name), line);
}

// Fills in what the general code can't take straight from a stored text or link: amounts, flags,
// crop, parties and people. It returns the title to be shown. The state of the document shown
// before is reset first.
std::string show(document_block& base) {
  recommendation_block& b = note_of(base);
  const record_buffer* r = b.working_record;
  b.over_season = b.to_be_tested = b.area_changed = false;
  b.coverage_by_ground = 0;
  b.tested_against = 0;
  for (const stored_figure& f : stored_figures) (b.at.*f.shown).put_amount(fixed_int(r, f.place));
  const std::int64_t flags = fixed_int(r, fixed::flags);
  b.at.bloom.put(flags & agronote::flags::bloom ? "Y" : "N");
  // A stored bloom flag stands for both: the Y on the screen and the mark in the block.
  b.night_for_bees = flags & agronote::flags::bloom;
  b.at.posting.put(flags & agronote::flags::posting_required ? "Y" : "N");
  if (const record_ptr crop = agro_record(b, b.at.crop.link())) show_crop(b, crop.get());
  for (int line = last_line(b); line > 0; --line) show_line(b, line);
  // Posting was filed although the lines don't ask for it, so someone typed that Y. Unless it is
  // marked as typed, follow_posting would turn it into N at the next change of a line.
  if (flags & agronote::flags::posting_required && !need_posting(b)) mark_typed(b.at.posting);
  put_parties(b);
  show_people(b);
  return "Recommendation (" + b.at.number.text() + ")";
}

// Finding ---------------------------------------------------------------------------------------------------

record_ptr crop_of(const document_block& b, const record_buffer* r) {
  // The first link is the one that counts; row and compare reach land, plant and grower through
  // this record.
  return agro_record(b, occ_value(r, value::crop, 1));
}
std::string linked_text(const document_block& b, mlDMA address, int text) {
  return text_in(agro_record(b, address).get(), text);
}
// "North" and "gate 2" give "North, gate 2"; if either is empty, the other stands alone without a
// comma.
std::string joined(const std::string& a, const std::string& b) {
  return a + (a.empty() || b.empty() ? "" : ", ") + b;
}

// The name of the linked land, then the crop's own text about it. Both the list and the search use
// this, so what is seen in the list can be searched for.
std::string location_of(const document_block& b, const record_buffer* crop) {
  return joined(linked_text(b, occ_value(crop, crop::value::land, 1), land::text::name),
                text_in(crop, crop::text::land_text));
}
std::string plant_of(const document_block& b, const record_buffer* crop) {
  return joined(linked_text(b, occ_value(crop, crop::value::plant, 1), plant::text::name),
                text_in(crop, crop::text::plant_text));
}

std::vector<std::string> row(const document_block& b, record_buffer* r) {
  const record_ptr crop = crop_of(b, r),
                   grower = agro_record(b, occ_value(crop.get(), crop::value::grower, 1));
  const line_rules first(b, occ_value(r, value::label, 1));
  const std::string told = text_in(r, text::told_date);
  return {told.empty() ? "" : short_date(date_text_to_day(told.c_str())),
          name_of(b, occ_value(grower.get(), grower::value::name, 1)), location_of(b, crop.get()),
          plant_of(b, crop.get()), text_in(first.chemical.get(), chem::text::name)};
}

// Tries one text after another while the status stays above 0 and returns the last one, so a later
// text can't undo an earlier result. With no texts the answer is untested.
int compare_one_of(seek_block& seek, const std::vector<std::string>& texts) {
  constexpr int one_of_several = 2;
  int status = seek_status::untested;
  for (const std::string& text : texts) {
    if (status <= 0) break;
    seek.candidate_text = text.c_str();
    seek.text_kind = one_of_several;
    status = keys_compare(&seek, seek_mode::text);
  }
  return status;
}

// The same for days, which are compared as numbers and not as they are written.
int compare_days(seek_block& seek, const std::vector<int>& days) {
  int status = seek_status::untested;
  for (const int day : days) {
    if (status <= 0) break;
    seek.candidate_number = static_cast<std::uint32_t>(day);
    status = keys_compare(&seek, seek_mode::number);
  }
  return status;
}

// One amount for each line of the column, so that a search can meet the rate or total of any line.
std::vector<amount> amounts_in(const record_buffer* r, int text) {
  const column all(r, text);
  std::vector<amount> amounts;
  for (int line = 1; line <= all.lines(); ++line) amounts.push_back(all.number(line));
  return amounts;
}

// Tests one record against what is sought in the field prompt. The tests that need only the record
// itself come first; the crop and then the labels and pests are read only when the field asks for
// them, as each costs further reads for each record.
int compare(document_block& base, int prompt, record_buffer* r) {
  recommendation_block& b = note_of(base);
  for (const stored_figure& f : stored_figures)
    if (prompt == b.at.*f.shown) return compare_amounts(b.seek, {fixed_int(r, f.place)});
  if (prompt == b.at.rate) return compare_amounts(b.seek, amounts_in(r, text::rate));
  if (prompt == b.at.total) return compare_amounts(b.seek, amounts_in(r, text::total));
  if (prompt == b.at.told_on) {
    std::vector<int> days;
    for (const std::string& day : column(r, text::told_date).texts)
      days.push_back(date_text_to_day(day.c_str()));
    return compare_days(b.seek, days);
  }
  const record_ptr crop = crop_of(b, r);
  if (prompt == b.at.crop) return compare_one_of(b.seek, {text_in(crop.get(), crop::text::code)});
  if (prompt == b.at.crop_date) return compare_days(b.seek, {day_in(crop.get(), crop::fixed::date)});
  if (prompt == b.at.harvest) return compare_days(b.seek, {day_in(crop.get(), crop::fixed::harvest)});
  // Either text may match: the place as it is shown, or the crop's separate search text.
  if (prompt == b.at.location)
    return compare_one_of(b.seek, {location_of(b, crop.get()), text_in(crop.get(), crop::text::search_text)});
  if (prompt == b.at.plant) return compare_one_of(b.seek, {plant_of(b, crop.get())});
  std::vector<std::string> names;
  // Labels and pests are stored in columns of their own, which may differ in length. The longer
  // one sets the number of lines, so that a pest below the last label is still found.
  const int last = std::max(occ_count_values(r, value::label), occ_count_values(r, value::pest));
  for (int line = 1; line <= last; ++line) {
    const line_rules rules(b, occ_value(r, value::label, line));
    const record_ptr pest = agro_record(b, occ_value(r, value::pest, line));
    if (prompt == b.at.label) names.push_back(text_in(rules.label.get(), label::text::code));
    if (prompt == b.at.chemical) names.push_back(text_in(rules.chemical.get(), chem::text::name));
    if (prompt == b.at.pest)
      for (const int text : {pest::text::code, pest::text::name}) names.push_back(text_in(pest.get(), text));
  }
  // Reached with no names when the field is none of those above or when there are no lines: the
  // record then counts as untested.
  return compare_one_of(b.seek, names);
}

const char* used_number(const document_block&) { return "?Recommendation number has been used"; }

bool confirms_delete(document_block&) { return ask_yes_no(message::loses_work, "Delete this record"); }

// Ties the tables and callbacks above into the one description that ini opens the document with.
// Designated initializers have to stay in the order in which document declares its members. The
// codes in lines are those of the labels and fields tables, so a renamed one has to be changed in
// all three.
constexpr document recommendation_document{
    .code = "AGRONOTE",
    .version = "14.0(C)",
    .screens = screens,
    .table = T_AGRONOTE,
    .series_key = "in",
    .number = "IN",
    .date = nullptr,
    .flag_letters = "FL",
    .fields = fields,
    .first_own_column = 0,
    .flags = fixed::flags,
    .refile_right = may::edit,
    .delete_right = may::remove,
    .columns = columns,
    .lines = {.whose = "Recommendation",
              .item = "LA",
              .columns = {"LA", "PE", "RA", "TQ"},
              .most = most_label_lines,
              .optional = true},  // a scout may have found nothing to spray against
    .started = started,
    .blanked = blanked,
    .show = show,
    .check = check_recommendation,
    .row = row,
    .compare = compare,
    .copied = copied,
    .day_changed = follow_new_day,
    .refuses_used_number = used_number,
    .confirms_delete = confirms_delete,
    .f10_leads_on = true,
    .asks_to_copy = "Are you sure you want to copy this record",
    .asks_to_quit_new = "Screen changed - quit anyway",
    .asks_to_quit_changed = "Record changed - quit anyway",
    .logged_as = "RECOMMENDATION",
    .log_lines = audit_lines,
    .unpost = unpost_recommendation,
    .store = store_recommendation,
};

// Exports ---------------------------------------------------------------------------------------------------

int ini() { return open_document(recommendation(), recommendation_document); }

// A text that was copied in its column alone would push those below it onto the wrong lines. A copied line
// counts in the season.
int did_it_change() {
  recommendation_block& b = recommendation();
  PWS* task = current_pws();
  // Without a screen there are no cells to look at.
  if (!b.screen) return 0;
  // Has to come before the rest: the test further down looks for copy_line, and would miss a text
  // that was copied alone if the event weren't changed by then.
  if (is_in_lines(b) && task->reqevent == field_event::copy_text) task->reqevent = field_event::copy_line;
  if (!cell_edited(b)) return 0;
  // Only marks the lines. The testing is left for later, when the copied line is complete.
  if (is_in_lines(b) && task->reqevent == field_event::copy_line) b.to_be_tested = true;
  return 0;
}

// Keeps a name and number in the exports for calls that need no work.
int no_function() { return 0; }

using on_note = document_exports<recommendation>;

// clang-format off
constexpr module_export exports[] = {
    {1, "ini", ini},
    {2, "next", on_note::call<browse_documents, browse::next>},
    {3, "previous", on_note::call<browse_documents, browse::previous>},
    {4, "group", on_note::call<browse_documents, browse::list>},
    {5, "setkey", on_note::call<set_key>},
    {6, "clear", on_note::call<clear_document>},
    {7, "view", on_note::view},
    {8, "delet", on_note::call<void_or_delete>},
    {9, "quit", on_note::quit},
    {10, "file", on_note::call<file_document>},
    {11, "savefile", on_note::call<save_key>},
    {12, "agronote", on_note::call<number_entered>},
    {13, "crop", crop_field},
    {14, "field_scout", party_field},
    {15, "pc_advisor", party_field},
    {16, "chemical_supplier", party_field},
    {17, "applicator", party_field},
    {18, "label", label_field},
    {19, "pest", pest_field},
    {20, "ap_method", method_field},
    {21, "rate", rate_field},
    {22, "total_qty", total_field},
    {23, "erase_containers", no_function},  // these two are told by screens, and nothing hangs on them
    {24, "bloom", bloom_field},
    {25, "person", no_function},
    {26, "date_notified", told_field},
    {27, "agronote_mmd", on_note::call<hand_over_next>},
    {28, "did_it_change", did_it_change},
    {29, "net_acres", acres_field},
    {30, "get_chem_cost", cost_field},

    {40, "update_number", on_note::call<refresh_number>},
    {41, "follow_lines", follow_lines},
    {42, "test_later", rule_field},
};
// clang-format on

}

// The block that the field functions, in this module's other sources as well, start from; they
// share their state through it and not through arguments.
recommendation_block& recommendation() { return own_block<recommendation_block>(M_AGRONOTE); }

// The record belongs to the pointer returned. A raw pointer taken from it with get() is good only
// as long as that one is kept.
record_ptr agro_record(const document_block& b, mlDMA address) {
  return record_ptr(rcred(b.database, address));
}

// People are read from the table of names, so agro_record won't do for them.
std::string name_of(const document_block& b, mlDMA people) {
  return text_in(read_of(b.database, T_NAME, people).get(), name::text::name);
}

// C linkage keeps the name plain and the visibility exports it, so that it can be looked up by
// name in the loaded module. The table is static: the pointer stays good after the call, and each
// call gives the same one.
extern "C" [[gnu::visibility("default")]] const module_table* module_exports() {
  static const module_table table{"agronote", exports, std::size(exports), all_labels.data(),
                                  std::size(all_labels)};
  return &table;
}
