// Jobs that need no window: kelmar --check FILE
#pragma once

int run_command(int count, char** words);  // the program's exit code; -1: no job was asked for
