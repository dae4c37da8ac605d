// What the nodes of an expression do: arithmetic, comparisons, parts of texts, variables.
#include <cmath>
#include "program.h"

// Its address also serves as a mark: the compiler and the print statements compare `evaluate` with
// it to recognise a literal.
zex_value constant(zex_program&, const node& n) { return n.constant; }

// Arithmetic -----------------------------------------------------------------------------------------------

namespace {
using bits = std::uint64_t;  // whole numbers wrap round

// Added as unsigned numbers, because an overflow of signed ones is undefined in C++.
struct add {
  static bits of(std::int64_t a, std::int64_t b) { return bits(a) + bits(b); }
  static double of(double a, double b) { return a + b; }
};
struct subtract {
  static bits of(std::int64_t a, std::int64_t b) { return bits(a) - bits(b); }
  static double of(double a, double b) { return a - b; }
};
struct multiply {
  static bits of(std::int64_t a, std::int64_t b) { return bits(a) * bits(b); }
  static double of(double a, double b) { return a * b; }
};
// Dividing by 0 gives 0. By -1 the lowest whole number would overflow, so that case is a negation
// that wraps. Whole results are cut towards zero: -7 / 2 is -3.
struct divide {
  static bits of(std::int64_t a, std::int64_t b) { return b == 0 ? 0 : b == -1 ? -bits(a) : bits(a / b); }
  static double of(double a, double b) { return b == 0 ? 0 : a / b; }
};
// The result has the sign of the left side: -7 % 3 is -1. By -1 the rest is 0 anyway, and asking
// the processor could overflow as in divide.
struct rest {
  static bits of(std::int64_t a, std::int64_t b) { return b == 0 || b == -1 ? 0 : a % b; }
  static double of(double a, double b) { return b == 0 ? 0 : std::fmod(a, b); }
};

// Two whole numbers stay whole, so 7 / 2 is 3, but 7 / 2.0 is 3.5. Texts are made numbers and go
// through once more; as_number must not give back a text, or this would not end. A real result
// that is infinite or no number becomes 0.
template <class Operation>
zex_value calculate(const zex_value& a, const zex_value& b) {
  if (a.kind == zex_value::is_whole && b.kind == zex_value::is_whole) return Operation::of(a.whole, b.whole);
  if (a.kind == zex_value::is_text || b.kind == zex_value::is_text)
    return calculate<Operation>(a.as_number(), b.as_number());
  const double result = Operation::of(a.as_real(), b.as_real());
  return std::isfinite(result) ? result : 0.0;
}

template <class Operation>
zex_value arithmetic(zex_program& p, const node& n) {
  // Kept in a variable so that the left side is worked out first: C++ leaves the order of
  // arguments open, and operands may have effects.
  const zex_value left = value_of(p, n.parts[0]);
  return calculate<Operation>(left, value_of(p, n.parts[1]));
}

template <char sign>
zex_value on_bits(zex_program& p, const node& n) {
  const std::int64_t a = whole_of(p, n.parts[0]), b = whole_of(p, n.parts[1]);
  if (sign == '&') return a & b;
  if (sign == '|') return a | b;
  // C++ doesn't define shifts by 64 or more. Here they give 0, also for a negative number, which a
  // shift to the right by 63 would make -1.
  if (b < 0 || b > 63) return 0;
  return sign == '<' ? static_cast<std::int64_t>(bits(a) << b) : a >> b;
}
}

zex_value sum(const zex_value& a, const zex_value& b) { return calculate<add>(a, b); }

// Looks at the first character alone, so << and >> are told by < and >. The sign must not be
// empty, and whatever has no case of its own counts as |.
evaluator arithmetic_for(std::string_view sign) {
  switch (sign[0]) {
    case '+': return arithmetic<add>;
    case '-': return arithmetic<subtract>;
    case '*': return arithmetic<multiply>;
    case '/': return arithmetic<divide>;
    case '%': return arithmetic<rest>;
    case '<': return on_bits<'<'>;
    case '>': return on_bits<'>'>;
    case '&': return on_bits<'&'>;
    default: return on_bits<'|'>;
  }
}

// Subtracting from 0 gives it the rules of calculate: a text becomes a number, a real stays one.
zex_value negative(zex_program& p, const node& n) { return calculate<subtract>(0, value_of(p, n.parts[0])); }

// Conditions -----------------------------------------------------------------------------------------------

static bool holds(zex_program& p, const node* n) { return is_true(value_of(p, n)); }

zex_value logical_not(zex_program& p, const node& n) { return !holds(p, n.parts[0]); }
// The right side isn't evaluated when the left one decides, so its faults and effects don't occur
// then.
zex_value logical_and(zex_program& p, const node& n) { return holds(p, n.parts[0]) && holds(p, n.parts[1]); }
zex_value logical_or(zex_program& p, const node& n) { return holds(p, n.parts[0]) || holds(p, n.parts[1]); }

// n.number is a set of bits for the orders that make the comparison true: less and equal together
// are <=.
static bool answer(const node& n, int order) {
  return n.number & (order < 0 ? holds_when::less : order > 0 ? holds_when::greater : holds_when::equal);
}

zex_value comparison(zex_program& p, const node& n) {
  const zex_value left = value_of(p, n.parts[0]);
  return answer(n, compare(left, value_of(p, n.parts[1])));
}

// Between two characters a blank is one like any other.
zex_value character_comparison(zex_program& p, const node& n) {
  const std::string left = as_typed(text_of(p, n.parts[0]));
  return answer(n, left.compare(as_typed(text_of(p, n.parts[1]))));
}

