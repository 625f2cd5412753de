"""Writes the records of the battle's documents, their field tables and their readers:
battle_records.py <output folder> <records.txt>"""
import pathlib
import sys

from files import save

CPP_TYPES = {"int": "std::int32_t", "bool": "bool", "double": "double", "float": "float", "text": "std::string_view", "keywords": "Keywords", "column": "ColumnName", "paths": "LateRecords", "json": "LateRecords"}
FIELD_TYPES = {"int": "Int", "bool": "Bool", "double": "Double", "float": "Float", "text": "Text", "keywords": "Keywords", "column": "Column", "paths": "Paths", "json": "Json"}

# The record whose key field names the kind, for each family of type keys.
FAMILIES = {
    "effect": ("EffectKind", "EffectUnitData", "effectType"),
    "behaviour": ("BehaviourKind", "BehaviourData", "behaviourType"),
    "bullet": ("BulletKind", "BulletUnitData", "bulletType"),
    "muzzle": ("MuzzleKind", "AbShotModeData", "abilityShotMode_Mode"),
    "mover": ("MoverKind", "MoverUnitData", "moverName"),
}

# The prefix and the last parts of the texts that an enumeration stands for, by its name.
CHOICES = {}

# How a reader returns a field: {s} is the stored value, {i} its slot, {m} the slot that sums its modifications.
INT_RULES = {
    "stored": "{s}",
    "modified": "{s} + Sum({m})",
    "frames": "FramesOf({s})",
    "modifiedFrames": "FramesOf({s} + Sum({m}))",
    "modifiedFramesKeepOne": "FramesKeepOne({s}, Sum({m}))",
    "modifiedFramesSumOne": "FramesSumOne({s} + Sum({m}))",
    "config": "Config({i}, {s})",
    "configPositive": "ConfigPositive({i}, {s})",
    "configModified": "Config({i}, {s}) + Sum({m})",
    "configFrames": "FramesOf(Config({i}, {s}))",
    "configModifiedFrames": "FramesOf(Config({i}, {s}) + Sum({m}))",
    "summonAttack": "Config({i}, Record().effectSummon_Attribute ? Record().effectSummon_Attribute->effectSummon_Attribute_Atk : 0) + Sum({m})",
}
PATHS_RULES = {
    "stored": "{s}",
    "editedText": "EditedPaths({i}, {s})",
}
MEANING_RULES = {
    "stored": "{s}",
    "editedText": "EditedMeaning({i}, {s})",
}
TEXT_RULES = {
    "stored": "{s}",
    "config": "ConfigText({i}, {s})",
    "editedText": "EditedText({i}, {s})",
    "configEditedText": "EditedText({i}, ConfigText({i}, {s}))",
}


class Field:
    def __init__(self, words):
        self.key, kind, default, self.rule, *options = words
        kind, _, self.meaning = kind.partition(":")
        self.is_list = kind.startswith("[")
        self.kind = kind.strip("[]")
        self.default = "" if default == "-" else default
        self.options = dict(option.partition("=")[::2] for option in options)
        self.property = self.options.get("property", self.key)

    def is_record(self):
        return self.kind not in CPP_TYPES and not self.meaning

    def flag_text(self):
        """The text that sets a flag."""
        return self.meaning.lstrip("=") if self.meaning.startswith("=") else f"{self.key}_{self.meaning}"

    def getter_name(self):
        """A flag says which text sets it, unless that is just "True"."""
        meant = self.flag_text().rpartition("_")[2] if self.kind == "flag" else "True"
        return self.property if meant == "True" else f"{self.property}_{meant}"

    def by_name(self):
        """How a text that has a meaning is read."""
        if self.kind == "flag":
            return f'text == "{self.flag_text()}"'
        if self.meaning in CHOICES:
            return f"{self.meaning}ByName(text)"
        return f"{'EnumInAnyCase' if 'anyCase' in self.options else 'EnumByName'}<{self.meaning}>(text)"

    def flag_texts(self):
        """What a document says where a flag isn't set, and where it is."""
        if self.kind != "flag":
            return '{}'
        yes, opposite = self.flag_text(), {"True": "False", "False": "True"}
        word = yes.rpartition("_")[2]
        no = yes.removesuffix(word) + opposite[word] if word in opposite else "" if self.default == yes else self.default
        return f'{{"{no}", "{yes}"}}'

    def cpp_type(self):
        if self.meaning:
            return "bool" if self.kind == "flag" else self.meaning if self.meaning in CHOICES else f"std::optional<{self.meaning}>"
        if self.is_record():
            return f"Records<{self.kind}>" if self.is_list else f"const {self.kind}*"
        return CPP_TYPES[self.kind]

    def declaration(self):
        if self.meaning:
            value = "true" if self.kind == "flag" and self.default == self.flag_text() else ""
            if self.default and self.kind == "enum":
                value = f"{self.meaning}::{self.default.removeprefix(CHOICES[self.meaning][0])}"
            return f"{self.cpp_type()} {self.key}{{{value}}};"
        if self.kind in ("text", "keywords", "column", "paths", "json") or self.is_list:
            return f'{self.cpp_type()} {self.key}{{{chr(34) + self.default + chr(34) if self.default else ""}}};'
        empty = "nullptr" if self.is_record() else "false" if self.kind == "bool" else "0"
        return f"{self.cpp_type()} {self.key} = {self.default or empty};"

    def field_type(self):
        if self.meaning:
            return "Meaning"
        if self.is_record():
            return "RecordList" if self.is_list else "Record"
        return "JsonList" if self.is_list else FIELD_TYPES[self.kind]


