/*
 * Writes the state of a run as text, so that two states can be compared as strings. DescribeRun
 * joins the run's totals with the lines of DescribeHero and DescribeRoom, while DescribeTeam and
 * DescribeRoomLeft write a narrower choice for two devices. The small tests, such as IsToBeBeaten,
 * ShopOf and IsPutAway, leave out what may differ without the run being different. Enemies and
 * gear pass through sorted sets, because a mere change of order must not look like a difference.
 * Whoever adds a value here must make sure that it survives storing or is the same on both
 * devices.
 */
#include "devtools/describe_run.h"

#include "combat/damageable_object_enemy.h"
#include "combat/firearm.h"
#include "combat/player_weapon_controller.h"
#include "common/current.h"
#include "common/texts.h"
#include "engine/log.h"
#include "hero/platformer_character_2d.h"
#include "hero/powers/granades.h"
#include "npcs/inventory.h"
#include "npcs/inventory_item.h"
#include "npcs/shops/package_epilogue_shop.h"
#include "world/variants/replaceable_enemy.h"
#include "world/world.h"

#include <set>

namespace {
// A continued hero has an empty blessing of each kind that he had none of, so items without an effect are left out.
std::string DescribeItems(const Inventory& inventory) {
    // Items with 2, 0 and 3 properties give "2 with effects 5": the empty one is not counted.
    size_t items = 0, effects = 0;
    for (const Ref<InventoryItem>& item : inventory.inventoryItems) {
        const size_t count = item->GetComponent<ItemInfo>()->properties.size();
        if (count > 0) ++items;
        effects += count;
    }
    return Join(items, " with effects ", effects);
}

std::string DescribeHero(const PlatformerCharacter2D& hero) {
    // The position goes through Vec2 so that its depth drops out of the text. The hero must have a
    // gun in hand and a Granades component, since both are read without a test.
    return Join("hero at ", CommonTools::ToStringCultureInvariant(Vec3(Vec2(hero.Position()))), " health ",
                hero.playerData.Health, " of ", hero.playerData.MaxHealth, " gun ", GunInHand(hero)->damage, " items ",
                DescribeItems(*hero.inventory), " grenades ", hero.GetComponent<Granades>()->availableUsages, " super ",
                hero.GetComponent<Granades>()->superGrenadeActive, " teleports ", hero.teleportUsagesCounter, '\n');
}

// A room's list also has the others, but only from when the heroes leave until the room is set up or entered again.
// A lift's gunner is in no record of a room.
bool IsToBeBeaten(const Ref<DamageableObjectEnemy>& enemy) {
    // An entry that is null gives false, so callers may pass a room's list as it is and use the
    // enemy after this test.
    if (!enemy || enemy->isDead || enemy->isSpawn || enemy->isPlatfromEnemy) return false;
    const DamageSource kind = enemy->damageInfo.source;
    return !DamageInfo::IsPassiveObject(kind) && kind != DamageSource::W03SmallShieldDrone;
}

// Returns no shop where there is nothing left. The epilogue's shops draw their gifts anew until one is taken.
Ref<PackageShop> ShopOf(const Level& room) {
    const Ref<PackageShop> shop = room.visitedPackage ? room.visitedPackage->GetComponent<PackageShop>() : nullptr;
    if (!shop || shop->emptyShop) return nullptr;
    const Ref<PackageEpilogueShop> giver = shop->GetComponent<PackageEpilogueShop>();
    const bool drawsAnew = giver && giver->epilogueShop;
    return drawsAnew ? nullptr : shop;
}

std::string DescribeEnemy(const DamageableObjectEnemy& enemy) {
    // Such an enemy is written as its name and a colon with nothing behind, so health that it has
    // lost makes no difference to the text.
    const bool standsAsDrawn = bool(enemy.GetComponentInParent<IrreplaceableEnemy>(kInactiveToo)); // with full health
    return Join(NameOf(enemy.damageInfo.source), ':', standsAsDrawn ? "" : std::to_string(enemy.Health));
}

std::string DescribeRoom(const Level& room) {
    std::string text =
        Join(room.description.name, ToJson(room.gridPosition), ToJson(room.areEntrancesDisabled), room.wasVisited,
             room.canFastTravel, room.isExitLevel, room.secretOpened, room.isSketchActive);
    if (!room.wasVisited) return text + '\n'; // its layout and enemies are chosen anew
    // Two enemies of one kind with equal health make equal entries. A multiset keeps both, where a
    // plain set would hide that one of them is missing.
    std::multiset<std::string> things;        // sorted, since their order says nothing
    for (const auto& [chooser, variant] : room.chosenVariants) things.insert(Join(chooser, '=', variant));
    for (const Ref<DamageableObjectEnemy>& enemy : room.enemiesOnLevel) {
        if (!IsToBeBeaten(enemy)) continue;
        // The enemy's own switch is asked, not whether it is active in the scene, because
        // everything in a sleeping room is off and would seem to have given way.
        const bool gaveWayToTrap = room.forceNoEnemies && !enemy->Object().IsActiveSelf();
        if (!gaveWayToTrap) things.insert(DescribeEnemy(*enemy));
    }
    if (const Ref<PackageShop> shop = ShopOf(room))
        things.insert(Join("shop", ToJson(shop->itemsPrices), ToJson(shop->isItemAvaiable)));
    for (const std::string& thing : things) text += ' ' + thing;
    return text + '\n';
}

// The story or a trap may have put a whole group of the room's enemies away. All of it is off while the room sleeps.
bool IsPutAway(const SceneObject& enemy) {
    // The topmost object is never tested, as the loop ends at the group that has no parent. For an
    // enemy in a group under the root, only the group's switch counts; an enemy directly under the
    // root gives false. The enemy's own switch isn't looked at either.
    for (Ref<SceneObject> group = enemy.Parent(); group && group->Parent(); group = group->Parent())
        if (!group->IsActiveSelf()) return true;
    return false;
}

std::string DescribePiece(const ItemInfo& item) {
    std::string text = ' ' + item.nameOfItem;
    // Effects are given by name without their values, so a piece with two of them reads as its
    // name, then a plus sign and a name for each.
    for (const ItemInfo::Property& effect : item.properties)
        if (effect.modifier != Modifier::ArmorDamage) text += '+' + NameOf(effect.modifier);
    return text;
}

// Names what a hero wears and carries, in alphabetical order.
std::string DescribeGear(const PlatformerCharacter2D& hero) {
    std::multiset<std::string> gear;
    for (const Ref<InventoryItem>& item : hero.inventory->inventoryItems) {
        if (!item) continue;
        const ItemInfo& info = *item->GetComponent<ItemInfo>();
        // A gun without effects still counts as gear; only other items are dropped when they have
        // no properties.
        const bool isEmptyBlessing = info.properties.empty() && !item->GetComponent<Firearm>();
        if (!isEmptyBlessing) gear.insert(DescribePiece(info));
    }
    const PlayerWeaponController& hands = *hero.playerWeaponController;
    for (const auto* guns : {&hands.firearms, &hands.firearmsInBackpack})
        for (const Ref<Firearm>& gun : *guns)
            if (gun) gear.insert(DescribePiece(*gun->GetComponent<ItemInfo>()));
    std::string text;
    for (const std::string& piece : gear) text += piece;
    return text;
}
}

