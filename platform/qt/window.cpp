// What a window does with its events, and how its picture comes to the screen.
#include "platform/qt/window.h"
#include <QGuiApplication>
#include <QInputMethodEvent>
#include <QPainter>
#include <QStyleHints>
#include "platform/qt/keys.h"
#undef forever  // of Qt
#include "platform/threads.h"

std::atomic<bool> left_held{false};
std::atomic<std::uint32_t> switch_key_at{0};

// The first half of a double click may close its window or box, or open another one over it. The second half
// isn't meant for what lies there then.
struct mouse_press {
  const window* in = nullptr;
  QPoint at;  // on the screen
  quint64 time = 0;
  bool covered = false;  // or uncovered, since
};
static mouse_press last_press;

void layer_changed(const window_view& view, const QRect& place) {
  if (last_press.in == view.shell && place.contains(view.mapFromGlobal(last_press.at)))
    last_press.covered = true;
}

// When the key was pressed, by clock_ms, though this thread may come to it late. Events have a clock of their
// own that may go a little slower: the event that came soonest tells how far apart the two are.
static std::uint32_t time_of(const QKeyEvent& e) {
  static std::uint32_t apart = 0, last = 0;
  const std::uint32_t now = clock_ms(), stamp = static_cast<std::uint32_t>(e.timestamp());
  apart += (now - last) / 1024;
  if (!last || static_cast<std::int32_t>(now - stamp - apart) < 0) apart = now - stamp;
  last = now;
  return stamp + apart;
}

// The picture

QRegion plane::take_changes() {
  QRegion changed;
  copy_changes(*behind, [&](const QImage& image, const QRect& part) {
    if (shown.size() != image.size()) {
      changed = QRegion(shown.rect()).united(image.rect());
      shown = image.copy();
      return;
    }
    const std::size_t bytes = static_cast<std::size_t>(part.width()) * 4;
    for (int y = part.top(); y <= part.bottom(); y++)
      std::memcpy(shown.scanLine(y) + part.left() * 4, image.constScanLine(y) + part.left() * 4, bytes);
    changed = part;
  });
  return changed.translated(at);
}

void window_view::show_changes(QRegion changed) {
  changed += picture.take_changes();
  for (layer* l : layers) changed += l->picture.take_changes();
  repaint(changed);
}

void window_view::repaint(const QRegion& parts) {
  const QRect whole(QPoint(0, 0), size());
  stale += parts;
  if (store.size() != size()) {
    store.resize(size());
    stale += whole;
  }
  stale &= whole;
  if (!isExposed() || stale.isEmpty()) return;
  const QRegion now = std::exchange(stale, {});
  store.beginPaint(now);
  {
    QPainter painter(store.paintDevice());
    for (const QRect& part : now) compose(painter, part);
  }
  store.endPaint();
  store.flush(now);
}

void window_view::compose(QPainter& painter, const QRect& part) {
  painter.setClipRect(part);
  painter.setCompositionMode(QPainter::CompositionMode_Source);
  if (picture.shown.isNull())
    painter.fillRect(part, Qt::white);  // nothing is painted yet
  else
    painter.drawImage(part, picture.shown, part);
  for (const layer* l : layers) {
    const QRect covered = part & QRect(l->picture.at, l->picture.shown.size());
    if (!covered.isEmpty()) painter.drawImage(covered, l->picture.shown, covered.translated(-l->picture.at));
  }
  if (caret_on && caret_phase && active) {
    painter.setCompositionMode(QPainter::CompositionMode_Difference);
    painter.fillRect(caret, Qt::white);
  }
}

// The caret. It stands still after a while, so that an idle program sleeps.

void window_view::caret_moved(const QRect& to, bool on) {
  const QRegion before = caret_on ? caret : QRect();
  caret = to;
  caret_on = on;
  restart_blinking();
  repaint(before.united(on ? to : QRect()));
}

void window_view::restart_blinking() {
  caret_phase = true;
  blinks = 0;
  const int flash = QGuiApplication::styleHints()->cursorFlashTime() / 2;
  if (caret_on && active && flash > 0)
    blink.start(flash, Qt::CoarseTimer, this);
  else
    blink.stop();
}

void window_view::blink_once() {
  constexpr int most_blinks = 20;
  caret_phase = !caret_phase;
  if (caret_phase && ++blinks >= most_blinks) blink.stop();
  repaint(caret);
}

// Events

// All that `serve` knows, but for painting.
static bool is_told_to_others(const QEvent& e) {
  switch (e.type()) {
    case QEvent::Resize:
    case QEvent::Move:
    case QEvent::FocusIn:
    case QEvent::FocusOut:
    case QEvent::Close:
    case QEvent::KeyPress:
    case QEvent::InputMethod:
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseMove:
    case QEvent::Leave:
    case QEvent::Wheel:
    case QEvent::User: return true;
    default: return false;
  }
}

bool window_view::event(QEvent* e) {
  if (closed) return QWindow::event(e);
  if (is_told_to_others(*e) && postpone(this, *e)) {
    e->ignore();
    return true;
  }
  events_running++;
  serve(e);
  const bool taken = QWindow::event(e);
  if (--events_running == 0 && closed) bury(this);
  return taken;
}

