// Pens and brushes, and the boxes and lines painted with them.
#include <cmath>

#include "context.h"

// Paints boxes and lines in two ways: pixel by pixel through a canvas when the context has a
// surface, or with a QPainter when it has a device, where a null painter means that nothing is
// painted. Pens and brushes come from shelves and are shared by callers who ask for the same, so
// they mustn't be changed. The number given to a shelf can be equal for different pens or brushes,
// which is why the comparison looks at each field. A canvas keeps the surface locked while it
// lives, so no function here opens a second one inside it.
pen* find_pen(colour c, int width) {
  static shelf<pen> pens;
  const QRgb pixel = pixel_of(c);
  width = std::max(width, 1);
  return pens.find(
      pixel + width, [&](const pen& p) { return p.pixel == pixel && p.width == width; },
      [&] {
        return new pen{pixel, width};
      });
}

static brush* any_brush(brush::kinds kind, colour c, colour other = 0) {
  static shelf<brush> brushes;
  const QRgb pixel = pixel_of(c), second = pixel_of(other);
  return brushes.find(
      pixel + 31 * second + kind,
      [&](const brush& b) { return b.pixel == pixel && b.kind == kind && b.other == second; },
      [&] {
        return new brush{kind, pixel, second};
      });
}

brush* find_brush(colour c) { return any_brush(brush::solid, c); }
brush* hollow_brush() { return any_brush(brush::hollow, 0); }
brush* hatched_brush(colour c) { return any_brush(brush::hatched, c); }
brush* checked_brush(colour even, colour odd) { return any_brush(brush::checked, even, odd); }

// Paints from `from` up to but not including `to`. Hollow brushes leave the row alone.
static void fill_row(QRgb* row, int from, int to, int y, const brush& b) {
  if (b.kind == brush::solid) {
    std::fill(row + from, row + to, b.pixel);
  } else if (b.kind == brush::hatched) {
    // Hatching stands at multiples of 8 on the surface, not of the box, so that neighbouring boxes
    // join: from 13, the first line is at (13 + 7) & ~7 = 16.
    for (int x = (from + 7) & ~7; x < to; x += 8) row[x] = b.pixel;
  } else if (b.kind == brush::checked) {
    for (int x = from; x < to; x++) row[x] = (x + y) & 1 ? b.other : b.pixel;
  }
}

// On paper the pixels of a pattern are too small to see: a chessboard becomes the tone between its colours,
// and hatching keeps the distance that it has on the screen.
static void fill_on_paper(QPainter& painter, const device_size& size, const QRect& area, const brush& b) {
  if (b.kind == brush::solid) {
    painter.fillRect(area, QColor(b.pixel));
  } else if (b.kind == brush::checked) {
    painter.fillRect(area, QColor(mix(b.pixel, b.other, 128)));
  } else if (b.kind == brush::hatched) {
    // At 600 dots per inch that is a line of 6 dots every 50; at 96 it is 1 every 8, as on the
    // screen. The lower limits keep the loop moving and the line visible on coarse devices.
    const int step = std::max(size.per_inch_x / 12, 2), line = std::max(size.per_inch_x / 96, 1);
    for (int x = area.left(); x <= area.right(); x += step)
      painter.fillRect(QRect(x, area.top(), line, area.height()) & area, QColor(b.pixel));
  }
}

void fill_box(device_context* dc, box b, const brush* with) {
  // Leaving before the canvas is made also keeps an empty box from counting as a change.
  if (with->kind == brush::hollow || b.width <= 0 || b.depth <= 0) return;
  if (dc->device) {
    if (QPainter* painter = painter_of(dc)) fill_on_paper(*painter, size_of(dc), rect_of(b), *with);
    return;
  }
  canvas on(dc, rect_of(b));
  for (const QRect& part : on) {
    const QRgb* first = on.row(part.top()) + part.left();
    for (int y = part.top(); y <= part.bottom(); y++) {
      // Rows of a solid box are alike, so the top one is filled and the rest are copied from it.
      // Patterns depend on y and are worked out row by row.
      if (with->kind == brush::solid && y > part.top()) {
        std::memcpy(on.row(y) + part.left(), first, part.width() * sizeof(QRgb));
      } else {
        fill_row(on.row(y), part.left(), part.right() + 1, y, *with);
      }
    }
  }
}

// The line lies inside the box. With a pen of 2, a box of 10 by 6 gets two bars of 10 by 2 and two
// sides of 2 by 2 between them. In a box too low for that the sides come out with no depth or
// less, and fill_box skips them.
void outline_box(device_context* dc, box b, const pen* with) {
  const brush ink{brush::solid, with->pixel, 0};
  const int across = std::min(with->width, b.width), down = std::min(with->width, b.depth);
  fill_box(dc, {b.x, b.y, b.width, down}, &ink);
  fill_box(dc, {b.x, b.y + b.depth - down, b.width, down}, &ink);
  fill_box(dc, {b.x, b.y + down, across, b.depth - 2 * down}, &ink);
  fill_box(dc, {b.x + b.width - across, b.y + down, across, b.depth - 2 * down}, &ink);
}

