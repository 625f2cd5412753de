#include <algorithm>
#include <vector>

#include "config/tables/websitego.h"
#include "config/text_reference.h"
#include "config/texts/activity.h"
#include "config/texts/picture.h"
#include "core/platform.h"
#include "engine/app.h"
#include "net/activity_purchases.h"
#include "net/commands/task.h"
#include "net/messages/task.pb.h"
#include "ui/activity/activity_panel.h"
#include "ui/rewards/rewards.h"

// A web page, and what the visit brings.
class WebGoActivityNode final : public UiPart {
 public:
  static constexpr float kHeight = 150;
  static constexpr bool kHasCard = false;

  Picture card{*this, "card", "Ui|card"};
  Picture icon{*this, "icon"};
  Text name{*this, "name"};
  ItemCells reward{*this, "reward", {116, 116}};
  Button visit{*this, "visit", Lang::Activity::GoNow, [](WebGoActivityNode& node) { node.onVisit(); }};
  Button claim{*this, "claim", Lang::Activity::ClaimReward, [](WebGoActivityNode& node) { node.onClaim(); }};
  Picture done{*this, "done"};

  std::function<void()> onVisit, onClaim;
};
REGISTER_COMPONENT(WebGoActivityNode);

// Pages on the web that the player is rewarded for visiting. Their addresses stand in the data.
class WebGoActivity final : public BannerPanel {
 public:
  RowList<WebGoActivityNode> sites{*this, "sites", WebGoActivityNode::kHeight};

 private:
  void Renew() override {
    ShowBanner(Row().activityName, Row().activityInfo);
    rows_.clear();
    for (const WebsitegoData& row : GetConfigDic<WebsitegoData>()) rows_.push_back(&row);
    sites.Renew(static_cast<int>(rows_.size()), [this](WebGoActivityNode& node, int i) { Fill(node, *rows_[i]); });
  }

  void Fill(WebGoActivityNode& node, const WebsitegoData& row) {
    const auto data = PageData<WebGoActivityJson>();
    const auto has = [&](const std::vector<std::int32_t>& list) {
      return std::ranges::find(list, row.id) != list.end();
    };
    const bool isTaken = has(data.reward), isVisited = has(data.scan);
    node.GetObject().name = "site" + std::to_string(row.id);
    node.icon.Set(GetApp().assets.LoadSprite(row.icon));
    node.name.Set(Utility::GetLangValueByLine(row.name));
    node.reward.ShowItems(row.reward);
    node.visit.Show(!isTaken && !isVisited);
    node.claim.Show(!isTaken && isVisited);
    node.done.Set(GetApp().assets.LoadSprite(Lang::Picture::TaskFinished.Get()));
    node.done.Show(isTaken);
    node.onVisit = [this, &row] { Visit(row); };
    node.onClaim = [this, id = row.id] { Claim(id); };
  }

  void Visit(const WebsitegoData& row) {
    Platform::Instance().OpenUrl(std::string(row.webLink));
    ActivityWebScanRequest request;
    request.set_tplid(Id());
    request.set_id(row.id);
    Send<ActivityWebScan>(std::move(request), &WebGoActivity::OnVisited);
  }
  void OnVisited(const ActivityWebScanResponse&, const ActivityWebScanRequest& request) {
    Add(&WebGoActivityJson::scan, request.id());
  }

  void Claim(int site) {
    ActivityGetWebRewardRequest request;
    request.set_tplid(Id());
    request.set_id(site);
    Send<ActivityGetWebReward>(std::move(request), &WebGoActivity::OnClaimed);
  }
  void OnClaimed(const ActivityGetWebRewardResponse&, const ActivityGetWebRewardRequest& request) {
    Add(&WebGoActivityJson::reward, request.id());
    ShowRewardList(RewardItems{GetRewardItems(ConfigUtility::GetWebsitegoData(request.id())->reward)});
  }

  void Add(std::vector<std::int32_t> WebGoActivityJson::*list, int site) {
    auto data = PageData<WebGoActivityJson>();
    (data.*list).push_back(site);
    Keep(data);
  }

  std::vector<const WebsitegoData*> rows_;
};
REGISTER_COMPONENT(WebGoActivity);
