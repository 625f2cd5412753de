#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "config/marks/soulhostel.h"
#include "config/rules/runes.h"
#include "config/tables/soulhostels.h"
#include "config/tables/weaponparts.h"
#include "config/tables/weapontalentgroup.h"
#include "net/commands/hero.h"
#include "net/commands/item.h"
#include "net/commands/servant.h"
#include "net/messages/hero.pb.h"
#include "net/messages/item.pb.h"
#include "net/messages/servant.pb.h"
#include "net/result_codes.h"
#include "player/rules/equipment.h"
#include "player/rules/servants.h"
#include "player/rules/skill_books.h"
#include "player/rules/upgrades.h"
#include "player/user_info_manager.h"

// Does what the red marks of the client tell a player, as long as the server lets him.
class MarkFollower {
 public:
  using Message = google::protobuf::Message;
  using Server = std::function<ErrorCodeEnum(std::string_view command, const Message& request, Message& reply)>;

  MarkFollower(UserInfoManager& user, Server server) : user_(user), server_(std::move(server)) {}

  // Until no mark is left, of all or of those whose names begin so. Before each step `see` brings the player's state up
  // to date; it hears which mark was followed last. Returns the marks that stay although nothing is left to do.
  std::vector<std::string> FollowAll(const std::function<void(std::string_view last)>& see,
                                     std::string_view wanted = {}) {
    constexpr int kMostSteps = 20000;
    std::vector<Mark> marks = Marks();
    std::erase_if(marks, [wanted](const Mark& mark) { return !mark.name.starts_with(wanted); });
    std::vector<std::string> stuck;
    std::string last;
    for (int steps = 0; steps < kMostSteps; ++steps) {
      see(last);
      const auto next = std::ranges::find_if(marks, [](const Mark& mark) { return mark.isShown(); });
      if (next == marks.end()) return stuck;
      last = next->name;
      if (!next->follow()) {
        stuck.push_back(next->name);
        marks.erase(next);
      }
    }
    stuck.push_back("there is no end");
    return stuck;
  }

 private:
  struct Mark {
    std::string name;
    std::function<bool()> isShown;
    std::function<bool()> follow;  // false: the server refuses all there is to do
  };

  template <class C>
  bool Do(const typename C::Request& request) {
    typename C::Response reply;
    return server_(C::kInfo.name, request, reply) == SUCCESSED;
  }
  template <class C>
  static typename C::Request For(int id) {
    typename C::Request request;
    request.set_tplid(id);
    return request;
  }

  AvatarData& Hero() { return *user_.playerInfo.selectAvatar(); }

