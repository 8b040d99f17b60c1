"""Reads schema files (see data/schema/README.md) into the classes of layout.py."""

import re
from contextlib import contextmanager
from dataclasses import dataclass, field
from itertools import product
from pathlib import Path

from layout import (PLAIN_SCALARS, SIZED_SCALARS, Dictionary, Field, Group, Index, KeySetter,
                    Numbering, Record, Reference, Schema, SchemaError, SqlTable, sized_scalar)

INDENT = 4
HEAD = re.compile(r'(type|record) (\w+)(?:\((\d+)\))?(?: "(.*)")?')
FIELD = re.compile(r'(?:(\d+) +)?(\w+) +(\w+)(?:\((\d+)\))?(?:\[(\d+)\])?(?: +"(.*)")?')
RESERVED = re.compile(r"reserved(?: (\d+))?")
TEXT = re.compile(r'text "(.*)" "(.*)"')
ENTRY = re.compile(r"(\d+)(?:-(\d+)(?:/(\d+))?)? (\S+)")


class PlacedError(Exception):
    """A SchemaError with its file and line."""


@dataclass
class Line:
    text: str
    file: str = ""
    number: int = 0
    children: list = field(default_factory=list)


@contextmanager
def at(line):
    try:
        yield
    except (SchemaError, ValueError) as error:
        raise PlacedError(f"{line.file}:{line.number}: {error}") from None


def read_outline(path):
    """The lines of a file as a tree, by indentation."""
    root = Line("")
    parents = [root]
    pending = ""
    for number, raw in enumerate(Path(path).read_text(encoding="utf-8").splitlines(), 1):
        text = re.match(r'(?:[^#"]|"[^"]*")*', raw)[0].rstrip()
        text, pending = (pending + text.lstrip() if pending else text), ""
        if text.endswith("\\"):
            pending = text[:-1]
        elif text:
            line = Line(text.strip(), str(path), number)
            depth, extra = divmod(len(text) - len(text.lstrip()), INDENT)
            with at(line):
                if extra or depth >= len(parents):
                    raise SchemaError("wrong indentation")
            del parents[depth + 1:]
            parents[-1].children.append(line)
            parents.append(line)
    return root.children


def number_list(text):
    """ "0-2,7" gives 0, 1, 2 and 7."""
    numbers = []
    for part in text.split(","):
        first, _, last = part.partition("-")
        numbers += range(int(first), int(last or first) + 1)
    return numbers


class Reader:
    """Definitions may come in any order and from any of the files."""

    def __init__(self, paths):
        self.lines = {}
        self.groups = {}
        self.being_read = set()
        self.dictionary = None
        for line in (line for path in paths for line in read_outline(path)):
            with at(line):
                if line.text.startswith("dictionary "):
                    self.dictionary = read_dictionary(line)
                    continue
                head = HEAD.fullmatch(line.text)
                if not head:
                    raise SchemaError("a type or a record is expected")
                if head[2] in self.lines:
                    raise SchemaError(f"{head[2]} is defined twice")
                self.lines[head[2]] = line

    def read(self):
        schema = Schema([self.group(name) for name in self.lines], self.dictionary)
        for attribute in ("file", "structure", "logical_name"):
            self.check_distinct(schema.records, attribute)
        resolve_references(schema)
        for record in schema.records:
            with at(self.lines[record.name]):
                if self.dictionary and record.structure is None:
                    raise SchemaError("a record of a dictionary needs a structure number")
        return schema

    def check_distinct(self, records, attribute):
        unset = getattr(Record(""), attribute)
        owners = {}
        for record in records:
            value = getattr(record, attribute)
            with at(self.lines[record.name]):
                if value != unset and owners.setdefault(value, record) is not record:
                    raise SchemaError(f"{attribute} {value} is already {owners[value].name}")

    def group(self, name):
        if name in self.groups:
            return self.groups[name]
        if name not in self.lines:
            raise SchemaError(f"unknown type {name}")
        if name in self.being_read:
            raise SchemaError(f"{name} contains itself")
        self.being_read.add(name)

        line = self.lines[name]
        kind, _, size, title = HEAD.fullmatch(line.text).groups()
        source = Path(line.file).name
        group = Record(name, source, title=title or "") if kind == "record" else Group(name, source)
        directives = RECORD_DIRECTIVES if kind == "record" else TYPE_DIRECTIVES
        others = [child for child in line.children if child.text.split()[0] in directives]
        self.read_fields(group, line, [child for child in line.children if child not in others], size)
        for child in others:
            with at(child):
                keyword, *words = child.text.split()
                directives[keyword](group, words, child)
        with at(line):
            check_names(group)
        self.groups[name] = group
        return group

    def read_fields(self, group, head, lines, size):
        open_reserve = False
        for line in lines:
            with at(line):
                if reserved := RESERVED.fullmatch(line.text):
                    open_reserve = reserved[1] is None
                    reserve(group, int(reserved[1] or 0))
                    continue
                match = FIELD.fullmatch(line.text)
                if not match:
                    raise SchemaError("a field is expected")
                offset, name, type_name, length, count, title = match.groups()
                advance_to(group, offset, open_reserve, f"the offset of {name}")
                open_reserve = False
                type_ = self.field_type(name, type_name, length, line)
                append(group, Field(name, type_, group.size, count and int(count), title or ""))
        with at(head):
            advance_to(group, size, open_reserve, f"the size of {group.name}")

    def field_type(self, field_name, name, length, line):
        if name == "group":
            group = Group("T_" + field_name)
            self.read_fields(group, line, line.children, length)
            return group
        if line.children:
            raise SchemaError("only a group has fields")
        if name in SIZED_SCALARS and length:
            return sized_scalar(name, int(length))
        if length:
            raise SchemaError(f"{name} takes no length")
        type_ = PLAIN_SCALARS.get(name) or self.group(name)
        if isinstance(type_, Record):
            raise SchemaError("a record cannot be a field")
        return type_


