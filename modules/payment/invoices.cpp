// The invoices that are paid.
#include <map>

#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "get/journals.h"
#include "get/row_list.h"
#include "modules/document/finding.h"
#include "modules/document/long_numbers.h"
#include "payment.h"
#include "postings/postings.h"
#include "tables/gl.h"
#include "tables/nv.h"
#include "tables/tj.h"
#include "tables/vb.h"

namespace {

using flags = nv::flags;  // purchases have the same ones
// Either bit makes a memo. The masks come from the sales table but are tested on purchases too,
// which works only as long as both tables keep these bits in the same places.
constexpr std::int64_t memo = flags::credit_memo | flags::debit_memo;
constexpr std::int64_t prepaid = gl::flags::prepayment | gl::flags::prepayment_2;
// The build stops if the purchase table ever moves one of the bits that this file tests through
// flags. Bits that do differ between the tables, such as the one for a hold, go through
// kind.invoices instead.
static_assert(vb::flags::voided == flags::voided && vb::flags::paid_up == flags::paid_up &&
              (vb::flags::credit_memo | vb::flags::debit_memo) == memo);

bool is_memo(const owed_invoice& i) { return fixed_int(i.record.get(), i.kind.invoices.flags) & memo; }
bool is_voided(const owed_invoice& i) {
  return fixed_int(i.record.get(), i.kind.invoices.flags) & flags::voided;
}

std::string money_text(amount cents) { return get::trimmed(get::pictured("###,###,###^##", cents)); }

// The terms are kept as text on the invoice and read into a block that starts as zeros. There is
// no buffer for output, because nothing is to be written back as text.
terms_block terms_of(const owed_invoice& i) {
  terms_block terms{};
  terms_text(terms_mode::read, text_in(i.record.get(), i.kind.invoices.terms).c_str(), &terms, nullptr, 0);
  return terms;
}

// A bill in cash is paid as it is, also by a check that was drawn before its terms were changed.
bool is_paid_at_once(const owed_invoice& i) {
  // The table is compared first, so the terms of a sales invoice are not read here at all. Either
  // of the two flags is enough.
  return i.kind.invoices.table == T_VB && terms_of(i).flags & (terms_flag::cash | terms_flag::credit_card);
}

// Adds to the sum paid and works out afresh whether that settles the invoice; take_payment_back
// passes a negative amount. Of 10000 cents with 4000 paid, 6000 more sets paid_up, and taking the
// 6000 back clears it. The journal record is written here, but the invoice is only changed in
// memory: the caller must write it.
void add_to_paid(owed_invoice& invoice, amount more) {
  record_buffer* r = invoice.record.get();
  // Such a bill keeps its paid sum and its flags, whatever is paid or taken back. The callers
  // still add or remove the link to the payment.
  if (is_paid_at_once(invoice)) return;
  const amount paid = fixed_int(r, invoice.kind.invoices.paid) + more;
  put_fixed_int(r, invoice.kind.invoices.paid, paid);
  const amount total = invoice.total();
  // A memo with a total of 0 or less counts as settled whatever has been paid on it. Any other
  // invoice needs a sum that isn't 0 and is exactly the total: 12000 paid on 10000 is not settled,
  // and neither is 0 on 0.
  const bool gives_back = is_memo(invoice) && total <= 0,  // nobody is asked for money
      covered = gives_back || (paid && paid == total);
  // The same answer goes on the invoice and on its journal record, since the list of unpaid
  // invoices looks at the flag in the journal.
  put_flags(r, invoice.kind.invoices.flags, flags::paid_up, covered);
  if (!invoice.journal) return;
  put_flags(invoice.journal.get(), tj::fixed::flags, tj::flags::paid, covered);
  rcwrtd(r->database, invoice.journal);
}

}

// Whoever means to write must ask for the lock, as pay_invoice and take_payment_back do; others
// just read. The lock then covers the journal record as well, which add_to_paid writes.
owed_invoice::owed_invoice(const payment_kind& k, int db, mlDMA address, bool locked) : kind(k) {
  const auto get = locked ? lock_of : read_of;
  // The record has to come first, because the address of its journal record is taken from it.
  record = get(db, kind.invoices.table, address);
  journal = get(db, T_TJ, occ_value(record.get(), 1, 1));
}

