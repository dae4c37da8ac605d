/*
 * Makes label numbers, the pallet list of an order and the deposit lines for hard boxes. For
 * pallets, add_line cuts the order's lines into full and part pallets, combined puts the part ones
 * together, and store_pallets writes one row for each under a running tag number that is kept in a
 * setting of the station. It does so only where remakes_pallets is set in the order block.
 * Deposits are settled on the screen's lines instead: settle_deposit looks below the seed for a
 * line that reads like a deposit, then adds, rewrites or removes it.
 */
#include "firms.h"

#include <cmath>
#include <utility>
#include "alerts/alerts.h"
#include "bookkit/company.h"
#include "grkit/packages.h"
#include "modules/selling/selling.h"
#include "screen/screen.h"
#include "seriesdefs/seriesdefs.h"
#include "tables/screen.h"
#include "tables/variety.h"

using text = seed_order::text;
using value = seed_order::value;

// Numbers with a check digit --------------------------------------------------------------------------------

static std::string with_check_digit(std::string number) {
  // The zero only makes room for the digit: put_check_digit gets a pointer into the string and
  // can't lengthen it.
  number += '0';
  put_check_digit(number.data());
  return number;
}

// Seven digits of prefix, nine of the order and the check digit make 17 characters. Order 12345
// goes in as 000012345; of a longer number than nine digits the last nine count.
std::string shipping_label(const std::string& order_number) {
  constexpr char company_prefix[] = "0084172";
  constexpr std::size_t digits = 9;
  const std::string padded = std::string(digits, '0') + order_number;
  return with_check_digit(company_prefix + padded.substr(padded.size() - digits));
}

// Pallets ---------------------------------------------------------------------------------------------------

namespace {

constexpr char pallet_firm[] = "KESTOVARN";

// Capacity and counts are in cases. A pallet without room is finished, and combined passes it on
// unchanged.
struct pallet {
  std::vector<std::pair<int, int>> cases;  // by line of the order
  int capacity = 0;
  bool has_room = false;

  int count() const {
    int sum = 0;
    for (const auto& [line, number] : cases) sum += number;
    return sum;
  }
};
using pallets = std::vector<pallet>;

bool is_retail_chain(const std::string& customer) {
  for (const char* chain : {"ORVANE'S", "HOLM'S", "DUNMORA", "PRISKA M"})
    if (in_capitals(customer).starts_with(chain)) return true;
  return false;
}

// Full ones for each line, and one with what is left.
void add_line(pallets& all, const record_buffer* order, int line) {
  // With 18 to a pallet, 40 cases make two full ones and a rest of 4 that has room. A rest of 16
  // or 17 of 18 counts as full and stands alone; with another capacity, say 19 of 20, it may still
  // be joined.
  constexpr int usual_capacity = 18, as_good_as_full = 16;
  const seed_goods variety(occ_value(order, value::variety, line), order->database);
  const double ordered = num_text_to_double(occ_text(order, text::ordered, line));
  if (!variety || ordered == 0) return;
  const package_count c = to_packagesf(
      ordered,
      {text_in(order, text::unit, line), SeparateHowpak(text_in(order, text::package, line)).package},
      variety);
  // Without a case size the pallet's figure is divided by 1. The result is at least 1 because the
  // cases are divided by it below.
  const int capacity = std::max(static_cast<int>(c.per_pallet / (c.per_case != 0 ? c.per_case : 1)), 1),
            cases = static_cast<int>(c.cases);
  for (int n = cases / capacity; n > 0; --n) all.push_back({{{line, capacity}}, capacity});
  const int rest = cases % capacity;
  if (rest) all.push_back({{{line, rest}}, capacity, capacity != usual_capacity || rest < as_good_as_full});
}

// What would stand alone goes together, first with pallets of the same size.
pallets combined(const pallets& all, int stacked) {
  pallets full, open;
  std::ranges::copy_if(all, std::back_inserter(full), [](const pallet& p) { return !p.has_room; });
  pallets left;
  std::ranges::copy_if(all, std::back_inserter(left), &pallet::has_room);
  while (!left.empty()) {
    pallet mixed = left.front();
    left.erase(left.begin());
    // The test itself takes the cases in. std::erase_if puts it to each pallet once, so nothing is
    // counted twice, and mixed has grown by the time the next one is asked. Capacity 18 stacked
    // twice gives room for 36.
    std::erase_if(left, [&](const pallet& p) {
      const bool fits = p.capacity == mixed.capacity && mixed.count() + p.count() <= mixed.capacity * stacked;
      if (fits) mixed.cases.insert(mixed.cases.end(), p.cases.begin(), p.cases.end());
      return fits;
    });
    (mixed.count() >= mixed.capacity * stacked ? full : open).push_back(mixed);
  }
  // What is still open may differ in size, so shares are added up instead of cases. Unstacked, 10
  // of 18 and 8 of 20 come to 0.96 and go together; 2 more of 20 would make 1.06 and begin the
  // next pallet. This goes line by line, so a mix from above may be split again.
  pallet mixed;
  double filled = 0;
  for (const pallet& p : open)
    for (const auto& [line, cases] : p.cases) {
      constexpr double rounding = 1e-9;  // 23 of 30, 4 of 20 and 1 of 30 fill a pallet
      const double share = static_cast<double>(cases) / (p.capacity * stacked);
      if (!mixed.cases.empty() && filled + share > 1 + rounding) {
        full.push_back(std::exchange(mixed, {}));
        filled = 0;
      }
      mixed.cases.emplace_back(line, cases);
      filled += share;
    }
  if (!mixed.cases.empty()) full.push_back(mixed);
  return full;
}

std::string first_tag(int db) {
  char number[100] = "";
  get_module_setting(db, "ko", "pt", 0, get::global.station_code, number);
  return number;
}

}

