/*
 * Turns the pages of a spool into paper, port output or files. run_output drives a job: it settles
 * what must be known beforehand, then takes the pages in order as they arrive, formats each one
 * and hands it to the printer or to write_output. An empty draft marks a port; a file is written
 * as a draft that deliver_output renames into place. Reasons for failure go into job.failure, and
 * a false result carries them, or a stop, up the calls.
 */
#include "outputs.h"

#include <unistd.h>
#include <utility>
#include "platform/braces.h"
#include "platform/code_page.h"
#include "platform/devices.h"
#include "platform/printers.h"
#include "printers/printers.h"
#include "record/kept_files.h"
#include "report_area.h"

// Files and ports -------------------------------------------------------------------------------------------

std::string draft_name(const std::string& file) {
  static std::atomic<int> drafts{0};
  // The draft lies in the target's own folder, so the later rename stays in one place. With no
  // slash in the name, npos + 1 wraps to 0 and the folder part is empty.
  return file.substr(0, file.find_last_of("/\\") + 1) + ".varnex_" + std::to_string(getpid()) + "_" +
         std::to_string(clock_ms()) + "_" + std::to_string(++drafts) + ".part";
}

bool fail_output(output_job& job, int error) {
  job.failure = "The report could not be written to " + job.file + "\r" +
                (error == ETIMEDOUT ? "Nothing is listening there" : std::strerror(error)) + ".";
  return false;
}

bool open_output(output_job& job, const char* file) {
  job.file = file;
  if (is_device(file)) {
    job.out = device_open(file);
  } else {
    job.draft = draft_name(file);
    job.out = disk_open(job.draft.c_str(), file_mode::create | file_mode::must_be_new);
  }
  return job.out != no_file || fail_output(job, errno == ENXIO ? ETIMEDOUT : errno);
}

// Until the bytes have left. A device that takes none for this long is off, or has nobody behind it.
static bool write_to_port(output_job& job, std::string_view bytes) {
  constexpr std::uint32_t patience_ms = 5000, step_ms = 50;
  std::uint32_t moved_at = clock_ms();
  for (std::size_t left = bytes.size(); left && !job.stop && job.failure.empty();) {
    const std::int64_t taken = bytes.empty() ? 0 : device_write(job.out, bytes.data(), bytes.size(), step_ms);
    if (taken < 0) return fail_output(job, errno);
    if (bytes.empty()) thread_sleep(step_ms);
    bytes.remove_prefix(taken);
    // What is left is the unsent bytes plus the device's backlog, so the loop also waits for the
    // queue to drain. With 300 bytes, of which 100 go into the backlog, left is 200 + 100 = 300:
    // no progress, and the clock is not restarted.
    const std::size_t before = std::exchange(left, bytes.size() + device_backlog(job.out));
    if (left < before) moved_at = clock_ms();
    if (clock_ms() - moved_at > patience_ms) fail_output(job, ETIMEDOUT);
  }
  device_drop(job.out);
  return !job.stop && job.failure.empty();
}

static bool write_output(output_job& job, std::string_view bytes) {
  std::string text(bytes);
  std::ranges::transform(text, text.begin(), shown_as);
  if (job.draft.empty()) return write_to_port(job, text);
  text = to_utf8(text);
  if (disk_write(job.out, job.written, text.data(), text.size()) != std::ssize(text))
    return fail_output(job, errno);
  job.written += text.size();
  return true;
}

bool deliver_output(output_job& job) {
  if (job.draft.empty()) return true;
  // Both checks come before the rename. A refused draft stays named in the job, so the destructor
  // removes it.
  if (is_kept_file(job.file.c_str())) {
    job.failure = job.file + kept_file_text;
    return false;
  }
  if (is_open_elsewhere(job.file.c_str())) {
    job.failure = "The report could not be written to " + job.file + "\rThe file is open in another program.";
    return false;
  }
  if (!disk_rename(job.draft.c_str(), job.file.c_str())) return fail_output(job, errno);
  job.draft.clear();
  return true;
}

output_job::~output_job() {
  disk_close(out);
  if (!draft.empty()) disk_remove(draft.c_str());
}

// Pages -----------------------------------------------------------------------------------------------------

