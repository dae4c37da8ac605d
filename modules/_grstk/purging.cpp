// The screen PURGE: stock is carried forward, then old orders are put away.
#include "alerts/alerts.h"
#include "corekit/corekit.h"
#include "grstk.h"
#include "rightskit/rightskit.h"
#include "seedstock/carried_forward.h"

int SedPurgeInv() {
  const std::uint16_t day = labelled("DAY").day();
  if (!day) {
    show_alert(alert::plain, "Up to which day?");
    labelled("DAY").go();
    return 0;
  }
  if (!user_has_right(area::inventory, right_to::inventory_changes, may::special)) return 0;
  const carried_result done = carry_stock_forward(current_database(), {.day = day});
  labelled("NUMBER").put(done.last_number);
  const std::string said =
      !done.why.empty()
          ? done.why
          : std::to_string(done.lines) + (done.lines == 1 ? " lot was" : " lots were") + " carried forward.";
  show_alert(alert::plain, said.c_str());
  if (!done.is_carried) {  // without it nothing is put away
    labelled("DAY").go();
    return 0;
  }
  return call_export("_grko", "SedPurgeKO", "");
}
