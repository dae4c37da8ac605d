// Calls of dealers' programs, which come by a socket (conduit/README.md) and run without a screen.
#pragma once

std::string answer_dealer_call(const std::string& text);
