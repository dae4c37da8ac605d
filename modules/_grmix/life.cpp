// What kind of document a blend sheet is, how its screen starts, and what it calls.
#include <cmath>
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "dataset/dataset.h"
#include "exports.h"
#include "grmix.h"
#include "modules/document/bound.h"
#include "modules/document/labels.h"
#include "pick_list.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "tables/code.h"
#include "tables/defaults.h"

namespace {

// clang-format off
using s = blend_side;
constexpr int lot_value = 1;
constexpr known_label<blend_side> of_from[] = {
    {"IF",  &s::item,        !optional, lot_value},
    {"QF",  &s::quantity},
    {"U1",  &s::unit},
    {"UF",  &s::cost},
    {"FP",  &s::package},
    {"FLO", &s::location},
    {"G1",  &s::account,     !optional, account_values},
    {"G2",  &s::offset,      !optional, account_values},
    {"FS",  &s::is_pls},
    {"PF",  &s::share},
    {"GF",  &s::germination},
    {"2F",  &s::hard,        optional},
    {"RF",  &s::purity},
    {"WF",  &s::weed,        optional},
    {"OF",  &s::other,       optional},
    {"NF",  &s::inert,       optional},
    {"HF",  &s::hard_inert,  optional},
    {"NS",  &s::no_seed},
};
constexpr known_label<blend_side> of_to[] = {
    {"IT",  &s::item,        !optional, lot_value},
    {"QT",  &s::quantity},
    {"U2",  &s::unit},
    {"UT",  &s::cost},
    {"TP",  &s::package},
    {"TLO", &s::location},
    {"G3",  &s::account,     !optional, account_values},
    {"G4",  &s::offset,      !optional, account_values},
    {"TS",  &s::is_pls},
    {"PT",  &s::share},
    {"GT",  &s::germination},
    {"2T",  &s::hard,        optional},
    {"RT",  &s::purity},
    {"WT",  &s::weed,        optional},
    {"OT",  &s::other,       optional},
    {"NT",  &s::inert,       optional},
    {"HT",  &s::hard_inert,  optional},
};
using h = blend_head;
constexpr known_label<blend_head> of_head[] = {
    {"PN", &h::number},
    {"DA", &h::date},
    {"BN", &h::names},
    {"DE", &h::description},
    {"BM", &h::bill},
    {"KO", &h::order},
    {"NA", &h::name},
    {"SD", &h::started,     optional},
    {"AC", &h::acres},
    {"MB", &h::kind},
    {"LP", &h::shares_kept},
    {"PL", &h::pl,          optional},
    {"FL", &h::flags},
    {"CO", &h::comments},
    {"SH", &h::ship_date,   optional},
    {"RE", &h::region,      optional},
    {"ST", &h::state,       optional},
    {"LF", &h::place,       optional},
};
using w = work_fields;
constexpr known_label<work_fields> of_work[] = {
    {"STM", &w::start,         optional},
    {"ETM", &w::end,           optional},
    {"DN",  &w::pause,         optional},
    {"ELT", &w::hours,         optional},
    {"TTW", &w::all_hours,     optional},
    {"TL",  &w::task,          optional},
    {"LH",  &w::task_time,     optional},
    {"TMH", &w::all_task_time, optional},
};
constexpr auto all_labels = labels_of(of_from, of_to, of_head, of_work);

constexpr document_screen screens[] = {
    {"BLEND", 0, 0, area::inventory, right_to::blends, right_to::blends, "Blend Sheet",
     {{"blend", "pn"}, {"process", "pn"}, {"ic", "no"}, {"jn", "no"}}, area::seed},
};

using text = process::text;
using value = process::value;
using fixed = process::fixed;
using by = found_by;

constexpr document_field fields[] = {
    {"PN",  text::number,           by::text},
    {"DE",  text::description,      by::text},
    {"CO",  text::comments,         by::each_text},
    {"DO",  text::document,         by::text},
    {"U1",  text::from_unit,        by::text},
    {"U2",  text::to_unit,          by::text},
    {"PF",  text::from_share},      {"PT",  text::to_yield},
    {"GF",  text::from_germination},{"GT",  text::to_germination},
    {"2F",  text::from_hard},       {"2T",  text::to_hard_2},
    {"RF",  text::from_purity},     {"RT",  text::to_purity},
    {"HT",  text::to_hard},         {"WT",  text::to_weed},     {"OT",  text::to_other},     {"NT",  text::to_inert},
    {"DS",  text::ds},              {"RE",  text::re},          {"SH",  text::ship_date},    {"ST",  text::st},
    {"WP",  text::wp},              {"LF",  text::lf},          {"CT",  text::process_type}, {"CS",  text::sz},
    {"TI",  text::treatment},       {"PL",  text::blend_pl},    {"AC",  text::acres},        {"QU",  text::qu},
    {"BL",  text::bl},              {"BT",  text::bt},          {"BS",  text::bs},           {"NP",  text::np},
    {"SE",  text::se},              {"SR",  text::sr},          {"WD",  text::wd},           {"STM", text::start},
    {"ETM", text::end},             {"DN",  text::pause},       {"RD",  text::rd},           {"TL",  text::task},
    {"LH",  text::hours},           {"CS1", text::cs1},         {"CS2", text::task_cost},    {"T1",  text::notes},
    {.label = "BM", .search = by::document, .second = T_PROCESS, .links = value::bill},
    {.label = "KO", .search = by::document, .second = T_SEED_ORDER, .not_copied = true, .links = value::order},
    {.label = "DA",  .search = by::date, .not_copied = true, .day = fixed::date},
    {.label = "SD",  .search = by::date, .not_copied = true, .day = fixed::started},
    {.label = "RCD", .search = by::date, .not_copied = true, .day = fixed::rcd},

    // Kept in another form (storing.cpp, showing.cpp)
    {"QF",  0, by::function,     text::from_quantity},
    {"QT",  0, by::function,     text::to_quantity},
    {"UF",  0, by::price,        text::from_cost},
    {"UT",  0, by::price,        text::to_cost},
    {"BN",  0, by::each_text,    text::names},
    {"IF",  0, by::item,         value::from_variety, value::from_lot, lot_value},
    {"IT",  0, by::item,         value::to_variety, value::to_lot, lot_value},
    {"G1",  0, by::line_account, value::from_account, 0, account_values},
    {"G2",  0, by::line_account, value::from_offset,  0, account_values},
    {"G3",  0, by::line_account, value::to_account,   0, account_values},
    {"G4",  0, by::line_account, value::to_offset,    0, account_values},
    {"NA",  0, by::journal_name},
    {.label = "FL", .search = by::flags, .not_copied = true},
};

using namespace pick_format;
constexpr document_column columns[] = {
    {"Number",      100, visible | left},
    {"Description", 400, visible | left},
    {"Inventory",   130, visible | left},
    {"Quantity",    120, visible | on_point | number | money},
};
// clang-format on

// The screen ------------------------------------------------------------------------------------------------

composite_account account_in_setting(const char* keyword) {
  composite_account a;
  if (const std::string key = get::setting(keyword); !key.empty()) defaccount(key.c_str(), &a);
  return a;
}

void list_places(const blend_block& m) {
  if (!m.at.place) return;
  index_cursor codes(m.database, get::index_in(T_CODE, code::index::code));
  codes.is(0);  // those that aren't dormant
  auto kind = drop_list::first;
  for (mlDMA at = codes.first(); at; at = codes.next()) {
    const record_ptr r(rcred(m.database, at));
    const std::string meaning = text_in(r.get(), code::text::description);
    const std::string row =
        text_in(r.get(), code::text::code) + (meaning.empty() ? "" : "; - {" + meaning + "}");
    droplist_add(kind, row.c_str(), m.at.place);
    kind = drop_list::entry;
  }
}

void started(document_block& b) {
  blend_block& m = blend_of(b);
  find_fields(m.from, of_from);
  find_fields(m.to, of_to);
  find_fields(m.at, of_head);
  find_fields(m.work, of_work);
  m.task_cost = labelled("CS2");
  m.stock_account = company_account(m, defaults::accounts::inventory);
  m.adjustment_account = account_in_setting("BLENDADJGL");
  if (!m.adjustment_account.account)
    m.adjustment_account = company_account(m, defaults::accounts::cost_variance);
  list_places(m);
}

// "Clean the mixer/25.00": work that the screen's definition offers, with what it costs.
void part_work(const blend_block& m) {
  for (int n = m.work.task.lines(); n; --n) {
    const std::string told = m.work.task.text(n);
    if (told.find('/') == told.npos) continue;
    m.work.task.put(get::trimmed(get::before(told, '/')), n);
    const double cost = num_text_to_double(get::trimmed(get::behind(told, '/')).c_str());
    m.task_cost.put_amount(std::llround(cost * money_one), n);
  }
}

void blanked(document_block& b) {
  blend_block& m = blend_of(b);
  m.item_refused = m.account_refused = {};
  m.last_was_a_share = false;
  screen_page(1);
  m.at.started.put(m.today_text);
  m.at.kind.put("B");
  m.at.shares_kept.put(m.keeps_shares ? ticked : "");
  part_work(m);
}

// Costs are today's, and so is the start. It isn't complete yet.
void copied(document_block& b) {
  blend_block& m = blend_of(b);
  m.at.started.put(m.today_text);
  m.at.date.put("");
  recost_blend(m);
}

const char* shown_on(const document_block& b, const record_buffer* sheet) {
  const char* const other = screen_of_sheet(sheet);
  return text_compare_nocase(other, b.screen->name) ? other : nullptr;
}

const char* refuses(const document_block& b, const record_buffer* sheet, bool browsing) {
  return browsing && shown_on(b, sheet) ? "" : nullptr;
}

std::vector<std::string> row(const document_block& b, record_buffer* r) {
  std::vector<std::string> cells = sheet_row(b, r);
  cells.erase(cells.begin() + 1);  // the date
  return cells;
}

int compare_quantities(document_block& b, int prompt, record_buffer* r) {
  return compare_units(b, r, prompt == blend_of(b).from.quantity ? text::from_quantity : text::to_quantity);
}

// Its bill of materials is written, too.
std::vector<mlDMA> linked_documents(const document_block& b) {
  std::vector<mlDMA> linked;
  for (const mlDMA bill : {blend_of(b).at.bill.link(), occ_value(b.working_record, value::bill, 1)})
    if (bill && !std::ranges::count(linked, bill)) linked.push_back(bill);
  return linked;
}

constexpr document blend_document{
    .code = "PROCESS",
    .version = "14.2(D)",
    .screens = screens,
    .table = T_PROCESS,
    .series_key = "pn",
    .number = "PN",
    .date = "DA",
    .flag_letters = "FL",
    .fields = fields,
    .flags = fixed::flags,
    .memorized = value::memorized,
    .journal = true,
    .entry = value::entry,
    .unposted = process::flags::unfinished,
    .in_background = true,
    .refile_right = may::edit,
    .delete_right = may::remove_document,
    .columns = columns,
    .lines = {.whose = "Blend", .item = "IF", .columns = {"QF", "IF"}, .marks = T_LOT},
    .started = started,
    .blanked = blanked,
    .show = show_blend,
    .check = check_blend,
    .row = row,
    .refuses = refuses,
    .shown_on = shown_on,
    .compare = compare_quantities,
    .copied = copied,
    .linked = linked_documents,
    .logged_as = "BLENDSHEET",
    .unpost = unpost_blend,
    .store = store_blend,
};

using on_blend = document_exports<current_blend>;

int ini() { return open_document(current_blend(), blend_document); }
int did_it_change() {
  if (blend_block& m = current_blend(); m.screen && document_edited(m)) follow_line_event(m);
  return 0;
}

// clang-format off
constexpr module_export exports[] = {
    {1,  "ini", ini},
    {2,  "next", on_blend::call<browse_documents, browse::next>},
    {3,  "prev", on_blend::call<browse_documents, browse::previous>},
    {4,  "group", on_blend::call<browse_documents, browse::list>},
    {5,  "setkey", on_blend::call<set_key>},
    {6,  "clear", on_blend::call<clear_document>},
    {7,  "view", on_blend::view},
    {8,  "delet", on_blend::call<void_or_delete>},
    {9,  "quit", on_blend::quit},
    {10, "file", on_blend::call<file_document>},
    {11, "number", number_field},
    {12, "inventory", item_field},
    {13, "savefile", on_blend::call<save_key>},
    {14, "did_it_change", did_it_change},
    {15, "superedit_tj", on_blend::call<show_journal>},
    {16, "say_void", on_blend::call<repaint_void_stamp>},
    {17, "show_inv", show_stock},
    {18, "quantity", line_field},
    {19, "BlendName", names_field},
    {21, "name", name_field},
    {22, "ToggleLock", lock_field},
    {23, "SalesOrder", order_field},
    {24, "status", flag_field},
    {25, "NextPage", turn_page},
    {26, "CalcPackaging", pack},
    {27, "pls", pls_field},
    {28, "acres", multiply_by_acres},
    {29, "gl", account_field},
    {30, "GetWeight", weigh},
    {31, "BillOfMaterials", bill_field},
    {34, "GetTime", time_field},
    {35, "gDisplay", on_blend::call<load_document>},
    {36, "update_number", on_blend::call<refresh_number>},
    {37, "look_after_filing", on_blend::call<look_after_filing>},
};
// clang-format on

}

blend_block& current_blend() { return own_block<blend_block>(M_GRMIX); }

extern "C" [[gnu::visibility("default")]] const module_table* module_exports() {
  static const module_table table{"_grmix", exports, std::size(exports), all_labels.data(),
                                  std::size(all_labels)};
  return &table;
}
