// A question with buttons of the caller's own.
#pragma once

struct named_choice {
  std::string caption;
  char key;
};
// The key of the one that was chosen; 0 after Esc, and where nobody can be asked.
char ask_which(const char* question, const std::vector<named_choice>&, int row = 0, int column = 0, int proposed = 0);
