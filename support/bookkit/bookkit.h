// What all document modules share.
#pragma once

// Flag letters: "0" to "9" are bits 0 to 9, "A" to "V" bits 10 to 31. `out` takes 64 bytes.
char* flags_to_text(std::uint32_t flags, char* out);  // "0,5,A"
std::uint32_t flags_from_text(const char* text);      // also "05A"; other characters are passed over

int seed_mode();  // not 0: the seed family is installed

int ask_supervisor();  // asks for the supervisor's password; not 0: granted
int screen_page(int page);  // shows a page of the screen; 0 only gives the current one
