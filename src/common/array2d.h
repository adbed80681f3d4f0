/*
 * Keeps a grid in one flat list, which both forms of At reach through the same bounds check.
 */
#pragma once
#include "engine/data/fields.h"
#include "engine/log.h"

namespace CommonTools {
// A grid that is saved as one list, column by column.
template <class T> struct Array2DWrapper {
    std::vector<T> array2DAsList;
    int sizeX = 0, sizeY = 0;
    FIELDS(array2DAsList, sizeX, sizeY)

    Array2DWrapper() = default;
    Array2DWrapper(int width, int height) : array2DAsList(size_t(width * height)), sizeX(width), sizeY(height) {}

    bool Has(int x, int y) const { return x >= 0 && y >= 0 && x < sizeX && y < sizeY; }
    // For bool the list hands out a proxy, not a reference, so the return type is deduced.
    decltype(auto) At(int x, int y) { return array2DAsList.at(IndexOf(x, y)); }
    decltype(auto) At(int x, int y) const { return array2DAsList.at(IndexOf(x, y)); }

private:
    size_t IndexOf(int x, int y) const {
        if (!Has(x, y)) throw GameError(Join("no cell ", x, ", ", y, " in a grid of ", sizeX, " by ", sizeY));
        // With sizeY 3, cell (2, 1) is at 2 * 3 + 1 = 7.
        return size_t(x * sizeY + y);
    }
};
}
