// Codes that documents keep as a text (document::flag_text): single letters and figures, which are flags, and
// in some tables one word: "5,CLN".
#pragma once
#include "document.h"

std::uint32_t flags_in_codes(const document&, std::string codes);
// With other flags, and the word if it was there.
std::string codes_with_flags(const document&, std::uint32_t flags, const std::string& codes);
