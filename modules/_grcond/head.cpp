// The fields of the head: what is done to the seed, for whom, when and how long.
#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "bookkit/bookkit.h"
#include "grcond.h"
#include "modules/document/typed.h"
#include "screen/screen.h"
#include "tables/jn.h"
#include "tables/name.h"
#include "tables/screen.h"
#include "tables/seed_order.h"
#include "tables/variety.h"

namespace {

// What the sheet's description says when nobody has typed one, in this order.
constexpr std::pair<const char*, const char*> process_types[] = {{"0", "Blend"},
                                                                 {"1", "Clean"},
                                                                 {"2", "Coat"},
                                                                 {"3", "Cut"},
                                                                 {"4", "Density grade"},
                                                                 {"5", "Dump"},
                                                                 {"6", "Receive"},
                                                                 {"7", "Relocate"},
                                                                 {"8", "Repack"},
                                                                 {"9", "Sample"},
                                                                 {"A", "Size"},
                                                                 {"C", "Return product"},
                                                                 {"D", "Re-clean"},
                                                                 {"E", "Adjust quantity"},
                                                                 {"F", "Market cost adjustment"},
                                                                 {"G", "Indirt/In process"},
                                                                 {"H", "Condition"},
                                                                 {"I", "Treat"},
                                                                 {"V", "Other adjustment"},
                                                                 {"LBL", "Label"},
                                                                 {"X", "Cross"},
                                                                 {"PD", "Product Development"},
                                                                 {"SHP", "Shipping Order"},
                                                                 {"PRI", "Priming"},
                                                                 {"OUT", "Outbound"}};

// What else may stand among the codes: how costs are spread, and under which part of the cost they count.
constexpr char further_codes[] = "B,K,S,T,U,Z,MCA,CMP,ORG,L,M,N,O,P,Q,R,ROY,TST,PKG,HND";

// An empty code counts as known, so an empty field or a doubled comma brings no message.
bool is_known(const std::string& code) {
  return code.empty() || list_shares_item(further_codes, code.c_str()) ||
         std::ranges::any_of(process_types, [&code](const auto& type) { return type.first == code; });
}

// The words follow the order of the table and not that of the typing: "2,1" gives "Clean,Coat".
// The further codes have no words, so "K" alone gives an empty text, which follow_types takes as a
// sign that the codes tell nothing about the work.
std::string described(const sheet_block& m) {
  std::string all;
  for (const auto& [code, words] : process_types)
    if (has_type(m, code)) all += (all.empty() ? "" : ",") + std::string(words);
  return all;
}

// It reads what stood in the field being left, so it makes sense only while that field's own
// function runs. One shared code is enough: had("1,2") is true for a former "2,K".
bool had(const char* codes) { return list_shares_item(current_pws()->before_text, codes) != 0; }

// A market adjustment changes what a lot is worth, and no quantity. Of its three codes the clerk may take one
// away; a single one is typed anew. A cost made up like that of the FROM lines is spread.
std::string completed(std::string types) {
  // With nothing there before, a typed "F" is a single one and brings MCA and S. When "MCA,F,S" is
  // cut to "MCA,F", two are left and S stood there before, so it stays away. Cut down to "F"
  // alone, it counts as typed anew and the other two come back.
  constexpr const char* adjusting[] = {"MCA", "F", "S"};
  const auto holds = [&types](const char* code) { return list_shares_item(types.c_str(), code) != 0; };
  // S is left out of this test on purpose of the rule: by itself it brings neither MCA nor F.
  const bool adjusts = holds("MCA,F"), is_made_of = holds("Z");
  const bool is_anew = std::ranges::count_if(adjusting, holds) == 1;
  if (adjusts)
    for (const char* code : adjusting)
      if (is_anew || !had(code)) types = add_codes(types, code);
  return is_made_of ? add_codes(types, "K") : types;
}

// One firm's list of kinds has some for organic seed only, which end with [ORG].
bool is_offered(const sheet_block& m, const std::string& kind) {
  // Kinds of a single character are offered for any seed, and those beginning with a semicolon are
  // added for organic seed whether marked or not. For the others the mark and the code ORG must
  // agree, so organic seed is not offered the unmarked ones.
  const bool always = kind.size() == 1 || (has_type(m, "ORG") && kind.starts_with(';'));
  return always || get::holds(kind, "[ORG]") == has_type(m, "ORG");
}

}

