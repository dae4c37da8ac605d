// Everything goes through the machine's own print service, which knows the printers, their papers and trays,
// and turns PDF into what each of them prints.
#include "platform/print_service.h"
#include <cups/cups.h>
#include <cups/pwg.h>
#include "platform/code_page.h"
#include "platform/programs.h"
#include "platform/threads.h"

namespace {

// Kept per thread like the connection, so print_error tells only of calls on the same thread. A
// success doesn't clear it.
thread_local print_failure failure;

// This thread's connection. A service that wants a password gets none: nobody sits at the terminal.
http_t* service() {
  // CUPS keeps the callback per thread, so it is set at each use, whichever thread comes.
  cupsSetPasswordCB2(
      [](const char*, http_t*, const char*, const char*, void*) -> const char* { return nullptr; }, nullptr);
  return CUPS_HTTP_DEFAULT;
}

// Has to come right after the call that failed, before another CUPS call replaces the last error.
// It returns false so that callers can return its result.
bool failed() {
  note_print_failure(cupsLastError(), cupsLastErrorString());
  return false;
}

// After each of these times without an answer it is asked whether to go on.
struct patience {
  static constexpr int connection_ms = 1000;
  static constexpr double answer_s = 0.25;
  const std::function<bool()>& go_on;
  bool over = false;
  // Once go_on has said no it isn't asked again, and `over` tells the caller why the waiting
  // ended.
  bool lasts() {
    over = over || !go_on();
    return !over;
  }
};

// Null at once where there is no service.
http_t* connect(patience& waits) {
  for (;;) {
    const std::uint32_t since = clock_ms();
    http_t* const http = httpConnect2(cupsServer(), ippPort(), nullptr, AF_UNSPEC, cupsEncryption(), 1,
                                      patience::connection_ms, nullptr);
    // A failure well within the 1000 ms, say after 3 ms, is a refusal and ends the loop with null.
    // One that has used them up was silence, and the next try depends on go_on.
    if (http || clock_ms() - since < patience::connection_ms || !waits.lasts()) return http;
  }
}

// Millimetre hundredths, as the service counts, and inch hundredths, as we do.
int to_inch(int hundredths_mm) { return (hundredths_mm * 10 + 127) / 254; }
// Cuts off where to_inch rounds, yet a size survives the way there and back: 827 becomes 21005,
// and (210050 + 127) / 254 gives 827 again.
int to_mm(int hundredths_inch) { return hundredths_inch * 254 / 10; }

struct destination {
  // A null name asks for the default printer. There can be a dest without info; the object then
  // counts as false, and the destructor still frees dest.
  explicit destination(const char* name)
      : dest(cupsGetNamedDest(service(), name ? to_utf8(name).c_str() : nullptr, nullptr)) {
    if (dest) info = cupsCopyDestInfo(service(), dest);
  }
  ~destination() {
    if (info) cupsFreeDestInfo(info);
    if (dest) cupsFreeDests(1, dest);
  }
  destination(const destination&) = delete;
  destination& operator=(const destination&) = delete;