std::string DescribeTeam() {
    const SessionData& run = *SessionData::FindInstance();
    std::string text = "bosses left";
    for (const World::Room& room : World::FindInstance()->RoomsOfGrid())
        if (room->HasBoss()) text += ' ' + NameOf(room->chosenBoss);
    text += Join("\ngold ", run.goldenInk);
    // Heroes are numbered from one in the text, so playerIndex 0 reads "hero 1".
    for (const Ref<PlatformerCharacter2D>& hero : run.activePlayers)
        text += Join("\nhero ", hero->playerIndex + 1, " health ", hero->playerData.Health, " of ",
                     hero->playerData.MaxHealth, "\nhero ", hero->playerIndex + 1, " gear", DescribeGear(*hero));
    return text;
}

std::string DescribeRoomLeft(const Level& room) {
    std::string variants, offers, enemies;
    for (const auto& [chooser, variant] : room.chosenVariants) variants += Join(' ', chooser, '=', variant);
    // Needs the room's scene to be still loaded. Inactive objects are searched, too, since the
    // room may be switched off once the heroes have left it. Items without a ui are skipped.
    for (const Ref<InteractableItem>& item : FindAllIn<InteractableItem>(*room.loadedScene, Inactive::Include))
        if (item->ui) offers += Join(' ', item->Class().name, ':', item->ToJson());
    std::set<std::string> alive; // sorted, since their order says nothing
    for (const Ref<DamageableObjectEnemy>& enemy : room.enemiesOnLevel) {
        // Stricter than DescribeRoom: with forceNoEnemies no enemy counts as left, and one in a
        // group that was put away doesn't either. The entry has the enemy's objectID instead of
        // its health, so it tells which enemies are alive but not how badly they are hurt.
        const bool isLeft = !room.forceNoEnemies && IsToBeBeaten(enemy) && !IsPutAway(enemy->Object());
        if (isLeft) alive.insert(Join(' ', enemy->objectID, ':', NameOf(enemy->damageInfo.source)));
    }
    for (const std::string& enemy : alive) enemies += enemy;
    return Join("variants", variants, "\noffers", offers, "\nenemies", enemies);
}

std::string DescribeRun() {
    const World& world = *World::FindInstance();
    const SessionData& run = *SessionData::FindInstance();
    // Needs a current level, whose place in the grid belongs to the first line.
    std::string text =
        Join(world.GetCurrentSessionProgress(), " in ", ToJson(world.currentLevel->gridPosition), " gold ",
             run.goldenInk, " ink ", GameData::FindInstance()->ink(), " kills ",
             run.heroStats[StatsNames::OnPageEnemiesKilled], " rooms seen ", run.heroStats[StatsNames::LevelsVisited],
             " level ", GameData::FindInstance()->playerHeroLevel(), '\n', ToJson(world.wasLevelFragmentVisited), '\n');
    for (const Ref<PlatformerCharacter2D>& hero : run.activePlayers) text += DescribeHero(*hero);
    for (const World::Room& room : world.RoomsOfGrid()) text += DescribeRoom(*room);
    return text;
}
