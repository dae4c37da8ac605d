// The boxes of orders and invoices as the handheld terminals see them. Each box is an item of one column: its
// number; beside it "." where it is packed, and where it stands on its pallet, and who packed it.
#include "scanning.h"

#include "alerts/alerts.h"
#include "get/common.h"
#include "handheld/handheld.h"
#include "modules/document/records.h"
#include "partners.h"
#include "platform/programs.h"
#include "screen/workspace.h"
#include "tables/inventory.h"
#include "tables/ko.h"
#include "tables/nv.h"

namespace {

struct box_columns {
  table_slot table;
  int number_index, boxes, packed, loaded, packer, reference;
  fixed_place flags;
  std::int64_t voided;
};
constexpr box_columns of_orders{T_ORDER,           ko::index::number, ko::text::boxes_1,  ko::text::boxes_2,
                                ko::text::boxes_3, ko::text::boxes_4, ko::text::ship_via, ko::fixed::flags,
                                ko::flags::voided};
constexpr box_columns of_invoices{T_INVOICE,          nv::index::number,   nv::text::boxes,
                                  nv::text::packed,   nv::text::on_pallet, nv::text::packer,
                                  nv::text::ship_via, nv::fixed::flags,    nv::flags::voided};
constexpr char done[] = ".";

const box_columns& columns_of(bool order) { return order ? of_orders : of_invoices; }

std::vector<bool> marks(const record_buffer* r, int field, int boxes) {
  const column texts(r, field);
  std::vector<bool> all(boxes);
  for (int n = 0; n < boxes; ++n) all[n] = texts[n + 1] == done;
  return all;
}

struct scanned_books : box_books {
  std::string language_of(const std::string& login) override {
    const record_ptr list = get::read(T_ITEM, get::find_exact(T_ITEM, inventory::index::number, "PASSWORDS"));
    const column logins(list.get(), inventory::text::part_numbers);
    for (const std::string& line : logins.texts) {
      const bool spanish = line.ends_with(" S"), english = line.ends_with(" E");
      if (login == line.substr(0, line.size() - (spanish || english ? 2 : 0))) return spanish ? "S" : "E";
    }
    return "";
  }

  std::optional<box_document> find(bool order, const std::string& number) override {
    const box_columns& c = columns_of(order);
    const record_ptr r = get::read(c.table, get::find_exact(c.table, c.number_index, number));
    if (!r || fixed_int(r.get(), c.flags) & c.voided) return std::nullopt;  // nothing of it leaves the house
    const int boxes = occ_count(r.get(), c.boxes);
    return box_document{.is_order = order,
                        .number = number,
                        .reference = text_in(r.get(), c.reference),
                        .packed = marks(r.get(), c.packed, boxes),
                        .loaded = marks(r.get(), c.loaded, boxes)};
  }

  bool mark(const box_document& d, int box, box_mark what) override {
    return change(d, [&](record_buffer* r, const box_columns& c) {
      occ_put_text2(r, c.packed, box, done);
      if (what == box_mark::loaded) occ_put_text2(r, c.loaded, box, done);
    });
  }

  bool put_packer(const box_document& d, int box, const std::string& who) override {
    return find_name(who) && change(d, [&](record_buffer* r, const box_columns& c) {
             occ_put_text2(r, c.packer, box, who.c_str());
           });
  }

 private:
  // A document that somebody edits keeps nobody waiting: the worker scans the box again. One that is being
  // filed is waited for, since no filing runs beside a change of ours.
  static bool change(const box_document& d,
                     const std::function<void(record_buffer*, const box_columns&)>& write) {
    const int db = current_database();
    const box_columns& c = columns_of(d.is_order);
    return all_or_nothing(db, [&] {
      const flag_scope no_waiting(current_pws(), flag::lock_test_only);
      // Its record may be another one since the last scan: invoices are made anew.
      record_ptr r = lock_of(db, c.table, get::find_exact(c.table, c.number_index, d.number));
      current_pws()->lower(flag::lock_test_failed);
      if (!r) return false;
      write(r.get(), c);
      return rcwrtd(db, r) != 0;
    });
  }
};

std::atomic<bool> is_served{false};

// Until the user signs off. A device that has gone is opened anew when it is there again. The thread has a
// workspace of its own: the menu's locks and questions are none of its business.
void serve(void* menu) {
  constexpr int look_ms = 500, gone_ms = 2000;
  const PWS* const beside = static_cast<PWS*>(menu);
  const in_use kept(static_cast<PWS*>(menu));
  select_database(beside->task_database);
  current_pws()->raise(flag::quiet);
  const std::string device = get::setting("RADIO LINK PORT");
  handheld_dialogue terminals;
  scanned_books books;
  serial_port* port = nullptr;
  while (!beside->has(flag::ended) && !beside->has(flag::closed) && !get::global.shutdown_state) {
    if (!port && !(port = open_serial(device.c_str(), {.baud = 57600}))) {
      thread_sleep(gone_ms);
      continue;
    }
    char received[200];
    const int bytes = serial_read(port, received, sizeof received, look_ms);
    if (bytes < 0) close_serial(std::exchange(port, nullptr));
    if (bytes <= 0) continue;
    const std::string answer = terminals.answer({received, static_cast<std::size_t>(bytes)}, books);
    if (!answer.empty()) serial_write(port, answer.data(), static_cast<int>(answer.size()), look_ms);
  }
  close_serial(port);
  is_served = false;
}

}

void serve_handhelds() {
  if (get::setting("RADIO LINK PORT").empty() || is_served.exchange(true)) return;
  if (!start_thread("handhelds", serve, current_pws())) is_served = false;
}
