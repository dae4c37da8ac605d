// Mixes of wild seed for so many acres, from a company's own list:
//
//   [GRASSES]
//   +BIG BLUESTEM,165000,20,60,96,11.50      165,000 seeds in a pound; 20 to 60 % of all grass seeds;
//   INDIANGRASS|HOLT,175000,0,50,,9.25       at most 96 ounces an acre; 11.50 a pound; "+": it must be in
//   [GRASSSEEDS/SQFT]
//   40
//   [NUMBEROFGRASSES]
//   2                                        the cheapest ones; -2 asks how many
//
// FORBS and TREES likewise; DESCRIPTION, STATE and REGION go onto the sheet. Lines that begin with ; or - are
// comments.
#pragma once
#include <array>
#include <string>
#include <vector>
#include "fixed_amount.h"

struct mix_species {
  std::string name;  // "INDIANGRASS|HOLT"
  bool is_required = false;
  amount seeds = 0;            // in a pound
  amount least = 0, most = 0;  // percent of its group's seeds, 4 decimals
  amount cap = 0;              // pounds an acre, 4 decimals; 0: none
  amount price = 0;
  int line = 0;       // of the file
  amount pounds = 0;  // an acre, 4 decimals: what the mix has of it
};

struct mix_group {
  std::vector<mix_species> species;
  amount target = 0;  // seeds an acre
  int wanted = 0;     // species; below 0: the user says how many

  amount seeds() const;  // an acre, of what was chosen
};

struct seed_mix {
  std::array<mix_group, 3> groups;  // grasses, forbs, trees and shrubs
  std::string description, state, region;
  int faulty_line = 0;  // 0: it could be read
  std::string fault;
};

bool read_mix(const std::string& path, seed_mix&);  // false: there is no such file
// Leaves the species that are taken, with their pounds. False: even all that they may have is too little.
bool choose_species(mix_group&);
