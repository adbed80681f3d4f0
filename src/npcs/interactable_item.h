#pragma once
#include "common/types/item_types.h"
#include "common/types/npc_type.h"
#include "hazards/consumable.h"
#include "world/room_closing.h"

class Animator;
class InteractableItemUI;
class LevelSettings;
class PlayerWeaponController;
class SoundTrigger;
class SpawnCollectiblesOnDestroy;

struct TemplateListWrapper {
    std::vector<Ref<SceneObject>> list;
    FIELDS(list)
};

// Base of everything that a hero can walk up to and use: packages, chests, shops, people, portals. It shows the bubble,
// reads the button, pauses the game and opens a window, on both devices of an online game. A new kind says which window
// (ChooseUI) and how it ends (ConsumePackage); see README.md in this folder.
class InteractableItem : public Component, public BlockadeOwner {
public:
    using Hero = Ref<PlatformerCharacter2D>;
    using Item = Ref<SceneObject>;
    using Items = std::vector<Item>;
    static constexpr ItemType kAnyType = ItemType::NumTypes;

    // Only the template of the standard package has these. Items append themselves to the flat list.
    Items catalogue;
    std::vector<TemplateListWrapper> storedItemsByType;       // read it through Catalogue()
    std::vector<TemplateListWrapper> storedItemsExpoSequence; // what a new profile is offered, box after box
    Ref<SoundTrigger> packageOpenSound;                       // the registry's if there is none
    float destroyDelay = 0.8f;                                // seconds from being used up to being gone
    bool isPerson = false;                                    // its bubble says "Talk" instead of "Open"
    AUTHORED(catalogue, storedItemsByType, storedItemsExpoSequence, packageOpenSound, destroyDelay, isPerson)

    int packageValue = 0; // the ink that it gives in place of an item
    bool isSkullTrap = false, isMonsterTrap = false;
    bool afterTrap = false;                 // the skulls are out
    bool isGolden = false, isBasic = false; // better odds of rare items; common items, too
    bool challengeRewardPackage = false;    // it pays a challenge, and follows the hero unseen
    NPCType rewardNpcType = NPCType::None;  // whose challenge
    bool secretReward = false;              // using it up leads out of the secret room
    bool wasEverPlayerClose = false;
    bool forcedExactParameters = false; // its items keep the values of their templates
    FIELDS(packageValue, isSkullTrap, isMonsterTrap, afterTrap, isGolden, isBasic, challengeRewardPackage,
           rewardNpcType, secretReward, wasEverPlayerClose, forcedExactParameters)
    NEEDS("parameters: PlayerClose? Hide?")

    Hero player; // whom it serves
    std::vector<Hero> playersInRange;
    Items storedItems, exludedItems;          // the templates that it may offer, and those that it must not
    int chosenTypeIdx = 0, chosenItemIdx = 0; // of the last roll
    std::string jsonContent;                  // what the host has put into it
    bool overwrittenValues = false;           // its items come from a record, and get no random properties
    bool wasStartCalled = false;              // before that it has nothing to offer
    bool isGoingToBeDestroyed = false;
    bool showGUI = false; // a hero stands there
    std::string popUpText;
    Ref<InteractableItemUI> ui;
    Ref<Animator> activeAnimator;
    Ref<LevelSettings> levelSettings;
    Ref<SceneObject> canvasPopUp;    // the bubble that says how to use it
    Ref<SceneObject> sketchBlockade; // lies over a trapped package until its enemies are dead

    // What a kind overrides.
    virtual void ChooseUI() {}       // sets `ui`, usually with UseWindow
    virtual void ConsumePackage() {} // it has been used up; usually ends with Vanish
    virtual std::string GetPopupText();
    virtual void OpenPackage();
    virtual void PassTo(const Hero& hero); // a reward that the hero who won it can't take any more
    virtual void OpenUi();
    virtual void Accept(const Item& item); // gives it to `player` and uses the package up
    virtual Items GetFinalPossibleItemsList();
    virtual Item GetChosenItem(ItemType type);        // a template, or none
    virtual void SetProperGraphics() {}               // shows the look that suits its room
    virtual std::string ToJson() { return {}; }       // its contents, for the other device
    virtual void GrantBonus(int /*percent*/) const {} // what a hero with that talent finds in a box besides
    virtual void NoteItemsForRecord() {}              // a shop writes its wares into a field before the run is stored
    virtual Item BlessingItem() const { return {}; }  // the template, for those who give blessings

