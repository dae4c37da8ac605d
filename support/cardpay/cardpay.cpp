/*
 * Runs a card transaction on the chosen terminal and waits a limited time for its answer. transact
 * picks the driver, and ask_terminal starts a thread in talk; the two share an exchange whose
 * state is settled once, either by the answer or by the caller who gives up. Whoever comes second
 * has to follow: an answer just in time is still used, and an approval that comes too late is
 * taken back. card_start chooses among the terminals added so far, so they must be added before it
 * runs.
 */
#include "cardpay.h"
#include <string.h>
#include "alerts/alerts.h"
#include "platform/locks.h"
#include "rightskit/rightskit.h"
#include "textops/textops.h"

namespace {

template <std::size_t size>
void put(char (&to)[size], const char* text) {
  text_copy_max(to, text, size - 1);
}

constexpr const char* unknown = "UNKNOWN";  // in place of a reference

bool is(const char* text, const char* what) { return !text_compare_nocase(text, what); }

struct test_terminal : card_terminal {
  const char* name() const override { return "TEST"; }
  void run(card_txn& t) override {
    const std::string_view amount = t.amount;
    // These types refer to an earlier transaction, so without its reference they are declined.
    const bool needs_reference = is(t.type, "VOID") || is(t.type, "FORCE") || is(t.type, "ADJUSTMENT");
    put(t.result, amount.ends_with(".01") || (needs_reference && !*t.reference) ? "DECLINED"
                  : amount.ends_with(".02")                                     ? "TIMEOUT"
                  : amount.ends_with(".03") || breaks_off(t)                    ? "ERROR"
                                                                                : "ACCEPT");
    if (!card_approved(t)) return;
    put(t.reference, ("TEST" + std::to_string(++approvals)).c_str());
    if (!*t.card_type) put(t.card_type, "TEST");
  }
  // Lets the case of doubt be tried: for 12.04 `run` answers "ERROR", this throws, and run_on then
  // marks the reference as unknown.
  void reverse(const card_txn& t) override {
    if (breaks_off(t)) throw std::runtime_error("no line");
  }
  // Whether the card was charged stays unknown.
  static bool breaks_off(const card_txn& t) { return std::string_view(t.amount).ends_with(".04"); }
  int approvals = 0;
} built_in;

struct driver {
  card_terminal* terminal = nullptr;
  int patience_ms = card_patience_ms;
};

// drivers_lock guards the list and the choice and is held briefly. terminal_lock is held for a
// whole talk with a terminal, so that one transaction runs at a time; it also keeps the count of
// test approvals right.
owner_lock drivers_lock, terminal_lock;
std::vector<driver> drivers{{&built_in}};
driver chosen;

driver chosen_driver() {
  const lock_scope hold(drivers_lock);
  return chosen;
}

void note(const card_txn& t, const char* remark = "") {
  char line[200];
  // Each precision is one less than the size of its field. With the longest remark used here the
  // line comes to 135 characters, so it fits. The card's number is left out on purpose of what is
  // logged.
  std::snprintf(line, sizeof line, "Card %.29s %.11s, invoice %.19s: %.9s %.19s%s", t.type, t.amount,
                t.invoice, t.result, card_approved(t) ? t.reference : "", remark);
  log_line(line);
}

void run_on(card_terminal* terminal, card_txn& t) {
  // A terminal that returns without setting a result thus counts as failed.
  put(t.result, "ERROR");
  try {
    terminal->run(t);
  } catch (...) {  // what it has to tell may hold the card's number
    put(t.result, "ERROR");
  }
  try {
    // "DECLINED" needs no reversal; these two leave open whether the card was charged.
    if (is(t.result, "ERROR") || is(t.result, "TIMEOUT")) terminal->reverse(t);
  } catch (...) {
    put(t.reference, unknown);
    note(t, ", and it couldn't be reversed");
  }
}

// One transaction, shared by the task and the thread that talks to the terminal.
struct exchange {
  enum states { waiting, answered, given_up };
  card_txn t;
  card_terminal* terminal;
  std::atomic<states> state{waiting};

