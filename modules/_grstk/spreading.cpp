// The screens DISCOUNTS and TECH FEES: one structure, put into all varieties that were selected.
#include "alerts/alerts.h"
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
  bool keeps_further_lines;           // that a variety has below those of the screen
};
constexpr structure structures[] = {
    {"DISCOUNTS", "Save all discounts", {"DISCOUNT", "DISCRATE", "DISCSUM", "DISCACCT"}, true},
    {"TECH FEES", "Save all tech fees", {"TRAIT", "AGREEMENT", "TRAITACCT", "TRAITACC2"}, false},
};

const structure& on_screen() { return structures[is_screen(0, structures[1].screen) ? 1 : 0]; }
many_block& many() { return current_variety().many; }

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

// The structure begins as that of a variety.
int inventory() {
  const field at{current_pws()->curprompt};
  const bool listed = star_typed();
  seed_choice chosen{at.link()};
  const mlDMA found = pick_seed_item({}, chosen);
  if (!found && listed) {
    take_star_back();
    return 0;
  }
  at.put_link(found);
  if (!found) return 0;
  card of = read_card(current_database(), *master_kind_of(T_ITEM), found);
  for (const char* label : on_screen().fields) put_lines(0, labelled(label), of[label]);
  many().changed = true;
  return 0;
}

static void take_structure(const structure& s, card& now) {
  std::array<card_lines, 4> typed;
  std::size_t lines = 1;
  for (std::size_t n = 0; n < typed.size(); ++n) {
    typed[n] = lines_of(0, labelled(s.fields[n]));
    lines = std::max(lines, typed[n].size());
  }
  for (std::size_t n = 0; n < typed.size(); ++n) {
    card_lines& own = now[s.fields[n]];
    if (s.keeps_further_lines && own.size() > lines) {
      typed[n].resize(lines);
      typed[n].insert(typed[n].end(), own.begin() + static_cast<std::ptrdiff_t>(lines), own.end());
    }
    own = typed[n];
  }
}

// Each variety is a change of its own. The first that can't be written is told.
static void put_structure(const structure& s) {
  const int db = current_database(), count = occ_count_values(0, labelled(list[0]));
  std::string refused;
  for (int line = 1; line <= count; ++line) {
    const card before = read_card(db, *master_kind_of(T_ITEM), labelled(list[0]).link(line));
    card now = before;
    take_structure(s, now);
    if (!before.address || now.fields == before.fields) continue;
    const card_result filed = file_card(db, before, now);
    if (!filed.address && refused.empty()) refused = now.key() + " stays as it is. " + filed.why;
  }
  if (!refused.empty()) show_alert(alert::plain, with_backslashes(refused).c_str());
}

// The next ones are looked for anew.
int FileStructure() {
  const structure& s = on_screen();
  if (ask_yes_no(message::plain, s.question) == 1) put_structure(s);
  clear_list(list);
  for (const char* label : {"DESCR", "CLASSES", "TRAITS"}) labelled(label).put("");
  many().changed = false;
  labelled("DESCR").go();
  return 0;
}
