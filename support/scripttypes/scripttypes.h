// The type of what script_compile (scriptcomp.h) has compiled last: of a declaration's last name, of an
// expression, of the right side of an assignment.
#pragma once
#include <cstdint>

// `type` is a zex_type, 0 after an error. `size` is in bytes; of a text its declared capacity, 0 when
// unknown.
void script_last_type(std::uint16_t* type, std::uint16_t* size);

void note_last_type(std::uint16_t type, std::uint16_t size);  // for the compiler
