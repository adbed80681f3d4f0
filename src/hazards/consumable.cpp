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

// Every potion has one property.
bool HaveSameEffect(const Consumable& a, const Consumable& b) {
    return !a.bonusProperties.empty() && !b.bonusProperties.empty() &&
           a.bonusProperties[0].bonusModifier == b.bonusProperties[0].bonusModifier;
}

bool IsElemental(const Consumable& potion) {
    return !potion.bonusProperties.empty() && IsElemental(potion.bonusProperties[0].bonusModifier);
}

bool IsKit(const Consumable& thing) {
    using enum Consumable::ConsumableType;
    return thing.typeOfConsumable == RepairKit || thing.typeOfConsumable == MedKit;
}

bool HasRoomForGrenades(const Consumable::Hero& hero) {
    return hero && hero->Object().IsActive() && !hero->GetComponent<Granades>()->CheckIfMaxGrenades();
}

// Returns who gets the grenades: the hero who is near them, or his friend if only that one has room.
Consumable::Hero FindHeroWithRoom(const Consumable::Hero& nearest) {
    if (HasRoomForGrenades(nearest)) return nearest;
    const Consumable::Hero other = SessionData::FindInstance()->GetOtherAlivePlayer(nearest);
    return HasRoomForGrenades(other) ? other : nullptr;
}

// Returns how many seconds a potion lasts, by the skill and the hero's items.
float PotionTime(const Consumable::Hero& hero) {
    const size_t level = size_t(SkillLevel(Skill::PotionsDrinker));
    const bool isKnownLevel = level < std::size(kSecondsBySkill);
    const float bySkill = kSecondsBySkill[isKnownLevel ? level : 0];
    return bySkill * (1 + 0.01f * ItemValue(hero, Modifier::PotionDuration));
}

void PlayTrigger(std::string_view triggerTemplate, const Ref<SceneObject>& source) {
    PrefabReference::GetPrefab(triggerTemplate)->GetComponent<SoundTrigger>()->Play(source);
}
}

// A potion knows how long it lasts as soon as it exists: a friend's device may hear that it was taken before its start.
// Nobody has taken it yet, so the items of the nearest hero count.
void Consumable::Created() {
    info = GetComponent<ItemInfo>();
    const Hero nearest = SessionData::FindInstance()->GetClosestPlayer(Object());
    duration = consumable::PotionTime(nearest);
    RefreshTime(); // it hasn't worked yet
}

// Grenades tell players who haven't smashed many how that is done.
void Consumable::Start() {
    if (!canBeCollected) ShowPicture(false); // only what lies in the room is seen
    if (typeOfConsumable != ConsumableType::GrenadesPack) return;
    const int smashed = GameData::FindInstance()->heroStats[StatsNames::GrenadesPacksDestroyed];
    const bool stillLearns = smashed <= consumable::kSmashesWithPrompt;
    if (stillLearns) actionPopUp = Object().AddComponent<ActionPopUp>();
}

void Consumable::ShowPicture(bool isShown) const {
    for (const Ref<SpriteRenderer>& picture : GetComponentsInChildren<SpriteRenderer>(kInactiveToo))
        picture->SetEnabled(isShown);
}

// A consumable lies in the room until a hero takes it. Then it works on him, while its picture still flies to him.
void Consumable::Update() {
    if (Time::IsPaused()) return;
    if (!HasOwner()) character = SessionData::FindInstance()->GetClosestPlayer(Object());
    if (!character) return;
    if (canBeCollected) OfferToHero(); // what he takes works in the same frame
    if (IsPotionJustBought()) TakeBoughtPotion();

    const bool works = isActive;
    if (works && consumable::IsKit(*this)) return UseKit(); // and it is gone
    if (works) RunPotion();
    if (isFlyingToPlayer) FlyToPlayer(character);
}

// Grenades work for nobody, but fly to the hero who has taken them.
bool Consumable::HasOwner() const {
    return isActive || boughtInPackage || isFlyingToPlayer;
}

bool Consumable::IsPotionJustBought() const {
    const bool hasWorkedBefore = alreadyActive;
    return typeOfConsumable == ConsumableType::Potion && boughtInPackage && isActive && !hasWorkedBefore;
}

// It works only once it hangs on its hero, as one from the floor does.
void Consumable::TakeBoughtPotion() {
    SetPosition(character->FindPlayerCenterPoint()->Position());
    Consume(character, /*ignoreRange=*/true);
}

void Consumable::UseKit() {
    if (typeOfConsumable == ConsumableType::RepairKit)
        RepairArmor();
    else
        Heal();
    Destroy(Object());
}

