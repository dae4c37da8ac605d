// The handheld terminals on this station's port.
#pragma once
void serve_handhelds();  // sees to it that a thread of its own does, so that they never wait for the menu
