#include "hero/figure/player_sprite_replacer.h"

#include "core/profile/game_data.h"
#include "core/start/build_version.h"
#include "engine/input/input.h"
#include "engine/render/sprite_renderer.h"
#include "engine/time.h"

namespace {
constexpr std::string_view kFine = "@close";
}

// A fine picture is called like the usual one, with an ending.
Asset<Sprite> PlayerSpriteReplacer::Usual(const Asset<Sprite>& sprite) {
    if (!sprite || !sprite->name.ends_with(kFine)) return sprite;
    return Sprite::Find(std::string_view(sprite->name).substr(0, sprite->name.size() - kFine.size()));
}

// Shows the hero with fine pictures where there are some, or with the usual ones again.
void PlayerSpriteReplacer::ReplaceSprites(bool highResolution, bool reapplyHighResolutionNextFrame) {
    if (highResolution) TakeFinePictures();
    // The normal sprites stay until the high-resolution ones are loaded, so that the hero is never invisible.
    const bool areReady = highResolution && fine_.Progress() == 1;
    const bool isWaiting = highResolution && !areReady;
    needUpdateHighResolutionNextFrame = reapplyHighResolutionNextFrame || isWaiting;
    for (const Ref<SpriteRenderer>& part : GetComponentsInChildren<SpriteRenderer>()) {
        if (!part->sprite) continue;
        part->sprite = Usual(part->sprite);
        const std::string fine = part->sprite->name + std::string(kFine);
        if (areReady && Sprite::Exists(fine)) part->sprite = Sprite::Find(fine);
    }
    if (!highResolution) ReturnFinePictures();
}

// The fine pictures are in memory as long as one of the heroes uses them.
void PlayerSpriteReplacer::TakeFinePictures() {
    if (isFine_) return;
    isFine_ = true;
    ++users_;
    if (users_ == 1) fine_.Load();
}

void PlayerSpriteReplacer::ReturnFinePictures() {
    if (!isFine_) return;
    isFine_ = false;
    --users_;
    if (users_ == 0) fine_.Unload();
}

void PlayerSpriteReplacer::Update() {
    const Ref<GameData> profile = GameData::FindInstance();
    const bool isToggled = profile && profile->BuildVersion()->isDevBuild && Input::WasPressed(Key::Slash);
    if (isToggled) {
        x = !x;
        ReplaceSprites(x);
    }
    if (needUpdateHighResolutionNextFrame) ReplaceSprites(true);
    const bool isMenuClosed = Time::Scale() != 0 && previousTimeScale == 0;
    if (isMenuClosed) ReplaceSprites(false);
    previousTimeScale = Time::Scale();
}

void PlayerSpriteReplacer::Destroyed() {
    ReturnFinePictures();
}
COMPONENT(PlayerSpriteReplacer)
