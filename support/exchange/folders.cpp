// The folders of both sides: what waits to be sent, and what has arrived.
//
// What has arrived is moved to "taken" first. A newer file of the same name may come at any time; only the
// one that was read is ever deleted. Which station works on a file is told by a lock on one byte of
// "taken/claims", and ends with the station.
#include "exchange.h"

#include <ctime>
#include <set>
#include <utility>

#include "textops/textops.h"

namespace {

constexpr char taken[] = "taken/", refused[] = "refused/", claims[] = "taken/claims";

// The partner's code stands before the names of his files.
constexpr char behind_partner = '+';
std::string files_of(const std::string& partner) { return file_name_of(partner) + behind_partner; }
std::string outbox_of(const std::string& company_folder) { return company_folder + "outbox/"; }

std::vector<std::string> sorted(std::vector<std::string> names) {
  std::ranges::sort(names);
  return names;
}

std::string free_name(const std::string& folder, const std::string& name) {
  std::string free = name;
  for (int n = 2; disk_exists((folder + free).c_str()); ++n) free = name + "." + std::to_string(n);
  return free;
}

}

// Sending ---------------------------------------------------------------------------------------------------

std::string outbox_path(const std::string& company_folder, const std::string& partner,
                        const std::string& name) {
  return outbox_of(company_folder) + files_of(partner) + name;
}

bool put_into_outbox(const std::string& company_folder, const std::string& partner, const std::string& name,
                     std::string_view bytes) {
  return disk_make_folder((company_folder + "outbox").c_str()) &&
         write_whole(outbox_path(company_folder, partner, name), bytes);
}

station_turn::station_turn(const std::string& company_folder, const std::string& what, int wait_ms)
    : file(disk_make_folder((company_folder + "outbox").c_str())
               ? disk_open((outbox_of(company_folder) + "turns").c_str(), file_mode::create)
               : no_file) {
  if (file == no_file || lock_range(file, text_hash(what.c_str()), 1, wait_ms)) return;
  disk_close(file);
  file = no_file;
}
station_turn::~station_turn() {
  if (file != no_file) disk_close(file);
}

// The items and the customer of an order go before it, and photos last.
std::vector<std::string> waiting_in_outbox(const std::string& company_folder, const std::string& partner) {
  std::vector<std::string> names = disk_list((outbox_of(company_folder) + files_of(partner) + "*").c_str());
  std::erase_if(names, [](const std::string& name) { return name.ends_with(".new"); });
  for (std::string& name : names) name.erase(0, files_of(partner).size());
  return sorted(std::move(names));
}

std::vector<std::string> outbox_partners(const std::string& company_folder) {
  std::vector<std::string> partners =
      sorted(disk_list((outbox_of(company_folder) + "*" + behind_partner + "*").c_str()));
  for (std::string& name : partners) name.resize(name.find(behind_partner));
  const auto again = std::ranges::unique(partners);
  partners.erase(again.begin(), again.end());
  return partners;
}

// Arriving --------------------------------------------------------------------------------------------------

arrived_file::arrived_file(const std::string& folder, const std::string& name, disk_file claim)
    : name(name),
      bytes(read_whole(folder + taken + name, largest_exchange_file)),
      folder(folder),
      claim(claim) {}

arrived_file::arrived_file(arrived_file&& other) noexcept
    : name(std::move(other.name)),
      bytes(std::move(other.bytes)),
      folder(std::move(other.folder)),
      claim(std::exchange(other.claim, no_file)) {}

arrived_file::~arrived_file() {
  if (claim != no_file) disk_close(claim);
}

// Our own uploads appear when they are whole; those of other programs grow in their place.
bool arrived_file::is_being_written() const {
  constexpr std::int64_t given_up_s = 600;
  return lacks_end(bytes) &&
         std::time(nullptr) - disk_changed_at((folder + taken + name).c_str()) < given_up_s;
}

void arrived_file::done() { disk_remove((folder + taken + name).c_str()); }

void arrived_file::refuse() {
  disk_make_folder((folder + "refused").c_str());
  const std::string to = folder + refused + free_name(folder + refused, name);
  if (!disk_rename((folder + taken + name).c_str(), to.c_str())) done();
}

// Files that others build on come first. -1: no partner has sent it.
static int turn_of(const std::string& name) {
  const std::string upper = in_capitals(name);
  const std::size_t dot = upper.rfind('.');
  if (dot == upper.npos || upper.starts_with('~')) return -1;
  if (upper[0] == 'A' || upper[0] == 'B') return upper[0] - 'A';
  constexpr const char* endings[] = {".KEL", ".ITR", ".LBL"};
  const auto* found = std::ranges::find(endings, upper.substr(dot));
  return found == std::end(endings) ? -1 : static_cast<int>(found - endings) + 2;
}

std::optional<arrived_file> take_arrived(const std::string& folder,
                                         const std::function<bool(const std::string& name)>& passes_over) {
  std::set<std::pair<int, std::string>> arrived;
  for (const char* below : {taken, ""})
    for (const std::string& name : disk_list((folder + below + "*").c_str()))
      if (const int turn = turn_of(name); turn >= 0) arrived.emplace(turn, name);
  for (const auto& [turn, name] : arrived) {
    if (passes_over(name)) continue;
    disk_make_folder((folder + "taken").c_str());
    const disk_file claim = disk_open((folder + claims).c_str(), file_mode::create);
    if (claim == no_file) return std::nullopt;
    const std::string own = folder + taken + name;
    if (try_lock_range(claim, text_hash(name.c_str()), 1) &&
        (disk_exists(own.c_str()) || disk_rename((folder + name).c_str(), own.c_str())))
      return arrived_file(folder, name, claim);
    disk_close(claim);
  }
  return std::nullopt;
}
