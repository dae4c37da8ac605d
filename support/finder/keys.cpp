// The list of search keys: storing, showing, walking.
#include "keys.h"
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "fixed_amount.h"
#include "prompt_entry.h"
#include "pws.h"
#include "slotio/items.h"
#include "tables/screen.h"

namespace {

constexpr int prepared_texts = 1;  // field of the key record

// Longer signs first.
constexpr struct {
  // With "<" ahead of "<=", the entry "<=5" would be taken as below with the text "=5".
  const char* sign;
  std::uint16_t kind;
} operators[] = {{"<=", seek_kind::at_most}, {">=", seek_kind::at_least}, {"<>", seek_kind::not_equal},
                 {"<", seek_kind::below},    {">", seek_kind::above},     {"=", seek_kind::equal}};

// Slot 0 stays out, so that current_index 0 can mean that no key is chosen. The span keeps the
// count it was made with.
std::span<seek_key> all_keys(seek_block* seek) { return {seek->keys + 1, seek->key_count}; }

// `met` goes too: a line that satisfied one prompt must not count for the next.
void clear_candidate(seek_block* seek) {
  seek->candidate_word = seek->text_kind = seek->candidate_word16 = 0;
  seek->candidate_text = nullptr;
  seek->candidate_amount = seek->candidate_number = 0;
  std::fill(std::begin(seek->candidate_address), std::end(seek->candidate_address), 0);
  seek->met = false;
}

// Splits "<= 100" into kind 2 and the text "100". A text without a sign counts as equal, and a *
// or ? adds the pattern bit: "<>AB*" gives 0x16.
void take_operator(seek_key& key, const char* typed) {
  key.kind = seek_kind::equal;
  while (*typed == ' ') ++typed;
  for (const auto& o : operators) {
    if (!std::string_view(typed).starts_with(o.sign)) continue;
    key.kind = o.kind;
    typed += std::strlen(o.sign);
    break;
  }
  text_trim(text_copy_max(key.text, typed, longest_seek_text));
  if (std::strpbrk(key.text, "*?")) key.kind |= seek_kind::pattern;
}

// What a look-up has found for the field; else whatever begins with the text.
void take_record(seek_key& key) {
  const int line = std::max<int>(current_pws()->curline, 1);
  key.value[0] = text_length(occ_text(0, key.prompt, line)) ? occ_value(0, key.prompt, line) : 0;
  if (!key.value[0]) {
    text_append_max(key.text, "*", longest_seek_text);
    key.kind |= seek_kind::pattern;
    return;
  }
  key.value_width = has_value;
  if (key.flags_high) key.value[1] = occ_value(0, key.prompt + 1, line);
  // For an account 0 would mean that it has no centre, so a blank centre is stored as any_centre.
  // For an item 0 stays and lets every lot pass.
  if (key.flags_high & seek_flag::account && !key.value[1]) key.value[1] = any_centre;
}

// A text that is no number leaves value_width at 0, which sends the comparisons back to the text.
void take_number(seek_key& key) {
  const auto number = number_of(key.text, key.flags);
  key.value[0] = number.value_or(0);
  key.value_width = number ? has_value : 0;
}

// Patterns keep just their text. Names, accounts and items come before the numbers, and a range on
// them takes no record, because a record's address can be the same or another but not above or
// below.
void take_value(seek_key& key) {
  if (key.kind & seek_kind::pattern) return;
  if (key.flags & seek_flag::name || key.flags_high & (seek_flag::account | seek_flag::item)) {
    if (asks_for_same(key)) take_record(key);
  } else if (key.flags & seek_flag::letters) {
    key.value[0] = flags_from_text(key.text);
    key.value_width = has_value;
  } else if (key.flags & seek_flag::of_prompt) {
    take_number(key);
  }
}

// The remaining keys move up in their order and the freed slots are zeroed, so that prompt 0 still
// ends the list: prompts 3, 5, 5, 8 without 5 become 3, 8, 0, 0.
void forget_keys_of(seek_block* seek, int prompt) {
  const auto keys = all_keys(seek);
  const auto end =
      std::remove_if(keys.begin(), keys.end(), [&](const seek_key& k) { return k.prompt == prompt; });
  std::fill(end, keys.end(), seek_key{});
  seek->key_count = static_cast<std::uint16_t>(end - keys.begin());
}

std::string caption_of(int prompt) {
  const record_buffer* const definition = current_pws()->screen_record;
  const std::string caption = as_plain_text(text_in(definition, screen::text::patch_text, prompt).c_str());
  return caption.empty() ? text_in(definition, screen::text::label, prompt) : caption;
}

// As users write it: dates with slashes, amounts with their point, rates without zeros at their end.
std::string shown_text_of(const seek_key& key) {
  char text[32];
  if (key.value_width && key.flags & seek_flag::date) {
    const std::string date = date_day_to_mmddyyyy(static_cast<std::uint16_t>(key.value[0]), text);
    return date.substr(0, 2) + '/' + date.substr(2, 2) + '/' + date.substr(4);
  }
  if (!key.value_width || !decimals_of(key.flags)) return key.text;
  int64_to_text(static_cast<std::int64_t>(key.value[0]), text, sizeof text - 1);
  // The value is held in the smallest unit: 1250 with two decimals is shown as 12.50.
  num_text_scale_down(text, decimals_of(key.flags), sizeof text - 1);
  return decimals_of(key.flags) > money_decimals ? num_text_trim_zeros(text) : text;
}

}

