// The sales tax of a customer and a place.
#pragma once
#include <optional>

struct composite_account;

// The rate as a fraction, 0.0825, where the ship-to lies (0: the customer) on that day (0: today); where no
// place fits, the company's own. An exempt customer gets the rate all the same, for single lines may be
// taxed. The account is the place's, else the customer's, else all 0. Each pointer may be null; nothing is
// shown.
double sales_tax_rate(int database, std::uint64_t name, std::uint64_t ship_to, std::uint16_t day,
                      composite_account* account_out, std::uint16_t* exempt_out, char* tax_name_out,
                      int tax_name_max);

// What may differ from one day to the next: the place's rate, 82500 for 8.25 percent, and the exemption.
struct tax_of_day {
  std::int64_t rate;
  bool is_exempt;
  bool operator==(const tax_of_day&) const = default;
};
tax_of_day sales_tax_on(std::uint16_t day, int database, std::uint64_t name, std::uint64_t ship_to);

constexpr std::int64_t highest_tax_rate = 655'350;  // that an invoice's record holds: 65.535 percent

// The most precise place wins, and of those the one that began last.
struct tax_place {
  std::string name, state;
  std::string city, postal_code;  // empty: all
  std::uint16_t first_day = 0;    // 0: always
  std::optional<std::int64_t> rate;  // 6 decimals: 82500 is 8.25 percent; none: the company's own
  std::uint64_t account[6] = {};  // with its centres and job
};
std::vector<tax_place> tax_places(int database);
bool put_tax_places(int database, const std::vector<tax_place>&);  // in place of all there were
