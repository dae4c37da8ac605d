// Types a prepared text into the calling task, for demonstrations: the file that "KEY SCRIPT" in station.ini
// names. Its lines are typed as they stand, without their ends; {Enter}, {Esc}, {F9}, {prompt 12}, {line 2},
// {key 327} stand for keys, {wait 200} for a pause of so many ms, {{ for a brace.
#pragma once

void start_feeder();  // returns at once
