// What programs of dealers call: support/conduit/README.md tells what each field of a request and its answer
// is. The request is the calling task's own record, and becomes the answer.
#include "dealers.h"

#include "alerts/alerts.h"
#include "get/common.h"
#include "hidden.h"
#include "modules/document/finding.h"
#include "modules/seed_sales/sums.h"
#include "rightskit/rightskit.h"
#include "tables/lot.h"
#include "tables/name.h"
#include "tables/variety.h"

using text = seed_order::text;
using value = seed_order::value;

namespace {

// Gives back false so that a check can end with "return refuse(...)". In the functions that return
// int, that false becomes the 0 which the calling program gets.
bool refuse(const std::string& why) {
  show_alert(alert::plain, why.c_str());
  return false;
}

// "12.5", "-3". Clerks' fields are more lenient, but they see what becomes of it.
bool is_number(std::string_view typed) {
  constexpr std::size_t most_digits = 8;  // of whole units: more than that, times a price, is no money
  const auto are_digits = [](std::string_view text) {
    return text.find_first_not_of("0123456789") == text.npos;
  };
  if (typed.starts_with('-')) typed.remove_prefix(1);
  // "12.5" splits into "12" and "5". Without a point, find gives npos, so all of it is whole; min
  // then keeps the start of the decimals within the text, as substr throws when it starts past the
  // end.
  const std::string_view whole = typed.substr(0, typed.find('.')),
                         decimals = typed.substr(std::min(whole.size() + 1, typed.size()));
  // At least one digit has to be there: "5." and ".5" pass, while "", "-" and "." don't. A second
  // point stays among the decimals and fails as no digit, and so does a second minus.
  return whole.size() + decimals.size() && whole.size() <= most_digits && are_digits(whole) &&
         are_digits(decimals);
}

// What the caller names -------------------------------------------------------------------------------------

bool is_in(table_slot table, mlDMA address) {
  // An address comes from outside and may point into another table, so the record itself is read
  // to see where it belongs.
  return belongs_to(record_ptr(rcred(current_database(), address)).get(), table);
}

// It copies nothing, it only reads the record it points to. As that record also becomes the
// answer, whatever is needed from the request has to be read before the answer is cleared or
// written over.
struct dealer_request {
  record_buffer* r;

  std::string words(int field, int line = 1) const { return get::trimmed(text_in(r, field, line)); }
  // A line may name its item by address only or by text only, so the longer of the two counts
  // holds. Lines beyond the last item aren't looked at, whatever their other fields say.
  int lines() const { return std::max(occ_count_values(r, 14), occ_count(r, 14)); }

