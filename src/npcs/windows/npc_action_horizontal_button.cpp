#include "npcs/windows/npc_action_horizontal_button.h"

#include "common/current.h"
#include "core/run/session_data.h"
#include "engine/animation/animator.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "world/world.h"

namespace {
constexpr Color kTooDear{0.9f, 0.1f, 0.1f, 1};
}

void NpcActionHorizontalButton::Start() {
    GetComponent<Button>()->clicked.Add(*this, [this] { AcceptItem(); });
    originalPriceColor = itemPrice->color;
}

void NpcActionHorizontalButton::Enabled() {
    GetComponent<Animator>()->CrossFade("Normal", 0);
}

void NpcActionHorizontalButton::Update() {
    if (currency == InteractableItemUI::Currency::GoldenInk)
        ShowAffordable(SessionData::FindInstance()->CanPay(GetPrice()));
}

void NpcActionHorizontalButton::ShowAffordable(bool isAffordable) {
    GetComponent<Button>()->interactable = isAffordable && active && Window().IsOurs();
    itemPrice->color = isAffordable ? originalPriceColor : kTooDear;
}

void NpcActionHorizontalButton::ConnectItem(const Ref<SceneObject>& item, const std::string& t_itemName,
                                            int t_itemPrice, int index) {
    connectedItem = item;
    itemName->text = t_itemName;
    price = t_itemPrice;
    itemPrice->text = std::to_string(t_itemPrice);
    buttonIndex = index;
}

int NpcActionHorizontalButton::GetPrice() const {
    if (IsInEpilogue()) return 0;
    return connectedItem ? Window().GetPrice(connectedItem) : price;
}

// Called for a click on the offer. What is no item, such as a blessing, is sold by the window itself.
void NpcActionHorizontalButton::AcceptItem() {
    if (connectedItem) return BuyConnectedItem();
    if (OfferListener* seller = As<OfferListener>(&Window())) seller->TakeOffer(buttonIndex);
}

// Buys the item on both devices, if the hero has enough gold. A client that repeats what its host has bought needn't
// have it, as its count may lag behind. Items are only sold for gold.
void NpcActionHorizontalButton::BuyConnectedItem() {
    if (currency != InteractableItemUI::Currency::GoldenInk) return;
    InteractableItemUI& window = Window();
    const int cost = window.GetPrice(connectedItem);
    const bool canPay = SessionData::FindInstance()->CanPay(cost, window.RepeatsHost());
    if (!canPay) return;
    window.TellPeer(kFirstButtonAction + buttonIndex);
    window.DoAccept(connectedItem); // takes the gold
}

void NpcActionHorizontalButton::ButtonSelectedShowNewValue() {
    if (OfferListener* window = As<OfferListener>(&Window())) window->OfferSelected(buttonIndex);
}
COMPONENT(NpcActionHorizontalButton)
