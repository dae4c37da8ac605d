/*
 * Writes screen definitions into a record in memory, has them turned into a task's prompt table
 * and checks the table, the dispatch of module functions, the lists and the menus that result. The
 * module's functions append their letters to one shared string, so the dispatch tests compare it
 * with the order in which they should have run. Task, string and one-time action are shared by the
 * whole program and set anew for each test. Columns have to be filled before nullscreenarrays or a
 * loader is called, since these read the definition.
 */
#include <gtest/gtest.h>
#include <thread>
#include <utility>
#include "alerts/alerts.h"
#include "box_look.h"
#include "corekit/corekit.h"
#include "exports.h"
#include "global_record.h"
#include "inp_vals.h"
#include "key_codes.h"
#include "platform/drawing.h"
#include "prompt_entry.h"
#include "record/record.h"
#include "screen/dispatch.h"
#include "screen/prompt_table.h"
#include "screen/screen.h"
#include "screen/workspace.h"
#include "slotio/slotio.h"
#include "tables/dd.h"
#include "tables/screen.h"

using columns = ::screen::text;
static global_record& global = *get_global_record();

// A module whose functions note that they ran and do what a test asks for.
static std::string calls;
static std::function<void()> inside;
static PWS* task;

// Makes one function per letter. It notes its letter, followed by the argument unless that is
// zero, so function a with argument 5 adds "a5".
template <char name>
static int noted() {
  calls += name;
  if (task->call_argument) calls += std::to_string(task->call_argument);
  // The action is taken out before it is called, so it runs for one function only. A pass started
  // from within it, or a repeat of the same entry, finds nothing to do and can't recurse without
  // end.
  if (inside) std::exchange(inside, nullptr)();
  return 0;
}

static const module_export exports[] = {{1, "a", noted<'a'>}, {2, "b", noted<'b'>}, {3, "c", noted<'c'>}};
static const module_table module{"noted", exports, 3};

struct screens : testing::Test {
  static void SetUpTestSuite() {
    register_module(90, &module);
    global.default_font_size = 14;
    global.second_font_size = 12;
  }
  // Each test begins with a new task and an empty definition, so it writes just the columns it is
  // about. take_shown drops messages that an earlier test may have left.
  void SetUp() override {
    task = CreatePWS(nullptr);
    task->screen_record = definition = rctmp();
    task->work_record = rctmp();
    calls.clear();
    inside = nullptr;
    take_shown();
  }
  void TearDown() override { PutPWS(nullptr); }

  void put(int field, int prompt, const std::string& text) {
    occ_put_text2(definition, field, prompt, text.c_str());
  }
  // Items of a column, separated by '|'.
  void put_column(int field, std::string items) {
    // Byte FF separates the items of a column, and occurrence 0 addresses the column as a whole.
    // An empty item between two bars keeps its place, so the items after it still belong to their
    // own prompts.
    std::replace(items.begin(), items.end(), '|', '\xFF');
    occ_put_text(definition, field, 0, items.c_str());
  }
  std::string column(int field) {
    std::string items = occ_text(definition, field, 0);
    std::replace(items.begin(), items.end(), '\xFF', '|');
    return items;
  }
  const prompt_entry& entry(int n) { return *task->entry(n); }

  // Entries of the current prompt's list: function and mask of each.
  void bind(std::initializer_list<std::pair<int, std::uint32_t>> entries) {
    // Modules, functions and masks are three parallel lists inside one item, separated by byte FE,
    // so the nth parts belong together. They go to the current prompt, and curprompt must be set
    // before the call.
    std::string modules, functions, masks;
    for (const auto& [function, mask] : entries) {
      const char* next = modules.empty() ? "" : "\xFE";
      modules += next + std::string("90");
      functions += next + std::to_string(function);
      masks += next + std::to_string(mask);
    }
    put(columns::prompt_modules, task->curprompt, modules);
    put(columns::prompt_functions, task->curprompt, functions);
    put(columns::prompt_masks, task->curprompt, masks);
    loadpmtfuncs(definition);
  }
  // Dispatches one event for the current prompt and returns the letters noted during it. Flags
  // such as changed stay as the test has set them.
  std::string run(int event) {
    calls.clear();
    task->reqevent = task->curevent = event;
    prompt_pass();
    return calls;
  }

