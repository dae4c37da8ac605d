// The order of index keys, prepared once for an index, so that a search compares without looking at its
// segments again.
//
// Neighbouring segments whose bytes sort as they lie (texts, one-byte kinds) are one stretch, compared eight
// bytes at a time. Integers lie in a key in machine order and compare by value.
#pragma once
#include <bit>
#include <cstdint>
#include <cstring>

static_assert(std::endian::native == std::endian::little);

struct key_order {
  enum kind : std::uint8_t { end, bytes, word, signed_long, signed_64, float32, float64 };
  struct stretch {
    kind what;
    std::uint8_t length;
  };
  stretch stretches[21];  // ends at `end`

  // 0 equal, 1 when `a` sorts before `b`, -1 when it sorts after. Reads the key only, not the address behind.
  int compare(const std::uint8_t* a, const std::uint8_t* b) const {
    for (const stretch* s = stretches;; s++) {
      int order = 0;
      switch (s->what) {
        case end: return 0;
        case bytes: order = compare_bytes(a, b, s->length); break;
        case word: order = compare_as<std::uint16_t>(a, b); break;
        case signed_long: order = compare_as<std::int32_t>(a, b); break;
        case signed_64: order = compare_as<std::int64_t>(a, b); break;
        case float32: order = compare_as<float>(a, b); break;
        case float64: order = compare_as<double>(a, b); break;
      }
      if (order) return order;
      a += s->length;
      b += s->length;
    }
  }

 private:
  template <class T>
  static T read(const std::uint8_t* at) {
    T value;
    std::memcpy(&value, at, sizeof value);
    return value;
  }
  template <class T>
  static int compare_as(const std::uint8_t* a, const std::uint8_t* b) {
    const T x = read<T>(a), y = read<T>(b);
    if (x < y) return 1;
    if (y < x) return -1;
    return (y != y) - (x != x);  // what isn't a number sorts behind all numbers
  }
  static int compare_eight(std::uint64_t x, std::uint64_t y) {
    return __builtin_bswap64(x) < __builtin_bswap64(y) ? 1 : -1;
  }
  static int compare_bytes(const std::uint8_t* a, const std::uint8_t* b, int n) {
    if (n < 8) {
      for (int i = 0; i < n; i++)
        if (a[i] != b[i]) return a[i] < b[i] ? 1 : -1;
      return 0;
    }
    for (int i = 0; i <= n - 8; i += 8) {
      const auto x = read<std::uint64_t>(a + i), y = read<std::uint64_t>(b + i);
      if (x != y) return compare_eight(x, y);
    }
    // The last eight bytes once more: what they share with the loop is equal.
    const auto x = read<std::uint64_t>(a + n - 8), y = read<std::uint64_t>(b + n - 8);
    return x == y ? 0 : compare_eight(x, y);
  }
};
