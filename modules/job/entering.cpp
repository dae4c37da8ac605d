// The fields of a job: its number, the jobs above it, names, accounts, the estimate.
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "get/jobs.h"
#include "job.h"
#include "modules/document/typed.h"
#include "modules/selling/job_price.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "tables/ar.h"
#include "tables/inventory.h"
#include "tables/name.h"

namespace {

int current_line() { return std::max<int>(current_pws()->curline, 1); }

// Numbers of jobs -------------------------------------------------------------------------------------------

void refuse_number(job_block& b, const char* why) {
  // Stays set until another number is typed or the field is emptied.
  b.number_refused = true;
  b.at.number.go();
  show_alert(alert::refusal, why);
}

// The order of the cases matters. A leading plus or a wildcard searches for a job to show and does
// not number this one, so only a plus further on is refused. Dots come last, as they may start a
// conversion.
void own_number_typed(job_block& b, const std::string& typed) {
  PWS* task = current_pws();
  b.number_refused = false;
  if (typed.starts_with('+') || get::has_wildcard(typed)) {
    // The test gives 1 or 0, the count of characters to drop: "+12" becomes "12", and "12*" stays
    // whole.
    std::string wanted = typed.substr(typed.starts_with('+'));
    const mlDMA found = get::find_job(wanted, account_look_up::every_job);
    take_star_back();
    if (found) show_found(b, found);
    return;
  }
  if (typed.find('+') != typed.npos) return refuse_number(b, "Plus is not allowed in the job number");
  if (typed.find('.') == typed.npos) return number_entered(b);
  if (!is_firm("GRELMOOR")) return refuse_number(b, "Dot is not allowed in the job number");
  // ".1001" is converted only while there is no job "1001". If the conversion fails, what was
  // typed is taken back and the number isn't entered.
  if (typed.starts_with('.') && !get::find_exact(T_JOB, job::index::number, typed.substr(1)) &&
      !convert_account(b, typed))
    return take_star_back();
  // Only a leading dot goes: ".1001" becomes "1001", but "10.01" keeps its dot. The text being
  // edited is set as well, to agree with the field.
  b.at.number.put(typed.substr(typed.starts_with('.')));
  get::set_edit_text(task, b.at.number.text());
  number_entered(b);
}

// A price of the estimate that nobody has typed is that of the customer and the quantity.
void renew_price(const job_block& b, mlDMA owner_before, amount quantity_before, int line) {
  // Expects the new owner and quantity on the screen already, and the former ones as arguments. If
  // the usual price was 500 for one and is 450 for ten, a line at 500 changes to 450 when ten are
  // entered; a line at 480 stays.
  const record_ptr item = read_of(b.database, T_ITEM, b.at.item.link(line));
  const field price = b.at.unit_price;
  if (item && !is_typed(price, line) &&
      price.number(line) == usual_price(b, item, owner_before, quantity_before))
    price.put_amount(usual_price(b, item, b.at.owner.link(), b.at.quantity.quantity(line, quantity_one)),
                     line);
}

// What was mistyped over the price or the words of an item, and emptied, is the usual again. Whoever empties
// the usual words wants none.
void renew_emptied_cell(const job_block& b, int line) {
  const field price = b.at.unit_price, words = b.at.line_text;
  const record_ptr item = read_of(b.database, T_ITEM, b.at.item.link(line));
  if (!item) return;
  // Only the cell being edited is filled. A price that is empty on another line is left empty.
  if (price.is_current() && price.empty(line))
    price.put_amount(usual_price(b, item, b.at.owner.link(), b.at.quantity.quantity(line, quantity_one)),
                     line);
  const std::string usual = text_in(item.get(), inventory::text::description);
  if (words.is_current() && words.empty(line) && usual != current_pws()->before_text) words.put(usual, line);
}

// To be called once the new owner is in his field. The quantities haven't changed, so the present
// ones serve as the former ones too, and the totals are added up once, after the last line.
void owner_changed(const job_block& b, mlDMA before) {
  if (b.at.owner.link() == before) return;
  for (int line = b.at.item.lines(); line; --line)
    renew_price(b, before, b.at.quantity.quantity(line, quantity_one), line);
  add_up_estimate(b);
}

// The master job's customer comes with it. When it was a wrong one, the job's own is back.
void master_changed(job_block& b, mlDMA former, const record_buffer* master) {
  // Say the job's own customer is 12 and a master of customer 30 is entered: 12 is kept and 30
  // shown. When that master goes, 30 is seen to be the former master's and isn't kept as the job's
  // own; 12 comes back, and own_owner is cleared.
  const mlDMA shown = b.at.owner.link(), owner = owner_of(master);
  const bool is_own = shown && shown != owner_of(read_of(b.database, T_JOB, former).get());
  if (is_own) b.own_owner = shown;
  if (owner) return put_owner(b, owner);
  if (b.own_owner) put_owner(b, b.own_owner);
  b.own_owner = 0;
}

// Another customer than the master job's is kept for when the job leaves that one.
void owner_typed(job_block& b) {
  const record_ptr master = read_of(b.database, T_JOB, b.at.master.link());
  const mlDMA typed = b.at.owner.link(), owner = owner_of(master.get());
  // A class puts no customer on its jobs, so under a class the typed one stands.
  if (!typed || !owner || owner == typed || is_class(master.get())) return;
  // Kept here for master_changed(), which puts him back when the master goes or has no customer.
  b.own_owner = typed;
  put_owner(b, owner);
  get::set_edit_text(current_pws(), b.at.owner.text());
  tell_of_masters_owner(b.database, owner);
}

// Gives the reason for refusing, or null when the job will do. A job that stands below this one
// can't be its master: with A above B, B above A would close a circle. A job not yet filed has no
// address and is not tested for this.
const char* why_no_master(const job_block& b, const record_buffer* master) {
  if (b.doc_address && is_above(b.database, b.doc_address, head_of(master)->address))
    return "You can't reference this job. Select a different job number";
  return is_closed(master) ? "You can't reference a closed job." : nullptr;
}

// The master job or the class. What names none is taken away again.
void other_job_typed(job_block& b, field at, const std::string& typed) {
  const bool is_master = at == b.at.master;
  // An emptied field searches for nothing and ends as no job: the link is cleared, but the cursor
  // isn't sent back as it is after a wrong number.
  std::string wanted = typed.substr(typed.starts_with('+'));
  const mlDMA found = wanted.empty() ? 0
                                     : get::find_job(wanted, is_master ? account_look_up::every_job
                                                                       : account_look_up::class_jobs);
  // The star was typed and nothing chosen, so the field gets back what it had and the customer is
  // left alone.
  if (!found && typed.ends_with('*')) return take_star_back(b);
  const record_ptr job = read_of(b.database, T_JOB, found);
  const char* why = job && is_master ? why_no_master(b, job.get()) : nullptr;
  // Must come before the field is changed, because at.link() is still the former master here. A
  // refused master counts as none, so the job's own customer can come back.
  if (is_master) master_changed(b, at.link(), why ? nullptr : job.get());
  if (!job || why) {
    at.clear();
    // The field behind the master's number goes with it; the class has none to empty.
    if (is_master) at.behind(1).put("");
    get::set_edit_text(current_pws(), "");
    if (why) show_alert(alert::refusal, why);
    if (!wanted.empty()) at.go();
  } else {
    if (is_master)
      put_master(b, job.get());
    else
      at.put_linked(wanted, found);
    get::set_edit_text(current_pws(), at.text());
    current_pws()->lower(flag::jump);
  }
  document_edited(b);
}

// The customer ----------------------------------------------------------------------------------------------

constexpr char no_customer[] = "Name is not a customer";

// Who has the right to special job billing is asked whether to go on; anybody else needs the
// supervisor. A customer without a hold passes with no question.
bool passes_hold(const record_buffer* customer) {
  if (!(fixed_int(customer, ar::fixed::status) & ar::status::on_hold)) return true;
  bool authorized;
  {
    // The right is looked up quietly, so that a lack of it brings no message of its own. The block
    // ends the quiet before the question or the refusal below is shown.
    const flag_scope quiet(current_pws(), flag::quiet);
    authorized = user_has_right(area::sales, right_to::job_billing, may::special);
  }
  if (authorized)
    return ask_yes_no(message::important | message::caution,
                      "?Customer has a hold on all activity.\xFE"
                      "Are you authorized to proceed?");
  show_alert(message::important | alert::refusal,
             "Customer has a hold on all activity.\nType the supervisor password to proceed.");
  return ask_supervisor();
}

// False makes name_field() clear the link again. The terms are put in only after the hold is
// passed, so a refused customer doesn't leave his there.
bool takes_owner(const job_block& b, const record_buffer* who) {
  const record_ptr customer = read_of(b.database, T_CUSTOMER, occ_value(who, name::value::customer, 1));
  if (!customer) {
    show_alert(alert::refusal, no_customer);
    return false;
  }
  // This only tells; a customer who may not charge is still taken.
  if (fixed_int(customer.get(), ar::fixed::status) & ar::status::no_charges)
    show_alert(message::important | alert::refusal,
               "Customer may not charge on account.\nThis will be a CASH sale.");
  if (!passes_hold(customer.get())) return false;
  b.at.terms.put(text_in(customer.get(), ar::text::terms));
  return true;
}

// The estimate ----------------------------------------------------------------------------------------------

// What was typed stays, also where the item was mistyped.
void describe_item(const job_block& b, const record_ptr& item, int line) {
  // Has to be made before the two cells are overwritten with the item's words and price, since the
  // last step puts back from it what was typed.
  const typed_cells his({b.at.line_text, b.at.unit_price}, line);
  b.at.line_text.put(text_in(item.get(), inventory::text::description), line);
  b.at.unit_price.put_amount(
      usual_price(b, item, b.at.owner.link(), b.at.quantity.quantity(line, quantity_one)), line);
  his.put(line);
}
}

