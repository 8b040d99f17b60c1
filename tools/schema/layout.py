"""What a schema describes: stored types, groups of fields, and records with their indexes."""

import re
from dataclasses import dataclass, field
from typing import Optional


class SchemaError(Exception):
    """A mistake in a schema file. The reader adds the place."""


@dataclass(frozen=True)
class Scalar:
    """The type of a field that is not a group."""

    kind: str
    size: int
    cpp: str
    value_type: str  # member of ValueRef::Type
    parameter: str  # how a key setter takes it


def _number(kind, size, cpp, value_type=None, parameter="int"):
    return Scalar(kind, size, cpp, value_type or cpp, parameter)


PLAIN_SCALARS = {
    scalar.kind: scalar
    for scalar in (
        _number("byte", 1, "Byte"),
        _number("char", 1, "char", "FixedText", "char"),
        _number("int16", 2, "Int16"),
        _number("uint16", 2, "UInt16"),
        _number("employee", 2, "UInt16"),
        _number("int32", 4, "Int32"),
        _number("counter", 4, "Int32"),
        _number("date", 2, "Day"),
        _number("real4", 4, "Real4", parameter="float"),
        _number("real", 8, "Real", parameter="double"),
        _number("operand", 12, "Operand", parameter="Operand"),
    )
}

# kind: (class template, bytes added to the stated length, member of ValueRef::Type)
SIZED_SCALARS = {
    "string": ("ShortString", 1, "ShortString"),
    "chars": ("FixedText", 0, "FixedText"),
    "bytes": ("BitSet", 0, "Bytes"),
}


def sized_scalar(kind, length):
    template, extra, value_type = SIZED_SCALARS[kind]
    cpp = f"{template}<{length}>"
    return Scalar(kind, length + extra, cpp, value_type, cpp)


@dataclass
class Field:
    name: str
    type: object  # Scalar or Group
    offset: int
    count: Optional[int] = None
    title: str = ""
    reserved: bool = False

    @property
    def size(self):
        return self.type.size * (self.count or 1)

    @property
    def is_byte_array(self):
        return self.count is not None and self.type.size == 1 and isinstance(self.type, Scalar)


def members_of(type_):
    """What a path can name inside a type. The parts of an operand overlap."""
    if isinstance(type_, Group):
        return type_.fields
    if type_.kind != "operand":
        return []
    return [Field("value", PLAIN_SCALARS["real"], 2), Field("code", sized_scalar("chars", 10), 2),
            Field("letters", PLAIN_SCALARS["byte"], 2, 2)]


@dataclass
class Place:
    """Where a path leads in a record."""

    offset: int
    type: object
    count: Optional[int]  # of an array that the path does not index

    @property
    def size(self):
        return self.type.size * (self.count or 1)


