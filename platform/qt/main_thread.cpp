// The main thread's loop: Qt's own, with a queue of requests from other threads beside it.
#include "platform/main_thread.h"
#include <fcntl.h>
#include <unistd.h>
#include <QEvent>
#include <QGuiApplication>
#include <QPointer>
#include <QSocketNotifier>
#include <QThread>
#include <QTimer>
#include <condition_variable>
#include <csignal>
#include <deque>
#include <map>
#include <mutex>
#include <utility>
#include "platform/long_waits.h"
#include "platform/process_end.h"
#include "platform/qt/window.h"

namespace {

// One who waits for his request to be served, or given up.
struct waiter {
  // It lives on the stack of the waiting thread, and both flags change only under queue_lock.
  bool over = false, served = false;
};

struct request {
  std::function<void()> work;
  waiter* waits = nullptr;
  // Such work is also served while the main thread only paints; other requests then keep their
  // place in the queue.
  bool only_paints = false;
};

// Guards the queue, `stopped` and the flags of the waiters.
std::mutex queue_lock;
std::condition_variable queue_changed;  // a waiter's request is over
std::deque<request> queue;
bool stopped = true;

// The main thread waits in the middle of its work, maybe for a drive: its windows are painted, and all else
// stays for later.
int only_painting = 0;
bool (*close_while_waiting)(window*) = nullptr;
// The clones belong to this list until they are posted again; a QPointer turns null when its
// window goes first.
std::vector<std::pair<QPointer<QObject>, QEvent*>> postponed;

// Takes the requests one by one, so that a request that waits in a loop of its own lets the next ones in.
struct request_server : QObject {
  bool event(QEvent* e) override {
    if (e->type() != QEvent::User) return QObject::event(e);
    served++;
    request next;
    {
      std::lock_guard hold(queue_lock);
      // Normally this is the oldest request. While only painting it is the oldest one that paints,
      // so it may overtake others.
      const auto first = std::ranges::find_if(queue, [](auto& r) { return !only_painting || r.only_paints; });
      if (first == queue.end()) return true;
      next = std::move(*first);
      queue.erase(first);
      // One event serves one request, so the next event is posted before the work runs: a loop
      // inside that work can then serve the rest.
      if (!queue.empty()) QCoreApplication::postEvent(this, new QEvent(QEvent::User));
    }
    next.work();
    if (next.waits) finish(next.waits, true);
    return true;
  }

  // Once `over` is set and the lock is free, the waiting thread may return and its waiter is gone.
  // So nothing touches `w` after the block, and the condition is a global one.
  static void finish(waiter* w, bool served) {
    {
      std::lock_guard hold(queue_lock);
      w->over = true;
      w->served = served;
    }
    queue_changed.notify_all();
  }

  unsigned served = 0;
};

std::unique_ptr<QGuiApplication> own_application;
request_server* server = nullptr;
std::map<int, QTimer*> timers;
int last_timer = 0;
int signal_pipe[2] = {-1, -1};
std::function<void()> end_signal;

// The caller holds queue_lock. Only the step from empty to one request posts an event; for later
// ones the server posts the next itself.
void add_request(request r) {
  queue.push_back(std::move(r));
  if (queue.size() == 1) QCoreApplication::postEvent(server, new QEvent(QEvent::User));
}

int start_timer(int ms, bool once, std::function<void()> work) {
  const int number = ++last_timer;
  auto* timer = new QTimer(server);
  timers[number] = timer;
  timer->setSingleShot(once);
  timer->setTimerType(ms < 1000 ? Qt::PreciseTimer : Qt::CoarseTimer);
  QObject::connect(timer, &QTimer::timeout, server, [timer, number, once, work = std::move(work)] {
    // A single shot that falls due now is started again with its full interval; a repeating timer
    // just skips this turn.
    if (only_painting) {
      if (once) timer->start();
      return;
    }
    server->served++;
    const auto run = work;  // it may stop its own timer
    // The number is given up before the work runs, so stopping it from within finds nothing and
    // does no harm.
    if (once) stop_timer(number);
    run();
  });
  timer->start(ms);
  return number;
}

void paint_while_waiting() {
  // Counted, since painting may lead to another wait: only the outermost call, where the count is
  // back at 0, hands out what was postponed.
  ++only_painting;
  // User input is let in only if someone handles closing; what else arrives with it can be kept by
  // postpone().
  QCoreApplication::processEvents(close_while_waiting ? QEventLoop::AllEvents
                                                      : QEventLoop::ExcludeUserInputEvents);
  if (--only_painting) return;
  for (const auto& [to, event] : std::exchange(postponed, {})) {
    if (to)
      QCoreApplication::postEvent(to, event);
    else
      delete event;
  }
  std::lock_guard hold(queue_lock);
  // Events that came while only painting may have found nothing they could serve and are used up.
  // Without a new one the requests left would stay in the queue, as add_request posts only for an
  // empty one.
  if (!queue.empty()) QCoreApplication::postEvent(server, new QEvent(QEvent::User));
}

// Runs inside a signal handler, where little more than write() is allowed. The pipe doesn't block:
// if it is full, the byte is lost, but those in it already wake the main thread. errno is put back
// for the code that was interrupted.
void note_signal(int) {
  const int kept = errno;
  const char byte = 0;
  [[maybe_unused]] const auto written = write(signal_pipe[1], &byte, 1);
  errno = kept;
}

}

