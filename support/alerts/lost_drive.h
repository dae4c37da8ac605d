#pragma once

void tell_of_lost_drives();  // from now on, over all windows, for as long as a drive doesn't answer
