/*
 * Walks the index runs of a pick source record by record and turns what is listed into rows, so
 * that a list over a large table can be read in short pieces from any point. read() extends the
 * caller's rows, and the places kept in step with them, from `back` or `front`. leave_for() sets a
 * target by share or typed text; travel() then goes there, in several calls if need be, and starts
 * the rows anew. A record is listed only in the first run that takes it. Wider runs stay undecided
 * until a probe has shown whether the narrower ones they replace hold anything.
 */
#include "index_rows.h"

#include <utility>
#include "keyin/keyin.h"
#include "platform/threads.h"
#include "slotio/slotio.h"
#include "textops/textops.h"

using step_result = key_range::step_result;

// The signed difference survives the clock's wrap: at 0xFFFFFFF0 a limit of 5 gives -21, so it
// isn't past yet. Limits must lie less than 2^31 ms ahead.
static bool is_past(std::uint32_t time) { return static_cast<std::int32_t>(clock_ms() - time) >= 0; }

// Each run keeps its number, since others name it: one without an index is left out.
index_rows::index_rows(const pick_source& from, std::vector<pick_row>& to) : source(from), rows(to) {
  for (const pick_run& r : source.runs)
    runs.push_back({r,
                    r.index ? key_range(source.database, r.index, r.pattern.c_str(), r.takes_key, r.behind,
                                        r.number, r.before)
                            : key_range(),
                    !r.index          ? run::left_out
                    : r.instead_of.to ? run::undecided
                                      : run::counts});
  rows.clear();
  // Run -1 is outside, so nothing is sought before the first row; forwards the walk begins at the
  // first run's edge.
  front = {-1};
  back = edge_of(0, 1);
}

index_rows::place index_rows::edge_of(int number, int way) const {
  // A number beyond the runs gives a place that isn't inside, and by this the walks know their
  // end.
  place p{number};
  if (is_inside(p) && runs[number].told.index) p.key = runs[number].keys.edge(way);
  return p;
}

// Steps -----------------------------------------------------------------------------------------------------

// Where a record is listed follows from its own keys, so nothing need be known of the rows before it.
std::optional<index_rows::place> index_rows::place_of(record_buffer* r) const {
  for (place p{0}; is_inside(p); ++p.run) {
    const run& in = runs[p.run];
    if (in.standing == run::counts && in.keys.first_of(r, &p.key) && (!in.told.takes || in.told.takes(r)))
      return p;
  }
  return {};
}

record_ptr index_rows::listed_at(const place& p) const {
  record_ptr r(rcred(source.database, runs[p.run].keys.address_in(p.key)));
  // Several keys or runs may lead to one record. It counts only at the place that place_of gives
  // it, which keeps it from being listed twice.
  if (r && place_of(r.get()) != p) r.reset();
  return r;
}

// Reads one record at most; null: none is listed there.
record_ptr index_rows::step(place& p, int way) {
  const run& in = runs[p.run];
  if (in.standing == run::undecided) {
    // The step is spent on the probe and `p` stays, so the caller comes back here until the run is
    // decided.
    decide_on();
    return nullptr;
  }
  const step_result came = in.standing == run::counts ? in.keys.step(p.key, way) : step_result::at_the_end;
  // Null is returned at a run's end as well, with `p` already in the next run. Callers must
  // therefore ask is_inside, not take null for the end.
  if (came == step_result::at_the_end) p = edge_of(p.run + way, way);
  return came == step_result::found ? listed_at(p) : nullptr;
}

// One step towards knowing whether the first wider search counts. Runs found empty aren't searched again.
void index_rows::decide_on() {
  // The run replaces those from `from` up to, but without, `to`.
  const auto [from, to] = std::ranges::find(runs, run::undecided, &run::standing)->told.instead_of;
  if (!probe) probe = edge_of(from, 1);
  const int before = probe->run;
  const bool found = before < to && step(*probe, 1);
  // The probe left this run without having found a row, so it is empty.
  if (probe->run != before) runs[before].standing = run::left_out;
  if (!found && probe->run < to) return;
  probe.reset();
  // Weights depend on which runs count, so they must be taken again.
  weighed = false;
  // Let run 2 stand in for 0 to 1 and run 3 for 0 to 2. A row in run 0 leaves both out. If there
  // is none, run 2 counts, and run 3 remains undecided until run 2 has been probed.
  for (run& r : runs)
    if (r.standing == run::undecided && r.told.instead_of.from == from &&
        (found || r.told.instead_of.to == to))
      r.standing = found ? run::left_out : run::counts;
}

