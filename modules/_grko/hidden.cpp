/*
 * Opens an order screen in a child workspace, types into it by label with the task state that a
 * pressed Enter leaves behind, and files the result or drops it. The constructor moves the thread
 * into the child's workspace and the destructor closes the document there, so whatever runs
 * between them reaches that screen through current_order() and current_pws(). The exported
 * function at the end uses such a screen to read a stored order's totals.
 */
#include "hidden.h"

#include "bookkit/bookkit.h"
#include "key_codes.h"
#include "modules/document/typed.h"
#include "scriptcomp/bindings.h"
#include "task_flags.h"

hidden_order::hidden_order() {
  PWS* const program = current_pws();
  {
    const flag_scope unseen(program, flag::driven);
    screen(opened::by_name | opened::functions_only, 1, 0, "KO");
  }
  as.emplace(program->child_pws);
  // Works from left to right: current_order() is asked only once a task that hasn't ended and the
  // KO screen have been found.
  is_open = as->task && !as->task->has(flag::ended) && is_screen("KO") && current_order().screen;
  if (is_open) current_order().counts_at_home = true;
}

hidden_order::~hidden_order() {
  if (!as->task) return;
  if (is_open) {
    blank_document(current_order());
    close_document(&current_order());
  }
  as->task->raise(flag::closed);
}

bool hidden_order::show(mlDMA order, change how) {
  order_block& m = current_order();
  const record_ptr known(order ? rcred(m.database, order) : nullptr);
  if (!belongs_to(known.get(), T_SEED_ORDER) || !show_document(m, order)) return false;
  return how == change::no || document_edited(m);
}

void type_into(const char* module, const char* label, const std::string& text, const char* function,
               int line) {
  const field at = labelled(label);
  if (!at) return;
  PWS* const task = current_pws();
  // The old text has to be taken before at.put overwrites the field.
  text_copy_max(task->before_text, at.text(line).c_str(), sizeof task->before_text - 1);
  text_copy_max(task->edit_text, text.c_str(), sizeof task->edit_text - 1);
  task->curprompt = at.prompt;
  task->curline = static_cast<std::int16_t>(line);
  task->reqevent = field_event::enter;
  task->last_key = task->input.exit_key = key::enter;
  task->lower(flag::jump);
  task->raise(flag::changed);
  at.put(text, line);
  // Runs while the changed flag is still up, so that the function meets an edited field. Lowered
  // any earlier, the flag would make it look untouched.
  if (function) call_export(module, function, "");
  task->lower(flag::changed);
  mark_typed(at, line);
}

void hidden_order::type(const char* label, const std::string& text, const char* function, int line) const {
  if (labelled(label).text(line) != text) type_into("_grko", label, text, function, line);
}

bool hidden_order::file() const {
  order_block& m = current_order();
  if (!document_edited(m)) return false;
  m.stay_key = m.lines_to_come = true;
  return file_document(m);
}

// For reports: what a stored order comes to, in pounds, price of a pound, and money. 0: it can't be shown.
static int get_grko_total(std::uint64_t address, std::int64_t* pounds, std::int64_t* of_pound,
                          std::int64_t* total) {
  *pounds = *of_pound = *total = 0;
  hidden_order order;
  if (!order || !order.show(address, change::no)) return 0;
  // 1,250 becomes 1250 before it is read as a number.
  std::string weight = order.block().at.pounds.text();
  std::erase(weight, ',');
  *pounds = text_to_int64(weight.c_str());
  *of_pound = order.block().price_of_pound;
  *total = order.block().at.total.number();
  return 1;
}
[[maybe_unused]] static const bool bound = zex_bind("get_grko_total", get_grko_total);
