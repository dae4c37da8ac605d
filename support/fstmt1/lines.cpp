// Which accounts the lines of a form take, and what stands below what.
#include "inside.h"

namespace {

struct line_builder {
  statement& s;
  int line;
  std::string accounts;
  std::vector<flag_condition> conditions;
  std::uint32_t flags;
  bool takes_special, many = false;
  std::set<std::pair<int, mlDMA>> taken = {};  // by company

  line_builder(statement& of, int n)
      : s(of),
        line(n),
        accounts(s.text(form_text::accounts, n)),
        conditions(read_conditions(s.text(form_text::account_flags, n))),
        flags(s.flags_of_line(n)),
        takes_special(s.has_letter(n, 'Y')) {
    if (accounts.empty() && !conditions.empty()) accounts.assign(1, '*');
    if (accounts.starts_with('<')) accounts.clear();
    constexpr std::uint32_t kinds = 0x3F;
    if (!(flags & kinds))
      flags |= !accounts.empty()                            ? line_letter::accounts
               : s.text(form_text::line_formula, n).empty() ? line_letter::plain
                                                            : line_letter::formula;
    if (s.has_letter(n, '@')) flags |= 0x80;
  }

  std::uint32_t type() const { return flags & 0xFF; }

  bool takes(const account_entry& a, const selected_item& item) const {
    return !is_excluded(item, a.key) && passes(conditions, a.flags) &&
           (takes_special || !(a.flags & gl::flags::letter_y_only));
  }

  // Once, however many items of the selection it answers.
  void add_account(const account_entry& a, bool with_parent) {
    if (!taken.insert({a.company, a.address}).second) return;
    const bool parents = with_parent && s.options & statement_option::parents;
    s.lines.push_back(
        {.account = a.address,
         .parent = parents ? a.parent : 0,
         .form_line = line,
         .type = (type() & ~line_letter::blank_before) | (a.balance ? line_letter::blank_before : 0),
         .company = a.company});
    if (s.has_letter(line, 'X')) s.key_accounts.insert({a.company, a.address});
  }
  void add_other(int company = 0) {
    s.lines.push_back({.form_line = line, .type = type(), .company = company});
  }

  void add_text() {
    const std::string formula = s.text(form_text::line_formula, line);
    if (formula.starts_with('!')) return;
    if (formula.empty() || !s.text(form_text::description, line).empty()) add_other();
  }

  std::size_t first_not_below(const std::string& key) const {
    return std::lower_bound(s.accounts.begin(), s.accounts.end(), key,
                            [](const account_entry& a, const std::string& k) { return a.key < k; }) -
           s.accounts.begin();
  }

  // A number that no account has stands for the next higher one. Companies that lack that one have none.
  void take_code(const selected_item& item, int company, bool with_parent) {
    const std::size_t first = first_not_below(item.from);
    const std::string found = first < s.accounts.size() ? s.accounts[first].key : "nothing";
    if (found != item.from && s.stand_in.empty())
      s.stand_in = "No account has " + item.from + ". Line " + std::to_string(line) + " of the form shows " +
                   found + " instead.";
    for (std::size_t n = first; n < s.accounts.size() && s.accounts[n].key == s.accounts[first].key; ++n)
      if (s.accounts[n].company == company) {
        if (takes(s.accounts[n], item)) add_account(s.accounts[n], with_parent);
        return;
      }
  }

  // These stand side by side, whatever they are a part of.
  void take_range(const selected_item& item, int company) {
    for (std::size_t n = first_not_below(item.from); n < s.accounts.size(); ++n) {
      const account_entry& a = s.accounts[n];
      if (a.key.compare(0, item.to.size(), item.to) > 0) break;
      if (a.company == company && takes(a, item)) add_account(a, false);
    }
  }

  // 0 takes the accounts of all companies of the line, in the order of their numbers.
  void take_pattern(const selected_item& item, int company, const std::string& companies) {
    const std::size_t wildcard = item.from.find_first_of("*?");
    const std::string prefix(item.from, 0, wildcard);
    for (std::size_t n = first_not_below(prefix); n < s.accounts.size(); ++n) {
      const account_entry& a = s.accounts[n];
      if (a.key.compare(0, prefix.size(), prefix) > 0) break;
      const bool wanted = company ? a.company == company : s.lists_company(companies, a.company);
      if (wanted && matches_pattern(item.from, a.key) && takes(a, item)) add_account(a, true);
    }
  }

