#pragma once
#include "battle/data/effect_param.h"
#include "battle/data/records/effect.h"
#include "battle/memory.h"
#include "config/enums/entitytype.h"
#include "config/enums/searchtargetfactiontype.h"
#include "config/enums/searchtargettype.h"

class Avatar;
class IEntity;
class ILogicBase;

// Searches: documents name whom and where they mean by an effect record of kind effectSearchTarget or
// effectSearchPosition. Such a record never becomes a running effect; who needs the answer asks here.

// From whose point of view.
struct SearchContext {
  IEntity& host;
  IEntity* sender = nullptr;
  ILogicBase* logic = nullptr;
  const EffectOtherParam* params = nullptr;
};

// A target search, read once: to find whom it means, or to test a contact. Keep no longer than its context lives.
class TargetSearch {
 public:
  TargetSearch() = default;
  TargetSearch(const EffectUnitData* record, const SearchContext& context);

  explicit operator bool() const { return data_; }  // false: the record was absent or no target search
  SearchTargetType type() const { return type_; }
  SearchTargetFactionType faction() const { return faction_; }

  void Find(List<IEntity*>& found) const;  // nothing for barriers and walls
  bool IsMatchTarget(EntityType type, EntityType camp) const;

 private:
  bool IsInCamp(const IEntity& entity) const;
  bool IsSought(const Avatar& avatar) const;
  void FindAvatars(List<IEntity*>& found) const;
  void FindSpecified(List<IEntity*>& found) const;
  void FindBullets(List<IEntity*>& found) const;

  const EffectSearchTargetData* data_ = nullptr;
  IEntity* host_ = nullptr;
  IEntity* sender_ = nullptr;
  ILogicBase* logic_ = nullptr;
  SearchTargetType type_{};
  SearchTargetFactionType faction_{};
};

enum class SearchFollowType { NotFollow, Follow };
enum class SearchPositionType {
  None = -1,
  Weapon,
  SelfTowardCoordinate,
  SelfCoordinate,
  VictimTowardCoordinate,
  VictimCoordinate,
  SceneCoordinate,
  Hit,
  Camera,
  ScenePoint,
  VictimHitTowardCoordinate,
  CircularRandom = 11,
};
struct FoundPosition {
  SearchPositionType type = SearchPositionType::None;  // None: the record was absent or no position search
  SearchFollowType follow = SearchFollowType::Follow;
  Vec2 position;
  std::string_view param;  // of the rule
};
FoundPosition SearchPosition(const EffectUnitData* record, const SearchContext& context);

// Where something shown is fastened that follows such a position.
struct Anchor {
  IEntity* entity;         // null for places that nothing moves
  std::string_view point;  // of its body; empty: the bottom
  Vec2 offset;
};
Anchor FindAnchor(const FoundPosition& found, const SearchContext& context);
