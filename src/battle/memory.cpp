#include "battle/memory.h"

#include <array>
#include <atomic>
#include <new>

#if defined(__SANITIZE_ADDRESS__)
#define BATTLE_PLAIN_MEMORY 1
#elif defined(__has_feature)
#if __has_feature(address_sanitizer)
#define BATTLE_PLAIN_MEMORY 1
#endif
#endif

#ifdef BATTLE_PLAIN_MEMORY
// The sanitizer can only find uses of dead objects whose memory really went.
void* TakeBlock(std::size_t size) { return ::operator new(size); }
void ReturnBlock(void* block, std::size_t) { ::operator delete(block); }
#else

namespace {
constexpr std::size_t kStep = 32, kLargest = 8192, kChunk = 1 << 18;

struct FreeBlock {
  FreeBlock* next;
};
thread_local std::array<FreeBlock*, kLargest / kStep> freeBlocks{};
thread_local std::byte* chunk = nullptr;
thread_local std::size_t chunkLeft = 0;

// Chunks are never given back, so blocks may be returned on any thread. The list keeps them reachable.
struct ChunkHead {
  ChunkHead* next;
};
std::atomic<ChunkHead*> chunks{nullptr};

void* Carve(std::size_t size) {
  if (chunkLeft < size) {
    auto* head = static_cast<ChunkHead*>(::operator new(kStep + kChunk));
    head->next = chunks.load();
    while (!chunks.compare_exchange_weak(head->next, head)) {
    }
    chunk = reinterpret_cast<std::byte*>(head) + kStep;
    chunkLeft = kChunk;
  }
  void* block = chunk;
  chunk += size;
  chunkLeft -= size;
  return block;
}
}  // namespace

void* TakeBlock(std::size_t size) {
  if (size == 0 || size > kLargest) return ::operator new(size);
  const std::size_t kind = (size - 1) / kStep;
  FreeBlock* block = freeBlocks[kind];
  if (!block) return Carve((kind + 1) * kStep);
  freeBlocks[kind] = block->next;
  return block;
}

void ReturnBlock(void* block, std::size_t size) {
  if (!block) return;
  if (size == 0 || size > kLargest) return ::operator delete(block);
  FreeBlock*& first = freeBlocks[(size - 1) / kStep];
  first = new (block) FreeBlock{first};
}
#endif

thread_local bool BattleObject::ending_ = false;

BattleObject::~BattleObject() {
  if (!next_) return;
  previous_->next_ = next_;
  next_->previous_ = previous_;
}

BattleObjects::BattleObjects() { end_.previous_ = end_.next_ = &end_; }

void BattleObjects::BeginEnd() { BattleObject::ending_ = true; }

BattleObjects::~BattleObjects() {
  BeginEnd();
  while (end_.next_ != &end_) delete end_.next_;
  BattleObject::ending_ = false;
}

void BattleObjects::Link(BattleObject* object) {
  object->next_ = &end_;
  object->previous_ = end_.previous_;
  end_.previous_->next_ = object;
  end_.previous_ = object;
}
