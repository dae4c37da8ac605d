/*
 * Checks how texts with commands in double braces are drawn and measured, by comparing returned
 * widths, caret marks and pixels on a 600 x 60 context. The fixture sets up a task, a palette and
 * one line; draw() and measure() send a text through the same render_markup and differ in
 * field.measuring and in the white background. Expected widths mostly come from measuring a plain
 * text first, so they hold whatever the font's exact metrics are. Later tests reach the markup
 * through boxes, list cells, the print functions and a PDF context. Settings on the task, line,
 * place and field stay in force between calls of one test, so the order of its statements matters.
 */
#include "keyin/markup.h"

#include <gtest/gtest.h>

#include <fstream>
#include <random>
#include <set>

#include "alerts/box_lines.h"
#include "dataset/list_cells.h"
#include "global_record.h"
#include "keyin/keyin.h"
#include "platform/drawing.h"
#include "platform/printers.h"
#include "screen/screen.h"
#include "tests/fixtures/painted.h"
#include "tests/fixtures/with_main_thread.h"

static global_record& global = *get_global_record();

// shows() looks for exact values, so the inks must differ from each other. The colour emphasis is
// in no palette entry; it reaches the renderer as lit_text of the colour block.
constexpr colour white = rgb(255, 255, 255), black = 0, blue = rgb(0, 0, 200), red = rgb(200, 0, 0),
                 green = rgb(0, 120, 0), emphasis = rgb(0, 90, 170);

// A line of 580 x 20 pixels at (10, 10), and the pixels that a text leaves there.
struct markup : testing::Test {
  // The palette lies in the global record, which outlives a single test, so these entries are
  // written again for each one.
  markup() {
    global.palette[tone::white] = white;
    global.palette[tone::blue] = blue;
    global.palette[tone::red] = red;
    global.palette[tone::green] = green;
    global.palette[tone::bright_red] = rgb(255, 0, 0);
    global.palette[tone::bright_blue] = rgb(90, 60, 200);
    // One context serves as window and as output, which is why the destructor destroys it once.
    dc = task->window_dc = task->output_dc = create_context(600, 60);
    std::strcpy(task->face_table[0], "ARIAL");
  }
  ~markup() {
    destroy_context(task->window_dc);
    task->use_count = 0;
    PutPWS(nullptr);
  }

  // The white fill removes what an earlier draw left, so shows() and painted() see this text
  // alone. The result is the right-hand end of the text counted from x = 11, one pixel inside the
  // line: a text set right against the edge at 590 gives 579.
  int draw(const char* text, line_marks* marks = nullptr) {
    fill_box(dc, {0, 0, 600, 60}, find_brush(white));
    field.dc = dc;
    field.measuring = false;
    return render_markup(&field, text, line, marks);
  }
  // Leaves field.measuring set; draw() clears it again, so the two can be called in either order.
  int measure(const char* text) {
    field.dc = dc;
    field.measuring = true;
    return render_markup(&field, text, line);
  }

  // The colours that occur at least once; letters have paler pixels at their edges.
  bool shows(colour c, box where = {0, 0, 600, 60}) const {
    for (int y = where.y; y < where.y + where.depth; y++)
      for (int x = where.x; x < where.x + where.width; x++)
        if (colour_at(dc, x, y) == c) return true;
    return false;
  }
  // The qualifier is needed because this member hides the free function of the same name.
  box painted() const { return ::painted(dc); }

  // Made by its initializer, so it exists before the constructor's body writes through it.
  PWS* const task = CreatePWS(nullptr);
  device_context* dc;
  prompt_descriptor place{.x = 10, .y = 10, .width = 580, .depth = 20, .font_size = 14};
  line_box line{.x = 10, .y = 10, .width = 580, .depth = 20};
  colour_block colours{.fill = white, .text = black, .lit_text = emphasis};
  // Holds pointers to place and colours, so a change that a test makes in place takes effect at
  // the next call.
  inp_vals field{.prompt_desc = &place, .colours = &colours};
};

