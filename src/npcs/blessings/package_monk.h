#pragma once
#include "npcs/blessings/package_blessing.h"

#include <optional>

// Takes one donation of gold and draws a blessing for it. The larger the donation, the better the odds.
class PackageMonk : public PackageBlessing {
public:
    enum Size { Small, Medium, Large, kSizes }; // also the index of its button and of its price
    using Blessing = std::optional<ItemInfo::Property>;

    Blessing chosenProperty; // of the last donation

    Blessing ChooseProperty(int sizeOfBlessing) const;
    // Sets `chosenProperty` to a new draw, or to the peer's. Throws when the Monk could not have drawn that.
    void GetChosenBlessing(int sizeOfBlessing, std::optional<std::string_view> json = {});
    using PackageBlessing::Accept;
    void Accept(const Blessing& blessing);

    void ChooseUI() override;
    std::string GetBlessingContentJson() override;

private:
    bool CanGive(const BlessingProperty& entry) const;
    Blessing ReadBlessing(std::string_view json) const;
};
