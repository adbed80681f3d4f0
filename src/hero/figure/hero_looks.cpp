// How a hero looks: as its player chose, in the clothes it has found.
#include "hero/figure/hero_looks.h"

#include "combat/firearm.h"
#include "common/layers.h"
#include "common/parts/lifetimes.h"
#include "common/prefab_reference.h"
#include "common/search.h"
#include "common/world_prefab_reference.h"
#include "core/settings/game_options.h"
#include "engine/animation/animator.h"
#include "engine/render/light2d.h"
#include "engine/render/particle_system.h"
#include "engine/render/sprite_renderer.h"
#include "hero/figure/arm_rotation.h"
#include "hero/figure/head_rotation.h"
#include "hero/figure/player_sprite_replacer.h"
#include "hero/platformer_character_2d.h"
#include "npcs/inventory.h"
#include "npcs/inventory_item.h"
#include "npcs/item_info.h"
#include "presentation/lights/lit_sprites.h"
#include "ui/looks/customize_hero_ui.h"
#include "world/variants/choose_appearance.h"
#include "world/variants/choose_color.h"
#include "world/world.h"

namespace {
using Look = GameData::PlayerCustomizableType;
using Paint = GameData::PlayerColorType;
using Type = ItemInfo::ItemType;

constexpr int kHugeHead = 13; // covers whatever the hero holds up

// The figures of the special bodies, by the number of the choice. None: the usual body, perhaps with a special head.
constexpr Ref<SceneObject> PrefabReference::*kBodies[] = {
    nullptr,
    &PrefabReference::skeletonPlayerGraphic,
    nullptr,
    &PrefabReference::robotPlayerGraphic,
    &PrefabReference::jetpackerPlayerGraphic,
    nullptr,
    &PrefabReference::cthuluPlayerGraphic,
    &PrefabReference::furryPlayerGraphic,
    &PrefabReference::necroPlayerGraphic,
    &PrefabReference::roboSkullPlayerGraphic,
    &PrefabReference::devilPlayerGraphic,
    &PrefabReference::plimoPlayerGraphic,
    &PrefabReference::glassPlayerGraphic,
    &PrefabReference::dancerPlayerGraphic,
};

void Dress(const Ref<SceneObject>& figure, const char* part, int choice) {
    const Ref<SceneObject> object = figure->FindChild(part);
    if (const Ref<ChooseAppearance> looks = object ? object->GetComponent<ChooseAppearance>() : nullptr)
        looks->SetAppearance(choice);
}

Color ColorOf(const GameData& profile, Paint type, int choice) {
    const auto& palette = profile.colorsLists.at(Index(type)).colors;
    return palette.at(size_t(std::clamp(choice, 0, int(palette.size()) - 1)));
}

void PaintPart(const Ref<SceneObject>& figure, const char* part, Color color) {
    const Ref<SceneObject> object = figure->FindChild(part);
    if (const Ref<ChooseColor> paint = object ? object->GetComponent<ChooseColor>() : nullptr) paint->SetColor(color);
}

// A head is chosen on its own, and what is in the hands is no part of the body.
bool BelongsToBody(const SpriteRenderer& renderer) {
    if (renderer.Name().find("Sword") != std::string::npos || renderer.GetComponentInParent<Firearm>(kInactiveToo))
        return false;
    for (Ref<SceneObject> above = renderer.Object().Parent(); above; above = above->Parent())
        if (above->name == "Head") return false;
    return true;
}

// Visits the parts always in the same order, so that the defaults need no names.
template <class Call> void EachChangeablePart(const HeroLooks& looks, const Call& call) {
    size_t i = 0;
    for (const HeroLooks::SpritesToSwapByType& type : looks.spritesToSwapByTypeList)
        for (const HeroLooks::SpritesToSwapByElementName& element : type.elementsOfTypeToSwapByName)
            for (const Ref<SpriteRenderer>& part : element.spriteRenderersConnectedWithName)
                call(type.itemType, element.name, *part, i++);
}

void PutOn(const Ref<SceneObject>& figure, const SceneObject& looks) {
    if (!figure) return;
    std::map<std::string_view, Asset<Sprite>> sprites;
    for (const Ref<SpriteRenderer>& renderer : looks.GetComponentsInChildren<SpriteRenderer>(kInactiveToo))
        sprites[renderer->Name()] = renderer->sprite;
    for (const Ref<SpriteRenderer>& renderer : figure->GetComponentsInChildren<SpriteRenderer>(kInactiveToo))
        if (auto found = sprites.find(renderer->Name()); found != sprites.end() && BelongsToBody(*renderer))
            renderer->sprite = found->second;
}
}

