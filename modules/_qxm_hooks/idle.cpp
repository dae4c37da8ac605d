// Beside the main menu: what the station's code asks it to watch.
#include <map>

#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "arriving.h"
#include "get/common.h"
#include "hooks.h"
#include "keyin/keyin.h"
#include "labels.h"
#include "orders.h"
#include "platform/threads.h"
#include "rightskit/rightskit.h"
#include "scanning.h"
#include "screen/workspace.h"
#include "shares/shares.h"
#include "tables/bq.h"
#include "tables/name.h"
#include "updates.h"

namespace {

// The clock is unsigned 32-bit milliseconds, so ages are taken as differences and never by
// comparing two times. wait_ms serves twice: for how long a file is put off and how often the
// outbox is sent.
constexpr std::uint32_t between_looks_ms = 1000, wait_ms = 10 * 60 * 1000, notice_ms = 8000,
                        growing_ms = 5000;
constexpr std::size_t fax_job_size = 60;

// Of the one task that is beside the main menu; its thread alone comes here.
struct watch {
  std::string folder;  // "": none is watched
  // Zero means "not yet", so each of these jobs is due at the first call.
  std::uint32_t last_look = 0, last_page = 0, last_sending = 0, last_scan = 0;
  // A file is passed over until wait_ms after the time noted here. A shorter wait is made by
  // noting a time in the past.
  std::map<std::string, std::uint32_t> waiting;  // files that the user has put off, and when
  bool for_menu = false;                         // orders wait until he has closed his screens
  std::uint32_t notice_since = 0;                // he has been told so; 0: no notice stands
  bool converts = false;                         // an order has been taken, and becomes an invoice
};
watch& own_watch() {
  static watch w;
  return w;
}

// Stamps `last` whenever it says yes, so ask only when the work will follow. A clock that reads 0
// is noted as 1, since 0 would mean "never". The difference survives the clock's wrap: from
// 4294967000 to 200 it is 496 ms, not yet due at 1000.
bool is_due(std::uint32_t& last, std::uint32_t every) {
  const std::uint32_t now = clock_ms();
  if (last && now - last < every) return false;
  last = now ? now : 1;
  return true;
}

// Makes the folder itself before those below it. The empty text stays empty, so the caller asks
// again at its next look until a folder has been set.
std::string updates_folder() {
  const std::string folder = exchange_folder();
  if (folder.empty()) return "";
  for (const char* below : {"", "updates", "photos"}) disk_make_folder((folder + below).c_str());
  return folder + "updates/";
}

// The marketer gets answers and confirmations, nurseries all that he sends.
bool is_for_us(exchange_kind kind) {
  // Both sides of the comparison must agree: the marketer refuses his own kinds of files, and the
  // other stations refuse answers and confirmations.
  const bool from_nursery = kind == exchange_kind::answer || kind == exchange_kind::shipped;
  return from_nursery == station_is(station_kind::marketer);
}

bool is_fax_job(const std::string& name, std::size_t size) {
  return name.starts_with('F') && size == fax_job_size;
}

// Several stations watch one folder, and each has its own kinds of files there.
bool is_for_another(const std::string& folder, const std::string& name) {
  const auto size_in = [&](const char* below) {
    return read_whole(folder + below + name, fax_job_size).size();
  };
  // A fax job is for the fax station alone. What isn't one falls through to the next line, which
  // leaves it to the marketer and the nurseries.
  if (name.starts_with('F') && std::max(size_in(""), size_in("taken/")) == fax_job_size)
    return !station_is(station_kind::fax);
  return !station_is(station_kind::marketer) && !station_is(station_kind::nursery);
}

outcome take_exchange(const std::string& bytes, std::string& why) {
  const std::optional<exchange_file> f = read_exchange(bytes);
  if (!f || !is_for_us(f->kind)) return outcome::refused;
  const auto done = [](bool yes) { return yes ? outcome::done : outcome::refused; };
  switch (f->kind) {
    case exchange_kind::inventory:
    case exchange_kind::customer: {
      // What is told while the record is being taken ends up in `why`, joined by blanks, instead
      // of standing before the user. The caller shows it only when the file is refused.
      held_alerts told;
      const bool taken =
          f->kind == exchange_kind::inventory ? take_items(f->record) : take_customer(f->record);
      for (const auto& [flags, text] : std::exchange(told.texts, {})) why += (why.empty() ? "" : " ") + text;
      return done(taken);
    }
    case exchange_kind::order: return take_order(*f);
    case exchange_kind::answer: return take_answer(*f);
    case exchange_kind::label_job: return take_label_job(f->record);
    case exchange_kind::shipped: return take_confirmations(f->record);
  }
  return outcome::refused;
}

// Of what is refused it may tell why.
outcome take_file(const arrived_file& file, std::string& why) {
  // The order matters: labels are known by name alone and fax jobs by name and size, and only what
  // is left gets parsed as an exchange file.
  if (is_label_file(file.name)) return take_label_text(file.bytes);
  if (is_fax_job(file.name, file.bytes.size())) return take_fax_job(file.bytes);
  return take_exchange(file.bytes, why);
}

// False: there is nothing to be taken.
bool look_at_folder(watch& w) {
  // Handles one file at a time, and the caller comes back at once while this returns true. Each
  // outcome either finishes the file or notes why it must be passed over, or the next look would
  // find the same file again.
  const bool at_menu = !w.for_menu || is_at_main_menu();
  if (at_menu) w.for_menu = false;
  if (w.notice_since && (at_menu || clock_ms() - w.notice_since > notice_ms)) {
    unhelp();
    w.notice_since = 0;
  }
  const auto is_put_off = [&](const std::string& name) {
    // Once an order has had to wait for the main menu, files with B are passed over until the user
    // is back there; other files still get through.
    if ((!at_menu && name.starts_with('B')) || is_for_another(w.folder, name)) return true;
    const auto put_off = w.waiting.find(name);
    return put_off != w.waiting.end() && clock_ms() - put_off->second < wait_ms;
  };
  std::optional<arrived_file> file = take_arrived(w.folder, is_put_off);
  if (!file) return false;
  w.waiting.erase(file->name);
  if (!is_label_file(file->name) && file->is_being_written()) {
    // Backdated so that 5 seconds remain of the 10 minutes: the entry is born 595,000 ms old and
    // lapses at 600,000.
    w.waiting[file->name] = clock_ms() - wait_ms + growing_ms;
    return true;
  }
  std::string why;
  switch (take_file(*file, why)) {
    case outcome::keeps_on: w.converts = true; [[fallthrough]];
    case outcome::done: file->done(); break;
    case outcome::waits: w.waiting[file->name] = clock_ms(); break;
    case outcome::for_menu:
      w.for_menu = true;
      // The lowest bit is set because 0 would mean that no notice stands.
      w.notice_since = clock_ms() | 1;
      break;
    case outcome::refused: refuse(*file, why);
  }
  file.reset();
  // The flag is cleared before the call, so that a look made during the conversion couldn't start
  // it a second time. The arrived file has been let go by then.
  if (std::exchange(w.converts, false)) nursery_ko_to_nv_setup();
  return true;
}

// Orders that their nursery hasn't answered after half an hour, each told once. Most are closed: their
// invoice is filed with them.
void look_for_answers() {
  // Addresses are gathered first and written afterwards, so that no order is changed while the
  // cursor still walks the index it was found in.
  constexpr std::int64_t patience_s = 1800;
  const int db = current_database();
  std::vector<mlDMA> late;
  for (const int closed : {0, 1}) {
    index_cursor unanswered(db, get::index_in(T_BQ, bq::index::unanswered));
    for (mlDMA at = unanswered.is(closed).is(0).is(0).is(0).first(); at; at = unanswered.next())
      if (const record_ptr order = get::read(T_BQ, at);
          order && std::time(nullptr) - fixed_int(order.get(), bq::fixed::sent) > patience_s &&
          !(fixed_int(order.get(), bq::fixed::flags) & bq::flags::told_unconfirmed))
        late.push_back(at);
  }
  for (const mlDMA at : late) {
    bool is_busy = false;
    // An order that somebody has open is skipped without its flag, so the next search, a minute
    // later, finds it again.
    record_ptr order = lock_if_free(T_BQ, at, is_busy);
    if (!order) continue;
    const std::string number = text_in(order.get(), bq::text::number);
    const mlDMA vendor = occ_value(order.get(), bq::value::vendor, 1);
    // The flag is stored before the alert comes up; a search after that passes the order over.
    put_flags(order.get(), bq::fixed::flags, bq::flags::told_unconfirmed, true);
    rcwrtd(db, order);
    show_alert(alert::plain, ("BQ #" + with_backslashes(number) + " to " +
                              with_backslashes(text_in(get::read(T_NAME, vendor).get(), name::text::name)) +
                              "\nhas not been confirmed after 1/2 hour.")
                                 .c_str());
  }
}

// A partner who can't be reached keeps nobody waiting; nor does looking through years of checks, which the
// first receipt would do otherwise.
void work_beside_the_menu() {
  // One for the whole program: a second call leaves while the first thread still sends. The thread
  // clears it at its end, and the caller does so if no thread could be started.
  static std::atomic<bool> is_busy{false};
  if (is_busy.exchange(true)) return;
  const auto work = [](void* menu) {
    const in_use kept(static_cast<PWS*>(menu));
    select_database(static_cast<PWS*>(menu)->task_database);
    current_pws()->raise(flag::quiet);
    send_all_waiting();
    if (station_is(station_kind::marketer)) make_shares(current_database());
    is_busy = false;
  };
  if (!start_thread("sending", work, current_pws())) is_busy = false;
}
}

