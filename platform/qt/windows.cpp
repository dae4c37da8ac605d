// What programs ask of windows, carried to the main thread.
#include "platform/windows.h"
#include <dlfcn.h>
#include <QClipboard>
#include <QCursor>
#include <QGuiApplication>
#include <QMimeData>
#include <QScreen>
#include "platform/code_page.h"
#include "platform/main_thread.h"
#include "platform/qt/window.h"

namespace {

std::vector<std::unique_ptr<window>> all_windows;  // main thread only

QString unicode(const char* text) { return QString::fromStdString(to_utf8(text ? text : "")); }

// Does something with a window, in turn, if it's still open by then.
template <class work>
void ask(window* w, work what) {
  if (w)
    post_window_work([w, what] {
      if (w->view) what(*w->view);
    });
}

// A task has painted: the screen follows with the next frame.
void picture_changed(void* w) {
  ask(static_cast<window*>(w), [](window_view& view) { view.requestUpdate(); });
}

void open_view(window& shell, const window_request& r, window_callbacks&& callbacks) {
  auto* view = new window_view(&shell, std::move(callbacks));
  shell.view = view;
  if (!r.framed && r.owner) shell.ground = r.owner->ground ? r.owner->ground : r.owner;
  shell.width = std::max(r.width, 1);
  shell.depth = std::max(r.depth, 1);
  view->picture.behind = create_surface(shell.width, shell.depth, picture_changed, &shell);
  shell.behind = view->picture.behind;

  view->setTitle(unicode(r.title));
  Qt::WindowFlags flags = r.owner ? Qt::Dialog : Qt::Window;
  if (!r.framed) flags |= Qt::FramelessWindowHint;
  if (r.on_top) flags |= Qt::WindowStaysOnTopHint | Qt::WindowDoesNotAcceptFocus;
  view->setFlags(flags);
  if (r.owner && r.owner->view) view->setTransientParent(r.owner->view);
  if (!r.resizable) {
    view->setMinimumSize({shell.width, shell.depth});
    view->setMaximumSize({shell.width, shell.depth});
  }
  view->resize(shell.width, shell.depth);
  if (r.x != anywhere && r.y != anywhere) view->setPosition(r.x, r.y);
  if (!r.activated) view->setProperty("_q_showWithoutActivating", true);
  shell.open = true;
  view->show();
  if (r.activated)
    view->requestActivate();
  else if (r.framed)
    view->alert(0);  // it may be covered: the desktop marks it until the user has come to it
}

void close_view(window* shell) {
  window_view* view = std::exchange(shell->view, nullptr);
  if (!view) return;
  shell->open = false;
  shell->behind = std::shared_ptr<surface>();
  for (layer* l : view->layers) l->over = nullptr;
  for (layer* l : view->outer_layers) {
    l->over = nullptr;
    close_view(l->own);
  }
  view->closed = true;
  view->hide();
  if (view->events_running == 0) bury(view);
}

}

// A view may be closed by a callback of its own: it goes when none of its events is being served.
void bury(window_view* view) {
  post_window_work([view] {
    if (view->events_running == 0) delete view;
  });
}

void close_all_windows() {
  for (const auto& w : all_windows) close_view(w.get());
  qDeleteAll(QGuiApplication::topLevelWindows());
}

window* open_window(const window_request& r, window_callbacks callbacks) {
  window* made = nullptr;
  call_window_work([&] {
    made = all_windows.emplace_back(std::make_unique<window>()).get();
    open_view(*made, r, std::move(callbacks));
  });
  return made;
}

void close_window(window* w) {
  if (w) post_window_work([w] { close_view(w); });
}

// Nobody sees it any more, but what is typed still comes: without a window that has the keyboard it would be
// lost.
void leave_window(window* w) {
  constexpr int handing_over_ms = 300;
  if (!w) return;
  if (QGuiApplication::platformName() != "xcb") return close_window(w);
  ask(w, [w](window_view& view) {
    view.setMask(QRect(0, 0, 1, 1));
    run_after(handing_over_ms, [w] { close_window(w); });
  });
}

bool is_open(const window* w) { return w && w->open; }

// The main thread opens windows at once: were this to wait its turn there, it could undo a later opening.
void activate_window(window* w) {
  const auto to_front = [](window_view& view) {
    view.setWindowStates(view.windowStates() & ~Qt::WindowMinimized);
    if (QGuiApplication::platformName() != "offscreen") view.raise();  // which would only complain
    view.requestActivate();
  };
  if (!on_main_thread()) return ask(w, to_front);
  if (w && w->view) to_front(*w->view);
}

void set_title(window* w, const char* title) {
  ask(w, [text = unicode(title)](window_view& view) { view.setTitle(text); });
}

void resize_window(window* w, int width, int depth) {
  ask(w, [width, depth](window_view& view) { view.resize(width, depth); });
}

void move_window(window* w, box place) {
  ask(w, [place](window_view& view) { view.setGeometry(place.x, place.y, place.width, place.depth); });
}

box place_of(const window* w) { return w ? box{w->x, w->y, w->width, w->depth} : box{}; }

int screen_scale() {
  int percent = 100;
  call_window_work([&] {
    if (const QScreen* screen = QGuiApplication::primaryScreen())
      percent = static_cast<int>(screen->logicalDotsPerInchY() * 100 / 96);
  });
  return std::clamp(percent, 100, 400);
}

box desktop_place(const window* w) {
  QRect free(0, 0, 1920, 1080);
  call_window_work([&] {
    if (QGuiApplication::platformName() == "offscreen") return;  // it has room for any window
    const QScreen* const screen = w && w->view ? w->view->screen() : QGuiApplication::primaryScreen();
    if (screen) free = screen->availableGeometry();
  });
  return {free.x(), free.y(), free.width(), free.height()};
}

