// Kits on the lines of a sale. A kit's components stand right below it, and the column "KT" tells what each
// line is to its kit.
#include "alerts/alerts.h"
#include "credits.h"
#include "modules/document/line_figures.h"
#include "modules/document/records.h"
#include "modules/document/typed.h"
#include "orders.h"
#include "selling.h"
#include "tables/inventory.h"

// What a line is --------------------------------------------------------------------------------------------

static constexpr std::uint32_t own_cost = bit_of(kit_role::priced);  // or a cost that was typed

static std::uint32_t kit_flags(const sale_block& m, int line) {
  return flags_from_text(m.at.kit.text(line).c_str());
}

static void put_kit_flags(const sale_block& m, std::uint32_t flags, int line) {
  char letters[64];
  m.at.kit.put(flags_to_text(flags, letters), line);
}

kit_role role_of(const sale_block& m, int line) {
  return role_among([&](int n) { return kit_flags(m, n); }, [&](int n) { return m.at.price.number(n); },
                    line);
}

static void put_role(const sale_block& m, kit_role role, int line) {
  const std::uint32_t kept = role_of(m, line) == kit_role::priced ? 0 : kit_flags(m, line) & own_cost;
  put_kit_flags(m, kept | (role == kit_role::none ? 0 : bit_of(role)), line);
}

// One letter stands for that, and for the components of a kit without a price.
bool has_typed_cost(const sale_block& m, int line) {
  return kit_flags(m, line) & own_cost && role_of(m, line) != kit_role::priced;
}
amount shipped_quantity(const column& shipped, const column& ordered, int line) {
  return shipped.quantity(line, ordered[line].empty() ? quantity_one : 0);
}

bool has_typed_cost(const column& kits, const column& prices, int line) {
  return flags_from_text(kits[line].c_str()) & own_cost && role_of(kits, prices, line) != kit_role::priced;
}

void mark_cost_typed(const sale_block& m, bool typed, int line) {
  if (role_of(m, line) == kit_role::priced) return;
  put_kit_flags(m, (kit_flags(m, line) & ~own_cost) | (typed ? own_cost : 0), line);
}

bool is_component(const sale_block& m, int line) { return role_of(m, line) > kit_role::kit; }

bool is_paid_with_kit(const sale_block& m, int line) {
  const kit_role role = role_of(m, line);
  return role == kit_role::included || role == kit_role::rolled_up;
}

int kit_above(const sale_block& m, int line) {
  while (--line > 0 && role_of(m, line) != kit_role::kit) {
  }
  return line;
}

int last_component(const sale_block& m, int kit) {
  while (is_component(m, kit + 1)) ++kit;
  return kit;
}

void join_kit(const sale_block& m, int line) {
  if (line < 2 || role_of(m, line) != kit_role::none || role_of(m, line - 1) == kit_role::none) return;
  put_role(m, kit_role::priced, line);  // those below are known as such only through an unbroken row
  put_kit_flags(m, is_component(m, line + 1) ? bit_of(role_of(m, line + 1)) : 0, line);
}

// An item and its components --------------------------------------------------------------------------------

void remove_components(sale_block& m, int kit) {
  if (role_of(m, kit + 1) == kit_role::rolled_up) clear_money(m, m.at.price, kit);
  for (int line = last_component(m, kit); line > kit; --line) remove_line(m, line);
  put_role(m, kit_role::none, kit);
}

struct kit_part {
  mlDMA item;  // 0: only a text
  amount in_one;
  std::string name;
};

// A kit in the kit that has no price of its own is sold as its components.
static bool is_resolved(const record_ptr& component) {
  return has_flag(component, inventory::flags::open_kit) &&
         text_in(component.get(), inventory::text::price).empty();
}

static void add_parts(const record_ptr& kit, amount kits, std::vector<kit_part>& parts, int depth = 0) {
  constexpr int deepest = 9;
  for (int n = 1;; ++n) {
    const mlDMA address = occ_value(kit.get(), inventory::value::components, n);
    const std::string quantity = text_in(kit.get(), inventory::text::component_quantity, n),
                      name = text_in(kit.get(), inventory::text::component_name, n);
    if (!address && quantity.empty() && name.empty()) return;
    const record_ptr component = get::read(T_ITEM, address);
    const amount in_one = rounded_product(text_to_int64(quantity.c_str()), kits, quantity_one);
    if (component && depth < deepest && is_resolved(component))
      add_parts(component, in_one, parts, depth + 1);
    else if (component || !address)
      parts.push_back({address, in_one, name});
  }
}

