/*
 * Checks the NEEDS texts of component classes against a finished tree. For each component Run
 * fetches the parsed needs of its class from NeedsOf, and Check follows a need's path to the
 * objects it is about before it tests their fields, children or animator. The values come from
 * `written`, where ObjectBuilder has put them as JSON with links by index. Needs by class and
 * names by animator are kept from one run to the next.
 */
#include "needs.h"

#include "engine/animation/controller.h"

namespace {
std::vector<std::string> WordsOf(const std::string& text) {
    std::istringstream words(text);
    return {std::istream_iterator<std::string>(words), {}};
}

bool Lists(const std::vector<std::string>& names, const std::string& name) {
    return std::ranges::find(names, name) != names.end();
}

// Searches as SceneObject::FindChild does; "Lamp/Glow" is a Glow somewhere below a Lamp.
const Object* FindBelow(const Object& object, std::string_view path) {
    const size_t slash = path.find('/');
    for (const auto& child : object.children) {
        // The first object with the right name settles the search: if the rest of the path is
        // missing below it, later namesakes aren't tried. For "Lamp/Glow" the call below Lamp
        // looks for "Glow" at any depth.
        if (child->name == path.substr(0, slash))
            return slash == path.npos ? child.get() : FindBelow(*child, path.substr(slash + 1));
        if (const Object* found = FindBelow(*child, path)) return found;
    }
    return nullptr;
}

const Object::Part* FirstAnimator(const Object& object, const Classes& classes) {
    if (const Object::Part* own = object.FindComponent("Animator", classes)) return own;
    for (const auto& child : object.children)
        if (const Object::Part* found = FirstAnimator(*child, classes)) return found;
    return nullptr;
}

// Begins a message. The place is where the object was first written, often in a template that this one extends.
std::string Who(const Object& object, const Object::Part& part) {
    const Object* top = &object;
    while (top->parent) top = top->parent;
    return Join(part.type, " on '", object.Path(), "' in ", *top->place.file, ":", top->place.line, " needs ");
}
}

void NeedsCheck::Run(const std::vector<const Object*>& objects) {
    // Follow uses this list to turn the index in a link into an object, so its order must be that
    // of the `index` numbers.
    objects_ = &objects;
    // There are two layers of Try: the outer one is for a NEEDS text that can't be read, the inner
    // one keeps a failed need from ending the check of the next.
    for (const Object* object : objects)
        for (const Object::Part& part : object->components)
            faults_.Try([&] {
                for (const Need& need : NeedsOf(part)) faults_.Try([&] { Check({object, &part}, need); });
            });
}

// Returns all that the component's class and its bases ask for. A class can do without something that a base needs: it
// writes the name with a question mark. Its texts come before those of its bases.
const std::vector<NeedsCheck::Need>& NeedsCheck::NeedsOf(const Object::Part& part) {
    if (auto known = needs_.find(part.type); known != needs_.end()) return known->second;
    std::vector<Need> needs;
    for (const std::string text : library_.classes.At(part.type, part.place).value("needs", Json::array())) {
        Need& added = needs.emplace_back(ReadNeed(text, part));
        // The new need is compared with all before it and with itself. After "states: Hide Nap?"
        // from the class, "states: Nap Idle" from its base keeps only Idle. This works in one
        // direction, hence the class must come first in the list. Conditions aren't compared.
        for (const Need& need : needs)
            if (need.subject == added.subject && need.kind == added.kind)
                std::erase_if(added.names, [&](const std::string& name) { return Lists(need.optional, name); });
    }
    // Needs without names had to stay until now, as their optional names were still to be taken
    // from later ones.
    std::erase_if(needs, [](const Need& need) { return need.names.empty(); });
    return needs_[part.type] = std::move(needs);
}

NeedsCheck::Need NeedsCheck::ReadNeed(const std::string& text, const Object::Part& part) {
    const size_t colon = text.find(':');
    Names head = WordsOf(text.substr(0, colon)); // "subject kind if condition", of which only the kind must be there
    Need need;
    // "body states if hides: Hide Nap?" has four words before the colon. The third is "if", so
    // "hides" becomes the condition, and "body" and "states" remain as subject and kind.
    const bool hasCondition = head.size() > 2 && head[head.size() - 2] == "if";
    if (hasCondition) {
        need.condition = head.back();
        head.resize(head.size() - 2);
    }
    // Tested before the colon's position is used again: npos + 1 would be 0, and the whole text
    // would be read as names.
    if (colon == text.npos || head.empty() || head.size() > 2)
        Fail(part.place, "NEEDS of ", part.type, ": expected \"field kind: Name Name\", found \"", text, "\"");
    need.kind = head.back();
    if (head.size() == 2) need.subject = head[0];
    const Names kinds = {"states", "parameters", "events", "children", "templates", "fields"};
    if (!Lists(kinds, need.kind))
        Fail(part.place, "NEEDS of ", part.type, ": there are no '", need.kind, "'", Suggest(need.kind, kinds));

    for (const std::string& name : WordsOf(text.substr(colon + 1)))
        if (name.ends_with('?'))
            need.optional.push_back(name.substr(0, name.size() - 1));
        else
            need.names.push_back(name);
    return need;
}

void NeedsCheck::Check(const Subject& owner, const Need& need) {
    // The condition is a field of the component that has the need, not of the subject.
    if (!need.condition.empty() && !IsOn(*owner.part, need.condition)) return;
    if (need.kind == "templates") return CheckTemplates(*owner.part, need.names);
    std::vector<Subject> subjects;
    Follow(owner, need.subject, subjects);
    // An empty reference leaves no subjects, and the need then counts as met.
    for (const Subject& subject : subjects)
        if (need.kind == "fields")
            CheckFields(owner, subject, need);
        else if (need.kind == "children")
            CheckChildren(owner, subject, need.names);
        else
            CheckAnimator(owner, subject, need);
}

