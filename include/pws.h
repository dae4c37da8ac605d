// The workspace of a task: one thread, one open screen. A module's functions take no arguments: they find all
// that they need here, and leave here what shall happen next.
//
//   int quantity() {                               bound to a field in the screen's text
//     PWS* task = current_pws();
//     if (task->reqevent == field_event::esc || task->last_key == key::f9) return 0;       he may always quit
//     if (*task->edit_text == '-') {               what was typed, in curprompt and curline
//       show_alert(alert::error, "Nothing is taken back here.");
//       task->raise(flag::jump);                   refused: the cursor stays
//       return stop_funcs();
//     }
//     occ_put_text2(0, pmtlbl("AM"), task->curline, "100");      shows when the function has returned
//     return 0;
//   }
//
// The struct begins with what modules use; the flags are in task_flags.h. Members that another thread reads
// or writes at any time are atomic. The others it may touch only while the task waits, for keys or for its
// child, and under a pws_scope (screen/workspace.h), which also keeps the workspace from going away.
#pragma once
#include "colours.h"
#include "event_list.h"
#include "inp_vals.h"
#include "mem_block.h"
#include "pick_list.h"
#include "platform/locks.h"
#include "platform/threads.h"
#include "trace_frame.h"

struct PWS;
struct heap;
struct window;
struct device_context;
struct pen;
struct brush;
struct font;
struct region;
struct prompt_entry;
struct button_entry;
struct popup_record;

PWS* CreatePWS(PWS* parent);  // bound to the calling thread; a child task starts with its parent's settings
void PutPWS(PWS*);            // binds the calling thread; null: it works for nobody until it asks again
PWS* find_pws();
inline PWS* current_pws() {  // the calling thread's own; never null
  PWS* task = own_trace.current.load(std::memory_order_relaxed);
  return task ? task : find_pws();
}

// What a module keeps for each of its open screens: see module_block in task_blocks.h. A new module adds its
// name here.
enum module_slot {
  M_FSTMT1,
  M_JN,
  M_JOB,
  M_VB,
  M_PY,
  M_PYBATCH,
  M_BQ,
  M_QUOTE,
  M_NV,
  M_KO,
  M_WG,
  M_GRSTK,
  M_GRVB,
  M_GRKO,
  M_GRNV,
  M_GRCOND,
  M_GRMIX,
  M_AGRONOTE,
  M_SAMPLE,
  M_MASTER,
  M_SETUP,
  M_PAYMENT,
  MODULE_COUNT
};

struct task_flag {
  std::atomic<std::uint32_t> PWS::*word;
  std::uint32_t bits;
  bool awaited = false;  // other threads sleep until it changes
};

// A font as it was asked for, so that the same can be had again, or its face in another size.
struct chosen_font {
  font* made = nullptr;
  char face[40] = {};
  std::uint16_t size = 0;  // as told, before the zoom of the window or the resolution of a printer
  std::uint16_t height = 0, width = 0, weight = 0;
  std::int16_t escapement = 0;
  std::uint32_t style = 0;
};

struct list_line {
  int prompt = 0, line = 0;
  bool operator==(const list_line&) const = default;
};

constexpr int most_prompts = 510;
constexpr int key_room = 250;  // typed ahead; a scanner sends whole lines at once

struct PWS {
  // Where the user is, and what he did ---------------------------------------------------------------------

