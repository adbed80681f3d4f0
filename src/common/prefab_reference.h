/*
 * Declares one component that collects references to content, so that other code can reach them
 * through GetInstance, or ask GetPrefab for a template by name. Created keeps its object across
 * scene changes; Start then fills the pools for the drops and a few effects, writes the drops'
 * pool indices back into the fields and makes the live instance for consumables. Until Start has
 * run, those indices and that instance are not ready to use.
 */
#pragma once
#include "common/types/damage_info.h"
#include "engine/objects/component.h"
#include "engine/render/material.h"

// Declarations are enough for the references below, and keep this header light to include. Code
// that uses the members of such a part must include the part's own header.
class BasicNpcPackage;
class BulletDistortion;
class ChallengeReward;
class DoctorChest;
class GeneralChest;
class InkmasterChest;
class InteractableItem;
class Light2D;
class NinjaChest;
class PackageBlueprintUnlock;
class PackageChallengeMixer;
class PackageChallengeTwitch;
class PackageChestMixer;
class PackageChestTwitch;
class PackageCombo;
class PackageDevil;
class PackageGeneral;
class PackageGeneralPageChallenge;
class PackageGunlordShop;
class PackageMonk;
class PackageNinja;
class PackageNinjaChallenge;
class PackageShop;
class PoolableObject;
class SecretEntrance;
class SketchBlueprint;
class SoundTrigger;
class SpawnConsumablesOnDestroy;
class TiledSRContainer;
class VampireChest;

// The registry of templates, sounds and materials that are used all over the game; other templates are looked up by
// name. It lives as long as the program, and fills the pool with what every run needs.
class PrefabReference : public Component {
public:
    struct PrefabPoolIndexPair {
        Ref<SceneObject> prefab;
        // Stays at -1 if the template is empty or there was no pool when Start ran; otherwise it
        // is what the pool returned for the template.
        int poolIndex = -1;
        FIELDS(prefab, poolIndex)
    };
    // An entry names its weapon itself, so its place in the list needs no meaning.
    struct WeaponSounds {
        WeaponType weaponType = WeaponType::NotSet;
        Ref<SoundTrigger> reloadSoundTrigger, shotSoundTrigger;
        FIELDS(weaponType, reloadSoundTrigger, shotSoundTrigger)
    };

    Ref<SceneObject> lightSourcePrefab, additiveLightSourcePrefab, lightShaftsGroupPrefab;
    Ref<SceneObject> eliteEnemyHealthBar, eliteEnemyBackground, eliteEnemyAmmoAddon;
    // Start pools these three through PoolDrop, which also reads each template's Collectible to
    // find the effects that go with it.
    PrefabPoolIndexPair goldenInk, regularInk, healthOrb; // drops
    Ref<SecretEntrance> secretEntrance;
    std::vector<Ref<SceneObject>> secretBorderAddons;

    // Start makes no instances of the templates from here to challengeReward.
    Ref<SceneObject> package; // the plain package, which holds the catalogue of all items
    // A reference typed as a component points at that part of a template; its Object() is the
    // template as a whole.
    Ref<BasicNpcPackage> packageDoc;
    Ref<InteractableItem> packageArmorer;
    Ref<PackageShop> packageShop;
    Ref<InteractableItem> packageGunlord;
    Ref<InkmasterChest> inkmasterChest;
    Ref<DoctorChest> doctorChest;
    Ref<PackageCombo> packageCombo;
    Ref<PackageGeneral> packageGeneral;
    Ref<PackageMonk> packageMonk;
    Ref<GeneralChest> generalChest;
    Ref<VampireChest> vampireChest;
    Ref<PackageDevil> packageDevil;
    Ref<PackageNinja> packageNinja;
    Ref<PackageNinjaChallenge> packageNinjaChallenge;
    Ref<PackageGeneralPageChallenge> packageGeneralPageChallenge;
    Ref<NinjaChest> ninjaChest;
    Ref<PackageBlueprintUnlock> packageFateSketch;
    Ref<PackageGunlordShop> packageGunlordShop;
    Ref<SketchBlueprint> packageInkmasterUnlocker;
    Ref<PackageChestTwitch> twitchPackage;
    Ref<PackageChestMixer> mixerPackage;
    Ref<PackageChallengeTwitch> twitchChallengePackage;
    Ref<PackageChallengeMixer> mixerChallengePackage;
    Ref<ChallengeReward> challengeReward;

    Ref<BulletDistortion> PlayerBulletDistortion;
    Ref<Light2D> PlayerGunLight2D, meleeHitLight2D;
    // Start pools 10 instances of explosionLight, but none of sketchPackageShowParticles.
    Ref<PoolableObject> explosionLight, sketchPackageShowParticles;
    // The position in the list stands for the kind, counted from 0, so index 2 is ice. Keep the
    // order when adding a kind.
    std::vector<Ref<SceneObject>> superGrenadeExplosionParticles; // normal, fire, ice, poison

