#!/usr/bin/env python3
"""Writes decimals.txt: random decimal numbers in ascending order, as Python's decimal knows them.

Each line: the text, its plain form, the nearest double, a number of places, and the number times
10^places cut, rounded half up and rounded half to even ("-" beyond 64 bits)."""
import decimal
import pathlib
import random

decimal.getcontext().prec = 200
random.seed(1)


def random_text():
    whole = "".join(random.choices("0123456789", k=random.choice([0, 1, 2, 5, 15, 18, 19, 20, 30])))
    places = "".join(random.choices("0125", k=random.choice([0, 1, 2, 4, 5, 10, 30])))
    text = random.choice(["", "-", "+"]) + whole + ("." + places if places else "")
    if not whole and not places:
        text += "0"
    return text + random.choice(["", "", "", "e3", "E-7", "e+2"])


def plain(number):
    text = format(number, "f")
    if "." in text:
        text = text.rstrip("0").rstrip(".")
    return "0" if text in ("-0", "") else text


def scaled(number, places, rounding):
    whole = int((number * 10**places).to_integral_value(rounding))
    return str(whole) if -(2**63) <= whole < 2**63 else "-"


rows = []
for text in {random_text() for _ in range(3000)}:
    number = decimal.Decimal(text)
    places = random.choice([0, 0, 4, 2])
    modes = (decimal.ROUND_DOWN, decimal.ROUND_HALF_UP, decimal.ROUND_HALF_EVEN)
    rows.append((number, text, plain(number), repr(float(number) + 0.0), str(places),
                 *(scaled(number, places, mode) for mode in modes)))
rows.sort(key=lambda row: row[0])
target = pathlib.Path(__file__).with_suffix(".txt")
target.write_text("".join(" ".join(row[1:]) + "\n" for row in rows))
