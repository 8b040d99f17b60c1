"""Fails when a folder of src/ includes from a folder that it does not depend on, or when a feature
walks a list in memory by hand.

usage: check_includes.py SRC core|ui|feature FOLDER [VISIBLE FOLDER...]
"""
import pathlib
import re
import sys

INCLUDE = re.compile(r'\s*#\s*include\s*["<]([^">]+)[">]')
DISPLAY_MODULES = ("QtGui", "QtWidgets", "QtPrintSupport")


def fault(header, src, kind, allowed):
    if ".." in header.split("/"):
        return "includes start at src/"
    if kind == "core" and header.startswith(DISPLAY_MODULES):
        return "the core runs with no display"
    if (src / header).is_file() and not header.startswith(allowed):
        return "that folder is not among its dependencies"
    return None


def main(src, kind, folder, *visible):
    src = pathlib.Path(src)
    allowed = tuple(name + "/" for name in (folder, *visible))
    status = 0
    for path in sorted((src / folder).rglob("*")):
        if path.suffix not in (".h", ".cpp"):
            continue
        for number, line in enumerate(path.read_text("utf-8").splitlines(), 1):
            include = INCLUDE.match(line)
            reason = include and fault(include[1], src, kind, allowed)
            if reason:
                print(f"{path}:{number}: error: {folder} may not include {include[1]}: {reason}")
                status = 1
            if kind == "feature" and "LigneCouranteMemoire" in line:
                print(f"{path}:{number}: error: a feature uses MemoryRows or decritNoeuds instead")
                status = 1
    return status


if __name__ == "__main__":
    sys.exit(main(*sys.argv[1:]))
