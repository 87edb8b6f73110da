"""Runs the Python tests on a genuine .NET runtime.

usage: run_tests.py MODULE_DIRECTORY DOTNET_ROOT

The runtime loads a managed assembly with all entries of the engine, each of which passes its call on
to the local engine. So every call goes through the hosting library, the runtime's marshaller and its
threads and signal handlers, which the local engine alone doesn't have. DOTNET_ROOT is where a .NET
SDK or runtime lies; without one, or without the compiler mcs, the tests are skipped.
"""

import itertools
import json
import os
import pathlib
import re
import shutil
import subprocess
import sys
import tempfile

SKIPPED = 77
NAME = "Tarnel.Python.DynamicsEngine"
TESTS = pathlib.Path(__file__).resolve().parent.parent
ENTRIES = TESTS.parent / "src/engine/bridge/engine_entries.def"

MANAGED_TYPES = {
    "void": "void", "Handle": "IntPtr", "Status": "int", "char16_t": "char", "float": "float",
    "double": "double", "int8_t": "sbyte", "uint8_t": "byte", "int16_t": "short",
    "uint16_t": "ushort", "int32_t": "int", "uint32_t": "uint", "int64_t": "long",
    "uint64_t": "ulong"}

METHOD = """
  [UnmanagedFunctionPointer(CallingConvention.StdCall, CharSet = CharSet.Unicode)]
  public delegate {result} {name}Delegate({parameters});
  static readonly {name}Delegate local{name} =
    LocalEngine.Find<{name}Delegate>("{type}", "{name}");
  public static {result} {name}({parameters}) {{ {answer}local{name}({arguments}); }}
"""


def managed_parameter(declaration):
    """How a parameter is declared and how it is passed on."""
    kind, name = declaration.rsplit(" ", 1)
    if kind.startswith("const "):
        return "IntPtr " + name, name
    if kind.endswith("*"):
        return "out %s %s" % (MANAGED_TYPES[kind[:-1]], name), "out " + name
    return "%s %s" % (MANAGED_TYPES[kind], name), name


def engine_source():
    entries = re.findall(r"^ENTRY\((\w+), (\w+), (.+?), \((.*)\)\)$", ENTRIES.read_text(), re.M)
    source = ["using System;\nusing System.Runtime.InteropServices;\n"]
    for group, members in itertools.groupby(entries, lambda entry: entry[0]):
        space = NAME if group == "DynamicsApi" else "Tarnel.AdoNetWrapper"
        source.append("namespace %s { public static class %s {" % (space, group))
        for _, name, result, declarations in members:
            parameters, arguments = zip(*map(managed_parameter, declarations.split(", ")))
            source.append(METHOD.format(
                type="%s.%s" % (space, group), name=name, result=MANAGED_TYPES.get(result, "IntPtr"),
                parameters=", ".join(parameters), arguments=", ".join(arguments),
                answer="" if result == "void" else "return "))
        source.append("} }\n")
    return "\n".join(source)


def newest(folder):
    """The subfolder with the highest version; None without any."""
    versions = [path for path in folder.glob("*") if re.match(r"\d+\.", path.name)]
    return max(versions, key=lambda path: [int(n) for n in re.findall(r"\d+", path.name)], default=None)


def lay_out(folder, module_directory, root, host, framework):
    """The module with an engine directory as users have it."""
    engine = folder / "Vornask"
    engine.mkdir()
    shutil.copy(str(module_directory / "vornask.so"), str(folder))
    shutil.copy(str(module_directory / "Vornask/libhostfxr.so"), str(engine / "liblocalengine.so"))
    shutil.copy(str(host / "libhostfxr.so"), str(engine))
    (engine / "shared").symlink_to(root / "shared")
    (engine / (NAME + ".runtimeconfig.json")).write_text(json.dumps({"runtimeOptions": {
        "framework": {"name": "Microsoft.NETCore.App", "version": framework.name},
        "configProperties": {"System.Globalization.Invariant": True}}}))
    source = folder / "Entries.cs"
    source.write_text(engine_source())
    subprocess.check_call(["mcs", "-nologo", "-target:library", "-out:%s/%s.dll" % (engine, NAME),
                           str(source), str(TESTS / "dotnet/LocalEngine.cs")])


def main():
    module_directory, root = (pathlib.Path(argument).resolve() for argument in sys.argv[1:])
    host = newest(root / "host/fxr")
    framework = newest(root / "shared/Microsoft.NETCore.App")
    if not host or not framework or not shutil.which("mcs"):
        print("skipped: this needs a .NET runtime and the compiler mcs")
        return SKIPPED
    with tempfile.TemporaryDirectory() as name:
        lay_out(pathlib.Path(name), module_directory, root, host, framework)
        return subprocess.call(
            [sys.executable, "-m", "unittest", "discover", "-s", str(TESTS / "python")],
            env=dict(os.environ, PYTHONPATH=name))


if __name__ == "__main__":
    sys.exit(main())
