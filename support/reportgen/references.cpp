// From the words of a user to references that a program can hold.
#include "references.h"
#include <cstring>
#include <utility>
#include "amounts.h"
#include "generator.h"
#include "scriptcomp/scriptcomp.h"
#include "textops/textops.h"

namespace {

constexpr auto npos = std::string::npos;
// Passes over the text copy what stands between two of these unread, so a finished reference isn't
// translated twice. translate_references turns them back into "$" at the end.
constexpr char final_mark = 1;  // stands for the "$" of a reference that is done
constexpr int deepest = 8;      // translations within translations

// Upper and lower case are the same here. `at` may lie behind the end: the empty rest is compared
// then, and no word fits.
bool starts_at(const std::string& text, std::size_t at, const char* word) {
  return !text_compare_n_nocase(text.c_str() + std::min(at, text.size()), word,
                                static_cast<int>(std::strlen(word))) &&
         at + std::strlen(word) <= text.size();
}

// Behind the bracket, quote or "$" that closes the one at `at`; the text's end without one.
std::size_t behind_pair(const std::string& text, std::size_t at) {
  // The length includes both signs: for "(A)" at 5 it is 3, which gives 8. A length of 0 means
  // that nothing closes it.
  const int length = script_match_pair(text.c_str() + at);
  return length ? at + length : npos;
}

// "$$prompt 05 of rg_report$ of screen$" opens two.
std::size_t behind_reference(const std::string& text, std::size_t at) {
  if (text[at + 1] != '$') return behind_pair(text, at);
  // The inner reference closes first, and the next "$" behind it closes the outer one. In the
  // example above the inner one ends before 25, the outer "$" is at 35, and the result is 36.
  const std::size_t inner = behind_pair(text, at + 1);
  const std::size_t end = inner == npos ? npos : text.find('$', inner);
  return end == npos ? npos : end + 1;
}

// Marking --------------------------------------------------------------------------------------------------

constexpr const char* parting_words[] = {" AND ", " OR ", " IF ", " ELSE ", " DATA ", " DATA="};
// Signs that would otherwise end a name in start_of_name. is_sign_of_name compares from one place
// before the sign, so the sign has to be the second character of an entry.
constexpr const char* names_with_signs[] = {"L/LOT NUMB", "E-OFF NAME", "R-ONLY "};

// A blank belongs to a name, as names may have several words. What ends a name at a blank is
// is_parted_at.
bool is_name_char(char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '_' || c == ' '; }

// `at` is the blank before the word, since the parting words begin with their blank.
bool is_parted_at(const std::string& text, std::size_t at) {
  return std::any_of(std::begin(parting_words), std::end(parting_words),
                     [&](const char* word) { return starts_at(text, at, word); });
}

bool is_sign_of_name(const std::string& text, std::size_t at) {
  return std::any_of(std::begin(names_with_signs), std::end(names_with_signs),
                     [&](const char* name) { return at >= 1 && starts_at(text, at - 1, name); });
}

// From behind " OF ".
std::size_t end_of_file_name(const std::string& text, std::size_t at) {
  while (at < text.size() && is_name_char(text[at]) && !is_parted_at(text, at)) ++at;
  while (text[at - 1] == ' ') --at;
  // Without a name behind " OF " this goes back over that blank too and returns less than it was
  // given. mark_stretch takes that as no file.
  return at;
}

// Walks back from the closing bracket at `at` to the one that opens it; round and square ones
// count alike. Without one the answer is 0, the start of the text.
std::size_t opening_before(const std::string& text, std::size_t at) {
  int open = 0;
  for (++at; at-- > 0;) {
    open += (text[at] == ')' || text[at] == ']') - (text[at] == '(' || text[at] == '[');
    if (!open) return at;
  }
  return 0;
}

// Relation paths are crossed: they belong to the reference.
std::size_t start_of_name(const std::string& text, std::size_t at) {
  while (at > 0) {
    const char c = text[at - 1];
    if (c == ')' || c == ']') {
      // Whatever a subscript holds, signs and parting words included, is passed in one step.
      at = opening_before(text, at - 1);
    } else if (c == '>' && at > 1 && text[at - 2] == '-') {
      at -= 2;
    } else if (std::strchr("(+-*/$><,|&=%#:;!^", c) && !is_sign_of_name(text, at - 1)) {
      // `at` is right behind the sign, where the name begins.
      break;
    } else if (c == ' ') {
      // The word that ends at this blank may part the text. In "X AND TOTAL OF NV" the walk comes
      // to 6, finds the word at 2 and " AND " at 1, and stops: the name begins at 6. An IF at the
      // very start or behind ":" has no blank before it and is asked for by itself.
      std::size_t word = at - 1;
      while (word > 0 && text[word - 1] != ' ' && text[word - 1] != ':') --word;
      const std::size_t before = word ? word - 1 : 0;
      if (is_parted_at(text, before) || (starts_at(text, word, "IF ") && (!word || text[word - 1] == ':')))
        break;
      --at;
    } else {
      --at;
    }
  }
  while (text[at] == ' ') ++at;
  return at;
}

// A stretch without quotes and references.
std::string mark_stretch(std::string text) {
  // From the last " OF " to the first, so that the inserted "$" don't move what is still to be
  // read.
  std::size_t end = text.size();
  for (std::size_t of; end && (of = in_capitals(text.substr(0, end)).rfind(" OF ")) != npos;) {
    const std::size_t behind = end_of_file_name(text, of + 4), start = start_of_name(text, of);
    // There must be a field before " OF " and a file behind it; otherwise the words stay as they
    // are.
    if (start < of && behind > of + 4) {
      // The hinder "$" goes in first, as the one at the start would shift its place.
      text.insert(behind, "$");
      text.insert(start, "$");
    }
    // Goes on before the whole name, so the other " OF " of a path such as CUSTOMER OF NV->NAME OF
    // CUSTOMER get no marks of their own. `start` can lie behind `of` when blanks are all there is
    // before it; std::min then still moves the end back.
    end = std::min(start, of);
  }
  return text;
}

// Quoted text, references and finished references are copied whole; mark_stretch sees what lies
// between them. So text that is marked already can be marked again without harm.
std::string marked_parts(const std::string& text) {
  std::string all;
  for (std::size_t at = 0; at < text.size();) {
    const bool whole = text[at] == '"' || text[at] == '$' || text[at] == final_mark;
    std::size_t end = whole ? (text[at] == '$' ? behind_reference(text, at) : text.find(text[at], at + 1))
                            : std::min({text.find('"', at), text.find('$', at), text.find(final_mark, at)});
    // What isn't closed reaches to the end of the text and is copied. For a quote or final mark
    // `end` is the closing sign itself and must go one further, while behind_reference is already
    // behind it.
    if (end == npos)
      end = text.size();
    else if (whole && text[at] != '$')
      ++end;
    const std::string part = text.substr(at, end - at);
    all += whole ? part : mark_stretch(part);
    at = end;
  }
  return all;
}

// References -----------------------------------------------------------------------------------------------

struct step {
  std::string field, subscript, file;  // the subscript with its brackets
  std::string text() const { return field + subscript + " OF " + file; }
};

// An arrow within a subscript belongs to the reference in there and parts nothing here.
std::size_t arrow_in(const std::string& text, std::size_t from) {
  int open = 0;
  for (std::size_t at = from; at + 1 < text.size(); ++at) {
    open += (text[at] == '(') - (text[at] == ')');
    if (!open && text[at] == '-' && text[at + 1] == '>') return at;
  }
  return npos;
}

// Takes the last " OF " outside of brackets, so a field name may hold one itself.
// "AMOUNT($LINE(MULTI) OF A$) OF B" gives the field AMOUNT, the subscript "($LINE(MULTI) OF A$)"
// and the file B.
bool read_step(std::string text, step& s) {
  text = trimmed(text);
  int open = 0;
  std::size_t of = npos;
  for (std::size_t at = text.size(); at-- > 0 && of == npos;) {
    open += (text[at] == ')') - (text[at] == '(');
    if (!open && starts_at(text, at, " OF ")) of = at;
  }
  if (of == npos) return false;
  s.file = data_lookup::plain(text.substr(of + 4));
  std::string name = trimmed(text.substr(0, of));
  if (name.ends_with(')')) {
    const std::size_t opening = opening_before(name, name.size() - 1);
    s.subscript = name.substr(opening);
    name.resize(opening);
  }
  s.field = data_lookup::plain(name);
  return !s.field.empty() && !s.file.empty();
}

// "A OF B->C OF D". False: a piece of it isn't "FIELD OF FILE".
bool read_steps(const std::string& text, std::vector<step>& steps) {
  // "<=" lets a text that ends in "->" fail: "A OF B->" has 8 signs, the arrow is at 6, and an
  // empty step is read at 8. After a regular last step `at` is 2 past the end.
  for (std::size_t at = 0; at <= text.size();) {
    const std::size_t end = std::min(arrow_in(text, at), text.size());
    if (!read_step(text.substr(at, end - at), steps.emplace_back())) return false;
    at = end + 2;
  }
  return true;
}

// The way back from read_steps, subscripts included.
std::string text_of(const std::vector<step>& steps) {
  std::string all;
  for (const step& s : steps) all += (all.empty() ? "" : "->") + s.text();
  return all;
}

// A text may name the same wrong field several times; the user is told once.
void tell(data_words& words, const std::string& message) {
  if (!std::count(words.messages.begin(), words.messages.end(), message)) words.messages.push_back(message);
}

// A subscript is shown as "()" only: AMOUNT(MULTI) OF NV becomes $AMOUNT() OF NV$.
std::string shown(const step& s) {
  return "$" + s.field + (s.subscript.empty() ? "" : "()") + " OF " + s.file + "$";
}

// Keeps the order in which the files are first named.
void note_file(data_words& words, const std::string& file) {
  if (file == "SCREEN" || file == "SYSTEM" || file.empty()) return;
  if (!std::count(words.files.begin(), words.files.end(), file)) words.files.push_back(file);
}

// Between brackets, commas or the text's own ends: what takes its place needs no brackets.
bool stands_alone(const std::string& text, std::size_t from, std::size_t end) {
  // At the start from - 1 would wrap round to the largest number and search the whole text, hence
  // the question.
  const std::size_t before = from ? text.find_last_not_of(' ', from - 1) : npos,
                    behind = text.find_first_not_of(' ', end);
  return (before == npos || std::strchr("(,", text[before])) &&
         (behind == npos || std::strchr("),", text[behind]));
}

// Each reference of the text, outside of quotes, as `change` makes it of what stands between its "$", and of
// whether it stands alone.
template <class Change>
std::string with_references(data_words& words, const std::string& text, const Change& change) {
  std::string all;
  for (std::size_t at = 0; at < text.size();) {
    const char c = text[at];
    if (c == '"' || c == final_mark) {
      // A quote that isn't closed takes the rest of the text: npos is cut to the last sign, and
      // one more is the end.
      const std::size_t end = std::min(text.find(c, at + 1), text.size() - 1) + 1;
      all += text.substr(at, end - at);
      at = end;
    } else if (c == '$') {
      // The outer reference is taken whole. Those in its subscripts are for `change` to look
      // after, and what it returns isn't read again.
      const std::size_t end = behind_reference(text, at);
      if (end == npos) {
        tell(words, "Missing ending '$'.");
        return all + text.substr(at);
      }
      all += change(text.substr(at + 1, end - at - 2), stands_alone(text, at, end));
      at = end;
    } else {
      all += c;
      ++at;
    }
  }
  return all;
}

// These stay as written, in translation as in routing. That goes by the first word alone, so a
// field whose own name began with "INDEX " would be left alone too.
bool is_for_compiler(const std::string& reference) {
  for (const char* word : {"$", "FIELD ", "RELATION ", "PROMPT ", "INDEX "})
    if (starts_at(reference, 0, word)) return true;
  return false;
}

std::string done(const std::string& reference) { return final_mark + reference + final_mark; }

// Upper and lower case are the same here. It goes on behind what was put in: entry replaces
// "(multi)" with "(MULTI)", which would otherwise be found again without end.
void replace_all(std::string& text, const std::string& what, const std::string& with) {
  for (std::size_t at = 0; (at = in_capitals(text).find(in_capitals(what), at)) != npos; at += with.size())
    text.replace(at, what.size(), with);
}

// Each step but the last must be a relation that leads on.
bool check_relation_path(data_words& words, const std::vector<step>& steps) {
  for (std::size_t n = 0; n + 1 < steps.size(); ++n) {
    const data_entry* relation = words.lookup.find(steps[n].file, steps[n].field);
    const std::string& next = steps[n + 1].file;
    if (!relation || relation->type != data_type::relation) {
      tell(words, (relation ? "Not a Relation; " : "Relation not found; ") + shown(steps[n]) + ".");
      return false;
    }
    // A relation may have several paths; one that reaches the file of the next step will do.
    const bool leads = std::any_of(relation->paths.begin(), relation->paths.end(),
                                   [&](const std::string& path) { return !path_to(path, next).empty(); });
    if (!leads) {
      tell(words, shown(steps[n]) + " doesn't point to " + next + ".");
      return false;
    }
  }
  return true;
}

// A relation may itself stand for a path: the vendor of a purchase is the name in its journal record.
std::string path_before(const data_words& words, const std::vector<step>& steps) {
  std::string path;
  for (std::size_t n = 0; n + 1 < steps.size(); ++n) {
    const data_entry* relation = words.lookup.find(steps[n].file, steps[n].field);
    std::string piece = relation ? relation->translation : "";
    if (piece.starts_with('$'))
      piece = piece.substr(1, piece.size() - 2);  // it may name data in its brackets
    // A relation without a translation stands for itself: X OF A->Y OF B gives "X OF A->". With
    // the translation $P OF A->Q OF C$ it gives "P OF A->Q OF C->".
    path += (piece.empty() ? steps[n].text() : piece) + "->";
  }
  return path;
}

// As the compiler tells types; a text has no fixed size.
void set_type(const data_entry& e, translated& out) {
  constexpr struct {
    int type, size;
  } types[] = {{0, 0},  {2, 1}, {3, 2}, {5, 4}, {6, 8}, {7, 4}, {8, 8},
               {10, 0}, {9, 0}, {9, 0}, {4, 2}, {5, 4}, {4, 2}};
  // The entry's type is the row in the table, so rows and data_type must keep the same order. A
  // type of 0 or past the last row leaves `out` as it was.
  if (e.type > 0 && e.type < static_cast<int>(std::size(types))) {
    out.type = types[e.type].type;
    out.size = types[e.type].size;
  }
}

// One run of translate_references. text() hands the references to reference(), which gives a known
// field to entry(); entry() calls text() again for the field's own translation. `path` goes along,
// so that what is named in there starts from the same record.
struct translation {
  data_words& words;
  translate_mode mode;
  translated out;
  // Counts translations within translations; the references in a subscript have the depth of the
  // reference they belong to.
  int depth = 0;
  // Those in subscripts and translations count too. translate_references keeps a type only if this
  // is 1.
  int references = 0;
  const data_entry* within = nullptr;  // whose translation is being read: to itself it stays as it is

