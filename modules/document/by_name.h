// Documents of a customer, a vendor or an employee: for those who look through many.
#pragma once
#include <functional>
#include <optional>
#include <unordered_set>
#include "document.h"

// Addresses. Those of other tables are among them.
using documents = std::unordered_set<mlDMA>;

// What was posted to the names that `takes` accepts. Nothing: the journal can't tell all of it, or it is more
// than `most`.
std::optional<documents> documents_by_name(const document_block&,
                                           const std::function<bool(mlDMA name)>& takes, std::size_t most);
// A key of that index, followed by its record's address.
bool leads_to(const documents&, index_handle, const std::uint8_t* key);
