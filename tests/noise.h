#pragma once
#include <random>
#include <string>
#include <vector>

// Messages as they might come from somebody who means no good: true ones, bent, cut, doubled, and plain noise.
class Noise {
public:
    explicit Noise(std::vector<std::string> samples, unsigned seed = 7) : random_(seed), samples_(std::move(samples)) {}
    std::string Next() {
        std::string bytes;
        if (Below(4) == 0) {
            bytes.resize(size_t(Below(300)));
            for (char& c : bytes) c = char(Below(256));
            if (!bytes.empty()) bytes[0] = char(Below(16));
            return bytes;
        }
        bytes = samples_[size_t(Below(int(samples_.size())))];
        for (int i = Below(4); i > 0 && !bytes.empty(); --i) bytes[size_t(Below(int(bytes.size())))] = char(Below(256));
        if (Below(4) == 0) bytes.resize(size_t(Below(int(bytes.size()) + 1)));
        if (Below(8) == 0) bytes += bytes;
        return bytes;
    }
    int Below(int end) { return int(random_() % unsigned(end)); }

private:
    std::mt19937 random_;
    std::vector<std::string> samples_;
};
