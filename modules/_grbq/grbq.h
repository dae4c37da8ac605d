// Seed purchase orders, and contracts with growers: the screens "BQ" and "GROWERCONTRACT" of a seed company. Both
// are records of one table; code 5 among its status codes makes one a contract.
//
// An order posts nothing. It stands in the lists of its varieties, as seed that is expected, until the purchases
// that receive it (modules/_grvb) have left nothing open.
#pragma once
#include "modules/buying/seed_lines.h"
#include "modules/document/codes.h"
#include "tables/seed_purchase_order.h"

namespace status {  // bits of the codes
constexpr std::uint32_t voided = 0x1, closed = 0x2, refiled = 0x4, reopened = 0x8, contract = 0x20, kept_open = 0x80;
}
constexpr int most_growers = 4;

// The prompts that only these screens have.
struct order_fields {
  field status, total, buyer, line_number, line_codes;
  field share;  // of a contract: that of grower n
};

struct order_block : seed_purchase_block {
  order_fields own;
  bool is_contract;  // the screen
  int copied_line;   // by the last key
};

inline order_block& order_of(document_block& b) { return static_cast<order_block&>(b); }
inline const order_block& order_of(const document_block& b) { return static_cast<const order_block&>(b); }
order_block& current_order();  // the calling task's

// fields.cpp
int name_field();
int quantity_field();
int item_field();
int unit_field();
int pls_field();
int account_field();
int status_field();
int did_it_change();
int follow_lines();
void extend_line(const order_block&, int line);
void add_up_order(document_block&);

// storing.cpp
bool check_order(document_block&);
bool may_remove(document_block&, deed);
std::vector<mlDMA> purchases_to_follow(const document_block&);  // that may have brought a line of it in vain
bool store_order(filing&);
bool unpost_order(filing&, undo);
std::string show_order(document_block&);
std::vector<std::string> order_row(const document_block&, record_buffer*);
