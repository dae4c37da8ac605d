// Barcodes: a text becomes characters of a barcode font, which then are drawn like any others.
//
//   {{bc=CODE128}}4711-A{{f=}}       in a marked-up text (markup.h)
//
// What a code can't hold gives no characters at all.
#pragma once
#include "keyin_block.h"

// Reads from the company's settings which fonts the task draws barcodes with.
void set_barcode_fonts();
const barcode_font& barcode_font_for(barcode_kind);  // of the current company

// Kinds: 1 Code 39, 4 UPC and EAN (options 0x80 UPC-A, 0x40 UPC-E, 0x20 EAN-8, 0x10 EAN-13), 7 Code 128,
// 8 PDF417 (the option is the height of its rows in modules). `out` takes 8,000 bytes.
void barcode_encode(const char* data, char* out, int kind, int options);

// PDF417 alone: a line for each row. Columns and level of error correction, -1: as fits. 0 done, 10 with less
// error correction than asked for, 2 nothing written, since the text is too long.
int pdf417_encode(const char* data, char* out, int columns, int level, int row_height);

// Divides a number of any length, written in digits. `number` is the divisor, then the remainder.
void digits_divide(const char* digits, char* quotient, int* number);

// The bars of a PDF417 codeword, 0 to 928, as three letters; rows take the clusters 0 to 2 in turn.
const char* pdf417_letters(int cluster, int codeword);
