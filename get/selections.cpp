// The fields on which reports ask for names, accounts, jobs and items.
#include "selections.h"

#include "bookkit/bookkit.h"
#include "dataset/dataset.h"
#include "jobs.h"
#include "seedstock/picking.h"

using namespace get;

namespace {

template <int kind>
mlDMA find_name() {
  return getnam(look_up::empty_ok, kind);
}

mlDMA find_account() { return getgl(look_up::empty_ok, nullptr); }

mlDMA find_item() {
  if (!seed_mode()) return getinv(look_up::empty_ok, nullptr, nullptr, nullptr, nullptr, nullptr);
  seed_choice variety;
  return pick_seed_item({}, variety);
}

mlDMA find_job_alone() {
  std::string text = current_pws()->edit_text;
  return find_job(text, account_look_up::every_job);
}

// `show` tells what a text names, and leaves it.
constexpr struct {
  const char* screen;
  mlDMA (*find)();
  void (*show)();
} kinds[] = {{"AR", find_name<name_kind::customer>, showname},
             {"AP", find_name<name_kind::vendor>, showname},
             {"EMP", find_name<name_kind::employee>, showname_emp},
             {"NAME", find_name<name_kind::any>, showname},
             {"GL", find_account, showgl},
             {"JOB", find_job_alone, showjob},
             {"INVENTORY", find_item, showinv}};

}

// Nothing is refused: "(ALL)" asks for no record, and a report may read companies whose records aren't here.
void look_up_selection() {
  PWS* const task = current_pws();
  const std::vector<std::string> asked = split(task->request_text, ' ');
  const auto kind = std::ranges::find(kinds, asked.front(), [](const auto& k) { return k.screen; });
  const flag_scope prints_on_keys(task, flag::search_on_keys);  // F2 and F3, which browse elsewhere
  if (kind == std::end(kinds) || leaves_by_key(task)) return;
  if (star_typed(task, 0)) take_star(task);
  if (!is_selection_to_check(task)) return close_box_of_empty_field(task);

  const std::string typed = task->edit_text;
  const bool from_list = has_wildcard(typed), is_end_of_range = std::ranges::count(asked, "RANGE");
  const flag_scope no_question(task, flag::no_add_question), dormant(task, flag::dormant_ok);
  mlDMA found = 0;
  if (from_list || !is_end_of_range)
    found = kind->find();
  else
    kind->show();
  if (from_list && !found) return take_star_back(task);

  constexpr int code = 1, name = 2;  // of names and accounts
  const bool by_name = asked.size() > 1 && asked[1] == "NAME";
  const record_ptr r(found ? rcred(current_database(), found) : nullptr);
  const std::string text = r ? text_in(r, by_name ? name : code) : typed;
  set_edit_text(task, text);
  put_into_field(task, text);
  occ_put_value(0, task->curprompt, std::max<int>(task->curline, 1), found);
  end_look_up(task, true);
}