  // By its address or, where that is 0, by its code. 0: there is none.
  mlDMA named(table_slot table, int index, int field, int line = 1) const {
    // An address decides alone: if it belongs to another table the result is 0, and the code
    // beside it isn't tried.
    if (const mlDMA address = occ_value(r, field, line)) return is_in(table, address) ? address : 0;
    const std::string code = get::upper(words(field, line));
    return code.empty() ? 0 : get::find_exact(table, index, code);
  }
  mlDMA name(int field, int line = 1) const { return named(T_NAME, name::index::code, field, line); }
  mlDMA order(int line = 1) const { return named(T_SEED_ORDER, seed_order::index::number, 1, line); }
  std::string item(int line) const {  // as a clerk types it: VARIETY.LOT
    const mlDMA address = occ_value(r, 14, line);
    if (!address) return get::upper(words(14, line));
    // An address may be that of a variety or of a lot. Any other gives an empty text, which
    // take_figures answers with "which variety?".
    const bool is_known = is_in(T_ITEM, address) || is_in(T_LOT, address);
    return is_known ? seed_goods(address, current_database()).number() : "";
  }
  // Blank means neither an address nor a text in these fields. A line with only a quantity isn't
  // blank, so it goes on to take_line and is refused there for want of a variety.
  bool is_blank(int line) const {
    constexpr int of_line[] = {11, 12, 13, 14, 15, 16, 17, 18, 19, 27};
    return std::ranges::none_of(
        of_line, [&](int field) { return occ_value(r, field, line) || !words(field, line).empty(); });
  }
};

// The head --------------------------------------------------------------------------------------------------

bool take_name(const hidden_order& order, const dealer_request& request, const char* label, int field,
               const char* what) {
  const mlDMA name = request.name(field);
  const bool is_named = !request.words(field).empty() || occ_value(request.r, field, 1);
  // Nothing named is fine and leaves what the order has. It is refused only when the caller gave a
  // code or an address that leads to no record.
  if (!name) return !is_named || refuse(std::string("There is no such ") + what + ".");
  // The same name isn't typed again, so an update that sends back the customer it was given
  // doesn't set off what typing a customer does.
  if (labelled(label).link() == name) return true;
  order.type(label, get::number_of(T_NAME, name), "name");
  return labelled(label).link() == name;  // else it was told why not
}

bool take_day(const dealer_request& request, const char* label, int field) {
  std::string date = request.words(field);
  // "04/15/2030" is read as "04152030". An empty date leaves the day that the order has, and day 0
  // stands for a text that couldn't be read.
  std::erase(date, '/');
  if (date.empty()) return true;
  const std::uint16_t day = date_text_to_day(date.c_str());
  if (!day) return refuse(request.words(field) + " is no date.");
  labelled(label).put_day(day);
  return true;
}

// He has comments of his own, which stay.
void add_comment(const std::string& comment) {
  const field comments = labelled("CO");
  const column there(0, comments);
  // Only a comment that isn't there yet goes below the last one, so sending the same request twice
  // doesn't double it.
  if (!comment.empty() && std::ranges::find(there.texts, comment) == there.texts.end())
    comments.put(comment, there.lines() + 1);
}

bool take_head(const hidden_order& order, const dealer_request& request) {
  // The && chain stops at the first refusal, so the caller is told of one mistake at a time, and
  // nothing after it is typed.
  const bool is_sound = take_day(request, "OD", 2) && take_day(request, "SD", 7) &&  // taxes are of that day
                        take_name(order, request, "NA", 3, "customer") &&
                        take_name(order, request, "ST", 4, "ship-to");
  if (!is_sound) return false;
  // take_name lets a missing customer pass, because an order that is being updated already has
  // one. Here a new order without a customer is caught.
  if (!labelled("NA").link()) return refuse("Which customer is the order for?");
  // Empty words are skipped, so a field that the caller leaves out keeps its present text and
  // isn't wiped.
  for (const auto& [label, field] : {std::pair{"SV", 5}, {"OB", 6}})
    if (const std::string words = request.words(field); !words.empty()) order.type(label, words, nullptr);
  add_comment(request.words(8));
  return true;
}

// Lines -----------------------------------------------------------------------------------------------------

bool take_figures(const hidden_order& order, const dealer_request& request, int from, int line) {
  // "from" is the line in the request and "line" the one in the order; they differ once empty or
  // extra lines come between. Messages name the request's line, which is the one the caller knows.
  const std::string place = "Line " + std::to_string(from) + ": ";
  const std::string quantity = request.words(12, from);
  // The price is checked here too, although take_prices types it only after all lines stand. By
  // then it is too late to refuse a line for it.
  for (const std::string& figure : {quantity, request.words(17, from)})
    if (!is_figure(figure, from)) return false;
  // Skips what the caller left empty, so that whatever the program fills in by itself remains.
  const auto type = [&](const char* label, int field, const char* function) {
    if (const std::string typed = get::upper(request.words(field, from)); !typed.empty())
      order.type(label, typed, function, line);
  };
  type("UM", 13, "unit_of_measure");
  // Typing gives no result of its own. A unit that was refused shows only by the field still being
  // empty, though the request had one.
  if (labelled("UM").empty(line) && !request.words(13, from).empty())
    return refuse(place + request.words(13, from) + " is no unit.");
  if (!quantity.empty()) order.type("OQ", quantity, "quantity", line);
  const std::string item = request.item(from);
  order.type("IN", item, "inventory", line);
  if (!labelled("IN").link(line))
    return refuse(place + (item.empty() ? "which variety?" : item + " can't be ordered."));
  forget_typed(labelled("UM"), line);  // mostly it's the variety's own, as the program has read it
  type("PA", 15, "unit_of_measure");
  type("TR", 19, "fees");
  return true;
}

// What the stored order's mixes cost by their parts. A program that sends it back hasn't agreed on it.
std::vector<amount> reckoned_prices(const order_block& m) {
  std::vector<amount> all;
  // Reads the working record, so it has to run while the old lines are still there:
  // dealer_update_salesorder calls it before it removes them.
  for (const int mix : mixes_at_parts(m)) all.push_back(number_in(m.working_record, text::unit_price, mix));
  return all;
}

// Once all lines stand, and from the last one up: a mix costs what the parts below it do until somebody says
// otherwise.
void take_prices(const hidden_order& order, const dealer_request& request, const std::vector<int>& taken,
                 const std::vector<amount>& reckoned) {
  sold_lines lines(order.block());
  // n counts the request's lines from 1, and taken[n - 1] is where that line stands in the order.
  for (int n = std::ssize(taken); n; --n) {
    char price[60];
    text_copy_max(price, request.words(17, n).c_str(), 19);
    // Without a price in the request, the one that the order has worked out stays.
    if (!*price) continue;
    // Prices are kept as whole numbers with four decimals, so "12.5" becomes 125000. Only in that
    // form can it be compared with the reckoned prices.
    num_text_scale_up(price, 4, sizeof price - 1);
    // For new orders and added lines the list is empty, so every price given counts as agreed. In
    // an update, a mix sent back at 125000 that was reckoned at 125000 isn't typed, and so goes on
    // following its parts. Ordinary lines get their price either way.
    const bool is_agreed = std::ranges::find(reckoned, text_to_int64(price)) == reckoned.end();
    if (is_agreed || !lines.is_mix(taken[n - 1])) order.type("UP", price, "quantity", taken[n - 1]);
  }
}

// A refusal leaves the lines typed so far on the hidden order. That does no harm to the stored
// one, as the callers then return before they file.
bool take_line(const hidden_order& order, const dealer_request& request, int from, int line) {
  if (const mlDMA user = request.name(11, from))
    order.type("EU", get::number_of(T_NAME, user), "name", line);
  else if (!request.words(11, from).empty())
    return refuse("Line " + std::to_string(from) + ": there is no such end user.");
  if (!take_figures(order, request, from, line)) return false;
  for (const auto& [label, field] : {std::pair{"DE", 16}, {"RS", 18}, {"PRG", 27}})
    if (const std::string words = request.words(field, from); !words.empty())
      order.type(label, words, nullptr, line);
  return true;
}

// A mix is as much as the parts below it. One that was ordered otherwise may have got seed that isn't for it.
void tell_of_mixes(const order_block& m, const dealer_request& request, const std::vector<int>& taken) {
  sold_lines lines(m);
  for (int n = 1; n <= std::ssize(taken); ++n) {
    const std::string told = request.words(12, n), now = m.at.ordered.text(taken[n - 1]);
    // Compared as quantities and not as texts, so that another way of writing the same number
    // isn't reported. This only tells the caller: the order is filed with what the parts come to.
    if (told.empty() || !lines.is_mix(taken[n - 1]) || quantity_of(told.c_str()) == quantity_of(now.c_str()))
      continue;
    const std::string why = "Line " + std::to_string(n) + ": the parts of this mix come to " + now +
                            ", not " + told + ". An empty line parts it from what is below.";
    show_alert(alert::plain, why.c_str());
  }
}

// Tells where each of them stands: a line may have brought another one, as a deposit. What comes right below
// a mix would become a part of that, so an empty line comes between. The request may have such lines, too.
bool take_lines(const hidden_order& order, const dealer_request& request, std::vector<int>& taken,
                const std::vector<amount>& reckoned = {}) {
  const order_block& m = order.block();
  const int behind = last_line(m);
  sold_lines before(m);
  bool is_parted = behind && (before.is_mix(behind) || before.mix_above(behind));
  for (int n = 1; n <= request.lines(); ++n) {
    // last_line is asked anew each time, since typing a line may have added more than one. Example
    // for a new order with a mix, a blank line and a variety: the mix goes to 1; the blank gets 2,
    // where nothing is typed, so last_line is still 1; the variety goes to 1 + 1 + 1 = 3.
    taken.push_back(last_line(m) + 1 + is_parted);
    is_parted = request.is_blank(n);
    if (!is_parted && !take_line(order, request, n, taken.back())) return false;
  }
  // Prices wait until here because a mix is only known as such, with its parts, when the lines
  // below it are in place.
  take_prices(order, request, taken, reckoned);
  tell_of_mixes(m, request, taken);
  return true;
}

// The answer ------------------------------------------------------------------------------------------------

void answer_name(record_buffer* answer, int field, mlDMA address, int line = 1, int text = name::text::name) {
  if (!address) return;
  occ_put_text2(answer, field, line, text_in(get::read(T_NAME, address).get(), text).c_str());
  occ_put_value(answer, field, line, address);
}

// Reads the fields of the hidden order and not the request, so the caller gets what was really
// filed, with the number and address that the order has now.
void answer_head(record_buffer* answer, const order_block& m) {
  occ_put_text2(answer, 1, 1, labelled("ON").text().c_str());
  occ_put_value(answer, 1, 1, m.doc_address);
  occ_put_text2(answer, 2, 1, short_date(labelled("OD").day()).c_str());
  answer_name(answer, 3, labelled("NA").link());
  answer_name(answer, 4, labelled("ST").link());
  occ_put_text2(answer, 7, 1, short_date(labelled("SD").day()).c_str());
}

void answer_item(record_buffer* answer, int line, mlDMA variety) {
  const record_ptr r = get::read(T_ITEM, variety);
  if (!r) return;
  occ_put_value(answer, 14, line, variety);
  constexpr std::pair<int, int> texts[] = {
      {14, variety::text::number}, {20, variety::text::specie}, {21, variety::text::variety_name}};
  for (const auto& [field, text] : texts) occ_put_text2(answer, field, line, text_in(r.get(), text).c_str());
}

constexpr std::pair<int, const char*> whole_columns[] = {{12, "QO"}, {13, "UM"}, {15, "PA"}, {16, "DE"},
                                                         {18, "RS"}, {19, "TR"}, {27, "PRG"}};

void answer_lines(record_buffer* answer, const std::vector<int>& lines) {
  // Line n of the answer is for line n of the request, wherever that stands in the order.
  for (int n = 1; n <= std::ssize(lines); ++n) {
    answer_item(answer, n, labelled("IN").link(lines[n - 1]));
    if (const mlDMA user = labelled("EU").link(lines[n - 1])) occ_put_value(answer, 11, n, user);
  }
  // The binding "field" hides the type of that name, hence "::field". A column that this order's
  // screen doesn't have is passed over.
  for (const auto& [field, label] : whole_columns)
    if (const ::field from = labelled(label)) column(0, from).put_into(answer, field);
  occ_put_text2(answer, 24, 1, labelled("GT").text().c_str());
}

// A caller finds two lines in each field of a new order's answer: this one, and one that stands for the end.
void fill_up_lines(record_buffer* answer) {
  constexpr char end_of_lines[] = "\xF6";
  constexpr int first = 11, last = 23;
  constexpr auto no_record = static_cast<mlDMA>(-10);
  for (int field = first; field <= last; ++field) {
    occ_put_text2(answer, field, 2, end_of_lines);
    occ_put_value(answer, field, 2, no_record);
  }
}

// Part of it is delivered, or taken by other orders: new lines wouldn't know of that.
bool has_begun(const record_buffer* order) {
  // Orders that followed from this one settle it at once. Otherwise a single line is enough: 50
  // ordered with 30 open means that 20 are gone.
  if (occ_value(order, value::followers, 1)) return true;
  const column ordered(order, text::ordered), open(order, text::open);
  for (int n = 1; n <= ordered.lines(); ++n)
    if (ordered.quantity(n) > open.quantity(n, quantity_one)) return true;
  return false;
}

// A clerk may have tied the order's lines to contracts, or called some off. The program doesn't know of that.
struct drawing_line {
  // Both the addresses and the texts are kept, as put_linked needs the two together when the line
  // is drawn again.
  mlDMA variety, source, contract;
  std::string source_number, source_line, contract_number;
  amount called_off;  // 0: the line is wanted
};

std::vector<drawing_line> drawing_lines(const order_block& m) {
  std::vector<drawing_line> all;
  // These are copies, because the lines they come from are removed before draw_as_before uses
  // them.
  for (int line = 1; line <= last_line(m); ++line)
    all.push_back({m.at.item.link(line), m.at.source.link(line), m.own.contract.link(line),
                   m.at.source.text(line), m.at.source_line.text(line), m.own.contract.text(line),
                   is_called_off(m, line) ? m.at.ordered.quantity(line) : 0});
  return all;
}

// The program may have left lines out, or sorted them.
void draw_as_before(const order_block& m, std::vector<drawing_line> before) {
  for (int line = 1; line <= last_line(m); ++line) {
    const mlDMA variety = m.at.item.link(line);
    // Lines are matched by variety and not by their place. Each old line is erased once used, so
    // if a variety stood there twice, on contracts X and Y, its first new line gets X and its
    // second gets Y.
    const auto was = std::ranges::find(before, variety, &drawing_line::variety);
    if (!variety || was == before.end()) continue;
    m.at.source.put_linked(was->source_number, was->source, line);
    m.at.source_line.put(was->source_line, line);
    m.own.contract.put_linked(was->contract_number, was->contract, line);
    // The line is called off again only if its quantity is the same: 50 called off and 50 sent
    // back stays called off, while 60 counts as wanted.
    if (was->called_off && was->called_off == m.at.ordered.quantity(line)) add_line_code(m, "C", line);
    before.erase(was);
  }
}
}

