// By which method a company values its stock. An item may have a rule of its own.
//
// The rule: whatever was filed before another one was chosen goes on by the former, also when it is corrected
// or voided later. So the company and its items keep until when each has held.
#pragma once
#include "fixed_amount.h"
#include "mem_block.h"

namespace get {

// For the document that moves goods now (taken_goods.h): stock_rule.
std::uint32_t costing_rule(const record_buffer* system_defaults);
std::uint32_t rules_of(const record_buffer* item);  // its flags, with the costing rule that it had then

bool choose_costing(int database, int method);  // as System Defaults number them; false: it can't be written
void keep_former_rule(const record_buffer* stored, record_buffer* item);  // before its card is filed
}
