// Orders that are edited after something has come of them: on their screen, and when they are filed.
#include "lines.h"
#include "order_lines.h"
#include "typed.h"

// On the screen ---------------------------------------------------------------------------------------------

static void show_rest(field ordered, field open, amount rest, int line) {
  const amount waits = still_awaited(rest, ordered.quantity(line));
  open.put_quantity(waits, line);
  labelled("XS").put(waits == rest ? "" : quantity_text(waits - rest), line);
}

// Of a line that was never filed nothing has come. What the clerk has typed there holds, as far as so much is
// ordered. A quantity that was mistyped and emptied leaves nothing: the line may still be for one.
void follow_ordered(field ordered, field open, amount before, int line) {
  const amount now = ordered.quantity(line), waits = open.quantity(line);
  const bool is_new = labelled("LN").empty(line);
  if (is_new && waits != before && is_typed(open, line))
    return show_rest(ordered, open, now < 0 ? std::max(waits, now) : std::min(waits, now), line);
  if (is_new && ordered.empty(line)) return open.put("", line);
  const amount rest = waits - labelled("XS").quantity(line);
  show_rest(ordered, open, rest + now - before, line);
}

// The copy of a line has the number of the original, which has got it all.
amount delivered_of(const order_kind& kind, const record_buffer* stored, field item, int line) {
  const column ids(0, labelled("LN"));
  const int was = line_numbered(kind, stored, ids[line]);
  if (!was || occ_value(stored, kind.order.goods[0], was) != item.link(line) ||
      std::ranges::find(ids.texts, ids[line]) != ids.texts.begin() + line - 1)
    return 0;
  const open_lines before(kind, stored);
  return before.ordered.quantity(was) - before.rest(was);
}

void tidy_open(const order_kind& kind, const record_buffer* stored, field item, field ordered, field open,
               int line) {
  tidy_quantity(open, line);
  if (open.empty(line) && !ordered.empty(line))
    show_rest(ordered, open, ordered.quantity(line) - delivered_of(kind, stored, item, line), line);
}

void follow_item(const order_kind& kind, const record_buffer* stored, field item, field ordered, field open,
                 int line) {
  const field id = labelled("LN");
  const int was = line_numbered(kind, stored, id.text(line));
  if (!was) return;
  const open_lines before(kind, stored);
  const column ids(stored, kind.line_id);
  const auto is_back = [&](int n) {
    return item.link(line + n) == occ_value(stored, kind.order.goods[0], was + n);
  };
  const auto show = [&](int n, amount came) {
    show_rest(ordered, open, ordered.quantity(line + n) - came, line + n);
  };
  const auto came = [&](int n) { return before.ordered.quantity(was + n) - before.rest(was + n); };
  show(0, is_back(0) ? came(0) : 0);
  // The components of a kit have come back with it
  for (int n = 1; is_back(0) && item.link(line + n) && id.empty(line + n) && is_back(n); ++n) {
    const std::vector<std::string> shown = column(0, id).texts;
    if (ids[was + n].empty() || std::ranges::count(shown, ids[was + n])) break;
    id.put(ids[was + n], line + n);
    show(n, came(n));
  }
}

// When it is filed ------------------------------------------------------------------------------------------

// One that the clerk has copied still has the number of the original, and what that waits for.
static void begin_copied_lines(const order_kind& kind, record_buffer* order, open_lines& lines) {
  column ids(order, kind.line_id);
  for (int line = ids.lines(); line > 1; --line) {
    const auto own = ids.texts.begin() + line - 1, original = std::find(ids.texts.begin(), own, *own);
    if (own->empty() || original == own) continue;
    const auto of = static_cast<int>(original - ids.texts.begin()) + 1;
    if (lines.open[line] == lines.open[of]) lines.open.put(line, lines.ordered[line]);
    lines.excess.put(line, "");
    own->clear();
  }
  ids.put_into(order, kind.line_id);
}

