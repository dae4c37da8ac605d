#include "conduit.h"

#include <mutex>
#include <optional>
#include "alerts/alerts.h"
#include "global_record.h"
#include "platform/heaps.h"
#include "platform/local_sockets.h"

static global_record& global = *get_global_record();

namespace {

constexpr std::uint32_t longest_request = 4000, least_record = sizeof(record_head) + 1,
                        most_record = 25'000'000;

struct message_head {
  std::uint32_t kind, length;
};

struct {
  std::string (*answer)(const char*);
  std::string path;
  int listener = -1;
  std::atomic<bool> running{false}, closing{false};

  std::mutex sending;  // guards `partner` too
  int partner = -1;

  std::mutex asking;  // one question at a time
  std::mutex replying;
  std::optional<std::string> reply;
  int given_up = 0;  // questions whose replies are still to come, and are no longer wanted
} line;

bool send_message(std::uint32_t kind, std::string_view bytes) {
  const message_head head{kind, static_cast<std::uint32_t>(bytes.size())};
  const std::lock_guard hold(line.sending);
  if (line.partner < 0) return false;
  if (socket_write(line.partner, &head, sizeof head) &&
      socket_write(line.partner, bytes.data(), bytes.size()))
    return true;
  end_socket(line.partner);  // half a message can't be followed by another
  return false;
}

void take_reply(std::string bytes) {
  {
    const std::lock_guard hold(line.replying);
    if (line.given_up)
      --line.given_up;
    else
      line.reply = std::move(bytes);
  }
  wake(&line.reply);
}

void set_partner(int socket) {
  const std::scoped_lock hold(line.sending, line.replying);
  line.partner = socket;
  line.given_up = 0;
  line.reply = "";
  global.conduit_handle = socket < 0 ? nullptr : &line;
}

// Until the partner goes, or says what can't be understood.
void serve(int partner) {
  for (message_head head; !line.closing && socket_read(partner, &head, sizeof head);) {
    const bool asks = head.kind == conduit_kind::directory_request;
    if ((!asks && head.kind != conduit_kind::directory_reply) ||
        head.length > (asks ? longest_request : most_record))
      return;
    std::string bytes(head.length, '\0');
    if (!socket_read(partner, bytes.data(), bytes.size())) return;
    if (asks)
      send_message(conduit_kind::directory_reply, line.answer(bytes.c_str()));
    else
      take_reply(std::move(bytes));
  }
}

void listen_for_partners(void*) {
  for (int partner; (partner = accept_own_user(line.listener)) >= 0;) {
    set_partner(partner);
    run_guarded([partner] { serve(partner); });
    set_partner(-1);
    wake(&line.reply);
    close_socket(partner);
  }
  line.running = false;
  wake(&line.running);
}

// Only its texts are read.
bool is_sound_record(const std::string& image) {
  record_head head;
  if (image.size() < least_record) return false;
  std::memcpy(&head, image.data(), sizeof head);
  const auto inside = [&](std::int32_t at) {
    return at >= static_cast<int>(sizeof head) && at < head.length;
  };
  return head.length == static_cast<int>(image.size()) && inside(head.texts) &&
         (!head.values || inside(head.values)) && !image.back();
}

}

std::int16_t send_block(conduit_block* block) {
  constexpr int patience_ms = 5000, no_reply = 1;
  if (block->connection != &line) return no_reply;
  const std::lock_guard one(line.asking);
  std::unique_lock hold(line.replying);
  line.reply.reset();
  hold.unlock();
  if (!send_message(block->kind, {block->text, block->length})) return no_reply;
  const auto has_come = [] {
    const std::lock_guard look(line.replying);
    return line.reply.has_value();
  };
  wait_until(&line.reply, has_come, patience_ms);
  hold.lock();
  if (!line.reply) {
    ++line.given_up;
    return no_reply;
  }
  void* image = is_sound_record(*line.reply) ? heap_alloc(global.shared_heap, line.reply->size()) : nullptr;
  if (!image) return no_reply;
  block->text = static_cast<char*>(std::memcpy(image, line.reply->data(), line.reply->size()));
  block->length = static_cast<std::uint32_t>(line.reply->size());
  return 0;
}

bool open_conduit(const char* path, std::string (*answer)(const char*)) {
  if (line.listener >= 0 || (line.listener = listen_at(path)) < 0) return false;
  line.path = path;
  line.answer = answer;
  line.closing = false;
  line.running = true;
  if (start_thread("conduit", listen_for_partners, nullptr)) return true;
  line.running = false;
  close_conduit();
  return false;
}

void close_conduit() {
  if (line.listener < 0) return;
  line.closing = true;
  end_socket(line.listener);
  {
    const std::lock_guard hold(line.sending);
    end_socket(line.partner);
  }
  wait_until(&line.running, [] { return !line.running; });
  close_socket(line.listener);
  line.listener = -1;
  std::remove(line.path.c_str());
}
