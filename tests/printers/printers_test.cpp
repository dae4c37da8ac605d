/*
 * Drives the printing layer through device contexts, first with PDF files and then with the queues
 * of a print service. A context is created, carries one document after another between
 * start_document and end_document, and is closed at the end. Failures come back as false or null,
 * and print_error then holds the reason. The last tests take the service away, by freezing it or
 * by naming a socket that doesn't exist, and check that callers get an answer all the same.
 */
#include "platform/printers.h"
#include <sys/resource.h>
#include "tests/fixtures/print_service.h"
#include "tests/fixtures/with_main_thread.h"

namespace {

// A failed ASSERT returns only from this helper, and the calling test goes on. The face is a fifth
// of an inch high at any resolution, for example 60 dots at 300 per inch.
void print_page(device_context* dc, const char* text) {
  ASSERT_TRUE(start_page(dc));
  style_of(dc).face = find_font({.height = size_of(dc).per_inch_y / 5});
  put_text(dc, 0, 0, text);
  ASSERT_TRUE(end_page(dc));
}

// Paper is given in hundredths of an inch and upright, and landscape exchanges the sides: 1169 *
// 300 / 100 = 3507 dots wide and 827 * 300 / 100 = 2481 deep. The tolerance of 3 dots leaves room
// for rounding.
TEST(documents, have_the_size_that_the_settings_ask_for) {
  own_folder folder;
  const std::string file = folder.file("a.pdf");
  device_context* dc = create_pdf_context(
      file.c_str(), {.paper_width = 827, .paper_length = 1169, .landscape = true, .per_inch = 300});
  const device_size size = size_of(dc);
  EXPECT_EQ(size.per_inch_x, 300);
  EXPECT_NEAR(size.width, 3507, 3);
  EXPECT_NEAR(size.depth, 2481, 3);
  EXPECT_EQ(page_of(dc).width, 1169);
  set_resolution(dc, 100);  // letters and pictures get smaller, the page doesn't
  EXPECT_EQ(size_of(dc).per_inch_x, 100);
  EXPECT_EQ(size_of(dc).width, size.width);
  close_printer(dc);
}

TEST(documents, become_files_of_real_text_one_after_the_other) {
  if (!installed("pdftotext")) GTEST_SKIP() << "pdftotext isn't installed";
  own_folder folder;
  const std::string file = folder.file("a.pdf");
  device_context* dc = create_pdf_context(file.c_str(), {});
  ASSERT_TRUE(start_document(dc, "First"));
  // The text goes in with one byte per letter, \xFC for the u with two dots, and has to come out
  // of the PDF as the same letter in UTF-8.
  print_page(dc, "M\xFCller, 1,234.50");
  print_page(dc, "Page two");
  // Nothing may stand under the final name before end_document, so that nobody opens a file with
  // pages missing.
  EXPECT_FALSE(std::filesystem::exists(file)) << "half a document";
  ASSERT_TRUE(end_document(dc));
  const std::string text = text_of_pdf(file);
  EXPECT_NE(text.find("M\u00FCller, 1,234.50"), text.npos);
  // pdftotext ends each page with a form feed, so two pages give two.
  EXPECT_EQ(std::count(text.begin(), text.end(), '\f'), 2);

  ASSERT_TRUE(start_document(dc, "Dropped"));
  print_page(dc, "Dropped");
  abort_document(dc);
  // After the abort no document is open, so there is nothing to end, and the file of the first
  // document must be untouched.
  EXPECT_FALSE(end_document(dc));
  EXPECT_EQ(text_of_pdf(file), text);

  ASSERT_TRUE(start_document(dc, "Second"));
  print_page(dc, "Second");
  ASSERT_TRUE(end_document(dc));
  // Position 0 shows that the new document replaced the old file and wasn't added to it.
  EXPECT_EQ(text_of_pdf(file).find("Second"), 0u);
  close_printer(dc);
}

TEST(documents, tell_why_a_file_could_not_be_written) {
  device_context* dc = create_pdf_context("/no/such/folder/a.pdf", {});
  ASSERT_TRUE(start_document(dc, "Lost"));
  // A context holds one document at a time, and a page can't be ended before it was started.
  // Neither refusal spoils the open document: the page that follows is still accepted, and the bad
  // folder is reported at the end.
  EXPECT_FALSE(start_document(dc, "Again"));
  EXPECT_FALSE(end_page(dc));
  print_page(dc, "Lost");
  EXPECT_FALSE(end_document(dc));
  EXPECT_NE(print_error().text, "");
  close_printer(dc);

  own_folder folder;
  const std::string file = folder.file("a.pdf");
  dc = create_pdf_context(file.c_str(), {});
  ASSERT_TRUE(start_document(dc, "Disk full"));
  // Writing past the size limit raises SIGXFSZ, which would kill the test program. Ignored, it
  // lets the write fail with EFBIG, much as on a full disk.
  std::signal(SIGXFSZ, SIG_IGN);
  // Only the soft limit is lowered, to 4096 bytes. The hard one stays unlimited, so the soft one
  // can be raised again.
  const rlimit small{4096, RLIM_INFINITY}, any{RLIM_INFINITY, RLIM_INFINITY};
  setrlimit(RLIMIT_FSIZE, &small);
  for (int page = 0; page < 400 && start_page(dc); page++) {
    put_text(dc, 0, 0, "Disk full");
    end_page(dc);
  }
  // The limit holds for the whole process, so it is lifted before anything is checked.
  const bool done = end_document(dc);
  setrlimit(RLIMIT_FSIZE, &any);
  EXPECT_FALSE(done);
  EXPECT_EQ(print_error().text, std::strerror(EFBIG));
  EXPECT_FALSE(std::filesystem::exists(file));
  close_printer(dc);
}

TEST_F(print_service, lists_its_printers_and_prints_documents_and_raw_bytes) {
  const auto printers = list_printers();
  ASSERT_EQ(printers.size(), 1u);
  EXPECT_EQ(printers[0].name, "office");
  EXPECT_EQ(printers[0].description, "Front office");

  // There is a zero byte among these, so the length has to travel with them: a string function
  // would stop at the third byte.
  const char drawer[] = {27, 'p', 0, 25, '\xFA'};
  ASSERT_TRUE(print_raw("office", drawer, sizeof drawer)) << print_error().text;
  EXPECT_EQ(printed(), std::string(drawer, sizeof drawer));

  device_context* dc =
      create_printer_context("office", {.paper_width = 850, .paper_length = 1100, .copies = 2});
  ASSERT_TRUE(dc) << print_error().text;
  ASSERT_TRUE(start_document(dc, "Invoice 1001"));
  print_page(dc, "Invoice");
  ASSERT_TRUE(end_document(dc)) << print_error().text;
  EXPECT_EQ(printed().substr(0, 5), "%PDF-");
  close_printer(dc);

  EXPECT_EQ(create_printer_context("cellar", {}), nullptr);
  EXPECT_NE(print_error().text, "");
}

TEST_F(print_service, may_hang_and_is_waited_for_as_long_as_the_caller_likes) {
  int asked = 0;
  // The callback is asked while the service is silent, and false ends the waiting: true, true,
  // false makes three calls. A service that answers at once leaves it at 0.
  const auto three_times = [&] { return ++asked < 3; };
  EXPECT_TRUE(print_service_answers(three_times));
  EXPECT_EQ(asked, 0);
  kill(service, SIGSTOP);
  EXPECT_FALSE(print_service_answers(three_times));
  EXPECT_EQ(asked, 3);
  // This callback wakes the service itself and returns true as long as the signal could be sent,
  // so the waiting goes on until the answer comes.
  EXPECT_TRUE(print_service_answers([&] { return kill(service, SIGCONT) == 0; }));
}

TEST(print_service_missing, is_no_printer) {
  // CUPS takes a server name that begins with a slash for the path of a local socket. This one
  // doesn't exist, so connecting fails at once.
  setenv("CUPS_SERVER", "/no/such/socket", 1);
  EXPECT_TRUE(list_printers().empty());
  EXPECT_EQ(create_printer_context("office", {}), nullptr);
  EXPECT_FALSE(print_raw("office", "x", 1));
  unsetenv("CUPS_SERVER");
}

}
