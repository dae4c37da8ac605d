// The texts that define tables: what is refused, and that every definition works as a table.
#include <gtest/gtest.h>
#include <filesystem>
#include <fstream>
#include "alerts/alerts.h"
#include "corekit/corekit.h"
#include "dataset/dataset.h"
#include "global_record.h"
#include "record/record.h"
#include "tables/dd.h"
#include "tables/defaults.h"
#include "tables/land.h"
#include "tables/nv.h"
#include "tables/tj.h"
#include "tests/fixtures/built.h"
#include "tests/fixtures/first_company.h"
#include "tools/tables/table_text.h"

// Holds the table definitions to account at three stages. The compiler checks a few constants,
// then texts with one fault each are read and the error compared, and at last records go through
// real databases. The fixture opens the system library before the company, since the company takes
// its tables from there, and each record is filled and looked up by one shared rule, so a key must
// lead back to the address that writing gave. Alerts pile up outside the tests, so they are
// emptied after the set-up and must still be none at the end.
static_assert(nv::text::ship_via == 3 && nv::value::order == 3 && nv::index::number == 1);
// A fixed column is a negative offset and a width that runs upwards: -12 with 8 bytes takes -12 to
// -5.
static_assert(nv::fixed::paid.field == -12 && nv::fixed::paid.width == 8 && nv::flags::paid_up == 0x2);

namespace {
// The path differs by process only, so two of these alive at once would share a folder, and the
// first to go would delete the other's files.
struct text_folder {
  std::filesystem::path path = std::filesystem::temp_directory_path() / ("tables" + std::to_string(getpid()));
  text_folder() { std::filesystem::create_directories(path); }
  ~text_folder() { std::filesystem::remove_all(path); }
  // Opening the stream empties an older file of that name, and the temporary closes at the end of
  // the statement, so a reader called next sees the whole text.
  void add(const char* file, const std::string& text) const { std::ofstream(path / file) << text; }
};
}

