#include "item_rows.h"

#include <map>

namespace {
using Kind = Yaml::Kind;

// Returns the entry at the end of a way through nested maps, and makes what is missing of it.
Yaml& Entry(Yaml& top, std::initializer_list<std::string_view> way) {
    Yaml* at = &top;
    for (std::string_view key : way) {
        if (at->kind == Kind::Empty) at->kind = Kind::Map;
        at->Expect(Kind::Map);
        const size_t index = size_t(std::ranges::find(at->keys, key) - at->keys.begin());
        if (index == at->keys.size()) {
            at->keys.emplace_back(key);
            at->items.push_back({Kind::Empty, at->place});
        }
        at = &at->items[index];
    }
    return *at;
}

void Append(Yaml& list, Yaml item) {
    list.kind = Kind::List;
    list.items.push_back(std::move(item));
}

void Merge(Yaml& into, const Yaml& own) {
    if (into.kind != Kind::Map || own.kind != Kind::Map) {
        into = own;
        return;
    }
    for (size_t i = 0; i < own.keys.size(); ++i) Merge(Entry(into, {own.keys[i]}), own.items[i]);
}

void FillInLook(Yaml& value, const std::string& look) {
    if (const size_t star = value.text.find('*'); star != std::string::npos) value.text.replace(star, 1, look);
    for (Yaml& item : value.items) FillInLook(item, look);
}

Yaml Properties(const Yaml& gives) {
    Yaml list{Kind::List, gives.Expect(Kind::Map).place};
    for (size_t i = 0; i < gives.keys.size(); ++i) {
        // Item strings part properties with a minus, which also occurs in the exponent of a tiny number.
        if (gives.items[i].Number() < 0.001) Fail(gives.items[i].place, gives.keys[i], " must be at least 0.001");
        Yaml property{Kind::Map, gives.place};
        Entry(property, {"modifier"}) = Yaml::Word(gives.keys[i], gives.place);
        Entry(property, {"modifierValue"}) = gives.items[i];
        Append(list, property);
    }
    return list;
}

// Turns a row into the template that it stands for. Short keys are fields of ItemInfo, and what begins with a capital
// letter is a component. All else means what it means in any template.
Yaml TemplateOfRow(const std::string& name, const Yaml& row) {
    static const std::map<std::string, std::string> kInfoFields = {
        {"group", "itemGroup"},     {"type", "itemType"},         {"rarity", "itemRarity"},
        {"icon", "interfaceImage"}, {"world", "worldAssignment"}, {"stacks", "isStackable"}};
    Yaml document{Kind::Map, row.place};
    Entry(document, {"template"}) = Yaml::Word(name, row.place);
    Entry(document, {"components", "PrefabInfo"}).kind = Kind::Map; // stored runs name items by its number
    const auto info = [&](std::string_view field) -> Yaml& {
        return Entry(document, {"components", "ItemInfo", field});
    };
    for (size_t i = 0; i < row.keys.size(); ++i) {
        const std::string& key = row.keys[i];
        const Yaml& value = row.items[i];
        if (kInfoFields.contains(key))
            info(kInfoFields.at(key)) = value;
        else if (key == "gives")
            info("properties") = Properties(value);
        else if (key == "name")
            info("nameOfItem") = Yaml::Word(name, value.place);
        else if (std::isupper(key[0]))
            Merge(Entry(document, {"components", key}), value);
        else if (key != "look")
            Entry(document, {key}) = value;
    }
    return document;
}

// Each row gives a template, a name for players to read, and an entry in the catalogue. `each` has what the rows share,
// with a star where the row's look belongs.
void ExpandTable(const Yaml& table, std::vector<Yaml>& documents) {
    table.ExpectKeys({"items", "each", "rows"});
    Yaml names{Kind::Map, table.place}, addition = names;
    Entry(addition, {"addTo"}) = Yaml::Word("Package", table.place);
    const Yaml& rows = table.At("rows").Expect(Kind::Map);
    for (size_t i = 0; i < rows.keys.size(); ++i) {
        const std::string& name = rows.keys[i];
        Yaml row = table.At("each");
        Merge(row, rows.items[i].Expect(Kind::Map));
        row.place = rows.items[i].place;
        if (const Yaml* look = rows.items[i].Find("look")) FillInLook(row, look->Text());
        documents.push_back(TemplateOfRow(name, row));
        if (const Yaml* text = row.Find("name")) Entry(names, {"texts", "Item." + name}) = *text;
        Append(Entry(addition, {"components", "Package", "catalogue+"}), Yaml::Word("$" + name, row.place));
    }
    if (!names.keys.empty()) documents.push_back(std::move(names));
    documents.push_back(std::move(addition));
}
}

std::vector<Yaml> ReadDocuments(const std::string& path) {
    std::vector<Yaml> documents;
    for (Yaml& document : Yaml::Read(path))
        if (!document.keys.empty() && document.keys[0] == "items")
            ExpandTable(document, documents);
        else
            documents.push_back(std::move(document));
    return documents;
}
