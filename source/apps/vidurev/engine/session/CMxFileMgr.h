#pragma once

#include "vocabulary/Vocabulary.h"

namespace DMixer
{

/** Opens session and snapshot files for the mixer tree, which knows no more of them. */
class CMxFileMgr
{
public:
    virtual ~CMxFileMgr();

    /** With `ask`, unsaved changes raise the modified-session question first; -17 when it is cancelled. */
    virtual Status Open (const juce::File&, bool ask) = 0;

    /** The living implementation, or null. */
    static CMxFileMgr* sFileMgr;
};

} // namespace DMixer