// Both figures stay dressed alike, so that a change of gender doesn't undress anybody. What an item has for
// "arm_Female" comes in place of its "arm" on the female one.
void HeroLooks::TakeFigures() {
    for (const char* name : {"Graphics_MALE", "Graphics"}) {
        const Ref<SceneObject> graphics = Object().FindChild(name);
        const Ref<HeroFigure> figure = graphics ? graphics->GetComponent<HeroFigure>() : nullptr;
        if (!figure) continue;
        const bool isMale = graphics->name == "Graphics_MALE";
        (isMale ? skinColoredObjectsMale : skinColoredObjects) = figure->skin;
        (isMale ? hairColoredObjectsMale : hairColoredObjects) = figure->hair;
        customHeadGraphicTransforms.push_back(figure->customHead);
        for (const auto& [type, parts] : {std::pair(Type::Helmet, &figure->helmet),
                                          {Type::Body, &figure->body},
                                          {Type::Gloves, &figure->gloves},
                                          {Type::Shoes, &figure->shoes},
                                          {Type::Melee, &figure->melee}}) {
            SpritesToSwapByType swap{type, {}};
            for (const Ref<SpriteRenderer>& part : *parts) {
                swap.elementsOfTypeToSwapByName.push_back({part->Name(), {part}});
                if (!isMale) swap.elementsOfTypeToSwapByName.push_back({part->Name() + "_Female", {part}});
            }
            spritesToSwapByTypeList.push_back(std::move(swap));
        }
        SpritesToSwapByType onBack{Type::Melee, {}};
        for (size_t i = 0; i < figure->weaponOnBack.size(); ++i)
            onBack.elementsOfTypeToSwapByName.push_back({figure->melee.at(i)->Name(), {figure->weaponOnBack[i]}});
        spritesToSwapByTypeList.push_back(std::move(onBack));
        meleeWeaponsOnBack.push_back(figure->weaponOnBack.at(0)->Object());
    }
}

void HeroLooks::CreateCustomizationValuesList() {
    const Ref<GameData> profile = GameData::FindInstance();
    playerCustomizables = profile->playerCustomizables;
    playerCustomColors = profile->playerCustomColors;
    for (auto& choice : playerCustomizables) choice.remoteValue = 0;
    for (auto& choice : playerCustomColors) choice.remoteValue = 0;
}

void HeroLooks::StoreCustomiaztionInPlayer(const GameData::CustomizableList& customizables,
                                           const GameData::CustomColorList& colors) {
    for (size_t i = 0; i < customizables.size(); i++) playerCustomizables[i].value = customizables[i].value;
    for (size_t i = 0; i < colors.size(); i++) playerCustomColors[i].value = colors[i].value;
}

int HeroLooks::GetMPAdjustedChosenGender() const {
    const GameData::Choice gender{"", chosenGender, 2, remoteChosenGender};
    return gender.GetMPAdjustedValue(playerIndex);
}

