#include "checks/table_check.h"

#include <simdjson.h>

#include <algorithm>
#include <chrono>
#include <map>
#include <regex>
#include <set>
#include <string_view>

#include "checks/faults.h"
#include "checks/text_of.h"
#include "config/arguments.h"
#include "config/black_tortoise.h"
#include "config/cell_syntax.h"
#include "config/cells.h"
#include "config/refused_cells.h"
#include "engine/draw/rich_text.h"

namespace {
constexpr std::string_view kSeparators = ",|&-:";

// The separator between the fields of a syntax, or 0 where it is a single value or list.
char FieldSeparator(std::string_view syntax) {
  int depth = 0;
  for (const char c : syntax) {
    if (c == '(' || c == '[') ++depth;
    if (c == ')' || c == ']') --depth;
    if (depth == 0 && kSeparators.find(c) != std::string_view::npos) return c;
  }
  return 0;
}

// The same as NextPart, but separators in brackets don't count.
std::string_view NextField(std::string_view& syntax, char separator) {
  int depth = 0;
  for (std::size_t i = 0; i < syntax.size(); ++i) {
    if (syntax[i] == '(' || syntax[i] == '[') ++depth;
    if (syntax[i] == ')' || syntax[i] == ']') --depth;
    if (depth > 0 || syntax[i] != separator) continue;
    const std::string_view field = syntax.substr(0, i);
    syntax.remove_prefix(i + 1);
    return field;
  }
  return std::exchange(syntax, {});
}

// The numbers of the values that a text has places for, whatever their style: 0 and 1 in "{1} of {0:D2}".
std::set<std::string_view> Placeholders(std::string_view text) {
  std::set<std::string_view> found;
  for (std::size_t start = text.find('{'); start != std::string_view::npos; start = text.find('{', start + 1)) {
    const std::size_t end = text.find_first_of(":}", start);
    if (end != std::string_view::npos) found.insert(text.substr(start + 1, end - start - 1));
  }
  return found;
}

// A tag that the client doesn't know, or that ends what never began, stands in the text for the player to read.
std::string TagToRead(std::string_view text) {
  if (text.find('<') == std::string_view::npos) return {};
  std::vector<TextLink> links;
  std::string read;
  for (const Letter& letter : ReadRichText(text, {}, links)) {
    read += letter.character < 128 ? static_cast<char>(letter.character) : '?';
  }
  static const std::regex tag("</?[a-z]+(=[^<>]*)?>");
  std::smatch found;
  return std::regex_search(read, found, tag) ? found.str() : std::string();
}

std::string FieldText(const FieldValue& value) {
  if (const auto* text = std::get_if<std::string_view>(&value)) return std::string(*text);
  if (const auto* number = std::get_if<std::int64_t>(&value)) return std::to_string(*number);
  return std::to_string(std::get<float>(value));
}

class TableCheck {
 public:
  explicit TableCheck(const GameData& data) : data_(data), source_(data.Tables()), tables_(source_) {}

  std::vector<std::string> Run() {
    CheckNames();
    for (const ConfigInfo& info : ConfigTables()) {
      CheckFile(info);
      info.isLanguage ? CheckTexts(info) : CheckRows(info);
    }
    CheckArguments();
    CheckNamedTexts();
    return std::move(problems_);
  }

 private:
  void Report(const ConfigInfo& info, std::string_view place, std::string_view problem) {
    problems_.push_back(std::string(info.fileName).append(" ").append(place).append(": ").append(problem));
  }

  void CheckNames() {
    for (const auto& [asset, file] : data_.Files()) {
      if (!asset.starts_with(kConfigFolder)) continue;
      const std::string_view name = std::string_view(asset).substr(kConfigFolder.size());
      const auto isNamed = [name](const ConfigInfo& info) { return info.fileName == name; };
      if (std::ranges::none_of(ConfigTables(), isNamed)) problems_.push_back(file.path + ": there is no such table");
    }
  }

  // What the loader forgives and an editor wants to know.
  void CheckFile(const ConfigInfo& info) {
    std::string text = BlackTortoise::ByteDecrypt(*source_(ConfigManager::GetResPathNameByTypeEnum(info.id)));
    try {
      for (const std::string& refused : RefusedCells(info, text)) {
        problems_.push_back(std::string(info.fileName).append(" ").append(refused));
      }
      std::set<std::int64_t> ids;
      simdjson::ondemand::parser parser;
      simdjson::ondemand::document document = parser.iterate(text);
      for (simdjson::ondemand::object row : document.get_object()["dataList"].get_array()) {
        std::int64_t id = 0;
        if (row["id"].get(id)) continue;  // said already
        const std::string place = std::to_string(id);
        if (!ids.insert(id).second) Report(info, place, "stands there twice");
        row.reset();
        for (simdjson::ondemand::field field : row) CheckColumnName(info, place, field.unescaped_key());
      }
    } catch (const std::exception& error) {
      Report(info, "file", error.what());
    }
  }

