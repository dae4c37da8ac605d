// What the clerk types into the head of a new document is his. An order, a contract or a customer that was
// named by mistake takes back only what it has brought, even if he has typed the same.
#pragma once
#include "seed_sales.h"

void note_typed_head(seed_sale_block&);    // on "changed"
void note_typed(seed_sale_block&, field);  // it has come with something that he has typed
void note_copied_head(seed_sale_block&);   // the document whose copy this is said so
void note_filed_head(seed_sale_block&);    // likewise, before it was filed
// What he has typed there last; null: nothing, or the customer has brought his own since.
const typed_field* typed_into(const seed_sale_block&, field);
// A customer comes, or another one: what was typed before that stands there again. False: nothing was, and he
// brings his own.
bool keep_typed(const seed_sale_block&, field);
// He has brought his own terms, salesman and way of shipping in place of those of the copied document.
void forget_replaced_conditions(seed_sale_block&);
// A wrong document has filled the field: what was typed before stands there again, or nothing.
void take_back(const seed_sale_block&, field);

// A document puts its own in place of what was typed before it came, and leaves what was typed afterwards.
void document_comes(seed_sale_block&, mlDMA document);
void document_replaces(seed_sale_block&, mlDMA wrong, mlDMA document);  // as if it had come at once
bool gives_way(const seed_sale_block&, field, mlDMA document);
