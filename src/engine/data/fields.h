#pragma once
#include "engine/math.h"
#include "engine/objects/ref.h"

#include <nlohmann/json_fwd.hpp> // the whole of it costs every file half a second: include it where it is used

#include <array>
#include <string>
#include <typeindex>
#include <vector>

// Each class describes its fields once, inside the class, in the order of its design:
//
//     Ref<Firearm> lamp;
//     float aimTime = 0.6f;
//     FIELDS(lamp, aimTime)
//
// That one table fills them from content, copies them, writes and reads records, and packs messages.
// AUTHORED lists fields that content may set and copies take, but that records and messages leave out.
#define FIELDS(...)                                                                                                    \
    template <class Table> void DescribeFields(Table& table_) {                                                        \
        table_.List(#__VA_ARGS__, this, true, __VA_ARGS__);                                                            \
    }
#define AUTHORED(...)                                                                                                  \
    template <class Table> void DescribeAuthored(Table& table_) {                                                      \
        table_.List(#__VA_ARGS__, this, false, __VA_ARGS__);                                                           \
    }

// Enums that know the names of their members: ENUM in a namespace, CLASS_ENUM inside a class.
#define ENUM(Name, ...)                                                                                                \
    enum class Name : int { __VA_ARGS__ };                                                                             \
    inline const EnumNames& NamesOf(Name) {                                                                            \
        static const EnumNames names(#Name, #__VA_ARGS__);                                                             \
        return names;                                                                                                  \
    }
#define CLASS_ENUM(Name, ...)                                                                                          \
    enum class Name : int { __VA_ARGS__ };                                                                             \
    friend const EnumNames& NamesOf(Name) {                                                                            \
        static const EnumNames names(#Name, #__VA_ARGS__);                                                             \
        return names;                                                                                                  \
    }

using Json = nlohmann::json;

class EnumNames {
public:
    // `members` is the source text of the enum's body: names, some with "= number".
    EnumNames(const char* name, const char* members);

    std::string name;
    std::vector<std::pair<std::string, int>> members;

    const std::string& Of(int value) const; // "" for a value without a name
    bool Find(std::string_view member, int& value) const;
};

template <class E>
concept NamedEnum = std::is_enum_v<E> && requires(E e) {
    NamesOf(e);
};

template <NamedEnum E> const std::string& NameOf(E value) {
    return NamesOf(value).Of(static_cast<int>(value));
}
template <NamedEnum E> bool Parse(std::string_view name, E& value) {
    int number;
    if (!NamesOf(value).Find(name, number)) return false;
    value = static_cast<E>(number);
    return true;
}
template <class E>
requires std::is_enum_v<E>
constexpr size_t Index(E value) {
    return static_cast<size_t>(value);
}

// Resolves the references in a piece of content.
class ContentLinks {
public:
    virtual ~ContentLinks() = default;
    virtual Thing* Find(const Json& link, std::string_view type) const = 0;
};

class FieldTable;

// What the engine knows of the type of a field.
struct ValueType {
    enum class Kind { Bool, Number, Text, Enum, Vector, Color, Rotation, Reference, Asset, List, Record };

    Kind kind;
    std::string name; // as content and error messages spell it
    std::type_index exact;
    size_t size;
    bool flat = false;                  // copied byte by byte
    size_t length = 0;                  // of a list that always has as many entries
    const ValueType* element = nullptr; // of a list
    const FieldTable* fields = nullptr; // of a record
    const EnumNames* names = nullptr;   // of an enum

    void (*copy)(void* to, const void* from) = nullptr;
    void (*write)(const void* value, std::string& json) = nullptr;
    // Without links, references keep what they hold.
    void (*read)(void* value, const Json& json, const ContentLinks* links) = nullptr;
};

template <class T> const ValueType& TypeOf();

struct Field {
    std::string name;
    const ValueType* type;
    size_t offset;
    bool isPublic;

    void* In(void* owner) const { return static_cast<char*>(owner) + offset; }
    const void* In(const void* owner) const { return static_cast<const char*>(owner) + offset; }
};

class FieldTable {
public:
    std::vector<Field> fields;

    template <class Owner, class... Members>
    void List(const char* names, Owner* owner, bool isPublic, Members&... members) {
        (Add(names, TypeOf<Members>(), reinterpret_cast<char*>(&members) - reinterpret_cast<char*>(owner), isPublic),
         ...);
    }
    // Adds the fields that T itself lists, without those of its bases. `sample` is any T.
    template <class T> void AddOwn(T& sample) {
        if constexpr (requires { &T::template DescribeFields<FieldTable>; })
            if constexpr (std::same_as<decltype(&T::template DescribeFields<FieldTable>), void (T::*)(FieldTable&)>)
                sample.DescribeFields(*this);
        if constexpr (requires { &T::template DescribeAuthored<FieldTable>; })
            if constexpr (std::same_as<decltype(&T::template DescribeAuthored<FieldTable>), void (T::*)(FieldTable&)>)
                sample.DescribeAuthored(*this);
    }

    const Field* Find(std::string_view name) const;
    void Copy(void* to, const void* from) const;
    void Write(const void* owner, std::string& json) const;
    // Overwrites the fields whose keys are present. An unknown key is an error only in content.
    void Read(void* owner, const Json& json, const ContentLinks* links) const;

private:
    void Add(const char*& names, const ValueType& type, ptrdiff_t offset, bool isPublic);
};

// Records: plain structs with FIELDS. A struct that extends another writes FIELDS_WITH(Base, ...).
#define FIELDS_WITH(Base, ...)                                                                                         \
    template <class Table> void DescribeFields(Table& table_) {                                                        \
        Base::DescribeFields(table_);                                                                                  \
        table_.List(#__VA_ARGS__, this, true, __VA_ARGS__);                                                            \
    }
template <class T>
concept DescribedRecord = std::is_class_v<T> && !std::derived_from<T, Thing> && requires(T value, FieldTable& table) {
    value.DescribeFields(table);
};

template <DescribedRecord T> const FieldTable& FieldsOf() {
    static const FieldTable table = [] {
        FieldTable own;
        T sample{};
        sample.DescribeFields(own);
        if constexpr (requires { sample.DescribeAuthored(own); }) sample.DescribeAuthored(own);
        return own;
    }();
    return table;
}

namespace values {
void ReadFromText(const ValueType& type, void* value, std::string_view json);
}

// Records as text: keys in the order of the fields, no blanks; the marks that join records (; $ * |) are escaped.
template <class T> std::string ToJson(const T& value) {
    std::string json;
    TypeOf<T>().write(&value, json);
    return json;
}
template <class T> void FromJson(T& value, const Json& json) {
    TypeOf<T>().read(&value, json, nullptr);
}
template <class T> void FromJson(T& value, std::string_view text) {
    values::ReadFromText(TypeOf<T>(), &value, text);
}

// A piece of content kept by name: a sprite, a sound event, an animator. T knows its own kind and finds itself:
//     static constexpr const char* kKind = "sprite";
//     std::string name;
//     static const T* Find(std::string_view name); // a visible placeholder when it is missing, and one log line
template <class T> class Asset {
public:
    Asset() = default;
    Asset(const T* asset) : asset_(asset) {}
    explicit Asset(std::string_view name) : asset_(name.empty() ? nullptr : T::Find(name)) {}
    const T* operator->() const {
        if (!asset_) things::ThrowEmpty(TypeName<T>());
        return asset_;
    }
    const T& operator*() const { return *operator->(); }
    const T* Get() const { return asset_; }
    explicit operator bool() const { return asset_ != nullptr; }
    bool operator==(const Asset&) const = default;

private:
    const T* asset_ = nullptr;
};

#include "engine/data/value_types.h"
