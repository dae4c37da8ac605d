// The look-ups, called as a field's function calls them. Lists open in a window of the test's own.
#include <fstream>
#include <thread>
#include <utility>
#include "conduit/conduit.h"
#include "exports.h"
#include "get/boxes.h"
#include "get/named_accounts.h"
#include "key_codes.h"
#include "platform/heaps.h"
#include "platform/local_sockets.h"
#include "platform/windows.h"
#include "tables/bq.h"
#include "tables/cr.h"
#include "tables/emp.h"
#include "tables/jn.h"
#include "tables/job.h"
#include "tables/ko.h"
#include "tables/nv.h"
#include "tables/screen.h"
#include "tables/seed_purchase_order.h"
#include "tables/tj.h"
#include "tables/vb.h"
#include "tests/fixtures/stock.h"
#include "tests/fixtures/with_main_thread.h"

// No screen opens here: the tests see which one would, and with what record.
static std::pair<std::string, mlDMA> opened_last;
// Takes the record out of handover and leaves 0 there, so that one case can't see what an earlier
// one handed over.
void screen(int, int, std::uint32_t, const char* name) {
  opened_last = {name, current_pws()->handover.exchange(0)};
}

namespace {

global_record& global = *get_global_record();
using mark = inventoryaux::flags;
using keys = std::vector<std::uint16_t>;
// The keys a user would press in a list: take the first row, take the second, or leave without
// one. typing holds a reference to one of these, so they have to outlive its tables.
const keys first_row{key::enter}, second_row{key::down, key::enter}, no_row{key::esc};

struct lookups : stocked_books {
  PWS* task = current_pws();

  void SetUp() override {
    stocked_books::SetUp();
    task->work_record = rctmp();
    task->task_window = open_window({}, {});
    task->curprompt = task->curline = 1;
    // The global record outlasts a test. Options are cleared here, so a test that sets them need
    // not put them back.
    global.option_flags = 0;
    *task->screen_name = 0;
  }
  void TearDown() override {
    print_end_hook();
    // The exchange leaves null behind, so the task does not keep a window that is closed; the work
    // record below goes the same way.
    close_window(task->task_window.exchange(nullptr));
    rcdmp(std::exchange(task->work_record, nullptr));
    // Throws away texts that the test did not look at, or they would turn up in the next one.
    take_shown();
    stocked_books::TearDown();
  }

  // A '*' at the end is the key that has left the field. `in_list` are the keys for a list that opens.
  void type(std::string text, const keys& in_list = no_row) {
    // "sm*" becomes the text "sm" with '*' as the key that left the field, which asks for a list;
    // "sm" without it is left with Enter.
    task->last_key = text.ends_with('*') ? '*' : int{key::enter};
    task->reqevent = text.ends_with('*') ? field_event::exit_char : field_event::enter;
    if (text.ends_with('*')) text.pop_back();
    std::strcpy(task->edit_text, text.c_str());
    occ_put_text2(0, 1, 1, text.c_str());
    task->raise(flag::changed);
    // Cleared so that listed() tells of a list this look-up opens, and not of the one before.
    task->pick_list.rows.clear();
    // A list takes its keys from here instead of waiting for a user.
    task->script_buffer = in_list;
    take_shown();
  }
  // The field; "!" behind it when the cursor stays.
  std::string field() const { return text_in(0, 1) + (task->has(flag::jump) ? "!" : ""); }
  // The cells of a row are joined without a space and the rows with one. With columns 0 and 1, a
  // code SMITH and a mark * read "SMITH*"; with 1 and 3, a lot L7 holding 7.00 reads "L77.00".
  std::string listed(std::initializer_list<int> columns = {0}) const {
    std::string text;
    for (const pick_row& row : task->pick_list.rows) {
      if (!text.empty()) text += ' ';
      for (const int n : columns) text += as_plain_text(row.cells[n].c_str());
    }
    return text;
  }
  // What the user had to answer or to close; the boxes aside.
  static std::string told() {
    std::string all;
    // A box carries all the bits of about_record; a message that shares just some of them is still
    // told. Taking the texts uses them up, so a second call tells what came since.
    for (const shown_text& shown : take_shown())
      if ((shown.flags & message::about_record) != message::about_record) all += shown.text;
    return all;
  }

