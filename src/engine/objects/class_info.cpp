#include "engine/objects/class_info.h"

#include "engine/log.h"
#include "engine/objects/component.h"
#include "engine/objects/type_name.h"

#include <cxxabi.h>
#include <nlohmann/json.hpp>

#include <set>
#include <unordered_map>

namespace {
struct Registry {
    std::vector<std::unique_ptr<ClassInfo>> classes;
    std::unordered_map<std::string_view, ClassInfo*> byName;
    std::unordered_map<std::type_index, ClassInfo*> byType;
};
Registry& TheRegistry() {
    static Registry registry;
    return registry;
}

// Returns the first base class of a class: the compiler keeps it beside the class's name.
const std::type_info* FirstBase(const std::type_info& type) {
    if (auto* single = dynamic_cast<const abi::__si_class_type_info*>(&type)) return single->__base_type;
    if (auto* several = dynamic_cast<const abi::__vmi_class_type_info*>(&type))
        return several->__base_info[0].__base_type;
    return nullptr;
}

// Returns the texts that stand in the NEEDS of a class and its bases.
std::vector<std::string_view> AllNeeds(const ClassInfo& info) {
    std::vector<std::string_view> texts;
    for (const ClassInfo* each = &info; each; each = each->Base()) {
        // A class without NEEDS of its own refers to those of its base.
        const bool isInherited = each->Base() && each->Base()->needs.data() == each->needs.data();
        if (!isInherited) texts.insert(texts.end(), each->needs.begin(), each->needs.end());
    }
    return texts;
}

// Returns what the bool fields of a new component hold.
Json DescribeSwitches(const ClassInfo& info) {
    Json switches = Json::object();
    const std::unique_ptr<Component> sample = info.make();
    for (const Field& field : info.Fields().fields)
        if (field.type->kind == ValueType::Kind::Bool)
            switches[field.name] = *static_cast<const bool*>(field.In(sample.get()));
    return switches;
}

const char* NameOfKind(ValueType::Kind kind) {
    switch (kind) {
    case ValueType::Kind::Bool: return "bool";
    case ValueType::Kind::Number: return "number";
    case ValueType::Kind::Text: return "text";
    case ValueType::Kind::Enum: return "enum";
    case ValueType::Kind::Vector: return "vector";
    case ValueType::Kind::Color: return "color";
    case ValueType::Kind::Rotation: return "rotation";
    case ValueType::Kind::Reference: return "reference";
    case ValueType::Kind::Asset: return "asset";
    case ValueType::Kind::List: return "list";
    case ValueType::Kind::Record: return "record";
    }
    return "";
}

// Describes classes, and gathers the records and enums of which their fields are made.
class Describer {
public:
    Json records = Json::object(), enums = Json::object();

    Json Describe(const ClassInfo& info) {
        Json json = {{"abstract", info.make == nullptr}, {"fields", Describe(info.Fields())}};
        json["bases"] = Json::array();
        for (const ClassInfo* base = info.Base(); base; base = base->Base()) json["bases"].push_back(base->name);
        json["operations"] = Json::object();
        for (const ClassInfo* each = &info; each; each = each->Base())
            for (const Operation& operation : each->Operations())
                json["operations"][operation.name] = operation.argument;

        bool hasCondition = false; // as in "body events if throwsOnEvent: Release", which depends on a bool field
        for (std::string_view need : AllNeeds(info)) {
            json["needs"].push_back(need);
            if (need.find(" if ") != need.npos) hasCondition = true;
        }
        if (hasCondition && info.make) json["switches"] = DescribeSwitches(info);
        return json;
    }

private:
    Json Describe(const FieldTable& table) {
        Json fields = Json::array();
        for (const Field& field : table.fields) {
            Json json = Describe(*field.type);
            json["field"] = field.name;
            fields.push_back(std::move(json));
        }
        return fields;
    }

    Json Describe(const ValueType& type) {
        Json json = {{"kind", NameOfKind(type.kind)}, {"name", type.name}};
        if (type.kind == ValueType::Kind::Vector) json["size"] = type.size / sizeof(float);
        if (type.length) json["length"] = type.length;
        if (type.element) json["element"] = Describe(*type.element);

        const bool isGathered = gathered_.contains(&type);
        if (isGathered) return json;
        gathered_.insert(&type); // before its fields are described, because a record may contain itself
        if (type.names)
            for (const auto& [member, value] : type.names->members) enums[type.name][member] = value;
        if (type.fields) records[type.name] = Describe(*type.fields);
        return json;
    }

