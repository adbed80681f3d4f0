// How a hero looks: as its player chose, in the clothes it has found.
#include "hero/figure/hero_looks.h"

#include "combat/firearm.h"
#include "common/layers.h"
#include "common/parts/lifetimes.h"
#include "common/prefab_reference.h"
#include "common/search.h"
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

namespace {
using Look = GameData::PlayerCustomizableType;
using Paint = GameData::PlayerColorType;
using Type = ItemInfo::ItemType;

constexpr const char *kMaleFigure = "Graphics_MALE", *kFemaleFigure = "Graphics"; // children of the hero

constexpr int kHugeHead = 13; // covers whatever the hero holds up
struct HeadPart {
    const char* name;
    int order, orderOfHuge;
};
constexpr HeadPart kHeadParts[] = {{"Base", 20, 61}, {"Light", 24, 65}, {"Blood", 22, 62}};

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

// Gives the parts with these names the look of that number. Not every figure has all of them.
void Dress(const SceneObject& figure, std::initializer_list<const char*> parts, int choice) {
    for (const char* name : parts) {
        const Ref<SceneObject> part = figure.FindChild(name);
        const Ref<ChooseAppearance> looks = part ? part->GetComponent<ChooseAppearance>() : nullptr;
        if (looks) looks->SetAppearance(choice);
    }
}

Color ColorOf(const GameData& profile, Paint type, int choice) {
    const auto& palette = profile.colorsLists.at(Index(type)).colors;
    return palette.at(size_t(std::clamp(choice, 0, int(palette.size()) - 1)));
}

void PaintPart(const SceneObject& figure, const char* name, Color color) {
    const Ref<SceneObject> part = figure.FindChild(name);
    const Ref<ChooseColor> paint = part ? part->GetComponent<ChooseColor>() : nullptr;
    if (paint) paint->SetColor(color);
}

void PaintAll(const std::vector<Ref<ChooseColor>>& parts, Color color) {
    for (const Ref<ChooseColor>& part : parts) part->SetColor(color);
}

// A head is chosen on its own, and what is in the hands is no part of the body.
bool BelongsToBody(const SpriteRenderer& part) {
    const bool isSword = part.Name().find("Sword") != std::string::npos;
    if (isSword || part.GetComponentInParent<Firearm>(kInactiveToo)) return false;
    for (Ref<SceneObject> above = part.Object().Parent(); above; above = above->Parent())
        if (above->name == "Head") return false;
    return true;
}

// A part of the figures that items of that type can change.
struct ChangeablePart {
    Type type;
    std::string name;
    Ref<SpriteRenderer> picture;
};

// Lists all parts of the figures that items can change, always in the same order. So `playerDefaultsItems`, which holds
// a picture for each, has the same indexes.
std::vector<ChangeablePart> ChangeableParts(const HeroLooks& looks) {
    std::vector<ChangeablePart> parts;
    for (const HeroLooks::SpritesToSwapByType& type : looks.spritesToSwapByTypeList)
        for (const HeroLooks::SpritesToSwapByElementName& element : type.elementsOfTypeToSwapByName)
            for (const Ref<SpriteRenderer>& picture : element.spriteRenderersConnectedWithName)
                parts.push_back({type.itemType, element.name, picture});
    return parts;
}

void WipeBlade(const SpriteRenderer& blood) {
    const Ref<Animator> animation = blood.GetComponent<Animator>();
    if (animation && animation->IsActiveAndEnabled()) animation->CrossFade("Idle", 0);
}

bool IsSpecialBody(int choice) {
    return size_t(choice) < std::size(kBodies) && kBodies[size_t(choice)];
}

Ref<SceneObject> BodyTemplate(int choice, bool isFemale) {
    const Ref<PrefabReference> templates = PrefabReference::GetInstance();
    if (!templates) return nullptr;
    if (IsSpecialBody(choice)) return templates.Get()->*kBodies[size_t(choice)];
    return isFemale ? templates->femalePlayerGraphics : templates->malePlayerGraphics;
}

// Gives the parts of the figure's body the pictures of the parts of `body` that are called like them.
void PutOnBody(const SceneObject& figure, const SceneObject& body) {
    std::map<std::string_view, Asset<Sprite>> pictures;
    for (const Ref<SpriteRenderer>& part : body.GetComponentsInChildren<SpriteRenderer>(kInactiveToo))
        pictures[part->Name()] = part->sprite;
    for (const Ref<SpriteRenderer>& part : figure.GetComponentsInChildren<SpriteRenderer>(kInactiveToo)) {
        const auto picture = pictures.find(part->Name());
        if (picture != pictures.end() && BelongsToBody(*part)) part->sprite = picture->second;
    }
}

// Lists the parts of a figure that items of a type change, by the names under which an item has their pictures. For the
// female figure it may have two. They are put on in this order, so that the one made for her stays.
HeroLooks::SpritesToSwapByType PartsChangedBy(Type type, const std::vector<Ref<SpriteRenderer>>& parts, bool isMale) {
    HeroLooks::SpritesToSwapByType changed{type, {}};
    for (const Ref<SpriteRenderer>& part : parts) {
        changed.elementsOfTypeToSwapByName.push_back({part->Name(), {part}});
        if (!isMale) changed.elementsOfTypeToSwapByName.push_back({part->Name() + "_Female", {part}});
    }
    return changed;
}

// The weapon on the back changes with the one in the hand. Items know its parts by the names of those, which a figure
// lists in the same order.
HeroLooks::SpritesToSwapByType PartsOfWeaponOnBack(const HeroFigure& figure) {
    HeroLooks::SpritesToSwapByType changed{Type::Melee, {}};
    for (size_t i = 0; i < figure.weaponOnBack.size(); ++i)
        changed.elementsOfTypeToSwapByName.push_back({figure.melee.at(i)->Name(), {figure.weaponOnBack[i]}});
    return changed;
}
}

