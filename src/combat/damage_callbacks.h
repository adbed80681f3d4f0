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

// Components that rest while their enemy is stunned.
class IDisableOnStun {
public:
    virtual ~IDisableOnStun() = default;
};
