// The screens DISCOUNTS and TECH FEES: one structure, put into all varieties that were selected.
#include "alerts/alerts.h"
#include "alerts/choices.h"
#include "alerts/texts.h"
#include "bookkit/bookkit.h"
#include "grstk.h"
#include "modules/document/lines.h"
#include "rightskit/rightskit.h"
#include "seedstock/picking.h"
#include "tables/variety.h"

namespace {

constexpr const char* list[] = {"NUMBER", "SPECIE", "NAME"};

struct structure {
  const char *screen, *question;
  std::array<const char*, 4> fields;  // of the master kind, and on the screen
  bool keeps_further_lines;           // that a variety has below those of the screen, unless told otherwise
};
constexpr structure structures[] = {
    {"DISCOUNTS", "Save all discounts", {"DISCOUNT", "DISCRATE", "DISCSUM", "DISCACCT"}, true},
    {"TECH FEES", "Save all tech fees", {"TRAIT", "AGREEMENT", "TRAITACCT", "TRAITACC2"}, false},
};

const structure& on_screen() { return structures[is_screen(structures[1].screen) ? 1 : 0]; }
}

int SelectVarieties() {
  const variety_selection wanted;
  list_varieties(list, [&](const record_buffer* r) { return wanted.has(r); });
  return 0;
}

int SortVarieties() {
  sort_by_heading(list, many().order);
  return 0;
}

static card variety_card(mlDMA variety) {
  return read_card(current_database(), *master_kind_of(T_ITEM), variety);
}

// What stands there was typed, unless it is that of the variety named before.
static bool may_replace(mlDMA named_before) {
  card before = variety_card(named_before);
  const bool is_typed = std::ranges::any_of(
      on_screen().fields, [&](const char* label) { return lines_of(0, labelled(label)) != before[label]; });
  return !is_typed || ask_yes_no(message::caution | message::loses_work, "Replace what was typed") == 1;
}

// The structure begins as that of a variety.
int inventory() {
  const field at{current_pws()->curprompt};
  const bool listed = star_typed();
  const mlDMA before = at.link();
  seed_choice chosen{before};
  const mlDMA found = pick_seed_item({}, chosen);
  const bool is_other = found && found != before;
  if (is_other ? !may_replace(before) : !found && listed) {
    take_star_back();
    return 0;
  }
  at.put_link(found);
  if (!is_other) return 0;
  card of = variety_card(found);
  for (const char* label : on_screen().fields) put_lines(0, labelled(label), of[label]);
  many().changed = true;
  return 0;
}

static std::size_t lines_on_screen(const structure& s) {
  std::size_t lines = 1;
  for (const char* label : s.fields) lines = std::max(lines, lines_of(0, labelled(label)).size());
  return lines;
}

static void take_structure(const structure& s, card& now, bool keeps_further) {
  const std::size_t lines = lines_on_screen(s);
  for (const char* label : s.fields) {
    card_lines typed = lines_of(0, labelled(label));
    card_lines& own = now[label];
    if (keeps_further && own.size() > lines) {
      typed.resize(lines);
      typed.insert(typed.end(), own.begin() + static_cast<std::ptrdiff_t>(lines), own.end());
    }
    own = typed;
  }
}

static card listed_variety(int line) { return variety_card(labelled(list[0]).link(line)); }

// Further discounts of a variety are its own. They stay, unless somebody wants all to be alike.
static bool keeps_further_lines(const structure& s) {
  const std::size_t lines = lines_on_screen(s);
  const auto has_more = [&](int line) {
    card variety = listed_variety(line);
    return std::ranges::any_of(s.fields, [&](const char* label) { return variety[label].size() > lines; });
  };
  if (!s.keeps_further_lines) return false;
  for (int line = occ_count_values(0, labelled(list[0])); line; --line)
    if (has_more(line))
      return ask_yes_no(message::caution, "Some varieties have further discounts - remove these") != 1;
  return true;
}

// Each variety is a change of its own. The first that can't be written is told.
static void put_structure(const structure& s) {
  const int db = current_database(), count = occ_count_values(0, labelled(list[0]));
  const bool keeps_further = keeps_further_lines(s);
  std::string refused;
  for (int line = 1; line <= count; ++line) {
    const card before = listed_variety(line);
    card now = before;
    take_structure(s, now, keeps_further);
    if (!before.address || now.fields == before.fields) continue;
    const card_result filed = file_card(db, before, now);
    if (!filed.address && refused.empty()) refused = now.key() + " stays as it is. " + filed.why;
  }
  if (!refused.empty()) show_alert(alert::plain, with_backslashes(refused).c_str());
}

int FileStructure() {
  if (ck_required()) return 0;
  const structure& s = on_screen();
  if (ask_yes_no(message::plain, s.question) == 1) put_structure(s);
  return find_anew(list);
}
