/*
 * Fills the company's database from the .txt files of a folder. fill_company reads them in the
 * order of their paths and hands each line to a file_reader. A heading in brackets picks a master
 * kind or an entry of sections, the next line gives the titles, and each further line becomes a
 * row for take_master or the section's function. These look up what a row refers to in the
 * database, so accounts, names and items have to be filed before the lines that use them. Whatever
 * goes wrong is thrown as a bad_line and comes back as text with file and line number.
 */
#include "sample_company.h"

#include <ctime>
#include <filesystem>
#include <fstream>
#include <set>
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "forex/forex.h"
#include "fstmt2/fstmt2.h"
#include "get/get.h"
#include "levycalc/levycalc.h"
#include "masters/lot_counts.h"
#include "masters/masters.h"
#include "platform/code_page.h"
#include "postings/postings.h"
#include "record/record.h"
#include "record/times.h"
#include "rightskit/rightskit.h"
#include "rightskit/statements.h"
#include "seriesdefs/seriesdefs.h"
#include "tables/defaults.h"
#include "tables/inventory.h"
#include "tables/inventoryaux.h"
#include "tables/job.h"
#include "tables/printer_definitions.h"
#include "tables/tj.h"
#include "tables/wage.h"
#include "textops/textops.h"

namespace {

constexpr int db = company_slot;

// Carries a cause from any depth up to fill_company, the one place that catches it and adds the
// file and line.
struct bad_line {
  std::string cause;
};
[[noreturn]] void fail(const std::string& cause) { throw bad_line{cause}; }

// The record manager and the libraries tell of their failures in messages.
void must(bool done) {
  if (done) return;
  // Messages are fetched only after a failure, and the last of them becomes the cause.
  const std::vector<shown_text> shown = take_shown();
  fail(shown.empty() ? "it can't be stored" : shown.back().text);
}

// Lines -----------------------------------------------------------------------------------------------------

std::vector<std::string> parted(std::string_view text, char by) {
  // Empty parts are kept: "a||b" gives three parts, "a|" gives "a" and an empty one, and an empty
  // text gives one empty part. The result thus has at least one part, which file_reader::take
  // relies on for its titles.
  std::vector<std::string> parts;
  for (std::size_t at = 0; at <= text.size();) {
    const std::size_t end = std::min(text.find(by, at), text.size());
    parts.push_back(trimmed(std::string(text.substr(at, end - at))));
    at = end + 1;
  }
  return parts;
}

struct row {
  std::vector<std::string> titles, cells;

