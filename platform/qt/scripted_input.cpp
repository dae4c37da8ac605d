// Events that scripts and tests make. They take the same way as those from the devices.
#include <QCloseEvent>
#include <QCoreApplication>
#include <QElapsedTimer>
#include <QKeySequence>
#include <QPainter>
#include "platform/main_thread.h"
#include "platform/qt/window.h"

namespace {

// Turns key names, texts and mouse codes into Qt events and hands them to a window's view with
// sendEvent, which returns once the view has handled them. Keys, texts, mouse events and pictures
// go through with_view, which looks at the view only on the main thread and does nothing without a
// window or view. The work refers to its caller's locals, so it has to end before call_on_main
// returns. Mouse events and keys pressed by hand take their time from one clock.
void with_view(window* w, const std::function<void(window_view&)>& work) {
  if (w)
    call_on_main([&] {
      if (w->view) work(*w->view);
    });
}

std::atomic<quint64> rested_ms{0};

// Milliseconds since the first call, plus all rests so far. The 100000 keeps even the first stamp
// away from 0, which Qt gives to events without a time.
quint64 now_ms() {
  static QElapsedTimer clock = [] {
    QElapsedTimer t;
    t.start();
    return t;
  }();
  return static_cast<quint64>(clock.elapsed()) + 100000 + rested_ms;
}

void press(window_view& view, int k, Qt::KeyboardModifiers held, const QString& text, bool by_hand = false) {
  QKeyEvent down(QEvent::KeyPress, k, held, text), up(QEvent::KeyRelease, k, held, text);
  if (by_hand) down.setTimestamp(now_ms());
  QCoreApplication::sendEvent(&view, &down);
  QCoreApplication::sendEvent(&view, &up);
}
}

void send_key(window* w, const char* name, bool by_hand) {
  const auto keys = QKeySequence::fromString(name, QKeySequence::PortableText);
  if (keys.isEmpty()) return;
  // Only the first chord counts: "Ctrl+K, Ctrl+C" sends Ctrl+K.
  const int k = keys[0].key();
  const auto held = keys[0].keyboardModifiers();
  QString text;
  // "A" types a and "Shift+A" types A. Keys beyond Latin-1, such as Return, and those with Ctrl
  // carry no text.
  if (k >= ' ' && k <= 0xFF && !(held & Qt::ControlModifier))
    text = held & Qt::ShiftModifier ? QString(QChar(k)) : QString(QChar(k)).toLower();
  with_view(w, [&](window_view& view) { press(view, k, held, text, by_hand); });
}

// Capitals are typed with Shift, as on a keyboard.
void send_text(window* w, const char* text) {
  const QString typed = QString::fromUtf8(text);
  with_view(w, [&](window_view& view) {
    for (qsizetype from = 0, to; from < typed.size(); from = to) {
      const bool capital = typed[from].isUpper();
      // A run goes on while the case stays the same, and combining marks stay with their letter.
      // "Hi there" becomes "H" with Shift, then "i there" without.
      for (to = from + 1; to < typed.size() && (typed[to].isUpper() == capital || typed[to].isMark());) ++to;
      press(view, Qt::Key_unknown, capital ? Qt::ShiftModifier : Qt::NoModifier, typed.mid(from, to - from));
    }
  });
}

// Moves later stamps ten seconds ahead without any waiting.
void rest_mouse() { rested_ms += 10000; }

void send_mouse(window* w, std::uint16_t code, int x, int y) {
  with_view(w, [&](window_view& view) {
    const QPointF at(x, y), on_screen = view.mapToGlobal(at);
    if (code == key::wheel_up || code == key::wheel_down) {
      QWheelEvent turn(at, on_screen, {}, {0, code == key::wheel_up ? 120 : -120}, Qt::NoButton,
                       Qt::NoModifier, Qt::NoScrollPhase, false);
      QCoreApplication::sendEvent(&view, &turn);
      return;
    }
    const auto button = code == key::mouse_right ? Qt::RightButton : Qt::LeftButton;
    const bool down = code == key::mouse_down || code == key::mouse_right;
    const bool moved = code == key::mouse_move;
    // Qt wants the buttons as they are after the event: a press includes its own, a release has
    // none.
    const Qt::MouseButtons held = down ? button : moved && left_button_held() ? Qt::LeftButton : Qt::NoButton;
    QMouseEvent e(moved  ? QEvent::MouseMove
                  : down ? QEvent::MouseButtonPress
                         : QEvent::MouseButtonRelease,
                  at, on_screen, moved ? Qt::NoButton : button, held, Qt::NoModifier);
    e.setTimestamp(now_ms());
    QCoreApplication::sendEvent(&view, &e);
  });
}

// It's also heard while the main thread waits for a drive.
void send_close(window* w) {
  call_window_work([w] {
    QCloseEvent e;
    if (w && w->view) QCoreApplication::sendEvent(w->view, &e);
  });
}

picture* take_window_picture(window* w) {
  picture* taken = nullptr;
  with_view(w, [&](window_view& view) {
    view.show_changes();
    const QRect own(0, 0, view.width(), view.height());
    QRect all = own;
    // Layers may reach past the window. One of 50 by 40 at (-10, 90) on a window of 200 by 100
    // makes a picture of 210 by 130.
    for (const layer* l : view.outer_layers) all |= QRect(l->picture.at, QSize(l->own->width, l->own->depth));
    taken = create_picture(all.width(), all.height());
    if (!taken) return;
    // The image borrows the picture's memory, so what is painted here lands in the result without
    // a copy.
    QImage image(reinterpret_cast<uchar*>(pixels_of(taken)), all.width(), all.height(), QImage::Format_RGB32);
    image.fill(Qt::gray);
    QPainter painter(&image);
    painter.translate(-all.topLeft());
    view.compose(painter, own);
    painter.setClipping(false);
    for (const layer* l : view.outer_layers)
      if (window_view* outer = l->own->view) {
        outer->show_changes();
        painter.drawImage(l->picture.at, outer->picture.shown);
      }
  });
  return taken;
}
