// What kind of document a processing sheet is, how its screens start, and what they call.
#include "bookkit/bookkit.h"
#include "dataset/pick_source.h"
#include "exports.h"
#include "grcond.h"
#include "grkit/packages.h"
#include "modules/document/bound.h"
#include "modules/seed_sales/seed_units.h"
#include "modules/sheets/labels.h"
#include "pick_list.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "seriesdefs/seriesdefs.h"
#include "tables/defaults.h"
#include "tables/screen.h"

namespace {

// clang-format off
using s = sheet_fields;
// Each label of a screen is tied to the member that will hold its field. One marked optional may
// be lacking on a screen, so code using it has to test the field first, as show_percentage does.
constexpr known_label<sheet_fields> of_from[] = {
    {"FH",  &s::package,  optional},
    {"AF",  &s::cost,     optional},
    {"XF",  &s::worth,    optional},
    {"CF",  &s::classes,  optional},
};
// Package, cost and classes are not optional on this side, unlike on the FROM side: a screen must
// have them.
constexpr known_label<sheet_fields> of_to[] = {
    {"TH",  &s::package},
    {"AT",  &s::cost},
    {"XT",  &s::worth,    optional},
    {"CT",  &s::classes},
    {"OFFER", &s::offered, optional},
};
using h = head_fields;
// The number, date, codes, description, name and flags are needed on each screen; the rest depends
// on the screen.
constexpr known_label<head_fields> of_head[] = {
    {"PN",  &h::number},
    {"DA",  &h::date},
    {"PR",  &h::types},
    {"DE",  &h::description},
    {"NA",  &h::name},
    {"#",   &h::address,       optional},
    {"ST",  &h::grower,        optional},
    {"GC",  &h::contract,      optional},
    {"FL",  &h::flags},
    {"TN",  &h::template_name, optional},
    {"CO",  &h::comments,      optional},
    {"SD",  &h::started,       optional},
    {"FD",  &h::finished,      optional},
    {"KO",  &h::order,         optional},
    {"SH",  &h::ship_date,     optional},
    {"CP",  &h::clean_out,     optional},
    {"PE",  &h::yield,         optional},
    {"TOLD", &h::own_cost,     optional},
};
using l = load_fields;
constexpr known_label<load_fields> of_loads[] = {
    {"LD",  &l::date,      optional},
    {"PL",  &l::place,     optional},
    {"GW",  &l::gross,     optional},
    {"TW",  &l::tare,      optional},
    {"NW",  &l::net,       optional},
    {"MO",  &l::moisture,  optional},
    {"DK",  &l::dockage,   optional},
    {"GT",  &l::gross_sum, optional},
    {"WG",  &l::tare_sum,  optional},
    {"NT",  &l::net_sum,   optional},
    {"PA",  &l::share,     optional},
    {"MF",  &l::male,      optional},
    {"DF",  &l::costs,     optional},
    {"MP",  &l::paid,      optional},
    {"GN",  &l::grown,     optional},
};
using c = charge_fields;
// GL is found as the account of a charge here, but a receiver uses the same label for something
// else; started puts that right.
constexpr known_label<charge_fields> of_charges[] = {
    {"TI",  &c::in,         optional},
    {"DI",  &c::dirt,       optional},
    {"SC",  &c::screenings, optional},
    {"CL",  &c::clean,      optional},
    {"CD",  &c::name,       optional},
    {"CM",  &c::unit,       optional},
    {"CW",  &c::weight,     optional},
    {"TOLDCW", &c::told,    optional},
    {"RA",  &c::rate,       optional},
    {"RU",  &c::rate_unit,  optional},
    {"CC",  &c::sum,        optional},
    {"GL",  &c::account,    optional, account_values},
    {"BIL", &c::billed,     optional},
    {"SA",  &c::all_billed, optional},
    {"TC",  &c::total,      optional},
    {"TG",  &c::to_grower,  optional},
    {"DR",  &c::debit,      optional, account_values},
    {"CR",  &c::credit,     optional, account_values},
    {"DT",  &c::day,        optional},
};
using w = plant_fields;
constexpr known_label<plant_fields> of_work[] = {
    {"PM",  &w::per_hour,      optional},
    {"GM",  &w::grams,         optional},
    {"OP",  &w::with_over,     optional},
    {"SW",  &w::sample,        optional},
};
// Joined when compiled, this list is what module_exports hands out. A label added to one of the
// tables above comes into it by itself; a new table has to be named here.
constexpr auto all_labels = labels_of(from_labels<optional>, of_from, to_labels, of_to, of_head, of_loads,
                                      of_charges, work_labels, of_work);

// The three screens keep their sheets in one table. PROCESS and COMPOSE name the same series,
// process, beginning with P1, while receivers have their own, beginning with R1. The mode in the
// second place is what the rest of the code asks for when they behave differently.
constexpr document_screen screens[] = {
    {"PROCESS",  processing, 0, area::inventory, right_to::processing, right_to::processing, "Process",
     {{.module = "process", .begins = "P1"}, {"ic", "no"}, {"jn", "no"}}, area::seed},
    {"RECEIVER", receiving,  0, area::inventory, right_to::processing, right_to::processing, "Process",
     {{.module = "receiver", .begins = "R1"}, {"process"}, {"ic", "no"}, {"jn", "no"}}, area::seed},
    {"COMPOSE",  composing,  0, area::inventory, right_to::processing, right_to::processing, "Process",
     {{.module = "process", .begins = "P1"}, {"ic", "no"}, {"jn", "no"}}, area::seed},
};

using text = process::text;
using value = process::value;
using fixed = process::fixed;
using by = found_by;

// Ties a label to its place in the stored record and to the way it is searched. Entries marked as
// not copied, such as the order, the contract and the finishing day, belong to one sheet and do
// not pass to a copy. An entry without a label is a link that has no field on the screen.
constexpr document_field own_fields[] = {
    {"AF",  text::from_cost,     by::price},
    {"AT",  text::to_cost,       by::price},
    {"TOLD", text::to_own_cost},
    {"TOLDCW", text::charge_told},
    {"CF",  text::from_classes,  by::function},
    {"CT",  text::to_classes,    by::function},
    {"WT",  text::weight_ticket, by::each_text},
    {"MO",  text::moisture,      by::quantity},
    {"DK",  text::dockage,       by::quantity},
    {"LD",  text::to_date},      {"PL",  text::pl},           {"PC",  text::pc},           {"BX",  text::bx},
    {"WE",  text::we},           {"IP",  text::ip},           {"OS",  text::os},           {"BI",  text::bi},
    {"TI",  text::ti},           {"DI",  text::di},           {"SC",  text::sc},           {"CD",  text::charge_name},
    {"CW",  text::charge_weight},{"CC",  text::charge},       {"RA",  text::ra},           {"CM",  text::cm},
    {"RU",  text::ru},           {"FCM", text::fcm},          {"TCM", text::tcm},          {"PU",  text::pu},
    {"GE",  text::ge},           {"TY",  text::process_type}, {"SZ",  text::sz},           {"TR",  text::treatment},
    {"CU",  text::cu},           {"PT",  text::pt},           {"PQ",  text::pq},           {"DG",  text::dg},
    {"NV",  text::nv},           {"BW",  text::bw},           {"AC",  text::ac},           {"CH",  text::ch},
    {"WH1", text::wh1},          {"WH2", text::wh2},          {"SW",  text::sw},           {"QTO", text::qto},
    {"QTB", text::qtb},          {"HM",  text::hm},           {"FU",  text::fu},           {"SV",  text::sv},
    {"CCD", text::ccd},          {"FI",  text::fi},           {"PRI", text::pri},          {"TES", text::tes},
    {.label = "@TYG", .text = text::growers_typed, .not_copied = true},
    {.label = "BIL", .text = text::billed, .not_copied = true},
    {"DT",  text::charged_on},
    {.label = "KO",  .text = text::order_text, .search = by::document, .second = T_SEED_ORDER, .not_copied = true, .links = value::order},
    {.label = "ST",  .search = by::name, .links = value::grower},
    {.links = value::bill},
    {.label = "DA",  .search = by::date, .day = fixed::date},
    {.label = "FD",  .search = by::date, .not_copied = true, .day = fixed::finished},
    {.label = "PFD", .search = by::date, .not_copied = true, .day = fixed::pfd},

    // Kept in another form (storing.cpp, showing.cpp)
    {"GW",  0, by::function,     text::gross_weight},
    {"TW",  0, by::function,     text::tare_weight},
    {"PR",  0, by::function,     text::types},
    {"CP",  0, by::function,     fixed::percentage.field},
    {"PE",  0, by::function,     fixed::percentage.field},
    {"TN",  0, by::each_text,    text::names},
    {"FH",  0, by::function,     text::from_package},
    {"TH",  0, by::function,     text::to_package},
    {"FLO", 0, by::function,     text::from_package},
    {"TLO", 0, by::function,     text::to_package},
    {.label = "GC", .search = by::document, .source = value::contract, .second = T_BQ, .not_copied = true},
};
// The fields shared with other sheets and those above make one list, which sheet_document takes.
constexpr auto fields = fields_of(shared_sheet_fields, own_fields);
// One field too many is noticed when compiling and not when a screen opens.
static_assert(std::size(fields) <= most_document_fields);

using namespace pick_format;
constexpr document_column columns[] = {
    {"Number",      100, visible | left},
    {"Date",        70,  visible | centred | date},
    {"Description", 300, visible | left},
    {"Inventory",   130, visible | left},
    {"Quantity",    120, visible | on_point | number | money},
};
// clang-format on

// The screens -----------------------------------------------------------------------------------------------

void started(document_block& b) {
  // Finds the fields first, because all that follows puts something into them or reads them.
  // Nothing here belongs to a single sheet; that is the work of blanked.
  sheet_block& m = sheet_of(b);
  find_sheet_fields(m.from, m.to, m.work);
  find_fields(m.from, of_from);
  find_fields(m.to, of_to);
  find_fields(m.at, of_head);
  find_fields(m.load, of_loads);
  find_fields(m.charge, of_charges);
  find_fields(m.work, of_work);
  // GL has just been found as the account of a charge. On a receiver it becomes the dirt of a
  // load, and the next line takes it from the charges, so both must come after find_fields.
  if (m.screen->mode == receiving) m.load.dirt = labelled("GL");  // there it tells whose the dirt is
  if (m.screen->mode == receiving) m.charge.account = {};
  m.stock_account = company_account(m, defaults::accounts::inventory);
  m.cost_account = company_account(m, defaults::accounts::cost_of_sales);
  m.adjustment_account = company_account(m, defaults::accounts::cost_variance);
  // One byte of the buffer is held back for the end of the text. offer_kinds splits this list, so
  // it can run only after it has been read.
  get_module_list(m.database, "process", "TY", 0, nullptr, m.kinds, sizeof m.kinds - 1);
  offer_kinds(m);
  m.warns_of_stock = setting_is_on("NEG", -1);
  // Owned by the block from here until closing deletes it.
  m.answers = new source_answers;
}

void closing(document_block& b) {
  sheet_block& m = sheet_of(b);
  delete m.answers;
  // Deleting a null pointer does nothing, so a second call would do no harm.
  m.answers = nullptr;
}

// Whatever one sheet has left in the block is cleared here, or the next would inherit its
// refusals, its last order and contract or its remembered codes. What started has found stays.
void blanked(document_block& b) {
  sheet_block& m = sheet_of(b);
  m.item_refused = m.account_refused = {};
  m.makes_lots = false;
  // Zero stands for none in all three, so the first order or contract of the new sheet is seen as
  // a change.
  m.last_order = m.last_contract = m.begun_like = 0;
  m.typed_over = {};
  *m.proposing_types = 0;
  m.undocked_share = m.undocked_before = 0;
  screen_page(1);
  put_charge_accounts(m);
  m.charge.day.put(m.today_text);
  // A sheet that is only being composed has not been started, so its day stays empty.
  if (m.screen->mode != composing) m.at.started.put(m.today_text);
  if (m.screen->mode == receiving) m.at.types.put(with_own_types(m, ""));  // they tell how loads are booked
  offer_work(m.work);
  show_percentage(m);
  // These two note the state of an empty sheet, and so come after the lines that fill in days,
  // codes and accounts.
  keep_spread(m);
  keep_charged(m);
}

// It will be worked on, and charged, on days of its own.
void copied(document_block& b) {
  // Runs on the copy while it still shows the values of its model, and takes away or renews what
  // was true of that one only.
  sheet_block& m = sheet_of(b);
  put_letters_of_copy(m, m.at.flags);
  m.at.started.put("");
  m.charge.day.put_day(today());
  // Goes from the last line down to the first. Only loads that had a day get that of the sheet; an
  // empty line stays empty and does not become a load by its date.
  for (int n = m.load.date.lines(); n; --n)
    if (!m.load.date.empty(n)) m.load.date.put(m.at.date.text(), n);
  // The costs of the model may no longer hold, so they are reckoned again for the copy.
  renew_costs(m);
}

// Answers for the fields that own_fields marks with by::function, whose stored form is not what
// the screen shows. The prompt tells which field is searched, and the groups are tried in turn
// until one fits.
int compare(document_block& b, int prompt, record_buffer* r) {
  const sheet_block& m = sheet_of(b);
  for (const auto& [at, codes] : {std::pair<field, int>{m.at.types, text::types},
                                  {m.from.classes, text::from_classes},
                                  {m.to.classes, text::to_classes}})
    if (prompt == at) return compare_column(b, occ_text(r, codes, 0), seek_mode::list);
  // Package and location are kept in one text for each side, so the same place in the record is
  // read for both and the member pointer picks the part to compare.
  for (const auto& [at, places] :
       {std::pair<const sheet_fields&, int>{m.from, text::from_package}, {m.to, text::to_package}}) {
    if (prompt == at.package) return compare_places(b.seek, r, places, &packing::package);
    if (prompt == at.location) return compare_places(b.seek, r, places, &packing::location);
  }
  if (prompt == m.at.clean_out || prompt == m.at.yield) {
    // One stored figure serves both fields, and the flag of the record tells which it is. With
    // 75000 stored and the flag set, a search by clean-out compares 75000 and one by yield
    // compares 0, so what is lost in one sheet is not mistaken for what is left in another.
    const bool is_lost = fixed_int(r, fixed::flags) & process::flags::by_clean_out;
    const bool is_this_one = is_lost == (prompt == m.at.clean_out);
    return compare_amounts(b.seek, {is_this_one ? fixed_int(r, fixed::percentage) : 0});
  }
  // Whatever has not been handled above ends here, and the last case has no test of its own: a
  // further field marked by::function would be compared as a tare weight unless it gets a branch.
  const int source = prompt == m.from.quantity ? text::from_quantity
                     : prompt == m.to.quantity ? text::to_quantity
                     : prompt == m.load.gross  ? text::gross_weight
                                               : text::tare_weight;
  return compare_units(b, r, source);
}

// All that the common document code must know about this kind: where it is kept, which labels are
// its number, date and flags, and which functions to call at each stage. Members named with a dot
// must stand in the order in which the type declares them, or it will not compile. The flag for
// unfinished sheets is given as the one that keeps a sheet unposted.
constexpr document sheet_document{
    .code = "PROCESS",
    .version = "14.3(B)",
    .screens = screens,
    .table = T_PROCESS,
    .series_key = "pn",
    .number = "PN",
    .date = "DA",
    .flag_letters = "FL",
    .fields = fields,
    .flags = fixed::flags,
    .flag_word = "NOAVG",
    .memorized = value::memorized,
    .journal = true,
    .entry = value::entry,
    .unposted = process::flags::unfinished,
    .in_background = true,
    .refile_right = may::edit,
    .delete_right = may::remove_document,
    .columns = columns,
    .lines = {.whose = "Sheet", .item = "IT", .columns = {"QT", "IT"}, .optional = true, .marks = T_LOT},
    .started = started,
    .blanked = blanked,
    .show = show_sheet,
    .check = check_sheet,
    .row = sheet_row,
    .refuses = refuses_sheet,
    .shown_on = other_screen_of,
    .compare = compare,
    .copied = copied,
    .may_undo = may_undo_sheet,
    .closing = closing,
    .linked = linked_documents,
    .prepare = ask_about_sheet,
    .f10_leads_on = true,
    .unpost = unpost_stored,
    .store = store_sheet,
};

using on_sheet = document_exports<current_sheet>;

// A tick for the invoice is no change of the sheet.
int did_it_change() {
  // Looks at a cell before the field functions have their say about lines. Both ticks are left out
  // of is_edited; where the screen has no field for the single tick, the one for all is not asked
  // either.
  sheet_block& m = current_sheet();
  const bool ticks = m.charge.billed && (m.charge.billed.is_current() || m.charge.all_billed.is_current());
  const bool is_edited = m.screen && !ticks && cell_edited(m);
  const int event = current_pws()->reqevent, line = current_pws()->curline;
  // A refusal is remembered with its line. When that line is deleted it has to be forgotten, or it
  // would be held against the seed that moves up into its place. This is done even if the cell was
  // not edited.
  if (event == field_event::delete_line)
    for (refusal* r : {&m.item_refused, &m.account_refused})
      if (r->where && r->line == line) *r = {};
  if (is_edited && (event == field_event::delete_line || event == field_event::copy_line))
    line_of_loads_changes(m);
  // Only a line copied within the list of charges is remembered; copying a line of seed or of
  // loads leaves copied_charge alone.
  if (is_edited && event == field_event::copy_line && is_in_list_of(m.charge.name)) m.copied_charge = line;
  if (is_edited) follow_line_command(m, line);
  return 0;
}

// The block and the description of the document meet here; the functions named in sheet_document
// are reached through this call.
int ini() { return open_document(current_sheet(), sheet_document); }

// Fields by which more seed may go in
template <int field_function()>
int takes_seed() {
  // The field function runs inside tell_if_insufficient, which is also given the means to ask what
  // is going in. The lambda captures nothing and so asks for the current sheet itself. As the
  // field function is a template argument, each use becomes a plain function without parameters,
  // which the table of exports can hold. A new field that can raise the quantity taken should be
  // wrapped likewise.
  return tell_if_insufficient(
      current_sheet(), [] { return going_in(current_sheet()); }, field_function);
}

// clang-format off
constexpr module_export exports[] = {
    {1,  "ini", ini},
    {2,  "next", on_sheet::call<browse_documents, browse::next>},
    {3,  "prev", on_sheet::call<browse_documents, browse::previous>},
    {4,  "group", on_sheet::call<browse_documents, browse::list>},
    {5,  "setkey", on_sheet::call<set_key>},
    {6,  "clear", on_sheet::call<clear_document>},
    {7,  "view", on_sheet::view},
    {8,  "delet", on_sheet::call<void_or_delete>},
    {9,  "quit", on_sheet::quit},
    {10, "file", on_sheet::call<file_document>},
    {11, "savefile", on_sheet::call<save_key>},
    {12, "did_it_change", did_it_change},
    {13, "superedit_tj", on_sheet::call<show_journal>},
    {14, "say_void", on_sheet::call<repaint_void_stamp>},
    {15, "gDisplay", on_sheet::call<load_document>},
    {16, "update_number", on_sheet::call<refresh_number>},
    {17, "look_after_filing", on_sheet::call<look_after_filing>},
    {20, "procflag", takes_seed<types_field>},
    {21, "number", number_field},
    {22, "name", name_field},
    {23, "gl", account_field},
    {24, "flag", takes_seed<flag_field>},
    {25, "GetTime", time_field},
    {26, "pg_updn", turn_page},
    {27, "status", status_field},
    {28, "SalesOrder", order_field},
    {29, "contract", contract_field},
    {30, "inventory", takes_seed<item_field>},
    {31, "UoM", takes_seed<unit_field>},
    {32, "HowPak", takes_seed<package_field>},
    {33, "quantity", takes_seed<quantity_field>},
    {34, "GetWeight", weigh},
    {35, "show_inv", show_stock},
    {36, "ShowInv", show_places},
    {40, "gross_tare", weight_field},
    {41, "cleanout", clean_out_field},
    {42, "CalcCleaning", charge_field},
    {43, "SpreadCosts", spread_field},
    {44, "SampleWeight", sample_field},
    {50, "Template", takes_seed<template_field>},
    {51, "ToggleBill", bill_field},
    {52, "MakeNV", bill_charges},
    {53, "follow_lines", follow_lines},
};
// clang-format on

}

// Field functions get no arguments, so this is how they come to their sheet. It returns a
// reference: changes made through it are seen by whatever runs next, and a copy of the block would
// lose them.
sheet_block& current_sheet() { return own_block<sheet_block>(M_GRCOND); }

// C linkage keeps the name unmangled and the attribute keeps it visible, so that it can be found
// by name in the built library. The table is static, so the pointer stays good after the return.
// Exports and labels are counted with std::size, and a new entry needs no change here.
extern "C" [[gnu::visibility("default")]] const module_table* module_exports() {
  static const module_table table{"_grcond", exports, std::size(exports), all_labels.data(),
                                  std::size(all_labels)};
  return &table;
}
