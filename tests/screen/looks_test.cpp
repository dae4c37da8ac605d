// The colours that the suite comes with can be read: every text on every ground that it is painted on.
#include <gtest/gtest.h>
#include <cmath>
#include "global_record.h"
#include "kelhue/kelhue.h"
#include "record/record.h"
#include "screen/schemes.h"
#include "screen/screen.h"
#include "slotio/slotio.h"
#include "tests/fixtures/company.h"
#include "textops/textops.h"

// Measures how well the texts of a colour scheme stand out from their grounds and checks how
// schemes are stored, chosen and shown. The tests bring up a look, collect its texts with
// texts_of_current_look and ask contrast for at least 4.5 on each ground. Colours are spread over
// the blocks of the task and the shared ones here, so a change of scheme has to reach both. The
// fixture loads the looks anew for each test, because the shared blocks outlive it.
static global_record& global = *get_global_record();

// 1 for equal colours to 21 for black on white, as accessibility rules count it.
static double contrast(colour a, colour b) {
  // Weighted brightness from 0 to 1, plus 0.05. The addition keeps the division below from meeting
  // zero and sets the top of the scale: white on black is 1.05 / 0.05 = 21.
  const auto light = [](colour c) {
    const auto part = [](unsigned v) {
      const double s = v / 255.0;
      // Undoes the sRGB curve, which is straight near black: a part of 10 is 0.039 and gets
      // divided, a part of 11 is 0.043 and goes through the power.
      return s <= 0.04045 ? s / 12.92 : std::pow((s + 0.055) / 1.055, 2.4);
    };
    // A colour may be a palette number instead of its parts, so it is resolved before red, green
    // and blue are taken.
    c = plain_colour(c);
    return 0.2126 * part(red_of(c)) + 0.7152 * part(green_of(c)) + 0.0722 * part(blue_of(c)) + 0.05;
  };
  const double x = light(a), y = light(b);
  // The lighter one is always on top, so the order of the arguments does not matter.
  return x > y ? x / y : y / x;
}

// One text with every ground it can stand on; the name only serves the failure message.
struct written {
  const char* where;
  colour text;
  std::vector<colour> grounds;
};

// Copies the colours as they are at the moment of the call, so it has to be called again after
// each change of scheme. It needs a current task.
static std::vector<written> texts_of_current_look() {
  const colour_block *own = current_pws()->colours, *all = global.colour_blocks;
  const colour_block &display = own[task_look::display], &prompt = own[task_look::prompt],
                     &line = own[task_look::line], &current = own[task_look::current_line];
  const colour_block &border = all[look::patch_3d], &centre = all[look::mask_3d], &button = all[look::button],
                     &veneer = all[look::label_patch], &veneer_data = all[look::label_mask];
  // Some texts meet grounds of other blocks: that of the current line also stands on the bar in a
  // list, and border and centre swap grounds.
  return {{"label", display.text, {display.fill, display.upper}},
          {"label of the current field", prompt.text, {prompt.fill, prompt.upper}},
          {"field", line.text, {line.alternatives[0], line.alternatives[1]}},
          {"current field", current.text, {current.lower}},
          {"current line of a list", current.text, {all[look::global_current_line].lower}},
          {"button", button.text, {button.lower, button.upper}},
          {"border", border.text, {border.lower, border.upper, centre.lower}},
          {"background", centre.text, {centre.lower, border.lower}},
          {"heading", veneer.text, {veneer.lower, veneer.upper}},
          {"data under a heading", veneer_data.text, {veneer_data.lower}},
          {"hot spot", all[look::hot_spot].text, {all[look::hot_spot].fill, all[look::hot_spot_2].lower}}};
}

struct looks : testing::Test {
  // The task is a member with an initializer and so exists before this body loads the looks.
  looks() { load_looks(); }
  ~looks() { PutPWS(nullptr); }
  PWS* const task = CreatePWS(nullptr);
};

TEST_F(looks, every_text_of_the_first_scheme_can_be_read) {
  for (const written& w : texts_of_current_look())
    for (const colour ground : w.grounds) {
      EXPECT_GE(contrast(w.text, ground), 4.5) << w.where;
      // A text may also be shown brightened by 25, which brings it closer to a light ground, so
      // that form has to pass as well.
      EXPECT_GE(contrast(rgb_adjust(plain_colour(w.text), 25), ground), 4.5) << w.where << ", lit";
    }
}

TEST_F(looks, every_text_of_the_plain_look_can_be_read) {
  // Emptied first, so nothing of the first scheme can linger in the blocks of the task.
  for (colour_block& b : task->colours) b = {};
  color_scheme();
  // Half of the texts are read from the task, so it gets its copies of the shared blocks;
  // shared_looks tells which one belongs to each.
  for (int n = 0; n < task_look::count; ++n) task->colours[n] = global.colour_blocks[shared_looks[n]];
  for (const written& w : texts_of_current_look())
    for (const colour ground : w.grounds) EXPECT_GE(contrast(w.text, ground), 4.5) << w.where;
}

