"""Writes a header for each red mark, and one that has all: marks.py <output folder> <marks.txt>"""
import pathlib
import sys

from files import save

HEADER = """#pragma once
#include <cstdint>

enum class TipPlace : std::int32_t;
namespace Marks {{
inline constexpr TipPlace {}{{{}}};
}}
"""

folder, source = sys.argv[1:]
output = pathlib.Path(folder, "config")
marks = [line.split() for line in pathlib.Path(source).read_text().splitlines() if line and line[0] != "#"]
for name, place in marks:
    save(output / "marks" / f"{name.lower()}.h", HEADER.format(name, place))
includes = "\n".join(sorted(f'#include "config/marks/{name.lower()}.h"' for name, _ in marks))
save(output / "marks.h", f"""#pragma once
{includes}

inline constexpr int kMarks = {max(int(place) for _, place in marks) + 1};
""")
