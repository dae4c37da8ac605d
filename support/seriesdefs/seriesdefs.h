// Small texts that modules keep in a company, mostly the next number of a series of documents.
//
//   get_module_setting(db, "nv", "nv", 0, global.station_code, number);    the number to offer
//   series_filed(db, "nv", "nv", 0, global.station_code, number);          after the document was filed
//
// Module and key are compared without case. Kinds 0 and 1 are one series. A workstation (null or "": none)
// works with an entry of its own where it has been given one, else with the general one. Several stations may
// be offered the same number: filing makes it unique, under the lock of the document's table.
#pragma once

// Not 0: there is a value. `out` takes out_max + 1 bytes. The entries of a list are separated by 0xFE.
int get_module_setting(int database, const char* module, const char* key, int kind, const char* workstation,
                       char* out, std::size_t out_max = 99);
int get_module_list(int database, const char* module, const char* key, int kind, const char* workstation,
                    char* out, std::size_t out_max);

// The next number for a document that no screen shows before it is filed. "1" where the series is still
// empty: nobody could have typed the first one of a new company.
std::string number_unseen(int database, const char* module, const char* key, const char* workstation);

// Writes what it is given; "" removes the entry. Not 0: written.
int put_module_setting(int database, const char* module, const char* key, int kind, const char* workstation,
                       const char* value);

// A new document has got this number. When that is the series' next one or up to 99 ahead of it, the series
// goes on behind it; a number that is behind or far off leaves it alone. Tested and written under one lock,
// so that the series never runs back. Not 0: it has moved. `however_far`: the user has begun a new series
// with this number, and any that is ahead counts.
int series_filed(int database, const char* module, const char* key, int kind, const char* workstation,
                 const char* number, bool however_far = false);

// For the set-up: all entries, and writing exactly one, which is how a workstation gets its own.
struct module_setting {
  std::string module, key;
  int kind = 1;
  std::string workstation, value;
};
std::vector<module_setting> module_settings(int database);
int put_module_entry(int database, const module_setting&);
