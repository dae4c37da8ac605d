// From a field to the screen of the record behind it, and back with a record for an empty field.
#include "bookkit/bookkit.h"
#include "common.h"
#include "dataset/dataset.h"
#include "key_codes.h"
#include "tables/inventoryaux.h"
#include "tables/jn.h"
#include "tables/ko.h"
#include "tables/lot.h"
#include "tables/nv.h"
#include "tables/process.h"
#include "tables/seed_purchase_order.h"
#include "tables/tj.h"
#include "tables/vb.h"
#include "text_walk.h"

using namespace get;

namespace {

constexpr int by_number = 1;  // the first index of every table

// A screen without a record opens too, for the user to choose one there.
struct target {
  std::string screen;  // "": nothing opens
  mlDMA record = 0;
};

// Takes an address of any table, so what comes back has to be tested with is_in before its fields
// are read as those of one table.
record_ptr read_any(mlDMA address) { return record_ptr(rcred(current_database(), address)); }
bool is_in(const record_ptr& r, table_slot table) {
  return r && head_of(r.get())->file == table_number(table);
}

bool is_memo(const record_ptr& r) {
  return fixed_int(r.get(), nv::fixed::flags) & (nv::flags::credit_memo | nv::flags::debit_memo);
}

// Orders and quotations share a table and, in a standard company, not their screen.
const char* order_screen(const record_ptr& r) {
  const bool quoted = !seed_mode() && fixed_int(r.get(), ko::fixed::flags) & ko::flags::quoted;
  return quoted ? "Quote" : "KO";
}

// So do the purchase orders of a seed company and its growers' contracts.
const char* purchase_order_screen(const record_ptr& r) {
  return list_shares_item(occ_text(r.get(), seed_purchase_order::text::status, 1), "5") ? "GROWERCONTRACT"
                                                                                        : "BQ";
}

bool is_asked(const PWS* task) {
  return task->last_key == key::f1 || task->reqevent == field_event::double_click;
}

mlDMA value_of_field(const PWS* task) { return occ_value(0, task->curprompt, task->curline); }

// A text that names no record leaves the one that was known.
target by_text(const char* screen, table_slot table, const std::string& text, mlDMA known) {
  const mlDMA found = find_exact(table, by_number, text);
  return {screen, found ? found : known};
}

// Kinds of fields -------------------------------------------------------------------------------------------

// The first part of the text: the account, or a centre or job that stands alone.
target account_target(const PWS* task, const std::string& text, mlDMA known) {
  // "1200.5+J7" opens account 1200 and "+J7" opens job J7; if the field asks for a job,
  // "1200.5+J7" opens J7 as well. The search for a separator starts at 1, so a leading point stays
  // and ".5" is looked up whole.
  const bool has_job = text.find('+') != std::string::npos;
  if (same_text(task->request_text, "job") || text.starts_with('+'))
    return by_text("Job", T_JOB, has_job ? behind(text, '+') : text, known);
  return by_text("GL", T_GL, text.substr(0, text.find_first_of(".+", 1)), known);
}

// That of the item, else any with this number.
mlDMA find_mark(const std::string& number, mlDMA item) {
  constexpr int item_segment = 2;
  if (has_wildcard(number)) return 0;
  // The first pass asks for the item in its index segment (1 << 2 = 4), the second asks for
  // nothing there (0), so a mark of another item is found just when the item has none of its own.
  for (const bool own : {true, false}) {
    text_walk walk(T_AUX, inventoryaux::index::number, number);
    walk.search.numbers[item_segment] = item;
    walk.search.asked = own << item_segment;
    if (const mlDMA found = walk.next()) return found;
  }
  return 0;
}

target mark_target(const std::string& number, mlDMA known) {
  const mlDMA found = find_mark(number, 0);
  return {"InventoryAux", found ? found : known};
}

// VARIETY.LOT
target variety_target(const std::string& text, mlDMA known) {
  const mlDMA variety = find_exact(T_ITEM, by_number, before(text, '.'));
  const std::string number = behind(text, '.');
  index_cursor lots(current_database(), get::index_in(T_LOT, lot::index::number_variety));
  // The lot counts only together with its variety: "XL55.A12" opens lot A12 of XL55, or the
  // variety itself if it has no such lot.
  const mlDMA lot = variety && !number.empty() ? lots.is(number.c_str()).is(variety).first() : 0;
  return lot ? target{"LOT", lot} : target{"Inventory", variety ? variety : known};
}

target item_target(const std::string& text, mlDMA known) {
  if (seed_mode()) return variety_target(text, known);
  const mlDMA item = find_exact(T_ITEM, by_number, before(text, '.'));
  const std::string number = before(behind(text, '.'), '.');
  // "X1.R7.3" looks for mark R7 of item X1. An unknown item in front stops the search for the
  // mark, while ".R7" names no item and looks for the mark alone.
  const mlDMA mark = !number.empty() && (item || text[0] == '.') ? find_mark(number, item) : 0;
  return mark ? target{"InventoryAux", mark} : target{"Inventory", item ? item : known};
}

// A name that isn't of the kind opens as a plain name.
target name_target(int kind, mlDMA name) {
  constexpr const char* screens[] = {"Name", "AR", "AP", "Emp"};
  const record_ptr r = read(T_NAME, name);
  // `kind` is both the index of the screen and the field of the name record that must be filled
  // for that kind, so `screens` has to keep the order of the name kinds.
  return {screens[kind && r && !occ_value(r.get(), kind, 1) ? name_kind::any : kind], name};
}

// Several partners may use the same number: the calling screen tells in global_handover whose is meant.
// Without his, the document with the next number opens.
mlDMA by_partners_number(table_slot table, int index, const std::string& text) {
  const index_handle numbers = index_in(table, index);
  std::uint8_t key[most_key_bytes + 8] = {}, wanted[sizeof key];
  if (!numbers || !put_key_text(key, numbers, 1, text.c_str())) return 0;
  std::memcpy(wanted, key, sizeof key);
  // Step 0 finds the place, step 1 goes on from it. ixstep writes the key it reached into `key`,
  // hence the copy in `wanted` to tell where the number ends.
  for (int step = 0;; step = 1) {
    const mlDMA at = ixstep(current_database(), numbers, key, step);
    if (!at || std::memcmp(key, wanted, index_sig(numbers))) return at;
    // vb's field number is used for sales invoices too, so both tables must keep the journal in
    // the same field.
    const record_ptr journal = read_any(occ_value(read_any(at).get(), vb::value::journal, 1));
    // A document without a journal has no partner to compare and is taken as it is.
    if (!journal || occ_value(journal.get(), tj::value::name, 1) == global.global_handover) return at;
  }
}

const char* entry_screen(const record_ptr& r) {
  const std::int64_t kind = fixed_int(r.get(), jn::fixed::flags);
  return kind & jn::flags::inventory_change ? "IC" : kind & jn::flags::for_job ? "INVJOB" : "JN";
}

target entry_target(const std::string& text, mlDMA value) {
  const target found = by_text("JN", T_JN, text, value);
  return {entry_screen(read_any(found.record)), found.record};
}

// A field of checks may hold a receipt, and one of receipts a check.
target payment_target(bool disbursement, const std::string& text, mlDMA value) {
  const record_ptr r = read_any(value);
  // A value from another table turns the direction round: in a field of checks that holds a
  // receipt, true != true gives false, and receipts are searched. An empty value leaves the
  // field's own kind.
  const bool paid_out = disbursement != (r && !is_in(r, disbursement ? T_CD : T_CR));
  const mlDMA found = find_exact(paid_out ? T_CD : T_CR, by_number, text);
  // Paychecks come second, so a document with the same number in the table searched first wins.
  if (const mlDMA paycheck = disbursement && !found ? find_exact(T_PY, by_number, text) : 0)
    return {"PY", paycheck};
  return {paid_out ? "CD" : "CR", found ? found : value};
}

target document_target(int kind, mlDMA value) {
  const record_ptr r = read_any(value);
  switch (kind) {
    case drill::purchase: return {!is_in(r, T_INVOICE) ? "VB" : is_memo(r) ? "ARMEMO" : "NV", value};
    case drill::order: return {order_screen(r), value};
    // An empty ticket field opens nothing, unlike the other kinds here, whose screens open for a
    // choice.
    case drill::time_ticket: return {value ? "TimeTicket" : "", value};
    case drill::invoice:
      if (!r || is_in(r, T_INVOICE)) return {is_memo(r) ? "ARMEMO" : "NV", value};
      return {is_in(r, T_CR) ? "CR" : "VB", value};
    default: return {};
  }
}

// A sales order names it together with its vendor: "3001, Basin Hybrid Genetics".
target purchase_order_target(const std::string& text, mlDMA value) {
  // The text is cut at the comma to get the number. The screen is picked afterwards from the
  // order's status.
  const mlDMA order = by_text("", T_BQ, before(text, ','), value).record;
  return {purchase_order_screen(read_any(order)), order};
}

target target_of(PWS* task, int kind) {
  const std::string text = in_capitals(trimmed(cut(task->edit_text, 99)));
  // `known` is the record handed over earlier. It is dropped when the text is empty, so a cleared
  // field doesn't open the former record; `value` is read from the field whatever the text.
  const mlDMA known = text.empty() ? 0 : task->handover.load(), value = value_of_field(task);
  switch (kind) {
    case drill::account: return account_target(task, text, known);
    case drill::mark:
      // With a point the text names an item and its mark or lot, and goes on as an item.
      if (text.find('.') == std::string::npos)
        return seed_mode() ? by_text("LOT", T_LOT, text, known) : mark_target(text, known);
      [[fallthrough]];
    case drill::item: return item_target(text, known);
    case drill::name:
    case drill::customer:
    case drill::vendor:
    // The subtraction turns the drill kind into a name kind, so the four must be numbered in the
    // same order without gaps.
    case drill::employee: return name_target(kind - drill::name, by_text("", T_NAME, text, known).record);
    case drill::vendors_number: return {"VB", by_partners_number(T_VB, vb::index::vendors_number, text)};
    case drill::customers_number:
      return {"NV", by_partners_number(T_INVOICE, nv::index::any_customers_order, text)};
    case drill::disbursement:
    case drill::receipt: return payment_target(kind == drill::disbursement, text, value);
    case drill::paycheck: return by_text("PY", T_PY, text, known);
    case drill::journal: return entry_target(text, value);
    case drill::purchase_order: return purchase_order_target(text, value);
    default: return document_target(kind, value);
  }
}

target named_target(const PWS* task) {
  constexpr struct {
    const char* typed;
    const char* screen = typed;
  } screens[] = {{"NAME", "Name"},
                 {"CD"},
                 {"CR"},
                 {"JN"},
                 {"GL"},
                 {"JOB", "Job"},
                 {"INVENTORYAUX", "InventoryAux"},
                 {"INVAUX", "InventoryAux"},
                 {"INVENTORY", "Inventory"},
                 {"IC"},
                 {"LOT"},
                 {"VB"},
                 {"PY"},
                 {"BQ"},
                 {"NV"},
                 {"KO"},
                 {"QUOTE", "Quote"},
                 {"TIMETICKET", "TimeTicket"},
                 {"WG", "TimeTicket"},
                 {"TJ"}};
  const std::string text = in_capitals(trimmed(task->edit_text));
  // `kind` counts along with the list, so the three must stand in the order of the name kinds.
  for (int kind = name_kind::customer; const char* screen : {"AR", "AP", "EMP"}) {
    if (text == screen) return name_target(kind, task->handover);
    ++kind;
  }
  for (const auto& s : screens)
    if (text == s.typed) return {s.screen, task->handover};
  return {};
}

// Fields of any kind ----------------------------------------------------------------------------------------

// `asked` is the argument text.
const char* screen_of(const record_ptr& r, const std::string& asked) {
  constexpr struct {
    table_slot table;
    const char* screen;
  } plain[] = {{T_GL, "GL"},
               {T_ITEM, "Inventory"},
               {T_CD, "CD"},
               {T_CR, "CR"},
               {T_PY, "PY"},
               {T_TICKET, "Timeticket"},
               {T_LOT, "LOT"},
               {T_SALES_CONTRACT, "Sales contract"},
               {T_VB, "VB"},
               {T_JOB, "JOB"},
               {T_AGRONOTE, "AGRONOTE"}};
  const auto has_code = [&](int field, const char* codes) {
    return list_shares_item(occ_text(r.get(), field, 1), codes);
  };
  // One name can be customer, vendor and employee at once, so the screen asked for decides, not
  // the record.
  if (is_in(r, T_NAME)) return asked == "AR" ? "AR" : asked == "AP" ? "AP" : asked == "EMP" ? "Emp" : "Name";
  if (is_in(r, T_BQ)) return asked == "GROWERCONTRACT" ? "GROWERCONTRACT" : purchase_order_screen(r);
  if (is_in(r, T_INVOICE)) return is_memo(r) ? "ARMemo" : "NV";
  if (is_in(r, T_ORDER)) return order_screen(r);
  if (is_in(r, T_JN)) return entry_screen(r);
  if (is_in(r, T_PROCESS)) {
    // The order decides for a process with several marks: blend goes before receiver, and receiver
    // before compose.
    if (has_code(process::text::types, "0,B")) return "Blend";
    if (fixed_int(r.get(), process::fixed::flags) & process::flags::receiver) return "Receiver";
    return has_code(process::text::types, "CMP") ? "Compose" : "Process";
  }
  for (const auto& p : plain)
    if (is_in(r, p.table)) return p.screen;
  return "";
}

// An order may have the same number.
mlDMA find_quotation(const std::string& number) {
  constexpr int quoted = 1;
  index_cursor quotations(current_database(), index_in(T_ORDER, ko::index::quotation));
  return quotations.is(quoted).is(number.c_str()).first();
}

// By the number typed, in the table that the screen's name stands for.
target typed_target(std::string text, const std::string& screen) {
  constexpr struct {
    const char* start;
    table_slot table;
  } tables[] = {{"AP", T_NAME}, {"AR", T_NAME}, {"EM", T_NAME},    {"NA", T_NAME}, {"CD", T_CD},
                {"CR", T_CR},   {"JN", T_JN},   {"GL", T_GL},      {"IN", T_ITEM}, {"VB", T_VB},
                {"PY", T_PY},   {"BQ", T_BQ},   {"NV", T_INVOICE}, {"KO", T_ORDER}};
  if (screen == "QUOTE") return {screen, find_quotation(text)};
  // Two letters are enough, so "INVENTORYAUX" looks among the items as "INVENTORY" does. A name
  // that fits none opens without a record.
  const auto named = std::ranges::find_if(tables, [&](const auto& t) { return screen.starts_with(t.start); });
  if (named == std::end(tables)) return {screen};
  // A point at the start changes nothing. "1200.50" is looked up as ".50" among the accounts, and
  // "X.50" as "50" among the items.
  if (const std::size_t dot = text.find('.'); dot && dot != std::string::npos) {
    if (named->table == T_GL) text.erase(0, dot);
    if (named->table == T_ITEM) text.erase(0, dot + 1);
  }
  const mlDMA found = find_exact(named->table, by_number, text);
  const table_slot table = named->table;
  // For these tables the found record picks the screen; with nothing found the one asked for
  // stays.
  const bool has_several_screens = table == T_JN || table == T_ORDER || table == T_INVOICE || table == T_BQ;
  return {found && has_several_screens ? screen_of(read_any(found), screen) : screen, found};
}

// Opening ---------------------------------------------------------------------------------------------------

// The other screen may tell in our argument text what the field is to show; else that is the record's number.
void take_back(PWS* task, mlDMA record, bool was_empty) {
  std::string text = trimmed(task->request_text);
  // Of a text such as "[12]A7" just A7 goes into the field.
  if (text.find('[') != std::string::npos && text.find(']') != std::string::npos) text = behind(text, ']');
  // vb keeps its number in a field of its own; from other tables field 1 is taken.
  if (const record_ptr r = read_any(record); text.empty())
    text = text_in(r, is_in(r, T_VB) ? vb::text::number : 1);
  put_into_field(task, text);
  occ_put_value(0, task->curprompt, std::max<int>(task->curline, 1), record);
  set_edit_text(task, text);
  task->raise(flag::picked);
  if (was_empty) task->raise(flag::text_filled);
  global.lookup_status() = 0;
  // by_partners_number reads a partner from here, so nothing may stay behind.
  global.global_handover = 0;
}

// With a record the user keeps both screens; without one this screen waits for his choice.
void open(PWS* task, const target& to) {
  if (to.screen.empty()) return;
  // Noted before the other screen opens, because take_back has to know whether the choice filled
  // an empty field.
  const bool was_empty = !*task->edit_text;
  task->handover = to.record;
  global.global_handover = opened_for::showing;
  // The event is used up here. The request text is emptied too, so what take_back finds there
  // comes from the other screen.
  task->reqevent = field_event::none;
  *task->request_text = 0;
  open_for_field(task, to.screen.c_str(), !to.record);
  // Cleared again after the other screen has run; a leftover F1 or double click would make
  // is_asked true for the next call.
  task->reqevent = field_event::none;
  task->last_key = 0;
  if (to.record) return;
  // Taken and cleared in one step, so the choice isn't used again as the known record.
  if (const mlDMA chosen = task->handover.exchange(0)) take_back(task, chosen, was_empty);
}

}