TEST_F(looks, colours_for_texts_can_be_read_on_all_light_grounds) {
  for (const char* name : {"Black", "DkBlue", "Blue", "Purple", "Violet", "Green", "DkRed", "Red", "Ruby",
                           "Brown", "Cyan", "Magenta", "DkGold", "DkCopper", "Olive", "BlueGray"})
    for (const written& w : texts_of_current_look())
      for (const colour ground : w.grounds)
        EXPECT_GE(contrast(trans_color(name), ground), 4.5) << name << " on " << w.where;
}

TEST_F(looks, a_picture_brings_its_own_numbered_colours) {
  const std::uint32_t own[] = {0x102030};
  // The second call names the first palette, and the two results must differ. Zero would mean
  // failure.
  const std::uint8_t first = palette_from_colors(own, 1, 0), second = palette_from_colors(own, 1, first);
  EXPECT_TRUE(first && second && first != second);
  EXPECT_EQ(plain_colour(trans_color("PAL(0)")), rgb(0x10, 0x20, 0x30));
  // Number 256 does not exist. Cut to eight bits it would be 0, so colour 0 is checked for being
  // untouched.
  palette_slot(256, 9, 9, 9);
  EXPECT_EQ(plain_colour(palette_index(0)), rgb(0x10, 0x20, 0x30));
  // After the reset, number 0 means the black of the suite again and no longer the colour of the
  // picture.
  palette_reset();
  EXPECT_EQ(plain_colour(palette_index(0)), global.palette[tone::black]);
}

// A company's stored schemes
struct schemes : looks {
  schemes() {
    task->task_database = static_cast<std::uint16_t>(make_company(path));
    EXPECT_TRUE(store_color_schemes(task->task_database));
  }
  ~schemes() {
    // The company is closed before its file is removed.
    kelclose(task->task_database);
    disk_remove(path);
  }
  // The raw bytes of the blocks in one string, so that two looks can be compared whole. The length
  // is passed along because the bytes may contain zeroes.
  std::string looks_now() {
    std::string all(reinterpret_cast<const char*>(task->colours), sizeof task->colours);
    for (const int n : {look::patch_3d, look::mask_3d, look::button, look::scroll_bar, look::label_patch})
      all.append(reinterpret_cast<const char*>(&global.colour_blocks[n]), sizeof(colour_block));
    return all;
  }
  const char* const path = "looks_test.kel";
};

TEST_F(schemes, a_company_finds_both_and_begins_with_the_first) {
  const std::string first = looks_now();
  EXPECT_EQ(set_system_colors("Classic", 0), 0);
  EXPECT_EQ(task->colours[task_look::line].text, global.palette[tone::blue]);
  EXPECT_NE(looks_now(), first);
  for (const written& w : texts_of_current_look())
    for (const colour ground : w.grounds) EXPECT_GE(contrast(w.text, ground), 4.5) << w.where;
  // An unknown name gives 1 and must leave the scheme chosen before in place.
  EXPECT_EQ(set_system_colors("No such scheme", 0), 1);
  EXPECT_EQ(task->colours[task_look::line].text, global.palette[tone::blue]);
  EXPECT_EQ(set_system_colors("Daylight", 0), 0);
  // Going back has to restore every byte, in the blocks of the task and in the shared ones alike.
  EXPECT_EQ(looks_now(), first);

  EXPECT_TRUE(store_color_schemes(task->task_database));  // twice the same leaves it as it was
  // Field 1 has one entry per scheme: two, not four, although they have been stored twice by now.
  const record_ptr stored(rcone(task->task_database, 9));
  EXPECT_EQ(occ_count(stored.get(), 1), 2);
}

TEST_F(schemes, the_scheme_screen_shows_what_was_chosen) {
  task->work_record = rctmp();
  // Writes into the work record from field 10 on, which the calls with record 0 then read.
  load_screen_features(task->work_record, 10);
  EXPECT_STREQ(std::string(occ_text(0, 10, 2)).substr(0, 20).c_str(), "Display patch bottom");
  const record_ptr one(rctmp());
  // Name and colour stand in the same line, 2, which is the line that put_color is told to apply.
  occ_put_text(one.get(), 1, 2, "Display patch bottom");
  occ_put_text(one.get(), 2, 2, "Gold");
  put_color(2, one.get());
  const colour gold = global.palette[tone::gold];
  // One choice goes three ways: to the fill of the fields, to a shade derived from it and to the
  // shared block.
  EXPECT_EQ(task->colours[task_look::line].fill, gold);
  EXPECT_EQ(task->colours[task_look::display].dark_40, rgb_adjust(gold, -40));
  EXPECT_EQ(global.colour_blocks[look::display].fill, gold);
  load_current_colors();
  char shown[60];
  EXPECT_STREQ(text_copy_max(shown, occ_text(0, 11, 2), 59), "Gold");
  EXPECT_STREQ(text_copy_max(shown, occ_text(0, 13, 2), 59), "{{c=Gold,hl40,15}}");
  rcdmp(task->work_record);
  // Cleared after the record is freed, so the task does not keep a pointer to it.
  task->work_record = nullptr;
}
