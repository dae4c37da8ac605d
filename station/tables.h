// What is kept of each open database: the numbers and indexes of its tables.
#pragma once
#include <string>

// Before keep_tables: seed and floral companies have tables and screens of their own. They lie in
// "$seed$.lib" and "$floral$.lib" in the folder `libraries`; "" when only the file is looked at. False, after
// a message: that can't be opened.
bool take_family(int db, const std::string& libraries);

void keep_tables();             // of the company, and from now on of each database that is opened
int missing_functions(int db);  // those that its screens are bound to and no module has; the log names them
void load_global_functions();   // those of the screen GLOBAL, if there is one

// The screen "MAIN MENU", if there is one, runs unseen from the sign-on to the sign-off. On the main thread.
void begin_menu_task();
void end_menu_task();

void read_company_settings();    // again whenever the System Defaults have changed
void follow_company_settings();  // the same, if any station has changed them since