// Both figures stay dressed alike, so that a change of gender doesn't undress anybody. The male one comes first,
// because SpecialHead looks up the heads by the number of the gender, which is 0 for him.
void HeroLooks::TakeFigures() {
    for (const char* name : {kMaleFigure, kFemaleFigure})
        if (const Ref<HeroFigure> figure = FindOn<HeroFigure>(Object(), name)) TakeFigure(*figure);
}

// Adds what can change on one of the two figures to the hero's lists.
void HeroLooks::TakeFigure(const HeroFigure& figure) {
    const bool isMale = figure.Object().name == kMaleFigure;
    (isMale ? skinColoredObjectsMale : skinColoredObjects) = figure.skin;
    (isMale ? hairColoredObjectsMale : hairColoredObjects) = figure.hair;
    customHeadGraphicTransforms.push_back(figure.customHead);
    ListPartsForItems(figure, isMale);
    meleeWeaponsOnBack.push_back(figure.weaponOnBack.at(0)->Object());
}

void HeroLooks::ListPartsForItems(const HeroFigure& figure, bool isMale) {
    spritesToSwapByTypeList.push_back(PartsChangedBy(Type::Helmet, figure.helmet, isMale));
    spritesToSwapByTypeList.push_back(PartsChangedBy(Type::Body, figure.body, isMale));
    spritesToSwapByTypeList.push_back(PartsChangedBy(Type::Gloves, figure.gloves, isMale));
    spritesToSwapByTypeList.push_back(PartsChangedBy(Type::Shoes, figure.shoes, isMale));
    spritesToSwapByTypeList.push_back(PartsChangedBy(Type::Melee, figure.melee, isMale));
    spritesToSwapByTypeList.push_back(PartsOfWeaponOnBack(figure));
}

// Gives the hero a copy of the profile's choices. Those of a friend (`remoteValue`) come from his device later.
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

// Shows all that was chosen for the hero.
void HeroLooks::ApplyCustomization() {
    if (!genderRootTransform) return;
    SwapAllGraphicsSprite(ChoiceOf(Look::Body)); // before the colours, because a special body has a skin of its own
    DressUsualHead(*genderRootTransform);
    ApplyColorCustomization(*GameData::FindInstance());
    PutOnHead(ChoiceOf(Look::Head)); // the usual one, or another in its place
    ScaleHead();
    FindSparksOfShield();
    PutOnLayers();
}

// Returns the number of what was chosen for this hero, on the device on which he is played.
int HeroLooks::ChoiceOf(Look look) {
    return GetPlayerCustomizable(look).GetMPAdjustedValue(playerIndex);
}

