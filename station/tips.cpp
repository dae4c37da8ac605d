/*
 * Shows a short text beside the mouse once it has rested for rest_ms. Offers and withdrawals may
 * come from any thread: they set the flag `offered` and post the rest to the main thread, which
 * alone touches the timer and the layer. An offer first takes down what was there, then starts the
 * timer; when that ends, the text is broken into lines and painted on a new layer.
 */
#include "tips.h"
#include <sstream>
#include <utility>
#include "platform/main_thread.h"
#include "platform/windows.h"

namespace {

constexpr int rest_ms = 550, widest = 420;
constexpr colour ground = rgb(44, 56, 72), ink = rgb(255, 255, 255);

std::atomic<bool> offered{false};
int timer = 0;  // these two belong to the main thread
layer* shown = nullptr;

int width_in(const font* letters, const std::string& text) {
  int width = 0;
  for (const unsigned char c : text) width += metrics_of(letters).advance[c];
  return width;
}

std::vector<std::string> broken_into_lines(const std::string& text, const font* letters, int room) {
  std::vector<std::string> lines;
  std::istringstream in(text);
  for (std::string paragraph; std::getline(in, paragraph);) {
    // A paragraph begins a line even when it has no words, so an empty one stays as a gap. A word
    // wider than the room isn't cut: it gets a line of its own.
    std::istringstream words(paragraph);
    lines.emplace_back();
    for (std::string word; words >> word;) {
      if (lines.back().empty())
        lines.back() = word;
      else if (width_in(letters, lines.back() + ' ' + word) <= room)
        lines.back() += ' ' + word;
      else
        lines.push_back(word);
    }
  }
  return lines;
}

// Below the mouse, or above it at the window's lower edge.
void show(window* w, int x, int y, int zoom, const std::string& text) {
  const int height = 15 * zoom / 100, margin = 7 * zoom / 100, pointer = 22 * zoom / 100;
  const box room = place_of(w);
  font* const letters = find_font({.height = height});
  const auto lines = broken_into_lines(text, letters, std::min(widest * zoom / 100, room.width) - 2 * margin);
  box at{0, 0, 0, 2 * margin + height * static_cast<int>(lines.size())};
  for (const std::string& line : lines) at.width = std::max(at.width, width_in(letters, line) + 2 * margin);
  at.x = std::max(std::min(x, room.width - at.width), 0);
  // At zoom 100, a tip 40 deep for y = 570 in a window 600 deep would end at 632, so it goes up to
  // 570 - 7 - 40 = 523.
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
      // A key may have withdrawn it before it got here.
      if (offered && is_open(w)) show(w, x, y, zoom, text);
    });
  });
}

void withdraw_tip() {
  // Only the first withdrawal after an offer posts anything, so it costs little to call this for
  // each key.
  if (offered.exchange(false)) post_to_main(take_down);
}
