#pragma once
#include "engine/data/fields.h"

#include <memory>
#include <span>

class Component;
class SceneObject;

// Order numbers for Created, Start and Update. The default is 0. Equal numbers run in scene order.
namespace order {
constexpr int kSceneActivator = -1000;
constexpr int kManager = -500;
constexpr int kEventSystem = -400;
constexpr int kBootLoader = -300;
constexpr int kDamageModel = -100;
}
struct Order {
    int number;
};

// The one constant that content may hand to a bound operation.
struct Argument {
    double number = 0;
    std::string text;
    Ref<SceneObject> object;
    FIELDS(number, text, object)
};

// An operation that content may bind to a click, a change of value or an animation event, by its name.
struct Operation {
    std::string name;
    std::string argument; // "", "number", "bool", "text" or "object"
    std::function<void(Component&, const Argument&)> call;
};

class OperationTable {
public:
    std::vector<Operation> operations;

    template <class... Operations> void List(const char* names, Operations... list) { (Add(names, list), ...); }

private:
    static std::string TakeName(const char*& names);
    template <class T> void Add(const char*& names, void (T::*call)()) {
        operations.push_back(
            {TakeName(names), "", [call](Component& c, const Argument&) { (static_cast<T&>(c).*call)(); }});
    }
    template <class T, class A> void Add(const char*& names, void (T::*call)(A));
};

