// For tests that print: paper is drawn with the help of the main thread, which runs without a display.
#pragma once
#include "platform/main_thread.h"

struct with_main_thread : testing::Environment {
  void SetUp() override { start_main_thread(true); }
  void TearDown() override { stop_main_thread(); }
};
[[maybe_unused]] static testing::Environment* const environment =
    testing::AddGlobalTestEnvironment(new with_main_thread);
