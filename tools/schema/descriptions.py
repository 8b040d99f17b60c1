"""Writes the constant tables that describe records: dictionary entries, notes and numberings."""

import string

from layout import SchemaError, column_positions, value_heads

POSITION_SIZE = 4  # the record number that starts a buffer

FIELD_TYPES = {
    "byte": "Code", "int16": "Code", "uint16": "Number", "int32": "Integer", "counter": "Integer",
    "employee": "EmployeeNumber", "date": "Date", "char": "Characters", "chars": "Characters",
    "bytes": "Bytes", "real4": "Single", "real": "Real", "string": "String", "operand": "Operand",
}


def quoted(text):
    return '"' + text.replace("\\", "\\\\").replace('"', '\\"') + '"'


def boolean(value):
    return "true" if value else "false"


class Source:
    """A source file: constant arrays first, then the definitions that point to them."""

    def __init__(self, origin, includes):
        self.origin = origin
        self.includes = includes
        self.constants = []
        self.definitions = []

    def array(self, type_, name, items):
        """Answers how to name the array where a span is expected."""
        if not items:
            return "{}"
        self.constants += [f"constexpr {type_} {name}[] = {{", *(f"    {i}," for i in items), "};"]
        return name

    def constant_function(self, type_, name, members):
        self.definitions += ["", f"const {type_}& {name}()", "{",
                             f"    static const {type_} description{{{', '.join(members)}}};",
                             "    return description;", "}"]

    def lines(self):
        return [f"// Generated from {self.origin}: change the schema, not this file.",
                *(f'#include "{include}"' for include in self.includes), "", "namespace ravo {",
                "namespace {", "", *self.constants, "", "} // namespace", *self.definitions, "",
                "} // namespace ravo"]


def records_source(origin, records, prefix):
    source = Source(origin, [f"{prefix}/{record.name}.h" for record in records])
    for record in records:
        values = list(record.flattened())
        describe_table(source, record, values)
        describe_notes(source, record, values)
        for numbering in record.numberings:
            describe_numbering(source, record, numbering)
    return source.lines()


def describe_table(source, record, values):
    fields = source.array("FieldDescription", f"{record.name}_fields",
                          [field_description(value, rank) for value, rank in values])
    positions = {value.offset: position for position, (value, _) in enumerate(values)}
    indexes = []
    for number, index in enumerate(record.indexes, 1):
        if any(place.offset not in positions for place, _ in index.segments):
            raise SchemaError(f"index {number} of {record.name} is not on whole fields")
        segments = source.array("KeySegment", f"{record.name}_index{number}",
                                [f"{{{positions[place.offset]}, {boolean(not ascending)}}}"
                                 for place, ascending in index.segments])
        indexes.append(f"{{{segments}, {boolean(index.unique)}}}")
    source.constant_function("TableDescription", f"{record.name}::table", [
        quoted(record.name), quoted(record.title), quoted(sql_table(record)),
        quoted(record.logical_name), str(record.structure or 0), str(record.file),
        f"sizeof({record.name})", fields,
        source.array("IndexDescription", f"{record.name}_indexes", indexes)])


def field_description(value, rank):
    raw = value.count is not None and value.type.kind == "byte"
    type_ = "Bytes" if raw else FIELD_TYPES[value.type.kind]
    count = value.size if value.type.kind in ("bytes", "chars") else value.count or 1
    return (f"{{{quoted(value.name)}, FieldType::{type_}, {POSITION_SIZE + value.offset}, "
            f"{value.size}, {count}, {rank}, {boolean(value.type.kind == 'counter')}}}")


def sql_table(record):
    if not record.has_table or record.member:
        return ""
    named = [table.name for table in record.tables if not table.conditions]
    return named[0] if named else "T_" + record.name.removeprefix("F_")


def describe_notes(source, record, values):
    titles = [quoted(value.title) for value, _ in values]
    if not any(value.title for value, _ in values):
        titles = []
    selective = [number for number, index in enumerate(record.indexes, 1) if index.selective]
    shares = [f"{{{quoted(table.name)}, {{{{{', '.join(tests)}}}}}}}"
              for table in record.tables if table.conditions
              for tests in alternatives(table.conditions)]
    source.constant_function("TableNotes", f"{record.name}::notes", [
        "table()",
        source.array("std::string_view", f"{record.name}_titles", titles),
        source.array("int", f"{record.name}_selective", selective),
        source.array("SqlShare", f"{record.name}_shares", shares),
        quoted(record.library), quoted(record.member)])


def alternatives(conditions):
    """Each combination of accepted values, as a list of byte tests."""
    combinations = [[]]
    for place, accepted in conditions:
        combinations = [tests + [f"{{{POSITION_SIZE + place.offset}, {value}}}"]
                        for tests in combinations for value in accepted]
    return combinations


def describe_numbering(source, record, numbering):
    entries = [f"{{{number}, ValueRef::Type::None, 0, 0}}" if place is None else
               f"{{{number}, ValueRef::Type::{'Bytes' if place.count else place.type.value_type}, "
               f"{POSITION_SIZE + place.offset}, {place.size}}}"
               for number, place in sorted(numbering.entries.items())]
    table = source.array("NumberedField", f"{numbering.name}_entries", entries)
    source.definitions += ["", f"constinit const Numbering<{record.name}> {numbering.name}({table});"]