  // The field, by its prompt's number, and its line; both from 1. To move the cursor a function sets both and
  // raises flag::jump.
  std::uint16_t curprompt = 0;
  std::int16_t curline = 0;
  char edit_text[2050] = {};   // the field's text as typed; amounts and dates are digits only
  char before_text[520] = {};  // the same when the cursor entered
  inp_vals input;              // of the field editor; its exit_key has ended the input
  // Why the function runs: a field_event (inp_vals.h). The screen acts on it afterwards, so a function that
  // writes another has the cursor move as for that one. `screen` leaves 0 here.
  std::uint16_t& reqevent = input.action_code;
  std::uint16_t curevent = 0;                      // the event by which functions are being chosen
  std::uint16_t last_key = 0, last_key_shift = 0;  // key_codes.h
  std::uint16_t call_argument = 0;                 // from the screen's text: the 2 of nv.browse(2),
  char request_text[100] = {};  // the A of nv.print(A). Also a name for start_program, or for flag::reopen
  std::uint16_t last_prompt = 0, last_line = 0;  // where the last input was
  std::uint16_t goto_prompt = 0, goto_line = 0;  // where a click or a script wants it next; 0: nowhere
  std::uint16_t hot_prompt = 0, hot_line = 0, hot_area = 0;  // of the last mouse event; area 3: a heading

  // The screen ---------------------------------------------------------------------------------------------

  char screen_name[80] = {};
  record_buffer* work_record = nullptr;    // what it holds: record 0 of slotio.h. Field = prompt, item = line
  record_buffer* screen_record = nullptr;  // its definition, the task's own copy; see pokescreenarrays
  std::uint16_t screen_mode = 0;           // how it was opened: `opened` in screen.h
  std::uint16_t maxprompt = 0;             // the last prompt; entry(n) gives each
  std::uint8_t page_byte = 0, highest_page = 0;  // the page shown, which screen_page changes; the last one
  std::atomic<window*> task_window{};            // null before the first paint, when closed, and when driven
  std::atomic<bool> starting{false};             // until its `start` and `open` functions have run
  std::atomic<bool> at_main_menu{false};  // the main window's task after the sign-on; a screen "MAIN MENU"
  std::uint16_t task_database = 0;        // changed by select_database

  // What a module sets, mostly in its `ini` ----------------------------------------------------------------

  void* module_blocks[MODULE_COUNT] = {};  // a child task starts without
  heap* private_heap = nullptr;            // what is allocated here goes with the task
  const char* module_code = nullptr;       // of the module that drives the screen; a text that stays
  std::uint16_t date_prompt = 0;           // of the document's date, for look-ups and rates
  std::uint16_t list_bar = 0;              // the scroll bar of its list
  char fx_code[4] = {};                    // currency of the document, empty for the home currency
  char message_text[400] = {};             // every new document gets it in "#M"
  char filed_number[2][100] = {};   // the document shown or filed last: "from" and "to" of print screens,
  std::uint16_t filed_state = 0;    // 1 when they are set
  std::uint16_t popup_word = 0;     // before start_program: 1 doesn't wait for its end
  char print_job_text[20] = {};     // a module's note for the next print job
  void (*box_buttons)() = nullptr;  // draws buttons of its own into an open question box,
  std::uint16_t box_dismiss = 0;    // and removes them when it is called with this set
  struct pick_list pick_list;       // dataset.h
  // Runs on a thread of its own, bound to the task, each time that the task begins to wait for a key; until
  // it clears this.
  std::atomic<void (*)()> background_work{};
  std::atomic<std::uint8_t> script_mode{0};  // not 0: a program types (put_auto_data), not the user

  // Between a screen and those opened from it --------------------------------------------------------------

  // The opener, and the screen opened last from here. Either may have ended (flag::ended), or be null.
  std::atomic<PWS*> parent_pws{}, child_pws{};
  // A record's address; whoever takes it clears it: handover.exchange(0). `screen` moves the opener's into
  // the new task, where `ini` finds it. An answer is written into parent_pws->handover, for an opener that
  // waits.
  std::atomic<std::uint64_t> handover{0};
  std::uint64_t saved_global_handover = 0;  // what the screen was opened for: global_handover at that moment
  std::uint32_t handover_args[2] = {};      // of the link that opened it: its further numbers,
  char link_rest[100] = {};                 // and what it told behind them
  // The own field that waits for a record, 0 none. The screen opened for it fills it when it files, if the
  // cursor is still there, and clears both when it quits.
  std::atomic<std::uint16_t> return_prompt{0}, return_line{0};

  // All that follows is the framework's own, but for the editor's switches that keyin.h tells of -----------

