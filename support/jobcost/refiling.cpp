// Documents that charge jobs are filed again: what was billed of them stays billed, and nothing is billed
// twice.
#include <set>
#include <utility>

#include "alerts/alerts.h"
#include "billed_lines.h"
#include "get/common.h"
#include "postings/postings.h"
#include "slotio/items.h"
#include "tables/nv.h"

namespace {

std::string name_of_bill(const record_buffer* document) {
  const std::vector<mlDMA> invoices = invoices_billing(document);
  const record_ptr only(invoices.size() == 1 ? rcred(document->database, invoices.front()) : nullptr);
  return only ? "Sales invoice " + text_in(only.get(), nv::text::number) : "A sales invoice";
}

// The job may be deleted by now: then it can't be un-billed there, and its invoice is all that leads on.
bool refuse_billed(const record_buffer* document) {
  show_alert(
      alert::plain,
      (name_of_bill(document) + " has billed this to a job. Un-bill it first, or void the invoice.").c_str());
  return false;
}

// For each invoice: the jobs that it has billed for lines of the document.
std::map<mlDMA, std::set<mlDMA>> jobs_billed(const charged_lines& of) {
  std::map<mlDMA, std::set<mlDMA>> jobs;
  for (int line = 1; line <= occ_count_values(of.document, of.fields.invoice); ++line)
    if (const mlDMA invoice = occ_value(of.document, of.fields.invoice, line))
      jobs[invoice].insert(of.job(line));
  return jobs;
}

// The job that the invoice was made from, and those below it, have the same customer.
bool is_billed_with(int db, mlDMA invoice, mlDMA job) {
  bool found = false;
  for_each_in_tree(db, job_billed_with(record_ptr(rcred(db, invoice)).get()),
                   [&](const record_buffer* r) { found |= head_of(r)->address == job; });
  return found;
}

// Another job's customer would never be charged for a line that somebody else was. None may have it at all.
bool keeps_jobs(const charged_lines& now, const charged_lines& before) {
  const auto billed_before = jobs_billed(before);
  return std::ranges::all_of(jobs_billed(now), [&](const auto& of) {
    const auto known = billed_before.find(of.first);
    return std::ranges::all_of(of.second, [&](mlDMA job) {
      return !job || (known != billed_before.end() && known->second.contains(job)) ||
             is_billed_with(now.document->database, of.first, job);
    });
  });
}

// Of a line and its copy whose invoice is void, the upper one was billed.
void mark_copies_of_released(record_buffer* now, const charged_lines& all_before) {
  const billing_fields& fields = all_before.fields;
  const auto each_released = [&](const record_buffer* r, auto see) {
    for (int line = 1; line <= occ_count(r, fields.billed_quantity); ++line)
      if (!occ_value(r, fields.invoice, line)) see(line, text_in(r, fields.billed_quantity, line));
  };
  std::multiset<std::string> billed;
  each_released(all_before.document, [&](int, const std::string& quantity) { billed.insert(quantity); });
  each_released(now, [&](int line, const std::string& quantity) {
    if (quantity.empty()) return;
    if (const auto known = billed.find(quantity); known != billed.end())
      billed.erase(known);
    else
      put_number_in(now, fields.billed_quantity, line, 0);
  });
}

// What invoices have billed with each line stays, though it may be another one now. Of older bills only the
// invoice tells the quantity.
void keep_billed_quantities(record_buffer* now, const charged_lines& all_before) {
  const billing_fields& fields = all_before.fields;
  const record_buffer* before = all_before.document;
  for (const mlDMA at : invoices_billing(now)) {
    const std::vector<int> lines = lines_billed_by(now, fields.invoice, at),
                           had = lines_billed_by(before, fields.invoice, at);
    std::vector<std::pair<int, std::string>> shipped;  // by the line of the document, as it was
    const auto on_invoice = [&](std::size_t k) {
      const record_ptr invoice(shipped.empty() ? rcred(now->database, at) : nullptr);
      int n = 0;
      for (const charge_line& charge : charges_on(invoice.get())) {
        ++n;
        if (charge.document == head_of(before)->address)
          shipped.emplace_back(charge.line, text_in(invoice.get(), nv::text::shipped, n));
      }
      std::ranges::sort(shipped);
      return k < shipped.size() ? get::decimal_quantity(shipped[k].second.c_str()) : 0;
    };
    for (std::size_t k = 0; k < std::min(lines.size(), had.size()); ++k) {
      const std::string billed = text_in(before, fields.billed_quantity, had[k]);
      const auto by_older_bill = [&] {
        return all_before.has_pieces(had[k]) ? on_invoice(k) : all_before.cost(had[k]);
      };
      occ_put_text2(now, fields.billed_quantity, lines[k],
                    (billed.empty() ? std::to_string(by_older_bill()) : billed).c_str());
    }
  }
}

// A price that was agreed is for the whole line: none of it is known to be for a part. So a line that was
// billed at such a price can't give some of it to a copy. `copies`: of lines that the invoice has billed.
bool divides_agreed_price(const charged_lines& now, const charged_lines& before, mlDMA invoice,
                          const std::vector<int>& copies, const agreed_price& is_agreed) {
  const std::vector<int> lines = lines_billed_by(now.document, now.fields.invoice, invoice),
                         had = lines_billed_by(before.document, now.fields.invoice, invoice);
  const auto is_smaller = [&](std::size_t k) {
    return is_agreed(lines[k]) && std::abs(now.measure(lines[k])) < std::abs(before.measure(had[k]));
  };
  bool some_are = false;
  for (std::size_t k = 0; k < std::min(lines.size(), had.size()); ++k) some_are |= is_smaller(k);
  return some_are && std::ranges::any_of(copies, is_agreed);
}

// The copy of such a line is a charge of its own, whatever becomes of the first one.
void part_agreed_copies(const charged_lines& lines, record_buffer* now, const agreed_price& is_agreed) {
  const int billed = lines.fields.billed_quantity;
  for (int line = occ_count(now, billed); line; --line)
    if (!occ_value(now, lines.fields.invoice, line) && !number_in(now, billed, line) && is_agreed(line))
      occ_put_text2(now, billed, line, "");
}

bool refuse_division() {
  show_alert(alert::plain,
             "An invoice has billed this to a job at an agreed price, which can't be divided.\r"
             "Un-bill the line first, or void the invoice. Then type what each part is billed.");
  return false;
}

// Hours or goods that are added to a billed line would never be charged: they need a line of their own. What
// was taken off by mistake may come back.
bool adds_nothing(const charged_lines& now, const charged_lines& before) {
  struct sums {
    amount added = 0, had = 0, has = 0, billed = 0;
  };
  std::map<std::pair<charged_goods, mlDMA>, sums> all;
  const auto each = [&](const charged_lines& lines, auto add) {
    const divided_lines divided{lines};
    for (int line = divided.last(); line; --line)
      if (occ_value(lines.document, lines.fields.invoice, line))
        add(all[{divided.of(line), lines.item(line)}], divided, line);
  };
  each(before, [&](sums& sum, const divided_lines&, int line) {
    sum.added -= std::abs(before.quantity(line));
    sum.had += std::abs(before.measure(line));
  });
  each(now, [&](sums& sum, const divided_lines& divided, int line) {
    sum.added += std::abs(now.quantity(line));
    sum.has += std::abs(now.measure(line));
    sum.billed += std::abs(divided.billed(line));
  });
  return std::ranges::all_of(all, [](const auto& of) {
    const sums& sum = of.second;
    return sum.added <= 0 || sum.has <= std::max(sum.had, sum.billed);
  });
}

// Whoever types another amount or price for a billed line may believe that the next invoice makes up the
// difference.
void tell_of_other_amounts(const charged_lines& now, const charged_lines& before) {
  const billing_fields& fields = now.fields;
  const divided_lines divided{now};
  bool has_parts = false;
  for (int line = divided.last(); line; --line)
    has_parts |= divided.is_known(line) && !occ_value(now.document, fields.invoice, line);
  billed_amounts billed{now.document->database};
  for (int line = occ_count_values(before.document, fields.invoice); line; --line) {
    const mlDMA invoice = occ_value(before.document, fields.invoice, line);
    const amount to_bill = number_in(now.document, fields.to_bill, line);
    if (!invoice || invoice != occ_value(now.document, fields.invoice, line) ||
        now.quantity(line) != before.quantity(line) ||
        (has_parts && now.measure(line) != before.measure(line)) ||
        to_bill == number_in(before.document, fields.to_bill, line) ||
        to_bill ==
            billed.of(before.document,
                      {.document = head_of(before.document)->address, .line = line, .invoice = invoice}))
      continue;
    show_alert(alert::plain,
               "An invoice has billed another amount for this.\r"
               "Un-bill the line if the customer is to pay the new one.");
    return;
  }
}

// Of goods and hours that an invoice has billed: how many there are, with the lines that were made of them.
struct billed_pieces {
  amount billed = 0, there = 0;
};
std::map<charged_goods, billed_pieces> pieces_billed(const charged_lines& lines) {
  std::map<charged_goods, billed_pieces> all;
  const divided_lines divided{lines};
  const std::map<int, amount> charged = divided.charged();
  for (int line = divided.last(); line; --line) {
    const bool is_billed = occ_value(lines.document, lines.fields.invoice, line);
    if (!is_billed && !divided.is_known(line)) continue;
    billed_pieces& of = all[divided.of(line)];
    const amount there = std::abs(lines.quantity(line)), cost = lines.measure(line);
    of.there += there;
    if (lines.has_pieces(line))
      of.billed += is_billed ? std::abs(divided.billed(line)) : 0;
    else if (is_billed)
      of.billed += there;
    else if (cost)  // of a purchase's copy: what was billed with the line that had it before
      of.billed += rounded_product(
          there, std::max<amount>(std::abs(cost - charged.at(line)) - most_rounded, 0), std::abs(cost));
  }
  return all;
}

// The invoice stays as it is: the customer has paid for what has come back.
void tell_of_credit_due(const charged_lines& now, const charged_lines& before) {
  std::map<charged_goods, billed_pieces> had = pieces_billed(before);
  const divided_lines lines{now}, former{before};
  for (const moved_line& moved : lines_for_other_jobs(now, before)) {
    const amount pieces = std::abs(before.quantity(moved.former_line));
    billed_pieces &left = had[former.of(moved.former_line)], &joined = had[lines.of(moved.line)];
    left = {left.billed - pieces, left.there - pieces};
    joined = {joined.billed + pieces, joined.there + pieces};
  }
  for (const auto& [goods, pieces] : pieces_billed(now)) {
    if (pieces.there >= std::min(had[goods].billed, had[goods].there)) continue;
    const char* more = now.fields.kind == charge_kind::stock
                           ? ".\rName no item on it: these goods are back in stock already."
                           : ".";
    show_alert(alert::plain, (name_of_bill(now.document) +
                              " has billed more of this than is left.\r"
                              "The customer may be due a credit memo" +
                              more)
                                 .c_str());
    return;
  }
}
}