    // Being used.
    void UpdateText(); // shows the bubble
    virtual void RefreshLocalizedText();
    static bool MayHeroesOpen();    // anything at all, just now; they may be leaving
    bool CanOpenInteractableItem(); // a hero asks for it just now, and nothing else is open
    bool CheckPlayerInput();        // whoever asks becomes `player`
    bool IsLocked() const;          // by a trap, or because it is used up
    bool IsLastWon() const;         // a reward, and none of its hero's is newer
    static void AssignUIControl(const Hero& hero);
    void RestoreUIControl() const;
    // Without `leavesRoomEmpty` a room in which there is another box still counts as one with a box.
    Routine DestroyPackage(float delay, bool leavesRoomEmpty = false);
    void OpenRoom() { OpenBlockades(); }

    // Traps, in packages/traps.cpp.
    void EnableSkullTrap();
    void EnablePackageMonster();

    // Rolling, in items/rolling.cpp. These deal in templates.
    // A list for each ItemType, then the firearms with a list for each type of weapon. Some lists are empty.
    static const std::vector<TemplateListWrapper>& Catalogue();
    static Items GetItemsGroup(ItemGroup itemGroup);
    Items GetItemsOfType(ItemType chosenType) const;
    Items ChooseObjectsOfType(int& chosenType); // rolls the type
    static void EndTurnOf(ItemType type);       // it isn't rolled again until the others have had a better chance
    void GetNpcItemsLists(Consumable::ConsumableType basicNpcAction, Items& basicActionItems, Items& otherItems) const;
    static bool IsUseless(const Item& item, const Hero& hero); // with what he has and can already
    static void AddRandomProperties(const Item& item);
    static void RememberOffer(const Item& item); // the next few rolls avoid it
    int CalculateFinalPackageValue(int inkValue) const;
    int AbsorbValueOf(const Item& offer) const; // the ink that `player` gets in place of it

    // Making items and handing them over, in items/hand_over.cpp. An empty template gives no item.
    Item CreateItem(const Item& chosenItem) const { return CreateItem(chosenItem, player, forcedExactParameters); }
    static Item CreateItem(const Item& chosenItem, const Hero& hero, bool exactParameters);
    Item CreateShopItem(Item item);              // keeps it out of sight; rolls one when `item` is empty
    Item AssignShopItem(const Item& ware) const; // an exact copy, placed for `player`
    static void PickUpItem(const Item& item, const Hero& hero, int weaponSlot, bool forceOverrideSlot); // -1: in hand
    static void AssignFirearm(const Item& item, int chosenSlot, PlayerWeaponController& hands, bool forceOverrideSlot);
    void AbsorbDropInk(int ink, const std::string& itemName);

    // As text, in items/item_string.cpp.
    static std::string ActualItemsToJson(const Items& itemList);
    Item CreateShopItemFromString(std::string_view text, const Hero& hero); // none for what can't be read

    void Enabled() override;
    void Start() override;
    void Started() override;
    void Update() override;
    void Disabled() override;
    void TriggerEntered(const Ref<Collider>& other) override;
    void TriggerLeft(const Ref<Collider>& other) override;

protected:
    static Ref<InteractableItemUI> FindWindow(std::string_view className);
    void UseWindow(const Ref<InteractableItemUI>& window); // makes it `ui`, and tells it of this item and its hero
    void UseWindow(std::string_view className);
    void Use();    // a client asks the host to open it
    void Vanish(); // plays "Hide" and starts DestroyPackage
    void VanishLeavingRoomEmpty();
    void PlayWindowSound() const;
    void DropHealth() const; // on the host
    static bool IsUnlocked(ItemGroup group);

private:
    void KeepOutOfSight(SceneObject& ware) const;
    void DropHealthForAbsorbing(SpawnCollectiblesOnDestroy& drops) const;
    void RollTraps();
    void RollTrap(int chance);
    void FadePopUp(float alpha, float seconds) const;
    void FadeBubbleOut();
    void DecideWhetherOffered();
    void ReserveUseButton() const;
    void ShowOrHideBubble() const;
    void StopOffering();
    void PlayWayOut() const;
    void LetHeroesGo();
    Hero LetHeroesPressUse() const;
    void OpenWindow();
    void AskHostToOpen();
    void NoteUsedUp(bool leavesRoomEmpty);
    void AnimateForVisitor(bool isSomeoneClose);
    bool IsSkullTrapSet() const { return isSkullTrap && !afterTrap; }
    bool IsShielded() const { return sketchBlockade && sketchBlockade->IsActive(); }

    bool wasShowGUI = false;
};
