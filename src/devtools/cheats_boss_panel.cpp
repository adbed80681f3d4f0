/*
 * Builds a grid of buttons for enemies or bosses and carries out the first click on one of them.
 * Enabled throws the old buttons away and, depending on normalEnemies, has OfferEnemies or
 * OfferBosses make new ones with AddButton and fill them with Offer. A click reaches OnButtonClick
 * with a copy of that button's BossElement, which goes on to SpawnBesideHero or BeginFight before
 * the panel closes. The buttons are made anew at each opening, because the world's index and the
 * loaded comic decide what can be chosen.
 */
#include "devtools/cheats_boss_panel.h"

#include "combat/damageable_object_enemy.h"
#include "common/current.h"
#include "common/object_pool.h"
#include "common/types/enemy_templates.h"
#include "core/game_master.h"
#include "core/start/asset_bundle_loader.h"
#include "devtools/quick_start.h"
#include "enemies/parts/flippable_object.h"
#include "engine/random.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "ui/gameplay_tools.h"
#include "ui/widgets/figure_image.h"
#include "ui/widgets/portrait.h"
#include "world/world.h"

namespace {
constexpr int kCrowd = 100, kColumn = 10;       // enemies
constexpr float kCrowdGap = 5, kCrowdAhead = 2; // units
constexpr float kStunSeconds = 100000;          // so long that it shows no stars

// Only the pictures of one comic are loaded at a time.
bool CanBeDrawn(DamageSource enemy) {
    return AssetBundleLoader::WorldOf(EnemyTemplateOf(enemy)) == AssetBundleLoader::instance->currentlyLoadedWorld;
}

// Needs a source for which GetReplacementForIndex finds something to instantiate. OfferEnemies
// tests this before it offers a kind.
void SpawnStunned(DamageSource source, Vec3 place) {
    const Ref<SceneObject> made = Instantiate(Level::GetReplacementForIndex(source), place);
    if (const auto facing = made->GetComponentInChildren<FlippableObject>(kInactiveToo)) {
        const bool looksBack = Random(0, 2) == 0;
        if (looksBack) facing->Flip();
    }
    if (const auto enemy = made->GetComponentInChildren<DamageableObjectEnemy>(kInactiveToo))
        enemy->Stun(true, kStunSeconds);
}

// Puts one enemy beside the hero, or a crowd in columns while a shift key is held.
void SpawnBesideHero(DamageSource source) {
    const bool isCrowd = Input::IsHeld(Key::LeftShift) || Input::IsHeld(Key::RightShift);
    const int count = isCrowd ? kCrowd : 1;
    const Vec3 hero = SessionData::FindInstance()->player->Position();
    for (int i = 0; i < count; ++i) {
        // Fills one column upwards before the next begins. Enemy 37 gets column 3 and row 7, so it
        // stands 3 * 5 + 2 = 17 units along x and 35 units up from the hero. A single enemy has
        // column and row 0 and stands 2 units beside the hero.
        const int column = i / kColumn, row = i % kColumn;
        SpawnStunned(source, hero + Vec3{float(column) * kCrowdGap + kCrowdAhead, float(row) * kCrowdGap, 0});
    }
}

void BeginFight(const CheatsBossPanel::BossElement& boss) {
    World& world = *World::FindInstance();
    World::OnGoToNextWorld(); // what was counted on the old page would not fit the new one
    QuickStart::BeginPageWith(boss.bossSource, boss.scenesNames.empty() ? "" : RandomOf(boss.scenesNames));
    world.CheckIsSketchbook();
    // A negative index means that there is no pool to look into. The drops are switched off, not
    // destroyed, so they remain in the pool's list.
    if (world.bloodDebrisPoolIdx >= 0)
        for (const Ref<SceneObject>& drop : ObjectPool::Get()->GetObjectsListFromPool(world.bloodDebrisPoolIdx))
            if (drop) drop->SetActive(false);
}
}

// With a world index outside 0 to kEpilogue no book is the current one, and every source counts as
// fitting.
bool CheatsBossPanel::IsCurrentWorldDamageSource(DamageSource damageSource) {
    const int current = World::FindInstance()->worldIndex;
    return DamageInfo::BookOfBoss(damageSource) == current || current < 0 || current > kEpilogue;
}

void CheatsBossPanel::Enabled() {
    wasClicked = false;
    DeveloperPanel::Enabled();
    World::FindInstance()->cheatedChosenBoss = DamageSource::NotSet;
    // The list is what leads to the old buttons, so they are destroyed before it is cleared.
    // Otherwise each opening would add a second set to the grid.
    for (const Ref<SceneObject>& old : listOfBossElements) Destroy(old);
    listOfBossElements.clear();
    bossElements.clear();
    if (normalEnemies)
        OfferEnemies();
    else
        OfferBosses();
    GameplayTools::HighlightFirstButton(listsGrid);
}

void CheatsBossPanel::OfferEnemies() {
    const int book = World::FindInstance()->worldIndex;
    for (int number = 0; number < int(DamageSource::NumElements); ++number) {
        const auto kind = DamageSource(number);
        const bool canBeShown = DamageInfo::IsNormalEnemy(kind) && CanBeDrawn(kind) && Portrait::Find(kind, book);
        if (canBeShown && Level::GetReplacementForIndex(kind)) Offer(kind, AddButton());
    }
}

// Bosses of other books are listed, too, but can't be chosen.
void CheatsBossPanel::OfferBosses() {
    for (int number = 0; number < int(DamageSource::NumElements); ++number) {
        const auto boss = DamageSource(number);
        if (!DamageInfo::IsBossSource(boss)) continue;
        const Ref<Button> button = AddButton();
        // A boss of another book never gets to Offer, so its button has no click handler and no
        // entry in bossElements.
        button->interactable = IsCurrentWorldDamageSource(boss);
        if (button->interactable) Offer(boss, button);
    }
}

Ref<Button> CheatsBossPanel::AddButton() {
    const Ref<SceneObject> element = Instantiate(bossLayoutElementTemplate, listsGrid);
    listOfBossElements.push_back(element);
    return element->GetComponent<Button>();
}

// Gives the button its picture and name, and what a click on it does.
void CheatsBossPanel::Offer(DamageSource source, const Ref<Button>& button) {
    const World& world = *World::FindInstance();
    BossElement element{source, {}, button};
    for (const LevelDescription& room : world.levelDescriptions)
        if (std::ranges::count(room.bosses, source)) element.scenesNames.push_back(room.name);
    if (const Ref<SceneObject> portrait = Portrait::Find(source, world.worldIndex))
        button->GetComponentInChildren<FigureImage>()->figures = {portrait};
    button->GetComponentInChildren<Text>()->text = NameOf(source);
    // The handler holds its own copy of the element, because a reference into bossElements would
    // break when the vector grows or is cleared.
    button->clicked.Add(*this, [this, element] { OnButtonClick(element); });
    bossElements.push_back(element);
}

void CheatsBossPanel::OnButtonClick(const BossElement& element) {
    // The panel takes one click for each opening; a second one that still arrives would spawn
    // again or begin another page.
    if (wasClicked) return;
    wasClicked = true;
    if (normalEnemies)
        SpawnBesideHero(element.bossSource);
    else
        BeginFight(element);
    ClosePanel();
}
COMPONENT(CheatsBossPanel)
