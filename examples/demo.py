"""Connects to a local database, fills a table and prints its rows.

The same program works against Dynamics 365: there, Server is the address of the organisation, and
UserID and Password (or Authentication=OAuth and a RefreshToken) sign in.
"""

import datetime

import vornask


def print_table(cursor):
    rows = [[column.name for column in cursor.description]]
    rows += [["" if value is None else str(value) for value in row] for row in cursor.fetchall()]
    widths = [max(len(row[i]) for row in rows) for i in range(len(rows[0]))]
    for number, row in enumerate(rows):
        print("  ".join(text.ljust(width) for text, width in zip(row, widths)).rstrip())
        if number == 0:
            print("  ".join("-" * width for width in widths))


connection = vornask.connect("Server=:memory:")
cursor = connection.cursor()
cursor.execute(
    "CREATE TABLE account (id INTEGER PRIMARY KEY, name NVARCHAR(100), revenue FLOAT,"
    " active BIT, since DATETIME)"
)
cursor.executemany(
    "INSERT INTO account (name, revenue, active, since) VALUES (?, ?, ?, ?)",
    [
        ("Harbour Tools", 1250000.5, True, datetime.datetime(2019, 4, 1, 9, 30)),
        ("Čapek & söner", 87000.0, True, datetime.datetime(2021, 11, 15)),
        ("Northern Mills", None, False, datetime.datetime(2015, 1, 2, 3, 4, 5)),
    ],
)
connection.commit()

cursor.execute("SELECT name, revenue, active, since FROM account WHERE since > ? ORDER BY name",
               [datetime.datetime(2016, 1, 1)])
print_table(cursor)
connection.close()
