// What a module can do with the screen that it runs on, from inside one of its functions.
#include "corekit/corekit.h"
#include "exports.h"
#include "platform/drawing.h"
#include "prompt_entry.h"
#include "screen/screen.h"
#include "screen/workspace.h"
#include "tests/fixtures/in_station.h"
#include "tests/fixtures/own_screens.h"

namespace {

// Runs closures inside a module function on a live screen and checks what the screen services do
// there. A test hands its closure to run, which stores it in deed, clears done and presses F5;
// both screens bind that key to t.act. There act calls the closure with the current task and sets
// done, for which run waits before it returns. Each test starts on DESK, and TearDown presses Esc
// until no task is in front.
std::function<void(PWS*)> deed;
// Atomic, because run polls it while act may still be busy on another thread.
std::atomic<bool> done;
std::string notes;

// done is set after the closure has returned, so whatever the closure wrote can be read once run
// sees the flag.
int act() {
  deed(current_pws());
  done = true;
  return 0;
}
// Each call adds one word with a blank, so a second call would show as "back back " and fail the
// comparison.
int back() {
  notes += "back ";
  return 0;
}
const module_export exports[] = {{1, "act", act}, {2, "back", back}};
const module_table module{"t", exports, std::size(exports)};

// Pairs of file name and contents. The tests lean on the differences: C has a default of its own
// and B has none, E and F stand on separate pages, and of the two required fields of OTHER one is
// hidden.
constexpr const char* texts[][2] = {{"desk.screen", R"(screen 16030 DESK
on F5 t.act
on return t.back
fields 2
  A  A  10
  B  B  10
  C  C  10
    default Sale
lines 5
  X  X  10
  Y  Y  10
page One
fields
  E  E  10
page Two
fields
  F  F  10
)"},
                                    {"other.screen", R"(screen 16031 OTHER
on F5 t.act
fields
  A  A  10
  H  H  10  required  hidden
  R  R  10  required
)"}};

struct services : in_station {
  // This hides the function of the base, which therefore has to be called here, ahead of
  // everything that uses the company.
  static void SetUpTestSuite() {
    in_station::SetUpTestSuite();
    register_module(94, &module);
    for (const auto& [file, words] : texts) ASSERT_TRUE(store_screen(company_slot, file, words));
  }
  void SetUp() override {
    screen(opened::by_name, 1, 0, "DESK");
    front("DESK");
  }
  void TearDown() override {
    // One task is closed per round. The wait needs both conditions: another task (or none) in
    // front, and the window of the old one gone.
    while (PWS* const open = front_task()) {
      press("Esc");
      await([=] { return front_task() != open && !open->task_window; });
    }
    // A message that is still waiting here fails the test, so a test that provokes one has to read
    // it itself.
    EXPECT_EQ(shown_texts(), "");
    // The notes outlive the fixture. They are emptied after the screens have closed, as closing
    // may still add to them.
    notes.clear();
  }
  static void run(std::function<void(PWS*)> what) {
    deed = std::move(what);
    // Reset before the key is pressed; otherwise the wait would end at once on the result of the
    // run before.
    done = false;
    press("F5");
    await([] { return done.load(); });
    front();
  }
  // The window's whole picture.
  static std::vector<std::uint32_t> look() {
    // The picture comes from the current task, so this has to be called from inside a closure
    // given to run.
    device_context* const dc = current_pws()->output_dc;
    const device_size all = size_of(dc);
    picture* const seen = take_picture(dc, {0, 0, all.width, all.depth});
    std::vector<std::uint32_t> pixels(pixels_of(seen), pixels_of(seen) + all.width * all.depth);
    destroy_picture(seen);
    return pixels;
  }
};

// Numbers count from the screen that asks: 0 is itself, -1 the one below, 1 the one opened from
// it. With DESK and OTHER open, positions beyond either end give an empty string.
TEST_F(services, tell_the_screens_around) {
  run([](PWS*) {
    screen(opened::by_name, 1, 0, "OTHER");
    EXPECT_STREQ(get_screen_name(1), "OTHER");
  });
  front("OTHER");
  run([](PWS*) {
    EXPECT_STREQ(get_screen_name(0), "OTHER");
    EXPECT_STREQ(get_screen_name(-1), "DESK");
    EXPECT_STREQ(get_screen_name(-2), "");
    EXPECT_STREQ(get_screen_name(-3), "");
    EXPECT_STREQ(get_screen_name(1), "");
  });
}

TEST_F(services, change_the_picture_and_bring_it_back) {
  run([](PWS* t) {
    const int b = find_label("B"), x = find_label("X");
    swap_page(1);  // and no field shows the cursor
    // Every undo has to lead back to exactly these pixels, which also lets each case start from
    // the same picture.
    const auto calm = look();
    const struct {
      const char* what;
      std::function<void()> change, undo;
    } cases[] = {
        {"hide", [=] { hide_prompt(b); }, [=] { show_prompt(b); }},
        {"vanish", [=] { vanish(b, 1); }, [=] { vanish(b, -1); }},
        {"line", [=] { hilite(x, 2); }, [=] { lolite(x, 2); }},
        {"page", [] { swap_page(2); }, [] { swap_page(1); }},
        {"area",
         [] {
           // The rectangle lies inside the area kept first, so taking that area off again is
           // enough to remove it.
           push_ovl_screen(screen_area(area_op::keep, nullptr, 50, 50, 200, 200));
           draw_rect_transparent(60, 60, 100, 100, 255, 0);
         },
         [] { pop_ovl_screen(); }},
        {"drawn over", [] { draw_rect_transparent(60, 60, 100, 100, 255, 0); },
         [] { EXPECT_EQ(force_paint_invalid(), 0); }},
        {"blank", [] { draw_rect_transparent(60, 60, 100, 100, 255, 0); },
         [] {
           blankscreen();
           scrndspl(3);
         }},
        {"stopped",
         [=] {
           // While painting is stopped, the new text and even redisplay must leave the picture
           // alone. Only after start_painting does drawing the field bring the "x" to light.
           stop_painting();
           occ_put_text2(0, b, 1, "x");
           redisplay();
           EXPECT_TRUE(look() == calm);
           start_painting();
           prompt(prompt_op::normal, b);
         },
         [=] {
           occ_put_text2(0, b, 1, "");
           redisplay();
         }},
    };
    for (const auto& c : cases) {
      c.change();
      EXPECT_FALSE(look() == calm) << c.what;
      c.undo();
      EXPECT_TRUE(look() == calm) << c.what;
    }
    // Nothing is compared after these two; they only have to run through.
    force_display(t);
    paint_invalid();
  });
}

TEST_F(services, tell_and_change_what_a_prompt_is) {
  run([](PWS* t) {
    const int b = find_label("B"), c = find_label("C");
    t->curprompt = static_cast<std::uint16_t>(b);
    EXPECT_EQ(get_rowcol(), t->entry(b)->mask.x);
    EXPECT_EQ(get_pmt_level(b), t->overlay_top);
    EXPECT_STREQ(null_pageline(), "");
    for (const int n : {b, c}) {
      // Both fields get a default and are then emptied, so load_defaults has something to fill. B
      // takes "new", while C keeps the "Sale" from its screen.
      store_defaults(n, "new");
      occ_put_text(0, n, 0, "");
    }
    load_defaults(0);
    EXPECT_STREQ(occ_text(0, b, 1), "new");
    EXPECT_STREQ(occ_text(0, c, 1), "Sale") << "it had one";
    // Runs the return function of DESK, which leaves its word in the notes.
    sreentryfnc(t);
  });
  EXPECT_EQ(notes, "back ");
}

TEST_F(services, ask_for_required_fields_that_the_user_can_fill) {
  run([](PWS*) { screen(opened::by_name, 1, 0, "OTHER"); });
  front("OTHER");
  // H is required and just as empty but hidden, so R is the answer. Once "x" is entered the answer
  // is 0, though H still has nothing.
  run([](PWS*) { EXPECT_EQ(ck_required(), find_label("R")); });
  EXPECT_NE(shown_texts().find("require data"), std::string::npos);
  enter("x");
  run([](PWS*) { EXPECT_EQ(ck_required(), 0); });
}

TEST_F(services, turn_pages_and_put_fields_on_them) {
  PWS* const task = front();
  const auto at = [=](int page, const char* label) {
    // This runs outside the module function, so the task has to be made current before find_label
    // can look up its labels.
    const pws_scope as(task);
    return task->page_byte == page && task->curprompt == find_label(label);
  };
  run([](PWS*) { swap_page(2); });
  EXPECT_TRUE(at(2, "F"));
  // Page 2 puts E beside F, and 0 ties it to no single page. Either way the cursor can stand on E
  // while page 2 is up.
  for (const int page : {2, 0}) {
    run([=](PWS* t) {
      const int e = find_label("E");
      // Back to page 1 and drawn again, so the second round does not profit from where the first
      // one left E.
      set_prompt_page(e, 1);
      scrndspl(3);
      set_prompt_page(e, page);
      t->curprompt = static_cast<std::uint16_t>(e);
      t->raise(flag::jump);
    });
    EXPECT_TRUE(at(2, "E")) << page;
  }
}

}
