#pragma once
#include "common/current.h"
#include "common/prefab_reference.h"
#include "core/run/session_data.h"
#include "core/settings/game_options.h"
#include "engine/random.h"
#include "game_bench.h"
#include "hero/platformer_character_2d.h"
#include "npcs/challenges/package_challenge.h"
#include "npcs/challenges/package_loadout_weapon.h"
#include "npcs/interactable_item_ui.h"
#include "npcs/inventory.h"
#include "npcs/packages/package.h"
#include "npcs/shops/package_shop.h"
#include "world/level.h"
#include "world/props/level_settings.h"
#include "world/world.h"

// Every window of a box or a person. Each is pressed at random by a test, and drawn on the gallery's sheet "windows".
struct NpcWindow {
    const char* name;
    const char* owner;                            // the template that opens it
    void (*prepare)(InteractableItem&) = nullptr; // before it starts
    int mostItems = 1, mostInk = 150;             // that one visit can give
};

// A hero with gold to spend, and with health and armour to mend.
inline void MakeCustomer(InteractableItem&) {
    SessionData& session = *SessionData::FindInstance();
    session.goldenInk = 400;
    session.player->playerData.Health = 60;
    session.player->inventory->modifiers.at(Index(Modifier::Armor)) = 6;
    session.player->inventory->modifiers.at(Index(Modifier::ArmorDamage)) = 3;
}

inline void GiveChallenge(InteractableItem& master) {
    master.GetComponent<PackageLoadoutWeapon>()->isChallenge = true;
}

inline void GiveEmptyArena(InteractableItem& general) {
    FindFirstIn<LevelSettings>(Scenes::Active())->challenge = GameData::ChallengeType::ComboChallenge;
    general.GetComponent<PackageGeneral>()->firstChallengeObject = SceneObject::Make("Arena");
}

inline void MakeNinjasReward(InteractableItem& box) {
    box.challengeRewardPackage = true;
    box.rewardNpcType = NPCType::NinjaChest;
    GameData::Challenge& paid =
        *std::ranges::find(GameData::FindInstance()->challenges, box.rewardNpcType, &GameData::Challenge::npcType);
    SessionData::FindInstance()->activeChallengeRewards.emplace_back(&paid, Ref<InteractableItem>(box), 0, false);
}

inline void AllowSketch(InteractableItem&) {
    FindFirstIn<LevelSettings>(Scenes::Active(), Inactive::Include)->isSketchVersionPossible = true;
}

inline const NpcWindow kNpcWindows[] = {
    {"Package", "Package"},
    {"GoldenPackage", "Package",
     [](InteractableItem& box) { box.isGolden = box.GetComponent<Package>()->flawlessVictory = true; }},
    {"SecretReward", "Package", [](InteractableItem&) { CurrentRoom()->isSecretLevel = true; }},
    {"RewardPackage", "Package", MakeNinjasReward},
    {"General", "General", GiveEmptyArena, 0, 0},
    {"GeneralOfPage", "GeneralOfPage", nullptr, 0, 0},
    {"GeneralChest", "GeneralChest", nullptr, 0, 0},
    {"Ninja", "Ninja", GiveChallenge, 1, 0},
    {"NinjaOfPage", "NinjaOfPage", nullptr, 0, 0},
    {"NinjaChest", "NinjaChest", nullptr, 0, 0},
    {"Gunlord", "Gunlord", GiveChallenge, 2, 0},
    {"Shop", "PackageShop", MakeCustomer, 3, 0},
    {"BloodShop", "PackageShop",
     [](InteractableItem& shop) {
         MakeCustomer(shop);
         SessionData::FindInstance()->player->playerData.Health = 50; // for one item, even if it gives some
         shop.GetComponent<PackageShop>()->shopType = InteractableItemUI::Currency::Health;
     },
     1, 0},
    {"GunlordShop", "GunlordShop", MakeCustomer, 3, 0},
    {"ArmorerShop", "ArmorerShop", MakeCustomer, 3, 0},
    {"Doctor", "PackageDoctor", MakeCustomer, 0, 0},
    {"Armorer", "PackageArmorer", MakeCustomer, 0, 0},
    {"Gunsmith", "Gunsmith", nullptr, 1, 0},
    {"InkmasterChest", "InkmasterChest", MakeCustomer},
    {"DoctorChest", "DoctorChest", MakeCustomer},
    {"VampireChest", "VampireChest", MakeCustomer},
    {"EpilogueDoctor", "EpilogueDoctor",
     [](InteractableItem& doctor) {
         MakeCustomer(doctor);
         World::FindInstance()->worldIndex = kEpilogue;
     },
     0, 0},
    {"Monk", "Monk", [](InteractableItem&) { SessionData::FindInstance()->goldenInk = 200; }, 1, 0},
    {"Devil", "Devil", nullptr, 1, 0},
    {"BlueprintChoice", "WingedBlueprint",
     [](InteractableItem& plans) {
         AllowSketch(plans);
         GameData::FindInstance()->ResetBlueprints();
     },
     0, 0},
    {"BlueprintPost", "PackageShop",
     [](InteractableItem&) {
         GameData::GetBlueprint(ItemGroup::Firearm_Rifles)->SetStatus(GameData::BlueprintStatus::hasBlueprint);
     },
     1, 0},
    {"BlueprintBuild", "Draughtswoman",
     [](InteractableItem& owl) {
         GameData::GetBlueprint(ItemGroup::Firearm_Rifles)->SetStatus(GameData::BlueprintStatus::blueprintDelivered);
         owl.Object().AddComponent<RoomClosing>()->hasBlockedEntrance = true; // after Back she would keep it shut
     }},
    {"ChestVote", "BallotChest", [](InteractableItem&) { GameOptions::FindInstance()->communityVotingDuration = 1; }},
    {"BlessingVote", "VotedBlessing",
     [](InteractableItem& ballotBox) {
         GameOptions::FindInstance()->communityVotingDuration = 1;
         SessionData::FindInstance()->goldenInk += 30;                              // less than the full price
         ballotBox.Object().AddComponent<RoomClosing>()->hasBlockedEntrance = true; // after Back it would stay shut
     },
     1, 0},
    {"Author", "Author",
     [](InteractableItem& author) {
         author.GetComponent<RoomClosing>()->hasBlockedEntrance = true; // it would pull the hero to an entrance
         CurrentRoom()->hasNPC = NPCType::MrScrivo;
         CurrentRoom()->isSketchPossible = false; // the look stays as it is set here
         CurrentRoom()->isSketchActive = World::FindInstance()->isSketchbook = true;
         GameData::FindInstance()->lastStoryVariantIdx = GameData::StoryVariant::Tutorial;
     },
     0, 0},
};

