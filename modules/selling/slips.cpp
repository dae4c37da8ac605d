// A clerk mistypes an item, a quantity or a price code and puts it right: the line costs again what was
// agreed on.
//
// Before one is typed over, a note of the line is taken; afterwards the line is held against it. What is
// typed into a line that has gone wrong is agreed on, too, and takes the note's place.
#include "accounts.h"
#include "modules/document/line_figures.h"
#include "orders.h"
#include "selling.h"
#include "tables/inventory.h"

// The line's mark is the value of its description, which no record keeps: so its note goes with it wherever
// other lines are inserted, copied or deleted.
static agreed_line& new_note(sale_block& m, const agreed_line note, int line) {
  const int mark = ++m.lines_marked;
  m.at.description.put_link(mark, line);
  agreed_line& own = m.typed_over.of(mark) = note;
  own.line = mark;
  return own;
}

// Null: there is none. A copied line has that of the first one, and gets its own here.
static agreed_line* note_of(sale_block& m, int line) {
  const field marks = m.at.description;
  const int mark = static_cast<int>(marks.link(line));
  agreed_line& note = m.typed_over.of(mark);
  if (!mark || note.line != mark) return nullptr;
  return shares_mark(m, marks, line) ? &new_note(m, note, line) : &note;
}

bool shares_mark(const document_block& b, field marks, int line) {
  const mlDMA mark = marks.link(line);
  for (int n = last_line(b); mark && n > 0; --n)
    if (n != line && marks.link(n) == mark) return true;
  return false;
}

static bool has_typed_total(const sale_block& m, int line) {
  return m.at.line_amount.number(line) != amount_by_price(m, line);
}

// The total that was typed for another quantity is still to come back.
static bool awaits_quantity(const sale_block& m, const agreed_line& note, int line) {
  return note.total && note.charged != charged_quantity(m, line) &&
         note.total_since == m.at.line_amount.number(line);
}

static bool has_code_of(const sale_block& m, const agreed_line& note, int line) {
  return m.at.price_code.text(line) == note.code;
}

static bool awaits_code(const sale_block& m, const agreed_line& note, int line) {
  return note.item == m.at.item.link(line) && !has_code_of(m, note, line) && !has_typed_price(m, line);
}

// Where the line has its price: a component that is added up to its kit's has a column of its own, and one
// that the kit's price includes has none.
static field price_column(const sale_block& m, int line) {
  const kit_role role = role_of(m, line);
  if (role == kit_role::included || role == kit_role::unpriced) return {};
  return role == kit_role::rolled_up ? m.at.component_price : m.at.price;
}

static bool is_sum_of_components(const sale_block& m, int line) {
  return role_of(m, line) == kit_role::kit && role_of(m, line + 1) == kit_role::rolled_up &&
         !has_typed_price(m, line) && is_rolled_up(m, line);
}

// A clerk's, or an order's, in the place of what the item is called. "": there are none.
static std::string own_words(const sale_block& m, int line) {
  const std::string words = m.at.description.text(line);
  return words == usual_description(m, get::read(T_ITEM, m.at.item.link(line)), line) ? "" : words;
}

static void note_accounts_and_words(sale_block& m, agreed_line& note, int line) {
  note.named_for = m.at.item.link(line);
  std::ranges::fill(note.accounts, typed_account{});
  std::ranges::copy(typed_accounts_on(m, line), note.accounts);
  text_copy_max(note.words, own_words(m, line).c_str(), longest_description);
}

// What was typed while the wrong item stood there holds.
static void put_accounts_and_words(sale_block& m, int line) {
  const agreed_line* const note = note_of(m, line);
  if (!note || note->named_for != m.at.item.link(line)) return;
  for (typed_account typed : note->accounts) {
    typed.line = line;
    if (typed.column && !is_typed(typed.column, line)) put_typed_account(m, typed);
  }
  if (*note->words && !is_typed(m.at.description, line)) m.at.description.put(note->words, line);
}

// The typed price has only gone with the line to a wrong item.
static bool stands_as_noted(const sale_block& m, const agreed_line& note, int line) {
  return note.item && price_column(m, line).number(line) == note.price &&
         (!has_typed_total(m, line) || m.at.line_amount.number(line) == note.total);
}