TEST_F(markup, what_is_no_text_takes_no_room) {
  // After hot or dd a group shows its part before the first semicolon, and an escaped semicolon is
  // part of the text. In the case with x0 behind hot, the group shows whole, semicolon included.
  const struct {
    const char *marked, *shown;
  } cases[] = {{"{{c=blue}}Total", "Total"},
               {"Press {Enter} now", "Press Enter now"},
               {"{a{b}c}", "abc"},
               {"a[[hidden]]b", "ab"},
               {"a[[b", "a[[b"},
               {"{{dd=NV,4711}}{Invoice;4711} x", "Invoice x"},
               {"{{hot}}{one \\; two;three}", "one ; two"},
               {"{{hot,x0}}{one;two}", "one;two"},
               {"{{zz9,q,n5,,  ,COLOR=3}}a", "a"},
               {"{{s=,f=,c=}}a{{a=}}b{{z}}c", "abc"},
               {"a\\{b}c", "a\\{b}c"},
               {"{{b=checkmark", "{{b=checkmark"},
               {"{{b=checkmark} x", "{{b=checkmark} x"},
               {"a } b { c", "a } b { c"}};
  for (const auto& c : cases) EXPECT_EQ(measure(c.marked), measure(c.shown)) << c.marked;
}

TEST_F(markup, texts_stand_where_the_commands_say) {
  // The figure "12." includes its point, because {{d116}} puts the end of the point at 116.
  const int a = measure("Weight"), point = measure("12.");
  line_marks at{.caret = 0};
  const auto begin = [&](const char* text) {
    // The caret goes to the first character behind the last command: in "{{x70}}Weight" the
    // closing braces are at 5, so the caret is 7, the W. A text passed here must therefore contain
    // a command.
    at.caret = static_cast<int>(std::string_view(text).rfind("}}") + 2);
    at.caret_x = -1;
    draw(text, &at);
    // The line starts at 10 and its text one pixel further in, so taking off 11 gives a position
    // that can be compared with the number in the command.
    return at.caret_x - 11;
  };
  EXPECT_EQ(begin("{{x70}}Weight"), 70);
  EXPECT_EQ(begin("{{70}}Weight"), 70);
  // The two blanks at the end do not count: the W stands where it would without them.
  EXPECT_EQ(begin("{{r270}}Weight  "), 271 - a);
  EXPECT_EQ(begin("{{cn270}}Weight"), 271 - a / 2);
  EXPECT_EQ(begin("{{d116}}12.50"), 116 - point);
  // Without a decimal point the figure starts at the position instead of ending there.
  EXPECT_EQ(begin("{{d116}}1250"), 116);
  EXPECT_EQ(begin("Weight{{h30}}x"), a + 30);
  EXPECT_EQ(begin("Weight{{h-3}}x"), a - 3);
  EXPECT_EQ(begin("{{hl100}}x"), 100);
  // A vertical rule moves the text on by its second number, the thickness, and not by its length
  // of 10.
  EXPECT_EQ(begin("{{vl10,4}}x"), 4);
  EXPECT_EQ(begin("{{bx50,10}}x"), 50);
  EXPECT_EQ(begin("{{bx0,10}}x"), 0);
  EXPECT_EQ(begin("{{r270}}{{c=red}}Weight"), 271 - a);  // two blocks act as one
  EXPECT_EQ(begin("{{l146}}~{{150,l300}}~"), 150);
  // A rule or box without numbers takes the length given before: 40 + 40 + 40 = 120.
  EXPECT_EQ(begin("{{hl40}}{{bx}}{{hl}}x"), 120);
  EXPECT_EQ(measure("{{x7}}\t\t"), 18);
  task->scale_x = 150;
  // Positions grow with the scale: 70 * 150 / 100 = 105.
  EXPECT_EQ(begin("{{x70}}Weight"), 105);
  EXPECT_EQ(measure("{{x6}}\t"), 18);
  field.device_lengths = true;
  EXPECT_EQ(begin("{{hl100}}x"), 100);
  // device_lengths is still set, yet the position scales: 200 * 150 / 100, plus the one pixel, is
  // 301. Only the length of the rule above was taken as it stands.
  EXPECT_EQ(draw("{{r200,l40}}A text that is cut in front"), 301);
}

