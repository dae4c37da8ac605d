/*
 * Carries out the commands that work on a company's file without a window: making one, checking it
 * and mending it. run_command looks the typed words up in a table, calls the function found there
 * and passes on its exit code. Checking and mending share examine, which takes the file first and
 * the books after it; giving up lost records ends in a mending run. A new company is built as a
 * draft, filled through company_slot and renamed last. Paths and texts inside the program are in
 * its own code page, so they are converted on the way in and out.
 */
#include "commands.h"

#include <filesystem>
#include <fstream>
#include <span>

#include "agrodata/agrodata.h"
#include "alerts/alerts.h"
#include "book_checks.h"
#include "bookkit/bookkit.h"
#include "cardpay/open_payments.h"
#include "dataset/dataset.h"
#include "fstmt2/fstmt2.h"
#include "get/get.h"
#include "global_record.h"
#include "jobcost/charges.h"
#include "kelmar/worked_company.h"
#include "payroll/labour.h"
#include "platform/code_page.h"
#include "platform/drives.h"
#include "postings/postings.h"
#include "record/check.h"
#include "record/keeping.h"
#include "record/record.h"
#include "reportgen/definition_file.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "scriptcomp/scriptcomp.h"
#include "shares/shares.h"
#include "station/sample_company.h"
#include "station/start.h"
#include "station/tables.h"
#include "textops/textops.h"
#include "wagelevy/wagelevy.h"

static void say(const char* text) { std::printf("%s\n", to_utf8(text).c_str()); }

static void say_messages() {
  for (const shown_text& shown : take_shown()) say(shown.text.c_str());
}

// Gives the database's number, or 0 after telling the user, so callers needn't print that again.
// The same path is put in the global record before kelopen runs. `file` is printed as it was
// typed, without conversion.
static int open_named(const char* file) {
  const std::string path = from_utf8(file);
  std::snprintf(get_global_record()->system_library_path, 260, "%s", path.c_str());
  const int db = kelopen(path.c_str());
  say_messages();
  if (!db) std::printf("%s can't be opened.\n", file);
  return db;
}

// What a company can be wrong in, each with what names its faults and what mends them. Both give the number
// of faults that remain.
using examination = int (*)(int db, const tell_fault&);
enum class of_family { any, standard, seed };
// The rows run from top to bottom. A row marked `any` runs for both trades: a seed company gets
// those and check_seed, any other company those and the `standard` rows. Faults of a row without
// `mend` are also counted in findings::by_hand.
static constexpr struct {
  examination check, mend;  // the second is null where only a person can mend
  of_family family;
} book_checks[] = {
    // clang-format off
    {check_ledger, mend_ledger, of_family::any},
    {check_stock, nullptr, of_family::standard},
    {check_invoices, nullptr, of_family::any},
    {check_payments, nullptr, of_family::any},
    {check_shares, mend_shares, of_family::standard},
    {check_card_payments, nullptr, of_family::any},
    {check_job_stock, nullptr, of_family::standard},
    {check_orders, nullptr, of_family::standard},
    {check_payroll, mend_payroll, of_family::any},
    {check_tickets, nullptr, of_family::any},
    {check_jobs, nullptr, of_family::standard},
    {check_seed, nullptr, of_family::seed},
    // clang-format on
};

// `all` includes the other two. With all = 7, by_hand = 2 and lost = 1, four faults are left that
// --mend can deal with.
struct findings {
  int all = 0, by_hand = 0;  // faults; those that only a person can mend
  int lost = 0;              // records that can't be read
};

