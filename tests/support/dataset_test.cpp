#include "dataset/dataset.h"
#include <gtest/gtest.h>
#include "corekit/corekit.h"
#include "global_record.h"
#include "record/record.h"
#include "screen/workspace.h"
#include "slotio/slotio.h"

static global_record& global = *get_global_record();
static std::vector<int> closed;

// Files that need no record manager.
int kelopen(const char* path) {
  if (!std::strstr(path, ".DB")) return 0;
  int slot = 1;
  while (global.slots[slot].number) ++slot;
  global.slots[slot].number = static_cast<std::uint16_t>(slot);
  occ_put_text(global.database_names, 1, slot, path);
  return slot;
}

bool kelclose(int slot) {
  global.slots[slot].number = 0;
  closed.push_back(slot);
  return true;
}
std::string host_path(const char* name) { return name; }

struct databases : testing::Test {
  void SetUp() override {
    global.database_names = mem_alloc(2000);
    global.database_names->record = global.database_names->data;
    *head_of(global.database_names) = {25, 0, 4096, 0, 0, 24};
    for (const char* path : {"/data/COMPANY.DB", "/data/other/ARCHIVE.DB"}) kelopen(path);
    global.default_database = 1;
    closed.clear();
  }
  void TearDown() override {
    end_task_databases();
    for (auto& slot : global.slots) slot.number = 0;
    current_pws()->task_database = 0;
    mem_free(global.database_names);
  }
};

TEST_F(databases, each_task_has_its_current_one) {
  EXPECT_EQ(current_database(), 1);
  EXPECT_EQ(select_database(2), 1);
  EXPECT_EQ(select_database(7), 0);  // closed
  EXPECT_EQ(current_database(), 2);
  EXPECT_STREQ(database_name(2), "ARCHIVE");
  EXPECT_STREQ(database_name(7), "");
  PWS* const own = current_pws();
  CreatePWS(nullptr);
  EXPECT_EQ(current_database(), 1);
  PutPWS(own);
  EXPECT_EQ(current_database(), 2);
}

TEST_F(databases, two_switches_and_one_way_back) {
  EXPECT_EQ(switch_company("NORTH.DB", "/data/north"), 3);
  EXPECT_EQ(switch_company("/data/south/SOUTH.DB", ""), 4);
  EXPECT_EQ(switch_company("missing", ""), 4);
  EXPECT_EQ(current_database(), 4);
  restore_company();
  EXPECT_EQ(current_database(), 1);
  EXPECT_EQ(closed, (std::vector{3, 4}));
  restore_company();
  EXPECT_EQ(current_database(), 1);
}

TEST_F(databases, names_without_a_folder_lie_in_the_companys) {
  std::strcpy(global.base_folder, "/data/");
  std::strcpy(global.base_subfolder, "other/");
  for (const char* name : {"ARCHIVE.DB", "other/ARCHIVE.DB", "/data/other/ARCHIVE.DB"})
    EXPECT_EQ(find_database(name), 2) << name;
  EXPECT_EQ(find_database("COMPANY.DB"), 0);
}

TEST_F(databases, close_when_the_last_task_has_ended_its_use) {
  PWS* const own = current_pws();
  EXPECT_EQ(open_database("/data/NEW.DB"), 3);
  EXPECT_EQ(open_database("/data/NEW.DB"), 3);
  EXPECT_EQ(open_database("/data/other/ARCHIVE.DB"), 2);  // open before, and not ours to close
  select_database(3);

  PWS* const child = CreatePWS(own);
  EXPECT_EQ(current_database(), 3);
  PutPWS(own);
  end_task_databases();
  EXPECT_TRUE(closed.empty());
  EXPECT_EQ(DestroyPWS(child), 1);
  EXPECT_EQ(closed, std::vector{3});
}
