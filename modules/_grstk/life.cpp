/*
 * Runs the screen of a single variety from opening to filing and deleting, and holds the table of
 * names through which the whole module is called. ini hands a set of functions to the cards
 * module, to be used when a card is shown, checked, renumbered, copied or filed; keys and fields
 * come in through the exported names, often as a check of their own before the general function in
 * cards. They share the variety_block, and settings kept for each station hold the places for the
 * lot list and the number series. These places must be loaded before the cards are opened.
 */
#include "alerts/alerts.h"
#include "alerts/choices.h"
#include "bookkit/bookkit.h"
#include "exports.h"
#include "grstk.h"
#include "key_codes.h"
#include "rightskit/rightskit.h"
#include "seedstock/open_lines.h"
#include "seriesdefs/seriesdefs.h"
#include "tables/defaults.h"
#include "tables/jn.h"
#include "tables/lot.h"
#include "tables/seed_invoice.h"
#include "tables/seed_order.h"
#include "tables/seed_purchase.h"
#include "tables/seed_purchase_order.h"
#include "tables/variety.h"
#include "task_blocks.h"

static const global_record& global = *get_global_record();

variety_block& current_variety() { return module_block<variety_block>(M_GRSTK); }

std::array<composite_account, 3> usual_accounts() {
  const record_ptr company(rcone(0, defaults::record));
  std::array<composite_account, 3> usual{};
  int n = 0;
  using accounts = defaults::accounts;
  // In the company's record each account is followed by its centre, hence first + 1. Callers count
  // on the order of the result: inventory, cost, sales.
  for (const int first : {accounts::inventory, accounts::cost_of_sales, accounts::sales}) {
    usual[n].account = occ_value(company.get(), defaults::value::accounts, first);
    usual[n++].centres[0] = occ_value(company.get(), defaults::value::accounts, first + 1);
  }
  return usual;
}

