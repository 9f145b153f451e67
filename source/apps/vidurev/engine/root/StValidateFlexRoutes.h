#pragma once

#include "ZTToolkit.h"

/** Checks the output destinations of all mixers once, when the outermost scope ends. */
class StValidateFlexRoutes
{
public:
    StValidateFlexRoutes();
    ~StValidateFlexRoutes();

private:
    JUCE_DECLARE_NON_COPYABLE (StValidateFlexRoutes)
};
