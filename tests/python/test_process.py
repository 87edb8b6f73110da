"""What needs an interpreter of its own: how the module starts and ends, locales, memory."""

import os
import pathlib
import shutil
import subprocess
import sys
import tempfile
import unittest

import vornask
from support import BEHIND_DOTNET, ENGINE_DIRECTORY

MODULE = pathlib.Path(vornask.__file__)


def run(code, folder=MODULE.parent, options=("-X", "dev"), **environment):
    """The output of a program that may import the module from the folder."""
    result = subprocess.run(
        [sys.executable, *options, "-c", code], stdout=subprocess.PIPE, stderr=subprocess.STDOUT,
        universal_newlines=True, timeout=600,
        env=dict(os.environ, PYTHONPATH=str(folder), **environment))
    if result.returncode:
        raise AssertionError("status %d:\n%s" % (result.returncode, result.stdout))
    return result.stdout.strip()


class StartTest(unittest.TestCase):
    """Every failure is an ImportError that says why, and the next import works."""

    def setUp(self):
        folder = tempfile.TemporaryDirectory()
        self.addCleanup(folder.cleanup)
        self.folder = pathlib.Path(folder.name)
        shutil.copy(str(MODULE), folder.name)
        shutil.copytree(str(ENGINE_DIRECTORY), str(self.folder / "Vornask"), symlinks=True)

    def fail_and_retry(self, before, between):
        return run("""
import ctypes, os, sys
engine = %r
%s
try:
    import vornask
except ImportError as error:
    print(error)
assert "vornask" not in sys.modules
%s
import vornask
assert vornask.connect("Server=:memory:").cursor().execute("SELECT 1").fetchone() == (1,)
""" % (str(self.folder / "Vornask"), before, between), self.folder)

    def test_missing_files(self):
        for name in ("libhostfxr.so", "Tarnel.Python.DynamicsEngine.runtimeconfig.json"):
            with self.subTest(name=name):
                text = self.fail_and_retry(
                    "os.rename(engine + '/%s', engine + '/away')" % name,
                    "os.rename(engine + '/away', engine + '/%s')" % name)
                self.assertEqual(text, "\"Tarnel.Python.DynamicsEngine.dll\" can't be found")

    def test_the_local_engine_never_stands_in_for_a_broken_one(self):
        os.rename(str(self.folder / "Vornask"), str(self.folder / "VornaskLocal"))
        run("import vornask; vornask.connect('Server=:memory:')", self.folder)
        (self.folder / "Vornask").symlink_to("nowhere")
        text = self.fail_and_retry("", "os.remove(engine); os.rename(engine + 'Local', engine)")
        self.assertEqual(text, "\"Tarnel.Python.DynamicsEngine.dll\" can't be found")

    @unittest.skipIf(BEHIND_DOTNET, "a genuine runtime starts")
    def test_a_runtime_that_does_not_start(self):
        for fault in ("initialize:fail", "delegate:fail", "resolve GetStringPtr:fail"):
            with self.subTest(fault=fault):
                text = self.fail_and_retry(
                    "library = ctypes.CDLL(engine + '/libhostfxr.so')\n"
                    "library.local_engine_faults(b'%s')" % fault,
                    "library.local_engine_faults(b'')")
                self.assertEqual(text, "\"Tarnel.Python.DynamicsEngine.dll\" can't be loaded")

    def test_a_module_for_another_python(self):
        others = [module for module in MODULE.parent.parent.glob("python3.*/vornask.so")
                  if module.parent.name != MODULE.parent.name]
        if not others:
            self.skipTest("there is no other module")
        for module in others:
            with self.subTest(module=module):
                text = run("try: import vornask\nexcept ImportError: print('refused')", module.parent)
                self.assertEqual(text, "refused")

    def test_through_a_symbolic_link_and_a_relative_path(self):
        other = self.folder / "other"
        other.mkdir()
        (other / "vornask.so").symlink_to("../vornask.so")
        run("import os, sys; os.chdir(%r); sys.path.insert(0, 'other'); import vornask" % str(self.folder),
            "/nowhere")


    def test_the_program_keeps_its_signal_handlers(self):
        run("""
import os, signal
signals = [signal.SIGINT, signal.SIGQUIT, signal.SIGTERM]
seen = []
for number in signals:
    signal.signal(number, lambda number, frame: seen.append(number))
import vornask
vornask.connect("Server=:memory:").cursor().execute("SELECT 1")
for number in signals:
    os.kill(os.getpid(), number)
assert seen == signals, seen""")


