// Print screens that a program works with scripted keys while nobody sees them.
#pragma once
struct PWS;

// Waits until the screen has taken all its keys and waits for more, or has ended. What it tells meanwhile,
// the user reads first. False: it doesn't answer.
bool comes_to_rest(PWS* form);
