// Screens run in their tasks, and keys go into them as from a keyboard.
#include <gtest/gtest.h>
#include <unistd.h>
#include <filesystem>
#include <fstream>
#include <thread>
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "calltable/calltable.h"
#include "dataset/dataset.h"
#include "event_list.h"
#include "exports.h"
#include "global_record.h"
#include "keyin/key_queue.h"
#include "keyin/keyin.h"
#include "keyin/keyin_block.h"
#include "platform/main_thread.h"
#include "platform/windows.h"
#include "prompt_entry.h"
#include "record/record.h"
#include "screen/links.h"
#include "screen/screen.h"
#include "screen/workspace.h"
#include "slotio/slotio.h"
#include "station/closing.h"
#include "station/main_window.h"
#include "station/station.h"
#include "tests/fixtures/built.h"
#include "tests/fixtures/own_screens.h"

namespace {

// The tasks and the test's thread work on this same record; the fixture prepares it before the
// first screen and tells the tasks through it to end.
global_record& global = *get_global_record();

// A screen whose functions do what can go wrong, and a popup that answers it.
int ask() {
  PWS* task = current_pws();
  // In a task this comes back once the popup is gone, which the next line relies on: the number
  // has been handed over by then.
  screen(opened::by_name, 1, 0, "ASK");
  // Taking the number leaves a zero behind, so a popup closed without an answer can't repeat an
  // older one.
  occ_put_text2(0, find_label("NA"), 1, std::to_string(task->handover.exchange(0)).c_str());
  return 0;
}

// Runs in the popup's task. The number must be with the opener before popscreen ends the popup,
// since the opener reads it as soon as it goes on. Without a leading digit stoull throws.
int answer() {
  const PWS* task = current_pws();
  task->parent_pws.load()->handover = std::stoull(occ_text(0, find_label("NR"), 1));
  return popscreen();
}
// A raised jump sends the cursor to curprompt instead of the next field. As curprompt is left
// alone here, the cursor stays on the refused text.
int refuse() {
  PWS* task = current_pws();
  if (!std::strcmp(task->edit_text, "bad")) task->raise(flag::jump);
  return 0;
}
// What stands before the semicolon goes into the field and the rest is for the user to read. The
// doubled brackets are part of the code and must arrive in the field unchanged.
int offer() {
  droplist_add(drop_list::first_title, "Colour - Name");
  droplist_add(drop_list::further, "RD; - {Red}");
  droplist_add(drop_list::further, "GN[[7]]; - {Green}");
  return 0;
}

// Leaves a trace in another field, by which the tests see that the function ran and with which
// text.
int note() {
  const PWS* task = current_pws();
  occ_put_text2(0, find_label("LA"), 1, (std::string("changed to ") + task->edit_text).c_str());
  return 0;
}
// Lists numbers and their names until the user has picked, or three; and shows what was picked.
int pick(bool endless, bool marks) {
  // The list belongs to the task and is used again at each pick. Destroying and constructing it in
  // place clears the rows and the state of the last one.
  PWS* const task = current_pws();
  pick_list& list = task->pick_list;
  std::destroy_at(&list);
  std::construct_at(&list);
  list.flags = pick_flag::filling;
  list.options[1] = marks ? pick_flag::rows_may_be_marked : 0;
  list.column_count = 2;
  list.titles[0] = "Name";
  list.titles[1] = "Number";
  list.widths[0] = 160;
  list.widths[1] = 80;
  list.formats[0] = pick_format::visible | pick_format::left;
  list.formats[1] = pick_format::visible | pick_format::right | pick_format::number;
  constexpr const char* names[] = {"Pear", "Apple", "{Plum}"};
  // Without endless there are three rows. With it, rows are added until the user has chosen or
  // given up, which raises stopped.
  for (int n = 0; (endless || n < 3) && !(list.state & pick_state::stopped); ++n) {
    const std::string number = std::to_string(n + 1);
    list.texts[0] = n < 3 ? names[n] : "More";
    // Has to live until picklist_show has run, because the list holds no more than a pointer to
    // its characters.
    list.texts[1] = number.c_str();
    list.row_value = n + 1;
    picklist_show(&list);
    // Slows the endless list down after the first rows, so that it doesn't flood while the user is
    // still looking.
    if (n > 3) thread_sleep(1);
  }
  // From here on no row is added; the following calls with row_value 0 show the finished list.
  list.flags |= pick_flag::complete;
  list.row_value = 0;
  for (;;) {
    picklist_show(&list);
    list.state |= pick_state::no_more_rows;
    // The task sleeps here until the list closes. It also closes when the user marks a row, and
    // then the state is cleared and the list shown again; anything else ends the loop.
    wait_until(&list.state, [&] { return (list.state & pick_state::closed) != 0; });
    if (!(list.state & pick_state::mark_changed)) break;
    list.state = 0;
  }
  // First the row that was chosen, 0 if none, then the marked ones. With rows 1 and 3 marked and
  // the bar on 3 this gives 3 1 3.
  std::string picked = std::to_string(list.row_value);
  if (list.flags & pick_flag::several_marked)
    for (const pick_row& r : list.rows)
      if (r.marked) picked += " " + std::to_string(r.value);
  occ_put_text2(0, find_label("LA"), 1, picked.c_str());
  return 0;
}

int pick_one() { return pick(false, false); }
int pick_early() { return pick(true, false); }
int pick_some() { return pick(false, true); }
// Counted in the screen's task and read by the test's thread, hence atomic.
std::atomic<int> rows_read;
// Unlike pick, this keeps its list on the stack, so the function may not return before the list is
// closed.
int pick_of_many() {
  pick_list list{
      .flags = pick_flag::filling, .column_count = 1, .widths = {160}, .formats = {pick_format::visible}};
  for (rows_read = 0; rows_read < 100000 && !(list.state & pick_state::stopped);) {
    // Starting from 100000 gives the names the same length, so they are in order and N120345 is
    // row 20345.
    const std::string name = "N" + std::to_string(100000 + ++rows_read);
    list.texts[0] = name.c_str();
    list.row_value = rows_read;
    picklist_show(&list);
  }
  list.flags |= pick_flag::complete;
  list.row_value = 0;
  picklist_show(&list);
  wait_until(&list.state, [&] { return (list.state & pick_state::closed) != 0; });
  print_end_hook();
  occ_put_text2(0, find_label("LA"), 1, std::to_string(list.row_value).c_str());
  return 0;
}

// Stands for a function that fails in the middle of its work. The exception leaves through the
// code that called it for the screen.
int fail() { throw std::runtime_error("no paper"); }
// Holds the task in hang until a test signals it. A test that sends a screen into hang has to do
// so before it can close that screen.
event let_go;
int hang() {
  wait_event(let_go);
  return 0;
}
// No leaves the screen as it is, and Yes ends it. The fixture's close knows this question by its
// text.
int keep_work() { return ask_yes_no(message::plain, "Abandon your changes") ? popscreen() : 0; }
// Runs when the screen starts. One of the two fields stands beside the common ones, the other on
// the second page, and show_field brings back only the latter.
int hide_fields() {
  hide_prompt(find_label("HI"));
  hide_prompt(find_label("H2"));
  return 0;
}
int show_field() {
  show_prompt(find_label("H2"));
  return 0;
}
// Clearing the record alone would leave the cursor on the button. Setting curprompt and raising
// jump sends it to the first field.
int clear() {
  PWS* task = current_pws();
  rcclr(0);
  task->curprompt = find_label("NA");
  task->raise(flag::jump);
  return 0;
}

// Of the numbers behind the screen's name, 4711 arrives as handover, 7 as the second argument and
// 9 as the first. From March on, the text is passed whole, with its comma.
int drill() {
  follow_link("lists,4711,0,7,9,March, April");
  return 0;
}
// Screens name the functions, but resolve_call_name gives back the numbers, so the numbers
// expected in the test of typed names have to agree with these. The rows needn't be in order.
const module_export exports[] = {{15, "pick_of_many", pick_of_many},
                                 {16, "drill", drill},
                                 {11, "keep_work", keep_work},
                                 {12, "hide_fields", hide_fields},
                                 {13, "show_field", show_field},
                                 {14, "clear", clear},
                                 {1, "ask", ask},
                                 {2, "answer", answer},
                                 {3, "refuse", refuse},
                                 {4, "fail", fail},
                                 {5, "offer", offer},
                                 {6, "note", note},
                                 {7, "hang", hang},
                                 {8, "pick_one", pick_one},
                                 {9, "pick_early", pick_early},
                                 {10, "pick_some", pick_some}};
// Screens refer to this name in front of the dot, so it must be registered before one of them is
// opened.
const module_table module{"asking", exports, std::size(exports)};
// The texts are raw, so line breaks and indents reach the screen reader as written. Tests count on
// the order of fields and buttons: several find a prompt by its distance from another or from the
// last one.
constexpr const char* screens[][2] = {{"host.screen", R"(screen 16001 HOST
on F5 asking.ask
on F6 asking.fail
on F7 asking.drill
on F8 asking.hang
fields 1
  Name   NA  20  changed:asking.refuse
  Place  PL  20
  Note   NO  20
)"},
                                      {"lists.screen", R"(screen 16003 LISTS
on F5 asking.pick_one
on F6 asking.pick_early
on F7 asking.pick_some
on F8 asking.pick_of_many
fields 1
  Code    CO  10  list  changed:asking.note
    default A1; - {First}
    default A2; - {Second}
    default B1; - {Third}
  Colour  CL  10  list  list:asking.offer
  Kind    KI  10  droplist  changed:asking.note
    default Sale
    default Return
  Last    LA  30
)"},
                                      {"work.screen", R"(screen 16004 WORK
on start asking.hide_fields
on F5 asking.show_field
fields
  Name    NA  20  changed:asking.note
  Hidden  HI  20
  Seldom  SE  20  jump
  Last    LA  30
page One
fields
  First   FI  20
page Two
fields
  Hidden  H2  20
  Second  SC  20
    default kept
buttons
  Nothing  -   screen.stop_funcs
  Clear    -   asking.clear
  Quit     F9  asking.keep_work
)"},
                                      {"ask.screen", R"(popup 16002 ASK
fields
  Number  NR  number
buttons
  OK  F11  asking.answer
)"}};

// Called while the company is being made. The first screen that can't be stored ends it with
// false, and then the company isn't opened.
bool put_test_screens(int db) {
  for (const auto& [file, text] : screens)
    if (!store_screen(db, file, text)) return false;
  return true;
}

// The process number lets several runs share the temporary folder.
const std::string own = std::filesystem::temp_directory_path() / ("screens" + std::to_string(getpid()));

// One company and one main window serve all the tests here. Screens run in tasks of their own,
// while the test's thread puts keys into them and serves events until they are idle. A message
// that a test leaves untaken makes the next open fail, so tests take what they cause.
struct tasks : testing::Test {
  static void SetUpTestSuite() {
    // The table is known before the screens that name its functions are stored.
    register_module(91, &module);
    put_log_into("/dev/null");
    load_modules(modules_folder().c_str());
    // The library has to be the first to be opened, or it would get another slot than the one the
    // program expects.
    ASSERT_EQ(kelopen(system_library().c_str()), library_slot);
    const int company = make_filled_database(own.c_str(), put_test_screens) ? kelopen(own.c_str()) : 0;
    ASSERT_TRUE(company);
    ASSERT_TRUE(start_main_thread(true));
    // Fixed sizes and a fixed face keep the places of the fields the same on every station, and
    // the clicks and drags below depend on them.
    global.default_font_size = global.second_font_size = 16;
    std::strcpy(global.default_face, "ARIAL");
    load_looks();
    global.base_width = 1024;
    global.base_height = 700;
    global.default_database = global.main_database = static_cast<std::uint16_t>(company);
    ASSERT_TRUE(open_main_window([] {}));
  }
  static void TearDownTestSuite() {
    // Tells the tasks to end and wakes those that wait for this. Events are served until the pool
    // is empty, because a task that closes a window needs the main thread, and only then does the
    // main window go.
    global.shutdown_state = 3;
    wake(&global.shutdown_state);
    while (global.pool_total) serve_events(5);
    close_main_window();
    stop_main_thread();
    for (int slot = 1; slot < database_slots; ++slot)
      if (global.slots[slot].number) kelclose(slot);
    disk_remove(own.c_str());
  }

  static bool serve_until(const std::function<bool()>& done) {
    // Gives up after ten seconds, so a stuck task makes a test fail rather than hang. Waiting
    // without serve_events would stop the very windows being waited for.
    for (const std::uint32_t start = clock_ms(); !done();) {
      if (clock_ms() - start > 10000) return false;
      serve_events(5);
    }
    return true;
  }
  static bool is_idle(PWS* task) {
    // Waiting for keys isn't enough: the task may not yet have noticed a key that was just put.
    // Only with an empty queue and no script text left has everything been worked off.
    if (!task->has(flag::waiting_for_keys)) return false;
    const lock_scope hold(task->key_lock);
    return !task->key_count && task->script_buffer.empty();
  }
  PWS* open(const char* name) {
    // The new screen becomes the child of the test's own task, so child_pws has to be read right
    // away, before another is opened.
    screen(opened::by_name, 1, 0, name);
    PWS* child = current_pws()->child_pws;
    EXPECT_TRUE(child && serve_until([=] { return is_idle(child); })) << name;
    // A message while opening isn't expected by any caller, so it counts as a failure and is
    // cleared away.
    for (const shown_text& shown : take_shown()) ADD_FAILURE() << shown.text;
    return child;
  }
  // Characters, and keys in angle brackets by their numbers.
  static void type(PWS* task, const std::string& keys) {
    // In <13>Miller the number is read up to the bracket, n is set on it, and the loop steps past
    // it to the M.
    for (std::size_t n = 0; n < keys.size(); ++n) {
      std::uint16_t code = keys[n];
      if (keys[n] == '<') {
        code = static_cast<std::uint16_t>(std::stoi(keys.substr(n + 1)));
        n = keys.find('>', n);
      }
      put_key(task, {code});
    }
    // With empty keys nothing is sent and this just waits, which the tests use after mouse events.
    // A key may also end the screen, so ended counts as done.
    ASSERT_TRUE(serve_until([=] { return is_idle(task) || task->has(flag::ended); }));
  }
  static std::string text(PWS* task, const char* label, int line = 1) {
    // Labels and fields are looked up in the current task, so the screen's task is made the
    // current one for the moment.
    const pws_scope as(task);
    const std::string column = occ_text(0, find_label(label), line);
    // The text ends at the byte FF; without one it is taken whole.
    return column.substr(0, column.find('\xFF'));
  }
  static std::string at(PWS* task) {
    const pws_scope as(task);
    // Label and line together, as in QO2 for the second line of the column QO.
    const char* label = occ_text(task->screen_record, 22, task->curprompt);
    return std::string(label, std::strcspn(label, "\xFF")) + std::to_string(task->curline);
  }
  static void close(PWS* task) {
    put_key(task, {key::f9});
    // A screen with changes asks first. The Y is put only when the question is up and the keys are
    // worked off, so that it can't land in a field.
    serve_until([=] { return task->has(flag::ended) || (task->has(flag::question_waits) && is_idle(task)); });
    if (task->has(flag::question_waits)) {
      for (const shown_text& shown : take_shown()) EXPECT_EQ(shown.text, "Abandon your changes?");
      put_key(task, {'Y'});
    }
    // The task ends and its window goes separately, and the next test needs both done.
    EXPECT_TRUE(serve_until([=] { return task->has(flag::ended) && !task->task_window; }));
  }
};

static void shot(PWS* task, const char* name) {
  // Pictures are made only when SHOTS names a folder. The rounds of events before give the window
  // time to paint what was typed.
  if (const char* to = std::getenv("SHOTS")) {
    for (int n = 0; n < 20; ++n) serve_events(5);
    picture* p = take_window_picture(task->task_window);
    const std::string png = png_of(p);
    if (FILE* f = std::fopen((std::string(to) + "/" + name + ".png").c_str(), "wb")) {
      std::fwrite(png.data(), 1, png.size(), f);
      std::fclose(f);
    }
    destroy_picture(p);
  }
}

TEST_F(tasks, fields_fill_and_functions_run_until_F9) {
  PWS* task = open("sample");
  EXPECT_EQ(text(task, "NU"), "1");
  EXPECT_EQ(at(task), "NU1");
  // Two Enters pass the first two fields. Then 3 at 250 makes 75000, since amounts are kept in
  // hundredths, and with the second line of 2 at 100 the total is 95000.
  type(task, "<13><13>Miller<13>3<13>250<13>");
  EXPECT_EQ(at(task), "QO2");
  type(task, "2<13>100<13><13>");
  EXPECT_EQ(text(task, "NA"), "Miller");
  EXPECT_EQ(text(task, "AM", 1), "75000");
  EXPECT_EQ(text(task, "AM", 2), "20000");
  EXPECT_EQ(text(task, "TO"), "95000");
  shot(task, "filled");
  close(task);
}

// What is typed while the screen still works goes to the fields that come next.
TEST_F(tasks, keys_typed_ahead_keep_their_order) {
  PWS* task = open("SAMPLE");
  std::string keys = "<13><13>Miller<13>";
  for (int line = 1; line <= 200; ++line) keys += std::to_string(line) + "7<8><13>19<8>00<13>";
  type(task, keys);
  for (int line = 1; line <= 200; ++line)  // more than 2,000 keys
    ASSERT_EQ(text(task, "AM", line), std::to_string(line * 10000)) << line;
  EXPECT_EQ(text(task, "TO"), "201000000");
  shot(task, "long");
  close(task);
}

// A click where the user sees it, through the window as from the device.
static void click(PWS* task, int prompt, int line = 1) {
  const prompt_entry& p = *task->entry(prompt);
  // Something without a mask, such as a button, is clicked on its patch.
  const prompt_descriptor& d = p.mask.width ? p.mask : p.patch;
  const int row = d.depth / std::max<int>(p.lines_shown, 1);
  const int x = d.x + d.width / 2, y = d.y + row * (line - 1) + row / 2;
  for (const std::uint16_t code : {key::mouse_move, key::mouse_down, key::mouse_up})
    send_mouse(task->task_window, code, x, y);
}

TEST_F(tasks, the_mouse_does_the_same) {
  PWS* task = open("SAMPLE");
  const auto prompt = [&](const char* label) {
    const pws_scope as(task);
    return find_label(label);
  };
  const int quantity = prompt("QO");
  type(task, "<13><13>Miller<13>3");
  // The 3 is still being typed when the click comes. It has to be taken into its field before the
  // cursor moves.
  click(task, quantity + 1);
  type(task, "");
  EXPECT_EQ(at(task), "UP1");
  EXPECT_EQ(text(task, "QO"), "3");
  type(task, "250");
  click(task, quantity, 2);
  type(task, "");
  EXPECT_EQ(at(task), "QO2");
  EXPECT_EQ(text(task, "TO"), "75000");
  type(task, "2<13>100");
  shot(task, "mouse");
  click(task, task->maxprompt - 5);  // the button that files; the two last prompts are the window's bars
  // Filing brings up a new form with the next number, which is how the test sees that it's done.
  EXPECT_TRUE(serve_until([&] { return text(task, "NU") == "2"; }));
  EXPECT_EQ(text(task, "NA"), "");
  // F2 goes back to the first form and F8 deletes it once the question is answered with y. That
  // question is the one message expected, and the number 1 is free again.
  type(task, "<312><318>y");  // back to it, and deleted
  EXPECT_EQ(take_shown().size(), 1u);
  EXPECT_EQ(text(task, "NU"), "1");
  // The last of the buttons closes the screen. No question comes, as nothing has been typed into
  // the new form.
  click(task, task->maxprompt - 2);
  EXPECT_TRUE(serve_until([=] { return task->has(flag::ended) && !task->task_window; }));
}

TEST_F(tasks, lists_scroll_and_texts_are_selected_with_the_mouse) {
  PWS* task = open("SAMPLE");
  const auto prompt = [&](const char* label) {
    const pws_scope as(task);
    return find_label(label);
  };
  // Presses in one place and lets go in another.
  const auto drag = [&](int from_x, int from_y, int to_x, int to_y) {
    // After each event the screen must settle, or the next one would be judged against old
    // positions.
    const auto act = [&](std::uint16_t code, int x, int y) {
      send_mouse(task->task_window, code, x, y);
      for (int n = 0; n < 3; ++n) serve_events(5);  // moves wait a little for newer ones
      type(task, "");
    };
    act(key::mouse_down, from_x, from_y);
    // A press and release in one place is a plain click, so no move is sent for it.
    if (from_x != to_x || from_y != to_y) act(key::mouse_move, to_x, to_y);
    act(key::mouse_up, to_x, to_y);
  };
  std::string keys = "<13><13>Miller<13>";
  for (int line = 1; line <= 40; ++line) keys += std::to_string(line) + "<13>100<13>";
  type(task, keys);
  EXPECT_EQ(at(task), "QO41");
  // The bar follows somewhere behind the columns of its list, so it is searched for from the first
  // column on.
  int bar = prompt("QO");
  while (!is_scroll_bar(*task->entry(bar))) ++bar;
  // These are references, so the thumb is found where it stands at the moment of each drag and not
  // where it was at first.
  const prompt_descriptor &track = task->entry(bar)->patch, &thumb = task->entry(bar)->mask;
  const int x = track.x + track.width / 2, arrow = track.y + 4, above_thumb = track.y + track.frame_top + 6;
  drag(x, arrow, x, arrow);
  EXPECT_EQ(at(task), "QO40");
  drag(x, above_thumb, x, above_thumb);
  EXPECT_EQ(at(task), "QO28");
  drag(x, thumb.y + 4, x, track.y);
  EXPECT_EQ(at(task), "QO1");

  const int name = prompt("NA");
  const prompt_descriptor& field = task->entry(name)->mask;
  const int middle = field.y + field.depth / 2;
  // The drag marks the old name from its start, so the first letter typed replaces it instead of
  // being put into it.
  drag(field.x + field.frame_left + 1, middle, field.x + 100, middle);
  type(task, "Smith");
  resize_window(task->task_window, 1200, 820);  // what is half typed stays
  ASSERT_TRUE(serve_until([=] { return task->entry(name)->mask.x != field.x || task->scale_x > 100; }));
  type(task, "son<13>");
  EXPECT_EQ(text(task, "NA"), "Smithson");
  close(task);
}

TEST_F(tasks, a_popup_answers_the_function_that_opened_it) {
  PWS* host = open("HOST");
  put_key(host, {key::f5});
  ASSERT_TRUE(serve_until([=] { return host->child_pws && is_idle(host->child_pws); }));
  PWS* popup = host->child_pws;
  shot(popup, "popup");
  // Enter takes the number into its field before F11 presses the button, whose function reads it
  // from there.
  type(popup, "1234<13><321>");
  ASSERT_TRUE(serve_until([=] { return is_idle(host); }));
  EXPECT_EQ(text(host, "NA"), "1234");
  close(host);
}

TEST_F(tasks, a_popup_stays_on_the_desktop_when_its_opener_reaches_over_the_edge) {
  PWS* host = open("HOST");
  const box desktop = desktop_place(host->task_window);
  // Leaves a strip of 100 pixels of the opener on the desktop. A popup placed by its opener alone
  // would lie outside.
  move_window(host->task_window, {desktop.width - 100, desktop.depth - 100, 1024, 700});
  put_key(host, {key::f5});
  ASSERT_TRUE(serve_until([=] { return host->child_pws && is_idle(host->child_pws); }));
  const box popup = place_of(host->child_pws.load()->task_window);
  EXPECT_LE(popup.x + popup.width, desktop.width);
  EXPECT_LE(popup.y + popup.depth, desktop.depth);
  // The popup goes first, because its opener is held up in the function that waits for it.
  close(host->child_pws);
  close(host);
}

TEST_F(tasks, a_link_hands_its_record_and_what_follows_to_the_screen) {
  PWS* host = open("HOST");
  // F7 comes while the name is half typed. The text has to survive the function, so that after End
  // the rest can be added to it.
  type(host, "half<317>");
  ASSERT_TRUE(serve_until([=] { return host->child_pws && is_idle(host->child_pws); }));
  PWS* const opened = host->child_pws;
  EXPECT_EQ(opened->handover, 4711u);
  EXPECT_EQ(std::pair(opened->handover_args[0], opened->handover_args[1]), std::pair(9u, 7u));
  EXPECT_STREQ(opened->link_rest, "March, April");
  close(opened);
  type(host, "<305> typed<13>");
  EXPECT_EQ(text(host, "NA"), "half typed");
  close(host);
}

TEST_F(tasks, typed_names_stand_for_screens_and_functions) {
  const struct {
    const char* typed;
    bool known;
    int function = 0;
    std::uint32_t argument = 0;
  } cases[] = {{" host ", true, open_screen_function, 16001},
               {"asking,note", true, 6},
               {"ASKING,note/2", true, 6, 2},
               {"when (fn9,es) asking,hang", true, 7},
               {"when (never) asking,hang", false},
               {"ask", false},  // a popup
               {"asking,nothing", false},
               {"", false}};
  // A screen's name gives the function that opens screens, with its number as argument; a module
  // and a function give the function's number, and 2 behind a slash becomes the argument. An
  // unknown event makes the whole text unknown. When nothing is found, both values must still be
  // the zeros they began with.
  for (const auto& c : cases) {
    std::int16_t in_module = 0, function = 0;
    std::uint32_t argument = 0, events = 0;
    char rest[100];
    EXPECT_EQ(resolve_call_name(c.typed, &in_module, &function, &argument, &events, rest) != 0, c.known)
        << c.typed;
    EXPECT_EQ(std::pair(+function, argument), std::pair(c.function, c.argument)) << c.typed;
  }
}

// The list opens with the bar on the first entry or on the one already typed: from A2 one step
// down gives B1. Letters move the bar to the entry that begins with them. Esc closes the list
// without choosing, so the cursor stays and the changed function isn't called.
TEST_F(tasks, lists_open_under_their_fields) {
  static const struct {
    const char *keys, *code, *note;
  } cases[] = {
      {"<454><13>", "A1", "changed to A1"},
      {"<454><303><303><13>", "B1", "changed to B1"},
      {"<454>b<13>", "B1", "changed to B1"},
      {"<454>a2x<13>", "A2", "changed to A2"},  // no entry begins so: the last letter doesn't count
      {"<454><303><27>", "", ""},
      {"A<454><27>2<13>", "A2", "changed to A2"},  // what was typed before goes on
      {"A2<454><303><13>", "B1", "changed to B1"},
  };
  for (const auto& c : cases) {
    // A new screen for each case, as the field has to be empty at the start.
    PWS* task = open("LISTS");
    type(task, c.keys);
    EXPECT_EQ(text(task, "CO"), c.code) << c.keys;
    EXPECT_EQ(text(task, "LA"), c.note) << c.keys;
    EXPECT_EQ(at(task), *c.code ? "CL1" : "CO1") << c.keys;
    close(task);
  }
}

TEST_F(tasks, lists_are_filled_by_functions_and_used_with_the_mouse) {
  PWS* task = open("LISTS");
  // A reference, so later clicks use the place where the field stands then.
  const prompt_descriptor& colours = task->entry(task->curprompt + 1)->mask;
  const auto click_at = [&](int x, int y) {
    for (const std::uint16_t code : {key::mouse_move, key::mouse_down, key::mouse_up})
      send_mouse(task->task_window, code, x, y);
    for (int n = 0; n < 5; ++n) serve_events(5);
    type(task, "");
  };
  // The button that opens the list takes up the right end of the field.
  const int middle = colours.y + colours.depth / 2, button = colours.x + colours.width - 8;
  click_at(button, middle);
  EXPECT_TRUE(task->lbx_open);
  shot(task, "list");
  // Below the field come the title, RD and GN, so three field depths down is the second choice.
  click_at(colours.x + 20, middle + 3 * colours.depth - 8);  // a title stands above
  EXPECT_EQ(text(task, "CL"), "GN[[7]]");
  EXPECT_EQ(at(task), "KI1");  // its list opens by itself
  EXPECT_TRUE(task->lbx_open);
  type(task, "r<13>");
  EXPECT_EQ(text(task, "KI"), "Return");
  EXPECT_EQ(text(task, "LA"), "changed to Return");
  // The cursor has gone on to the last field by now; clicking the button brings it back to the
  // colour and opens its list. Two prompts further is again the last field, which closes the list
  // without a choice.
  click_at(button, middle);
  EXPECT_TRUE(task->lbx_open);
  click(task, task->curprompt + 2);  // elsewhere
  type(task, "");
  EXPECT_EQ(at(task), "LA1");
  EXPECT_FALSE(task->lbx_open);
  close(task);
}

// Rows are chosen with Enter, by their first letters or not at all. The braces around Plum aren't
// part of what is searched. With marks, a blank marks the row under the bar, and the first number
// is the row where the bar stood at the end.
TEST_F(tasks, users_pick_from_rows) {
  static const struct {
    const char *keys, *picked;
  } cases[] = {
      {"<315><13>", "1"},
      {"<315><303><13>", "2"},
      {"<315>pl<13>", "3"},
      {"<315><303><27>", "0"},
      {"<316><303><13>", "2"},  // while rows are still being added
      {"<316><27>", "0"},
      {"<317> <303><303> <13>", "3 1 3"},
      {"<317><303> <303><13>", "3 2"},  // one is marked, and the bar is on another
  };
  PWS* task = open("LISTS");
  for (const auto& c : cases) {
    type(task, c.keys);
    // The function writes its result after the list has closed, and the screen may seem idle just
    // before that, hence the further waiting.
    EXPECT_TRUE(serve_until([&] { return text(task, "LA") == c.picked; })) << c.keys << text(task, "LA");
    type(task, "");
    const pws_scope as(task);
    // All cases share one screen, so an old result has to go or the next case could pass on it.
    occ_put_text2(0, find_label("LA"), 1, "");
  }
  type(task, "<315>");
  shot(task, "rows");
  type(task, "<27>");
  close(task);
}

TEST_F(tasks, an_enter_that_was_typed_before_a_list_appeared_takes_no_row) {
  PWS* const task = open("LISTS");
  const std::uint32_t before = clock_ms();
  type(task, "<315>");
  // Carries the time from before F5 was pressed. If it counted, row 1 would be taken at once; it
  // must be dropped, and the later keys then take row 2.
  put_key(task, {.code = key::enter, .typed_at = before});
  type(task, "<303><13>");
  EXPECT_EQ(text(task, "LA"), "2");
  close(task);
}

// The function is held up while the user has rows enough to look at. Two steps down cost at most
// 510 rows and a name far down at most 31000. Only End needs all 100000, and one step up from
// there is 99999.
TEST_F(tasks, a_list_reads_only_as_far_as_the_user_goes) {
  PWS* task = open("LISTS");
  const struct {
    const char *keys, *picked;
    int most_read;
  } cases[] = {{"<303><303>", "3", 510}, {"n120345", "20345", 31000}, {"<305><302>", "99999", 100000}};
  for (const auto& c : cases) {
    type(task, std::string("<318>") + c.keys + "<13>");
    EXPECT_TRUE(serve_until([&] { return is_idle(task) && text(task, "LA") == c.picked; })) << c.keys;
    EXPECT_LE(rows_read, c.most_read) << c.keys;
  }
  close(task);
}

TEST_F(tasks, a_window_is_resized_under_a_popup_and_under_a_question) {
  PWS* host = open("HOST");
  put_key(host, {key::f5});
  ASSERT_TRUE(serve_until([=] { return host->child_pws && is_idle(host->child_pws); }));
  PWS* const popup = host->child_pws;
  const int width = place_of(popup->task_window).width;
  // Twice the base size of 1024 by 700, so the zoom becomes 200 and the popup has to grow with its
  // opener, though the opener is held up in a function.
  resize_window(host->task_window, 2048, 1400);
  EXPECT_TRUE(serve_until([=] { return host->fitted_zoom == 200 && popup->fitted_zoom == 200; }));
  EXPECT_EQ(place_of(popup->task_window).width, 2 * width);
  close(popup);
  close(host);

  PWS* asking = open("WORK");
  type(asking, "<319>");
  // 1536 by 1050 is one and a half times the base size. The question stays open through it and
  // still takes the y.
  resize_window(asking->task_window, 1536, 1050);
  EXPECT_TRUE(serve_until([=] { return asking->fitted_zoom == 150; }));
  type(asking, "y");
  EXPECT_TRUE(serve_until([=] { return !asking->task_window; }));
  EXPECT_EQ(take_shown().size(), 1u);
}

// The name is typed in three pieces, broken by a function that opens another screen and by an
// order to paint. A caret that moved meanwhile would mix up the letters of Jane Doe.
TEST_F(tasks, events_leave_the_caret_where_it_is) {
  PWS* host = open("HOST");
  for (const char* keys :
       {"Jane<317>", " <481>D<317>", "oe<13>"})  // F7, and a window that must be painted again
    type(host, keys);
  EXPECT_EQ(text(host, "NA"), "Jane Doe");
  close(host);
}

// Leaving the field by Enter and leaving it by a click are both refused, so a function that
// refuses need not care how the user left.
TEST_F(tasks, a_refused_text_keeps_the_cursor) {
  PWS* host = open("HOST");
  type(host, "bad<13>");
  EXPECT_EQ(at(host), "NA1");
  type(host, "bad");
  click(host, host->curprompt + 1);
  type(host, "");
  EXPECT_EQ(at(host), "NA1");
  type(host, "good<13>");
  EXPECT_EQ(at(host), "PL1");
  EXPECT_EQ(text(host, "NA"), "good") << "it takes the place of what was refused";
  close(host);
}

TEST_F(tasks, a_function_that_throws_ends_only_its_task) {
  PWS *other = open("SAMPLE"), *host = open("HOST");
  // Both keys are put at once, because after the first the task doesn't get idle: it shows the
  // report, which the Enter then closes.
  put_key(host, {key::f6});
  put_key(host, {key::enter});  // the report is read
  EXPECT_TRUE(serve_until([=] { return host->has(flag::ended) && !host->task_window; }));
  EXPECT_EQ(take_shown().size(), 1u);
  type(other, "<13><13>Miller<13>");
  EXPECT_EQ(text(other, "NA"), "Miller");
  close(other);
}

TEST_F(tasks, thirty_screens_are_open_and_two_of_them_fail) {
  std::vector<PWS*> all;
  for (int n = 0; n < 30; ++n) all.push_back(open("HOST"));
  // One from the middle and one further back, so that there are working screens before, between
  // and behind them.
  PWS *hung = all[11], *thrown = all[22];
  put_key(hung, {key::f8});
  // The key is gone and no other is waited for, so the task is inside the function. Waiting for it
  // to be idle would take the full ten seconds and fail.
  ASSERT_TRUE(serve_until([=] { return !hung->key_count && !hung->has(flag::waiting_for_keys); }));
  put_key(thrown, {key::f6});
  put_key(thrown, {key::enter});  // the report is read
  EXPECT_TRUE(serve_until([=] { return thrown->has(flag::ended) && !thrown->task_window; }));
  EXPECT_EQ(take_shown().size(), 1u);
  // The main thread resizes a window whose task can't answer, and mustn't be held up by it. The
  // typing into the others below shows that.
  resize_window(hung->task_window, 1200, 820);

  std::erase(all, thrown);
  std::erase(all, hung);
  for (std::size_t n = 0; n < all.size(); ++n) type(all[n], "Name " + std::to_string(n) + "<13>");
  for (std::size_t n = 0; n < all.size(); ++n) EXPECT_EQ(text(all[n], "NA"), "Name " + std::to_string(n));
  // These are closed, and a further one opened and closed, while one task still hangs.
  for (PWS* task : all) close(task);
  close(open("HOST"));

  EXPECT_FALSE(hung->has(flag::ended));
  // Once let go, the screen takes keys as if nothing had happened.
  signal_event(let_go);
  type(hung, "late<13>");
  EXPECT_EQ(text(hung, "NA"), "late");
  close(hung);
}

// For tests that need a prompt's number outside the task, where no current screen is set.
static int prompt_of(PWS* task, const char* label) {
  const pws_scope as(task);
  return find_label(label);
}

TEST_F(tasks, the_end_waits_for_answers_and_passes_over_a_screen_that_hangs) {
  using state = closing_screens::state;
  PWS *first = open("SAMPLE"), *asking = open("WORK"), *hung = open("HOST");
  put_key(hung, {key::f8});
  ASSERT_TRUE(serve_until([=] { return !hung->key_count && !hung->has(flag::waiting_for_keys); }));
  closing_screens closing;
  // The closing is done in small steps that come back at once, so it has to be asked again and
  // again between the events.
  const auto go_on_until = [&](const std::function<bool(state)>& done) {
    return serve_until([&] { return done(closing.go_on()); });
  };
  const auto asks = [&](state) { return asking->has(flag::question_waits) && is_idle(asking); };

  ASSERT_TRUE(go_on_until(asks));
  // Asking again changes nothing while the user thinks it over, and it doesn't put the question a
  // second time.
  for (int look = 0; look < 10; ++look) EXPECT_EQ(closing.go_on(), state::asking);
  put_key(asking, {'N'});
  // One No calls off the whole closing, and the screen that would have had no question is still
  // open too.
  EXPECT_TRUE(go_on_until([](state s) { return s == state::called_off; }));
  EXPECT_FALSE(asking->has(flag::ended) || first->has(flag::ended));

  // A closing that was called off is spent, and the next attempt begins with a new one.
  closing = {};
  ASSERT_TRUE(go_on_until(asks));
  put_key(asking, {'Y'});
  // The other two screens are closed although the third still hangs in its function.
  EXPECT_TRUE(go_on_until([&](state) { return !first->task_window; }));
  EXPECT_FALSE(asking->task_window);
  // Only when the hanging screen is let go and has ended can the closing report that all are
  // closed.
  signal_event(let_go);
  EXPECT_TRUE(go_on_until([](state s) { return s == state::all_closed; }));
  // One question for each of the two attempts.
  EXPECT_EQ(take_shown().size(), 2u);
}

TEST_F(tasks, hidden_fields_stay_hidden_and_buttons_lose_no_input) {
  PWS* task = open("WORK");
  EXPECT_EQ(text(task, "SC"), "kept") << "defaults of other pages";
  // A new size lays the screen out afresh, and the hidden fields mustn't come back by it. 1280 by
  // 875 is one and a quarter of the base size.
  resize_window(task->task_window, 1280, 875);
  ASSERT_TRUE(serve_until([=] { return task->fitted_zoom == 125 && is_idle(task); }));
  // Enter passes over the hidden field and the one marked jump, which is reached by a click
  // further down.
  type(task, "<13>");
  EXPECT_EQ(at(task), "LA1");
  // Changes to the second page, where the hidden field is passed over and the cursor lands behind
  // it.
  type(task, "<455>");
  EXPECT_EQ(at(task), "SC1");
  type(task, "<455>");
  EXPECT_EQ(at(task), "LA1") << "where the page was left";
  // F5 shows the field of the second page while the first is up. Enter then goes through the first
  // page and back to the top without stopping at it.
  type(task, "<315><13><13>");
  EXPECT_EQ(at(task), "NA1") << "what is shown on another page isn't on this one";

  // Counted from the end, behind the three buttons come the two bars of the window: this is the
  // button that does nothing, one further is the one that clears.
  click(task, task->maxprompt - 4);
  type(task, "Anna<13>");
  EXPECT_EQ(text(task, "LA"), "changed to Anna") << "after a button that does nothing";
  click(task, prompt_of(task, "SE"));
  // Left unfinished on purpose: the text is still in the line being edited and not in the record
  // when the button clears it.
  type(task, "typed");
  EXPECT_EQ(at(task), "SE1");
  click(task, task->maxprompt - 3);
  type(task, "");
  EXPECT_EQ(text(task, "SE"), "") << "what was being typed is cleared too";
  // Esc leads to the same question as F9.
  type(task, "<27>y");
  EXPECT_TRUE(serve_until([=] { return !task->task_window; }));
  EXPECT_EQ(take_shown().size(), 1u);
}

TEST_F(tasks, a_drag_that_leaves_a_list_scrolls_it) {
  PWS* task = open("SAMPLE");
  std::string keys = "<13><13>Miller<13>";
  for (int line = 1; line <= 15; ++line) keys += "1<13>1<13>";
  type(task, keys);
  const int column = prompt_of(task, "QO");
  const prompt_descriptor& list = task->entry(column)->mask;
  send_mouse(task->task_window, key::mouse_down, list.x + 9, list.y + 9);
  type(task, "");
  ASSERT_EQ(at(task), "QO5");
  send_mouse(task->task_window, key::mouse_move, list.x + 9, list.y - 30);
  EXPECT_TRUE(serve_until([=] { return task->curline == 1 && is_idle(task); }));
  send_mouse(task->task_window, key::mouse_up, list.x + 9, list.y - 30);
  // The 9 is added to the price and isn't finished with Enter. Clicking the lower arrow of the bar
  // must take it in before the list moves.
  type(task, "<13>9<305>");
  const prompt_descriptor& bar = task->entry(column + 4)->patch;
  for (const std::uint16_t code : {key::mouse_down, key::mouse_up})
    send_mouse(task->task_window, code, bar.x + 5, bar.y + bar.depth - 5);
  type(task, "");
  // The quantity is 1, so amount and price are equal once both are worked out. A price other than
  // 100 shows that the 9 has counted.
  EXPECT_EQ(text(task, "AM"), text(task, "UP")) << "what was typed counts before the list moves";
  EXPECT_NE(text(task, "UP"), "100");
  close(task);
}

TEST_F(tasks, nothing_is_dragged_behind_a_list_that_took_the_buttons_release) {
  PWS* const task = open("LISTS");
  const prompt_descriptor& field = task->entry(prompt_of(task, "LA"))->mask;
  send_mouse(task->task_window, key::mouse_down, field.x + 9, field.y + 9);
  type(task, "<315>");
  // The release goes to the list and not to the field where the button was pressed. Without being
  // told, the field would believe the button is still down and mark text with the next move.
  send_mouse(task->task_window, key::mouse_up, field.x + 9, field.y + 9);
  type(task, "<27>");
  EXPECT_FALSE(task->buttondown);
  close(task);
}

TEST_F(tasks, a_hidden_screen_takes_what_a_program_types) {
  // The main thread only joins here and serves no events, so the hidden screen has to work without
  // it.
  std::thread driver([] {
    PWS* const own = CreatePWS(nullptr);
    const in_use busy(own);
    // Tells the screens opened from here that a program types and no user.
    own->raise(flag::driven);
    screen(opened::by_name | opened::functions_only, 1, 0, "SAMPLE");
    PWS* const hidden = own->child_pws;
    ASSERT_TRUE(hidden);
    // The Enter is part of each text. Quantity 3 at 2 gives the total of 600 hundredths.
    for (const char* typed : {"7\r", "\r", "Miller\r", "3\r", "2\r"}) put_auto_data(hidden, typed);
    wait_until(
        &hidden->open_flags, [=] { return is_idle(hidden); }, 10000);
    EXPECT_FALSE(hidden->task_window);
    EXPECT_EQ(text(hidden, "TO"), "600");
    // Must be set before F9, since nobody is there to answer the question when it comes.
    answer_next("Y");
    put_auto_spec_key(hidden, key::f9);
    EXPECT_TRUE(wait_until(
        &hidden->task_window, [=] { return hidden->has(flag::ended); }, 10000));
  });
  driver.join();
  EXPECT_EQ(take_shown().size(), 1u);
}

// As a print program does with its preview.
TEST_F(tasks, what_a_hidden_screen_shows_is_read_before_its_opener_goes_on) {
  PWS* const host = open("HOST");
  const auto open_from = [](PWS* opener, int how, const char* name) {
    // The opener is made the current task for the call, so the new screen becomes its child and
    // not that of the test.
    const pws_scope as(opener);
    screen(opened::by_name | how, 1, 0, name);
    return opener->child_pws.load();
  };
  PWS* const hidden = open_from(host, opened::functions_only, "HOST");
  ASSERT_TRUE(hidden && serve_until([=] { return is_idle(hidden); }));
  // The hidden screen counts as driven by a program no longer, so the screen it opens next is
  // shown to the user with a window.
  hidden->lower(flag::driven);
  PWS* const shown = open_from(hidden, 0, "WORK");
  ASSERT_TRUE(shown && serve_until([=] { return is_idle(shown); }));
  // The user goes back to the first window, but the screen opened through the hidden one has to
  // stay in front until it is closed.
  send_window_command(host, window_command::activate);
  EXPECT_EQ(front_task(), shown);
  close(shown);
  EXPECT_EQ(front_task(), host);
  // The hidden screen has no window to press F9 in, so the key is put straight into its task.
  put_auto_spec_key(hidden, key::f9);
  EXPECT_TRUE(serve_until([=] { return hidden->has(flag::ended); }));
  close(host);
}

TEST_F(tasks, a_switch_is_thrown_by_dragging_and_a_key_goes_to_the_screen) {
  PWS* task = open("HOST");
  // Holds for one key: the a goes to the screen, and the b is typed into the field again.
  task->keyin_block->key_for_screen = true;
  type(task, "ab");
  EXPECT_STREQ(task->edit_text, "b");
  // Sets up a switch that is being dragged, without needing one on the screen. The mouse wavers to
  // the right and ends left of where it began, which gives a Y.
  task->keyin_block->toggle.used = true;
  for (const std::int16_t x : {300, 310, 295, 289}) {
    put_key(task, {key::mouse_move, 0, x, 200});
    type(task, "");
  }
  put_key(task, {key::mouse_up, 0, 289, 200});
  type(task, "");
  EXPECT_EQ(text(task, "NA"), "Y");
  close(task);
}

// With Ctrl held down a field calculates. Keys of the numeric pad have codes of their own.
TEST_F(tasks, fields_calculate) {
  // Results are in hundredths: 12.50 times 3 is 3750, and 2.01 halved is 1.005, rounded up to 101.
  // Without the final sign Ctrl+C brings back the first number. Division by zero gives no result
  // and leaves the text.
  static const struct {
    const char *keys, *price;  // those behind ^ with Ctrl
  } cases[] = {
      {"12.50^*3^=", "3750"},  {"10^/4^=", "250"},
      {"1^+2^+3^=", "600"},    {"1^+2^<99>", "100"},  // Ctrl+C: as it was, with the first number
      {"2^<107>^<99>", "200"}, {"2.01^/2^=", "101"},
      {"5^-7^=", "-200"},      {"1^/0^=", "00"},  // what was typed stays
  };
  PWS* task = open("SAMPLE");
  type(task, "<13><13>Miller<13>1<13>");
  for (const auto& c : cases) {
    type(task, "<304><25>");  // Home, Ctrl+Y
    for (const char* at = c.keys; *at; ++at) {
      // The sign ^ applies to the one key behind it and is itself skipped.
      const bool ctrl = *at == '^';
      at += ctrl;
      std::uint16_t code = *at;
      if (code == '<') {
        code = static_cast<std::uint16_t>(std::atoi(at + 1));
        at = std::strchr(at, '>');
        // With Ctrl held, the keyboard gives C as the control code 3 and not as a letter.
        if (code == 99) code = 'C' - '@';
      }
      put_key(task, {code, ctrl ? shift_state::ctrl : std::uint16_t{0}});
      type(task, "");
    }
    // Enter takes the price and goes to the next line; up and Enter lead back to the same price,
    // where the next case starts.
    type(task, "<13><302><13>");
    EXPECT_EQ(text(task, "UP", 1), c.price) << c.keys;
  }
  close(task);
}

// As reports and other screens do it.
TEST_F(tasks, programs_type_into_other_screens) {
  PWS* host = open("HOST");
  const int first = host->curprompt;
  std::atomic<bool> done{false};
  // The typing is done by a second thread, as this one has to serve the screen meanwhile.
  std::thread driver([&] {
    put_auto_data(host, "J\xFCrgen");
    // Jumps over a field and back, so the order of typing isn't that of the fields.
    put_auto_spec_key(host, key::go_to_prompt + first + 2);
    put_auto_data(host, "late");
    put_auto_spec_key(host, key::go_to_prompt + first + 1);
    put_auto_data(host, "Oslo");
    // A whole text takes the place of what the field held, so Rome is expected and not OsloRome.
    put_auto_data(host, "Rome");
    put_auto_spec_key(host, key::enter);
    done = true;
  });
  EXPECT_TRUE(serve_until([&] { return done.load(); }));
  driver.join();
  type(host, "");
  EXPECT_EQ(text(host, "NA") + " " + text(host, "PL") + " " + text(host, "NO"), "J\xFCrgen Rome late");
  EXPECT_EQ(at(host), "NO1");
  close(host);
}

TEST_F(tasks, a_key_script_types_whole_words) {
  const std::string script = testing::TempDir() + "/keys" + std::to_string(getpid());
  // The unnamed stream is closed at the end of the statement, so the file is complete before the
  // screen reads it.
  std::ofstream(script) << "Jane{Enter}";
  put_station_setting("KEY SCRIPT", script.c_str());
  PWS* host = open("HOST");
  const int first = host->curprompt;
  // The script is switched on from outside the screen's own task, which is made the current one
  // for the call. It then runs on without this thread.
  std::thread([&] {
    const pws_scope as(host);
    auto_mode_on();
  }).join();
  // The cursor has moved and the script is at its end; one of them alone could be true too early.
  EXPECT_TRUE(serve_until([&] { return host->curprompt != first && !host->script_mode; }));
  type(host, "");
  EXPECT_EQ(text(host, "NA"), "Jane");
  close(host);
  std::filesystem::remove(script);
}

// Keys from the first quantity on, where they lead, and what the lines hold then.
TEST_F(tasks, lines_are_walked_and_changed) {
  static const struct {
    const char *keys, *place, *lines;
  } cases[] = {
      {"", "QO1", "1 2 3"},
      {"<302>", "NA1", "1 2 3"},       // up
      {"<303><303>", "QO3", "1 2 3"},  // down
      {"<303><303><303>", "QO4", "1 2 3"},
      {"<9><9><9>", "NU1", "1 2 3"},  // Tab leaves the list, and nothing lies behind it
      {"<9><443>", "QO1", "1 2 3"},
      {"<303><443>", "RE1", "1 2 3"},       // from the first column to the line above
      {"<303><26>", "QO2", "1 3"},          // delete the line
      {"<303><303><26>", "QO2", "1 2"},     // the last one
      {"<303><2>", "QO2", "1  2 3"},        // insert one
      {"<303><7>", "QO2", "1 2 2 3"},       // copy it
      {"<303><303><306>", "QO1", "1 2 3"},  // page up
      {"<307>", "QO3", "1 2 3"},            // page down
      {"<457>", "QO4", "1 2 3"},            // Ctrl+End: behind the last
  };
  for (const auto& c : cases) {
    PWS* task = open("SAMPLE");
    // Leaves the cursor in the empty fourth line, and three steps up bring it to the first
    // quantity, where the keys of the case begin.
    type(task, "<13><13>Miller<13>1<13>100<13>2<13>100<13>3<13>100<13>");
    type(task, "<302><302><302>");
    type(task, c.keys);
    std::string lines;
    for (int line = 1; line <= 4; ++line) lines += (line > 1 ? " " : "") + text(task, "QO", line);
    // Blanks of empty lines at the end are cut off, so three lines read 1 2 3. An empty line in
    // between stays visible as two blanks, as in 1  2 3 after inserting.
    lines.resize(lines.find_last_not_of(' ') + 1);
    EXPECT_EQ(at(task), c.place) << c.keys;
    EXPECT_EQ(lines, c.lines) << c.keys;
    close(task);
  }
}

}
