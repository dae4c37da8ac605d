// What cleaning is charged at: by the weight that came in, and for the screenings. The company's templates
// say what is charged for which seed (screen SEEDLISTS).
#include <cmath>
#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "grcond.h"
#include "grkit/packages.h"
#include "modules/document/records.h"
#include "modules/document/typed.h"
#include "modules/seed_sales/seed_units.h"
#include "rightskit/rightskit.h"
#include "seriesdefs/seriesdefs.h"
#include "tables/lot.h"
#include "tables/name.h"
#include "tables/seed_invoice.h"
#include "tables/tj.h"
#include "tables/variety.h"

namespace {

constexpr amount rate_decimals = 1000;
constexpr double nothing = 0.0001;

// A hair more, since 60 pounds of a bushel may come to 59.9999999.
amount whole(double pounds) { return static_cast<amount>(pounds + (pounds < 0 ? -1e-6 : 1e-6)); }

bool bills_cleaning() { return setting_is_on("BILLCLEANING", -1); }

// "SPECIE|CODE|NAME|UNIT|RATE|PER|TYPES|LOTS|ACCOUNT". An empty condition holds for all.
struct charge_template {
  std::string specie, code, name, unit, rate, rate_unit, types, lot_status, account;
  bool operator==(const charge_template&) const = default;
};

std::vector<charge_template> all_templates(const sheet_block& m) {
  constexpr std::size_t longest = 49999;
  std::string list(longest + 1, '\0');
  get_module_list(m.database, "process", "CD", 0, nullptr, list.data(), longest);
  list.resize(text_length(list.c_str()));
  std::vector<charge_template> all;
  for (const std::string& line : get::split(list, '\xFE')) {
    if (get::trimmed(line).empty() || line[0] == ';') continue;
    std::vector<std::string> part = get::split(line, '|');
    part.resize(9);
    for (std::string& p : part) p = get::trimmed(p);
    all.push_back({part[0], part[1], part[2], part[3], part[4], part[5], part[6], part[7], part[8]});
  }
  return all;
}

// "!HLD": for lots without that status.
bool fits_lot(std::string wanted, const seed_goods& lot) {
  const bool excludes = wanted.find_first_of("!#") != wanted.npos;
  std::erase_if(wanted, [](char c) { return c == '!' || c == '#'; });
  return wanted.empty() || list_shares_item(lot.text(lot::text::status).c_str(), wanted.c_str()) != excludes;
}

bool is_done(const charged_work& w, const char* codes) { return list_shares_item(w.types, codes) != 0; }

std::vector<charge_template> templates_for(const sheet_block& m, const charged_work& w) {
  if (!w.variety || !is_done(w, "1,D") || !bills_cleaning()) return {};
  const seed_goods goods(w.lot ? w.lot : w.variety, m.database);
  const std::string specie = get::upper(goods.variety_text(variety::text::specie));
  std::vector<charge_template> all = all_templates(m);
  std::erase_if(all, [&](const charge_template& t) {
    return !specie.starts_with(get::upper(t.specie)) || (!t.types.empty() && !is_done(w, t.types.c_str())) ||
           !fits_lot(t.lot_status, goods);
  });
  return all;
}

std::string numbered(const std::string& number, const std::string& name) {
  return number.empty() ? name : number + "/" + name;
}

record_ptr item_of(const charge_template& t) {
  return get::read(T_ITEM, get::find_exact(T_ITEM, variety::index::number, t.code));
}

std::string name_on_sheet(const charge_template& t) {
  const record_ptr item = item_of(t);
  return item ? numbered(text_in(item.get(), variety::text::number),
                         text_in(item.get(), variety::text::specie))
              : numbered(t.code, t.name);
}

amount rate_of(const charge_template& t) {
  const amount told = std::llround(num_text_to_double(t.rate.c_str()) * rate_decimals);
  const record_ptr item = told ? nullptr : item_of(t);
  return item ? number_in(item.get(), variety::text::price) / 10 : told;
}

// Into `at`, or into all fields of the line.
void put_charge(const sheet_block& m, const charge_template& t, int line, field at = {}) {
  const charge_fields& c = m.charge;
  const record_ptr item = item_of(t);
  const auto usual = [](const std::string& told, const std::string& otherwise) {
    return !told.empty() ? told : !otherwise.empty() ? otherwise : "L";
  };
  const auto is_meant = [at](field f) { return !at || at == f; };
  const std::string item_unit = item ? text_in(item.get(), variety::text::unit) : "";
  if (is_meant(c.name)) c.name.put_linked(name_on_sheet(t), item ? head_of(item.get())->address : 0, line);
  if (is_meant(c.unit)) c.unit.put(usual(t.unit, item_unit), line);
  if (is_meant(c.rate_unit)) c.rate_unit.put(usual(t.rate_unit, item_unit), line);
  if (is_meant(c.rate)) c.rate.put_amount(rate_of(t), line);
  if (!is_meant(c.account)) return;
  composite_account a;
  if (item) a = account_on(seed_goods(item.get()), variety::accounts::sales);
  if (!a.account && !t.account.empty()) defaccount(t.account.c_str(), &a);
  c.account.put_account(a, line);
}

// Of what comes out. Screenings that are kept have a lot, and a line, of their own.
amount clean_on_lines(const sheet_block& m) {
  const amount screenings = m.charge.screenings.number(), out = whole(all_pounds(m.to));
  int kept = screenings ? m.to.lines() : 0;
  while (kept && whole(pounds_on(m.to, kept)) != screenings) --kept;
  return kept ? out - screenings : out;
}

// `told` has been typed. In: all that came. Dirt and screenings are what isn't clean. What has come stays as
// somebody has told it, or the lines do: what isn't among the screenings, or clean, is dirt then, and
// screenings that were among the clean seed aren't.
void balance_weights(const sheet_block& m, field told) {
  const charge_fields& c = m.charge;
  const bool sifts = told == c.screenings, is_told = is_typed(c.in),
             is_known = is_told || c.in.number() == whole(all_pounds(m.from));
  if (sifts && c.clean.number() == whole(all_pounds(m.to))) c.clean.put_amount(clean_on_lines(m));
  const amount rest = c.in.number() - c.screenings.number() - c.clean.number();
  const amount clean = c.in.number() - c.screenings.number() - c.dirt.number();
  const bool takes_from_clean = (told == c.dirt && is_told) || (sifts && is_known && rest < 0);
  if (told == c.in || (takes_from_clean && clean >= 0))
    c.clean.put_amount(clean);
  else if ((sifts || told == c.clean) && rest >= 0 && is_known)
    c.dirt.put_amount(rest);
  else
    c.in.put_amount(c.screenings.number() + c.dirt.number() + c.clean.number());
}

// What the lines weigh. What somebody has told instead holds: only part of the seed may be the customer's.
void weigh_lines(const sheet_block& m) {
  const charge_fields& c = m.charge;
  std::vector<std::pair<field, amount>> told;
  for (const field f : typed_beside(c.in))
    if (f == c.in || f == c.dirt || f == c.clean) told.emplace_back(f, f.number());
  c.clean.put_amount(clean_on_lines(m));
  c.in.put_amount(whole(all_pounds(m.from)));
  const bool is_clean = c.clean.number() != 0;  // until then nobody knows how much of it was dirt
  c.dirt.put_amount(is_clean ? c.in.number() - c.clean.number() - c.screenings.number() : 0);
  for (const auto& [weight, pounds] : told) {
    weight.put_amount(pounds);
    balance_weights(m, weight);
  }
}

bool is_for_screenings(const std::string& charge) {
  const std::string name = get::upper(get::trimmed(charge));
  return name == "S" || name.find("SCREENING") != name.npos;
}

// What an invoice says stays, whatever the lines weigh by now. Another charge than the first is marked then
// if it is for all that came in: once the invoice is voided, its weight no longer tells.
bool is_billed(const charge_fields& c, int line) { return c.billed.text(line) == "B"; }
constexpr char for_all[] = "A";

// As the charge counts them. 0: they can't be told in that unit.
double weight_in(const sheet_block& m, double pounds, const std::string& unit) {
  double weight = pounds;
  const bool is_known =
      to_uomf(&weight, {"L"}, {unit.empty() ? "L" : unit}, m.from.goods(first_filled(m.from)));
  return is_known ? weight : 0;
}

bool is_whole(double weight) { return std::abs(weight - std::round(weight)) < nothing; }

// Weights are whole numbers: 10500 pounds of what is charged by the ton stay pounds.
void put_weight(const sheet_block& m, double pounds, int line) {
  const double weight = weight_in(m, pounds, m.charge.unit.text(line));
  if (weight == 0 && pounds != 0) return;
  if (!is_whole(weight)) m.charge.unit.put("L", line);
  m.charge.weight.put_number(std::llround(is_whole(weight) ? weight : pounds), line);
}

// What the sheet weighs, in the unit of the charge. 0: it is for something else.
double weight_on_sheet(const sheet_block& m, int line) {
  const charge_fields& c = m.charge;
  const amount pounds = line == 1 || c.told.text(line) == for_all ? c.in.number()
                        : line == screenings_charge(m)            ? c.screenings.number()
                                                                  : 0;
  return weight_in(m, static_cast<double>(pounds), c.unit.text(line));
}

// Own seed may be cleaned along with the customer's: who has told another weight than the sheet's is charged
// for that until the weight that it is for is typed.
void follow_weight(const sheet_block& m, field pounds, int line) {
  if (!m.charge.told.empty(line))
    mark_told_weight(m, line);
  else
    put_weight(m, static_cast<double>(pounds.number()), line);
}

void weigh_screenings(const sheet_block& m) {
  const int line = screenings_charge(m);
  if (line && m.charge.screenings.number()) follow_weight(m, m.charge.screenings, line);
}

// Whether it is for all that came in, `pounds` then, in the unit that it had.
bool is_for_all(const sheet_block& m, int line, amount pounds, const std::string& unit) {
  const amount weight = m.charge.weight.number(line);
  return weight && line != screenings_charge(m) &&
         (m.charge.told.text(line) == for_all ||
          std::abs(weight_in(m, static_cast<double>(pounds), unit) - static_cast<double>(weight)) < nothing);
}

// `before`: what had come in. The first charge is for all of it, unless others are and it has no weight: then
// it was put in above them.
void weigh_charges(const sheet_block& m, amount before) {
  const charge_fields& c = m.charge;
  if (!c.in.number() || !c.name.lines()) return;
  bool is_charged = false;
  for (int n = c.name.lines(); n; --n) {
    if (!is_for_all(m, n, before, c.unit.text(n))) continue;
    if (is_billed(c, n)) {
      if (n > 1 && !is_for_screenings(c.name.text(n))) c.told.put(for_all, n);
      continue;
    }
    c.told.put("", n);
    put_weight(m, static_cast<double>(c.in.number()), n);
    is_charged = true;
  }
  if (!is_billed(c, 1) && !(is_charged && c.weight.empty(1))) follow_weight(m, c.in, 1);
  weigh_screenings(m);
}

mlDMA charged_variety(const sheet_block& m) { return m.from.item.link(first_filled(m.from)); }

// 2.500 per 100 pounds for 1000 pounds: 25.00. Without a rate: nothing. A bushel weighs what `variety` says.
std::optional<amount> extension(const sheet_block& m, int line, mlDMA variety) {
  const charge_fields& c = m.charge;
  const amount rate = c.rate.number(line);
  double units = static_cast<double>(c.weight.number(line));
  const std::string per = c.rate_unit.text(line), in = c.unit.text(line);
  if (!rate ||
      !to_uomf(&units, {in.empty() ? "L" : in}, {"U", per.empty() ? "L" : per}, {variety, m.database}))
    return std::nullopt;
  return rounded_product(std::llround(units * quantity_one), rate, rate_decimals * quantity_one / money_one);
}

void put_extension(const sheet_block& m, int line) {
  if (const std::optional<amount> sum = extension(m, line, charged_variety(m)))
    m.charge.sum.put_amount(*sum, line);
}
void extend_charge(const sheet_block& m, int line) {
  if (!is_billed(m.charge, line)) put_extension(m, line);
}

// Somebody has agreed to another sum, or to none. It stays until weight or rate are typed for it.
bool has_told_sum(const sheet_block& m, int line, mlDMA variety) {
  const amount sum = m.charge.sum.number(line);
  return !m.charge.sum.empty(line) && extension(m, line, variety).value_or(sum) != sum;
}
bool has_told_sum(const sheet_block& m, int line) { return has_told_sum(m, line, charged_variety(m)); }

void drop_weight(const sheet_block& m, int line) {
  if (!has_told_sum(m, line)) m.charge.sum.put("", line);
  m.charge.weight.put("", line);
  m.charge.told.put("", line);
}

// '+' in the weight: all that came in.
void propose_weight(const sheet_block& m, int line) {
  const bool as_taken = setting_is_on("CLEANCHARGEUSEINDIRT", -1);
  put_weight(m, as_taken ? pounds_on(m.from, 1) : static_cast<double>(m.charge.in.number()), line);
}
}

