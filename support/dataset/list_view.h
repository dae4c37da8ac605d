// A pick list as the user sees it: a layer over the task's window with heading, titles, rows and a thumb.
#pragma once
#include "platform/windows.h"
#include "pws.h"

class list_view {
 public:
  explicit list_view(PWS* t) : task(t) {}
  PWS* const task;
  pick_list* list = nullptr;
  int marked = 0, top = 0;  // the row with the bar, and the first in sight
  int rows = 0;             // in sight; known after lay_out

  int count() const { return static_cast<int>(list->rows.size()); }
  int last_top() const { return std::max(count() - rows, 0); }
  void move_to(int row);
  void scroll_to(int row) { top = std::clamp(row, 0, last_top()); }

  // Anew whenever rows have come or the window has changed. A whole list is no longer than its rows.
  void lay_out(bool whole);
  struct thumb {
    double share;   // how far down, 0 to 1
    double length;  // of the track; 1: there is none
  };
  void paint(const std::string& state, thumb);
  void close();

  bool is_beside(int x, int y) const {
    return place.width &&
           (x < place.x || x >= place.x + place.width || y < place.y || y >= place.y + place.depth);
  }
  int column_at(int x) const;      // a place of the window; -1: none
  int row_at(int x, int y) const;  // likewise
  bool is_on_titles(int y) const { return y >= place.y + row_depth && y < place.y + first_row_y(); }
  bool is_on_track(int x, int y) const;
  void grip_thumb(int y);        // where it's hit, else in its middle
  double share_at(int y) const;  // to which the gripped thumb is dragged

  std::vector<int> searched_columns() const;

 private:
  struct shown_column {
    int cell, x, width;
  };
  int first_row_y() const { return 1 + 2 * row_depth; }  // under heading and titles
  font* letters(bool strong) const;
  void measure();
  void fit_columns(int percent, int margin);
  void paint_cells(int y, const std::function<std::string(int)>& text, colour ink, bool strong);
  void paint_thumb(thumb, colour);

  std::vector<shown_column> columns;
  std::vector<int> needed;  // width of each cell in the rows measured so far
  int measured = 0, row_depth = 0, grip = 0;
  box place{}, window_place{}, thumb_place{};  // the last one in the layer
  layer* over = nullptr;
  device_context* paper = nullptr;
};
