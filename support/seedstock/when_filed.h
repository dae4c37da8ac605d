// What lay in a lot when a document was filed first, whatever dates the others bear: for one that is put
// right when other seed has come, or some has been sold.
#pragma once
#include <span>
#include "grkit/lot_costs.h"

// `own`: the document's lines that have moved something, which are left out. Without a journal record: what
// lies there now, but for those.
lot_costs costs_when_filed(int db, const seed_goods& lot, mlDMA journal, std::span<const lot_move> own);
