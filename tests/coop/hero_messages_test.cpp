/*
 * Writes hero messages on one device, hands the bytes to the other and checks what becomes of the
 * heroes there. Written and Receive do the two halves, and ToHost and ToClient join them for one
 * direction. Since both devices work on the same game objects, a test often sets a value just for
 * the writing and puts it back before the packet is read; otherwise the receiver would seem to
 * know it already. Which hero is local decides whose word counts: health, dodges and deaths are
 * settled by the hero's own device or by the host.
 */
#include "combat/combo_system.h"
#include "common/current.h"
#include "common/prefab_reference.h"
#include "coop/messages/enemy_messages.h"
#include "coop/messages/hero_messages.h"
#include "core/start/build_version.h"
#include "devtools/developer_tools.h"
#include "enemies/doors/w02_door.h"
#include "engine/animation/animator.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "expected_errors.h"
#include "hero/platformer_2d_user_control.h"
#include "npcs/inventory.h"
#include "npcs/packages/package.h"
#include "online_fight_test.h"
#include "ui/hud/health_bar.h"
#include "ui/hud/in_game_ui.h"

namespace {
using Input = Platformer2DUserControl::PlayerInput;

// Both devices share one game, in which `hero` is played on the device that receives and `other` on the one that sends.
struct HeroMessagesTest : OnlineFightTest {
    // The first Take throws away what was already waiting, so the result holds just what `send`
    // writes.
    static std::string Written(Device& device, const std::function<void()>& send) {
        device.Use();
        device.Take();
        send();
        return device.Take();
    }
    static void Receive(Device& device, const std::string& packet) {
        device.Use();
        device.hub->processPacket(packet, 1);
    }
    void ToHost(const std::function<void()>& send) { Receive(two->host, Written(two->client, send)); }
    void ToClient(const std::function<void()>& send) { Receive(two->client, Written(two->host, send)); }

