// An order screen that nobody sees: programs work on it as a clerk would, by its labels and functions.
//
//   hidden_order order;
//   if (!order || !order.show(address, change::yes)) return 0;
//   order.type("OQ", "12", "quantity", line);
//   return order.file();
//
// The thread works for that screen as long as the object lives. What isn't filed then is dropped.
#pragma once
#include <optional>
#include "grko.h"
#include "screen/workspace.h"

// Types into a field of the calling task's screen, and calls the module's function for it, if it has one.
void type_into(const char* module, const char* label, const std::string& text, const char* function,
               int line = 1);

enum class change { no, yes };

class hidden_order {
 public:
  hidden_order();
  ~hidden_order();
  hidden_order(const hidden_order&) = delete;
  explicit operator bool() const { return is_open; }  // the user may open orders

  bool show(mlDMA order, change);  // false, after a message: it can't be had
  // What stands there already isn't typed: most programs send back what they have read.
  void type(const char* label, const std::string& text, const char* function, int line = 1) const;
  bool file() const;  // it stays on the screen
  order_block& block() const { return current_order(); }

 private:
  std::optional<pws_scope> as;
  bool is_open = false;
};
