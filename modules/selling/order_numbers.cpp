// The customer's own order number, by which a document is found again.
#include "alerts/choices.h"
#include "modules/document/finding.h"
#include "modules/document/long_numbers.h"
#include "screen/screen.h"
#include "selling.h"
#include "tables/ko.h"
#include "tables/nv.h"

namespace {

constexpr int number_segment = 2;  // behind the flag that tells whether the document is paid or completed

mlDMA other_with(const sale_block& m, const customers_numbers& of, const std::string& number) {
  const int own = of.table == T_ORDER ? ko::text::customers_order : nv::text::customers_order;
  // The index sorts by this flag before the number, so each value needs a run of its own; what is
  // found under 0 wins over what is found under 1.
  for (const std::uint64_t done : {0, 1}) {
    key_run run(of.table, of.index, done);
    run.start_at(number_segment, number);
    // The run goes in order of the number and stops at the first key with another one. A matching
    // key isn't enough: has_number also looks at the text in the record, and the document on the
    // screen is passed over.
    for (mlDMA found; (found = run.next()) && run.holds(number_segment, number);)
      if (found != m.doc_address && has_number(read_of(m.database, of.table, found).get(), own, number))
        return found;
  }
  return 0;
}

mlDMA pick_open(const sale_block& m, const customers_numbers& of, const std::string& from_number) {
  using namespace get::shown_as;
  const mlDMA customer = m.at.customer.link();
  if (!customer) {
    show_alert(alert::refusal, "Customer must be specified");
    return 0;
  }
  get::row_list list("By the customer's order number", "",
                     {{"Date", 70, visible | centred | date},
                      {of.title, 120},
                      {"Description", 250},
                      {"Balance", 120, figure}});
  // The run keeps only the address of these bytes, so they have to outlive choose_or_tell.
  key_range::element from{};
  pick_run open{.index = get::index_in(of.table, of.index), .behind = &from};
  put_key_text(from.data(), open.index, number_segment, from_number.c_str());
  open.takes = [&](const record_buffer* r) { return of.listed(r, customer); };
  const auto add_row = [&](const record_buffer* r, std::vector<pick_row>& rows) {
    constexpr int number_text = 1;
    rows.push_back({.value = head_of(r)->address,
                    .cells = {short_date(of.day(r)), text_in(r, number_text), shown_goods(r, of.description),
                              get::trimmed(get::pictured("###,###,###^##", of.balance(r)))}});
  };
  std::vector<pick_run> runs{open};
  // With no number typed, a second run from all_of is added for this customer, under the same test
  // as the first.
  if (from_number.empty()) {
    runs.push_back(of.all_of(m, customer));
    runs.back().takes = open.takes;
  }
  return choose_or_tell(list, {current_database(), runs, add_row, {get::index_in(of.table, of.number_index)}},
                        "No unpaid orders");
}

// Whoever has typed no more than the customer loses nothing.
bool may_leave_lines(const sale_block& m) {
  const bool loses_work = m.doc_address ? m.stored_loaded : m.changed && last_line(m);
  return !loses_work || ask_yes_no(message::caution | message::loses_work, "Abandon your changes");
}
}

void customers_order_field(sale_block& m, const customers_numbers& of) {
  std::string typed = typed_with_star();
  if (typed.empty() || is_abandoned()) return;
  // Asked only once there is a document to show. Where of.open is set, no question is put.
  const auto may_show = [&] { return of.open || may_leave_lines(m); };
  mlDMA to_show = 0;
  // A star anywhere asks for the list, which starts at what is left: "12*" lists from 12 on. If
  // nothing is chosen, or the lines are to be kept, the star is taken back.
  if (std::erase(typed, '*')) {
    to_show = pick_open(m, of, typed);
    if (to_show && !may_show()) to_show = 0;
    if (!to_show) take_star_back(m);
  } else if (const mlDMA other = was_edited() ? other_with(m, of, typed) : 0) {
    if (ask_yes_no(message::caution,
                   "Customer BQ number has been used.\xFE"
                   "Examine it.") &&
        may_show())
      to_show = other;
  }
  if (!to_show) return;
  if (of.open)
    of.open(m, to_show);
  else
    show_document(m, to_show);
  current_pws()->lower(flag::changed);
}
