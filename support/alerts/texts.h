// The texts of messages as they are read.
#pragma once

std::string with_lines(const char* text,
                       bool backslash_ends_line = true);  // each ends with '\n'; cut to 4000
std::string with_backslashes(const std::string& typed);   // doubled: a name's or a path's end no line
std::string without_markup(const std::string& text);
// Texts bring empty lines and blanks around them as a margin; our boxes have their own.
std::string without_padding(std::string lines);