  // Makes a name and its partner record, linked both ways. kind chooses the partner's table, the
  // link and the flag together, and must be 1 to 3: the first entry of each array stands for no
  // kind.
  static mlDMA add_name(const char* code, const char* words, int kind, std::uint16_t more_flags = 0) {
    const mlDMA at = add(name::table, {code, words, words});
    constexpr const char* tables[] = {nullptr, ar::table, ap::table, emp::table};
    constexpr int bits[] = {0, name::flags::customer, name::flags::vendor, name::flags::employee};
    const mlDMA partner = add(tables[kind], {});
    set_links(partner, 1, {at});
    set_links(at, kind, {partner});
    set(at, name::fixed::flags, bits[kind] | more_flags);
    return at;
  }
};

// One row of a table of cases. What is left out means that no list opened, nothing was said and no
// flags were passed.
struct typing {
  const char* text;
  const keys& in_list;
  const char *field, *listed = "", *told = "";
  std::uint32_t flags = 0;
};

// Names -----------------------------------------------------------------------------------------------------

extern "C" const module_table* get_exports();

TEST_F(lookups, a_bound_look_up_keeps_no_record_behind_another_text) {
  register_module(4, get_exports());
  const mlDMA baker = add_name("BAKER", "Ruth Baker", name_kind::customer);
  const auto browse = [&] {
    // F2 on the field, without Enter. This comes after type(), which sets the event and the key
    // itself.
    task->reqevent = field_event::special_key;
    task->last_key = key::f2;
    find_export("get", "getnam")->function();
    return occ_value(0, 1, 1);
  };
  occ_put_value(0, 1, 1, baker);
  type("BAKER");
  // type() marks the field as changed; here the text is the one that belongs to the bound record,
  // so the mark is taken off again.
  task->lower(flag::changed);
  EXPECT_EQ(browse(), baker);
  // The field now reads MILLER, which no name has, while BAKER was bound to it. Keeping that
  // address would attach the wrong record to the text.
  type("MILLER");
  EXPECT_EQ(browse(), 0u);
}

TEST_F(lookups, names_are_found_widened_listed_or_refused) {
  using namespace name_kind;
  add_name("SMITH", "Smith Farms", customer);
  add_name("SMYTHE", "Smythe Feed", vendor);
  add_name("1001", "Green Valley Dairy", customer);
  add_name("SMOG", "Smog Bros", customer, name::flags::customer_dormant);
  set(add_name("SMUG", "Smug Ltd", customer), name::text::status, "Inactive");
  const char* add_it = "?Name not found - add it now?";
  // getar wants a customer, and a star marks the rows of the kind asked for. "smithers" fits
  // nothing and is cut back until SMITH is listed. "s?y" leads to SMYTHE, a vendor, who is
  // refused. "/v" asks for vendors, so the star and the first place go to SMYTHE; "/x" brings in
  // SMOG and SMUG, who are dormant and inactive. Leaving a list without a row keeps the typed text
  // and the cursor.
  const typing cases[] = {{"smith", no_row, "SMITH"},
                          {"green val", no_row, "1001"},
                          {"dairy", no_row, "1001"},
                          {"green valley d", no_row, "1001"},
                          {"green valley motors", no_row, "green valley motors!", "1001*", add_it},
                          {"smithers", first_row, "SMITH", "SMITH*"},
                          {"sm*", first_row, "SMITH", "SMITH* SMYTHE"},
                          {"s?y", first_row, "SMYTHE!", "SMYTHE", "SMYTHE is not a customer"},
                          {"*", second_row, "SMITH", "1001* SMITH* SMYTHE"},
                          {"sm/v*", first_row, "SMYTHE", "SMYTHE* SMITH SMOG"},
                          {"sm/x*", second_row, "SMOG", "SMITH SMOG SMUG SMYTHE"},
                          {"smog", no_row, "SMOG", "", "This customer is dormant."},
                          {"sm", no_row, "sm!", "SMITH* SMYTHE", add_it},
                          {"xyzzy", no_row, "xyzzy!", "", add_it},
                          {"", no_row, "!"}};
  for (const typing& c : cases) {
    type(c.text, c.in_list);
    const mlDMA found = getar();
    EXPECT_EQ(std::tuple(field(), listed({0, 1}), told()), std::tuple(c.field, c.listed, c.told)) << c.text;
    // The address returned is also the one behind the field; both are 0 after a refusal.
    EXPECT_EQ(occ_value(0, 1, 1), found);
    // A '*' arrives as exit_char. The look-up turns it into Enter, so the screen goes on as if the
    // name had been typed in full.
    EXPECT_EQ(task->reqevent, field_event::enter);
  }
  add_name("CLUB1", "4-H Club Elkford", customer);
  const mlDMA club = add_name("CLUB2", "4-H Club Cedar Hollow", customer);
  // Both names begin with 4. Cedar Hollow comes before Elkford, so CLUB2 is the first row,
  // although its code is the higher one and it was added last.
  type("4", first_row);
  EXPECT_EQ(getar(), club);
  EXPECT_EQ(field() + " of " + listed(), "CLUB2 of CLUB2 CLUB1");

  put_setting(db, "CVE ONLY", "Y");
  // With this option and the setting, a list keeps to the kind asked for: SMYTHE, a vendor, is
  // gone from the rows that "s*" finds.
  global.option_flags = option_bit::name_kind_filter;
  type("s*");
  getnam(0, customer);
  EXPECT_EQ(listed(), "SMITH");
  type("");
  // With empty_ok an empty field passes: no jump back, no record and a status of 0. Without it the
  // empty case above ends in "!".
  EXPECT_EQ(getnam(look_up::empty_ok, customer), 0u);
  EXPECT_EQ(std::pair(field(), global.lookup_status()), std::pair(std::string(), 0ul));
  type("xyzzy");
  // Leaving with F9 instead of Enter: the unknown text must not bring up the question whether to
  // add the name. Set after type(), which would overwrite both.
  task->reqevent = field_event::special_key;
  task->last_key = key::f9;
  getnam(0, any);
  EXPECT_EQ(told(), "");
}

TEST_F(lookups, the_box_of_a_name_tells_the_account_and_may_wait) {
  // The address, the phone and the notes belong to the name; the balance, the status, the limit
  // and the discount to the customer record linked to it.
  const mlDMA smith = add_name("SMITH", "Smith Farms", name_kind::customer), customer = link(smith, 1);
  for (const auto& [field, text] : {std::pair{name::text::address, "1 Elm St"},
                                    {name::text::city, "Ames"},
                                    {name::text::state, "IA"},
                                    {name::text::postal_code, "500101234"},
                                    {name::text::phones, "5155550100"},
                                    {name::text::notes, "Gate code 12"}})
    set(smith, field, text);
  set(customer, ar::fixed::balance, -123456);
  set(customer, ar::fixed::status, ar::status::inactive);
  set(customer, ar::text::credit_limit, "500000");
  set(customer, ar::text::discount, "25000");
  type("smith");
  getar();
  // Amounts are stored in cents and the discount with four decimals: -123456 shows as $1,234.56-,
  // 500000 as $5,000.00 and 25000 as 2.5000%. An empty price code still has its line.
  EXPECT_EQ(shown_texts(),
            "Smith Farms\n1 Elm St\nAmes, IA 50010-1234\n[line]\nPhone: (515) 555-0100\n[line]\nGate code 12\n"
            "Price code: \nCurrent balance is $1,234.56-\nCredit limit is $5,000.00\n"
            "Blanket discount is 2.5000%\n*** Customer is Inactive ***");
  // With this setting the box asks to be confirmed. Esc and N bring it up again and Y ends it, so
  // three answers make three boxes.
  put_setting(db, "CUSTBOX_WAIT", "y");
  type("smith");
  for (const char* answer : {"\x1B", "N", "Y"}) answer_next(answer);
  getar();
  EXPECT_EQ(take_shown().size(), 3u);
  // The answers to the box must not remain as the event that left the field.
  EXPECT_EQ(task->reqevent, field_event::enter);

  const mlDMA bob = add_name("BOB", "Bob", name_kind::employee);
  set(link(bob, name::value::employee), emp::text::security_number, "123456789");
  type("bob");
  showname_emp();
  // Of the security number the box tells no more than the last four digits.
  EXPECT_EQ(shown_texts(), "Bob    SS No.: xxx-xx-6789");
  set(bob, name::text::notes, "Mornings only");
  put_setting(db, "EMPBOX_WAIT", "Y");
  type("bob");
  for (const char* answer : {"N", "Y"}) answer_next(answer);
  getemp();
  // N brings the box back once and Y ends it.
  EXPECT_EQ(take_shown().size(), 2u);
}

TEST_F(lookups, lists_keep_to_the_fourth_kind_and_to_the_users_own_employees) {
  const mlDMA bob = add_name("BOB", "Bob", name_kind::employee),
              bea = add_name("BEA", "Bea", name_kind::employee);
  // In the text set next, \xFF parts two entries. The literal is broken off behind it, because the
  // C of CLERK is a hex digit and would be read as part of the escape.
  for (const mlDMA employee : {bob, bea}) set(employee, name::text::other_by_link, "Y");
  set(bob, name::text::search_names,
      "Bob\xFF"
      "CLERK");
  set_links(bea, name::value::other, {bob});
  set(bea, name::fixed::flags, name::flags::employee | name::flags::other);
  // "/s" asks for the fourth kind. BEA has its flag and link, so she gets the star and the first
  // place; BOB follows without one.
  type("b/s*", first_row);
  getnam(0, name_kind::any);
  EXPECT_EQ(field() + " " + listed({0, 1}), "BEA BEA* BOB");
  ASSERT_TRUE(put_user({.name = "CLERK"}, "pw") && sign_on("CLERK", "pw"));
  // BOB has CLERK, the user who is signed on, as his second search name. BEA has not, and drops
  // out of the list.
  global.option_flags = option_bit::own_employees_only;
  type("*", first_row);
  getemp();
  EXPECT_EQ(listed(), "BOB");
}

TEST_F(lookups, selection_fields_keep_what_names_no_record) {
  add_name("SMITH", "Smith", name_kind::customer);
  add(job::table, {"J1", "Barn"});
  // Such a field may hold the beginning of a range or a word like (ALL), so "smi" is put in
  // capitals but neither completed to SMITH nor refused. J1 does exist and is written as a job,
  // with its plus.
  const std::tuple<void (*)(), const char*, const char*> cases[] = {
      {showname, "(ALL)", "(ALL)"}, {showname, "smi", "SMI"}, {showname, "q", "Q"},
      {showgl, "9999", "9999"},     {showjob, "j1", "+J1"},   {showinv, "NONE", "NONE"}};
  for (const auto& [function, typed, kept] : cases) {
    type(typed);
    function();
    // The messages are added to the text, so a complaint would fail the case as well.
    EXPECT_EQ(text_in(0, 1) + told(), kept);
  }
}

// Accounts --------------------------------------------------------------------------------------------------

struct accounts : lookups {
  // One account, three centers and a job, from which the tests build texts such as 1000.10.20+J1.
  mlDMA cash, north, south, east, barn;

