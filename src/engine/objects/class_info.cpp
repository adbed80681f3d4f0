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

// Adds the NEEDS of a class and its bases, and the defaults of the bool fields on which a need can depend.
void DescribeNeeds(const ClassInfo& info, Json& json) {
    bool hasCondition = false;
    for (const ClassInfo* each = &info; each; each = each->Base()) {
        if (each->Base() && each->Base()->needs.data() == each->needs.data()) continue;
        for (std::string_view text : each->needs) {
            json["needs"].push_back(text);
            hasCondition |= text.find(" if ") != text.npos;
        }
    }
    if (!hasCondition || !info.make) return;
    const std::unique_ptr<Component> sample = info.make();
    json["switches"] = Json::object();
    for (const Field& field : info.Fields().fields)
        if (field.type->kind == ValueType::Kind::Bool)
            json["switches"][field.name] = *static_cast<const bool*>(field.In(sample.get()));
}
}

std::string OperationTable::TakeName(const char*& names) {
    while (*names == ' ' || *names == ',') ++names;
    const char* from = names;
    while (*names && *names != ',' && *names != ' ') ++names;
    return {from, names};
}

ClassInfo& ClassInfo::Register(std::string name, const std::type_info& type) {
    Registry& registry = TheRegistry();
    registry.classes.push_back(
        std::unique_ptr<ClassInfo>(new ClassInfo(std::move(name), type, registry.classes.size())));
    ClassInfo& info = *registry.classes.back();
    info.typeInfo_ = &type;
    if (!registry.byName.emplace(info.name, &info).second) LogError("two component classes are named ", info.name);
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

// Fields are measured on a sample that lives for this call alone, so a component's constructor must have no effects.
// An abstract class borrows its sample from a derived class; without one, nothing can have its fields.
void ClassInfo::ListMembers() const {
    const ClassInfo* maker = make ? this : nullptr;
    for (const auto& other : All())
        if (!maker && other->make && other->IsA(*this)) maker = other.get();
    FieldTable fields;
    OperationTable table;
    if (maker) list_(*maker->make(), fields, table);
    ownFields_ = std::make_unique<FieldTable>(std::move(fields));
    operations_ = std::make_unique<std::vector<Operation>>(std::move(table.operations));
}

const FieldTable& ClassInfo::OwnFields() const {
    if (!ownFields_) ListMembers();
    return *ownFields_;
}

const FieldTable& ClassInfo::Fields() const {
    if (!fields_) {
        auto all = std::make_unique<FieldTable>();
        if (const ClassInfo* base = Base()) all->fields = base->Fields().fields;
        const FieldTable& own = OwnFields();
        all->fields.insert(all->fields.end(), own.fields.begin(), own.fields.end());
        fields_ = std::move(all);
    }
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

bool ClassInfo::IsOptionalName(std::string_view name) {
    for (const auto& info : All())
        for (std::string_view text : info->needs)
            for (size_t end = text.find('?'); end != text.npos; end = text.find('?', end + 1)) {
                const size_t start = text.rfind(' ', end) + 1;
                if (text.substr(start, end - start) == name) return true;
            }
    return false;
}

std::string ClassInfo::DescribeAll() {
    std::set<const ValueType*> described;
    Json records = Json::object(), enums = Json::object(), classes = Json::object();

    std::function<Json(const FieldTable&)> describeFields;
    std::function<Json(const ValueType&)> describeType = [&](const ValueType& valueType) {
        constexpr const char* kKinds[] = {"bool",     "number",    "text",  "enum", "vector", "color",
                                          "rotation", "reference", "asset", "list", "record"};
        Json json = {{"kind", kKinds[Index(valueType.kind)]}, {"name", valueType.name}};
        if (valueType.kind == ValueType::Kind::Vector) json["size"] = valueType.size / sizeof(float);
        if (valueType.length) json["length"] = valueType.length;
        if (valueType.element) json["element"] = describeType(*valueType.element);
        if (valueType.names && described.insert(&valueType).second)
            for (const auto& [member, value] : valueType.names->members) enums[valueType.name][member] = value;
        if (valueType.fields && described.insert(&valueType).second) {
            records[valueType.name] = Json::array();
            records[valueType.name] = describeFields(*valueType.fields);
        }
        return json;
    };
    describeFields = [&](const FieldTable& table) {
        Json fields = Json::array();
        for (const Field& field : table.fields) {
            Json json = describeType(*field.type);
            json["field"] = field.name;
            fields.push_back(std::move(json));
        }
        return fields;
    };

    for (const auto& info : All()) {
        Json json = {{"abstract", info->make == nullptr}, {"fields", describeFields(info->Fields())}};
        json["bases"] = Json::array();
        json["operations"] = Json::object();
        for (const ClassInfo* each = info.get(); each; each = each->Base()) {
            if (each != info.get()) json["bases"].push_back(each->name);
            for (const Operation& operation : each->Operations())
                json["operations"][operation.name] = operation.argument;
        }
        DescribeNeeds(*info, json);
        classes[info->name] = std::move(json);
    }
    return Json{{"classes", classes}, {"records", records}, {"enums", enums}}.dump(1);
}
