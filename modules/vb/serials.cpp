// The popup "vb serial", in which numbers and ranges of them are typed, and the lines that they become.
#include "serials.h"

#include <cstring>

#include "bookkit/bookkit.h"
#include "get/common.h"
#include "keyin/keyin.h"
#include "modules/document/finding.h"
#include "modules/document/job_bills.h"
#include "modules/document/labels.h"
#include "modules/document/serial_numbers.h"
#include "printers/printers.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "tables/inventoryaux.h"

// What the popup is opened for, and what it gives back.
struct mark_sheet {
  // Only shown in the popup. Kind, price and typed are what enter_marks reads when it has closed.
  std::string item, quantity;
  int kind = 0;  // of the three below
  amount price = 0;
  bool goes_back = false;               // to the vendor
  std::vector<std::string> typed = {};  // numbers, and ranges like "A7 TO A9"
};

namespace {

// The order counts: a place in this table is the kind in mark_sheet, and one more than it picks
// the field behind the item that holds the link.
constexpr struct {
  const char *button, *words;  // the words tell filing what to make of a number that is on no file
  std::int64_t flag;
} kinds[] = {{"SER", ", S/N: ", inventoryaux::flags::serial},
             {"LOT", ", Lot: ", inventoryaux::flags::lot},
             {"LOC", ", Loc: ", inventoryaux::flags::location}};
constexpr int serial = 0;

// Numbers ---------------------------------------------------------------------------------------------------

// "99" comes before "100".
bool is_after(const std::string& a, const std::string& b) {
  // Length decides first, as plain text order would put "100" before "99". Letters of equal length
  // are compared without regard to case.
  return a.size() == b.size() ? in_capitals(a) > in_capitals(b) : a.size() > b.size();
}

// Calls `place` for each number, until that gives false. False: it has.
bool each_number(const std::string& entry, const std::function<bool(const std::string&)>& place) {
  constexpr char to[] = " TO ";
  // Looked for in capitals, so "a7 to a9" is a range as well. Without the word, the entry is one
  // number.
  const std::size_t at = in_capitals(entry).find(to);
  if (at == entry.npos) return place(entry);
  char number[40];
  text_copy_max(number, get::trimmed(entry.substr(0, at)).c_str(), sizeof number - 1);
  // sizeof counts the closing zero of the text as well, so one is taken off to skip just the four
  // characters of " TO ".
  const std::string last = get::trimmed(entry.substr(at + sizeof to - 1));
  if (is_after(number, last)) {
    show_alert(alert::refusal, "Range error");
    // True, though nothing was placed: a wrong range is told and left out, and the entries after
    // it still get their turn.
    return true;
  }
  // The first number is placed before the end is tested, so "A7 TO A7" gives one. "A7 TO A9" gives
  // A7, A8 and A9, and stops as A10 is longer than A9.
  do {
    if (!place(number)) return false;
  } while (next_number_text(number, sizeof number - 1) && !is_after(number, last));
  return true;
}

// Lines -----------------------------------------------------------------------------------------------------

// A lot may be called as the place where the item lies, too.
mlDMA mark_of_item(const std::string& number, mlDMA item, int kind) {
  // Number, kind and item must all fit, since marks of other items or kinds may have the same
  // number. 0 means that there is none.
  for (key_run run(T_AUX, inventoryaux::index::number, number); const mlDMA at = run.next();)
    if (const record_ptr r = get::read(T_AUX, at);
        fixed_int(r.get(), inventoryaux::fixed::flags) & kinds[kind].flag && is_numbered(r.get(), number) &&
        occ_locate_value(r.get(), inventoryaux::value::items, item))
      return at;
  return 0;
}

// Looks through the lines for the same item with the same number, in capitals or not. The line
// `own` is left out; with 0 for it, none is.
bool stands_on_another(const vb_block& m, int own, mlDMA item, const std::string& number) {
  for (int line = last_line(m); line > 0; --line) {
    const std::string text = m.at.item.text(line);
    if (line != own && m.at.item.link(line) == item && text.find('.') != text.npos &&
        !text_compare_nocase(text.substr(text.find('.') + 1).c_str(), number.c_str()))
      return true;
  }
  return false;
}

struct marked_line {
  mlDMA item;
  std::string code, description;
};

// A number that was typed wrong, and gets replaced, isn't told any more.
std::string description_without_mark(const vb_block& m, int line) {
  // With "PUMP.A7" as item, "Pump, S/N: A7" gives "Pump". The last of the endings tried is the
  // bare comma, for a number that was added without words. Without a number the text stays whole.
  const std::string text = m.at.description.text(line), number = get::behind(m.at.item.text(line), '.');
  for (const char* words : {kinds[0].words, kinds[1].words, kinds[2].words, ", "})
    if (!number.empty() && text.ends_with(words + number))
      return text.substr(0, text.size() - number.size() - std::strlen(words));
  return text;
}

void put_price(const vb_block& m, amount price, int line) {
  // An equal price leaves the amount as it stands, even if that isn't just price times quantity.
  if (m.at.price.number(line) == price) return;
  put_money_or_none(m, m.at.price, price, line);
  clear_money(m, m.at.amount, line);
  renew_amount(m, line);
}

// Turns a line into one piece with its number, whatever quantity it had before: 1 coming in, -1
// going back.
void put_mark(const vb_block& m, const mark_sheet& sheet, const marked_line& of, const std::string& number,
              int line) {
  for (const field column : {m.at.ordered, m.own.received}) column.put(sheet.goes_back ? "-1" : "1", line);
  m.at.item.put_linked(of.code + '.' + number, of.item, line);
  // Only the chosen kind gets a link, the other two are emptied. For a number not yet on file the
  // link is 0 as well; then the words put into the description let name_new_marks make the mark at
  // filing.
  for (int n = 0; n < 3; ++n)
    m.at.item.behind(n + 1).put_link(n == sheet.kind ? mark_of_item(number, of.item, n) : 0, line);
  m.at.description.put(of.description + kinds[sheet.kind].words + number, line);
  put_money_or_none(m, m.at.price, sheet.price, line);
  clear_money(m, m.at.amount, line);
  renew_amount(m, line);
}

// Filing the invoice anew takes that back first.
bool was_moved_by_stored(const vb_block& m, mlDMA mark) {
  // Only an invoice that is on file already has moved anything, hence the test of its address.
  return m.doc_address && mark && occ_locate_value(m.working_record, vb::value::serial, mark);
}

// False: a serial number is one piece. This one is here already, or isn't here to go back.
bool may_move(const vb_block& m, const mark_sheet& sheet, mlDMA item, const std::string& number) {
  if (sheet.kind != serial) return true;
  const mlDMA mark = mark_of_item(number, item, serial);
  const record_ptr known = get::read(T_AUX, mark);
  const bool is_here = known && fixed_int(known.get(), inventoryaux::fixed::quantity) > 0;
  // A piece that comes must not be here, and one that goes back must be. What the stored version
  // moved is let through, since the quantity on file still includes that move.
  if (is_here == sheet.goes_back || was_moved_by_stored(m, mark)) return true;
  const char* why = is_here ? " already has a quantity" : " has no quantity";
  show_alert(alert::plain, ("Serial Number " + number + why).c_str());
  return false;
}

void tell_missing(int placed) {
  const std::string told =
      "You entered only " + std::to_string(placed) + " Serial/Lot/Loc Number" + (placed == 1 ? "" : "s");
  show_alert(alert::refusal, told.c_str());
}

bool may_enter_marks() {
  const flag_scope quiet(current_pws(), flag::quiet);
  return user_has_module(area::serials) && user_has_right(area::inventory, right_to::serials, may::open);
}

// The popup -------------------------------------------------------------------------------------------------

mark_sheet* opening_sheet() {
  // The sheet belongs to enter_marks, which sets the pointer only while the popup is open. Opened
  // in another way, there is none, and the callers have to expect null.
  const PWS* opener = current_pws()->parent_pws;
  const auto* m = opener ? static_cast<const vb_block*>(opener->module_blocks[M_VB]) : nullptr;
  return m ? m->marks : nullptr;
}

// The picture on a button is the only place where the choice is kept, and chosen_kind reads it
// from there. Setting one button clears the other two.
void choose_kind(field chosen) {
  for (const auto& kind : kinds) {
    const field button = labelled(kind.button);
    button.put(button == chosen ? "{{b=radio_black}}" : "{{b=radio_clear}}");
    prompt(prompt_op::normal | prompt_op::data, button);
  }
}

int chosen_kind() {
  for (int n = 0; n < std::ssize(kinds); ++n)
    if (in_capitals(labelled(kinds[n].button).text()).find("BLACK") != std::string::npos) return n;
  // No button is set yet.
  return -1;
}

}