// A slanted line. Pixels have their middle at whole numbers, as for the callers of upright ones.
static void slanted_line(device_context* dc, double x1, double y1, double x2, double y2, const QPen& how) {
  const auto paint = [&](QPainter& painter) {
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(how);
    painter.drawLine(QPointF(x1 + 0.5, y1 + 0.5), QPointF(x2 + 0.5, y2 + 0.5));
  };
  if (dc->device) {
    if (QPainter* painter = painter_of(dc)) {
      // The device's painter is used again by later calls, which mustn't inherit this pen and
      // smoothing.
      painter->save();
      paint(*painter);
      painter->restore();
    }
    return;
  }
  // Room for the line's thickness and its soft edges, which would otherwise be cut off and missing
  // from the changed area.
  const double room = how.widthF() + 2;
  canvas on(
      dc, QRectF(QPointF(x1, y1), QPointF(x2, y2)).normalized().adjusted(-room, -room, room, room).toRect());
  if (on.whole.isEmpty()) return;
  // Declared after the canvas, the painter ends before the lock is let go.
  QPainter painter(&on.on.image);
  painter.setClipRegion(on.shown.isEmpty() ? QRegion(on.whole) : on.shown);
  paint(painter);
}

void shade_box(device_context* dc, box b, colour top, colour bottom) {
  if (b.width <= 0 || b.depth <= 0) return;
  const QRgb first = pixel_of(top), last = pixel_of(bottom);
  if (dc->device) {
    if (QPainter* painter = painter_of(dc)) {
      QLinearGradient shade(b.x, b.y, b.x, b.y + b.depth);
      shade.setColorAt(0, QColor(first));
      shade.setColorAt(1, QColor(last));
      painter->fillRect(rect_of(b), shade);
    }
    return;
  }
  canvas on(dc, rect_of(b));
  const int steps = std::max(b.depth - 1, 1);
  for (const QRect& part : on) {
    for (int y = part.top(); y <= part.bottom(); y++) {
      // Counted from the top of the box, not of the part, so a clipped box keeps its shades. With
      // a depth of 11, row 5 gets (5 * 255 + 5) / 10 = 128 of 255; a single row gets the top
      // colour.
      const QRgb tone = mix(first, last, ((y - b.y) * 255 + steps / 2) / steps);
      std::fill_n(on.row(y) + part.left(), part.width(), tone);
    }
  }
}

void blend_box(device_context* dc, box b, colour c, int opacity) {
  opacity = std::clamp(opacity, 0, 255);
  if (!opacity || b.width <= 0 || b.depth <= 0) return;
  const QRgb pixel = pixel_of(c);
  if (dc->device) {
    // The colour is taken apart because a QColor made from a QRgb ignores its alpha.
    if (QPainter* painter = painter_of(dc))
      painter->fillRect(rect_of(b), QColor(qRed(pixel), qGreen(pixel), qBlue(pixel), opacity));
    return;
  }
  canvas on(dc, rect_of(b));
  for (const QRect& part : on) {
    for (int y = part.top(); y <= part.bottom(); y++) {
      QRgb* row = on.row(y);
      for (int x = part.left(); x <= part.right(); x++) row[x] = mix(row[x], pixel, opacity);
    }
  }
}

void blend_line(device_context* dc, double x1, double y1, double x2, double y2, double width, colour c,
                int opacity) {
  opacity = std::clamp(opacity, 0, 255);
  if (!opacity || width <= 0) return;
  const int thick = std::max(static_cast<int>(std::lround(width)), 1);
  // The first pixel of a line around its middle. At 10, a thickness of 1 covers pixel 10, 2 covers
  // 9 and 10, and 3 covers 9 to 11.
  const auto first = [&](double middle) { return static_cast<int>(std::ceil(middle - thick / 2.0)); };
  const auto whole = [](double v) { return static_cast<int>(std::lround(v)); };
  // Upright and level lines become boxes with sharp edges. The far end is left out: from 10 to 20
  // covers 10 to 19, so lines that follow each other don't blend twice where they meet.
  if (y1 == y2)
    return blend_box(dc, {whole(std::min(x1, x2)), first(y1), whole(std::abs(x1 - x2)), thick}, c, opacity);
  if (x1 == x2)
    return blend_box(dc, {first(x1), whole(std::min(y1, y2)), thick, whole(std::abs(y1 - y2))}, c, opacity);
  QColor ink(pixel_of(c));
  ink.setAlpha(opacity);
  slanted_line(dc, x1, y1, x2, y2, QPen(ink, width, Qt::SolidLine, Qt::FlatCap));
}

colour colour_at(const device_context* dc, int x, int y) {
  if (!dc->behind) return rgb(255, 255, 255);
  // Takes the surface's lock, which can't be taken twice by one thread: don't call this while a
  // canvas on the same surface is alive.
  std::lock_guard hold(dc->behind->lock);
  const QImage& image = dc->behind->image;
  return image.valid(x, y) ? colour_of(reinterpret_cast<const QRgb*>(image.constScanLine(y))[x])
                           : rgb(255, 255, 255);
}
