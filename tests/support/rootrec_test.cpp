/*
 * Checks that threads share one global record, while each has a lookup status of its own that
 * begins at 0.
 */
#include <gtest/gtest.h>

#include <thread>

#include "global_record.h"

TEST(global_record, is_one_for_the_process_and_answers_each_thread_for_itself) {
  global_record* global = get_global_record();
  global->lookup_status() = 7;
  std::thread([&] {
    EXPECT_EQ(get_global_record(), global);
    EXPECT_EQ(global->lookup_status(), 0u);
  }).join();
  EXPECT_EQ(global->lookup_status(), 7u);
}
