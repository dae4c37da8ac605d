// Processing sheets of a seed company: the screens PROCESS (cleaning, bagging, moving), RECEIVER (loads from
// growers) and COMPOSE (packets of several varieties).
//
// What goes in stands on FROM lines, what comes out on TO lines; modules/sheets has the rules by which both
// move their lots. Here is what a clerk is offered: quantities, costs, accounts, cleaning charges, contracts,
// templates.
#pragma once
#include "grkit/packages.h"
#include "modules/document/lines.h"
#include "modules/sheets/sheets.h"

enum sheet_screen { processing, receiving, composing };

// One that a screen lacks is 0: it reads as empty and takes nothing.
struct head_fields {
  field number, date, types, description, name, address, grower, contract, flags, template_name, comments;
  field started, finished, order, ship_date;
  field own_cost;          // TO lines whose cost somebody has told: K shares out the rest
  field clean_out, yield;  // what is lost in cleaning, or what is left: 50000 is 5 %
};

// Loads of a receiver: each belongs to the TO line beside it. Weights have 4 decimals.
struct load_fields {
  field date, place, gross, tare, net, moisture, dockage;
  field gross_sum, tare_sum, net_sum;
  field share, male, dirt, costs, paid, grown;  // of grower n: PA, MF, GL, DF, MP, GN
};

// Cleaning charges, with the weights by which they are counted.
struct charge_fields {
  field in, dirt, screenings, clean;  // whole pounds
  field name, unit, weight, rate, rate_unit, sum, account, billed, all_billed, total;
  field told;                           // not empty: the weight is another than the sheet's
  field to_grower, debit, credit, day;  // whether the grower is charged, and where that is booked
};

struct plant_fields : work_fields {
  field per_hour;
  field grams, with_over, sample;  // of a composed packet
};

// For which seed charges were offered last, and for what is done to it.
struct charged_work {
  mlDMA variety = 0, lot = 0;
  char types[100] = "";
  bool operator==(const charged_work&) const = default;
};

struct sheet_block : any_sheet {
  sheet_fields from, to;
  head_fields at;
  load_fields load;
  charge_fields charge;
  plant_fields work;

  std::array<amount, 3> spread;  // lines, their worth and quantity when costs were spread last
  charged_work charged;
  mlDMA last_contract;        // of line 1 that was named, also when its number has gone since
  mlDMA begun_like;           // the template that was taken last
  char proposing_types[100];  // of the last process that was named; a slip has proposed nothing
  int copied_charge;          // line of one that is being copied
  int deleted_line;           // that went in and is being deleted: the screen tells of it twice
  bool docks_again;           // a load was deleted or copied, and each has its own moisture and dirt
  amount undocked_share;      // while loads are docked: what was to be left of all of them before; else 0
  amount undocked_before;     // and what that was when another percentage was typed over it
  bool makes_lots;            // the user's answer: TO lines without a lot get that of the first FROM line
  char kinds[4000];           // the company's own, that the field Kind offers
  source_answers* answers;
};
inline sheet_block& sheet_of(document_block& b) { return static_cast<sheet_block&>(b); }
inline const sheet_block& sheet_of(const document_block& b) { return static_cast<const sheet_block&>(b); }
sheet_block& current_sheet();  // the calling task's

inline bool has_type(const sheet_block& m, const char* codes) {
  return list_shares_item(m.at.types.text().c_str(), codes) != 0;
}
inline std::uint32_t letters_of(const sheet_block& m) { return sheet_letters(m.at.flags.text()); }
inline sheet_fields& side_of(sheet_block& m, field f) {  // on which side the field stands
  return m.from.item && f >= m.from.item && !(m.to.item > m.from.item && f >= m.to.item) ? m.from : m.to;
}

// head.cpp
void offer_kinds(const sheet_block&);
// Code 6 has come to the others with a contract that was named by mistake. Where somebody has typed it, the
// sheet is described so.
void forget_receiving(const sheet_block&);
int types_field();
int number_field();
int name_field();
int account_field();
int flag_field();
int time_field();
int turn_page();
int status_field();
int order_field();
void renew_times(const sheet_block&);
void count_safflower_by_loss(const sheet_block&, const seed_goods&);
void show_percentage(const sheet_block&);  // the one of the two that counts