class EndTest(unittest.TestCase):
    def test_open_objects_do_not_disturb_the_end(self):
        for keep in ("", "import builtins; builtins.kept = cursor", "import sys; sys.kept = [cursor]",
                     "connection.itself = connection", "del sys.modules['vornask']; import vornask"):
            with self.subTest(keep=keep):
                self.assertEqual(run("""
import sys, vornask
class Connection(type(vornask.connect("Server=:memory:"))): pass
connection = Connection("Server=:memory:;Autocommit=False")
cursor = connection.cursor()
cursor.execute("CREATE TABLE t (a)")
cursor.execute("SELECT 1")
%s""" % keep), "")

    def test_a_forked_process_ends_too(self):
        run("""
import os, sys, time, vornask
vornask.connection_pool.enabled = True
vornask.connect("Server=:memory:").close()  # starts the pools' thread
time.sleep(0.1)  # a sanitizer can't fork while a thread starts
child = os.fork()
if child == 0: sys.exit()
assert os.waitpid(child, 0)[1] == 0""", options=())  # Python 3.8 itself fails with "-X dev"

    def test_a_forked_process_leaves_the_engine_to_its_parent(self):
        self.assertEqual(run("""
import os, vornask
cursor = vornask.connect("Server=:memory:").cursor()
cursor.execute("CREATE TABLE t (a)")
cursor.execute("INSERT INTO t VALUES (1)")
for _ in range(5):
    child = os.fork()
    if child == 0:
        uses = [lambda: cursor.execute("SELECT 1"), lambda: vornask.connect("Server=:memory:")]
        for use in uses:
            try:
                use()
                os._exit(1)
            except vornask.OperationalError as error:
                if "forked process" not in str(error): os._exit(2)
        del cursor, uses, use
        os._exit(0)
    assert os.waitpid(child, 0)[1] == 0
    assert cursor.execute("SELECT a FROM t").fetchall() == [(1,)]""", options=("-W", "ignore")), "")

    def test_a_daemon_thread_may_still_work(self):
        self.assertEqual(run("""
import threading, time, vornask
def work():
    cursor = vornask.connect("Server=:memory:").cursor()
    while True:
        cursor.execute("SELECT 1").fetchall()
for _ in range(3):
    threading.Thread(target=work, daemon=True).start()
time.sleep(0.2)"""), "")

    def test_a_daemon_thread_may_be_stopped_inside_a_fetch(self):
        run("""
import threading, time, vornask
class Garbage:
    def __init__(self):
        self.itself = self  # found by the garbage collector only
    def __del__(self, sleep=time.sleep):
        for _ in range(400): sleep(0.001)
class End:
    def __del__(self, sleep=time.sleep): sleep(0.1)  # meanwhile the thread has to stop
def work():
    cursor = vornask.connect("Server=:memory:").cursor()
    cursor.execute("CREATE TABLE t (a)")
    cursor.executemany("INSERT INTO t VALUES (?)", [(i,) for i in range(2000)])
    cursor.execute("SELECT a FROM t")
    cursor.rowtype = list
    Garbage()
    cursor.fetchall()
end = End()
for _ in range(5): threading.Thread(target=work, daemon=True).start()
time.sleep(0.3)""")


