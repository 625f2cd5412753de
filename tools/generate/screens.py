"""Writes core/common/view_type.h from src/core/common/screens.txt, and a header for each screen:
screens.py <output folder> <screens.txt>"""
import pathlib
import sys

from files import header, save, struct

HEADER = """#pragma once
#include "core/common/screen_info.h"

// All screens of the client, for tables of them; who opens one includes its own header, core/common/screens/<name>.h.
// Each is shown by its id through the message bus, from a template below "Chinese/UI/View/", on one of the four canvas
// layers. Generated from src/core/common/screens.txt.
"""

folder, source = sys.argv[1:]
output = pathlib.Path(folder, "core/common")
screens = []
for line in pathlib.Path(source).read_text().splitlines():
    words = line.partition("#")[0].split(maxsplit=5)
    if words:
        number, name, template, layer, view = [word if word != "-" else "" for word in words[:5]]
        screens.append((number, name, template, layer or "Near", view))
        opened = struct(name, words[5] if len(words) > 5 else "", f"ViewType kType{{{number}}}")
        opened[0].add("enum class ViewType;")
        save(output / "screens" / f"{name.lower()}.h", header("Screens", [opened], []))

lines = [HEADER, "enum class ViewType {"]
lines += [f"  {name} = {number}," for number, name, *_ in screens]
lines += ["};\n", "// In the order of their ids.", "inline constexpr ScreenInfo kScreens[] = {"]
lines += [f'    {{ViewType::{name}, "{name}", "{template}", ViewShowType::{layer}, "{view}"}},'
          for _, name, template, layer, view in screens]
lines.append("};\n")

save(output / "view_type.h", "\n".join(lines))
