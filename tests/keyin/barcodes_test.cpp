// Barcodes are read back by a reader that isn't ours, from what a screen shows and a label printer prints.
#include "keyin/barcodes.h"

#include <gtest/gtest.h>

#include <fstream>
#include <set>

#include "alerts/alerts.h"
#include "keyin/keyin.h"
#include "keyin/markup.h"
#include "platform/printers.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "tables/defaults.h"
#include "tables/users.h"
#include "tests/fixtures/company.h"
#include "tests/fixtures/with_main_thread.h"

static global_record& global = *get_global_record();

static std::string encode(int kind, int options, const std::string& data) {
  static char out[8000];
  // An encoder that leaves out untouched is found by this: the tests for refused data expect an
  // empty text, which a fresh static buffer would show by itself.
  std::strcpy(out, "before");
  barcode_encode(data.c_str(), out, kind, options);
  return out;
}

struct barcodes : testing::Test {
  barcodes() {
    std::strcpy(task->face_table[0], "ARIAL");
    // Takes away the messages of earlier tests, so that take_shown() in a test tells only its own.
    take_shown();
  }
  ~barcodes() {
    task->window_dc = task->output_dc = task->printer_dc = task->printer_measure_dc = nullptr;
    task->use_count = 0;
    PutPWS(nullptr);
  }

  // Draws a marked-up text in a picture of its own: on the screen, or with the dots of a printer.
  std::string picture_of(const std::string& text, int per_inch) {
    // With per_inch 0 the text is drawn as on the screen. Another value makes a PDF printer with
    // that many dots, and the context is then made to match it and stands in printer_dc in place
    // of window_dc.
    const std::string pdf = testing::TempDir() + "/barcodes_test.pdf";
    device_context* const printer =
        per_inch ? create_pdf_context(pdf.c_str(), {.per_inch = per_inch}) : nullptr;
    const int width = 1200, depth = 340;
    device_context* const dc = create_context(width, depth, printer);
    task->output_dc = dc;
    (printer ? task->printer_dc : task->window_dc) = dc;
    const prompt_descriptor place{
        .x = 20, .y = 20, .width = width - 40, .depth = depth - 40, .font_size = 14};
    constexpr colour white = rgb(255, 255, 255);
    const colour_block colours{.fill = white, .lower = white, .upper = white};
    inp_vals field{};
    field.prompt_desc = &place;
    field.colours = &colours;
    field.dc = dc;
    std::string data = text;
    field.text = data.data();
    field.field_flags = field_flag::display_only;
    keyin(&field);
    // render_pos is where the drawing ended. The tests of squeezing and filling compare it through
    // last_width, and the picture is cut 40 behind it, or at the context's edge, as a reader needs
    // blank space behind the bars.
    const int end = last_width = field.render_pos;
    const std::string file =
        testing::TempDir() + "/barcode" + std::to_string(getpid()) + "_" + std::to_string(files++) + ".png";
    picture* const shown = take_picture(dc, {0, 0, std::min(end + 40, width), depth});
    std::ofstream(file) << png_of(shown);
    destroy_picture(shown);
    // The task lets go of the context before it is destroyed, and the printer is closed last
    // because the context was made from it.
    task->output_dc = task->printer_dc = task->window_dc = nullptr;
    destroy_context(dc);
    if (printer) close_printer(printer);
    return file;
  }

  PWS* const task = CreatePWS(nullptr);
  int files = 0, last_width = 0;
};

// What the reader finds in each picture: its kind and its text.
static std::vector<std::string> read_back(const std::vector<std::string>& files) {
  // One call reads all pictures. The callers count on one line for each file in the order given,
  // so that found[n] belongs to files[n].
  std::string command = "LC_ALL=C ZXingReader -1";
  for (const std::string& file : files) command += " '" + file + "'";
  std::vector<std::string> found;
  FILE* const reader = popen(command.c_str(), "r");
  char line[3000];
  while (std::fgets(line, sizeof line, reader)) {
    line[std::strcspn(line, "\n")] = 0;
    // A line begins with the file's name, so the kind and the text stand behind the first blank,
    // and the path itself mustn't hold one. A picture in which nothing was read adds an empty
    // text, which keeps the count in step.
    const char* behind_name = std::strchr(line, ' ');
    found.push_back(behind_name ? behind_name + 1 : "");
  }
  pclose(reader);
  if (!std::getenv("KEEP_PICTURES"))
    for (const std::string& file : files) std::remove(file.c_str());
  return found;
}

