#pragma once

#include "ZTToolkit.h"

/** Unpacks a zip archive into the folder that holds it. */
class ZTKZip
{
public:
    /** The text must outlive this. */
    explicit ZTKZip (const juce::String& path) : path (path) {}
    virtual ~ZTKZip() = default;

    /** Replaces files of the same names. False for what is no archive, for one that would write anywhere else,
        and when a file in it is damaged or can't be written; those before it are there then. One program at a time
        may do this. */
    bool Extract();

    /** Takes back what a program that was killed has begun. */
    static void MendLeftovers();
    const juce::String& GetProblem() const { return problem; }

private:
    bool fail (const juce::String& what);

    const juce::String& path;
    juce::String problem;
};
