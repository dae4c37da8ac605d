#include "seed_units.h"

#include "alerts/alerts.h"
#include "grkit/packages.h"
#include "rightskit/rightskit.h"

static bool refuse_unit(field unit, const char* why, int line) {
  show_alert(alert::refusal, why);
  unit.go(line);
  return false;
}

bool take_defined_unit(const document_block& b, field unit, field package, int line) {
  const std::string typed = unit.text(line);
  if (typed.empty() || typed[0] < '0' || typed[0] > '9') return true;
  if (std::atoi(typed.c_str()) > 9) return refuse_unit(unit, "Use 0 through 9", line);
  char defined[100] = "";
  if (!get_setting(b.system_defaults, 0, ("UOM" + typed.substr(0, 1)).c_str(), defined))
    return refuse_unit(unit, "No definition for that unit of measure", line);
  unit.put("E", line);
  package.put(norm_package(defined), line);
  return true;
}

void take_package(field package, field location, int line) {
  const packing typed = SeparateHowpak(norm_package(package.text(line)));
  package.put(typed.package, line);
  if (!typed.location.empty()) location.put(typed.location, line);
}
