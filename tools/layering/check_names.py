"""Fails when two files of src/ define a type or an inline constant of the same name.

The linker would keep one of the two, silently, for both.
    check_names.py SOURCE_FOLDER
"""
import re
import sys
from pathlib import Path

OPENING = re.compile(r"namespace ([\w:]+ )?\{$")
DEFINITION = re.compile(
    r"(?:struct|class|enum class|enum|union) (\w+)(?: final)?(?: : [^;]*| \{.*|)$"
    r"|inline (?:constexpr|const) [^=({]*?(\w+)(?:\[\w*\])?(?: =|\{)")


def definitions(path):
    """The qualified names that a formatted file defines outside unnamed namespaces."""
    scopes = []
    # The formatter puts no comment at the end of a namespace that holds one line.
    text = re.sub(r"(?m)^(namespace .*\n.*\n\})$", r"\1 // namespace", path.read_text())
    for line in text.splitlines():
        if opening := OPENING.match(line):
            scopes.append((opening[1] or "").strip())
        elif line.startswith("} // namespace"):
            scopes.pop()
        elif (found := DEFINITION.match(line)) and all(scopes):
            yield "::".join(scopes + [found[1] or found[2]])


def main(source):
    owners = {}
    clashes = 0
    for path in sorted([*source.rglob("*.h"), *source.rglob("*.cpp")]):
        for name in definitions(path):
            if owners.setdefault(name, path) != path:
                print(f"{path}: error: {name} is also defined in {owners[name]}")
                clashes += 1
    return 1 if clashes else 0


if __name__ == "__main__":
    sys.exit(main(Path(sys.argv[1])))