TEST_F(markup, a_row_is_centred_or_set_right_as_one) {
  const int plain = measure("Press Enter now");
  // The value 0x20 centres a row and 0x10 further down sets it right. A centred row of width w
  // starts at (580 - w) / 2, so the returned end is (580 + w) / 2.
  place.further[0] = 0x20;
  EXPECT_EQ(draw("{{c=blue}}Press {Enter}{{c=red}} now"), (580 + plain) / 2);
  // The second row is centred by its own width; the longer first row has no influence on the
  // returned end.
  EXPECT_EQ(draw("{{v-7}}A longer first row{{0,7}}Press Enter now"), (580 + plain) / 2);
  EXPECT_EQ(draw("{{bx20,10}}"), 300);
  place.further[0] = 0x10;
  EXPECT_EQ(draw("{{c=blue}}12.50{{c=}} CR"), 579);
  // A position inside the row counts from the start of the line, even though the row is to be set
  // right.
  EXPECT_EQ(draw("12.50{{x5}}Press Enter now"), 5 + plain);
}

TEST_F(markup, a_layout_column_counts_from_its_top) {
  // The short rule is there to leave ink that painted() can find; 10 + 25 = 35.
  draw("{{y25,hl10}}");
  EXPECT_EQ(painted().y, 35);
  line.y = 30;
  const flag_scope layout(task, flag::page_layout);
  draw("{{y25,hl10}}");
  // The line has moved down to 30, but y25 still counts from the 10 of place.y; from the line it
  // would be 55.
  EXPECT_EQ(painted().y, 35);
}

TEST_F(markup, a_guarded_figure_is_a_blot) {
  const auto inked = [&] {
    draw("111");
    int dark = 0;
    // Walks the top left 60 x 40 pixels row by row, n % 60 being the column and n / 60 the row,
    // and counts those with a red part below 128 as inked.
    for (int n = 0; n < 60 * 40; ++n) dark += red_of(colour_at(dc, n % 60, n / 60)) < 128;
    return dark;
  };
  const int readable = inked();
  field.paint_mode = 1;
  EXPECT_GT(inked(), readable * 3 / 2);
}

TEST_F(markup, a_face_that_a_text_names_never_becomes_the_usual_one) {
  // Narrow letters tell the faces apart, since a fixed-pitch face gives them far more room. The
  // first face is then emptied twice, and a text or call naming courier must not fill that place.
  const int usual = measure("ill");
  *task->face_table[0] = 0;
  measure("{{f=courier}}x");
  EXPECT_EQ(measure("ill"), usual);
  *task->face_table[0] = 0;
  const int fixed = measure_text(1, "ill", "courier", 0, 14, 0);
  EXPECT_EQ(measure("ill"), usual);
  // The context now holds courier at 30. Asking for another size must keep that face and give the
  // same width as courier named outright at 14.
  want_font(dc, black, add_font("courier"), 0, 30, 0);
  EXPECT_EQ(measure_text(1, "ill", "", font_number::another_size, 14, 0), fixed);
}

TEST_F(markup, widened_letters_grow_in_height_when_asked) {
  task->zoom_pct = task->height_pct = 100;
  task->width_pct = 200;
  task->calibrate_aspect = true;
  measure("{{s20}}H");
  // The letters are to be twice as wide, so the height follows: 20 * 200 / 100 = 40, with some
  // room for the font's own metrics.
  EXPECT_NEAR(field.text_height, 40, 3);
  // The request is used up by the call and has to be set again for another text.
  EXPECT_FALSE(task->calibrate_aspect);
}

