"""The sign-in. A program takes the browser's place, or a real browser visits a test provider."""

import os
import pathlib
import shutil
import signal
import subprocess
import sys
import tempfile
import textwrap
import threading
import time
import unittest
import unittest.mock

import vornask

BROWSER = """#!{python}
import os, signal, sys, urllib.parse, urllib.request
address = sys.argv[1]
query = dict(urllib.parse.parse_qsl(urllib.parse.urlsplit(address).query))
def come_back(**answer):
    url = query["redirect_uri"] + "/?" + urllib.parse.urlencode(dict(answer, state=query["state"]))
    return urllib.request.build_opener(urllib.request.ProxyHandler({{}})).open(url).read().decode()
{code}
"""


class SignInTest(unittest.TestCase):
    @classmethod
    def setUpClass(cls):
        thread = threading.Thread()  # a sanitizer starts its own together with the first one
        thread.start()
        thread.join()

    def setUp(self):
        folder = tempfile.TemporaryDirectory()
        self.addCleanup(folder.cleanup)
        self.folder = pathlib.Path(folder.name)
        environment = unittest.mock.patch.dict(os.environ)
        environment.start()
        self.addCleanup(environment.stop)
        os.environ["PATH"] = folder.name + ":" + os.environ["PATH"]
        os.environ.pop("BROWSER", None)  # with it, no failure of the opener counts

        self.addCleanup(self.check_nothing_is_left, self.count_used())

    @staticmethod
    def count_used():
        return [len(os.listdir("/proc/self/" + kind)) for kind in ("task", "fd")]

    def check_nothing_is_left(self, used):
        def is_more_used():
            return any(now > before for now, before in zip(self.count_used(), used))

        end = time.monotonic() + 5  # the system ends a thread a moment after Python joined it
        while is_more_used() and time.monotonic() < end:
            time.sleep(0.01)
        self.assertFalse(is_more_used(), "%s, before %s" % (self.count_used(), used))

    def open_browser(self, code):
        """What happens when the module opens the browser."""
        opener = self.folder / "xdg-open"
        opener.write_text(BROWSER.format(python=sys.executable, code=textwrap.dedent(code)))
        opener.chmod(0o700)

    def sign_in(self, text="", **options):
        with self.assertRaises(vornask.Error) as caught:
            vornask.signin(text, **options)
        return "%s: %s" % (type(caught.exception).__name__, caught.exception)

    def test_says_what_is_wrong_with_the_arguments(self):
        self.open_browser("")
        self.assertEqual(self.sign_in(), "ProgrammingError: Please specify Server before Sign in")
        self.assertEqual(self.sign_in(5), "ProgrammingError: Invalid parametr type")
        self.assertIn("Sever", self.sign_in("Sever=org.example"))

    def test_the_user_declines(self):
        self.open_browser("come_back(error='access_denied', error_description='Not now')")
        for _ in range(2):
            self.assertEqual(
                self.sign_in(server="org.example", timeout=0),
                "ProgrammingError: Aauthorization error: access denied\r\nNot now")

    def test_nobody_answers(self):
        self.open_browser("")
        start = time.monotonic()
        self.assertEqual(self.sign_in("Server=org.example;OAuth2 Timeout=200"),
                         "OperationalError: Server response timed out")
        self.assertGreaterEqual(time.monotonic() - start, 0.2)

    def test_no_browser_can_be_opened(self):
        self.open_browser("sys.exit(3)")
        self.assertEqual(self.sign_in(server="org.example", timeout=0),
                         "OperationalError: The browser can't be opened: xdg-open: exit status 3")

    def test_ctrl_c_ends_it(self):
        # Python leaves Ctrl-C ignored where it starts so, as in a script's background.
        self.addCleanup(signal.signal, signal.SIGINT, signal.getsignal(signal.SIGINT))
        signal.signal(signal.SIGINT, signal.default_int_handler)
        self.open_browser("os.kill(%d, signal.SIGINT)" % os.getpid())
        with self.assertRaises(KeyboardInterrupt):
            vornask.signin(server="org.example", timeout=0)

    def test_one_at_a_time(self):
        started, ready = self.folder / "started", self.folder / "ready"
        self.open_browser("""
            import time
            open(%r, "w").close()
            while not os.path.exists(%r): time.sleep(0.01)
            come_back(error="x")""" % (str(started), str(ready)))
        texts = []
        other = threading.Thread(
            target=lambda: texts.append(self.sign_in(server="org.example", timeout=0)))
        other.start()
        while not started.exists():
            self.assertTrue(other.is_alive(), texts)
            time.sleep(0.01)
        self.assertEqual(self.sign_in(server="org.example"),
                         "OperationalError: OAuth2 has already started")
        child = os.fork()
        if child == 0:  # where that sign-in isn't, and would never end
            try:
                os._exit("Sever" not in self.sign_in("Sever=org.example"))
            finally:
                os._exit(2)
        self.assertEqual(os.waitpid(child, 0)[1], 0)
        ready.touch()
        other.join()
        self.assertEqual(texts, ["ProgrammingError: Aauthorization error: \r\nx"])


