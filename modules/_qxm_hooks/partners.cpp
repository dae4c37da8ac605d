#include "partners.h"

#include <unistd.h>

#include <set>

#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "get/common.h"
#include "keyin/keyin.h"
#include "orders.h"
#include "rightskit/rightskit.h"
#include "tables/bq.h"
#include "tables/defaults.h"
#include "tables/ko.h"
#include "tables/name.h"

// Who they are ----------------------------------------------------------------------------------------------

mlDMA find_name(const std::string& code) {
  return code.empty() ? 0 : get::find_exact(T_NAME, name::index::code, code);
}

// The index knows only how a name begins. Of several that begin alike, as the branches of a chain do, it is
// the one of the whole name.
mlDMA find_called(const std::string& name, const std::function<bool(mlDMA)>& fits) {
  constexpr std::size_t known_to_index = 10;
  const std::string key = get::upper(trimmed(name));
  if (key.empty()) return 0;
  mlDMA begins_so = 0;
  std::set<mlDMA> others;
  index_cursor names(current_database(), get::index_in(T_NAME, name::index::search_name));
  for (mlDMA at = names.begins(key.substr(0, known_to_index).c_str()).first(); at; at = names.next()) {
    if (fits && !fits(at)) continue;
    const record_ptr who = get::read(T_NAME, at);
    for (const std::string& own : column(who.get(), name::text::search_names).texts) {
      if (get::same_text(trimmed(own), key)) return at;
      if (!begins_so && get::upper(own).starts_with(key)) begins_so = at;
    }
    others.insert(at);
  }
  return begins_so ? begins_so : others.size() == 1 ? *others.begin() : 0;
}

mlDMA find_marketer() { return find_called(marketer); }

// By his code or name. "COOL HAUL" is Cool Haul Freight, but "AIR" isn't Airgas.
mlDMA find_trucker(const std::string& ship_via) {
  constexpr std::size_t says_enough = 10;
  const std::string words = get::upper(trimmed(ship_via));
  const auto is_vendor = [](mlDMA who) {
    return occ_value(get::read(T_NAME, who).get(), name::value::vendor, 1) != 0;
  };
  const auto has_these_words = [&](mlDMA who) {
    const column names(get::read(T_NAME, who).get(), name::text::search_names);
    return std::ranges::any_of(names.texts, [&](const std::string& own) {
      return (get::upper(own) + ' ').starts_with(words + ' ');
    });
  };
  const mlDMA coded = find_name(words);
  if (is_vendor(coded)) return coded;
  return find_called(words, [&](mlDMA who) {
    return is_vendor(who) && (words.size() >= says_enough || has_these_words(who));
  });
}

// A name's e-mail line "FTP:host,folder,user". Its password is a secret of the company; one that an older
// line still shows is put there, and leaves the name.
static ftp_site take_site(record_buffer* who) {
  for (int n = 1; n <= occ_count(who, name::text::emails); ++n) {
    const std::string line = text_in(who, name::text::emails, n);
    if (!is_site(line)) continue;
    ftp_site site = site_of(line);
    const std::string key = "FTP " + site.host + "," + site.user;
    char secret[100] = "";
    if (!site.password.empty() && put_secret(key.c_str(), site.password.c_str())) {
      if (record_ptr stored = lock_of(current_database(), T_NAME, head_of(who)->address); stored) {
        occ_put_text2(stored.get(), name::text::emails, n, ("FTP:" + site.host + ",," + site.user).c_str());
        rcwrtd(current_database(), stored);
      }
    } else if (get_secret(key.c_str(), secret, sizeof secret - 1)) {
      site.password = secret;
    }
    explicit_bzero(secret, sizeof secret);
    return site;
  }
  return {};
}

partner partner_at(mlDMA address) {
  const record_ptr who = get::read(T_NAME, address);
  if (!who) return {};
  return {address, text_in(who.get(), name::text::code), text_in(who.get(), name::text::name),
          take_site(who.get())};
}

std::string own_code() { return default_text(current_database(), defaults::settings::own_name); }

// The marketer's orders are all his own.
bool is_grown_here(const record_buffer* order, int line) {
  const mlDMA nursery = occ_value(order, ko::value::nursery, line);
  const std::string own = own_code();
  return !nursery || own == marketer || get::number_of(T_NAME, nursery) == own;
}

std::string company_folder() { return company_folder(current_database()); }

std::string exchange_folder() {
  std::string folder = get::setting("QXF UPDATES", -1);
  if (folder.empty()) return "";
  std::ranges::replace(folder, '\\', '/');
  if (folder[0] != '/' && !(folder.size() > 1 && folder[1] == ':')) folder = company_folder() + folder;
  return folder.ends_with('/') ? folder : folder + '/';
}

bool station_is(const char* kind) { return text_find_nocase(get::global.station_code, kind) != 0; }

// Sending ---------------------------------------------------------------------------------------------------