// The one of the state that the seed's owner lives in. 0: there is none.
int screenings_charge(const sheet_block& m) {
  const charge_fields& c = m.charge;
  const std::string state = text_in(read_of(m.database, T_NAME, m.at.name.link()).get(), name::text::state);
  for (int n = 1; n <= c.name.lines(); ++n)
    if (is_for_screenings(c.name.text(n)) && get::holds(c.name.text(n), state) && !is_billed(c, n)) return n;
  return 0;
}

amount weight_to_charge(const sheet_block& m, int line) { return std::llround(weight_on_sheet(m, line)); }

void mark_told_weight(const sheet_block& m, int line) {
  const auto charged = static_cast<double>(m.charge.weight.number(line));
  const bool is_told = charged != 0 && std::abs(charged - weight_on_sheet(m, line)) > nothing;
  m.charge.told.put(is_told ? "Y" : "", line);
}

void move_screenings(const sheet_block& m, int former) {
  const int line = screenings_charge(m);
  if (line == former || !m.charge.screenings.number()) return;
  if (former) drop_weight(m, former);
  const bool is_told = line && has_told_sum(m, line);
  weigh_screenings(m);
  if (line && !is_told) extend_charge(m, line);
  renew_charge_total(m);
}

// Where it is booked that growers owe for cleaning, unless it has been booked elsewhere already.
void put_charge_accounts(const sheet_block& m) {
  const auto fill = [](field at, std::initializer_list<const char*> keywords) {
    for (const char* keyword : keywords)
      if (const composite_account a = account_in_setting(keyword); a.account && !at.link()) at.put_account(a);
  };
  fill(m.charge.credit, {"MEMBERCLEANINGINCOME", "CLEANINGINCOME"});
  fill(m.charge.debit, {"GROWERRECEIVABLES"});
}

