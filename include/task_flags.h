// The flags of a task. Each constant knows its word, so that nobody can test a bit in the wrong one:
//
//   if (task->has(flag::quiet)) ...
//   task->raise(flag::end_screen);
//   flag_scope quiet(task, flag::quiet);
#pragma once
#include "pws.h"

// clang-format off
namespace flag {
constexpr task_flag repaint_all{&PWS::task_flags, 0x1};  // repaint the whole screen before the next move
constexpr task_flag end_screen{&PWS::task_flags, 0x10};  // the screen ends at the interpreter's next check
// the next move goes to curprompt, curline as they stand; a handler that refuses a value leaves them alone
constexpr task_flag jump{&PWS::task_flags, 0x20};
constexpr task_flag keep_line{&PWS::task_flags, 0x40};  // with `jump`: the next line step moves one line less
// the move stopped on a list line, not on a new prompt
constexpr task_flag on_list_line{&PWS::task_flags, 0x80};
constexpr task_flag repeat_entry{&PWS::task_flags, 0x100};  // run the same event entry again
// after the screen, go back to the main database
constexpr task_flag to_main_database{&PWS::task_flags, 0x1000};
constexpr task_flag no_first_paint{&PWS::task_flags, 0x8000};  // the screen start paints nothing
constexpr task_flag step_on{&PWS::task_flags, 0x40000};  // the navigation passes over the prompt reached
// a handler or line command replaced the text under the caret
constexpr task_flag text_replaced{&PWS::task_flags, 0x80000};
// one-shot: the next rcwrt leaves the written record locked
constexpr task_flag keep_locked{&PWS::task_flags, 0x100000};
constexpr task_flag page_keys{&PWS::task_flags, 0x400000};  // page-key mode
// the caller holds the whole-database lock already
constexpr task_flag database_held{&PWS::task_flags, 0x800000};
// one-shot: the next record read or made gets a field-position cache
constexpr task_flag want_cache{&PWS::task_flags, 0x2000000};
// called libraries show no messages, rights tests refuse silently
constexpr task_flag quiet{&PWS::task_flags, 0x20000000};
// the prompt's text was changed: handlers run, look-ups look up
constexpr task_flag changed{&PWS::task_flags, 0x80000000};

// page keys count as moves and run functions as usual
constexpr task_flag grid_keys{&PWS::screen_flags, 0x2};
// when the screen ends, open the one named in request_text
constexpr task_flag reopen{&PWS::screen_flags, 0x4};
// invmod moves nothing and writes the unit cost of that movement
constexpr task_flag cost_inquiry{&PWS::screen_flags, 0x8};
constexpr task_flag task_prompt{&PWS::screen_flags, 0x12010};  // the "Task:" prompt is being typed
// look-ups do not offer to add a missing record
constexpr task_flag no_add_question{&PWS::screen_flags, 0x20};
constexpr task_flag dormant_ok{&PWS::screen_flags, 0x40};  // look-ups accept dormant records
constexpr task_flag fields_emptied{&PWS::screen_flags, 0x80};  // set with the repaint marks
constexpr task_flag box_items{&PWS::screen_flags, 0x200};  // item list: box items only
constexpr task_flag refresh_pass{&PWS::screen_flags, 0x800};  // entries of key 375 run
constexpr task_flag disk_low_shown{&PWS::screen_flags, 0x4000};  // the out-of-room message was shown
// the screen has been painted: neither its start nor a loaded document paints it again
constexpr task_flag painted{&PWS::screen_flags, 0x8000};
constexpr task_flag no_task_key{&PWS::screen_flags, 0x40000};  // Shift+F1 opens no "Task:" prompt
constexpr task_flag skip_entry_pass{&PWS::screen_flags, 0x80000};  // one-shot
constexpr task_flag skip_prompt_pass{&PWS::screen_flags, 0x100000};
constexpr task_flag case_items{&PWS::screen_flags, 0x400000};  // item list: case items
// one-shot: stops the pass after the running function
constexpr task_flag end_pass{&PWS::screen_flags, 0x2000000};
constexpr task_flag idle_held{&PWS::screen_flags, 0x4000000};  // no idle functions
constexpr task_flag refused{&PWS::screen_flags, 0x8000000};  // with end_screen: the start was refused
constexpr task_flag no_restart{&PWS::screen_flags, 0x10000000};
// a lock-wait message or the mouse's help box is on the screen
constexpr task_flag box_up{&PWS::screen_flags, 0x20000000};
// invmod starts from the standard cost and gives back the caller's own
constexpr task_flag keep_caller_cost{&PWS::screen_flags, 0x80000000};

// a pick list or drill-down filled the field: the next turn sets changed
constexpr task_flag picked{&PWS::paint_flags, 0x1};
// a stored document was put on the screen: its functions run once
constexpr task_flag loaded{&PWS::paint_flags, 0x2};
constexpr task_flag library_write{&PWS::paint_flags, 0x10};  // one-shot permission to write a system library
constexpr task_flag clip_popup{&PWS::paint_flags, 0x40};
constexpr task_flag mouse_paint{&PWS::paint_flags, 0x180};
constexpr task_flag plain_boxes{&PWS::paint_flags, 0x200};  // no frames around current boxes
constexpr task_flag lines_only{&PWS::paint_flags, 0x400};
constexpr task_flag hold_painting{&PWS::paint_flags, 0x800};
// text stands on a picture: no background is filled
constexpr task_flag over_picture{&PWS::paint_flags, 0x2000};
// the screen was closed from outside: it ends without its end steps, long runs stop
constexpr task_flag closed{&PWS::paint_flags, 0x4000};
constexpr task_flag restarting{&PWS::paint_flags, 0x8000};  // with closed: restart from the "Task:" prompt
// a driving thread typed a document number and waits
constexpr task_flag document_awaited{&PWS::paint_flags, 0x10000};
constexpr task_flag window_made{&PWS::paint_flags, 0x40000};  // set by the main program
constexpr task_flag no_outline{&PWS::paint_flags, 0x100000};
constexpr task_flag no_hot_frames{&PWS::paint_flags, 0x200000};
constexpr task_flag buttons_only{&PWS::paint_flags, 0x800000};
constexpr task_flag report_view{&PWS::paint_flags, 0x400000};  // the screen shows a report
constexpr task_flag measuring{&PWS::paint_flags, 0x1000000};  // nothing is painted, pictures are not made
constexpr task_flag link_hover{&PWS::paint_flags, 0x2000000};
constexpr task_flag quiet_open{&PWS::paint_flags, 0x4000000};  // no message when a screen is missing
// the prompt table must be rebuilt before the next paint
constexpr task_flag prompts_stale{&PWS::paint_flags, 0x8000000};
// the system closes this task: screens end, look-ups ask nothing
constexpr task_flag system_closing{&PWS::paint_flags, 0x10000000};
constexpr task_flag refresh_event{&PWS::paint_flags, 0x20000000};  // one-shot: the next event is 39
constexpr task_flag no_functions{&PWS::paint_flags, 0x40000000};  // the dispatcher does nothing
constexpr task_flag resized{&PWS::paint_flags, 0x80000000};

constexpr task_flag group_pass{&PWS::paint_flags2, 0x1};
constexpr task_flag drag_paint{&PWS::paint_flags2, 0x4};
constexpr task_flag keep_prompts{&PWS::paint_flags2, 0x8};  // release_prompt_tools leaves the prompt table
// item list: only categories that match the pattern in request_text
constexpr task_flag by_category{&PWS::paint_flags2, 0x20};
constexpr task_flag reload_faces{&PWS::paint_flags2, 0x100};
// a cancel button stands beside the list or report
constexpr task_flag cancel_button{&PWS::paint_flags2, 0x800};
constexpr task_flag search_on_keys{&PWS::paint_flags2, 0x4000};  // navigation keys do not cancel a look-up
constexpr task_flag metric_hold{&PWS::paint_flags2, 0x8000};
// no balances, net pay and other guarded amounts; their prompts are display only
constexpr task_flag hide_amounts{&PWS::paint_flags2, 0x10000};
constexpr task_flag skip_store{&PWS::paint_flags2, 0x40000};  // one-shot: the edited line is not stored
constexpr task_flag bar_paint{&PWS::paint_flags2, 0x80000};
constexpr task_flag no_arrows{&PWS::paint_flags2, 0x100000};
constexpr task_flag button_only{&PWS::paint_flags2, 0x1000000};
constexpr task_flag enlarge_current{&PWS::paint_flags2, 0x400000};
constexpr task_flag lbx_pressed{&PWS::paint_flags2, 0x800000};
constexpr task_flag no_hot_look{&PWS::paint_flags2, 0x2000000};
// the prompt's drop-down list opens after the input
constexpr task_flag open_list{&PWS::paint_flags2, 0x4000000};
constexpr task_flag keep_edit{&PWS::paint_flags2, 0x8000000};
constexpr task_flag reload_edit{&PWS::paint_flags2, 0x10000000};
constexpr task_flag report_rendering{&PWS::paint_flags2, 0x20000000};  // report output is drawing

constexpr task_flag clip_help{&PWS::look_flags, 0x1};
constexpr task_flag database_lock{&PWS::look_flags, 0x2};  // the task holds its database's lock
// the user holds the special right 0x8000 of the module's function
constexpr task_flag special_right{&PWS::look_flags, 0x4};
constexpr task_flag special_right_kept{&PWS::look_flags, 0x8};
constexpr task_flag background_look{&PWS::look_flags, 0x10};
constexpr task_flag veneer_look{&PWS::look_flags, 0x20};
constexpr task_flag lit_bitmap{&PWS::look_flags, 0x40};
constexpr task_flag no_click_select{&PWS::look_flags, 0x80};
constexpr task_flag page_layout{&PWS::look_flags, 0x100};
constexpr task_flag printer_metrics{&PWS::look_flags, 0x200};
constexpr task_flag serials_only{&PWS::look_flags, 0x400};  // what an auxiliary look-up lists
constexpr task_flag lots_only{&PWS::look_flags, 0x800};
constexpr task_flag locations_only{&PWS::look_flags, 0x1000};
constexpr task_flag report_units{&PWS::look_flags, 0x8000};  // positions in inches or millimetres
constexpr task_flag hot_look{&PWS::look_flags, 0x20000};
constexpr task_flag mouse_help{&PWS::look_flags, 0x80000};
constexpr task_flag device_pixels{&PWS::look_flags, 0x200000};  // picture sizes are device pixels
constexpr task_flag own_proportions{&PWS::look_flags, 0x400000};  // a picture keeps its proportions
constexpr task_flag second_pass_wanted{&PWS::look_flags, 0x800000};  // the page must be drawn twice
constexpr task_flag second_pass{&PWS::look_flags, 0x1000000};  // it is being drawn again
constexpr task_flag info_box_aside{&PWS::look_flags, 0x2000000};  // item box at row 1, column 100

constexpr task_flag naming_table{&PWS::misc_flags, 0x2};  // a table's name is being looked up
constexpr task_flag first_element{&PWS::misc_flags, 0x8};  // one-shot for ixbest
constexpr task_flag last_element{&PWS::misc_flags, 0x10};  // one-shot for ixbest
constexpr task_flag keep_searching{&PWS::misc_flags, 0x80};  // idxwld steps over keys that do not match
// an existing record is written to fresh space and its keys only added
constexpr task_flag rebuild{&PWS::misc_flags, 0x400};
constexpr task_flag fast_write{&PWS::misc_flags, 0x8000};
constexpr task_flag hot_test{&PWS::misc_flags, 0x800};
constexpr task_flag own_cursor{&PWS::misc_flags, 0x1000};
constexpr task_flag new_document{&PWS::misc_flags, 0x2000};  // raised by every new-document routine
constexpr task_flag no_mouse_help{&PWS::misc_flags, 0x20000};  // help-off flag
constexpr task_flag no_auto_list{&PWS::misc_flags, 0x80000};
constexpr task_flag idle_on_first{&PWS::misc_flags, 0x100000};
constexpr task_flag no_select_paint{&PWS::misc_flags, 0x200000};
constexpr task_flag close_box_on_move{&PWS::misc_flags, 0x800000};
constexpr task_flag scroll_pending{&PWS::misc_flags, 0x2000000};
constexpr task_flag fixed_pitch_all{&PWS::misc_flags, 0x10000000};
// a missing prompt label is no fault: a module resolves its labels
constexpr task_flag quiet_labels{&PWS::misc_flags, 0x40000000};

// one-shot: the prompt-entry pass runs though the place is the same
constexpr task_flag enter_again{&PWS::event_flags, 0x4};
constexpr task_flag keep_y{&PWS::event_flags, 0x40};
constexpr task_flag text_filled{&PWS::event_flags, 0x400};  // one-shot: a drill-down filled the edit text
constexpr task_flag no_stored_copy{&PWS::event_flags, 0x40000};  // locked reads make no stored copy
constexpr task_flag centre_pictures{&PWS::event_flags, 0x80000};
constexpr task_flag full_size{&PWS::event_flags, 0x200000};
// the document on the screen is in a foreign currency
constexpr task_flag foreign_currency{&PWS::event_flags, 0x400000};
// a program drives the task: no credit warnings, no questions, no notices
constexpr task_flag no_warnings{&PWS::event_flags, 0x800000};
// lasting permission to write a system library
constexpr task_flag library_write_on{&PWS::event_flags, 0x1000000};
constexpr task_flag hot_text_found{&PWS::event_flags, 0x2000000};  // hot_text_flag
constexpr task_flag refresh_hot{&PWS::event_flags, 0x10000000};
constexpr task_flag entry_mode{&PWS::event_flags, 0x8000000};
constexpr task_flag keep_hold{&PWS::event_flags, 0x20000000};
constexpr task_flag patch_look{&PWS::event_flags, 0x40000000};
constexpr task_flag scripted_jump{&PWS::event_flags, 0x80000000};  // a scripted key named the place

constexpr task_flag painting{&PWS::bar_flags, 0x2};
constexpr task_flag in_paint_loop{&PWS::bar_flags, 0x100};
constexpr task_flag one_prompt{&PWS::bar_flags, 0x4};  // get_keyin runs
constexpr task_flag drawing_bar{&PWS::bar_flags, 0x8};
constexpr task_flag right_click{&PWS::bar_flags, 0x10};  // 503 request
constexpr task_flag tip_up{&PWS::bar_flags, 0x20};
constexpr task_flag opener_waits{&PWS::bar_flags, 0x400};
constexpr task_flag discard_page{&PWS::bar_flags, 0x10000};
// a removal is valued at the first stock entry
constexpr task_flag first_entry_cost{&PWS::bar_flags, 0x40000};
constexpr task_flag reuse_buffer{&PWS::bar_flags, 0x80000};  // one-shot: the next read reuses the kept buffer
constexpr task_flag run_in_place{&PWS::bar_flags, 0x200000};  // the next screen replaces the current one
constexpr task_flag background_first{&PWS::bar_flags, 0x400000};
constexpr task_flag parent_scale{&PWS::bar_flags, 0x2000000};
// a journal record without lines is about to be made
constexpr task_flag empty_posting{&PWS::bar_flags, 0x1000000};
constexpr task_flag asking{&PWS::bar_flags, 0x40000000};  // a module's question is open

constexpr task_flag is_popup{&PWS::repaint_flags, 0x2};
constexpr task_flag opened_popup{&PWS::repaint_flags, 0x8};
constexpr task_flag end_waits{&PWS::repaint_flags, 0x80};  // an ending task waits while set
constexpr task_flag keep_thumb{&PWS::repaint_flags, 0x100};  // one-shot for set_thumb_position
constexpr task_flag no_bar_data{&PWS::repaint_flags, 0x200};
constexpr task_flag resizing{&PWS::repaint_flags, 0x400};
// the main menu loop runs, or the screen is still starting
constexpr task_flag menu_or_start{&PWS::repaint_flags, 0x1000};
constexpr task_flag no_link_repaint{&PWS::repaint_flags, 0x10000};
constexpr task_flag hold{&PWS::repaint_flags, 0x80000};  // the dispatcher and the end of the task wait
constexpr task_flag question_waits{&PWS::repaint_flags, 0x400000};  // a question box waits for its answer
// a child wrote its record into the waiting field: the next turn counts it as changed and leaves it with Enter
constexpr task_flag handed_back{&PWS::repaint_flags, 0x2000000};
constexpr task_flag move_525{&PWS::repaint_flags, 0x4000000};
constexpr task_flag share_report{&PWS::repaint_flags, 0x8000000};  // the next child shares the report_area
// the next clear keeps the search keys, then lowers it
constexpr task_flag keep_keys{&PWS::repaint_flags, 0x40000000};
constexpr task_flag popup_unmirrored{&PWS::repaint_flags, 0x80000000};

constexpr task_flag key_403_seen{&PWS::state_flags, 0x2};
constexpr task_flag key_403_pass{&PWS::state_flags, 0x4};
constexpr task_flag measure_direct{&PWS::state_flags, 0x8};
constexpr task_flag group_repaint{&PWS::state_flags, 0x10};
constexpr task_flag in_group_pass{&PWS::state_flags, 0x40000};
constexpr task_flag column_move{&PWS::state_flags, 0x20};
// one-shot permission to write a database's header
constexpr task_flag header_write{&PWS::state_flags, 0x100};
constexpr task_flag ended{&PWS::state_flags, 0x200};  // the task's screen has ended: nothing is painted
constexpr task_flag enlarging{&PWS::state_flags, 0x400};
constexpr task_flag shrinking{&PWS::state_flags, 0x200000};
constexpr task_flag own_cursor_2{&PWS::state_flags, 0x1000};  // as own_cursor
constexpr task_flag remake_pictures{&PWS::state_flags, 0x8000};
constexpr task_flag keep_place{&PWS::state_flags, 0x10000};
constexpr task_flag painted_once{&PWS::state_flags, 0x20000};
constexpr task_flag off_screen{&PWS::state_flags, 0x180000};  // painting into the back buffer only
constexpr task_flag no_repaint_rect{&PWS::state_flags, 0x400000};
constexpr task_flag bar_unstored{&PWS::state_flags, 0x800000};
// one-shot: the next `screen` call waits until that screen has closed
constexpr task_flag wait_for_next{&PWS::state_flags, 0x1000000};
// names with ".", "\" or "/" paint nothing
constexpr task_flag no_picture_files{&PWS::state_flags, 0x4000000};
constexpr task_flag repaint_wanted{&PWS::state_flags, 0x8000000};
constexpr task_flag defaults_wanted{&PWS::state_flags, 0x10000000};
constexpr task_flag report_sizes{&PWS::state_flags, 0x40000000};  // mask-suppression flag
constexpr task_flag painting_stopped{&PWS::state_flags, 0x80000000};

// an outside caller is served: lists are built, no boxes, no seed-count message
constexpr task_flag directory_mode{&PWS::font_shape_flags, 0x8};
constexpr task_flag directory_reply{&PWS::font_shape_flags, 0x10};
constexpr task_flag both_buffers{&PWS::font_shape_flags, 0x40};
constexpr task_flag new_prompt{&PWS::font_shape_flags, 0x80};
// the terms handler takes the code without its look-up
constexpr task_flag card_terms{&PWS::font_shape_flags, 0x200};
constexpr task_flag vacation_line{&PWS::font_shape_flags, 0x400};  // set by a tax formula
constexpr task_flag in_bands{&PWS::font_shape_flags, 0x2000};  // a void banner is shown in bands
constexpr task_flag frames_drawn{&PWS::font_shape_flags, 0x4000};
constexpr task_flag print_done{&PWS::font_shape_flags, 0x20000};  // a print screen has finished its output
constexpr task_flag screen_shown{&PWS::font_shape_flags, 0x40000};  // the screen or document is displayed
constexpr task_flag being_destroyed{&PWS::font_shape_flags, 0x100000};
constexpr task_flag own_font_shape{&PWS::font_shape_flags, 0x1800000};  // natural proportions
constexpr task_flag scheme_paint{&PWS::font_shape_flags, 0x2000000};
constexpr task_flag natural_width{&PWS::font_shape_flags, 0x4000000};
constexpr task_flag quarter_height{&PWS::font_shape_flags, 0x8000000};

// the task runs hidden under another: screens only load their functions, nobody is asked
constexpr task_flag driven{&PWS::open_flags, 0x1};
constexpr task_flag task_prompt_waits{&PWS::open_flags, 0x40};  // the "Task:" prompt waits for a name
constexpr task_flag back_from_child{&PWS::open_flags, 0x20000};
// the field editor waits for a key: the only moment at which another thread may type
constexpr task_flag waiting_for_keys{&PWS::open_flags, 0x40000000};

// one-shot: rccpy leaves the destination's lock alone
constexpr task_flag copy_unlocked{&PWS::write_flags, 0x2};
constexpr task_flag waits_to_draw{&PWS::write_flags, 0x8};
constexpr task_flag undoing{&PWS::write_flags, 0x20};  // a paycheck is being taken back
constexpr task_flag vanish_patch{&PWS::write_flags, 0x40};
constexpr task_flag vanish_mask{&PWS::write_flags, 0x80};

constexpr task_flag goto_functions{&PWS::load_flags, 0x4};
constexpr task_flag vanishing{&PWS::load_flags, 0x40};
// raised by a handler on every way out, refusals included: whoever called it by name waits for it
constexpr task_flag handler_done{&PWS::load_flags, 0x8};
constexpr task_flag no_stock_choice{&PWS::load_flags, 0x10};  // the stock-entry list ended without a choice
constexpr task_flag keep_description{&PWS::load_flags, 0x20};
constexpr task_flag share_background{&PWS::load_flags, 0x80};  // the child takes over background_work
constexpr task_flag load_only{&PWS::load_flags, 0x400};  // `screen` loads the definition only
// filing leaves the document's address in the task's own handover
constexpr task_flag keep_filed_address{&PWS::load_flags, 0x800};

}
// clang-format on