class Record:
    def __init__(self, words):
        self.name, *options = words
        self.options = dict(option.partition("=")[::2] for option in options)
        self.reader = self.options.get("reader")
        self.fields = []
        self.family = next((family for family, (_, record, _) in FAMILIES.items() if record == self.name), None)
        self.header = None  # of the documents that it is part of

    def slot(self, key):
        return next((i for i, field in enumerate(self.fields) if field.key == key), -1)


def read(path):
    documents, kinds, records = [], {}, []
    for line in pathlib.Path(path).read_text().splitlines():
        words = line.split()
        if line.startswith("document "):
            documents.append(words[1:])
        elif line.startswith("kind "):
            kinds.setdefault(words[1], []).append(words[2:])
        elif line.startswith("choice "):
            CHOICES[words[1]] = words[2:]
        elif line.startswith("record "):
            records.append(Record(words[1:]))
        elif line.startswith("  "):
            records[-1].fields.append(Field(words))
            if not records[-1].reader and records[-1].fields[-1].rule not in ("stored", "-"):
                raise SystemExit(f"{path}: {records[-1].name} has no reader that could follow the rule of {line!r}")
    # Each kind of document has a header, which holds the records that are nested in it, too.
    headers = {words[2]: words[1].removesuffix("_Unit").lower() for words in documents}
    for record in records:
        record.header = headers.get(record.name) or headers.get(record.options.get("in"))
        headers[record.name] = record.header
    # What every document may carry, nothing in a battle reads.
    records = [record for record in records if record.name != "SerializableBaseData" and "unused" not in record.options]
    return documents, kinds, records


def documents_of(record, field):
    """The kind of record that the documents hold whose paths a field joins: that of the field for one, beside it."""
    stem = field.key.removesuffix("_Path")
    return field.options.get("of") or next(other.kind for other in record.fields if other.key == stem)


def enumeration(name, members):
    lines = "\n".join(f"  {member}," for member in members)
    return f"enum class {name} : std::uint8_t {{\n{lines}\n}};\n{name} {name}ByName(std::string_view key);  // None for an unknown one\n"


def struct(record, document):
    lines = [f"  using Reader = {record.reader};"] if record.reader else []
    if document:
        lines.append(f"  static constexpr UnitDataJsonType kDocument = UnitDataJsonType::{document};")
    lines.append("  static const RecordInfo kInfo;")
    if record.family:
        enum, _, key = FAMILIES[record.family]
        lines.append(f"  {enum} kind{{}};  // named by {key}")
    lines += [f"  {field.declaration()}" for field in record.fields]
    return f"struct {record.name} {{\n" + "\n".join(lines) + "\n};\n"


def kinds_header(kinds):
    enums = "\n".join(enumeration(FAMILIES[family][0], ["None"] + [key for key, *_ in rows]) for family, rows in kinds.items())
    choices = "\n".join(enumeration(name, ["None"] + parts) for name, (_, *parts) in CHOICES.items())
    return f"""#pragma once
// Generated from src/battle/data/records.txt: what texts of the battle's documents mean.
#include <cstdint>
#include <span>
#include <string_view>

// The type keys; None stands for any other text.
{enums}
// What other texts of documents mean.
{choices}
// All type keys of a family, and the member of documents that holds one.
struct KindFamily {{
  std::string_view member;
  std::span<const std::string_view> kinds;
}};
std::span<const KindFamily> KindFamilies();
"""


