// Gives every prompt its number and its place. At run time the framework scales them with the window.
#include <map>
#include <set>
#include "alerts/alerts.h"
#include "event_list.h"
#include "exports.h"
#include "global_record.h"
#include "grid.h"
#include "inp_vals.h"
#include "key_codes.h"
#include "prompt_entry.h"
#include "pws.h"
#include "screen/mouse.h"
#include "screen_text.h"
#include "sizes.h"
#include "textops/textops.h"

namespace {

using namespace screen_sizes;

// Labels and names are compared in this form, so that "Item" and "ITEM" are one.
std::string capitals(std::string text) {
  for (char& c : text)
    if (c >= 'a' && c <= 'z') c -= 'a' - 'A';
  return text;
}

// Works on one screen; `run` sets the order of the steps. Prompts get their numbers by being
// appended to `screen.prompts`: number n stands at index n - 1, so a changed order of appending
// changes what numbers refer to. Errors are collected with `fail`, and the work often goes on
// after one, so that a run can tell several.
struct layout {
  screen_text& screen;
  std::vector<std::string>& errors;
  // For a popup it's at first the room that there is; `run` then sets it to what's needed.
  screen_size size;

  int common_bottom = margin;    // where pages begin
  // 0 while nothing stands on the page; `place_block` then begins at `common_bottom`.
  std::vector<int> page_bottom;  // by page, 0: what is on all
  int right_edge = 0;            // of all blocks so far
  // 0 without tabs, or when the rule waits in `further`.
  int tab_rule = 0;              // its number
  // Where the text gives its fields numbers, what takes no input comes behind all of them.
  bool has_own_numbers = false;
  std::vector<screen_prompt> further;
  text_box last;                                 // the block before
  std::vector<std::pair<int, text_box>> placed;  // all blocks before, with their page
  // In capitals. `add` fills it, so it's complete only when all prompts are in.
  std::set<std::string> labels;

  void fail(int line, const std::string& cause) {
    errors.push_back(screen.file + ":" + std::to_string(line) + ": " + cause);
  }