def append(group, member):
    group.fields.append(member)
    group.size += member.size


def reserve(group, size):
    if size > 0:
        name = f"reserved{group.size}"
        append(group, Field(name, PLAIN_SCALARS["byte"], group.size, size, reserved=True))


def advance_to(group, stated, open_reserve, what):
    if stated is None:
        if open_reserve:
            raise SchemaError(f"{what} must be stated after 'reserved'")
        return
    if open_reserve:
        reserve(group, int(stated) - group.size)
    if group.size != int(stated):
        raise SchemaError(f"{what} is {group.size}, not {stated}")


def check_names(group):
    """Flattened names become SQL columns, whose case does not count."""
    seen = set()
    for value, _ in group.flattened():
        if value.name.lower() in seen:
            raise SchemaError(f"two fields are named {value.name}")
        seen.add(value.name.lower())


def read_dictionary(head):
    dictionary = Dictionary(head.text.split()[1])
    for line in head.children:
        with at(line):
            keyword, _, value = line.text.partition(" ")
            if keyword == "tag":
                dictionary.tag = value
            elif keyword == "id":
                dictionary.id = int(value)
            elif keyword == "version":
                major, minor = map(int, value.split("."))
                dictionary.version = (major, minor)
            elif text := TEXT.fullmatch(line.text):
                dictionary.texts.append(text.groups())
            else:
                raise SchemaError("tag, id, version or text is expected")
    return dictionary


def read_numbered(group, words, _line):
    for name in words:
        group.find_value(name)
    group.numbered = words


def read_value(group, words, _line):
    for path in words:
        group.find(path)
    group.values.append(words)


def read_unlisted(group, words, _line):
    for path in words:
        group.find(path)
    group.unlisted += words


def read_file(record, words, _line):
    (record.file,) = map(int, words)


def read_structure(record, words, _line):
    (record.structure,) = map(int, words)


def read_name(record, words, _line):
    (record.logical_name,) = words


def read_member(record, words, _line):
    record.library, record.member = words


def read_index(record, words, _line):
    number, uniqueness, *paths = words
    if int(number) != len(record.indexes) + 1:
        raise SchemaError(f"index {len(record.indexes) + 1} is expected")
    if uniqueness not in ("unique", "duplicates"):
        raise SchemaError("an index is 'unique' or has 'duplicates'")
    selective = paths[:1] == ["selective"]
    segments = [(record.find_value(path.lstrip("-")), not path.startswith("-"))
                for path in paths[selective:]]
    record.indexes.append(Index(uniqueness == "unique", selective, segments))


