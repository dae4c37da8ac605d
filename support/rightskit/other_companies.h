// What a company that is open beside the own one says of the user, who isn't told. It knows him by his name;
// where nobody can sign on yet, the first to do so would be its administrator.
#pragma once
#include <cstdint>

bool user_may_sign_on(int database);
bool user_may_open(int database, std::uint32_t module, std::uint32_t areas, int function);
