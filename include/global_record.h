// What all tasks of a station share: who works with which company, its options, and its tables.
//
//   global_record& global = *get_global_record();
//   const table_entry& names = global.tables[T_NAME][current_pws()->task_database];
//   if (global.company_flags & company_bit::check_stock) ...
//
// The main program fills it and modules read it; they write only what stands under "Between screens". What
// belongs to one screen is in its workspace (pws.h).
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
  disk_file file;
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
  // User, station and day. Passwords are never kept here ---------------------------------------------------

  char user_name[31], station_code[40];
  std::atomic<std::uint16_t> today;  // day number; it changes at midnight
  char time_text[20];                // written every second: read it through time_text() of bookkit.h
  std::uint8_t seed_mode;            // the installed family: 0x80 seed, 0x20 floral
  char base_folder[100], base_subfolder[130];  // joined: where the company's files lie
  char alternative_folder[130], data_drive[100];
  // 0 running; 1 the user wants to end, and each screen gets F9: one whose user says No writes 0; 3 all tasks
  // end, and nobody is asked.
  std::atomic<std::uint16_t> shutdown_state;

  // The company. Its settings are read anew before a screen opens, when any station has changed them
  // ---------

  table_entry tables[TABLE_COUNT][database_slots];                       // by task_database
  std::uint16_t main_database, default_database, first_lookup_database;  // all three are company_slot
  std::uint32_t company_flags, option_flags;                             // company_bit, option_bit
  std::uint64_t default_centre, default_location;                        // records for new documents; 0 none
  std::uint32_t sharpening;                         // not 0: serial numbers count sharpenings
  std::uint16_t tax_regime;                         // 2: value-added tax
  bool plain_typing, quiet_keys, implied_decimals;  // no capitals by themselves; no bell; 125 is 1.25
  char picture_folder[260], pdf_folder[260];        // with their last slash; empty: none is set
  char pdf_reader[260];                             // a program; empty: the desktop's

  // Between screens and modules ----------------------------------------------------------------------------

  // Set right before `screen`: what it is opened for, such as 2 to add a record, 4 to show the one handed
  // over. The new task keeps it in saved_global_handover.
  std::atomic<std::uint64_t> global_handover;
  std::atomic<std::uint16_t> quotation_mode;  // 1: the seed order screen opens for quotations
  char version_tag[10];                       // a module's `version_info` writes "NONE" or its firm here,
  std::uint16_t version_bits;                 // and 1 here; 2 as well when it is a firm's own build
  std::uint64_t run_word;                     // the report designer's: the line of a faulty program
  std::atomic<std::uint16_t> directory_refresh;

  // Each answers for the calling thread, right after its own call.
  std::uint64_t& lookup_status();  // how the last look-up or index search ended (lookup_bit)
  bool& library_lookup();
  char* shared_text();  // 500 bytes: last path opened, table name found, colour name
  void*& file_search();
  std::uint64_t& ttf_slot();  // of the payroll's tax formulas
  std::uint32_t& ttf_result();

  // All that follows is the framework's own. What several threads use is atomic, or has its lock beside it
  // ---

  // Threads and workspaces
  heap* shared_heap;
  std::atomic<std::uint16_t> stop_word;         // not 0: every interpreter ends at its next turn
  std::atomic<std::uint64_t> tick, last_sweep;  // seconds
  PWS* workspace_list;
  PWS *home_pws, *protected_pws, *spare_pws_ref, *font_probe_pws;
  std::uint16_t init_allowed = 1;  // 0: new workspaces get no blocks of the libraries
  std::uint16_t pws_count;
  owner_lock use_count_lock;  // guards workspace_list and who points at whom

  // Tasks, windows and the interpreter
  std::atomic<std::uint32_t> global_flags;  // state_bit
  std::atomic<bool> background_running;
  void* conduit_handle;
  std::atomic<std::uint16_t> pool_total, pool_free_count;
  event pool_events[100];
  std::atomic<std::uint16_t> pool_idle_flags[100];
  window* main_window;
  std::atomic<window*> program_windows[7];
  std::uint32_t base_width, base_height;
  // The functions of the screen GLOBAL, which run on all screens
  char global_modules[90], global_functions[140], global_arguments[220], global_argument_texts[100],
      global_masks[500];
  std::atomic<std::uint16_t> global_idle_pending, global_key_pending;
  std::uint16_t hide_caret_word;
  record_buffer* menu_record;  // field 8 titles, 23 commands
  std::uint16_t no_paint_word;
  std::atomic<PWS*> message_pws;          // its message takes the keys of the main window, null: none
  std::atomic<std::int16_t> hot_request;  // menu_request, for the first task that waits for keys
  std::atomic<std::int16_t> key_seen_state;
  std::uint32_t main_thread_id;
  std::atomic<bool> keypress_off;

  // Drawing
  std::atomic<device_context*> main_window_dc;
  device_context* frame_dcs[8];
  colour palette[tone::count];
  std::uint8_t palette_mode;
  colour_block colour_blocks[look::count];
  colour text_colour[2];  // text and background of plain output
  colour highlight_norm, highlight_alt;
  const char* scheme_request;
  brush *background_brush, *frame_brush;
  bool no_gradient;
  font* terminal_font;
  char default_face[32], second_face[32];
  std::uint16_t default_font_size, second_font_size;
  wallpaper wallpapers[2];
  std::uint16_t ocean_off;

  // Databases and record manager
  database_slot slots[database_slots];
  record_buffer* database_names;  // field 1, occurrence n: path of slot n
  std::uint16_t system_library, old_library;
  char system_library_path[260], old_library_path[260], old_library_text[10];
  std::uint32_t client_number;

  // Printers
  std::uint16_t current_printer;
  std::uint32_t default_printer_id;
  char printer_text[100];
  std::uint16_t preview_keys;
};

global_record* get_global_record();  // always the same, never null

namespace menu_request {
enum : std::int16_t { printers = 1, fonts, home, defaults, preferences, colours };
}
namespace state_bit {
constexpr std::uint32_t menu_running = 1, drill_down = 4, menu_ready = 8, menu_ends = 0x10,
                        trial_screen = 0x800, task_prompt = 0x10000, pictures = 0x40000,
                        keep_pictures = 0x80000, no_idle = 0x1000000, sweep_again = 0x20000000;
}
namespace company_bit {
constexpr std::uint32_t ask_before_refiling = 0x800, line_entry = 0x8000, typed_journal_numbers = 0x1000000,
                        check_period = 0x4000000, shared_check_numbers = 0x8000000, check_stock = 0x10000000;
}
namespace option_bit {
constexpr std::uint32_t own_employees_only = 0x400, serial_service = 0x2000, name_kind_filter = 0x40000,
                        file_outside_period = 0x10000000;
}
namespace lookup_bit {
constexpr std::uint64_t user_changed = 1, box_header = 0x20, one_record = 0x1000, list_shown = 0x2000,
                        other_kind = 0x4000, nothing_chosen = 0x8000, exact_hit = 0x40000000;
}
