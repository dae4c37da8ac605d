// The field for a variety and its lot. Lists open in a window of the test's own.
#include "key_codes.h"
#include "platform/windows.h"
#include "seedstock/picking.h"
#include "tests/fixtures/seed_books.h"
#include "tests/fixtures/with_main_thread.h"

namespace {

using keys = std::vector<std::uint16_t>;
// Keys for a list that may open: Enter takes the row where the list starts, Down and Enter take
// the next, Esc leaves without a choice. Exact codes are typed with Esc waiting, so they must
// resolve without help from a list.
const keys first_row{key::enter}, second_row{key::down, key::enter}, no_row{key::esc};

// SetUp gives the current task a record, a window and a field to type in; type() then plays one
// entry into that field. The lots differ in what a sale may care about: A and C have stock in
// several places, B is rejected and has none.
struct seed_field : seed_books {
  PWS* task = current_pws();
  mlDMA soy = 0, oats = 0, a = 0, b = 0, c = 0;

  void SetUp() override {
    seed_books::SetUp();
    task->work_record = rctmp();
    task->task_window = open_window({}, {});
    task->curprompt = task->curline = 1;
    soy = add_variety("SOY100", {{variety::text::specie, "SOYBEAN"}});
    oats = add_variety("OATS", {{variety::text::specie, "OATS"}});
    // Shares its beginning with OATS, so "oat" fits two varieties and needs a list, while "oats"
    // must still be taken as the exact code.
    add_variety("OATS2");
    a = add_lot("A", soy);
    b = add_lot("B", soy, {{lot::text::status, "RJT"}});
    c = add_lot("C", soy, {{lot::text::package, "50LB BAG"}});
    // C is packed in "50LB BAG", so a sale of it is expected to propose WH2 with 20 rather than
    // WH1 with 10, and to pass over the 90 in bulk.
    std::vector<lot_move> now{{soy, a, 30 * one, {}, "50LB BAG:WH1"}, {soy, a, 20 * one, {}, "60LB BAG:WH2"},
                              {soy, c, 10 * one, {}, "50LB BAG:WH1"}, {soy, c, 20 * one, {}, "50LB BAG:WH2"},
                              {soy, c, 90 * one, {}, "BULK:BIN 1"}};
    ASSERT_TRUE(post_lot_move(db, {}, {}, now));
  }
  void TearDown() override {
    print_end_hook();
    // The pointers are exchanged for null, so the task, which outlives the fixture's window and
    // record, doesn't keep addresses of things already given up.
    close_window(task->task_window.exchange(nullptr));
    rcdmp(std::exchange(task->work_record, nullptr));
    take_shown();
    seed_books::TearDown();
  }

  // The field and what was found; "!" when the cursor stays.
  std::string type(const std::string& text, const keys& in_list, const seed_pick& asked, seed_choice& c) {
    task->last_key = key::enter;
    task->reqevent = field_event::enter;
    // The text goes into the edit buffer and also into field 1, from which the result is read back
    // after the pick.
    std::strcpy(task->edit_text, text.c_str());
    occ_put_text2(0, 1, 1, text.c_str());
    task->raise(flag::changed);
    // Assigned rather than appended, so keys that an earlier case left unread can't answer this
    // one's list.
    task->script_buffer = in_list;
    task->pick_list.rows.clear();
    pick_seed_item(asked, c);
    // Without a place the result still ends in the separating blank, hence "SOY100 " in the
    // expectations.
    return text_in(0, 1) + (task->has(flag::jump) ? "!" : "") + " " + c.place;
  }
};

// Runs on seed_books itself, because seed_field would already have added varieties.
TEST_F(seed_books, tell_who_wants_a_list_that_they_have_no_varieties) {
  text_copy_max(current_pws()->edit_text, "*", 1);
  EXPECT_EQ(pick_variety("*"), 0);
  EXPECT_EQ(shown_texts(), "There is nothing to choose from yet.");
}

TEST_F(seed_field, finds_or_offers_varieties_and_lots) {
  const seed_pick order{.with_lots = true}, sale{.with_lots = true, .moves_stock = true, .selling = true};
  const struct {
    const char* typed;
    const seed_pick& asked;
    const keys& in_list;
    const char* field;
    mlDMA variety, lot;
    // Left out where nothing may be shown, so a case also fails on an unexpected message.
    const char* told = "";
  } cases[] = {{"soy", order, no_row, "SOY100 ", soy, 0},
               {"oats", order, no_row, "OATS ", oats, 0},
               {"oat", order, first_row, "OATS ", oats, 0},
               {"soyb", order, first_row, "SOY100 ", soy, 0},
               {"soy.a", order, no_row, "SOY100.A ", soy, a},
               {"soy.c", sale, no_row, "SOY100.C 50LB BAG:WH2", soy, c},
               {"soy100.b", sale, no_row, "SOY100.B ", soy, b},
               {"soy", sale, second_row, "SOY100.A 60LB BAG:WH2", soy, a},
               {"soy", sale, no_row, "SOY100 ", soy, 0},
               {"soy.*", sale, second_row, "SOY100.A 60LB BAG:WH2", soy, a},
               {"soy.x", sale, no_row, "soy.x! ", 0, 0, "Lot not found"},
               {"rye", order, no_row, "rye! ", 0, 0, "?Item not found - add it now?"}};
  // From here c is the case and hides the fixture's lot C, which the table above still means by
  // that name.
  for (const auto& c : cases) {
    seed_choice found;
    take_shown();
    EXPECT_EQ(type(c.typed, c.in_list, c.asked, found), c.field) << c.typed;
    EXPECT_EQ(found.variety, c.variety) << c.typed;
    EXPECT_EQ(found.lot, c.lot) << c.typed;
    EXPECT_EQ(shown_texts(), c.told) << c.typed;
  }
}

// The substitute stands in the field; its master is something else.
TEST_F(seed_field, takes_a_master_in_place_of_its_substitute) {
  const mlDMA cheap = add_variety("CHEAP");
  // Only the link to the master is set; the choice below starts with the substitute, and typing
  // the master's code must replace it even though the two are related.
  edit(cheap, [&](record_buffer* r) { occ_put_value(r, variety::value::master, 1, soy); });
  for (const auto& [typed, lot] : {std::pair{"SOY100", mlDMA{}}, {"SOY100.A", a}}) {
    seed_choice choice{cheap, lot};
    type(typed, no_row, {.with_lots = true}, choice);
    EXPECT_EQ(choice.variety, soy) << typed;
    EXPECT_EQ(choice.lot, lot) << typed;
  }
}

TEST_F(seed_field, makes_a_lot_where_seed_comes_in) {
  seed_choice found;
  // Answers the question whether to add the unknown lot. The same kind of entry in a sale is
  // refused with "Lot not found" above.
  answer_next("Y");
  EXPECT_EQ(type("soy100.new", no_row, {.with_lots = true, .moves_stock = true, .unit = "M"}, found),
            "SOY100.NEW ");
  EXPECT_EQ(text_of(found.lot, lot::text::unit), "M");
  // The variety is read afresh from the books, which shows that the new lot was also entered in
  // its stored list.
  EXPECT_TRUE(occ_locate_value(record_ptr(rcred(db, soy)).get(), variety::value::lots, found.lot));
  // Making a number that already exists must return the existing lot and not a second one.
  EXPECT_EQ(make_lot(soy, "NEW", "L"), found.lot) << "another station has answered Yes as well";
}

}
