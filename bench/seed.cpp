// Figures of a seed company: a variety with 200 lots and 1,000 open orders, among 20,000 others.
#include <thread>
#include "bookkit/bookkit.h"
#include "conduit/conduit.h"
#include "figures.h"
#include "grkit/lot_moves.h"
#include "platform/local_sockets.h"
#include "platform/threads.h"
#include "seedstock/bookings.h"
#include "seedstock/figures.h"
#include "seedstock/order_links.h"
#include "seedstock/picking.h"
#include "slotio/items.h"
#include "tables/lot.h"
#include "tables/seed_order.h"
#include "tables/variety.h"
#include "tests/fixtures/session.h"

static int db = 0;

// What nineteen of twenty rounds keep to.
static void measure(const char* what, double goal, const std::function<void(int)>& round) {
  constexpr int rounds = 40;
  std::vector<double> times;
  for (int n = 0; n < rounds; ++n) {
    const double begun = now_ms();
    round(n);
    times.push_back(now_ms() - begun);
  }
  std::ranges::sort(times);
  // Of 40 sorted times this is the one at index 38, so only the slowest round may lie beyond it.
  at_most(what, times[rounds * 95 / 100], "ms", goal);
}

static mlDMA add_variety(const std::string& number) {
  record_ptr r(rcalc(db, dadfil(db, variety::table)));
  occ_put_text2(r.get(), variety::text::number, 1, number.c_str());
  occ_put_text2(r.get(), variety::text::specie, 1, "CORN");
  occ_put_text2(r.get(), variety::text::package, 1, "50LB BAG");
  return rcwrtd(db, r);
}

// Lines of different lots, `first` and those behind it.
static mlDMA file_order(const std::string& number, mlDMA of, const std::vector<mlDMA>& lots, int first,
                        int lines) {
  mlDMA made = 0;
  all_or_nothing(db, [&] {
    record_ptr r(rcalc(db, dadfil(db, seed_order::table)));
    occ_put_text2(r.get(), seed_order::text::number, 1, number.c_str());
    put_fixed_int(r.get(), seed_order::fixed::date, today());
    for (int n = 1; n <= lines; ++n) {
      occ_put_value(r.get(), seed_order::value::variety, n, of);
      // The lots go round: order 0 takes lots 1 and 2, order 199 takes 0 and 1. The 1,000 orders
      // of two lines so leave ten lines on each of the 200 lots.
      occ_put_value(r.get(), seed_order::value::lot, n,
                    lots[static_cast<std::size_t>(first + n) % lots.size()]);
      occ_put_text2(r.get(), seed_order::text::open, n, "3");
      occ_put_text2(r.get(), seed_order::text::unit, n, "U");
      put_number_in(r.get(), seed_order::text::line_number, n, n);
    }
    // The first write gives the order the number that relist_document is called with; the second
    // stores the record as it stands after that call. A step that fails makes the whole fail.
    made = rcwrt(db, r.get());
    return made && relist_document(db, made, nullptr, r.get()) && rcwrt(db, r.get());
  });
  return made;
}

// As a dealer's program calls (conduit/README.md).
static std::string ask_station(int line, const std::string& call) {
  // Kind and length go ahead of the call, and the answer comes back the same way, so head serves
  // for both. Whatever fails gives an empty answer, which the callers take for neither ready nor
  // done.
  std::uint32_t head[] = {conduit_kind::dealer_call, static_cast<std::uint32_t>(call.size())};
  if (!socket_write(line, head, sizeof head) || !socket_write(line, call.data(), call.size()) ||
      !socket_read(line, head, sizeof head))
    return "";
  std::string answer(head[1], '\0');
  return socket_read(line, answer.data(), answer.size()) ? answer : "";
}

static void measure_dealers(const sample_company& company) {
  constexpr int lines = 20, patience = 100;
  const std::string socket = company.folder / "dealers";
  std::filesystem::create_directories(company.folder / "quorvald");
  std::ofstream(company.folder / "quorvald/station.ini", std::ios::app) << "DEALER SOCKET=" << socket << '\n';
  // In a thread because play returns only when its steps are over, while the calls below need the
  // station running.
  std::thread station([&] { company.play("wait 8000"); });
  int line = -1;
  // The socket takes a moment to appear, so this tries up to 100 times with a pause after each. A
  // connected station may still not be ready; the next loop asks until it answers 0.
  for (int n = 0; n < patience && line < 0; ++n, thread_sleep(100)) line = connect_to(socket.c_str());
  for (int n = 0; n < patience && ask_station(line, "WebOrderSeed") != "0\n"; ++n) thread_sleep(100);
  std::string order = "dealer_create_salesorder2\n3\t1\t0\tLINDEN\n";
  for (int n = 1; n <= lines; ++n)
    order += "12\t" + std::to_string(n) + "\t0\t3\n14\t" + std::to_string(n) + "\t0\tBRM40\n";
  measure("a dealer's order of 20 lines", 50, [&](int) {
    // A refused order sets worst to 0, so that a quick refusal can't pass for a good time.
    if (!ask_station(line, order).starts_with("1\n")) worst = 0;
  });
  close_socket(line);
  station.join();
}

