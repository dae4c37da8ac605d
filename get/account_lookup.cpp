// The look-up of ACCOUNT.C1.C2.C3.C4+JOB: each part by itself, then the rules between them.
#include "alerts/texts.h"
#include "boxes.h"
#include "corekit/corekit.h"
#include "dataset/dataset.h"
#include "jobs.h"
#include "named_accounts.h"
#include "rightskit/rightskit.h"
#include "row_list.h"
#include "tables/gl.h"
#include "tables/job.h"
#include "text_walk.h"

using namespace get;

namespace {

constexpr int most_centres = 4;
// Dormant accounts count as non-postable here, in the rule as well as in the box.
constexpr std::uint32_t not_postable = gl::flags::not_postable | gl::flags::dormant;

std::uint32_t flags_of(const record_buffer* r) {
  return static_cast<std::uint32_t>(fixed_int(r, gl::fixed::flags));
}

std::string description_of(const record_buffer* r) {
  return (flags_of(r) & gl::flags::dormant ? "[DORMANT] " : "") + text_in(r, gl::text::name);
}

// Compares with the whole mask, so that a caller who sets just some of its bits doesn't count.
bool takes_only_centres(std::uint32_t flags) {
  return (flags & account_look_up::only_centres) == account_look_up::only_centres;
}

// One account or centre -------------------------------------------------------------------------------------

struct part_search {
  PWS* task;
  std::uint32_t flags;
  // True looks for centers, false for accounts. Both are records of the same table, told apart by
  // a flag.
  bool centre;

  mlDMA find(std::string& text) const;

