// The block of a task, and what a running report changes of its printer.
#include <utility>
#include "alerts/alerts.h"
#include "choice.h"
#include "platform/printers.h"
#include "rptout/print_job.h"
#include "task_blocks.h"

void ini_G_printers() {
  if (make_task_block<&PWS::printers_block>()) register_version("14.1(B)", "PRINTERS");
}

printers_block& task_printer_block() {
  ini_G_printers();
  return *current_pws()->printers_block;
}

// A child task prints as its parent does, but on a context of its own.
static const bool entered = enter_task_block<&PWS::printers_block>(
    task_block_order::printers, ini_G_printers,
    {.disown =
         [](void* copy) {
           // The copy starts with the parent's values. These four describe the parent's report in
           // progress, so they are cleared for the child.
           auto* block = static_cast<printers_block*>(copy);
           block->busy = block->same_report = block->size_told = block->landscape_requested = false;
         },
     .release = [](void*) { close_printer(std::exchange(current_pws()->printer_dc, nullptr)); }});

// Nothing that is asked for in lines is that large: these are lengths of paper.
void ptr_set_pagesize(std::int32_t length, std::int32_t width) {
  // Both limits are exclusive: a length of 35600 gives 356, while 30000 gives 0, which means that
  // no length was told.
  constexpr int most_lines_x100 = 30000, most_characters_x100 = 800000;
  printers_block& block = task_printer_block();
  if (block.busy) return;  // the size is the printer's own
  block.custom_length = static_cast<std::uint16_t>(length > most_lines_x100 ? length / 100 : 0);
  block.custom_width = static_cast<std::uint16_t>(width > most_characters_x100 ? width / 100 : 0);
  // A 0 leaves the paper as it was, so length and width can be given one without the other.
  if (block.custom_length) block.paper_length = block.custom_length;
  if (block.custom_width) block.paper_width = block.custom_width;
  block.same_report = block.size_told = true;
}

void set_printer_margins(int top, int left) {
  const printers_block& block = task_printer_block();
  std::uint16_t* margins = current_pws()->print_margins;
  // The margins are unsigned, so a negative sum has to stop at 0: top 10 with an offset of -15
  // would otherwise become 65531.
  margins[print_margin::top] = static_cast<std::uint16_t>(std::max(top + block.offset_top, 0));
  margins[print_margin::left] = static_cast<std::uint16_t>(std::max(left + block.offset_left, 0));
}

static void turn_page(bool landscape) {
  printers_block& block = task_printer_block();
  // Set before the printer is selected again, so that selection and setup already run with the new
  // direction.
  block.landscape_requested = landscape;
  block.same_report = true;
  char name[printer_name_room] = "";
  if (ptr_select(name, choose::again)) setup_printer(1);
}

void set_landscape() {
  if (!task_printer_block().landscape_requested) turn_page(true);
}

void reset_landscape() {
  printers_block& block = task_printer_block();
  if (block.landscape_requested && current_pws()->printer_dc) turn_page(false);
  // turn_page has cleared this already if a printer was open. Without one, only the request is
  // dropped.
  block.landscape_requested = false;
}

void set_copies(int copies) { current_pws()->copies = static_cast<std::uint16_t>(std::max(copies, 0)); }

// Gives 0 if the printer itself now makes the copies, and 1 if it doesn't: none is open, it is the
// PDF printer, or it couldn't be reopened.
int set_printer_copies(int copies) {
  PWS* const task = current_pws();
  printers_block& block = task_printer_block();
  if (!task->printer_dc || !std::strcmp(block.device_name, pdf_printer)) return 1;
  end_printed_pages();
  block.device_copies = static_cast<std::uint16_t>(std::max(copies, 1));
  if (!reopen_printer()) return 1;
  // The count now lies with the device. Left here too, it would be held twice.
  task->copies = 1;
  return 0;
}