// The text field holds the number of a posting in the journal record, and the amount is read
// there. A field of 0 means that this kind has no such posting. The side turns the sign, so that a
// bill posted as -10000 counts as 10000 and both kinds can be reckoned alike.
static amount posted(const owed_invoice& i, int text) {
  return text ? i.kind.side * posted_amount(i.journal.get(), posting_in(i.record.get(), text)) : 0;
}

// An invoice for 10000, of which 3000 was paid on the spot, has postings of 7000 and 3000, and
// both belong to the total. A voided one asks for nothing, so whatever still stands as paid on it
// shows up as a balance below 0.
amount owed_invoice::total() const {
  if (is_voided(*this)) return 0;
  return posted(*this, kind.invoices.owed) + posted(*this, kind.invoices.paid_at_once);
}

// Those lines of a payment that stands.
template <class Use>
static void for_each_line_that_pays(mlDMA invoice, const record_buffer* payment, const Use& use) {
  // A payment that isn't there, or is voided, has no lines that count. Callers may therefore pass
  // a null pointer, as for a payment that had no earlier version.
  if (!payment || fixed_int(payment, cr::fixed::flags) & cr::flags::voided) return;
  // One payment may name the same invoice on several lines, so the search goes on after a match.
  // The callback gets the amount and the line number, last line first.
  for (int n = occ_count_values(payment, cr::value::paid); n; --n)
    if (occ_value(payment, cr::value::paid, n) == invoice) use(number_in(payment, cr::text::applied, n), n);
}

static amount paid_by(const record_buffer* payment, mlDMA invoice) {
  amount paid = 0;
  for_each_line_that_pays(invoice, payment, [&](amount part, int) { paid += part; });
  return paid;
}

// Takes the n-th payment linked to the invoice. The kind tells which table the link points into;
// receipts and checks are then read with the same cr fields.
static record_ptr read_payment(const owed_invoice& i, int n) {
  const table_slot payments = i.kind.source == tj::kind::receipt ? T_CR : T_CD;
  return read_of(i.record->database, payments, occ_value(i.record.get(), i.kind.invoices.payments, n));
}

// What came with a voided invoice itself, or by memos, went back with it. The payments still stand.
amount owed_invoice::paid() const {
  // While an invoice stands, the running sum that add_to_paid keeps is enough. For a voided one
  // the linked payments are read again, and only their lines for this invoice are added up.
  if (!is_voided(*this)) return fixed_int(record.get(), kind.invoices.paid);
  amount sum = 0;
  for (int n = occ_count_values(record.get(), kind.invoices.payments); n; --n) {
    const mlDMA address = occ_value(record.get(), kind.invoices.payments, n);
    const record_ptr stored = read_payment(*this, n);
    // The stored copy of a payment that is just being filed is out of date. If it is lowered from
    // 5000 to 3000, the 3000 must count, so the record in hand takes the place of the stored one.
    const bool is_filed_now = being_filed && head_of(being_filed)->address == address;
    sum += paid_by(is_filed_now ? being_filed : stored.get(), head_of(record.get())->address);
  }
  return sum;
}

// The stored sum still contains the payment that is open on a screen, and given_back puts that
// part back. With a total of 10000 and 6000 paid by this very payment, given_back is 6000 and the
// whole 10000 is open again.
amount owed_invoice::balance() const { return total() - paid() + given_back; }
std::string owed_invoice::number() const { return text_in(record.get(), kind.invoices.number); }

// One may have several.
std::string owed_invoice::number_on_paper() const {
  // Sales invoices have no such field, so the loop doesn't run and our own number is returned. The
  // same happens when a purchase has none filled in.
  const int field = kind.invoices.partners_number;
  std::string all;
  for (int n = 1; field && n <= occ_count(record.get(), field); ++n)
    all += (n > 1 ? ", " : "") + text_in(record.get(), field, n);
  return all.empty() ? number() : all;
}

// The name is taken from the journal record, not from the invoice.
mlDMA owed_invoice::partner() const { return occ_value(journal.get(), tj::value::name, 1); }

// A kind without a field for the credited invoice counts any memo as taken off another one. With
// the field, a credit memo must really name an invoice; one that stands alone can still be paid
// out.
bool owed_invoice::is_credited() const {
  const std::int64_t has = fixed_int(record.get(), kind.invoices.flags);
  if (!kind.invoices.credited) return is_memo(*this);
  return has & flags::credit_memo && occ_value(record.get(), kind.invoices.credited, 1);
}

