#include "strips/SectionStack.h"

#include <algorithm>

void SectionStack::add (std::vector<int> heights, bool isFlexible, bool canShrink)
{
    const auto least = heights.empty() ? 0 : heights.front();
    cells.push_back ({ std::move (heights), isFlexible, canShrink, least });
}

int SectionStack::total() const
{
    int sum = 0;
    for (const auto& cell : cells)
        sum += cell.height;
    return sum;
}

void SectionStack::grow (size_t index, int available)
{
    auto& cell = cells[index];
    const auto others = total() - cell.height;
    for (size_t i = 1; i < cell.heights.size() && others + cell.heights[i] <= available; ++i)
        cell.height = cell.heights[i];
}

void SectionStack::settle (int available)
{
    const auto spare = available - total();
    const auto flexible = static_cast<int> (
        std::count_if (cells.begin(), cells.end(), [] (const Cell& cell) { return cell.isFlexible; }));

    for (auto& cell : cells)
    {
        if (cell.isFlexible)
            cell.height += spare / flexible;
        else if (flexible == 0 && spare < 0 && cell.canShrink)
            cell.height += spare;
        cell.height = std::max (0, cell.height);
    }
}