TEST_F(barcodes, are_read_back_from_screen_and_printer) {
  const std::string digits(100, '7'),
      words = "Ship to: Meadow & Sons, 12 Mill Lane; lot #4711/B (25 kg) 100% pure. ";
  std::string eleven;
  for (int n = 0; n < 11; n++) eleven += "<U+E9>";
  // read is what the reader must say, check digit included. For UPC-E, 01230000045 drops its
  // zeros: 0, then 123, 45 and a 3 for the way they were dropped, then the check digit 1, which
  // gives 01234531.
  const struct {
    std::string code, data, read;
  } cases[] = {
      {"UPC-A", "01234567890", "UPC-A \"012345678905\""},
      {"UPC-A", "99887766554", "UPC-A \"998877665548\""},
      {"UPC-A", "012345678909", "UPC-A \"012345678905\""},  // a wrong check digit is put right
      {"UPC-E", "01230000045", "UPC-E \"01234531\""},
      {"EAN-8", "9638507", "EAN-8 \"96385074\""},
      {"EAN-13", "400638133393", "EAN-13 \"4006381333931\""},
      {"EAN-13", "978020137962", "EAN-13 \"9780201379624\""},
      {"CODE39", "LOT-47.11 %", "Code39 \"LOT-47.11 /E\""},
      {"CODE39", "Ab1/", "Code39 \"A+B1/O\""},
      {"CODE128", "Item 12345-x 99", "Code128 \"Item 12345-x 99\""},
      {"CODE128", "0012345678", "Code128 \"0012345678\""},
      {"CODE128", "7", "Code128 \"7\""},
      {"CODE128", "1234567", "Code128 \"1234567\""},
      {"CODE128", "Lot\x90 4{{z}}", "Code128 \"Lot; 4\""},  // as a report has it from the company's data
      {"CODEPDF417", "Lot 4711", "PDF417 \"Lot 4711\""},
      {"CODEPDF417", digits, "PDF417 \"" + digits + "\""},
      {"CODEPDF417", words + words + words + words, "PDF417 \"" + words + words + words + words + "\""},
      {"CODEPDF417", "M\xFCller 4711", "PDF417 \"M<U+FC>ller 4711\""},
      {"CODEPDF417", "123\xE9", "PDF417 \"123<U+E9>\""},
      {"CODEPDF417", std::string(11, '\xE9'), "PDF417 \"" + eleven + "\""},
      {"CODEPDF417", "\xC3\xA9\xC3\xA9\xC3\xA9", "PDF417 \"<U+E9><U+E9><U+E9>\""},  // taken for UTF-8
      {"CODEPDF417:BARCODE PDF417 X2", words, "PDF417 \"" + words + "\""}};
  // Each case is drawn twice, for the screen and at 203 dots. So files[n] belongs to cases[n / 2],
  // and an odd n is the printed one.
  std::vector<std::string> files;
  for (const auto& c : cases)
    for (const int per_inch : {0, 203})
      files.push_back(picture_of("{{bc=" + c.code + "}}" + c.data, per_inch));
  const std::vector<std::string> found = read_back(files);
  ASSERT_EQ(found.size(), files.size());
  for (std::size_t n = 0; n < files.size(); n++)
    EXPECT_EQ(found[n], cases[n / 2].read) << files[n] << (n % 2 ? " at 203 dots" : " on the screen");
}

TEST_F(barcodes, are_squeezed_into_their_room_and_still_read) {
  const std::string data = "Item 12345-x 99";
  picture_of("{{bc=CODE128}}" + data, 203);
  // Four fifths of the width that the code takes by itself, so it can't fit unless sq really makes
  // it narrower.
  const int room = last_width * 4 / 5;
  const std::string file = picture_of("{{bc=CODE128,sq" + std::to_string(room) + "}}" + data, 203);
  EXPECT_LE(last_width, room);
  EXPECT_EQ(read_back({file}), std::vector<std::string>{"Code128 \"" + data + "\""});
}

