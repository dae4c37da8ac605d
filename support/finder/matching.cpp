// Whether a value of a record satisfies the keys of a prompt.
#include <compare>
#include "bookkit/bookkit.h"
#include "keys.h"
#include "pws.h"
#include "record/record.h"
#include "slotio/items.h"
#include "tables/gl.h"
#include "tables/inventory.h"
#include "tables/job.h"
#include "tables/tj.h"

namespace {

// How a candidate stands to a key; unordered: it only is another one.
using relation = std::partial_ordering;
using relation_to = std::function<relation(const seek_key&)>;

// Unordered fails <, <=, > and >= alike, so something that is merely different doesn't slip into a
// range.
relation same_if(bool same) { return same ? relation::equivalent : relation::unordered; }

bool fulfils(relation r, int operation) {
  switch (operation) {
    case seek_kind::below: return r < 0;
    case seek_kind::at_most: return r <= 0;
    case seek_kind::above: return r > 0;
    default: return r >= 0;
  }
}

// One candidate against all keys of the prompt. Where something is excluded, no line can decide for the
// record: the block remembers that one has satisfied the rest.
int test(seek_block* seek, const relation_to& relation_of) {
  // found == wanted holds in two cases: no key asks for equality, or at least one such key is met.
  // With the keys =A and =B the candidate B is enough.
  bool wanted = false, found = false, in_range = true, excludes = false;
  for (const seek_key& key : keys_of(seek, seek->current_prompt)) {
    const relation r = relation_of(key);
    if (operation_of(key) == seek_kind::not_equal) {
      // An excluded value ends the matter at once, and the negative status stops the loops over
      // further lines.
      if (r == 0) return seek_status::failed;
      excludes = true;
    } else if (operation_of(key) == seek_kind::equal) {
      wanted = true;
      found |= r == 0;
    } else {
      in_range &= fulfils(r, operation_of(key));
    }
  }
  const bool satisfied = in_range && found == wanted;
  if (!excludes) return satisfied ? seek_status::satisfied : seek_status::not_yet;
  seek->met |= satisfied;
  // With =A and <>B the lines A and C both give so_far, as `met` stays set at C; a B after them
  // gives failed. A first line C gives not_yet.
  return seek->met ? seek_status::so_far : seek_status::not_yet;
}

// Lines from 1 to `count`; a record without lines is tested with an empty one.
int test_lines(int count, const std::function<int(int line)>& test_line) {
  int status = test_line(1);
  for (int line = 2; line <= count && status > 0; ++line) status = test_line(line);
  return status;
}

// Single values

// Numbers go by their value where a range is asked for: invoice 1000 lies above 999.
relation text_relation(const char* text, const seek_key& key) {
  // Two empty texts are the same; an empty one against a filled one is merely different, so a
  // blank field doesn't count as below 100.
  if (!text_length(text) || !*key.text) return same_if(!text_length(text) && !*key.text);
  if (asks_for_same(key) && key.kind & seek_kind::pattern) {
    char upper[2000], pattern[sizeof key.text];
    text_upper(text_copy_max(upper, text, sizeof upper - 1));
    return same_if(!text_match_wild(text_upper(text_copy_max(pattern, key.text, longest_seek_text)), upper));
  }
  // Ranges go by value here; under = the text 0100 differs from 100.
  if (!asks_for_same(key) && text_is_number(text) && text_is_number(key.text))
    return 0 <=> num_text_compare(text, key.text);
  return 0 <=> text_compare_nocase(text, key.text);
}

relation number_relation(std::int64_t number, const seek_key& key) {
  // Day 0 is no date: without this line it would lie before every real day and fulfil "<".
  if (key.flags & seek_flag::date && !number) return relation::unordered;
  if (key.value_width) return number <=> static_cast<std::int64_t>(key.value[0]);
  if (const auto wanted = number_of(key.text, key.flags)) return number <=> *wanted;
  // Reached by key texts that are no numbers, such as patterns: 1250 is matched as a text by
  // "12*".
  return text_relation(std::to_string(number).c_str(), key);
}

relation number_text_relation(const char* text, const seek_key& key, bool is_decimal) {
  if (key.flags & seek_flag::date && text_length(text)) return number_relation(date_text_to_day(text), key);
  if (!text_is_number(text) || !text_is_number(key.text)) return text_relation(text, key);
  // Both texts carry their own points here, so neither is scaled, and 12.5 equals 12.50. Otherwise
  // the candidate is scaled by the key's flags, as the key's stored value was.
  if (is_decimal) return 0 <=> num_text_compare(text, key.text);
  return number_relation(number_of(text, key.flags).value_or(0), key);
}

relation flags_relation(std::uint32_t flags, const seek_key& key) {
  const std::uint64_t wanted = key.value_width ? key.value[0] : flags_from_text(key.text);
  // For = the flags must contain all wanted bits; for <> one shared bit is enough to exclude.
  // Flags 2 against wanted 6 therefore fail both. Wanted 0 is the same as nothing.
  return same_if(operation_of(key) == seek_kind::not_equal ? flags & wanted
                                                           : wanted && (flags & wanted) == wanted);
}

// Records

bool names_record(const seek_key& key) { return key.value_width && asks_for_same(key); }

// By its number, or by any line of its name; ranges go by the number alone.
relation record_relation(int database, mlDMA address, const seek_key& key) {
  constexpr int number = 1, name = 2;
  if (names_record(key)) return same_if(address && address == key.value[0]);
  const flag_scope quiet(current_pws(), flag::quiet);
  const record_ptr r(rcred(database, address));
  // Names are tried for = and <> alone; one matching line is enough, which for <> excludes the
  // record.
  if (r && *key.text && asks_for_same(key))
    for (const char* line = occ_text(r.get(), name, 1); line; line = list_next(line))
      if (text_relation(line, key) == 0) return relation::equivalent;
  return text_relation(occ_text(r.get(), number, 1), key);
}

// As its field shows it, "5050.10+J100", or only with one of these behind it; ".10" and "+J100" alone, too.
relation account_relation(int database, mlDMA account, mlDMA centre, mlDMA job, const seek_key& key) {
  if (names_record(key))
    return same_if(account && account == key.value[0] &&
                   (key.value[1] == any_centre || key.value[1] == centre));
  // Three more records are read here, which keys without a point or a plus are spared.
  if (account && (centre || job) && asks_for_same(key) && std::strpbrk(key.text, ".+")) {
    const std::string code = text_in(record_ptr(rcred(database, centre)).get(), gl::text::number),
                      charged =
                          job ? '+' + text_in(record_ptr(rcred(database, job)).get(), job::text::number) : "",
                      number = text_in(record_ptr(rcred(database, account)).get(), gl::text::number);
    // With 5050, .10 and J100 the texts are 5050.10+J100, 5050.10, 5050+J100 and +J100.
    for (const std::string& shown : {number + code + charged, number + code, number + charged, charged})
      if (text_relation(shown.c_str(), key) == 0) return relation::equivalent;
  }
  // A key such as ".10" is compared with the centre's number, which has its point in front; other
  // keys go to the account.
  return record_relation(database, *key.text == '.' ? centre : account, key);
}

relation item_relation(int database, mlDMA item, mlDMA part, const seek_key& key) {
  // A 0 as the key's lot lets every lot pass; otherwise item and lot must both agree.
  if (names_record(key))
    return same_if(item && item == key.value[0] && (!key.value[1] || key.value[1] == part));
  if (item && part && asks_for_same(key)) {
    const auto number = [&](mlDMA at) {
      return text_in(record_ptr(rcred(database, at)).get(), inventory::text::number);
    };
    // Item A1 with part S7 is compared as "A1.S7"; unlike a centre's number, the part's gets its
    // point here.
    if (text_relation((number(item) + '.' + number(part)).c_str(), key) == 0) return relation::equivalent;
  }
  return record_relation(database, item, key);
}

// What the module offers

int test_texts(seek_block* seek, int mode) {
  const auto relation_of = [&](const char* text, const seek_key& key) {
    if (mode == seek_mode::list) return same_if(list_shares_item(text, key.text));
    const bool is_day = key.flags & seek_flag::date;
    // A date key needs the conversion even where the candidate comes as a text, since its value is
    // a day number.
    if (mode == seek_mode::text && !is_day) return text_relation(text, key);
    return number_text_relation(text, key, seek->candidate_word == decimal_text);
  };
  const char* text = seek->candidate_text ? seek->candidate_text : "";
  int status;
  // Tests at least once, so that an empty candidate can meet a key that asks for empty fields.
  // Further items follow just for a whole field, while the status is above 0.
  do status = test(seek, [&](const seek_key& key) { return relation_of(text, key); });
  while (status > 0 && seek->text_kind == whole_field && (text = list_next(text)));
  return status;
}

int test_number(seek_block* seek, std::int64_t number) {
  return test(seek, [&](const seek_key& key) { return number_relation(number, key); });
}

int test_flags(seek_block* seek, std::uint32_t flags) {
  return test(seek, [&](const seek_key& key) { return flags_relation(flags, key); });
}

int test_account(int database, seek_block* seek, mlDMA account, mlDMA centre, mlDMA job = 0) {
  return test(seek,
              [&](const seek_key& key) { return account_relation(database, account, centre, job, key); });
}

int test_addresses(seek_block* seek) {
  const std::uint64_t* const addresses = seek->candidate_address;
  // Zeros at the end are dropped but one address stays, so {7, 0, 9, 0, 0, 0} is tested as three.
  int count = std::size(seek->candidate_address);
  while (count > 1 && !addresses[count - 1]) --count;
  return test_lines(count, [&](int n) {
    return test(seek, [&](const seek_key& key) { return record_relation(0, addresses[n - 1], key); });
  });
}

}

