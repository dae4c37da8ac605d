// The lines of an order: their goods, their numbers, what has come of each, and what it still waits for.
#include "order_lines.h"

#include <chrono>

#include "bookkit/company.h"
#include "kit_roles.h"
#include "tables/inventory.h"

// Goods -----------------------------------------------------------------------------------------------------

static constexpr char summaries[] = "S,R";

// `code` may itself be a list, as `summaries` is: one item in common is enough.
static bool has_code(const column& codes, const char* code, int line) {
  return list_shares_item(codes[line].c_str(), code);
}

std::vector<line_goods> goods_on_lines(const record_buffer* r, const goods_fields& at, int lines) {
  const column texts(r, at.description), prices(r, at.price), codes(r, at.codes), kits(r, at.kits);
  std::vector<line_goods> all(lines + 1);
  mlDMA kit = 0;
  for (int line = 1; line <= lines; ++line) {
    const mlDMA item = occ_value(r, at.goods[0], line);
    const kit_role role = role_of(kits, prices, line);
    // A kit's own line opens it, and a line outside of kits closes it. Components, whose role is
    // above kit, take the one that was opened last, so the lines must be read from the top.
    if (role <= kit_role::kit) kit = role == kit_role::kit ? item : 0;
    // Words are kept for lines without an item alone: a changed description doesn't make other
    // goods of an item.
    all[line] = {.item = item,
                 .kit = role > kit_role::kit ? kit : 0,
                 .words = item ? "" : texts[line],
                 .price = prices.number(line),
                 .is_summary = has_code(codes, summaries, line)};
  }
  return all;
}

// Only lines without an item count. The given line is tried first, so that of several services
// with the same words the one in its old place wins; the search then runs from the last line up
// and ends at 0.
int line_with_words(const order_kind& kind, const record_buffer* order, const std::string& words, int line) {
  const column descriptions(order, kind.order.description);
  const auto has_them = [&](int n) {
    return !words.empty() && descriptions[n] == words && !occ_value(order, kind.order.goods[0], n);
  };
  if (has_them(line)) return line;
  int n = descriptions.lines();
  while (n && !has_them(n)) --n;
  return n;
}

// The price is left out on purpose of the comparison: goods stay the same when theirs changes.
bool are_the_same(const line_goods& one, const line_goods& other) {
  return one.item == other.item && one.kit == other.kit && one.words == other.words &&
         one.is_summary == other.is_summary;
}

// The ordered item stands for a category when its number is the category of the item sent.
// Ordering ROSES and sending an item of category ROSES fits, but not the other way round. Both
// must belong to the same kit, or to none.
bool is_one_of(int db, const line_goods& ordered, const line_goods& sent) {
  if (!floral_mode() || !ordered.item || !sent.item || ordered.kit != sent.kit) return false;
  const std::string category = text_in(record_ptr(rcred(db, sent.item)).get(), inventory::text::category);
  return !category.empty() &&
         category == text_in(record_ptr(rcred(db, ordered.item)).get(), inventory::text::number);
}

// What has come ---------------------------------------------------------------------------------------------

constexpr char substitute_sign = '=';

// As the order keeps it: "number quantity item kit words", and the sign in front. An item has no words, but
// perhaps a category.
static std::string in_short(const sent_goods& s) {
  return std::string(s.is_substitute, substitute_sign) + std::to_string(s.line) + ' ' +
         std::to_string(s.quantity) + ' ' + std::to_string(s.goods.item) + ' ' + std::to_string(s.goods.kit) +
         ' ' + (s.category ? std::to_string(s.category) : s.goods.words);
}

