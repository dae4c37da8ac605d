// The texts that define tables: what is refused, and that every definition works as a table.
#include <gtest/gtest.h>
#include <filesystem>
#include <fstream>
#include "tables/nv.h"
#include "tables/py.h"
#include "tools/tables/table_text.h"

// Checked while compiling: a changed table, column or flag number stops the build before a test
// runs.
static_assert(nv::table == 12 && nv::text::ship_via == 3 && nv::value::order == 3 && nv::index::number == 1);
static_assert(nv::fixed::paid.field == -12 && nv::fixed::paid.width == 8 && nv::flags::paid_up == 0x2);

namespace {
// The process id in the name keeps two runs at the same time out of each other's folder. The
// destructor deletes it with its contents, also when an ASSERT leaves the test early.
struct text_folder {
  std::filesystem::path path = std::filesystem::temp_directory_path() / ("tables" + std::to_string(getpid()));
  text_folder() { std::filesystem::create_directories(path); }
  ~text_folder() { std::filesystem::remove_all(path); }
  // Opening the stream empties an existing file, and the temporary closes it at the end of the
  // statement, so the new text is complete on disk before the reader looks for it.
  void add(const char* file, const std::string& text) const { std::ofstream(path / file) << text; }
};
}

TEST(TableTexts, TellFileLineAndCauseOfAnError) {
  const struct {
    // The error starts with the line number, counted from 1; the file name is put in front in the
    // loop. Limits are passed by the least possible amount: 200 + 49 makes a key of 249 where 248
    // is allowed, and 0x10000 needs a 17th bit where 2 bytes have 16.
    const char *text, *error;
  } cases[] = {
      {"tabel 40 voucher", "1: a text begins with its table's number and name: table 12 nv"},
      {"table 129 voucher", "1: numbers go from 1 to 128"},
      {"table 41 voucher", "1: number 41 belongs to other.table"},
      {"table 40 vouchers", "1: the file of this table is called vouchers.table"},
      {"table 40 voucher\ntexts\n 1 a text\n 1 b text", "4: field 1 has two texts, a in line 3 and b"},
      {"table 40 voucher\ntexts\n 1 a text\nvalues\n 2 a -> other",
       R"(5: the name "a" is given in line 3 too)"},
      {"table 40 voucher\nvalues\n 1 a -> otter", R"(3: there is no table "otter")"},
      {"table 40 voucher\nfixed\n -8 a money 8\n -2 b date", R"(4: "b" shares bytes with "a" in line 3)"},
      {"table 40 voucher\nfixed\n -8 a money", R"(3: "a" needs its width in bytes, one of 48)"},
      {"table 40 voucher\nfixed\n -2 a bits\n 0x10000 b",
       R"(4: 0x10000 doesn't fit into the 2 bytes of "a")"},
      {"table 40 voucher\ntexts\n 1 class text", R"(3: "class" is a word of C++, choose another name)"},
      {"table 40 voucher\ntexts\n 1 a money 8 line", R"(3: "line" isn't known here)"},
      {"table 40 voucher\ntexts\n 1 a text\nindexes\n 1 a a",
       R"(5: how many characters of "a" go into the key?)"},
      {"table 40 voucher\ntexts\n 1 a text\nindexes\n 1 a b 20", R"(5: there is no column "b")"},
      {"table 40 voucher\ntexts\n 1 a text\nindexes\n 1 a a 200 + a 49",
       "5: the key has 249 bytes, 248 is the most"},
      {"table 40 voucher\ntexts\n 1 a text\nindexes\n 13 a a 20", "5: indexes are numbered from 1 to 12"},
  };
  text_folder folder;
  // Stays in the folder for all cases: it takes number 41 away from voucher.table, and it is the
  // table that "a -> other" finds.
  folder.add("other.table", "table 41 other\n");
  for (const auto& c : cases) {
    folder.add("voucher.table", c.text);
    std::vector<std::string> errors;
    read_table_texts(folder.path.c_str(), errors);
    // One mistake must give exactly one error, without others in its wake. The message is built
    // only on failure, when there are none or at least two, so errors[1] exists if the list isn't
    // empty.
    ASSERT_EQ(errors.size(), 1u) << c.text << (errors.empty() ? "" : "\n" + errors[1]);
    EXPECT_EQ(errors[0], std::string("voucher.table:") + c.error);
  }
}
