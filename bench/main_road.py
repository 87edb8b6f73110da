"""Times the road that every program takes: import, connect, execute, fetch, close.

The same rows are read through Python's own sqlite3 from the same file, and the ratio of the two
times is what to compare between two versions: it hardly depends on the machine. Each figure is the
best of several runs.
"""

import os
import sqlite3
import subprocess
import sys
import tempfile
import time

import vornask

ROWS = 50000
RUNS = 5

COLUMNS = [
    ("id", "INTEGER", "i"),
    ("quantity", "INT", "i % 1000"),
    ("price", "FLOAT", "i * 0.25"),
    ("name", "NVARCHAR(100)", "'Account number ' || i"),
    ("city", "NVARCHAR(20)", "'Město ' || i % 50"),
    ("active", "BIT", "i % 2"),
    ("created", "DATETIME", "datetime('2020-01-01', i || ' minutes')"),
    ("note", "NVARCHAR(100)", "NULL"),
]


def best(action):
    times = []
    for _ in range(RUNS):
        start = time.perf_counter()
        action()
        times.append(time.perf_counter() - start)
    return min(times)


def fill(path):
    with sqlite3.connect(path) as database:
        columns = ", ".join(f"{name} {kind}" for name, kind, _ in COLUMNS)
        values = ", ".join(value for _, _, value in COLUMNS)
        database.execute(f"CREATE TABLE account ({columns})")
        database.execute(
            "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ?)"
            f" INSERT INTO account SELECT {values} FROM n", [ROWS])
    database.close()


def report(what, seconds, reference=None):
    ratio = f"{seconds / reference:8.2f} x sqlite3" if reference else ""
    print(f"{what:28} {seconds * 1000:9.2f} ms {ratio}")


def main():
    report("import", best(lambda: subprocess.check_call([sys.executable, "-c", "import vornask"]))
           - best(lambda: subprocess.check_call([sys.executable, "-c", ""])))

    with tempfile.TemporaryDirectory() as folder:
        path = os.path.join(folder, "bench.db")
        fill(path)

        report("connect and close", best(lambda: vornask.connect(Server=path).close()),
               best(lambda: sqlite3.connect(path).close()))

        for what, sql, rows in [
            ("one row, 100 times", "SELECT * FROM account WHERE rowid = 7", 1),
            (f"{ROWS} rows of {len(COLUMNS)}", "SELECT * FROM account", ROWS),
            (f"{ROWS} integers", "SELECT id FROM account", ROWS),
            (f"{ROWS} texts", "SELECT name FROM account", ROWS),
        ]:
            times = []
            for connection in (vornask.connect(Server=path), sqlite3.connect(path)):
                cursor = connection.cursor()

                def read():
                    for _ in range(100 if rows == 1 else 1):
                        cursor.execute(sql)
                        assert len(cursor.fetchall()) == rows

                times.append(best(read))
                connection.close()
            report(what, *times)


if __name__ == "__main__":
    main()
