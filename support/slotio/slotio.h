// Fields of a record, by field number and occurrence: a column of texts and a column of 64-bit values each.
#pragma once
#include "mem_block.h"

const char* occ_text(record_handle r, int field, int occ);
int occ_count(record_handle r, int field);
void occ_delete(record_handle r, int field, int occ);
void occ_insert(record_handle r, int field, int occ, const char* text);
void occ_insert_after(record_handle r, int field, int occ, const char* text);
void occ_put_text(record_handle r, int field, int occ, const char* text);
void occ_put_text2(record_handle r, int field, int occ, const char* text);
const char* list_next(const char* item);
std::uint64_t occ_value(record_handle r, int field, int occ);
void occ_put_value(record_handle r, int field, int occ, std::uint64_t value);
std::uint64_t field_value(const record_buffer* r, int field, int occ, bool* past_end);
void occ_delete_value(record_handle r, int field, int occ);
void occ_insert_value(record_handle r, int field, int occ, std::uint64_t value);
void occ_insert_value_after(record_handle r, int field, int occ, std::uint64_t value);
int occ_count_values(record_handle r, int field);
record_buffer* record_of_handle(record_handle r, int unused);
std::uint64_t occ_value_at(record_handle r, int field, int occ, bool* past_end);
const char* occ_text_at(record_handle r, int field, int occ, bool* past_end);
int occ_locate_value(record_handle r, int field, std::uint64_t value);
std::int64_t fixed_int(record_handle r, int field, int width);
void put_fixed_int(record_handle r, int field, int width, std::int64_t v);
