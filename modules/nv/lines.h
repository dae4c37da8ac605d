// What the fields' functions share: how a field was left, and the lines with their items, marks and kits.
#pragma once
#include <utility>
#include "get/common.h"
#include "get/stock_entries.h"
#include "nv.h"

// How messages are shown
namespace say {
constexpr std::uint32_t refusal = 0x44, remark = 0x800, warning = 0x2000000, question = 0x420,
                        placed = 0x100000;
}

// The field that is being left
bool was_edited();    // its text; a line that is inserted or copied doesn't count
bool moves_on();      // by Enter, so that it is for the module to say where the cursor goes
bool is_abandoned();  // by a key that quits, browses or searches: nothing is looked up
bool star_typed();
void take_star_back();          // nothing was picked from the list: the field is as it was
std::string typed_with_star();  // the '*' that has ended the field is part of its text, and counts as Enter
// A stored invoice is locked at its first edit. False: it is only shown, and stays as it is.
bool may_change(nv_block&);
void refuse(refusal&, field, int line = 1);  // the cursor stays, and the invoice can't be filed

// Lines
int last_line(const nv_block&);  // that holds something
bool is_blank(const nv_block&, int line);
bool is_in_lines(const nv_block&);             // the cursor
bool refuses_line(const nv_block&, int line);  // one too many: after a message it is empty again
void insert_line(const nv_block&, int before);
void copy_line(const nv_block&, int line);  // right below it
void remove_line(const nv_block&, int line);
amount ordered_quantity(const nv_block&, int line);      // that prices and stock go by; 1 when there is none
void put_quantities(const nv_block&, amount, int line);  // ordered and shipped
void put_default_account(const nv_block&, int line);     // into a line that has no sales account
void settle_line(nv_block&, int line);                   // its amount follows the price; then the totals
void line_deleted(nv_block&, int line);                  // it is about to go
void follow_quantity(nv_block&, int line, amount ordered_before);  // its price, and a kit's components

// Items
using get::marks;  // serial number, lot and location
marks marks_of(const nv_block&, int line);
void put_item(const nv_block&, mlDMA item, const marks&, int line);  // with its text
bool has_flag(const record_ptr& item, std::uint32_t flags);          // inventory::flags
bool is_kind(const record_ptr& item, std::uint32_t kinds);           // inventory::kind
mlDMA centre_of(const marks&);
void describe_line(const nv_block&, const record_ptr& item, int line);
std::string times_sharpened(const record_ptr& serial);
void put_issue_cost(const nv_block&, int line);  // what a unit would cost if the line were shipped now
bool pick_marks(nv_block&, int& line);           // further ones get lines below; `line` becomes the last
bool require_marks(nv_block&, int& line);        // the same, and without any the line is refused

bool refuses_serial(const nv_block&, int line);  // that the invoice sells more than once, after a message

// Kits. Their components stand right below them.
enum class kit_role : char {
  none,
  kit = '1',
  included,   // in the kit's own price
  priced,     // charged by itself
  rolled_up,  // its price is part of the kit's
  unpriced
};
kit_role role_of(const nv_block&, int line);
void put_role(const nv_block&, kit_role, int line);
bool has_typed_cost(const nv_block&, int line);
void mark_cost_typed(const nv_block&, bool typed, int line);
bool is_component(const nv_block&, int line);
int kit_above(const nv_block&, int line);      // 0: none
int last_component(const nv_block&, int kit);  // the kit's own line when it has none
void join_kit(const nv_block&, int line);      // one that was inserted among components becomes one of them
void open_copied_kit(nv_block&, int kit);      // which has lost its components to the copy below it
void roll_up_kit(const nv_block&, int kit);    // its price from those of the components

// Prices
bool is_freight(const nv_fields&, record_buffer* screen, int line);
void cap_gift_certificate(nv_block&, field typed, int line);
amount list_price(const nv_block&, int line, amount quantity);  // for this customer, as the screen shows it
void put_price(const nv_block&, amount stored_price, int line);
bool is_taxed(const nv_block&, int line);  // if the customer isn't exempt
void test_stock(nv_block&, int line);
amount taken_already(const nv_block&, int value,
                     mlDMA);  // by the stored version, of an item, lot or location
composite_account column_account(const nv_block&, const record_ptr& item, int line);
amount in_home_currency(const nv_block&, amount);
amount in_document_currency(const nv_block&, amount);
void keep_twin(const nv_block&, field, int line = 1);  // of an amount that was typed

// The keys of an index that have the same first segment, one after the other.
class key_run {
 public:
  key_run(table_slot, int index, const std::string& text);
  key_run(table_slot, int index, std::uint64_t number);
  void start_at(int segment, const std::string& text);
  mlDMA next();  // 0: no more
  bool holds(int segment, const std::string& text) const;
  std::uint64_t number(int segment) const { return get::number_in_key(index, key, segment); }
  int line() const { return index_sub(index, key); }  // of the record, that the key was made from

 private:
  key_run(table_slot, int index);
  char* text() { return reinterpret_cast<char*>(key); }
  index_handle index;
  int compared;
  bool started = false;
  std::uint8_t key[most_key_bytes + 8] = {};
};
