// Pictures, and copies between contexts.
#include <QBuffer>
#include <QImageReader>

#include "context.h"

constexpr int longest_side = 32767;  // keeps a damaged size from taking all memory

// Pictures without any transparent pixel are kept as such (RGB32): they are copied by whole rows.
static QImage blank(int width, int depth, QImage::Format format) {
  if (width <= 0 || depth <= 0 || width > longest_side || depth > longest_side) return {};
  return QImage(width, depth, format);
}

static QImage plain(const QImage& image) {
  return image.convertToFormat(image.hasAlphaChannel() ? QImage::Format_ARGB32 : QImage::Format_RGB32);
}

// A null image becomes a null pointer, so callers have one failure to check. The picture is the
// caller's, to be freed with destroy_picture.
static picture* keep(QImage image) { return image.isNull() ? nullptr : new picture{std::move(image)}; }

picture* create_picture(int width, int depth) {
  QImage image = blank(width, depth, QImage::Format_ARGB32);
  image.fill(0);
  return keep(std::move(image));
}

// Lowest byte first: 0x2C 0x01 with size 2 gives 0x01 << 8 | 0x2C = 300.
static std::uint32_t number_at(const uchar* bytes, int size) {
  std::uint32_t value = 0;
  while (size--) value = value << 8 | bytes[size];
  return value;
}

// Pictures that lie in records are a BMP without its file header: that is put before them. It says where the
// pixels begin, behind the information header and its table of colours.
static QByteArray with_file_header(const uchar* bytes, std::size_t count) {
  const auto number = [&](std::size_t at, int size) { return number_at(bytes + at, size); };
  if (count < 16) return {};
  const std::uint32_t header = number(0, 4);
  // The oldest header has 12 bytes, with the bits per pixel at 10 instead of 14 and colours of 3
  // bytes instead of 4.
  const bool old = header == 12;
  if (!old && (count < 40 || header < 16 || header > 124 || header > count)) return {};
  const std::uint32_t bits = number(old ? 10 : 14, 2);
  // With 8 bits, a header of 40 and no count of its own, there are 256 colours: the pixels begin
  // at 40 + 256 * 4 = 1064, or 1078 behind the file header. 64 bits keep a huge count from
  // wrapping round before it is compared.
  std::uint64_t colours = bits <= 8 ? 1u << bits : 0;
  if (header >= 36 && number(32, 4)) colours = number(32, 4);
  std::uint64_t pixels = header + colours * (old ? 3 : 4);
  if (header == 40 && number(16, 4) == 3) pixels += 12;  // three masks stand between
  if (pixels >= count) return {};
  // Type, size of the file, reserved, start of the pixels. They are written lowest byte first, so
  // 0x4D42 becomes "BM".
  const std::uint64_t fields[] = {0x4D42, 14 + count, 0, 14 + pixels};
  const int sizes[] = {2, 4, 4, 4};
  QByteArray whole;
  for (int f = 0; f < 4; f++)
    for (int i = 0; i < sizes[f]; i++) whole += static_cast<char>(fields[f] >> 8 * i);
  return whole.append(reinterpret_cast<const char*>(bytes), static_cast<qsizetype>(count));
}

picture* open_picture(const void* bytes, std::size_t count) {
  if (!bytes || count < 4 || count > 0x7FFFFFF0) return nullptr;
  const auto* first = static_cast<const uchar*>(bytes);
  if (first[0] == 'B' && first[1] == 'M' && (count < 26 || number_at(first + 10, 4) >= count)) return nullptr;
  // This doesn't copy: the caller's bytes need to last until the picture is read, which is done
  // before returning.
  QByteArray data = QByteArray::fromRawData(static_cast<const char*>(bytes), static_cast<qsizetype>(count));
  // A size of header below 256 has three zero bytes after its first. If the header is refused, the
  // data is empty and reading gives no picture.
  if (first[1] == 0 && first[2] == 0 && first[3] == 0) data = with_file_header(first, count);
  QBuffer source(&data);
  QImageReader reader(&source);
  reader.setAutoTransform(true);
  // Asked before decoding, so that a picture too large is refused before its pixels take memory.
  const QSize size = reader.size();
  if (size.width() > longest_side || size.height() > longest_side) return nullptr;
  return keep(plain(reader.read()));
}

