// The item list for those outside the screen: a search for words, and rows that another party sends.
#include "conduit/conduit.h"
#include "dataset/dataset.h"
#include "items.h"
#include "platform/heaps.h"

using namespace get;

// For "corn,!bt,$90" the main text is CORN and the terms are BT, marked as always tested, and 90.
// A '$' in front of it all makes the main text optional; `!main_needed` is then 1 and skips that
// sign.
word_search::word_search(const std::string& request) : main_needed(!request.starts_with('$')) {
  constexpr std::size_t most_terms = 20;
  const std::vector<std::string> parts = split(request.substr(!main_needed), ',');
  main = in_capitals(trimmed(cut(parts[0], 99)));
  for (std::size_t n = 1; n < parts.size() && terms.size() < most_terms; ++n) {
    term t{.text = in_capitals(trimmed(parts[n])), .always_tested = false};
    for (; t.text.starts_with('!') || t.text.starts_with('$'); t.text.erase(0, 1))
      t.always_tested |= t.text[0] == '!';
    if (!t.text.empty()) terms.push_back(t);
  }
}

// Keys have no blanks.
bool word_search::fits_key(index_handle index, const std::uint8_t* bytes) const {
  // Looks at the first segment alone. With a main text the terms aren't tried here; with neither
  // main text nor terms no key fits.
  const std::string_view key(reinterpret_cast<const char*>(bytes), key_bytes(index_of(index).segments[0]));
  const auto is_in_key = [&](const std::string& text) {
    char wanted[most_key_bytes + 8];
    const int length = put_key_text(wanted, index, 1, text.c_str());
    return key.find(wanted, 0, length) != std::string_view::npos;
  };
  return main.empty() ? std::ranges::any_of(terms, is_in_key, &term::text) : is_in_key(main);
}

// A term that is found spares those behind it, up to the next one marked '!'.
bool word_search::fits(record_buffer* r) const {
  if (main_needed && !main.empty() && !record_holds_text(r, main.c_str())) return false;
  // Without terms, passing the main test is enough.
  bool found = terms.empty();
  for (const term& t : terms)
    if (!found || t.always_tested) found = record_holds_text(r, t.text.c_str());
  return found;
}

record_ptr get::reply_of_caller(const std::string& text) {
  const flag_scope as_it_was(current_pws(), flag::keep_locked, current_pws()->has(flag::keep_locked));
  record_ptr r(rctmp());
  conduit_block block{conduit_kind::directory_request, text.c_str(),
                      static_cast<std::uint32_t>(text.size() + 1), global.conduit_handle};
  // From here on the block's text and length are those of the reply.
  if (!r || send_block(&block)) return r;
  const int length = static_cast<int>(block.length);
  // Grows the empty record by the difference to the reply's length. The copy is made only if the
  // record got that size, or it would run over the end.
  rcxpd(0, r.get(), r->record + sizeof(record_head), length - head_of(r.get())->length, nullptr);
  if (head_of(r.get())->length == length) {
    std::memcpy(r->record, block.text, length);
    // The address belongs to the sender's files, so the copy mustn't pass for a record on file
    // here.
    head_of(r.get())->address = 0;
  }
  heap_free(global.shared_heap, const_cast<char*>(block.text));
  return r;
}

void world_inventory_dir() {
  PWS* task = current_pws();
  const std::string text = cut(trimmed(text_in(record_ref(0), task->curprompt + 1, task->curline)), 199);
  if (!text.empty()) item_pick_list({item_look_up::mark_only}, text);
}

void make_dir_record(const char* request, int mode) {
  constexpr int build_now = 1;
  PWS* task = current_pws();
  if (!task->task_database) select_database(company_slot);
  const flag_scope outside(task, flag::directory_mode);
  if (mode == build_now) item_pick_list({}, request);
  task->pick_list.flags |= pick_flag::served_outside;
  // Signalled last, so that whoever waits for it finds the list built and marked.
  signal_event(task->directory_event);
}

// Nothing is told while nobody is signed on.
std::string answer_directory_request(const char* request) {
  if (!*global.user_name) return "";
  PWS* task = current_pws();
  task->raise(flag::directory_reply);
  make_dir_record(request, 1);
  const record_ptr r(rctmp());
  if (!r) return "";
  // Each column becomes one field, its rows joined by the byte FF: "A1" and "B2" give "A1", FF,
  // "B2".
  for (int column = 0; column < task->pick_list.column_count; ++column) {
    std::string cells;
    for (const pick_row& row : task->pick_list.rows) {
      const std::string cell = as_plain_text(row.cells[column].c_str());
      cells += (cell.empty() && !column ? " " : cell) + '\xFF';  // an empty first cell would end the list
    }
    // Takes off the separator behind the last row.
    if (!cells.empty()) cells.pop_back();
    occ_put_text(r.get(), column + 1, 0, cells.c_str());
  }
  // The length goes along because the bytes of a record may hold zeros, at which a plain C string
  // would end.
  return {reinterpret_cast<const char*>(r->record), static_cast<std::size_t>(head_of(r.get())->length)};
}
