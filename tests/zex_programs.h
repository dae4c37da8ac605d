// For tests and benchmarks of the report language: invoices with just what reports read, and two programs as
// the report designer writes them.
#pragma once
#include "record/record.h"
#include "slotio/slotio.h"
#include "tables/name.h"
#include "tables/nv.h"
#include "tables/tj.h"

// Fills a database with customers and invoices and holds report programs to run over them. The
// address that put_name returns is what put_invoice expects as its customer, so names are written
// first. An invoice is two records, a journal entry with the money, the day and the customer, and
// the invoice itself, which points to the entry and tells by line number which amount is whose.
// The programs are plain text: the short one comes as a head and a body, where the body supplies
// the run_report label that the head jumps to, and the long one is complete.
inline mlDMA put_name(int db, const char* code, const char* full_name) {
  record_buffer* r = rcalc(db, dadfil(db, name::table));
  occ_put_text(r, name::text::code, 1, code);
  occ_put_text(r, name::text::name, 1, full_name);
  occ_put_text(r, name::text::search_names, 1, full_name);
  return rcwrtd(db, r);
}

// One line for each amount, in cents, all charged to the customer.
inline mlDMA put_invoice(int db, const std::string& number, mlDMA customer, int day,
                         const std::vector<std::int64_t>& amounts) {
  // Both records are built side by side, so that a line has the same number in each. The invoice
  // itself gets neither day nor customer here; these stand in the journal alone.
  record_buffer *invoice = rcalc(db, dadfil(db, nv::table)), *journal = rcalc(db, dadfil(db, tj::table));
  std::int64_t total = 0;
  int line = 0;
  // The amounts are in cents, and each is posted with its sign turned, so that the entry adds up
  // to zero. For 1000 and 250 the journal gets -1000, -250 and then 1250 for the customer.
  for (const std::int64_t amount : amounts) {
    // The line is raised before its first use, because occurrences are counted from 1.
    total += amount, ++line;
    // Must not be empty: generated_report goes through an invoice's lines by their descriptions
    // and stops at the first empty one, so the lines after it would be left out.
    occ_put_text(invoice, nv::text::description, line, ("Line " + std::to_string(line)).c_str());
    // A fixed quantity with a fraction; the amounts don't depend on it.
    occ_put_text(invoice, nv::text::shipped, line, "1.5");
    // Names the journal line that holds this line's amount. It equals the invoice's own line only
    // because the loop fills both records in step; a further posting in between would need a
    // counter of its own.
    occ_put_text(invoice, nv::text::sales_posting, line, std::to_string(line).c_str());
    occ_put_text(journal, tj::text::amount, line, std::to_string(-amount).c_str());
  }
  occ_put_text(journal, tj::text::amount, ++line, std::to_string(total).c_str());
  occ_put_value(journal, tj::value::name, 1, customer);
  put_fixed_int(journal, tj::fixed::date, day);
  occ_put_text(invoice, nv::text::number, 1, number.c_str());
  // Has to come after the total is posted, since line now is the total's: 3 for two amounts.
  occ_put_text(invoice, nv::text::account_posting, 1, std::to_string(line).c_str());
  // The journal is written first, as the invoice needs its address. A result of 0, which the
  // library tool takes for a failure, would be stored like an address, so the caller must have a
  // database that can be written.
  occ_put_value(invoice, nv::value::journal, 1, rcwrtd(db, journal));
  // The caller gets the invoice's address; the journal is reached through it.
  return rcwrtd(db, invoice);
}

// One filter, one subtotal. The head, without its screen( call, and what follows that.
constexpr const char* sample_head = R"zex(
pagelength(66)
bodylength(58)
pagewidth(500)
screen(screen)

void screen(),repaint(),tmpidx(),ini_report(),unhelp(),msg_window(),pause()
void fdput(),lock_title(),hold_changed()
word mod_ok(),priv_ok(),get_file_id(),srhs(),rpt_dest(),sel_handle,idx_handle,tmp_handle
word reject_data,prompts_loaded,group_headings,data_selected,gb_row,device
double TOT
doubleint dint_var(1)
string str_var(1)[0]
sel_handle = open_select(NV by NUMBER)
screen(1|64,1,0L,"RG_REPORT")
end

screen:
goto build_screen
goto build_screen
goto run_report
build_screen:
return
)zex";

// For each invoice the filter decides first: reject_data starts as -1, and only 1 skips the row.
// The subtotal is tested before the row is printed, so TOT still holds just the former customer's
// invoices, and the name comes from OLD, which print_data set, because the record at hand is
// already the next customer's. Totals of 100 and 250 for one customer and 400 for another give 350
// at the change, then 400 after the loop, where changed(1) stands before the last test. Invoices
// come by number, so a customer who returns later gets another subtotal.
constexpr const char* sample_body = R"zex(
run_report:
ini_report()
if rpt_dest() & 62 = 0 device = 1 else device = 2
TOT = 0
data_selected = 0
changed(0)
put_status("Processing...")
restart(sel_handle)
while select(sel_handle) # 0
hold_changed(-1)
reject_data = -1
call test_filter
if reject_data = 1 goto rr10
call test_subtots
call print_data
rr10:
endwhile

