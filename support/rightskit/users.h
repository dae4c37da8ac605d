// For the files of this library.
#pragma once
#include "record/record.h"
#include "rightskit.h"

constexpr std::size_t longest_name = 30;
constexpr char barred[] = "0";  // a user's state

int users_table();
record_ptr find_user(const char* name, bool to_change = false);  // null: there is none
std::vector<user_right> rights_of(const record_buffer* user);
bool is_secret(const char* keyword);  // of a setting
std::string new_salt();               // for the hash of a password; none matches the salt alone
