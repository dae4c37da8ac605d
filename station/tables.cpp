/*
 * Finds the tables and indexes that the station works with and holds them in the global record, by
 * table slot and database, beside what the company's settings record says. Keeping starts with
 * keep_tables, which opens those of the company; databases reported later follow through
 * database_opened. Settings can name a record by its number, which is looked up through the kept
 * indexes, so the tables must be open before the settings are read. A hash of the settings record
 * tells later whether it has to be read again.
 */
#include "tables.h"
#include "bookkit/bookkit.h"
#include "bookkit/company.h"
#include "corekit/corekit.h"
#include "global_record.h"
#include "keytrees/keytrees.h"
#include "printers/printers.h"
#include "record/record.h"
#include "rightskit/rightskit.h"
#include "tables/defaults.h"
#include "task_blocks.h"
#include "task_flags.h"
#include "textops/textops.h"

static global_record& global = *get_global_record();

// The order of rows is free, as each is stored under its own slot. A name may serve two slots:
// "ko" and "nv" are looked up, and their indexes opened, once for each.
static constexpr struct {
  table_slot slot;
  const char* name;
} kept[] = {{T_NAME, "name"},
            {T_CUSTOMER, "ar"},
            {T_VENDOR, "ap"},
            {T_EMPLOYEE, "emp"},
            {T_USER, "users"},
            {T_GL, "gl"},
            {T_JOB, "job"},
            {T_ITEM, "inventory"},
            {T_AUX, "inventoryaux"},
            {T_LOT, "lot"},
            {T_ORDER, "ko"},
            {T_SEED_ORDER, "ko"},
            {T_INVOICE, "nv"},
            {T_SEED_INVOICE, "nv"},
            {T_BQ, "bq"},
            {T_VB, "vb"},
            {T_TJ, "tj"},
            {T_JN, "jn"},
            {T_CD, "cd"},
            {T_CR, "cr"},
            {T_PY, "py"},
            {T_TICKET, "timeticket"},
            {T_WAGE, "wage"},
            {T_PROCESS, "process"},
            {T_CONTRACT, "contract"},
            {T_SALES_CONTRACT, "sales contract"},
            {T_CODE, "code"},
            {T_AUDIT, "ee"},
            {T_XREF, "xref"},
            {T_MEMORIZE, "memorize"},
            {T_SCHEDULE, "schedule"},
            {T_REP_VARS, "rep vars"},
            {T_AGRONOTE, "agronote"}};
// Catches a row too few or too many, but not a slot that is named twice in place of another.
static_assert(std::size(kept) == TABLE_COUNT);

static std::atomic<bool> keeps_tables{false};

static void open_tables(int db) {
  const flag_scope quiet(current_pws(), flag::quiet);
  for (const auto& k : kept) {
    table_entry& entry = global.tables[k.slot][db];
    entry.number = static_cast<std::uint16_t>(dadfil(db, k.name));
    for (int n = 1; n <= most_indexes; ++n) {
      // Indexes of an earlier opening go first, so this can run again for the same database. A
      // table that isn't found has number 0 and null indexes, which users of the entry must test
      // for.
      mem_free(entry.index[n]);
      entry.index[n] = entry.number ? ixopen(db, entry.number, n) : nullptr;
      if (entry.index[n]) entry.index[n]->owner = nullptr;
    }
  }
}

// The record manager tells of each one; programs that only work with a file need none of this.
void database_opened(int db) {
  // A company of the other family would take over tables that aren't its own.
  if (keeps_tables && db < temporary_slot && !is_of_other_family(db)) open_tables(db);
}

bool take_family(int db, const std::string& libraries) {
  constexpr std::uint8_t seed_family = 0x80, floral_family = 0x20;
  const std::string family = company_family(db);
  const bool seed = family == "seed";
  // Both bits go first, or a company without a family would keep those of the one before.
  global.seed_mode &= ~(seed_family | floral_family);
  global.seed_mode |= seed ? seed_family : family == "floral" ? floral_family : 0;
  const task_block& seed_support = task_blocks[static_cast<int>(task_block_order::grkit)];
  if (seed && seed_support.start) seed_support.start();  // this task is older than the company
  // For "seed" this opens $seed$.lib in that folder. Without a family or a folder nothing needs
  // opening, which counts as success.
  return family.empty() || libraries.empty() || kelopen((libraries + "$" + family + "$.lib").c_str());
}