  record_buffer* definition;
};

TEST_F(screens, what_a_prompt_leaves_out_is_as_for_the_first) {
  put_column(columns::patch_text, "Number|Name|Note");
  // The empty second width takes over 60 from the first prompt, but a written 0 stays 0. With
  // looks it is different: the 0 of the second prompt also gives way to the look of the first.
  put_column(columns::patch_width, "60||0");
  put_column(columns::patch_depth, "18|20");
  put_column(columns::patch_face, "Quorvald Sans|tall|TALL");
  put_column(columns::patch_size, "16|32");
  put_column(columns::patch_look, "8589934593|0|7");
  // A single page is kept as its number, while the list "1,3" becomes 255.
  put_column(columns::page, "2|1,3|12");
  // Unlike widths, these have fixed values for what is left out: one line shown, and -1 as the
  // limit.
  put_column(columns::lines_shown, "|5");
  put_column(columns::line_limit, "|9");
  // The flags of a prompt are one 64-bit number whose upper half holds the second set, hence the
  // shift by 32. The 64 of the first prompt is what sets has_required.
  put_column(columns::flags, "64|" + std::to_string(std::uint64_t{prompt_flag2::report} << 32));
  nullscreenarrays(definition);

  ASSERT_EQ(task->maxprompt, 5);  // with the two bars of the screen itself
  EXPECT_EQ(entry(2).patch.width, 60);
  EXPECT_EQ(entry(3).patch.width, 0);
  EXPECT_EQ(entry(3).patch.depth, 18);
  EXPECT_EQ(entry(1).patch.font_size, 14);
  EXPECT_EQ(entry(2).patch.font_size, 28);
  EXPECT_EQ(entry(2).patch.font, entry(3).patch.font);
  EXPECT_NE(entry(1).patch.font, entry(2).patch.font);
  EXPECT_EQ(entry(2).patch.normal_look, 0x200000001u);
  EXPECT_EQ(entry(3).patch.normal_look, 7u);
  EXPECT_EQ(entry(1).page, 2);
  EXPECT_EQ(entry(2).page, 255);
  EXPECT_EQ(entry(3).page, 12);
  EXPECT_EQ(entry(1).lines_shown, 1);
  EXPECT_EQ(entry(2).lines_shown, 5);
  EXPECT_EQ(entry(1).line_limit, -1);
  EXPECT_EQ(entry(2).line_limit, 9);
  EXPECT_TRUE(task->has_required);
  EXPECT_EQ(action(2), std::uint64_t{prompt_flag2::report} << 32);
  EXPECT_TRUE(is_scroll_bar(entry(4)) && entry(4).flags & prompt_flag::hidden);
}

TEST_F(screens, hold_510_prompts) {
  std::string texts(600, '|');
  texts += 'x';
  put_column(columns::patch_text, texts);
  nullscreenarrays(definition);
  // The 601 texts are cut off at 510, which with the screen's own two bars fills the table up to
  // 512.
  EXPECT_EQ(task->maxprompt, 512);
  ASSERT_NE(task->entry(512), nullptr);
  EXPECT_EQ(action(511), (std::uint64_t{2} << 32) + 0x80020020);
}

TEST_F(screens, fit_their_window) {
  put_column(columns::patch_text, "Name");
  put_column(columns::patch_x, "10");
  put_column(columns::patch_width, "20");
  put_column(columns::patch_frame, "2");
  put_column(columns::patch_frame + 2, "1");
  put_column(columns::wrap_width, "101");
  // At 150 percent 10 becomes 15 and 20 becomes 30. Halves are dropped: a frame of 1 stays 1 and a
  // wrap width of 101 becomes 151, not 152.
  task->scale_x = task->scale_y = 150;
  nullscreenarrays(definition);
  EXPECT_EQ(entry(1).patch.x, 15);
  EXPECT_EQ(entry(1).patch.width, 30);
  EXPECT_EQ(entry(1).patch.frame_top, 3);
  EXPECT_EQ(entry(1).patch.frame_left, 1);
  EXPECT_EQ(entry(1).wrap_width, 151);
}

