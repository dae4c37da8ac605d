// The file of a report, NAME.R$G: the definition, and behind it the program made from it. All lines end in
// CR LF and begin with a tag of ten characters; of the definition a '!' follows, which makes it a comment of
// the program:
//
//   {B1      }! SALES                         a value of the head
//   {        }! Mask:                         what the next line holds
//   {M2-1    }! '        '?###,###^##         a whole field; where this shows '?', byte 4 parts its items
//   {CODE    } ini_report()                   a line of the program
//
// A field may hold anything: what would break a line is written as a blank.
#pragma once
#include "definition.h"

std::string definition_text(const report_definition&);  // from its first line to the freeform code
std::string program_text(const std::vector<std::string>& program);  // what follows it

// Whoever has changed the program wants it as it is now. Of files without the sum in their last line nobody
// knows.
bool is_changed_by_hand(const std::string& file);

// False: it is no whole definition, and `told` says what is wrong in which line. The definition is then
// empty.
bool read_definition(const std::string& text, report_definition&, std::string* told);

// For lists of reports, from the beginning of a file.
struct report_heading {
  std::string title, revised;
};
report_heading heading_of(std::string_view beginning);

constexpr const char* report_extension = ".R$G";
constexpr const char* unfinished_extension = ".S$G";
