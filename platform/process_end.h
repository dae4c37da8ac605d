// The end of a process that has threads. What a thread keeps for itself, such as its fonts, is given back
// after its body has returned: until then nothing that it may use can be taken down.
#pragma once

// Waits until all threads of start_thread are gone altogether. False: one still runs after that time.
bool threads_have_ended(int ms);

// Called by a thread that may last as long as the process: nobody waits for it.
void stay_to_the_end();

// Ends the process and leaves its static objects as they are, for the threads that still use them.
[[noreturn]] void end_process(int result);

// From now on an exit() of the calling thread is end_process(1). The window system's libraries call it when
// the display has gone, whatever the tasks are doing.
void guard_against_exit();
