"""Writes config/enums.h and what checks of the data need to know of it from src/config/enums.txt: enums.py <output folder> <enums.txt>"""
import pathlib
import re
import sys

from files import save

HEADER = """#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <string_view>
#include <type_traits>
#include <utility>

// The enumerations that several parts of the client share. Generated from src/config/enums.txt.

// The number of an enumerator, for tables, messages and places in arrays.
template <class E>
  requires std::is_enum_v<E>
constexpr std::underlying_type_t<E> Number(E value) {
  return static_cast<std::underlying_type_t<E>>(value);
}

// The members of the enumerations that data refers to by name.
template <class E>
struct NamedMembers;

// The member that data calls `name`, spelled exactly so.
template <class E>
constexpr std::optional<E> EnumByName(std::string_view name) {
  for (const auto& [value, text] : NamedMembers<E>::kList) {
    if (text == name) return value;
  }
  return std::nullopt;
}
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
enums = read(source)
target = pathlib.Path(folder, "config/enums.h")
save(target, HEADER + "".join(write(*enum) for enum in enums))
save(target.with_name("enum_ranges.cpp"), ranges(enums))
