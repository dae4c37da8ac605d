// Look-ups: what stands behind every name, account, job and item field, and the stock of items.
//
// A look-up takes what the user typed (edit_text of the current prompt), finds the record or offers a list,
// writes the record's code into the field and shows a box about it. A text with '*' or '?' opens the list.
// A screen can bind get.getnam(name_kind), get.getgl and get.getinv without any code of the module:
//
//   Buyer  NA  15  upper select list  list:screen.type_star changed+letter:get.getnam(1)
//     ends *
//
// The record's address is then the field's value, occ_value(0, m.buyer, line), and moves with its line. It is
// 0 for a text that wasn't looked up (see below): test it before filing. Whoever shows a filed document puts
// both: the value, and the code as the text. Or a field's function calls the look-up, which stores no value:
//
//   const mlDMA customer = getnam(look_up::empty_ok, name_kind::customer);
//   if (get_global_record()->lookup_status() & lookup_bit::nothing_chosen) return 0;
//
// It leaves flag::jump raised when the field isn't accepted, so that the cursor stays. After a key that quits
// or browses (F9, F2, F3, F6 ...) nothing is looked up: 0 with status 0, as for an empty field. So bind the
// function to `changed+letter`, or such a key costs an untouched field its record.
#pragma once
#include <functional>
#include "composite_account.h"
#include "fixed_amount.h"
#include "mem_block.h"

// What all look-ups can be told. Further bits go to their boxes and questions as message flags.
namespace look_up {
constexpr std::uint32_t keep_field = 0x100;  // the number found isn't written into the field
constexpr std::uint32_t no_rules = 0x800;    // nothing is refused
constexpr std::uint32_t empty_ok = 0x2000, no_box = 0x10000;
constexpr std::uint32_t direct = 0x20000;   // the text as it is: no '*' key, no list for wildcards
constexpr std::uint32_t give_up = 0x40000;  // no wider search when an index has no match
constexpr std::uint32_t any_text = give_up | direct | empty_ok | no_rules;  // what isn't found is accepted
}

// Names. All give a record of name.table, not the customer's or vendor's own. "SMITH/V" asks for a vendor, /C
// a customer, /E an employee. With a name of another kind the status has other_kind and nothing_chosen.
namespace name_kind {
constexpr int any = 0, customer = 1, vendor = 2, employee = 3, other = 4;
}
namespace name_look_up {
constexpr std::uint32_t no_customers = 0x20000000;  // in the list
}
mlDMA getnam(std::uint32_t flags, int kind);
mlDMA getar();  // these three tell when the name is of another kind, and store it as the field's value
mlDMA getap();
mlDMA getemp();

// Accounts. Gives the G/L account, 0 when a rule refuses it; `out` may be null and holds the parts found even
// then.
namespace account_look_up {
constexpr std::uint32_t centre_alone = 8, closed_jobs = 0x200000, no_job_centres = 0x20000000,
                        every_job = 0x40000000;
constexpr std::uint32_t class_jobs = 0x80000000;                   // only these
constexpr std::uint32_t only_centres = centre_alone | class_jobs;  // and any job. "10" is .10
}
mlDMA getgl(std::uint32_t flags, composite_account* out);

// The text of an account, at most size - 1 characters. What can't be right is mended in the account itself.
char* dspaccount(composite_account*, char* out, int size);
char* straccount(composite_account*, char* out, int size);   // the same
mlDMA defaccount(const char* text, composite_account* out);  // exact numbers only; `out` may be null
// The account of a posting line: fields 3 to 8 of the row. `id` takes its field 1.
char* trnaccount(record_ref, int row, composite_account* out, char* text, int size, char* id = nullptr,
                 int id_size = 0);

// Accounts in records. Rel: in the fields from `field` on, at one occurrence. Subrel: in one field, six
// occurrences for each row. `text` has 40 bytes or is null.
namespace account_parts {
constexpr int all = 0, no_job = 1, pair = 2;  // `mode`; a pair is the account and its first centre
}
char* GetRelGL(int mode, record_ref, int field, int occurrence, composite_account* out, char* text);
char* GetSubrelGL(int mode, record_ref, int field, int row, composite_account* out, char* text);
void PutRelGL(int mode, record_ref, int field, int occurrence, const composite_account*);
void PutSubrelGL(int mode, record_ref, int field, int row, const composite_account*);

// Items, typed as ITEM.SERIAL.LOT.LOCATION with any of the three marks. Every pointer may be null. `quantity`
// is lowered to what the chosen stock holds.
namespace item_look_up {
constexpr std::uint32_t mark_only = 1;     // the whole text is a serial number, lot or location
constexpr std::uint32_t price_breaks = 2;  // in the box
constexpr std::uint32_t mark_alone = 8;    // a mark needs no item and may be of another one
constexpr std::uint32_t labour_only = 0x1000;
constexpr std::uint32_t no_mark_rows = 0x200000, no_unlisted_2 = 0x8000000,
                        no_unlisted_1 = 0x10000000;  // in the list
}
mlDMA getinv(std::uint32_t flags, mlDMA* item, mlDMA* serial, mlDMA* lot, mlDMA* location, amount* quantity);
char* dspinventory(mlDMA item, mlDMA serial, mlDMA lot, mlDMA location, char* out);  // 40 bytes

