// Print statements, the page, and the system variables. Report output does the rest.
#include "batchrun/batchrun.h"
#include "picformat/picformat.h"
#include "printers/printers.h"
#include "program.h"
#include "rptout/rptout.h"
#include "runner/runner.h"
#include "textops/textops.h"

static report_area& area() { return *make_report_area(); }
static print_state& state() { return area().state; }

// Masks ----------------------------------------------------------------------------------------------------

// Between quotes and with a slash, a field shows a day number as its date. Before '^' a number counts the
// smallest units, of which there are no fractions.
static std::string text_for(std::string_view field, const zex_value& v) {
  if ((field[0] == '\'' || field[0] == '`') && field.find('/') != field.npos)
    if (const auto day = day_number_in(v)) {
      char date[20];
      const bool has_century = field.size() - std::count(field.begin(), field.end(), '/') >= 8;
      return !*day ? "" : has_century ? date_day_to_mmddyyyy(*day, date) : date_day_to_mmddyy(*day, date);
    }
  if (v.kind == zex_value::is_real && field.find('^') != field.npos) return whole_text(v.real);
  std::string text = v.as_text();
  std::replace(text.begin(), text.end(), '\xFF', ' ');
  return text;
}

// A value without commands is text: its braces print as they were typed.
static std::string with_text_braces(std::string text) {
  return text.find("{{") == text.npos ? as_data(std::move(text)) : text;
}

// On several rows a text could neither be sorted nor found.
static bool cells_take_whole_texts() { return area().to_spreadsheet || area().to_csv; }

static std::string filled(zex_program& p, const std::string& mask, const node& n, std::size_t first,
                          std::size_t end, bool in_report = false) {
  std::vector<zex_value> values;
  std::size_t room = longest_text;  // more doesn't go into the result
  for (std::size_t k = first; k < end; ++k) {
    zex_value& v = values.emplace_back(value_of(p, n.parts[k]));
    if (v.text.size() > room) v = v.text.substr(0, room);
    room -= v.text.size();
  }
  std::size_t next = 0;
  return fill_mask(
      mask.c_str(), longest_text,
      [&](std::string_view field) {
        const std::string text = next < values.size() ? text_for(field, values[next++]) : "";
        return in_report ? with_text_braces(text) : text;
      },
      in_report && cells_take_whole_texts() ? text_fields::whole : text_fields::cut);
}

// using(max, mask, out, value, ..., 0L)
static zex_value use_mask(zex_program& p, const node& n) {
  const int max = clamped(p, n.parts[0], 0, longest_text);
  const std::string text = filled(p, text_of(p, n.parts[1]), n, 3, n.parts.size() - 1).substr(0, max);
  assign(p, *n.parts[2], text);
  return text;
}

// Printing -------------------------------------------------------------------------------------------------

// What a program's own text has in double brackets is hidden. In a value they are text like any other, so
// that a description prints as it was typed: the program's are marked before its values come in.
constexpr char hides = 1, shows = 2;

static bool mark_brackets(std::string& mask) {
  bool any = false;
  for (std::size_t open = 0, close;
       (open = mask.find("[[", open)) != mask.npos && (close = mask.find("]]", open + 2)) != mask.npos;) {
    mask.replace(close, 2, 1, shows);
    mask.replace(open, 2, 1, hides);
    any = true;
  }
  return any;
}

static void cut_hidden(std::string& text) {
  for (std::size_t at; (at = text.find(hides)) != text.npos;)
    text.erase(at, std::min(text.find(shows, at), text.size() - 1) - at + 1);
}

static bool may_print(zex_program& p) { return !p.halted && need_destination("D"); }

zex_value print_text(zex_program& p, const node& n) {
  const node *const row = n.parts[0], *const column = n.parts[1];
  print_statement statement{.stays = n.number != 0};
  if (row) statement.line = clamped(p, row, 0, INT16_MAX);
  if (column) statement.column = clamped(p, column, 0, INT16_MAX);
  statement.place = row ? (column ? print_place::line_and_column : print_place::centred_on_line)
                        : (column ? print_place::column : print_place::current);
  std::string text = text_of(p, n.parts[2]);
  const bool is_own_text = n.parts[2]->evaluate == constant, hides_some = is_own_text && mark_brackets(text);
  statement.ends_report = is_own_text && n.parts.size() == 3 && text.starts_with(report_end_mark);
  if (n.parts.size() > 3) text = filled(p, text, n, 3, n.parts.size(), true);
  if (hides_some) cut_hidden(text);
  std::replace(text.begin(), text.end(), '\xFF', ' ');
  statement.text = text.c_str();
  if (!may_print(p)) return 0;
  p.printed = true;
  rm_rprint(statement);
  return 0;
}

static zex_value linefeed(zex_program& p, const node& n) {
  const int lines = clamped(p, n.parts[0], INT16_MIN, INT16_MAX);
  state().line = static_cast<std::uint16_t>(std::clamp(state().line + lines, 0, INT16_MAX));
  state().column = 0;
  return 0;
}