// A kit with a price includes its components. With a price of 0 each is charged by itself, and without any
// theirs add up to the kit's.
int open_kit(sale_block& m, const record_ptr& kit, int kit_line) {
  const sale_fields& at = m.at;
  put_role(m, kit_role::kit, kit_line);
  price_line(m, kit_line);
  std::vector<kit_part> parts;
  add_parts(kit, quantity_one, parts);
  if (parts.empty()) {
    show_alert(alert::plain, "Not a kit");
    return kit_line;
  }

  const kit_role role = at.price.number(kit_line)  ? kit_role::included
                        : at.price.empty(kit_line) ? kit_role::rolled_up
                                                   : kit_role::priced;
  const std::string print_code = get::setting("PRINT KIT LINES").substr(0, 3);
  int line = kit_line;
  for (const kit_part& part : parts) {
    insert_line(m, ++line);
    at.line_codes.put(print_code, line);
    if (part.item || part.in_one) {
      const amount kits = ordered_quantity(m, kit_line), shipped = at.shipped.quantity(kit_line, kits);
      at.ordered.put_quantity(rounded_product(part.in_one, kits, quantity_one), line);
      at.shipped.put_quantity(rounded_product(part.in_one, shipped, quantity_one), line);
    }
    put_item(m, part.item, {}, line);
    put_role(m, role, line);
    price_line(m, line);
    if (!part.name.empty()) at.description.put(part.name, line);
  }
  settle_line(m, kit_line);
  return line;
}

static bool is_open_kit(const sale_block& m, int line) {
  return has_flag(get::read(T_ITEM, m.at.item.link(line)), inventory::flags::open_kit);
}

// A kit among them stays closed: its own components have no lines.
static void price_components_too(sale_block& m, int line) {
  int first = line;
  while (role_of(m, first - 1) == kit_role::included) --first;
  for (; role_of(m, first) == kit_role::included; ++first) {
    if (is_open_kit(m, first)) continue;
    put_role(m, kit_role::none, first);
    if (first != line) price_again(m, first);
  }
  price_line(m, line);
}

int price_item(sale_block& m, const record_ptr& item, int line) {
  if (role_of(m, line) == kit_role::kit) remove_components(m, line);
  if (has_flag(item, inventory::flags::open_kit) && m.at.kit) return open_kit(m, item, line);
  const kit_role role = role_of(m, line);
  if (role == kit_role::unpriced)
    describe_line(m, item, line);
  else if (role == kit_role::included && !m.sale->kits_stay_closed &&
           ask_yes_no(message::caution, "The kit (above) has a price. Price the components too"))
    price_components_too(m, line);
  else
    price_line(m, line);
  return line;
}

// What is typed later ---------------------------------------------------------------------------------------

void price_again(sale_block& m, int line) {
  const flag_scope described(current_pws(), flag::keep_description);
  price_line(m, line);
}

// The components become lines like all others, each with its own price. A kit among them is opened.
void dissolve_kit(sale_block& m, int kit) {
  for (int line = last_component(m, kit); line > kit; --line) {
    const bool had_price = role_of(m, line) == kit_role::priced;
    put_role(m, kit_role::none, line);
    m.at.component_price.put("", line);
    if (is_open_kit(m, line)) {
      open_kit(m, get::read(T_ITEM, m.at.item.link(line)), line);
    } else if (!had_price) {
      forget_told(line_figures_of(m), line, {m.at.price, m.at.line_amount});  // typed for the kit
      price_again(m, line);
    }
  }
  put_role(m, kit_role::none, kit);
}

// Whether a quantity is typed for a component of a kit that didn't cost what its components came to before.
static bool has_agreed_price(const sale_block& m, int kit, int component) {
  const PWS* task = current_pws();
  const field ordered = m.at.ordered;
  if (task->curline != component || task->reqevent == field_event::delete_line || !was_edited()) return false;
  if (m.at.shipped.is_current()) return !is_rolled_up(m, kit);
  if (!ordered.is_current()) return false;
  const former_text before(ordered, component);
  return !is_rolled_up(m, kit);
}

// What was typed for the whole kit stays, however many of a component it has: now, on the order that it comes
// from, or before the document was filed.
void roll_up_from(sale_block& m, int component) {
  const int kit = kit_above(m, component);
  if (!kit) return;
  if (m.at.price.number(kit) && (has_typed_price(m, kit) || has_agreed_price(m, kit, component))) return;
  roll_up_kit(m, kit);
  calculate_line(m, kit);
}

// More of an item may come from stock of another cost. A stored invoice keeps the costs that it has: filing
// finds those of its goods. What a credit memo brings comes in at the cost that is shown.
void follow_with_cost(const sale_block& m, int line) {
  const bool has_taken_goods =
      m.doc_address && m.sale->charged != &sale_fields::ordered && !is_credit_memo(m.working_record);
  if (!has_taken_goods && m.at.item.link(line) && role_of(m, line) != kit_role::kit &&
      !has_typed_cost(m, line))
    put_issue_cost(m, line);
}

