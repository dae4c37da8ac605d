/*
 * Joins a record's number and a text into one log line.
 */
#include "probe.h"
#include "alerts/alerts.h"
#include "textops/textops.h"

void probe_note(std::uint64_t record, const char* text) {
  log_line(("Record " + std::to_string(record) + ": " + std::string(text, text_length(text))).c_str());
}
