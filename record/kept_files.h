// The files that hold a firm's data: databases, libraries and companies' secrets. Whatever writes a file that
// a user has named asks first, and again before it puts a finished file in the place of another.
#pragma once

bool is_kept_file(const char* name);  // open or not, also through a link

// In file_header::version. Opening a file of the former one converts it.
constexpr char current_version[] = "1.0(A)", former_version[] = "VER C/S0";
constexpr char kept_file_text[] = " holds data of the company.\rChoose another name.";  // behind it