@dataclass
class Group:
    name: str
    source: str = ""  # the schema file of a shared type or record; empty for a nested group
    size: int = 0
    fields: list = field(default_factory=list)
    numbered: list = field(default_factory=list)
    values: list = field(default_factory=list)  # lists of paths that make up one value
    unlisted: list = field(default_factory=list)  # paths of what is no column by itself

    def find(self, path):
        place = Place(0, self, None)
        for step in path.split("."):
            match = re.fullmatch(r"(\w+)(?:\[(\d+)\])?", step)
            members = members_of(place.type)
            member = next((m for m in members if match and m.name == match[1]), None)
            if member is None or place.count is not None:
                raise SchemaError(f"{self.name} has no field {path}")
            place = Place(place.offset + member.offset, member.type, member.count)
            if match[2] is not None:
                if int(match[2]) >= (member.count or 0):
                    raise SchemaError(f"{path} is outside its array")
                place = Place(place.offset + int(match[2]) * member.type.size, member.type, None)
        return place

    def find_value(self, path):
        """As find(), for a path that must lead to one value."""
        place = self.find(path)
        if isinstance(place.type, Group) or (place.count and place.type.size > 1):
            raise SchemaError(f"{path} is not a single value")
        return place

    def stretches(self, start=0):
        """Where each value of several fields lies: a list of (first byte, end)."""
        for paths in self.values:
            places = [self.find(path) for path in paths]
            yield [(start + p.offset, start + p.offset + p.size) for p in places]
        for member in self.fields:
            offset = start + member.offset
            if member.count is not None:
                yield [(offset, offset + member.size)]
            elif isinstance(member.type, Group):
                yield from member.type.stretches(offset)

    def unlisted_places(self, start=0):
        """Where they lie: pairs of a first byte and an end."""
        for place in map(self.find, self.unlisted):
            yield start + place.offset, start + place.offset + place.size
        for member in self.fields:
            if isinstance(member.type, Group):
                for index in range(member.count or 1):
                    yield from member.type.unlisted_places(
                        start + member.offset + index * member.type.size)

    def flattened(self, prefix="", start=0, rank=0, heading=""):
        """The values of the group as the dictionary lists them: (field, rank of its repetition).

        A group's name prefixes those of its fields, and repetitions are numbered "01", "02"...
        """
        for member in self.fields:
            offset = start + member.offset
            name = f"ZR_Reserve{offset}" if member.reserved else prefix + member.name
            single = member.count is None or member.is_byte_array
            for index in range(1 if single else member.count):
                suffix = "" if single else f"{index + 1:02}"
                repetition = rank if single else index + 1
                at = offset + index * member.type.size
                if isinstance(member.type, Group):
                    yield from member.type.flattened(name + suffix, at, repetition,
                                                     member.title or heading)
                    continue
                title = member.title and full_title(heading, member.title, repetition)
                count = member.count if single else None
                yield Field(name + suffix, member.type, at, count, title, member.reserved), rank


def value_heads(group, fields):
    """For each flattened field, the position of the first field of the value that it belongs to."""
    heads = list(range(len(fields)))
    for stretches in group.stretches():
        joined = {heads[position] for position, field_ in enumerate(fields)
                  if any(first <= field_.offset < end for first, end in stretches)}
        heads = [min(joined) if head in joined else head for head in heads]
    return heads


def column_positions(group, fields):
    """Those of the flattened fields that users meet as columns."""
    places = list(group.unlisted_places())
    return [position for position, field_ in enumerate(fields)
            if field_.title and not any(first <= field_.offset < end for first, end in places)]


def full_title(heading, title, repetition):
    numbered = f"{title} {repetition}" if repetition else title
    return f"{heading} : {numbered}" if heading else numbered


@dataclass
class Index:
    unique: bool
    selective: bool
    segments: list  # (Place, ascending)


@dataclass
class KeySetter:
    name: str
    clears: bool
    assignments: list  # (path, Place, fixed value or None)


@dataclass
class SqlTable:
    name: str
    conditions: list  # (Place, accepted values)


@dataclass
class Reference:
    """What the deletion of a `target` does to the records that refer to it."""

    target: str
    action: str
    pairs: list  # (Place here, Place in the target, value): the two are equal, or one has the value


@dataclass
class Numbering:
    name: str
    entries: dict = field(default_factory=dict)  # number: Place, or None when it binds nothing


@dataclass
class Record(Group):
    title: str = ""
    file: int = 0
    structure: Optional[int] = None
    logical_name: str = ""
    library: str = ""
    member: str = ""
    indexes: list = field(default_factory=list)
    keys: list = field(default_factory=list)
    tables: list = field(default_factory=list)
    has_table: bool = True
    references: list = field(default_factory=list)
    numberings: list = field(default_factory=list)


@dataclass
class Dictionary:
    name: str
    tag: str = ""
    id: int = 0
    version: tuple = (1, 0)
    texts: list = field(default_factory=list)  # (key, text)


@dataclass
class Schema:
    groups: list  # shared types and records
    dictionary: Optional[Dictionary]

    @property
    def records(self):
        return [group for group in self.groups if isinstance(group, Record)]
