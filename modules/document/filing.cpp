// Filing, in the order in which it happens: questions, a copy of the screen, the change of the database, and
// what comes next on the screen.
#include <set>
#include <utility>

#include "alerts/alerts.h"
#include "alerts/choices.h"
#include "alerts/texts.h"
#include "background.h"
#include "bookkit/changes.h"
#include "bookkit/period.h"
#include "forex/forex.h"
#include "inside.h"
#include "key_codes.h"
#include "lines.h"
#include "masters/default_accounts.h"
#include "platform/threads.h"
#include "postings/postings.h"
#include "record/keeping.h"
#include "records.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "screen/workspace.h"
#include "seriesdefs/seriesdefs.h"
#include "shares/shares.h"
#include "tables/ee.h"
#include "tables/memorize.h"
#include "tables/tj.h"

// Takes a document from the key that files it to the stored record. `file_document` and `save_key`
// pass through `file_as_asked` to `check_filing`, where the refusals and questions come while
// nothing has been written. A `filing` then carries a copy of the screen, so the change works on
// that copy and not on the live prompts. `reserve_document` settles number and address,
// `post_document` replaces the stored version, and `write_filing` holds both together so that they
// succeed or fail as one. `finish` comes last and chooses between printing, handing back, copying,
// staying and a blank screen, by the key flags kept in the `document_block`.
static global_record& global = *get_global_record();

// Before anything is locked ---------------------------------------------------------------------------------

bool refuse_filing(const char* why, int prompt, int line) {
  // `go` does nothing without a prompt, so the jump is raised here too.
  current_pws()->raise(flag::jump);
  prompt_field(prompt).go(line);
  if (why) show_alert(alert::plain, why);
  return false;
}

// `line_of_default` counts from 1 and the table from 0, hence the -1.
bool refuse_without_account(int usual, int prompt, int line) {
  const std::string purpose = default_accounts[line_of_default(usual) - 1].purpose;
  const std::string why = "The account for \"" + purpose +
                          "\" is missing.\rEnter it here, and for later documents in the System Defaults.";
  return refuse_filing(why.c_str(), prompt, line);
}

// A No needs no further message: the cursor goes to the field in doubt and the filing stops.
bool may_file_anyway(const std::string& question, int prompt, int line) {
  return ask_yes_no(message::caution, with_backslashes(question).c_str()) ||
         refuse_filing(nullptr, prompt, line);
}

// Looks at the flags of the stored journal, not at the screen. Without the exported bit nothing is
// asked.
bool may_change_exported(const document_block& b) {
  return !(fixed_int(b.stored_tj, tj::fixed::flags) & tj::flags::exported) ||
         ask_yes_no(message::caution, "Transaction has been exported - change anyway") ||
         refuse_filing(nullptr);
}

// Both ends belong to the period, and a last day of 0 leaves it open. With a period of days 100 to
// 130, day 130 is inside and 131 outside; without a last day, 131 is inside too.
bool outside_period(std::uint16_t day) {
  std::uint16_t last = 0;
  return day < current_period(&last) || (last && day > last);
}

// A day in the period or after it is kept; an earlier one becomes today, held within the period.
// For days 100 to 130 and a document posted on 90, today 120 gives 120, today 140 gives 130 and
// today 95 gives 100.
std::uint16_t day_of_correction(std::uint16_t posted) {
  std::uint16_t last = 0;
  const std::uint16_t first = current_period(&last);
  if (posted >= first) return posted;
  return std::max(first, last ? std::min(today(), last) : today());
}

// The override of a single document lifts the lock for that document alone.
bool keeps_to_period(const document_block& b) { return !b.period_override && period_is_locked(); }

// A locked period leaves no choice: the text is shown with `flags` and the answer is no. Otherwise
// the same text becomes a question, such as "Document date is outside current period - file
// anyway".
bool period_allows(const document_block& b, const std::string& what, const char* verb, std::uint32_t flags) {
  if (keeps_to_period(b)) {
    show_alert(flags, what.c_str());
    return false;
  }
  return ask_yes_no(message::caution, (what + " - " + verb + " anyway").c_str());
}