  // Task
  std::atomic<PWS*> next_pws{};            // in workspace_list
  std::atomic<std::int16_t> use_count{0};  // above 0: the workspace stays
  std::int16_t sweep_grace = 0;
  std::uint32_t own_thread = 0;  // where its functions run
  std::uint32_t design_width = 0, design_height = 0;
  std::int32_t popup_rect[4] = {};                 // left, top, right, bottom in the main window
  char caption[200] = {}, first_caption[61] = {};  // of the window; the second from when it was made
  std::uint16_t screen_started = 0;
  std::atomic<std::uint16_t> waiting_for_child{0}, release_parent_wait{0};

  // Screen and prompts
  prompt_entry* prompts[most_prompts + 3] = {};  // prompt 1 first, one zeroed entry behind the last
  std::uint16_t has_required = 0;
  std::uint8_t patch_font_default = 0, mask_font_default = 0;
  std::uint8_t page_count = 0;
  struct {
    std::uint16_t prompt, line;
  } page_memory[10] = {};
  char page_line_texts[2][80] = {};
  event_lists prompt_lists = {}, screen_lists = {};
  std::atomic<std::uint32_t> repaint_bitmap[16] = {};  // bit n: data of prompt n to repaint; bit 0: some
  std::uint16_t paint_hold = 0;
  std::uint16_t big_prompt = 0, enlarging_prompt = 0;
  std::uint16_t shown_group = 0, same_group = 0, window_start = 0;
  std::uint16_t bar_prompt = 0, bar_line = 0, bar_state = 0;
  std::uint16_t lit_column = 0, lit_line = 0;  // the cell that shows the cursor in a list
  list_line drawn_bar;                         // where the bar stands in the picture
  std::atomic<std::uint16_t> paint_done{0};
  std::int32_t repaint_rect[4] = {};
  std::uint8_t overlay_top = 0, overlay_mode = 0;
  saved_area* overlay_slots[10] = {};
  char face_table[64][32] = {};

  // Cursor and events
  std::uint16_t input_prompt = 0, input_line = 0;
  std::uint16_t stop_word = 0, skip_input = 0;
  std::uint8_t single_prompt = 0, keep_lists = 0;
  std::uint16_t dispatch_type = 0, call_module = 0, call_function = 0;
  std::atomic<std::uint16_t> dispatch_busy{0};
  std::uint8_t idle_pending[2] = {}, key_pending[2] = {};  // prompt and screen level
  bool idle_goes_on = false;                               // an idle function has more to do at once
  bool change_granted = false;                             // the supervisor has allowed what was typed last
  std::uint16_t help_prompt = 0, auto_list_prompt = 0, auto_list_line = 0;

  // Edit and keys
  inp_vals paint_input;  // of the screen painter and the "Task:" prompt
  char field_picture[600] = {}, field_choices[80] = {}, field_exits[80] = {},
       field_pairs[80] = {};  // of `input`
  std::uint16_t caret_column = 0, text_length = 0, edit_state = 0;
  std::uint8_t typed = 0, fill_char = 0;
  char date_reference[10] = {};
  owner_lock key_lock;  // guards the queue (keyin/key_queue.h)
  std::uint16_t key_queue[key_room] = {}, key_shift_queue[key_room] = {};
  std::int16_t key_x_queue[key_room] = {}, key_y_queue[key_room] = {};  // where the mouse was
  std::int16_t key_count = 0;
  event key_event;
  std::uint16_t typed_char = 0;
  std::uint8_t modifier_state[3] = {};        // Alt, Ctrl, Shift
  std::atomic<std::uint8_t> pressed_keys{0};  // pressed_key: since the last look, while the task worked
  std::atomic<bool> calculator_key{false};    // the next key counts as with Ctrl, and closes the calculation
  std::atomic<std::uint32_t> key_owner{0}, second_key_owner{0};
  std::vector<std::uint16_t> script_buffer;  // keys that programs type, before those of the user; key_lock
  // What a module may ask of the field editor, beside those under "Flags" (keyin/keyin.h tells of all)
  std::atomic<bool> any_date{false}, auto_advance{false}, defer_paste{false}, pass_esc{false},
      leave_after_key{false}, deaf_while_pressed{false};
  std::uint8_t alt_state = 0;
  char alt_letters[40] = {};
  double calc_value = 0;
  popup_record* help_popup = nullptr;
  std::int32_t help_rect[4] = {};
  std::int16_t caret_x = 0, caret_y = 0, caret_height = 0;

