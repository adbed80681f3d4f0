// The numbers that float up from a hero.
#include "common/current.h"
#include "common/object_pool.h"
#include "core/settings/game_options.h"
#include "engine/log.h"
#include "engine/time.h"
#include "hero/health/hero_health.h"
#include "ui/hud/hit_number.h"
#include "ui/widgets/localized_text_label.h"

namespace {
constexpr Color kYellow{1, 1, 0, 1};
constexpr float kNumberSize = 0.6f;
constexpr float kShared = 0.3f;                                 // seconds in which further hits are added to a number
constexpr int kHitNumbers = 15, kArmorNumbers = 5;              // that are seen at the same time
constexpr float kNumberAside = 0.75f, kArmorNumberAside = 1.5f; // the two numbers of one hit stand beside each other
constexpr std::string_view kNumberPicture = "Player_HitNumber_Bgr"; // behind the number
constexpr bool kWithPicture = true, kWithoutPicture = false;

Ref<HitNumber> NumberOn(const Ref<SceneObject>& object) {
    return object ? object->GetComponent<HitNumber>() : nullptr;
}

// Both numbers of one hit stand side by side and rise together.
void PutBeside(HitNumber& healthNumber, HitNumber& armorNumber) {
    healthNumber.beside = armorNumber;
    SceneObject& right = healthNumber.Object();
    right.SetPosition(right.Position() + Vec3(kNumberAside, 0));
    armorNumber.Object().SetPosition(right.Position() - Vec3(kArmorNumberAside, 0));
    armorNumber.randSpeed = healthNumber.randSpeed;
}
}

// Makes the numbers before the first hit, so that none costs a frame in a fight.
void HeroHealth::PrepareHitNumbers() {
    const Ref<ObjectPool> pool = ObjectPool::Get();
    if (!pool) return;
    hitNumberPoolIdx = pool->CreatePrefabsPoolIfNeeded(hitNumber, kHitNumbers, /*disableOnExit=*/false);
    armorHitNumberPoolIdx = pool->CreatePrefabsPoolIfNeeded(armorHitNumber, kArmorNumbers, /*disableOnExit=*/false);
}

// Shows the loss as a number that floats up. Hits that follow soon are added to it.
void HeroHealth::ShowDamageNumber(int loss) {
    if (!GameOptions::FindInstance()->toogleHitNumber) return;
    const Ref<HitNumber> last = NumberOn(lastHitNumberInstance);
    const bool isLastFresh = Time::GameNow() - lastHitNumberTime < kShared;
    if (last && isLastFresh) {
        last->Raise(loss);
        return;
    }
    lastHitNumberTime = Time::GameNow();
    lastHitNumberInstance = ShowNumber(hitNumber, hitNumberPoolIdx, Join(loss), kYellow, kNumberSize, kWithPicture);
}

// Called right after ShowDamageNumber. Shows how many points of armour the hit has worn off, beside the number from
// there. Hits that follow soon are added to both.
void HeroHealth::ShowArmorNumber(int worn) {
    if (!GameOptions::FindInstance()->toogleHitNumber) return;
    const Ref<HitNumber> healthNumber = NumberOn(lastHitNumberInstance);
    const Ref<HitNumber> shownBeside = healthNumber ? healthNumber->beside : nullptr; // for an earlier hit
    if (shownBeside)
        shownBeside->Raise(worn);
    else
        CreateArmorNumber(worn, healthNumber);
}

void HeroHealth::CreateArmorNumber(int worn, const Ref<HitNumber>& healthNumber) {
    const Ref<SceneObject> shown =
        ShowNumber(armorHitNumber, armorHitNumberPoolIdx, Join("-", worn), kYellow, kNumberSize, kWithPicture);
    if (!shown)
        LogError("!armorHitNumberInstance");
    else if (healthNumber)
        PutBeside(*healthNumber, *NumberOn(shown));
}

// Takes a number of this kind from the pool and puts it on the hero; none when there is no such kind.
Ref<SceneObject> HeroHealth::ShowNumber(const Ref<SceneObject>& kind, int& poolIdx, const std::string& text,
                                        Color color, float size, bool hasPicture) const {
    const Ref<ObjectPool> pool = ObjectPool::Get();
    if (!kind || !pool) return {};
    const Ref<SceneObject>& place = hitNumberPoint ? hitNumberPoint : playerCenter;
    const Ref<SceneObject> shown = pool->GetFromPoolRepositioned(kind, place->Position(), Rotation(0), poolIdx);
    if (!shown) return {};
    HitNumber& number = *shown->GetComponent<HitNumber>();
    number.txt = text;
    number.color = color;
    number.size = size;
    number.UpdateTxt();
    if (Ref<SceneObject> picture = shown->FindChild(kNumberPicture)) picture->SetActive(hasPicture);
    return shown;
}

// Tells what the hero was given, or has lost: health, gold or a higher maximum. With a title it rises right below that.
Routine HeroHealth::ShowPickupAmount(int amount, bool delayed, bool isGold, Color color, bool sign, bool maxhp,
                                     Ref<HitNumber> title) {
    constexpr float kDelay = 0.35f, kGoldSize = 0.8f, kSize = 1.2f, kBelowTitle = 1.6f;
    if (IsTrailerBuild()) co_return;
    if (delayed) co_await Seconds(kDelay);
    std::string text = Join(sign ? "+" : "-", amount);
    if (maxhp && !isGold) text += LocalizedText("PickupText.MAXHP");
    const Ref<SceneObject> number =
        ShowNumber(hitNumber, hitNumberPoolIdx, text, color, isGold ? kGoldSize : kSize, kWithoutPicture);
    const bool hasTitle = title && title->Object().IsActive();
    if (!number || !hasTitle) co_return;
    number->SetPosition(title->Position() - Vec3(0, kBelowTitle));
    NumberOn(number)->randSpeed = title->randSpeed;
}