// Stock. Every document changes it through invmod. Quantities and costs have 4 decimals; a quantity above 0
// adds. `unit_cost` comes in as the cost of an addition (not above 0: the standard cost) and goes out as the
// cost of the movement. With flag::cost_inquiry nothing moves and only the cost is told. The first four
// pointers must point to values, the others may be null; some are changed in place, so pass copies. Gives
// the item's address when it was written.
namespace stock_rule {
constexpr std::uint32_t oldest_first = 1, newest_first = 2;
constexpr std::uint32_t purchase = 4;  // in the item's purchase units; an addition sets the standard cost
constexpr std::uint32_t kit = 0x10, standard_cost = 0x20, average_cost = 0x40, standard_removals = 0x80,
                        markup = 0x8000;
// With flag::keep_caller_cost: where the stock holds too little at that cost, what the movement has really
// cost is told after all.
constexpr std::uint32_t books_follow = 0x10000;
// `added_cost` holds the cents that the line posts, signed as the quantity, 0 included: the stock changes by
// just that. For receipts, also free ones, and for whatever is taken back.
constexpr std::uint32_t posted_value = 0x20000;
// Also of a kit whose components else stand on lines of their own: the components move.
constexpr std::uint32_t whole_kit = 0x40000;
// What is taken back goes as it came, whatever the item is by now: in units of the stock, and as a kit or a
// service only when `kit` says so.
constexpr std::uint32_t as_then = 0x80000;
}
// `taken`: from which stock entries a removal took. Its document keeps that text with the line and hands it
// in again: when the goods are taken back, they return to just those entries; when the line is filed anew, it
// takes from them first. Of goods that came in it tells their entry: filed anew, they stand in its place.
// Empty: not known.
mlDMA invmod(std::uint32_t flags, mlDMA* item, mlDMA* serial, mlDMA* lot, mlDMA* location, amount* quantity,
             amount* counter1, amount* counter2, amount* unit_cost, amount* added_cost, amount* price,
             mlDMA document, std::string* taken = nullptr);
amount unit_cost_of(amount cents, amount quantity);  // the least one that gives the same cents again
amount on_hand(const record_buffer* item);           // the total of its stock entries
amount stock_value(const record_buffer* item);       // in cents, as the books have it
bool stands_for_category(const record_buffer* item);  // "ROSES": any of them
// What the components of a kit cost together, each by what `cost_of` says; 0: it has none.
amount cost_of_components(const record_buffer* kit,
                          const std::function<amount(const record_buffer*)>& cost_of);
amount mark_count(const record_buffer* mark);        // of a serial number, lot or location
// Names stock entries that can't be read, which are faults, and serial numbers and lots whose count isn't
// what the entries hold. Older books that sold more of a lot than there was are named, and not counted.
int check_stock(int db, const std::function<void(const char*)>& tell);
// Parts of invmod, on an item that the caller has read locked and writes. Occurrence 0: every component.
void invadd(int db, std::uint32_t flags, amount* quantity, amount* unit_cost, amount* added_cost,
            record_buffer* item_record, mlDMA* item, mlDMA* serial, mlDMA* lot, mlDMA* location,
            mlDMA document);
int compose(int db, amount* quantity, amount* unit_cost, record_buffer* kit, mlDMA* item, mlDMA* serial,
            mlDMA* lot, mlDMA* location, int occurrence);

// Selection fields of report screens: they take "(FIRST)", "(LAST)", "(ALL)" and texts that name no record.
void showname();  // the argument text may be a name_kind
void showname_emp();
void showgl();
void showjob();
void showinv();

// Drill-down: F1 opens the screen of the record behind the field; from an empty field the record that the
// user settles on there comes back. Screens bind get.shelp_cust and its kin. key::f1: it wasn't meant.
namespace drill {
enum : int {
  named_screen = -1,  // by the edit text, with the task's `handover`
  account = 1,
  item,
  name,
  customer,
  vendor,
  employee,
  mark,
  purchase,
  vendors_number,
  purchase_order,
  order,
  disbursement,
  invoice,
  paycheck,
  time_ticket,
  receipt,
  customers_number,
  journal,
};
}
int superhelp(int db, int kind);
int shelp_any();  // by the table of the field's value; the argument text names the screen of an empty one

// Fonts and report forms
void getfont();                                    // with the argument text "1" those of the printer
int FillStyleBox(const char* prefix, int prompt);  // the prompt's list; -1: there is no form file

// Customers. The first tells the user when the customer has prepayments. The second turns a record whose
// first value is a customer record into the list of his addresses; 0: it names none.
void FindPrepayReceipts(PWS*, mlDMA customer);
int web_list_shipto(record_ref);
void AdjustJob();  // does nothing

// The item list for callers outside the screen
void world_inventory_dir();  // of the text in the field behind the current one
// Mode 1 fills the task's pick_list with the items that hold the words: "$,RED,!BLUE". Then directory_event
// is signalled.
void make_dir_record(const char* request, int mode);
std::string answer_directory_request(const char* request);  // for the conduit: the rows as a record image

void ini_G_get();