  std::string text(const std::string& marked, const std::string& path);
  std::string reference(std::string, const std::string& path);
  std::string entry(const data_entry&, step, const std::string& path);
};

// "$FLAGS OF NV$ & 1" has a sign outside of brackets, quotes and references.
bool is_reckoned(const std::string& text) {
  int open = 0;
  for (std::size_t at = 0; at < text.size(); ++at) {
    if (text[at] == '"' || text[at] == final_mark) {
      // To the closing sign; the loop's own step then goes behind it.
      at = std::min(text.find(text[at], at + 1), text.size());
      continue;
    }
    open += (text[at] == '(' || text[at] == '[') - (text[at] == ')' || text[at] == ']');
    if (!open && std::strchr("+-*/%&|<>=#", text[at])) return true;
  }
  return false;
}

std::string translation::text(const std::string& marked, const std::string& path) {
  return with_references(words, marked, [&](const std::string& r, bool alone) {
    const std::string made = reference(r, path);
    // $X$ in "2 * $X$" that becomes "B + C" must give "2 * (B + C)". Between brackets or commas
    // nothing can bind to a part of it.
    return alone || !is_reckoned(made) ? made : "(" + made + ")";
  });
}

std::string translation::reference(std::string r, const std::string& path) {
  ++references;
  // Behind DATA stands a stored field that is taken as it is: it gets the path, but no
  // translation.
  if (starts_at(r, 0, "DATA ")) return done(path + r.substr(5));
  if (is_for_compiler(r)) return done(r);
  std::vector<step> steps;
  if (!read_steps(r, steps)) {
    tell(words, "FIELD OF FILE not properly specified.");
    return done(r);
  }
  step& last = steps.back();
  if (last.file == "SCREEN") {
    // "5 OF SCREEN" becomes the same text as launch_field(5), once the final marks are "$" again.
    const std::string label = (last.field.size() == 1 ? "0" : "") + last.field;
    return done("$prompt " + label + " of rg_report$" + last.subscript + " of screen");
  }
  // Files that come in through a field's translation aren't noted, as the user didn't name them.
  if (!depth) note_file(words, steps.front().file);
  if (!check_relation_path(words, steps)) return done(r);
  // entry keeps the first mask and title it meets. The fields in the subscripts are translated
  // before the field itself, so without this copy theirs would win.
  const translated so_far = out;
  for (step& s : steps)
    if (!s.subscript.empty()) s.subscript = text(mark_references(words, s.subscript), path);
  out = so_far;  // an amount looks like one, whatever tells its line
  const std::string whole_path = path + path_before(words, steps);
  if (const data_entry* found = words.lookup.find(last.file, last.field))
    return entry(*found, last, whole_path);
  // The lookup needn't know a field that the database has. If neither does, the user is told, and
  // the reference is still passed on with its path.
  if (!script_item_number(words.database, ("FIELD " + last.field + " OF " + last.file).c_str()))
    tell(words, "Field not found; " + shown(last) + ".");
  return done(whole_path + last.text());
}

std::string translation::entry(const data_entry& e, step s, const std::string& path) {
  if (!e.multiple) s.subscript.clear();
  // The field that is named comes before those in its translation, so its own mask and title win.
  // Theirs fill in where it has none.
  if (out.mask.empty()) out.mask = e.mask;
  if (out.title.empty()) out.title = e.title;
  for (const std::string& declaration : e.declarations)
    if (!std::count(words.declarations.begin(), words.declarations.end(), declaration))
      words.declarations.push_back(declaration);
  // A field that is read as stored has the type of its entry.
  if (mode == translate_mode::plain && e.translation.empty()) set_type(e, out);
  if (s.subscript == "(-1)") {
    out.type = 9;
    out.size = 0;
  }
  std::string replacement = mode == translate_mode::plain      ? e.translation
                            : mode == translate_mode::hot_spot ? e.hot_spot
                            : mode == translate_mode::end_test ? e.end_test
                                                               : e.told_if;
  // A field that the user names and that has no condition yields nothing at all. Deeper down an
  // empty one falls through to the field's own name.
  if (mode == translate_mode::told_if && !depth && replacement.empty()) return "";
  const std::string own = done(path + s.text());
  // `within` knows the innermost entry only. Two fields whose translations name each other aren't
  // caught by it, and end when `deepest` is reached.
  if (replacement.empty() || depth >= deepest || &e == within) return own;
  // A field with lines and no subscript means all its lines. For one without lines this is empty,
  // and "($SUBFIELD$)" goes away altogether.
  const std::string subscript = s.subscript.empty() && e.multiple ? "(MULTI)" : s.subscript;
  const std::string before = replacement;
  // `own` has final marks, so the stored field put in here isn't translated again.
  replace_all(replacement, "$FIELD$", own);
  replace_all(replacement, "($SUBFIELD$)", subscript);
  replace_all(replacement, "(multi)", subscript);
  const std::size_t of = in_capitals(replacement).rfind(" OF ");
  // The translation had no place for the subscript, so it goes before the last " OF ": with (2),
  // $AMOUNT OF LINES$ becomes $AMOUNT(2) OF LINES$. The last test is for a "(MULTI)" replaced by
  // the same "(MULTI)": the text is unchanged then, but has its subscript.
  if (replacement == before && !s.subscript.empty() && of != npos && replacement.find(s.subscript) == npos)
    replacement.insert(of, s.subscript);
  const data_entry* const outer = std::exchange(within, &e);
  ++depth;
  replacement = text(mark_references(words, replacement), path);
  --depth;
  // The same object goes on to the next reference of the text, so depth and `within` must be as
  // they were.
  within = outer;
  return replacement;
}

}

