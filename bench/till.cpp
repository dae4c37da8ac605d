// From a scanner's first key to the priced line, in the program itself, with 50,000 items, or 2,000 lots of
// seed. The figures hold what the script spends on typing and looking too.
#include "figures.h"
#include "masters/masters.h"
#include "tables/inventory.h"
#include "tables/lot.h"
#include "tests/fixtures/session.h"

// Fills a sample company with copies of one model record, then has a script ring up sales and
// spreads the time over the scanned lines. A run without sales is timed first and taken off, so
// that signing on and opening the screen don't count. This is done once for items scanned by part
// number and once, in a second company, for lots. The records go in while the company is open, and
// it is closed again before any script plays.
constexpr int items = 50'000, lots = 2'000;

// Twelve digits, 7 apart: n = 3 gives 700000000021.
static std::string code_of(int n) { return std::to_string(700'000'000'000 + n * 7L); }

static std::string lot_code(int n) { return "L" + std::to_string(100'000 + n); }

// Copies RAKE and changes number, description and part number only. What else the record holds
// stays the same, which lets item_scan expect one amount for all items.
static void add_items(int db) {
  const record_ptr model(rcred(db, find_master(db, *master_kind_named("INVENTORY"), "RAKE")));
  // 500 items to a transaction make 100 of them. The inner loop relies on items being a multiple
  // of 500.
  for (int first = 0; first < items; first += 500)
    all_or_nothing(db, [&] {
      for (int n = first; n < first + 500; ++n) {
        record_buffer* r = rcalc(db, head_of(model.get())->file);
        rccpy(model.get(), r);
        occ_put_text(r, inventory::text::number, 0, ("I" + std::to_string(n)).c_str());
        occ_put_text(r, inventory::text::description, 0, ("Article " + std::to_string(n)).c_str());
        occ_put_text(r, inventory::text::part_numbers, 0, code_of(n).c_str());
        rcwrtd(db, r);
      }
      return true;
    });
}

static void add_lots(int db) {
  const record_ptr model(rcred(db, find_master(db, *master_kind_named("LOT"), "B7")));
  all_or_nothing(db, [&] {
    for (int n = 0; n < lots; ++n) {
      record_buffer* r = rcalc(db, head_of(model.get())->file);
      rccpy(model.get(), r);
      occ_put_text(r, lot::text::number, 0, lot_code(n).c_str());
      rcwrtd(db, r);
    }
    return true;
  });
}

struct scanned {
  std::string code, amount;
};
// 811 has no factor in common with 50,000 or 2,000, so the scans jump about in the file and repeat
// no code before all have had their turn. n = 62 gives 50,282 % 50,000 = 282.
static scanned item_scan(int n) { return {"enter ^" + code_of(n * 811 % items), "20.00"}; }
static scanned lot_scan(int n) { return {"type ~" + lot_code(n * 811 % lots) + "^", "192.00"}; }

// Returns the time for the whole script, which with no sales is just its three opening steps. Each
// line is checked for its amount, and whatever play reports ends the program, so a wrong price
// can't pass as a fast one.
static double played_ms(const sample_company& company, int sales, int lines,
                        scanned (*scan)(int) = item_scan) {
  std::string steps = "pass this season\npass Calculate a discount | N\nopen POS\n";
  for (int sale = 0; sale < sales; ++sale) {
    for (int line = 1; line <= lines; ++line) {
      // Lines count from 1, as the expected AM does, and the sum goes on from sale to sale: 20
      // sales of 10 lines use 1 to 200.
      const scanned one = scan(sale * lines + line);
      steps += one.code + "\nexpect AM:" + std::to_string(line) + " = " + one.amount + "\n";
    }
    steps += "press F10\nexpect GT = 0.00\n";
  }
  const double start = now_ms();
  if (const std::string said = company.play(steps); !said.empty()) {
    std::puts(said.c_str());
    std::exit(1);
  }
  return now_ms() - start;
}

int main() {
  constexpr double goal = 50;
  sample_company company;
  add_items(company.open());
  company.close();
  played_ms(company, 0, 0);  // the first sign-on takes longer
  const double start = played_ms(company, 0, 0);
  for (const auto& [sales, lines] : {std::pair{20, 10}, {1, 400}}) {
    // If the empty run takes 1 s and 200 lines take 3 s, a line costs 10 ms. The F10 that files a
    // sale is shared among its lines, so it weighs more in short sales.
    const double each = (played_ms(company, sales, lines) - start) / (sales * lines);
    at_most("a scan, in sales of " + std::to_string(lines) + " lines, filed", each, "ms", goal);
  }

  sample_company growers("seed");
  add_lots(growers.open());
  growers.close();
  played_ms(growers, 0, 0);
  // The seed company gets its own empty run to take off, again after one that isn't counted.
  const double seed_start = played_ms(growers, 0, 0);
  for (const auto& [sales, lines] : {std::pair{10, 10}, {1, 100}}) {
    const double each = (played_ms(growers, sales, lines, lot_scan) - seed_start) / (sales * lines);
    at_most("a scan of seed, in sales of " + std::to_string(lines) + " lines, filed", each, "ms", 16);
  }
  print_worst();
}
