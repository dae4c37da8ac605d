// What reports can name, for the system library: an entry of the table "rep vars" for each column of each
// table, and what library/reports/columns.txt tells beside them.
#pragma once
#include "tools/tables/table_text.h"

int type_for_reports(const table_column&);  // a column_type

// `standard` has the tables of all companies when these are a family's. `told` is the text of that file.
// False, with its reasons: a line isn't understood, or something isn't written.
bool put_report_columns(int db, const std::vector<table_text>&, const std::vector<table_text>& standard,
                        const std::string& told, std::vector<std::string>& errors);
