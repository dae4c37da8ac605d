/*
 * Keeps the label formats of a database in one record, finds the format that an item uses for a
 * firm, and passes print jobs to another installation or runs those that came from one. Every
 * reading of the formats goes through formats(), which first takes in format files that have
 * arrived. A job carries the texts and sizes themselves, while the printer is looked up by the
 * format's name where the job is printed.
 */
#include "labels.h"

#include "alerts/alerts.h"
#include "alerts/texts.h"
#include "arriving.h"
#include "dataset/dataset.h"
#include "driver.h"
#include "get/common.h"
#include "hooks.h"
#include "partners.h"
#include "rptout/rptout.h"
#include "tables/inventory.h"

// Sender and receiver both walk this table, so a changed number breaks jobs between installations
// that differ. LABEL must stay first, as take_label_job finds the printer by entry 0.
const job_field job_fields[11] = {{"LABEL", 42},  {"COUNT", 43},      {"FROM", 44},      {"TO", 45},
                                  {"CUST", 46},   {"KIND", 62},       {"NUMBER", 65},    {"REF", 67},
                                  {"THEIRS", 68}, {"TEXT", 86, true}, {"SIZE", 87, true}};

// Formats ---------------------------------------------------------------------------------------------------

// The folder of updates is watched by few stations, and any other may be the first that prints labels.
static void take_new_formats() {
  const std::string folder = exchange_folder();
  const auto is_other = [](const std::string& name) { return !is_label_file(name); };
  if (folder.empty()) return;
  while (std::optional<arrived_file> file = take_arrived(folder + "updates/", is_other))
    if (take_label_text(file->bytes) == outcome::done)
      file->done();
    else
      refuse(*file);
  tell_refused();
}

static record_ptr formats() {
  take_new_formats();
  return record_ptr(rcone(current_database(), label_format::record));
}

// Counts from 1, and 0 means that there is no such format.
static int place_of_format(const record_buffer* all, const std::string& name) {
  const column keys(all, label_format::key);
  for (int n = 1; n <= keys.lines(); ++n)
    if (get::same_text(keys[n], name)) return n;
  return 0;
}

std::vector<label_line> lines_of_format(const std::string& name) {
  const record_ptr all = formats();
  const int n = place_of_format(all.get(), name);
  if (!n) return {};
  const std::vector<std::string> texts = get::split(text_in(all.get(), label_format::texts, n), '\xFE'),
                                 sizes = get::split(text_in(all.get(), label_format::sizes, n), '\xFE');
  std::vector<label_line> lines;
  // Texts decide how many lines there are: with three texts and two sizes, the third line has the
  // size "".
  for (std::size_t i = 0; i < texts.size(); ++i)
    lines.push_back({texts[i], i < sizes.size() ? sizes[i] : ""});
  return lines;
}

void list_formats(int prompt) {
  const record_ptr all = formats();
  const column names(all.get(), label_format::key), titles(all.get(), label_format::title);
  for (int n = 1; n <= names.lines(); ++n)
    droplist_add(n == 1 ? drop_list::first : drop_list::entry, (names[n] + "; - {" + titles[n] + "}").c_str(),
                 prompt);
}

std::string destination_of_format(const std::string& name) {
  const record_ptr all = formats();
  const int n = place_of_format(all.get(), name);
  const std::string printer = n ? text_in(all.get(), label_format::printer, n) : "";
  return printer.empty() ? "" : "P;" + printer;
}

// The nth mark belongs to the nth part number and the nth firm, so the three columns must be
// changed together.
static std::vector<std::string> marks_of(const record_buffer* item) {
  return get::split(get::upper(text_in(item, inventory::text::label_marks)), '|');
}

bool has_label_mark(const record_buffer* item, const char* mark) {
  return std::ranges::count(marks_of(item), mark) > 0;
}

// The ship-to's own, else the customer's, else the first.
std::string label_of_item(const record_buffer* item, const char* mark, const std::vector<mlDMA>& firms) {
  const std::vector<std::string> marks = marks_of(item);
  const column names(item, inventory::text::part_numbers);
  // With firm 0 the firm isn't tested, and the first part number with this mark is taken,
  // whosesoever it is.
  const auto name_for = [&](mlDMA firm) -> std::string {
    for (int n = 1; n <= static_cast<int>(marks.size()); ++n)
      if (marks[n - 1] == mark && (!firm || occ_value(item, inventory::value::role_names, n) == firm))
        return get::upper(names[n]);
    return "";
  };
  // A firm of 0 in the list must be passed over: name_for(0) would accept any firm's label and end
  // the search before the later firms had their turn.
  for (const mlDMA firm : firms)
    if (const std::string own = firm ? name_for(firm) : ""; !own.empty()) return own;
  return name_for(0);
}

