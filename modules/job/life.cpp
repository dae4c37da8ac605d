// What kind of document a job is, and what screens and other modules call.
#include <utility>

#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "exports.h"
#include "job.h"
#include "modules/document/bound.h"
#include "modules/document/labels.h"
#include "pick_list.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "tables/gl.h"

namespace {

using at = job_fields;
constexpr int list_behind = 1;  // the records of a schedule line
// clang-format off
constexpr known_label<at> labels[] = {
    {"NU",  &at::number},
    {"TI",  &at::title},
    {"DE",  &at::description},
    {"PT",  &at::comment},
    {"PTX", &at::whole_comment},
    {"TP",  &at::terms},
    {"OW",  &at::owner,         !optional, 1},
    {"LO",  &at::location,      !optional, 1},
    {"AR",  &at::architect,     !optional, 1},
    {"GC",  &at::contractor,    !optional, 1},
    {"ST",  &at::ship_to},
    {"BD",  &at::bid_day},
    {"SD",  &at::start_day},
    {"CD",  &at::completion_day},
    {"PD",  &at::promised_day},
    {"PE",  &at::estimate},
    {"PA",  &at::contract},
    {"CA",  &at::changes},
    {"PL",  &at::contract_total},
    {"IV",  &at::invested},
    {"RE",  &at::retained},
    {"PC",  &at::percent_done},
    {"AS",  &at::cost},
    {"AC",  &at::to_bill},
    {"AP",  &at::billed},
    {"FL",  &at::flags},
    {"GL",  &at::wip_account},
    {"LG",  &at::labour_account},
    {"GP",  &at::centres,       !optional, 3},
    {"MJ",  &at::master,        !optional, 1},
    {"SJ",  &at::sub_job,       !optional, 2},
    {"CL",  &at::job_class},
    {"PDF", &at::picture},

    {"QO",  &at::quantity},
    {"IN",  &at::item},
    {"DS",  &at::line_text},
    {"PCD", &at::line_code},
    {"UP",  &at::unit_price},
    {"XP",  &at::extension},
    {"PAR", &at::parts},
    {"LAB", &at::labour},
    {"OTH", &at::other},
    {"EST", &at::estimated},
    {"SDT", &at::day},
    {"SEM", &at::crew,          !optional, list_behind},
    {"SEQ", &at::equipment,     !optional, list_behind},
    {"SDS", &at::work},
    {"SGP", &at::group},
    {"SCM", &at::mark},

    {"BQ",  &at::order},
    {"BQR", &at::order_closed},
    {"NV",  &at::invoice},
    {"BA",  &at::invoice_total},

    {"BDT", &at::kind},
    {"BDC", &at::document},
    {"BLN", &at::source_line},
    {"BDS", &at::charge},
    {"BHR", &at::charge_quantity},
    {"BCS", &at::charge_cost},
    {"BBA", &at::charge_to_bill},
    {"CGL", &at::cost_account},
    {"SGL", &at::sales_account},
    {"BBL", &at::ticked},
    {"BIR", &at::show_billed},
    {"INR", &at::show_stock},
    {"LAR", &at::show_labour},
    {"PUR", &at::show_purchases},
    {"IS",  &at::with_sub_jobs},
    {"SA",  &at::tick_all},
};

using panel = charge_panel;
// Three tables fill the same type, each with the labels of its own panel. A label that is added
// here also reaches the module's list through all_labels.
constexpr known_label<panel> ticket_panel[] = {
    {"WG", &panel::document}, {"WGD", &panel::text}, {"WGH", &panel::hours}, {"WGC", &panel::cost},
    {"WGA", &panel::to_bill}, {"WGB", &panel::billed}};
// These have no hours, so that field of the panel is never looked up for them. Code that works on
// any of the panels has to allow for it.
constexpr known_label<panel> entry_panel[] = {
    {"JN", &panel::document}, {"JND", &panel::text}, {"JNC", &panel::cost}, {"JNA", &panel::to_bill},
    {"JNB", &panel::billed}};
constexpr known_label<panel> purchase_panel[] = {
    {"VB", &panel::document}, {"VBD", &panel::text}, {"VBC", &panel::cost}, {"VBA", &panel::to_bill},
    {"VBB", &panel::billed}};

using whole = charge_lines;
// The full set: this is the one kind of charge with a total of its quantities.
constexpr known_label<whole> ticket_lines[] = {
    {"WGX", &whole::document}, {"TXD", &whole::text}, {"TXH", &whole::quantity}, {"TXC", &whole::cost},
    {"TXA", &whole::to_bill}, {"TXB", &whole::billed}, {"TCS", &whole::cost_account},
    {"TSA", &whole::sales_account}, {"TXL", &whole::line}, {"TH", &whole::quantity_total},
    {"TC", &whole::cost_total}, {"TA", &whole::to_bill_total}};
// Has a quantity on each line but no total of them, since the lines may count different things.
constexpr known_label<whole> entry_lines[] = {
    {"JNX", &whole::document}, {"GXD", &whole::text}, {"GXQ", &whole::quantity}, {"GXC", &whole::cost},
    {"GXA", &whole::to_bill}, {"GXB", &whole::billed}, {"GCS", &whole::cost_account},
    {"GSA", &whole::sales_account}, {"GXL", &whole::line}, {"GTC", &whole::cost_total},
    {"GTA", &whole::to_bill_total}};
// Neither a quantity nor its total exists here. Code shared by the three pages must not count on
// them.
constexpr known_label<whole> purchase_lines[] = {
    {"VBX", &whole::document}, {"PXD", &whole::text}, {"PXC", &whole::cost}, {"PXA", &whole::to_bill},
    {"PXB", &whole::billed}, {"PCS", &whole::cost_account}, {"PSA", &whole::sales_account},
    {"PXL", &whole::line}, {"PTC", &whole::cost_total}, {"PTS", &whole::to_bill_total}};
// Joins all seven tables into the one list that module_exports hands out. A new table has to be
// added here and looked up in started.
constexpr auto all_labels =
    labels_of(labels, ticket_panel, entry_panel, purchase_panel, ticket_lines, entry_lines, purchase_lines);

constexpr document_screen screens[] = {
    {"JOB", 0, area::jobs, area::jobs, right_to::jobs, right_to::jobs, "Job",
     {{.module = "job", .begins = "J1"}}},
};

using text = job::text;
using value = job::value;
using fixed = job::fixed;
using by = found_by;

// Tells the shared document code where each label is stored and how it is searched. The three
// entries with by::function, which are GP, SJ and PC, are matched by compare below. A further one
// needs a branch there, because compare treats whatever is neither PC nor GP as the sub-jobs.
constexpr document_field fields[] = {
    {"NU",  text::number,          by::text},
    {"TI",  text::title,           by::text},
    {"DE",  text::description,     by::text},
    {"PT",  text::comment,         by::text},
    {"TP",  text::terms,           by::text},
    {"IB",  text::ib,              by::text},
    {"PDF", text::picture,         by::text},
    {"QO",  text::quantity},
    {"DS",  text::line_text,       by::each_text},
    {"PCD", text::line_code,       by::each_text},
    {"UP",  text::unit_price},
    {"CP",  text::cp,              by::text},
    {"CQ",  text::cq,              by::text},
    {"SDT", text::schedule_date,   by::each_text},
    {"SDS", text::schedule_text,   by::each_text},
    {"SGP", text::schedule_group,  by::each_text},
    {"SCM", text::schedule_mark},
    {"UN",  text::un,              by::text},
    {.label = "@TYE", .text = text::estimate_typed, .not_copied = true},
    {.label = "CL", .text = text::class_number, .search = by::text, .links = value::job_class},
    {.label = "OW", .search = by::name, .behind = 1, .links = value::owner},
    {.label = "LO", .search = by::name, .behind = 1, .links = value::lo},
    {.label = "AR", .search = by::name, .behind = 1, .links = value::ar},
    {.label = "GC", .search = by::name, .behind = 1, .links = value::gc},
    {.label = "ST", .search = by::name, .links = value::st},
    {.label = "IN", .search = by::document, .second = T_ITEM, .links = value::item},
    {.label = "GL", .search = by::account, .source = value::wip_account, .second = 1},
    {.label = "LG", .search = by::account, .source = value::labour_account, .second = 1},
    {.label = "GP", .search = by::function, .behind = 3},
    {.label = "MJ", .search = by::document, .source = value::master, .second = T_JOB, .behind = 1, .not_copied = true},
    {.label = "SJ", .search = by::function, .behind = 2, .not_copied = true},
    {.label = "FL", .search = by::flags},
    {.label = "BD", .search = by::date, .day = fixed::bd},
    {.label = "SD", .search = by::date, .day = fixed::sd},
    {.label = "CD", .search = by::date, .day = fixed::cd},
    {.label = "PD", .search = by::date, .day = fixed::pd},
    {.label = "PE", .search = by::fixed_amount, .source = fixed::estimate.field},
    {.label = "PA", .search = by::fixed_amount, .source = fixed::contract.field},
    {.label = "CA", .search = by::fixed_amount, .source = fixed::ca.field},
    {.label = "IV", .search = by::fixed_amount, .source = fixed::iv.field},
    {.label = "RE", .search = by::fixed_amount, .source = fixed::re.field},
    {.label = "PC", .search = by::function},
    {.label = "AS", .search = by::fixed_amount, .source = fixed::cost.field},
    {.label = "AP", .search = by::fixed_amount, .source = fixed::billed.field},

    // What others have put there: refiling keeps it, a copy has none
    {.links = value::time_tickets},
    {.links = value::entries},
    {.links = value::purchase_invoices},
    {.links = value::purchase_orders},
    {.links = value::invoices},
};

using namespace pick_format;
constexpr document_column columns[] = {
    {"Number",      140, visible | left},
    {"Class",       50,  visible | centred},
    {"Sub",         50,  visible | centred},
    {"Description", 420, visible | left},
};
// clang-format on

void started(document_block& base) {
  // Runs before anything else uses the fields: each table is matched with the part of job_fields
  // it describes. The three panels share one type, as do the three pages of lines, so a mixed-up
  // pair would compile and show charges in the wrong place.
  job_block& b = job_of(base);
  find_fields(b.at, labels);
  find_fields(b.at.tickets, ticket_panel);
  find_fields(b.at.entries, entry_panel);
  find_fields(b.at.purchases, purchase_panel);
  find_fields(b.at.ticket_lines, ticket_lines);
  find_fields(b.at.entry_lines, entry_lines);
  find_fields(b.at.purchase_lines, purchase_lines);
  // Belongs to this screen's block and is released in closing. A plain pointer is held, so nothing
  // else may delete it.
  b.bill = new billing;
}

// The pointer is emptied before the billing is deleted, so a second call would delete nothing.
void closing(document_block& base) { delete std::exchange(job_of(base).bill, nullptr); }

// Refusals and answers hold for one job. If they stayed, a question answered for the last job
// would count as answered for the next. An own_owner of 0 means that no customer has been
// replaced.
void forget_refusals(job_block& b) {
  b.account_refused = b.name_refused = {};
  b.number_refused = b.deletes_sub_jobs = false;
  b.own_owner = 0;
}

void blanked(document_block& base) {
  job_block& b = job_of(base);
  forget_refusals(b);
  // The ticks and lines on the billing page belong to the job that was on the screen before.
  forget_bill(b);
  // A new job begins with today both as its bid day and as its start day; the user can type over
  // either.
  b.at.bid_day.put(b.today_text);
  b.at.start_day.put(b.today_text);
}

// The charges, the customer with his prices, and the place in the tree are the original's.
void copied(document_block& base) {
  job_block& b = job_of(base);
  forget_refusals(b);
  forget_bill(b);
  // The copy has been charged with nothing, so the panels and lines of the original must not be
  // left on its screen.
  clear_activity(b);
  // With 0 the customer's terms and prices are taken back too, since the copy may be for somebody
  // else.
  put_owner(b, 0);
  // MJ and SJ are marked not_copied in the table of fields, but what is shown behind them is not
  // part of that. Without this, the title of the old master and the list of old sub-jobs would
  // stand beside empty fields.
  b.at.master.behind(1).clear();
  for (const int n : {1, 2}) occ_put_text(0, b.at.sub_job.behind(n), 0, "");
  char letters[64];
  // The flags go from letters to bits and back so that one of them can be taken out. The copy of a
  // closed job is open, while the copy of a class is still a class.
  const std::uint32_t flags = flags_from_text(b.at.flags.text().c_str());
  b.at.flags.put(flags_to_text(flags & ~job::flags::closed, letters));
}

// Their numbers, and those of the classes under whose names the screen lists them.
std::vector<std::string> names_of_sub_jobs(int db, const record_buffer* job) {
  std::vector<std::string> names;
  // Occurrences are counted from 1, so the last one is included.
  for (int n = 1; n <= occ_count_values(job, value::sub_jobs); ++n) {
    const record_ptr sub = read_of(db, T_JOB, occ_value(job, value::sub_jobs, n)),
                     its_class = read_of(db, T_JOB, occ_value(sub.get(), value::job_class, 1));
    // A sub-job made from a class gives two names, its own number and that of the class, and a
    // search finds the job by either. Without a class it gives just its own.
    for (const record_buffer* named : {sub.get(), its_class.get()})
      if (named) names.push_back(text_in(named, text::number));
  }
  return names;
}

// Each centre gives its number and its name, so the field can be searched by either. Entries whose
// record can't be read are passed over.
std::vector<std::string> names_of_centres(int db, const record_buffer* job) {
  std::vector<std::string> names;
  for (int n = 1; n <= occ_count_values(job, value::accounts); ++n)
    if (const record_ptr centre = read_of(db, T_GL, occ_value(job, value::accounts, n)))
      for (const int name : {gl::text::number, gl::text::name}) names.push_back(text_in(centre.get(), name));
  return names;
}

// Called for the fields that the shared search can't read from the record by itself. The
// percentage is compared as a number; for centres and sub-jobs the names are collected first and
// then tried one after another.
int compare(document_block& b, int prompt, record_buffer* job) {
  // Marks each candidate as one out of a list, not as the whole content of the field.
  constexpr int one_of_several = 2;
  const job_fields& at = job_of(b).at;
  if (prompt == at.percent_done) return compare_amounts(b.seek, {fixed_int(job, fixed::pc)});
  // Whatever is not the centres' field is taken for the sub-jobs' here, as the percentage has been
  // dealt with above.
  const std::vector<std::string> names =
      prompt == at.centres ? names_of_centres(b.database, job) : names_of_sub_jobs(b.database, job);
  // Stays so if the job has no names at all, which lets the caller tell a job with nothing to
  // compare from one that was compared.
  int status = seek_status::untested;
  for (const std::string& name : names) {
    // A status of zero or less settles the matter, and the remaining names are not tried. Without
    // the break, a later name could overwrite that result.
    if (status <= 0) break;
    b.seek.candidate_text = name.c_str();
    b.seek.text_kind = one_of_several;
    status = keys_compare(&b.seek, seek_mode::text);
  }
  return status;
}

const char* used_number(const document_block&) { return "?Job number has been used"; }

// Everything the shared document code needs to know of a job: its table, its rights and the
// functions it calls at each step. Those defined here prepare and clear the screen, while checking
// and storing are declared in job.h. A job has no date field of its own to file under, hence the
// nullptr, and the lines of the estimate may be left out.
constexpr document job_document{
    .code = "JOB",
    .version = "14.2(D)",
    .screens = screens,
    .table = T_JOB,
    .series_key = "nu",
    .number = "NU",
    .date = nullptr,
    .flag_letters = "FL",
    .fields = fields,
    .first_own_column = 0,
    .flags = fixed::flags,
    .refile_right = may::edit,
    .delete_right = may::remove,
    .columns = columns,
    .lines = {.whose = "Estimate", .item = "IN", .columns = {"QO", "IN", "DS", "UP"}, .optional = true},
    .started = started,
    .blanked = blanked,
    .show = show_job,
    .check = check_job,
    .row = job_row,
    .compare = compare,
    .copied = copied,
    .closing = closing,
    .linked = linked_jobs,
    .refuses_used_number = used_number,
    .confirms_delete = confirm_delete,
    .f10_leads_on = true,
    .unpost = unpost_job,
    .store = store_job,
};

// Exports ---------------------------------------------------------------------------------------------------

int ini() {
  job_block& b = job_screen();
  // The test needs the record, so it comes after the document has been opened. The class can still
  // be worked on; the message just tells the user that this is a pattern and not a job.
  if (open_document(b, job_document) && is_class(b.working_record))
    show_alert(alert::plain, "You have selected a job class");
  return 0;
}

// Pages 1 to 4 follow each other in a ring. What is shown line by line goes back to where it came from.
int turn_page() {
  constexpr int last = 4;
  PWS* task = current_pws();
  const int page = screen_page(0);
  // The pages above 4 are enlarged views and no part of the ring. The comment has its own way
  // back, and the others share one.
  if (page > last) return page == comment_page ? shrink_comment() : shrink_lines();
  // The page asked for by number. The keys for next and previous page replace it below.
  int to = static_cast<int>(text_to_int64(task->request_text));
  // Page 4 gives 4 % 4 + 1 = 1, and page 1 gives 2. The other way, page 1 leads to 4.
  if (task->reqevent == field_event::next_page) to = page % last + 1;
  if (task->reqevent == field_event::previous_page) to = page > 1 ? page - 1 : last;
  // The key has been dealt with; left standing, it could be taken for another request to turn the
  // page.
  task->reqevent = field_event::none;
  // A number below 1 leads to the first page.
  screen_page(std::max(to, 1));
  // Goes through the same door as every other way of turning to a page, so that the billing page
  // is built if this is the one.
  return arrive();
}

// Another screen may have charged the job meanwhile.
int show_again() {
  job_block& b = job_screen();
  // Loading replaces what is on the screen, so it is left alone while there are changes or a
  // stored key that isn't filed yet. The enlarged pages above the billing page aren't loaded anew
  // either.
  if (b.screen && b.doc_address && !b.stored_loaded && !b.changed && screen_page(0) <= billing_page)
    load_document(b);
  return 0;
}

// The screen finds the job here, so that has to be on file, and free.
int enter_charge() {
  job_block& b = job_screen();
  // A copy, since filing the job comes before the name is used and may put something else into the
  // task's text.
  const std::string name = current_pws()->request_text;
  // If the job can't be filed, the other screen is not opened and the user stays with the job.
  if (!b.screen || !file_and_stay(b)) return 0;
  // Cleared before the screen opens, so that it doesn't take over what an earlier call has left
  // there.
  current_pws()->handover = 0;
  screen(opened::by_name, 1, 0, name.c_str());
  return 0;
}

using on_job = document_exports<job_screen>;

// clang-format off
constexpr module_export exports[] = {
    {1, "ini", ini},
    {2, "next", on_job::call<browse_documents, browse::next>},
    {3, "previous", on_job::call<browse_documents, browse::previous>},
    {4, "group", on_job::call<browse_documents, browse::list>},
    {5, "setkey", on_job::call<set_key>},
    {6, "clear", on_job::call<clear_document>},
    {7, "view", on_job::view},
    {8, "delet", on_job::call<void_or_delete>},
    {9, "quit", on_job::quit},
    {10, "file", on_job::call<file_document>},
    {11, "savefile", on_job::call<save_key>},
    {12, "pg_updn", turn_page},
    {13, "redisplayjob", show_again},
    {14, "version_info", on_job::standard_build},
    {15, "number", number_field},
    {16, "names", name_field},
    {17, "account", account_field},
    {18, "amount", amount_field},
    {19, "did_it_change", did_it_change},
    {20, "inventory", item_field},
    {21, "ExpandComments", expand_comment},
    {22, "ShrinkComments", shrink_comment},
    {23, "ExpandLabor", expand_labour},
    {24, "ExpandInventory", expand_stock},
    {25, "ExpandVB", expand_purchases},
    {26, "ShrinkVB", shrink_lines},
    {27, "ShrinkLabor", shrink_lines},
    {28, "ShrinkInventory", shrink_lines},
    {29, "DoubleClick", open_row},
    {30, "LoadBillPage", load_bill},
    {31, "ToggleBill", tick_field},
    {32, "MakeNV", make_invoice},
    {33, "SchedulePopup", schedule_popup},
    {34, "LoadScheduleEmp", load_crew},
    {35, "SaveScheduleEmp", save_crew},
    {36, "LoadScheduleEq", load_equipment},
    {37, "SaveScheduleEq", save_equipment},
    {38, "LoadScheduleDesc", load_text},
    {39, "SaveScheduleDesc", save_text},
    {40, "graphic", picture_field},
    {41, "status", status_field},
    {42, "GetJobPac", sub_job_field},

    {50, "update_number", on_job::call<refresh_number>},
    {51, "arrive", arrive},
    {52, "comment", comment_field},
    {53, "enter_charge", enter_charge},
};
// clang-format on

}

job_block& job_screen() { return own_block<job_block>(M_JOB); }

bool file_and_stay(job_block& b) {
  // An unchanged job that is on file isn't filed again. What was loaded from a stored key counts
  // as unfiled even if nobody has typed since.
  if (b.changed || b.stored_loaded) {
    // The first keeps the job on the screen after filing, and the second files it again without a
    // question. The second is taken back below whether or not filing succeeds, so that the user's
    // own filing asks as usual.
    b.stay_key = b.refile_unasked = true;
    const bool filed = file_document(b);
    b.refile_unasked = false;
    if (!filed) return false;
  }
  // An empty screen without changes has no address and so gives false. Callers can rely on a
  // record being there when this is true.
  return b.doc_address;
}

// The C linkage and the visibility let the program find this by its plain name after loading the
// module. The table is static, so the pointer stays good after the return, and it is built once,
// at the first call.
extern "C" [[gnu::visibility("default")]] const module_table* module_exports() {
  static const module_table table{"job", exports, std::size(exports), all_labels.data(),
                                  std::size(all_labels)};
  return &table;
}