  std::string operator[](const char* title) const {
    // For an unknown title n is titles.size(). file_reader::take refuses rows with more cells than
    // titles, so n then lies past the cells and the answer is empty, as it is for a row that stops
    // early.
    const std::size_t n = std::find(titles.begin(), titles.end(), title) - titles.begin();
    return n < cells.size() ? cells[n] : "";
  }
};

// The result counts units of the last decimal: "12.5" with 2 decimals becomes 1250.
amount amount_of(const std::string& text, int decimals) {
  char digits[40];
  text_copy_max(digits, text.c_str(), sizeof digits - 1);
  const std::size_t point = text.find('.');
  // An empty text isn't refused, so a cell may stay blank, as CREDIT does beside a DEBIT.
  if (!text.empty() && !text_is_number(digits)) fail(text + " is no number");
  // "1.234" has 5 - 1 - 1 = 3 decimals; where 2 are allowed it is refused, not rounded.
  if (point != text.npos && static_cast<int>(text.size() - point - 1) > decimals)
    fail(text + " has more than " + std::to_string(decimals) + " decimals");
  return num_text_to_long(num_text_scale_up(digits, decimals, sizeof digits - 1));
}

// Takes any table whose entries have a word and a meaning, and returns the meaning in its own
// type. Words must match exactly, case included. No return is needed at the end, since fail
// doesn't come back.
template <class Known, std::size_t count>
auto meaning(const Known (&known)[count], const std::string& word) {
  for (const Known& k : known)
    if (word == k.word) return k.meaning;
  fail("\"" + word + "\" isn't known here");
}

// kind must be a name that master_kind_named knows, because its result is dereferenced at once. An
// empty key raises no failure here; post_opening, for one, tests the address itself.
mlDMA master(const char* kind, const std::string& key) {
  const mlDMA found = find_master(db, *master_kind_named(kind), key);
  if (!found && !key.empty()) fail(key + " isn't on file");
  return found;
}

// Master records. A line for one that is there already adds to it.
void take_master(const master_kind& kind, const row& r) {
  // A lot is looked up with its variety in front: VARIETY RED and CODE 17 make RED.17. Other kinds
  // go by CODE alone.
  const std::string variety = kind.table == T_LOT ? r["VARIETY"] + '.' : "";
  const card before = read_card(db, kind, find_master(db, kind, variety + r["CODE"]));
  // Starting from a copy keeps the fields that the row doesn't name; file_card gets both states.
  card now = before;
  for (std::size_t n = 0; n < r.cells.size(); ++n) {
    const auto field = std::find_if(kind.fields.begin(), kind.fields.end(), [&](const master_field& f) {
      return r.titles[n] == f.label && !f.shown;
    });
    if (field == kind.fields.end()) fail(std::string("a ") + kind.noun + " has no " + r.titles[n]);
    // This follows the check of the title, so a wrong title is refused even over an empty cell. An
    // empty cell leaves its field as it was and can't clear it.
    if (r.cells[n].empty()) continue;
    card_lines& lines = now[field->label] = field->lines ? parted(r.cells[n], ';') : card_lines{r.cells[n]};
    // Fields with decimals are handed on as whole numbers in text: with 2 decimals "3.5" becomes
    // "350". Empty lines stay, so that the others keep their places.
    for (std::string& line : lines)
      if (field->decimals && !line.empty()) line = std::to_string(amount_of(line, field->decimals));
  }
  // A refusal shows in one of two ways: a reason with the label of its field, or an address of 0,
  // for which must fetches the message.
  const card_result filed = file_card(db, before, now);
  if (!filed.why.empty()) fail(filed.label + (": " + filed.why));
  must(filed.address);
}

// Settings --------------------------------------------------------------------------------------------------

struct named_place {
  const char* word;
  int meaning;
};

void take_default_account(const row& r) {
  using use = defaults::accounts;
  constexpr named_place uses[] = {{"receivable", use::receivable},
                                  {"payable", use::payable},
                                  {"inventory", use::inventory},
                                  {"cost of sales", use::cost_of_sales},
                                  {"sales", use::sales},
                                  {"purchases", use::purchases},
                                  {"freight", use::freight},
                                  {"sales tax", use::sales_tax},
                                  {"discounts", use::discounts},
                                  {"receipts", use::receipts},
                                  {"cash sales", use::sales_cash},
                                  {"card sales", use::sales_cash_2},
                                  {"purchase cash", use::purchase_cash},
                                  {"purchase card", use::purchase_card},
                                  {"cost variance", use::cost_variance},
                                  {"balance offset", use::balance_offset},
                                  {"payroll cash", use::payroll_cash},
                                  {"wages", use::wages},
                                  {"federal tax", use::federal_tax},
                                  {"state tax", use::state_tax},
                                  {"local tax", use::local_tax},
                                  {"social security", use::fc_tax},
                                  {"social security owed", use::fc_tax_2},
                                  {"social security cost", use::fc_tax_3},
                                  {"medicare", use::me_tax},
                                  {"medicare owed", use::me_tax_2},
                                  {"medicare cost", use::me_tax_3},
                                  {"federal unemployment owed", use::fc3_liability},
                                  {"federal unemployment cost", use::fc3_expense},
                                  {"state unemployment owed", use::su_liability},
                                  {"state unemployment cost", use::su_expense},
                                  {"state disability owed", use::sd_tax},
                                  {"state disability cost", use::sd_tax_3},
                                  {"other tax 1 owed", use::ot1_tax},
                                  {"other tax 1 cost", use::ot1_tax_3},
                                  {"other tax 2 owed", use::ot2_tax},
                                  {"other tax 2 cost", use::ot2_tax_3}};
  must(put_default_account(db, meaning(uses, r["USE"]), master("GL", r["ACCOUNT"])));
}

// A percentage scaled by two places fewer is the same number as the fraction scaled by all of
// them. If rate_decimals were 6, 8.25 percent would give 82500, and so would 0.0825 times 1000000.
constexpr int percent_decimals = rate_decimals - 2;

void take_default(const row& r) {
  using is = defaults::settings;
  constexpr named_place settings[] = {{"company", is::company},
                                      {"own name", is::own_name},
                                      {"state", is::state},
                                      {"sales terms", is::sales_terms},
                                      {"purchase terms", is::purchase_terms},
                                      {"price code", is::price_code},
                                      {"ship via", is::ship_via},
                                      {"tax rate", is::tax_rate},
                                      {"costing", is::costing},
                                      {"pay frequency", is::pay_frequency}};
  const int place = meaning(settings, r["SETTING"]);
  // The tax rate alone is stored as a scaled whole number; the other settings are stored as
  // written.
  const std::string value =
      place == is::tax_rate ? std::to_string(amount_of(r["VALUE"], percent_decimals)) : r["VALUE"];
  must(put_default_text(db, place, value.c_str()));
}

void take_option(const row& r) { must(put_setting(db, r["KEYWORD"].c_str(), r["VALUE"].c_str())); }

void take_series(const row& r) {
  const int kind = r["KIND"].empty() ? 1 : static_cast<int>(amount_of(r["KIND"], 0));
  must(put_module_entry(db, {r["MODULE"], r["KEY"], kind, "", r["NEXT"]}));
}

// One more line of a list that processing sheets offer (screen SEEDLISTS).
void add_to_seed_list(const char* key, const std::string& line) {
  constexpr std::size_t longest = 4999;
  // The list is read whole, gets one line with 0xFE at its end, and is stored whole again. The
  // buffer has one byte more than longest for the closing zero.
  char list[longest + 1] = "";
  get_module_list(db, "process", key, 0, nullptr, list, longest);
  must(put_module_setting(db, "process", key, 0, nullptr, (list + line + "\xFE").c_str()));
}

void take_cleaning_charge(const row& r) {
  // An empty line alone doesn't mark the first column: after an empty SPECIE it is still empty,
  // yet CHARGE needs its bar. So the name is tested as well, and an empty SPECIE with CHARGE DRY
  // begins "|DRY".
  std::string line;
  for (const char* column : {"SPECIE", "CHARGE", "NAME", "UNIT", "RATE", "PER", "TYPES", "LOTS", "ACCOUNT"})
    line += (line.empty() && column == std::string("SPECIE") ? "" : "|") + r[column];
  add_to_seed_list("CD", line);
}

void take_work(const row& r) { add_to_seed_list("TL", r["TASK"] + "|" + r["COST"]); }
void take_kind_of_sheet(const row& r) { add_to_seed_list("TY", r["KIND"]); }

// Those that hold for all employees.
void take_wage_code(const row& r) {
  constexpr const char* all_employees = "WAGETABLE";
  // One record under this name holds all the codes. The first row makes it, and later rows find it
  // and add to it.
  const mlDMA address = index_cursor(db, wage::table, wage::index::name).is(all_employees).first();
  record_ptr codes(address ? rcredl(db, address) : rcalc(db, dadfil(db, wage::table)));
  // Code, description and rate share this line number, which is what ties them together. A code
  // given twice gets two lines.
  const int line = occ_count(codes.get(), wage::text::code) + 1;
  occ_put_text2(codes.get(), wage::text::name, 1, all_employees);
  occ_put_text2(codes.get(), wage::text::code, line, r["CODE"].c_str());
  occ_put_text2(codes.get(), wage::text::description, line, r["NAME"].c_str());
  put_number_in(codes.get(), wage::text::rate, line, amount_of(r["RATE"], quantity_decimals));
  must(rcwrtd(db, codes));
}

void take_tax_place(const row& r) {
  // The places are stored as one list, so those already there are read first and put back along
  // with the new one.
  std::vector<tax_place> all = tax_places(db);
  all.push_back({.name = r["NAME"],
                 .state = r["STATE"],
                 .city = r["CITY"],
                 .rate = amount_of(r["RATE"], percent_decimals),
                 .account = {master("GL", r["ACCOUNT"])}});
  must(put_tax_places(db, all));
}

// When its people begin to work: work.script starts then.
int first_day_of_work() { return today() - 13 * 7; }

// Set by fill_company before the first line is read, since opening_day depends on it.
bool will_be_worked = false;

// The books open with this year; or in January already with last year, where its people have worked since
// October. Or so many years before.
std::uint16_t opening_day(int years_before = 0) {
  char date[20];
  // Thirteen weeks back can cross into last year well after January: on 10 March the first day of
  // work lies in December, and the books then open with last year.
  date_day_to_mmddyyyy(static_cast<std::uint16_t>(will_be_worked ? first_day_of_work() : today()), date);
  // The year begins at the fifth character: "12092025" gives 2025 and so "01012025", or "01012024"
  // for one year before.
  return date_text_to_day(("0101" + std::to_string(std::atoi(date + 4) - years_before)).c_str());
}

// They hold until others come.
void take_exchange_rate(const row& r) {
  std::vector<exchange_rate> all = exchange_rates(db);
  all.push_back({r["CURRENCY"], date_text_to_day("01012026"), amount_of(r["RATE"], rate_decimals)});
  must(put_exchange_rates(db, all));
}

// Whoever does a kind of work may open, file, change and void all of it; deleting and overriding he may not.
void take_user(const row& r) {
  struct work {
    std::uint32_t area, further_areas;
    std::vector<int> functions;
  };
  using namespace right_to;
  // right_to::exchange_rates is written out below because the function exchange_rates, used above,
  // has the same name.
  const struct {
    const char* word;
    work meaning;
  } kinds[] = {
      {"ledger", {area::ledger, area::balances, {accounts, journal, statements, right_to::exchange_rates}}},
      {"purchases",
       {area::purchases, area::purchase_orders, {vendors, purchase_invoices, purchase_orders, checks}}},
      {"sales",
       {area::sales,
        area::orders,
        {customers, sales_invoices, point_of_sale, sales_orders, quotations, receipts}}},
      {"inventory",
       {area::inventory, area::serials, {items, serials, inventory_changes, processing, blends}}},
      {"payroll", {area::payroll, area::time_tickets, {employees, paychecks, payroll_batch, time_tickets}}}};
  user_account user{
      .name = r["NAME"], .full_name = r["FULL NAME"], .salesman = master("NAME", r["SALESMAN"])};
  // An empty WORK still gives one empty word, which meaning refuses, so a user needs at least one
  // kind of work.
  for (const std::string& word : parted(r["WORK"], ';')) {
    const work w = meaning(kinds, word);
    // Both areas are opened to the user, but the rights below are entered under the first one
    // only. Several kinds of work add up.
    user.areas[0] |= w.area | w.further_areas;
    for (const int function : w.functions)
      user.rights.push_back(
          {w.area, function, may::open | may::file | may::edit | may::refile | may::void_document});
  }
  must(put_user(user, ""));
}

// What reports call it, and the printer that it is.
void take_printer(const row& r) {
  using columns = printer_definitions::text;
  record_ptr all(rconel(db, printer_definitions::record));
  // All printers share one record. The new line's number also becomes the printer's id.
  const int line = occ_count(all.get(), columns::system_name) + 1;
  for (const auto& [field, text] : {std::pair{columns::description, r["DESCRIPTION"]},
                                    {columns::system_name, r["PRINTER"]},
                                    {columns::id, std::to_string(line)}})
    occ_put_text2(all.get(), field, line, text.c_str());
  must(rcwrtd(db, all));
}

// Jobs. STATUS 5: a class. One with a master is its sub-job.
mlDMA job_numbered(const std::string& number) {
  // 0 stands both for no number and for one that isn't on file; take_job tells them apart by the
  // text.
  return number.empty() ? 0 : index_cursor(db, job::table, job::index::number).is(number.c_str()).first();
}

void take_job(const row& r) {
  const std::string masters_number = r["MASTER"];
  // Looked up before a record is made, so an unknown master fails with nothing stored. A master
  // therefore has to come before its sub-jobs.
  const mlDMA above = job_numbered(masters_number);
  if (!above && !masters_number.empty()) fail("there is no job " + masters_number);
  record_ptr made(rcalc(db, dadfil(db, job::table)));
  occ_put_text(made.get(), job::text::number, 0, r["NUMBER"].c_str());
  occ_put_text(made.get(), job::text::title, 0, r["TITLE"].c_str());
  occ_put_value(made.get(), job::value::owner, 1, master("NAME", r["CUSTOMER"]));
  occ_put_value(made.get(), job::value::master, 1, above);
  const std::uint32_t flags = flags_from_text(r["STATUS"].c_str());
  put_fixed_int(made.get(), job::fixed::flags, flags);
  put_fixed_int(made.get(), job::fixed::estimate, amount_of(r["ESTIMATE"], money_decimals));
  // Needs the flags from STATUS, as a class gets no such day.
  if (!(flags & job::flags::class_job)) put_fixed_int(made.get(), job::fixed::sd, first_day_of_work());
  // The job is written before its master is touched, because the master's list needs the address
  // that writing gives.
  const mlDMA address = rcwrtd(db, made);
  must(address);
  if (!above) return;
  // The tie is kept on both sides: the job names its master, and here the master gets the job
  // after its last sub-job.
  record_ptr to(rcredl(db, above));
  occ_put_value(to.get(), job::value::sub_jobs, occ_count_values(to.get(), job::value::sub_jobs) + 1,
                address);
  must(rcwrtd(db, to));
}

// What the year begins with ---------------------------------------------------------------------------------

mlDMA default_account(int place) {
  // Read afresh at each call, so defaults that earlier lines have set are seen.
  return occ_value(record_ptr(rcone(db, defaults::record)).get(), defaults::value::accounts, place);
}

// What customers owe is this year's. All else has stood there for a year, so that statements can compare.
void post_opening(mlDMA account, mlDMA name, amount debit) {
  const mlDMA offset = default_account(defaults::accounts::balance_offset);
  // This also catches an ACCOUNT left blank, which master lets through.
  if (!account || !offset) fail("an account is missing: its own, or that for balance offsets");
  // The two amounts cancel out, so the entry balances; the third line only marks the end.
  const posting_line lines[] = {{debit, account}, {-debit, offset}, {0, end_of_postings}};
  // A year's statements have last year's beside them; but nobody has owed anything for a whole year.
  const auto new_years_eve = static_cast<std::uint16_t>(opening_day() - 1);
  const posting_block block{.account = name,
                            .kind = tj::flags::normal | tj::flags::balance_forward,
                            .day = name ? new_years_eve : opening_day(1),
                            .source = tj::kind::entry,
                            .lines = lines};
  must(tj_create(db, get_global_record()->tables[T_TJ][db].number, &block));
}

void take_balance(const row& r) {
  // A credit is a negative debit: an empty DEBIT with a CREDIT of 40 posts -40 to the account and
  // 40 to the offset.
  post_opening(master("GL", r["ACCOUNT"]), master("NAME", r["NAME"]),
               amount_of(r["DEBIT"], money_decimals) - amount_of(r["CREDIT"], money_decimals));
}

// What an account, or one of its centres, had in each month, against cash, until its people's own work begins.
void take_months(const row& r) {
  composite_account account{};
  const mlDMA cash = default_account(defaults::accounts::purchase_cash);
  if (!defaccount(r["ACCOUNT"].c_str(), &account) || !cash) fail("an account is missing: " + r["ACCOUNT"]);
  const std::vector<std::string> months = parted(r["AMOUNTS"], ';');
  constexpr int half_a_month = 15;
  std::uint16_t first = opening_day();
  for (const std::string& month : months) {
    // first is the first of a month, so this compares its 16th. With work beginning on 20 April,
    // April is still posted; with 10 April it isn't, and the amounts left over are ignored.
    if (first + half_a_month > first_day_of_work()) break;
    // 31 days after the first of a month always fall in the next one: 1 February leads to early
    // March, and the period's first day is then 1 March. The entry is dated the day before, the
    // last of February.
    const std::uint16_t next = days_of_period("M", first + 31, 0).first;
    const amount debit = amount_of(month, money_decimals);
    const posting_line lines[] = {
        {debit, account.account, {account.centres[0]}}, {-debit, cash}, {0, end_of_postings}};
    const posting_block block{.kind = tj::flags::normal,
                              .day = static_cast<std::uint16_t>(next - 1),
                              .source = tj::kind::entry,
                              .lines = lines};
    must(tj_create(db, get_global_record()->tables[T_TJ][db].number, &block));
    first = next;
  }
}

void take_budget(const row& r) {
  must(put_budget(r["NAME"], r["ACCOUNT"], parted(r["MONTHS"], ';'), opening_day()));
}

// ITEM or ITEM.MARK. The stock and its value in the books begin together.
void take_stock(const row& r) {
  const std::string text = r["ITEM"];
  // Without a dot the whole text is the item, since substr takes everything up to npos.
  const std::size_t dot = text.find('.');
  mlDMA item = master("INVENTORY", text.substr(0, dot)), serial = 0, lot = 0, location = 0;
  if (dot != text.npos) {
    const mlDMA mark = master("INVENTORYAUX", text);
    // The mark's own flags decide which of the three addresses gets it; what is neither serial nor
    // lot counts as a location. The mark is on file here, as master has refused any other text.
    const auto kind = fixed_int(record_ptr(rcred(db, mark)).get(), inventoryaux::fixed::flags);
    (kind & inventoryaux::flags::serial ? serial : kind & inventoryaux::flags::lot ? lot : location) = mark;
  }
  amount quantity = amount_of(r["QUANTITY"], quantity_decimals),
         cost = amount_of(r["COST"], quantity_decimals);
  // Worked out before invmod, which gets the addresses of quantity and cost. Both are scaled, so
  // the product is brought back to cents for the posting.
  const amount value = scaled_product(quantity, cost, units_in_cent);
  must(invmod(stock_rule::oldest_first, &item, &serial, &lot, &location, &quantity, nullptr, nullptr, &cost,
              nullptr, nullptr, 0));
  // The item's own inventory account goes before the default one, so that the value is posted
  // where the item belongs.
  const mlDMA own = occ_value(record_ptr(rcred(db, item)).get(), inventory::value::accounts,
                              inventory::accounts::inventory);
  post_opening(own ? own : default_account(defaults::accounts::inventory), 0, value);
}

// What lies where, and how it got there: VARIETY.LOT.
void take_count(const row& r) {
  // Counts are dated to the day the books open, not to the day they are entered.
  const lot_count_result counted =
      count_lot(db, {master("LOT", r["LOT"]), r["PACKAGE"], r["LOCATION"],
                     amount_of(r["QUANTITY"], quantity_decimals), opening_day()});
  if (!counted.why.empty()) fail(counted.why);
  must(counted.address);
}

// Files -----------------------------------------------------------------------------------------------------

constexpr struct section {
  const char* name;
  // The section's line of titles must repeat these in the same order; only blanks around them are
  // forgiven. Each name has to be the one its function asks for, since a row answers an unknown
  // title with an empty text.
  const char* titles;
  void (*take)(const row&);
} sections[] = {{"default accounts", "USE|ACCOUNT", take_default_account},
                {"defaults", "SETTING|VALUE", take_default},
                {"options", "KEYWORD|VALUE", take_option},
                {"series", "MODULE|KEY|NEXT|KIND", take_series},
                {"cleaning charges", "SPECIE|CHARGE|NAME|UNIT|RATE|PER|TYPES|LOTS|ACCOUNT", take_cleaning_charge},
                {"work", "TASK|COST", take_work},
                {"kinds of sheets", "KIND", take_kind_of_sheet},
                {"wage codes", "CODE|NAME|RATE", take_wage_code},
                {"tax places", "NAME|STATE|CITY|RATE|ACCOUNT", take_tax_place},
                {"exchange rates", "CURRENCY|RATE", take_exchange_rate},
                {"users", "NAME|FULL NAME|WORK|SALESMAN", take_user},
                {"printers", "DESCRIPTION|PRINTER", take_printer},
                {"jobs", "NUMBER|TITLE|CUSTOMER|MASTER|STATUS|ESTIMATE", take_job},
                {"balances", "ACCOUNT|NAME|DEBIT|CREDIT", take_balance},
                {"stock", "ITEM|QUANTITY|COST", take_stock},
                {"counts", "LOT|PACKAGE|LOCATION|QUANTITY", take_count},
                {"months", "ACCOUNT|AMOUNTS", take_months},
                {"budget", "NAME|ACCOUNT|MONTHS", take_budget}};

// Keeps its place between lines: no heading yet, a heading whose titles are awaited, or rows.
// After a successful begin at least one of kind and other is set.
struct file_reader {
  const master_kind* kind = nullptr;
  const section* other = nullptr;
  row current;

