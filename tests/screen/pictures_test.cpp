/*
 * Checks that pictures are found, sized and painted correctly, whether they come from a file, a
 * company's database or the system library. The tests build small two-coloured pictures, paint
 * them into a white context of 200 by 100 pixels and read single pixels at the edges, where an
 * error of one pixel in place or size shows. The painting calls work through the task's contexts,
 * scale and prompt entries, so the tests set these first and detach local entries before they
 * return. Files are closed before they are removed.
 */
#include "screen/pictures.h"
#include <gtest/gtest.h>
#include <filesystem>
#include "kelhue/kelhue.h"
#include "keyin/markup.h"
#include "prompt_entry.h"
#include "screen/screen.h"
#include "tests/fixtures/built.h"
#include "tests/fixtures/company.h"

static global_record& global = *get_global_record();
constexpr colour red = rgb(255, 0, 0), green = rgb(0, 255, 0), blue = rgb(0, 0, 255),
                 white = rgb(255, 255, 255);

// The left half red, the right half green.
static std::string two_halves(int width, int depth) {
  // The picture has its own destroy function, which the pointer calls once the bytes have been
  // copied out as PNG.
  const std::unique_ptr<picture, void (*)(picture*)> p(create_picture(width, depth), destroy_picture);
  std::uint32_t* at = pixels_of(p.get());
  // The pixels are opaque, with alpha in the highest byte. n % width is the column, so with a
  // width of 40 columns 0 to 19 are red and 20 to 39 green.
  for (int n = 0; n < width * depth; ++n) at[n] = n % width < width / 2 ? 0xFFFF0000 : 0xFF00FF00;
  return png_of(p.get());
}

static void write(const char* path, const std::string& bytes) {
  // An older file of the same name, such as one left by a broken run, is removed before the new
  // one is created.
  disk_remove(path);
  const disk_file file = disk_open(path, file_mode::create);
  disk_write(file, 0, bytes.data(), bytes.size());
  disk_close(file);
}

// A BMP file of 2 x 2 pixels: a column of each colour.
static std::string two_columns(colour left, colour right) {
  // 54 bytes of headers and two rows. A row has 2 * 3 = 6 bytes of pixels, padded to 8 since BMP
  // rows end on a multiple of four; 54 + 16 = 70 is the size written below.
  std::string bitmap(54 + 2 * 8, 0);
  const auto put = [&](int place, std::uint32_t value, int bytes) {
    std::memcpy(&bitmap[place], &value, bytes);
  };
  // The file wants blue first, while a colour has red in its lowest byte. Swapping the two lets
  // put() copy the low three bytes as they are.
  const auto turned = [](colour c) { return rgb(blue_of(c), green_of(c), red_of(c)); };
  put(0, 0x4D42, 2);
  put(2, 70, 4);
  put(10, 54, 4);
  put(14, 40, 4);
  put(18, 2, 4);
  put(22, 2, 4);
  put(26, 1, 2);
  put(28, 24, 2);
  for (int row : {54, 62}) {
    put(row, turned(left), 3);
    put(row + 3, turned(right), 3);
  }
  return bitmap;
}

// Loads the looks anew for each test, so a test may change the global colour blocks without
// restoring them. Window and output are one context, which is why the destructor destroys it once.
struct pictures : testing::Test {
  pictures() {
    load_looks();
    task->window_dc = task->output_dc = create_context(200, 100);
  }
  ~pictures() {
    destroy_context(task->window_dc);
    PutPWS(nullptr);
  }
  colour at(int x, int y) { return colour_at(task->output_dc, x, y); }
  // Initialised before the constructor's body runs, though it is declared below it, so the body
  // can already use the task.
  PWS* const task = CreatePWS(nullptr);
};