  bool RaiseSlot(int position) {
    HeroEquipPosLevelUpRequest level;
    level.set_tplid(Hero().tplId), level.set_pos(std::uint32_t(position)), level.set_addlevel(1);
    HeroEquipPosGradeUpRequest grade;
    grade.set_tplid(Hero().tplId), grade.set_pos(std::uint32_t(position));
    return Do<HeroEquipPosLevelUp>(level) || Do<HeroEquipPosGradeUp>(grade);
  }
  bool WearBetter() {
    for (const auto& item : user_.items.items()) {
      if (!item->tplConfig || item->itemType() != ItemType::Equip || !IsBetter(*item, Hero())) continue;
      HeroEquipRequest request;
      request.set_tplid(Hero().tplId);
      Messages::Equip& equip = *request.add_equips();
      equip.set_pos(std::uint32_t(item->tplConfig->equipPosType)), equip.set_id(item->dataId);
      if (Do<HeroEquip>(request)) return true;
    }
    return false;
  }
  bool LearnTalent() {
    for (const WeapontalentgroupData& node : GetConfigDic<WeapontalentgroupData>()) {
      HeroWeaponTalentLevelUpRequest request;
      request.set_tplid(Hero().tplId), request.set_weapontype(node.groupId), request.set_talentid(node.id);
      const bool isWorn = std::ranges::any_of(Hero().equipDatas, [&](const EquipInfoData& equip) {
        return ConfigUtility::GetItemData(equip.equipId)->weaponSubType == node.groupId;
      });
      if (isWorn && Do<HeroWeaponTalentLevelUp>(request)) return true;
    }
    return false;
  }
  bool OpenRuneCell() {
    const auto [width, height] = RuneBoardSize();
    for (int i = 0; i < 2 * width * height; ++i) {
      RuneCellUnlockRequest request;
      request.set_tplid(Hero().tplId), request.set_weapontype(1 + i / (width * height));
      request.set_posx(i % width), request.set_posy(i / width % height);
      if (Do<RuneCellUnlock>(request)) return true;
    }
    return false;
  }
  bool FitPart() {
    for (const WeaponPartsData& part : user_.playerInfo.ownWeaponPartsList) {
      for (int i = 0; i < 8 && !part.isWear; ++i) {
        const int weapon = 1 + i / 4, slot = 1 + i % 4;
        if (!Upgrades::WeaponPart(weapon, slot)) continue;
        WeaponPartsWearRequest request;
        request.set_tplid(part.tplId), request.set_heroid(Hero().tplId);
        request.set_equippos(std::uint32_t(weapon)), request.set_index(std::uint32_t(slot));
        if (Do<WeaponPartsWear>(request)) return true;
      }
    }
    return false;
  }
  bool ActivatePart() {
    return std::ranges::any_of(GetConfigDic<WeaponpartsData>(), [&](const auto& part) {
      return Do<ActiveWeaponParts>(For<ActiveWeaponParts>(part.id));
    });
  }
  bool ImproveServants(int weapon) {
    for (const ServantData& servant : user_.playerInfo.ownServantList) {
      const bool isThere =
          std::ranges::any_of(servant.servantWearDatas, [&](const auto& worn) { return int(worn.equipPos) == weapon; });
      if (isThere && (Do<ServantLevelUp>(For<ServantLevelUp>(servant.tplId)) ||
                      Do<ServantGradeUp>(For<ServantGradeUp>(servant.tplId)))) {
        return true;
      }
    }
    for (const ServantType type : {ServantType::Morph, ServantType::Shield}) {
      for (int slot = 1; slot <= 4; ++slot) {
        const bool isTaken = type == ServantType::Morph ? slot > 1 || !Servants::WornAt(weapon, type).empty()
                                                        : Servants::InSlot(weapon, slot) != nullptr;
        for (const ServantData& servant : user_.playerInfo.ownServantList) {
          if (isTaken || Servants::IsWorn(servant, type)) continue;
          ServantWearRequest request;
          request.set_tplid(std::uint32_t(servant.tplId)), request.set_heroid(std::uint32_t(Hero().tplId));
          request.set_equippos(std::uint32_t(weapon)), request.set_usetype(std::uint32_t(type));
          request.set_index(std::uint32_t(slot));
          if (Do<ServantWear>(request)) return true;
        }
      }
    }
    return false;
  }
  bool FeedBook() {
    for (const std::uint64_t id : Hero().skillBookIds) {
      const Item* book = id ? user_.items.GetItemByDataId(id) : nullptr;
      if (!book || !CanBookLevelUp(*book)) continue;
      std::vector<BookFood> food = FoodFor(*book);
      ChooseFood(*book, food, 99);
      SkillBookLevelUpRequest request;
      request.set_leveupskillbookid(id);
      for (const auto& [item, count] : food) {
        if (count < 1) continue;
        if (item->itemType() == ItemType::SkillBook) {
          request.add_deleteskillbookidlist(item->dataId);
        } else {
          Messages::Item& material = *request.add_itemlist();
          material.set_tplid(item->tplId()), material.set_count(std::uint32_t(count));
        }
      }
      if (Do<SkillBookLevelUp>(request)) return true;
    }
    return false;
  }
  bool RaiseBook() {
    return std::ranges::any_of(Hero().skillBookIds, [&](std::uint64_t id) {
      SkillBookGradeUpRequest request;
      request.set_id(id);
      return id && Do<SkillBookGradeUp>(request);
    });
  }
  bool RaiseBody() {
    HeroBodyEnhanceQuickLevelUpRequest levels;
    levels.set_tplid(Hero().tplId);
    return Do<HeroBodyEnhanceQuickLevelUp>(levels) ||
           Do<HeroBodyEnhanceQualityLevelUp>(For<HeroBodyEnhanceQualityLevelUp>(Hero().tplId));
  }
  bool PutTogether() {
    return std::ranges::any_of(user_.items.items(), [&](const auto& item) {
      if (!CanPutTogether(*item)) return false;
      ItemMergeRequest request;
      request.set_tplid(std::uint32_t(item->tplId())), request.set_count(1);
      return Do<ItemMerge>(request);
    });
  }
  bool RaiseStars() {
    return std::ranges::any_of(user_.playerInfo.ownServantList, [&](const ServantData& servant) {
      return Do<ServantStarUp>(For<ServantStarUp>(servant.tplId));
    });
  }
  bool RaiseHostel() {
    return std::ranges::any_of(GetConfigDic<SoulhostelsData>(), [&](const auto& hostel) {
      return Do<ServantHostelsLevelUp>(For<ServantHostelsLevelUp>(hostel.id));
    });
  }

  std::vector<Mark> Marks() {
    std::vector<Mark> marks;
    for (int position = 1; position <= 9; ++position) {
      marks.push_back({"slot " + std::to_string(position), [=] { return Upgrades::Slot(position); },
                       [=, this] { return RaiseSlot(position); }});
    }
    marks.push_back({"gear", &Upgrades::BetterGear, [this] { return WearBetter(); }});
    marks.push_back({"body", [] { return Upgrades::Chips(true); }, [this] { return RaiseBody(); }});
    marks.push_back({"talents", &Upgrades::WeaponTalents, [this] { return LearnTalent(); }});
    marks.push_back({"runes", &Upgrades::Runes, [this] { return OpenRuneCell(); }});
    for (const int weapon : {1, 2}) {
      marks.push_back({"parts " + std::to_string(weapon), [=] { return Upgrades::WeaponParts(weapon); },
                       [this] { return FitPart(); }});
      marks.push_back({"servants " + std::to_string(weapon), [=] { return Servants::AtWeapon(weapon); },
                       [=, this] { return ImproveServants(weapon); }});
    }
    marks.push_back({"new part", &Upgrades::NewWeaponPart, [this] { return ActivatePart(); }});
    marks.push_back({"book level", &AnyBookLevelUp, [this] { return FeedBook(); }});
    marks.push_back({"book grade", &AnyBookGradeUp, [this] { return RaiseBook(); }});
    marks.push_back({"stars", &Servants::AnyCanStarUp, [this] { return RaiseStars(); }});
    marks.push_back({"lodge", [this] { return user_.RedTip(Marks::SoulHostel); }, [this] { return RaiseHostel(); }});
    marks.push_back({"warehouse",
                     [this] {
                       return std::ranges::any_of(user_.items.items(),
                                                  [](const auto& item) { return CanPutTogether(*item); });
                     },
                     [this] { return PutTogether(); }});
    return marks;
  }

  UserInfoManager& user_;
  Server server_;
};
