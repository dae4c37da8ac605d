// A key for the calling task, as if the user had typed it behind those that wait already.
#pragma once

void queue_key(std::uint16_t key);  // key_codes.h
