// A document whose journal records hang on an entry of its own, as those of seed sheets do.
#include "bookkit/bookkit.h"
#include "get/common.h"
#include "modules/document/bound.h"
#include "modules/document/journal.h"
#include "modules/document/labels.h"
#include "modules/document/records.h"
#include "record/locks.h"
#include "rightskit/rightskit.h"
#include "screen/workspace.h"
#include "tables/gl.h"
#include "tables/jn.h"
#include "tables/process.h"
#include "tables/tj.h"
#include "tests/fixtures/in_station.h"
#include "tests/fixtures/own_screens.h"

namespace {

using value = process::value;

// It brings stock that is paid in cash, and charges somebody: a second journal record.
struct sheet_block : document_block {
  field worth, charge;
};
sheet_block& current_sheet() { return own_block<sheet_block>(M_SAMPLE); }

// Finds a ledger account's address by its exact number. post and balance both use it, so what is
// posted and what is checked meet on the same account.
mlDMA account(const char* number) { return get::find_exact(T_GL, gl::index::number, number); }

// Posts a balanced journal record: the sum goes to account 1200 and its negative to 1010, so 10000
// is entered as 10000 and -10000. The record's address is then put on the document's entry at the
// given place, counted from 1. An address of 0 comes back as false, which makes store fail too.
bool post(filing& f, int place, amount a, record_buffer* previous) {
  journal_entry e;
  e.add({account("1200")}, a);
  e.add({account("1010")}, -a);
  const std::uint16_t day = labelled("DA").in(f.screen.get()).day();
  const mlDMA journal = post_entry(f, e, {.day = day, .source = tj::kind::entry}, previous);
  occ_put_value(f.entry.get(), jn::value::journal, place, journal);
  return journal;
}

// Called for each filing, with the block behind the screen in f.notes. It is cast without a check,
// so this document must only be opened on a sheet_block, as ini does.
bool store(filing& f) {
  const auto& m = static_cast<const sheet_block&>(f.notes);
  // A value on the sheet's own record. The first test counts it after filing and after voiding, to
  // see that it is there once and outlives the void.
  occ_put_value(f.record.get(), value::from_variety, 1, get::find_exact(T_ITEM, 1, "FRT"));
  const amount charge = m.charge.in(f.screen.get()).number();
  // The buffer of the earlier journal record is released to the first post, so the charge has none
  // to pass on. A charge of 0 counts as done: 10000 with 500 makes two records, 20000 alone makes
  // one. If the worth cannot be posted, the charge is not tried.
  return post(f, 1, m.worth.in(f.screen.get()).number(), f.journal.release()) &&
         (!charge || post(f, 2, charge, nullptr));
}

// A test puts here what shall happen at that moment, and prepare runs it once.
std::function<void()> while_asked;  // the last question before a change

// Both screens show the same table and differ in name, number and title. shown_on decides which of
// them a sheet belongs to.
constexpr document_screen screens[] = {
    {"SHEET", 0, area::ledger, area::ledger, right_to::journal, right_to::journal, "Sheet", {{"process"}}},
    {"RECEIPT",
     1,
     area::ledger,
     area::ledger,
     right_to::journal,
     right_to::journal,
     "Receipt",
     {{"process"}}},
};
constexpr document_field fields[] = {
    {"NO", process::text::number, found_by::text},
    {"DE", process::text::description, found_by::text},
    {.label = "DA", .search = found_by::date, .day = process::fixed::date},
};
constexpr document sheet_document{
    .code = "PROCESS",
    .version = "1",
    .screens = screens,
    .table = T_PROCESS,
    .series_key = "pn",
    .number = "NO",
    .date = "DA",
    .flag_letters = "FL",
    .fields = fields,
    .flags = process::fixed::flags,
    .journal = true,
    .entry = value::entry,
    .refile_right = may::refile,
    .delete_right = may::remove_document,
    .started =
        [](document_block& b) {
          static_cast<sheet_block&>(b).worth = labelled("AM");
          static_cast<sheet_block&>(b).charge = labelled("CH");
        },
    .blanked = [](document_block&) {},
    .show =
        [](document_block& b) {
          const column posted(b.stored_tj, tj::text::amount);
          static_cast<sheet_block&>(b).worth.put_number(posted.number(1));
          return std::string("Sheet");
        },
    .check = [](document_block&) { return true; },
    .shown_on = [](const document_block& b, const record_buffer* r) -> const char* {
      // Null means that the sheet is on its proper screen; otherwise the name of the other one is
      // returned. A sheet described as RECEIVED that is opened in mode 0 gives true against false,
      // and so RECEIPT.
      const bool received = text_in(r, process::text::description) == "RECEIVED";
      return received == (b.screen->mode == 1) ? nullptr : received ? "RECEIPT" : "SHEET";
    },
    .prepare =
        [](document_block&, deed) {
          // The hook is emptied before it is called, so it runs for one change only and cannot
          // disturb the next.
          if (while_asked) std::exchange(while_asked, nullptr)();
          return true;
        },
    .store = store,
};

int ini() { return open_document(current_sheet(), sheet_document); }
// The name has to agree with "on start sheets.ini" in the screens' text, through which a screen
// that opens reaches ini.
constexpr module_export exports[] = {{1, "ini", ini}};
constexpr module_table module{"sheets", exports, std::size(exports)};

struct sheets : in_station {
  static void SetUpTestSuite() {
    begin_on("--sample-company ", "seed");
    register_module(91, &module);
    // Shared by both screens, which only put their own number and name before it. The labels here
    // must be those that the fields, the document and the started function name.
    const std::string text =
        "\non start sheets.ini\nfields\n Mode @ 10\n No NO 20\n Text DE 20\n Date DA date\n"
        " Worth AM money\n Charge CH money\n Flags FL 10\n";
    ASSERT_TRUE(store_screen(company_slot, "sheet.screen", "screen 16001 SHEET" + text));
    ASSERT_TRUE(store_screen(company_slot, "receipt.screen", "screen 16002 RECEIPT" + text));
    ASSERT_TRUE(create_administrator("ANNA", "secret") && sign_on("ANNA", "secret"));
  }

