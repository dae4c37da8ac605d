// Which records a report leaves out unasked, and by what it is sorted.
#include <utility>
#include "proposals.h"
#include "reportgen/amounts.h"
#include "reportgen/generator.h"
#include "screen/screen.h"
#include "textops/textops.h"

using namespace report_field;

// Voided documents -----------------------------------------------------------------------------------------

// Sums shall be those of the books, and quotations are no orders. Whoever wants to see the others takes the
// line out again.
constexpr std::array left_out = {"VOIDED", "UNPOSTED", "QUOTED"};

static bool leaves_out(const report_definition& d, int n, const std::string& file) {
  return d.text(filter_target, n) == "0" && std::ranges::any_of(left_out, [&](const char* kind) {
           return d.text(filter_data, n) == kind + (" OF " + file);
         });
}

static void take_filter_out(report_definition& d, int n) {
  for (int field = filter_data; field <= filter_link; ++field)
    if (std::vector<std::string>& items = d.items[field]; n <= std::ssize(items))
      items.erase(items.begin() + n - 1);
}

static void take_voided_in(report_definition& d, const std::string& file) {
  for (int n = d.lines(filter_data); n; --n)
    if (leaves_out(d, n, file)) take_filter_out(d, n);
}

static std::vector<std::string> filters_for_voided(const report_definition& own, const std::string& file) {
  const data_lookup& lookup = state().lookup;
  const bool asks_himself = std::ranges::any_of(
      own.items[filter_data], [](const std::string& text) { return text.find("VOIDED OF ") != text.npos; });
  std::vector<std::string> wanted;
  if (asks_himself || !lookup.find(file, "VOIDED")) return wanted;
  for (const char* kind : left_out)
    if (lookup.find(file, kind)) wanted.push_back(kind + (" OF " + file));
  return wanted;
}

static void add_filter(report_definition& d, const std::string& words) {
  const int n = d.lines_between(filter_data, filter_link) + 1;
  if (n > 1) d.put(filter_link, n - 1, "");  // "or" behind the last one leads nowhere
  d.put(filter_data, n, words);
  d.put(filter_operator, n, "=");
  d.put(filter_target, n, "0");
}

// What was left out for a wrong column goes with it: customers without invoices would be missing in a list of
// balances. Each filter takes the line of a former one, or comes last, so that the user's own stay in theirs.
static void leave_out_voided(report_definition& d, const std::string& file) {
  designer_state& s = state();
  if (file == s.leaves_out_voided_of) return;
  const std::string former = std::exchange(s.leaves_out_voided_of, file);
  report_definition own = d;
  take_voided_in(own, former);
  const std::vector<std::string> wanted = filters_for_voided(own, file);
  auto next = wanted.begin();
  for (int n = 1; n <= d.lines(filter_data); ++n) {
    if (!leaves_out(d, n, former)) continue;
    if (next != wanted.end())
      d.put(filter_data, n, *next++);
    else
      take_filter_out(d, n--);
  }
  for (; next != wanted.end(); ++next) add_filter(d, *next);
}

// The user begins a filter of his own where he sees the first line of the list: "= 0" was said of voided
// documents, which are still left out. Whoever asks for these himself goes on with what stands there.
void type_over_filter(int line) {
  const designer_state& s = state();
  report_definition d = definition_on_screen();
  const std::string typed = d.text(filter_data, line), former = s.settled.text(filter_data, line);
  const bool asks_for_them = std::ranges::any_of(
      left_out, [&](const char* kind) { return in_capitals(typed).find(kind) != typed.npos; });
  if (typed.empty() || typed == former || asks_for_them ||
      !leaves_out(s.settled, line, s.leaves_out_voided_of))
    return;
  put_screen_text(filter_operator, line, "");
  put_screen_text(filter_target, line, "");
  d = definition_on_screen();
  add_filter(d, former);
  show_definition(d);
}