// Gives back F1 when the field wasn't asked about, and 0 when the call was dealt with. The kind
// named_screen needs neither F1 nor a double click.
int superhelp(int db, int kind) {
  PWS* task = current_pws();
  if (kind != drill::named_screen && !is_asked(task)) return key::f1;
  // The search runs in database `db`; the former one is chosen again before the screen opens.
  const int own = select_database(db);
  const target to = kind == drill::named_screen ? named_target(task) : target_of(task, kind);
  if (own) select_database(own);
  open(task, to);
  return 0;
}

int shelp_any() {
  PWS* task = current_pws();
  const bool asked = is_asked(task);
  if (asked) {
    const std::string screen = in_capitals(trimmed(task->request_text));
    const mlDMA value = value_of_field(task);
    const record_ptr r = read_any(value);
    // An account or item behind the field is passed over when another screen is asked for; the
    // typed text is then looked up for that screen.
    const bool dropped = (is_in(r, T_GL) && screen != "GL") || (is_in(r, T_ITEM) && screen != "INVENTORY");
    // Set while the other screen is open and cleared below on every path, also when nothing was
    // asked.
    if (r) global.global_flags |= state_bit::drill_down;
    open(task, r && !dropped ? target{screen_of(r, screen), value}
                             : typed_target(trimmed(cut(task->edit_text, 99)), screen));
  }
  global.global_flags &= ~state_bit::drill_down;
  return asked ? 0 : key::f1;
}