def records_header(headers):
    includes = "\n".join(f'#include "battle/data/records/{name}.h"' for name in headers)
    return f"""#pragma once
// Generated from src/battle/data/records.txt: the records of all documents. Include just those of one kind instead.
{includes}

const RecordInfo* DocumentOfType(std::string_view modifyType);  // null for an unknown one
"""


def family_header(name, documents, records):
    own = [record for record in records if record.header == name]
    used = {"UnitDataJsonType"} | {field.meaning for record in own for field in record.fields
                                   if field.kind == "enum" and field.meaning not in CHOICES}
    headers = {record.name: record.header for record in records}
    # Readers of other documents' records are made where they are first asked for, so their classes must stand here.
    others = {headers[field.kind] for record in own for field in record.fields if field.rule == "reader"} - {name}
    includes = "\n".join(sorted(['#include "battle/data/reader.h"', '#include "battle/data/records/kinds.h"',
                                 *(f'#include "config/enums/{enum.lower()}.h"' for enum in used),
                                 *(f'#include "battle/data/records/{other}.h"' for other in others)]))
    named = {field.kind for record in own for field in record.fields if field.is_record()}
    named |= {documents_of(record, field) for record in own for field in record.fields if field.kind == "paths"}
    names = "\n".join(f"struct {record};" for record in sorted(named | {record.name for record in own}))
    types = {record: type for _, type, record, *_ in documents}
    readers = "\n".join(f"class {record.reader};" for record in own if record.reader)
    structs = "\n".join(struct(record, types.get(record.name)) for record in own)
    classes = "\n".join(reader(record) for record in in_order_of_readers(own) if record.reader)
    return f"""#pragma once
// Generated from src/battle/data/records.txt: a kind of document as plain, constant data, and as one entity sees it, see
// battle/data/reader.h.
#include <algorithm>
#include <cstdint>
#include <optional>
#include <string_view>

{includes}

{names}
{readers}

{structs}
{classes}"""


def value_of(record, key):
    """How a reader returns one of the fields that it gives together."""
    slot = record.slot(key)
    return None if slot < 0 else getter(record, slot, record.fields[slot]).partition("return ")[2].rpartition(";")[0]


def named_getter(record, field):
    paths = next((other for other in record.fields if other.key == field.key + "_Path"), None)
    parts = [f".record = {value_of(record, field.key)}"]
    if record.slot(field.key + "_Array") >= 0:
        parts.append(f".list = {value_of(record, field.key + '_Array')}")
    if paths:
        parts.append(f".documents = &{value_of(record, paths.key)}")
    if "pathsFirst" in field.options:
        parts.append(".arePathsFirst = true")
    return f"  Named<{field.kind}> {field.options['all']}() const {{ return {{{', '.join(parts)}}}; }}"


def property_getter(record, slot, field):
    more = [f"  int {field.options['added']}() const {{ return Sum({slot}); }}"] if "added" in field.options else []
    return "\n".join([*filter(None, [own_getter(record, slot, field)]), *more])


def own_getter(record, slot, field):
    if "all" in field.options:
        return named_getter(record, field)
    owner = next((other for other in record.fields if "all" in other.options and field.key in (other.key + "_Array", other.key + "_Path")), None)
    return None if owner else getter(record, slot, field)


def getter(record, slot, field):
    stored = f"Record().{field.key}"
    if field.rule == "-":
        return None
    if field.rule == "reader":
        if field.is_list:  # each entry through Nested()
            return f"  Records<{field.kind}> {field.property}() const {{ return {stored}; }}"
        record_of = f"{stored} ? {stored} : &kEmpty<{field.kind}>" if "always" in field.options else stored
        return f"  {field.kind}::Reader* {field.property}() const {{ return Nested({record_of}); }}"
    if field.rule == "dividedFrames":
        return f"  int {field.property}(int longest) const {{ return DividedFrames({stored}, Sum({slot}), Division({slot}), longest); }}"
    if field.rule == "editedRecord":
        return f"  const {field.kind}* {field.property}() const {{ return EditedRecord({slot}, {stored}); }}"
    if field.rule == "editedList":
        return f"  Records<{field.kind}> {field.property}() const {{ return EditedList({slot}, {stored}); }}"
    rules = {"int": INT_RULES, "paths": PATHS_RULES, "flag": MEANING_RULES, "enum": MEANING_RULES}.get(field.kind, TEXT_RULES)
    value = stored if field.rule == "stored" else rules[field.rule].format(
        s=stored, i=slot, m=record.slot(field.options["sum"]) if "sum" in field.options else slot)
    if "most" in field.options:
        value = f"std::min({value}, {field.options['most']})"
    kind = "int" if field.kind == "int" else "const LateRecords&" if field.kind in ("paths", "json") else field.cpp_type()
    return f"  {kind} {field.getter_name()}() const {{ return {value}; }}"