TEST_F(markup, boxes_and_lists_draw_it_whatever_the_task_is_at) {
  // Measured before the task's scale changes, as the width that the box must still give.
  const int plain = measure("Rose");
  task->scale_x = task->zoom_pct = 300;
  const flag_scope printing(task, flag::printer_metrics);
  style_of(dc) = {.face = find_font({.height = 14}), .ink = blue};
  const marked_look look{.percent = 200, .link = green, .keep_apart = true};
  const marked_extent taken =
      draw_marked(dc, "HH{{x50}}{{hot}}{Rose;dd=inventory,12}{{x0,hl9}}", {10, 10, 0, 20}, look);
  ASSERT_EQ(taken.links.size(), 1u);
  EXPECT_EQ(taken.links[0].leads_to, "inventory,12");
  // The look's 200 percent applies to the position, not the task's 300: 10 + 50 * 2 = 110. The
  // letters keep the size of the font in the context.
  EXPECT_EQ(taken.links[0].x, 110);
  EXPECT_EQ(taken.links[0].width, plain);
  // Going back to x0 for the rule does not shrink the width, which reaches to the furthest end.
  EXPECT_EQ(taken.width, 100 + plain);
  EXPECT_TRUE(shows(blue, {10, 14, 20, 12}) && shows(green, {110, 10, plain, 20}));
  EXPECT_EQ(draw_marked(dc, "{{s32}}H", {}, look).height, 28);
  // At x2 the second word would cover the first; keep_apart moves it to 8 pixels behind the first
  // one.
  EXPECT_EQ(draw_marked(dc, "Rose{{x2}}Rose", {}, look).width, 2 * plain + 8);
  EXPECT_EQ(metrics_of(style_of(dc).face).height, 14);
}

TEST_F(markup, letters_and_colours_change_and_come_back) {
  const struct {
    const char* text;
    std::set<colour> shown;
  } cases[] = {{"HHH", {black}},
               {"{{c=blue}}HHH", {blue}},
               {"{{_red}}HHH", {red}},
               {"{{c=rgb(0,120,0)}}HHH", {green}},
               {"{{c=blue}}HHH{{c=}}HHH", {blue, black}},
               {"{{c=blue}}HHH{{z}}HHH", {blue, black}},
               {"{{COLOR=1,c=blue}}HHH", {black}},
               {"HHH{HHH}HHH", {black, emphasis}}};
  for (const auto& c : cases) {
    draw(c.text);
    // Checks absence as well as presence: count gives 0 or 1, so an ink that the set does not name
    // must not show up anywhere.
    for (colour ink : {black, blue, red, green, emphasis})
      EXPECT_EQ(shows(ink), c.shown.count(ink)) << c.text;
  }
  // A highlighted field overrides both the emphasis of braces and the colours a text asks for.
  field.field_flags = field_flag::highlight;
  draw("HHH{HHH}{{c=red}}HHH");
  EXPECT_FALSE(shows(emphasis) || shows(red));

  const int usual = measure("Text");
  EXPECT_GT(measure("{{s20}}Text"), usual);
  EXPECT_EQ(measure("{{s20,s=}}Text"), usual);
  // The field's font size is 14, and 14 + 6 = 20.
  EXPECT_EQ(measure("{{s+6}}Text"), measure("{{s20}}Text"));
  EXPECT_GT(measure("{{a0}}Text"), usual);
  EXPECT_EQ(measure("{{a0}}{{a-0}}Text"), usual);
  // A style begun inside braces goes on behind the closing one. Of the three braces in a row, two
  // end the command and the third ends the group.
  EXPECT_EQ(measure("{ {{a0}}}Text"), measure(" {{a0}}Text"));
  EXPECT_EQ(measure("{{a0,hot}}{}{{c=red}}Text"), usual);  // a choice ends the style before it
}

