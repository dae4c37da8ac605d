// Sales that were short of goods when they were filed. What the goods that came later have cost beside what
// was booked for them belongs to those sales: to their accounts and centres, and to their days, where the
// bill has an earlier date: on that the goods still lay there.
#pragma once
#include <functional>
#include <vector>

#include "composite_account.h"
#include "document.h"

struct sale_share {
  std::uint16_t day;              // of the sale
  // To which it was posted; for what the firm has used itself, the account that balances the entry. None: it
  // was a return, or has made other goods. What was taken for a job has only centres for the cost: from there
  // the job gets it (following/job_costs.h).
  composite_account stock, cost;
  amount cents;
};
// To which a line that takes goods is posted, but for the cents. `account_at`: of its journal record's lines.
using posted_accounts = std::function<composite_account(int posting)>;
sale_share share_of_line(const record_buffer* document, int line, std::uint16_t day,
                         const posted_accounts& account_at);
// Of what the document has brought of the item; its lines have moved their goods by now. `corrected`: a
// document that is being put right or taken back, and on file as it was, may be one of the sales. Null: there
// is none.
std::vector<sale_share> shares_of_short_sales(const record_buffer* document, const record_buffer* item,
                                              const filing* corrected);
