// A prompt may have a large form, which it takes while its text doesn't fit into the usual one.
#include <utility>
#include "global_record.h"
#include "keyin/keyin.h"
#include "prompt_table.h"
#include "prompts.h"
#include "screen.h"
#include "slotio/slotio.h"
#include "tables/screen.h"
#include "textops/textops.h"

using columns = ::screen::text;

namespace {

// The prompt's number picks the occurrence of the screen column, so one field number serves for
// whichever prompt is painted.
const char* text_in(const painted_prompt& q, int field) {
  const char* text = occ_text(q.task->screen_record, field, q.number);
  return *text == 0xFF ? "" : text;
}

// A big text or a big picture makes a large form; places and sizes alone don't.
bool has_big_form(const painted_prompt& q) {
  return *text_in(q, columns::big_patch_text) || *text_in(q, columns::big_picture);
}

bool fits(const painted_prompt& q) {
  const char* text = q.task->work_record ? occ_text(0, q.number, std::max<int>(q.task->curline, 1)) : "";
  const std::string shown(text, text_length(text));
  return measure_text_xyz(1, shown.c_str(), &q.entry.mask) <= q.entry.wrap_width;
}

// Lengths are told for the design size; what is left out stays as it is.
void take_place(const painted_prompt& q, int y, int x, int width, int depth, prompt_descriptor& box) {
  const int across = q.task->scale_x ? q.task->scale_x : 100, down = q.task->scale_y ? q.task->scale_y : 100;
  const auto number = [&](int field) { return num_text_to_short(text_in(q, field)); };
  const int top = number(y), left = number(x), wide = number(width), deep = number(depth);
  // A column that gives 0 leaves its length alone, so a place at 0 can't be asked for.
  if (left) box.x = static_cast<std::int16_t>(left * across / 100);
  if (top) box.y = static_cast<std::int16_t>(top * down / 100);
  // Both edges are scaled before they're subtracted, so boxes that meet in the design still meet
  // after rounding. Left 5 and width 5 at 150 percent give 15 - 7 = 8, where the width alone would
  // give 7.
  if (wide) box.width = static_cast<std::int16_t>((left + wide) * across / 100 - left * across / 100);
  // Counted from the first row to the last, so a depth of 1 stays 1 at any scale.
  if (deep) box.depth = static_cast<std::int16_t>((top + deep - 1) * down / 100 - top * down / 100 + 1);
}

void take_big_places(const painted_prompt& q) {
  prompt_descriptor &patch = q.entry.patch, &mask = q.entry.mask;
  // Has to be taken before the label moves. It's negative when the field starts above the label's
  // lower edge, as when they stand side by side.
  const int gap = mask.y - patch.y - patch.depth;
  if (*text_in(q, columns::big_patch_text))
    take_place(q, columns::big_patch_y, columns::big_patch_x, columns::big_patch_width,
               columns::big_patch_depth, patch);
  if (!*text_in(q, columns::big_picture)) return;
  take_place(q, columns::big_mask_y, columns::big_mask_x, columns::big_mask_width, columns::big_mask_depth,
             mask);
  const int room = size_of(q.task->output_dc).width - mask.x;
  mask.width = static_cast<std::int16_t>(std::min<int>(mask.width, std::max(room, 0)));
  // A label that now lies further below the field than the usual gap lets the field grow down to
  // it. With gap 2, field at 40 with depth 60 and label at 120, the depth becomes 120 - 2 - 40 =
  // 78.
  if (gap >= 0 && patch.y > mask.y + mask.depth + gap)
    mask.depth = static_cast<std::int16_t>(patch.y - gap - mask.y);
}

box around(const prompt_entry& p) {
  const prompt_descriptor &a = p.patch, &b = p.mask;
  const int left = std::min(a.x, b.x), top = std::min(a.y, b.y);
  return {left, top, std::max(a.x + a.width, b.x + b.width) - left,
          std::max(a.y + a.depth, b.y + b.depth) - top};
}

// The usual places stand in the definition.
void take_usual_places(PWS* task, int number) {
  prompt_entry& p = *task->entry(number);
  const prompt_entry was = p;
  // The prompt is made the current one just for this call.
  const std::uint16_t current = std::exchange(task->curprompt, number);
  pokescreenarrays(task->screen_record);
  task->curprompt = current;
  keep_presence(p, was);
}

}

bool enlarge(const painted_prompt& q) {
  PWS* const task = q.task;
  if (task->big_prompt == q.number) return true;
  if (!has_big_form(q) || task->has(flag::enlarging)) return false;
  // A prompt already noted in enlarging_prompt grows even if its text fits, and so does one
  // painted under enlarge_current.
  if (task->enlarging_prompt != q.number && !task->has(flag::enlarge_current) && fits(q)) {
    task->enlarging_prompt = 0;
    return false;
  }
  // This must come before the flag is raised, since shrink_big_prompt does nothing while enlarging
  // is set.
  shrink_big_prompt();
  const flag_scope busy(task, flag::enlarging);
  take_big_places(q);
  task->big_prompt = task->enlarging_prompt = static_cast<std::uint16_t>(q.number);
  if (task->help_popup) rehelp();
  return true;
}

// Nothing is painted here. A number above maxprompt has no entry to put back, so just the notes
// are cleared.
void forget_big_prompt(PWS* task) {
  const int number = std::exchange(task->big_prompt, 0);
  task->enlarging_prompt = 0;
  if (number && number <= task->maxprompt) take_usual_places(task, number);
}

void shrink_big_prompt() {
  trace_scope trace(340);
  PWS* const task = current_pws();
  const int number = task->big_prompt;
  if (!number || task->has(flag::enlarging) || !task->output_dc) return;
  const lock_scope hold(task->dc_lock);
  if (task->curprompt != number && task->help_popup) unhelp();
  // Measured while the entry still holds the large places; after forget_big_prompt it would give
  // the small box and leave the rest of the large one on the screen.
  const box covered = number <= task->maxprompt ? around(*task->entry(number)) : box{};
  forget_big_prompt(task);
  task->same_group = 0;
  const clip_scope clip(task->output_dc);
  clip_to(task->output_dc, covered);
  scr_disply(paint::label | paint::data);
}

beside_big_prompt::beside_big_prompt(const painted_prompt& q) : clip(q.task->output_dc) {
  const prompt_entry* big = q.task->entry(q.task->big_prompt);
  // The large prompt itself may paint everywhere; others are kept out of its label and field.
  if (!big || q.number == q.task->big_prompt) return;
  for (const prompt_descriptor* d : {&big->patch, &big->mask})
    clip_out(q.task->output_dc, {d->x, d->y, d->width, d->depth});
}
