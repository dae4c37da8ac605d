// Documents that are kept as templates: "MEMDOCSAVE" makes one of the document just filed, "MEMORIZED" lists
// them and begins a new document from one.
#include "tables/memorize.h"

#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "bookkit/bookkit.h"
#include "exports.h"
#include "modules/document/records.h"
#include "modules/sheets/sheets.h"
#include "screen/screen.h"
#include "tables/jn.h"
#include "tables/nv.h"
#include "tables/seed_purchase_order.h"
#include "tables/vb.h"

namespace {

int database() { return current_pws()->task_database; }
const table_entry& templates() { return get_global_record()->tables[T_MEMORIZE][database()]; }

// The screen that opens a document has its table's name.
std::string screen_of(const record_buffer* document) {
  // Either memo flag is enough, so an invoice with just debit_memo set opens on ARMEMO too. This
  // test stands first, because an invoice without these flags has to fall through to the table's
  // name at the end.
  constexpr std::int64_t memo = nv::flags::credit_memo | nv::flags::debit_memo;
  if (belongs_to(document, T_INVOICE) && fixed_int(document, nv::fixed::flags) & memo) return "ARMEMO";
  if (belongs_to(document, T_PROCESS)) return screen_of_sheet(document);
  if (seed_mode() && belongs_to(document, T_BQ) &&
      list_shares_item(occ_text(document, seed_purchase_order::text::status, 1), "5"))
    return "GROWERCONTRACT";
  // A document of another table gets 0 here, so both flag tests below fail and it goes on to its
  // table's name. An entry with both flags set opens as IC, since that is tested first.
  const std::int64_t entry = belongs_to(document, T_JN) ? fixed_int(document, jn::fixed::flags) : 0;
  if (entry & jn::flags::inventory_change) return "IC";
  if (entry & jn::flags::for_job) return "INVJOB";
  return dadname(database(), head_of(document)->file, false);
}

// Looks up the words by the screen's name, not the table's, so a memo and an invoice get different
// titles. A sales order with number 1042 gives "Sales order 1042"; a screen that isn't in the list
// is shown by its own name.
std::string title_of(const record_buffer* document) {
  constexpr std::pair<const char*, const char*> names[] = {{"NV", "Invoice"},
                                                           {"ARMEMO", "Credit memo"},
                                                           {"KO", "Sales order"},
                                                           {"BQ", "Purchase order"},
                                                           {"VB", "Purchase invoice"},
                                                           {"JN", "Journal entry"},
                                                           {"IC", "Change of stock"},
                                                           {"INVJOB", "Stock for jobs"},
                                                           {"PROCESS", "Process"},
                                                           {"BLEND", "Blend"},
                                                           {"RECEIVER", "Receiver"},
                                                           {"COMPOSE", "Composition"},
                                                           {"GROWERCONTRACT", "Grower contract"}};
  const std::string kind = screen_of(document);
  const auto known = std::ranges::find(names, kind, &std::pair<const char*, const char*>::first);
  // The number is text 1 of the record, except in a purchase invoice, which has a field of its own
  // for it.
  const int number = belongs_to(document, T_VB) ? vb::text::number : 1;
  return (known == std::end(names) ? kind : known->second) + (' ' + text_in(document, number));
}

mlDMA template_of(mlDMA document) {
  // Finds the template by the address of its document. 0 means that there is none, or no index to
  // look in; save() then makes a new record.
  const index_handle index = templates().index[memorize::index::document];
  std::uint8_t key[most_key_bytes + 8] = {};
  if (!index) return 0;
  put_key_number(key, index, 1, document);
  return ixexac(database(), index, key);
}

// MEMDOCSAVE ------------------------------------------------------------------------------------------------

int begin_saving() {
  PWS* task = current_pws();
  // The address is taken and cleared in one step, so that whoever looks at the handover next
  // doesn't find this document again.
  const mlDMA address = task->handover.exchange(0);
  const record_ptr document(rcred(database(), address));
  if (!document) return popscreen();
  // The link put here is all that save() knows of the document: it reads the address back from
  // this field.
  labelled("DO").put_linked(title_of(document.get()), address);
  labelled("DT").put_day(static_cast<std::uint16_t>(task->saved_global_handover));
  // For a document that was memorized before, the screen starts with the name and the limit that
  // its template has now.
  const record_ptr known = read_of(database(), T_MEMORIZE, template_of(address));
  labelled("NA").put(text_in(known.get(), memorize::text::name));
  labelled("LI").put_amount(fixed_int(known.get(), memorize::fixed::limit));
  return 0;
}

// A document has one template: memorized again, that is changed.
int save() {
  if (ck_required()) return 0;
  const mlDMA document = labelled("DO").link();
  const bool saved = all_or_nothing(database(), [&] {
    // Looked up afresh, not carried over from begin_saving(): a template may have been made or
    // forgotten while the screen was open.
    const mlDMA known = template_of(document);
    record_ptr r =
        known ? lock_of(database(), T_MEMORIZE, known) : record_ptr(rcalc(database(), templates().number));
    if (!r) return false;
    const amount limit = labelled("LI").number();
    occ_put_value(r.get(), memorize::value::document, 1, document);
    occ_put_text(r.get(), memorize::text::name, 0, labelled("NA").text().c_str());
    put_fixed_int(r.get(), memorize::fixed::limit, limit);
    // Worked out again at each save, as the limit may have changed. With 5 uses, a limit of 5 sets
    // the flag and a limit of 6 doesn't; a limit of 0 means no limit.
    put_flags(r.get(), memorize::fixed::flags, memorize::flags::used_up,
              limit && fixed_int(r.get(), memorize::fixed::times_used) >= limit);
    // Only a new template starts with the day of the document; one that is changed keeps the day
    // it was last used.
    if (!known) put_fixed_int(r.get(), memorize::fixed::last_used, labelled("DT").day());
    return rcwrtd(database(), r) != 0;
  });
  // If the record couldn't be locked or written, the screen stays open with what was typed.
  return saved ? popscreen() : 0;
}

// MEMORIZED -------------------------------------------------------------------------------------------------

std::vector<mlDMA> all_by_name() {
  const index_handle index = templates().index[memorize::index::document];
  // An all-zero key starts the walk at the front of the index. Each step moves the key on, until
  // address 0 ends the loop.
  std::uint8_t key[most_key_bytes + 8] = {};
  std::vector<std::pair<std::string, mlDMA>> named;
  while (const mlDMA address = index ? ixstep(database(), index, key, 1) : 0) {
    std::string name = text_in(read_of(database(), T_MEMORIZE, address).get(), memorize::text::name);
    // Capitals serve for sorting only, so that "apple" comes before "Banana"; list() shows the
    // name as it stands in the record. Equal names are ordered by address.
    named.emplace_back(text_upper(name.data()), address);
  }
  std::ranges::sort(named);
  std::vector<mlDMA> addresses;
  for (const auto& [name, address] : named) addresses.push_back(address);
  return addresses;
}

// Those that are used up, or whose document is gone, are left out.
int list() {
  // forget() calls this again with one template fewer, so the former lines must go first.
  rcclr(0);
  int line = 0;
  for (const mlDMA address : all_by_name()) {
    const record_ptr r = read_of(database(), T_MEMORIZE, address);
    const record_ptr document(rcred(database(), occ_value(r.get(), memorize::value::document, 1)));
    if (!document || fixed_int(r.get(), memorize::fixed::flags) & memorize::flags::used_up) continue;
    // The line number rises only here, after the test, so templates left out leave no gap. NA
    // carries the address of the template and DO that of its document; use() and forget() read
    // them back from the line of the cursor.
    labelled("NA").put_linked(text_in(r.get(), memorize::text::name), address, ++line);
    labelled("DO").put_linked(title_of(document.get()), head_of(document.get())->address, line);
    labelled("US").put_number(fixed_int(r.get(), memorize::fixed::times_used), line);
    labelled("LI").put_amount(fixed_int(r.get(), memorize::fixed::limit), line);
    put_day_in(0, labelled("DT"), line, day_in(r.get(), memorize::fixed::last_used));
  }
  return 0;
}

int use() {
  PWS* task = current_pws();
  task->raise(flag::jump);
  const record_ptr document(rcred(database(), labelled("DO").link(task->curline)));
  // The line may be empty, or the document may have gone since the list was made.
  if (!document) return 0;
  // Handed over before the screen is opened, so that the template's address is already there when
  // that screen starts.
  task->handover = labelled("NA").link(task->curline);
  screen(opened::by_name, 1, 0, screen_of(document.get()).c_str());
  return 0;
}

// The template leaves the list. Its record stays: the documents made from it lead there, and count.
int forget() {
  const PWS* task = current_pws();
  const mlDMA address = labelled("NA").link(task->curline);
  const std::string name = labelled("NA").text(task->curline);
  // A line without a template asks nothing. The record is locked only after the answer, so nobody
  // waits for it while the question stands.
  if (!address || !ask_yes_no(message::caution, ("Forget " + with_backslashes(name)).c_str())) return 0;
  record_ptr r = lock_of(database(), T_MEMORIZE, address);
  if (!r) return 0;
  occ_put_value(r.get(), memorize::value::document, 0, 0);
  rcwrtd(database(), r);
  // The lines below move up, so the whole list is built anew and their links move with them.
  list();
  redisplay();
  return 0;
}

constexpr module_export exports[] = {{1, "begin_saving", begin_saving},
                                     {2, "save", save},
                                     {3, "list", list},
                                     {4, "use", use},
                                     {5, "forget", forget}};
constexpr module_label labels[] = {{"NA"}, {"DO"}, {"DT"}, {"LI"}, {"US", 0, true}};
constexpr module_table table{"memorize", exports, std::size(exports), labels, std::size(labels)};

}

// The one name seen from outside: the functions above have internal linkage and are reached
// through the table.
extern "C" [[gnu::visibility("default")]] const module_table* module_exports() { return &table; }