bool keeps_billing(record_buffer* now, const record_buffer* before, const std::vector<posting_line>* postings,
                   const agreed_price& is_agreed) {
  const billing_fields fields = fields_of(now);
  const record_ptr journal =
      before && fields.journal ? journal_of(now->database, before, fields.journal) : nullptr;
  const charged_lines lines{now, fields, postings, nullptr}, had{before, fields, nullptr, journal.get()};
  const auto look = [&](const record_buffer* r, int line) {
    return text_in(r, fields.quantity, line) + ' ' + text_in(r, fields.text, line);
  };
  std::map<mlDMA, std::vector<std::string>> billed;  // by invoice: how its lines looked
  for (int line = 1; line <= occ_count_values(before, fields.invoice); ++line)
    if (const mlDMA invoice = occ_value(before, fields.invoice, line))
      billed[invoice].push_back(look(before, line));

  // Of a line and its copy the one that looks as before was billed; if neither does, the upper one.
  std::map<mlDMA, std::vector<int>> altered, copies;
  for (int line = 1; line <= occ_count_values(now, fields.invoice); ++line) {
    const mlDMA invoice = occ_value(now, fields.invoice, line);
    if (!invoice) continue;
    std::vector<std::string>& looks = billed[invoice];
    const auto same = std::ranges::find(looks, look(now, line));
    if (same == looks.end())
      altered[invoice].push_back(line);
    else
      looks.erase(same);
  }
  for (const auto& [invoice, looks] : billed) {
    const std::vector<int>& others = altered[invoice];
    if (others.size() < looks.size()) return refuse_billed(before);
    for (std::size_t n = looks.size(); n < others.size(); ++n) {
      put_number_in(now, fields.billed_quantity, others[n], 0);
      occ_put_value(now, fields.invoice, others[n], 0);
      occ_put_text2(now, fields.date, others[n], "");
      copies[invoice].push_back(others[n]);
    }
  }
  mark_copies_of_released(now, had);
  keep_billed_quantities(now, had);
  if (!keeps_jobs(lines, had) || !adds_nothing(lines, had)) return refuse_billed(before);
  const agreed_price as_typed = [&](int line) {
    const std::string told = fields.margin ? text_in(now, fields.margin, line) : "";
    return (told.starts_with('=') && told != "=0") || told.starts_with('+');
  };
  const agreed_price& agreed = is_agreed ? is_agreed : as_typed;
  for (const auto& [invoice, of_it] : copies)
    if (divides_agreed_price(lines, had, invoice, of_it, agreed)) return refuse_division();
  part_agreed_copies(lines, now, agreed);
  tell_of_other_amounts(lines, had);
  bool has_agreed_hours = false;  // they cost the same, however many there were
  for (int line = occ_count_values(now, fields.invoice); is_agreed && line; --line)
    has_agreed_hours |= occ_value(now, fields.invoice, line) && is_agreed(line);
  if (!has_agreed_hours) tell_of_credit_due(lines, had);
  return renew_billed_jobs(lines, had);
}

bool may_take_back(const record_buffer* document) {
  const int invoice = document ? fields_of(document).invoice : 0;
  for (int line = invoice ? occ_count_values(document, invoice) : 0; line; --line)
    if (occ_value(document, invoice, line)) return refuse_billed(document);
  return true;
}

amount put_back(int db, const record_buffer* invoice, mlDMA item) {
  std::set<mlDMA> documents;
  for (const charge_line& charge : charges_on(invoice)) documents.insert(charge.document);
  amount pieces = 0;
  for (const mlDMA address : documents) {
    const record_ptr document(rcred(db, address));
    const billing_fields fields = document ? fields_of(document.get()) : billing_fields{};
    if (!document || fields.kind != charge_kind::stock) continue;
    const record_ptr journal = journal_of(db, document.get(), fields.journal);
    for (const auto& [goods, of] : pieces_billed({document.get(), fields, nullptr, journal.get()}))
      if (goods.item == item) pieces += std::max<amount>(of.billed - of.there, 0);
  }
  return pieces;
}