void HeroLooks::ApplyCustomization() {
    auto chosen = [&](Look look) { return GetPlayerCustomizable(look).GetMPAdjustedValue(playerIndex); };
    if (!genderRootTransform) return;
    SwapAllGraphicsSprite(chosen(Look::Body), chosen(Look::Body));
    for (const char* part : {"Hair", "Hair_L", "Hair_S"}) Dress(genderRootTransform, part, chosen(Look::Hair));
    for (const char* part : {"Beard", "Beard_L", "Beard_S"}) Dress(genderRootTransform, part, chosen(Look::Beard));
    for (const char* part : {"HeadAdd", "HeadAdd_Light", "HeadAdd_Back"})
        Dress(genderRootTransform, part, chosen(Look::HeadAdd));
    Dress(genderRootTransform, "Paint", chosen(Look::Warpaint));
    ApplyColorCustomization(*GameData::FindInstance());
    PutOnHead(chosen(Look::Head));

    torvexSparks = CommonTools::FindAllInHierarchy(Object(), "Voltage");
    for (const Ref<SceneObject>& spark : torvexSparks) spark->SetActive(false);
    GameplayTools::SetChildrenLayers(Object(), Object().layer);
    const Ref<SceneObject> light = Object().FindChild("Light2D");
    light2D = light ? light->GetComponent<Light2D>() : nullptr;
    if (light) light->layer = kLightLayer;
    ScaleHead();
}

// Only a player-made head has a size of its own, which stays known while another head is tried on.
void HeroLooks::ScaleHead() {
    const float own = yourOwnIdx == -1 ? 1 : headScale;
    const float scale = GameData::Choice::IsOwn(playerIndex) ? own : remoteLook.headScale;
    if (headAnimator) headAnimator->Object().Parent()->SetLocalScale({scale, scale, 0});
}

void HeroLooks::PutOnHead(int choice) {
    const Ref<SceneObject> head = genderRootTransform->FindChild("Head");
    if (!head || head->ChildCount() < 2) return;
    Ref<SceneObject> worn = head->Child(0);
    const size_t gender = size_t(GetMPAdjustedChosenGender());
    if (choice >= 1 && gender < customHeadGraphicTransforms.size()) {
        const Ref<SceneObject> custom = customHeadGraphicTransforms[gender];
        const Ref<SceneObject> base = custom->FindChild("Base");
        const Ref<ChooseAppearance> looks = base ? base->GetComponent<ChooseAppearance>() : nullptr;
        if (looks && size_t(choice) < looks->sprites.size() && looks->sprites[size_t(choice)]) worn = custom;
        constexpr std::tuple<const char*, int, int> kOrders[] = {
            {"Base", 20, 61}, {"Light", 24, 65}, {"Blood", 22, 62}};
        for (const auto& [name, order, hugeOrder] : kOrders)
            if (const Ref<SceneObject> part = custom->FindChild(name))
                part->GetComponent<SpriteRenderer>()->order = choice == kHugeHead ? hugeOrder : order;
        for (const Ref<SceneObject>& part : custom->Children())
            if (const Ref<ChooseAppearance> each = part->GetComponent<ChooseAppearance>()) each->SetAppearance(choice);
        const Asset<Sprite> none, &own = yourOwnIdx == -1 ? none : yourOwnHead;
        if (const Asset<Sprite>& drawn = GameData::Choice::IsOwn(playerIndex) ? own : remoteLook.head; looks && drawn) {
            base->GetComponent<SpriteRenderer>()->sprite = drawn;
            worn = custom;
        }
    }
    const bool isDefault = worn == head->Child(0);
    SetShown(head->Child(0), isDefault);
    SetShown(head->Child(1), !isDefault);
    SetShown(worn, true);
    bloodOnFace = (isDefault ? genderRootTransform : worn)->FindChild("Blood");
    headAnimator = worn->GetComponentInChildren<Animator>(kInactiveToo);
}

void HeroLooks::SetYourOwnHead(const Asset<Sprite>& head, int id) {
    yourOwnHead = head;
    yourOwnIdx = id;
    isCustomHeadActive = true;
    GetPlayerCustomizable(Look::Head).value = GameData::FindInstance()->standardHeadCount;
    ApplyCustomization();
}

