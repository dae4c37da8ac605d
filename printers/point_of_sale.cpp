/*
 * Turns the till preferences of a station into the pos_settings of a task, and works the pole
 * display and the cash drawer by them. pos_setup has to run first: it reads the preferences, opens
 * the display and fills what show_on_pole, may_print_receipt and kick_drawer look up later. The
 * settings belong to a task, but the display's port and the text on it are shared by all tasks and
 * guarded by a lock. Printing and the drawer first make sure that the print service is quick, so
 * that a sale isn't held up.
 */
#include "point_of_sale.h"
#include <utility>
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "cardpay/cardpay.h"
#include "choice.h"
#include "global_record.h"
#include "platform/braces.h"
#include "platform/printers.h"
#include "platform/programs.h"
#include "pws.h"
#include "record/record.h"
#include "rightskit/rightskit.h"
#include "tables/defaults.h"
#include "textops/textops.h"
#include "till_preferences.h"

static global_record& global = *get_global_record();

namespace {

// Reading the preferences --------------------------------------------------------------------------------

std::string item_of(const std::string& value, int n) {
  char item[100];
  return text_get_token(value.c_str(), item_separator, n, item, sizeof item - 1);
}

// Items are counted as separators plus one, so two separators make three bytes, while an empty
// value makes none. `most` may not exceed the room in device_bytes.
device_bytes bytes_of(const std::string& value, int most) {
  device_bytes to{};
  const int items =
      value.empty() ? 0 : static_cast<int>(std::count(value.begin(), value.end(), item_separator)) + 1;
  for (int n = 1; n <= std::min(items, most); ++n)
    to.bytes[to.count++] = static_cast<char>(text_to_byte(item_of(value, n).c_str()));
  return to;
}

// Baud rate, parity, data bits, stop bits.
serial_settings line_of(const std::optional<std::string>& value) {
  serial_settings line;
  // Without a value the defaults hold, stop bits included. Once there is a value, a missing or
  // zero baud rate or number of data bits keeps its default, but missing stop bits mean 2.
  if (!value) return line;
  if (const int baud = std::atoi(item_of(*value, 1).c_str())) line.baud = baud;
  if (const std::string parity = item_of(*value, 2); !parity.empty())
    line.parity = static_cast<char>(std::toupper(parity[0]));
  if (const int bits = std::atoi(item_of(*value, 3).c_str())) line.data_bits = bits;
  const std::string stop = item_of(*value, 4);
  line.stop_bits = stop.starts_with("1.") ? 1.5f : stop == "1" ? 1 : 2;
  return line;
}

// The pole display -----------------------------------------------------------------------------------------

// A port has one owner, so all tasks of the station share it, and what it shows.
struct {
  // Guards the three members below, which have to change together.
  owner_lock lock;
  serial_port* port = nullptr;
  std::string opened_as, shown;
} pole;

bool open_pole(const preferences& prefs) {
  // Device and line settings together, so that a change of the baud rate alone opens the port
  // again.
  const std::string device = prefs["PD"].value_or(""), wanted = device + "," + prefs["PDS"].value_or("");
  const lock_scope hold(pole.lock);
  // A port that failed to open is null, so the next setup tries again even with the same settings.
  if (pole.port && pole.opened_as == wanted) return true;
  close_serial(pole.port);
  pole.port = device.empty() ? nullptr : open_serial(device.c_str(), line_of(prefs["PDS"]));
  pole.opened_as = wanted;
  // A newly opened display shows nothing of ours, so the next lines must be sent even if they
  // equal the last ones.
  pole.shown.clear();
  return pole.port;
}

void read_pole(pos_settings& pos, const preferences& prefs) {
  constexpr int longest_control = 5, most_lines = 25;
  const auto number = [&](const char* key, int most) {
    // A width of 80 becomes 49, which is what the line buffer in show_on_pole holds; a negative or
    // missing number becomes 0.
    return static_cast<std::uint16_t>(std::clamp(std::atoi(prefs[key].value_or("").c_str()), 0, most));
  };
  pos.pole_named = !prefs["PD"].value_or("").empty();
  pos.pole_open = open_pole(prefs);
  pos.pole_lines = number("PD6", most_lines);
  pos.pole_width = number("PD7", widest_pole);
  // The three keys fill the three places in this order, and show_on_pole sends them in the same
  // order. Another key needs a larger array.
  device_bytes* control = pos.pole_controls;
  for (const char* key : {"PD1", "PD4", "PD5"})
    *control++ = bytes_of(prefs[key].value_or(""), longest_control);
  for (int n = 0; n < 2; ++n)
    text_copy_max(pos.idle_lines[n], prefs.idle_line(n + 1).c_str(), sizeof pos.idle_lines[n] - 1);
}

// Scanner and card terminal --------------------------------------------------------------------------------

template <std::size_t size>
void read_setting(const record_buffer* settings, int scope, const char* keyword, char (&to)[size]) {
  *to = 0;
  get_setting(settings, scope, keyword, to, size - 1);
}

// Seed companies tell what comes round the code of a lot.
void read_scanner(pos_settings& pos, const preferences& prefs, const record_buffer* settings) {
  read_setting(settings, -1, "SCANCODEPREFIX", pos.barcode_prefix);
  if (!*pos.barcode_prefix) read_setting(settings, -1, "BARCODE PREFIX", pos.barcode_prefix);
  read_setting(settings, -1, "SCANCODESUFFIX", pos.barcode_suffix);
  if (!*pos.barcode_suffix) read_setting(settings, -1, "BARCODE SUFFIX", pos.barcode_suffix);
  // Just the first character is kept: the station's own, else that of the prefix, else "^".
  const std::string lead = prefs["WL"].value_or("") + pos.barcode_prefix + "^";
  text_copy_max(pos.scanner_lead, lead.c_str(), 1);
  // Commas part the entries of the preferences, so one that is meant as text is stored as another
  // character and put back here.
  text_replace_char(pos.scanner_lead, comma_in_text, ',');
}

void read_cards(pos_settings& pos, const record_buffer* settings) {
  read_setting(settings, 0, "CC USER ID", pos.card_user);
  read_setting(settings, 0, "CC MERCHANT ID", pos.card_merchant);
  read_setting(settings, 0, "CC MARKET TYPE", pos.card_market);
  read_setting(settings, 0, "CC CLERK", pos.card_clerk);
  if (!get_secret("CC PASSWORD", pos.card_password, sizeof pos.card_password - 1))
    read_setting(settings, 0, "CC PASSWORD", pos.card_password);  // where older companies have it
  get_station_setting("CASH REGISTER ID", pos.register_id, sizeof pos.register_id);
  text_upper(pos.register_id);
}

}

