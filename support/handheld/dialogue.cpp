/*
 * Turns the bytes of a shared radio link into screens for up to 17 terminals. answer collects
 * characters until a CR completes a message, picks the terminal by its first letter and hands the
 * rest to answer_message, which acts on the place that terminal has reached. The handlers look
 * documents up in the books, mark boxes there and call show, which moves the terminal on and
 * returns its next screen. One that refuses its input returns a text without show, so the place is
 * kept. Unfinished input survives between calls, so the bytes must come in order.
 */
#include "handheld.h"

#include <charconv>
#include <utility>

#include "screens.h"

namespace screens = terminal_screens;

namespace {

constexpr std::size_t longest_message = 199;
constexpr char message_end = '\r', ignored = 14, passed_over[] = "\x0F\x16";

const char* in_language(const terminal_screen& s, bool spanish) { return spanish ? s.spanish : s.english; }

// '0' to '9' and 'A' to 'G'; -1: no terminal has that letter.
int terminal_of(char c) {
  if (c >= '0' && c <= '9') return c - '0';
  return c >= 'A' && c <= 'G' ? c - 'A' + 10 : -1;
}

bool is_control(std::string_view payload) { return !payload.empty() && payload[0] < ' '; }

struct scan {
  char letter = 0;  // 'O' or 'I'
  std::string number;
  int box = 0;
};

// Reads what box_code writes. The last colon divides, so a number may hold one itself: "*O-1001:3"
// has it at 7 and gives O, 1001 and 3. Without a character for the number, or with something other
// than an integer behind the colon, there is no scan.
std::optional<scan> read_scan(std::string_view payload) {
  const std::size_t colon = payload.rfind(':');
  if (payload.size() < 5 || colon == std::string_view::npos || colon < 4) return std::nullopt;
  scan s{payload[1], std::string(payload.substr(3, colon - 3))};
  const std::string_view box = payload.substr(colon + 1);
  const auto [end, error] = std::from_chars(box.data(), box.data() + box.size(), s.box);
  return error == std::errc() && end == box.data() + box.size() ? std::optional(s) : std::nullopt;
}

// Must hold before packed or loaded is indexed with box - 1. The length of packed decides, so
// loaded has to be as long.
bool has_box(const box_document& d, int box) { return box >= 1 && box <= static_cast<int>(d.packed.size()); }

// Done 1, 0, 0 gives "2,3". A longer list is cut at 39 characters wherever that falls: with 1 to
// 20 missing of 21 it ends in "15,16,". A document without boxes counts as having none missing.
std::string missing_boxes(const std::vector<bool>& done, bool spanish) {
  constexpr std::size_t room = 39;
  std::string list;
  for (std::size_t n = 0; n < done.size(); ++n)
    if (!done[n]) list += (list.empty() ? "" : ",") + std::to_string(n + 1);
  if (list.empty()) return in_language(screens::none_missing, spanish);
  const bool some_done = std::ranges::find(done, true) != done.end();
  return some_done ? list.substr(0, room) : in_language(screens::all_missing, spanish);
}

}

std::string box_code(bool order, const std::string& number, int box) {
  return std::string(order ? "*O-" : "*I-") + number + ":" + std::to_string(box);
}

std::string handheld_dialogue::answer(std::string_view received, box_books& books) {
  std::string answers;
  for (const char c : received) {
    if (c != message_end) {
      // The terminal's letter counts, too: with 199 characters held, one more condemns the
      // message, and the rest is dropped up to its CR.
      too_long |= unfinished.size() == longest_message;
      if (!too_long) unfinished += c;
      continue;
    }
    const std::string message = std::exchange(unfinished, "");
    // The mark is cleared with the message it belongs to, so the next one starts afresh.
    const int id = std::exchange(too_long, false) || message.empty() ? -1 : terminal_of(message[0]);
    if (id < 0) continue;
    const std::string reply = answer_message(terminals[id], std::string_view(message).substr(1), books);
    if (!reply.empty()) answers += message[0] + reply;
  }
  return answers;
}

std::string handheld_dialogue::show(terminal& t, place to) {
  t.at = to;
  std::string screen;
  // The signal stands before the screen, and exchange takes the mark back, so that it sounds for
  // one scan.
  if (to == place::scan_pallet && std::exchange(other_pallet, false)) screen = screens::other_pallet;
  switch (to) {
    case place::scan_box: screen += in_language(screens::scan_box, t.spanish); break;
    case place::scan_pallet: screen += in_language(screens::scan_pallet, t.spanish); break;
    case place::check_label: screen += in_language(screens::check_label, t.spanish); break;
    case place::menu: screen += in_language(screens::menu, t.spanish); break;
    case place::scan_packer:
      screen += in_language(t.document.is_order ? screens::order_packer : screens::invoice_packer, t.spanish);
      break;
    default: screen.append(screens::title).append(screens::login_field);
  }
  return screen;
}

