/*
 * Keeps one statement per task, made when it is first asked for, and builds it from a form. A
 * caller gets the request through new_statement, fills it in and calls fin_1, which starts a fresh
 * statement around that request and runs the steps of build in order. Each step relies on what the
 * former ones left in the statement. If one fails, no lines remain.
 */
#include "fstmt1.h"
#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "batchrun/batchrun.h"
#include "bookkit/bookkit.h"
#include "dataset/dataset.h"
#include "exports.h"
#include "fstmt2/fstmt2.h"
#include "inside.h"
#include "keyin/keyin.h"
#include "screen/screen.h"
#include "task_blocks.h"

// A statement belongs to the task that has asked for it, and goes with it.
struct statement_block {
  statement* is;
};

// The block owns its statement. It isn't copied, since two blocks with the same pointer would
// delete it twice.
static const bool entered = enter_task_block<&PWS::statement_block>(
    task_block_order::statements, [] { make_task_block<&PWS::statement_block>(); },
    {.release = [](void* block) { delete static_cast<statement_block*>(block)->is; }, .copied = false});

statement& this_statement() {
  make_task_block<&PWS::statement_block>();
  statement*& is = current_pws()->statement_block->is;
  if (!is) is = new statement;
  return *is;
}

statement_request& new_statement() {
  forget_statement();
  return this_statement().asked;
}

statement_request& statement_asked() { return this_statement().asked; }

// The statement is assigned over, not replaced, so references from this_statement stay valid.
void forget_statement() {
  restore_company();
  this_statement() = statement();
  statement_done();
}

// "2,J,LEVEL 2 4": the 4 holds only when the statement is printed at level 2.
std::string letters_now(const std::string& letters) {
  constexpr int print_level = 6, word = 5;
  std::size_t at = letters.find("LEVEL");
  std::string now = letters.substr(0, at);
  // Text up to the next LEVEL belongs to this one. "2,J,LEVEL 2 4" starts with "2,J," and has the
  // clause " 2 4": at level 2 " 4" is added, else nothing.
  while (at != letters.npos) {
    const std::size_t next = letters.find("LEVEL", at + word);
    const std::string clause = letters.substr(at + word, next - at - word);
    // Without the limit, a clause that ends in its number would give npos, and substr would throw.
    const std::size_t number = std::min(clause.find_first_not_of(' '), clause.size()),
                      behind = std::min(clause.find_first_not_of("0123456789", number), clause.size());
    if (std::atoi(clause.c_str() + number) == num_text_to_short(occ_text(0, print_level, 1)))
      now += clause.substr(behind);
    at = next;
  }
  return now;
}

std::uint32_t line_flag(const std::string& letters) { return flags_from_text(letters_now(letters).c_str()); }

static void tell(const char* why, int column) {
  constexpr int row = 16;
  show_message(message::error | message::about_record, why, row, column, "", "");
  unhelp();
}

static bool build(statement& s) {
  const std::string options = s.text(form_text::options, 1);
  s.options = flags_from_text(options.c_str());
  s.by_name = options.find('&') != options.npos;
  s.cash_basis = options.find('%') != options.npos;
  // The longest of the three decides, as a line may lack the others.
  s.form_lines =
      std::max({occ_count(s.form.get(), form_text::accounts), occ_count(s.form.get(), form_text::description),
                occ_count(s.form.get(), form_text::account_flags)});
  if (!s.form_lines) {
    tell("This form defines no G/L accounts.", 18);
    return false;
  }
  if (!open_companies(s)) return false;
  read_accounts(s);
  if (!select_centres(s)) {
    tell("No Profit Centers Selected.", 21);
    return false;
  }
  build_lines(s);
  // Only a notice: the statement is built all the same.
  if (!s.stand_in.empty()) show_alert(alert::plain, with_backslashes(s.stand_in).c_str());
  arrange_lines(s);
  if (s.lines.empty()) {
    tell("No G/L Accounts Selected.", 22);
    return false;
  }
  set_up_columns(s);
  if (!sum_postings(s)) return false;
  apply_formulas(s);
  begin_rows(s);
  return true;
}

// Messages and the progress are drawn meanwhile, which the caller's hold of the drawing lock would keep off.
bool fin_1(int database, const record_buffer* form) {
  trace_scope trace(637);
  register_version("14.2(D)", "FSTMT1");
  // A copy, because the next assignment wipes the request along with all else.
  const statement_request asked = this_statement().asked;
  statement& s = this_statement() = statement();
  s.asked = asked;
  s.own_db = database > 0 ? database : current_database();
  if (!form) {
    constexpr int readable_ms = 200;
    show_status("Form record not found.");
    delay_ms(readable_ms);
    return false;
  }
  // The steps read the form through s.text, so the statement needs a record of its own.
  s.form.reset(rctmp());
  rccpy(form, s.form.get());
  reset_ctrlc();
  const dc_yield others_may_paint(current_pws()->dc_lock);
  if (build(s)) return true;
  // Lines of a half-built statement must not be handed out, and the steps may have left another
  // company's database selected.
  s.lines.clear();
  select_database(s.own_db);
  return false;
}
