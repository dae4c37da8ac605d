// The clock of all benchmarks, and what they print: a line for each figure with its goal, and last the
// smallest ratio of what was reached to its goal. 1.00 or more means that all are met.
#pragma once
#include <chrono>

inline double worst = 1e9;

inline double now_ms() {
  const auto now = std::chrono::steady_clock::now().time_since_epoch();
  return std::chrono::duration<double, std::milli>(now).count();
}

inline void print_figure(const std::string& what, double measured, const char* unit, const char* kind = "",
                         double goal = 0) {
  const int decimals = measured < 10 ? 3 : measured < 1000 ? 1 : 0;
  std::printf("%-64s %9.*f %s", what.c_str(), decimals, measured, unit);
  if (*kind) std::printf(", %s %g", kind, goal);
  std::puts("");
}

inline void at_most(const std::string& what, double measured, const char* unit, double goal) {
  print_figure(what, measured, unit, "goal: at most", goal);
  worst = std::min(worst, goal / std::max(measured, 1e-6));
}

inline void at_least(const std::string& what, double reached, const char* unit, double goal) {
  print_figure(what, reached, unit, "goal: at least", goal);
  worst = std::min(worst, reached / goal);
}

inline void print_worst() { std::printf("worst %.2f\n", worst); }
