// What reports can name: "CUSTOMER OF NV". The system library has an entry for each column of each table
// (table "rep vars"); a company's own entries come before those.
#pragma once
#include <map>
#include <string>
#include <vector>

// As tables tell them.
namespace data_type {
enum : int { byte = 1, word, lword, doubleint, float32, float64, buffer, text, date = 10, relation };
}
const char* data_type_name(int type);

struct data_entry {
  int type = data_type::text;
  std::string file, field;         // in capitals, with blanks between words
  std::vector<std::string> paths;  // of a relation: "CUSTOMER OF NV->ALL OF NAME"
  std::string translation;         // program text that stands for it; empty: it stands for itself
  std::string title, mask, description;
  bool multiple = false;  // a value for each line
  std::vector<std::string> declarations;
  std::string end_test;                   // program text that is 0 behind the last line
  std::string hot_spot, hot_spot_target;  // empty: the field itself, and its file's screen
  std::string together;                   // the field with the total of its lines
  std::string told_if;                    // program text that is 0 where there is no value to print
};

class data_lookup {
 public:
  void put(data_entry);  // takes the place of one with the same file and field
  void withdraw(const std::string& file, const std::string& field);  // and what is worked out from it

  // Null: there is none. Letter case doesn't count, nor whether words are parted by '_' or a blank.
  const data_entry* find(const std::string& file, const std::string& field) const;
  bool has_file(const std::string& file) const { return files_.count(plain(file)); }
  std::vector<std::string> files() const;
  std::string description_of(const std::string& file) const;
  std::vector<const data_entry*> fields_of(const std::string& file) const;     // by name
  std::vector<const data_entry*> relations_of(const std::string& file) const;  // as they were put in

  // The relations that lead from one file to another: "CUSTOMER OF NV". The file's own name when they are the
  // same, empty when there is no path. Its words are parted by '_', since it stands in programs without "$".
  std::string path_between(const std::string& from, const std::string& to) const;

  static std::string plain(std::string name);

 private:
  struct by_file {
    std::string description;
    std::map<std::string, data_entry> fields;
    std::vector<std::string> order;
  };
  std::map<std::string, by_file> files_;
};

data_lookup read_lookup(int database);  // of that company and all other open ones

// "CUSTOMER OF NV->ALL OF NAME" without its beginning mark and what stands for all fields.
std::string path_to(const std::string& path, const std::string& file);  // up to that file; empty: not there