TEST_F(barcodes, fill_a_label_in_width_and_height_apart) {
  picture_of("{{bc=CODE128}}4711-A", 203);
  const int usual = last_width;
  // Twice the usual width, which the code must reach exactly. The [[x]] in the middle of the data
  // must not get into the bars, and the reader finds 4711-A.
  const std::string file =
      picture_of("{{bc=CODE128,fi" + std::to_string(2 * usual) + ",40}}4711[[x]]-A", 203);
  EXPECT_EQ(last_width, 2 * usual);
  EXPECT_EQ(read_back({file}), std::vector<std::string>{"Code128 \"4711-A\""});
}

// A reader mends a wrong codeword without a word, so reading back doesn't prove the table. Each pattern is
// four bars and four spaces of up to six modules, the bars tell its cluster, and no two are alike.
TEST_F(barcodes, each_pdf417_pattern_belongs_to_its_cluster) {
  std::set<int> patterns;
  // There are three clusters of 929 codewords: n / 929 is the cluster and n % 929 the codeword.
  for (int n = 0; n < 3 * 929; ++n) {
    // A pattern has 17 modules. The first is a bar and the last a space, so the letters hold only
    // the 15 between them, five to a letter: A to F are 0 to 5, and a to z are 6 to 31.
    int modules = 1;
    for (const char c : std::string_view(pdf417_letters(n / 929, n % 929), 3))
      modules = modules << 5 | (c < 'a' ? c - 'A' : c - 'a' + 6);
    modules <<= 1;
    patterns.insert(modules);
    // Collects the lengths of the runs. The first bar's module is counted already, and a bit that
    // differs from its left neighbour begins a new run; bars end up at the even places and spaces
    // at the odd ones.
    std::vector<int> widths{1};
    for (int bit = 15; bit >= 0; --bit)
      if ((modules >> bit ^ modules >> (bit + 1)) & 1)
        widths.push_back(1);
      else
        ++widths.back();
    ASSERT_EQ(widths.size(), 8u) << n;
    ASSERT_LE(std::ranges::max(widths), 6) << n;
    // The bars alone give the cluster's number, which is 0, 3 or 6. Their sum can be as low as 1 -
    // 6 + 1 - 6 = -10, and 18 more keeps the remainder from being negative.
    ASSERT_EQ((widths[0] - widths[2] + widths[4] - widths[6] + 18) % 9, n / 929 * 3) << n;
  }
  EXPECT_EQ(patterns.size(), 3u * 929);
}

TEST_F(barcodes, pdf417_rows_follow_from_the_data) {
  static char out[8000];
  // Two letters share a codeword: 80 letters make 40, with 8 for correction and 1 for the length
  // 49 rows of one column. 322 letters come to 194 codewords, too many for one or two columns of
  // 90 rows, so three columns take 65 rows. 1800 letters are refused, and out must not keep the
  // rows of the case before.
  const struct {
    std::string data;
    int columns, level, result, rows;
  } cases[] = {{"AB", 5, -1, 0, 3},
               {std::string(80, 'A'), 1, -1, 0, 40 + 8 + 1},
               {std::string(82, 'A'), 1, -1, 0, 41 + 16 + 1},
               {std::string(322, 'A'), 1, -1, 0, (161 + 32 + 1 + 2) / 3},  // no more than 90 rows
               {std::string(12, '\xE9'), 1, 2, 0, 11 + 8 + 1},
               {std::string(1760, 'A'), 30, -1, 10, 30},
               {std::string(1800, 'A'), 30, -1, 2, 0}};
  for (const auto& c : cases) {
    EXPECT_EQ(pdf417_encode(c.data.c_str(), out, c.columns, c.level, 3), c.result) << c.data.size();
    EXPECT_EQ(std::ranges::count(std::string_view(out), '\n'), c.rows) << c.data.size();
  }
}

