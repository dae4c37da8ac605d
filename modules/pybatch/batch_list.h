// The paychecks of a batch before they are filed. Their amounts are everybody's pay: they lie in a file
// without a name, which only this screen can read and which goes with it. In memory is what must be at hand
// of each line.
#pragma once
#include "image.h"
#include "modules/paying/paying.h"
#include "platform/files.h"

constexpr int most_batch_lines = 50000;

// What an employee's record says of his last checks, and what his pay goes by. When it has changed, somebody
// has paid him since, or has put his record right.
struct pay_state {
  std::int64_t last_check = 0, checks_this_month = 0, gross = 0;
  std::size_t record = 0;  // look_of_record
  std::vector<std::int64_t> limits = {};  // counted_toward_limits
  bool operator==(const pay_state&) const = default;
};
pay_state pay_state_of(const record_buffer* employee);

struct batch_line {
  int place = -1;      // of its image in the file; -1: the line is blank
  mlDMA employee = 0;  // 0: likewise
  amount net = 0;
  image_marks marks = {};
  pay_state seen = {};     // when it was computed
  std::string fault = {};  // why the check can't be told
  tax_set typed_taxes = {};  // until the check is computed again
  typed_deductions typed_over = {};
  bool edited = false;  // the user has typed there, be it under another name
};

// Lines count from 1.
struct batch_list {
  batch_list() = default;
  ~batch_list() { disk_close(file); }
  batch_list(const batch_list&) = delete;

  bool create_file();
  void clear();
  int count() const { return static_cast<int>(lines.size()); }
  bool has(int line) const { return line >= 1 && line <= count(); }
  bool holds(mlDMA employee) const {
    return std::ranges::find(lines, employee, &batch_line::employee) != lines.end();
  }
  const batch_line& operator[](int line) const { return lines[static_cast<std::size_t>(line) - 1]; }

  bool read(int line, paycheck_image&) const;  // false: blank, the image is empty
  // Replaces what the line holds, or adds it behind the last one. False: the disk is full or out of order.
  bool write(int line, const paycheck_image&, batch_line);
  void note_edited(int line) { lines[static_cast<std::size_t>(line) - 1].edited = true; }
  void insert_blank(int before);
  void remove(int line);
  void swap_with_next(int line);

  amount total = 0;  // of the net pays
  int checks = 0;    // lines that aren't blank

 private:
  disk_file file = no_file;
  int places = 0;
  std::vector<batch_line> lines;
};