// Refiling touches the books on two days, that of the new version and that of the stored one.
// Either may lie outside the period, but a version that posts nothing doesn't count. Only the
// first finding is reported, so the user meets one message at most.
static bool dates_allowed(document_block& b) {
  if (!b.kind->journal || is_scripted()) return true;
  const bool posts = !posts_nothing(b, flags_from_text(prompt_field(b.common.flags).text().c_str()));
  const char* outside = nullptr;
  if (posts && outside_period(prompt_field(b.common.date).day()))
    outside = "Document date is outside current period";
  else if (b.stored_tj && !posts_nothing(b, flags_in(b, b.working_record)) &&
           outside_period(day_in(b.stored_tj, tj::fixed::date)))
    outside = "Original document date is outside current period";
  // The order matters: where only money is new, the period is not even asked about.
  return !outside || only_money_is_new(b) || period_allows(b, outside, "file", alert::plain);
}

// Another name may be that of a new document, typed over a stored one by mistake.
static bool keeps_its_name(const document_block& b) {
  // Finds the first row of the kind's fields that is searched in the given way.
  const auto row = [&](found_by how) {
    return std::ranges::find(b.kind->fields, how, &document_field::search);
  };
  // A name kept in the journal goes before one kept in the document itself. A kind with neither
  // counts as keeping its name.
  if (const auto f = row(found_by::journal_name); f != b.kind->fields.end())
    return labelled(f->label).link() == occ_value(b.stored_tj, tj::value::name, 1);
  const auto f = row(found_by::name);
  return f == b.kind->fields.end() || labelled(f->label).link() == occ_value(b.working_record, f->links, 1);
}

// Who corrects a document expects the question, and types its Yes together with the next name. Who doesn't
// know that he has typed over another one mustn't confirm that with the Y of "yoder".
static bool refiling_confirmed(const document_block& b) {
  // Asks only about a stored document, and only if the company wants the question.
  if (!b.stored_loaded || !(global.company_flags & company_bit::ask_before_refiling)) return true;
  if (is_scripted() || b.refile_unasked) return true;
  const std::uint32_t flags =
      message::about_record | message::caution | (keeps_its_name(b) ? message::expected : 0);
  return ask_yes_no(flags, "You've altered this record - refile anyway");
}

bool is_edited_elsewhere(int db, mlDMA address) {
  return TestLock(db, address, lock_mode::tell, nullptr, 0, nullptr);
}

// For each linked record the wait for its filing comes first, and the lock is tested only when
// that wait has succeeded. The document itself may be among them and is passed over, as this
// screen holds it.
bool linked_are_free(document_block& b) {
  if (!b.kind->linked) return true;
  return std::ranges::none_of(b.kind->linked(b), [&](mlDMA other) {
    if (other == b.doc_address) return false;
    return !await_filing_of(b, other) || is_edited_elsewhere(b.database, other);
  });
}

constexpr std::pair<table_slot, const char*> words_among_codes[] = {{T_BQ, "CLN"}};

// Whoever types codes may leave out the commas.
static std::string word_in(const document& kind, const std::string& codes) {
  // The word is found anywhere in the codes and in either case: "2cln" in a T_BQ document yields
  // "CLN". Kinds without `flag_text` yield nothing.
  for (const auto& [table, word] : words_among_codes)
    if (kind.flag_text && kind.table == table && in_capitals(codes).find(word) != std::string::npos)
      return word;
  return "";
}

// The word has to go before the rest is read, or its letters would be taken for flags: "2cln" is
// read as "2".
std::uint32_t flags_in_codes(const document& kind, std::string codes) {
  const std::string word = word_in(kind, codes);
  if (!word.empty()) codes.erase(in_capitals(codes).find(word), word.size());
  return flags_from_text(codes.c_str());
}

// The way back from `flags_in_codes`: a number of flags can't hold the word, so it is fetched from
// the former codes and added to the list again.
std::string codes_with_flags(const document& kind, std::uint32_t flags, const std::string& codes) {
  char all[100];
  flags_to_text(flags, all);
  list_add_item(all, sizeof all - 1, word_in(kind, codes).c_str());
  return all;
}

// Kinds with `flag_text` keep flags as text, the others as one or two numbers. Both go into
// `f.record`, which the caller still has to write.
void store_flags(const filing& f, std::uint32_t flags) {
  const document& kind = *f.notes.kind;
  if (kind.flag_text) {
    // The codes on the screen are newer than those in the record. Without a copy of the screen the
    // record's own text has to supply the word.
    const std::string before = f.screen ? prompt_field(f.notes.common.flags).in(f.screen.get()).text()
                                        : text_in(f.record.get(), kind.flag_text);
    occ_put_text(f.record.get(), kind.flag_text, 0, codes_with_flags(kind, flags, before).c_str());
    return;
  }
  // With a second field the flags are split into halves of 16 bits: 0x00030005 leaves 5 here and 3
  // in `more_flags`. Without one, the first field takes all of them.
  put_fixed_int(f.record.get(), kind.flags, kind.more_flags.width ? flags & 0xFFFF : flags);
  if (kind.more_flags.width) put_fixed_int(f.record.get(), kind.more_flags, flags >> 16);
}

