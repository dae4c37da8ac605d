// Reading pictures, keeping them in the sizes that are shown, and painting them.
#include "pictures.h"

#include <unordered_map>

#include "bookkit/company.h"
#include "corekit/corekit.h"
#include "global_record.h"
#include "kelhue/kelhue.h"
#include "keytrees/keytrees.h"
#include "platform/whole_files.h"
#include "prompt_entry.h"
#include "record/record.h"
#include "screen.h"
#include "slotio/slotio.h"
#include "station/station.h"
#include "textops/textops.h"

static global_record& global = *get_global_record();

using image = std::shared_ptr<picture>;  // nobody changes it once it is shared

struct picture_entry {
  // Where it comes from: a file, or a record of an open database
  std::string path;
  std::int64_t changed_at = 0;
  std::atomic<std::uint32_t> checked_at{0};
  int database = 0;
  std::uint32_t database_hash = 0;
  mlDMA address = 0;

  int width = 0, depth = 0;        // as drawn
  int density = 1;                 // stored pixels for each of these
  int x_offset = 0, y_offset = 0;  // in its prompt, in pixels of the design
  int width_percent = 100, depth_percent = 100;
  int opacity = 255;
  bool leaves_out = false;
  colour left_out = 0;

  // Guarded by `shelf`
  struct size {
    int width, depth;
    image pixels;
  };
  image original;
  std::vector<size> sizes;
  std::uint64_t used = 0;
};

