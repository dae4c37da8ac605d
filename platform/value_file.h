// Small text files of settings: one KEY=value a line, in UTF-8, keys in any letter case. Texts are
// Windows-1252 here. A change makes a new file in the place of the old one, under a lock: whoever reads gets
// the old or the new one, and two that write at once lose nothing.
#pragma once

std::string read_value(const char* path, const char* key);  // "" when there is none
// An empty value removes the key. A secret file can only be read by its owner.
bool write_value(const char* path, const char* key, const char* value, bool secret = false);
