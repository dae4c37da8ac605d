// Sign-on, rights and named options.
#pragma once

void database_closed(int slot);  // forgets what is kept of that database