mlDMA order_in_request(record_buffer* r) { return dealer_request{r}.order(); }

bool is_figure(const std::string& text, int line) {
  return text.empty() || is_number(text) ||
         refuse("Line " + std::to_string(line) + ": " + text + " is no number.");
}

int dealer_create_salesorder() {
  record_buffer* const answer = current_pws()->work_record;
  const dealer_request request{answer};
  hidden_order order;
  // In this request fields 1 and 2 are the customer and the end user, unlike in
  // dealer_create_salesorder2, where they are the order's number and date. Both are read now,
  // since rcclr empties the record further down.
  const mlDMA customer = order ? request.name(1) : 0, end_user = order ? request.name(2) : 0;
  // Gives 0 either way, but the message only comes when the hidden order could be opened.
  if (!customer) return order && refuse("Which customer is the order for?");
  order.type("NA", get::number_of(T_NAME, customer), "name");
  if (labelled("NA").link() != customer) return 0;
  if (end_user) order.type("EU", get::number_of(T_NAME, end_user), "name");
  if (!order.file()) return 0;
  // Cleared only after the order is filed: until then a failure returns with the request as the
  // caller sent it.
  rcclr(answer);
  answer_head(answer, order.block());
  for (const auto& [label, field] : {std::pair{"SV", 5}, {"OB", 6}, {"CO", 8}})
    occ_put_text2(answer, field, 1, labelled(label).text().c_str());
  answer_name(answer, 11, labelled("EU").link(), 1, name::text::code);
  answer_lines(answer, {1});
  column(0, labelled("UP")).put_into(answer, 17);
  // Has to come last, after the columns are put into the answer, so that the second lines it
  // writes stay.
  fill_up_lines(answer);
  return 1;
}

