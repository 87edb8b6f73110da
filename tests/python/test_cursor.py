"""Cursors: statements, parameters, and every way to fetch."""

import array
import datetime
import gc
import sqlite3
import types

import vornask
from support import DatabaseTest


class FetchTest(DatabaseTest):
    def setUp(self):
        super().setUp()
        self.cursor.execute("CREATE TABLE t (id INTEGER, name TEXT, size REAL)")
        self.expected = [(i, "n\u00e4me \U0001f600 %d" % i if i % 3 else None, i / 7)
                         for i in range(100)]
        self.cursor.executemany("INSERT INTO t VALUES (?, ?, ?)", self.expected)
        self.cursor.execute("SELECT id, name, size FROM t ORDER BY id")

    def test_every_way_gives_the_rows_that_sqlite3_reads(self):
        self.assertEqual(self.judge("SELECT id, name, size FROM t ORDER BY id"), self.expected)
        cursor = self.cursor
        ways = {
            "fetchall": cursor.fetchall,
            "fetchone": lambda: list(iter(cursor.fetchone, None)),
            "fetchmany": lambda: [row for rows in iter(lambda: cursor.fetchmany(7), []) for row in rows],
            "iteration": lambda: list(cursor),
            "next": lambda: [cursor.next() for _ in range(100)],
        }
        for name, way in ways.items():
            self.assertEqual(way(), self.expected, name)
            self.assertEqual((cursor.fetchone(), cursor.fetchall(), cursor.fetchmany()), (None, [], []))
            self.assertRaises(StopIteration, cursor.next)
            cursor.scroll(0, "absolute")

    def test_equal_texts_stay_apart_from_others(self):
        database = sqlite3.connect(self.path)
        database.executemany("INSERT INTO t VALUES (?, ?, 0)", [
            (i, "" if i % 7 == 0 else f"{i % 50 * 37 % 41}\u010d middle {i % 3} end")
            for i in range(3000)])
        database.commit()
        database.close()
        names = self.cursor.execute("SELECT name FROM t").fetchall()
        self.assertEqual(names, self.judge("SELECT name FROM t"))
        self.assertLess(len({id(name) for name, in names}), len(names) / 2)  # memory is shared

    def test_counts(self):
        self.assertEqual((self.cursor.rowcount, self.cursor.rownumber), (100, 0))
        self.cursor.fetchmany(2)
        self.assertEqual((self.cursor.rownumber, self.cursor.lastrowid), (2, -1))

    def test_fetchmany_takes_at_least_one_row(self):
        self.assertEqual(len(self.cursor.fetchmany(-5)), 1)
        self.cursor.arraysize = 0
        self.assertEqual((len(self.cursor.fetchmany()), self.cursor.arraysize), (1, 1))
        self.cursor.arraysize = 4
        self.assertEqual(len(self.cursor.fetchmany()), 4)

    def test_rows_come_as_rowtype_says(self):
        for row_type in (list, "Dict ", tuple):
            self.cursor.rowtype = row_type
            row = self.cursor.fetchone()
            self.assertIs(type(row), self.cursor.rowtype)
            number = self.cursor.rownumber - 1
            values = tuple(row.values()) if isinstance(row, dict) else tuple(row)
            self.assertEqual(values, self.expected[number])
        self.cursor.rowtype = dict
        self.assertEqual(list(self.cursor.fetchone()), ["id", "name", "size"])
        for wrong in ("object", 5, str, None):
            self.assertFails(vornask.ProgrammingError, "invalid row type",
                             setattr, self.cursor, "rowtype", wrong)

    def test_scrolls(self):
        for value, mode, number in (
                (10, "absolute", 10), (5, "relative", 16), (-17, "relative", 0),
                (99, "Absolute", 99), (0, "absolute", 0)):
            self.assertIs(self.cursor.scroll(value, mode=mode), self.cursor)
            self.assertEqual(self.cursor.rownumber, number)
            self.assertEqual(self.cursor.fetchone(), self.expected[number])
        for value, mode in ((100, "absolute"), (-1, "absolute"), (2 ** 63 - 1, "relative"), (-2, "relative")):
            self.assertFails(IndexError, "invalid scroll value", self.cursor.scroll, value, mode)
        self.assertEqual(self.cursor.rownumber, 1)
        self.assertFails(vornask.ProgrammingError, "invalid scroll mode", self.cursor.scroll, 1, "up")

    def test_an_argument_may_close_the_cursor(self):
        class Closer:
            def __index__(self):
                cursor.close()
                return 0
            __int__ = __index__

        for use in ("fetchmany", "scroll"):
            cursor = self.connection.cursor().execute("SELECT 1")
            self.assertFails(vornask.InterfaceError, "already closed", getattr(cursor, use), Closer())

    def test_code_that_runs_during_a_fetch_may_use_the_cursor(self):
        self.addCleanup(gc.set_threshold, *gc.get_threshold())
        gc.set_threshold(10)
        cursor = self.cursor
        cursor.rowtype = list  # tuples are often made without the garbage collector

        class Garbage:
            def __init__(self, use):
                self.itself = self  # found by the garbage collector only
                self.use = use

            def __del__(self):
                if cursor.rowcount >= 0:
                    self.use()

        def fetch(use):
            for _ in range(200):
                Garbage(use)
                cursor.scroll(0, "absolute")
                cursor.fetchall()

        fetch(cursor.fetchall)
        with self.assertRaises(vornask.Error):
            fetch(cursor.close)


