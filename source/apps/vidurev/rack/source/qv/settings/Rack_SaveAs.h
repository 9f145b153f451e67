#pragma once

#include "ZTToolkit.h"

class MxClnt_FileList;

/** Questions of the dialogs that put files into lists. */
namespace Rack_SaveAs
{
/** Asks for the name of a new folder and adds it to the list; answers where it is then. Numbered lists put the next
    number in front. The disk gets the folder with the first file saved into it. */
bool newFolder (juce::Component* source, MxClnt_FileList&, int& folderIndex, bool isNumbered);
} // namespace Rack_SaveAs