class ProviderTest(unittest.TestCase):
    """The whole sign-in, over HTTPS, in a browser that knows the provider by its real name."""

    HOST = "login.microsoftonline.com"

    def setUp(self):
        folder = tempfile.TemporaryDirectory()
        self.addCleanup(folder.cleanup)
        self.folder = pathlib.Path(folder.name)
        self.environment = dict(os.environ)
        environment = unittest.mock.patch.dict(os.environ)
        environment.start()
        self.addCleanup(environment.stop)
        os.environ.pop("LD_PRELOAD", None)  # a sanitizer is for the module alone
        for program in ("chromium", "node", "npm", "openssl", "unshare"):
            if not shutil.which(program):
                self.skipTest(program + " is missing")
        self.packages = subprocess.check_output(["npm", "root", "-g"]).decode().strip()
        if not os.path.exists(self.packages + "/oauth2-mock-server"):
            self.skipTest("npm's oauth2-mock-server is missing")
        self.make_certificates()
        # The program sees these certificates as those that the system trusts.
        self.trusting = ["unshare", "--mount"] + ["--map-root-user"] * (os.getuid() != 0) + [
            "sh", "-c", 'mount --bind "$0" /etc/ssl/certs && exec "$@"', str(self.folder / "trusted")]
        if subprocess.call(self.trusting + ["true"], stderr=subprocess.DEVNULL):
            self.skipTest("the system's certificates can't be replaced here")

    def make_certificates(self):
        def openssl(*arguments):
            return subprocess.check_output(
                ("openssl",) + arguments, cwd=str(self.folder), stderr=subprocess.DEVNULL).decode()

        new_key = ("req", "-newkey", "rsa:2048", "-nodes", "-subj")
        openssl(*new_key, "/CN=Test root", "-x509", "-keyout", "root.key", "-out", "root.pem")
        openssl(*new_key, "/CN=" + self.HOST, "-keyout", "key.pem", "-out", "request.pem")
        (self.folder / "names").write_text("subjectAltName=DNS:" + self.HOST)
        openssl("x509", "-req", "-in", "request.pem", "-CA", "root.pem", "-CAkey", "root.key",
                "-CAcreateserial", "-extfile", "names", "-out", "certificate.pem")
        (self.folder / "trusted").mkdir()
        name = openssl("x509", "-in", "root.pem", "-noout", "-hash").strip() + ".0"
        shutil.copy(str(self.folder / "root.pem"), str(self.folder / "trusted" / name))

    def start_provider(self, scheme):
        provider = subprocess.Popen(
            ["node", str(pathlib.Path(__file__).with_name("identity_provider.mjs")),
             self.packages + "/oauth2-mock-server", str(self.folder / "certificate.pem"),
             str(self.folder / "key.pem"), scheme], stdout=subprocess.PIPE)
        self.addCleanup(provider.stdout.close)
        self.addCleanup(provider.wait)
        self.addCleanup(provider.kill)
        return int(provider.stdout.readline())

    def test_gives_a_token_to_connect_with(self):
        for scheme in ("http", "https"):
            with self.subTest(scheme=scheme):
                port = self.start_provider(scheme)
                page = self.folder / ("page-" + scheme)
                opener = self.folder / "xdg-open"
                opener.write_text(
                    "#!/bin/sh\nunset LD_PRELOAD\n"
                    "timeout 60 chromium --headless --no-sandbox --disable-gpu --dump-dom"
                    " --ignore-certificate-errors --user-data-dir=%s --proxy-server=127.0.0.1:%d"
                    ' "$1" >%s.new\nmv %s.new %s' % (self.folder / scheme, port, page, page, page))
                opener.chmod(0o700)
                output = subprocess.check_output(
                    self.trusting + [sys.executable, "-c", """
import vornask
token = vornask.signin(Server="org.example", ProxyHostName="127.0.0.1", ProxyPort=%d)
vornask.connect(Server=":memory:", Authentication="OAuth", **token)
print(token)""" % port],
                    env=dict(self.environment, PATH="%s:%s" % (self.folder, os.environ["PATH"])),
                    timeout=90).decode()
                self.assertRegex(output, r"^{'Refresh Token': 'token for [0-9a-f-]{36}'}$")
                end = time.monotonic() + 30
                while not page.exists() and time.monotonic() < end:
                    time.sleep(0.01)
                self.assertIn("Please return to the application.", page.read_text())
