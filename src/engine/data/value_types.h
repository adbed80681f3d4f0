/*
 * Builds a ValueType for each C++ type that a field can have, through which code that knows no
 * types copies, writes and reads values by plain pointers. TypeOf makes it once from the matching
 * Traits, and lists ask TypeOf for their elements, so nested types put themselves together.
 * Writing appends to a single string. Reading changes a value in place, and without ContentLinks
 * references and assets keep what they held.
 */
#pragma once
// How each kind of field is copied, written and read. Included by fields.h.

namespace values {
void WriteText(std::string_view text, std::string& json);
void WriteNumber(double value, std::string& json);
// The overload matters: 0.1f needs only "0.1" to read back, but widened to a double it needs
// "0.10000000149011612".
void WriteNumber(float value, std::string& json); // the shortest text that reads back as the same number
[[noreturn]] void ThrowExpected(const char* what, const Json& found);
// Each of these throws when the JSON value has another type.
bool ReadBool(const Json& json);
double ReadNumber(const Json& json);
int64_t ReadWholeNumber(const Json& json);
std::string ReadText(const Json& json);
std::string ReadName(const Json& json); // of a piece of content; "" for none
size_t ListSize(const Json& json);
const Json& ListEntry(const Json& json, size_t index);
bool IsNothing(const Json& json);
int ReadEnum(const Json& json, const EnumNames& names);
void ReadNumbers(const Json& json, float* to, int count);
void WriteNumbers(const float* from, std::initializer_list<const char*> names, std::string& json);
Color ReadColor(const Json& json); // [r, g, b, a] or "#rrggbbaa"

// Assigns and doesn't construct, so `to` must already hold a living T.
template <class T> void Copy(void* to, const void* from) {
    *static_cast<T*>(to) = *static_cast<const T*>(from);
}

// It has no body here, so a field whose type has no specialization below doesn't compile. Each
// specialization supplies Type, Write and Read.
template <class T> struct Traits;

// Both pointers given to the functions must point to exactly a T, as the casts check nothing.
// `copy` starts as a plain assignment, and Traits that need more replace it afterwards. `flat` is
// false for texts, references, assets, lists and records, even for a list of fixed length.
template <class T> ValueType Describe(ValueType::Kind kind, std::string name, bool flat) {
    ValueType type{kind, std::move(name), typeid(T), sizeof(T), flat};
    type.copy = Copy<T>;
    type.write = [](const void* value, std::string& json) { Traits<T>::Write(*static_cast<const T*>(value), json); };
    type.read = [](void* value, const Json& json, const ContentLinks* links) {
        Traits<T>::Read(*static_cast<T*>(value), json, links);
    };
    return type;
}

template <> struct Traits<bool> {
    static ValueType Type() { return Describe<bool>(ValueType::Kind::Bool, "bool", true); }
    static void Write(bool value, std::string& json) { json += value ? "true" : "false"; }
    static void Read(bool& value, const Json& json, const ContentLinks*) { value = ReadBool(json); }
};

// bool is arithmetic too, but its full specialization above is preferred.
template <class T>
requires std::is_arithmetic_v<T>
struct Traits<T> {
    static ValueType Type() { return Describe<T>(ValueType::Kind::Number, std::string(TypeName<T>()), true); }
    // Small whole types are promoted by to_string, so an int8_t of 65 is written as 65 and not as
    // a letter.
    static void Write(T value, std::string& json) {
        if constexpr (std::is_floating_point_v<T>)
            WriteNumber(value, json);
        else
            json += std::to_string(value);
    }
    static void Read(T& value, const Json& json, const ContentLinks*) {
        // A double holds whole numbers exactly only up to 2^53: 9007199254740993 would become
        // 9007199254740992. So these are read as int64_t.
        if constexpr (std::is_integral_v<T>)
            value = static_cast<T>(ReadWholeNumber(json));
        else
            value = static_cast<T>(ReadNumber(json));
    }
};

template <NamedEnum T> struct Traits<T> {
    static ValueType Type() {
        const EnumNames& names = NamesOf(T());
        ValueType type = Describe<T>(ValueType::Kind::Enum, names.name, true);
        // Only a pointer is kept, and TypeOf keeps the type until the program ends, so the names
        // must last as long.
        type.names = &names;
        return type;
    }
    // The number is written and not the name, so giving the values of an enum other numbers
    // changes what older texts mean.
    static void Write(T value, std::string& json) { json += std::to_string(static_cast<int>(value)); }
    static void Read(T& value, const Json& json, const ContentLinks*) {
        value = static_cast<T>(ReadEnum(json, NamesOf(T())));
    }
};

template <> struct Traits<std::string> {
    static ValueType Type() { return Describe<std::string>(ValueType::Kind::Text, "text", false); }
    static void Write(const std::string& value, std::string& json) { WriteText(value, json); }
    static void Read(std::string& value, const Json& json, const ContentLinks*) { value = ReadText(json); }
};

// The address of the first member serves as the start of an array, here and in Vec3, Rect and the
// writing of Color. Their members must therefore be floats that lie side by side in the order of
// the names.
template <> struct Traits<Vec2> {
    static ValueType Type() { return Describe<Vec2>(ValueType::Kind::Vector, "Vec2", true); }
    static void Write(Vec2 v, std::string& json) { WriteNumbers(&v.x, {"x", "y"}, json); }
    static void Read(Vec2& v, const Json& json, const ContentLinks*) { ReadNumbers(json, &v.x, 2); }
};
template <> struct Traits<Vec3> {
    static ValueType Type() { return Describe<Vec3>(ValueType::Kind::Vector, "Vec3", true); }
    static void Write(const Vec3& v, std::string& json) { WriteNumbers(&v.x, {"x", "y", "z"}, json); }
    static void Read(Vec3& v, const Json& json, const ContentLinks*) { ReadNumbers(json, &v.x, 3); }
};
template <> struct Traits<Rect> {
    static ValueType Type() { return Describe<Rect>(ValueType::Kind::Vector, "Rect", true); }
    static void Write(const Rect& r, std::string& json) { WriteNumbers(&r.x, {"x", "y", "width", "height"}, json); }
    static void Read(Rect& r, const Json& json, const ContentLinks*) { ReadNumbers(json, &r.x, 4); }
};
template <> struct Traits<Color> {
    static ValueType Type() { return Describe<Color>(ValueType::Kind::Color, "Color", true); }
    static void Write(const Color& c, std::string& json) { WriteNumbers(&c.r, {"r", "g", "b", "a"}, json); }
    static void Read(Color& c, const Json& json, const ContentLinks*) { c = ReadColor(json); }
};
template <> struct Traits<Rotation> {
    static ValueType Type() { return Describe<Rotation>(ValueType::Kind::Rotation, "Rotation", true); }
    // Written in degrees, so the number that Read hands to the constructor is in degrees as well.
    static void Write(Rotation value, std::string& json) { WriteNumber(value.Degrees(), json); }
    static void Read(Rotation& value, const Json& json, const ContentLinks*) {
        value = Rotation(static_cast<float>(ReadNumber(json)));
    }
};

template <class T> struct Traits<Ref<T>> {
    static ValueType Type() {
        ValueType type = Describe<Ref<T>>(ValueType::Kind::Reference, std::string(TypeName<T>()), false);
        // Replaces the plain assignment, because InCopy decides what a reference becomes in a
        // copy. Lists copy element by element for the same reason.
        type.copy = [](void* to, const void* from) {
            *static_cast<Ref<T>*>(to) = static_cast<const Ref<T>*>(from)->InCopy();
        };
        return type;
    }
    static void Write(const Ref<T>& value, std::string& json) {
        Thing* owner = value.Owner();
        // An owner in slot 7 gives {"instanceID":7}. Slot 0 is written when there is no owner.
        json += "{\"instanceID\":" + std::to_string(owner ? owner->Slot() : 0) + "}";
    }
    static void Read(Ref<T>& value, const Json& json, const ContentLinks* links) {
        // Without links there is nothing to find the target with, so the old reference stays. With
        // them, a JSON value that means nothing empties it.
        if (links) value = IsNothing(json) ? Ref<T>() : Ref<T>::Trusted(links->Find(json, TypeName<T>()));
    }
};

template <class T> struct Traits<Asset<T>> {
    static ValueType Type() { return Describe<Asset<T>>(ValueType::Kind::Asset, T::kKind, false); }
    static void Write(const Asset<T>& value, std::string& json) {
        WriteText(value ? value->name : std::string(), json);
    }
    static void Read(Asset<T>& value, const Json& json, const ContentLinks* links) {
        // `links` is only tested here, not searched: the asset is made from its name alone.
        if (links) value = Asset<T>(ReadName(json)); // records don't decide what things look or sound like
    }
};

// Names nest with the types, as in "list of list of text". The element's type is kept by pointer,
// so it must be one that lasts, like those from TypeOf.
template <class List> ValueType DescribeList(const ValueType& element) {
    ValueType type = Describe<List>(ValueType::Kind::List, "list of " + element.name, false);
    type.element = &element;
    return type;
}

template <class List> void WriteList(const List& list, std::string& json) {
    json += '[';
    for (const auto& element : list) {
        // Only the opening bracket can stand last before the first element, since no finished JSON
        // value ends with one. Two empty lists in a list thus give [[],[]].
        if (json.back() != '[') json += ',';
        TypeOf<typename List::value_type>().write(&element, json);
    }
    json += ']';
}

template <class T> struct Traits<std::vector<T>> {
    using List = std::vector<T>;
    static ValueType Type() {
        ValueType type = DescribeList<List>(TypeOf<T>());
        type.copy = [](void* to, const void* from) {
            const auto& source = *static_cast<const List*>(from);
            auto& target = *static_cast<List*>(to);
            // Elements that are there already stay and are assigned to, surplus ones go, and new
            // ones start with their default value.
            target.resize(source.size());
            for (size_t i = 0; i < source.size(); ++i) TypeOf<T>().copy(&target[i], &source[i]);
        };
        return type;
    }
    static void Write(const List& list, std::string& json) { WriteList(list, json); }
    static void Read(List& list, const Json& json, const ContentLinks* links) {
        // Entries that survive the resize are read over, so without links the references in them
        // keep their targets.
        list.resize(ListSize(json));
        for (size_t i = 0; i < list.size(); ++i) TypeOf<T>().read(&list[i], ListEntry(json, i), links);
    }
};

// This vector packs its elements into bits, which have no address to pass to the element's
// functions. So it writes and reads them by value, and the plain assignment is enough as a copy.
template <> struct Traits<std::vector<bool>> {
    using List = std::vector<bool>;
    static ValueType Type() { return DescribeList<List>(TypeOf<bool>()); }
    static void Write(const List& list, std::string& json) {
        json += '[';
        for (bool element : list)
            json += json.back() == '[' ? (element ? "true" : "false") : (element ? ",true" : ",false");
        json += ']';
    }
    static void Read(List& list, const Json& json, const ContentLinks*) {
        list.resize(ListSize(json));
        for (size_t i = 0; i < list.size(); ++i) list[i] = ReadBool(ListEntry(json, i));
    }
};

template <class T, size_t N> struct Traits<std::array<T, N>> {
    using List = std::array<T, N>;
    static ValueType Type() {
        ValueType type = DescribeList<List>(TypeOf<T>());
        type.length = N;
        type.copy = [](void* to, const void* from) {
            for (size_t i = 0; i < N; ++i)
                TypeOf<T>().copy(&(*static_cast<List*>(to))[i], &(*static_cast<const List*>(from))[i]);
        };
        return type;
    }
    static void Write(const List& list, std::string& json) { WriteList(list, json); }
    static void Read(List& list, const Json& json, const ContentLinks* links) {
        // Checked before the first entry is read, so a list of the wrong length changes nothing.
        // Two entries for an array of three throw with "a list of 3 entries".
        if (ListSize(json) != N) ThrowExpected(("a list of " + std::to_string(N) + " entries").c_str(), json);
        for (size_t i = 0; i < N; ++i) TypeOf<T>().read(&list[i], ListEntry(json, i), links);
    }
};

// Copying, writing and reading all go through the one field list of the record, so what its JSON
// looks like is settled there. The list is kept by pointer and must last as long as the type.
template <DescribedRecord T> struct Traits<T> {
    static ValueType Type() {
        ValueType type = Describe<T>(ValueType::Kind::Record, std::string(TypeName<T>()), false);
        type.fields = &FieldsOf<T>();
        type.copy = [](void* to, const void* from) { FieldsOf<T>().Copy(to, from); };
        return type;
    }
    static void Write(const T& value, std::string& json) { FieldsOf<T>().Write(&value, json); }
    static void Read(T& value, const Json& json, const ContentLinks* links) { FieldsOf<T>().Read(&value, json, links); }
};
}

// Made at the first call and never moved, so pointers to it stay valid, as lists need for their
// elements. Traits<T>::Type must not ask for TypeOf<T> of the same T, because entering the
// initialization of a static variable again is undefined.
template <class T> const ValueType& TypeOf() {
    static const ValueType type = values::Traits<T>::Type();
    return type;
}
