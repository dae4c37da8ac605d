// Values through pictures such as "###,###^##", and long texts cut into lines.
#pragma once

char* format_picture(int max, const char* picture, char* out, std::initializer_list<const char*> values);
char* cut_line(char* text, char* line, int width);
char* first_line(char* text, int width, int mode);
char* cut_line_measured(char* text, char* line, int width, const char* face, int size);