  void begin(const std::string& name) {
    *this = {master_kind_named(name.c_str())};
    // The assignment above has also cleared other and the titles, so the next line is read as
    // titles. If a name fits both a master kind and a section, take prefers the kind.
    for (const section& s : sections)
      if (name == s.name) other = &s;
    if (!kind && !other) fail("there are no [" + name + "]");
  }

  void take(const std::string& line) {
    // Skipped before anything else, so notes may stand above the first heading and between heading
    // and titles.
    if (line.empty() || line[0] == '#') return;
    if (line[0] == '[' && line.back() == ']') return begin(line.substr(1, line.size() - 2));
    if (!kind && !other) fail("what are these? A line like [GL] tells");
    current.cells = parted(line, '|');
    // Empty titles mean that a heading has just been read. parted gives at least one part, so this
    // is true for one line after each heading.
    if (current.titles.empty()) {
      current.titles = current.cells;
      // Sections have fixed titles. A master kind may list its fields in any order, and
      // take_master checks them with each row.
      if (other && current.titles != parted(other->titles, '|'))
        fail(std::string("the titles are ") + other->titles);
      return;
    }
    // Fewer cells are fine and read as empty. row's lookup depends on there never being more.
    if (current.cells.size() > current.titles.size()) fail("there are more columns than titles");
    if (kind)
      take_master(*kind, current);
    else
      other->take(current);
  }
};

}