TEST_F(screens, check_boxes_are_squares_of_one_size_wherever_they_stand) {
  const std::string check = std::to_string(std::uint64_t{field_flag2::check_box} << 32);
  put_column(columns::patch_text, "Taxed|Dormant");
  put_column(columns::patch_x, "18|18");
  put_column(columns::patch_width, "60|60");
  put_column(columns::mask_y, "30|57");
  put_column(columns::mask_width, "18|18");
  put_column(columns::mask_depth, "18|18");
  put_column(columns::flags, check + "|" + check);
  // With unequal scales the smaller one decides: 18 * 109 / 100 is 19, where the width alone would
  // give 23. Scaling the upper and lower edges separately would also make the first box 20 deep
  // and the second 19, as they start at 30 and 57.
  task->scale_x = 133;
  task->scale_y = 109;
  nullscreenarrays(definition);
  for (const int n : {1, 2}) {
    EXPECT_EQ(entry(n).mask.width, 19);
    EXPECT_EQ(entry(n).mask.depth, 19);
    EXPECT_EQ(entry(n).patch.x, 19) << "the caption stays beside it";
  }
}

TEST_F(screens, lists_end_with_their_last_whole_line_at_every_size) {
  put_column(columns::patch_text, "Item");
  put_column(columns::patch_y, "75");
  put_column(columns::patch_depth, "24");
  put_column(columns::patch_look, std::to_string(box_look::edge(box_look::plain, side::bottom)));
  put_column(columns::mask_y, "99");
  put_column(columns::mask_depth, "252");
  put_column(columns::mask_frame + 1, "1");
  put_column(columns::mask_look, std::to_string(box_look::one_separator));
  put_column(columns::group_head, "1");
  put_column(columns::lines_shown, "12");
  // The definition gives 21 pixels to each of 12 lines, but at 109 percent its 252 become about
  // 274, which 12 doesn't divide. The table has to adapt the list so that no part of a line is
  // left over at the bottom.
  for (const int zoom : {100, 109, 128, 150, 200}) {
    SCOPED_TRACE(zoom);
    task->scale_x = task->scale_y = zoom;
    nullscreenarrays(definition);
    const prompt_descriptor &heading = entry(1).patch, &list = entry(1).mask;
    line_box last;
    get_display_xywd(0, 0, &list, 12, 12, &last);
    EXPECT_EQ(last.y + last.depth + list.frame_bottom, list.y + list.depth);
    // The heading may be one pixel off its scaled depth, but it must still end exactly where the
    // list begins.
    EXPECT_NEAR(heading.depth, 24 * zoom / 100, 1);
    EXPECT_EQ(heading.y + heading.depth, list.y) << "the heading keeps its rule";
  }
}

TEST_F(screens, bars_stay_where_they_are_when_the_table_is_made_anew) {
  put_column(columns::patch_text, "Name");
  nullscreenarrays(definition);
  // Range and position of a bar are written to the table alone here, so making the table again has
  // to carry them over from the old one. Entry 3 is the second bar, as there is just one prompt.
  task->entry(3)->patch.scroll = 40;
  task->entry(3)->mask.scroll = 7;
  nullscreenarrays(definition);
  EXPECT_EQ(entry(3).patch.scroll, 40);
  EXPECT_EQ(entry(3).mask.scroll, 7);
}

TEST_F(screens, a_label_names_its_prompt_in_any_letters) {
  put_column(columns::label, "NAME|ABC|AB");
  // The whole label has to match: "ab" passes over ABC and finds the third, and "NAM" isn't taken
  // for NAME. find_label returns 0 silently for an unknown label, whereas pmtlbl also shows a
  // message.
  EXPECT_EQ(pmtlbl("ab"), 3);
  EXPECT_EQ(find_label("NAM"), 0);
  EXPECT_TRUE(take_shown().empty());
  EXPECT_EQ(pmtlbl("TOTAL"), 0);
  ASSERT_EQ(take_shown().size(), 1u);
  // With this flag an unknown label gives 1 instead of 0, and no message appears.
  const flag_scope quiet(task, flag::quiet_labels);
  EXPECT_EQ(pmtlbl("TOTAL"), 1);
  EXPECT_TRUE(take_shown().empty());
}