class DescriptionTest(DatabaseTest):
    def test_describes_the_columns(self):
        self.assertIsNone(self.cursor.description)
        self.cursor.execute("CREATE TABLE t (a TEXT String(20) NOT NULL, b INTEGER)")
        self.assertIsNone(self.cursor.description)
        a, b = self.cursor.execute("SELECT a, b FROM t").description
        self.assertEqual((a.name, a.type_code, a.display_size, a.null_ok), ("a", 3017, 20, False))
        self.assertEqual((b.name, b.null_ok), ("b", True))
        name, code, _, _, _, _, null_ok = a
        self.assertEqual((name, code, null_ok, len(a)), ("a", 3017, False, 7))
        self.assertFails(IndexError, "index out of range", lambda: a[7])
        self.assertTrue(a.type_code in vornask.STRING and b.type_code in vornask.NUMBER)
        self.assertIn('name="a", type_code=3017 (String), display_size=20', repr(a))


class RepeatedQueryTest(DatabaseTest):
    """A query stays prepared and described, but must show whatever has changed since."""

    def run_repeatedly(self, sql, *parameters):
        descriptions = set()
        for cursor in [self.cursor] * 3 + [None] * 3:
            cursor = cursor or self.connection.cursor()  # which goes on with the last one's query
            rows = cursor.execute(sql, parameters).fetchall()
            self.assertEqual(rows, self.judge(sql, *parameters))
            descriptions.add(tuple((column.name, column.type_code) for column in cursor.description))
        self.assertEqual(len(descriptions), 1)
        return list(*descriptions)

    def test_altered_tables(self):
        self.cursor.execute("CREATE TABLE t (a INTEGER)")
        self.cursor.execute("INSERT INTO t VALUES (1)")
        sql = "SELECT * FROM t"
        self.assertEqual(self.run_repeatedly(sql), [("a", 3013)])
        self.judge("ALTER TABLE t ADD COLUMN b TEXT DEFAULT 'x'")
        self.assertEqual(self.run_repeatedly(sql), [("a", 3013), ("b", 3017)])
        self.connection.cursor().execute("ALTER TABLE t RENAME COLUMN b TO c")
        self.assertEqual(self.run_repeatedly(sql), [("a", 3013), ("c", 3017)])

    def test_a_table_that_hides_another(self):
        self.cursor.execute("ATTACH ':memory:' AS other")
        self.cursor.execute("CREATE TABLE other.t (a TEXT)")
        self.assertEqual(self.cursor.execute("SELECT * FROM t").description[0].name, "a")
        self.connection.cursor().execute("CREATE TABLE t (b INTEGER)")
        self.assertEqual(self.run_repeatedly("SELECT * FROM t"), [("b", 3013)])

    def test_other_types_of_parameters(self):
        codes = {self.run_repeatedly("SELECT ? AS a", value)[0][1] for value in (7, 2.5, "seven", 8)}
        self.assertEqual(len(codes), 3)

    def test_type_casts(self):
        for owner in (self.cursor, self.connection):
            self.run_repeatedly("SELECT 7 AS a")
            owner.addtypecast("a", str)
            self.assertEqual(self.cursor.execute("SELECT 7 AS a").fetchone(), ("7",))
            owner.cleartypecast()

    def test_transactions(self):
        self.connection.autocommit = False
        self.cursor.execute("CREATE TABLE t (a INTEGER)")
        for finish in (self.connection.commit, self.connection.rollback, self.connection.commit):
            self.connection.cursor().execute("INSERT INTO t VALUES (1)")
            inside = self.cursor.execute("SELECT count(*) FROM t").fetchone()
            finish()
            after = self.cursor.execute("SELECT count(*) FROM t").fetchone()
            self.assertEqual(after[0], inside[0] - (finish == self.connection.rollback))

    def test_a_rollback_brings_the_columns_back(self):
        def size():
            return self.cursor.execute("SELECT a FROM t").description[0].display_size

        self.cursor.execute("CREATE TABLE t (a TEXT String(20))")
        self.connection.autocommit = False
        for go_back in (lambda: self.cursor.execute("ROLLBACK TO s"), self.connection.rollback):
            self.cursor.execute("SAVEPOINT s")
            self.cursor.execute("DROP TABLE t")
            self.cursor.execute("CREATE TABLE t (a TEXT String(30))")
            self.assertEqual(size(), 30)
            go_back()
            self.assertEqual(size(), 20)

    def test_a_rollback_brings_a_view_back(self):
        sql = "SELECT a FROM v"
        self.cursor.execute("CREATE TABLE t (a DATETIME, b DATE)")
        self.cursor.execute("INSERT INTO t VALUES ('2024-07-01 10:30', '2024-07-01')")
        self.cursor.execute("CREATE VIEW v AS SELECT a FROM t UNION SELECT b FROM t")
        before = self.cursor.execute(sql).fetchall()
        self.connection.autocommit = False
        self.cursor.execute("DROP VIEW v")
        self.cursor.execute("CREATE TABLE v (a DATE)")
        self.assertEqual(self.cursor.execute(sql).fetchall(), [])
        self.connection.rollback()
        self.assertEqual(self.cursor.execute(sql).fetchall(), before)

    def test_columns_are_described_once_for_several_transactions(self):
        self.cursor.execute("CREATE TABLE t (a INTEGER)")
        self.connection.autocommit = False
        for fault in ("", "GetDataReaderSchemaTable:fail"):
            self.order_faults(fault)
            self.cursor.execute("SELECT a FROM t")
            self.connection.cursor().execute("INSERT INTO t VALUES (1)")
            self.assertEqual(len(self.cursor.execute("SELECT a FROM t").fetchall()), 1 + bool(fault))
            self.connection.commit()
            for sql in ("SAVEPOINT s", "REPLACE INTO t VALUES (2)", "RELEASE s"):
                self.connection.cursor().execute(sql)
                self.cursor.execute("SELECT a FROM t")
            self.connection.rollback()

    def test_several_with_one_cursor(self):
        for sql in ("SELECT 1 AS a", "SELECT 'x' AS b, 2.5 AS c") * 3:
            self.assertEqual(self.cursor.execute(sql).fetchall(), self.judge(sql))
            self.assertEqual([column.name for column in self.cursor.description],
                             ["a"] if "a" in sql else ["b", "c"])

    def test_an_engine_that_does_not_tell_the_types(self):
        self.order_faults("GetFieldDBType:fail")
        self.assertEqual(self.run_repeatedly("SELECT 7 AS a"), [("a", 3013)])


