// The life of a workstation: from its databases to the last window.
//
//   if (start_station({.company = "~/books/company.dat"})) run_station();
//   end_station();
#pragma once
#include <string>

struct station_start {
  // File, or its folder; "": what station.ini names, else the company in the user's own folder.
  std::string company = {};
  bool headless = false;
  bool played = false;  // by a script: nobody is there to read why it can't start
};
bool start_station(const station_start&);  // on the main thread. False, after a message: it can't run
void run_station();                        // sign-on and menu, until the user has left
void end_station();

// Asks each open task to end, one after the other; a user who wants to go on keeps them open. `urgent`: asks
// nobody. From any thread.
void leave_station(bool urgent = false);
void sign_off_station();  // the same, then the next user signs on

// The day that this station takes for today, whatever the clock says; 0: the clock's again. On the main
// thread.
void set_station_day(std::uint16_t day);

std::string usual_company();  // where the user's own company lies

std::string program_folder();  // where kelmar and the system library lie, with its last slash
