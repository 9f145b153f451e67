#pragma once

#include "licence-pane/LicenceText.h"

/** Writes a document as PDF, on the paper that is usual where the user lives. */
namespace LicencePaper
{
/** False when the file can't be written. */
bool writePdf (const LicenceText&, const juce::File&);
} // namespace LicencePaper
