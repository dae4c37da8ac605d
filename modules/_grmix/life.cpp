// What kind of document a blend sheet is, how its screen starts, and what it calls.
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "dataset/dataset.h"
#include "exports.h"
#include "grmix.h"
#include "modules/document/bound.h"
#include "modules/document/typed.h"
#include "modules/seed_sales/seed_units.h"
#include "modules/sheets/labels.h"
#include "pick_list.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "tables/code.h"
#include "tables/defaults.h"

namespace {

// clang-format off
using s = blend_side;
// Ties the labels of the side that goes in to members of blend_side. The table serves twice:
// started() binds the fields of the screen by it, and all_labels passes the same labels on with
// the module. Only this side has NS, so code that asks no_seed about finished lots finds no label
// for it here.
constexpr known_label<blend_side> of_from[] = {
    {"UF",  &s::cost},
    {"FP",  &s::package},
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
// The same members under labels that end in T. Since both sides are one type, the code that
// follows a field can take either by reference and needn't know which it has.
constexpr known_label<blend_side> of_to[] = {
    {"UT",  &s::cost},
    {"TP",  &s::package},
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
// Joined from the tables that started() binds by, so a label added to one of the three above
// reaches module_exports() without a second entry.
constexpr auto all_labels = labels_of(from_labels<!optional>, of_from, to_labels, of_to, of_head, work_labels);

constexpr document_screen screens[] = {
    {"BLEND", 0, 0, area::inventory, right_to::blends, right_to::blends, "Blend Sheet",
     {{.module = "blend", .key = "pn", .begins = "B1"}, {"process", "pn"}, {"ic", "no"}, {"jn", "no"}},
     area::seed},
};

using text = process::text;
using value = process::value;
using fixed = process::fixed;
using by = found_by;

// The names of the stored texts don't always match the members on the screen: HT is bound to
// hard_inert but kept in to_hard, while 2T, bound to hard, is kept in to_hard_2.
constexpr document_field own_fields[] = {
    {"PF",  text::from_share},   {"PT",  text::to_yield},     {"GF",  text::from_germination},{"GT",  text::to_germination},
    {"2F",  text::from_hard},    {"2T",  text::to_hard_2},    {"RF",  text::from_purity},  {"RT",  text::to_purity},
    {"HT",  text::to_hard},      {"WT",  text::to_weed},      {"OT",  text::to_other},     {"NT",  text::to_inert},
    {"DS",  text::ds},           {"RE",  text::re},           {"ST",  text::st},           {"LF",  text::lf},
    {"CT",  text::process_type}, {"CS",  text::sz},           {"TI",  text::treatment},    {"PL",  text::blend_pl},
    {"AC",  text::acres},        {"QU",  text::qu},
    {.label = "BM", .search = by::document, .second = T_PROCESS, .links = value::bill},
    {.label = "KO", .search = by::document, .second = T_SEED_ORDER, .links = value::order},
    {.label = "DA",  .search = by::date, .not_copied = true, .day = fixed::date},

    // Kept in another form (storing.cpp, showing.cpp)
    {"UF",  0, by::price,        text::from_cost},
    {"UT",  0, by::price,        text::to_cost},
    {"BN",  0, by::each_text,    text::names},
};
constexpr auto fields = fields_of(shared_sheet_fields, own_fields);
// One field too many stops the build here instead of failing when a sheet is open.
static_assert(std::size(fields) <= most_document_fields);

using namespace pick_format;
// row() must give its cells in just this order, one for each column.
constexpr document_column columns[] = {
    {"Number",      100, visible | left},
    {"Description", 400, visible | left},
    {"Inventory",   130, visible | left},
    {"Quantity",    120, visible | on_point | number | money},
};
// clang-format on

// The screen ------------------------------------------------------------------------------------------------

void list_places(const blend_block& m) {
  // LF is optional, so a screen may have no such field, and then there is no list to fill.
  if (!m.at.place) return;
  index_cursor codes(m.database, get::index_in(T_CODE, code::index::code));
  codes.is(0);  // those that aren't dormant
  auto kind = drop_list::first;
  for (mlDMA at = codes.first(); at; at = codes.next()) {
    const record_ptr r(rcred(m.database, at));
    const std::string meaning = text_in(r.get(), code::text::description);
    // Code "A1" with the description "North bin" becomes "A1; - {North bin}"; without a
    // description the row is just "A1".
    const std::string row =
        text_in(r.get(), code::text::code) + (meaning.empty() ? "" : "; - {" + meaning + "}");
    // The first row goes in as drop_list::first and the later ones as drop_list::entry. Without
    // any codes the field's list isn't touched.
    droplist_add(kind, row.c_str(), m.at.place);
    kind = drop_list::entry;
  }
}

// The fields are bound first, because what follows may use them: list_places() tests m.at.place,
// which would still be unbound if it ran earlier.
void started(document_block& b) {
  blend_block& m = blend_of(b);
  find_sheet_fields(m.from, m.to, m.work);
  find_fields(m.from, of_from);
  find_fields(m.to, of_to);
  find_fields(m.at, of_head);
  m.warns_of_stock = setting_is_on("NEG", -1);
  m.stock_account = company_account(m, defaults::accounts::inventory);
  m.cost_account = company_account(m, defaults::accounts::cost_of_sales);
  m.adjustment_account = account_in_setting("BLENDADJGL");
  // The setting goes first; only when it yields no account does the company's account for cost
  // variance stand in.
  if (!m.adjustment_account.account)
    m.adjustment_account = company_account(m, defaults::accounts::cost_variance);
  list_places(m);
}

// Drops what the block remembers of the sheet before, so that no refusal, selection or multiplier
// works on in the next one. keeps_shares is left as it is: the lock outlasts the sheet.
void blanked(document_block& b) {
  blend_block& m = blend_of(b);
  m.item_refused = m.account_refused = {};
  m.begun_by = m.begun_like = m.last_order = 0;
  m.is_begun = false;
  m.typed_over = {};
  // Zero means that no acres are in the quantities yet. multiply_by_acres() then counts from one
  // acre: 10 becomes 500 for 50 acres, and when these are corrected to 80, 500 becomes 800.
  m.multiplied_by = 0;
  m.selected.count = 0;
  screen_page(1);
  m.at.started.put(m.today_text);
  m.at.kind.put("B");
  // Shows the lock that was carried over; lock_field() goes the other way, from the field to
  // keeps_shares.
  m.at.shares_kept.put(m.keeps_shares ? ticked : "");
  offer_work(m.work);
}

// Costs are today's, and so is the start. It isn't complete yet, unless it was begun from a memorized one.
// Its seed is what was named on the original.
void copied(document_block& b) {
  blend_block& m = blend_of(b);
  m.at.started.put(m.today_text);
  if (!m.memorized_source) m.at.date.put("");
  put_letters_of_copy(m, m.at.flags);
  // Marked lines count as told by somebody, so code that asks is_typed() treats the copied seed
  // like seed entered by hand.
  for (const blend_side* at : {&m.from, &m.to})
    for (int n = at->lines(); n; --n) mark_typed(at->item, n);
  recost_blend(m);
}

// Null lets the sheet through. A sheet of another screen is refused only while browsing; otherwise
// it gets null, too.
const char* refuses(const document_block& b, const record_buffer* sheet, bool browsing) {
  return browsing && other_screen_of(b, sheet) ? "" : nullptr;
}

// Needs at least two cells from sheet_row(), since the second is erased unasked. What is left has
// to fit the columns above.
std::vector<std::string> row(const document_block& b, record_buffer* r) {
  std::vector<std::string> cells = sheet_row(b, r);
  cells.erase(cells.begin() + 1);  // the date
  return cells;
}

// Every prompt but the quantity going in is compared with the finished quantity.
int compare_quantities(document_block& b, int prompt, record_buffer* r) {
  return compare_units(b, r, prompt == blend_of(b).from.quantity ? text::from_quantity : text::to_quantity);
}

// Its bill of materials is written, too, and what later blends know of its lots.
std::vector<mlDMA> linked_documents(const document_block& b) {
  std::vector<mlDMA> linked = blends_told_after(b.database, b.working_record);
  // Both the bill on the screen and the one in the record count, as a change concerns the two.
  // Going from bill 7 to bill 9 adds both, keeping 7 adds it once, and zero, for no bill, adds
  // nothing.
  for (const mlDMA bill : {blend_of(b).at.bill.link(), occ_value(b.working_record, value::bill, 1)})
    if (bill && !std::ranges::count(linked, bill)) linked.push_back(bill);
  return linked;
}

// All that the shared document code has to know of a blend, with the functions above as its
// callbacks. PN, DA and FL must be labels in of_head. Designated initializers have to stay in the
// order in which the members are declared.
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
    .flag_word = "NOAVG",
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
    .shown_on = other_screen_of,
    .compare = compare_quantities,
    .copied = copied,
    .linked = linked_documents,
    .prepare = ask_about_blend,
    .f10_leads_on = true,
    .logged_as = "BLENDSHEET",
    .unpost = unpost_blend,
    .store = store_blend,
};

using on_blend = document_exports<current_blend>;

int ini() { return open_document(current_blend(), blend_document); }
int did_it_change() {
  // follow_line_event() acts only on a line that is deleted or copied. line_field() leaves
  // deletions to it, so without this call the blend wouldn't follow a deleted line.
  if (blend_block& m = current_blend(); m.screen && cell_edited(m)) follow_line_event(m);
  return 0;
}

// Fields by which more seed may go in
template <int field_function()>
int takes_seed() {
  // What goes in is passed as a function, not as a number, so that it can be worked out anew after
  // the field function has changed the blend. Each field gets an instance of its own without
  // parameters, as the export table needs.
  return tell_if_insufficient(
      current_blend(), [] { return going_in(current_blend()); }, field_function);
}

// An amount that has a twin in the company's currency.
int store_currency() {
  blend_block& m = current_blend();
  const PWS* const task = current_pws();
  // The twin belongs to the field and line where the cursor stands, so this works only for the
  // current field.
  if (m.screen && document_edited(m)) keep_twin(m, field{task->curprompt}, task->curline);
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
    {12, "inventory", takes_seed<item_field>},
    {13, "savefile", on_blend::call<save_key>},
    {14, "did_it_change", did_it_change},
    {15, "superedit_tj", on_blend::call<show_journal>},
    {16, "say_void", on_blend::call<repaint_void_stamp>},
    {17, "show_inv", show_stock},
    {18, "quantity", takes_seed<line_field>},
    {19, "BlendName", takes_seed<names_field>},
    {20, "ShowInv", show_stock},
    {21, "name", name_field},
    {22, "ToggleLock", lock_field},
    {23, "SalesOrder", order_field},
    {24, "status", takes_seed<flag_field>},
    {25, "NextPage", turn_page},
    {26, "CalcPackaging", pack},
    {27, "pls", pls_field},
    {28, "acres", takes_seed<multiply_by_acres>},
    {29, "gl", account_field},
    {30, "GetWeight", weigh},
    {31, "BillOfMaterials", takes_seed<bill_field>},
    {32, "QuikAdd", [] { return 0; }},
    {33, "StoreCurrency", store_currency},
    {34, "GetTime", time_field},
    {35, "gDisplay", on_blend::call<load_document>},
    {36, "update_number", on_blend::call<refresh_number>},
    {37, "look_after_filing", on_blend::call<look_after_filing>},
};
// clang-format on

}

// Stands outside the unnamed namespace because the field functions in the other files start from
// it as well. It gives a reference: what one of them changes, the next one finds.
blend_block& current_blend() { return own_block<blend_block>(M_GRMIX); }

// C linkage keeps the name unmangled, and default visibility keeps it exported even where the
// build hides symbols, so that it can be looked up by name in the loaded module.
extern "C" [[gnu::visibility("default")]] const module_table* module_exports() {
  // Static, because the caller keeps a pointer to it after the return. The sizes are taken from
  // the arrays, so a new export or label needs no count changed.
  static const module_table table{"_grmix", exports, std::size(exports), all_labels.data(),
                                  std::size(all_labels)};
  return &table;
}
