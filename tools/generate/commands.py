"""Writes net/commands.h and net/commands.cpp: commands.py <output folder> <commands.txt> <the .proto files...>"""
import pathlib
import re
import sys

from files import save

HEADER = """#pragma once
#include <span>
#include <string_view>

// The commands of the game server, each with its messages. Generated from src/net/commands.txt. The messages are only
// declared here: who fills a request or reads a reply includes the header named above its group.

struct CommandInfo {
  std::string_view name;
  bool isMutex;  // the screen takes no input until the reply
};
"""

FOOTER = """
namespace google::protobuf {
class Message;
}

// All of them by name, in alphabetical order, with an empty request and an empty reply.
struct CommandEntry {
  const CommandInfo* info;
  const google::protobuf::Message* request;
  const google::protobuf::Message* response;
};
std::span<const CommandEntry> Commands();
const CommandEntry* FindCommand(std::string_view name);
"""

SOURCE = """#include "net/commands.h"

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

header = [HEADER]
for proto in map(pathlib.Path, protos):
    group = [name for name in re.findall(r"^message (\w+)Request ", proto.read_text(), re.M)]
    if not group:
        continue
    header.append(f"// net/messages/{proto.stem}.pb.h\nnamespace Messages {{")
    header += [f"class {name}Request;\nclass {name}Response;" for name in group]
    header.append("}  // namespace Messages")
    for name in group:
        mutex, setters = commands[name]
        header.append(f"""struct {name} {{
  using Request = Messages::{name}Request;
  using Response = Messages::{name}Response;
  static constexpr CommandInfo kInfo{{"{name}", {str(mutex).lower()}}};""")
        if setters:
            header.append(f"  static void SetConstants(auto& request) {{ {setters} }}")
        header.append("};")
    header += [f"using Messages::{name}{kind};" for name in group for kind in ("Request", "Response")]
    header.append("")
header.append(FOOTER.lstrip())

includes = "\n".join(f'#include "net/messages/{pathlib.Path(proto).stem}.pb.h"' for proto in protos)
entries = "\n".join(
    f"      {{&{name}::kInfo, &{name}Request::default_instance(), &{name}Response::default_instance()}},"
    for name in sorted(commands))

target = pathlib.Path(folder, "net")
save(target / "commands.h", "\n".join(header))
save(target / "commands.cpp", SOURCE % (includes, entries))
