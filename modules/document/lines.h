// What the fields of all documents share: how a field was left, the lines with their items, and amounts in
// the currency of the document.
//
//   if (is_abandoned() || !was_edited() || !may_change(b)) return 0;
//   if (refuses_line(b, line)) return 0;
//   put_item(b, item, {.serial = serial}, line);
//
// The description says which columns are the lines: `document::lines`.
#pragma once
#include <array>
#include "document.h"
#include "fields.h"
#include "get/common.h"
#include "get/stock_entries.h"

// The field that is being left ------------------------------------------------------------------------------

bool was_edited();               // its text; a line that is inserted or copied doesn't count
bool goes_on_edited();           // likewise, and neither is its line deleted nor the document left
bool moves_on();                 // by Enter, so that it is for the module to say where the cursor goes
bool is_abandoned();             // by a key that quits, browses or searches: nothing is looked up
bool has_ended_with(char sign);  // which ends the field
bool star_typed();
void repeat_last(const char* name);  // "+" is the last name once more, as if it was typed
void take_star_back();               // nothing was picked from the list: the field is as it was
bool scanner_lead_typed();           // a code comes: it belongs into an item's field
void listen_for(char sign, std::span<const field>);  // it ends them from now on
void listen_for_scanner(std::span<const field>);     // its lead does
std::string typed_with_star();  // the '*' that has ended the field is part of its text, and counts as Enter
// A stored document is locked at its first edit. False: it is only shown, and stays as it is, or the user is
// quitting, browsing or searching.
bool may_change(document_block&);
void take_star_back(document_block&);  // also the document, where may_change has let the list open

// A field that was refused: the document isn't filed until it is put right. Prompt 0: none.
struct refusal {
  field where;
  int line;
};
void refuse(refusal&, field, int line = 1);  // the cursor stays, and the document can't be filed
bool is_refused(const refusal&, const std::string& why);  // for `check`: true, after the message `why`
// The current field is abandoned: should the user stay, what he has typed is still to be looked up.
void note_abandoned(refusal&);

// What is noted of the lines that were mistyped last, by their numbers. A note tells its line; 0: there is
// none.
template <class note>
struct notes_of_lines : std::array<note, 32> {
  note& of(int line) { return (*this)[line % this->size()]; }
  const note& of(int line) const { return (*this)[line % this->size()]; }
  void forget() {
    for (note& n : *this) n.line = 0;
  }
};

// The account that was typed into the current field, looked up. False: there is none to take, since the field
// wasn't changed, is being abandoned, or was refused. `how`: look_up, account_look_up. `usual`: the centres
// that it is posted with when none are typed.
bool look_up_account(document_block&, refusal&, std::uint32_t how, composite_account&,
                     const composite_account& usual = {});

// The name that was typed into the current field, looked up and put there. False: there is none to take.
bool look_up_name(document_block&, int kind, bool entered = was_edited());

// What the screen's definition says of a field, a text of the table "screen", and another one from now on
std::string defined(field, int column);
void redefine(field, int column, const std::string& text);

// Lines -----------------------------------------------------------------------------------------------------

int last_line(const document_block&);  // that holds something
bool is_blank(const document_block&, int line);
bool is_in_lines(const document_block&);             // the cursor
bool is_in_lines(int prompt);                        // among those that this prompt is a column of
bool refuses_line(const document_block&, int line);  // one too many: after a message it is empty again
bool lines_fit(const document_block&);               // before it is filed; false after a message
void tidy_quantity(field, int line);  // what is shown is what counts: "1-2" is 1, and a fifth decimal is none
void tidy_seed_quantity(field, int line);  // the same, and "1.2.5" is 1.25
void insert_line(const document_block&, int before);
void copy_line(const document_block&, int line);  // right below it
void remove_line(const document_block&, int line);
void reorder_lines(const document_block&,
                   const std::vector<int>& lines);  // line n becomes what lines[n - 1] was
void reorder_lines(int prompt, const std::vector<int>& lines);  // of the list that has this column
void put_behind(const document_block&, int first_lines);  // all others
void put_first(const document_block&, int behind, int count);  // as many lines that stand behind that one

// Items -----------------------------------------------------------------------------------------------------

using get::marks;  // serial number, lot and location

marks marks_of(const document_block&, int line);
void put_item(const document_block&, mlDMA item, const marks&, int line);  // with its text
bool has_flag(const record_ptr& item, std::uint32_t flags);                // inventory::flags
bool is_kind(const record_ptr& item, std::uint32_t kinds);                 // inventory::kind
bool is_kept_in_stock(const record_buffer* item);                          // or made of what is
bool is_made_of_others(const record_buffer* item);                         // a set that has no stock itself
mlDMA grower_of(mlDMA item);                                               // its nursery, at floral firms
composite_account account_of_item(const record_buffer* item, int place);   // inventory::accounts
mlDMA centre_of(const marks&);
// Before the document is filed; false, after a message
// `begins`: what stands before the message, such as the "?" that colours it.
bool lines_accepted(const document_block&, const refusal& account, const refusal& item,
                    const std::string& begins = "");

// Amounts ---------------------------------------------------------------------------------------------------

// Of a document in a foreign currency (forex.h). put_money takes an amount in the document's currency,
// put_home_money one in the company's own; both keep the counterpart behind the field.
void put_money(const document_block&, field, amount, int line = 1);
void put_home_money(const document_block&, field, amount, int line = 1);
void put_money_or_none(const document_block&, field, amount, int line = 1);  // 0 empties the field
void clear_money(const document_block&, field, int line = 1);
void keep_twin(const document_block&, field, int line = 1);  // of an amount that was typed
// The document has another day, and its currency may have another rate. What was agreed stays; a column of
// costs is what they are at home.
void keep_home_money(const document_block&, field column);
amount in_home_currency(const document_block&, amount);
amount in_document_currency(const document_block&, amount);

// Names and the company -------------------------------------------------------------------------------------

void put_name(field, mlDMA name, int line = 1);       // with its code
// A document of somebody else is named: "Order belongs to JOHN DOE. Process anyway?" `whom`: "customer"
bool takes_anothers(mlDMA owner, const char* what, const char* whom, const char* deed = "Process");
std::string address_line(const record_buffer* name);  // "GREEN ACRES, 12 Mill Lane, Dover DE 19901"
// The names in a value of the customer or vendor become the list of a field, ship-tos for example. A single
// one is no list: it goes into the field itself, when that is empty and `fill_only_one` is set.
struct name_list {
  int from = 2;                // so many names
  bool has_addresses = false;  // beside them, and an empty row for none of them
};
void list_names(field, const record_buffer* owner, int value, bool fill_only_one, const name_list& = {});
void forget_names(field);  // the list

mlDMA opening_job();  // the job on the screen "JOB" that has opened this one, for new lines; 0: none
std::string company_text(const document_block&, int place);               // defaults::settings
composite_account company_account(const document_block&, int place);      // defaults::accounts
std::uint32_t costing_rule(const document_block&);                        // get/costing.h
mlDMA work_in_progress(const document_block&, const record_buffer* job);  // its account; 0: none is set
