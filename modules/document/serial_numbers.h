// A serial number is one piece: what comes in, goes out or comes back under it has to be that.
#pragma once
#include "fixed_amount.h"
#include "mem_block.h"

// It was here, and was sold or written off. One that has never been may be sold before it comes.
bool has_gone(const record_buffer* serial);

// Why a document can't bring so many of it, or take them when below 0; null: it can. `before`: what its
// stored version has moved.
const char* why_serial_stays(const record_buffer* serial, amount moved, amount before);