int dealer_create_salesorder2() {
  record_buffer* const answer = current_pws()->work_record;
  const dealer_request request{answer};
  hidden_order order;
  if (!order) return 0;
  if (const std::string number = get::upper(request.words(1)); !number.empty()) {
    // A number given by the caller is marked as typed, the way a clerk's would be. Without one,
    // the order is left to get its own.
    labelled("ON").put(number);
    order.block().number_typed = true;
  }
  std::vector<int> lines;
  // Nothing is filed unless the head and all lines were accepted. The request isn't cleared here,
  // so fields which the answer doesn't write still hold what the caller sent.
  if (!take_head(order, request) || !take_lines(order, request, lines) || !order.file()) return 0;
  answer_head(answer, order.block());
  answer_lines(answer, lines);
  return 1;
}

int dealer_update_salesorder() {
  record_buffer* const answer = current_pws()->work_record;
  const dealer_request request{answer};
  const mlDMA address = request.order();
  hidden_order order;
  if (!address || !order || !order.show(address, change::yes)) return 0;
  order_block& m = order.block();
  // Comes before anything is typed or removed.
  if (has_begun(m.working_record))
    return refuse("Part of this order is delivered. Its lines can't be replaced any more.");
  // Kept from before take_head, which may put another customer in its place. The comparison below
  // needs the old one.
  const mlDMA customer = m.at.customer.link();
  if (!take_head(order, request)) return 0;
  const field program = labelled("PRG");
  // The programs, the drawings and the reckoned prices are all taken from the old lines, so these
  // steps have to stay above the loop that removes them.
  const column programs(0, program);
  const std::vector<drawing_line> drawn = drawing_lines(m);
  const std::vector<amount> reckoned = reckoned_prices(m);
  // From the last line up, so that removing one can't move another that is still to be removed.
  for (int line = last_line(m); line; --line) remove_line(m, line);
  std::vector<int> lines;
  if (!take_lines(order, request, lines, reckoned)) return 0;
  for (const int line : lines)
    if (program.empty(line)) program.put(programs[line], line);  // told once, when the order was made
  // Sources and contracts are put back only for the same customer; for another one the lines stay
  // as they were just typed.
  if (m.at.customer.link() == customer) draw_as_before(m, drawn);
  if (!order.file()) return 0;
  answer_lines(answer, lines);
  return 1;
}