void HeroLooks::SwapAllGraphicsSprite(int, int bodyCustommizationValue) {
    const Ref<GameData> profile = GameData::FindInstance();
    const Ref<PrefabReference> templates = PrefabReference::GetInstance();
    GameData::Choice& skinChoice = GetPlayerCustomColor(Paint::Skin);
    const bool isOwn = GameData::Choice::IsOwn(playerIndex); // the profile keeps nothing of another player's look
    int& skin = isOwn ? skinChoice.value : skinChoice.remoteValue;
    const auto special =
        size_t(bodyCustommizationValue) < std::size(kBodies) ? kBodies[bodyCustommizationValue] : nullptr;
    customBody = special != nullptr;
    if (!customBody) {
        skin = GetPlayerCustomColor(Paint::SavedSkin).GetMPAdjustedValue(playerIndex);
        if (isOwn) profile->playerCustomColors.at(Index(Paint::Skin)).value = skin;
    }
    if (customBody && yourOwnIdx == -1) skin = CustomizeHeroUI::initialSkinColorsCount - 1;

    if (templates) {
        const Ref<SceneObject> looks = special                            ? *templates.*special
                                       : GetMPAdjustedChosenGender() == 1 ? templates->femalePlayerGraphics
                                                                          : templates->malePlayerGraphics;
        for (const char* figure : {"Graphics_MALE", "Graphics"})
            if (looks) PutOn(Object().FindChild(figure), *looks);
    }
    playerDefaultsItems.clear();
    GetDefaultPlayerItems();
    if (fxGroundDash) {
        fxGroundDash->Clear();
        fxGroundDash->Stop();
    }
    const Ref<SessionData> session = SessionData::FindInstance();
    if (session && session->IsCoOp()) session->OverrideDefaultBodyLookWithCoopColored();
}

void HeroLooks::ApplyColorCustomization(const GameData& profile) {
    auto chosen = [&](Paint type) {
        return ColorOf(profile, type, GetPlayerCustomColor(type).GetMPAdjustedValue(playerIndex));
    };
    Guard(this, "its colours", [&] {
        for (const auto* parts : {&hairColoredObjects, &hairColoredObjectsMale})
            for (const Ref<ChooseColor>& part : *parts) part->SetColor(chosen(Paint::Hair));
        const bool isOwn = GameData::Choice::IsOwn(playerIndex);
        const Color skin = isOwn || !remoteLook.skin ? chosen(Paint::Skin) : *remoteLook.skin;
        if (GetPlayerCustomColor(Paint::Skin).GetMPAdjustedValue(playerIndex) != -1) {
            customHeadSkinColor = skin;
            for (const auto* parts : {&skinColoredObjects, &skinColoredObjectsMale})
                for (const Ref<ChooseColor>& part : *parts) part->SetColor(skin);
        }
        PaintPart(genderRootTransform, "Hand_02", skin);
        PaintPart(genderRootTransform, "Paint", chosen(Paint::Warpaint));
        PaintPart(genderRootTransform, "Eyes_Makeup", chosen(Paint::Makeup));
        PaintPart(genderRootTransform, "Mouth", chosen(Paint::Lipstick));
    });
}

void HeroLooks::GetDefaultPlayerItems() {
    if (!playerDefaultsItems.empty()) return;
    EachChangeablePart(*this, [&](Type, const std::string& name, SpriteRenderer& part, size_t) {
        playerDefaultsItems.push_back({name, PlayerSpriteReplacer::Usual(part.sprite)});
    });
}

void HeroLooks::SetItemsToDefaults() {
    GetDefaultPlayerItems();
    if (genderRootTransform)
        for (const char* part : {"Hair", "HeadAdd"}) SetShown(genderRootTransform->FindChild(part), true);
    SetNeckleceActive(true);
    if (customBody) {
        const int body = GetPlayerCustomizable(Look::Body).GetMPAdjustedValue(playerIndex);
        SwapAllGraphicsSprite(body, body);
        return;
    }
    EachChangeablePart(*this, [&](Type, const std::string& name, SpriteRenderer& part, size_t i) {
        part.sprite = playerDefaultsItems.at(i).sprite;
        const Ref<Animator> blade = name == "Sword_01_Blood" ? part.GetComponent<Animator>() : nullptr;
        if (blade && blade->IsActiveAndEnabled()) blade->CrossFade("Idle", 0);
    });
}