class ParameterTest(DatabaseTest):
    def setUp(self):
        super().setUp()
        self.cursor.execute("CREATE TABLE t (a INTEGER, b TEXT)")

    def test_are_bound_by_position_and_by_name(self):
        for sql, *arguments in (
                ("INSERT INTO t VALUES (?, ?)", (1, "x")),
                ("INSERT INTO t VALUES (?, ?)", [1, "x"]),
                ("INSERT INTO t VALUES (?, ?)", iter((1, "x"))),
                ("INSERT INTO t VALUES (?, ?)", 1, "x"),
                ("INSERT INTO t VALUES (:a, :b)", {"B": "x", "a": 1}),
                ("INSERT INTO t VALUES (:a, :b)", types.MappingProxyType({"b": "x", "a": 1})),
                ("INSERT INTO t VALUES (?, 'x')", 1),
                ("INSERT INTO t VALUES (?, 'x')", array.array("i", [1]))):
            self.cursor.execute(sql, *arguments)
            self.assertEqual(self.cursor.rowcount, 1)
        self.assertEqual(self.judge("SELECT DISTINCT a, b FROM t"), [(1, "x")])

    def test_a_dictionary_may_change_while_it_is_read(self):
        class Reversing:
            def __init__(self, values):
                self.me, self.values = self, values  # which only the collector can free

            def __del__(self):
                changed = dict(reversed(list(self.values.items())))
                self.values.clear()
                self.values.update(changed)

        self.addCleanup(gc.set_threshold, *gc.get_threshold())
        for threshold in range(1, 20):  # so that the collector runs at every step
            values = {"a": 1, "b": "x"}
            gc.collect()
            Reversing(values)
            gc.set_threshold(threshold)
            self.cursor.execute("INSERT INTO t VALUES (:a, :b)", values)
            gc.set_threshold(0)
        self.assertEqual(self.judge("SELECT DISTINCT a, b FROM t"), [(1, "x")])

    def test_never_become_sql(self):
        name = "'); DROP TABLE t; --"
        self.cursor.execute("INSERT INTO t VALUES (1, ?)", (name,))
        self.assertEqual(self.judge("SELECT b FROM t"), [(name,)])

    def test_wrong_ones_are_refused(self):
        for arguments, text in (
                (((1, 2, 3),), "incorrect number of parameter values"),
                ((), "incorrect number of parameter values"),
                (({"a": 1, "c": 2},), "parameter `c` not found"),
                (({"a": 1, "A": 2},), "incorrect number of parameter values"),
                ((bytearray(b"ab"),), "incorrect number of parameter values"),
                (((1, object()),), "unsupported value type"),
                (((2 ** 63, "x"),), "cannot create value from the int object")):
            self.assertFails(vornask.OperationalError, text,
                             self.cursor.execute, "INSERT INTO t VALUES (:a, :b)", *arguments)
        self.assertEqual(self.judge("SELECT * FROM t"), [])

    def test_errors_name_the_parameter(self):
        wrong = 2 ** 63
        for execute, sql, arguments, text in (
                (self.cursor.execute, "INSERT INTO t VALUES (?, ?)", ("x", wrong), "Parameter: p2 "),
                (self.cursor.execute, "INSERT INTO t VALUES (:a, :b)", {"b": wrong, "a": 1},
                 "Parameter: b "),
                (self.cursor.executemany, "INSERT INTO t VALUES (?, ?)", [(1, "x"), (2, "x"), (wrong, "x")],
                 "Parameter set: 3 Parameter: p1 cannot create value")):
            self.assertFails(vornask.OperationalError, text, execute, sql, arguments)

    def test_none_is_null_or_nothing(self):
        self.cursor.execute("INSERT INTO t VALUES (?, NULL)", None)
        self.assertEqual(self.cursor.execute("SELECT * FROM t", None).fetchall(), [(None, None)])

    def test_input_sizes_decide_the_type(self):
        self.cursor.setinputsizes(int, 10)
        self.cursor.execute("INSERT INTO t VALUES (?, ?)", ("12", 7))
        self.assertEqual(self.judge("SELECT a, b, typeof(b) FROM t"), [(12, "7", "text")])
        self.assertFails(vornask.OperationalError, "invalid parameter value",
                         self.cursor.execute, "INSERT INTO t VALUES (?, ?)", ("dozen", "x"))
        self.cursor.setinputsizes((int, None, None))
        self.assertFails(vornask.OperationalError, "incorrect number of inputsizes, expected 2",
                         self.cursor.execute, "INSERT INTO t VALUES (?, ?)", (1, "x"))
        self.cursor.execute("DELETE FROM t")
        self.cursor.setinputsizes()
        self.cursor.execute("INSERT INTO t VALUES (?, ?)", (1, "x"))

    def test_executemany_runs_each_set(self):
        insert = "INSERT INTO t VALUES (?, ?)"
        self.cursor.executemany(insert, ((i, str(i)) for i in range(3)))
        self.assertEqual(self.cursor.rowcount, 3)
        self.cursor.executemany(insert, {(3, "3")})
        self.cursor.executemany(insert, [])
        self.assertEqual(self.cursor.rowcount, 0)
        self.assertEqual(self.judge("SELECT * FROM t"), [(i, str(i)) for i in range(4)])
        self.cursor.executemany("INSERT INTO t VALUES (?, ?) RETURNING a", [(4, ""), (5, "")])
        self.assertEqual(self.cursor.fetchall(), [(5,)])
        self.assertEqual(self.judge("SELECT count(*) FROM t"), [(6,)])

    def test_executemany_without_sets_runs_a_query_with_nulls(self):
        query = "SELECT ?, ?"
        self.assertEqual(self.cursor.execute(query, [2, "x"]).fetchall(), [(2, "x")])
        self.assertEqual(self.cursor.executemany(query, []).fetchall(), [(None, None)])

    def test_reading_a_set_may_change_the_others(self):
        class Clearing(datetime.tzinfo):
            def utcoffset(self, moment):
                first.clear()
                return datetime.timedelta()

        class Changing:
            def keys(self):
                sets.clear()
                first[0] = datetime.datetime(2021, 5, 4, tzinfo=Clearing())
                return ["p1", "p2"]

            def __getitem__(self, key):
                return key

        insert = "INSERT INTO t VALUES (?, ?)"
        first = [1, "x"]
        sets = [Changing()]
        self.cursor.executemany(insert, sets)
        self.assertEqual(self.judge("SELECT * FROM t"), [("p1", "p2")])
        first, sets = [1, "x"], []
        sets += [first, Changing()]
        self.assertFails(vornask.OperationalError, "cannot create value from the datetime.datetime object",
                         self.cursor.executemany, insert, sets)