// lines.cpp
int item_field();
bool is_in_list_of(field column);       // the current field
int first_filled(const sheet_fields&);  // a line that was just put in above it is still empty
seed_goods first_load(const sheet_block&);
// Of a load where all of them shall be, else where its lot lies, else as the contract says. `place`: that was
// picked with the lot.
void offer_place(const sheet_block&, const sheet_fields&, const std::string& place, int line);
std::string usual_unit(const sheet_block&, const sheet_fields&, int line);
void offer_place_again(const sheet_block&, const sheet_fields&, int line);  // the clerk has emptied it
void follow_place_of_seed(const sheet_block&);  // so do new lots for which nobody has told another place
void write_all_down(const sheet_block&);  // a write-down counts for all that there is, unless it is told
// By a stored sheet: they still count as new while they hold no more.
void note_lots_made(const sheet_block&);

// quantities.cpp
int unit_field();
int package_field();
int quantity_field();
// The sheet turns out to move its seed: that costs on both sides what somebody has typed, if he likes.
void pass_typed_costs_on(const sheet_block&);
int weigh();
int show_stock();
int show_places();
seed_going_in going_in(const sheet_block&);     // when it is finished
amount on_hand(const sheet_fields&, int line);  // in the line's place, else anywhere; in its unit
// What goes in, in the unit of the TO line. 0: that can't be told.
amount on_other_side(const sheet_block&, int line, amount went_in);
// Of what is moved or bagged: the same. 0: it is for another quantity, too.
amount all_that_went_in(const sheet_block&, int line);
bool is_within_limit(const std::string& limit, const std::string& place);

// booking.cpp
composite_account adjustment_for(const sheet_block&, const sheet_fields&, int line);
composite_account usual_account(const sheet_block&, const sheet_fields&, field account, int line);
void put_accounts(const sheet_block&, const sheet_fields&, int line);
void propose_class(const sheet_block&, const sheet_fields&, int line);  // as which part of the cost it counts
// Lines whose adjustment account is the one that their process has; and those get it anew.
struct booked_line {
  const sheet_fields* side;
  int line;
};
std::vector<booked_line> booked_as_usual(const sheet_block&);
void book_as_usual(const sheet_block&, const std::vector<booked_line>&);
std::vector<booked_line> classed_as_usual(const sheet_block&);  // the same with the class of their cost
void class_as_usual(const sheet_block&, const std::vector<booked_line>&);

// proposals.cpp
bool copies_quantity(const sheet_block&);  // as much comes out as goes in
// That is so where the process leaves the seed as it is, or almost, whatever the company lets be proposed.
bool keeps_quantity(const sheet_block&, int from_line);
// Whether the process lets what goes in come out again: bags are used up, unless they are moved.
bool comes_out(const sheet_block&, int from_line);
bool all_others_come_out(const sheet_block&, int from_line);  // each beside its line, as it went in
// What a FROM line has brought onto the sheet, as long as nobody has told something else. Of a stored one the
// quantity was agreed to.
struct proposed_line {
  mlDMA variety = 0, lot = 0;
  bool quantity = false, other_side = false;
  packing told_place = {};  // in which other packages it comes out, and where
  bool came_out = false;  // as much as somebody has told that went in
  bool told_out = false;  // another quantity, which somebody has told
};
proposed_line proposed_by(const sheet_block&, int line);
void clear_other_side(const sheet_block&, int to_line);
void take_proposal_back(const sheet_block&, const proposed_line&, int line);
void propose(const sheet_block&, int line, bool came_out);
// FROM lines beside which stands what their process has proposed, also if that is nothing; and then what the
// right process does.
struct proposed_lines {
  std::vector<int> lines, whole, cleaned;  // `whole`: as much comes out of it as goes in
};
proposed_lines lines_as_proposed(const sheet_block&);
void propose_anew(const sheet_block&, const proposed_lines& before);
void follow_line_command(sheet_block&, int line);  // it is about to be deleted, copied or put in
void reopen_gaps(const sheet_block&);              // of a stored sheet