// The list depends on the code ORG, so it is built again whenever the codes change, and not just
// when the screen starts.
void offer_kinds(const sheet_block& m) {
  const field at = labelled("TY");
  if (!at) return;
  const bool is_told_apart = is_firm("MIRVAL");
  std::string list;
  // The kinds come as one text with the character FE between them, and the list goes back to the
  // field in the same form.
  for (const std::string& kind : get::split(m.kinds, '\xFE')) {
    if (kind.empty() || (is_told_apart && !is_offered(m, kind))) continue;
    // The mark is sought in capitals but cut from the kind as written: "Bulk[ORG]" is offered as
    // "Bulk". Where nothing is told apart, npos makes substr keep the whole kind.
    const std::size_t mark = is_told_apart ? get::upper(kind).find("[ORG]") : kind.npos;
    list += (list.empty() ? "" : "\xFE") + kind.substr(0, mark);
  }
  redefine(at, screen::text::default_text, list);
}

// Code 6 comes to the others when the sheet is filed, and its description stays.
static bool is_described_as_usual(const sheet_block& m) {
  // The codes are judged as they stand in the field, so the field is changed for the second test
  // and must be put back before returning. For "1,6" the usual words are "Clean,Receive"; a
  // description of "Clean" fails the first test, passes without the 6, and so still counts as
  // usual.
  const std::string types = m.at.types.text(), description = m.at.description.text();
  if (description == described(m)) return true;
  m.at.types.put(without_codes(types, "6"));
  const bool was_usual = description == described(m);
  m.at.types.put(types);
  return was_usual;
}

// Takes code 6 away again when no contract is left, but only if the description shows that the
// remaining codes were there without it.
void forget_receiving(const sheet_block& m) {
  const std::string types = m.at.types.text(), others = without_codes(types, "6"),
                    description = m.at.description.text();
  // Counts down to the last line that is linked to a contract; zero means that none is. Lines with
  // mere text do not count.
  int contracts = m.at.contract.lines();
  while (contracts && !m.at.contract.link(contracts)) --contracts;
  // A 6 standing alone is kept, since the sheet would have no code left. So is one that the
  // description names: "1,6" with "Clean,Receive" stays, while "1,6" with "Clean" becomes "1".
  if (contracts || others.empty() || description == described(m)) return;
  m.at.types.put(others);
  // The words fit the codes neither with the 6 nor without it, so nothing tells that it was added
  // later, and it stays.
  if (description != described(m)) m.at.types.put(types);
}

// What the codes that stood there have brought: it is that of the new ones now.
static void follow_types(sheet_block& m) {
  // The field holds the new codes already. What was usual can be judged only under the old ones,
  // so they are put back for a while, everything is noted, and then the new ones return. A
  // question about the old state asked after that would get the answer for the new.
  const std::string now = m.at.types.text(), before = current_pws()->before_text;
  m.at.types.put(before);
  // Only codes that have a description are remembered. When the field is emptied or holds just "K"
  // for a moment, the earlier codes remain the ones by which proposed lines are recognised.
  if (!described(m).empty()) text_copy_max(m.proposing_types, before.c_str(), sizeof m.proposing_types - 1);
  // Emptied here, it is filled by types_field with the words for the new codes. A description that
  // the clerk has worded stays.
  if (is_described_as_usual(m)) m.at.description.put("");
  // Lines are compared with what the remembered codes propose, which may be older than those that
  // stood in the field just now.
  m.at.types.put(m.proposing_types);
  const proposed_lines proposed = lines_as_proposed(m);
  m.at.types.put(before);
  const std::vector<booked_line> usual = booked_as_usual(m), classed = classed_as_usual(m);
  // The lines over which costs were spread can be found only while K still stands there.
  const bool loses_k = has_type(m, "K") && !list_shares_item(now.c_str(), "K");
  const std::vector<int> spread = loses_k ? spread_lines(m) : std::vector<int>{};
  // True when F comes as well as when it goes, since either way the proposed costs are different
  // ones.
  const bool tells_other_costs = has_type(m, "F") != (list_shares_item(now.c_str(), "F") != 0);
  std::vector<int> priced = tells_other_costs ? lines_at_proposed_cost(m) : std::vector<int>{};
  // From here on the new codes hold, and what was noted above is applied under them.
  m.at.types.put(now);
  book_as_usual(m, usual);
  class_as_usual(m, classed);
  if (m.screen->mode == processing && !described(m).empty()) propose_anew(m, proposed);  // not after a slip
  if (m.screen->mode == processing) take_spread_back(m, spread);
  // Only when 7 is new: otherwise each later change of the codes would pass the typed costs on
  // again.
  if (m.screen->mode == processing && has_type(m, "7") && !had("7")) pass_typed_costs_on(m);
  if (!tells_other_costs) return;
  // Lines that have lost their spread costs need a proposed one too, along with those that still
  // had the old proposal.
  priced.insert(priced.end(), spread.begin(), spread.end());
  propose_costs(m, priced);
  write_all_down(m);
}

