#!/usr/bin/env python3
"""Writes markers.txt: statements, each with the parameters that SQLite finds in it.

A line is the statement, a tab, and the names separated by blanks; "?" stands for a nameless one.
"""
import ctypes
import ctypes.util
import pathlib
import random

sqlite = ctypes.CDLL(ctypes.util.find_library("sqlite3"))
sqlite.sqlite3_bind_parameter_name.restype = ctypes.c_char_p
database = ctypes.c_void_p()
assert sqlite.sqlite3_open(b":memory:", ctypes.byref(database)) == 0


def markers(text):
    statement = ctypes.c_void_p()
    code = sqlite.sqlite3_prepare_v2(database, text.encode(), -1, ctypes.byref(statement), None)
    assert code == 0, text
    count = sqlite.sqlite3_bind_parameter_count(statement)
    names = [sqlite.sqlite3_bind_parameter_name(statement, i + 1) for i in range(count)]
    sqlite.sqlite3_finalize(statement)
    return [name.decode() if name else "?" for name in names]


PIECES = [
    "?", "(?)", "-?", "?+?", "?||?", ":{0}", "(:{0})", ":{0}+1", "?*:{0}",
    "'?'", "'a''?'", "'it''s :x'", '1 AS "q?"', '2 AS "a"":b"', "/* ? :c */ 3", "4 /*'*/", "5 -- ?'\n",
    "CASE WHEN ? THEN :{0} ELSE ? END", "? IN (1,?,:{0})", "'?' || ?", ":{0}Ärger", ":{0}$x", "x'3F'",
]
random.seed(1)
lines = []
for _ in range(200):
    items = [random.choice(PIECES).format(f"n{i}") for i in range(random.randint(1, 5))]
    text = "SELECT " + random.choice([",", ", ", " , "]).join(items) + random.choice(["", ";", " ;"])
    lines.append(text.replace("\n", "\\n") + "\t" + " ".join(markers(text)) + "\n")
pathlib.Path(__file__).with_name("markers.txt").write_text("".join(lines), encoding="utf-8")