// The nearest hero gets it when he is near enough. Grenades that nobody had room for (`canBeDestroyedByUse`) stay, and
// he may smash them instead.
void Consumable::OfferToHero() {
    Consume(character, /*ignoreRange=*/false);
    if (canBeDestroyedByUse) OfferToSmash();
}

void Consumable::RepairArmor() {
    const bool repairsAll = repairedArmorAmount == -1;
    if (repairsAll)
        character->inventory->RepairArmor();
    else
        character->inventory->RepairArmor(repairedArmorAmount);
}

void Consumable::Heal() {
    if (character->isLocalPlayer) // a friend's device tells of his health
        SessionData::FindInstance()->AddHP(character, healingAmount);
    character->StartRoutine(character->ShowPickupAmount(healingAmount, /*delayed=*/true, /*isGold=*/false,
                                                        consumable::kHealedColor,
                                                        /*sign=*/true, /*maxhp=*/false, pickUpText));
}

// Gives it to the hero if he is near, or with `ignoreRange` wherever he is. Grenades go to his friend if only that one
// has room for them. If neither has, a hero may smash them.
void Consumable::Consume(const Hero& player, bool ignoreRange) {
    const bool isInRange =
        ignoreRange || Vec2(player->GetCollectionPoint() - Position()).Length() < consumable::kTakenWithin;
    if (!isInRange) return;
    const bool isGrenades = typeOfConsumable == ConsumableType::GrenadesPack;
    const Hero taker = isGrenades ? consumable::FindHeroWithRoom(player) : player;
    if (taker)
        GiveTo(taker);
    else
        AllowSmashing(player);
}

// The hero takes it, and its picture flies to him. A client waits until the host has said so.
void Consumable::GiveTo(const Hero& player) {
    character = player;
    if (IsLeftToHost()) return;
    AnnounceTaker(player);
    canBeCollected = canBeDestroyedByUse = false;
    BeginFlight();
    if (typeOfConsumable == ConsumableType::GrenadesPack)
        AddGrenades();
    else
        BeginToWork();
}

// Each device sees the other's hero where he was a moment ago, so the host decides who takes it.
bool Consumable::IsLeftToHost() const {
    return TorvexMultiplayer::IsClient() && !boughtInPackage && !isHostsWord;
}

void Consumable::AnnounceTaker(const Hero& player) const {
    if (TorvexMultiplayer::IsHost() && !boughtInPackage)
        ItemCollectedMessage::Send(Object().name, Position(), player->playerIndex);
}

// A hero has taken something on the host's device, and takes it here, too. Here it may still be in the air, and far
// from that place: what counts is that it is the nearest of its kind.
void ItemCollectedMessage::Process() {
    std::vector<Ref<Consumable>> lying = FindAll<Consumable>();
    std::erase_if(lying, [&](const auto& one) { return !one->canBeCollected || one->Object().name != name; });
    if (lying.empty()) return LogWarning("The host's hero takes something that isn't there");
    const auto distance = [&](const Ref<Consumable>& one) { return (Vec2(one->Position()) - position).Length(); };
    const Ref<Consumable> taken = std::ranges::min(lying, {}, distance);
    taken->isHostsWord = true; // or `Consume` would go on waiting for this message
    taken->Consume(SessionData::FindInstance()->players.at(size_t(playerIndex)), /*ignoreRange=*/true);
}

// Called in each frame while a hero is near grenades that nobody has room for. They show their name from time to time.
void Consumable::AllowSmashing(const Hero& player) {
    character = player;
    canBeDestroyedByUse = true;
    const bool hasJustShownName = textGenerated;
    if (!hasJustShownName) StartLastingRoutine(PickUpTextOnceUponTime(consumable::kFullTextPause));
}

// The hero has the grenades at once. What flies to him is only their picture.
void Consumable::AddGrenades() {
    ShowSmashPrompt(false);
    character->GetComponent<Granades>()->AddGrenades(restoredGrenades);
    character->comboSystem->Addtime(consumable::kComboSeconds);
    GeneratePickUpText(Join("+", restoredGrenades));
    if (const Ref<SoundTrigger> rattle = GetComponent<SoundTrigger>()) rattle->Play(Object());
}

// The hero has taken a kit or a potion, which works on him from now on. If the same potion does so already, that one
// only lasts longer, and this one is gone when its picture has reached him.
void Consumable::BeginToWork() {
    const Ref<Consumable> samePotion = FindSamePotionOn(character);
    if (samePotion)
        samePotion->LastLonger(duration);
    else
        ReplaceOtherElement(character);
    isActive = !samePotion;
    ShowThatItIsTaken();
    character->comboSystem->Addtime(consumable::kComboSeconds);
    if (!isActive) return;
    if (typeOfConsumable == ConsumableType::Potion) CountAsWorking();
    HangOn(character);
}

