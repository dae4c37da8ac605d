// From the screen into the record, and what that changes elsewhere: lots and varieties list the order,
// contracts and other orders get less open, or more again.
#include "storing.h"

#include <bit>
#include <cmath>
#include <map>
#include "bookkit/bookkit.h"
#include "firms.h"
#include "grkit/packages.h"
#include "grkit/prices.h"
#include "modules/seed_sales/orders.h"
#include "modules/seed_sales/seed_units.h"
#include "tables/seed_invoice.h"

using text = seed_order::text;
using value = seed_order::value;

namespace {

// Accounts --------------------------------------------------------------------------------------------------

void store_accounts(const order_block& m, record_buffer* screen, record_buffer* order, int lines) {
  put_account_in(order, value::account, m.at.receivable_account.in(screen).account());
  // Leaves off the last part of the account, both for the count here and for what is written
  // below.
  constexpr int kept_parts = composite_account::parts - 1;  // lines have no jobs
  for (int line = lines; line; --line) {
    composite_account a = m.at.account.in(screen).account(line);
    // An account needs a first centre, so a line that names none gets the order's default. A line
    // without an account stays empty.
    if (a.account && !a.centres[0]) a.centres[0] = m.first_centre;
    put_line_account_in(order, value::line_account, line, a, kept_parts);
  }
}

// Status ----------------------------------------------------------------------------------------------------

bool is_used_up(const record_buffer* order, int lines) {
  // One line that still waits is enough for "no". Blank lines and those called off don't count,
  // and neither does a negative open quantity, which tells of an excess.
  for (int line = 1; line <= lines; ++line) {
    const std::string open = text_in(order, text::open, line);
    const bool says_nothing = open.empty() && !occ_value(order, value::variety, line) &&
                              text_in(order, text::description, line).empty();
    const bool is_done = says_nothing || is_called_off(order, line);
    // A line that says something but has no open quantity isn't known to be done, so it keeps the
    // order open.
    if (!is_done && (open.empty() || quantity_of(open.c_str()) > 0)) return false;
  }
  // An order without lines isn't used up, or it would be closed as soon as it is filed.
  return lines > 0;
}

// Whoever orders more of what had gone whole opens the order again.
std::uint32_t status_of(const filing& f, int lines) {
  std::uint32_t flags = flags_from_text(order_of(f.notes).own.status.in(f.screen.get()).text().c_str());
  // The flags come from the screen, where a voided order still shows as such; filing it again
  // makes it valid.
  flags &= ~status::voided;
  if (f.refiling() && !f.unvoiding) flags |= status::refiled;
  if (flags & status::with_invoices) flags |= status::six;
  // Compares both versions: nothing was left before, something is left now. An order that was
  // closed while it still had a rest stays closed.
  if (f.refiling() && !has_rest(f.old_record.get()) && has_rest(f.record.get())) flags &= ~status::closed;
  const bool may_close = f.refiling() && flags & status::contract && !(flags & status::kept_open);
  // Has to come after the line that opens the order, as it judges the new version. Just a contract
  // that is filed again and isn't kept open closes by itself.
  if (may_close && is_used_up(f.record.get(), lines)) flags |= status::closed;
  return flags;
}

// Invoices that were made from the order know whether it has code F.
bool mark_invoices(const filing& f) {
  const bool marked = flags_from_text(occ_text(f.record.get(), text::status, 1)) & status::own_delivery;
  // The list of followers holds orders as well as invoices, so the table is checked before any
  // flag is read.
  for (int n = occ_count_values(f.record.get(), value::followers); n; --n) {
    const mlDMA address = occ_value(f.record.get(), value::followers, n);
    const record_ptr seen(rcred(f.notes.database, address));  // orders that draw from it stand there, too
    if (!belongs_to(seen.get(), T_SEED_INVOICE)) continue;
    const bool is_marked =
        fixed_int(seen.get(), seed_invoice::fixed::flags) & seed_invoice::flags::order_code_f;
    // Invoices that are marked rightly aren't locked, so somebody at work on one doesn't hold up
    // this order for nothing.
    if (is_marked == marked) continue;
    record_ptr invoice = lock_of(f.notes.database, T_SEED_INVOICE, address);
    // An invoice that can't be had ends the whole filing: `store_order` passes the failure on.
    if (!invoice) return false;
    put_flags(invoice.get(), seed_invoice::fixed::flags, seed_invoice::flags::order_code_f, marked);
    if (!rcwrtd(f.notes.database, invoice)) return false;
  }
  return true;
}

}

