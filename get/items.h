// What the look-up of items, its lists and its box share.
#pragma once
#include "common.h"
#include "stock_entries.h"

namespace get {

// What a list is asked for: items, or the serial numbers, lots and locations of one (0: of any).
struct item_request {
  std::uint32_t flags = 0;
  bool of_marks = false;
  mlDMA item = 0;
  bool by_code = false;  // what has the typed bar code is listed, though lists leave it out otherwise
};
// `mark` takes the serial number, lot or location whose row was chosen under its item, else 0.
mlDMA item_pick_list(const item_request&, const std::string& text, mlDMA* mark = nullptr);

// Where the stock with these marks can't supply the quantity, the user chooses other stock. True: he has, and
// marks and quantity are those of his choice.
bool entry_pick_list(std::uint32_t flags, mlDMA item, marks&, amount& quantity);

// Goods that the stored version of the document on the screen has sold come back when that is filed anew: on
// this thread they count as there, until the scope ends.
struct sold_goods {
  mlDMA item;
  stock_entry entry;
};
struct goods_coming_back {
  explicit goods_coming_back(std::vector<sold_goods>);
  ~goods_coming_back();
  goods_coming_back(const goods_coming_back&) = delete;
};

// The words that an outside caller searches for: "MAIN,TERM,!TERM".
class word_search {
 public:
  explicit word_search(const std::string& request);
  bool is_empty() const { return main.empty() && terms.empty(); }
  bool fits_key(index_handle, const std::uint8_t* key) const;
  bool fits(record_buffer*) const;

 private:
  struct term {
    std::string text;
    bool always_tested;  // "!ORGANIC": also when one before it was found
  };
  bool main_needed;
  std::string main;
  std::vector<term> terms;
};
record_ptr reply_of_caller(const std::string& text);  // empty when none came

bool filters_by_category();     // the screens that sell and buy do
std::string category_filter();  // "" on others
mlDMA sharpening_customer();    // of the order or invoice on the screen; 0 without that option
bool is_labour(const record_buffer* item);
bool belongs_to(const record_buffer* mark, mlDMA item);
std::string quantity_cell(amount);  // in a list: two decimals

// The open lines of an item in its sales orders, and in its purchase orders.
stock committed_stock(const record_buffer* item);
stock ordered_stock(const record_buffer* item);

}
