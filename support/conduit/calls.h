// The text of a dealer's call, and that of its answer. README.md tells programs outside what they write and
// get.
#pragma once
#include "record/record.h"

struct dealer_call {
  std::string function;
  record_ptr request;      // null: the call can't be understood
  std::string fault = "";  // then: why
};
dealer_call read_call(const std::string& text);
// `answer` may be null. Messages are ours, with markup.
std::string write_answer(const std::string& result, const record_buffer* answer,
                         const std::vector<std::string>& messages);