// Without a posting for the owed part there is no account to read, and the caller's own choice is
// returned. add_credits passes an empty account and skips the invoice when it gets that back.
composite_account owed_invoice::account(const composite_account& otherwise) const {
  const int posting = posting_in(record.get(), kind.invoices.owed);
  return posting ? posted_account(journal.get(), posting) : otherwise;
}

// The balance has crossed to the other side of 0. A total of 10000 with 12000 paid leaves -2000,
// which is overpaid; 4000 left is not. A voided invoice has a total of 0, so any payment above 0
// that still stands makes it overpaid.
bool owed_invoice::is_overpaid() const {
  const amount open = balance();
  return open && (open < 0) != (total() < 0);
}

// Per cent, over all that has been paid for it. What was given back since is no payment.
static amount discount_taken(const owed_invoice& i) {
  // The sign of the balance tells which lines were payments. If it is below 0, too much came in,
  // and lines below 0 are money returned; if it is above 0, it is the other way round.
  const bool gives_back = i.balance() < 0;
  amount paid = 0, weighed = 0;
  for (int n = occ_count_values(i.record.get(), i.kind.invoices.payments); n; --n) {
    const record_ptr payment = read_payment(i, n);
    for_each_line_that_pays(head_of(i.record.get())->address, payment.get(), [&](amount part, int line) {
      if ((part < 0) == gives_back) return;
      paid += part;
      weighed += part * number_in(payment.get(), cr::text::discount, line);
    });
  }
  // Large payments weigh more. With 10000 at a discount of 200 and 5000 at 0, the sum is 2000000,
  // and over 15000 that makes 133. When no line counted, the answer is 0 and nothing is divided by
  // 0.
  return paid ? rounded_product(weighed, 1, paid) : 0;
}

// What he has paid too much comes back less the discount that he took, whenever that is.
amount owed_invoice::discount_on(std::uint16_t day) const {
  // Here the day plays no part: the rate is the one used when the money came in, not the one in
  // the terms.
  if (is_overpaid()) return discount_taken(*this);
  const terms_block terms = terms_of(*this);
  // The last day counts too: with a journal date of 100 and 10 discount days, day 110 is in time
  // and 111 is late. A day of 0 means that no date is known, and gives no discount.
  const bool in_time = day && day <= fixed_int(journal.get(), tj::fixed::date) + terms.discount_days;
  constexpr int of_a_percent = 100;  // terms have two decimals more
  const bool gives_back = is_memo(*this) || total() < 0;  // goods that were sent back count whole
  return in_time && terms.discount_days && !gives_back ? terms.discount / of_a_percent : 0;
}

// Returns the reason why this amount can't be paid, or an empty text if it can. The order matters:
// earlier tests let some cases through that later ones would refuse. Filing shows the text to the
// user, while the lists just leave out an invoice that has one.
std::string owed_invoice::why_not(mlDMA payee, amount paid) const {
  const std::string name = "Invoice " + number();
  const std::int64_t has = fixed_int(record.get(), kind.invoices.flags);
  // Only purchases can be released from a hold this way. The table is tested first, because the
  // sales kind has no field for more flags.
  const bool authorised = kind.invoices.table == T_VB &&
                          fixed_int(record.get(), kind.invoices.more_flags) & vb::more_flags::authorised;
  if (!record || !journal) return "The invoice is no longer on file.";
  if (partner() != payee) return name + " belongs to another name.";
  // What this payment had already paid may stay or shrink, even if the invoice has since been
  // voided or put on hold. With 5000 paid before, 4000 passes here, while 6000, or -1000, has to
  // pass the tests below.
  if (paid && (paid < 0) == (had_paid < 0) && std::abs(paid) <= std::abs(had_paid)) return "";
  const amount open = balance();
  // A voided invoice with money still on it goes on, so that this money can be returned.
  if (has & flags::voided && !open) return name + " is voided.";
  if (is_credited()) return name + " is a credit memo, and taken off another invoice.";
  if (has & kind.invoices.on_hold && !authorised) return name + kind.invoices.waits;
  if (!open) return name + " is paid.";
  // The amount must have the sign of the balance and be no larger. With 7000 open, 5000 passes,
  // 9000 is too much and -1000 asks for money back that isn't due. With -2000 open, -2000 passes
  // and 1000 has nothing to pay.
  if ((paid < 0) == (open < 0) && std::abs(paid) <= std::abs(open)) return "";
  if (paid < 0 && open > 0)
    return name + " has " + money_text(open) + " left to pay: nothing can be given back.";
  if (paid > 0 && open < 0)
    return name + " has " + money_text(-open) + " to give back: nothing is left to pay.";
  return "There is only " + money_text(open) + " left to pay on invoice " + number() +
         ".\rWhat is paid beyond goes on a line without an invoice: Tab leads there.";
}