TEST_F(pictures, a_file_is_painted_in_the_size_asked_for) {
  write("pictures_test.png", two_halves(40, 20));
  // The name is found without regard to case, and sizes of 0 mean the picture's own. The result is
  // the width painted, or 0 if there is no such picture.
  EXPECT_EQ(paint_bitmap("Pictures_Test.png", 0, 0, 0, 0, 0), 40);
  EXPECT_EQ(at(0, 0), red);
  EXPECT_EQ(at(39, 19), green);
  EXPECT_EQ(at(40, 0), white);
  // A width of 20 is half of 40, so the depth becomes 10 and the picture ends at y 59.
  EXPECT_EQ(paint_bitmap("pictures_test.png", 0, 50, 20, 0, 0), 20);  // the depth follows
  EXPECT_EQ(at(19, 59), green);
  EXPECT_EQ(at(19, 60), white);
  // In this mode 5000 comes out as half an inch whatever the resolution; at 96 pixels per inch
  // that would be 48.
  EXPECT_EQ(paint_bitmap("pictures_test.png", 100, 0, 5000, 5000, 3),
            size_of(task->output_dc).per_inch_x / 2);
  // A scale of 50 percent halves the 40 pixels to 20, except in the next mode, which ignores the
  // scale.
  task->scale_x = task->scale_y = 50;
  EXPECT_EQ(paint_bitmap("pictures_test.png", 0, 80, 0, 0, 0), 20);
  EXPECT_EQ(paint_bitmap("pictures_test.png", 0, 80, 0, 0, 4), 40);
  EXPECT_EQ(paint_bitmap("no such.png", 0, 0, 0, 0, 0), 0);
  disk_remove("pictures_test.png");
}

TEST_F(pictures, options_behind_the_name) {
  write("pictures (2).png", two_halves(40, 20));
  // The number in brackets is part of the file's name here. What follows the slash is an option: a
  // colour to leave out, so that the white ground shows through, or a percentage of strength.
  paint_bitmap("pictures (2).png/t=rgb(255,0,0)", 0, 0, 0, 0, 0);
  EXPECT_EQ(at(0, 0), white);
  EXPECT_EQ(at(39, 0), green);
  paint_bitmap("pictures (2).png/50", 100, 0, 0, 0, 0);
  // Red at half strength over white: green goes from 255 to about 128.
  EXPECT_NEAR(green_of(at(100, 0)), 128, 2);
  paint_bitmap("pictures (2).png/0", 150, 0, 0, 0, 0);  // none told
  EXPECT_EQ(at(150, 0), red);
  std::uint16_t width = 0, depth = 0;
  EXPECT_TRUE(bitmap_wd("pictures (2).png", &width, &depth));
  EXPECT_EQ(width, 40);
  EXPECT_EQ(depth, 20);
  disk_remove("pictures (2).png");
  // A failed search must also reset both sizes, which still hold 40 and 20 from the call before.
  EXPECT_FALSE(bitmap_wd("pictures (3).png", &width, &depth));
  EXPECT_EQ(width + depth, 0);
}

TEST_F(pictures, light_gray_of_a_bmp_file_shows_only_on_paper) {
  const colour gray = global.palette[tone::light_gray];
  write("pictures_gray.bmp", two_columns(gray, red));
  paint_bitmap("pictures_gray.bmp", 0, 0, 0, 0, 0);
  EXPECT_TRUE(at(0, 0) == white && at(1, 0) == red);
  // Using the same context as printer makes the task paint as on paper, while the result can still
  // be read back here. The gray that was left out on the screen must now appear.
  task->printer_dc = task->output_dc;
  paint_bitmap("pictures_gray.bmp", 0, 0, 2, 2, 0);
  task->printer_dc = nullptr;
  EXPECT_EQ(at(0, 0), gray);
  const flag_scope no_files(task, flag::no_picture_files);
  EXPECT_EQ(paint_bitmap("pictures_gray.bmp", 0, 0, 0, 0, 0), 0);
  disk_remove("pictures_gray.bmp");
}

TEST_F(pictures, are_centred_in_a_prompt_or_fill_the_frame) {
  write("pictures_frame.png", two_halves(40, 20));
  prompt_entry entry{};
  entry.mask = {.x = 100, .y = 50, .width = 60, .depth = 40};
  // The entry lives on the stack, so the pointer in the task has to be cleared before the test
  // returns and the destructor releases the task.
  task->prompts[0] = &entry;
  task->maxprompt = task->curprompt = 1;
  {
    const flag_scope centred(task, flag::centre_pictures);
    EXPECT_EQ(paint_bitmap("pictures_frame.png", 0, 0, 50, 50, picture_option::percent), 40);
  }
  // Half of 40 by 20 is 20 by 10. Centred in the mask, x starts at 100 + (60 - 20) / 2 = 120 and y
  // at 50 + (40 - 10) / 2 = 65.
  EXPECT_TRUE(at(119, 65) == white && at(120, 65) == red && at(139, 74) == green && at(139, 75) == white);
  task->prompts[0] = nullptr;
  task->maxprompt = 0;

  task->scale_x = task->scale_y = 200;  // the frame has no zoom
  global.colour_blocks[look::display].fill = blue;
  // The background has to reach past this small clip, as the check at 79, 39 shows. Its last two
  // arguments are the inclusive right and bottom, hence a width of 80. Where red is left out, the
  // display colour shows.
  clip_to(task->output_dc, {0, 0, 5, 5});
  EXPECT_EQ(paint_background_bitmap("pictures_frame.png/t=rgb(255,0,0)", 0, 0, 79, 39), 80);
  EXPECT_TRUE(at(0, 0) == blue && at(79, 39) == green && at(80, 39) == white);
  // With a width of 0 the width follows the depth: 40 * 10 / 20 = 20.
  EXPECT_EQ(paint_frame_bitmap("pictures_frame.png", 100, 0, 0, 10), 20);
  EXPECT_TRUE(at(119, 9) == green && at(119, 10) == white);

  std::uint16_t width, depth;
  scale_bitmap(bitmap_wd("pictures_frame.png", &width, &depth), 8, 4);
  paint_frame_bitmap("pictures_frame.png", 150, 0, 8, 4);
  EXPECT_TRUE(at(150, 3) == red && at(157, 3) == green);
  disk_remove("pictures_frame.png");
}

