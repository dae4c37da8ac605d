// Which cells a clerk has typed himself. When a wrong name, item or lot is put right, those stay, and all
// that the wrong one has brought gives way to what the right one brings:
//
//   const typed_cells his({at.cost, at.account}, line);   // while the wrong one stands there
//   fill_line(m, line);
//   his.put(line);
//
// What he has emptied is the usual again: the field's function puts that there, and it counts as nobody's.
// Whoever wants none types 0.
//
// A screen that takes part has a hidden prompt whose label begins with "@TY", and another one in each list.
// It tells the cells by their labels, so it goes where its line goes. In the document's `fields` it is a row
// like any other: a filed document still knows what was typed. On the copy of a line (Ctrl+G) it holds until
// other goods are typed there.
#pragma once
#include <functional>
#include <vector>
#include "fields.h"
#include "slotio/typed_marks.h"

struct document_block;

bool is_typed(field, int line = 1);   // and it stands there still
// He is emptying it, or has emptied what a filed document says there: that was wrong, and doesn't come back
// with the right name.
bool is_emptied(field, int line = 1);
bool was_typed(field, int line = 1);  // what the current field showed until he typed over it
bool was_ever_typed(field, int line = 1);  // whatever stands there since: an order's unit may have changed it
int account_typed_above(field, int line);  // the nearest line where he has typed one; 0: none
bool is_typed_after(field, field other, int line = 1);
void mark_typed(field, int line = 1);  // an empty one is nobody's
void renew_mark(field, int line);      // likewise, but it is as old as what he had typed there before
void mark_typed_first(field, int line);  // likewise, but before all that he has typed beside it
// Before an order is named on the line: its quantity isn't that one's, though nobody has typed it on a copy.
void mark_as_own(field ordered, field delivered, int line);
// A figure that was typed gives way to one that is typed beside it, such as a price to an amount. When that
// was a mistake, and is emptied, the first one comes back.
void give_way(field, field to, int line);
void set_aside(field, int line);  // likewise, whether or not it was typed
bool has_given_way(field, int line);
bool has_given_way_before(field, field typed, int line);  // so that it isn't the cause
bool take_back(field, int line);  // false: there was none
void forget_given_up(field, int line = 1);  // it was the wrong name's, say
// Cells that tell the same in other words, as the price and the amount of a line do: what was typed into
// each, as long as nobody has emptied it, in the order in which that was typed.
struct kept_figure {
  field at;
  amount figure, quantity;  // of the goods that it is for
};
std::vector<kept_figure> kept_figures(field beside, int line);
void keep_figures(field beside, const std::vector<kept_figure>&, int line);
// What nobody had typed, as the quantity that a bill of materials tells, is the usual: by the function of the
// field that is typed over. It comes back there when that was a mistake, and is emptied.
void keep_usual(field, int line);
bool put_usual_back(field, int line);  // false: there was none
bool is_usual(field, int line);        // stands there again, also where a clerk has typed it
void forget_usual(field, int line);
// What would come back there, the usual or what has given way, is another figure now, as for more acres.
void change_kept(field, int line, const std::function<std::string(const std::string&)>& changed);
// He has typed the figure itself, and it doesn't follow from `other`, which he typed later.
bool is_typed_itself(field, field other, int line);
void forget_typed(field, int line = 1);
// Another line takes the place of the one in which the clerk has typed, and shows what he has.
void hand_on_marks(field in_lines, int from, int to);
// Before other goods are named: "Garden rake, red" says what the wrong ones are, though a clerk has typed the
// end of it. `usual`: what they are called.
void forget_words_of(const std::string& usual, field description, int line);
std::string marks_of(const char* label, const std::string& text);  // for one that is made without its screen
// A document that was named by mistake has brought its customer or vendor, `owner`: he goes when the right
// one is named, unless somebody has typed him or filed him with this document.
bool goes_with_wrong(const document_block&, field name, mlDMA owner);
std::vector<field> typed_beside(field, int line = 1);  // all in the same head, or on that line of its list

// While this lives the cell is converted: what he has typed there is still his afterwards, and as old.
struct conversion {
  explicit conversion(field converted, int on_line = 1)
      : at(converted), line(on_line), was_typed(is_typed(at, line)) {}
  ~conversion();
  conversion(const conversion&) = delete;
  conversion& operator=(const conversion&) = delete;
  const field at;
  const int line;
  const bool was_typed;
};

class typed_cells {
 public:
  typed_cells(const std::vector<field>&, int line = 1);  // those of them that he has typed
  bool has(field) const;
  void put(int line = 1) const;

 private:
  struct cell {
    field at;
    std::vector<std::pair<std::string, mlDMA>> values;  // with those behind it: an account's centres and job
  };
  std::vector<cell> cells;
};

// While this lives, the field that was typed over has its former text again.
struct former_text {
  explicit former_text(field typed_over, int on_line = 1)
      : at(typed_over), line(on_line), typed(at.text(line)) {
    if (at.is_current()) at.put(current_pws()->before_text, line);
  }
  ~former_text() { at.put(typed, line); }
  former_text(const former_text&) = delete;
  former_text& operator=(const former_text&) = delete;
  const field at;
  const int line;
  const std::string typed;
};
