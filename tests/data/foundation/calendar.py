#!/usr/bin/env python3
"""Writes calendar.txt: for each century of the years 1 to 9999, the CRC-32 of one line for every day
("year-month-day ordinal weekday", Monday = 1), as Python's datetime knows them."""
import datetime
import pathlib
import zlib

checksums = {}
for ordinal in range(1, datetime.date.max.toordinal() + 1):
    day = datetime.date.fromordinal(ordinal)
    line = f"{day.year}-{day.month}-{day.day} {ordinal} {day.isoweekday()}\n".encode()
    century = day.year // 100
    checksums[century] = zlib.crc32(line, checksums.get(century, 0))

target = pathlib.Path(__file__).with_suffix(".txt")
target.write_text("".join(f"{century} {crc}\n" for century, crc in checksums.items()))
