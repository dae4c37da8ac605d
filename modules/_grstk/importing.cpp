// Varieties of another company that this one lacks.
#include <filesystem>
#include "alerts/alerts.h"
#include "bookkit/company.h"
#include "grstk.h"
#include "keyin/keyin.h"
#include "linefiles/linefiles.h"
#include "rightskit/rightskit.h"
#include "tables/variety.h"

namespace {

// Its links lead to records of the other company. Stock, cost and prices are everybody's own.
void make_own(record_buffer* r) {
  using columns = variety::text;
  // Value fields up to this number are cleared, all but entry_amount, because an address from the
  // other database means nothing in this one. A link with a higher number would be copied along,
  // so this must not be less than the highest of them.
  constexpr int last_field = 99;
  for (int field = 1; field <= last_field; ++field)
    if (field != variety::value::entry_amount) occ_put_value(r, field, 0, 0);
  for (const int own : {columns::unit_cost, columns::standard_cost, columns::price, columns::price_before,
                        columns::loose_stock, columns::loose_worth})
    occ_put_text(r, own, 0, "");
  put_fixed_int(r, variety::fixed::stock, 0);
  char classes[200];
  text_copy_max(classes, occ_text(r, columns::classes, 1), sizeof classes - 1);
  // The other classes stay: put_accounts reads them afterwards to see whether the variety keeps
  // stock.
  list_remove_items(classes, "ALI");
  occ_put_text2(r, columns::classes, 1, classes);
}

void put_accounts(record_buffer* r) {
  const std::array<composite_account, 3> usual = usual_accounts();
  const bool keeps_stock = !list_shares_item(occ_text(r, variety::text::classes, 1), "NDP");
  for (int n = keeps_stock ? 0 : 1; n < 3; ++n) {
    occ_put_value(r, variety::value::accounts, n + 1, usual[n].account);
    occ_put_value(r, variety::value::account_centre, n + 1, usual[n].centres[0]);
  }
}

// 0: it is here already, or can't be written.
mlDMA import(int db, const record_buffer* other) {
  const global_record& global = *get_global_record();
  const master_kind& kind = *master_kind_of(T_ITEM);
  const std::uint64_t numbers = chain_key(global.tables[T_ITEM][db].number);
  // Held from the search until the record is written, so that nobody files the same number in
  // between. If it can't be had, import_all passes over this variety and goes on.
  if (!rcdlok(db, numbers)) return 0;
  mlDMA made = 0;
  if (!find_master(db, kind, text_in(other, variety::text::number)))
    all_or_nothing(db, [&] {
      record_ptr r(rcalc(db, global.tables[T_ITEM][db].number));
      if (!r) return false;
      rccpy(other, r.get());
      // After the copy, which would overwrite its work, and before the accounts, as it clears
      // value fields.
      make_own(r.get());
      put_accounts(r.get());
      return (made = rcwrtd(db, r)) != 0;
    });
  rcdunlok(db, numbers);
  return made;
}

int import_all(int db, int from) {
  int imported = 0;
  index_cursor theirs(from, variety::table, variety::index::number);
  // Each variety is written by itself, so those before an interruption stay imported and are
  // counted.
  for (mlDMA at = theirs.all().first(); at && !ctrlc(); at = theirs.next()) {
    const record_ptr r(rcred(from, at));
    if (!r || !import(db, r.get())) continue;
    ++imported;
    show_message(message::plain, text_in(r.get(), variety::text::number).c_str(), 0, 0, "", "");
  }
  unhelp();
  return imported;
}

}

int ImportVariety() {
  if (!user_has_right(area::inventory, right_to::items, may::file)) return 0;
  std::string file = trimmed(labelled("FILE").text());
  if (file.empty()) return 0;
  if (std::filesystem::is_directory(file)) file += "/company.dat";
  // Only the last part of the path is looked at: "old" becomes "old.APL", whatever dots its
  // folders have. Without a slash, npos + 1 is 0 and the whole text is taken.
  if (file.substr(file.rfind('/') + 1).find('.') == file.npos) file += ".APL";
  const int own = current_database(), other = file_exists(file.c_str()) ? open_database(file.c_str()) : 0;
  select_database(own);
  if (!other) {
    show_alert(alert::plain, "This database can't be opened.");
    return 0;
  }
  const bool fits = other != own && is_seed_company(other);
  const int imported = fits ? import_all(own, other) : 0;
  // If the user named his own company, it must stay open.
  if (other != own) close_database(other);
  select_database(own);
  const std::string said =
      fits ? std::to_string(imported) + (imported == 1 ? " variety was" : " varieties were") + " imported."
           : "This isn't the company of another seed firm.";
  show_alert(alert::plain, said.c_str());
  return 0;
}
