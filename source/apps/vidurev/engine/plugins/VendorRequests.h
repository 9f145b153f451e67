#pragma once

#include "ZTToolkit.h"

class ZTPlugInInstance;
class ZTSrv_Parameters;

/** What clients and the console ask of a hosted plug-in beyond its parameters. */
namespace VendorRequests
{
/** The answer to a network query: "floats" or "ints" name parameters by number, "opcode" asks for one of
    the reads below with "p0" to "p2" as its arguments. Floats travel as the hexadecimal digits of their
    bits. */
juce::var Answer (ZTPlugInInstance* plugIn, const ZTSrv_Parameters& parameters, const juce::var& unchanged);

/** Copy and paste between the plug-in's settings and the clipboard that the maker's plug-ins share. */
void CopySettings (ZTPlugInInstance& plugIn);
void PasteSettings (ZTPlugInInstance& plugIn);
bool CanPasteSettings (ZTPlugInInstance& plugIn);
} // namespace VendorRequests