amount usual_price(const job_block& b, const record_ptr& item, mlDMA owner, amount quantity) {
  // The price is rounded to cents here, once for all. The tests for a usual price compare for
  // equality, and would miss it if one side were rounded otherwise.
  return rounded_quotient(job_price(b, item, owner, b.today_day, quantity), price_units_in_cent);
}

// Puts in the owner with his name and terms, and lets the estimate follow. For the same owner it
// does nothing. The former one must be read first, as owner_changed() needs him to know which
// prices were usual.
void put_owner(const job_block& b, mlDMA owner) {
  const mlDMA before = b.at.owner.link();
  if (before == owner) return;
  put_name(b.at.owner, owner);
  b.at.owner.behind(1).put(text_in(read_of(b.database, T_NAME, owner).get(), name::text::name));
  b.at.terms.put(terms_of_owner(b.database, owner));
  owner_changed(b, before);
}

// A closed one stays as it is.
static bool refuses_edit(job_block& b) {
  // True means that the change was refused and the stored job is on the screen again, so the
  // caller has to leave at once. It acts only after something was changed, on a filed job that is
  // closed.
  PWS* const task = current_pws();
  if (!task->has(flag::changed) || b.stored_loaded || !b.doc_address || !is_closed(b.working_record))
    return false;
  show_alert(alert::plain, "Job is closed. Re-open to edit.");
  show_document(b, b.doc_address);
  task->raise(flag::jump);
  stop_funcs();
  return true;
}

