// Keys and clicks by chance. More of it: tests/scripts/README.md.
#include <gtest/gtest.h>
#include "tests/fixtures/session.h"

TEST(fumbling, harms_neither_screens_nor_books) {
  const sample_company company;
  for (const std::string screen : {"GALLERY", "NV", "POS", "VB", "INVENTORY", "PERIOD", "RG REPORT"})
    EXPECT_EQ(company.play("fumble " + screen + " 400 2"), "") << screen;
  EXPECT_EQ(company.check(), "");
}
