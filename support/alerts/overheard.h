// For a program that works a quiet screen (flag::quiet): what that would have told and asked meanwhile.
#pragma once
#include <string>
#include <vector>

struct overheard_alerts {
  overheard_alerts();
  ~overheard_alerts();
  overheard_alerts(const overheard_alerts&) = delete;
  std::vector<std::string> texts;  // on this thread, each once
  char choice = 0;  // answers questions with named choices, such as 'D' to "void or delete"; 0: Esc does
  overheard_alerts* const outer;
};
