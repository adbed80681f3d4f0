#pragma once
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <stdexcept>
#include <string>
#include <string_view>

// The name of a type as the source spells it, also of one that is only declared.
template <class T> constexpr std::string_view TypeName() {
    constexpr std::string_view whole = __PRETTY_FUNCTION__;
    constexpr size_t from = whole.find("T = ") + 4;
    constexpr std::string_view name = whole.substr(from, whole.find_first_of(";]", from) - from);
    constexpr std::string_view kLocal = "(anonymous namespace)::"; // to one file
    return name.starts_with(kLocal) ? name.substr(kLocal.size()) : name;
}

// Thrown by game objects that are misused; the engine logs it with the object's path and plays on.
struct GameError : std::runtime_error {
    using runtime_error::runtime_error;
};

// Base of scene objects and components. Each has a slot in the table that records which things still exist.
class Thing {
public:
    Thing();
    virtual ~Thing();
    Thing(const Thing&) = delete;
    Thing& operator=(const Thing&) = delete;

    uint32_t Slot() const { return slot_; }
    uint32_t Generation() const { return generation_; }

    Thing* copy = nullptr; // for Instantiate: this thing's copy, while its tree is being copied

    // From now on every reference to this thing is empty. The memory stays until the end of the frame.
    void Expire();

private:
    uint32_t slot_, generation_;
};

namespace things {
constexpr uint32_t kMost = 1u << 21;
extern uint32_t generations[kMost]; // odd while the slot is in use; slot 0 is never used
extern Thing* all[kMost];
inline bool Exists(uint32_t slot, uint32_t generation) {
    return generations[slot] == generation;
}
[[noreturn]] void ThrowEmpty(std::string_view type);
}

// A weak reference to an object or component. After the target's destruction it equals nullptr, and using it throws.
template <class T> class Ref {
public:
    Ref() = default;
    Ref(std::nullptr_t) {}
    Ref(T* thing) {
        if (thing) *this = Ref(thing, *thing);
    }
    Ref(T& thing) : Ref(&thing) {}
    // For interfaces: `owner` is the component that implements the interface.
    Ref(T* part, const Thing& owner) : pointer_(part), slot_(owner.Slot()), generation_(owner.Generation()) {}
    template <class U>
    requires(!std::same_as<U, T> && std::convertible_to<U*, T*>) Ref(const Ref<U>& other)
        : pointer_(other.pointer_), slot_(other.slot_), generation_(other.generation_) {}

    // Returns the target, or nullptr when it is gone. Do not keep the pointer.
    T* Get() const { return things::Exists(slot_, generation_) ? pointer_ : nullptr; }
    T* operator->() const {
        if (!things::Exists(slot_, generation_)) things::ThrowEmpty(TypeName<T>());
        return pointer_;
    }
    T& operator*() const { return *operator->(); }
    explicit operator bool() const { return things::Exists(slot_, generation_); }

    // For the engine: `thing` is known to be a T, which here may be declared only.
    static Ref Trusted(Thing* thing) {
        Ref ref;
        if (thing) {
            ref.pointer_ = reinterpret_cast<T*>(thing);
            ref.slot_ = thing->Slot();
            ref.generation_ = thing->Generation();
        }
        return ref;
    }

    // The component or object behind it, for comparing references of different types.
    Thing* Owner() const { return *this ? things::all[slot_] : nullptr; }
    // During Instantiate, returns the matching reference into the copy. Otherwise returns this reference.
    Ref InCopy() const {
        Thing* owner = Owner();
        if (!owner || !owner->copy) return *this;
        ptrdiff_t offset = reinterpret_cast<char*>(pointer_) - reinterpret_cast<char*>(owner);
        return Ref(reinterpret_cast<T*>(reinterpret_cast<char*>(owner->copy) + offset), *owner->copy);
    }
    // The hash stays the same after the target's destruction, as containers require.
    size_t Hash() const { return size_t(slot_) | size_t(generation_) << 32; }
    template <class U> bool operator==(const Ref<U>& other) const { return Owner() == other.Owner(); }
    bool operator==(std::nullptr_t) const { return !*this; }
    bool operator==(const Thing* thing) const { return Owner() == thing; }

private:
    template <class U> friend class Ref;
    T* pointer_ = nullptr;
    uint32_t slot_ = 0, generation_ = 1; // no thing ever has this pair
};

template <class T> struct std::hash<Ref<T>> {
    size_t operator()(const Ref<T>& ref) const { return ref.Hash(); }
};
