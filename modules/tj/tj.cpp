// The screen "tj": the journal record that a document's screen has handed over, to be looked at, and behind
// it what the document has posted on other days.
#include "tables/tj.h"

#include "captions/captions.h"
#include "exports.h"
#include "modules/document/journal.h"
#include "modules/document/records.h"
#include "tables/gl.h"
#include "tables/name.h"
#include "tables/vb.h"

namespace {

const char* kind_of(const record_buffer* journal) {
  constexpr const char* kinds[] = {
      "", "Disbursement", "Receipt", "Paycheck", "Sales invoice", "Purchase invoice", "Journal entry"};
  // The cast turns a negative kind into a huge number, so one comparison guards both ends: -1 and
  // 7 alike take place 0, the empty text.
  const auto kind = static_cast<std::size_t>(fixed_int(journal, tj::fixed::kind));
  return kinds[kind < std::size(kinds) ? kind : 0];
}

// The flags are tested one by one, so a voided record can still read "Doesn't count in the ledger,
// paid".
std::string state_of(const record_buffer* journal) {
  const std::int64_t flags = fixed_int(journal, tj::fixed::flags);
  std::string state = flags & tj::flags::voided ? "Doesn't count in the ledger" : "Posted";
  if (flags & tj::flags::paid) state += ", paid";
  if (flags & tj::flags::exported) state += ", exported";
  return state;
}

// A bill begins with its vendor's number.
std::string number_of(const record_buffer* document) {
  return text_in(document, belongs_to(document, T_VB) ? vb::text::number : 1);
}

void show_head(int db, const record_buffer* journal) {
  const record_ptr document(rcred(db, occ_value(journal, tj::value::document, 1)));
  const mlDMA name = occ_value(journal, tj::value::name, 1);
  // The parentheses are needed: without them ' ' would be added to the pointer that kind_of gives,
  // and move it by 32 instead of joining text. Kind 5 with number 1042 makes "Purchase invoice
  // 1042".
  const std::string title = kind_of(journal) + (' ' + number_of(document.get()));
  labelled("DO").put(title);
  labelled("DT").put_day(day_in(journal, tj::fixed::date));
  labelled("NM").put_linked(text_in(read_of(db, T_NAME, name).get(), name::text::name), name);
  labelled("ST").put(state_of(journal));
  set_caption(("Journal of " + title).c_str());
}

std::vector<record_ptr> postings_beside(int db, const record_buffer* journal) {
  std::vector<record_ptr> others;
  const record_ptr document(rcred(db, occ_value(journal, tj::value::document, 1)));
  const bool counts = !(fixed_int(journal, tj::fixed::flags) & tj::flags::voided);
  // The others are shown only beside the record that the document names first. A voided one, or
  // one that stands further back in the list, is shown with its own lines alone.
  if (!counts || occ_value(document.get(), journal_links, 1) != head_of(journal)->address) return others;
  // Starts at 2, since link 1 is the record itself, whose lines show_lines has added already; from
  // 1 they would count twice in the totals.
  for (int n = 2; n <= occ_count_values(document.get(), journal_links); ++n)
    if (record_ptr other = read_of(db, T_TJ, occ_value(document.get(), journal_links, n)))
      others.push_back(std::move(other));
  return others;
}

struct shown_lines {
  int db, count = 0;
  amount debits = 0, credits = 0;

  void add(const record_buffer* journal) {
    const column amounts(journal, tj::text::amount);
    const field account = labelled("AC"), title = labelled("AN"), day = labelled("DL"),
                debit = labelled("DR"), credit = labelled("CR");
    char date[12];
    date_day_to_mmddyyyy(day_in(journal, tj::fixed::date), date);
    for (int n = 1; n <= amounts.lines(); ++n) {
      const int line = ++count;
      composite_account posted;
      char text[longest_account_text + 1];
      // This call fills `posted`, so put_parts has to come after it.
      account.put(trnaccount(journal, n, &posted, text, sizeof text), line);
      account.put_parts(posted, line);
      title.put(text_in(read_of(db, T_GL, posted.account).get(), gl::text::name), line);
      day.put(date, line);
      // The sign chooses the column: -2500 is shown as 2500 under credit and added to the credits
      // as 2500. A sum of 0 goes to debit.
      const amount sum = amounts.number(n);
      (sum < 0 ? credit : debit).put_number(std::abs(sum), line);
      (sum < 0 ? credits : debits) += std::abs(sum);
    }
  }
};

void show_lines(int db, const record_buffer* journal) {
  shown_lines lines{db};
  lines.add(journal);
  for (const record_ptr& other : postings_beside(db, journal)) lines.add(other.get());
  labelled("TD").put_number(lines.debits);
  labelled("TC").put_number(lines.credits);
}

int ini() {
  PWS* task = current_pws();
  // The exchange leaves 0 behind, so the address that was handed over is used once. If it is no
  // journal record, the fields stay as they are.
  const record_ptr journal(rcred(task->task_database, task->handover.exchange(0)));
  if (!belongs_to(journal.get(), T_TJ)) return 0;
  show_head(task->task_database, journal.get());
  show_lines(task->task_database, journal.get());
  return 0;
}

constexpr module_export exports[] = {{1, "ini", ini}};
constexpr module_label labels[] = {{"DO"}, {"DT"}, {"NM"}, {"ST"}, {"AC", composite_account::parts - 1},
                                   {"AN"}, {"DL"}, {"DR"}, {"CR"}, {"TD"},
                                   {"TC"}};
constexpr module_table table{"tj", exports, std::size(exports), labels, std::size(labels)};

}

// The loader finds this by its plain name, which extern "C" keeps. The table is static, so the
// pointer stays valid while the module is loaded.
extern "C" [[gnu::visibility("default")]] const module_table* module_exports() { return &table; }
