// The files themselves: 8 bytes that tell length, flag and kind, then the image of a record as the record
// manager keeps it (mem_block.h), with its texts alone; or an answer of 24 fixed bytes.
#include "exchange.h"

#include "mem_block.h"

namespace {

// For a record, length counts the bytes behind this header and flag is 0. For an answer, length is
// 0 and flag is 1.
struct exchange_header {
  std::int32_t length;
  std::int16_t flag, kind;
};
// Header and block are copied to and from the file as they lie in memory, so a changed member or
// padding would change the format.
static_assert(sizeof(exchange_header) == 8);

struct answer_block {
  char order[22];  // "QX" stands in front of every number
  char letter;
  std::uint8_t version;  // older readers pass over it
};
static_assert(sizeof(answer_block) == 24);

// The items are counted over all fields of a record together.
constexpr int most_fields = 200, most_items = 20000;
constexpr char next_item = '\xFF';

std::string answer_bytes(const exchange_file& f) {
  const exchange_header head{0, 1, static_cast<std::int16_t>(f.kind)};
  answer_block block{};
  // At most 21 characters are copied into the zeroed block, so a zero always ends the order.
  f.order.copy(block.order, sizeof block.order - 1);
  block.letter = f.answer;
  block.version = f.version;
  std::string bytes(reinterpret_cast<const char*>(&head), sizeof head);
  return bytes.append(reinterpret_cast<const char*>(&block), sizeof block);
}

std::optional<exchange_file> read_answer(std::string_view bytes) {
  answer_block block;
  if (bytes.size() != sizeof block) return std::nullopt;
  std::memcpy(&block, bytes.data(), sizeof block);
  exchange_file f{exchange_kind::answer};
  // The order may fill all 22 bytes without a zero, hence strnlen.
  f.order = plain_text({block.order, strnlen(block.order, sizeof block.order)});
  f.answer = block.letter;
  f.version = block.version;
  return f;
}

// Both sides work it out from what has travelled.
std::uint8_t version_of(std::string_view order) {
  // The sum wraps around at 32 bits. The result lies from 1 to 255, which leaves 0 for "doesn't
  // say". "AB" gives 65 * 31 + 66 = 2081, the remainder by 255 is 41, the version 42.
  std::uint32_t sum = 0;
  for (const unsigned char c : order) sum = sum * 31 + c;
  return static_cast<std::uint8_t>(1 + sum % 255);
}

std::optional<exchange_record> read_record(std::string_view image) {
  record_head head;
  if (image.size() <= sizeof head) return std::nullopt;
  std::memcpy(&head, image.data(), sizeof head);
  // texts is the offset of the first text within the image. read_exchange has already compared the
  // image's length with its real size, so an offset below length can't lead past the end.
  if (head.texts < static_cast<std::int32_t>(sizeof head) || head.texts >= head.length) return std::nullopt;
  exchange_record r;
  int items = 0;
  for (std::string_view rest = image.substr(head.texts); !rest.empty();) {
    const std::string_view field = rest.substr(0, rest.find('\0'));
    // The last field may lack its zero byte; without the limit the prefix would be longer than
    // what is left.
    rest.remove_prefix(std::min(field.size() + 1, rest.size()));
    // Counted before the field is split, so that a file of nothing but separators is refused
    // before it takes memory. An empty field counts as one item too.
    items += static_cast<int>(std::ranges::count(field, next_item)) + 1;
    if (r.fields.size() == most_fields || items > most_items) return std::nullopt;
    r.put_whole(static_cast<int>(r.fields.size()) + 1, field);
    r.fields.resize(std::max<std::size_t>(r.fields.size(), 1));
  }
  return r;
}

}

// Texts -----------------------------------------------------------------------------------------------------

const std::string& exchange_record::text(int field, int item) const {
  // Static, because a reference to it is returned.
  static const std::string none;
  const bool there = field > 0 && item > 0 && field <= static_cast<int>(fields.size()) &&
                     item <= static_cast<int>(fields[field - 1].size());
  return there ? fields[field - 1][item - 1] : none;
}

int exchange_record::count(int field) const {
  return field > 0 && field <= static_cast<int>(fields.size()) ? static_cast<int>(fields[field - 1].size())
                                                               : 0;
}

// Empty items keep their place: "A", "" and "B" become A, two separators, B. A field with one
// empty item gives "", which put_whole reads as no item at all.
std::string exchange_record::whole(int field, char separator) const {
  std::string all;
  for (int n = 1; n <= count(field); ++n) all += (n > 1 ? std::string(1, separator) : "") + text(field, n);
  return all;
}

void exchange_record::put(int field, int item, std::string text) {
  // Clearing what isn't there must not lengthen the record. An existing item is emptied but stays,
  // so those behind it keep their numbers. Both numbers must be at least 1.
  if (text.empty() && item > count(field)) return;
  if (field > static_cast<int>(fields.size())) fields.resize(field);
  std::vector<std::string>& items = fields[field - 1];
  if (item > static_cast<int>(items.size())) items.resize(item);
  items[item - 1] = std::move(text);
}

void exchange_record::put_whole(int field, std::string_view text) {
  if (field > static_cast<int>(fields.size())) fields.resize(field);
  std::vector<std::string>& items = fields[field - 1];
  items.clear();
  while (!text.empty()) {
    const std::size_t end = std::min(text.find(next_item), text.size());
    items.emplace_back(text.substr(0, end));
    if (end == text.size()) break;
    text.remove_prefix(end + 1);
    // A separator at the end has an empty item behind it: "A" and 0xFF make two items, as
    // read_record counts them.
    if (text.empty()) items.emplace_back();
  }
}

