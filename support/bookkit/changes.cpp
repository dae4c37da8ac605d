// The change log: one record for each change, with whole copies of the document before and after it.
#include "changes.h"
#include "company.h"
#include "pws.h"
#include "record/store.h"
#include "slotio/items.h"
#include "tables/ee.h"

namespace {

constexpr std::string_view letters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
// A multiple of 3, so that each full item ends with a whole group and padding can come only at the
// very end of the text.
constexpr std::size_t bytes_of_an_item = 3000;  // 4000 letters
constexpr int longest_number = 60;

std::string to_base64(const std::string& bytes) {
  std::string text;
  text.reserve(bytes.size() * 3 / 2);
  for (std::size_t at = 0; at < bytes.size(); at += 3) {
    // The separator goes between items, never before the first or after the last: 6000 bytes make
    // two items with one separator.
    if (at && at % bytes_of_an_item == 0) text += '\xFF';
    const std::size_t count = std::min<std::size_t>(3, bytes.size() - at);
    std::uint32_t group = 0;
    for (std::size_t n = 0; n < count; ++n) group |= bytes[at + n] << (16 - 8 * n);
    // `count` bytes fill count + 1 letters and the rest is padding. The single byte `A`, 0x41,
    // gives `QQ==`.
    for (std::size_t n = 0; n < 4; ++n) text += n <= count ? letters[group >> (18 - 6 * n) & 63] : '=';
  }
  return text;
}

std::string from_base64(const char* text) {
  std::string bytes;
  std::uint32_t group = 0;
  // `bits` counts those not yet given out. For `QQ==` the first letter leaves 6; the second makes
  // 12, of which 8 become the byte `A` and 4 zero bits are left over when the padding ends the
  // loop.
  for (int bits = 0; *text && *text != '='; ++text) {
    if (*text == 0xFF) continue;
    const std::size_t value = letters.find(*text);
    // One foreign letter spoils the whole image: giving nothing is better than a record with
    // shifted bytes.
    if (value == std::string::npos) return {};
    group = group << 6 | static_cast<std::uint32_t>(value);
    if ((bits += 6) >= 8) bytes += static_cast<char>(group >> (bits -= 8));
  }
  return bytes;
}

// A version may be a copy that doesn't know which record it is.
void put_image(record_buffer* entry, int field, const record_buffer* version, const record_head& stored) {
  // A missing version leaves its field unwritten, as with the new one when a document is deleted.
  if (!is_valid(version)) return;
  // The head is corrected in a copy and laid over the image, so the caller's version isn't changed
  // by being logged.
  record_head head = *head_of(version);
  head.address = stored.address;
  head.file = stored.file;
  std::string image(reinterpret_cast<const char*>(version->record), head.length);
  std::memcpy(image.data(), &head, sizeof head);
  occ_put_text(entry, field, 0, to_base64(image).c_str());
}

void put_lines(record_buffer* entry, int field, const std::vector<std::string>& lines) {
  for (std::size_t n = 0; n < lines.size(); ++n)
    occ_put_text2(entry, field, static_cast<int>(n) + 1, lines[n].c_str());
}

// Checked before an image is used as a record, since its head holds offsets that later reads
// follow. The stated length must be the real one, the parts must lie in order within it, and the
// last byte must be NUL so that a text at the end stops inside the image.
bool is_sound(const std::string& image) {
  if (image.size() < least_record || image.back()) return false;
  record_head head;
  std::memcpy(&head, image.data(), sizeof head);
  return head.length == static_cast<int>(image.size()) && head.texts >= static_cast<int>(sizeof head) &&
         head.texts <= head.length && head.values >= 0 && head.values <= head.texts;
}

// The oldest first.
std::vector<mlDMA> entries_of(int database, mlDMA document) {
  const company_index by_record(database, T_AUDIT, ee::table, ee::index::changed);
  if (!by_record.handle || !document) return {};
  // `wanted` keeps the key searched for, while `key` is handed to the index calls and moves along
  // with them.
  char wanted[most_key_bytes + 8] = {};
  put_key_number(wanted, by_record.handle, 1, document);
  std::uint8_t key[sizeof wanted];
  std::memcpy(key, wanted, sizeof key);
  std::vector<mlDMA> entries;
  // Only the document's number at the front of the key is compared, so the walk takes in all its
  // entries and stops at the next document.
  for (mlDMA at = ixbest(database, by_record.handle, key); at && !std::memcmp(key, wanted, sizeof document);
       at = ixstep(database, by_record.handle, key, 1))
    entries.push_back(at);
  return entries;
}

int log_table(int database) {
  const flag_scope quiet(current_pws(), flag::quiet);
  return company_table(database, T_AUDIT, ee::table);
}

}

