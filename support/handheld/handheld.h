// The radio-link terminals of the packing area: workers sign on, scan the boxes of orders and invoices as
// packed or loaded, and see which are missing.
//
//   handheld_dialogue terminals;                              one for the port that all of them share
//   serial_write(port, terminals.answer(received, books))     whatever has come, also half a message
//
// A message is the terminal's letter, what was typed or scanned, and CR; an answer the letter and a screen
// text with the terminal's own display commands. A scan reads "*O-1001:3": box 3 of the order 1001, with I
// for invoices.
#pragma once
#include <optional>

// What the dialogue asks of the books. Nothing waits for a document that somebody is editing.
struct box_document {
  bool is_order = true;
  std::string number;
  std::string reference;             // which pallet it belongs on
  std::vector<bool> packed, loaded;  // by box, from 0
};
enum class box_mark { packed, loaded };  // loaded ones are packed too
struct box_books {
  virtual std::string language_of(const std::string& login) = 0;  // "E" or "S"; "": nobody has that name
  virtual std::optional<box_document> find(bool order, const std::string& number) = 0;
  virtual bool mark(const box_document&, int box, box_mark) = 0;  // from 1; false: it's busy
  virtual bool put_packer(const box_document&, int box, const std::string& who) = 0;

 protected:
  ~box_books() = default;
};

std::string box_code(bool order, const std::string& number, int box);  // what a label's bar code says

class handheld_dialogue {
 public:
  std::string answer(std::string_view received, box_books&);

 private:
  enum class place { unknown, login, menu, scan_box, scan_packer, scan_pallet, check_label };
  struct terminal {
    place at = place::unknown;
    bool spanish = false;
    box_document document;  // of the last box scanned,
    int box = 0;
    std::optional<std::string> pallet;  // how its first box is shipped
  };
  static constexpr int most_terminals = 17;

  std::string answer_message(terminal&, std::string_view payload, box_books&);
  std::string sign_on(terminal&, const std::string& name, box_books&);
  std::string choose(terminal&, std::string_view payload);
  std::string scanned_box(terminal&, std::string_view payload, box_books&);
  std::string scanned_pallet(terminal&, std::string_view payload, box_books&);
  std::string checked_label(terminal&, std::string_view payload, box_books&);
  std::string show(terminal&, place);

  terminal terminals[most_terminals];
  std::string unfinished;  // the beginning of a message, the rest of which is still to come
  bool too_long = false;
  bool other_pallet = false;
};
