// The screens SETTINGS and PREFERENCES, and the list of named options that the first shares with USERS.
#include <string.h>
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "dataset/dataset.h"
#include "masters/masters.h"
#include "record/record.h"
#include "rightskit/rightskit.h"
#include "setup.h"
#include "station/tables.h"
#include "tables/defaults.h"
#include "tables/gl.h"
#include "tables/inventoryaux.h"

namespace {

// This keyword stays out of the list of options: show_settings takes it out, options_are_sound
// refuses it there, and file_card_password files it from the field CARD.
constexpr char card_password[] = "CC PASSWORD";
// Shown in place of a stored password, so the screen tells that there is one without holding it.
// It isn't filed, because file_card_password writes only a field that was changed.
constexpr char unchanged_password[] = "(kept apart)";  // the field shows it as stars

// Any other keyword can be typed below these.
struct known_option {
  // The meaning is more than help for the user. is_sound_answer tells by its beginning, such as
  // "Y: " or "2 or 4 decimals", which values are allowed, and gives_supervisor_a_say looks for
  // "the supervisor is asked" at its end. New wording can therefore switch a check on or off.
  const char *keyword, *meaning;
};
// The order here is the order of the lines in SETTINGS. PY DISB DETAIL doesn't begin with "Y: ",
// and so its S isn't refused by is_sound_answer; a new option that takes more than Y and N needs
// such a wording, too.
constexpr known_option known_everywhere[] = {
    {"CONFIRM REFILE", "Y: ask before a stored document is filed again"},
    {"CHECK STOCK", "Y: warn when more is sold than is on hand"},
    {"STOP NEGATIVE INVENTORY", "Y: never ship more than is on hand"},
    {"UNIT PRICE DECIMALS", "2 or 4 decimals of prices"},
    {"CATEGORY PRICING", "Y: items are priced through their category"},
    {"REPORT PREPAY", "Y: tell when a customer has prepayments"},
    {"LSV", "Y: users limited to a salesman open only his documents"},
    {"PIM", "Prints: 2 paycheck, 3 PO, 4 purchase, 5-7 order, 8-A invoice"},
    {"AUTHORIZEPAYMENT", "Users who release invoices on hold: JUNE,ANNA"},
    {"VB ZERO LINES", "N: a receipt leaves out order lines that have come already"},
    {"USEWIP", "N: purchases for a job stay out of work in progress"},
    {"TYPE JOURNAL NUMBERS", "Y: numbers of journal entries are typed by hand"},
    {"WIP G/L", "Account of work in progress, where a job has none"},
    {"WIP LABOR G/L", "Account of labor in progress; else WIP G/L"},
    {"OVERHEAD G/L", "Account that the burden of labor is credited to"},
    {"ALLOW ORDER SUMMARY", "Y: lines may be folded into a summary"},
    {"ASSEMBLY USE DESCRIPTION", "Y: a summary names items by description"},
    {"PRINT KIT LINES", "Code that marks the lines of a kit's components"},
    {"SERIAL IN DESCRIPTION", "N: serial numbers stay out of descriptions"},
    {"LOT IN DESCRIPTION", "N: lots stay out of descriptions"},
    {"LOCATION IN DESCRIPTION", "N: locations stay out of descriptions"},
    {"SPLIT LINES", "Y: what is taken off an ordered quantity goes onto a new line"},
    {"DEFAULT CENTRE", "Number of the usual profit center: .10"},
    {"DEFAULT LOCATION", "Number of the usual stock location"},
    {"VAT", "Y: invoices show the tax's code, and purchases of seed bear it"},
    {"SHARPENING", "Y: serial numbers belong to customers, for service"},
    {"CVE ONLY", "Y: lists show only names of the kind asked for"},
    {"KIND FILTER", "Y: lists of names begin with the kind asked for"},
    {"HIDE DORMANT", "Y: names that programs look up may be dormant"},
    {"DIR ZERO ON HAND", "N: the item list hides what is sold out"},
    {"DIR FLOWER", "Y: the item list has the columns of flowers"},
    {"INVENTORY CATEGORY KEY", "Category shown in the item list of documents"},
    {"ZERO LOT DORMANT", "Y: a lot that is used up becomes dormant"},
    {"CUSTBOX_WAIT", "Y: notes about a customer must be confirmed"},
    {"VENDBOX_WAIT", "Y: notes about a vendor must be confirmed"},
    {"EMPBOX_WAIT", "Y: notes about an employee must be confirmed"},
    {"NAMEBOX_WAIT", "Y: notes about other names must be confirmed"},
    {"OWN EMPLOYEES ONLY", "Y: users see only employees who name them"},
    {"SHARED CHECK NUMBERS", "Y: paychecks and other checks share their numbers"},
    {"SAM", "Y: paychecks go on with the numbers of other checks"},
    {pay_rate_option, "3 or 4 decimals of hourly rates; else they have 2"},
    {"PY DISB DETAIL", "Wages in the books: N in one line, S by kind, Y each"},
    {"PYBATCH ONLY TIMETICKETS", "Y: who hands in time tickets gets no usual hours"},
    {"PYBATCH_INCLUDE_ZERO_GROSS", "Y: a batch has employees without pay, too"},
    {"PYBATCH BY DEPARTMENT", "Y: a batch goes by department"},
    {"ALL VACATION HOURS ACCUMULATE", "Y: vacation of time tickets makes room for new at once"},
    {"OVE", "Overtime a day, double time, a week: 800/1200/4000"},
    {"TIMETICKET DECIMAL TIME", "Y: times of day are typed as decimal hours"},
    {"BURDEN", "Burden of labor: +amount, *factor or a rate"},
    {"LABORCHARGE", "What an hour is charged, where the employee says nothing"},
    {"AGRONOTENOTIFIED", "Told of recommendations: Y all, N none, or GASC"},
    {"DEFAULTPEST", "Pest of the labels that name none"},
    {"PDF FOLDER", "Where PDF files go; else to the documents folder"},
    {"PDF READER", "The program that shows PDF files; else the desktop's"},
    {"PHOTO FOLDER", "Where pictures are looked for"},
    {"EXCEL FOLDER", "Where spreadsheets go; else to the documents folder"},
    {"WORD FOLDER", "Where documents for word processors go; else likewise"},
    {"EXCEL PATH", "The program that opens spreadsheets"},
    {"EXCEL TO FILE", "Y: without such a program, ask for a file"},
    {"BARCODE PREFIX", "What a scanner sends before a code; else ^"},
    {"BARCODE SUFFIX", "What it sends behind a code"},
    {"UPC-A", "Font and size of these bars; else BARCODE UPC,24"},
    {"UPC-E", "Font and size of these bars; else BARCODE UPC,24"},
    {"EAN-8", "Font and size of these bars; else BARCODE UPC,24"},
    {"EAN-13", "Font and size of these bars; else BARCODE UPC,24"},
    {"CODE39", "Font and size of these bars; else BARCODE 39,24"},
    {"CODE128", "Font and size of these bars; else BARCODE 128,24"},
    {"CODEPDF417", "Font and size of these bars; else BARCODE PDF417,12"},
    {"CC TERMINAL", "Card terminal: NONE or TEST"},
    {"CC MERCHANT ID", "Card terminal: the merchant"},
    {"CC USER ID", "Card terminal: the user"},
    {"CC MARKET TYPE", "Card terminal: the kind of market"},
    {"CC CLERK", "Card terminal: the clerk"},
    {"FIRM CODE", "Turns on what was made for one firm, from the next start"},
};

// These count in seed mode only. Elsewhere meaning_of finds nothing for them, so they are listed
// only where they are set, and is_sound_answer lets any value pass. The options that ask the
// supervisor all stand here, so gives_supervisor_a_say can be true only in seed mode.
constexpr known_option known_to_seed_firms[] = {
    {"SHOWEXPECTED", "Y: varieties show what is expected"},
    {"SHOWCOMMITTED", "Y: stock is shown less what is committed"},
    {"SHOWVARIETYUOM", "Y: lots are shown in the unit of their variety"},
    {"SHOWPRIMARYUOM", "Y: lots are shown in their own unit"},
    {"NOLOTSONBOOKINGLIST", "Y: bookings leave out lines that have a lot"},
    {"NOPRODINEXPECTED", "Y: what is still in production isn't expected"},
    {"INCLUDEALLCOMMITTED", "Y: orders of all crop years are committed"},
    {"INCLUDEALLEXPECTED", "Y: purchases of all crop years are expected"},
    {"EXCLUDE FROM LOT LIST", "States whose lots aren't listed: HLD,TST"},
    {"STOPSALELOCATION", "Places whose stock isn't for sale: DOCK,WH2"},
    {"LIMITLOCATION", "Places from which users limited to a salesman sell"},
    {"ONLINELOTFLAG", "States of the lots that dealers may order"},
    {"SHOWSPECIE", "N: descriptions leave out the specie"},
    {"SHOWCATEGORY", "N: descriptions leave out the category"},
    {"VARIETYFIRST", "Y: descriptions begin with the variety"},
    {"CATEGORYLAST", "Y: the category stands behind the specie"},
    {"1", "What the digit 1 stands for in unit fields: 50LB"},
    {"2", "What the digit 2 stands for in unit fields"},
    {"3", "What the digit 3 stands for in unit fields"},
    {"4", "What the digit 4 stands for in unit fields"},
    {"5", "What the digit 5 stands for in unit fields"},
    {"6", "What the digit 6 stands for in unit fields"},
    {"7", "What the digit 7 stands for in unit fields"},
    {"8", "What the digit 8 stands for in unit fields"},
    {"9", "What the digit 9 stands for in unit fields"},
    {"0", "What the digit 0 stands for in unit fields"},
    {"GERMGREEN", "Germination that is shown in green: 98"},
    {"GERMYELLOW", "Germination that is shown in yellow: 95"},
    {"USEPRICETABLE", "Y: prices come from the customer's table, a CSV file"},
    {"UPRICE_IS_PER_LB", "Y: typed prices are for the package's unit, or a pound"},
    {"ALLITEMSTAXABLE", "N: only goods of the class TAX are taxed"},
    {"SEEDTAXRATE", "Value-added tax on seed, in percent"},
    {"NONSEEDTAXRATE", "Value-added tax on other goods, in percent"},
    {"SPLITBQLINE", "Y: what has come in a lot gets an order line of its own"},
    {"PROCESSNOTOQTY", "Y: sheets don't propose what comes out"},
    {"BLENDADJGL", "Account that keeps what blends differ from their components"},
    {"USEMIXCALCULATOR", "Y: the name of a blend may be that of a mix file"},
    {"RECEIVERHASCOSTS", "Y: loads of growers come with their cost, not with the bill"},
    {"DOCKEXCESSMOISTURE", "N: moisture and dirt don't lessen a load's weight"},
    {"BASEMOISTURE", "Percentage of moisture that a load may have"},
    {"BILLCLEANING", "Y: sheets that clean offer the charges for it"},
    {"CLEANCHARGEUSEINDIRT", "Y: + as a charge's weight is what went in on line 1"},
    {"RESERVEFORGROWERPAYABLES", "Account of what growers will be paid for their loads"},
    {"GROWERPRICE A", "What loads cost by contracts with the price code A"},
    {"GROWERRECEIVABLES", "Account of what growers owe for cleaning"},
    {"CLEANINGINCOME", "Account of income from cleaning"},
    {"MEMBERCLEANINGINCOME", "The same, from members: flag 1 of their contract"},
    {"CASHCLEANINGINCOME", "The same, from a contract's other growers"},
    {"COATGL", "Account that coating adjusts"},
    {"INDIRTGL", "Account of seed that has come and isn't clean yet"},
    {"RELOCATEGL", "Account that moving seed adjusts"},
    {"PDGL", "Account of product development"},
    {"ALLOWCASHPURCHASE", "Y: who is no vendor can be paid in cash"},
    {"INVENTORYCOSTVARIANCE", "Account of differences from the standard cost"},
    {"GST", "Y: purchases bear goods and services tax"},
    {"NONINVTAXRATE", "Value-added tax on services, in percent"},
    {"VATRATE", "Value-added tax on sales, where none of these is set"},
    {"GSTRATE", "The same where VATRATE isn't set"},
    {"KONUMBERISDATE", "Y: order numbers are made from the date"},
    {"NOSPECIEMATCH", "Y: contracts are never drawn on for another variety"},
    {"NOCUSTOMERCOMMENTSONKO", "Y: orders don't take the customer's comments"},
    {"FORCESHIPTODROPBOX", "Y: ship-tos are offered as a list, also a single one"},
    {"OVERCREDITLIMITPASSWORD", "Y: over the credit limit the supervisor is asked"},
    {"LVNDRLLWQNRUNJFAPFYJ", "Y: for orders of customers on hold the supervisor is asked"},
    {"SCANCODEPREFIX", "What a scanner sends before a lot's code"},
    {"SCANCODESUFFIX", "What it sends behind a lot's code"},
    {"CUSTOMERHOLDPASSWORD", "Y: for invoices to customers on hold the supervisor is asked"},
    {"DEFAULTPCFROMSALESMAN", "Y: invoices go to the centers of the salesman"},
    {"VATGL", "Account of the tax that lines bear themselves"},
    {"GSTGL", "The same where VATGL isn't set"},
    {"AUTORECEIVE", "Y: lots that lack stock are received with the invoice"},
    {"NEG", "Y: warn as soon as more is typed than a lot has; N: never"},
    {"CHANGE NV PRICE", "N: prices on an invoice stay when quantities change"},
    {"ALLOWCASHSALES", "N: invoices need a customer who may charge"},
    {"ZEROSHIPPEDFROMKO", "Y: how much of an order is shipped is typed"},
    {"KOCOMMENTSTONV", "Y: invoices take over all comments of orders"},
    {"UOM0", "What the unit 0 stands for: 50LB BAG"},
    {"UOM1", "What the unit 1 stands for: 50LB BAG"},
    {"UOM2", "What the unit 2 stands for: 50LB BAG"},
    {"UOM3", "What the unit 3 stands for: 50LB BAG"},
    {"UOM4", "What the unit 4 stands for: 50LB BAG"},
    {"UOM5", "What the unit 5 stands for: 50LB BAG"},
    {"UOM6", "What the unit 6 stands for: 50LB BAG"},
    {"UOM7", "What the unit 7 stands for: 50LB BAG"},
    {"UOM8", "What the unit 8 stands for: 50LB BAG"},
    {"UOM9", "What the unit 9 stands for: 50LB BAG"},
};

// These count only where company_family gives "floral". is_sound_commission goes by the end of the
// keyword and not by this table, so it also checks commissions that aren't listed.
constexpr known_option known_to_floral_firms[] = {
    {"QXF UPDATES", "The folder where partners put their files"},
    {"FTP HOST,USER", "Password with which files go to that partner"},
    {"RADIO LINK PORT", "The port of the handheld scanners"},
    {"BOXL", "The usual label for boxes"},
    {"UPCL", "The usual label for items"},
    {"INI KO NV POPUP", "Steps proposed for an order: 12345678"},
    {"QX SKIP PRINT", "2: an order that arrives prints no recipes"},
    {"RECIPE CARD COPIES", "How many of each"},
    {"PRINT TO SCREEN", "Y: the forms of a converted order are shown first"},
    {"DEFAULTCOMMISSION", "Of what nurseries are paid: 500 is 5 %. From GROVE's money: GROVECOMMISSION"},
    {"BROKER ID", "Who gets the broker's commissions"},
    {"FAX PATH", "Where the fax service looks for texts"},
    {"QUORVALD CLIENT", "QXF: two invoices where an order's price isn't the item's"},
};

// Cuts at the first equals sign: "CHECK STOCK=Y" gives "CHECK STOCK". Without one, find gives npos
// and the whole text comes back, which options_are_sound uses to find keywords that contain the
// sign.
std::string keyword_of(const std::string& option) { return option.substr(0, option.find('=')); }

// The first option with this keyword counts, whatever its case. "BURDEN=*1.5" gives "*1.5": the
// keyword has 6 characters and the value starts at 7. The test of the size skips an option without
// an equals sign, where substr would start beyond the end and throw. An option that is missing and
// one with nothing behind the sign both give an empty text.
std::string value_in(const std::vector<std::string>& options, const std::string& keyword) {
  for (const std::string& option : options)
    if (option.size() > keyword.size() && !text_compare_nocase(keyword_of(option).c_str(), keyword.c_str()))
      return option.substr(keyword.size() + 1);
  return {};
}

// The two tests are independent of each other, so a company that meets both gets both tables,
// behind the options for everyone.
std::vector<known_option> known_here() {
  std::vector<known_option> known(std::begin(known_everywhere), std::end(known_everywhere));
  if (seed_mode()) known.insert(known.end(), std::begin(known_to_seed_firms), std::end(known_to_seed_firms));
  if (company_family(current_database()) == "floral")
    known.insert(known.end(), std::begin(known_to_floral_firms), std::end(known_to_floral_firms));
  return known;
}

// An unknown keyword gives an empty text and not a null pointer, so callers may look at the first
// character. The meanings are literals, which outlast the vector they are found in.
const char* meaning_of(const std::string& keyword) {
  for (const known_option& k : known_here())
    if (!text_compare_nocase(k.keyword, keyword.c_str())) return k.meaning;
  return "";
}

void show_settings() {
  const record_ptr company(rcone(0, defaults::record));
  std::vector<std::string> set;
  for (int n = 1, count = occ_count(company.get(), defaults::text::options); n <= count; ++n)
    set.push_back(text_in(company.get(), defaults::text::options, n));
  // This must come before the password is taken out of set, as value_in would find nothing
  // afterwards.
  if (!value_in(set, card_password).empty()) at("CARD").put(unchanged_password);
  // Without this, show_options would list the password in plain sight as an unknown option.
  std::erase_if(
      set, [](const std::string& o) { return !text_compare_nocase(keyword_of(o).c_str(), card_password); });
  show_options(set, true);
}

bool file_card_password() {
  // An untouched field counts as success, so the options are filed all the same. It may hold the
  // placeholder, which must not become the password.
  if (!is_changed(at("CARD"))) return true;
  std::string typed = at("CARD").text();
  const bool written = put_setting(0, card_password, typed.c_str());
  // Wipes this copy whether or not the writing succeeded. A compiler may drop a plain memset of
  // memory that isn't read again, but not explicit_bzero.
  explicit_bzero(typed.data(), typed.size());
  return written;
}

// An empty text from convert_hourly_rates means success; any other is the reason that the user
// sees. The result ends the all_or_nothing of file_settings, so a failed conversion makes the
// filing of the options fail as well.
bool rates_follow(const std::string& before, const std::string& now) {
  const std::string why = convert_hourly_rates(current_database(), before, now);
  if (!why.empty()) show_alert(alert::plain, why.c_str());
  return why.empty();
}

// True if such an option has a new value that begins with Y or y. From nothing or N to Y counts; Y
// that was there before doesn't, and neither does a change to N. An empty value is no trouble, as
// value[0] of an empty std::string is the closing null character.
bool gives_supervisor_a_say(const std::vector<std::string>& before, const std::vector<std::string>& now) {
  return std::ranges::any_of(now, [&](const std::string& option) {
    const std::string keyword = keyword_of(option), value = value_in(now, keyword);
    return std::string(meaning_of(keyword)).ends_with("the supervisor is asked") &&
           value != value_in(before, keyword) && std::toupper(value[0]) == 'Y';
  });
}

bool file_settings() {
  if (!options_are_sound()) return false;
  // Both lists come from the screen: as it was shown, and as it is now. Comparing these two writes
  // only what this user changed, and leaves alone an option that somebody else has set meanwhile.
  const std::vector<std::string> before = options_on(as_shown(at("VALUE")).copy), now = options_on(nullptr);
  const bool written =
      file_card_password() && all_or_nothing(0, [&] {
        // Going through both lists finds options that were removed as well as new ones. With CHECK
        // STOCK=Y before and nothing now, the first pass finds an empty value and files that. With
        // nothing before and Y now, only the second pass meets the keyword. An option whose value
        // changed is in both and is put twice with the same value.
        for (const auto* options : {&before, &now})
          for (const std::string& option : *options) {
            const std::string keyword = keyword_of(option), value = value_in(now, keyword);
            if (value == value_in(before, keyword)) continue;
            if (!put_setting(0, keyword.c_str(), value.c_str())) return false;
          }
        // The old and new decimals are both taken from the screen's lists, so this doesn't depend
        // on the option having been put already. It comes last, when all the options have been
        // put.
        return rates_follow(value_in(before, pay_rate_option), value_in(now, pay_rate_option));
      });
  // The warning waits for success: if the filing failed, the supervisor has no new say.
  if (written && gives_supervisor_a_say(before, now)) warn_of_missing_password();
  // Runs after a failure, too, so that the settings in memory are read again in either case.
  read_company_settings();
  return written;
}

// How fields take what is typed. Each is a check box.
constexpr struct {
  // The label is the field on the screen, the keyword the setting it is filed as.
  const char *label, *keyword;
  bool usual;  // as long as nobody has chosen
} preferences[] = {
    {"PLAIN", "PLAIN TYPING", true}, {"QUIET", "QUIET KEYS", false}, {"IMPLIED", "IMPLIED DECIMALS", false}};

void show_preferences() {
  char value[100];
  for (const auto& p : preferences) {
    // The usual state applies only while get_setting finds nothing. A new company thus sees PLAIN
    // ticked, and QUIET and IMPLIED empty. The buffer is there for get_setting alone;
    // setting_is_on does the reading of Y or N.
    const bool on = get_setting(nullptr, -1, p.keyword, value) ? setting_is_on(p.keyword, -1) : p.usual;
    at(p.label).put(on ? "X" : "");
  }
}

bool file_preferences() {
  const bool written = all_or_nothing(0, [] {
    // A cleared box is filed as N and not as nothing: if PLAIN TYPING were merely unset, its usual
    // state would tick the box again. Boxes that weren't touched are not written, so the usual
    // state goes on applying to them.
    for (const auto& p : preferences)
      if (is_changed(at(p.label)) && !put_setting(0, p.keyword, at(p.label).empty() ? "N" : "Y"))
        return false;
    return true;
  });
  read_company_settings();
  return written;
}

}