std::uint64_t log_change(record_buffer* old_version, record_buffer* new_version, const char* kind,
                         std::uint32_t action, const logged_lines& lines) {
  // The new version is the one described, and the old one only when there is no new one, as before
  // a deletion.
  const record_buffer* const logged = is_valid(new_version) ? new_version : old_version;
  if (!is_valid(logged) || record_file(logged) >= single_record_base) return 0;  // those hold passwords
  const int database = database_or_current(logged->database), table = log_table(database);
  if (!table) return 0;
  // Both images are stamped from this one head, so they name the same record even where one
  // version is a bare copy.
  const record_head stored = *head_of(logged);
  const flag_scope as_it_was(current_pws(), flag::keep_locked, false);
  record_buffer* const entry = rcalc(database, table);
  if (!entry) return 0;
  // Counted before this entry is written: a document's first change gets turn 0, its second 1.
  put_fixed_int(entry, ee::fixed::turn,
                static_cast<std::int64_t>(entries_of(database, stored.address).size()));
  put_fixed_int(entry, ee::fixed::time, time_of_day());
  put_fixed_int(entry, ee::fixed::day, today());
  put_fixed_int(entry, ee::fixed::action, action);
  occ_put_value(entry, ee::value::changed, 1, stored.address);
  occ_put_text2(entry, ee::text::user, 1, get_global_record()->user_name);
  occ_put_text2(entry, ee::text::kind, 1, kind);
  // The document's own number, cut to 60 characters, is kept here as text, so the entry can be
  // recognised without unpacking an image.
  occ_put_text2(entry, ee::text::number, 1, text_in(logged, 1).substr(0, longest_number).c_str());
  put_number_in(entry, ee::text::table_number, 1, stored.file);
  put_lines(entry, ee::text::old_lines, lines.before);
  put_lines(entry, ee::text::new_lines, lines.after);
  put_image(entry, ee::text::old_image, old_version, stored);
  put_image(entry, ee::text::new_image, new_version, stored);
  return rcwrtd(database, entry);
}

std::uint64_t log_change(record_buffer* old_version, record_buffer* new_version, const char* kind,
                         std::uint32_t action) {
  return log_change(old_version, new_version, kind, action, {});
}

// Without a log table there is nothing to list. `entries` must have room for `max`; a negative
// `max` counts as 0.
int list_changes(int database, std::uint64_t document, std::uint64_t* entries, int max) {
  if (!log_table(database)) return 0;
  const std::vector<mlDMA> all = entries_of(database_or_current(database), document);
  const int count = std::clamp(max, 0, static_cast<int>(all.size()));
  // entries_of gives the oldest first, so copying starts from the back: of five entries and a
  // `max` of 3 come the fifth, fourth and third.
  std::copy_n(all.rbegin(), count, entries);
  return count;
}

// Rebuilds a version from its image in a buffer of its own. The head in it carries the address and
// file of the real document, put there by put_image, which is why the copy must not be written.
record_buffer* read_change(int database, std::uint64_t address, int which) {
  const record_ptr entry(rcredf(database, address, log_table(database)));
  const std::string image =
      from_base64(occ_text(entry.get(), which ? ee::text::new_image : ee::text::old_image, 0));
  if (!is_sound(image)) return nullptr;
  const flag_scope as_it_was(current_pws(), flag::keep_locked, false);
  record_ptr copy(rctmp());
  // The buffer has to be grown to the image's size before the bytes are copied in.
  if (!copy || !mem_grow(copy.get(), static_cast<std::int32_t>(image.size()))) return nullptr;
  std::memcpy(copy->record, image.data(), image.size());
  copy->database = entry->database;
  // From here the caller owns the copy and frees it; on the earlier returns record_ptr does so.
  return copy.release();
}