def read_key(record, words, _line):
    name, *paths = words
    keeps = paths[:1] == ["keep"]
    assignments = []
    for word in paths[keeps:]:
        path, _, fixed = word.partition("=")
        assignments.append((path, record.find_value(path), int(fixed) if fixed else None))
    record.keys.append(KeySetter(name, not keeps, assignments))


def read_table(record, words, _line):
    name, *rest = words
    if name == "none":
        record.has_table = False
        return
    record.tables.append(SqlTable(name, read_conditions(record, rest)))


def read_conditions(record, words):
    if words and (words[0] != "when" or len(words) % 2 == 0):
        raise SchemaError("'when', then fields with their values, are expected")
    return [(record.find_value(path), number_list(values))
            for path, values in zip(words[1::2], words[2::2])]


def read_refers(record, words, line):
    """The target may not have been read yet: see resolve_references()."""
    if len(words) < 3 or words[1] not in ACTIONS:
        raise SchemaError(f"a record, then one of {', '.join(ACTIONS)}, then fields are expected")
    record.references.append((words, line))


def resolve_references(schema):
    records = {record.name: record for record in schema.records}
    for record in schema.records:
        lines, record.references = record.references, []
        for (name, action, *words), line in lines:
            with at(line):
                if name not in records:
                    raise SchemaError(f"unknown record {name}")
                end = words.index("when") if "when" in words else len(words)
                conditions = read_conditions(record, words[end:])
                for pairs in expand_pairs(record, words[:end]):
                    same = [read_pair(record, records[name], pair) for pair in pairs]
                    for values in product(*(accepted for _, accepted in conditions)):
                        tests = [(place, None, value)
                                 for (place, _), value in zip(conditions, values)]
                        record.references.append(Reference(name, action, same + tests))


def expand_pairs(record, words):
    """One list for each element of the array that a path goes through with "[*]"."""
    through = next((word for word in words if "[*]" in word), None)
    if through is None:
        return [words]
    array = through.rpartition("=")[2].partition("[*]")[0]
    return [[word.replace("[*]", f"[{index}]") for word in words]
            for index in range(record.find(array).count or 0)]


def read_pair(record, target, word):
    """ "There=Here", "There=12", or a field that the target has too or that holds its code."""
    there, _, here = word.rpartition("=")
    if there and here.isdecimal():
        return None, target.find_value(there), int(here)
    place = record.find_value(here)
    shared = target is not record and any(member.name == here for member in target.fields)
    if there or shared:
        return place, target.find_value(there or here), 0
    if not target.indexes:
        raise SchemaError(f"{target.name} has no index")
    return place, target.indexes[0].segments[-1][0], 0


def read_numbering(record, words, line):
    (name,) = words
    numbering = Numbering(name)
    for child in line.children:
        with at(child):
            for entry in filter(None, map(str.strip, child.text.split(";"))):
                for number, path in expand_entry(record, entry):
                    if number in numbering.entries or number > 255:
                        raise SchemaError(f"number {number} is not free")
                    numbering.entries[number] = None if path == "-" else record.find_value(path)
    record.numberings.append(numbering)


def expand_entry(record, entry):
    """The (number, path) pairs that one entry of a numbering stands for."""
    match = ENTRY.fullmatch(entry)
    if not match:
        raise SchemaError(f"'{entry}' is not a number and a field")
    first, last, step, path = match.groups()
    numbers = range(int(first), int(last or first) + 1, int(step or 1))
    if path.endswith(".*"):
        names = getattr(record.find(path[:-2]).type, "numbered", [])
        if len(names) < len(numbers):
            raise SchemaError(f"{path} has only {len(names)} numbered fields")
        return zip(numbers, (path[:-1] + name for name in names))
    if star := re.search(r"\[(\d*)\*\]", path):
        return [(number, path.replace(star[0], f"[{index}]"))
                for index, number in enumerate(numbers, int(star[1] or 0))]
    return [(number, path) for number in numbers]


ACTIONS = ("delete", "empty", "keep", "history", "refuse")
TYPE_DIRECTIVES = {
    "numbered": read_numbered,
    "value": read_value,
    "unlisted": read_unlisted,
}

RECORD_DIRECTIVES = {
    "file": read_file,
    "structure": read_structure,
    "name": read_name,
    "member": read_member,
    "index": read_index,
    "key": read_key,
    "table": read_table,
    "refers": read_refers,
    "numbering": read_numbering,
    "value": read_value,
    "unlisted": read_unlisted,
}
