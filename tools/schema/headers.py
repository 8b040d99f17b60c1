"""Writes the header of a shared type or of a record: its struct, key setters and numberings."""

from layout import Group, Record


def header(group, prefix):
    includes = {f"{prefix}/{name}.h" for name in shared_types(group)} | {"core/database/generated.h"}
    lines = [f"// Generated from {group.source}: change that file, not this one.", "#pragma once", ""]
    lines += [f'#include "{include}"' for include in sorted(includes)]
    lines += ["", "namespace ravo {", ""]
    if isinstance(group, Record):
        lines += record(group)
    else:
        lines += struct(group) + [f"static_assert(sizeof({group.name}) == {group.size});"]
    return lines + ["", "} // namespace ravo"]


def shared_types(group):
    for member in group.fields:
        if isinstance(member.type, Group):
            yield from [member.type.name] if member.type.source else shared_types(member.type)


def record(group):
    head = ["RecordPosition NoEnreg{};"]
    tail = ["static const TableDescription& table();", "static const TableNotes& notes();"]
    lines = [f"// {group.title}"] if group.title else []
    lines += struct(group, head, tail)
    lines.append(f"static_assert(sizeof({group.name}) == sizeof(RecordPosition) + {group.size});")
    for key in group.keys:
        lines += [""] + key_setter(group, key)
    for numbering in group.numberings:
        lines += ["", f"extern const Numbering<{group.name}> {numbering.name};"]
    return lines


def struct(group, head=(), tail=()):
    body = list(head)
    for member in group.fields:
        if isinstance(member.type, Group) and not member.type.source:
            body += struct(member.type)
        body.append(declaration(member))
    body += ["", *tail]
    body.append(f"bool operator==(const {group.name}& other) const "
                "{ return sameBytes(*this, other); }")
    return [f"struct {group.name} {{", *(line and "    " + line for line in body), "};"]


def declaration(member):
    cpp = member.type.name if isinstance(member.type, Group) else member.type.cpp
    if member.count is not None:
        cpp = f"std::array<{cpp}, {member.count}>"
    return f"{cpp} {member.name}{{}};" + (f" // {member.title}" if member.title else "")


def key_setter(group, key):
    """Values are taken by copy: a caller may pass a field of the record that is about to be cleared."""
    parameters = [f"{group.name}& record"]
    body = ["clearData(record);"] if key.clears else []
    for path, place, fixed in key.assignments:
        name = path.split(".")[-1]
        if fixed is None:
            parameters.append(f"{place.type.parameter} {name}")
        body.append(f"record.{path} = {name if fixed is None else fixed};")
    return [f"inline void {key.name}({', '.join(parameters)})", "{",
            *("    " + line for line in body), "}"]
