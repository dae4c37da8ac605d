// The head of an order: its customer and what he brings, terms, accounts and what kind of document it is.
#include "alerts/alerts.h"
#include "bookkit/company.h"
#include "grkit/line_worth.h"
#include "grko.h"
#include "modules/document/told_figures.h"
#include "modules/seed_sales/typed_head.h"
#include "modules/selling/selling.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "tables/defaults.h"
#include "tables/name.h"
#include "tables/seed_customer.h"

using customer_text = seed_customer::text;
using customer_value = seed_customer::value;

// Those that begin with ";" are not for his documents.
column comments_for_orders(const record_buffer* customer) {
  column all;
  if (setting_is_on("NOCUSTOMERCOMMENTSONKO", -1)) return all;
  for (const std::string& comment : column(customer, customer_text::comments).texts)
    if (!comment.empty() && comment[0] != ';') all.put(all.lines() + 1, comment);
  return all;
}

// agreed_before has to be taken while the former names still stand. The lines whose agreement is
// dropped get their fees anew, as these depend on it.
void follow_names(const order_block& m, const column& agreed_before) {
  for (const int line : drop_agreements(m, agreed_before)) put_fees(m, line);
}

namespace {

// Freight ---------------------------------------------------------------------------------------------------

std::string payer_in_words(const order_block& m) {
  // Reads the names by their links as they are now. Without a record for the payer a general word
  // stands in, and note_freight recognizes that word, too.
  const bool ships = m.freight_payer == 'S';
  const record_ptr payer = get::read(T_NAME, (ships ? m.at.customer : m.at.ship_to).link());
  return payer ? text_in(payer.get(), name::text::name) : ships ? "Shipper" : "Consignee";
}

// While it lives, the customer and the ship-to may be corrected: the right one pays then.
class freight_of_names {
 public:
  // Has to be made before a name changes, since it compares the field with the payer's present
  // name. Text that the clerk wrote himself doesn't match and is left alone.
  explicit freight_of_names(const order_block& order)
      : m(order), is_named(m.freight_payer && labelled("FT").text() == payer_in_words(m)) {}
  ~freight_of_names() {
    // Runs on every way out of the caller, refusals included, and by then the links are the new
    // ones.
    if (is_named) labelled("FT").put(payer_in_words(m));
  }

 private:
  const order_block& m;
  const bool is_named;
};

// What the customer brings ----------------------------------------------------------------------------------

// A quotation tells where he can be reached.
void take_phone(const order_block& m, const record_buffer* customers_name) {
  const bool quotes = flags_from_text(m.own.status.text().c_str()) & status::quotation;
  if (quotes && m.own.phone.empty()) m.own.phone.put(text_in(customers_name, name::text::phones));
}

// A number that differs from the former customer's was typed and stays. The customer's link must
// still be the former one here, so callers replace it afterwards.
void forget_phone(const order_block& m) {
  const record_ptr former = get::read(T_NAME, m.at.customer.link());
  if (m.own.phone.text() == text_in(former.get(), name::text::phones)) m.own.phone.put("");
}

// The block's account is the fallback. account_field sets it before it calls this.
composite_account receivable_of(const order_block& m, const record_buffer* customer) {
  const composite_account own = account_in(customer, customer_value::account);
  return own.account ? own : m.receivable_account;
}

// Terms, salesman and ship via give way to the customer's unless keep_typed holds them; the other
// fields are filled only where they are empty or not typed. Terms always get something, CASH if
// need be, while a customer without a salesman or a ship via leaves those fields as they are.
void fill_head(order_block& m, const record_buffer* customer) {
  const std::string terms = terms_in_words(terms_code_of(m, customer)),
                    via = text_in(customer, customer_text::ship_via);
  const mlDMA salesman = occ_value(customer, customer_value::salesman, 1);
  if (!keep_typed(m, m.at.terms)) m.at.terms.put(terms.empty() ? "CASH" : terms);
  if (!keep_typed(m, m.at.salesman) && salesman) put_name(m.at.salesman, salesman);
  if (!keep_typed(m, m.at.ship_via) && !via.empty()) m.at.ship_via.put(via);
  forget_replaced_conditions(m);
  if (m.at.ordered_by.empty()) m.at.ordered_by.put(text_in(customer, customer_text::ordered_by));
  if (m.at.warehouse.empty()) m.at.warehouse.put(text_in(customer, customer_text::warehouse));
  if (!is_typed(m.at.receivable_account)) m.at.receivable_account.put_account(receivable_of(m, customer));
  joined(column(0, m.at.comments), comments_for_orders(customer)).put_into(0, m.at.comments);
}

// The customer's field --------------------------------------------------------------------------------------

// The lines lose what the former one has brought.
void refuse_customer(order_block& m) {
  // The exemption, the lines' state and the agreements are noted before anything is cleared; the
  // steps after forget_customer compare with them. The totals come after the lines have followed.
  const bool was_exempt = m.is_exempt;
  const lines_of_customer lines(m);
  const column agreed = agreements_by_names(m);
  forget_phone(m);
  leave_ship_to(m);
  m.at.customer.put_link(0);
  m.at.address.put("");
  forget_customer(m);
  lines.follow();
  follow_names(m, agreed);
  follow_exemption(m, was_exempt);
  add_up_order(m);
  refuse(m.name_refused, m.at.customer);
}
}

