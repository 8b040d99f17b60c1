"""Turns schema files into C++: generate.py OUTPUT_ROOT PREFIX FILE...

Writes into OUTPUT_ROOT/PREFIX, which it owns, and leaves alone the files whose code is the same, so
that a change to one record recompiles only its users, and that of a title nobody: a header has titles
as comments.
"""

import re
import sys
from pathlib import Path

from descriptions import dictionary_header, dictionary_source, records_source
from headers import header
from layout import SchemaError
from reader import PlacedError, Reader


def generated_files(schema, prefix):
    files = {f"{group.name}.h": header(group, prefix) for group in schema.groups}
    for origin in {record.source for record in schema.records}:
        records = [record for record in schema.records if record.source == origin]
        files[f"{origin}.cpp"] = records_source(origin, records, prefix)
    if schema.dictionary:
        files["dictionary.h"] = dictionary_header(schema.dictionary)
        files["dictionary.cpp"] = dictionary_source(schema, prefix)
    return {name: "\n".join(lines) + "\n" for name, lines in files.items()}


def code(text):
    return re.sub(r" *// .*", "", text)


def synchronise(folder, files):
    folder.mkdir(parents=True, exist_ok=True)
    for path in folder.iterdir():
        if path.is_file() and path.name not in files:
            path.unlink()
    for name, text in files.items():
        path = folder / name
        if not path.exists() or code(path.read_text(encoding="utf-8")) != code(text):
            path.write_text(text, encoding="utf-8")


def main(root, prefix, *paths):
    try:
        synchronise(Path(root, prefix), generated_files(Reader(paths).read(), prefix))
    except (PlacedError, SchemaError) as error:
        sys.exit(str(error))


if __name__ == "__main__":
    main(*sys.argv[1:])
