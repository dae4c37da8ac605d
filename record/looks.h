// How often a station asks a server whether others have changed a database. Every look-up of a record or a
// key would: of a file on this machine's own disk that costs nothing, but on a network drive it is a request,
// and a field's function makes dozens.
#pragma once

// For a thread that works for a user, each time it has taken a key: what it reads from here on is as new as
// this moment, and is asked for once. That holds until the next call, until the thread has been granted a
// lock, and for a second at most. A thread that never calls it asks with every look.
void look_anew();
