// For tests of invoices: what the sample company's books say after some were filed, and steps of scripts.
#pragma once
#include <gtest/gtest.h>

#include <map>

#include "get/get.h"
#include "modules/document/records.h"
#include "rightskit/rightskit.h"
#include "seriesdefs/seriesdefs.h"
#include "session.h"
#include "tables/ar.h"
#include "tables/gl.h"
#include "tables/inventory.h"
#include "tables/ko.h"
#include "tables/name.h"
#include "tables/nv.h"

using figures = std::map<std::string, amount>;

// The members are set up in the order they stand: company exists before open() gives db, and the
// three first_ maps are read through db. Placed above either of them, a map would be read from
// books that aren't open yet.
struct invoices : testing::Test {
  sample_company company;
  const int db = company.open();
  figures first_accounts = all_accounts(), first_customers = all_customers(), first_stock = all_stock();

  // Runs behind the tests built on this, so a test whose own expectations held still fails when
  // check() has something to say.
  void TearDown() override { EXPECT_EQ(company.check(), ""); }

  // Goes on with mlget, one step at a time, until an address of 0 ends the walk; a table without
  // records gives an empty vector.
  std::vector<mlDMA> all(table_slot table) const {
    std::vector<mlDMA> addresses;
    for (mlDMA at = mlfirst(db, get_global_record()->tables[table][db].number); at; at = mlget(db, at, 1))
      addresses.push_back(at);
    return addresses;
  }
  // Compares text 1 of the records in turn, and the first that matches wins. The answer is 0 when
  // none does.
  mlDMA address_of(table_slot table, const std::string& number) const {
    for (const mlDMA at : all(table))
      if (text_in(read_of(db, table, at).get(), 1) == number) return at;
    return 0;
  }
  record_ptr read(table_slot table, const std::string& number) const {
    return read_of(db, table, address_of(table, number));
  }
  amount invoice_figure(const std::string& number, fixed_place place) const {
    return fixed_int(read(T_INVOICE, number).get(), place);
  }
  std::string next_number() const {
    char number[100];
    get_module_setting(db, "nv", "nv", 0, "", number);
    return number;
  }

  // What has changed since the test began, by number: cents, and quantities with 4 decimals.
  figures accounts() const { return since(first_accounts, all_accounts()); }
  figures customers() const { return since(first_customers, all_customers()); }
  figures stock() const { return since(first_stock, all_stock()); }
  // Moves the starting point of all three maps at once, so a test can file something to prepare
  // and then see only what the next step changes.
  void count_from_now() {
    first_accounts = all_accounts();
    first_customers = all_customers();
    first_stock = all_stock();
  }

 private:
  // Text 1 is the key: of two records with the same number the later one's figure stands. A record
  // that read_of doesn't give is left out.
  figures each(table_slot table, const std::function<amount(const record_buffer*)>& figure) const {
    figures found;
    for (const mlDMA at : all(table))
      if (const record_ptr r = read_of(db, table, at)) found[text_in(r.get(), 1)] = figure(r.get());
    return found;
  }
  figures all_accounts() const {
    return each(T_GL, [](auto* r) { return fixed_int(r, gl::fixed::balance); });
  }
  // The balance isn't in the name record: its value customer holds the address of the customer
  // record, which is read for it. The key is still the name's own text 1, such as BAKER.
  figures all_customers() const {
    return each(T_NAME, [this](auto* r) {
      return fixed_int(read_of(db, T_CUSTOMER, occ_value(r, name::value::customer, 1)).get(),
                       ar::fixed::balance);
    });
  }
  figures all_stock() const { return each(T_ITEM, on_hand); }
  static figures since(const figures& first, figures now) {
    // now is a copy and becomes the difference: 1000 before and 6350 after leave 5350. A number
    // that has gone since is made by [] as 0, so it shows minus its first figure.
    for (const auto& [number, figure] : first) now[number] -= figure;
    // Without the zeros a test can compare with a map of just the numbers it expects to move, and
    // an empty map means that nothing did.
    std::erase_if(now, [](auto& entry) { return !entry.second; });
    return now;
  }
};

const std::string shovels = "open NV\nenter BAKER | | 2 | SHOVEL\n";  // 50.00 and 3.50 tax
const std::string filed = "press F10\nexpect @ = Add:\nexpect NM empty\n";

inline std::string told(const std::string& text, const std::string& answer = "") {
  return "message " + text + "\nanswer " + answer + "\n";
}
inline std::string undone(const std::string& letter) { return "press F8\n" + told("or delete", letter); }
inline std::string recall(const std::string& number) {
  return "go NV\nenter " + number + "\nexpect @ = Select:\n";
}

// With the administrator signed on here too, to set things up.
struct invoice : invoices {
  void SetUp() override {
    ASSERT_TRUE(create_administrator("ANNA", "secret"));
    ASSERT_TRUE(sign_on("ANNA", "secret"));
  }
  // may::open is added whatever the caller passes, so rights of 0 still give a clerk who may open
  // sales invoices.
  void add_clerk(std::uint32_t rights) {
    ASSERT_TRUE(put_user({"DANA",
                          "",
                          {area::sales | area::inventory},
                          {{area::sales, right_to::sales_invoices, may::open | rights}},
                          true,
                          address_of(T_NAME, "DANA")},
                         "secret"));
  }
  mlDMA add_order(const char* ordered, int flags = 0, const char* invoices_left = "-1",
                  const char* cycle = "") {
    record_ptr order(rcalc(db, get_global_record()->tables[T_ORDER][db].number));
    // Occurrence 0 puts the lines of a field in one go, parted by \xFF. The literal of the unit
    // price is split there because a hex escape takes in the hex digits behind it, and \xFF2 would
    // be one character too large.
    const std::pair<int, const char*> texts[] = {{ko::text::number, "500"},
                                                 {ko::text::ordered, ordered},
                                                 {ko::text::open, ordered},
                                                 {ko::text::description, "Rake\xFFRake"},
                                                 {ko::text::unit_price,
                                                  "200000\xFF"
                                                  "200000"},
                                                 {ko::text::invoices_left, invoices_left},
                                                 {ko::text::standing, cycle}};
    for (const auto& [field, text] : texts) occ_put_text(order.get(), field, 0, text);
    occ_put_value(order.get(), ko::value::customer, 1, address_of(T_NAME, "BAKER"));
    for (int line : {1, 2}) occ_put_value(order.get(), ko::value::item, line, address_of(T_ITEM, "RAKE"));
    put_fixed_int(order.get(), ko::fixed::flags, flags);
    // The order is written first because rcwrtd gives the address that the item's record keeps
    // below, where rakes_order() reads it.
    const mlDMA address = rcwrtd(db, order);
    record_ptr rake = lock_of(db, T_ITEM, address_of(T_ITEM, "RAKE"));
    occ_put_value(rake.get(), inventory::value::orders, 1, address);
    rcwrtd(db, rake);
    return address;
  }
  std::string order_text(int field) const { return occ_text(read(T_ORDER, "500").get(), field, 0); }
  amount order_flags() const { return fixed_int(read(T_ORDER, "500").get(), ko::fixed::flags); }
  mlDMA rakes_order() const { return occ_value(read(T_ITEM, "RAKE").get(), inventory::value::orders, 1); }
};