// Whoever typed a currency without a rate was told. The document would go into the books in the company's
// own.
static bool currency_has_rate(const document_block& b) {
  const field currency = prompt_field(b.common.currency);
  const std::string typed = get::upper(get::trimmed(currency.text()));
  // A trial conversion of one unit. Only its success counts; the converted value is dropped.
  std::int64_t one = quantity_one;
  if (typed.empty() ||
      fx_convert(b.database, prompt_field(b.common.date).day(), typed.c_str(), &one, fx::to_home))
    return true;
  return refuse_filing(currency.is_current() ? nullptr : "No exchange rate for this date", b.common.currency);
}

// Flags are digits and single letters, but for documents that keep codes. "CLOSED" would be taken for C, D
// and E, and close no job.
static bool has_no_word_for_flags(const document_block& b) {
  constexpr std::size_t word = 3;  // "AB" is A and B
  // Kinds with `flag_text` leave `typed` empty and so pass.
  const field flags = prompt_field(b.common.flags);
  const std::string typed = b.common.flags && !b.kind->flag_text ? flags.text() : "";
  std::string others = typed;
  // Words that this kind does know are taken out first, so that they aren't counted as stray
  // letters.
  list_remove_items(others.data(), b.kind->flag_word);
  std::size_t letters = 0;
  // The list function shortens the text in place, but the string keeps its old size. Going through
  // `c_str()` stops at the new end.
  for (const char c : std::string(others.c_str())) {
    // Only letters in a row add up. "A,BC" gets no further than 2, while "ABC" reaches 3 and is
    // refused.
    letters = std::isalpha(static_cast<unsigned char>(c)) ? letters + 1 : 0;
    if (letters == word)
      return refuse_filing(
          with_backslashes(typed + " means nothing here.\rF1 tells which digits and letters do.").c_str(),
          flags);
  }
  return true;
}

// When this returns true the screen is already blank, so the caller has to stop and must not read
// the prompts again.
bool is_taken_over(document_block& b) {
  if (!WeBrokeLock(b.database, b.doc_address)) return false;
  blank_document(b);
  return true;
}

// True means that the filing may begin. The steps run from waiting and rights to the content and
// then to the questions, and the first refusal ends them. A refusal may also have blanked the
// screen.
bool check_filing(document_block& b) {
  await_filing(b, "The previous record is still filing...");
  // Without the right to refile, the changed screen of a stored document is thrown away. A new
  // document merely isn't filed.
  if (b.stored_loaded && !has_right(b, b.kind->refile_right)) {
    blank_document(b);
    return false;
  }
  if (b.stored_loaded && is_taken_over(b)) return false;
  if (!b.stored_loaded && !has_right(b, may::file))
    return false;  // a new one may still be copied from the screen
  if (!b.kind->check(b) || (b.changed && !(lines_fit(b) && has_no_word_for_flags(b)))) return false;
  if (b.changed && !may_have_number(b, prompt_field(b.common.number).text())) return false;
  // A screen in foreign currency has its own check, made even if nothing was changed. Elsewhere
  // the currency prompt is tested only after a change.
  if (current_pws()->has(flag::foreign_currency) ? !fx_file_check(b.database)
                                                 : b.changed && !currency_has_rate(b))
    return false;
  // Totals are worked out once the lines have passed, and before `prepare` or the copy of the
  // screen can read them.
  if (b.kind->totals) b.kind->totals(b);
  if (!b.changed) return true;
  // `prepare` is reached only when the linked records, the period and the user have all agreed.
  return linked_are_free(b) && dates_allowed(b) && refiling_confirmed(b) &&
         (!b.kind->prepare || b.kind->prepare(b, deed::file));
}

// Record 0 is the screen itself. The copy is owned by the caller and doesn't follow later typing.
record_ptr copy_of_screen() {
  const flag_scope no_new_record(current_pws(), flag::keep_locked, false);
  record_ptr copy(rctmp());
  rccpy(0, copy.get());
  return copy;
}

