#pragma once
#include "engine/data/bundle.h"
#include "yaml.h"

#include <map>
#include <set>

// One step of building the content, as the build system asks for it in the folder above content/:
//     PROGRAM FOLDER STEP OUTPUT
// with the inputs in OUTPUT.inputs, one a line.
struct Step {
    std::vector<std::string> inputs;
    Faults faults;
    BundleWriter output;
    std::set<std::string> used; // the files that the step has read
};
using Work = void(Step&);
using Steps = std::map<std::string, Work*>; // by name

// Runs the step that the command line names and returns the exit code. FOLDER is that of the build, and OUTPUT is in
// it. OUTPUT.d lists the files that the step read, by the names that the build system knows. An output that comes out
// as before is left untouched, so that the steps after it don't run. `isCached` shares results between work trees.
int RunStep(const Steps& steps, int count, char** words, bool isCached);