  void CheckColumnName(const ConfigInfo& info, std::string_view row, std::string_view name) {
    const bool known = name == "id" || info.FindColumn(name) || (info.isLanguage && name.starts_with("value"));
    if (!known) Report(info, row, "there is no column " + std::string(name));
    const Ref<const Column> column = info.FindColumn(name);
    if (column && column->syntax == "unread") Report(info, row, "nothing reads the column " + std::string(name));
  }

  void CheckTexts(const ConfigInfo& info) {
    const ConfigTable& table = tables_.GetConfigDicByType(info.id);
    std::set<std::string_view> keys;
    for (int i = 0; i < table.Size(); ++i) {
      const auto& row = *static_cast<const LanguageRow*>(table.Row(i));
      const std::string id = std::to_string(row.id);
      if (row.key.empty()) Report(info, id, "has no key");
      if (info.columns[0].name == "key" && !keys.insert(row.key).second) Report(info, id, "has the key of another row");

      tables_.SetLanguage(kLanguages[0]);
      const std::string_view first = tables_.Text(row);
      for (const LanguageTypeEnum language : kLanguages) {
        tables_.SetLanguage(language);
        const std::string_view text = tables_.Text(row);
        const std::string name = id + " in language " + std::to_string(Number(language));
        if (text.empty() != first.empty()) Report(info, name, "has no translation");
        if (!text.empty() && Placeholders(text) != Placeholders(first)) Report(info, name, "has other placeholders");
        if (const std::string tag = TagToRead(text); !tag.empty()) Report(info, name, "shows " + Quoted(tag));
      }
    }
  }

  void CheckNamedTexts() {
    for (const auto& [name, text] : NamedTexts()) {
      if (tables_.GetConfigDicByType(text.table).Find(text.id)) continue;
      Report(ConfigTables()[static_cast<std::size_t>(text.table)], std::to_string(text.id),
             "is missing: " + std::string(name));
    }
  }

  void CheckRows(const ConfigInfo& info) {
    const ConfigTable& table = tables_.GetConfigDicByType(info.id);
    for (int i = 0; i < table.Size(); ++i) {
      for (const Column& column : info.columns) {
        const std::string cell = FieldText(ReadField(table.Row(i), column));
        const std::string_view syntax =
            column.syntax == "byType" ? SyntaxByType(info, table.Row(i), column) : column.syntax;
        const std::string problem = syntax.empty() || cell.empty() ? "" : Check(syntax, cell);
        std::int32_t id;
        std::memcpy(&id, table.Row(i), sizeof id);
        if (!problem.empty()) Report(info, std::to_string(id) + " " + std::string(column.name), problem);
      }
    }
  }

  static std::string_view SyntaxByType(const ConfigInfo& info, const void* row, const Column& column) {
    const auto holds = [&](std::string_view condition) {
      const std::string_view name = NextPart(condition, ',');
      const auto value = std::get<std::int64_t>(ReadField(row, *info.FindColumn(name)));
      return IntList(condition).Contains(static_cast<std::int32_t>(value));
    };
    for (const CellCase& rule : CellCases()) {
      if (rule.table != info.id || rule.column != column.name) continue;
      const CellList<std::string_view> conditions(rule.when);
      if (std::all_of(conditions.begin(), conditions.end(), holds)) return rule.syntax;
    }
    return {};
  }

  void CheckArguments() {
    for (const ArgumentInfo& argument : Arguments()) {
      const ConfigInfo& info = ConfigUtility::GetConfigInfoByType(argument.table);
      const void* row = tables_.GetConfigDicByType(argument.table).Find(argument.row);
      const std::string place = std::to_string(argument.row) + " arg";
      if (!row) {
        Report(info, place, "is missing");
        continue;
      }
      const std::string cell = FieldText(ReadField(row, *info.FindColumn("arg")));
      const std::string problem = Check(argument.syntax, cell);
      if (!problem.empty()) Report(info, place, problem);
    }
  }

  // What is wrong with a cell of that syntax; empty where nothing is.
  std::string Check(std::string_view syntax, std::string_view cell) {
    if (const char separator = FieldSeparator(syntax)) return CheckFields(syntax, cell, separator);
    if (syntax.ends_with(']')) return CheckList(syntax, cell);
    if (syntax.starts_with('(')) return Check(syntax.substr(1, syntax.size() - 2), cell);
    if (syntax.starts_with('@')) return CheckReference(syntax.substr(1), cell);
    if (syntax == "sprite") return CheckSprite(cell);
    const auto named = std::ranges::find(NamedSyntaxes(), syntax, &NamedSyntax::name);
    if (named == NamedSyntaxes().end()) return CheckValue(syntax, cell);
    const std::string problem = Check(named->syntax, cell);
    const bool isDay = problem.empty() && (syntax == "date" || syntax == "time5");
    return isDay && !IsDay(cell) ? "there is no day " + Quoted(cell) : problem;
  }

