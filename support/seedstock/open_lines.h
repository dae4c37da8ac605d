// Lines of open documents that will take seed out of stock, or bring some.
//
//                       commit stock                     bring some
//   orders              all but quotations and closed    -
//   purchase orders     -                                and growers' contracts
//   sheets              FROM lines, until it's finished  TO lines
//
// A document stands in the lists of the varieties that it names, and of the lots; so nothing is searched for.
// What a line says of a substitute holds for its master, which has the stock.
#pragma once
#include <set>
#include "global_record.h"
#include "grkit/units.h"

struct open_line {
  mlDMA document = 0;
  table_slot kind = T_SEED_ORDER;
  int line = 0;
  mlDMA variety = 0, lot = 0;
  double quantity = 0;
  bool is_told = true;  // without a quantity a purchase order's line stands for 1
  seed_unit unit;
  std::string place;      // package:location
  std::string ship_date;  // as typed, else that of the document
  int crop_year = 0;      // 0: it can't be told
  std::uint16_t document_day = 0;
};
using open_lines = std::vector<open_line>;

enum class stock_role : std::uint8_t { commits, expected };
open_lines lines_of(const record_buffer* document, stock_role);  // none when it doesn't count (any more)
open_lines all_lines_of(const record_buffer* document,
                        stock_role);  // also closed ones, and without a quantity
// Of all documents that name the lot or variety, but for some of them.
open_lines lines_for(const seed_goods&, stock_role, const std::set<mlDMA>& without = {});
bool is_on_order(const seed_goods& lot);  // sold, or still to come, in whatever season