// The screen must hold the document as checked. For a new one `f.address` stays 0 until
// `reserve_document` has written its first record.
filing begin_filing(document_block& b) {
  drop_former_marks();
  filing f{b, copy_of_screen(), current_pws()->has(flag::foreign_currency)};
  // The first copy has the amounts as typed. `fx_to_home` then changes the screen, the second copy
  // takes the home amounts for the books, and the first is written back to the screen and kept as
  // `f.typed`. Another order would lose one of the two versions.
  if (f.foreign) {  // the user keeps the amounts as he has typed them
    fx_to_home();
    f.typed = std::exchange(f.screen, copy_of_screen());
    rccpy(f.typed.get(), 0);
  }
  f.address = b.doc_address;
  f.number = prompt_field(b.common.number).text();
  return f;
}

// The change ------------------------------------------------------------------------------------------------

bool reserve_document(filing& f) {
  // Choosing a number and writing the record that uses it happen under one table lock, so that two
  // users can't take the same number. Kinds with a companion are numbered in T_JN, the others in
  // their own table.
  const document_block& b = f.notes;
  return all_or_nothing(b.database, [&] {
    const table_lock numbering(b.database, b.kind->entry ? T_JN : b.kind->table);
    if (!numbering.held) return false;
    const std::string typed = text_in(f.screen.get(), b.common.number);
    f.number = make_unique(b, typed);
    // An empty number is a failure only if the screen has a prompt for one.
    if (f.number.empty() && b.common.number) return false;
    // A stored document has its address already; only its number had to be settled.
    if (f.refiling()) return true;
    // A first record with little more than the number holds the place and yields the address. The
    // contents follow in `post_document`.
    record_ptr first(rcalc(b.database, table_of(b).number));
    if (b.number_text) occ_put_text(first.get(), b.number_text, 1, f.number.c_str());
    f.address = rcwrtd(b.database, first);
    advance_series(b, f.number);
    return f.address != 0;
  });
}

// Since check_filing a question may have stood for hours, while this computer slept and a colleague changed
// the document: only now nobody else can.
void read_stored_version(filing& f) {
  // Fills the buffers of the filing. If the lock was lost, `f.record` stays null, which
  // `write_new_version` takes as failure.
  const document_block& b = f.notes;
  if (b.stored_loaded && WeBrokeLock(b.database, f.address)) return;
  f.record = lock_of(b.database, b.kind->table, f.address);
  if (!f.refiling()) return;
  // Read a second time, because `f.record` is about to be cleared and refilled. The old version is
  // still needed for undoing its postings, for fields that this screen lacks and for the log.
  f.old_record = read_of(b.database, b.kind->table, f.address);
  if (b.kind->entry) f.entry = lock_of(b.database, T_JN, occ_value(f.old_record.get(), b.kind->entry, 1));
  // The first link is the main journal, which is locked for reuse. Later ones are removed by
  // `delete_later_journals`.
  if (b.kind->journal)
    f.journal = lock_of(b.database, T_TJ, occ_value(linking(f, f.old_record), journal_links, 1));
}

static const char* logged_kind(const document& kind) { return kind.logged_as ? kind.logged_as : kind.code; }
static std::string journal_kind(const document_block& b) {
  return std::string("TJ of ") + logged_kind(*b.kind);
}

// With a null `new_version` only the old lines are gathered, and the log entry has no second side.
static void log_document(const filing& f, record_buffer* new_version, std::uint32_t action) {
  const document& kind = *f.notes.kind;
  logged_lines lines;
  if (kind.log_lines) lines.before = kind.log_lines(f.notes, f.old_record.get());
  if (kind.log_lines && new_version) lines.after = kind.log_lines(f.notes, new_version);
  log_change(f.old_record.get(), new_version, logged_kind(kind), action, lines);
}

void log_stored_version(const filing& f, std::uint32_t action) {
  log_document(f, nullptr, action);
  if (f.journal) log_change(f.journal.get(), nullptr, journal_kind(f.notes).c_str(), action);
}

// To be called when the new version is written: the new journal is read back from the database
// through the links of the new record.
static void log_versions(const filing& f, record_buffer* old_journal) {
  const document_block& b = f.notes;
  log_document(f, f.record.get(), ee::action::refiled);
  const record_ptr journal =
      old_journal ? read_of(b.database, T_TJ, occ_value(linking(f, f.record), journal_links, 1)) : nullptr;
  if (journal) log_change(old_journal, journal.get(), journal_kind(b).c_str(), ee::action::refiled);
}

// A second posting, or the one that reverses a voided document.
bool delete_later_journals(const filing& f) {
  const int db = f.notes.database;
  const record_buffer* const links = linking(f, f.old_record);
  // Runs from the last link down to the second; the first journal stays, as `f.journal` holds it.
  // One that can't be had is passed over, but a failed deletion ends the whole change. `release`
  // hands the buffer to `tj_delete`.
  for (int n = f.notes.kind->journal ? occ_count_values(links, journal_links) : 0; n > 1; --n) {
    record_ptr later = lock_of(db, T_TJ, occ_value(links, journal_links, n));
    if (later && !tj_delete(db, later.release())) return false;
  }
  return true;
}

