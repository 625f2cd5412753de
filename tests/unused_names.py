"""Whether the lists of messages and enumerations mark as "unused" just what nothing uses: unused_names.py <source folder>"""
import pathlib
import re
import sys

root = pathlib.Path(sys.argv[1])


def texts(folder, *endings):
    return "\n".join(path.read_text(errors="replace") for path in sorted((root / folder).rglob("*")) if path.suffix in endings)


sources = texts("src", ".cpp", ".h") + texts("servers", ".cpp", ".h")
lists = texts("src", ".txt")
named = set(re.findall(r"\w+::\w+", sources))
told = set(re.findall(r"\b[Mm]sg\.[\w.]+", sources + texts("data", ".json", ".lua")))
words = set(re.findall(r"\w+", sources + re.sub(r"(?m)^enum .*$", "", lists)))

faults = []


def judge(name, is_marked, is_used):
    if is_marked == is_used:
        faults.append(f'{name} is {"used, yet marked" if is_marked else "not used: mark it"} "unused"')


group = None
for line in (root / "src/base/bus_messages.txt").read_text().splitlines():
    name, _, rest = line.partition("#")[0].strip().partition(" ")
    if name == "group":
        group = rest
    elif name:
        id, _, fields = rest.partition(" ")
        judge(f"{group}::{name}", fields.strip() == "unused", f"{group}::{name}" in named or id in told)
for name, flags in re.findall(r"(?m)^enum (\w+)((?: \w+)*)", (root / "src/config/enums.txt").read_text()):
    judge(name, "unused" in flags.split(), name in words)

print("\n".join(faults) or "The marks are true.")
sys.exit(bool(faults))