int dealer_add_line_items() {
  record_buffer* const answer = current_pws()->work_record;
  const dealer_request request{answer};
  const mlDMA address = request.order();
  hidden_order order;
  if (!address || !order || !order.show(address, change::yes)) return 0;
  std::vector<int> lines;
  // Existing lines aren't touched, so unlike in an update it doesn't matter here whether part of
  // the order is delivered.
  if (!take_lines(order, request, lines) || !order.file()) return 0;
  answer_lines(answer, lines);
  return 1;
}

// Looking at orders -----------------------------------------------------------------------------------------

namespace {

const char* yes_or_no(const record_buffer* order, const char* code) {
  return list_shares_item(occ_text(order, text::status, 1), code) ? "1" : "0";
}

// 125000 is "12.50", 125010 is "12.501".
std::string price_text(const record_buffer* order, int line) {
  char price[40];
  text_copy_max(price, occ_text(order, text::unit_price, line), 30);
  if (!*price) return "";
  std::string shown = num_text_scale_down(price, 4, sizeof price - 1);
  // Four decimals come out of the scaling, and at most two zeros are dropped: "12.5000" becomes
  // "12.50", and "12.5010" loses just one. At least two decimals remain.
  for (int n = 0; n < 2 && shown.ends_with('0'); ++n) shown.pop_back();
  return shown;
}

bool is_hidden_from_user(const order_block& m, const record_buffer* order) {
  return m.kind->refuses && m.kind->refuses(m, order, true);
}

}

