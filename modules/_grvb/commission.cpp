// Commission tax, which is kept back from what the vendor gets. It has a line of its own behind that of the
// variety: "ALFALFA commission tax @ 2.5%", with an amount below 0.
//
// A rate is a percentage of the line's amount, "2.5", or so much a unit, "0.50/B" or "1.20/50LB BAG". Letters
// may stand before it, and behind it the account in brackets.
#include "seedstock/commission.h"
#include <cmath>
#include <numeric>
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "grvb.h"
#include "seriesdefs/seriesdefs.h"
#include "tables/variety.h"

namespace {

// The text has neither the letters before the rate nor a percent sign at its end. The account
// stays empty if no brackets were typed.
struct commission_rate {
  std::string text;
  composite_account account;
};

// Bytes from 0x80 up count as letters, so that accented ones are skipped too. The cast is needed
// because char may be signed.
bool is_letter(char c) {
  return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || static_cast<unsigned char>(c) >= 0x80;
}

// "TX 2.5%[2160]" gives the text "2.5" and the account 2160. Only the first run of letters is cut
// off, so the unit in "0.50/B" stays.
commission_rate read_rate(const std::string& typed) {
  commission_rate r{get::before(typed, '['), {}};
  if (const std::string key = get::before(get::behind(typed, '['), ']'); !key.empty())
    defaccount(key.c_str(), &r.account);
  r.text.erase(0, std::ranges::find_if_not(r.text, is_letter) - r.text.begin());
  r.text = get::trimmed(r.text);
  if (r.text.ends_with('%')) r.text.pop_back();  // the line's description adds its own
  return r;
}

// "2.5" on an amount of 1000.00 is 25.00, and "0.50/B" on 200 B is 100.00. A unit of more than one
// character, such as "50LB BAG", is taken as a package. If the line's unit can't be converted, the
// tax is 0. Only a rate by unit needs the document's currency, since the line's amount is in it
// already.
amount commission_of(const bill_block& m, const std::string& rate, int line) {
  const double number = num_text_to_double(get::before(rate, '/').c_str());
  const std::string per = get::behind(rate, '/');
  if (per.empty()) return percentage_of(m.at.amount.number(line), number);
  double quantity = static_cast<double>(line_quantity(m, line)) / quantity_one;
  const seed_unit unit = per.size() > 1 ? seed_unit{"U", per} : seed_unit{per};
  if (!to_uomf(&quantity, unit_of(m, line), unit, goods_of(m, line))) return 0;
  return in_document_currency(m, std::llround(quantity * number * money_one));
}

// The tax is handed over above 0 and written below 0. The price is the same sum as the amount,
// brought to the finer scale of prices.
void put_commission(const bill_block& m, amount tax, int line) {
  put_money_or_none(m, m.at.amount, -tax, line);
  put_money_or_none(m, m.at.price, -tax * (quantity_one / money_one), line);
}

// The company's list: "ALFALFA 301:2.5[2160]".
std::vector<std::string> listed_rates(const bill_block& m, const std::string& variety) {
  // Must agree with the digits in the keys of chosen_rate, which offers no more than six.
  constexpr std::size_t most = 6;
  char list[5000] = "";
  get_module_list(m.database, "inventory", "TX", 0, nullptr, list, sizeof list - 1);
  std::vector<std::string> rates;
  for (std::string rest = list; !rest.empty() && rates.size() < most; rest = get::behind(rest, '\xFE')) {
    const std::string entry = get::before(rest, '\xFE');
    if (!text_compare_nocase(get::trimmed(get::before(entry, ':')).c_str(), get::trimmed(variety).c_str()))
      rates.push_back(get::trimmed(get::behind(entry, ':')));
  }
  return rates;
}

// No rate gives an empty text, and a single one is taken without a question. For "2.5" and "3" the
// choices are "1-2.5" and "2-3", and the keys "N12".
std::string chosen_rate(const std::string& question, const std::vector<std::string>& rates) {
  if (rates.size() < 2) return rates.empty() ? "" : rates[0];
  std::string more;
  for (std::size_t n = 0; n < rates.size(); ++n)
    more += (n ? "\xFF" : "") + std::to_string(n + 1) + "-" + rates[n];
  const std::string keys = std::string("N123456").substr(0, rates.size() + 1);
  const int chosen = std::atoi(ask_choice(question.c_str(), 0, 0, "No", 40, static_cast<int>(keys.size()),
                                          keys.c_str(), more.c_str()));
  // The key N is no number, so atoi makes it 0, which means no tax.
  return chosen ? rates[chosen - 1] : "";
}

}

// Takes any line below with these words, whatever its case or variety, so a tax line that was
// typed by hand counts as well.
bool has_commission(const bill_block& m, int line) {
  return in_capitals(m.at.description.text(line + 1)).find("COMMISSION TAX") != std::string::npos;
}

// By the name of its variety.
static bool is_commission_of(const bill_block& m, int line, int at) {
  // Without the test for an empty name, a variety that has none would claim any text that begins
  // with the bare words.
  const std::string name = text_in(get::read(T_ITEM, m.at.item.link(line)).get(), variety::text::specie);
  return !name.empty() && m.at.description.text(at).starts_with(name + commission_words);
}
static bool has_own_commission(const bill_block& m, int line) { return is_commission_of(m, line, line + 1); }