// Which entries run for an event.
struct dispatch_case {
  const char* what;
  std::uint32_t mask;
  int event;
  const char *text, *changed;  // "" or what was typed; "changed" or ""
  bool runs;
};
struct dispatched : screens, testing::WithParamInterface<dispatch_case> {};

TEST_P(dispatched, by_mask) {
  const dispatch_case& c = GetParam();
  put_column(columns::patch_text, "Name|Note");
  nullscreenarrays(definition);
  // Has to come before bind, which writes its entry to the current prompt.
  task->curprompt = 2;
  std::strcpy(task->edit_text, c.text);
  if (*c.changed) task->raise(flag::changed);
  // The key is the same in every case, so those about keys differ only in their masks and events.
  task->input.exit_key = key::f5;
  bind({{1, c.mask}});
  EXPECT_EQ(run(c.event), c.runs ? "a" : "");
}

static constexpr auto on = event_mask::event;
static constexpr auto on_key = event_mask::key;
using event_mask::if_changed, event_mask::if_empty, event_mask::if_filled, event_mask::when_changed,
    event_mask::when_empty, event_mask::when_unchanged;
// The if_ bits restrict an event that already fits, and one fulfilled condition out of several is
// enough. The when_ bits bring about a run by themselves: on(2) with when_changed runs at event 1
// once something has changed. A mask of 0 runs at event 1 but not at 25 or 50, and one with all
// bits set runs at event 12 as well.
static const dispatch_case dispatch_cases[] = {
    {"own_event", on(1), 1, "", "", true},
    {"other_event", on(1), 2, "", "", false},
    {"last_event_with_a_bit", on(13), 13, "", "", true},
    {"only_if_changed", on(1) | if_changed, 1, "", "", false},
    {"only_if_changed_and_is", on(1) | if_changed, 1, "", "changed", true},
    {"one_condition_is_enough", on(1) | if_changed | if_empty, 1, "", "", true},
    {"only_if_filled", on(1) | if_filled, 1, "x", "", true},
    {"change_triggers", on(2) | when_changed, 1, "", "changed", true},
    {"no_change_no_trigger", on(2) | when_changed, 1, "", "", false},
    {"empty_triggers", on(2) | when_empty, 17, "", "", true},
    {"its_key", on_key(key::f5), 14, "", "", true},
    {"other_key", on_key(key::f6), 14, "", "", false},
    {"key_of_no_special_event", on_key(key::f5), 1, "", "", false},
    {"any_key", on_key(380), 14, "", "", true},
    {"key_press", on_key(380), 50, "", "", true},
    {"idle", on_key(357), 25, "", "", true},
    {"no_trigger_for_idle", when_unchanged, 25, "", "", false},
    {"page", on_key(355), 24, "", "", true},
    {"screen_opened", on_key(386), 55, "", "", true},
    {"scroll_bar", on_key(382), 44, "", "", true},
    {"no_mask_enter", 0, 1, "", "changed", true},
    {"no_mask_idle", 0, 25, "", "changed", false},
    {"no_mask_key_press", 0, 50, "", "changed", false},
    {"all_bits_are_no_mask", 0xFFFFFFFF, 12, "", "changed", true},
    {"refresh_without_a_child", when_unchanged, 39, "", "", false},
};
// The names become parts of test names, so they must be unique and consist of letters, digits and
// underscores.
INSTANTIATE_TEST_SUITE_P(masks, dispatched, testing::ValuesIn(dispatch_cases),
                         [](const auto& c) { return c.param.what; });

TEST_F(screens, arguments_reach_the_function) {
  task->curprompt = 1;
  bind({{1, 0}, {2, 0}});
  // -5 arrives as 5, but -9000 is reduced to its low fourteen bits: -9000 & 0x7FFF is 23768, and
  // without 0x4000 that leaves 7384.
  put(columns::prompt_arguments, 1, "-5\xFE-9000");
  put(columns::prompt_argument_texts, 1, "A/B");
  loadpmtfuncs(definition);
  task->raise(flag::changed);
  std::string text;
  // The request text is there only while the function runs, so it has to be copied from inside.
  // Once the pass is over the task's text is empty again.
  inside = [&] { text = task->request_text; };
  EXPECT_EQ(run(1), "a5b" + std::to_string((-9000 & 0x7FFF) & ~0x4000));
  // The slash in the definition arrives as byte FF. The literal is split because B is a
  // hexadecimal digit and would otherwise be read as part of the escape.
  EXPECT_EQ(text,
            "A\xFF"
            "B");
  EXPECT_STREQ(task->request_text, "");
}