// In the order of the walk: backwards a record's last row comes first.
int index_rows::add(record_buffer* r, const place& p, int way, std::vector<pick_row>& to,
                    std::vector<place>& where) const {
  const std::size_t before = to.size();
  // A record may give several rows or none; each gets the record's place, so `places` stays as
  // long as `to`.
  source.rows(r, to);
  if (way < 0) std::reverse(to.begin() + before, to.end());
  where.resize(to.size(), p);
  return static_cast<int>(to.size() - before);
}

int index_rows::read(int way, int wanted, std::uint32_t until) {
  std::vector<pick_row> earlier;
  std::vector<place> earlier_places;
  int count = 0;
  // `p` refers to `back` or `front` itself, so the next call goes on where this one stopped. A
  // record's rows are added together, hence the count may exceed `wanted`; 0 may just mean that
  // time ran out.
  for (place& p = way > 0 ? back : front; count < wanted && is_inside(p) && !is_past(until);)
    if (const record_ptr r = step(p, way))
      count += way > 0 ? add(r.get(), p, way, rows, places) : add(r.get(), p, way, earlier, earlier_places);
  // The earlier rows were gathered nearest first and are turned round here. Indexes of existing
  // rows grow by the returned count.
  rows.insert(rows.begin(), std::move_iterator(earlier.rbegin()), std::move_iterator(earlier.rend()));
  places.insert(places.begin(), earlier_places.rbegin(), earlier_places.rend());
  return count;
}

// How far along ---------------------------------------------------------------------------------------------

// Of several runs each counts for as many rows as a few of its keys, taken at even distances, let expect.
void index_rows::weigh() {
  constexpr int samples = 12;
  constexpr double at_least = 0.01;  // of a sample
  if (std::exchange(weighed, true)) return;
  for (run& r : runs) r.weight = r.standing == run::counts ? r.keys.size() : 0;
  // With fewer than two runs there is nothing to compare, which saves reading the samples.
  if (std::ranges::count_if(runs, [](const run& r) { return r.weight > 0; }) < 2) return;
  for (int n = 0; n < std::ssize(runs); ++n) {
    double listed = at_least;
    for (int sample = 0; sample < samples && runs[n].weight > 0; ++sample) {
      // Samples lie in the middle of twelve equal stretches: at 1/24, 3/24 and so on.
      const place p{n, runs[n].keys.near((sample + 0.5) / samples)};
      listed += runs[n].keys.fits(p.key) && listed_at(p);
    }
    // A run of 1000 keys with 6 samples listed weighs 6010. Only proportions matter, so it isn't
    // divided by the samples; the small start value keeps a run without hits above 0.
    runs[n].weight *= listed;
  }
}

double index_rows::share_of(int row) {
  weigh();
  const place& p = places[row];
  // With weights 300 and 100, a row halfway through the second run is at (300 + 50) / 400 = 0.875.
  double before = runs[p.run].weight * runs[p.run].keys.share_of(p.key), all = 0;
  for (int n = 0; n < std::ssize(runs); ++n) {
    all += runs[n].weight;
    if (n < p.run) before += runs[n].weight;
  }
  return all > 0 ? before / all : 0;
}

// Jumps -----------------------------------------------------------------------------------------------------

