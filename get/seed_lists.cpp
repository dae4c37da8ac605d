/*
 * Lets the user choose a lot or a sales contract by its number and returns the address of the
 * record, or 0. Each picker supplies its columns and a function that turns a record into a row,
 * with the cells in the order of the columns. The shared choose() settles on a key that has rows,
 * then hands the source to row_list.
 */
#include "seed_lists.h"

#include "dataset/dataset.h"
#include "grkit/goods.h"
#include "grkit/units.h"
#include "items.h"
#include "keyin/keyin.h"
#include "row_list.h"
#include "tables/lot.h"
#include "tables/name.h"
#include "tables/sales_contract.h"

using namespace get;

namespace {

// "1,250.00 Lb"
std::string stock_cell(amount stock, const std::string& unit) {
  // A stock of 0 leaves the cell blank.
  return stock ? quantity_cell(stock) + ' ' + uomtoa(unit) : "";
}

// What isn't on file is shortened until something fits, at last to all that there is.
mlDMA choose(row_list& list, table_slot table, std::vector<int> indexes, const std::string& text,
             decltype(pick_source::rows) rows, const std::function<bool(record_buffer*)>& takes = {}) {
  pick_source from{.database = current_database()};
  from.rows = std::move(rows);
  for (const int index : indexes) from.finds_by.push_back(index_in(table, index));
  // Besides testing the key, this leaves its runs in `from`: those of the last key tried are the
  // ones that the list walks.
  const auto look_for = [&](const std::string& key) {
    from.runs.clear();
    for (const int index : indexes) {
      from.runs.push_back({.index = index_in(table, index), .pattern = key});
      from.runs.back().takes = takes;
    }
    return key == "*" || has_rows(from) || ctrlc();
  };
  // Each round drops the character before the star: "AB12*" becomes "AB1*", then "AB*". After the
  // widest key comes "*", which look_for accepts even without rows, so the loop ends there and
  // never shortens a lone star.
  for (std::string key = with_star(in_capitals(text)); !look_for(key);)
    key = is_widest(key) ? "*" : key.substr(0, key.size() - 2) + '*';
  return list.choose(from);
}

}

mlDMA pick_any_lot(const std::string& text) {
  row_list list("Lots", "", {{"Lot", 110}, {"Variety", 110}, {"Place", 110}, {"Package", 90}, {"Status", 90},
                             {"On hand", 110, shown_as::visible | shown_as::right}});
  const bool dormant_too = current_pws()->has(flag::dormant_ok);
  return choose(
      list, T_LOT, {lot::index::number}, text,
      [](record_buffer* r, std::vector<pick_row>& rows) {
        using columns = lot::text;
        // The empty braces stand where row_list::add puts serial, lot and location: these rows
        // carry none.
        rows.push_back({head_of(r)->address, {},
                        {text_in(r, columns::number), number_of(T_ITEM, occ_value(r, lot::value::variety, 1)),
                         text_in(r, columns::location), text_in(r, columns::package), text_in(r, columns::status),
                         stock_cell(fixed_int(r, lot::fixed::stock), lot_unit(r))}});
      },
      [=](record_buffer* r) {
        // Only the first occurrence of the status is looked at; a lot with DRM in it is left out
        // unless flag::dormant_ok was set when the list was made.
        const bool is_dormant = list_shares_item(occ_text(r, lot::text::status, 1), "DRM");
        return dormant_too || !is_dormant;
      });
}

mlDMA pick_sales_contract(const std::string& text) {
  row_list list("Sales contracts", "", {{"Number", 100}, {"Customer", 130}, {"Variety", 110}, {"Crop year", 80}});
  // No `takes` is given, so no contract is held back for its status.
  return choose(list, T_SALES_CONTRACT, {sales_contract::index::number}, text,
                [](record_buffer* r, std::vector<pick_row>& rows) {
                  using links = sales_contract::value;
                  rows.push_back({head_of(r)->address, {},
                                  {text_in(r, sales_contract::text::number),
                                   number_of(T_NAME, occ_value(r, links::customer, 1)),
                                   number_of(T_ITEM, occ_value(r, links::variety, 1)),
                                   text_in(r, sales_contract::text::crop_year)}});
                });
}
