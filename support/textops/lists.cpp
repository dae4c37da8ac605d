// Comma lists of codes, and long columns joined item by item.
#include "textops/item.h"
#include "textops/textops.h"

namespace {
// Takes the next item off a list, without the blanks round it; false when there is none left.
bool take_item(std::string_view* list, std::string_view* item) {
  // Only the views move; the text itself stays as it is. Empty items are passed over: "A,,B" gives
  // A, then B.
  while (!list->empty()) {
    const std::size_t comma = list->find(',');
    *item = without_blanks(list->substr(0, comma));
    list->remove_prefix(comma == list->npos ? list->size() : comma + 1);
    if (!item->empty()) return true;
  }
  return false;
}

// Whole items are compared, without regard to case: "AB" isn't found in "ABC".
bool holds(std::string_view list, std::string_view wanted) {
  std::string_view item;
  while (take_item(&list, &item))
    if (item.size() == wanted.size() && same_bytes<any_case>(item.data(), wanted.data(), item.size()))
      return true;
  return false;
}
}

int list_shares_item(const char* list, const char* items) {
  std::string_view wanted = item_of(items), item;
  while (take_item(&wanted, &item))
    if (holds(item_of(list), item)) return 1;
  return 0;
}

int list_add_item(char* list, int max, const char* items) {
  if (!list) return 0;
  // `items` may lie in the very text that is being changed.
  const kept_apart added(items, list, max);
  std::string_view rest = added, item;
  int changed = 0;
  while (take_item(&rest, &item)) {
    // The list is read anew each time, so an item named twice is added once.
    const std::string_view now = item_of(list);
    if (holds(now, item)) continue;
    const std::size_t end = now.size();
    const bool comma = end && now.back() != ',';
    // The item goes in first, with one byte held back for the comma, so that no comma is left
    // behind when the item doesn't fit: "A" becomes "AB", then "A,B". An item too long is skipped,
    // and a shorter one may still follow.
    if (!splice(list, end, 0, item, max - comma)) continue;
    if (comma) splice(list, end, 0, ",", max);
    changed = 1;
  }
  return changed;
}

int list_remove_items(char* list, const char* items) {
  if (!list) return 0;
  const kept_apart removed(items, list, text_length_list(list));
  int changed = 0;
  for (std::size_t at = 0;;) {
    const std::string_view now = item_of(list);
    if (at >= now.size()) return changed;
    const std::size_t comma = now.find(',', at), end = std::min(comma, now.size());
    const std::string_view item = without_blanks(now.substr(at, end - at));
    if (item.empty() || !holds(removed, item)) {
      at = end + 1;
    } else if (comma != now.npos) {
      // `at` stays, because the next item has moved up to it.
      splice(list, at, comma + 1 - at, {}, INT32_MAX);
      changed = 1;
    } else {  // the last one goes with the comma before it
      // In "A,B" the item B starts at 2, so the cut starts at 1 and "A" remains.
      const std::size_t start = at ? at - 1 : 0;
      splice(list, start, end - start, {}, INT32_MAX);
      return 1;
    }
  }
}