void note_agreed(sale_block& m, int line) {
  const sale_fields& at = m.at;
  const mlDMA item = at.item.link(line);
  agreed_line* note = note_of(m, line);
  if (!item && note && note->first) return;  // the right one is still to be typed
  const bool is_mistyped = note && item != note->item && item == note->since;
  if (is_mistyped && (!has_typed_price(m, line) || stands_as_noted(m, *note, line))) return;
  if (!note) note = &new_note(m, {}, line);
  if (!note->first) note->first = item;
  if (!is_mistyped) note_accounts_and_words(m, *note, line);
  const field prices = price_column(m, line);
  if (prices.empty(line)) {
    if (note->item == item) note->item = 0;
    return;
  }
  if (note->item != item || !awaits_quantity(m, *note, line)) {
    note->price = prices.number(line);
    note->is_sum = is_sum_of_components(m, line);
    note->ordered = ordered_quantity(m, line);
    note->charged = charged_quantity(m, line);
    note->total = has_typed_total(m, line) ? at.line_amount.number(line) : 0;
    const std::vector<kept_figure> told = kept_figures(at.price, line);
    std::ranges::fill(note->told, kept_figure{});
    std::copy_n(told.begin(), std::min(told.size(), std::size(note->told)), note->told);
  }
  note->item = note->since = item;
  note->how = static_cast<mlDMA>(how_agreed(at.price, line));
  note->code_how = static_cast<mlDMA>(how_agreed(at.price_code, line));
  text_copy_max(note->code, at.price_code.text(line).c_str(), sizeof note->code - 1);
  note->taxable_how = at.taxable.link(line);
  const bool is_agreed = m.doc_address || how_agreed(at.price, line) == agreed::by_document;
  note->taxable = note->taxable_how || (is_agreed && !is_mistyped) ? *at.taxable.text(line).c_str() : '\0';
  note->cost = has_typed_cost(m, line) ? std::optional(at.cost.number(line)) : std::nullopt;
}

mlDMA first_item_on(sale_block& m, int line) {
  const agreed_line* const note = note_of(m, line);
  return note ? note->first : 0;
}

// An amount that is the price times the quantity comes back by itself.
void note_agreed_quantity(sale_block& m, int line) {
  const former_text before(m.at.shipped.is_current() ? m.at.shipped : m.at.ordered, line);
  const agreed_line* const note = note_of(m, line);
  if (note ? !awaits_code(m, *note, line) : has_typed_total(m, line)) note_agreed(m, line);
}

static void charge_typed_total(const sale_block& m, agreed_line& note, int line) {
  const sale_fields& at = m.at;
  if (note.total && note.charged == charged_quantity(m, line) && note.price == at.price.number(line) &&
      has_code_of(m, note, line))
    put_money(m, at.line_amount, note.total, line);
  note.total_since = at.line_amount.number(line);
}

void charge_agreed_quantity(sale_block& m, int line) {
  agreed_line* const note = note_of(m, line);
  if (note && note->item == m.at.item.link(line) && price_column(m, line)) charge_typed_total(m, *note, line);
}

// Another quantity, typed while a wrong item stood there, may have another price in the list.
static bool follows_list(const sale_block& m, const agreed_line& note, int line) {
  if (note.is_sum) return true;
  return !note.how && (!m.doc_address || (ordered_quantity(m, line) != note.ordered &&
                                          note.price == list_price(m, line, note.ordered)));
}

// An item that is typed once more may be another one of its kind, with a price of its own: another tool that
// is sharpened, or flowers that were sold as any of their category.
static bool is_priced_anew(const agreed_line& note) {
  return note.how ? note.how == static_cast<mlDMA>(agreed::as_category) : get::global.sharpening;
}

static bool is_typed_price(const sale_block& m, const agreed_line& note) {
  return note.how == static_cast<mlDMA>(agreed::by_clerk) || (is_at_till(m) && note.told[0].at);
}

// The price that the clerk has typed for a wrong item is meant for the right one. At the till a supervisor
// has allowed it, for that item or the first one alone. A kit that costs what its components do keeps to
// that.
static bool is_meant_for_line(const sale_block& m, const agreed_line& note, int line) {
  const mlDMA item = m.at.item.link(line);
  if (item == note.item) return true;
  if (!is_typed_price(m, note)) return false;
  const bool adds_up = role_of(m, line) == kit_role::kit && role_of(m, line + 1) != kit_role::included;
  return item == note.first || (!is_at_till(m) && !adds_up);
}

static void put_noted_price(sale_block& m, const agreed_line& note, int line) {
  const auto how = static_cast<agreed>(note.how);
  m.at.price_code.put_linked(note.code, note.code_how, line);
  if (role_of(m, line) == kit_role::rolled_up) {
    m.at.component_price.put_number(note.price, line);
    mark_agreed(m.at.price, line, how);
    roll_up_from(m, line);
  } else {
    put_money(m, m.at.price, note.price, line);
    mark_agreed(m.at.price, line, how);
    settle_line(m, line);
  }
}

