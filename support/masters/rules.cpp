/*
 * Checks and completes a master record before it is written, and tells why one must stay. The
 * settle functions get the record as it was, null for a new one, and the buffer about to be filed:
 * they fill in what follows from other fields and return a refusal with the field's label and
 * line. An empty `why` lets the record pass, though the address stays 0 then, too. Customers and
 * vendors are settled from the particular to the general, ending in settle_name. The in-use
 * functions give a reason or null, and some settling rules lean on the same tests.
 */
#include "rules.h"

#include <functional>
#include <set>
#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "get/costing.h"
#include "get/get.h"
#include "get/told_costs.h"
#include "links.h"
#include "postings/postings.h"
#include "rightskit/rightskit.h"
#include "tables/ap.h"
#include "tables/ar.h"
#include "tables/gl.h"
#include "tables/inventory.h"
#include "tables/inventoryaux.h"
#include "tables/name.h"
#include "tables/tj.h"
#include "textops/textops.h"

namespace {

// The field's other bits stay as they are, since several marks share one number.
void put_bits(record_buffer* r, fixed_place place, std::int64_t bits, bool on) {
  put_fixed_int(r, place, on ? fixed_int(r, place) | bits : fixed_int(r, place) & ~bits);
}

// A new record has nothing to differ from, so this is false for it. With 0110 stored, 0011 now and
// 0001 asked for, the two differ in 0101, of which 0001 remains: true.
bool bits_changed(const record_buffer* stored, const record_buffer* now, fixed_place place,
                  std::int64_t bits) {
  return stored && (fixed_int(stored, place) ^ fixed_int(now, place)) & bits;
}

}

// Searches from the buffer, so that links just typed count, and reads what lies beyond from file.
// If kit A now names B, and B on file names A, reading B puts A among those seen, and the answer
// is true.
bool leads_to_itself(int db, const record_buffer* start, std::initializer_list<int> fields) {
  const mlDMA self = address_on_file(start);
  std::set<mlDMA> seen;
  std::vector<mlDMA> open;
  const auto follow = [&](const record_buffer* r) {
    // A record is opened once, however many lead to it. Without that, a ring among others that
    // leaves out the start would never end. Empty links are passed over.
    for (const int field : fields)
      for (int n = occ_count_values(r, field); n > 0; --n)
        if (const mlDMA next = occ_value(r, field, n); next && seen.insert(next).second) open.push_back(next);
  };
  // A new record has address 0, to which nothing can lead, so its links aren't followed at all.
  // Otherwise the search ends as soon as the start itself turns up.
  for (follow(start); self && !open.empty() && !seen.count(self);) {
    const record_ptr next(rcred(db, open.back()));
    open.pop_back();
    if (next) follow(next.get());
  }
  return seen.count(self);
}

