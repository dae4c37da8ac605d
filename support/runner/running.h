// A program while it runs.
#pragma once
#include "runner.h"
#include "scriptcomp/scriptcomp.h"

struct PWS;

struct running_program {
  std::string name, screen;  // the latter is empty without a launch screen
  std::unique_ptr<zex_program, decltype(&zex_free)> compiled{nullptr, zex_free};
  program_entry entry = nullptr;  // of a built-in one
  program_section section = nullptr;

  const PWS* owner = nullptr;  // screens that it opens for its report share it
  bool at_once = false;        // prints to the screen as soon as that is shown
  bool is_guest = false;       // has no screen of its own, and runs through in one that it was lent
  bool main_waits = false;     // for the screen to end
  bool printing = false, has_destination = false;
};
using program_ptr = std::unique_ptr<running_program>;

// Null: there is none, or it doesn't compile, which has been told and sets `faulty`.
program_ptr find_program(const std::string& name, bool* faulty);

// The program that was started for the calling task's screen, once; null when it was opened by its own name.
program_ptr take_offered_program();

void attach(program_ptr);  // to the calling task's report area
void run_without_screen(program_ptr);