  // Runs the given steps on an open screen and hands them its block, so that a test need not fetch
  // it.
  static void on(const char* name, const std::function<void(sheet_block&)>& what) {
    drive(name, [&](PWS*) { what(current_sheet()); });
  }
  // Puts the text and reports the edit, as the document learns of the change through
  // document_edited. A failed assertion leaves only this function; the test itself goes on.
  static void type(sheet_block& m, const char* label, const std::string& text) {
    labelled(label).put(text);
    ASSERT_TRUE(document_edited(m));
  }

  static record_ptr sheet(const char* number) {
    return read_of(company_slot, T_PROCESS, get::find_exact(T_PROCESS, process::index::number, number));
  }
  // Follows the first entry value on the sheet to its journal entry. The sheet must exist, since
  // its buffer is used without a check.
  static record_ptr entry_of(const char* number) {
    return read_of(company_slot, T_JN, occ_value(sheet(number).get(), value::entry, 1));
  }
  // Reads the account afresh each time, so a test sees what was really written and not an older
  // buffer.
  static amount balance(const char* number) {
    return fixed_int(read_of(company_slot, T_GL, account(number)).get(), gl::fixed::balance);
  }
  // Addresses of the journal records on the sheet's entry, in order of their places. Places count
  // from 1, the vector from 0: the worth is at [0] and the charge at [1].
  static std::vector<mlDMA> journals(const char* number) {
    const record_ptr entry = entry_of(number);
    std::vector<mlDMA> all;
    for (int n = 1; n <= occ_count_values(entry.get(), jn::value::journal); ++n)
      all.push_back(occ_value(entry.get(), jn::value::journal, n));
    return all;
  }
};

TEST_F(sheets, have_an_entry_that_lives_with_them) {
  const amount before = balance("1200");
  on("SHEET", [&](sheet_block& m) {
    type(m, "AM", "10000");
    type(m, "CH", "500");
    ASSERT_TRUE(file_document(m)) << shown_texts();
    EXPECT_EQ(balance("1200"), before + 10500);
    const record_ptr filed = sheet("P501"), entry = entry_of("P501");
    ASSERT_TRUE(filed && entry);
    EXPECT_EQ(text_in(entry.get(), jn::text::number), "P501");
    EXPECT_EQ(occ_count_values(filed.get(), value::from_variety), 1);
    // Asserted and not just expected, because the next step takes the first of them.
    ASSERT_EQ(journals("P501").size(), 2U);
    const record_ptr journal = read_of(m.database, T_TJ, journals("P501")[0]);
    // The journal record points to the entry and not to the sheet.
    EXPECT_EQ(occ_value(journal.get(), tj::value::document, 1), head_of(entry.get())->address);

    // Filed again without the charge
    ASSERT_TRUE(show_document(m, head_of(filed.get())->address));
    EXPECT_EQ(labelled("AM").text(), "10000");
    type(m, "AM", "20000");
    ASSERT_TRUE(file_document(m)) << shown_texts();
    EXPECT_EQ(balance("1200"), before + 20000);
    EXPECT_EQ(journals("P501").size(), 1U);
    EXPECT_EQ(head_of(entry_of("P501").get())->address, head_of(entry.get())->address);

    // Shows the sheet again before each change and lays the answer ready before the question is
    // asked. The buffer in filed is old by then, but only its address is used, and that stays the
    // same.
    const auto undo = [&](const char* letter) {
      ASSERT_TRUE(show_document(m, head_of(filed.get())->address));
      answer_next(letter);
      void_or_delete(m);
    };
    // Voiding adds a reversing record beside the first, so the balance returns to where it began.
    // Taking the void back leaves one record and the 20000, and deleting removes sheet and entry
    // together.
    undo("V");
    EXPECT_EQ(balance("1200"), before);
    EXPECT_EQ(journals("P501").size(), 2U);  // with the one that reverses it
    EXPECT_TRUE(fixed_int(entry_of("P501").get(), jn::fixed::flags) & jn::flags::voided);
    EXPECT_EQ(occ_count_values(sheet("P501").get(), value::from_variety), 1);
    undo("U");
    EXPECT_EQ(balance("1200"), before + 20000);
    EXPECT_EQ(journals("P501").size(), 1U);
    EXPECT_FALSE(fixed_int(entry_of("P501").get(), jn::fixed::flags) & jn::flags::voided);
    undo("D");
    EXPECT_EQ(balance("1200"), before);
    EXPECT_FALSE(sheet("P501"));
    EXPECT_FALSE(read_of(m.database, T_JN, head_of(entry.get())->address));
  });
}

TEST_F(sheets, keep_what_a_colleague_has_changed_while_the_network_was_away_and_a_question_stood) {
  on("SHEET", [&](sheet_block& m) {
    type(m, "AM", "100");
    type(m, "NO", "Q1");
    ASSERT_TRUE(file_document(m)) << shown_texts();
    const mlDMA address = head_of(sheet("Q1").get())->address;
    const auto change_here_and_there = [&](const char* hers) {
      ASSERT_TRUE(show_document(m, address));
      type(m, "DE", "MINE");
      // hers is copied because this helper has returned by the time the hook runs. The rest may be
      // held by reference, as it outlives the filing or deleting in the loop below.
      while_asked = [&, hers] {
        // This session's lock on the record is let go first, as happens when the network drops.
        // Then the colleague writes through a file handle of their own, and the company is opened
        // anew.
        unlock_range(get_global_record()->slots[company_slot].file, lock_position + address, 1);
        const int colleague = kelopen(home->file("c/company.dat").c_str());
        record_ptr r(rcredl(colleague, address));
        occ_put_text(r.get(), process::text::description, 1, hers);
        EXPECT_TRUE(rcwrtd(colleague, r));
        kelclose(colleague);
        EXPECT_TRUE(open_anew(company_slot));
      };
    };
    // First the sheet is filed, then deleted. Each time the colleague's text must stand, MINE must
    // be gone, the screen must be empty for a new sheet, and one alert must tell why.
    for (const bool deletes : {false, true}) {
      const char* const hers = deletes ? "MOVED" : "CLEANED";
      change_here_and_there(hers);
      answer_next("D");
      held_alerts told;
      deletes ? void_or_delete(m) : static_cast<void>(file_document(m));
      EXPECT_EQ(text_in(sheet("Q1").get(), process::text::description), hers);
      EXPECT_EQ(labelled("@").text(), "Add:");
      ASSERT_EQ(told.texts.size(), 1U);
      EXPECT_NE(told.texts[0].second.find("Another user has taken over"), std::string::npos);
      told.texts.clear();
    }
  });
}

TEST_F(sheets, share_their_numbers_with_journal_entries) {
  // A bare journal entry takes the number X1, without any sheet that uses it.
  record_ptr other(rcalc(company_slot, get_global_record()->tables[T_JN][company_slot].number));
  occ_put_text(other.get(), jn::text::number, 1, "X1");
  ASSERT_TRUE(rcwrtd(company_slot, other));
  on("SHEET", [&](sheet_block& m) {
    type(m, "AM", "100");
    type(m, "NO", "X1");
    current_pws()->raise(flag::no_warnings);
    ASSERT_TRUE(file_document(m));
    // X1 was free among the sheets but not among the entries, so the sheet moves on to X2.
    EXPECT_FALSE(sheet("X1"));
    EXPECT_TRUE(entry_of("X2"));
  });
}

TEST_F(sheets, open_on_the_screen_that_shows_them) {
  on("RECEIPT", [&](sheet_block& m) {
    type(m, "DE", "RECEIVED");
    type(m, "NO", "R1");
    ASSERT_TRUE(file_document(m)) << shown_texts();
  });
  on("SHEET", [&](sheet_block& m) {
    PWS* const task = current_pws();
    // R1 is described as RECEIVED, so it is refused here and opens on the other screen in a child
    // task, while this one stays empty.
    EXPECT_FALSE(show_document(m, head_of(sheet("R1").get())->address));
    EXPECT_EQ(labelled("@").text(), "Add:");
    ASSERT_TRUE(task->child_pws);
    // Makes the child the current task, so that the checks below look at its screen. They must
    // wait until it has started.
    const pws_scope as(task->child_pws);
    await([&] { return !as.task->starting; });
    EXPECT_TRUE(is_screen("RECEIPT"));
    EXPECT_EQ(labelled("NO").text(), "R1");
    // Ends the child, which would otherwise stay open after the test.
    as.task->raise(flag::closed);
  });
}

}
