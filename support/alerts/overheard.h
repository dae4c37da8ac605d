// For a program that works a quiet screen (flag::quiet): what that would have told and asked meanwhile.
#pragma once
#include <string>
#include <vector>

struct PWS;

struct overheard_alerts {
  overheard_alerts();               // of this thread
  explicit overheard_alerts(PWS*);  // of a screen that has its own; it stays until this has ended
  ~overheard_alerts();
  overheard_alerts(const overheard_alerts&) = delete;
  std::vector<std::string> texts;  // each once
  char choice = 0;  // answers questions with named choices, such as 'D' to "void or delete"; 0: Esc does
  std::vector<std::string> agreed;  // questions that are answered with Yes,
  std::string declined;             // and the last that was answered with No
  PWS* const screen = nullptr;
  overheard_alerts* const outer = nullptr;
};
