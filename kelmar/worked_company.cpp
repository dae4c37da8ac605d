/*
 * Fills a sample company by running this same program again on a script, so the work goes through
 * the ordinary program. Extended tax tables are first written beside the company file, then the
 * script is played in a child process, and last the user record it worked under is deleted. The
 * first step that fails ends the work, and its message is returned.
 */
#include "worked_company.h"

#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <optional>

#include "bookkit/bookkit.h"
#include "platform/code_page.h"
#include "platform/programs.h"
#include "record/record.h"
#include "tables/users.h"
#include "textops/textops.h"

namespace {

constexpr char worker[] = "OFFICE";

// The shipped tax tables end with their last year. What a sample company works in may be later.
bool add_tax_tables(const std::filesystem::path& from, const std::filesystem::path& to) {
  std::error_code failed;
  std::filesystem::create_directories(to, failed);
  char last[12];
  date_day_to_mmddyyyy(today(), last);
  // The year stands behind four digits of month and day: 03152031 gives 2032-12-31.
  const std::string end = std::to_string(std::atoi(last + 4) + 1) + "-12-31";
  for (const auto& entry : std::filesystem::directory_iterator(from, failed)) {
    if (entry.path().extension() != ".tax") continue;
    std::ifstream in(entry.path());
    std::ofstream out(to / entry.path().filename());
    for (std::string line; std::getline(in, line); out << line << '\n')
      if (line.starts_with("valid "))
        line = line.substr(0, line.rfind(' ') + 1) + end +
               "  ; in a sample company: each year has rates of its own";
  }
  return !failed;
}

struct setting_scope {
  setting_scope(const char* variable, const std::string& value) : name(variable) {
    if (const char* before = std::getenv(name)) kept = before;
    setenv(name, value.c_str(), 1);
  }
  ~setting_scope() { kept ? setenv(name, kept->c_str(), 1) : unsetenv(name); }
  setting_scope(const setting_scope&) = delete;
  const char* name;
  // Empty if the variable was not set at all, which is not the same as set to an empty text: the
  // destructor then unsets it.
  std::optional<std::string> kept;
};

// Unseen, and at a workstation of its own: the user's may have a cash drawer or a printer that is off.
int play(const std::string& script, const std::string& company) {
  const std::filesystem::path settings = std::filesystem::path(company).replace_extension(".settings");
  // The child inherits the environment, so both must be set before it starts; they are put back on
  // return.
  const setting_scope unseen("QT_QPA_PLATFORM", "offscreen"), own("XDG_CONFIG_HOME", settings);
  const int result = start_program_file("/proc/self/exe", {"--script", script, company}, true);
  std::error_code failed;
  std::filesystem::remove_all(settings, failed);
  return result;
}

bool forget_worker(const std::string& company) {
  const int db = kelopen(from_utf8(company).c_str());
  if (!db) return false;
  // A missing user record makes this false too, so add_work then reports a failure.
  const bool forgotten = all_or_nothing(db, [db] {
    const mlDMA user = index_cursor(db, users::table, users::index::name).is(worker).first();
    record_ptr r(rcredl(db, user));
    return r && rcdel(db, r);
  });
  // Closing comes first in the condition, so that the database is closed even when nothing was
  // deleted.
  return kelclose(db) && forgotten;
}

}

std::string add_work(const std::string& company, const std::string& texts) {
  const std::filesystem::path file = company;
  const std::filesystem::path taxes = std::filesystem::path(texts).parent_path() / "taxes";
  if (!add_tax_tables(taxes, std::filesystem::path(file).replace_extension(".taxes")))
    return "Its tax tables can't be written.";
  if (play(texts + "/work.script", company)) return "Its work can't be filed.";
  return forget_worker(company) ? "" : "The drive has failed.";
}
