// An employee's record, his time ticket and his paycheck are typed with a mistake in one of them. Whenever
// that is put right, they come to the same as without it: what is stored, the journal, all balances.
//
// With TEST_SECONDS it goes on for that long; TEST_SEED chooses another run. A chain that fails is made as
// short as possible, and told as a script.
#include <gtest/gtest.h>

#include <regex>

#include "tests/fixtures/compared_documents.h"

namespace {

// typed() picks the texts of one screen by this, so a single list of texts serves the scripts for
// EMP, for TIMETICKET, and for PY or PYBATCH.
enum class on { record, ticket, check };

// The mistake is drawn from the same texts as the right one. A cell with a single text, as HOURS
// with its 80, can therefore never be the wrong one.
struct cell {
  on screen;
  std::string label;
  std::vector<std::string> texts;
  enum { always, at_times } typed = at_times;
  const char* page = "";  // to turn to; "": the first
};

using typed_text = ::typed_text<cell>;

// How far the work has got when the mistake is corrected. With once_paid the filed check is opened
// and changed; with check_deleted it is deleted and written anew.
enum class put_right { at_once, before_payday, once_paid, check_deleted };

// Either one of the texts has a mistake or wrong_name is set, not both. The pay has to come first,
// because computed_anew() looks at texts[0].
struct chain {
  std::vector<typed_text> texts;
  bool in_batch;
  bool wrong_name;  // that was the mistake: the hours are another employee's
};

// Of whoever is paid by the hour, and of whoever has a salary
const std::vector<cell> pays[] = {{{on::record, "RATE", {"20.00", "23.50", "31.25"}, cell::always, "Pay"}},
                                  {{on::record, "HOURS", {"80"}, cell::always, "Pay"},
                                   {on::record, "SALARY", {"1500.00", "2100.00"}, cell::always, "Pay"}}};
const std::vector<cell> others = {{on::record, "WAGES", {"6010", "6040"}, cell::at_times, "Pay"},
                                  {on::record, "PERIOD", {"Weekly", "Monthly"}, cell::at_times, "Pay"},
                                  {on::record, "FEDERAL", {"S", "M"}, cell::at_times, "Pay"},
                                  {on::record, "VACATION", {"10", "20"}, cell::at_times, "Pay"},
                                  {on::record, "STATEADJ", {"+3.00", "5.00"}, cell::at_times, "Taxes"},
                                  {on::record, "DEDTYPE:1", {"B", "A"}, cell::at_times, "Deductions"},
                                  {on::record, "DEDFORM:1", {"25", "5%", "12"}, cell::at_times, "Deductions"},
                                  {on::record, "DEDLIMIT:1", {"5", "7"}, cell::at_times, "Deductions"},
                                  {on::record, "DEDFLAGS:1", {"0", "A", "B"}, cell::at_times, "Accounts"},
                                  {on::record, "DEDOWED:1", {"2240", "2230"}, cell::at_times, "Accounts"}};
// The dates lie within the period that new_ticket() types, 06012026 to 06142026. Two lines of 4
// hours on the same day still make only 8. DT is typed on every line, and as_record_tells() counts
// the lines by it.
const std::vector<cell> day = {{on::ticket, "DT", {"06022026", "06032026", "06112026"}, cell::always},
                               {on::ticket, "UN", {"4", "3", "2.5"}, cell::always},  // no overtime
                               {on::ticket, "GL", {"6010+J100", "6040+J100", "6010", "6010+J100-1"}},
                               {on::ticket, "CD", {"4", "5", "6"}},
                               {on::ticket, "CW", {"LOADER", "SPRAY"}},
                               {on::ticket, "RT", {"18.00", "40.00"}},
                               {on::ticket, "DS", {"Night", "Roof"}}};
const std::vector<cell> bonus = {{on::check, "UN:3", {"3", "7"}, cell::always},
                                 {on::check, "RT:3", {"50.00", "44.00"}, cell::always},
                                 {on::check, "CD:3", {"7", "4", "9"}}};

// A correction may raise questions that the right way doesn't. work() puts this before the steps
// of either way, so both give the same answers.
constexpr char may_hear[] =
    "today 06152026\npass Recompute | Y\npass MUST refile\npass no longer match\npass open time ticket\n"
    "pass deductions have been changed | N\npass Accounts for the employee | N\npass under a wrong name | Y\n"
    "pass withholding has been changed | N\npass paid at other times | N\npass always be withheld | Y\n"
    "pass Reopen the timeticket | Y\npass are these hours | Y\npass BOTH a time\npass free of all taxes | Y\n"
    "pass is taken again each year | Y\n";

// Steps -----------------------------------------------------------------------------------------------------

std::string retyped(const std::string& label, const std::string& text) {
  return "go " + label + "\npress End Shift+Home\nenter " + text + '\n';
}

// With a right text of 20.00 and a mistake of 23.50, right types 20.00 and with_mistake 23.50.
// only_mistake is the correction: it types 20.00 again, and leaves out whatever was right from the
// start. It gives an empty script if nothing on that screen was wrong.
enum class how { right, with_mistake, only_mistake };
std::string typed(const chain& c, on screen, how h) {
  std::string steps;
  for (const typed_text& t : c.texts) {
    if (t.into->screen != screen || (h == how::only_mistake && t.mistake.empty())) continue;
    const std::string cell = t.into->label + (t.line ? ':' + std::to_string(t.line) : "");
    if (*t.into->page) steps += "click " + std::string(t.into->page) + '\n';
    steps += retyped(cell, h == how::with_mistake && !t.mistake.empty() ? t.mistake : t.text);
    if (*t.into->page) steps += "click Address\n";
  }
  return steps;
}

const std::string filed = "press F10\nexpect @ = Add:\nclose\n",
                  batch_filed =
                      "press F10\nmessage File now\nanswer YES\nmessage numbers were assigned\nanswer\n"
                      "expect CN empty\nclose\n",
                  last_of = "type #\npress F4 F2\nexpect @ = Select:\n",
                  last_check = "open PY\ngo NM\n" + last_of,
                  with_plan =
                      "enter Somebody\nclick Deductions\ngo DEDTYPE:1\nenter B\nenter Plan\nenter 10\n"
                      "click Accounts\ngo DEDFLAGS:1\nenter A\ngo DEDOWED:1\nenter 2230\nclick Address\n";

// Without steps the record isn't even opened, so a mistake made elsewhere doesn't file it a second
// time.
std::string recorded(const std::string& steps) {
  return steps.empty() ? "" : "open EMP\nenter #\n" + steps + "press F10\nexpect CODE empty\nclose\n";
}
std::string new_ticket(const std::string& whose, const std::string& steps) {
  return "open TIMETICKET\nenter " + whose + "\ngo SD\nenter 06012026\ngo ED\nenter 06142026\n" + steps +
         filed;
}
// An open ticket is found by the name it was filed under, which may still be the wrong one; a paid
// one by last_of.
std::string changed_ticket(const std::string& found, const std::string& steps) {
  return steps.empty() ? "" : "open TIMETICKET\n" + found + steps + filed;
}
// The number of the check is typed rather than left to the program. So the check that replaces a
// deleted one gets the same number as the first.
std::string paid(const chain& c, const std::string& whom, const std::string& steps) {
  return (c.in_batch ? "open PYBATCH\npress Shift+F2\nexpect at NM\nenter " : "open PY\ngo NM\nenter ") +
         whom + '\n' + retyped("NO", "#") + steps + (c.in_batch ? batch_filed : filed);
}

// A ticket on file keeps what the record told when it was typed. The clerk is told to correct it there.
std::string as_record_tells(const chain& c) {
  const auto is_typed = [&](const char* label, int line) {
    return std::ranges::any_of(c.texts,
                               [&](const typed_text& t) { return t.line == line && t.into->label == label; });
  };
  // With a wrong name no text has a mistake. The label stays empty then, nothing below matches,
  // and no steps come out.
  const auto wrong = std::ranges::find_if(c.texts, [](const typed_text& t) { return !t.mistake.empty(); });
  const std::string label = wrong == c.texts.end() ? "" : wrong->into->label;
  std::string steps;
  bool has_typed_rate = false;  // of a day at work, which holds for the next ones
  for (int n = 1; is_typed("DT", n); ++n) {
    const std::string line = ':' + std::to_string(n);
    if (label == "WAGES") {
      if (is_typed("GL", n)) break;  // the days behind go on with it
      steps += retyped("GL" + line, wrong->text);
    }
    const bool is_away = is_typed("CD", n),
               has_own = !is_typed("RT", n) && !is_typed("CW", n) && (is_away || !has_typed_rate);
    if (has_own && (label == "RATE" || (label == "SALARY" && !is_away)))
      return retyped("RT" + line, wrong->text);
    has_typed_rate |= is_typed("RT", n) && !is_typed("CW", n) && !is_away;
  }
  return steps;
}

// The lines of a check on file keep their rates, too.
std::string computed_anew(const chain& c) {
  // For a salary texts[0] is HOURS, so only a wrong hourly rate is typed again on the check.
  const typed_text& pay = c.texts[0];
  return retyped("DT", "06152026") +
         (pay.into->label == "RATE" && !pay.mistake.empty() ? retyped("RT:1", pay.text) : "");
}

struct payroll_chain : testing::TestWithParam<put_right>, compared_documents {
  payroll_chain() : compared_documents("") {}
  void SetUp() override {
    // OTHER must be on file before any chain is played, for a ticket under a wrong name is typed
    // for him. His 27.00 is none of the rates a chain may have.
    ASSERT_EQ(company.play("open EMP\nenter OTHER | Another\nclick Pay\ngo RATE\nenter 27.00\ngo WAGES\n"
                           "enter 6040\ngo FEDERAL\nenter M\npress F10\nexpect CODE empty\n"),
              "");
    keep();
  }

