#include "hero/powers/granades.h"
#include "hero/powers/powers_test.h"
#include "hero/powers/super_power_shield.h"
#include "pictures.h"
TEST_F(PowersTest, Look) {
    auto pic = [&](std::string n) { Engine::SavePicture("/work/team/pics/powers/" + n + ".png"); };
    PutAhead("PracticeDummy", 10);
    PutAhead("PracticeDummy", -9);
    for (std::string n : {"IceBlastPower", "OverchargePower", "BulletTimePower", "HealingTimePower", "Invulnerability",
                          "AutoTurretPower", "AutoDronePower", "GrapplingHook"}) {
        Give(n);
        Use(hero->superPowers[0], n == "GrapplingHook" ? Vec2(6, 6) : Vec2(6, -1));
        game.Seconds(n == "IceBlastPower" ? 0.2f : n == "GrapplingHook" ? 0.05f : 0.95f);
        pic("p_" + n);
        game.Seconds(n == "AutoTurretPower" ? 8.f : 2.f);
        if (n == "AutoTurretPower") pic("p_turretend");
    }
    hero->superPowerShield->Raise(true);
    game.Seconds(0.4f);
    pic("p_shield");
    game.Seconds(1);
    for (std::string n : {"", "Fire", "Cluster", "Shrapnel"}) {
        Give(n + "Grenade");
        Use(hero->superPowers[1], {-8, -1});
        for (int i = 0; i < 4; ++i) {
            game.Frames(i < 2 ? 4 : 18);
            pic("g_" + n + std::to_string(i));
        }
        game.Seconds(2);
    }
}