  // Mouse
  std::uint16_t mousekey = 0;
  std::int16_t mousex = 0, mousey = 0;
  std::uint8_t mouse_mode = 0;
  std::uint16_t lasthot = 0, presshot = 0, rclickhot = 0, rclickline = 0, hotbitmap = 0, button_part = 0,
                second_hot = 0;
  std::atomic<std::uint8_t> buttondown{0}, dragging{0};
  std::uint16_t repeat_key = 0, dragprompt = 0, dragline = 0;
  std::int16_t drag_flag = 0;
  std::uint16_t sel_start = 0, sel_end = 0, sel_first_line = 0, sel_last_line = 0;
  std::uint16_t lbxprompt = 0, lbxline = 0;
  bool lbx_open = false;                          // its list is open: a click elsewhere closes that
  std::uint32_t press_time = 0;                   // when the button went down, clock_ms,
  std::int16_t press_x = 0, press_y = 0;          // and where
  std::uint16_t thumbprompt = 0;                  // the bar whose thumb the mouse holds,
  std::int16_t thumb_grip = 0;                    // where on the thumb,
  std::int32_t thumb_from = 0;                    // and the position when it began
  std::uint16_t scroll_stop = 0, scroll_bar = 0;  // the latter: last acted on
  std::int32_t scroll_position = 0;
  button_entry* buttons[40] = {};
  struct hot_frame* hot_frame = nullptr;  // around what the mouse is over
  char hot_text[260] = {};
  std::uint16_t hot_link = 0;  // which text in braces of the line printed next lies under the mouse, 0 none
  std::uint16_t link_prompt = 0, link_line = 0, link_number = 0;  // the link that is lit under the mouse
  std::uint8_t shown_mouse = 0;                                   // mouse_shape
  std::uint8_t default_answer = 0, no_hot_highlight = 0;
  std::uint16_t hot_display_only = 0;

  // Drawing and printing
  owner_lock dc_lock;  // held while anything is painted
  device_context *window_dc = nullptr, *output_dc = nullptr, *buffer_dc = nullptr,
                 *second_buffer_dc = nullptr;
  device_context *measure_dc = nullptr, *printer_dc = nullptr, *printer_measure_dc = nullptr;
  std::uint16_t scale_x = 0, scale_y = 0;  // window size in percent of the design size, 0 = 100
  std::int16_t zoom_pct = 0, width_pct = 0, height_pct = 0, size_offset = 0, char_extra = 0, escapement = 0,
               text_rise = 0;
  std::uint16_t fitted_zoom = 0;  // for which zoom_pct was chosen, percent
  std::uint16_t font_height = 0;
  std::int16_t metric_key = 0;
  chosen_font current_font, kept_font;
  colour kept_font_colour = 0;
  struct {
    pen* line;
    brush* ground;
    chosen_font letters;
    colour text;
    std::int16_t metric_key;
  } kept_tools = {};
  colour forced_text_colour = 0, cur_text_colour = 0;
  pen* cur_pen = nullptr;
  brush* cur_brush = nullptr;
  font* cur_font[4] = {};  // window and buffer, printer, measure, printer measure
  colour_block colours[task_look::count] = {};
  std::uint16_t scheme_busy = 0, scheme_echo = 0;
  std::uint16_t tint = 0, label_colours = 0, current_look = 0;
  colour tint_colour = 0;
  std::uint32_t print_flags = 0;
  std::uint16_t lines_per_inch = 0, chars_per_inch = 0, print_width_pct = 0, print_height_pct = 0, copies = 0;
  std::uint16_t print_margins[4] = {};  // 1/100 inch: top, left, right, bottom
  std::uint32_t printer_x_scale = 0, printer_y_scale = 0;
  std::uint16_t report_prompts[2] = {};
  region* report_clip = nullptr;
  std::atomic<std::uint16_t> questions_asked{0};  // boxes that have waited for the user