def dictionary_header(dictionary):
    return ["// Generated from the schema: change the schema, not this file.", "#pragma once", "",
            '#include "core/database/generated.h"', '#include "core/database/references.h"', "",
            "namespace ravo {", "",
            f"const Dictionary& {dictionary.name}();",
            f"std::span<const TableNotes* const> {dictionary.name}Notes();",
            f"std::span<const Reference> {dictionary.name}References();",
            "// By table as above, then by field: the position of the first field of its value. Empty",
            "// when each field is a value by itself.",
            f"std::span<const std::span<const std::uint16_t>> {dictionary.name}Values();",
            "// By table: the positions of the fields that have a title and are not \"unlisted\".",
            f"std::span<const std::span<const std::uint16_t>> {dictionary.name}Columns();", "",
            "} // namespace ravo"]


def dictionary_source(schema, prefix):
    dictionary = schema.dictionary
    records = sorted(schema.records, key=lambda record: record.structure)
    source = Source("the schema", [f"{prefix}/{name}.h"
                                   for name in ["dictionary", *(r.name for r in records)]])
    texts = source.array("ConfigurationRecord", "configuration",
                         [f"{{{quoted(key)}, {quoted(text)}}}"
                          for key, text in sorted(configuration(schema))])
    by_table = {
        "Values": [source.array("std::uint16_t", f"{record.name}_values", joined_fields(record))
                   for record in records],
        "Columns": [source.array("std::uint16_t", f"{record.name}_columns", columns(record))
                    for record in records]}
    major, minor = dictionary.version
    source.definitions += [
        "", f"const Dictionary& {dictionary.name}()", "{",
        "    static const TableDescription* const tables[] = {",
        *(f"        &{record.name}::table()," for record in records), "    };",
        f"    static const Dictionary dictionary{{{quoted(dictionary.tag)}, {dictionary.id}, "
        f"fileVersion({major}, {minor}), tables, {texts}}};",
        "    return dictionary;", "}",
        "", f"std::span<const TableNotes* const> {dictionary.name}Notes()", "{",
        "    static const TableNotes* const notes[] = {",
        *(f"        &{record.name}::notes()," for record in records), "    };",
        "    return notes;", "}"]
    for name, arrays in by_table.items():
        source.definitions += [
            "",
            f"std::span<const std::span<const std::uint16_t>> {dictionary.name}{name}()", "{",
            "    static const std::span<const std::uint16_t> tables[] = {",
            *(f"        {array}," for array in arrays), "    };",
            "    return tables;", "}"]
    references = source.array("Reference", "references", described_references(source, schema))
    source.definitions += [
        "", f"std::span<const Reference> {dictionary.name}References()", "{",
        f"    return {references};", "}"]
    return source.lines()


def described_references(source, schema):
    """By the record that refers, so that one reading of its file serves all of them."""
    records = {record.name: record for record in schema.records}
    positions = {name: {value.offset: position
                        for position, (value, _) in enumerate(record.flattened())}
                 for name, record in records.items()}
    described = []
    for record in sorted(schema.records, key=lambda record: record.structure):
        for number, reference in enumerate(record.references, 1):
            target = records[reference.target]
            pairs = source.array("ReferencePart", f"{record.name}_reference{number}", [
                f"{{{position_of(positions[record.name], here, record)}, "
                f"{position_of(positions[target.name], there, target)}, {value}}}"
                for here, there, value in reference.pairs])
            described.append(f"{{{record.structure}, {target.structure}, "
                             f"OnDeletion::{reference.action.capitalize()}, {pairs}}}")
    return described


def position_of(positions, place, record):
    if place is None:
        return -1
    if place.offset not in positions:
        raise SchemaError(f"a reference of {record.name} is not on a whole field")
    return positions[place.offset]


def joined_fields(record):
    """None when each field of the record is a value by itself."""
    fields = [value for value, _ in record.flattened()]
    heads = value_heads(record, fields)
    return [] if heads == list(range(len(fields))) else [", ".join(map(str, heads))]


def columns(record):
    positions = column_positions(record, [value for value, _ in record.flattened()])
    return [", ".join(map(str, positions))] if positions else []


def configuration(schema):
    """The dictionary's own texts, its version record, and the catalogue of its numbered files."""
    dictionary = schema.dictionary
    yield from dictionary.texts
    version = "".join(str(number)[:2] for number in dictionary.version)
    yield f"KQV{version:3.3}", str(dictionary.id)

    files = sorted((record for record in schema.records if record.file), key=lambda r: r.file)
    yield "FIC00 ", f"N{len(files)};"
    digits = string.digits + string.ascii_uppercase
    for rank, record in enumerate(files, 1):
        high, low = divmod(rank, len(digits))
        yield (f"FIC{digits[high]}{digits[low]}A",
               f"P{record.file};D???{record.file - 1:02};C1;E{record.structure};N1;")