namespace {

constexpr char series_module[] = "inventory", series_key[] = "nm", places_key[] = "LF";

// A new one ------------------------------------------------------------------------------------------------

// Its accounts are the company's until somebody names others.
void put_usual_accounts() {
  const std::array<composite_account, 3> usual = usual_accounts();
  int n = 0;
  // The labels must stand in the order in which usual_accounts gives its three.
  for (const char* label : {"STOCKACCT", "COSTACCT", "SALES"}) labelled(label).put(account_text(usual[n++]));
}

void put_next_number() {
  char number[30] = "";
  // Asks with the same module, key and station as series_filed in filed, or the two would speak of
  // different series.
  get_module_setting(0, series_module, series_key, 0, global.station_code, number, sizeof number - 1);
  labelled("CODE").put(number);
}

// A number that isn't taken is kept, and the answer is false. Otherwise the number goes one step
// on, without a look at whether the next one is free, and the answer tells whether there was a
// next one.
bool take_next_number(card& now) {
  char number[30];
  text_copy_max(number, now.key().c_str(), sizeof number - 1);
  if (!find_master(current_database(), *now.kind, number)) return false;
  const bool has_next = next_number_text(number);
  now["CODE"] = {number};
  return has_next;
}

void shown(mlDMA variety) {
  // Comes first, because show_figures reads the places from this field to narrow the lots.
  labelled("LF").put(current_variety().places);
  show_photos();
  if (variety) {
    show_figures(variety);
    tell_wrong_account();
    return;
  }
  clear_figures();
  put_usual_accounts();
  put_next_number();
}

// A bushel or an acre of seed without its weight counts as a pound: ten bushels of oats would cost as much as
// ten pounds. Work that is done by the acre has none.
bool tells_weight_of_unit(card& now) {
  // The unit need only begin with the letter: BU is refused while BUSHEL is empty, and AC while
  // RATE is, but LB passes. An empty unit passes, too.
  constexpr struct {
    const char *unit, *label, *question;
  } weights[] = {{"B", "BUSHEL", "How much does a bushel of it weigh, such as 60LB?"},
                 {"A", "RATE", "How much of it is sown on an acre, such as 25LB?"},
                 {"H", "RATE", "How much of it is sown on an acre, such as 25LB?"}};
  if (list_shares_item(labelled("CLASSES").text().c_str(), "NSD")) return true;
  for (const auto& w : weights)
    if (!now["UNIT"].empty() && now["UNIT"][0].starts_with(w.unit) && now[w.label].empty()) {
      refuse_card({0, w.question, w.label});
      return false;
    }
  return true;
}

// Another number may be that of a new variety, typed over a stored one by mistake.
bool may_file(card& now) {
  // Only a new variety is held up for its weight. A stored one without it can still be filed.
  if (!current_cards().address && !tells_weight_of_unit(now)) return false;
  if (!keeps_stock_on_its_account(now)) return false;
  const std::uint32_t flags = message::about_record | message::caution |
                              (now.key() == current_cards().number ? message::expected : 0);
  // Asked last, when nothing else can refuse the card, and only if it's a stored one that was
  // changed in a company with this flag. Otherwise it's filed without the question.
  const bool asks =
      current_cards().address && is_card_changed() && global.company_flags & company_bit::ask_before_refiling;
  return !asks || ask_yes_no(flags, "You've altered this record - refile anyway") == 1;
}

// What is sold out of the original's stock isn't sold out of the copy's, and nothing is planned of that yet.
void copied() {
  // Unlike a blank card, a copy keeps the accounts it has; only the figures, these fields and the
  // number are new.
  clear_figures();
  for (const char* label : {"SUBST", "PLANYEAR", "PLAN1", "PLAN2", "PLAN3"})
    put_lines(0, labelled(label), {});
  put_next_number();
}

// Lots that are used up ------------------------------------------------------------------------------------

// Nothing lies there, and nobody has ordered of it or waits for it to come.
bool is_used_up(const seed_goods& lot) {
  // Stock below zero isn't nothing, so such a lot doesn't count as used up.
  return lot.is_lot() && !fixed_int(lot.record(), lot::fixed::stock) && !is_on_order(lot);
}

// Gives addresses only. make_dormant reads each lot again, since time may pass while the question
// is on the screen.
std::vector<mlDMA> empty_lots(mlDMA address) {
  std::vector<mlDMA> empty;
  const record_ptr r(address ? rcred(current_database(), address) : nullptr);
  const int lots = occ_count_values(r.get(), variety::value::lots);
  for (int n = 1; n <= lots; ++n)
    if (const mlDMA lot = occ_value(r.get(), variety::value::lots, n); is_used_up({lot, current_database()}))
      empty.push_back(lot);
  return empty;
}

// Whoever has ordered or filled one of them meanwhile keeps it.
void make_dormant(const std::vector<mlDMA>& lots) {
  const master_kind& kind = *master_kind_of(T_LOT);
  const int db = current_database();
  for (const mlDMA lot : lots) {
    // file_card gets the card as it was read beside the changed one, so this must stay untouched.
    const card before = read_card(db, kind, lot);
    card now = before;
    now["DORMANT"] = {"Y"};
    if (is_used_up({lot, db})) file_card(db, before, now);
  }
}

void filed(mlDMA variety) {
  tell_what_lots_keep(variety);
  constexpr std::size_t most = 10;
  series_filed(0, series_module, series_key, 0, global.station_code, labelled("CODE").text().c_str());
  const std::vector<mlDMA> empty = empty_lots(variety);
  // Ten empty lots are let pass, eleven lead to the question. A yes is for all of them, not just
  // for those beyond ten.
  if (empty.size() > most && ask_yes_no(message::caution,
                                        "There are more than 10 empty lots in this variety.\xFE"
                                        "Do you want to flag them as dormant") == 1)
    make_dormant(empty);
}

// The screen -----------------------------------------------------------------------------------------------

int ini() {
  // Static, so that the table outlives this call: its functions are needed for as long as the
  // screen is used.
  static constexpr card_screen own{.shown = shown,
                                   .fits = fits_search,
                                   .pick = pick_by_search,
                                   .may_file = may_file,
                                   .renumber = take_next_number,
                                   .filed = filed,
                                   .copied = copied};
  variety_block& v = current_variety();
  // Before open_cards, since shown puts these places into their field.
  get_module_setting(0, series_module, places_key, 0, global.station_code, v.places, sizeof v.places - 1);
  begin_search();
  return open_cards(own);
}

// Of the screens that change many.
int ini_list() { return user_has_right(area::inventory, right_to::items, may::edit) ? 0 : popscreen(); }

int clear() {
  // A blank card begins without a search, so what was looked for is dropped as well.
  forget_search();
  return cards::clear();
}

// Whoever types VARIETY.LOT, as everywhere else, would describe a new variety before he is refused.
int number() {
  // OATS.12 is turned away and the field gets back the number of the current card. OATS.* is a
  // pattern and goes on to cards::number, as does whatever stands there when the user files or
  // leaves.
  const std::string typed = current_pws()->edit_text;
  if (!user_goes_on() || typed.find('.') == typed.npos || typed.find_first_of("*?") != typed.npos)
    return cards::number();
  show_alert(alert::plain, decimal_in_number);
  labelled("CODE").put(current_cards().number);
  labelled("CODE").go();
  return 0;
}

// F11 files and stays, Alt+F10 files and copies.
int savefile() {
  // The codes of Alt with a function key follow each other, so F10 is nine past F1.
  constexpr int copy = key::alt_f1 + 9, stay = key::f11;
  const int pressed = current_pws()->last_key;
  const bool copies =
      pressed == copy && ask_yes_no(message::caution | message::expected, "Copy this record") == 1;
  // A no to the question about copying doesn't stop the filing: the card is filed, and a blank one
  // follows.
  file_card_on_screen(copies            ? after_filing::copy
                      : pressed == stay ? after_filing::same
                                        : after_filing::blank);
  return 0;
}

// Whatever its documents' state is: each kind has an index of its lines by variety.
bool is_in_documents(mlDMA variety) {
  // A further kind of document with varieties on its lines belongs in this list, or delet wouldn't
  // notice that it uses one.
  constexpr std::pair<table_slot, int> lines[] = {{T_BQ, seed_purchase_order::index::variety},
                                                  {T_VB, seed_purchase::index::variety},
                                                  {T_SEED_ORDER, seed_order::index::variety},
                                                  {T_SEED_INVOICE, seed_invoice::index::variety},
                                                  {T_JN, jn::index::item}};
  const int db = current_database();
  return std::ranges::any_of(lines, [&](const auto& l) {
    // A table without this index is passed over. The first line found settles it, so nothing is
    // counted.
    const index_handle by_variety = global.tables[l.first][db].index[l.second];
    return by_variety && index_cursor(db, by_variety).is(variety).first();
  });
}

// Only what nobody has ever used.
int delet() {
  const card_block& m = current_cards();
  const record_ptr r(m.address ? rcred(current_database(), m.address) : nullptr);
  if (!r) return 0;
  // These are the lots that the variety's own record names. Dormant ones are looked for in the
  // index of the lots, so both must be asked before anything is deleted.
  const bool has_lots = occ_value(r.get(), variety::value::lots, 1);
  const index_handle by_variety = global.tables[T_LOT][current_database()].index[lot::index::variety];
  if (has_lots)
    show_alert(alert::plain, "Variety has lots and can't be deleted.");
  else if (by_variety && index_cursor(current_database(), by_variety).is(m.address).first())
    show_alert(alert::plain, "Variety has dormant lots and can't be deleted.");
  else if (is_in_documents(m.address))
    show_alert(alert::plain,
               "This variety has been used and can't be deleted.\rRemove it from all documents before "
               "deleting.");
  else
    return cards::delet();
  return 0;
}

// Another screen, perhaps that of a lot, has ended.
int refresh() {
  // Only the figures are worked out again. The card isn't read anew, so changes that aren't filed
  // yet stay on the screen.
  if (current_cards().address) show_figures(current_cards().address);
  return 0;
}

// The lots of some places only.
int relist() {
  // The places are kept twice: in the block, for the cards shown next, and as a setting of the
  // station, which ini reads when the screen is opened again. With a stored variety on the screen,
  // its lots are listed anew at once.
  variety_block& v = current_variety();
  text_copy_max(v.places, labelled("LF").text().c_str(), sizeof v.places - 1);
  put_module_setting(0, series_module, places_key, 0, global.station_code, v.places);
  return refresh();
}

// Where a variety needs nothing of its own, the name leads straight into cards. Where it does, as
// with number, clear and delet, the function here does its part and then calls the one in cards.
// Two names may share a function, as list and group do.
constexpr module_export exports[] = {
    {1, "ini", ini},
    {2, "number", number},
    {3, "look_up", cards::look_up_link},
    {4, "list", cards::list},
    {5, "drill", cards::drill_down},
    {6, "next", cards::next},
    {7, "previous", cards::previous},
    {8, "group", cards::list},
    {9, "setkey", set_search_key},
    {10, "view", show_search},
    {11, "clear", clear},
    {12, "file", cards::file},
    {13, "savefile", savefile},
    {14, "delet", delet},
    {15, "quit", cards::quit},
    {16, "relist", relist},
    {17, "CopyDiscounts", CopyDiscounts},
    {18, "GetUoM", GetUoM},
    {19, "price_pc", price_pc},
    {20, "SelectPrices", SelectPrices},
    {21, "RecalcPrices", RecalcPrices},
    {22, "SortPrices", SortPrices},
    {23, "FilePrices", FilePrices},
    {24, "ChangedPrices", ChangedPrices},
    {25, "ExitPrices", ExitPrices},
    {26, "ini_list", ini_list},
    {27, "SelectVarieties", SelectVarieties},
    {28, "SortVarieties", SortVarieties},
    {29, "inventory", inventory},
    {30, "FileStructure", FileStructure},
    {31, "FillPlanned", FillPlanned},
    {32, "FollowPlanned", FollowPlanned},
    {33, "PlannedChanged", PlannedChanged},
    {34, "SortLines", SortLines},
    {35, "FilePlanned", FilePlanned},
    {36, "ImportVariety", ImportVariety},
    {37, "SedPurgeInv", SedPurgeInv},
    {38, "photo", photo},
    {39, "big_photo", big_photo},
    {40, "get_photo", get_photo},
    {41, "inv_hotprint", inv_hotprint},
    {42, "answer", answer},
    {43, "ExpandComments", ExpandComments},
    {44, "ShrinkComments", ShrinkComments},
    {45, "desc", desc},
    {46, "refresh", refresh},
    {47, "account", account},
    {48, "status", status},
    {49, "AllocationYear", AllocationYear},
};
// BS and RP are also the labels by which put_bookings finds the first of its five columns.
constexpr module_label labels[] = {{"CODE"}, {"@"}, {"BS", 4, true}, {"RP", 4, true}};
// The sizes are taken from the arrays, so a new entry above needs no change here.
constexpr module_table table{"_grstk", exports, std::size(exports), labels, std::size(labels)};

}

// C linkage keeps the name as it's written, and the attribute lets it be found from outside the
// library. The table is static, so the pointer holds as long as the module stays loaded.
extern "C" [[gnu::visibility("default")]] const module_table* module_exports() { return &table; }
