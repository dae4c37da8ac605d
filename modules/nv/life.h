// The life of an invoice: what modules/document calls of this module, and the exports that it doesn't have.
#pragma once
#include "modules/document/journal.h"
#include "modules/document/records.h"
#include "modules/selling/credits.h"
#include "modules/selling/currency.h"
#include "nv.h"
#include "tables/nv.h"

constexpr std::int64_t memo_flags = nv::flags::credit_memo | nv::flags::debit_memo;

// The description (life.cpp), and the screens that it serves.
extern const document invoice_document;
namespace invoice_screen {
constexpr int invoices = 0, till = 1, memos = 2;
}
inline nv_block& invoice_of(document_block& b) { return static_cast<nv_block&>(b); }
inline const nv_block& invoice_of(const document_block& b) { return static_cast<const nv_block&>(b); }
inline bool has_memo_terms(const nv_block& m) { return m.terms.flags & terms_flag::credit_memo; }
// A credit memo is shown as what comes back.
inline int sign_of(const nv_block& m) { return has_memo_terms(m) ? -1 : 1; }
// Whatever is entered on the screen of memos, or names the invoice that it credits, is a memo. So is one that
// is corrected at the till, which has no field for terms.
void keep_memo_terms(nv_block&);

// life.cpp
int ini();
int did_it_change_nv();
int invoice_field();
int date_field();

// checks.cpp
bool check_invoice(document_block&);
bool may_undo_invoice(document_block&);
std::vector<mlDMA> linked_documents(const document_block&);
int credit_invoice();
// The centres in the head of an invoice; of none: the usual one.
composite_account department_of(const record_buffer* invoice);
void put_credited(nv_block&, mlDMA invoice);  // 0: none, or none yet
void credit_sale(nv_block&, mlDMA invoice);   // whose number stands in the field
// A filed memo shows the jobs and the departments of the invoice that it names. Before the line gets another
// item, which may have been sold for others.
void leave_credited_line(const nv_block&, int line);
int flag_field();

// showing.cpp
std::string show_invoice(document_block&);
std::string stored_terms(const nv_block&);
const char* refuses_invoice(const document_block&, const record_buffer*, bool browsing);
std::vector<std::string> invoice_row(const document_block&, record_buffer*);
int compare_invoice(document_block&, int prompt, record_buffer*);

// returns.cpp. Of a credit memo: the invoice that it names, what that has charged for the goods of a line,
// and the tax on all.
record_ptr credited_sale(const nv_block&);
record_ptr named_sale(const nv_block&);  // whatever the terms are
bool credits_untaxed_sale(const nv_block&);
std::optional<former_charge> charged_on_credited(const sale_block&, int line);
bool has_former_price_of_credited(const nv_block&, int line);  // the invoice sells at another one by now
// A filed memo's wrong item is put right before its invoice's: the price and tax mark that were typed there
// are meant for the right one. Else that has the price for as many as were sold. False: nothing.
bool charge_as_misnamed(nv_block&, mlDMA former, int line);
// So much of what comes back on a line was on others of the invoice, with another price or tax.
amount charged_otherwise(const nv_block&, int line);
// Of each line: so much was sold by other departments than the one that gets it all. One that has sold none
// of the goods was typed, and is meant.
std::vector<amount> sold_by_others(const nv_block&);
// So much of what a credit memo gave back is charged again on a line with another price or tax.
amount charged_again_otherwise(const nv_block&, int line);
amount put_back_already(const nv_block&, int line);  // where a job had taken the goods
amount tax_given_back(const nv_block&, const coming_back&, amount by_rate);
void forget_costs_of_credited(const nv_block&);  // another invoice is named: those of the former one go
void put_costs_of_credited(const nv_block&);  // the unit costs of what comes back; typed ones stay

// What an invoice has posted as the cost of some goods, and what its memos have left of that.
struct cost_of_sold {
  amount quantity = 0, cents = 0, quantity_left = 0, cents_left = 0;
  amount sold_early = 0;  // a quantity that came so long ago that only what there is now tells its cost
  int parts = 0;          // each may have lost a cent
  bool is_told = true;    // no part has a typed cost, or came too long ago: the last one may bring the rest

