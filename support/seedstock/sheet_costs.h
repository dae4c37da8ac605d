// What seed costs that comes out of a sheet, once other money has gone in or its lot costs something else.
//
// The rule is that of the screens (_grcond/costs.cpp): a line costs what its lot does. Where that has cost
// nothing yet, it costs what the seed beside it did. A process that spreads its costs shares out all that
// went in. What moves without postings only passes on what was taken, in proportion to those costs. A cost
// that somebody has told stays; but as long as what came out was worth what went in, it still is.
#pragma once
#include <memory>
#include <optional>
#include "grkit/units.h"
#include "recosting.h"

// The FROM lines of which the seed in a TO line was made: the one beside it. Where there is none, all of the
// same variety; and so where only that went in, and nothing comes out beside some of it. None: that can't be
// told. `from` and `to` are the varieties of all lines, 0 where no seed goes in or comes out.
std::vector<int> lines_gone_into(int line, mlDMA variety, const std::vector<mlDMA>& from,
                                 const std::vector<mlDMA>& to);

struct sheet_part {
  lot_line line;
  int row = 0;
  mlDMA variety = 0;
  mlDMA unposted_in = 0;      // the account within which it moves, when it posts nothing
  bool has_no_value = false;  // by its codes, and no FROM line passes any on in that account
  amount quantity = 0;        // as typed, 4 decimals
  amount cents = 0, now = 0;  // that it takes or brings: by its record, and by now
  amount shown = 0;           // what its cost on the sheet comes to: of unposted lines that is another sum
  double pounds = 0;          // 0: no seed
  seed_unit unit = {};
  std::shared_ptr<const seed_goods> goods = nullptr;  // that tell what one of the unit weighs
  bool is_told = false;       // somebody has told what it costs
  bool is_spread = false;     // it shares what went in with the others of these
  bool leans_on_lot = false;  // it costs what its lot does, if that is known
  double at_lots_cost = 0;    // cents; 0: that has cost nothing
  std::optional<double> cost_alone = {};  // cents, of what came like its lot and lies there first by now
  double under_contract = 0;  // cents, of a grower's load
};

struct sheet_cost {
  amount cents, shown;
};

struct sheet_flow {
  std::vector<sheet_part> from, to;

  std::optional<sheet_part> source_of(const sheet_part& made) const;  // the seed that it was made of
  bool only_goes_round(const sheet_part& made) const;  // into the lot out of which all was taken
  std::vector<sheet_cost> costs_now() const;           // of each line that comes out
};
sheet_flow read_flow(int db, mlDMA sheet);