// Reads what in_short has written, so the two must change together. Each number is read where the
// one before it ended, which relies on the members being initialised in their order.
static sent_goods sent_in(const std::string& text) {
  const bool is_substitute = text.starts_with(substitute_sign);
  char* at = nullptr;
  sent_goods s{.line = std::strtoll(text.c_str() + is_substitute, &at, 10),
               .quantity = std::strtoll(at, &at, 10),
               .goods = {},
               .is_substitute = is_substitute};
  s.goods.item = std::strtoull(at, &at, 10);
  s.goods.kit = std::strtoull(at, &at, 10);
  // An item is followed by its category or by nothing, which reads as 0. Words begin behind the
  // one space that parts them from the kit.
  if (s.goods.item)
    s.category = std::strtoull(at, &at, 10);
  else if (*at)
    s.goods.words = at + 1;
  return s;
}

// lines() is used while the members are still being set up: `ordered` and `open` must stay
// declared before `numbers` and `goods`.
open_lines::open_lines(const order_kind& kind, const record_buffer* order)
    : ordered(order, kind.order.ordered),
      open(order, kind.order.delivered),
      excess(order, kind.excess),
      numbers(lines() + 1),
      goods(goods_on_lines(order, kind.order, lines())),
      are_tracked(is_tracked(kind, order)),
      database(order ? order->database : 0) {
  const column ids(order, kind.line_id), noted(order, kind.come);
  for (int line = 1; line <= lines(); ++line) numbers[line] = ids.number(line);
  for (const std::string& text : noted.texts)
    if (const sent_goods s = sent_in(text); s.quantity || s.is_substitute) sent.push_back(s);
  // An older order has kept no list, but only what its lines wait for
  const bool is_older = noted.texts.empty() && number_in(order, kind.last_line_id);
  // What has come is what was ordered less the rest: of 10 with a rest of 4, 6 have come.
  // Summaries are passed over, since their rest follows from the hidden lines above them.
  for (int line = 1; is_older && line <= lines(); ++line)
    if (const amount had = ordered.quantity(line) - rest(line); had && !goods[line].is_summary)
      sent.push_back({numbers[line], had, goods[line]});
}

int open_lines::line_numbered(amount number) const {
  if (number < 0) return -number <= lines() ? static_cast<int>(-number) : 0;
  const auto own = number ? std::ranges::find(numbers, number) : numbers.end();
  return own == numbers.end() ? 0 : static_cast<int>(own - numbers.begin());
}

// Tries the line that the goods were sent for, then lines with the very same goods, and at last,
// for goods without a line of their own, one that orders their category. 0 means that they count
// for none.
int open_lines::line_for(const sent_goods& s) const {
  const int own = line_numbered(s.line);
  const auto fits = [&](int line) { return is_one_of(database, goods[line], s.goods); };
  const mlDMA named = goods[own].item;
  // Two services both have item 0, so a service stays with its own line even when the words there
  // are changed. The noted category counts as naming the goods too.
  if (own && (named == s.goods.item || (named && named == s.category) || fits(own))) return own;
  // A substitute whose line still names something else must not drift to another line that happens
  // to want the same.
  if (own && s.is_substitute) return 0;
  // A line that is only being added has no number yet: it wants more of them, unless their own one is gone,
  // or is the kit that it belongs to.
  const bool may_be_new = !own || (s.goods.kit && named == s.goods.kit);
  int line = lines();
  while (line && !(are_the_same(goods[line], s.goods) && (numbers[line] || may_be_new))) --line;
  // Goods whose own line is still there don't go on to the search by category below.
  if (line || own) return line;
  line = lines();
  while (line && !fits(line)) --line;
  return line;
}

void open_lines::note_substitutes() {
  // line_for reads the old sign before it is replaced. So a substitute stays one while its line
  // names other goods, and stops being one when that line names them or is gone.
  for (sent_goods& s : sent) s.is_substitute = line_numbered(s.line) && !line_for(s);
}

