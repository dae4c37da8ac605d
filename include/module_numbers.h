// The numbers by which stored screens name modules. They are for good: a new module takes the next free one,
// and that of a module that is gone stays unused. Functions are numbered in each module's own table
// (exports.h).
#pragma once

constexpr struct {
  int number;
  const char* name;
} module_numbers[] = {
    {1, "screen"},     {2, "runner"},       {3, "bookkit"},    {4, "get"},       {5, "nv"},
    {6, "_blnv"},      {7, "ko"},           {8, "quote"},      {9, "bq"},        {10, "vb"},
    {11, "jn"},        {12, "fstmt1"},      {13, "py"},        {14, "pybatch"},  {15, "wg"},
    {16, "job"},       {17, "formwright"},  {18, "_grnv"},     {19, "_grstk"},   {20, "_grko"},
    {21, "_grvb"},     {22, "_grcond"},     {23, "_grmix"},    {24, "agronote"}, {25, "_qxm_hooks"},
    {26, "rptout"},    {27, "printers"},    {28, "station"},   {29, "master"},   {30, "setup"},
    {31, "hovertext"}, {32, "customhooks"}, {33, "rightskit"}, {34, "forex"},    {35, "finder"},
    {37, "keyin"},     {40, "corekit"},     {41, "tj"},        {42, "memorize"}, {43, "payment"},
    {44, "fstmt2"},    {49, "agrodata"},    {50, "_grbq"},     {99, "sample"},
};