// Locks the invoice, asks why_not, and only then adds the link and the amount and writes the
// record. If it refuses, the user has seen the reason and the invoice is as it was. The result is
// also that of the last write, so a caller must heed it.
bool pay_invoice(const filing& f, mlDMA address, mlDMA payee, amount paid) {
  owed_invoice invoice(kind_of(f.notes), f.notes.database, address, true);
  // This has to be set before why_not, which works out the balance: for a voided invoice paid()
  // then uses the new record instead of the stored one.
  invoice.being_filed = f.record.get();
  // What the earlier version paid, less what the lines in the record being filed already pay. If
  // it paid 5000 and 3000 is already there, only 2000 is left to claim as paid before.
  invoice.had_paid = paid_by(f.old_record.get(), address) - paid_by(f.record.get(), address);
  if (const std::string why = invoice.why_not(payee, paid); !why.empty()) {
    show_alert(alert::plain, why.c_str());
    return false;
  }
  add_link(invoice.record.get(), invoice.kind.invoices.payments, f.address);
  add_to_paid(invoice, paid);
  return rcwrtd(f.notes.database, invoice.record);
}

// The reverse of pay_invoice, but without why_not: what was once filed can be taken back whatever
// state the invoice is in. If the invoice no longer exists there is nothing to undo.
void take_payment_back(const filing& f, mlDMA address, amount paid) {
  owed_invoice invoice(kind_of(f.notes), f.notes.database, address, true);
  if (!invoice.record) return;
  remove_link(invoice.record.get(), invoice.kind.invoices.payments, f.address);
  add_to_paid(invoice, -paid);
  rcwrtd(f.notes.database, invoice.record);
}

// Shows the invoice as one line of the screen should see it: the filed payment undone, and the
// other lines counted as they are now. If 6000 was filed and another line now pays 2000,
// given_back is 4000; with a total of 10000 and 6000 stored as paid, 8000 is open to this line.
owed_invoice invoice_on_screen(const payment_block& b, mlDMA address, int line) {
  owed_invoice invoice(kind_of(b), b.database, address);
  invoice.given_back = paid_by(b.working_record, address);
  for (int n = b.at.invoice.lines(); n; --n)
    if (n != line && b.at.invoice.link(n) == address) invoice.given_back -= b.at.amount.number(n);
  // The same sum serves as what was paid before, so a line may keep it even when the invoice would
  // take nothing new.
  invoice.had_paid = invoice.given_back;
  return invoice;
}

// By our own number, or by the one that the partner has given it.
mlDMA find_invoice(const payment_block& b, const std::string& number) {
  const payment_kind& kind = kind_of(b);
  // Our own number wins if that invoice belongs to the name on the screen, or if the kind has no
  // index for the partner's numbers.
  const mlDMA own = get::find_exact(kind.invoices.table, 1, number);
  if (!kind.invoices.partners_index || owed_invoice(kind, b.database, own).partner() == b.at.name.link())
    return own;
  // Several vendors may use the same number, so each hit must belong to this name and really carry
  // the number. If none does, the invoice with our own number is returned though it belongs to
  // another name; why_not then gives the reason.
  key_run run(kind.invoices.table, kind.invoices.partners_index, number);
  while (const mlDMA at = run.next())
    if (const owed_invoice invoice(kind, b.database, at);
        invoice.partner() == b.at.name.link() &&
        has_number(invoice.record.get(), vb::text::vendors_number, number))
      return at;
  return own;
}

namespace {

// What the partner's postings leave on accounts with one of these flags.
struct partner_balances {
  const mlDMA partner;
  const int side;
  std::vector<account_balance> all = {};
  std::map<mlDMA, std::int64_t> flags_of = {};  // a customer may have thousands of invoices

  // Looks each account up once and keeps its flags, since the same few accounts come back on
  // invoice after invoice.
  bool is_on(const record_buffer* journal, int n, std::int64_t accounts) {
    const mlDMA account = occ_value(journal, tj::value::account, n);
    const auto [known, is_new] = flags_of.try_emplace(account);
    if (is_new) known->second = fixed_int(get::read(T_GL, account).get(), gl::fixed::flags);
    return known->second & accounts;
  }

