#pragma once

#include "ZTToolkit.h"

/** Copies the folders directly in one folder into another. What is there stays until every copy is
    complete, and a copy that fails changes nothing. */
namespace FolderCopy
{
/** The folders become the destination's whole content; what it held goes to the trash. */
bool replace (const juce::File& source, const juce::File& destination);

/** Puts into the trash what a killed program has left of replace() or append(): it may be all that is left of the
    destination's former content. */
void clearLeftovers (const juce::File& destination);

/** The folders join those that are there and are numbered after them. */
bool append (const juce::File& source, const juce::File& destination);
} // namespace FolderCopy
