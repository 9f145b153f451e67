#pragma once

#include "ZTToolkit.h"

/** Typefaces that are built into the programs, each read once. Message thread only. */
class ZTKTypefaceCache : public juce::DeletedAtShutdown
{
public:
    /** A font 14 high of the typeface that lies at this address, in the toolkit's serialised form. */
    static juce::Font getFont (const void* data, int size);

    ~ZTKTypefaceCache() override;

private:
    ZTKTypefaceCache() = default;

    std::map<const void*, juce::Typeface::Ptr> typefaces;
    static ZTKTypefaceCache* instance;

    JUCE_DECLARE_NON_COPYABLE (ZTKTypefaceCache)
};
