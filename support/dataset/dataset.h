// The current database, companies, pick lists and drop-down lists.
#pragma once
#include "colours.h"
#include "mem_block.h"
#include "pick_list.h"

struct button_entry;

void ini_G_dataset();
int import_table_definition(int database, const char* table, const char* library);
int open_database(const char* path);
void close_database(int database);
void picklist_show(pick_list* list);
int picklist_has(pick_list* list, std::uint64_t value);
int hot_prompt_hook(button_entry* button, const colour_block* colours, const colour_block* line_colours,
                    int part);
void listbox_hook();
int switch_company(const char* name, const char* second);
void restore_company();
int droplist_add(int kind, const char* text, int prompt = 0);
void print_end_hook();
void picklist_begin(pick_list* list);
const char* database_name(int database);
int select_database(int database);
int current_database();
void end_task_databases();
