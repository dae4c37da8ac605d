// What the installations of a marketer and his nurseries send each other: files with the texts of one record,
// put by FTP into the partner's folder "updates", where his station finds them.
//
//   exchange_file order{exchange_kind::order};
//   order.record.put(1, 1, "QX100-01");
//   put_into_outbox(company_folder, "01", "B100P.KEL", exchange_bytes(order));
//   for (const std::string& name : waiting_in_outbox(company_folder, "01"))
//     ftp_upload(site, outbox_path(company_folder, "01", name), "updates/" + name);
//
//   if (std::optional<arrived_file> file = take_arrived(folder, waits_for_user)) file->done();
//
// Whatever comes in is somebody else's: read_exchange believes no length, and gives texts without control
// characters and without markup.
#pragma once
#include <functional>
#include <optional>

#include "platform/files.h"
#include "platform/whole_files.h"

enum class exchange_kind : std::int16_t {
  inventory = 1,
  order = 2,
  answer = 3,
  customer = 4,
  label_job = 5,
  shipped = 6,
};

// Texts by field and item, both from 1. What isn't there is "".
struct exchange_record {
  std::vector<std::vector<std::string>> fields;

  const std::string& text(int field, int item = 1) const;
  std::string whole(int field, char separator = '\xFF') const;
  int count(int field) const;
  void put(int field, int item, std::string text);
  void put_whole(int field, std::string_view text);  // its items are parted by 0xFF
};

struct exchange_file {
  exchange_kind kind{};
  exchange_record record;
  std::string order;  // of an answer: the purchase order, "QX100-01",
  char answer = 0;    // and what the nursery says, 'A' for accepted
  // An order that comes again may be another one: what was read tells which it is, and so does its answer.
  // 0: that comes from a nursery which doesn't say.
  std::uint8_t version = 0;
};

constexpr std::size_t largest_exchange_file = 16 << 20;

std::string exchange_bytes(const exchange_file&);
std::optional<exchange_file> read_exchange(std::string_view bytes);  // none: damaged, or no such file
bool lacks_end(std::string_view bytes);                              // the rest may still be on its way
std::string plain_text(std::string text);  // as it may stand in a field: no control characters, no markup
// "" too. What isn't one would be read as another: "2O" as 2.
bool is_figure(std::string_view text, bool whole = false);
std::string file_name_of(
    std::string number);  // other characters than letters, digits, '-' and '_' become '_'

// Sending ---------------------------------------------------------------------------------------------------

struct ftp_site {
  std::string host, user, password;  // the host may have ":port"
};

// What follows "FTP" in a partner's line: "FTP:host,folder,user,password". The folder isn't used.
ftp_site site_of(std::string_view line);
bool is_site(std::string_view line);  // it begins with FTP

// The file has its name there when all of it has arrived. "": done; else why not, without any secret.
std::string ftp_upload(const ftp_site&, const std::string& local, const std::string& remote);

// A partner's files wait here until they have arrived with him, also over a power cut.
bool put_into_outbox(const std::string& company_folder, const std::string& partner, const std::string& name,
                     std::string_view bytes);
std::vector<std::string> waiting_in_outbox(const std::string& company_folder, const std::string& partner);
std::vector<std::string> outbox_partners(
    const std::string& company_folder);  // those for whom something waits
std::string outbox_path(const std::string& company_folder, const std::string& partner,
                        const std::string& name);

// What only one of all stations does at a time, as long as it has this: sending to a partner, or converting
// an order. False: another one still does.
struct station_turn {
  station_turn(const std::string& company_folder, const std::string& what, int wait_ms);
  ~station_turn();
  station_turn(const station_turn&) = delete;
  explicit operator bool() const { return file != no_file; }

 private:
  disk_file file;
};

// Arriving --------------------------------------------------------------------------------------------------

// A file that only this station works on, as long as it has this. Until `done` or `refuse` it is there again
// for any station: one that is killed loses nothing.
struct arrived_file {
  arrived_file(const std::string& folder, const std::string& name, disk_file claim);
  arrived_file(arrived_file&&) noexcept;
  ~arrived_file();
  bool is_being_written() const;
  void done();    // it is deleted
  void refuse();  // it goes to the folder "refused", where nobody looks for files

  std::string name, bytes;

 private:
  std::string folder;
  disk_file claim;
};

// The next file of the folder "updates" that nobody works on and `passes_over` doesn't name, in the order in
// which they build on each other: A*, B*, *.KEL, *.ITR, *.LBL.
std::optional<arrived_file> take_arrived(const std::string& folder,
                                         const std::function<bool(const std::string& name)>& passes_over);
