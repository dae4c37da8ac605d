// Papers and labels of an order that becomes an invoice.
#include "alerts/alerts.h"
#include "bookkit/bookkit.h"
#include "conversion.h"
#include "dataset/dataset.h"
#include "hooks.h"
#include "labels.h"

// A few more than needed, since some are spoilt. What has been cancelled needs none.
static amount labels_for(amount count) {
  // Without a count there is no spare either: 12 gives 13, 13 gives 15, 49 gives 52 and 97 gives
  // 101, while zero or less gives 0, which print_item_labels takes as nothing to print.
  return count > 0 ? count + (count <= 12 ? 1 : count <= 48 ? 2 : count <= 96 ? 3 : 4) : 0;
}

// FROM and TO bear the same code, so one run prints the labels of a single item. The name of the
// label also decides where they are printed.
static bool print_labels_of(const order_conversion& c, const made_item& item, amount count) {
  return run_print_program("prt202",
                           {{"LABEL", item.label},
                            {"KIND", "P"},
                            {"FROM", item.code},
                            {"TO", item.code},
                            {"COUNT", std::to_string(count)},
                            {"REF", c.reference.empty() ? c.number : c.reference},
                            {"CUST", c.customer},
                            {"THEIRS", item.theirs},
                            {"NUMBER", c.number}},
                           destination_of_format(item.label));
}

static bool print_item_labels(const order_conversion& c) {
  if (c.items.empty()) return false;  // cut flowers alone: their boxes have labels
  bool all = true;
  // A run that fails doesn't keep the following items from their labels, since &= calls the
  // printing first and then notes its result.
  for (const made_item& item : c.items)
    if (const amount count = labels_for(item.whole_ones()); count && !item.label.empty())
      all &= print_labels_of(c, item, count);
  if (std::ranges::all_of(c.items, &std::string::empty, &made_item::label))
    show_alert(alert::plain, "No label is set for items. Name it under Settings, at UPCL.");
  return all;
}

// An item without a label of its own gets the usual one or, where none is set, that of the first box which
// has one.
static std::vector<std::string> formats_of(const order_conversion& c, const std::vector<mlDMA>& boxes) {
  // One entry for each box, in the order of the boxes. The empty ones are filled after the loop,
  // so that boxes ahead of the first labelled one get its label too: with no box_label, "", "A",
  // "", "B" becomes "A", "A", "A", "B". Where nothing is found they stay empty, and print_boxes
  // refuses them.
  std::vector<std::string> all;
  std::string usual = c.box_label;
  for (const mlDMA box : boxes) {
    all.push_back(label_of_item(get::read(T_ITEM, box).get(), label_mark::box, c.firms));
    if (usual.empty()) usual = all.back();
  }
  std::ranges::replace(all, "", usual);
  return all;
}

// Boxes that follow each other and get the same label.
struct box_run {
  std::string label;
  // Numbers of boxes, counted from 1, both ends included.
  int from = 0, to = 0;
};
// Labels A, A, B, A give three runs: A for 1 to 2, B for 3, A for 4. The second A isn't joined to
// the first, as a print run takes one unbroken range of box numbers.
static std::vector<box_run> runs_of(const order_conversion& c, const std::vector<mlDMA>& boxes) {
  std::vector<box_run> runs;
  int n = 0;
  for (const std::string& label : formats_of(c, boxes)) {
    ++n;
    if (runs.empty() || runs.back().label != label) runs.push_back({label, n});
    runs.back().to = n;
  }
  return runs;
}

// One that is printed again for a box must say the same: terminals find the box by it.
static bool prints_by_invoice(const order_conversion& c) {
  // An invoice that stood before this conversion decides alone. One that has just been made has
  // was_billed still false, so it counts by its number together with what the user wants.
  return c.was_billed ||
         (!c.invoice.empty() && (c.wants(make_anew) || c.wants(print_invoice) || c.wants(bill_of_lading)));
}

// The list comes from the record whose number print_boxes puts on the label. Both ask
// prints_by_invoice, else box 3 of the order could be labelled as box 3 of an invoice with other
// boxes.
static std::vector<mlDMA> boxes_of(const order_conversion& c) {
  if (!prints_by_invoice(c)) return boxes_in_order(c.order.get());
  return boxes_in_invoice(get::read(T_INVOICE, invoice_of(c)).get());
}

static bool print_boxes(const order_conversion& c, const box_run& run, int copies) {
  if (run.label.empty()) {
    show_alert(alert::plain, "No label is set for boxes. Name it under Settings, at BOXL.");
    return false;
  }
  const bool by_invoice = prints_by_invoice(c);
  return run_print_program("prt202",
                           {{"LABEL", run.label},
                            {"KIND", by_invoice ? "I" : "O"},
                            {"COUNT", std::to_string(copies)},
                            {"NUMBER", by_invoice ? c.invoice : c.number},
                            {"REF", c.reference.empty() ? c.number : c.reference},
                            {"CUST", c.customer},
                            {"FROM", std::to_string(run.from)},
                            {"TO", std::to_string(run.to)}},
                           destination_of_format(run.label));
}

static bool print_box_labels(const order_conversion& c) {
  bool all = true;
  // The && skips what follows a failure, so a missing label is told once and not again for the
  // next run.
  for (const box_run& run : runs_of(c, boxes_of(c))) all = all && print_boxes(c, run, 1);
  return all;
}

