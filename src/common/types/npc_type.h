#pragma once
#include "engine/data/fields.h"

// The package or person that a room holds; the names are in texts.
ENUM(NPCType, None, Inkmaster, Doc, Armorer, Vlad, Gunlord, ComboChest, InkmasterChest, DoctorChest, General, MrScrivo,
     Monk, Death, GeneralChest, VampireChest, Devil, Ninja, NinjaStartPage, GeneralStartPage, NinjaChest,
     ChaosPackageMonster, FateSketchTrap, ChooseNPCEpilog, GunlordShop, InkmasterUnlocker, StreamPackage,
     StreamPageChallenge)
