"""What one statement costs the module itself, with an engine behind it that does nothing.

Prints for each kind of statement how often the engine is called, how many of these calls execute
something, and the CPU time that all but the engine takes, the best of several runs. With a genuine
engine the calls are what counts: each crosses into its runtime, and each execution asks the server.
"""

import argparse
import collections
import ctypes
import itertools
import os
import time

import vornask

# The engine answers with one row, since the text ends with that number.
QUERY = "SELECT id, quantity, price, name, city, active, created, weight FROM account LIMIT 1"
INSERT = "INSERT INTO pair VALUES (?, ?)"
RUNS = 7
COUNT = 1000


def load_counters():
    """A function that answers how often each entry of the engine has been called."""
    engine = ctypes.CDLL(os.path.join(os.path.dirname(vornask.__file__), "Vornask/libhostfxr.so"))
    engine.engine_entry_name.restype = ctypes.c_char_p
    engine.engine_calls.restype = ctypes.POINTER(ctypes.c_int64)
    names = [engine.engine_entry_name(i).decode() for i in range(engine.engine_entry_count())]
    calls = engine.engine_calls()
    return lambda: collections.Counter(dict(zip(names, calls[:len(names)])))


def select_first(connection, count, numbers=itertools.count()):
    cursor = connection.cursor()
    for number in itertools.islice(numbers, count):
        cursor.execute(f"{QUERY} OFFSET {number} LIMIT 1").fetchone()


def select_again(connection, count):
    cursor = connection.cursor()
    for _ in range(count):
        cursor.execute(QUERY).fetchone()


def select_with_new_cursors(connection, count):
    for _ in range(count):
        connection.cursor().execute(QUERY).fetchone()


def insert_again(connection, count):
    cursor = connection.cursor()
    for number in range(count):
        cursor.execute(INSERT, number, "a name")


def insert_many(connection, count):
    connection.cursor().executemany(INSERT, [(number, "a name") for number in range(count)])


KINDS = {
    "first": ("SELECT, the first time", select_first),
    "again": ("the same SELECT again", select_again),
    "cursors": ("again, with new cursors", select_with_new_cursors),
    "insert": ("INSERT again", insert_again),
    "many": ("a row of executemany", insert_many),
}


def measure(connection, run, counters):
    """The calls for one statement, and its seconds."""
    run(connection, COUNT)  # which may leave prepared statements behind
    before = counters()
    run(connection, COUNT)
    between = counters()
    run(connection, 2 * COUNT)
    calls = counters() - between - (between - before)  # without those that come once
    times = []
    for _ in range(RUNS):
        start = time.process_time()
        run(connection, COUNT)
        times.append(time.process_time() - start)
    return {name: number / COUNT for name, number in calls.items()}, min(times) / COUNT


def main():
    parser = argparse.ArgumentParser(description=__doc__.splitlines()[0])
    parser.add_argument("--calls", action="store_true", help="list the calls")
    parser.add_argument("--run", choices=KINDS, help="only run this, for a profiler to watch")
    parser.add_argument("--count", type=int, default=COUNT, help="how often")
    options = parser.parse_args()

    connection = vornask.connect(Server="nowhere")
    if options.run:
        return KINDS[options.run][1](connection, options.count)
    counters = load_counters()
    print(f"{'engine calls of a statement':28} {'calls':>9} {'executions':>11} {'module':>10}")
    for what, run in KINDS.values():
        calls, seconds = measure(connection, run, counters)
        executions = sum(n for name, n in calls.items() if name.startswith("ExecuteCommand"))
        print(f"{what:28} {sum(calls.values()):9.1f} {executions:11.1f} {seconds * 1e6:7.1f} µs")
        if options.calls:
            for name, number in sorted(calls.items(), key=lambda item: -item[1]):
                print(f"    {name:36} {number:6.1f}")


if __name__ == "__main__":
    main()
