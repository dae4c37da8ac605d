// Records by a text that may be longer than the keys of its index.
#pragma once
#include "common.h"

namespace get {

// A key has no blanks, and only the beginning of a long text: "Miller Farley" isn't Miller Farms.
struct text_walk : key_walk {
  using key_walk::key_walk;
  mlDMA next();
};

}
