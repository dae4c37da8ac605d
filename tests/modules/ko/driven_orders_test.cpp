// Other programs walk the orders and quotations that fit the search keys of a screen, which they drive. That
// of orders gives both.
#include <thread>

#include "bookkit/bookkit.h"
#include "corekit/corekit.h"
#include "modules/document/records.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "screen/workspace.h"
#include "tables/ko.h"
#include "tests/fixtures/in_station.h"

namespace {

struct driven_orders : in_station {
  static void SetUpTestSuite() { begin_on("--sample-company "); }

  // The numbers that the module hands over, one after the other; `key` narrows them.
  static std::string walk(const char* screen_name, const char* module, const char* next, const char* label,
                          const char* key) {
    std::string numbers;
    drive(screen_name, [&](PWS* orders) {
      const field at = labelled(label);
      // The current prompt, the text being edited and the field itself all get the key, as if a
      // clerk had typed it and were still standing in that field.
      orders->curprompt = at.prompt;
      orders->curline = 1;
      text_copy_max(orders->edit_text, key, 99);
      at.put(key);
      EXPECT_EQ(call_export(module, "setkey", ""), 0);
      // The first call passes "1" and the later ones an empty string, so a walk begins at the
      // first match and then goes on from there. It ends when a call fails or leaves a handover of
      // 0.
      for (const char* from = "1"; call_export(module, next, from) == 0 && orders->handover; from = "")
        numbers +=
            text_in(read_of(current_database(), T_ORDER, orders->handover).get(), ko::text::number) + ' ';
      EXPECT_EQ(call_export(module, "quit", ""), 0);
    });
    return numbers;
  }
};

TEST_F(driven_orders, are_handed_over_one_by_one) {
  ASSERT_TRUE(create_administrator("ANNA", "secret") && sign_on("ANNA", "secret"));
  const std::string script = home->file("orders.script");
  std::ofstream steps(script);
  steps << "sign on ANNA secret\n";
  for (const char* screen : {"KO", "QUOTE"})
    for (const char* customer : {"BAKER", "MILLER", "BAKER"})
      steps << "open " << screen << "\nenter " << customer
            << "\ngo QO:1\nenter 1 | HOSE\npress F10\nexpect @ = Add:\n";
  // Another process reads the script, so it must be closed, and with that flushed, before the
  // program starts.
  steps.close();
  ASSERT_EQ(
      std::system((built("kelmar") + " --script " + script + " " + home->file("c/company.dat")).c_str()), 0);
  // Each screen took BAKER, MILLER and BAKER in turn, so 2002 and Q302 are MILLER's and drop out
  // under the key BAKER. The quotation walk leaves out orders.
  EXPECT_EQ(walk("KO", "ko", "ko_mmd", "NM", ""), "2001 2002 2003 Q301 Q302 Q303 ");
  EXPECT_EQ(walk("KO", "ko", "ko_mmd", "NM", "BAKER"), "2001 2003 Q301 Q303 ");
  EXPECT_EQ(walk("QUOTE", "quote", "quote_mmd", "NM", "BAKER"), "Q301 Q303 ");
}

}