bool is_label_file(const std::string& name) { return get::upper(name).ends_with(".LBL"); }

// A file *.LBL has a format of up to 29 lines. The first is its name; those from 13 to 25 have lines of their
// own, parted by 0xFE.
outcome take_label_text(const std::string& text) {
  constexpr int most_lines = 29, plain_lines = 25, longest_line = 1024, behind_gap = 27;
  std::vector<std::string> lines;
  // Lines beyond the 29th are ignored, and each is cut at 1024 characters.
  for (std::size_t at = 0; at < text.size() && lines.size() < most_lines;) {
    const std::size_t end = std::min(text.find('\n', at), text.size());
    std::string line = text.substr(at, std::min<std::size_t>(end - at, longest_line));
    std::erase_if(line, [](char c) { return c < ' ' || c == '\xFF'; });
    while (line.ends_with('\xFE')) line.pop_back();
    lines.push_back(trimmed(line));
    at = end + 1;
  }
  // The first line is the key, without which the format could never be found.
  if (lines.empty() || lines[0].empty()) return outcome::refused;
  return all_or_nothing(
             current_database(),
             [&] {
               record_ptr all(rconel(current_database(), label_format::record));
               if (!all) return false;
               const int known = place_of_format(all.get(), lines[0]);
               // A known name is replaced in its place; a new one goes behind the last.
               const int n = known ? known : column(all.get(), label_format::key).lines() + 1;
               for (int field = 1; field <= label_format::last_field; ++field) {
                 const int from = field <= plain_lines ? field : field >= behind_gap ? field - 1 : 0;
                 const bool there = from && from <= static_cast<int>(lines.size());
                 occ_put_text2(all.get(), field, n, there ? lines[from - 1].c_str() : "");
               }
               return rcwrtd(current_database(), all) != 0;
             })
             ? outcome::done
             : outcome::refused;
}

// The lines of the format come onto the launch screen, where they may be changed for one time.
int label_chosen() {
  if (const std::string printer = destination_of_format(labelled("LABEL").text()); !printer.empty())
    rpt_setup(printer.c_str());
  const std::vector<label_line> lines = lines_of_format(labelled("LABEL").text());
  // Both columns are emptied first, since a format with fewer lines would otherwise leave the end
  // of the last one on the screen.
  for (const char* label : {"TEXT", "SIZE"}) occ_put_text(0, labelled(label), 0, "");
  for (std::size_t n = 0; n < lines.size(); ++n) {
    labelled("TEXT").put(lines[n].text, static_cast<int>(n) + 1);
    labelled("SIZE").put(lines[n].size, static_cast<int>(n) + 1);
  }
  return 0;
}

// Jobs ------------------------------------------------------------------------------------------------------

// From the launch screen of the labels: another installation prints them.
int make_label_printjob() {
  constexpr int nurseries = 4;
  std::string question = "Select nursery to receive label print job.\n";
  for (int n = 1; n <= nurseries; ++n)
    question += "  {" + std::to_string(n) + "} - " +
                with_backslashes(partner_at(find_name("0" + std::to_string(n))).name) + "\n";
  char answer[2] = "";
  if (!ask_text(message::proposal_selected, (question + "\n Choose one *").c_str(), 0, 0, answer, "1234",
                1) ||
      !*answer)
    return 0;
  // The digit becomes a name's code: 3 stands for "03".
  const std::string code = std::string("0") + answer;
  const partner to = partner_at(find_name(code));
  if (!to.address) {
    show_alert(alert::plain, ("There is no nursery " + code + ".").c_str());
    return 0;
  }
  exchange_file job{exchange_kind::label_job};
  for (const job_field& f : job_fields)
    job.record.put_whole(f.sent, f.lines ? occ_text(0, labelled(f.label), 0) : labelled(f.label).text());
  // The job goes into the outbox before it is sent, so one that can't be delivered now waits there
  // for a later turn.
  send_to(to, timed_name('L'), job);
  return 0;
}

outcome take_label_job(const exchange_record& r) {
  // Only the first 20 lines of texts and of sizes are taken from a job.
  constexpr int most_lines = 20;
  std::vector<launch_field> fields;
  for (const job_field& f : job_fields)
    for (int line = 1; line <= (f.lines ? std::min(r.count(f.sent), most_lines) : 1); ++line)
      fields.push_back({f.label, r.text(f.sent, line), line});
  const bool printed = run_print_program("prt202", fields, destination_of_format(r.text(job_fields[0].sent)));
  // A job that couldn't be printed isn't refused: look_at_folder tries it again after ten minutes.
  return printed ? outcome::done : outcome::waits;
}