// Puts it where the first hero stands, and waits until it has noticed him.
inline Ref<InteractableItem> PutBesideHero(GameBench& game, const NpcWindow& window) {
    const Ref<InteractableItem> owner =
        game.Put<InteractableItem>(window.owner, Vec2(SessionData::FindInstance()->player->playerBottom->Position()));
    if (window.prepare) window.prepare(*owner);
    game.Until([&] { return owner->showGUI; }, 1);
    game.Frames(2);
    return owner;
}

inline Ref<InteractableItemUI> PressUse(GameBench& game, int player = 0) {
    game.Press("Use2", player);
    game.Frames(3);
    return InteractableItemUI::Shown();
}

// Death's windows have no owner: a hero who loses all health while carrying such an item opens them.
inline void FallWith(const Ref<PlatformerCharacter2D>& hero, const char* item) {
    InteractableItem::PickUpItem(InteractableItem::CreateItem(PrefabReference::GetPrefab(item), hero, true), hero, -1,
                                 false);
    hero->inventory->RecalculateModifiers();
    hero->playerData.Health = 0;
    hero->CheckIfIsDead({});
}

inline void MeetInEpilogue(GameBench& game, const char* person) {
    GameData::FindInstance()->heroStats[StatsNames::DeathsInEpilogue] = 1;
    PutBesideHero(game, {person, person});
    PressUse(game);
}

// The windows that may end the run, or that lead to another window. Each visit needs a run of its own.
struct RunWindow {
    const char* name;
    int book;
    void (*open)(GameBench&);
};

inline const RunWindow kRunWindows[] = {
    {"Resurrection", 0, [](GameBench&) { FallWith(SessionData::FindInstance()->player, "Ankh"); }},
    {"Bargain", 0, [](GameBench&) { FallWith(SessionData::FindInstance()->player, "CallingCard"); }},
    {"Bellhop", kEpilogue, [](GameBench& game) { MeetInEpilogue(game, "EpilogComicPortal_NPCS"); }},
    {"Portal", kEpilogue, [](GameBench& game) { MeetInEpilogue(game, "EpilogueWorldPortal"); }},
};

// Holds three of the menu's actions for a frame, and returns how many that were.
inline int PressAtRandom(GameBench& game) {
    constexpr std::array kActions{"Submit",       "Cancel", "HorizontalMenu",       "VerticalMenu",         "Use2",
                                  "VerticalMenu", "Pause",  "MenuAdditionalAction", "MenuAdditionalAction2"};
    const std::array chosen{RandomOf(kActions), RandomOf(kActions), RandomOf(kActions)};
    for (const char* action : chosen)
        game.Hold(action, std::string_view(action).ends_with("Menu") && Random(0, 2) ? -1 : 1);
    game.Frames(1);
    for (const char* action : chosen) game.Release(action);
    if (InteractableItemUI::Shown()) game.Frames(1);
    return int(chosen.size());
}
