// The devices of a till: pole display, cash drawer, scanner and card terminal, as this station has set them.
#pragma once

struct PWS;

struct device_bytes {
  std::uint8_t count;
  char bytes[20];
};

constexpr int widest_pole = 49;

struct pos_settings {
  bool pole_named, pole_open;
  std::uint16_t pole_width, pole_lines;
  bool receipt_program;  // receipts are printed by "pos_40"
  char printer[200];     // of receipts; the drawer hangs on it
  bool printer_named;    // by the station; else the usual printer may stand in without a word
  bool receipts_fail;    // and the cashier knows it
  char scanner_lead[2];  // what a scanner sends before a code
  char barcode_prefix[10], barcode_suffix[10];
  device_bytes drawer_kick, pole_controls[3];
  char idle_lines[2][42];
  char card_user[20], card_password[20], card_merchant[20], card_market[4], card_clerk[20];
  char register_id[10];
};

// Fills the `pos` of the task's printers_block, opens the pole display and starts card payments.
void pos_setup(PWS*);
void scanner_setup(PWS*);  // where nothing is paid, only what concerns the scanner

// Two lines, cut or filled to the display's width. The same lines aren't sent twice; a display that is
// missing or doesn't listen holds nobody up. False: the station has named one, and it is so.
bool show_on_pole(const char* first, const char* second);

// Before a receipt. False while the print service hangs: the customer doesn't wait for that, and the cashier is
// told of the first receipt alone.
bool may_print_receipt();

// Sends the drawer's bytes to the printer of receipts. Gives what the user has to be told, "" when they
// were taken.
std::string kick_drawer();