const form settings_form{"SETTINGS", is_administrator, show_settings, file_settings};
const form preferences_form{"PREFERENCES", is_administrator, show_preferences, file_preferences};

// SETTINGS passes true and gets a line for each known option, set or not, with the unknown ones
// that are set below. With false, only the options in set appear, in their own order.
void show_options(const std::vector<std::string>& set, bool with_all_known) {
  int line = 0;
  // Both loops count on with the same line, so the second goes on below the first. A known option
  // that isn't set gets an empty value, and options_are_sound skips such lines.
  const auto show = [&](const std::string& keyword) {
    at("KEYWORD").put(keyword, ++line);
    at("VALUE").put(value_in(set, keyword), line);
    at("MEANING").put(meaning_of(keyword), line);
  };
  if (with_all_known)
    for (const known_option& k : known_here()) show(k.keyword);
  // An option with a meaning already has its line from the loop above. A second line for it would
  // have a value too, and options_are_sound would refuse it as set twice.
  for (const std::string& option : set)
    if (!with_all_known || !*meaning_of(keyword_of(option))) show(keyword_of(option));
}

// Every document that names none gets these, so they must be what they are used for.
static bool is_usual_one(const std::string& keyword, field value, int line) {
  // Each row names the kind of master that the number is looked up in and the flag that its record
  // must have. For DEFAULT CENTRE that is an entry of GL with the flag centre, so an account
  // without the flag is refused, although its number exists.
  constexpr struct {
    const char *keyword, *screen, *noun;
    fixed_place flags;
    std::int64_t kind;
  } usual_ones[] = {{"DEFAULT CENTRE", "GL", "profit center", gl::fixed::flags, gl::flags::centre},
                    {"DEFAULT LOCATION", "INVENTORYAUX", "location", inventoryaux::fixed::flags,
                     inventoryaux::flags::location}};
  const std::string number = trimmed_text(value, line);
  for (const auto& u : usual_ones) {
    const master_kind* const kind = master_kind_named(u.screen);
    // A row is passed over if its keyword is another one, if the value wasn't changed, or if
    // master_kind_named doesn't know the screen. An old value thus doesn't keep the user from
    // filing other options.
    if (!kind || text_compare_nocase(keyword.c_str(), u.keyword) || !is_changed(value, line)) continue;
    const record_ptr named(rcred(0, find_master(current_database(), *kind, number)));
    if (!(fixed_int(named.get(), u.flags) & u.kind))
      return refuse(std::string("There is no ") + u.noun + ' ' + number + '.', value, line);
  }
  return true;
}

