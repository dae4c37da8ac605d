// What the open period (current_period, bookkit.h) means for documents that are dated outside it.
#pragma once

// They are refused; else their user is asked. Read anew each time: the flags that a station keeps of its company
// are as old as the screen that was opened last, and whoever has had an invoice open since before a year was
// closed would still be asked.
bool period_is_locked();
// He can't change what is dated then.
bool is_closed_to_user(std::uint16_t day);
