// Which record a handle means, whose screen shows it, and making room in it.
#include "alerts/alerts.h"
#include "image.h"
#include "pws.h"
#include "record/record.h"

// 1 is the child's screen, 0 the current one, and below 0 each step goes to a parent: -2 ends at
// the parent's parent, or at null where the chain is shorter.
static PWS* task_of_screen(int screen) {
  if (screen < -9 || screen > 1) return nullptr;
  PWS* task = current_pws();
  if (screen == 1) return task->child_pws;
  for (; screen < 0 && task; ++screen) task = task->parent_pws;
  return task;
}

record_buffer* record_of_handle(record_handle r, int) {
  if (!r.by_screen) return r.buffer;
  const PWS* task = task_of_screen(r.screen);
  return task ? task->work_record : nullptr;
}

// A buffer counts as shown only when it is the current task's own work record; a parent's record
// passed by its buffer gives null, and so no prompt is marked.
PWS* task_showing(record_handle r) {
  if (r.by_screen) return task_of_screen(r.screen);
  PWS* const task = current_pws();
  return r.buffer && task->work_record == r.buffer ? task : nullptr;
}

void mark_repaint(PWS* task, int field) {
  if (!task || field < 1 || field > most_prompts) return;
  // Field 37 is bit 5 of word 1. Bit 0 of word 0 belongs to no field, as they start at 1; it is
  // set last, so whoever sees it set by this call finds the field's bit there too.
  task->repaint_bitmap[field / 32].fetch_or(1u << field % 32);
  task->repaint_bitmap[0].fetch_or(1);
}

namespace fields {
const char nothing[256] = {};

record_buffer* writable(record_handle h) {
  record_buffer* const r = readable(h);
  if (!r) show_alert(alert::in_log, "Invalid access handle");
  return r;
}

std::uint8_t* make_room(record_buffer* r, std::uint32_t flags, std::uint8_t* at, std::int64_t count) {
  // Only the upper end is tested: a count below 0 closes a gap.
  if (count > INT32_MAX) {
    show_alert(alert::failure, "Insufficient memory");
    return nullptr;
  }
  return rcxpd(flags, r, at, static_cast<int>(count), nullptr);
}

source::source(const record_buffer* r, const char* from, std::size_t size) : text(from), length(size) {
  // Compared as numbers, since `<` between pointers into different arrays has no defined order. A
  // text from outside the buffer is not copied and must outlive this object.
  const auto at = reinterpret_cast<std::uintptr_t>(from), data = reinterpret_cast<std::uintptr_t>(r->data);
  if (at < data || at >= data + r->header->capacity) return;
  char* copy = room;
  if (size > sizeof room) {
    more.reset(new char[size]);
    copy = more.get();
  }
  std::memcpy(copy, from, size);
  text = copy;
}
}
