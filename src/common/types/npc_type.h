#pragma once
#include "engine/data/fields.h"

// The package or NPC that a room holds. The names are used in text keys.
ENUM(NPCType, None, Inkmaster, Doc, Armorer, Vlad, Gunlord, ComboChest, InkmasterChest, DoctorChest, General, MrScrivo,
     Monk, Death, GeneralChest, VampireChest, Devil, Ninja, NinjaStartPage, GeneralStartPage, NinjaChest,
     ChaosPackageMonster, FateSketchTrap, ChooseNPCEpilog, GunlordShop, InkmasterUnlocker, StreamPackage,
     StreamPageChallenge)