// Lines of the screen, or of a new version, that have the seed of another specie than on file.
static std::vector<int> retyped_lines(const record_buffer* stored, record_handle now, int numbers_in,
                                      int varieties_in) {
  std::vector<int> lines;
  // With a handle of 0 the columns are read from the current screen, which is how
  // `linked_documents` asks before anything is filed.
  const column before(stored, text::line_number), numbers(now, numbers_in);
  for (int line = stored ? numbers.lines() : 0; line; --line) {
    if (numbers[line].empty()) continue;
    int was = line;  // mostly
    // Looks where the line was before searching for its number. A number that isn't on file gives
    // a place behind the last, which the next check passes over.
    if (before[line] != numbers[line])
      was = static_cast<int>(std::ranges::find(before.texts, numbers[line]) - before.texts.begin()) + 1;
    if (was <= before.lines() && !same_specie(stored->database, occ_value(stored, value::variety, was),
                                              occ_value(now, varieties_in, line)))
      lines.push_back(line);
  }
  return lines;
}

// Lines for pure live seed that have another lot now, or another test of it, with the share that they had.
static std::map<int, double> pure_shares_before(const record_buffer* stored, record_handle now,
                                                int numbers_in, int shares_in) {
  std::map<int, double> shares;
  const column numbers(now, numbers_in), shares_now(now, shares_in);
  for (int line = stored ? numbers.lines() : 0; line; --line) {
    // A line without a number, or with one that isn't on file, had no share before.
    const int number = std::atoi(numbers[line].c_str()), was = number ? numbered_line_of(stored, number) : 0;
    const auto pure = was ? pure_line_in(stored, of_orders, was) : std::nullopt;
    // The texts are compared, and the share that is kept is the one on file: followers drew under
    // that, whatever the line says now.
    if (pure && text_in(stored, text::pls_share, was) != shares_now[line])
      shares[number] = static_cast<double>(pure->fraction) / quantity_one;
  }
  return shares;
}

// Another seed was typed over a line that has given some: as many of that are given now. Bags of corn that
// come back don't become bags of soybeans. Of another lot it is as much pure live seed.
static bool recount_in_followers(int db, const record_buffer* stored, record_buffer* order) {
  std::map<int, serving> given;
  // Gathers, by line number, the unit and measure that the line has now. The quantities in the
  // followers stay as they are.
  for (const int line : retyped_lines(stored, order, text::line_number, value::variety)) {
    // A unit is written in any case, because a part without one would be read as being in the unit
    // of whichever line asks.
    const std::string unit = text_in(order, text::unit, line);
    given[std::atoi(occ_text(order, text::line_number, line))] = {
        .unit = {unit.empty() ? "L" : unit, SeparateHowpak(text_in(order, text::package, line)).package},
        .is_pure = is_open_in_pure(order, line)};
  }
  // A part in bulk is multiplied by the share that held when it was drawn: 50 at 0.8 become 40
  // pure. However the lot's test changes later, those 40 stand.
  const std::map<int, double> shares = pure_shares_before(stored, order, text::line_number, text::pls_share);
  // Most changes touch neither, and then no follower has to be opened.
  if (given.empty() && shares.empty()) return true;
  const mlDMA own = head_of(stored)->address;
  // The callback tells whether it has changed the record, so that untouched followers needn't be
  // written.
  return change_followers(db, stored, [&](record_buffer* r, bool is_order) {
    const int links = is_order ? value::source : seed_invoice::value::order,
              taken = is_order ? text::drawn : seed_invoice::text::taken;
    bool changed = false;
    for (int n = occ_count_values(r, links); n; --n) {
      served all = served_in(text_in(r, taken, n));
      for (serving& part : all.by) {
        const auto now = given.find(part.number);
        const auto share = shares.find(part.number);
        // Line numbers are unique just within one order. A follower may draw from several, so
        // lines that name another order are left alone.
        if (occ_value(r, links, n) != own) continue;
        // The new specie goes before the share: such a part keeps its count and gets another unit,
        // and isn't multiplied as well.
        if (now != given.end())
          part = {part.number, part.quantity, now->second.unit, now->second.is_pure};
        else if (share != shares.end() && !part.is_pure)
          part = {part.number, part.quantity * share->second, part.unit, true, part.split_from};
        else
          continue;
        occ_put_text2(r, taken, n, text_of(all).c_str());
        changed = true;
      }
    }
    return changed;
  });
}

