// The master list: where each record lies, chained by table.
#include <cerrno>

#include "databases.h"
#include "store.h"

static constexpr std::uint32_t damage = 0x2800000;

static bool is_chain_head(DMA at) { return at >= chain_head(1) && at <= chain_head(most_tables); }

bool link_element(view& v, mlDMA at, int table, DMA data, int size) {
  if (table < 1 || table > most_tables || at < first_position) return false;
  const mlDMA next = v.header()->table_chain[table];
  if (next) {
    const auto* element = v.at<master_element>(next);
    if (next < first_position || !element || element->previous != chain_head(table)) {
      report(0x800004, "DMA1 is within database header");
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
    report(damage, "Can't free MLE");
    return false;
  }
  const master_element e = *found;
  auto relink = [&](DMA link, mlDMA to, const char* error) {
    mlDMA now = 0;
    if (v.read(link, sizeof now, &now) && now == at)
      v.put(link, to);
    else
      report(damage, "%s", error);
  };
  if (is_chain_head(e.previous))
    relink(e.previous, e.next, "MLE pointer error [2]");
  else
    relink(e.previous + offsetof(master_element, next), e.next, "MLE pointer error [1]");
  if (e.next) relink(e.next + offsetof(master_element, previous), e.previous, "MLE pointer error [3]");
  return true;
}

mlDMA mlfirst(int db, int table) {
  if (table < 1 || table > most_tables) return 0;
  return peek(database_number(db), [&](view& v) { return v.header() ? v.header()->table_chain[table] : 0; });
}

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

DMA mlpdma(int db, mlDMA address) {
  const char* fault = address == 0               ? "mlDMA is zero"
                      : address < first_position ? "mlDMA too low"
                      : address & 1              ? "mlDMA odd"
                                                 : nullptr;
  if (fault) return report(damage, "%s file=%d", fault, db), 0;
  return peek(db, [&](view& v) -> DMA {
    const auto* e = v.at<master_element>(address);
    if (!e || e->size == -1 || is_released(*e)) return 0;
    if (e->data & 1) return report(damage, "rcdDMA odd file=%d", db), 0;
    return e->data;
  });
}

mlDMA dmamlp(int db, DMA data) {
  if (data < first_position || data & 1) {
    report(damage, data & 1 ? "rcdDMA odd" : "DMA too low");
    return 0;
  }
  return peek(db, [&](view& v) -> mlDMA {
    record_head head;
    if (!v.read(data, sizeof head, &head)) return 0;
    mlDMA address = head.address;
    if (head.length == -1) {
      const auto* area = v.at<free_area>(data);
      address = area ? area->former : 0;
    }
    if (address & 1)
      return report(damage, "mlDMA odd, rcdDMA=%llu", static_cast<unsigned long long>(data)), 0;
    return address;
  });
}

// Whether the file is as long as its header says, measured by its name: as any other station sees it.
bool same_size(int db) {
  for (int tries = 0; tries <= 100; ++tries) {
    if (tries) thread_sleep(1);
    const std::uint64_t said = peek(db, [](view& v) { return v.header() ? v.header()->allocated : 0; });
    const char* path = database_path(db);
    disk_file f = disk_open(path, 0);
    if (f == no_file) f = disk_open(path, file_mode::read_only);
    if (f == no_file) {
      report(4,
             "PathnamesMMD: %s\rClient_ID: %u\rDatabase No.: %d\rFile Name: %s\rCreateFile() failed for "
             "%s\rwith error %d",
             path, get_global_record()->client_number, db, path, path, errno);
      return false;
    }
    const std::int64_t size = disk_size(f);
    disk_close(f);
    if (size >= 0 && static_cast<std::uint64_t>(size) == said) return true;
  }
  return false;
}