// A template counts the documents made from it that stand in the books, each once.
void count_template_use(const filing& f, int by, std::uint16_t day) {
  // `by` is negative when a document leaves the books. Without a template there is nothing to
  // count.
  record_ptr memorized(rcredl(f.notes.database, f.notes.memorized_source));
  if (!memorized) return;
  const auto used = std::max<std::int64_t>(fixed_int(memorized.get(), memorize::fixed::times_used) + by, 0);
  // A limit of 0 is no limit. With a limit of 3 and 2 uses, one more sets `used_up`, and taking
  // one back clears it again.
  const auto limit = fixed_int(memorized.get(), memorize::fixed::limit);
  put_fixed_int(memorized.get(), memorize::fixed::times_used, used);
  put_flags(memorized.get(), memorize::fixed::flags, memorize::flags::used_up, limit && used >= limit);
  // Day 0 keeps the former date of last use.
  if (day) put_fixed_int(memorized.get(), memorize::fixed::last_used, day);
  rcwrtd(f.notes.database, memorized);
}

// What another screen of the module has put there, and this one doesn't show, stays.
static void copy_field(const filing& f, const document_field& field, int prompt) {
  const record_buffer* from = prompt ? f.screen.get() : f.old_record.get();
  record_buffer* to = f.record.get();
  if (const char* text = field.text ? occ_text(from, prompt ? prompt : field.text, 0) : ""; *text)
    occ_put_text(to, field.text, 0, text);
  // On the screen a link stands behind the same prompt as its text; in a record it has a field of
  // its own.
  const int links = prompt ? prompt : field.links;
  // Empty links are skipped without moving the others up, so links keep to their lines.
  for (int n = field.links ? occ_count_values(from, links) : 0; n > 0; --n)
    if (const mlDMA link = occ_value(from, links, n)) occ_put_value(to, field.links, n, link);
  if (!field.day.width) return;
  // The screen has the day as text, the record as a number. A day of 0 is not written.
  const std::int64_t number =
      prompt ? date_text_to_day(occ_text(from, prompt, 1)) : fixed_int(from, field.day);
  if (number) put_fixed_int(to, field.day, number);
}

static void copy_goods(const filing& f) {
  const document_block& b = f.notes;
  const record_buffer* screen = f.screen.get();
  const auto& to = b.kind->lines.goods;
  // `to[0]` is the record's field for items, and up to three more take the marks, ending at the
  // first 0. The prompts follow one another in the same order, so field `to[2]` is filled from
  // prompt `item + 2`.
  for (int line = to[0] ? occ_count_values(screen, b.common.item) : 0; line > 0; --line) {
    if (!occ_value(screen, b.common.item, line)) continue;  // marks mean nothing without an item
    for (int n = 0; n < 4 && to[n]; ++n)
      if (const mlDMA link = occ_value(screen, b.common.item + n, line))
        occ_put_value(f.record.get(), to[n], line, link);
  }
}

static void copy_into_record(const filing& f) {
  const document_block& b = f.notes;
  // Cleared first, or lines deleted on the screen would live on in the record.
  rcclr(f.record.get());
  for (std::size_t n = 0; n < b.kind->fields.size(); ++n) copy_field(f, b.kind->fields[n], b.prompts[n]);
  copy_goods(f);
  // The number comes from the filing, not from the screen, as `make_unique` may have changed it.
  // It is written after the loop so that it has the last word.
  if (b.number_text) occ_put_text(f.record.get(), b.number_text, 0, f.number.c_str());
  if (b.kind->memorized) occ_put_value(f.record.get(), b.kind->memorized, 1, b.memorized_source);
}

