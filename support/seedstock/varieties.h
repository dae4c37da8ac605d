// How varieties are named on documents, and which treatments and customers suit them.
#pragma once
#include "grkit/goods.h"

// "FIELD CORN, PIONEER 88": category, specie and variety, as the settings SHOWCATEGORY, SHOWSPECIE,
// VARIETYFIRST and CATEGORYLAST want it.
std::string SeedBuildDescription(const record_buffer* variety);

// "Certified", by the status of the lot, or of the one it comes from. "": it has no class.
std::string seed_class_of(const seed_goods& lot);

// True, after a message, when the lot holds weeds that are prohibited in the customer's state (customer 0, or
// one without a state: in any). The cursor stays then.
bool CheckProhibited(mlDMA lot, mlDMA customer);

// The company's list of treatments: rules, the line ";end", and the codes with their descriptions.
//
//   CORN||||NSD|A,B         specie, category, number, variety, one of the classes: an empty one fits all but
//   for CORN||||LGT|-B          the specie. The codes are allowed, or with "-" no longer ;end A|Captan
std::string GetTreatmentList(int database);
std::vector<std::string> BuildTreatmentDropBox(const record_buffer* variety, const std::string& list);
