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
};
std::vector<text_piece> pieces_of(std::string_view line);

// What can be read of a line, its pieces parted by a blank. `places` gets where each character stands in it.
std::string readable_text(std::string_view line, std::vector<int>* places = nullptr);

bool chooses_letters(std::string_view line);  // some command names a face, a size or a barcode
bool draws_under(std::string_view line);      // some command draws a bar or box that belongs under all texts

// How positions become columns and lines of plain characters.
struct character_grid {
  int columns = 12, per = 12;  // so many columns for `per` units across
  int lines = 1;               // for each unit down
};

// A piece with the column at which it begins, from 0, and its line.
struct placed_text {
  std::string text;
  int column, line;
  placing how;
};
std::vector<placed_text> place_pieces(std::vector<text_piece>, const character_grid&, int column, int line);

// Writes a text into a line of plain characters. Where something stands already it goes behind all else, so
// that neither is lost and two numbers don't become one. The line ends at `width`.
void put_plain(std::string& line, int column, std::string_view text, std::size_t width);

std::string_view without_trailing_blanks(std::string_view);
std::string_view trimmed(std::string_view);