// clean_seed.cpp
// As much comes out as a sample of the lot has told, and nobody has weighed it.
bool is_clean_seed(const sheet_block&, int line);
void propose_clean_seed(const sheet_block&, int line);  // unless something comes out already
void propose_clean_seed_anew(const sheet_block&, int line);
void follow_clean_seed(const sheet_block&, int line, amount went_in);  // before the quantity was typed

// packets.cpp
bool is_packed(const std::string& unit);  // it counts packets: bags, or one for an acre
void put_packed_quantity(const sheet_block&, int component);
bool has_packed_quantity(const sheet_block&, int component);  // nobody has told another one
using packet_lines = std::vector<sheet_line>;
packet_lines packets_on(const sheet_block&);
packet_lines packets_before(const sheet_block&);  // the current field was typed
void follow_packets(const sheet_block&, const packet_lines& before, const packet_lines& now);
// A line of packets is about to be deleted or copied.
void follow_line_of_packets(const sheet_block&, int line, bool deletes);
void split_component(const sheet_block&, int line);
void empty_needless_rests(const sheet_block&);  // the packets are fewer than when a component was split
void forget_composition(const sheet_block&, mlDMA former);
void fill_composition(sheet_block&);
void renew_packet(const sheet_block&);                      // what one weighs
amount packets_composed(const record_buffer* composition);  // how many hold what it tells
// How much more of the component the one packets hold than the others. 0: nothing is in those.
double ratio_of_packets(int db, const std::vector<sheet_line>&, const std::vector<sheet_line>& others,
                        const sheet_line& component);

// costs.cpp
void spread_costs(sheet_block&);                  // what went in over what came out
void renew_costs(sheet_block&);                   // of all lines: as they are today
void inherit_cost(const sheet_block&, int line);  // TO line, which has none of its own
void pass_cost_on(const sheet_block&, int from_line);
// TO lines that cost what went into them, now or before the field was typed; and those get their cost anew.
std::vector<int> all_heirs(const sheet_block&);
std::vector<int> heirs_before(const sheet_block&, field typed, int line);
void inherit_anew(const sheet_block&, const std::vector<int>& lines);
// TO lines whose cost nobody has told; and those get what the sheet's types propose now.
std::vector<int> lines_at_proposed_cost(const sheet_block&);
void propose_costs(const sheet_block&, const std::vector<int>& lines);
// TO lines that cost what K has made of them: nobody has told another cost. Without K they get what their
// lots cost, else what went into them.
std::vector<int> spread_lines(const sheet_block&);
void take_spread_back(const sheet_block&, const std::vector<int>& lines);
int spread_field();
int follow_lines();                // those that were deleted or copied: no field's function tells of them
bool renew_figures(sheet_block&);  // what follows from the lines. False: all was right
void keep_spread(sheet_block&);

// weights.cpp
int weight_field();
int clean_out_field();
int sample_field();
void clean_load(const sheet_block&, int line);
bool is_like_load_above(const sheet_block&, int line);  // it was weighed, and its wrong variety emptied
void clean_loads(sheet_block&);  // by their own moisture and dirt, or by the sheet's percentage
void keep_docking(sheet_block&);
void add_up_loads(const sheet_block&);
void line_of_loads_changes(sheet_block&);  // one is about to be deleted or copied
void renew_loads(sheet_block&);            // and then
// What the loads below repeat of this one. When it had the wrong lot, so have they. One that repeats another
// itself is corrected alone.
struct repeated_cell {
  field at;
  int line;
};
std::vector<repeated_cell> repeated_below(const sheet_block&, int line);
void repeat_anew(const sheet_block&, int line, const std::vector<repeated_cell>&);
// The load is of other seed than it seemed: as many pounds are other bushels of that. Bushels that somebody
// has told stay.
void measure_anew(const sheet_block&, mlDMA wrong_variety, int line);
// The price, place, date or an account of a load is typed anew. Loads below that have repeated what was typed
// there before follow.
void correct_repeated(const sheet_block&, field, int line);
// Somebody has typed it for this load, or for one above that this repeats.
bool is_told_of_load(const sheet_block&, field, int line);
double pounds_on(const sheet_fields&, int line);  // of seed: bags and the like have none
double all_pounds(const sheet_fields&);