// Text with an " OF " is marked name by name. Without one, the whole text may be a single field of
// the select file: AMOUNT becomes "$AMOUNT of NV$" if that file is NV.
std::string mark_references(const data_words& words, const std::string& text) {
  if (in_capitals(text).find(" OF ") != npos) return marked_parts(text);
  const std::string name = trimmed(text);
  // A total goes before a field of the same name. The list is compared with capitals, so its names
  // must be in capitals.
  if (std::count(words.totals.begin(), words.totals.end(), in_capitals(name))) return text;
  if (!words.select_file.empty() && words.lookup.find(words.select_file, name))
    return "$" + name + " of " + words.select_file + "$";
  return text;
}

static translated translate_references(data_words& words, const std::string& text, translate_mode mode) {
  translation t{words, mode};
  std::string all = t.text(text, "");
  // Not before now: as "$" the finished references would be read and translated again.
  std::replace(all.begin(), all.end(), final_mark, '$');
  t.out.text = all;
  const std::string bare = trimmed(text);
  const bool single = t.references == 1 && bare.starts_with('$') && behind_reference(bare, 0) == bare.size();
  // A type is known for one reference that is the whole text. With anything beside it, or another
  // reference read on the way, the type found last says nothing about the result.
  if (!single) t.out.type = t.out.size = 0;
  return t.out;
}