// The line of a copied invoice has only its number.
static mlDMA serial_on(const vb_block& m, int line) {
  // The link goes first. Failing that, the number in the item's text is looked up, which gives 0
  // for one that isn't on file.
  if (const mlDMA linked = marks_of(m, line).serial) return linked;
  const std::string number = get::before(get::behind(m.at.item.text(line), '.'), '.');
  return number.empty() ? 0 : mark_of_item(number, m.at.item.link(line), serial);
}

static bool refuse_serial(const vb_block& m, int line, const char* why) {
  const std::string number = get::before(get::behind(m.at.item.text(line), '.'), '.');
  return refuse_filing(("Serial Number " + number + why).c_str(), m.at.item, line);
}

// Of a number that is on no file yet, only the description tells the kind.
static bool names_new_serial(const vb_block& m, int line) {
  const std::string number = get::behind(m.at.item.text(line), '.');
  return !number.empty() && m.at.description.text(line).ends_with(kinds[serial].words + number);
}

static serial_moves serials_moved_by(const record_buffer* invoice) {
  const receipt stored(invoice);
  serial_moves moved;
  // Adds up, as a serial number may stand on several lines. Lines without one gather under 0,
  // which serials_are_single never asks for.
  for (int line = stored.lines(); line > 0; --line)
    moved[occ_value(invoice, vb::value::serial, line)] += stored.quantity(line);
  return moved;
}

