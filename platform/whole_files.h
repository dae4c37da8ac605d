// Small files, read and written in one piece.
#pragma once

// "" also when there is no such file, it can't be read, or it has more than `most` bytes.
std::string read_whole(const std::string& name, std::size_t most);

// The new file takes the old one's place in one step, when all of it is on the disk.
bool write_whole(const std::string& name, std::string_view bytes);