TEST_F(markup, fitted_texts_are_as_wide_as_they_must_be) {
  for (const char* text : {"{{mi200}}A text to be fitted", "{{mi60}}A text to be fitted",
                           "{{fi200}}A text to be fitted", "{{sq60}}A text to be fitted"}) {
    // Skips the two braces and the two letters of the command; atoi stops at the closing brace.
    const int wanted = std::atoi(text + 4);
    EXPECT_LE(std::abs(measure(text) - wanted), 2) << text;
  }
  // Squeezing only makes a text narrower, so one that already fits keeps its width.
  EXPECT_EQ(measure("{{sq300}}Short"), measure("Short"));
  EXPECT_EQ(measure("{{mi200}}Text{{z}}"), measure("{{mi200}}Text"));
  draw("{{fi200,10}}HHHH");
  EXPECT_LE(painted().depth, 10);
  draw("{{mi200}}H");  // the letter itself grows
  EXPECT_GT(painted().width, 120);
  const flag_scope columns(task, flag::fixed_pitch_all);
  // With fixed pitch, twenty narrow and twenty wide letters must come out equal even when
  // squeezed.
  EXPECT_EQ(measure("{{sq60}}iiiiiiiiiiiiiiiiiiii"), measure("{{sq60}}MMMMMMMMMMMMMMMMMMMM"));
  EXPECT_NEAR(measure("{{l30}}A text that is cut"), 26, 4);
}

TEST_F(markup, long_lines_of_a_box_break_between_words) {
  const box_lines two("The first words", 100);
  // Breaks the text at just over the width of three known words, paints it, and returns the number
  // of lines as the ratio of the depths.
  const auto lines = [&](const char* text) {
    const box_lines broken(text, 100, two.width + 2);
    EXPECT_LE(broken.width, two.width + 2) << text;
    fill_box(dc, {0, 0, 600, 60}, find_brush(white));
    broken.paint(dc, 0, 0, 600);
    return broken.depth / two.depth;
  };
  EXPECT_EQ(lines("The first words"), 1);
  EXPECT_EQ(lines("The first words   "), 1);
  // A word too long for a line has no blank to break at and is split between its letters.
  EXPECT_EQ(lines("WWWWWWWWWWWWWWW"), 3);
  EXPECT_EQ(lines("{The first words and so on}"), 3);
  EXPECT_EQ(lines("\\{WWWWWWWWWWWWWW}"), 3);
  EXPECT_EQ(lines("The {{c=red}}first words HHH {{hot}}{H H;dd=a b}"), 2);
  // The colour begun on the first line must carry over to the start of the second.
  EXPECT_TRUE(shows(red, {0, two.depth, 30, two.depth}));
}

TEST_F(markup, a_box_without_room_for_all_its_lines_says_that_there_are_more) {
  const int line = box_lines("A", 100).depth;
  const std::string some = "A\nB\n";
  // The third text is what the cut one should look like: of four lines in a room for three, the
  // last visible one gives way to the notice, so C and D both disappear.
  box_lines all(some + "C", 100), cut(some + "C\nD", 100), told(some + "and more", 100);
  all.fit_into(3 * line);
  cut.fit_into(3 * line);
  EXPECT_EQ(all.depth, 3 * line);
  EXPECT_EQ(cut.depth, 3 * line);
  EXPECT_LT(all.width, cut.width);
  EXPECT_EQ(cut.width, told.width);
}

TEST_F(markup, what_users_have_typed_into_a_box_asks_nothing_of_the_task) {
  std::string faces;
  for (int n = 0; n < 60; ++n) faces += "{{f=face" + std::to_string(n) + "}}";
  // Neither the sixty faces nor the barcode command change the width of the digits, and the next
  // check finds no face entered in the task's table.
  EXPECT_EQ(box_lines(faces + "{{f=}}{{bc=codepdf417}}123", 100).width, box_lines("123", 100).width);
  EXPECT_STREQ(task->face_table[1], "");
}

TEST_F(markup, a_cell_of_a_list_is_marked_up_too) {
  style_of(dc).face = find_font({.height = 14});
  EXPECT_GT(cell_width(dc, "{{s=24}}HH", 0), cell_width(dc, "HH", 0));
  paint_cell(dc, {10, 10, 200, 22}, "HHH {{c=red}}HHH", 0, black);
  EXPECT_TRUE(shows(black) && shows(red));
  paint_cell(dc, {300, 10, 60, 22}, "{{c=green}}HHH HHH HHH HHH", 0, black);
  EXPECT_TRUE(shows(green, {300, 10, 60, 22}));
  // The second cell ends at 300 + 60 = 360, and its text is too long for it; the first cell lies
  // further left and cannot affect this edge.
  EXPECT_LE(painted().x + painted().width, 360);
}