bool asks_for_pallets() {
  const field tags = labelled("PT");
  if (!is_firm(pallet_firm) || tags.empty()) return false;
  const bool has_none = tags.text().find(',') == std::string::npos,
             by_program = current_pws()->has(flag::driven);
  return has_none || by_program || ask_yes_no(message::plain, "Re-create pallet tag list");
}

void store_pallets(filing& f) {
  constexpr std::size_t kind_of_tag = 2;  // its third character: 0 for chains, which get no tags
  record_buffer* order = f.record.get();
  if (!order_of(f.notes).remakes_pallets) return;
  const std::string customer = order_of(f.notes).at.address.in(f.screen.get()).text();
  std::string tag = first_tag(f.notes.database);
  if (tag.empty()) tag = get::before(text_in(order, text::pallet_tags), ',');
  pallets all;
  // For a chain no line is read: no pallets come of it, but the list is still put into the record,
  // without entries.
  for (int line = 1; !is_retail_chain(customer) && line <= occ_count_values(order, value::variety); ++line)
    add_line(all, order, line);
  column list;
  if (tag.size() > kind_of_tag) {
    // The check digit covers this character, so the old one comes off and a new one is worked out.
    // The length stays the same.
    tag[kind_of_tag] = '1';
    tag.pop_back();
    tag = with_check_digit(tag);
    for (const pallet& p : combined(all, get::holds(customer, "FELSTRAND") ? 2 : 1)) {
      std::string entry = tag;
      for (const auto& [line, cases] : p.cases)
        entry += "," + std::to_string(line) + "," + std::to_string(cases);
      list.put(list.lines() + 1, entry);
      // Moved on after each pallet, so the setting below gets the number after the last one used.
      tag = next_pallet_tag(tag);
    }
    put_module_setting(f.notes.database, "ko", "pt", 0, get::global.station_code, tag.c_str());
  }
  list.put_into(order, text::pallet_tags);
}

// A bare number has no comma, so asks_for_pallets says yes to it without a question.
int GetPalletTagNumber() {
  order_block& m = current_order();
  const field tags = labelled("PT");
  if (m.screen && is_firm(pallet_firm) && tags.empty() && document_edited(m)) tags.put(first_tag(m.database));
  return 0;
}

// Hard boxes ------------------------------------------------------------------------------------------------