namespace {

// "FTP://host,folder,user,password": the password goes to the company's secrets.
bool keep_passwords_apart(record_buffer* r) {
  // Stands in the record where the password was. A line that has it already is skipped below, else
  // the next filing would store this text as the password.
  constexpr const char* kept_apart = "(kept apart)";
  card_lines lines = lines_of(r, name::text::emails);
  bool moved = false;
  for (std::string& line : lines) {
    if (text_compare_n_nocase(line.c_str(), "FTP", 3)) continue;
    // The colon and the slashes may be missing. In a line of just "FTP", line[3] is the string's
    // closing zero, so this stays within it.
    const char* site = line.c_str() + 3 + (line[3] == ':');
    site += std::strspn(site, "/\\");
    char host[100], user[100], password[100];
    text_get_token(site, ',', 1, host, sizeof host - 1);
    text_get_token(site, ',', 3, user, sizeof user - 1);
    text_get_token(site, ',', 4, password, sizeof password - 1);
    if (!*password || !std::strcmp(password, kept_apart)) continue;
    // The secret goes by host and user without the folder, so two lines that differ only in their
    // folder share one password.
    const bool kept = put_secret(("FTP " + std::string(host) + "," + user).c_str(), password);
    // Wiped before the result is looked at, so this copy doesn't outlast a failure either.
    explicit_bzero(password, sizeof password);
    if (!kept) return false;
    std::size_t behind_user = 0;
    for (int commas = 0; commas < 3; ++commas) behind_user = line.find(',', behind_user) + 1;
    line = line.substr(0, behind_user) + kept_apart;
    moved = true;
  }
  if (moved) put_lines(r, name::text::emails, lines);
  return true;
}

// The key holds the account and otherwise zeros, so the search begins before the account's
// entries. The comparison then rules out that what was found belongs to another account.
bool has_journal_lines(int db, mlDMA account) {
  const index_handle by_account = table_index(db, T_TJ, tj::index::gl);
  if (!by_account) return false;
  std::uint8_t key[most_key_bytes + 8] = {};
  put_key_number(key, by_account, 1, account);
  return ixbest(db, by_account, key) && !std::memcmp(key, &account, sizeof account);
}

// One of the bits in `flag` is enough: callers may ask for several at once.
bool is_account_with(int db, mlDMA address, std::uint32_t flag) {
  return fixed_int(record_ptr(rcred(db, address)).get(), gl::fixed::flags) & flag;
}
bool is_centre(int db, mlDMA address) { return is_account_with(db, address, gl::flags::centre); }

// His balance is what has gone to accounts of this kind under his name, also before he had a record.
card_result settle_balance(int db, const record_buffer* name, record_buffer* r, fixed_place balance,
                           int account, std::uint32_t kind, const char* wrong_account) {
  // Only a record that is new gets its balance from the postings; one on file keeps what it has.
  if (!address_on_file(r)) put_fixed_int(r, balance, posted_to_name(db, address_on_file(name), kind));
  // Having no account of one's own is allowed. One that is given must have the mark of this kind.
  const mlDMA own = occ_value(r, account, 1);
  return own && !is_account_with(db, own, kind) ? refusal(wrong_account, "ACCOUNT") : card_result{};
}

}

// Names -----------------------------------------------------------------------------------------------------

void mark_kinds_of_name(record_buffer* r) {
  // This clears as well as sets: once a link is gone, its flag goes with it.
  put_bits(r, name::fixed::flags, name::flags::customer, occ_value(r, name::value::customer, 1));
  put_bits(r, name::fixed::flags, name::flags::vendor, occ_value(r, name::value::vendor, 1));
  put_bits(r, name::fixed::flags, name::flags::employee, occ_value(r, name::value::employee, 1));
}

// A name without a search name would be in no list. One that is the name itself follows it.
card_result settle_name(int, const record_buffer* stored, record_buffer* r, record_buffer*) {
  const std::string title = text_in(r, name::text::name), sought = text_in(r, name::text::search_names);
  if (title.empty()) return refusal("Please enter the name.", "NAME");
  // If MILLER was also the search name and the name becomes MILLER SEEDS, the search name changes
  // with it. A search name of MILL stays.
  if (sought.empty() || sought == text_in(stored, name::text::name))
    occ_put_text2(r, name::text::search_names, 1, title.c_str());
  // Comes last, so that no password is stored for a name that is refused here.
  if (!keep_passwords_apart(r)) return refusal("The password of this site can't be stored.", "EMAIL");
  return {};
}

card_result settle_customer(int db, const record_buffer* stored, record_buffer* name, record_buffer* r) {
  // The longest column sets the number of lines. Thus a line with nothing but a price or a
  // discount is looked at, too, and refused.
  const int rules = std::max({occ_count(r, ar::text::rule_price_code), occ_count(r, ar::text::rule_price),
                              occ_count(r, ar::text::rule_discount)});
  // Pricing stops at the first line that names neither an item nor a pattern.
  for (int n = 1; n <= rules; ++n) {
    const std::string kind = text_in(r, ar::text::rule_kind, n);
    // Any other kind, also an empty one, needs an item.
    const bool by_pattern = kind == "C" || kind == "P";
    if (by_pattern && text_in(r, ar::text::rule_pattern, n).empty())
      return refusal("Which categories or products is this price for?", "PATTERN", n);
    if (!by_pattern && !occ_value(r, ar::value::rule_item, n))
      return refusal("Which item is this price for?", "ITEM", n);
  }
  return settle_any_customer(db, stored, name, r);
}

