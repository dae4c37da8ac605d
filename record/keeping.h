// What outlasts a power cut. Modules need none of this: when all_or_nothing has given true, the device has
// the change, and the user, a printer, a card terminal or another program may be told. Others file on during
// the wait for the device. When that fails, the user is told and the answer is false; the change may be there
// all the same, so he looks before he files it again.
#pragma once
#include <functional>

// The thread's last change was of that kind: nobody may tell the user that nothing was changed.
extern thread_local bool told_to_look;

// The device gets what single calls of rcwrt and rcdel have written before their task next waits for its
// user. Whoever tells somebody else of it, such as a card terminal, calls this first. False, after a message:
// the device has failed.
bool keep_changes();

// A long run of changes, an import or a batch, waits for the device only once: no all_or_nothing inside does,
// and the run is told as done after this has given true. False when the body or the device has failed.
bool in_one_run(const std::function<bool()>& body);

// A body of all_or_nothing runs, which may come to nothing yet: what prints comes later.
bool is_in_change();
