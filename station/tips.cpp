#include "tips.h"
#include <sstream>
#include <utility>
#include "platform/main_thread.h"
#include "platform/windows.h"

namespace {

constexpr int rest_ms = 550;
constexpr colour ground = rgb(44, 56, 72), ink = rgb(255, 255, 255);

std::atomic<bool> offered{false};
int timer = 0;  // these two belong to the main thread
layer* shown = nullptr;

// Below the mouse, or above it at the window's lower edge.
void show(window* w, int x, int y, int zoom, const std::string& text) {
  const int height = 15 * zoom / 100, margin = 7 * zoom / 100, pointer = 22 * zoom / 100;
  font* const letters = find_font({.height = height});
  std::vector<std::string> lines;
  std::istringstream in(text);
  box at{0, 0, 0, 2 * margin};
  for (std::string line; std::getline(in, line); at.depth += height) {
    int width = 2 * margin;
    for (const char c : line) width += metrics_of(letters).advance[static_cast<unsigned char>(c)];
    at.width = std::max(at.width, width);
    lines.push_back(line);
  }
  const box room = place_of(w);
  at.x = std::max(std::min(x, room.width - at.width), 0);
  at.y = y + pointer + at.depth <= room.depth ? y + pointer : std::max(y - margin - at.depth, 0);
  shown = add_layer(w, at);
  device_context* const paper = create_layer_context(shown);
  {
    const paint_scope together(paper);
    fill_box(paper, {0, 0, at.width, at.depth}, find_brush(ground));
    style_of(paper).face = letters;
    style_of(paper).ink = ink;
    for (std::size_t n = 0; n < lines.size(); ++n)
      put_text(paper, margin, margin + static_cast<int>(n) * height, lines[n].c_str());
  }
  destroy_context(paper);
}

void take_down() {
  stop_timer(std::exchange(timer, 0));
  if (shown) remove_layer(std::exchange(shown, nullptr));
}

}

void offer_tip(window* w, int x, int y, int zoom, std::string text) {
  offered = true;
  post_to_main([=] {
    take_down();
    timer = run_after(rest_ms, [=] {
      timer = 0;
      if (is_open(w)) show(w, x, y, zoom, text);
    });
  });
}

void withdraw_tip() {
  if (offered.exchange(false)) post_to_main(take_down);
}
