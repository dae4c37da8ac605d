// A sample company after three months of ordinary work, so that no list, statement or report is empty.
#pragma once
#include <string>

// Plays `texts`/work.script on the sample company of that file, as its people would have filed all that. Nobody
// stays signed on: the first user to come is still its administrator. "": done; else why not.
std::string add_work(const std::string& company, const std::string& texts);