// A report in which nothing was printed gets no page of empty totals.
static zex_value formfeed(zex_program& p, const node& n) {
  constexpr int most_pages = 100;
  for (int pages = clamped(p, n.parts[0], 0, most_pages); pages && !p.halted; --pages) {
    if (!need_destination("D") && !state().report_end) break;
    if (state().report_end && !p.printed) state().final_section = 0;
    rm_rprint(print_kind::page_end);
  }
  return 0;
}

static void put_sections(const zex_program& p) {
  state().heading_section = p.sections[0];
  state().footer_section = p.sections[1];
  state().final_section = p.sections[2];
}

zex_value set_hook(zex_program& p, const node& n) {
  const int hook = static_cast<int>(n.constant.whole), start = p.labels[n.number];
  if (hook == std::ssize(p.sections)) {
    p.entry_table = start;
    return 0;
  }
  p.sections[hook] = first_section + start;
  put_sections(p);
  return 0;
}

// Not from within a section: its page is being made.
static zex_value begin_report(zex_program& p, const node&) {
  if (p.in_section) {
    halt(p, "a report can't begin within a heading or footer");
    return 0;
  }
  if (!may_print(p)) return 0;
  p.printed = false;
  put_sections(p);
  ini_report();
  rm_rprint(print_kind::reset);
  return 0;
}

// Whatever the report's positions count in.
static int characters_x100(const char* text) {
  const std::uint16_t flags = state().state_flags;
  state().state_flags &= ~(report_flag::inches | report_flag::metric);
  const int width = len_text(text);
  area().report_flags = state().state_flags = flags;
  return width;
}

// "-98,765.50", and no date, phone number or code.
static bool has_decimals(const std::string& text) {
  const std::size_t point = text.find('.'), first = text.starts_with('-');
  return point != text.npos && point > first && point + 1 < text.size() &&
         text.find_first_not_of("0123456789,", first) == point &&
         text.find_first_not_of("0123456789", point + 1) == text.npos;
}

// linebreakxc(device, text, width, line, rest). A line has no more characters than its mask's field takes,
// and isn't wider than that is; with device 0 only the latter counts. Which device it is, the report knows
// itself. A cell of a spreadsheet takes all of a text. With a negative device the text is a figure: parted,
// it would read as two, and it becomes stars. With 3 it is none, even if it looks like one: account 4210.01.
static zex_value break_line(zex_program& p, const node& n) {
  const std::int64_t device = whole_of(p, n.parts[0]);
  const bool for_field = device != 0;
  std::string text = text_of(p, n.parts[1]), line(text.size() + 1, 0);
  const int width = clamped(p, n.parts[2], 1, INT16_MAX);
  const bool goes_on = *text.c_str();
  const bool by_characters = area().to_file || area().text_only;
  const auto fits = [=](const char* part) {
    return (!(for_field || by_characters) || text_length(part) <= width) &&
           (by_characters || characters_x100(part) <= width * 100);
  };
  const bool is_figure = device < 0 || (device != 3 && has_decimals(text));
  if (is_figure && !cells_take_whole_texts() && !fits(text.c_str()))
    text.assign(std::min<std::size_t>(width, text.size()), '*');
  if (by_characters)
    cut_line(text.data(), line.data(), cells_take_whole_texts() ? INT16_MAX : width);
  else
    cut_line_fitting(text.data(), line.data(), fits);
  line = goes_on && !compare(line.c_str(), "") ? " " : line.c_str();
  assign(p, *n.parts[3], line);
  assign(p, *n.parts[4], text.c_str());
  return line;
}

// Set-up ---------------------------------------------------------------------------------------------------

static int measure(std::int64_t told, int most) {
  return static_cast<int>(std::clamp<std::int64_t>(told, 1, most));
}
constexpr int longest_page = 250, widest_page = 4000;

static void pagelength(std::int64_t lines) { set_page_shape(measure(lines, longest_page), 0, 0); }
static void bodylength(std::int64_t lines) { set_page_shape(0, measure(lines, longest_page), 0); }
static void pagewidth(std::int64_t bytes) { set_page_shape(0, 0, measure(bytes, widest_page)); }
static int rpt_dest() { return area().dest_bits; }
static int to_text_file() { return area().dest_letter == 'F'; }
static int to_spreadsheet() { return state().spreadsheet_pass; }

// Pages are drawn, not sent as characters: of a printer's codes only this one has a meaning.
static void ptr_set_string(const char* codes) {
  if (text_find_nocase(codes, "LANDSCAPE")) set_landscape();
  if (!*codes) reset_landscape();
}

static void hotspot(char* out, mlDMA address, const char* kind) {
  if (address)
    get_hotspot(out, address, kind);
  else
    *out = 0;
}

