// What all tasks of a station share. One record for the process, zeroed before the first library is loaded;
// the main program fills it. Members that several threads use at once are atomic or guarded by the lock named
// beside them; members marked "thread" answer for the calling thread only.
#pragma once
#include "colours.h"
#include "mem_block.h"
#include "platform/files.h"
#include "platform/locks.h"
#include "platform/threads.h"
#include "trace_frame.h"

struct PWS;
struct heap;
struct window;
struct device_context;
struct brush;
struct font;
struct picture;

// Libraries and the main program, for `instances`.
enum library_number {
  LIB_MAIN,
  LIB_RECORD,
  LIB_SCREEN,
  LIB_KEYIN,
  LIB_GET,
  LIB_PRINTERS,
  LIB_RPTOUT,
  LIB_NV,
  LIB_BLNV,
  LIB_KO,
  LIB_QUOTE,
  LIB_BQ,
  LIB_VB,
  LIB_JN,
  LIB_FSTMT1,
  LIB_PY,
  LIB_PYBATCH,
  LIB_WG,
  LIB_JOB,
  LIB_FORMWRIGHT,
  LIB_GRNV,
  LIB_GRSTK,
  LIB_GRKO,
  LIB_GRVB,
  LIB_GRCOND,
  LIB_GRMIX,
  LIB_QXM_HOOKS,
  LIB_COUNT
};

// Tables whose numbers and index handles are kept for each open database. A seed installation has its own
// definitions under the same names: modules go by the enumerator.
enum table_slot {
  T_NAME,
  T_CUSTOMER,
  T_VENDOR,
  T_EMPLOYEE,
  T_USER,
  T_GL,
  T_JOB,
  T_ITEM,
  T_AUX,
  T_LOT,
  T_ORDER,
  T_SEED_ORDER,
  T_INVOICE,
  T_SEED_INVOICE,
  T_BQ,
  T_VB,
  T_TJ,
  T_JN,
  T_CD,
  T_CR,
  T_PY,
  T_TICKET,
  T_WAGE,
  T_PROCESS,
  T_CONTRACT,
  T_SALES_CONTRACT,
  T_CODE,
  T_AUDIT,
  T_XREF,
  T_MEMORIZE,
  T_SCHEDULE,
  T_REP_VARS,
  T_AGRONOTE,
  TABLE_COUNT
};

struct table_entry {
  std::uint16_t number;  // 0: the database has no such table
  mem_block* index[13];  // by index number; null: no such index
};

// Databases are open in slots: 1 the company, 2 to 22 others, 23 temporary indexes, 24 and 25 system
// libraries.
constexpr int company_slot = 1, temporary_slot = 23, library_slot = 24, old_library_slot = 25,
              database_slots = 26;

struct database_slot {
  disk_file file, cache_file;
  std::uint64_t position;
  std::uint32_t name_hash;
  std::uint16_t writable;
  std::uint16_t number;  // 0: closed
  std::uint64_t high_water;
  mem_block* dd_index[3];  // 1 by name, 2 by number
};

struct wallpaper {
  disk_file file;
  std::uint32_t length;
  picture* bitmap;
  std::uint16_t width, height;
  std::uint8_t bits, palette_value;
};

struct global_record {
  // Threads and workspaces
  heap* shared_heap;
  std::atomic<std::uint16_t> shutdown_state;    // 0 running, 1 asked to end, 3 task threads end
  std::atomic<std::uint16_t> stop_word;         // not 0: every interpreter ends at its next turn
  std::atomic<std::uint64_t> tick, last_sweep;  // seconds
  PWS* workspace_list;
  PWS *home_pws, *protected_pws, *spare_pws_ref, *font_probe_pws;
  std::uint16_t init_allowed = 1;  // 0: new workspaces get no blocks of the libraries
  std::uint16_t pws_count;
  owner_lock use_count_lock;  // guards workspace_list and who points at whom
  void* instances[LIB_COUNT];

  // Tasks, windows and the interpreter
  std::atomic<std::uint16_t> pool_total, pool_free_count;
  event pool_events[100];
  std::atomic<std::uint16_t> pool_idle_flags[100];
  window *main_window, *command_window, *side_window;
  std::atomic<window*> program_windows[7];
  std::uint32_t base_width, base_height, popup_window_style;
  std::uint32_t task_stamp[2];
  std::uint16_t open_reset_word, task_start_word, display_word, cycle_word;
  std::uint32_t task_end_word;
  char version_tag[10];
  std::uint16_t version_bits;
  char global_modules[90], global_functions[140], global_arguments[220], global_argument_texts[100],
      global_masks[500];
  std::uint16_t run_screen_number, run_screen_flag;
  std::atomic<std::uint16_t> global_idle_pending, global_key_pending;
  std::uint16_t hide_caret_word, repeat_words[2], hook_word, last_entry_changed, last_entry_word, mouse_state;
  std::uint32_t current_cursor;
  std::atomic<std::uint16_t> window_busy;
  std::uint16_t column_width;
  char caption_text[61];
  record_buffer* menu_record;  // field 8 titles, 23 commands
  std::uint16_t no_paint_word;
  std::atomic<PWS*> message_pws;  // its message takes the keys of the main window, null: none
  std::atomic<std::int16_t> hot_request, key_seen_state;
  std::uint32_t main_thread_id;
  std::atomic<PWS*> caret_request_pws;
  std::atomic<std::int16_t> caret_request_show, caret_request_pending, caret_shown;
  owner_lock clipboard_lock, paint_lock;
  bool plain_typing, quiet_keys, implied_decimals;
  std::atomic<bool> keypress_off, no_markup;

