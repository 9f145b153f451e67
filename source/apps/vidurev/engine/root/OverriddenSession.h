#pragma once

#include "ZTToolkit.h"

class CMxRoot;

/** The user's session while another application has the mixer. */
class OverriddenSession
{
public:
    explicit OverriddenSession (CMxRoot& r) : root (r) {}

    /** Puts a copy aside. False without one: then nobody takes the mixer over. */
    bool Save();
    /** Brings it back, with its name and file. A copy that can't be read is kept. */
    void Restore();

private:
    CMxRoot& root;
    juce::File copy, file;
    juce::String name;
    bool isDirty = false;
};