// Another customer, place or year: what the rate was is no longer right.
void renew_tax(order_block& m, bool was_exempt) {
  // was_exempt is what held before the change, so callers that replace the customer must note it
  // first.
  m.tax_rate = 0;
  take_tax_rate(m);
  follow_exemption(m, was_exempt);
}

// What the place that the seed goes to says, where the head says nothing yet.
static void ship_to_chosen(order_block& m, mlDMA former) {
  // The place fills gaps only: a salesman or terms that already stand in the head win. The totals
  // wait until the tax is settled.
  const record_ptr place = take_place(m, former);
  if (!m.at.salesman.link() && salesman_of(place.get())) put_name(m.at.salesman, salesman_of(place.get()));
  if (place && m.at.terms.empty()) m.at.terms.put(terms_in_words(terms_code_of(m, place.get())));
  renew_tax(m, m.is_exempt);
  add_up_order(m);
}

// The currency's rate follows the day on stored orders, too; the rest is for new ones that have a
// customer. A tax rate equal to the place's was not typed and is renewed. Where the place has 6
// and 4 was typed, 4 stays.
void follow_day(order_block& m) {
  follow_rate(m);
  if (m.doc_address || !m.at.customer.link()) return;
  follow_rate_of_orders(m);
  if (m.tax_rate == m.places_rate) renew_tax(m, m.is_exempt);
  add_up_order(m);
}

// Takes address as the order's customer, or refuses it and returns false; 0 is refused as well.
// The former state is noted first, then the name is replaced, then lines, head, contracts and tax
// follow, and the totals come near the end. Entering the same customer again renews his conditions
// but leaves the lines' agreements and contracts alone.
bool enter_customer(order_block& m, mlDMA address) {
  // Declared first and so destroyed last, when the customer and the ship-to have their final
  // links.
  const freight_of_names freight(m);
  const record_ptr name = get::read(T_NAME, address), customer = customer_record(name.get());
  // Comes before the checks, so a refused name takes away what the former customer brought, too.
  if (m.at.customer.link() != address) forget_what_he_brought(m);
  if (!customer) {
    // An emptied field is refused without a message.
    if (!m.at.customer.empty()) show_alert(alert::refusal, "Name must be a customer");
    refuse_customer(m);
    return false;
  }
  if (!is_welcome(m, customer.get())) {
    m.at.customer.put("");
    refuse_customer(m);
    return false;
  }
  // Must be worked out before put_customer, after which the former customer can't be told from the
  // new one.
  const bool is_another = m.at.customer.link() != address, was_exempt = m.is_exempt;
  const lines_of_customer lines(m);
  const column agreed = agreements_by_names(m);
  forget_customer(m);
  if (is_another) forget_phone(m);
  put_customer(m, address);
  // Asked after put_customer: a ship-to that is still linked has outlived the change, and its
  // salesman, terms and tax are looked at again below.
  const bool place_stays = is_another && m.at.ship_to.link();
  // Once set, this isn't cleared here: a second correction doesn't undo the doubt about the lines.
  m.may_have_others_orders |= is_another && occ_count_values(0, m.at.source);
  show_customer(m, name.get(), is_another);
  if (is_another) {
    lines.follow();
    follow_names(m, agreed);
  }
  const bool brings_his_own = is_another || !m.doc_address;  // a stored order keeps what it says
  // fill_head may overwrite the terms, so those of a stored order are kept aside and put back
  // after it. If they were empty, the new customer's stay.
  const std::string agreed_terms =
      m.doc_address && is_another ? m.at.terms.text() : "";  // with the former one
  if (brings_his_own) fill_head(m, customer.get());
  if (!agreed_terms.empty()) m.at.terms.put(agreed_terms);
  if (is_another) leave_contracts_of_others(m);
  // The record still has the customer as he was filed. When a wrong correction is taken back, the
  // filed ship-to, salesman, ship via and terms return, and the lines go back to their sales
  // contracts.
  const bool comes_back =
      m.doc_address && address == occ_value(m.working_record, seed_order::value::customer, 1);
  if (is_another && comes_back) {
    show_stored(m, {m.at.ship_to, m.at.salesman, m.at.ship_via, m.at.terms});
    return_to_sales_contracts(m);
  }
  if (is_another) m.tax_rate = 0;
  take_tax_rate(m);
  follow_exemption(m, was_exempt);
  if (brings_his_own && !comes_back) follow_own_documents(m);
  // Stands after fill_head, the kept terms and the stored ones, because CASH has to win over all
  // three.
  if (!tell_notes(customer.get())) m.at.terms.put("CASH");
  if (place_stays && !comes_back) ship_to_chosen(m, 0);
  if (is_another) tell_other_payers(m);
  add_up_order(m);
  // Told last, when quantities and totals are settled. For the same customer the list is empty.
  for (const int line : is_another ? lines_to_allocate(m) : std::vector<int>())
    tell_order_allocation(m, line);
  return true;
}

