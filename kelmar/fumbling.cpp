/*
 * Does one random thing to a window, as a user would who doesn't know the program: a key, a
 * function key, a word, another size or something with the mouse. One number below 100 picks the
 * kind, and further draws pick the details. Chance comes only from the caller's generator, so its
 * seed decides what is drawn.
 */
#include "fumbling.h"
#include "key_codes.h"
#include "platform/windows.h"

namespace {

constexpr const char* keys[] = {
    "Return",      "Return",    "Return",      "Tab",      "Tab",        "Shift+Tab",   "Up",
    "Down",        "Down",      "Left",        "Right",    "Home",       "End",         "PgUp",
    "PgDown",      "Backspace", "Delete",      "Insert",   "Esc",        "Space",       "Ctrl+Down",
    "Ctrl+Home",   "Ctrl+End",  "Ctrl+Insert", "Ctrl+Del", "Shift+Down", "Shift+Right", "Shift+End",
    "Ctrl+PgDown", "Ctrl+C",    "Ctrl+V",      "Ctrl+X",   "Ctrl+Z",     "Y",           "N"};
// Some are known in the sample company.
constexpr const char* words[] = {"1",      "2",
                                 "12.5",   "-3",
                                 "0",      "99999999999",
                                 "1/31",   "4010",
                                 "BAKER",  "MILLER",
                                 "RAKE",   "HOSE",
                                 "CORN",   "DANA",
                                 "B",      "{{c=",
                                 "[[7]]",  "*",
                                 ".",      "1001",
                                 "Müller", "A text that is longer than most fields are wide"};

}

void fumble_in(window* w, std::mt19937& chance) {
  // A number from 0 to limit - 1. A limit of 0 counts as 1 and gives 0, so an empty window or a
  // drag of no length doesn't divide by zero.
  const auto below = [&](std::size_t limit) {
    return static_cast<int>(chance() % std::max<std::size_t>(limit, 1));
  };
  const box place = place_of(w);
  const int what = below(100), x = below(place.width), y = below(place.depth);
  if (what < 40) return send_key(w, keys[below(std::size(keys))]);
  if (what < 48) return send_key(w, ((below(4) ? "F" : "Shift+F") + std::to_string(1 + below(12))).c_str());
  if (what < 70) {
    send_text(w, words[below(std::size(words))]);
    if (below(4)) send_key(w, "Return");
    return;
  }
  if (what < 71) return resize_window(w, 500 + below(1500), 350 + below(800));
  // Moves there first; then 71 to 75 turn the wheel, 76 and 77 click right, 78 to 82 drag, 83 to
  // 96 click and 97 to 99 double-click.
  send_mouse(w, key::mouse_move, x, y);
  if (what < 76) return send_mouse(w, below(2) ? key::wheel_up : key::wheel_down, x, y);
  if (what < 78) return send_mouse(w, key::mouse_right, x, y);
  // A drag ends up to 200 to either side: below(400) - 200 gives -200 to 199. Otherwise below(0) -
  // 0 is 0, and the button goes up where it went down.
  const int dragged = what < 83 ? 200 : 0, to_x = x + below(2 * dragged) - dragged,
            to_y = y + below(2 * dragged) - dragged;
  for (int clicks = what < 97 ? 1 : 2; clicks--;) {
    send_mouse(w, key::mouse_down, x, y);
    if (dragged) send_mouse(w, key::mouse_move, to_x, to_y);
    send_mouse(w, key::mouse_up, to_x, to_y);
  }
}
