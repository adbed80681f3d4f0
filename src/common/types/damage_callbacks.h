#pragma once

// For components of a damageable object or projectile: called when that object is destroyed.
class IOnDestroy {
public:
    virtual ~IOnDestroy() = default;
    virtual void OnDestroyCustom() = 0;
};

class IOnDamage { // called for every hit, including the killing one
public:
    virtual ~IOnDamage() = default;
    virtual void OnDamage() = 0;
};

class IOnKill { // called at the death, which may be long before the destruction
public:
    virtual ~IOnKill() = default;
    virtual void OnKill() = 0;
};

// For components below a projectile: called when it ends, so that a trail can stay behind and fade.
class IDetachOnDestroy {
public:
    virtual ~IDetachOnDestroy() = default;
    virtual void OnDestroyCustom() = 0;
};

class IOnChangeIsFrozen {
public:
    virtual ~IOnChangeIsFrozen() = default;
    virtual void OnChangeIsFrozen(bool isFrozen) = 0;
};

class IOnChangeIsPoison {
public:
    virtual ~IOnChangeIsPoison() = default;
    virtual void OnChangeIsPoison(bool isPoisoned) = 0;
};

// These two mark components that are disabled while their enemy is frozen, or stunned.
class IDisableOnFreeze {
public:
    virtual ~IDisableOnFreeze() = default;
};

class IDisableOnStun {
public:
    virtual ~IDisableOnStun() = default;
};
