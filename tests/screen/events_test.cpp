// Which functions of a screen run when, and where the cursor goes.
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "exports.h"
#include "keyin/key_queue.h"
#include "keyin/keyin.h"
#include "prompt_entry.h"
#include "screen/screen.h"
#include "screen/workspace.h"
#include "scriptcomp/scriptcomp.h"
#include "tables/screen.h"
#include "tests/fixtures/in_station.h"
#include "tests/fixtures/own_screens.h"

namespace {

std::string place_in(const PWS* task) {
  return text_in(task->screen_record, screen::text::label, task->curprompt) + std::to_string(task->curline);
}

// The one function of these screens notes its argument and its place, with a star when the text has changed.
// Then it does what the test has asked for under that note, or under the argument alone.
std::string notes;
// A key is either the argument alone, as "own", or argument and place, as "in:B1". Deeds stay
// until a test replaces or erases them or TearDown clears them, so one that captures locals by
// reference must not be set off again once those are gone.
std::map<std::string, std::function<void(PWS*)>> deeds;

// The name and the place are read before the deed runs, so a deed that moves the cursor does not
// alter the note about itself.
int note() {
  PWS* const task = current_pws();
  const std::string name = task->request_text, there = name + ":" + place_in(task);
  // A leading underscore only silences the note. The deed is still looked up, which lets idle, key
  // and F5 functions act without filling the expected strings.
  if (!name.starts_with('_'))
    notes += (notes.empty() ? "" : " ") + there + (task->has(flag::changed) ? "*" : "");
  // The key with the place is tried first, and the return after the first hit means that at most
  // one deed runs for each call.
  for (const std::string& key : {there, name})
    if (const auto found = deeds.find(key); found != deeds.end()) {
      found->second(task);
      return 0;
    }
  return 0;
}

const module_export exports[] = {{1, "f", note}};
const module_table module{"t", exports, std::size(exports)};

// Pairs of file name and definition. Tests launch a screen by the word that ends its header line
// and find fields by label. The cursor tests depend on the order of the fields, on which are
// shown, hidden or jump, and on the three visible lines and the limit of five, so a change here
// shifts their expected places.
constexpr const char* screen_texts[][2] = {{"order.screen", R"(screen 16020 ORDER
on start t.f(start)
on open t.f(open)
on end t.f(end)
on entry t.f(_entry)
on asked t.f(asked)
on return t.f(return)
on idle t.f(_idle)
on key t.f(_key)
on enter+if-changed t.f(screen)
on F5 t.f(_f5)
on F6 screen.launch(MOVES)
on F7 run(tally)
fields 1
  A  A  10  entry:t.f(in) leave:t.f(out) changed:t.f(own)
  B  B  10  entry:t.f(in) leave:t.f(out) click:t.f(click) release:t.f(up)
  C  C  10  hover:t.f(over)
  S  S  10  supervisor changed:t.f(own)
  U  U  10  supervisor
  D  D  10  droplist list-closed:t.f(none)
    default Sale
page One
fields
  E  E  10
page Two
fields
  F  F  10  entry:t.f(in)
)"},
                                           {"moves.screen", R"(screen 16021 MOVES
on F5 t.f(_f5)
on release t.f(_up)
fields 2
  A  A  10
  B  B  10
  J  J  10  jump
  C  C  10
lines 3 limit 5
  N  N  6  shown
  X  X  10
  H  H  4  hidden
  Y  Y  10  click:t.f(click)
fields 2
  T  T  10  shown
  Z  Z  10
lines 3
  V  V  10  shown
  W  W  10  shown
fields
  L  L  10
  G  G  6  grows
)"},
                                           {"ways.screen", R"(screen 16023 WAYS
on wheel-down t.f(wheel)
page One
fields 2
  B  B  10
  A  A  10  changed:t.f(own)
  L  L  10  list list:t.f(list)
  R  R  10  release:t.f(_up) right-click:t.f(right)
  J  J  10  jump changed:t.f(own)
  S  S  10  supervisor
  D  D  date
  button Go F8 =GO t.f(go)
  button Now - =NOW click:t.f(now)
lines 3
  X  X  10
page Two
fields
  F  F  10
)"},
                                           {"stays.screen", R"(screen 16024 STAYS
on esc t.f(quit)
on F3 t.f(next)
fields 1
  A  A  10  changed:t.f(own)
  B  B  10
  C  C  10x3
)"},
                                           {"shown.screen", R"(screen 16022 SHOWN
on end t.f(end)
fields
  A  A  10  shown
)"}};

// Each test opens a screen, sends it keys or mouse events, and compares the collected notes, the
// place of the cursor or the texts. The member `task` is the screen opened last by open(), which
// need not be the one in front, and it is not reset when that screen closes.
struct events : in_station {
  PWS* task = nullptr;

  static void SetUpTestSuite() {
    in_station::SetUpTestSuite();
    ASSERT_TRUE(create_administrator("ANNA", "secret") && sign_on("ANNA", "secret"));
    register_module(93, &module);
    for (const auto& [file, words] : screen_texts) ASSERT_TRUE(store_screen(company_slot, file, words));
  }
  // Closing comes first because ending a screen still calls its functions, which write notes and
  // look up deeds. The last check means that a test which causes messages has to fetch them with
  // take_shown() before it ends.
  void TearDown() override {
    close();
    notes.clear();
    deeds.clear();
    EXPECT_EQ(shown_texts(), "");
  }

  // Returns without waiting for the screen. The lambda keeps only the pointer, so the name must
  // outlive the call, as a literal does. Tests whose screen may end by itself use this and not
  // open(), which needs to find the screen in front.
  static void launch(const char* name) {
    post_to_main([name] { call_export("screen", "launch", name); });
  }
  void open(const char* name) {
    launch(name);
    task = front(name);
  }
  // Ends screen after screen until none is in front. The flag tells the task to end and the event
  // wakes it if it is waiting for a key. `kept` holds the record because the wait still reads
  // task_window from it while the screen goes away.
  static void close() {
    while (PWS* const open = front_task()) {
      const in_use kept(open);
      open->raise(flag::closed);
      signal_event(open->key_event);
      await([=] { return front_task() != open && !open->task_window; });
    }
  }

  // Words that begin with a capital are keys, the others are typed. Gives what was noted meanwhile.
  static std::string keys(const std::string& all) {
    // The text is split at blanks, so a typed word cannot contain one. "x Return" types x and then
    // presses Return, while "0102" is typed because a digit is no capital.
    std::istringstream words(all);
    for (std::string word; words >> word;)
      std::isupper(word[0]) ? press(word.c_str()) : (void)send_text(front()->task_window, word.c_str());
    front();
    // Emptying the notes here makes each call report only what came since the last one. Tests call
    // keys("") after open() to drop the notes of the opening.
    return std::exchange(notes, "");
  }
  // Runs the deed inside the screen's own task, by way of F5. It therefore works only on screens
  // that bind F5 to t.f(_f5), which ORDER and MOVES do. The deed stays in place for later presses
  // of F5.
  void run(const std::function<void(PWS*)>& deed) {
    deeds["_f5"] = deed;
    keys("F5");
  }
  // For use within a deed, since find_label goes by the current task. The jump flag makes the new
  // place count; raised without a new place, it keeps the cursor where it is, which the tests use
  // as a refusal.
  static void move(PWS* task, const char* label, int line = 1) {
    task->curprompt = static_cast<std::uint16_t>(find_label(label));
    task->curline = static_cast<std::int16_t>(line);
    task->raise(flag::jump);
  }
  // The scope makes `task` current while the label is looked up. This goes by `task` where text()
  // goes by the screen in front.
  prompt_entry& entry(const char* label) {
    const pws_scope as(task);
    return *task->entry(find_label(label));
  }
  // `across` counts from the right edge when it is negative.
  std::string mouse(const char* label, std::initializer_list<std::uint16_t> codes, int row = 1,
                    int across = 20) {
    // The position is taken from `task` but the events go to the screen in front, so both must be
    // the same when this is called.
    const prompt_entry& p = entry(label);
    // A field whose mask has no width is pressed on its patch instead.
    const prompt_descriptor& d = p.mask.width ? p.mask : p.patch;
    // The rectangle spans all visible lines, so it is divided to get the depth of one. The maximum
    // keeps a field with no lines shown from dividing by zero.
    const int depth = d.depth / std::max<int>(p.lines_shown, 1);
    const auto x = static_cast<std::int16_t>(d.x + across + (across < 0 ? d.width : 0)),
               y = static_cast<std::int16_t>(d.y + depth * row - depth / 2);
    for (const std::uint16_t code : codes) put_key(front(), {code, 0, x, y});
    return keys("");
  }
  std::string click(const char* label, int row = 1) {
    return mouse(label, {key::mouse_down, key::mouse_up}, row);
  }
  std::string at() { return place_in(front()); }
  std::string text(const char* label, int line = 1) {
    const pws_scope as(front());
    return text_in(0, find_label(label), line);
  }
};

// The order of events --------------------------------------------------------------------------------------

TEST_F(events, come_in_the_order_that_the_header_tells) {
  open("ORDER");
  EXPECT_EQ(keys(""), "start:1 open:A1 in:A1");
  // With this flag raised, "asked" follows "screen" on Return. Other tests press Return in the
  // same field without it and get no such note.
  deeds["own"] = [](PWS* task) { task->raise(flag::loaded); };
  EXPECT_EQ(keys("x Return"), "own:A1* screen:A1* asked:A1* out:A1* in:B1");
  EXPECT_EQ(keys("Alt+Up"), "") << "a move by sight";
  EXPECT_EQ(keys("Ctrl+PgDown"), "in:F1");
  // press() and not keys(), because the notes must stay uncollected until both the return and the
  // end have been written.
  press("F6");
  front("MOVES");
  press("Esc");
  // Both conditions are needed: the screen may be in front again before its return function has
  // written its note.
  await([&] { return front() == task && !notes.empty(); });
  press("Esc");
  await([] { return !front_task(); });
  EXPECT_EQ(notes, "return:F1 end:F1");
}

TEST_F(events, functions_of_entering_and_leaving_steer_the_cursor) {
  const struct {
    const char* when;
    std::function<void(PWS*)> deed;
    const char *noted, *place;
  } cases[] = {
      {"in:B1", [](PWS* t) { t->raise(flag::jump); }, "out:A1 in:B1", "B1"},
      {"in:B1", [](PWS* t) { t->raise(flag::step_on); }, "out:A1 in:B1", "C1"},
      {"in:B1", [](PWS* t) { move(t, "F"); }, "out:A1 in:B1 in:F1", "F1"},
      {"in:B1", [](PWS*) { to_last_prompt(); }, "out:A1 in:B1", "A1"},
      {"out:A1", [](PWS* t) { t->raise(flag::jump); }, "out:A1", "A1"},
      {"out:A1", [](PWS* t) { move(t, "C"); }, "out:A1", "C1"},
  };
  for (const auto& c : cases) {
    // Assigning the whole map also removes the deed of the case before.
    deeds = {{c.when, c.deed}};
    open("ORDER");
    keys("");
    EXPECT_EQ(keys("Return"), c.noted);
    EXPECT_EQ(at(), c.place) << c.noted;
    close();
  }
}

TEST_F(events, a_stop_in_one_event_does_not_reach_the_next) {
  deeds["_entry"] = deeds["_key"] = [](PWS*) { stop_funcs(); };
  open("ORDER");
  keys("");
  // The plus signs turn both values into int, since a braced list in a for loop needs one common
  // type. Both keys are queued before the wait, so the stop raised for one would show up in the
  // handling of the other.
  for (const std::uint16_t code : {+'x', +key::enter}) put_key(task, {code});
  EXPECT_EQ(keys(""), "own:A1* screen:A1* out:A1* in:B1");
}

TEST_F(events, an_idle_function_may_end_the_screen) {
  // The screen can be gone before anyone sees it in front, so only its notes tell that it ran.
  deeds["_idle"] = [](PWS*) { popscreen(); };
  launch("ORDER");
  await([] { return !front_task() && notes.ends_with("end:A1"); });
}

TEST_F(events, the_mouse_is_heard_by_the_field_that_it_is_on) {
  open("ORDER");
  keys("x");
  EXPECT_EQ(click("B"), "own:A1* out:A1* in:B1 click:B1 up:B1");
  EXPECT_EQ(click("B"), "click:B1 up:B1");
  EXPECT_EQ(mouse("C", {key::mouse_move, key::mouse_move}), "over:C1");
  EXPECT_EQ(click("A"), "out:B1 in:A1");

  // The deed runs while the click on C is being dealt with, so two targets compete: B from the
  // function and C from the mouse. Below, the same function raises the flag without moving, and
  // then the click loses.
  deeds["own"] = [](PWS* t) { move(t, "B"); };
  keys("y");
  click("C");
  EXPECT_EQ(at(), "C1") << "a click holds against a move";
  deeds["own"] = [](PWS* t) { t->raise(flag::jump); };
  click("A");
  keys("z");
  click("C");
  EXPECT_EQ(at(), "A1") << "not against a refusal";
}

TEST_F(events, what_was_typed_is_dealt_with_once_whatever_follows) {
  const std::function<std::string()> ways[] = {
      [] { return keys("Tab"); },
      [] { return keys("Alt+Left"); },
      [] { return keys("Ctrl+PgDown"); },
      [] { return keys("F8"); },
      [] { return keys("F1 F1"); },
      [] { return keys("Shift+F1 Esc"); },
      [this] { return click("X"); },
      [this] { return click("GO"); },
      [this] { return click("NOW"); },
      [this] {
        return mouse("A", {key::mouse_down, key::mouse_up, key::mouse_double, key::mouse_up});
      },
      [this] { return mouse("A", {key::wheel_down}); },
      [this] { return mouse("R", {key::mouse_right}); },
  };
  // These functions of the mouse and of a button move the cursor away from A themselves, which
  // must not make its text be handled twice or not at all.
  deeds["now"] = deeds["right"] = deeds["wheel"] = [](PWS* t) { move(t, "B"); };
  for (const auto& way : ways) {
    open("WAYS");
    // WAYS opens in B, so Return leads to A, and x is the change that each way must deal with.
    keys("Return x");
    std::string noted = way();
    // Some ways leave the cursor in A with the text still pending, so a closing Return gives every
    // way its chance to run the function.
    noted += keys("Return");
    EXPECT_NE(noted.find("own:A1*"), std::string::npos) << &way - ways << noted;
    // First and last occurrence being the same means that "own" was noted exactly once.
    EXPECT_EQ(noted.find("own"), noted.rfind("own")) << &way - ways << noted;
    EXPECT_EQ(text("A"), "x") << &way - ways;
    close();
    // Some of the ways may bring up messages, which would otherwise fail the check in TearDown.
    take_shown();
  }
}

TEST_F(events, no_key_or_click_leads_past_a_refusal) {
  // The flag without a new place is a refusal: the cursor has to stay in A with the x still there.
  deeds["own"] = [](PWS* t) { t->raise(flag::jump); };
  const struct {
    std::function<std::string()> way;
    const char* noted = "own:A1*";
  } cases[] = {
      {[] { return keys("Alt+Left"); }},
      {[] { return keys("Ctrl+PgDown"); }},
      {[this] { return click("GO"); }},
      {[this] { return click("NOW"); }},
      {[this] { return click("R"); }},
      {[this] {
        // Near the right edge the press goes to the opening of the list and not into the text.
        // With the refusal in force, "list" must not be noted.
        return mouse("L", {key::mouse_down, key::mouse_up}, 1, -8);
      }},
      {[this] {
         // The press and the double press each try to leave A, so the function is asked twice and
         // refuses twice.
         return mouse("B", {key::mouse_down, key::mouse_up, key::mouse_double, key::mouse_up});
       },
       "own:A1* own:A1*"},
  };
  for (const auto& c : cases) {
    open("WAYS");
    keys("Return x");
    EXPECT_EQ(c.way(), c.noted) << &c - cases;
    EXPECT_EQ(at() + text("A"), "A1x") << &c - cases;
    close();
  }
}

TEST_F(events, a_text_still_counts_as_changed_when_the_user_doesn_t_quit_after_all) {
  for (const char* key : {"Esc", "F9"}) {
    open("STAYS");
    // The quit function returns without ending anything here, so the screen stays and the x is
    // still an unfinished change. That is why the next Return notes "own" again.
    EXPECT_EQ(keys(std::string("x ") + key), "own:A1* quit:A1*");
    EXPECT_EQ(keys("Return"), "own:A1*") << key;
    // Return had led on to B, so Up goes back to A. Nothing was typed this time, hence no "own"
    // and no star.
    EXPECT_EQ(keys(std::string("Up ") + key), "quit:A1");
    EXPECT_EQ(keys("Return"), "");
    deeds["quit"] = [](PWS* t) { move(t, "C"); };  // as documents do
    click("C");
    // The function moves to the field that the cursor is already in. Typing must continue behind
    // the x; a fresh entry into the field could replace it with y.
    keys(std::string("x ") + key + " y Tab");
    EXPECT_EQ(text("C"), "xy") << key;
    deeds.erase("quit");
    close();
  }
}

TEST_F(events, a_text_still_counts_as_changed_after_a_key_that_has_led_nowhere) {
  deeds["next"] = [](PWS* t) { t->raise(flag::jump); };
  open("STAYS");
  EXPECT_EQ(keys("x F3"), "own:A1* next:A1*");
  EXPECT_EQ(keys("Return"), "own:A1*");
  // The same with an emptied field: Delete takes the x away, F3 leads nowhere, and the empty text
  // must still count as a change at Return.
  keys("Up Delete F3");
  EXPECT_EQ(keys("Return"), "own:A1*");
  EXPECT_EQ(text("A"), "");
  click("C");
  keys("x F3 y Tab");
  EXPECT_EQ(text("C"), "xy");
}

TEST_F(events, a_button_works_though_the_field_s_function_moves_the_cursor) {
  deeds["own"] = [](PWS* t) { move(t, "X"); };
  open("WAYS");
  keys("Return x");
  // The field's function has moved the cursor to X before the button's function runs, so "go" is
  // noted there and not at A1.
  EXPECT_EQ(click("GO"), "own:A1* go:X1");
  EXPECT_EQ(at() + text("A") + text("X"), "X1x");
  click("A");
  keys("y");
  EXPECT_EQ(mouse("L", {key::mouse_down, key::mouse_up}, 1, -8), "own:A1* list:L1");
  close();
  open("WAYS");
  // With the stop added, the button's function no longer runs, although the move to X alone did
  // not prevent it.
  deeds["own"] = [](PWS* t) {
    move(t, "X");
    stop_funcs();
  };
  keys("Return x");
  EXPECT_EQ(click("GO"), "own:A1*") << "as with its key";
}

TEST_F(events, a_date_is_whole_before_functions_of_the_mouse_run) {
  open("WAYS");
  click("D");
  // Only four digits are typed. The date must be filled up to eight characters when the right
  // button takes the cursor's attention elsewhere.
  keys("0102");
  mouse("R", {key::mouse_right});
  keys("Return");
  EXPECT_EQ(text("D").size(), 8u);
}

TEST_F(events, typing_goes_on_when_a_screen_opened_from_here_has_closed) {
  open("WAYS");
  click("J");
  keys("x");
  // The flag and the refresh key together imitate the return from a child screen, without opening
  // one. The x typed before must still count as changed.
  task->raise(flag::back_from_child);
  put_key(task, {key::refresh});
  EXPECT_EQ(keys("Return"), "own:J1*");
}

TEST_F(events, a_field_that_is_emptied_by_its_line_counts_as_changed) {
  open("ORDER");
  // The x has already been dealt with by the first Return, so only the emptying by Ctrl+Z can
  // cause the "own" that is expected below.
  keys("x Return Up Ctrl+Z");
  EXPECT_EQ(text("A"), "");
  EXPECT_EQ(keys("Return"), "own:A1* screen:A1* out:A1* in:B1");
}

TEST_F(events, a_list_opens_each_time_that_its_field_is_entered) {
  open("ORDER");
  for (int twice = 0; twice < 2; ++twice) {
    // U stands just before D, so Return enters the droplist. Esc then closes only the list, and
    // the second round shows that entering opens it again.
    click("U");
    keys("Return");
    EXPECT_TRUE(task->lbx_open) << twice;
    keys("Esc");
  }
  EXPECT_EQ(keys("Ctrl+Down Esc"), "none:D1");
}

TEST_F(events, the_supervisor_is_asked_once_for_a_change) {
  open("ORDER");
  deeds["_f5"] = [](PWS*) { change_supervisor_password(); };
  // F5 opens the password dialogue and the word is typed twice. keys() looks up the front window
  // for each word, so the typing follows the dialogue.
  keys("F5 boss Return boss Return");
  ASSERT_TRUE(supervisor_password_set(company_slot));
  click("S");
  // Drops the messages so far, so that the count further down covers only the questions from here
  // on.
  take_shown();
  EXPECT_EQ(keys("x Return boss Return"), "own:S1* screen:S1*");
  EXPECT_EQ(at(), "U1");
  // Esc answers the question about the password, which takes the y back and leaves the cursor in
  // U.
  EXPECT_EQ(keys("y Up Esc"), "") << "also for a field without functions";
  EXPECT_EQ(text("S") + "," + text("U"), "x,");
  // Far longer than the ten characters of the field, so restoring only the visible part would be
  // noticed.
  const std::string notes_of_years(2000, 'n');
  click("A");
  run([&](PWS*) { occ_put_text2(0, find_label("U"), 1, notes_of_years.c_str()); });
  click("U");
  keys("End y Up Esc");
  EXPECT_EQ(text("U"), notes_of_years) << "all that was there comes back";
  EXPECT_EQ(take_shown().size(), 3u);
  click("A");
  // Imitates a program that changes S: the driven and changed flags are set for the length of the
  // deed, and the field is executed as if Enter had been pressed. The event is put back afterwards
  // because the screen is still in the midst of handling F5.
  deeds["_f5"] = [](PWS* t) {
    const flag_scope unseen(t, flag::driven), typed(t, flag::changed);
    const std::uint16_t event = std::exchange(t->reqevent, field_event::enter);
    pmt_exec(find_label("S"), 1, 0);
    t->reqevent = event;
  };
  EXPECT_EQ(keys("F5"), "own:S1*") << "a program has nobody who could answer";

  close();
  open("WAYS");
  click("S");
  keys("x");
  click("GO");
  EXPECT_EQ(keys("boss Return"), "go:S1") << "for a button too";
  EXPECT_EQ(take_shown().size(), 1u);
}

TEST_F(events, a_function_takes_a_turn_in_another_field) {
  open("ORDER");
  std::string typed, own;
  deeds["_f5"] = [&](PWS* t) {
    // Keeps the cursor in place after the deed, although the input was taken in B.
    t->raise(flag::jump);
    typed = get_keyin(find_label("B"));
    // Read after the nested input, to show that the turn in B has left the argument of the running
    // function alone.
    own = t->request_text;
  };
  keys("F5 word Return");
  EXPECT_EQ(typed + own + text("B"), "word_f5word");
}

TEST_F(events, a_report_is_bound_like_a_function) {
  ASSERT_TRUE(store_program(company_slot, "tally", "", "screen(1,1,0L,\"RG_REPORT\")\nend\n"));
  open("ORDER");
  press("F7");
  front("RG_REPORT");
}

// The cursor -----------------------------------------------------------------------------------------------

TEST_F(events, keys_lead_through_fields_and_lists) {
  // Starting place, keys and final place in MOVES. Return in Y5 ends in Z1 because five is the
  // limit of the list and T is only shown. From Y5, Ctrl+Home goes to Y3, the top visible line;
  // from Y1 to X1; from X1 to A1. An empty key text tests the jump itself: J can be reached that
  // way, while H is hidden and passes the cursor on to Y.
  const struct {
    const char* from;
    int line;
    const char *keys, *to;
  } cases[] = {
      {"B", 1, "Return", "C1"},
      {"C", 1, "Down", "X1"},
      {"X", 2, "Return", "Y2"},
      {"Y", 2, "Return", "X3"},
      {"Y", 5, "Return", "Z1"},
      {"X", 5, "Down", "Z1"},
      {"Y", 2, "Tab", "Z1"},
      {"X", 2, "Shift+Tab", "Y1"},
      {"X", 1, "Up", "C1"},
      {"Z", 1, "Up", "Y5"},
      {"Z", 1, "Shift+Tab", "Y5"},
      {"Z", 1, "Return", "L1"},
      {"Y", 5, "Ctrl+Home", "Y3"},
      {"Y", 1, "Ctrl+Home", "X1"},
      {"X", 1, "Ctrl+Home", "A1"},
      {"X", 1, "PgDown", "X3"},
      {"X", 1, "PgDown PgDown", "X5"},
      {"X", 5, "PgUp PgUp", "X1"},
      {"X", 1, "Ctrl+End", "X5"},
      {"A", 1, "Alt+Right", "B1"},
      {"B", 1, "Alt+Down", "C1"},
      {"X", 2, "Alt+Down", "X3"},
      {"X", 3, "Alt+Down", "Z1"},
      {"X", 2, "Alt+Right", "Y2"},
      {"A", 1, "Alt+Up", "A1"},
      {"A", 1, "Alt+Down", "X1"},
      {"G", 1, "Return", "A1"},
      {"J", 1, "", "J1"},
      {"H", 2, "", "Y2"},
      {"V", 1, "Down x Return", "W2"},
      {"W", 2, "Up Up", "Z1"},
  };
  open("MOVES");
  for (const auto& c : cases) {
    run([&](PWS* t) {
      for (int line = 1; line <= 5; ++line)
        for (const char* column : {"X", "V"}) occ_put_text2(0, find_label(column), line, "1");
      // Paging and Ctrl+Home depend on which lines are visible, so scrolling left over from one
      // case would change the next.
      put_topline(find_label("X"), 1);
      move(t, c.from, c.line);
    });
    keys(c.keys);
    EXPECT_EQ(at(), c.to) << c.from << c.line << ' ' << c.keys;
  }
  EXPECT_EQ(text("V", 2), "1") << "what is only shown can't be typed into";
}

TEST_F(events, a_long_list_that_is_only_shown_is_passed_over) {
  open("MOVES");
  run([](PWS* t) {
    std::string lines;
    for (int n = 0; n < 3000; ++n) lines += "1\xFF";
    occ_put_text(0, find_label("V"), 0, lines.c_str());
    move(t, "Z");
  });
  keys("Return");
  EXPECT_EQ(at(), "L1");
}

TEST_F(events, commands_for_lines_leave_no_column_behind) {
  const struct {
    const char *key, *lines;
  } cases[] = {{"Ctrl+G", "11 22 22 33"}, {"Ctrl+R", "11 22 22 33"},
               {"Ctrl+B", "11  22 33"},   {"Ctrl+Delete", "11 33"},
               {"Ctrl+O", "11 22 33"},    {"Ctrl+B Ctrl+B Ctrl+Delete Ctrl+Delete", "11 22 33"}};
  open("MOVES");
  for (const auto& c : cases) {
    run([&](PWS* t) {
      for (const char* column : {"X", "Y"})
        occ_put_text(0, find_label(column), 0,
                     "1\xFF"
                     "2\xFF"
                     "3");
      move(t, "X", 2);
    });
    keys(c.key);
    std::string lines;
    for (int line = 1; line <= 4; ++line) lines += text("X", line) + text("Y", line) + ' ';
    // Cuts the blanks left by empty lines at the end. If all lines are empty, npos + 1 wraps to 0
    // and the result is an empty string.
    EXPECT_EQ(lines.substr(0, lines.find_last_not_of(' ') + 1), c.lines) << c.key;
  }
}

TEST_F(events, a_field_may_name_the_next_one) {
  open("MOVES");
  run([&](PWS* t) {
    t->entry(find_label("A"))->next_prompt = static_cast<std::int16_t>(find_label("Z"));
    // Y names a column of its own list, and this leads to the next line: Return in Y1 goes to X2.
    t->entry(find_label("Y"))->next_prompt = static_cast<std::int16_t>(find_label("X"));
  });
  // The comma operator makes sure that the keys are handled before the place is read.
  EXPECT_EQ((keys("Return"), at()), "Z1");
  EXPECT_EQ((keys("Up"), at()), "A1");
  EXPECT_EQ((click("Y"), keys("1 Return"), at()), "X2");

  close();
  open("ORDER");
  run([&](PWS* t) { t->entry(find_label("B"))->next_prompt = static_cast<std::int16_t>(find_label("F")); });
  EXPECT_EQ((click("B"), keys("Return"), at()), "F1") << "on the other page";
  EXPECT_EQ(task->page_byte, 2);
}

TEST_F(events, a_jump_to_a_bar_ends_in_its_list) {
  open("MOVES");
  run([](PWS* t) {
    move(t, "Y");
    ++t->curprompt;
    set_thumb_position(t->curprompt, 1, 4);
  });
  EXPECT_EQ(at(), "X2");
}

TEST_F(events, a_screen_that_takes_no_cursor_ends) {
  launch("SHOWN");
  await([] { return !front_task() && notes.starts_with("end"); });
}

TEST_F(events, a_designer_s_screen_takes_a_click_for_Enter) {
  open("ORDER");
  run([](PWS* t) { t->label_colours = 1; });
  entry("C").flags |= prompt_flag::hot_spot | field_flag::types_tab;
  // The enter function of ORDER is bound with if-changed, so raising the flag as the button is
  // released makes "screen" appear. Nothing has been typed here.
  deeds["up"] = [](PWS* t) { t->raise(flag::changed); };
  EXPECT_EQ(click("B"), "out:A1 in:B1 click:B1 up:B1 screen:B1*");
  EXPECT_EQ(at(), "B1");
  click("C");
  EXPECT_EQ(at(), "E1") << "the first field of the design, and not the one that was pressed";
}

TEST_F(events, a_field_is_large_while_it_must_be_or_a_module_wants_it) {
  open("MOVES");
  // Taken before the cursor enters G, as the measure for all comparisons below.
  const int usual = entry("G").mask.width;
  click("G");
  keys("i");
  EXPECT_EQ(entry("G").mask.width, usual);
  keys("wwwwwwwwww");
  EXPECT_GT(entry("G").mask.width, usual);
  // The text is emptied before leaving, so neither the cursor nor a wide text keeps the field
  // large.
  keys("Home Ctrl+Y Up");
  EXPECT_EQ(entry("G").mask.width, usual);
  run([](PWS* t) { t->raise(flag::enlarge_current); });
  keys("Down");
  EXPECT_GT(entry("G").mask.width, usual);
}

// The "Task:" prompt ---------------------------------------------------------------------------------------

TEST_F(events, a_program_types_a_name_at_the_task_prompt) {
  open("ORDER");
  keys("half");
  // The keys come from a second thread because this one waits for MOVES meanwhile. The name may
  // only be sent once the prompt is waiting for it, hence the wait between the key and the data.
  std::thread driver([this] {
    put_auto_spec_key(task, key::shift_f1);
    task->await(flag::task_prompt_waits);
    put_auto_data(task, "moves");
    put_auto_spec_key(task, key::enter);
  });
  front("MOVES");
  driver.join();
  press("Esc");
  front("ORDER");
  // The unfinished text and the cursor must both have survived the prompt and the other screen.
  EXPECT_EQ(text("A") + at(), "halfA1");
}

}