// Programs read them as far as they are a number: 5,5 would be 5 percent.
static bool is_sound_figure(const std::string& keyword, field value, int line) {
  // Only these keywords are looked at, and only for a comma. 5.5 passes, and so do the + and *
  // that BURDEN may begin with.
  constexpr const char* figures[] = {"SEEDTAXRATE", "NONSEEDTAXRATE", "NONINVTAXRATE", "VATRATE",
                                     "GSTRATE",     "BASEMOISTURE",   "LABORCHARGE",   "BURDEN"};
  const bool is_figure = std::ranges::any_of(
      figures, [&](const char* known) { return !text_compare_nocase(keyword.c_str(), known); });
  // refuse stands last, so its message appears only for a changed figure with a comma; in all
  // other cases the chain is true before it gets there.
  return !is_figure || !is_changed(value, line) || trimmed_text(value, line).find(',') == std::string::npos ||
         refuse("Decimals stand behind a point, not behind a comma", value, line);
}

// By 8/12/40 all but five minutes of a day would be overtime.
static bool are_sound_hours(const std::string& keyword, field value, int line) {
  constexpr int hour = 100;
  if (text_compare_nocase(keyword.c_str(), "OVE") || !is_changed(value, line)) return true;
  const std::string limits = trimmed_text(value, line);
  // In 800/1200/4000 the parts start at 0, 4 and 9, and atoi stops at each stroke. Behind the last
  // part find gives npos; std::min makes that 13, the length, and 14 ends the loop. Without it
  // npos + 1 would wrap to 0 and the loop would start over. A part that is 0 or empty passes,
  // while 1 to 99 are refused.
  for (std::size_t at = 0; at < limits.size(); at = std::min(limits.find('/', at), limits.size()) + 1)
    if (const int limit = std::atoi(limits.c_str() + at); limit > 0 && limit < hour)
      return refuse("OVE counts hundredths of an hour: 800 are 8 hours.", value, line);
  return true;
}