void HeroLooks::DressUsualHead(const SceneObject& figure) {
    Dress(figure, {"Hair", "Hair_L", "Hair_S"}, ChoiceOf(Look::Hair));
    Dress(figure, {"Beard", "Beard_L", "Beard_S"}, ChoiceOf(Look::Beard));
    Dress(figure, {"HeadAdd", "HeadAdd_Light", "HeadAdd_Back"}, ChoiceOf(Look::HeadAdd));
    Dress(figure, {"Paint"}, ChoiceOf(Look::Warpaint));
}

// The sparks of a combo shield are parts of the figure, and hidden until he has such a shield.
void HeroLooks::FindSparksOfShield() {
    torvexSparks = CommonTools::FindAllInHierarchy(Object(), "Voltage");
    for (const Ref<SceneObject>& spark : torvexSparks) spark->SetActive(false);
}

// Puts all parts on the hero's own layer, except for his light.
void HeroLooks::PutOnLayers() {
    GameplayTools::SetChildrenLayers(Object(), Object().layer);
    light2D = FindOn<Light2D>(Object(), "Light2D");
    if (light2D) light2D->Object().layer = kLightLayer;
}

// Gives the head that the hero wears its size. Only one that a player drew has a size of its own, and `headScale` keeps
// that while another head is tried on. A friend's device tells the size of his.
void HeroLooks::ScaleHead() {
    if (!headAnimator) return;
    const float ownSize = WearsDrawnHead() ? headScale : 1;
    const float size = GameData::Choice::IsOwn(playerIndex) ? ownSize : remoteLook.headScale;
    const Ref<SceneObject> head = headAnimator->Object().Parent();
    head->SetLocalScale({size, size, 0});
}

// Shows the head of that number, with its own blood and animations. Number 0 is the usual head, whose face has several
// parts. All others are pictures on the special head of the figure.
void HeroLooks::PutOnHead(int choice) {
    const Ref<SceneObject> heads = genderRootTransform->FindChild("Head");
    if (!heads || heads->ChildCount() < 2) return;
    const Ref<SceneObject> usual = heads->Child(0), groupOfSpecial = heads->Child(1);
    const Ref<SceneObject> special = choice >= 1 ? PrepareSpecialHead(choice) : nullptr; // none: he wears the usual one
    SetShown(usual, !special);
    SetShown(groupOfSpecial, bool(special));
    SetShown(special, true);
    headAnimator = (special ? special : usual)->GetComponentInChildren<Animator>(kInactiveToo);
    bloodOnFace = (special ? special : genderRootTransform)->FindChild("Blood");
}

// Returns the shown figure's special head with the face of that number, or none if there is no such face. One that a
// player drew takes the place of any other.
Ref<SceneObject> HeroLooks::PrepareSpecialHead(int choice) {
    const Ref<SceneObject> head = SpecialHead();
    const Ref<ChooseAppearance> face = head ? FindOn<ChooseAppearance>(*head, "Base") : nullptr;
    if (!face) return nullptr;
    DressSpecialHead(*head, choice);
    const Asset<Sprite> drawnByPlayer = DrawnHead();
    if (drawnByPlayer) face->GetComponent<SpriteRenderer>()->sprite = drawnByPlayer;
    const bool isKnownFace = size_t(choice) < face->sprites.size() && face->sprites[size_t(choice)];
    return drawnByPlayer || isKnownFace ? head : nullptr;
}

Ref<SceneObject> HeroLooks::SpecialHead() const {
    const auto gender = size_t(GetMPAdjustedChosenGender()); // each figure has one
    return gender < customHeadGraphicTransforms.size() ? customHeadGraphicTransforms[gender] : nullptr;
}

// Shows the picture of that number on each part of a special head. A huge head lies in front of what the hero holds up.
void HeroLooks::DressSpecialHead(const SceneObject& head, int choice) {
    const bool isHuge = choice == kHugeHead;
    for (const HeadPart& part : kHeadParts)
        if (const Ref<SpriteRenderer> picture = FindOn<SpriteRenderer>(head, part.name))
            picture->order = isHuge ? part.orderOfHuge : part.order;
    for (const Ref<SceneObject>& part : head.Children())
        if (const Ref<ChooseAppearance> looks = part->GetComponent<ChooseAppearance>()) looks->SetAppearance(choice);
}