  cups_dest_t* dest;
  cups_dinfo_t* info = nullptr;
  explicit operator bool() const { return info; }
};

paper paper_from(const cups_size_t& size) {
  return {to_inch(size.width), to_inch(size.length), to_inch(size.top),
          to_inch(size.left),  to_inch(size.bottom), to_inch(size.right)};
}

// True when the service knows the size; else `size` has only what was asked for.
bool find_size(const destination& d, const printer_settings& s, cups_size_t& size) {
  size = {};
  if (!s.paper_width || !s.paper_length)
    return cupsGetDestMediaDefault(service(), d.dest, d.info, CUPS_MEDIA_FLAGS_DEFAULT, &size);
  const int width = to_mm(s.paper_width), length = to_mm(s.paper_length);
  if (cupsGetDestMediaBySize(service(), d.dest, d.info, width, length, CUPS_MEDIA_FLAGS_DEFAULT, &size))
    return true;
  // Margins and name stay empty for an unknown size, so choose_paper has to form a name from the
  // measures.
  size.width = width;
  size.length = length;
  return false;
}

struct tray {
  std::string keyword, name;
};

// The keyword is what the service wants back in a job, the name what the user reads; without a
// translation the keyword serves as both. Where the printer tells of no trays, ippGetCount of null
// is 0 and the list stays empty.
std::vector<tray> trays_of(const destination& d) {
  std::vector<tray> trays;
  ipp_attribute_t* const found = cupsFindDestSupported(service(), d.dest, d.info, CUPS_MEDIA_SOURCE);
  for (int i = 0; i < ippGetCount(found); i++) {
    const char* const keyword = ippGetString(found, i, nullptr);
    if (!keyword) continue;
    const char* const name = cupsLocalizeDestValue(service(), d.dest, d.info, CUPS_MEDIA_SOURCE, keyword);
    trays.push_back({keyword, from_utf8(name ? name : keyword)});
  }
  return trays;
}

int resolution_of(const destination& d) {
  constexpr int usual = 600;
  ipp_attribute_t* const found = cupsFindDestDefault(service(), d.dest, d.info, "printer-resolution");
  if (!found) return usual;
  int down = 0;
  ipp_res_t unit = IPP_RES_PER_INCH;
  int across = ippGetResolution(found, 0, &down, &unit);
  // 236 dots per cm become 59944 / 100 = 599 per inch.
  if (unit == IPP_RES_PER_CM) across = across * 254 / 100;
  // Outside 60 to 1200 the usual value stands in: 2400 gives 600.
  return across >= 60 && across <= 1200 ? across : usual;
}

// Documents may wait for their printer. Raw bytes are wanted now or never: a cash drawer mustn't spring open
// when the printer is back, once for each sale that it has missed.
constexpr const char* raw_patience = "20";  // seconds

// Judges by the state that came with the destination. A missing option reads as "" and counts as
// 0, which is no state, so a printer that tells nothing isn't stuck.
bool is_stuck(const destination& d) {
  const auto told = [&](const char* name) {
    const char* const value = cupsGetOption(name, d.dest->num_options, d.dest->options);
    return value ? value : "";
  };
  const char* const reasons = told("printer-state-reasons");
  const int state = std::atoi(told("printer-state"));
  return state == IPP_PSTATE_STOPPED || (state == IPP_PSTATE_PROCESSING && std::strstr(reasons, "offline"));
}

struct job_options {
  int count = 0;
  cups_option_t* list = nullptr;
  void add(const char* name, const std::string& value) {
    count = cupsAddOption(name, value.c_str(), count, &list);
  }
  ~job_options() { cupsFreeOptions(count, list); }
};

// Sets either media-col, when the wanted tray exists, or media, never both. A tray that the
// printer doesn't have is passed over, and the paper alone is asked for.
void choose_paper(const destination& d, const printer_settings& s, job_options& options) {
  cups_size_t size;
  const bool known = find_size(d, s, size);
  for (const tray& t : trays_of(d)) {
    if (s.tray.empty() || (t.name != s.tray && t.keyword != s.tray)) continue;
    // The measures are hundredths of a millimetre: A4 is 21000 by 29700.
    options.add("media-col", "{media-size={x-dimension=" + std::to_string(size.width) + " y-dimension=" +
                                 std::to_string(size.length) + "} media-source=" + t.keyword + "}");
    return;
  }
  char name[128] = "";
  if (known)
    options.add("media", size.media);
  else if (pwgFormatSizeName(name, sizeof name, "custom", nullptr, size.width, size.length, nullptr))
    options.add("media", name);
}

}

print_failure print_error() { return failure; }

void note_print_failure(int number, const char* text) { failure = {number, from_utf8(text ? text : "")}; }

// False only when go_on has ended the wait; a connection that is refused at once also gives true.
bool print_service_answers(const std::function<bool()>& go_on) {
  patience waits{go_on};
  if (http_t* const http = connect(waits)) {
    // CUPS calls this after each 0.25 s without an answer; 1 goes on waiting, 0 gives up. It is
    // handed `waits`, which must outlive the connection.
    httpSetTimeout(
        http, waits.answer_s, [](http_t*, void* p) { return static_cast<patience*>(p)->lasts() ? 1 : 0; },
        &waits);
    // cupsServer() may be the path of a socket, which is no host name.
    httpSetField(http, HTTP_FIELD_HOST, "localhost");
    // Any answer will do, even a refusal.
    if (httpHead(http, "/") == 0)
      while (httpUpdate(http) == HTTP_STATUS_CONTINUE) {
      }
    httpClose(http);
  }
  if (waits.over) note_print_failure(ETIMEDOUT, "The print service doesn't answer.");
  return !waits.over;
}

