// Composite accounts as texts, and in records.
#include "named_accounts.h"
#include "tables/gl.h"
#include "tables/tj.h"

using namespace get;

namespace {

// The job comes last, behind the account at 0 and the profit centers, so loops over the centers
// stop before this index.
constexpr int job_part = composite_account::parts - 1;
constexpr int longest_text = 39;

bool is_centre(const record_ptr& r) { return fixed_int(r.get(), gl::fixed::flags) & gl::flags::centre; }

int parts_of(int mode) {
  return mode == account_parts::pair     ? 2
         : mode == account_parts::no_job ? job_part
                                         : composite_account::parts;
}

// A part that isn't there any more is dropped.
char* stored_text(composite_account& account, char* out) {
  // Without a buffer nothing is read either, so parts whose records are gone keep their addresses.
  if (!out) return nullptr;
  std::string text;
  for (int n = 0; n < composite_account::parts; ++n) {
    const record_ptr r = read(n == job_part ? T_JOB : T_GL, account[n]);
    if (r)
      text += (n == job_part ? "+" : "") + text_in(r, 1);
    else
      account[n] = 0;
  }
  return text_copy_max(out, text.c_str(), longest_text);
}

std::string centres_text(composite_account& account) {
  std::string text;
  for (mlDMA* centre = account.centres; centre != std::end(account.centres); ++centre) {
    const record_ptr r = read(T_GL, *centre);
    if (!r) {
      // An address of 0 in first place just means that there are no centers. An unreadable address
      // further back is dropped without a message.
      if (*centre && centre == account.centres)
        show_alert(alert::refusal, "A GL account in this record references an invalid profit center.");
      // Centers stand without gaps, so the first one missing ends the list: of {.20, 0, .30} only
      // .20 is kept.
      std::fill(centre, std::end(account.centres), 0);
      break;
    }
    text += text_in(r, gl::text::number);
    if (!is_centre(r)) show_alert(alert::plain, "GL can't be used as a profit center.");
  }
  return text;
}

}

// Changes the caller's account as well as writing its text: parts that can't be read become 0.
char* dspaccount(composite_account* account, char* out, int size) {
  std::string text;
  if (const record_ptr r = read(T_GL, account->account); r && is_centre(r)) {
    // A profit center in the account's place moves to the front of the centers. Account .20 with
    // center .30 becomes account 0 with centers .20 and .30; a center in the last place falls out.
    std::shift_right(std::begin(account->centres), std::end(account->centres), 1);
    account->centres[0] = account->account;
    account->account = 0;
  } else {
    text = text_in(r, gl::text::number);
  }
  text += centres_text(*account);
  if (const record_ptr job = read(T_JOB, account->job))
    text += "+" + text_in(job, 1);
  else
    account->job = 0;
  return text_copy_max(out, text.c_str(), size - 1);
}

char* straccount(composite_account* account, char* out, int size) { return dspaccount(account, out, size); }

char* trnaccount(record_ref r, int row, composite_account* out, char* text, int size, char* id, int id_size) {
  *out = {.account = occ_value(r, tj::value::account, row), .job = occ_value(r, tj::value::job, row)};
  // A center that can't be read stays 0, which ends the loop at the next turn.
  for (int n = 1; n < job_part && (*out)[n - 1]; ++n)
    if (const mlDMA centre = occ_value(r, tj::value::account + n, row); read(T_GL, centre))
      (*out)[n] = centre;
  if (id) text_copy_max(id, occ_text(r, tj::text::amount, row), id_size - 1);
  return dspaccount(out, text, size);
}

// Takes "100.20+J5" apart into account 100, center .20 and job J5. Parts that aren't found are
// left out without a message, and the result is 0 only when the account itself is unknown.
mlDMA defaccount(const char* text, composite_account* out) {
  const std::string whole(text, std::min(text_length(text), 99));
  const std::vector<std::string> parts = split(before(whole, '+'), '.');
  composite_account found{.account = find_exact(T_GL, gl::index::number, parts[0]),
                          .job = find_exact(T_JOB, 1, behind(whole, '+'))};
  mlDMA* free = found.centres;
  for (std::size_t n = 1; n < parts.size() && n <= std::size(found.centres); ++n)
    if ((*free = find_exact(T_GL, gl::index::number, '.' + parts[n]))) ++free;
  if (out) *out = found;
  return found.account;
}

std::string get::why_not_postable(const std::string& account, composite_account* out) {
  char found[100] = "";
  // Since defaccount passes over unknown parts, the account is written out again and compared with
  // what was typed; a part that got lost shows as a difference. Here `out` must not be null.
  if (defaccount(account.c_str(), out)) dspaccount(out, found, sizeof found);
  if (!*found || !same_text(found, account)) return "There is no account " + account + ".";
  const int flags = fixed_int(read(T_GL, out->account).get(), gl::fixed::flags);
  return flags & gl::flags::not_postable ? "This account is non-postable" : "";
}

char* GetRelGL(int mode, record_ref r, int field, int occurrence, composite_account* out, char* text) {
  *out = {};
  for (int n = 0; n < parts_of(mode); ++n) (*out)[n] = occ_value(r, field + n, occurrence);
  return stored_text(*out, text);
}

void PutRelGL(int mode, record_ref r, int field, int occurrence, const composite_account* account) {
  // Parts beyond the mode aren't written, so the record keeps what it has there.
  for (int n = 0; n < parts_of(mode); ++n)
    occ_put_value(r, field + n, std::max(occurrence, 1), (*account)[n]);
}

// Here all parts lie in one field, one after the other. Each row takes up the full number of
// places even if the mode uses fewer: row 1 starts at 1, row 2 at parts + 1.
static int first_of_row(int row) { return composite_account::parts * (std::max(row, 1) - 1) + 1; }

char* GetSubrelGL(int mode, record_ref r, int field, int row, composite_account* out, char* text) {
  *out = {};
  for (int n = 0; n < parts_of(mode); ++n) (*out)[n] = occ_value(r, field, first_of_row(row) + n);
  return stored_text(*out, text);
}

void PutSubrelGL(int mode, record_ref r, int field, int row, const composite_account* account) {
  for (int n = 0; n < parts_of(mode); ++n) occ_put_value(r, field, first_of_row(row) + n, (*account)[n]);
}