int dealer_list_salesorders() {
  record_buffer* const answer = current_pws()->work_record;
  // Has to be looked up before rcclr, which empties the very record that names the customer.
  const mlDMA customer = dealer_request{answer}.name(1);
  hidden_order screen;
  rcclr(answer);
  // A customer who isn't found gives an empty list and still 1; 0 means that the hidden order
  // couldn't be opened.
  if (!screen || !customer) return screen ? 1 : 0;
  index_cursor orders(screen.block().database, get::index_in(T_SEED_ORDER, seed_order::index::customer));
  orders.is(customer);
  int n = 0;
  for (mlDMA at = orders.first(); at; at = orders.next()) {
    const record_ptr order(rcred(screen.block().database, at));
    // Orders that can't be read or that this user may not see are skipped before n goes up, so the
    // list has no gaps that would give them away.
    if (!order || is_hidden_from_user(screen.block(), order.get())) continue;
    occ_put_text2(answer, 1, ++n, text_in(order.get(), text::number).c_str());
    occ_put_value(answer, 1, n, at);
    occ_put_text2(answer, 2, n, short_date(day_in(order.get(), seed_order::fixed::date)).c_str());
    occ_put_text2(answer, 3, n, yes_or_no(order.get(), "4"));
    occ_put_text2(answer, 4, n, yes_or_no(order.get(), "0"));
    // Only the first line's end user is shown, even if other lines have another.
    const record_ptr user = get::read(T_NAME, occ_value(order.get(), value::end_user, 1));
    occ_put_text2(answer, 5, n, text_in(user.get(), name::text::code).c_str());
  }
  return 1;
}