card_result settle_any_customer(int db, const record_buffer* stored, record_buffer* name, record_buffer* r) {
  // The centre is kept in two fields, and the one beside the account decides. The copy is written
  // only where it differs.
  const mlDMA centre = occ_value(r, ar::value::account, 2);
  if (centre != occ_value(r, ar::value::first_centre, 2))
    occ_put_value(r, ar::value::first_centre, 2, centre);
  const card_result balance = settle_balance(db, name, r, ar::fixed::balance, ar::value::account,
                                             gl::flags::receivable, no_receivable_account);
  // settle_name may store passwords, so it runs only once the account has passed.
  return balance.why.empty() ? settle_name(db, stored, name, r) : balance;
}

card_result settle_vendor(int db, const record_buffer* stored, record_buffer* name, record_buffer* r) {
  const card_result balance = settle_balance(db, name, r, ap::fixed::balance, ap::value::account,
                                             gl::flags::payable, no_payable_account);
  return balance.why.empty() ? settle_name(db, stored, name, r) : balance;
}

// Goes by the links themselves, not by the flags that mark_kinds_of_name derives from them. The
// first one that is set is told.
const char* name_in_use(const record_buffer* r, const record_buffer*) {
  return occ_value(r, name::value::customer, 1)   ? "it is a customer"
         : occ_value(r, name::value::vendor, 1)   ? "it is a vendor"
         : occ_value(r, name::value::employee, 1) ? "it is an employee"
                                                  : nullptr;
}

// The balance lies in the customer's own record, not in the name's. One below zero holds it as
// well.
const char* customer_in_use(const record_buffer*, const record_buffer* r) {
  return fixed_int(r, ar::fixed::balance) ? "the customer has a balance" : nullptr;
}
const char* vendor_in_use(const record_buffer*, const record_buffer* r) {
  return fixed_int(r, ap::fixed::balance) ? "the vendor has a balance" : nullptr;
}

// Items -----------------------------------------------------------------------------------------------------

// Whether another item of which `counts` is true has its number as its category.
static bool leads_category(const record_buffer* item,
                           const std::function<bool(const record_buffer*)>& counts) {
  // The index leads to the items of this category alone, and the first one that counts ends the
  // search. The item may be in its own category, so it is told apart by its address.
  index_cursor goods(item->database, table_index(item->database, T_ITEM, inventory::index::category));
  goods.is(text_in(item, inventory::text::number).c_str());
  for (mlDMA at = goods.first(); at; at = goods.next())
    if (const record_ptr other{rcred(item->database, at)};
        other && at != head_of(item)->address && counts(other.get()))
      return true;
  return false;
}

// Those that are priced by their category, or all, find their prices where an item has its name as its
// number.
static bool is_pricing_others(const record_buffer* item) {
  // The setting is read once, when the test is made, and not for each item.
  return leads_category(
      item, [prices_all = setting_is_on("CATEGORY PRICING", -1)](const record_buffer* other) {
        return prices_all || fixed_int(other, inventory::fixed::kind) & inventory::kind::priced_by_category;
      });
}

// "30 ROSES, whichever there are": floral firms sell a category by the item of that number.
static bool stands_for_others(const record_buffer* item) {
  // The category is searched only when the two simpler conditions hold.
  return floral_mode() &&
         text_in(item, inventory::text::number) == text_in(item, inventory::text::category) &&
         leads_category(item, [](const record_buffer*) { return true; });
}