// "17" for "1,7" would clean nothing, and charge nobody for it.
static void tell_unknown_code(const sheet_block& m) {
  // Just the first unknown code is told, and it stays in the field. One that stood there before is
  // passed over, so an old sheet does not complain at each change.
  for (const std::string& code : get::split(m.at.types.text(), ','))
    if (!is_known(get::trimmed(code)) && !had(code.c_str())) {
      show_alert(alert::plain, with_backslashes("There is no process " + get::trimmed(code)).c_str());
      return;
    }
}

// K among the classes of a line spreads costs over it, too.
static void follow_class(sheet_block& m, int line) {
  // The former class stands in the line only as long as this lambda runs, so the list tells which
  // lines had a share before the change.
  const std::vector<int> spread = [&] {
    const former_text before(m.to.classes, line);
    return spread_lines(m);
  }();
  if (m.to.classes.empty(line)) propose_class(m, m.to, line);
  // A line that had a share gives it up before costs are spread anew; otherwise it could keep it
  // although its class no longer asks for it.
  if (std::ranges::count(spread, line)) take_spread_back(m, {line});
  spread_costs(m);
}

// Serves the codes of the sheet and the classes of the lines alike; the current field decides
// which.
int types_field() {
  sheet_block& m = current_sheet();
  if (!m.screen || is_abandoned() || !was_edited() || !may_change(m)) return 0;
  if (!m.at.types.is_current()) {
    follow_class(m, current_pws()->curline);
    return 0;
  }
  // Left before anything follows the codes, so lines, costs and description remain as they were
  // while the cursor goes back to the field.
  if ((has_type(m, "0") && !is_firm("DALVERSTONE")) || has_type(m, "B")) {
    show_alert(alert::plain, "Process can't be used for blends or mixes.\rUse Blend Sheet instead.");
    m.at.types.go();
    return 0;
  }
  const std::string types = completed(m.at.types.text());
  // The completed codes must be in the field before follow_types, which reads the new ones from
  // there and the old ones from before_text.
  m.at.types.put(m.screen->mode == receiving ? with_own_types(m, types) : types);
  follow_types(m);
  // Empty either because the clerk left it so or because follow_types has just removed the usual
  // words.
  if (m.at.description.empty()) m.at.description.put(described(m));
  // Letter 3 is the one whose removal status_field takes for finishing. A stored sheet keeps its
  // letters as they are.
  if (is_firm("KESTOVARN") && !m.stored_loaded && has_type(m, "2,8,I"))
    m.at.flags.put(add_codes(m.at.flags.text(), "3"));
  offer_kinds(m);
  if (has_type(m, "K") && !had("K")) spread_costs(m);
  follow_charges(m);
  charge_field();
  // Comes last, since an unknown code is only told and stops nothing.
  tell_unknown_code(m);
  return 0;
}

// Numbers --------------------------------------------------------------------------------------------------

static bool is_another_entry(const sheet_block& m, const std::string& typed) {
  // A number of the general journal may not be given to a sheet, unless it is the entry of the
  // very sheet being worked on.
  const mlDMA found = get::find_exact(T_JN, jn::index::number, typed);
  if (!found || (m.working_record && found == occ_value(m.working_record, process::value::entry, 1)))
    return false;
  const record_ptr entry = read_of(m.database, T_JN, found);
  const bool is_change = fixed_int(entry.get(), jn::fixed::flags) & jn::flags::inventory_change;
  show_alert(alert::refusal, !entry      ? "Error reading general journal record"
                             : is_change ? "Use the inventory transfer screen to view  this record"
                                         : "Use the general journal screen to view  this record");
  // The field is emptied and entered again; true tells number_field to go no further, so the
  // number is not looked up as a sheet.
  m.at.number.put("");
  m.at.number.go();
  return true;
}