class StateTest(DatabaseTest):
    def test_calls_out_of_order_are_refused(self):
        cursor = self.cursor
        self.assertFails(vornask.ProgrammingError, "not executed yet", cursor.fetchone)
        self.assertFails(vornask.ProgrammingError, "not executed yet", iter, cursor)
        self.assertFails(vornask.ProgrammingError, "no query specified", cursor.execute)
        for query in ("", " \n", 5, None):
            self.assertFails(vornask.ProgrammingError, "invalid query specified", cursor.execute, query)
        self.assertFails(vornask.ProgrammingError, "empty query", cursor.executemany, " ", [])
        cursor.execute("CREATE TABLE t (a)")
        self.assertFails(vornask.ProgrammingError, "does not return rows", cursor.fetchall)

    def test_a_failed_statement_leaves_a_usable_cursor(self):
        self.assertFails(vornask.OperationalError, "none", self.cursor.execute, "SELECT * FROM none")
        self.assertFails(vornask.ProgrammingError, "not executed yet", self.cursor.fetchone)
        self.cursor.execute("CREATE TABLE none (a)")
        self.assertEqual(self.cursor.execute("SELECT * FROM none").fetchall(), [])

    def test_a_named_cursor_executes_once(self):
        cursor = self.connection.cursor(name="once")
        cursor.execute("SELECT 1")
        self.assertFails(vornask.ProgrammingError, "named cursor can not be executed more than once",
                         cursor.execute, "SELECT 1")

    def test_a_closed_cursor_says_so(self):
        self.cursor.execute("SELECT 1")
        self.cursor.close()
        for use in (self.cursor.close, self.cursor.fetchone, self.cursor.cleartypecast,
                    self.cursor.setinputsizes):
            self.assertFails(vornask.InterfaceError, "the cursor already closed", use)
        self.assertEqual((self.cursor.rowcount, self.cursor.rownumber, self.cursor.lastrowid), (-1, None, -1))
        unused = self.connection.cursor()
        unused.close()
        self.assertIsNone(unused.lastrowid)

    def test_a_value_that_cannot_be_read_names_its_column(self):
        self.cursor.execute("CREATE TABLE t (a INTEGER, b INTEGER)")
        self.cursor.execute("INSERT INTO t VALUES (1, 2), (1, 2)")
        self.order_faults("GetFieldAsInt64@4:fail=unreadable")
        self.assertFails(vornask.OperationalError, "Field: b unreadable",
                         self.cursor.execute, "SELECT a, b FROM t")
        self.connection.cursor().execute("DROP TABLE t")  # the rows left unread don't lock it

    def test_failures_while_fetching_reach_the_program(self):
        self.cursor.execute("CREATE TABLE t (a INTEGER)")
        self.cursor.executemany("INSERT INTO t VALUES (?)", [(i,) for i in range(60)])
        self.order_faults("ReadDataReader@30:fail=line broke")
        self.assertFails(vornask.OperationalError, "line broke", self.cursor.execute, "SELECT a FROM t")
        self.assertEqual(len(self.cursor.execute("SELECT a FROM t").fetchall()), 60)