// Worked out from the list each time, in two passes: first all goods go to their lines, then what
// is too much moves to other lines of the same goods. Entry 0 gathers what is for none, and the
// second pass leaves it alone.
std::vector<amount> open_lines::come() const {
  std::vector<amount> of(lines() + 1);
  for (const sent_goods& s : sent) of[line_for(s)] += s.quantity;
  const auto too_many = [&](int line) {
    const amount wanted = ordered.quantity(line);
    return wanted < 0 ? 0 : of[line] - wanted;  // below 0 it goes back
  };
  for (int from = 1; from <= lines(); ++from)
    for (int to = 1; to <= lines() && too_many(from) > 0; ++to)
      if (too_many(to) < 0 && are_the_same(goods[from], goods[to])) {
        // With 10 and 5 ordered of the same and 12 sent for the first line, 2 are too many there
        // and 5 are missing below: 2 move, which leaves 10 and 2. A surplus that nobody lacks
        // stays where it is.
        const amount moved = std::min(too_many(from), -too_many(to));
        of[from] -= moved;
        of[to] += moved;
      }
  return of;
}

amount open_lines::come_beside(mlDMA item) const {
  // The empty kit and words mean that components of a kit don't count here, as they serve no one
  // who wants loose goods.
  line_goods wanted{};
  wanted.item = item;
  amount sum = 0;
  for (const sent_goods& s : sent) {
    const bool is_for_none = item && s.line == not_ordered && !line_for(s);
    if (is_for_none && (are_the_same(wanted, s.goods) || is_one_of(database, wanted, s.goods)))
      sum += s.quantity;
  }
  return sum;
}

void open_lines::add(const std::vector<sent_goods>& more) {
  // The rests are changed by the difference between come() before and after, not computed from the
  // ordered quantity. If the clerk has lowered the rest of 10 to 6 and 4 come, 2 are left.
  const std::vector<amount> before = come();
  for (const sent_goods& s : more) {
    const auto known = std::ranges::find_if(
        sent, [&](const sent_goods& k) { return k.line == s.line && are_the_same(k.goods, s.goods); });
    if (known == sent.end())
      sent.push_back(s);
    else
      known->quantity += s.quantity;
  }
  // Entries that were taken back wholly go, but a substitute stays even at 0, as the constructor
  // keeps it too.
  std::erase_if(sent, [](const sent_goods& s) { return !s.quantity && !s.is_substitute; });
  const std::vector<amount> now = come();
  // Where the order isn't tracked, the list is still kept, but the rests stay as they are.
  for (int line = 1; are_tracked && line <= lines(); ++line)
    if (now[line] != before[line]) put_rest(line, rest(line) + before[line] - now[line]);
}

// What an older invoice has brought is noted in other words, or not at all.
void open_lines::take_back(const std::vector<sent_goods>& all) {
  std::vector<sent_goods> noted;
  for (const sent_goods& s : all) {
    const sent_goods* own = nullptr;
    // The entry with the same line and goods is wanted. Failing that, the first one for that line
    // will do, or the first with the same goods if the invoice names no line.
    for (const sent_goods& k : sent) {
      const bool is_same = are_the_same(k.goods, s.goods), is_for_line = k.line == s.line;
      if ((is_same && is_for_line) || (!own && (s.line ? is_for_line : is_same))) own = &k;
    }
    // The entry's own line and goods are used, not the invoice's, so that add() finds it and
    // lowers it. They are gathered first because add() changes `sent`, which `own` points into.
    // What isn't found is not taken back.
    if (own) noted.push_back({own->line, -s.quantity, own->goods});
  }
  add(noted);
}

// What they wait for ----------------------------------------------------------------------------------------

amount still_awaited(amount rest, amount ordered) {
  // The sign of the ordered quantity says which way the line waits: 10 ordered with a rest of -2
  // wait for 0, and -5 ordered with a rest of 2 also wait for 0.
  return ordered < 0 ? std::min<amount>(rest, 0) : std::max<amount>(rest, 0);
}

// Splits the rest so that rest() gives it back: -2 becomes 0 open and an excess of 2, and 0 - 2 is
// -2 again. Texts whose quantity doesn't change are not written anew.
void open_lines::put_rest(int line, amount rest) {
  const amount waits = still_awaited(rest, ordered.quantity(line));
  if (waits != open.quantity(line)) open.put(line, quantity_text(waits));
  if (waits - rest != excess.quantity(line))
    excess.put(line, waits == rest ? "" : quantity_text(waits - rest));
}

