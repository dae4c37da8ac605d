/*
 * Keeps the keys and mouse events that wait for a task in a fixed ring of arrays inside its PWS,
 * and what finds no room there in an overflow list per task. put_key fills the arrays first, and
 * remove_at moves the oldest overflow entry up whenever a full queue loses one, so order holds
 * across both. The arrays are guarded by the task's key_lock, the overflow map by behind_lock,
 * which is taken inside it. blind_typing then judges by time and repetition whether a key belongs
 * to text typed on blindly or is an answer.
 */
#include "key_queue.h"
#include <deque>
#include <unordered_map>
#include "key_codes.h"
#include "keyin_block.h"
#include "platform/windows.h"

constexpr int room = std::extent_v<decltype(PWS::key_queue)>;

static bool is_mouse(int code) { return code >= key::mouse_down && code <= key::wheel_down; }

// The mouse has a place, the keyboard a time.
static void write_at(PWS* task, int place, const queued_key& k) {
  // A key's time is split over the two 16-bit places: 0x0001F000 leaves 0xF000 in x and 1 in y.
  const bool timed = !is_mouse(k.code);
  task->key_queue[place] = k.code;
  task->key_shift_queue[place] = k.shift;
  task->key_x_queue[place] = timed ? static_cast<std::int16_t>(k.typed_at) : k.x;
  task->key_y_queue[place] = timed ? static_cast<std::int16_t>(k.typed_at >> 16) : k.y;
}

static queued_key read_at(const PWS* task, int place) {
  const std::uint16_t code = task->key_queue[place], shift = task->key_shift_queue[place];
  const std::int16_t x = task->key_x_queue[place], y = task->key_y_queue[place];
  if (is_mouse(code)) return {code, shift, x, y};
  // By way of unsigned 16 bits, since a low half such as 0xF000 is stored as a negative number,
  // and its sign bits would overwrite the high half.
  const std::uint32_t high = static_cast<std::uint16_t>(y), low = static_cast<std::uint16_t>(x);
  return {.code = code, .shift = shift, .typed_at = high << 16 | low};
}

// While a station waits for another, its user may type on, or a scanner hand over a whole day. A key that got
// lost there would put all that follow it into the wrong fields: what the queue has no room for waits here.
static owner_lock behind_lock;
static std::unordered_map<const PWS*, std::deque<queued_key>> behind;

static void put_behind(const PWS* task, const queued_key& k) {
  const lock_scope hold(behind_lock);
  behind[task].push_back(k);
}

static queued_key take_from_behind(const PWS* task) {
  const lock_scope hold(behind_lock);
  const auto waiting = behind.find(task);
  if (waiting == behind.end()) return {};
  const queued_key first = waiting->second.front();
  waiting->second.pop_front();
  if (waiting->second.empty()) behind.erase(waiting);
  return first;
}

static bool waits_behind(const PWS* task, int code) {
  const lock_scope hold(behind_lock);
  const auto waiting = behind.find(task);
  return waiting != behind.end() && std::ranges::count(waiting->second, code, &queued_key::code);
}

bool has_been_seen(PWS* task) {
  const lock_scope hold(task->key_lock);
  const bool asks = task->has(flag::waiting_for_keys) && !task->key_count && task->keyin_block;
  return asks && clock_ms() - task->keyin_block->asking_since >= reading_ms;
}

// The caller holds key_lock and the queue isn't empty. Only a full queue can have keys behind it,
// so only then is one fetched; it takes the last place and the count is back at room. Otherwise a
// blank with code 0 goes there and the count stays one lower.
static void remove_at(PWS* task, int place) {
  const bool was_full = task->key_count-- == room;
  for (; place < task->key_count; ++place) write_at(task, place, read_at(task, place + 1));
  const queued_key next = was_full ? take_from_behind(task) : queued_key{};
  write_at(task, task->key_count, next);
  task->key_count += next.code != 0;
}

// Of several moves of the mouse only the newest waits.
void put_key(PWS* task, const queued_key& k) {
  {
    lock_scope hold(task->key_lock);
    // Overflow never holds a move, as one that finds no room is dropped.
    for (int place = 0; k.code == key::mouse_move && place < task->key_count; ++place)
      if (task->key_queue[place] == key::mouse_move) remove_at(task, place);
    if (task->key_count < room)
      write_at(task, task->key_count++, k);
    else if (k.code != key::mouse_move)
      put_behind(task, k);
  }
  signal_event(task->key_event);
}