 private:
  // Dormant records are passed over unless the task allows them, as account_selection does.
  bool is_hidden(const record_buffer* r) const {
    return flags_of(r) & gl::flags::dormant && !task->has(flag::dormant_ok);
  }
  int count_matches(int index, const std::string& key, mlDMA& match) const;
  mlDMA pick(const std::string& text) const;
  bool is_of_other_kind(const record_buffer*) const;
};

// Names have no dot in front.
std::string pattern_for(int index, const std::string& key) {
  // The comparison serves as the start position, 0 or 1: by name ".NORTH" becomes "NORTH", by
  // number it stays as it is.
  return key.substr(index == gl::index::name && key.starts_with('.'));
}

// Tells none, one or several apart, which is all the search needs: it stops at 2. When it returns
// 1, match is the record.
int part_search::count_matches(int index, const std::string& key, mlDMA& match) const {
  int count = 0;
  text_walk walk(T_GL, index, pattern_for(index, key));
  for (mlDMA at; count < 2 && (at = walk.next());) {
    const record_ptr r = read(T_GL, at);
    if (!r) break;
    // Hidden records and those of the other kind don't count, so a short text is clear as soon as
    // one usable record fits it.
    if (is_hidden(r.get()) || centre != ((flags_of(r.get()) & gl::flags::centre) != 0)) continue;
    match = at;
    // An exact number wins over longer ones that begin the same: "100" finds 100 although 1001
    // fits too.
    if (index == gl::index::number && text_in(r, gl::text::number) == key) return 1;
    ++count;
  }
  return count;
}

// All three have to hold. If one doesn't, the list merely goes without its balance column.
bool sees_balances(PWS* task) {
  constexpr int accounts = 3;
  const flag_scope quiet(task, flag::quiet);
  return !task->has(flag::hide_amounts) && user_has_module(area::balances) &&
         user_has_right(area::ledger, accounts, may::open);
}

// Documents post to accounts: a center has no balance of its own.
std::string balance_of(const record_buffer* r) {
  if (flags_of(r) & gl::flags::centre) return "";
  const amount balance = fixed_int(r, gl::fixed::balance);
  const std::string digits = trimmed(pictured("###,###,###,###^##", std::abs(balance)));
  // The sign was taken off for the picture, so a negative balance is shown in angle brackets
  // instead.
  return balance < 0 ? '<' + digits + '>' : digits;
}

// Shows the list and returns the address chosen. A search for an account lists centers as well if
// the caller lets a center stand alone, so what comes back may be a center: find_parts sorts that
// out.
mlDMA part_search::pick(const std::string& text) const {
  const bool only_centres = centre || takes_only_centres(flags),
             balances = !only_centres && sees_balances(task);
  set_status(lookup_bit::list_shown);
  task->raise(flag::picked);
  std::vector<row_list::column> columns{{"Account", 140}, {"Description", 260}};
  if (balances) columns.push_back({"Balance", 140, shown_as::figure});
  row_list list(only_centres ? "Profit and cost centers" : "Accounts", "gl", columns);
  const auto takes = [&](const record_buffer* r) {
    const bool is_centre = flags_of(r) & gl::flags::centre;
    return !is_hidden(r) && (only_centres ? is_centre : !is_centre || flags & account_look_up::centre_alone);
  };
  const auto add_row = [&](const record_buffer* r, std::vector<pick_row>& rows) {
    rows.push_back(
        {.value = head_of(r)->address,
         .cells = {text_in(r, gl::text::number), description_of(r), balances ? balance_of(r) : ""}});
  };
  const index_handle by_number = index_in(T_GL, gl::index::number), by_name = index_in(T_GL, gl::index::name);
  // Where all are wanted the names would bring no more. The numbers of centres begin with a dot.
  const auto runs_for = [&](const std::string& key) -> std::vector<pick_run> {
    const std::string name = pattern_for(gl::index::name, key);
    // One run is enough for a star alone. When both kinds are listed, ".*" isn't such a case: its
    // name pattern is "*" but differs from the key, so both runs are made, ".*" by number and "*"
    // by name.
    if (name.starts_with('*') && (only_centres || name == key))
      return {{by_number, only_centres ? ".*" : "*", {}, takes}};
    return {{by_number, key, {}, takes}, {by_name, name, {}, takes}};
  };
  return list.choose_widening({current_database(), {}, add_row, {by_number, by_name}}, with_star(text),
                              runs_for);
}

// What the user adds for a center may have become an account, or the other way round. Tells him.
bool part_search::is_of_other_kind(const record_buffer* r) const {
  const bool is_centre = flags_of(r) & gl::flags::centre;
  // The right kind passes, and so does a center in the account's place if it may stand alone.
  if (is_centre == centre || (is_centre && flags & account_look_up::centre_alone)) return false;
  show_alert(alert::plain,
             centre ? "GL can't be used as a profit center." : "Profit center may not be used alone");
  return true;
}

// The number of what is found takes the place of the text.
mlDMA part_search::find(std::string& text) const {
  mlDMA at = 0;
  // Without a wildcard the text may be short: it is tried on the indexes, and the list is there
  // for when that doesn't settle it. A wildcard leads straight to the list, unless the caller
  // wants a direct look-up.
  if (flags & look_up::direct || !has_wildcard(text))
    at = search_widening(
        text, flags, [this](int index, auto& key, mlDMA& match) { return count_matches(index, key, match); },
        [this](auto& key) { return pick(key); });
  else if (!escapes(task))
    at = pick(text);
  // The screen is going away, so nothing more is asked and the text stays as it is.
  if (is_closing(task)) return 0;
  if (!at && may_ask_to_add(task)) {
    if (wants_to_add(flags, "?Account not found - add it now")) at = add_record(task, "GL");
    // Cleared whether or not the user adds one. If he did, the new record's number is filled in
    // below.
    text.clear();
  }
  const record_ptr r = read(T_GL, at);
  if (!r) return 0;
  if (is_of_other_kind(r.get())) {
    text.clear();
    return 0;
  }
  text = text_in(r, gl::text::number);
  // The block keeps the flags of the account, so the centers looked up after it must not overwrite
  // them.
  if (!centre) block().account_flags = flags_of(r.get());
  return at;
}

// The whole text --------------------------------------------------------------------------------------------

struct account_search {
  PWS* task;
  std::uint32_t flags;
  // Addresses, with 0 for a part that is missing. centre_texts[n] belongs to found.centres[n], and
  // the two have to be changed together.
  composite_account found;
  std::string account_text, centre_texts[most_centres], job_text;
  // Makes getgl end the look-up as unsuccessful, and lets write_text empty the field.
  bool failed = false;

  void split_text();
  void find_parts();
  void take_centres_of_job();
  void write_text() const;
  bool breaks_rule() const;

