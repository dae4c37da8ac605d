// What is set for this workstation: station.ini in the configuration folder.
#include "alerts/alerts.h"
#include "bookkit.h"
#include "platform/files.h"
#include "platform/value_file.h"
#include "textops/textops.h"

// Reads and writes single values of the station's file, whose path is put together anew for each
// call.
static std::string station_file() { return configuration_folder() + "station.ini"; }

// The result is 0 when the text is empty; what exceeds size - 1 characters is cut off.
int get_station_setting(const char* key, char* out, std::size_t size) {
  text_copy_max(out, read_value(station_file().c_str(), key).c_str(), static_cast<int>(size) - 1);
  return *out != 0;
}

int put_station_setting(const char* key, const char* value) {
  if (write_value(station_file().c_str(), key, value)) return 1;
  show_alert(alert::plain, "The settings of this workstation can't be written.");
  return 0;
}
