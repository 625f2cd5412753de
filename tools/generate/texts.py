"""Writes a header for each group of texts that the code names, and the list by which the data is checked:
texts.py <output folder> <texts.txt>"""
import pathlib
import re
import sys

from files import save


def read(path):
    """group: (table, [(row id, name)])"""
    groups = {}
    for line in pathlib.Path(path).read_text().splitlines():
        if group := re.match(r"(\w+) (\w+)$", line):
            rows = []
            groups[group[1]] = group[2].capitalize(), rows
        elif row := re.match(r"  (\d+) (\w+)$", line):
            rows.append(row.groups())
        elif line and not line.startswith("#"):
            raise SystemExit(f"{path}: what is {line!r}?")
    return groups


def header(group, table, rows):
    texts = "\n".join(f"inline constexpr LangText {name}{{ConfigTypeEnum::{table}, {row}}};" for row, name in rows)
    return f"""#pragma once
#include "config/language_row.h"

namespace Lang::{group} {{
{texts}
}}  // namespace Lang::{group}
"""


def names(groups):
    rows = "\n".join(f'    {{"{group}::{name}", {{ConfigTypeEnum::{table}, {row}}}}},'
                     for group, (table, rows) in groups.items() for row, name in rows)
    return f"""#include "config/language_row.h"

namespace {{
constexpr NamedText kTexts[] = {{
{rows}
}};
}}  // namespace

std::span<const NamedText> NamedTexts() {{ return kTexts; }}
"""


folder, source = sys.argv[1:]
output = pathlib.Path(folder, "config")
groups = read(source)
save(output / "text_names.cpp", names(groups))
for group, (table, rows) in groups.items():
    save(output / "texts" / f"{group.lower()}.h", header(group, table, rows))
