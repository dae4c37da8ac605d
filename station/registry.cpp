// Whether all that stored screens are bound to is there.
#include "alerts/alerts.h"
#include "event_list.h"
#include "exports.h"
#include "global_record.h"
#include "record/record.h"
#include "slotio/slotio.h"
#include "tables.h"
#include "tables/dd.h"
#include "tables/screen.h"

static global_record& global = *get_global_record();

namespace {

// The items of two lists side by side: module numbers and function numbers.
int count_missing(const char* screen_name, const char* modules, const char* functions) {
  constexpr char ends[] = "\xFE\xFF";
  int missing = 0;
  for (;;) {
    const int module = std::atoi(modules), function = std::atoi(functions);
    if (module > 0 && function > 0 && !find_export(module, function)) {
      char text[200];
      std::snprintf(text, sizeof text, "The screen %.60s is bound to a function that isn't there: %d, %d",
                    screen_name, module, function);
      log_line(text);
      ++missing;
    }
    modules += std::strcspn(modules, ends);
    functions += std::strcspn(functions, ends);
    if (!*modules || !*functions) return missing;
    ++modules;
    ++functions;
  }
}

int count_missing(const record_buffer* definition) {
  using columns = screen::text;
  const std::string name(occ_text(definition, columns::name, 1),
                         std::strcspn(occ_text(definition, columns::name, 1), "\xFF"));
  const auto check = [&](int modules, int functions) {
    const std::string first = occ_text(definition, modules, 0), second = occ_text(definition, functions, 0);
    return count_missing(name.c_str(), first.c_str(), second.c_str());
  };
  return check(columns::modules, columns::functions) +
         check(columns::prompt_modules, columns::prompt_functions);
}

}

int missing_functions(int db) {
  const index_handle numbers = global.slots[db].dd_index[dd::index::number];
  if (!numbers) return 0;
  std::uint8_t key[most_key_bytes + 8] = {};
  put_key_number(reinterpret_cast<char*>(key), numbers, 1, dd::type::screen);
  const std::uint16_t type = dd::type::screen;
  int missing = 0;
  for (mlDMA at = ixbest(db, numbers, key); at && !std::memcmp(key, &type, sizeof type);
       at = ixstep(db, numbers, key, 1))
    if (const record_ptr definition{rcred(db, at)}) missing += count_missing(definition.get());
  return missing;
}