  // Look-ups
  event directory_event;
  char directory_kind[60] = {};

  // Blocks of the libraries (task_blocks.h)
  struct dataset_block* dataset_block = nullptr;
  struct get_block* get_block = nullptr;
  struct keyin_block* keyin_block = nullptr;
  struct printers_block* printers_block = nullptr;
  struct record_block* record_block = nullptr;
  struct linefiles_block* linefiles_block = nullptr;
  struct postings_block* postings_block = nullptr;
  struct ledger_block* ledger_block = nullptr;
  struct alerts_block* alerts_block = nullptr;
  struct hover_block* hover_block = nullptr;
  struct report_area* report_area = nullptr;
  struct statement_block* statement_block = nullptr;

  // Flags: tested and set through the constants of `flag`
  std::atomic<std::uint32_t> task_flags{0}, screen_flags{0}, paint_flags{0}, paint_flags2{0}, look_flags{0},
      misc_flags{0}, event_flags{0}, bar_flags{0}, repaint_flags{0}, state_flags{0}, font_shape_flags{0},
      open_flags{0}, write_flags{0}, load_flags{0};
  std::atomic<bool> scripting_now{false}, refresh_pending{false}, resize_pending{false},
      refresh_scheduled{false}, quit_requested{false}, quit_suppressed{false}, script_hold{false},
      esc_delivers{false}, pointer_stop{false}, stop_waiting{false}, home_is_top{false}, report_moves{false},
      leaves_on_moves{false}, list_scroll{false}, star_exit{false}, caret_moved{false}, overwrite{false},
      select_on_entry{false}, help_pinned{false}, help_escaped{false}, pass_f1{false}, redisplaying{false},
      blank_next{false}, opening{false}, calibrate_aspect{false}, hot_click{false},
      pass_stopped{false};  // a function ended the pass of its event: the interpreter begins its turn anew

  prompt_entry* entry(int prompt) const {  // null: there is no such prompt
    return prompt > 0 && prompt <= most_prompts + 2 ? prompts[prompt - 1] : nullptr;
  }

  bool has(task_flag f) const { return (this->*f.word).load() & f.bits; }
  void raise(task_flag f) {
    if (~(this->*f.word).fetch_or(f.bits) & f.bits) tell_of(f);
  }
  void lower(task_flag f) { take(f); }
  void set(task_flag f, bool up) {
    if (up)
      raise(f);
    else
      lower(f);
  }
  bool take(task_flag f) {  // lowers it, and tells whether it was up
    const bool was_up = (this->*f.word).fetch_and(~f.bits) & f.bits;
    if (was_up) tell_of(f);
    return was_up;
  }
  // Sleeps until an awaited flag is so. False when the time is up first, or the screen has ended.
  bool await(task_flag, bool up = true, int ms = forever);

 private:
  void tell_of(task_flag f) {
    if (!f.awaited) return;
    wake(&(this->*f.word));
    wake(&key_event);  // the task itself may sleep there
  }
};

// A flag raised (or lowered) for a scope, then as it was. Other bits of its word are left alone.
struct flag_scope {
  flag_scope(PWS* task, task_flag f, bool up = true)
      : task(task), f(f), before((task->*f.word).load() & f.bits) {
    task->set(f, up);
  }
  ~flag_scope() {
    task->lower({f.word, f.bits & ~before, f.awaited});
    task->raise({f.word, before, f.awaited});
  }
  flag_scope(const flag_scope&) = delete;
  flag_scope& operator=(const flag_scope&) = delete;
  PWS* task;
  task_flag f;
  std::uint32_t before;
};

#include "task_flags.h"