bool serials_are_single(const vb_block& m) {
  serial_moves moved, before = serials_moved_by(m.doc_address ? m.working_record : nullptr);
  // All lines are summed before any is judged: a piece that comes on one line and goes back on
  // another moves by 0 in all.
  for (int line = last_line(m); line > 0; --line) moved[serial_on(m, line)] += line_quantity(m, line);
  for (int line = last_line(m); line > 0; --line) {
    const mlDMA known = serial_on(m, line);
    if (!known && !names_new_serial(m, line)) continue;
    // A known number is judged by the sum of its lines and by what the stored version moved. A new
    // one has no mark to sum under, so its own line's quantity has to do.
    const char* why = known ? why_serial_stays(get::read(T_AUX, known).get(), moved[known], before[known])
                            : why_serial_stays(nullptr, line_quantity(m, line), 0);
    if (why) return refuse_serial(m, line, why);
  }
  return true;
}

bool serials_may_return(const vb_block& m) {
  return serials_may_move_again(serials_moved_by(m.working_record));
}

// Capitals and small letters count as the same, here and wherever marks are looked up by number.
bool is_numbered(const record_buffer* mark, const std::string& number) {
  return !text_compare_nocase(text_in(mark, inventoryaux::text::number).c_str(), number.c_str());
}

// Where a program types, nobody sees the popup. What it buys has no numbers yet: they can be entered later.
int enter_marks(vb_block& m, int line) {
  if (current_pws()->has(flag::driven)) return line;
  const marked_line of{m.at.item.link(line), get::before(m.at.item.text(line), '.'),
                       description_without_mark(m, line)};
  // The sign is dropped, as goods that go back have a negative quantity. Quantities are kept in
  // parts of quantity_one, so the division gives pieces.
  const amount all = std::abs(line_quantity(m, line)), wanted = all / quantity_one;
  mark_sheet sheet{of.code + " - " + of.description, quantity_text(line_quantity(m, line))};
  sheet.price = m.at.price.number(line);
  sheet.goes_back = line_quantity(m, line) < 0;
  {
    const cursor_scope there(m.at.item, line);
    unhelp();
    // The popup writes into this local sheet while screen waits. The pointer is cleared right
    // after, as it must not outlast the sheet.
    m.marks = &sheet;
    screen(opened::by_name | opened::waits, 1, 0, "vb serial");
    m.marks = nullptr;
  }
  put_price(m, sheet.price, line);
  const int first = line;
  // Read after put_price, so it is the amount at the price from the popup, without the freight. It
  // has to be taken before the line is split.
  amount left = m.at.amount.number(line) - m.own.freight_share.number(line);
  int placed = 0;
  // False once there are enough pieces, which ends the range and the entries too. A number that is
  // empty, refused or already used gives true, so it is skipped and doesn't count.
  const auto place = [&](const std::string& number) {
    if (placed >= wanted) return false;
    if (number.empty() || !may_move(m, sheet, of.item, number) ||
        stands_on_another(m, placed ? 0 : line, of.item, number))
      return true;
    // The first number goes on the line itself, each later one on a copy of the line before. The
    // first may thus replace its own old number, while later ones are checked against all lines.
    if (placed++) {
      copy_line(m, line++);
      // The copy would otherwise repeat the freight of the whole line, and below it the job
      // amounts, unless the margin follows the cost.
      clear_money(m, m.own.freight_share, line);
      if (!follows_cost(m.own.job_margin.text(line)))
        for (const field f : {m.own.job_amount, m.own.job_margin}) f.clear(line);
    }
    put_mark(m, sheet, of, number, line);
    return true;
  };
  for (const std::string& entry : sheet.typed)
    if (!each_number(entry, place)) break;
  if (placed && placed * quantity_one == all) {  // three for 1000.00 don't come to 999.99
    // Three pieces at 333.33 come to 999.99, so 0.01 is left of 1000.00 and goes to the last line.
    // With fewer pieces than the quantity the old amount no longer applies, and this is skipped.
    for (int n = first; n <= line; ++n) left -= goods_amount(m, n);
    add_to_amount(m, line, left);
  }
  share_among_pieces(m, first, line);
  if (sheet.kind == serial && placed < wanted) tell_missing(placed);
  // put_mark gives lines of a lot or location a quantity of 1 as well, so a line of 50 has to be
  // given its 50 again by hand.
  if (sheet.kind != serial)
    show_alert(alert::plain, "Carefully check invoice quantities before you continue.");
  return line;
}

