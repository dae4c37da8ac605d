// Between the parts of the key source: keys that wait, keys that programs type, the mouse, and the
// calculator.
#pragma once
#include "key_queue.h"

struct inp_vals;

// Keys that programs type (scripts.cpp). They come before those of the user. Whoever has a field passes
// `replaces`: it tells that a text begins, which takes the place of the field's. An empty one has key::none.
namespace script {
constexpr std::uint8_t typing = 10;  // PWS::script_mode: from this on the user's keys wait
constexpr std::uint8_t fed = 254;    // it doesn't end when all keys are taken: the key script has more
}
inline bool is_scripted(const PWS* task) { return task->script_mode >= script::typing; }
bool has_scripted_key(PWS*);
bool take_scripted_key(PWS*, std::uint16_t* code, bool* replaces = nullptr);
void end_script(PWS*);  // whoever waits for its end goes on

// What the mouse does in a field of its own, as a question has one: buttons stand for keys. Gives the key
// that the field gets, key::none when there's nothing for it. (mouse_keys.cpp)
int key_of_mouse(PWS*, inp_vals&, int code);

// Calculating in a field, with Ctrl held down: 12.50 Ctrl+* 3 Ctrl+= gives 37.50. Ctrl+C puts the text back
// as it was; it ends with the edit of its field. Gives the key that goes on to the field, key::none when it's
// used up. (calculator.cpp)
int calculate(PWS*, inp_vals&, int code);
void end_calculation(PWS*);

// What the current field held before the user changed it, also while he puts a refused text right.
std::string text_before(const PWS*);

// For the screen, when it takes the text of its field after a mouse event that didn't leave the field: a date
// that is half typed is completed, and what can't be told.
void finish_typing(PWS*);
// And when it takes a date that was typed without its year: the editor has given it that of the date before
// it.
void choose_year(PWS*, std::uint32_t kind);  // the prompt's second flag word (prompt_flag2)
// The user has typed a day that there is none, or a number that has no room in the field, and was told.
bool is_typed_wrong(PWS*);