  void SetUp() override {
    lookups::SetUp();
    cash = add_account("1000", 0, "Cash");
    north = add_account(".10", gl::flags::centre, "North");
    south = add_account(".20", gl::flags::centre, "South");
    east = add_account(".30", gl::flags::centre, "East");
    barn = add(job::table, {"J1", "Barn"});
  }
};

TEST_F(accounts, are_looked_up_part_by_part_and_held_to_the_rules) {
  set(add_account("1001", 0, "Bank"), gl::fixed::balance, -500);
  add_account("1002", gl::flags::dormant, "Old bank");
  add_account("2000", gl::flags::not_postable, "Debts");
  add_account("3000", gl::flags::centre_required, "Sales");
  set_links(add_account("4000", 0, "Rent"), gl::value::centres, {north});
  // J2 brings the center .30. J3 brings .20 and .10 and also has J2 as its master.
  const mlDMA farm = add(job::table, {"J2", "Farm"}), fence = add(job::table, {"J3", "Fence"});
  set_links(farm, job::value::accounts, {east});
  set_links(fence, job::value::accounts, {south, north});
  set_links(fence, job::value::master, {farm});
  set(add(job::table, {"J4", "Done"}), job::fixed::flags, job::flags::closed);
  set(add(job::table, {"K1", "Class"}), job::fixed::flags, job::flags::class_job);
  // "1000.10+j3" keeps the typed .10, then takes .30 from the master J2 and .20 from J3 itself;
  // J3's own .10 is there already and is not repeated. "+j,farm" lists J3 as well, whose master is
  // Farm. J4 is closed: it is listed, but typing it is refused. 4000 is tied to .10, so 4000.20
  // fails while 4000.20.10 passes.
  const typing cases[] = {
      {"1000.10.20+j1", no_row, "1000.10.20+J1"},
      {"cash.north+barn", no_row, "1000.10+J1"},
      {"1000.10+j3", no_row, "1000.10.30.20+J3"},
      {"1000+j3", no_row, "1000+J3", "", "", account_look_up::no_job_centres},
      {"100*", second_row, "1001", "1000 1001"},
      {"1000.*", second_row, "1000.20", ".10 .20 .30"},
      {"1000+*", first_row, "1000+J1", "J1 J2 J3 J4"},
      {"1000+*", first_row, "1000+K1", "K1", "", account_look_up::class_jobs},
      {"1000+j,farm*", no_row, "1000!", "J2 J3"},
      {"1000+j4", no_row, "1000", "", "Job J4 is closed. Select a different job"},
      {"1000+x", no_row, "1000!", "", "Job X not found"},
      {"2000", no_row, "2000!", "", "This account is non-postable"},
      {"2000", no_row, "2000", "", "", look_up::no_rules},
      {"3000", no_row, "3000!", "", "Profit/cost center required"},
      {"4000.20", no_row, "4000.20!", "", "Profit center may not be used with this account"},
      {"4000.20.10", no_row, "4000.20.10"},
      {".10", no_row, ".10!", "", "Profit center may not be used alone"},
      {".10", no_row, ".10", "", "", account_look_up::centre_alone},
      {"9", no_row, "!", "", "?Account not found - add it now?"}};
  for (const typing& c : cases) {
    type(c.text, c.in_list);
    composite_account found, named;
    getgl(c.flags, &found);
    EXPECT_EQ(std::tuple(field(), listed(), told()), std::tuple(c.field, c.listed, c.told)) << c.text;
    // Reads the text that was left in the field once more. It has to lead to the same account,
    // centers and job that getgl returned, also when both are empty.
    defaccount(text_in(0, 1).c_str(), &named);
    EXPECT_EQ(found, named) << c.text;
  }
  // Holds to the end of the test, so the list has the dormant account too, marked as such. The
  // balance of -500 is in cents and stands in angle brackets as 5.00.
  const flag_scope all(task, flag::dormant_ok);
  type("10*");
  getgl(0, nullptr);
  EXPECT_EQ(listed({1, 2}), "Cash0.00 Bank<5.00> [DORMANT] Old bank0.00");
  // With the amounts hidden the column itself is gone, not just its contents: number and name
  // remain.
  const flag_scope guarded(task, flag::hide_amounts);
  type("10*");
  getgl(0, nullptr);
  EXPECT_EQ(task->pick_list.column_count, 2);
}

TEST_F(accounts, typed_without_a_center_are_held_to_the_documents) {
  add_account("3000", gl::flags::centre_required, "Sales");
  set_links(add_account("4000", 0, "Rent"), gl::value::centres, {north});
  const auto typed = [this](const char* text) {
    type(text);
    getgl(0, nullptr);
    return field() + told();
  };
  {
    // Holds until the end of this block. South stands in for a center that was not typed: that
    // satisfies 3000, which needs one, but offends 4000, which allows north alone. A center that
    // is typed goes before it.
    const get::usual_centres usual({.centres = {south}});
    EXPECT_EQ(typed("3000"), "3000");
    EXPECT_EQ(typed("4000"), "4000!Profit center may not be used with this account");
    EXPECT_EQ(typed("4000.10"), "4000.10");
  }
  // Without the document's centers the same two texts come out the other way round.
  EXPECT_EQ(typed("3000"), "3000!Profit/cost center required");
  EXPECT_EQ(typed("4000"), "4000");
}

TEST_F(accounts, texts_mend_what_cannot_be_right) {
  // A center in the account's place moves to the front of the centers. An account in the job's
  // place is dropped, and so is a center behind a gap. A job among the centers clears them and is
  // complained of. An account used as a center is left in the record, with a message.
  const struct {
    composite_account stored, mended;
    const char* text;
  } cases[] = {{{cash, {north, south}, barn}, {cash, {north, south}, barn}, "1000.10.20+J1"},
               {{cash, {0, south}, cash}, {cash}, "1000"},
               {{east, {north}}, {0, {east, north}}, ".30.10"},
               {{cash, {cash}}, {cash, {cash}}, "10001000GL can't be used as a profit center."},
               {{cash, {barn, north}},
                {cash},
                "1000A GL account in this record references an invalid profit center."}};
  char text[40];
  // A copy, because dspaccount mends the very account it is given.
  for (auto c : cases) {
    dspaccount(&c.stored, text, sizeof text);
    EXPECT_EQ(text + told(), c.text);
    EXPECT_EQ(c.stored, c.mended) << c.text;
  }
  composite_account read, whole = cases[0].stored;
  // XX is no center and is passed over. The .10 behind it moves up to the first place, so no gap
  // is left.
  EXPECT_EQ(defaccount("1000.XX.10", &read), cash);
  EXPECT_EQ(read, (composite_account{cash, {north}}));
  PutSubrelGL(account_parts::all, 0, 2, 2, &whole);
  EXPECT_EQ(occ_value(0, 2, 12), barn);
  EXPECT_STREQ(GetSubrelGL(account_parts::no_job, 0, 2, 2, &read, text), "1000.10.20");
  // pair stores the account and its first center, so reading all parts back gives no more than
  // 1000.10.
  PutRelGL(account_parts::pair, 0, 3, 2, &whole);
  EXPECT_STREQ(GetRelGL(account_parts::all, 0, 3, 2, &read, text), "1000.10");
  // The second place is empty, so the center in the third does not count; the job, which has a
  // place of its own, does.
  occ_put_value(0, tj::value::centre_3, 2, south);  // behind a gap
  occ_put_value(0, tj::value::job, 2, barn);
  EXPECT_STREQ(trnaccount(0, 2, &read, text, sizeof text), "1000.10+J1");
}

// Items -----------------------------------------------------------------------------------------------------

// Items that share a word stand in no particular order.
std::string in_order(const std::string& rows) { return rows == "RAKE HOSE50" ? "HOSE50 RAKE" : rows; }
// Goes to RAKE by its first letter, since either of the two rows may be on top.
const keys row_with_r{'r', key::enter};

// The stock that the tests count on: one SAW under serial number 123, and SEED with 7 in lot L7
// and 20 in L8, which makes 27. HOSE50 and RAKE have none, and HOE is dormant.
struct items : lookups {
  mlDMA hose, saw, seed, serial, lot, other_lot;