// 5 would be a twentieth of a percent. Who means that types 0.05%.
static bool is_sound_commission(const std::string& keyword, field value, int line) {
  constexpr int one_percent = 100;
  // The end of the keyword decides, in any case of letters, so one rule covers DEFAULTCOMMISSION
  // and the commissions of single partners.
  if (!in_capitals(keyword).ends_with("COMMISSION") || !is_changed(value, line)) return true;
  const std::string rate = trimmed_text(value, line);
  // 500 passes as a figure of at least 100, and 0.05% and 5 % as percentages. A plain 5 is neither
  // and is refused, and a value with letters is no figure at all. 0 has to be allowed by itself,
  // as it is below 100.
  const bool is_percentage = rate.find_first_of(".%") != std::string::npos,
             is_figure = rate.find_first_not_of("0123456789.% ") == std::string::npos;
  return (is_figure && (is_percentage || rate == "0" || std::atoi(rate.c_str()) >= one_percent)) ||
         refuse(keyword + " counts hundredths of a percent: 500 is 5 %.", value, line);
}

// "Yes" will do, but "X" or "1" would count as if nothing had been typed.
static bool is_sound_answer(const std::string& keyword, field value, int line) {
  // Each row ties the beginning of a meaning to the first characters that are allowed. The last
  // one also takes 2, which is what hourly rates have without the option.
  constexpr struct {
    const char *meaning, *first_letters, *told;
  } choices[] = {{"Y: ", "YyNn", "Y or N"},
                 {"N: ", "YyNn", "Y or N"},
                 {"2 or 4 decimals", "24", "2 or 4"},
                 {"3 or 4 decimals", "234", "2, 3 or 4"}};
  const std::string meaning = meaning_of(keyword);
  // strchr also finds the null character that ends a text, so an empty value would pass here.
  // options_are_sound skips those lines before.
  for (const auto& c : choices)
    if (meaning.starts_with(c.meaning) && is_changed(value, line) &&
        !std::strchr(c.first_letters, trimmed_text(value, line)[0]))
      return refuse(keyword + " takes " + c.told + ".", value, line);
  return true;
}

