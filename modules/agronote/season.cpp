// What was applied on a crop before, and the rules that depend on it. The user may overrule them.
#include "agronote.h"
#include "alerts/alerts.h"
#include "modules/document/finding.h"
#include "tables/agronote.h"
#include "tables/crop.h"
#include "tables/label.h"

namespace {

// The other recommendations for the crop, the newest first, until `look` gives false.
template <class Look>
void for_each_other(const recommendation_block& b, Look look) {
  // The crop comes from what is on screen and may differ from the stored one. The list's order is
  // the one put_on_list keeps, and keeps_interval counts on it to stop early.
  const record_ptr crop = agro_record(b, b.at.crop.link());
  for (int n = 1; n <= occ_count_values(crop.get(), crop::value::recommendations); ++n) {
    const mlDMA address = occ_value(crop.get(), crop::value::recommendations, n);
    // The crop may already list this recommendation. Its stored version is passed over, because
    // add_own_lines counts the lines on the screen and they would otherwise be counted twice.
    if (address == b.doc_address) continue;
    const record_ptr other = read_of(b.database, T_AGRONOTE, address);
    // An entry that can't be read is skipped and doesn't end the walk.
    if (other && !look(other.get())) return;
  }
}

// The strictest limits of all labels of one chemical, and what has been used of it.
struct season {
  amount material = 0, most_material = 0;  // in what the chemicals' factors lead to
  amount uses = 0, most_uses = 0;          // a limit of 0 is none

  static void lower(amount& limit, amount other) {
    // A 0 from another label means that it sets no limit, so it must not win as the lowest number.
    // With a limit of 500, another label's 300 gives 300, and another label's 0 leaves 500.
    if (other && other < limit) limit = other;
  }
  void add(const line_rules& rules, amount rate) {
    ++uses;
    // Rates and limits both go through in_factor with their own label's factor before they are
    // summed or compared, so labels with different factors can share one total.
    material += in_factor(rate, rules.factor());
    lower(most_material, material_limit(rules));
    lower(most_uses, fixed_int(rules.label.get(), label::fixed::season_uses));
  }
  static amount material_limit(const line_rules& rules) {
    constexpr amount thousandths_in_hundredth = 10;
    // The label holds its limit in hundredths and rates are in thousandths: a stored 250 becomes
    // 2500 before the factor is applied. A limit of 0 is still 0 after the multiplication.
    return in_factor(fixed_int(rules.label.get(), label::fixed::season_material) * thousandths_in_hundredth,
                     rules.factor());
  }
};

void add_stored_lines(const recommendation_block& b, const record_buffer* other, mlDMA group, season& s) {
  for (int line = 1; line <= occ_count_values(other, agronote::value::label); ++line) {
    const line_rules rules(b, occ_value(other, agronote::value::label, line));
    // Lines are matched by group and not by label, so two labels of one group draw on the same
    // season's allowance.
    if (rules && rules.group() == group) s.add(rules, number_in(other, agronote::text::rate, line));
  }
}

void add_own_lines(const recommendation_block& b, int but, mlDMA group, season& s) {
  for (int line = 1; line <= b.at.label.lines(); ++line) {
    // The line under test is given link 0 in place of its label, to keep it out of the sum. The
    // caller adds its new rate and its one use separately.
    const line_rules rules(b, line == but ? 0 : b.at.label.link(line));
    if (rules && rules.group() == group) s.add(rules, b.at.rate.number(line));
  }
}

}