// Takes one unbroken run, which is why keys_store inserts a key next to the others of its prompt.
// A prompt without keys gives an empty span at the end of the list, the place for its first key.
std::span<seek_key> keys_of(seek_block* seek, int prompt) {
  const auto keys = all_keys(seek);
  const auto is_its = [&](const seek_key& key) { return key.prompt == prompt; };
  const auto first = std::find_if(keys.begin(), keys.end(), is_its);
  return {first, std::find_if_not(first, keys.end(), is_its)};
}

// The lowest bit that is set decides: one_decimal itself means 1, the bit above it 2, and so on up
// to 5.
int decimals_of(std::uint32_t flags) {
  for (int decimals = 1; decimals <= 5; ++decimals)
    if (flags & field_flag::one_decimal << (decimals - 1)) return decimals;
  return 0;
}

std::optional<std::int64_t> number_of(const char* text, std::uint32_t flags) {
  if (flags & seek_flag::date) {
    const std::uint16_t day = date_keyword_to_day(text);
    return day ? std::optional<std::int64_t>(day) : std::nullopt;
  }
  if (!text_is_number(text)) return std::nullopt;
  char fixed[64];
  text_copy_max(fixed, text, 40);
  // A text is scaled up if it has a point: with two decimals "12.5" gives 1250, while "1250" is
  // taken as being in the smallest unit already.
  return text_to_int64(
      num_text_scale_up(fixed, text_find_char(text, '.') ? decimals_of(flags) : 0, sizeof fixed - 1));
}

void keys_init(seek_block* seek) {
  std::fill(std::begin(seek->keys), std::end(seek->keys), seek_key{});
  seek->key_count = seek->current_index = seek->current_prompt = seek->current_kind = seek->asked_prompt = 0;
  seek->current_text = nullptr;
  seek->current_value = nullptr;
  seek->current_width = seek->stored_kind = nullptr;
  clear_candidate(seek);
}

int keys_clear(seek_block* seek) {
  const int forgotten = seek->key_count;
  keys_init(seek);
  if (seek->key_record) occ_put_text(seek->key_record, prepared_texts, 0, "");
  return forgotten;
}

