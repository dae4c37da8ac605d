// The screens of all master records, and the counting of lots.
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "dataset/dataset.h"
#include "exports.h"
#include "get/common.h"
#include "masters/lot_counts.h"
#include "modules/cards/cards.h"
#include "pws.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "seedstock/recosting.h"
#include "textops/textops.h"

namespace {

// What was counted of a lot, and not posted yet.
bool has_open_count() {
  const int counted = find_label("COUNTED");
  return counted && !text_in(0, counted).empty();
}

bool has_posted_count(card&) {
  if (!has_open_count()) return true;
  refuse_card({0, "Please post this count first, or empty it.", "COUNTED"});
  return false;
}

// What lies there was posted to the account that the item had then; its sales are taken off the new one.
bool keeps_stock_on_its_account(card& now) {
  if (now.kind->table != T_ITEM || !now.address) return true;
  card before = read_card(current_database(), *now.kind, now.address);
  constexpr const char* question =
      "The value of its stock stays on the former account\runtil a journal entry moves it. Change the "
      "account";
  return before["STOCKACCT"] == now["STOCKACCT"] || before["VALUE"].empty() ||
         ask_yes_no(message::caution, question) == 1;
}

std::string cell(card& c, const char* label, std::size_t line) {
  return line < c[label].size() ? c[label][line] : "";
}

// What a line has taken counts for its limit also when it is given to another deduction: below that it would
// take nothing. The new name may only be a better one.
bool may_have_reached_limits(card& before, card& now) {
  const auto in_dollars = [](amount cents) { return get::trimmed(get::pictured("#,###,###^##", cents)); };
  for (std::size_t line = 0; line < before["DEDNAME"].size(); ++line) {
    const std::string name = cell(now, "DEDNAME", line), type = cell(now, "DEDTYPE", line);
    const amount limit = text_to_int64(cell(now, "DEDLIMIT", line).c_str()),
                 taken = text_to_int64(cell(before, "DEDTAKEN", line).c_str());
    const bool is_leave = type == "V" || type == "S";
    if (name.empty() || name == before["DEDNAME"][line] || is_leave || !limit || limit > taken) continue;
    const std::string question = in_dollars(taken) + " were taken on this line before, and count. With " +
                                 in_dollars(limit) + " to come\rthe limit is " + in_dollars(taken + limit) +
                                 ". File anyway";
    if (ask_yes_no(message::caution, question.c_str()) == 1) continue;
    go_to(find_label("DEDLIMIT"), static_cast<int>(line) + 1);
    return false;
  }
  return true;
}

// Nothing under "Free of" stands for all taxes. Of a 401(k), Social Security would go unpaid for months.
bool may_be_free_of_all_taxes(card& before, card& now) {
  const auto is_free = [](card& c, std::size_t line) {
    return cell(c, "DEDTYPE", line) == "B" && cell(c, "DEDFLAGS", line).empty();
  };
  for (std::size_t line = 0; line < now["DEDTYPE"].size(); ++line) {
    if (!is_free(now, line) || is_free(before, line)) continue;
    const std::string name = cell(now, "DEDNAME", line);
    const std::string question = "With nothing under Free of, " + (name.empty() ? "this deduction" : name) +
                                 "\ris free of all taxes, also of Social Security. File anyway";
    if (ask_yes_no(message::caution, question.c_str()) == 1) continue;
    go_to(find_label("DEDFLAGS"), static_cast<int>(line) + 1);
    return false;
  }
  return true;
}

// Whoever wants 25.00 more to be withheld, and forgets the plus, would pay 25.00 and no more.
bool may_be_withheld_always(card& before, card& now) {
  for (const char* label : {"FEDADJ", "STATEADJ", "LOCALADJ"}) {
    const std::string typed = cell(now, label, 0);
    const bool is_amount = !typed.empty() && typed.find_first_not_of("0123456789.") == typed.npos;
    if (!is_amount || typed == cell(before, label, 0)) continue;
    const std::string question = typed + " will always be withheld, whatever the wages are.\rTo withhold " +
                                 typed + " more than usual, type +" + typed + ". File anyway";
    if (ask_yes_no(message::caution, question.c_str()) == 1) continue;
    go_to(find_label(label));
    return false;
  }
  return true;
}

bool is_paid_as_meant(card& now) {
  if (std::string(now.kind->screen) != "EMP") return true;
  card before = read_card(current_database(), *now.kind, now.address);
  return (!now.address || may_have_reached_limits(before, now)) && may_be_free_of_all_taxes(before, now) &&
         may_be_withheld_always(before, now);
}

bool may_file(card& now) {
  return has_posted_count(now) && keeps_stock_on_its_account(now) && is_paid_as_meant(now);
}

int ini() {
  static constexpr card_screen own{.holds_more = has_open_count, .may_file = may_file};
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
  tell_card_state(!posted.more ? "As in the books." : posted.more > 0 ? "Found more:" : "Found less:");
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
