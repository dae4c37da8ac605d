// Functions of values: texts, dates, choices, breaks between groups of records; and the bound ones.
#include "platform/locks.h"
#include "program.h"
#include "textops/textops.h"
#include "tokens.h"

// Bound functions ------------------------------------------------------------------------------------------

namespace {
// The map is read and changed only under the lock, and its keys are in capitals.
struct bound_functions {
  owner_lock lock;
  std::map<std::string, std::shared_ptr<const zex_function>> by_name;
};
// A static in a function is made at its first call, so it is there however early another file
// binds something.
bound_functions& bound() {  // others bind while they are being loaded
  static bound_functions all;
  return all;
}
}

bool zex_bind_function(const char* name, zex_function function) {
  const lock_scope hold(bound().lock);
  // Binding a name again replaces its function. Whoever got the earlier one from find_bound still
  // holds it through the shared_ptr.
  bound().by_name[in_capitals(name)] = std::make_shared<const zex_function>(std::move(function));
  return true;
}

// The name isn't converted here, so it must come in capitals.
std::shared_ptr<const zex_function> find_bound(const std::string& name) {
  const lock_scope hold(bound().lock);
  const auto found = bound().by_name.find(name);
  return found == bound().by_name.end() ? nullptr : found->second;
}

// Evaluates all parts first, then calls the function, then writes changed arguments back to the
// parts they came from. Where the function's texts are data, they go through as_typed on the way
// in and as_data on the way out.
zex_value call_bound(zex_program& p, const node& n) {
  const bool of_data = n.function->texts == zex_texts::data;
  std::vector<zex_value> given;
  for (const node* part : n.parts) {
    zex_value& v = given.emplace_back(value_of(p, part));
    if (of_data) v.text = as_typed(std::move(v.text));
  }
  // Evaluating a part may have halted the program. The function is not called then, and nothing is
  // assigned.
  if (p.halted) return converted("", n.type);
  zex_value result = n.function->call(given.data());
  if (of_data) result.text = as_data(std::move(result.text));
  for (std::size_t k = 0; k < given.size(); ++k) {
    // Bit k stands for argument k, counted from 0: with 5, the first and the third are written
    // back.
    if (!(n.function->changes >> k & 1)) continue;
    if (of_data) given[k].text = as_data(std::move(given[k].text));
    assign(p, *n.parts[k], std::move(given[k]));
  }
  return result;
}

zex_value call_missing(zex_program& p, const node& n) {
  // insert succeeds only the first time, so a function called for a thousand records is reported
  // once.
  if (p.missing.insert(n.constant.text).second) fault(p, "the function " + n.constant.text + " isn't there");
  return converted("", n.type);
}

// Breaks ---------------------------------------------------------------------------------------------------

zex_value old_value(zex_program& p, const node& n) {
  // With more than one part, the first is evaluated and kept in this node's slot; otherwise the
  // slot is only read. Until something is kept, the answer is an empty value of the node's type.
  if (n.parts.size() > 1) p.kept[n.number].old = value_of(p, n.parts[0]);
  return p.kept[n.number].old.value_or(converted("", n.type));
}

// "MARLOW" stands among "Marlow" when a report is sorted, and begins no group of its own.
static bool differ(const zex_value& now, const zex_value& last) {
  const bool are_texts = now.kind == zex_value::is_text && last.kind == zex_value::is_text;
  return are_texts ? as_sorted(now.text) != as_sorted(last.text) : compare(now, last) != 0;
}

// The same answer however often it's asked for one record.
zex_value has_changed(zex_program& p, const node& n) {
  if (p.all_changed) return 1;
  kept_value& k = p.kept[n.number];
  if (k.asked_in != p.record_count) {
    zex_value now = value_of(p, n.parts[0]);
    // Has to come before last is overwritten. An asked_in of 0 means that there is nothing to
    // compare with, so A, A, B in records 1, 2 and 3 give 0, 0 and 1.
    k.differs = k.asked_in && differ(now, k.last);
    k.last = std::move(now);
    k.asked_in = p.record_count;
  }
  return k.differs;
}