  // Drawing
  std::atomic<device_context*> main_window_dc;
  device_context* main_buffer_dc;  // shared by tasks for a moment, under dc_lock and paint_lock
  device_context* frame_dcs[8];
  colour palette[tone::count];
  std::uint8_t palette_mode;
  colour_block colour_blocks[look::count];
  colour text_colour[2], second_text_colour[2];  // text and background of plain output
  colour highlight_norm, highlight_alt;
  const char* scheme_request;
  brush *centre_brush, *border_brush, *background_brush, *frame_brush;
  bool no_gradient;
  font* terminal_font;
  char default_face[32], second_face[32];
  std::uint16_t default_font_size, second_font_size;
  wallpaper wallpapers[2];
  std::uint8_t wallpaper_palette_set, wallpaper_painted;
  std::uint16_t ocean_off, os_version[2];

  // Databases and record manager
  database_slot slots[database_slots];
  record_buffer* database_names;  // field 1, occurrence n: path of slot n
  std::uint16_t main_database, default_database, first_lookup_database;
  std::uint16_t system_library, old_library;
  char system_library_path[260], old_library_path[260], old_library_text[10];
  std::uint16_t library_editing, retry_off;
  std::uint32_t client_number;
  std::uint16_t block_cache;
  table_entry tables[TABLE_COUNT][database_slots];

  // Values that pass between screens and modules
  std::atomic<std::uint64_t> global_handover;  // what the screen opened next is opened for
  std::atomic<std::uint64_t> last_filed, lot_popup_item;
  std::atomic<std::uint16_t> quotation_mode, contract_request;
  std::uint16_t print_words[2];
  char label_code[10], build_reference[20];
  std::uint16_t report_words[2];
  std::uint64_t run_word;
  std::atomic<std::uint16_t> directory_refresh;
  void* conduit_handle;

  // User, station and company. Passwords are never kept here.
  std::atomic<std::uint16_t> today;  // day number
  char time_text[20];
  char user_name[31], station_code[40];
  std::uint8_t seed_mode;  // 0x80: the seed family is installed
  double sales_tax_rate;   // 0: not read yet
  std::uint64_t default_centre, default_location;
  std::uint32_t sharpening;
  std::uint16_t tax_regime, quantity_display;
  char base_folder[100], base_subfolder[130], alternative_folder[130], data_drive[100];
  char picture_folder[260], pdf_folder[260], pdf_reader[260];

  // Printers
  record_buffer* printer_table;
  std::uint16_t current_printer, printer_count;
  std::uint32_t default_printer_id;
  bool printers_sorted;
  std::atomic<std::uint16_t> printer_table_ready, printer_rebuild_request;
  event printer_rebuild_event;
  char printer_text[100];
  std::uint16_t printer_record_at_start, preview_keys, release_parent_dc;

  std::atomic<std::uint32_t> global_flags;  // state_bit
  std::atomic<bool> background_running;
  std::uint32_t company_flags, option_flags;  // company_bit, option_bit

  // Thread: each answers for the calling thread, right after its own call.
  std::uint64_t& lookup_status();  // how the last look-up or index search ended (lookup_bit)
  bool& library_lookup();
  char* shared_text();  // 500 bytes: last path opened, table name found, colour name
  void*& file_search();
  std::uint64_t& ttf_slot();
  std::uint32_t& ttf_result();
};

global_record* get_global_record();

namespace state_bit {
constexpr std::uint32_t menu_running = 1, drill_down = 4, menu_ready = 8, menu_ends = 0x10,
                        trial_screen = 0x800, task_prompt = 0x10000, pictures = 0x40000,
                        keep_pictures = 0x80000, no_idle = 0x1000000, sweep_again = 0x20000000;
}
namespace company_bit {
constexpr std::uint32_t ask_before_refiling = 0x800, line_entry = 0x8000, check_period = 0x4000000,
                        shared_check_numbers = 0x8000000, check_stock = 0x10000000;
}
namespace option_bit {
constexpr std::uint32_t own_employees_only = 0x400, serial_service = 0x2000, name_kind_filter = 0x40000,
                        file_outside_period = 0x10000000;
}
namespace lookup_bit {
constexpr std::uint64_t user_changed = 1, box_header = 0x20, one_record = 0x1000, list_shown = 0x2000,
                        other_kind = 0x4000, nothing_chosen = 0x8000, exact_hit = 0x40000000;
}
