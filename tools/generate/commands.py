"""Writes a header for the commands of each .proto file, and the list of all: commands.py <output folder> <commands.txt> <the .proto files...>"""
import pathlib
import re
import sys

from files import save

HEADER = """#pragma once
#include "net/command.h"

// Commands of the game server. Their messages are only declared here: who fills a request or reads a reply includes
// net/messages/{0}.pb.h.
namespace Messages {{
{1}
}}  // namespace Messages

{2}
{3}
"""

SOURCE = """#include "net/command.h"

#include <algorithm>

%s

std::span<const CommandEntry> Commands() {
  static const CommandEntry commands[] = {
%s
  };
  return commands;
}

const CommandEntry* FindCommand(std::string_view name) {
  const auto commands = Commands();
  const auto found = std::ranges::lower_bound(commands, name, {}, [](const auto& entry) { return entry.info->name; });
  return found != commands.end() && found->info->name == name ? &*found : nullptr;
}
"""

folder, source, *protos = sys.argv[1:]
commands = {}
for line in pathlib.Path(source).read_text().splitlines():
    if not line or line.startswith("#"):
        continue
    name, lock, *fields = line.split()
    values = [field.split("=") for field in fields]
    setters = [f"request.set_{field.lower()}({value});" for field, value in values if value not in ("", "0")]
    commands[name] = (lock != "free", " ".join(setters))

target = pathlib.Path(folder, "net")
for proto in map(pathlib.Path, protos):
    group = re.findall(r"^message (\w+)Request ", proto.read_text(), re.M)
    if not group:
        continue
    structs = []
    for name in group:
        mutex, setters = commands[name]
        structs.append(f"""struct {name} {{
  using Request = Messages::{name}Request;
  using Response = Messages::{name}Response;
  static constexpr CommandInfo kInfo{{"{name}", {str(mutex).lower()}}};""")
        if setters:
            structs.append(f"  static void SetConstants(auto& request) {{ {setters} }}")
        structs.append("};")
    save(target / "commands" / f"{proto.stem}.h", HEADER.format(
        proto.stem,
        "\n".join(f"class {name}Request;\nclass {name}Response;" for name in group),
        "\n".join(structs),
        "\n".join(f"using Messages::{name}{kind};" for name in group for kind in ("Request", "Response"))))

includes = "\n".join(f'#include "net/{kind}/{proto.stem}.{end}"' for kind, end in (("commands", "h"), ("messages", "pb.h"))
                     for proto in map(pathlib.Path, protos) if "Request " in proto.read_text())
entries = "\n".join(
    f"      {{&{name}::kInfo, &{name}Request::default_instance(), &{name}Response::default_instance()}},"
    for name in sorted(commands))

save(target / "commands.cpp", SOURCE % (includes, entries))
