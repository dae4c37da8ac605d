// Documents for printers and PDF files. Both are written as PDF beside everything else, and delivered whole
// at the end.
#include <QPageLayout>
#include <QPdfWriter>
#include <QSaveFile>
#include <QTemporaryFile>
#include "platform/code_page.h"
#include "platform/files.h"
#include "platform/print_service.h"
#include "platform/qt/context.h"

namespace {

// Where the pages are collected. It remembers why a write has failed: who writes PDF doesn't look.
struct spool_file : QTemporaryFile {
  int failure = 0;  // errno
  // Keeps the errno of the first write that fell short, since later calls may overwrite it;
  // deliver looks at it before anything is sent.
  qint64 writeData(const char* from, qint64 count) override {
    const qint64 written = QTemporaryFile::writeData(from, count);
    if (written != count && !failure) failure = errno;
    return written;
  }
};

// Owns its spool, which as a member is destroyed before the QPdfWriter base that writes to it.
// Painting must therefore have ended before the delete.
struct document_device : QPdfWriter {
  explicit document_device(spool_file* spool_) : QPdfWriter(spool_), spool(spool_) {}

  std::unique_ptr<spool_file> spool;
  std::string printer, file, title;  // one of the first two
  printer_settings settings;
  paper page;
  bool open = false, page_open = false;
  // Pages begun in this document: the first needs no newPage, and with none nothing is delivered.
  int pages = 0;
};

// Of a write that a full disk has cut short the file knows no more than that it has failed.
bool told_by(const QFileDevice& file, int why = errno) {
  const QString text = file.errorString(), unknown = QFile().errorString();
  note_print_failure(why, text == unknown ? std::strerror(why) : text.toUtf8().constData());
  return false;
}

document_device* device_of(const device_context* dc) {
  return dc ? dynamic_cast<document_device*>(dc->device) : nullptr;
}

// In landscape the page is turned to the left on its way to the paper: its top comes to lie at the left edge.
paper page_on(const paper& p, bool landscape) {
  // A sheet of 850 by 1100 with edges top 10, left 20, bottom 30, right 40 becomes 1100 by 850
  // with top 20, left 30, bottom 40, right 10.
  return landscape ? paper{p.length, p.width, p.left, p.bottom, p.right, p.top} : p;
}

bool set_paper(document_device& d, const paper& sheet, const printer_settings& s) {
  d.settings = s;
  const paper page = d.page = page_on(sheet, s.landscape);
  const QPageSize size(QSizeF(page.width / 100.0, page.length / 100.0), QPageSize::Inch, {},
                       QPageSize::ExactMatch);
  const QMarginsF edges(page.left, page.top, page.right, page.bottom);
  // Portrait even for landscape, because page_on has already exchanged the sides; Qt would turn
  // them once more. Hundredths become inches: 850 is 8.5.
  return d.setPageLayout({size, QPageLayout::Portrait, edges / 100, QPageLayout::Inch});
}

paper sheet_of_file(const printer_settings& s) {
  // One length alone is not enough: unless both are given, the default sheet of 850 by 1100 is
  // taken.
  return s.paper_width && s.paper_length ? paper{s.paper_width, s.paper_length} : paper{};
}

device_context* create_document_context(const paper& sheet, int per_inch, const printer_settings& s) {
  need_application();
  auto* spool = new spool_file;
  if (!spool->open()) {
    told_by(*spool);
    // Until a document_device has taken the spool it must be deleted by hand, and only after
    // told_by has read its error.
    delete spool;
    return nullptr;
  }
  auto* device = new document_device(spool);
  device->setCreator("Quorvald");
  device->setResolution(per_inch);
  set_paper(*device, sheet, s);
  return create_device_context(device);
}

bool deliver(document_device& d) {
  spool_file& spool = *d.spool;
  if (spool.failure) return told_by(spool, spool.failure);
  // Buffered bytes have to reach the file, and reading starts again from its beginning, as the
  // position is still where writing stopped.
  if (!spool.flush() || !spool.seek(0)) return told_by(spool);
  const auto read = [&](char* to, std::size_t most) -> std::int64_t {
    return spool.read(to, static_cast<qint64>(most));
  };
  if (!d.printer.empty())
    return send_document(d.printer.c_str(), d.title.c_str(), "application/pdf", d.settings, read);

  // QSaveFile writes beside the target and replaces it at commit; without that the old file stays
  // as it was.
  QSaveFile file(QString::fromStdString(host_path(d.file.c_str())));
  std::vector<char> part(64 * 1024);
  bool whole = file.open(QIODevice::WriteOnly);
  // Starts at 1 only to enter the loop. A count of 0 is the end of the spool, a negative one a
  // failed read, which prevents the commit.
  for (std::int64_t count = 1; whole && count > 0;) {
    count = read(part.data(), part.size());
    whole = count >= 0 && file.write(part.data(), count) == count;
  }
  if (whole && file.commit()) return true;
  return told_by(file);
}

}