// The closed job is dealt with first, so nobody is asked about his rights to a change that can't
// be made.
bool may_edit(job_block& b) { return !refuses_edit(b) && may_change(b); }

bool begin_edit(job_block& b) {
  // Asked before anything is typed, so it doesn't wait for the changed flag, and has nothing to
  // show anew.
  if (!b.stored_loaded && b.doc_address && is_closed(b.working_record)) {
    show_alert(alert::plain, "Job is closed. Re-open to edit.");
    return false;
  }
  return document_edited(b);
}

// What only shows charges, or chooses which, changes no job.
int did_it_change() {
  job_block& b = job_screen();
  const int prompt = current_pws()->curprompt;
  const job_fields& at = b.at;
  const field no_part_of_it[] = {at.ticked,         at.show_billed,   at.show_stock, at.show_labour,
                                 at.show_purchases, at.with_sub_jobs, at.tick_all};
  // may_edit() comes last because it can show an alert and load the job again. Ticking charges or
  // choosing which to show must not come to that, least of all on a closed job.
  if (!b.screen || std::ranges::count(no_part_of_it, prompt, &field::prompt) || !may_edit(b)) return 0;
  const bool is_edited_line = cell_edited(b) && is_in_lines(b);
  // Set at each change, so the mark of an earlier copy doesn't last.
  b.line_copied = is_edited_line && current_pws()->reqevent == field_event::copy_line;
  // Only for the words; an emptied price is renewed in amount_field(), which adds up after it.
  if (is_edited_line && at.line_text.is_current() && was_edited()) renew_emptied_cell(b, current_line());
  return 0;
}