  const module_label* find_label(const std::string& name) const;
  void reserve_values(screen_block&);
  void check_labels();
  int add(const screen_prompt&);
  int add_fixture(const screen_prompt&);
  void add_further();
  void add_ground();
  void leave_numbers_free(const screen_block&);
  void add_tabs();
  void place_cells(screen_block&);
  int shared_captions(const screen_block&) const;
  void place_fields(screen_block&, int x, int y);
  void place_under(screen_block&, const screen_prompt& column, int y);
  int missing_to_edge(int page, int x, int right) const;
  void place_lines(screen_block&, int x, int y);
  void add_bar(const screen_block&, int head, int x, int y, int depth);
  void move_right(screen_block&, int by);
  void place_block(screen_block&);
  text_box place_buttons(int y);
  void let_grow(screen_prompt&) const;
  void lengthen_rule(screen_prompt&) const;
  void check_lists();
  void check_overlaps();
  void settle_start();
  void settle_links();
  void settle_leaving();
  void run();
};

// Prompts and their numbers --------------------------------------------------------------------------------

const module_label* layout::find_label(const std::string& name) const {
  // Modules are searched in the screen's order, and the first hit counts. One that doesn't exist
  // is passed over here, as `check_labels` reports it.
  for (const auto& m : screen.modules)
    if (const module_table* table = find_module(m.name.c_str()))
      for (int n = 0; n < table->label_count; ++n)
        if (capitals(table->labels[n].name) == capitals(name)) return &table->labels[n];
  return nullptr;
}

// Behind an account stand its centres, behind an item its lot: modules find such values by counting on from
// the label. Those that the text doesn't show become hidden prompts.
void layout::reserve_values(screen_block& block) {
  // Rebuilds the block's prompts so that the values behind a known label follow it without a gap.
  // If a label has two values and the text shows just the second, a hidden prompt takes the first
  // place and the text's own prompt the second.
  std::vector<screen_prompt> all;
  for (std::size_t n = 0; n < block.prompts.size(); ++n) {
    const screen_prompt p = block.prompts[n];
    // The loop below takes up such prompts where they stand in their right place. One that turns
    // up here is out of order, or its label has no such value, so it's reported and dropped.
    if (p.behind) {
      fail(p.line, p.label + "+" + std::to_string(p.behind) + " must stand right behind " + p.label);
      continue;
    }
    all.push_back(p);
    if (p.has_twin) all.push_back({.line = p.line, .label = twin_label, .flags = prompt_flag::hidden});
    const module_label* known = p.label.empty() ? nullptr : find_label(p.label);
    for (int k = 1; known && k <= known->behind; ++k) {
      const bool told = n + 1 < block.prompts.size() && block.prompts[n + 1].behind == k &&
                        capitals(block.prompts[n + 1].label) == capitals(p.label);
      screen_prompt value;
      value.line = p.line;
      value.flags = prompt_flag::hidden | (p.flags & prompt_flag::display_only);
      if (told) value = block.prompts[++n];
      // Otherwise `add` would report that the label stands behind two prompts.
      value.label.clear();
      value.behind = 0;
      all.push_back(value);
    }
  }
  block.prompts = all;
}

// Has to wait until all prompts are added, since `add` fills `labels`.
void layout::check_labels() {
  for (const auto& m : screen.modules) {
    const module_table* table = find_module(m.name.c_str());
    if (!table) {
      fail(m.line, "there is no module " + m.name);
      continue;
    }
    std::string missing;
    for (int n = 0; n < table->label_count; ++n)
      if (!table->labels[n].optional && !labels.count(capitals(table->labels[n].name)))
        missing += (missing.empty() ? "" : ", ") + std::string(table->labels[n].name);
    if (!missing.empty()) fail(m.line, "module " + m.name + " needs prompts with these labels: " + missing);
  }
}

// Gives the number of the new prompt, counted from 1. A label that's there already, in whatever
// case, is reported, but its prompt is still added. Twins share one label and are excepted.
int layout::add(const screen_prompt& p) {
  if (!p.label.empty() && p.label != twin_label && !labels.insert(capitals(p.label)).second)
    fail(p.line, "the label " + p.label + " stands behind two prompts");
  screen.prompts.push_back(p);
  return static_cast<int>(screen.prompts.size());
}

// For prompts that take no input. 0 means that the number isn't known yet, as the prompt is put
// off until `add_further`.
int layout::add_fixture(const screen_prompt& p) {
  if (!has_own_numbers) return add(p);
  further.push_back(p);
  return 0;
}

void layout::add_further() {
  for (const screen_prompt& p : further) add(p);
}

// The first prompt is what others take for granted, and stays empty. The second is the ground that all stand
// on; a popup is as large as it.
void layout::add_ground() {
  // Because of these two, loops over what stands on the screen begin at index 2. The size of the
  // ground is preliminary: `run` sets it again, at index 1, when that of a popup is known.
  screen_prompt nothing, ground;
  nothing.flags = prompt_flag::hidden | prompt_flag::display_only;
  ground.flags = prompt_flag::display_only | prompt_flag::backdrop;
  ground.caption = " ";
  ground.box = {0, 0, size.width, size.depth};
  if (screen.popup) ground.box.look = box_look::inner_thick;  // its window has no border
  add(nothing);
  add(ground);
}

// Callers type into some screens by the numbers of their prompts.
void layout::leave_numbers_free(const screen_block& block) {
  // With 5 prompts so far and a `from` of 10, copies of the empty first prompt fill the numbers 6
  // to 9, and the next one added gets 10. A number that's already given can't be had again.
  if (block.from <= std::ssize(screen.prompts) || block.from > most_prompts)
    return fail(block.line, "prompt " + std::to_string(block.from) + " isn't free");
  screen.prompts.resize(block.from - 1, screen_prompt(screen.prompts[0]));
}

// Each page has a tab, unless its name stands in parentheses; that of the page shown is no button, and has a
// mark under it. A rule closes the row.
void layout::add_tabs() {
  constexpr int mark_depth = 3;
  const auto has_tab = [](const std::string& page) { return !page.starts_with('('); };
  const int count = static_cast<int>(screen.pages.size());
  if (std::ranges::count_if(screen.pages, has_tab) < 2) return;
  const module_export* show_page = find_export("screen", "show_page");
  // Goes to the front, before the functions that the screen has already.
  if (const module_export* begin = find_export("screen", "begin_pages"))
    screen.functions.insert(screen.functions.begin(),
                            {module_number("screen"), begin->number, 0, "", event_mask::screen_start});
  screen_prompt fixture{.line = screen.line, .flags = prompt_flag::display_only};
  const int below = common_bottom + button_depth;
  for (int n = 1, x = margin; n <= count; ++n) {
    if (!has_tab(screen.pages[n - 1])) continue;
    // Three prompts make up a tab: its bold name and the mark below it, both for page n alone, and
    // a button for the other pages. Name and button can overlap because no page shows both.
    screen_prompt tab = fixture, mark = fixture;
    tab.caption = heading_colour + screen.pages[n - 1];
    tab.style = text_bold;
    tab.page = mark.page = std::to_string(n);
    tab.box = {x, common_bottom, button_width(tab), button_depth - mark_depth};
    tab.box.text_style = text_centred | text_bold;
    add_fixture(tab);
    mark.caption = mark_colour;
    mark.box = {x, below - mark_depth, tab.box.width, mark_depth};
    add_fixture(mark);
    tab.caption = screen.pages[n - 1];
    tab.page.clear();
    // For page 2 of 3 this gives "1,3". Pages without a tab are listed, too, so that the button
    // also works from there.
    for (int other = 1; other <= count; ++other)
      if (other != n) tab.page += (tab.page.empty() ? "" : ",") + std::to_string(other);
    tab.flags = prompt_flag::hot_spot;
    tab.kind = prompt_kind::button;
    tab.box.text_style = text_centred;
    if (show_page)
      tab.functions.push_back({module_number("screen"), show_page->number, n, "", event_mask::key(371)});
    add_fixture(tab);
    right_edge = std::max(right_edge, x = tab.box.right());
  }
  fixture.caption = " ";
  fixture.box = {margin, below, size.width - 2 * margin, 1, 1, 0, 0, 0, edge(plain, side::top)};
  tab_rule = add_fixture(fixture);
  common_bottom = below + block_gap;
}

// Grids of fields ------------------------------------------------------------------------------------------

// Rows and columns of the prompts that aren't told theirs: the next free cells.
void layout::place_cells(screen_block& block) {
  std::set<std::pair<int, int>> taken;
  // The cell to try next. It also follows prompts that are told their place, so that those behind
  // them go on from there.
  int row = 1, column = 1;
  for (screen_prompt& p : block.prompts) {
    if (!has_place(p)) continue;
    if (!p.row) {
      if (p.kind == prompt_kind::heading && column > 1) {
        ++row;
        column = 1;
      }
      // Ends with a free cell inside the grid. With 2 columns, row 1, column 3 leads to row 2,
      // column 1, and on from there if that's taken.
      while (column > block.columns || taken.count({row, column}))
        if (++column > block.columns) {
          ++row;
          column = 1;
        }
      p.row = row;
      p.column = column;
    }
    if (p.column > block.columns) {
      fail(p.line, "these fields stand in " + std::to_string(block.columns) + " columns");
      // The grid uses the column as an index, so the work goes on with one that exists.
      p.column = 1;
    }
    // A `span` of 0 means up to the next taken cell or the last column: in an empty row of 3
    // columns, a prompt at column 2 gets a span of 2. Only the prompts before it count as taken,
    // and only its first row is looked at.
    const bool as_far_as_free = !p.span;
    if (as_far_as_free) p.span = 1;
    while (as_far_as_free && p.column + p.span <= block.columns && !taken.count({p.row, p.column + p.span}))
      ++p.span;
    // The grid reads its entry at `column + span`, and its lists end with the index `columns + 1`.
    // A longer span would lead past their end.
    p.span = std::min(p.span, block.columns - p.column + 1);
    row = p.row;
    column = p.column + p.span;
    for (int r = p.row; r < p.row + rows_of(p); ++r)
      for (int c = p.column; c < p.column + p.span; ++c)
        if (!taken.insert({r, c}).second)
          fail(p.line, "row " + std::to_string(r) + ", column " + std::to_string(c) + " is taken already");
  }
}

bool stands_at_left(const screen_block& block) {
  return block.kind == block_kind::fields && block.under.empty() && !block.beside && !block.at_right;
}

// Fields that stand below each other on a page begin at one place, unless some captions are much longer.
int layout::shared_captions(const screen_block& block) const {
  // Measured from this block's own captions: if they need 60, a block with 90 counts and one with
  // 120 doesn't, being more than 60 + 40. A block on all pages keeps to its own width.
  constexpr int much = 40;
  const int own = first_captions(block);
  if (!block.page || !stands_at_left(block)) return own;
  int widest = own;
  for (const screen_block& other : screen.blocks) {
    const int width = other.page == block.page && stands_at_left(other) ? first_captions(other) : 0;
    if (width <= own + much) widest = std::max(widest, width);
  }
  return widest;
}

void layout::place_fields(screen_block& block, int x, int y) {
  for (screen_prompt& p : block.prompts)
    if (p.kind == prompt_kind::heading) p.style |= text_bold;
  grid g(block, x, y, shared_captions(block));
  // Totals keep free room to their left, where boxes about records open.
  const int almost = block.at_right ? 40 : 130;
  // `reach` does nothing unless 1 to `almost` pixels are missing: with 100, a usual block is
  // widened, and one at the right isn't. A popup is left out, as its width isn't settled yet.
  if (block.even && !screen.popup) g.reach(size.width - margin, almost);
  last = {x, y, 0, 0};
  for (screen_prompt& p : block.prompts) {
    if (!has_place(p)) continue;
    put_into_grid(p, g);
    // The outline of a field that fills its room reaches `frame` beyond the column. That part
    // isn't counted, so that the block ends with its columns.
    last.width = std::max({last.width, p.data.right() - frame - x, p.box.right() - x});
    // Pictures and bars count with their real end, other prompts with the start of the row behind
    // them.
    const bool picture = p.kind == prompt_kind::picture || p.kind == prompt_kind::bar;
    last.depth = std::max(last.depth, (picture ? p.box.bottom() : g.top[p.row + rows_of(p)]) - y);
  }
}

// Totals: each under the column that it sums up, its caption to the left.
void layout::place_under(screen_block& block, const screen_prompt& column, int y) {
  last = {column.data.x, y, column.data.width, 0};
  for (screen_prompt& p : block.prompts) {
    if (!has_place(p)) continue;
    const int width = width_of(p.caption), top = y + last.depth;
    if (data_width(p) > column.data.width) fail(p.line, "this field is wider than its column");
    put_data(p, column.data.x, top, column.data.width, depth_of_line(p), 0);
    p.data.frame_left = column.data.frame_left;
    p.data.frame_right = column.data.frame_right;
    if (width) p.box = {column.data.x - caption_gap - width, top, width + caption_gap, depth_of_line(p)};
    p.box.text_x = padding;
    if (width && p.box.x < 0) fail(p.line, "there's no room for the caption left of the column");
    last.depth += depth_of_line(p) + row_depth - field_depth;
  }
}

// Lists ----------------------------------------------------------------------------------------------------

void layout::add_bar(const screen_block& block, int head, int x, int y, int depth) {
  screen_prompt bar = block.bar;
  bar.line = block.line;
  bar.group = head;
  put_bar(bar, x, y, depth, bar_flag::upright);
  // Functions that the text binds to the bar take the place of the usual scrolling, and the flag
  // marks that.
  if (!bar.functions.empty())
    bar.flags |= bar_flag::own_lines;
  else if (const module_export* scroll = find_export("screen", "vert_scrollbar_block"))
    bar.functions.push_back({module_number("screen"), scroll->number, 0, "", event_mask::key(382)});
  add(bar);
}

// 0 for a prompt without a place, so that it adds nothing to the sums in `place_lines`.
int column_width(const screen_prompt& p) {
  return has_place(p) ? std::max(data_width(p), width_of(p.caption) + 2 * padding + 2) : 0;
}

// What some of a list's columns need: those of all its pages, or those that only one page has.
struct column_run {
  // `wide` counts the columns without a `span`, among which `spare` is divided.
  int width = 0, wide = 0;
  int x = 0, spare = 0;  // while they are placed

