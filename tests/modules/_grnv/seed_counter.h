// Somebody sells seed of a sample company.
#pragma once
#include <gtest/gtest.h>
#include "tests/fixtures/session.h"

struct seed_counter : testing::Test {
  sample_company company{"seed"};

  std::string play(const std::string& steps) {
    return company.play("pass Calculate a discount | N\n" + steps);
  }
};
