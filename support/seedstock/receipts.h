// What purchases and receiving sheets take from the purchase orders that their lines name.
//
//   std::vector<receipt_line> stored = ..., now = ...;      the lines as they were, and as they are
//   if (!receive_on_orders({db, purchase, day}, stored, now)) return false;
//   now[n].taken                                            is kept with the line
//
// Each line is served by match_line, which says how. What a stored line took it gives back, just that, unless it
// stands in the new version as it was. An order is closed (code 1) when nothing is left to come, and open again when
// something is.
#pragma once
#include "line_matching.h"

struct receipt_line {
  mlDMA order = 0;
  matched_line wanted;
  std::string taken;
};

struct order_receipt {
  int db;
  mlDMA document;
  std::uint16_t day = 0;
  bool is_credit = false;  // closes nothing
  bool reopens = false;    // also orders that were closed with a rest, see has_closed_rest
  bool is_back = false;  // it was voided, and brings again what it had, also for lines that were closed since
  bool is_silent = false;  // about what the orders didn't have
  // Whether another variety will do. Null: one of the same name.
  std::function<bool(const record_buffer* wanted, const record_buffer* offered)> accepts = nullptr;
};
bool has_come_whole(const record_buffer* order);  // all that it has of varieties
bool awaits_more(const record_buffer* order, int line);  // not when more has come than was ordered
bool is_closed_line(const record_buffer* order, int line);  // it has code C: its rest won't come
// What a line of a grower's contract pays per `unit`. Nothing: it can't be told in that.
std::optional<double> grower_price(const record_buffer* contract, int line, const seed_unit& unit,
                                   const seed_goods&);
// False: an order is locked or can't be written, and the filing must fail.
bool receive_on_orders(const order_receipt&, const std::vector<receipt_line>& stored, std::vector<receipt_line>& now);
// A purchase that was put right before its order has found nothing there for such a line, or has taken it
// from other lines. When the order is put right, too, that may be another matter.
bool misses_its_line(const record_buffer* order, const receipt_line&);
// The order that is being filed has these lines once more. The caller writes it, and keeps what they have
// taken.
void receive_again(int db, record_buffer* order, const std::vector<receipt_line*>&);
// An order as it would be if these lines had taken nothing of it. Null: there is none.
record_ptr order_without(int db, mlDMA order, const std::vector<receipt_line>& taken);
// A dry run, for the question before it: an order that somebody has closed would still have something to come.
bool has_closed_rest(const order_receipt&, const std::vector<receipt_line>& stored,
                     const std::vector<receipt_line>& now);
// The same before a voided purchase counts again: the numbers of orders that would get too much, since others
// have brought some of it meanwhile. What came too many came so the first time, too.
std::vector<std::string> orders_served_since(const order_receipt&, const std::vector<receipt_line>& now);
// The same for the questions that `accepts` has: it is called as it will be when the lines are received.
void try_to_receive(const order_receipt&, const std::vector<receipt_line>& stored,
                    const std::vector<receipt_line>& now);
