// What the company has set for all documents.
#include "bookkit.h"
#include "global_record.h"
#include "record/record.h"
#include "rightskit/rightskit.h"
#include "tables/defaults.h"
#include "textops/textops.h"

// Turns the Y settings of a company into the bits of company_flags, and compares codes with the
// firm code of the installation. take_settings builds the bits anew from the record that it is
// given, so an option that is missing, or begins with anything but Y or y, is off afterwards.
// Without a record the old flags stay.
void take_settings(record_buffer* settings) {
  constexpr struct {
    const char* keyword;
    std::uint32_t bit;
  } options[] = {{"CONFIRM REFILE", company_bit::ask_before_refiling},
                 {"SPLIT LINES", company_bit::line_entry},
                 {"TYPE JOURNAL NUMBERS", company_bit::typed_journal_numbers},
                 {"LOCK PERIOD", company_bit::check_period},
                 {"SHARED CHECK NUMBERS", company_bit::shared_check_numbers},
                 {"SAM", company_bit::shared_check_numbers},  // one series, and so one check for each number
                 {"CHECK STOCK", company_bit::check_stock}};
  if (!settings) return;
  std::uint32_t on = 0;
  for (const auto& o : options) {
    char value[100];
    if (get_setting(settings, -1, o.keyword, value) && (*value == 'Y' || *value == 'y')) on |= o.bit;
  }
  get_global_record()->company_flags = on;
}

int is_firm(const char* code) {
  static std::atomic<const std::string*> firm{nullptr};  // of the installation: read once
  // As long as the record can't be had the answer is 0, and the next call tries again.
  if (!firm) {
    const record_ptr settings(rcone(company_slot, defaults::record));
    if (!settings) return 0;
    char value[100];
    get_setting(settings.get(), -1, "FIRM CODE", value);
    static const std::string first_read = value;
    firm = &first_read;
  }
  return code && *code && !text_compare_nocase(firm.load()->c_str(), code);
}