  account_balance& add(const composite_account& a, amount more) {
    auto known = std::ranges::find(all, a, &account_balance::account);
    // The insertion may move the entries, so the iterator is taken anew. For the same reason the
    // reference returned holds only until the next add.
    if (known == all.end()) known = all.insert(known, {a, 0});
    known->left += more;
    return *known;
  }

  // With the partner's side applied, a positive sum is owed: by a customer to us, or by us to a
  // vendor. A negative one was paid in advance or too much.
  void add(const record_buffer* journal, int n, std::int64_t accounts) {
    if (!is_on(journal, n, accounts)) return;
    add(posted_account(journal, n), side * posted_amount(journal, n));
  }

  template <class Use>
  void for_each_standing(int source, const Use& use) const {
    get::for_each_journal(source, partner, [&](const record_ptr& journal) {
      if (!(fixed_int(journal.get(), tj::fixed::flags) & tj::flags::voided)) use(journal.get());
    });
  }

  // Journal entries name no invoice, so all their postings on these accounts count.
  void add_whole(int source, std::int64_t accounts) {
    for_each_standing(source, [&](const record_buffer* journal) {
      for (int n = occ_count(journal, tj::text::amount); n; --n) add(journal, n, accounts);
    });
  }

  // But not the payment that is on the screen.
  void add_payments(const payment_block& b, int source, table_slot table, std::int64_t accounts) {
    for_each_standing(source, [&](const record_buffer* journal) {
      const mlDMA address = occ_value(journal, tj::value::document, 1);
      // The lines of this payment are counted from the screen, in owed_without_invoice. Counting
      // the stored ones too would take them off twice.
      if (address == b.doc_address) return;
      const record_ptr payment = read_of(b.database, table, address);
      // Each payment line keeps the number of its posting, with 0 for none. Lines that name an
      // invoice are left out, because that invoice's own balance already has them.
      const column postings(payment.get(), cr::text::line_posting);
      for (int n = postings.lines(); n; --n)
        if (postings.number(n) && !occ_value(payment.get(), cr::value::paid, n))
          add(journal, static_cast<int>(postings.number(n)), accounts);
    });
  }

  // What the lines of his invoices have taken off such an account, as a deposit, or have left there. What he
  // has put down for goods that are laid away, in a second journal record, is theirs.
  void add_invoices(const payment_kind& k, int database, std::int64_t accounts) {
    for_each_standing(k.invoice_source, [&](const record_buffer* journal) {
      if (fixed_int(journal, tj::fixed::flags) & tj::flags::second) return;
      const record_ptr invoice =
          read_of(database, k.invoices.table, occ_value(journal, tj::value::document, 1));
      const column postings(invoice.get(), k.invoices.lines);
      for (int n = postings.lines(); n; --n) {
        const int posting = static_cast<int>(postings.number(n));
        if (!posting || !is_on(journal, posting, accounts)) continue;
        const amount part = side * posted_amount(journal, posting);
        account_balance& owed = add(posted_account(journal, posting), part);
        // The same part goes into the balance and is noted apart, in sum and line by line.
        // settle_departments changes only what is left, not these notes.
        owed.kept_back += part;
        owed.parts_kept_back.push_back(part);
      }
    });
  }

