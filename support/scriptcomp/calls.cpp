// Calls of functions. The opening bracket has been taken.
#include "compiler.h"

// Compiles what follows a name and its opening bracket into a node. `call` tries the meanings of
// the name in a fixed order: conversions, forms with a syntax of their own, hooks, the language's
// own functions, bound ones, and last those that are merely declared, so an earlier meaning hides
// a later one of the same name. The parsers share the position `at` and leave it behind the
// closing bracket. An error throws through `fail`, so a node that comes back has passed its
// checks.
std::vector<const node*> compiler::arguments() {
  std::vector<const node*> all;
  if (take(")")) return all;
  do all.push_back(expression());
  while (take(","));
  expect(")");
  return all;
}

// The upper limit decides between singular and plural: 1 and 1 tell "takes 1 argument", 1 and 3
// tell "takes 1 to 3 arguments".
static void check_count(const compiler& c, const std::string& name, std::size_t given, int least, int most) {
  if (static_cast<int>(given) >= least && static_cast<int>(given) <= most) return;
  const std::string range = most == least        ? ""
                            : most == any_number ? " or more"
                                                 : " to " + std::to_string(most);
  c.fail(name + " takes " + std::to_string(least) + range + (most == 1 ? " argument" : " arguments"));
}

// OLD and CHANGED know a value by the words that stand for it. The designer writes the same line number now
// as MULTI and now as MULT1.
const node* compiler::kept_call(const std::string& name) {
  const std::size_t first = at;
  const node* value = expression();
  std::string words;
  // The key is made of the tokens that `expression` has just taken, so spacing in the source
  // doesn't matter. A text ends in a quote and other tokens in a blank, which keeps the text "A"
  // apart from the variable A.
  for (std::size_t n = first; n < at; ++n)
    if (!tokens[n].is("$"))
      words +=
          (tokens[n].is("MULT1") ? "MULTI" : tokens[n].word) + (tokens[n].kind == token::text ? '"' : ' ');
  std::vector<const node*> parts{value};
  if (name == "OLD" && take(",")) parts.push_back(expression());
  expect(")");
  // A constant has nothing to compare, so this form sets the state instead. It returns before a
  // number is given out and uses up no kept value.
  if (name == "CHANGED" && value->evaluate == constant) return &make(set_changed, zex_type::none, parts);
  node& n = name == "OLD" ? make(old_value, value->type, parts) : make(has_changed, zex_type::word, parts);
  n.size = value->size;
  // `emplace` leaves a known key alone, so OLD(A) and CHANGED(A) share one number. The first key
  // gets 0, the next different one 1.
  n.number = kept_numbers.emplace(words, kept_numbers.size()).first->second;
  if (kept_numbers.size() > most_kept_values) fail("OLD and CHANGED have too many values to keep");
  program.kept.resize(kept_numbers.size());
  return &n;
}

// open_select(NV by NUMBER). Whether the two are there is told when it runs: it may be for another company.
const node* compiler::selection_call() {
  // Table and index are taken as words, not compiled, since they name data. Without BY the index
  // stays an empty text.
  const std::string table = words_until({"BY", ")"});
  const std::string index = take("BY") ? words_until({")"}) : "";
  expect(")");
  node& n = make(open_selection, zex_type::word);
  n.number = use_table(table);
  n.constant = index == "TEMP" ? zex_value(by_temporary_index) : zex_value(index);
  return &n;
}

// restart(handle >= value)
const node* compiler::restart_call() {
  std::vector<const node*> parts{operand()};
  if (take(">=")) parts.push_back(without_conversion(expression()));
  expect(")");
  return &make(restart_selection, zex_type::none, parts);
}

// The arguments are compiled before they are counted, so an error inside one of them is told
// first. Bit k of `changes` stands for argument k + 1: with the value 5, arguments 1 and 3 must be
// variables, because the function writes its results back into them.
const node* compiler::bound_call(const std::string& name, std::shared_ptr<const zex_function> function) {
  node& n = make(call_bound, function->result, arguments());
  check_count(*this, name, n.parts.size(), function->count, function->count);
  for (int k = 0; k < function->count; ++k)
    if (function->changes >> k & 1 && !is_assignable(n.parts[k]))
      fail("argument " + std::to_string(k + 1) + " of " + name + " must be a variable");
  // Moved only now, because the count and the changes are read from it above.
  n.function = std::move(function);
  return &n;
}