void window_view::serve(QEvent* e) {
  switch (e->type()) {
    case QEvent::Expose:
      show_changes(QRect(QPoint(0, 0), size()));
      if (isExposed() && !std::exchange(seen, true)) come_onto_screen();
      break;
    case QEvent::UpdateRequest: show_changes(); return;  // our own doing: nobody waits for it
    case QEvent::Timer:
      if (static_cast<QTimerEvent*>(e)->timerId() == blink.timerId()) blink_once();
      return;
    case QEvent::Resize:
    case QEvent::Move: placed(); break;
    case QEvent::FocusIn:
    case QEvent::FocusOut: {
      if (active == (e->type() == QEvent::FocusIn)) return;
      active = !active;
      restart_blinking();
      repaint(caret);
      if (callbacks.activated) callbacks.activated(shell, active);
      break;
    }
    case QEvent::Close:
      e->ignore();
      if (callbacks.close_asked) callbacks.close_asked(shell);
      break;

    case QEvent::KeyPress: {
      const auto& press = *static_cast<QKeyEvent*>(e);
      if (press.key() == Qt::Key_Alt || press.key() == Qt::Key_Meta) switch_key_at = clock_ms();
      last_press = {};  // clicks with a key between them are two
      for (user_input i : inputs_of(press)) {
        i.repeated = press.isAutoRepeat();
        if (press.timestamp()) i.typed_at = time_of(press);  // those of scripts have none
        deliver(i);
      }
      break;
    }
    // Letters made of several keys come this way.
    case QEvent::InputMethodQuery: {
      auto& question = *static_cast<QInputMethodQueryEvent*>(e);
      question.setValue(Qt::ImEnabled, true);
      question.setValue(Qt::ImCursorRectangle, caret);
      question.setValue(Qt::ImHints, static_cast<int>(Qt::ImhNoPredictiveText | Qt::ImhNoAutoUppercase));
      question.accept();
      return;
    }
    case QEvent::InputMethod:
      for (user_input i : inputs_of(static_cast<QInputMethodEvent*>(e)->commitString(), 0)) {
        i.typed_at = clock_ms();
        deliver(i);
      }
      break;

    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseMove: mouse(*static_cast<QMouseEvent*>(e)); break;
    case QEvent::Leave:  // nothing stays lit
      if (!left_held) deliver({key::mouse_move, 0, -1, -1});
      break;
    case QEvent::Wheel: wheel(*static_cast<QWheelEvent*>(e)); break;
    case QEvent::User: deliver_move(); break;
    default: return;
  }
  note_served();
}

void window_view::deliver(const user_input& i) {
  deliver_move();
  if (caret_on && i.code < key::mouse_down) {
    restart_blinking();
    repaint(caret);
  }
  if (callbacks.input && !closed) callbacks.input(shell, i);
}

// A move waits until the events that are there already are served, and a newer one takes its place.
void window_view::deliver_move() {
  const user_input move = std::exchange(waiting_move, {});
  if (move.code && callbacks.input && !closed) callbacks.input(shell, move);
}

void window_view::mouse(const QMouseEvent& e) {
  const QPoint at = e.position().toPoint();
  user_input i{key::mouse_move, shift_word(e.modifiers()), at.x(), at.y()};
  left_held = e.buttons() & Qt::LeftButton;
  if (e.type() == QEvent::MouseMove) {
    if (!waiting_move.code) QCoreApplication::postEvent(this, new QEvent(QEvent::User), Qt::LowEventPriority);
    waiting_move = i;
    return;
  }
  const bool press = e.type() == QEvent::MouseButtonPress;
  if (e.button() == Qt::RightButton && press) {
    i.code = key::mouse_right;
    deliver(i);
  }
  if (e.button() != Qt::LeftButton) return;
  i.code = press ? key::mouse_down : key::mouse_up;
  if (press) {
    const auto* hints = QGuiApplication::styleHints();
    const QPoint moved = e.globalPosition().toPoint() - last_press.at;
    const bool again =
        last_press.in &&
        e.timestamp() - last_press.time < static_cast<quint64>(hints->mouseDoubleClickInterval()) &&
        std::abs(moved.x()) <= hints->mouseDoubleClickDistance() &&
        std::abs(moved.y()) <= hints->mouseDoubleClickDistance();
    const bool elsewhere = again && (last_press.in != shell || last_press.covered);
    if (again) i.code = key::mouse_double;
    last_press = {again ? nullptr : shell, e.globalPosition().toPoint(),
                  e.timestamp()};  // a third begins anew
    if (elsewhere) return;
  }
  deliver(i);
}

void window_view::wheel(const QWheelEvent& e) {
  constexpr int notch = 120;
  const QPoint at = e.position().toPoint();
  wheel_rest += e.angleDelta().y();
  for (; std::abs(wheel_rest) >= notch; wheel_rest -= wheel_rest > 0 ? notch : -notch)
    deliver({wheel_rest > 0 ? key::wheel_up : key::wheel_down, shift_word(e.modifiers()), at.x(), at.y()});
}

// Some desktops let a new window stick out below the screen: nobody would see its buttons.
void window_view::come_onto_screen() {
  if (flags() & Qt::FramelessWindowHint) return;
  const box free = desktop_place(shell);
  const QRect frame = frameGeometry();
  const QPoint fits(std::max(free.x, std::min(frame.x(), free.x + free.width - frame.width())),
                    std::max(free.y, std::min(frame.y(), free.y + free.depth - frame.height())));
  if (fits != frame.topLeft()) setFramePosition(fits);
}

void window_view::placed() {
  shell->x = position().x();
  shell->y = position().y();
  if (shell->width != width() || shell->depth != height()) {
    shell->width = width();
    shell->depth = height();
    resize_surface(*picture.behind, width(), height());
    if (callbacks.resized) callbacks.resized(shell);
  }
  if (callbacks.placed) callbacks.placed(shell);
}