// Goes through the lines from the top and stops at the first fault, so the user gets one message
// at a time. It has to be true before options_on is used for filing, as that joins keyword and
// value without looking at them.
bool options_are_sound() {
  std::vector<std::string> seen;
  for (int line = 1, count = at("VALUE").lines(); line <= count; ++line) {
    const std::string keyword = trimmed_text(at("KEYWORD"), line);
    // An empty value means that the option isn't set, so such a line needs no check. Clearing the
    // value is also how an option is removed.
    if (trimmed_text(at("VALUE"), line).empty()) continue;
    // An equals sign in the keyword would move the cut: A=B with the value C becomes "A=B=C",
    // which is read back as the option A with the value B=C.
    if (keyword.empty() || keyword != keyword_of(keyword))
      return refuse("This value needs the name of its option.", at("KEYWORD"), line);
    if (!text_compare_nocase(keyword.c_str(), card_password))
      return refuse("The card terminal's password has a field of its own, in the company's settings.",
                    at("KEYWORD"), line);
    composite_account account;
    // DEFAULT CENTRE is left to is_usual_one, which wants a profit center and not just any
    // account. The account that typed_account fills isn't used; only its verdict matters.
    if (is_account_option(keyword) && text_compare_nocase(keyword.c_str(), "DEFAULT CENTRE") &&
        is_changed(at("VALUE"), line) && !typed_account(at("VALUE"), line, &account))
      return false;
    if (!is_usual_one(keyword, at("VALUE"), line) || !is_sound_figure(keyword, at("VALUE"), line) ||
        !are_sound_hours(keyword, at("VALUE"), line) || !is_sound_commission(keyword, at("VALUE"), line) ||
        !is_sound_answer(keyword, at("VALUE"), line))
      return false;
    // value_in finds only the first option of a name, so the value on a second line would be lost
    // without a word.
    if (!value_in(seen, keyword).empty()) return refuse(keyword + " is set twice.", at("VALUE"), line);
    // The Y is a filler: value_in gives an empty text for a keyword without a value, and the
    // keyword would then seem not to have been seen.
    seen.push_back(keyword + "=Y");
  }
  return true;
}

// With nullptr the fields are read as they are now, with the copy from as_shown as they were.
// Lines without a value are left out, so an option that was cleared is simply missing from the
// list, and file_settings finds it by comparing.
std::vector<std::string> options_on(record_buffer* screen_copy) {
  const field keyword = at("KEYWORD").in(screen_copy), value = at("VALUE").in(screen_copy);
  std::vector<std::string> options;
  for (int line = 1, count = value.lines(); line <= count; ++line)
    if (!trimmed_text(value, line).empty())
      options.push_back(trimmed_text(keyword, line) + '=' + trimmed_text(value, line));
  return options;
}

// A cleared box files an empty value here, where file_preferences files N. A box that wasn't
// changed counts as success without any writing.
bool file_switch(field box, const char* keyword) {
  return !is_changed(box) || put_setting(0, keyword, is_ticked(box) ? "Y" : "");
}

// Explains the keyword on the line where the cursor is. For an unknown one the text is empty,
// which clears the meaning of a keyword that stood there before.
int explain_option() {
  const int line = current_pws()->curline;
  at("MEANING").put(meaning_of(trimmed_text(at("KEYWORD"), line)), line);
  return 0;
}