// The books are read only when the file is sound, but for records that are lost: the books tell what goes
// with them, but don't follow them.
static findings examine(int db, bool mending) {
  findings found;
  found.all = (mending ? mend_database : check_database)(db, say, &found.lost);
  // Lost records alone don't stop a check: 2 faults of which 2 are lost go on to the books, 5 of
  // which 2 are lost end here. A mending run goes on in either case, as the file has just been
  // mended as far as it could be.
  if (found.all > found.lost && !mending) return found;
  // When mending, this is true for whatever is still wrong with the file, not for lost records
  // alone.
  const bool are_lost = found.all != 0;
  select_database(db);
  take_family(db, "");
  // Asked only now, because the database has to be selected and its family taken first. Whatever
  // isn't in seed mode counts as standard, the floral trade too.
  const of_family family = seed_mode() ? of_family::seed : of_family::standard;
  for (const auto& c : book_checks) {
    if (c.family != of_family::any && c.family != family) continue;
    // With faults left in the file the books are only checked, even in a mending run: otherwise
    // they would be changed to agree with records that are incomplete.
    const int faults = (mending && c.mend && !are_lost ? c.mend : c.check)(db, say);
    found.all += faults;
    if (!c.mend) found.by_hand += faults;
  }
  return found;
}

static void tell_lost(const findings& found, const char* file) {
  if (!found.lost) return;
  std::printf("%d %s lost. A copy of the company may still have what was there. ", found.lost,
              found.lost == 1 ? "record is" : "records are");
  std::printf("To go on without: kelmar --give-up %s\n", file);
}

// The exit code is 0 without faults, 1 with faults and 2 when the file can't be opened and its
// journal shows nothing either.
static int check(const char* file) {
  const int db = open_named(file);
  // A file that doesn't open may still have a journal that tells why. Faults found there count as
  // a result, 1, and not as a failure to look.
  if (!db) return check_journal(from_utf8(file).c_str(), say) ? 1 : 2;
  const findings found = examine(db, false);
  say_messages();
  if (found.by_hand)
    std::printf("%d faults that must be mended on the screens, where the documents are.\n", found.by_hand);
  if (const int others = found.all - found.by_hand - found.lost)
    std::printf("%d faults. To mend them: kelmar --mend %s\n", others, file);
  tell_lost(found, file);
  if (!found.all) say("No faults.");
  kelclose(db);
  return found.all != 0;
}

static int mend(const char* file) {
  const std::string path = from_utf8(file);
  int db = open_named(file);
  // The first look at the journal is silent and only decides whether there is something to mend.
  // If so, mend_journal tells what it does and gives the number of the opened database, with which
  // the run goes on as usual.
  if (!db && check_journal(path.c_str(), [](const char*) {})) db = mend_journal(path.c_str(), say);
  if (!db) return 2;
  findings found;
  // The function gives true even when faults remain, so that a partial success doesn't count as a
  // failed run. What remains is told through `found`.
  const bool kept = in_one_run([&] {
    found = examine(db, true);
    return true;
  });
  say_messages();
  say(found.all ? (std::to_string(found.all) + " faults remain.").c_str() : "No faults.");
  tell_lost(found, file);
  // The exit code is 0 only if the file closed well, the run was kept and no fault remains.
  return !kelclose(db) || !kept || found.all;
}

// Nothing given up, 0, is no failure: the advice is left out and the mending follows all the same.
// No value at all ends with 2. The exit code is otherwise that of mend, which opens the file anew.
static int give_up(const char* file) {
  const std::optional<int> given_up = give_up_lost_records(from_utf8(file).c_str(), say);
  say_messages();
  if (!given_up) return 2;
  if (*given_up)
    say("What documents among them have posted stays in the books. Before one is entered again, take that "
        "back with a journal entry.");
  return mend(file);
}

// Compiles the report only to see whether it can be compiled, and frees the result at once. The
// error text isn't shown, since a report that doesn't fit the company's trade is expected here.
static bool can_run(const std::string& report) {
  char error[300];
  zex_program* const program = zex_compile(report.c_str(), error, sizeof error - 1);
  zex_free(program);
  return program;
}

