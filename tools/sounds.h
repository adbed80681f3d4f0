#pragma once
#include <set>
#include <string>

class BundleWriter;
class Faults;

// Makes the `sound:` documents of a YAML file: for each a description and the samples of every variant. A tune stands
// in a file beside it. The files that were read are added to `used`.
void MakeSounds(const std::string& path, BundleWriter& to, Faults& faults, std::set<std::string>& used);
