#pragma once
#include <set>
#include <string>

class BundleWriter;
class Faults;

// Makes the sounds that a YAML file describes: for each a description and, for every variant, its Ogg bytes. A tune
// stands in a file beside it; what was read is added to `used`.
void MakeSounds(const std::string& path, BundleWriter& to, Faults& faults, std::set<std::string>& used);