void renew_charge_total(const sheet_block& m) {
  if (m.screen->mode == receiving || !m.charge.sum) return;
  m.charge.total.put_amount(column(0, m.charge.sum).total());
}

static charged_work work_on(const sheet_block& m) {
  charged_work w{charged_variety(m), m.from.lot().link(first_filled(m.from))};
  text_copy_max(w.types, m.at.types.text().c_str(), sizeof w.types - 1);
  return w;
}

void keep_charged(sheet_block& m) { m.charged = work_on(m); }

// One that depends on the zone has got its letter on the sheet.
static bool is_offered(const std::vector<charge_template>& offered, const std::string& charge) {
  constexpr char by_zone[] = "ZONE";
  return std::ranges::any_of(offered, [&](const charge_template& t) {
    const std::string name = name_on_sheet(t);
    return name == charge ||
           (get::upper(name).starts_with(by_zone) && get::upper(charge).starts_with(by_zone));
  });
}

// Seed of another species may have another rate under the same name. One that somebody has told stays.
static void renew_charge(const sheet_block& m, const std::vector<charge_template>& before,
                         const charge_template& now, int line) {
  const charge_fields& c = m.charge;
  const bool is_usual = std::ranges::any_of(before, [&](const charge_template& t) {
    return is_offered({t}, c.name.text(line)) && rate_of(t) == c.rate.number(line);
  });
  if (!is_usual || std::ranges::count(before, now) || is_billed(c, line)) return;
  if (!has_told_sum(m, line)) c.sum.put("", line);
  const std::string unit = c.unit.text(line);
  put_charge(m, now, line);
  if (c.unit.text(line) != unit) c.told.put("", line);
}

