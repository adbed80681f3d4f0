#include "pictures.h"
#include "sounds.h"
#include "step.h"

// The slow steps: pictures and sounds. They are a program of their own, so that a change to the builder of objects and
// rooms doesn't draw and synthesise everything again.
namespace {
void Draw(Step& step, const std::string& variant) {
    DrawPictures("content", step.inputs.at(0), variant, step.output, step.used);
    for (const char* kit : {"kit.css", "kit.svg", "sketch.css"}) step.used.insert(std::string("content/kit/") + kit);
}

// atlases OUTPUT NAME PICTURES...
void BuildAtlases(Step& step) {
    PackAtlases(step.inputs.at(0), {step.inputs.begin() + 1, step.inputs.end()}, step.output);
}
}

int main(int count, char** words) {
    const Steps steps = {
        {"pictures", [](Step& step) { Draw(step, ""); }},
        {"sketches", [](Step& step) { Draw(step, "@sketch"); }},
        {"closeups", [](Step& step) { Draw(step, "@close"); }},
        {"atlases", BuildAtlases},
        {"sounds", [](Step& step) { MakeSounds(step.inputs.at(0), step.output, step.faults, step.used); }},
    };
    return RunStep(steps, count, words, true);
}
