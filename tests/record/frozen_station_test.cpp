// A clerk files an invoice while another station stands still in the middle of a change.
#include "alerts/alerts.h"
#include "record/locks.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "screen/workspace.h"
#include "station/task_windows.h"
#include "tests/fixtures/in_station.h"

namespace {
struct frozen_station : in_station {
  static void SetUpTestSuite() {
    begin_on("--sample-company ");
    ASSERT_TRUE(create_administrator("ANNA", "secret"));
    ASSERT_TRUE(sign_on("ANNA", "secret"));
  }
  static std::string field(const char* label) {
    const pws_scope as(front("NV"));
    return text_in(0, pmtlbl(label));
  }
  // Joins the texts of each poll to those before, so a message is found even when it comes in
  // pieces over two polls.
  static void hear(const char* wanted) {
    std::string all;
    await([&] { return (all += shown_texts()).find(wanted) != std::string::npos; });
  }
};

TEST_F(frozen_station, lets_the_others_give_up_and_keep_their_document) {
  screen(opened::by_name, 1, 0, "NV");
  for (const char* text : {"BAKER", "", "2", "SHOVEL"}) enter(text);
  const std::string number = field("NV"), total = field("GT");
  // A second handle on the same file plays the other station. It holds the byte at change_key,
  // which a change has to lock, so F10 can't file anything until disk_close lets it go.
  const disk_file frozen = disk_open(home->file("c/company.dat").c_str(), 0);
  ASSERT_TRUE(lock_range(frozen, lock_position + change_key, 1, 1000));

  press("F10");
  hear("Another station is holding the books");
  send_key(front_task()->task_window, "Esc");
  hear("The document has not been filed. Nothing was changed.");
  disk_close(frozen);
  press("Return");
  EXPECT_EQ(field("NV"), number);
  EXPECT_EQ(field("GT"), total);
  EXPECT_EQ(field("@"), "Add:");

  press("F10");
  // The number moves on when the document is filed, and the empty total shows that a new one has
  // begun.
  await([&] { return field("NV") != number; });
  EXPECT_EQ(field("GT"), "");
  press("F9");
  await([] { return !front_task(); });
}
}
