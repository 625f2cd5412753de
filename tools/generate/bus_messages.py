"""Writes a header for each group of the messages on the client's bus, and the list of their ids:
bus_messages.py <output folder> <bus_messages.txt>"""
import pathlib
import sys

from files import header, save, struct

folder, source = sys.argv[1:]
groups = {}
for line in pathlib.Path(source).read_text().splitlines():
    words = line.partition("#")[0].split(maxsplit=2)
    if not words:
        continue
    if words[0] == "group":
        groups[words[1]] = group = []
    else:
        group.append((words + [""])[:3])

output = pathlib.Path(folder, "base")
for group, messages in groups.items():
    structs = [struct(name, fields, f'MsgId kId = MsgId::Listed("{id}")') for name, id, fields in messages
               if fields != "unused"]
    save(output / "messages" / f"{group.lower()}.h", header(group, structs, ["base/msg_id.h"]))

ids = "\n".join(f'    "{id}",' for id in dict.fromkeys(id for messages in groups.values() for _, id, _ in messages))
save(output / "listed_messages.cpp", f"""#include <span>
#include <string_view>

namespace {{
constexpr std::string_view kIds[] = {{
{ids}
}};
}}  // namespace

std::span<const std::string_view> ListedMessages() {{ return kIds; }}
""")
