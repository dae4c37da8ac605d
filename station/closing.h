// Asks the open screens to end, as their user would with F9: one at a time, the last one first. On the main
// thread, again and again until it's decided.
#pragma once
#include <map>
#include <string>

struct PWS;

class closing_screens {
 public:
  enum class state {
    asking,
    all_closed,
    called_off,  // a screen has asked its user, and stays
    stuck,       // those that are left have not taken a key for a long time
  };
  state go_on();
  std::string stuck_screens() const;  // their captions, each on a line

 private:
  struct request {
    std::uint32_t since = 0;      // the task last waited for keys, clock_ms
    std::uint16_t questions = 0;  // that it had asked before the last F9
    int tries = 0;
    bool shown = false;
  };
  void ask(PWS*, request&);
  std::map<PWS*, request> requests;
};