TEST_F(screens, a_function_ends_its_pass) {
  task->curprompt = 1;
  bind({{1, 0}, {2, 0}, {3, 0}});
  task->raise(flag::changed);
  inside = [] { stop_funcs(); };
  EXPECT_EQ(run(1), "a");
  // stop_word is cleared by hand before the next pass. end_pass needs no such step, as the run
  // after it gets through all its entries.
  task->stop_word = 0;
  inside = [] { task->raise(flag::end_pass); };
  EXPECT_EQ(run(1), "a");
  // a runs a second time before b and c. The action is used up by then, so the flag isn't raised
  // again and the pass can end.
  inside = [] { task->raise(flag::repeat_entry); };
  EXPECT_EQ(run(1), "aabc");
  // The task stays closed after this run, and so the next pass returns 0.
  inside = [] { task->raise(flag::closed); };
  EXPECT_EQ(run(1), "a");
  EXPECT_EQ(prompt_pass(), 0);
}

TEST_F(screens, functions_may_bring_about_the_next_dispatch) {
  task->curprompt = 1;
  bind({{1, on(1)}, {2, on(2)}, {3, on(1)}});
  put(columns::prompt_arguments, 1,
      "7\xFE"
      "8\xFE");
  put(columns::prompt_argument_texts, 1, "outer\xFEinner");
  loadpmtfuncs(definition);
  // Runs a second pass within the first. a gets 7, the inner pass calls b with 8, and afterwards
  // the outer text and argument must be back, which adds "outer7" before c follows. The event is
  // set back by hand, because c waits for event 1.
  inside = [] {
    task->reqevent = 2;
    prompt_pass();
    task->reqevent = 1;
    calls += task->request_text + std::to_string(task->call_argument);
  };
  EXPECT_EQ(run(1), "a7b8outer7c");
  EXPECT_EQ(task->dispatch_busy, 0);
}

// The second thread works on the same task and must not start its function before the first has
// ended. The pause gives it time to try: without the waiting its letter would come before the dot.
TEST_F(screens, another_thread_waits_for_the_running_function) {
  task->curprompt = 1;
  bind({{1, on(1)}});
  std::thread other;
  inside = [&] {
    other = std::thread([] {
      const pws_scope as(task);
      prompt_pass();
    });
    thread_sleep(50);
    calls += '.';
  };
  run(1);
  // Joined only after run has returned. Joining inside the function would block for good, since
  // the other thread waits for that function to end. For the same reason the test compares calls
  // and not the result of run.
  other.join();
  EXPECT_EQ(calls, "a.a");
  EXPECT_EQ(task->dispatch_busy, 0);
}

TEST_F(screens, functions_of_the_start_the_end_and_of_entering) {
  put_column(columns::patch_text, "Name");
  put_column(columns::modules, "90|90|90|90");
  put_column(columns::functions, "1|2|3|1");
  // Function 1 stands in the list twice, and the arguments tell its two places apart.
  put_column(columns::arguments, "1|2|3|4");
  put_column(columns::masks, std::to_string(event_mask::screen_start) + "|" +
                                 std::to_string(event_mask::screen_end) + "|" +
                                 std::to_string(event_mask::entry) + "|" + std::to_string(on_key(375)));
  loadscrfuncs(definition);
  task->curevent = task->reqevent = 1;
  task->raise(flag::changed);
  // && calls the passes from left to right, which fixes the order of the letters: start, entry,
  // end and then the return to the screen.
  EXPECT_TRUE(start_pass() && entry_pass() && end_pass() && sreentryfnc(task));
  EXPECT_EQ(calls, "a1c3b2a4");
}

