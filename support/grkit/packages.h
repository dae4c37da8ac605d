// How seed is packed, in one text: "50LB BAG", "4/25LB", "80M PLS BAG". On a document's line and in a lot the
// location stands behind it, and codes at the end:
//
//   50LB BAG:WH2;EC4 EP12       in warehouse 2; a case has 4 bags (EC), a pallet 12 (EP). EW: a bag's weight
#pragma once
#include "units.h"

// The stored text, and the two fields of a screen: "50LB BAG;EC4 EP12" and "WH2".
struct packing {
  std::string package, location;
};
packing SeparateHowpak(const std::string& stored);
std::string CombineHowpak(const std::string& package, const std::string& location);

// The form in which packages are stored and compared: "50 lb bag" becomes "50LB BAG". Applied twice it
// changes nothing more.
std::string norm_package(const std::string&);
bool same_package(const std::string& a, const std::string& b);  // however they were typed

// "50 LB BAG;TRT:north" in its parts. Only a known unit counts as one: "2 TOTE" has none.
struct package_words {
  std::string quantity, unit, package, codes, location;
};
package_words ParseHowpak(const std::string&);
bool is_unit_word(std::string);  // "LBS", "EA."

// What one package holds, as conversions read it. Without a unit it is counted in that of its lot.
struct package_size {
  double count = 1, quantity = 0;  // 4 of 25; quantity 0: not told
  std::string unit;
  double more = 0;  // "50LB8OZ": the ounces, or grams, which `quantity` has too
  char more_unit = 0;
  bool is_pls = false;
};
package_size read_package(const std::string&);
// What an acre or a bushel takes: "30LB", "1/2LB". Such a slash is that of a fraction.
package_size read_rate(std::string);
// A "BAG" of a lot that comes in "50LB BAG" is such a bag. Anything else is what it says.
std::string package_meant(const std::string& typed, const seed_goods&);

// A quantity in packages, cases and pallets. `second` is used where neither line nor lot name a package.
struct package_count {
  double packages = 0, per_case = 0, cases = 0, package_quantity = 0, weight = 0, pallets = 0, per_pallet = 0,
         extra = 0;               // code EV, for all packages
  std::string description, unit;  // "50 Lb", "Lb"
};
package_count to_packages(double quantity, const seed_unit&, const seed_goods&,
                          const std::string& second = "", double pls = 0);
// The same for forms: cases aren't rounded down, nor pallets up.
package_count to_packagesf(double quantity, const seed_unit&, const seed_goods&,
                           const std::string& second = "", double pls = 0);

// Seeds in a pound as they are typed, 2,500.00, as they are stored, 2500, and as they are shown.
std::string seedcount_store(const std::string& typed);
std::string seedcount_show(const std::string& stored);