 private:
  void find_open_job();
  void take_for_centre();  // what stands in the account's place
  // Where any text is allowed, one that isn't found is no failure.
  void miss() { failed |= !takes_any_text(flags); }
};

// "4000.N.S+J12" becomes the account 4000, the centers .N and .S and the job J12. Centers beyond
// the fourth are dropped.
void account_search::split_text() {
  const std::string text = in_capitals(trimmed(cut(task->edit_text, 199)));
  const std::vector<std::string> parts = split(before(text, '+'), '.');
  account_text = parts[0];
  // The split took the dots away, but the numbers of centers begin with one.
  for (std::size_t n = 1; n < parts.size() && n <= most_centres; ++n) centre_texts[n - 1] = '.' + parts[n];
  job_text = behind(text, '+');
  if (takes_only_centres(flags) && !account_text.empty()) take_for_centre();
}

// Moves the centers up one place, which drops the fourth, and puts the account's text first among
// them with a dot in front. The account's address is cleared, as it may be that of the center
// itself.
void account_search::take_for_centre() {
  std::shift_right(std::begin(centre_texts), std::end(centre_texts), 1);
  centre_texts[0] = (account_text.starts_with('.') ? "" : ".") + account_text;
  account_text.clear();
  found.account = 0;
}

// Leaves by the return in the middle if the job will do; otherwise address and text are both
// cleared. A job that isn't found sets failed, whereas a closed or voided one is refused with an
// alert, unless the caller takes closed jobs.
void account_search::find_open_job() {
  found.job = find_job(job_text, flags);
  const record_ptr r = read(T_JOB, found.job);
  if (!r) {
    failed = true;
  } else if (!(flags & account_look_up::closed_jobs) &&
             fixed_int(r.get(), job::fixed::flags) & (job::flags::voided | job::flags::closed)) {
    show_alert(alert::refusal, ("Job " + job_text + " is closed. Select a different job").c_str());
  } else {
    return;
  }
  found.job = 0;
  job_text.clear();
}

// The account comes first, because its list may yield a center. That one is moved into the centers
// before the loop, which then looks it up like the typed ones.
void account_search::find_parts() {
  if (!account_text.empty() && !(found.account = part_search{task, flags, false}.find(account_text))) miss();
  if (account_text.starts_with('.')) take_for_centre();  // from a list of both
  for (int n = 0; n < most_centres; ++n) {
    // Goes on if there is nothing to look up or the look-up succeeded. What follows is for a
    // center that wasn't found.
    if (centre_texts[n].empty() || (found.centres[n] = part_search{task, flags, true}.find(centre_texts[n])))
      continue;
    centre_texts[n].clear();
    miss();
  }
  if (!job_text.empty()) find_open_job();
}

// Fills the places left free with the centers of the job. What the user typed stays, and a center
// already there isn't added twice: with .N typed and N and S on the job, S takes the second place.
// When all four are taken, the rest is left out.
void account_search::take_centres_of_job() {
  if (flags & account_look_up::no_job_centres || !found.account || !found.job) return;
  const std::vector<mlDMA> inherited = centres_of_job(found.job);
  if (inherited.empty()) return;
  for (const mlDMA centre : inherited)
    if (mlDMA* free = std::ranges::find(found.centres, 0u);
        free != std::end(found.centres) && !std::ranges::count(found.centres, centre))
      *free = centre;
  char text[200];
  dspaccount(&found, text, sizeof text);
  // Written anew from the addresses, so that the inherited centers appear in the field too.
  for (int n = 0; n < most_centres; ++n) centre_texts[n] = number_of(T_GL, found.centres[n]);
}

void account_search::write_text() const {
  std::string text = account_text;
  // The centers bring their own dots, so they are simply joined on.
  for (const std::string& centre : centre_texts) text += centre;
  if (!job_text.empty()) text += '+' + job_text;
  if (text.ends_with('*')) text.pop_back();
  set_edit_text(task, text);
  // An empty text goes into the field only after a failure, to remove what was typed.
  if ((!text.empty() || failed) && !(flags & look_up::keep_field)) put_into_field(task, text);
}

// One center in common with the account's list is enough. The list ends at the first 0, and an
// account without a list, where n is still 1, takes any center.
bool allows_one_of(mlDMA account, const mlDMA (&centres)[most_centres]) {
  const record_ptr r = read(T_GL, account);
  int n = 1;
  for (; const mlDMA allowed = occ_value(r.get(), gl::value::centres, n); ++n)
    if (std::ranges::count(centres, allowed)) return true;
  return n == 1;
}

// One for each thread, so that screens in their own tasks don't see each other's. It is set for as
// long as a usual_centres lives.
thread_local composite_account centres_of_document;

constexpr char not_together[] = "Profit center may not be used with this account";

// Tells the user.
bool account_search::breaks_rule() const {
  if (flags & look_up::no_rules) return false;
  // Without an account there is one rule left: a center needs the caller's leave to stand alone.
  // An empty field breaks none.
  if (!found.account) {
    if (!found.centres[0] || flags & account_look_up::centre_alone) return false;
    show_alert(alert::plain, "Profit center may not be used alone");
    return true;
  }
  const std::string why = why_not_posted(found, centres_of_document);
  // Compares the text of the reason to choose the kind of alert, so not_together has to be the
  // very text why_not_posted returns.
  if (!why.empty()) show_alert(why == not_together ? alert::plain : alert::refusal, why.c_str());
  return !why.empty();
}

void show_box(const PWS* task, std::uint32_t flags, const composite_account& account) {
  if (flags & look_up::no_box || task->has(flag::driven)) return;
  if (const std::string text = with_backslashes(account_box_text(account)); !text.empty())
    show_message(flags | message::about_record, text.c_str(), 0, 0, "", "");
}

// Checks a field that selects records and isn't posted to: it may be empty, dormant accounts
// count, the rules are left out and nobody is asked to add an account. The field then gets the
// full numbers.
void account_selection(std::uint32_t flags) {
  PWS* task = current_pws();
  const flag_scope no_question(task, flag::no_add_question), dormant(task, flag::dormant_ok);
  getgl(flags | look_up::empty_ok | look_up::no_rules, nullptr);
  put_into_field(task, task->edit_text);
}

}