// What has come was another item.
static void begin_lines_of_other_items(const order_kind& kind, record_buffer* order,
                                       const record_buffer* before) {
  column ids(order, kind.line_id);
  for (int line = 1; line <= ids.lines(); ++line)
    if (const int was = line_numbered(kind, before, ids[line]);
        was && occ_value(before, kind.order.goods[0], was) != occ_value(order, kind.order.goods[0], line))
      ids.put(line, "");
  ids.put_into(order, kind.line_id);
}

// Deliveries close nothing of a standing order: one that only turns out to be one waits for all of it again.
static bool becomes_standing(const order_kind& kind, const record_buffer* order,
                             const record_buffer* before) {
  return before && is_tracked(kind, before) && !is_tracked(kind, order);
}

// A quantity that the clerk has typed holds, whatever has come too many before.
void cap_open_quantities(const order_kind& kind, record_buffer* order, const record_buffer* before) {
  if (before) begin_lines_of_other_items(kind, order, before);
  open_lines lines(kind, order);
  if (becomes_standing(kind, order, before)) lines.open = lines.ordered;
  begin_copied_lines(kind, order, lines);
  for (int line = 1; line <= lines.lines(); ++line)
    if (const amount typed = lines.open.quantity(line)) {
      lines.excess.put(line, "");
      lines.put_rest(line, typed);
    }
  const bool are_shared =
      std::ranges::any_of(lines.excess.texts, [](const std::string& text) { return !text.empty(); });
  if (are_shared) share_excess(lines, goods_on_lines(order, kind.order, lines.lines()));
  lines.put_into(kind, order);
  if (are_shared && before && number_in(before, kind.last_line_id))
    numbered_lines(kind, order);  // new ones may have a share
}

// Lines that its invoices may know: they are gone, or for other goods.
static bool has_lost_lines(const order_kind& kind, const record_buffer* order, const record_buffer* before) {
  const column ids(before, kind.line_id);
  const std::vector<line_goods> were = goods_on_lines(before, kind.order, ids.lines()),
                                are = goods_on_lines(order, kind.order, column(order, kind.line_id).lines());
  for (int line = 1; line <= ids.lines(); ++line) {
    if (ids[line].empty()) continue;
    const int now = line_numbered(kind, order, ids[line]);
    if (!now || !are_the_same(were[line], are[now])) return true;
  }
  return false;
}

// An older invoice doesn't say what the lines had.
static bool tells_served_lines(const order_kind& kind, const record_buffer* invoice) {
  return text_length(occ_text(invoice, kind.served_line, 1));
}

static bool brings_more_than_they_had(const order_kind& kind, const record_buffer* order,
                                      const record_buffer* invoice) {
  if (!tells_served_lines(kind, invoice)) return false;
  amount rest = quantity_brought(kind, order, invoice);
  for (const amount had : served_by(kind, invoice, column(order, kind.line_id))) rest -= had;
  return rest;
}

// Those that stand, when its lines may have another share of them now.
static std::vector<mlDMA> invoices_to_share_out(const order_kind& kind, const record_buffer* order,
                                                const record_buffer* before, invoices_of_order invoices_of) {
  if (!is_tracked(kind, order) || !day_in(before, kind.last_used)) return {};
  const bool was_standing = !is_tracked(kind, before);  // its lines had nothing of any invoice
  if (!was_standing && !has_lost_lines(kind, order, before)) return {};
  std::vector<mlDMA> invoices = invoices_of(before);
  std::erase_if(invoices, [&](mlDMA address) {
    return has_another_order(kind, before, read_of(before->database, kind.invoices, address).get());
  });
  return invoices;
}

static bool serves_new_lines(const order_kind& kind, const record_buffer* order, const record_buffer* before,
                             mlDMA invoice) {
  return !is_tracked(kind, before) ||
         brings_more_than_they_had(kind, order, read_of(before->database, kind.invoices, invoice).get());
}

