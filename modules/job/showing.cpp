// A stored job on the screen, and in lists.
#include "bookkit/bookkit.h"
#include "get/jobs.h"
#include "job.h"
#include "tables/name.h"

namespace {

using value = job::value;

// The comma stands only between two texts that both have something: "Roof" and "" give "Roof".
std::string joined(const std::string& a, const std::string& b) {
  return a + (a.empty() || b.empty() ? "" : ", ") + b;
}

std::string words_of(const record_buffer* job) {
  return joined(get::trimmed(text_in(job, job::text::title)),
                get::trimmed(text_in(job, job::text::description)));
}

void show_names(const job_block& b) {
  for (const field at : {b.at.owner, b.at.location, b.at.architect, b.at.contractor})
    at.behind(1).put(text_in(read_of(b.database, T_NAME, at.link()).get(), name::text::name));
}

void show_accounts(const job_block& b) {
  const record_buffer* r = b.working_record;
  b.at.wip_account.put_linked(account_text({occ_value(r, value::wip_account, 1)}),
                              occ_value(r, value::wip_account, 1));
  b.at.labour_account.put_linked(account_text({occ_value(r, value::labour_account, 1)}),
                                 occ_value(r, value::labour_account, 1));
  composite_account centres;
  for (int n = 0; n < 4; ++n) centres.centres[n] = occ_value(r, value::accounts, n + 1);
  put_centres(b.at.centres, centres);
}

// One that was made from a class stands there under that name.
void show_sub_jobs(const job_block& b) {
  const record_buffer* r = b.working_record;
  int line = 0;
  // Lines are counted apart from n, so a sub-job whose record can't be read leaves no gap on the
  // screen.
  for (int n = 1; n <= occ_count_values(r, value::sub_jobs); ++n)
    if (const record_ptr sub = read_of(b.database, T_JOB, occ_value(r, value::sub_jobs, n)))
      put_sub_job(b, sub.get(), ++line);
}

}

void put_centres(field at, const composite_account& a) {
  at.put(account_text({0, {a.centres[0], a.centres[1], a.centres[2], a.centres[3]}}));
  // The cell shows the four centres as one text, but their links stand separately, at behind(0) to
  // behind(3). store_accounts takes them from there, so the text alone wouldn't be filed.
  for (int n = 0; n < 4; ++n) at.behind(n).put_link(a.centres[n]);
}

void put_master(const job_block& b, const record_buffer* master) {
  b.at.master.put_linked(text_in(master, job::text::number), master ? head_of(master)->address : 0);
  b.at.master.behind(1).put(text_in(master, job::text::title));
}

void put_sub_job(const job_block& b, const record_buffer* sub, int line) {
  const std::string number = text_in(sub, job::text::number);
  const record_ptr its_class = read_of(b.database, T_JOB, occ_value(sub, value::job_class, 1));
  // Even under its class's number the line carries the link of the sub-job itself, so a double
  // click opens the job and not the class. Its own number goes to behind(2).
  b.at.sub_job.put_linked(its_class ? text_in(its_class.get(), job::text::number) : number,
                          sub ? head_of(sub)->address : 0, line);
  b.at.sub_job.behind(1).put(words_of(sub), line);
  b.at.sub_job.behind(2).put(number, line);
}

std::string show_job(document_block& base) {
  job_block& b = job_of(base);
  // check_job refuses to file while one of these is set, so what was refused on the job shown
  // before must not last into this one.
  b.account_refused = b.name_refused = {};
  b.number_refused = false;
  // Kept in b until filing, when link_tree writes it into the record again.
  b.own_owner = occ_value(b.working_record, value::own_owner, 1);
  show_names(b);
  show_accounts(b);
  if (const record_ptr master = read_of(b.database, T_JOB, occ_value(b.working_record, value::master, 1)))
    put_master(b, master.get());
  show_sub_jobs(b);
  show_amounts(b);
  add_up_contract(b);
  add_up_estimate(b);
  show_schedule(b);
  show_activity(b);
  // The bill is made up only while its page is in front.
  if (screen_page(0) == billing_page) show_bill(b);
  return "Job (" + b.at.number.text() + " - " + b.at.description.text() + ")";
}

// The columns are the number, a checkmark for a class, another for a job with a master, and its
// words with its path.
std::vector<std::string> job_row(const document_block&, record_buffer* r) {
  constexpr char check[] = "{{v4,b=checkmark,w.16,d.08}}";
  return {text_in(r, job::text::number), is_class(r) ? check : "",
          occ_value(r, value::master, 1) ? check : "", joined(words_of(r), get::path_of_job(r))};
}
