// The sizes of paper and envelopes that the definition screen offers.
#include "screens.h"
#include "textops/textops.h"

// A few letters are enough to name one.
// clang-format off
const std::vector<paper_size> paper_sizes = {
    {"Letter",            "L?T*",       850,  1100},
    {"Legal",             "L?G*",       850,  1400},
    {"Executive",         "EX*",        750,  1050},
    {"Statement",         "S*",         550,  850},
    {"Check",             "CH*",        850,  700},
    {"Folio",             "FO*",        850,  1300},
    {"Quarto",            "Q*",         846,  1083},
    {"Tabloid",           "T*",         1100, 1700},
    {"Ledger",            "L?D*",       1700, 1100},
    {"10 x 14",           "1*",         1000, 1400},
    {"A3",                "A3*",        1169, 1654},
    {"A4",                "A4*",        827,  1169},
    {"A5",                "A5*",        583,  827},
    {"B4",                "B4*",        984,  1394},
    {"B5",                "B5*",        717,  1012},
    {"Greenbar",          "G*",         1350, 1100},
    {"Fanfold Standard",  "F???????S*", 850,  1200},
    {"Fanfold Legal",     "F???????L*", 850,  1300},
    {"C Sheet",           "C *",        1800, 2400},
    {"D Sheet",           "D*",         2400, 3600},
    {"E Sheet",           "E *",        3600, 4800},
    {"Env #9",            "ENV #9*",    388,  888},
    {"Env #10",           "ENV #10*",   413,  950},
    {"Env #11",           "ENV #11*",   450,  1038},
    {"Env #12",           "ENV #12*",   450,  1100},
    {"Env #14",           "ENV #14*",   500,  1150},
    {"Env B4",            "ENV B4*",    984,  1390},
    {"Env B5",            "ENV B5*",    693,  984},
    {"Env B6",            "ENV B6*",    693,  492},
    {"Env C3",            "ENV C3*",    1276, 1803},
    {"Env C4",            "ENV C4*",    902,  1276},
    {"Env C5",            "ENV C5*",    638,  902},
    {"Env C65",           "ENV C65*",   449,  902},
    {"Env C6",            "ENV C6*",    449,  638},
    {"Env DL",            "ENV D*",     433,  866},
    {"Env Italy",         "ENV I*",     433,  906},
    {"Env Monarch",       "ENV M*",     388,  750},
    {"Env Personal",      "ENV P*",     363,  650},
};
// clang-format on

const paper_size* paper_named(const std::string& name) {
  // The test counts as 0 or 1, so a leading brace is skipped and other names are taken from their
  // first letter.
  std::string text = name.substr(name.starts_with('{'));
  // The patterns are in capitals, so the name is raised to match them. This works on the copy; the
  // caller's text stays as it is.
  text_upper(text.data());
  // The matcher gives 0 for a match, and the first match wins, so the order of the list counts.
  // "ENV C65" fits the pattern of Env C6 too, and is found rightly because Env C65 stands before
  // it. "leg" becomes "LEG", fails "L?T*" and fits "L?G*", which gives Legal. A new size with a
  // wide pattern belongs after the narrower ones that it would cover.
  for (const paper_size& size : paper_sizes)
    if (!text_match_wild(size.pattern, text.c_str())) return &size;
  // An empty name ends here as well, since each pattern asks for at least one letter or digit. A
  // result that isn't null points into the constant list and stays good while the program runs.
  return nullptr;
}
