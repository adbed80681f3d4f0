#pragma once

// What a thing's components are told of its end.
class IOnDestroy {
public:
    virtual ~IOnDestroy() = default;
    virtual void OnDestroyCustom() = 0;
};
