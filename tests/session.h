// The program itself on a sample company of the test's own (library/company), used through scripts
// (tests/scripts/README.md):
//
//   sample_company company;
//   ASSERT_EQ(company.play("open NV\nenter | | BAKER\n..."), "");      signs ANNA on first
//   const int db = company.open();                                     to look at what was filed
//
// Several plays may run at once, each from a thread: they are stations.
#pragma once
#include <unistd.h>
#include <filesystem>
#include <fstream>
#include "global_record.h"
#include "record/record.h"
#include "station/tables.h"

inline std::filesystem::path build_folder() {
  return std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path();
}

struct sample_company {
  std::filesystem::path folder = new_folder();  // also holds station.ini, the log, Documents, screenshots
  std::string file = folder / "company.dat";

  sample_company() {
    if (const std::string said = run("--sample-company ."); !said.empty()) throw std::runtime_error(said);
  }
  ~sample_company() {
    close();
    std::filesystem::remove_all(folder);
  }
  sample_company(const sample_company&) = delete;

  // "": it has ended well. Else what it has printed.
  std::string run(const std::string& arguments) const {
    const std::string command = "cd '" + folder.string() +
                                "' && HOME=\"$PWD\" XDG_CONFIG_HOME=\"$PWD\" XDG_RUNTIME_DIR=\"$PWD\" "
                                "QT_QPA_PLATFORM=offscreen timeout 250 '" +
                                (build_folder() / "bin/kelmar").string() + "' " + arguments + " 2>&1";
    std::string said;
    FILE* out = popen(command.c_str(), "r");
    for (int c; (c = std::fgetc(out)) != EOF;) said += static_cast<char>(c);
    const int status = pclose(out);
    return status ? said + "(status " + std::to_string(status) + ")" : "";
  }

  // The first to sign on is the administrator; others need a password from him.
  std::string play(const std::string& steps, const std::string& user = "ANNA") const {
    const std::filesystem::path script = folder / (std::to_string(++count) + ".script");
    std::ofstream(script) << "sign on " << user << " secret\n" << steps << "\n";
    return run("--script '" + script.string() + "' '" + file + "'");
  }

  std::string check() const { return run("--check '" + file + "'"); }

  // In this process too, as its company, with global_record::tables.
  int open() {
    global_record& global = *get_global_record();
    if (!global.slots[library_slot].number) kelopen((build_folder() / "bin/QUORVALD.LIB").c_str());
    if (!database) database = kelopen(file.c_str());
    global.main_database = global.default_database = static_cast<std::uint16_t>(database);
    keep_tables();
    return database;
  }
  void close() {
    if (database) kelclose(database);
    database = 0;
  }

 private:
  int database = 0;
  static inline std::atomic<int> count{0};

  static std::filesystem::path new_folder() {
    const auto made = std::filesystem::temp_directory_path() /
                      ("company" + std::to_string(getpid()) + "-" + std::to_string(++count));
    std::filesystem::remove_all(made);
    std::filesystem::create_directories(made);
    std::filesystem::permissions(made, std::filesystem::perms::owner_all);
    return made;
  }
};
