// The screen of a document: its name, its pages, and the questions that all of them ask.
#include "alerts/alerts.h"
#include "alerts/choices.h"
#include "alerts/texts.h"
#include "bookkit.h"
#include "exports.h"
#include "global_record.h"
#include "key_codes.h"
#include "screen/mouse.h"
#include "screen/screen.h"
#include "slotio/slotio.h"
#include "textops/textops.h"

int screen_page(int page) {
  PWS* const task = current_pws();
  if (page && task->window_dc)  // the screen is up, and not only its start at work
    swap_page_3(page);
  else if (page)
    task->page_byte = static_cast<std::uint8_t>(page);
  return std::max<int>(task->page_byte, 1);
}

bool is_screen(const char* name) {
  return name && *name && !text_compare_nocase(current_pws()->screen_name, name);
}

// A link can stand in data that somebody has typed: it names a screen, and nothing else.
void do_link_command(const char* command) {
  std::string name(command, text_length(command));
  if (const int at = text_find_nocase(name.c_str(), "LINKID=")) {
    const std::size_t digits = name.find('=', at) + 1;
    name.erase(at - 1, name.find_first_not_of("0123456789", digits) - (at - 1));
  }
  constexpr char between[] = " ,;";
  name.erase(0, name.find_first_not_of(between));
  name.resize(name.find_last_not_of(between) + 1);
  if (!name.empty()) screen(opened::by_name, 1, 0, name.c_str());
}

// Enter and Esc quit.
static int ask_deed(const char* question, std::vector<named_choice> deeds, char* choice) {
  deeds.push_back({"Quit", 'Q'});
  const char chosen =
      ask_which(question, deeds, 0, 0, static_cast<int>(deeds.size()) - 1, message::loses_work);
  return *choice = chosen ? chosen : 'Q';
}

int ask_void_choice(char* choice) {
  return ask_deed("Void or delete this document?", {{"Void", 'V'}, {"Delete", 'D'}}, choice);
}
int ask_unvoid_choice(char* choice) {
  return ask_deed("Un-void or delete this document?", {{"Un-void", 'U'}, {"Delete", 'D'}}, choice);
}
int ask_delete_choice(char* choice) { return ask_deed("Delete this document?", {{"Delete", 'D'}}, choice); }

const char* ask_choice(const char* title, int row, int column, const char* first, int width, int count,
                       const char* keys, const char* more) {
  const std::string all = std::string(first) + '\xFF' + (more ? more : "");
  std::vector<named_choice> choices;
  const char* text = all.c_str();
  for (int n = 0; text && n < count && keys[n]; ++n, text = list_next(text)) {
    const int length = text_length(text);
    choices.push_back({std::string(text, width > 0 ? std::min(length, width) : length), keys[n]});
  }
  thread_local char chosen[2];
  *chosen = choices.empty() ? 0 : ask_which(title, choices, row, column);
  return chosen;
}

static int change_password() {
  change_supervisor_password();
  return 0;
}

// Words are free, and due at once. But "MET 30" was meant as days, "CSAH" is owed, and "2% 10TH,NET 30" loses
// the discount.
static int look_at_terms() {
  const PWS* const task = current_pws();
  terms_block terms;
  char description[100];
  terms_text(terms_mode::read, task->edit_text, &terms, description, sizeof description);
  const bool lacks_discount = terms.net_days && !terms.discount && std::strchr(terms.words, '%');
  const bool are_understood = (terms.net_days && !lacks_discount) || terms.flags || !*terms.words;
  if (are_understood || task->has(flag::driven)) return 0;
  const char* const meant = lacks_discount ? " gives no discount. That is typed as 2%10."
                            : std::strpbrk(terms.words, "0123456789")
                                ? " is due at once. Days are typed as NET 30."
                                : " is due at once. What is paid right away is CASH.";
  const std::string told = with_backslashes(description) + meant;
  const bool was_key = task->reqevent == field_event::special_key;
  // F10 brings the next record, and a message below the field would be gone.
  if (was_key && task->input.exit_key == key::f10)
    show_alert(alert::plain, told.c_str());
  else if (!was_key)
    show_prompt_message(message::error | message::about_record, 0, 0, told.c_str());
  return 0;
}

extern "C" const module_table* bookkit_exports() {
  static constexpr module_export exports[] = {{1, "change_supervisor_password", change_password},
                                              {2, "look_at_terms", look_at_terms}};
  static constexpr module_table table{"bookkit", exports, std::size(exports)};
  return &table;
}
