"""Writes a header for each enumeration, and what checks of the data need to know of them: enums.py <output folder> <enums.txt>"""
import pathlib
import re
import sys

from files import save

HEADER = """#pragma once
#include "config/enum_names.h"
"""


def read(path):
    enums = []
    for line in pathlib.Path(path).read_text().splitlines():
        if line.startswith("enum "):
            name, flags, _, note = re.match(r"enum (\w+)((?: \w+)*)( - (.*))?$", line).groups()
            enums.append((name, flags.split(), note, []))
        elif line.startswith("  "):
            member, value = line.split()
            enums[-1][3].append((member.split("=")[0], int(value), member.split("=")[-1]))
    return enums


def write(name, flags, note, members):
    lines = [""]
    if note:
        lines.append(f"// {note[0].upper()}{note[1:]}.")
    kind = "std::uint8_t" if "byte" in flags else "std::int32_t"
    lines.append(f"enum class {name} : {kind} {{")
    lines += [f"  {member} = {value}," for member, value, _ in members]
    lines.append("};")
    if "named" in flags:
        lines += ["", "template <>", f"struct NamedMembers<{name}> {{",
                  f"  static constexpr std::array<std::pair<{name}, std::string_view>, {len(members)}> kList{{{{"]
        lines += [f'      {{{name}::{member}, "{key}"}},' for member, _, key in members]
        lines += ["  }};", "};"]
    return "\n".join(lines) + "\n"


def ranges(enums):
    rows = "\n".join(f'    {{"{name}", {min(values)}, {max(values)}}},'
                     for name, _, _, members in enums for values in [[value for _, value, _ in members]])
    return f"""#include "config/cell_syntax.h"

namespace {{
constexpr EnumRange kRanges[] = {{
{rows}
}};
}}  // namespace

std::span<const EnumRange> EnumRanges() {{ return kRanges; }}
"""


folder, source = sys.argv[1:]
enums = [enum for enum in read(source) if "unused" not in enum[1]]
target = pathlib.Path(folder, "config")
save(target / "enum_ranges.cpp", ranges(enums))
for enum in enums:
    save(target / "enums" / f"{enum[0].lower()}.h", HEADER + write(*enum))
