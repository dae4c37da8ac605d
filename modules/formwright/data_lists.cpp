// Lists of files and fields, from which the user picks data.
#include "dataset/dataset.h"
#include "designer.h"
#include "rightskit/rightskit.h"

using namespace report_field;

// The area whose set-up right a user needs to see a file's data; 0: everybody does.
static std::uint32_t area_of_file(const std::string& file) {
  static constexpr struct {
    const char* file;
    std::uint32_t area;
  } areas[] = {{"AP", area::purchases},
               {"AR", area::sales},
               {"BUDGET", area::ledger},
               {"CD", area::purchases},
               {"CR", area::sales},
               {"EE", area::station_setup},
               {"EMP", area::payroll},
               {"JN", area::ledger},
               {"GL", area::ledger},
               {"INVENTORY", area::inventory},
               {"INVENTORYAUX", area::inventory},
               {"VB", area::purchases},
               {"PY", area::payroll},
               {"BQ", area::purchases},
               {"NV", area::sales},
               {"KO", area::sales},
               {"TAXTABLE", area::payroll},
               {"TIMETICKET", area::payroll},
               {"TJ", area::ledger}};
  // Names are compared whole and in the case given, so "INVENTORYAUX" needs its own row beside
  // "INVENTORY". A file without a row gets 0.
  for (const auto& a : areas)
    if (file == a.file) return a.area;
  return 0;
}

bool may_read(const std::string& file) {
  const flag_scope quiet(current_pws(), flag::quiet);  // a refusal isn't told: the file isn't listed
  // Two areas share this file and either right is enough. The table holds one area per file, so
  // the case is settled before it's searched.
  if (file == "NAME")
    return user_has_right(area::purchases, 0, may::setup) || user_has_right(area::sales, 0, may::setup);
  const std::uint32_t needed = area_of_file(file);
  return !needed || user_has_right(needed, 0, may::setup);
}

// What the user picked last stands first, so that the list opens on it.
template <class Row>
static std::size_t choose(pick_list& list, const std::vector<Row>& rows,
                          const std::function<void(const Row&)>& put) {
  // The rows count from 1, so that 0 is left for "none chosen": the callers take 1 off to get back
  // to the index in their vector. That vector must stay as it is until then.
  for (std::size_t n = 0; n < rows.size() && !(list.state & pick_state::stopped); ++n) {
    put(rows[n]);
    list.row_value = n + 1;
    picklist_show(&list);
  }
  const std::uint64_t chosen = picklist_choose(&list);
  print_end_hook();
  return chosen;
}

static std::string choose_file(designer_state& s) {
  using namespace pick_format;
  std::vector<std::string> files = s.lookup.files();
  // Files without a right drop out before the last choice is moved to the front, so a file that
  // may no longer be read can't come back through chosen_file.
  std::erase_if(files, [](const std::string& file) { return !may_read(file); });
  std::ranges::stable_partition(files, [&](const std::string& file) { return file == s.chosen_file; });
  pick_list list{.column_count = 2,
                 .titles = {"Filename", "What it holds"},
                 .widths = {150, 400},
                 .formats = {visible | left, visible | left}};
  const std::size_t chosen = choose<std::string>(list, files, [&](const std::string& file) {
    // The list gets a bare pointer, and picklist_show is called after this function has returned.
    // A plain local string would be gone by then.
    static thread_local std::string description;
    description = s.lookup.description_of(file);
    list.texts[0] = file.c_str();
    list.texts[1] = description.c_str();
  });
  return chosen ? files[chosen - 1] : "";
}

static const data_entry* choose_field(designer_state& s, const std::string& file) {
  using namespace pick_format;
  std::vector<const data_entry*> fields = s.lookup.fields_of(file);
  // The field picked last moves to the front and the others keep their order. If this file has no
  // such field, nothing moves.
  std::ranges::stable_partition(fields, [&](const data_entry* e) { return e->field == s.chosen_field; });
  pick_list list{.column_count = 4,
                 .titles = {"Field", "File", "Type", "Description"},
                 .widths = {190, 100, 110, 340},
                 .formats = {visible | left, visible | left, visible | left, visible | left}};
  const std::size_t chosen = choose<const data_entry*>(list, fields, [&](const data_entry* e) {
    list.texts[0] = e->field.c_str();
    list.texts[1] = e->file.c_str();
    list.texts[2] = data_type_name(e->type);
    list.texts[3] = e->description.c_str();
  });
  return chosen ? fields[chosen - 1] : nullptr;
}

// A relation leads on to the file behind it: what is wanted is one of that one's fields.
std::string choose_data(designer_state& s) {
  std::string file = choose_file(s), words;
  const data_entry* e = nullptr;
  // The arrows in the words are counted, not the rounds. After five picks there are four arrows
  // and the loop ends, which also stops relations that lead back to each other.
  for (constexpr int deepest = 4; !file.empty() && std::ranges::count(words, '>') < deepest;) {
    const data_entry* chosen = choose_field(s, file);
    // Leaving a later list without a choice keeps what has been picked so far, so the words may
    // end at the relation itself. Without a choice in the first list, e stays null and the result
    // is "".
    if (!chosen) break;
    e = chosen;
    words += (words.empty() ? "" : "->") + e->field + " OF " + e->file;
    if (e->type != data_type::relation || e->paths.empty()) break;
    const std::string& path = e->paths.front();
    // The file stands behind the last " OF " of the path: from "CUSTOMER OF AR->NUMBER OF NAME"
    // comes "NAME", whose fields are listed next.
    file = data_lookup::plain(path.substr(path.rfind(" OF ") + 4));
    // A relation may point to a file that choose_file wouldn't have listed, so the right is asked
    // again here.
    if (!may_read(file)) break;
  }
  if (!e) return "";
  // The first link is remembered, not the last, since the next choice starts with the list of
  // files again. "CUSTOMER OF AR->CITY OF NAME" leaves AR as the file and CUSTOMER as the field.
  s.chosen_file = words.substr(words.find(" OF ") + 4);
  s.chosen_file = s.chosen_file.substr(0, s.chosen_file.find("->"));
  s.chosen_field = words.substr(0, words.find(" OF "));
  return words;
}

data_words words_here(const designer_state& s) {
  const std::string given = data_lookup::plain(screen_text(select_file)),
                    found = data_lookup::plain(screen_text(auto_select));
  // What stands in select_file goes before auto_select, and the last value tells whether it was
  // used.
  return {s.lookup, s.database, given.empty() ? found : given, !given.empty()};
}
