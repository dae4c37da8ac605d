// Small services about a customer: his prepayments, and his addresses for an outside caller.
#include "boxes.h"
#include "common.h"
#include "dataset/dataset.h"
#include "journals.h"
#include "screen/workspace.h"
#include "tables/ar.h"
#include "tables/cr.h"
#include "tables/gl.h"
#include "tables/name.h"
#include "tables/tj.h"

using namespace get;

bool get::is_for_prepayments(mlDMA account) {
  constexpr std::int64_t prepayment = gl::flags::prepayment | gl::flags::prepayment_2;
  return fixed_int(read(T_GL, account).get(), gl::fixed::flags) & prepayment;
}

// The receipt's number, once for each line that is paid on no document and booked as a prepayment. What a
// line takes off again is none.
static std::string prepaid_lines(const record_ptr& journal) {
  const record_ptr document = read(T_CR, occ_value(journal.get(), tj::value::document, 1));
  const record_buffer* receipt = document.get();
  std::string numbers;
  const std::int64_t flags = fixed_int(receipt, cr::fixed::flags);
  // A voided receipt gives an empty text, which adds nothing to the caller's list.
  if (flags & cr::flags::voided) return numbers;
  for (int n = 1, lines = occ_count(receipt, cr::text::line_posting); n <= lines; ++n) {
    // The receipt's line holds the number of the journal line it was posted to; account and amount
    // are read there.
    const int posting = static_cast<int>(number_in(receipt, cr::text::line_posting, n));
    if (posting <= 0 || occ_value(receipt, cr::value::paid, n) || flags & cr::flags::no_prepayment) continue;
    // A negative amount on such an account is money received ahead, a positive one uses it up;
    // used_in_advance counts with the same signs.
    if (number_in(journal.get(), tj::text::amount, posting) < 0 &&
        is_for_prepayments(occ_value(journal.get(), tj::value::account, posting)))
      numbers += text_in(receipt, cr::text::number) + ", ";
  }
  return numbers;
}

// Walks the index by kind, name and day, from `first_day` on. The walk ends at the first key with
// another kind or name.
void get::for_each_journal(int kind, mlDMA name, const std::function<void(const record_ptr&)>& take,
                           int first_day) {
  const index_handle by_kind = index_in(T_TJ, tj::index::kind);
  if (!by_kind || !name) return;
  std::uint8_t key[most_key_bytes + 8] = {}, wanted[sizeof key];
  put_key_number(key, by_kind, 1, kind);
  put_key_number(key, by_kind, 2, name);
  // Copied before the day is added, and compared over the first two segments alone, so that a
  // later day doesn't end the walk.
  std::memcpy(wanted, key, sizeof key);
  put_key_number(key, by_kind, 3, first_day);
  const index_segment* segments = index_of(by_kind).segments;
  const int db = current_database(), compared = key_bytes(segments[0]) + key_bytes(segments[1]);
  for (mlDMA at = ixbest(db, by_kind, key); at && !std::memcmp(key, wanted, compared);
       at = ixstep(db, by_kind, key, 1))
    take(read(T_TJ, at));
}

// Positive when more was used than paid in: lines of -500 and 200 give -300.
std::int64_t get::used_in_advance(const record_buffer* journal) {
  std::int64_t used = 0;
  for (int n = occ_count(journal, tj::text::amount); n > 0; --n)
    if (is_for_prepayments(occ_value(journal, tj::value::account, n)))
      used += number_in(journal, tj::text::amount, n);
  return used;
}

// The signs turn here, so what the customer has left is positive: a receipt with -500 and an
// invoice with 200 leave 300. `but_for` leaves out the journals of one document; 0 leaves out
// none.
std::int64_t get::paid_in_advance(mlDMA customer, mlDMA but_for) {
  std::int64_t left = 0;
  for (const int kind : {tj::kind::entry, tj::kind::receipt, tj::kind::disbursement, tj::kind::sales_invoice})
    for_each_journal(kind, customer, [&](const record_ptr& journal) {
      const std::int64_t flags = fixed_int(journal.get(), tj::fixed::flags);
      const bool is_laid_away = kind == tj::kind::sales_invoice && flags & tj::flags::second;
      const bool is_left_out = but_for && occ_value(journal.get(), tj::value::document, 1) == but_for;
      if (!(flags & tj::flags::voided) && !is_laid_away && !is_left_out)
        left -= used_in_advance(journal.get());
    });
  return left;
}

// One customer's receipts are read in no time. So the message comes at once, and not in the middle of what
// the user types next.
void FindPrepayReceipts(PWS* task, mlDMA customer) {
  constexpr std::size_t longest = 99;
  const pws_scope as(task);
  if (!as.task || !customer) return;
  std::string numbers;
  for_each_journal(tj::kind::receipt, customer, [&](const record_ptr& journal) {
    if (numbers.size() < longest) numbers += prepaid_lines(journal);
  });
  // Receipts whose money has been used up since call for no message. The sum is asked last because
  // it walks through four kinds of journals.
  if (numbers.empty() || paid_in_advance(customer) <= 0) return;
  // Each number ends with ", ". The cut falls on the last separator that starts at or before 99,
  // so no number is split and the final comma goes too.
  numbers.resize(numbers.rfind(", ", longest));
  show_alert(alert::refusal, ("Customer has prepayments on receipt(s) " + numbers).c_str());
}

// Fills fields 2 to 9 of one row, in the order of `cells`, and puts the name's address into field
// 2 as its value.
static void put_address(record_ref list, int row, const record_buffer* name) {
  constexpr int first_field = 2;
  const std::string cells[] = {text_in(name, name::text::code),
                               text_in(name, name::text::name),
                               cut(phone_text(text_in(name, name::text::phones)), 20),
                               text_in(name, name::text::address, 1),
                               text_in(name, name::text::address, 2),
                               text_in(name, name::text::city),
                               text_in(name, name::text::state),
                               cut(postal_code_of(name), 19)};
  for (int field = first_field; const std::string& cell : cells)
    occ_put_text2(list, field++, row, cell.c_str());
  occ_put_value(list, first_field, row, head_of(name)->address);
}

int web_list_shipto(record_ref list) {
  constexpr int most_rows = 26;
  // The list itself brings the customer's address in, so it must be read before rcclr empties the
  // record.
  const mlDMA address = occ_value(list, 1, 1);
  const record_ptr customer = read(T_CUSTOMER, address);
  const mlDMA own_name = occ_value(customer.get(), ar::value::name, 1);
  const record_ptr own = read(T_NAME, own_name);
  if (!own) return 0;
  rcclr(list);
  put_address(list, 1, own.get());
  // `rows` counts the rows written, so a link that is skipped leaves no gap. Row 1 is the
  // customer's own name, and a link to it is passed over.
  for (int n = 1, rows = 1; n <= occ_count_values(customer.get(), ar::value::ship_to) && rows < most_rows;
       ++n) {
    const mlDMA link = occ_value(customer.get(), ar::value::ship_to, n);
    const record_ptr name = link == own_name ? nullptr : read(T_NAME, link);
    if (name && !(fixed_int(name.get(), name::fixed::flags) & name::flags::customer_dormant))
      put_address(list, ++rows, name.get());
  }
  return 1;
}

void AdjustJob() {}