namespace {

constexpr std::size_t most_file_bytes = 256 << 20, room = 128 << 20;  // bytes of pixels kept
constexpr int picture_type = 2048, directory_table = 1, picture_field = 20;
enum fixed_place {
  density = -16,
  width_percent = -18,
  depth_percent = -20,
  kind = -22,
  length = -26,
  x_place = -28,
  y_place = -30
};

owner_lock shelf;  // held for moments, never while something is read or painted
std::unordered_map<std::string, std::unique_ptr<picture_entry>> entries;
std::vector<std::unique_ptr<picture_entry>> replaced;
std::size_t kept_bytes;
std::uint64_t uses;

// Names --------------------------------------------------------------------------------------------------

struct picture_name {
  std::string name, as_told;  // the name in capitals
  int type = 1, opacity = 255;
  bool leaves_out = false;
  colour left_out = 0;
};

bool is_file(const std::string& name) {
  return name.find_first_of(".\\") != std::string::npos || (name.size() > 1 && name[1] == ':');
}

// What stands behind the name, or behind a file's ending: a type, a kind (which the picture tells itself), a
// transparency.
picture_name read_name(const char* told, int type) {
  char upper[260];
  told += std::strspn(told, " ");
  text_upper(text_copy_max(upper, told, 259));
  picture_name read{.name = upper, .as_told = told, .type = type};
  const std::size_t ending = read.name.rfind('.');
  const std::size_t options = read.name.find_first_of("([/", ending == std::string::npos ? 0 : ending);
  if (options == std::string::npos) return read;
  const std::string behind = read.name.substr(options);
  read.name.resize(options);
  while (!read.name.empty() && read.name.back() == ' ') read.name.pop_back();
  read.as_told.resize(read.name.size());
  if (const std::size_t at = behind.find('('); at != std::string::npos)
    read.type = std::max(std::atoi(behind.c_str() + at + 1), 1);
  if (const std::size_t at = behind.find('/'); at != std::string::npos) {
    const char* value = behind.c_str() + at + 1;
    if (!std::strncmp(value, "T=", 2)) value += 2;
    value += std::strspn(value, " ");
    if (*value >= '0' && *value <= '9') {
      if (const int percent = std::atoi(value); percent > 0)
        read.opacity = std::min(percent, 100) * 255 / 100;
    } else if (*value) {
      read.leaves_out = true;
      read.left_out = plain_colour(trans_color(value));
    }
  }
  return read;
}

// Reading ------------------------------------------------------------------------------------------------

// The bytes of a stored picture are the last field of its record, to the end.
std::string stored_bytes(const record_buffer* r) {
  const record_head* head = head_of(r);
  const char *text = reinterpret_cast<const char*>(r->record) + head->texts,
             *end = reinterpret_cast<const char*>(r->record) + head->length;
  for (int field = 1; field < picture_field; ++field) {
    const void* next = text < end ? std::memchr(text, 0, end - text) : nullptr;
    if (!next) return {};
    text = static_cast<const char*>(next) + 1;
  }
  const std::size_t there = end - text;
  const auto told = static_cast<std::uint32_t>(fixed_int(r, length, 4));
  return {text, told && told < there ? told : there};
}

image open_image(const std::string& bytes) {
  picture* p = bytes.empty() ? nullptr : open_picture(bytes.data(), bytes.size());
  return p ? image(p, destroy_picture) : nullptr;
}

bool same_database(const picture_entry& e) {
  const database_slot& slot = global.slots[e.database];
  return slot.number && slot.name_hash == e.database_hash;
}

image read_original(const picture_entry& e) {
  if (!e.path.empty()) return open_image(read_whole(e.path, most_file_bytes));
  if (!same_database(e)) return nullptr;
  const record_ptr r(rcredf(e.database, e.address, directory_table));
  return r ? open_image(stored_bytes(r.get())) : nullptr;
}

bool find_file_of(picture_entry& e, const std::string& name) {
  e.path = find_named_file(name, {company_folder(company_slot), global.base_folder, global.picture_folder});
  e.changed_at = disk_changed_at(e.path.c_str());
  return !e.path.empty();
}

// The directory's keys are a name, a type and a sub-type. A stored name may go on with options.
mlDMA find_record(int db, const std::string& name, int type, bool exact = false) {
  constexpr int name_bytes = 30;
  mem_block* directory = global.slots[db].dd_index[1];
  if (!directory || !index_of(directory).root) return 0;
  char key[most_key_bytes + 8] = {}, sought[2 * name_bytes] = {};
  const int typed = put_key_text(key, directory, 1, name.c_str());
  std::memcpy(sought, key, name_bytes);
  put_key_number(key, directory, 2, picture_type);
  put_key_number(key, directory, 3, type);
  char numbers[4];
  std::memcpy(numbers, key + name_bytes, sizeof numbers);
  for (mlDMA found = ixbest(db, directory, key); found; found = ixstep(db, directory, key, 1)) {
    if (std::memcmp(key, sought, typed)) return 0;
    const char next = typed < name_bytes ? key[typed] : 0;
    if (!std::memcmp(key + name_bytes, numbers, sizeof numbers) &&
        (exact ? !next : std::strchr("([/", next) != nullptr))
      return found;
  }
  return 0;
}

bool find_stored(picture_entry& e, const picture_name& wanted) {
  const int first = current_pws()->task_database ? 1 : library_slot;
  for (int db = next_database(first); db; db = next_database(db + 1)) {
    const mlDMA found = find_record(db, wanted.name, wanted.type);
    const record_ptr r(found ? rcredf(db, found, directory_table) : nullptr);
    if (!r) continue;
    const auto percent = [&](int place) {
      const auto stored = fixed_int(r.get(), place, 2);
      return stored > 0 && stored <= 200 ? static_cast<int>(stored) : 100;
    };
    e.database = db;
    e.database_hash = global.slots[db].name_hash;
    e.address = found;
    e.x_offset = static_cast<std::int16_t>(fixed_int(r.get(), x_place, 2));
    e.y_offset = static_cast<std::int16_t>(fixed_int(r.get(), y_place, 2));
    e.density = std::clamp(static_cast<int>(fixed_int(r.get(), density, 2)), 1, 16);
    e.width_percent = percent(width_percent);
    e.depth_percent = percent(depth_percent);
    char left_out[60];
    if (!wanted.leaves_out && *text_copy_max(left_out, occ_text(r.get(), 2, 1), 59)) {
      e.leaves_out = true;
      e.left_out = plain_colour(trans_color(left_out));
    }
    return true;
  }
  return false;
}

// A file may have been replaced, and another company may have been opened where this one was.
bool still_stands(picture_entry& e) {
  if (e.path.empty()) return same_database(e);
  const std::uint32_t now = clock_ms();
  if (now - e.checked_at < 2000) return true;
  e.checked_at = now;
  return disk_changed_at(e.path.c_str()) == e.changed_at;
}

// Keeping ------------------------------------------------------------------------------------------------

std::size_t bytes_of(const image& i) {
  const box b = extent_of(i.get());
  return std::size_t{4} * b.width * b.depth;
}

void drop_pixels(picture_entry& e) {
  if (e.original) kept_bytes -= bytes_of(e.original);
  for (const auto& s : e.sizes) kept_bytes -= bytes_of(s.pixels);
  e.original = nullptr;
  e.sizes.clear();
}

// Makes room: what was painted longest ago goes first.
void keep_within_room(const picture_entry* but) {
  while (kept_bytes > room) {
    picture_entry* oldest = nullptr;
    for (const auto& [name, e] : entries)
      if (e.get() != but && e->original && (!oldest || e->used < oldest->used)) oldest = e.get();
    if (!oldest) return;
    drop_pixels(*oldest);
  }
}

image leave_out(const image& from, colour c) {
  const box b = extent_of(from.get());
  picture* made = stretch_picture(from.get(), b.width, b.depth);
  if (!made) return from;
  const std::uint32_t pixel = red_of(c) << 16 | green_of(c) << 8 | blue_of(c);
  std::uint32_t* at = pixels_of(made);
  for (std::uint32_t* const end = at + std::size_t{1} * b.width * b.depth; at < end; ++at)
    if ((*at & 0xFFFFFF) == pixel) *at = 0;
  return image(made, destroy_picture);
}

image original_of(picture_entry& e) {
  {
    lock_scope hold(shelf);
    e.used = ++uses;
    if (e.original) return e.original;
  }
  image read = read_original(e);
  if (!read) return nullptr;
  if (e.leaves_out) read = leave_out(read, e.left_out);
  lock_scope hold(shelf);
  if (!e.original) {
    e.original = read;
    kept_bytes += bytes_of(read);
    keep_within_room(&e);
  }
  return e.original;
}

image pixels_at(picture_entry& e, int width, int depth) {
  if (width == e.width * e.density && depth == e.depth * e.density) return original_of(e);
  {
    lock_scope hold(shelf);
    e.used = ++uses;
    for (const auto& s : e.sizes)
      if (s.width == width && s.depth == depth) return s.pixels;
  }
  const image from = original_of(e);
  picture* p = from ? stretch_picture(from.get(), width, depth) : nullptr;
  if (!p) return nullptr;
  const image made(p, destroy_picture);
  lock_scope hold(shelf);
  if (e.sizes.size() >= 4) {  // a window that is being resized asks for ever new ones
    kept_bytes -= bytes_of(e.sizes.front().pixels);
    e.sizes.erase(e.sizes.begin());
  }
  e.sizes.push_back({width, depth, made});
  kept_bytes += bytes_of(made);
  keep_within_room(&e);
  return made;
}

// Sizes and painting ---------------------------------------------------------------------------------------

int zoomed(int scale, int percent, int length) {
  return static_cast<int>(std::int64_t{scale ? scale : 100} * percent * length / 10000);
}

bool on_paper(const PWS* task) {
  return task->output_dc &&
         (task->output_dc == task->printer_dc || task->output_dc == task->printer_measure_dc);
}

bool put_entry(device_context* dc, picture_entry& e, box where, bool paper = false) {
  constexpr int largest_screen = 32 << 20;  // pixels; a text may ask for gigabytes of them
  if (!paper && std::int64_t{where.width} * where.depth > largest_screen) return false;
  // Paper has finer dots than the size tells: the printer stretches.
  const image pixels = paper ? original_of(e) : pixels_at(e, where.width, where.depth);
  if (pixels) put_picture(dc, where, pixels.get(), {.opacity = e.opacity});
  return pixels != nullptr;
}

}

