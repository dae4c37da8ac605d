#pragma once
#include <utility>

#include "fixed_amount.h"

// A sum in parts that are rounded so that no cent is lost.
struct parted {
  amount sum, whole, passed = 0, given = 0;
  amount next(amount share) {
    passed += share;
    const amount due = rounded_product(sum, passed, whole);
    return due - std::exchange(given, due);
  }
};
