"""Times the road that every program takes: import, connect, execute, fetch, close.

The same rows are read through Python's own sqlite3 from the same file, and the ratio of the two
times is what to compare between two versions: it hardly depends on the machine. Each figure is the
best CPU time of several runs, for which the two take turns: a machine's clock may change.
"""

import os
import sqlite3
import subprocess
import sys
import tempfile
import time
from functools import partial

import vornask

ROWS = 50000
RUNS = 25

COLUMNS = [
    ("id", "INTEGER", "i"),
    ("quantity", "INT", "i % 1000"),
    ("price", "FLOAT", "i * 0.25"),
    ("name", "NVARCHAR(100)", "'Account number ' || i"),
    ("city", "NVARCHAR(20)", "'Město ' || (i % 50)"),
    ("active", "BIT", "i % 2"),
    ("created", "DATETIME", "datetime('2020-01-01', i || ' minutes')"),
    ("note", "NVARCHAR(100)", "NULL"),
]


def best(*actions):
    times = [[] for _ in actions]
    for _ in range(RUNS):
        for action, seconds in zip(actions, times):
            start = time.process_time()
            action()
            seconds.append(time.process_time() - start)
    return [min(seconds) for seconds in times]


def connect_both(path):
    ours = vornask.connect(Server=path)
    ours.autocommit = False
    return ours, sqlite3.connect(path)


def import_time():
    program = "from time import process_time as t; s = t(); import vornask; print(t() - s)"
    return min(float(subprocess.check_output([sys.executable, "-c", program])) for _ in range(RUNS))


def fill(path):
    with sqlite3.connect(path) as database:
        columns = ", ".join(f"{name} {kind}" for name, kind, _ in COLUMNS)
        values = ", ".join(value for _, _, value in COLUMNS)
        database.execute(f"CREATE TABLE account ({columns})")
        database.execute("CREATE TABLE pair (id INTEGER, name NVARCHAR(100))")
        database.execute(
            "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ?)"
            f" INSERT INTO account SELECT {values} FROM n", [ROWS])
    database.close()


# What programs repeat on one connection. Each gets a cursor and leaves no transaction open.

def read_change_and_commit(connection, cursor):
    for number in range(100):
        cursor.execute("SELECT * FROM pair WHERE rowid = ?", (7,)).fetchall()
        cursor.execute("UPDATE pair SET name = ? WHERE rowid = ?", (f"Pair {number}", 7))
        connection.commit()


def add_and_read(connection, cursor):
    for number in range(100):
        cursor.execute("INSERT INTO pair VALUES (?, ?)", (number, "Pair"))
        cursor.execute("SELECT * FROM pair WHERE rowid = ?", (7,)).fetchall()
    connection.commit()


def read_add_and_roll_back(connection, cursor):
    for number in range(100):
        cursor.execute("SELECT * FROM pair WHERE rowid = ?", (7,)).fetchall()
        cursor.execute("INSERT INTO pair VALUES (?, ?)", (number, "Pair"))
        connection.rollback()


def read_and_change_in_savepoints(connection, cursor):
    for number in range(100):
        cursor.execute("SAVEPOINT change")
        cursor.execute("SELECT * FROM pair WHERE rowid = ?", (7,)).fetchall()
        cursor.execute("UPDATE pair SET name = ? WHERE rowid = ?", (f"Pair {number}", 7))
        cursor.execute("RELEASE change")
    connection.commit()


def read_and_replace(connection, cursor):
    for number in range(100):
        cursor.execute("SELECT * FROM pair WHERE rowid = ?", (7,)).fetchall()
        cursor.execute("REPLACE INTO pair (rowid, name) VALUES (?, ?)", (7, f"Pair {number}"))
    connection.commit()


def read_by_many_texts(connection, cursor):
    for _ in range(10):
        for number in range(40):
            cursor.execute(f"SELECT id, name FROM pair WHERE rowid = {number}").fetchall()


LOOPS = {
    "SELECT, UPDATE and commit": read_change_and_commit,
    "INSERT and SELECT in turn": add_and_read,
    "SELECT, INSERT and rollback": read_add_and_roll_back,
    "SELECT, UPDATE in savepoints": read_and_change_in_savepoints,
    "SELECT and REPLACE in turn": read_and_replace,
    "40 different texts in turn": read_by_many_texts,
}


def prepare_loop(run, connection):
    cursor = connection.cursor()
    cursor.execute("CREATE TABLE pair (id INTEGER, name NVARCHAR(100))")
    cursor.executemany("INSERT INTO pair VALUES (?, ?)", [(i, f"Pair {i}") for i in range(50)])
    connection.commit()
    return lambda: run(connection, cursor)


def report(what, seconds, reference=None):
    ratio = f"{seconds / reference:8.2f} x sqlite3" if reference else ""
    print(f"{what:28} {seconds * 1000:9.2f} ms {ratio}")


def peak_memory(module, arguments, sql):
    """KiB that a program of its own needs to hold all rows of the query at once."""
    program = f"""if True:
        import resource, {module}
        peak = lambda: resource.getrusage(resource.RUSAGE_SELF).ru_maxrss
        cursor = {module}.connect({arguments}).cursor()
        before = peak()
        cursor.execute({sql!r})
        rows = cursor.fetchall()
        print(peak() - before)"""
    return int(subprocess.check_output([sys.executable, "-c", program]))


def main():
    report("import", import_time())

    with tempfile.TemporaryDirectory() as folder:
        path = os.path.join(folder, "bench.db")
        fill(path)

        report("connect and close", *best(lambda: vornask.connect(Server=path).close(),
                                          lambda: sqlite3.connect(path).close()))

        connections = connect_both(path)
        for what, sql, rows in [
            ("one row, 100 times", "SELECT * FROM account WHERE rowid = 7", 1),
            (f"{ROWS} rows of {len(COLUMNS)}", "SELECT * FROM account", ROWS),
            (f"{ROWS} integers", "SELECT id FROM account", ROWS),
            (f"{ROWS} texts", "SELECT name FROM account", ROWS),
        ]:
            def read(cursor):
                for _ in range(100 if rows == 1 else 1):
                    cursor.execute(sql)
                    assert len(cursor.fetchall()) == rows

            report(what, *best(*(partial(read, connection.cursor()) for connection in connections)))

        def read_anew(connection):
            for _ in range(100):
                cursor = connection.cursor()
                cursor.execute("SELECT * FROM account WHERE rowid = 7")
                assert len(cursor.fetchall()) == 1

        report("the same, new cursors",
               *best(*(partial(read_anew, connection) for connection in connections)))

        pairs = [(i, f"Pair number {i}") for i in range(5000)]

        def insert(connection):  # all in one transaction
            connection.cursor().executemany("INSERT INTO pair VALUES (?, ?)", pairs)
            connection.rollback()

        report(f"executemany, {len(pairs)} rows",
               *best(*(partial(insert, connection) for connection in connections)))
        for connection in connections:
            connection.close()

        for what, run in LOOPS.items():  # in memory, where no file's time hides the module's
            connections = connect_both(":memory:")
            report(what, *best(*(prepare_loop(run, connection) for connection in connections)))

        many = "SELECT a.* FROM account a, (SELECT rowid FROM account LIMIT 10)"
        ours = peak_memory("vornask", f"Server={path!r}", many)
        reference = peak_memory("sqlite3", repr(path), many)
        print(f"{f'peak memory, {ROWS * 10} rows':28} {ours / 1024:9.0f} MB {ours / reference:8.2f}"
              " x sqlite3")


if __name__ == "__main__":
    main()