picture_entry* find_picture(const char* told, int type, bool for_paper) {
  picture_name wanted = read_name(told, type);
  const bool file = is_file(wanted.name);
  if (file) wanted.type = 1;
  if (wanted.name.ends_with(".BMP") && !for_paper && !wanted.leaves_out && wanted.opacity == 255) {
    wanted.leaves_out = true;  // such files have no other way to tell where they are transparent
    wanted.left_out = plain_colour(global.palette[tone::light_gray]);
  }
  if (wanted.name.empty() || (global.ocean_off && wanted.name == "OCEAN")) return nullptr;
  std::string key = wanted.name + '(' + std::to_string(wanted.type) + '/' + std::to_string(wanted.opacity);
  if (wanted.leaves_out) key += '=' + std::to_string(wanted.left_out);
  picture_entry* known = nullptr;
  {
    lock_scope hold(shelf);
    if (const auto at = entries.find(key); at != entries.end()) known = at->second.get();
  }
  if (known && still_stands(*known)) return known;

  auto made = std::make_unique<picture_entry>();
  made->opacity = wanted.opacity;
  made->leaves_out = wanted.leaves_out;
  made->left_out = wanted.left_out;
  if (!(file && find_file_of(*made, wanted.as_told)) && !find_stored(*made, wanted)) return nullptr;
  const image original = original_of(*made);
  if (!original) return nullptr;
  const box b = extent_of(original.get());
  made->width = std::max(b.width / made->density, 1);
  made->depth = std::max(b.depth / made->density, 1);

  lock_scope hold(shelf);
  auto& place = entries[key];
  if (place && place.get() != known) {  // another task was quicker
    drop_pixels(*made);
    return place.get();
  }
  if (place) {  // prompts may still point to the one before
    drop_pixels(*place);
    replaced.push_back(std::move(place));
  }
  place = std::move(made);
  return place.get();
}