// What is no date would be before all others, and nobody would know why.
static int compared_day(zex_program& p, const node* n) {
  const zex_value v = value_of(p, n);
  const int day = day_of(v);
  // Blanks and zeros stand for an empty date and pass as day 0. Other text without a day is
  // reported, and the comparison then goes on with 0.
  if (!day && v.kind == zex_value::is_text && v.text.find_first_not_of(" 0") != std::string::npos)
    fault(p, v.text.substr(0, 40) + " is no date");
  return day;
}

zex_value date_comparison(zex_program& p, const node& n) {
  const int left = compared_day(p, n.parts[0]);
  return answer(n, left - compared_day(p, n.parts[1]));
}

zex_value key_comparison(zex_program& p, const node& n) {
  // Of the left side just the length is used: it tells compare_key how many bytes count.
  const std::size_t bytes = text_of(p, n.parts[0]).size();
  return answer(n, compare_key(p, value_of(p, n.parts[1]), bytes));
}

// Texts ----------------------------------------------------------------------------------------------------

zex_value joined(zex_program& p, const node& n) {
  std::string text = text_of(p, n.parts[0]);
  text += text_of(p, n.parts[1]);
  if (text.size() > longest_text) {
    fault(p, "a text has more than " + std::to_string(longest_text) + " characters");
    text.resize(longest_text);
  }
  return text;
}

// A text is as long as what it holds, so a part of it is what there is between the two places.
zex_value substring(zex_program& p, const node& n) {
  // Places are limited to this so that adding a place and a length can't overflow an int.
  constexpr int far = 1 << 24;
  const std::string text = text_of(p, n.parts[0]);
  const int length = static_cast<int>(text.size());
  const int first = clamped(p, n.parts[1], -far, far), second = clamped(p, n.parts[2], -far, far);
  // With n.number set the second value is a length, else it is the last place. Place 0 is refused,
  // as neither end counts from it.
  if (!first || (n.number && second < 0)) {
    fault(p, first ? "a part of a text can't have a length below 0" : "places in a text count from 1");
    return "";
  }
  // Below 0 it counts from the end: in a text of 5 characters -1 is place 5 and -3 is place 3.
  const auto place = [length](int told) { return told < 0 ? length + 1 + told : told; };
  // "ABCDE" from -3 with length 2 gives places 3 to 4, "CD". The end is reckoned from the start as
  // told, before that is raised to 1: from -7 with length 3 only "A" is left.
  const int from = std::max(place(first), 1),
            to = std::min(n.number ? place(first) + second - 1 : place(second), length);
  return from > to ? "" : text.substr(from - 1, to - from + 1);
}

// Copied, as the bytes needn't be aligned for the type. Missing bytes stay 0 and surplus ones are
// ignored.
template <class Number>
static zex_value number_in(const std::string& bytes) {
  Number number = 0;
  std::memcpy(&number, bytes.data(), std::min(bytes.size(), sizeof number));
  return number;
}

// Raw bytes, such as a key's, hold numbers as the machine does.
static zex_value from_bytes(const std::string& bytes, zex_type type) {
  switch (type) {
    // The text ends at the first zero byte, even if the buffer goes on.
    case zex_type::text: return as_data(bytes.c_str());
    case zex_type::byte: return number_in<std::uint8_t>(bytes);
    case zex_type::word:
    case zex_type::day: return number_in<std::uint16_t>(bytes);
    case zex_type::lword: return number_in<std::int32_t>(bytes);
    case zex_type::float32: return number_in<float>(bytes);
    case zex_type::float64: return number_in<double>(bytes);
    default: return number_in<std::int64_t>(bytes);
  }
}

zex_value conversion(zex_program& p, const node& n) {
  const bool raw = n.parts[0]->type == zex_type::buffer;
  // Numbers read from raw bytes pass through converted() as well, so both ways end in the node's
  // type.
  return converted(raw ? from_bytes(text_of(p, n.parts[0]), n.type) : value_of(p, n.parts[0]), n.type);
}

// Variables ------------------------------------------------------------------------------------------------

static zex_value* cell_of(zex_program& p, const node& n) {
  // Arrays lie one behind another in p.cells. With first 10 and count 5, element 3 is cell 12;
  // elements 0 and 6 are faults and give null.
  const variable& v = p.variables[n.number];
  if (n.parts.empty()) return &p.cells[v.first];
  const std::int64_t element = whole_of(p, n.parts[0]);
  if (element >= 1 && element <= v.count) return &p.cells[v.first + element - 1];
  fault(p, n.constant.text + " has no element " + std::to_string(element));
  return nullptr;
}

zex_value read_variable(zex_program& p, const node& n) {
  const zex_value* cell = cell_of(p, n);
  // After the fault a missing element reads as an empty value of its type, so the expression can
  // go on.
  return cell ? *cell : converted("", n.type);
}

zex_value read_system_variable(zex_program& p, const node& n) { return system_variables[n.number].read(p); }

void assign(zex_program& p, const node& target, zex_value v) {
  if (target.evaluate == read_system_variable) return system_variables[target.number].write(p, v.as_whole());
  // The value is ready by now, so the index of an array element is worked out after it. Without
  // such an element nothing is stored.
  zex_value* const cell = cell_of(p, target);
  if (!cell) return;
  *cell = converted(std::move(v), target.type);
  if (cell->text.size() > longest_text) cell->text.resize(longest_text);
}
