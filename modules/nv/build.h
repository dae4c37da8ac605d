// Two modules are made of these files: nv, and _blnv for floral firms, who sell by the box (CMakeLists.txt).
// Everything that tells them apart is here; _blnv has its boxes in files of its own.
#pragma once

struct invoice_build {
  const char* module;         // by this name others call it
  const char* tendered;       // label of what was paid, payment by payment
  bool by_box;                // boxes head groups of lines, and a category is sold as the goods in it
  bool memorizes;             // invoices may serve as templates, and each save key does what it says
  bool tells_of_prepayments;  // where the company wants that
  bool prices_by_category;    // likewise
  bool prices_from_cost;      // of items that have no price
  bool kits_may_open;         // their components can get prices of their own later
  bool costs_without_item;    // what a line without one costs is posted, too
};

#ifdef BUILT_AS__blnv
constexpr invoice_build build{.module = "_blnv", .tendered = "TE", .by_box = true};
#else
constexpr invoice_build build{.module = "nv",
                              .tendered = "TEN",
                              .by_box = false,
                              .memorizes = true,
                              .tells_of_prepayments = true,
                              .prices_by_category = true,
                              .prices_from_cost = true,
                              .kits_may_open = true,
                              .costs_without_item = true};
#endif
