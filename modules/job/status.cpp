// The status of a job, the jobs below it, and its picture.
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "dataset/dataset.h"
#include "get/jobs.h"
#include "job.h"
#include "platform/programs.h"
#include "screen/screen.h"

namespace {

// Closing ---------------------------------------------------------------------------------------------------

bool may_close(const job_block& b) {
  // Open sub-jobs forbid closing outright; un-billed items are only asked about.
  if (has_open_sub_jobs(b)) {
    show_alert(alert::refusal, open_sub_jobs);
    return false;
  }
  // A line counts as un-billed unless it says exactly "Yes", an empty one included. The first such
  // line asks the question and its answer is the result, so it's asked once at most.
  for (const field billed : {b.at.tickets.billed, b.at.entries.billed, b.at.purchases.billed})
    for (int line = 1; line <= billed.lines(); ++line)
      if (billed.text(line) != "Yes")
        return ask_yes_no(message::caution, "This job has un-billed items. Close anyway");
  return true;
}

// Sub-jobs --------------------------------------------------------------------------------------------------

const char* why_no_sub_job(const job_block& b, const record_buffer* sub) {
  const mlDMA address = head_of(sub)->address, own = b.doc_address,
              master = occ_value(sub, job::value::master, 1);
  // The flags come from the screen, so a job just turned into a class counts as one before it is
  // filed.
  const bool own_class = flags_from_text(b.at.flags.text().c_str()) & job::flags::class_job;
  if (is_class(sub) && !own_class) return nullptr;  // it becomes a job of its own
  // A master that can't be read any more doesn't hold the sub-job.
  if (master && master != own && read_of(b.database, T_JOB, master))
    return "This is already a sub-job of another job";
  if (address == b.at.master.link()) return "This job is our master job";
  if (address == own) return "This job can't be a sub-job to itself";
  // is_above climbs from our master upward. If ours is B and B's master is A, typing A is refused
  // here; typing B was caught above with a message of its own.
  if (is_above(b.database, address, b.at.master.link())) return "This job is one of our master jobs";
  return own_class && !is_class(sub) ? "This job is a class. All sub-jobs must also be classes" : nullptr;
}

void clear_sub_job(const job_block& b, int line) {
  // The name and own number behind must go with the cell, as put_sub_job fills all three.
  b.at.sub_job.clear(line);
  for (const int n : {1, 2}) b.at.sub_job.behind(n).put("", line);
}

// Pictures --------------------------------------------------------------------------------------------------

bool names_pdf(const std::string& name) { return get::holds(name, ".PDF"); }

std::string find_picture(std::string name) {
  if (name.find('.') == name.npos) name += ".PDF";
  std::string documents = get::global.pdf_folder, pictures = get::global.picture_folder;
  // "PLAN" has become "PLAN.PDF" and is sought in the PDF folder; "ROOF.JPG" swaps the two, so the
  // picture folder is preferred. If the preferred folder isn't set, the other takes its place. The
  // company's folder is given as well.
  if (!names_pdf(name)) std::swap(documents, pictures);
  return find_named_file(name,
                         {documents.empty() ? pictures : documents, company_folder(current_database())});
}

void open_picture(const std::string& name) {
  const std::string path = find_picture(name);
  if (path.empty())
    show_alert(alert::refusal, "PDF file not found");
  else if (!open_with(names_pdf(path) ? get::global.pdf_reader : "", path.c_str()))
    show_alert(alert::refusal, "No program could open the file");
}

}

bool has_open_sub_jobs(const job_block& b) {
  // The links on the screen count, not those in the stored record: a sub-job just added is
  // included, one just taken off isn't.
  for (int line = b.at.sub_job.lines(); line; --line)
    if (const record_ptr sub = read_of(b.database, T_JOB, b.at.sub_job.link(line));
        sub && !is_closed(sub.get()))
      return true;
  return false;
}

// The text is taken back where the job may not be closed.
int status_field() {
  job_block& b = job_screen();
  PWS* task = current_pws();
  if (!b.screen || !was_edited()) return 0;
  const bool closes = flags_from_text(task->edit_text) & job::flags::closed,
             was_closed = flags_from_text(task->before_text) & job::flags::closed;
  // Only the step from open to closed is questioned; re-opening, or editing a text that was closed
  // before, goes through.
  if (closes && !was_closed && !may_close(b)) {
    get::put_into_field(task, task->before_text);
    get::set_edit_text(task, task->before_text);
    task->lower(flag::changed);
    return 0;
  }
  document_edited(b);
  return 0;
}

int sub_job_field() {
  job_block& b = job_screen();
  PWS* task = current_pws();
  const int line = std::max<int>(task->curline, 1);
  if (!b.screen || task->reqevent == field_event::delete_line) return 0;
  if (task->reqevent == field_event::double_click) {
    // The link is fetched first; the clicked job is shown only if this one could be filed.
    const mlDMA clicked = b.at.sub_job.link(line);
    if (clicked && file_and_stay(b)) show_on("JOB", clicked);
    return 0;
  }
  if (is_abandoned()) return 0;
  const bool listed = star_typed();
  if ((!was_edited() && !listed) || !may_edit(b)) return 0;
  const std::string typed = in_capitals(typed_with_star());
  if (typed.empty()) {
    clear_sub_job(b, line);
    return 0;
  }
  // starts_with gives 0 or 1, so just one leading plus is cut: "+1200" becomes "1200".
  std::string wanted = typed.substr(typed.starts_with('+'));
  const mlDMA found = get::find_job(wanted, account_look_up::every_job);
  // A list left without a choice leaves the line as it was.
  if (typed.ends_with('*') && !found) {
    take_star_back(b);
    return 0;
  }
  const record_ptr sub = read_of(b.database, T_JOB, found);
  const char* why = sub ? why_no_sub_job(b, sub.get()) : nullptr;
  if (!sub || why) {
    clear_sub_job(b, line);
    get::set_edit_text(task, "");
    if (why) show_alert(alert::refusal, why);
    b.at.sub_job.go(line);
    return 0;
  }
  // The name of a class that stands there already means the job that was made from it.
  const record_ptr before = read_of(b.database, T_JOB, b.at.sub_job.link(line));
  // Naming the class again would make take_sub_job produce a second copy at filing.
  const bool is_made_from_it = before && occ_value(before.get(), job::value::job_class, 1) == found;
  put_sub_job(b, is_made_from_it ? before.get() : sub.get(), line);
  get::set_edit_text(task, b.at.sub_job.text(line));
  task->lower(flag::jump);
  document_edited(b);
  return 0;
}

int picture_field() {
  const job_block& b = job_screen();
  PWS* task = current_pws();
  const field at = b.at.picture;
  const int line = std::max<int>(task->curline, 1);
  if (!b.screen || !at.is_current()) return 0;
  if (!star_typed()) {
    if (!at.empty(line)) open_picture(at.text(line));
    task->reqevent = field_event::none;
    return 0;
  }
  take_star_back();
  const global_record& global = get::global;
  char path[300];
  text_copy_max(path, *global.pdf_folder ? global.pdf_folder : global.picture_folder, sizeof path - 1);
  // path goes in as the folder to start from and comes back as the chosen file. begin_edit is
  // called after the choice, so cancelling doesn't open the job for editing.
  if (!choose_file(file_choice::existing | (*path ? file_choice::in_folder : 0), "", path, sizeof path - 1) ||
      !begin_edit(job_screen()))
    return 0;
  at.put(path, line);
  get::set_edit_text(task, path);
  return 0;
}
