#pragma once

#include <vector>

/** Shares the height of a column among the cells in it. */
struct SectionStack
{
    struct Cell
    {
        std::vector<int> heights; ///< what the cell offers, the least first
        bool isFlexible = false;  ///< takes a share of what is left over or missing
        bool canShrink = false;   ///< takes what is missing when no cell is flexible
        int height = 0;
    };

    std::vector<Cell> cells; ///< from top to bottom

    void add (std::vector<int> heights, bool isFlexible, bool canShrink);
    int total() const;

    /** Gives a cell the largest of its heights up to the first one that doesn't fit any more. */
    void grow (size_t cell, int available);
    /** Hands out what is left over and takes away what is missing. */
    void settle (int available);
};
