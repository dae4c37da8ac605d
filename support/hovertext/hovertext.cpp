/*
 * Shows a tip for the record whose address stands in the task's block: an export fetches it, has
 * the text made and passes that to show_tip, which places it by the mouse. The address has to be
 * in the block before an export runs.
 */
#include "hovertext.h"

#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "dataset/dataset.h"
#include "exports.h"
#include "get/boxes.h"
#include "get/get.h"
#include "record/record.h"
#include "slotio/slotio.h"
#include "tables/name.h"
#include "task_blocks.h"

void ini_G_hovertext() { make_task_block<&PWS::hover_block>(); }

namespace {

// The block is made first, since a task may have none yet.
mlDMA record_pointed_at() {
  ini_G_hovertext();
  return current_pws()->hover_block->record;
}

// With the mouse at 20 the row is 61, not 36; at 100 it is 116. An empty text gives 0.
int show_tip(const std::string& text) {
  constexpr int below_row = 16, least_pixels = 61;  // less would be a row of characters
  const PWS* task = current_pws();
  return !text.empty() && show_notice(with_backslashes(text).c_str(),
                                      std::max(task->mousey + below_row, least_pixels), task->mousex, 0);
}

int name_tip() {
  const record_ptr r(rcred(current_database(), record_pointed_at()));
  if (!r) return 0;
  const int kind = occ_value(r.get(), name::value::customer, 1) ? name_kind::customer : name_kind::vendor;
  return show_tip(name_box_text(r.get(), kind, false, nullptr));
}

int account_tip() { return show_tip(account_box_text({record_pointed_at()})); }
int item_tip() { return show_tip(item_box_text(record_pointed_at(), {}, true)); }

constexpr module_export exports[] = {{1, "get_name_tooltip", name_tip},
                                     {2, "get_gl_tooltip", account_tip},
                                     {3, "get_inventory_tooltip", item_tip}};
constexpr module_table table{"hovertext", exports, std::size(exports)};

}

extern "C" const module_table* hovertext_exports() { return &table; }
