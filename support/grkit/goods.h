// A lot or a variety, with the records that stand behind it.
//
//   const seed_goods lot = address;                        nothing is read yet
//   lot.text(lot::text::package)                           the lot's, else its parent's
//   lot.variety_text(variety::text::specie)                of a substitute its master's
//
// Each record is read when it is first asked for, and only once: whoever works long on one lot keeps this
// object. It doesn't follow what others change meanwhile, so each filing begins with a new one.
#pragma once
#include <map>
#include <optional>
#include "composite_account.h"
#include "record/record.h"

class seed_goods {
 public:
  seed_goods() = default;  // none: pounds are pounds without it
  seed_goods(mlDMA lot_or_variety, int database = 0) : address(lot_or_variety), db(database) {}
  seed_goods(const record_buffer* r) : given(r) {}  // stays the caller's

  explicit operator bool() const { return record(); }
  bool is_lot() const;
  const record_buffer* record() const;   // the lot or variety itself, null: none
  const record_buffer* parent() const;   // of a lot, null: it has none
  const record_buffer* variety() const;  // that keeps the stock: a substitute's master

  std::string text(int field, int line = 1) const;
  std::string variety_text(int field, int line = 1) const;
  std::string unit() const;                   // in which its stock is counted: "L" when it has none
  bool has_class(const char* classes) const;  // one of "NSD,NDP", of the variety
  bool has_status(const char* codes) const;   // one of "DRM,RJT", of the lot
  std::string number() const;                 // VARIETY.LOT

 private:
  mlDMA address = 0;
  int db = 0;
  const record_buffer* given = nullptr;
  // Empty: not read yet.
  mutable std::optional<record_ptr> own, behind_lot, behind_variety;
};

// For a walk over many lines: each lot and variety is read once.
class goods_at_hand {
 public:
  explicit goods_at_hand(int database = 0) : db(database) {}
  const seed_goods& operator[](mlDMA lot_or_variety) {
    return all.try_emplace(lot_or_variety, lot_or_variety, db).first->second;
  }

 private:
  int db;
  std::map<mlDMA, seed_goods> all;
};

// Of the lot, else of the one that it comes from, else of the variety: lot::accounts, variety::accounts. It
// may have none.
composite_account account_of(const seed_goods&, int place_on_lot, int place_on_variety);

std::string variety_unit(const record_buffer* variety);
std::string lot_unit(const record_buffer* lot);