// Returns the first reason against posting, or an empty text. Own centers take the place of the
// document's; the two aren't mixed.
std::string get::why_not_posted(const composite_account& a, const composite_account& of_document) {
  const auto has_any = [](const auto& centres) { return std::ranges::count(centres, 0u) < most_centres; };
  const bool has_own = has_any(a.centres);
  const auto& centres = has_own ? a.centres : of_document.centres;
  if (has_any(centres) && !allows_one_of(a.account, centres)) return not_together;
  const std::uint32_t own = flags_of(read(T_GL, a.account).get());
  // Here the document's centers count as well. In the next rule they don't: a non-postable or
  // dormant account is let through only with a center of its own.
  if (own & gl::flags::centre_required && !has_any(centres)) return "Profit/cost center required";
  return own & not_postable && !has_own ? "This account is non-postable" : "";
}

get::usual_centres::usual_centres(const composite_account& of_document) { centres_of_document = of_document; }
// Empties the centers and doesn't bring back earlier ones, so of two nested objects the inner one
// ends the effect of both.
get::usual_centres::~usual_centres() { centres_of_document = {}; }

std::string account_box_text(const composite_account& account) {
  std::string text, note;
  // One more than the centers, as the account itself comes first.
  for (int n = 0; n <= most_centres; ++n) {
    const record_ptr r = read(T_GL, account[n]);
    if (!r) continue;
    text += link_to(text_in(r, gl::text::number), "gl", account[n]) + " - " + description_of(r.get()) +
            (flags_of(r.get()) & not_postable ? "  !Non-postable" : "") + line_break;
    // Overwritten each time round, so the box ends with the note of the last record found, even if
    // that is empty.
    note = cut(text_in(r, gl::text::note), 99);
  }
  if (const record_ptr r = read(T_JOB, account.job)) {
    const std::string path = path_of_job(r.get());
    text += link_to(text_in(r, job::text::number), "job", account.job) + " - " + path +
            (path.empty() ? "" : ", ") + text_in(r, job::text::title) + line_break;
  }
  text += note;
  while (text.ends_with(line_break)) text.pop_back();
  return text;
}

// Returns the account's address, or 0 if there is none or a rule refuses it. out receives all
// parts found, even after a refusal, so a caller has to go by the result or the status and not by
// out alone.
mlDMA getgl(std::uint32_t flags, composite_account* out) {
  PWS* task = current_pws();
  // The later steps set bits in the status and the end reads them, so nothing may be left from the
  // look-up before.
  global.lookup_status() = 0;
  if (leaves_by_key(task)) {
    if (out) *out = {};
    return 0;
  }
  if (star_typed(task, flags)) take_star(task, ".+");
  account_search s{task, flags};
  if (*task->edit_text) {
    s.split_text();
    s.find_parts();
    s.take_centres_of_job();
    s.write_text();
  } else if (!(flags & look_up::empty_ok)) {
    set_status(lookup_bit::nothing_chosen);
  }
  const bool refused = s.breaks_rule();
  if (!refused) show_box(task, flags, s.found);
  const mlDMA account = refused ? 0 : s.found.account;
  if (out) *out = s.found;
  // With the caller's leave a center counts as a choice, although the result is 0 then.
  const bool centre_will_do = flags & account_look_up::centre_alone && s.found.centres[0];
  if (!account && !(flags & (look_up::empty_ok | look_up::no_rules)) && !centre_will_do)
    set_status(lookup_bit::nothing_chosen);
  // Three things spoil the look-up: a broken rule, a part not found, or nothing chosen where
  // something is needed.
  end_look_up(task, !refused && !s.failed && !status_has(lookup_bit::nothing_chosen));
  return account;
}

void showgl() {
  if (is_selection_to_check(current_pws()))
    account_selection(account_look_up::no_job_centres | account_look_up::closed_jobs);
}

void showjob() {
  PWS* task = current_pws();
  if (!is_selection_to_check(task)) return close_box_of_empty_field(task);
  // The plus makes split_text take the text for a job: "J12" becomes "+J12", with no account and
  // no centers.
  if (*task->edit_text != '+') set_edit_text(task, std::string("+") + task->edit_text);
  account_selection(account_look_up::every_job | look_up::give_up | look_up::direct);
}