// Returns the picture of the player-made head that the hero wears, if it is one.
Asset<Sprite> HeroLooks::DrawnHead() const {
    if (!GameData::Choice::IsOwn(playerIndex)) return remoteLook.head;
    return WearsDrawnHead() ? yourOwnHead : Asset<Sprite>();
}

// Puts on a head that the player drew; `id` is its number among his drawings. In the choice of heads they all share the
// number that follows the game's own heads.
void HeroLooks::SetYourOwnHead(const Asset<Sprite>& head, int id) {
    yourOwnHead = head;
    yourOwnIdx = id;
    isCustomHeadActive = true;
    const int choiceOfDrawnHead = GameData::FindInstance()->standardHeadCount;
    GetPlayerCustomizable(Look::Head).value = choiceOfDrawnHead;
    ApplyCustomization();
}

// Gives the hero another body, by its number among those that can be chosen. His head stays.
void HeroLooks::SwapAllGraphicsSprite(int bodyCustommizationValue) {
    EndDashDust();
    ChangeBody(bodyCustommizationValue);
    TellHeroesApart(); // after that, because it changes how he looks without items, which ChangeBody notes
}

// Shows the body of that number, with the skin that goes with it.
void HeroLooks::ChangeBody(int choice) {
    customBody = IsSpecialBody(choice);
    ChooseSkinForBody();
    PutBodyOnFigures(choice);
    NoteLookWithoutItems(); // the new body wears none
}

// Two heroes with the usual body get different colours. So when one has changed his body, both may need others.
void HeroLooks::TellHeroesApart() {
    const Ref<SessionData> session = SessionData::FindInstance();
    if (session && session->IsCoOp()) session->OverrideDefaultBodyLookWithCoopColored();
}

void HeroLooks::EndDashDust() {
    if (!fxGroundDash) return;
    fxGroundDash->Clear();
    fxGroundDash->Stop();
}

// Both figures get the body that goes with the chosen gender. Only one of them is seen, and whoever changes the gender
// puts on a body anew.
void HeroLooks::PutBodyOnFigures(int choice) {
    const bool isFemale = GetMPAdjustedChosenGender() == 1;
    const Ref<SceneObject> body = BodyTemplate(choice, isFemale);
    if (!body) return;
    for (const char* name : {kMaleFigure, kFemaleFigure})
        if (const Ref<SceneObject> figure = Object().FindChild(name)) PutOnBody(*figure, *body);
}

// All special bodies have the same skin, unless a head that the player drew has brought its own.
void HeroLooks::ChooseSkinForBody() {
    const int skinOfSpecialBodies = CustomizeHeroUI::initialSkinColorsCount - 1; // the last one of the game's own
    if (!customBody)
        TakeBackChosenSkin();
    else if (!WearsDrawnHead())
        SetSkin(skinOfSpecialBodies);
}

// The usual body has the skin that the player has chosen (`SavedSkin`), also after a special one had another. The
// profile holds the skin, too, but only that of its own player.
void HeroLooks::TakeBackChosenSkin() {
    const int chosen = GetPlayerCustomColor(Paint::SavedSkin).GetMPAdjustedValue(playerIndex);
    SetSkin(chosen);
    const bool isOwn = GameData::Choice::IsOwn(playerIndex);
    if (isOwn) GameData::FindInstance()->playerCustomColors.at(Index(Paint::Skin)).value = chosen;
}

// Notes the colour of this hero's skin, by its number. What was chosen on this device, and what the friend's device
// says, are kept apart.
void HeroLooks::SetSkin(int color) {
    GameData::Choice& skin = GetPlayerCustomColor(Paint::Skin);
    if (GameData::Choice::IsOwn(playerIndex))
        skin.value = color;
    else
        skin.remoteValue = color;
}

void HeroLooks::ApplyColorCustomization(const GameData& profile) {
    Guard(this, "its colours", [&] { PaintFigure(profile); });
}

// Returns the colour that was chosen for this hero, on the device on which he is played.
Color HeroLooks::ChosenColor(const GameData& profile, GameData::PlayerColorType type) {
    return ColorOf(profile, type, GetPlayerCustomColor(type).GetMPAdjustedValue(playerIndex));
}

