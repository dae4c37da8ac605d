#include "platform/qt/keys.h"
#include "platform/code_page.h"

namespace {

struct named_key {
  int key;
  std::uint16_t plain;
  std::uint16_t modified;  // place in the groups with Shift, Ctrl and Alt; none: it has no such codes
};
constexpr std::uint16_t none = 0xFFFF;

const named_key named_keys[] = {
    {Qt::Key_Left, key::left, 0},       {Qt::Key_Right, key::right, 1},
    {Qt::Key_Up, key::up, 2},           {Qt::Key_Down, key::down, 3},
    {Qt::Key_Home, key::home, 5},       {Qt::Key_End, key::end, 6},
    {Qt::Key_PageUp, key::page_up, 7},  {Qt::Key_PageDown, key::page_down, 8},
    {Qt::Key_Insert, key::insert, 9},   {Qt::Key_Delete, key::del, 10},
    {Qt::Key_Tab, key::tab, none},      {Qt::Key_Backtab, key::tab, none},
    {Qt::Key_Return, key::enter, none}, {Qt::Key_Enter, key::enter, none},
    {Qt::Key_Escape, key::esc, none},   {Qt::Key_Backspace, key::backspace, none},
    {Qt::Key_Clear, key::centre, none},
};

// The first of three groups of codes, by the strongest modifier.
std::uint16_t group_of(std::uint16_t shift, std::uint16_t with_shift, std::uint16_t with_ctrl,
                       std::uint16_t with_alt) {
  if (shift & shift_state::shift) return with_shift;
  return shift & shift_state::ctrl ? with_ctrl : with_alt;
}

// With Ctrl: letters are control characters, digits and signs go to the calculator. The sign counts, not the
// place where a keyboard has it: Shift, which some need for it, is taken off.
user_input with_ctrl(int k, std::uint16_t shift, bool numeric_pad) {
  if (k >= Qt::Key_A && k <= Qt::Key_Z) return {static_cast<std::uint16_t>(k - Qt::Key_A + 1), shift};
  const auto plain = static_cast<std::uint16_t>(shift & ~shift_state::shift);
  const auto calculated = [&](std::uint16_t code) { return user_input{code, plain, 0, 0, numeric_pad}; };
  if (k >= Qt::Key_0 && k <= Qt::Key_9)
    return calculated(static_cast<std::uint16_t>(numeric_pad ? pad_key::digit_0 + k - Qt::Key_0 : k));
  switch (k) {
    case Qt::Key_Asterisk: return calculated(pad_key::times);
    case Qt::Key_Plus: return calculated(pad_key::plus);
    case Qt::Key_Minus: return calculated(pad_key::minus);
    case Qt::Key_Comma:
    case Qt::Key_Period: return calculated(pad_key::point);
    case Qt::Key_Slash: return calculated(pad_key::divided);
    case Qt::Key_Equal: return calculated(pad_key::equals);
    default: return {};
  }
}

}

std::uint16_t shift_word(Qt::KeyboardModifiers held) {
  return static_cast<std::uint16_t>((held & Qt::ControlModifier ? shift_state::ctrl : 0) |
                                    (held & Qt::ShiftModifier ? shift_state::shift : 0) |
                                    (held & Qt::AltModifier ? shift_state::alt : 0));
}

std::vector<user_input> inputs_of(const QKeyEvent& e) {
  const auto shift = shift_word(e.modifiers());
  const bool numeric_pad = e.modifiers() & Qt::KeypadModifier;
  const int k = e.key();
  if (k >= Qt::Key_F1 && k <= Qt::Key_F16) {
    const int first = shift ? group_of(shift, key::shift_f1, key::ctrl_f1, key::alt_f1) : +key::f1;
    return {{static_cast<std::uint16_t>(first + k - Qt::Key_F1), shift}};
  }
  for (const named_key& n : named_keys) {
    if (n.key != k) continue;
    if (!shift || n.modified == none) return {{n.plain, shift, 0, 0, numeric_pad}};
    const auto first = group_of(shift, key::shift_left, key::ctrl_left, key::alt_left);
    return {{static_cast<std::uint16_t>(first + n.modified), shift, 0, 0, numeric_pad}};
  }
  constexpr quint32 x11_break = 0xFF6B;  // what the Pause key is with Ctrl
  if (k == Qt::Key_Cancel || (k == Qt::Key_Pause && shift & shift_state::ctrl) ||
      e.nativeVirtualKey() == x11_break)
    return {{key::null_ctrl, shift}};

  // Alt Gr counts as Ctrl and Alt on some keyboards: what it types is a character.
  if (shift & shift_state::ctrl && !(shift & shift_state::alt)) {
    const user_input made = with_ctrl(k, shift, numeric_pad);
    if (made.code) return {made};
    return {};
  }
  auto typed = inputs_of(e.text(), shift);
  for (auto& t : typed) t.numeric_pad = numeric_pad;
  return typed;
}

std::vector<user_input> inputs_of(const QString& typed, std::uint16_t shift) {
  std::vector<user_input> made;
  for (const char32_t c : typed.normalized(QString::NormalizationForm_C).toUcs4()) {
    const std::uint16_t code = byte_of(c);
    if (c < ' ' || (c >= 0x7F && c < 0xA0)) continue;
    if (code == '?' && c != '?') {  // no text can hold it
      ring_bell();
      continue;
    }
    made.push_back({code, shift});
  }
  return made;
}
