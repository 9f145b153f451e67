#pragma once

#include "ZTToolkit.h"

/** The file "ZTXtraconfig.xml", which support gives to single users. */
namespace XtraConfig
{
/** Its element "ztkparams", whose children "xtraconfig" hold the settings; null when there is none. */
std::unique_ptr<juce::XmlElement> load();
} // namespace XtraConfig
