// What the fields for units and packages share on all seed documents, purchases too.
#pragma once
#include "modules/document/lines.h"

// A digit stands for a package that the company has defined: UOM3 is 50LB BAG. False, after a message: it has
// not.
bool take_defined_unit(const document_block&, field unit, field package, int line);
// "50 lb bag:WH2" is a package and where it lies.
void take_package(field package, field location, int line);
