// Terms of payment. Documents keep their description and read it again, so it must come back as it was.
#include "bookkit.h"
#include "corekit/corekit.h"
#include "fixed_amount.h"
#include "textops/textops.h"

namespace {

// Reads typed terms into a terms_block, writes a block back as text in one fixed order, and works
// out due dates from it. read_terms splits the text at commas; read_item tries each piece as a
// word, as net days and as a discount, and what none of them takes is kept in terms.words.
// describe puts the parts together again, so "net 30, 2%10" comes back as "2%10,NET 30".
// terms_text joins the two, and due_date needs only the block.
constexpr std::uint32_t memos = terms_flag::credit_memo | terms_flag::debit_memo;
// A percentage is a number of hundredths, so two decimals fewer make it a rate: 2 scaled by these
// is 0.02 scaled by rate_decimals.
constexpr int percent_decimals = rate_decimals - 2;

// In the order of a description. Of the words that exclude each other the one typed last counts.
constexpr struct {
  const char* word;
  std::uint32_t flag, excludes;
} known_words[] = {
    {"CC", terms_flag::credit_card, terms_flag::paid_at_once},
    {"DC", terms_flag::debit_card, terms_flag::paid_at_once},
    {"GC", terms_flag::gift_card, terms_flag::paid_at_once},
    {"CASH", terms_flag::cash, terms_flag::paid_at_once},
    {"CHECK", terms_flag::cash, terms_flag::paid_at_once},
    {"CRMEMO", terms_flag::credit_memo, memos},
    {"DRMEMO", terms_flag::debit_memo, memos},
    {"REPAIR", terms_flag::repair, terms_flag::repair},
    {"LAYAWAY", terms_flag::layaway, terms_flag::layaway},
};

bool is_made_of(const std::string& text, const char* characters, std::size_t longest) {
  return !text.empty() && text.size() <= longest && text.find_first_not_of(characters) == std::string::npos;
}

// "30", "30 DAYS". 0: it is no number of days.
std::uint32_t days_of(const std::string& text) {
  std::string digits = trimmed(text);
  // "30 DAYS" is cut after its last character that isn't in DAYS, here the blank, and leaves "30".
  if (const auto unit = digits.find_last_not_of("DAYSdays") + 1;
      !text_compare_nocase(digits.substr(unit).c_str(), "DAYS"))
    digits = trimmed(digits.substr(0, unit));
  return is_made_of(digits, "0123456789", 4) ? std::stoul(digits) : 0;
}

bool read_word(const std::string& item, terms_block& terms) {
  for (const auto& known : known_words) {
    if (text_compare_nocase(item.c_str(), known.word)) continue;
    // Clears before it sets: after "CASH,CC" just the card is left.
    terms.flags = (terms.flags & ~known.excludes) | known.flag;
    return true;
  }
  return false;
}

// "30", "NET 30", "N/30".
bool read_net(const std::string& item, terms_block& terms) {
  std::size_t days_at = 0;
  for (const std::string net : {"NET", "N/"})
    if (!text_compare_n_nocase(item.c_str(), net.c_str(), static_cast<int>(net.size()))) days_at = net.size();
  const std::uint32_t days = days_of(item.substr(days_at));
  // Zero days are no terms: "NET 0" isn't taken and ends up among the words.
  if (days) terms.net_days = days;
  return days;
}

bool read_discount(const std::string& item, const char* percent_signs, terms_block& terms) {
  const std::size_t sign = item.find_first_of(percent_signs);
  if (sign == std::string::npos) return false;
  const std::string percent = trimmed(item.substr(0, sign)), within = item.substr(sign + 1);
  if (!is_made_of(percent, "0123456789.", 10) || !text_is_number(percent.c_str())) return false;
  char fixed[24];
  text_copy_max(fixed, percent.c_str(), sizeof fixed - 1);
  const amount discount = text_to_int64(num_text_scale_up(fixed, percent_decimals, sizeof fixed - 1));
  // More than 100%, or a remainder that is no number of days, spoils the whole item, so that no
  // half of it is taken.
  if (discount <= 0 || discount > rate_one || (!within.empty() && !days_of(within))) return false;
  terms.discount = static_cast<std::uint32_t>(discount);
  terms.discount_days = days_of(within);
  return true;
}

bool read_part(const std::string& part, const char* percent_signs, terms_block& terms) {
  return read_word(part, terms) || read_net(part, terms) || read_discount(part, percent_signs, terms);
}

// "2% 10 NET 30": blanks stand for commas when all between them is understood.
bool read_item(const std::string& item, const char* percent_signs, terms_block& terms) {
  if (read_part(item, percent_signs, terms)) return true;
  for (std::size_t blank = item.rfind(' '); blank && blank != std::string::npos;
       blank = item.rfind(' ', blank - 1)) {
    // Tried on a copy, the longest beginning first, since the rest may still fail. "2% 10 NET" is
    // nothing, "2% 10" is a discount, and "NET 30" is then read by the call below. If the rest
    // fails, terms stays as it was.
    terms_block both = terms;
    if (!read_part(trimmed(item.substr(0, blank)), percent_signs, both)) continue;
    if (!read_item(trimmed(item.substr(blank)), percent_signs, both)) return false;
    terms = both;
    return true;
  }
  return false;
}

terms_block read_items(const std::string& text, const char* percent_signs) {
  terms_block terms{};
  for (std::size_t from = 0, to; from < text.size(); from = to + 1) {
    to = std::min(text.find(',', from), text.size());
    const std::string item = trimmed(text.substr(from, to - from));
    if (!item.empty() && !read_item(item, percent_signs, terms))
      list_add_item(terms.words, sizeof terms.words - 1, item.c_str());
  }
  return terms;
}

// "2/10" is a discount when more net days follow, as in "2/10 NET 30". Alone it may be a date, or "50/50".
terms_block read_terms(const char* code) {
  const std::string text(code ? code : "", text_length(code));
  terms_block terms = read_items(text, "%/");
  // With "2/10 NET 30" 10 is less than 30 and the first reading holds. "50/50" alone gives 50 days
  // against 0 and is read again without the slash, which leaves it to the words; "2%10" reads the
  // same both times.
  if (terms.discount_days >= terms.net_days) terms = read_items(text, "%");
  // Whoever pays at once has no days, but a discount stays.
  if (terms.flags & terms_flag::paid_at_once) terms.net_days = terms.discount_days = 0;
  return terms;
}

std::string describe(const terms_block& terms) {
  std::string text;
  const auto add = [&](const std::string& item) {
    if (!item.empty()) text += (text.empty() ? "" : ",") + item;
  };
  const auto add_words = [&](std::uint32_t flags) {
    for (const auto& known : known_words) {
      if (!(flags & known.flag)) continue;
      add(known.word);
      // CASH and CHECK share a flag; taking it away here keeps the second from being written too,
      // so CHECK comes back as CASH.
      flags &= ~known.excludes;
    }
  };
  const bool later = !(terms.flags & terms_flag::paid_at_once);
  add_words(terms.flags & terms_flag::paid_at_once);
  if (terms.discount) {
    char percent[24];
    num_ulong_to_text(terms.discount, percent, sizeof percent - 1);
    num_text_trim_zeros(num_text_scale_down(percent, percent_decimals, sizeof percent - 1));
    add(percent + ("%" + (later && terms.discount_days ? std::to_string(terms.discount_days) : "")));
  }
  if (later && terms.net_days) add("NET " + std::to_string(terms.net_days));
  add_words(terms.flags & ~terms_flag::paid_at_once);
  add(terms.words);
  return text;
}

}

// In other modes than read the block is described as the caller filled it. 0 means that the
// description is empty.
int terms_text(int mode, const char* code, terms_block* terms, char* out, std::size_t size) {
  if (mode == terms_mode::read) *terms = read_terms(code);
  const std::string description = describe(*terms);
  if (out && size) text_copy_max(out, description.c_str(), static_cast<int>(size) - 1);
  return !description.empty();
}

// Up to four characters, the first in the lowest byte.
char* packed_terms_text(std::uint32_t packed, char* out) {
  char* at = out;
  for (; packed; packed >>= 8) {
    const char c = static_cast<char>(packed);
    if (c < ' ' || c > '~') {
      *out = 0;
      return out;
    }
    *at++ = c;
  }
  *at = 0;
  return out;
}

// The date is read and overwritten. Text that is no date becomes empty, and what is paid at once
// keeps its date.
void due_date(const terms_block* terms, char* date) {
  const std::uint32_t day = date_text_to_day(date);
  if (!day)
    *date = 0;
  else if (!(terms->flags & terms_flag::paid_at_once))
    date_day_to_mmddyyyy(
        static_cast<std::uint16_t>(std::min<std::uint32_t>(day + terms->net_days, UINT16_MAX)), date);
}
