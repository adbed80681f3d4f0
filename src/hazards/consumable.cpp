#include "hazards/consumable.h"

#include "combat/combo_system.h"
#include "combat/player_weapon_controller.h"
#include "common/current.h"
#include "common/parts/effects.h"
#include "common/prefab_reference.h"
#include "coop/messages/world_messages.h"
#include "coop/torvex_multiplayer.h"
#include "core/game_master.h"
#include "core/run/session_data.h"
#include "core/start/build_version.h"
#include "engine/animation/animator.h"
#include "engine/log.h"
#include "engine/physics/body.h"
#include "engine/render/particle_system.h"
#include "engine/render/sprite_renderer.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"
#include "engine/ui/image.h"
#include "hazards/spawn_collectibles_on_destroy.h"
#include "hero/bonuses.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/granades.h"
#include "npcs/inventory.h"
#include "npcs/item_info.h"
#include "presentation/gore/create_gibs_on_destroy.h"
#include "presentation/sound/sound_trigger.h"
#include "ui/hud/hit_number.h"
#include "ui/hud/in_game_ui.h"
#include "ui/popups/action_popups.h"
#include "ui/widgets/localized_text_label.h"

namespace consumable {
constexpr float kTakenWithin = 7, kSmashedWithin = 4.8f; // units
constexpr float kSecondsBySkill[] = {10, 10, 15, 20};
constexpr float kFlightRate = 3; // flights a second
constexpr float kComboSeconds = 0.3f;
constexpr float kFullTextPause = 5; // seconds
constexpr int kSmashedInk = 30;
constexpr int kSmashesWithPrompt = 4; // after more, the player knows how
constexpr int kPotionsOfAnAddict = 3;
constexpr Vec3 kPromptAbove{0, 2.3f};
constexpr Color kHealedColor{0, 1, 0, 1};

bool IsElemental(Modifier modifier) {
    return modifier == Modifier::IgnitePotion || modifier == Modifier::FreezingPotion ||
           modifier == Modifier::PoisonPotion;
}

bool HasRoomForGrenades(const Consumable::Hero& hero) {
    return hero && hero->Object().IsActive() && !hero->GetComponent<Granades>()->CheckIfMaxGrenades();
}

void PlayTrigger(std::string_view triggerTemplate, const Ref<SceneObject>& source) {
    PrefabReference::GetPrefab(triggerTemplate)->GetComponent<SoundTrigger>()->Play(source);
}
}

// A friend's device may hear that it was taken in the frame in which it comes, before its start.
void Consumable::Created() {
    using namespace consumable;
    info = GetComponent<ItemInfo>();
    const size_t skill = size_t(SkillLevel(Skill::PotionsDrinker));
    const Hero nearest = SessionData::FindInstance()->GetClosestPlayer(Object());
    duration = kSecondsBySkill[skill < std::size(kSecondsBySkill) ? skill : 0] *
               (1 + 0.01f * ItemValue(nearest, Modifier::PotionDuration));
    RefreshTime();
}

void Consumable::Start() {
    using namespace consumable;
    if (!canBeCollected) ShowPicture(false);
    if (typeOfConsumable == ConsumableType::GrenadesPack &&
        GameData::FindInstance()->heroStats[StatsNames::GrenadesPacksDestroyed] <= kSmashesWithPrompt)
        actionPopUp = Object().AddComponent<ActionPopUp>();
}

void Consumable::ShowPicture(bool isShown) const {
    for (const Ref<SpriteRenderer>& picture : GetComponentsInChildren<SpriteRenderer>(kInactiveToo))
        picture->SetEnabled(isShown);
}

void Consumable::Update() {
    if (Time::IsPaused()) return;
    const bool hasOwner = isFlyingToPlayer || boughtInPackage || isActive;
    if (!hasOwner) character = SessionData::FindInstance()->GetClosestPlayer(Object());
    if (!character) return;
    if (canBeCollected) Consume(character, false);
    // A bought potion works only once it hangs on its hero, as one from the floor does.
    if (boughtInPackage && isActive && !alreadyActive && typeOfConsumable == ConsumableType::Potion) {
        SetPosition(character->FindPlayerCenterPoint()->Position());
        Consume(character, true);
    }
    if (canBeDestroyedByUse) OfferToSmash();
    if (isActive) {
        canBeCollected = false;
        if (typeOfConsumable == ConsumableType::RepairKit) return RepairArmor();
        if (typeOfConsumable == ConsumableType::MedKit) return Heal();
        RunPotion();
    }
    if (isFlyingToPlayer) FlyToPlayer(character);
}

void Consumable::RepairArmor() {
    if (repairedArmorAmount == -1)
        character->inventory->RepairArmor();
    else
        character->inventory->RepairArmor(repairedArmorAmount);
    Destroy(Object());
}

void Consumable::Heal() {
    if (character->isLocalPlayer) // a friend's device tells of his health
        SessionData::FindInstance()->AddHP(character, healingAmount);
    character->StartRoutine(
        character->ShowPickupAmount(healingAmount, true, false, consumable::kHealedColor, true, false, pickUpText));
    Destroy(Object());
}

