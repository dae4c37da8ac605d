// What closing a file does to its byte ranges; for the files of platform/ only.
#pragma once
#include "files.h"

void forget_ranges(disk_file);
