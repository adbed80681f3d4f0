// What developers measure in the running game: memory over time, and the sounds that play.
#include "common/object_pool.h"
#include "devtools/developer_tools.h"
#include "engine/audio/sound_event_emitter.h"
#include "engine/log.h"
#include "engine/scenes/scene.h"

#include <malloc.h>

namespace {
constexpr int kMemoryRows = 50; // more are thinned out

int CountNodes(const SceneObject& top) {
    int count = 1;
    for (const Ref<SceneObject>& child : top.Children()) count += CountNodes(*child);
    return count;
}

int CountAllNodes() {
    int count = 0;
    for (const Ref<Scene>& scene : Scenes::Loaded())
        for (const Ref<SceneObject>& root : scene->Roots()) count += CountNodes(*root);
    for (const Ref<SceneObject>& root : Templates::Loaded()) count += CountNodes(*root);
    return count;
}

// An emitter whose object is switched off now may go on later.
bool HasFallenSilent(const Ref<SoundEventEmitter>& emitter) {
    if (!emitter) return true;
    return emitter->Object().IsActive() && !emitter->IsPlaying() && emitter->timePlaying >= 1;
}
}

// Adds a row to the table of how much memory and how many objects the game uses, and notes the highest numbers.
void DeveloperTools::GenerateMemoryUsageStatistics() {
    ++usageIndex;
    MemoryRow row;
    if (!usageValuesPool.empty()) {
        row = std::move(usageValuesPool.front());
        usageValuesPool.erase(usageValuesPool.begin());
    }
    const auto keepHighest = [this](auto value, auto& highest, auto& index) {
        if (value <= highest) return;
        highest = value;
        index = usageIndex;
    };
    const int poolNodes = CountNodes(ObjectPool::Get()->Object()), allNodes = CountAllNodes();
    keepHighest(poolNodes, highestpoolObjectsCount, highestpoolObjectsIndex);
    keepHighest(allNodes, highestTotalSceneNodesCount, highestTotalSceneNodesIndex);

    // All numbers are bytes. The three zeros stand for the graphics driver, which doesn't tell, and for a managed heap
    // and its used part.
    const struct mallinfo2 heap = mallinfo2();
    const auto used = int64_t(heap.uordblks + heap.hblkhd), reserved = int64_t(heap.arena + heap.hblkhd);
    row = {usageIndex, levelsCheckedThisWorld, poolNodes, allNodes, used, 0, 0, 0, used, reserved, reserved - used};
    memoryUsage.push_back(std::move(row));
    if (int(memoryUsage.size()) > kMemoryRows) CompactMemoryUsage();
    keepHighest(reserved, highestMemoryUsed, highestMemoryIndex);
}

// Thins out a stretch at the end of the list by every second row. The stretch is half as long each time.
void DeveloperTools::CompactMemoryUsage() {
    for (int index = kMemoryRows; index > kMemoryRows - compactingOffset; --index) {
        if (index % 2 == 0) continue;
        MemoryRow& removed = memoryUsage[size_t(index)];
        removed.clear();
        usageValuesPool.push_back(std::move(removed)); // its memory serves a later row
        memoryUsage.erase(memoryUsage.begin() + index);
    }
    compactingOffset = compactingOffset == 0 ? kMemoryRows : compactingOffset / 2;
}

void DeveloperTools::UpdatePlayedSounds() {
    constexpr size_t kTextWidth = 65;
    constexpr float kUsualListenerZ = 20;
    if (showPlayedSounds) {
        debugText = std::string(kTextWidth, ' ') + "\n" + SoundEventEmitter::playedSounds;
        SoundEventEmitter::playedSounds.clear(); // from here on the emitters write the next text
        std::erase_if(SoundEventEmitter::playedSoundsList, HasFallenSilent);
        for (const Ref<SoundEventEmitter>& emitter : SoundEventEmitter::playedSoundsList)
            if (emitter->Object().IsActive()) emitter->UpdatePlayedSounds();
    }
    if (disableNonEventSounds && soundListenerZPosition != kUsualListenerZ)
        debugText += Join("Sound listener Z distance = ", soundListenerZPosition);
}