// The reports stand in its menu, and their files beside it, where the designer finds them. One that names
// data of another trade stays away.
static bool add_reports(const std::filesystem::path& from, const std::filesystem::path& to) {
  std::error_code failed;
  // A missing source folder means that there is nothing to add, which is a success. add_files and
  // add_agronomy_data keep the same rule.
  if (!std::filesystem::exists(from)) return true;
  for (const auto& entry : std::filesystem::directory_iterator(from, failed)) {
    const std::filesystem::path copy = to / entry.path().filename();
    std::string text;
    if (!read_program_file(from_utf8(entry.path().c_str()).c_str(), &text)) return false;
    if (!can_run(text)) continue;
    // A file that is there already stays as it is and sets no error. The text stored in the
    // company below is the one read from the source.
    std::filesystem::copy_file(entry.path(), copy, std::filesystem::copy_options::skip_existing, failed);
    share_with_group(copy);
    const std::string name = from_utf8(copy.stem().c_str()), file = from_utf8(copy.c_str());
    if (failed || !store_program(company_slot, name.c_str(), file.c_str(), text) ||
        !put_program_caption(company_slot, name.c_str(), heading_of(text).title.c_str()))
      return false;
  }
  // If the folder can't be listed, the loop runs over nothing and only `failed` tells of it.
  return !failed;
}

// Pictures and price tables lie beside the company, too.
static bool add_files(const std::filesystem::path& from, const std::filesystem::path& to) {
  std::error_code failed;
  if (!std::filesystem::exists(from)) return true;
  using how = std::filesystem::copy_options;
  std::filesystem::copy(from, to, how::recursive | how::skip_existing, failed);
  // The setting names the company's own folder, into which the files were copied. It is written
  // only when there was something to copy.
  return !failed && put_setting(company_slot, "PHOTO FOLDER", from_utf8(to.c_str()).c_str());
}

// With the days that it counts from today, "today+30", as dates.
static std::string with_dates(const std::string& text) {
  constexpr std::string_view word = "today";
  std::string dated;
  for (std::size_t at = 0; at < text.size();) {
    // Without a further "today" find gives npos, the largest value, and min turns it into the end
    // of the text: the rest is copied and the loop ends.
    const std::size_t found = std::min(text.find(word, at), text.size());
    dated += text.substr(at, found - at);
    if (found == text.size()) break;
    char* end;
    // The sign belongs to the number: "today+30" gives 30, "today-7" gives -7. In "today,12" the
    // comma stops it, which gives 0 and leaves `end` right behind the word, so that the comma is
    // copied next.
    const long days = std::strtol(text.c_str() + found + word.size(), &end, 10);
    char date[12];
    date_day_to_mmddyyyy(static_cast<std::uint16_t>(today() + days), date);
    const std::string digits = date;
    // From MMDDYYYY to the order of ISO dates: "03152024" becomes "2024-03-15".
    dated += digits.substr(4) + "-" + digits.substr(0, 2) + "-" + digits.substr(2, 2);
    at = end - text.c_str();
  }
  return dated;
}

static bool add_agronomy_data(const std::filesystem::path& from, const std::filesystem::path& to) {
  std::error_code failed;
  if (!std::filesystem::exists(from)) return true;
  std::filesystem::create_directories(to, failed);
  for (const auto& entry : std::filesystem::directory_iterator(from, failed)) {
    if (entry.path().extension() != ".csv") continue;
    std::ifstream in(entry.path());
    const std::string text(std::istreambuf_iterator<char>(in), {});
    // The stream is a temporary, so the file is written out and closed at the end of this
    // statement, before the import reads it.
    std::ofstream(to / entry.path().filename()) << with_dates(text);
  }
  // The import reads the dated copies, not the source. Joining an empty name gives the folder's
  // path a separator at its end.
  return !failed && import_agrodata(company_slot, from_utf8((to / "").c_str()));
}

// Gives an empty string for success, else the sentence to show, as fill does. The first fault ends
// it, and the later steps are not tried.
static std::string add_sample(const std::string& texts, const std::filesystem::path& folder, bool worked) {
  const std::string fault = fill_company(texts, worked);
  if (!fault.empty()) return fault;
  if (!fill_tax_years(company_slot, today())) return "The payroll tax tables can't be written.";
  if (!add_files(texts + "/files", folder)) return "What lies beside it can't be copied.";
  return add_agronomy_data(texts + "/agro", folder / "agro") ? "" : "Its agronomy data can't be imported.";
}

