// An entry of the change log (log_change of bookkit.h) with lines that people can read.
#pragma once
#include "bookkit.h"

struct logged_lines {
  std::vector<std::string> before, after;
};
std::uint64_t log_change(record_buffer* old_version, record_buffer* new_version, const char* kind,
                         std::uint32_t action, const logged_lines&);
