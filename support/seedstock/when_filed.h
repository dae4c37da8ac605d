// What lay in a lot when a document was filed first, whatever dates the others bear: for one that is put
// right when other seed has come, or some has been sold.
//
// The rule: a lot that is empty or oversold is worth what its stock comes to at the last cost that it had.
// What a document would leave there beside that is a variance of its own: of the sale at a typed cost that
// has taken the last of the lot, or of the purchase that has made good what was missing. So the variances of
// all documents, and the last cost, follow from what they have cost, in the order in which they were filed.
#pragma once
#include <set>
#include <span>
#include "grkit/lot_costs.h"
#include "lot_entries.h"

struct lot_line;

// `own`: the document's lines that have moved something, which are left out. Without a journal record: what
// lies there now, but for those.
lot_costs costs_when_filed(int db, const seed_goods& lot, mlDMA journal, std::span<const lot_move> own);
// For lines that bring seed at a cost of their own, before they are posted: what goes into oversold lots gets
// its late cost, so that the rest of the lot costs what was paid. `former` are the document's lines as they
// were filed last, `standing` those of them that haven't been given back.
void settle_oversold(int db, mlDMA journal, const std::vector<lot_move>& former,
                     const std::vector<lot_move>& standing, const std::vector<lot_move*>& now);
// For a sale that takes the last of a lot, or more: what its cost would leave there goes with its last line.
// `taken`, `cents`: what all of its lines take.
void settle_sold_out(const lot_costs& there, amount taken, const cost_split& cents, lot_move& last);
// The sales that had left nothing in the lot when they were filed, though seed may have come on that day
// since.
std::set<mlDMA> sales_that_sold_out(int db, const seed_goods& lot, std::vector<lot_line>);
// Inside the change that corrects a document: what others have posted of that lot as variances, and its last
// cost, become what they would be had it been filed so at once.
bool settle_others(int db, mlDMA lot, const refiled_moves&);