// The order ------------------------------------------------------------------------------------------------
//
// The records of a group stand together, in the order of the groups; within them they follow the user's own
// order. Whoever asks for one item wants to see its lines, and not all that was sold with it: these have what
// the report is sorted by.

using keys = std::vector<std::string>;  // what the records are sorted by

static bool has(const keys& order, const std::string& key) { return std::ranges::count(order, key) != 0; }

static bool has_lines(data_words words, const std::string& text) {
  return holds_lines(translate(words, text).text);
}

// Months come in the order of their days.
static std::string key_of_group(const data_words& words, const std::string& group) {
  const std::vector<std::string> named = references_in(mark_references(words, group));
  if (named.empty() || compares(group)) return "";
  return with_field_behind(words.lookup, named[0].substr(1, named[0].size() - 2));
}

// The groups of a further subtotal lie within those of the one before.
static keys keys_of_groups(const data_words& words, const report_definition& d) {
  keys order;
  for (const subtotal_page& page : d.pages)
    for (const std::string& group : page.items[break_data])
      if (const std::string key = key_of_group(words, group); !key.empty() && !has(order, key))
        order.push_back(key);
  return order;
}

// Whoever asks for all but one item means whole documents. Empty: nobody asks for lines.
static std::string key_of_lines(const data_words& words, const report_definition& d) {
  if (std::ranges::none_of(d.items[data], [&](const std::string& text) { return has_lines(words, text); }))
    return "";
  for (int n = 1; n <= d.lines(filter_data); ++n)
    if (!d.begins(filter_operator, '#', n) && !d.text(filter_target, n).empty() &&
        has_lines(words, d.text(filter_data, n)))
      return d.text(filter_data, n);
  return "";
}

// Sorted by date first, a customer has a subtotal for each day. But an invoice has one date, and a customer
// one state: these may come first.
static bool parts_group(const data_words& words, const std::string& sorted, const std::string& group) {
  const std::size_t arrow = group.rfind("->"), of = group.rfind(" OF ");
  const std::string field = group.substr(arrow == group.npos ? 0 : arrow + 2);
  const bool is_one_record = std::ranges::any_of(std::array{"NAME OF ", "CODE OF ", "NUMBER OF "},
                                                 [&](const char* name) { return field.starts_with(name); });
  if (!is_one_record) return true;
  data_words of_record{words.lookup, words.database, data_lookup::plain(group.substr(of + 4))};
  const translated value = translate(of_record, sorted);
  return of_record.unresolved || of_record.first_lines || holds_lines(value.text);
}

// Where the key of a group belongs: behind those of the groups around it, and before those of the groups
// within it and all else that would part it.
static std::ptrdiff_t place_of_group(const data_words& words, const keys& order, const keys& groups,
                                     const std::string& key) {
  const auto own = std::ranges::find(groups, key);
  auto place = order.begin();
  for (auto outer = groups.begin(); outer != own; ++outer)
    if (const auto found = std::ranges::find(order, *outer); found != order.end())
      place = std::max(place, found + 1);
  const auto comes_behind = [&](const std::string& sorted) {
    const bool is_within = std::find(own, groups.end(), sorted) != groups.end();
    return !sorted.empty() && (is_within || parts_group(words, sorted, key));
  };
  return std::find_if(place, order.end(), comes_behind) - order.begin();
}

// What the report should be sorted by, beside the user's own order.
static keys proposed_order(const data_words& words, const report_definition& d,
                           const std::set<std::string>& own) {
  keys order = keys_of_groups(words, d);
  const std::string lines = key_of_lines(words, d), number = "NUMBER OF " + words.select_file;
  const auto shows_lines = [&](const std::string& key) { return has_lines(words, key); };
  if (lines.empty() || std::ranges::any_of(order, shows_lines) || std::ranges::any_of(own, shows_lines))
    return order;
  if (own.empty() && !has(order, number) && words.lookup.find(words.select_file, "NUMBER"))
    order.push_back(number);
  order.push_back(lines);
  return order;
}

