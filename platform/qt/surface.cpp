// Surfaces, and the contexts that paint on them or on a device.
#include "surface.h"

#include <QGuiApplication>
#include <QThread>
#include <clocale>

#include "context.h"

// Keeps the images that tasks paint on in step with the windows that show them. A canvas locks the
// surface, notes the changed area and, when it ends, tells the window after unlocking;
// copy_changes then fetches the area on the window's side. One call of `tell` stands for all
// changes until that fetch, and open paint scopes hold it back. Contexts on a device have no
// surface and get a QPainter at the first need instead.
static QImage white_image(int width, int depth) {
  QImage image(std::max(width, 1), std::max(depth, 1), QImage::Format_RGB32);
  image.fill(Qt::white);
  return image;
}

std::shared_ptr<surface> create_surface(int width, int depth, void (*tell)(void*), void* window) {
  auto made = std::make_shared<surface>();
  made->image = white_image(width, depth);
  made->tell = tell;
  made->window = window;
  return made;
}

void resize_surface(surface& s, int width, int depth) {
  // Made before the lock is taken, so that painters wait only for the copying.
  QImage fresh = white_image(width, depth);
  std::lock_guard hold(s.lock);
  const int rows = std::min(s.image.height(), fresh.height());
  const std::size_t bytes = std::min(s.image.width(), fresh.width()) * sizeof(QRgb);
  // Row by row, as the two images differ in bytes per line. From 300 by 200 to 200 by 400, 200
  // rows of 800 bytes are kept.
  for (int y = 0; y < rows; y++) std::memcpy(fresh.scanLine(y), s.image.constScanLine(y), bytes);
  s.image = std::move(fresh);
  s.changed = s.image.rect();
}

bool copy_changes(surface& s, const std::function<void(const QImage&, const QRect&)>& copy, bool at_once) {
  std::unique_lock hold(s.lock, std::defer_lock);
  // A drawing call holds the lock for microseconds. Should one be at it, its end tells again.
  if (!hold.try_lock()) {
    s.missed = true;
    // The second try closes a gap: a painter that ended just before `missed` was set has not seen
    // it and won't tell, but then the lock is free by now.
    if (!hold.try_lock()) return false;
  }
  // Cleared even when a scope is open, since otherwise news() would take the window as told and
  // the end of the scope would stay silent.
  s.told = s.missed = false;
  if (s.scopes && !at_once) return false;
  const QRect part = s.changed & s.image.rect();
  s.changed = QRect();
  // Runs under the lock, so `copy` mustn't paint on this surface.
  if (!part.isEmpty()) copy(s.image, part);
  return true;
}

// Called under the lock; true when the window is to be told once the lock is free.
static bool news(surface& s) {
  if (s.scopes || s.changed.isEmpty() || s.told || !s.tell) return false;
  // Sets the mark and returns true; a hundred fills before the next copy tell once.
  return s.told = true;
}

static void let_go(surface& s, std::unique_lock<std::mutex>& hold) {
  const bool tell = news(s);
  // Unlocked first, so that a window that comes at once doesn't find the lock still held by its
  // caller.
  hold.unlock();
  if (tell || s.missed.exchange(false)) {
    if (s.tell) s.tell(s.window);
  }
}

// Needs a context with a surface; callers turn to the device before they get here. A clip of
// several rectangles is kept in `shown`, a simple one just narrows `whole`, and a clip with no
// area leaves nothing to paint.
canvas::canvas(device_context* dc, const QRect& area) : on(*dc->behind), hold(on.lock) {
  whole = area & on.image.rect();
  if (dc->clipped) {
    if (dc->clip.rectCount() <= 1) {
      whole &= dc->clip.boundingRect();
    } else {
      shown = dc->clip & whole;
      whole = shown.boundingRect();
    }
  }
  if (whole.isEmpty()) return;
  // These pointers hold only under the lock, as resize_surface replaces the image.
  bits = on.image.bits();
  stride = on.image.bytesPerLine();
  on.changed |= whole;
}

