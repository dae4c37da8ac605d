// The main thread: it owns the windows, serves what other threads ask of it and runs timed functions. While
// nothing happens it sleeps. It never waits for a lock that a task may hold across a request to it.
#pragma once

struct window;

// First of all, on the thread that becomes the main thread. False when there is no display. Headless, windows
// live in memory only and take their input from scripts (platform/windows.h).
bool start_main_thread(bool headless = false);
bool on_main_thread();

// Sleeps until a window, a request or a timed function has to be served, at most so many ms, and serves it.
// False when the time is up. On any other thread it only sleeps.
bool serve_events(int ms);

// Work for the main thread, in the order in which it comes. call_on_main returns when the work is done. False
// when it won't be, since the main thread has stopped or was never started. Let go of drawing locks around
// call_on_main (dc_yield).
bool post_to_main(std::function<void()> work);
bool call_on_main(const std::function<void()>& work);

// From now on `work` is done at once when the user closes a window while the main thread itself waits for a
// drive. It can paint, or end the process, and no more. Where it gives false, and with null, the window is
// closed when the drive is back.
void on_close_while_waiting(bool (*work)(window*));

// Timed functions run on the main thread; 0 is never a timer.
int run_every(int ms, std::function<void()> work);
int run_after(int ms, std::function<void()> work);
void stop_timer(int timer);

// What Ctrl-C, SIGTERM and a closed terminal do from now on, on the main thread.
void on_end_signal(std::function<void()> work);

// The last call: what was posted is still done, whoever else waits in call_on_main is let go, and windows
// that are left are closed.
void stop_main_thread();