TEST_F(markup, a_text_measures_as_it_paints) {
  const char* texts[] = {"Plain",
                         "{{s18,a07A}}Sunken{{a068}} raised{{z}} plain",
                         "{{f=times}}A{{x60}}{B}{{r200}}12.50",
                         "{{mi150}}Fitted text{{z}} and more",
                         "{{bx0,12}}boxed",
                         "a\tb\t\tc",
                         "two\r\nlines"};
  for (const char* text : texts) EXPECT_EQ(draw(text), measure(text)) << text;

  const std::string file = testing::TempDir() + "/markup_test.pdf";
  device_context* const paper = create_pdf_context(file.c_str(), {.per_inch = 300});
  ASSERT_TRUE(paper);
  task->printer_dc = task->output_dc = paper;
  // Measuring on paper uses a context of its own, derived from the printer's, while drawing goes
  // to the page.
  task->printer_measure_dc = create_context(0, 0, paper);
  task->printer_x_scale = task->printer_y_scale = 300 * 100;
  start_document(paper, "Test");
  start_page(paper);
  for (const char* text : texts) {
    field.dc = paper;
    field.measuring = false;
    const int width = render_markup(&field, text, line);
    field.dc = task->printer_measure_dc;
    field.measuring = true;
    EXPECT_EQ(render_markup(&field, text, line), width) << text;
    // The public function must agree with the renderer, both when it paints and when it measures.
    EXPECT_EQ(measure_text_xyz(2, text, &place), width) << text;
  }
  EXPECT_EQ(measure_text_xyz(2, "{{x1.5}}", &place), 450);  // an inch and a half
  close_printer(paper);
  destroy_context(task->printer_measure_dc);
  task->printer_dc = task->printer_measure_dc = nullptr;
}

TEST_F(markup, pictures_stand_between_the_letters) {
  device_context* const dots = create_context(40, 20);
  fill_box(dots, {0, 0, 40, 20}, find_brush(red));
  picture* const taken = take_picture(dots, {0, 0, 40, 20});
  // The blank and the brackets in the file name must survive the parsing of the command.
  const std::string png = png_of(taken), path = testing::TempDir() + "markup_test (2).png";
  // The temporary stream closes at the end of the statement, so the file is complete before a text
  // refers to it.
  std::ofstream(path, std::ios::binary) << png;
  destroy_picture(taken);
  destroy_context(dots);

  const int a = measure("a");
  // Both sizes mean the same: with the depth left out it follows from the shape, 20 * 20 / 40 =
  // 10.
  for (const char* size : {",wp20,dp10", ",wp20"}) {
    const std::string text = "{{b=" + path + size + "}}a";
    EXPECT_EQ(draw(text.c_str()), 20 + a) << text;
    EXPECT_EQ(measure(text.c_str()), 20 + a) << text;
    const box b = painted();
    // A depth of 10 in the line of 20 leaves 5 above, so the picture covers rows 15 to 24 and
    // columns 11 to 30; rows 14 and 25 stay white.
    EXPECT_TRUE(colour_at(dc, 11, 15) == red && colour_at(dc, 30, 24) == red) << text;
    EXPECT_TRUE(colour_at(dc, 11, 14) == white && colour_at(dc, 11, 25) == white) << text;
    EXPECT_EQ(b.x, 11);
  }
  draw(("{{b=" + path + ",fw,fd}}").c_str());
  EXPECT_TRUE(colour_at(dc, 12, 12) == red && colour_at(dc, 587, 27) == red);
  draw(("{{b=" + path + ",wp80}}").c_str());  // deeper than the line: it hangs down
  EXPECT_TRUE(painted().y == 10 && painted().depth == 40);

  // A window that is wider than deep: the picture keeps its shape, in the middle of its room and of the line.
  task->scale_x = 200;
  task->scale_y = 150;
  // The room is 16 * 2 = 32 wide and 8 * 1.5 = 12 deep. Kept at two to one, the picture is 24
  // wide; it starts at 11 + (32 - 24) / 2 = 15 and at 10 + (20 - 12) / 2 = 14.
  EXPECT_EQ(draw(("{{b=" + path + ",wp16}}").c_str()), 32);
  const box b = painted();
  EXPECT_TRUE(b.x == 15 && b.width == 24 && b.y == 14 && b.depth == 12);
  std::remove(path.c_str());
}