// The task has opened the document and its first page. Copies come page by page.
static bool print_on_paper(output_job& job, const report_page& page) {
  report_area& area = *job.area;
  // Held for all copies of the page, because the task's side uses the same printer context under
  // this lock.
  const lock_scope hold(area.print_lock);
  device_context* const dc = job.task->printer_dc;
  for (int copy = 0; copy < std::max<int>(page.look.copies, 1) && !job.stop; ++copy) {
    // A page may already be started, as the first one is. page_started is cleared after each copy,
    // so the next copy or page starts its own.
    if (!dc || !area.doc_started || (!area.page_started && !start_page(dc))) {
      job.failure = "Printer Error " + std::to_string(print_error().number) + "\r" +
                    (dc ? print_error().text : "Printer DC is zero");
      return false;
    }
    const device_size size = size_of(dc);
    const paper sheet = page_of(dc);
    const auto inner = [&](int margin, int edge) {
      // The sheet's own edge counts towards the margin: 50 wanted, 20 at the edge and 600 dots per
      // inch give 30 * 600 / 100 = 180 dots. An edge wider than the margin gives 0.
      return std::max(job.task->print_margins[margin] - edge, 0) * size.per_inch_x / 100;
    };
    job.painter->draw(dc, page,
                      {area.left_offset, area.top_offset,
                       size.width - area.left_offset - inner(print_margin::right, sheet.right),
                       size.depth - area.top_offset - inner(print_margin::bottom, sheet.bottom)});
    end_page(dc);
    area.page_started = false;
  }
  return !job.stop;
}

static bool print_page(output_job& job, const report_page& page) {
  trace_scope trace(205);
  switch (job.kind) {
    case output_kind::paper: return print_on_paper(job, page);
    case output_kind::text: return write_output(job, as_text(page, job.spread));
    case output_kind::csv: return write_output(job, as_csv(page, job.columns));
    case output_kind::web_page: return write_output(job, as_web_page(page, job.columns, !job.done));
    case output_kind::workbook: break;
  }
  return true;
}

static bool print_pages(output_job& job) {
  for (report_page page;; ++job.done, wake(&job.done)) {
    wait_until({&job.pages->pages, &job.whole, &job.stop},
               [&] { return job.done < job.pages->pages || job.whole || job.stop; });
    if (job.stop) return false;
    // With stop ruled out, no page left means that whole is set. Pages still waiting when whole
    // comes are worked off first: with 3 pages and done at 2, page 2 is still read.
    if (job.done == job.pages->pages) return true;
    if (job.kind == output_kind::workbook) continue;  // its columns are known only at the end
    if (!job.pages->read(job.done, page)) return fail_output(job, errno);
    if (!print_page(job, page)) return false;
  }
}

// Spreadsheet programs take a csv file for UTF-8 only when it says so at its start; one of plain letters is
// spared the mark, which other readers stumble over.
static bool mark_csv(output_job& job) {
  // beyond_ascii is settled only after the last page, so the wait comes before the first byte.
  // Setting written to 3 puts the first page behind the mark.
  wait_until({&job.whole, &job.stop}, [&] { return job.whole || job.stop; });
  if (!job.pages->beyond_ascii) return true;
  job.written = 3;
  return disk_write(job.out, 0, "\xEF\xBB\xBF", 3) == 3 || fail_output(job, errno);
}

// All pages get the same columns.
static bool spread_columns(output_job& job) {
  wait_until({&job.whole, &job.stop}, [&] { return job.whole || job.stop; });
  report_page page;
  for (int n = 0; n < job.pages->pages && !job.stop; ++n) {
    if (!job.pages->read(n, page)) return fail_output(job, errno);
    job.spread = spread_for(page, job.spread);
  }
  return !job.stop;
}

void run_output(output_job& job) {
  // Both preparations need the whole report, so a port skips them and gets its pages as they come.
  if (job.kind == output_kind::csv && !job.draft.empty() && !mark_csv(job)) return;
  if (job.kind == output_kind::text && !job.draft.empty() && job.from_preview && !spread_columns(job)) return;
  if (!print_pages(job)) return;
  if (job.kind == output_kind::workbook && !write_workbook(job)) return;
  // as_web_page puts the head before the first page; a report without pages gets it here, so that
  // the end tags do not stand alone.
  const std::string empty_page = job.done ? "" : head_of_web_page(false);
  if (job.kind == output_kind::web_page && !write_output(job, empty_page + web_page_end)) return;
  if (!job.draft.empty() && !disk_flush(job.out)) fail_output(job, errno);
}