  // "2026-2-28", or "26-2-28-5-0"
  static bool IsDay(std::string_view cell) {
    const std::chrono::year year(2000 + Int(NextPart(cell, '-')) % 100);
    const std::chrono::month month(static_cast<unsigned>(Int(NextPart(cell, '-'))));
    return (year / month / Int(NextPart(cell, '-'))).ok();
  }

  std::string CheckFields(std::string_view syntax, std::string_view cell, char separator) {
    const std::string whole(cell);
    while (syntax.data()) {
      if (!cell.data()) return Quoted(whole) + " has too few fields";
      const std::string_view field = NextField(syntax, separator);
      const std::string problem = Check(field, NextPart(cell, separator));
      if (!problem.empty()) return problem;
    }
    return cell.data() ? Quoted(whole) + " has too many fields" : "";
  }

  std::string CheckList(std::string_view syntax, std::string_view cell) {
    const char separator = syntax[syntax.size() - 2];
    syntax.remove_suffix(3);
    while (cell.data()) {
      const std::string problem = Check(syntax, NextPart(cell, separator));
      if (!problem.empty()) return problem;
    }
    return "";
  }

  std::string CheckReference(std::string_view target, std::string_view cell) {
    std::string_view column = target;
    const std::string_view table = NextPart(column, '.');
    std::int32_t id = 0;
    try {
      id = Int(cell);
    } catch (const CellError& error) {
      return error.what();
    }
    const ConfigInfo& info = *ConfigUtility::FindConfigInfo(table);
    const bool found = id <= 0 || data_.IsBroken(ConfigManager::GetResPathNameByTypeEnum(info.id)) ||
                       (column.empty() ? tables_.GetConfigDicByType(info.id).Find(id) != nullptr
                                       : ValuesOf(info, column).contains(id));
    return found ? "" : "there is no " + std::string(target) + " " + std::to_string(id);
  }

  const std::set<std::int64_t>& ValuesOf(const ConfigInfo& info, std::string_view name) {
    const auto [place, isNew] = values_.try_emplace({info.id, name});
    if (!isNew) return place->second;
    const ConfigTable& table = tables_.GetConfigDicByType(info.id);
    const Column& column = *info.FindColumn(name);
    for (int i = 0; i < table.Size(); ++i) {
      place->second.insert(std::get<std::int64_t>(ReadField(table.Row(i), column)));
    }
    return place->second;
  }

  std::string CheckValue(std::string_view syntax, std::string_view cell) {
    try {
      if (syntax == "int") Int(cell);
      if (syntax == "long") Long(cell);
      if (syntax == "count" && Long(cell) < 0) return std::string(cell) + " is below 0";
      if (syntax == "num") Number(cell);
      const auto range = std::ranges::find(EnumRanges(), syntax, &EnumRange::name);
      if (range != EnumRanges().end() && (Int(cell) < range->least || Int(cell) > range->greatest)) {
        return std::string(cell) + " is no " + std::string(syntax);
      }
    } catch (const CellError& error) {
      return error.what();
    }
    if (syntax == "textRef" || syntax == "spriteRef") return CheckText(cell, syntax == "spriteRef");
    if ((syntax == "path" || syntax == "sound") && !data_.HasPath(cell)) return "there is no asset " + Quoted(cell);
    return "";
  }

  std::string CheckSprite(std::string_view cell) {
    const auto [sheet, sprite] = ReadNames(cell);
    return data_.HasSprite(sheet, sprite) ? "" : "there is no picture " + Quoted(cell);
  }

  std::string CheckText(std::string_view cell, bool isSprite) {
    const auto [table, key] = ReadNames(cell);
    const Ref<const ConfigInfo> info = ConfigUtility::FindConfigInfo(table);
    if (!info || !info->isLanguage) return "there is no language table " + Quoted(table);
    const LanguageRow* row = tables_.GetConfigDicByType(info->id).FindKey(key);
    if (row) return isSprite ? CheckSprite(tables_.Text(*row)) : "";
    return data_.IsBroken(ConfigManager::GetResPathNameByTypeEnum(info->id)) ? "" : "there is no text " + Quoted(cell);
  }

  const GameData& data_;
  ConfigManager::Source source_;
  ConfigManager tables_;
  std::map<std::pair<ConfigTypeEnum, std::string_view>, std::set<std::int64_t>> values_;
  std::vector<std::string> problems_;
};
}  // namespace

std::vector<std::string> CheckTables(const GameData& data) { return TableCheck(data).Run(); }