// A key counts at the start of an entry only: an idle line may well hold "PD=".
std::optional<std::string> preferences::operator[](const std::string& key) const {
  // Looking for "PD" in "PP=pos, PD=COM1", the first entry fails, the blank after the comma is
  // skipped, and "PD=" matches, which leaves "COM1". The "=" belongs to the comparison, so "PD6="
  // isn't taken for "PD". Of two equal keys the first counts. An entry "PD=" gives an empty text,
  // a missing one gives no value.
  for (std::size_t at = 0; at < text.size();) {
    const std::size_t end = std::min(text.find(',', at), text.size());
    at = std::min(text.find_first_not_of(' ', at), end);
    if (!text.compare(at, key.size() + 1, key + "=")) return text.substr(at, end - at).substr(key.size() + 1);
    at = end + 1;
  }
  return {};
}

std::string preferences::idle_line(int n) const {
  return text_replace_char(item_of((*this)["PDI"].value_or(""), n).data(), comma_in_text, ',');
}

std::string preferences_key() { return "POS PREFS " + std::string(global.station_code); }

preferences station_preferences(const record_buffer* settings) {
  char own[4001];
  // The station's own preferences replace the company's as a whole; the two aren't mixed entry by
  // entry.
  if (get_station_setting(preferences_key().c_str(), own, sizeof own)) {
    for (char* c = own; *c; ++c) *c = exchanged(*c, in_station_file, in_preferences);
    return {own};
  }
  return {item_text(settings, defaults::text::settings, defaults::settings::point_of_sale)};
}

