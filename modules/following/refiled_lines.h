// Which lines of a stored document move their goods anew when it is filed again.
//
// The rule: a line that is as it was keeps its goods, and they cost what they did. But where another line has
// changed that moves some of the same, both take them anew: the first line has the first goods.
#pragma once
#include <set>
#include <vector>

#include "mem_block.h"

struct refiled_lines {
  std::vector<bool> staying;  // by line, from 1 on
  std::set<mlDMA> goods;      // of the others, now and in the stored version

  bool stays(int line) const { return line < std::ssize(staying) && staying[line]; }
};
// `same`: lines that are as they were; `goods`: of each line, of the stored version too, which may have more.
refiled_lines lines_that_move(std::vector<bool> same, const std::vector<std::set<mlDMA>>& goods);
