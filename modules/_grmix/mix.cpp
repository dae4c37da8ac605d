#include "mix.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include "linefiles/linefiles.h"
#include "textops/textops.h"

namespace {

constexpr amount one = quantity_one, percent = 100, square_feet = 43560, ounces = 16;

// Reading ---------------------------------------------------------------------------------------------------

bool read_number(std::string text, amount& number) {
  text = trimmed(text);
  double value = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  constexpr double largest = 1e9;
  if (text.empty()) return true;
  if (error != std::errc{} || end != text.data() + text.size() || !(std::abs(value) < largest)) return false;
  number = std::llround(value * one);
  return true;
}

const char* read_species(const std::string& line, int at, mix_group& group) {
  mix_species s{.line = at};
  std::vector<std::string> cells;
  for (std::size_t from = 0; from <= line.size();) {
    const std::size_t comma = std::min(line.find(',', from), line.size());
    cells.push_back(trimmed(line.substr(from, comma - from)));
    from = comma + 1;
  }
  cells.resize(std::max<std::size_t>(cells.size(), 6));
  s.name = cells[0];
  s.is_required = s.name.starts_with('+');
  if (s.is_required) s.name = trimmed(s.name.substr(1));
  if (s.name.empty()) return "it names no species";
  amount seeds = 0;
  if (!read_number(cells[1], seeds)) return "its seeds per pound are no number";
  if (!read_number(cells[2], s.least) || !read_number(cells[3], s.most)) return "its share is no number";
  if (s.least < 0 || s.most > percent * one || s.least > s.most) return "its share can't be right";
  if (!read_number(cells[4], s.cap)) return "the most that an acre takes is no number";
  if (!read_number(cells[5], s.price)) return "its price is no number";
  s.seeds = seeds / one;
  s.cap /= ounces;
  if (s.seeds > 0) group.species.push_back(std::move(s));
  return nullptr;
}

const char* read_target(const std::string& line, int, mix_group& group) {
  amount density = 0;
  if (!read_number(line, density) || density < 0) return "the seeds per square foot are no number";
  group.target = density * square_feet / one;
  return nullptr;
}

const char* read_wanted(const std::string& line, int, mix_group& group) {
  amount count = 0;
  if (!read_number(line, count)) return "the number of species is no number";
  group.wanted = static_cast<int>(count / one);
  return nullptr;
}

constexpr struct {
  const char* name;
  const char* (*read)(const std::string& line, int at, mix_group&);
  int group;
} sections[] = {{"GRASSES]", read_species, 0},        {"FORBS]", read_species, 1},
                {"TREES]", read_species, 2},          {"GRASSSEEDS/SQFT]", read_target, 0},
                {"FORBSEEDS/SQFT]", read_target, 1},  {"TREESEEDS/SQFT]", read_target, 2},
                {"NUMBEROFGRASSES]", read_wanted, 0}, {"NUMBEROFFORBS]", read_wanted, 1},
                {"NUMBEROFTREES]", read_wanted, 2}};
constexpr std::pair<const char*, std::string seed_mix::*> texts[] = {
    {"DESCRIPTION]", &seed_mix::description}, {"STATE]", &seed_mix::state}, {"REGION]", &seed_mix::region}};

void read_line(const std::string& section, const std::string& line, int at, seed_mix& mix) {
  for (const auto& [name, text] : texts)
    if (section == name) mix.*text = trimmed(line);
  for (const auto& s : sections) {
    if (section != s.name) continue;
    const char* const fault = s.read(in_capitals(trimmed(line)), at, mix.groups[s.group]);
    if (!fault) continue;
    mix.faulty_line = at;
    mix.fault = fault;
  }
}

}

bool read_mix(const std::string& path, seed_mix& mix) {
  const int file = seq_open(path.c_str());
  if (file < 0) return false;
  char line[501];
  std::string section;
  for (int at = 1; !mix.faulty_line && seq_read(file, line, sizeof line - 1) >= 0; ++at) {
    if (!*line || *line == '-' || *line == ';') {
      const bool is_count = *line == '-' && section.starts_with("NUMBEROF");  // "-3" asks
      if (!is_count) continue;
    }
    if (*line == '[')
      section = in_capitals(trimmed(line + 1));
    else
      read_line(section, line, at, mix);
  }
  seq_close(file);
  return true;
}

// Choosing --------------------------------------------------------------------------------------------------

namespace {

amount seeds_of(const mix_species& s) {
  return static_cast<amount>(static_cast<__int128>(s.pounds) * s.seeds / one);
}

// Of the group's seeds, in pounds an acre. Rounded up, so that a whole share is enough.
amount pounds_for(amount share, const mix_species& s, amount target) {
  const __int128 seeds = static_cast<__int128>(share) * target, per_pound = s.seeds * percent;
  return static_cast<amount>((seeds + per_pound - 1) / per_pound);
}

// The cheapest ones, by what the whole group would cost of them alone, and all that must be in.
void keep_wanted(mix_group& group) {
  std::vector<mix_species>& all = group.species;
  std::ranges::stable_sort(all, {},
                           [](const mix_species& s) { return static_cast<double>(s.price) / s.seeds; });
  auto room = static_cast<std::ptrdiff_t>(std::max(group.wanted, 0)) -
              std::ranges::count(all, true, &mix_species::is_required);
  if (group.wanted <= 0) return all.clear();
  std::erase_if(all, [&](const mix_species& s) { return !s.is_required && room-- <= 0; });
}

// Halves its way to the target, from the dearest species to the cheapest.
void trim_to_target(mix_group& group) {
  amount seeds = group.seeds();
  int direction = -1;
  for (auto s = group.species.rbegin(); s != group.species.rend(); ++s) {
    for (amount step = s->pounds / 2, used = 2; step && used > 1; step /= 2) {
      if (step % 2 && step != 1) ++step;
      used = step;
      seeds -= seeds_of(*s);
      s->pounds = std::max(s->pounds + direction * step, pounds_for(s->least, *s, group.target));
      seeds += seeds_of(*s);
      direction = seeds <= group.target ? 1 : -1;
    }
  }
  if (seeds < group.target) ++group.species[0].pounds;
}

}

amount mix_group::seeds() const {
  amount all = 0;
  for (const mix_species& s : species) all += seeds_of(s);
  return all;
}

bool choose_species(mix_group& group) {
  keep_wanted(group);
  for (mix_species& s : group.species) {
    s.pounds = pounds_for(s.most, s, group.target);
    if (s.cap) s.pounds = std::min(s.pounds, s.cap);
  }
  if (group.species.empty() || !group.target) return true;
  if (group.seeds() < group.target) return false;
  trim_to_target(group);
  return true;
}
