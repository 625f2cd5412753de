#include "battle/flow/collision/collision_manager.h"

#include "battle/battle.h"

bool RoomCrossWallBoundsData::IsInCross(Vec2) const { return {}; }
CollisionManager::CollisionManager(Battle& battle) : battle_(battle) {}
void CollisionManager::Update() {}
void CollisionManager::AddRoomWallBounds(const Room&) {}
void CollisionManager::SetupRoomCrossWallBounds(const Room&) {}
void CollisionManager::AutoSetupSplitDatas(int, const Box&) {}
void CollisionManager::UpdateRoomSplitRenderData(const Box&) {}
void CollisionManager::UpdateRoomWallBounds(int) {}
void CollisionManager::CleanRoomBounds() {}
void CollisionManager::RegisterBulletEntity(IEntity&) {}
void CollisionManager::RelocateEntityState(IEntity&, Vec2) {}
void CollisionManager::RemoveDeadAvatar(IEntity&) {}
Vec2 CollisionManager::AdjustTargetVelocityExt(Vec2, Vec2, Fixed) { return {}; }
bool CollisionManager::IsInWallBounds(const Box&, Vec2, Vec2, Vec2, WallHit&) { return {}; }
void CollisionManager::GetCollisionDatasByCircle(Vec2, Fixed, Fixed, Vec2, CampSet, int, List<PCollision2DData>&) {}
void CollisionManager::GetCollisionDatasWithRect(Vec2, Fixed, Fixed, Vec2, CampSet, int, List<PCollision2DData>&) {}
void CollisionManager::UpdateAvatarsCollision() {}
void CollisionManager::UpdateBarrierCollision() {}
void CollisionManager::UpdateCollisionDatas() {}
void CollisionManager::UpdateBulletTriggerWallState() {}
void CollisionManager::OnDestructObject(const DestructObjectMsg&) {}