int main() {
  sample_company company("seed");
  db = company.open();
  select_database(db);
  constexpr int varieties = 20000, lot_count = 200, orders = 1000, rows_in_sight = 22;
  std::vector<mlDMA> all, lots;
  for (int n = 0; n < varieties; n += 1000)
    all_or_nothing(db, [&] {
      // Cuts the list back to the batches before this one, so that a batch run again wouldn't
      // leave its numbers in twice.
      all.resize(static_cast<std::size_t>(n));
      for (int k = 0; k < 1000; ++k) all.push_back(add_variety("V" + std::to_string(100000 + n + k)));
      return true;
    });
  const mlDMA corn = add_variety("CORN1");
  for (int n = 0; n < lot_count; ++n) {
    lots.push_back(make_lot(corn, "L" + std::to_string(n), "L"));
    std::vector<lot_move> now{{corn, lots.back(), 5000 * quantity_one, {}, "50LB BAG:WH1"}};
    post_lot_move(db, {}, {}, now);
  }
  for (int n = 0; n < orders; ++n) file_order("B" + std::to_string(n), corn, lots, n, 2);

  double sum = 0;
  measure("the variety's figures", 50, [&](int) { sum += get_inv_consignedf(corn).committed; });
  measure("its bookings, by date", 50, [&](int) { sum += bookings_of(corn, stock_role::commits).total; });
  measure("what is committed of each of its lots", 50, [&](int) {
    // One round asks for all 200 lots, so the goal holds for them together.
    for (const mlDMA lot : lots) sum += get_lot_committedf(lot).committed;
  });
  measure("a page of the list of varieties", 16, [&](int round) {
    for (int n = 0; n < rows_in_sight; ++n) {
      // Each round starts 400 further on, so its 22 rows weren't read by a round before; the last
      // one is 39 * 400 + 21 = 15,621, within the 20,000.
      const record_ptr r(rcred(db, all[static_cast<std::size_t>(round * 400 + n)]));
      sum += static_cast<double>(variety_row(r.get()).size());
    }
  });
  // Adds 40 orders to the same variety, so it has to follow the figures above, which are meant for
  // 1,000.
  measure("an order of 20 lines is listed", 50,
          [&](int round) { file_order("C" + std::to_string(round), corn, lots, round * 5, 20); });
  measure("20 lots are sold", 50, [&](int round) {
    std::vector<lot_move> now;
    for (int n = 0; n < 20; ++n) {
      // The rounds start five lots apart and wrap, so each lot is sold from four times, one at a
      // time, far below the 5,000 it was given.
      const mlDMA lot = lots[static_cast<std::size_t>(round * 5 + n) % lots.size()];
      now.push_back({corn, lot, -quantity_one, worth_of(lot, -quantity_one), "50LB BAG:WH1"});
    }
    post_lot_move(db, {}, {}, now);
  });

  // One round of a session shows two varieties; what it takes for the second one, from Enter until it is
  // painted.
  const auto round = [&](const char* second) {
    constexpr int few = 10, many = 60;
    const auto session = [&](int rounds) {
      std::string steps = "open INVENTORY\n";
      for (int n = 0; n < rounds; ++n)
        steps += std::string("enter V100001\ngo CODE\nenter ") + second + "\ngo CODE\n";
      const double begun = now_ms();
      if (!company.play(steps).empty()) worst = 0;
      return now_ms() - begun;
    };
    // Starting and ending a session costs the same for 10 rounds as for 60. The difference of the
    // two, divided by 50, leaves the time of one round.
    const double first = session(few);
    return (session(many) - first) / (many - few);
  };
  // A round with V100002 shows two plain varieties, so half of it is the share of V100001. If that
  // round takes 12 ms and the one with CORN1 30, CORN1 takes 24.
  at_most("the variety on its screen", round("CORN1") - round("V100002") / 2, "ms", 50);
  measure_dealers(company);
  // sum collects what the calls have found; if it is 0, nothing was really computed, and the run
  // counts as failed.
  if (sum == 0) worst = 0;
  print_worst();
}
