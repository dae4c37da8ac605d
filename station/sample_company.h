// A company made from readable texts (library/company/README.md tells how they are written).
#pragma once

// Fills the company in slot 1, whose tables are kept, from the files of the folder in the order of their
// names. "": done. Else file, line and cause of the first line that couldn't be taken. `worked`: three months
// of work will be filed up to today, and the books open before them.
std::string fill_company(const std::string& folder, bool worked = false);