namespace {

constexpr char photo[] = "photo-";  // stands before the names of pictures in the outbox
constexpr std::size_t largest_outgoing = 32 << 20;

// The purchase order of such a file, which has been sent when that has arrived.
mlDMA order_in(const std::string& path) {
  const std::optional<exchange_file> file = read_exchange(read_whole(path, largest_exchange_file));
  if (!file || file->kind != exchange_kind::order) return 0;
  return get::find_exact(T_BQ, bq::index::number, file->record.text(1));
}

// Nobody waits for a clerk who has the order open: the file stays in the outbox under such a name until the
// order can tell when it was sent, "sent-1798430400-B100P.KEL".
constexpr char noted_later[] = "sent-";

// False: a clerk has the order open.
bool note_sent(const std::string& path, std::int64_t when) {
  const mlDMA address = order_in(path);
  const std::optional<exchange_file> sent = read_exchange(read_whole(path, largest_exchange_file));
  bool is_busy = false;
  record_ptr order = lock_if_free(T_BQ, address, is_busy);
  if (!order) return !is_busy;
  if (sent && number_in(order.get(), bq::text::sent_version) != sent->version)
    return true;  // it has changed since
  put_fixed_int(order.get(), bq::fixed::sent, when);
  rcwrtd(current_database(), order);
  return true;
}

void note_what_was_sent(const partner& to, const std::string& name) {
  const std::string path = outbox_path(company_folder(), to.code, name);
  if (note_sent(path, text_to_int64(name.c_str() + std::strlen(noted_later)))) disk_remove(path.c_str());
}

// "": it has gone, perhaps through another station, or has to wait.
std::string send_file(const partner& to, const std::string& name) {
  constexpr std::int64_t abandoned_s = 600;
  const std::string path = outbox_path(company_folder(), to.code, name);
  const bool is_order = name.starts_with('B');
  if (!disk_exists(path.c_str())) return "";
  if (is_order && !order_in(path)) {  // it is being filed just now, or never was
    if (std::time(nullptr) - disk_changed_at(path.c_str()) > abandoned_s) disk_remove(path.c_str());
    return "";
  }
  const bool is_photo = name.starts_with(photo);
  const std::string sent = read_whole(path, largest_outgoing);
  const std::string why =
      ftp_upload(to.site, path, is_photo ? "photos/" + name.substr(std::strlen(photo)) : "updates/" + name);
  if (!why.empty()) return why;
  // A newer one may have come into its place while a slow partner took this one.
  if (read_whole(path, largest_outgoing) != sent) return "";
  const std::int64_t now = std::time(nullptr);
  if (!is_order || note_sent(path, now))
    disk_remove(path.c_str());
  else
    disk_rename(
        path.c_str(),
        outbox_path(company_folder(), to.code, noted_later + std::to_string(now) + '-' + name).c_str());
  return "";
}

const char* notice_for(const std::string& name) {
  if (name.starts_with(photo)) return "photo update";
  if (name.starts_with('A')) return name.ends_with("C.KEL") ? "customer update" : "inventory update";
  if (name.starts_with('B')) return "purchase order update";
  return name.starts_with('L') ? "label print job" : "confirmation";
}

}

bool send_waiting(const partner& to, bool tells) {
  constexpr int patience_ms = 30'000;
  if (waiting_in_outbox(company_folder(), to.code).empty()) return true;
  const station_turn turn(company_folder(), to.code, tells ? patience_ms : 0);
  if (!turn) {
    if (tells)
      show_alert(alert::plain, ("Another station is sending to " + with_backslashes(to.name) +
                                " just now.\nWhat is new goes there later.")
                                   .c_str());
    return false;
  }
  for (const std::string& name : waiting_in_outbox(company_folder(), to.code)) {
    if (name.starts_with(noted_later)) {
      note_what_was_sent(to, name);
      continue;
    }
    if (tells)
      show_notice(("\xFE  Sending " + std::string(notice_for(name)) + " to " + with_backslashes(to.name) +
                   " by FTP  \xFE")
                      .c_str(),
                  0, 0, notice_kind::stays);
    const std::string why = send_file(to, name);
    if (tells) unhelp();
    if (why.empty()) continue;
    log_line(("FTP to " + to.code + ": " + why).c_str());
    if (tells)
      show_alert(alert::error, ("FTP: An error occured while sending file\n" + with_backslashes(why) +
                                ".\nIt is kept, and sent again later.")
                                   .c_str());
    return false;
  }
  return true;
}

std::string timed_name(char kind) {
  return kind + std::to_string(std::time(nullptr)) + "-" + std::to_string(getpid()) + "-" +
         file_name_of(own_code()) + ".KEL";
}

bool send_to(const partner& to, const std::string& name, const exchange_file& file) {
  if (put_into_outbox(company_folder(), to.code, name, exchange_bytes(file))) return send_waiting(to);
  show_alert(alert::failure, ("The file " + name + " can't be written.").c_str());
  return false;
}

// Nobody has this code any more. An order tells whom it is for; a nursery writes to the marketer alone.
static mlDMA who_had_code(const std::string& code) {
  for (const std::string& name : waiting_in_outbox(company_folder(), code))
    if (const mlDMA order = order_in(outbox_path(company_folder(), code, name)))
      return occ_value(get::read(T_BQ, order).get(), bq::value::vendor, 1);
  return own_code() == marketer ? 0 : find_marketer();
}

// What has been made under the new code since is newer. Signs that no file name can have may be all that
// differs.
static void readdress(const std::string& former, const std::string& code) {
  for (const std::string& name : waiting_in_outbox(company_folder(), former)) {
    const std::string from = outbox_path(company_folder(), former, name),
                      to = outbox_path(company_folder(), code, name);
    if (from != to)
      disk_exists(to.c_str()) ? disk_remove(from.c_str()) : disk_rename(from.c_str(), to.c_str());
  }
}

void send_all_waiting() {
  for (const std::string& code : outbox_partners(company_folder())) {
    const mlDMA known = find_name(code);
    const partner to = partner_at(known ? known : who_had_code(code));
    if (!to.address) continue;
    if (!known) readdress(code, to.code);
    send_waiting(to, false);
  }
}
