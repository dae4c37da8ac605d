// The lines of an order: their goods, their numbers, and what each still waits for.
#include "order_lines.h"

#include <chrono>

#include "kit_roles.h"

// Goods -----------------------------------------------------------------------------------------------------

static bool has_code(const column& codes, const char* code, int line) {
  return list_shares_item(codes[line].c_str(), code);
}

std::vector<line_goods> goods_on_lines(const record_buffer* r, const goods_fields& at, int lines) {
  const column texts(r, at.description), prices(r, at.price), codes(r, at.codes), kits(r, at.kits);
  std::vector<line_goods> all(lines + 1);
  mlDMA kit = 0;
  for (int line = 1; line <= lines; ++line) {
    all[line] = {
        occ_value(r, at.goods[0], line), {}, texts[line], prices.number(line), has_code(codes, "S,R", line)};
    for (int n = 0; n < 3 && all[line].item; ++n) all[line].marks[n] = occ_value(r, at.goods[n + 1], line);
    const kit_role role = role_of(kits, prices, line);
    if (role <= kit_role::kit)
      kit = role == kit_role::kit ? all[line].item : 0;
    else
      all[line].kit = kit;
  }
  return all;
}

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

bool are_the_same(const line_goods& one, const line_goods& other) {
  return one.item == other.item && one.kit == other.kit && one.marks[0] == other.marks[0] &&
         (one.item || one.description == other.description);
}

// What is open ----------------------------------------------------------------------------------------------

amount still_awaited(amount rest, amount ordered) {
  return ordered < 0 ? std::min<amount>(rest, 0) : std::max<amount>(rest, 0);
}

open_lines::open_lines(const order_kind& kind, const record_buffer* order)
    : ordered(order, kind.order.ordered),
      open(order, kind.order.delivered),
      excess(order, kind.excess),
      codes(order, kind.order.codes) {}

void open_lines::put_rest(int line, amount rest) {
  const amount waits = still_awaited(rest, ordered.quantity(line));
  if (waits != open.quantity(line)) open.put(line, quantity_text(waits));
  if (waits - rest != excess.quantity(line))
    excess.put(line, waits == rest ? "" : quantity_text(waits - rest));
}

void open_lines::take(int line, amount quantity) {
  if (quantity) put_rest(line, rest(line) - quantity);
}

bool open_lines::is_summary(int line) const { return has_code(codes, "S,R", line); }

// See settle_summaries in open_orders.h.
void open_lines::settle_summaries() {
  bool waits = false;  // a hidden line above
  for (int line = 1; line <= codes.lines(); ++line) {
    const bool begins_group = line > 1 && is_summary(line - 1);
    if (!is_summary(line))
      waits = (waits && !begins_group) || (has_code(codes, "H", line) && open.quantity(line));
    else if (const amount rest = waits ? ordered.quantity(line) : 0; rest != this->rest(line))
      put_rest(line, rest);
  }
}

void open_lines::put_into(const order_kind& kind, record_buffer* order) {
  settle_summaries();
  open.put_into(order, kind.order.delivered);
  excess.put_into(order, kind.excess);
}

void settle_summaries(const order_kind& kind, record_buffer* order) {
  open_lines(kind, order).put_into(kind, order);
}

void share_excess(open_lines& lines, const std::vector<line_goods>& wanted) {
  const auto same = [&](int a, int b) { return are_the_same(wanted[a], wanted[b]); };
  for (int from = 1; from <= lines.lines(); ++from)
    for (int to = 1; to <= lines.lines() && lines.excess.quantity(from) > 0; ++to)
      if (lines.open.quantity(to) > 0 && same(from, to)) {
        const amount moved = std::min(lines.excess.quantity(from), lines.open.quantity(to));
        lines.take(from, -moved);
        lines.take(to, moved);
      }
  // The rest stays with the first of them: wherever it came about, the order looks the same.
  for (int from = lines.lines(); from > 1; --from)
    for (int to = 1; to < from && lines.excess.quantity(from) > 0; ++to)
      if (lines.ordered.quantity(to) >= 0 && same(from, to)) {
        const amount moved = lines.excess.quantity(from);
        lines.take(from, -moved);
        lines.take(to, moved);
      }
}

void share_what_came_back(open_lines& lines, const std::vector<line_goods>& wanted) {
  for (int from = 1; from <= lines.lines(); ++from) {
    const amount ordered = lines.ordered.quantity(from);
    amount surplus = ordered > 0 ? lines.rest(from) - ordered : 0;
    for (int to = 1; surplus > 0 && to <= lines.lines(); ++to) {
      const amount moved = std::min(surplus, lines.ordered.quantity(to) - lines.rest(to));
      if (moved <= 0 || !are_the_same(wanted[from], wanted[to])) continue;
      lines.take(from, moved);
      lines.take(to, -moved);
      surplus -= moved;
    }
  }
}

// Numbers ---------------------------------------------------------------------------------------------------

// A line has its number from its first delivery on. Those of an order begin at the clock, so that no two
// orders have the same. The order keeps the last one, and behind it the first.
column numbered_lines(const order_kind& kind, record_buffer* order) {
  column ids(order, kind.line_id);
  amount last = number_in(order, kind.last_line_id);
  if (!last) {
    last = std::chrono::system_clock::now().time_since_epoch() / std::chrono::milliseconds(1);
    put_number_in(order, kind.last_line_id, 2, last);
  }
  for (int line = 1, lines = column(order, kind.order.delivered).lines(); line <= lines; ++line)
    if (ids[line].empty()) ids.put_number(line, ++last);
  ids.put_into(order, kind.line_id);
  put_number_in(order, kind.last_line_id, 1, last);
  return ids;
}

int line_numbered(const order_kind& kind, const record_buffer* order, const std::string& id) {
  const column ids(order, kind.line_id);
  const auto own = std::ranges::find(ids.texts, id);
  return id.empty() || own == ids.texts.end() ? 0 : static_cast<int>(own - ids.texts.begin()) + 1;
}

std::vector<amount> served_by(const order_kind& kind, const record_buffer* invoice, const column& ids) {
  std::vector<amount> quantities(ids.lines() + 1);
  if (!invoice) return quantities;
  const column served(invoice, kind.served_line), each(invoice, kind.served_quantity);
  for (int n = 1; n <= served.lines(); ++n)
    if (const auto own = std::ranges::find(ids.texts, served[n]); own != ids.texts.end())
      quantities[own - ids.texts.begin() + 1] += each.quantity(n);
  return quantities;
}

// The whole order -------------------------------------------------------------------------------------------

bool has_quantities(const record_buffer* order, int field) {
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
  return is_completed(kind, order) && text_in(order, kind.left) == "0";
}
