// Look-ups and lists in a company with 100,000 customers, items and invoices, and the stock of a long
// invoice.
#include <thread>
#include "figures.h"
#include "keyin/key_queue.h"
#include "tests/fixtures/large_company.h"

// The first half drives the invoice screen by keys, through the clerk, and times its lists. The
// second leaves the screen out: main readies the current task by hand, and found, listed and
// invoice_of_500_lines call the look-ups and the stock directly. Both halves hand their rounds to
// measure, which gives each a record number and compares the result with a goal. A look-up that
// fails doesn't stop the run but sets the worst figure to 0.
constexpr int items = large_company::records, rounds = 40;
constexpr auto word = large_company::word;
constexpr auto number = large_company::number;

// What nineteen of twenty rounds keep to.
static void measure(const char* what, double goal, const std::function<double(int)>& round) {
  std::vector<double> times;
  // The step of 811 keeps the rounds far apart, from 0 to 31,629, so that none looks up the record
  // of the one before.
  for (int n = 0; n < rounds; ++n) times.push_back(round(n * 811 % items));
  std::ranges::sort(times);
  // Of 40 sorted times this is index 38, so just the slowest one may lie above it.
  at_most(what, times[rounds * 95 / 100], "ms", goal);
}

static mlDMA a_name() { return getnam(0, name_kind::any); }
static mlDMA an_item() {
  return getinv(item_look_up::price_breaks, nullptr, nullptr, nullptr, nullptr, nullptr);
}

// The look-ups take no text: they find it in the task, together with the key that ended it.
static void type(const std::string& text) {
  PWS* task = current_pws();
  std::strcpy(task->edit_text, text.c_str());
  task->last_key = key::enter;
  task->reqevent = field_event::enter;
}

static double found(mlDMA (*look_up)(), const std::string& text) {
  type(text);
  const double begun = now_ms();
  if (!look_up()) {
    std::printf("%s isn't found\n", text.c_str());
    worst = 0;
  }
  return now_ms() - begun;
}

// Until the list is painted and takes keys; or, `stopping`, from Esc until the field has the cursor again.
static double listed(mlDMA (*look_up)(), const std::string& text, bool stopping = false) {
  PWS* task = current_pws();
  type(text);
  double stands = 0;
  const double begun = now_ms();
  // look_up doesn't return until the list is left, so a second thread plays the user. If the list
  // never waits for keys, Esc is sent all the same, to let look_up come back.
  std::jthread user([&] {
    if (!wait_until(
            &task->open_flags, [&] { return task->has(flag::waiting_for_keys); }, 5000))
      worst = 0;
    stands = now_ms();
    put_key(task, {key::esc});
  });
  look_up();
  // Only after this may `stands` be read, as the other thread writes it. With begun at 100, stands
  // at 112 and the return at 115, opening took 12 ms and stopping 3.
  user.join();
  return stopping ? now_ms() - stands : stands - begun;
}

static double invoice_of_500_lines(const std::vector<mlDMA>& all, int first) {
  const double begun = now_ms();
  all_or_nothing(0, [&] {
    for (int line = 0; line < 500; ++line) {
      // 499 steps of 97 make 48,403, less than the number of items, so the 500 lines take 500
      // different ones.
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

static double timed(const std::function<void()>& deed) {
  const double begun = now_ms();
  deed();
  return now_ms() - begun;
}

// On the invoice screen, from the key to the rows that it asks for. `letter` begins the records' numbers.
static void measure_list(large_company& clerk, const std::string& rows, const char* field, char letter) {
  const auto open = [&] {
    if (field)
      clerk.type("*");
    else
      clerk.press("Shift+F3");
  };
  // Esc may raise a question instead of closing the list; it is pressed until none waits.
  const auto close = [&] {
    do clerk.press("Esc");
    while (clerk.task->has(flag::question_waits));
  };
  const auto each = [&](const char* what, const std::function<void(int)>& before,
                        const std::function<void(int)>& deed) {
    // `before` brings the list into position and stays outside the time.
    measure((rows + ": " + what).c_str(), 20, [&](int n) {
      before(n);
      return timed([&] { deed(n); });
    });
  };
  const auto press = [&](const char* key) { return [&clerk, key](int) { clerk.press(key); }; };
  if (field) clerk.go(field);
  clerk.open_list(open);
  // Without Home in between, every End but the first would find the list at its end already.
  each("End", press("Home"), press("End"));
  each("Home", press("End"), press("Home"));
  each(
      "a page down", [](int) {}, press("PgDown"));
  each(
      "a typed character",
      [&](int n) {
        // Two digits are typed untimed and the third is measured: for a customer whose number
        // begins with 016, "c01" and then "6".
        clerk.press("Home");
        clerk.type(letter + number(n).substr(0, 2));
      },
      [&](int n) { clerk.type(number(n).substr(2, 1)); });
  clerk.grip_thumb();
  // Offsets run from -180 to 179: record 811 gives 91 - 180 = -89.
  each(
      "the thumb is dragged", [](int) {}, [&](int n) { clerk.drag_thumb(n % 360 - 180); });
  clerk.drop_thumb(0);
  each(
      "the list opens", [&](int) { close(); }, [&](int) { open(); });
  close();
  clerk.task->lower(flag::changed);
  clerk.press("F6");
}

// Only the records tell that none but customers have this word: End has to read them all.
static void measure_long_search(large_company& clerk) {
  clerk.go("NM");
  clerk.type("farms*");
  measure("Home, while End reads 100,000 records", 20, [&](int) {
    // End goes into the queue and gets 5 ms to begin its reading, so that Home has to interrupt
    // it.
    put_key(clerk.task, {key::end});
    thread_sleep(5);
    return timed([&] { clerk.press("Home"); });
  });
  print_figure("that End", timed([&] { clerk.press("End"); }), "ms");
  clerk.press("Esc");
}

int main() {
  put_log_into("/dev/null");
  large_company clerk;
  measure_list(clerk, "invoices", nullptr, 'n');
  measure_list(clerk, "customers", "NM", 'c');
  measure_list(clerk, "items", "IN", 'i');
  measure_long_search(clerk);

  // Found beforehand, so that the stock's time has no look-ups by number in it.
  std::vector<mlDMA> all_items;
  for (int n = 0; n < items; ++n)
    all_items.push_back(get::find_exact(T_ITEM, inventory::index::number, "I" + number(n)));
  PWS* task = current_pws();
  task->work_record = rctmp();
  task->task_window = open_window({.width = 1024, .depth = 700}, {});
  task->curprompt = task->curline = 1;
  task->raise(flag::no_add_question);

  measure("a name by its ID, with its box", 20, [](int n) { return found(a_name, "c" + number(n)); });
  measure("a name by its first word", 20, [](int n) { return found(a_name, word(n)); });
  measure("an item by its number, with its box", 20, [](int n) { return found(an_item, "i" + number(n)); });
  // The first four letters are right and the rest is not, so the list has to open near the name
  // that was meant.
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
  print_worst();
  // _Exit runs no destructors and needn't flush, so the folder is removed and the output written
  // out by hand.
  std::filesystem::remove_all(clerk.folder);
  std::fflush(stdout);
  std::_Exit(0);
}
