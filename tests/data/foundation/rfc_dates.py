#!/usr/bin/env python3
"""Writes rfc_dates.txt: dates of mail and HTTP headers as Python's email.utils writes and reads them.

Each line: seconds since 1970 in UTC, offset in minutes, text."""
import datetime
import email.utils
import pathlib
import random

random.seed(1)
UTC = datetime.timezone.utc
texts = [
    "Sunday, 06-Nov-94 08:49:37 GMT",
    "Sun Nov  6 08:49:37 1994",
    "Sun,06 Nov 1994 08:49:37 GMT",
    "6 Nov 1994 08:49 +0130",
    "06 Nov 94 08:49:37 EST",
    "06 Nov 1994 08:49:37 cdt",
    "06 Nov 49 08:49:37 PST",
    "Tue, 29 Feb 2000 23:59:59 -0000",
]
for _ in range(400):
    zone = datetime.timezone(datetime.timedelta(minutes=random.randrange(-14 * 60, 14 * 60, 15)))
    moment = datetime.datetime(random.randint(1900, 2999), random.randint(1, 12), random.randint(1, 28),
                               random.randint(0, 23), random.randint(0, 59), random.randint(0, 59))
    texts.append(email.utils.format_datetime(moment.replace(tzinfo=zone)))
    texts.append(email.utils.format_datetime(moment.replace(tzinfo=UTC), usegmt=True))

lines = []
for text in texts:
    *fields, offset = email.utils.parsedate_tz(text)
    offset = offset or 0
    moment = datetime.datetime(*fields[:6], tzinfo=UTC) - datetime.timedelta(seconds=offset)
    lines.append(f"{int(moment.timestamp())} {offset // 60} {text}\n")
pathlib.Path(__file__).with_suffix(".txt").write_text("".join(lines))