namespace {

// The words of the description decide, not the variety. put_deposit writes the box variety's name
// there, so that name must hold these words for the line to be found again.
bool is_deposit(const order_block& m, int line) {
  const std::string text = m.at.description.text(line);
  return get::holds(text, "BOX") && (get::holds(text, "DEPOSIT") || get::holds(text, "HARD"));
}

// The variety that stands for the box, 0 after a message; or nothing, where the seed needs none.
std::optional<mlDMA> box_for(const seed_goods& goods) {
  const std::string specie = goods.variety_text(variety::text::specie);
  const bool corn = get::holds(specie, "CORN");
  if (!corn && !get::holds(specie, "SOY")) return {};
  const mlDMA box = get::find_exact(T_ITEM, variety::index::number, corn ? "CORNHARDBOX" : "SOYHARDBOX");
  if (!box)
    show_alert(alert::plain, corn ? "You must add a variety for Corn Hard Box"
                                  : "You must add a variety for Soybeans Hard Box");
  return box;
}

// It stands below the discounts of its seed. Words may stand between them. 0: there is none.
int deposit_of(const order_block& m, int seed) {
  int line = seed + 1;
  // The next line with an item ends the search, so the deposit of a seed further down isn't taken
  // for this one's.
  for (const int last = last_line(m); line <= last && !m.at.item.link(line) && !is_deposit(m, line);) ++line;
  return is_deposit(m, line) ? line : 0;
}

void put_deposit(const order_block& m, mlDMA box, amount boxes, int seed) {
  const seed_sale_fields& at = m.at;
  int line = deposit_of(m, seed);
  const record_ptr r = get::read(T_ITEM, box);
  if (!line) {
    show_alert(alert::plain,
               "You have selected packaging which requires a hard box for which\nthe customer is charged a "
               "deposit. The "
               "deposit will be billed on\nthe next line. To avoid the deposit, change the packaging.");
    // The new line comes below the seed, whose number therefore still holds for the reads that
    // follow.
    line = last_discount(m, seed) + 1;
    insert_line(m, line);
  }
  at.end_user.put_linked(at.end_user.text(seed), at.end_user.link(seed), line);
  at.ordered.put_quantity(boxes, line);
  at.shipped.put_quantity(boxes, line);
  at.unit.put("E", line);
  at.item.put_linked(text_in(r.get(), variety::text::number), box, line);
  at.description.put(text_in(r.get(), variety::text::variety_name), line);
  at.taxable.put("N", line);
  put_home_money(m, at.price, number_in(r.get(), variety::text::price), line);
  const mlDMA centre = occ_value(r.get(), variety::value::account_centre, variety::accounts::sales);
  at.account.put_account({occ_value(r.get(), variety::value::accounts, variety::accounts::sales),
                          {m.first_centre ? m.first_centre : centre}},
                         line);
}
}

void drop_deposit(const order_block& m, int line) {
  // A deposit has no deposit of its own. Without this test the search would go on to the lines
  // below it.
  if (!is_firm("SORVEN") || is_deposit(m, line)) return;
  if (const int deposit = deposit_of(m, line)) remove_line(m, deposit);
}

void settle_deposit(const order_block& m, int line) {
  if (!is_firm("SORVEN") || is_deposit(m, line)) return;
  const std::string package = m.at.package.text(line);
  const bool boxed = package.find('/') != std::string::npos && get::holds(package, "BOX");
  if (!boxed || !m.at.ordered.quantity(line)) return drop_deposit(m, line);
  const seed_goods goods = goods_of(m, line);
  const auto box = box_for(goods);
  double boxes = bulk_quantity(m, goods, line);
  if (!box || !*box || !to_uomf(&boxes, unit_of(m, line), {"U", package}, goods) || boxes == 0) return;
  // A box that is begun is paid in full: 2.3 boxes are charged as 3. What the conversion leaves
  // behind the point mustn't cost another one, so 2.00003 stays 2.
  constexpr double rounding = 0.00005;
  put_deposit(m, *box, static_cast<amount>(std::ceil(boxes - rounding)) * quantity_one, line);
}
