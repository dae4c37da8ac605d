// Where an amount is booked: a G/L account, up to four profit or cost centres, and a job. Users write it as
// ACCOUNT.C1.C2.C3.C4+JOB (get/get.h).
#pragma once
#include "mem_block.h"

struct composite_account {
  mlDMA account = 0, centres[4] = {}, job = 0;  // 0: absent

  // The parts as records keep them, one behind the other: 0 the account, 1 to 4 the centres, 5 the job.
  static constexpr int parts = 6;
  mlDMA& operator[](int n) { return n == 0 ? account : n == parts - 1 ? job : centres[n - 1]; }
  mlDMA operator[](int n) const { return n == 0 ? account : n == parts - 1 ? job : centres[n - 1]; }
  bool operator==(const composite_account&) const = default;
};
static_assert(sizeof(composite_account) == 48);
