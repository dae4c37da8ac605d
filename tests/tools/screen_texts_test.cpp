// The texts that define screens: what is refused, and what the sample screen becomes.
#include <gtest/gtest.h>
#include "exports.h"
#include "global_record.h"
#include "inp_vals.h"
#include "key_codes.h"
#include "module_numbers.h"
#include "prompt_entry.h"
#include "record/record.h"
#include "screen/prompt_table.h"
#include "screen/screen.h"
#include "slotio/items.h"
#include "slotio/slotio.h"
#include "tables/screen.h"
#include "tests/fixtures/built.h"
#include "tools/screens/screen_text.h"

using columns = ::screen::text;

// Stands in for module functions, so that the texts have names and numbers to refer to.
static int nothing() { return 0; }
static const module_export exports[] = {{1, "ini", nothing}, {22, "amount", nothing}, {333, "file", nothing}};
// The 2 behind IN reserves two more values, IN+1 and IN+2, directly behind its prompt.
static const module_label labels[] = {{"NU"}, {"IN", 2}, {"PA", 0, true}};
static const module_table module{"voucher", exports, 3, labels, 3};

struct ScreenTexts : testing::Test {
  static void SetUpTestSuite() {
    // Must come before any text is read, since names such as voucher.amount are looked up among
    // the registered modules. The table is static and so outlives the tests.
    register_module(90, &module);
    load_modules(modules_folder().c_str());
  }
  std::vector<std::string> errors;
  // Clears the errors of the previous text first. The layout runs only for a text that was read
  // without errors, so a case about widths or rows needs an otherwise correct text. The screen NV
  // is passed as already known: it owns number 12, which one of the cases tries to take.
  screen_text compiled(const std::string& text) {
    errors.clear();
    screen_text s =
        read_screen_text("voucher.screen", text, {{.file = "nv.screen", .name = "NV", .number = 12}}, errors);
    if (errors.empty()) lay_out(s, errors);
    return s;
  }
};

TEST_F(ScreenTexts, TellFileLineAndCauseOfAnError) {
  const std::string head = "screen 40 VOUCHER\n";
  // Five functions; three times that makes 15. Their two-digit module numbers with 14 separators
  // take 15 * 2 + 14 = 44 characters, more than the 39 that are read.
  const std::string many = " voucher.amount voucher.amount voucher.amount voucher.amount voucher.amount";
  const struct {
    std::string text, error;
  } cases[] = {
      {"fields\n", "1: a text begins with its screen's number and name: screen 12 NV"},
      {"screen 40 VOUCHERS\n", "1: the file of this screen is called vouchers.screen"},
      {"screen 12 VOUCHER\n", "1: number 12 belongs to nv.screen"},
      {head + "fields\n A NU 8 voucher.fil", "3: there is no function voucher.fil"},
      {head + "on F9 vaucher.file", "2: there is no module vaucher"},
      {head + "on F13 voucher.file", R"(2: there is no event "f13")"},
      {head + "on F9+idle voucher.file", "2: only one of these events can be bound at once: F9+idle"},
      {head + "on F9 open(VN)", "2: there is no screen VN"},
      {head + "fields\n A NU 8 requird", R"(3: "requird" isn't known here)"},
      {head + "fields\n A NU dat", R"(3: "dat" is no picture of a field)"},
      {head + "module voucher\nfields\n A PA 8", "2: module voucher needs prompts with these labels: NU, IN"},
      {head + "fields\n A NU 8\n B nu 8", "4: the label nu stands behind two prompts"},
      {head + "fields 2\n A NU 8 1.1-2\n B IN 8 1.2", "4: row 1, column 2 is taken already"},
      {head + "fields\n A NU 200", "2: these fields are "},
      {head + "lines 5\n A NU 90\n B IN 90", "2: this list is "},
      {head + "lines 5\n A NU 8\nfields under NU\n Total IN 30", "5: this field is wider than its column"},
      {head + "buttons\n File F10 voucher.file\n Print F10 voucher.file", "4: another button has this key"},
      {head + "lines 50\n A NU 8", "2: there's no room for these lines any more: begin another page"},
      {head + "fields\n A NU 8\n B IN 8\nfields under NU\n - PA 8", "6: this covers what line 4 shows"},
      {head + "fields\n A NU 8" + many + many + many,
       "3: 15 functions are too many: their module numbers take 44 characters, 39 are read"},
      {head + "module voucher\nfields\n A NU 8\n B IN 8\n C PA 8\n D IN+1 8",
       "7: IN+1 must stand right behind IN"},
  };
  for (const auto& c : cases) {
    compiled(c.text);
    ASSERT_FALSE(errors.empty()) << c.text;
    // Only the first error counts here; others may follow. 15 is the length of "voucher.screen:",
    // and the comparison stops where the expected text ends, so "these fields are " leaves the
    // measured size open.
    EXPECT_EQ(errors[0].substr(0, 15 + c.error.size()), "voucher.screen:" + c.error) << c.text;
  }
}

