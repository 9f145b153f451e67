#pragma once

#include "ZTToolkit.h"

/** Fragment mode: object XML is read and written on its own, outside a session, and creates no objects.
    The guards are not counted: the end of an inner one ends the mode for the outer one too. */
class StPellaneXMLMode
{
public:
    StPellaneXMLMode();
    ~StPellaneXMLMode();

    static bool Active();

    JUCE_DECLARE_NON_COPYABLE (StPellaneXMLMode)
};
