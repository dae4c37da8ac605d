// Writes a screen as the record that the screen framework reads.
#include "inp_vals.h"
#include "screen_text.h"
#include "slotio/slotio.h"
#include "tables/screen.h"
#include "textops/textops.h"

using columns = ::screen::text;

// Item n of each list belongs to function n, so an empty item still gets its separator. With ';'
// two functions whose arguments are 0 and 5 and whose masks are 32 and 0 give ";5" and "32;".
// Without functions all five lists are empty.
event_texts texts_of(const std::vector<bound_function>& functions, char separator) {
  event_texts all;
  for (const bound_function& f : functions) {
    const auto add = [&](std::string& list, const std::string& item) {
      // The first function is known by its address, so the loop must go by reference; a copy would
      // never match.
      if (&f != functions.data()) list += separator;
      list += item;
    };
    add(all.modules, std::to_string(f.module));
    add(all.functions, std::to_string(f.function));
    add(all.arguments, f.argument ? std::to_string(f.argument) : "");
    add(all.argument_texts, f.text);
    add(all.masks, f.mask ? std::to_string(f.mask) : "");
  }
  return all;
}

namespace {
// One column of the definition: an item for each prompt.
struct column_writer {
  record_buffer* record;
  // Only a reference: the prompts must outlive the writer.
  const std::vector<screen_prompt>& prompts;

  template <class Item>
  void put(int field, Item item) const {
    // Item n belongs to prompt n, so empty items in between keep their separators and only those
    // at the end are cut. "a", "", "b", "" becomes a, two separators and b. When all items are
    // empty the field isn't written at all.
    std::string all;
    std::size_t length = 0;  // without empty items at the end
    for (const screen_prompt& p : prompts) {
      if (&p != prompts.data()) all += '\xFF';
      const std::string text = item(p);
      all += text;
      if (!text.empty()) length = all.size();
    }
    all.resize(length);
    if (length) occ_put_text(record, field, 0, all.c_str());
  }
  template <class Number>
  void put_number(int field, Number number) const {  // 0 is left out
    put(field, [&](const screen_prompt& p) {
      const auto n = number(p);
      // Through a signed number: a flag in bit 63 would be written with a minus.
      return n ? std::to_string(static_cast<std::int64_t>(n)) : std::string();
    });
  }
  // What a prompt leaves out is as for the first one, so a 0 must be written.
  template <class Number>
  void put_size(int field, Number number) const {
    // No item is empty here, so put cuts nothing off and each prompt has its number, even if all
    // are 0.
    put(field, [&](const screen_prompt& p) { return std::to_string(number(p)); });
  }

  // The numbers are those of fields, and the ones not passed are counted on from them: depth
  // follows width, the four frames follow each other as top, bottom, left, right, and text_x comes
  // two after look. Renumbering the fields in the table breaks this without an error from the
  // compiler.
  void put_box(text_box screen_prompt::*box, int y, int x, int width, int frame, int look, int style) const {
    const auto part = [&](int text_box::*member) {
      // Copies the member pointer, since this function outlives the call of part that makes it.
      return [=](const screen_prompt& p) { return p.*box.*member; };
    };
    put_size(y, part(&text_box::y));
    put_size(x, part(&text_box::x));
    put_size(width, part(&text_box::width));
    put_size(width + 1, part(&text_box::depth));
    put_size(frame, part(&text_box::frame_top));
    put_size(frame + 1, part(&text_box::frame_bottom));
    put_size(frame + 2, part(&text_box::frame_left));
    put_size(frame + 3, part(&text_box::frame_right));
    // Two neighbouring fields get the same look, as the style does below.
    for (const int field : {look, look + 1})
      put_number(field, [&](const screen_prompt& p) { return (p.*box).look; });
    put_number(look + 2, part(&text_box::text_x));
    for (const int field : {style, style + 1}) put_number(field, part(&text_box::text_style));
  }
};

// A box 100 wide with frames of 2 and text_x 4 leaves 92. A box that was never filled gives 0,
// which put_number leaves out.
int room_for_text(const text_box& b) { return b.width - b.frame_left - b.frame_right - b.text_x; }

void put_letters(const column_writer& to) {
  const auto own = [](int size) { return size == usual_letters ? 0 : size; };
  // A prompt with a picture has its size written only for the data; its caption keeps the usual
  // letters.
  to.put_number(columns::patch_size,
                [&](const screen_prompt& p) { return p.picture.empty() ? own(p.size) : 0; });
  to.put(columns::patch_face, [](const screen_prompt& p) { return p.picture.empty() ? p.face : ""; });
  to.put(columns::mask_face, [](const screen_prompt& p) { return p.face; });
  to.put_number(columns::mask_size, [&](const screen_prompt& p) { return own(p.size); });
}

void put_grown_forms(const column_writer& to) {
  // A width of 0 means that the prompt has no grown form.
  to.put(columns::big_picture, [](const screen_prompt& p) { return p.grown.width ? p.picture : ""; });
  to.put_number(columns::big_mask_x, [](const screen_prompt& p) { return p.grown.x; });
  to.put_number(columns::big_mask_width, [](const screen_prompt& p) { return p.grown.width; });
  to.put_number(columns::big_wrap_width, [](const screen_prompt& p) { return room_for_text(p.grown); });
}

// On a button the picture stands before the caption.
void put_images(const column_writer& to) {
  const auto on_button = [](const screen_prompt& p) {
    return p.image_width && p.kind == prompt_kind::button;
  };
  to.put(columns::image, [](const screen_prompt& p) { return p.image; });
  to.put_number(columns::image_width, [](const screen_prompt& p) { return p.image_width; });
  to.put_number(columns::image_depth, [](const screen_prompt& p) { return p.image_depth; });
  to.put_number(columns::image_x, [&](const screen_prompt& p) { return on_button(p) ? image_gap : 0; });
  to.put_number(columns::image_y, [&](const screen_prompt& p) {
    // Centred, and counted from inside the frame: a picture 32 deep on a button 44 deep stands at
    // 6 - 2 = 4.
    return on_button(p) ? (p.box.depth - p.image_depth) / 2 - p.box.frame_top : 0;
  });
}
}