TEST_F(screens, idle_functions_rest_until_the_next_key) {
  put_column(columns::patch_text, "Name");
  put_column(columns::modules, "90|90");
  put_column(columns::functions, "1|2");
  put_column(columns::masks, std::to_string(on_key(357)) + "|1");
  loadscrfuncs(definition);
  task->reqevent = 4;
  task->caret_column = 9;
  // The function moves the caret and the idle pass has to put it back to 9, just as the event of
  // the interrupted work is still 4 afterwards. Only the first of the two calls carries the
  // action.
  inside = [] { task->caret_column = 1; };
  EXPECT_EQ(idlefunc(), 0);
  EXPECT_EQ(idlefunc(), 0);
  EXPECT_EQ(calls, "aa");
  EXPECT_EQ(task->reqevent, 4);
  EXPECT_EQ(task->caret_column, 9);
}

TEST_F(screens, a_prompts_functions_find_it_current) {
  put_column(columns::patch_text, "Name|Note");
  nullscreenarrays(definition);
  occ_put_text(0, 2, 1, "note");
  std::strcpy(task->edit_text, "typed");
  task->curprompt = 2;
  bind({{1, on(1)}});
  // The cursor goes back to prompt 1 after the functions have been bound to prompt 2, so that
  // pmt_exec has to change the prompt itself.
  task->curprompt = task->curline = task->reqevent = 1;
  std::string seen;
  inside = [&] { seen = std::to_string(task->curprompt) + task->edit_text; };
  // For the length of the call prompt 2 is current, with its stored text in the edit buffer. Then
  // the old prompt and the half-typed text return.
  EXPECT_EQ(pmt_exec(2, 1, 0), 0);
  EXPECT_EQ(seen, "2note");
  EXPECT_EQ(task->curprompt, 1);
  EXPECT_STREQ(task->edit_text, "typed");
}

TEST_F(screens, defaults_go_into_empty_fields) {
  put_column(columns::patch_text, "1|2|3|4|5");
  // Split after the escape, since b and a are hexadecimal digits and would be read as part of it.
  put_column(columns::default_text,
             "one|two|\xFE"
             "bad|[T]|five");
  put_column(columns::flags, "0");
  nullscreenarrays(definition);
  occ_put_text(0, 2, 1, "typed");
  // With 0 it goes through the prompts and leaves what was typed alone. With the number of a
  // prompt it puts the default there even over typed text.
  load_defaults(0);
  EXPECT_STREQ(occ_text(0, 1, 0), "one");
  EXPECT_STREQ(occ_text(0, 2, 0), "typed");
  EXPECT_STREQ(occ_text(0, 5, 0), "");
  load_defaults(2);
  EXPECT_STREQ(occ_text(0, 2, 0), "two");
}

TEST_F(screens, a_hidden_prompt_is_hidden_in_the_definition_too) {
  put_column(columns::patch_text, "Name|Note");
  nullscreenarrays(definition);
  // hidden is 1 for a hidden prompt and 255 for one shown again. The table is made anew after each
  // change to prove that the definition holds it too and not just the table.
  vanish(2, 1);
  EXPECT_EQ(entry(2).hidden, 1);
  nullscreenarrays(definition);
  EXPECT_TRUE(entry(2).hidden == 1 && entry(2).flags & prompt_flag::hidden);
  vanish(2, 0);
  EXPECT_EQ(entry(2).hidden, 255);
  nullscreenarrays(definition);
  EXPECT_FALSE(entry(2).hidden == 1 || entry(2).flags & prompt_flag::hidden);
}

TEST_F(screens, lines_of_a_list_move_together) {
  put_column(columns::patch_text, "Item|Quantity|Total|Note");
  put_column(columns::group_head, "1|1|1|0");
  put_column(columns::flags, "2|0|10737418240|0");  // the first is only shown, the third a scroll bar
  nullscreenarrays(definition);
  for (int n = 1; n <= 4; ++n)
    for (int line = 1; line <= 3; ++line) {
      occ_put_text(0, n, line, std::to_string(10 * n + line).c_str());
      occ_put_value(0, n, line, 10 * n + line);
    }
  task->curprompt = 2;
  CreateCoupledLine(task, 2);
  DupCoupledLine(task, 1);
  DeleteCoupledLine(task, 5);
  EXPECT_STREQ(occ_text(0, 1, 0),
               "11\xFF"
               "11\xFF\xFF"
               "12");
  EXPECT_STREQ(occ_text(0, 2, 0),
               "21\xFF"
               "21\xFF\xFF"
               "22");
  EXPECT_STREQ(occ_text(0, 3, 0),
               "31\xFF"
               "32\xFF"
               "33");  // display only: filled by the module
  EXPECT_EQ(occ_value(0, 2, 3), 0u);
  EXPECT_EQ(occ_value(0, 2, 4), 22u);
  EXPECT_EQ(occ_count_values(0, 4), 3);
}