def reader(record):
    getters = [property_getter(record, slot, field) for slot, field in enumerate(record.fields)]
    return f"""class {record.reader} final : public BaseDataReader {{
 public:
  explicit {record.reader}(const {record.name}& record) : BaseDataReader(record.kInfo, &record) {{}}
  const {record.name}& Record() const {{ return *static_cast<const {record.name}*>(srcData()); }}

""" + "\n".join(line for line in getters if line) + "\n};\n"


def in_order_of_readers(records):
    """A nested reader is made where it is first asked for, so its class must stand before those that hold it."""
    done, order = set(), []

    def visit(record):
        if record.name in done:
            return
        done.add(record.name)
        for field in record.fields:
            if field.rule == "reader":
                for other in records:
                    if other.name == field.kind:
                        visit(other)
        order.append(record)

    for record in records:
        visit(record)
    return order


def read_meaning(field):
    if not field.meaning:
        return "nullptr"
    return f"[](void* field, std::string_view text) {{ *static_cast<{field.cpp_type()}*>(field) = {field.by_name()}; }}"


def knows(field):
    """A line of the table by which a text is found to be an enumerator."""
    none = f"{field.meaning}::None" if field.meaning in CHOICES else "std::nullopt"
    return f'      {{"{field.key}", [](std::string_view text) {{ return {field.by_name()} != {none}; }}}},'


def info(record, documents):
    document = next((words for words in documents if words[2] == record.name), None)
    rows = []
    for field in record.fields:
        column = record.slot(field.key + "_Excel")
        held = field.kind if field.is_record() else documents_of(record, field) if field.kind == "paths" else None
        nested = f"&{held}::kInfo" if held else "nullptr"
        empty = f"&kEmpty<{field.kind}>" if "always" in field.options else "nullptr"
        stem = record.slot(field.key.partition("_")[0]) if field.field_type() == "RecordList" else -1
        hands_reader = field.rule == "reader" and not field.is_list
        rows.append(f'    {{"{field.key}", "{field.property}", FieldType::{field.field_type()}, {str("base" in field.options).lower()}, '
                    f'{str(hands_reader).lower()}, {column}, {stem}, offsetof({record.name}, {field.key}), {nested}, {empty}, {field.options.get("most", 0)}, '
                    f"'{field.options.get('split', ',')}', {read_meaning(field)}, {field.flag_texts()}}},")
    fields = f"constexpr FieldInfo k{record.name}[] = {{\n" + "\n".join(rows) + "\n};\n" if rows else ""
    make = f"[](const void* record) -> std::unique_ptr<BaseDataReader> {{ return std::make_unique<{record.reader}>(*static_cast<const {record.name}*>(record)); }}" if record.reader else "nullptr"
    lines = [f'.name = "{record.name}"', f".fields = {f'k{record.name}' if rows else '{}'}", f".size = sizeof({record.name})",
             f".construct = [](void* memory) {{ new (memory) {record.name}; }}", f".makeReader = {make}"]
    if record.family:
        enum, _, key = FAMILIES[record.family]
        lines += [f".kindKey = {record.slot(key)}",
                  f".setKind = [](void* record, std::string_view key) {{ static_cast<{record.name}*>(record)->kind = {enum}ByName(key); }}"]
    if document:
        _, _, _, group, keyword, *options = document
        lines += [f'.modifyType = "{"" if group == "-" else group}"', f".keywordField = {record.slot(keyword)}",
                  f".keywordInLists = {str('list' in options).lower()}"]
    return fields, f"const RecordInfo {record.name}::kInfo = {{\n    " + ",\n    ".join(lines) + "};\n"


