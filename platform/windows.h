// Windows, with what comes from their keyboard and mouse, and the clipboard.
//
//   window* w = open_window({.title = "Invoices", .width = 900, .depth = 600}, {.input = queue_key});
//   device_context* dc = create_window_context(w);
//   put_text(dc, 14, 14, "Customer");                       on any thread; the screen follows by itself
//
// Everything here may be called from any thread. Callbacks run on the main thread (platform/main_thread.h),
// and what others ask of a window is done there, in the order in which it was asked. A window stays a valid
// pointer after it has closed: what is asked of it then does nothing. Texts are Windows-1252, lengths pixels.
#pragma once
#include "key_codes.h"
#include "platform/drawing.h"

struct window;

// A key or a mouse event under the codes of key_codes.h.
//
// Tab, Backspace and Enter come as their characters, with what was held down beside them; so do digits and
// signs of calculation with Ctrl, those of the numeric pad under codes of their own (pad_key). Of several
// modifiers Shift names an arrow or function key before Ctrl, and Ctrl before Alt. Ctrl-Break is
// key::null_ctrl. A character that Windows-1252 lacks doesn't come at all.
struct user_input {
  std::uint16_t code = 0;
  std::uint16_t shift = 0;  // shift_state
  int x = 0, y = 0;  // mouse: in the window's picture; outside of it in a drag, and -1 when it has left
  bool numeric_pad = false;
  bool repeated = false;       // by the keyboard: the key is held down
  std::uint32_t typed_at = 0;  // clock_ms, for keys that a person pressed
};

// With Ctrl held down: what the calculator of the fields is given.
namespace pad_key {
constexpr std::uint16_t digit_0 = 96, times = 106, plus = 107, minus = 109, point = 110, divided = 111,
                        equals = 187;
}

struct window_callbacks {
  std::function<void(window*, const user_input&)> input;
  std::function<void(window*)> resized;          // the picture has its new size already
  std::function<void(window*)> placed;           // it has another place or size, after `resized`
  std::function<void(window*)> close_asked;      // the window stays until close_window
  std::function<void(window*, bool)> activated;  // it has the input now, or has it no more
};

constexpr int anywhere = INT32_MIN;

struct window_request {
  const char* title = "";
  int width = 800, depth = 600;    // of the picture
  int x = anywhere, y = anywhere;  // of the picture's corner on the screen
  window* owner = nullptr;         // it stays above this one
  bool framed = true;              // false: a popup without border and title
  bool resizable = true;
  bool on_top = false;    // above all others; it never takes the input
  bool activated = true;  // it gets the input when it has opened
};

window* open_window(const window_request&, window_callbacks);  // null when the main thread has stopped
void close_window(window*);
void leave_window(window*);  // closes it, once another one has had time to take the keyboard over
bool is_open(const window*);
void activate_window(window*);  // brings it to the front: only when the user asks
void set_title(window*, const char* title);
void resize_window(window*, int width, int depth);
void move_window(window*, box place);        // of its picture on the screen
box place_of(const window*);                 // of its picture on the screen
box desktop_place(const window* = nullptr);  // what windows may cover of the display on which it stands
int screen_scale();                          // percent in which the user wants things to appear, 100 to 400

// Contexts on the window's picture, one for each thread that paints; the caller destroys them. They outlive
// the window.
device_context* create_window_context(window*);

// A layer covers a part of the picture until it's removed, and leaves the picture as it is. It appears with
// the first that is painted on it. That of a popup may stick out, as far as the window below reaches.
struct layer;
box room_for_layers(const window*);  // in the window's pixels
layer* add_layer(window*, box where);
device_context* create_layer_context(layer*);
void remove_layer(layer*);

// The caret is drawn over the picture while the window has the input.
void place_caret(window*, int x, int y, int width, int height);
void show_caret(window*, bool shown);

enum class mouse_shape : std::uint8_t { arrow, text, wait, hand };
void set_mouse_shape(window*, mouse_shape);

bool left_button_held();                // right now
std::uint32_t switch_key_pressed_at();  // clock_ms: Alt and its like begin the way to another window
void ring_bell();

// Lines end with CR LF inside, however other programs end them.
void put_clipboard(const char* text);
std::string clipboard_text();  // "" when it holds no text

// For scripts and tests: the same events as from the devices, with or without a display. Names are those of
// menus: "Ctrl+Shift+Left", "F9", "PgDown", "Return", "Num+7". Texts are UTF-8, as keyboards give them.
void send_key(window*, const char* name, bool by_hand = false);  // as a person does, who may be hasty
void send_text(window*, const char* text);
void send_mouse(window*, std::uint16_t code, int x, int y);  // two mouse_down in place: a double click
void rest_mouse();                                           // the next mouse_down begins a click of its own
void send_close(window*);
picture* take_window_picture(window*);  // as the user sees it; null when closed. The caller destroys it
