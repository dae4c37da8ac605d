// Calculating in a field. What stands in it is the first number, each sign takes the next one along.
#include <cmath>
#include <optional>
#include "field.h"
#include "key_codes.h"
#include "key_source.h"
#include "platform/windows.h"
#include "prompt_entry.h"
#include "textops/textops.h"

namespace {

// Signs and digits of the numeric pad come under codes of their own.
int plain_sign(int code) {
  if (code >= pad_key::digit_0 && code < pad_key::digit_0 + 10) return '0' + code - pad_key::digit_0;
  switch (code) {
    case pad_key::times: return '*';
    case pad_key::plus: return '+';
    case pad_key::minus: return '-';
    case pad_key::point: return '.';
    case pad_key::divided: return '/';
    case pad_key::equals:
    case key::enter: return '=';
    default: return code;
  }
}

struct calculated_field {
  inp_vals& in;
  field_picture picture;
  bool number, date;
  int decimals;

  explicit calculated_field(inp_vals& context) : in(context) {
    read_picture(in, &picture);
    date = in.field_flags & field_flag::date;
    number = !date && is_number(in, picture);
    decimals = number ? decimals_of(in, picture) : 0;
  }

  // The one that the field would hold if it were left now; 0: there is no such day.
  std::uint16_t typed_day() const {
    const PWS* const task = current_pws();
    const prompt_entry* const entry = task->entry(task->curprompt);
    char text[longest_text + 2];
    text_copy_max(text, in.text, longest_text);
    bool has_year = true;
    if (contradicts_strokes(task, text) ||
        !complete_date(text, picture.capacity, task->date_reference, &has_year))
      return 0;
    if (!has_year && entry && !is_day_alone(task, in.text))
      move_to_nearest_year(text, in.text, task->date_reference, entry->flags2);
    return date_text_to_day(text);
  }

  // A date counts as its day until something is added to it. Nothing: the field holds no number, or no day.
  std::optional<double> value(bool as_day) const {
    if (date && as_day) {
      const std::uint16_t day = typed_day();
      return day ? std::optional<double>(day) : std::nullopt;
    }
    if (!parts_thousands(*current_pws()->keyin_block)) return {};
    char* rest;
    const double typed = std::strtod(in.text, &rest);
    if (in.text[std::strspn(in.text, "0123456789.- ")] || rest[std::strspn(rest, " ")]) return {};
    return typed / std::pow(10.0, decimals);
  }

  // Empty: it has no room in the field, and cut off it would be another number.
  std::string text_of(double v) const {
    constexpr double exact = 1e15;  // digits beyond are made up
    const double units = v * std::pow(10.0, decimals);
    if (!(std::abs(units) < exact) || (date && (v < 1 || v > UINT16_MAX))) return "";
    char text[40];
    if (date) {
      const auto day = static_cast<std::uint16_t>(std::round(v));
      if (picture.capacity < 8)
        date_day_to_mmddyy(day, text);
      else
        date_day_to_mmddyyyy(day, text);
      return date_text_to_day(text) == day ? text : "";
    }
    if (number) {
      constexpr double hair = 1e-6;  // half a cent goes up, though as a binary number it may lie just below
      std::snprintf(text, sizeof text, "%.0f", std::round(units + std::copysign(hair, units)));
    } else {
      std::snprintf(text, sizeof text, "%.6f", v);
      num_text_trim_zeros(text);
    }
    const std::string shown = text + (text[0] == '-' && !text[1 + std::strspn(text + 1, "0.")]);
    return can_hold(in, picture, shown) ? shown : "";
  }
};

void begin(PWS* task, const inp_vals& in) {
  keyin_block& block = *task->keyin_block;
  block.calculating = true;
  block.calculator_sign = 0;
  text_copy_max(block.before_calculation, in.text, sizeof block.before_calculation - 1);
}

// The next digit begins a new number.
void show_result(PWS* task, inp_vals& in, const std::string& text) {
  std::memcpy(in.text, text.c_str(), text.size() + 1);
  in.caret = static_cast<std::uint16_t>(text.size() + 1);
  task->dragprompt = task->curprompt;
  task->sel_start = 1;
  task->sel_end = in.caret;
  task->sel_first_line = task->sel_last_line = static_cast<std::uint16_t>(std::max<int>(task->curline, 1));
  task->raise(flag::changed);
}

double combined(double a, char sign, double b) {
  switch (sign) {
    case '+': return a + b;
    case '-': return a - b;
    case '*': return a * b;
    case '/': return a / b;
    default: return b;
  }
}

int take_sign(PWS* task, inp_vals& in, char sign) {
  keyin_block& block = *task->keyin_block;
  // There is nothing to work out.
  if (sign == '=' && !block.calculator_sign) {
    end_calculation(task);
    return key::none;
  }
  const calculated_field field(in);
  const std::optional<double> typed = field.value(!block.calculator_sign);
  const double result = typed ? combined(task->calc_value, block.calculator_sign, *typed) : NAN;
  const std::string text = field.text_of(result);
  if (text.empty()) {
    ring_bell();
    return key::none;
  }
  task->calc_value = result;
  block.calculator_sign = sign;
  show_result(task, in, text);
  if (sign == '=') end_calculation(task);
  return key::redisplay;
}

}

void end_calculation(PWS* task) {
  task->keyin_block->calculating = false;
  task->keyin_block->calculator_sign = 0;
}

int calculate(PWS* task, inp_vals& in, int code) {
  const bool last = task->calculator_key.exchange(false);
  const bool held = last || task->last_key_shift & shift_state::ctrl;
  const bool locked = in.field_flags & (field_flag::no_changes | field_flag::display_only);
  if (!held || !in.text || locked) return code;
  constexpr int ctrl_c = 'C' - '@';
  if (code == ctrl_c && task->keyin_block->calculating) {
    text_copy_max(in.text, task->keyin_block->before_calculation, 1000);
    in.caret = static_cast<std::uint16_t>(std::strlen(in.text) + 1);
    drop_selection(task);
    end_calculation(task);
    return code;
  }
  const int sign = plain_sign(code);
  if (sign < ' ' || sign > 0xFF || !std::strchr("0123456789.+-*/=", sign)) return code;
  if (!task->keyin_block->calculating) begin(task, in);
  task->last_key_shift = 0;
  if (!std::strchr("+-*/=", sign)) return sign;
  const int left = take_sign(task, in, static_cast<char>(sign));
  if (last) end_calculation(task);
  return left;
}
