// Voiding, un-voiding and deleting the document on the screen.
#include "alerts/alerts.h"
#include "background.h"
#include "bookkit/bookkit.h"
#include "inside.h"
#include "postings/postings.h"
#include "record/keeping.h"
#include "records.h"
#include "rightskit/rightskit.h"
#include "screen/screen.h"
#include "shares/shares.h"
#include "tables/ee.h"
#include "tables/jn.h"
#include "tables/memorize.h"
#include "tables/tj.h"

namespace {

// The document stays, with its journal record and one that reverses it; neither counts.
bool write_void(filing& f) {
  const document_block& b = f.notes;
  record_buffer* const links = linking(f, f.record);
  log_stored_version(f, ee::action::voided);
  if ((b.kind->unpost && !b.kind->unpost(f, undo::void_it)) || !delete_later_journals(f)) return false;
  // Deleting occurrence 2 moves the next one down, so a list of four links loses its second place
  // three times. Link 1, the document's own journal, stays, and place 2 is then free for the
  // reversal.
  while (b.kind->journal && occ_count_values(links, journal_links) > 1)
    occ_delete_value(links, journal_links, 2);
  if (f.journal) {
    const mlDMA reversal = tj_void(b.database, f.journal.get());
    if (!reversal) return false;
    occ_put_value(links, journal_links, 2, reversal);
    if (b.kind->voided && !b.kind->voided(f)) return false;
  }
  if (f.entry) {
    put_flags(f.entry.get(), jn::fixed::flags, jn::flags::voided, true);
    if (!rcwrtd(b.database, f.entry)) return false;
  }
  store_flags(f, flags_in(b, f.record.get()) | voided_flag);
  count_template_use(f, -1, 0);
  // The record goes last, when its links and flags are complete, so one write takes them all.
  return rcwrtd(b.database, f.record);
}

// What was memorized of it would stand for whatever document gets its place in the file.
bool forget_template(int db, mlDMA document) {
  const index_handle index = get_global_record()->tables[T_MEMORIZE][db].index[memorize::index::document];
  record_ptr r = index ? lock_of(db, T_MEMORIZE, index_cursor(db, index).is(document).first()) : nullptr;
  if (!r) return true;
  occ_put_value(r.get(), memorize::value::document, 0, 0);
  return rcwrtd(db, r);
}

// Whatever hangs on the document goes before its own record does, and the first step that fails
// ends it with false. The journal is released to tj_delete, so f.journal is empty from there on.
bool write_delete(filing& f) {
  const document_block& b = f.notes;
  log_stored_version(f, ee::action::deleted);
  if ((b.kind->unpost && !b.kind->unpost(f, undo::remove)) || !delete_later_journals(f)) return false;
  if (f.journal && !tj_delete(b.database, f.journal.release())) return false;
  if (f.entry && !rcdel(b.database, f.entry)) return false;
  // write_void has already taken a voided document off the count. Deleting it must not do so
  // twice.
  if (!is_voided(b, f.old_record.get())) count_template_use(f, -1, 0);
  return forget_template(b.database, f.address) && rcdel(b.database, f.record);
}

// Fills a filing from the stored version, not from the screen, and runs `write` on it inside
// all_or_nothing. As `write` is a template argument, each instance is a plain function that fits
// `run` in the table below.
template <bool (*write)(filing&)>
bool undo_stored(document_block& b) {
  return all_or_nothing(b.database, [&] {
    filing f{b};
    f.address = b.doc_address;
    f.leaves = true;
    read_stored_version(f);
    // The order matters: costs_anew looks at the books as they are once `write` has changed them,
    // and any false on the way makes the whole undertaking fail.
    return f.record && write(f) && (!b.kind->costs_anew || b.kind->costs_anew(f)) &&
           note_shares(b.database, f.address, f.old_record.get());
  });
}

// It is filed again as it was stored, whatever has been typed over it.
bool unvoid(document_block& b) {
  put_on_screen(b);
  show_mode(b, "Un-Voiding...");
  const field flags = prompt_field(b.common.flags);
  const std::string voided = flags.text();
  // The voided flag is gone from the field just while begin_filing runs. The saved text goes back
  // before posting, so the screen still shows a voided document if post_document fails.
  flags.put(codes_with_flags(*b.kind, flags_in_codes(*b.kind, voided) & ~voided_flag, voided));
  filing f = begin_filing(b);
  flags.put(voided);
  // let_others_follow (followers.cpp) goes by this: it takes back no cost of a set when a document
  // returns.
  f.unvoiding = true;
  return post_document(f);
}

// `letter` is what the questions answer with, `verb` goes into the question about the period, and
// `mode` is shown during the work.
constexpr struct choice {
  char letter;
  deed what;
  const char *verb, *mode;
  bool (*run)(document_block&);
} choices[] = {
    {'V', deed::void_it, "void", "Voiding...", undo_stored<write_void>},
    {'U', deed::unvoid, "unvoid", "Un-Voiding...", unvoid},
    {'D', deed::remove, "delete", "Deleting...", undo_stored<write_delete>},
};
// The void row has to stay the first of the table, since may_void and void_document use it without
// any question.
constexpr const choice& voiding = choices[0];

// 'Q' is in no row of `choices`. It stays when a confirmation is declined, and ask_what then
// returns nullptr, which void_or_delete takes as "do nothing".
char asked_letter(document_block& b) {
  char letter = 'Q';
  if (is_voidable(b))
    (is_voided(b, b.working_record) ? ask_unvoid_choice : ask_void_choice)(&letter);
  else if (!b.kind->confirms_delete)
    ask_delete_choice(&letter);
  else if (b.kind->confirms_delete(b))
    letter = 'D';
  return letter;
}

const choice* ask_what(document_block& b) {
  const char letter = asked_letter(b);
  const auto chosen = std::ranges::find(choices, letter, &choice::letter);
  return chosen == std::end(choices) ? nullptr : chosen;
}

// The day on which it stands in the books counts, not one that was typed over it.
bool allowed(document_block& b, const choice& chosen) {
  const std::uint16_t day =
      b.stored_tj ? day_in(b.stored_tj, tj::fixed::date) : prompt_field(b.common.date).day();
  // The period matters just to kinds with a journal, and there to documents that post something.
  // Such a document from a day outside it needs period_allows to agree.
  if (b.kind->journal && !posts_nothing(b, flags_in(b, b.working_record)) && outside_period(day) &&
      !period_allows(b, "Date is outside current period", chosen.verb, alert::refusal))
    return false;
  const bool granted = chosen.letter != 'D' ? has_right(b, may::void_document)
                                            : is_scripted() || has_right(b, b.kind->delete_right);
  // `prepare` stands last, so it runs when right, links and lock have already been found in order.
  return granted && linked_are_free(b) && !is_taken_over(b) &&
         (!b.kind->prepare || b.kind->prepare(b, chosen.what));
}

bool carry_out(document_block& b, const choice& chosen) {
  show_mode(b, chosen.mode);
  redisplay();
  if (!chosen.run(b)) return tell_unchanged(b, "Change:", "Nothing was changed.");
  // The browse key and the pick list were made before the change and may still lead to a document
  // that is gone.
  std::ranges::fill(b.seek.browse_key, 0);
  current_pws()->pick_list.flags &= ~pick_flag::still_valid;
  go_on_with_blank(b);
  return true;
}

// Runs `action` with the document locked. One that was only shown is so again when nothing has come of it.
bool with_lock(document_block& b, const std::function<bool()>& action) {
  await_filing(b, "The previous record is still filing...");
  const bool was_only_shown = !b.stored_loaded;
  const mlDMA shown = b.doc_address;
  if (was_only_shown && !hold_for_change(b)) return false;
  // On success the change isn't ended here. carry_out has moved on to a blank by then, but after
  // may_void the document is still held.
  if (action()) return true;
  // A document that was being changed already stays as it is when the action fails, with whatever
  // has been typed.
  if (was_only_shown) {
    end_change(b);
    show_document(b, shown);
  }
  return false;
}

}

void void_or_delete(document_block& b) {
  // Where voiding is the first question, the right to void is enough to begin. Otherwise the
  // kind's right to delete joins the mask. allowed() checks again once the choice is known.
  const bool asks_void_first = is_voidable(b) && !seed_mode();
  const std::uint32_t to_begin = may::void_document | (asks_void_first ? 0 : b.kind->delete_right);
  if ((!is_scripted() && !has_right(b, to_begin)) || !b.working_record) return;
  if (b.kind->may_undo && !b.kind->may_undo(b)) return;
  with_lock(b, [&] {
    const choice* chosen = ask_what(b);
    return chosen && allowed(b, *chosen) && carry_out(b, *chosen);
  });
}

// Makes the checks of voiding and changes nothing in the books.
bool may_void(document_block& b) {
  return b.working_record && with_lock(b, [&] {
           if (is_voided(b, b.working_record)) return refuse_filing("Document already voided");
           return allowed(b, voiding);
         });
}

// Voids without a question and without the checks of allowed(), which are may_void's part. One
// that is voided already gives false.
bool void_document(document_block& b) {
  return b.working_record &&
         with_lock(b, [&] { return !is_voided(b, b.working_record) && carry_out(b, voiding); });
}
