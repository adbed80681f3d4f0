#pragma once
#include "engine/objects/component.h"

class Package;

// A spot for a package. It turns into one as soon as it is shown.
class PackageProxy : public Component {
public:
    Ref<Package> ReplaceWithPackage();

    void Update() override { ReplaceWithPackage(); }
};
