#include "hero/figure/player_sprite_replacer.h"

#include "core/profile/game_data.h"
#include "core/start/build_version.h"
#include "engine/input/input.h"
#include "engine/render/sprite_renderer.h"
#include "engine/time.h"

namespace {
constexpr std::string_view kFine = "@close";
}

Asset<Sprite> PlayerSpriteReplacer::Usual(const Asset<Sprite>& sprite) {
    if (!sprite || !sprite->name.ends_with(kFine)) return sprite;
    return Sprite::Find(std::string_view(sprite->name).substr(0, sprite->name.size() - kFine.size()));
}

void PlayerSpriteReplacer::ReplaceSprites(bool highResolution, bool reapplyHighResolutionNextFrame) {
    if (highResolution) Use(true);
    // The normal sprites stay until the high-resolution ones are loaded, so that the hero is never invisible.
    const bool areReady = highResolution && fine_.Progress() == 1;
    needUpdateHighResolutionNextFrame = reapplyHighResolutionNextFrame || (highResolution && !areReady);
    for (const Ref<SpriteRenderer>& part : GetComponentsInChildren<SpriteRenderer>()) {
        if (!part->sprite) continue;
        part->sprite = Usual(part->sprite);
        const std::string fine = part->sprite->name + std::string(kFine);
        if (areReady && Sprite::Exists(fine)) part->sprite = Sprite::Find(fine);
    }
    if (!highResolution) Use(false);
}

// The fine pictures are in memory as long as one of the heroes uses them.
void PlayerSpriteReplacer::Use(bool fine) {
    if (fine == std::exchange(isFine_, fine)) return;
    users_ += fine ? 1 : -1;
    if (fine && users_ == 1) fine_.Load();
    if (!fine && users_ == 0) fine_.Unload();
}

void PlayerSpriteReplacer::Update() {
    const Ref<GameData> profile = GameData::FindInstance();
    if (profile && profile->BuildVersion()->isDevBuild && Input::WasPressed(Key::Slash)) ReplaceSprites(x = !x, false);
    if (needUpdateHighResolutionNextFrame) ReplaceSprites(true, false);
    if (Time::Scale() != 0 && previousTimeScale == 0) ReplaceSprites(false, false); // the menu is closed
    previousTimeScale = Time::Scale();
}

void PlayerSpriteReplacer::Destroyed() {
    Use(false);
}
COMPONENT(PlayerSpriteReplacer)
