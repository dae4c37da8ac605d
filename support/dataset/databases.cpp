// Which database a task works on, and which ones are open for its sake.
#include <utility>
#include "alerts/alerts.h"
#include "bookkit/company.h"
#include "dataset.h"
#include "global_record.h"
#include "record/record.h"
#include "slotio/slotio.h"
#include "task_blocks.h"
#include "textops/textops.h"

struct dataset_block {
  std::uint16_t own_database;  // from before the first switch to another company, 0 none
  std::uint32_t opened;        // bit n: the task uses slot n, opened on request ...
  std::uint32_t switched_to;   // ... or by a switch. Children go on using what their parents did.
};

static global_record& global = *get_global_record();
static std::atomic<std::uint32_t> opened_here{0};  // slots that nobody else keeps open

void ini_G_dataset() { make_task_block<&PWS::dataset_block>(); }
[[maybe_unused]] static const bool entered = enter_task_block<&PWS::dataset_block>(
    task_block_order::dataset, ini_G_dataset,
    {.disown = [](void* copy) { static_cast<dataset_block*>(copy)->own_database = 0; },
     .release = [](void*) { end_task_databases(); }});

static dataset_block& block() {
  ini_G_dataset();
  return *current_pws()->dataset_block;
}

static bool is_database(int slot) { return slot > 0 && slot < database_slots && global.slots[slot].number; }

int current_database() {
  const PWS* task = own_trace.task;
  return task && task->task_database ? task->task_database : global.default_database;
}

// A thread without a workspace sets what tasks begin with.
int select_database(int database) {
  if (!is_database(database)) return 0;
  const int before = current_database();
  if (PWS* task = own_trace.task)
    task->task_database = static_cast<std::uint16_t>(database);
  else
    global.default_database = static_cast<std::uint16_t>(database);
  return before;
}

static std::string path_of(int slot) {
  char path[260];
  return text_copy_max(path, occ_text(global.database_names, 1, slot), sizeof path - 1);
}

const char* database_name(int database) {
  static owner_lock lock;
  static char names[database_slots][100];
  if (!is_database(database)) return "";
  std::string name = path_of(database);
  name.erase(0, name.find_last_of("\\/:") + 1);
  name.resize(std::min({name.size(), name.rfind('.'), sizeof names[0] - 1}));
  lock_scope hold(lock);
  if (name != names[database]) text_copy_max(names[database], name.c_str(), sizeof names[0] - 1);
  return names[database];
}

// Names are completed as the record manager does.
int find_database(const char* path) {
  std::string wanted = path;
  if (wanted.find_first_of("\\/") == std::string::npos) wanted = global.base_subfolder + wanted;
  if (!wanted.starts_with('/') && !wanted.starts_with('\\') && wanted.find(':') != 1)
    wanted = global.base_folder + wanted;
  wanted = host_path(wanted.c_str());
  for (int slot = 1; slot < database_slots; ++slot)
    if (is_database(slot) && host_path(path_of(slot).c_str()) == wanted) return slot;
  return 0;
}

// Opening and closing --------------------------------------------------------------------------------------

// Held while it is decided who uses an open file, never while one is opened: that may ask the user.
static owner_lock users_lock;

static int use_database(const char* path, std::uint32_t dataset_block::*uses) {
  dataset_block& mine = block();
  const auto use_open_one = [&](int fresh) {
    lock_scope hold(users_lock);
    int slot = find_database(path);
    if (fresh && slot && slot != fresh) kelclose(fresh);  // another task was quicker
    if (fresh && (!slot || slot == fresh)) opened_here |= 1u << (slot = fresh);
    if (slot) mine.*uses |= 1u << slot;
    return slot;
  };
  int slot = use_open_one(0);
  if (!slot) {
    const int fresh = kelopen(path);
    if (!fresh) return 0;
    slot = use_open_one(fresh);
  }
  select_database(slot);
  return slot;
}

// Closes those that no other task uses either.
static void end_use(std::uint32_t& uses, std::uint32_t slots) {
  if (!(uses & slots)) return;
  lock_scope hold(users_lock);
  std::uint32_t closing = uses & slots & opened_here;
  uses &= ~slots;
  {
    lock_scope still(global.use_count_lock);
    for (const PWS* task = global.workspace_list; task; task = task->next_pws)
      if (const dataset_block* b = task->dataset_block) closing &= ~(b->opened | b->switched_to);
  }
  opened_here &= ~closing;
  for (int slot = company_slot + 1; slot < temporary_slot; ++slot)
    if (closing >> slot & 1) kelclose(slot);
}

int open_database(const char* path) { return use_database(path, &dataset_block::opened); }
void close_database(int database) {
  if (database > 0 && database < database_slots) end_use(block().opened, 1u << database);
}

int switch_company(const char* name, const char* folder) {
  const int before = current_database();
  std::string path = name;
  if (folder && *folder && path.find_first_of("\\/:") == std::string::npos) {
    const char end = folder[std::strlen(folder) - 1];
    path = folder + std::string(end == '\\' || end == '/' || end == ':' ? "" : "\\") + name;
  }
  const int slot = use_database(path.c_str(), &dataset_block::switched_to);
  if (!slot) return before;
  if (is_of_other_family(slot)) {
    show_alert(alert::plain, is_seed_company(slot) ? "That is the company of a seed firm. This one isn't."
                                                   : "This is the company of a seed firm. That one isn't.");
    end_use(block().switched_to, 1u << slot);
    select_database(before);
    return before;
  }
  if (!block().own_database) block().own_database = static_cast<std::uint16_t>(before);
  return slot;
}

void restore_company() {
  dataset_block& mine = block();
  if (const int own = std::exchange(mine.own_database, 0)) select_database(own);
  end_use(mine.switched_to, ~0u);
}

void end_task_databases() {
  print_end_hook();  // a function that failed may have left its list open
  restore_company();
  end_use(block().opened, ~0u);
}