  chain any_chain() {
    chain c{.texts = {}, .in_batch = !roll(2), .wrong_name = !roll(3)};
    add_texts(c.texts, pays[!roll(3)], 0);
    add_texts(c.texts, others, 0);
    for (int line = 1, lines = 1 + roll(2); line <= lines; ++line) add_texts(c.texts, day, line);
    // A rate holds for the days behind it, too.
    std::erase_if(c.texts, [](const typed_text& t) { return t.line > 1 && t.into->label == "RT"; });
    if (!roll(3)) add_texts(c.texts, bonus, 0);
    // Draws again until a cell has another text to offer. That ends, since DT and UN are always
    // there with three texts each.
    while (!c.wrong_name) {
      typed_text& wrong = c.texts[roll(c.texts.size())];
      std::vector<std::string> texts = wrong.into->texts;
      std::erase(texts, wrong.text);
      if (texts.empty()) continue;
      wrong.mistake = texts[roll(texts.size())];
      // If every day is away or has a rate or wage code of its own, the ticket has no line where a
      // wrong salary could be corrected, and computed_anew() types none either. Such a mistake is
      // dropped and another drawn. It has to be set before the question, because as_record_tells()
      // looks for it.
      const bool is_paid_by_check = wrong.into->label == "SALARY" && as_record_tells(c).empty();
      if (!is_paid_by_check) break;
      wrong.mistake.clear();
    }
    return c;
  }