namespace {

// A name that was refused is looked up again even if nobody edited it, so leaving the field
// doesn't get round the refusal. Leaving the star's list without a choice keeps the order as it
// was.
void customer_left(order_block& m) {
  PWS* task = current_pws();
  repeat_last_customer();
  const bool listed = star_typed();
  if (!was_edited() && !listed && !m.name_refused.where) return;
  const mlDMA found = getnam(look_up::empty_ok, name_kind::customer);
  if (!found && listed) return take_star_back(m);
  task->lower(flag::jump);
  // The lookup's status is read before enter_customer does lookups of its own. A name of another
  // kind is passed as 0 and so ends in the refusal.
  enter_customer(m, get::status_has(lookup_bit::other_kind) ? 0 : found);
}
}

void forget_customer(order_block& m) {
  forget_conditions(m);
  for (sold_line_typed_over& over : m.typed_over)
    if (over.line && m.own.contract.in(over.screen).link(over.from)) over.line = 0;
}

// Leaves terms, salesman and accounts to fill_head, so a stored order can be shown without losing
// what it says. An empty phone on a quotation is still filled.
void show_customer(order_block& m, const record_buffer* customers_name, bool is_another) {
  const record_ptr customer = customer_record(customers_name);
  m.at.address.put(address_line(customers_name));
  take_conditions(m, customer.get());
  list_ship_tos(m, customer.get(), is_another);
  take_phone(m, customers_name);
}

// The fields ------------------------------------------------------------------------------------------------

int name_field() {
  order_block& m = current_order();
  const field chosen{current_pws()->curprompt};
  const int line = current_pws()->curline;
  if (is_abandoned()) {
    if (m.at.customer.is_current()) note_abandoned(m.name_refused);
    return 0;
  }
  if (!may_change(m)) return 0;
  // Nothing below uses it by name: its work is in its making and its end, so it has to stand
  // before the names change and last until the return.
  const weeds_by_state weeds(m);
  if (m.at.customer.is_current()) {
    customer_left(m);
    return 0;
  }
  // Agreements, ship-to and freight are noted before take_other_name changes the field; afterwards
  // the former names are gone.
  const column agreed = agreements_by_names(m);
  const mlDMA former = m.at.ship_to.link();
  const freight_of_names freight(m);
  if (!take_other_name(m)) return 0;
  follow_names(m, agreed);
  if (chosen == m.at.ship_to) ship_to_chosen(m, former);
  if (chosen == m.at.end_user) take_agreement(m, line);
  return 0;
}

