// What a company may change in the prompts of a stored screen. Its database keeps that in a record beside the
// screens, under the screen's name, with a line for each changed prompt. The user enters it on the screen FIELDS.
#pragma once
#include "mem_block.h"
#include "prompt_entry.h"
#include "tables/screen.h"

// The fields of that record. An empty one leaves things as they are.
namespace prompt_change {
constexpr int label = 2;  // which prompt
constexpr int default_text = 3, caption = 12, page = 18;
constexpr int next = 23;  // label of the field that follows it. That of the first line is where the screen begins;
                          // it may stand alone there, without a prompt

constexpr std::uint64_t second_word(std::uint32_t bits) { return static_cast<std::uint64_t>(bits) << 32; }

// "Y" raises the flags, "N" lowers them.
struct flags_changed {
  int field;
  std::uint64_t flags;
};
constexpr flags_changed switches[] = {
    {4, prompt_flag::only_by_jump},
    {5, field_flag::no_changes},
    {6, prompt_flag::display_only},
    {13, prompt_flag::required},
    {7, second_word(prompt_flag2::guarded_amount)},
    {8, prompt_flag::hidden},
    {9, field_flag::help_on_entry},
    {10, prompt_flag::list_button},
    {11, prompt_flag::list_button | prompt_flag::opens_list},
    {28, field_flag::upper_case},
    {17, second_word(prompt_flag2::needs_supervisor)},
};

// These take the place of the definition's.
constexpr struct {
  int field, column;
} texts[] = {{14, screen::text::help},
             {15, screen::text::more_help},
             {16, screen::text::still_more_help},
             {19, screen::text::patch_y},
             {20, screen::text::patch_x},
             {24, screen::text::patch_width},
             {25, screen::text::patch_depth}};
// A second column follows by the same amount, unless it's 0.
constexpr struct {
  int field, column, follower;
} moves[] = {{21, screen::text::mask_y, screen::text::big_mask_y},
             {22, screen::text::mask_x, screen::text::big_mask_x},
             {26, screen::text::mask_width, screen::text::wrap_width},
             {27, screen::text::mask_depth, screen::text::big_mask_depth}};
}

void change_prompts(record_buffer* definition, record_buffer* changes);