picture_entry* bitmap_wd(const char* name, std::uint16_t* width, std::uint16_t* depth) {
  trace_scope trace(361);
  picture_entry* e = find_picture(name);
  *width = static_cast<std::uint16_t>(e ? e->width : 0);
  *depth = static_cast<std::uint16_t>(e ? e->depth : 0);
  return e;
}

void scale_bitmap(picture_entry* e, int width, int depth) {
  trace_scope trace(671);
  if (e) pixels_at(*e, std::max(width, 1), std::max(depth, 1));
}

picture_room room_for(const picture_entry& e, const device_context* dc, const picture_size& told) {
  const device_size device = size_of(dc);
  std::int64_t width = told.width, depth = told.depth;
  const bool natural = width <= 0 && depth <= 0;
  if (natural) {
    width = e.width;
    depth = e.depth;
    if (told.on_paper) {
      width = width * device.per_inch_x / 96;
      depth = depth * device.per_inch_y / 96;
    }
  } else if (told.inches) {
    width = width * device.per_inch_x / 10000;
    depth = depth * device.per_inch_y / 10000;
  }
  if (width <= 0) width = depth * e.width / e.depth;
  if (depth <= 0) depth = width * e.depth / e.width;
  const auto shown = [&](std::int64_t length, int scale, int own_percent) {
    if (!told.on_paper) length = length * scale * (natural ? own_percent : 100) / 10000;
    return static_cast<int>(std::clamp<std::int64_t>(length, 1, 32767));
  };
  const int scale = std::min(told.scale_x, told.scale_y);
  return {shown(width, told.scale_x, e.width_percent), shown(depth, told.scale_y, e.depth_percent),
          shown(width, scale, e.width_percent), shown(depth, scale, e.depth_percent), told.on_paper};
}

void paint_picture(picture_entry& e, device_context* dc, int x, int y, const picture_room& room) {
  put_entry(dc, e,
            {x + (room.width - room.own_width) / 2, y + (room.depth - room.own_depth) / 2, room.own_width,
             room.own_depth},
            room.on_paper);
}

static int paint_centred(PWS* task, picture_entry& e, const prompt_descriptor& in, int across, int down) {
  const int width = zoomed(task->scale_y, across ? across : e.width_percent, e.width);
  const int depth = zoomed(task->scale_y, down ? down : e.depth_percent, e.depth);
  if (!task->has(flag::measuring))
    put_entry(task->output_dc, e,
              {in.x + (in.width - width) / 2, in.y + (in.depth - depth) / 2, width, depth});
  return e.width;
}

bool may_be_painted(const char* name) {
  return *name && !(current_pws()->has(flag::no_picture_files) && std::strpbrk(name, ".\\/"));
}

