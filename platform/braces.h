// In a report `{` and `}` begin and end commands. Those that are text are bytes without a character of their
// own, which are shown as braces.
#pragma once

constexpr char text_brace = '\x8D', text_brace_end = '\x8F';
constexpr char as_letter(char c) { return c == '{' ? text_brace : c == '}' ? text_brace_end : c; }
constexpr char shown_as(char c) { return c == text_brace ? '{' : c == text_brace_end ? '}' : c; }
