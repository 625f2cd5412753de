"""What all generators share."""
import re


def save(path, text):
    """Leaves a file alone that stays the same, so that what includes it isn't built again."""
    path.parent.mkdir(parents=True, exist_ok=True)
    if not path.exists() or path.read_text() != text:
        path.write_text(text)


STANDARD = {"function": "functional", "vector": "vector", "int": "cstdint", "uint": "cstdint"}


def struct(name, arguments, constant):
    """The struct of a message or screen, and what must stand before it: includes, and declarations of other types."""
    before, fields, names = {"#include <tuple>"}, [], []
    for argument in filter(None, map(str.strip, arguments.split(","))):
        argument, _, default = map(str.strip, argument.partition("="))
        kind, field = re.fullmatch(r"(.*[ *])(\w+)", argument).groups()
        for key, spaces, type in re.findall(r"\b(enum|class|struct) ((?:\w+::)*)(\w+)", kind):
            key = "enum class" if key == "enum" else key
            before.add(f"namespace {spaces[:-2]} {{\n{key} {type};\n}}" if spaces else f"{key} {type};")
        before |= {f"#include <{STANDARD[name]}>" for name in STANDARD if f"std::{name}" in kind}
        kind = re.sub(r"\b(enum|class|struct) ", "", kind)
        kind, hasText = re.subn(r"\btext\b", "std::string_view", kind.strip())
        before |= {"#include <string_view>"} if hasText else set()
        if kind.endswith("*"):
            kind = f"Ref<{kind[:-1].strip()}>"
            before.add('#include "base/ref.h"')
        fields.append(f"  {kind} {field} = {default};" if default else f"  {kind} {field}{{}};")
        names.append(f"self.{field}")
    self = "auto& self" if names else "auto&"
    body = "\n".join([f"struct {name} {{", *fields, f"  static constexpr {constant};",
                      f"  static auto FieldsOf({self}) {{ return std::tie({', '.join(names)}); }}", "};"])
    return before, body


def header(namespace, structs, includes):
    """A header with these structs, as struct() gives them."""
    before = sorted(set().union(*(before for before, _ in structs)))
    includes = sorted({*includes, *(line.split('"')[1] for line in before if line.startswith('#include "'))})
    system = [line for line in before if line.startswith("#include <")]
    declarations = [line for line in before if not line.startswith("#")]
    parts = ["#pragma once", *system, "", *(f'#include "{include}"' for include in includes), *([""] if includes else []),
             *declarations, *([""] if declarations else []), f"namespace {namespace} {{",
             *(body for _, body in structs), f"}}  // namespace {namespace}"]
    return "\n".join(parts) + "\n"