int paint_bitmap(const char* name, int x, int y, int width, int depth, int options) {
  trace_scope trace(359);
  PWS* task = current_pws();
  picture_entry* e =
      task->output_dc && may_be_painted(name) ? find_picture(name, 1, on_paper(task)) : nullptr;
  if (!e) return 0;
  lock_scope hold(task->dc_lock);
  if (const prompt_entry* p = task->has(flag::centre_pictures) ? task->entry(task->curprompt) : nullptr) {
    const bool given = options & picture_option::percent;
    return paint_centred(task, *e, p->mask, given ? width : 0, given ? depth : 0);
  }
  const bool unzoomed = options & picture_option::unzoomed || !text_compare_n_nocase("arrw_", name, 5) ||
                        !text_compare_n_nocase("rscrol", name, 6);
  const auto zoom = [&](int scale) { return unzoomed || !scale ? 100 : scale; };
  const picture_room room =
      room_for(*e, task->output_dc,
               {.width = width,
                .depth = depth,
                .inches = (options & ~picture_option::unzoomed) == picture_option::inches &&
                          !task->has(flag::device_pixels),
                .scale_x = zoom(task->scale_x),
                .scale_y = zoom(task->scale_y),
                .on_paper = on_paper(task)});
  if (!task->has(flag::measuring)) paint_picture(*e, task->output_dc, x, y, room);
  return room.width;
}

// Pictures of prompts --------------------------------------------------------------------------------------

namespace definition_field {
enum { picture = 89, x_offset = 92, y_offset = 93 };
}

static void place_picture(const PWS* task, prompt_entry& p, record_buffer* definition, int n) {
  const auto offset = [&](int field, int scale) {
    return static_cast<std::int16_t>(num_text_to_short(occ_text(definition, field, n)) *
                                     (scale ? scale : 100) / 100);
  };
  p.picture_x = offset(definition_field::x_offset, task->scale_x);
  p.picture_y = offset(definition_field::y_offset, task->scale_y);
}

void setup_bitmaps(record_buffer* definition) {
  trace_scope trace(360);
  const PWS* task = current_pws();
  for (int n = 1; n <= task->maxprompt; ++n) {
    prompt_entry* p = task->prompts[n - 1];
    if (!p) continue;
    std::fill(std::begin(p->pictures), std::end(p->pictures), nullptr);
    char name[260];
    text_copy_max(name, occ_text(definition, definition_field::picture, n), 259);
    if (!*name || *name >= 0x80) continue;
    for (int type = 1; type <= 3; ++type) p->pictures[type - 1] = find_picture(name, type);
    place_picture(task, *p, definition, n);
  }
}

// The definition is told too: the table of prompts is made anew from it when the window changes its size.
void put_picture(int n, const char* name) {
  enum { width_column = 95, depth_column = 96 };
  PWS* const task = current_pws();
  prompt_entry* const p = task->entry(n);
  if (!p || !task->screen_record) return;
  std::uint16_t width = 0, depth = 0;
  const bool is_one = *name && bitmap_wd(name, &width, &depth) && width && depth;
  picture_entry* const found = is_one ? find_picture(name) : nullptr;
  std::fill(std::begin(p->pictures), std::end(p->pictures), found);
  const int room_width = p->patch.width, room_depth = p->patch.depth;
  if (found && width * room_depth > depth * room_width) {
    p->picture_width = static_cast<std::int16_t>(room_width);
    p->picture_depth = static_cast<std::int16_t>(std::max(depth * room_width / width, 1));
  } else if (found) {
    p->picture_depth = static_cast<std::int16_t>(room_depth);
    p->picture_width = static_cast<std::int16_t>(std::max(width * room_depth / depth, 1));
  }
  const auto unzoomed = [](int pixels, int scale) {
    return std::to_string(pixels * 100 / (scale ? scale : 100));
  };
  occ_put_text2(task->screen_record, definition_field::picture, n, found ? name : "");
  occ_put_text2(task->screen_record, width_column, n, unzoomed(p->picture_width, task->scale_x).c_str());
  occ_put_text2(task->screen_record, depth_column, n, unzoomed(p->picture_depth, task->scale_y).c_str());
  prompt(prompt_op::normal, n);
}

void pokebitmaparrays(record_buffer* definition) {
  trace_scope trace(363);
  const PWS* task = current_pws();
  prompt_entry* p = task->curprompt ? task->prompts[task->curprompt - 1] : nullptr;
  if (p) place_picture(task, *p, definition, task->curprompt);
}

