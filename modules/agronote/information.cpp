// The box that tells what a label line means for the field: when it may be entered and harvested again, what
// is restricted, and the notes of chemical and label.
#include <optional>

#include "agronote.h"
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "get/common.h"
#include "picformat/picformat.h"
#include "screen/screen.h"
#include "tables/chem.h"
#include "tables/crop.h"
#include "tables/label.h"

namespace {

// Works out re-entry, harvest and posting for the lines of a recommendation, and tells of them in
// a message box. A label gives its days by band of rate; where it is silent on re-entry, the
// chemical's figure counts. Re-entry is taken over the lines that have a rate, while the days to
// harvest are those of the one line being told of. The box brings both together and answers
// whether harvest is far enough off, so that the caller can hold the user there. All this reads
// the fields of the block: rates, label links, crop and applied day have to stand in them before.
constexpr int never_near = 1000;  // days: no harvest is planned
constexpr int post_from = 700;    // hundredths of a day before the field may be entered again

// "2.5", from a number with implied decimals.
std::string decimal_text(amount value, int decimals) {
  char text[40];
  num_text_scale_down(int64_to_text(value, text, sizeof text - 1), decimals, sizeof text - 1);
  return num_text_trim_zeros(text);
}

// The band of rates that this one falls into: the last one when it is above all limits.
int band_of(const record_buffer* label, amount rate) {
  // The limits have to rise from line to line, as the first one that isn't below the rate wins.
  // With limits of 100, 200 and 300, a rate of 150 gives band 2, and 350 gives band 3.
  const column limits(label, label::text::rate_limit);
  for (int band = 1; band <= limits.lines(); ++band)
    if (rate <= limits.number(band)) return band;
  // A label without limits still has band 1, so its days are read from their first line.
  return std::max(limits.lines(), 1);
}

// The days stand line by line beside the rate limits, so the band is the line to read.
int days_to(int what, const record_buffer* label, amount rate) {
  return static_cast<int>(number_in(label, what, band_of(label, rate)));
}

// Any text on the label goes before the chemical's figure, even a "0".
int reentry_of(const line_rules& rules) {
  const std::string own = text_in(rules.label.get(), label::text::reentry);
  return static_cast<int>(own.empty() ? fixed_int(rules.chemical.get(), chem::fixed::reentry)
                                      : text_to_int64(own.c_str()));
}

bool is_marked(const record_ptr& chemical, std::int64_t flag) {
  return fixed_int(chemical.get(), chem::fixed::flags) & flag;
}

// Of the whole recommendation, in hundredths of a day. Organophosphates add up: half of them all, and half of
// the longest.
int reentry_interval(const recommendation_block& b) {
  // Organophosphates of 200 and 100 give (300 + 200 + 1) / 2 = 250; the 1 rounds a half up. One
  // alone gets its own interval back. Another chemical of 400 would still win, through longest.
  int longest = 0, sum = 0, longest_added = 0;
  for (int line = 1; line <= b.at.rate.lines(); ++line) {
    const line_rules rules(b, b.at.rate.empty(line) ? 0 : b.at.label.link(line));
    if (!rules) continue;
    const int own = reentry_of(rules);
    longest = std::max(longest, own);
    if (!is_marked(rules.chemical, chem::flags::organophosphate)) continue;
    sum += own;
    longest_added = std::max(longest_added, own);
  }
  return std::max(longest, (sum + longest_added + 1) / 2);
}

// Hours are cut, not rounded: 50 gives 12 Hours and 30 gives 7. From 301 on it is days, so 350
// gives 3.5 Days.
std::string reentry_text(int interval) {
  constexpr int three_days = 300, hours = 24, one_day = 100;
  if (!interval) return "After drift and vapor";
  if (interval <= three_days) return std::to_string(interval * hours / one_day) + " Hours";
  return decimal_text(interval, 2) + " Days";
}

// Days that remain between the application and the harvest when the label's are over.
int harvest_margin(const recommendation_block& b, int days_to_harvest) {
  // Applied on day 100, harvest on day 120 and 14 days to wait leave 6. The result is negative
  // when harvest comes too early. If either day is missing, the large value keeps the warnings
  // quiet.
  const record_ptr crop = agro_record(b, b.at.crop.link());
  const int harvest = day_in(crop.get(), crop::fixed::harvest), applied = b.at.applied.day();
  return harvest && applied ? harvest - days_to_harvest - applied : never_near;
}

// Those that begin with '!', joined and broken into lines. One that ends with two full stops ends its line.
void add_notes(std::vector<std::string>& lines, const column& notes) {
  constexpr int width = 45;
  std::string text;
  // Cuts lines off the front until at most most_left characters remain, which stay in text for the
  // next note to join.
  const auto flush = [&](std::size_t most_left) {
    std::vector<char> rest(text.begin(), text.end()), line(text.size() + 1);
    rest.push_back(0);
    while (std::strlen(rest.data()) > most_left) lines.push_back(cut_line(rest.data(), line.data(), width));
    text = rest.data();
  };
  for (std::string note : notes.texts) {
    if (!note.starts_with('!')) continue;
    const bool ends_line = note.ends_with("..");
    // One of the two full stops goes: "!Keep out.." is shown as "Keep out."
    if (ends_line) note.pop_back();
    text += note.substr(1) + (note.ends_with(' ') ? "" : " ");
    flush(ends_line ? 0 : width);
  }
  flush(0);
}

const char* yes(bool is) { return is ? "YES" : "NO"; }

}