int dealer_get_salesorder() {
  record_buffer* const answer = current_pws()->work_record;
  const mlDMA address = dealer_request{answer}.order();
  hidden_order screen;
  if (!address || !screen || !screen.show(address, change::no)) return 0;
  const record_buffer* const order = screen.block().working_record;
  rcclr(answer);
  occ_put_text2(answer, 1, 1, text_in(order, text::number).c_str());
  occ_put_value(answer, 1, 1, address);
  occ_put_text2(answer, 2, 1, short_date(day_in(order, seed_order::fixed::date)).c_str());
  // Here the names are answered by their codes, while answer_head gives the names in full.
  answer_name(answer, 3, occ_value(order, value::customer, 1), 1, name::text::code);
  answer_name(answer, 4, occ_value(order, value::ship_to, 1), 1, name::text::code);
  constexpr std::pair<int, int> of_head[] = {{5, text::ship_via}, {6, text::ordered_by}, {8, text::comments}};
  for (const auto& [field, from] : of_head) occ_put_text2(answer, field, 1, text_in(order, from).c_str());
  occ_put_text2(answer, 7, 1, short_date(day_in(order, seed_order::fixed::ship_date_first)).c_str());
  occ_put_text2(answer, 9, 1, yes_or_no(order, "4"));
  occ_put_text2(answer, 10, 1, yes_or_no(order, "0"));
  // The answer's lines are the order's own, empty ones included, so the loop and the whole columns
  // below agree on every line number.
  for (int n = 1; n <= last_line(screen.block()); ++n) {
    answer_item(answer, n, occ_value(order, value::variety, n));
    answer_name(answer, 11, occ_value(order, value::end_user, n), n, name::text::code);
    occ_put_text2(answer, 17, n, price_text(order, n).c_str());
  }
  constexpr std::pair<int, int> of_lines[] = {
      {12, text::ordered}, {13, text::unit},      {15, text::package}, {16, text::description},
      {18, text::rs},      {19, text::treatment}, {27, text::prg}};
  for (const auto& [field, from] : of_lines) column(order, from).put_into(answer, field);
  occ_put_text2(answer, 24, 1, labelled("GT").text().c_str());
  return 1;
}

// It has never voided anything: dealer_finalize_salesorder does.
int dealer_void_salesorder() {
  constexpr int place_of_order = 3;
  // The order is named in the third line of field 1. Whether it is found or can be shown makes no
  // difference to the result.
  const mlDMA address = dealer_request{current_pws()->work_record}.order(place_of_order);
  hidden_order screen;
  if (screen && address) screen.show(address, change::no);
  return 1;
}

static bool add_status(int db, mlDMA address, const char* code) {
  // The record is read again under a lock and only then changed, so the code is added to the
  // status as it is now and not as it was when the order was shown.
  record_ptr order = lock_of(db, T_SEED_ORDER, address);
  if (!order) return false;
  char codes[100];
  text_copy_max(codes, occ_text(order.get(), text::status, 1), sizeof codes - 1);
  list_add_item(codes, sizeof codes - 1, code);
  occ_put_text2(order.get(), text::status, 1, codes);
  return rcwrtd(db, order) != 0;
}

int dealer_finalize_salesorder() {
  const record_buffer* const request = current_pws()->work_record;
  const mlDMA address = dealer_request{current_pws()->work_record}.order();
  // The second line of field 1 asks for voiding, either by an address other than 0 or by the text
  // "1".
  const bool voids = occ_value(request, 1, 2) || text_in(request, 1, 2) == "1";
  hidden_order order;
  if (!address || !order || !order.show(address, change::no)) return 0;
  order_block& m = order.block();
  // An order that already has this code is left as it is and reported as done, so a repeated call
  // doesn't fail.
  if (*yes_or_no(m.working_record, "0") == '1') return 1;
  const int db = m.database;
  if (is_edited_elsewhere(db, address) || !user_has_right(area::sales, right_to::sales_orders, may::edit))
    return 0;
  if (!voids) return all_or_nothing(db, [&] { return add_status(db, address, "4"); });
  // may_void is asked before anything is written. Voiding and the status then go through one
  // all_or_nothing, so a status that can't be written doesn't leave the order half done.
  return may_void(m) && all_or_nothing(db, [&] { return void_document(m) && add_status(db, address, "4"); });
}

int WebOrderSeed() { return 0; }