std::string handheld_dialogue::answer_message(terminal& t, std::string_view payload, box_books& books) {
  if (payload.starts_with(ignored)) return "";
  if (!payload.empty() && std::strchr(passed_over, payload[0])) payload.remove_prefix(1);
  // Whatever is sent first is lost: it may be the middle of a dialogue that this object knows
  // nothing of.
  if (t.at == place::unknown) return show(t, place::login);
  if (t.at == place::login) return sign_on(t, std::string(payload), books);
  if (payload.empty() || is_control(payload)) {
    if (t.at == place::scan_packer) return show(t, place::scan_box);
    // A control character at the menu signs off; an empty message shows the menu again. From the
    // other places both lead to the menu.
    return show(t, t.at == place::menu && !payload.empty() ? place::login : place::menu);
  }
  switch (t.at) {
    case place::menu: return choose(t, payload);
    case place::scan_pallet: return scanned_pallet(t, payload, books);
    case place::check_label: return checked_label(t, payload, books);
    case place::scan_packer:  // the box stays packed, with or without one
      if (!read_scan(payload)) {
        books.put_packer(t.document, t.box, std::string(payload));
        return show(t, place::scan_box);
      }
      t.at = place::scan_box;  // the packer's badge was forgotten: the next box is packed as well
      [[fallthrough]];
    default: return scanned_box(t, payload, books);
  }
}

std::string handheld_dialogue::sign_on(terminal& t, const std::string& name, box_books& books) {
  const bool typed = !name.empty() && !is_control(name);
  const std::string language = typed ? books.language_of(name) : "";
  // The place stays login, so the next message is taken as a name again.
  if (language.empty())
    return std::string(screens::title) + (typed ? screens::login_error : "") + screens::login_field;
  // Nothing of the former worker's document, box or pallet may remain.
  t = {};
  t.spanish = language == "S";
  return show(t, place::menu);
}

std::string handheld_dialogue::choose(terminal& t, std::string_view payload) {
  constexpr place functions[] = {place::scan_box, place::scan_pallet, place::check_label, place::menu};
  if (payload.size() != 1 || payload[0] < '1' || payload[0] > '4')
    return in_language(screens::menu_again, t.spanish);
  // Choosing a function begins a new pallet, also when it is the same function again.
  t.pallet.reset();
  return show(t, functions[payload[0] - '1']);
}

std::string handheld_dialogue::scanned_box(terminal& t, std::string_view payload, box_books& books) {
  const std::optional<scan> s = read_scan(payload);
  const bool known_kind = s && (s->letter == 'O' || s->letter == 'I');
  const std::optional<box_document> found =
      known_kind ? books.find(s->letter == 'O', s->number) : std::nullopt;
  if (!found || !has_box(*found, s->box)) return in_language(screens::not_a_document, t.spanish);
  if (found->packed[s->box - 1]) return in_language(screens::already_done, t.spanish);
  if (!books.mark(*found, s->box, box_mark::packed)) return in_language(screens::in_use, t.spanish);
  // Remembered after the books have taken the mark, because put_packer will name this document and
  // box. A refused scan leaves the former ones.
  t.document = *found;
  t.box = s->box;
  return show(t, place::scan_packer);
}

std::string handheld_dialogue::scanned_pallet(terminal& t, std::string_view payload, box_books& books) {
  const std::optional<scan> s = read_scan(payload);
  const std::optional<box_document> found = s ? books.find(s->letter == 'O', s->number) : std::nullopt;
  if (!found || !has_box(*found, s->box)) return in_language(screens::not_a_document, t.spanish);
  if (found->loaded[s->box - 1]) return in_language(screens::already_done, t.spanish);
  if (!books.mark(*found, s->box, box_mark::loaded)) return in_language(screens::in_use, t.spanish);
  // The first box sets the reference for the pallet. One with another reference is marked as
  // loaded all the same, but its answer carries the signal; the pallet keeps its first reference.
  if (!t.pallet) t.pallet = found->reference;
  other_pallet |= t.pallet != found->reference;
  return show(t, place::scan_pallet);
}

// The box in the scan isn't looked at, just its document. The place stays check_label, so that
// another label can follow at once, and Enter leads to the menu.
std::string handheld_dialogue::checked_label(terminal& t, std::string_view payload, box_books& books) {
  const std::optional<scan> s = read_scan(payload);
  const std::optional<box_document> found = s ? books.find(s->letter == 'O', s->number) : std::nullopt;
  if (!found || found->packed.empty()) return in_language(screens::not_a_document, t.spanish);
  const auto all = [](const std::vector<bool>& done) { return std::ranges::find(done, false) == done.end(); };
  const bool complete = all(found->packed) && all(found->loaded);
  return std::string(complete ? "@V27" : "@V28") + "@C2@C3@C4" + in_language(screens::packed, t.spanish) +
         missing_boxes(found->packed, t.spanish) + in_language(screens::loaded, t.spanish) +
         missing_boxes(found->loaded, t.spanish) + in_language(screens::missing, t.spanish);
}
