// Handlers that stand in for a module's own at one firm: the exports of the module "customhooks". None comes
// with the system, so callers ask first and else go on with their own:
//
//   if (is_firm("ZEMLOT") && has_hook("inventory_nv_zemlot")) return run_hook("inventory_nv_zemlot");
#pragma once

int has_hook(const char* name);
int run_hook(const char* name);  // gives its result; 0 when there is none