static QImage stretched(const QImage& image, int width, int depth) {
  if (image.isNull() || width <= 0 || depth <= 0 || width > longest_side || depth > longest_side) return {};
  if (image.width() == width && image.height() == depth) return image;
  return plain(image.scaled(width, depth, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
}

picture* stretch_picture(const picture* p, int width, int depth) {
  return keep(stretched(p->image, width, depth));
}

// What lies outside the source is transparent.
static QImage taken(const device_context* dc, const QRect& area) {
  if (!dc->behind) return {};
  std::lock_guard hold(dc->behind->lock);
  const QImage& from = dc->behind->image;
  const QRect inside = area & from.rect();
  // Only an area wholly inside has no transparent pixel and can be RGB32.
  QImage image =
      blank(area.width(), area.height(), inside == area ? QImage::Format_RGB32 : QImage::Format_ARGB32);
  if (image.isNull()) return {};
  // A new image holds arbitrary pixels; when all lies inside, the rows below overwrite each of
  // them.
  if (inside != area) image.fill(0);
  for (int y = inside.top(); y <= inside.bottom(); y++) {
    // An area from x = -5 whose inside part begins at 0 is filled from its pixel 5 on.
    auto* row = reinterpret_cast<QRgb*>(image.scanLine(y - area.top())) + inside.left() - area.left();
    std::memcpy(row, reinterpret_cast<const QRgb*>(from.constScanLine(y)) + inside.left(),
                inside.width() * sizeof(QRgb));
  }
  return image;
}

picture* take_picture(const device_context* dc, box b) { return keep(taken(dc, rect_of(b))); }

static void leave_out(QImage& image, QRgb colour) {
  // RGB32 ignores alpha, so a pixel set to 0 would be black there instead of transparent.
  image.reinterpretAsFormat(QImage::Format_ARGB32);
  for (int y = 0; y < image.height(); y++) {
    auto* row = reinterpret_cast<QRgb*>(image.scanLine(y));
    for (int x = 0; x < image.width(); x++)
      if ((row[x] | 0xFF000000) == colour) row[x] = 0;
  }
}

static void put(device_context* dc, const QRect& where, QImage image, const copy_look& look) {
  if (image.isNull() || where.isEmpty() || look.opacity <= 0) return;
  // Done before stretching, which blends neighbours into colours that no longer match. The image
  // is a value of its own, so Qt separates it from the picture's pixels on the first write.
  if (look.leave_out) leave_out(image, pixel_of(look.left_out));
  const unsigned opacity = std::min(look.opacity, 255);
  if (dc->device) {  // the device stretches with its own, finer dots
    if (QPainter* painter = painter_of(dc)) {
      painter->setOpacity(opacity / 255.0);
      painter->drawImage(where, image);
      painter->setOpacity(1);
    }
    return;
  }
  image = stretched(image, where.width(), where.height());
  if (image.isNull()) return;
  const bool whole_rows = opacity == 255 && !image.hasAlphaChannel();
  canvas on(dc, where);
  for (const QRect& part : on) {
    for (int y = part.top(); y <= part.bottom(); y++) {
      // Shifted so that `from` and `to` take the same x, that of the target.
      const auto* from = reinterpret_cast<const QRgb*>(image.constScanLine(y - where.top())) - where.left();
      QRgb* to = on.row(y);
      if (whole_rows) {
        std::memcpy(to + part.left(), from + part.left(), part.width() * sizeof(QRgb));
        continue;
      }
      for (int x = part.left(); x <= part.right(); x++) {
        // Alpha times opacity, rounded: 128 with opacity 100 gives (12800 + 127) / 255 = 50.
        const unsigned weight = opacity == 255 ? qAlpha(from[x]) : (qAlpha(from[x]) * opacity + 127) / 255;
        if (weight == 255) {
          to[x] = from[x];
        } else if (weight) {
          // The alpha is already in the weight, so the colour itself goes in as opaque.
          to[x] = mix(to[x], from[x] | 0xFF000000, weight);
        }
      }
    }
  }
}

void put_picture(device_context* dc, box where, const picture* p, const copy_look& look) {
  if (p) put(dc, rect_of(where), p->image, look);
}

// The source is copied out first: the two may be the same picture, or another thread may copy the other way.
void copy_box(device_context* to, box where, const device_context* from, box what, const copy_look& look) {
  put(to, rect_of(where), taken(from, rect_of(what)), look);
}

box extent_of(const picture* p) { return {0, 0, p->image.width(), p->image.height()}; }

std::uint32_t* pixels_of(picture* p) {
  // From then on put() mixes this picture pixel by pixel instead of copying whole rows.
  p->image.reinterpretAsFormat(QImage::Format_ARGB32);  // the caller may make some transparent
  // Rows of 32-bit pixels have no gaps between them: pixel (x, y) is at y * width + x.
  return reinterpret_cast<QRgb*>(p->image.bits());
}

std::string png_of(const picture* p) {
  QByteArray bytes;
  QBuffer target(&bytes);
  target.open(QIODevice::WriteOnly);
  p->image.save(&target, "PNG");
  return bytes.toStdString();
}

void destroy_picture(picture* p) { delete p; }
