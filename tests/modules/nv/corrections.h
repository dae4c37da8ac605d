// Invoices on which clerks put mistakes right.
#pragma once
#include "tests/fixtures/invoices.h"

constexpr amount one = quantity_one;

struct corrections : invoices {
  std::string on_invoice(const std::string& steps) { return company.play("open NV\n" + steps); }
};
