// A serial number is one piece: what comes in, goes out or comes back under it has to be that.
#pragma once
#include <map>

#include "fixed_amount.h"
#include "mem_block.h"

// It was here, and was sold or written off. One that has never been may be sold before it comes.
bool has_gone(const record_buffer* serial);

// Why a document can't bring so many of it, or take them when below 0; null: it can. `before`: what its
// stored version has moved.
const char* why_serial_stays(const record_buffer* serial, amount moved, amount before);

using serial_moves = std::map<mlDMA, amount>;  // how many of each a document brings; below 0: takes

// A voided document is to move them again as it did. False, after a message: another one has meanwhile.
bool serials_may_move_again(const serial_moves& stored);
