"""Writes base/msg_type.h from src/base/bus_messages.txt: bus_messages.py <output folder> <bus_messages.txt>"""
import pathlib
import sys

from files import save

HEADER = """#pragma once
#include <string_view>

#include "base/msg_id.h"

// The messages that the client sends on its bus, by group: MsgType::GlobalMsg::startLogin. Generated from
// src/base/bus_messages.txt.
namespace MsgType {
"""

folder, source = sys.argv[1:]
numbers = {"": 0}
groups = []
for line in pathlib.Path(source).read_text().splitlines():
    words = line.partition("#")[0].split()
    if not words:
        continue
    if words[0] == "group":
        groups.append((words[1], []))
    else:
        constant, text = words
        groups[-1][1].append((constant, numbers.setdefault(text, len(numbers))))

lines = [HEADER]
for name, constants in groups:
    lines.append(f"namespace {name} {{")
    lines += [f"inline constexpr MsgId {constant}{{{number}}};" for constant, number in constants]
    lines.append(f"}}  // namespace {name}\n")
lines.append("// By number; the empty text stands for no message.")
lines.append("inline constexpr std::string_view kTexts[] = {")
lines += [f'    "{text}",' for text in numbers]
lines.append("};\n\n}  // namespace MsgType\n")

target = pathlib.Path(folder, "base/msg_type.h")
save(target, "\n".join(lines))
