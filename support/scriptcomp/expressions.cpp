// Expressions, and the type of each. One ends where no operator follows.
#include <charconv>
#include "compiler.h"

// Turns tokens into a tree of typed nodes. expression joins operands by the rank of the operators
// between them, operand deals with signs and substrings, and primary reads a single value or goes
// back to expression for what stands in brackets. They all move the same position, at, through the
// tokens. A node's type and size come from its parts, so the parts are finished before the node
// that holds them. The two limits bound the depth of the tree and the recursion of operand.
constexpr int deepest_expression = 300, deepest_nesting = 100;

// Callers keep the references they get while more nodes are added, so program.nodes must be a
// container that leaves its elements in place. A null part is passed over when the depth is worked
// out, but stays in the list.
node& compiler::make(evaluator evaluate, zex_type type, std::vector<const node*> parts) {
  node& n = program.nodes.emplace_back(node{evaluate, type});
  for (const node* part : parts)
    if (part) n.depth = std::max(n.depth, part->depth + 1);
  // Brackets aren't needed to get here: in a + b + c + d each further operator puts all that
  // stands before it one level deeper.
  if (n.depth > deepest_expression) fail("this expression is too long");
  n.parts = std::move(parts);
  return n;
}

const node* compiler::constant_of(zex_value v, zex_type type) {
  node& n = make(constant, type);
  // The size has to be taken before v is moved away.
  n.size = static_cast<int>(v.text.size());
  n.constant = std::move(v);
  return &n;
}

// Operators ------------------------------------------------------------------------------------------------

namespace {
// From the loosest to the tightest. expression compares these as numbers, so their order is the
// precedence. The right side of a product is read at none, where no operator is taken.
enum level { of_or, of_and, of_comparisons, of_bit_or, of_bit_and, of_shifts, of_sums, of_products, none };

constexpr struct {
  std::string_view sign;
  level binds;
  // The outcomes for which a comparison is true, as bits: "<=" has both less and equal.
  int holds = 0;
} operators[] = {{"OR", of_or},
                 {"AND", of_and},
                 {"=", of_comparisons, holds_when::equal},
                 {"==", of_comparisons, holds_when::equal},
                 {"#", of_comparisons, holds_when::less | holds_when::greater},
                 {"<", of_comparisons, holds_when::less},
                 {">", of_comparisons, holds_when::greater},
                 {"<=", of_comparisons, holds_when::less | holds_when::equal},
                 {">=", of_comparisons, holds_when::greater | holds_when::equal},
                 {"|", of_bit_or},
                 {"&", of_bit_and},
                 {"<<", of_shifts},
                 {">>", of_shifts},
                 {"+", of_sums},
                 {"-", of_sums},
                 {"*", of_products},
                 {"/", of_products},
                 {"%", of_products}};

const auto* operator_of(const token& t) {
  const auto found =
      std::find_if(std::begin(operators), std::end(operators), [&](auto& o) { return t.is(o.sign); });
  return found == std::end(operators) ? nullptr : found;
}

// The type that a value has in arithmetic. A text counts as float64 and whatever ranks below word
// becomes word, so the order of zex_type matters here.
zex_type as_number(zex_type type) {
  if (is_text_type(type)) return zex_type::float64;
  return type == zex_type::link ? zex_type::doubleint : std::max(type, zex_type::word);
}

// A date and some days are a date; between two dates lie days.
zex_type type_of_result(const token& sign, zex_type left, zex_type right) {
  const int dates = (left == zex_type::day) + (right == zex_type::day);
  const zex_type wider = std::max(as_number(left), as_number(right));
  if (wider != zex_type::day) return wider;
  // Two days make dates 2, so day - day is an lword; day + 7 remains a day, and day * 2 is an
  // lword again.
  return dates == 1 && (sign.is("+") || sign.is("-")) ? zex_type::day : zex_type::lword;
}

// The beginning of _KEY, converted or not.
const node* key_slice(const node* n) {
  if (n->evaluate == conversion) n = n->parts[0];
  // Only a start that is the constant 1 counts, since a computed one isn't known until the program
  // runs.
  const bool from_start =
      n->evaluate == substring && n->parts[1]->evaluate == constant && n->parts[1]->constant.as_whole() == 1;
  const node* whole = from_start ? n->parts[0] : n;
  return whole->evaluate == read_system_variable && whole->type == zex_type::buffer ? n : nullptr;
}
}

