// Fields that take one of several choices hold its code, and show what it means.
#pragma once

struct PWS;

bool takes_choices(const PWS*, int prompt);

// Empty for any other prompt or code, and in a field that hasn't room for all its meanings.
std::string meaning_of_choice(const PWS*, int prompt, std::string_view code);