void keys_view(seek_block* seek) {
  std::string lines;
  for (const seek_key& key : all_keys(seek)) {
    lines += (lines.empty() ? "" : "\xFE") + caption_of(key.prompt) + ' ';
    // operation_of masks the pattern bit; compared whole, the kind 0x15 of "=AB*" would find no
    // sign.
    for (const auto& o : operators)
      if (o.kind == operation_of(key)) lines += o.sign;
    lines += ' ' + shown_text_of(key);
  }
  show_alert(alert::plain, lines.empty() ? "No search keys" : lines.c_str());
}

int keys_store(seek_block* seek, const char* text, std::uint32_t flags_low, std::uint32_t flags_high) {
  seek_key key{.prompt = current_pws()->curprompt, .flags = flags_low, .flags_high = flags_high};
  if (!key.prompt) return 0;
  const std::string typed(text ? text : "", text_length(text));  // it may lie in the key record
  if (seek->key_record) occ_put_text2(seek->key_record, prepared_texts, key.prompt, "");
  // With this, a prompt that was emptied can be asked about again.
  seek->asked_prompt = 0;
  if (typed.find_first_not_of(' ') == std::string::npos) {
    forget_keys_of(seek, key.prompt);
    return 0;
  }
  take_operator(key, typed.c_str());
  // A sign alone makes a key as well: for texts "=" finds empty fields and "<>" filled ones.
  if (*key.text) take_value(key);

  const auto own = keys_of(seek, key.prompt);
  for (const seek_key& stored : own)
    if (stored.kind == key.kind && !text_compare_nocase(stored.text, key.text)) return 0;
  if (seek->key_count == most_seek_keys) {
    show_alert(alert::plain, "Too many search keys");
    return 0;
  }
  // The keys behind move down one slot, the last one first so that none is overwritten. With
  // prompts 3, 3, 7 a new 3 goes to slot 3 and the 7 to slot 4. Pointers given by keys_next may
  // then meet another key.
  seek_key *const place = own.data() + own.size(), *const end = seek->keys + 1 + seek->key_count++;
  std::copy_backward(place, end, end + 1);
  *place = key;
  return 1;
}

int keys_next(seek_block* seek, int prompt, int next, char* text_out) {
  const auto own = keys_of(seek, prompt);
  // Counted from the prompt's first key: with its keys in slots 4 and 5 and current_index 4, n is
  // 4 + 1 - 4 = 1, the second. After the key in slot 5 n is 2, which ends the walk.
  const std::ptrdiff_t n = next ? seek->keys + seek->current_index + 1 - own.data() : 0;
  if (n < 0 || n >= std::ssize(own)) return 0;
  seek_key& key = own[n];
  seek->current_index = static_cast<std::uint16_t>(&key - seek->keys);
  seek->current_prompt = key.prompt;
  seek->current_kind = key.kind;
  seek->current_text = key.text;
  seek->current_value = key.value;
  seek->current_width = &key.value_width;
  seek->stored_kind = &key.kind;
  if (text_out) text_copy_max(text_out, key.text, longest_seek_text);
  return 1;
}

// By the kind callers choose whether they offer a record or its texts. A record also serves keys that are
// texts, so one key that names a record decides.
std::uint16_t keys_group(seek_block* seek) {
  // Begins at the current key, which keys_next may have moved within the group, and skips the rest
  // of its prompt. With prompts 3, 3, 7 the calls give 3, 7, 0.
  int n = std::max<int>(seek->current_index, 1);
  while (seek->current_index && n <= seek->key_count && seek->keys[n].prompt == seek->current_prompt) ++n;
  clear_candidate(seek);
  // After the last prompt this is key_count + 1 and not 0, so further calls give 0 until
  // seek_mode::begin restarts the walk.
  seek->current_index = static_cast<std::uint16_t>(n);
  seek->current_prompt = n <= seek->key_count ? seek->keys[n].prompt : 0;
  seek->current_kind = n <= seek->key_count ? seek->keys[n].kind : 0;
  for (const seek_key& key : keys_of(seek, seek->current_prompt))
    if (key.value_width && asks_for_same(key)) seek->current_kind = key.kind;
  return seek->current_prompt;
}