class TypeCastTest(DatabaseTest):
    def setUp(self):
        super().setUp()
        self.cursor.execute("CREATE TABLE t (a INTEGER, b TEXT, c TEXT DateTime)")
        self.cursor.execute("INSERT INTO t VALUES (1, '22', '2020-01-02 03:04:05')")

    def fetch(self, cursor=None):
        return (cursor or self.connection.cursor()).execute("SELECT a, b, c FROM t").fetchone()

    def test_rules_of_the_connection_and_the_cursor(self):
        plain = (1, "22", datetime.datetime(2020, 1, 2, 3, 4, 5))
        self.assertEqual(self.fetch(), plain)
        self.connection.addtypecast({"b": int, "A": str})
        self.assertEqual(self.fetch()[:2], ("1", 22))
        self.cursor.addtypecast("a", float)
        row = self.fetch(self.cursor)
        self.assertEqual((row[:2], type(row[0])), ((1.0, 22), float))
        self.cursor.cleartypecast()
        self.connection.cleartypecast()
        self.assertEqual(self.fetch(self.cursor), plain)

    def test_rules_by_type(self):
        for key in (vornask.DATETIME, 3007, [3007], self.cursor.execute("SELECT c FROM t").description[0]):
            self.connection.addtypecast(key, str)
            self.assertEqual(self.fetch()[2], "2020-01-02 03:04:05")
            self.connection.cleartypecast()

    def test_a_rule_may_drop_a_part_of_a_value(self):
        self.connection.addtypecast({"a": int, "b": 1, "c": datetime.date})
        self.assertEqual(self.fetch(), (1, "2", datetime.date(2020, 1, 2)))
        self.connection.cleartypecast()
        self.connection.addtypecast("c", 10)
        self.assertEqual(self.fetch()[2], "2020-01-02")

    def test_a_value_that_is_none_of_the_type_is_an_error(self):
        self.connection.addtypecast("b", int)
        self.cursor.execute("UPDATE t SET b = 'x'")
        self.assertFails(vornask.OperationalError, "Field: b\r\nx is an invalid integer value", self.fetch)
        self.cursor.execute("CREATE TABLE data (b BLOB Binary(9))")
        self.cursor.execute("INSERT INTO data VALUES (X'C0FF')")
        self.assertFails(vornask.OperationalError, "Field: b\r\nInvalid binary value: C0FF",
                         self.connection.cursor().execute("SELECT b FROM data").fetchone)

    def test_text_keeps_every_digit(self):
        self.cursor.execute("CREATE TABLE exact (number TEXT Decimal(30,10), moment TEXT DateTime)")
        self.cursor.execute("INSERT INTO exact VALUES ('12345678901234567890.5', '2020-01-02 03:04:05.25')")
        self.connection.addtypecast([3007, 3008], str)
        self.assertEqual(self.cursor.execute("SELECT * FROM exact").fetchone(),
                         ("12345678901234567890.5", str(datetime.datetime(2020, 1, 2, 3, 4, 5, 250000))))

        self.connection.cleartypecast()
        self.connection.addtypecast("number_1", str)
        number, same = self.cursor.execute("SELECT number, number FROM exact").fetchone()
        self.assertEqual((type(number), same), (float, "12345678901234567890.5"))

    def test_the_whole_part_of_a_decimal_keeps_every_digit(self):
        self.cursor.execute("CREATE TABLE exact (number TEXT Decimal(30,10))")
        self.cursor.execute("INSERT INTO exact VALUES ('-1234567890123456789.5')")
        self.connection.addtypecast("number", int)
        self.assertEqual(self.cursor.execute("SELECT * FROM exact").fetchone()[0], -1234567890123456789)

    def test_wrong_rules_are_refused(self):
        for arguments, text in (
                ((), "incorrect number of arguments"),
                ((3017,), "invalid python type"),
                (("a", object), "invalid python type"),
                ((9999, str), "invalid database type"),
                ((1.5, str), "incorrect argument type"),
                (({"a": 1.5},), "invalid python type")):
            self.assertFails(vornask.ProgrammingError, text, self.connection.addtypecast, *arguments)