card_result settle_item(int db, const record_buffer* stored, record_buffer* r, record_buffer*) {
  const bool is_renumbered =
      stored && text_in(stored, inventory::text::number) != text_in(r, inventory::text::number);
  // Asked of the stored record, since the others still name the former number. Were ROSES to
  // become ROSE, items of category ROSES would no longer find their prices.
  if (is_renumbered && is_pricing_others(stored))
    return refusal("The items of this category have their prices from it, by its number.", "CODE");
  if (is_renumbered && stands_for_others(stored))
    return refusal("The items of this category are sold by its number.", "CODE");
  // A marked-up cost holds for items that aren't offered to buyers.
  if (!text_in(r, inventory::text::cost_markup).empty())
    put_bits(r, inventory::fixed::flags, inventory::flags::unlisted_2, true);
  // Gift certificates are counted by their lots alone, which begin with nothing.
  constexpr std::int64_t certificate = inventory::kind::moved_by_amount;
  // Only when the mark is new: later filings leave these two flags as typed. bits_changed wouldn't
  // do here, being false for a new item.
  if (fixed_int(r, inventory::fixed::kind) & certificate &&
      !(fixed_int(stored, inventory::fixed::kind) & certificate))
    put_bits(r, inventory::fixed::flags, inventory::flags::no_stock | inventory::flags::mark_required, true);
  // Unlike the above, this holds at every filing, so the flag can't be taken off such an item.
  if (fixed_int(r, inventory::fixed::flags) & (inventory::flags::labour | inventory::flags::open_kit))
    put_bits(r, inventory::fixed::flags, inventory::flags::no_stock, true);
  // Must come after the flags set above. These can end the keeping of stock as well, and that must
  // be refused, too, while there is some.
  const bool is_changed = bits_changed(stored, r, inventory::fixed::flags, inventory::flags::no_stock),
             kept_none = fixed_int(stored, inventory::fixed::flags) & inventory::flags::no_stock;
  if (is_changed && kept_none && stands_for_category(stored))  // it noted what there is of others
    occ_put_text(r, inventory::text::stock, 0, "");
  // Holds in both directions, and for stock below zero. A new item never gets here, as nothing of
  // it has changed.
  if (is_changed && on_hand(r))
    return refusal(on_hand(r) > 0 ? "This item has stock on hand, so it must go on keeping stock."
                                  : "More of this item has gone out than came in. First bring in what is\r"
                                    "missing, by an inventory change at no value.",
                   "NOSTOCK");
  get::keep_former_rule(stored, r);
  get::note_typed_cost(stored, r);
  // Posting stops at the first line without a component.
  const int lines = std::max(occ_count_values(r, inventory::value::components),
                             occ_count(r, inventory::text::component_quantity));
  for (int n = 1; n <= lines; ++n) {
    if (!occ_value(r, inventory::value::components, n))
      return refusal("Which item is this component?", "PART", n);
    if (!number_in(r, inventory::text::component_quantity, n))
      return refusal("How many of this component go into one kit?", "PARTQTY", n);
  }
  // Goes from the end, so of several wrong lines the last is told.
  for (int n = occ_count_values(r, inventory::value::column_account); n > 0; --n)
    if (is_account_with(db, occ_value(r, inventory::value::column_account, n),
                        gl::flags::centre | gl::flags::not_postable))
      return refusal("This account is non-postable", "COLACCT", n);
  for (int n = occ_count_values(r, inventory::value::column_centre); n > 0; --n)
    if (const mlDMA centre = occ_value(r, inventory::value::column_centre, n);
        centre && !is_centre(db, centre))
      return refusal("This is no profit center.", "COLCENTER", n);
  // Last, because it may read every kit below this one.
  if (leads_to_itself(db, r, {inventory::value::components}))
    return refusal("A kit can't be a part of itself.", "PART");
  return {};
}