zex_value set_changed(zex_program& p, const node& n) {
  // Reads the constant straight from the node without evaluating it, so the part must be a
  // constant. Switching off also resets asked_in, so that the next record is not compared with one
  // from before.
  p.all_changed = is_true(n.parts[0]->constant);
  if (!p.all_changed)
    for (kept_value& k : p.kept) k.asked_in = 0;
  return 0;
}

// A new count makes every has_changed work out its answer afresh when next asked.
static zex_value hold_changed(zex_program& p, const node&) {
  p.counts_records_itself = true;
  ++p.record_count;
  return 0;
}

// Texts and dates ------------------------------------------------------------------------------------------

// chr(column) = chr(0) asks whether the lines have ended. A figure counts as its digits there: as a code,
// 256.00 would be the end.
static zex_value chr(zex_program& p, const node& n) {
  const zex_value v = value_of(p, n.parts[0]);
  if (v.kind == zex_value::is_text) return v.text.substr(0, 1);
  if (!n.parts[0]->path.empty() && n.parts[0]->type != zex_type::byte)
    return is_true(past_last_occurrence(p, n)) ? "" : v.as_text().substr(0, 1);
  const char code = static_cast<char>(v.as_whole());
  // The comparison is the number of characters: code 65 gives "A", and code 0 gives an empty text
  // and not one with a zero byte in it.
  return std::string(code != 0, code);
}

static zex_value len(zex_program& p, const node& n) { return text_of(p, n.parts[0]).size(); }

static zex_value ltrim(zex_program& p, const node& n) {
  std::string text = text_of(p, n.parts[0]);
  // In a text of blanks alone nothing is found, and erasing up to npos empties it.
  return text.erase(0, text.find_first_not_of(' '));
}

static zex_value rtrim(zex_program& p, const node& n) {
  std::string text = text_of(p, n.parts[0]);
  // For blanks alone npos + 1 wraps round to 0, so all of the text goes.
  return text.erase(text.find_last_not_of(' ') + 1);
}

// As amounts are printed: half goes away from 0. 7.25 percent of 2.00 are 0.15, though 200 * 0.0725 is a hair
// below 14.5.
std::string whole_text(double number) {
  char text[40];
  return num_double_to_whole_text(number, text, sizeof text - 1);
}

static zex_value rounded(zex_program& p, const node& n) {
  const zex_value v = value_of(p, n.parts[0]).as_number();
  // A real goes through its printed form, so that it is rounded just as whole_text does it; a
  // whole number is passed on unchanged.
  return v.kind == zex_value::is_real ? zex_value(whole_text(v.real)).as_whole() : v.whole;
}

static zex_value capitals(zex_program& p, const node& n) { return in_capitals(text_of(p, n.parts[0])); }

static zex_value instr(zex_program& p, const node& n) {
  const std::string text = as_typed(text_of(p, n.parts[0]));
  // Positions count from 1. When nothing is found, npos + 1 wraps round to 0.
  return text.find(as_typed(text_of(p, n.parts[1]))) + 1;
}

static zex_value bytes_of(zex_program&, const node& n) {
  // Answered from the type and size of the node; the part itself is never evaluated.
  return is_text_type(n.parts[0]->type) ? n.parts[0]->size + 1 : size_of(n.parts[0]->type);
}

static zex_value jdate(zex_program& p, const node& n) { return day_of(value_of(p, n.parts[0])); }

static zex_value stodt(zex_program& p, const node& n) {
  const std::uint16_t day = day_of(value_of(p, n.parts[0]));
  char text[20];
  return day ? date_day_to_mmddyyyy(day, text) : "";
}

// Choices --------------------------------------------------------------------------------------------------

static zex_value greatest(zex_program& p, const node& n) {
  // Only a greater value takes the place of best, so among equal ones the first stays.
  zex_value best = value_of(p, n.parts[0]);
  for (std::size_t k = 1; k < n.parts.size(); ++k)
    if (zex_value v = value_of(p, n.parts[k]); compare(v, best) > 0) best = std::move(v);
  return is_text_type(n.type) ? best.as_text() : best;
}