device_context* create_window_context(window* w) {
  const std::shared_ptr<surface> behind = w ? w->behind.load() : nullptr;
  return behind ? create_surface_context(behind) : create_context(0, 0);
}

// Layers

box room_for_layers(const window* w) {
  const box own = place_of(w);
  QRect room(0, 0, own.width, own.depth);
  if (const box below = place_of(w ? w->ground : nullptr); below.width)
    room |= QRect(below.x - own.x, below.y - own.y, below.width, below.depth);
  return {room.x(), room.y(), room.width(), room.height()};
}

// It has a window of its own, whose keys and clicks count for the popup.
static void show_outside(layer* l, window* popup, box where) {
  const auto pass_on = [popup, where](window*, user_input i) {
    i.x += where.x;
    i.y += where.y;
    if (popup->view && popup->view->callbacks.input) popup->view->callbacks.input(popup, i);
  };
  l->own = open_window({.width = where.width,
                        .depth = where.depth,
                        .x = popup->x + where.x,
                        .y = popup->y + where.y,
                        .owner = popup,
                        .framed = false,
                        .activated = false},
                       {.input = pass_on});
}

layer* add_layer(window* w, box where) {
  auto* made = new layer;
  made->picture.at = {where.x, where.y};
  if (w && w->ground &&
      !QRect(0, 0, w->width, w->depth).contains({where.x, where.y, where.width, where.depth}))
    show_outside(made, w, where);
  if (made->own) made->picture.behind = made->own->behind;
  if (!made->picture.behind)
    made->picture.behind =
        create_surface(std::max(where.width, 1), std::max(where.depth, 1), picture_changed, w);
  ask(w, [made, where](window_view& view) {
    made->over = view.shell;
    layer_changed(view, {where.x, where.y, where.width, where.depth});
    (made->own ? view.outer_layers : view.layers).push_back(made);
    view.requestUpdate();
  });
  return made;
}

device_context* create_layer_context(layer* l) { return create_surface_context(l->picture.behind); }

void remove_layer(layer* l) {
  if (l)
    post_window_work([l] {
      const bool had_input = l->own && l->own->view && l->own->view->active;
      if (l->own) close_view(l->own);
      if (l->over && l->over->view) {
        window_view& view = *l->over->view;
        std::erase(view.layers, l);
        std::erase(view.outer_layers, l);
        const QRect uncovered(l->picture.at, l->picture.shown.size());
        layer_changed(view, uncovered);
        view.repaint(uncovered);
        if (had_input) view.requestActivate();
      }
      delete l;
    });
}

// Caret and mouse

void place_caret(window* w, int x, int y, int width, int height) {
  ask(w, [=](window_view& view) { view.caret_moved({x, y, width, height}, view.caret_on); });
}

void show_caret(window* w, bool shown) {
  ask(w, [shown](window_view& view) { view.caret_moved(view.caret, shown); });
}

void set_mouse_shape(window* w, mouse_shape shape) {
  ask(w, [shape](window_view& view) {
    view.setCursor(shape == mouse_shape::wait   ? Qt::WaitCursor
                   : shape == mouse_shape::hand ? Qt::PointingHandCursor
                   : shape == mouse_shape::text ? Qt::IBeamCursor
                                                : Qt::ArrowCursor);
  });
}

bool left_button_held() { return left_held; }
std::uint32_t switch_key_pressed_at() { return switch_key_at; }

void ring_bell() {
  post_window_work([] {
    if (QGuiApplication::platformName() != "xcb") return;
    const auto* x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    if (!x11 || !x11->connection()) return;  // there is no display
    static void* const library = dlopen("libxcb.so.1", RTLD_LAZY);
    if (!library) return;
    const auto bell =
        reinterpret_cast<unsigned (*)(xcb_connection_t*, std::int8_t)>(dlsym(library, "xcb_bell"));
    const auto flush = reinterpret_cast<int (*)(xcb_connection_t*)>(dlsym(library, "xcb_flush"));
    if (!bell || !flush) return;
    bell(x11->connection(), 0);
    flush(x11->connection());
  });
}

// The clipboard

void put_clipboard(const char* text) {
  QString lines = unicode(text);
  lines.replace("\r\n", "\n").replace('\r', '\n');
  call_window_work([&] { QGuiApplication::clipboard()->setText(lines); });
}

// Web pages and printed documents have characters that look like ours and aren't: blanks that don't break,
// the minus of a formula, "fi" in one piece. What our texts lack comes as what it is made of: r for an r with
// a hook.
static QString in_our_characters(const QString& text) {
  constexpr char16_t minus = 0x2212;
  QString ours;
  for (const QChar c : text.normalized(QString::NormalizationForm_C)) {
    const bool is_missing = byte_of(c.unicode()) == '?' && c != u'?';
    if (c.category() == QChar::Separator_Space)
      ours += u' ';
    else if (!is_missing)
      ours += c;
    else if (c == minus || c.category() == QChar::Punctuation_Dash)
      ours += u'-';
    else if (c.category() != QChar::Other_Format && !c.isMark())
      for (const QChar part : c.decomposition().isEmpty() ? QString(c) : c.decomposition())
        if (!part.isMark()) ours += part;
  }
  return ours;
}

std::string clipboard_text() {
  QString lines;
  call_window_work([&] { lines = QGuiApplication::clipboard()->text(); });
  lines.replace("\r\n", "\n").replace('\r', '\n').replace('\n', "\r\n");
  return from_utf8(in_our_characters(lines).toStdString());
}