  void take_company(const selection& items, int company, const std::string& companies, bool first_pass) {
    const bool apart = !s.several || s.options & statement_option::parents;
    const bool lone = items.size() == 1 && !(type() & (line_letter::plain | line_letter::formula));
    for (const selected_item& item : items) {
      many |= items.size() > 1 || item.form != selected_item::code;
      if (item.form == selected_item::range) take_range(item, company);
      if (item.form == selected_item::pattern && (apart || first_pass))
        take_pattern(item, apart ? company : 0, companies);
      if (item.form == selected_item::code) take_code(item, company, lone);
    }
  }

  // Several accounts get their sum below them. Where all companies are listed, that is the combined line.
  void build() {
    selection items = read_selection(accounts);
    cut_codes(items, s.key_length);
    const std::string companies = s.text(form_text::line_companies, line);
    const bool combined = s.several && (companies.empty() || companies == "*");
    if (items.empty()) return add_text();
    const std::size_t before = s.lines.size();
    int last = 0, count = 0;
    for (int company = 1; company < std::ssize(s.companies); ++company) {
      if (s.companies[company].skipped || !s.lists_company(companies, company)) continue;
      take_company(items, company, companies, !count++);
      last = company;
    }
    const bool summed = !(type() & (line_letter::plain | line_letter::formula));
    const std::size_t taken = s.lines.size() - before;
    if (combined)
      add_other();
    else if (summed && taken && (many || taken > 1))
      add_other(s.several && count == 1 ? last : 0);
  }
};

}

void build_lines(statement& s) {
  s.lines.clear();
  for (int n = 1; n <= s.form_lines; ++n) line_builder(s, n).build();
}

// Parents ---------------------------------------------------------------------------------------------------

namespace {

struct arranger {
  statement& s;
  std::vector<line_entry>& lines = s.lines;

  bool holds(const line_entry& e, mlDMA account, int company) const {
    return e.account == account && !e.centre && (e.company == company || !e.company);
  }

  void insert(int at, const line_entry& e) {
    lines.insert(lines.begin() + at, e);
    for (line_entry& other : lines)
      if (other.total >= at) ++other.total;
  }
  void remove(int at, int heir) {  // to which now belongs what was a part of it
    for (line_entry& other : lines) {
      if (at && other.total == at) other.total = heir;
      if (other.total > at) --other.total;
    }
    lines.erase(lines.begin() + at);
  }

  bool is_alone_in_line(int n) const {
    const auto other_line = [&](int k) {
      return k < 0 || k >= std::ssize(lines) || lines[k].form_line != lines[n].form_line ||
             (s.several && lines[k].company != lines[n].company);
    };
    return other_line(n - 1) && other_line(n + 1);
  }

  // The account that line n is a part of. A form line of that account alone sums up the lines before it, too:
  // one that has others would count what they show already.
  int find_below(int n) const {
    const line_entry& part = lines[n];
    for (int k = n + 1; k < std::ssize(lines); ++k)
      if (holds(lines[k], part.parent, part.company) &&
          (lines[k].form_line == part.form_line || is_alone_in_line(k)))
        return k;
    return 0;
  }

  // Puts the account of which line n is a part behind it, from further up if it stands there. Gives its
  // place.
  int put_parent_behind(int n, const account_entry& parent) {
    const line_entry e = lines[n];
    int place = n + 1;
    insert(place, {.account = parent.address,
                   .parent = parent.parent,
                   .form_line = e.form_line,
                   .type = e.type | line_letter::accounts,
                   .company = e.company,
                   .only_heads = true});
    lines[n].total = place;
    for (int k = n - 1; k >= 0; --k)
      if (lines[k].form_line == e.form_line && holds(lines[k], parent.address, e.company)) {
        lines[place].only_heads = lines[k].only_heads;
        remove(k, place--);
        break;
      }
    return place;
  }

  // Accounts that are a part of another one are followed by it, as their sum. That may be a part itself.
  void link_parents() {
    std::size_t left = (s.accounts.size() + 1) * (s.form_lines + 1);  // damaged accounts may go in circles
    for (int n = static_cast<int>(lines.size()) - 1; n >= 0; --n) {
      const line_entry e = lines[n];
      if (!e.parent || e.total) continue;
      const account_entry* const parent = s.account(e.company, e.parent);
      if (const int found = find_below(n))
        lines[n].total = found;
      else if (parent && !is_alone_in_line(n) && !(parent->flags & gl::flags::letter_y_only) && left-- > 0)
        n = put_parent_behind(n, *parent) + 1;
    }
  }

