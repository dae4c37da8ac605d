/*
 * Turns a typed text into a job, and gives a job's centres and its path. A direct look-up, or a
 * text without a wildcard, runs through the widening search, which counts matches by callback and
 * opens the list when it can't settle on one job; other texts go straight to the list. The list's
 * word filter, the path and the centres climb the same chain of masters, and one test of the flags
 * decides for both search and list which jobs count.
 */
#include "jobs.h"

#include "dataset/dataset.h"
#include "row_list.h"
#include "tables/job.h"

namespace get {

// Tries "J12", then "J12*", then ever shorter keys, each in index 1 and then 2. A single match is
// taken unasked only until the key has been shortened, as it may then be far from what was typed;
// after that even one goes to the list.
mlDMA search_widening(std::string key, std::uint32_t flags,
                      const std::function<int(int, const std::string&, mlDMA&)>& count,
                      const std::function<mlDMA(const std::string&)>& offer) {
  const bool leaves = escapes(current_pws());
  for (bool shortened = false;;) {
    for (const int index : {1, 2}) {
      mlDMA match = 0;
      const int matches = count(index, key, match);
      if (matches == 1 && !shortened) {
        set_status(lookup_bit::one_record);
        return match;
      }
      // Several matches in a direct look-up give 0 instead of a list, and so do matches found
      // while `leaves` holds.
      if (matches) return leaves || (matches > 1 && flags & look_up::direct) ? 0 : offer(key);
      // Reached without a match: give_up ends here, before index 2 or a wider key is tried.
      if (flags & look_up::give_up) return 0;
    }
    if (is_widest(key)) return 0;
    shortened = key.find('*') != std::string::npos;
    if (shortened)
      shorten(key);
    else
      key += '*';
  }
}

namespace {

// From the nearest on. A chain that leads back to itself ends all the same.
std::vector<record_ptr> masters_of(const record_buffer* job) {
  // Two jobs that name each other as master give 50 entries, so callers must bear repeats.
  constexpr std::size_t deepest = 50;
  std::vector<record_ptr> masters;
  while (masters.size() < deepest) {
    record_ptr master = read(T_JOB, occ_value(job, job::value::master, 1));
    if (!(job = master.get())) break;
    masters.push_back(std::move(master));
  }
  return masters;
}

record_ptr linked_record(const record_buffer* job) {
  return record_ptr(rcred(current_database(), occ_value(job, job::value::job_class, 1)));
}

void join(std::string& text, const std::string& more) {
  if (const std::string part = trimmed(more); !part.empty()) text += (text.empty() ? "" : ", ") + part;
}

bool is_class(const record_buffer* r) { return fixed_int(r, job::fixed::flags) & job::flags::class_job; }

// class_jobs is compared within its mask and wins over every_job; with neither, class jobs are
// left out. A record that couldn't be read doesn't count.
bool counts(const record_buffer* r, std::uint32_t flags) {
  if (!r) return false;
  if ((flags & account_look_up::only_centres) == account_look_up::class_jobs) return is_class(r);
  return flags & account_look_up::every_job || !is_class(r);
}

// One word found is enough, be it in the job, in a master or in a record linked to either. The
// spaces keep the end of one field from joining the start of the next.
bool has_one_of(const record_buffer* job, const std::vector<std::string>& words) {
  std::string text;
  const auto take = [&](const record_buffer* r) {
    for (const int field : {job::text::number, job::text::title, job::text::description})
      text += text_in(r, field) + ' ';
    const record_ptr linked = linked_record(r);
    text += text_in(linked, 1) + ' ' + text_in(linked, 2) + ' ';
  };
  take(job);
  for (const record_ptr& master : masters_of(job)) take(master.get());
  return std::ranges::any_of(words, [&](const std::string& word) { return holds(text, word); });
}

void add_row(const record_buffer* r, std::vector<pick_row>& rows) {
  constexpr const char* check = "{{v4,b=checkmark,w.16,d.08}}";
  std::string description;
  join(description, text_in(r, job::text::title));
  join(description, text_in(r, job::text::description));
  join(description, path_of_job(r));
  rows.push_back({.value = head_of(r)->address,
                  .cells = {text_in(r, job::text::number), is_class(r) ? check : "",
                            occ_value(r, job::value::master, 1) ? check : "", cut(description, 99)}});
}

mlDMA pick_job(const std::string& text, std::uint32_t flags) {
  // "J,BARN,,FENCE*" leaves BARN and FENCE. Empty words must go, since an empty vector is what
  // switches the filter off.
  std::string filter = behind(text, ',');
  if (filter.ends_with('*')) filter.pop_back();
  std::vector<std::string> words = split(filter, ',');
  for (std::string& word : words) word = trimmed(word);
  std::erase(words, "");
  set_status(lookup_bit::list_shown);
  current_pws()->raise(flag::picked);
  row_list list("Jobs", "",
                {{"Number", 140},
                 {"Class", 40, shown_as::picture},
                 {"Sub", 40, shown_as::picture},
                 {"Description", 500}});
  const auto takes = [&](const record_buffer* r) {
    return counts(r, flags) && (words.empty() || has_one_of(r, words));
  };
  const index_handle by_number = index_in(T_JOB, job::index::number),
                     by_word = index_in(T_JOB, job::index::word);
  // A bare star is one character long and is walked by number alone.
  const auto runs_for = [&](const std::string& key) -> std::vector<pick_run> {
    return {{by_number, key, {}, takes}, {key.size() > 1 ? by_word : nullptr, key, {}, takes}};
  };
  const mlDMA chosen = list.choose_widening({current_database(), {}, add_row, {by_number, by_word}},
                                            with_star(before(text, ',')), runs_for);
  list.tell_if_empty();
  return chosen;
}

}

mlDMA find_job(std::string& text, std::uint32_t flags) {
  const auto count = [flags](int index, const std::string& key, mlDMA& match) {
    int matches = 0;
    key_walk walk(T_JOB, index, key);
    for (mlDMA at; matches < 2 && (at = walk.next());)
      if (counts(read(T_JOB, at).get(), flags)) {
        match = at;
        ++matches;
      }
    return matches;
  };
  bool offered = false;
  const auto offer = [&](const std::string& key) {
    offered = true;
    // The search saw just the part before the comma, so the words are put back: "J1,BARN" may open
    // the list as "J1*,BARN".
    return pick_job(before(key, ',') + ',' + behind(text, ','), flags);
  };
  mlDMA found = 0;
  if (flags & look_up::direct || !has_wildcard(text))
    found = search_widening(cut(before(text, ','), 99), flags, count, offer);
  else if (!escapes(current_pws()))
    found = offer(text);
  // The refusal is only for a text that never got as far as the list.
  if (found)
    text = number_of(T_JOB, found);
  else if (!offered && !(flags & look_up::give_up) && may_ask_to_add(current_pws()) &&
           !escapes(current_pws()))
    show_alert(alert::refusal, ("Job " + text + " not found").c_str());
  return found;
}

// Each record's accounts go to the front in their own order, up to the first empty one. A job with
// D, E under a master with A, B, C gives A, B, D, E: once four are held the rest is dropped, so
// the job's own are never pushed out.
std::vector<mlDMA> centres_of_job(mlDMA job) {
  constexpr std::size_t most = 4;
  std::vector<mlDMA> centres;
  const auto take = [&](const record_buffer* r) {
    for (int n = 0; centres.size() < most; ++n) {
      const mlDMA centre = occ_value(r, job::value::accounts, n + 1);
      if (!centre) break;
      centres.insert(centres.begin() + n, centre);
    }
  };
  const record_ptr r = read(T_JOB, job);
  take(r.get());
  for (const record_ptr& master : masters_of(r.get())) take(master.get());
  return centres;
}

// The nearest master comes first and the job itself is left out; field 1 of a linked record stands
// in for the master's title.
std::string path_of_job(const record_buffer* job) {
  std::string path;
  for (const record_ptr& master : masters_of(job)) {
    const record_ptr linked = linked_record(master.get());
    join(path, linked ? text_in(linked, 1) : text_in(master, job::text::title));
  }
  return cut(path, 99);
}

}