  // What was paid in advance for one department may have been used, or given back, for another one.
  void settle_departments() {
    for (account_balance& owed : all)
      for (account_balance& paid : all) {
        if (owed.account.account != paid.account.account || owed.left <= 0 || paid.left >= 0) continue;
        const amount part = std::min(owed.left, -paid.left);
        owed.left -= part;
        paid.left += part;
      }
  }
};

// What credit memos, or too much money, have left below 0 on his invoices.
void add_credits(partner_balances& balances, int database) {
  get::for_each_journal(tj::kind::sales_invoice, balances.partner, [&](const record_ptr& journal) {
    const bool is_second = fixed_int(journal.get(), tj::fixed::flags) & tj::flags::second;
    const owed_invoice invoice(kind_of_receipts(), database,
                               is_second ? 0 : occ_value(journal.get(), tj::value::document, 1));
    const amount open = invoice.balance();
    const composite_account owed = invoice.account({});
    // why_not keeps out memos already taken off another invoice, and invoices of which nothing may
    // be returned. The others lower the balance of the account on which they are owed.
    if (open < 0 && owed.account && invoice.why_not(balances.partner, open).empty()) balances.add(owed, open);
  });
}

std::vector<account_balance> owed_by_customer(const payment_block& b) {
  constexpr std::int64_t accounts = gl::flags::receivable | prepaid;
  partner_balances balances{b.at.name.link(), 1};
  if (!balances.partner) return {};
  balances.add_whole(tj::kind::entry, accounts);
  balances.add_payments(b, tj::kind::receipt, T_CR, accounts);
  balances.add_payments(b, tj::kind::disbursement, T_CD, accounts);
  balances.add_invoices(kind_of_receipts(), b.database, accounts);
  // The credits added below come after this step, so they are not used up against what is owed for
  // another department.
  balances.settle_departments();
  if (kind_of(b).source == tj::kind::disbursement) add_credits(balances, b.database);  // receipts name them
  return balances.all;
}

// What he has got in advance he may also send back.
std::vector<account_balance> owed_to_vendor(const payment_block& b) {
  constexpr std::int64_t accounts = gl::flags::payable;
  // The side of -1 makes what we owe positive, as the check's amounts are.
  partner_balances balances{b.at.name.link(), -1};
  if (!balances.partner) return {};
  balances.add_whole(tj::kind::entry, accounts);
  balances.add_payments(b, tj::kind::receipt, T_CR, accounts);
  balances.add_payments(b, tj::kind::disbursement, T_CD, accounts);
  balances.add_invoices(kind_of(b), b.database, accounts);
  balances.settle_departments();
  return balances.all;
}
}

// Collects the balances for the name and takes off what other lines of this payment, those without
// an invoice, already use. Either all the others count or just those above the given line. If 8000
// is owed and another line takes 3000 on that account, 5000 is left; accounts that come to 0 are
// dropped.
std::vector<account_balance> owed_without_invoice(const payment_block& b, int line, less_paid_by others) {
  const bool received = kind_of(b).source == tj::kind::receipt;
  std::vector<account_balance> owed = received ? owed_by_customer(b) : owed_to_vendor(b);
  // Below 0 on the customer's side is money that he can get back, so it is turned round: -2000
  // there is 2000 for a check to pay.
  if (!received)  // a customer may get his money back by check
    for (const account_balance& his : owed_by_customer(b))
      if (his.left < 0) owed.push_back({his.account, -his.left});
  const int last = others == less_paid_by::lines_above ? line - 1 : b.at.amount.lines();
  for (account_balance& debt : owed)
    for (int n = last; n > 0; --n)
      if (n != line && !b.at.invoice.link(n) && b.at.account.account(n) == debt.account)
        debt.left -= b.at.amount.number(n);
  std::erase_if(owed, [](const account_balance& a) { return !a.left; });
  return owed;
}

// Before filing, looks again at a balance that was picked from the list, since others may have
// used it meanwhile. Lines that were not picked, have no amount, name an invoice or have another
// account by now need no such look.
bool balance_is_as_listed(const payment_block& b, int line) {
  const auto& [noted_line, account, listed, is_chosen] = b.listed.of(line);
  const amount used = b.at.amount.number(line);
  if (noted_line != line || !used || b.at.invoice.link(line) || b.at.account.account(line) != account)
    return true;
  // This stays 0 if the balance has gone altogether, because used-up balances are not in the list
  // any more. The sign must fit too, so that a debt isn't taken for an advance.
  amount left = 0;
  for (const account_balance& owed : owed_without_invoice(b, line, less_paid_by::other_lines))
    if (owed.account == account && (owed.left < 0) == (used < 0)) left = owed.left;
  // Nobody is asked about what he saw when he chose. With 8000 listed and 5000 used, 6000 left is
  // enough and 3000 brings up the question. Using 9000 of the 8000 listed is fine while the 8000
  // is still there.
  if (std::abs(left) >= std::min(std::abs(used), std::abs(listed))) return true;
  const std::string question = "Of the " + money_text(std::abs(listed)) + " on account only " +
                               money_text(std::abs(left)) + " is left by now - file anyway";
  return ask_yes_no(message::caution, question.c_str()) || refuse_filing(nullptr, b.at.amount, line);
}