void take_devices(pos_settings& pos, const preferences& prefs) {
  pos.receipt_program = prefs["IS"].value_or("").starts_with('S');
  text_copy_max(pos.printer, prefs["PP"].value_or("pos").c_str(), sizeof pos.printer - 1);
  // Asked apart from the name, because "pos" is also the default: kick_drawer may turn to the
  // usual printer only if the station has named none.
  pos.printer_named = prefs["PP"].has_value();
  text_replace_char(pos.printer, comma_in_text, ',');
  pos.drawer_kick = bytes_of(prefs["OD"].value_or(""), sizeof pos.drawer_kick.bytes - 1);
  read_pole(pos, prefs);
}

static pos_settings& pos_of(PWS* task) {
  return (task->printers_block ? *task->printers_block : task_printer_block()).pos;
}

void scanner_setup(PWS* task) {
  const record_ptr settings(rcone(task->task_database, defaults::record));
  read_scanner(pos_of(task), station_preferences(settings.get()), settings.get());
}

void pos_setup(PWS* task) {
  pos_settings& pos = pos_of(task);
  const record_ptr settings(rcone(task->task_database, defaults::record));
  const preferences prefs = station_preferences(settings.get());
  take_devices(pos, prefs);
  read_scanner(pos, prefs, settings.get());
  read_cards(pos, settings.get());
  card_start();
}

bool show_on_pole(const char* first, const char* second) {
  const pos_settings& pos = task_printer_block().pos;
  // Without an open port the answer is true if no display was named, as there is nothing to
  // complain of.
  if (!pos.pole_open) return !pos.pole_named;
  std::string bytes;
  for (const device_bytes& control : pos.pole_controls) bytes.append(control.bytes, control.count);
  // Sends two lines at least, even if the number of lines was never set. Lines after the second
  // are blanks, which wipe what stood there.
  for (int n = 0; n < std::max<int>(pos.pole_lines, 2); ++n) {
    char line[widest_pole + 1];
    text_fit(n == 0 ? first : n == 1 ? second : "", pos.pole_width, line, widest_pole);
    // Whatever an item's description holds, it gives the display no orders.
    std::replace_if(
        line, line + pos.pole_width, [](char c) { return c < ' '; }, ' ');
    bytes.append(line, pos.pole_width);
  }
  // Held from the comparison to the end of the write, so that two tasks can't mix their bytes.
  const lock_scope hold(pole.lock);
  if (bytes == pole.shown) return true;
  const int size = static_cast<int>(bytes.size());
  // After a write that fell short nobody knows what the display shows. Forgetting the text makes
  // the next call send it again.
  pole.shown = serial_write(pole.port, bytes.data(), size, 0) == size ? bytes : "";
  return pole.shown == bytes;
}

bool may_print_receipt() {
  pos_settings& pos = task_printer_block().pos;
  const bool fails = !same_text(pos.printer, pdf_printer) && !print_service_is_quick();
  // The new state is stored in any case, and the alert comes only on the step from working to
  // failing. Once the service answers again the mark is cleared, so a later failure is told anew.
  if (!std::exchange(pos.receipts_fail, fails) && fails)
    show_alert(alert::in_log,
               "There are no receipts just now: the print service doesn't answer.\rThe sales are filed all the "
               "same.");
  return !fails;
}

// Where the station has named its printer, no other gets the bytes: it would print them. A customer waits,
// and a drawer that opens later is of no use to him.
std::string kick_drawer() {
  const printers_block& block = task_printer_block();
  const device_bytes& kick = block.pos.drawer_kick;
  if (!kick.count) return "There is no cash drawer.";
  const printer_rows rows = printer_table(asking::briefly);
  const printer_row* row = printer_named(rows, block.pos.printer);
  if (!row && !block.pos.printer_named) row = usual_printer(rows, block);
  const bool is_device = row && row->system_name != pdf_printer;
  // The order matters: a PDF takes no bytes, and a service that hangs must not be given any, or
  // the till would wait.
  if (is_device && print_service_is_quick() && print_raw(row->system_name.c_str(), kick.bytes, kick.count))
    return "";
  rebuild_printer_table();  // it may be back for the next sale
  return "The cash drawer can't be opened: the printer " +
         (is_device ? row->system_name : block.pos.printer) + " can't be reached.";
}
