/*
 * Turns a printed document into a text file for faxing and offers customers copies of their
 * orders. offer_copies looks for the wish in the customer's notes, asks the clerk, and hands each
 * number found by faxes_of to fax, which has a print program write the file. Nothing is kept
 * between calls: what remains is the files, or an alert that nothing was sent.
 */
#include "faxes.h"

#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "driver.h"
#include "get/common.h"
#include "partners.h"
#include "tables/name.h"

void fax(const char* program, const std::string& number, std::string phone, const std::string& name) {
  constexpr std::size_t longest_local = 7, longest_fax = 4 << 20;
  // Up to 7 characters count as a local number and stay; 2125550100 becomes 12125550100.
  if (phone.size() > longest_local && phone[0] != '1') phone.insert(0, "1");
  std::string folder = get::setting("FAX PATH");
  if (folder.empty()) folder = company_folder() + "FAX";
  while (folder.ends_with('/') || folder.ends_with('\\')) folder.pop_back();
  disk_make_folder(folder.c_str());
  const std::string path = folder + "/" + file_name_of(name) + ".TXT";
  // The print program has to finish first, since its output is read back and rewritten behind the
  // number. If it fails, no number is put in.
  if (run_print_program(program, {{"FROM", number}, {"TO", ""}}, "F;" + path))
    write_whole(path, "::" + phone + "\r\n" + read_whole(path, longest_fax));
}

std::vector<std::string> faxes_of(const record_buffer* who) {
  std::vector<std::string> phones;
  // Kinds and numbers are parallel columns counted from 1. Only three letters are compared, so
  // "FAX 2" counts too.
  for (int n = 1; n <= occ_count(who, name::text::phone_kinds); ++n)
    if (get::same_text(text_in(who, name::text::phone_kinds, n).substr(0, 3), "FAX"))
      phones.push_back(text_in(who, name::text::phones, n));
  return phones;
}

void offer_copies(const std::string& order, mlDMA address) {
  const record_ptr customer = get::read(T_NAME, address);
  const column notes(customer.get(), name::text::notes);
  // The note line must begin with the words: "Fax order daily" matches, "Please fax order"
  // doesn't.
  const auto wants = [&](const char* way) {
    return std::ranges::any_of(notes.texts,
                               [&](const std::string& line) { return get::upper(line).starts_with(way); });
  };
  const bool by_fax = wants("FAX ORDER");
  if (!by_fax && !wants("EMAIL ORDER")) return;
  if (!ask_yes_no(message::plain, (with_backslashes(text_in(customer.get(), name::text::name)) +
                                   "\nFax and/or email this order now?")
                                      .c_str()))
    return;
  const std::vector<std::string> phones = by_fax ? faxes_of(customer.get()) : std::vector<std::string>();
  int n = 0;
  // The counter keeps a second fax from overwriting the first: order 1234 gives 1234-1 and 1234-2.
  for (const std::string& phone : phones) fax("prt185", order, phone, order + "-" + std::to_string(++n));
  if (phones.empty())
    show_alert(alert::plain, by_fax ? "The order has not been sent: the customer has no fax number."
                                    : "The order has not been sent: please e-mail it yourself.");
}
