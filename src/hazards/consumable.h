#pragma once
#include "common/types/modifier.h"
#include "engine/objects/component.h"
#include "engine/render/sprite.h"

class ActionPopUp;
class HitNumber;
class ItemInfo;
class PlatformerCharacter2D;
class SpawnCollectiblesOnDestroy;

// A med kit, repair kit, grenade pack or potion. It lies in the room until a hero comes near, and flies to him. A
// potion then stays as an unseen child of its hero, where the inventory counts its properties, until its time is up.
class Consumable : public Component {
public:
    using Hero = Ref<PlatformerCharacter2D>;
    CLASS_ENUM(ConsumableType, MedKit, RepairKit, GrenadesPack, Potion)
    struct ConsumableProperty {
        Modifier bonusModifier = Modifier::Armor;
        float bonusModifierValue = 0;
        FIELDS(bonusModifier, bonusModifierValue)
    };

    ConsumableType typeOfConsumable = ConsumableType::Potion;
    std::vector<ConsumableProperty> bonusProperties;
    int repairedArmorAmount = 0; // -1 repairs all
    int healingAmount = 0, restoredGrenades = 0;
    int tier = 0; // the lowest level of the potion skill at which it drops
    Asset<Sprite> interfaceIcon;
    std::string playerPickUpString; // a key under "PickUpText."
    Color playerPickUpTextColor;
    Ref<SceneObject> collectParticle, bubblesParticle; // templates; the second stays on the hero while a potion runs
    Ref<SceneObject> contour;                          // shown while a hero can smash it
    FIELDS(interfaceIcon, typeOfConsumable, bonusProperties, repairedArmorAmount, healingAmount, restoredGrenades, tier,
           playerPickUpString, playerPickUpTextColor, collectParticle, bubblesParticle, contour)
    NEEDS("templates: PickUpText TriggerPotionCollect TriggerPotionEnd")

    Ref<ItemInfo> info;
    float duration = 0, activeTime = 0; // seconds of a potion: all, and what is left
    bool canBeCollected = false;        // it lies in the room
    bool canBeDestroyedByUse = false;   // no hero has room for it, so a strike turns it into ink
    bool isActive = false;              // it has been taken; a package that sells it sets this, with the next two
    bool boughtInPackage = false;
    bool isHostsWord = false;     // the host has said who takes it
    Hero character;               // whose it is; until then the nearest hero
    bool countsAsDropped = false; // in the statistic ActivePotions, which limits how many drop
    bool countsOnHero = false;    // in ActualPotionsActiveOnPlayers

    void Consume(const Hero& player, bool ignoreRange); // grenades may go to his friend instead
    void DestroyConsumable(const Hero& player);         // ends a potion
    void RefreshTime() { activeTime = duration; }
    int GetHealingAmount() const { return healingAmount; }
    const std::vector<ConsumableProperty>& GetProperties() const { return bonusProperties; }
    void ShowPicture(bool isShown) const;

    void Created() override;
    void Start() override;
    void Update() override;
    void Disabled() override; // a potion in a hero who is dead, away or gone holds back no others
    void Destroyed() override { LeaveHudAndStatistics(); }

private:
    bool HasOwner() const;
    void OfferToHero();
    bool IsPotionJustBought() const;
    void TakeBoughtPotion();
    void UseKit();
    bool IsLeftToHost() const;
    void AnnounceTaker(const Hero& player) const;
    void GiveTo(const Hero& player);
    void AllowSmashing(const Hero& player);
    void AddGrenades();
    void BeginToWork();
    Ref<Consumable> FindSamePotionOn(const Hero& player) const;
    void ReplaceOtherElement(const Hero& player);
    void LastLonger(float seconds);
    void CountAsWorking();
    void ShowThatItIsTaken();
    void HangOn(const Hero& player);
    void OfferToSmash();
    void ShowSmashPrompt(bool isShown);
    void Smash();
    void DropInkOfGrenades(SpawnCollectiblesOnDestroy& drops) const;
    void RepairArmor();
    void Heal();
    void RunPotion();
    void UpdateHud();
    void TakeHudSlot();
    void LeaveHudSlot();
    void BeginFlight();
    void FlyToPlayer(const Hero& player);
    void EndFlight();
    void LeaveHudAndStatistics();
    Ref<HitNumber> ShowText(const std::string& text, Vec3 place) const;
    Ref<HitNumber> GeneratePickUpText(const std::string& text) const;
    Routine PickUpTextOnceUponTime(float time);

    bool alreadyActive = false;
    Ref<SceneObject> interfaceImage, playerBubbles; // its slot on the HUD, and the live bubbles
    Ref<ActionPopUp> actionPopUp;
    Ref<HitNumber> pickUpText; // its name, rising from the hero who has taken it
    bool textGenerated = false;
    bool isFlyingToPlayer = false;
    float flyingSpeedInterpolator = 0;
    Vec3 flyingStartPosition;
};