// A head that a friend drew has a skin colour of its own, which his device tells.
Color HeroLooks::ColorOfSkin(const GameData& profile) {
    const bool wasTold = !GameData::Choice::IsOwn(playerIndex) && remoteLook.skin;
    return wasTold ? *remoteLook.skin : ChosenColor(profile, Paint::Skin);
}

// Paints the figure in the colours that were chosen for it.
void HeroLooks::PaintFigure(const GameData& profile) {
    const Color hair = ChosenColor(profile, Paint::Hair);
    PaintAll(hairColoredObjects, hair);
    PaintAll(hairColoredObjectsMale, hair);
    const Color skin = ColorOfSkin(profile);
    PaintSkin(skin);
    const SceneObject& figure = *genderRootTransform;
    PaintPart(figure, "Hand_02", skin); // which a gun may bring along
    PaintPart(figure, "Paint", ChosenColor(profile, Paint::Warpaint));
    PaintPart(figure, "Eyes_Makeup", ChosenColor(profile, Paint::Makeup));
    PaintPart(figure, "Mouth", ChosenColor(profile, Paint::Lipstick));
}

// Paints all skin of both figures. While no skin is chosen (-1), it stays as it is drawn.
void HeroLooks::PaintSkin(Color skin) {
    const bool hasChosenSkin = GetPlayerCustomColor(Paint::Skin).GetMPAdjustedValue(playerIndex) != -1;
    if (!hasChosenSkin) return;
    customHeadSkinColor = skin; // for the friend's device
    PaintAll(skinColoredObjects, skin);
    PaintAll(skinColoredObjectsMale, skin);
}

// Notes how the hero looks without items, if that isn't known.
void HeroLooks::GetDefaultPlayerItems() {
    if (playerDefaultsItems.empty()) NoteLookWithoutItems();
}

// Called while the hero wears no items. Notes the picture of each part, which SetItemsToDefaults will show again.
void HeroLooks::NoteLookWithoutItems() {
    playerDefaultsItems.clear();
    for (const ChangeablePart& part : ChangeableParts(*this))
        playerDefaultsItems.push_back({part.name, PlayerSpriteReplacer::Usual(part.picture->sprite)});
}

// Lets the hero look as he does without any items. He keeps those that he has.
void HeroLooks::SetItemsToDefaults() {
    if (playerDefaultsItems.empty()) NoteLookWithoutItems();
    ShowWhatItemsHid();
    if (customBody)
        SwapAllGraphicsSprite(ChoiceOf(Look::Body)); // puts the special body on anew
    else
        ShowDefaultPictures();
}

// Helmets hide the hair and what is worn in it, and armour hides the necklace.
void HeroLooks::ShowWhatItemsHid() {
    if (genderRootTransform)
        for (const char* part : {"Hair", "HeadAdd"}) SetShown(genderRootTransform->FindChild(part), true);
    SetNeckleceActive(true);
}

// Gives each part the picture that NoteLookWithoutItems has noted for it.
void HeroLooks::ShowDefaultPictures() {
    const std::vector<ChangeablePart> parts = ChangeableParts(*this);
    for (size_t i = 0; i < parts.size(); ++i) {
        parts[i].picture->sprite = playerDefaultsItems.at(i).sprite;
        if (parts[i].name == "Sword_01_Blood") WipeBlade(*parts[i].picture);
    }
}

// Returns all parts of both figures that get a new picture when an item of that type has one under that name.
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

// Gives the hero's usual body the colours by which two heroes can be told apart, or its own ones while he is alone.
// They are seen while he wears no vest.
void HeroLooks::OverridePlayerDefaultBodyLookWithCoopColored() {
    if (customBody) return; // it keeps colours of its own
    if (playerDefaultsItems.empty()) NoteLookWithoutItems();
    const size_t colors = ChooseBodyColors();
    if (colors < defaultBodyLookList.size()) MakeUsualBody(*defaultBodyLookList[colors]);
}

// From now on the hero looks like this whenever he wears no vest.
void HeroLooks::MakeUsualBody(InventoryItem& body) {
    body.AssignItemByType(Hero(), Type::Body); // his figure shows it for a moment,
    NoteBodyAsDefault();                       // so that its pictures can be noted,
    PutOnVestAgain();                          // and then what he really wears
}

