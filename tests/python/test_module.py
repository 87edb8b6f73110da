"""The module itself: its constants, exceptions, value constructors and special objects."""

import datetime
import time
import unittest
import unittest.mock

import vornask


class ModuleTest(unittest.TestCase):
    def test_tells_what_dbapi_programs_ask(self):
        self.assertEqual(
            (vornask.apilevel, vornask.threadsafety, vornask.paramstyle), ("2.0", 2, "named"))
        self.assertIn("Version: " + vornask.version, vornask.__doc__)

    def test_exceptions_form_the_dbapi_hierarchy(self):
        self.assertTrue(issubclass(vornask.Warning, Exception))
        self.assertFalse(issubclass(vornask.Warning, vornask.Error))
        for name in ("DataError", "OperationalError", "IntegrityError", "InternalError",
                     "ProgrammingError", "NotSupportedError"):
            self.assertEqual(
                getattr(vornask, name).__mro__[1:4],
                (vornask.DatabaseError, vornask.Error, Exception), name)
        self.assertIs(vornask.InterfaceError.__base__, vornask.Error)


class DateTimeTest(unittest.TestCase):
    def test_constructors_split_seconds(self):
        zone = datetime.timezone.utc
        for made, expected in (
                (vornask.Date(2020, 2, 29), datetime.date(2020, 2, 29)),
                (vornask.Time(1, 2, 3.25), datetime.time(1, 2, 3, 250000)),
                (vornask.Time(1, 2, 3, zone), datetime.time(1, 2, 3, tzinfo=zone)),
                (vornask.Time(1, 2, 59.9999999), datetime.time(1, 2, 59, 999999)),
                (vornask.Timestamp(2020, 1, 2), datetime.datetime(2020, 1, 2)),
                (vornask.Timestamp(2020, 1, 2, 3, 4, 5.5, zone),
                 datetime.datetime(2020, 1, 2, 3, 4, 5, 500000, zone))):
            self.assertEqual(made, expected)
        for second in (60, -1, 1e300, float("nan")):
            with self.assertRaises(ValueError):
                vornask.Time(1, 2, second)

    def test_ticks_use_the_offset_of_their_instant(self):
        self.addCleanup(time.tzset)
        with unittest.mock.patch.dict("os.environ", TZ="CET-1CEST,M3.5.0,M10.5.0/3"):
            time.tzset()
            for ticks in (0.5, -0.25, 1704110400.125, 1720000000.75):  # winter and summer
                expected = datetime.datetime.fromtimestamp(ticks)
                self.assertEqual(vornask.TimestampFromTicks(ticks), expected)
                self.assertEqual(vornask.DateFromTicks(ticks), expected.date())
                self.assertEqual(vornask.TimeFromTicks(ticks), expected.time())
        for ticks in (1e300, -1e300, float("nan"), 253402300800 + 86400):
            with self.assertRaises(vornask.ProgrammingError):
                vornask.TimestampFromTicks(ticks)


class BinaryTest(unittest.TestCase):
    def test_holds_bytes_and_text_whole(self):
        self.assertEqual(vornask.Binary(bytearray(b"x\0y")).value, b"x\0y")
        self.assertEqual(vornask.Binary("\u00fc\0z").value, "\u00fc\0z".encode())
        self.assertEqual(bytes(vornask.Binary(value=b"ab")), b"ab")
        self.assertTrue(repr(vornask.Binary(b"a")).endswith("; value=b'a'>"))

    def test_equals_the_same_bytes_only(self):
        binary = vornask.Binary("abc")
        for equal in (b"abc", "abc", vornask.Binary(b"abc")):
            self.assertTrue(binary == equal and equal == binary and not binary != equal)
        for other in (b"abcd", "ab", 3, None, "\ud800"):
            self.assertTrue(binary != other)

    def test_gives_out_no_writable_buffer(self):
        data = b"constant"
        with open("/dev/zero", "rb") as zeros, self.assertRaises(Exception):
            zeros.readinto(vornask.Binary(data))
        self.assertEqual(data, b"constant")
        with self.assertRaises(BufferError):
            memoryview(vornask.binary.__new__(vornask.binary))

    def test_takes_one_value_with_a_buffer(self):
        for arguments in ((), (b"a", b"b")):
            with self.assertRaisesRegex(vornask.ProgrammingError, "^incorrect number of arguments$"):
                vornask.Binary(*arguments)
        binary = vornask.Binary(b"kept")
        with self.assertRaises(TypeError):
            binary.value = 3
        self.assertEqual(binary.value, b"kept")


class TypeObjectTest(unittest.TestCase):
    def test_tell_which_types_belong_to_them(self):
        self.assertEqual(list(vornask.ROWID), [(3010, "Guid")])
        self.assertEqual((vornask.STRING.name, len(vornask.SPECIFIC)), ("STRING", 0))
        self.assertTrue(3017 in vornask.STRING and "String" in vornask.STRING)
        self.assertTrue(3017 not in vornask.NUMBER and 3002 in vornask.BINARY)
        for wrong in (3017.0, True, None):
            with self.assertRaisesRegex(vornask.NotSupportedError, "^incorrect argument type$"):
                wrong in vornask.STRING
        with self.assertRaises(IndexError):
            vornask.ROWID[1]
        self.assertEqual(str(type(vornask.STRING)()), "{}")


class SpecialNumberTest(unittest.TestCase):
    def test_compare_and_negate(self):
        self.assertTrue(vornask.NaN == vornask.NaN and vornask.NaN != 1 and not vornask.NaN < 1)
        self.assertIs(-vornask.Infinity, -vornask.Infinity)
        with self.assertRaises(TypeError):
            -(-vornask.Infinity)


class PoolSettingsTest(unittest.TestCase):
    def test_each_pool_keeps_its_settings(self):
        pools = vornask.connection_pool
        self.assertIn("enabled=False, size = 0, max_connections = 100, lifetime = 0, validate = False",
                      repr(pools))
        pools[7].max_size = 5
        self.assertEqual((pools[7].id, pools[7].min_size, pools[7].max_size), (7, 0, 5))
        self.assertEqual((pools.id, pools.max_size), (0, 100))

    def test_refuses_wrong_values(self):
        pools = vornask.connection_pool
        for name, value, error, text in (
                ("min_size", -1, vornask.OperationalError, "Invalid pool size"),
                ("max_size", -1, vornask.OperationalError, "Invalid value"),
                ("lifetime", 2 ** 40, vornask.OperationalError, "Invalid connection lifetime"),
                ("min_size", True, vornask.ProgrammingError, "invalid param type"),
                ("validate", 1, vornask.ProgrammingError, "invalid param type"),
                ("enabled", None, vornask.ProgrammingError, "invalid param type")):
            with self.assertRaisesRegex(error, "^%s$" % text):
                setattr(pools, name, value)

    def test_is_indexed_by_integers_and_cannot_be_iterated(self):
        for wrong in (lambda pools: pools[1.5], iter):
            with self.assertRaises(TypeError):
                wrong(vornask.connection_pool)


if __name__ == "__main__":
    unittest.main()