// Each company has the usual reports: what payroll owes to the agencies is in one. `sample`: the folder of
// the texts, beside that of the programs; null: the company has accounts, and is empty otherwise.
static std::string fill(const std::string& path, const char* sample, bool worked) {
  const std::string programs = program_folder();
  // The functions called from here address the company by company_slot, so a file that opened
  // under another number is refused.
  if (kelopen(path.c_str()) != company_slot || !take_family(company_slot, from_utf8(programs)))
    return "It can't be opened.";
  get_global_record()->main_database = get_global_record()->default_database = company_slot;
  keep_tables();
  const std::filesystem::path folder = std::filesystem::path(host_path(path.c_str())).parent_path();
  std::string fault = sample ? add_sample(programs + "../" + sample, folder, worked)
                             : fill_company(programs + "../company/new");
  if (fault.empty() && !add_reports(programs + "../company/reports", folder))
    fault = "Its reports can't be copied.";
  const bool kept = kelclose(company_slot);
  // The file is closed whatever happened before. An earlier fault is told rather than a failure to
  // close.
  return kept || !fault.empty() ? fault : "The drive has failed.";
}

// What a screen would make when it first opens, and wait while another station holds the books: one-of-a-kind
// records are made by whoever reads them.
static bool make_first_records(int db) {
  constexpr int last = 127;
  return all_or_nothing(db, [db] {
    for (int n = 1; n <= last; ++n)
      if (!record_ptr(rcone(db, n))) return false;
    return store_color_schemes(db) && add_standard_forms(db);
  });
}

// It gets its name when it is whole.
static int make_company(const char* folder, const char* family, const char* sample, bool worked = false) {
  std::filesystem::path place = std::filesystem::absolute(folder).lexically_normal();
  // "shop/" has an empty file name after its slash. Its parent path is "shop", which gives the
  // company its name.
  if (!place.has_filename()) place = place.parent_path();
  const std::string file = place / "company.dat", draft = place / "company.new", name = place.filename();
  std::error_code failed;
  // True only if the folder was made just now: one that was there keeps its access rights.
  if (std::filesystem::create_directories(place, failed)) share_with_group(place);
  if (failed) {
    std::printf("%s: %s\n", folder, failed.message().c_str());
    return 1;
  }
  if (std::filesystem::exists(file)) {
    std::printf("%s is there already.\n", file.c_str());
    return 1;
  }
  const std::string path = from_utf8(draft.c_str());
  bool made = kelopen(from_utf8(program_folder() + "QUORVALD.LIB").c_str()) &&
              new_company(path.c_str(), from_utf8(name.c_str()).c_str(), family);
  // When the library didn't open or the draft wasn't made, db is 0 and the block is skipped.
  if (const int db = made ? kelopen(path.c_str()) : 0) {
    made = make_first_records(db);
    // kelclose stands first so that the draft is closed even when its first records failed.
    made = kelclose(db) && made;
  }
  std::string fault;
  if (made) in_one_run([&] { return (fault = fill(path, sample, worked)).empty(); });
  say_messages();
  if (!fault.empty()) std::printf("%s\n", fault.c_str());
  // company.dat appears only with this step, so whoever finds that name finds a finished company.
  // After a failure the draft is removed, but files already copied beside it stay.
  made = made && fault.empty() && disk_rename(path.c_str(), from_utf8(file.c_str()).c_str());
  if (!made) std::filesystem::remove(draft, failed);
  std::printf(made ? "%s is ready.\n" : "%s can't be made.\n", file.c_str());
  return !made;
}