std::vector<printer_entry> list_printers() {
  std::vector<printer_entry> found;
  cups_dest_t* dests = nullptr;
  const int count = cupsGetDests2(service(), &dests);
  for (int i = 0; i < count; i++) {
    if (dests[i].instance) continue;  // a set of options for a printer that is listed too
    const char* const about = cupsGetOption("printer-info", dests[i].num_options, dests[i].options);
    found.push_back({from_utf8(dests[i].name), from_utf8(about ? about : ""), dests[i].is_default != 0});
  }
  cupsFreeDests(count, dests);
  return found;
}

// A printer without a driver doesn't tell its paper: then the caller's holds.
bool ask_printer(const char* name, printer_facts& facts) {
  const destination d(name);
  if (!d) return failed();
  cups_size_t size;
  if (find_size(d, {}, size)) facts.usual = paper_from(size);
  facts.per_inch = resolution_of(d);
  for (const tray& t : trays_of(d)) facts.trays.push_back(t.name);
  return true;
}

bool open_printer_settings(const char* name) {
  char address[1024];
  // The path of a socket can't stand in a web address, so the host name takes its place.
  const char* const server = *cupsServer() == '/' ? "localhost" : cupsServer();
  return httpAssembleURIf(HTTP_URI_CODING_ALL, address, sizeof address, "http", nullptr, server, ippPort(),
                          "/printers/%s", to_utf8(name).c_str()) == HTTP_URI_STATUS_OK &&
         open_with_desktop(address);
}

bool ask_paper(const char* printer, const printer_settings& s, paper& found, int& per_inch) {
  const destination d(printer);
  if (!d) return failed();
  cups_size_t size;
  find_size(d, s, size);
  found = size.width > 0 && size.length > 0 ? paper_from(size) : paper{};
  per_inch = s.per_inch ? s.per_inch : resolution_of(d);
  return true;
}

// Creates a job, opens its one document and passes on what `read` delivers, up to 64 KB at a time.
// `read` gives the count, 0 at the end and a negative number when it breaks off, which cancels the
// job.
bool send_document(const char* printer, const char* title, const char* format, const printer_settings& s,
                   const std::function<std::int64_t(char* to, std::size_t most)>& read) {
  const destination d(printer);
  if (!d) return failed();
  job_options options;
  if (!std::strcmp(format, raw_format)) {
    if (is_stuck(d)) {
      note_print_failure(IPP_STATUS_ERROR_DEVICE, "The printer doesn't answer.");
      return false;
    }
    options.add("job-cancel-after", raw_patience);
  } else {
    choose_paper(d, s, options);
    if (s.copies > 1) options.add("copies", std::to_string(s.copies));
    // IPP counts 3 as draft, 4 as normal and 5 as high. Any other quality adds nothing and leaves
    // the choice to the printer.
    if (s.quality == 1 || s.quality == 2) options.add("print-quality", "3");
    if (s.quality == 4) options.add("print-quality", "5");
  }
  const std::string name = to_utf8(title);
  int job = 0;
  // Statuses 0 to 2 are successes, among them those where the service replaced or ignored an
  // option.
  if (cupsCreateDestJob(service(), d.dest, d.info, &job, name.c_str(), options.count, options.list) >
      IPP_STATUS_OK_CONFLICTING)
    return failed();

  bool sent = cupsStartDestDocument(service(), d.dest, d.info, job, name.c_str(), format, 0, nullptr, 1) ==
              HTTP_STATUS_CONTINUE;
  std::vector<char> part(64 * 1024);
  while (sent) {
    const std::int64_t count = read(part.data(), part.size());
    if (count <= 0) {
      sent = count == 0;
      break;
    }
    sent =
        cupsWriteRequestData(service(), part.data(), static_cast<std::size_t>(count)) == HTTP_STATUS_CONTINUE;
  }
  // A document that broke off mustn't be printed as far as it came.
  if (sent && cupsFinishDestDocument(service(), d.dest, d.info) <= IPP_STATUS_OK_CONFLICTING) return true;
  // Noted first, since cancelling would replace the last error.
  failed();
  cupsCancelDestJob(service(), d.dest, job);
  return false;
}

bool print_raw(const char* printer, const void* bytes, std::size_t count) {
  const char* from = static_cast<const char*>(bytes);
  // Each call moves on in the bytes: 150000 are sent as 65536, 65536 and 18928, and then 0 ends
  // the document.
  return send_document(printer, "Raw", raw_format, {}, [&](char* to, std::size_t most) {
    const std::size_t part = std::min(most, count);
    std::memcpy(to, from, part);
    from += part;
    count -= part;
    return static_cast<std::int64_t>(part);
  });
}