// Routing --------------------------------------------------------------------------------------------------

// The relations from the select file to another one. One that begins with '|' serves only when the user has
// chosen the file, and names the path himself.
static std::string path_from_selection(const data_words& words, const std::string& file,
                                       const std::string& whole_text) {
  for (const data_entry* relation : words.lookup.relations_of(words.select_file))
    for (const std::string& path : relation->paths) {
      const std::string found = path_to(path, file);
      const bool optional = trimmed(path).starts_with('|'), is_of_line = found.find("($") != npos;
      // A path with a reference in its subscript goes by way of a line, and doesn't serve when
      // by_postings is set.
      if (is_of_line && words.by_postings) continue;
      // The first path that fits is taken, so the order of the relations and of their paths
      // decides. An optional one must stand in the user's text, compared with the text's capitals.
      if (!found.empty() &&
          (!optional || (words.select_file_given && in_capitals(whole_text).find(found) != npos)))
        return found;
    }
  return {};
}

// An item's open orders tell of their lines those that are for it.
static bool leads_to_orders_of_item(const step& s) {
  return s.file == "INVENTORY" && (s.field == "ORDERS" || s.field == "PURCHASE ORDERS");
}

// The lines are those of the first step that has any: behind it a field's total counts, or its first one.
static void put_line_subscripts(data_words& words, std::vector<step>& steps) {
  // `has_lines`: a step so far has lines. `is_settled`: a step came with its own subscript, and
  // none behind it gets one here. `of_a_line`: a field with lines was passed, whatever its
  // subscript.
  bool has_lines = false, is_settled = false, of_a_line = false;
  const step* before = nullptr;
  for (step& s : steps) {
    const step* const from = std::exchange(before, &s);
    const data_entry* e = words.lookup.find(s.file, s.field);
    const bool is_told = !s.subscript.empty(),
               of_lines = is_told ? in_capitals(s.subscript).find("MULTI") != npos : e && e->multiple;
    // Behind a field with lines, the field that holds the total takes the place of this one. This
    // is asked before is_settled, so it also holds behind a subscript that the user gave.
    if (of_a_line && !is_told && e && !e->together.empty()) return void(s.field = e->together);
    of_a_line |= e && e->multiple;
    if (is_settled) continue;
    if (of_lines && has_lines && !is_told && from && leads_to_orders_of_item(*from))
      return void(s.subscript = "(-3)");
    // A second step with lines gets no subscript, and the caller can see from the count that this
    // happened. With two untold steps the first has "(MULTI)" and the second stays bare.
    if (of_lines && has_lines) return void(++words.first_lines);
    if (of_lines && !is_told) s.subscript = "(MULTI)";
    words.multiple |= of_lines;
    has_lines |= of_lines;
    is_settled = is_told;
  }
}

