// Boxes on a floral invoice. A box is an item of the category "BOX"; the lines below it, up to the next box,
// travel in it and bear its number. Its own line is known by a letter of the column "KT".
#include "dataset/dataset.h"
#include "keyin/keyin.h"
#include "modules/document/finding.h"
#include "modules/document/records.h"
#include "modules/nv/lines.h"
#include "screen/screen.h"
#include "tables/inventory.h"
#include "tables/nv.h"
#include "tables/screen.h"

namespace {

constexpr char box_category[] = "BOX";
constexpr std::uint32_t box_letter = 1 << 6;

void put_if_other(field at, const std::string& text, int line) {
  if (at.text(line) != text) at.put(text, line);
}

bool heads_box(const nv_block& m, int line) {
  return flags_from_text(m.at.kit.text(line).c_str()) & box_letter;
}

void mark_box(const nv_block& m, bool heads, int line) {
  const std::uint32_t letters = flags_from_text(m.at.kit.text(line).c_str());
  char text[64];
  put_if_other(m.at.kit, flags_to_text(heads ? letters | box_letter : letters & ~box_letter, text), line);
}

// Numbers and totals ----------------------------------------------------------------------------------------

void title_box(const nv_block& m, int box, int line) {
  const record_ptr item = get::read(T_ITEM, m.at.item.link(line));
  const std::string dimensions = text_in(item.get(), inventory::text::description);
  put_if_other(m.at.description, box_title + std::to_string(box) + "----------{{c=}} " + dimensions, line);
}

// What the box of the current line holds, then all goods, then the boxes.
void add_up_quantities(const nv_block& m) {
  const int current = is_in_lines(m) ? current_pws()->curline : 1;
  amount in_box = 0, goods = 0, boxes = 0;
  bool is_current = true;
  for (int line = 1, last = last_line(m); line <= last; ++line) {
    const amount quantity = m.at.ordered.quantity(line);
    if (heads_box(m, line)) {
      boxes += quantity;
      is_current = line <= current;
      if (is_current) in_box = 0;
    } else if (m.at.item.link(line)) {
      goods += quantity;
      if (is_current) in_box += quantity;
    }
  }
  int line = 0;
  for (const amount total : {in_box, goods, boxes})
    put_if_other(m.own.quantity_totals, quantity_text(total), ++line);
}

// The list of boxes -----------------------------------------------------------------------------------------

std::string two_decimals(const record_buffer* item, int field) {
  const std::string shown = get::trimmed(get::pictured("##,###^####", number_in(item, field)));
  return shown.substr(0, shown.size() - std::min<std::size_t>(shown.size(), 2));
}

void list_boxes(const PWS* task) {
  using text = inventory::text;
  droplist_add(drop_list::first, "");
  droplist_add(drop_list::title, "BoxCode{{x70}}Dimensions{{r270}}Weight{{r320}}Cost");
  index_cursor by_category(task->task_database, inventory::table, inventory::index::category);
  for (mlDMA at = by_category.is(box_category).first(); at; at = by_category.next()) {
    const record_ptr box = get::read(T_ITEM, at);
    if (!box) continue;
    const std::string row = text_in(box.get(), text::number) + ";{{x70,l180}}" +
                            text_in(box.get(), text::description) + "{{r270}}" +
                            two_decimals(box.get(), text::weight) + "{{r320}}" +
                            two_decimals(box.get(), text::price);
    droplist_add(drop_list::further, row.c_str());
  }
}

// The field keeps the list that its screen gives it.
struct own_list {
  explicit own_list(const PWS* t)
      : task(t),
        text(occ_text(t->screen_record, screen::text::default_text, t->curprompt)),
        filled(occ_value(t->screen_record, screen::text::default_text, t->curprompt)) {}
  ~own_list() {
    occ_put_text2(task->screen_record, screen::text::default_text, prompt, text.c_str());
    occ_put_value(task->screen_record, screen::text::default_text, prompt, filled);
  }
  own_list(const own_list&) = delete;
  own_list& operator=(const own_list&) = delete;

  const PWS* task;
  std::string text;
  mlDMA filled;
  std::uint16_t prompt = task->curprompt;
};

int box_list() {
  PWS* task = current_pws();
  task->lbxprompt = task->curprompt;
  task->lbxline = static_cast<std::uint16_t>(task->curline);
  {
    const own_list kept(task);
    list_boxes(task);
    listbox_hook();
  }
  task->lbxprompt = 0;
  if (task->reqevent == field_event::enter) {
    inventory_field();
    quantity_field();
  }
  task->reqevent = field_event::none;
  return stop_funcs();
}

int show_quantity_totals() {
  add_up_quantities(invoice_block());
  return 0;
}

// What is sold stands before everything else on its line.
int stay_in_item_column() {
  const nv_block& m = invoice_block();
  const int line = current_pws()->curline;
  const sale_fields& at = m.at;
  const field columns[] = {at.item, at.ordered, at.description, at.price_code, at.price, m.own.fp};
  if (std::ranges::all_of(columns, [line](field f) { return f.empty(line); })) at.item.go(line);
  return 0;
}

constexpr module_export exports[] = {{80, "box_list", box_list},
                                     {81, "nv_qty_totals", show_quantity_totals},
                                     {82, "stay_in_cols", stay_in_item_column}};

}

const std::span<const module_export> box_exports = exports;

void number_boxes(nv_block& m) {
  int box = 0;
  for (int line = 1, last = last_line(m); line <= last; ++line) {
    if (heads_box(m, line)) title_box(m, ++box, line);
    put_if_other(m.own.box_number, box ? std::to_string(box) : "", line);
    if (m.own.fp.text(line) == m.at.price.text(line)) continue;
    if (m.at.price.empty(line))
      clear_money(m, m.own.fp, line);
    else
      put_money(m, m.own.fp, m.at.price.number(line), line);
  }
  add_up_quantities(m);
}

// Its item has been emptied. What the line was charged with was the box.
void drop_box(nv_block& m, int line) {
  if (!heads_box(m, line) || !m.at.item.empty(line)) return;
  mark_box(m, false, line);
  for (const field column : {m.at.description, m.at.ordered, m.at.shipped}) column.put("", line);
  clear_money(m, m.at.price, line);
  settle_line(m, line);
}

static bool is_box(const record_buffer* item) {
  return text_in(item, inventory::text::category) == box_category;
}

void mark_boxes(nv_block& m) {
  for (int line = last_line(m); line > 0; --line)
    if (is_box(get::read(T_ITEM, m.at.item.link(line)).get())) mark_box(m, true, line);
}

// Goods that stood on the line go into the box. They were no mistake: what was agreed on them isn't the
// box's.
bool takes_box(nv_block& m, const found_item& found, mlDMA former, int line) {
  if (!is_box(found.item.get())) {
    mark_box(m, false, line);
    return false;
  }
  if (const mlDMA goods = m.at.item.link(line); goods && !heads_box(m, line)) {
    const marks of = marks_of(m, line);
    insert_line(m, line);
    put_item(m, goods, of, line + 1);
    former = 0;
  }
  if (m.at.ordered.empty(line) && m.at.shipped.empty(line)) put_quantities(m, quantity_one, line);
  mark_box(m, true, line);
  int last = sell_item(m, found, former, line);
  if (!settle_marks(m, line, last)) return true;
  m.at.item.go(last_line(m) + 1);
  if (line < last_line(m)) unhelp();  // what tells about the item may lie where the cursor goes
  return true;
}
