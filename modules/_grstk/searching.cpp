// Search keys: what stands in a field when "Find by" is pressed narrows Previous, Next and the list. A
// variety is compared by what its screen would show in that field.
#include <cmath>
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "dataset/dataset.h"
#include "get/row_list.h"
#include "grstk.h"
#include "keyin/keyin.h"
#include "modules/document/document.h"
#include "seedstock/picking.h"
#include "tables/variety.h"

namespace {

constexpr int one_item = 0, whole_field = 1;

const master_field* field_at(const card_block& m, int prompt) {
  // `prompts` runs beside the kind's `fields`, so one index serves both.
  for (std::size_t n = 0; n < m.kind->fields.size(); ++n)
    if (m.prompts[n] == prompt) return &m.kind->fields[n];
  return nullptr;
}

// The variety's lots, and the open orders that want it or will bring some.
constexpr std::pair<const char*, int> lists[] = {
    {"LO", variety::value::lots}, {"BS", variety::value::orders}, {"RP", variety::value::purchase_orders}};
int list_at(int prompt) {
  for (const auto& [label, records] : lists)
    if (find_label(label) == prompt) return records;
  return 0;
}

card_lines numbers_of(const record_buffer* r, int records) {
  card_lines numbers;
  for (int n = 1, count = occ_count_values(r, records); n <= count; ++n)
    numbers.push_back(text_in(record_ptr(rcred(r->database, occ_value(r, records, n))).get(), 1));
  return numbers;
}

// Has to be asked before compare, which takes a prompt that is neither a total nor a list for a
// field of the card, and dereferences what field_at returns.
bool is_searchable(int prompt) {
  return field_at(current_cards(), prompt) || total_at(prompt) || list_at(prompt);
}

// Any of its classes will do: "NSD,PAK" is found by PAK.
std::string one_by_one(std::string codes) {
  std::ranges::replace(codes, ',', '\xFF');
  return codes;
}

int compare(seek_block& seek, int prompt, const record_buffer* r) {
  if (const auto total = total_at(prompt))
    return compare_amounts(seek, {std::llround(totals_of(r).*total * quantity_one)});
  const int records = list_at(prompt);
  const card_lines lines = records ? numbers_of(r, records)
                                   : read_field(current_database(), r, *field_at(current_cards(), prompt));
  // A numeric field with nothing in it is compared as 0, so that an empty one still has a number
  // to hold against the key.
  if (action(prompt) & field_flag::numeric) {
    std::vector<amount> numbers;
    for (const std::string& line : lines)
      if (!line.empty()) numbers.push_back(text_to_int64(line.c_str()));
    if (numbers.empty()) numbers.push_back(0);
    return compare_amounts(seek, numbers);
  }
  std::string all;
  for (const std::string& line : lines) all += (&line == lines.data() ? "" : "\xFF") + line;
  // The single classes are added behind the whole text: "NSD,PAK" is compared as the three items
  // "NSD,PAK", "NSD" and "PAK".
  if (find_label("CLASSES") == prompt) all += "\xFF" + one_by_one(all);
  seek.candidate_text = all.c_str();
  seek.text_kind = whole_field;
  return keys_compare(&seek, seek_mode::text);
}

// Keys come in groups, one prompt to a group, and the first group that rejects the variety settles
// it. The call with `begin` has to come first for each variety, since keys_group then moves on
// from group to group until it gives 0.
bool fits(const record_buffer* r) {
  seek_block& seek = current_variety().seek;
  if (!seek.key_count) return true;
  keys_compare(&seek, seek_mode::begin);
  while (const int prompt = keys_group(&seek))
    if (!is_searchable(prompt) || seek_status::rejects(compare(seek, prompt, r))) return false;
  return true;
}

}

// Has to run before a key is stored or a variety compared, as the search works on this one block
// of the current variety.
void begin_search() {
  seek_block& seek = current_variety().seek;
  keys_init(&seek);
  seek.key_record = rctmp();
  seek.at_prompt = static_cast<std::uint16_t>(find_label("@"));
}

bool fits_search(mlDMA variety) {
  // fits would give the same answer, but only after the record had been read.
  if (!current_variety().seek.key_count) return true;
  return fits(record_ptr(rcred(current_database(), variety)).get());
}

static mlDMA pick_among(const std::function<bool(const record_buffer*)>& takes) {
  pick_source from{.database = current_database()};
  from.finds_by = {get::index_in(T_ITEM, variety::index::number),
                   get::index_in(T_ITEM, variety::index::specie)};
  from.runs = {{.index = from.finds_by[0], .takes = takes}};
  from.rows = [](record_buffer* r, std::vector<pick_row>& rows) {
    rows.push_back({head_of(r)->address, {}, variety_row(r)});
  };
  get::row_list list = list_of_varieties();
  const mlDMA chosen = list.choose(from);
  // A 0 can also mean that nothing was chosen from a filled list, so only a list that stayed empty
  // brings the message.
  if (!chosen && list.count() == 0) show_alert(alert::plain, "At end of file - no more matches");
  return chosen;
}

mlDMA pick_by_search() {
  // While keys are set they alone decide, and what was typed in the field isn't looked at.
  return current_variety().seek.key_count ? pick_among(fits) : pick_variety(current_pws()->edit_text);
}

// "42*" is 4210, 108 days, "corn*" any corn.
mlDMA pick_by_name(const std::string& pattern) {
  return pick_among([&pattern](const record_buffer* r) {
    card_lines names = lines_of(r, variety::text::variety_name);
    for (const int field : {variety::text::specie, variety::text::number}) names.push_back(text_in(r, field));
    return std::ranges::any_of(names, [&pattern](const std::string& name) {
      // text_match_wild gives 0 for a match. One fitting text among the names, the specie and the
      // number is enough.
      return !text_match_wild(pattern.c_str(), name.c_str());
    });
  });
}

int set_search_key() {
  PWS* task = current_pws();
  const field at{task->curprompt};
  const int line = std::max<int>(task->curline, 1);
  task->raise(flag::jump);
  if (!is_searchable(at)) return 0;
  seek_block& seek = current_variety().seek;
  std::string text = at.text(line).substr(0, longest_seek_text);
  text_upper(text.data());
  // An empty field gives no key, so the user is asked for one; the buffer holds the longest text
  // and its closing zero.
  if (text.empty()) {
    char asked[longest_seek_text + 1];
    keys_take(&seek, seek_take::ask, at, asked, nullptr, 0, nullptr);
    text = asked;
  }
  keys_store(&seek, text.c_str(), static_cast<std::uint32_t>(action(at)) & seek_flag::of_prompt, 0);
  // What was typed only to search by is no change of the variety.
  if (task->has(flag::changed) && field_at(current_cards(), at)) at.put(task->before_text, line);
  task->lower(flag::changed);
  return 0;
}

int show_search() {
  keys_view(&current_variety().seek);
  return 0;
}

// Once no key is left, fits and fits_search take every variety, and pick_by_search goes back to
// pick_variety.
void forget_search() { keys_clear(&current_variety().seek); }
