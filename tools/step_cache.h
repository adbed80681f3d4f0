#pragma once
#include <filesystem>
#include <set>
#include <string>
#include <vector>

// Keeps the results of slow steps for all work trees, as ccache does for the compiler. A result counts while the
// program, the step's words and every file that it read are the same. Paths are relative, so that each tree has the
// same.
class StepCache {
public:
    StepCache(const std::string& program, std::string step, const std::vector<std::string>& inputs);

    // Writes the result to `output` and adds the files that the step read, or returns false.
    bool Fetch(const std::string& output, std::set<std::string>& used) const;
    void Store(const std::string& output, const std::set<std::string>& used) const;

private:
    const std::filesystem::file_time_type began_ = std::filesystem::file_time_type::clock::now();
    std::string folder_, call_;
};
