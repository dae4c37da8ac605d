// Accounts that a setting names by their number.
#pragma once
#include "common.h"

namespace get {

// Why nothing can be posted to it; "": it can.
std::string why_not_postable(const std::string& account, composite_account* out);

}
