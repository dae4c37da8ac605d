// What windows and printers give a drawing context to paint on.
//
// A window keeps a surface. Tasks paint into its image from their threads; the window's thread copies what
// has changed to the screen:
//
//   auto behind = create_surface(width, depth, ask_for_update, window);
//   device_context* dc = create_surface_context(behind);               as many as wanted
//   copy_changes(*behind, [&](const QImage& image, const QRect& part) { painter.drawImage(part, image, part);
//   });
//
// A printer or PDF file is any QPaintDevice: create_device_context. Painting on it starts with the first
// call, or with painter_of; new pages are begun on the device itself.
#pragma once
#include <QImage>
#include <QPaintDevice>
#include <QPainter>
#include <QRect>
#include <mutex>

class QGuiApplication;

struct device_context;

struct surface {
  QImage image;             // opaque, in pixels of the device
  mutable std::mutex lock;  // held for the length of one drawing call; nobody waits inside
  QRect changed;            // since the window's thread last copied
  int per_inch = 96;
  int scopes = 0;                        // paints that are to appear together
  bool told = false;                     // the window knows of the change
  std::atomic<bool> missed{false};       // the window came while somebody painted, and is told again
  void (*tell)(void* window) = nullptr;  // called on the painting thread: it posts and returns
  void* window = nullptr;
};

std::shared_ptr<surface> create_surface(int width, int depth, void (*tell)(void*) = nullptr,
                                        void* window = nullptr);
void resize_surface(surface&, int width, int depth);  // what both sizes share stays, the rest is white

// Gives what has changed, nothing when nothing has. False when a task is in the middle of a paint: `tell` is
// called at its end. `at_once` takes it as it is, for a window that must show something now.
bool copy_changes(surface&, const std::function<void(const QImage&, const QRect&)>& copy,
                  bool at_once = false);

device_context* create_surface_context(std::shared_ptr<surface>);
device_context* create_device_context(QPaintDevice*);  // the device stays the caller's and outlives it
QPainter* painter_of(device_context*);                 // null when the device refuses
void end_painting(device_context*);                    // the document is finished; the context stays

// Printers and windows need Qt's application object. Starts it on the calling thread when nobody has,
// without a display where there is none.
void need_application();
QGuiApplication* create_application();
