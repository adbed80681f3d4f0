#pragma once

// What a thing's components are told of its end.
class IOnDestroy {
public:
    virtual ~IOnDestroy() = default;
    virtual void OnDestroyCustom() = 0;
};

class IOnDamage { // of every hit, also of the one that kills
public:
    virtual ~IOnDamage() = default;
    virtual void OnDamage() = 0;
};

class IOnKill { // of its death, which may come long before its end
public:
    virtual ~IOnKill() = default;
    virtual void OnKill() = 0;
};

// Told to components below a projectile that ends: a trail stays behind and fades.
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

// Components that rest while their enemy is frozen, or stunned.
class IDisableOnFreeze {
public:
    virtual ~IDisableOnFreeze() = default;
};

class IDisableOnStun {
public:
    virtual ~IDisableOnStun() = default;
};
