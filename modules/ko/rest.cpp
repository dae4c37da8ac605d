// What an order comes to, for other modules. They leave its address in `handover` and find the answer in
// `request_text`.
#include "ko.h"
#include "rightskit/rightskit.h"
#include "scriptcomp/bindings.h"
#include "tables/ko.h"

static record_ptr asked_order() { return get::read(T_ORDER, current_pws()->handover); }

static int answer(const std::string& text) {
  PWS* task = current_pws();
  text_copy_max(task->request_text, text.c_str(), sizeof task->request_text - 1);
  return 0;
}

// As ordered, with its tax and 4 decimals. Here a line without a quantity is worth nothing.
int order_price() {
  const record_ptr order = asked_order();
  if (!order) return answer("0");
  const order_lines lines = lines_of(order.get());
  const amount rate = tax_rate_of(order.get());
  amount total = 0;
  for (int line = 1; line <= lines.prices.lines(); ++line) {
    const amount worth =
        scaled_product(lines.prices.number(line), lines.quantities.quantity(line), quantity_one);
    total += worth;
    if (lines.taxable[line] != "N") total += scaled_product(worth, rate, rate_one);
  }
  return answer(std::to_string(total));
}

// What is still to be shipped, in cents.
int open_total() {
  const record_ptr order = asked_order();
  const order_sums rest = order ? rest_of(order.get()) : order_sums{};
  return answer(std::to_string(rest.subtotal) + "," + std::to_string(rest.tax) + "," +
                std::to_string(rest.total));
}

// A price in `request_text`, from the screen's decimals to the four of the record, and back.
int price_from_screen() {
  const char* price = current_pws()->request_text;
  return *price ? answer(std::to_string(price_in_record(order_block(), text_to_int64(price)))) : 0;
}
int price_to_screen() {
  const char* price = current_pws()->request_text;
  const amount per_shown = units_in_shown_price(order_block());
  return *price ? answer(std::to_string(text_to_int64(price) / per_shown)) : 0;
}

// For the forms, which show the screen's figures: the amount of a line; 0 the subtotal, -1 the tax, -2 the
// total
static amount order_figure(mlDMA address, int line) {
  const record_ptr order = get::read(T_ORDER, address);
  if (!order) return 0;
  const order_lines lines = told_lines_of(order.get());
  if (line > 0) return worth_of(lines, line);
  const order_sums sums = add_up(lines, tax_rate_of(order.get()), is_quotation(order.get()));
  return line == 0 ? sums.subtotal : line == -1 ? sums.tax : sums.total;
}

static int may_open_orders(int quotations) {
  const flag_scope quiet(current_pws(), flag::quiet);
  return user_has_right(area::sales, quotations ? right_to::quotations : right_to::sales_orders, may::open);
}

[[maybe_unused]] static const bool bound[] = {zex_bind("order_figure", order_figure),
                                              zex_bind("may_open_orders", may_open_orders)};