    std::set<const ValueType*> gathered_;
};

// Returns a class of which a sample can be made: the class itself, or for an abstract one a class derived from it.
const ClassInfo* FindMaker(const ClassInfo& info) {
    if (info.make) return &info;
    for (const auto& other : ClassInfo::All())
        if (other->make && other->IsA(info)) return other.get();
    return nullptr;
}
}

// Takes the next name off a list such as "Play, Stop".
std::string OperationTable::TakeName(const char*& names) {
    while (*names == ' ' || *names == ',') ++names;
    const char* from = names;
    while (*names && *names != ',' && *names != ' ') ++names;
    return {from, names};
}

ClassInfo& ClassInfo::Register(std::string name, const std::type_info& type) {
    Registry& registry = TheRegistry();
    const size_t id = registry.classes.size();
    registry.classes.push_back(std::unique_ptr<ClassInfo>(new ClassInfo(std::move(name), type, id)));
    ClassInfo& info = *registry.classes.back();
    info.typeInfo_ = &type;
    const bool isNameFree = registry.byName.emplace(info.name, &info).second;
    if (!isNameFree) LogError("two component classes are named ", info.name);
    registry.byType.emplace(type, &info);
    return info;
}

const ClassInfo* ClassInfo::Base() const {
    if (baseKnown_) return base_;
    const std::type_info* base = FirstBase(*typeInfo_);
    if (!base) throw GameError(Join(name, " must name its component base class before its interfaces"));
    if (*base != typeid(Component)) base_ = &Of(*base);
    baseKnown_ = true;
    return base_;
}

bool ClassInfo::IsA(const ClassInfo& other) const {
    for (const ClassInfo* info = this; info; info = info->Base())
        if (info == &other) return true;
    return false;
}

// Called when fields or operations are first asked for. They are measured on a sample that lives for this call alone,
// so a component's constructor must have no effects.
void ClassInfo::ListMembers() const {
    FieldTable fields;
    OperationTable table;
    // An abstract class from which none is derived has no sample, and so no members.
    if (const ClassInfo* maker = FindMaker(*this)) list_(*maker->make(), fields, table);
    ownFields_ = std::make_unique<FieldTable>(std::move(fields));
    operations_ = std::make_unique<std::vector<Operation>>(std::move(table.operations));
}

const FieldTable& ClassInfo::OwnFields() const {
    if (!ownFields_) ListMembers();
    return *ownFields_;
}

// They are put together when they are first asked for.
const FieldTable& ClassInfo::Fields() const {
    if (fields_) return *fields_;
    auto all = std::make_unique<FieldTable>();
    if (const ClassInfo* base = Base()) all->fields = base->Fields().fields;
    const FieldTable& own = OwnFields();
    all->fields.insert(all->fields.end(), own.fields.begin(), own.fields.end());
    fields_ = std::move(all);
    return *fields_;
}

const std::vector<Operation>& ClassInfo::Operations() const {
    if (!operations_) ListMembers();
    return *operations_;
}

void ClassInfo::Call(Component& component, std::string_view operation, const Argument& argument) const {
    for (const ClassInfo* info = this; info; info = info->Base())
        for (const Operation& known : info->Operations())
            if (known.name == operation) return known.call(component, argument);
    throw GameError(Join(name, " has no operation '", operation, "' that content may call"));
}

const ClassInfo* ClassInfo::Find(std::string_view name) {
    auto found = TheRegistry().byName.find(name);
    return found == TheRegistry().byName.end() ? nullptr : found->second;
}

const ClassInfo& ClassInfo::Of(const std::type_info& type) {
    auto found = TheRegistry().byType.find(type);
    if (found != TheRegistry().byType.end()) return *found->second;
    const std::string name = TypeName(type);
    throw GameError(Join("the component class ", name, " is not registered: write COMPONENT(", name, ") in its file"));
}

const std::vector<std::unique_ptr<ClassInfo>>& ClassInfo::All() {
    return TheRegistry().classes;
}

// Returns whether this text of NEEDS has the name with a "?" behind it, as Hide in "body states: Idle Hide?".
static bool HasOptional(std::string_view text, std::string_view name) {
    for (size_t mark = text.find('?'); mark != text.npos; mark = text.find('?', mark + 1)) {
        const size_t start = text.rfind(' ', mark) + 1;
        if (text.substr(start, mark - start) == name) return true;
    }
    return false;
}

bool ClassInfo::IsOptionalName(std::string_view name) {
    for (const auto& info : All())
        for (std::string_view text : info->needs)
            if (HasOptional(text, name)) return true;
    return false;
}

std::string ClassInfo::DescribeAll() {
    Describer describer;
    Json classes = Json::object();
    for (const auto& info : All()) classes[info->name] = describer.Describe(*info);
    return Json{{"classes", classes}, {"records", describer.records}, {"enums", describer.enums}}.dump(1);
}