void Consumable::Consume(const Hero& player, bool ignoreRange) {
    flyingStartPosition = Position();
    if (!ignoreRange && Vec2(player->GetCollectionPoint() - Position()).Length() >= consumable::kTakenWithin) return;
    character = player;
    if (typeOfConsumable == ConsumableType::GrenadesPack)
        TakeGrenades(player);
    else
        Take(player);
}

// Each device sees the other's hero where he was a moment ago, so the host decides who takes it.
bool Consumable::IsDecided(const Hero& player) const {
    if (boughtInPackage || isHostsWord) return true;
    if (TorvexMultiplayer::IsHost()) ItemCollectedMessage::Send(Object().name, Position(), player->playerIndex);
    return TorvexMultiplayer::IsHost();
}

// On this device it may be in the air and far from there: what counts is that it is the nearest of its kind.
void ItemCollectedMessage::Process() {
    std::vector<Ref<Consumable>> lying = FindAll<Consumable>();
    std::erase_if(lying, [&](const auto& one) { return !one->canBeCollected || one->Object().name != name; });
    const auto distance = [&](const Ref<Consumable>& one) { return (Vec2(one->Position()) - position).Length(); };
    const Ref<Consumable> taken = lying.empty() ? nullptr : *std::ranges::min_element(lying, {}, distance);
    if (!taken) return LogWarning("The host's hero takes something that isn't there");
    taken->isHostsWord = true;
    taken->Consume(SessionData::FindInstance()->players.at(size_t(playerIndex)), true);
}

// Grenades that this hero has no room for go to the other one, or else stay.
void Consumable::TakeGrenades(const Hero& player) {
    using namespace consumable;
    if (!HasRoomForGrenades(player)) {
        const Hero other = SessionData::FindInstance()->GetOtherAlivePlayer(player);
        if (HasRoomForGrenades(other)) return Consume(other, true);
        canBeCollected = canBeDestroyedByUse = true;
        if (!textGenerated) StartLastingRoutine(PickUpTextOnceUponTime(kFullTextPause));
        return;
    }
    if (!IsDecided(player)) return;
    canBeCollected = canBeDestroyedByUse = false;
    isFlyingToPlayer = true;
    if (contour) contour->SetActive(false);
    if (actionPopUp) actionPopUp->DisablePopUp();
    player->GetComponent<Granades>()->AddGrenades(restoredGrenades);
    player->comboSystem->Addtime(kComboSeconds);
    GeneratePickUpText(player, true);
    if (const Ref<SoundTrigger> rattle = GetComponent<SoundTrigger>()) rattle->Play(Object());
}

void Consumable::Take(const Hero& player) {
    using namespace consumable;
    if (!IsDecided(player)) return;
    canBeCollected = false;
    isActive = isFlyingToPlayer = true;
    JoinRunningPotions(player);

    if (isActive && typeOfConsumable == ConsumableType::Potion) {
        countsOnHero = true;
        HeroStats::IncrementStat(StatsNames::ActualPotionsActiveOnPlayers, 1);
        if (SessionData::FindInstance()->heroStats[StatsNames::ActualPotionsActiveOnPlayers] >= kPotionsOfAnAddict)
            GameData::FindInstance()->achievements[Index(GameData::AchievementName::Addicted)].conditionMet = true;
    }
    Effects::Show(collectParticle, Position());
    if (GameData::FindInstance()->BuildVersion()->useAudioMiddleware)
        PrefabReference::GetInstance()->soundTriggerCollectConsumable->Play(Object());
    else
        PlayTrigger("TriggerPotionCollect", Object());
    pickUpText = GeneratePickUpText(player, false);
    player->comboSystem->Addtime(kComboSeconds);

    if (const Ref<ParticleSystem> sparkle = GetComponentInChildren<ParticleSystem>()) sparkle->Stop();
    if (!isActive) return;
    if (bubblesParticle) playerBubbles = Instantiate(bubblesParticle, player->FindPlayerCenterPoint());
    GetComponent<Collider>()->SetEnabled(false);
    Object().SetParent(player->Object());
}

// The same potion again makes the running one last longer. Another element takes the place of one, and its time.
void Consumable::JoinRunningPotions(const Hero& player) {
    for (const Ref<Consumable>& running : player->GetComponentsInChildren<Consumable>())
        for (const ConsumableProperty& had : running->bonusProperties)
            for (const ConsumableProperty& brought : bonusProperties) {
                if (had.bonusModifier == brought.bonusModifier) {
                    running->duration = running->activeTime += duration;
                    isActive = false;
                    return;
                }
                if (consumable::IsElemental(had.bonusModifier) && consumable::IsElemental(brought.bonusModifier)) {
                    activeTime = duration += running->activeTime;
                    running->DestroyConsumable(player);
                }
            }
}

void Consumable::OfferToSmash() {
    const Vec2 toHero = character->GetCollectionPoint() - Position();
    const bool isInReach = toHero.Length() < consumable::kSmashedWithin;
    if (contour) contour->SetActive(isInReach);
    if (actionPopUp && isInReach) {
        actionPopUp->MoveToTargetPosition(Position() + consumable::kPromptAbove);
        actionPopUp->EnablePopUp(character, "#Melee Attack#");
    } else if (actionPopUp) {
        actionPopUp->DisablePopUp();
    }
    const bool facesIt = character->facingRight ? toHero.x <= 0 : toHero.x >= 0;
    if (isInReach && character->playerWeaponController->isAttackingMelee && facesIt) Smash();
}

