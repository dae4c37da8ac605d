// References to data, as programs write them:
//
//   $SHIPPED(MULTI) OF NV$     $CUSTOMER OF NV->NAME OF NAME$     $A OF B$->$C OF D$     CUSTOMER OF NV
//   $prompt 05 of rg_report$   $$prompt 05 of rg_report$(2) of screen$
#include "compiler.h"

// Gives a file's place in program.tables, adding it when first named. Steps of paths keep this
// number, so entries must not be moved or taken out afterwards.
int compiler::use_table(const std::string& name) {
  auto& tables = program.tables;
  const auto known =
      std::find_if(tables.begin(), tables.end(), [&](const used_table& t) { return t.name == name; });
  if (known != tables.end()) return static_cast<int>(known - tables.begin());
  if (tables.size() == most_tables) fail("too many files are named");
  tables.push_back({name});
  return static_cast<int>(tables.size()) - 1;
}

// Names of data may be several words, and labels may hold signs: "REP VARS", "@L".
std::string compiler::words_until(std::initializer_list<std::string_view> stops) {
  std::string words;
  const auto stops_here = [&] {
    return ahead().ends_line() || ahead().kind == token::text ||
           std::any_of(stops.begin(), stops.end(), [&](auto stop) { return ahead().is(stop); });
  };
  for (; !stops_here(); ++at) {
    // A blank goes between two words but not beside a sign: REP VARS keeps one, while @ and L
    // become "@L". Looking one token back is possible because `words` already holds one.
    const bool parted = !words.empty() && ahead().kind != token::sign && tokens[at - 1].kind != token::sign;
    words += (parted ? " " : "") + ahead().word;
  }
  if (words.empty()) expected("a name");
  return words;
}

// Looks ahead without taking anything: a name, perhaps brackets, then OF. The count of open
// brackets lets an occurrence hold brackets of its own, and an unclosed one ends the search at the
// end of the line.
bool compiler::at_bare_reference() const {
  if (ahead().kind != token::name) return false;
  std::size_t behind = 1;
  for (int open = 0; (open || (behind == 1 && ahead(1).is("("))) && !ahead(behind).ends_line(); ++behind)
    open += ahead(behind).is("(") - ahead(behind).is(")");
  return ahead(behind).is("OF");
}

// Adds a step to the path, or gives the number that it stands for.
const node* compiler::reference_piece(std::vector<reference_step>& path, bool framed) {
  reference_step step{};
  std::string name;
  // A $ at this point begins an operand that gives the prompt's number, as in $$prompt 05 of
  // rg_report$(2) of screen$.
  if (ahead().is("$"))
    step.prompt = operand();
  else
    name = framed ? words_until({"OF", "(", "$"}) : take_name("a name");
  if (take("(")) {
    step.occurrence = expression();
    expect(")");
  }
  expect("OF");
  const std::string owner = framed ? words_until({"$", "->"}) : take_name("a file");

  const std::string kind = name.substr(0, name.find(' '));
  // A second word is required, so a field simply called INDEX is still looked up as a field.
  if (kind != name && (kind == "PROMPT" || kind == "FIELD" || kind == "RELATION" || kind == "INDEX")) {
    const int number = find_item(database, kind, name.substr(kind.size() + 1), owner);
    // Such a number is known when compiling and has no record behind it, so it can't follow an
    // arrow.
    if (!number || !path.empty()) fail("there is no " + name + " OF " + owner);
    return constant_of(number, zex_type::word);
  }
  if (owner == "SCREEN") {
    if (!step.prompt && zex_value(name).as_whole() <= 0) fail("there is no " + name + " OF SCREEN");
    if (!step.prompt) step.prompt = constant_of(zex_value(name).as_whole(), zex_type::word);
    step.table = reference_step::screen;
  } else {
    // A prompt given by an operand makes sense for SCREEN only; with any other owner nothing is
    // found, and it fails.
    const auto found = step.prompt ? std::nullopt : find_column(database, owner, name);
    if (!found)
      fail(owner == "SYSTEM" || find_table(database, owner) ? "there is no field " + name + " OF " + owner
                                                            : "there is no file " + owner);
    step.what = *found;
    step.table = owner == "SYSTEM" ? reference_step::settings : use_table(owner);
  }
  // The first step may start anywhere. Each later one needs a link field before it and must itself
  // lead to a file, since the screen and the settings have numbers below 0.
  if (!path.empty() && (path.back().what.type != zex_type::link || step.table < 0))
    fail("no relation leads to " + name + " OF " + owner);
  if (path.size() == longest_path) fail("this path is too long");
  path.push_back(step);
  return nullptr;
}

// Recognises an occurrence written literally as -1, which the compiler holds as `negative` of the
// constant 1. The reference is then a text, whatever the column's type; a variable that happens to
// hold -1 doesn't count.
static bool asks_for_whole_field(const reference_step& step) {
  const node* n = step.occurrence;
  return n && n->evaluate == negative && n->parts[0]->evaluate == constant &&
         n->parts[0]->constant.as_whole() == 1;
}

// The inner loop follows arrows within one pair of $, the outer one those between pairs or bare
// names; both add to the same path.
const node* compiler::reference() {
  std::vector<reference_step> path;
  do {
    const bool framed = take("$");
    do {
      if (const node* number = reference_piece(path, framed)) {
        expect("$");
        return number;
      }
    } while (framed && take("->"));
    if (framed && !take("$")) fail("a closing $ is missing");
  } while (take("->"));

  std::vector<const node*> parts;
  // Each step takes two places, null where it has none: step k has its occurrence at 2k and its
  // prompt at 2k + 1.
  for (const reference_step& step : path) parts.insert(parts.end(), {step.occurrence, step.prompt});
  node& n =
      make(read_reference, asks_for_whole_field(path.back()) ? zex_type::text : path.back().what.type, parts);
  // Moved only now, because the node's type was read from the last step above.
  n.path = std::move(path);
  return &n;
}
