// The screens of all master records, and the counting of lots.
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "dataset/dataset.h"
#include "employees.h"
#include "exports.h"
#include "get/common.h"
#include "grkit/goods.h"
#include "grkit/lot_moves.h"
#include "masters/lot_counts.h"
#include "modules/cards/cards.h"
#include "modules/document/fields.h"
#include "pws.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "seedstock/lot_lines.h"
#include "seedstock/recosting.h"
#include "tables/variety.h"
#include "textops/textops.h"

namespace {

// What was counted of a lot, and not posted yet.
bool has_open_count() {
  const int counted = find_label("COUNTED");
  return counted && !text_in(0, counted).empty();
}

bool has_posted_count() {
  if (!has_open_count()) return true;
  refuse_card({0, "Please post this count first, or empty it.", "COUNTED"});
  return false;
}

// An item, or a lot of seed.
bool keeps_stock_on_its_account(card& now) {
  if ((now.kind->table != T_ITEM && now.kind->table != T_LOT) || !now.address) return true;
  card before = read_card(current_database(), *now.kind, now.address);
  return before["STOCKACCT"] == now["STOCKACCT"] || before["VALUE"].empty() || may_change_stock_account();
}

// The first line of a field that customers, or all names, have.
std::string told(card& c, std::string_view label) {
  if (std::ranges::find(c.kind->fields, label, &master_field::label) == c.kind->fields.end()) return "";
  const card_lines& lines = c[label];
  return lines.empty() ? "" : lines[0];
}

// Sales tax and the weeds that a state forbids go by its two letters: "Minnesota" would be taxed as no place
// at all. Abroad it may be called anything. Records that partners send are taken as they are.
bool has_short_state(card& now) {
  constexpr std::size_t letters = 2;
  const std::string state = told(now, "STATE");
  if (state.empty() || state.size() == letters || !told(now, "COUNTRY").empty()) return true;
  card before = read_card(current_database(), *now.kind, now.address);
  if (state == told(before, "STATE")) return true;
  refuse_card(
      {0, "A state has two letters, such as IA.\rFor an address abroad, enter its country.", "STATE"});
  return false;
}

// Anything in that field frees him of sales tax, so a "No" would do the contrary of what it says.
bool is_exempt_as_told(card& now) {
  const std::string exempt = get::upper(told(now, "EXEMPT"));
  if (exempt != "N" && exempt != "NO" && exempt != "NONE" && exempt != "0") return true;
  refuse_card({0, "Whoever pays sales tax has nothing in the field Exempt as.", "EXEMPT"});
  return false;
}

bool may_file(card& now) {
  return has_short_state(now) && is_exempt_as_told(now) && has_posted_count() &&
         keeps_stock_on_its_account(now) && is_paid_as_meant(now);
}

// A lot without a bushel weight of its own has its variety's.
void filed(mlDMA address) {
  const card_block& m = current_cards();
  if (m.kind->table != T_LOT) return;
  const field weight = labelled("BUSHEL");
  const seed_goods lot(address, current_database());
  const auto or_varietys = [&](const std::string& own) {
    return own.empty() ? lot.variety_text(variety::text::bushel_weight) : own;
  };
  const std::string former = or_varietys(weight.in(m.shown).text());
  if (former != or_varietys(weight.text()) && stock_of(lot) &&
      has_converted_bushels(current_database(), address))
    tell_which_keep_bushels(labelled("CODE").text(), former);
}

int ini() {
  static constexpr card_screen own{.holds_more = has_open_count, .may_file = may_file, .filed = filed};
  return open_cards(own);
}

// Posts what was counted of the lot on the screen.
int count() {
  card_block& m = current_cards();
  const auto typed = [](const char* label) { return text_in(0, find_label(label)); };
  if (!m.complete || is_card_changed()) {
    show_alert(alert::plain, "Please file this lot first.");
    return 0;
  }
  if (!has_open_count()) {
    refuse_card({0, "How much lies there?", "COUNTED"});
    return 0;
  }
  if (!user_has_right(area::inventory, right_to::inventory_changes, may::file)) return 0;
  const bool is_worthless = typed("COST").empty() && num_text_to_long(typed("COUNTED").c_str()) > 0;
  if (is_worthless &&
      ask_yes_no(message::caution, "This lot has no cost yet. Post the count at no value") != 1)
    return 0;
  const std::string day = typed("COUNTDAY");
  const lot_count_result posted =
      count_lot(current_database(),
                {m.address, typed("COUNTPKG"), typed("COUNTAT"), num_text_to_long(typed("COUNTED").c_str()),
                 day.empty() ? today() : static_cast<std::uint16_t>(date_text_to_day(day.c_str())),
                 typed("COUNTUNIT")});
  if (!posted.address) {
    refuse_card(posted);
    return 0;
  }
  show_card(m.address);
  // Whoever has counted bags may well be told of pounds.
  const std::string unit = lot_unit(record_ptr(rcred(current_database(), m.address)).get()),
                    found = "Found " + quantity_text(std::abs(posted.more)) + ' ' + unit +
                            (posted.more > 0 ? " more" : " less");
  tell_card_state(posted.more ? found.c_str() : "As in the books.");
  go_to(find_label("COUNTED"));
  if (posted.found_at_former_cost)
    tell_other_cost(seed_goods(m.address, current_database()).number(), "found at its former cost");
  return 0;
}

constexpr module_export exports[] = {
    {1, "ini", ini},
    {2, "number", cards::number},
    {3, "look_up", cards::look_up_link},
    {4, "list", cards::list},
    {5, "drill", cards::drill_down},
    {6, "next", cards::next},
    {7, "previous", cards::previous},
    {8, "clear", cards::clear},
    {9, "file", cards::file},
    {10, "delet", cards::delet},
    {11, "quit", cards::quit},
    {12, "copy", cards::copy},
    {13, "keep_lines", cards::keep_lines},
    {14, "count", count},
};
constexpr module_label labels[] = {{"CODE"}, {"NAME"}, {"@"}};
constexpr module_table table{"master", exports, std::size(exports), labels, std::size(labels)};

}

extern "C" [[gnu::visibility("default")]] const module_table* module_exports() { return &table; }
