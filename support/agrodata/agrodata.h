// The firm's own agronomy data: plants and pests, chemicals with the rules of their labels, and the fields of
// its growers. It comes from files that the firm provides (README.md); no product, rule or limit is built in.
//
// The three look-ups are bound to a field as those of get.h are, and take the same flags: what was typed is
// an ID, or the beginning of an ID or name, and '*' lists them. The record's ID becomes the field's text.
// They give its address; 0 when there is none, with lookup_bit::nothing_chosen unless the field is empty. For
// a task with flag::quiet no list opens.
#pragma once
#include "get/get.h"

namespace agro_look_up {
constexpr std::uint32_t open_fields = 0x200000;  // in the list; one that is typed is found all the same
}
mlDMA pick_crop(std::uint32_t flags);
mlDMA pick_pest(std::uint32_t flags);
// The list has what may still be used on the plant, 0: on any. One that is typed is found whatever its rules
// say, so the caller tests them.
mlDMA pick_label(std::uint32_t flags, mlDMA plant);

mlDMA default_pest();  // of labels that name none: the setting DEFAULTPEST

// Reads the firm's files from a folder, whose name ends with '/'. Gives the number of records written, after
// telling which lines were left out and why.
int import_agrodata(int database, const std::string& folder);
