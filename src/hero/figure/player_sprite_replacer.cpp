#include "hero/figure/player_sprite_replacer.h"

#include "core/profile/game_data.h"
#include "core/start/build_version.h"
#include "engine/input/input.h"
#include "engine/render/sprite_renderer.h"
#include "engine/time.h"

namespace {
constexpr std::string_view kFine = "@close";

// Returns the fine version of a usual picture, or that one itself if it has none.
Asset<Sprite> FineIfThere(const Asset<Sprite>& usual) {
    const std::string fine = usual->name + std::string(kFine);
    return Sprite::Exists(fine) ? Sprite::Find(fine) : usual;
}
}

// A fine picture is called like the usual one, with an ending.
Asset<Sprite> PlayerSpriteReplacer::Usual(const Asset<Sprite>& sprite) {
    if (!sprite || !sprite->name.ends_with(kFine)) return sprite;
    return Sprite::Find(std::string_view(sprite->name).substr(0, sprite->name.size() - kFine.size()));
}

// Shows the hero with fine pictures, or with the usual ones again. While the fine ones are being loaded, he has the
// usual ones, and this is tried again in the next frame. A caller who still changes his pictures asks for that, too.
void PlayerSpriteReplacer::ReplaceSprites(bool highResolution, bool reapplyHighResolutionNextFrame) {
    if (highResolution) TakeFinePictures();
    const bool isLoading = highResolution && fine_.Progress() != 1;
    ShowPictures(highResolution && !isLoading);
    if (!highResolution) ReturnFinePictures(); // now nothing of this hero shows them
    needUpdateHighResolutionNextFrame = isLoading || reapplyHighResolutionNextFrame;
}

void PlayerSpriteReplacer::ShowPictures(bool areFine) {
    for (const Ref<SpriteRenderer>& part : GetComponentsInChildren<SpriteRenderer>()) {
        if (!part->sprite) continue;
        const Asset<Sprite> usual = Usual(part->sprite);
        part->sprite = areFine ? FineIfThere(usual) : usual;
    }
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

// Shows the fine pictures as soon as they are loaded, and the usual ones again when the menu with the hero closes.
void PlayerSpriteReplacer::Update() {
    ToggleByKey();
    if (needUpdateHighResolutionNextFrame) ReplaceSprites(kFinePictures);    // which asks for another try if need be
    const bool hasMenuClosed = previousTimeScale == 0 && Time::Scale() != 0; // menus pause the game
    if (hasMenuClosed) ReplaceSprites(kUsualPictures);
    previousTimeScale = Time::Scale();
}

// Lets a developer compare fine and usual pictures at any time.
void PlayerSpriteReplacer::ToggleByKey() {
    const Ref<GameData> profile = GameData::FindInstance();
    const bool isDeveloper = profile && profile->BuildVersion()->isDevBuild;
    if (isDeveloper && Input::WasPressed(Key::Slash)) {
        x = !x; // whether they are fine
        ReplaceSprites(x);
    }
}

void PlayerSpriteReplacer::Destroyed() {
    ReturnFinePictures();
}
COMPONENT(PlayerSpriteReplacer)
