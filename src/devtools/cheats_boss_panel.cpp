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

void SpawnStunned(DamageSource source) {
    const int count = Input::IsHeld(Key::LeftShift) || Input::IsHeld(Key::RightShift) ? kCrowd : 1;
    const Vec3 hero = SessionData::FindInstance()->player->Position();
    for (int i = 0; i < count; ++i) {
        const Vec3 place = hero + Vec3{float(i / kColumn) * kCrowdGap + kCrowdAhead, float(i % kColumn) * kCrowdGap, 0};
        const Ref<SceneObject> made = Instantiate(Level::GetReplacementForIndex(source), place);
        if (const auto facing = made->GetComponentInChildren<FlippableObject>(kInactiveToo);
            facing && Random(0, 2) == 0)
            facing->Flip();
        if (const auto enemy = made->GetComponentInChildren<DamageableObjectEnemy>(kInactiveToo))
            enemy->Stun(true, kStunSeconds);
    }
}

void BeginFight(const CheatsBossPanel::BossElement& boss) {
    World& world = *World::FindInstance();
    World::OnGoToNextWorld(); // what was counted on the old page would not fit the new one
    QuickStart::BeginPageWith(boss.bossSource, boss.scenesNames.empty() ? "" : RandomOf(boss.scenesNames));
    world.CheckIsSketchbook();
    if (world.bloodDebrisPoolIdx >= 0)
        for (const Ref<SceneObject>& drop : ObjectPool::Get()->GetObjectsListFromPool(world.bloodDebrisPoolIdx))
            if (drop) drop->SetActive(false);
}
}

bool CheatsBossPanel::IsCurrentWorldDamageSource(DamageSource damageSource) {
    const int current = World::FindInstance()->worldIndex;
    return DamageInfo::BookOfBoss(damageSource) == current || current < 0 || current > kEpilogue;
}

void CheatsBossPanel::Enabled() {
    click = false;
    DeveloperPanel::Enabled();
    World& world = *World::FindInstance();
    world.cheatedChosenBoss = DamageSource::NotSet;
    for (const Ref<SceneObject>& old : std::exchange(listOfBossElements, {})) Destroy(old);
    bossElements.clear();

    for (int number = 0; number < int(DamageSource::NumElements); ++number) {
        const DamageSource source = DamageSource(number);
        if (normalEnemies) {
            if (DamageInfo::IsNormalEnemy(source) && CanBeDrawn(source) && Portrait::Find(source, world.worldIndex) &&
                Level::GetReplacementForIndex(source))
                Offer(source, AddButton());
        } else if (DamageInfo::IsBossSource(source)) {
            const Ref<Button> button = AddButton();
            button->interactable = IsCurrentWorldDamageSource(source);
            if (button->interactable) Offer(source, button);
        }
    }
    GameplayTools::HighlightFirstButton(listsGrid);
}

Ref<Button> CheatsBossPanel::AddButton() {
    return listOfBossElements.emplace_back(Instantiate(bossLayoutElementTemplate, listsGrid))->GetComponent<Button>();
}

void CheatsBossPanel::Offer(DamageSource source, const Ref<Button>& button) {
    const World& world = *World::FindInstance();
    BossElement element{source, {}, button};
    for (const LevelDescription& room : world.levelDescriptions)
        if (std::ranges::count(room.bosses, source)) element.scenesNames.push_back(room.name);
    if (const Ref<SceneObject> portrait = Portrait::Find(source, world.worldIndex))
        button->GetComponentInChildren<FigureImage>()->figures = {portrait};
    button->GetComponentInChildren<Text>()->text = NameOf(source);
    button->clicked.Add(*this, [this, element] { OnButtonClick(element); });
    bossElements.push_back(element);
}

void CheatsBossPanel::OnButtonClick(const BossElement& element) {
    if (std::exchange(click, true)) return;
    if (normalEnemies)
        SpawnStunned(element.bossSource);
    else
        BeginFight(element);
    ClosePanel();
}
COMPONENT(CheatsBossPanel)