TEST_F(pictures, stored_ones_stand_in_a_prompt) {
  const int db = make_company("pictures_test.kel");
  task->task_database = static_cast<std::uint16_t>(db);
  // A longer name with the same beginning, stored first, so a search that compared beginnings
  // alone could pick it for "lamp".
  ASSERT_TRUE(store_picture(db, "LAMPS", 1, two_halves(10, 10)));
  ASSERT_TRUE(store_picture(db, "LAMP", 1, two_halves(60, 60)));
  ASSERT_TRUE(store_picture(db, "LAMP", 1, two_halves(20, 10), "Red"));  // in place of the one before
  ASSERT_TRUE(store_picture(db, "lamp", 2, two_halves(30, 10)));
  ASSERT_TRUE(store_picture(db, "STAR(1)", 1, two_halves(12, 10)));
  // Stored without the 14 bytes of the file header. The last argument is the colour to leave out,
  // so the blue column stays white.
  ASSERT_TRUE(
      store_picture(db, "FLAG", 1, two_columns(blue, red).substr(14), "rgb(0,0,255)"));  // bare pixels
  EXPECT_EQ(paint_bitmap("flag", 0, 0, 0, 0, 0), 2);
  EXPECT_TRUE(at(0, 0) == white && at(1, 0) == red);

  prompt_entry entry{};
  entry.patch = {.x = 50, .y = 30, .width = 60, .depth = 20, .frame_top = 1, .frame_left = 2};
  task->prompts[0] = &entry;
  task->maxprompt = task->curprompt = 1;
  const record_ptr definition(rctmp());
  occ_put_text(definition.get(), 89, 1, "lamp");
  // The 5 is the distance from the inner left edge: x 50 + 2 for the frame + 5 gives 57, and y is
  // 30 + 1 for the top frame. With a width of 20 the last column is 76.
  occ_put_text(definition.get(), 92, 1, "5");
  setup_bitmaps(definition.get());
  display_bitmap(1, 1);
  EXPECT_EQ(at(57, 31), red);  // "Red" of the palette isn't this one
  EXPECT_EQ(at(76, 31), green);
  EXPECT_EQ(at(77, 31), white);
  display_bitmap(1, 3);  // there is none for the current prompt, so the second
  EXPECT_EQ(at(86, 31), green);
  EXPECT_EQ(at(87, 31), white);
  std::uint16_t width, depth;
  // "star" finds the picture stored as "STAR(1)", but the mere beginning "lam" finds nothing.
  EXPECT_TRUE(bitmap_wd("star", &width, &depth));
  EXPECT_EQ(width, 12);
  EXPECT_FALSE(bitmap_wd("lam", &width, &depth));
  task->prompts[0] = nullptr;
  task->maxprompt = 0;
  kelclose(db);
  disk_remove("pictures_test.kel");
}