canvas::~canvas() { let_go(on, hold); }

paint_scope::paint_scope(device_context* context) : dc(context) {
  if (!dc || !dc->behind) return;
  std::lock_guard hold(dc->behind->lock);
  // Scopes are counted on the surface, so they may be nested, and contexts that share it share
  // them too. The lock isn't kept: drawing goes on inside.
  dc->behind->scopes++;
}

paint_scope::~paint_scope() {
  if (!dc || !dc->behind) return;
  std::unique_lock hold(dc->behind->lock);
  dc->behind->scopes--;
  let_go(*dc->behind, hold);
}

device_context* create_surface_context(std::shared_ptr<surface> behind) {
  auto* dc = new device_context;
  dc->behind = std::move(behind);
  return dc;
}

device_context* create_device_context(QPaintDevice* device) {
  auto* dc = new device_context;
  dc->device = device;
  return dc;
}

device_context* create_context(int width, int depth, const device_context* like) {
  device_context* dc = create_surface_context(create_surface(width, depth));
  if (like) {
    const device_size size = size_of(like);
    dc->size = {width, depth, size.per_inch_x, size.per_inch_y};
  }
  return dc;
}

// Shares the surface or device only; style, clip and resolution start afresh.
device_context* create_context_beside(const device_context* dc) {
  return dc->behind ? create_surface_context(dc->behind) : create_device_context(dc->device);
}

void destroy_context(device_context* dc) { delete dc; }

device_size size_of(const device_context* dc) {
  // When set, one number serves both directions; 0 leaves it to the device or surface.
  const int scale = dc->size.per_inch_x;  // set_resolution
  if (dc->device)
    return {dc->device->width(), dc->device->height(), scale ? scale : dc->device->logicalDpiX(),
            scale ? scale : dc->device->logicalDpiY()};
  std::lock_guard hold(dc->behind->lock);
  const QImage& image = dc->behind->image;
  return {image.width(), image.height(), scale ? scale : dc->behind->per_inch,
          scale ? scale : dc->behind->per_inch};
}

text_style& style_of(device_context* dc) { return dc->style; }

QPainter* painter_of(device_context* dc) {
  if (!dc->device) return nullptr;
  if (!dc->painter) dc->painter = std::make_unique<QPainter>();
  if (!dc->painter->isActive()) {
    if (!dc->painter->begin(dc->device)) return nullptr;
    dc->painter->setRenderHint(QPainter::SmoothPixmapTransform);
    if (dc->clipped) dc->painter->setClipRegion(dc->clip);
  }
  // Waiting letters go first, so that what the caller paints next lies over them. They need the
  // active painter from above.
  put_down_letters(dc);
  return dc->painter.get();
}

void end_painting(device_context* dc) {
  // Before end(), after which they could no longer be painted.
  put_down_letters(dc);
  if (dc->painter) dc->painter->end();
}

// Qt takes on the user's language, in which 1.5 may be written 1,5, and the capital of i isn't I. Our texts
// are the same everywhere.
QGuiApplication* create_application() {
  // Static, because Qt keeps referring to the count and the arguments as long as the application
  // lives.
  static int count = 1;
  static char name[] = "kelmar";
  static char* arguments[] = {name, nullptr};
  auto* const made = new QGuiApplication(count, arguments);
  std::setlocale(LC_ALL, "C");
  return made;
}

void need_application() {
  static std::once_flag once;
  std::call_once(once, [] {
    if (QCoreApplication::instance()) return;
    // Has to be settled before the application is made, which picks its platform while it starts.
    if (!getenv("DISPLAY") && !getenv("WAYLAND_DISPLAY") && !getenv("QT_QPA_PLATFORM"))
      setenv("QT_QPA_PLATFORM", "offscreen", 1);
    create_application();  // for the rest of the process
  });
}