// Whoever deletes a name or an item asks the documents on file, not those that stand on a screen.
static bool names_what_is_on_file(const filing& f) {
  const document_block& b = f.notes;
  // 0 counts as found from the start, so empty lines pass without a read.
  std::set<mlDMA> found{0};
  const auto are_there = [&](table_slot table, int links, int prompt) {
    for (int line = 1, lines = occ_count_values(f.record.get(), links); line <= lines; ++line) {
      const mlDMA link = occ_value(f.record.get(), links, line);
      if (!found.insert(link).second || read_of(b.database, table, link)) continue;
      const std::string name = prompt_field(prompt).in(f.screen.get()).text(line);
      show_alert(alert::plain, with_backslashes(name + " is no longer on file.").c_str());
      return false;
    }
    return true;
  };
  for (std::size_t n = 0; n < b.kind->fields.size(); ++n) {
    const document_field& field = b.kind->fields[n];
    // Names that were taken over from the old version, without a prompt here, are not asked about.
    const bool is_name = field.search == found_by::name && field.links && b.prompts[n];
    if (is_name && !are_there(T_NAME, field.links, b.prompts[n])) return false;
  }
  const auto& goods = b.kind->lines.goods;
  // The first field points to items, the others to the kind's table of marks. Both report the text
  // of the item prompt, which is what the user can see.
  for (int n = 0; n < 4 && goods[n]; ++n)
    if (!are_there(n ? b.kind->lines.marks : T_ITEM, goods[n], b.common.item)) return false;
  return true;
}

// The companion begins anew with each version. Its address is needed before it is complete: journal records
// name it as their document.
static bool begin_entry(filing& f) {
  const document_block& b = f.notes;
  constexpr int number_text = 1;
  if (!b.kind->entry) return true;
  // A stored companion is emptied but keeps its address, so links to it stay valid.
  if (f.entry) {
    rcclr(f.entry.get());
  } else {
    record_ptr first(rcalc(b.database, get_global_record()->tables[T_JN][b.database].number));
    occ_put_text(first.get(), number_text, 1, f.number.c_str());
    f.entry = lock_of(b.database, T_JN, rcwrtd(b.database, first));
  }
  if (!f.entry) return false;
  // Clearing has removed the number of a stored companion, so it is set again for both cases.
  occ_put_text(f.entry.get(), number_text, 1, f.number.c_str());
  occ_put_value(f.record.get(), b.kind->entry, 1, head_of(f.entry.get())->address);
  return true;
}

// Builds the record as a filing would, but in temporary buffers: no number is reserved, nothing is
// locked for the change and nothing is written.
filing draft_filing(document_block& b) {
  filing f = begin_filing(b);
  f.old_record = read_of(b.database, b.kind->table, b.doc_address);
  f.record.reset(rctmp());
  if (b.kind->entry) f.entry.reset(rctmp());
  copy_into_record(f);
  return f;
}

// The order carries the work: read and lock, undo the old postings, fill the record, check its
// links, store, write, log. Any false makes `post_document` give up the whole change.
static bool write_new_version(filing& f) {
  const document_block& b = f.notes;
  read_stored_version(f);
  if (!f.record) return false;
  // A copy of its own, read before `unpost` and `store` can alter `f.journal`; the log compares it
  // with the new one.
  const record_ptr old_journal =
      f.journal ? read_of(b.database, T_TJ, head_of(f.journal.get())->address) : nullptr;
  if (f.unvoiding) log_stored_version(f, ee::action::unvoided);
  // Only a plain refiling undoes the old postings here. For a document brought back from void, the
  // journal that reversed it goes with the later ones below.
  if (f.refiling() && !f.unvoiding && b.kind->unpost && !b.kind->unpost(f, undo::refile)) return false;
  if (!delete_later_journals(f)) return false;
  copy_into_record(f);
  if (!names_what_is_on_file(f) || !begin_entry(f)) return false;
  // A plain refiling was counted when the document was first filed. A new one and one brought back
  // from void enter the books now.
  if (!f.refiling() || f.unvoiding)
    count_template_use(f, 1, date_text_to_day(occ_text(f.screen.get(), b.common.date, 1)));
  // `store` comes before the writing, as it may still add to the record and its companion.
  if (!b.kind->store(f) || !rcwrt(b.database, f.record.get())) return false;
  if (f.entry && !rcwrt(b.database, f.entry.get())) return false;
  if (f.refiling() && !f.unvoiding) log_versions(f, old_journal.get());
  return !b.kind->costs_anew || b.kind->costs_anew(f);
}

bool post_document(filing& f) {
  return all_or_nothing(f.notes.database, [&] {
    const bool written = write_new_version(f) && note_shares(f.notes.database, f.address, f.old_record.get());
    // Locks and buffers are let go inside the transaction, whether it succeeded or not.
    // `note_shares` needs the old version and so runs before. Afterwards only values such as the
    // address and the number are left in the filing.
    for (record_ptr* held : {&f.record, &f.old_record, &f.journal, &f.entry}) held->reset();
    return written;
  });
}

// Afterwards ------------------------------------------------------------------------------------------------

