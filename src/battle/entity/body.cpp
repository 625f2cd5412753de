#include "battle/entity/body.h"

#include "battle/entity/entity.h"

void Body::Setup(std::string_view) {}
Fixed Body::GetSize() const { return {}; }
Vec2 Body::HalfBox() const { return {}; }
Fixed Body::ClipSeconds(std::string_view) const { return {}; }
bool Body::IsFaceRight() const { return {}; }
Vec2 Body::FindPosition(std::string_view, EffectPointType) const { return {}; }
Vec2 Body::GetEffectPointPos(EffectPointType) const { return {}; }
int Body::PlayEffect(const Effect&) { return {}; }
void Body::ResetEffectObjTime(int) {}
void Body::DisableEffectByID(int, Fixed) {}
void Body::DisableMuzzleEffects() {}
void Body::PlayAnimation(std::string_view) {}
void Body::SetupAnimatorParam(std::string_view, Fixed) {}
void Body::ShowGuiNum(const DamageTypeData&, Vec2, int) {}
void Body::ShowRestore(std::int64_t) {}
void Body::EnterDead(Fixed, Vec2, Fixed) {}
