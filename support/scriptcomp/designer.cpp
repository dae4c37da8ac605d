// The compiler as the report designer uses it: statement by statement, to learn what type each has.
#include "alerts/alerts.h"
#include "compiler.h"
#include "dataset/dataset.h"
#include "global_record.h"
#include "pws.h"
#include "scripttypes/scripttypes.h"
#include "textops/textops.h"

// Each designer has a thread.
namespace {
// What earlier statements on this thread have declared. script_compile works on a copy of it,
// script_names sets it aside for a while, and script_release empties it.
thread_local scope declared{.replaces = true};
// Counts the script_trial objects alive, so trials may nest; above 0, script_compile shows why a
// statement failed.
thread_local int trials = 0;
}

script_trial::script_trial() { ++trials; }
script_trial::~script_trial() { --trials; }

struct script_names::kept {
  scope names;
};
// The destructor puts the old names back, so these objects must end on the thread that made them,
// the last one first.
script_names::script_names() : before(new kept{std::move(declared)}) { script_release(); }
script_names::~script_names() { declared = std::move(before->names); }

int script_compile(int database, const char* statement) {
  scope names = declared;
  try {
    zex_program program;
    compiler c{program, names, read_tokens({statement, static_cast<std::size_t>(text_length(statement))}),
               database};
    // Must be asked while the compiler still stands at the beginning of the statement.
    const bool declares = c.at_declaration();
    compile_statement(c);
    note_last_type(static_cast<std::uint16_t>(c.last_type), static_cast<std::uint16_t>(c.last_size));
    // A compile_error skips this, so a failed declaration leaves the thread's names as they were.
    if (declares) declared = std::move(names);
    return 1;
  } catch (const compile_error& e) {
    note_last_type(0, 0);
    if (trials) show_message(message::error, e.cause.c_str(), 0, 0, nullptr, nullptr);
    return 0;
  }
}

void script_release() { declared = {.replaces = true}; }

// 0, or the line at which it fails.
static int store_file(std::string path) {
  if (in_capitals(path).ends_with("/D")) path.resize(path.size() - 2);  // all programs know their lines
  std::string text;
  if (!read_program_file(path.c_str(), &text)) {
    show_alert(alert::warning, ("Program not found: " + path).c_str());
    return 1;
  }
  char error[300];
  zex_program* const program = zex_compile(text.c_str(), error, sizeof error - 1);
  if (!program) {
    // The line number is read from behind the first blank of the message. It is at least 1, since
    // 0 would tell script_reset that all went well.
    const int line = std::max(num_text_to_short(std::strchr(error, ' ')), 1);
    const std::vector<std::string> lines = lines_of(text);
    const std::string shown = line <= static_cast<int>(lines.size()) ? "\r" + lines[line - 1] : "";
    show_alert(alert::warning, ("Program " + path + ", " + error + shown).c_str());
    return line;
  }
  // Compiling was only a check: what gets stored is the text.
  zex_free(program);
  std::string name = path.substr(path.find_last_of("\\/") + 1);
  name.resize(name.rfind('.'));
  return !store_program(current_database(), name.c_str(), path.c_str(), text);
}

void script_reset(int what) {
  script_release();
  if (what != 1) return;
  if (const int line = store_file(current_pws()->request_text)) get_global_record()->run_word = line;
}

// "$INVOICE UNIT PRICE OF LINES" is split into INVOICE, UNIT PRICE and LINES. The last " OF "
// counts, and without a word between the first one and it the answer is 0.
int script_item_number(int database, const char* reference) {
  std::string words = in_capitals({reference, static_cast<std::size_t>(text_length(reference))});
  std::erase(words, '$');
  words = trimmed(words);
  const std::size_t blank = words.find(' '), of = words.rfind(" OF ");
  if (of == std::string::npos || blank >= of) return 0;
  return find_item(database, words.substr(0, blank), trimmed(words.substr(blank, of - blank)),
                   trimmed(words.substr(of + 4)));
}
