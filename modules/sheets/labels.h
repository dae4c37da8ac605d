// What the screens of all sheets call alike: the labels by which they find their prompts, and the fields that
// filing and showing copy. A module's own tables hold the rest.
#pragma once
#include "modules/document/labels.h"
#include "sheets.h"

// The label tables and shared_sheet_fields both use this distance, so that a screen and its filing
// find the lot in the same place behind IF or IT.
constexpr int lot_value = 1;  // behind an item

// The fields of a kind of sheet: those that all have, and its own.
template <std::size_t... counts>
constexpr auto fields_of(const document_field (&... tables)[counts]) {
  // The size is added up while compiling: tables of 3 and 4 fields give an array of 7, without a
  // limit to keep up by hand.
  std::array<document_field, (counts + ...)> all{};
  std::size_t next = 0;
  // Shares `next` between the calls, so a second table goes on where the first one ended. The
  // fields keep the order in which the tables were passed.
  const auto add = [&](const auto& table) {
    for (const document_field& f : table) all[next++] = f;
  };
  (add(tables), ...);
  return all;
}

// clang-format off
template <bool may_lack>  // a screen on which nothing goes in
constexpr known_label<sheet_fields> from_labels[] = {
    {"IF",  &sheet_fields::item,     may_lack, lot_value},
    {"QF",  &sheet_fields::quantity, may_lack},
    {"U1",  &sheet_fields::unit,     may_lack},
    {"FLO", &sheet_fields::location, may_lack},
    {"G1",  &sheet_fields::account,  may_lack, account_values},
    {"G2",  &sheet_fields::offset,   may_lack, account_values},
};
// The TO side has no may_lack. Where !optional is spelled out, it is there to reach the fourth
// member, the number of values; the other rows leave both to their defaults.
constexpr known_label<sheet_fields> to_labels[] = {
    {"IT",  &sheet_fields::item,     !optional, lot_value},
    {"QT",  &sheet_fields::quantity},
    {"U2",  &sheet_fields::unit},
    {"TLO", &sheet_fields::location},
    {"G3",  &sheet_fields::account,  !optional, account_values},
    {"G4",  &sheet_fields::offset,   !optional, account_values},
};
// All of these may be missing, so a screen that doesn't ask for hours or tasks can still use
// find_sheet_fields.
constexpr known_label<work_fields> work_labels[] = {
    {"STM", &work_fields::start,         optional},
    {"ETM", &work_fields::end,           optional},
    {"DN",  &work_fields::pause,         optional},
    {"ELT", &work_fields::hours,         optional},
    {"TTW", &work_fields::all_hours,     optional},
    {"TL",  &work_fields::task,          optional},
    {"LH",  &work_fields::task_time,     optional},
    {"CS2", &work_fields::task_cost,     optional},
    {"TMH", &work_fields::all_task_time, optional},
};

// Labels must be spelled as in from_labels and to_labels: U1, for example, is found there for
// typing and here for copying, so a prompt that is renamed has to change in both. FLO and TLO have
// no row, because store_sheet_side keeps the location together with the package. Rows marked
// not_copied still take part in searches where they name one. In the second group the text is 0,
// and the places after the kind of search tell where the value is kept.
constexpr document_field shared_sheet_fields[] = {
    {"PN",  process::text::number,      found_by::text},
    {"DE",  process::text::description, found_by::text},
    {"CO",  process::text::comments,    found_by::each_text},
    {"DO",  process::text::document,    found_by::text},
    {"U1",  process::text::from_unit,   found_by::text},
    {"U2",  process::text::to_unit,     found_by::text},
    {"STM", process::text::start},     {"ETM", process::text::end},       {"DN",  process::text::pause},
    {"TL",  process::text::task},      {"LH",  process::text::hours},     {"CS1", process::text::cs1},
    {"CS2", process::text::task_cost}, {"SH",  process::text::ship_date}, {"T1",  process::text::notes},
    {"WP",  process::text::wp},        {"BL",  process::text::bl},        {"BT",  process::text::bt},
    {"BS",  process::text::bs},        {"NP",  process::text::np},        {"SE",  process::text::se},
    {"SR",  process::text::sr},        {"WD",  process::text::wd},        {"RD",  process::text::rd},
    {.label = "@TYH", .text = process::text::head_typed, .not_copied = true},
    {.label = "@TYF", .text = process::text::from_typed, .not_copied = true},
    {.label = "@TYT", .text = process::text::to_typed, .not_copied = true},
    {.label = "SD",  .search = found_by::date, .not_copied = true, .day = process::fixed::started},
    {.label = "RCD", .search = found_by::date, .not_copied = true, .day = process::fixed::rcd},

    // Kept in another form: store_sheet_side, and the modules' own
    {"QF",  0, found_by::function,     process::text::from_quantity},
    {"QT",  0, found_by::function,     process::text::to_quantity},
    {"IF",  0, found_by::item,         process::value::from_variety, process::value::from_lot, lot_value},
    {"IT",  0, found_by::item,         process::value::to_variety, process::value::to_lot, lot_value},
    {"G1",  0, found_by::line_account, process::value::from_account, 0, account_values},
    {"G2",  0, found_by::line_account, process::value::from_offset,  0, account_values},
    {"G3",  0, found_by::line_account, process::value::to_account,   0, account_values},
    {"G4",  0, found_by::line_account, process::value::to_offset,    0, account_values},
    {"NA",  0, found_by::journal_name},
    {.label = "FL", .search = found_by::flags},
};
// clang-format on

inline void find_sheet_fields(sheet_fields& from, sheet_fields& to, work_fields& work) {
  // Looks up the FROM labels as optional, for screens on which nothing goes in. Code that uses
  // `from` must therefore cope with fields that aren't there, as show_quantities and
  // sheet_fields::lines do.
  find_fields(from, from_labels<optional>);
  find_fields(to, to_labels);
  find_fields(work, work_labels);
}
