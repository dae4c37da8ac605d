// What a name that the user has typed stands for: a screen, a report, a function of a module.
//
//   "sales invoice"            a screen
//   "run aging"                a report
//   "nv,file" "nv,browse/2"    a function, with its argument
//   "sign_off"                 a function that the menu offers
//   "sal*"                     whatever the user picks from those in the menu that begin so
//   "when (fn9,es) nv,quit"    the same for some events only
#pragma once

// Not 0: it names something; the values are as the lists of events hold them (event_list.h). `argument_text`
// takes 100 bytes. 0 leaves all values alone.
std::uint16_t resolve_call_name(const char* text, std::int16_t* module, std::int16_t* function,
                                std::uint32_t* argument, std::uint32_t* mask, char* argument_text);

// Whether it may be called from the calling task's screen. Those of the menu may, and what opens screens and
// reports. The functions of a module count on its screen: elsewhere they would work on the wrong fields.
bool works_here(int module, int function);
