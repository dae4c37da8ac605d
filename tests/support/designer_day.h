// A clerk makes reports on the screen of the designer.
#pragma once
#include "tests/fixtures/invoices.h"

constexpr const char* some_invoices = R"(open NV
go NV
enter 900
go NM
enter BAKER | | 2 | SHOVEL | 1 | HOSE
press F10
enter CASH | | 3 | GLOVES | 1 | RAKE
press F10
enter MILLER | | 40 | FEED
press F10
enter BAKER | M-10 | 10 | MULCH
press F10
enter BAKER | | 3 | HOSE
go TR
enter LAYAWAY
press F10
press F9
expect menu)";

// The clerk has named it, and stands in the first column of its body.
inline std::string new_report(const std::string& name_and_file) {
  return "open RG REPORT\nenter " + name_and_file +
         "\nmessage File does not exist\nanswer Y\nclick Body\ngo BDATA:1\n";
}

constexpr const char* to_file = R"(expect screen PREVIEW
press F4
press F10
message Page(s) to Print
answer
press F9
press F9
)";

inline std::string report_in(const sample_company& company) {
  std::ifstream in(company.folder / "Documents/REPORT.TXT");
  std::string all;
  for (std::string line; std::getline(in, line);) {
    line.erase(line.find_last_not_of(" \r") + 1);
    if (!line.empty()) all += line.substr(line.find_first_not_of(' ')) + "\n";
  }
  return all;
}

// Wherever the columns stand.
inline std::string words_in_report(const sample_company& company) {
  std::string report = report_in(company);
  for (std::size_t at; (at = report.find("  ")) != report.npos;) report.erase(at, 1);
  return report;
}

// A new report on the lines of the ledger.
inline const std::string ledger = std::string(some_invoices) + "\n" + new_report("Ledger | ledger") + R"(
enter DOCUMENT OF TJ
go BDATA:2
enter AMOUNT OF TJ
)";
