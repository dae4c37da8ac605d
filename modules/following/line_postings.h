// What a stored document has posted for the goods of its lines, and posts when these have moved once more.
// Its postings stay, but for their amounts: what else has changed stands behind them in the journal record.
// When its period is over, the journal record stays as it is, and the same accounts get the difference on the
// day of the correction.
#pragma once
#include "modules/document/settling.h"
#include "stored_lines.h"

class line_postings {
 public:
  line_postings(const document_block&, filing& stored, const stored_lines&);

  int made_line() const { return made; }  // of an entry that only makes goods of others; 0: it doesn't
  int to_stock(int line) const;           // the number of the posting; 0: there is none
  int to_others(int line) const;          // that balances it
  amount worth(int line) const;           // in cents

  bool are_closed() const { return day != date; }
  // The line has moved these goods now, and they are worth so much more than its posting says.
  void change(int line, amount more, std::string taken);
  // What a job has taken there has cost it so much more since, which `has_it` by now.
  void charge_job(int line, amount more, const composite_account& has_it);
  bool write_charges(std::uint16_t day);  // on which these are posted
  // `corrected`: the document before it that was put right. False: it couldn't be.
  bool write(const std::set<mlDMA>& moved, const filing& corrected);

 private:
  int made_of_others() const;
  composite_account account(int posting) const;
  void post(int posting, amount debit);
  void keep(int line, amount more, std::string& taken);
  mlDMA department_of(int line) const;
  void give_to_department(int line, amount more, std::size_t first);
  void renew_job_bill(int line);
  void put_taken(int line, const std::string& now);
  int last_named() const;  // of the journal record's lines, by the document
  bool post_anew();
  bool post_correction(std::uint16_t on);

  const document_block& b;
  filing& stored;
  const stored_lines& lines;
  const document_fields& at;
  const int made;
  const std::uint16_t date, day;  // of the document, and on which its goods' cost is corrected
  bool has_posted = false;
  journal_entry entry = {};  // what the journal record gets in addition
  std::vector<kept_posting> kept = {};
};
