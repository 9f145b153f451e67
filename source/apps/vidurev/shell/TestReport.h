#pragma once

#include "vocabulary/CMxObject.h"

/** The texts that the factory's test program reads back. */
namespace TestReport
{
/** In ohms, by the value of kPropImpedance. */
constexpr int impedances[] = { 150, 300, 600, 2400, 9200 };

/** Both append to the report and answer whether everything they look for was there. */
bool WriteParameters (DMixer::CMxObject& mixer, DMixer::CMxObject* monitor, juce::String& report);
bool WriteClockLock (juce::String& report);
} // namespace TestReport