struct wanted_labels {
  // Parallel columns: entry n of both belongs to line n of the popup, counted from 1.
  column counts, formats;
};
static wanted_labels ask_for_labels(const order_conversion& c, const char* popup, const column& texts,
                                    const wanted_labels& usual) {
  record_ptr asked(rctmp());
  occ_put_text(asked.get(), labels_popup::number, 0, c.number.c_str());
  texts.put_into(asked.get(), labels_popup::texts);
  usual.counts.put_into(asked.get(), labels_popup::counts);
  usual.formats.put_into(asked.get(), labels_popup::formats);
  const record_ptr answers = ask_in_popup(popup, std::move(asked));
  // With another answer than "A", what was typed is dropped and both columns come back empty.
  if (text_in(answers.get(), labels_popup::answer) != "A") return {};
  return {column(answers.get(), labels_popup::counts), column(answers.get(), labels_popup::formats)};
}

static void print_chosen_items(const order_conversion& c) {
  if (c.items.empty()) return;
  column texts;
  wanted_labels usual;
  int n = 0;
  for (const made_item& item : c.items) {
    const record_ptr made = get::read(T_ITEM, get::find_exact(T_ITEM, inventory::index::number, item.code));
    texts.put(++n, text_in(made.get(), inventory::text::description) + " (" +
                       std::to_string(item.whole_ones()) + ") " + item.theirs);
    // The proposal has the spare labels in it already. The number that comes back is printed as it
    // is.
    usual.counts.put_number(n, labels_for(item.whole_ones()));
    usual.formats.put(n, item.label);
  }
  const wanted_labels wanted = ask_for_labels(c, labels_popup::of_items, texts, usual);
  n = 0;
  // The answers are matched by position, so this loop must go through the items in the same order
  // as the one above. The item is a copy, because the format chosen here holds for this printing
  // alone.
  for (made_item item : c.items) {
    item.label = wanted.formats[++n];
    if (const amount count = wanted.counts.number(n); count > 0) print_labels_of(c, item, count);
  }
}

static void print_chosen_boxes(const order_conversion& c) {
  const std::vector<mlDMA> boxes = boxes_of(c);
  if (boxes.empty()) return;
  column texts;
  for (int n = 1; n <= static_cast<int>(boxes.size()); ++n)
    texts.put(n, "Box " + std::to_string(n) + "  " +
                     text_in(get::read(T_ITEM, boxes[n - 1]).get(), inventory::text::description));
  const column wanted = ask_for_labels(c, labels_popup::of_boxes, texts, {}).counts;
  // The runs are made from the same list of boxes as the popup's lines, so n means the same box in
  // both. They are split up again since boxes may differ in their counts: 1, 0, 2 for a run of
  // three prints box 1 once, leaves out box 2 and asks for two copies of box 3.
  for (const box_run& run : runs_of(c, boxes))
    for (int n = run.from; n <= run.to; ++n)
      if (const amount copies = wanted.number(n); copies > 0)
        print_boxes(c, {run.label, n, n}, static_cast<int>(copies));
}

// Firms that sell under another price than their list has send a second copy along, without prices.
static bool needs_second_copy(const order_conversion& c) {
  // The first line of the order stands for the whole of it: its price is compared with that of its
  // item.
  const record_buffer* order = c.order.get();
  const record_ptr item = get::read(T_ITEM, occ_value(order, ko::value::item, 1));
  return get::setting("QUORVALD CLIENT") == "QXF" && item &&
         number_in(order, ko::text::unit_price, 1) != number_in(item.get(), inventory::text::price, 1);
}

// The order keeps what has been printed for it: the next conversion doesn't propose that again.
static void note_printed(const order_conversion& c, std::uint32_t flags) {
  if (!flags) return;
  all_or_nothing(current_database(), [&] {
    // The order is read anew under a lock. Writing back c.order, which was read before the
    // printing, could undo what has been changed in the meantime. If the order is gone, nothing is
    // noted.
    record_ptr order = lock_of(current_database(), T_ORDER, c.address);
    if (!order) return false;
    put_flags(order.get(), ko::fixed::flags, flags, true);
    return rcwrtd(current_database(), order) != 0;
  });
}

void print_papers(const order_conversion& c) {
  const auto invoice = [&](const char* copy, const char* destination) {
    return run_print_program(
        "prt115", {{"FROM", c.invoice}, {"TO", c.invoice}, {"FORMS", "I"}, {"COPY", copy}}, destination);
  };
  const auto recipes = [&](const char* form, const std::string& copies, const char* destination) {
    run_print_program("recipe", {{"ORDER", c.number}, {"ITEM", ""}, {"COPIES", copies}, {"FORM", form}},
                      destination);
  };
  std::uint32_t printed = 0;
  // The bill of lading is copy "5" of the invoice's own form. Its flag is set after a successful
  // run, so one that failed can be proposed again.
  if (c.wants(bill_of_lading) && invoice("5", "P;BILL OF LADING")) printed |= printed_once::bill_of_lading;
  if (c.wants(print_invoice)) {
    invoice("1", "");
    if (needs_second_copy(c)) invoice("2", "");
  }
  if (c.wants(recipe_list)) recipes("F", "1", "P;RECIPE LIST");
  // An empty setting means one copy.
  const std::string copies = get::setting("RECIPE CARD COPIES");
  if (c.wants(recipe_cards)) recipes("R", copies.empty() ? "1" : copies, "P;RECIPE CARD");
  if (c.wants(item_labels) && print_item_labels(c)) printed |= printed_once::item_labels;
  if (c.wants(box_labels) && print_box_labels(c)) printed |= printed_once::box_labels;
  if (c.wants(chosen_items)) print_chosen_items(c);
  if (c.wants(chosen_boxes)) print_chosen_boxes(c);
  // The flags are gathered and written once, after the printing, so that the order isn't locked
  // while printers or a reader are waited for.
  note_printed(c, printed);
}