// What has come too many on one line serves others that wait for the same goods (share_excess). When one of
// them is lost, the others have just their own again, and share that as well as what the lost one had.
// `invoices`: all that have brought something.
static void part_from_lost_lines(const order_kind& kind, record_buffer* order, const record_buffer* before,
                                 const std::vector<mlDMA>& invoices) {
  const column ordered(before, kind.order.ordered);
  open_lines lines(kind, order);
  const column had_ids(before, kind.line_id), ids(order, kind.line_id);
  const std::vector<line_goods> were = goods_on_lines(before, kind.order, had_ids.lines()),
                                are = goods_on_lines(order, kind.order, lines.lines());
  // By line of the order as it was; to a new one (0) nothing
  std::vector<amount> brought(had_ids.lines() + 1);
  for (const mlDMA invoice : invoices) {
    const record_ptr r = read_of(before->database, kind.invoices, invoice);
    if (!tells_served_lines(kind, r.get())) return;
    std::ranges::transform(brought, served_by(kind, r.get(), had_ids), brought.begin(), std::plus());
  }
  const auto leaves_goods = [&](int lost) {
    for (int line = 1; line <= had_ids.lines(); ++line)
      if (brought[line] > std::max<amount>(ordered.quantity(line), 0) && are_the_same(were[lost], were[line]))
        return true;
    return brought[lost] != 0;
  };
  for (int lost = 1; lost <= had_ids.lines(); ++lost) {
    if (had_ids[lost].empty() || line_numbered(kind, order, had_ids[lost]) || !leaves_goods(lost)) continue;
    for (int line = 1; line <= lines.lines(); ++line)
      if (are_the_same(were[lost], are[line]))
        lines.put_rest(line, lines.ordered.quantity(line) - brought[line_numbered(kind, before, ids[line])]);
  }
  share_excess(lines, are);
  lines.put_into(kind, order);
}

static void serve_nothing(const order_kind& kind, record_buffer* invoice) {
  occ_put_text(invoice, kind.served_line, 0, "0");
  occ_put_text(invoice, kind.served_quantity, 0, "");
}

// The clerk may have typed less under "To ship" than is missing. That holds when another line is lost.
static void wait_for_no_more(const order_kind& kind, record_buffer* order, const column& waited) {
  open_lines lines(kind, order);
  for (int line = 1; line <= lines.lines(); ++line) {
    const amount most = waited.quantity(line), now = lines.open.quantity(line);
    if (std::abs(now) > std::abs(most)) lines.put_rest(line, most);
  }
  lines.put_into(kind, order);
}

void deliver_to_new_lines(const order_kind& kind, record_buffer* order, const record_buffer* before,
                          invoices_of_order invoices_of) {
  const int db = order->database;
  const std::vector<mlDMA> invoices = invoices_to_share_out(kind, order, before, invoices_of);
  if (invoices.empty()) return;
  const column waited = open_lines(kind, order).open;
  if (is_tracked(kind, before)) part_from_lost_lines(kind, order, before, invoices);
  for (const mlDMA address : invoices) {
    if (!serves_new_lines(kind, order, before, address)) continue;
    const record_ptr as_before = read_of(db, kind.invoices, address);
    record_ptr invoice = lock_of(db, kind.invoices, address);
    if (!invoice) break;
    if (!is_tracked(kind, before)) serve_nothing(kind, as_before.get());  // a standing order had none of it
    deliver_anew(kind, order, invoice.get(), as_before.get(), false);
    rcwrtd(db, invoice);
  }
  wait_for_no_more(kind, order, waited);
}

bool may_deliver_to_new_lines(const order_kind& kind, document_block& b, invoices_of_order invoices_of) {
  if (!b.doc_address || !day_in(b.working_record, kind.last_used)) return true;
  const filing f = draft_filing(b);
  cap_open_quantities(kind, f.record.get(), f.old_record.get());
  const record_buffer *order = f.record.get(), *before = f.old_record.get();
  return std::ranges::none_of(invoices_to_share_out(kind, order, before, invoices_of), [&](mlDMA invoice) {
    return serves_new_lines(kind, order, before, invoice) && is_edited_elsewhere(b.database, invoice);
  });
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
