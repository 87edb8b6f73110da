"""Connections: how they open, what they tell, their transactions and their end."""

import re

import vornask
from support import DatabaseTest


class ConnectTest(DatabaseTest):
    def test_joins_text_and_keywords(self):
        connection = vornask.connect("UTC Dates=true", server=self.path, Autocommit=False)
        self.assertEqual(
            connection.connectstring, "UTC Dates=true;server=%s;Autocommit=False" % self.path)
        self.assertIs(connection.autocommit, False)

    def test_takes_every_parameter_that_its_documentation_names(self):
        names = re.findall(r"(?m)^    ([A-Z]\w+)   ", vornask.connect.__doc__)
        self.assertIn("ProxyHostName", names)
        values = {"Server": self.path, "Authentication": "Basic", "ProxyPort": 8080, "PoolId": 1,
                  "DisablePooling": True, "Autocommit": False}
        vornask.connect(**{name: values.get(name, "x") for name in names}).close()

    def test_a_keyword_is_one_value_whatever_it_holds(self):
        for password in ("a;Server=/nowhere", 'x";Server="/nowhere', "bread and butter", "a=b/*c",
                         " blank ", "'", '"', "\u00fc"):
            connection = vornask.connect(server=self.path, password=password)
            connection.cursor().execute("CREATE TABLE IF NOT EXISTS here (a)")
            self.assertEqual(self.judge("SELECT name FROM sqlite_master"), [("here",)])
            self.assertIn(";password=***", repr(connection))

    def test_a_value_may_change_the_parameters_while_it_is_read(self):
        class Clearer:
            def __str__(self):
                parameters.clear()
                return "x"

        parameters = {"user" + "id": Clearer(), "pass" + "word": Clearer(), "server": self.path}
        vornask.connect(**parameters).close()

    def test_shows_no_secrets(self):
        text = "server=%s;user=ann;pwd=hush;Refresh Token=hush;ClientSecret=hush" % self.path
        shown = repr(vornask.connect(text))
        self.assertIn("ann", shown)
        self.assertNotIn("hush", shown)

    def test_refuses_wrong_arguments(self):
        for arguments, keywords, error, text in (
                ((), {}, vornask.ProgrammingError, "no arguments specified"),
                (("a=1", "b=2"), {}, vornask.ProgrammingError, "incorrect number of arguments"),
                ((1,), {}, TypeError, ""),
                (("DSN=x",), {}, vornask.OperationalError, "parameter name is unknown: DSN"),
                (("PoolId=many",), {}, vornask.OperationalError, "PoolId=many"),
                (("DSN=;HOST=;PORT=",), {}, vornask.OperationalError, ""),
                ((), {"server": "/nowhere/at/all"}, vornask.OperationalError, "")):
            self.assertFails(error, text, vornask.connect, *arguments, **keywords)

    def test_engine_failures_carry_their_text_and_code(self):
        self.order_faults("OpenConnection:fail=Login failed")
        error = self.assertFails(
            vornask.OperationalError, "Login failed", vornask.connect, server=self.path)
        self.assertEqual(error.error_code, "0")