int date_field() {
  order_block& m = current_order();
  date_entered(m);
  if (!is_abandoned() && was_edited() && may_change(m)) follow_day(m);
  return 0;
}

// The nearest typed account above the line wins over the customer's own. Lines still to come take
// what is set here.
void take_account_above(order_block& m, int line) {
  const int typed = account_typed_above(m.at.account, line);
  m.customers_account =
      typed ? m.at.account.account(typed) : sales_account_of(m, customer_record(m.at.customer.link()).get());
}

// Lines below one whose account was typed have that, too. When it was wrong, they follow the right one.
static std::vector<int> lines_that_followed(const order_block& m, int line) {
  // Must run before the account changes, because a line is known as a follower by still having
  // what the wrong account would give it. Lines that were typed, came from a document or are
  // discounts are left out.
  std::vector<int> all;
  if (!was_typed(m.at.account, line) && !is_typed(m.at.account, line)) return all;
  const composite_account wrong = m.at.account.account(line);
  for (int n = last_line(m); n > line; --n)
    if (m.at.account.link(n) && !is_typed(m.at.account, n) && !m.at.source.link(n) && !is_discount(m, n) &&
        m.at.account.account(n) == usual_account(m, n, wrong))
      all.push_back(n);
  return all;
}

// The followers are found by the account that is about to go; then the next one above is taken,
// and they get that.
void account_deleted(order_block& m, int line) {
  const std::vector<int> followed = lines_that_followed(m, line);
  take_account_above(m, line);
  for (const int n : followed) m.at.account.put_account(usual_account(m, n, m.customers_account), n);
}

int account_field() {
  order_block& m = current_order();
  const field f{current_pws()->curprompt};
  const int line = current_pws()->curline;
  const bool in_line = f == m.at.account;
  composite_account a;
  if (!look_up_account(m, m.account_refused, look_up::empty_ok, a)) return 0;
  const std::vector<int> followed = in_line && a.account ? lines_that_followed(m, line) : std::vector<int>();
  // Set before the field is filled below: an emptied head field shows the customer's own account,
  // or else the company's, which receivable_of reads from here.
  if (!in_line)  // of orders to come, too
    m.receivable_account = a.account ? a : company_account(m, defaults::accounts::receivable);
  for (const int n : followed) m.at.account.put_account(usual_account(m, n, a), n);
  if (in_line)
    account_typed(m, a, line);
  else if (a == composite_account{})
    f.put_account(receivable_of(m, customer_record(m.at.customer.link()).get()));
  else
    f.put_parts(a, line);
  return 0;
}

int currency_field() {
  order_block& m = current_order();
  if (may_change(m) && change_currency(m, select_typed_currency)) add_up_order(m);
  return 0;
}

int terms_field() {
  order_block& m = current_order();
  if (is_abandoned() || !was_edited() || !may_change(m)) return 0;
  const record_ptr customer = customer_record(m.at.customer.link());
  m.at.terms.put(terms_in_words(m.at.terms.empty() ? terms_code_of(m, customer.get()) : m.at.terms.text()));
  return 0;
}

// What it is called on the screen follows its codes.
void show_kind(const order_block& m) {
  // The quotation's bit is asked first: codes with both, 0x20 and 0x8, read Quotation.
  const std::uint32_t flags = flags_from_text(m.own.status.text().c_str());
  const char* heading = flags & status::quotation  ? "Quotation"
                        : flags & status::contract ? "Contract"
                                                   : "Sales Order";
  if (m.own.heading) PutPatch(m.own.heading, heading);
  for (const field of_quotation : {m.own.last_day, m.own.phone})
    if (of_quotation) vanish(of_quotation, flags & status::quotation ? -1 : 1);
}