static void memorize_document(const document_block& b) {
  // The address and the day travel in the two handover fields, so both must be set before the
  // screen opens.
  current_pws()->handover = b.doc_address;
  global.global_handover = prompt_field(b.common.date).day();
  screen(opened::by_name | opened::waits, 1, 0, "MEMDOCSAVE");
}

// What PIM asks for: the form, and what is typed into its screen.
static std::vector<std::pair<const document_print*, std::string>> wanted_prints(const document_block& b) {
  std::vector<std::pair<const document_print*, std::string>> wanted;
  char setting[100];
  if (b.kind->prints.empty() || !get_setting(nullptr, -1, "PIM", setting)) return wanted;
  for (const document_print& print : b.kind->prints) {
    // A print with a function of its own is wanted if that function returns text. Any other is
    // wanted if its letter occurs in the setting.
    const std::string typed = print.letters ? print.letters(b, setting) : "";
    if (print.letters ? !typed.empty() : text_find_char(setting, print.letter))
      wanted.emplace_back(&print, typed);
  }
  return wanted;
}

bool prints_anything(const document_block& b) { return !wanted_prints(b).empty(); }

static void run_prints(const document_block& b) {
  for (const auto& [print, typed] : wanted_prints(b)) {
    const std::string number = labelled(print->number).text();
    // A form without a number on the screen is left out; the other forms still run.
    if (number.empty()) continue;
    note_filed_number(number);
    run_print(*print, typed);
  }
}

// To the field from which the screen was opened. False: none waits.
static bool hand_back(const document_block& b) {
  const char* label = b.kind->hands_back;
  // Read before the scope below makes the opener current, for prompts then mean those of its
  // screen.
  const std::string number = (label ? labelled(label) : prompt_field(b.common.number)).text();
  PWS* const opener = current_pws()->parent_pws;
  if (!opener || !opener->return_prompt) return false;
  const pws_scope as(opener);
  // If the cursor has left the field that opened this screen, nobody waits there any more, and
  // nothing may be overwritten.
  if (!as.task || opener->return_prompt != opener->curprompt || opener->return_line != opener->curline)
    return false;
  const field waiting = prompt_field(opener->curprompt);
  // A field that already has its link is left as it is, yet counts as served, so this screen
  // closes.
  if (waiting.link(opener->curline)) return true;
  // The opener is still editing that field, so its edit text needs the number as well as the
  // screen.
  text_copy_max(opener->edit_text, number.c_str(), sizeof opener->edit_text - 1);
  waiting.put_linked(number, b.doc_address, opener->curline);
  opener->handover = b.doc_address;
  prompt(prompt_op::current_look, waiting);
  opener->raise(flag::changed);
  return true;
}

void go_on_with_blank(document_block& b) {
  // Saved first, because blanking the document empties the prompt.
  text_copy_max(b.bang_text, prompt_field(b.common.bang).text().c_str(), sizeof b.bang_text - 1);
  blank_document(b);
}

// `no` is a document that was only looked at; the other two tell whether it had an address before
// this filing.
enum class filed { no, changed, as_new };

// Expects the block to describe the document as it now stands on file. The keys are taken and
// cleared at once, so that they can't act again on the next document.
static void finish(document_block& b, filed how) {
  if (how == filed::as_new || (how == filed::changed && is_last_entered(b))) note_day(b);
  const bool copy = std::exchange(b.copy_key, false), stay = std::exchange(b.stay_key, false);
  if (std::exchange(b.memorize_key, false) && b.doc_address && b.kind->memorized) memorize_document(b);
  // Looking at a document with F10 prints it, unless its kind merely leads on; a copied one may be
  // left unprinted too.
  const bool was_only_seen = how == filed::no && b.kind->f10_leads_on,
             is_printed = !was_only_seen && !(copy && b.kind->copied_unprinted);
  if (is_printed && b.doc_address && !is_in_change()) run_prints(b);
  // Handing back comes first, but not for someone who asked to copy or stay.
  if (!copy && !stay && b.doc_address && hand_back(b)) {
    rcclr(0);
    close_document(&b);
  } else if (copy) {
    make_new_of_it(b, 0, how == filed::as_new ? day_of_next(b) : 0);
  } else if (stay && b.doc_address) {
    // Loaded again from the file, so that the screen shows what was stored.
    load_document(b);
    current_pws()->raise(flag::jump);
  } else if (!b.working_record || b.kind->f10_leads_on || b.kind->save_keys_stay) {
    // Any other was only looked at, and still is.
    if (!b.kind->number) note_left(b);
    go_on_with_blank(b);
  }
}

