// Questions of which more hangs than a Yes: buttons of the caller's own, and answers that can't be taken
// back.
#pragma once

// To the flags of those that throw work away. Only who can have read such a question answers it; others are
// also answered by habit, before they appear.
//
// And of those that always follow the key that was pressed. Their Yes needs no pause before the next text.
namespace message {
constexpr std::uint32_t loses_work = 0x4000000, expected = 0x10000000;
}

struct named_choice {
  std::string caption;
  char key;
};
// The key of the one that was chosen; 0 after Esc, and where nobody can be asked.
char ask_which(const char* question, const std::vector<named_choice>&, int row = 0, int column = 0,
               int proposed = 0, std::uint32_t flags = 0);
