/*
 * Serves two local sockets, one for items and one for dealers, each on a thread of its own that
 * takes one program after another. outside_line has what both share; its function pointers tell
 * which kinds of message are taken and what is done with them. Requests are answered on the
 * socket's thread. On the items' line this station asks too: send_block sends a question and
 * waits, while the socket's thread hands it the reply through `items`.
 */
#include "conduit.h"

#include <mutex>
#include <optional>
#include "alerts/alerts.h"
#include "global_record.h"
#include "platform/heaps.h"
#include "platform/local_sockets.h"

static global_record& global = *get_global_record();

namespace {

constexpr std::uint32_t longest_request = 4000, longest_call = 1'000'000,
                        least_record = sizeof(record_head) + 1, most_record = 25'000'000;

struct message_head {
  std::uint32_t kind, length;
};

// A socket, and the one program that is connected to it.
struct outside_line {
  std::uint32_t (*longest)(std::uint32_t kind);  // 0: such a message isn't taken
  void (*take)(std::uint32_t kind, std::string bytes);
  void (*partner_changed)(bool is_there) = [](bool) {};
  const char* name;

  std::string path = "";
  int listener = -1;
  // `running` holds from open until the thread is done with the listener; `closing` tells the
  // thread to take no more messages.
  std::atomic<bool> running{false}, closing{false};
  std::mutex sending = {};  // guards `partner` too
  int partner = -1;

  bool send(std::uint32_t kind, std::string_view bytes);
  void serve(int socket);
  void listen();
  bool open(const char* at);
  void close();
};

bool outside_line::send(std::uint32_t kind, std::string_view bytes) {
  const message_head head{kind, static_cast<std::uint32_t>(bytes.size())};
  // Held for both writes, so that messages from different threads can't mix, and so that listen
  // can't close the socket meanwhile.
  const std::lock_guard hold(sending);
  if (partner < 0) return false;
  if (socket_write(partner, &head, sizeof head) && socket_write(partner, bytes.data(), bytes.size()))
    return true;
  end_socket(partner);  // half a message can't be followed by another
  return false;
}

// Until the partner goes, or says what can't be understood.
void outside_line::serve(int socket) {
  for (message_head head; !closing && socket_read(socket, &head, sizeof head);) {
    const std::uint32_t most = longest(head.kind);
    // Tested before memory is taken for the message. Returning makes listen drop the program,
    // since the next head couldn't be found.
    if (!most || head.length > most) return;
    std::string bytes(head.length, '\0');
    if (!socket_read(socket, bytes.data(), bytes.size())) return;
    take(head.kind, std::move(bytes));
  }
}

void outside_line::listen() {
  const auto set_partner = [this](int socket) {
    const std::lock_guard hold(sending);
    partner = socket;
    partner_changed(socket >= 0);
  };
  for (int socket; (socket = accept_own_user(listener)) >= 0;) {
    set_partner(socket);
    run_guarded([this, socket] { serve(socket); });
    // Before the socket is closed: the system may give its number to another file, and a send that
    // still used it would write there.
    set_partner(-1);
    close_socket(socket);
  }
  // close waits for this, so the listener must not be used after it.
  running = false;
  wake(&running);
}

bool outside_line::open(const char* at) {
  if (listener >= 0 || (listener = listen_at(at)) < 0) return false;
  path = at;
  closing = false;
  // Set before the thread starts; a close that came at once would otherwise not wait for it.
  running = true;
  if (start_thread(
          name, [](void* line) { static_cast<outside_line*>(line)->listen(); }, this))
    return true;
  // There is no thread to do this, and close would wait for ever.
  running = false;
  close();
  return false;
}

void outside_line::close() {
  if (listener < 0) return;
  // Set before the sockets are ended, so that a program accepted at the last moment gets no
  // message served.
  closing = true;
  end_socket(listener);
  {
    const std::lock_guard hold(sending);
    end_socket(partner);
  }
  // The thread may still use the listener until then, so it is closed only afterwards.
  wait_until(&running, [this] { return !running; });
  close_socket(listener);
  listener = -1;
  std::remove(path.c_str());
}

// Items -----------------------------------------------------------------------------------------------------

struct {
  std::string (*answer)(const char*);
  std::mutex asking;  // one question at a time
  std::mutex replying;
  std::optional<std::string> reply;
  int given_up = 0;  // questions whose replies are still to come, and are no longer wanted
} items;

void take_reply(std::string bytes) {
  {
    const std::lock_guard hold(items.replying);
    // Replies carry no number and are matched by their order. If question A has timed out,
    // given_up is 1: the next reply is A's and is dropped, and the one after it answers question
    // B.
    if (items.given_up)
      --items.given_up;
    else
      items.reply = std::move(bytes);
  }
  wake(&items.reply);
}

void forget_replies(bool is_there);
void take_from_items(std::uint32_t kind, std::string bytes);
outside_line items_line{.longest =
                            [](std::uint32_t kind) {
                              return kind == conduit_kind::directory_request ? longest_request
                                     : kind == conduit_kind::directory_reply ? most_record
                                                                             : 0;
                            },
                        .take = take_from_items,
                        .partner_changed = forget_replies,
                        .name = "conduit"};

void forget_replies(bool is_there) {
  {
    const std::lock_guard hold(items.replying);
    items.given_up = 0;
    // The replies still owed won't come over this connection. An empty text ends the wait of
    // send_block at once, and is_sound_record then refuses it.
    items.reply = "";
    global.conduit_handle = is_there ? &items_line : nullptr;
  }
  wake(&items.reply);
}

void take_from_items(std::uint32_t kind, std::string bytes) {
  if (kind == conduit_kind::directory_reply) return take_reply(std::move(bytes));
  items_line.send(conduit_kind::directory_reply, items.answer(bytes.c_str()));
}

// Dealers ---------------------------------------------------------------------------------------------------

std::string (*answer_dealer)(const std::string&);

void take_call(std::uint32_t, std::string bytes);
outside_line dealers_line{
    .longest = [](std::uint32_t kind) { return kind == conduit_kind::dealer_call ? longest_call : 0; },
    .take = take_call,
    .name = "dealers"};

void take_call(std::uint32_t, std::string bytes) {
  dealers_line.send(conduit_kind::dealer_answer, answer_dealer(bytes));
}

// Only its texts are read.
bool is_sound_record(const std::string& image) {
  record_head head;
  // Comes first, since the head is copied out of the image next.
  if (image.size() < least_record) return false;
  std::memcpy(&head, image.data(), sizeof head);
  const auto inside = [&](std::int32_t at) {
    return at >= static_cast<int>(sizeof head) && at < head.length;
  };
  // The length in the head must be that of the image, and the texts must start behind the head and
  // within it. Values may be missing, as 0. The last byte must be NUL, so that a text at the end
  // stops there.
  return head.length == static_cast<int>(image.size()) && inside(head.texts) &&
         (!head.values || inside(head.values)) && !image.back();
}

}