int vb_serial() {
  vb_block& m = bill();
  PWS* task = current_pws();
  // Kept because the popup runs on events of its own. It is put back once the popup has closed.
  const std::uint16_t event = task->reqevent;
  const int line = is_in_lines(m) ? task->curline : 1;
  if (is_abandoned() || event == field_event::delete_line || !may_enter_marks()) return 0;
  if (!m.at.item.link(line)) return show_alert(alert::plain, "You must specify an item first");
  if (!document_edited(m)) return 0;
  const int last = enter_marks(m, line);
  task->reqevent = event;
  calculate_totals(m);
  task->lower(flag::changed);
  m.at.ordered.go(last + 1);
  return 0;
}

// Fills the popup from the sheet as it opens, or closes it at once if there is none. Serial is
// chosen when no button is set.
int serial_ini() {
  const mark_sheet* sheet = opening_sheet();
  if (!sheet) return popscreen();
  if (chosen_kind() < 0) choose_kind(labelled(kinds[serial].button));
  labelled("UP").put_amount(sheet->price);
  labelled("IN").put(sheet->item.substr(0, 45));
  labelled("QR").put(sheet->quantity);
  return 0;
}

int serial_bar_code() {
  PWS* task = current_pws();
  const char lead = *task_printer_block().pos.scanner_lead;
  // Acts only on input that begins with the scanner's lead character. Typed numbers, or a printer
  // block without such a character, are left alone.
  if (!lead || *task->edit_text != lead) return 0;
  const field numbers{task->curprompt};
  numbers.put(std::string(task->edit_text + 1), task->curline);
  // The edit text is taken back from the field, so that both hold the number without its lead
  // character.
  get::set_edit_text(task, numbers.text(task->curline));
  return 0;
}

int se_lt_lc() {
  choose_kind({current_pws()->curprompt});
  return 0;
}

// Hands the choice, the price and the numbers to the sheet, and closes the popup. Without a chosen
// kind it stays open.
int vb_serial_file() {
  mark_sheet* sheet = opening_sheet();
  if (chosen_kind() < 0) return show_alert(alert::refusal, "You must set Serial, Lot or Location.");
  if (!sheet) return popscreen();
  sheet->kind = chosen_kind();
  sheet->price = labelled("UP").number();
  const column lines(0, labelled("NUM"));
  for (const std::string& text : lines.texts)
    for (std::size_t at = 0, end; at <= text.size(); at = end + 1) {
      end = std::min(text.find(',', at), text.size());
      if (const std::string entry = get::trimmed(text.substr(at, end - at)); !entry.empty())
        sheet->typed.push_back(entry);
    }
  return popscreen();
}

// The sheet isn't touched, so enter_marks finds the old price and no numbers, and leaves the line
// unsplit.
int vb_serial_quit() {
  occ_put_text(0, labelled("NUM"), 0, "");
  return popscreen();
}