TEST(TableTexts, TellFileLineAndCauseOfAnError) {
  const struct {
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
  // This neighbour takes number 41 and is the target that "-> other" needs, while "otter" stays
  // unknown.
  folder.add("other.table", "table 41 other\n");
  for (const auto& c : cases) {
    folder.add("voucher.table", c.text);
    std::vector<std::string> errors;
    read_table_texts(folder.path.c_str(), errors);
    // On failure the message may read errors[1], as a list that is neither empty nor of one has at
    // least two.
    ASSERT_EQ(errors.size(), 1u) << c.text << (errors.empty() ? "" : "\n" + errors[1]);
    EXPECT_EQ(errors[0], std::string("voucher.table:") + c.error);
  }
}

// The system library of this build, a new company, and each table of it.
namespace {
// The slots depend on the order of opening: the library comes first, then the company.
struct a_new_company : testing::Test {
  void SetUp() override {
    put_log_into("/dev/null");
    ASSERT_EQ(kelopen(system_library().c_str()), library_slot);
    ASSERT_TRUE(new_company(path.c_str(), "Acme"));
    db = kelopen(path.c_str());
    ASSERT_EQ(db, company_slot);
    // Drops what the set-up has shown, so that TearDown judges the test's own alerts.
    take_shown();
  }
  void TearDown() override {
    kelclose(db);
    kelclose(library_slot);
    EXPECT_TRUE(take_shown().empty());
  }
  // Must stand before path, which is made from it; members are initialised in this order.
  text_folder folder;
  std::string path = folder.path / "company.dat";
  int db = 0;
};

// Bytes of the record's field, which can be more than the key takes: a part with one byte in the
// key is read from two, unless its kind already tells 4 or 8.
int width_of(const index_segment& s) {
  const int kind = s.type & segment_type::kind;
  return kind == segment_type::bit_of_32   ? 4
         : kind == segment_type::bit_of_64 ? 8
         : key_bytes(s) == 1               ? 2
                                           : s.length;
}

// The bits below the sign, so 32767 for two bytes. A segment that tests one of them finds it set,
// whichever it is.
std::int64_t all_bits(const index_segment& s) { return (1ll << (8 * width_of(s) - 1)) - 1; }

// Gives a record what the segment takes its part of the key from, and the key that part.
void fill(record_buffer* r, const index_segment& s) {
  // The cast reads the low 16 bits as signed, so 0xFFF4 becomes -12 and is known as a fixed field.
  const auto field = static_cast<std::int16_t>(s.field);
  const int kind = s.type & segment_type::kind;
  if (field < 0)
    put_fixed_int(r, field, width_of(s), all_bits(s));
  else if (kind == segment_type::address)
    occ_put_value(r, field, 1, 4096 + 2 * field);
  else if (field)
    occ_put_text(r, field, 1, "K7");
}

// Has to mirror fill: the same "K7", and the same address made from the field's number, 4102 for
// field 3. A part of one byte is looked up as 1, though fill sets all lower bits of its field.
void put_key(key_ref key, const mem_block* index, int n) {
  const index_segment& s = index_of(index).segments[n - 1];
  const int kind = s.type & segment_type::kind;
  if (kind == segment_type::text)
    put_key_text(key, index, n, "K7");
  else if (kind == segment_type::address)
    put_key_number(key, index, n, 4096 + 2 * s.field);
  else
    put_key_number(key, index, n, s.field && key_bytes(s) > 1 ? all_bits(s) : 1);
}
}

TEST_F(a_new_company, takes_every_table_from_the_library_and_finds_its_records_by_each_index) {
  int tables = 0;
  for (mlDMA at = mlfirst(library_slot, dd::table); at; at = mlget(library_slot, at, 1)) {
    const record_ptr definition(rcred(library_slot, at));
    // Screens are kept in the same table of definitions, under another type.
    if (fixed_int(definition.get(), dd::fixed::type) != dd::type::table) continue;
    const std::string name = occ_text(definition.get(), dd::text::name, 1);
    const int table = dadfil(db, name.c_str());
    ASSERT_EQ(table, fixed_int(definition.get(), dd::fixed::number)) << name;
    tables++;

    record_buffer* r = rcalc(db, table);
    std::vector<mem_block*> indexes;
    // Index numbers may have gaps, so a null one is passed over and the search goes on.
    for (int n = 1; n <= most_indexes; n++)
      if (mem_block* index = ixopen(db, table, n)) indexes.push_back(index);
    // One record serves all indexes, so it must be filled for each of them before it is written. A
    // length of 0 marks an unused segment.
    for (const mem_block* index : indexes)
      for (const index_segment& s : index_of(index).segments)
        if (s.length) fill(r, s);
    const mlDMA address = rcwrtd(db, r);
    for (mem_block* index : indexes) {
      std::uint8_t key[most_key_bytes + 8] = {};
      const bool by_word = index_of(index).segments[0].type & segment_type::each_word;
      // An index of single words is looked up by its first segment alone; the others need every
      // segment up to the first of length 0.
      for (int n = 1; index_of(index).segments[n - 1].length && (n == 1 || !by_word); n++)
        put_key(key, index, n);
      EXPECT_EQ(ixexac(db, index, key), address) << name << ", index " << index_of(index).index;
      mem_free(index);
    }
    EXPECT_EQ(indexes.empty(), name == "CARD_PAYMENT") << name;  // its few records are read one by one
  }
  // Without this, a library with no tables would pass, as the loop would check nothing.
  EXPECT_GT(tables, 30);
}

TEST_F(a_new_company, stores_and_finds_as_the_head_of_record_h_tells) {
  // The calls below pass 0 and so work on the database selected here.
  const int was = select_database(db);
  record_ptr r(rcalc(0, dadfil(0, land::table)));
  occ_put_text2(r.get(), land::text::code, 1, "PT");
  const mlDMA address = rcwrtd(0, r);

  index_cursor by_code(0, land::table, land::index::code);
  // Stored as "PT" and sought as "pt": the index must not mind the case.
  r.reset(rcredl(0, by_code.is("pt").first()));
  ASSERT_TRUE(r);
  EXPECT_EQ(head_of(r.get())->address, address);
  EXPECT_TRUE(rcdel(0, r));
  // Goes through the whole index, since a deleted record must leave no entry behind.
  for (mlDMA at = by_code.all().first(); at; at = by_code.next()) EXPECT_NE(at, address);
  select_database(was);
}

TEST_F(a_new_company, has_system_defaults) {
  record_buffer* settings = rconel(db, defaults::record);
  ASSERT_TRUE(settings);
  EXPECT_STREQ(occ_text(settings, defaults::text::settings, defaults::settings::company), "Acme");
  occ_put_text(settings, defaults::text::settings, defaults::settings::company, "");
  occ_put_value(settings, defaults::value::accounts, defaults::accounts::receivable, 8192);
  EXPECT_TRUE(rcwrtd(db, settings));
  const record_ptr again(rcone(db, defaults::record));
  EXPECT_EQ(occ_value(again.get(), defaults::value::accounts, defaults::accounts::receivable), 8192u);
}

TEST_F(a_new_company, tells_reports_the_names_of_columns_but_no_secrets) {
  const auto definition = [&](const char* name) {
    dadfil(db, name);
    return record_ptr(deffil(db, name));
  };
  // An item's text can run on into those after it, so it is cut at the first separator; the last
  // has none and stays whole.
  const auto item = [](const record_ptr& of, int field, int n) {
    const std::string rest = occ_text(of.get(), field, n);
    return rest.substr(0, rest.find('\xFF'));
  };
  const record_ptr invoices = definition(nv::table), journal = definition(tj::table),
                   users = definition("users");
  EXPECT_EQ(item(invoices, dd::text::fields, nv::text::ship_via), "SHIP_VIA");
  // Text 3 already gave field 3 its name, so the value with that number goes to the further names,
  // with width 0 as it isn't fixed.
  EXPECT_TRUE(std::strstr(occ_text(invoices.get(), dd::text::more_fields, 0), "ORDER:3:0:11:KO"));
  EXPECT_EQ(item(journal, dd::text::indexes, tj::index::gl), "GL");
  EXPECT_FALSE(std::strstr(occ_text(users.get(), dd::text::fields, 0), "PASSWORD"));
}

TEST(Fixed, DatesAndFlagsHaveNoSign) {
  const record_ptr r(rctmp());
  put_fixed_int(r.get(), tj::fixed::date, 45000);
  // Sets every bit of its 8 bytes, which must not reach the date. Read as signed 16 bits, 45000
  // would come back as -20536.
  put_fixed_int(r.get(), nv::fixed::paid, -1);
  EXPECT_EQ(fixed_int(r.get(), tj::fixed::date), 45000);
}

// Opens no library, unlike the fixture, so the file is read with what it holds itself.
TEST(CompanyFile, OfTheFirstBuildOpens) {
  put_log_into("/dev/null");
  const text_folder folder;
  const std::string path = folder.path / "company.dat";
  {
    const disk_file file = disk_open(path.c_str(), file_mode::create);
    ASSERT_TRUE(disk_resize(file, first_company_size));
    for (const auto& [at, digits] : first_company) {
      std::string bytes;
      // Two digits make a byte, "4B" giving 75. Their count must be even, or c would step over the
      // ending zero.
      for (const char* c = digits; *c; c += 2)
        bytes += static_cast<char>(std::stoi(std::string(c, 2), nullptr, 16));
      disk_write(file, at, bytes.data(), bytes.size());
    }
    disk_close(file);
  }
  const int db = kelopen(path.c_str());
  ASSERT_TRUE(db);
  mem_block* by_code = ixopen(db, dadfil(db, land::table), land::index::code);
  for (const char* code : {"NORTH", "SOUTH"}) {
    std::uint8_t key[most_key_bytes + 8] = {};
    put_key_text(key, by_code, 1, code);
    const record_ptr found(rcred(db, ixexac(db, by_code, key)));
    EXPECT_STREQ(occ_text(found.get(), land::text::name, 1), "Meadow") << code;
  }
  mem_free(by_code);
  const record_ptr settings(rcone(db, defaults::record));
  EXPECT_STREQ(occ_text(settings.get(), defaults::text::settings, defaults::settings::company), "First");
  EXPECT_TRUE(kelclose(db));
  EXPECT_TRUE(take_shown().empty());
}