card_result settle_mark(int db, const record_buffer* stored, record_buffer* r, record_buffer*) {
  constexpr std::int64_t kinds =
      inventoryaux::flags::serial | inventoryaux::flags::lot | inventoryaux::flags::location;
  const std::int64_t kind = fixed_int(r, inventoryaux::fixed::flags) & kinds;
  if (!kind) return refusal("Is this a serial number, a lot or a location?", "KIND");
  // A location may be without an item; serial numbers and lots may not.
  if (kind != inventoryaux::flags::location && !occ_value(r, inventoryaux::value::items, 1))
    return refusal("Which item does it belong to?", "ITEM");
  if (const mlDMA centre = occ_value(r, inventoryaux::value::centre, 1); centre && !is_centre(db, centre))
    return refusal("This is no profit center.", "CENTER");
  const record_ptr item(rcred(db, occ_value(r, inventoryaux::value::items, 1)));
  // Taken from the first item, and only when the mark is new. Afterwards by_amount may not change
  // while there is stock.
  if (!stored && item && fixed_int(item.get(), inventory::fixed::kind) & inventory::kind::moved_by_amount)
    put_bits(r, inventoryaux::fixed::flags, inventoryaux::flags::by_amount, true);
  // What follows matters only while there is stock; without it, kind and items are free to change.
  if (!mark_in_use(r, nullptr)) return {};
  if (bits_changed(stored, r, inventoryaux::fixed::flags, kinds | inventoryaux::flags::by_amount))
    return refusal("Its kind can't change while it has stock on hand.", "KIND");
  // Items may be added or change their order, but none may go: 5 and 7 may become 7, 9 and 5, but
  // not 7 alone.
  for (int n = occ_count_values(stored, inventoryaux::value::items); n > 0; --n)
    if (!occ_locate_value(r, inventoryaux::value::items, occ_value(stored, inventoryaux::value::items, n)))
      return refusal("Its items must stay while it has stock on hand.", "ITEM");
  return {};
}

const char* item_in_use(const record_buffer* r, const record_buffer*) {
  if (on_hand(r)) return "it has stock on hand";
  const bool ordered =
      occ_value(r, inventory::value::orders, 1) || occ_value(r, inventory::value::purchase_orders, 1);
  // The two searches through the category come last, after what the record tells by itself.
  return ordered                ? "it is on order"
         : is_pricing_others(r) ? "the items of its category have their prices from it"
         : stands_for_others(r) ? "the items of its category are sold by its number"
                                : nullptr;
}

const char* mark_in_use(const record_buffer* r, const record_buffer*) {
  return fixed_int(r, inventoryaux::fixed::quantity) ? "it has stock on hand" : nullptr;
}

// Accounts --------------------------------------------------------------------------------------------------

// Customers' and vendors' balances are the sums of what went to receivable and payable accounts: an account
// that has been posted to can neither become one nor cease to be one.
card_result settle_account(int db, const record_buffer* stored, record_buffer* r, record_buffer*) {
  // The number decides, not what was typed as a mark: .NORTH is a centre, 4000 an account.
  const bool centre = text_in(r, gl::text::number).starts_with('.');
  put_bits(r, gl::fixed::flags, gl::flags::centre, centre);
  if (text_in(r, gl::text::name).empty()) return refusal("Please enter the name.", "NAME");
  // As the flag follows from the number, this is what keeps 4000 from being renumbered to .4000.
  if (bits_changed(stored, r, gl::fixed::flags, gl::flags::centre))
    return refusal("An account can't become a profit center, nor a profit center an account.", "CODE");
  constexpr std::int64_t of_names = gl::flags::receivable | gl::flags::payable;
  if ((fixed_int(r, gl::fixed::flags) & of_names) == of_names)
    return refusal("An account is either receivable or payable.", "PAYABLE");
  // A new account never gets as far as the search in the journal, since bits_changed is false for
  // it.
  if (bits_changed(stored, r, gl::fixed::flags, of_names) && has_journal_lines(db, head_of(r)->address))
    return refusal("This can't change once the account has been posted to.", "RECEIVE");
  for (int n = occ_count_values(r, gl::value::centres); n > 0; --n)
    if (!is_centre(db, occ_value(r, gl::value::centres, n)))
      return refusal("This is no profit center.", "CENTERS", n);
  // Parents must be of the same sort: a centre belongs under a centre, an account under an
  // account.
  if (const mlDMA parent = occ_value(r, gl::value::parent, 1); parent && is_centre(db, parent) != centre)
    return refusal(centre ? "This is no profit center." : "This is a profit center.", "PARENT");
  // Both fields are followed together, so a ring that goes up by a parent and back by a group is
  // found, too.
  if (leads_to_itself(db, r, {gl::value::parent, gl::value::groups}))
    return refusal("An account can't be a part of itself.", "PARENT");
  return {};
}

const char* account_in_use(const record_buffer* r, const record_buffer*) {
  return fixed_int(r, gl::fixed::balance) ? "it has a balance" : nullptr;
}
