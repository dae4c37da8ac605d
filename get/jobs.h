// Jobs, as the last part of an account.
#pragma once
#include "common.h"

namespace get {

// The job that a text names, or that the user picks; its number takes the place of the text. Words behind a
// comma narrow the list: "J*,BARN,FENCE".
mlDMA find_job(std::string& text, std::uint32_t flags);

std::vector<mlDMA> centres_of_job(mlDMA job);  // at most four, with those of its masters in front
std::string path_of_job(const record_buffer* job);

// The search that accounts and jobs share: the text as it is, then widened, in two indexes. `count` gives up
// to 2 matches and the last of them, `offer` opens the list for a key.
mlDMA search_widening(std::string key, std::uint32_t flags,
                      const std::function<int(int index, const std::string& key, mlDMA& match)>& count,
                      const std::function<mlDMA(const std::string& key)>& offer);

}
