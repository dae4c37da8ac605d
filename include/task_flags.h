// The flags of a task. Each constant knows its word, so that nobody can test a bit in the wrong one:
//
//   if (task->has(flag::changed)) ...
//   task->raise(flag::end_screen);
//   flag_scope quiet(task, flag::quiet);       raised until the scope ends, then as it was
//   child->await(flag::ended);                 sleeps until another thread has raised it
//
// "Once" marks those that are lowered by whoever acts on them; the others stay until somebody lowers them.
// Most modules need `jump`, `changed`, `end_screen` and `quiet` only.
#pragma once
#include "pws.h"

// clang-format off
namespace flag {
constexpr bool awaited = true;

// What a function tells the screen; it acts on it when the function has returned ----------------------------

// the cursor goes to curprompt and curline, not on to the next field. Raised with both left alone it refuses
// the text: the cursor stays. The look-ups raise it when they accepted nothing, else they lower it
constexpr task_flag jump{&PWS::task_flags, 0x20};
// with `jump`: the next step down a list is one line less
constexpr task_flag keep_line{&PWS::task_flags, 0x40};
// once: the cursor passes over the prompt that it reaches
constexpr task_flag step_on{&PWS::task_flags, 0x40000};
// the function has put another text under the caret
constexpr task_flag text_replaced{&PWS::task_flags, 0x80000};
constexpr task_flag skip_store{&PWS::paint_flags2, 0x40000};  // once: edit_text isn't stored in the field
constexpr task_flag repeat_entry{&PWS::task_flags, 0x100};  // once: the running function is called again
constexpr task_flag end_pass{&PWS::screen_flags, 0x2000000};  // once: no further function runs for this event
constexpr task_flag skip_entry_pass{&PWS::screen_flags, 0x80000};  // once: the `entry` functions don't run
// once: the field's own functions don't run
constexpr task_flag skip_prompt_pass{&PWS::screen_flags, 0x100000};
// once: the `entry` functions run though the cursor stays
constexpr task_flag enter_again{&PWS::event_flags, 0x4};
// a stored document is on the screen: the `asked` functions run, once
constexpr task_flag loaded{&PWS::paint_flags, 0x2};
// once: the whole screen is painted before the next move
constexpr task_flag repaint_all{&PWS::task_flags, 0x1};
// the screen has been painted: its start doesn't do it again
constexpr task_flag painted{&PWS::screen_flags, 0x8000};
constexpr task_flag no_first_paint{&PWS::task_flags, 0x8000};  // the start paints nothing
constexpr task_flag open_list{&PWS::paint_flags2, 0x4000000};  // once: the field's drop-down list opens
constexpr task_flag no_auto_list{&PWS::misc_flags, 0x80000};  // once: it doesn't open by itself
// the screen ends, as by popscreen; its `end` functions run
constexpr task_flag end_screen{&PWS::task_flags, 0x10};
constexpr task_flag no_task_key{&PWS::screen_flags, 0x40000};  // Shift+F1 opens no "Task:" prompt
// Alt+arrows and page keys count as leaving the field, changed or not
constexpr task_flag grid_keys{&PWS::screen_flags, 0x2};
constexpr task_flag idle_held{&PWS::screen_flags, 0x4000000};  // no `idle` functions run
constexpr task_flag no_functions{&PWS::paint_flags, 0x40000000};  // no functions run at all
// pmtlbl gives 1 and no message for a missing label; find_label is plainer
constexpr task_flag quiet_labels{&PWS::misc_flags, 0x40000000};

// What a function is told -----------------------------------------------------------------------------------

// the user has changed the field's text. Many functions act only then: whoever calls one himself raises it
// first, and who loads a document lowers it
constexpr task_flag changed{&PWS::task_flags, 0x80000000};
// a pick list or drill-down filled the field: the next turn raises `changed`
constexpr task_flag picked{&PWS::paint_flags, 0x1};
// raised on an opener by the screen that wrote its record into the waiting field: it counts as changed and is
// left with Enter
constexpr task_flag handed_back{&PWS::repaint_flags, 0x2000000};
// once: a drill-down filled edit_text, the field's functions run again
constexpr task_flag text_filled{&PWS::event_flags, 0x400};
// the station ends: look-ups ask nothing. `quit` lowers it around its question, and for good when the answer
// is No
constexpr task_flag system_closing{&PWS::paint_flags, 0x10000000};
// the user sees no balances, net pay and the like; `guarded` fields can't be entered. Raised at the sign-on
// for those without that right; screens inherit it
constexpr task_flag hide_amounts{&PWS::paint_flags2, 0x10000};
constexpr task_flag is_popup{&PWS::repaint_flags, 0x2};  // the screen is a popup

// Raised before `screen`, on the opener ---------------------------------------------------------------------

constexpr task_flag wait_for_next{&PWS::state_flags, 0x1000000};  // once: as opened::waits
constexpr task_flag quiet_open{&PWS::paint_flags, 0x4000000};  // no message when there is no such screen
// once: the next screen takes this one's place in the same task, and both end with it
constexpr task_flag run_in_place{&PWS::bar_flags, 0x200000};
// once: the screen named in request_text follows. Raised by a screen's own function: when that screen has
// ended
constexpr task_flag reopen{&PWS::screen_flags, 0x4};
// once: afterwards the task works in the company's database again
constexpr task_flag to_main_database{&PWS::task_flags, 0x1000};
// the definition and its prompts come into the calling task, which is `driven` from then on; nothing runs
constexpr task_flag load_only{&PWS::load_flags, 0x400};
// the screen runs unseen: no window, no boxes, no warnings. Screens opened from it are so too. On a task that
// the user sees it holds for the next opening only
constexpr task_flag driven{&PWS::open_flags, 0x1};
constexpr task_flag share_report{&PWS::repaint_flags, 0x8000000};  // once: as opened::same_report
// screens opened from here take over background_work
constexpr task_flag share_background{&PWS::load_flags, 0x80};
// `screen` doesn't return before another thread has lowered it
constexpr task_flag opener_waits{&PWS::bar_flags, 0x400, awaited};

// Between a task and one that works it. Raising and lowering these wakes whoever awaits them ----------------

// the only time at which another thread may type or touch its fields
constexpr task_flag waiting_for_keys{&PWS::open_flags, 0x40000000, awaited};
// its "Task:" prompt waits for a name
constexpr task_flag task_prompt_waits{&PWS::open_flags, 0x40, awaited};
// a question of the task waits for its answer
constexpr task_flag question_waits{&PWS::repaint_flags, 0x400000, awaited};
// a print screen has finished its output
constexpr task_flag print_done{&PWS::font_shape_flags, 0x20000, awaited};
// ends the screen from outside, without its `end` functions; long runs stop
constexpr task_flag closed{&PWS::paint_flags, 0x4000, awaited};
// the screen has ended; what it left can be read while it is its opener's last child
constexpr task_flag ended{&PWS::state_flags, 0x200, awaited};
// no function runs, and the task doesn't end, until it is lowered
constexpr task_flag hold{&PWS::repaint_flags, 0x80000, awaited};
// the task doesn't end until it is lowered
constexpr task_flag end_waits{&PWS::repaint_flags, 0x80, awaited};
// a program types: no credit warnings, no questions, no notices
constexpr task_flag no_warnings{&PWS::event_flags, 0x800000};

// For look-ups and stock (get/get.h) ------------------------------------------------------------------------

// libraries show no messages, tests of rights refuse silently
constexpr task_flag quiet{&PWS::task_flags, 0x20000000};
constexpr task_flag no_add_question{&PWS::screen_flags, 0x20};  // no offer to add a missing record
constexpr task_flag dormant_ok{&PWS::screen_flags, 0x40};  // dormant records are accepted
// keys that move the cursor don't call a look-up off
constexpr task_flag search_on_keys{&PWS::paint_flags2, 0x4000};
constexpr task_flag box_items{&PWS::screen_flags, 0x200};  // the item list shows box items only
constexpr task_flag case_items{&PWS::screen_flags, 0x400000};  // case items only
// categories that match the pattern in request_text only
constexpr task_flag by_category{&PWS::paint_flags2, 0x20};
// what a look-up of serials, lots and locations lists
constexpr task_flag serials_only{&PWS::look_flags, 0x400};
constexpr task_flag lots_only{&PWS::look_flags, 0x800};
constexpr task_flag locations_only{&PWS::look_flags, 0x1000};
// the list of stock entries ended without a choice
constexpr task_flag no_stock_choice{&PWS::load_flags, 0x10};
// an outside caller is served: lists are built, no boxes shown
constexpr task_flag directory_mode{&PWS::font_shape_flags, 0x8};
// invmod moves nothing and gives the unit cost of that movement
constexpr task_flag cost_inquiry{&PWS::screen_flags, 0x8};
// invmod starts from the standard cost and gives back the caller's own
constexpr task_flag keep_caller_cost{&PWS::screen_flags, 0x80000000};
// invmod values a removal at the first stock entry
constexpr task_flag first_entry_cost{&PWS::bar_flags, 0x40000};

// For records (record/record.h) -----------------------------------------------------------------------------

// once: the next rcwrt leaves a new record locked. rcalc raises it
constexpr task_flag keep_locked{&PWS::task_flags, 0x100000};
// once: the next record read or made gets a field-position cache
constexpr task_flag want_cache{&PWS::task_flags, 0x2000000};
// once: ixbest gives the first element of the index
constexpr task_flag first_element{&PWS::misc_flags, 0x8};
constexpr task_flag last_element{&PWS::misc_flags, 0x10};  // once: the last
constexpr task_flag no_stored_copy{&PWS::event_flags, 0x40000};  // locked reads make no stored copy
constexpr task_flag copy_unlocked{&PWS::write_flags, 0x2};  // once: rccpy leaves the destination's lock alone
constexpr task_flag library_write{&PWS::paint_flags, 0x10};  // once: a system library may be written
constexpr task_flag library_write_on{&PWS::event_flags, 0x1000000};  // the same until it is lowered
constexpr task_flag header_write{&PWS::state_flags, 0x100};  // once: a database's header may be written
constexpr task_flag lock_test_only{&PWS::look_flags, 0x8000000};  // rcdlok and locking reads don't wait
constexpr task_flag lock_test_failed{&PWS::look_flags, 0x10000000};  // the last of them found the lock held
// locking a document that another screen of the station is editing leaves that screen its lock
constexpr task_flag same_record_ok{&PWS::font_shape_flags, 0x800};

// Notes that modules leave for themselves and each other ----------------------------------------------------

// the user holds may::special for the screen's function; raised by `ini`, not inherited
constexpr task_flag special_right{&PWS::look_flags, 0x4};
// the document on the screen is in a foreign currency
constexpr task_flag foreign_currency{&PWS::event_flags, 0x400000};
// a module's question is open: a resize leaves its box standing
constexpr task_flag asking{&PWS::bar_flags, 0x40000000};
// the next `clear` keeps the search keys, and lowers it
constexpr task_flag keep_keys{&PWS::repaint_flags, 0x40000000};
// the terms handler takes the code without its look-up
constexpr task_flag card_terms{&PWS::font_shape_flags, 0x200};
// the line's description stays when its item changes
constexpr task_flag keep_description{&PWS::load_flags, 0x20};
// text stands on a picture: no background is filled
constexpr task_flag over_picture{&PWS::paint_flags, 0x2000};
// names with ".", "\" or "/" paint nothing
constexpr task_flag no_picture_files{&PWS::state_flags, 0x4000000};

// The framework's own, by their words: modules leave them alone ---------------------------------------------

// the move stopped on a list line, not on a new prompt
constexpr task_flag on_list_line{&PWS::task_flags, 0x80};
constexpr task_flag page_keys{&PWS::task_flags, 0x400000};  // page-key mode

constexpr task_flag task_prompt{&PWS::screen_flags, 0x12010};  // the "Task:" prompt is being typed
constexpr task_flag refresh_pass{&PWS::screen_flags, 0x800};  // entries of key 375 run
constexpr task_flag no_restart{&PWS::screen_flags, 0x10000000};
// a lock-wait message or the mouse's help box is on the screen
constexpr task_flag box_up{&PWS::screen_flags, 0x20000000};

constexpr task_flag mouse_paint{&PWS::paint_flags, 0x180};
constexpr task_flag plain_boxes{&PWS::paint_flags, 0x200};  // no frames around current boxes
constexpr task_flag lines_only{&PWS::paint_flags, 0x400};
constexpr task_flag window_made{&PWS::paint_flags, 0x40000, awaited};  // set by the main program
constexpr task_flag no_outline{&PWS::paint_flags, 0x100000};
constexpr task_flag no_hot_frames{&PWS::paint_flags, 0x200000};
constexpr task_flag buttons_only{&PWS::paint_flags, 0x800000};
constexpr task_flag report_view{&PWS::paint_flags, 0x400000};  // the screen shows a report
constexpr task_flag measuring{&PWS::paint_flags, 0x1000000};  // nothing is painted, pictures are not made
constexpr task_flag link_hover{&PWS::paint_flags, 0x2000000};
// the prompt table must be rebuilt before the next paint
constexpr task_flag prompts_stale{&PWS::paint_flags, 0x8000000};
constexpr task_flag refresh_event{&PWS::paint_flags, 0x20000000};  // once: the next event is 39

constexpr task_flag keep_prompts{&PWS::paint_flags2, 0x8};  // release_prompt_tools leaves the prompt table
constexpr task_flag reload_faces{&PWS::paint_flags2, 0x100};
// a cancel button stands beside the list or report
constexpr task_flag cancel_button{&PWS::paint_flags2, 0x800};
constexpr task_flag metric_hold{&PWS::paint_flags2, 0x8000};
constexpr task_flag bar_paint{&PWS::paint_flags2, 0x80000};
constexpr task_flag no_arrows{&PWS::paint_flags2, 0x100000};
constexpr task_flag button_only{&PWS::paint_flags2, 0x1000000};
constexpr task_flag enlarge_current{&PWS::paint_flags2, 0x400000};
constexpr task_flag lbx_pressed{&PWS::paint_flags2, 0x800000};
constexpr task_flag no_hot_look{&PWS::paint_flags2, 0x2000000};
constexpr task_flag keep_edit{&PWS::paint_flags2, 0x8000000};
constexpr task_flag reload_edit{&PWS::paint_flags2, 0x10000000};
constexpr task_flag report_rendering{&PWS::paint_flags2, 0x20000000};  // report output is drawing

constexpr task_flag background_look{&PWS::look_flags, 0x10};
constexpr task_flag veneer_look{&PWS::look_flags, 0x20};
constexpr task_flag lit_bitmap{&PWS::look_flags, 0x40};
constexpr task_flag page_layout{&PWS::look_flags, 0x100};
constexpr task_flag printer_metrics{&PWS::look_flags, 0x200};
constexpr task_flag report_units{&PWS::look_flags, 0x8000};  // positions in inches or millimetres
constexpr task_flag hot_look{&PWS::look_flags, 0x20000};
constexpr task_flag device_pixels{&PWS::look_flags, 0x200000};  // picture sizes are device pixels
constexpr task_flag second_pass{&PWS::look_flags, 0x1000000};  // it is being drawn again

constexpr task_flag naming_table{&PWS::misc_flags, 0x2};  // a table's name is being looked up
// an existing record is written to fresh space and its keys only added
constexpr task_flag rebuild{&PWS::misc_flags, 0x400};
constexpr task_flag fast_write{&PWS::misc_flags, 0x8000};
constexpr task_flag hot_test{&PWS::misc_flags, 0x800};
constexpr task_flag own_cursor{&PWS::misc_flags, 0x1000};
constexpr task_flag no_mouse_help{&PWS::misc_flags, 0x20000};  // help-off flag
constexpr task_flag idle_on_first{&PWS::misc_flags, 0x100000};
constexpr task_flag no_select_paint{&PWS::misc_flags, 0x200000};
constexpr task_flag close_box_on_move{&PWS::misc_flags, 0x800000};
constexpr task_flag fixed_pitch_all{&PWS::misc_flags, 0x10000000};

constexpr task_flag keep_y{&PWS::event_flags, 0x40};
constexpr task_flag centre_pictures{&PWS::event_flags, 0x80000};
constexpr task_flag full_size{&PWS::event_flags, 0x200000};
constexpr task_flag hot_text_found{&PWS::event_flags, 0x2000000};  // hot_text_flag
constexpr task_flag entry_mode{&PWS::event_flags, 0x8000000};
constexpr task_flag patch_look{&PWS::event_flags, 0x40000000};
constexpr task_flag scripted_jump{&PWS::event_flags, 0x80000000};  // a scripted key named the place

constexpr task_flag painting{&PWS::bar_flags, 0x2};
constexpr task_flag in_paint_loop{&PWS::bar_flags, 0x100};
constexpr task_flag one_prompt{&PWS::bar_flags, 0x4};  // get_keyin runs
constexpr task_flag discard_page{&PWS::bar_flags, 0x10000};
constexpr task_flag reuse_buffer{&PWS::bar_flags, 0x80000};  // once: the next read reuses the kept buffer
constexpr task_flag background_first{&PWS::bar_flags, 0x400000};
constexpr task_flag parent_scale{&PWS::bar_flags, 0x2000000};

constexpr task_flag keep_thumb{&PWS::repaint_flags, 0x100};  // once for set_thumb_position
constexpr task_flag no_bar_data{&PWS::repaint_flags, 0x200};
constexpr task_flag resizing{&PWS::repaint_flags, 0x400};
// the main menu loop runs, or the screen is still starting
constexpr task_flag menu_or_start{&PWS::repaint_flags, 0x1000};
constexpr task_flag no_link_repaint{&PWS::repaint_flags, 0x10000};
constexpr task_flag move_525{&PWS::repaint_flags, 0x4000000};

constexpr task_flag key_403_pass{&PWS::state_flags, 0x4};
constexpr task_flag measure_direct{&PWS::state_flags, 0x8};
constexpr task_flag group_repaint{&PWS::state_flags, 0x10};
constexpr task_flag column_move{&PWS::state_flags, 0x20};
constexpr task_flag enlarging{&PWS::state_flags, 0x400};
constexpr task_flag own_cursor_2{&PWS::state_flags, 0x1000};  // as own_cursor
constexpr task_flag keep_place{&PWS::state_flags, 0x10000};
constexpr task_flag painted_once{&PWS::state_flags, 0x20000};
constexpr task_flag off_screen{&PWS::state_flags, 0x180000};  // painting into the back buffer only
constexpr task_flag no_repaint_rect{&PWS::state_flags, 0x400000};
constexpr task_flag bar_unstored{&PWS::state_flags, 0x800000};
constexpr task_flag defaults_wanted{&PWS::state_flags, 0x10000000};
constexpr task_flag report_sizes{&PWS::state_flags, 0x40000000};  // mask-suppression flag
constexpr task_flag painting_stopped{&PWS::state_flags, 0x80000000};

constexpr task_flag directory_reply{&PWS::font_shape_flags, 0x10};
constexpr task_flag being_destroyed{&PWS::font_shape_flags, 0x100000};
constexpr task_flag own_font_shape{&PWS::font_shape_flags, 0x1800000};  // natural proportions
constexpr task_flag natural_width{&PWS::font_shape_flags, 0x4000000};
constexpr task_flag quarter_height{&PWS::font_shape_flags, 0x8000000};

constexpr task_flag back_from_child{&PWS::open_flags, 0x20000};

constexpr task_flag vanish_patch{&PWS::write_flags, 0x40};
constexpr task_flag vanish_mask{&PWS::write_flags, 0x80};

constexpr task_flag goto_functions{&PWS::load_flags, 0x4};
constexpr task_flag vanishing{&PWS::load_flags, 0x40};
}
// clang-format on
