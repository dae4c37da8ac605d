// Screens that a program works as their user would, unseen: it fills fields by their labels, their functions
// run, and every rule of the screen holds. A question counts as answered with No. Only what filing depends on
// is asked: whether the customer may exceed his credit limit, for instance.
//
//   driven_screen order("KO", "ko");
//   order.put("NM", "DESMOTEK");
//   order.put("IN", "ROSE", 1);
//   if (!order.file()) tell(order.why());         the screen closes with the scope, filed or not
//
// Texts are as the screen's record holds them: a date MMDDYYYY, an amount with its decimals implied.
#pragma once
#include <functional>
#include <optional>
#include <utility>

#include "alerts/overheard.h"
#include "modules/document/records.h"
#include "screen/workspace.h"

class driven_screen {
 public:
  driven_screen(const char* name, const char* module);
  ~driven_screen();
  driven_screen(const driven_screen&) = delete;

  explicit operator bool() const { return form != nullptr; }
  bool put(const char* label, const std::string& text, int line = 1);  // false: it was refused
  bool put_as_agreed(const char* label, const std::string& text);  // the user is asked what the screen asks
  // Only what differs, so that a document which is filed again stays as it was.
  void put_changed(const char* label, const std::string& text, int line = 1);
  bool put_price(const char* label, amount price, int line);           // 4 decimals, whichever the field has
  void put_quietly(const char* label, const std::string& text, int line = 1);    // no function runs
  void put_whole(const char* label, const std::string& lines);                   // likewise, parted by 0xFF
  void put_linked(const char* label, const std::string& text, mlDMA, int line);  // likewise
  void reorder(const char* column, const std::vector<int>& lines);  // line n becomes what lines[n - 1] was
  void remove_line(const char* column, int line);  // of the list that has this column; no function runs
  std::string text(const char* label, int line = 1) const;
  bool is_typed(const char* label, int line = 1) const;  // by a clerk, or with put()
  int lines(const char* label) const;
  column texts(const char* label) const;  // of all lines

  // True: done. They ask the user what that depends on, but for those inside a change.
  bool remove(char how = 'D');  // deletes the stored document on the screen, or voids it: 'V'
  bool file();                  // it stands in the books
  // Files what `fill` types, in one change with what it does on `other`, which is opened first: all stays as
  // it was when this is refused, or `fill` gives false. It runs again, on blank screens, when the user agrees
  // to what either screen has asked. `keep` comes last, in the same change, for what no field shows.
  bool file(const std::function<bool()>& fill, driven_screen* other = nullptr,
            const std::function<bool()>& keep = nullptr);
  void let_go();       // what was typed is dropped, and the document is free at once
  std::string number;  // under which it was filed
  std::string
  why();  // what the screen has told or asked since the last look; "": nothing, and nothing failed

 private:
  void open();
  void close();
  bool file_once();
  bool remove_once(char how);
  bool failed();  // gives false
  bool agrees();  // the user, to what kept the document from being filed or removed

  PWS* form = nullptr;
  std::optional<in_use> kept;
  const char *name, *module;
  overheard_alerts told;
};

// Prints with a print program: "P;NAME" on a printer, "F;PATH" into a text file, "" as the station does.
// `fields` are those of its launch screen. False: it hasn't printed, and the user knows why.
struct launch_field {
  const char* label;
  std::string text;
  int line = 1;
};
bool run_print_program(const char* program, const std::vector<launch_field>& fields,
                       const std::string& destination);
