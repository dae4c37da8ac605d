// Blend sheets of a seed company, the screen BLEND: lots are mixed into finished ones, whose analysis and
// cost follow from theirs.
//
// Components stand on FROM lines, finished lots on TO lines. modules/sheets moves their stock and posts them;
// blend.h has the figures. Here is the screen: it reads lines into plain parts, and writes back what has come
// of them.
#pragma once
#include <algorithm>
#include <array>
#include <span>
#include "blend.h"
#include "modules/document/lines.h"
#include "modules/sheets/sheets.h"

struct blend_side : sheet_fields {
  field is_pls;  // quantity and cost are for pure live seed
  field share;   // of a component: in the blend. Of a finished lot: what it is of all that went in
  field germination, hard, purity, weed, other, inert, hard_inert;
  field no_seed;  // Y: bags and the like

  std::array<field, 6> tests() const { return {germination, hard, purity, weed, other, inert}; }
};

struct blend_head {
  field number, date, names, description, bill, order, name, started, acres, kind, shares_kept, pl, flags;
  field comments, ship_date, region, state, place;
};

struct mixed_species {
  mlDMA variety;
  amount pounds, price;  // pure live seed on all acres, and what a pound of it costs without a lot
};

// The species of a mix whose lots Quorvald has selected. Those of a mix that is longer than any that is sown
// aren't remembered.
struct selected_mix {
  std::array<mixed_species, 200> species;
  std::size_t count;  // 0: none

  std::span<mixed_species> all() { return {species.data(), count}; }
  std::span<const mixed_species> all() const { return {species.data(), count}; }
  void remember(const std::vector<mixed_species>& of) {
    count = of.size() <= species.size() ? of.size() : 0;
    std::copy_n(of.begin(), count, species.begin());
  }
};

struct blend_block : any_sheet {
  blend_side from, to;
  blend_head at;
  work_fields work;

  mlDMA begun_by;         // the bill of materials that was named last, also when its number has gone since
  mlDMA begun_like;       // the template, unless a mix file has brought the lines
  bool is_begun;          // by one of them, or filed with a name: that may have been theirs
  amount multiplied_by;   // the acres that the quantities are for already, or 0
  selected_mix selected;
  bool keeps_shares;  // of the next blend, too
};
inline blend_block& blend_of(document_block& b) { return static_cast<blend_block&>(b); }
inline const blend_block& blend_of(const document_block& b) { return static_cast<const blend_block&>(b); }
blend_block& current_blend();  // the calling task's

constexpr char ticked[] = "X";  // of a check box
inline bool gets_all(const blend_block& m) {  // one lot, all that goes in
  return m.to.lines() < 2 && m.to.share.number() == quantity_one;
}
inline std::uint32_t letters_of(const blend_block& m) { return sheet_letters(m.at.flags.text()); }
inline blend_side& side_of(blend_block& m, field f) {  // on which the field stands
  return f >= m.from.item && !(m.to.item > m.from.item && f >= m.to.item) ? m.from : m.to;
}

// parts.cpp: between the screen and plain figures
std::vector<blend_part> parts_of(const blend_block&, const blend_side&);
bool put_component(const blend_block&, int line, amount quantity);  // gives whether it has another cost now
void put_quantities(const blend_block&, const std::vector<blend_part>&);  // of the components
void put_shares(const blend_side&, const std::vector<blend_part>&);
void put_tests(const blend_side&, const seed_tests&, int line);
void fit_inert(const blend_side&, const seed_tests& of_lot, int line);  // to the purity that stands there
double pounds_in_one(const blend_side&, int line);
double bulk_in_pure(const blend_side&, int line);  // so many units of bulk seed are one of pure live seed
// What was told by weight before somebody marked the line as pure live seed: so much is meant of the right
// lot, and by the right test, too. 0: a pure figure was told, or none.
struct told_by_weight {
  double quantity = 0, cost = 0;
};
told_by_weight note_by_weight(const blend_side&, int line);
void put_by_weight(const blend_side&, const told_by_weight&, int line);
enum class finding : std::uint8_t { all, all_but_yield, all_but_tests };
seed_going_in going_in(const blend_block&);  // when it is finished
// What comes of the components: quantity where none is told, analysis, yield and cost of the finished lots.
void renew_blend(const blend_block&, finding = finding::all);
void recost_blend(const blend_block&);  // from the lots, as they are now

// goods.cpp: a line's variety and lot, with all that they bring
int item_field();
// Quantity, unit and so on may stand in the line already. `place`: package:location
void fill_line(const blend_block&, const blend_side&, mlDMA variety, mlDMA lot, int line,
               const std::string& place = "");
void fill_emptied(const blend_block&, const blend_side&,
                  int line);  // the current field: it is the usual again
void forget_finished(const blend_block&, mlDMA component, const std::string& unit);  // of the first component
void put_own_cost(const blend_block&, const blend_side&, int line);
seed_tests tests_of(const seed_goods& lot);

// lines.cpp
int line_field();
bool is_told_by_finished(const blend_block&);  // what goes in: by its quantity and the shares alone
void follow_finished(const blend_block&);    // with kept shares what goes in follows what comes out
void follow_line_event(const blend_block&);  // a line is about to be deleted or copied
int pls_field();
int weigh();
int show_stock();
int multiply_by_acres();

// packaging.cpp
int pack();
// Lines of bags that are as many as the finished seed filled before the current field was typed, and nobody
// has told another number. Then they are as many as it fills now.
std::vector<int> bags_as_packed(const blend_block&);
void pack_anew(const blend_block&, const std::vector<int>& lines);

// head.cpp
int number_field();
int name_field();
int order_field();
int flag_field();
int account_field();
int lock_field();
int time_field();
int turn_page();

// templates.cpp, bills.cpp, mixes.cpp
int names_field();
int bill_field();
constexpr char bill_not_found[] = "Bill of Materials record not found.";
void take_lines(blend_block&, const record_buffer* sheet);  // and whether their shares are kept
// Whoever names the finished lot first is offered its variety as the component, too: that gives way to any
// other.
bool has_components(const blend_block&);
void drop_components(const blend_block&);
void drop_brought_lines(const blend_block&);  // finished lots that somebody has named are filled anew
void drop_beginning(const blend_block&);      // of the wrong template or mix: its lines and what it has told
bool match_bill(int db, const record_buffer* stored, record_buffer* now);  // inside the change
void calculate_mix(blend_block&, const std::string& file);
void forget_changed_lots(blend_block&);     // `selected` keeps the species whose lines are as they were put
void select_lots_anew(const blend_block&);  // for the pounds that `selected` tells

// checks.cpp, storing.cpp, showing.cpp, finished.cpp
bool check_blend(document_block&);
bool ask_about_blend(document_block&, deed);
bool store_blend(filing&);
bool unpost_blend(filing&, undo);
std::string show_blend(document_block&);
seed_tests tests_in(const record_buffer* sheet, sheet_side, int line);  // purity and germination
// Records keep bulk. What part of it a stored line shows: 1, or its pure live seed by the tests stored with
// it.
double pure_share_in(const record_buffer* sheet, sheet_side, int line);
// Tests, weeds and components of the finished lots, inside the change
seed_tests tests_before(const record_buffer* stored,
                        const seed_goods& lot);  // but for what it was given by that
bool describe_finished(int db, const record_buffer* stored, record_buffer* now);
// `voided`: the record that stays, or null
bool forget_tests(int db, const record_buffer* stored, record_buffer* voided);
std::vector<mlDMA> blends_told_after(int db, const record_buffer* stored);  // which that will change, too
