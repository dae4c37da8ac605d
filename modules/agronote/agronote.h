// Recommendations: the screen "AGRONOTE". An adviser tells what is to be applied on a field, by whom and how,
// and who was told of it. Nothing is posted.
//
// The rule: no line is filed against its label. A label that can't be used on the crop, by the method or at
// the dilution loses its record, and a line without one isn't filed; a rate is capped at the label's. What
// depends on former applications is asked. Whatever changes the crop, the method or the acres tests all lines
// again.
#pragma once
#include "figures.h"
#include "modules/document/document.h"
#include "modules/document/fields.h"
#include "modules/document/lines.h"
#include "modules/document/records.h"
#include "modules/document/typed.h"

struct recommendation_fields {
  field number, crop, net_acres, location, plant, bloom, adjustment, method, coverage, dilution;
  field scout, adviser, supplier, applicator, people;  // behind the last: land's owner, and three of the four
  field crop_date, harvest, acres_adjustment, posting, application_cost, chemical_cost, flags;
  field party, told_on, told_at, told_how, told_whom;  // notifications
  field instructions, applied, applied_note, completed, completed_note;
  field label, chemical, pest, rate, unit, total, container_unit, unit_cost, dose;  // lines
  field dp, bw;
};

struct recommendation_block : document_block {
  recommendation_fields at;
  char told_on_by_default[9], applied_by_default[9];  // MMDDYYYY: those of the recommendation before
  std::uint16_t offered_on;                           // the day until whose end they hold
  std::uint16_t company_day;
  bool over_season;   // the user has refused to exceed a season's limit
  bool to_be_tested;  // its lines, before it is filed: the day has changed, it is a copy, or one was refused
  bool area_changed;  // since its lines were tested: their totals follow
  bool night_for_bees;  // its note says "NIGHT" because of the bloom, and not because somebody typed it
  std::size_t tested_against;  // what others had used on the crop then; 0: no line was tested
  amount coverage_by_ground;   // before a method by air, which covers all of it, was typed; 0: none was
};
inline recommendation_block& note_of(document_block& b) { return static_cast<recommendation_block&>(b); }
inline const recommendation_block& note_of(const document_block& b) {
  return static_cast<const recommendation_block&>(b);
}
recommendation_block& recommendation();  // the calling task's

constexpr int most_label_lines = 21;

// A field, a label, a chemical ...; null for 0. Their tables aren't asked for: finding those by name would
// take most of the time, and a season's test reads thousands of records.
record_ptr agro_record(const document_block&, mlDMA);
std::string name_of(const document_block&, mlDMA people);

// head.cpp --------------------------------------------------------------------------------------------------

int crop_field();
int party_field();
int method_field();
int acres_field();
int rule_field();
int bloom_field();
int told_field();
void show_crop(const recommendation_block&, const record_buffer* crop);
void show_people(const recommendation_block&);
void follow_bloom(recommendation_block&);

// labels.cpp: the rules of a label --------------------------------------------------------------------------

int label_field();
int rate_field();
int total_field();
int pest_field();
int cost_field();
// False: one was refused, and has the cursor.
bool test_lines_again(recommendation_block&);
bool test_lines_on_area(recommendation_block&);  // the same, when the crop or the acres have changed
void add_up_cost(const recommendation_block&);
// What is dangerous or refused is told, and the cursor stays. A key that files leaves the field, too: nobody
// would have seen it, so it files the next time.
void let_it_be_read();
inline bool is_left_by_key() { return current_pws()->reqevent == field_event::special_key; }
int follow_lines();  // the cost and the posting, when lines were inserted, copied or deleted

// The chemical of a label, as the rules need it.
struct line_rules {
  line_rules(const document_block&, mlDMA label_address);
  explicit operator bool() const { return label != nullptr; }
  amount most_rate() const;
  amount divisor() const;
  amount factor() const;
  mlDMA group() const;
  std::vector<amount> sizes() const;

  record_ptr label, chemical;
};
std::uint16_t day_of_application(const recommendation_block&);

// season.cpp: what was applied on the crop before -----------------------------------------------------------

bool keeps_interval(const recommendation_block&, const line_rules&, mlDMA label);  // or the user says so
bool keeps_season(const recommendation_block&, const line_rules&, int line, amount rate);  // likewise

// A colleague may file or change another one for the crop while this one stands on the screen. What lines are
// tested against is noted, and when it has changed since they are tested once more.
void note_others(recommendation_block&);
bool have_others_changed(const recommendation_block&);

// information.cpp -------------------------------------------------------------------------------------------

// The box about a label line. False: harvest is too near, so the cursor stays.
bool show_label_information(const recommendation_block&, const line_rules&, int line,
                            const std::string& containers);
// The same for the first line that must not be harvested in time, when the day or the field was put right.
void tell_of_near_harvest(const recommendation_block&);
std::string containers_text(const line_rules&, const containers&);
bool need_posting(const recommendation_block&);  // its lines
void follow_posting(const recommendation_block&);  // comes and goes with the lines that require it

// storing.cpp -----------------------------------------------------------------------------------------------

// Figures that the record keeps in its fixed part. Those whose field the screen lacks stay as they are.
struct stored_figure {
  field recommendation_fields::*shown;
  fixed_place place;
};
extern const std::span<const stored_figure> stored_figures;
bool check_recommendation(document_block&);
bool store_recommendation(filing&);
bool unpost_recommendation(filing&, undo);
std::vector<std::string> audit_lines(const document_block&, const record_buffer*);