int number_field() {
  // Serves the job's own number and the fields of other jobs. A star counts as typed even when the
  // field isn't marked as edited.
  job_block& b = job_screen();
  const field at{current_pws()->curprompt};
  if (is_abandoned()) return 0;
  const bool listed = star_typed();
  if (!was_edited() && !listed) return 0;
  const std::string typed = in_capitals(typed_with_star());
  // The own number goes without may_edit(), since typing there may only look for another job to
  // show, and that has to work on a closed one.
  if (at == b.at.number) {
    if (typed.empty())
      b.number_refused = false;
    else
      own_number_typed(b, typed);
  } else if (may_edit(b)) {
    other_job_typed(b, at, typed);
  }
  return 0;
}

int name_field() {
  job_block& b = job_screen();
  const field at{current_pws()->curprompt};
  const bool is_owner = at == b.at.owner;
  // Read before the look-up, which can put another link into the field.
  const mlDMA before = at.link();
  if (refuses_edit(b) || !look_up_name(b, is_owner ? name_kind::customer : name_kind::any)) return 0;
  if (is_owner && get::status_has(lookup_bit::other_kind)) show_alert(alert::refusal, no_customer);
  b.name_refused = {};
  const record_ptr who = read_of(b.database, T_NAME, at.link());
  // Refused are words that name nobody, and an owner who isn't a customer or doesn't pass the
  // hold. An emptied field is not refused.
  const bool refused = (!who && !at.empty()) || (who && is_owner && !takes_owner(b, who.get()));
  if (refused) {
    at.put_link(0);
    refuse(b.name_refused, at);
  }
  if (at != b.at.ship_to) at.behind(1).put(refused ? "" : text_in(who.get(), name::text::name));
  if (is_owner && !who) b.at.terms.put("");
  if (!is_owner) return 0;
  // The order counts. First the prices go from the former customer to the typed one; then
  // owner_typed() may put back the master's, and they go on from the typed one to him. The other
  // way round they would be compared with a customer whose prices they never had, and would stay.
  owner_changed(b, before);
  owner_typed(b);
  return 0;
}

int account_field() {
  job_block& b = job_screen();
  const field at{current_pws()->curprompt};
  const bool is_centre = at == b.at.centres;
  composite_account a;
  if (refuses_edit(b) ||
      !look_up_account(b, b.account_refused,
                       look_up::empty_ok | (is_centre ? account_look_up::only_centres : 0), a))
    return 0;
  // Centres take the parts of the composite account; other fields keep just the account's link.
  if (is_centre)
    put_centres(at, a);
  else
    at.put_link(a.account);
  return 0;
}

// The line goes when this has run, and counts no longer.
static void line_deleted(job_block& b, int line) {
  // An empty price makes the extension nothing, so the line is out of the totals while it still
  // stands on the screen.
  if (!b.screen || !may_edit(b) || !document_edited(b) || !is_in_lines(b)) return;
  b.at.unit_price.put("", line);
  add_up_estimate(b);
}

