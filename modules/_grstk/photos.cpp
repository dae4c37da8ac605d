// Photographs of a variety. Their files lie in the company's folder of photos unless they name another place.
// A PDF is shown by its sign, and opened with its own program.
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "corekit/corekit.h"
#include "global_record.h"
#include "grstk.h"
#include "platform/programs.h"
#include "runner/runner.h"
#include "screen/screen.h"
#include "scriptcomp/bindings.h"

namespace {

constexpr char large[] = "X2";
// On the first page the first photo, on that of the photos all others.
constexpr const char* small[] = {"X1", "X3", "X4", "X5", "X6", "X7", "X8", "X9", "XA", "XB", "XC", "XD"};

const global_record& global = *get_global_record();

std::string photo(int n) { return trimmed(labelled("PHOTO").text(n)); }

bool is_pdf(const std::string& file) {
  return file.size() > 4 && !text_compare_nocase(file.c_str() + file.size() - 4, ".PDF");
}

std::string path_of(const std::string& file) {
  return file.find('/') == file.npos ? global.picture_folder + file : file;
}

void put_photo(const char* label, const std::string& file) {
  if (const int at = find_label(label)) put_picture(at, is_pdf(file) ? "pdf_logo.bmp" : file.c_str());
}

bool is_on_photo_page() { return ck_whichpage(find_label(large)) == screen_page(0); }

}

static void show_large(const std::string& file) {
  text_copy_max(current_variety().photo, file.c_str(), sizeof current_variety().photo - 1);
  put_photo(large, file);
}

void show_photos() {
  int n = 0;
  for (const char* label : small) put_photo(label, photo(++n));
  show_large(photo(1));
}

// Also when a line was inserted or deleted. What is shown large stays as long as it's listed.
int photo() {
  const std::string before = current_variety().photo;
  const field photos = labelled("PHOTO");
  show_photos();
  for (int n = photos.lines(); n > 1; --n)
    if (photo(n) == before) show_large(before);
  return 0;
}

static void open_pdf(const std::string& file) {
  if (!open_with(global.pdf_reader, path_of(file).c_str()))
    show_alert(alert::refusal, "No program could open the file");
}

// Number n, 0 the first: by a click on the small one of the first page, or on the large one.
int big_photo() {
  const std::string file = photo(std::max<int>(current_pws()->call_argument, 1));
  if (photo(1).empty()) {
    show_alert(alert::plain, "No photographs available for display");
    return 0;
  }
  if (file.empty()) return 0;
  if (!is_on_photo_page()) labelled("PHOTO").go();
  show_large(file);
  if (is_pdf(file)) open_pdf(file);
  return 0;
}

// The user looks for a file, which takes the current line.
int get_photo() {
  static std::atomic<bool> is_told{false};
  if (!*global.picture_folder && !is_told.exchange(true))
    show_alert(alert::plain,
               "You need to set a PHOTO FOLDER.\rInventory photos should be placed in a separate folder\r"
               "identified in Preferences with the key \"PHOTO FOLDER\".\rThen, omit the path and put just "
               "the photo "
               "file name.");
  PWS* task = current_pws();
  const std::string folder = global.picture_folder;
  char path[260];
  text_copy_max(path, folder.c_str(), sizeof path - 1);
  task->reqevent = field_event::none;
  const int mode = file_choice::existing | (folder.empty() ? 0 : file_choice::in_folder);
  if (!choose_file(mode, "", path, sizeof path - 1)) return 0;
  std::string chosen = path;
  if (!folder.empty() && chosen.starts_with(folder)) chosen.erase(0, folder.size());
  const int line = std::max<int>(task->curline, 1);
  labelled("PHOTO").put(chosen, line);
  show_photos();
  labelled("PHOTO").go(line + 1);
  return 0;
}

// For the program SEED_PIX: the large photo so many thousandths of an inch wide, and no deeper than a page.
std::string print_invpix(const std::string& width) {
  const std::string file = current_variety().photo;
  std::uint16_t wide = 0, deep = 0;
  if (file.find_first_of(",}") != file.npos || !bitmap_wd(file.c_str(), &wide, &deep) || !wide || !deep)
    return "";
  constexpr double deepest = 10;
  double w = num_text_to_double(width.c_str()), d = w * deep / wide;
  if (d > deepest) {
    d = deepest;
    w = d * wide / deep;
  }
  char markup[400];
  std::snprintf(markup, sizeof markup, "{{b=%s,w%.3f,d%.3f}}", file.c_str(), w, d);
  return markup;
}

static int print_photo() {
  PWS* task = current_pws();
  const std::string shown = current_variety().photo;
  if (shown.empty()) return big_photo();  // which says that there is none
  if (is_pdf(shown)) {                    // its own program prints it
    open_pdf(shown);
    return 0;
  }
  text_copy_max(task->request_text, "seed_pix\xFE-L", sizeof task->request_text - 1);
  task->popup_word = 0;
  start_program();
  return 0;
}

namespace to_print {
constexpr std::uint64_t photo = 1, stock_by_lot = 2;  // as HOTINV_MENU answers
}

// On the page of the photos it's clear what is to be printed.
int inv_hotprint() {
  PWS* task = current_pws();
  std::uint64_t wanted = to_print::photo;
  if (!is_on_photo_page()) {
    screen(opened::by_name | opened::waits, 1, 0, "HOTINV_MENU");
    wanted = task->handover.exchange(0);
  }
  if (wanted == to_print::photo) print_photo();
  if (wanted == to_print::stock_by_lot) {
    for (char(&number)[100] : task->filed_number)  // the list begins and ends with this variety
      text_copy_max(number, labelled("CODE").text().c_str(), sizeof number - 1);
    screen(opened::by_name, 1, 0, "LOTSTOCK");
  }
  return 0;
}

int answer() {
  const bool wants_photo = labelled("PHOTO").text().find("black") != std::string::npos;
  current_pws()->parent_pws.load()->handover = wants_photo ? to_print::photo : to_print::stock_by_lot;
  return popscreen();
}

[[maybe_unused]] static const bool bound = zex_bind("print_invpix", print_invpix, zex_texts::report_lines);

// There and back with one key.
int ExpandComments() {
  variety_block& v = current_variety();
  const int own = ck_whichpage(find_label("COMMENT")), now = screen_page(0);
  if (now == own) return ShrinkComments();
  v.comment_from = now;
  screen_page(own);
  labelled("COMMENT").go();
  return 0;
}

int ShrinkComments() {
  variety_block& v = current_variety();
  screen_page(std::max(v.comment_from, 1));
  labelled("NAME").go();
  return 0;
}