bool start_main_thread(bool headless) {
  if (server) return true;
  // X11 wherever it is there: it places popups where they belong. All lengths are pixels of the screen;
  // screen_scale tells how large things should be.
  const char* const platform = headless                                       ? "offscreen"
                               : qEnvironmentVariableIsSet("QT_QPA_PLATFORM") ? nullptr
                               : qEnvironmentVariableIsSet("DISPLAY")         ? "xcb"
                               : qEnvironmentVariableIsSet("WAYLAND_DISPLAY") ? "wayland"
                                                                              : "";
  if (platform && !*platform) return false;
  // Null leaves the choice that the environment already holds. Qt reads these variables while the
  // application is created, so they are set before.
  if (platform) qputenv("QT_QPA_PLATFORM", platform);
  qputenv("QT_ENABLE_HIGHDPI_SCALING", "0");

  if (!qGuiApp) own_application.reset(create_application());
  QGuiApplication::setQuitOnLastWindowClosed(false);
  server = new request_server;
  meanwhile = paint_while_waiting;
  std::lock_guard hold(queue_lock);
  stopped = false;
  return true;
}

bool on_main_thread() { return server && QThread::currentThread() == server->thread(); }

// Returns whether anything was served. With a positive `ms` it waits until the first piece of work
// or the end of that time; otherwise it handles what is there. Other threads only sleep.
bool serve_events(int ms) {
  if (!on_main_thread()) {
    usleep(static_cast<unsigned>(std::max(ms, 0)) * 1000);
    return false;
  }
  const unsigned before = server->served;
  if (ms <= 0) {
    QCoreApplication::processEvents();
  } else {
    bool late = false;
    QTimer limit;
    limit.setSingleShot(true);
    limit.setTimerType(Qt::PreciseTimer);
    // The timer also wakes processEvents, which would otherwise sleep past the limit when no event
    // comes.
    QObject::connect(&limit, &QTimer::timeout, [&late] { late = true; });
    limit.start(ms);
    while (!late && server->served == before) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
  }
  return server->served != before;
}

void note_served() { server->served++; }

static bool post(request r) {
  std::lock_guard hold(queue_lock);
  if (!stopped) add_request(std::move(r));
  return !stopped;
}

static bool call(request r) {
  // Waiting here for the main thread would be waiting for itself, so the work runs at once.
  if (on_main_thread()) {
    r.work();
    return true;
  }
  waiter self;
  r.waits = &self;
  // Held from the check of `stopped` until the wait begins, so neither the stop nor the end of the
  // request can slip in between.
  std::unique_lock hold(queue_lock);
  if (stopped) return false;
  add_request(std::move(r));
  queue_changed.wait(hold, [&] { return self.over; });
  return self.served;
}

bool post_to_main(std::function<void()> work) { return post({.work = std::move(work)}); }
bool call_on_main(const std::function<void()>& work) { return call({.work = work}); }
void post_window_work(std::function<void()> work) { post({.work = std::move(work), .only_paints = true}); }
void call_window_work(const std::function<void()>& work) { call({.work = work, .only_paints = true}); }

void on_close_while_waiting(bool (*work)(window*)) {
  // Sent to the main thread, so that the pointer is read and written there alone.
  post_window_work([work] { close_while_waiting = work; });
}

// False means that the window must handle the event now. The event is cloned because Qt's own ends
// with its delivery.
bool postpone(window_view* to, const QEvent& e) {
  if (!only_painting) return false;
  const bool is_done = e.type() == QEvent::Close && close_while_waiting && close_while_waiting(to->shell);
  if (!is_done) postponed.emplace_back(to, e.clone());
  return true;
}

int run_every(int ms, std::function<void()> work) { return start_timer(ms, false, std::move(work)); }
int run_after(int ms, std::function<void()> work) { return start_timer(ms, true, std::move(work)); }

void stop_timer(int timer) {
  const auto found = timers.find(timer);
  if (found == timers.end()) return;
  found->second->stop();
  // Not deleted at once, since the call may come from this timer's own signal.
  found->second->deleteLater();
  timers.erase(found);
}

void on_end_signal(std::function<void()> work) {
  end_signal = std::move(work);
  // A later call only replaces the work; the pipe and the handlers stay.
  if (signal_pipe[0] >= 0) return;
  if (pipe2(signal_pipe, O_CLOEXEC | O_NONBLOCK) != 0) return;
  auto* notifier = new QSocketNotifier(signal_pipe[0], QSocketNotifier::Read, server);
  QObject::connect(notifier, &QSocketNotifier::activated, server, [] {
    char bytes[16];
    // The bytes stay unread, so the notifier reports them again after the wait.
    if (only_painting) return;
    // Emptying the pipe turns several signals into one call.
    while (read(signal_pipe[0], bytes, sizeof bytes) > 0) {
    }
    server->served++;
    if (end_signal) end_signal();
  });
  struct sigaction action = {};
  action.sa_handler = note_signal;
  action.sa_flags = SA_RESTART;
  for (int number : {SIGINT, SIGTERM, SIGHUP}) sigaction(number, &action, nullptr);
}

void stop_main_thread() {
  if (!server) return;
  meanwhile = nullptr;
  std::deque<request> left;
  {
    std::lock_guard hold(queue_lock);
    stopped = true;
    left.swap(queue);
  }
  // Nothing can join the queue now. Waiting threads are told that their request was given up,
  // while posted work is still done here, without the lock, because it may try to post.
  for (const request& r : left) {
    if (r.waits)
      request_server::finish(r.waits, false);
    else
      r.work();
  }
  close_all_windows();
  end_signal = nullptr;
  // The timers are children of the server and are deleted with it.
  timers.clear();
  delete std::exchange(server, nullptr);
  constexpr int patience_ms = 2000;
  if (threads_have_ended(patience_ms))
    own_application.reset();
  else
    static_cast<void>(own_application.release());  // one of them may still have fonts of it
}