class TransactionTest(DatabaseTest):
    def setUp(self):
        super().setUp()
        self.cursor.execute("CREATE TABLE t (a INTEGER)")
        self.connection.autocommit = False

    def insert(self, value):
        self.cursor.execute("INSERT INTO t VALUES (%d)" % value)

    def test_changes_wait_for_commit(self):
        for finish, expected in ((self.connection.rollback, []), (self.connection.commit, [(1,)])):
            self.insert(1)
            self.assertEqual(self.judge("SELECT a FROM t"), [])
            finish()
            self.assertEqual(self.judge("SELECT a FROM t"), expected)

    def test_the_same_statement_after_a_commit_is_undone_by_rollback(self):
        for sql in ("INSERT INTO t VALUES (1)", "INSERT INTO t VALUES (1) RETURNING a"):
            before = self.judge("SELECT a FROM t")
            self.cursor.execute(sql)
            self.connection.commit()
            self.cursor.execute(sql)
            self.connection.rollback()
            self.assertEqual(self.judge("SELECT a FROM t"), before + [(1,)])

    def test_a_statement_is_prepared_anew_after_its_transaction(self):
        def begin_another():
            self.connection.cursor().execute("INSERT INTO t VALUES (2)")

        def turn_autocommit_on():
            self.connection.autocommit = True

        for go_on in (begin_another, turn_autocommit_on):
            self.insert(1)
            self.connection.commit()
            go_on()
            self.order_faults("PrepareCommand:fail=prepared")
            self.assertFails(vornask.OperationalError, "prepared", self.insert, 1)
            self.order_faults("")

    def test_a_failed_statement_rolls_back_only_its_own_transaction(self):
        self.assertFails(vornask.OperationalError, "", self.cursor.execute, "INSERT INTO none VALUES (1)")
        self.insert(1)
        self.assertFails(vornask.OperationalError, "", self.cursor.execute, "INSERT INTO none VALUES (1)")
        self.connection.commit()
        self.assertEqual(self.judge("SELECT a FROM t"), [(1,)])

    def test_turning_autocommit_on_commits(self):
        self.insert(1)
        self.connection.autocommit = True
        self.assertEqual(self.judge("SELECT a FROM t"), [(1,)])
        self.insert(2)
        self.assertEqual(self.judge("SELECT count(*) FROM t"), [(2,)])
        self.assertFails(
            vornask.ProgrammingError, "invalid param type", setattr, self.connection, "autocommit", 1)

    def test_nothing_is_written_after_a_failure_that_undid_the_transaction(self):
        self.cursor.execute("CREATE TABLE u (a INTEGER PRIMARY KEY)")
        self.connection.commit()
        self.cursor.execute("INSERT INTO u VALUES (1)")
        undoing = "INSERT OR ROLLBACK INTO u VALUES (1)"
        self.assertFails(vornask.OperationalError, "UNIQUE", self.cursor.execute, undoing)
        for function, *arguments in ((self.cursor.execute, "INSERT INTO u VALUES (2)"),
                                     (self.cursor.execute, "SAVEPOINT s"), (self.connection.commit,)):
            self.assertFails(vornask.OperationalError, "undone the whole transaction", function, *arguments)
        self.connection.rollback()
        self.cursor.execute("INSERT INTO u VALUES (3)")
        self.connection.commit()
        self.assertEqual(self.judge("SELECT a FROM u"), [(3,)])

    def test_a_transaction_is_not_begun_by_a_statement(self):
        self.connection.autocommit = True
        self.assertFails(vornask.OperationalError, "commit()", self.cursor.execute, "BEGIN")

    def test_a_second_writer_does_not_wait_for_the_first(self):
        self.insert(1)
        other = vornask.connect(server=self.path).cursor()
        self.assertFails(vornask.OperationalError, "Another connection of this program",
                         other.execute, "INSERT INTO t VALUES (2)")
        self.connection.commit()
        other.execute("INSERT INTO t VALUES (2)")

    def test_closing_rolls_back(self):
        self.insert(1)
        self.connection.close()
        self.assertEqual(self.judge("SELECT a FROM t"), [])


class CloseTest(DatabaseTest):
    def test_a_closed_connection_says_so(self):
        connection = self.connection
        connection.close()
        self.assertIn("connected=False", repr(connection))
        self.assertEqual((connection.id, connection.pooled, connection.pool_id), (None,) * 3)
        for use in (connection.close, connection.cursor, connection.commit, connection.rollback,
                    connection.cleartypecast, lambda: connection.autocommit):
            self.assertFails(vornask.InterfaceError, "connection is closed", use)
        self.assertFails(
            vornask.InterfaceError, "the cursor already closed", self.cursor.execute, "SELECT 1")

    def test_closes_everything_even_when_steps_fail(self):
        self.connection.autocommit = False
        self.cursor.execute("CREATE TABLE t (a)")
        self.order_faults("RollbackTransaction:fail=line broke;CloseConnection:fail")
        self.assertFails(vornask.OperationalError, "line broke", self.connection.close)
        self.assertFails(vornask.InterfaceError, "connection is closed", self.connection.commit)
        self.assertFails(vornask.InterfaceError, "already closed", self.cursor.fetchone)

    def test_objects_without_a_constructor_are_closed(self):
        connection = type(self.connection).__new__(type(self.connection))
        self.assertIn("<unintialized>", repr(connection))
        self.assertFails(vornask.InterfaceError, "connection is closed", connection.cursor)
        cursor = type(self.cursor).__new__(type(self.cursor))
        self.assertFails(vornask.InterfaceError, "already closed", cursor.execute, "SELECT 1")
        self.assertEqual((cursor.rowcount, cursor.rownumber, cursor.connection), (-1, None, None))
        self.assertIn("CLOSED", repr(cursor))

    def test_constructors_run_once(self):
        self.assertFails(vornask.InterfaceError, "already", self.connection.__init__, "server=x")
        self.assertFails(vornask.InterfaceError, "already", self.cursor.__init__, self.connection)
        self.cursor.execute("SELECT 1")

    def test_a_cursor_keeps_its_connection(self):
        connection = vornask.connect(server=self.path)
        cursor = connection.cursor()
        self.assertIs(cursor.connection, connection)
        del connection
        self.assertEqual(cursor.execute("SELECT 7").fetchone(), (7,))

    def test_a_subclass_that_holds_a_cursor_is_collected(self):
        class Database(type(self.connection)):
            def __init__(self, path):
                super().__init__(server=path)
                self.held = self.cursor()

        Database(self.path)  # that no engine object is left is checked after every test