void index_rows::leave_for(double share) {
  by_text = false;
  from_edge = share <= 0 || share >= 1;
  target_way = share < 1 ? 1 : -1;
  target = edge_of(share < 1 ? 0 : static_cast<int>(runs.size()) - 1, target_way);
  if (from_edge) return;
  weigh();
  double left = 0;
  for (const run& r : runs) left += r.weight * share;
  // The reverse of share_of: 0.875 of 400 leaves 350, less 300 for the first run is 50, so the
  // target is the middle of the second.
  for (int n = 0; n < std::ssize(runs); left -= runs[n++].weight)
    if (left < runs[n].weight) {
      // A step moves on before it reads, so the target is the key before the wanted one.
      target = {n, runs[n].keys.just_before(runs[n].keys.near(left / runs[n].weight))};
      return;
    }
}

static std::string as_in_keys(std::string text) {
  std::erase(text, ' ');
  return text_upper(text.data());
}

void index_rows::leave_for(const std::string& typed) {
  std::string pattern = typed + '*';
  text_upper(pattern.data());
  typed_text = as_in_keys(typed);
  by_text = true;
  from_edge = false;
  target_way = 1;
  typed_keys.clear();
  // Filled backwards, so that back() is the first index to search and pop_back goes on to the
  // next.
  for (auto index = source.finds_by.rbegin(); index != source.finds_by.rend(); ++index) {
    if (!*index) continue;
    const index_segment& first = index_of(*index).segments[0];
    typed_keys.push_back({{source.database, *index, pattern.c_str()},
                          std::ssize(typed_text) > key_bytes(first) ? first.field : 0});
  }
  if (!typed_keys.empty()) target.key = typed_keys.back().edge(1);
}

record_ptr index_rows::step_to_typed() {
  const step_result came = typed_keys.back().step(target.key, 1);
  if (came == step_result::at_the_end) {
    typed_keys.pop_back();
    if (!typed_keys.empty()) target.key = typed_keys.back().edge(1);
  }
  if (came != step_result::found) return nullptr;
  record_ptr r(rcred(source.database, typed_keys.back().address_in(target.key)));
  const int field = typed_keys.back().cut_field;
  if (!r || (field && as_in_keys(occ_text(r.get(), field, 0)).find(typed_text) == std::string::npos))
    return nullptr;
  const std::optional<place> listed = place_of(r.get());
  if (!listed) return nullptr;
  // From a position in the searched index to the record's place among the runs, from which read()
  // can continue.
  target = *listed;
  return r;
}

// Where nothing is listed behind the place that was asked for, the last row is meant.
index_rows::journey index_rows::travel(std::uint32_t until, int* row) {
  while (!is_past(until)) {
    // In vain means that no index is left for the typed text, or that the walk backwards has
    // passed the first run.
    if (by_text ? typed_keys.empty() : target.run < 0) return journey::in_vain;
    if (!by_text && !is_inside(target)) leave_for(1.0);
    const record_ptr r = by_text ? step_to_typed() : step(target, target_way);
    if (!r) continue;
    // The old rows stay until a record is found, so a journey that isn't finished or is in vain
    // leaves them standing.
    rows.clear();
    places.clear();
    const int count = add(r.get(), target, 1, rows, places);
    *row = target_way > 0 ? 0 : count - 1;
    front = back = target;
    // Coming from an edge, nothing lies beyond the row found, so that side needs no further
    // search.
    if (from_edge) (target_way > 0 ? front : back) = {-1};
    return journey::arrived;
  }
  return journey::goes_on;
}

// Without a window ------------------------------------------------------------------------------------------

constexpr std::uint32_t between_looks_ms = 10;

bool find_first(index_rows& walk) {
  // Short reads let ctrlc() be asked between them. False can therefore also mean that the user
  // broke off.
  while (walk.has_more(1) && !ctrlc())
    if (walk.read(1, 1, clock_ms() + between_looks_ms)) return true;
  return false;
}

bool has_rows(const pick_source& source) {
  std::vector<pick_row> rows;
  index_rows walk(source, rows);
  return find_first(walk);
}

std::vector<pick_row> all_rows(const pick_source& source, int most) {
  std::vector<pick_row> rows;
  int left = most;
  // The last record may bring more than `most` rows; a break gives those read so far.
  for (index_rows walk(source, rows); left > 0 && walk.has_more(1) && !ctrlc();)
    left -= walk.read(1, left, clock_ms() + between_looks_ms);
  return rows;
}