bool keeps_interval(const recommendation_block& b, const line_rules& rules, mlDMA label) {
  const int interval = static_cast<int>(fixed_int(rules.label.get(), label::fixed::interval)),
            day = day_of_application(b);
  // With no interval on the label, or no day to measure from, there is nothing to compare and the
  // label passes.
  if (!interval || !day) return true;
  std::string question;
  for_each_other(b, [&](const record_buffer* other) {
    const int completed = day_in(other, agronote::fixed::completed),
              applied = day_in(other, agronote::fixed::applied);
    // With day 100 and interval 7, a recommendation of day 92 ends the walk, as those after it are
    // older still. Day 93 is still within reach, which agrees with the first free day of 93 + 7 +
    // 1 = 101.
    if (std::max(completed, applied) < day - interval) return false;
    const int used = completed ? completed : applied;
    // The interval holds in both directions: a use planned for day 107 still clashes with day 100,
    // and one of day 108 is passed over while the walk goes on to older ones.
    if (used > day + interval || !occ_locate_value(other, agronote::value::label, label)) return true;
    const std::string on = short_date(used), days = std::to_string(interval),
                      free_again = short_date(used + interval + 1);
    question = completed ? "This label was applied to this crop on " + on +
                               ". The\nminimum interval for this label is " + days +
                               " days. This\nrecommendation should not be applied until " + free_again +
                               ".\nApply anyway"
                         : "A recommendation dated " + on +
                               " uses this label. It\ndoesn't show a 'date completed'. The "
                               "minimum interval\nfor this label is " +
                               days + " days. This recommendation should\nnot be applied until " +
                               free_again + ". Apply anyway";
    // The first clash ends the walk, so the user gets one question at most, and it is put after
    // the loop.
    return false;
  });
  return question.empty() || ask_yes_no(message::about_record | message::important, question.c_str());
}

bool keeps_season(const recommendation_block& b, const line_rules& rules, int line, amount rate) {
  // The limits start from the label under test, and each counted line can only lower them. The
  // sums start at 0.
  season s{.most_material = season::material_limit(rules),
           .most_uses = fixed_int(rules.label.get(), label::fixed::season_uses)};
  // When the label sets neither limit, the crop's other recommendations aren't read at all.
  if (!s.most_material && !s.most_uses) return true;
  const mlDMA group = rules.group();
  for_each_other(b, [&](const record_buffer* other) {
    if (!(fixed_int(other, agronote::fixed::flags) & agronote::flags::not_counted))
      add_stored_lines(b, other, group, s);
    return true;
  });
  // Other lines of this same recommendation use up the allowance too, even though they aren't
  // filed yet.
  add_own_lines(b, line, group, s);
  const auto asks = [](const char* what) {
    return ask_yes_no(message::about_record | message::caution,
                      ("This application would exceed the maximum\n" + std::string(what) +
                       " allowed per season for this label.\nApply anyway ")
                          .c_str());
  };
  // Reaching the limit exactly is allowed. If the user declines here, the question about
  // applications isn't put.
  if (s.most_material && s.material + in_factor(rate, rules.factor()) > s.most_material && !asks("material"))
    return false;
  // The 1 is the line under test. With a limit of 3, two earlier uses give 3 and pass, while three
  // give 4 and ask.
  return !s.most_uses || s.uses + 1 <= s.most_uses || asks("applications");
}

// Boils down what the rules read from the other recommendations to one number, so that a later
// change by someone else shows as a different number. The order of the list counts too. std::hash
// promises equal results only within one run of the program, so the number isn't fit for storing.
static std::size_t others_on_crop(const recommendation_block& b) {
  using fixed = agronote::fixed;
  std::string used;
  for_each_other(b, [&](const record_buffer* other) {
    // The space after each number keeps neighbours apart: 1 and 23 would otherwise read the same
    // as 12 and 3.
    for (const fixed_place place : {fixed::applied, fixed::completed, fixed::flags})
      used += std::to_string(fixed_int(other, place)) + ' ';
    for (int line = 1; line <= occ_count_values(other, agronote::value::label); ++line)
      used += std::to_string(occ_value(other, agronote::value::label, line)) + ' ' +
              text_in(other, agronote::text::rate, line) + ' ';
    return true;
  });
  return std::hash<std::string>()(used) | 1;  // 0 means that no line was tested
}

void note_others(recommendation_block& b) {
  // The first note stands and later calls don't renew it, so a change made between the tests of
  // two lines still shows up when filing.
  if (!b.tested_against) b.tested_against = others_on_crop(b);
}

bool have_others_changed(const recommendation_block& b) {
  // While nothing has been noted the answer is no, and the crop's list isn't read.
  return b.tested_against && b.tested_against != others_on_crop(b);
}