_SUBFIELD = 1
changed(1)
if data_selected = 1 call test_subtots
_DONE = 1
changed(0)
if #data_selected put_status("Nothing to print") else put_status("Done")
formfeed(1)
repaint($prompt 01 of rg_report$)
return

print_data:
str_var(1) = $NUMBER OF NV$
dint_var(1) = $TOTAL OF NV$
TOT = TOT + dint_var(1)
OLD($CUSTOMER OF NV->NAME OF NAME$,0)
??"{{x0}}'        '{{r45}}#,###,###^##", &
str_var(1),dint_var(1)
data_selected = 1
return

test_filter:
if instr($NUMBER OF NV$,$$prompt 01 of rg_report$ of screen$) # 0 &
  reject_data = 2 else reject_data = 1: return
return

test_subtots:
if CHANGED($CUSTOMER OF NV$) # 0 &
  call print_subtot1
return

print_subtot1:
??"{{x0}}~{{r45}}#,###,###^##", &
OLD($CUSTOMER OF NV->NAME OF NAME$),TOT
TOT = 0
return
)zex";

// All the rest that the designer generates: a launch screen, a range of keys, sorting by a temporary index, a
// heading, wrapped text, lines of an invoice, links, and the line whose bracket is misplaced.
constexpr const char* generated_report =
    R"zex({        }!********************************************************************
{B1      }! BYCUST
{D2-1    }! "NUMBER OF NV &
{        }! *** Report code begins here. ***
{CODE    } pagelength(66)
{CODE    } bodylength(58)
{CODE    } pagewidth(500)
{CODE    } header(header)
{CODE    } finish(finish)
{CODE    } screen(screen)
{CODE    } 
{CODE    } void put_prompt(),put_scr_title(),put_scr_pmt(),put_status(),rcwrt(),rcwrtd()
{CODE    } word mod_ok(),priv_ok(),get_file_id(),srhs(),rpt_dest(),sel_handle,idx_handle,tmp_handle
{CODE    } word reject_data,prompts_loaded,group_headings,data_selected,gb_row,device
{CODE    } word open_database(),dadfil(),selfile_id,db_id,MULTI,MULT1
{CODE    } doubleint selDMA,find_gl(),find_inv(),find_name()
{CODE    } string export_type[1],hd_str(10)[60],ofd_str(10)[20]
{CODE    } double TOT,ALL
{CODE    } string linebreakxc(),lb_test[10]
{CODE    } word word_var(1)
{CODE    } doubleint dint_var(1)
{CODE    } string str_var(2)[0],hot_var(1)[40]
{CODE    }                                                  ! ZEX Freeform (1) - your code goes here. <<<<< Section 1
{CODE    } if mod_ok(1L<<2) = 0 or priv_ok(1L<<2,0,32) = 0 unhelp(): end
{CODE    } _CENTER = 40
{CODE    } sel_handle = open_select(NV by NUMBER)
{CODE    } tmp_handle = open_select(NV by temp)
{CODE    } prompts_loaded = 0
{CODE    } screen(1|64,1,0L,"RG_REPORT")
{CODE    } tmpidx(0L,0L)
{CODE    } end
{CODE    } 
{CODE    } run_report:
{CODE    } ini_report()
{CODE    } if rpt_dest() & 62 = 0 device = 1 else device = 2
{CODE    } TOT = 0
{CODE    } ALL = ""
{CODE    } changed(0)
{CODE    } tmpidx(0L, _STRING,14, _SUBNUM,2, 0L)
{CODE    } restart(sel_handle >= str($$prompt 01 of rg_report$ of screen$))
{CODE    } while 1 # 0
{CODE    } selDMA = select(sel_handle)
{CODE    } if selDMA = 0 break
{CODE    } if str(_KEY[1;14]) > str($$prompt 02 of rg_report$ of screen$) break
{CODE    } if ($DATE OF NV$ <= $$prompt 03 of rg_report$ of screen$ AND&
{CODE    }    $TOTAL OF NV$ # 0) OR&
{CODE    }    (1 == 2 )&
{CODE    }   reject_data = 0 else continue
{CODE    } for MULT1 = 1 to 32000
{CODE    } if chr($DESCRIPTION(MULT1) OF NV$) = chr(0) break
{CODE    } tmpidx(&$CUSTOMER OF NV->NAME OF NAME$,14, &MULT1,2, &selDMA,8, 0L)
{CODE    } next
{CODE    } endwhile
{CODE    } restart(tmp_handle)
{CODE    } data_selected = 0
{CODE    } while select(tmp_handle) # 0
{CODE    } data_selected = 1
{CODE    } MULTI = max(_SUBFIELD,1)
{CODE    } hold_changed(-1)
{CODE    } call test_subtots
{CODE    } call print_data
{CODE    } endwhile
{CODE    } changed(1)
{CODE    } if data_selected = 1 call test_subtots
{CODE    } _DONE = 1
{CODE    } changed(0)
{CODE    } if #data_selected put_status("Nothing to print") else put_status("Done")
{CODE    } formfeed(1)
{CODE    } repaint($prompt 01 of rg_report$)
{CODE    } return
{CODE    } 
{CODE    } print_data:
{CODE    } str_var(1) = $NUMBER OF NV$
{CODE    } get_hotspot(hot_var(1),find_dma($NUMBER OF NV$),"NV")
{CODE    } word_var(1) = $DATE OF NV$
{CODE    } str_var(2) = $DESCRIPTION(MULTI) OF NV$
{CODE    } dint_var(1) = $AMOUNT(MULTI) OF NV$
{CODE    } TOT = TOT + dint_var(1)
{CODE    } OLD($CUSTOMER OF NV->NAME OF NAME$,0)
{CODE    } ofd_str(1) = find_dma(CUSTOMER OF NV)): old(ofd_str(1,0)
{CODE    } string lb3_str1[80],lb3_str2[8]
{CODE    } lb3_str1 = str_var(2)
{CODE    } linebreakxc(device,lb3_str1,4,lb3_str2,lb3_str1)
{CODE    } ??"{{x0}}~{'    '}{{x8}}' /  /   '{{x20}}/--/{{r45}}#,###,###^##", &
{CODE    } hot_var(1),str_var(1),word_var(1),lb3_str2,dint_var(1)
{CODE    } while 1 # 0
{CODE    } lb_test = linebreakxc(device,lb3_str1,4,lb3_str2,lb3_str1)
{CODE    } if lb_test = "" break
{CODE    } ??"{{x20}}/--/", &
{CODE    } lb3_str2
{CODE    } endwhile
{CODE    } return
{CODE    } 
{CODE    } test_subtots:
{CODE    } if CHANGED($CUSTOMER OF NV$) # 0 OR&
{CODE    }    CHANGED($SHIP VIA OF NV$) # 0 &
{CODE    }   CHANGED($SHIP VIA OF NV$): &
{CODE    }   call print_subtot1
{CODE    } return
{CODE    } 
{CODE    } print_subtot1:
{CODE    } ALL = ALL + TOT
{CODE    } get_hotspot(hot_var(1),doubleint(old(ofd_str(1))),"NAME")
{CODE    } ??"{{x0}}~{~}{{r45}}#,###,###^##", &
{CODE    } hot_var(1),OLD($CUSTOMER OF NV->NAME OF NAME$),TOT
{CODE    } TOT = 0
{CODE    } return
{CODE    } 
{CODE    } finish:
{CODE    } ??"{{x0}}All{{r45}}#,###,###^##", &
{CODE    } ALL
{CODE    } return
{CODE    } 
{CODE    } header:
{CODE    } hd_str(1) = _PAGE
{CODE    } ??[0,0]"{{r45}}Page ###",hd_str(1)
{CODE    } string title1[21]
{CODE    } title1 = "Number  Date"
{CODE    } ??[1,0]title1
{CODE    } lock_title(title1,1)
{CODE    } _ROW = 2
{CODE    } for gb_row = _ROW to _BODYLENGTH step 2
{CODE    } ??[gb_row,0]"{{c=palegray,ht80,1}}{{c=}}"
{CODE    } next
{CODE    } _ROW = 2
{CODE    } return
{CODE    } 
{CODE    } build_screen:
{CODE    } put_scr_title("Sales by customer")
{CODE    } put_scr_pmt($prompt 01 of rg_report$,"225","292","140","25","First invoice:","225","432","100","25","~","","","","0","","(FIRST)","284","434","The first\to print")
{CODE    } put_scr_pmt($prompt 02 of rg_report$,"250","292","140","25","Last invoice:","250","432","100","25","~","","","","0","","(LAST)","","","")
{CODE    } put_scr_pmt(-$prompt 03 of rg_report$,"275","292","140","25","Ending Date:","275","432","100","25","##/##/####","","","","128","","","","","")
{CODE    } call preload_pmts
{CODE    } return
{CODE    } 
{CODE    } preload_pmts:
{CODE    } if prompts_loaded = 1 return
{CODE    } fdput(0L,$prompt 03 of rg_report$,0,str(jdate("12/31/2026")))
{CODE    } prompts_loaded = 1
{CODE    } return
{CODE    } 
{CODE    } screen:
{CODE    } goto build_screen
{CODE    } goto preload_pmts
{CODE    } goto run_report
{CODE    } goto scr_pmt1
{CODE    } goto scr_pmt2
{CODE    } goto scr_pmt3
{CODE    } 
{CODE    } scr_pmt1:
{CODE    } put_status("From " + $$prompt 01 of rg_report$ of screen$)
{CODE    } return
{CODE    } scr_pmt2:
{CODE    } return
{CODE    } scr_pmt3:
{CODE    } return
)zex";