// What the clerk has typed on the line holds, also where he did so beside a wrong item.
static bool has_told_cost(const sale_block& m, int line) {
  const told_cost told =
      last_told_cost(line_figures_of(m), line, {m.at.price, m.at.line_amount, m.at.price_code});
  return told.by && has_one_price(m, line);
}

// At the till a price is allowed for certain goods, and has gone with them. What was told since holds.
static void tell_as_noted(sale_block& m, const agreed_line& note, int line) {
  const std::vector<kept_figure> since = kept_figures(m.at.price, line);
  std::vector<kept_figure> told;
  for (const kept_figure& k : note.told)
    if (k.at && !std::ranges::count(since, k.at, &kept_figure::at)) told.push_back(k);
  told.insert(told.end(), since.begin(), since.end());
  keep_figures(m.at.price, told, line);
  settle_line(m, line);
}

static bool charge_as_noted(sale_block& m, mlDMA former, int line) {
  agreed_line* const note = note_of(m, line);
  if (!note || (former != note->since && former != refused_item)) return false;
  const mlDMA item = m.at.item.link(line);
  note->since = item;
  const bool is_agreed =
      note->how || note->taxable_how || note->cost || note->total || note->told[0].at || m.doc_address;
  if (!note->item || !is_agreed || !price_column(m, line) || !is_meant_for_line(m, *note, line)) return false;
  if (former == item && is_priced_anew(*note)) return false;
  const bool stood_there = item == note->item || item == note->first;
  if (note->taxable && stood_there) m.at.taxable.put_linked({note->taxable}, note->taxable_how, line);
  if (note->cost && stood_there) {
    put_money(m, m.at.cost, *note->cost, line);
    mark_cost_typed(m, true, line);
  }
  if (is_at_till(m)) tell_as_noted(m, *note, line);
  if (has_told_cost(m, line)) return true;
  if (!follows_list(m, *note, line)) put_noted_price(m, *note, line);
  charge_typed_total(m, *note, line);
  return true;
}

void note_agreed_code(sale_block& m, int line) {
  const former_text before(m.at.price_code, line);
  const agreed_line* const note = note_of(m, line);
  if (!note || !awaits_code(m, *note, line)) note_agreed(m, line);
}

// A line that has gone wrong still knows the item that stood there first.
static void forget_price(agreed_line& note) {
  if (note.since == note.item)
    note.line = 0;
  else
    note.item = 0;
}

void forget_agreed(sale_block& m, field emptied, int line) {
  agreed_line* const note = note_of(m, line);
  const bool is_of_other_item = note && note->item != m.at.item.link(line);
  if (note) forget_told(*note, emptied);
  if (emptied == m.at.line_discount || emptied == m.at.line_percent) return;
  if (emptied == m.at.price_code) {
    if (is_of_other_item && note->code_how == static_cast<mlDMA>(agreed::by_clerk)) forget_price(*note);
    return;
  }
  if (is_of_other_item && emptied != m.at.taxable) forget_price(*note);
  if (!note || !awaits_code(m, *note, line)) return;
  if (emptied == m.at.taxable)
    note->taxable = 0;
  else
    note->line = 0;
}

bool charge_agreed_code(sale_block& m, int line) {
  const agreed_line* const note = note_of(m, line);
  return note && has_code_of(m, *note, line) && charge_as_noted(m, m.at.item.link(line), line);
}

bool charge_agreed_item(sale_block& m, mlDMA former, mlDMA order, int line) {
  if (!former) return has_typed_total(m, line);  // that was typed before the item
  put_accounts_and_words(m, line);
  const mlDMA before = former == m.at.item.link(line) ? refused_item : former;  // it is named once more
  const bool is_charged = charge_as_noted(m, former, line) ||
                          (!has_told_cost(m, line) && charge_agreed_price(m, order, before, line));
  const bool has_terms = take_agreed_terms(m, order, former, line);
  return charge_as_told(m, line) || is_charged || has_terms;
}

// A stored document keeps its prices; on a new one what the clerk has typed stays. Another customer has
// another price otherwise, and may not have a discount that nobody has typed.
void forget_agreed_with_customer(sale_block& m) {
  for (agreed_line& note : m.typed_over) {
    if (!m.doc_address && !is_typed_price(m, note)) forget_price(note);
    if (!note.taxable_how) note.taxable = '\0';
  }
}

void forget_agreed_with_currency(sale_block& m) {
  for (agreed_line& note : m.typed_over) {
    if (!is_typed_price(m, note)) forget_price(note);
    note.cost.reset();
  }
}
