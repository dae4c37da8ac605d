// The marketer and his nurseries as names of this company, and the files that go to them.
#pragma once
#include <ctime>
#include <functional>
#include <utility>

#include "dataset/dataset.h"
#include "exchange/exchange.h"
#include "modules/document/records.h"

struct partner {
  mlDMA address = 0;
  std::string code, name;
  ftp_site site;
};
partner partner_at(mlDMA name);
mlDMA find_name(const std::string& code);  // exactly that one
// By the name, or how it begins. `fits` turns others away; 0: there is none, or several have that beginning
// in common.
mlDMA find_called(const std::string& name, const std::function<bool(mlDMA)>& fits = nullptr);
inline constexpr char marketer[] = "DESMOTEK";
mlDMA find_marketer();  // for his nurseries
// The vendor whom a "Ship via" names.
mlDMA find_trucker(const std::string& ship_via);

std::string own_code();        // under which the company itself stands among the names
bool is_grown_here(const record_buffer* order, int line);  // others stand there for information
std::string company_folder();  // with its last slash
// Where partners put their files, as the start folder of their log-in: it has "updates/" and "photos/". The
// setting QXF UPDATES names it, perhaps beside the company. With its last slash; "": there is none.
std::string exchange_folder();

// What the station does beside its screens, by the letters in its code.
namespace station_kind {
constexpr char marketer[] = "QX", nursery[] = "NUR", fax[] = "FAX", handhelds[] = "RL", portal[] = "ITR";
}
bool station_is(const char* kind);

// Puts a file into the partner's outbox, then sends all that waits there, the oldest order first. What can't
// be sent stays, and the user is told. False: something waits.
bool send_to(const partner&, const std::string& name, const exchange_file&);
// For a file that no document names: "C1798430400-4711-01.KEL". Other firms send theirs to the same folder,
// and other stations theirs in the same second.
std::string timed_name(char kind);
bool send_waiting(const partner&, bool tells = true);
void send_all_waiting();  // to all partners, without a word; for the idle hook
