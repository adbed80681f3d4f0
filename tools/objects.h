#pragma once
#include "library.h"

#include <nlohmann/json.hpp>

class NeedsCheck;
class RoomBuilder;

// A template or scene while it is put together: everything from the templates it stands on is merged in.
struct Object {
    // Paths in a value start from the top of the tree in whose file the value stands.
    struct Value {
        const Yaml* yaml;
        const Object* home;
    };
    struct Part {
        std::string type;
        Place place;
        bool enabled = true;
        std::vector<std::pair<std::string, Value>> fields; // from content, checked when the tree is written
        Json made = Json::object();                        // fields that the builder fills in itself

        const Yaml* Find(std::string_view field) const;       // what it was given last; null when nobody wrote it
        const Place& PlaceOf(const std::string& field) const; // for messages
        Json written;                                         // all of them, as the game gets them
    };

    std::string name;
    const Yaml* origin = nullptr; // the document of the template that the object is the top of
    Place place;
    const Object* parent = nullptr;
    std::string tag;
    int layer = 0;
    bool active = true;
    std::array<double, 3> position{}, scale{1, 1, 1};
    double turn = 0;
    std::vector<Part> components;
    std::vector<std::unique_ptr<Object>> children;
    int index = -1; // in the written list

    // `which` tells several of the same name or type apart, from 0 on.
    Object* FindChild(const std::string& childName, int which = 0) const; // null when there is none
    Object& ChildOrNew(const std::string& childName, const Place& at, int which = 0);
    Part& ComponentOrNew(const std::string& type, const Place& at, int which = 0);
    const Part* FindComponent(const std::string& type, const Classes& classes) const; // also of a derived class
    std::string Path() const;
};

class ObjectBuilder {
public:
    ObjectBuilder(Library& library_, Faults& faults_);
    ~ObjectBuilder();

    // The graph that the game loads, from a document that begins with "template:", "scene:" or "room:".
    Json Build(const Yaml& document);

private:
    friend class RoomBuilder;

    Library& library;
    Faults& faults;
    std::vector<std::string> extending_; // templates being merged, to notice circles
    std::map<std::string, std::unique_ptr<Object>> templates_;
    std::shared_ptr<RoomBuilder> room_; // of the room that is built: its objects point into it until they are written
    std::unique_ptr<NeedsCheck> needs_;

    std::unique_ptr<Object> Merge(const Yaml& document);
    void ApplyRoom(Object& top, const Yaml& document);
    std::string CatalogueLine() const;
    // These add to an object what content says about it. `home` is the top of the tree in whose file the source stands.
    void ApplyObject(Object& object, const Yaml& source, const Object& home);
    void ApplyTemplate(Object& object, const Yaml& name);
    void ApplyDocument(Object& object, const Yaml& document);
    void ApplyProperties(Object& object, const Yaml& source, const Object& home);
    void ApplyAdditions(Object& object, const std::string& name);
    void ApplyFigure(Object& object, const Yaml& name);
    void ApplyComponents(Object& object, const Yaml& source, const Object& home);
    void ApplyChildren(Object& object, const Yaml& source, const Object& home);

    Json Write(Object& top, const Yaml& document);
    void CheckWritten(const std::vector<const Object*>& objects, const Yaml& document);
    Json WriteFields(const Object& object, const Object::Part& part);
    // These turn a value of the content into that of a field. `owner` is the object that has the field.
    Json Convert(const Json& type, const Yaml& value, const Object& home, const Object& owner);
    Json ConvertList(const Json& type, const Yaml& value, const Object& home, const Object& owner);
    Json ConvertRecord(const std::string& type, const Yaml& value, const Object& home, const Object& owner);
    Json ConvertBinding(const Yaml& value, const Object& home, const Object& owner);
    Json ConvertReference(const std::string& type, const Yaml& value, const Object& home, const Object& owner);
    const Object& Resolve(const std::string& path, const Place& place, const Object& home, const Object& owner);
    const Object& Template(const std::string& name, const Place& place);
};

// The document of an animator, with everything that its `extends` brings in.
Json CompleteAnimator(Library& library, const Yaml& document);

struct Built {
    std::string kind, name;
    Json value;
};
// Everything that a file of templates, scenes, ... describes.
std::vector<Built> BuildObjects(Library& library, const std::string& path, Faults& faults);