static void long_hotspot(char* out, mlDMA address, const char* kind, int a, int b, int c) {
  if (address)
    get_hotspot_ex(out, address, kind, a, b, c);
  else
    *out = 0;
}

static void page_and_font(std::string& out) {
  page_environment now{};
  get_pg_env_font(&now);
  out.assign(reinterpret_cast<const char*>(&now), sizeof now);
}

static int print_on_receipt_printer() {
  if (!may_print_receipt()) return 0;
  const pos_settings& pos = task_printer_block().pos;
  const auto options = area().printer_options;
  if (pos.printer_named) area().printer_options |= choose::tell_missing;
  const bool found = need_destination(*pos.printer ? ("P;" + std::string(pos.printer)).c_str() : "D");
  area().printer_options = options;
  return found;
}

[[maybe_unused]] static const bool bound[] = {
    zex_bind("pagelength", pagelength),
    zex_bind("bodylength", bodylength),
    zex_bind("pagewidth", pagewidth),
    zex_bind("rpt_dest", rpt_dest),
    zex_bind("to_text_file", to_text_file),
    zex_bind("to_spreadsheet", to_spreadsheet),
    zex_bind("ptr_set_string", ptr_set_string),
    zex_bind("put_status", show_status),
    zex_bind("lock_title", lock_title, zex_texts::report_lines),
    zex_bind("get_hotspot", hotspot, zex_texts::report_lines),
    zex_bind("get_hotspot_ex", long_hotspot, zex_texts::report_lines),
    zex_bind("set_pagesize", set_pagesize),
    zex_bind("get_pagesize", get_pagesize),
    zex_bind("set_orig_pagesize", set_orig_pagesize),
    zex_bind("set_report_font", set_report_font),
    zex_bind("get_report_font", get_report_font),
    zex_bind("len_text", len_text, zex_texts::report_lines),
    zex_bind("get_pg_env_font", page_and_font),
    zex_bind("clearline", clearline),
    zex_bind("set_fit_to_page", set_fit_to_page),
    zex_bind("set_copies", set_copies),
    zex_bind("set_printer_copies", set_printer_copies),
    zex_bind("set_printer_margins", set_printer_margins),
    zex_bind("get_current_printer_name", get_current_printer_name),
    zex_bind("print_on_receipt_printer", print_on_receipt_printer),
};

const std::vector<own_function> report_functions = {
    {"INI_REPORT", zex_type::none, 0, 0, begin_report}, {"LINEFEED", zex_type::none, 1, 1, linefeed},
    {"FORMFEED", zex_type::none, 1, 1, formfeed},       {"USING", zex_type::text, 4, any_number, use_mask},
    {"LINEBREAKXC", zex_type::text, 5, 5, break_line},
};

// System variables -----------------------------------------------------------------------------------------

template <auto member, std::int64_t least, std::int64_t most>
static constexpr system_variable of_state(const char* name, zex_type type = zex_type::word) {
  return {name, type, [](zex_program&) { return zex_value(state().*member); },
          [](zex_program&, std::int64_t v) {
            state().*member =
                static_cast<std::remove_reference_t<decltype(state().*member)>>(std::clamp(v, least, most));
          }};
}

// A spreadsheet's pages have no foot: there a document goes on to their last line.
static constexpr system_variable body_length() {
  system_variable v = of_state<&print_state::body_end, 1, longest_page>("_BODYLENGTH");
  v.read = [](zex_program&) {
    return zex_value(state().spreadsheet_pass ? state().page_length : state().body_end);
  };
  return v;
}

const std::vector<system_variable> system_variables = {
    of_state<&print_state::line, 0, INT16_MAX>("_ROW"),
    of_state<&print_state::column, 0, widest_page>("_COLUMN"),
    of_state<&print_state::margin, 0, widest_page>("_MARGIN"),
    of_state<&print_state::centre_col, 0, widest_page>("_CENTER"),
    of_state<&print_state::report_page, 0, INT32_MAX / 2>("_PAGE", zex_type::lword),
    of_state<&print_state::page_length, 1, longest_page>("_PAGELENGTH"),
    body_length(),
    of_state<&print_state::page_width, 1, widest_page>("_PAGEWIDTH"),
    of_state<&print_state::report_end, -1, 1>("_DONE"),
    of_state<&print_state::state_flags, 0, UINT16_MAX>("_ENVIRONMENT", zex_type::lword),
    {"_SUBFIELD", zex_type::word, [](zex_program& p) { return zex_value(p.subfield); },
     [](zex_program& p, std::int64_t v) { p.subfield = static_cast<std::int16_t>(v); }},
    {"_DATABASE_ID", zex_type::word, [](zex_program& p) { return zex_value(p.database); },
     [](zex_program& p, std::int64_t v) { change_database(p, static_cast<int>(v)); }},
    {"_DBAPL", zex_type::word, [](zex_program& p) { return zex_value(p.own_database); }},
    {"_KEY", zex_type::buffer, [](zex_program& p) { return zex_value(current_key(p)); }},
};
