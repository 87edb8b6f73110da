"""Builds the module with CMake and packs it with its engine directory, for "pip install ."."""

import pathlib
import re
import shutil
import subprocess
import sys

from setuptools import Extension, setup
from setuptools.command.build_ext import build_ext

ROOT = pathlib.Path(__file__).resolve().parent
VERSION = re.search(r"project\(vornask VERSION ([\d.]+)", (ROOT / "CMakeLists.txt").read_text())[1]
LOCAL_ENGINE = "VornaskLocal"


def copy_engine(source, folder):
    shutil.rmtree(folder / LOCAL_ENGINE, ignore_errors=True)
    shutil.copytree(source, folder / LOCAL_ENGINE)


class CMakeBuild(build_ext):
    def get_ext_filename(self, name):
        return name + ".so"

    def build_extension(self, extension):
        build = pathlib.Path(self.build_temp).resolve() / "ninja"
        python = "python%d.%d" % sys.version_info[:2]
        subprocess.run(["cmake", "-G", "Ninja", "-S", ROOT, "-B", build,
                        "-DCMAKE_BUILD_TYPE=Release",
                        "-DVORNASK_PYTHONS=" + sys.executable], check=True)
        subprocess.run(["cmake", "--build", build, "--target", "vornask_" + python, "hostfxr"],
                       check=True)

        module = pathlib.Path(self.get_ext_fullpath(extension.name))
        module.parent.mkdir(parents=True, exist_ok=True)
        shutil.copy2(build / python / "vornask.so", module)
        # What an earlier version's build left here would be installed over the users' engine.
        shutil.rmtree(module.parent / "Vornask", ignore_errors=True)
        copy_engine(build / "Vornask", module.parent)

    def copy_extensions_to_source(self):
        super().copy_extensions_to_source()
        copy_engine(pathlib.Path(self.build_lib) / LOCAL_ENGINE, ROOT)


setup(
    name="vornask",
    version=VERSION,
    description="SQL access to Dynamics 365 data from Python (DB API 2.0)",
    python_requires=">=3.7",
    ext_modules=[Extension("vornask", sources=[])],
    cmdclass={"build_ext": CMakeBuild},
)