void Consumable::Smash() {
    if (const Ref<SpawnCollectiblesOnDestroy> ink = GetComponent<SpawnCollectiblesOnDestroy>()) {
        ink->externalInkAmmount = consumable::kSmashedInk;
        ink->killerPlatformerCharacter2D = character;
        ink->OnDestroyCustom();
        ComboSystem::RefreshCombos();
    }
    if (contour) contour->SetActive(false);
    if (const Ref<CreateGibsOnDestroy> pieces = GetComponent<CreateGibsOnDestroy>()) pieces->OnDestroyCustom();
    Effects::Show(collectParticle, Position());
    Destroy(Object());
    if (typeOfConsumable == ConsumableType::GrenadesPack)
        HeroStats::IncrementStat(StatsNames::GrenadesPacksDestroyed, 1);
}

void Consumable::RunPotion() {
    if (!std::exchange(alreadyActive, true)) character->inventory->RecalculateModifiers();
    // For two, the counters stand where its slot is. The friend may join or leave meanwhile.
    SessionData::FindInstance()->IsCoOp() ? LeaveHudSlot() : TakeHudSlot();
    activeTime -= Time::Delta();
    if (interfaceImage)
        interfaceImage->FindChild("Progres_01")->GetComponent<Image>()->fillAmount = activeTime / duration;
    if (activeTime <= 0) DestroyConsumable(character);
}

void Consumable::TakeHudSlot() {
    if (interfaceImage) return;
    for (const Ref<SceneObject>& slot : Hud()->potionInterfaceObjects) {
        Animator& animator = *slot->GetComponent<Animator>();
        if (animator.GetBool("Visible")) continue;
        slot->SetActive(true);
        animator.SetBool("Visible", true);
        slot->FindChild("Icon")->GetComponent<Image>()->sprite = interfaceIcon;
        interfaceImage = slot;
        return;
    }
}

void Consumable::LeaveHudSlot() {
    if (interfaceImage) std::exchange(interfaceImage, nullptr)->GetComponent<Animator>()->SetBool("Visible", false);
}

// Flies slowly at first, then into the hero.
void Consumable::FlyToPlayer(const Hero& player) {
    GetComponent<Body>()->isSimulated = false;
    flyingSpeedInterpolator = std::min(flyingSpeedInterpolator + consumable::kFlightRate * Time::Delta(), 1.f);
    const float part = 1 - std::cos(flyingSpeedInterpolator * kPi / 2);
    const Vec3 goal = player->FindPlayerCenterPoint()->Position();
    Object().SetPosition(Lerp(flyingStartPosition, goal, part));
    Object().SetLocalScale(Vec3{1, 1, 1} * (1 - 0.25f * part));
    if (Vec2(goal - Position()).Length() >= 1) return;
    isFlyingToPlayer = false;
    if (isActive)
        ShowPicture(false);
    else
        Destroy(Object());
}

void Consumable::DestroyConsumable(const Hero& player) {
    if (alreadyActive) consumable::PlayTrigger("TriggerPotionEnd", Object());
    LeaveNoTrace();
    Destroy(Object());
    if (player) player->inventory->RecalculateModifiers();
}

void Consumable::Disabled() {
    if (isActive) LeaveNoTrace();
}

// Gives back the potion's place on the HUD and in the statistics, once, however it ends.
void Consumable::LeaveNoTrace() {
    LeaveHudSlot();
    if (playerBubbles) Destroy(playerBubbles);
    if (!GameData::instance || !SessionData::instance) return;
    if (std::exchange(countsAsDropped, false)) HeroStats::DecrementStat(StatsNames::ActivePotions);
    if (std::exchange(countsOnHero, false)) HeroStats::DecrementStat(StatsNames::ActualPotionsActiveOnPlayers);
}

Ref<HitNumber> Consumable::ShowText(const std::string& text, Vec3 place) const {
    if (IsTrailerBuild()) return {};
    const auto sign = Effects::Show(PrefabReference::GetPrefab("PickUpText"), place)->GetComponent<HitNumber>();
    sign->txt = text;
    sign->color = playerPickUpTextColor;
    sign->UpdateTxt();
    return sign;
}

Ref<HitNumber> Consumable::GeneratePickUpText(const Hero& player, bool grenade) const {
    const Ref<SceneObject> above = player->hitNumberPoint ? player->hitNumberPoint : player->FindPlayerCenterPoint();
    return ShowText(grenade ? Join("+", restoredGrenades) : LocalizedText("PickUpText." + playerPickUpString),
                    above->Position());
}

Routine Consumable::PickUpTextOnceUponTime(float time) {
    ShowText(LocalizedText("PickUpText." + playerPickUpString), Position());
    textGenerated = true;
    co_await Seconds(time);
    textGenerated = false;
}
COMPONENT(Consumable)