  bool settle(states to) {
    // Only the change from `waiting` succeeds, so of the two sides exactly one gets true, even if
    // they come at the same moment.
    states before = waiting;
    return state.compare_exchange_strong(before, to);
  }
  // Runs when the last of the two sides lets go. explicit_bzero is used because a plain memset of
  // dying memory may be optimized away.
  ~exchange() { explicit_bzero(&t, sizeof t); }
};

// The cashier was told that the card didn't go through, so nothing may stay charged.
void take_back(exchange& e) {
  note(e.t, ", too late");
  if (is(e.t.type, "VOID") || is(e.t.type, "ADJUSTMENT")) return;
  // The reference that the approval left in `t` tells the terminal what to void.
  put(e.t.type, "VOID");
  run_on(e.terminal, e.t);
  note(e.t);
}

void talk(void* argument) {
  // Takes over the share that ask_terminal allocated, so the exchange outlives a caller who has
  // given up.
  const std::unique_ptr<std::shared_ptr<exchange>> share(static_cast<std::shared_ptr<exchange>*>(argument));
  exchange& e = **share;
  const lock_scope hold(terminal_lock);
  // The caller gave up while this thread waited for the lock. The terminal hasn't been asked, so
  // there is nothing to take back.
  if (e.state == exchange::given_up) return;
  run_on(e.terminal, e.t);
  if (e.settle(exchange::answered))
    wake(&e.state);
  else if (card_approved(e.t))
    take_back(e);
}

void ask_terminal(const driver& d, card_txn& t) {
  const auto e = std::make_shared<exchange>();
  // The thread works on a copy, because the caller's transaction may be gone by the time a late
  // answer comes.
  e->t = t;
  e->terminal = d.terminal;
  auto share = std::make_unique<std::shared_ptr<exchange>>(e);
  // If no thread starts, the share is still owned here and is freed, and the result stays the
  // "ERROR" that transact has put in.
  if (!start_thread("card terminal", talk, share.get())) return;
  static_cast<void>(share.release());
  wait_until(
      &e->state, [&] { return e->state == exchange::answered; }, d.patience_ms);
  // The wait may have ended just as the answer came. settle decides: if it fails, the answer is
  // complete and is copied below.
  if (e->settle(exchange::given_up)) {
    put(t.result, "TIMEOUT");
    put(t.reference, unknown);
  } else {
    t = e->t;
  }
}

void transact(card_txn* t) {
  const driver d = chosen_driver();
  put(t->result, d.terminal ? "ERROR" : "NO TERM");
  if (d.terminal) ask_terminal(d, *t);
  // Only now, since the terminal needed the whole number; the thread has wiped, or will wipe, its
  // own copy.
  mask_card_number(t->card_number, sizeof t->card_number - 1);
  explicit_bzero(t->expiry, sizeof t->expiry);
  explicit_bzero(t->password, sizeof t->password);
  note(*t);
}

}

void add_card_terminal(card_terminal* terminal, int patience_ms) {
  const lock_scope hold(drivers_lock);
  drivers.push_back({terminal, patience_ms});
}

void card_start() {
  char name[100] = "";
  get_setting(nullptr, -1, "CC TERMINAL", name);
  const lock_scope hold(drivers_lock);
  chosen = {};
  // The loop doesn't stop at a match, so of several terminals with one name the last added is
  // chosen. Without a match the choice stays empty, and transact answers "NO TERM".
  for (const driver& d : drivers)
    if (is(name, d.terminal->name())) chosen = d;
}

void card_sale(card_txn* t) { transact(t); }
void card_return(card_txn* t) { transact(t); }
void card_void(card_txn* t) { transact(t); }
void card_preauth(card_txn* t) { transact(t); }
void card_adjust(card_txn* t) { transact(t); }
void card_debit(card_txn* t) { transact(t); }

void card_setup(card_txn*) {
  const card_terminal* terminal = chosen_driver().terminal;
  show_alert(alert::refusal, !terminal ? "No card terminal is set up. The setting CC TERMINAL names it."
                             : terminal == &built_in
                                 ? "Card terminal: TEST. It charges nothing."
                                 : ("Card terminal: " + std::string(terminal->name())).c_str());
}

bool card_approved(const card_txn& t) { return is(t.result, "ACCEPT"); }
bool card_in_doubt(const card_txn& t) { return !card_approved(t) && is(t.reference, unknown); }

// On a stripe the number ends at '^' or '='; what follows is no part of it.
char* mask_card_number(char* text, int max) {
  constexpr int shown = 4;
  if (!*text) return text;
  const std::size_t length = std::strlen(text), number = std::strcspn(text, "^=");
  const bool masked = std::strchr(text, '*');
  char kept[shown + 2] = "*";
  int digits = 0;
  for (std::size_t n = 0; n < number; ++n) {
    if (text[n] < '0' || text[n] > '9') continue;
    // `kept` is the star and a window of four digits: from the fifth digit on, the window moves
    // left by one and the new digit goes last. "4111111111111234" ends as "*1234".
    if (++digits > shown) std::memmove(kept + 1, kept + 2, shown - 1);
    kept[std::min(digits, shown)] = text[n];
  }
  // Four digits without a star would be the whole input, so only "*" is left. With a star they are
  // an earlier result: "*1234" stays "*1234", and masking twice does no harm.
  if (digits < (masked ? shown : shown + 1)) kept[1] = 0;
  // The result is shorter than the number, whose last digits would otherwise stay in the buffer
  // behind the NUL.
  explicit_bzero(text, length);
  return text_copy_max(text, kept, max);
}
