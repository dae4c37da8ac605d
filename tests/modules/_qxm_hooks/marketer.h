// A marketer of flowers, his nurseries, truckers and customers.
#pragma once
#include "get/common.h"
#include "modules/document/records.h"
#include "tables/cd.h"
#include "tables/tj.h"
#include "tests/fixtures/invoices.h"

// Sets up a marketer's firm for tests, drives its screens by scripts and reads back what they have
// filed. Scripts type an order or a whole sale, and the helpers then follow each check to its
// journal, where the check itself says which posting is the payment. One fixture lists checks by
// number, the other adds them up by payee.
struct marketer_screens : testing::Test {
  sample_company company{"marketer"};

  // Memo and amount of each, from the first.
  std::string checks() {
    const int db = company.open();
    std::string all;
    // The first number without a check ends the list, so checks beyond a gap would not be seen.
    for (int number = 7001;; ++number) {
      const record_ptr check =
          get::read(T_CD, get::find_exact(T_CD, cd::index::number, std::to_string(number)));
      if (!check) return all;
      const record_ptr journal(rcred(db, occ_value(check.get(), cd::value::journal, 1)));
      const int posting = static_cast<int>(number_in(check.get(), cd::text::payment_posting));
      all += text_in(check.get(), cd::text::memo) + ' ' +
             std::to_string(number_in(journal.get(), tj::text::amount, posting)) + '\n';
    }
  }

  marketer_screens() {
    // The folder has to exist first, as a stream does not create it and would fail without a word.
    std::filesystem::create_directories(company.folder / "quorvald");
    std::ofstream(company.folder / "quorvald/station.ini") << "STATION ID=QX-1\n";
  }
};

struct marketer_books : invoices {
  marketer_books() : invoices("marketer") {}
  // Fills in the pure virtual function of the test class, so that a test can make several firms as
  // plain local objects.
  void TestBody() override {}

  figures paid() const {  // by check, to each
    figures all;
    for (const mlDMA at : this->all(T_CD)) {
      const record_ptr check = read_of(db, T_CD, at),
                       journal = read_of(db, T_TJ, occ_value(check.get(), cd::value::journal, 1));
      if (fixed_int(check.get(), cd::fixed::flags) & cd::flags::voided) continue;
      // The payment is a negative posting, so subtracting it gives a positive sum for each payee.
      all[name_of(T_NAME, occ_value(journal.get(), tj::value::name, 1))] -=
          number_in(journal.get(), tj::text::amount,
                    static_cast<int>(number_in(check.get(), cd::text::payment_posting)));
    }
    return all;
  }

  std::string buy(const std::string& order, const std::string& told_then = "") const {
    return company.play(
        "station QX-1\npass Send it again | Y\nopen KO\n" + order +
        "\npress F10\nexpect screen QXF_POPUP_1\npress F7\nmessage processed locally\nanswer\n" + told_then);
  }
};

constexpr char sells_and_is_paid[] = R"(
open KO
go NM
enter GROVE | PO-900 | 4 | CASE-SUN
click Shipping
go #4:1
enter 1.50
go #6:1
enter 0.75
press F10
expect screen QXF_POPUP_1
press F7
message processed locally
answer
close
open NV
go NM
enter GROVE
go KO
enter QX100
press Ctrl+F12
message Only nurseries
answer
press F10
close
open CR
go NM
enter GROVE
go NV:1
enter 1001
expect GT = 336.00
press F10
)";

// The next order, its invoice and its purchase invoice.
inline std::string another_sale(const std::string& first) {
  std::string second = first.substr(0, first.find("open CR"));
  // Both replacements keep the length of the text, and a text that lacks either word makes replace
  // throw.
  return second.replace(second.find("enter QX100"), 11, "enter QX101")
      .replace(second.find("PO-900"), 6, "PO-901");
}
