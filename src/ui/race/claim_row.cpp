#include "ui/race/claim_row.h"

#include "config/texts/picture.h"
#include "engine/app.h"
#include "engine/ui/kit.h"

REGISTER_COMPONENT(ClaimRow);

void ClaimRow::OnCreate() {
  UiPart::OnCreate();
  done.Set(GetApp().assets.LoadSprite(Lang::Picture::TaskFinished.Get()));
}

void ClaimRow::Show(State state, std::string_view sprite, std::string_view number, std::string_view text,
                    std::string_view reward) {
  icon.Set(GetApp().assets.LoadSprite(sprite));
  count.Set(number);
  label.Set(text);
  label->color = state == State::Claimed ? Kit::kQuiet : Kit::kBright;
  rewards.ShowItems(reward);
  claim.Show(state == State::Claimable);
  done.Show(state == State::Claimed);
}
