// Counting NULs and separators through a record's texts, 16 to 64 bytes at a step. Inside this library only.
#pragma once
#ifdef __SSE2__
#include <emmintrin.h>
#endif

constexpr std::uint8_t separator = 0xFF;

// One bit for each of 16 bytes that equals `byte`.
inline unsigned equal_bits(const std::uint8_t* p, std::uint8_t byte) {
#ifdef __SSE2__
  const __m128i bytes = _mm_loadu_si128(reinterpret_cast<const __m128i*>(p));
  return _mm_movemask_epi8(_mm_cmpeq_epi8(bytes, _mm_set1_epi8(static_cast<char>(byte))));
#else
  unsigned bits = 0;
  for (int n = 0; n < 16; ++n) bits |= unsigned{p[n] == byte} << n;
  return bits;
#endif
}

// How many of 64 bytes equal `byte`; -1 when it isn't NUL and one of them is.
template <std::uint8_t byte>
int count_64(const std::uint8_t* p) {
#ifdef __SSE2__
  const __m128i wanted = _mm_set1_epi8(static_cast<char>(byte)), zero = _mm_setzero_si128();
  __m128i b[4], found = zero;
#pragma GCC unroll 4
  for (int n = 0; n < 4; ++n) {
    b[n] = _mm_loadu_si128(reinterpret_cast<const __m128i*>(p) + n);
    found = _mm_sub_epi8(found, _mm_cmpeq_epi8(b[n], wanted));
  }
  if constexpr (byte != 0) {
    const __m128i least = _mm_min_epu8(_mm_min_epu8(b[0], b[1]), _mm_min_epu8(b[2], b[3]));
    if (_mm_movemask_epi8(_mm_cmpeq_epi8(least, zero))) return -1;
  }
  const __m128i sums = _mm_sad_epu8(found, zero);
  return _mm_cvtsi128_si32(_mm_add_epi32(sums, _mm_unpackhi_epi64(sums, sums)));
#else
  int found = 0, nuls = 0;
  for (int n = 0; n < 64; ++n) {
    found += p[n] == byte;
    nuls += p[n] == 0;
  }
  return byte != 0 && nuls ? -1 : found;
#endif
}

struct scan_end {
  const std::uint8_t* at;  // behind the last byte counted; else the stop, or the end of the texts
  int missing;             // how many were not found
};

// Passes over `count` bytes that equal `byte`, but not over a NUL. `end` must lie 16 bytes or more behind the
// start of the record, which its head sees to.
template <std::uint8_t byte>
scan_end pass_over(const std::uint8_t* p, const std::uint8_t* end, int count) {
  while (count > 0 && p < end) {
    const std::ptrdiff_t left = end - p;
    const std::uint8_t* const from = left < 16 ? end - 16 : p;
    unsigned found = equal_bits(from, byte) >> (p - from);
    unsigned stop = 0;
    if constexpr (byte != 0) {
      stop = equal_bits(from, 0) >> (p - from);
      if (stop) found &= (stop & -stop) - 1;
    }
    for (; found; found &= found - 1)
      if (--count == 0) return {p + __builtin_ctz(found) + 1, 0};
    if (stop) return {p + __builtin_ctz(stop), count};
    p = from + 16;
    while (end - p >= 64) {
      const int here = count_64<byte>(p);
      if (here < 0 || here >= count) break;
      if (byte == 0 && here == 0) {  // a long column
        const void* const nul = std::memchr(p + 64, 0, end - p - 64);
        p = nul ? static_cast<const std::uint8_t*>(nul) : end;
        break;
      }
      count -= here;
      p += 64;
    }
  }
  return {p, count};
}
