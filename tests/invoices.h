// What the sample company's books say after invoices were filed, for tests that look at them.
#pragma once
#include <gtest/gtest.h>

#include <map>

#include "get/get.h"
#include "modules/document/records.h"
#include "seriesdefs/seriesdefs.h"
#include "session.h"
#include "tables/ar.h"
#include "tables/gl.h"
#include "tables/inventory.h"
#include "tables/name.h"
#include "tables/nv.h"

using figures = std::map<std::string, amount>;

struct invoices : testing::Test {
  sample_company company;
  const int db = company.open();
  const figures first_accounts = all_accounts(), first_customers = all_customers(), first_stock = all_stock();

  void TearDown() override { EXPECT_EQ(company.check(), ""); }

  std::vector<mlDMA> all(table_slot table) const {
    std::vector<mlDMA> addresses;
    for (mlDMA at = mlfirst(db, get_global_record()->tables[table][db].number); at; at = mlget(db, at, 1))
      addresses.push_back(at);
    return addresses;
  }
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

 private:
  figures each(table_slot table, const std::function<amount(const record_buffer*)>& figure) const {
    figures found;
    for (const mlDMA at : all(table))
      if (const record_ptr r = read_of(db, table, at)) found[text_in(r.get(), 1)] = figure(r.get());
    return found;
  }
  figures all_accounts() const {
    return each(T_GL, [](auto* r) { return fixed_int(r, gl::fixed::balance); });
  }
  figures all_customers() const {
    return each(T_NAME, [this](auto* r) {
      return fixed_int(read_of(db, T_CUSTOMER, occ_value(r, name::value::customer, 1)).get(),
                       ar::fixed::balance);
    });
  }
  figures all_stock() const { return each(T_ITEM, on_hand); }
  static figures since(const figures& first, figures now) {
    for (const auto& [number, figure] : first) now[number] -= figure;
    std::erase_if(now, [](auto& entry) { return !entry.second; });
    return now;
  }
};
