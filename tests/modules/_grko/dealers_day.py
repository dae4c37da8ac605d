"""What a portal does in a day, and what broken programs do. Prints nothing when all is well."""
import os
import struct
import sys

from dealer import Dealer, Refused

path = sys.argv[1]
portal = Dealer(path)


def expect(what, is_so):
    if not is_so:
        print("expected:", what)


def orders_of(customer):
    return portal.call("dealer_list_salesorders", (1, 1, customer)).column(1)


# Linden pays no tax: 40 bags at 241.00 and 500 pounds at an agreed 3.25.
made = portal.call("dealer_create_salesorder2", (3, 1, "LINDEN"), (7, 1, "04/15/27"), (8, 1, "Leave {it} at\tthe gate"),
                   (12, 1, "40"), (14, 1, "crn4210"), (27, 1, "SPRING"), (12, 2, "500"), (14, 2, "ALF301.A26"), (17, 2, "3.25"))
number, address = made.text(1), made.address(1)
expect("an order for 11,265.00", (made.result, made.text(24)) == ("1", "1126500"))
expect("lines in the varieties' units", made.column(13) == ["U", "L"])

# By its address as well as by its number.
more = portal.call("dealer_add_line_items", (1, 1, "", address), (12, 1, "10"), (14, 1, "BRM40"))
expect("a third line, 35.80 more", (more.result, more.text(24), more.column(12)) == ("1", "1130080", ["40", "500", "10"]))
read = portal.call("dealer_get_salesorder", (1, 1, number))
expect("the order as it was made", (read.text(3), read.text(7), read.column(17)) == ("LINDEN", "04/15/27", ["241.00", "3.25", "3.58"]))
expect("its comment without markup", read.text(8) == "Leave (it) atthe gate")
changed = portal.call("dealer_update_salesorder", (1, 1, number), (12, 1, "30"), (14, 1, "CRN4210"))
expect("30 bags alone", (changed.result, changed.text(24), changed.column(12)) == ("1", "723000", ["30"]))
expect("their program still", changed.column(27) == ["SPRING"])

# Whatever a clerk is refused, a program is; and it's told why.
before = orders_of("LINDEN")
for why, request in [
    ("hold on all activity", [(3, 1, "BRIGHT"), (14, 1, "CRN4210")]),
    ("NOT AUTHORIZED", [(3, 1, "OTTO"), (12, 1, "1"), (14, 1, "RYE7")]),
    ("NOSUCH can't be ordered", [(3, 1, "LINDEN"), (12, 1, "1"), (14, 1, "NOSUCH")]),
    ("is no number", [(3, 1, "LINDEN"), (12, 1, "1; DROP"), (14, 1, "CRN4210")]),
    ("1.2.3 is no number", [(3, 1, "LINDEN"), (12, 1, "1.2.3"), (14, 1, "CRN4210")]),
    ("1-2 is no number", [(3, 1, "LINDEN"), (12, 1, "1"), (14, 1, "CRN4210"), (17, 1, "1-2")]),
    ("is no date", [(3, 1, "LINDEN"), (2, 1, "13/45/27"), (14, 1, "CRN4210")]),
    ("no such customer", [(3, 1, "", address), (14, 1, "CRN4210")]),
]:
    answer = portal.call("dealer_create_salesorder2", *request)
    expect("%s, not %s %s" % (why, answer.result, answer.messages), answer.result == "0" and why in answer.messages)
expect("no further order", orders_of("LINDEN") == before)
expect("no other function", portal.call("delet").result == "refused")

lots = portal.call("web_add_lots", (1, 1, "100"), (2, 1, "L"), (4, 1, "ALF301"))
expect("100 pounds of one lot", lots.column(1) == ["100"] and lots.address(2) != 0)
lots = portal.call("web_add_lots", (1, 1, "7900"), (4, 1, "CLV12"), (1, 2, "100"), (4, 2, "CLV12"))
expect("no pound of clover twice", lots.column(1) == ["300", "7600", "50"])
lots = portal.call("web_add_lots", (1, 1, "4O"), (2, 1, "L"), (4, 1, "ALF301"))
expect("no 4 pounds for 4O", lots.result == "0" and "4O is no number" in lots.messages)
sold = portal.call("dealer_create_salesorder2", (1, 1, "SOLD"), (3, 1, "LINDEN"), (12, 1, "7000"), (14, 1, "CLV12.C3"), (15, 1, "25LB BAG"))
lots = portal.call("web_add_lots", (1, 1, "9999"), (2, 1, "L"), (3, 1, "50LB BAG"), (4, 1, "CLV12"))
expect("no clover that is sold in other bags", (sold.result, lots.column(1)) == ("1", ["300", "650"]))
portal.call("dealer_finalize_salesorder", (1, 1, sold.text(1)), (1, 2, "", 1))

