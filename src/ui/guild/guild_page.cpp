#include "ui/guild/guild_page.h"

#include <algorithm>
#include <string>

#include "base/messages/guildviewmsg.h"
#include "base/singleton.h"
#include "config/cells.h"
#include "config/tables/guildicon.h"
#include "config/tables/guildstagegroup.h"
#include "config/text_reference.h"
#include "config/texts/guild.h"
#include "core/common/text_checks.h"
#include "core/common/time_manager.h"
#include "core/common/view_type.h"
#include "core/screen_manager.h"
#include "engine/app.h"
#include "net/protocol/protocol_manager.h"
#include "net/result_codes.h"

namespace {
// The lowest first, so that none of them comes to the front and asks for news.
constexpr ViewType kPages[] = {ViewType::GuildHallView,
                               ViewType::GuildMemberView,
                               ViewType::GuildMissionView,
                               ViewType::GuildShopView,
                               ViewType::GuildSettingView,
                               ViewType::GuildActionView,
                               ViewType::GuildApplyView,
                               ViewType::GuildLogsView,
                               ViewType::GuildMailView,
                               ViewType::GuildRenamePopView,
                               ViewType::GuildFlagSelectView,
                               ViewType::GuildShopBuyPopView,
                               ViewType::GuildActionLevelView,
                               ViewType::GuildActionRewardView,
                               ViewType::GuildActionTicketView,
                               ViewType::GuildActionBuffView,
                               ViewType::GuildActionFinishRewardView};

// Hears what the server says of the guild when the screen that asked may be closed.
class GuildNews : public Singleton<GuildNews>, public Owner {
 public:
  void OnGuild() { TellHall(); }
  void OnNoGuild() { SendAway(ERR_GUILD_NOT_IN); }
  void SendAway(std::uint32_t reason) {
    Tip(Utility::GetTextByErrorCode(static_cast<int>(reason)));
    for (const ViewType page : kPages) CloseScreen(page);
  }
};
}  // namespace

void TellHall() { Tell(GuildViewMsg::GuildHallRefresh()); }

void ReadGuildAnew() {
  GuildNews& news = GuildNews::Instance();
  OwnGuild().RequestGuildInfo(Bind<&GuildNews::OnGuild>(&news), Bind<&GuildNews::OnNoGuild>(&news), false);
}

bool AcceptGuildResult(std::uint32_t result, std::initializer_list<ViewType> own) {
  const bool isGone = GuildModel::MeansNoGuild(result);
  if (!isGone && result != ERR_GUILD_PEMMISSION) return ProtocolManager::Instance().ProcessResultCode(result);
  if (isGone) {
    GuildNews::Instance().SendAway(result);
    return false;
  }
  Tip(Utility::GetTextByErrorCode(static_cast<int>(result)));
  for (const ViewType view : own) CloseScreen(view);
  ReadGuildAnew();
  return false;
}

void Tip(std::string_view text) { ScreenManager::Instance().ShowTip(text); }

const GuildstageData* RowOfStage(std::uint32_t round, std::uint32_t sort) {
  for (const GuildstageData& row : GetConfigDic<GuildstageData>()) {
    if (row.round == static_cast<int>(round) && row.sort == static_cast<int>(sort)) return &row;
  }
  return nullptr;
}

float ShareLeft(const GuildActionStageInfo& stage) {
  const auto group = GetConfigDic<GuildstagegroupData>().Find(stage.groupTplId);
  if (!group || group->typeArg <= 0) return 0;
  return std::min(static_cast<float>(stage.progress) / static_cast<float>(group->typeArg), 1.f);
}

bool MayAct(GuildArg posts) { return IntList(Arg(posts)).Contains(static_cast<int>(OwnGuild().guildPost)); }

std::string_view NameOf(GuildPost post) {
  switch (post) {
    case GuildPost::Chairman:
      return Lang::Guild::PostChairman.Get();
    case GuildPost::Officer:
      return Lang::Guild::PostOfficer.Get();
    default:
      return Lang::Guild::PostMember.Get();
  }
}

void ShowFlag(Picture& picture, int guildIcon) {
  const auto row = GetConfigDic<GuildiconData>().Find(guildIcon);
  picture.Set(picture.GetObject().GetApp().assets.LoadSprite(row ? row->icon : "Ui|guild"));
}

TimeSpan LeftUntil(std::uint64_t time) {
  const TimeManager& clock = TimeManager::Instance();
  return clock.GetLeftTimeSpan(clock.GetTime(static_cast<std::int64_t>(time)));
}

std::string ClockText(std::uint64_t until) {
  const TimeSpan left = LeftUntil(until);
  if (until == 0 || left < TimeSpan()) return {};
  return Format("{0:D2}:{1:D2}:{2:D2}", left.Hours(), left.Minutes(), left.Seconds());
}

void DayWatch::Begin() {
  next_ = TimeManager::Instance().GetNextDayTime() + TimeSpan{2};
}  // the clocks may differ a little

bool DayWatch::IsOver() {
  if (next_ == DateTime() || TimeManager::Instance().GetDateTime() < next_) return false;
  next_ = {};
  return true;
}

bool AreFine(std::initializer_list<GuildText> texts) {
  const auto isMissing = [](const GuildText& text) {
    return Trim(text.field->Value()).empty() && text.missing != LangText();
  };
  const auto isTooLong = [](const GuildText& text) {
    std::string cut = text.field->Value();
    return Utility::CutInput(cut, Int(Arg(text.width)));
  };
  const auto isForbidden = [](const GuildText& text) {
    std::string masked = text.field->Value();
    return text.isNumber != LangText() ? Utility::MaskForbiddenNames(masked) : Utility::MaskForbiddenWords(masked);
  };
  const auto fails = [&](auto check, LangText GuildText::*tip) {
    for (const GuildText& text : texts) {
      if (!check(text)) continue;
      Tip((text.*tip).Get());
      if (tip == &GuildText::forbidden) text.field->SetValue({});
      return true;
    }
    return false;
  };
  const auto isNumber = [](const GuildText& text) {
    return text.isNumber != LangText() && Utility::IsNumeric(text.field->Value());
  };
  return !fails(isMissing, &GuildText::missing) && !fails(isTooLong, &GuildText::tooLong) &&
         !fails(isForbidden, &GuildText::forbidden) && !fails(isNumber, &GuildText::isNumber);
}
