// Feeds any bytes as a record image to every function that reads or changes fields. slotio_test runs it with
// random images; tests/fuzz/run slotio searches on with libFuzzer.
//
// Built with: support/slotio/*.cpp record/image.cpp support/corekit/blocks.cpp support/corekit/trace.cpp
// Built with: support/rootrec/*.cpp platform/locks.cpp platform/threads.cpp
#include "slotio/slotio.h"
#include "corekit/corekit.h"
#include "pws.h"
#include "record/record.h"

// The first bytes say what is done, 8 at a time, the others are the image.
static int fuzz_slotio(const std::uint8_t* input, std::size_t size) {
  constexpr std::size_t call_size = 8;
  if (size < 2) return 0;
  const std::size_t calls = std::min<std::size_t>(input[0] % 32, (size - 2) / call_size);
  const bool with_places = input[1] & 1, repaired = input[1] & 2;
  const std::uint8_t* call = input + 2;
  const std::uint8_t* const image = call + calls * call_size;
  const std::size_t length = input + size - image;
  if (length < sizeof(record_head) + 1) return 0;

  // No spare byte behind the image, so that a step too far is noticed.
  const std::size_t before = with_places ? sizeof(field_place) * field_places : 0;
  record_buffer* const r = mem_alloc(static_cast<std::int32_t>(before + length));
  r->cache = with_places ? r->data : nullptr;
  r->record = r->data + before;
  std::memcpy(r->record, image, length);
  if (repaired) {
    record_head* const head = head_of(r);
    head->length = static_cast<std::int32_t>(length);
    r->record[length - 1] = 0;
    head->texts = static_cast<std::int32_t>(24 + static_cast<std::uint32_t>(head->texts) % (length - 23));
    if (input[1] & 4) head->values = 24;
  }
  record_buffer* const other = mem_alloc(200);
  other->record = other->data;
  *head_of(other) = {25, 0, 0, 1, 0, 24};

  std::size_t used = 0;
  char bytes[256];
  for (std::size_t n = 0; n < calls; ++n, call += call_size) {
    std::int16_t field, occ;
    std::memcpy(&field, call + 1, 2);
    std::memcpy(&occ, call + 3, 2);
    if (call[7] & 1) field %= 40;
    if (call[7] & 2) occ %= 20;
    const std::uint64_t value = call[5];
    std::snprintf(bytes, sizeof bytes, "%*s\xFF%d", call[5] % 100, "", call[6]);
    // A text of its own, or one from the record itself
    const char* const text = call[7] & 4 ? occ_text(r, call[5], call[6]) : bytes;
    const int width = call[5] % 256;
    bool past_end;
    switch (call[0] % 20) {
      case 0: used += std::strlen(occ_text(r, std::abs(field), occ)); break;
      case 1: std::memcpy(bytes, occ_text(r, -std::abs(field), width), width); break;
      case 2: used += occ_count(r, field); break;
      case 3: occ_delete(r, field, occ); break;
      case 4: occ_insert(r, field, occ, text); break;
      case 5: occ_insert_after(r, field, occ, text); break;
      case 6: occ_put_text(r, std::abs(field), occ, text); break;
      case 7: occ_put_text(r, -std::abs(field), width, bytes); break;
      case 8: occ_put_text2(r, field, occ, text); break;
      case 9:
        for (const char* p = occ_text(r, std::abs(field), occ); p; p = list_next(p)) ++used;
        break;
      case 10: used += occ_value_at(r, field, occ, &past_end); break;
      case 11: occ_put_value(r, field, occ, value); break;
      case 12: occ_insert_value(r, field, occ, value); break;
      case 13: occ_insert_value_after(r, field, occ, value); break;
      case 14: occ_delete_value(r, field, occ); break;
      case 15: used += occ_count_values(r, field) + occ_locate_value(r, field, value); break;
      case 16: used += fixed_int(r, field, call[6] % 10); break;
      case 17: put_fixed_int(r, field, call[6] % 10, value); break;
      case 18:
        rccpy(r, other);
        used += rccmp(r, other);
        break;
      case 19: used += call[7] == 99 ? rcclr(r) : rcsize(r); break;
    }
  }
  mem_free(other);
  mem_free(r);
  return used == SIZE_MAX;
}

#ifdef FUZZER
PWS* find_pws() {
  static PWS* const task = new PWS;
  return task;
}
int show_alert(std::uint32_t, const char*) { return 0; }
int TestLock(int, mlDMA, int, char*, int, record_buffer**) { return 0; }
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* input, std::size_t size) {
  fuzz_slotio(input, size);
  return 0;
}
#endif