  // Centres -------------------------------------------------------------------------------------------------

  // With their companies. Of the same code in several ones, company 0 takes the first.
  // Where all are asked for, what was posted to none is shown too: else the line's sum would lack it.
  std::vector<std::pair<int, mlDMA>> centres_of_line(int line, int company) const {
    std::vector<const centre_entry*> found;
    const std::string told = s.text(form_text::line_centres, line);
    const selection items = read_selection(told);
    for (const centre_entry& c : s.centres)
      if ((!company || c.company == company) && takes_centre(s, items, c)) found.push_back(&c);
    std::stable_sort(found.begin(), found.end(),
                     [](const auto* a, const auto* b) { return a->code < b->code; });
    const auto same = std::ranges::unique(found, {}, &centre_entry::code);
    found.erase(same.begin(), same.end());
    std::vector<std::pair<int, mlDMA>> centres;
    for (const centre_entry* c : found) centres.emplace_back(c->company, c->address);
    if (told == "*") centres.emplace_back(std::max(company, 1), no_centre);
    return centres;
  }

  // Each account by centre, and then their sum: nothing, in a company that has none of them. With the letters
  // 4 and W the line's total too.
  void part_by_centre() {
    std::vector<line_entry> parted;
    std::vector<int> place(lines.size() + 1);
    std::pair<int, int> read;  // line and company of `centres`
    std::vector<std::pair<int, mlDMA>> centres;
    for (std::size_t n = 0; n < lines.size(); ++n) {
      line_entry e = lines[n];
      const bool by_centre =
          !s.text(form_text::line_centres, e.form_line).empty() &&
          (e.account || (e.type & line_letter::only_sum && s.has_letter(e.form_line, 'W')));
      if (const std::pair wanted(e.form_line, e.company); by_centre && read != wanted) {
        read = wanted;
        centres = centres_of_line(e.form_line, wanted.second);
      }
      for (const auto& [company, centre] : centres) {
        if (!by_centre) break;
        line_entry part = e;
        part.centre = centre;
        part.company = company;
        part.parent = part.total = 0;
        parted.push_back(part);
      }
      if (by_centre) e.centre = all_centres;
      place[n] = static_cast<int>(parted.size());
      parted.push_back(e);
    }
    for (line_entry& e : parted)
      if (e.total) e.total = place[e.total];
    lines = std::move(parted);
  }

  // Levels --------------------------------------------------------------------------------------------------

  int told_level(int line) const {
    for (; line > 0; --line)
      if (const int level = static_cast<int>(number_in(s.form.get(), form_text::level, line)); level > 0)
        return std::min(level, 9);
    return 1;
  }

  // By line entry: the last one of its form line.
  std::vector<int> group_ends() const {
    std::vector<int> ends(lines.size());
    for (int n = static_cast<int>(lines.size()) - 1; n >= 0; --n) {
      const bool goes_on = n + 1 < std::ssize(lines) && lines[n + 1].form_line == lines[n].form_line &&
                           lines[n + 1].type && !(lines[n + 1].type & line_letter::plain);
      ends[n] = goes_on ? ends[n + 1] : n;
    }
    return ends;
  }

  // The accounts of a line are followed by their sum.
  void set_levels() {
    constexpr int deepest = 8;
    const std::vector<int> ends = group_ends();
    for (int k = 0; k < std::ssize(lines); ++k) {
      int level = told_level(lines[k].form_line) - 1, top = k;
      while (!(lines[k].type & 0x80) && lines[top].total > top && level <= deepest) {
        top = lines[top].total;
        ++level;
      }
      const int last = ends[top];
      if (last != k && !lines[last].account && !lines[last].total) {
        ++level;
        if (!lines[k].total) lines[k].total = last;
      }
      if (!(lines[k].type & line_letter::plain)) ++level;
      if (k && lines[k - 1].level > level + 1) level = lines[k - 1].level - 1;
      lines[k].level = level;
    }
    for (int k = 0; k < std::ssize(lines); ++k) lines[k].level = lines[s.whole_account(k)].level;
  }
};

}

void arrange_lines(statement& s) {
  arranger a{s};
  if (s.options & statement_option::parents) a.link_parents();
  a.part_by_centre();
  a.set_levels();
}
