// What a clerk waits for when he works with documents, from the key to a painted screen that takes the next
// one: filing, loading a long one, leaving a field of its last line, the list among 100,000 others. Then how
// many documents one station files in a second, and four at once.
//
// Each kind of document is a row of `kinds`. The company lies in memory: the wait for the disk is left out.
#include <future>
#include "alerts/alerts.h"
#include "figures.h"
#include "get/stock_entries.h"
#include "postings/postings.h"
#include "tables/gl.h"
#include "tables/jn.h"
#include "tables/job.h"
#include "tables/ko.h"
#include "tests/fixtures/large_company.h"

namespace {

struct document_kind {
  const char *name, *screen;
  const char* number;                 // labels: the document's number,
  const char* quantity;               // and the column that begins a line
  std::vector<const char*> head;      // typed from the field where a new one begins, each with Enter
  std::vector<const char*> line;      // likewise, from the column on
  const char* edited;                 // a column that is changed on line 500
  std::vector<const char*> end = {};  // typed behind the lines
  const char* date = nullptr;         // that every copy has to be given
  int slack = 1;                      // so many times the usual time to be filed and loaded
};
const document_kind kinds[] = {
    {"invoice", "NV", "NV", "QO", {"CASH", ""}, {"1", "MULCH"}, "QO"},
    {"order", "KO", "KO", "QO", {"CASH"}, {"1", "MULCH"}, "QO", {}, "SD"},
    {"quotation", "QUOTE", "QN", "QO", {"CASH"}, {"1", "MULCH"}, "QO"},
    {"purchase order", "BQ", "BQ", "QO", {"IRONWOOD"}, {"1", "MULCH"}, "QO"},
    {"purchase invoice", "VB", "VB", "QO", {"IRONWOOD", ""}, {"1", "MULCH"}, "QO"},
    {"journal entry", "JN", "NO", "AC", {}, {"6310", "1.00", "Fees"}, "DR", {"1010"}},
    {"receipt", "CR", "NO", "DS", {"BAKER"}, {"Paid ahead", "1.00"}, "AM"},
};

// Their units, lots and links take time of their own. Invoices come first: later they would add up the
// customer's open orders, hundreds of long ones.
const document_kind of_seed_firms[] = {
    {"seed invoice", "NV", "NV", "QO", {"LINDEN", ""}, {"1", "BRM40.B7"}, "QO", {}, nullptr, 2},
    {"seed order", "KO", "ON", "OQ", {"LINDEN", ""}, {"1", "BRM40"}, "OQ", {}, nullptr, 2},
    {"purchase order", "BQ", "BQ", "QO", {"BASIN"}, {"1", "BRM40"}, "QO", {}, nullptr, 2},
    {"purchase", "VB", "VB", "QO", {"BASIN", ""}, {"1", "BRM40.B7"}, "QO", {}, nullptr, 2},
    {"processing sheet", "PROCESS", "PN", "IF", {"8"}, {"BRM40.B7", "1"}, "QF", {}, nullptr, 2},
    {"blend sheet", "BLEND", "PN", "IF", {}, {"CLV12.C3", "1"}, "QF", {"", "PLOT1.P1", ""}, "DA", 2},
};

constexpr int rounds = 21;

void expect(bool right, const char* what) {
  if (!right) throw std::runtime_error(std::string("not so: ") + what);
}

std::string date_of_today() {
  char date[12] = "";
  return date_day_to_mmddyyyy(today(), date);
}

std::string several(const std::string& name) {
  return name.ends_with('y') ? name.substr(0, name.size() - 1) + "ies" : name + 's';
}

// The median: what else the machine does is no fault of ours.
void measure(const std::string& what, double goal, const std::function<void()>& before,
             const std::function<void()>& deed) {
  std::vector<double> times;
  for (int n = 0; n < rounds; ++n) {
    before();
    const double begun = now_ms();
    deed();
    times.push_back(now_ms() - begun);
  }
  std::ranges::sort(times);
  at_most(what, times[rounds / 2], "ms", goal);
}

// A new document with so many lines; gives its number.
std::string enter(large_company& clerk, const document_kind& kind, int lines) {
  for (const char* text : kind.head) clerk.enter(text);
  clerk.go(kind.quantity);
  for (int line = 1; line <= lines; ++line)
    for (const char* text : kind.line) clerk.enter(text);
  for (const char* text : kind.end) clerk.enter(text);
  return clerk.text_of(kind.number);
}

// Gives its number.
std::string measure_filing(large_company& clerk, const document_kind& kind, int lines, double goal,
                           const char* of_what = "") {
  const std::string number = enter(clerk, kind, lines);
  // The copy that stays on the screen is filed next.
  measure(
      kind.name + (" of " + std::to_string(lines)) + " lines" + of_what + " filed, and copied", goal,
      [&] {
        if (kind.date) {
          clerk.go(kind.date);
          clerk.enter("12312026");
        }
        answer_next("Y");
      },
      [&] { clerk.press("Alt+F10"); });
  expect(num_docno_to_long(clerk.text_of(kind.number).c_str()) == num_docno_to_long(number.c_str()) + rounds,
         "each copy is filed");
  clerk.press("F6");
  return number;
}

void measure_kind(large_company& clerk, const document_kind& kind) {
  const std::string name = kind.name;
  if (std::string(clerk.task->screen_name) != kind.screen) clerk.open(kind.screen);
  measure_filing(clerk, kind, 20, 2 * kind.slack);
  const std::string number = measure_filing(clerk, kind, 500, 30 * kind.slack);
  measure(
      name + " of 500 lines loaded", 30 * kind.slack,
      [&] {
        clerk.press("F6");
        clerk.go(kind.number);
        clerk.type(number);
      },
      [&] { clerk.press("Return"); });
  expect(!clerk.text_of(kind.quantity, 500).empty(), "it is on the screen");
  measure(
      "a field left on its line 500", 16,
      [&] {
        clerk.go(kind.edited, 500);
        clerk.type("2");
      },
      [&] { clerk.press("Return"); });
  clerk.press("F10");
  const auto open_list = [&] { clerk.press("Shift+F3"); };
  open_list();
  measure(
      "the list of " + several(name) + " opened", 16,
      [&] {
        clerk.press("Esc");
        clerk.task->pick_list.flags &= ~pick_flag::still_valid;  // as after a filing
      },
      open_list);
  expect(!clerk.task->pick_list.rows.empty(), "the list is open");
  clerk.press("Esc");
}

// What has come in by 2,000 receipts, each at its own cost.
void receive_often(const char* item_number) {
  const mlDMA item = get::find_exact(T_ITEM, inventory::index::number, item_number);
  get::stock entries;
  for (int n = 1; n <= 2000; ++n) entries.push_back({10'000 + n, 100 * quantity_one, {}, item + n});
  all_or_nothing(0, [&] {
    record_ptr r(rcredl(0, item));
    get::put_stock(r.get(), entries);
    return rcwrtd(0, r) != 0;
  });
}

// Time tickets have no number, and an employee has one at a time: it is filed again and again. Each line
// costs a job something, which is three lines in the journal.
void measure_ticket(large_company& clerk, int lines, double goal) {
  const std::string name = "time ticket of " + std::to_string(lines) + " lines ", today = date_of_today(),
                    who = lines > 20 ? "GUS" : "WADE";
  clerk.open("TIMETICKET");
  for (const std::string& text : {who, today, today}) clerk.enter(text);
  for (int line = 1; line <= lines; ++line)
    for (const char* text : {"", line > 1 ? "" : "6010+SHED", "", "", ".01"}) clerk.enter(text);
  clerk.press("F10");
  const auto ask_for_it = [&] {
    clerk.press("F6");
    clerk.type(who);
  };
  measure(name + "loaded", goal, ask_for_it, [&] { clerk.press("Return"); });
  expect(clerk.text_of("UN", lines).ends_with('1'), "it is on the screen");
  measure(
      name + "filed again", goal,
      [&] {
        ask_for_it();
        clerk.press("Return");
        clerk.go("UN", lines);
        clerk.enter(clerk.text_of("UN", lines).ends_with('1') ? ".02" : ".01");
      },
      [&] { clerk.press("F10"); });
  expect(clerk.text_of("NM").empty(), "it is filed");
}

void add_job(const char* number) {
  record_ptr job(rcalc(0, get::table_number(T_JOB)));
  occ_put_text(job.get(), job::text::number, 1, number);
  rcwrtd(0, job);
}

// Stock that was taken for a job, as INVJOB stores it: each line costs 12.00, and is billed with 20.00.
mlDMA take_for_job(mlDMA job, int lines) {
  const mlDMA stock = get::find_exact(T_GL, gl::index::number, "1230"),
              progress = get::find_exact(T_GL, gl::index::number, "1250");
  record_ptr entry(rcalc(0, get::table_number(T_JN)));
  static int made = 0;
  occ_put_text(entry.get(), jn::text::number, 1, ("S" + std::to_string(++made)).c_str());
  for (int line = 1; line <= lines; ++line) {
    put_number_in(entry.get(), jn::text::quantity, line, -quantity_one);
    put_number_in(entry.get(), jn::text::line_posting, line, line);
    put_number_in(entry.get(), jn::text::job_amount, line, 20'00);
    occ_put_text2(entry.get(), jn::text::description, line, "Rake");
  }
  put_fixed_int(entry.get(), jn::fixed::flags, jn::flags::for_job);
  const mlDMA address = rcwrt(0, entry.get());
  std::vector<posting_line> postings(lines, {-12'00, stock, {}, job});
  postings.push_back({lines * 12'00, progress, {}, job});
  postings.push_back({0, end_of_postings});
  const posting_block block{.document = address,
                            .kind = tj::flags::normal,
                            .day = today(),
                            .source = tj::kind::entry,
                            .lines = postings.data()};
  occ_put_value(entry.get(), jn::value::journal, 1, tj_create(0, get::table_number(T_TJ), &block));
  return rcwrtd(0, entry);
}

void charge_job(const char* number, int documents, int lines) {
  const mlDMA address = get::find_exact(T_JOB, job::index::number, number);
  std::vector<mlDMA> entries;
  for (int n = 1; n <= documents; ++n) entries.push_back(take_for_job(address, lines));
  record_ptr job(rcredl(0, address));
  occ_put_value(job.get(), job::value::owner, 1, get::find_exact(T_NAME, name::index::code, "BAKER"));
  int n = occ_count_values(job.get(), job::value::entries);
  for (const mlDMA entry : entries) occ_put_value(job.get(), job::value::entries, ++n, entry);
  rcwrtd(0, job);
}

void measure_jobs(large_company& clerk) {
  const auto ask_for = [&](const char* number) {
    clerk.press("F6");
    clerk.type(number);
  };
  add_job("LARGE");
  charge_job("LARGE", 1000, 1);
  clerk.open("JOB");
  measure(
      "job with 1,000 documents loaded", 50, [&] { ask_for("LARGE"); }, [&] { clerk.press("Return"); });
  expect(clerk.text_of("JNC", 1000) == "1200", "it is on the screen");
  PWS* const job_screen = clerk.task;
  std::vector<double> times;
  for (int n = 0; n < 5; ++n) {
    const std::string number = "BILL" + std::to_string(n);
    add_job(number.c_str());
    charge_job(number.c_str(), 24, 20);
    charge_job(number.c_str(), 1, 19);
    ask_for(number.c_str());
    clerk.press("Return");
    clerk.press("Page_Up");
    clerk.go("SA");
    clerk.type(" ");
    answer_next("");
    const double begun = now_ms();
    clerk.press("F7");
    times.push_back(now_ms() - begun);
    expect(get::find_exact(T_JOB, job::index::number, number) &&
               occ_count_values(get::read(T_JOB, get::find_exact(T_JOB, job::index::number, number)).get(),
                                job::value::invoices) == 1,
           "it is billed");
    clerk.await([&] { return (clerk.task = front_task()) != job_screen && waits_for_keys(clerk.task); });
    send_key(clerk.task->task_window, "F9");
    clerk.await([&] { return front_task() == job_screen; });
    clerk.task = job_screen;
    clerk.go("NU");
  }
  std::ranges::sort(times);
  at_most("499 lines of a job billed", times[times.size() / 2], "ms", 50);
}

// What many customers wait for: 5,000 orders, all of them open.
void order_often(const char* item_number) {
  const mlDMA item = get::find_exact(T_ITEM, inventory::index::number, item_number),
              customer = get::find_exact(T_NAME, name::index::code, "BAKER");
  all_or_nothing(0, [&] {
    record_ptr goods(rcredl(0, item));
    for (int n = 1; n <= 5000; ++n) {
      record_ptr r(rcalc(0, get::table_number(T_ORDER)));
      occ_put_text(r.get(), ko::text::number, 1, ("W" + std::to_string(n)).c_str());
      for (const int quantity : {ko::text::ordered, ko::text::open}) occ_put_text(r.get(), quantity, 1, "1");
      occ_put_value(r.get(), ko::value::customer, 1, customer);
      occ_put_value(r.get(), ko::value::item, 1, item);
      occ_put_value(goods.get(), inventory::value::orders, n, rcwrtd(0, r));
    }
    return rcwrtd(0, goods) != 0;
  });
}

// The item that is typed shows what is on hand, and what of that isn't ordered.
void measure_wanted_item(large_company& clerk, const document_kind& kind) {
  const char* item = kind.line.back();
  clerk.open(kind.screen);
  clerk.enter(kind.head[0]);
  measure(
      kind.name + std::string(": an item typed that 5,000 orders wait for"), 16,
      [&] {
        clerk.go(kind.quantity);
        clerk.enter("1");
        clerk.type(item);
      },
      [&] { clerk.press("Return"); });
  answer_next("Y");
  clerk.press("F6");
}

// Copies of a document of 20 lines, filed one after the other. The books take one at a time, so stations gain
// by what they do before that.
double filed_per_second(const sample_company& company, const document_kind& kind, int stations) {
  const auto seconds = [&](int copies) {
    std::string steps =
        "pass Copy this record | Y\npass has been used\nopen " + std::string(kind.screen) + "\n";
    for (const char* text : kind.head) steps += "enter " + std::string(text) + "\n";
    steps += "go " + std::string(kind.quantity) + "\n";
    for (int line = 0; line < 20; ++line)
      for (const char* text : kind.line) steps += "enter " + std::string(text) + "\n";
    for (const char* text : kind.end) steps += "enter " + std::string(text) + "\n";
    const std::string dated = kind.date ? "go " + std::string(kind.date) + "\nenter 12312026\n" : "";
    for (int n = 0; n < copies; ++n) steps += dated + "press Alt+F10\n";
    const double begun = now_ms();
    std::vector<std::future<std::string>> plays;
    for (int n = 0; n < stations; ++n)
      plays.push_back(std::async(std::launch::async, [&] { return company.play(steps + "press F6\n"); }));
    for (auto& play : plays)
      if (const std::string said = play.get(); !said.empty()) throw std::runtime_error(said);
    return (now_ms() - begun) / 1000;
  };
  constexpr int copies = 500;
  const double to_start = seconds(0);
  return stations * copies / (seconds(copies) - to_start);
}
}

// `documents seed`: those of a seed firm. A station has only one company.
int main(int count, char** arguments) {
  if (!access("/dev/shm", W_OK)) setenv("TMPDIR", "/dev/shm", 1);
  put_log_into("/dev/null");
  const bool of_seed = count > 1 && arguments[1] == std::string("seed");
  large_company clerk(of_seed ? "seed" : "");
  if (of_seed) {
    for (const document_kind& kind : of_seed_firms) measure_kind(clerk, kind);
    print_worst();
    return 0;
  }
  for (const document_kind& kind : kinds) measure_kind(clerk, kind);
  add_job("SHED");
  measure_ticket(clerk, 20, 2);
  measure_ticket(clerk, 500, 30);
  measure_jobs(clerk);
  for (const document_kind& kind : kinds)
    if (std::string(kind.line.back()) == "MULCH") {
      clerk.open(kind.screen);
      receive_often("MULCH");
      measure_filing(clerk, kind, 20, 2, " of a crowded item");
    }
  order_often("MULCH");
  for (const char* screen : {"NV", "KO"}) {
    const document_kind& kind = *std::ranges::find(kinds, std::string(screen), &document_kind::screen);
    measure_wanted_item(clerk, kind);
    measure_filing(clerk, kind, 20, 2, " of a wanted item");
  }
  for (const document_kind& kind : kinds) {
    const double one = filed_per_second(clerk, kind, 1), four = filed_per_second(clerk, kind, 4);
    std::printf("%s a second: one station %.0f, four %.0f\n", several(kind.name).c_str(), one, four);
  }
  print_worst();
}
