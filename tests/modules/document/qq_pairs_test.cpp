/*
 * Plays alternative ways of doing the same work and prints how the records they leave on file
 * differ. For each file named in PAIRS the common steps are played once and the data file is
 * copied; every part then starts from that copy, and its lines are compared with those of the
 * first part. Nothing is asserted, so the result has to be read from the output. Without PAIRS the
 * loop has nothing to do.
 */
#include <gtest/gtest.h>
#include <cstdlib>
#include <fstream>
#include <iostream>
#include <sstream>
#include "tests/fixtures/invoices.h"
#include "tests/fixtures/on_file.h"
namespace {
// Goes to on_file for each part alike, so what is named here is missing on both sides of the
// comparison.
const std::set<std::string> left_out = {"EE","USERS","NV EXACT_PRICE","NV FLAGS","NV TIME","PY FLAGS","JN FLAGS","KO FLAGS","BQ FLAGS",
"AGRONOTE TOLD_TIME","BQ STATUS","KO STATUS","PROCESS FLAGS","BLEND FLAGS","KO LINE_ID","KO LAST_LINE_ID","KO LINE_NUMBER","KO LAST_NUMBER","NV LINE_NUMBER","NV ORDER_LINE",
"INVENTORY ORDERS","LOT ORDERS","INVENTORY PURCHASE_ORDERS","BQ LINE_ID","BQ LINE_NUMBER","BQ LAST_NUMBER","BQ LAST_LINE_ID","VB ORDER_LINE","VB FLAGS",
"GL SHOWN_BALANCE","INVENTORY COMPONENT_COST","INVENTORY STANDARD_COST","INVENTORY STOCK_NUMBERS","NV ORDER_DATE","KO LAST_INVOICED","BQ SHIP_DATE","KO SHIP_DATE"};
}
// PAIRS: files with "family NAME", common steps, then "=== NAME" parts; each is compared with the first.
TEST(qq_pairs, compare) {
  std::istringstream files(getenv("PAIRS") ? getenv("PAIRS") : "");
  for (std::string path; files >> path;) {
    std::ifstream in(path);
    std::string line, family, common;
    std::vector<std::pair<std::string, std::string>> parts;
    while (std::getline(in, line)) {
      // The prefixes are 7 and 4 characters long. Other lines belong to the common steps until the
      // first part begins, and then to the latest part.
      if (line.starts_with("family ")) family = line.substr(7);
      else if (line.starts_with("=== ")) parts.push_back({line.substr(4), ""});
      else (parts.empty() ? common : parts.back().second) += line + '\n';
    }
    const sample_company company(family.c_str());
    const std::string before = company.folder / "before.dat";
    std::string said = common.find_first_not_of("\n ") == std::string::npos ? "" : company.play(common);
    std::cout << "##### " << path << ' ' << said << std::endl;
    std::filesystem::copy_file(company.file, before);
    std::multiset<std::string> right;
    // Each part is played by a call of its own, so the pass and today lines of the common steps
    // are put in front of its steps again.
    std::string passes;
    std::istringstream c(common);
    while (std::getline(c, line)) if (line.starts_with("pass ") || line.starts_with("today ")) passes += line + '\n';
    for (const auto& [name, steps] : parts) {
      // Undoes what the part before has filed; otherwise its records would show up as differences
      // of this one.
      std::filesystem::copy_file(before, company.file, std::filesystem::copy_options::overwrite_existing);
      said = company.play(passes + steps);
      std::cout << "=== " << name << "  " << said << std::endl;
      const std::string checked = company.check();
      if (!checked.empty()) std::cout << "CHECK: " << checked << std::endl;
      const auto lines = on_file(company.file, left_out).lines;
      // Compares addresses and not names, so a later part with the same name as the first is still
      // compared.
      if (&name == &parts[0].first) { right = lines; continue; }
      std::vector<std::string> d;
      // Both sides have to be sorted for this. Equal lines are counted: a line filed twice in the
      // first part and once here is printed once.
      std::ranges::set_difference(right, lines, std::back_inserter(d));
      for (const auto& l : d) std::cout << "  right:  " << l << '\n';
      d.clear();
      std::ranges::set_difference(lines, right, std::back_inserter(d));
      for (const auto& l : d) std::cout << "  became: " << l << '\n';
    }
    // Pictures are copied out by file name, so one from a later PAIRS file replaces an earlier
    // one. The target folder has to exist, or copy_file throws.
    for (const auto& e : std::filesystem::directory_iterator(company.folder))
      if (e.path().extension() == ".png") std::filesystem::copy_file(e.path(), "/tmp/q3/" + e.path().filename().string(), std::filesystem::copy_options::overwrite_existing);
  }
}
