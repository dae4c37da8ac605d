// A mix file's species onto the sheet, for so many acres.
#include <cmath>
#include <map>
#include <ranges>
#include <set>
#include <utility>
#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "bookkit/company.h"
#include "dataset/dataset.h"
#include "grkit/pure_seed.h"
#include "grmix.h"
#include "mix.h"
#include "modules/document/typed.h"
#include "seedstock/picking.h"
#include "tables/lot.h"
#include "tables/variety.h"

namespace {

constexpr struct {
  const char *how_many, *too_few, *reached;
} words[] = {
    {"How many grasses? ###", "Grass seedcount too low - include more grasses", " grass seeds per sqFt\r"},
    {"How many forbs? ###", "Forb seedcount too low - include more forbs", " forb seeds per sqFt\r"},
    {"How many trees/shrubs? ###", "Shrub seedcount too low - include more shrubs", " shrub seeds per sqFt\r"}};

bool find_mix(const std::string& name, seed_mix& mix) {
  const std::string file = file_beside_company(current_database(), name);
  return !file.empty() && (read_mix(file, mix) || read_mix(file + ".MIX", mix));
}

bool ask_number(const char* question, std::string proposed, double& number) {
  char answer[20];
  text_copy_max(answer, proposed.c_str(), sizeof answer - 1);
  if (!ask_text(message::proposal_selected, question, 0, 0, answer, "0123456789.", sizeof answer - 1))
    return false;
  number = num_text_to_double(answer);
  return true;
}

bool choose_groups(seed_mix& mix) {
  for (std::size_t n = 0; n < mix.groups.size(); ++n) {
    mix_group& group = mix.groups[n];
    if (group.wanted < 0) {
      double count = 0;
      if (!ask_number(words[n].how_many, std::to_string(-group.wanted), count)) return false;
      group.wanted = static_cast<int>(count);
    }
    if (!choose_species(group)) show_alert(alert::plain, words[n].too_few);
  }
  return true;
}

bool ask_acres(const blend_block& m, amount& acres) {
  acres = m.to.quantity.quantity();
  if (acres && m.to.unit.text().starts_with('A')) return true;
  if (m.at.acres.quantity()) acres = m.at.acres.quantity();
  double typed = 0;
  if (!ask_number("How many acres are you planting?", acres ? quantity_text(acres) : "", typed)) return false;
  acres = std::llround(typed * quantity_one);
  return acres > 0;
}

// Varieties -------------------------------------------------------------------------------------------------

// "INDIANGRASS" is the one without a name of its own, else any; "INDIANGRASS|HOLT" that one alone.
bool is_meant(const record_buffer* variety, const std::string& name) {
  const std::string specie = in_capitals(trimmed(text_in(variety, variety::text::specie))),
                    own = in_capitals(trimmed(text_in(variety, variety::text::variety_name)));
  return own.empty() ? specie == name : specie + "|" + own == name;
}

// 0: there is none.
mlDMA find_variety(const blend_block& m, const std::string& name) {
  const std::string specie = get::before(name, '|');
  index_cursor by_specie(m.database, get::index_in(T_ITEM, variety::index::specie));
  by_specie.is(specie.c_str());
  const mlDMA first = by_specie.first();
  for (mlDMA at = first; at; at = by_specie.next())
    if (const record_ptr r = read_of(m.database, T_ITEM, at); r && is_meant(r.get(), name)) return at;
  return specie == name ? first : 0;
}

// The one that is meant comes first; the others of its specie have lots too.
std::vector<mlDMA> varieties_like(const blend_block& m, mlDMA meant) {
  std::vector<mlDMA> all{meant};
  const record_ptr r = read_of(m.database, T_ITEM, meant);
  index_cursor by_specie(m.database, get::index_in(T_ITEM, variety::index::specie));
  by_specie.is(text_in(r.get(), variety::text::specie).c_str());
  for (mlDMA at = by_specie.first(); at; at = by_specie.next())
    if (at != meant) all.push_back(at);
  return all;
}

constexpr double nothing = 0.00005;  // pounds

struct found_lot {
  mlDMA variety, lot;
  double germination, pure_pounds;
};

// Species may share lots.
struct chosen_lots {
  std::map<mlDMA, double> taken;   // pure pounds
  std::set<std::string> left_out;  // what isn't for sale
  int lines = 0;                   // the last that was put
};

// Those that may be planted, the poorest first: they won't get better.
std::vector<found_lot> lots_of(const blend_block& m, const std::vector<mlDMA>& varieties,
                               chosen_lots& chosen) {
  constexpr char not_for_sale[] = "STK,CNS,PRD,TRL,CTD,NBL,BRE,FOU,RJT,RTN,DMP,STP,DRM";
  std::vector<found_lot> lots;
  for (const mlDMA of : varieties) {
    const record_ptr r = read_of(m.database, T_ITEM, of);
    for (int n = 1; n <= occ_count_values(r.get(), variety::value::lots); ++n) {
      const seed_goods lot(occ_value(r.get(), variety::value::lots, n), m.database);
      if (!lot || stock_of(lot) <= 0) continue;
      if (lot.has_status(not_for_sale) || (lot.has_status("HLD") && !lot.has_status("RLS"))) {
        chosen.left_out.insert(lot.number());
        continue;
      }
      double pounds = static_cast<double>(stock_of(lot)) / quantity_one;
      const double pure = lot_pls_pct(lot);
      if (!FromLotUOMf(&pounds, {"L"}, lot)) continue;
      const mlDMA address = head_of(lot.record())->address;
      const double left = pounds * (pure != 0 ? pure : 1) - chosen.taken[address];
      if (left >= nothing) lots.push_back({of, address, germination_of(lot).total, left});
    }
  }
  std::ranges::stable_sort(lots, {}, &found_lot::germination);
  return lots;
}

// The sheet -------------------------------------------------------------------------------------------------

// Above what stands on that line. The file's price stands for the cost until the lot is known, which has its
// own.
void put_species(const blend_block& m, const mixed_species& of, mlDMA variety, mlDMA lot, double pure_pounds,
                 int line) {
  const blend_side& at = m.from;
  if (line <= at.lines()) CreateCoupledLine(cursor_scope(at.item).task, line);
  at.unit.put("L", line);
  at.is_pls.put(ticked, line);
  if (!lot) at.cost.put_amount(of.price, line);
  fill_line(m, at, variety, lot, line, lot ? main_place_of(lot) : "");
  put_units(at.quantity, std::llround(pure_pounds * quantity_one), line);
}

void put_with_lots(const blend_block& m, const mixed_species& of, chosen_lots& chosen) {
  double pounds = static_cast<double>(of.pounds) / quantity_one;
  for (const found_lot& lot : lots_of(m, varieties_like(m, of.variety), chosen)) {
    if (pounds < nothing) return;
    const double taken = std::min(pounds, lot.pure_pounds);
    put_species(m, of, lot.variety, lot.lot, taken, ++chosen.lines);
    chosen.taken[lot.lot] += taken;
    pounds -= taken;
  }
  if (pounds >= nothing) put_species(m, of, of.variety, 0, pounds, ++chosen.lines);
}

// Gives the lots that were left out.
std::set<std::string> put_mix(const blend_block& m, const std::vector<mixed_species>& species,
                              bool with_lots) {
  chosen_lots chosen;
  for (const mixed_species& s : species)
    if (with_lots)
      put_with_lots(m, s, chosen);
    else
      put_species(m, s, s.variety, 0, static_cast<double>(s.pounds) / quantity_one, ++chosen.lines);
  return chosen.left_out;
}

void tell_densities(const seed_mix& mix, const std::set<std::string>& left_out) {
  constexpr amount square_feet = 43560;
  std::string told;
  for (std::size_t n = 0; n < mix.groups.size(); ++n)
    if (mix.groups[n].wanted)
      told += trimmed(get::pictured("###,###^##", mix.groups[n].seeds() * money_one / square_feet)) +
              words[n].reached;
  const char* before = "Lots left out for their status: ";
  for (const std::string& lot : left_out) told += std::exchange(before, ", ") + with_backslashes(lot);
  show_alert(alert::plain, told.c_str());
}

bool refuse_mix(const std::string& file, int line, const std::string& why) {
  show_alert(alert::plain, (why + "\rLine " + std::to_string(line) + " of the mix " + file).c_str());
  return false;
}

bool find_species(const blend_block& m, const std::string& file, const seed_mix& mix,
                  std::vector<mixed_species>& found) {
  for (const mix_group& group : mix.groups)
    for (const mix_species& s : group.species) {
      found.push_back({.variety = find_variety(m, s.name), .pounds = s.pounds, .price = s.price});
      if (!found.back().variety) return refuse_mix(file, s.line, "Can't find " + s.name);
    }
  return true;
}

void put_head(const blend_block& m, const seed_mix& mix) {
  for (const auto& [at, text] :
       {std::pair{m.at.description, mix.description}, {m.at.state, mix.state}, {m.at.region, mix.region}})
    if (!text.empty()) at.put(text);
}

}

