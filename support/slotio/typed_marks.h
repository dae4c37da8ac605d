// What a filed document tells of its cells: "PR=1f09a3,UC=77e1" are those that a clerk has typed himself.
#pragma once
#include <string>

inline bool tells_typed(const std::string& marks, const char* label) {
  return (',' + marks).find(',' + std::string(label) + '=') != std::string::npos;
}