// Serves two fields: the codes of a line, and those of the whole document. For a line the function
// returns early, since heading, phone and number depend on the document's codes alone.
int status_field() {
  order_block& m = current_order();
  if (is_abandoned() || !was_edited() || !may_change(m)) return 0;
  const int line = current_pws()->curline;
  if (m.at.line_codes.is_current()) {
    if (line == 1 && list_shares_item(m.at.line_codes.text().c_str(), "+")) {
      show_alert(alert::error, "Can't use combine symbol on line 1");
      drop_line_code(m, "+", line);
      m.at.line_codes.go();
    }
    // before_text has the codes as they were before the edit. The line follows only when C came or
    // went, not when another code changed.
    const bool was_called_off = list_shares_item(current_pws()->before_text, "C");
    if (is_called_off(m, line) != was_called_off) follow_called_off(m, line);
    add_up_order(m);
    return 0;
  }
  char codes[64];
  std::uint32_t flags = flags_from_text(m.own.status.text().c_str());
  if (flags & status::voided && !m.void_stamp) {
    show_alert(alert::plain, "You must use F8 to void a document");
    // Just this bit goes: 0x21 becomes 0x20, and the document stays a quotation.
    flags &= ~status::voided;
  }
  // Has to be on the screen first: take_phone and show_kind read the codes from the field, not
  // from flags.
  m.own.status.put(flags_to_text(flags, codes));
  if (flags & status::quotation)
    take_phone(m, get::read(T_NAME, m.at.customer.link()).get());
  else
    forget_phone(m);
  show_kind(m);
  m.number_refresh_time = 0;  // at once: quotations have numbers of their own
  refresh_number(m);
  return 0;
}

// {S}: whoever ships pays, {C}: whoever gets it, {P}: he gets the bill for it.
int freight_field() {
  // {S} becomes the customer's name, or Shipper without one, and the payer is remembered so that
  // the text follows corrections. {P} and free text leave the payer at 0 and stay as they are.
  // Other braces are dropped: {X} becomes X.
  order_block& m = current_order();
  const field f{current_pws()->curprompt};
  if (!was_edited() || !may_change(m)) return 0;
  std::string typed = f.text();
  m.freight_payer = typed == "{S}" || typed == "{C}" ? typed[1] : 0;
  if (m.freight_payer) typed = payer_in_words(m);
  if (typed == "{P}") typed = "PP & Add";
  std::erase_if(typed, [](char c) { return c == '{' || c == '}'; });
  f.put(typed);
  return 0;
}

// payer_in_words goes by freight_payer, so each payer is tried by setting it. S comes first and
// wins where both names are the same; the last round leaves 0 when neither fits.
void note_freight(order_block& m) {
  for (const char payer : {'S', 'C', '\0'}) {
    m.freight_payer = payer;
    if (payer && labelled("FT").text() == payer_in_words(m)) return;
  }
}

static std::vector<int> lines_by_former_code(const order_block& m) {
  // Stands for the former code while lines_at_list looks at the field. The result is made before
  // this object ends.
  const former_text code(m.at.price_code, 1);
  return lines_at_list(m);
}

// Lines may be meant to have different codes, or the former one was a mistake: only the clerk knows.
static void offer_new_prices(order_block& m, std::vector<int> at_former_list) {
  // price_class must already hold the new code. Lines without a listed price drop out, and so do
  // those whose price is the new one already, compared after conversion to the document's currency
  // and rounding.
  std::erase_if(at_former_list, [&m](int line) {
    const amount listed = listed_price(m, line);
    return !listed ||
           rounded_quotient(in_document_currency(m, listed), exact_units) == m.at.price.number(line);
  });
  // A program can't answer the question, so its prices stay as they are.
  if (at_former_list.empty() || current_pws()->has(flag::driven)) return;
  std::string lines;
  for (const int line : at_former_list) lines += (lines.empty() ? "" : ", ") + std::to_string(line);
  if (!ask_yes_no(message::plain,
                  ("The price of line " + lines + " goes by the former code. Change it, too").c_str()))
    return;
  follow_list(m, at_former_list);
  add_up_order(m);
  redisplay();
}

// Of lines that get their price from now on. Without one they have the customer's.
int PriceCode() {
  order_block& m = current_order();
  if (!was_edited() || !may_change(m)) return 0;
  // Comes before price_class is overwritten, as it needs the lines priced by the former code.
  const std::vector<int> at_former_list = lines_by_former_code(m);
  std::string code = m.at.price_code.text();
  if (code.empty()) {
    const record_ptr customer = customer_record(m.at.customer.link());
    code = text_in(customer.get(), seed_customer::text::price_code);
  }
  // An emptied field stays empty on the screen, but the customer's code goes in here. A longer
  // code is cut to what the array holds.
  text_copy_max(m.price_class, code.c_str(), sizeof m.price_class - 1);
  offer_new_prices(m, at_former_list);
  return 0;
}
