// What the master records of a seed company refuse, and what follows from their fields (master_kind in masters.h).
#pragma once
#include "masters.h"

card_result settle_seed_customer(int db, const record_buffer* stored, record_buffer* name, record_buffer* part);
card_result settle_variety(int db, const record_buffer* stored, record_buffer* variety, record_buffer*);
card_result settle_lot_card(int db, const record_buffer* stored, record_buffer* lot, record_buffer*);
card_result settle_contract(int db, const record_buffer* stored, record_buffer* contract, record_buffer*);

const char* variety_in_use(const record_buffer* variety, const record_buffer*);
const char* lot_in_use(const record_buffer* lot, const record_buffer*);
const char* contract_in_use(const record_buffer* contract, const record_buffer*);

bool follow_variety(int db, const record_buffer* stored, mlDMA address);  // its master lists a substitute
bool follow_lot(int db, const record_buffer* stored, mlDMA address);      // its variety has its stock, and lists it