// What the user has typed as the end of a range may be "(LAST)", which no conversion would leave so.
const node* without_conversion(const node* n) {
  const bool converts = n->evaluate == conversion || (n->constant.text == "JDATE" && n->parts.size() == 1);
  return converts && n->parts[0]->type == zex_type::text ? n->parts[0] : n;
}

const node* compiler::compared(int when, const node* left, const node* right) {
  // Puts the key on the left, where key_comparison wants it: "B" < _KEY becomes _KEY > "B", while
  // the bit for equal stays. After the exchange this condition is false, so it calls itself only
  // once.
  if (key_slice(right) && !key_slice(left)) {
    const int mirrored = (when & holds_when::equal) | (when & holds_when::less ? holds_when::greater : 0) |
                         (when & holds_when::greater ? holds_when::less : 0);
    return compared(mirrored, right, left);
  }
  const auto date_and_text = [](const node* a, const node* b) {
    return a->type == zex_type::day && b->type == zex_type::text;
  };
  const bool of_dates = date_and_text(left, right) || date_and_text(right, left);
  // A call has its function's name in constant.text, but so has the plain text "CHR"; only the
  // call has parts.
  const auto is_character = [](const node* n) { return n->constant.text == "CHR" && !n->parts.empty(); };
  const evaluator plain = is_character(left) && is_character(right) ? character_comparison : comparison;
  node& n = key_slice(left) && right->type != zex_type::buffer
                ? make(key_comparison, zex_type::word, {key_slice(left), without_conversion(right)})
                : make(of_dates ? date_comparison : plain, zex_type::word, {left, right});
  n.number = when;
  return &n;
}

const node* compiler::combined(const token& sign, int level, const node* left, const node* right) {
  if (level == of_or) return &make(logical_or, zex_type::word, {left, right});
  if (level == of_and) return &make(logical_and, zex_type::word, {left, right});
  if (level == of_comparisons) return compared(operator_of(sign)->holds, left, right);
  // Both sides must be texts to be joined. With a number on one side "+" adds, and the text counts
  // as float64.
  if (sign.is("+") && is_text_type(left->type) && is_text_type(right->type)) {
    node& n = make(joined, zex_type::text, {left, right});
    n.size = left->size && right->size ? std::min<int>(left->size + right->size, longest_text) : 0;
    return &n;
  }
  const zex_type type = type_of_result(sign, left->type, right->type);
  // Operators that bind looser than sums work on bits, so a float64 is brought down to doubleint
  // for them.
  return &make(arithmetic_for(sign.word), level < of_sums ? std::min(type, zex_type::doubleint) : type,
               {left, right});
}

// Takes in operators that bind at least as tightly as level, and leaves the first looser one to
// its caller.
const node* compiler::expression(int level) {
  const node* left = operand();
  while (const auto* o = operator_of(ahead())) {
    if (o->binds < level) break;
    const token& sign = tokens[at++];
    // The right side is read one level tighter, so equal operators group from the left: in 10 - 4
    // - 3 the first right side stops at the second minus, which gives 6 - 3 and not 10 - 1.
    left = combined(sign, o->binds, left, expression(o->binds + 1));
  }
  return left;
}

// Operands -------------------------------------------------------------------------------------------------

static const node* with_substrings(compiler& c, const node* n) {
  // Each further pair of brackets cuts from the piece before it, not from the whole.
  while (c.take("[")) {
    const node* from = c.expression();
    const bool by_length = c.take(";");
    if (!by_length) c.expect(",");
    node& part =
        c.make(substring, n->type == zex_type::buffer ? n->type : zex_type::text, {n, from, c.expression()});
    c.expect("]");
    part.number = by_length;
    // A piece is never longer than what it is cut from, so the size of the whole serves as its
    // upper bound.
    part.size = n->size;
    n = &part;
  }
  return n;
}

