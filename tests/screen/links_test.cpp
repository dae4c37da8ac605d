// Which screen a link to a record leads to.
#include "screen/links.h"
#include "report_area.h"
#include "tables/jn.h"
#include "tables/ko.h"
#include "tables/nv.h"
#include "tables/process.h"
#include "tables/vb.h"
#include "tests/fixtures/books.h"

namespace {

using links = books;

// Each case asks destination_of for a kind and a record and compares both the screen and the
// record that it is opened with. Flags in the record can change the screen: an NV record with
// credit_memo leads to ARMEMO, yet a VB record with debit_memo stays on VB.
TEST_F(links, lead_to_the_screen_that_shows_the_record) {
  // The shared slots get the numbers that these tables have in the books of this test.
  for (const auto& [slot, table] :
       {std::pair(T_NAME, +name::table), {T_INVOICE, nv::table}, {T_ORDER, ko::table}, {T_VB, vb::table}})
    get_global_record()->tables[slot][db].number = static_cast<std::uint16_t>(dadfil(db, table));
  // Adds a record with the given number and sets its flags field to the one value, 0 for a plain
  // record.
  const auto with = [](const char* table, const char* number, fixed_place flags, std::uint32_t raised) {
    const mlDMA record = add(table, {number});
    edit(record, [&](record_buffer* r) { put_fixed_int(r, flags, raised); });
    return record;
  };
  const mlDMA partner = add_partner("BAKER"), customer = link(partner, name::value::customer);
  // The customer record points back to its partner. This is how a link to the customer can open AR
  // with the partner instead.
  edit(customer, [&](record_buffer* r) { occ_put_value(r, ar::value::name, 1, partner); });
  const struct {
    const char* kind;
    mlDMA record;
    const char* screen;
    // Unless a case names another record, the screen is expected to open with the one linked to.
    mlDMA opened_with = record;
  } cases[] = {{"AR", partner, "AR"},
               {"AR", customer, "AR", partner},
               {"EMP", partner, "NAME"},
               {"NV", with(nv::table, "1", nv::fixed::flags, 0), "NV"},
               {"NV", with(nv::table, "2", nv::fixed::flags, nv::flags::credit_memo), "ARMEMO"},
               {"KO", with(ko::table, "8", ko::fixed::flags, 0), "KO"},
               {"KO", with(ko::table, "9", ko::fixed::flags, ko::flags::quoted), "QUOTE"},
               {"VB", with(vb::table, "3", vb::fixed::flags, 0), "VB"},
               {"VB", with(vb::table, "4", vb::fixed::flags, vb::flags::debit_memo), "VB"},
               {"JN", with(jn::table, "5", jn::fixed::flags, 0), "JN"},
               {"JN", with(jn::table, "6", jn::fixed::flags, jn::flags::inventory_change), "IC"},
               {"JN", with(jn::table, "7", jn::fixed::flags, jn::flags::for_job), "INVJOB"},
               {"GL", add_account("1010"), "GL"}};
  for (const auto& c : cases) {
    const destination to = destination_of(c.kind, c.record);
    EXPECT_EQ(std::pair(to.screen, to.record), std::pair(std::string(c.screen), c.opened_with)) << c.kind;
  }
}

// Jobs and quotations stand in for the tables of sheets and contracts, which come with their modules.
TEST_F(links, lead_to_the_screens_of_seed_where_those_are_used) {
  global_record& global = *get_global_record();
  for (const auto& [slot, table] : {std::pair(T_PROCESS, "job"), {T_SALES_CONTRACT, "ko"}})
    global.tables[slot][db].number = static_cast<std::uint16_t>(dadfil(db, table));
  const record_ptr by_number(ixopen(db, dadfil(db, "job"), 1));
  // The slot only borrows this index; by_number owns it and closes it at the end of the test.
  global.tables[T_PROCESS][db].index[1] = by_number.get();
  // Here a text in one field decides the screen, where the first test used flags.
  const auto with = [](const char* table, const char* number, int field, const char* text) {
    const mlDMA record = add(table, {number});
    edit(record, [&](record_buffer* r) { occ_put_text(r, field, 1, text); });
    return record;
  };
  // The sheets differ in one text: "C" leads to PROCESS, "C,B" to BLEND. The entry has the same
  // number as the blend, S2.
  const mlDMA sheet = with("job", "S1", 69, "C"), blend = with("job", "S2", 69, "C,B"),
              entry_of_blend = add(jn::table, {"S2"});
  // This reference is what ties entry and blend together. The entry numbered S1 has no such tie to
  // its sheet and therefore stays on JN, as does S, which is merely the beginning of both numbers.
  edit(blend, [&](record_buffer* r) { occ_put_value(r, process::value::entry, 1, entry_of_blend); });
  const mlDMA count = add(jn::table, {"C1"}), journal = add("job", {"J"});
  // An inventory change that names a journal leads to TJ and opens with the journal, not with
  // itself.
  edit(count, [&](record_buffer* r) {
    put_fixed_int(r, jn::fixed::flags, jn::flags::inventory_change);
    occ_put_value(r, jn::value::journal, 1, journal);
  });
  // The screens are those expected in seed mode. In the last two cases the comma decides: "1,5"
  // leads to GROWER CONTRACT, while "15" stays on BQ.
  const struct {
    const char* kind;
    mlDMA record;
    const char* screen;
    mlDMA opened_with = record;
  } cases[] = {{"JN", sheet, "PROCESS"},
               {"IC", blend, "BLEND"},
               {"JN", entry_of_blend, "BLEND", blend},
               {"JN", add(jn::table, {"S1"}), "JN"},  // only its number is that of a sheet
               {"JN", add(jn::table, {"S"}), "JN"},
               {"IC", count, "TJ", journal},
               {"CONTRACT", add("ko", {"1"}), "SALES CONTRACT"},
               {"CONTRACT", add("bq", {"2"}), "GROWER CONTRACT"},
               {"BQ", with("bq", "3", 78, "1,5"), "GROWER CONTRACT"},
               {"BQ", with("bq", "4", 78, "15"), "BQ"}};
  for (const auto& c : cases)
    for (const bool used : {true, false}) {
      // Every case runs in both modes. Without the bit, the kind itself is the screen and the
      // record stays the one linked to, whatever its texts and references say.
      global.seed_mode = used ? 0x80 : 0;
      const destination to = destination_of(c.kind, c.record);
      EXPECT_EQ(to.screen, used ? c.screen : c.kind);
      EXPECT_EQ(to.record, used ? c.opened_with : c.record) << c.screen;
    }
  // A sheet's flags have other meanings than those of an entry.
  global.seed_mode = 0x80;
  // Flags send an entry to IC or INVJOB in the first test; a flag raised in a sheet must not do
  // the like.
  edit(sheet, [](record_buffer* r) { put_fixed_int(r, process::fixed::flags, process::flags::inactive); });
  EXPECT_EQ(destination_of("JN", sheet).screen, "PROCESS");
  global.seed_mode = 0;
  // The slot is emptied while by_number still lives, since the global record outlasts this test
  // and would keep a pointer to a closed index.
  global.tables[T_PROCESS][db] = {};
}

// Following a command link puts its number into the visited list of the report that the task
// points to.
TEST_F(links, of_commands_are_remembered_once_and_up_to_a_limit) {
  const auto report = std::make_unique<report_area>();
  current_pws()->report_area = report.get();
  // The first two links differ only in case and count once. A command without a number and a link
  // to a record add nothing, which leaves the single 42.
  for (const char* link : {"DO,LINKID=42", "do,linkid=42", "DO,", "NV,0"}) follow_link(link);
  EXPECT_EQ(std::vector(report->visited, report->visited + report->visited_count),
            std::vector<std::uint64_t>{42});
  // Raising the count alone makes the list full; 43 then finds no room and must be dropped without
  // writing past the end.
  report->visited_count = std::size(report->visited);
  follow_link("DO,LINKID=43");
  EXPECT_FALSE(report->was_visited(43));
  // The task lets go of the report before the unique_ptr frees it.
  current_pws()->report_area = nullptr;
}

}
