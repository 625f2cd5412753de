"""Writes the table ids, the row structs and the registry of the config tables:
tables.py <output folder> <tables.txt>"""
import pathlib
import re
import sys

from files import save

TYPES = {"int": "std::int32_t", "long": "std::int64_t", "float": "float", "string": "std::string_view"}


class Table:
    def __init__(self, number, file_name, kind, flags):
        self.number, self.file_name, self.kind = int(number), file_name, kind
        self.log_name = next((flag[8:] for flag in flags if flag.startswith("message=")), file_name)
        self.name = file_name.capitalize()
        self.columns = []  # (member, key in the file, type, cell syntax)


def read(path):
    """The tables, the syntaxes that are short for others, and the cells whose syntax depends on other cells."""
    tables, syntaxes, cases = [], [], []
    for line in pathlib.Path(path).read_text().splitlines():
        if re.match(r"\d", line):
            number, file_name, kind, *flags = line.split()
            tables.append(Table(number, file_name, kind, flags))
        elif column := re.match(r"  (\w+)(?:=(\w+))?:(\w+)(?:/(.*))?$", line):
            member, key, kind, syntax = column.groups()
            tables[-1].columns.append((member, key or member, kind, syntax or ""))
        elif short := re.match(r"syntax (\w+) (\S+)", line):
            syntaxes.append(short.groups())
        elif case := re.match(r"  case (\w+) (\S+) when (.*)$", line):
            column, syntax, when = case.groups()
            if (condition := cell_condition(when)) is not None:
                cases.append((tables[-1].name, column, syntax, condition))
    assert [table.number for table in tables] == list(range(len(tables)))
    return tables, syntaxes, cases


def cell_condition(when):
    """"type=1 to 3 or 5, subType=2" as "type,1,2,3,5|subType,2"; nothing where the reader of the cell decides."""
    if when == "else":
        return ""
    parts = []
    for part in re.split(r", (?=\w+=)", when):
        match = re.fullmatch(r"(\w+)=(\d[\d ,toro]*)", part)
        if not match:
            return None
        column, values = match.groups()
        values = re.sub(r"(\d+) to (\d+)", lambda m: ",".join(map(str, range(int(m[1]), int(m[2]) + 1))), values)
        parts.append(",".join([column] + re.findall(r"\d+", values)))
    return "|".join(parts)


def rules(syntaxes, cases):
    names = "\n".join(f'    {{"{name}", "{syntax}"}},' for name, syntax in syntaxes)
    rows = "\n".join(f'    {{ConfigTypeEnum::{table}, "{column}", "{syntax}", "{when}"}},'
                     for table, column, syntax, when in cases)
    return f"""#include "config/cell_syntax.h"

namespace {{
constexpr NamedSyntax kNames[] = {{
{names}
}};

constexpr CellCase kCases[] = {{
{rows}
}};
}}  // namespace

std::span<const NamedSyntax> NamedSyntaxes() {{ return kNames; }}
std::span<const CellCase> CellCases() {{ return kCases; }}
"""


def ids(tables):
    members = "\n".join(f"  {table.name} = {table.number}," for table in tables)
    return f"""#pragma once
#include <cstdint>

// The ids of the config tables.
enum class ConfigTypeEnum : std::int32_t {{
{members}
}};

inline constexpr int kConfigTableCount = {len(tables)};
"""


def row(table):
    columns = "\n".join(f"  {TYPES[kind]} {member}{'' if kind == 'string' else ' = 0'};" + (f"  // {syntax}" if syntax else "")
                        for member, _, kind, syntax in table.columns)
    return f"""#pragma once
#include <cstdint>
#include <string_view>

#include "config/config_manager.h"

// A row of the table "{table.file_name}".
struct {table.name}Data {{
  static constexpr ConfigTypeEnum kTable = ConfigTypeEnum::{table.name};

  std::int32_t id = 0;
{columns}
}};

namespace ConfigUtility {{
inline Ref<const {table.name}Data> Get{table.name}Data(int id) {{ return GetConfig<{table.name}Data>(id); }}
}}
"""


def registry(tables):
    data = [table for table in tables if table.kind == "data"]
    includes = "\n".join(f'#include "config/tables/{table.name.lower()}.h"' for table in data)
    columns = "".join(f"constexpr Column k{table.name}[] = {{\n" + "".join(
        f'    {{"{key}", ColumnType::{kind.capitalize()}, offsetof({table.name}Data, {member}), "{syntax}"}},\n'
        for member, key, kind, syntax in table.columns) + "};\n" for table in data)
    entries = "\n".join(
        f'    {{ConfigTypeEnum::{table.name}, "{table.name}", "{table.file_name}", "{table.log_name}", ' +
        (f"k{table.name}, sizeof({table.name}Data)}}," if table.kind == "data" else
         f"{'kNameColumns' if table.kind == 'names' else 'kLanguageColumns'}, sizeof(LanguageRow), true}},")
        for table in tables)
    return f"""#include <cstddef>

#include "config/language_row.h"
#include "config/registry.h"
{includes}

namespace {{
{columns}
// The texts of a language table are no columns of its rows: each language is read when it is needed.
constexpr Column kLanguageColumns[] = {{{{"key", ColumnType::String, offsetof(LanguageRow, key), ""}}}};
constexpr Column kNameColumns[] = {{{{"type", ColumnType::String, offsetof(LanguageRow, key), ""}}}};

constexpr ConfigInfo kTables[] = {{
{entries}
}};
}}  // namespace

std::span<const ConfigInfo> ConfigTables() {{ return kTables; }}
"""


folder, source = sys.argv[1:]
tables, syntaxes, cases = read(source)
output = pathlib.Path(folder, "config")
save(output / "table_ids.h", ids(tables))
save(output / "tables.cpp", registry(tables))
save(output / "cell_rules.cpp", rules(syntaxes, cases))
for table in tables:
    if table.kind == "data":
        save(output / "tables" / f"{table.name.lower()}.h", row(table))
