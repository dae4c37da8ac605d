// Serial numbers, lots and locations of what is received: one line of the invoice for each.
#pragma once
#include "vb.h"

// The index knows only the first 20 characters of a number.
bool is_numbered(const record_buffer* mark, const std::string& number);

// A serial number is one piece: neither a copied invoice, nor a typed number or quantity brings it again.
bool serials_are_single(const vb_block&);
bool serials_may_return(const vb_block&);  // those of an invoice that is un-voided

int vb_serial();
// Gives the last of the lines that the one has become.
int enter_marks(vb_block&, int line);

// Exports of the screen "vb serial"
int serial_ini();
int serial_bar_code();
int se_lt_lc();
int vb_serial_file();
int vb_serial_quit();