// The word behind the folder, and the texts from which such a company is made.
struct company_kind {
  const char *word, *family, *texts, *what;
};
// The first kind of a table must have the empty word: it is taken when nothing is typed behind the
// folder, and the help text leaves it out of its list.
static constexpr company_kind firms[] = {
    {"", "", "", "of any trade"},
    {"seed", "seed", "", "of the seed trade: varieties, lots, growers"},
    {"floral", "floral", "", "of the floral trade: boxes, nurseries"},
};
static constexpr company_kind samples[] = {
    {"", "", "company", "a dealer in farm and garden supplies"},
    {"seed", "seed", "seed_company", "a seed company, with varieties and lots"},
    {"marketer", "floral", "marketer_company", "a floral marketer, who sells by the box what nurseries grow"},
    {"nursery", "floral", "nursery_company", "one of those nurseries"},
};

static int make_new_company(const char* folder, const company_kind& kind) {
  return make_company(folder, kind.family, nullptr);
}
static int make_sample_company(const char* folder, const company_kind& kind) {
  return make_company(folder, kind.family, kind.texts);
}
static int make_worked_company(const char* folder, const company_kind& kind) {
  if (const int result = make_company(folder, kind.family, kind.texts, true)) return result;
  std::printf("Its people are filing the work of three months...\n");
  // The work takes a while, and buffered output would otherwise show this line only afterwards.
  std::fflush(stdout);
  const std::string fault =
      add_work(std::string(folder) + "/company.dat", program_folder() + "../" + kind.texts);
  if (!fault.empty()) std::printf("%s\n", fault.c_str());
  // A fault here gives 1, but company.dat stays, since it was finished before the work began.
  return !fault.empty();
}

static int check_file(const char* file, const company_kind&) { return check(file); }
static int mend_file(const char* file, const company_kind&) { return mend(file); }
static int give_up_file(const char* file, const company_kind&) { return give_up(file); }

static constexpr struct {
  const char *word, *argument, *what;
  int (*run)(const char* argument, const company_kind&);
  // Commands that name no kinds get the first of `firms` alone. Its empty word matches when only
  // the file is given, and a further word is refused.
  std::span<const company_kind> kinds = {firms, 1};
} commands[] = {
    {"--new-company", "FOLDER", "makes a company there that has only accounts: company.dat", make_new_company,
     firms},
    {"--sample-company", "FOLDER", "one with accounts, names and goods to try things on", make_sample_company,
     samples},
    {"--worked-company", "FOLDER", "the same after three months of ordinary work, as ./run makes it",
     make_worked_company, samples},
    {"--check", "FILE", "reads a whole database and names what is wrong with it or its books", check_file},
    {"--mend", "FILE",
     "builds damaged indexes, chains, free space and balances anew; records are never dropped", mend_file},
    {"--give-up", "FILE", "mends it without the records that can't be read, after keeping a copy",
     give_up_file},
};

// Flushes, because a message about waiting is of no use once the wait is over.
static void say_at_once(const char* text) {
  say(text);
  std::fflush(stdout);
}

// -1 means that the words are no command of this kind and the caller goes on. Any other word with
// a leading "-" that isn't in the table, or a wrong number of words, prints the help and gives 2.
int run_command(int count, char** words) {
  if (count < 2 || words[1][0] != '-') return -1;
  tell_waiting = say_at_once;
  // "--sample-company shop seed" has a count of 4 with the program's name, and "seed" picks the
  // second sample. With a count of 3 the word is empty and picks the first kind; an empty word
  // that was really typed matches nothing.
  const char* word = count == 4 ? words[3] : "";
  for (const auto& c : commands)
    for (const company_kind& kind : c.kinds)
      if ((count == 3 || *word) && !std::strcmp(words[1], c.word) && !std::strcmp(word, kind.word))
        return c.run(words[2], kind);
  std::printf("kelmar [COMPANY]  opens the main window\n");
  std::printf("kelmar --script FILE [COMPANY]  plays a session and checks it\n");
  for (const auto& c : commands) {
    std::printf("kelmar %s %s  %s\n", c.word, c.argument, c.what);
    for (const company_kind& kind : c.kinds.subspan(1))
      std::printf("    %s %s  %s\n", c.argument, kind.word, kind.what);
  }
  return 2;
}
