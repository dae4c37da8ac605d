// The screen "tj": the journal record that a document's screen has handed over, to be looked at.
#include "tables/tj.h"

#include "bookkit/bookkit.h"
#include "captions/captions.h"
#include "exports.h"
#include "modules/document/records.h"
#include "screen/screen.h"
#include "tables/gl.h"
#include "tables/name.h"

namespace {

const char* kind_of(const record_buffer* journal) {
  constexpr const char* kinds[] = {
      "", "Disbursement", "Receipt", "Paycheck", "Sales invoice", "Purchase invoice", "Journal entry"};
  const auto kind = static_cast<std::size_t>(fixed_int(journal, tj::fixed::kind));
  return kinds[kind < std::size(kinds) ? kind : 0];
}

std::string state_of(const record_buffer* journal) {
  const std::int64_t flags = fixed_int(journal, tj::fixed::flags);
  std::string state = flags & tj::flags::voided ? "Doesn't count in the ledger" : "Posted";
  if (flags & tj::flags::paid) state += ", paid";
  if (flags & tj::flags::exported) state += ", exported";
  return state;
}

void show_head(int db, const record_buffer* journal) {
  const record_ptr document(rcred(db, occ_value(journal, tj::value::document, 1)));
  const mlDMA name = occ_value(journal, tj::value::name, 1);
  const std::string title = kind_of(journal) + (' ' + text_in(document.get(), 1));
  labelled("DO").put(title);
  labelled("DT").put_day(day_in(journal, tj::fixed::date));
  labelled("NM").put_linked(text_in(read_of(db, T_NAME, name).get(), name::text::name), name);
  labelled("ST").put(state_of(journal));
  set_caption(("Journal of " + title).c_str());
}

void show_lines(int db, const record_buffer* journal) {
  const column amounts(journal, tj::text::amount);
  const field account = labelled("AC"), title = labelled("AN"), debit = labelled("DR"),
              credit = labelled("CR");
  amount debits = 0, credits = 0;
  for (int line = 1; line <= amounts.lines(); ++line) {
    composite_account posted;
    char text[longest_account_text + 1];
    account.put(trnaccount(journal, line, &posted, text, sizeof text), line);
    account.put_parts(posted, line);
    title.put(text_in(read_of(db, T_GL, posted.account).get(), gl::text::name), line);
    const amount sum = amounts.number(line);
    (sum < 0 ? credit : debit).put_number(std::abs(sum), line);
    (sum < 0 ? credits : debits) += std::abs(sum);
  }
  labelled("TD").put_number(debits);
  labelled("TC").put_number(credits);
}

int ini() {
  PWS* task = current_pws();
  const record_ptr journal(rcred(task->task_database, task->handover.exchange(0)));
  if (!belongs_to(journal.get(), T_TJ)) return 0;
  show_head(task->task_database, journal.get());
  show_lines(task->task_database, journal.get());
  return 0;
}

constexpr module_export exports[] = {{1, "ini", ini}};
constexpr module_label labels[] = {{"DO"}, {"DT"}, {"NM"}, {"ST"}, {"AC", composite_account::parts - 1},
                                   {"AN"}, {"DR"}, {"CR"}, {"TD"}, {"TC"}};
constexpr module_table table{"tj", exports, std::size(exports), labels, std::size(labels)};

}

extern "C" [[gnu::visibility("default")]] const module_table* module_exports() { return &table; }