// Returns an index in the list of default bodies. Heroes whom a special body tells apart need no other colours.
size_t HeroLooks::ChooseBodyColors() const {
    constexpr size_t kUsual = 0, kOfFirstHero = 1;
    const SessionData& session = *SessionData::FindInstance();
    const bool hasSpecialBody =
        std::ranges::any_of(session.activePlayers, [](const auto& hero) { return hero->customBody; });
    const bool areAlike = session.IsCoOp() && !hasSpecialBody;
    return areAlike ? kOfFirstHero + size_t(playerIndex) : kUsual;
}

// Only the body: a hat or gloves that the hero wears just now don't belong to how he looks without items.
void HeroLooks::NoteBodyAsDefault() {
    const std::vector<ChangeablePart> parts = ChangeableParts(*this);
    for (size_t i = 0; i < parts.size(); ++i)
        if (parts[i].type == Type::Body) playerDefaultsItems.at(i).sprite = parts[i].picture->sprite;
}

void HeroLooks::PutOnVestAgain() {
    for (const Ref<InventoryItem>& worn : Hero().inventory->inventoryItems)
        if (worn && worn->GetComponent<ItemInfo>()->itemType == Type::Body) worn->AssignItemByType(Hero(), Type::Body);
}

void HeroLooks::SetNeckleceActive(bool enabled) {
    const Ref<SceneObject> figure = genderRootTransform ? genderRootTransform : Ref<SceneObject>(Object());
    for (const char* part : {"Wisor01", "Wisor02", "Wisor03"}) SetShown(figure->FindChild(part), enabled);
}

// Shows the figure of the chosen gender, and hides the other one.
void HeroLooks::ShowChosenFigure() {
    if (genderRootTransform) genderRootTransform->SetActive(false);
    ReadChosenGender();
    const bool isFemale = GetMPAdjustedChosenGender() == 1;
    genderRootTransform = Object().FindChild(isFemale ? kFemaleFigure : kMaleFigure);
    if (!genderRootTransform) return;
    genderRootTransform->SetActive(true);
    FindPartsOfFigure(*genderRootTransform);
}

// The hero has choices of his own only once he has been initialized. Until then those in the profile count.
void HeroLooks::ReadChosenGender() {
    const Ref<GameData> profile = GameData::FindInstance();
    if (hasBeenInitialized)
        chosenGender = ChoiceOf(Look::Gender);
    else if (profile)
        chosenGender = profile->playerCustomizables.at(Index(Look::Gender)).value;
}

void HeroLooks::FindPartsOfFigure(const SceneObject& figure) {
    anim = figure.GetComponent<Animator>();
    const Ref<SceneObject> upperBody = figure.FindChild("UpperBody");
    upperBodyAnimator = upperBody ? upperBody->GetComponentInChildren<Animator>(kInactiveToo) : nullptr;
    const Ref<SceneObject> heads = figure.FindChild("Head");
    if (heads && heads->ChildCount() > 0) // the first, until PutOnHead has found which one he wears
        headAnimator = heads->Child(0)->GetComponentInChildren<Animator>(kInactiveToo);
    for (const Ref<ArmRotation>& arm : GetComponentsInChildren<ArmRotation>(kInactiveToo)) arm->upperBody = upperBody;
    headRotation = figure.GetComponentInChildren<HeadRotation>(kInactiveToo);
    FindArms(figure);
}

// A figure has other arms for a gun in one hand, for one in both hands, and for a pair of guns.
void HeroLooks::FindArms(const SceneObject& figure) {
    arm1UpperBodyGroup = figure.FindChild("R1");
    doubleHandWeaponUpperBodyGroup = figure.FindChild("DHW");
    doubleWeaponUpperBodyGroup = figure.FindChild("DoubleWeapon");
}

// Called in every frame. Gives the figure's pictures other materials when the player has changed the quality of light.
void HeroLooks::ReplaceSpritesDefault() {
    int& qualityShown = lightingValueSet;
    if (qualityShown == GameOptions::dynamicLightsQualityValue) return;
    const Asset<Material>& litMaterial = PrefabReference::GetInstance()->SpritesDefaultWithLightingPlayersCopy;
    FollowLightQuality(Object(), qualityShown, litMaterial); // which it brings up to date
}
COMPONENT(HeroFigure)
COMPONENT(HeroLooks)