// charges.cpp
int charge_field();
void follow_charges(sheet_block&);  // what the company's templates offer for the seed and the process
void keep_charged(sheet_block&);
void renew_charge_total(const sheet_block&);
void renew_charges(const sheet_block&);
void tell_of_billed_charges(const sheet_block&);  // before a filed sheet is filed again
void put_charge_accounts(const sheet_block&);
void put_account_of_charge(const sheet_block&, int line);  // as the company's template tells it
int screenings_charge(const sheet_block&);
amount weight_to_charge(const sheet_block&, int line);  // in its unit; 0: it isn't for what the sheet weighs
void mark_told_weight(const sheet_block&, int line);    // it was typed
void move_screenings(const sheet_block&, int former);   // the sheet is for somebody else

// contracts.cpp
int contract_field();
// One that still waits to be processed, under the contract or, without one, any of them. 0: none.
mlDMA pick_receiver(const sheet_block&, mlDMA contract, bool tells_none);
bool continue_receiver(sheet_block&, mlDMA receiver);    // with the next load. False: it isn't on the screen
void put_contract_of_lot(const sheet_block&, int line);  // under which the growers have delivered it
void put_zone_charge(const sheet_block&, const record_buffer* contract);
// The load costs that, rounded. 0: something else.
double exact_contract_cost(int db, mlDMA contract, const sheet_line&);
// Gives whether any load was worth another sum.
bool extend_at_contract_cost(const sheet_block&);
// How the seed shall lie, and where.
packing place_in_contract(const sheet_block&, mlDMA variety, mlDMA contract);
std::string package_in_contract(const sheet_block&, mlDMA variety);  // "": as it comes without one, too
void pack_load(const sheet_block&, int line);  // as the contract says, else as its seed lies
// What a load costs by that contract; seed that lies there already keeps what it has cost.
double cost_from_grower(const sheet_block&, const sheet_fields&, int line, mlDMA contract);
// Those that cost what the contract says: they follow when it is another one.
std::vector<int> loads_at_contract_price(const sheet_block&);
void price_loads(const sheet_block&, const std::vector<int>& lines);
// All whose price nobody has told: others may have come into their lots since they were typed.
void price_loads_anew(const sheet_block&);
// By which growers mark their loads: all, or those that tell of the lot before
void put_ip_codes(const sheet_block&, bool all, const seed_goods& lot_before, const seed_goods& lot);
void put_missing_codes(const sheet_block&);
void show_growers(const sheet_block&, const record_buffer* contract);
void renew_growers(const sheet_block&, mlDMA grower);  // a receiver's own was corrected

// templates.cpp, billing.cpp
int template_field();
int bill_field();
int bill_charges();

// checks.cpp
bool check_sheet(document_block&);
bool may_undo_sheet(document_block&);
bool ask_about_sheet(document_block&, deed);
std::vector<mlDMA> linked_documents(const document_block&);
std::string limited_places(const sheet_block&);    // where the user may work: "WH1,WH2"; "": anywhere
std::string number_of_source(const sheet_block&);  // of the first lot that goes in

// storing.cpp, showing.cpp
std::string with_own_types(const sheet_block&,
                           std::string types);  // those that all sheets of the screen have
bool store_sheet(filing&);
void fill_record(filing&);  // what the document's fields don't copy; posts nothing
bool unpost_stored(filing&, undo);
std::string show_sheet(document_block&);
const char* refuses_sheet(const document_block&, const record_buffer*, bool browsing);