// Other acres -----------------------------------------------------------------------------------------------

namespace {

std::string specie_of(const seed_goods& goods) { return goods.variety_text(variety::text::specie); }
std::string specie_of(const blend_block& m, const mixed_species& s) {
  return specie_of(seed_goods(s.variety, m.database));
}

// Those on which nobody has typed anything.
std::vector<int> selected_lines(const blend_block& m, const std::string& specie) {
  std::vector<int> lines;
  for (int n = 1; n <= m.from.lines(); ++n)
    if (typed_beside(m.from.item, n).empty() && specie_of(m.from.goods(n)) == specie) lines.push_back(n);
  return lines;
}

bool is_as_selected(const blend_block& m, const std::string& specie) {
  constexpr amount rounding = quantity_one / 1000;  // of all its lines
  amount missing = 0;
  for (const mixed_species& s : m.selected.all())
    if (specie_of(m, s) == specie) missing += s.pounds;
  for (const int n : selected_lines(m, specie)) missing -= m.from.quantity.quantity(n);
  return std::abs(missing) < rounding;
}

std::map<mlDMA, double> taken_by_lines(const blend_block& m) {
  std::map<mlDMA, double> pure_pounds;
  const std::vector<blend_part> parts = parts_of(m, m.from);
  for (int n = 1; n <= std::ssize(parts); ++n)
    pure_pounds[m.from.lot().link(n)] += parts[n - 1].pounds() * parts[n - 1].tests.pure_live();
  return pure_pounds;
}

void select_lots_of(const blend_block& m, const std::string& specie) {
  const std::vector<int> lines = selected_lines(m, specie);
  if (lines.empty()) return;
  for (const int n : lines | std::views::reverse) DeleteCoupledLine(cursor_scope(m.from.item).task, n);
  chosen_lots chosen{.taken = taken_by_lines(m), .lines = lines.front() - 1};
  for (const mixed_species& s : m.selected.all())
    if (specie_of(m, s) == specie) put_with_lots(m, s, chosen);
}

}