// Braces begin commands of the markup, and two brackets a hidden text.
std::string plain_text(std::string text) {
  std::string plain;
  for (const char c : text) {
    if (c < ' ' || c == 0x7F) continue;
    // Looks at what has been put out, not at the input: two brackets with a dropped character
    // between them are parted as well.
    if (c == '[' && plain.ends_with('[')) plain += ' ';
    plain += c == '{' ? '(' : c == '}' ? ')' : c;
  }
  return plain;
}

bool is_figure(std::string_view text, bool whole) {
  constexpr std::size_t most_digits = 12;  // no field of a screen takes more
  if (text.empty()) return true;
  std::string digits(text.substr(text[0] == '-'));
  // Only one point is taken out, so "1.5" passes as "15", while "1.2.3" leaves "12.3" and fails.
  // With `whole` the point stays and fails likewise. A lone "-" leaves nothing and is no figure.
  if (const std::size_t point = digits.find('.'); point != digits.npos && !whole) digits.erase(point, 1);
  return !digits.empty() && digits.size() <= most_digits &&
         digits.find_first_not_of("0123456789") == digits.npos;
}

std::string file_name_of(std::string number) {
  // Points and slashes go too, so the name can't lead to another folder. Nor can a '+' remain, by
  // which folders.cpp finds the end of the partner's code.
  for (char& c : number)
    if (!(c >= '0' && c <= '9') && !(c >= 'A' && c <= 'Z') && !(c >= 'a' && c <= 'z') && c != '-') c = '_';
  return number.substr(0, 60);
}

// Bytes -----------------------------------------------------------------------------------------------------

std::string exchange_bytes(const exchange_file& f) {
  if (f.kind == exchange_kind::answer) return answer_bytes(f);
  std::string texts;
  // Each field is closed by a zero, also an empty one, or those behind it would move up. A zero or
  // 0xFF within a text would split it on reading.
  for (int field = 1; field <= static_cast<int>(f.record.fields.size()); ++field)
    texts.append(f.record.whole(field)).push_back('\0');
  // read_record refuses an image without texts. A record without fields thus comes back with one
  // empty field.
  if (texts.empty()) texts.push_back('\0');
  const auto length = static_cast<std::int32_t>(sizeof(record_head) + texts.size());
  const exchange_header head{length, 0, static_cast<std::int16_t>(f.kind)};
  // The length stands here a second time, and read_exchange wants both to agree. The last value is
  // the offset of the texts, right behind the head.
  const record_head image{length, 0, 0, 0, 0, sizeof(record_head)};
  std::string bytes(reinterpret_cast<const char*>(&head), sizeof head);
  return bytes.append(reinterpret_cast<const char*>(&image), sizeof image) + texts;
}

static bool is_record(const exchange_header& head) {
  const auto kind = static_cast<exchange_kind>(head.kind);
  return !head.flag && kind >= exchange_kind::inventory && kind <= exchange_kind::shipped &&
         kind != exchange_kind::answer;
}

bool lacks_end(std::string_view bytes) {
  exchange_header head;
  // Too short to tell what it is, so more may come.
  if (bytes.size() < sizeof head) return true;
  std::memcpy(&head, bytes.data(), sizeof head);
  const auto rest = static_cast<std::int64_t>(bytes.size() - sizeof head);
  if (head.flag == 1) return !head.length && rest < std::int64_t{sizeof(answer_block)};
  // A length that read_exchange would refuse as too large isn't waited for. With 100 announced and
  // 60 there, the end is lacking; with more there than announced, the file is damaged, not
  // unfinished.
  return is_record(head) && head.length > rest && head.length < std::int64_t{largest_exchange_file};
}

std::optional<exchange_file> read_exchange(std::string_view bytes) {
  exchange_header head;
  // Kept with the header, for the version.
  const std::string_view all = bytes;
  if (bytes.size() < sizeof head || bytes.size() > largest_exchange_file) return std::nullopt;
  std::memcpy(&head, bytes.data(), sizeof head);
  bytes.remove_prefix(sizeof head);
  const auto kind = static_cast<exchange_kind>(head.kind);
  if (head.flag) return head.flag == 1 && kind == exchange_kind::answer ? read_answer(bytes) : std::nullopt;
  // Stays 0 when fewer than 4 bytes follow, and then differs from their number. With none at all
  // the lengths agree, and read_record refuses the empty image.
  std::int32_t length = 0;
  if (bytes.size() >= sizeof length) std::memcpy(&length, bytes.data(), sizeof length);
  if (!is_record(head) || head.length != static_cast<std::int64_t>(bytes.size()) || length != head.length)
    return std::nullopt;
  std::optional<exchange_record> record = read_record(bytes);
  if (!record) return std::nullopt;
  if (kind != exchange_kind::label_job)  // a label's format is a text with markup
    for (auto& field : record->fields)
      for (std::string& item : field) item = plain_text(std::move(item));
  exchange_file f{kind, std::move(*record)};
  // Worked out from the bytes as they came, header included, not from the record, whose texts
  // plain_text may have changed: the sender has only the bytes.
  if (kind == exchange_kind::order) f.version = version_of(all);
  return f;
}