bool take_key(PWS* task, queued_key* k) {
  lock_scope hold(task->key_lock);
  while (task->key_count > 0) {
    *k = read_at(task, 0);
    remove_at(task, 0);
    if (!k->code) continue;
    task->lower(flag::waiting_for_keys);
    if (is_mouse(k->code)) {
      task->mousex = k->x;
      task->mousey = k->y;
    }
    // Several keys may have come before the task woke once, so the event is raised again for the
    // rest.
    if (task->key_count > 0) signal_event(task->key_event);
    return true;
  }
  return false;
}

queued_key typed_ahead(PWS* task, int behind) {
  const lock_scope hold(task->key_lock);
  // Blanks and mouse events don't use up the count: with A, a move and B waiting, 1 gives B. The
  // overflow isn't searched.
  for (int place = 0; place < task->key_count; ++place)
    if (task->key_queue[place] && !is_mouse(task->key_queue[place]) && !behind--) return read_at(task, place);
  return {};
}

bool has_queued(PWS* task, int code) {
  lock_scope hold(task->key_lock);
  return std::count(task->key_queue, task->key_queue + task->key_count, code) || waits_behind(task, code);
}

bool user_goes_on(PWS* task) {
  const lock_scope hold(task->key_lock);
  return std::any_of(task->key_queue, task->key_queue + task->key_count,
                     [](int code) { return code && code != key::mouse_move && code != key::mouse_up; });
}

bool drop_first_key(PWS* task, int code) {
  lock_scope hold(task->key_lock);
  // A move in front is stepped over and stays in the queue.
  const int first = task->key_queue[0] == key::mouse_move && code != key::mouse_move;
  if (first >= task->key_count || task->key_queue[first] != code) return false;
  remove_at(task, first);
  return true;
}

void drop_keys_up_to(PWS* task, int code) {
  lock_scope hold(task->key_lock);
  // has_queued takes key_lock a second time, so the lock must let its own thread in again. The key
  // itself goes too, because remove_at still runs after the match; one in the overflow gets to the
  // front as places come free.
  for (bool found = !has_queued(task, code); !found; remove_at(task, 0)) found = task->key_queue[0] == code;
}

void drop_keys(PWS* task) {
  lock_scope hold(task->key_lock);
  while (task->key_count > 0) remove_at(task, 0);
}

void let_go_of_button(PWS* task) {
  task->buttondown = 0;
  task->presshot = task->repeat_key = 0;
}

void hand_on_keys(PWS* from, PWS* to) {
  lock_scope hold(from->key_lock);  // until all have their places: another thread may bring newer ones
  // The two tasks must differ, or each key put back at the end would keep the loop going. Times of
  // typing go along.
  for (; from->key_count > 0; remove_at(from, 0))
    if (const queued_key k = read_at(from, 0); k.code && !is_mouse(k.code)) put_key(to, k);
}

// Blind typing ---------------------------------------------------------------------------------------------

bool blind_typing::types_on() const {
  constexpr std::uint32_t looks_up_after_ms = 700;
  return last && clock_ms() - last <= looks_up_after_ms;
}

void blind_typing::note(int code) {
  // Must come before last is set, which types_on reads. After a pause "y" becomes single, and a
  // quick "o" clears it; Enter is kept even within text.
  single = !types_on() || code == single || code == key::enter ? code : 0;
  has_text |= code != key::enter;
  last = clock_ms();
  ring_bell();
}

bool blind_typing::is_early(const queued_key& k) const {
  // Signed, so that a key typed before the showing counts as early: shown at 1000, one from 900
  // gives -100, and 1299 is still early, 1300 not.
  return k.typed_at && static_cast<std::int32_t>(k.typed_at - shown_at) < static_cast<int>(reading_ms);
}

// The Enter behind a text is often two.
bool blind_typing::follows_text(const queued_key& k) const {
  // A repeated letter counts as meant at once, a repeated Enter only after 300 ms.
  const bool repeats = k.code == single && (k.code > ' ' || clock_ms() - last >= reading_ms);
  return types_on() && !repeats;
}

bool blind_typing::goes_on(const queued_key& k) {
  // Other keys, such as Esc or the arrows, are never held back as text.
  const bool of_text = (k.code >= ' ' && k.code <= 0xFF) || k.code == key::enter || k.code == key::tab;
  if (!of_text || (!is_early(k) && !follows_text(k))) return false;
  note(k.code);
  return true;
}
