#pragma once
#include <functional>
#include <string>
#include <vector>

#include "engine/component.h"

struct ChoiceCard {
  std::string icon;  // "Blessing|blaze"
  std::string name, text;
  std::string remark{};  // its level, its price
  std::string frame{};   // around the icon
  int rarity = 1;        // 1 to 6
  bool isRecommended = false;
  std::function<void(Object& place)> addPicture{};  // in place of the icon: something that a touch explains
};

// One of several: cards are dealt, turn over one after the other, and the chosen one flies to whoever gets it. The
// rarer a card, the more happens before and after it turns. Blessings, rewards of trials and prizes of the tower use
// it:
//
//   PanelOf<CardChoice> cards{*this, "cards"};
//
//   cards->onChosen = [this](int card) { ... };
//   cards->Show(offer, [this] { return PlaceOfHero(); });
class CardChoice final : public Component {
 public:
  std::function<void()> onPick;       // the choice is made: what else is on the screen may go
  std::function<void(int)> onChosen;  // the card has arrived

  // `goal`: where the chosen card flies to, in pixels of the screen.
  void Show(std::vector<ChoiceCard> cards, std::function<Vec2f()> goal);

 private:
  float PlaceOf(std::size_t index) const;
  Object& AddCard(int index);
  void AddFront(Object& card, const ChoiceCard& content);
  Routine Deal(int index);
  void Reveal(int index);
  void Choose(int index);
  Routine Fly(int index);
  void Spark(Object& at, int rarity, int count, float reach);

  std::vector<ChoiceCard> cards_;
  std::vector<Weak<Object>> objects_, rays_;  // rays lie behind all cards
  std::function<Vec2f()> goal_;
  int turned_ = 0;          // how many can be read
  bool isHurried_ = false;  // an impatient finger shortens the ceremony
  bool isChosen_ = false;
};
