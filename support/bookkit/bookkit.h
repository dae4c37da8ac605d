// What all document modules share.
#pragma once
#include "mem_block.h"

// Flag letters: "0" to "9" are bits 0 to 9, "A" to "V" bits 10 to 31. `out` takes 64 bytes.
char* flags_to_text(std::uint32_t flags, char* out);  // "0,5,A"
std::uint32_t flags_from_text(const char* text);      // also "05A"; other characters are passed over

int seed_mode();  // not 0: the seed family is installed

// Takes company_flags from the System Defaults record that a module has just read.
void take_settings(record_buffer* settings);

// What is set for this workstation, in station.ini: "STATION ID", "DEFAULT PRINTER". `size` is that of `out`.
// Not 0: there is a value; it was written. An empty value removes the setting.
int get_station_setting(const char* key, char* out, std::size_t size);
int put_station_setting(const char* key, const char* value);

int screen_page(int page);  // shows a page of the screen; 0 only gives the current one

// The supervisor's password, of each company. ask_supervisor grants without a question when there is none.
// Whoever asks with words of his own wipes what was typed.
int ask_supervisor();  // not 0: granted
int supervisor_password_set(int database);
int check_supervisor_password(int database, const char* typed);
int change_supervisor_password();  // asks for the new one; for administrators