static std::string route_references(data_words& words, const std::string& text) {
  return with_references(words, text, [&](const std::string& r, bool) {
    std::vector<step> steps;
    if (is_for_compiler(r) || !read_steps(r, steps)) return "$" + r + "$";
    // A reference in a subscript is a reference of its own and needs its own way from the select
    // file.
    for (step& s : steps)
      if (s.subscript.find('$') != npos) s.subscript = route_references(words, s.subscript);
    const std::string& file = steps.front().file;
    if (file != words.select_file && file != "SYSTEM") {
      const std::string path = path_from_selection(words, file, text);
      std::vector<step> before;
      // Without a way the reference stays as it is and is counted, for the caller to judge.
      if (path.empty())
        ++words.unresolved;
      else if (read_steps(path, before))
        steps.insert(steps.begin(), before.begin(), before.end());
    }
    // After the path is put before it, as the step with the lines may be one of the path.
    put_line_subscripts(words, steps);
    return "$" + text_of(steps) + "$";
  });
}

translated translate(data_words& words, const std::string& text, translate_mode mode) {
  std::string marked = trimmed(text);
  while (marked.ends_with(',') || marked.ends_with(';')) marked.pop_back();
  // Marking comes first, since everything from here on finds fields by their "$".
  marked = with_amounts_compared(words, mark_references(words, marked));
  if (mode != translate_mode::plain) {  // these are asked of the first field that is named
    const std::size_t at = find_outside(marked, "$");
    const std::size_t end = at == npos ? npos : behind_reference(marked, at);
    if (end == npos) return {};
    marked = marked.substr(at, end - at);
  }
  translated t = translate_references(words, marked, mode);
  // Routing follows translation, because a translation can bring in fields of other files, which
  // need a path as well.
  t.text = route_references(words, t.text);
  if (mode != translate_mode::hot_spot) return t;
  std::vector<step> steps;
  // A field of the screen or the system has no record to open, so nothing is returned for it.
  if (!read_steps(marked.substr(1, marked.size() - 2), steps) || steps.back().file == "SCREEN" ||
      steps.back().file == "SYSTEM")
    return {};
  const data_entry* e = words.lookup.find(steps.back().file, steps.back().field);
  // The file to open follows behind a comma: the entry's own target, or else the file of the last
  // step.
  t.text += "," + (e && !e->hot_spot_target.empty() ? e->hot_spot_target : steps.back().file);
  return t;
}

