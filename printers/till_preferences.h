// A station's preferences for its till: entries like "PD=COM1", separated by commas.
#pragma once
#include <optional>
#include "mem_block.h"
#include "point_of_sale.h"

constexpr char item_separator = '\xFE';  // between the items of a value
constexpr char comma_in_text = '\xFD';
// The station's file is plain text, and has these in their places.
constexpr char station_separator = '|', station_comma = '`';

struct preferences {
  std::string text;

  std::optional<std::string> operator[](const std::string& key) const;
  std::string idle_line(int n) const;  // 1 or 2
};

std::string preferences_key();                                   // of the station's setting
preferences station_preferences(const record_buffer* defaults);  // its own, else the company's
void take_devices(pos_settings&, const preferences&);            // printer, drawer and pole display
