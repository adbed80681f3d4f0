#pragma once
#include "objects.h"

// Checks what the classes on a tree of objects declare with NEEDS against that tree, its animators and the templates.
class NeedsCheck {
public:
    NeedsCheck(Library& library, Faults& faults) : library_(library), faults_(faults) {}

    // `objects` is the whole tree in its written order, with all fields written.
    void Run(const std::vector<const Object*>& objects);

private:
    using Names = std::vector<std::string>;

    // One text of a NEEDS line, such as "body states if hides: Hide Nap?".
    struct Need {
        std::string subject;   // the way to the object in question; empty for the class's own
        std::string kind;      // what of the object is needed
        std::string condition; // a bool field; empty when the need doesn't depend on one
        Names names;
        Names optional; // those with a question mark
    };
    // An object that a need is about, and the component on it if a field named one.
    struct Subject {
        const Object* object;
        const Object::Part* part;
    };

    const std::vector<Need>& NeedsOf(const Object::Part& part);
    static Need ReadNeed(const std::string& text, const Object::Part& part);
    void Check(const Subject& owner, const Need& need);
    void CheckTemplates(const Object::Part& owner, const Names& names);
    void CheckChildren(const Subject& owner, const Subject& subject, const Names& names);
    bool IsOn(const Object::Part& part, const std::string& field) const;
    void Follow(const Subject& from, const std::string& path, std::vector<Subject>& found) const;
    bool HasField(const Subject& subject, const std::string& name) const;
    void CheckFields(const Subject& owner, const Subject& subject, const Need& need);
    void CheckAnimator(const Subject& owner, const Subject& subject, const Need& need);
    const std::map<std::string, Names>& NamesIn(const std::string& animator); // by kind

    Library& library_;
    Faults& faults_;
    const std::vector<const Object*>* objects_ = nullptr;
    std::map<std::string, std::vector<Need>> needs_;                // by class
    std::map<std::string, std::map<std::string, Names>> animators_; // by name
};
