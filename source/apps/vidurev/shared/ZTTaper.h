/*
 * Guards one taper with one lock; results are handed out by value, so nothing refers to the points
 * afterwards.
 */
#pragma once

#include "ZTToolkit.h"

#include "shared/CMxTaper.h"

/** A taper that several threads may use. */
class ZTTaper
{
public:
    void add (float x, float y);
    float get (float x) const;
    float reverse (float y) const;
    bool getEntryAt (int index, float& x, float& y) const;
    void clear();
    int size() const;

private:
    juce::CriticalSection lock;
    CMxTaper taper;
};
