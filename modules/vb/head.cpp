// The fields of the head: numbers, vendor, accounts, terms, and who may have the invoice paid.
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "modules/document/finding.h"
#include "picformat/picformat.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "tables/tj.h"
#include "vb.h"

namespace {

using flags = vb::flags;
constexpr std::uint32_t authorised = vb::more_flags::authorised << 16;
constexpr const char* check_mark = "X";

std::uint32_t flags_on(const vb_block& m) { return flags_from_text(m.own.flags.text().c_str()); }
void show_flags(const vb_block& m, std::uint32_t shown) {
  char letters[64];
  m.own.flags.put(flags_to_text(shown, letters));
}

// Finding an invoice by one of its numbers ------------------------------------------------------------------

mlDMA pick_invoice(const vb_block& m, int index, const std::string& begins_with) {
  using namespace get::shown_as;
  const mlDMA vendor = m.at.vendor.link();
  const bool by_own = index == vb::index::number;
  get::row_list list("", {{"Date", 70, visible | centred | date},
                          {by_own ? "Control" : "Invoice", 110},
                          {"Name", 170},
                          {"Description", 220},
                          {"Amount", 110, figure}});
  const pick_run run{
      .index = get::index_in(T_VB, index), .pattern = begins_with + '*', .takes = [&](record_buffer* r) {
        return !refuses_invoice(m, r, true) && (!vendor || vendor_of(r) == vendor);
      }};
  const auto add_row = [&](record_buffer* r, std::vector<pick_row>& rows) {
    std::vector<std::string> cells = invoice_row(m, r);
    if (by_own) cells[1] = text_in(r, vb::text::number);
    rows.push_back({.value = head_of(r)->address, .cells = cells});
  };
  return choose_or_tell(list, {current_database(), {run}, add_row, {run.index}},
                        "There are no such invoices.");
}

void show_listed(vb_block& m, int index, std::string begins_with) {
  std::erase(begins_with, '*');
  if (const mlDMA found = pick_invoice(m, index, in_capitals(begins_with)))
    show_found(m, found);
  else
    take_star_back();
}

// Vendors may use the same numbers. Without a vendor the first invoice is meant.
mlDMA with_vendors_number(const vb_block& m, const std::string& number) {
  const mlDMA vendor = m.at.vendor.link();
  key_run run(T_VB, vb::index::vendors_number, number);
  while (const mlDMA found = run.next())
    if (!vendor || vendor_of(read_of(m.database, T_VB, found).get()) == vendor) return found;
  return 0;
}

// Authorising the payment -----------------------------------------------------------------------------------

bool may_authorise(const vb_block& m) {
  char users[500] = "";
  get_setting(m.system_defaults, -1, "AUTHORIZEPAYMENT", users, sizeof users - 1);
  char name[100];
  text_copy_max(name, get_global_record()->user_name, sizeof name - 1);
  return list_shares_item(text_upper(users), text_upper(name));
}

void show_authorised(const vb_block& m, bool is) {
  show_flags(m, is ? flags_on(m) | authorised : flags_on(m) & ~authorised);
  m.own.authorised.put(is ? check_mark : "");
  m.own.authorised_by.put(is ? get_global_record()->user_name : "");
}

}

int number_field() {
  vb_block& m = bill();
  const std::string typed = typed_with_star();
  if (typed.ends_with('*'))
    show_listed(m, vb::index::number, typed);
  else
    number_entered(m);
  return 0;
}

int vendors_number_field() {
  vb_block& m = bill();
  const std::string typed = typed_with_star();
  if (is_abandoned() || typed.empty()) return 0;
  if (typed.ends_with('*')) {
    show_listed(m, vb::index::vendors_number, typed);
  } else if (was_edited()) {
    if (const mlDMA found = with_vendors_number(m, typed); found && found != m.doc_address)
      show_found(m, found);
  }
  return 0;
}

int date_field() {
  vb_block& m = bill();
  if (is_abandoned()) return 0;
  if (!m.at.due_date.is_current()) date_entered(m);
  if (m.at.date.is_current() && (was_edited() || m.at.due_date.empty())) renew_due_date(m);
  return 0;
}

int name_field() {
  vb_block& m = bill();
  vendor_field(m);
  calculate_totals(m);
  return 0;
}

// The centres are for all accounts that have none.
int account_field() {
  vb_block& m = bill();
  if (!m.own.centres.is_current()) return purchase_account_field(m);
  composite_account a;
  if (!look_up_account(m, m.account_refused, look_up::empty_ok | account_look_up::centre_alone, a)) return 0;
  for (int n = 1; n < a.parts; ++n) m.own.centres.behind(n - 1).put_link(a[n]);
  return 0;
}

int terms_field() {
  vb_block& m = bill();
  purchase_terms_field(m);
  if (was_edited()) {
    renew_due_date(m);
    m.paid_settled = false;
  }
  calculate_totals(m);
  return 0;
}

// Memos can't be loaded on this screen, and what is void is told by the journal record.
int flag_field() {
  vb_block& m = bill();
  const PWS* task = current_pws();
  if (!was_edited() || !may_change(m)) return 0;
  const std::uint32_t before = flags_from_text(task->before_text), typed = flags_from_text(task->edit_text);
  const std::uint32_t memo = flags::debit_memo | flags::credit_memo;
  std::uint32_t shown = typed & ~memo;
  if (typed & ~before & flags::voided) {
    show_alert(alert::plain, "You must use F8 to void a document");
    shown &= ~flags::voided;
  }
  if (typed & memo) show_alert(alert::plain, "Enter a credit as an invoice with a quantity below 0");
  const bool changes = (typed ^ before) & authorised;
  if (changes && !may_authorise(m)) {
    show_alert(alert::plain, "You don't have authority to change this flag");
    shown = (shown & ~authorised) | (before & authorised);
  }
  show_flags(m, shown);
  if (changes) show_authorised(m, shown & authorised && (m.doc_address || m.at.vendor.link()));
  return 0;
}

// The box has been ticked or cleared already.
int authorisation_field() {
  vb_block& m = bill();
  const bool was = flags_on(m) & authorised, ticked = !m.own.authorised.empty();
  if (ticked == was) return 0;
  const bool has_invoice = m.at.vendor.link(), allowed = has_invoice && may_authorise(m);
  if (has_invoice && !allowed) show_alert(alert::refusal, "You don't have authority to authorize payments");
  if (allowed && may_change(m))
    show_authorised(m, ticked);
  else
    m.own.authorised.put(was ? check_mark : "");
  return 0;
}

int control_total_field() {
  const PWS* task = current_pws();
  bill().control_total = field{task->curprompt}.number();
  return 0;
}
