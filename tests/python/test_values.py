"""Values on their way into a column and back, for every type that the engine has."""

import datetime
import math
import unittest

import vornask
from support import DatabaseTest

UTC = datetime.timezone.utc
MOMENT = datetime.datetime(2024, 2, 29, 23, 59, 58, 123456)


class ValueTest(DatabaseTest):
    def roundtrip(self, declared, value):
        self.cursor.execute("DROP TABLE IF EXISTS t")
        self.cursor.execute("CREATE TABLE t (a %s)" % declared)
        self.cursor.execute("INSERT INTO t VALUES (?)", (value,))
        return self.cursor.execute("SELECT a FROM t").fetchone()[0]

    def test_come_back_as_they_went(self):
        for declared, *values in (
                ("TINYINT", 0, 255),
                ("SMALLINT", -2 ** 15, 2 ** 15 - 1),
                ("INT", -2 ** 31, 2 ** 31 - 1),
                ("BIGINT", -2 ** 63, 2 ** 63 - 1),
                ("FLOAT", 0.1, -1e300, 5e-324),
                ("BIT", True, False),
                ("NVARCHAR(20)", "x" * 20, "\u017elut\u00fd k\u016f\u0148", "\U0001f600" * 10),
                ("NVARCHAR(4000)", "\u00e4" * 4000),
                ("TEXT", "a\0b", "\U0001f600" * 70000, "007", " x "),
                ("VARBINARY(20)", b"\0\xff" * 10),
                ("DATE", datetime.date(1, 1, 1), datetime.date(1899, 12, 29), datetime.date(9999, 12, 31)),
                ("TEXT Time", datetime.time(12, 30, 45, 123000)),
                ("TEXT DateTime2", MOMENT, MOMENT.replace(year=4)),
                ("TIMESTAMP", MOMENT.replace(microsecond=123000)),
                ("UUID", "{0f8fad5b-d9cb-469f-a165-70867728950e}")):
            for value in values + [None]:
                with self.subTest(declared=declared, value=str(value)[:20]):
                    back = self.roundtrip(declared, value)
                    self.assertEqual((back, type(back)), (value, type(value)))

    def test_fixed_length_texts_come_without_their_filling(self):
        for declared in ("CHAR(9)", "TEXT AnsiStringFixedLength(9)"):
            self.assertEqual(self.roundtrip(declared, " a\0b \0 \0"), " a\0b")

    def test_large_binary_data_comes_as_binary(self):
        data = bytes(range(256)) * 1000
        for value in (data, vornask.Binary(data), vornask.Binary(b"x")):
            back = self.roundtrip("BLOB", value)
            self.assertIsInstance(back, vornask.binary)
            self.assertEqual(back, value)

    def test_decimals(self):
        for declared, stored, expected in (
                ("TEXT Decimal(9,0)", "123456789", 123456789),
                ("TEXT Decimal(18,0)", "-123456789012345678", -123456789012345678),
                ("TEXT Decimal(10,2)", "12.5", 12.5),
                ("MONEY", 12.3456, 12.3456)):
            with self.subTest(declared=declared):
                self.assertEqual(self.roundtrip(declared, stored), expected)

    def test_computed_columns_have_the_type_of_their_values(self):
        self.cursor.execute("CREATE TABLE t (id INTEGER, price TEXT Decimal(9,2))")
        self.cursor.executemany("INSERT INTO t VALUES (?, ?)",
                                [(i, 0.5 if i == 299 else i) for i in range(300)])
        for sql, *parameters in (
                ("SELECT id, sum(price) FROM t GROUP BY id ORDER BY id",),
                ("SELECT price * ? FROM t ORDER BY id", 2),
                ("SELECT count(*) * ?, max(price) FROM t WHERE id < ?", 3, 7),
                ("SELECT id FROM t UNION ALL SELECT 0.25",),
                ("SELECT ?, ?, ?, ?", 7, 0.5, "x", None)):
            with self.subTest(sql=sql):
                rows = self.cursor.execute(sql, parameters).fetchall()
                self.assertEqual(rows, self.judge(sql, *parameters))

    def test_a_value_of_another_type_changes_its_whole_column(self):
        for kind, stored, expected in (
                ("INT", [5, "", None], ["5", "", None]),
                ("INT", [5] * 100 + [10 ** 12], [5] * 100 + [10 ** 12]),
                ("INTEGER", [5, 2.5], [5.0, 2.5]),
                ("BIT", [1, 0, 5], [1, 0, 5]),
                ("DECIMAL(9,2)", [1.5, "n/a"], ["1.5", "n/a"]),
                ("FLOAT", [0.5, "n/a"], ["0.5", "n/a"]),
                ("FLOAT", [0.5, "Infinity", "-Infinity"], [0.5, math.inf, -math.inf]),
                ("FLOAT", [0.5, "Infinity", "n/a"], ["0.5", "Infinity", "n/a"]),
                ("DATE", ["2024-02-29", ""], ["2024-02-29", ""]),
                ("NVARCHAR(9)", ["a", b"\xff"], [b"a", b"\xff"]),
                ("BLOB", [b"a", 5], [b"a", b"5"])):
            self.cursor.execute(f"CREATE TABLE t (id INTEGER PRIMARY KEY, a {kind})")
            self.cursor.executemany("INSERT INTO t (a) VALUES (?)", [(value,) for value in stored])
            with self.subTest(kind, stored=stored[-2:]):
                for order, rows in (("", expected), (" DESC", expected[::-1])):
                    values = [a for a, _ in self.cursor.execute(f"SELECT a, 1 FROM t ORDER BY id{order}")]
                    self.assertEqual(values, rows)
                    self.assertEqual(len({type(value) for value in values} - {type(None)}), 1)
            self.cursor.execute("DROP TABLE t")

    def test_a_column_has_its_own_type_again_once_all_values_fit(self):
        self.cursor.execute("CREATE TABLE t (a INT)")
        self.cursor.execute("INSERT INTO t VALUES (5)")
        reader, sql = self.connection.cursor(), "SELECT a FROM t"
        self.assertEqual(reader.execute(sql).fetchall(), [(5,)])
        self.cursor.execute("INSERT INTO t VALUES ('') RETURNING a")
        self.assertEqual(self.cursor.fetchall(), [("",)])
        for _ in range(2):
            self.assertEqual(reader.execute(sql).fetchall(), [("5",), ("",)])
        self.cursor.execute("DELETE FROM t WHERE a = ''")
        for _ in range(2):
            self.assertEqual(reader.execute(sql).fetchall(), [(5,)])

    def test_a_time_with_an_offset_keeps_it(self):
        for text, expected in (
                ("2024-01-02 10:00:00 +05:30",
                 datetime.datetime(2024, 1, 2, 10, tzinfo=datetime.timezone(datetime.timedelta(minutes=330)))),
                ("2024-01-02 10:00:00 -05:30",
                 datetime.datetime(2024, 1, 2, 10, tzinfo=datetime.timezone(datetime.timedelta(minutes=-330))))):
            back = self.roundtrip("TEXT DateTimeOffset", text)
            self.assertEqual((back, back.utcoffset()), (expected, expected.utcoffset()))

    def test_times_have_offsets_once_one_of_them_has(self):
        noon = datetime.datetime(2024, 7, 1, 12)
        universal, aware = noon.replace(tzinfo=UTC), noon.replace(tzinfo=datetime.timezone(datetime.timedelta(hours=2)))
        reader = self.connection.cursor()
        for declared in ("DATETIME", "TEXT DateTime2"):
            self.roundtrip(declared, noon)
            for added, expected in ((universal, [universal, universal]), (aware, [universal, universal, aware])):
                self.cursor.execute("INSERT INTO t VALUES (?)", (added,))
                for order in (1, -1):
                    rows = reader.execute(f"SELECT a FROM t ORDER BY {order} * rowid").fetchall()
                    self.assertEqual([str(a) for a, in rows[::order]], [str(value) for value in expected])
            found = reader.execute("SELECT a FROM t WHERE a = ?", (aware,)).fetchall()
            self.assertEqual([str(a) for a, in found], [str(aware)])

    def test_an_aware_datetime_is_stored_with_its_offset(self):
        class Zone(datetime.tzinfo):
            def utcoffset(self, moment):
                return datetime.timedelta(hours=-5 if moment.month < 6 else -4)

        local_mean_time = datetime.timezone(datetime.timedelta(minutes=53, seconds=28))
        for moment in (MOMENT.replace(tzinfo=UTC), MOMENT.replace(tzinfo=Zone()),
                       MOMENT.replace(tzinfo=datetime.timezone(datetime.timedelta(minutes=-330)))):
            back = self.roundtrip("TEXT DateTimeOffset", moment)
            self.assertEqual((back, back.utcoffset()), (moment, moment.utcoffset()))
        self.assertEqual(self.roundtrip("TEXT DateTimeOffset", MOMENT.replace(tzinfo=local_mean_time)),
                         MOMENT.replace(tzinfo=local_mean_time))

    def test_a_cast_moment_goes_by_its_own_clock(self):
        late = datetime.datetime(2024, 7, 1, 23, 30, tzinfo=datetime.timezone(datetime.timedelta(hours=-11)))
        self.roundtrip("TEXT DateTimeOffset", late)
        for wanted, expected in ((datetime.date, late.date()), (datetime.time, late.time()),
                                 (datetime.datetime, late.replace(tzinfo=None))):
            self.cursor.cleartypecast()
            self.cursor.addtypecast("a", wanted)
            self.assertEqual(self.cursor.execute("SELECT a FROM t").fetchone()[0], expected)

    def test_a_date_without_numbers_is_refused(self):
        class Missing(datetime.datetime):  # as pandas' NaT
            year = month = day = hour = minute = second = microsecond = float("nan")

        class Moment(datetime.datetime):
            pass

        missing = Missing(1, 1, 1)
        self.assertFails(vornask.Error, "cannot create value from the datetime.datetime object",
                         self.roundtrip, "TIMESTAMP", missing)
        moment = Moment(2024, 2, 29, 12)
        self.assertEqual(self.roundtrip("TIMESTAMP", moment), moment)

    def test_a_value_longer_than_its_column_comes_whole(self):
        for declared, value in (("NVARCHAR(3)", "longer"), ("VARBINARY(3)", b"longer")):
            self.assertEqual(self.roundtrip(declared, value), value)

    def test_the_last_moment_there_is(self):
        for text in ("9999-12-31 23:59:59.9999999", "2024-02-29 23:59:59.9996"):
            back = self.roundtrip("TIMESTAMP", text)
            self.assertEqual(str(back), text[:19] + ".999000")


if __name__ == "__main__":
    unittest.main()
