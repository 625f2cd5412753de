"""Writes names for the rows of the parameter tables: arguments.py <output folder> <arguments.txt>"""
import pathlib
import re
import sys

from files import save


def read(path):
    tables = []
    for line in pathlib.Path(path).read_text().splitlines():
        if re.match(r"\w", line):
            tables.append((line, []))
        elif line.startswith("  "):
            tables[-1][1].append(re.match(r"  (\d+) (\w+) (\S+) - (.*)", line).groups())
    return tables


def table(name, rows):
    members = "\n".join(f"  k{member[0].upper()}{member[1:]} = {number},  // {syntax}: {meaning}"
                        for number, member, syntax, meaning in rows)
    enum = name[0].upper() + name[1:]
    return f"""
enum class {enum} : std::int32_t {{
{members}
}};
inline std::string_view Arg({enum} row) {{ return ArgText(ConfigTypeEnum::{name.capitalize()}, static_cast<int>(row)); }}
"""


def checks(tables):
    rows = "\n".join(f'    {{ConfigTypeEnum::{name.capitalize()}, {number}, "{syntax}"}},'
                     for name, rows in tables for number, _, syntax, _ in rows)
    return f"""#include "config/arguments.h"

namespace {{
constexpr ArgumentInfo kArguments[] = {{
{rows}
}};
}}  // namespace

std::span<const ArgumentInfo> Arguments() {{ return kArguments; }}
"""


folder, source = sys.argv[1:]
tables = read(source)
output = pathlib.Path(folder, "config")
save(output / "arguments.cpp", checks(tables))
save(output / "arguments.h", """#pragma once
#include <cstdint>
#include <span>
#include <string_view>

#include "config/table_ids.h"

// The parameters that designers set: Arg(GameArg::kMaxFriends) is the text of its cell, to be read with config/cells.h.
// A missing row throws. Generated from src/config/arguments.txt.

std::string_view ArgText(ConfigTypeEnum table, int row);

struct ArgumentInfo {
  ConfigTypeEnum table;
  std::int32_t row;
  std::string_view syntax;
};

// All rows below, for those who check data.
std::span<const ArgumentInfo> Arguments();
""" + "".join(table(*entry) for entry in tables))