const node* compiler::operand() {
  // Signs, brackets and substrings all lead back here, so this one count bounds the recursion.
  // Each way out that doesn't fail has to count down again.
  if (++nesting > deepest_nesting) fail("this expression has too many brackets");
  const node* n;
  if (take("-")) {
    // Only the next operand is negated, so -a * b is (-a) * b. Substrings bind tighter still:
    // -a[1,2] negates the piece.
    n = operand();
    n = &make(negative, as_number(n->type), {n});
  } else if (take("#")) {
    // In front of a value "#" means not; between two values expression finds it in the table, as
    // unequal.
    n = &make(logical_not, zex_type::word, {operand()});
  } else if (take("&") || take("+")) {
    n = operand();
  } else {
    n = with_substrings(*this, primary());
  }
  --nesting;
  return n;
}

static const node* number(compiler& c) {
  const std::string& word = c.tokens[c.at++].word;
  const zex_value v = zex_value(word).as_number();
  // The point alone decides, so 2.0 is a float64 too. Below this line a value that isn't whole can
  // only be one that was too large.
  if (word.find('.') != std::string::npos) return c.constant_of(v.as_real(), zex_type::float64);
  if (v.kind != zex_value::is_whole) c.fail("this number is too large");
  // 32767 is a word, 32768 and 5L are lwords, and 2147483648 is a doubleint.
  return c.constant_of(v, v.whole > INT32_MAX                          ? zex_type::doubleint
                          : v.whole > INT16_MAX || word.ends_with('L') ? zex_type::lword
                                                                       : zex_type::word);
}

const node* compiler::primary() {
  const token& t = ahead();
  if (t.kind == token::number) return number(*this);
  if (t.kind == token::text) {
    if (t.word.size() > longest_text) fail("this text is too long");
    return constant_of(tokens[at++].word, zex_type::text);
  }
  if (t.is("$") || at_bare_reference()) return reference();
  if (take("(")) {
    const node* inner = expression();
    expect(")");
    return inner;
  }
  // Keywords can't be values, except the name of a type with a bracket after it, which named_value
  // then reads as a call.
  if (t.kind != token::name || (is_keyword(t.word) && !(type_named(t.word) && ahead(1).is("("))))
    expected("a value");
  return named_value();
}

static const node* key_type_named(compiler& c, const std::string& name) {
  constexpr std::pair<const char*, int> types[] = {
      {"_WORD", key_type::word},     {"_LWORD", key_type::lword},       {"_DOUBLEINT", key_type::doubleint},
      {"_FLOAT", key_type::float32}, {"_DOUBLE", key_type::float64},    {"_STRING", key_type::text},
      {"_BUFFER", key_type::buffer}, {"_SUBNUM", key_type::sub_number}, {"_DBNUM", key_type::database}};
  for (const auto& [known, type] : types)
    if (name == known) return c.constant_of(type, zex_type::word);
  return nullptr;
}

static const node* variable_named(compiler& c, const std::string& name, int number) {
  const variable v = c.program.variables[number];
  std::vector<const node*> element;
  if (v.count) {
    if (!c.take("(")) c.fail(name + " is an array: which element is meant?");
    element = {c.expression()};
    c.expect(")");
  }
  node& n = c.make(read_variable, v.type, element);
  n.number = number;
  n.size = v.capacity;
  n.constant = name;
  return &n;
}

const node* compiler::named_value() {
  const std::string name = take_name("a value");
  const auto known = variable_numbers.find(name);
  // A bracket after an array begins its element, but after any other variable's name it means a
  // function of that name. So a plain variable and a function may share a name.
  if (known != variable_numbers.end() && (program.variables[known->second].count || !ahead().is("(")))
    return variable_named(*this, name, known->second);
  if (take("(")) return call(name);
  for (const system_variable& v : system_variables)
    if (name == v.name) {
      node& n = make(read_system_variable, v.type);
      // The position in the table, found from the address of the entry; v must therefore be a
      // reference and not a copy.
      n.number = static_cast<int>(&v - system_variables.data());
      return &n;
    }
  if (const node* type = key_type_named(*this, name)) return type;
  // take_name has gone past the name, so this steps back onto it before failing.
  --at;
  fail(name + " isn't declared");
}

// number means something else in other nodes, such as the outcomes of a comparison, so evaluate
// has to be checked before it serves as an index.
bool compiler::is_assignable(const node* n) const {
  return n->evaluate == read_variable ||
         (n->evaluate == read_system_variable && system_variables[n->number].write);
}
