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

// Those that its invoices may know, and that are gone or for other goods now. `were`: what they were for.
static std::vector<int> lost_lines(const order_kind& kind, const record_buffer* order, const column& ids,
                                   const std::vector<line_goods>& were) {
  const std::vector<line_goods> are = goods_on_lines(order, kind.order, column(order, kind.line_id).lines());
  std::vector<int> lost;
  for (int line = 1; line <= ids.lines(); ++line) {
    const int now = line_numbered(kind, order, ids[line]);
    if (!ids[line].empty() && (!now || !are_the_same(were[line], are[now]))) lost.push_back(line);
  }
  return lost;
}

// What the invoices have brought, by line of the order as it was. A new line (0) has had nothing, and those
// of a standing order neither.
struct brought_before {
  std::vector<amount> had;
  std::vector<record_ptr> with_more;  // invoices that have brought more than the lines had that are left
};
static brought_before brought_by(const std::vector<mlDMA>& invoices, const order_kind& kind,
                                 const record_buffer* order, const record_buffer* before) {
  const column ids(before, kind.line_id);
  brought_before all{.had = std::vector<amount>(ids.lines() + 1), .with_more = {}};
  for (const mlDMA address : invoices) {
    record_ptr invoice = read_of(order->database, kind.invoices, address);
    if (has_another_order(kind, before, invoice.get())) continue;
    if (!is_tracked(kind, before)) {
      occ_put_text(invoice.get(), kind.served_line, 0, "0");
      occ_put_text(invoice.get(), kind.served_quantity, 0, "");
    }
    const std::vector<amount> served = served_by(kind, invoice.get(), ids);
    amount more = quantity_brought(kind, order, invoice.get());
    for (int line = 1; line <= ids.lines(); ++line) {
      all.had[line] += served[line];
      if (line_numbered(kind, order, ids[line])) more -= served[line];
    }
    if (more) all.with_more.push_back(std::move(invoice));
  }
  return all;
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

// What has come too many on one line serves others that wait for the same goods (share_excess). When one of
// them is lost, the others have just their own again, and share that as well as what the lost one had. So do
// all lines of an order that was a standing one.
//
// Gives the invoices that serve other lines now, as they must be stored.
static std::vector<record_ptr> share_out_anew(const order_kind& kind, record_buffer* order,
                                              const record_buffer* before, invoices_of_order invoices_of) {
  if (!is_tracked(kind, order) || !day_in(before, kind.last_used)) return {};
  const bool was_standing = !is_tracked(kind, before);
  const column had_ids(before, kind.line_id), wanted(before, kind.order.ordered);
  const std::vector<line_goods> were = goods_on_lines(before, kind.order, had_ids.lines());
  const std::vector<int> lost = lost_lines(kind, order, had_ids, were);
  if (lost.empty() && !was_standing) return {};

  auto [had, invoices] = brought_by(invoices_of(before), kind, order, before);
  open_lines lines(kind, order);
  const column waited = lines.open, ids(order, kind.line_id);
  const std::vector<line_goods> goods = goods_on_lines(order, kind.order, lines.lines());
  const auto has_excess = [&](int line) { return had[line] > std::max<amount>(wanted.quantity(line), 0); };
  for (int line = 1; line <= lines.lines(); ++line) {
    bool has_lost = false, is_shared = false;  // a line for the same goods
    for (int n = 1; n <= had_ids.lines(); ++n) {
      if (!are_the_same(were[n], goods[line])) continue;
      const bool is_lost = std::ranges::count(lost, n);
      has_lost |= is_lost;
      is_shared |= has_excess(n) || (is_lost && had[n]);
    }
    if (was_standing || (has_lost && is_shared))
      lines.put_rest(line, lines.ordered.quantity(line) - had[line_numbered(kind, before, ids[line])]);
  }
  share_excess(lines, goods);
  lines.put_into(kind, order);
  for (const record_ptr& invoice : invoices) {
    reopen_lines(kind, order, invoice.get());
    bring_to_lines(kind, order, invoice.get(), invoice.get());
  }
  wait_for_no_more(kind, order, waited);
  return std::move(invoices);
}

void deliver_to_new_lines(const order_kind& kind, record_buffer* order, const record_buffer* before,
                          invoices_of_order invoices_of) {
  for (const record_ptr& changed : share_out_anew(kind, order, before, invoices_of)) {
    record_ptr invoice = lock_of(order->database, kind.invoices, head_of(changed.get())->address);
    if (!invoice) return;
    keep_delivery(kind, invoice.get(), changed.get());
    rcwrtd(order->database, invoice);
  }
}

bool may_deliver_to_new_lines(const order_kind& kind, document_block& b, invoices_of_order invoices_of) {
  if (!b.doc_address || !day_in(b.working_record, kind.last_used)) return true;
  const filing f = draft_filing(b);
  cap_open_quantities(kind, f.record.get(), f.old_record.get());
  return std::ranges::none_of(share_out_anew(kind, f.record.get(), f.old_record.get(), invoices_of),
                              [&](const record_ptr& invoice) {
                                return is_edited_elsewhere(b.database, head_of(invoice.get())->address);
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
