// Hardware faults of the process, such as an access to memory that isn't there.
#pragma once

// From now on `report` is called on the thread that has one, and then the process ends. It may only work with
// what stands ready: a lock, or a piece of memory asked for, could have been in use at that moment.
void on_fault(void (*report)(int signal));

// For threads that shall also report that their stack has overflowed.
void prepare_for_overflow();
