"""A portal that makes, changes and delivers orders by chance until its time is up or its station has died.
It prints the numbers of those that it has made."""
import random
import sys
import time

from dealer import Dealer, Refused

path, seed, seconds = sys.argv[1], int(sys.argv[2]), float(sys.argv[3])
dice = random.Random(seed)
varieties = ["CRN4210", "ALF301", "ALF301.A26", "ALF301-B", "BRM40", "CLV12", "INOC4", "SOY24"]
made = []


def some_lines():
    request = []
    for line in range(1, dice.randint(2, 6)):
        request += [(12, line, dice.randint(1, 9)), (14, line, dice.choice(varieties))]
    return request


def one_call(portal):
    if not made or dice.random() < 0.3:
        customer = dice.choice(["LINDEN", "RUSK", "PINE"])
        answer = portal.call("dealer_create_salesorder2", (3, 1, customer), *some_lines())
        if answer.result == "1":
            made.append(answer.text(1))
        return
    order = (1, 1, dice.choice(made))
    portal.call(*dice.choice([
        ("dealer_add_line_items", order, *some_lines()),
        ("dealer_update_salesorder", order, *some_lines()),
        ("AddLotsToWebSalesorder", order),
        ("dealer_finalize_salesorder", order),
        ("dealer_finalize_salesorder", order, (1, 2, "", 1)),
        ("dealer_get_salesorder", order),
    ]))


def connected():
    """The station may still be starting."""
    patience_ends = time.time() + 5 * seconds
    while True:
        try:
            return Dealer(path)
        except OSError:
            if time.time() > patience_ends:
                raise
            time.sleep(0.05)


try:
    portal = connected()
    end = time.time() + seconds
    while time.time() < end:
        one_call(portal)
except (OSError, Refused):
    pass
print(*made)