// When another variety has been put into the line, the tax line below still begins with the former
// name. That mismatch is what removes it.
void forget_former_commission(const bill_block& m, int line) {
  if (m.at.description.text(line + 1).find(commission_words) != std::string::npos &&
      !has_own_commission(m, line))
    remove_line(m, line + 1);
}

// The variety's own rate goes before the company's list. Whoever declines it isn't offered the
// list, and no line is added.
void offer_commission(bill_block& m, int line) {
  const record_ptr bought = get::read(T_ITEM, m.at.item.link(line));
  if (!bought || has_commission(m, line)) return;
  const std::string name = text_in(bought.get(), variety::text::specie),
                    own = text_in(bought.get(), variety::text::commission_tax),
                    question = "Calculate commission tax for " + name;
  const bool takes_own = !own.empty() && ask_yes_no(message::plain, question.c_str(), 10, 20);
  const std::string typed = takes_own ? own : own.empty() ? chosen_rate(question, listed_rates(m, name)) : "";
  if (typed.empty()) return;
  const commission_rate rate = read_rate(typed);
  const int at = line + 1;
  insert_line(m, at);
  const bool is_percentage = rate.text.find('/') == std::string::npos;
  // The description is where the rate is kept: charge_commission reads it back from behind the @
  // whenever the tax is calculated anew. Changing this form means changing that too.
  m.at.description.put(name + commission_words + " " + rate.text + (is_percentage ? "%" : ""), at);
  // The account in the rate's brackets goes first, then that of the variety, then the general one
  // for tax.
  const composite_account a =
      rate.account.account ? rate.account : line_account_in(bought.get(), variety::value::commission, 1);
  m.at.account.put_account(a.account ? a : m.tax_account, at);
  m.own.order.put_linked(m.own.order.text(line), m.own.order.link(line), at);
  put_commission(m, commission_of(m, rate.text, line), at);
  redisplay();
  calculate_totals(m);
}

// The rate stands in the line itself.
static void charge_commission(const bill_block& m, int line, int at) {
  // "ALFALFA commission tax @ 2.5%" gives "2.5". If no rate can be found there, the amount stays
  // as it is.
  std::string rate = get::trimmed(get::behind(m.at.description.text(at), '@'));
  if (rate.ends_with('%')) rate.pop_back();
  if (!rate.empty()) put_commission(m, commission_of(m, rate, line), at);
}

void renew_commission(const bill_block& m, int line) {
  if (m.at.item.link(line) && has_commission(m, line)) charge_commission(m, line, line + 1);
}

void drop_commission(const bill_block& m, int line) {
  if (!has_own_commission(m, line)) return;
  const bool is_copy = line > 1 && m.at.item.link(line - 1) == m.at.item.link(line) &&
                       m.own.classes.text(line - 1) == m.own.classes.text(line);
  if (is_copy)
    charge_commission(m, line - 1, line + 1);
  else
    remove_line(m, line + 1);
}

static void swap_with_next(const bill_block& m, int line) {
  std::vector<int> lines(last_line(m));
  std::iota(lines.begin(), lines.end(), 1);
  std::swap(lines[line - 1], lines[line]);
  reorder_lines(m, lines);
}

// Expects the variety's copy to stand right behind it already, with the one tax line below both.
// Variety, copy, tax becomes variety, copy, tax, tax, and the swap makes it variety, tax, copy,
// tax.
void copy_commission(const bill_block& m, int line) {
  const mlDMA variety = m.at.item.link(line);
  if (!variety || m.at.item.link(line + 1) != variety || !has_own_commission(m, line + 1)) return;
  copy_line(m, line + 2);
  swap_with_next(m, line + 1);
}

static void put_commission_line(const bill_block& m, const commission_line& l, int line) {
  m.at.description.put(l.description, line);
  m.at.account.put_account(l.account, line);
  m.own.order.put_linked(l.order_number, l.order, line);
}

// Empties a tax line so that something else can be put there, and hands back its text, account and
// order. These are read before the line is cleared. The amount isn't kept, since
// put_commission_back gets it from the rate again.
std::optional<commission_line> make_room_on_commission(const bill_block& m, int line) {
  if (line < 2 || m.at.item.link(line) || !is_commission_of(m, line - 1, line)) return std::nullopt;
  const commission_line tax{m.at.description.text(line), m.at.account.account(line), m.own.order.text(line),
                            m.own.order.link(line)};
  put_commission_line(m, {}, line);
  put_commission(m, 0, line);
  return tax;
}

// The line before must be that of the variety, as the tax is calculated from it.
void put_commission_back(const bill_block& m, const commission_line& tax, int line) {
  put_commission_line(m, tax, line);
  charge_commission(m, line - 1, line);
}

// Mends variety, other line, tax into variety, tax, other line, and calculates the tax anew. It
// gives false, and moves nothing, if the tax isn't found there.
bool return_commission(const bill_block& m, int line) {
  if (line < 2 || !is_commission_of(m, line - 1, line + 1)) return false;
  swap_with_next(m, line);
  charge_commission(m, line - 1, line);
  return true;
}