  static std::string right_at_once(const chain& c) {
    return recorded(with_plan + typed(c, on::record, how::right)) +
           new_ticket("#", typed(c, on::ticket, how::right)) + paid(c, "#", typed(c, on::check, how::right));
  }
  // The correction follows the way the data went: first the record, then the ticket that copied
  // from it, then the check.
  static std::string with_mistake(const chain& c) {
    const auto mistaken = [&](on screen) { return typed(c, screen, how::with_mistake); };
    const auto corrected = [&](on screen) { return typed(c, screen, how::only_mistake); };
    const std::string name = c.wrong_name ? "OTHER" : "#", renamed = c.wrong_name ? retyped("NM", "#") : "",
                      record_again = recorded(corrected(on::record)),
                      ticket_again = renamed + as_record_tells(c) + corrected(on::ticket),
                      open_ticket = "enter " + name + '\n';
    std::string steps = recorded(with_plan + mistaken(on::record));
    // The record is right again before the ticket is begun, so the ticket needs no
    // as_record_tells().
    if (GetParam() == put_right::at_once)
      return steps + record_again + new_ticket(name, mistaken(on::ticket) + renamed + corrected(on::ticket)) +
             paid(c, "#", mistaken(on::check) + corrected(on::check));
    steps += new_ticket(name, mistaken(on::ticket));
    if (GetParam() == put_right::before_payday)
      return steps + record_again + changed_ticket(open_ticket, ticket_again) +
             paid(c, "#", mistaken(on::check) + corrected(on::check));
    steps += paid(c, name, mistaken(on::check));
    // A check for the wrong employee can't be corrected in place. With wrong_name, once_paid
    // therefore goes on below and deletes it.
    if (GetParam() == put_right::once_paid && !c.wrong_name)
      return steps + record_again + changed_ticket(last_of, ticket_again) + last_check + computed_anew(c) +
             corrected(on::check) + filed;
    // The first check is gone with its mistake, so the new one is typed right throughout.
    return steps + "open PY\npress F2\nexpect @ = Select:\npress F8\nmessage or delete\nanswer D\nclose\n" +
           record_again + changed_ticket(open_ticket, ticket_again) +
           paid(c, "#", typed(c, on::check, how::right));
  }
  static std::string work(const std::vector<chain>& chains, std::string (*way)(const chain&)) {
    std::string steps = may_hear;
    // Employee and check number both become 9001. A # is replaced only at the end of a line, so
    // new steps must put it there.
    for (const chain& c : chains) steps += std::regex_replace(way(c), std::regex("#\n"), "9001\n");
    return steps;
  }
};

TEST_P(payroll_chain, that_is_put_right_changes_nothing) {
  using chains = std::vector<chain>;
  play_by_chance(
      [&] { return chains{any_chain()}; },
      [&](const chains& all) { return differences(work(all, right_at_once), work(all, with_mistake)); },
      [](const chains& all) { return work(all, with_mistake); });
}

// In the order of put_right, whose value is the index: once_paid is 2. A new moment needs its
// place here and in the Values below.
constexpr const char* moments[] = {"at_once", "before_payday", "once_paid", "check_deleted"};
INSTANTIATE_TEST_SUITE_P(put, payroll_chain,
                         testing::Values(put_right::at_once, put_right::before_payday, put_right::once_paid,
                                         put_right::check_deleted),
                         [](const auto& when) { return moments[static_cast<int>(when.param)]; });

}