    // The camera gives its light texture to the materials named Copy.
    Asset<Material> SpritesDefault, SpritesDefaultWithLighting, SpritesDefaultWithLightingCopy,
        SpritesDefaultWithLightingEnemies, SpritesDefaultWithLightingEnemiesCopy, SpritesDefaultWithLightingPlayers,
        SpritesDefaultWithLightingPlayersCopy;

    Ref<SoundTrigger> soundImpactStone, soundImpactDirt, playerGrenadeBounce, soundTriggerPackageOpen,
        soundTriggerPackageScreenActivate, soundTriggerPackageScreenHover, soundTriggerPackageScreenEnter,
        soundTriggerMenuCursorDown, soundTriggerMenuCursorUp, soundTriggerCollectConsumable, soundTriggerCursorUp,
        soundTriggerCursorDown, soundTriggerMenuSpace, soundTriggerMenuEscape, soundTriggerMenuPlay,
        soundTriggerMenuPlayGame, soundTriggerMenuUpgradeHeroTab, soundTriggerCutsceneFrameEnd;
    std::vector<WeaponSounds> weaponSoundList;

    // The heroes' figures to choose from.
    Ref<SceneObject> malePlayerGraphics, femalePlayerGraphics, skeletonPlayerGraphic, cthuluPlayerGraphic,
        jetpackerPlayerGraphic, robotPlayerGraphic, furryPlayerGraphic, necroPlayerGraphic, roboSkullPlayerGraphic,
        devilPlayerGraphic, plimoPlayerGraphic, glassPlayerGraphic, dancerPlayerGraphic;

    Ref<SceneObject> rarityPrefab; // the mark on an item's icon
    // The order of its `objects` must match the indices that the rooms' proxies hold.
    Ref<TiledSRContainer> tiledSRContainer;
    // Set by Start, and empty if the content has no ConsumablesPrefab, so check it before use.
    Ref<SpawnConsumablesOnDestroy> spawnConsumablesOnDestroyInstance; // the live instance, not a template
    // The list leaves out the three Copy materials, and spawnConsumablesOnDestroyInstance, which
    // Start sets. A new field that content fills has to be named here as well as declared above.
    FIELDS(lightSourcePrefab, additiveLightSourcePrefab, lightShaftsGroupPrefab, eliteEnemyHealthBar,
           eliteEnemyBackground, eliteEnemyAmmoAddon, goldenInk, regularInk, healthOrb, secretEntrance,
           secretBorderAddons, package, packageDoc, packageArmorer, packageShop, packageGunlord, inkmasterChest,
           doctorChest, packageCombo, packageGeneral, packageMonk, generalChest, vampireChest, packageDevil,
           packageNinja, packageNinjaChallenge, packageGeneralPageChallenge, ninjaChest, packageFateSketch,
           packageGunlordShop, packageInkmasterUnlocker, twitchPackage, mixerPackage, twitchChallengePackage,
           mixerChallengePackage, challengeReward, PlayerBulletDistortion, PlayerGunLight2D, meleeHitLight2D,
           explosionLight, sketchPackageShowParticles, superGrenadeExplosionParticles, SpritesDefault,
           SpritesDefaultWithLighting, SpritesDefaultWithLightingEnemies, SpritesDefaultWithLightingPlayers,
           soundImpactStone, soundImpactDirt, playerGrenadeBounce, soundTriggerPackageOpen,
           soundTriggerPackageScreenActivate, soundTriggerPackageScreenHover, soundTriggerPackageScreenEnter,
           soundTriggerMenuCursorDown, soundTriggerMenuCursorUp, soundTriggerCollectConsumable, soundTriggerCursorUp,
           soundTriggerCursorDown, soundTriggerMenuSpace, soundTriggerMenuEscape, soundTriggerMenuPlay,
           soundTriggerMenuPlayGame, soundTriggerMenuUpgradeHeroTab, soundTriggerCutsceneFrameEnd, weaponSoundList,
           malePlayerGraphics, femalePlayerGraphics, skeletonPlayerGraphic, cthuluPlayerGraphic, jetpackerPlayerGraphic,
           robotPlayerGraphic, furryPlayerGraphic, necroPlayerGraphic, roboSkullPlayerGraphic, devilPlayerGraphic,
           plimoPlayerGraphic, glassPlayerGraphic, dancerPlayerGraphic, rarityPrefab, tiledSRContainer)
    NEEDS("templates: StunStars BloodDebris_02 ConsumablesPrefab?")

    static inline Ref<PrefabReference> instance;
    // The first call searches for the registry, inactive objects included, and later calls return
    // the same one until it is destroyed. The result is empty if none is found.
    static Ref<PrefabReference> GetInstance();
    // Any template of the content. A missing one is empty, and logs an error unless a NEEDS marks it as optional.
    static Ref<SceneObject> GetPrefab(std::string_view name);

    void Created() override;
    // Needs the object pool to exist already: without one, Effects::Prepare does nothing and the
    // drops get no pool index.
    void Start() override;
    void Destroyed() override;
};
