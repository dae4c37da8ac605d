// The columns of a list gain and lose lines together, texts and values alike.
#include "prompt_entry.h"
#include "pws.h"
#include "screen.h"
#include "slotio/slotio.h"
#include "textops/textops.h"

// The current prompt alone, or all columns of its list: one left out would show its texts in other lines.
static std::vector<int> columns_of(const PWS* task) {
  const prompt_entry* current = task->entry(task->curprompt);
  if (!current) return {};
  const int head = current->group_head;
  if (!head) return {task->curprompt};
  std::vector<int> columns;
  for (int n = head; n <= task->maxprompt && task->entry(n)->group_head == head; ++n)
    if (!is_scroll_bar(*task->entry(n))) columns.push_back(n);
  return columns;
}

void DeleteCoupledLine(PWS* task, int line) {
  for (const int n : columns_of(task)) {
    occ_delete(0, n, line);
    occ_delete_value(0, n, line);
  }
}

// An empty line past the last text needs no text, and the same with the values.
static void insert_line(const PWS* task, int line, bool copied) {
  for (const int n : columns_of(task)) {
    const std::string text(occ_text(0, n, line), text_length(occ_text(0, n, line)));
    if (line <= occ_count(0, n)) occ_insert(0, n, line, copied ? text.c_str() : "");
    bool past_end;
    const std::uint64_t value = occ_value_at(0, n, line, &past_end);
    if (!past_end) occ_insert_value(0, n, line, copied ? value : 0);
  }
}

void CreateCoupledLine(PWS* task, int line) { insert_line(task, line, false); }
void DupCoupledLine(PWS* task, int line) { insert_line(task, line, true); }
void CreateCoupledZEX(int line) { CreateCoupledLine(current_pws(), line); }
void DupCoupledZEX(int line) { DupCoupledLine(current_pws(), line); }

void prompt_color_attr(const char* text, PWS* task) {
  if (const int at = text_find(text, ",c=")) {
    char name[100] = "_";
    const char* from = text + at + 2;
    // The name ends where the next attribute or the end of the markup begins.
    const std::size_t length = std::min<std::size_t>(std::strcspn(from, ",}"), 97);
    text_copy_max(*from == '_' ? name : name + 1, from, static_cast<int>(length));
    task->tint_colour = trans_color(text_upper(name));
  }
  if (const int at = text_find(text, ",t")) {
    const char* number = text + at + 1;
    task->tint = num_text_to_short(*number == '=' ? number + 1 : number);
  }
}
