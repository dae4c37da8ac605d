// Calculating in a field. What stands in it is the first number, each sign takes the next one along.
#include <cmath>
#include "corekit/corekit.h"
#include "field.h"
#include "key_codes.h"
#include "key_source.h"
#include "platform/windows.h"
#include "screen/screen.h"
#include "slotio/slotio.h"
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

  bool holds_number() const { return !in.text[std::strspn(in.text, "0123456789.- ")]; }

  // A date counts as its day until something is added to it.
  double value(bool as_day) const {
    if (date && as_day) return date_text_to_day(in.text);
    return std::strtod(in.text, nullptr) / std::pow(10.0, decimals);
  }

  std::string text_of(double v) const {
    char text[40];
    if (date) {
      const auto day = static_cast<std::uint16_t>(std::clamp(std::round(v), 0.0, 65535.0));
      return picture.capacity < 8 ? date_day_to_mmddyy(day, text) : date_day_to_mmddyyyy(day, text);
    }
    if (number) {
      const double units = v * std::pow(10.0, decimals);
      constexpr double hair = 1e-6;  // half a cent goes up, though as a binary number it may lie just below
      std::snprintf(text, sizeof text, "%.0f", std::round(units + std::copysign(hair, units)));
    } else {
      std::snprintf(text, sizeof text, "%.6f", v);
      num_text_trim_zeros(text);
    }
    return text[0] == '-' && std::strspn(text + 1, "0.") == std::strlen(text + 1) ? text + 1 : text;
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
    case '/': return b ? a / b : 0;
    default: return b;
  }
}

int take_sign(PWS* task, inp_vals& in, char sign) {
  keyin_block& block = *task->keyin_block;
  const calculated_field field(in);
  const double typed = field.value(!block.calculator_sign);
  if (!field.holds_number() || (block.calculator_sign == '/' && typed == 0)) {
    ring_bell();
    return key::none;
  }
  const double result = combined(task->calc_value, block.calculator_sign, typed);
  const std::string text = field.text_of(result);
  if (!std::isfinite(result) || static_cast<int>(text.size()) > field.picture.capacity) {
    ring_bell();  // a number that is cut off would be another one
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
  const bool held = task->last_key_shift & shift_state::ctrl;
  const bool locked = in.field_flags & (field_flag::no_changes | field_flag::display_only);
  if (!held || !in.text || locked) {
    const bool types = (code > ' ' && code < 0x100) || code == key::backspace || code == key::del ||
                       (code >= key::left && code <= key::right);
    if (!types) end_calculation(task);
    return code;
  }
  constexpr int ctrl_c = 'C' - '@';
  if (code == ctrl_c && task->keyin_block->calculating) {
    text_copy_max(in.text, task->keyin_block->before_calculation, 1000);
    in.caret = static_cast<std::uint16_t>(std::strlen(in.text) + 1);
    drop_selection(task);
    end_calculation(task);
    return key::redisplay;
  }
  const int sign = plain_sign(code);
  if (sign < ' ' || sign > 0xFF || !std::strchr("0123456789.+-*/=", sign)) return code;
  if (!task->keyin_block->calculating) begin(task, in);
  task->last_key_shift = 0;
  return std::strchr("+-*/=", sign) ? take_sign(task, in, static_cast<char>(sign)) : sign;
}
