// What seed has cost, corrected afterwards: on request of a program, or line by line on LOTCOST.
#include <cmath>
#include "alerts/alerts.h"
#include "dataset/dataset.h"
#include "grvb.h"
#include "screen/workspace.h"
#include "seedstock/following.h"
#include "seedstock/picking.h"
#include "tables/lot.h"
#include "tables/variety.h"

namespace {

field at(const char* label) { return labelled(label); }

void show_lot() {
  const int db = current_database();
  const mlDMA lot = at("LOT2").link();
  const seed_goods goods(lot, db);
  for (const char* label : {"DAY", "DOC", "QU", "COST", "WORTH", "KIND"}) {
    occ_put_text(0, at(label), 0, "");
    while (const int last = occ_count_values(0, at(label))) occ_delete_value(0, at(label), last);
  }
  at("STOCK").put(goods ? quantity_in_list(static_cast<double>(stock_of(goods)) / quantity_one, goods.unit())
                        : "");
  at("NOW").put_amount(goods ? std::llround(unit_cost_of(goods) * quantity_one) : 0);
  at("ALL").put_amount(goods ? total(worth_of_stock(goods)) : 0);
  int n = 0;
  for (const lot_line& l : goods ? lines_of_lot(db, lot) : std::vector<lot_line>()) {
    char day[12];
    at("DAY").put(date_day_to_mmddyyyy(l.day, day), ++n);
    at("DOC").put_linked(l.number, l.document, n);
    at("QU").put(l.quantity ? quantity_text(l.quantity) : "", n);
    at("COST").put_amount(l.cost(), n);
    at("WORTH").put_amount(l.worth, n);
    at("KIND").put(std::to_string(l.kind) + "," + std::to_string(l.line), n);
  }
  redisplay();
}

// Nothing: Esc, or an empty answer.
std::optional<amount> ask_cost(amount now) {
  char typed[40], point[40];
  text_copy_max(typed, num_text_scale_down(int64_to_text(now, point, 31), quantity_decimals, 31),
                sizeof typed - 1);
  if (!ask_text(message::proposal_selected, "What does it cost", 0, 0, typed, "0123456789.", 12))
    current_pws()->reqevent = field_event::none;  // Esc was for the question, not for the screen
  if (!*typed) return {};
  return quantity_of(typed);
}
}

// The lot on the screen LOT, from which this one was opened.
int open_lot_costs() {
  PWS* const opener = current_pws()->parent_pws;
  mlDMA variety = 0, lot = 0;
  if (opener && !text_compare_nocase(opener->screen_name, "LOT")) {
    const pws_scope as(opener);
    if (!as.task) return 0;
    variety = get::find_exact(T_ITEM, variety::index::number, at("VARIETY").text());
    index_cursor lots(0, get::index_in(T_LOT, lot::index::number_variety));
    lot = variety ? lots.is(at("CODE").text().c_str()).is(variety).first() : 0;
  }
  if (!lot) return 0;
  at("LOT").put_linked(seed_goods(lot, current_database()).number(), variety);
  at("LOT2").put_link(lot);
  show_lot();
  return 0;
}

// This field asks for a lot, not for a variety: as on its own record, a lot's number alone will do. Other
// fields for seed want a dot before that.
static void take_lot_number() {
  char* const typed = current_pws()->edit_text;
  const std::string number = typed;
  if (get::find_exact(T_ITEM, variety::index::number, number) ||
      !get::find_exact(T_LOT, lot::index::number, number))
    return;
  text_copy_max(typed, ("." + number).c_str(), sizeof current_pws()->edit_text - 1);
}