// Mode 1 is the plain picture, 2 and 3 those under the mouse and of the current prompt; where one lacks, the
// one before stands for it. 0x1000: pressed, so it lies a pixel further.
void display_bitmap(int prompt, int mode) {
  trace_scope trace(356);
  const PWS* task = current_pws();
  const prompt_entry* p = prompt > 0 && prompt <= most_prompts ? task->prompts[prompt - 1] : nullptr;
  if (!p || !task->output_dc || global.shutdown_state == 3 || task->has(flag::ended)) return;
  int which = std::clamp(mode & 0xFFF, 1, 3);
  while (which > 1 && !p->pictures[which - 1]) --which;
  picture_entry* e = p->pictures[which - 1];
  if (!e) return;
  const int pressed = mode & 0x1000 ? 1 : 0;
  const bool told = p->picture_width || p->picture_depth;  // and zoomed with the prompt
  const int zoom = told || !task->scale_y ? 100 : task->scale_y;
  const picture_room size =
      room_for(*e, task->output_dc,
               {.width = p->picture_width, .depth = p->picture_depth, .scale_x = zoom, .scale_y = zoom});
  lock_scope hold(current_pws()->dc_lock);
  put_entry(
      task->output_dc, *e,
      {p->patch.x + p->patch.frame_left + p->picture_x + zoomed(task->scale_x, 100, e->x_offset) + pressed,
       p->patch.y + p->patch.frame_top + p->picture_y + zoomed(task->scale_y, 100, e->y_offset) + pressed,
       size.width, size.depth});
}

// Frames and backgrounds of the main window ----------------------------------------------------------------

// The main program has a context there for all tasks. The menu comes back with its next paint.
static int paint_in_frame(const char* name, box where, bool on_ground) {
  static owner_lock frame;
  PWS* task = current_pws();
  const bool has_frame = global.frame_dcs[0];
  device_context* const dc = has_frame ? global.frame_dcs[0] : task->output_dc;
  picture_entry* const e = dc ? find_picture(name) : nullptr;
  if (!e) return 0;
  const lock_scope hold(has_frame ? frame : task->dc_lock);
  const picture_room size = room_for(*e, dc, {.width = where.width, .depth = where.depth});
  const box place{where.x, where.y, size.width, size.depth};
  if (on_ground) {
    set_clip(dc, nullptr);
    const clip_scope clip(dc);
    clip_to(dc, place);
    paint_background_hook(dc);
  }
  return put_entry(dc, *e, place) ? size.width : 0;
}

int paint_frame_bitmap(const char* name, int x, int y, int width, int depth) {
  trace_scope trace(357);
  return paint_in_frame(name, {x, y, width, depth}, false);
}

int paint_background_bitmap(const char* name, int x, int y, int width, int depth) {
  trace_scope trace(358);
  return paint_in_frame(name, {x, y, width + 1, depth + 1}, true);
}

// Storing --------------------------------------------------------------------------------------------------

mlDMA store_picture(int db, const char* name, int type, const std::string& bytes, const char* left_out,
                    int dense) {
  if (bytes.empty() || bytes.size() > most_file_bytes) return 0;
  char upper[260];  // as all names are looked up
  text_upper(text_copy_max(upper, name, 259));
  if (const mlDMA before = find_record(db, upper, type, true)) {
    record_ptr old(rcredlf(db, before, directory_table));
    if (!old || !rcdel(db, old)) return 0;
  }
  record_ptr r(rcalc(db, directory_table));
  if (!r) return 0;
  put_fixed_int(r.get(), -2, 2, picture_type);
  put_fixed_int(r.get(), -4, 2, type);
  put_fixed_int(r.get(), kind, 2, 1);
  put_fixed_int(r.get(), length, 4, static_cast<std::int64_t>(bytes.size()));
  put_fixed_int(r.get(), y_place, 2, 0);
  put_fixed_int(r.get(), density, 2, dense);
  occ_put_text(r.get(), 1, 1, upper);
  occ_put_text(r.get(), 2, 1, left_out);
  occ_put_text(r.get(), picture_field, 1, "?");
  auto* at = reinterpret_cast<std::uint8_t*>(const_cast<char*>(occ_text(r.get(), picture_field, 1)));
  std::uint8_t* gap = rcxpd(0, r.get(), at, static_cast<int>(bytes.size()) - 1, nullptr);
  if (!gap) return 0;
  std::memcpy(gap, bytes.data(), bytes.size());
  return rcwrtd(db, r);
}
