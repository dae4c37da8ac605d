// The screen shows one subtotal at a time. The others wait in a hidden field, one item each.
#include "designer.h"
#include "slotio/items.h"

using namespace report_field;

static bool is_page_field(int field) {
  return field == controls || (field >= break_data && field <= break_link) ||
         (field >= item_row && field <= item_justify);
}

// Takes page_shown along as well, though put_page never writes it back.
static subtotal_page page_on_screen() {
  subtotal_page shown;
  for (int field = page; field <= item_justify; ++field)
    if (is_page_field(field) || field == page_shown)
      shown.items[field] = parted(occ_text(0, field, 0), '\xFF');
  return shown;
}

static void put_page(const subtotal_page& shown) {
  for (int field = page; field <= item_justify; ++field)
    if (is_page_field(field)) occ_put_text(0, field, 0, joined(shown.items[field], '\xFF').c_str());
}

static int stored_count() { return occ_count(0, stored_pages); }

static void show_number(int n) {
  put_screen_text(page, 1, std::to_string(n));
  put_screen_text(page_shown, 1, std::to_string(n));
}

void give_places(subtotal_page& shown) {
  for (int line = 1; line <= shown.lines(item_mask); ++line)
    for (const int field : {item_row, item_column})
      if (!shown.text(item_mask, line).empty() && shown.text(field, line).empty())
        shown.put(field, line, "1");
}

// Files the fields under page_shown, as another number may have been typed into page by now.
// Afterwards page_shown has that number while the fields still hold the old page, so a load must
// come before the next store.
static void rg_store_subtot() {
  const int n = std::atoi(screen_text(page_shown).c_str());
  subtotal_page shown = page_on_screen();
  // A blank page is written only over a stored one: emptying page 2 of 3 leaves page 3 in its
  // place.
  if (n > 0 && (n <= stored_count() || !is_blank_page(shown))) {
    give_places(shown);
    occ_put_text2(0, stored_pages, n, packed_page(shown).c_str());
  }
  put_screen_text(page_shown, 1, screen_text(page));
}

void rg_load_subtot(int n) {
  if (n <= 0) return;
  put_page(unpacked_page(screen_text(stored_pages, n)));
  show_number(n);
}

static void go_to_page(int n) {
  if (n <= 0) return;
  // A new page counts before it is stored: with 3 stored, going to 4 shows 4.
  put_screen_text(page_count, 1, std::to_string(std::max(stored_count(), n)));
  if (n > stored_count())
    put_page({});
  else
    rg_load_subtot(n);
  show_number(n);
  to_first_lines(break_data, item_justify);
  state().painted.clear();
}

// The others have new numbers once one was put in or taken out. 0: it is gone.
static void renumber_pages(const std::function<int(int)>& place_now) {
  state().copied_page = place_now(state().copied_page);
  constexpr int headings = 100, subtotals = 200;
  for (const int sections : {headings, subtotals}) follow_code_sections(sections, place_now);
  note_change();
}

// The letter comes with the button: N the number typed, 1 next, 0 previous, Insert, Delete, Copy, Paste.
int get_subtot() {
  const PWS* const task = current_pws();
  const char letter =
      *task->request_text ? *task->request_text : static_cast<char>('0' + task->call_argument);
  designer_state& s = state();
  constexpr int most_pages = 99;
  const int here = std::clamp(std::atoi(screen_text(page).c_str()), 0, most_pages);
  // Comes before the count is read, as it may add a page. From a filled page 4 behind 3 stored
  // ones, Next goes to 5; from a blank one it stays on 4.
  rg_store_subtot();
  const int count = stored_count();
  int target = here;
  switch (letter) {
    case '1': target = std::min(here, count) + 1; break;
    case '0': target = here - 1; break;
    case 'I':
      occ_insert(0, stored_pages, std::max(here, 1), "");
      renumber_pages([here](int n) { return n + (n >= std::max(here, 1)); });
      break;
    case 'D':
      if (!here) return 0;
      if (here <= count) occ_delete(0, stored_pages, here);
      // With 2 deleted, 1 stays, 2 becomes 0 and 3 becomes 2.
      renumber_pages([here](int n) { return n == here ? 0 : n - (n > here); });
      // Deleting the last of 4 shows 3; when none is left, page 1 comes up blank.
      target = std::clamp(here, 1, std::max(stored_count(), 1));
      break;
    // Only the number is kept, so Paste takes what that page holds by then.
    case 'C': s.copied_page = here; break;
    case 'P':
      if (!s.copied_page || !here) return 0;
      occ_put_text2(0, stored_pages, here, screen_text(stored_pages, s.copied_page).c_str());
      note_change();
      break;
    // With 3 stored, a typed 9 leads to 4.
    default: target = std::clamp(here, 1, count + 1);
  }
  // Needed for the same number too: after Insert or Paste the fields still show the old page.
  go_to_page(target);
  return 0;
}
