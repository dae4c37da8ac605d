// Master records as people enter them: names, customers, vendors, employees, items, serial numbers, accounts.
//
// A card holds what a screen shows of a record, as texts: amounts and dates as records keep them, marks as
// "Y" or "", and in place of a link the number of the record that it leads to.
//
//   const master_kind& kind = *master_kind_named("AR");
//   const card before = read_card(db, kind, find_master(db, kind, "MILLER"));
//   card now = before;
//   now["LIMIT"] = {"500000"};
//   const card_result filed = file_card(db, before, now);
//
// These records carry balances and stock that other stations change all day. So nothing is locked while a
// card is looked at: filing locks the record, reads it again, and writes only what differs between the two
// cards. Nothing here asks for rights or shows a refusal; both are the caller's.
#pragma once
#include <span>
#include "global_record.h"
#include "slotio/items.h"

// The table of statement forms, which stations don't keep at hand (global_record.h).
constexpr table_slot T_STATEMENT_FORM = TABLE_COUNT;

// Where the accounts of a list have their parts: on line n the account and its first centre are a field's
// values 2n - 1 and 2n, or each the n-th of its own field. 0: there is no such part.
struct account_columns {
  int account, first_centre = 0;  // 0: in pairs
  int centres[3] = {};
  int job = 0;
};

struct master_field {
  enum form_kind : std::uint8_t {
    text,     // one item, or all `lines`
    number,   // at a fixed place
    day,      // the same, a date
    mark,     // bits at a fixed place
    letter,   // one of the `letters`, each of which stands for a bit from `bits` on
    code,     // `letters` is in the field's comma list
    link,     // to a record of `target`
    documents,  // the same of any table; shown, and the screen's field leads to them (get.shelp_any)
    account,  // `parts` values from `item` on
    derived   // worked out by `read`; stored by `write`, where there is one
  };
  const char* label;
  form_kind form;
  int field = 0, item = 1;
  fixed_place place = {};
  std::int64_t bits = 0;
  const char* letters = "";
  table_slot target = T_NAME;
  int parts = 0;
  const account_columns* columns = nullptr;  // of accounts in a list
  bool across = false;  // of an account: they lie in as many fields, at one item
  std::vector<std::string> (*read)(int db, const record_buffer*) = nullptr;
  void (*write)(record_buffer*, const std::vector<std::string>&) = nullptr;

  int decimals = 0;      // implied in its texts
  bool lines = false;    // a list
  bool shown = false;    // never written
  bool in_part = false;  // lies in the customer's, vendor's or employee's record, not in the name
  bool caption = false;  // `read` looks at no record, so it stands on a new card, too
  int list = 0;          // columns of one list are written together, so that its lines stay whole
  // No two lines of its list are meant to have the same here, or in all such columns.
  bool names_line = false;
};

struct card;
struct card_result {
  mlDMA address = 0;       // 0: refused
  std::string why;         // "" when the record manager has told already
  const char* label = "";  // the field at fault,
  int line = 1;            // and its line
};

// Of a variety, which are told where they are typed, and when it is filed.
constexpr char decimal_in_number[] = "Decimal is not allowed in inventory number";
constexpr char stock_account_without_stock[] =
    "Non-depleting items must not post to inventory GL - select different account(s)";

// By the marks on the account's own screen.
constexpr char no_receivable_account[] =
    "This is no receivable account:\rit isn't marked as \"Customers' balances\".";
constexpr char no_payable_account[] =
    "This is no payable account:\rit isn't marked as \"Vendors' balances\".";

struct master_kind {
  const char *screen, *noun;  // "AR", "customer"
  table_slot table;
  std::size_t longest_key;
  std::uint32_t area;  // of the rights; 0: those of any kind of name will do
  int function;
  std::vector<master_field> fields;  // the key first
  int part_link = 0;                 // the name's value that leads to the record in `part_table`
  table_slot part_table = T_NAME;

  // The rules of this kind: what is refused, and what follows from the fields. `stored` is the record as it
  // was, null for a new one; `part` is null where the kind has none.
  card_result (*settle)(int db, const record_buffer* stored, record_buffer* record, record_buffer* part);
  const char* (*in_use)(const record_buffer* record, const record_buffer* part);  // why it must stay, or null
  // What changes in other records along with one that has just been written or, for address 0, deleted; `stored`
  // is the record as it was. Within the same change. False: that can't be.
  bool (*follow)(int db, const record_buffer* stored, mlDMA address) = nullptr;
  const char* logged_as = nullptr;  // the change log keeps its versions under this name; null: it doesn't
};
std::span<const master_kind> master_kinds();  // of the company's family
const master_kind* master_kind_named(const char* screen);  // null: there is none
const master_kind* master_kind_of(table_slot);             // the plain one

using card_lines = std::vector<std::string>;  // without empty ones at the end
card_lines lines_of(record_handle, int field);
void put_lines(record_handle, int field, const card_lines&);

struct card {
  const master_kind* kind = nullptr;
  mlDMA address = 0;      // 0: a new one
  bool complete = false;  // a customer's card is also that of a name that isn't a customer yet
  std::vector<card_lines> fields;

  card_lines& operator[](std::string_view label);  // the kind must have it
  std::string key() const { return fields[0].empty() ? "" : fields[0][0]; }
};

// Serial numbers and lots need only differ among those of one item. Links to lots name the variety too: SOY12.A7.
inline bool is_numbered_by_item(table_slot table) { return table == T_AUX || table == T_LOT; }
std::string text_of_link(int db, table_slot, mlDMA);

constexpr int statement_lines = 200, statement_columns = 26;  // the most that a statement form has

// Finding. "AR", "AP" and "EMP" go by the name's address; a serial number may be written ITEM.NUMBER.
mlDMA find_master(int db, const master_kind&, const std::string& key);
std::string number_of(int db, table_slot, mlDMA);
mlDMA master_at(int db, const master_kind&, mlDMA any);  // the name of a customer's record; 0: another kind
// The next (1) or previous one (-1) of the kind, from a record, else from a key, else from the end.
mlDMA step_master(int db, const master_kind&, mlDMA from, const std::string& key, int direction);

card read_card(int db, const master_kind&, mlDMA);  // address 0, or no such record: an empty card
card_lines read_field(int db, const record_buffer*, const master_field&);  // one alone, of those not `in_part`
card_result file_card(int db, const card& before, const card& now);
// What `now` changes though somebody else has changed it to something else since `before` was read: numbers
// of the kind's fields. file_card refuses these. Whoever knows of them goes on from what is on file: he puts
// that into `before`.
std::vector<std::size_t> changed_by_others(const card& before, const card& now, const card& on_file);
// `now` with what others have changed in a field, or in the lines of a list, told by its columns. Where both
// have changed the same, `own_count` decides.
card with_changes_of_both(card now, const card& before, const card& on_file,
                          const std::vector<std::size_t>& columns, bool own_count);
std::vector<std::size_t> columns_with(const master_kind&, std::size_t field);  // of its list; else it alone

// Only what nothing refers to. A name stays as long as it is something else too.
card_result delete_master(int db, const master_kind&, mlDMA);

// The named options (rightskit/rightskit.h) whose value is an account follow when that gets another number.
bool is_account_option(const std::string& keyword);

// Employees' hourly rates have as many decimals as the company pays with, 2 to 4 by this option. Inside the
// change that sets it anew, all rates follow. Gives "", or whose rate would lose a decimal.
constexpr const char* pay_rate_option = "PAY_RATE_DECIMAL";
std::string convert_hourly_rates(int db, const std::string& option_before, const std::string& option_now);