TEST_F(markup, marks_say_where_characters_stand) {
  const char* text = "ab{{c=blue}}cd {ef}";
  // Caret and pointer marks are offsets into the raw text, with the commands counted.
  line_marks marks{.caret = 13};  // 'd'
  draw(text, &marks);
  EXPECT_EQ(marks.caret_x, 11 + measure("abc"));
  marks = {.pointer_x = 11 + measure("abcd e") + 1};
  draw(text, &marks);
  EXPECT_EQ(text[marks.pointed_at], 'f');
  marks = {.pointer_x = 500};
  draw(text, &marks);
  // A pointer far to the right yields the place behind the last letter, which is the closing brace
  // at 18 and not the text's end at 19.
  EXPECT_EQ(marks.pointed_at, 18);

  // The selection reaches beyond the six letters and must stop with them: no black may appear to
  // their right.
  marks = {.selected_from = 1, .selected_to = 13};
  draw("HHHHHH", &marks);
  const int one = measure("H");
  // The column before the first selected letter is wholly covered by the selection's ground, while
  // the letters in it are white.
  EXPECT_FALSE(shows(white, {11 + one, 11, 1, 18}));
  EXPECT_TRUE(shows(white, {11 + one, 11, 5 * one, 18}));
  EXPECT_FALSE(shows(black, {12 + 6 * one, 0, 100, 60}));

  // From the start of a block the pointer moves to the first character behind it; from an ordinary
  // letter it stays.
  EXPECT_STREQ(skip_markup(text, text + 2), "cd {ef}");
  EXPECT_STREQ(skip_markup(text, text + 1), "b{{c=blue}}cd {ef}");
}

TEST_F(markup, the_choice_under_the_mouse_is_told) {
  const char* text = "{{hot}}{HHH;dd=inventory,12}{{x100}}";
  task->mousex = 20;
  task->mousey = 20;
  draw(text);
  EXPECT_TRUE(shows(rgb(255, 0, 0)));
  EXPECT_TRUE(task->has(flag::hot_text_found));
  // The task receives the whole content of the braces, including the part that is not shown.
  EXPECT_STREQ(task->hot_text, "HHH;dd=inventory,12");
  // Here the mouse is right of the three letters but left of x100: the gap does not belong to the
  // choice.
  task->mousex = 90;
  draw(text);
  EXPECT_TRUE(shows(green));
}

TEST_F(markup, longer_texts_are_measured_piece_by_piece) {
  const std::string text = "{{c=red}}" + std::string(5000, 'x');
  EXPECT_EQ(measure_text(1, text.c_str(), "", 0, 14, 0), 5000 * measure("x"));
  EXPECT_EQ(measure_text(1, "x", "", 0, 14, 0x10000), 14);
  EXPECT_LT(measure_text(1, "ill", "", 0, 14, 0), measure_text(1, "ill", "COURIER", 0, 14, 0));
}

TEST_F(markup, printed_texts_leave_the_task_as_it_was) {
  const char* text = "{{c=blue}}HHH{{x60}}#~ {H}";
  // Sets a font and ink that differ from those the text uses, so that the checks below notice if
  // they are not put back.
  want_font(dc, red, 0, 1, 20, 0);
  task->sel_start = 3;
  EXPECT_EQ(print_text_xyz(text, red, white, &place), measure_text_xyz(1, text, &place));
  EXPECT_TRUE(shows(blue) && shows(red));
  EXPECT_EQ(task->sel_start, 3);
  EXPECT_EQ(task->current_font.size, 20);
  EXPECT_EQ(style_of(dc).ink, red);
  fill_box(dc, {0, 0, 600, 60}, find_brush(white));
  global.text_colour[1] = white;
  EXPECT_NEAR(print_text("HH", 100, 30), measure_text(1, "HH", "", 0, 12, 0), 1);
  const box b = painted();
  EXPECT_TRUE(b.x >= 100 && b.x < 104 && b.y >= 30 && b.y + b.depth <= 45);
}

