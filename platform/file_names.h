// Between the names of the system's texts and those of the disk; for the files of platform/ only.
#pragma once

std::string plain_path(const char* name);           // UTF-8 with '/', letter case as written
std::string path_on_disk(const std::string& path);  // the same in the letter case of the files that exist
void note_folder_of(const std::string& database);   // the one that is meant where several differ only in that
