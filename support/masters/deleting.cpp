// A master record goes only when nothing refers to it.
#include "links.h"
#include "tables/ar.h"
#include "tables/dd.h"
#include "tables/defaults.h"
#include "tables/name.h"

namespace {

// What belongs to a name doesn't count as referring to it.
std::vector<mlDMA> own_records(int db, const record_buffer* r) {
  std::vector<mlDMA> own{head_of(r)->address};
  if (head_of(r)->file == table_number(db, T_NAME))
    for (const int link : {name::value::customer, name::value::vendor, name::value::employee})
      if (const mlDMA part = occ_value(r, link, 1)) own.push_back(part);
  return own;
}

std::string in_words(int db, const record_buffer* r) {
  constexpr struct {
    table_slot slot;
    const char* noun;
  } nouns[] = {{T_CUSTOMER, "customer"}, {T_VENDOR, "vendor"},   {T_EMPLOYEE, "employee"},
               {T_USER, "user"},         {T_GL, "account"},      {T_JOB, "job"},
               {T_ITEM, "item"},         {T_INVOICE, "invoice"}, {T_AUX, "serial number, lot or location"}};
  const int table = head_of(r)->file;
  if (table == table_number(db, T_TJ)) return "the journal";
  const bool has_name = table == table_number(db, T_CUSTOMER) || table == table_number(db, T_VENDOR);
  const std::string number =
      has_name ? number_of(db, T_NAME, occ_value(r, ar::value::name, 1)) : text_in(r, number_field);
  for (const auto& known : nouns)
    if (table == table_number(db, known.slot)) return known.noun + (" " + number);
  return "document " + number;
}

// The first one found. All values are looked at, not only those that a definition calls links: better to keep
// a record too many. The change log only tells of what has been.
std::string who_refers(int db, const record_buffer* record) {
  constexpr int most_tables = 128, tax_places = 21;
  const global_record& global = *get_global_record();
  const std::vector<mlDMA> own = own_records(db, record);
  const mlDMA target = own[0];
  if (target == global.default_centre || target == global.default_location) return "the settings";
  if (holds_value(record_ptr(rcone(db, defaults::record)).get(), target)) return "the System Defaults";
  if (holds_value(record_ptr(rcone(db, tax_places)).get(), target)) return "a tax place";
  for (int table = dd::table + 1; table <= most_tables; ++table) {
    if (table == table_number(db, T_AUDIT)) continue;
    for (mlDMA at = mlfirst(db, table); at; at = mlget(db, at, 1)) {
      if (std::find(own.begin(), own.end(), at) != own.end()) continue;
      if (const record_ptr r{rcred(db, at)}; r && holds_value(r.get(), target)) return in_words(db, r.get());
    }
  }
  return "";
}

card_result must_stay(const record_buffer* record, const std::string& because) {
  return refusal(text_in(record, number_field) + " can't be deleted: " + because +
                 ".\rMark it as dormant instead.");
}

// What was filed while the search took its time shows in the balance or the stock.
card_result delete_locked(int db, const master_kind& kind, mlDMA address) {
  record_ptr record(rcredlf(db, address, table_number(db, kind.table)));
  if (!record) return {};
  record_ptr part(kind.part_link ? rcredl(db, occ_value(record.get(), kind.part_link, 1)) : nullptr);
  if (kind.part_link && !part) return {};
  if (const char* why = kind.in_use(record.get(), part.get())) return must_stay(record.get(), why);

  const bool name_stays = own_records(db, record.get()).size() > 2;
  if (part && name_stays) {
    occ_put_value(record.get(), kind.part_link, 0, 0);
    mark_kinds_of_name(record.get());
  }
  if (part && name_stays ? !rcwrtd(db, record) : !rcdel(db, record)) return {};
  return !part || rcdel(db, part) ? card_result{address} : card_result{};
}

}

card_result delete_master(int db, const master_kind& kind, mlDMA address) {
  const record_ptr record(rcredf(db, address, table_number(db, kind.table)));
  if (!record) return refusal("Somebody else has deleted it already.");
  const record_ptr part(kind.part_link ? rcred(db, occ_value(record.get(), kind.part_link, 1)) : nullptr);
  if (kind.part_link && !part) return refusal(std::string("This name is no ") + kind.noun + ".");
  if (const char* why = kind.in_use(record.get(), part.get())) return must_stay(record.get(), why);
  if (const std::string who = who_refers(db, record.get()); !who.empty())
    return must_stay(record.get(), "it is used by " + who);
  card_result result;
  if (!all_or_nothing(db, [&] { return (result = delete_locked(db, kind, address)).address != 0; }))
    result.address = 0;
  return result;
}