int number_field() {
  sheet_block& m = current_sheet();
  if (!m.screen || is_abandoned()) return 0;
  // A star asks for a list: for a receiver that of its contract, otherwise that of the documents.
  // It is taken out of the field first.
  if (star_typed()) {
    take_star_back();
    if (m.screen->mode == receiving)
      continue_receiver(m, pick_receiver(m, m.at.contract.link(), true));
    else
      browse_documents(m, browse::list);
    return 0;
  }
  const std::string typed = get::trimmed(current_pws()->edit_text);
  // Sheets come before journal entries: a number that a sheet has is not sought in the journal at
  // all.
  const bool is_sheet = get::find_exact(T_PROCESS, process::index::number, typed);
  if (was_edited() && !typed.empty() && !is_sheet && is_another_entry(m, typed)) return 0;
  number_entered(m);
  return 0;
}

int name_field() {
  sheet_block& m = current_sheet();
  const field current{current_pws()->curprompt};
  const int line = current_pws()->curline;
  if (!m.screen || is_abandoned() || (!was_edited() && !star_typed()) || !may_change(m)) return 0;
  const bool listed = star_typed();
  // The old name is put back, because the first line alone may be changed here on a receiver.
  if (m.screen->mode == receiving && current == m.at.name && line > 1) {  // no receiver keeps them
    current.put(current_pws()->before_text, line);
    show_alert(alert::refusal, "Further growers and their shares come from the contract");
    return 0;
  }
  const std::string typed = current.text(line);
  const mlDMA found = getnam(look_up::empty_ok, 0);
  // The star was typed but nobody was picked, so the field is as before and nothing else may
  // follow.
  if (!found && listed) {
    take_star_back(m);
    return 0;
  }
  // Asked before the name changes and handed to move_screenings afterwards; order_field keeps the
  // same order.
  const int screenings = screenings_charge(m);
  put_name(current, found, line);
  if (current == m.at.name) renew_growers(m, found);
  // The text is kept with a link of zero, so code that asks for the link finds nobody, and
  // take_order may still replace it.
  if (!typed.empty() && !found && current == m.at.name && line == 1)
    current.put_linked(typed, 0);  // stays to be put right
  move_screenings(m, screenings);
  if (current == m.at.name)
    m.at.address.put(address_line(read_of(m.database, T_NAME, m.at.name.link()).get()));
  return 0;
}

// One that the clerk has emptied is the usual again.
int account_field() {
  sheet_block& m = current_sheet();
  const field at{current_pws()->curprompt};
  const int line = current_pws()->curline;
  take_account(m);
  if (!m.screen || !goes_on_edited()) return 0;
  // Only a line with an item gets its usual account; without one the emptied field stays empty.
  if (at.empty(line)) {
    for (const sheet_fields* side : {&m.from, &m.to})
      if ((at == side->account || at == side->offset) && side->item.link(line))
        at.put_account(usual_account(m, *side, at, line), line);
    if (at == m.charge.account) put_account_of_charge(m, line);
    put_charge_accounts(m);
  }
  if (m.screen->mode == receiving && (at == m.to.account || at == m.to.offset)) correct_repeated(m, at, line);
  return 0;
}

// What is lost in cleaning, or what is left -----------------------------------------------------------------

void show_percentage(const sheet_block& m) {
  // The two fields get opposite signs, so that one of them is seen at a time, as the flag tells.
  if (!m.at.clean_out) return;
  const bool is_lost = letters_of(m) & process::flags::by_clean_out;
  vanish(m.at.clean_out, is_lost ? -1 : 1);
  vanish(m.at.yield, is_lost ? 1 : -1);
}

// Called when the flag has already turned. The figure moves over unchanged, so 8 left becomes 8
// lost. One that already stands in the field now in use is kept, and the other is emptied.
static void exchange_percentage(const sheet_block& m) {
  const bool is_lost = letters_of(m) & process::flags::by_clean_out;
  const field from = is_lost ? m.at.yield : m.at.clean_out, to = is_lost ? m.at.clean_out : m.at.yield;
  if (to.empty()) to.put(from.text());
  from.put("");
  show_percentage(m);
  redisplay();
}

int flag_field() {
  sheet_block& m = current_sheet();
  if (!m.screen || is_abandoned() || !was_edited() || !may_change(m) || !m.at.clean_out) return 0;
  const bool is_lost = letters_of(m) & process::flags::by_clean_out;
  // The letter F is as it was before, so some other letter was changed and the percentage stays
  // where it is.
  if (is_lost == had("F")) return 0;
  exchange_percentage(m);
  clean_loads(m);
  return 0;
}

