"""A portal that makes, changes, delivers and voids orders by chance until its time is up or its station has died."""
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


end = time.time() + seconds
try:
    while time.time() < end:
        try:
            portal = Dealer(path)
            break
        except OSError:
            time.sleep(0.05)  # the station is still starting
    while time.time() < end:
        one_call(portal)
except (OSError, Refused):
    pass
print(len(made))
