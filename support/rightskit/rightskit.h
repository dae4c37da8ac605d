// Who may sign on, what he may do, and what the company or he has set for the named options.
//
//   if (!user_has_right(area::sales, 9, may::open)) return popscreen();
//   get_setting(nullptr, 0, "PIM", letters);
//
// Users stand in the table "users" of the company. The administrator holds every area and every right but the
// limit to a salesman's own documents, which counts only when it's given expressly.
#pragma once
#include "mem_block.h"

namespace area {
constexpr std::uint32_t ledger = 1, purchases = 2, sales = 4, inventory = 8, payroll = 0x10,
                        station_setup = 0x40, jobs = 0x800, balances = 0x70000, purchase_orders = 0x100000,
                        orders = 0x200000,
                        serials = 0x400000, time_tickets = 0x800000, reports = 0x6000000,
                        first_centre_postings = 0x8000000, administrator = 0x10000000;
constexpr std::uint32_t seed = 0x80, agronomy = 0x100;  // of the second word
}
namespace may {
constexpr std::uint32_t open = 1, file = 2, edit = 4, void_document = 8, remove = 0x10, setup = 0x20,
                        refile = 0x40, remove_document = 0x80, own_salesman_only = 0x100, special = 0x8000;
}
// The functions for which rights are given, each with its area.
namespace right_to {
constexpr int accounts = 3, journal = 7, periods = 15, exchange_rates = 16;            // ledger
constexpr int vendors = 6, checks = 18, purchase_invoices = 20, purchase_orders = 26;  // purchases
constexpr int recommendations = 0, customers = 5, sales_invoices = 9, tax_places = 12, receipts = 21,
              point_of_sale = 22, sales_orders = 27, job_billing = 35, quotations = 42;        // sales
constexpr int items = 10, serials = 11, inventory_changes = 41, processing = 46, blends = 74;  // inventory
constexpr int payroll_batch = 8, employees = 13, time_tickets = 14, paychecks = 17;            // payroll
constexpr int jobs = 35;                                                                       // jobs
constexpr int printers = 31;  // any of ledger to payroll
}

// Signing on. Names don't care for letter case. A wrong name is refused like a wrong password, and after five
// failures each try takes five seconds.
bool has_users();  // with a password: the others can't sign on yet
int create_administrator(const char* user, const char* password);  // only while there are none; may be listed
int sign_on(const char* user, const char* password);               // not 0: he is the user of this station
void sign_off();
int set_password(const char* user, const char* new_password);  // one's own, or as administrator

// The users of the company. Once it has some, only administrators change them, and one who may sign on always
// remains: false after a message.
struct user_right {
  std::uint32_t area;
  int function;
  std::uint32_t rights;
};
struct user_account {
  std::string name, full_name;
  std::uint32_t areas[2] = {};
  std::vector<user_right> rights;  // count in his areas only
  bool may_sign_on = true;
  std::uint64_t salesman = 0;         // a name
  std::vector<std::string> settings;  // his own: "KEYWORD=value"
  bool has_password = false;          // only told
};
std::vector<user_account> all_users();                     // by name
bool put_user(const user_account&, const char* password);  // a new one, or anew; "" keeps his password
bool remove_user(const char* name);
std::uint64_t user_salesman();  // of whoever is signed on, 0: none

// Rights of the user. Refusals tell him, unless the task is quiet. One of the areas, and of the rights, is
// enough.
int user_has_module(std::uint32_t areas);
int user_has_module2(int word, std::uint32_t areas);  // of a further word: 1
int user_has_right(std::uint32_t areas, int function, std::uint32_t right);

// Named options, in any letter case. Not 0: there is a value. `defaults` is the company's settings record,
// null: the one of the task's database. Scope 0 takes the user's own value when he has one, -1 only the
// company's. `out` takes out_max + 1 bytes.
int get_setting(const record_buffer* defaults, int scope, const char* keyword, char* out,
                std::size_t out_max = 99);
bool setting_is_on(const char* keyword, int scope = 0);                 // its value begins with Y or y
int put_setting(int database, const char* keyword, const char* value);  // as administrator; "" removes it

// Passwords that people type are kept as salted hashes of at most 99 characters. Callers wipe what was typed.
int hash_password(const char* typed, char* out, std::size_t out_max);
int password_matches(const char* stored, const char* typed);
bool is_password_hash(const char* stored);  // else a clear text of an older database, to be replaced

// Passwords that the program has to send on lie in a file of their own beside the task's database.
int get_secret(const char* key, char* out, std::size_t out_max);
int put_secret(const char* key, const char* value);
