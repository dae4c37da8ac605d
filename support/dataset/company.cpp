// A company from nothing.
#include "dataset.h"
#include "record/record.h"
#include "slotio/slotio.h"
#include "tables/defaults.h"

// Its settings begin with the company's name; the user fills in accounts and the open period. Tables come
// from the system library when they are first used.
bool new_company(const char* path, const char* name, const char* family) {
  return make_filled_database(path, [&](int db) {
    if (!make_system_defaults(db)) return false;
    record_buffer* settings = rconel(db, defaults::record);
    if (!settings) return false;
    occ_put_text(settings, defaults::text::settings, defaults::settings::company, name);
    if (*family) occ_put_text(settings, defaults::text::settings, defaults::settings::family, family);
    return rcwrtd(db, settings) != 0;
  });
}