namespace {

// How the documents that follow an order tell what their lines have of it.
struct follower_columns {
  // Numbers of the columns in which a follower tells what it has from an order. Orders and
  // invoices differ in these alone, so `shipped_instead` can read both with one loop.
  int orders, varieties, lots;                                 // values
  int order_lines, taken, quantity, unit, package, pls_share;  // texts
};
constexpr follower_columns in_orders{.orders = value::source,
                                     .varieties = value::variety,
                                     .lots = value::lot,
                                     .order_lines = text::source_line,
                                     .taken = text::drawn,
                                     .quantity = text::ordered,
                                     .unit = text::unit,
                                     .package = text::package,
                                     .pls_share = text::pls_share};
constexpr follower_columns in_invoices{.orders = seed_invoice::value::order,
                                       .varieties = seed_invoice::value::variety,
                                       .lots = seed_invoice::value::lot,
                                       .order_lines = seed_invoice::text::order_line,
                                       .taken = seed_invoice::text::taken,
                                       .quantity = seed_invoice::text::ordered,
                                       .unit = seed_invoice::text::unit,
                                       .package = seed_invoice::text::package,
                                       .pls_share = seed_invoice::text::pls_share};

// Null: it takes nothing.
const follower_columns* columns_of(const record_buffer* follower) {
  // With any one of these flags the invoice has taken nothing from the order, and its lines must
  // not count as shipped.
  constexpr std::uint32_t takes_nothing =
      seed_invoice::flags::voided | seed_invoice::flags::no_stock | seed_invoice::flags::code_a;
  // Orders tell the same by their codes. Any other kind of record falls through to null.
  if (belongs_to(follower, T_SEED_ORDER)) return has_code(follower, "0,5,A") ? nullptr : &in_orders;
  const bool takes = belongs_to(follower, T_SEED_INVOICE) &&
                     !(fixed_int(follower, seed_invoice::fixed::flags) & takes_nothing);
  return takes ? &in_invoices : nullptr;
}

}

// While `line` of the stored order had another variety. 0: it had no such line; the seed was forgotten there,
// and added to an invoice of the order.
static std::vector<shipped_line> shipped_instead(int db, const record_buffer* order, int line,
                                                 mlDMA variety) {
  std::vector<shipped_line> all;
  // If the line has the variety that is on file, what was shipped as that has been drawn in the
  // usual way, and nothing was shipped instead.
  if (!variety || (line && variety == occ_value(order, value::variety, line))) return all;
  const std::string number = line ? text_in(order, text::line_number, line) : "";
  const mlDMA named = line ? head_of(order)->address : 0;
  for (int at = occ_count_values(order, value::followers); at; --at) {
    const record_ptr follower(rcred(db, occ_value(order, value::followers, at)));
    const record_buffer* const r = follower.get();
    const follower_columns* const in = columns_of(r);
    const bool is_order = in == &in_orders;
    if (!in || (is_order && !line)) continue;
    const auto quantity = [&](int field, int n) { return num_text_to_double(occ_text(r, field, n)); };
    // With code 3 the invoices' shipped quantity counts; otherwise the ordered one does, as it
    // does for following orders.
    const int told = !is_order && has_code(order, "3") ? seed_invoice::text::shipped : in->quantity;
    const auto has_drawn = [&](const serving& part) {
      return is_order || !line || part.number == std::atoi(number.c_str());
    };
    for (int n = occ_count_values(r, in->varieties); n; --n) {
      if (occ_value(r, in->orders, n) != named || occ_value(r, in->varieties, n) != variety ||
          text_in(r, in->order_lines, n) != number || (is_order && is_called_off(r, n)) ||
          !(line || quantity(told, n) > 0))
        continue;
      std::vector<serving> taken = served_in(text_in(r, in->taken, n)).by;
      // What has been drawn is missing from the open quantity already. Counting it here would take
      // it off twice.
      if (std::ranges::any_of(taken, has_drawn)) continue;
      // The parts drawn from other lines go along, so that `quantities_of` and `taken_for_others`
      // can tell them from what nobody has given yet.
      all.push_back({.document = head_of(r)->address,
                     .line = n,
                     .lot = occ_value(r, in->lots, n),
                     .quantity = quantity(told, n) + (is_order ? quantity(text::pro, n) : 0),
                     .unit = {text_in(r, in->unit, n), SeparateHowpak(text_in(r, in->package, n)).package},
                     .pure_share = number_in(r, in->pls_share, n),
                     .taken = std::move(taken)});
    }
  }
  return all;
}

