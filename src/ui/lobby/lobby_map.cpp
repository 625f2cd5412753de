#include <string>
#include <vector>

#include "base/messages/lobbyviewmsg.h"
#include "config/tables/hallskin.h"
#include "config/text_reference.h"
#include "config/texts/lobby.h"
#include "engine/app.h"
#include "ui/framework/lists.h"
#include "ui/framework/navigation.h"
#include "ui/framework/view.h"
#include "ui/lobby/entrances.h"

// A house on the map of the hall.
class LobbyMapHouse final : public UiPart {
 public:
  Picture house{*this, "house"};
  Picture lock{*this, "lock", "Ui|lock"};
  Text name{*this, "name"};

  void Set(const HallskinData& row, std::function<void()> go) {
    const std::string sprite(row.scenesPath.substr(row.scenesPath.rfind('/') + 1));
    house.Set(GetApp().assets.LoadSprite("Hall|" + sprite));
    name.Set(Utility::GetLangValueByLine(row.name));
    const Entrance* entrance = EntranceOf(LobbyBuildingType(row.type));
    lock.Show(entrance && !entrance->IsOpen());
    GetObject().GetOrAdd<ButtonWidget>().onClick = [go = std::move(go)](const PointerEvent&) { go(); };
  }
};
REGISTER_COMPONENT(LobbyMapHouse);

// Which houses the hall has. A touch on one takes the hero there, and what it offers opens.
class LobbyMapPopView final : public View {
 public:
  Text title{*this, "title", Lang::Lobby::Map};
  Button back{*this, "back", &LobbyMapPopView::HideView};
  GridList<LobbyMapHouse> houses{*this, "houses", {272, 250}, 20};

  void Renew() override {
    std::vector<const HallskinData*> rows;
    for (const HallskinData& row : GetConfigDic<HallskinData>()) {
      if (row.type > 0) rows.push_back(&row);  // the first is the hall itself
    }
    houses.Renew(int(rows.size()), [this, rows](LobbyMapHouse& cell, int i) {
      const HallskinData& row = *rows[i];
      cell.Set(row, [this, &row] { Go(LobbyBuildingType(row.type)); });
    });
  }

 private:
  void Go(LobbyBuildingType type) {
    const Entrance* entrance = EntranceOf(type);
    if (entrance && RefuseClosedFunction(entrance->function)) return;
    HideView();
    Tell(LobbyViewMsg::Teleport{.building = type});
  }
};
REGISTER_VIEW(LobbyMapPopView);
