// A window as the main thread sees it.
#pragma once
#include <QBackingStore>
#include <QBasicTimer>
#include <QRegion>
#include <QWindow>
#include "platform/qt/surface.h"
#include "platform/windows.h"

// A picture that tasks paint, and the copy of it that is on the screen. Caret, layers and uncovered parts are
// drawn from the copy: no task is waited for.
struct plane {
  std::shared_ptr<surface> behind;
  QImage shown;
  QPoint at;
  QRegion take_changes();  // in the window's pixels
};

struct layer {
  plane picture;
  window* over = nullptr;
  window* own = nullptr;  // shows it, when it sticks out of a popup
};

struct window_view : QWindow {
  explicit window_view(window* shell_, window_callbacks callbacks_)
      : shell(shell_), callbacks(std::move(callbacks_)), store(this) {}

  window* const shell;
  const window_callbacks callbacks;
  plane picture;
  std::vector<layer*> layers, outer_layers;
  int events_running = 0;
  bool closed = false;

  void show_changes(QRegion uncovered = {});
  void repaint(const QRegion&);
  void compose(QPainter&, const QRect& part);

  bool active = false;  // it has the input
  QRect caret;
  bool caret_on = false;
  void caret_moved(const QRect& to, bool on);

 protected:
  bool event(QEvent*) override;

 private:
  QBackingStore store;
  QRegion stale;  // parts of the screen that don't show what they should

  bool caret_phase = true;
  int blinks = 0;
  QBasicTimer blink;
  void restart_blinking();
  void blink_once();

  user_input waiting_move;  // code 0: none
  int wheel_rest = 0;
  void serve(QEvent*);
  void deliver(const user_input&);
  void deliver_move();
  void mouse(const QMouseEvent&);
  void wheel(const QWheelEvent&);
  void placed();
  bool seen = false;
  void come_onto_screen();
};

// What others hold. It's never freed, so that a late request finds that its window has closed.
struct window {
  window_view* view = nullptr;  // main thread only; null: closed
  std::atomic<std::shared_ptr<surface>> behind;
  std::atomic<int> x{0}, y{0}, width{0}, depth{0};
  std::atomic<bool> open{false};
  const window* ground = nullptr;  // of a popup: the framed window that it stands on
};

extern std::atomic<bool> left_held;  // the left button
extern std::atomic<std::uint32_t> switch_key_at;

void layer_changed(const window_view&, const QRect& place);  // it has come or gone
void bury(window_view*);
void close_all_windows();
void note_served();  // something has happened that serve_events waits for

// Like post_to_main and call_on_main, for what touches nothing but windows: that's done also while the main
// thread waits for something (platform/long_waits.h).
void post_window_work(std::function<void()>);
void call_window_work(const std::function<void()>&);
bool postpone(window_view*, const QEvent&);  // true: the main thread waits, and the event comes again later