// What only another seed or another process is charged for goes, unless an invoice has it.
void follow_charges(sheet_block& m) {
  const charge_fields& c = m.charge;
  if (!c.name || work_on(m) == m.charged) return;
  for (int n = c.name.lines(); n; --n)
    if (!has_told_sum(m, n, m.charged.variety)) extend_charge(m, n);
  const std::vector<charge_template> before = templates_for(m, m.charged), now = templates_for(m, work_on(m));
  const cursor_scope list(c.name);
  for (int n = c.name.lines(); n; --n)
    if (is_offered(before, c.name.text(n)) && !is_offered(now, c.name.text(n)) && !is_billed(c, n))
      DeleteCoupledLine(list.task, n);
  int line = 1;
  std::vector<bool> taken(c.name.lines());  // two of them may have one name
  const auto line_of = [&](const charge_template& t) {
    int n = 1;
    while (n <= std::ssize(taken) && (taken[n - 1] || !is_offered({t}, c.name.text(n)))) ++n;
    return n;
  };
  for (const charge_template& t : now) {
    if (const int there = line_of(t); there <= std::ssize(taken)) {
      renew_charge(m, before, t, there);
      taken[there - 1] = true;
      line = there + 1;
    } else if (!is_offered(before, name_on_sheet(t))) {
      if (line == 1 && !is_billed(c, 1)) drop_weight(m, 1);  // only the first is for all that came
      CreateCoupledLine(list.task, line);
      taken.insert(taken.begin() + line - 1, true);
      put_charge(m, t, line);
      if (line == 1 && c.in.number()) put_weight(m, static_cast<double>(c.in.number()), 1);
      ++line;
    }
  }
  if (is_done(m.charged, "1,D") && !has_type(m, "1,D"))
    for (const field weight : {c.in, c.dirt, c.screenings, c.clean})
      if (!is_typed(weight)) weight.put("");  // the process may be the slip
  if (const record_ptr contract = read_of(m.database, T_BQ, m.at.contract.link());
      contract && has_type(m, "1"))
    put_zone_charge(m, contract.get());
  keep_charged(m);
}