// Inside a class: the operations that content may bind, each with at most one argument.
#define OPERATIONS(...)                                                                                                \
    template <class Table> void DescribeOperations(Table& table_) {                                                    \
        using Self = std::remove_reference_t<decltype(*this)>;                                                         \
        table_.List(#__VA_ARGS__, TORVEX_EACH(TORVEX_MEMBER, __VA_ARGS__));                                            \
    }
#define TORVEX_MEMBER(name) &Self::name
#define TORVEX_EACH(macro, first, ...) macro(first) __VA_OPT__(, TORVEX_EXPAND(TORVEX_NEXT(macro, __VA_ARGS__)))
#define TORVEX_NEXT(macro, first, ...) macro(first) __VA_OPT__(, TORVEX_AGAIN TORVEX_PARENS(macro, __VA_ARGS__))
#define TORVEX_AGAIN() TORVEX_NEXT
#define TORVEX_PARENS ()
#define TORVEX_EXPAND(...) TORVEX_EXPAND1(TORVEX_EXPAND1(TORVEX_EXPAND1(TORVEX_EXPAND1(__VA_ARGS__))))
#define TORVEX_EXPAND1(...) TORVEX_EXPAND2(TORVEX_EXPAND2(TORVEX_EXPAND2(TORVEX_EXPAND2(__VA_ARGS__))))
#define TORVEX_EXPAND2(...) __VA_ARGS__

// Inside a class: the names that it looks up. The content builder checks them on every template that carries the class
// or one derived from it. See "Names that code looks up" in the engine's README.
//
//     NEEDS("body states: Idle Throw Hide?", "body parameters: Throw", "children: Wick", "templates: BurningOil")
#define NEEDS(...)                                                                                                     \
    template <class> friend class ::ClassRegistration;                                                                 \
    static constexpr const char* kNeeds[] = {__VA_ARGS__};
template <class T> class ClassRegistration;

// What the engine knows of one component class.
class ClassInfo {
public:
    enum Steps { kFixedUpdate = 1, kUpdate = 2, kLateUpdate = 4 };

    std::string name;
    std::type_index type;
    size_t id; // index in All()
    int order = 0;
    int steps = 0;                                  // the passes in which this class takes part
    std::unique_ptr<Component> (*make)() = nullptr; // none for abstract classes
    std::span<const char* const> needs;             // the texts of the nearest NEEDS, its own or a base's

    const ClassInfo* Base() const; // null for a class derived directly from Component
    bool IsA(const ClassInfo& other) const;
    const FieldTable& Fields() const;    // those of the bases first
    const FieldTable& OwnFields() const; // as this class alone lists them
    const std::vector<Operation>& Operations() const;
    // Runs a bound operation; a name that does not exist throws.
    void Call(Component& component, std::string_view operation, const Argument& argument = {}) const;

    static const ClassInfo* Find(std::string_view name);
    static const ClassInfo& Of(const std::type_info& type);
    static const std::vector<std::unique_ptr<ClassInfo>>& All();
    static bool IsOptionalName(std::string_view name); // whether any class's NEEDS has it as "Name?"
    // Classes, records and enums as JSON, for the content builder.
    static std::string DescribeAll();

private:
    template <class T> friend class ClassRegistration;
    static ClassInfo& Register(std::string name, const std::type_info& type);
    ClassInfo(std::string name_, const std::type_info& type_, size_t id_)
        : name(std::move(name_)), type(type_), id(id_) {}

    void ListMembers() const;

    void (*list_)(Component& sample, FieldTable&, OperationTable&) = nullptr;
    mutable std::unique_ptr<FieldTable> fields_, ownFields_;
    mutable std::unique_ptr<std::vector<Operation>> operations_;
    mutable const ClassInfo* base_ = nullptr;
    mutable bool baseKnown_ = false;
    const std::type_info* typeInfo_ = nullptr;
};

template <class T> class ClassRegistration {
public:
    explicit ClassRegistration(const char* name, Order order = {0}) {
        ClassInfo& info = ClassInfo::Register(name, typeid(T));
        info.order = order.number;
        info.steps = (Overrides(ClassInfo::kFixedUpdate) ? ClassInfo::kFixedUpdate : 0) |
                     (Overrides(ClassInfo::kUpdate) ? ClassInfo::kUpdate : 0) |
                     (Overrides(ClassInfo::kLateUpdate) ? ClassInfo::kLateUpdate : 0);
        if constexpr (requires { T::kNeeds; }) info.needs = T::kNeeds;
        if constexpr (!std::is_abstract_v<T>)
            info.make = [] { return std::unique_ptr<Component>(std::make_unique<T>()); };
        info.list_ = [](Component& sample, FieldTable& fields, OperationTable& operations) {
            fields.AddOwn(static_cast<T&>(sample));
            if constexpr (requires { &T::template DescribeOperations<OperationTable>; })
                static_cast<T&>(sample).DescribeOperations(operations);
        };
    }

private:
    // A class that inherits a step unchanged from Component has the pointer type of Component's own.
    static constexpr bool Overrides(ClassInfo::Steps step) {
        using Inherited = void (Component::*)();
        if (step == ClassInfo::kFixedUpdate) return !std::same_as<decltype(&T::FixedUpdate), Inherited>;
        if (step == ClassInfo::kUpdate) return !std::same_as<decltype(&T::Update), Inherited>;
        return !std::same_as<decltype(&T::LateUpdate), Inherited>;
    }
};

// After the class, in its .cpp, for abstract classes too: COMPONENT(Lamplighter) or COMPONENT(Health, Order{-100}).
#define COMPONENT(Class, ...) TORVEX_COMPONENT(Class, __COUNTER__ __VA_OPT__(, ) __VA_ARGS__)
#define TORVEX_COMPONENT(Class, number, ...) TORVEX_COMPONENT_(Class, number __VA_OPT__(, ) __VA_ARGS__)
#define TORVEX_COMPONENT_(Class, number, ...)                                                                          \
    static const ClassRegistration<Class> registered##number(#Class __VA_OPT__(, ) __VA_ARGS__);

template <class T, class A> void OperationTable::Add(const char*& names, void (T::*call)(A)) {
    using Value = std::remove_cvref_t<A>;
    constexpr bool isObject = std::same_as<Value, Ref<SceneObject>>;
    constexpr bool isText = std::same_as<Value, std::string> || std::same_as<Value, std::string_view>;
    std::string kind = isObject ? "object" : isText ? "text" : std::same_as<Value, bool> ? "bool" : "number";
    operations.push_back({TakeName(names), kind, [call](Component& component, const Argument& argument) {
                              auto& self = static_cast<T&>(component);
                              if constexpr (isObject)
                                  (self.*call)(argument.object);
                              else if constexpr (isText)
                                  (self.*call)(argument.text);
                              else
                                  (self.*call)(static_cast<Value>(argument.number));
                          }});
}
