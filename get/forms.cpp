// The lists of report screens: fonts, and the forms that the program's form file defines.
#include <optional>
#include "batchrun/batchrun.h"
#include "linefiles/linefiles.h"
#include "platform/drawing.h"
#include "prompt_entry.h"
#include "row_list.h"
#include "tables/screen.h"

using namespace get;

// Screen and printers draw with the same faces, which all scale.
void getfont() {
  PWS* task = current_pws();
  // An empty field gets the list only if a key came with it.
  if (task->reqevent == field_event::special_key || (!*task->edit_text && !task->last_key)) return;
  if (star_typed(task, 0)) take_star(task);
  // The star is added after the cut, so it can't be lost to it. Pattern and faces are both
  // compared in capitals.
  const std::string pattern = with_star(in_capitals(cut(trimmed(task->edit_text), 31)));
  std::vector<std::string> faces = font_faces();
  // text_match_wild gives 0 for a match, as strcmp does, so this drops the faces that don't match.
  std::erase_if(faces,
                [&](auto& face) { return text_match_wild(pattern.c_str(), in_capitals(face).c_str()); });
  std::ranges::sort(faces);
  set_status(lookup_bit::list_shown);
  row_list list("Fonts", "", {{"Font Name", 200}, {"Style", 120}});
  for (const std::string& face : faces) list.add(list.count() + 1, {face, "{{b=truetype(1)}}Regular"});
  // Rows count from 1 and 0 means that none was chosen, hence the row - 1 below.
  const std::uint64_t row = list.choose();
  if (row) {
    put_into_field(task, faces[row - 1]);
    set_edit_text(task, faces[row - 1]);
  }
  end_look_up(task, row);
}

namespace {

//   [NV/Monthly]
//   FORM_DESCRIPTION_RW=@|Statement|
//   WHO_CANT_RW=@|BOB/ANN|
struct form {
  std::string name;
  // Without a value, the key hasn't come yet. An empty value counts as come, so a later line can't
  // replace it.
  std::optional<std::string> description, owner, who_can, who_cant;
};

void take_line(form& f, const std::string& line) {
  constexpr struct {
    const char* key;
    std::optional<std::string> form::*member;
  } keys[] = {{"FORM_DESCRIPTION_RW=", &form::description},
              {"FORM_OWNER_RW=", &form::owner},
              {"WHO_CAN_RW=", &form::who_can},
              {"WHO_CANT_RW=", &form::who_cant}};
  for (const auto& k : keys) {
    if (f.*k.member || !holds(line, k.key)) continue;
    // From "=@|BOB/ANN|" this takes "|BOB/ANN|"; then one bar goes at either end, and BOB/ANN is
    // left.
    std::string value = trimmed(before(behind(line, '@'), '@'));
    if (value.starts_with('|')) value.erase(0, 1);
    if (value.ends_with('|')) value.pop_back();
    f.*k.member = trimmed(value);
  }
}

std::vector<form> forms_in(int file, const std::string& prefix) {
  constexpr std::size_t most = 200;
  std::vector<form> forms;
  bool inside = false;
  for (char text[4000]; seq_read(file, text, sizeof text - 1) >= 0;) {
    const std::string line = before(text, ';');
    if (!line.starts_with('[')) {
      // forms.back() exists here: inside only stays true once a form has been added.
      if (inside) take_line(forms.back(), line);
      continue;
    }
    const std::string head = in_capitals(before(line, '/')), name = trimmed(before(behind(line, '/'), ']'));
    // A heading of another kind, or one without a name, ends the section before it. The prefix
    // must come in capitals, as head does; the name keeps its case.
    inside = !name.empty() && (head == prefix || head == trimmed(prefix));
    if (inside && forms.size() == most) break;
    if (inside) forms.push_back({name});
  }
  return forms;
}

// An empty list of those who may names nobody in particular.
bool is_open_to(const form& f, const char* user) {
  const auto names_him = [user](std::string users) {
    std::ranges::replace(users, '/', ',');
    return list_shares_item(users.c_str(), user);
  };
  // The list of those who can't wins over the other. who_can is only dereferenced when it isn't
  // empty, so it has a value then.
  return (f.who_can.value_or("").empty() || names_him(*f.who_can)) && !names_him(f.who_cant.value_or(""));
}

std::string entry_of(const form& f) {
  const std::string owner = f.owner.value_or(""),
                    about = f.description.value_or("") + (owner.empty() ? "" : "/" + owner);
  // Gives "Monthly; - Statement/BOB" for an owner BOB, and just "Monthly" with neither description
  // nor owner.
  return cut(f.name + (about.empty() ? "" : "; - " + about), 199);
}

}

int FillStyleBox(const char* prefix, int prompt) {
  constexpr int user_name = 37, program_path = 23;
  constexpr std::size_t longest_list = 3999;
  std::string path = run_info(program_path);
  // Only a dot behind the last slash starts an extension: "a.b/prog" stays whole, "a.b/prog.exe"
  // loses ".exe".
  if (const std::size_t dot = path.find_last_of("./"); dot != std::string::npos && path[dot] == '.')
    path.resize(dot);
  const int file = seq_open((path + ".INI").c_str());
  if (file < 0) return -1;
  std::vector<std::string> entries;
  // "NV" and "[nv" both look for "[NV".
  for (const form& f : forms_in(file, (*prefix == '[' ? "" : "[") + in_capitals(cut(prefix, 99))))
    if (is_open_to(f, run_info(user_name))) entries.push_back(entry_of(f));
  seq_close(file);
  std::ranges::sort(entries);
  std::string choices;
  // An entry that doesn't fit is passed over, and a shorter one behind it may still go in.
  for (const std::string& entry : entries)
    if (choices.size() + entry.size() < longest_list) choices += (choices.empty() ? "" : line_break) + entry;
  PWS* task = current_pws();
  // Written even when no form is open to the user, so that an earlier list doesn't stay.
  occ_put_text2(task->screen_record, screen::text::default_text, prompt, choices.c_str());
  constexpr std::uint32_t drop_list = prompt_flag::list_button | prompt_flag::opens_list;
  // A prompt that already has one of the two flags keeps its own way of opening.
  if (prompt_entry* p = task->entry(prompt); p && !entries.empty() && !(p->flags & drop_list))
    p->flags |= drop_list;
  return 0;
}