TEST_F(barcodes, become_the_characters_of_their_fonts) {
  // Kind 1 sets its asterisks around the data, spells the small a as +A and drops the tab.
  const struct {
    int kind, options;
    const char *data, *characters;
  } cases[] = {{4, 0x82, "01234567890", "t56789rDEFG>W"},
               {4, 0x42, "01200000345", "vI67LM4}"},
               {4, 0x22, "9638507", "u=:7<rC>EBu"},
               {1, 0x88, "a-1\t", "*+A-1*"},
               {7, 0x88, "00010299", "\xCD\xCF!\"\xC7\xC5\xCE"},
               {7, 0x88, "A12345",
                "\xCC"
                "A\xC7,B\xC8"
                "5\xCF\xCE"}};
  for (const auto& c : cases) EXPECT_EQ(encode(c.kind, c.options, c.data), c.characters) << c.data;
  // Line ends written out with backslashes must give the same code as the control characters
  // themselves.
  EXPECT_EQ(encode(8, 3, "a\\R\\nb\\Nc"), encode(8, 3, "a\r\nb\r\nc"));
}

TEST_F(barcodes, what_a_code_cannot_hold_draws_nothing) {
  const struct {
    int kind, options;
    std::string data;
  } cases[] = {{4, 0x82, "0123456789"}, {4, 0x82, "0123456789X"},
               {4, 0x22, "96385 7"},    {4, 0x12, ""},
               {7, 0x88, "M\xFCller"},  {7, 0x88, "a\tb"},
               {1, 0x88, "M\xFCller"},  {1, 0x88, ""},
               {2, 0x08, "1234"},       {8, 3, std::string(1900, 'a') + "\x80"}};
  for (const auto& c : cases) EXPECT_EQ(encode(c.kind, c.options, c.data), "") << c.data;
  // An empty result is all the caller gets: encoding such data shows no message.
  EXPECT_TRUE(take_shown().empty());
}

// The zeros that stand there instead must not be read as an article's number.
TEST_F(barcodes, a_number_without_enough_zeros_is_no_upc_e) {
  std::vector<std::string> files;
  for (const char* begin : {"0123456789", "1123456789"})  // each check digit
    for (const char* end : {"0", "1", "2", "3", "4", "5", "6", "7", "8", "9"})
      files.push_back(picture_of(std::string("{{bc=UPC-E}}") + begin + end, 203));
  // This one has zeros enough but begins with 2, while UPC-E exists for 0 and 1 only. It shows no
  // message, so 20 are counted below for 21 pictures.
  files.push_back(picture_of("{{bc=UPC-E}}20000000000", 203));
  for (const std::string& found : read_back(files)) EXPECT_EQ(found.find("UPC"), std::string::npos) << found;
  const auto shown = take_shown();
  ASSERT_EQ(shown.size(), 20u);  // once for each number, however often it's painted
  EXPECT_EQ(shown[0].text, "UPC-A code (product part) too long to print as UPC-E");
}

TEST_F(barcodes, a_company_names_its_fonts) {
  const int db = make_company("barcodes_test.kel");
  task->task_database = static_cast<std::uint16_t>(db);
  ASSERT_TRUE(make_system_defaults(db));
  record_buffer* const company = rconel(db, defaults::record);
  // One line for each code, with its name, the font's face and the size; the lines are parted by
  // \xFF. The name may be in small letters, as code39 is here.
  occ_put_text(company, defaults::text::options, 1,
               "2OF5= Two of Five , 9999\xFF"
               "code39=Labels,60");
  // Written back before set_barcode_fonts is called, which reads the company of task_database and
  // would otherwise find the old options.
  rcwrtd(db, company);
  set_barcode_fonts();
  const barcode_font* const fonts = task->keyin_block->barcode_fonts;
  EXPECT_STREQ(fonts[CODE_39].face, "Labels");
  EXPECT_STREQ(fonts[CODE_39].size, "60");
  // Codes that the company doesn't name keep the faces and sizes they had by default, and that of
  // POSTNET is no size at all.
  EXPECT_STREQ(fonts[UPC_E].face, "BARCODE UPC");
  EXPECT_STREQ(fonts[UPC_E].size, "24");
  EXPECT_STREQ(fonts[POSTNET].size, "");
  kelclose(db);
  disk_remove("barcodes_test.kel");
}