class PoolTest(unittest.TestCase):
    def test_an_idle_connection_is_used_again(self):
        run("""
import vornask
vornask.connection_pool.enabled = True
def connect(text="Server=:memory:", **parameters):
    connection = vornask.connect(text, **parameters)
    cursor = connection.cursor()
    cursor.execute("CREATE TABLE IF NOT EXISTS t (a)")
    count = cursor.execute("SELECT count(*) FROM t").fetchone()[0]
    cursor.execute("INSERT INTO t VALUES (1)")
    return connection, count
first, count = connect()
assert (first.pooled, first.pool_id, count) == (False, 0, 0)
id = first.id
first.autocommit = False
first.addtypecast({"count(*)": str})
first.cursor().execute("INSERT INTO t VALUES (2)")
first.close()
second, count = connect()
assert (second.pooled, second.id, second.autocommit, count) == (True, id, True, 1)
second.close()
for text in ("Server=:memory:;PoolId=1", "Server=:memory:;DisablePooling=True",
             "Server=:memory:;UserID=ann"):
    other, count = connect(text)
    assert (other.pooled, count) == (False, 0), text
""")


class LocaleTest(unittest.TestCase):
    def test_a_comma_locale_spoils_no_number(self):
        folder = tempfile.TemporaryDirectory()
        self.addCleanup(folder.cleanup)
        if not shutil.which("localedef") or subprocess.call(
                ["localedef", "-c", "-i", "de_DE", "-f", "UTF-8", folder.name + "/comma"],
                stderr=subprocess.DEVNULL):
            self.skipTest("this system can't make a locale")
        run("""
import locale, vornask
locale.setlocale(locale.LC_ALL, "comma")
assert locale.localeconv()["decimal_point"] == ","
connection = vornask.connect("Server=:memory:")
connection.addtypecast({"c": float, "d": str})
cursor = connection.cursor()
cursor.execute("CREATE TABLE t (a REAL, b TEXT Decimal(10,2), c TEXT, d REAL)")
cursor.execute("INSERT INTO t VALUES (?, ?, ?, ?)", (1234.5, "6.25", "7.5", 8.5))
assert cursor.execute("SELECT * FROM t").fetchone() == (1234.5, 6.25, 7.5, "8.5")""",
            LOCPATH=folder.name)


class MemoryTest(unittest.TestCase):
    def test_repeated_work_leaves_nothing_behind(self):
        run("""
import gc, resource, sys, tracemalloc, vornask
connection = vornask.connect("Server=:memory:")
def work():
    cursor = connection.cursor()
    cursor.execute("CREATE TABLE IF NOT EXISTS t (a INTEGER, b TEXT, c BLOB)")
    cursor.execute("DELETE FROM t")
    cursor.executemany("INSERT INTO t VALUES (?, ?, ?)", [(i, "x" * i, b"y") for i in range(50)])
    for row_type in (tuple, list, dict):
        cursor.rowtype = row_type
        cursor.execute("SELECT * FROM t").fetchall()
    for wrong in ("SELECT * FROM none", "SELECT * FROM t WHERE a = :a"):
        try: cursor.execute(wrong, {"b": 1})
        except vornask.OperationalError: pass
    vornask.connect("Server=:memory:").cursor().execute("SELECT 1")
def measure():
    gc.collect()
    return (len(gc.get_objects()), sys.getrefcount(None), tracemalloc.get_traced_memory()[0],
            resource.getrusage(resource.RUSAGE_SELF).ru_maxrss)
tracemalloc.start()
for _ in range(100): work()
before = measure()
for _ in range(300): work()
after = measure()
growth = [b - a for a, b in zip(before, after)]
assert growth[0] < 50 and growth[1] < 100 and growth[2] < 20000 and growth[3] < 4000, growth""")

    def test_statements_kept_for_other_cursors_hold_nothing_large(self):
        run("""
import resource, vornask
connection = vornask.connect("Server=:memory:")
def peak(number):
    for value in ("x" * 3000000, b"x" * 3000000):
        connection.cursor().execute("SELECT length(?) + %d" % number, (value,))
    connection.cursor().execute("SELECT %d /* %s */" % (number, "x" * 3000000))
    return resource.getrusage(resource.RUSAGE_SELF).ru_maxrss
before = peak(0)
growth = max(map(peak, range(1, 15))) - before
assert growth < 30000, growth""")


if __name__ == "__main__":
    unittest.main()
