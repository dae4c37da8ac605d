// A new company with a few accounts and names, for tests of what keeps the books.
#pragma once
#include <gtest/gtest.h>
#include <unistd.h>
#include <filesystem>
#include <utility>
#include "alerts/alerts.h"
#include "dataset/dataset.h"
#include "global_record.h"
#include "prompt_entry.h"
#include "pws.h"
#include "record/record.h"
#include "rightskit/rightskit.h"
#include "slotio/items.h"
#include "tables/ap.h"
#include "tables/ar.h"
#include "tables/gl.h"
#include "tables/name.h"
#include "tables/screen.h"

// Goes from the running program's own path two folders up and then into bin, so the current folder
// doesn't matter: /w/tests/run leads to /w/bin.
inline std::string built(const char* file) {
  return std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path() / "bin" / file;
}

// False unless the file lands in company_slot, because the helpers of `books` read and write under
// that fixed number.
inline bool open_books(const std::string& file) {
  if (kelopen(file.c_str()) != company_slot) return false;
  get_global_record()->main_database = get_global_record()->default_database = company_slot;
  select_database(company_slot);
  return true;
}

// Runs the texts together without a separator. A test that provokes messages has to take them with
// this before it ends, or TearDown fails it.
inline std::string shown_texts() {
  std::string all;
  for (const shown_text& shown : take_shown()) all += shown.text;
  return all;
}

// Gives each test a new company file; the process number in its name keeps test programs that run
// at the same time apart.
struct books : testing::Test {
  static constexpr int db = company_slot;
  std::string file = temporary_folder() + "books" + std::to_string(getpid()) + ".dat";

  void SetUp() override {
    ASSERT_TRUE(kelopen(built("QUORVALD.LIB").c_str()));
    disk_remove(file.c_str());
    ASSERT_TRUE(new_company(file.c_str(), "Test") && open_books(file));
    // Drops what founding and opening the company has shown, so that TearDown finds only messages
    // of the test itself.
    take_shown();
  }
  void TearDown() override {
    EXPECT_EQ(shown_texts(), "");
    sign_off();
    // Closed in the reverse order of opening; the file is removed once the company no longer holds
    // it.
    kelclose(company_slot);
    kelclose(library_slot);
    disk_remove(file.c_str());
  }

  // Its texts from field 1 on.
  static mlDMA add(const char* table, const std::vector<const char*>& texts) {
    record_buffer* r = rcalc(db, dadfil(db, table));
    for (std::size_t n = 0; n < texts.size(); ++n) occ_put_text(r, static_cast<int>(n) + 1, 1, texts[n]);
    return rcwrtd(db, r);
  }
  // ASSERT_TRUE leaves only this function: after a failed write the test itself goes on.
  static void edit(mlDMA address, const std::function<void(record_buffer*)>& change) {
    record_ptr r(rcredl(db, address));
    change(r.get());
    ASSERT_TRUE(rcwrtd(db, r));
  }
  static mlDMA add_account(const char* number, std::uint32_t flags = 0, const char* name = "Account") {
    const mlDMA account = add(gl::table, {number, name});
    // The flags are a fixed field, out of reach of the texts that `add` fills, so the account is
    // written a second time.
    edit(account, [&](record_buffer* r) { put_fixed_int(r, gl::fixed::flags, flags); });
    return account;
  }
  // A name that is both customer and vendor.
  static mlDMA add_partner(const char* code) {
    // The name can be linked only when both records have their addresses, hence its second write
    // below. A test gets from the name to either of them with `link`.
    const mlDMA name = add(name::table, {code, code, code}), customer = add(ar::table, {}),
                vendor = add(ap::table, {});
    edit(name, [&](record_buffer* r) {
      occ_put_value(r, name::value::customer, 1, customer);
      occ_put_value(r, name::value::vendor, 1, vendor);
    });
    return name;
  }
  static mlDMA link(mlDMA from, int field) { return occ_value(record_ptr(rcred(db, from)).get(), field, 1); }
  static std::int64_t figure(mlDMA of, fixed_place place) {
    return fixed_int(record_ptr(rcred(db, of)).get(), place);
  }
};

// The test's own task has a screen with these labels, from prompt 1 on, and no window.
struct bare_screen {
  PWS* task = current_pws();
  // The task's prompts point into this vector, so it has its full size from the start and mustn't
  // grow.
  std::vector<prompt_entry> entries;
  explicit bare_screen(const std::vector<const char*>& labels) : entries(labels.size()) {
    task->screen_record = rctmp();
    task->work_record = rctmp();
    task->maxprompt = static_cast<std::uint16_t>(labels.size());
    // Prompts count from 0 and labels from 1: prompts[0] belongs to label 1.
    for (int n = 0; n < task->maxprompt; ++n) {
      occ_put_text(task->screen_record, screen::text::label, n + 1, labels[n]);
      task->prompts[n] = &entries[n];
    }
    task->curline = 1;
  }
  ~bare_screen() {
    // The entries die with this object, so the task has to lose its pointers to them first. The
    // exchange hands over the old count to clear and leaves 0.
    std::fill_n(task->prompts, std::exchange(task->maxprompt, 0), nullptr);
    rcdmp(std::exchange(task->screen_record, nullptr));
    rcdmp(std::exchange(task->work_record, nullptr));
  }
};