  void sell(amount more, amount cost);
  void give_back(amount back, amount cost, bool typed);
  amount cost_of(amount back) const;
  // Gives the cents, which a unit cost can't tell of many pieces. One that was typed makes its own.
  amount give_back_at(amount unit_cost, amount back, bool typed);
};
using sold_goods = std::array<mlDMA, 3>;  // item, serial number, lot
using costs_of_sold = std::map<sold_goods, cost_of_sold>;
costs_of_sold costs_left(const nv_block&, const record_buffer* sale);

bool may_credit(const nv_block&);
bool is_as_filed(const nv_block&, int line);  // of the same invoice, too
bool memos_still_fit(const nv_block&);
void give_back_at_home(const filing&);

// The jobs and departments that an invoice was charged to: goods go back to those of the line that has sold
// them, all else to the job of the whole invoice.
struct credited_parts {
  struct posting {
    int line;
    mlDMA item;
    composite_account to;
  };

  struct sold_part {
    amount quantity, price;
  };
  struct goods_back {
    mlDMA item, serial, lot;
    amount quantity, price;
    mlDMA department;    // 0: any
    std::string grower;  // "": any, as at firms that have none
  };

  credited_parts(const nv_block&, const record_buffer* sale);  // null: none
  // The line of the invoice whose goods these are: of their grower and department, with as many left and at
  // their price, where there is one. The next ones find them gone.
  int take(const nv_block&, const goods_back&);
  std::vector<int> lines_back(const nv_block&, const record_buffer* memo,
                              const std::function<mlDMA(int line)>& department);
  // Account 0: that of its sale. Null: none.
  const composite_account* posted_for(mlDMA item, mlDMA account, int line) const;
  // What a memo has posted to `account` for the goods may have been sold on another one.
  const composite_account* sold_for(mlDMA item, mlDMA account, int line) const;
  mlDMA department_of_line(int line) const;
  mlDMA job_of(mlDMA item, int line) const;  // item 0: a line without goods

  const record_buffer* sold;
  std::vector<posting> posted;
  std::map<int, sold_part> left;                     // by line
  std::map<mlDMA, std::vector<int>> lines_of_memos;  // those of the invoice, for each of a memo's
  mlDMA job_of_all = 0;
};

// memos.cpp. Where the invoice has sold until now, and its credit memos have brought that back.
struct sold_before {
  explicit sold_before(const filing&);
  bool move_memos() const;  // once it is posted

  const filing& f;
  std::optional<credited_parts> former = {};
};
void note_where_sold(const filing&);  // of a memo that is voided
void go_where_sold(const filing&);

// storing.cpp. Amounts as they go into the books: in the home currency, a credit memo's below 0.
struct invoice_amounts {
  column lines;
  amount tax, on_account, cash, paid;
};
bool store_invoice(filing&);
bool unpost_invoice(filing&, undo);
bool post_refund(filing&);                       // of one that is voided
void turn_quantities(record_handle, int field);  // of a credit memo: what comes back is a sale below 0

// currency.cpp: an invoice keeps the currency that it was made in, and its figures in that.
currency_figures figures_of(const nv_block&);
void show_in_its_currency(document_block&);

// showing.cpp: account 0 where the item has none.
composite_account sales_account_of_item(const nv_block&, const record_buffer* invoice, int line);

// posting.cpp
bool post_invoice(filing&, const invoice_amounts&);

// goods.cpp
bool sells_stock(const filing&, int line);     // an item that is held in stock
bool stored_version_stands(const filing&);     // what it has taken and delivered hasn't been given back
bool returned_goods_are_there(const filing&);  // false, after a message: one has been sold to another since
void give_stock_back(const filing&, const std::vector<bool>& staying = {});  // but for these lines

// delivery.cpp: the order or quotation that it delivers.
enum class shipped_from { no_order, order, standing_order };
shipped_from ship_order(filing&, mlDMA order);
void reopen_order(const filing&, undo why);
bool may_deliver_again(const nv_block&);  // a voided invoice, when others may have since
