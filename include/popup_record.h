// The box of a message, a notice or a help text that stands over a task's window (PWS::help_popup). alerts
// opens it, unhelp (keyin/keyin.h) closes it. It's a layer: the screen under it is painted on as ever.
#pragma once
#include "platform/windows.h"

struct popup_link {      // a click on it shows a record
  box place;             // in the window
  std::string leads_to;  // screen/links.h
};

struct popup_record {
  box place;  // in the window; PWS::help_rect tells the same to those who only test it
  layer* over;
  device_context* paper;  // on the layer
  std::vector<popup_link> links;
  window* own = nullptr;  // instead of a layer: a notice above all windows
  bool unread = false;    // an error of the function that still runs
};
