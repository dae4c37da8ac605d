// Orders that are edited after something has come of them: on their screen, and when they are filed.
#include "alerts/alerts.h"
#include "lines.h"
#include "order_lines.h"
#include "typed.h"

// On the screen ---------------------------------------------------------------------------------------------

static void show_rest(const shown_order& o, amount rest, int line) {
  const amount waits = still_awaited(rest, o.ordered.quantity(line));
  o.open.put_quantity(waits, line);
  labelled("XS").put(waits == rest ? "" : quantity_text(waits - rest), line);
}

static amount come_beside(const open_lines& order, mlDMA item) {
  return order.are_tracked ? order.come_beside(item) : 0;
}

// The copy of a line has the number of the original, which has got it all.
amount delivered_of(const shown_order& o, int line) {
  const column numbers(0, labelled("LN"));
  const open_lines stored(o.kind, o.stored);
  const int was = stored.line_numbered(numbers.number(line));
  if (!was) return come_beside(stored, o.item.link(line));
  const bool is_same = stored.goods[was].item == o.item.link(line),
             is_copy = std::ranges::find(numbers.texts, numbers[line]) < numbers.texts.begin() + line - 1;
  return is_same && !is_copy && stored.are_tracked ? stored.come()[was] : 0;
}

// As long as nothing has come, what the clerk has typed holds, as far as so much is ordered. A quantity that
// was mistyped and emptied leaves nothing: the line may still be for one.
void follow_ordered(const shown_order& o, amount before, int line) {
  const amount now = o.ordered.quantity(line), waits = o.open.quantity(line);
  const bool is_new = !delivered_of(o, line);
  if (is_new && waits != before && is_typed(o.open, line))
    return show_rest(o, now < 0 ? std::max(waits, now) : std::min(waits, now), line);
  if (is_new && o.ordered.empty(line)) return o.open.put("", line);
  const amount rest = waits - labelled("XS").quantity(line);
  show_rest(o, rest + now - before, line);
}

void tidy_open(const shown_order& o, int line) {
  tidy_quantity(o.open, line);
  if (o.open.empty(line) && !o.ordered.empty(line))
    show_rest(o, o.ordered.quantity(line) - delivered_of(o, line), line);
}

// A line was forgotten, and added to the invoice first. Or the customer wants more of what he got there.
static void tell_forgotten(const shown_order& o, amount had, int line) {
  show_rest(o, o.ordered.quantity(line) - had, line);
  show_alert(alert::plain,
             ("An invoice for this order has brought " + quantity_text(had) + ' ' + o.item.text(line) +
              ".\rIf more are wanted, type them under \"" + o.kind.heads_open + '"')
                 .c_str());
}

void follow_item(const shown_order& o, int line) {
  const field numbers = labelled("LN");
  const open_lines before(o.kind, o.stored);
  const int was = before.line_numbered(numbers.number(line));
  if (before.sent.empty()) return;
  if (const amount had = come_beside(before, o.item.link(line))) return tell_forgotten(o, had, line);
  if (!was) return;
  const std::vector<amount> come = before.come();
  const auto is_back = [&](int n) {
    return was + n <= before.lines() && o.item.link(line + n) == before.goods[was + n].item;
  };
  const auto show = [&](int n, amount had) { show_rest(o, o.ordered.quantity(line + n) - had, line + n); };
  show(0, is_back(0) ? come[was] : 0);
  // The components of a kit have come back with it
  for (int n = 1; is_back(0) && o.item.link(line + n) && numbers.empty(line + n) && is_back(n); ++n) {
    const std::string number = std::to_string(before.numbers[was + n]);
    if (!before.numbers[was + n] || std::ranges::count(column(0, numbers).texts, number)) break;
    numbers.put(number, line + n);
    show(n, come[was + n]);
  }
}

// When it is filed ------------------------------------------------------------------------------------------

// The copy of a line still has the number of the original, and shows what that waits for.
static void begin_copied_lines(const order_kind& kind, record_buffer* order) {
  column numbers(order, kind.line_id), open(order, kind.order.delivered), excess(order, kind.excess);
  const column ordered(order, kind.order.ordered);
  for (int line = numbers.lines(); line > 1; --line) {
    const auto own = numbers.texts.begin() + line - 1, original = std::find(numbers.texts.begin(), own, *own);
    if (own->empty() || original == own) continue;
    if (open[line] == open[static_cast<int>(original - numbers.texts.begin()) + 1])
      open.put(line, ordered[line]);
    if (!excess[line].empty()) excess.put(line, "");
    own->clear();
  }
  numbers.put_into(order, kind.line_id);
  open.put_into(order, kind.order.delivered);
  excess.put_into(order, kind.excess);
}

// Deliveries close nothing of a standing order: one that only turns out to be one waits for all of it again.
static bool becomes_standing(const order_kind& kind, const record_buffer* order,
                             const record_buffer* before) {
  return before && is_tracked(kind, before) && !is_tracked(kind, order);
}

// What each line has had, by the stored order, of the goods that it names now
static std::vector<amount> come_before(const open_lines& now, const open_lines& before) {
  const std::vector<amount> come = before.come();
  std::vector<amount> had(now.lines() + 1);
  for (int line = 1; before.are_tracked && line <= now.lines(); ++line) {
    const int was = before.line_numbered(now.numbers[line]);
    const bool is_same = was && before.goods[was].item == now.goods[line].item;
    had[line] = is_same ? come[was] : before.come_beside(now.goods[line].item);
  }
  return had;
}

// A line waits for what is missing by now, whatever has become of the others that its goods may have come
// with. Where the clerk wants less to be shipped than the screen has proposed, that holds as far as so much
// is missing; and where he wants more, he was told.
void settle_open(const order_kind& kind, record_buffer* order, const record_buffer* before) {
  begin_copied_lines(kind, order);
  open_lines lines(kind, order);
  const open_lines stored(kind, before);
  lines.sent = stored.sent;
  const std::vector<amount> come = lines.come(), had = come_before(lines, stored);
  for (int line = 1; line <= lines.lines(); ++line) {
    const amount ordered = lines.ordered.quantity(line), wants = lines.open.quantity(line),
                 proposed = still_awaited(ordered - had[line], ordered),
                 missing = still_awaited(ordered - come[line], ordered);
    const bool holds = !lines.are_tracked || std::abs(wants) > std::abs(proposed) ||
                       (wants != proposed && std::abs(wants) < std::abs(missing));
    lines.put_rest(line, holds ? wants : ordered - come[line]);
  }
  if (becomes_standing(kind, order, before)) lines.open = lines.ordered;
  lines.note_substitutes();
  lines.put_into(kind, order);
  give_numbers(kind, order);
}

std::uint32_t completed_or_reopened(const order_kind& kind, const record_buffer* order,
                                    const record_buffer* before, std::uint32_t flags) {
  const bool open = has_open_quantities(kind, order);
  if (becomes_standing(kind, order, before)) return flags & ~kind.completed;
  if (!is_tracked(kind, order) || open == has_open_quantities(kind, before)) return flags;
  if (open) return flags & ~kind.completed;
  flags &= ~kind.backordered;
  return flags & kind.never_completed ? flags : flags | kind.completed;
}
