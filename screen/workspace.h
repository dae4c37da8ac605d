// Tasks and their workspaces: how a thread finds, makes and leaves its own.
#pragma once
#include "pws.h"

int lock_DC(PWS*);  // 0 taken, -1 already mine, 1 another thread's
int DestroyPWS(PWS*, PWS* before);
void CleanupPWS();

// For a thread that works for another task: bound to it for the scope, then back to its own.
struct pws_scope {
  explicit pws_scope(PWS* task);
  ~pws_scope();
  pws_scope(const pws_scope&) = delete;
  pws_scope& operator=(const pws_scope&) = delete;
  PWS* task;
  PWS* before;
};