// What a clerk has emptied is the usual again: as the template tells it, and for what the lines weigh. A rate
// of his own has gone, and what came of it.
static void put_usual_charge(const sheet_block& m, field at, int line) {
  const charge_fields& c = m.charge;
  if (at == c.rate) {
    c.rate.put(current_pws()->before_text, line);
    const bool is_told = has_told_sum(m, line);
    c.rate.put("", line);
    if (!is_told) c.sum.put("", line);
  }
  for (const charge_template& t : templates_for(m, m.charged))
    if (is_offered({t}, c.name.text(line))) {
      put_charge(m, t, line, at);
      break;
    }
  if (const double weight = at == c.weight ? weight_on_sheet(m, line) : 0; weight != 0)
    c.weight.put_number(std::llround(weight), line);
}

void put_account_of_charge(const sheet_block& m, int line) { put_usual_charge(m, m.charge.account, line); }

static void extend_charges(const sheet_block& m, amount before) {
  std::vector<int> usual;
  for (int n = m.charge.name.lines(); n; --n)
    if (!has_told_sum(m, n)) usual.push_back(n);
  weigh_charges(m, before);
  for (const int n : usual) extend_charge(m, n);
}

static bool weighs_lines(const sheet_block& m) { return bills_cleaning() && has_type(m, "1,D"); }

// What the invoice has charged for the line, as the sheet was filed.
static amount billed_sum(const sheet_block& m, int line) {
  const record_buffer* const stored = m.working_record;
  const auto is_there = [&](int n) {
    return occ_value(stored, process::value::charge_invoice, n) == m.charge.billed.link(line) &&
           text_in(stored, process::text::charge_name, n) == m.charge.name.text(line);
  };
  int n = line;  // lines may have been put in above
  if (!is_there(n))
    for (n = occ_count(stored, process::text::charge_name); n && !is_there(n);) --n;
  return n ? number_in(stored, process::text::charge, n) : m.charge.sum.number(line);
}

static std::string changed_since_billed(const sheet_block& m, int line) {
  const charge_fields& c = m.charge;
  const auto differ = [&](const std::string& charged, const std::string& now) {
    return " charges " + charged + " for " + c.name.text(line) + ", by now " + now + ".\r";
  };
  const auto money = [](amount cents) { return get::trimmed(get::pictured("###,###,###^##", cents)); };
  if (const amount sum = c.sum.number(line), charged = billed_sum(m, line); sum != charged)
    return differ(money(charged), money(sum));
  const bool weighs_anew = c.in.number() != number_in(m.working_record, process::text::ti);
  const amount charged = c.weight.number(line), now = weight_to_charge(m, line);
  return weighs_anew && c.told.text(line) != "Y" && now && now != charged
             ? differ(std::to_string(charged) + " " + c.unit.text(line), std::to_string(now))
             : "";
}

