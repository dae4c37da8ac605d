// Inside of a drawing context, shared by the files that paint. Pixels of pictures are written directly; on
// printers and PDF pages everything goes through QPainter.
#pragma once
#include <QRegion>

#include "platform/drawing.h"
#include "surface.h"

// Texts for a device wait while more come in the same letters and colour: painted together they cost half.
// Whatever else is painted, a new clip and the end of a page put them down first.
struct waiting_letters {
  const font* face = nullptr;
  QRgb ink = 0;
  QPoint corner;  // of the first text
  QList<quint32> numbers;
  QList<QPointF> places;
};
void put_down_letters(device_context*);

struct device_context {
  std::shared_ptr<surface> behind;  // null: a device
  QPaintDevice* device = nullptr;
  std::unique_ptr<QPainter> painter;
  waiting_letters waiting;
  device_size size{};
  text_style style;
  bool clipped = false;
  QRegion clip;
};

struct region {
  QRegion area;
};

struct pen {
  QRgb pixel;
  int width;
  pen* next = nullptr;
};

struct brush {
  enum kinds { solid, hollow, hatched, checked } kind;
  QRgb pixel, other;
  brush* next = nullptr;
};

struct picture {
  QImage image;  // 32 bits, alpha not multiplied in
};

constexpr QRgb pixel_of(colour c) { return qRgb(red_of(c), green_of(c), blue_of(c)); }
constexpr colour colour_of(QRgb p) { return rgb(qRed(p), qGreen(p), qBlue(p)); }
inline QRect rect_of(box b) { return {b.x, b.y, b.width, b.depth}; }

// The surface of a context, locked for one drawing call on `area`. `parts` are the pieces of it that the clip
// shows; what was painted is told to the window at the end.
struct canvas {
  canvas(device_context*, const QRect& area);
  ~canvas();
  canvas(const canvas&) = delete;
  canvas& operator=(const canvas&) = delete;
  QRgb* row(int y) const { return reinterpret_cast<QRgb*>(bits + y * stride); }

  surface& on;
  std::unique_lock<std::mutex> hold;
  uchar* bits = nullptr;
  qsizetype stride = 0;
  QRegion shown;  // only when several pieces are
  QRect whole;    // what all pieces lie in
  const QRect* begin() const { return shown.isEmpty() ? &whole : shown.begin(); }
  const QRect* end() const { return shown.isEmpty() ? &whole + !whole.isEmpty() : shown.end(); }
};

// Things that are made once, never change and stay: found by all threads without a lock.
template <class T>
struct shelf {
  std::atomic<T*> rows[256] = {};
  std::mutex adding;

  template <class Same, class Make>
  T* find(std::size_t hash, const Same& same, const Make& make) {
    std::atomic<T*>& row = rows[(hash ^ hash >> 8 ^ hash >> 16) % 256];
    for (T* t = row.load(std::memory_order_acquire); t; t = t->next)
      if (same(*t)) return t;
    std::lock_guard hold(adding);
    for (T* t = row.load(std::memory_order_relaxed); t; t = t->next)
      if (same(*t)) return t;
    T* made = make();
    made->next = row.load(std::memory_order_relaxed);
    row.store(made, std::memory_order_release);
    return made;
  }
};

// `from` laid over `to` with a weight of 0 to 255, all four channels at once.
inline QRgb mix(QRgb to, QRgb from, unsigned weight) {
  const unsigned rest = 255 - weight;
  std::uint32_t odd = (from >> 8 & 0xFF00FF) * weight + (to >> 8 & 0xFF00FF) * rest + 0x800080;
  std::uint32_t even = (from & 0xFF00FF) * weight + (to & 0xFF00FF) * rest + 0x800080;
  odd = (odd + (odd >> 8 & 0xFF00FF)) & 0xFF00FF00;
  even = (even + (even >> 8 & 0xFF00FF)) >> 8 & 0xFF00FF;
  return odd | even;
}
