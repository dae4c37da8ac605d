// The master list: where each record lies, chained by table.
#include "databases.h"
#include "store.h"

// Keeps each table's elements in a doubly linked chain that starts at a slot in the file header. A
// new element goes in front, and the first one's previous names that slot, while a next of 0 ends
// the chain. Linking and unlinking leave the record count alone: count_records changes it
// separately.
static bool is_chain_head(DMA at) { return at >= chain_head(1) && at <= chain_head(most_tables); }

bool link_element(view& v, mlDMA at, int table, DMA data, int size) {
  if (table < 1 || table > most_tables || at < first_position) return false;
  const mlDMA next = v.header()->table_chain[table];
  if (next) {
    const auto* element = v.at<master_element>(next);
    // Checked before anything is written, so that a chain whose first element doesn't point back
    // to its head stays as it was.
    if (next < first_position || !element || element->previous != chain_head(table)) {
      report(alert::failure, "DMA1 is within database header");
      return false;
    }
    v.put(next + offsetof(master_element, previous), at);
  }
  const auto tag = static_cast<std::uint16_t>(table + table_tag);
  return v.put(at, master_element{next, chain_head(table), data, size, tag, 0}) &&
         v.put(chain_head(table), at);
}

// A neighbour that doesn't name the element keeps its link: it belongs to somebody else.
bool unlink_element(view& v, mlDMA at) {
  const auto* found = v.at<master_element>(at);
  if (at < first_position || !found) {
    report(alert::in_log, "Can't free MLE");
    return false;
  }
  const master_element e = *found;
  auto relink = [&](DMA link, mlDMA to, const char* error) {
    mlDMA now = 0;
    if (v.read(link, sizeof now, &now) && now == at)
      v.put(link, to);
    else
      report(alert::in_log, "%s", error);
  };
  // The header slot is itself the link; in an element it is the next field.
  if (is_chain_head(e.previous))
    relink(e.previous, e.next, "MLE pointer error [2]");
  else
    relink(e.previous + offsetof(master_element, next), e.next, "MLE pointer error [1]");
  if (e.next) relink(e.next + offsetof(master_element, previous), e.previous, "MLE pointer error [3]");
  return true;
}

// A count of 0 isn't lowered, or it would wrap round to a huge number: with -1, 5 becomes 4 but 0
// stays 0.
void count_records(view& v, int table, int by) {
  const std::uint64_t count = v.header()->record_count[table - 1];
  if (by > 0 || count) v.put(offsetof(file_header, record_count) + 8 * (table - 1), count + by);
}

mlDMA mlfirst(int db, int table) {
  if (table < 1 || table > most_tables) return 0;
  return peek(database_number(db), [&](view& v) { return v.header() ? v.header()->table_chain[table] : 0; });
}

// The sign of steps gives the direction: -2 follows previous twice. A chain that ends sooner gives
// 0.
mlDMA mlget(int db, mlDMA from, int steps) {
  return peek(database_number(db), [&](view& v) {
    mlDMA at = from;
    for (int left = std::abs(steps); left && at; --left) {
      const auto* e = v.at<master_element>(at);
      at = !e ? 0 : steps > 0 ? e->next : e->previous;
      if (at < first_position) at = 0;  // the end, or the chain's head
    }
    return at;
  });
}
