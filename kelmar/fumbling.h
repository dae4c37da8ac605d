// A user who doesn't know what he's doing, for scripts. No screen may crash or hang whatever he does, and
// the books must be right afterwards.
#pragma once
#include <random>

struct window;

void fumble_in(window*, std::mt19937& chance);  // a key, a word, a click, a drag or another size
