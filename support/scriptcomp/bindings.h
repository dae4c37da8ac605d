// Functions that libraries and modules offer to programs.
//
//   static const bool bound = zex_bind("to_uom_zex", &to_uom_zex);
//
// They take whole numbers, doubles and texts (const char*, const std::string&). What a function changes is a
// variable of the program: char* with room for zex_text_room bytes, std::string&, or a pointer to a number.
// Programs are written by users: a function must bear any value.
#pragma once
#include <tuple>
#include <type_traits>

// Types as programs declare them, with the codes by which the designer knows them.
enum class zex_type : std::uint8_t {
  none = 0,
  byte = 2,
  word,
  day,  // "unsigned"
  lword,
  doubleint,
  float32,
  float64,
  text,
  buffer,
  link
};

// Each is read as the others: a text as the number that it begins with, a number as its decimal text.
struct zex_value {
  enum kinds : std::uint8_t { is_whole, is_real, is_text } kind = is_whole;
  union {
    std::int64_t whole = 0;
    double real;
  };
  std::string text;

  zex_value() = default;
  template <class T>
  requires std::is_integral_v<T> zex_value(T number) : whole(static_cast<std::int64_t>(number)) {}
  zex_value(double number) : kind(is_real), real(number) {}
  zex_value(std::string t) : kind(is_text), text(std::move(t)) {}
  zex_value(const char* t) : kind(is_text), text(t ? t : "") {}

  zex_value as_number() const;
  std::int64_t as_whole() const;
  double as_real() const;
  std::string as_text() const;
};

constexpr int zex_text_room = 4096;

// Texts of data are no markup, whatever they hold: a program reads their braces as letters
// (platform/braces.h). Functions get and give them as they were typed, but for those that work on lines of a
// report.
enum class zex_texts { data, report_lines };

struct zex_function {
  zex_type result;
  int count;              // of arguments
  std::uint32_t changes;  // bit n: argument n, from 0
  std::function<zex_value(zex_value* arguments)> call;
  zex_texts texts = zex_texts::data;
};
bool zex_bind_function(const char* name, zex_function);  // for programs compiled from now on; true

// How the arguments travel ---------------------------------------------------------------------------------

template <class T>
struct zex_argument {
  static constexpr bool changes = false;
  zex_value& given;
  T get() const {
    if constexpr (std::is_floating_point_v<T>)
      return static_cast<T>(given.as_real());
    else if constexpr (std::is_integral_v<T>)
      return static_cast<T>(given.as_whole());
    else if constexpr (std::is_same_v<T, const char*>)
      return (given = given.as_text()).text.c_str();
    else
      return (given = given.as_text()).text;
  }
};

template <>
struct zex_argument<std::string&> {
  static constexpr bool changes = true;
  zex_value& given;
  std::string& get() const { return (given = given.as_text()).text; }
};

template <>
struct zex_argument<char*> {
  static constexpr bool changes = true;
  zex_value& given;
  char room[zex_text_room];
  char* get() {
    room[given.as_text().copy(room, zex_text_room - 1)] = 0;
    return room;
  }
  ~zex_argument() { given = room; }
};

template <class T>
requires(std::is_arithmetic_v<T> && !std::is_const_v<T>) struct zex_argument<T*> {
  static constexpr bool changes = true;
  zex_value& given;
  T number;
  T* get() { return &(number = zex_argument<T>{given}.get()); }
  ~zex_argument() { given = number; }
};

template <class Result, class... Arguments>
bool zex_bind(const char* name, Result (*function)(Arguments...), zex_texts texts = zex_texts::data) {
  constexpr zex_type result = std::is_void_v<Result>                  ? zex_type::none
                              : std::is_floating_point_v<Result>      ? zex_type::float64
                              : std::is_same_v<Result, std::uint16_t> ? zex_type::day
                              : std::is_same_v<Result, std::int64_t>  ? zex_type::doubleint
                              : std::is_same_v<Result, std::uint64_t> ? zex_type::doubleint
                              : std::is_integral_v<Result>            ? zex_type::lword
                                                                      : zex_type::text;
  return [&]<std::size_t... n>(std::index_sequence<n...>) {
    const auto call = [function]([[maybe_unused]] zex_value* given) -> zex_value {
      if constexpr (std::is_void_v<Result>) {
        function(zex_argument<Arguments>{given[n]}.get()...);
        return zex_value();
      } else {
        return function(zex_argument<Arguments>{given[n]}.get()...);
      }
    };
    const std::uint32_t changes = (0u | ... | (zex_argument<Arguments>::changes << n));
    return zex_bind_function(name, {result, sizeof...(Arguments), changes, call, texts});
  }
  (std::index_sequence_for<Arguments...>());
}
