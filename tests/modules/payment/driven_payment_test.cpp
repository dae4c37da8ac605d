// A receipt that another screen makes by calling the functions of CR: an order's payment does so.
#include <gtest/gtest.h>

#include <thread>

#include "bookkit/bookkit.h"
#include "corekit/corekit.h"
#include "modules/document/records.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "screen/workspace.h"
#include "tables/cr.h"
#include "tables/tj.h"
#include "tests/fixtures/in_station.h"

namespace {

// Does what typing into a field does: it points the task at the prompt and line, leaves the text
// in the edit buffer and in the field, and marks it as changed before the function runs. A failed
// ASSERT ends this helper alone, and the test goes on.
void put_and_call(const char* label, int line, const std::string& text, const char* function) {
  PWS* const task = current_pws();
  const field at = labelled(label);
  task->curprompt = at.prompt;
  task->curline = static_cast<std::int16_t>(line);
  text_copy_max(task->edit_text, text.c_str(), 99);
  at.put(text, line);
  task->raise(flag::changed);
  ASSERT_EQ(call_export("_grrc", function, ""), 0);
}

struct driven_payment : in_station {
  static void SetUpTestSuite() { begin_on("--sample-company "); }
};

TEST_F(driven_payment, is_filed_without_a_question_and_handed_over) {
  ASSERT_TRUE(create_administrator("ANNA", "secret") && sign_on("ANNA", "secret"));
  // What comes back is the address of the receipt that the functions have filed. The 2500 is in
  // cents, for 25.00.
  const mlDMA receipt = drive("CR", [](PWS*) {
    labelled("ME").put("Payment from an order");
    put_and_call("NM", 1, "BAKER", "name");
    put_and_call("AM", 1, "2500", "amount");
    put_and_call("AC", 1, "2300", "account");
    put_and_call("BL", 1, "1050", "account");
    EXPECT_EQ(call_export("_grrc", "file", ""), 0);
    EXPECT_EQ(call_export("_grrc", "quit", ""), 0);
  });
  const int db = get_global_record()->main_database;
  const record_ptr r = read_of(db, T_CR, receipt);
  ASSERT_TRUE(r);
  EXPECT_EQ(text_in(r.get(), cr::text::memo), "Payment from an order");
  const record_ptr journal = read_of(db, T_TJ, occ_value(r.get(), cr::value::journal, 1));
  // Occurrence 0 is the whole field, its values parted by \xFF. The literal is split because a hex
  // escape would take the digits after it as its own.
  EXPECT_STREQ(occ_text(journal.get(), tj::text::amount, 0),
               "-2500\xFF"
               "2500");
}

}
