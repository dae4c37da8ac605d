// Reading a whole database and telling what is wrong with it.
#pragma once

// Calls `tell` for each fault and gives their number. Other stations may go on working meanwhile, but wait
// with what they want to write.
int check_database(int db, const std::function<void(const char* fault)>& tell);