// Exactly seven days don't ask for posting by themselves. Failing that, one line with a rate and a
// marked chemical is enough.
bool need_posting(const recommendation_block& b) {
  if (reentry_interval(b) > post_from) return true;
  for (int line = b.at.rate.lines(); line > 0; --line)
    if (!b.at.rate.empty(line) &&
        is_marked(line_rules(b, b.at.label.link(line)).chemical, chem::flags::posting_required))
      return true;
  return false;
}

void follow_posting(const recommendation_block& b) {
  const bool needed = need_posting(b);
  // A needed posting replaces even a typed N; one that isn't needed leaves a typed Y alone.
  if (needed || !is_typed(b.at.posting)) b.at.posting.put(needed ? "Y" : "N");
}

// counts[n] belongs to sizes[n], so chosen must have been reckoned from the sizes of these same
// rules.
std::string containers_text(const line_rules& rules, const containers& chosen) {
  constexpr std::size_t longest_unit = 35;
  const std::string unit = get::cut(text_in(rules.chemical.get(), chem::text::container_unit), longest_unit);
  const std::vector<amount> sizes = rules.sizes();
  std::string text = "Containers required:";
  for (std::size_t n = 0; n < chosen.counts.size(); ++n)
    if (chosen.counts[n])
      text += "\n{{a0}}{" + std::to_string(chosen.counts[n]) + "}{{a=}} - " + decimal_text(sizes[n], 2) +
              " " + unit + "s";
  return text;
}

// The answer is false for a margin below 2. Below 1 the box also shouts danger; up to 14 it is a
// caution, and from 15 it is plain.
bool show_label_information(const recommendation_block& b, const line_rules& rules, int line,
                            const std::string& containers) {
  constexpr int near = 15, too_near = 2;
  const amount rate = b.at.rate.number(line);
  const record_buffer* label = rules.label.get();
  const int to_harvest = days_to(label::text::days_to_harvest, label, rate),
            margin = harvest_margin(b, to_harvest), reentry = reentry_interval(b);
  const bool posts = reentry > post_from || is_marked(rules.chemical, chem::flags::posting_required);
  if (posts) {
    b.at.posting.put("Y");
    prompt(prompt_op::normal | prompt_op::data, b.at.posting);
  }
  const std::string maker = name_of(b, occ_value(rules.chemical.get(), chem::value::maker, 1));
  std::vector<std::string> lines{
      "{{a0,c=blue}}Label Information:{{a=,c=}}",
      "Chemical: " + text_in(rules.chemical.get(), chem::text::name) + (maker.empty() ? "" : " - " + maker)};
  const auto add = [&lines](const std::string& text) { lines.push_back(text); };
  // Over the season's limit the label's rules are left out, but the containers are still told.
  if (b.over_season) {
    add("This application would be over");
    add("legal limits for this chemical.");
  } else {
    add("Reentry to field: " + reentry_text(reentry));
    if (margin < 1) {
      add("");
      add("{DANGER DANGER DANGER DANGER DANGER DANGER}");
      add("!!! Harvest is too soon for this chemical !!!");
      add("");
    }
    add("Days to harvest: " + std::to_string(to_harvest) +
        "   Days to pasture: " + std::to_string(days_to(label::text::days_to_pasture, label, rate)));
    add(std::string("Restricted material: ") + yes(is_marked(rules.chemical, chem::flags::restricted)) +
        "   Organophosphate: " + yes(is_marked(rules.chemical, chem::flags::organophosphate)));
    if (posts) add("*** NOTE: Posting is required ***");
    if (fixed_int(label, label::fixed::flags) & label::flags::no_grazing)
      add("Do not feed or graze livestock on crop waste.");
    add_notes(lines, column(rules.chemical.get(), chem::text::notes));
    add_notes(lines, column(label, label::text::notes));
  }
  if (!containers.empty()) {
    add("");
    add(containers);
  }
  std::string text;
  for (const std::string& l : lines) text += (text.empty() ? "" : "\n") + l;
  show_message(message::about_record | (margin < near ? message::caution : message::plain), text.c_str(), 0,
               0, "", "");
  return margin >= too_near;
}

void tell_of_near_harvest(const recommendation_block& b) {
  for (int line = 1; line <= b.at.rate.lines(); ++line) {
    const line_rules rules(b, b.at.rate.empty(line) ? 0 : b.at.label.link(line));
    if (!rules) continue;
    const int to_harvest = days_to(label::text::days_to_harvest, rules.label.get(), b.at.rate.number(line));
    // A margin of 1 passes here, although the box would answer false for it.
    if (harvest_margin(b, to_harvest) > 0) continue;
    show_label_information(b, rules, line, "");
    if (is_left_by_key()) let_it_be_read();
    // One box is enough: the lines behind the first one that is too near aren't told of.
    return;
  }
}