// Whatever a text holds: it ends, it is only read, and nothing outside the clip changes.
TEST_F(markup, broken_texts_do_no_harm) {
  static constexpr const char* pieces[] = {"{{",
                                           "}}",
                                           "{",
                                           "}",
                                           "[[",
                                           "]]",
                                           "\\",
                                           ";",
                                           "\t",
                                           "\r\n",
                                           "   ",
                                           ",",
                                           "=",
                                           "(",
                                           ")",
                                           "-",
                                           ".5",
                                           "99999999999",
                                           "-7",
                                           "12",
                                           "s",
                                           "s=",
                                           "s+900",
                                           "f=times",
                                           "c=",
                                           "rgb(",
                                           "_red",
                                           "a07A",
                                           "a0269",
                                           "bx",
                                           "bx0,5",
                                           "hl",
                                           "vl",
                                           "t50",
                                           "fi",
                                           "mi",
                                           "sq",
                                           "l",
                                           "r",
                                           "cn",
                                           "d",
                                           "x",
                                           "y",
                                           "v",
                                           "h",
                                           "z",
                                           "o45",
                                           "bc=code128",
                                           "b=checkmark",

                                           "dd=",
                                           "ddx=",
                                           "dd=do,linkid=5",
                                           "hot",
                                           "COLOR",
                                           "text",
                                           "H\xF6\xF7\xFF",
                                           "wp",
                                           "fw"};
  // The fixed seed makes a failing text come back on the next run.
  std::mt19937 random(7);
  set_clip(dc, nullptr);
  // Covers columns 40 to 239 and rows 12 to 27. The fill in draw() is held to it too, so the
  // pixels outside must be white from the creation of the context.
  clip_to(dc, {40, 12, 200, 16});
  const auto outside = [&] {
    // Samples every third row and seventh column to save time, but looks at each column of row 27,
    // the last one inside the clip.
    for (int y = 0; y < 60; y += 3)
      for (int x = 0; x < 600; x += y == 27 ? 1 : 7)
        if ((x < 40 || x >= 240 || y < 12 || y >= 28) && colour_at(dc, x, y) != white) return true;
    return false;
  };
  for (int round = 0; round < 1000; round++) {
    std::string text;
    // The first round makes one very long text, the others up to 40 pieces.
    const int count = round == 0 ? 20000 : 1 + static_cast<int>(random() % 40);
    // One time in four an opening is added, so that many pieces are read as commands.
    for (int i = 0; i < count; i++) text += random() % 4 ? pieces[random() % std::size(pieces)] : "{{";
    const std::unique_ptr<char[]> exact(new char[text.size() + 1]);  // the sanitizer sees a step too far
    std::memcpy(exact.get(), text.c_str(), text.size() + 1);
    // Changes every 16 rounds and runs through neither, right, centred and both bits together.
    place.further[0] = round & 0x30;
    // The marks may lie beyond the text, and the selection may end before it starts, as in round
    // 17 with 8 and 0.
    line_marks marks{
        .selected_from = round % 9, .selected_to = round % 17, .caret = round % 50, .pointer_x = round % 600};
    draw(exact.get(), &marks);
    ASSERT_FALSE(outside()) << text;
    ASSERT_EQ(text, exact.get());
    const int length = static_cast<int>(text.size());
    ASSERT_TRUE(marks.pointed_at >= 0 && marks.pointed_at <= length) << text;
    // Skipping must stop at the terminating zero from any position, even in the middle of an
    // unfinished command.
    for (const char* at = exact.get(); *at; ++at)
      ASSERT_LE(skip_markup(exact.get(), at), exact.get() + length);
  }
}
