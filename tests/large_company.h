// The sample company with 100,000 more customers, items and invoices, in a station without a display; and a
// clerk who uses the lists of its invoice screen. For tests and benchmarks.
#pragma once
#include "bookkit/bookkit.h"
#include "corekit/corekit.h"
#include "get/common.h"
#include "keyin/keyin.h"
#include "platform/main_thread.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "screen/workspace.h"
#include "session.h"
#include "station/start.h"
#include "station/station.h"
#include "tables/inventory.h"
#include "tables/name.h"
#include "tables/nv.h"
#include "tables/tj.h"

// Fills the sample company with records, starts a headless station on it, signs a clerk on and
// opens the invoice screen, so that a test can work there by keys and mouse as a person would.
// Input goes to the window of the one task that the constructor waited for, and each sender calls
// settle before it returns, so pictures and fields may be read at once. A list has to be opened
// through open_list before its thumb is dragged, as that finds the track. The destructor takes the
// screen down before the station.
struct large_company : sample_company {
  static constexpr int records = 100'000;
  // Adding 100,000 gives these numbers six digits, so that their order as text is their order as
  // numbers: 0 becomes 100000 and 99,999 becomes 199999.
  static std::string number(int n) { return std::to_string(records + n); }
  // The remainder by a prime scatters neighbours, and different n below records still give
  // different words. Each turn takes one of 80 pairs of consonant and vowel: 0 starts from
  // 1,000,003 and becomes FAGESUCA. The added 1,000,003 keeps the words at four pairs.
  static std::string word(unsigned n) {
    std::string text;
    for (n = n * 7919 % 1'000'003 + 1'000'003; n; n /= 80)
      text += {"BCDFGHKLMNPRSTVW"[n % 16], "AEIOU"[n / 16 % 5]};
    return text;
  }

  PWS* task = nullptr;  // of the invoice screen

  large_company() {
    setenv("XDG_CONFIG_HOME", folder.c_str(), 1);
    setenv("XDG_RUNTIME_DIR", folder.c_str(), 1);
    std::ofstream(configuration_folder() + "station.ini")
        << "SYSTEM LIBRARY=" << (build_folder() / "bin/QUORVALD.LIB").string() << '\n';
    if (!start_station({.company = file, .headless = true})) throw std::runtime_error("no station");
    const mlDMA customer = mlfirst(0, dadfil(0, "ar")), posting = add_posting();
    for (int first = 0; first < records; first += 1000)
      all_or_nothing(0, [&] {
        for (int n = first; n < first + 1000; ++n) add_one(n, customer, posting);
        return true;
      });
    create_administrator("ANNA", "secret");
    sign_on("ANNA", "secret");
    call_export("screen", "launch", "NV");
    await([&] { return (task = front_task()) && waits_for_keys(task); });
  }

  ~large_company() {
    leave_station(true);
    await([] { return !front_task(); });
    end_station();
  }

  // Each returns when what it has asked for stands on the screen.
  void press(const char* key) {
    send_key(task->task_window, key);
    settle();
  }
  void type(const std::string& text) {
    for (const char c : text) send_text(task->task_window, std::string(1, c).c_str()), settle();
  }
  void mouse(std::uint16_t code, int x, int y) {
    send_mouse(task->task_window, code, x, y);
    settle();
  }

  void go(const char* label) {
    int prompt;
    {
      const pws_scope as(task);
      prompt = find_label(label);
    }
    put_auto_spec_key(task, key::go_to_prompt + prompt);
    settle();
  }

  // The track of a list lies at its right edge: the last point that opening it has changed at half height.
  void open_list(const std::function<void()>& keys) {
    const std::vector<std::uint32_t> before = middle_line();
    keys();
    const std::vector<std::uint32_t> after = middle_line();
    // Compared from the right, so the distance left to the beginning is the last changed column
    // plus one: if that is column 700, this gives 695. Both lines must be equally long, so the
    // window has to keep its width meanwhile.
    track_x = static_cast<int>(before.rend() -
                               std::mismatch(before.rbegin(), before.rend(), after.rbegin()).first) -
              6;
  }
  int middle() const { return place_of(task->task_window).depth / 2; }
  void grip_thumb() { mouse(key::mouse_down, track_x, middle()); }
  void drag_thumb(int down) { mouse(key::mouse_move, track_x, middle() + down); }
  void drop_thumb(int down) { mouse(key::mouse_up, track_x, middle() + down); }

  static void await(const std::function<bool()>& state) {
    // The difference of unsigned times stays right when the clock wraps around. A state that holds
    // already returns before events are served.
    for (const std::uint32_t start = clock_ms(); !state(); serve_events(1))
      if (clock_ms() - start > 20'000) give_up();
  }

 private:
  int track_x = 0;

  static void give_up() {
    for (const shown_text& shown : take_shown()) std::fprintf(stderr, "shown: %s\n", shown.text.c_str());
    std::abort();
  }

  std::vector<std::uint32_t> middle_line() const {
    const int width = place_of(task->task_window).width;
    picture* seen = take_window_picture(task->task_window);
    const std::uint32_t* first = pixels_of(seen) + middle() * width;
    const std::vector<std::uint32_t> line(first, first + width);
    destroy_picture(seen);
    return line;
  }
  // First lets the input reach the task, then waits until it asks for keys again. What the task
  // has posted to the main thread by then lies ahead of the mark posted last, so once the mark is
  // served the window has caught up. The mark is held by reference, so the loop may not be left
  // earlier.
  void settle() {
    serve_events(0);
    for (const std::uint32_t start = clock_ms(); !waits_for_keys(task); serve_events(0)) {
      wait_until(
          &task->open_flags, [&] { return waits_for_keys(task); }, 1);
      if (clock_ms() - start > 20'000) give_up();
    }
    bool served = false;  // what the task has asked of its window
    post_to_main([&] { served = true; });
    while (!served) serve_events(0);
  }

  // One for all invoices: their rows show its date and its name.
  static mlDMA add_posting() {
    record_buffer* r = rcalc(0, get::table_number(T_TJ));
    put_fixed_int(r, tj::fixed::date, today());
    occ_put_value(r, tj::value::name, 1, get::find_exact(T_NAME, name::index::code, "BAKER"));
    return rcwrtd(0, r);
  }

  static void add_one(int n, mlDMA customer, mlDMA posting) {
    record_buffer* r = rcalc(0, get::table_number(T_NAME));
    occ_put_text(r, name::text::code, 1, ("C" + number(n)).c_str());
    for (const int field : {name::text::name, name::text::search_names})
      occ_put_text(r, field, 1, (word(n) + " Farms").c_str());
    occ_put_value(r, name::value::customer, 1, customer);
    put_fixed_int(r, name::fixed::flags, name::flags::customer);
    rcwrtd(0, r);
    r = rcalc(0, get::table_number(T_ITEM));
    occ_put_text(r, inventory::text::number, 1, ("I" + number(n)).c_str());
    occ_put_text(r, inventory::text::description, 1, word(n).c_str());
    occ_put_text(r, inventory::text::stock, 1, "500000");
    occ_put_text(r, inventory::text::stock_cost, 1, "10000");
    rcwrtd(0, r);
    r = rcalc(0, get::table_number(T_INVOICE));
    occ_put_text(r, nv::text::number, 1, ("N" + number(n)).c_str());
    occ_put_text(r, nv::text::description, 1, word(n).c_str());
    occ_put_value(r, nv::value::journal, 1, posting);
    rcwrtd(0, r);
  }
};