void Consumable::BeginFlight() {
    isFlyingToPlayer = true;
    flyingStartPosition = Position();
}

// Counts the potions that work at the same time, on both heroes together: enough of them earn an achievement.
void Consumable::CountAsWorking() {
    countsOnHero = true;
    HeroStats::IncrementStat(StatsNames::ActualPotionsActiveOnPlayers, 1);
    const int running = SessionData::FindInstance()->heroStats[StatsNames::ActualPotionsActiveOnPlayers];
    if (running >= consumable::kPotionsOfAnAddict)
        GameData::FindInstance()->achievements[Index(GameData::AchievementName::Addicted)].conditionMet = true;
}

// Sparks, a sound, and its name above the hero.
void Consumable::ShowThatItIsTaken() {
    Effects::Show(collectParticle, Position());
    if (GameData::FindInstance()->BuildVersion()->useAudioMiddleware)
        PrefabReference::GetInstance()->soundTriggerCollectConsumable->Play(Object());
    else
        consumable::PlayTrigger("TriggerPotionCollect", Object());
    pickUpText = GeneratePickUpText(LocalizedText("PickUpText." + playerPickUpString));
    if (const Ref<ParticleSystem> sparkle = GetComponentInChildren<ParticleSystem>()) sparkle->Stop();
}

// The inventory counts the potions below its hero, so this one goes there.
void Consumable::HangOn(const Hero& player) {
    if (bubblesParticle) playerBubbles = Instantiate(bubblesParticle, player->FindPlayerCenterPoint());
    GetComponent<Collider>()->SetEnabled(false);
    Object().SetParent(player->Object());
}

// Potions that work on a hero are below him. Returns the one with the same effect as this new one, if he has it.
Ref<Consumable> Consumable::FindSamePotionOn(const Hero& player) const {
    for (const Ref<Consumable>& running : player->GetComponentsInChildren<Consumable>())
        if (consumable::HaveSameEffect(*running, *this)) return running;
    return nullptr;
}

// Of fire, frost and poison a hero can have only one. This new potion, which doesn't hang on him yet, ends the old one,
// and gets the time that was left of it.
void Consumable::ReplaceOtherElement(const Hero& player) {
    if (!consumable::IsElemental(*this)) return;
    for (const Ref<Consumable>& running : player->GetComponentsInChildren<Consumable>()) {
        if (!consumable::IsElemental(*running)) continue;
        const float secondsLeft = running->activeTime;
        LastLonger(secondsLeft);
        running->DestroyConsumable(player);
    }
}

// Adds to the time that is left (`activeTime`). The HUD shows that as the whole from now on.
void Consumable::LastLonger(float seconds) {
    activeTime += seconds;
    duration = activeTime;
}

// Grenades that no hero has room for turn into ink when a hero beside them strikes at them.
void Consumable::OfferToSmash() {
    const Vec2 toHero = character->GetCollectionPoint() - Position();
    const bool isInReach = toHero.Length() < consumable::kSmashedWithin;
    ShowSmashPrompt(isInReach);
    const bool facesIt = character->facingRight ? toHero.x <= 0 : toHero.x >= 0;
    const bool isStruck = isInReach && facesIt && character->playerWeaponController->isAttackingMelee;
    if (isStruck) Smash();
}

// Shows or hides the outline of the grenades, and to beginners also the button that smashes them.
void Consumable::ShowSmashPrompt(bool isShown) {
    if (contour) contour->SetActive(isShown);
    if (!actionPopUp) return;
    if (!isShown) return actionPopUp->DisablePopUp();
    actionPopUp->MoveToTargetPosition(Position() + consumable::kPromptAbove);
    actionPopUp->EnablePopUp(character, "#Melee Attack#");
}

// The pack of grenades breaks into pieces and leaves some ink, like something that has been destroyed.
void Consumable::Smash() {
    if (const Ref<SpawnCollectiblesOnDestroy> drops = GetComponent<SpawnCollectiblesOnDestroy>()) {
        DropInkOfGrenades(*drops);
        ComboSystem::RefreshCombos(); // as any hit does
    }
    if (contour) contour->SetActive(false);
    if (const Ref<CreateGibsOnDestroy> pieces = GetComponent<CreateGibsOnDestroy>()) pieces->OnDestroyCustom();
    Effects::Show(collectParticle, Position());
    Destroy(Object());
    HeroStats::IncrementStat(StatsNames::GrenadesPacksDestroyed, 1);
}