void NeedsCheck::CheckTemplates(const Object::Part& owner, const Names& names) {
    for (const std::string& name : names)
        if (!library_.Find("template", name))
            Fail(owner.place, owner.type, " needs the template '", name, "'",
                 Suggest(name, library_.Names("template")));
}

void NeedsCheck::CheckChildren(const Subject& owner, const Subject& subject, const Names& names) {
    for (const std::string& name : names)
        if (!FindBelow(*subject.object, name))
            Fail(subject.object->place, Who(*owner.object, *owner.part), "a child '", name, "' below '",
                 subject.object->name, "'");
}

bool NeedsCheck::IsOn(const Object::Part& part, const std::string& field) const {
    const Json& switches = library_.classes.At(part.type, part.place).at("switches");
    if (!switches.contains(field)) Fail(part.place, "NEEDS of ", part.type, ": '", field, "' is no bool field");
    // A field that nobody wrote has the default that the class gives in `switches`.
    return part.written.value(field, switches[field].get<bool>());
}

bool NeedsCheck::HasField(const Subject& subject, const std::string& name) const {
    return subject.part && std::ranges::any_of(library_.classes.At(subject.part->type, subject.part->place)["fields"],
                                               [&](const Json& field) { return field["field"] == name; });
}

// Each step of "firearm.firearmAnimator" is a field or, where the class has no such field, the name of a child. Empty
// fields and references to other templates lead nowhere.
void NeedsCheck::Follow(const Subject& from, const std::string& path, std::vector<Subject>& found) const {
    if (path.empty()) return found.push_back(from);
    // In "firearm.firearmAnimator" the step is "firearm" and the rest "firearmAnimator". One call
    // takes one step; a field that holds a list branches, so several objects can be found.
    const size_t dot = path.find('.');
    const std::string step = path.substr(0, dot), rest = dot == path.npos ? "" : path.substr(dot + 1);
    if (!HasField(from, step)) {
        const Object* child = FindBelow(*from.object, step);
        if (!child)
            Fail(from.object->place, "NEEDS names '", step, "', which is no child of '", from.object->name, "'",
                 from.part ? " and no field of " + from.part->type : "");
        return Follow({child, nullptr}, rest, found);
    }
    const Json value = from.part->written.value(step, Json());
    for (const Json& link : value.is_array() ? value : Json::array({value})) {
        // Null, plain values and links such as {"template": "Saw"} have no "object" and are passed
        // over.
        if (!link.contains("object")) continue;
        const Object* object = objects_->at(link["object"]);
        // Only a link to a component has "component"; after one to a bare object the next step can
        // only be a child.
        Follow({object, link.contains("component") ? &object->components.at(link["component"]) : nullptr}, rest, found);
    }
}

void NeedsCheck::CheckFields(const Subject& owner, const Subject& subject, const Need& need) {
    if (!subject.part) Fail(owner.part->place, "NEEDS of ", owner.part->type, ": '", need.subject, "' has no fields");
    for (const std::string& name : need.names) {
        if (!HasField(subject, name))
            Fail(owner.part->place, "NEEDS of ", owner.part->type, ": ", subject.part->type, " has no field ", name);
        const Json value = subject.part->written.value(name, Json());
        // Null, an empty text and an empty list count as nothing; 0 and false count as something.
        if (value.is_null() || value == "" || (value.is_array() && value.empty()))
            Fail(subject.part->place, Who(*owner.object, *owner.part), "something in the field ", name);
    }
}

void NeedsCheck::CheckAnimator(const Subject& owner, const Subject& subject, const Need& need) {
    // A path that ends on an Animator means that one. Otherwise the first one on the object or
    // below it is taken, the object's own before those of its children.
    const bool isNamed = subject.part && subject.part->type == "Animator";
    const Object::Part* animator = isNamed ? subject.part : FirstAnimator(*subject.object, library_.classes);
    const Json controller = animator ? animator->written.value("controller", Json()) : Json();
    if (!controller.is_string())
        Fail(subject.object->place, Who(*owner.object, *owner.part), "an Animator with a controller on '",
             subject.object->name, "'");
    // Check has sent the other three kinds elsewhere, so `kind` is one of the keys that NamesIn
    // fills in; at() would throw for another.
    const Names& known = NamesIn(controller).at(need.kind);
    for (const std::string& name : need.names)
        if (!Lists(known, name))
            Fail(animator->PlaceOf("controller"), Who(*owner.object, *owner.part), "'", name, "' among the ", need.kind,
                 " of the animator ", controller.get<std::string>(), Suggest(name, known));
}

const std::map<std::string, NeedsCheck::Names>& NeedsCheck::NamesIn(const std::string& animator) {
    if (auto known = animators_.find(animator); known != animators_.end()) return known->second;
    Names faults, states, parameters, events; // the faults are told where the animator is built
    const AnimatorController controller(CompleteAnimator(library_, *library_.Find("animator", animator)), faults);
    for (const AnimatorParameter& parameter : controller.parameters) parameters.push_back(parameter.name);
    // The names of all layers go into one list, so a state is found whatever layer it is in.
    for (const auto& layer : controller.layers)
        for (const auto& state : layer.states) {
            states.push_back(state.name);
            for (const auto& event : state.events) events.push_back(event.text);
        }
    return animators_[animator] = {{"states", states}, {"parameters", parameters}, {"events", events}};
}
