// Orders and quotations that are taken over, as they were then. See open_orders.h.
#include "alerts/alerts.h"
#include "open_orders.h"
#include "tables/bq.h"
#include "tables/ko.h"

constexpr std::size_t completed_order = 1;  // whatever it was like before

// 0 stands for no order, completed_order for one that is completed and not voided, and a hash of
// what was taken over for others. std::hash need only agree within one run of the program, so
// states can't be compared across runs.
std::size_t state_of_order(const order_kind& kind, const record_buffer* order) {
  static_assert(ko::flags::voided == bq::flags::voided);
  if (!order) return 0;
  // Other flags are masked out: a change in them doesn't count.
  const std::int64_t flags = fixed_int(order, kind.flags) & (kind.completed | ko::flags::voided);
  if (flags == kind.completed) return completed_order;
  std::string state = std::to_string(flags) + ' ' + std::to_string(fixed_int(order, kind.last_used));
  const goods_fields& told = kind.order;
  for (const int text : {told.delivered, told.price, told.description, told.taxable})
    if (text) state += std::string(" ") + occ_text(order, text, 0);
  const auto add = [&](int value) {
    for (int line = value ? occ_count_values(order, value) : 0; line; --line)
      if (const mlDMA at = occ_value(order, value, line))
        state += ' ' + std::to_string(line) + ':' + std::to_string(at);
    state += ';';
  };
  std::ranges::for_each(told.goods, add);
  std::ranges::for_each(told.names, add);
  return std::hash<std::string>()(state);
}

bool order_is_as_noted(std::size_t& noted, std::size_t now, const std::string& order) {
  if (!noted || now == noted) return true;
  const char* what = !now                     ? " has been deleted "
                     : now == completed_order ? " has been completed "
                                              : " has been changed, or used for another document,\xFE";
  const std::string question = order + what + "since it was taken over - file anyway";
  if (!ask_yes_no(message::caution, question.c_str())) return refuse_filing(nullptr);
  // After a yes the same change isn't asked about again. A deleted order leaves 0 here, which
  // passes at the top.
  noted = now;
  return true;
}

void tell_lines_stay(const std::string& order) {
  show_alert(alert::plain, ("The lines stay as they are. " + order + " brings none").c_str());
}

void note_order(noted_orders& noted, field named, mlDMA order, std::size_t state, std::size_t prices) {
  const auto at =
      std::ranges::find_if(noted, [&](const noted_order& n) { return !n.order || n.order == order; });
  // An order noted before keeps its first note as long as the field still names it; once it was
  // taken out, a new note replaces the old one.
  if (at != noted.end() && (!at->order || !occ_locate_value(0, named, order))) *at = {order, state, prices};
}

bool orders_are_as_noted(int db, noted_orders& noted, const noted_kind& kind, field named) {
  for (auto& [order, state, prices] : noted) {
    // Orders that the user has removed from the field since don't matter any more.
    const int line = order ? occ_locate_value(0, named, order) : 0;
    if (!line) continue;
    const record_ptr now = read_of(db, kind.table, order);
    if (now && kind.serves && kind.serves(now.get(), prices)) continue;
    const std::string name = now ? kind.name(now.get()) : named.text(line);
    // `state` refers into `noted`, so a yes is kept there even if a later order is refused.
    if (!order_is_as_noted(state, now ? kind.state(now.get()) : 0, name)) return false;
  }
  return true;
}