int amount_field() {
  job_block& b = job_screen();
  // Comes before the test for editing, as a line can be deleted with nothing typed in it.
  if (current_pws()->reqevent == field_event::delete_line) {
    line_deleted(b, current_line());
    return 0;
  }
  if (!was_edited() || !may_edit(b)) return 0;
  const field at{current_pws()->curprompt};
  if (at == b.at.quantity) {
    // Copied before the quantity is tidied. It tells which price was usual until now, and an empty
    // one counts as one: a line without quantity that gets 10 is compared with the price for one.
    const std::string before = current_pws()->before_text;
    tidy_quantity(at, current_line());
    renew_price(b, b.at.owner.link(), before.empty() ? quantity_one : quantity_of(before.c_str()),
                current_line());
  }
  // Before adding up, so that the total has the usual price and not the emptied one.
  if (at == b.at.unit_price) renew_emptied_cell(b, current_line());
  if (at == b.at.quantity || at == b.at.unit_price)
    add_up_estimate(b);
  else
    add_up_contract(b);
  return 0;
}

int item_field() {
  job_block& b = job_screen();
  const field at = b.at.item;
  const int line = current_line();
  if (current_pws()->reqevent == field_event::delete_line) return 0;
  if (is_abandoned() || !may_edit(b)) return 0;
  const bool listed = star_typed();
  if (!was_edited() && !listed) {
    // Whoever passes an empty item goes on to the words, for a line that has no item.
    if (at.empty(line) && moves_on()) b.at.line_text.go(line);
    return 0;
  }
  mlDMA chosen = 0;
  getinv(look_up::empty_ok | look_up::no_rules, &chosen, nullptr, nullptr, nullptr, nullptr);
  // A star with nothing chosen changes nothing: the line keeps its item, words and price.
  if (!chosen && listed) {
    take_star_back(b);
    return 0;
  }
  const mlDMA former = at.link(line);
  at.put_link(chosen, line);
  if (const record_ptr item = read_of(b.database, T_ITEM, chosen)) {
    // The same item chosen again leaves words and price alone, even those that differ from the
    // usual.
    if (chosen != former) describe_item(b, item, line);
    const bool needs_price =
        !b.at.unit_price.number(line) || has_flag(item, inventory::flags::price_required);
    const bool needs_text =
        b.at.line_text.empty(line) || is_kind(item, inventory::kind::description_required);
    // When both are wanted the price comes first. Nobody is sent anywhere unless he is moving on
    // from the field.
    if (moves_on() && (needs_price || needs_text)) (needs_price ? b.at.unit_price : b.at.line_text).go(line);
  } else if (!at.empty(line)) {
    // Something is typed that is no item, so the cursor stays here.
    at.go(line);
  }
  // Needed even when the price is the same, because the item decides whether the line counts as
  // labor, parts or other.
  add_up_estimate(b);
  return 0;
}

void add_up_contract(const job_block& b) {
  b.at.contract_total.put_amount(b.at.contract.number() + b.at.changes.number());
}

// Labor, then what has no stock or no item, and parts.
void add_up_estimate(const job_block& b) {
  // Given no record, the columns are read from the screen, so the totals follow what isn't filed
  // yet.
  const column quantities(0, b.at.quantity), prices(0, b.at.unit_price);
  column extensions;
  amount parts = 0, labour = 0, other = 0;
  for (int line = 1; line <= prices.lines(); ++line) {
    // Divides by quantity_one, as quantities are kept in fractions: two and a half at 1000 cents
    // make 2500. Each line is rounded by itself, so the totals agree with the extensions shown.
    const amount extension =
        rounded_product(quantities.quantity(line, quantity_one), prices.number(line), quantity_one);
    extensions.put_number(line, extension);
    const record_ptr item = read_of(b.database, T_ITEM, b.at.item.link(line));
    // Labor is asked first, so a labor item without stock still counts as labor. A line with no
    // item is other. The reference lets one addition serve all three sums.
    amount& sum = has_flag(item, inventory::flags::labour)              ? labour
                  : !item || has_flag(item, inventory::flags::no_stock) ? other
                                                                        : parts;
    sum += extension;
  }
  extensions.put_into(0, b.at.extension);
  b.at.parts.put_amount(parts);
  b.at.labour.put_amount(labour);
  b.at.other.put_amount(other);
  b.at.estimated.put_amount(parts + labour + other);
}