std::string told_if(const data_words& words, const std::string& text) {
  const std::string marked = trimmed(mark_references(words, text));
  if (!marked.starts_with('$') || behind_reference(marked, 0) != marked.size()) return "";
  // Translating writes messages, files, declarations and counts into the words. The copy takes
  // them, so asking leaves no trace with the caller.
  data_words quiet = words;
  return translate(quiet, marked, translate_mode::told_if).text;
}

// "OLD(X OF A)" has 11 signs: 4 for "OLD(" and 1 for ")" go, and the 6 of "X OF A" remain.
std::string without_old(const std::string& text) {
  const bool is_old = starts_at(text, 0, "OLD(") && text.ends_with(')');
  return is_old ? text.substr(4, text.size() - 5) : text;
}

// A relation itself is nothing to read: whoever names the customer means his name. An employee's stands in
// the name record behind his own one. OLD and CHANGED are asked of the same data as the column beside them.
std::string with_field_behind(const data_lookup& lookup, const std::string& text) {
  for (const char* function : {"OLD(", "CHANGED("}) {
    const std::size_t bracket = std::strlen(function) - 1;
    // The bracket must close at the very end. "OLD(A OF B) + 1" isn't a single call and is left to
    // the steps below.
    if (!starts_at(text, 0, function) || behind_pair(text, bracket) != text.size()) continue;
    const std::string inner = text.substr(bracket + 1, text.size() - bracket - 2);
    return text.substr(0, bracket + 1) + with_field_behind(lookup, inner) + ")";
  }
  if (const std::vector<std::string> parts = parts_of(mark_references({lookup}, text), "+");
      parts.size() > 1 && text.find('"') != npos) {  // "Total of " + CUSTOMER OF NV
    std::string all;
    for (const std::string& part : parts) {
      const std::string named = trimmed(part.starts_with('+') ? part.substr(1) : part);
      all += (all.empty() ? "" : " + ") + (named.starts_with('$') ? with_field_behind(lookup, named) : named);
    }
    // The marks were set here to find the names. If the user wrote none, none are given back.
    if (text.find('$') == npos) std::erase(all, '$');
    return all;
  }
  std::vector<step> steps;
  std::string bare = text;
  std::erase(bare, '$');
  // The field found may be a relation again, and each round adds a step. A relation that leads
  // back to its own file would go on without end; here a path of 4 steps can still get a fifth,
  // and then it stops.
  constexpr std::size_t longest_path = 4;
  if (!read_steps(bare, steps) || steps.size() > longest_path) return text;
  const data_entry* e = lookup.find(steps.back().file, steps.back().field);
  if (!e || e->type != data_type::relation || e->paths.empty()) return text;
  const std::string& path = e->paths.front();
  // The last file of the first path is where the relation ends: "A OF B->C OF D" gives D.
  const std::string file = path.substr(path.rfind(" OF ") + 4);
  // The order is the preference: a file with both NAME and NUMBER shows its NAME.
  for (const char* field : {"NAME", "NUMBER", "CODE"})
    if (lookup.find(file, field)) return with_field_behind(lookup, bare + "->" + field + " OF " + file);
  return text;
}

