#pragma once
#include "common/current.h"
#include "npcs/epilogue/epilogue_arch.h"

// The bellhop of the epilogue, who fetches one of three people. In a boss's room he hides until the boss shows him.
class PackageChooseNPC : public EpilogueArch {
public:
    bool IsEarned() const { return HasDiedEnough() || IsHardOrHarder(); }

    void ChooseUI() override { UseWindow("EpilogueChooseNPCUI"); }
    void Start() override;
};
