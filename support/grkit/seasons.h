// Crop years, and the ship dates of lines as people type them.
#pragma once

// A crop year ends with the company's allocation year, on December 31 where none is set, and is called after
// the calendar year of that day. Day 0 is today.
std::uint16_t crop_year(std::uint16_t day, std::uint16_t* first_day = nullptr);
std::uint16_t date_crop_year(std::uint16_t day);  // 0 for day 0
int told_crop_year(const std::string& typed);     // "27" is 2027, too; 0: none is told

// For whoever asks about many days: reads the company's setting only once.
class crop_calendar {
 public:
  crop_calendar();
  std::uint16_t year_of(std::uint16_t day, std::uint16_t* first_day = nullptr) const;  // 0 for day 0

 private:
  std::uint16_t end_of(int year) const;
  int month = 12, day = 31;
};

// "04152027", "4/15-5/1", "APRIL", "APR 15", "EARLY MAR", "3/2027": the days that are meant. A date
// without a year is the first one not before the document's. Anything else, "ASAP", is the document's own
// day.
struct ship_days {
  std::uint16_t first, last;
};
ship_days ship_date_day(const std::string& text, std::uint16_t document_day);