std::string get_eof_test(const data_words& words, const std::string& text) {
  data_words quiet = words;
  const std::string routed = translate(quiet, text, translate_mode::plain).text;
  // The step with the lines tells where they end.
  std::string test;
  // Used to visit the references; the text it returns is dropped. The first reference that yields
  // a test decides.
  with_references(quiet, routed, [&](const std::string& r, bool) {
    std::vector<step> steps, until;
    if (!test.empty() || is_for_compiler(r) || !read_steps(r, steps)) return r;
    for (const step& s : steps) {
      until.push_back(s);
      if (s.subscript.find('$') != npos) {  // a line's posting
        // The lines are those of the reference in the brackets, so its test is the one that
        // counts. The two signs cut off are the brackets.
        test = get_eof_test(words, s.subscript.substr(1, s.subscript.size() - 2));
        break;
      }
      const data_entry* e = words.lookup.find(s.file, s.field);
      if (s.subscript.find("MULTI") == npos || !e || e->end_test.empty()) continue;
      test = e->end_test;
      // `until` ends with the step that has the lines, so the test asks about that step and not
      // about the field behind it.
      replace_all(test, "$FIELD$", "$" + text_of(until) + "$");
      break;
    }
    return r;
  });
  return test;
}

// Reads a word as a whole, so the 5 in "X5 OF SCREEN" is no place, and copies quoted text
// untouched. Digits count if " OF SCREEN" or " OF RG_REPORT" comes right behind them.
std::string with_launch_fields_moved(const std::string& text, const std::function<int(int)>& place_now) {
  std::string all;
  for (std::size_t at = 0; at < text.size();) {
    const std::size_t end = std::isalnum(static_cast<unsigned char>(text[at]))
                                ? std::min(text.find_first_of(" ()[]+-*/$<>=,\"", at), text.size())
                            : text[at] == '"' ? std::min(text.find('"', at + 1), text.size() - 1) + 1
                                              : at + 1;
    std::string word = text.substr(at, end - at);
    const bool is_place = word.find_first_not_of("0123456789") == npos &&
                          (starts_at(text, end, " OF SCREEN") || starts_at(text, end, " OF RG_REPORT"));
    if (is_place) {
      const std::string place = std::to_string(place_now(std::atoi(word.c_str())));
      // Keeps the width with zeros in front: "05" moved to 7 is "07", moved to 12 it is "12". A
      // longer number isn't cut: "9" moved to 10 is "10".
      word = std::string(word.size() - std::min(word.size(), place.size()), '0') + place;
    }
    all += word;
    at = end;
  }
  return all;
}

// Reads from the start and not from `from`, as only then it is known what is quoted. A `from`
// within quotes or a reference finds nothing before their end.
std::size_t find_outside(const std::string& text, const std::string& what, std::size_t from) {
  for (std::size_t at = 0; at < text.size();) {
    // Asked before a quote or reference is skipped, so `what` may itself begin with "$", as
    // translate needs it.
    if (at >= from && starts_at(text, at, what.c_str())) return at;
    const bool opens = text[at] == '"' || text[at] == '$';
    const std::size_t end = !opens            ? at + 1
                            : text[at] == '$' ? behind_reference(text, at)
                                              : behind_pair(text, at);
    // Behind a quote or "$" that nothing closes, nothing counts as outside.
    if (end == npos) return npos;
    at = end;
  }
  return npos;
}

// Letters, digits and "_", with no digit in front; an empty name or one with a blank is refused.
bool is_program_name(const std::string& name) {
  const auto is_sign = [](char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '_'; };
  return !name.empty() && !std::isdigit(static_cast<unsigned char>(name[0])) &&
         std::all_of(name.begin(), name.end(), is_sign);
}