def source(documents, kinds, records):
    keys = "\n".join(f"constexpr std::string_view k{FAMILIES[family][0]}[] = {{" + ", ".join(f'"{key}"' for key, *_ in rows) + "};"
                     for family, rows in kinds.items())
    keys += "\n" + "\n".join(f"constexpr std::string_view k{name}[] = {{" + ", ".join(f'"{prefix.lstrip("*-")}{part}"' for part in parts) + "};"
                              for name, (prefix, *parts) in CHOICES.items())
    is_end = {name: prefix.startswith("*") for name, (prefix, *_) in CHOICES.items()}
    finders = "\n".join(f"{enum} {enum}ByName(std::string_view key) {{ return {'FindEnd' if is_end.get(enum) else 'Find'}<{enum}>(k{enum}, key); }}"
                        for enum in [FAMILIES[family][0] for family in kinds] + list(CHOICES))
    families = ", ".join(f'{{"{key}", k{enum}}}' for enum, _, key in (FAMILIES[family] for family in kinds))
    kinds_of_document = ", ".join(f"&{words[2]}::kInfo" for words in documents)
    infos = [info(record, documents) for record in records]
    fields = "\n".join(part for part, _ in infos)
    definitions = "\n".join(part for _, part in infos)
    known = "\n".join(knows(field) for record in records for field in record.fields if field.kind == "enum")
    return f"""#include "battle/data/records.h"

#include <algorithm>
#include <cstddef>
#include <memory>
#include <new>

#include "base/text.h"
#include "battle/data/enumerators.h"

namespace {{
{keys}

template <class Kind>
Kind Find(std::span<const std::string_view> keys, std::string_view key) {{
  const auto found = std::find(keys.begin(), keys.end(), key);
  return found == keys.end() ? Kind{{}} : Kind(found - keys.begin() + 1);
}}

template <class Kind>
Kind FindEnd(std::span<const std::string_view> ends, std::string_view key) {{
  const auto found = std::find_if(ends.begin(), ends.end(), [key](std::string_view end) {{ return key.ends_with(end); }});
  return found == ends.end() ? Kind{{}} : Kind(found - ends.begin() + 1);
}}

template <class Enum>
std::optional<Enum> EnumInAnyCase(std::string_view text) {{
  for (const auto& [value, name] : NamedMembers<Enum>::kList) {{
    if (SameInAnyCase(name, text)) return value;
  }}
  return {{}};
}}

constexpr KindFamily kFamilies[] = {{{families}}};

{fields}
}}  // namespace

std::span<const KindFamily> KindFamilies() {{ return kFamilies; }}

const RecordInfo* DocumentOfType(std::string_view modifyType) {{
  for (const RecordInfo* info : {{{kinds_of_document}}}) {{
    if (info->modifyType == modifyType && !modifyType.empty()) return info;
  }}
  return nullptr;
}}
{finders}

bool IsEnumerator(const FieldInfo& field, std::string_view text) {{
  struct Known {{
    std::string_view key;
    bool (*has)(std::string_view text);
  }};
  static constexpr Known kKnown[] = {{
{known}
  }};
  const auto found = std::ranges::find(kKnown, field.key, &Known::key);
  return found == std::end(kKnown) || found->has(text);
}}

{definitions}"""


def makers(kinds):
    """Makes effects and buffs by their kind. Each class has its own function, at EFFECT_KIND or BUFF_KIND."""
    parts = []
    for family, base, function in (("effect", "BaseEffect", "MakeEffect"), ("behaviour", "BaseBehaviour", "MakeBuff")):
        enum, made = FAMILIES[family][0], [(key, name) for key, name, *_ in kinds[family] if name != "-"]
        parts += [f"std::unique_ptr<{base}> Make{name}(Battle&);" for _, name in made]
        cases = "\n".join(f"    case {enum}::{key}:\n      return Make{name}(battle);" for key, name in made)
        parts.append(f"""
std::unique_ptr<{base}> {function}(Battle& battle, {enum} kind) {{
  switch (kind) {{
{cases}
    default:
      return std::make_unique<{base}>(battle);
  }}
}}
""")
    return """// Generated from src/battle/data/records.txt.
#include "battle/buff/base_behaviour.h"
#include "battle/effect/base_effect.h"

""" + "\n".join(parts)


def main():
    folder = pathlib.Path(sys.argv[1]) / "battle/data"
    documents, kinds, records = read(sys.argv[2])
    headers = sorted({record.header for record in records})
    save(folder / "records.h", records_header(headers))
    save(folder / "records/kinds.h", kinds_header(kinds))
    for name in headers:
        save(folder / f"records/{name}.h", family_header(name, documents, records))
    save(folder / "records.cpp", source(documents, kinds, records))
    save(folder / "kinds.cpp", makers(kinds))


main()
