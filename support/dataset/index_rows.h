// The rows of a pick_source around one place, read in short steps so that the list can see to the keyboard
// between them. `way` is 1 towards the end, -1 towards the start; `until` is a time of clock_ms.
#pragma once
#include <optional>
#include "pick_source.h"

class index_rows {
 public:
  index_rows(const pick_source&, std::vector<pick_row>& rows);  // at the start, none read yet

  bool has_more(int way) const { return is_inside(way > 0 ? back : front); }
  int read(int way, int wanted, std::uint32_t until);  // gives how many have come

  // Jumps. The rows stay as they are until `travel` has arrived; `row` is then the one that was meant.
  void leave_for(double share);  // 0 the first row, 1 the last
  void leave_for(const std::string& typed);
  enum class journey { goes_on, arrived, in_vain };
  journey travel(std::uint32_t until, int* row);

  double share_of(int row);  // about how far along it is

 private:
  struct run {
    const pick_run& told;
    key_range keys;
    enum : std::uint8_t { counts, left_out, undecided } standing;
    double weight = 0;
  };
  struct place {
    int run;
    key_range::element key{};
    bool operator==(const place&) const = default;
  };

  bool is_inside(const place& p) const { return p.run >= 0 && p.run < std::ssize(runs); }
  place edge_of(int run, int way) const;
  std::optional<place> place_of(record_buffer*) const;
  record_ptr listed_at(const place&) const;
  record_ptr step(place&, int way);
  void decide_on();
  void weigh();
  record_ptr step_to_typed();
  int add(record_buffer*, const place&, int way, std::vector<pick_row>&, std::vector<place>&) const;

  const pick_source& source;
  std::vector<run> runs;
  bool weighed = false;
  std::optional<place> probe;  // in the runs on which the first undecided one depends

  std::vector<pick_row>& rows;
  std::vector<place> places;  // of each row
  place front, back;          // as far as was looked

  place target{};
  int target_way = 1;
  struct typed_range : key_range {
    int cut_field;  // its keys are too short for the text: the record's field must tell; 0: they aren't
  };
  std::string typed_text;               // in capitals and without blanks, as keys are
  std::vector<typed_range> typed_keys;  // still to be looked through, the last first; `target.key` is in that
  bool by_text = false;
  bool from_edge = false;  // of the list: nothing lies on the side from which it comes
};

bool find_first(index_rows&);  // reads the first row; false: there is none, or the user has stopped it