std::vector<shipped_line> shipped_beside(const order_block& m, const record_buffer* order, int line) {
  const mlDMA variety = m.at.item.link(line);
  const auto is_new = [&m](int n) { return m.own.line_number.empty(n); };
  // Just a new line of an order on file can take over what an invoice shipped beside it. A line
  // with a number belongs to `shipped_instead`.
  if (!order || !m.doc_address || !is_new(line)) return {};
  // Without this, two new lines for one variety would both count the same delivery: 20 shipped
  // would become 40.
  for (int above = line - 1; above; --above)  // the first of several lines for it has what was shipped
    if (is_new(above) && m.at.item.link(above) == variety) return {};
  return shipped_instead(m.database, order, 0, variety);
}

std::vector<shipped_line> shipped_instead(const order_block& m, const record_buffer* order, int line) {
  const int number = std::atoi(m.own.line_number.text(line).c_str()),
            at = order && number ? numbered_line_of(order, number) : 0;
  // A number that isn't on file is treated like no number at all.
  return at ? shipped_instead(m.database, order, at, m.at.item.link(line)) : shipped_beside(m, order, line);
}

static serving part_of(const record_buffer* order, int line, const shipped_line& l) {
  const quiet_units quiet;
  // The lot is more exact than the variety where a conversion depends on the seed, so it goes
  // first.
  const seed_goods goods(l.lot ? l.lot : occ_value(order, value::variety, line), order->database);
  // The quantity, unit and measure all follow the order's line, not the follower's, so the part
  // can later be given back to that line as it stands.
  return {
      .number = std::atoi(occ_text(order, text::line_number, line)),
      .quantity = counted_by_order(order, line, goods, l.quantity, l.unit, l.pure_share),
      .unit = {text_in(order, text::unit, line), SeparateHowpak(text_in(order, text::package, line)).package},
      .is_pure = is_open_in_pure(order, line)};
}

// The clerk has seen what was shipped beside the order, and told that as much is still open.
static bool is_wanted_again(const record_buffer* order, int line, const std::vector<shipped_line>& shipped) {
  constexpr double rounding = 0.01;
  const auto quantity = [&](int field) { return num_text_to_double(occ_text(order, field, line)); };
  double rest = quantity(text::ordered) + quantity(text::pro);
  // 10 ordered with 4 shipped leave a rest of 6. If the clerk has told 10 as open, the 4 were not
  // meant for this line.
  for (const shipped_line& l : shipped) rest -= part_of(order, line, l).quantity;
  // Where more was shipped than ordered, the rest counts as 0, so that an open quantity of 0 isn't
  // taken for a wish.
  return quantity(text::open) > std::max(rest, 0.0) + rounding;
}

// What shipped_instead tells of each line of the new version.
using newly_shipped = std::map<int, std::vector<shipped_line>>;

static newly_shipped shipped_before_corrected(int db, const record_buffer* stored,
                                              const record_buffer* order) {
  newly_shipped all;
  std::set<std::pair<mlDMA, int>> given;  // the first of several new lines for a variety has what was shipped
  // From the top down, so that the first line for a variety gets the delivery. A new order has
  // nothing shipped before it, and the loop doesn't run.
  for (int line = 1, lines = stored ? occ_count_values(order, value::variety) : 0; line <= lines; ++line) {
    const int number = std::atoi(occ_text(order, text::line_number, line)),
              before = number ? numbered_line_of(stored, number) : 0;
    std::vector<shipped_line> shipped =
        shipped_instead(db, stored, before, occ_value(order, value::variety, line));
    std::erase_if(shipped, [&](const shipped_line& l) { return given.contains({l.document, l.line}); });
    // A delivery that one line doesn't want isn't noted as given, so a new line further down may
    // still take it.
    if (shipped.empty() || (!before && is_wanted_again(order, line, shipped))) continue;
    for (const shipped_line& l : shipped) given.emplace(l.document, l.line);
    all[line] = std::move(shipped);
  }
  return all;
}