std::int16_t send_block(conduit_block* block) {
  constexpr int patience_ms = 5000, no_reply = 1;
  if (block->connection != &items_line) return no_reply;
  // Held until the reply is in or given up, because a second question meanwhile could get the
  // first one's reply.
  const std::lock_guard one(items.asking);
  std::unique_lock hold(items.replying);
  // Drops what is left from before, such as the empty text from a change of partner.
  items.reply.reset();
  // Must be free before sending: listen calls forget_replies with `sending` held, which then takes
  // `replying`. Taking the two in the opposite order here could block both threads for ever.
  hold.unlock();
  if (!items_line.send(block->kind, {block->text, block->length})) return no_reply;
  const auto has_come = [] {
    const std::lock_guard look(items.replying);
    return items.reply.has_value();
  };
  wait_until(&items.reply, has_come, patience_ms);
  hold.lock();
  // Looked at under the lock, so that a reply is either found here or counted as given up, with no
  // gap for take_reply between.
  if (!items.reply) {
    ++items.given_up;
    return no_reply;
  }
  void* image = is_sound_record(*items.reply) ? heap_alloc(global.shared_heap, items.reply->size()) : nullptr;
  if (!image) return no_reply;
  // The block is changed only once everything has succeeded; until then it still holds the
  // question.
  block->text = static_cast<char*>(std::memcpy(image, items.reply->data(), items.reply->size()));
  block->length = static_cast<std::uint32_t>(items.reply->size());
  return 0;
}

bool open_conduit(const char* path, std::string (*answer)(const char*)) {
  // Set before the line opens, as a program may connect and ask at once.
  items.answer = answer;
  return items_line.open(path);
}

bool open_dealer_socket(const char* path, std::string (*answer)(const std::string&)) {
  answer_dealer = answer;
  return dealers_line.open(path);
}

void close_conduit() {
  // A line that was never opened has no listener, and its close does nothing.
  items_line.close();
  dealers_line.close();
}