// An invoice keeps its customer and what it has charged, also when that turns out to be wrong on the sheet.
void tell_of_billed_charges(const sheet_block& m) {
  const charge_fields& c = m.charge;
  const bool has_other_owner = m.at.name.link() != occ_value(m.stored_tj, tj::value::name, 1);
  std::string told;
  mlDMA told_of = 0;
  for (int n = 1; c.name && n <= c.name.lines(); ++n) {
    const record_ptr invoice =
        is_billed(c, n) ? read_of(m.database, T_SEED_INVOICE, c.billed.link(n)) : nullptr;
    if (!invoice) continue;
    const std::string number = "Invoice " + text_in(invoice.get(), seed_invoice::text::number);
    const mlDMA customer = occ_value(journal_of(invoice.get()).get(), tj::value::name, 1);
    if (has_other_owner && customer != m.at.name.link() && told_of != c.billed.link(n)) {
      told_of = c.billed.link(n);
      told += number + " is for " + text_in(read_of(m.database, T_NAME, customer).get(), name::text::name) +
              ".\r";
    }
    if (const std::string change = changed_since_billed(m, n); !change.empty()) told += number + change;
  }
  if (!told.empty()) show_alert(alert::plain, with_backslashes(told + "Put that right there, too.").c_str());
}

// After the lines of a lot that is cleaned have changed.
void renew_charges(const sheet_block& m) {
  if (!m.charge.name) return;
  const amount before = m.charge.in.number();
  if (weighs_lines(m)) weigh_lines(m);
  extend_charges(m, before);
  renew_charge_total(m);
}

// What a line is charged by: its weight, its rate and their units.
static void charge_typed(const sheet_block& m, field typed, int line, bool proposes) {
  const charge_fields& c = m.charge;
  const bool billed = is_billed(c, line);
  if (typed.empty(line) && !proposes && !billed) put_usual_charge(m, typed, line);
  if (c.rate.number(line) && !billed) {  // a filed charge without them is per 100L
    put_if_empty(c.unit, "L", line);
    put_if_empty(c.rate_unit, c.unit.text(line), line);
  }
  if (proposes) propose_weight(m, line);
  if (typed == c.weight) mark_told_weight(m, line);
  if (typed == c.unit) {
    const amount came_in = c.in.number();
    if (line > 1 && !billed && is_for_all(m, line, came_in, current_pws()->before_text))
      put_weight(m, static_cast<double>(came_in), line);
    weigh_charges(m, came_in);
  }
  if (!c.rate.number(line) && !c.weight.number(line)) c.sum.put("", line);
  put_extension(m, line);  // also of one that was billed: whoever puts that right sees to its invoice
}

// What came in, and what of that was dirt, screenings and clean seed.
static void weight_typed(const sheet_block& m, field typed, int line) {
  const charge_fields& c = m.charge;
  const bool weighs_anew = typed.empty(line) && typed != c.screenings && weighs_lines(m);
  const amount came_in = typed == c.in ? text_to_int64(current_pws()->before_text) : c.in.number();
  if (typed == c.in) c.told.put("", 1);
  const int of_screenings = typed == c.screenings ? screenings_charge(m) : 0;  // 0: nobody is charged
  if (of_screenings) c.told.put("", of_screenings);
  if (weighs_anew)
    weigh_lines(m);
  else
    balance_weights(m, typed);
  if (of_screenings && !c.screenings.number()) drop_weight(m, of_screenings);
  extend_charges(m, came_in);
}

// Of weights, rates and charges; also when quantities of a cleaned lot change.
int charge_field() {
  sheet_block& m = current_sheet();
  const charge_fields& c = m.charge;
  const field current{current_pws()->curprompt};
  const int line = current_pws()->curline;
  if (!m.screen || !c.name || is_abandoned()) return 0;
  const bool proposes = current == c.weight && proposal_typed();
  if ((!was_edited() && !proposes) || !may_change(m)) return 0;
  const auto is_one_of = [&](std::initializer_list<field> fields) {
    return std::ranges::count(fields, current) != 0;
  };
  if (is_one_of({c.weight, c.rate, c.unit, c.rate_unit}))
    charge_typed(m, current, line, proposes);
  else if (is_one_of({c.in, c.dirt, c.screenings, c.clean}))
    weight_typed(m, current, line);
  else if (current != c.sum)
    renew_charges(m);
  else if (current.empty(line))
    extend_charge(m, line);
  renew_charge_total(m);
  return 0;
}
