/*
 * Keeps what the players did, step by step, and carries a whole record through JSON and back. Add
 * appends to one list and Inputs finds a step in it by binary search, so the list must stay sorted
 * by step. Writing copies the record into plain stored structs; reading copies it back and refuses
 * a list that breaks the order.
 */
#include "battle/battle_record.h"

#include <algorithm>
#include <array>
#include <stdexcept>

#include "battle/setup_json.h"

namespace {
// Vectors as raw numbers: a decimal fraction would lose their last digits.
struct StoredInput {
  std::int32_t step = 0;
  InputKind kind{};
  std::uint64_t userId = 0;
  std::vector<std::int64_t> direction, target;
  std::int32_t id = 0;
  std::uint64_t serverId = 0;
  bool flag = false;
  std::string text;
};
JSON_FIELDS(StoredInput, step, kind, userId, direction, target, id, serverId, flag, text)

struct StoredRecord {
  BattleSetup setup;
  std::int32_t steps = 0;
  std::vector<StoredInput> inputs;
  std::uint64_t hash = 0;
};
JSON_FIELDS(StoredRecord, setup, steps, inputs, hash)

std::vector<std::int64_t> Store(Vec2 v) {
  // The zero vector becomes an empty list, which Restore turns back into zero, as it does with a
  // list of any length but two.
  return v == Vec2{} ? std::vector<std::int64_t>{} : std::vector{v.x.raw, v.y.raw};
}
Vec2 Restore(const std::vector<std::int64_t>& raw) {
  return raw.size() == 2 ? Vec2{Fixed::FromRaw(raw[0]), Fixed::FromRaw(raw[1])} : Vec2{};
}
}  // namespace

void BattleRecord::Add(std::span<const BattleInput> ofStep) {
  for (const BattleInput& input : ofStep) inputs.push_back({steps, input});
  // Counted even when nobody gave an input, so that later inputs keep their step numbers when the
  // battle is fought again.
  ++steps;
}

std::vector<BattleInput> BattleRecord::Inputs(int step) const {
  std::vector<BattleInput> found;
  auto input = std::lower_bound(inputs.begin(), inputs.end(), step,
                                [](const Input& other, int wanted) { return other.step < wanted; });
  for (; input != inputs.end() && input->step == step; ++input) found.push_back(input->input);
  return found;
}

std::string WriteBattleRecord(const BattleRecord& record) {
  StoredRecord stored{record.setup, record.steps, {}, record.hash};
  for (const auto& [step, input] : record.inputs) {
    stored.inputs.push_back({step, input.kind, input.userId, Store(input.direction), Store(input.target), input.id,
                             input.serverId, input.flag, input.text});
  }
  return WriteJson(stored);
}

BattleRecord ReadBattleRecord(std::string_view text) {
  StoredRecord stored;
  std::string errors;
  // Text that parses but leaves a message in errors is refused as well.
  if (!ReadJson(text, stored, &errors) || !errors.empty()) throw std::runtime_error("No battle record: " + errors);
  BattleRecord record{std::move(stored.setup), stored.steps, {}, stored.hash};
  for (StoredInput& input : stored.inputs) {
    const int last = record.inputs.empty() ? 0 : record.inputs.back().step;
    // Equal steps pass, falling ones don't. As last begins at 0, a negative first step is refused
    // too; with 3 steps, only 0 to 2 are valid.
    if (input.step < last || input.step >= stored.steps)
      throw std::runtime_error("The record's inputs are out of order.");
    record.inputs.push_back({input.step,
                             {input.kind, input.userId, Restore(input.direction), Restore(input.target), input.id,
                              input.serverId, input.flag, std::move(input.text)}});
  }
  return record;
}