// What an invoice took from other lines of the order has been drawn for those.
static line_quantities quantities_of(const record_buffer* order, const newly_shipped& all) {
  line_quantities quantities;
  // Several deliveries for one line add up, since a line new to the map starts at 0.
  for (const auto& [line, shipped] : all)
    for (const shipped_line& l : shipped)
      if (l.taken.empty()) quantities[line] += part_of(order, line, l).quantity;
  return quantities;
}

// Lets others ask for the same quantities that `store_order` draws with, without changing any
// follower.
line_quantities shipped_before_corrected(const filing& f) {
  const record_buffer* const order = f.record.get();
  return quantities_of(order, shipped_before_corrected(f.notes.database, f.old_record.get(), order));
}

// From now on, it goes back into the line when the invoice is voided.
static bool give_what_was_shipped(int db, const record_buffer* stored, const record_buffer* order,
                                  const newly_shipped& all) {
  for (const auto& [line, shipped] : all) {
    const int number = std::atoi(occ_text(order, text::line_number, line));
    const bool is_new = !number || !numbered_line_of(stored, number);
    for (const shipped_line& l : shipped) {
      // The first reading just tells the table, which has to be known before the record can be
      // locked.
      const bool is_order = belongs_to(record_ptr(rcred(db, l.document)).get(), T_SEED_ORDER);
      record_ptr follower = lock_of(db, is_order ? T_SEED_ORDER : T_SEED_INVOICE, l.document);
      if (!follower) return false;
      // Replaces the line's whole text of what it has taken by one part that names this order's
      // line. From then on `shipped_instead` finds it drawn and doesn't report it again.
      occ_put_text2(follower.get(), is_order ? text::drawn : seed_invoice::text::taken, l.line,
                    text_of({.quantity = l.quantity, .by = {part_of(order, line, l)}}).c_str());
      if (is_new) {
        occ_put_value(follower.get(), seed_invoice::value::order, l.line, head_of(order)->address);
        put_number_in(follower.get(), seed_invoice::text::order_line, l.line, number);
      }
      if (!rcwrtd(db, follower)) return false;
    }
  }
  return true;
}

// Whoever types another ship date keeps it, whatever becomes of the invoice.
static void keep_ship_date(const filing& f) {
  const auto day = [](const record_buffer* r) { return fixed_int(r, seed_order::fixed::ship_date_first); };
  // If the day is unchanged, the link to the document that set it is carried into the new version.
  // With another day the link stays behind, and the typed date stands by itself.
  if (const mlDMA dated_by = occ_value(f.old_record.get(), value::dated_by, 1);
      dated_by && day(f.old_record.get()) == day(f.record.get()))
    occ_put_value(f.record.get(), value::dated_by, 1, dated_by);
}

static void store_excess(const filing& f, int lines) {
  // A new order has no deliveries, so nothing runs. With 100 ordered and 104 delivered, -4 is
  // filed as open, which keeps the excess where `show_order` then shows 0.
  for (int line = f.old_record ? lines : 0; line; --line)
    if (const amount beyond = delivered_beyond(order_of(f.notes), f.old_record.get(), line))
      occ_put_text2(f.record.get(), text::open, line,
                    quantity_text(-static_cast<double>(beyond) / quantity_one).c_str());
}