void keep_tables() {
  keeps_tables = true;
  open_tables(company_slot);
}

// The address of a record that a setting names by its number, 0: none.
static std::uint64_t named_record(const record_buffer* settings, const char* keyword, table_slot table) {
  char name[100];
  mem_block* by_number = global.tables[table][company_slot].index[1];
  if (!by_number || !get_setting(settings, -1, keyword, name)) return 0;
  std::uint8_t key[most_key_bytes + 8] = {};
  put_key_text(key, by_number, 1, name);
  // The search overwrites the key with that of the record it found, which may be just a neighbour.
  // Only the copy shows whether the first 20 bytes, the number, are those asked for.
  const std::vector<std::uint8_t> wanted(key, key + index_sig(by_number));
  const mlDMA found = ixbest(company_slot, by_number, key);
  constexpr int name_bytes = 20;
  return found && !std::memcmp(key, wanted.data(), name_bytes) ? found : 0;
}

// The workstation's word counts before the company's.
static void take_path(const record_buffer* settings, const char* keyword, char (&to)[260], const char* end) {
  char told[260] = "";
  if (!get_station_setting(keyword, told, sizeof told))
    get_setting(settings, -1, keyword, told, sizeof told - 1);
  std::string path = told;
  // With "/" as the end, "/photos" becomes "/photos/". An empty end is always there already, so a
  // program's path stays as it is, and an empty path stays empty.
  if (!path.empty() && !path.ends_with(end)) path += end;
  text_copy_max(to, path.c_str(), sizeof to - 1);
}

static std::atomic<std::size_t> settings_read;  // their hash

static std::size_t hash_of(const record_buffer* r) {
  return std::hash<std::string_view>{}(
      {reinterpret_cast<const char*>(r->record), static_cast<std::size_t>(head_of(r)->length)});
}

void follow_company_settings() {
  // 0 means that no settings were read yet, so there is nothing to follow.
  if (!settings_read) return;
  const record_ptr settings(rcone(company_slot, defaults::record));
  if (settings && hash_of(settings.get()) != settings_read) read_company_settings();
}

void read_company_settings() {
  const record_ptr settings(rcone(company_slot, defaults::record));
  // An unreadable record leaves all former values and the old hash in place.
  if (!settings) return;
  settings_read = hash_of(settings.get());
  take_path(settings.get(), "PHOTO FOLDER", global.picture_folder, "/");
  take_path(settings.get(), "PDF FOLDER", global.pdf_folder, "/");
  take_path(settings.get(), "PDF READER", global.pdf_reader, "");
  take_settings(settings.get());
  take_screen_fonts(settings.get());
  const auto is_on = [&](const char* keyword, char usual = 'N') {
    char value[100] = "";
    // The usual value counts only where the keyword is missing: PLAIN TYPING is on without an
    // entry, but off with "N" or an empty one.
    return get_setting(settings.get(), -1, keyword, value) ? *value == 'Y' || *value == 'y' : usual == 'Y';
  };
  constexpr struct {
    const char* keyword;
    std::uint32_t bit;
  } options[] = {{"PERIOD OVERRIDE", option_bit::file_outside_period},
                 {"OWN EMPLOYEES ONLY", option_bit::own_employees_only},
                 {"KIND FILTER", option_bit::name_kind_filter},
                 {"SHARPENING", option_bit::serial_service}};
  // Gathered here and stored once, so that other tasks don't meet half the options.
  std::uint32_t on = 0;
  for (const auto& o : options) on |= is_on(o.keyword) ? o.bit : 0;
  global.option_flags = on;
  global.sharpening = is_on("SHARPENING");
  global.plain_typing = is_on("PLAIN TYPING", 'Y');
  global.quiet_keys = is_on("QUIET KEYS");
  global.implied_decimals = is_on("IMPLIED DECIMALS");
  global.default_centre = named_record(settings.get(), "DEFAULT CENTRE", T_GL);
  global.default_location = named_record(settings.get(), "DEFAULT LOCATION", T_AUX);
  constexpr std::uint16_t value_added_tax = 2;
  global.tax_regime = is_on("VAT") || is_on("GST") ? value_added_tax : 0;
}
