// The varieties of a seed company, on the screen INVENTORY, and the screens that change many of them at once.
//
// Its fields are those of the master kind (support/masters/seed_kinds.cpp), and their life is that of all
// master records (modules/cards/cards.h): every order that is filed writes its varieties, so nothing is
// locked while one stands on the screen. What the module adds is worked out from lots and open documents when
// a variety is shown.
#pragma once
#include "dataset/dataset.h"
#include "finder/finder.h"
#include "many.h"
#include "modules/cards/cards.h"
#include "modules/document/fields.h"
#include "record/record.h"

// Of a screen that changes many varieties.
struct many_block {
  list_order order;
  bool changed;
  mlDMA shown;   // of PLANNED: the variety whose entries are shown
  char year[5];  // there, for which the list stands
};

struct variety_block {
  seek_block seek;  // what Previous, Next and the list look for
  many_block many;
  int comment_from;  // the page from which the comment was opened
  char photo[260];   // the file of the one that is shown large
  char places[100];  // whose lots are listed: #B1,B*
};
variety_block& current_variety();
inline many_block& many() { return current_variety().many; }

// figures.cpp
void show_figures(mlDMA variety);
void clear_figures();
struct shown_totals {
  double on_hand, committed, expected, consigned, rejected, non_saleable, available;
  bool counts_expected;  // what is expected is available
};
shown_totals totals_of(const record_buffer* variety);
double shown_totals::*total_at(int prompt);  // null: that shows none of them
std::array<composite_account, 3> usual_accounts();  // the company's: inventory, cost, sales
// searching.cpp
void begin_search();
bool fits_search(mlDMA variety);
mlDMA pick_by_search();
mlDMA pick_by_name(const std::string& pattern);
int set_search_key();
int show_search();
void forget_search();
// putting_right.cpp
bool keeps_stock_on_its_account(card& now);  // asks before another one is filed
void tell_what_lots_keep(mlDMA variety);     // once it is filed
// fields.cpp
int CopyDiscounts();
int GetUoM();
int price_pc();
amount price_below(amount first, amount percent);  // a percentage with two decimals
int desc();
bool user_goes_on();  // to another field: neither files, which looks at all fields, nor leaves
int account();        // that what keeps no stock isn't booked as stock
int status();         // likewise, when it becomes such
void tell_wrong_account();
int AllocationYear();
// prices.cpp
int SelectPrices();
int RecalcPrices();
int SortPrices();
int FilePrices();
int ChangedPrices();
int ExitPrices();
// spreading.cpp
int SelectVarieties();
int SortVarieties();
int inventory();
int FileStructure();
// planned.cpp
int FillPlanned();
int FollowPlanned();
int PlannedChanged();
int SortLines();
int FilePlanned();
// importing.cpp
int ImportVariety();
// purging.cpp
int SedPurgeInv();
// photos.cpp
void show_photos();
int photo();
int big_photo();
int get_photo();
int inv_hotprint();
int answer();
int ExpandComments();
int ShrinkComments();
