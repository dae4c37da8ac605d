// Texts: measured, fitted and painted with the same widths.
#include <QGlyphRun>
#include <QRawFont>
#include <cmath>
#include <utility>

#include "bars.h"
#include "glyphs.h"

// Measures texts and paints them, with every step from one character to the next taken from
// `pacing`, so that what was measured is what appears. put_text chooses the way: bars, paper,
// turned or level. On a surface, glyphs are blended into the pixels at once. On a device, letters
// gather in dc->waiting and go out as one glyph run when painter_of or end_painting calls
// put_down_letters.
static const font& font_of(const text_style& style) { return style.face ? *style.face : standard_font(); }

// How far each character of a text moves on.
struct pacing {
  explicit pacing(const text_style& style)
      : style(style), advance(font_of(style).metrics.advance), bars(bars_of(font_of(style)) != 0) {}

  // Call it once for each character, from left to right, with a new pacing for each pass, as it
  // counts the blanks. The unsigned parameter keeps characters above 127 from becoming negative
  // indexes.
  int operator()(unsigned char c) {
    if (bars) return advance[c];  // they would no longer be read
    int step = advance[c] + style.character_extra;
    if (c == ' ' && style.blanks > 0) {  // what can't be shared evenly goes to some blanks, a pixel each
      // The difference of two rounded totals, so that nothing is lost: 7 pixels over 3 blanks give
      // 2, 2 and 3.
      step += style.blank_extra * (seen + 1) / style.blanks - style.blank_extra * seen / style.blanks;
      seen++;
    }
    return step;
  }

  const text_style& style;
  const std::uint16_t* advance;
  bool bars;
  int seen = 0;
};

static int length_of(const char* text, int length) {
  if (!text) return 0;
  // A negative length means up to the closing zero; any other is taken as given.
  return length < 0 ? static_cast<int>(std::strlen(text)) : length;
}

int width_of(const device_context* dc, const char* text, int length) {
  pacing step(dc->style);
  int width = 0;
  for (int i = 0, n = length_of(text, length); i < n; i++) width += step(text[i]);
  return width;
}

int how_many_fit(const device_context* dc, const char* text, int width, int length) {
  pacing step(dc->style);
  const int n = length_of(text, length);
  for (int i = 0; i < n; i++) {
    width -= step(text[i]);
    // With steps of 10, a width of 25 holds 2 characters and 30 holds exactly 3.
    if (width < 0) return i;
  }
  return n;
}

static void lay(const canvas& on, const QRect& part, const glyph& g, int x, int y, QRgb ink) {
  const int left = std::max(x, part.left()), right = std::min(x + g.width, part.right() + 1);
  const int top = std::max(y, part.top()), bottom = std::min(y + g.depth, part.bottom() + 1);
  for (int row = top; row < bottom; row++) {
    // Shifted back by x, so that the same column number serves the glyph and the surface: column x
    // reads the first value of the glyph's row.
    const unsigned char* cover = g.cover + std::size_t(row - y) * g.width - x;
    QRgb* to = on.row(row);
    for (int i = left; i < right; i++) {
      if (cover[i] == 255) {
        to[i] = ink;
      } else if (cover[i]) {
        to[i] = mix(to[i], ink, cover[i]);
      }
    }
  }
}

static void paint_level(device_context* dc, int x, int y, const char* text, int n) {
  const font& f = font_of(dc->style);
  const QRgb ink = pixel_of(dc->style.ink);
  const int width = width_of(dc, text, n), over = f.height;  // slanted letters and accents reach over
  // The wider area lets overhanging parts be painted and puts them into the changed area as well.
  canvas on(dc, QRect(x - over, y - over / 4, width + 2 * over, f.height + over / 2));
  for (const QRect& part : on) {
    pacing step(dc->style);
    int at = x;
    for (int i = 0; i < n && at <= part.right() + over; i++) {
      const unsigned char c = text[i];
      // Characters far to the left of the part aren't painted but still take their step below, or
      // the rest would shift and the blanks be miscounted.
      if (c != ' ' && at >= part.left() - over) {
        const glyph& g = glyph_of(f, c);
        lay(on, part, g, at + g.left, y + f.metrics.ascent - g.top, ink);
      }
      at += step(c);
    }
  }
}

// Turned texts: the corner stays in its place, and the line goes up to the right.
static void paint_turned(device_context* dc, int x, int y, const char* text, int n) {
  const font& f = font_of(dc->style);
  const QRgb ink = pixel_of(dc->style.ink);
  // The escapement is in tenths of a degree. At 900, `along` is 0 and `up` is 1: letters climb
  // from the corner, with their baseline one ascent to its right.
  const double angle = f.escapement * M_PI / 1800, along = std::cos(angle), up = std::sin(angle);
  // A square this far to all sides holds the text at any angle.
  const int reach = width_of(dc, text, n) + 2 * f.height;
  canvas on(dc, QRect(x - reach, y - reach, 2 * reach, 2 * reach));
  for (const QRect& part : on) {
    pacing step(dc->style);
    double at = 0;
    for (int i = 0; i < n; i++) {
      const unsigned char c = text[i];
      const glyph& g = glyph_of(f, c);
      const double base = f.metrics.ascent;
      // `at` stays unrounded, and each letter is rounded from the corner, so errors don't add up
      // along the line.
      lay(on, part, g, x + static_cast<int>(std::lround(at * along + base * up)) + g.left,
          y + static_cast<int>(std::lround(base * along - at * up)) - g.top, ink);
      at += step(c);
    }
  }
}