// Called when a hero smashes this pack of grenades. Some ink for him comes out of it, as out of a killed enemy.
void Consumable::DropInkOfGrenades(SpawnCollectiblesOnDestroy& drops) const {
    drops.externalInkAmmount = consumable::kSmashedInk;
    drops.killerPlatformerCharacter2D = character;
    drops.OnDestroyCustom(); // drops it
}

// Called in each frame while the potion works. The inventory counts it from the first one on.
void Consumable::RunPotion() {
    const bool hasJustBegun = !alreadyActive;
    alreadyActive = true;
    if (hasJustBegun) character->inventory->RecalculateModifiers();
    activeTime -= Time::Delta();
    UpdateHud();
    if (activeTime <= 0) DestroyConsumable(character);
}

// Shows a single hero how long his potion still works. Two have the counters there, and a friend may come or go.
void Consumable::UpdateHud() {
    if (SessionData::FindInstance()->IsCoOp()) return LeaveHudSlot();
    TakeHudSlot();
    if (interfaceImage)
        interfaceImage->FindChild("Progres_01")->GetComponent<Image>()->fillAmount = activeTime / duration;
}

// Shows the potion in the first free slot of the HUD, where it stays.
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
    if (interfaceImage) interfaceImage->GetComponent<Animator>()->SetBool("Visible", false);
    interfaceImage = nullptr;
}

// The picture of what a hero has taken flies to him, slowly at first. It vanishes in him.
void Consumable::FlyToPlayer(const Hero& player) {
    GetComponent<Body>()->isSimulated = false;
    flyingSpeedInterpolator = std::min(flyingSpeedInterpolator + consumable::kFlightRate * Time::Delta(), 1.f);
    const float part = 1 - std::cos(flyingSpeedInterpolator * kPi / 2);
    const Vec3 goal = player->FindPlayerCenterPoint()->Position();
    Object().SetPosition(Lerp(flyingStartPosition, goal, part));
    Object().SetLocalScale(Vec3{1, 1, 1} * (1 - 0.25f * part));

    const bool hasArrived = Vec2(goal - Position()).Length() < 1;
    if (hasArrived) EndFlight();
}

// A potion works on unseen. Grenades are with the hero already, and a potion that has lengthened another is used up.
void Consumable::EndFlight() {
    isFlyingToPlayer = false;
    if (isActive)
        ShowPicture(false);
    else
        Destroy(Object());
}

// Ends a potion. The hero's inventory then counts those that are left: searches skip what is destroyed at once.
void Consumable::DestroyConsumable(const Hero& player) {
    const bool hasWorked = alreadyActive;
    if (hasWorked) consumable::PlayTrigger("TriggerPotionEnd", Object());
    LeaveHudAndStatistics();
    Destroy(Object());
    if (player) player->inventory->RecalculateModifiers();
}

void Consumable::Disabled() {
    if (isActive) LeaveHudAndStatistics();
}

// Called however a potion ends, maybe more than once. One statistic counts all that have dropped and not ended, the
// other only those that work on a hero.
void Consumable::LeaveHudAndStatistics() {
    LeaveHudSlot();
    if (playerBubbles) Destroy(playerBubbles);
    if (!GameData::instance || !SessionData::instance) return;
    if (countsAsDropped) HeroStats::DecrementStat(StatsNames::ActivePotions);
    if (countsOnHero) HeroStats::DecrementStat(StatsNames::ActualPotionsActiveOnPlayers);
    countsAsDropped = countsOnHero = false;
}

Ref<HitNumber> Consumable::ShowText(const std::string& text, Vec3 place) const {
    if (IsTrailerBuild()) return {};
    const auto sign = Effects::Show(PrefabReference::GetPrefab("PickUpText"), place)->GetComponent<HitNumber>();
    sign->txt = text;
    sign->color = playerPickUpTextColor;
    sign->UpdateTxt();
    return sign;
}

// Shows a text that rises above the hero who has taken it.
Ref<HitNumber> Consumable::GeneratePickUpText(const std::string& text) const {
    const Ref<SceneObject> above =
        character->hitNumberPoint ? character->hitNumberPoint : character->FindPlayerCenterPoint();
    return ShowText(text, above->Position());
}

// Shows the name of what lies there and can't be taken. `textGenerated` says for so many seconds that this was done.
Routine Consumable::PickUpTextOnceUponTime(float time) {
    ShowText(LocalizedText("PickUpText." + playerPickUpString), Position());
    textGenerated = true;
    co_await Seconds(time);
    textGenerated = false;
}
COMPONENT(Consumable)