TEST_F(screens, a_text_asks_for_its_tint) {
  load_looks();
  // The underscore before a colour and the equals sign after t may both be left out, and the order
  // of the parts is free.
  prompt_color_attr("{{box,c=red,t=40}}", task);
  EXPECT_EQ(std::pair(task->tint_colour, +task->tint), std::pair(trans_color("_RED"), 40));
  prompt_color_attr("{{box,t5,c=_blue}}", task);
  EXPECT_EQ(std::pair(task->tint_colour, +task->tint), std::pair(trans_color("_BLUE"), 5));
  EXPECT_NE(trans_color("_RED"), trans_color("_BLUE"));
}

TEST_F(screens, kept_areas_come_back_last_first) {
  device_context* const dc = task->output_dc = task->window_dc = create_context(10, 10);
  const auto paint = [dc](colour c) { fill_box(dc, {0, 0, 10, 10}, find_brush(c)); };
  for (const colour c : {rgb(10, 0, 0), rgb(20, 0, 0)}) {
    paint(c);
    push_ovl_screen(screen_area(area_op::keep, nullptr, 0, 0, 10, 10));
  }
  paint(0);
  // There are more pops than kept areas: the last one left isn't used up, and a third call shows
  // 10 again.
  for (const unsigned red : {20, 10, 10}) {
    EXPECT_EQ(pop_ovl_screen(), 1);
    picture* const seen = take_picture(dc, {5, 5, 1, 1});
    EXPECT_EQ(*pixels_of(seen) >> 16 & 0xFF, red);
    destroy_picture(seen);
  }
  // The task must let go of the context before it is destroyed, or TearDown would find a pointer
  // to something gone.
  task->output_dc = task->window_dc = nullptr;
  destroy_context(dc);
}

TEST_F(screens, a_letter_chooses_a_menu_entry) {
  put_column(columns::patch_text, "1. Sales|{S}tatements|Orders|* Stock");
  put_column(columns::flags, "0|0|0|16384");
  nullscreenarrays(definition);
  const struct {
    int from;
    const char* typed;
    // A marked letter decides, not the first letter after a number: S finds Statements and passes
    // over Sales, which answers to 1. Repeating the letter stays where it is, and an unknown one
    // doesn't move the cursor.
    int to;
  } cases[] = {{3, "s", 2}, {2, "S", 2}, {2, "1", 1}, {1, "o", 3}, {1, "x", 1}};
  for (const auto& c : cases) {
    task->curprompt = c.from;
    std::strcpy(task->edit_text, c.typed);
    menu();
    EXPECT_EQ(task->curprompt, c.to) << c.typed;
  }
}

TEST_F(screens, a_function_changes_how_a_prompt_behaves) {
  put_column(columns::patch_text, "Name|Note");
  nullscreenarrays(definition);
  task->output_dc = create_context(10, 10);
  prompt(prompt_op::display_only, 2);
  EXPECT_EQ(entry(2).flags, prompt_flag::display_only);
  // Making the table again reads the definition, so the flag would be lost here if the call had
  // changed the table alone.
  nullscreenarrays(definition);
  EXPECT_EQ(entry(2).flags, prompt_flag::display_only);
  prompt(prompt_op::editable, 2);
  EXPECT_EQ(entry(2).flags, 0u);
  // No such prompt exists, and the call has to return without touching anything outside the table.
  prompt(prompt_op::display_only, 600);
  destroy_context(std::exchange(task->output_dc, nullptr));
}