  // To be called once for each column that has a place, as it uses up `wide` and `spare`. A spare
  // 10 among 3 columns gives 3, 3 and 4, so rounding loses nothing. A column without a `span` was
  // counted in `wide` before, so the division is never by 0.
  int next_width(const screen_prompt& p) {
    const int share = p.span ? 0 : std::max(spare, 0) / wide--;
    spare -= share;
    return column_width(p) + share;
  }
};

// A list that almost ends with what stands above it, or with the margin, shall end there.
int layout::missing_to_edge(int page, int x, int right) const {
  // The nearest edge at or beyond the list's end counts. If the list ends at 560 and a box above
  // at 600, 40 are missing; with 620 it would be 60, which is too many, and the result is 0.
  constexpr int almost = 50;
  int edge = size.width - margin;
  for (const auto& [on, box] : placed)
    if (on == page && box.x == x && box.right() >= right) edge = std::min(edge, box.right());
  return edge - right <= almost ? edge - right : 0;
}

// A page's own columns stand right of the common ones.
void layout::place_lines(screen_block& block, int x, int y) {
  const int depth = block.lines * line_depth, above = block.bare ? 0 : heading_depth;
  // By page, as each column names it; the empty name holds the common columns.
  std::map<std::string, column_run> runs;
  for (screen_prompt& p : block.prompts) {
    p.lines = block.lines;
    p.limit = block.limit;
    p.flags |= prompt_flag::list_column;
    if (p.flags & field_flag::no_changes) p.flags |= field_flag::no_caret;  // its lines are only chosen
    runs[p.page].width += column_width(p);
    runs[p.page].wide += has_place(p) && !p.span;
  }
  column_run& common = runs[""];
  // The pages' own columns all start at the same x, so the widest set counts and not the sum: sets
  // of 100 and 140 take 140.
  int own_width = 0;
  for (const auto& [page, run] : runs)
    if (!page.empty()) own_width = std::max(own_width, run.width);
  const int needed = common.width + own_width + bar_width, rest = size.width - margin - x - needed;
  if (rest < 0) fail(block.line, "this list is " + std::to_string(-rest) + " pixels too wide");
  // A popup is only as wide as what stands above the list. Where no common column is wide, those of the pages
  // are.
  const bool grows = std::ranges::any_of(runs, [](const auto& run) { return run.second.wide > 0; });
  int spare = 0;
  if (grows) {
    spare = std::max(screen.popup ? right_edge - x - needed : rest, 0);
  } else if (!screen.popup && common.width) {
    // No column asks for more room, but the few pixels to a near edge still have to go somewhere,
    // so the widest common column is made wide. Those of single pages count as 0 here and aren't
    // chosen.
    const auto width = [](const screen_prompt& p) { return p.page.empty() ? column_width(p) : 0; };
    std::ranges::max_element(block.prompts, {}, width)->span = 0;
    common.wide = 1;
    spare = missing_to_edge(block.page, x, x + needed);
  }
  const int in_common = common.wide ? spare : 0;
  // A narrower set also gets what it lacks to the widest. With 140 for the widest, 100 for this
  // one and 20 spare for the pages, it has 60 to share out.
  for (auto& [page, run] : runs) {
    run.x = page.empty() ? x : x + common.width + in_common;
    run.spare = page.empty() ? in_common : own_width + spare - in_common - run.width;
  }

  // The number that the first column is about to get. This holds only as long as nothing else is
  // added before the loop below.
  const int head = static_cast<int>(screen.prompts.size()) + 1;
  for (screen_prompt& p : block.prompts) {
    p.group = head;
    if (has_place(p)) {
      column_run& run = runs[p.page];
      const int width = run.next_width(p);
      p.box = {run.x, y, width, heading_depth, 0, 0, 1, 0, heading_look};
      p.box.text_x = padding;
      if (p.picture.starts_with('>') || p.style & text_right) p.box.text_style = text_right;
      if (p.caption.empty()) p.caption = " ";
      put_data(p, run.x, y + above, width, depth, cell_look | box_look::one_separator);
      // `above` is 0 then, so the data begins at `y`, and its top edge takes the place of the
      // headings.
      if (block.bare) {
        p.box = {};
        p.caption.clear();
        p.data.look = cell_look | edge(plain, side::top);
      }
      run.x += width;
    }
    add(p);
  }
  add_bar(block, head, x + needed + spare - bar_width, y, above + depth);
  last = {x, y, needed + spare, above + depth};
}

// Blocks ---------------------------------------------------------------------------------------------------

std::string pages_of(const screen_block& block) {
  std::string list;
  for (int page = block.page; page && page <= block.last_page; ++page)
    list += (list.empty() ? "" : ",") + std::to_string(page);
  return list;
}

// What stands left of a hidden field, the place of boxes about records, stays at the left margin.
void layout::move_right(screen_block& block, int by) {
  if (by <= 0) return;
  // The last hidden field beyond the first column counts.
  const screen_prompt* between = nullptr;
  for (const screen_prompt& p : block.prompts)
    if (has_place(p) && p.flags & prompt_flag::hidden && p.column > 1) between = &p;
  // A box without a width isn't in use and stays. `last` follows: it gets wider if a part of the
  // block stays at the left, and moves as a whole otherwise.
  for (screen_prompt& p : block.prompts)
    for (text_box* box : {&p.box, &p.data})
      if (box->width && (!between || p.column >= between->column)) box->x += by;
  (between ? last.width : last.x) += by;
}

void layout::place_block(screen_block& block) {
  int& bottom = block.page ? page_bottom[block.page] : common_bottom;
  int x = margin, y = bottom;
  if (block.page && !y) y = common_bottom;
  // A block on all pages has to stand clear of the deepest of them.
  if (!block.page) y = std::max(y, std::ranges::max(page_bottom));
  if (block.beside) {
    x = last.right() + 2 * column_gap;
    y = last.y;
  }

  if (!block.under.empty()) {
    // Looks through the prompts already added, so the column must stand in a block before this
    // one. If it isn't found, none of the block's prompts are added.
    const auto column =
        std::find_if(screen.prompts.begin(), screen.prompts.end(),
                     [&](const screen_prompt& p) { return capitals(p.label) == capitals(block.under); });
    if (column == screen.prompts.end())
      return fail(block.line, "there is no column " + block.under + " above");
    place_under(block, *column, column->data.bottom() + 2);
  } else if (block.kind == block_kind::lines) {
    place_lines(block, x, y);
  } else {
    place_fields(block, x, y);
    if (block.at_right) move_right(block, size.width - margin - last.right());
  }
  // `place_lines` has added the prompts of a list itself.
  if (block.kind != block_kind::lines)
    for (screen_prompt& p : block.prompts) {
      const bool takes_input = p.kind == prompt_kind::field || p.kind == prompt_kind::check_box;
      // Has to be set before `add_fixture`, because the loop in `run` that fills in pages doesn't
      // reach prompts that are put off.
      if (block.page && p.page.empty()) p.page = pages_of(block);
      if (takes_input)
        add(p);
      else
        add_fixture(p);
    }

  if (last.right() > size.width - margin)
    fail(block.line,
         "these fields are " + std::to_string(last.right() - size.width + margin) + " pixels too wide");
  placed.emplace_back(block.page, last);
  bottom = std::max(bottom, last.y + last.depth + block_gap);
  for (int page = block.page + 1; page <= block.last_page; ++page) page_bottom[page] = bottom;
}

// Buttons stand at the bottom, on all pages, in as many rows as they need. Gives what they cover.
text_box layout::place_buttons(int y) {
  // `run` calls this twice: at 0 to learn how much room the buttons need, and then at their final
  // place.
  text_box all{margin, y};
  int x = margin;
  for (screen_block& block : screen.blocks)
    for (screen_prompt& p : block.prompts) {
      if (block.kind != block_kind::buttons) continue;
      // The first button of a row never moves down, as it would fit no better there.
      if (x > margin && x + button_width(p) > size.width - margin) {
        x = margin;
        y = all.bottom() + button_gap / 2;
      }
      put_button(p, x, y, button_width(p));
      if (p.box.right() > size.width - margin) fail(p.line, "there's no room for this button");
      x = p.box.right() + button_gap;
      all.width = std::max(all.width, p.box.right() - all.x);
      all.depth = std::max(all.depth, p.box.bottom() - all.y);
    }
  return all;
}

// A prompt without a page is on all of them, and so shares one with any other.
bool share_page(const screen_prompt& a, const screen_prompt& b) {
  return a.page.empty() || b.page.empty() || list_shares_item(a.page.c_str(), b.page.c_str());
}

bool touch(const text_box& a, const text_box& b) {
  // An empty box touches nothing. Boxes that only meet don't touch either: one that ends at 100
  // leaves room for one that begins at 100.
  return a.width && a.depth && b.width && b.depth && a.x < b.right() && b.x < a.right() && a.y < b.bottom() &&
         b.y < a.bottom();
}

// To the right, as far as the screen lets it; then to the left. It covers a neighbour whole, or not at all.
void layout::let_grow(screen_prompt& p) const {
  constexpr int times = 3;
  if (!p.grows) return;
  const int most = size.width - margin;
  p.grown = p.data;
  // A column of a list may use the whole way between the margins. With 600 as `most`, one at 500
  // with a width of 80 grows to 240, and the next line moves it left to 360. Other fields stop at
  // `most` and keep their left edge.
  p.grown.width = std::min(times * p.data.width, most - (p.group ? margin : p.data.x));
  p.grown.x = std::min(p.data.x, most - p.grown.width);
  // A neighbour that's touched widens the field to that one's right end, but not beyond `most`.
  // The field never gets narrower here, as its width is the lower limit of the clamp.
  for (std::size_t n = 2; n < screen.prompts.size() && !p.group; ++n)
    if (const screen_prompt& q = screen.prompts[n];
        &q != &p && share_page(p, q) && (touch(p.grown, q.box) || touch(p.grown, q.data)))
      p.grown.width = std::clamp(q.data.right() - p.grown.x, p.grown.width, most - p.grown.x);
}

// The rule below a popup's heading leads to its right edge, unless something stands there.
void layout::lengthen_rule(screen_prompt& heading) const {
  if (!screen.popup || heading.kind != prompt_kind::heading) return;
  text_box longer = heading.box;
  // Needs the final width of the popup, so `run` calls this only when that's settled.
  longer.width = size.width - margin - longer.x;
  for (std::size_t n = 2; n < screen.prompts.size(); ++n)
    if (const screen_prompt& q = screen.prompts[n];
        &q != &heading && share_page(heading, q) && (touch(longer, q.box) || touch(longer, q.data)))
      return;
  heading.box = longer;
}

void layout::check_overlaps() {
  // Looks at each pair once, and reports at most one overlap for each prompt.
  for (std::size_t n = 2; n < screen.prompts.size(); ++n)
    for (std::size_t m = 2; m < n; ++m) {
      const screen_prompt &a = screen.prompts[n], &b = screen.prompts[m];
      if (!share_page(a, b) ||
          !(touch(a.box, b.box) || touch(a.box, b.data) || touch(a.data, b.box) || touch(a.data, b.data)))
        continue;
      fail(a.line, (a.caption.empty() ? "this" : a.caption) + " covers what line " + std::to_string(b.line) +
                       " shows");
      break;
    }
}

// The framework takes over only so much of each list.
void layout::check_lists() {
  // `settle_leaving` has to run before this, as the functions that it adds take room in the lists
  // as well.
  const auto check = [&](const std::vector<bound_function>& functions, const event_list_room& room,
                         char separator, int line) {
    const event_texts texts = texts_of(functions, separator);
    const struct {
      const char* what;
      std::size_t length;
      int most;
    } lists[] = {{"module numbers", texts.modules.size(), room.modules},
                 {"function numbers", texts.functions.size(), room.functions},
                 {"arguments", texts.arguments.size(), room.arguments},
                 {"texts for functions", texts.argument_texts.size(), room.argument_texts},
                 {"events", texts.masks.size(), room.masks}};
    for (const auto& list : lists)
      if (list.length > static_cast<std::size_t>(list.most))
        fail(line, std::to_string(functions.size()) + " functions are too many: their " + list.what +
                       " take " + std::to_string(list.length) + " characters, " + std::to_string(list.most) +
                       " are read");
  };
  using all = global_record;
  constexpr event_list_room global_room{sizeof all::global_modules - 1, sizeof all::global_functions - 1,
                                        sizeof all::global_arguments - 1,
                                        sizeof all::global_argument_texts - 1, sizeof all::global_masks - 1};
  check(screen.functions, capitals(screen.name) == "GLOBAL" ? global_room : screen_list_room, '\xFF',
        screen.line);
  for (const screen_prompt& p : screen.prompts) check(p.functions, prompt_list_room, '\xFE', p.line);
}

void layout::settle_start() {
  for (std::size_t n = 2; n < screen.prompts.size() && !screen.first_prompt; ++n) {
    const screen_prompt& p = screen.prompts[n];
    // Without a name to start with, the first prompt that has none of these four flags is chosen.
    // If there's none, the number stays 0, and that isn't an error.
    const bool chosen = screen.start.empty()
                            ? !(p.flags & (prompt_flag::display_only | prompt_flag::hot_spot |
                                           prompt_flag::hidden | prompt_flag::only_by_jump))
                            : capitals(p.label) == capitals(screen.start);
    if (chosen) screen.first_prompt = static_cast<int>(n) + 1;
  }
  if (!screen.first_prompt && !screen.start.empty())
    fail(screen.start_line, "there is no prompt " + screen.start + " to begin with");
}

void layout::settle_links() {
  for (screen_prompt& p : screen.prompts) {
    if (p.next.empty()) continue;
    // Gives a number to each link, so all prompts must have theirs by now. If several have the
    // same label, the first one counts.
    const auto to =
        std::ranges::find(screen.prompts, capitals(p.next), [](auto& q) { return capitals(q.label); });
    if (to == screen.prompts.end()) fail(p.line, "there is no prompt " + p.next + " to go on with");
    p.next_prompt = static_cast<int>(to - screen.prompts.begin()) + 1;
  }
}

// F9 and Esc both leave a screen. Where a function is bound to one of them, it decides for both: else the
// other would drop the user's work unasked.
void layout::settle_leaving() {
  // Masks with `key_coded` are compared as a whole from bit 25 up; a test for any common bit, as
  // for other events, would also find other keys.
  const auto bound_to = [this](std::uint32_t mask) {
    std::vector<bound_function> found;
    for (const bound_function& f : screen.functions)
      if (mask & event_mask::key_coded ? f.mask >> 25 == mask >> 25 && f.mask & event_mask::key_coded
                                       : f.mask & mask)
        found.push_back(f);
    return found;
  };
  constexpr std::uint32_t f9 = event_mask::key(key::f9), esc = event_mask::event(field_event::esc);
  // Copies, because `screen.functions` grows below.
  const std::vector<bound_function> for_f9 = bound_to(f9), for_esc = bound_to(esc);
  screen.functions_leave = !for_f9.empty() || !for_esc.empty();
  if (!for_f9.empty() && !for_esc.empty()) return;
  // If neither is bound, there's nothing to go through. Otherwise each function is added once
  // more, the same but for its mask, which now names the other key.
  for (bound_function f : for_f9.empty() ? for_esc : for_f9) {
    f.mask = for_f9.empty() ? f9 : esc;
    screen.functions.push_back(f);
  }
}

void layout::run() {
  // A menu is neither laid out nor checked: its prompts are taken as they stand, behind an empty
  // first one.
  if (screen.menu) {
    screen.prompts.push_back({});
    for (const screen_block& block : screen.blocks)
      screen.prompts.insert(screen.prompts.end(), block.prompts.begin(), block.prompts.end());
    return;
  }
  page_bottom.resize(screen.pages.size() + 1);
  const text_box buttons = place_buttons(0);
  const int for_buttons = buttons.depth ? buttons.depth + block_gap : 0;
  add_ground();
  // Must be known before the first call of `add_fixture`, that is, before tabs and blocks are
  // placed. Only a block with both a number and a page counts.
  has_own_numbers = std::ranges::any_of(screen.blocks, [](auto& b) { return b.from && b.page; });
  // A loop of its own, since `shared_captions` looks at later blocks, too, and their cells must be
  // given out by then. `reserve_values` comes first because it replaces the block's prompts.
  for (screen_block& block : screen.blocks) {
    if (block.kind != block_kind::buttons) reserve_values(block);
    if (block.kind == block_kind::fields && block.under.empty()) place_cells(block);
  }
  bool tabs = false;
  int bottom = 0;
  for (screen_block& block : screen.blocks) {
    if (block.kind == block_kind::buttons) continue;
    // Done at the first block that has a page, so that common blocks before it stand above the
    // tabs.
    if (block.page && !tabs) {
      add_tabs();
      tabs = true;
    }
    if (block.from) leave_numbers_free(block);
    const std::size_t first = screen.prompts.size();
    place_block(block);
    // For the columns of lists; one that names a page itself keeps it.
    for (std::size_t n = first; n < screen.prompts.size() && block.page; ++n)
      if (screen.prompts[n].page.empty()) screen.prompts[n].page = pages_of(block);
    right_edge = std::max(right_edge, last.right());
    bottom = std::max(bottom, last.bottom());
    // The blocks behind this one aren't placed any more, so labels in them may be reported as
    // missing, too.
    if (bottom > size.depth - margin - for_buttons) {
      fail(block.line, "there's no room for these lines any more: begin another page");
      break;
    }
  }
  if (screen.popup) {
    size.width = std::max(right_edge, buttons.right()) + margin;
    size.depth = bottom + margin + for_buttons;
  }
  add_further();
  // A popup's new width leaves room for the widest row measured before, so the rows break at the
  // same places and the depth found then still holds.
  place_buttons(size.depth - margin - buttons.depth);
  // Only now, since `add` copies the prompts and their places have just become final.
  for (const screen_block& block : screen.blocks)
    for (const screen_prompt& p : block.prompts)
      if (block.kind == block_kind::buttons) add(p);
  // Both look at neighbours and at the screen's width, so all prompts must be in and a popup's
  // size settled.
  for (screen_prompt& p : screen.prompts) {
    let_grow(p);
    lengthen_rule(p);
  }
  if (tab_rule) screen.prompts[tab_rule - 1].box.width = size.width - 2 * margin;
  screen.prompts[1].box.width = size.width;
  screen.prompts[1].box.depth = size.depth;
  check_labels();
  check_overlaps();
  settle_leaving();
  check_lists();
  settle_start();
  settle_links();
}
}

// Changes `screen` in place. If `errors` has grown, the screen may be laid out only in part.
void lay_out(screen_text& screen, std::vector<std::string>& errors, screen_size size) {
  layout{screen, errors, size}.run();
}