void complete_order(filing& f) {
  const order_block& m = order_of(f.notes);
  record_buffer *order = f.record.get(), *screen = f.screen.get();
  // Takes the longest of four columns, since a line may have just a description or a price and no
  // variety.
  const int lines = std::max({occ_count_values(order, value::variety), occ_count(order, text::description),
                              occ_count(order, text::open), occ_count(order, text::unit_price)});
  // The numbers come first: whatever names a line in another document does so by its number, not
  // by its place.
  number_lines(f.old_record.get(), order, text::line_number, text::last_number, lines);
  store_packing(screen, m.at.package, m.at.location, order, text::package);
  store_seed_counts(order, text::seed_count);
  store_accounts(m, screen, order, lines);
  keep_ship_date(f);
  store_excess(f, lines);
  store_bulk(f.old_record.get(), order, of_orders);
  if (is_firm("KESTOVARN")) occ_put_text2(order, text::label_number, 1, shipping_label(f.number).c_str());
  // Turned back from the whole number into a fraction and stored as the bits of a float, the form
  // in which `show_order` reads it.
  const float rate = static_cast<float>(m.tax_rate) / rate_one;
  put_fixed_int(order, seed_order::fixed::tax_rate, std::bit_cast<std::int32_t>(rate));
  // Kept on file so that acres emptied today can still be replaced by others after the order is
  // opened again.
  if (m.emptied_acres) put_number_in(order, text::emptied_acres, 1, m.emptied_acres);
  // Last, as the status is judged by the open quantities, and `store_excess` may have changed
  // those.
  store_flags(f, status_of(f, lines));
}

bool store_order(filing& f) {
  const int db = f.notes.database;
  record_buffer *order = f.record.get(), *stored = f.old_record.get();
  // The lists and followers below are brought up to date from the record, so it has to be complete
  // by then.
  complete_order(f);
  store_currency(f, figures_of(order_of(f.notes)), order_of(f.notes).in_stored_currency, false);
  store_pallets(f);
  // Has to be found out before any follower is changed. Once `give_what_was_shipped` has written
  // its parts, the same search would come back without them.
  const newly_shipped shipped = shipped_before_corrected(db, stored, order);
  // Stops at the first step that fails and hands that on. Followers are recounted before new parts
  // are given, because those are written in the line's present unit already.
  return relist_document(db, f.address, stored, order) &&
         draw_from_sources(db, f.address, stored, order, *order_of(f.notes).answers,
                           quantities_of(order, shipped)) &&
         relist_in_sales_contracts(db, f.address, stored, order) &&
         relist_on_receipts(db, f.address, stored, order) && recount_in_followers(db, stored, order) &&
         give_what_was_shipped(db, stored, order, shipped) && mark_invoices(f);
}

// A voided order stays, and keeps what its lines had taken for good.
bool unpost_order(filing& f, undo why) {
  // Filing again needs no undoing first: both versions are at hand, and taking everything back
  // would lose the difference between them.
  if (why == undo::refile) return true;  // `store` compares both versions
  const int db = f.notes.database;
  // Stays null when the order is removed, so the steps below see an old version and no new one.
  record_buffer *stored = f.old_record.get(), *now = nullptr;
  if (why == undo::void_it) {
    now = f.record.get();
    // The flag has to be in the record before the sources are drawn from, as they are handed this
    // version to compare with the stored one.
    store_flags(f, flags_from_text(occ_text(now, text::status, 1)) | status::voided);
  }
  // Just a removed order has to vanish from its followers and receipts. A voided one can still be
  // named there.
  if (why == undo::remove &&
      !(forget_in_followers(db, stored) && relist_on_receipts(db, f.address, stored, nullptr)))
    return false;
  // The sales contracts get no new version in either case, so a voided order gives back what it
  // had taken from them.
  return relist_document(db, f.address, stored, now) && draw_from_sources(db, f.address, stored, now, {}) &&
         relist_in_sales_contracts(db, f.address, stored, nullptr);
}

std::vector<mlDMA> linked_documents(const document_block& b) {
  const order_block& m = order_of(b);
  std::vector<mlDMA> linked;
  for (const field f : {m.at.source, m.own.contract}) add_links(linked, 0, f);
  // The links on file are added to those on the screen, as a document that the order no longer
  // names is changed by filing as well.
  for (const int list : {value::source, value::sales_contracts}) add_links(linked, b.working_record, list);
  // The same two tests as in `recount_in_followers`, here against the screen. If neither finds a
  // line, the followers' parts stay as they are and needn't be listed for that.
  if (!retyped_lines(b.working_record, 0, m.own.line_number, m.at.item).empty() ||
      !pure_shares_before(b.working_record, 0, m.own.line_number, m.at.pls_share).empty())
    add_links(linked, b.working_record, value::followers);
  // Adds the documents that shipped another variety than the line had, since filing will write
  // into them what they have taken.
  for (int line = m.doc_address ? last_line(m) : 0; line; --line)
    for (const shipped_line& l : shipped_instead(m, m.working_record, line)) linked.push_back(l.document);
  return linked;
}
