#include "player/rules/functions.h"

#include <algorithm>

#include "base/text.h"
#include "config/tables/guidelevel.h"
#include "config/texts/commontips.h"
#include "player/user_info_manager.h"

bool IsFunctionOpen(int id) {
  const auto row = GetConfigDic<GuidelevelData>().Find(id);
  const UserInfoManager& user = User();
  if (!row || !user.HasLoggedIn()) return true;
  return user.guardianData.guardianLevel >= row->level && IsReached(row->recordId);
}

bool IsReached(MainLine stage) { return stage <= User().bestRun; }
bool IsReached(std::string_view mainLineCell) {
  return mainLineCell.empty() || IsReached(MainLinePosition(mainLineCell));
}

std::string LockText(int id) {
  enum { kByLevel = 1, kByStage = 2, kOther = 3 };
  const auto row = GetConfigDic<GuidelevelData>().Find(id);
  if (!row) return {};
  const int kind = row->textType < 1 ? kOther : row->textType;
  const std::string text(Lang::CommonTips::OpensAtLevel[kind - kByLevel]);
  if (kind == kByLevel) return Format(text, row->level);
  if (kind != kByStage) return text;
  const MainLine stage = MainLinePosition(row->recordId);
  return Format(text, stage.grade, stage.stage);
}