// Names pile up here until tell_refused, so that several bad files in a row make one alert.
static thread_local std::vector<std::string> refused;

void refuse(arrived_file& file, const std::string& why) {
  file.refuse();
  refused.push_back(plain_text(file.name) + (why.empty() ? "" : ": " + why));
}

void tell_refused() {
  constexpr std::size_t most_named = 10;
  if (refused.empty()) return;
  // The list is emptied before the alert is shown, so a file refused meanwhile starts a new one.
  // Of 12 files the alert gives the number, ten names and dots.
  const std::vector<std::string> names = std::exchange(refused, {});
  const bool is_one = names.size() == 1;
  std::string text = is_one
                         ? "A file has arrived that can't be used.\nIt lies"
                         : std::to_string(names.size()) + " files have arrived that can't be used.\nThey lie";
  text += " in the folder updates/refused.";
  for (std::size_t n = 0; n < std::min(names.size(), most_named); ++n) text += "\n" + names[n];
  if (names.size() > most_named) text += "\n...";
  show_alert(alert::error, with_backslashes(text).c_str());
}

// Returns 1 when a file was dealt with and more may lie there, else 0. Handhelds are served at
// every call, the portal once a second; only marketer, nursery and fax stations go on to the
// folder.
int nursery_idle_func() {
  constexpr std::uint32_t between_scans_ms = 60'000;
  if (current_pws()->starting) return 0;
  watch& w = own_watch();
  if (station_is(station_kind::handhelds)) serve_handhelds();
  if (station_is(station_kind::portal) && is_due(w.last_page, between_looks_ms)) import_portal_order();
  const bool is_marketer = station_is(station_kind::marketer);
  if (!is_marketer && !station_is(station_kind::nursery) && !station_is(station_kind::fax)) return 0;
  if (!is_due(w.last_look, between_looks_ms)) return 0;
  if (w.folder.empty()) w.folder = updates_folder();
  if (is_marketer && is_due(w.last_scan, between_scans_ms)) look_for_answers();
  if (is_due(w.last_sending, wait_ms)) work_beside_the_menu();
  // Refusals are told only when the folder has nothing more to give.
  if (w.folder.empty() || !look_at_folder(w)) {
    tell_refused();
    return 0;
  }
  // Forgets the last look, or is_due would hold the next file back for a second.
  w.last_look = 0;
  return 1;  // the next one at once
}
