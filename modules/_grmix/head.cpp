// The fields of the head: number, customer, sales order, flags, and what keeps the shares.
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "grmix.h"
#include "modules/document/typed.h"
#include "modules/seed_sales/seed_units.h"
#include "tables/ar.h"
#include "tables/jn.h"
#include "tables/name.h"
#include "tables/seed_order.h"

// A sheet of another kind opens its own screen.
int number_field() {
  blend_block& m = current_blend();
  if (!m.screen || is_abandoned()) return 0;
  if (star_typed()) {
    take_star_back();
    browse_documents(m, browse::list);
    return 0;
  }
  const std::string typed = get::trimmed(current_pws()->edit_text);
  const mlDMA entry = get::find_exact(T_JN, jn::index::number, typed);
  const bool is_own = entry && entry == occ_value(m.working_record, process::value::entry, 1);
  if (was_edited() && entry && !is_own && !get::find_exact(T_PROCESS, process::index::number, typed)) {
    show_alert(alert::error, "Number has been used by a general journal entry");
    m.at.number.put("");
    m.at.number.go();
    return 0;
  }
  number_entered(m);
  return 0;
}

// Names -----------------------------------------------------------------------------------------------------

namespace {

// From which the customer is served.
std::string region_of(int db, const record_buffer* name) {
  const record_ptr customer = read_of(db, T_CUSTOMER, name ? occ_value(name, name::value::customer, 1) : 0);
  return text_in(customer.get(), ar::text::warehouse);
}

// What the wrong customer or order has brought, unless somebody has typed just that.
void drop(field at, const std::string& brought) {
  if (at.text() == brought && !is_typed(at)) at.put("");
}

// What a blend gets from its sales order.
struct told_by_order {
  mlDMA customer = 0;
  std::uint16_t ship_date = 0;
  std::string state, region, region_of_customer;
};
told_by_order told_by(int db, const record_buffer* order) {
  const mlDMA customer = occ_value(order, seed_order::value::customer, 1);
  const record_ptr buyer = read_of(db, T_NAME, customer),
                   place = read_of(db, T_NAME, occ_value(order, seed_order::value::ship_to, 1));
  const std::string region = text_in(order, seed_order::text::warehouse);
  return {.customer = buyer ? customer : 0,
          .ship_date = day_in(order, seed_order::fixed::ship_date_first),
          .state = text_in((place ? place : buyer).get(), name::text::state),
          .region = region.empty() ? region_of(db, place.get()) : region,
          .region_of_customer = region_of(db, buyer.get())};
}

// The order that stood there was the wrong one: what it has brought goes. A customer whom somebody has typed
// stays, with his own state and region.
void forget(const blend_block& m, const told_by_order& former) {
  if (is_brought(m.at.name, former.customer)) m.at.name.clear();
  const record_ptr his = read_of(m.database, T_NAME, m.at.name.link());
  if (m.at.ship_date.day() == former.ship_date && !is_typed(m.at.ship_date)) m.at.ship_date.put("");
  if (m.at.state.text() != text_in(his.get(), name::text::state)) drop(m.at.state, former.state);
  if (m.at.region.text() != region_of(m.database, his.get()))
    drop(m.at.region, former.region.empty() ? former.region_of_customer : former.region);
}

// What nobody has told otherwise.
void fill(const blend_block& m, const told_by_order& told) {
  if (m.at.ship_date.empty()) m.at.ship_date.put_day(told.ship_date);
  put_if_empty(m.at.region, told.region);
  put_if_empty(m.at.state, told.state);
  if (m.at.name.link() || !told.customer) return;
  put_name(m.at.name, told.customer);
  put_if_empty(m.at.region, told.region_of_customer);
}

}

int name_field() {
  blend_block& m = current_blend();
  const mlDMA former = m.screen ? m.at.name.link() : 0;
  const std::string typed = m.screen ? m.at.name.text() : "";
  if (!m.screen || !look_up_name(m, name_kind::customer, was_edited() || star_typed())) return 0;
  if (!m.at.name.link()) m.at.name.put(typed);  // stays to be put right
  const record_ptr name = read_of(m.database, T_NAME, m.at.name.link()),
                   wrong = read_of(m.database, T_NAME, former != m.at.name.link() ? former : 0);
  // What he has brought goes with him.
  if (wrong) {
    drop(m.at.state, text_in(wrong.get(), name::text::state));
    drop(m.at.region, region_of(m.database, wrong.get()));
  }
  if (m.at.name.empty())  // the order has one
    if (const record_ptr order = read_of(m.database, T_SEED_ORDER, m.at.order.link()))
      fill(m, told_by(m.database, order.get()));
  if (!name || !m.at.state.empty()) return 0;
  m.at.state.put(text_in(name.get(), name::text::state));
  put_if_empty(m.at.region, region_of(m.database, name.get()));
  return 0;
}

int order_field() {
  blend_block& m = current_blend();
  if (!m.screen || is_abandoned() || !was_edited() || !may_change(m)) return 0;
  record_ptr former;
  const record_ptr order = take_sales_order(m, m.at.order, former);
  if (former) forget(m, told_by(m.database, former.get()));
  if (order) fill(m, told_by(m.database, order.get()));
  return 0;
}

int account_field() {
  blend_block& m = current_blend();
  take_account(m);
  if (m.screen && goes_on_edited())
    fill_emptied(m, side_of(m, {current_pws()->curprompt}), current_pws()->curline);
  return 0;
}

// Flags -----------------------------------------------------------------------------------------------------

namespace {

void put_letters(const blend_block& m, std::uint32_t letters) {
  char text[100] = "";
  const bool averages = !list_shares_item(m.at.flags.text().c_str(), "NOAVG");
  flags_to_text(letters, text);
  m.at.flags.put(averages ? text : add_codes(text, "NOAVG"));
}

}

int flag_field() {
  using is = process::flags;
  blend_block& m = current_blend();
  if (!m.screen || is_abandoned() || !was_edited() || !may_change(m)) return 0;
  const std::uint32_t before = sheet_letters(current_pws()->before_text), now = letters_of(m);
  // Lots may cost something else than when it was planned. Where it never was, the flag was a slip: costs
  // stay as they were told.
  const bool was_planned = fixed_int(m.working_record, process::fixed::flags) & is::unfinished;
  if (was_planned && before & is::unfinished && !(now & is::unfinished)) {
    date_as_finished(m, m.at.date);
    take_from_where_it_lies(m, m.from);
    recost_blend(m);
  }
  if (now & is::bill_of_materials) {
    if (now & is::is_template) put_letters(m, now & ~is::is_template);
    m.at.names.put("");
    show_alert(alert::plain, "Note: Bills of Material can't have a Blend Name.");
  } else if (now & is::is_template && !(before & is::is_template)) {
    put_letters(m, now | is::unfinished | is::inactive);
  }
  return 0;
}

int lock_field() {
  blend_block& m = current_blend();
  if (m.screen && was_edited() && may_change(m)) m.keeps_shares = !m.at.shares_kept.empty();
  return 0;
}

// Work and pages --------------------------------------------------------------------------------------------

int time_field() {
  blend_block& m = current_blend();
  if (m.screen && takes_time(m)) renew_hours(m.work);
  return 0;
}

int turn_page() { return turn_sheet_page(4); }