// Needs a screen that lay_out has been through, since the prompts, first_prompt and
// functions_leave are made there. The screen itself isn't changed.
void put_screen(record_buffer* r, const screen_text& screen) {
  occ_put_text(r, columns::name, 1, screen.name.c_str());
  if (!screen.customized.empty()) occ_put_text(r, columns::name, 2, ("DLL: " + screen.customized).c_str());
  put_fixed_int(r, ::screen::fixed::header,
                (screen.popup ? ::screen::header::popup : 0) |
                    (screen.functions_leave ? ::screen::header::stays_on_leave : 0) |
                    (screen.menu ? ::screen::header::menu : 0) |
                    (screen.standard ? ::screen::header::standard : 0));
  put_fixed_int(r, ::screen::fixed::first_prompt, screen.first_prompt);
  // The screen's own functions are parted by the character that parts prompts elsewhere, as there
  // is just one level here.
  const event_texts own = texts_of(screen.functions, '\xFF');
  occ_put_text(r, columns::modules, 0, own.modules.c_str());
  occ_put_text(r, columns::functions, 0, own.functions.c_str());
  occ_put_text(r, columns::arguments, 0, own.arguments.c_str());
  occ_put_text(r, columns::argument_texts, 0, own.argument_texts.c_str());
  occ_put_text(r, columns::masks, 0, own.masks.c_str());

  const column_writer to{r, screen.prompts};
  to.put(columns::patch_text, [](const screen_prompt& p) { return p.caption; });
  to.put(columns::page, [](const screen_prompt& p) { return p.page; });
  // A menu needs only captions, pages and commands. Its labels keep their spelling, while those of
  // other screens are put in capitals below; whatever a menu is to have as well must be written
  // before the return.
  if (screen.menu) {
    to.put(::screen::text::command, [](const screen_prompt& p) { return p.label; });
    return;
  }
  to.put(columns::picture, [](const screen_prompt& p) { return p.picture; });
  to.put(columns::label,
         [](const screen_prompt& p) { return std::string(text_upper(std::string(p.label).data())); });
  // Without a help text the tip serves as one.
  to.put(columns::help, [](const screen_prompt& p) { return p.help.empty() ? p.tip : p.help; });
  to.put(columns::tip, [](const screen_prompt& p) { return p.tip; });
  to.put(columns::default_text, [](const screen_prompt& p) { return p.default_text; });
  to.put(columns::choices, [](const screen_prompt& p) { return p.allowed; });
  to.put(columns::editor_text, [](const screen_prompt& p) { return p.ends; });
  to.put(columns::editor_text_2, [](const screen_prompt& p) { return p.keys; });
  to.put(columns::style, [](const screen_prompt& p) { return p.fill; });
  to.put_number(columns::next_prompt, [](const screen_prompt& p) { return p.next_prompt; });
  to.put_number(columns::flags, [](const screen_prompt& p) { return p.flags; });
  to.put_number(columns::group_head, [](const screen_prompt& p) { return p.group; });
  to.put_number(columns::lines_shown, [](const screen_prompt& p) { return p.lines > 1 ? p.lines : 0; });
  to.put_number(columns::line_limit, [](const screen_prompt& p) { return p.limit; });
  // In a list, lines counts the rows of the column and not those of one text, so a column gets a
  // wrap width only if it grows.
  to.put_number(columns::wrap_width, [](const screen_prompt& p) {
    return (p.lines > 1 && !p.group) || p.grows ? room_for_text(p.data) : 0;
  });
  put_letters(to);
  put_grown_forms(to);
  put_images(to);
  to.put_box(&screen_prompt::box, columns::patch_y, columns::patch_x, columns::patch_width,
             columns::patch_frame, columns::patch_look, columns::patch_word);
  to.put_box(&screen_prompt::data, columns::mask_y, columns::mask_x, columns::mask_width, columns::mask_frame,
             columns::mask_look, columns::mask_word);

  // Two levels in one field: \xFE parts the functions of a prompt, \xFF the prompts. Functions 7
  // and 9 on prompt 1 and 4 on prompt 2 give 7 \xFE 9 \xFF 4. The five lists must be written with
  // the same separators, or their items no longer match.
  const auto lists = [&](int field, std::string event_texts::*list) {
    to.put(field, [=](const screen_prompt& p) { return texts_of(p.functions, '\xFE').*list; });
  };
  lists(columns::prompt_modules, &event_texts::modules);
  lists(columns::prompt_functions, &event_texts::functions);
  lists(columns::prompt_arguments, &event_texts::arguments);
  lists(columns::prompt_argument_texts, &event_texts::argument_texts);
  lists(columns::prompt_masks, &event_texts::masks);
}