namespace {

// Day and number give the place in the list, and the choice is what the caller gets if this row is
// picked. The cells must stay in the order of the columns.
struct unpaid_row {
  std::int64_t day;
  std::string number;  // or account
  unpaid_choice choice;
  std::vector<std::string> cells;
  std::string on_paper = "";
};

void list_unpaid_invoices(const payment_block& b, std::vector<unpaid_row>& unpaid) {
  const payment_kind& kind = kind_of(b);
  get::for_each_journal(kind.invoice_source, b.at.name.link(), [&](const record_ptr& journal) {
    const std::int64_t has = fixed_int(journal.get(), tj::fixed::flags);
    const mlDMA address = occ_value(journal.get(), tj::value::document, 1);
    // The invoice comes up under its first journal record, so a second one would list it twice.
    if (has & tj::flags::second) return;
    const owed_invoice invoice = invoice_on_screen(b, address);
    const amount open = invoice.balance();
    // Of one that was lowered or voided after it was paid, the rest is his to take.
    if (has & tj::flags::paid && !invoice.is_overpaid() && !is_memo(invoice)) return;
    // Asks whether the whole open amount could be paid. Held, credited and voided invoices drop
    // out that way, and so does one with nothing open.
    if (!invoice.why_not(b.at.name.link(), open).empty()) return;
    const std::int64_t day = fixed_int(journal.get(), tj::fixed::date);
    unpaid.push_back(
        {day,
         invoice.number(),
         {.invoice = address},
         {short_date(day), invoice.number(), shown_goods(invoice.record.get(), kind.invoices.description),
          money_text(invoice.total()), money_text(open)},
         invoice.number_on_paper()});
  });
}

void list_balances(const payment_block& b, std::vector<unpaid_row>& unpaid) {
  // Balances have no date of their own, and the largest possible day puts them below the invoices.
  constexpr std::int64_t last = INT64_MAX;
  for (const account_balance& owed :
       owed_without_invoice(b, current_pws()->curline, less_paid_by::other_lines)) {
    // Of what was taken off too much, a customer owes the rest.
    const bool is_received = kind_of(b).source == tj::kind::receipt,
               is_for_that = get::is_for_prepayments(owed.account.account),
               is_prepaid = is_received ? is_for_that && owed.left < 0 : is_for_that || owed.left < 0;
    // On a receipt, -3000 on an account for prepayments is an advance, while 3000 there is a debt
    // without an invoice. On a check, anything on such an account, or below 0, counts as paid in
    // advance.
    unpaid.push_back(
        {last,
         account_text(owed.account),
         {.account = owed.account},
         {"", "", is_prepaid ? "Paid in advance" : "Without an invoice", "", money_text(owed.left)}});
  }
}
}

unpaid_choice pick_unpaid(const payment_block& b) {
  using namespace get::shown_as;
  if (!b.at.name.link()) {
    show_alert(alert::refusal, "Whose invoices? The name comes first.");
    return {};
  }
  std::vector<unpaid_row> unpaid;
  list_unpaid_invoices(b, unpaid);
  list_balances(b, unpaid);
  if (unpaid.empty()) {
    show_alert(alert::plain, "There are no unpaid invoices.");
    return {};
  }
  // This must come before the rows are added to the list, because a choice is found again by its
  // place here.
  std::ranges::sort(unpaid, {}, [](const unpaid_row& r) { return std::pair(r.day, r.number); });
  std::vector<get::row_list::column> columns{{"Date", 70, visible | centred | date},
                                             {"Invoice", 120},
                                             {"Description", 250},
                                             {"Amount", 110, figure},
                                             {"Balance", 110, figure}};
  if (kind_of(b).invoices.partners_number) {
    // The column of our own numbers is renamed while it is still at place 1; then the partner's
    // number goes in before it. The cells get theirs at the same place, or every later figure
    // would stand under the wrong title.
    columns[1].title = "Control";
    columns.insert(columns.begin() + 1, {"Invoice", 120});
    for (unpaid_row& r : unpaid) r.cells.insert(r.cells.begin() + 1, r.on_paper);
  }
  get::row_list list("Unpaid invoices", "", columns);
  // Rows are numbered from 1, so row 3 is unpaid[2], and 0 is left to mean that nothing was
  // chosen.
  for (const unpaid_row& r : unpaid) list.add(list.count() + 1, r.cells);
  const std::uint64_t chosen = list.choose();
  return chosen ? unpaid[chosen - 1].choice : unpaid_choice{};
}
