// A station's preferences for its till: entries like "PD=COM1", separated by commas.
#pragma once
#include <optional>
#include "mem_block.h"
#include "point_of_sale.h"

constexpr char item_separator = '\xFE';  // between the items of a value
constexpr char comma_in_text = '\xFD';
// The station's file is plain text: there both are signs that somebody may type, too, and those that were
// typed are others.
constexpr char in_preferences[] = "\xFE\xFD|`", in_station_file[] = "|`\xA6\xB8";

struct preferences {
  std::string text;

  std::optional<std::string> operator[](const std::string& key) const;
  std::string idle_line(int n) const;  // 1 or 2
};

std::string preferences_key();                                   // of the station's setting
preferences station_preferences(const record_buffer* defaults);  // its own, else the company's
void take_devices(pos_settings&, const preferences&);            // printer, drawer and pole display
