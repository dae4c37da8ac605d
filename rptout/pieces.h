// A marked-up line without its letters and colours: the texts that it shows, and where each stands. Files,
// cells and the search are made of this.
#pragma once
#include <string>
#include <string_view>
#include <vector>

enum class placing : char { follows, begins, further, centred, point, ends };

struct text_piece {
  std::string text;
  placing how = placing::follows;
  int at = 0;     // hundredths of what positions count in
  int line = -1;  // the same; -1: as before
  int limit = 0;  // characters, 0: any
  bool bold = false;
};
std::vector<text_piece> pieces_of(std::string_view line);
constexpr const char* centre_item = ",k";  // behind where a text begins on paper: what it's centred on

// A line's texts as the report's statements have printed them, each behind its own position.
std::vector<std::string> statements_of(const std::string& line);

// What can be read of a line, its pieces parted by a blank. `places` gets where each character stands in it.
std::string readable_text(std::string_view line, std::vector<int>* places = nullptr);

// The stretches of a line that are read as they stand, without the blanks around them.
std::vector<std::string_view> stretches_of(std::string_view line);

bool chooses_letters(std::string_view line);  // some command names a face, a size or a barcode
bool draws_under(std::string_view line);      // some command draws a bar or box that belongs under all texts

// How positions become columns and lines of plain characters.
struct character_grid {
  int columns = 12, per = 12;   // so many columns for `per` units across
  int lines = 1, per_down = 1;  // and lines for units down
  bool of_characters = true;    // else of inches or millimetres
  int column_at(int hundredths) const { return static_cast<int>(1ll * hundredths * columns / (per * 100)); }
};

// A piece with the column at which it begins, from 0, and its line.
struct placed_text {
  std::string text;
  int column, line;
  placing how;
  bool bold = false;
};
std::vector<placed_text> place_pieces(std::vector<text_piece>, const character_grid&, int column, int line);

// Writes a text into a line of plain characters, which ends at `width`. Where something stands already it
// goes behind all else, so that neither is lost. A figure that would touch its neighbour gives way by a
// blank, so that two don't read as one; only records of fixed length keep every column.
void put_plain(std::string& line, const placed_text&, std::size_t width, bool fixed_length);

std::string_view without_trailing_blanks(std::string_view);
std::string_view without_outer_blanks(std::string_view);