TEST_F(ScreenTexts, ValuesBehindALabelAreReserved) {
  const screen_text s =
      compiled("screen 40 VOUCHER\nmodule voucher\nfields\n A NU 8\n B IN 8\n Lot IN+1 8\n C PA 8");
  // Comparing with an empty list instead of asking empty() prints the errors on failure.
  ASSERT_EQ(errors, std::vector<std::string>{});
  // Two prompts stand before the first field, so NU is number 2. IN follows with its two reserved
  // values: Lot takes the first, and a hidden prompt fills the place of the second, which the text
  // doesn't mention. PA therefore comes at 6.
  ASSERT_EQ(s.prompts.size(), 7u);
  EXPECT_EQ(s.prompts[3].label, "IN");
  EXPECT_EQ(s.prompts[4].caption, "Lot");
  EXPECT_EQ(s.prompts[5].flags, prompt_flag::hidden);
  EXPECT_EQ(s.prompts[6].label, "PA");
}

TEST_F(ScreenTexts, LargeFieldsAndButtonsStandOnOneLineWithTheirNeighbours) {
  const screen_text s =
      compiled("screen 40 VOUCHER\nfields 3\n A NU 8\n B IN money large\n button Cash F5 voucher.file");
  ASSERT_EQ(errors, std::vector<std::string>{});
  // Twice the middle, to stay exact in whole numbers: y 10 and depth 5 give 25, where halving
  // would lose the half.
  const auto middle = [](const text_box& box) { return 2 * box.y + box.depth; };
  const text_box &small = s.prompts[2].data, &large = s.prompts[3].data;
  // Makes sure that the depths differ; otherwise equal middles would prove no more than equal
  // tops.
  EXPECT_LT(small.depth, large.depth);
  EXPECT_EQ(middle(small), middle(large));
  // The button is compared by its whole box, the fields by the part that holds their data.
  EXPECT_EQ(middle(s.prompts[4].box), middle(large));
}

TEST_F(ScreenTexts, WhatStandsBelowEachOtherSharesItsEdges) {
  const screen_text s = compiled(
      "screen 40 VOUCHER\npage Sale\nfields even\n Customer NU 40\nfields even\n For PA 40\nlines 3\n Item "
      "IN 44\n");
  ASSERT_EQ(errors, std::vector<std::string>{});
  const auto labelled = [&](const char* label) {
    return std::ranges::find(s.prompts, label, &screen_prompt::label);
  };
  // The list comes last in the text, and its bar is the last prompt.
  const text_box &customer = labelled("NU")->data, &bar = s.prompts.back().box;
  EXPECT_EQ(labelled("PA")->data.x, customer.x);
  // The bar ends at the inner edge of the customer field, so the width of that field's right frame
  // is taken off.
  EXPECT_EQ(bar.right(), customer.right() - customer.frame_right);
}

// The framework reads what the compiler wrote.
TEST_F(ScreenTexts, TheSampleScreenRuns) {
  // Reads the real screens from the source folder, so a mistake in one of them shows up in errors
  // below.
  std::vector<screen_text> all = read_screen_texts((source_folder() / "library/screens").c_str(), errors);
  const auto sample = std::find_if(all.begin(), all.end(), [](auto& s) { return s.name == "SAMPLE"; });
  ASSERT_NE(sample, all.end());
  lay_out(*sample, errors);
  ASSERT_EQ(errors, std::vector<std::string>{});

  PWS* task = CreatePWS(nullptr);
  // Temporary records take the place of a filed screen and its data. The screen must be written
  // into its record before loadscrfuncs can read the functions from there.
  task->screen_record = rctmp();
  task->work_record = rctmp();
  put_screen(task->screen_record, *sample);
  loadscrfuncs(task->screen_record);
  // Prompts are found by label; the neighbours are then counted from them, so the price must stay
  // right behind QO and the scroll bar two behind AM.
  const int quantity = pmtlbl("QO"), amount = pmtlbl("AM"), total = pmtlbl("TO");
  const prompt_entry &first = *task->entry(quantity), &sum = *task->entry(total),
                     &last = *task->entry(amount);
  EXPECT_EQ(first.lines_shown, 12);
  // Both columns name the first column of the list as their head.
  EXPECT_EQ(first.group_head, quantity);
  EXPECT_EQ(last.group_head, quantity);
  EXPECT_TRUE(is_scroll_bar(*task->entry(amount + 2)));
  // The total stands exactly under the amount column: same left edge and width, and below its last
  // line.
  EXPECT_EQ(sum.mask.x, last.mask.x);
  EXPECT_EQ(sum.mask.width, last.mask.width);
  EXPECT_GT(sum.mask.y, last.mask.y + last.mask.depth);

  EXPECT_EQ(scr_exec(55), 1);  // opened
  EXPECT_STREQ(occ_text(0, pmtlbl("NU"), 1), "1");
  EXPECT_EQ(text_in(task->screen_record, columns::help, pmtlbl("NU")),
            "The number of a filed one brings it onto the screen.")
      << "F1 shows the tip of a field without help";
  task->raise(flag::changed);
  // No keys are typed here: the values go straight into the record, and pmt_exec runs the
  // functions of the quantity field for that line.
  for (int line = 1; line <= 3; ++line) {
    occ_put_text(0, quantity, line, std::to_string(line).c_str());
    occ_put_text(0, quantity + 1, line, "250");
    pmt_exec(quantity, line, 0);
  }
  // 3 times 250. The price was stored as plain 250, without the hundredths that typing it into the
  // field adds, so the result is 750 and not 75000.
  EXPECT_STREQ(occ_text(0, amount, 3), "750");
  // 250 + 500 + 750, the amounts of the three lines.
  EXPECT_STREQ(occ_text(0, total, 1), "1500");
  PutPWS(nullptr);
}
