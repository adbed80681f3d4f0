#pragma once
#include "engine/data/bundle.h"
#include "yaml.h"

#include <map>
#include <set>

// One step of building the content, as the build system asks for it in the folder above content/:
//     PROGRAM STEP OUTPUT INPUT...
struct Step {
    std::vector<std::string> inputs;
    Faults faults;
    BundleWriter output;
    std::set<std::string> used; // the files that the step has read besides its inputs
};
using Steps = std::map<std::string, void (*)(Step&)>;

// Runs the step that the command line names and returns the exit code. OUTPUT.d lists the files that the step read. An
// output that comes out as before is left untouched, so that the steps after it don't run.
int RunStep(const Steps& steps, int count, char** words);