static zex_value choice(zex_program& p, const node& n, std::size_t which) {
  // Part 0 is the selector, so choices begin at 1. which has no sign: a negative number arrives as
  // a huge one and gives an empty text, like any other that is out of range.
  return which >= 1 && which < n.parts.size() ? text_of(p, n.parts[which]) : "";
}

template <int first>
static zex_value which(zex_program& p, const node& n) {
  // The first choice belongs to 1 in which<1>, as 1 + 1 - 1 is 1, and to 0 in which<0>, as 0 + 1 -
  // 0 is 1.
  return choice(p, n, clamped(p, n.parts[0], -1, any_number) + 1 - first);
}

static zex_value whichn(zex_program& p, const node& n) {
  const zex_value wanted = value_of(p, n.parts[0]);
  // Values and texts take turns after the selector: for 2 in WHICHN(2, 1, "A", 2, "B") k gets to 3
  // and part 4 is "B". A last value without a text is left out.
  for (std::size_t k = 1; k + 1 < n.parts.size(); k += 2)
    if (!compare(wanted, value_of(p, n.parts[k]))) return choice(p, n, k + 1);
  return "";
}

static zex_value whichbit(zex_program& p, const node& n) {
  // The lowest bit that is set decides, counted from 1: 12 is binary 1100 and gives the third
  // choice. 0 has none and gives an empty text.
  return choice(p, n, __builtin_ffsll(whole_of(p, n.parts[0])));
}

static zex_value nonblank(zex_program& p, const node& n) {
  // Stops at the first text that differs from an empty one; the parts after it aren't evaluated.
  for (const node* part : n.parts)
    if (std::string text = text_of(p, part); compare(text, "")) return text;
  return "";
}

static zex_value nothing(zex_program&, const node&) { return 0; }

// Each entry has the name, the type of the result, the least and the greatest number of parts, and
// the evaluator. The evaluators use their parts without counting them, so the least number must
// cover each part that they take for granted.
const std::vector<own_function> value_functions = {
    {"HOLD_CHANGED", zex_type::none, 0, 1, hold_changed},
    {"CHR", zex_type::text, 1, 1, chr},
    {"LEN", zex_type::word, 1, 1, len},
    {"LTRIM", zex_type::text, 1, 1, ltrim},
    {"RTRIM", zex_type::text, 1, 1, rtrim},
    {"CAPITALS", zex_type::text, 1, 1, capitals},
    {"INSTR", zex_type::word, 2, 2, instr},
    {"SIZEOF", zex_type::word, 1, 1, bytes_of},
    {"JDATE", zex_type::day, 1, 1, jdate},
    {"DATEFUNC", zex_type::day, 1, 1, jdate},
    {"STODT", zex_type::text, 1, 1, stodt},
    {"ROUNDED", zex_type::doubleint, 1, 1, rounded},
    {"MAX", zex_type::word, 1, any_number, greatest},
    {"WHICH1", zex_type::text, 1, any_number, which<1>},
    {"WHICH2", zex_type::text, 1, any_number, which<0>},
    {"WHICHN", zex_type::text, 1, any_number, whichn},
    {"WHICHBIT", zex_type::text, 1, any_number, whichbit},
    {"NONBLANK", zex_type::text, 1, any_number, nonblank},
    // Programs may call these, but nothing needs them: texts aren't limited to a size, printers take no
    // codes.
    {"STRSIZ", zex_type::none, 0, any_number, nothing},
    {"SRHS", zex_type::word, 0, any_number, nothing},
    {"ALIGN", zex_type::none, 0, any_number, nothing},
    {"IDLE_REFRESH", zex_type::none, 0, any_number, nothing},
    {"PTR_TEST", zex_type::none, 0, any_number, nothing},
    {"SET_PRINTER", zex_type::none, 0, any_number, nothing},
    {"ZEX_BMP", zex_type::none, 0, any_number, nothing},
};
