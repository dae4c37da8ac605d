// Look-ups in a company with 100,000 names and 50,000 items, and the stock of a long invoice.
#include <chrono>
#include <filesystem>
#include <thread>
#include "alerts/alerts.h"
#include "dataset/dataset.h"
#include "get/get.h"
#include "global_record.h"
#include "key_codes.h"
#include "keyin/key_queue.h"
#include "platform/main_thread.h"
#include "platform/windows.h"
#include "pws.h"
#include "record/record.h"
#include "slotio/items.h"
#include "station/tables.h"
#include "tables/inventory.h"
#include "tables/name.h"

static global_record& global = *get_global_record();
static double worst = 1e9;
constexpr int names = 100'000, items = 50'000, rounds = 60;

static double now_ms() {
  return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now().time_since_epoch())
      .count();
}

// What nineteen of twenty rounds keep to.
static void measure(const char* what, double goal, const std::function<double(int)>& round) {
  std::vector<double> times;
  for (int n = 0; n < rounds; ++n) times.push_back(round(n * 811 % items));
  std::ranges::sort(times);
  const double measured = times[rounds * 95 / 100];
  std::printf("%-52s %8.3f ms   goal %g   (median %.3f)\n", what, measured, goal, times[rounds / 2]);
  worst = std::min(worst, goal / std::max(measured, 1e-6));
}

static std::string word(unsigned n) {
  std::string text;
  for (n = n * 7919 % 1'000'003 + 1'000'003; n; n /= 80)
    text += {"BCDFGHKLMNPRSTVW"[n % 16], "AEIOU"[n / 16 % 5]};
  return text;
}

static std::vector<mlDMA> fill_company() {
  std::vector<mlDMA> made;
  for (int first = 0; first < names; first += 500)
    all_or_nothing(0, [&] {
      for (int n = first; n < first + 500; ++n) {
        record_buffer* r = rcalc(0, global.tables[T_NAME][company_slot].number);
        occ_put_text(r, name::text::code, 1, ("C" + std::to_string(n)).c_str());
        for (const int field : {name::text::name, name::text::search_names})
          occ_put_text(r, field, 1, (word(n) + " Farms").c_str());
        rcwrtd(0, r);
        if (n >= items) continue;
        r = rcalc(0, global.tables[T_ITEM][company_slot].number);
        occ_put_text(r, inventory::text::number, 1, ("I" + std::to_string(n)).c_str());
        occ_put_text(r, inventory::text::description, 1, (word(n) + " seed").c_str());
        occ_put_text(r, inventory::text::stock, 0,
                     "500000\xFF"
                     "700000\xFF"
                     "900000");
        occ_put_text(r, inventory::text::stock_cost, 0,
                     "10000\xFF"
                     "11000\xFF"
                     "12000");
        made.push_back(rcwrtd(0, r));
      }
      return true;
    });
  return made;
}

static mlDMA a_name() { return getnam(0, name_kind::any); }
static mlDMA an_item() {
  return getinv(item_look_up::price_breaks, nullptr, nullptr, nullptr, nullptr, nullptr);
}

static void type(const std::string& text) {
  PWS* task = current_pws();
  std::strcpy(task->edit_text, text.c_str());
  task->last_key = key::enter;
  task->reqevent = field_event::enter;
}

static double found(mlDMA (*look_up)(), const std::string& text) {
  type(text);
  const double begun = now_ms();
  if (!look_up()) std::printf("%s isn't found\n", text.c_str()), worst = 0;
  return now_ms() - begun;
}

// Until the list is painted and takes keys; or, `stopping`, from Esc until the field has the cursor again.
static double listed(mlDMA (*look_up)(), const std::string& text, bool stopping = false) {
  PWS* task = current_pws();
  type(text);
  double stands = 0;
  const double begun = now_ms();
  std::jthread user([&] {
    if (!wait_until(
            &task->open_flags, [&] { return task->has(flag::waiting_for_keys); }, 5000))
      worst = 0;
    stands = now_ms();
    put_key(task, {key::esc});
  });
  look_up();
  user.join();
  return stopping ? now_ms() - stands : stands - begun;
}

static double invoice_of_500_lines(const std::vector<mlDMA>& all, int first) {
  const double begun = now_ms();
  all_or_nothing(0, [&] {
    for (int line = 0; line < 500; ++line) {
      mlDMA item = all[(first + line * 97) % items], serial = 0, lot = 0, location = 0;
      amount quantity = -quantity_one, cost = 0;
      if (!invmod(0, &item, &serial, &lot, &location, &quantity, nullptr, nullptr, &cost, nullptr, nullptr,
                  0))
        worst = 0;
    }
    return true;
  });
  return now_ms() - begun;
}

int main() {
  put_log_into("/dev/null");
  const auto build = std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path();
  const std::string file = std::filesystem::temp_directory_path() / ("lookups" + std::to_string(clock_ms()));
  if (!start_main_thread(true) || !kelopen((build / "bin/QUORVALD.LIB").c_str()) ||
      !new_company(file.c_str(), "Large") || kelopen(file.c_str()) != company_slot)
    return 1;
  global.main_database = global.default_database = company_slot;
  keep_tables();
  const std::vector<mlDMA> all_items = fill_company();
  PWS* task = current_pws();
  task->work_record = rctmp();
  task->task_window = global.main_window = open_window({.width = 1024, .depth = 700}, {});
  task->curprompt = task->curline = 1;
  task->raise(flag::no_add_question);

  measure("a name by its ID, with its box", 20, [](int n) { return found(a_name, "c" + std::to_string(n)); });
  measure("a name by its first word", 20, [](int n) { return found(a_name, word(n)); });
  measure("an item by its number, with its box", 20,
          [](int n) { return found(an_item, "i" + std::to_string(n)); });
  measure("the list of names for a mistyped one", 20,
          [](int n) { return listed(a_name, word(n).substr(0, 4) + "XQXQ"); });
  measure("the list of all names", 20, [](int) { return listed(a_name, "*"); });
  measure("the list for a word that all names have", 20, [](int) { return listed(a_name, "farms"); });
  measure("the list of items for a mistyped one", 20,
          [](int n) { return listed(an_item, word(n).substr(0, 4) + "XQXQ"); });
  measure("the list of all items", 20, [](int) { return listed(an_item, "*"); });
  measure("the first rows of a search that begins with '?'", 20, [](int) { return listed(a_name, "?A?E"); });
  measure("Esc stops a list that still fills", 20, [](int) { return listed(a_name, "*", true); });
  measure("the stock of an invoice with 500 lines", 100,
          [&](int n) { return invoice_of_500_lines(all_items, n); });
  std::printf("worst %.2f\n", worst);
  disk_remove(file.c_str());
  std::fflush(stdout);
  std::_Exit(0);
}
