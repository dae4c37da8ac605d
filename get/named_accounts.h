// Accounts that a setting names by their number, and centres that a document names for all of its accounts.
#pragma once
#include "common.h"

namespace get {

// Why nothing can be posted to it; "": it can.
std::string why_not_postable(const std::string& account, composite_account* out);

// The same of an account with its centres, or with the document's where it has none.
std::string why_not_posted(const composite_account&, const composite_account& of_document);

// An account that is typed without a center has these: on this thread, until the scope ends, what it needs
// and allows is asked of them.
struct usual_centres {
  explicit usual_centres(const composite_account&);
  ~usual_centres();
  usual_centres(const usual_centres&) = delete;
};

}
