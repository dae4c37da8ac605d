// A moment on the calendar of this station.
#pragma once
#include <cstdint>
#include <ctime>

std::uint16_t day_of(std::time_t);
