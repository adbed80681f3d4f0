#include "npcs/epilogue/package_choose_npc.h"

#include "bosses/boss_state_machine.h"
#include "common/current.h"
#include "coop/torvex_multiplayer.h"
#include "engine/animation/animator.h"
#include "engine/log.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"
#include "npcs/shops/package_epilogue_shop.h"
#include "ui/widgets/figure_image.h"
#include "ui/widgets/localized_text_label.h"
#include "world/world.h"

// The arch is hidden when it isn't earned yet, or was used before the run was continued. It is hidden, too, as long as
// a boss lives in its room, who shows it when he is beaten.
void PackageChooseNPC::Start() {
    EpilogueArch::Start();
    const Ref<BossStateMachine> boss = FindFirstIn<BossStateMachine>(Scenes::Active());
    if (boss) boss->packageChooseNpc = Object();
    const bool isContinuedRun = World::FindInstance()->worldLoadedFromSave;
    const bool wasUsed = isContinuedRun && CurrentRoom()->epiloguePackageCollected != 0;
    if (boss || wasUsed || !IsEarned()) Object().SetActive(false);
}

COMPONENT(PackageChooseNPC)

class EpilogueChooseNPCUI;

class EpilogueChooseNPCButton : public Component {
public:
    Ref<Label> text;
    Ref<Button> button;
    FIELDS(text, button)
    OPERATIONS(OnClickChooseNpcAndOpenPackage, OnSelectChooseNpc)

    NPCType chosenNPC = NPCType::None;
    Ref<EpilogueChooseNPCUI> epilogueChooseNpcui;

    void ConnectNpcToButton(NPCType npc, const Ref<EpilogueChooseNPCUI>& parent) {
        chosenNPC = npc;
        epilogueChooseNpcui = parent;
        UpdateNPCName();
        Update(); // the window selects its first usable button before the next frame
    }
    void UpdateNPCName() const { text->text = LocalizedText("NPC.Name." + NameOf(chosenNPC)); }
    void OnClickChooseNpcAndOpenPackage();
    void OnSelectChooseNpc();
    void Update() override;
};
COMPONENT(EpilogueChooseNPCButton)

class EpilogueChooseNPCUI : public InteractableItemUI {
public:
    struct NPCColorableIcon {
        NPCType npc = NPCType::None;
        Color npcColor;
        FIELDS(npc, npcColor)
    };

    std::vector<NPCType> possibleNpcTypes; // the first of them are offered, one a button
    Ref<FigureImage> npcImage;
    std::vector<NPCColorableIcon> npcIcons;
    std::vector<Ref<Image>> colorableElements;
    std::vector<Ref<EpilogueChooseNPCButton>> npcButtons;
    FIELDS(possibleNpcTypes, npcImage, npcIcons, colorableElements, npcButtons)

    std::vector<NPCType> chosenNpcTypes;
    Ref<InteractableItem> package, interactableItem; // who summons, and who was summoned

    void SetDisplayedPackage(const Ref<InteractableItem>& item, int playerIndex) override {
        package = item;
        displayedPlayerIndex = playerIndex;
    }

    void Enabled() override {
        InteractableItemUI::Enabled();
        interactableItem = nullptr;
        chosenNpcTypes.clear();
        for (const Ref<EpilogueChooseNPCButton>& button : npcButtons) {
            chosenNpcTypes.push_back(possibleNpcTypes.at(chosenNpcTypes.size()));
            button->ConnectNpcToButton(chosenNpcTypes.back(), *this);
        }
        SelectButton(chosenNpcTypes.at(0));
    }

    bool CanSummon(NPCType npcType) const {
        const auto& hero = DisplayedHero()->playerData;
        return Level::GetReplacedPackage(npcType) && (npcType != NPCType::Doc || hero.Health < hero.MaxHealth);
    }

    void SelectButton(NPCType npcType) const {
        npcImage->figures.clear();
        if (const Ref<InteractableItem> person = Level::GetReplacedPackage(npcType))
            npcImage->figures.push_back(person->Object());
        for (const NPCColorableIcon& icon : npcIcons)
            if (icon.npc == npcType) TintKeepingAlpha(colorableElements, icon.npcColor);
    }

    // Called when the hero has chosen whom the bellhop summons. That person takes his place, and opens at once.
    void CreateAndOpenPackage(NPCType npcType) {
        const Ref<InteractableItem> original = Level::GetReplacedPackage(npcType);
        const bool hasSummoned = bool(interactableItem);
        if (IsClosing() || hasSummoned || !original) return;
        TellPeer(kSummonAction, std::to_string(Index(npcType)));
        interactableItem = Instantiate(original, package->Position());
        SkipAppearance(*interactableItem);
        interactableItem->player = DisplayedHero();
        World::FindInstance()->StartRoutine(CountOnceUsed(interactableItem, CurrentRoom()));
        StartRoutine(ChangeUINextFrame());
        // What the host says next is for the new person's window.
        if (TorvexMultiplayer::IsClient())
            TorvexMultiplayer::Get()->ReadOnWhen([bellhop = package] { return !bellhop; });
    }

    void ExitUI() override {
        if (!interactableItem) InteractableItemUI::ExitUI(); // else the next window is on its way
    }

    void RemoteActionTaken(int actionIndex, const std::string& json) override {
        InteractableItemUI::RemoteActionTaken(actionIndex, json);
        if (actionIndex != kSummonAction) return;
        for (const NPCType offered : chosenNpcTypes)
            if (json == std::to_string(Index(offered))) return CreateAndOpenPackage(offered);
        LogWarning("The other player summons somebody who is not on offer");
    }

    void DoDefaultTestAction() override { CreateAndOpenPackage(chosenNpcTypes.at(0)); }

private:
    // The person is there at once, and doesn't wait for a hero to come near.
    static void SkipAppearance(InteractableItem& person) {
        person.Object().SetActive(true);
        person.GetComponentInChildren<Animator>(kInactiveToo)->CrossFade("Idle", 0);
        PackageEpilogueShop* shop = As<PackageEpilogueShop>(&person);
        if (!shop) return;
        shop->isCreatedWithNpcPortal = true;
        if (shop->rocksAnimator) shop->rocksAnimator->CrossFade("Idle", 0);
    }

    // The stored run doesn't have the summoned person. Until he was used, the bellhop is there again when it goes on.
    static Routine CountOnceUsed(Ref<InteractableItem> person, World::Room room) {
        co_await Until([=] { return !person || person->isGoingToBeDestroyed; });
        if (person) room->epiloguePackageCollected |= 1;
    }

    Routine ChangeUINextFrame() {
        co_await EndOfFrame();
        Object().SetActive(false);
        DestroyNow(package->Object()); // the peer looks for the new person at the same place
        if (TorvexMultiplayer::IsHost()) interactableItem->OpenPackage(); // for both devices
    }
};
COMPONENT(EpilogueChooseNPCUI)

void EpilogueChooseNPCButton::OnClickChooseNpcAndOpenPackage() {
    OnSelectChooseNpc();
    epilogueChooseNpcui->CreateAndOpenPackage(chosenNPC);
}

void EpilogueChooseNPCButton::OnSelectChooseNpc() {
    epilogueChooseNpcui->SelectButton(chosenNPC);
}

void EpilogueChooseNPCButton::Update() {
    button->interactable = epilogueChooseNpcui->IsOurs() && epilogueChooseNpcui->CanSummon(chosenNPC);
}
