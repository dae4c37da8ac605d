// Notes for whoever looks into a fault later: a line in the station's log, and nothing else.
#pragma once

void probe_note(std::uint64_t record, const char* text);
