// Messages, questions and popups of a task, crash reports and the log.
#pragma once
#include "mem_block.h"

int show_message(std::uint32_t flags, const char* text, int row, int column, const char* text2,
                 const char* text3);
int ask_yes_no2(std::uint32_t flags, const char* question, int row = 0, int column = 0);
int ask_yes_no(std::uint32_t flags, const char* question, int row = 0, int column = 0);
int ask_text(std::uint32_t flags, const char* question, int row, int column, char* answer,
             const char* allowed, std::size_t answer_max = 2048);
int show_prompt_message(std::uint32_t flags, int row, int column, const char* text, int prompt = 0,
                        int line = 0);
int show_notice(const char* text, int row, int column, int kind);
void ini_G_alerts();
int show_alert(std::uint32_t flags, const char* text);
int alert_state(int choice_clicked = 0);
int crash_filter(std::uint32_t code, void* details);
void register_version(const char* version, const char* module);
void log_line(const char* text);
