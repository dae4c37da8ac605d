// The three kinds of entries, their labels, and what screens and other modules call.
#include "bookkit/bookkit.h"
#include "exports.h"
#include "jn.h"
#include "modules/document/bound.h"
#include "modules/document/labels.h"
#include "modules/following/followers.h"
#include "rightskit/rightskit.h"
#include "tables/gl.h"
#include "tables/process.h"

namespace {

using at = entry_fields;
// clang-format off
constexpr known_label<at> labels[] = {
    {"NO",  &at::number},
    {"DT",  &at::date},
    {"RE",  &at::reversing_date,  optional},
    {"NM",  &at::name,            optional},
    {"#",   &at::address,         optional},
    {"FL",  &at::flags},
    {"CM",  &at::comment,         optional},
    {"PC",  &at::centre,          optional},
    {"BB",  &at::balances,        optional},
    {"UC",  &at::updates_cost,    optional},

    {"AC",  &at::account,         !optional, account_values},
    {"DR",  &at::debit,           optional},
    {"CR",  &at::credit},
    {"DS",  &at::description},
    {"QU",  &at::quantity_in,     optional},
    {"QO",  &at::quantity_out,    optional},
    {"IN",  &at::item,            !optional, item_values},
    {"UP",  &at::price,           optional},
    {"JAM", &at::to_bill,         optional},
    {"JMG", &at::margin,          optional},
    {"JBD", &at::billed,          optional},
    {"JLC", &at::later_cost,      optional},
    {"JCS", &at::job_cost,        optional},
    {"JSA", &at::job_sales,       optional},

    {"TD",  &at::total_debit,     optional},
    {"TC",  &at::total_credit},
    {"IMP", &at::import_file,     optional},
};
constexpr auto all_labels = labels_of(labels);

// The second member is the mode, which refuses() compares with the kind it finds from a stored
// entry's flags. With the wrong mode a screen would turn away its own entries and show those of
// another.
constexpr document_screen screens[] = {
    {"JN", entry_kind::general, area::ledger, area::ledger, right_to::journal, right_to::journal,
     "General Journal", {{"jn"}}},
    {"IC", entry_kind::stock_change, area::inventory, area::inventory, right_to::inventory_changes,
     right_to::inventory_changes, "General Journal", {{.module = "ic", .begins = "C1"}, {"jn"}}},
    {"INVJOB", entry_kind::for_jobs, area::inventory, area::inventory, right_to::inventory_changes,
     right_to::inventory_changes, "General Journal", {{.module = "invjob", .begins = "U1"}, {"ic"}, {"jn"}}},
};

using text = jn::text;
using value = jn::value;
using by = found_by;
// What stands behind the first value of a line: behind an account its centres and job, behind an
// item its serial, lot and location. The rows AC and IN below hand these counts on.
constexpr int parts = composite_account::parts - 1, marks = 3;

// Debit, credit and account name line_posting, the number by which show_entry() finds a line's
// amount and account in the journal record. The rows with by::function are those that
// compare_entry() knows, the reversing date and the two quantities; another row of that sort needs
// a branch there. What is marked not_copied belongs to the one entry, such as its billing.
constexpr document_field fields[] = {
    {"NO",  text::number,        by::text},
    {"DS",  text::description,   by::each_text},
    {"CM",  text::comment,       by::text},
    {"JAM", text::job_amount},   {"JMG", text::job_margin},  {"UP", text::unit_cost},
    {"#0",  text::column_0,      by::text},  {"#1", text::column_1, by::text},  {"#2", text::column_2, by::text},
    {"#3",  text::column_3,      by::text},  {"#4", text::column_4, by::text},  {"#5", text::column_5, by::text},
    {"#6",  text::column_6,      by::text},  {"#7", text::column_7, by::text},  {"#8", text::column_8, by::text},
    {"#9",  text::column_9,      by::text},
    {.label = "RE",  .text = text::reversing_date, .search = by::function, .not_copied = true},
    {.label = "JBD", .text = text::job_billing,    .not_copied = true},
    {.label = "JBQ", .text = text::billed_quantity, .not_copied = true},
    {.label = "JLC", .not_copied = true},
    {.label = "@TYE", .text = text::lines_typed,   .not_copied = true},
    {"FL",  0, by::flags},
    {.label = "PC",  .links = value::centre},
    {.label = "JCS", .links = value::job_cost_account},
    {.label = "JSA", .links = value::job_sales_account},
    {.links = value::time_ticket},

    // Kept in another form (storing.cpp, showing.cpp)
    {"DT",  0, by::journal_date},
    {"NM",  0, by::journal_name},
    {"DR",  0, by::posted_amount,  text::line_posting},
    {"CR",  0, by::posted_credit,  text::line_posting},
    {"AC",  0, by::posted_account, text::line_posting, 0, parts},
    {"IN",  0, by::item,           value::item, value::serial, marks},
    {"QU",  0, by::function},
    {"QO",  0, by::function},
};

using namespace pick_format;
// entry_row() returns its texts in just this order, so a column that is added, moved or dropped
// here has to be changed there too.
constexpr document_column columns[] = {
    {"Date",        60,  visible | centred | date},
    {"No.",         70,  visible | left},
    {"Name",        110, visible | left},
    {"Description", 150, visible | left},
    {"Account",     80,  visible | left},
    {"Amount",      120, visible | on_point | number | money},
};
// clang-format on

void started(document_block& b) {
  // Has to come first: show_import_field() looks at at.import_file, which this call binds to its
  // label IMP.
  find_fields(entry_of(b).at, labels);
  show_import_field(entry_of(b));
}

// The profit center that was chosen last, on any screen of this station.
std::atomic<mlDMA> usual_centre{0};

// True on the general journal alone, and there only with the company's flag. On IC and INVJOB the
// number is therefore neither emptied for typing nor refused as used.
bool types_numbers(const document_block& b) {
  return b.screen->mode == entry_kind::general &&
         get::global.company_flags & company_bit::typed_journal_numbers;
}

void let_number_be_typed(document_block& b) {
  if (!types_numbers(b)) return;
  entry_of(b).at.number.put("");
  b.number_typed = true;
}

void blanked(document_block& base) {
  jn_block& b = entry_of(base);
  b.account_refused = b.item_refused = {};
  b.shown_journal = 0;
  b.has_import_faults = false;
  let_number_be_typed(b);
  // The atomic is read once: were it read for the test and again for the value, another thread
  // could set it to 0 in between, and the default wouldn't step in.
  const mlDMA chosen = usual_centre, centre = chosen ? chosen : get::global.default_centre;
  const record_ptr r = get::read(T_GL, centre);  // another one, after the station has changed companies
  // Without this test an address kept from the other company could put an ordinary account here as
  // the centre. If it fails, the field stays as it is.
  if (fixed_int(r.get(), gl::fixed::flags) & gl::flags::centre)
    b.at.centre.put_linked(get::text_in(r, gl::text::number), centre);
}

// Last year's closing entry, copied for this year, is one too: statements shall leave it out as well.
void copied(document_block& b) {
  const field flags = entry_of(b).at.flags;
  char kept[40];
  // The mask leaves the closing flag or nothing: where the field has the letters of closing and of
  // two more flags, the copy starts with closing alone.
  flags.put(flags_to_text(flags_from_text(flags.text().c_str()) & jn::flags::closing, kept));
  let_number_be_typed(b);
  value_copied_goods(entry_of(b));
}

const char* refuses_used_number(const document_block& b) {
  return types_numbers(b) ? "Document number has been used" : nullptr;
}

// Each screen shows its own kind. A seed sheet shows its entry itself.
const char* refuses(const document_block& b, const record_buffer* r, bool browsing) {
  // Indexed by entry_kind, so the texts have to stand in the order general (0), change of stock
  // (1), for jobs (2).
  constexpr const char* told[] = {"This is a journal entry. It's on the screen JN.",
                                  "This is a change of stock. It's on the screen IC.",
                                  "This is stock taken for jobs. It's on the screen INVJOB."};
  const std::int64_t flags = fixed_int(r, jn::fixed::flags);
  // The flags are tried in turn, and inventory_change wins: an entry with both is kind 1, which JN
  // (mode 0) turns away with told[1]. With neither flag it is kind 0.
  const int kind = flags & jn::flags::inventory_change ? entry_kind::stock_change
                   : flags & jn::flags::for_job        ? entry_kind::for_jobs
                                                       : entry_kind::general;
  // Counts only while browsing in seed mode: an entry whose number a process record bears is then
  // refused even where its kind fits. number_field() passes false, so there the kind alone
  // decides.
  const bool is_sheet = browsing && seed_mode() &&
                        get::find_exact(T_PROCESS, process::index::number, text_in(r, text::number));
  return kind != b.screen->mode || is_sheet ? told[kind] : nullptr;
}

// Ties the entry to the document module, which calls these functions with a document_block. They
// get back to the jn_block through entry_of(), a static_cast that checks nothing, so this document
// may only be opened on a jn_block, as ini() does. `most` also bounds an import: of 1,003 lines
// put_on_screen() keeps the first 1,000 and tells a fault.
constexpr document entry_document{
    .code = "JN",
    .version = "14.2(D)",
    .screens = screens,
    .table = T_JN,
    .series_key = "no",
    .number = "NO",
    .date = "DT",
    .flag_letters = "FL",
    .fields = fields,
    .first_own_column = text::column_0,
    .flags = jn::fixed::flags,
    .memorized = value::memorized,
    .journal = true,
    .refile_right = may::refile,
    .delete_right = may::remove_document,
    .prints = {},
    .columns = columns,
    .lines = {.whose = "Journal entry",
              .item = "IN",
              .columns = {"AC", "DR", "CR", "DS", "QU", "QO", "IN"},
              .goods = {value::item, value::serial, value::lot, value::location},
              .most = 1000},
    .started = started,
    .blanked = blanked,
    .show = show_entry,
    .check = check_entry,
    .row = entry_row,
    .refuses = refuses,
    .compare = compare_entry,
    .totals = calculate_totals,
    .copied = copied,
    .may_undo = nullptr,
    .closing =
        [](document_block& b) {
          if (!b.has_new_settings) stop_import(entry_of(b).importing);  // else it goes on with those
        },
    .shown = nullptr,
    .linked = jobs_of,
    .refuses_used_number = refuses_used_number,
    .prepare = may_move_again,
    .f10_leads_on = true,
    .unpost = unpost_entry,
    .store = store_entry,
    .costs_anew = cost_anew,
};

// Exports ---------------------------------------------------------------------------------------------------

using on_entry = document_exports<entry>;

// An import goes on where a new entry begins.
template <auto function>
int then_import() {
  // Must run first, as it decides whether there is room for the next entry: go_on_importing()
  // reads on only if the block then has no stored entry and no changes. While changes remain, the
  // entry on the screen isn't overwritten.
  on_entry::call<function>();
  if (jn_block& b = entry(); b.screen) go_on_importing(b);
  return 0;
}

// Asks before it clears, because then_import() reads on right after: a yes lets the next entry of
// the file fill the blank screen, a no stops the import and leaves it blank.
void clear(jn_block& b) {
  ask_about_import(b);
  clear_document(b);
}

int ini() { return open_document(entry(), entry_document); }

// That of another kind of entry means nothing here, until this one is filed.
void number_field(jn_block& b) {
  // The three screens share one table, so a number typed on one can belong to an entry that only
  // another shows. Such a number is kept as typed, without number_entered(), which gets the free
  // numbers and those of this screen's own kind.
  const std::string typed = in_capitals(get::trimmed(current_pws()->edit_text));
  const record_ptr other = get::read(T_JN, get::find_exact(T_JN, jn::index::number, typed));
  if (other && refuses(b, other.get(), false))
    b.number_typed = true;
  else
    number_entered(b);
}

// clang-format off
constexpr module_export exports[] = {
    {1,  "ini", ini},
    {2,  "next", on_entry::call<browse_documents, browse::next>},
    {3,  "previous", on_entry::call<browse_documents, browse::previous>},
    {4,  "group", on_entry::call<browse_documents, browse::list>},
    {5,  "setkey", on_entry::call<set_key>},
    {6,  "clear", then_import<clear>},
    {7,  "view", on_entry::view},
    {8,  "delet", then_import<void_or_delete>},
    {9,  "quit", on_entry::quit},
    {10, "file", then_import<file_document>},
    {11, "number", on_entry::call<number_field>},
    {12, "jn_name", name_field},
    {13, "account", account_field},
    {14, "amount", amount_field},
    {15, "inventory", item_field},
    {16, "date", date_field},
    {17, "savefile", then_import<save_key>},
    {18, "flag", flag_field},
    {19, "did_it_change", on_entry::call<note_change>},
    {20, "say_void", on_entry::call<repaint_void_stamp>},
    {21, "superedit_tj", on_entry::call<show_journal>},
    {22, "jn_mmd", on_entry::call<hand_over_next>},
    {23, "ImportFilename", import_filename},
    {24, "update_no", on_entry::call<refresh_number>},
    {25, "total", on_entry::call<follow_lines>},
    {26, "balances", balances_field},
};
// clang-format on

}

void remember_centre(mlDMA centre) { usual_centre = centre; }
jn_block& entry() { return own_block<jn_block>(M_JN); }

// extern "C" keeps the name plain, so that it can be looked up in the shared library. The table is
// static because the caller gets a pointer to it, which must hold after the return.
extern "C" [[gnu::visibility("default")]] const module_table* module_exports() {
  static const module_table table{"jn", exports, std::size(exports), all_labels.data(),
                                  std::size(all_labels)};
  return &table;
}