// header(heading) names a section; a variable of the same name doesn't get in its way.
static const node* hook_call(compiler& c, const std::string& name) {
  // Null is returned before a token is taken, so `call` can still try the name as another
  // function. The node keeps the position in `hook_names`, which makes the order of that list part
  // of a program's meaning.
  const auto hook = std::find(std::begin(hook_names), std::end(hook_names), name);
  if (hook == std::end(hook_names) || c.ahead().kind != token::name || !c.ahead(1).is(")")) return nullptr;
  const auto label = c.label_numbers.find(c.ahead().word);
  if (label == c.label_numbers.end()) c.fail("there is no section " + c.ahead().word);
  c.at += 2;
  node& n = c.make(set_hook, zex_type::none);
  n.number = label->second;
  n.constant = hook - std::begin(hook_names);
  return &n;
}

// find_dma and eor ask about a reference, not for its value.
static const node* reference_call(compiler& c, const std::string& name) {
  const node* asked = c.expression();
  c.expect(")");
  const bool address = name == "FIND_DMA";
  // The address of an OLD value is that of the reference inside it, which `kept_call` has put
  // first among the parts.
  if (address && asked->evaluate == old_value) asked = asked->parts[0];
  if (!asked->path.empty())
    return address ? &c.make(address_of_reference, zex_type::doubleint, {asked})
                   : &c.make(past_last_occurrence, zex_type::word, {asked});
  if (!address) c.fail("EOR takes a reference");
  return &c.make(conversion, zex_type::doubleint, {asked});
}

// The arguments are taken only once the name has matched; null leaves the position as it was.
static const node* own_call(compiler& c, const std::string& name) {
  for (const auto* list : {&value_functions, &record_functions, &report_functions, &screen_functions})
    for (const own_function& f : *list) {
      if (name != f.name) continue;
      node& n = c.make(f.call, f.result, c.arguments());
      check_count(c, name, n.parts.size(), f.least, f.most);
      n.constant = name;
      // Relies on the order of `zex_type`: a word and a float64 give a float64. The type from the
      // list is the least that can come out.
      if (name == "MAX")
        for (const node* part : n.parts) n.type = std::max(n.type, part->type);
      if (name == "USING" && !c.is_assignable(n.parts[2])) c.fail("argument 3 of USING must be a variable");
      if (name == "LINEBREAKXC" && !(c.is_assignable(n.parts[3]) && c.is_assignable(n.parts[4])))
        c.fail("arguments 4 and 5 of LINEBREAKXC must be variables");
      return &n;
    }
  return nullptr;
}

const node* compiler::call(const std::string& name) {
  // VOID is a type name too, but nothing converts to it, so it goes on to the searches below.
  if (const auto type = name == "STR" ? zex_type::text : type_named(name); type && type != zex_type::none) {
    node& n = make(conversion, *type, arguments());
    check_count(*this, name, n.parts.size(), 1, 1);
    n.size = n.parts[0]->size;
    return &n;
  }
  if (name == "OLD" || name == "CHANGED") return kept_call(name);
  if (name == "OPEN_SELECT") return selection_call();
  if (name == "RESTART") return restart_call();
  if (name == "FIND_DMA" || name == "EOR") return reference_call(*this, name);
  if (const node* n = hook_call(*this, name)) return n;
  if (const node* n = own_call(*this, name)) return n;
  if (auto function = find_bound(name)) return bound_call(name, std::move(function));
  const auto declared = names.functions.find(name);
  if (declared == names.functions.end())
    fail(variable_numbers.count(name) ? name + " is no array" : "there is no function " + name);
  // A function that is declared but not bound still compiles; the node keeps its name for the run.
  // Its arguments aren't counted, as a declaration holds only the type of the result.
  node& n = make(call_missing, declared->second, arguments());
  n.constant = name;
  return &n;
}