// What a company has changed lies in its database under the screen's name.
TEST_F(screens, a_company_changes_prompts_of_a_stored_screen) {
  // The process number keeps test programs that run at the same time from sharing a file.
  const std::string path = testing::TempDir() + "screens" + std::to_string(getpid()) + ".dat";
  int db = 0;
  ASSERT_TRUE(make_filled_database(path.c_str(), [](int made) {
    record_buffer* r = rcalc(made, dd::table);
    put_fixed_int(r, dd::fixed::type, dd::type::modification);
    occ_put_text(r, 1, 1, "SAMPLE");
    // The changes are matched by label, not by position. GONE doesn't exist in the screen and has
    // to be passed over, while the second occurrence of each field below belongs to NA.
    occ_put_text(r, 2, 0, "GONE\xFFNA");
    for (const auto& [field, text] : std::initializer_list<std::pair<int, const char*>>{
             {4, "Y"}, {5, "N"}, {10, "Y"}, {12, "Buyer"}, {21, "8"}, {3, "[T]"}, {23, "NU"}})
      occ_put_text(r, field, 2, text);
    if (!rcwrtd(made, r)) return false;
    r = rcalc(made, dd::table);
    put_fixed_int(r, dd::fixed::type, dd::type::modification);
    occ_put_text(r, 1, 1, "LINES");
    occ_put_text(r, 2, 0, "N\xFFQ\xFFR\xFFT");
    occ_put_text(r, 8, 0, "Y\xFFY\xFFY\xFFY");
    return rcwrtd(made, r) != 0;
  }));
  ASSERT_TRUE(db = kelopen(path.c_str()));
  task->task_database = db;

  put_column(columns::patch_text, "Number|Customer");
  put_column(columns::label, "NU|NA");
  put_column(columns::flags, "0|" + std::to_string(field_flag::no_changes | field_flag::date));
  put_column(columns::mask_y, "5|5");
  put_column(columns::big_mask_y, "0|10");
  put_column(columns::mask_frame + 3, "2|2");
  put_column(columns::wrap_width, "0|100");
  // There is no record under this name, so the definition must stay as it was.
  load_screen_mods("OTHER");
  EXPECT_STREQ(occ_text(definition, columns::patch_text, 2), "Customer");
  load_screen_mods("SAMPLE");
  nullscreenarrays(definition);
  EXPECT_EQ(entry(2).flags, prompt_flag::only_by_jump | prompt_flag::list_button | prompt_flag::date);
  EXPECT_STREQ(occ_text(definition, columns::patch_text, 2), "Buyer");
  EXPECT_STREQ(occ_text(definition, columns::default_text, 2), "");
  // The prompt moves from 5 to 8, and the large mask moves by the same 3, from 10 to 13.
  EXPECT_EQ(entry(2).mask.y, 8);
  EXPECT_STREQ(occ_text(definition, columns::big_mask_y, 2), "13");
  // The right frame grows by 12, from 2 to 14, and the wrap width gives up the same 12, from 100
  // to 88.
  EXPECT_EQ(entry(2).mask.frame_right, 14);
  EXPECT_EQ(entry(2).wrap_width, 88);
  EXPECT_EQ(entry(2).next_prompt, 1);
  EXPECT_EQ(entry(1).mask.y, 5);

  rcclr(definition);
  put_column(columns::patch_text, "Code|Item|Price|Tax|Total|Cost|Note");
  put_column(columns::label, "N|P|Q|R|S|T|U");
  put_column(columns::group_head, "1|1|1|1|1|1|0");
  put_column(columns::page, "1,2|1,2|1|1|1|2|");
  put_column(columns::mask_x, "0|20|50|90|100|50|150");
  put_column(columns::mask_width, "20|30|40|10|50|100|9");
  load_screen_mods("LINES");
  // Item starts at 0 and takes the 20 of Code, which is on the same pages, to reach 50. Total
  // takes the 40 and 10 of Price and Tax and so begins at 50 with a width of 100. Cost is hidden
  // too, but it is on page 2 alone, so Item, which is on both pages, gets nothing from it.
  EXPECT_EQ(column(columns::mask_x), "0|0|50|90|50|50|150");
  EXPECT_EQ(column(columns::mask_width), "20|50|40|10|100|100|9")
      << "the columns beside hidden ones take their room, on the same pages";
  kelclose(db);
  disk_remove(path.c_str());
}
