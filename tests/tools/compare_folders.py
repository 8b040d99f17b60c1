"""Names the files that differ between two folders that `scripts/behaviour keep` filled.

Databases are compared by their rows and archives by their members. What tells one run from another
(process numbers, salts, the journal of changes) is left out."""

import filecmp
import re
import sqlite3
import sys
import zipfile
from pathlib import Path

OF_ONE_RUN = {"RVO.SYS", "RVO.PWD", "BASEOPEN.___", "CARNET0.ADR", "RVO.CRN"}
STAMPS = re.compile(rb"(?<=^(?:LI|FO|TT|FU)\d{6}) +-?\d+ +-?\d+"  # the time of a document of the generator
                    rb"|RAVO[0-9A-F]{30}")  # the name of a transfer


def files(folder):
    return {path.relative_to(folder) for path in folder.rglob("*")
            if path.is_file() and path.name not in OF_ONE_RUN
            and path.suffix != ".lck"}


def rows(path):
    base = sqlite3.connect(f"file:{path}?mode=ro&immutable=1", uri=True)
    base.text_factory = bytes
    tables = [name.decode() for name, in base.execute(
        "SELECT name FROM sqlite_master WHERE type = 'table' AND name <> 'changes' ORDER BY 1")]
    return {table: sorted(map(repr, base.execute(f'SELECT * FROM "{table}"'))) for table in tables}


def content(path):
    data = path.read_bytes()
    if data.startswith(b"SQLite format 3"):
        try:
            return rows(path)
        except sqlite3.DatabaseError:
            pass  # a test damaged it on purpose
    if data.startswith(b"PK"):
        with zipfile.ZipFile(path) as archive:
            return {name: archive.read(name) for name in archive.namelist()}
    return {"": STAMPS.sub(b"", data)}


def main(first, second):
    kept = files(first), files(second)
    differences = [f"only in one: {path}" for path in sorted(kept[0] ^ kept[1])]
    for path in sorted(kept[0] & kept[1]):
        if filecmp.cmp(first / path, second / path, shallow=False):
            continue
        a, b = content(first / path), content(second / path)
        parts = sorted(part for part in a.keys() | b.keys() if a.get(part) != b.get(part))
        if parts:
            differences.append(f"differs: {path} {' '.join(parts)}")
    print(*differences, sep="\n")
    return bool(differences)


sys.exit(main(*map(Path, sys.argv[1:3])))