void finish_filing(document_block& b, mlDMA address, const std::string& number) {
  // Has to be settled before the address is set, since a new document is known by having none.
  const filed how = b.doc_address ? filed::changed : filed::as_new;
  end_change(b);
  b.doc_address = address;
  // The number may differ from the typed one, so the screen is given the one that was filed.
  prompt_field(b.common.number).put(number);
  note_filed_number(number);
  // A pick list made before this filing may lack the document or show its old state.
  current_pws()->pick_list.flags &= ~pick_flag::still_valid;
  finish(b, how);
}

// All of it -------------------------------------------------------------------------------------------------

bool write_filing(filing& f) {
  // The outer bracket ties the first record to its contents: if posting fails, the reserved number
  // doesn't stay behind as an empty document.
  return all_or_nothing(f.notes.database, [&] { return reserve_document(f) && post_document(f); });
}

static bool file_while_waiting(document_block& b) {
  filing f = begin_filing(b);
  if (!write_filing(f)) return false;
  finish_filing(b, f.address, f.number);
  return true;
}

bool tell_unchanged(document_block& b, const std::string& mode, const char* what) {
  {
    // Kept quiet, because a lost lock has been reported by now. The screen is blank in that case,
    // and neither mode nor message would fit it.
    const flag_scope told_already(current_pws(), flag::quiet);
    if (b.stored_loaded && is_taken_over(b)) return false;
  }
  show_mode(b, mode.c_str());
  return refuse_filing(told_to_look ? nullptr : what);
}

bool file_checked(document_block& b) {
  // Kept because "Filing..." takes its place, and a failure has to put it back.
  const std::string mode = prompt_field(b.common.mode).text();
  show_mode(b, "Filing...");
  // Shows the new mode before the work begins.
  redisplay();
  if ((may_file_in_background(b) ? file_in_background : file_while_waiting)(b)) return true;
  return tell_unchanged(b, mode, "The document has not been filed. Nothing was changed.");
}

static bool file_as_asked(document_block& b) {
  const PWS* task = current_pws();
  // What stands in the current cell may not have been taken yet; if its field refuses it, nothing
  // is filed.
  if (task->has(flag::changed) && !cell_edited(b)) return false;
  const bool files_it = task->last_key == key::f10;
  // An unchanged document can still have to be filed with F10, when its kind follows a source and
  // that calls for it.
  const bool follows =
      files_it && !b.changed && b.doc_address && b.kind->follows_source && b.kind->follows_source(b);
  // Only shown, not loaded for a change: no checks are needed. One of the keys leads straight to
  // `finish`; without any, there is nothing to do.
  if (b.doc_address && !b.stored_loaded && !follows) {
    if (b.memorize_key || b.copy_key || b.stay_key || files_it) finish(b, filed::no);
    return true;
  }
  if (b.changed) renew_settings(b);
  if (!check_filing(b)) return false;
  if (b.changed) return file_checked(b);
  // Nothing was changed, so the stored version is let go without a write.
  forget_stored(b);
  finish(b, filed::no);
  return true;
}

bool file_document(document_block& b) {
  PWS* task = current_pws();
  const bool is_taken = !task->has(flag::jump);  // what was typed last, by the functions of its field
  const bool filed = file_as_asked(b);
  if (!filed && is_taken) task->lower(flag::changed);  // else they would take it once more
  // Cleared after a refusal too, or a later plain F10 would still copy or memorize.
  b.memorize_key = b.stay_key = b.copy_key = false;
  return filed;
}

// A button names the key that it stands for as its argument.
bool save_key(document_block& b) {
  // Function keys are numbered in a row, so F1 + 9 is F10: Ctrl-F10 memorizes and Alt-F10 copies.
  constexpr int memorize = key::ctrl_f1 + 9, copy = key::alt_f1 + 9, stay = key::f11;
  constexpr std::uint32_t flags = message::caution | message::expected;
  const PWS* task = current_pws();
  const int pressed = task->call_argument ? task->call_argument : task->last_key;
  b.memorize_key = pressed == memorize;
  // Kinds with `save_keys_stay` keep the document on the screen after any of these keys.
  b.stay_key = pressed == stay || b.kind->save_keys_stay;
  const char* const own_question = b.screen ? b.kind->asks_to_copy : nullptr;
  // A No to the general question still files, only without a copy. A No to the kind's own question
  // files nothing.
  b.copy_key = pressed == copy && ask_yes_no(flags, own_question ? own_question : "Copy this record", 10, 20);
  if (pressed == copy && own_question && !b.copy_key) return false;  // he wasn't sure: it isn't filed either
  return file_document(b);
}
