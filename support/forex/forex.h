// Exchange rates, and documents in a foreign currency.
//
// Whatever is stored is in the home currency; only the screen shows the document's. Behind an amount prompt
// may stand its twin, labelled "$$": line for line the home amount times 1,000,000, filled only while the
// screen shows the foreign one. So what was loaded is filed again to the cent, and converting twice does no
// harm. Without flag::foreign_currency nothing here touches the screen. Day 0 is today.
#pragma once
#include "slotio/slotio.h"

struct exchange_rate {
  std::string code;         // three letters
  std::uint16_t first_day;  // it holds until the next one of its code
  std::int64_t rate;        // home units for a foreign one, 6 decimals
};
std::vector<exchange_rate> exchange_rates(int database);
bool put_exchange_rates(int database, const std::vector<exchange_rate>&);  // in place of all there were

// In place, rounded half away from 0. A null `code` is the currency of the task's document. 0: there is no
// rate, and the amount stays.
namespace fx {
constexpr int to_document = 0, to_home = 1;
constexpr std::int64_t twin_factor = 1000000;
}
int fx_convert(int database, std::uint16_t day, const char* code, std::int64_t* amount, int direction);

// The currency of the document on the screen, "" for the home one. 0, after a message: it has no rate.
// Screens bind forex.fx_select to their currency prompt.
int fx_select(const char* code);

// A stored document goes by the rate at which it was booked, whatever the table says of its day by now,
// unless it gets another day, or the user empties its currency. `screen` is a screen's record; 0: the table's
// rate.
void fx_keep_rate(std::int64_t rate);  // of the document on the screen, once its currency is selected
std::int64_t fx_kept_rate(record_handle screen, int date_prompt, const char* code);

// One amount, after it was put into the screen's record:
void fx_prompt_store(int database, std::uint16_t day, int prompt, int line);  // a foreign one: sets its twin
void fx_prompt_show(int database, std::uint16_t day, int prompt, int line);  // a home one: shows it converted

// Filing, and loading. The document's date is that of the task's date_prompt.
int fx_file_check(int database);  // 0, after a message: no rate on that day
void fx_to_home();                // all amounts that have a twin, before the record is made from the screen
void fx_to_document();            // and back; also after a document was loaded
