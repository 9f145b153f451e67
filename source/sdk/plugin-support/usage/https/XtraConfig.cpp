/*
 * Finds the user's settings file and hands its parsed root to the caller, who owns it; a root with
 * another tag gives null.
 */
#include "usage/https/XtraConfig.h"

#include "platform/app/ZTSafeParser.h"
#include "usage/https/VerInfo.h"

std::unique_ptr<juce::XmlElement> XtraConfig::load()
{
    const auto path = VerInfo::findSupportFile ("ZTXtraconfig.xml");
    auto root = path.empty()
                    ? nullptr
                    : ZTSafeParser::parseXmlFile (juce::File (juce::String::fromUTF8 (path.c_str())));
    return root != nullptr && root->hasTagName ("ztkparams") ? std::move (root) : nullptr;
}