device_context* create_printer_context(const char* printer, const printer_settings& s) {
  paper sheet;
  int per_inch = 0;
  if (!ask_paper(printer, s, sheet, per_inch)) return nullptr;
  device_context* dc = create_document_context(sheet, per_inch, s);
  if (dc) device_of(dc)->printer = printer;
  return dc;
}

device_context* create_pdf_context(const char* file, const printer_settings& s) {
  constexpr int usual_resolution = 600;
  device_context* dc =
      create_document_context(sheet_of_file(s), s.per_inch ? s.per_inch : usual_resolution, s);
  if (dc) device_of(dc)->file = file;
  return dc;
}

void name_pdf_file(device_context* dc, const char* file) {
  // The name is used only in deliver, so it can change until end_document.
  if (document_device* const d = device_of(dc); d && d->printer.empty()) d->file = file;
}

bool change_paper(device_context* dc, const printer_settings& s) {
  document_device* const d = device_of(dc);
  return d && d->printer.empty() && set_paper(*d, sheet_of_file(s), s);
}

paper page_of(const device_context* dc) {
  const document_device* d = device_of(dc);
  return d ? d->page : paper{};
}

void close_printer(device_context* dc) {
  document_device* const d = device_of(dc);
  if (!d) return;
  abort_document(dc);
  destroy_context(dc);
  // The context goes first, since its painter works on this device.
  delete d;
}

void set_resolution(device_context* dc, int per_inch) {
  // Changes only what the context tells about itself; the resolution of the PDF and the
  // coordinates of dots stay.
  dc->size.per_inch_x = dc->size.per_inch_y = per_inch;
}

bool start_document(device_context* dc, const char* title) {
  document_device* const d = device_of(dc);
  if (!d || d->open) return false;
  // The same spool serves each document in turn. Resizing doesn't move the position, so both steps
  // are needed.
  if (!d->spool->resize(0) || !d->spool->seek(0)) {
    return told_by(*d->spool);
  }
  d->spool->failure = 0;
  d->title = title;
  d->setTitle(QString::fromStdString(to_utf8(title)));
  d->open = true;
  d->pages = 0;
  return true;
}

bool start_page(device_context* dc) {
  document_device* const d = device_of(dc);
  if (!d || !d->open || d->page_open) return false;
  // QPdfWriter has its first page as soon as painting begins; a newPage there would leave a blank
  // one in front.
  if (!painter_of(dc) || (d->pages > 0 && !d->newPage())) return told_by(*d->spool);
  d->pages++;
  return d->page_open = true;
}

bool end_page(device_context* dc) {
  document_device* const d = device_of(dc);
  // Letters still waiting belong to this page and would otherwise land on the next.
  if (d) put_down_letters(dc);
  return d && std::exchange(d->page_open, false);
}

bool end_document(device_context* dc) {
  document_device* const d = device_of(dc);
  if (!d || !d->open) return false;
  d->open = d->page_open = false;
  // Ending the painter writes the last parts of the PDF, so it must come before deliver reads the
  // spool. A page left open is closed with it.
  end_painting(dc);
  return d->pages == 0 || deliver(*d);
}

void abort_document(device_context* dc) {
  document_device* const d = device_of(dc);
  if (!d || !d->open) return;
  d->open = d->page_open = false;
  // What was written stays in the spool until the next start_document empties it.
  end_painting(dc);
}