# An order whose lots are all there is delivered and paid at once; else it waits with what there is.
web = portal.call("dealer_create_salesorder2", (3, 1, "LINDEN"), (12, 1, "100"), (14, 1, "ALF301"), (12, 2, "2"), (14, 2, "INOC4"))
expect("a paid order", portal.call("AddLotsToWebSalesorder", (1, 1, web.text(1))).result == "0")
expect("that it is closed", portal.call("AddLotsToWebSalesorder", (1, 1, web.text(1))).result == "3")
web = portal.call("dealer_create_salesorder2", (3, 1, "LINDEN"), (12, 1, "40000"), (14, 1, "CLV12"), (12, 2, "5"), (14, 2, "BRM40"))
short = portal.call("AddLotsToWebSalesorder", (1, 1, web.text(1)))
expect("red clover to be short by 32,350", (short.result, short.column(1), short.column(2)) == ("1", ["CLV12"], ["32350"]))
read = portal.call("dealer_get_salesorder", (1, 1, web.text(1)))
expect("a line for what is missing", read.column(12) == ["7650", "32350", "5"])
web = portal.call("dealer_create_salesorder2", (3, 1, "LINDEN"), (12, 1, "25000"), (14, 1, "ALF301.A26"))
expect("a lot that lies in two places", portal.call("AddLotsToWebSalesorder", (1, 1, web.text(1))).result == "0")
read = portal.call("dealer_get_salesorder", (1, 1, web.text(1)))
expect("no more from either than it has", (read.column(12), read.column(15)) == (["22500", "2500"], ["50LB BAG:WH1", "50LB BAG:WH2"]))
before = orders_of("LINDEN")

final = portal.call("dealer_finalize_salesorder", (1, 1, number), (1, 2, "", 1))
read = portal.call("dealer_get_salesorder", (1, 1, number))
expect("a void, final order", (final.result, read.text(9), read.text(10)) == ("1", "1", "1"))
expect("no change of a void one", portal.call("dealer_add_line_items", (1, 1, number), (14, 1, "BRM40")).result == "0")
portal.close()

# Broken programs lose the line, and no more.
good = b"dealer_create_salesorder2\n3\t1\t0\tLINDEN\n12\t1\t0\t5\n14\t1\t0\tCRN4210"
for body in [os.urandom(3000), struct.pack("<II", 5, 0xFFFFFFF0), struct.pack("<II", 5, 2000000) + b"x" * 2000000,
             struct.pack("<II", 3, 5) + b"MAIN\0", struct.pack("<II", 5, len(good)) + good[:-9]]:
    broken = Dealer(path)
    try:
        broken.line.sendall(body)
    except OSError:
        pass
    broken.close()
portal = Dealer(path)
for body in [os.urandom(5000), b"", b"\n" * 5000, b"dealer_get_salesorder\n1\t1\t99999999999999999999\tx",
             b"dealer_get_salesorder\n" + b"1\t1\t0\t" + b"9" * 3000]:
    portal.send(Dealer.CALL, body)
    expect("a refusal of nonsense", portal.answer().result == "refused")
for address in [1, 7, 2**31, 2**63 - 1, -1]:
    for function in ["dealer_get_salesorder", "dealer_add_line_items", "dealer_finalize_salesorder"]:
        expect("no order at %d" % address, portal.call(function, (1, 1, "", address)).result == "0")
expect("no order from any of these", sorted(orders_of("LINDEN")) == sorted(before))

# The head alone first. Its answer has room for two lines: an empty one, and the mark of the end.
begun = portal.call("dealer_create_salesorder", (1, 1, "LINDEN"), (2, 1, "RUSK"))
expect("an order without lines, for Rusk", (begun.result, begun.text(11), begun.text(12, 2)) == ("1", "RUSK", "\u00f6"))
filled = portal.call("dealer_add_line_items", (1, 1, begun.text(1)), (12, 1, "10"), (14, 1, "BRM40"))
expect("its first line", (filled.result, filled.text(24)) == ("1", "3580"))
portal.close()
