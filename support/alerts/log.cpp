#include "log.h"

#include <time.h>
#include "alerts.h"
#include "global_record.h"
#include "platform/code_page.h"
#include "pws.h"

static owner_lock log_lock;
static std::atomic<disk_file> log_file{no_file};

void put_log_into(const char* path) {
  const disk_file fresh = disk_open(path, file_mode::create | file_mode::append);
  lock_scope hold(log_lock);
  disk_close(log_file.exchange(fresh));
}

void open_log() {
  lock_scope hold(log_lock);
  if (log_file == no_file) put_log_into((configuration_folder() + "kelmar.log").c_str());
}

void log_line(const char* text) {
  open_log();
  lock_scope hold(log_lock);
  write_log(text);
}

// Adds a text to a line that has room: UTF-8, and no character that would begin another line.
static char* add(char* at, const char* end, const char* text) {
  for (; *text && at + 3 < end; ++text)
    at += put_utf8(
        static_cast<unsigned char>(*text) < ' ' ? u' ' : unicode_of[static_cast<unsigned char>(*text)], at);
  return at;
}

void write_log(const char* text) {
  const global_record& global = *get_global_record();
  char line[8000];
  const char* const end = line + sizeof line - 1;
  const time_t now = time(nullptr);
  tm clock;
  localtime_r(&now, &clock);
  char* at = line + strftime(line, 30, "%Y-%m-%d %H:%M:%S", &clock);
  for (const char* part : {global.station_code, global.user_name, text}) {
    at = add(at, end, part == text ? "  " : " ");
    at = add(at, end, *part ? part : "-");
  }
  *at++ = '\n';
  disk_write(log_file, 0, line, at - line);
}

void add_place(report& to) {
  const PWS* task = own_trace.task;
  to.add("screen %s", task && *task->screen_name ? task->screen_name : "-");
  if (task && task->module_code) to.add(", module %s", task->module_code);
  if (task) to.add(", database %d", task->task_database);
}

// Each call with the step that it had reached. An exception has popped the calls between the one that threw
// it and the one that caught it, but their entries still stand.
void add_calls(report& to, bool popped) {
  const trace_frame& frame = own_trace;
  to.add("; calls");
  for (std::size_t n = 0; n + 1 < std::size(frame.entries) && frame.entries[n]; n += 2) {
    if (n == frame.count) {
      if (!popped) break;
      to.add(" >");
    }
    const bool last = n + 2 == frame.count;
    to.add(" %d.%d", frame.entries[n], last ? frame.step : frame.entries[n + 3]);
  }
}