  void SetUp() override {
    lookups::SetUp();
    hose = add_item("HOSE50", 0, "Garden hose");
    add_item("RAKE", 0, "Garden rake");
    add_item("HOE", inventory::flags::dormant, "Old hoe");
    saw = add_item("SAW", inventory::flags::mark_required, "Chain saw");
    seed = add_item("SEED", 0, "Blue grass");
    set(hose, inventory::text::part_numbers, "0123456");
    serial = add_mark("123", mark::serial, saw);
    lot = add_mark("L7", mark::lot, seed);
    other_lot = add_mark("L8", mark::lot, seed);
    move_stock(saw, one, one, 0, {serial});
    // L7 is filled in two goes, 3 and 4, with L8 between them, so its 7 has to be added up from
    // separate movements.
    for (const auto& [of, quantity] : {std::pair{lot, 3}, {other_lot, 20}, {lot, 4}})
      move_stock(seed, quantity * one, one, 0, {.lot = of});
  }
  // Puts the marks it finds into found. Without a quantity the stock is not held against what a
  // line needs.
  mlDMA look_up(std::uint32_t flags = 0, amount* quantity = nullptr) {
    return getinv(flags, nullptr, &found.serial, &found.lot, &found.location, quantity);
  }
  get::marks found;
};

TEST_F(items, selection_fields_tell_of_an_item_and_keep_what_was_typed) {
  type("hose50");
  showinv();
  EXPECT_NE(shown_texts().find("Garden hose"), std::string::npos);
  // showinv tells about the item but leaves the small letters as typed, where getinv writes
  // HOSE50.
  EXPECT_EQ(field(), "hose50");
}

TEST_F(items, are_found_with_their_marks) {
  // A location that belongs to no item, so it is offered with SEED's own lots.
  add_mark("YARD", mark::location, 0);
  for (const char* number : {"HX2027-00000000000011A", "HX2027-00000000000012B"})
    add_mark(number, mark::serial, saw);
  // "hosepipe" is cut back until HOSE50 fits. Behind "/" the dormant HOE is listed as well. ".123"
  // finds its item through the serial number. A lot typed twice is kept once. SAW demands a mark
  // and is refused alone unless no_rules is given. 123 belongs to SAW, so with RAKE it is refused.
  const typing cases[] = {
      {"hose50", no_row, "HOSE50"},
      {"hos", no_row, "HOSE50"},
      {"0123456", no_row, "HOSE50"},
      {"hosepipe", first_row, "HOSE50", "HOSE50"},
      {"garden", row_with_r, "RAKE", "HOSE50 RAKE"},
      {"see", first_row, "SEED", "SEED Lot: L7 Lot: L8"},  // it lies in two lots
      {"se*", second_row, "SEED.L7", "SEED Lot: L7 Lot: L8"},
      {"*", first_row, "HOSE50", "HOSE50 RAKE SAW SEED", "", item_look_up::no_mark_rows},
      {"h/*", first_row, "HOE", "HOE HOSE50"},
      {"h*", first_row, "HOSE50", "HOSE50"},
      {".123", no_row, "SAW.123"},
      {"123", no_row, "SAW.123", "", "", item_look_up::mark_only},
      {"saw.hx2027-00000000000011a", no_row, "SAW.HX2027-00000000000011A"},  // alike for 20 characters
      {"saw.hx2027-00000000000012b", no_row, "SAW.HX2027-00000000000012B"},
      {"seed.*", second_row, "SEED.L8", "L7 L8 YARD"},
      {"seed.*", no_row, "SEED!", "L7 L8 YARD"},  // asks nothing
      {"seed.yard.l7.l7", no_row, "SEED.YARD.L7"},
      {"saw", no_row, "SAW!", "",
       "Auxiliary record required.\nType its serial or lot number behind a point, such as SAW.1001"},
      {"saw", no_row, "SAW", "", "", look_up::no_rules},
      {".yard", no_row, ".YARD!", "", "Auxiliary record may not be used alone"},
      {"rake.123", no_row, "RAKE!", "",
       "Serial number inventory doesn't match line inventory.?Aux item not found - add it now?"},
      {"xyzzy", no_row, "!", "", "?Item not found - add it now?"}};
  for (const typing& c : cases) {
    type(c.text, c.in_list);
    const mlDMA item = look_up(c.flags);
    EXPECT_EQ(std::tuple(field(), in_order(listed()), told()), std::tuple(c.field, c.listed, c.told))
        << c.text;
    char text[40];
    // Writes the text anew from the addresses found, which shows that they are the ones the field
    // names. It puts the lot before the location, whereas the field keeps the order typed, hence
    // the one exception below.
    dspinventory(item, found.serial, found.lot, found.location, text);
    EXPECT_EQ(text, text_in(0, 1) == "SEED.YARD.L7" ? "SEED.L7.YARD" : text_in(0, 1));
  }
  // For this user the lot is left out without a message, and the item alone remains.
  ASSERT_TRUE(put_user({.name = "BOB", .areas = {area::inventory}}, "pw") && sign_on("BOB", "pw"));
  type("seed.l7");
  look_up();
  EXPECT_EQ(field() + told(), "SEED");
}

TEST_F(items, with_the_same_bar_code_are_offered_unless_they_are_dormant) {
  const mlDMA rake = add_item("RAKE14", 0, "Wide rake");
  for (const mlDMA item : {rake, hose}) set(item, inventory::text::part_numbers, "4200");
  // Two items share the code, so the look-up can't choose by itself and offers both.
  type("4200", second_row);
  look_up(item_look_up::no_mark_rows);
  EXPECT_EQ(listed(), "HOSE50 RAKE14");
  EXPECT_EQ(field(), "RAKE14");
  for (const mlDMA item : {rake, hose}) set(item, inventory::fixed::flags, inventory::flags::unlisted_1);
  // Neither item has stock and both are flagged as unlisted, so an ordinary list on this screen
  // would leave them out. Under a shared bar code they are offered nonetheless.
  put_setting(db, "DIR ZERO ON HAND", "N");
  std::strcpy(task->screen_name, "NV");
  type("4200", second_row);
  look_up(item_look_up::no_mark_rows | item_look_up::no_unlisted_1);
  EXPECT_EQ(listed() + ": " + field(), "HOSE50 RAKE14: RAKE14");
  *task->screen_name = 0;
  set(rake, inventory::fixed::flags, 0);
  set(hose, inventory::fixed::flags, inventory::flags::dormant);
  // HOSE50 is dormant now, which leaves one item to choose, so no list opens.
  type("4200");
  look_up();
  EXPECT_EQ(listed() + field(), "RAKE14");
  set(rake, inventory::fixed::flags, inventory::flags::dormant);
  set(rake, inventory::text::part_numbers, "4201");
  // RAKE14 has another code by now. A dormant item is still found when it is the only one with the
  // code.
  type("4200");
  look_up();
  EXPECT_EQ(listed() + field(), "HOSE50");
  // A bar code has to be typed in full: the beginning of 4200 finds nothing.
  type("420");
  look_up();
  EXPECT_EQ(listed() + field(), "!");
}

TEST_F(items, whose_number_is_the_bar_code_of_another_are_offered_with_that) {
  add_item("42000017", 0, "Wide rake");
  set(hose, inventory::text::part_numbers, "42000017");
  type("42000017", second_row);
  // The text is the number of one item and the bar code of another. The number does not win by
  // itself: both are offered, and the second row is HOSE50.
  look_up(item_look_up::no_mark_rows);
  EXPECT_EQ(listed() + ": " + field(), "42000017 HOSE50: HOSE50");
}

TEST_F(items, lists_follow_the_settings_on_screens_that_sell) {
  set(seed, inventory::text::category, "BOX");
  set(saw, inventory::text::category, "TOOLS");
  // On NV, items without stock disappear; on BQ the same setting changes nothing. The category key
  // keeps "s*" to SAW on KO, for SEED is in BOX, but not on JN. With DIR FLOWER, items in BOX are
  // hidden until "/b" asks for them.
  const struct {
    const char *screen, *keyword, *value, *typed, *listed;
  } cases[] = {{"NV", "DIR ZERO ON HAND", "N", "*", "SAW SEED"},
               {"BQ", "DIR ZERO ON HAND", "N", "*", "HOSE50 RAKE SAW SEED"},
               {"KO", "INVENTORY CATEGORY KEY", "tools,feed", "s*", "SAW"},
               {"JN", "INVENTORY CATEGORY KEY", "tools,feed", "s*", "SAW SEED"},
               {"NV", "DIR FLOWER", "Y", "s*", "SAW"},
               {"NV", "DIR FLOWER", "Y", "s/b*", "SEED"}};
  for (const auto& c : cases) {
    std::strcpy(task->screen_name, c.screen);
    put_setting(db, c.keyword, c.value);
    type(c.typed);
    look_up(item_look_up::no_mark_rows);
    EXPECT_EQ(listed(), c.listed) << c.screen << c.keyword;
    // Emptied again, or the setting would still hold in the next case.
    put_setting(db, c.keyword, "");
  }
  set(hose, inventory::fixed::flags, inventory::flags::no_stock);  // a service is never sold out
  std::strcpy(task->screen_name, "NV");
  put_setting(db, "DIR ZERO ON HAND", "N");
  type("*");
  look_up(item_look_up::no_mark_rows);
  EXPECT_EQ(listed(), "HOSE50 SAW SEED");
}

TEST_F(items, a_line_takes_no_more_than_the_chosen_stock_holds) {
  // Just what L7 holds, so neither a list nor a message comes up.
  amount quantity = 7 * one;
  type("seed.l7");
  look_up(0, &quantity);
  EXPECT_EQ(listed() + told(), "");
  type("seed", first_row);
  // The line wants 10 and the chosen lot has 7: the user is told, and the quantity is cut to 7.
  look_up(0, &(quantity = 10 * one));
  EXPECT_EQ(std::tuple(field(), listed({1, 3}), told()),
            std::tuple("SEED.L7", "L77.00 L820.00", "Insufficient quantity"));
  EXPECT_EQ(std::pair(quantity, found.lot), std::pair(7 * one, lot));
  // HOSE50 has no stock and no marks. Nothing was chosen from a lot, so nothing is held against
  // the quantity.
  type("hose50");
  look_up(0, &quantity);
  EXPECT_EQ(listed() + told(), "");
}

TEST_F(items, stock_that_other_lines_take_is_not_offered) {
  // bare_screen puts another record in its place, so the fixture's own is kept here and put back
  // for TearDown to release.
  record_buffer* const own = task->work_record;
  {
    const bare_screen invoice({"IN", "", "", "", "QS"});
    std::strcpy(task->screen_name, "NV");
    occ_put_value(0, 1, 2, seed);
    occ_put_value(0, 3, 2, lot);
    occ_put_text(0, 5, 2, "2");
    amount quantity = 10 * one;
    type("seed", first_row);
    look_up(0, &quantity);
    EXPECT_EQ(listed({1, 3}), "L75.00 L820.00");
    EXPECT_EQ(quantity, 5 * one);
  }
  // Done after the block, when the invoice's record is out of use.
  task->work_record = own;
}

TEST_F(items, of_labour_are_found_alone) {
  set(add_item("HOURS", inventory::flags::no_stock | inventory::flags::labour), inventory::text::category,
      "Labor");
  // With labour_only other items do not exist for the look-up: HOSE50 is not merely missing from
  // the list but refused when typed in full.
  const typing cases[] = {
      {"hours", no_row, "HOURS"}, {"h*", first_row, "HOURS", "HOURS"}, {"hose50", no_row, "!"}};
  for (const typing& c : cases) {
    type(c.text, c.in_list);
    look_up(item_look_up::labour_only);
    EXPECT_EQ(std::tuple(field(), listed()), std::tuple(c.field, c.listed)) << c.text;
  }
}

TEST_F(items, serial_numbers_that_are_sharpened_belong_to_their_customers) {
  // Two serial numbers that read the same, on the same item, told apart by their customers alone.
  const mlDMA ours = add_mark("200", mark::serial, saw), theirs = add_mark("200", mark::serial, saw),
              smith = add_partner("SMITH");
  set_links(ours, inventoryaux::value::customer, {add_partner("JONES")});
  set_links(theirs, inventoryaux::value::customer, {smith});
  record_buffer* const own = task->work_record;
  global.sharpening = true;
  {
    const bare_screen order({"IN", "", "", "", "NM"});
    std::strcpy(task->screen_name, "KO");
    // The order is SMITH's, so 200 has to mean his and not the one of JONES, which was added
    // first.
    occ_put_value(0, 5, 1, smith);
    // Two taken out and none put in: the box counts them as two sharpenings, and the list shows
    // -2.00.
    move_stock(saw, -2 * one, 0, 0, {theirs});
    type("saw.200");
    look_up();
    EXPECT_EQ(found.serial, theirs);
    EXPECT_TRUE(shown_texts().ends_with("200 - SAW\nTimes Sharpened = 2"));
    type("saw.*");
    look_up();
    // The 200 of JONES is missing from the list, while 123, which has no customer, is offered.
    EXPECT_EQ(listed({0, 4}), "1231.00 200-2.00");
  }
  // SetUp clears the options but not this one, so it would still hold in the next test.
  global.sharpening = false;
  task->work_record = own;
}

TEST_F(items, the_box_tells_stock_orders_prices_and_the_last_purchase) {
  // The order's second line has SEED from lot L7 with 2.5 open, and the 9 on its first line is
  // HOSE50's. So 2.5 is committed, and 27 less 2.5 leaves 24.5 available.
  const mlDMA order = add(ko::table, {"1"}), journal = add(tj::table, {}), purchase = add(vb::table, {});
  set_links(order, ko::value::item, {hose, seed});
  set_links(order, ko::value::lot, {0, lot});
  set(order, ko::text::open,
      "9\xFF"
      "2.5");
  set_links(seed, inventory::value::orders, {order});
  set(seed, inventory::text::price,
      "125000\xFF"
      "110755");
  set(seed, inventory::text::break_quantity,
      "\xFF"
      "1050");
  set(seed, inventory::text::price_code,
      "A\xFF"
      "A");
  set_links(journal, tj::value::name, {add_partner("MILL")});
  set(journal, tj::fixed::date, date_text_to_day("03152026"));
  set(purchase, vb::text::number, "77");
  set_links(purchase, vb::value::journal, {journal});
  set_links(purchase, vb::value::item, {seed});
  set(purchase, vb::fixed::due_date, date_text_to_day("03202026"));
  // Four purchases of SEED compete for the last one. This one is due later than 77 but was posted
  // earlier, on February 1 against March 15, and the day of posting decides.
  const mlDMA earlier = add(vb::table, {"76"}), then = add(tj::table, {});  // is due later
  set(then, tj::fixed::date, date_text_to_day("02012026"));
  set_links(earlier, vb::value::journal, {then});
  set_links(earlier, vb::value::item, {seed});
  set(earlier, vb::fixed::due_date, date_text_to_day("05012026"));
  // Due later than 77, but voided, so it does not count.
  const mlDMA taken_back = add(vb::table, {"78"});
  set_links(taken_back, vb::value::item, {seed});
  set(taken_back, vb::fixed::due_date, date_text_to_day("04152026"));
  set(taken_back, vb::fixed::flags, vb::flags::voided);
  // Posted last of all, but with -2 received: goods that went back are no purchase, and 77
  // remains.
  const mlDMA returned = add(vb::table, {"79"}), credit = add(tj::table, {});
  set(credit, tj::fixed::date, date_text_to_day("04012026"));
  set_links(returned, vb::value::journal, {credit});
  set_links(returned, vb::value::item, {seed});
  set(returned, vb::text::received, "-2");
  set(returned, vb::fixed::due_date, date_text_to_day("04162026"));
  // The box places its columns with marks and not with blanks, so as_plain_text alone would run
  // them together. A blank is put before each of the three marks first.
  const auto box = [](mlDMA item) {
    std::string text = item_box_text(item, {}, true);
    for (const char* place : {"{{r", "{{d", "{{x60"})
      for (std::size_t at = 0; (at = text.find(place, at)) != std::string::npos; at += 2)
        text.insert(at, " ");
    return as_plain_text(text.c_str());
  };
  EXPECT_EQ(box(seed),
            "SEED - Blue grass\nLot Quantity\nL7 7\n[Committed] <2.5>\nL8 20\nOn Hand: 27\nAvailable: 24.5\n"
            "[line]\nCode Break Price\nA  12.50\nA 10.5 11.0755\nLast Purch: 03/15/2026 VB:77 - MILL");
  // Taking 2 from an empty stock leaves -2, shown as <2>.
  move_stock(hose, -2 * one);
  EXPECT_EQ(box(hose), "HOSE50 - Garden hose\nOn Hand: <2>\nAvailable: <2>");
  // 1.5 dozen are on order and a dozen is 12, so 18 come in; with -2 on hand, 16 are available.
  const mlDMA dozens = add(bq::table, {"3"});
  set_links(dozens, bq::value::item, {hose});
  set(dozens, bq::text::open, "1.5");
  set_links(hose, inventory::value::purchase_orders, {dozens});
  set(hose, inventory::fixed::unit_ratio, 12 * one);
  EXPECT_EQ(box(hose), "HOSE50 - Garden hose\nOn Hand: <2>\nAvailable: 16");
  std::string notes;
  while (notes.size() < 600) notes += "Keep it dry. ";
  set(hose, inventory::text::notes, notes.c_str());
  EXPECT_TRUE(box(hose).ends_with("..."));  // there is more than the box has room for
  type("seed*");
  look_up(item_look_up::no_mark_rows);
  // The list has the same figures as the box: 27 on hand, and 24.5 after the order.
  EXPECT_EQ(listed({3, 4}), "27.0024.50");
}

// What the item itself notes is from the last sale of any of them.
TEST_F(items, that_stand_for_their_category_have_what_there_is_of_it) {
  // An item whose number is the name of a category. Its row adds up what the items of that
  // category have: 5 of HOSE50 and 1 SAW make 6.
  const mlDMA tools = add_item("TOOLS", inventory::flags::no_stock);
  for (const mlDMA item : {tools, hose, saw}) set(item, inventory::text::category, "TOOLS");
  set(tools, inventory::text::stock, "990000");
  move_stock(hose, 5 * one);
  type("tools*");
  look_up(item_look_up::no_mark_rows);
  EXPECT_EQ(listed({0, 3}), "TOOLS6.00 HOSE505.00 SAW1.00");
}

TEST_F(items, the_box_tells_what_is_left_on_a_gift_certificate) {
  const mlDMA gift = add_item("GIFT", inventory::flags::no_stock),
              certificate = add_mark("G1", mark::lot | mark::by_amount, gift);
  set(gift, inventory::fixed::kind, inventory::kind::moved_by_amount);
  // One certificate is sold for 495000, an amount with four decimals, so 49.5 is left on it. For
  // such a lot the box tells this amount and not a number of pieces.
  move_stock(gift, -one, 0, 0, {.lot = certificate}, 0, 495'000);
  const std::string box = item_box_text(gift, {.lot = certificate}, false);
  EXPECT_TRUE(as_plain_text(box.c_str()).ends_with("\nOn Hand:49.5")) << as_plain_text(box.c_str());
}

TEST_F(items, the_box_shows_a_number_as_it_was_typed) {
  set(hose, inventory::text::number, "HOSE\\1;2");
  type("hose\\1;2");
  look_up();
  EXPECT_TRUE(shown_texts().starts_with("HOSE\\1;2 - Garden hose\n"));
}

// Callers outside -------------------------------------------------------------------------------------------

TEST_F(items, are_searched_by_words) {
  // Each further word narrows the rows, and one that fits none, such as "nothing", is passed over.
  // With "!" before the last word the rows are those it would find alone: "garden,hose,!rake"
  // gives RAKE. An empty request finds nothing.
  const std::pair<const char*, const char*> cases[] = {{"garden", "HOSE50 RAKE"},
                                                       {"garden,rake,nothing", "RAKE"},
                                                       {"garden,hose,!rake", "RAKE"},
                                                       {"$,rake,!blue", "SEED Lot: L7 Lot: L8"},
                                                       {"", ""}};
  for (const auto& [request, rows] : cases) {
    make_dir_record(request, 1);
    EXPECT_EQ(in_order(listed()), rows) << request;
    // The event has to be set already, as a wait of 0 shows, also for the empty request; whoever
    // waits for the rows would otherwise hang.
    EXPECT_TRUE(wait_event(task->directory_event, 0));
  }
}

TEST_F(items, are_told_to_a_connected_program_and_taken_from_it) {
  const std::string path = file + ".socket";
  global.shared_heap = create_heap();
  ASSERT_TRUE(open_conduit(path.c_str(), answer_directory_request));
  const int partner = connect_to(path.c_str());
  // A message is a head of two 32-bit numbers, its kind and its length, followed by that many
  // bytes.
  const auto send = [&](std::uint32_t kind, const std::string& bytes) {
    const std::uint32_t head[] = {kind, static_cast<std::uint32_t>(bytes.size())};
    EXPECT_TRUE(socket_write(partner, head, sizeof head) &&
                socket_write(partner, bytes.data(), bytes.size()));
  };
  const auto receive = [&] {
    // Starts as zeros, so a read that fails gives an empty text and not a length made of chance
    // bytes.
    std::uint32_t head[2] = {};
    socket_read(partner, head, sizeof head);
    std::string bytes(head[1], '\0');
    socket_read(partner, bytes.data(), bytes.size());
    return bytes;
  };
  send(conduit_kind::directory_request, "garden");
  const std::string rows = receive();
  // The second reply lacks its last byte. It must show nothing at all, not the rows that did
  // arrive whole.
  for (const auto& [reply, shown] : {std::pair{rows, "HOSE50 RAKE"}, {rows.substr(0, rows.size() - 1), ""}}) {
    // Plays the other program: world_inventory_dir waits for an answer on the main thread, so it
    // has to come from a second one. The jthread is joined at the end of each pass, before the
    // next reply.
    const std::jthread other([&, reply = reply] {
      EXPECT_STREQ(receive().c_str(), "TOOLS");
      send(conduit_kind::directory_reply, reply);
    });
    type("", first_row);
    // The blank in front is dropped on the way, for the other side receives "TOOLS".
    occ_put_text(0, 2, 1, " TOOLS");
    // Raised after type(), just before the call that is to wait for the reply.
    task->raise(flag::directory_reply);
    world_inventory_dir();
    EXPECT_EQ(in_order(listed({1})), shown);
  }
  close_conduit();
  close_socket(partner);
  // Closing also removes the socket's file, so the path can be used again.
  EXPECT_FALSE(std::filesystem::exists(path));
}

// Drill-down ------------------------------------------------------------------------------------------------

TEST_F(lookups, drill_down_chooses_the_screen_by_the_record) {
  // Not a kind of superhelp: a case with 0 goes to shelp_any instead.
  constexpr int any = 0;  // shelp_any
  const auto flagged = [](const char* table, fixed_place place, int bits) {
    const mlDMA at = add(table, {"7"});
    set(at, place, bits);
    return at;
  };
  const auto bill_of = [](mlDMA vendor) {
    const mlDMA bill = add(vb::table, {"A-1"}), journal = add(tj::table, {});
    set_links(journal, tj::value::name, {vendor});
    set_links(bill, vb::value::journal, {journal});
    return bill;
  };
  const mlDMA mill = add_name("MILL", "Mill", name_kind::vendor), receipt = add(cr::table, {"R1"}),
              paycheck = add("py", {"500"}), barn = add(job::table, {"J1"}), cash = add_account("1000"),
              memo = flagged(nv::table, nv::fixed::flags, nv::flags::credit_memo),
              contract = add(bq::table, {"8"}),
              quote = flagged(ko::table, ko::fixed::flags, ko::flags::quoted),
              change = flagged(jn::table, jn::fixed::flags, jn::flags::inventory_change);
  // Three vendors have a bill A-1. MILL's is added between the other two, so taking the first or
  // the last one found would be noticed.
  bill_of(add_partner("A"));
  set(contract, seed_purchase_order::text::status, "5");
  const mlDMA mills_bill = bill_of(mill);
  bill_of(add_partner("B"));
  // MILL is a vendor, so asked for as a customer he opens Name and not AR. "job" turns an account
  // with a job to the job's screen. What stands behind the comma in "8, Mill" is ignored. A bound
  // record chooses by its own table and flags: a receipt opens CR whether asked for as an invoice
  // or a disbursement. With "name" as the table, the text MILL goes before the bound account.
  const struct {
    int kind;
    const char *text, *argument;
    mlDMA value;
    const char* screen;
    mlDMA record;
  } cases[] = {{drill::vendor, "mill", "", 0, "AP", mill},
               {drill::customer, "mill", "", 0, "Name", mill},
               {drill::customer, "nobody", "", 0, "AR", 0},
               {drill::account, "1000.10+J1", "", 0, "GL", cash},
               {drill::account, "1000+J1", "job", 0, "Job", barn},
               {drill::invoice, "", "", receipt, "CR", receipt},
               {drill::invoice, "", "", memo, "ARMEMO", memo},
               {drill::purchase, "", "", memo, "ARMEMO", memo},
               {drill::order, "", "", quote, "Quote", quote},
               {drill::purchase_order, "", "", contract, "GROWERCONTRACT", contract},
               {drill::purchase_order, "8, Mill", "", 0, "GROWERCONTRACT", contract},
               {drill::disbursement, "500", "", 0, "PY", paycheck},
               {drill::disbursement, "", "", receipt, "CR", receipt},
               {drill::vendors_number, "a-1", "", 0, "VB", mills_bill},
               {drill::time_ticket, "", "", 0, "", 0},
               {drill::named_screen, "wg", "", 0, "TimeTicket", 0},
               {drill::named_screen, "users", "", 0, "", 0},
               {any, "", "", change, "IC", change},
               {any, "", "ap", mill, "AP", mill},
               {any, "7", "jn", 0, "IC", change},
               {any, "7", "ko", 0, "Quote", quote},
               {any, "7", "nv", 0, "ARMemo", memo},
               {any, "MILL", "name", cash, "NAME", mill},
               {any, "1000", "", cash, "", 0}};
  for (const auto& c : cases) {
    type(c.text);
    occ_put_value(0, 1, 1, c.value);
    std::strcpy(task->request_text, c.argument);
    // Set after type(), which leaves Enter here; without F1 nothing would open.
    task->last_key = key::f1;
    // The vendor on the screen that asks. It decides between the three bills A-1.
    global.global_handover = mill;
    // Emptied, so that a case which opens no screen can't pass or fail by the one before.
    opened_last = {};
    EXPECT_NE(c.kind == any ? shelp_any() : superhelp(db, c.kind), key::f1);
    // The difference of the pointers is the number of the case, since many of them have no text to
    // tell them by.
    EXPECT_EQ(opened_last, std::pair(std::string(c.screen), c.record)) << &c - cases;
  }
  // The last key is Enter again. Nothing opens, and the result is key::f1, which none of the cases
  // above returned.
  type("mill");
  EXPECT_EQ(superhelp(db, drill::vendor), key::f1);
  EXPECT_EQ(opened_last.first, "");
  *task->request_text = 0;
}

// Small services --------------------------------------------------------------------------------------------

TEST_F(lookups, prepayments_are_told_line_by_line) {
  const mlDMA smith = add_partner("SMITH"), bank = add_account("1000"),
              deposits = add_account("2300", gl::flags::prepayment);
  // R1 counts, R2 is marked as no prepayment and R3 is voided.
  for (const auto& [number, flags] :
       {std::pair{"R1", 0u}, {"R2", cr::flags::no_prepayment}, {"R3", cr::flags::voided}}) {
    const mlDMA receipt = add(cr::table, {number}), journal = add(tj::table, {});
    set(receipt, cr::fixed::flags, flags);
    set(receipt, cr::text::line_posting,
        "1\xFF"
        "2\xFF"
        "2\xFF"
        "2");
    set_links(receipt, cr::value::paid, {0, 0, journal});
    set(journal, tj::fixed::kind, tj::kind::receipt);
    set_links(journal, tj::value::document, {receipt});
    set_links(journal, tj::value::name, {smith});
    set_links(journal, tj::value::account, {bank, deposits});
    set(journal, tj::text::amount,
        "300\xFF"
        "-100");
  }
  // JONES has no receipts, so this call adds nothing to the one sentence expected below.
  FindPrepayReceipts(task, add_partner("JONES"));
  FindPrepayReceipts(task, smith);
  EXPECT_EQ(told(), "Customer has prepayments on receipt(s) R1, R1");
}

TEST_F(lookups, a_customers_addresses_are_listed) {
  const mlDMA smith = add_name("SMITH", "Smith", name_kind::customer);
  // The dormant OLD is left out, so P0 is entry 2 and P24 entry 26. Entry 27 is empty: P25 to P29
  // have no room.
  std::vector<mlDMA> places{smith,
                            add_name("OLD", "Old", name_kind::customer, name::flags::customer_dormant)};
  for (int n = 0; n < 30; ++n) places.push_back(add(name::table, {("P" + std::to_string(n)).c_str()}));
  set(smith, name::text::phones, "5155550100");
  set_links(link(smith, 1), ar::value::ship_to, places);
  // Without a customer in the field the result is 0, and with one it is 1.
  EXPECT_EQ(web_list_shipto(0), 0);
  occ_put_value(0, 1, 1, link(smith, 1));
  EXPECT_EQ(web_list_shipto(0), 1);
  EXPECT_EQ(text_in(0, 4) + text_in(0, 2, 2) + text_in(0, 2, 26) + text_in(0, 2, 27), "(515) 555-0100P0P24");
}

TEST_F(lookups, fonts_and_forms_are_offered) {
  type("ar", first_row);
  getfont();
  EXPECT_EQ(field() + listed(), "ArialArial");

  // definition owns the record and the task merely points to it, so the pointer is cleared at the
  // end, before the owner goes.
  const record_ptr definition(task->screen_record = rctmp());
  // The forms are described in a file beside the running program, named after it with .INI added.
  const std::string forms = std::filesystem::read_symlink("/proc/self/exe").string() + ".INI";
  // XY/Other has another beginning than the one asked for, and Bobs is for BOB alone. Hidden shuts
  // out the user by the last name in its list, behind 190 other characters, so a line read in part
  // would let it through. Annual comes before Monthly, although the file has them the other way
  // round.
  std::ofstream(forms) << "[XX/Monthly] ; comment\nFORM_DESCRIPTION_RW=@|Statement|\nFORM_OWNER_RW=@ Sales\n"
                          "[XX/Hidden]\nWHO_CANT_RW=@|bob / "
                       << std::string(190, 'x')
                       << " / anna|\n[XX/Bobs]\nWHO_CAN_RW=@BOB\n"
                          "[XX/Annual]\n[XY/Other]\nWHO_CANT_RW=@ANNA\n";
  FillStyleBox("[XX", 2);
  std::filesystem::remove(forms);
  EXPECT_EQ(FillStyleBox("[XX", 2), -1);
  EXPECT_EQ(text_in(definition.get(), screen::text::default_text, 2), "Annual\xFEMonthly; - Statement/Sales");
  task->screen_record = nullptr;
}

}