std::vector<Ref<SpriteRenderer>> HeroLooks::GetSpritesToSwapByName(std::string_view name,
                                                                   ItemInfo::ItemType itemType) const {
    std::vector<Ref<SpriteRenderer>> found;
    for (const SpritesToSwapByType& type : spritesToSwapByTypeList)
        for (const SpritesToSwapByElementName& part : type.elementsOfTypeToSwapByName)
            if (type.itemType == itemType && part.name == name)
                found.insert(found.end(), part.spriteRenderersConnectedWithName.begin(),
                             part.spriteRenderersConnectedWithName.end());
    return found;
}

// Notes how the hero looks without items: a hat or gloves that he wears at that moment are no part of it. Two heroes
// have colours of their own, unless a special body tells them apart.
void HeroLooks::OverridePlayerDefaultBodyLookWithCoopColored() {
    if (customBody) return;
    GetDefaultPlayerItems();
    const SessionData& session = *SessionData::FindInstance();
    const bool areAlike = session.IsCoOp() && std::ranges::none_of(session.activePlayers,
                                                                   [](const auto& hero) { return hero->customBody; });
    const size_t look = areAlike ? size_t(playerIndex) + 1 : 0;
    if (look >= defaultBodyLookList.size()) return;
    defaultBodyLookList[look]->AssignItemByType(Hero(), Type::Body);
    EachChangeablePart(*this, [&](Type type, const std::string&, SpriteRenderer& part, size_t i) {
        if (type == Type::Body) playerDefaultsItems.at(i).sprite = part.sprite;
    });
    for (const Ref<InventoryItem>& worn : Hero().inventory->inventoryItems) // the vest goes over it again
        if (worn && worn->GetComponent<ItemInfo>()->itemType == Type::Body) worn->AssignItemByType(Hero(), Type::Body);
}

void HeroLooks::SetNeckleceActive(bool enabled) {
    const Ref<SceneObject> figure = genderRootTransform ? genderRootTransform : Ref<SceneObject>(Object());
    for (const char* part : {"Wisor01", "Wisor02", "Wisor03"}) SetShown(figure->FindChild(part), enabled);
}

// Finds the figure of the chosen gender, which is the one that is shown.
void HeroLooks::FindFigure() {
    using enum GameData::PlayerCustomizableType;
    if (genderRootTransform) genderRootTransform->SetActive(false);
    const Ref<GameData> data = GameData::FindInstance();
    if (hasBeenInitialized)
        chosenGender = GetPlayerCustomizable(Gender).GetMPAdjustedValue(playerIndex);
    else if (data)
        chosenGender = data->playerCustomizables.at(Index(Gender)).value;
    genderRootTransform = Object().FindChild(GetMPAdjustedChosenGender() == 1 ? "Graphics" : "Graphics_MALE");
    if (!genderRootTransform) return;
    genderRootTransform->SetActive(true);
    anim = genderRootTransform->GetComponent<Animator>();
    const Ref<SceneObject> upperBody = genderRootTransform->FindChild("UpperBody");
    upperBodyAnimator = upperBody ? upperBody->GetComponentInChildren<Animator>(kInactiveToo) : nullptr;
    if (Ref<SceneObject> head = genderRootTransform->FindChild("Head"); head && head->ChildCount() > 0)
        headAnimator = head->Child(0)->GetComponentInChildren<Animator>(kInactiveToo);
    for (const Ref<ArmRotation>& arm : GetComponentsInChildren<ArmRotation>(kInactiveToo)) arm->upperBody = upperBody;
    headRotation = genderRootTransform->GetComponentInChildren<HeadRotation>(kInactiveToo);
    arm1UpperBodyGroup = genderRootTransform->FindChild("R1");
    doubleHandWeaponUpperBodyGroup = genderRootTransform->FindChild("DHW");
    doubleWeaponUpperBodyGroup = genderRootTransform->FindChild("DoubleWeapon");
}

void HeroLooks::ReplaceSpritesDefault() {
    if (lightingValueSet != GameOptions::dynamicLightsQualityValue)
        FollowLightQuality(Object(), lightingValueSet,
                           PrefabReference::GetInstance()->SpritesDefaultWithLightingPlayersCopy);
}
COMPONENT(HeroFigure)
COMPONENT(HeroLooks)
