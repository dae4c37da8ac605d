// Documents of a customer, a vendor or an employee.
//
// The index that browsing follows is sorted by number and knows no names. That of the journal has the records
// of a name side by side, and each tells its document.
#include "by_name.h"

#include "get/common.h"
#include "inside.h"
#include "tables/tj.h"

bool leads_to(const documents& wanted, index_handle index, const std::uint8_t* key) {
  mlDMA address;
  std::memcpy(&address, key + index_of(index).key_length, sizeof address);
  return wanted.contains(address);
}

std::optional<documents> documents_by_name(const document_block& b,
                                           const std::function<bool(mlDMA name)>& takes, std::size_t most) {
  const index_handle by_kind = get_global_record()->tables[T_TJ][b.database].index[tj::index::kind];
  // What isn't in the books has no name, and the records of a companion name that.
  if (!by_kind || b.kind->entry || takes(0)) return std::nullopt;
  constexpr int kind_segment = 1, name_segment = 2;
  documents found;
  index_cursor names(b.database, by_kind), own(b.database, by_kind);
  for (mlDMA at = names.first(); at;) {
    const auto kind = get::number_in_key(by_kind, names.key, kind_segment);
    const auto name = get::number_in_key(by_kind, names.key, name_segment);
    if (takes(name))
      for (mlDMA posted = own.is(kind).is(name).first(); posted && found.size() <= most; posted = own.next())
        if (const record_ptr journal = read_of(b.database, T_TJ, posted))
          found.insert(occ_value(journal.get(), tj::value::document, 1));
    if (found.size() > most) return std::nullopt;
    constexpr int next_address = 2;  // they are even
    at = names.is(kind).from(name + next_address).first();
    if (!at) at = names.from(kind + 1).first();
  }
  return found;
}
