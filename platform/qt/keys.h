// From the keys of a keyboard to the codes of key_codes.h.
#pragma once
#include <QKeyEvent>
#include "platform/windows.h"

std::uint16_t shift_word(Qt::KeyboardModifiers);

// The inputs that one key press makes: mostly one, none for a key or character that the system doesn't know.
std::vector<user_input> inputs_of(const QKeyEvent&);
std::vector<user_input> inputs_of(const QString& typed, std::uint16_t shift);
