// What the terminals show, in English and in Spanish. "@C0" clears the display and "@C2" a line; "@2,1,0,"
// says where the text behind it stands, with 1 on the line that is typed in; "@V22" is a signal.
#pragma once

// Both texts of a screen are chosen between by in_language, so a change to one usually needs its
// like in the other.
struct terminal_screen {
  const char *english, *spanish;
};

namespace terminal_screens {
// Pieces of the login screen: title, login_error when a name was refused, then login_field, which
// ends the text with the input line.
constexpr char title[] = "@C0@1,1,0, QUORVALD INVENTORY ", login_error[] = "@V21@4,1,0,Login Error",
               login_field[] = "@2,1,1,   Enter Login:\x04", other_pallet[] = "@V26";

// The digits must agree with the order of functions in choose. There 4 leads back to this menu,
// though the Spanish text doesn't offer it.
constexpr terminal_screen menu{
    "@C0@1,1,0, QUORVALD INVENTORY @2,1,0,  MAKE A SELECTION @3,1,0,1-ScanBox  3-CkLabel"
    "@4,1,1,2-ScanPlt  4-NotUsed\x04",
    "@C0@1,1,0, QUORVALD OPCIONES @2,1,0,1-Marca Caja @3,1,0,2-Marca Tarima@4,1,1,3-Revisar Etiqueta\x04"};
// For a choice that isn't 1 to 4: the menu with a signal, and two lines cleared instead of the
// whole display.
constexpr terminal_screen menu_again{
    "@C3@C4@V22@1,1,0, QUORVALD INVENTORY @2,1,0,  MAKE A SELECTION  @3,1,0,1-ScanBox  3-CkLabel"
    "@4,1,1,2-ScanPlt  4-NotUsed\x04",
    "@C3@C4@V22@1,1,0, QUORVALD OPCIONES @2,1,0,1-Marca Caja @3,1,0,2-Marca Tarima"
    "@4,1,1,3-Revisar Etiqueta\x04"};
// The line for input comes last in these texts, also where a message stands in a row below it.
constexpr terminal_screen scan_box{
    "@C2@C3@C4@1,1,0, QUORVALD INVENTORY @2,1,0,     SCAN BOXES @3,1,1,Scan Box:\x04",
    "@C2@C3@C4@1,1,0, QUORVALD INVENTORY @2,1,0,    MARCAR CAJAS @3,1,1,Marcar Caja:\x04"};
constexpr terminal_screen scan_pallet{
    "@C2@C3@C4@1,1,0, QUORVALD INVENTORY @2,1,0,    SCAN PALLET @3,1,1,Scan Box:\x04",
    "@C2@C3@C4@1,1,0, QUORVALD INVENTORY @2,1,0,   MARCAR TARIMA @3,1,1,Marcar Caja:\x04"};
constexpr terminal_screen check_label{
    "@C2@C3@C4@1,1,0, QUORVALD INVENTORY @2,1,0,     CHECK LABEL @3,1,1,Scan Box:\x04",
    "@C2@C3@C4@1,1,0, QUORVALD INVENTORY @2,1,0,  REVISAR ETIQUETA @3,1,1,Marcar Caja:\x04"};
// Row 3 is neither cleared nor written, unlike on the other scanning screens; the packer is asked
// for in row 4.
constexpr terminal_screen order_packer{
    "@C4@1,1,0, QUORVALD INVENTORY @2,1,0,     SCAN BOXES @4,1,1,Scan Packer:\x04",
    "@C4@1,1,0, QUORVALD INVENTORY @2,1,0,    MARCAR CAJAS @4,1,1,Scan Sp Packer:\x04"};
constexpr terminal_screen invoice_packer{
    "@C4@1,1,0, QUORVALD INVENTORY @2,1,0,     SCAN BOXES @4,1,1,Scan Packer:\x04",
    "@C4@1,1,0, QUORVALD INVENTORY @2,1,0,    MARCAR CAJAS @4,1,1,Marcar Empacador:\x04"};
// Shown for boxes packed before and for boxes loaded before, under the same heading. The
// terminal's place doesn't change, so the next scan is treated like this one.
constexpr terminal_screen already_done{
    "@C2@C3@C4@1,1,0, QUORVALD INVENTORY @2,1,0,     SCAN BOXES @4,1,0,Box already scanned@3,1,1,Scan "
    "Box:\x04",
    "@C2@C3@C4@1,1,0, QUORVALD INVENTORY @2,1,0,    MARCAR CAJAS @4,1,0,Caja Marcar@3,1,1,Marcar Caja:\x04"};
constexpr terminal_screen not_a_document{
    "@C2@C3@C4@1,1,0, QUORVALD INVENTORY @2,1,0,     SCAN BOXES @4,1,0,Not order/invoice@3,1,1,Scan Box:\x04",
    "@C2@C3@C4@1,1,0, QUORVALD INVENTORY @2,1,0,    MARCAR CAJAS @4,1,0,No orden/recivo@3,1,1,Marcar "
    "Caja:\x04"};
// Nothing has been marked when this appears, so the same box can be scanned again.
constexpr terminal_screen in_use{
    "@C2@C3@C4@1,1,0, QUORVALD INVENTORY @2,1,0,     SCAN BOXES @4,1,0,In use. Scan again@3,1,1,Scan "
    "Box:\x04",
    "@C2@C3@C4@1,1,0, QUORVALD INVENTORY @2,1,0,    MARCAR CAJAS @4,1,0,En uso. Otra vez@3,1,1,Marcar "
    "Caja:\x04"};

// Pieces that checked_label joins: each list of missing boxes stands right behind its label in row
// 2 or 3, and the last piece closes the screen with row 4.
constexpr terminal_screen packed{"@2,1,0,Pack:", "@2,1,0,Empacar:"},
    loaded{"@3,1,0,Ship:", "@3,1,0,Mandado:"},
    missing{"@4,1,1,Box missing [Enter]\x04", "@4,1,1,Caja Falta [Enter]\x04"},
    none_missing{" None Missing", " No Faltan"}, all_missing{" All Are Missing", " Todos Faltan"};
}
