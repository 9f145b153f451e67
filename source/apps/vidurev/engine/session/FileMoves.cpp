/*
 * Renames a group of files as one step, and plans which neighbours must shift to free a number.
 * makeRoom() only works out the moves; renameAll() finds an order for them and carries them out.
 * Each finished move is recorded, so that a failure halfway can be taken back.
 */
#include "engine/session/FileMoves.h"

#include "platform/ZTFileOps.h"
#include "platform/ZTSetAside.h"
#include "shared/ZTSnapshotUtils.h"

#include <algorithm>
#include <deque>

namespace
{
using FileMoves::Move;

bool renameFile (const juce::File& from, const juce::File& to)
{
    return ! to.exists()
           && ZTFileOps::rename (from.getFullPathName().toStdString(), to.getFullPathName().toStdString());
}

/** The same text under another index, in the same folder. */
juce::File withIndex (const juce::File& file, int index)
{
    return file.getSiblingFile (
        ZTSnapshotUtils::createIndexedString (index, ZTSnapshotUtils::withoutIndex (file.getFileName())));
}
} // namespace

namespace FileMoves
{
bool isSame (const juce::File& a, const juce::File& b)
{
    // Only a file that exists is compared by its identifier, as a missing one has none that means
    // anything.
    return a == b || (a.exists() && a.getFileIdentifier() == b.getFileIdentifier());
}

bool renameAll (std::vector<Move> pending)
{
    std::vector<Move> done;
    std::deque<ZTSetAside> setAside;
    const auto giveUp = [&done]
    {
        // Latest first: an earlier name may be free again only when the later moves are undone.
        for (auto move = done.rbegin(); move != done.rend(); ++move)
            renameFile (move->to, move->from);
        return false;
    };

    while (! pending.empty())
    {
        // With a to b and b to c, the second goes first, which frees the name b for a.
        const auto free =
            std::find_if (pending.begin(), pending.end(), [] (const Move& m) { return ! m.to.exists(); });
        if (free != pending.end())
        {
            if (! renameFile (free->from, free->to))
                return giveUp();
            done.push_back (*free);
            pending.erase (free);
            continue;
        }

        // Every name is taken: if by one of these files, it can step aside, else the names can't be had.
        auto& blocking = pending.front();
        // When a and b change places, a steps aside, b becomes a, and the one aside becomes b.
        // Stepping aside is recorded like any other move, so giveUp() reverts it, too.
        const bool isCircle = std::any_of (pending.begin(), pending.end(),
                                           [&] (const Move& m) { return isSame (m.to, blocking.from); });
        const juce::File aside (
            isCircle
                ? setAside.emplace_back (blocking.from.getFullPathName().toStdString()).getPath().string()
                : std::string());
        if (aside == juce::File())
            return giveUp();
        done.push_back ({ blocking.from, aside });
        blocking.from = aside;
    }
    return true;
}

juce::File findIndex (const juce::Array<juce::File>& numbered, int index)
{
    for (const auto& file : numbered)
        if (ZTSnapshotUtils::getIndex (file.getFileName()) == index)
            return file;
    return {};
}

std::vector<Move> makeRoom (const juce::Array<juce::File>& numbered, int index)
{
    const auto isTaken = [&] (int i) { return findIndex (numbered, i) != juce::File(); };

    // With 2 and 3 taken, index 3 finds 1 free: 3 becomes 2, and 2 becomes 1. With 1, 2 and 3
    // taken the walk ends at 0, so 3 becomes 4 instead. An index that is free needs no moves.
    int free = index;
    while (free > 0 && isTaken (free))
        --free;
    const int step = free > 0 ? -1 : 1;
    if (step > 0)
        for (free = index; isTaken (free);)
            ++free;

    std::vector<Move> moves;
    for (int i = index; i != free; i += step)
    {
        const auto file = findIndex (numbered, i);
        moves.push_back ({ file, withIndex (file, i + step) });
    }
    return moves;
}
} // namespace FileMoves
