// The functions of modules/document as a module's exports, which take no arguments. `block` gives the calling
// task's:
//
//   using on_order = document_exports<order_block>;
//   {2, "next", on_order::call<browse_documents, browse::next>},
//   {9, "quit", on_order::quit},
#pragma once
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