// What has been typed alone: a report doesn't go through a file for the sake of what was proposed.
static report_definition without_proposals(report_definition d) {
  const designer_state& s = state();
  take_voided_in(d, s.leaves_out_voided_of);
  std::erase_if(d.items[sort_data], [&](const std::string& key) {
    return has(s.proposed_order, key) && !s.own_order.contains(key);
  });
  return d;
}

// What was proposed for a former group or filter alone goes with it. While the user types his own order, the
// lines above him stay: what he has typed over comes behind them. What he takes out doesn't come back.
static void follow_order(keys& order, const keys& before, const data_words& words,
                         const report_definition& typed, bool types_order) {
  designer_state& s = state();
  const keys former = std::exchange(s.proposed_order, proposed_order(words, typed, s.own_order)),
             groups = keys_of_groups(words, typed);
  std::erase_if(order, [&](const std::string& key) {
    return has(former, key) && !has(s.proposed_order, key) && !s.own_order.contains(key);
  });
  for (const std::string& key : s.proposed_order) {
    const bool is_new = !has(former, key), is_group = has(groups, key);
    if (is_new && is_group) std::erase(order, key);  // the user may sort by it, but not first
    if (has(order, key) || (!is_new && !(types_order && has(before, key)))) continue;
    const bool comes_last = types_order || !is_group;
    order.insert(comes_last ? order.end() : order.begin() + place_of_group(words, order, groups, key), key);
  }
}

void follow_selection(report_definition& now, const report_definition& before, const changed_place& at) {
  designer_state& s = state();
  keys& order = now.items[sort_data];
  std::erase_if(s.own_order, [&](const std::string& key) { return !has(order, key); });
  const bool types_order = at.prompt == sort_data && !now.text(sort_data, at.line).empty();
  if (types_order) s.own_order.insert(now.text(sort_data, at.line));
  report_definition typed = without_proposals(now);
  resolve_definition(typed, s.lookup, s.database);
  data_words words = words_here(s);
  words.select_file = typed.text(auto_select);
  now.put(auto_select, 1, words.select_file);
  follow_order(order, before.items[sort_data], words, typed, types_order);
  // While the user types filters, none comes in above him.
  const int here = current_pws()->curprompt;
  s.filters_wait = here >= filter_data && here <= filter_link && !s.busy;
  if (!s.filters_wait) leave_out_voided(now, words.select_file);
}

void note_selection() {
  designer_state& s = state();
  const data_words words = words_here(s);
  s.leaves_out_voided_of = words.select_file;
  s.filters_wait = false;
  s.proposed_order.clear();
  s.own_order.clear();
  const report_definition typed = without_proposals(s.settled);
  const keys expected = proposed_order(words, typed, {});
  for (const std::string& key : s.settled.items[sort_data])
    if (!has(expected, key)) s.own_order.insert(key);
  s.proposed_order = proposed_order(words, typed, s.own_order);
}

std::string parted_group(const report_definition& d, int line) {
  const data_words words = words_here(state());
  const keys groups = keys_of_groups(words, d), &order = d.items[sort_data];
  const std::string& sorted = d.text(sort_data, line);
  if (sorted.empty() || has(groups, sorted)) return "";
  const auto parted = std::find_if(order.begin() + line, order.end(), [&](const std::string& key) {
    return has(groups, key) && parts_group(words, sorted, key);
  });
  return parted == order.end() ? "" : *parted;
}

bool differs_in_group(const data_words& words, const report_fields& subtotal, const std::string& value) {
  return std::ranges::none_of(subtotal.items[break_data], [&](const std::string& group) {
    if (group == value || group == "CHANGED(" + value + ")") return true;
    const std::string key = key_of_group(words, group);
    return !key.empty() && !parts_group(words, value, key);
  });
}