// Safflower is paid by what cleaning takes. A percentage that stands there already keeps its meaning.
void count_safflower_by_loss(const sheet_block& m, const seed_goods& goods) {
  if (!m.at.clean_out || letters_of(m) & process::flags::by_clean_out ||
      !get::holds(goods.variety_text(variety::text::specie), "SAFFLOWER"))
    return;
  constexpr amount all = 1000000;
  // What is left is turned into what is lost while the flag still has its old meaning: 925000 of
  // 1000000 left gives 75000 lost. As the field is then filled, exchange_percentage keeps this
  // figure and just empties the other.
  if (m.at.clean_out.empty() && !m.at.yield.empty()) m.at.clean_out.put_number(all - m.at.yield.number());
  // The letter must stand there before the exchange, which reads the direction from it.
  m.at.flags.put(add_codes(m.at.flags.text(), "F"));
  exchange_percentage(m);
}

// Work ------------------------------------------------------------------------------------------------------

void renew_times(const sheet_block& m) {
  // Only the first line of what is made counts. With no hours or nothing made the rate is 0, which
  // also avoids dividing by zero; 3000 made in 2 hours gives 1500 an hour.
  const amount hours = renew_hours(m.work), made = m.to.quantity.quantity(1);
  m.work.per_hour.put_amount(hours && made ? rounded_product(made, money_one, hours) : 0);
}

int time_field() {
  sheet_block& m = current_sheet();
  if (m.screen && takes_time(m)) renew_times(m);
  return 0;
}

int turn_page() { return turn_sheet_page(4); }

// An unfinished sheet that is finished now.
int status_field() {
  sheet_block& m = current_sheet();
  // Both are needed: letter 3 stood there before, and the sheet no longer counts as unfinished.
  // Changing another letter of a finished sheet must not take the seed again.
  if (m.screen && was_edited() && had("3") && !(letters_of(m) & process::flags::unfinished)) {
    date_as_finished(m, m.at.date, m.at.finished);
    take_from_where_it_lies(m, m.from);
    follow_place_of_seed(m);
    // Spread after the seed has been taken and its place followed, so that the shares rest on the
    // lines as they are now.
    spread_costs(m);
  }
  // The same field holds the letter F, so a change of it is followed here too.
  return flag_field();
}

// The order that stood there was the wrong one: what it has brought goes.
static void forget_order(const sheet_block& m, const record_buffer* former) {
  if (!former) return;
  const bool is_its_day = m.at.ship_date.day() == day_in(former, seed_order::fixed::ship_date_first);
  // A day the clerk has typed stays, even if it happens to be that of the order.
  if (is_its_day && !is_typed(m.at.ship_date)) m.at.ship_date.put("");
  // Names go only if they are those the former order had; one chosen otherwise is left alone.
  if (is_brought(m.at.grower, occ_value(former, seed_order::value::ship_to, 1))) m.at.grower.clear();
  if (is_brought(m.at.name, occ_value(former, seed_order::value::customer, 1))) m.at.name.clear();
}

// What nobody has told otherwise.
static void take_order(const sheet_block& m, const record_buffer* order) {
  if (m.at.ship_date.empty()) m.at.ship_date.put_day(day_in(order, seed_order::fixed::ship_date_first));
  if (m.at.grower.empty()) put_name(m.at.grower, occ_value(order, seed_order::value::ship_to, 1));
  // Asks for the link and not for the text, so a name that was typed but not found gives way to
  // the customer of the order.
  if (!m.at.name.link()) put_name(m.at.name, occ_value(order, seed_order::value::customer, 1));
}

int order_field() {
  sheet_block& m = current_sheet();
  if (!m.screen || is_abandoned() || !was_edited() || !may_change(m)) return 0;
  record_ptr former;
  // Both stay empty when there was no order and there is none now. An order that is merely removed
  // still gives the former one, whose traces must go.
  const record_ptr order = take_sales_order(m, m.at.order, former);
  if (!order && !former) return 0;
  const int screenings = screenings_charge(m);
  // The old order has to go first: take_order fills only what is empty, and would otherwise leave
  // the names of the former one.
  forget_order(m, former.get());
  if (order) take_order(m, order.get());
  move_screenings(m, screenings);
  m.at.address.put(address_line(read_of(m.database, T_NAME, m.at.name.link()).get()));
  return 0;
}