std::string fill_company(const std::string& folder, bool worked) {
  will_be_worked = worked;
  std::error_code failed;
  // A directory gives its files in no set order; the set sorts them, so their names decide what is
  // filed first. The comparison goes by characters: "10.txt" comes before "9.txt".
  std::set<std::filesystem::path> files;
  for (const auto& entry : std::filesystem::directory_iterator(folder, failed))
    if (entry.path().extension() == ".txt") files.insert(entry.path());
  // A folder that can't be opened ends up here too: the iterator puts the error in failed and
  // yields nothing.
  if (files.empty()) return folder + " has no texts";
  for (const std::filesystem::path& file : files) {
    std::ifstream in(file);
    // Made anew for each file, so no heading carries over and every file needs its own.
    file_reader reader;
    int number = 0;
    try {
      // The number goes up before the line is read, so the first line is 1 and a failure names the
      // line at hand.
      for (std::string line; ++number, std::getline(in, line);) reader.take(from_utf8(line));
    } catch (const bad_line& bad) {
      // The first bad line ends the run, and later files aren't read. The cause goes back to UTF-8
      // because the lines were converted from it.
      return file.filename().string() + ":" + std::to_string(number) + ": " + to_utf8(bad.cause);
    }
  }
  all_or_nothing(db,
                 [] { return time_of_change(db) > 0; });  // what is filed from now on comes behind the stock
  return "";
}
