#include "ui/parts/figure.h"

#include <cmath>

#include "battle/view/hero_dress.h"
#include "config/tables/heroskin.h"
#include "engine/app.h"
#include "engine/clip.h"
#include "engine/ui/canvas.h"

REGISTER_COMPONENT(Figure);

Figure& Figure::Add(Object& parent, std::string_view body, float unit) {
  Object& object = parent.NewChild("Figure");
  Figure& figure = object.Add<Figure>();
  figure.body_ = &parent.GetApp().scenes.Instantiate(body, &object);
  figure.body_->scale = {unit, unit, 1};
  figure.KeepToHierarchy();
  return figure;
}

Figure& Figure::AddHero(Object& parent, const AvatarData& hero, float unit) {
  const HeroDress dress(hero);
  const auto skin = ConfigUtility::GetHeroskinData(hero.skinId);
  Figure& figure = Add(parent, dress.body.empty() ? skin->skinPath : dress.body, unit);
  DressPieces().PutOn(*figure.body_, dress);
  if (const Weak<Object> cloak = figure.body_->FindDeep("dressCloak")) {  // behind him
    cloak->SetParent(&*figure.body_, false);
    cloak->SetAsFirstSibling();
  }
  figure.KeepToHierarchy();
  return figure;
}

// Sprites have a place of their own in the drawing order; here they follow each other as widgets do.
void Figure::KeepToHierarchy() {
  const Weak<Canvas> canvas = GetObject().GetInParents<Canvas>();
  for (Visual* visual : GetObject().GetInChildren<Visual>(true)) {
    visual->layer = canvas->layer;
    visual->order = canvas->order;
  }
}

void Figure::Play(std::string_view clip) {
  const Weak<ClipPlayer> player = body_->Get<ClipPlayer>();
  if (player && player->Has(clip) && !player->IsPlaying(clip)) player->Play(clip);
}

void Figure::Face(bool left) { body_->scale.x = std::abs(body_->scale.x) * (left ? -1.f : 1.f); }

void Figure::ShowShadow(const Color& color) {
  if (const Weak<ClipPlayer> player = body_->Get<ClipPlayer>()) player->SetEnabled(false);  // clips set colours, too
  for (Visual* visual : GetObject().GetInChildren<Visual>(true)) visual->color = color;
}