    // The sender's record is that of `hero`, so that it is not the one that is filled.
    void SendInput(const Input& input) {
        hero->userControl->playerInput = input;
        // The 1 names `other` as the hero the input is meant for, although the record is that of
        // `hero`.
        ToHost([&] { PlayerInputMessage::Send(*hero->userControl, 1); });
    }
    static void SetDeveloperBuild(bool isDeveloper) {
        GameData::FindInstance()->BuildVersion()->isDevBuild = isDeveloper;
    }
};

TEST_F(HeroMessagesTest, APressIsKeptUntilTheHeroHasActedOnIt) {
    const auto buttons = {&Input::jumpInput, &Input::crouch,     &Input::dashInput, &Input::shoot, &Input::reload,
                          &Input::melee,     &Input::superpower, &Input::grenade,   &Input::use,   &Input::useHold};
    Input& received = other->userControl->playerInput;
    for (const auto pressed : buttons) {
        // Everything is set at once so that the second message can show what is kept: the press
        // stays, while the movement, the aim and usedWeaponSlot follow the newest message.
        Input first{.horizontalMovement = 1, .usedWeaponSlot = true, .aimDirection = {1, 0}};
        first.*pressed = true;
        SendInput(first);
        // Sending takes the press out of the sender's record, so it isn't told again with the next
        // message.
        EXPECT_FALSE(hero->userControl->playerInput.*pressed);
        EXPECT_TRUE(received.usedWeaponSlot);
        SendInput({.horizontalMovement = -1, .aimDirection = {0.6f, -0.8f}});
        for (const auto button : buttons) EXPECT_EQ(received.*button, button == pressed);
        EXPECT_EQ(received.horizontalMovement, -1);
        EXPECT_EQ(received.aimDirection, Vec2(0.6f, -0.8f));
        EXPECT_FALSE(received.usedWeaponSlot);
        // Marks the press as acted on, which lets the next message clear it. Without this the
        // button of the previous round would still be down and the comparison above would fail.
        received.wasProcessed = true;
    }
}

TEST_F(HeroMessagesTest, TheOtherHeroRunsAndJumpsAsItsMessagesSay) {
    const Vec3 start = other->Position();
    other->hasReceivedRemotePositionInCurrentLevelYet = true; // until then it stands still
    for (int frame = 0; frame < 15; ++frame) {
        // Keeps the told position where the hero already is, so that his way can come from the
        // input alone and not from being pulled after it.
        other->remotePosition = other->Position();
        SendInput({.jumpInput = true, .horizontalMovement = 1, .aimDirection = {1, 0}});
        game.Frames(1);
    }
    EXPECT_GT(other->Position().x, start.x + 0.5f);
    EXPECT_GT(other->Position().y, start.y + 0.5f);
}

TEST_F(HeroMessagesTest, AHitIsRepeatedOnlyOnTheOtherHeroAndIsToldBack) {
    // `other` is the sender's hero and loses the 7; `hero` belongs to the host, which doesn't take
    // a friend's word for it, and loses nothing.
    for (const auto& [target, loss] : {std::pair{other, 7}, std::pair{hero, 0}}) {
        const int before = target->playerData.Health;
        ToHost([&] { PlayerHitMessage::Send(*target, 7, DamageSource::NotSet, true); });
        EXPECT_EQ(target->playerData.Health, before - loss);
        const PlayerHitMessage& echo = two->host.The<PlayerHitMessage>();
        EXPECT_FALSE(echo.isChaosDamage);
        // Despite its name the field holds the health after the hit, so the sender learns what the
        // host has made of it.
        EXPECT_EQ(echo.beforeHitHealth, before - loss);
    }
}

TEST_F(HeroMessagesTest, OnlyItsOwnDeviceKnowsWhetherAHeroDodges) {
    const int full = other->playerData.Health;
    // With a chance of 100 he would dodge whatever is decided here, so the loss below shows that
    // the host doesn't ask again.
    other->inventory->modifiers.at(Index(Modifier::DamageEvasionChance)) = 100;
    ToHost([&] { PlayerHitMessage::Send(*other, 7, DamageSource::NotSet, false); });
    EXPECT_LT(other->playerData.Health, full);
    other->isLocalPlayer = true;
    // Now he is on his own device: the hit is dodged there, and nothing is sent about it.
    EXPECT_EQ(Written(two->client, [&] { other->DamagePlayer(7, {}, {}); }), "");
}

TEST_F(HeroMessagesTest, WhoIsThrownOutOfASecretRoomIsGoneOnBothDevicesAlsoWhenNothingHurtsHim) {
    SessionData& session = *SessionData::FindInstance();
    // The hero can't be hurt, so his leaving must come from the hit itself and not from lost
    // health.
    CurrentRoom()->isSecretLevel = other->isLocalPlayer = other->isInvulnerable = true;
    const std::string hit = Written(two->client, [&] { other->DamagePlayer(7, {}, {}); });
    EXPECT_EQ(session.alivePlayers.size(), 1u);
    session.BringBackWhoIsSetAside(); // as it is on the other device
    other->isLocalPlayer = false;
    // The same hit is now read on the side where he isn't local, and has to set him aside once
    // more.
    Receive(two->host, hit);
    EXPECT_EQ(session.alivePlayers.size(), 1u);
}

TEST_F(HeroMessagesTest, TheOtherHeroDiesOfWhatItsOwnDeviceFelt) {
    const int full = other->playerData.Health;
    for (const bool isDodged : {true, false}) {
        // Ten times his health would surely kill him, but the hit alone must not: his own device
        // may have dodged it.
        ToHost([&] { PlayerHitMessage::Send(*other, 10 * full, DamageSource::NotSet, false); });
        EXPECT_FALSE(other->isDead);
        // Puts in what his own device would have: all of it after a dodge, or full - 10 * full,
        // which is -9 * full. In the second case the health message is what kills him.
        other->playerData.Health = isDodged ? full : -9 * full;
        if (!isDodged) ToHost([&] { PlayerHealthMessage::Send(*other); });
        EXPECT_EQ(other->isDead, !isDodged);
    }
}

TEST_F(HeroMessagesTest, AFriendWhoStillLoadsTheNewPageHurtsNobodyThere) {
    const int full = other->playerData.Health;
    // Either of the two flags must be enough by itself, so each is tried with the other one off.
    for (bool TorvexMultiplayer::*const isLoading :
         {&TorvexMultiplayer::clientNeedsNextPageWorldData, &TorvexMultiplayer::isAwaitingForClientLoading}) {
        (*two->host.hub).*isLoading = true;
        ToHost([&] {
            // The messages are written with no health left, and the full value is back before the
            // host reads them. Any loss seen afterwards would come from the messages.
            other->playerData.Health = 0;
            PlayerStateMessage::Send(other);
            PlayerHealthMessage::Send(*other);
            PlayerHitMessage::Send(*other, 7, DamageSource::NotSet, false);
            other->playerData.Health = full;
        });
        EXPECT_EQ(other->playerData.Health, full);
        EXPECT_FALSE(other->isDead);
        (*two->host.hub).*isLoading = false;
    }
}

TEST_F(HeroMessagesTest, OnlyTheHostDecidesOverTheReceiversOwnHero) {
    const int full = hero->playerData.Health;
    // Health is 5 just while the message is written, so a 5 found later was received.
    const auto sendWounded = [&] {
        hero->playerData.Health = 5;
        PlayerStateMessage::Send(hero);
        hero->playerData.Health = full;
    };
    const auto sendDeath = [&] { PlayerDiedMessage::Send(*hero); };
    ToHost(sendWounded);
    ToHost(sendDeath);
    EXPECT_EQ(hero->playerData.Health, full);
    ToClient(sendWounded);
    EXPECT_EQ(hero->playerData.Health, 5);
    // The bar must follow at once; no frame has run since the message was read.
    EXPECT_EQ(Hud()->healthBars.at(size_t(hero->playerIndex))->healthBar->fillAmount, 5.f / float(full));
    ToClient(sendDeath);
    EXPECT_TRUE(hero->isDead);
}

TEST_F(HeroMessagesTest, AFriendsComboGivesItsHeroHealthOnceWhateverThisDeviceCounts) {
    other->inventory->modifiers.at(Index(Modifier::MaxHpAfterKillsWithoutHit)) = 2;
    const int before = other->playerData.MaxHealth;
    // The limit of 2 is reached once and then told again, and the combo goes on to 3, yet maximum
    // health may grow by a single point.
    for (const int combo : {1, 1, 2, 2, 3}) {
        // The local count moves as well, as it does when this device sees the kill. It must not
        // give health on its own.
        other->comboSystem->AddHit({});
        ToHost([&] {
            other->comboSystem->actualCombo = combo;
            PlayerStateMessage::Send(other);
        });
    }
    EXPECT_EQ(other->playerData.MaxHealth, before + 1);
}

TEST_F(HeroMessagesTest, AFriendsComboIsSeenAlsoWhenThisDeviceGaveTheKillToAnother) {
    // Set directly and without a hit, so the display has just the message to go by.
    other->comboSystem->actualCombo = 1;
    ToHost([&] { PlayerStateMessage::Send(other); });
    EXPECT_TRUE(Hud()->comboGui.at(1)->FindChild("Base")->GetComponent<Animator>()->GetBool("Visible"));
}

// His device tells of his combo once a second, and of each step.
TEST_F(HeroMessagesTest, AFriendsComboEndsHereAsItDoesOnHisOwnDevice) {
    ComboSystem& combo = *other->comboSystem;
    const auto tell = [&](int count) {
        ToHost([&] {
            // Both devices share this counter. The friend's count is put in for the writing, and
            // the local one is back before the message is read.
            const int countedHere = std::exchange(combo.actualCombo, count);
            PlayerStateMessage::Send(other);
            combo.actualCombo = countedHere;
        });
    };
    const auto isShown = [] {
        return Hud()->comboGui.at(1)->FindChild("Base")->GetComponent<Animator>()->GetBool("Visible");
    };
    const std::string& summary = Hud()->comboBreakCount.at(1)->text;
    tell(1);
    tell(2);
    combo.AddHit({}); // a kill that was the host's
    tell(0);
    EXPECT_FALSE(isShown());
    // The summary gives the friend's own count of 2, without the kill that was added here.
    EXPECT_EQ(summary, "2");

    combo.AddHit({});
    tell(0); // his device may still learn of this kill
    EXPECT_TRUE(isShown());
    // A second zero in a row settles that the kill never became his, so the display goes without a
    // new summary.
    tell(0);
    EXPECT_FALSE(isShown());
    EXPECT_EQ(summary, "2") << "no combo has ended";
}

TEST_F(HeroMessagesTest, HealthThatTheHostLearnsInAHardRunIsTheFriendsToo) {
    const int before = hero->playerData.MaxHealth;
    ToClient([] { IncredibleUpgradeParameterMessage::Send(int(GameData::PlayerParameterType::HealthPoints)); });
    EXPECT_GT(hero->playerData.MaxHealth, before);
    EXPECT_EQ(other->playerData.MaxHealth, hero->playerData.MaxHealth);
}

TEST_F(HeroMessagesTest, NumbersOutOfRangeAreDroppedAndLogged) {
    const float noNumber = std::numeric_limits<float>::quiet_NaN();
    const int huge = std::numeric_limits<int>::max();
    // Writes a message in which one field is wrong. The index is made valid first, so that nothing
    // else can be the reason for the refusal; where the index is itself the field, the value then
    // replaces it. The old value is put back because the message object is shared with later
    // cases.
    const auto write = []<class T>(T& message, auto T::*field, auto value) {
        message.playerIndex = 1;
        const auto before = std::exchange(message.*field, value);
        message.Write();
        message.*field = before;
    };
    const std::function<void()> cases[] = {
        [&] { write(PlayerInputMessage::instance(), &PlayerInputMessage::playerIndex, 2); },
        [&] { write(PlayerInputMessage::instance(), &PlayerInputMessage::horizontalMovement, noNumber); },
        [&] { write(PlayerInputMessage::instance(), &PlayerInputMessage::aimDirectionY, noNumber); },
        [&] { write(PlayerHitMessage::instance(), &PlayerHitMessage::damage, huge); },
        [&] { write(PlayerHealthMessage::instance(), &PlayerHealthMessage::health, -huge); },
        [&] { write(PlayerStateMessage::instance(), &PlayerStateMessage::comboTime, noNumber); },
        [&] { ClientCoopPlayerTemporarilyActiveMessage::Send(-1, false); },
        [&] { ResourcesStateMessage::Send(0, -1); },
        [&] { IncredibleUpgradeParameterMessage::Send(-1); },
    };
    const int health = other->playerData.Health;
    for (const auto& send : cases) {
        ExpectedErrors errors{"Message: "};
        ToClient(send);
        // Exactly one entry for each case, so a bad message is neither dropped in silence nor
        // reported twice. The difference of the pointers prints the number of the case that
        // failed.
        EXPECT_EQ(errors.Count(), 1) << &send - cases;
    }
    // Together with the ink below, this shows that none of the nine messages was applied in part.
    EXPECT_EQ(other->playerData.Health, health);
    EXPECT_EQ(GameData::FindInstance()->ink(), 0);
}

TEST_F(HeroMessagesTest, ACheatedItemReachesTheOtherHeroOnlyInADeveloperBuild) {
    // Far away from the heroes, so the box itself plays no part and just carries the item for the
    // message.
    Package& box = *Instantiate(PrefabReference::GetInstance()->package, Vec3(-50, 0, 0))->GetComponent<Package>();
    box.player = hero;
    box.instantiated = box.CreateItem(Package::Catalogue().at(Index(ItemType::Other)).list.at(0));
    const auto sendItem = [&] { CheatItemsUsedMessage::Send(box); };
    const size_t before = other->inventory->inventoryItems.size();

    ExpectedErrors errors{"a cheat in a public build", "no known type", "no such item"};
    SetDeveloperBuild(false);
    ToHost(sendItem);
    ToHost([] { DeveloperToolsMessage::Send(DeveloperToolsMessage::DeveloperToolsID::Immortality); });
    EXPECT_FALSE(DeveloperTools::isPlayerImmortal);
    SetDeveloperBuild(true);
    ToHost([] {
        CheatItemsUsedMessage::instance().jsonContent = "nonsense";
        CheatItemsUsedMessage::instance().Write();
    });
    // Two entries come from the two cheats refused in the public build, and two from the nonsense,
    // which has neither a known type nor an item.
    EXPECT_EQ(errors.Count(), 4);
    EXPECT_EQ(other->inventory->inventoryItems.size(), before);

    ToHost(sendItem);
    // The item isn't there at once; it gets a second to reach the inventory.
    game.Seconds(1);
    EXPECT_EQ(other->inventory->inventoryItems.size(), before + 1);
}

TEST_F(HeroMessagesTest, ADoorThatAHeroOpensTellsWhereItIs) {
    two->host.Use();
    // Set by hand, as the door is opened by the game itself here and not by a message.
    two->host.hub->isOnlineMultiplayer = true;
    const Ref<W02Door> door = game.Put<W02Door>("EnemyDoor", Vec2(hero->Position().x + 3, Feet()));
    ASSERT_TRUE(game.Until([&] { return door->isAlreadyOut; }, 1));
    // Read from the host's own message object, which keeps what was last written into it; nothing
    // has to reach the client for this.
    EXPECT_EQ(two->host.The<DoorsEnemyExitMessage>().doorPosition, Vec2(door->Position()));
}
}
