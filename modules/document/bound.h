// The functions of modules/document as a module's exports, which take no arguments. `block` gives the calling
// task's:
//
//   using on_order = document_exports<order_block>;
//   {2, "next", on_order::call<browse_documents, browse::next>},
//   {9, "quit", on_order::quit},
#pragma once
#include "alerts/alerts.h"
#include "document.h"
#include "textops/textops.h"

template <auto block>
struct document_exports {
  // A screen that has refused to start has no document.
  template <auto function, auto... arguments>
  static int call() {
    if (auto& b = block(); b.screen) function(b, arguments...);
    return 0;
  }
  // For "changed", where invoices are paid: told once, when the first change takes the lock.
  template <std::int64_t paid_up>
  static int edit() {
    auto& b = block();
    if (!b.screen) return 0;
    const bool is_shown = b.working_record && !b.stored_loaded;
    if (is_shown && fixed_int(b.working_record, b.kind->flags) & paid_up)
      show_alert(alert::plain, "This invoice has been paid. Use caution when editing.");
    document_edited(b);
    return 0;
  }
  static int quit() {
    close_document(&block());
    return 0;
  }
  static int view() {
    keys_view(&block().seek);
    return 0;
  }
  // For "version_info": it isn't a build of one firm's own.
  static int standard_build() {
    global_record& global = *get_global_record();
    text_copy_max(global.version_tag, "NONE", sizeof global.version_tag - 1);
    global.version_bits |= 1;
    return 0;
  }
};
