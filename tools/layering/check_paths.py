"""Fails when a comment or a document names a file of the project that is not there.

    check_paths.py PROJECT_FOLDER
"""
import re
import sys
from pathlib import Path

FOLDERS = ["src", "tests", "data", "docs", "scripts", "cmake", "tools", "benchmarks"]
# Where a path may start, besides the folder of the file that names it.
ROOTS = ["", "src", "src/core", "tests", "data", "data/screens"]
COMMENT = {".h": "//", ".cpp": "//", ".md": ""}
PATH = re.compile(r"(?<![\w./~$%:<>{}*\"-])((?:[\w-]+/)+[\w.-]+\.(?:h|cpp|py|txt|xml|schema|mask|md))\b")
# Patterns, the parts of a letter's archive, and what the schema compiler writes.
ELSEWHERE = re.compile(r"\bNAME\b|^word/|datamodel/records/")


def named(path):
    """The paths in the file's comments, with their lines."""
    mark = COMMENT.get(path.suffix, "#")
    for number, line in enumerate(path.read_text(errors="replace").splitlines(), 1):
        start = line.find(mark)
        if start >= 0:
            yield from ((number, found[1]) for found in PATH.finditer(line, start))


def main(project):
    wrong = 0
    for path in sorted(each for folder in FOLDERS for each in (project / folder).rglob("*.*")):
        if not path.is_file() or path.suffix in (".png", ".docx", ".xlsx", ".pdf", ".svg"):
            continue
        places = [path.parent, *(project / root for root in ROOTS)]
        for line, name in named(path):
            if not ELSEWHERE.search(name) and not any((place / name).exists() for place in places):
                print(f"{path}:{line}: error: there is no {name}")
                wrong += 1
    return 1 if wrong else 0


if __name__ == "__main__":
    sys.exit(main(Path(sys.argv[1])))