// The same font from Qt, which puts only installed fonts into a PDF file as text. It belongs to the thread
// that opened it.
static QRawFont letters_of(const font& f) {
  static thread_local std::vector<std::pair<const font*, QRawFont>> opened;
  // Fonts are told apart by their address, so a font must not be replaced by another at the same
  // place. Beyond 32 the one opened first is dropped; copies already handed out stay valid.
  for (const auto& known : opened)
    if (known.first == &f) return known.second;
  need_application();
  QFont wanted(QString::fromLatin1(family_name(f)));
  wanted.setPixelSize(100);
  wanted.setBold(f.bold);
  wanted.setItalic(f.italic);
  wanted.setHintingPreference(QFont::PreferNoHinting);
  QRawFont letters = QRawFont::fromFont(wanted);
  letters.setPixelSize(f.em);
  if (opened.size() >= 32) opened.erase(opened.begin());
  opened.emplace_back(&f, letters);
  return letters;
}

static void move_to_corner(QPainter& painter, QPoint corner, const font& f) {
  painter.translate(corner);
  // Qt turns clockwise for positive angles, hence the minus.
  painter.rotate(-f.escapement / 10.0);
}

void put_down_letters(device_context* dc) {
  if (dc->waiting.numbers.isEmpty()) return;
  // Emptied before painting, so the same letters can't go out twice. There is an active painter by
  // now, because paint_on_paper gets one before it collects anything.
  const waiting_letters all = std::exchange(dc->waiting, {});
  const font& f = *all.face;
  QGlyphRun run;
  run.setRawFont(letters_of(f));
  run.setGlyphIndexes(all.numbers);
  run.setPositions(all.places);

  QPainter& painter = *dc->painter;
  painter.save();
  move_to_corner(painter, all.corner, f);
  painter.setPen(QColor(all.ink));
  // The places count from the top of the line, while a glyph run is placed by its baseline.
  painter.translate(0, f.metrics.ascent);
  // Widens the letters and also the distances between them, which paint_on_paper divided by the
  // same stretch: a letter due at 30 with a stretch of 1.5 is stored at 20 and lands at 30 again.
  painter.scale(f.stretch, 1);
  painter.drawGlyphRun(QPointF(0, 0), run);
  painter.restore();
}

// Paints at once, while the letters still wait, so paper and underline end up beneath them. Call
// it only after painter_of has succeeded.
static void paint_under_text(device_context* dc, QPoint corner, int width) {
  QPainter& painter = *dc->painter;
  const font& f = font_of(dc->style);
  painter.save();
  move_to_corner(painter, corner, f);
  if (dc->style.opaque) painter.fillRect(QRect(0, 0, width, f.height), QColor(pixel_of(dc->style.paper)));
  if (f.underline)
    painter.fillRect(QRect(0, f.underline_top, width, f.underline_depth), QColor(pixel_of(dc->style.ink)));
  painter.restore();
}

// Printers and PDF files get real text: letters of the font, each where our widths put it.
static void paint_on_paper(device_context* dc, int x, int y, const char* text, int n) {
  const font& f = font_of(dc->style);
  const QRgb ink = pixel_of(dc->style.ink);
  const bool more_than_letters = dc->style.opaque || f.underline;
  waiting_letters& all = dc->waiting;
  // Letters join the waiting run when font and ink are the same, even on another line. A turned
  // text needs its own corner to turn about, and one with paper or underline has to come after
  // what was there before.
  if (all.numbers.isEmpty() || all.face != &f || all.ink != ink || f.escapement || more_than_letters) {
    // Also puts down the run so far, which the assignment below would otherwise throw away.
    if (!painter_of(dc)) return;
    if (more_than_letters) paint_under_text(dc, {x, y}, width_of(dc, text, n));
    all = {&f, ink, {x, y}};
  }
  pacing step(dc->style);
  // The step is part of the loop, so a character without a glyph still takes up its width.
  for (int i = 0, at = x - all.corner.x(); i < n; at += step(text[i++]))
    if (const unsigned number = glyph_number(f, text[i])) {
      all.numbers.append(number);
      all.places.append(QPointF(at / f.stretch, y - all.corner.y()));
    }
}

void put_text(device_context* dc, int x, int y, const char* text, int length) {
  const int n = length_of(text, length);
  if (!n) return;
  const font& f = font_of(dc->style);
  // Bars come first, as they are painted by the same call on surfaces and devices.
  if (const int bars = bars_of(f)) return paint_bars(dc, bars, f, x, y, text, n);
  if (dc->device) return paint_on_paper(dc, x, y, text, n);
  if (f.escapement) return paint_turned(dc, x, y, text, n);
  const int width = dc->style.opaque || f.underline ? width_of(dc, text, n) : 0;
  // Paper, letters, underline: in another order the paper would cover the text. Each takes the
  // lock by itself, so only a paint_scope makes them appear together.
  if (dc->style.opaque) fill_box(dc, {x, y, width, f.height}, find_brush(dc->style.paper));
  paint_level(dc, x, y, text, n);
  if (f.underline)
    fill_box(dc, {x, y + f.underline_top, width, f.underline_depth}, find_brush(dc->style.ink));
}
