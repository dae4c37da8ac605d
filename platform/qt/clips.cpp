// Clips: which part of its picture a context paints on.
#include "context.h"

region* create_region(box b) { return new region{QRegion(rect_of(b))}; }

void destroy_region(region* r) { delete r; }

// A device keeps its own copy of the clip.
static void clip_changed(device_context* dc) {
  if (!dc->painter || !dc->painter->isActive()) return;
  // The waiting letters came in under the old clip, which the painter still has at this point.
  put_down_letters(dc);
  if (dc->clipped) {
    dc->painter->setClipRegion(dc->clip);
  } else {
    dc->painter->setClipping(false);
  }
}

void set_clip(device_context* dc, const region* r) {
  // Null means no clip at all, while an empty region is a clip that shows nothing. The area is
  // copied, so the caller keeps its region.
  dc->clipped = r;
  dc->clip = r ? r->area : QRegion();
  clip_changed(dc);
}

region* copy_clip(const device_context* dc) { return dc->clipped ? new region{dc->clip} : nullptr; }

void clip_to(device_context* dc, box b) {
  dc->clip = dc->clipped ? dc->clip & rect_of(b) : QRegion(rect_of(b));
  dc->clipped = true;
  clip_changed(dc);
}

void clip_out(device_context* dc, box b) {
  constexpr int far = 1 << 20;  // the window may grow under the clip
  if (!dc->clipped) dc->clip = QRegion(-far, -far, 2 * far, 2 * far);
  dc->clip -= rect_of(b);
  dc->clipped = true;
  clip_changed(dc);
}

// Never more than the context itself: on 200 by 100, a clip of 100 by 100 at 150, 50 gives 50 by
// 50 at that corner.
box clip_bounds(const device_context* dc) {
  const device_size size = size_of(dc);
  QRect all(0, 0, size.width, size.depth);
  if (dc->clipped) all = (dc->clip & all).boundingRect();
  return {all.x(), all.y(), all.width(), all.height()};
}

clip_scope::clip_scope(device_context* context) : dc(context), before(copy_clip(context)) {}

clip_scope::~clip_scope() {
  set_clip(dc, before);
  destroy_region(before);
}