int keys_compare(seek_block* seek, int mode) {
  switch (mode) {
    // This just resets the walk; the candidate is cleared by the keys_group that follows.
    case seek_mode::begin: return seek->current_index = seek->current_prompt = 0;
    case seek_mode::word: return test_number(seek, seek->candidate_word16);
    case seek_mode::number:
      return seek->candidate_text ? test_texts(seek, mode) : test_number(seek, seek->candidate_number);
    case seek_mode::amount:
      return seek->candidate_text ? test_texts(seek, mode) : test_number(seek, seek->candidate_amount);
    case seek_mode::text:
    case seek_mode::list: return test_texts(seek, mode);
    case seek_mode::flags16: return test_flags(seek, seek->candidate_word16);
    case seek_mode::flags32: return test_flags(seek, seek->candidate_number);
    case seek_mode::address: return test_addresses(seek);
    case seek_mode::account:
      return test_account(0, seek, seek->candidate_address[0], seek->candidate_address[1],
                          seek->candidate_address[2]);
    default: return seek_status::not_yet;
  }
}

int keys_match_value(int database, seek_block* seek, record_buffer* record, int tj_field, int line_field) {
  const auto test_line_of = [&](const record_buffer* r, int field, int line) {
    // Line numbers may come from texts of the record; one below 1 is tested as no account.
    if (line < 1) return test_account(database, seek, 0, 0);
    return test_account(database, seek, occ_value(r, field, line), occ_value(r, field + 1, line),
                        tj_field ? occ_value(r, tj::value::job, line) : 0);
  };
  if (!tj_field)
    return test_lines(occ_count_values(record, line_field),
                      [&](int n) { return test_line_of(record, line_field, n); });
  const record_ptr posted(rcred(database, occ_value(record, tj_field, 1)));
  // Without its journal record a record is rejected, even if the keys do nothing but exclude.
  if (!posted) return seek_status::not_yet;
  const int count = line_field ? occ_count(record, line_field) : occ_count(posted.get(), tj::text::amount);
  return test_lines(count, [&](int n) {
    const int line = line_field ? static_cast<int>(number_in(record, line_field, n)) : n;
    return test_line_of(posted.get(), tj::value::account, line);
  });
}

int keys_match_lines(int database, seek_block* seek, record_buffer* record, int item_field, int part_field) {
  return test_lines(occ_count_values(record, item_field), [&](int line) {
    // The two fields run in parallel: value 2 of part_field belongs to value 2 of item_field.
    const mlDMA item = occ_value(record, item_field, line), part = occ_value(record, part_field, line);
    return test(seek, [&](const seek_key& key) { return item_relation(database, item, part, key); });
  });
}