// What texts and boxes name is in the system library, and drawn in the size that is asked for.
TEST_F(pictures, of_the_system_are_found_and_drawn) {
  // With no company database, the names below have to be found in the library opened here.
  task->task_database = 0;
  ASSERT_EQ(kelopen(system_library().c_str()), library_slot);
  keldad(library_slot);
  const struct {
    const char* name;
    int width, depth;
  } known[] = {{"checkmark", 16, 8},    {"checkmark_lightgray", 16, 8},
               {"dot_green", 12, 12},   {"dot_gray", 12, 12},
               {"circle", 14, 14},      {"radio_black", 14, 14},
               {"radio_clear", 14, 14}, {"lbxnorm", 7, 9},
               {"lbxbig", 8, 8},        {"arrw_l0", 3, 5},
               {"arrw_r7", 20, 39},     {"arrw_u2", 9, 5},
               {"arrw_d7", 39, 20},     {"truetype(1)", 12, 12},
               {"device(1)", 14, 12},   {"magnify", 16, 16},
               {"magnify(2)", 16, 16},  {"bigvoid", 168, 64},
               {"pdf_logo.bmp", 96, 96}};
  for (const auto& p : known) {
    std::uint16_t width = 0, depth = 0;
    EXPECT_TRUE(bitmap_wd(p.name, &width, &depth)) << p.name;
    EXPECT_EQ(width, p.width) << p.name;
    EXPECT_EQ(depth, p.depth) << p.name;
    fill_box(task->output_dc, {0, 0, 200, 100}, find_brush(white));
    paint_bitmap(p.name, 0, 0, 0, 0, 0);
    // Counts painted pixels within the expected size and beyond it. More than an eighth must be
    // painted, for 16 by 16 more than 32, and nothing outside.
    int inside = 0, outside = 0;
    for (int y = 0; y < 100; ++y)
      for (int x = 0; x < 200; ++x) (x < p.width && y < p.depth ? inside : outside) += at(x, y) != white;
    EXPECT_GT(inside, p.width * p.depth / 8) << p.name;
    EXPECT_EQ(outside, 0) << p.name;
  }

  // A chosen filter: the dot lies in the middle of the circle.
  fill_box(task->output_dc, {0, 0, 200, 100}, find_brush(white));
  const prompt_descriptor place{.width = 100, .depth = 20, .font_size = 14};
  const colour_block colours{.fill = white};
  inp_vals field{};
  field.prompt_desc = &place;
  field.colours = &colours;
  field.dc = task->output_dc;
  render_markup(&field, "{{b=circle,w.14,d.14}}{{v3,h-10.5,b=dot_green,w.08,d.08}}",
                {.width = 100, .depth = 20});
  // Sums of x and y for the two shapes. Divided by the number of pixels they give the centres,
  // which may be at most one pixel apart. Pixels clearly greener than blue belong to the dot.
  int circle[2] = {0, 0}, dot[2] = {0, 0}, circle_pixels = 0, dot_pixels = 0;
  for (int y = 0; y < 20; ++y)
    for (int x = 0; x < 100; ++x) {
      const colour c = at(x, y);
      if (c == white) continue;
      const bool in_dot = green_of(c) > blue_of(c) + 20;
      int* const sum = in_dot ? dot : circle;
      sum[0] += x;
      sum[1] += y;
      ++(in_dot ? dot_pixels : circle_pixels);
    }
  // Also guards the divisions below against a shape without pixels.
  ASSERT_TRUE(circle_pixels && dot_pixels);
  for (int n : {0, 1}) EXPECT_NEAR(1.0 * dot[n] / dot_pixels, 1.0 * circle[n] / circle_pixels, 1);
  kelclose(library_slot);
}

TEST_F(pictures, a_wallpaper_lies_under_the_whole_window) {
  const std::string bitmap = two_columns(blue, red);
  write("pictures_test.bmp", bitmap);
  global.wallpapers[0].file = disk_open("pictures_test.bmp", file_mode::read_only);
  global.wallpapers[0].length = static_cast<std::uint32_t>(bitmap.size() - 14);
  prompt_entry entry{};
  entry.patch = {.x = 11, .y = 10, .width = 20, .depth = 20, .frame_left = 2};
  task->prompts[0] = &entry;
  // The second wallpaper is asked for but has no file, so the first is used.
  display_wallpaper(1, 1);  // no second one is open
  EXPECT_EQ(at(12, 12), white);
  // The inside begins at x 11 + 2 = 13. The two-column pattern counts from the window's edge, not
  // the box's, so the odd column 13 is red; counted from the box it would be blue.
  EXPECT_EQ(at(13, 12), red);
  EXPECT_EQ(at(14, 12), blue);
  EXPECT_EQ(at(31, 12), white);
  task->prompts[0] = nullptr;
  disk_close(global.wallpapers[0].file);
  global.wallpapers[0].file = 0;
  disk_remove("pictures_test.bmp");
}