// One to each line. What the last has beyond that is still to be picked.
static void deal_out(field quantities, int first, int last) {
  amount left = 0;
  for (int line = first; line <= last; ++line) left += quantities.quantity(line);
  left = rounded_quotient(left, quantity_one) * quantity_one;
  for (int line = first; line <= last; ++line) {
    const amount own = line == last ? left : std::clamp(left, -quantity_one, quantity_one);
    quantities.put_quantity(own, line);
    left -= own;
  }
}

// Each piece with a serial number stands on a line of its own. Of fewer kits the last ones stay here.
static void keep_pieces_whole(sale_block& m, int kit) {
  const sale_fields& at = m.at;
  const auto is_next_piece = [&](int line) {
    return is_component(m, line) && at.item.link(line) == at.item.link(line - 1) && at.serial().link(line) &&
           at.serial().link(line - 1);
  };
  for (int first = kit + 1, last; is_component(m, first); first = last + 1) {
    for (last = first; is_next_piece(last + 1);) ++last;
    if (last == first) continue;
    for (const field quantities : {at.ordered, at.shipped}) deal_out(quantities, first, last);
    for (; last > first && !at.ordered.quantity(last); --last) remove_line(m, last);
    for (int line = first; line <= last; ++line) settle_line(m, line);
  }
}

// The last kits take along all that is left.
amount ordered_component::with(amount so_many_kits) const {
  const auto part = [this](amount of_kits) { return rounded_product(quantity, of_kits, kits); };
  return so_many_kits < open_kits ? std::min(part(so_many_kits), open_quantity)
                                  : open_quantity + part(so_many_kits - open_kits);
}

// `ordered` of the component go with so many kits `before`.
static amount scaled_component(const sale_block& m, int line, amount ordered, amount before, amount kits) {
  ordered_component on_order = m.sale->component_on_order
                                   ? m.sale->component_on_order(m, kit_above(m, line), line)
                                   : ordered_component{};
  // Later invoices have taken what was still open when this one was filed: its line says how much that was.
  const bool is_typed_here = is_typed(m.at.ordered, line) || is_typed(m.at.shipped, line);
  if (m.doc_address && !is_typed_here) {
    on_order.open_kits = before;
    on_order.open_quantity = ordered;
  }
  const bool is_as_ordered = on_order.kits > 0 && on_order.with(before) == ordered;
  return is_as_ordered ? on_order.with(kits) : rounded_product(ordered, kits, before);
}

// Components keep their proportion to the kit. On an order, what has been shipped of them stays so.
void scale_components(sale_block& m, int kit, amount ordered_before) {
  const sale_fields& at = m.at;
  for (int line = kit + 1, last = last_component(m, kit); line <= last; ++line) {
    if (at.ordered.empty(line) && at.shipped.empty(line)) continue;
    const amount ordered = at.ordered.quantity(line, at.shipped.quantity(line)),
                 shipped = scaled_component(m, line, ordered, ordered_before,
                                            at.shipped.quantity(kit, quantity_one));
    at.ordered.put_quantity(scaled_component(m, line, ordered, ordered_before, ordered_quantity(m, kit)),
                            line);
    if (m.sale->charged == &sale_fields::ordered && at.ordered.quantity(line) != ordered)
      follow_ordered(shown_order_of(m), ordered, line);
    else
      at.shipped.put_quantity(shipped, line);
    if (at.ordered.quantity(line) > ordered) test_stock(m, line);
    follow_with_cost(m, line);
    settle_line(m, line);
  }
  keep_pieces_whole(m, kit);
}

static wide_amount worth_of_components(const sale_block& m, int kit) {
  wide_amount worth = 0;
  for (int line = kit + 1; role_of(m, line) == kit_role::rolled_up; ++line)
    worth += wide_amount{m.at.component_price.number(line)} * m.at.ordered.quantity(line, quantity_one);
  return worth;
}

// What was offered to more decimals than the screen has may show a price that is cut off. Then the amount
// tells.
bool is_rolled_up(const sale_block& m, int kit) {
  const wide_amount worth = worth_of_components(m, kit), kits = ordered_quantity(m, kit);
  if (worth && m.at.line_amount.number(kit) == rounded_quotient(worth, units_in_cent)) return true;
  const amount price = current_pws()->has(flag::foreign_currency)
                           ? price_on_screen(m, in_document_currency(m, rounded_quotient(worth, kits)))
                           : rounded_quotient(worth, kits * units_in_shown_price(m));
  return m.at.price.number(kit) == price;
}

void roll_up_kit(const sale_block& m, int kit) {
  if (!kit || role_of(m, kit + 1) != kit_role::rolled_up) return;
  const wide_amount worth = worth_of_components(m, kit), kits = ordered_quantity(m, kit);
  if (current_pws()->has(flag::foreign_currency))
    put_price(m, rounded_quotient(worth, kits), kit);
  else
    m.at.price.put_number(rounded_quotient(worth, kits * units_in_shown_price(m)), kit);
  clear_money(m, m.at.line_amount, kit);
}