void forget_changed_lots(blend_block& m) {
  std::vector<mixed_species> left;
  for (const mixed_species& s : m.selected.all())
    if (is_as_selected(m, specie_of(m, s))) left.push_back(s);
  m.selected.remember(left);
}

void select_lots_anew(const blend_block& m) {
  std::set<std::string> species;
  for (const mixed_species& s : m.selected.all()) species.insert(specie_of(m, s));
  for (const std::string& specie : species) select_lots_of(m, specie);
}

void calculate_mix(blend_block& m, const std::string& file) {
  seed_mix mix;
  std::vector<mixed_species> species;
  amount acres = 0;
  if (!find_mix(file, mix)) return;
  if (mix.faulty_line) {
    refuse_mix(file, mix.faulty_line, "This line can't be used: " + mix.fault);
    return;
  }
  const bool has_lines = has_components(m);
  if (has_lines && !may_bring_lines(m, m.from, file)) return;
  if (!choose_groups(mix) || !find_species(m, file, mix, species) || !ask_acres(m, acres)) return;
  const bool with_lots = ask_yes_no2(message::plain, "Do you want Quorvald to select lots");
  if (has_lines) drop_beginning(m);
  drop_components(m);
  m.begun_like = 0;
  m.is_begun = true;
  put_head(m, mix);
  if (species.size() > 1) m.at.kind.put("M");
  m.at.acres.put(quantity_text(acres));
  m.multiplied_by = acres;
  // A lot that is named for it already goes by weight: this mix isn't sown as thick as its variety usually
  // is.
  const bool is_named = m.to.item.link();
  put_units(m.to.quantity, is_named ? 0 : acres);
  m.to.unit.put(is_named ? "L" : "A");
  m.to.is_pls.put("");
  for (mixed_species& s : species) s.pounds = rounded_product(s.pounds, acres, quantity_one);
  m.selected.remember(with_lots ? species : std::vector<mixed_species>{});
  const std::set<std::string> left_out = put_mix(m, species, with_lots);
  std::vector<blend_part> parts = parts_of(m, m.from);
  share_out(parts);
  put_shares(m.from, parts);
  renew_blend(m);
  redisplay();
  tell_densities(mix, left_out);
}
