// What each kind of master record refuses, and what follows from its fields (master_kind in masters.h).
#pragma once
#include "masters.h"

// A master_kind holds its rule in one settle member, so the rules here share one signature. Name
// and part can be written to: a rule may put values right as well as refuse them. An empty why in
// the card_result means that nothing was refused.
card_result settle_name(int db, const record_buffer* stored, record_buffer* name, record_buffer* part);
card_result settle_customer(int db, const record_buffer* stored, record_buffer* name, record_buffer* part);
// The seed firm's settle_seed_customer ends in this one, after its own checks of varieties, units
// and traits. What is refused here is therefore told last.
card_result settle_any_customer(int db, const record_buffer* stored, record_buffer* name, record_buffer* part);
card_result settle_vendor(int db, const record_buffer* stored, record_buffer* name, record_buffer* part);
card_result settle_employee(int db, const record_buffer* stored, record_buffer* name, record_buffer* part);
// From here on the kinds have no part. The unnamed buffer stays, so that the signature still fits.
card_result settle_item(int db, const record_buffer* stored, record_buffer* item, record_buffer*);
card_result settle_mark(int db, const record_buffer* stored, record_buffer* mark, record_buffer*);
card_result settle_account(int db, const record_buffer* stored, record_buffer* account, record_buffer*);
card_result settle_form(int db, const record_buffer* stored, record_buffer* form, record_buffer*);

// Whether the values of these fields, followed from record to record, come back to where they began.
bool leads_to_itself(int db, const record_buffer* start, std::initializer_list<int> fields);

const char* name_in_use(const record_buffer* name, const record_buffer*);
// Only the part is named here and for vendors and employees; the name record comes first and stays
// unnamed.
const char* customer_in_use(const record_buffer*, const record_buffer* customer);
const char* vendor_in_use(const record_buffer*, const record_buffer* vendor);
const char* employee_in_use(const record_buffer*, const record_buffer* employee);
const char* item_in_use(const record_buffer* item, const record_buffer*);
const char* mark_in_use(const record_buffer* mark, const record_buffer*);
const char* account_in_use(const record_buffer* account, const record_buffer*);
const char* form_in_use(const record_buffer* form, const record_buffer*);