// The user's own prompts

namespace {

// n of the label "#n"; -1: it has another.
int user_prompt_number(int prompt) {
  const std::string label = text_in(current_pws()->screen_record, screen::text::label, prompt);
  return label.size() == 2 && label[0] == '#' && std::isdigit(label[1]) ? label[1] - '0' : -1;
}

std::uint32_t flags_of(int prompt) {
  const prompt_entry* const entry = current_pws()->entry(prompt);
  return entry ? entry->flags & seek_flag::of_prompt : 0;
}

// Where the record keeps what the prompt shows; 0: not known.
int field_of(const seek_block* seek, int prompt, int first_field) {
  // The label goes before the map: "#3" with first_field 20 lies in field 23.
  if (const int n = user_prompt_number(prompt); n >= 0) return first_field + n;
  for (int n = 0; seek->map && n < seek->map->count; ++n)
    if (seek->map->prompts[n] == prompt) return seek->map->fields[n];
  return 0;
}

void ask_for_text(seek_block* seek, int prompt) {
  const PWS* const task = current_pws();
  if (!seek->key_record || seek->asked_prompt == prompt || task->has(flag::driven) ||
      task->has(flag::no_warnings) || text_length(occ_text(0, prompt, std::max<int>(task->curline, 1))) ||
      text_length(occ_text(seek->key_record, prepared_texts, prompt)))
    return;
  // Noted before the question, so that an empty answer isn't followed by the same question again.
  seek->asked_prompt = static_cast<std::uint16_t>(prompt);
  char typed[longest_seek_text + 1] = "";
  const std::uint16_t event = current_pws()->reqevent;
  ask_text(message::plain, "Search for", 0, 0, typed, "", longest_seek_text - 1);
  current_pws()->reqevent = event;  // Esc ends the question, not the screen
  // Who types 100 means dollars, not cents.
  if (decimals_of(flags_of(prompt)) && text_is_number(typed + std::strspn(typed, "<>= ")) &&
      !text_find_char(typed, '.'))
    text_append_max(text_trim(typed), ".", longest_seek_text);
  occ_put_text2(seek->key_record, prepared_texts, prompt, text_upper(typed));
}

}

int keys_take(seek_block* seek, int mode, int prompt, char* text_out, std::int16_t* status_out,
              int first_field, record_buffer* record) {
  if (mode == seek_take::ask) {
    ask_for_text(seek, prompt);
    if (text_out)
      text_copy_max(text_out, occ_text(seek->key_record, prepared_texts, prompt), longest_seek_text);
    if (status_out) *status_out = static_cast<std::int16_t>(decimals_of(flags_of(prompt)));
    return user_prompt_number(prompt) >= 0;
  }
  if (mode == seek_take::prepare) {
    // Needs a key chosen by keys_next; after its last prompt keys_group leaves an index past the
    // end.
    if (!seek->current_index || seek->current_index > seek->key_count) return 0;
    seek_key& key = seek->keys[seek->current_index];
    if (key.flags & seek_flag::of_prompt) take_number(key);
    return key.value_width != 0;
  }
  const int field = field_of(seek, prompt, first_field);
  if (!field) return 0;
  // Nothing to test counts as done, and status_out stays as the caller has set it.
  if (!record || keys_of(seek, prompt).empty()) return 1;
  // `test` reads the prompt from the block, so the block is lent this one and gets its own back
  // afterwards; otherwise keys_group would go on from the wrong prompt.
  const std::uint16_t tested = std::exchange(seek->current_prompt, static_cast<std::uint16_t>(prompt));
  seek->candidate_text = occ_text(record, field, 0);
  seek->text_kind = whole_field;
  const int status = keys_compare(seek, flags_of(prompt) ? seek_mode::amount : seek_mode::text);
  seek->current_prompt = tested;
  if (status_out) *status_out = static_cast<std::int16_t>(status);
  return 1;
}
