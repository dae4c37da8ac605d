// The screen RG_REPORT, which a generated report fills with its title and prompts when it starts.
#pragma once
#include <array>

constexpr int standing_prompts = 32;  // a report's own come behind them

// Row, column, width, depth and text of the label; the same of the field, whose text is its picture; width
// to scroll in; the looks of both as flag letters; flags; allowed characters; default; row, column and text
// of the help.
constexpr int launch_prompt_texts = 19;

void put_launch_title(const char* title);
// `record`: what is typed names one, and is looked up; as get.look_up_selection is told. False: no such
// screen.
bool put_launch_prompt(int prompt, const std::array<std::string, launch_prompt_texts>&,
                       const std::string& record = "");
void finish_launch_screen(int last_prompt);
