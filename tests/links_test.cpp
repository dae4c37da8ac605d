// Which screen a link to a record leads to.
#include "screen/links.h"
#include "books.h"
#include "tables/jn.h"
#include "tables/nv.h"
#include "tables/vb.h"

namespace {

using links = books;

// Makes a record for each kind of link and asks destination_of for the screen and for the record
// that the screen is opened with. Flags tell the papers of one table apart: an invoice marked
// credit_memo leads to ARMEMO instead of NV. The global record gets the table numbers before the
// first lookup.
TEST_F(links, lead_to_the_screen_that_shows_the_record) {
  for (const auto& [slot, table] :
       {std::pair(T_NAME, +name::table), {T_INVOICE, nv::table}, {T_VB, vb::table}})
    get_global_record()->tables[slot][db].number = static_cast<std::uint16_t>(dadfil(db, table));
  const auto with = [](const char* table, const char* number, fixed_place flags, std::uint32_t raised) {
    const mlDMA record = add(table, {number});
    edit(record, [&](record_buffer* r) { put_fixed_int(r, flags, raised); });
    return record;
  };
  const mlDMA partner = add_partner("BAKER"), customer = link(partner, name::value::customer);
  edit(customer, [&](record_buffer* r) { occ_put_value(r, ar::value::name, 1, partner); });
  const struct {
    const char* kind;
    mlDMA record;
    const char* screen;
    // Left out, it is the record of the link itself. Only the customer names another: it carries a
    // link back to its partner, set above, and AR opens with that partner.
    mlDMA opened_with = record;
  } cases[] = {{"AR", partner, "AR"},
               {"AR", customer, "AR", partner},
               {"EMP", partner, "NAME"},
               {"NV", with(nv::table, "1", nv::fixed::flags, 0), "NV"},
               {"NV", with(nv::table, "2", nv::fixed::flags, nv::flags::credit_memo), "ARMEMO"},
               {"VB", with(vb::table, "3", vb::fixed::flags, 0), "VB"},
               {"VB", with(vb::table, "4", vb::fixed::flags, vb::flags::debit_memo), "APMEMO"},
               {"JN", with(jn::table, "5", jn::fixed::flags, 0), "JN"},
               {"JN", with(jn::table, "6", jn::fixed::flags, jn::flags::inventory_change), "IC"},
               {"GL", add_account("1010"), "GL"}};
  for (const auto& c : cases) {
    const destination to = destination_of(c.kind, c.record);
    EXPECT_EQ(std::pair(to.screen, to.record), std::pair(std::string(c.screen), c.opened_with)) << c.kind;
  }
}

}
