"""What the tests share: a database file of their own, and the local engine's test functions."""

import ctypes
import gc
import pathlib
import sqlite3
import tempfile
import unittest

import vornask

ENGINE_DIRECTORY = pathlib.Path(vornask.__file__).parent / "Vornask"
if not ENGINE_DIRECTORY.exists():  # pip installed the module
    ENGINE_DIRECTORY = ENGINE_DIRECTORY.with_name("VornaskLocal")
# tests/dotnet puts a genuine .NET runtime between the module and the local engine.
BEHIND_DOTNET = (ENGINE_DIRECTORY / "liblocalengine.so").exists()
ENGINE = ctypes.CDLL(str(
    ENGINE_DIRECTORY / ("liblocalengine.so" if BEHIND_DOTNET else "libhostfxr.so")))


class DatabaseTest(unittest.TestCase):
    """Each test has a connection to an empty database file, and leaves no engine object behind."""

    def setUp(self):
        folder = tempfile.TemporaryDirectory()
        self.addCleanup(folder.cleanup)
        self.path = folder.name + "/test.db"
        vornask.connect(server=self.path).close()  # from now on the engine's factory exists
        handles = ENGINE.local_engine_live_handles()
        self.addCleanup(lambda: self.assertEqual(ENGINE.local_engine_live_handles(), handles))
        self.addCleanup(gc.collect)
        self.connection = vornask.connect(server=self.path)
        self.cursor = self.connection.cursor()
        self.addCleanup(self.forget_objects)

    def forget_objects(self):
        self.connection = self.cursor = None

    def order_faults(self, rules):
        """Makes engine calls fail; localengine/Faults.h lists the rules."""
        self.assertTrue(ENGINE.local_engine_faults(rules.encode()))
        self.addCleanup(ENGINE.local_engine_faults, b"")

    def judge(self, sql, *parameters):
        """What Python's own sqlite3 reads from the same file."""
        database = sqlite3.connect(self.path)
        try:
            return database.execute(sql, parameters).fetchall()
        finally:
            database.close()

    def assertFails(self, error, text, function, *arguments, **keywords):
        with self.assertRaises(error) as caught:
            function(*arguments, **keywords)
        self.assertIn(text, str(caught.exception))
        return caught.exception