int cost_lot_field() {
  seed_choice choice{at("LOT").link(), at("LOT2").link()};
  const bool listed = star_typed();
  if (is_abandoned() || (!was_edited() && !listed)) return 0;
  take_lot_number();
  const flag_scope no_adding(current_pws(), flag::no_add_question);
  pick_seed_item({.with_lots = true}, choice);
  // Whoever names a variety alone means one of its lots.
  const seed_goods variety(choice.variety, current_database());
  if (variety && !choice.lot) choice.lot = pick_lot(variety, {}, nullptr);
  if (!choice.lot && (variety || listed)) {
    take_star_back();
    return 0;
  }
  if (choice.lot) at("LOT").put(seed_goods(choice.lot, current_database()).number());
  at("LOT").put_link(choice.variety);
  at("LOT2").put_link(choice.lot);
  current_pws()->lower(flag::changed);
  show_lot();
  return 0;
}

int correct_lot_cost() {
  const mlDMA lot = at("LOT2").link();
  const std::optional<amount> cost = lot ? ask_cost(at("NOW").number()) : std::nullopt;
  if (cost && !*cost)  // for what followed, that would mean that nobody knows
    show_alert(alert::plain,
               "A lot can't be told to cost nothing.\rCorrect the lines that have brought its seed.");
  else if (cost && correct_cost(current_database(), {cost_of::lot, lot, 0, *cost}))
    show_lot();
  return 0;
}

int correct_line_cost() {
  const int line = current_pws()->curline;
  const std::string which = at("KIND").text(line);
  if (which.empty() || !at("DOC").is_current()) {
    show_alert(alert::plain, "Which line shall be corrected? Put the cursor there.");
    return 0;
  }
  const int kind = std::atoi(which.c_str());
  if (kind == cost_of::lot) return correct_lot_cost();
  const std::optional<amount> cost = ask_cost(at("COST").number(line));
  if (!cost) return 0;
  correct_cost(current_database(), {kind, at("DOC").link(line), std::atoi(get::behind(which, ',').c_str()),
                                    *cost, at("LOT2").link()});
  show_lot();
  return 0;
}

// "Sheet P501", a line each.
static std::string names_of(const std::vector<followed_line>& lines, bool closed) {
  constexpr std::size_t most = 8;
  std::vector<std::string> named;
  for (const followed_line& l : lines)
    if (l.is_closed == closed && !std::ranges::count(named, l.line.number)) named.push_back(l.line.number);
  std::string names;
  for (std::size_t n = 0; n < std::min(named.size(), most); ++n) names += "\xFE" + named[n];
  if (named.size() > most) names += "\xFE" + ("and " + std::to_string(named.size() - most)) + " more";
  return names;
}

// What was made or sold of the lot, at a cost that it no longer had.
int correct_what_followed() {
  const int db = current_database();
  const mlDMA lot = at("LOT2").link();
  if (!lot || !may_change_costs()) return 0;
  const std::vector<followed_line> lines = lines_that_follow(db, lot);
  const std::string changed = names_of(lines, false), kept = names_of(lines, true);
  const std::string told = kept.empty() ? "" : "Outside current period, these keep their cost:" + kept;
  if (changed.empty()) {
    correct_followers(db, lot, lines);
    show_lot();
    show_alert(alert::plain,
               told.empty() ? "All that was taken of this lot has cost what it should." : told.c_str());
    return 0;
  }
  const std::string question = "These have cost something else by now:" + changed + "\xFE" +
                               (told.empty() ? told : told + "\xFE") + "Correct them";
  if (!ask_yes_no(message::plain, question.c_str())) return 0;
  if (std::ranges::any_of(lines, [&](const followed_line& l) {
        return !l.is_closed && is_edited_elsewhere(db, l.line.document);
      }))
    return 0;
  if (!correct_followers(db, lot, lines))
    show_alert(alert::plain, "One of them has been changed meanwhile. Nothing was corrected.");
  show_lot();
  return 0;
}

// For print programs, through call_export. The request: its sender, the document, the kind of cost, the line,
// and the cost with 4 decimals.
int FixSeedCost() {
  const std::vector<std::string> part = get::split(current_pws()->request_text, '\xFF');
  if (part.size() < 5) return 0;
  const auto number = [&](int n) { return text_to_int64(part[n].c_str()); };
  return correct_cost(current_database(), {static_cast<int>(number(2)), static_cast<mlDMA>(number(1)),
                                           static_cast<int>(number(3)), number(4)});
}