// See settle_summaries in open_orders.h.
void open_lines::settle_summaries(const column& codes) {
  bool waits = false;  // a hidden line above
  // A summary waits for its whole ordered quantity while a hidden line of its group waits for
  // something, and else for nothing. The group ends at the first line after a summary, so a
  // summary and its reversal directly below share one answer.
  for (int line = 1; line <= codes.lines(); ++line) {
    const bool begins_group = line > 1 && has_code(codes, summaries, line - 1);
    if (!has_code(codes, summaries, line))
      waits = (waits && !begins_group) || (has_code(codes, "H", line) && open.quantity(line));
    else if (const amount rest = waits ? ordered.quantity(line) : 0; rest != this->rest(line))
      put_rest(line, rest);
  }
}

void open_lines::put_into(const order_kind& kind, record_buffer* order) {
  // Must come before the columns are written, as it changes `open` and `excess`.
  settle_summaries(column(order, kind.order.codes));
  open.put_into(order, kind.order.delivered);
  excess.put_into(order, kind.excess);
  column noted;
  for (const sent_goods& s : sent) noted.texts.push_back(in_short(s));
  // Without this entry the constructor would take the empty list for that of an older order and
  // work out deliveries from the rests.
  if (sent.empty()) noted.put(1, "0");  // none has come
  noted.put_into(order, kind.come);
}

void settle_summaries(const order_kind& kind, record_buffer* order) {
  // Reading the order and putting it back is enough, since put_into settles the summaries first.
  // It writes the list of what has come as well.
  open_lines(kind, order).put_into(kind, order);
}

// Numbers ---------------------------------------------------------------------------------------------------

// Those of an order begin at the clock, so that no two orders have the same. The order keeps the last one,
// and behind it the first.
void give_numbers(const order_kind& kind, record_buffer* order) {
  // Once there is a last number, counting goes on from it and the clock isn't asked again.
  amount last = number_in(order, kind.last_line_id);
  if (!last) {
    last = std::chrono::system_clock::now().time_since_epoch() / std::chrono::milliseconds(1);
    put_number_in(order, kind.last_line_id, 2, last);
  }
  const int lines = column(order, kind.order.delivered).lines();
  put_number_in(order, kind.last_line_id, 1, number_lines(order, kind.line_id, lines, last));
}

int line_numbered(const order_kind& kind, const record_buffer* order, amount number) {
  // Does what the method in open_lines does, but walks the list of numbers without building the
  // columns and goods.
  const int lines = std::max(occ_count(order, kind.order.ordered), occ_count(order, kind.order.delivered));
  if (number < 0) return -number <= lines ? static_cast<int>(-number) : 0;
  int line = 1;
  for (const char* own = occ_text(order, kind.line_id, 0); number && own && line <= lines; ++line) {
    if (text_to_int64(own) == number) return line;
    own = list_next(own);
  }
  return 0;
}

std::string number_of_line(const order_kind& kind, const record_buffer* order, int line) {
  const std::string number = text_in(order, kind.line_id, line);
  return number.empty() ? std::to_string(-line) : number;
}

// The whole order -------------------------------------------------------------------------------------------

bool has_quantities(const record_buffer* order, int field) {
  // A quantity of 0 counts as none, like an empty one.
  return std::ranges::any_of(column(order, field).texts,
                             [](const std::string& text) { return quantity_of(text.c_str()); });
}

bool has_open_quantities(const order_kind& kind, const record_buffer* order) {
  return has_quantities(order, kind.order.delivered);
}

bool is_completed(const order_kind& kind, const record_buffer* order) {
  return fixed_int(order, kind.flags) & kind.completed;
}

bool has_had_its_last(const order_kind& kind, const record_buffer* order) {
  // The text must be "0" itself: when nothing is noted there, the number of deliveries isn't known
  // to be used up.
  return is_completed(kind, order) && text_in(order, kind.left) == "0";
}
